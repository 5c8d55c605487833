// Foes that bear a grudge: a player angers one, and it hunts him until the local player dies, also after the world was
// left. Main thread.
#pragma once

#include "core/signals/Subscriptions.h"
#include "entities/species/foes/Foe.h"

namespace Qel::Quarvo {

class AngryFoe : public Foe {
 public:
  using Foe::Foe;

  bool IsAngry() const;
  void SetIsAngry(bool value);

  void Init(Chunk* chunk, const EntityData& data, bool loaded) override;
  void OnPutToPool() override;

 protected:
  virtual void OnPlayerDied(KitloCore::DamageType) { SetIsAngry(false); }

 private:
  Core::Subscriptions _subscriptions;
};

// A foe that leaves players alone until they hit it or look it in the face.
class ShyFoe : public AngryFoe {
 public:
  using AngryFoe::AngryFoe;

  void Init(Chunk* chunk, const EntityData& data, bool loaded) override;
  void OnHit(float damage, KitloCore::DamageType type, Engine::Vec3 direction, Entity* attacker) override;
  void PlayChaseAndAttackAction(LivingCreature& target, bool checkVisibility) override;

 protected:
  void Think(int64_t /*tick*/) override { CheckPlayersLookAtHead(); }
  void CheckPlayersLookAtHead();  // makes an enemy of a player who does
  void OnPlayerDied(KitloCore::DamageType type) override;
};

}  // namespace Qel::Quarvo
