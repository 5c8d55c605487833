// Another player of a world on a server. Nothing moves him but the places that the server relays: he replays each step
// over the time that it took, one network interval late. He wears, holds and does what messages say. He is listed in
// the column where he stands, so that he can be aimed at, but neither saved nor driven with the creatures: whoever made
// him calls OnUpdate and OnTick. Main thread.
#pragma once

#include "engine/base/Color.h"
#include "engine/base/Event.h"
#include "engine/gfx/Pointers.h"
#include "entities/Entity.h"
#include "kitlo/enums/ItemTypes.h"
#include "kitlo/enums/PlayerTypes.h"
#include "shell/records/SpectatorData.h"

namespace Qel::Engine {
class Routine;
}

namespace Qel::KitloCore {
struct HitMessage;
struct PlayerDataMessage;
struct ShootMessage;
}  // namespace Qel::KitloCore

namespace Qel::Quarvo {

class SpectatorGO;
class TPHandController;

class Spectator final : public Entity {
 public:
  Spectator(IServiceLocator& container, EntityId id);
  ~Spectator() override;

  Engine::Event<int64_t> Disposed;                                          // with his id
  Engine::Event<float, Engine::Vec3, Engine::Vec3, int64_t> ReceiveDamage;  // the player here hit him: how hard, place,
                                                                            // direction, his id
  int64_t UserId = 0;                                                       // the first of his record's custom data
  Engine::ObjectRef PlayerCamera;  // whose distance decides whether he is seen; none: he stays as he is
  float VisibleDistaceSqr = 0;     // blocks, squared

  const Quarvo::SpectatorData& SpectatorData() const { return _data; }
  KitloCore::Team Team() const { return _data.Team; }
  Engine::ObjectRef Head() const;  // none while he has no body
  TPHandController* Hand() const;  // none while he has no body
  bool IsDead() const { return _isDead; }
  bool CanBeVisible() const { return _canBeVisible; }  // the mode shows him
  void SetCanBeVisible(bool value);

  // --- What messages say. Looks may come before Init, and show after it.
  void UpdateViewData(const std::string& nickName, KitloCore::Team team, uint8_t skin, uint8_t gender);
  void UpdateViewData(const std::string& nickName);
  void UpdateViewData(const KitloCore::MinigameItem& item, KitloCore::ArmorType type);
  void SetSkin(Engine::TexturePtr texture, Engine::Color hair);
  void UpdateMovementData(const KitloCore::PlayerDataMessage& message, DimensionType playerDimension);
  void UpdatePositionFromNetwork(Engine::Vec3 position);
  void PlayAnimation(KitloCore::AnimantionType type, bool active);
  void ShowMessage(const std::string& text);
  void Shoot(const KitloCore::ShootMessage& message);
  void Hit(const KitloCore::HitMessage& message);
  void Die(bool disconnect);  // with an animation; `disconnect`: he is disposed of after it
  void Resurrect();

  // --- What entities do
  void Init(Quarvo::Chunk* chunk, const EntityData& data, bool loaded, bool manualContinuation) override;
  void OnUpdate() override;
  void OnTick(int64_t tick) override;
  void OnEntityPositionUpdated(Vector3i, LivingCreature&) override {}
  bool IsFallen() const override { return _isDead; }
  Engine::Bounds BoundBox() const override;
  bool IsAlwaysVisible() const override;
  void SetMeshRendererVisibility(bool value, EntityGo* view, bool first) override;
  void GroundedChanged() override {}
  void Moved(Engine::Vec3 position, bool isNewVoxelPosition) override;
  bool ProduceImpact(float value, Engine::Vec3 direction, const std::shared_ptr<Item>& item, KitloCore::DamageType type,
                     Entity* who) override;
  void Dispose() override;
  void OnPutToPool() override;

 private:
  SpectatorGO* Body() const;
  void ShowItemInHand();
  void PutOn(const std::optional<KitloCore::MinigameItem>& item, KitloCore::ArmorType type);
  void OnArmorEquip(const std::shared_ptr<Item>& removed, const std::shared_ptr<Item>& equipped, bool, bool);
  void ResetAnimations();

  void Place(Engine::Vec3 position);
  void JumpTo(Engine::Vec3 position);  // at once, without gliding there
  bool IsAroundCamera() const;
  void Park();  // out of sight, until he is placed again
  void EnterColumn(Quarvo::Chunk* column);
  void LeaveColumn();
  void OnChunkRendered(Quarvo::Chunk& chunk);
  void OnChunkDisposed(Quarvo::Chunk& chunk);
  static Engine::Routine Vanish(Engine::Handle<Entity> handle, bool disconnect);

  Quarvo::SpectatorData _data;
  std::unique_ptr<IArmor> _armor;
  int _armorDefense = 0, _armorToughness = 0;
  bool _initialized = false, _canBeVisible = false, _isDead = false;
  bool _isAroundCamera = false;  // the camera is inside his body, which is hidden

  Engine::Vec3 _netPosition{0}, _netPrevPosition{0};  // the newest place and the one before
  double _netTime = 0;                                // s, when the newest came
  float _netFrame = 0;                                // s, from the one before to it
  bool _netPositionInited = false;
  Vector2i _chunkPosition = Vector2i::Undefined;  // corner of the column where he stands, loaded or not
  Core::Subscriptions _columns;
};

}  // namespace Qel::Quarvo
