// Marks out a new building plan: the player moves a box about and makes it larger, and what lies in it becomes the
// plan. SetBlueprintNamePanel follows. Main thread.
#pragma once

#include <memory>

#include "blueprints/camera/BlueprintPanelOptions.h"
#include "ui/blueprints/PlanCameraPanel.h"
#include "ui/framework/PlayTests.h"

namespace Qel::Quarvo {

class MakeBlueprintPanel final : public PlanCameraPanel, public IPlayTestMakeBlueprintPanel {
 public:
  static constexpr PanelType TYPE = PanelType::MakeBlueprintPanel;
  using PlanCameraPanel::PlanCameraPanel;

  PanelType Type() const override { return TYPE; }
  void Open(PanelParams options) override;  // MakeBlueprintOptions, or none

  // --- Scripted play
  void ClickAccept() override { PressPart("Accept"); }
  void ClickBack() override { PressPart("Back"); }
  void MoveBluePrint(Engine::Vec3 direction, bool state) override { PlanCameraPanel::MoveBluePrint(direction, state); }
  void RecizeBlueprint(Engine::Vec3 direction, bool state) override;

 protected:
  void OnCreate() override;
  void OnBackButtonClicked() override;

 private:
  void Make();
  void OnChangeSizeDown(Vector3i step);

  std::shared_ptr<MakeBlueprintOptions> _panelOptions;
};

}  // namespace Qel::Quarvo
