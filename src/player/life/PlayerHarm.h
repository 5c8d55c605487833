// Every hit on the local player: what fends it off, who answers it, what it costs him and where it throws him.
// Main thread.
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

  void Follow();  // his stats, once he has them

  // Health points; `direction`: of the hit, towards him. A mini-game is only told of it.
  void ProduceImpact(float value, Engine::Vec3 direction, const std::shared_ptr<Item>& item, KitloCore::DamageType type,
                     Entity* attacker);
  static bool DecreaseArmor(KitloCore::DamageType type);  // does armour wear out by it?
  KitloCore::DamageType LastDamageType() const { return _miniGamesDamageType; }

 private:
  bool Burns(KitloCore::DamageType type, const LivingCreature* attacker);  // false: the fire does nothing to him
  void CallWolves(KitloCore::DamageType type, float value, LivingCreature& attacker);  // to his help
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
