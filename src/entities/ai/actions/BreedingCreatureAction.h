// Two creatures in love walk to each other, stand together for a while, and have a young one. Both have this action;
// each looks in every tick whether the other still breeds with it. Main thread.
#pragma once

#include "entities/EntityRef.h"
#include "entities/ai/CreatureAction.h"

namespace Qel::Quarvo {

class BreedingCreatureAction final : public CreatureAction {
 public:
  enum class State { WalkToPartner, MakeBreed };

  void Set(CreatureBrains&, CreatureBrains& partner, bool leading);
  void Enter() override;
  void Update() override;
  TickResult Tick() override;
  void OnDead() override;

 protected:
  void Reset() override;

 private:
  BreedingCreatureAction* Partner() const;  // the other's action; null: it breeds no more, or with somebody else
  void StartWalk();
  void WalkTick(BreedingCreatureAction& partner);
  void BreedTick(BreedingCreatureAction& partner);

  State _state = State::WalkToPartner;
  int _ticksToWait = 0;
  StuckTest _stuck;
  EntityRef<LivingCreature> _partner;
  bool _leading = false, _pathFinded = false;
};

}  // namespace Qel::Quarvo
