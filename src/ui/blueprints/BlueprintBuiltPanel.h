// Lies over the flight around a building that is finished, and closes with it. Then, if the plan was one of the
// catalogue, the next of its category is unlocked. Main thread.
#pragma once

#include <memory>

#include "blueprints/camera/BlueprintPanelOptions.h"
#include "kitlo/Guid.h"
#include "ui/framework/Panel.h"
#include "ui/framework/PlayTests.h"

namespace Qel::Quarvo {

class IServiceLocator;

class BlueprintBuiltPanel final : public Panel, public IPlayTestBluePrintBuildPanel {
 public:
  static constexpr PanelType TYPE = PanelType::BlueprintBuiltPanel;
  static constexpr float EnableSystemBackButtonTimer = 2;  // s
  explicit BlueprintBuiltPanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Empty; }
  bool AddToOpeningHistory() const override { return false; }
  bool SystemBackButtonEnabled() const override { return _systemBackButtonEnabled; }

  void Open(PanelParams options) override;  // BlueprintBuiltPanelParams
  void Close(bool bySystemButton) override;

  void ClickSkip() override { PressPart("Skip"); }

 protected:
  void OnCreate() override;

 private:
  void OnFlyingStateChanged(bool started);
  Engine::Routine EnableBack();

  IServiceLocator& _container;
  KitloCore::Guid _flyingAnimationId;
  bool _systemBackButtonEnabled = false;
};

}  // namespace Qel::Quarvo
