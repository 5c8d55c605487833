#include "entities/EntityDummyBehaviour.h"

#include "entities/LivingCreature.h"
#include "entities/movement/Surroundings.h"
#include "entities/views/EntityGo.h"
#include "shell/IServiceLocator.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

EntityDummyBehaviour::EntityDummyBehaviour(Entity& entity) : _entity(entity) { _entity.IsDummy = true; }

// What lives walks there; everything else is there at once.
void EntityDummyBehaviour::DummyUpdate() {
  constexpr float FAR_ENOUGH = 0.1f;  // blocks, squared
  auto* creature = dynamic_cast<LivingCreature*>(&_entity);
  const Engine::Vec3 target = _entity.NetTrPosition;
  if (!creature || creature->IsDead()) {
    _entity.SetPosition(target);
    _entity.SetLook(_entity.NetRotY);
  } else if (Engine::SquaredLength(target - creature->Position()) > FAR_ENOUGH) {
    creature->MoveOnTarget(target, creature->NetNeedRun, false, 1);
  } else {
    creature->LookAtTarget(target, 1);
  }
  if (_entity.IsVisible()) SetLight();
}

void EntityDummyBehaviour::SetLight() {
  if (EntityGo* view = _entity.View()) view->SetLight();
}

VoxelPtr EntityDummyBehaviour::LitCell(const Entity& replica) {
  const VoxelPtr place(*replica.Container().World(), replica.Dimension(), replica.NetPosition);
  return IsLiquid(place) ? place.GetUp() : place;
}

}  // namespace Qel::Quarvo
