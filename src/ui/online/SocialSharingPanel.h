// A picture of the screen to show to others, and the button that takes it. Main thread.
#pragma once

#include <filesystem>

#include "engine/frame/RoutineRunner.h"
#include "ui/framework/Panel.h"
#include "ui/framework/PlayTests.h"

namespace Qel::Quarvo {

class IServiceLocator;

struct SocialSharingPanelOptions : PanelOptions {
  Engine::TexturePtr Screenshot;
  std::string ScreenshotPath, TextToShare;
};

class SocialSharingPanel final : public Panel, public IPlayTestSocialSharingPanel {
 public:
  static constexpr PanelType TYPE = PanelType::SocialSharingPanel;

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Transparent; }
  Quarvo::BackgroundEffectType BackgroundEffectType() const override { return Quarvo::BackgroundEffectType::Blur; }
  bool AddToOpeningHistory() const override { return false; }
  void Open(PanelParams options) override;

  // --- Scripted play
  void ClickShare() override { PressPart("Share"); }

 protected:
  void OnCreate() override;

 private:
  void KeepPicture(const std::filesystem::path& taken);

  std::filesystem::path _kept;  // the copy among the player's pictures; empty: not yet
};

// Takes a picture of the screen for SocialSharingPanel. On a button: <Component type="SocialSharingButton"/>.
class SocialSharingButton : public Engine::Component {
 protected:
  void OnCreate() override;

 private:
  Engine::Routine TakePicture();

  Engine::RunRef _taking;
  Engine::Subscription _click;
};

}  // namespace Qel::Quarvo
