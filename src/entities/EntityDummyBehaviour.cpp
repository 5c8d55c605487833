#include "entities/EntityDummyBehaviour.h"

#include "entities/LivingCreature.h"
#include "entities/views/EntityGo.h"

namespace Qel::Quarvo {

// What lives walks there; everything else is there at once.
void EntityDummyBehaviour::DummyUpdate() {
  constexpr float FAR_ENOUGH = 0.1f;  // blocks, squared
  auto* creature = dynamic_cast<LivingCreature*>(&_entity);
  const Engine::Vec3 target = _entity.NetTrPosition;
  if (creature && !creature->IsDead()) {
    if (Engine::SquaredLength(target - creature->Position()) > FAR_ENOUGH)
      creature->MoveOnTarget(target, creature->NetNeedRun, false, 1);
    else
      creature->LookAtTarget(target, 1);
    return;
  }
  _entity.SetPosition(target);
  _entity.SetLook(_entity.NetRotY);
}

}  // namespace Qel::Quarvo
