// Asks how old the player is: young ones have no chat. Mostly there is no way around it but an answer. Main thread.
#pragma once

#include <functional>

#include "engine/scene/SceneObject.h"
#include "engine/ui/Slider.h"
#include "shell/settings/PrefsManager.h"
#include "ui/framework/Panel.h"

namespace Qel::Quarvo {

class IServiceLocator;

struct SetAgePanelOptions : OneButtonPanelOptions {  // OkButtonAction must close the screen
  bool CanChangeChatStatus = false;                  // the answer may also switch the chat on
  bool MayGoBack = false;                            // the back key closes the question
};

// Before the player first meets others he is asked for his age; then, or at once, `then` runs. Unless `owner` has gone,
// or he has gone back, where he may.
void AskAgeBeforeCompany(IServiceLocator& container, const Engine::ObjectRef& owner, std::function<void()> then,
                         bool mayGoBack = false);

// A number under the slider. On a Label.
class SetAgeBanner : public Engine::Component {
 public:
  void SetAge(const std::string& age);
};

class SetAgePanel final : public Panel {
 public:
  static constexpr PanelType TYPE = PanelType::SetAgePanel;
  static constexpr int MaxAge = 100, EnableChatAge = PrefsManager::CHAT_AGE;
  explicit SetAgePanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundEffectType BackgroundEffectType() const override { return Quarvo::BackgroundEffectType::Blur; }
  bool CanOverlay() const override { return true; }
  bool AddToOpeningHistory() const override { return false; }
  bool SystemBackButtonEnabled() const override { return _options && _options->MayGoBack; }
  void Open(PanelParams options) override;  // SetAgePanelOptions

 protected:
  void OnCreate() override;

 private:
  void AddScale();
  void OnSliderValueChange(float value);
  void Confirm();

  IServiceLocator& _container;
  std::shared_ptr<SetAgePanelOptions> _options;
  Engine::Ref<Engine::Slider> _slider;
};

}  // namespace Qel::Quarvo
