/*
 * Moves a mark through the buttons and input fields of one screen by keyboard. OnUpdate turns keys
 * into steps or a press, Step finds the neighbour of the marked control, and Mark moves the frame
 * or the focus there. Enabling the component clears the mark, so Return then means the main
 * button.
 */
#include "ui/screens/ScreenKeys.h"

#include <algorithm>

#include "engine/assets/Resources.h"
#include "engine/gfx/Sprite.h"
#include "engine/input/Input.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/Button.h"
#include "engine/ui/Image.h"
#include "engine/ui/InputField.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/ScrollView.h"
#include "ui/UIManager.h"

namespace Qel::Quarvo {

using Engine::Key;
using Engine::Ref;
namespace Input = Engine::Input;

void ScreenKeys::OnUpdate() {
  const Panel* active = UIManager::Instance().ActivePanel();
  if (active && active != &_screen && !active->PlayerCanMoveWhileOpen()) return;  // a question lies over this one
  // Read before the steps, as these can focus a field or end its editing. Return in a field is
  // thus judged by the state before this frame's steps.
  const bool isTyping = Input::TextTarget() != nullptr;
  if (Input::WentKeyDown(Key::Tab)) Step(Input::IsShiftDown() ? -1 : 1);
  if (Input::WentKeyDown(Key::Down)) Step(1);
  if (Input::WentKeyDown(Key::Up)) Step(-1);
  if (isTyping || !Input::EnterPressed()) return;
  // The cast gives null both without a mark and for a marked field, and in both cases the main
  // button is pressed.
  if (auto* button = dynamic_cast<Engine::Button*>(_marked.Get()))
    button->Press();
  else if (_main)
    _main->Press();
}

void ScreenKeys::Step(int by) {
  // Gathered anew for each step, so controls that came, went or were disabled since the last one
  // are taken into account.
  std::vector<Ref<Engine::Control>> controls;
  for (const Ref<Engine::Control>& control : Object().FindAll<Engine::Control>(false))
    if (control->IsInteractable() &&
        (dynamic_cast<Engine::Button*>(control.Get()) || dynamic_cast<Engine::InputField*>(control.Get())))
      controls.push_back(control);
  if (controls.empty()) return;
  const auto now = std::ranges::find_if(
      controls, [this](const auto& control) { return _marked ? control.Get() == _marked.Get() : false; });
  const int count = int(controls.size());
  // Wraps around at both ends: of three controls, index 2 plus 1 gives 0, and index 0 minus 1
  // gives 2. Adding count keeps the left side of % from being negative. Without a mark, a step
  // forward begins at the first and a step back at the last.
  const int next =
      now == controls.end() ? (by > 0 ? 0 : count - 1) : (int(now - controls.begin()) + by + count) % count;
  Mark(controls[size_t(next)]);
}

void ScreenKeys::Mark(Ref<Engine::Control> control) {
  if (auto* field = dynamic_cast<Engine::InputField*>(_marked.Get())) field->EndEdit();
  _marked = control;
  if (_frame) _frame->SetActive(false);
  if (!control) return;
  if (auto* field = dynamic_cast<Engine::InputField*>(control.Get())) return field->Focus();
  // One frame is made at the first need and then moved from button to button. Fields get the focus
  // instead.
  if (!_frame) {
    _frame = Engine::SceneObject::Create("Mark");
    Ref<Engine::Image> picture = _frame->Add<Engine::Image>();
    picture->SetPicture(Engine::Resources::Load<Engine::Sprite>("Ui/Focus"));
    picture->PixelSize = 4;
    picture->TakesTouches = false;
  }
  _frame->SetParent(Engine::ObjectRef(&control->Object()), false);
  Engine::RectNode::Of(*_frame).Stretch();
  _frame->SetActive(true);
  const Engine::ObjectRef list = control->Object().Parent();
  // Scrolls to the marked entry: of five children, the first gives 1, the second 0.75 and the last
  // 0. A single child is left out, as it would divide by zero.
  if (Ref<Engine::ScrollView> view = list->FindAbove<Engine::ScrollView>(); view && list->ChildCount() > 1)
    view->SetPosition({0, 1 - float(control->Object().SiblingIndex()) / float(list->ChildCount() - 1)});
}

}  // namespace Qel::Quarvo
