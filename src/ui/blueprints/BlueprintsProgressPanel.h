// The part of the HUD that tells how far the guide has come that the player builds or looks at. Its buttons finish it
// at once, which costs coins where there is a service, and take it away. Main thread.
#pragma once

#include "blueprints/model/RichItemId.h"
#include "core/signals/Subscriptions.h"
#include "engine/frame/RoutineRunner.h"
#include "engine/scene/SceneObject.h"
#include "ui/framework/PlayTests.h"

namespace Qel::Quarvo {

class BlueprintManager;
class IServiceLocator;
class ProgressBar;

class BlueprintsProgressPanel final : public Engine::Component, public IPlayTestBlueprintsProgressPanel {
 public:
  static constexpr const char* ProgressTextMask = "{0}/{1}";  // built blocks, all blocks
  explicit BlueprintsProgressPanel(IServiceLocator& container) : _container(container) {}

  void ClickBuy() override { Press("FinishAllButton"); }
  void ClickRemove() override { Press("RemoveButton"); }

 protected:
  void OnCreate() override;

 private:
  void OnInjectedGame();
  void OnEjectedGame() { _events.clear(); }
  void BlueprintInstanceCreated(const BlueprintDimensions& guide);
  void BlueprintOnSightChanged(const BlueprintDimensions& guide);
  void BlueprintInstanceChanged(const BlueprintDimensions& guide);
  void BlueprintInstanceRemoved(const BlueprintDimensions& guide);
  void RemovedFromWaitlist(const BlueprintDimensions& guide);
  void OnDisableUiRequested(bool state);

  void Activate(bool state);
  void RefreshData(const BlueprintDimensions& guide);
  void ShowCount(int placed);
  Engine::Routine AnimateCount();
  Engine::Routine HideSoon();

  void OnBuyAllButtonClicked();
  void OnRemoveBlueprintButtonClicked();
  void Remove(const KitloCore::Guid& guid);
  // Finishes a guide with its show; without `justFinishIt` by the rules of each block, as far as these allow.
  void CompleteBlueprint(const KitloCore::Guid& guid, bool justFinishIt = true);
  Engine::Routine CompleteSoon(KitloCore::Guid guid, bool justFinishIt);
  Engine::Routine DetectActivity();
  void EnableButtons(bool on);
  void Press(const char* button) const;
  bool IsSeen() const;  // the HUD is open
  Engine::ObjectRef Part(const char* name) const;

  IServiceLocator& _container;
  Engine::Ref<ProgressBar> _progressBar;
  BlueprintDimensions _current;  // the guide that is shown; all zero: none
  CountBlocksData _countBlocksData;
  int _animationCursor = -1;  // built blocks that the bar shows; -1: it begins anew
  int _lastCount = -1;        // missing blocks after the last fill of many blocks; -1: none
  bool _animateOnFinish = false;
  bool _activityDetected = false;  // the guide has changed since its buttons were disabled
  Engine::RunRef _counting, _hiding, _detecting;
  std::vector<Engine::Subscription> _events, _presses;
  Core::Subscriptions _phases;
};

}  // namespace Qel::Quarvo
