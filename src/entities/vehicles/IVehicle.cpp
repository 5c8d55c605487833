/*
 * Holds the two answers that vehicles share about letting a player aboard; both depend on the
 * CreaturesServe rule.
 */
#include "entities/vehicles/IVehicle.h"

#include <cmath>

#include "entities/LivingCreature.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IUIManager.h"

namespace Qel::Quarvo {

bool IVehicle::SeatsAgain(const LivingCreature& rider) {
  constexpr float NEAR = 3;  // blocks sideways
  const Quarvo::Entity& self = Entity();
  // Height is left out: a rider 2 blocks off along both x and z is 2.83 away and sits down again,
  // however far he has sunk.
  const Engine::Vec3 way = rider.Position() - self.Position();
  return rider.Dimension() == self.Dimension() && std::hypot(way.x, way.z) < NEAR &&
         RulesOf(self.Container()).CreaturesServe;
}

bool IVehicle::TakesPlayers() {
  const IServiceLocator& container = Entity().Container();
  const bool isFree = RulesOf(container).CreaturesServe;
  if (!isFree && !SetOutAt.HasJustBeen() && container.UIManager())
    container.UIManager()->ShowNotice(UIElement::RestsTogether);
  return isFree;
}

}  // namespace Qel::Quarvo
