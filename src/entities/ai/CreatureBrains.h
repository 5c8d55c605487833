// The mind of a creature: what it does next, whom it attacks, how it takes a hit. A species is a class that overrides
// what is different about it, or a row where only numbers differ. Main thread.
//
// One for each body, for as long as that lives in its pool: every field of one life is reset when the body is taken.
// Whoever may go is remembered by an EntityRef. What takes a while (a blow, a meal, a door) is timed in ticks of the
// world, by StateLength where a clip shows it, and never depends on a picture.
#pragma once

#include <functional>

#include "engine/anim/AnimatorGraph.h"
#include "engine/base/Event.h"
#include "entities/EntityRef.h"
#include "entities/ai/CreatureAction.h"
#include "entities/ai/ICreatureController.h"
#include "entities/ai/TickRoutine.h"

namespace Qel::Quarvo {

class IServiceLocator;
class PlayerMob;
class VoxelPtr;
struct CreatureInfo;

class CreatureBrains : public ICreatureController {
 public:
  explicit CreatureBrains(IServiceLocator& container);
  ~CreatureBrains() override;

  // A creature has survived a hit: the player who hit it or null, the kind of damage, how much, the creature.
  static inline Engine::Event<IPlayerController*, KitloCore::DamageType, float, LivingCreature&> GlobalHitEvent;

  // --- Its body
  LivingCreature* Creature() const override { return _creature; }
  void SetCreature(LivingCreature* creature) override { _creature = creature; }
  const CreatureInfo& Info() const;
  Engine::Vec3 Position() const;
  bool IsDead() const;
  bool IsInLove() const;
  bool CanLove() const;
  bool HasOwner() const;
  const std::string& OwnerId() const;
  void Move(Engine::Vec2 input, bool needRun);
  void LookAtTarget(Engine::Vec3 point);
  float StateLength(std::string_view state) const;  // length of that animation clip, s; 0: its body has none

  // --- Actions
  CreatureAction* ActiveAction() const override { return _activeAction.get(); }
  template <class T>
  T* Active() const {  // null: it does something else
    return dynamic_cast<T*>(_activeAction.get());
  }
  void SetActiveAction(std::unique_ptr<CreatureAction> action);  // see CreatureActions::Play
  void ReleaseAction() { SetActiveAction(nullptr); }
  void PlanAction() override;  // chooses what it does next; the action before has ended
  virtual void Roam();         // while it has nothing else in mind

  // --- Combat
  bool Attacking() const { return _isAttacking; }  // winds up for a blow, or deals it
  bool CanAttack(LivingCreature& target);
  bool IsInAttackRange(const LivingCreature& target) const;
  bool IsInAttackRange(Engine::Vec3 position) const;
  bool TargetInNativeEnvironment(const LivingCreature& target) const;
  bool TryAttack(LivingCreature& target);
  void StartAttack(LivingCreature& target);
  void ForgetIfKilled(LivingCreature& target);         // does not attack a killed player again when he respawns near it
  void InformNerebyCreatures(LivingCreature& target);  // its kin come to help
  int AttackDamage() const;                            // on this difficulty
  virtual bool WillHitBack(IPlayerController* player);
  virtual bool WillAttack(LivingCreature& who);
  virtual bool WithChase() { return true; }  // false: it attacks from where it stands
  virtual void ChaseTick(LivingCreature& /*target*/) {}
  virtual void AttackTick(LivingCreature& /*target*/) {}
  virtual void AttackBegin(LivingCreature& target);  // Attack follows at half of the clip, if he is still in reach
  virtual void Attack(LivingCreature& target);       // the blow lands
  virtual void PlayChaseAndAttackAction(LivingCreature& target, bool checkVisibility);
  virtual void StartPanic(Engine::Vec3 direction);

  // --- Harm and death. ProduceImpact answers true when a thrown potion took effect instead.
  bool ProduceImpact(float damage, Engine::Vec3 direction, const std::shared_ptr<Item>& item,
                     KitloCore::DamageType type, Entity* who) override;
  void OnHit(float damage, KitloCore::DamageType type, Engine::Vec3 direction, Entity* attacker) override;
  void OnDead() override;
  void DoDeathDrop(bool isBurning) override;
  Engine::Routine DeathCoroutine() override;  // run by a TickRoutine; ends with FinishDeath
  void FinishDeath();                         // removes the dead body
  virtual int GetArmor() const;
  bool IsFireresistant() const override { return false; }
  virtual bool DropsLoot() const { return IsAdult(); }
  void Drop(const std::shared_ptr<Item>& item);  // where it stands
  void DropLead();                               // when it is on one
  IPlayerController* Killer() const;             // who hit it in the last five seconds; null: nobody

  // --- Others around it, food and love
  void OnEntityPositionUpdated(Vector3i pos, LivingCreature& entity) override;
  virtual bool TryBreed(LivingCreature& entity);
  virtual void TuneChildData(CreatureBrains& /*partner*/, EntityData& /*data*/) {}  // what a newborn inherits
  virtual bool IsItemAttracted(PlayerMob& /*player*/, KitloCore::ItemId /*item*/) { return false; }
  virtual bool TrySetFollowAction();
  void TryFollow(LivingCreature& target);
  void EnableLoveMode();

  // --- Hazards
  virtual int HazardPriority(HazardKind kind) const;  // the higher, the more urgent
  virtual bool NeedGoFromHazard(HazardKind /*kind*/) { return true; }
  void RaiseInWaterStateChanged(InLiquidState state) override;
  void RaiseFireStateChangedEvent(FireState state) override;
  void RaiseInLavaStateChanged(InLiquidState state) override;
  void RaiseNearCactusStateChanged(bool state) override;
  void RaiseSuffocatingStateChanged(bool state) override;

  // --- What the species is like
  bool HasPlayerDriver() const override { return false; }
  float RunSpeedUp() const override { return 1; }
  bool IsAlwaysVisible() const override { return false; }
  float MaxHealth() const override;
  Engine::Bounds BoundBoxHead() const override { return {}; }
  bool CanSoar() const override { return false; }
  bool CanFlyInWater() const override { return false; }
  bool WillFollowLeash() const override { return true; }
  KitloCore::ItemId NativeBlock() const override { return KitloCore::ItemId::Air; }
  bool IsRunAnimationExist() const override { return false; }
  bool NeedSaveWithPlayer(const std::string&) const override { return false; }
  virtual bool IsAdult() const;
  virtual bool Swims() const { return false; }                        // lives in water
  virtual bool OpensDoors(KitloCore::ItemId) const { return false; }  // its paths may lead through closed ones
  virtual bool AlwaysRunsAfterOthers() const { return false; }
  virtual bool CanFlying() const { return CanSoar(); }                           // has the strength to fly; birds tire
  virtual void SetMaxEnergy() {}                                                 // gives a bird its full strength
  virtual bool CheckPosition(Vector3i) const { return true; }                    // does it want to be there?
  virtual bool NeedCorrectPathAtHazard(const VoxelPtr&) const { return false; }  // true: it goes around that block

  // --- Its life
  KitloCore::EntityId SettingsId(const EntityData& data) override;
  void Init(Chunk* chunk, const EntityData& data, bool loaded) override;
  void InitView() override {}
  void OnTick(int64_t tick) override;
  void UpdateCreature() override;
  void OnPutToPool() override {}
  void Dispose() override;

  // --- What its body hands over
  void VehicleChanged() override;
  void OnVoxelPositionChanged(Vector3i pos) override;
  void OnViewTransformUpdated() override {}
  void SetMeshRendererVisibility(bool, EntityGo*, bool) override {}
  void SetLight(uint8_t) override {}
  void PlayAnimationCore(KitloCore::AnimantionType) override {}
  void SetMoveOnTargetInput(Engine::Vec3 target) override;  // walks straight ahead
  void EnableFly(bool) override {}
  bool ForceMoveTo(Vector3i& pos, bool need) override;  // chooses a place to go to; false: none
  bool CheckChunkForPath(const Chunk&, bool) override { return false; }
  bool ConfirmMove(bool, Vector3i) override { return true; }
  void Moved(Engine::Vec3 position, bool isNewVoxelPosition) override;
  UIElement GetUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;
  void DoUsableActionCore(const std::shared_ptr<Item>&, IPlayerController*) override {}

 protected:
  IServiceLocator& _container;

 private:
  class ActionCall;  // marks a call of the active action
  void StopAttack();
  void AttackSequenceTick();
  void SufferHit(PlayerMob* player, Engine::Vec3 direction, KitloCore::DamageType type);
  bool WasHitByPlayer() const;  // in the last five seconds
  void DropExperience();

  LivingCreature* _creature = nullptr;  // the body, which owns these brains
  std::unique_ptr<CreatureAction> _activeAction;
  std::vector<std::unique_ptr<CreatureAction>> _replaced;  // replaced inside their own call; kept until it returns
  int _callDepth = 0;
  bool _isInWorld = false;

  bool _isAttacking = false;
  int _ticksToBlow = 0;  // ticks until the attack hits; 0: no attack has begun
  EntityRef<LivingCreature> _attackTarget;
  EntityRef<LivingCreature> _killed;                 // a killed player, left alone until he strikes it
  int64_t _lastAttackTime = 0, _lastDamageTick = 0;  // ticks
  EntityRef<PlayerMob> _player;                      // who hit it last
  TickRoutine _death;
};

}  // namespace Qel::Quarvo
