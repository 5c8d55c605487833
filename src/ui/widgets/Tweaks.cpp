/*
 * Runs animations that templates describe. ProcessTweak stores the direction, then the derived
 * class hands Run a function that makes a tween to a given value, together with its start and end.
 * TweakController collects the tweaks below its object once, starts them together and reports the
 * first completion.
 */
#include "ui/widgets/Tweaks.h"

#include "engine/scene/Template.h"
#include "engine/ui/Ui.h"

namespace Qel::Quarvo {

void RegisterTweaks() {
  Engine::RegisterComponent<AlphaTweak>("AlphaTweak");
  Engine::RegisterComponent<ScaleTweak>("ScaleTweak");
  Engine::RegisterComponent<TweakController>("TweakController");
}

bool BaseTweak::SetField(std::string_view name, std::string_view value) {
  if (name == "target")
    _target = value;
  else if (name == "duration")
    _duration = Engine::Fields::Number(value);
  else
    return Component::SetField(name, value);
  return true;
}

Engine::ObjectRef BaseTweak::Target() const {
  const Engine::ObjectRef self(&Object());
  return _target.empty() ? self : Engine::FindPart(self, _target);
}

template <class T, class F>
void BaseTweak::Run(F move, T from, T to) {
  // Swaps the local copies only, so the fields keep their direction for the next run.
  if (Inverse) std::swap(from, to);
  const Engine::ObjectRef target = Target();
  // Without a target no tween starts, and TweakCompleted is not raised for this run.
  if (!target) return;
  // This first tween is ended at once to put the part at `from`, where the second one begins.
  move(target, from).Kill(true);
  _tween = move(target, to);
  // The callback uses `this`; OnDestroy kills the tween, so it does not outlast the component.
  _tween.OnComplete([this] { TweakCompleted.Raise(); });
}

void AlphaTweak::ProcessTweak(bool inverse) {
  // The base comes first, because it sets Inverse, which Run reads.
  BaseTweak::ProcessTweak(inverse);
  Alpha();
}
void AlphaTweak::Alpha() {
  Run([this](const Engine::ObjectRef& target, float to) { return Engine::AlphaTo(target, to, _duration); }, _startAlpha,
      _targetAlpha);
}
bool AlphaTweak::SetField(std::string_view name, std::string_view value) {
  if (name == "startAlpha")
    _startAlpha = Engine::Fields::Number(value);
  else if (name == "targetAlpha")
    _targetAlpha = Engine::Fields::Number(value);
  else
    return BaseTweak::SetField(name, value);
  return true;
}

void ScaleTweak::ProcessTweak(bool inverse) {
  BaseTweak::ProcessTweak(inverse);
  Scale();
}
void ScaleTweak::Scale() {
  Run([this](const Engine::ObjectRef& target, Engine::Vec3 to) { return Engine::ScaleTo(target, to, _duration); },
      _startScale, _targetScale);
}
bool ScaleTweak::SetField(std::string_view name, std::string_view value) {
  const auto read = [value] {
    const std::vector<float> axes = Engine::Fields::Numbers(value, 1, 3);
    // Three numbers set the axes one by one. Any other count is read as a single number, so "0.5"
    // scales all axes alike.
    return axes.size() == 3 ? Engine::Vec3(axes[0], axes[1], axes[2]) : Engine::Vec3(Engine::Fields::Number(value));
  };
  if (name == "startScale")
    _startScale = read();
  else if (name == "targetScale")
    _targetScale = read();
  else
    return BaseTweak::SetField(name, value);
  return true;
}

void TweakController::Follow() {
  // Called from OnStart and from Tweak, whichever comes first, and works once. Tweaks added below
  // the object later are not in the group.
  if (std::exchange(_isFollowing, true)) return;
  _tweakGroup = Object().FindAll<BaseTweak>(true);
  for (const auto& tweak : _tweakGroup)
    _completions.push_back(tweak->TweakCompleted.Subscribe([this] { OnTweakCompleted(); }));
}

void TweakController::Tweak(bool inverse) {
  Follow();
  for (const auto& tweak : _tweakGroup) tweak->ProcessTweak(inverse);
}

void TweakController::OnTweakCompleted() {
  // Drops the subscriptions to all tweaks, so the others ending later raise nothing. As
  // _isFollowing stays set, later runs do not subscribe again.
  _completions.clear();
  TweakCompleted.Raise();
}

}  // namespace Qel::Quarvo
