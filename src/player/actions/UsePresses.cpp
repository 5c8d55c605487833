#include "player/actions/UsePresses.h"

#include <algorithm>

#include "engine/base/Maths.h"
#include "shell/UIElement.h"

namespace Qel::Quarvo {

namespace {

constexpr float TURNS = 0.996f;  // cosine of 5 degrees

}  // namespace

// Many hold the button for 0.2 s in each half of a double press.
void UsePresses::Follow() {
  _isHeld = _isHeld && std::ranges::any_of(_buttons, Engine::Input::IsDown);
  if (_isHeld) _lastAt = Engine::PressMoment::Now();
}

bool UsePresses::Begins(const Use& use) {
  const bool isMeant = IsMeant(use);
  if (isMeant) _last = use;
  _lastAt = Engine::PressMoment::Now();
  _isHeld = true;
  return isMeant;
}

bool UsePresses::IsMeant(const Use& use) const {
  const bool isSameOne = use.Whom == _last.Whom, isSameUse = use.What == _last.What;
  if (!_lastAt.HasJustBeen()) return true;
  if (use.Slot != _last.Slot) return true;  // he has chosen another thing for it
  // Boarding and leaving turn him to somebody else, and he sees another button then.
  if (_last.What == UIElement::UseVehicleBoard || _last.What == UIElement::UseVehicleLeave)
    return isSameOne && isSameUse;
  if (isSameUse) return true;                              // he feeds on, also the next hen
  if (_last.What == UIElement::UseMobSaddle) return true;  // he mounts what he has saddled
  // The button passes on to the next one in view by itself, as to his dog when the cow has eaten.
  return !isSameOne && glm::dot(use.Look, _last.Look) < TURNS;
}

// The second half of a double press would set a block, or another boat, before the first.
bool UsePresses::HasJustBoarded(int slot) const {
  return _last.What == UIElement::UseVehicleBoard && _last.Slot == slot && _lastAt.HasJustBeen();
}

}  // namespace Qel::Quarvo
