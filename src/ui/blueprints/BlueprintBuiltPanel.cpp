/*
 * Runs the flight around a finished building and afterwards asks the catalogue for the next plan.
 * Open checks its options, listens for the end of the flight and only then starts it; that end, or
 * a press on Skip, takes the screen away. Close tells the manager that the flight is over and, for
 * a shared plan, starts RequestNewBlueprint, which does not depend on the screen.
 */
#include "ui/blueprints/BlueprintBuiltPanel.h"

#include "blueprints/guides/BlueprintManager.h"
#include "blueprints/model/BuiltPlans.h"
#include "engine/frame/Application.h"
#include "helpers/paths/PathHelper.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IUnlockProgress.h"
#include "shell/ports/PregeneratedBlueprintsController.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

namespace {

void ShowNewBlueprintPanel(IServiceLocator& container, const std::shared_ptr<Blueprint>& unlocked) {
  if (IUnlockProgress* progress = container.BlueprintsProgressController()) progress->UpdateProgress(unlocked);
  UIManager::Instance().Show(PanelType::BlueprintPreviewUnlockedPanel, ValueOptions<BlueprintPtr>(unlocked));
}

// Building one plan of the catalogue unlocks the next of its category, once.
Engine::Routine RequestNewBlueprint(IServiceLocator& container, BlueprintPtr built) {
  // Gives Close a frame to finish. The plan is held by value, since the screen may have let go of
  // it when the routine goes on.
  co_await Engine::NextFrame();
  IUnlockProgress* progress = container.BlueprintsProgressController();
  PregeneratedBlueprintsController* catalogue =
      container.Network() ? container.Network()->PregeneratedBlueprints() : nullptr;
  if (!progress || !catalogue || !progress->IsNeedToUnlock(*built)) co_return;
  catalogue->UnlockBlueprint(built->SharedInfo.Category,
                             [&container, built](const std::shared_ptr<Blueprint>& unlocked) {
                               // Without an unlocked plan, the built one is not marked as used.
                               if (!unlocked) return;
                               SetBlueprintUnlockUsed(built->Uid());  // also when the player has left the world
                               if (container.GameInjected()) ShowNewBlueprintPanel(container, unlocked);
                             });
}

}  // namespace

void BlueprintBuiltPanel::OnCreate() {
  OnClick("Skip", [] { UIManager::Instance().CloseIfActive(TYPE); });
}

void BlueprintBuiltPanel::Open(PanelParams options) {
  const auto given = As<BlueprintBuiltPanelParams>(options);
  BlueprintManager* manager = _container.BlueprintManager();
  // Thrown before Panel::Open, so a refused screen has not been opened.
  if (!given || !manager) throw SubjectGone("There is no building to look at");
  Panel::Open(std::move(options));
  WhileOpen(manager->FlyingStateChanged.Subscribe([this](bool started) { OnFlyingStateChanged(started); }));
  // Set anew each time, because EnableBack may have left it true at an earlier showing.
  _systemBackButtonEnabled = false;
  if (given->InstantBuild) UIManager::Instance().SkipPreviousPanel();
  SetPlainText("Name", PathHelper::GetPureName(given->Name));
  // Names this flight; Close hands the same id back to the manager.
  _flyingAnimationId = KitloCore::Guid::NewGuid();
  manager->StartFlyingAroundBlueprint(_flyingAnimationId, given->PlayerPos, given->PlayerSize);
  StartRoutine(EnableBack());
}

Engine::Routine BlueprintBuiltPanel::EnableBack() {
  co_await Engine::Seconds(EnableSystemBackButtonTimer);
  _systemBackButtonEnabled = true;
}

// He may be about to press "Skip" as the flight ends.
void BlueprintBuiltPanel::OnFlyingStateChanged(bool started) {
  if (!started) UIManager::Instance().TakeAway(TYPE);
}

void BlueprintBuiltPanel::Close(bool bySystemButton) {
  // A second call does nothing, so the unlock is not asked for twice.
  if (!IsOpen()) return;
  // Read first, so that it does not matter what Panel::Close does with the options.
  const auto built = As<BlueprintBuiltPanelParams>(Options());
  Panel::Close(bySystemButton);
  BlueprintManager* manager = _container.BlueprintManager();
  if (!manager) return;
  manager->RaiseOnFlyingStatechanged(_flyingAnimationId, false);
  // Started with the application and not with StartRoutine, because this screen has just closed.
  if (built->Blueprint && built->Blueprint->SharedInfo.IsShared())
    Engine::Application::Current().Routines().Start(RequestNewBlueprint(_container, built->Blueprint));
}

}  // namespace Qel::Quarvo
