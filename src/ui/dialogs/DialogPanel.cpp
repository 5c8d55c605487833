/*
 * Asks the player a question with one or two buttons and takes one answer to it. Open fills the
 * shared window from the options and clears _isAnswered. A button leads to ClickOk or ClickCancel,
 * while a tap beside the window or the system's way back goes through Dismiss, which may pass it
 * on to one of these. The first answer sets _isAnswered, and later presses do nothing until the
 * next Open. The variant with a picture fills in its own parts and leaves the rest to the base.
 */
#include "ui/dialogs/DialogPanel.h"

#include <stdexcept>

#include "engine/ui/Button.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "engine/ui/LastTap.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/Styles.h"
#include "engine/ui/Ui.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

using Engine::Vec2;

namespace {

void Label(Engine::Button& button, const std::string& text, DialogButtonStyleType style) {
  // The number of the style is the index: 0 gives "Plain", 2 gives "Main". A new style needs its
  // name at the same place here.
  constexpr const char* STYLES[] = {"Plain", "Warning", "Main"};
  Engine::Ui::SetStyle(button, STYLES[int(style)]);
  if (const Engine::ObjectRef label = Engine::FindPart(Engine::ObjectRef(&button.Object()), "Text"))
    label->Find<Engine::Label>()->SetText(text);
}

}  // namespace

void DialogPanel::OnCreate() {
  OnClick("Ok", [this] { ClickOk(); });
  OnClick("Cancel", [this] { ClickCancel(); });
  Engine::Ref<Engine::Control> beside;
  Bind("Beside", beside);
  WhileThere(beside->Clicked.Subscribe([this] {
    // If the options do not say whether a tap beside the window closes it, it does so with two
    // buttons and does not with one.
    const bool hasTwo = As<TwoButtonPanelOptions>(_question) != nullptr;
    if (_question && _question->BackgroundCanClosePanel.value_or(hasTwo)) Dismiss();
  }));
}

void DialogPanel::Open(PanelParams options) {
  _question = As<OneButtonPanelOptions>(options);
  if (!_question) throw std::invalid_argument("A dialog needs something to ask");
  _isAnswered = false;
  const auto two = As<TwoButtonPanelOptions>(options);
  Engine::Ref<Engine::Button> ok, cancel;
  Bind("Ok", ok);
  Bind("Cancel", cancel);
  SetText("Message", _question->MessageText);
  if (const Engine::ObjectRef bin = Engine::FindPart(Root(), "Ok/Icon")) bin->SetActive(_question->IsDeletion);
  Label(*ok, _question->OkButtonText, _question->OkButtonStyle);
  if (!two || _question->OkButtonStyle != DialogButtonStyleType::Alert) ok->MarkOrder = 1;  // gets the keyboard focus
  if (two) Label(*cancel, two->CancelButtonText, two->CancelButtonStyle);
  cancel->Object().SetActive(two != nullptr);
  Marked = {};  // all questions share this screen: the answer to the last one is not marked in the next
  Panel::Open(std::move(options));
  // Comes last, because the window can be measured only when its texts are set and its object is
  // active.
  StandClear(*ok);
}

// Whoever presses twice must not answer yes to a question that he has not read. If that button would lie where he has
// pressed last, the window stands higher.
void DialogPanel::StandClear(const Engine::Button& ok) const {
  constexpr float FINGER_SCATTERS = 48;  // units
  Engine::Ref<Engine::RectNode> frame;
  Bind("Frame", frame);
  // Undoes the shift for an earlier question, also when the method returns early below.
  frame->SetAnchoredPosition(Vec2(0));
  const std::optional<Vec2> tap = Engine::Ui::LastTap();
  if (_question->OkButtonStyle != DialogButtonStyleType::Alert || !tap) return;
  Engine::Ui::RebuildNow(Engine::RectNode::Of(*Root()));
  // The tap and the rectangles are in pixels. At 2 pixels to a unit, 48 units are 96 pixels, and
  // the square around the finger is 192 wide.
  const float unit = Engine::Ui::ScaleFactor(), apart = FINGER_SCATTERS * unit;
  const Engine::Rect yes = Engine::RectNode::Of(ok.Object()).PixelRect();
  const Engine::Rect finger{tap->x - apart, tap->y - apart, apart * 2, apart * 2};
  // Lifts the lower edge of the button to the upper edge of the square. With that edge at 396, the
  // button at 350 and 2 pixels to a unit, the window rises by 23 units.
  if (yes.Overlaps(finger)) frame->SetAnchoredPosition({0, (finger.Max().y - yes.Y) / unit});
}

void DialogPanel::ClickOk() {
  if (std::exchange(_isAnswered, true)) return;
  // A copy, since the action may open another question. With an action the screen is not closed
  // here; it stays until something else closes it.
  const std::function<void()> action = _question->OkButtonAction;
  if (!action) return void(UIManager::Instance().CloseIfActive(Type()));
  action();
}

void DialogPanel::ClickCancel() {
  if (std::exchange(_isAnswered, true)) return;
  const auto two = As<TwoButtonPanelOptions>(_question);
  const std::function<void()> action = two ? two->CancelButtonAction : nullptr;
  // Closes before the action runs: afterwards this could close a dialog of the same type that the
  // action has just opened.
  UIManager::Instance().CloseIfActive(Type());
  if (action) action();  // a copy: the action may open the next dialog, which replaces _question
}

void DialogPanel::Dismiss() {
  if (_question->HasToBeAnswered) return;
  // Without DismissingIsAnswer the window closes and neither action runs. Otherwise dismissing
  // counts as Cancel where there are two buttons, and as OK where there is one.
  if (!_question->DismissingIsAnswer) {
    _isAnswered = true;
    UIManager::Instance().CloseIfActive(Type());
  } else if (As<TwoButtonPanelOptions>(_question)) {
    ClickCancel();
  } else {
    ClickOk();
  }
}

bool DialogPanel::OnSystemBack() {
  Dismiss();
  return true;
}

void DialogWithImagePanel::Open(PanelParams options) {
  const auto image = As<DialogWithImagePanelOptions>(options);
  if (!image) throw std::invalid_argument("This dialog needs a picture");
  Engine::Ref<Engine::RawImage> picture;
  Bind("Image", picture);
  picture->SetTexture(image->ImageTexture);
  SetPlainText("ImageLabel", image->ImageLabel);
  // The picture and its label are set first, because the base measures the window at the end of
  // its Open.
  DialogPanel::Open(std::move(options));
}

}  // namespace Qel::Quarvo
