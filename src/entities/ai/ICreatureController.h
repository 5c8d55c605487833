// What a creature's body asks its brains: they decide, the body does. One for each body, for as long as that lives in
// its pool. Main thread. What a species does not care for, it need not override.
#pragma once

#include <memory>
#include <string>

#include "engine/base/Geometry.h"
#include "kitlo/enums/DamageType.h"
#include "kitlo/enums/EntityId.h"
#include "kitlo/enums/ItemId.h"
#include "kitlo/enums/PlayerTypes.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Engine {
class Routine;
}

namespace Qel::Quarvo {

class Chunk;
class CreatureAction;
class Entity;
class EntityGo;
class IPlayerController;
class Item;
class LivingCreature;
enum class FireState : uint8_t;
enum class InLiquidState : uint8_t;
enum class UIElement : int32_t;
struct EntityData;

class ICreatureController {
 public:
  virtual ~ICreatureController() = default;

  virtual LivingCreature* Creature() const = 0;
  virtual void SetCreature(LivingCreature* creature) = 0;

  // --- What the species is like
  virtual bool HasPlayerDriver() const = 0;
  virtual float RunSpeedUp() const = 0;
  virtual bool IsAlwaysVisible() const = 0;
  virtual float MaxHealth() const = 0;
  virtual Engine::Bounds BoundBoxHead() const = 0;
  virtual bool CanSoar() const = 0;
  virtual bool CanFlyInWater() const = 0;
  virtual bool WillFollowLeash() const = 0;
  virtual bool MustStay() const { return false; }  // a foe that does not vanish when nobody is near
  virtual bool IsFireresistant() const { return false; }
  virtual KitloCore::ItemId NativeBlock() const = 0;  // air, or water: where it can breathe
  virtual bool IsRunAnimationExist() const = 0;
  virtual bool NeedSaveWithPlayer(const std::string& playerId) const = 0;

  // --- Its life
  // The kind whose settings it has; asked before anything else of this life. Some kinds have several sizes.
  virtual KitloCore::EntityId SettingsId(const EntityData& data) = 0;
  virtual void Init(Chunk* chunk, const EntityData& data, bool loaded) = 0;
  virtual void InitView() = 0;
  virtual void OnTick(int64_t tick) = 0;
  virtual void UpdateCreature() = 0;  // every frame in which its lead does not pull it
  virtual CreatureAction* ActiveAction() const = 0;
  virtual void PlanAction() = 0;
  virtual void OnPutToPool() = 0;
  virtual void Dispose() = 0;

  // --- Hits and death
  virtual bool ProduceImpact(float damage, Engine::Vec3 direction, const std::shared_ptr<Item>& item,
                             KitloCore::DamageType type, Entity* who) = 0;
  virtual void OnHit(float damage, KitloCore::DamageType type, Engine::Vec3 direction, Entity* attacker) = 0;
  virtual void OnDead() = 0;
  virtual void DoDeathDrop(bool isBurning) = 0;
  virtual Engine::Routine DeathCoroutine() = 0;

  // --- What happens around it
  virtual void RaiseInWaterStateChanged(InLiquidState state) = 0;
  virtual void RaiseFireStateChangedEvent(FireState state) = 0;
  virtual void RaiseInLavaStateChanged(InLiquidState state) = 0;
  virtual void RaiseNearCactusStateChanged(bool state) = 0;
  virtual void RaiseSuffocatingStateChanged(bool state) = 0;
  virtual void VehicleChanged() = 0;
  virtual void OnEntityPositionUpdated(Vector3i pos, LivingCreature& entity) = 0;
  virtual void OnVoxelPositionChanged(Vector3i pos) = 0;

  // --- What its body hands over
  virtual void OnViewTransformUpdated() = 0;
  virtual void SetMeshRendererVisibility(bool value, EntityGo* view, bool first) = 0;
  virtual void SetLight(uint8_t value) = 0;
  virtual void PlayAnimationCore(KitloCore::AnimantionType type) = 0;
  virtual void SetMoveOnTargetInput(Engine::Vec3 target) = 0;
  virtual void EnableFly(bool enable) = 0;
  virtual bool ForceMoveTo(Vector3i& pos, bool need) = 0;
  virtual bool CheckChunkForPath(const Chunk& chunk, bool need) = 0;
  virtual bool ConfirmMove(bool willMove, Vector3i newPos) = 0;  // may it go there?
  virtual void Moved(Engine::Vec3 position, bool isNewVoxelPosition) = 0;
  virtual UIElement GetUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) = 0;
  virtual void DoUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) = 0;
};

}  // namespace Qel::Quarvo
