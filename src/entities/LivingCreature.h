// The body of a creature, and of the player: age and love, an owner, a lead, a vehicle, enemies. What it does is
// decided by its brains (ICreatureController); the player's body has none and overrides whatever asks them. Main
// thread.
#pragma once

#include <string>
#include <vector>

#include "engine/base/Event.h"
#include "entities/DamageableEntity.h"
#include "entities/EntityRef.h"
#include "entities/ai/ICreatureController.h"
#include "kitlo/enums/ItemTypes.h"
#include "kitlo/enums/PlayerTypes.h"

namespace Qel::Quarvo {

class INetworkPlayer;
class CreatureActionPathBlock;
class LeadLine;
class Particle;
class PlayerLeashController;
class PlayerMob;
using ParticleHandle = Engine::Handle<Particle>;
struct CreatureInfo;
struct LeadData;

class LivingCreature : public DamageableEntity, public IPushable {
 public:
  // The counter of age and love: below 0 a child that grows up, 0 an adult, above 0 one that has bred, or is in love.
  static constexpr int16_t IN_LOVE_DELIMITER = 10000, AdultDelimiter = 0;

  LivingCreature(IServiceLocator& container, EntityId id);
  ~LivingCreature() override;

  Engine::Event<IVehicle*, IVehicle*> VehicleChanged;  // old, new; either may be null

  const CreatureInfo& Info() const;
  void Init();  // settings and health, for a body without a saved record
  void SetId(EntityId id) { _id = id; }

  ICreatureController* Controller() const { return _controller.get(); }  // null: the player's body
  void SetController(std::unique_ptr<ICreatureController> controller);
  CreatureAction* ActiveAction() const { return _controller ? _controller->ActiveAction() : nullptr; }

  // --- Age, love and owner
  int16_t AgeLove() const { return _ageLove; }
  void SetAgeLove(int16_t value) { _ageLove = value; }
  bool IsAdult() const { return _ageLove >= AdultDelimiter; }
  bool IsInLove() const { return _ageLove > IN_LOVE_DELIMITER; }
  void EnableLoveMode();
  void ReactivateLoveMode();
  void DisableLoveMode();
  void MakeBreeded();  // it has bred, and rests for a while
  std::string OwnerId;
  bool HasOwner() const { return !OwnerId.empty(); }

  // --- Enemies; each of two enemies remembers the other
  void AddEnemy(LivingCreature* other);
  bool IsEnemy(const LivingCreature& other) const;
  void ClearEnemyData();

  // --- Walking: one of these moves the creature for one frame
  void MoveOnTarget(Engine::Vec3 target, bool needRun, bool needConfirm, float rotationLerp);
  void MoveOnTarget(Vector3i target, bool needRun, bool needConfirm, float rotationLerp);
  void Move(Engine::Vec2 input, bool needRun);
  void MoveIdle();
  void SetTransform(Engine::Vec3 position);  // at once, with its view
  Vector3i StandingCell() const;             // on a slab or stairs the one above them
  bool ForceMoveTo(Vector3i& pos, bool need) { return _controller && _controller->ForceMoveTo(pos, need); }
  bool CheckChunkForPath(const Quarvo::Chunk& chunk, bool need) {
    return _controller && _controller->CheckChunkForPath(chunk, need);
  }
  virtual bool CanSoar() const { return _controller && _controller->CanSoar(); }
  void Push(float value, Engine::Vec3 direction) override { Propel(direction, value); }

  IVehicle* Vehicle() const override;
  void SetVehicle(IVehicle* vehicle) override;
  bool IsInBoat() const;
  bool HasPlayerDriver() const override { return _controller && _controller->HasPlayerDriver(); }

  // --- Leads
  std::shared_ptr<LeadData> LeadKnot;  // the far end; null: it is not led
  Engine::Vec3 LeadPos() const;        // where that is now
  void CreateLeadLine();
  void UpdateLeadLine();
  void RemoveLeadLine(bool drop);  // `drop`: a lead falls to the ground in survival

  // --- Health and effects
  bool HasImmunity(KitloCore::PotionType type) const;
  void RestoreHealth(float amount);
  virtual void IncreaseExhaustion(KitloCore::ExhaustionType /*type*/) {}
  void InvisiblityChanged() { InvisiblityChangedCore(); }
  KitloCore::DamageType LastHitType = KitloCore::DamageType::None;
  double LastPlayerHitTime = 0;  // s; kept by its brains

  bool VanishesUnseen() const { return _canDespawnOnBigDistance && !MustStay(); }  // foes and fish far from all players

  // --- Sight
  bool CanReachTarget(const LivingCreature& target) const;

  virtual void PlayAnimation(KitloCore::AnimantionType type);
  bool IsRunAnimationExist() const { return _controller && _controller->IsRunAnimationExist(); }
  virtual bool IsItemAttracted(IPlayerController& /*player*/, KitloCore::ItemId /*item*/) const { return false; }
  virtual bool NeedSaveWithPlayer(const std::string& playerId) const {
    return _controller && _controller->NeedSaveWithPlayer(playerId);
  }
  void OnPlayerWorldPosChange(INetworkPlayer& player, Vector3i from, Vector3i to);
  bool NetNeedRun = false;  // whether the replica runs, as the host of a shared game says

  // --- What entities do
  Engine::Bounds BoundBox() const override;
  Engine::Bounds BoundBoxHead() const override { return _controller ? _controller->BoundBoxHead() : Engine::Bounds(); }
  float RunSpeedUp() const override;
  float MaxHealth() const override { return _controller ? _controller->MaxHealth() : 0; }
  bool IsAlwaysVisible() const override { return _controller && _controller->IsAlwaysVisible(); }
  bool IsFireresistant() const override;
  bool IsFallen() const override { return IsDead(); }
  void Init(Quarvo::Chunk* chunk, const EntityData& data, bool loaded, bool manualContinuation) override;
  void PostInit() override;
  void InitView() override;
  void OnUpdate() override;
  bool CheckSkipTick() override;
  void OnTick(int64_t tick) override;
  void OnEntityPositionUpdated(Vector3i pos, LivingCreature& target) override;
  void OnBecameVisible() override;
  void OnViewTransformUpdated() override;
  using Entity::GetEntityData;
  void GetEntityData(EntityData& record) const override;
  bool ProduceImpact(float value, Engine::Vec3 direction, const std::shared_ptr<Item>& item, KitloCore::DamageType type,
                     Entity* who) override;
  void EnableFly(bool enable) override;
  void SetLight(uint8_t value) override;
  void PlayHurtSound(const std::shared_ptr<Engine::AudioClip>& clip, bool isBaby) override;
  void SetMeshRendererVisibility(bool value, EntityGo* view, bool first) override;
  Engine::Vec3 FireParticleShift() const override;
  Engine::Vec3 FireParticleSizeSpeedLifetime() const override;
  void GroundedChanged() override;
  void Moved(Engine::Vec3 position, bool isNewVoxelPosition) override;
  void Dispose() override;
  void OnPutToPool() override;

 protected:
  KitloCore::EntityId SettingsId(const EntityData& data) override {
    return _controller ? _controller->SettingsId(data) : Entity::SettingsId(data);
  }
  void OnVoxelPositionChanged(Vector3i pos) override;
  UIElement GetUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;
  void DoUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;
  void CheckAnimation() override;
  void RaiseInWaterStateChanged(InLiquidState state) override;
  void RaiseFireStateChangedEvent(FireState state) override;
  void RaiseInLavaStateChanged(InLiquidState state) override;
  void RaiseNearCactusStateChangedEvent(bool state) override;
  void RaiseSuffocatingStateChangedEvent(bool state) override;
  virtual void OnVehicleChanged();
  virtual void InvisiblityChangedCore();

 private:
  bool CheckLead();
  PlayerMob* Holder() const;               // of the lead, while it is led; null: a fence, or he is not here
  float RopeLength() const;                // in the player's hand, blocks
  Engine::Vec3 StepTo(PlayerMob& holder);  // the place to which it walks next
  bool IsTiedToNothing() const;
  bool CanLeash(IPlayerController* player) const;
  PlayerLeashController* LeadHolder() const;  // null: it is tied to a fence, or somebody elsewhere holds it
  void Drive();                               // hands the input to the vehicle
  void AfterMove();
  void SendMoveCreatureEvent(Engine::Vec3 target, bool needRun);
  bool MustStay() const;  // true: it does not vanish, however far away all players are
  bool TryDespawnOnBigDistance();
  bool TryDespawnOnConditionsMeet();
  void GrowUp();

  std::unique_ptr<ICreatureController> _controller;
  EntityRef<Entity> _vehicle;
  int16_t _ageLove = 0;
  bool _moveInFrame = false;
  bool _canDespawnOnBigDistance = false, _playerIsNear = false;
  int _playerAbsenceTime = 0;  // ticks
  bool _isPulledByLead = false;
  std::unique_ptr<LeadLine> _leadLine;
  std::unique_ptr<CreatureActionPathBlock> _wayToHolder;  // while a player pulls it
  int64_t _nextSearch = 0;                                // tick; for that way
  std::vector<EntityRef<LivingCreature>> _enemies;        // may hold some that have gone
  ParticleHandle _loveParticle;
};

}  // namespace Qel::Quarvo
