// The mind of a creature: what it does next, whom it attacks, how it takes a hit. A species is a class that overrides
// what is different about it, or a row where only numbers differ. Main thread.
//
// One for each body, for as long as that lives in its pool: every field of one life is reset when the body is taken.
// Whoever may go is remembered by an EntityRef.
#pragma once

#include <functional>

#include "engine/base/Event.h"
#include "engine/frame/Routine.h"
#include "entities/EntityRef.h"
#include "entities/ai/CreatureAction.h"
#include "entities/ai/ICreatureController.h"

namespace Qel::Quarvo {

class CreatureCombat;
class CreatureDamage;
class CreatureReactions;
class IServiceLocator;
class PlayerMob;
struct CreatureInfo;

class CreatureBrains : public ICreatureController {
 public:
  explicit CreatureBrains(IServiceLocator& container);
  ~CreatureBrains() override;

  // The player or null, how, how hard, and whom: a hit that he has survived.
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

  // --- Actions
  CreatureAction* ActiveAction() const override { return _activeAction.get(); }
  void SetActiveAction(std::unique_ptr<CreatureAction> action);
  void ReleaseAction() { SetActiveAction(nullptr); }
  void PlanAction() override;  // the one before has ended

  // --- Combat
  bool Attacking() const;  // winds up for a blow, or deals it
  bool CanAttack(LivingCreature& target);
  bool IsInAttackRange(const LivingCreature& target) const;
  bool IsInAttackRange(Engine::Vec3 position) const;
  bool TargetInNativeEnvironment(const LivingCreature& target) const;
  bool TryAttack(LivingCreature& target);
  void StartAttack(LivingCreature& target);
  void InformNerebyCreatures(LivingCreature& target);  // its kin come to help
  int AttackDamage() const;                            // on this difficulty
  virtual bool WillHitBack(IPlayerController* player);
  virtual bool WillAttack(LivingCreature& who);
  virtual bool WithChase() { return true; }  // false: it attacks from where it stands
  virtual void ChaseTick(LivingCreature& /*target*/) {}
  virtual void AttackTick(LivingCreature& /*target*/) {}
  virtual void AttackBegin(LivingCreature& target);
  virtual void Attack(LivingCreature& target);  // the blow lands
  virtual void PlayChaseAndAttackAction(LivingCreature& target, bool checkVisibility);
  virtual void StartPanic(Engine::Vec3 direction);

  // --- Harm and death. ProduceImpact answers true when a thrown potion took effect instead.
  bool ProduceImpact(float damage, Engine::Vec3 direction, const std::shared_ptr<Item>& item,
                     KitloCore::DamageType type, Entity* who) override;
  void OnHit(float damage, KitloCore::DamageType type, Engine::Vec3 direction, Entity* attacker) override;
  void OnDead() override;
  void DoDeathDrop(bool isBurning) override;
  Engine::Routine DeathCoroutine() override;
  virtual int GetArmor() const;
  virtual bool IsFireresistant() const { return false; }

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
  virtual bool Swims() const { return false; }       // lives in water
  virtual bool OpensDoors() const { return false; }  // its routes lead through them

  // --- Its life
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
  void SetMoveOnTargetInput(Engine::Vec3 target) override;  // straight ahead
  void EnableFly(bool) override {}
  bool ForceMoveTo(Vector3i& pos, bool need) override;  // a place of its own to go to; false: none
  bool CheckChunkForPath(const Chunk&, bool) override { return false; }
  bool ConfirmMove(bool, Vector3i) override { return true; }
  void Moved(Engine::Vec3 position, bool isNewVoxelPosition) override;
  UIElement GetUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;
  void DoUsableActionCore(const std::shared_ptr<Item>&, IPlayerController*) override {}

 protected:
  IServiceLocator& _container;

 private:
  LivingCreature* _creature = nullptr;  // owns it
  std::unique_ptr<CreatureAction> _activeAction;
  std::unique_ptr<CreatureCombat> _combat;
  std::unique_ptr<CreatureDamage> _damage;
  std::unique_ptr<CreatureReactions> _reactions;
};

}  // namespace Qel::Quarvo
