// Makes, places and keeps the particle effects of a world. Unused ones wait in a pool by type and variant.
#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "audio/particles/BlockParticlesController.h"
#include "audio/particles/Particle.h"
#include "core/signals/Subscriptions.h"
#include "engine/base/SlotMap.h"

namespace Qel::Quarvo {

class IServiceLocator;

// Names an effect by cell and type. The variant of a potion isn't part of it, so two variants
// can't be kept for one cell.
struct ParticleKeyId {
  Vector3i Position;
  ParticleType Type;
  bool operator==(const ParticleKeyId&) const = default;
};

// Owns the effects and gives out handles, which may outlive the use they stand for. A call with a
// stale handle does nothing.
class ParticleManager final : public IParticleManager {
 public:
  explicit ParticleManager(IServiceLocator& container);
  ~ParticleManager() override;

  ParticleHandle ShowParticles(Engine::Vec3 position, ParticleType type, const Options& options) override;
  ParticleHandle ShowParticles(Entity& entity, ParticleType type, std::string_view name, float duration) override;
  void HideParticle(Vector3i worldPos, ParticleType type) override;
  // Ends an effect by its place and frees it for reuse, while HideParticle keeps it for the cell.
  void RemoveParticleFromActive(Vector3i worldPos, ParticleType type) override;

  bool IsActive(ParticleHandle particle) const override;
  void Hide(ParticleHandle particle) override;
  // Gives an effect that isn't playing yet, for callers that run it themselves with SetParent and
  // Show and end it with PutToParticlesPool.
  ParticleHandle Init(ParticleType type, int decor) override;
  void SetParent(ParticleHandle particle, Engine::ObjectRef parent, Engine::Vec3 offset) override;
  void Show(ParticleHandle particle) override;
  void PutToParticlesPool(ParticleHandle particle) override;

  void ShowFireworks(Engine::Vec3 p, Engine::Color color) override;
  void ShowSnowballHit(Engine::Vec3 p) override;
  void ShowEggHit(Engine::Vec3 p) override;
  void ShowPlayerDeath(Engine::Vec3 p, const PlayerDeathParams& params) override;
  void ShowBurningFurnace(Vector3i worldPos, Direction face) override;
  void ShowEnchantmentTableEffect(Vector3i worldPos) override;
  void ShowTorchEffect(Vector3i worldPos, ItemId torch, Engine::Vec3 correction) override;
  ParticleHandle ShowSignalSmoke(Engine::Vec3 p, float height) override;
  void SetSmokeHeight(ParticleHandle smoke, float height) override;
  void ShowBeaconBeam(Vector3i worldPos, const BeaconExtraParams& beams) override;

  void ShowBlockDigParticles(Vector3i worldPos, BlockData block, bool withSizeReducerAnimation) override;
  void ShowBlockHitParticles(Vector3i worldPos, BlockData block) override;
  void StopShowingBlockHitParticles(Vector3i worldPos) override;
  void ShowBlockPutParticles(Vector3i worldPos, BlockData block) override;

  size_t MadeCount() const { return _made; }  // effects that exist, in use or idle

 private:
  struct Use {
    std::unique_ptr<Quarvo::Particle> Effect;
  };
  struct KeyHash {
    // The type keeps effects of one cell apart: a position hash of 10 gives 311 for type 1 and 312
    // for type 2.
    size_t operator()(const ParticleKeyId& key) const {
      return std::hash<Vector3i>()(key.Position) * 31 + size_t(key.Type);
    }
  };

  // Use is private, so callers get only index and generation; Find builds the inner handle from
  // them again.
  static ParticleHandle Public(Engine::Handle<Use> handle) { return {handle.Index, handle.Generation}; }
  Quarvo::Particle* Find(ParticleHandle handle);
  const Quarvo::Particle* Find(ParticleHandle handle) const;

  bool IsSpectatorOnSlowDevice() const;
  bool IsSlowDevice() const;
  static Engine::Vec3 GetParticleOffset(const Entity& entity, ParticleType type);  // from its feet
  ParticleHandle InitAndPlaceParticles(ParticleType type, Vector3i worldPos, int decor);
  ParticleHandle ShowForDuration(Engine::Vec3 p, ParticleType type, std::optional<Engine::Color> color);
  std::unique_ptr<Quarvo::Particle> Make(ParticleType type, int decor);
  void OnTick(int64_t tick);
  void OnPlayFinished(Quarvo::Particle& particle);
  void OnEjectedGame();
  void LightAt(Engine::Vec3 place, Engine::Vec2& light);

  IServiceLocator& _container;
  Engine::ObjectRef _root;
  std::unique_ptr<BlockParticlesController> _blocks;
  // Owns the effects in use, as _pool owns the idle ones. Init and PutToParticlesPool move an
  // effect between the two.
  Engine::SlotMap<Use> _used;
  // The handles of _used as a list, which OnTick can walk by index while effects end.
  std::vector<ParticleHandle> _all;  // in use
  std::vector<std::unique_ptr<Quarvo::Particle>> _pool;
  // Owns nothing: an entry must go when its effect is put back, or InitAndPlaceParticles would
  // return the stale handle.
  std::unordered_map<ParticleKeyId, ParticleHandle, KeyHash> _active;  // effects found by place
  // Goes up in Make and down only when an effect is put back whose object was destroyed.
  size_t _made = 0;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
