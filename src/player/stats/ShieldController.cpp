/*
 * Keeps two shield slots, each with a state that goes from unequipped to equipped to activated,
 * and passes their events on through the controller's own. A hit takes two calls:
 * CheckNegateDamage finds the raised shield, decides whether it blocks and wears its item, and
 * PerformOnNegateAction then acts on the attacker or the defender. The second call does not ask
 * whether the hit was blocked, so its caller has to make the first one and heed the answer.
 */
#include "player/stats/ShieldController.h"

#include <cmath>

#include "entities/LivingCreature.h"
#include "entities/projectiles/ProjectileHelper.h"
#include "entities/vehicles/IVehicle.h"
#include "items/ItemSet.h"

namespace Qel::Quarvo {

using Engine::Delegate;
using Engine::Vec3;
using ItemPtr = std::shared_ptr<Item>;

void ShieldController::Shield::SetShieldState(Quarvo::ShieldState state) {
  // The new state is stored before the event goes out, so a listener that asks the shield already
  // sees it. Setting the same state again raises nothing.
  const Quarvo::ShieldState old = std::exchange(_state, state);
  if (old != state) ShieldStateChanged.Raise(_type, old, state);
}

bool ShieldController::Shield::TryEquip(const ItemPtr& item) {
  if (!item || item->ItemId != ItemId::Shield) return false;
  // A different item passes through Unequiped, so listeners hear of both changes. The same item
  // skips that, but a raised shield is lowered either way, as the state ends at Equiped.
  if (IsEquiped() && !(_item && _item->IsSameItem(*item))) Unequip();
  _item = item;
  SetShieldState(Quarvo::ShieldState::Equiped);
  return true;
}

void ShieldController::Shield::Unequip() {
  _item = nullptr;
  SetShieldState(Quarvo::ShieldState::Unequiped);
}

void ShieldController::Shield::Activate() {
  if (_state == Quarvo::ShieldState::Equiped) SetShieldState(Quarvo::ShieldState::Activated);
}

void ShieldController::Shield::Deactivate() {
  if (_state == Quarvo::ShieldState::Activated) SetShieldState(Quarvo::ShieldState::Equiped);
}

bool ShieldController::Shield::IsEnchanted() const { return _item && _item->ItemProperties.Enchantment.IsActive(); }

// With faceDir (0, 0, 1), an attack along (0, 0, -1) gives a dot product of -1 and can be blocked.
// A zero attackDir gives 0 and passes.
bool ShieldController::Shield::CheckNegateDamage(DamageType, float damage, Vec3 faceDir, Vec3 attackDir) {
  // A shield only blocks attacks from the front. Damage without a direction, such as a fall, passes.
  if (!IsActivated() || glm::dot(faceDir, attackDir) >= 0) return false;
  if (damage < 4 || !_item) return true;
  // This copy keeps the item alive while ShieldBroke is raised: a listener that unequips the
  // shield clears _item.
  const ItemPtr item = _item;
  // The wear is the whole part of the damage plus one: 4 points cost 5, and 6.7 cost 7.
  item->Wear(std::trunc(damage) + 1);
  if (item->ItemProperties.Durability() <= 0) ShieldBroke.Raise(_type, item);
  return true;
}

ShieldController::ShieldController() {
  for (Shield* shield : {&_left, &_right}) {
    // The delegates are bound to this object's address, so the controller must stay where it was
    // made.
    shield->ShieldStateChanged.Add(
        Delegate<ShieldType, ShieldState, ShieldState>::Bind<&ShieldController::RaiseStateChanged>(this));
    shield->ShieldBroke.Add(Delegate<ShieldType, const ItemPtr&>::Bind<&ShieldController::RaiseBroke>(this));
  }
}

void ShieldController::SetShieldActive(bool isActive) {
  if (!isActive) {
    _left.Deactivate();
    _right.Deactivate();
    return;
  }
  // The left shield goes first. Activate does nothing on an empty slot, so the state is read
  // afterwards to see whether the right one gets its turn.
  _left.Activate();
  if (_left.IsActivated())
    _right.Deactivate();
  else
    _right.Activate();
}

ShieldController::Shield* ShieldController::TryGetActiveShield() {
  return _left.IsActivated() ? &_left : _right.IsActivated() ? &_right : nullptr;
}

bool ShieldController::CheckNegateDamage(DamageType type, float damage, Vec3 faceDir, Vec3 attackDir) {
  Shield* shield = TryGetActiveShield();
  return shield && shield->CheckNegateDamage(type, damage, faceDir, attackDir);
}

namespace {

// Shoots a blocked arrow back from the defender's eyes, with the damage that it would have done to him.
void ReturnArrow(DamageType type, float damage, Vec3 faceDir, LivingCreature* attacker, LivingCreature& defender) {
  constexpr float SPEED = 15, BEFORE = 0.5f, EYES = 1.12f, UPWARD = 0.3f;
  IServiceLocator& container = defender.Container();
  // The look is brought to length 1 before the tilt is added, so the arrow rises equally for any
  // length of faceDir: a level look rises 0.3 for each 1 forward.
  const Vec3 direction = Engine::Normalize(Engine::Normalize(faceDir) + Vec3(0, UPWARD, 0));
  const Vec3 start = defender.Position() + Vec3(0, EYES, 0) + direction * BEFORE;
  const ItemPtr arrow = ItemSet::GetItemClone(ItemId::Arrow, 0, 1);
  const auto projectile =
      arrow ? ProjectileHelper::GetProjectile(*arrow, defender.Dimension(), start, container) : nullptr;
  if (!projectile) return;
  // The attacker is held by reference object, since he may be gone when the arrow lands. The
  // projectile is captured as a raw pointer, because an owning one inside its own subscription
  // would keep it alive.
  const auto hit = [type, damage, arrow, source = EntityRef<LivingCreature>(attacker), flying = projectile.get()](
                       bool, Entity* entity, Vector3i) {
    if (entity) entity->ProduceImpact(damage, flying->LastDirection, arrow, type, source.Get());
  };
  projectile->ShotRecord = std::make_shared<Engine::Subscription>(
      projectile->OnFlyFinish.Subscribe(std::function<void(bool, Entity*, Vector3i)>(hit)));
  IVehicle* vehicle = defender.Vehicle();
  projectile->Shoot(SPEED, Engine::ToEuler(Engine::LookRotation(direction)), direction, false, &defender,
                    vehicle ? &vehicle->Entity() : nullptr, false, true, 0, true);
}

}  // namespace

void ShieldController::PerformOnNegateAction(DamageType type, float damage, Vec3 faceDir, Vec3 attackDir,
                                             LivingCreature* attacker, const ItemPtr& attackerItem,
                                             LivingCreature& underAttack) {
  if (attackerItem && attackerItem->ItemId == ItemId::Arrow)
    return ReturnArrow(type, damage, faceDir, attacker, underAttack);
  if (attackerItem) return;
  if (type == DamageType::RocketBlast || type == DamageType::Blast) {
    underAttack.Propel(attackDir, 1);
  } else if (attacker && !attacker->IsDead()) {
    // Only the level part of the reversed attack is used, and the lift is fixed: an attack along
    // (0, 0, 1) throws the attacker along (0, 0.25, -1).
    const Vec3 back = -Engine::Normalize(attackDir);
    attacker->Propel({back.x, 0.25f, back.z}, 2);
  }
}

}  // namespace Qel::Quarvo
