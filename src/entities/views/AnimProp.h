// Parameters that the clips of creatures share. Asked for by AnimProp(), since their names are known only once the
// program runs.
#pragma once

#include "engine/anim/Animator.h"

namespace Qel::Quarvo {

struct AnimProps {
  Engine::ParamId ExitIdleId = Engine::Param("ExitIdle"), DeadId = Engine::Param("IsDead"),
                  RunId = Engine::Param("FastRun"), WalkId = Engine::Param("IsRunning"),
                  AttackId = Engine::Param("Attack"), FlyId = Engine::Param("Fly"), WingsId = Engine::Param("Wings"),
                  SaddledId = Engine::Param("Saddled"), DrinkId = Engine::Param("Drink"), SitId = Engine::Param("Sit"),
                  SitActionId = Engine::Param("SitAction"), DeathFloor = Engine::Param("Dead_floor"),
                  Fall = Engine::Param("Fall"), MoveMultiplier = Engine::Param("MoveMultiplier"),
                  TransmutationId = Engine::Param("Transmutation");
};

inline const AnimProps& AnimProp() {
  static const AnimProps props;
  return props;
}

}  // namespace Qel::Quarvo
