/*
 * Small controls that turn engine input into events for the screens. DropDownPanel passes a choice
 * on with its index and text, and AdvancedSlider sends drags, releases and steps through
 * SetAdvancedValue, which rounds, stores and reports. The slider looks for its
 * AdvancedSliderHelper on its own object at each change. UiOverlay keeps no flag of its own: its
 * object being active is its open state.
 */
#include "ui/widgets/SmallControls.h"

#include <cmath>

#include "engine/scene/Template.h"
#include "engine/ui/Button.h"
#include "engine/ui/DropDown.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/Ui.h"

namespace Qel::Quarvo {

void DropDownPanel::OnCreate() {
  Engine::Bind(Engine::ObjectRef(&Object()), "Choice", _choice);
  _change = _choice->Changed.Subscribe([this](int index) {
    // A negative index stands for no entry, and there would be no text to look up.
    if (index >= 0) ActiveChanged.Raise(index, std::string(_choice->Entries()[size_t(index)]));
  });
}

void DropDownPanel::Setup(const std::string& title, std::vector<std::string> variants, int index) {
  Engine::Ref<Engine::Label> label;
  Engine::Bind(Engine::ObjectRef(&Object()), "Title", label);
  if (label) label->SetText(title);
  // The entries go in before the index, which refers to the new list.
  _choice->SetEntries(std::move(variants));
  _choice->SetSilently(index);
}

// --- Sliders

Engine::Ref<Engine::RectNode> AdvancedSliderHelper::Handler() const {
  const Engine::ObjectRef handle = Engine::FindPart(Engine::ObjectRef(&Object()), "Handle");
  return handle ? handle->Find<Engine::RectNode>() : nullptr;
}

bool AdvancedSliderHelper::SetField(std::string_view name, std::string_view value) {
  if (name != "validates") return false;
  ShouldValidate = Engine::Fields::Flag(value);
  return true;
}

void AdvancedSlider::SetAdvancedValue(float value, bool isTemporary) {
  const auto helper = Object().Find<AdvancedSliderHelper>();
  if (helper && helper->ShouldValidate) {
    // Makes the value odd: 4.7 becomes 4 and then 5, while 5.9 becomes 5 and stays. An even number
    // moves up, also below zero: -4.2 becomes -4, then -3.
    value = std::trunc(value);
    if (std::fmod(value, 2.0f) == 0) value += 1;
  }
  SetSilently(value);
  // Read back, so that what is compared and reported is what the slider holds.
  value = Value();
  // The flag is the index: 0 for final values, 1 for temporary ones. With one shared memory, a
  // drag that reported 5 would swallow the final 5 on release.
  float& reported = _reported[isTemporary];
  if (value == reported) return;
  reported = value;
  OnAdvancedValueChanged.Raise(value, isTemporary);
}

void AdvancedSlider::OnDrag(int finger, Engine::Vec2 pixel, Engine::Vec2 delta) {
  Slider::OnDrag(finger, pixel, delta);
  SetAdvancedValue(Value(), true);
}

void AdvancedSlider::OnRelease(int finger, Engine::Vec2 pixel) {
  SetAdvancedValue(Value(), false);
  Slider::OnRelease(finger, pixel);
}

bool AdvancedSlider::StepBy(int steps) {
  const auto helper = Object().Find<AdvancedSliderHelper>();
  // If a step is 1, a single one down from 5 would give 4, which SetAdvancedValue would turn back
  // into 5.
  const bool isTaken = Slider::StepBy(helper && helper->ShouldValidate ? steps * 2 : steps);  // stays on odd values
  SetAdvancedValue(Value(), false);
  return isTaken;
}

// --- Texts and hints

void ButtonLocalization::SetUiElement(Quarvo::UIElement element) {
  _uiElement = element;
  if (const auto label = Object().Find<Engine::Label>(true)) label->SetText("@" + ToString(element));
}

void UiOverlay::OnCreate() {
  if (const auto control = Object().Find<Engine::Control>(true))
    _click = control->Clicked.Subscribe([this] {
      // Hide returns false for an overlay that is already closed, and a derived class may return
      // false as well. Neither counts as confirmed.
      if (Hide(false)) OnConfirmed.Raise();
    });
}

bool UiOverlay::Show() {
  if (IsOpen()) return false;
  Object().SetActive(true);
  return true;
}

bool UiOverlay::Hide(bool) {
  if (!IsOpen()) return false;
  Object().SetActive(false);
  return true;
}

}  // namespace Qel::Quarvo
