// Foes that differ in numbers and small habits: each is a row. Whoever does more of his own derives from this. Main
// thread.
#pragma once

#include "entities/EntityMakers.h"
#include "entities/ai/CreatureBrains.h"

namespace Qel::Quarvo {

struct FoeKind {
  enum Stroll : uint8_t {
    Anywhere,
    AroundItself,  // it strolls near its place or chases; other actions end at the next tick
    WhereItLikes,  // only where CheckPosition allows it
  };

  KitloCore::EntityId Id;
  KitloCore::DamageType Blow;
  bool IsFireresistant = false, AttacksGolems = false;
  Stroll Strolls = Anywhere;
  bool DropsWhenYoung = false, HasRunClip = false;
};

class Foe : public CreatureBrains {
 public:
  Foe(IServiceLocator& container, const FoeKind& kind) : CreatureBrains(container), _kind(kind) {}

  void Attack(LivingCreature& target) override;
  bool WillAttack(LivingCreature& who) override;
  bool IsFireresistant() const override { return _kind.IsFireresistant; }
  bool IsRunAnimationExist() const override { return _kind.HasRunClip; }
  void PlanAction() override;
  void OnTick(int64_t tick) override;
  void OnHit(float damage, KitloCore::DamageType type, Engine::Vec3 direction, Entity* attacker) override;
  bool DropsLoot() const override { return _kind.DropsWhenYoung || CreatureBrains::DropsLoot(); }
  bool ConfirmMove(bool willMove, Vector3i newPos) override;

 protected:
  // Called in every tick for species with more habits than a row; not while dead, nor for a replica.
  virtual void Think(int64_t /*tick*/) {}
  virtual bool IsBusy() const { return false; }  // busy with something that ends by itself: nothing else is planned

 private:
  const FoeKind& _kind;
};

std::unique_ptr<Entity> MakeFoe(IServiceLocator& container, KitloCore::EntityId id);  // a foe without its own class

}  // namespace Qel::Quarvo
