// The two screens that show one building plan: over the browser, and after a building that has unlocked it. Main
// thread.
#pragma once

#include "engine/base/Event.h"
#include "ui/blueprints/BlueprintPreviewPanelBase.h"
#include "ui/blueprints/UnlockOverlay.h"
#include "ui/framework/PlayTests.h"
#include "ui/online/FreeCoinsButton.h"

namespace Qel::Quarvo {

// Takes part in scripted play as well, where the parts this screen has no use for are empty
// overrides.
class BlueprintPreviewPanel final : public BlueprintPreviewPanelBase, public IPlayTestBlueprintPreviewPanel {
 public:
  static constexpr PanelType TYPE = PanelType::BlueprintPreviewPanel;
  explicit BlueprintPreviewPanel(IServiceLocator& container) : BlueprintPreviewPanelBase(container) {}

  PanelType Type() const override { return TYPE; }
  bool CanOverlay() const override { return true; }
  void Open(PanelParams options) override;

  // For scripted play.
  IPlayTestFreeCoinsButton& FreeCoins() const override { return *_freeCoins; }
  // Goes through the real button, so a script gets what a player would: buying, downloading or
  // placing, whichever the button stands for.
  void ClickBuild() override { PressPart("GoButton"); }
  void ClickBackGround() override;
  void UseHorizontalSlider(float) override {}
  void UseVerticalSlider(float) override {}
  // The slider serves as a switch: exactly 1 shows the edges, and a value such as 0.5 hides them.
  void UseShowEdgesSlider(float value) override { _blueprintPreviewController->SetShowEdges(value == 1); }
  void ClickScreenShot() override {}

 protected:
  void OnCreate() override;
  void LoadData(BlueprintPtr plan) override;
  void SetupMeshPreview() override;

 private:
  // Bound in OnCreate; FreeCoins() dereferences it, so it must not be called earlier.
  Engine::Ref<FreeCoinsButton> _freeCoins;
};

class BlueprintPreviewUnlockedPanel final : public BlueprintPreviewPanelBase {
 public:
  static constexpr PanelType TYPE = PanelType::BlueprintPreviewUnlockedPanel;
  explicit BlueprintPreviewUnlockedPanel(IServiceLocator& container) : BlueprintPreviewPanelBase(container) {}

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Transparent; }
  void Open(PanelParams options) override;
  void Close(bool bySystemButton) override;

 protected:
  void OnCreate() override;

 private:
  // Added in OnCreate. Close tests it for null, so closing works without it.
  Engine::Ref<UnlockOverlay> _unlockOverlay;
  // Set in Open for a newly unlocked plan only, and emptied in Close.
  Engine::Subscription _unlocked;
};

}  // namespace Qel::Quarvo
