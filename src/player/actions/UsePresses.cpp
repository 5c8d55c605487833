#include "player/actions/UsePresses.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "engine/base/Maths.h"
#include "shell/UIElement.h"

namespace Qel::Quarvo {

using Tapped = BuildManager::Tapped;

// Many hold the button for 0.2 s in each half of a double press.
void UsePresses::Follow() {
  if (_isHeld) Skip();
}

void UsePresses::Skip() {
  _lastAt = Engine::PressMoment::Now();
  _isHeld = std::ranges::any_of(_buttons, Engine::Input::IsDown);
}

bool UsePresses::HasTurned(const Use& use) const {
  return glm::dot(use.Look, _last.Look) < std::cos(use.Turn * Engine::DEGREES_TO_RADIANS);
}

// --- Creatures, vehicles and the rod

bool UsePresses::Begins(const Use& use) {
  const bool isMeant = IsMeant(use);
  if (isMeant) {
    _last = use;
    _last.Toggle.reset();
    _lastBlock = Tapped::Nothing;
  }
  Skip();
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
  // The button passes on to the next one in view by itself, as to his dog when the cow has eaten, or to the villager
  // behind the door that he has opened.
  return !isSameOne && HasTurned(use);
}

// The second half of a double press would set a block, or another boat, before the first.
bool UsePresses::HasJustBoarded(int slot) const {
  return _last.What == UIElement::UseVehicleBoard && _last.Slot == slot && _lastAt.HasJustBeen();
}

// --- Blocks

void UsePresses::End(const Use& use, Tapped block) {
  if (block == Tapped::Block) return;  // quick presses at frames, cakes and repeaters are all meant
  _last = use;
  _lastBlock = block;
  Skip();
}

bool UsePresses::IsSecondHalf(const Use& use, float held) const {
  if (!_lastAt.HasJustBeen(held)) return false;
  if (use.Slot != _last.Slot) return false;     // he has chosen another thing for it
  if (_lastBlock == Tapped::Plan) return true;  // he may have begun to turn to its next block
  if (HasTurned(use)) return false;
  const bool areBoth = use.Toggle && _last.Toggle;
  const Vector3i way = areBoth ? *use.Toggle - *_last.Toggle : Vector3i();
  if (std::max(std::abs(way.x), std::abs(way.z)) == 1) return false;  // the other leaf of a double door
  return _lastBlock == Tapped::Toggle || areBoth;                     // a door that he has just placed stays shut
}

}  // namespace Qel::Quarvo
