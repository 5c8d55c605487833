/*
 * Puts the question for the player's age before whatever is to follow, and stores the answer.
 * AskAgeBeforeCompany skips the question if an age is stored; otherwise it shows the panel with an
 * action that closes it and goes on. The panel keeps these options from Open until Confirm, which
 * writes the age, then settles the chat, and runs the action last.
 */
#include "ui/settings/SetAgePanel.h"

#include <stdexcept>

#include "engine/assets/Resources.h"
#include "engine/scene/Template.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectNode.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/settings/IGameSettings.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

void AskAgeBeforeCompany(IServiceLocator& container, const Engine::ObjectRef& owner, std::function<void()> then,
                         bool mayGoBack) {
  if (PrefsManager::I().PlayerAge.HasKey()) return then();
  const ILocalizationController& texts = *container.LocalizationController();
  SetAgePanelOptions question;
  question.MessageText = texts.GetDescription(UIElement::PlayerAge);
  question.OkButtonText = texts.GetDescription(UIElement::ConfirmButton);
  question.MayGoBack = mayGoBack;
  // The panel is closed before `then` runs, so that whatever follows does not start beneath the
  // question.
  question.OkButtonAction = [owner, then = std::move(then)] {
    UIManager::Instance().CloseIfActive(PanelType::SetAgePanel);
    if (owner) then();
  };
  UIManager::Instance().Show(PanelType::SetAgePanel, std::move(question));
}

void SetAgeBanner::SetAge(const std::string& age) { Object().Find<Engine::Label>()->SetText(age); }

void SetAgePanel::OnCreate() {
  AddScale();
  Bind("Age", _slider);
  _slider->SetRange(0, MaxAge, true);
  WhileThere(_slider->Changed.Subscribe([this](float value) { OnSliderValueChange(value); }));
  OnClick("Ok", [this] { Confirm(); });
}

void SetAgePanel::AddScale() {
  constexpr int STEP = 10;
  const auto source = Engine::Resources::Load<Engine::Template>("UI/SetAgeBanner");
  Engine::ObjectRef grid;
  Bind("Grid", grid);
  // The marks run from 10 to 90, as the end of the scale gets none. Both anchors lie at the age's
  // share of the width: 30 of 100 stands at 0.3. Without the template the scale stays bare.
  for (int age = STEP; source && age < MaxAge; age += STEP) {
    const Engine::ObjectRef banner = Engine::Instantiate(*source, grid);
    const Engine::Vec2 place(float(age) / MaxAge, 0.5f);
    Engine::RectNode::Of(*banner).SetAnchors(place, place);
    banner->Add<SetAgeBanner>()->SetAge(std::to_string(age));
  }
}

void SetAgePanel::Open(PanelParams options) {
  _options = As<SetAgePanelOptions>(options);
  // Thrown before the panel opens, since Confirm and the texts below read _options without asking
  // again.
  if (!_options) throw std::invalid_argument("The question for the age needs to know what follows");
  Panel::Open(std::move(options));
  SetText("Message", _options->MessageText);
  SetText("Ok/Text", _options->OkButtonText);
  // The slider reports only changes, so the number and the button are set here for the value it
  // already has.
  OnSliderValueChange(_slider->Value());
}

// Nobody is 0 years old: whoever has not moved the slider yet has not answered.
void SetAgePanel::OnSliderValueChange(float value) {
  SetText("AgeText", std::to_string(int(value)));
  SetInteractable("Ok", value >= 1);
}

void SetAgePanel::Confirm() {
  PrefsManager& prefs = PrefsManager::I();
  const int age = int(_slider->Value());
  prefs.PlayerAge.Set(age);
  IGameSettings& settings = *_container.GameSettings();
  // Chat that is off stays off unless the options allow a change. Otherwise it is on exactly when
  // it is not locked, which is asked after the new age has been stored.
  if (_options->CanChangeChatStatus || settings.ChatStatus()) settings.SetChatStatus(!prefs.IsChatLocked());
  // A copy, because the action closes this panel and may lead to another Open, which replaces
  // _options while the function still runs.
  const std::function<void()> next = _options->OkButtonAction;
  if (next) next();
}

}  // namespace Qel::Quarvo
