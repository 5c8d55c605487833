// A wolf fights whoever hurts its owner, or is hurt by him. Main thread.
#pragma once

#include "core/signals/Subscriptions.h"
#include "entities/species/tame/Tameable.h"

namespace Qel::Quarvo {

class Wolf final : public Tameable {
 public:
  using Tameable::Tameable;

  // Called for each wolf of a player who was hurt.
  void OnOwnerWasAttacked(IPlayerController& owner, KitloCore::DamageType type, float damage, LivingCreature& attacker);
  void ReactOwnerAttack(IPlayerController* who, KitloCore::DamageType type, float damage, LivingCreature& target);
  void OnPlayerDied(KitloCore::DamageType) { SetIsAngry(false); }
  bool CanAttackTaget(const LivingCreature& target) const;

  bool IsAngry() const override { return Has(Angry); }
  void SetIsAngry(bool value) override;
  bool CanEat(KitloCore::ItemId item) const override;
  float MaxHealth() const override;

  void Init(Chunk* chunk, const EntityData& data, bool loaded) override;
  void InitOwner(const std::string& ownerId) override;
  void PlanAction() override;
  void OnTick(int64_t tick) override;
  void OnPutToPool() override;
  void OnHit(float damage, KitloCore::DamageType type, Engine::Vec3 direction, Entity* attacker) override;
  bool WillHitBack(IPlayerController* player) override;
  bool WillAttack(LivingCreature& who) override;
  void Attack(LivingCreature& target) override;
  void PlayChaseAndAttackAction(LivingCreature& target, bool checkVisibility) override;
  void RaiseInWaterStateChanged(InLiquidState state) override;
  void RaiseInLavaStateChanged(InLiquidState state) override;
  UIElement GetUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;
  void DoUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;

 private:
  void StandUp();  // for a while
  void TryTame(const Item& bone, IPlayerController& player);

  bool _wasSit = false;  // it stood up to fight, or because of water
  Core::Subscriptions _subscriptions, _ownersFights;
};

}  // namespace Qel::Quarvo
