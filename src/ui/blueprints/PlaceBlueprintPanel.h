// Looks for a place for a building plan. Then it is built block by block along a guide, or at once, which costs coins
// where there is a service that keeps them. Main thread.
#pragma once

#include "blueprints/model/Blueprint.h"
#include "ui/blueprints/PlanCameraPanel.h"
#include "ui/framework/PlayTests.h"

namespace Qel::Quarvo {

struct BlueprintPlace;

class PlaceBlueprintPanel final : public PlanCameraPanel, public IPlayTestPlaceBluePrintsPanel {
 public:
  static constexpr PanelType TYPE = PanelType::PlaceBlueprintPanel;
  using PlanCameraPanel::PlanCameraPanel;

  PanelType Type() const override { return TYPE; }
  void Open(PanelParams options) override;  // PlaceBlueprintOptions

  // --- Scripted play
  void ClickRotate() override { PressPart("Rotate"); }
  void ClickAccept() override { PressPart("Accept"); }
  void ClickInstantPlace() override { PressPart("InstantPlace"); }
  void ClickBack() override { PressPart("Back"); }
  void MoveBluePrint(Engine::Vec3 direction, bool state) override { PlanCameraPanel::MoveBluePrint(direction, state); }

 protected:
  void OnCreate() override;
  void OnBackButtonClicked() override;

 private:
  void Place(bool instant);
  void Build(const BlueprintPlace& place, bool instant);
  void Buy(const BlueprintPlace& place);
  void HoldBox(bool isHeld);  // true: the plan's box can neither be moved, turned nor placed

  BlueprintPtr _blueprint;
  bool _isBuying = false, _isHeld = false;
};

}  // namespace Qel::Quarvo
