/*
 * Shows the sentence and the keys of one tutorial step and fits the card to the screen. Show() and
 * Hide() set _step, on which the rest depends; Refresh() writes the contents when the step or the
 * input device changes. Look() runs every frame, because panels open and close without telling the
 * card, and sets visibility and width.
 */
#include "ui/tutorial/TutorialCard.h"

#include <algorithm>
#include <sstream>
#include <vector>

#include "engine/input/Input.h"
#include "engine/scene/Scenes.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/Ui.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "ui/framework/UIManager.h"
#include "ui/hud/PlayerHUDPanel.h"
#include "ui/tutorial/TutorialSteps.h"

namespace Qel::Quarvo {

namespace {

constexpr float WIDEST = 1000, NARROWEST = 600, GAP = 16;  // units

// The keys for a step: "Space", or "W A S D" for two axes.
std::string KeysOf(const TutorialStepBase& step) {
  // Keys behind a minus are gathered in front of each other, the rest in order. With "-S W" and
  // then "-A D", keys becomes W, D and back becomes A, S; putting back after the first key gives W
  // A S D. The order of the step's actions therefore matters.
  std::vector<std::string> keys, back;  // as they lie under the hand: W A S D
  for (const Engine::ActionId action : step.Actions) {
    std::istringstream bindings(Engine::Input::Bindings(action));
    std::string first, second;
    bindings >> first >> second;
    if (first.starts_with('-')) back.insert(back.begin(), Engine::Input::KeyCap(first.substr(1)));
    keys.push_back(Engine::Input::KeyCap(first.starts_with('-') ? second : first));
  }
  // An empty list has no second position to insert at.
  keys.insert(keys.begin() + (keys.empty() ? 0 : 1), back.begin(), back.end());
  std::string text;
  for (const std::string& key : keys) text += (text.empty() ? "" : " ") + key;
  return text;
}

}  // namespace

void TutorialCard::OnCreate() {
  const Engine::ObjectRef self(&Object());
  Engine::ObjectRef arrow;
  Engine::Bind(self, "Card", _card);
  Engine::Bind(self, "Cover", _cover);
  Engine::Bind(self, "Arrow", arrow);
  _arrow = arrow->Add<TutorialArrowIcon>();
  _card->SetActive(false);
  _device = Engine::Input::DeviceChanged.Subscribe([this](Engine::InputDevice) { Refresh(); });
}

void TutorialCard::Show(TutorialStepBase& step) {
  _step = Engine::Ref<TutorialStepBase>(&step);
  _card->SetActive(true);
  Refresh();
  Look();
}

void TutorialCard::Hide(const TutorialStepBase& step) {
  if (_step.Get() != &step) return;
  _step = nullptr;
  _card->SetActive(false);
}

void TutorialCard::Refresh() {
  if (!_step) return;
  Engine::Ref<Engine::Label> sentence, key;
  Engine::ObjectRef cap;
  Engine::Bind(_card, "Sentence", sentence);
  Engine::Bind(_card, "Key", cap);
  // The step's text is the name of a UIElement; an unknown name falls back to None.
  sentence->SetText(IServiceLocator::Instance->LocalizationController()->GetDescription(
      KitloCore::FromName<UIElement>(_step->Text).value_or(UIElement::None)));
  const std::string keys = Engine::Input::ActiveDevice() == Engine::InputDevice::Keyboard ? KeysOf(*_step) : "";
  cap->SetActive(!keys.empty());
  if (const Engine::ObjectRef next = Engine::FindPart(_card, "Next")) next->SetActive(_step->HasNext);
  if (const Engine::ObjectRef skip = Engine::FindPart(_card, "Skip")) skip->SetActive(_step->HasSkip);
  Engine::Bind(cap, "Text", key);
  key->SetText(keys);
}

bool TutorialCard::IsCovered(PanelType screen) {
  // No active panel counts as covered, while the HUD never covers a step.
  const Panel* active = UIManager::Instance().ActivePanel();
  return !active || (active->Type() != PanelType::PlayerHUDPanel && active->Type() != screen);
}

float TutorialCard::Top() {
  const Engine::ObjectRef lessons = Engine::FindByPath("Tutorial");
  const auto card = lessons ? lessons->Find<TutorialCard>() : nullptr;
  // Only a step that is covered gives up its room. With no step the height still counts, so the
  // value does not jump between two lessons.
  if (!card || (card->_step && IsCovered(card->_step->Screen()))) return 0;
  const Engine::RectNode& place = Engine::RectNode::Of(*card->_card);
  return place.AnchoredPosition().y + place.Size().y;
}

void TutorialCard::Look() {
  const bool isCovered = _step && IsCovered(_step->Screen());
  // Switches the whole canvas, while Show() and Hide() switch the card alone. A covered step thus
  // keeps its contents and returns unchanged.
  Object().Find<Engine::Canvas>()->Enabled = _step && !isCovered;
  if (isCovered) _arrow->Hide();  // the step shows it again
  if (!_step) return;
  float room = Engine::RectNode::Of(Object()).LocalRect().Width - 2 * GAP;
  const auto* hud = dynamic_cast<PlayerHUDPanel*>(UIManager::Instance().GetPanel(PanelType::PlayerHUDPanel));
  // Thumbs walk and jump beside it, except while a lesson only tells something.
  if (hud && Engine::Input::ActiveDevice() == Engine::InputDevice::Touch && !_step->HasNext)
    room = hud->Controls().WidthBetween() - 2 * GAP;
  Engine::RectNode& card = Engine::RectNode::Of(*_card);
  // A room of 1248 units gives a card of 1000. Between the thumbs 468 units would still give 600,
  // as the narrowest width goes before the gap.
  card.SetSize({std::clamp(room, NARROWEST, WIDEST), card.Size().y});
}

void TutorialCard::OnUpdate() { Look(); }

}  // namespace Qel::Quarvo
