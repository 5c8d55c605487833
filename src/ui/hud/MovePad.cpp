/*
 * Turns touches on one control into presses of the move buttons. Down and drag both go through
 * Press, which finds the arrow at the pixel; lifting the finger releases what is held. _held is
 * the button now down, so at most one of the pad's arrows is pressed at a time.
 */
#include "ui/hud/MovePad.h"

#include <utility>

#include "engine/ui/Control.h"
#include "engine/ui/RectNode.h"

namespace Qel::Quarvo {

using Engine::Vec2;

namespace {

struct PadButton {
  const char* Name;
  MoveButton Button;
};
constexpr PadButton PAD[] = {{"Forward", MoveButton::Forward},   {"Back", MoveButton::Back},
                             {"Left", MoveButton::Left},         {"Right", MoveButton::Right},
                             {"UpLeft", MoveButton::UpLeft},     {"UpRight", MoveButton::UpRight},
                             {"DownLeft", MoveButton::DownLeft}, {"DownRight", MoveButton::DownRight}};

}  // namespace

void MovePad::Follow(const Engine::ObjectRef& pad, const Engine::Ref<MoveControlButtonsBase>& buttons) {
  _pad = pad;
  _buttons = buttons;
  const auto control = pad ? pad->Find<Engine::Control>() : nullptr;
  if (!control) return;
  _presses.push_back(control->Down.Subscribe([this](int, Vec2 pixel) { Press(pixel); }));
  _presses.push_back(control->Dragged.Subscribe([this](int, Vec2 pixel, Vec2) { Press(pixel); }));
  _presses.push_back(control->Up.Subscribe([this](int, Vec2) {
    if (_held != MoveButton::Count) _buttons->RaiseUp(std::exchange(_held, MoveButton::Count));
  }));
}

void MovePad::Press(Vec2 pixel) {
  MoveButton now = MoveButton::Count;
  // Hidden arrows are passed over. Where two overlap, the later one in PAD wins, as the search
  // does not stop at the first.
  for (const PadButton& button : PAD)
    if (const Engine::ObjectRef part = _pad->Child(button.Name); part && part->IsActive())
      if (part->Find<Engine::RectNode>()->PixelRect().Contains(pixel)) now = button.Button;
  if (now == _held || now == MoveButton::Count) return;  // between two arrows the last one stays pressed
  // Sliding from Forward to UpRight raises Forward up, then UpRight down; the other order would
  // hold both for a moment.
  if (_held != MoveButton::Count) _buttons->RaiseUp(_held);
  _buttons->RaiseDown(_held = now);
}

}  // namespace Qel::Quarvo
