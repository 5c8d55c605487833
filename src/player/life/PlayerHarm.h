// Damage to the local player: shields and armour against it, wolves that help him, the lost health and the push. Main
// thread.
#pragma once

#include <memory>

#include "core/signals/Subscriptions.h"
#include "engine/base/Vec.h"
#include "kitlo/enums/DamageType.h"

namespace Qel::Quarvo {

class Entity;
class IClientPlayerController;
class IServiceLocator;
class Item;
class LivingCreature;

class PlayerHarm {
 public:
  static constexpr float MinUpPropelInterval = 0.1f;  // s

  PlayerHarm(IServiceLocator& container, IClientPlayerController& player) : _container(container), _player(player) {}

  void Follow();  // listens to the player's stats, which must exist

  // `value`: health points; `direction`: that of the hit, towards the player. Where a server decides health, it is only
  // told of the hit.
  void ProduceImpact(float value, Engine::Vec3 direction, const std::shared_ptr<Item>& item, KitloCore::DamageType type,
                     Entity* attacker);
  static bool DecreaseArmor(KitloCore::DamageType type);  // whether this damage wears armour out
  KitloCore::DamageType LastDamageType() const { return _miniGamesDamageType; }

 private:
  bool Burns(KitloCore::DamageType type, const LivingCreature* attacker);  // false: the fire does not hurt the player
  void CallWolves(KitloCore::DamageType type, float value, LivingCreature& attacker);  // tame wolves help the player
  void Thorns(KitloCore::DamageType type, Engine::Vec3 direction, Entity* attacker);
  void Push(KitloCore::DamageType type, float damage, Engine::Vec3 direction);
  void OnReceiveDamage(float damage, KitloCore::DamageType type);

  IServiceLocator& _container;
  IClientPlayerController& _player;
  KitloCore::DamageType _miniGamesDamageType = KitloCore::DamageType::None;
  double _lastUpPropelTime = -1;  // s
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
