// The two shields of a body: the worn one on the left, and one held in the right hand. At most one is raised; it blocks
// what comes from the front. Both hands of a player share one controller. Main thread.
#pragma once

#include <memory>

#include "engine/base/Event.h"
#include "engine/base/Vec.h"
#include "kitlo/enums/DamageType.h"

namespace Qel::Quarvo {

class Item;
class LivingCreature;

enum class ShieldType : int32_t { ShieldLeft = 0, ShieldRight = 1 };
enum class ShieldState : int32_t { Unequiped = 0, Equiped = 1, Activated = 2 };

class ShieldController {
 public:
  using ItemPtr = std::shared_ptr<Item>;

  class Shield {
   public:
    explicit Shield(Quarvo::ShieldType type) : _type(type) {}

    Engine::Event<Quarvo::ShieldType, Quarvo::ShieldState, Quarvo::ShieldState> ShieldStateChanged;  // old, new
    Engine::Event<Quarvo::ShieldType, const ItemPtr&> ShieldBroke;

    Quarvo::ShieldType ShieldType() const { return _type; }
    Quarvo::ShieldState ShieldState() const { return _state; }
    void SetShieldState(Quarvo::ShieldState state);
    const ItemPtr& ShieldItem() const { return _item; }

    bool TryEquip(const ItemPtr& item);  // false: it is no shield
    void Unequip();
    void Activate();
    void Deactivate();
    bool IsActivated() const { return _state == Quarvo::ShieldState::Activated; }
    bool IsEquiped() const { return _state != Quarvo::ShieldState::Unequiped; }
    bool IsEnchanted() const;
    bool CheckNegateDamage(KitloCore::DamageType type, float damage, Engine::Vec3 faceDir, Engine::Vec3 attackDir);

   private:
    Quarvo::ShieldType _type;
    Quarvo::ShieldState _state = Quarvo::ShieldState::Unequiped;
    ItemPtr _item;
  };

  ShieldController();
  ShieldController(const ShieldController&) = delete;

  Engine::Event<ShieldType, ShieldState, ShieldState> ShieldStateChanged;  // old, new
  Engine::Event<ShieldType, const ItemPtr&> ShieldBroke;                   // the owner must take the broken shield off

  bool TryEquipShield(ShieldType type, const ItemPtr& item) { return GetShield(type).TryEquip(item); }
  void UnequipShield(ShieldType type) { GetShield(type).Unequip(); }
  void ActivateShield() { SetShieldActive(true); }
  void DeactivateShield() { SetShieldActive(false); }
  void SetShieldActive(bool isActive);
  bool IsEquiped(ShieldType type) const { return GetShield(type).IsEquiped(); }
  bool IsActivated(ShieldType type) const { return GetShield(type).IsActivated(); }
  bool IsAnyShieldActivated() const { return _left.IsActivated() || _right.IsActivated(); }
  bool IsEnchanted(ShieldType type) const { return GetShield(type).IsEnchanted(); }
  Shield* TryGetActiveShield();  // null: none is raised
  Shield& GetShield(ShieldType type) { return type == ShieldType::ShieldLeft ? _left : _right; }
  const Shield& GetShield(ShieldType type) const { return type == ShieldType::ShieldLeft ? _left : _right; }

  // Whether a shield blocks the hit. Hits of 4 points or more wear it out. `faceDir`: where the body looks;
  // `attackDir`: where the attack goes.
  bool CheckNegateDamage(KitloCore::DamageType type, float damage, Engine::Vec3 faceDir, Engine::Vec3 attackDir);
  // What a blocked hit does: a blast pushes the defender, a blow throws the attacker back, an arrow returns.
  void PerformOnNegateAction(KitloCore::DamageType type, float damage, Engine::Vec3 faceDir, Engine::Vec3 attackDir,
                             LivingCreature* attacker, const ItemPtr& attackerItem, LivingCreature& underAttack);

 private:
  void RaiseStateChanged(ShieldType type, ShieldState from, ShieldState to) {
    ShieldStateChanged.Raise(type, from, to);
  }
  void RaiseBroke(ShieldType type, const ItemPtr& item) { ShieldBroke.Raise(type, item); }

  Shield _left{ShieldType::ShieldLeft}, _right{ShieldType::ShieldRight};
};

}  // namespace Qel::Quarvo
