/*
 * Decides when the tutorial begins. The constructor registers the component types and listens for
 * injected games; each game leads to a subscription to its world, and that world's signal leads to
 * the checks and to the tutorial object itself. _subscriptions lasts as long as this object, while
 * _world holds only what belongs to the current game.
 */
#include "ui/tutorial/Tutorial.h"

#include "engine/assets/Resources.h"
#include "engine/scene/Template.h"
#include "kitlo/records/PlayerData.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/UnfinishedFeatures.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/settings/PrefsManager.h"
#include "ui/tutorial/TutorialAnimation.h"
#include "ui/tutorial/TutorialBasic.h"
#include "ui/tutorial/TutorialCard.h"
#include "ui/tutorial/TutorialStageBuilding.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

Tutorial::Tutorial(IServiceLocator& container) : _container(container) {
  // These types are registered even when the tutorial is switched off, as the flag is tested only
  // afterwards.
  Engine::RegisterComponent<TutorialAnimation>("TutorialAnimation");
  Engine::RegisterComponent<TutorialBasic>("TutorialBasic");
  Engine::RegisterComponent<TutorialCard>("TutorialCard");
  Engine::RegisterComponent<TutorialStageBase>("TutorialStageBase");
  Engine::RegisterComponent<TutorialStageBuilding>("TutorialStageBuilding");
  Engine::RegisterComponent<TutorialStepBase>("TutorialStepBase");
  Engine::RegisterComponent<TutorialStepClick>("TutorialStepClick");
  Engine::RegisterComponent<TutorialStepDoubleClick>("TutorialStepDoubleClick");
  Engine::RegisterComponent<TutorialStepLook>("TutorialStepLook");
  _subscriptions.Add<&Tutorial::OnInjectedGame>(_container.InjectedGame, this);
  if (!UnfinishedFeatures::TutorialEnabled) return;
  PrefsManager::I().TutorialBasicCreativePassed.Set(false);
  PrefsManager::I().TutorialBasicSurvivalPassed.Set(false);
}

void Tutorial::OnInjectedGame() {
  // Drops the subscription to the world of the game before, so that only the current one can begin
  // a tutorial.
  _world.Clear();
  if (UnfinishedFeatures::TutorialEnabled)
    _world.Add<&Tutorial::OnWorldBuilded>(_container.World()->WorldBuilded, this);
}

void Tutorial::OnWorldBuilded() {
  // One signal is enough: a second one from the same world must not create a second tutorial.
  _world.Clear();
  const WorldData& world = _container.GameData()->WorldData;
  const PrefsManager& prefs = PrefsManager::I();
  // Creative worlds have a flag of their own; every other game type shares the survival one.
  const bool isPassed =
      (world.GameType == GameType::Creative ? prefs.TutorialBasicCreativePassed : prefs.TutorialBasicSurvivalPassed)
          .Get();
  IClientPlayerController* player = LocalPlayer();
  if (isPassed || !player || world.MultiplayerType != MultiplayerType::None ||
      player->PlayerData().DimensionType != DimensionType::Upper)
    return;
  const auto source = Engine::Resources::Load<Engine::Template>("UI/Tutorial");
  if (source) Engine::Instantiate(*source, {}, {.Name = "Tutorial"})->Find<TutorialBasic>()->Begin();
}

}  // namespace Qel::Quarvo
