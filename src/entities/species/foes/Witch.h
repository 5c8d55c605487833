// Throws potions from afar, chosen for whom she fights, and drinks others to help herself. Main thread.
#pragma once

#include "entities/species/foes/Foe.h"

namespace Qel::Quarvo {

class Witch final : public Foe {
 public:
  explicit Witch(IServiceLocator& container);

  bool IsDrinking() const { return _drinking.IsRunning(); }  // then she neither attacks nor hits back

  void Init(Chunk* chunk, const EntityData& data, bool loaded) override;
  void Dispose() override;
  bool WillAttack(LivingCreature& who) override { return !IsDrinking() && Foe::WillAttack(who); }
  bool WillHitBack(IPlayerController*) override { return !IsDrinking(); }
  bool ProduceImpact(float damage, Engine::Vec3 direction, const std::shared_ptr<Item>& item,
                     KitloCore::DamageType type, Entity* who) override;
  void OnHit(float damage, KitloCore::DamageType type, Engine::Vec3 direction, Entity* attacker) override;
  void OnDead() override;
  void DoDeathDrop(bool isBurning) override;
  void Attack(LivingCreature& target) override;

 protected:
  void Think(int64_t tick) override;

 private:
  using PotionType = KitloCore::PotionType;

  PotionType ChoosePotionToDrink(int64_t tick) const;  // None: nothing she needs
  PotionType ChoosePotionToThrow(const LivingCreature& target) const;
  void ShootPotion(PotionType type, const LivingCreature& target);
  Engine::Routine Drink();

  PotionType _potionToDrink{};
  int64_t _lastBurn = 0;  // tick
  TickRoutine _drinking;
};

}  // namespace Qel::Quarvo
