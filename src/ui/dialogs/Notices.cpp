#include "ui/dialogs/Notices.h"

#include <algorithm>

#include "engine/anim/Tween.h"
#include "engine/base/Utf8.h"
#include "engine/frame/Application.h"
#include "engine/frame/Time.h"
#include "engine/ui/Button.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectNode.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "ui/framework/UIManager.h"
#include "ui/tutorial/TutorialCard.h"

namespace Qel::Quarvo {

namespace {

constexpr float WIDEST = 1100, MARGIN = 32, EDGE = 8, ONE_LINE = 68, TWO_LINES = 112;  // units
// Units from the lower edge: 16 above the quick slots, and 8 above the button for what the player can do just now.
constexpr float AT_EDGE = 8, ABOVE_SLOTS = 128, ABOVE_ACTION = 256;
constexpr float SLIDE = 0.25f;                      // s
constexpr float SHORT_NOTE = 2, SHORT_MESSAGE = 5;  // s that the shortest text stays: below, and at the upper edge
constexpr float LONGEST = 10;                       // s
constexpr float PER_LETTER = 0.12f;                 // s for whoever reads a hundred words a minute
constexpr float PER_SIGN = 2.5f * PER_LETTER;       // a Chinese or Korean letter tells more
// While another message waits, the one at the upper edge goes earlier.
constexpr float SHORT_BEFORE_NEXT = 3, PER_LETTER_BEFORE_NEXT = 0.075f;  // s
constexpr float AT_TOP = 32;                                             // units between a message and the upper edge
constexpr float PICTURE = 104;  // units from the left edge of a message to the end of its picture
// Units at each side of the screen that stay free: the bars of the HUD need them where their pixels are rounded up.
constexpr float BARS = 340;

std::string TextOf(const PopUpNotificationPanelOptions& message) {
  const ILocalizationController* texts = IServiceLocator::Instance->LocalizationController();
  const bool isNamed = message.Text.empty() && message.UiElement != UIElement::None && texts;
  return isNamed ? texts->GetDescription(message.UiElement) : message.Text;
}

float SecondsToRead(std::string_view text) {
  float seconds = 1;
  for (size_t at = 0; at < text.size();) {
    const char32_t letter = Engine::TakeLetter(text, at);
    seconds += letter >= 0x2E80 && letter < 0xD7B0 ? PER_SIGN : PER_LETTER;
  }
  return std::min(seconds, LONGEST);
}

// Between a screen and the quick slots there is room for one line. More would cover the lowest row of the backpack.
std::string FitForScreen(std::string text) {
  const Panel* screen = UIManager::Instance().ActivePanel();
  if (!screen || screen->Type() == PanelType::PlayerHUDPanel) return text;
  size_t at = text.find('\n');
  if (at == std::string::npos) return text;
  text.replace(at, 1, "  ");  // between a name and what is told about it
  while ((at = text.find('\n', at)) != std::string::npos) text.replace(at, 1, text[at - 2] == ',' ? "" : ", ");
  return text;
}

}  // namespace

// --- Short messages

void AlertPanel::Open(PanelParams options) {
  const auto alert = As<AlertPanelOptions>(options);
  if (!alert || alert->Message.empty()) return Close(false);
  Panel::Open(std::move(options));
  Bind("Text", _message);
  if (_message) _message->SetPlainText(FitForScreen(alert->Message));  // names that players typed may look like markup
  Place();
  Stay();
}

bool AlertPanel::Says(const std::string& message) const {
  const auto alert = As<AlertPanelOptions>(Options());
  return IsOpen() && alert && alert->Message == message;
}

void AlertPanel::Stay() {
  _closing.Stop();
  _closing = StartRoutine(CloseLater(As<ItemNameOptions>(Options()) ? UIManager::Instance().ActivePanel() : nullptr));
}

// Makes the plate as large as its message, and puts it where no screen has anything to read or to press.
void AlertPanel::Place() const {
  if (!_message) return;
  const float width = std::min(_message->PreferredWidth() + 2 * MARGIN, WIDEST);
  const float height = _message->PreferredSize(width < WIDEST ? 0 : WIDEST - 2 * MARGIN).y + 2 * EDGE;
  const auto isOpen = [](PanelType type) {
    const Panel* panel = UIManager::Instance().GetPanel(type);
    return panel && panel->IsOpen();
  };
  Engine::RectNode& plate = Engine::RectNode::Of(*_message->Object().Parent());
  plate.SetSize({width, std::max(ONE_LINE, height)});
  const float lowest = isOpen(PanelType::ActionButtonPanel) ? ABOVE_ACTION
                       : isOpen(PanelType::HotbarPanel)     ? ABOVE_SLOTS
                                                            : AT_EDGE;
  plate.SetAnchoredPosition({0, std::max(lowest, TutorialCard::Top() + AT_EDGE)});
}

// Over the reward of a task only the names of its items are shown. Other messages can be read after it.
Engine::Routine AlertPanel::CloseLater(const Panel* screen) {
  double end = Engine::Time::Now() + std::max(SecondsToRead(As<AlertPanelOptions>(Options())->Message), SHORT_NOTE);
  while (Engine::Time::Now() < end) {
    const Panel* active = UIManager::Instance().ActivePanel();
    if (screen && active != screen) break;
    const bool waits = !screen && active && active->Type() == PanelType::QuestCompletedPanel;
    if (waits) end += Engine::Time::Delta();
    if (_message) _message->Object().Parent()->SetActive(!waits);
    Place();  // moves the message above the action button when that appears
    co_await Engine::NextFrame();
  }
  Close(false);
}

// --- Messages one after another

void PopUpNotificationPanel::OnCreate() {
  Engine::Ref<Engine::Control> press;
  Bind("Press", press);
  const auto run = [this] {
    if (_messages.empty() || std::exchange(_isTapped, true)) return;
    if (const std::function<void()> action = _messages.front()->ClickAction) action();
  };
  if (press) WhileThere(press->Clicked.Subscribe(run));
}

void PopUpNotificationPanel::Open(PanelParams options) {
  const auto message = As<PopUpNotificationPanelOptions>(options);
  if (!message || TextOf(*message).empty()) return;
  if (!_messages.empty() && TextOf(*_messages.back()) == TextOf(*message)) return;
  _messages.push_back(message);
  if (_messages.size() > 1) return;
  Panel::Open(std::move(options));
  _life.Begin();
  Engine::Application::Current().Routines().Start(Play(), _life.Ref());
}

void PopUpNotificationPanel::Close(bool bySystemButton) {
  if (_messages.empty()) Panel::Close(bySystemButton);
}

void PopUpNotificationPanel::AdjustForScreen() {
  Panel::AdjustForScreen();
  if (!_messages.empty()) Show(*_messages.front());
}

// Makes the plate as large as its message. A long one breaks into lines before it reaches the bars of the HUD.
void PopUpNotificationPanel::Show(const PopUpNotificationPanelOptions& message) {
  Engine::Ref<Engine::Label> text;
  Engine::Ref<Engine::Image> picture;
  Bind("Text", text);
  Bind("Picture", picture);
  text->SetPlainText(TextOf(message));
  picture->SetPicture(message.Sprite);
  picture->Object().SetActive(message.Sprite != nullptr);
  const float left = (message.Sprite ? PICTURE : 0) + MARGIN;
  Engine::RectNode::Of(text->Object()).SetOffsets({left, EDGE}, {-MARGIN, -EDGE});
  const float widest = std::min(WIDEST, Engine::RectNode::Of(*Root()).LocalRect().Width - 2 * BARS) - left - MARGIN;
  Engine::Vec2 size = text->PreferredSize(0);
  if (size.x > widest) size = text->PreferredSize(widest);
  Engine::RectNode& plate = Engine::RectNode::Of(*text->Object().Parent());
  plate.SetSize({size.x + left + MARGIN, std::max(TWO_LINES, size.y + 2 * EDGE)});
}

Engine::Routine PopUpNotificationPanel::Play() {
  Engine::ObjectRef frame;
  Bind("Message", frame);
  while (!_messages.empty() && frame) {
    _isTapped = false;
    const std::shared_ptr<PopUpNotificationPanelOptions> message = _messages.front();
    if (message->Life.IsOver()) {
      _messages.pop_front();
      continue;
    }
    Show(*message);
    const float goal = Engine::RectNode::Of(*frame).AnchoredPosition().y;
    const float hidden = Engine::RectNode::Of(*frame).Size().y + AT_TOP;
    Engine::RectNode::Of(*frame).SetAnchoredPosition({0, hidden});
    Engine::MoveTo(frame, {0, goal, 0}, SLIDE).SetEase(Engine::Ease::OutQuad);
    const std::string text = TextOf(*message);
    const double start = Engine::Time::Now() + SLIDE;
    const float alone = std::max(SecondsToRead(text), SHORT_MESSAGE);
    const float beforeNext = std::max(PER_LETTER_BEFORE_NEXT * float(Engine::CountLetters(text)), SHORT_BEFORE_NEXT);
    while (!_isTapped && !message->Life.IsOver() &&
           Engine::Time::Now() < start + (_messages.size() > 1 ? beforeNext : alone))
      co_await Engine::NextFrame();
    Engine::MoveTo(frame, {0, hidden, 0}, SLIDE).SetEase(Engine::Ease::InQuad);
    co_await Engine::Seconds(SLIDE);
    co_await Engine::NextFrame();
    Engine::RectNode::Of(*frame).SetAnchoredPosition({0, goal});
    _messages.pop_front();
  }
  _messages.clear();
  Close(false);
}

}  // namespace Qel::Quarvo
