// Flames, splashes, smoke, crumbs and the other effects of the game. Main thread.
//
// An effect is named by a handle that reads as gone when it has ended, also when its object serves another one by then.
// Those of a block are kept by its place: there is one of each type, and showing it again starts it anew.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "engine/base/Color.h"
#include "engine/base/Handle.h"
#include "engine/base/Vec.h"
#include "engine/scene/Ref.h"
#include "kitlo/enums/Direction.h"
#include "kitlo/enums/Enum.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class Entity;
class Particle;
using ParticleHandle = Engine::Handle<Particle>;

QEL_ENUM(ParticleType, int32_t, TNT = 0, BurningFurnace = 1, Fishing = 2, Potion = 3, EnchantmentTable = 4,
         TraderLvlup = 5, Torch = 6, TorchElectrium = 7, Love = 8, Fireworks = 9, WaterSplash = 10, BubblesSplash = 11,
         SnowballHit = 12, SignalSmoke = 13, PlayerDeath = 14, PlayerDeathInWater = 15, BeaconBeam = 16,
         TorchInHand = 17, TorchElectriumInHand = 18, EggHit = 19)

struct PlayerDeathParams {
  bool IsGirl = false, IsInWater = false;
  float Duration = 0;  // seconds

  bool operator==(const PlayerDeathParams& other) const {  // IsInWater is left out: it selects another ParticleType
    return IsGirl == other.IsGirl && Duration == other.Duration;
  }
};

struct BeamData {  // one colour of a beacon's beam
  Engine::Rgba8 Color;
  Vector3i StartPos;
  int Length = 0;       // blocks
  bool IsMain = false;  // the lowest one

  bool operator==(const BeamData&) const = default;
};
struct BeaconExtraParams {
  std::vector<BeamData> BeamDatas;  // from the bottom up

  bool operator==(const BeaconExtraParams&) const = default;
};

class IParticleManager {
 public:
  virtual ~IParticleManager() = default;

  // --- Any effect. `duration` in seconds; 0: until it is hidden.
  struct Options {
    float Duration = 0;
    Engine::Vec3 Offset{0};
    int Decor = 0;  // of a potion
    std::optional<Engine::Color> StartColor;
  };
  virtual ParticleHandle ShowParticles(Engine::Vec3 position, ParticleType type, const Options& options) = 0;
  // An effect that moves with the entity, and goes with its view. `name`: of the scene object; may be empty.
  virtual ParticleHandle ShowParticles(Entity& entity, ParticleType type, std::string_view name, float duration) = 0;
  virtual void HideParticle(Vector3i worldPos, ParticleType type) = 0;
  virtual void RemoveParticleFromActive(Vector3i worldPos, ParticleType type) = 0;  // its block has gone

  // --- Effects by handle. One that has ended is left alone.
  virtual bool IsActive(ParticleHandle particle) const = 0;
  virtual void Hide(ParticleHandle particle) = 0;
  // An effect that its caller places: a flame in the hand. It does not play yet, and lasts until it is put back.
  virtual ParticleHandle Init(ParticleType type, int decor) = 0;
  virtual void SetParent(ParticleHandle particle, Engine::ObjectRef parent, Engine::Vec3 offset) = 0;
  virtual void Show(ParticleHandle particle) = 0;
  virtual void PutToParticlesPool(ParticleHandle particle) = 0;

  // --- Effects at a place, for a while
  void ShowTNT(Engine::Vec3 p) { ShowParticles(p, ParticleType::TNT, {.Duration = 3}); }
  void ShowFishingBubbles(Engine::Vec3 p) {
    ShowParticles(p, ParticleType::Fishing, {.Duration = 2, .Offset = {0, -0.5f, 0}});
  }
  void ShowPotion(Engine::Vec3 p, int decor) {
    ShowParticles(p, ParticleType::Potion, {.Duration = 3, .Decor = decor});
  }
  void ShowTraderLvlup(Engine::Vec3 p) {
    ShowParticles(p, ParticleType::TraderLvlup, {.Duration = 2, .Offset = {0, -0.5f, 0}});
  }
  void ShowWaterSplash(Engine::Vec3 p) {
    ShowParticles(p, ParticleType::WaterSplash, {.Duration = 2, .Offset = {0, 0.46f, 0}});
  }
  void ShowBubblesSplash(Engine::Vec3 p) { ShowParticles(p, ParticleType::BubblesSplash, {.Duration = 2}); }
  ParticleHandle ShowBubblesSplash(Entity& entity) { return ShowParticles(entity, ParticleType::BubblesSplash, {}, 2); }
  // Effects that last as long as their template says.
  virtual void ShowFireworks(Engine::Vec3 p, Engine::Color color) = 0;
  virtual void ShowSnowballHit(Engine::Vec3 p) = 0;
  virtual void ShowEggHit(Engine::Vec3 p) = 0;
  virtual void ShowPlayerDeath(Engine::Vec3 p, const PlayerDeathParams& params) = 0;

  // --- Effects of blocks, until they are taken away
  virtual void ShowBurningFurnace(Vector3i worldPos, KitloCore::Direction face) = 0;
  void HideBurningFurnace(Vector3i worldPos) { HideParticle(worldPos, ParticleType::BurningFurnace); }
  void RemoveFurnaceEffect(Vector3i worldPos) { RemoveParticleFromActive(worldPos, ParticleType::BurningFurnace); }
  virtual void ShowEnchantmentTableEffect(Vector3i worldPos) = 0;
  void RemoveEnchantmentTableEffect(Vector3i worldPos) {
    RemoveParticleFromActive(worldPos, ParticleType::EnchantmentTable);
  }
  // `correction`: where the flame sits, from the middle of the cell. A torch that is off loses its flame.
  virtual void ShowTorchEffect(Vector3i worldPos, ItemId torch, Engine::Vec3 correction) = 0;
  void RemoveTorchEffect(Vector3i worldPos) {
    RemoveParticleFromActive(worldPos, ParticleType::Torch);
    RemoveParticleFromActive(worldPos, ParticleType::TorchElectrium);
  }
  virtual ParticleHandle ShowSignalSmoke(Engine::Vec3 p, float height) = 0;  // rises so many blocks
  virtual void SetSmokeHeight(ParticleHandle smoke, float height) = 0;
  virtual void ShowBeaconBeam(Vector3i worldPos, const BeaconExtraParams& beams) = 0;
  void HideBeaconBeam(Vector3i worldPos) { HideParticle(worldPos, ParticleType::BeaconBeam); }

  // --- Crumbs of blocks
  virtual void ShowBlockDigParticles(Vector3i worldPos, BlockData block, bool withSizeReducerAnimation) = 0;
  virtual void ShowBlockHitParticles(Vector3i worldPos, BlockData block) = 0;  // while it is being dug
  virtual void StopShowingBlockHitParticles(Vector3i worldPos) = 0;
  virtual void ShowBlockPutParticles(Vector3i worldPos, BlockData block) = 0;  // once it is drawn there
};

}  // namespace Qel::Quarvo
