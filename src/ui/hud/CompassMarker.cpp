/*
 * Moves, scales and fades the signs of the compass, comparing each new value with the one last
 * applied rather than the one last asked for. Slow drift therefore adds up until it is large
 * enough to show. The sign of a player also shifts its name to keep it within the strip.
 */
#include "ui/hud/CompassMarker.h"

#include <algorithm>
#include <cmath>

#include "engine/scene/SceneObject.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectNode.h"

namespace Qel::Quarvo {

namespace {

constexpr float STEP = 0.1f;       // smaller changes of size and transparency are not shown
constexpr float WAY_STEP = 0.01f;  // share of the strip's width: shorter moves are not shown

// The tolerance is relative, but never below 1e-6: at 1000 it is 0.001.
bool IsSame(float a, float b) {
  return std::fabs(a - b) <= 1e-6f * std::fmax(1, std::fmax(std::fabs(a), std::fabs(b)));
}
// The ends 0 and 1 are always reached: 0.95 to 1 is applied although it is a small change, while
// 0.9 to 0.85 is left out.
bool IsWorthIt(float now, float shown) {
  return std::fabs(now - shown) > STEP || ((IsSame(now, 0) || IsSame(now, 1)) && !IsSame(now, shown));
}

}  // namespace

void CompassMarker::OnCreate() { _icon = Object().Find<Engine::Image>(true); }

void CompassMarker::SetShown(bool on) {
  if (_icon) _icon->SetEnabled(on);
}

void CompassMarker::UpdatePosition(float position, float max) {
  // On a strip 400 wide, moves of up to 4 units are left out. A marker going from 198 to the end
  // at 200 is still moved, or it would stop just short of it.
  const bool isPinned = IsSame(std::fabs(position), max / 2);
  if (std::fabs(position - _prevPos) / max <= WAY_STEP && (!isPinned || IsSame(position, _prevPos))) return;
  Engine::RectNode::Of(Object()).SetAnchoredPosition({position, 0});
  _prevPos = position;
}

void CompassMarker::UpdateAppearance(float scale, float alpha) {
  if (!_icon) return;
  if (IsWorthIt(scale, _prevScale)) {
    _icon->Pose().SetLocalScale(Engine::Vec3(scale));
    _prevScale = scale;
  }
  if (IsWorthIt(alpha, _prevAlpha)) {
    _icon->SetAlpha(alpha);
    _prevAlpha = alpha;
  }
}

void CompassPlayerViewer::UpdatePosition(float position, float max) {
  CompassMarker::UpdatePosition(position, max);
  const Engine::ObjectRef nick = Object().Child("Nick");
  if (!nick || !nick->IsActive()) return;
  Engine::RectNode& place = Engine::RectNode::Of(*nick);
  // With a strip of 400 and a name 100 wide, the name's middle may go as far as 150. For a marker
  // at 190 the name is shifted by -40, so it ends exactly at 200.
  const float width = std::min(nick->Find<Engine::Label>()->PreferredWidth(), place.Size().x);
  // Not below zero, since std::clamp needs its lower bound not to exceed the upper; a name wider
  // than the strip is centred on it.
  const float farthest = std::max((max - width) / 2, 0.0f);
  // Uses Position() and not `position`, because the base may have left the marker where it was.
  place.SetAnchoredPosition({std::clamp(Position(), -farthest, farthest) - Position(), place.AnchoredPosition().y});
}

void CompassPlayerViewer::UpdateNick(const std::string& nick) {
  const Engine::ObjectRef label = Object().Child("Nick");
  if (label) label->Find<Engine::Label>()->SetPlainText(nick);
}

void CompassPlayerViewer::DisplayNick(bool show) {
  const Engine::ObjectRef label = Object().Child("Nick");
  if (label && label->IsActive() != show) label->SetActive(show);
}

void CompassPlayerViewer::Hide() {
  UpdateNick({});
  DisplayNick(false);
  CompassMarker::Hide();
}

}  // namespace Qel::Quarvo
