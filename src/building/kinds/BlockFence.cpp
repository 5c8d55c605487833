#include "building/kinds/BlockFence.h"

#include <vector>

#include "building/kinds/Kinds.h"
#include "entities/LivingCreature.h"
#include "helpers/values/Conversions.h"
#include "player/life/PlayerLeashController.h"
#include "shell/GameRules.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/ISoundManager.h"
#include "shell/records/LeadData.h"

namespace Qel::Quarvo {

using Engine::Vec3;

bool BlockFence::UseStatic(IPlayerController* player, DimensionType dimension, Vector3i fence,
                           IServiceLocator& container) {
  // In a shared world nobody would tell friends, who would go on seeing the lead.
  if (!container.EntityLifeCycleSystem() || !RulesOf(container).CreaturesServe) return false;
  const Vec3 knot = ToV3(fence);
  ISoundManager* sounds = container.SoundsManager();
  std::vector<LivingCreature*> led;
  for (LivingCreature* creature : container.EntityLifeCycleSystem()->GetLivingCreatureEntities())
    if (!creature->IsDead() && creature->LeadKnot && creature->Dimension() == dimension) led.push_back(creature);

  bool isUntied = false;
  for (LivingCreature* creature : led) {
    if (!creature->LeadKnot->PlayerId.empty() || creature->LeadKnot->Pos != knot) continue;
    creature->RemoveLeadLine(true);
    isUntied = true;
  }
  auto* holder = dynamic_cast<IClientPlayerController*>(player);
  if (isUntied || !holder) return isUntied;

  bool isTied = false;
  for (LivingCreature* creature : led) {
    if (creature->LeadKnot->PlayerId.empty() || creature->LeadKnot->PlayerId != holder->PlayerId()) continue;
    holder->Leash()->LeadKnotRemove(*creature);
    *creature->LeadKnot = {.PlayerId = {}, .Pos = knot};
    isTied = true;
  }
  if (isTied && sounds) sounds->PlayLeash(knot);
  return isTied;
}

bool Actions::UseFence(const Block& kind, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3 normal,
                       IServiceLocator& container) {
  return kind.UseOrdinary(player, dimension, at, normal, container) ||
         BlockFence::UseStatic(player, dimension, at, container);
}

bool Actions::UseWall(const Block&, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3,
                      IServiceLocator& container) {
  return BlockFence::UseStatic(player, dimension, at, container);
}

}  // namespace Qel::Quarvo
