// After a plan was marked out: first its picture, which is turned and zoomed with fingers, mouse or keys, then its
// name. Main thread.
#pragma once

#include <memory>

#include "blueprints/camera/BlueprintPanelOptions.h"
#include "input/camera/SwipeController.h"
#include "ui/framework/Panel.h"
#include "ui/framework/PlayTests.h"

namespace Qel::Engine {
// Named only, since the panel holds no more than Refs to them here; code that reaches into the
// field or the picture needs their full headers.
class InputField;
class RawImage;
}  // namespace Qel::Engine

namespace Qel::Quarvo {

class IServiceLocator;

class SetBlueprintNamePanel final : public Panel, public IPlayTestSetBlueprintNamePanel {
 public:
  static constexpr PanelType TYPE = PanelType::SetBlueprintNamePanel;
  // Only a reference is kept, so the container must outlive the panel.
  explicit SetBlueprintNamePanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Image; }
  std::string TextForSocialSharing() const override;

  void Open(PanelParams options) override;  // SetBlueprintNamePanelOptions
  void Close(bool bySystemButton) override;

  // --- Scripted play
  void ClickAcceptScreenshot() override { PressPart("AcceptPicture"); }
  // The scripted clicks find their controls by name, so a part that is renamed on the panel must
  // be renamed here too.
  void ClickAcceptName() override { PressPart("AcceptName"); }
  void ClickSocialSharing() override { PressPart("SocialSharing"); }
  void ChangeBluePrintName(const std::string& name) override;

 protected:
  void OnCreate() override;

 private:
  void AcceptScreenshot();
  void AcceptName();
  void OnNameInputFieldChanged(const std::string& text);
  void Save(std::string name);
  // Being const, it cannot set _screenshotAccepted itself: whoever switches between the two groups
  // has to keep that flag in step.
  void ShowGroup(bool isPicture) const;
  void Turn(Engine::Vec2 degrees) const;
  Engine::Routine FollowKeys();

  IServiceLocator& _container;
  // Null in a newly made panel, unlike _container, which is bound for the panel's whole life.
  std::shared_ptr<SetBlueprintNamePanelOptions> _panelOptions;
  Engine::Ref<Engine::RawImage> _picture;
  Engine::Ref<Engine::InputField> _name;
  SwipeController _swipes;
  float _lookDeltaY = 0;
  bool _screenshotAccepted = false;
};

}  // namespace Qel::Quarvo
