/*
 * Moves one picture by a routine that runs once a frame until it is stopped. StartAnim() ends the
 * routine before and picks the next by _animType. Growing and floating start from the scale and
 * place that OnCreate() saved, so a restart does not pile up changes in place. SetField() takes
 * the type and the numbers from text.
 */
#include "ui/tutorial/TutorialAnimation.h"

#include <cmath>

#include "engine/frame/Time.h"
#include "engine/scene/Template.h"
#include "engine/ui/RectNode.h"

namespace Qel::Quarvo {

namespace {

constexpr float FRAMES = 30;  // frames a second for which _floatingAmp is given

}  // namespace

void TutorialAnimation::OnCreate() {
  _startScale = Object().Pose.LocalScale();
  _startPlace = Engine::Vec3(Engine::RectNode::Of(Object()).AnchoredPosition(), 0);
}

void TutorialAnimation::StartAnim() {
  _animation.Stop();
  _animation = StartRoutine(_animType == AnimType::Resize   ? Resize()
                            : _animType == AnimType::Rotate ? Rotate()
                                                            : Float());
}

Engine::Routine TutorialAnimation::Resize() {
  // Scale a second. From scale 1 with _maxSizeCoef 1.5 and _resizeTime 2 it is 1 * 0.5 / 2 = 0.25:
  // after 2 s the picture passes 1.5 and jumps back to its start. It is worked out once, so later
  // changes to _resizeTime wait for the next start.
  const float growth = _startScale.x * (_maxSizeCoef - 1) / _resizeTime;
  for (;; co_await Engine::NextFrame()) {
    Engine::Vec3 scale = Pose().LocalScale() + Engine::Vec3(growth * Engine::Time::Delta());
    if (scale.x / _startScale.x > _maxSizeCoef) scale = _startScale;
    Pose().SetLocalScale(scale);
  }
}

Engine::Routine TutorialAnimation::Rotate() {
  for (;; co_await Engine::NextFrame())
    Pose().SetLocalEuler(Pose().LocalEuler() + Engine::Vec3(0, 0, _rotateSpdDeg * Engine::Time::Delta()));
}

// Lets the picture float around its place. Steps that are added up would swing wider the more frames there are.
Engine::Routine TutorialAnimation::Float() {
  // Chosen so that the fastest movement equals _floatingAmp a frame at 30 frames a second. With
  // 0.2 and speed 1 the reach is 0.2 * 30 / 1 = 6 units to each side.
  const float reach = _floatingAmp * FRAMES / _floatingSpd;
  for (;; co_await Engine::NextFrame()) {
    const float height = -reach * std::cos(float(Engine::Time::Real()) * _floatingSpd);
    Engine::RectNode::Of(Object()).SetAnchoredPosition(Engine::Vec2(_startPlace) + Engine::Vec2(0, height));
  }
}

bool TutorialAnimation::SetField(std::string_view name, std::string_view value) {
  if (name == "animation") {
    const std::optional<AnimType> type = KitloCore::FromName<AnimType>(value);
    // An unknown name is refused and leaves the type as it was.
    if (!type) return false;
    _animType = *type;
    return true;
  }
  constexpr std::pair<std::string_view, float TutorialAnimation::*> NUMBERS[] = {
      {"resizeTime", &TutorialAnimation::_resizeTime},
      {"maxSize", &TutorialAnimation::_maxSizeCoef},
      {"rotateSpeed", &TutorialAnimation::_rotateSpdDeg},
      {"floatingAmp", &TutorialAnimation::_floatingAmp},
      {"floatingSpeed", &TutorialAnimation::_floatingSpd}};
  for (const auto& [field, member] : NUMBERS)
    if (name == field) {
      this->*member = Engine::Fields::Number(value);
      return true;
    }
  return Component::SetField(name, value);
}

}  // namespace Qel::Quarvo
