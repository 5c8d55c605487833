/*
 * Changes values over time, singly or as sequences of other tweens. Making a Tween lists its State
 * in the one global list, so a TweenSystem has to exist by then. Once a frame TweenSystem::Step
 * hands each listed tween to Advance, which adds the frame's time; ShowAt turns that time into a
 * run and an eased share and calls Show, or for a sequence passes it to ShowParts, which calls
 * ShowAt again for its parts. Handles and the list share the same State, so pausing or killing
 * only sets flags, by which Step drops the tween.
 */
#include "engine/anim/Tween.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>
#include <utility>
#include <vector>

#include "engine/base/Log.h"
#include "engine/base/Maths.h"
#include "engine/frame/FrameLoop.h"
#include "engine/frame/Time.h"
#include "engine/scene/SceneObject.h"

namespace Qel::Engine {

// What all copies of a Tween share. With Show set it changes one value; without it, it is a
// sequence and may take parts. Seconds is the length of one run, which for a sequence grows with
// its parts.
struct Tween::State {
  struct Part {
    float At;
    std::shared_ptr<State> What;
  };

  // Endless tweens get INFINITY, so Advance never finds them at their end. Three runs of 0.5 s
  // give 1.5.
  float Length() const { return Loops < 0 ? INFINITY : Seconds * float(Loops); }  // without the delay

  std::function<void(State&)> Begin;        // reads what it starts from
  std::function<void(State&, float)> Show;  // gets the eased share
  Vec3 From{0}, To{0};
  ObjectRef Target, Owner;
  // An empty ref alone would not tell an object that is gone from one that was never set.
  bool HasTarget = false, HasOwner = false;

  std::vector<Part> Parts;
  // LastAt is where Join puts the next part; NextDelay waits for the next Append, which uses it
  // up.
  float LastAt = 0, NextDelay = 0;

  float Seconds = 0, Wait = 0;
  int Loops = 1;
  LoopMode Mode = LoopMode::Restart;
  Engine::Ease Ease = Engine::Ease::Linear;
  bool IsRelative = false;
  std::function<void()> Completed;

  float Now = 0;  // s since it was started, the delay included
  uint64_t Born = 0;
  // HasBegun is never taken back, so From is read once only, even when the tween is rewound or
  // repeated.
  bool HasBegun = false, IsDone = false, IsPaused = false, IsPart = false, IsListed = false, IsKilled = false;
};

namespace {

using State = Tween::State;
using StatePtr = std::shared_ptr<State>;

struct Playing {
  std::vector<StatePtr> All;
};
Playing* playing = nullptr;

bool HasLost(const State& tween) { return (tween.HasTarget && !tween.Target) || (tween.HasOwner && !tween.Owner); }

// Puts a tween on the list unless it is there already, so Play on a running tween does not make it
// advance twice a frame.
void List(const StatePtr& tween) {
  if (!playing) throw std::logic_error("There is no TweenSystem to play tweens");
  if (std::exchange(tween->IsListed, true)) return;
  // Step gives it no time in this frame, so that it starts at 0 whenever in the frame it was made.
  tween->Born = Time::Frame();
  playing->All.push_back(tween);
}

// Needed up here because the two call each other: a part may itself be a sequence.
void ShowAt(State& tween, float time);

// Shows the parts of a sequence at that time. Parts that have not begun stay untouched; going back, the last come
// first.
void ShowParts(State& tween, float time, bool isForward) {
  const int count = int(tween.Parts.size());
  for (int i = 0; i < count; ++i) {
    State::Part& part = tween.Parts[size_t(isForward ? i : count - 1 - i)];
    State& what = *part.What;
    if (HasLost(what)) continue;
    const float end = what.Wait + what.Length();
    // The part's own time, its delay included. A part at 1 with a delay of 0.5 and a length of 2
    // has its end at 2.5: time 2 of the sequence gives 1, time 5 gives 2.5.
    const float inside = std::clamp(time - part.At, 0.0f, end);
    if (time < part.At && !what.HasBegun) continue;
    // A part that has not moved is not written again. Otherwise a finished part would overwrite
    // what a later one does to the same object.
    if (inside == what.Now && what.HasBegun) continue;
    ShowAt(what, inside);
    // Called once on reaching the end. It runs a copy, since the handler may replace Completed.
    if (inside >= end && !std::exchange(what.IsDone, true) && what.Completed) std::function(what.Completed)();
    // Going back before its end arms the part again, so that Completed is called in the next run
    // too.
    if (inside < end) what.IsDone = false;
  }
}

// Shows a tween at a time counted from its start, delay included. Nothing is shown during the
// delay, but Now is kept. With Seconds 2 and Loops 3, time 5 after the delay is run 2 at share
// 0.5.
void ShowAt(State& tween, float time) {
  const float before = tween.Now;
  tween.Now = time;
  time -= tween.Wait;
  if (time < 0) return;
  if (!std::exchange(tween.HasBegun, true) && tween.Begin) tween.Begin(tween);
  // Without a length there is nothing to divide by: the tween goes straight to the end of its last
  // run.
  int run = tween.Seconds > 0 ? int(time / tween.Seconds) : tween.Loops;
  float share = tween.Seconds > 0 ? time / tween.Seconds - float(run) : 1;
  // The exact end belongs to the last run, not to one after it: time 6 of 3 runs of 2 s would be
  // run 3 at share 0 and becomes run 2 at share 1.
  if (tween.Loops >= 0 && run >= tween.Loops) run = std::max(tween.Loops, 1) - 1, share = 1;
  // Runs count from 0, so the odd ones go back. A Yoyo of 2 runs therefore ends where it started.
  const bool isBack = tween.Mode == LoopMode::Yoyo && run % 2 == 1;
  share = Eased(tween.Ease, isBack ? 1 - share : share);
  if (tween.Show) return tween.Show(tween, share);
  // Time may also go backwards, through Rewind or an outer sequence, and the parts must then be
  // undone from the last to the first.
  const bool isForward = tween.Now >= before;
  const int runBefore = tween.Seconds > 0 ? int(std::max(before - tween.Wait, 0.0f) / tween.Seconds) : 0;
  if (isForward && run > runBefore) {  // ends the last run first, so that no part stops halfway
    // A run that went back ends at time 0 of the parts, one that went forward at Seconds.
    const bool wasBack = tween.Mode == LoopMode::Yoyo && runBefore % 2 == 1;
    ShowParts(tween, wasBack ? 0 : tween.Seconds, !wasBack);
    // Takes the parts back to their start before the new run. Yoyo needs no such jump, as its next
    // run begins where the last one ended.
    if (tween.Mode == LoopMode::Restart) ShowParts(tween, 0, false);
  }
  // A backward run reverses the order of the parts, and so does time going back; both together
  // cancel out.
  ShowParts(tween, share * tween.Seconds, isForward != isBack);
}

void Finish(State& tween) {
  if (std::exchange(tween.IsDone, true)) return;
  if (tween.Completed) std::function(tween.Completed)();  // a copy: the handler may replace it
}

// Adds a frame's time. A tween whose object is gone is killed without calling Completed. The time
// is cut at the end, so the last thing shown is exactly the final share, however long the frame
// was.
void Advance(const StatePtr& tween, float delta) {
  if (HasLost(*tween)) {
    tween->IsKilled = true;
    return;
  }
  const float end = tween->Wait + tween->Length();
  ShowAt(*tween, std::min(tween->Now + delta, end));
  if (tween->Now >= end) Finish(*tween);
}

// The angles of an object from -180 to 180, so that a turn from -20 to 20 is a short one.
Vec3 Angles(const ObjectRef& object) {
  Vec3 angles = object->Pose.LocalEuler();
  for (int i = 0; i < 3; ++i)
    if (angles[i] > 180) angles[i] -= 360;
  return angles;
}

Vec3 Mix(const State& tween, float share) { return tween.From + (tween.To - tween.From) * share; }

// Where MoveTo and JumpTo start from. It has to choose between component and local position just
// as SetPlace does, or From and the places written would not fit together.
Vec3 Place(const ObjectRef& object) {
  if (Ref<ITweenPlace> own = object->Find<ITweenPlace>()) return own->TweenPlace();
  return object->Pose.LocalPosition();
}
void SetPlace(const ObjectRef& object, Vec3 place) {
  if (Ref<ITweenPlace> own = object->Find<ITweenPlace>()) return own->SetTweenPlace(place);
  object->Pose.SetLocalPosition(place);
}

// How far a punch has swung at that share of its time: out, then to the other side and back, ever less; 0 at its end.
float Swing(float share, int vibrato, float elasticity) {
  // With vibrato 10, share 0.05 is the first peak, 0.95, and share 0.15 the first on the other
  // side, -0.85, which elasticity 0.5 makes -0.425. The factor 1 - share brings it to 0 at the
  // end.
  const float wave = std::sin(share * PI * float(std::max(vibrato, 1))) * (1 - share);
  return wave < 0 ? wave * elasticity : wave;
}

}  // namespace

// Fills the State of a new tween for the functions below. The second form adds a target and reads
// From through `get` only when the tween begins, so that it starts from wherever earlier tweens
// have left the object. A relative goal is added to From at that moment.
struct TweenAccess {
  static Tween Make(float seconds, std::function<void(State&)> begin, std::function<void(State&, float)> show) {
    Tween tween;
    tween._state->Seconds = std::max(seconds, 0.0f);
    tween._state->Begin = std::move(begin);
    tween._state->Show = std::move(show);
    return tween;
  }
  static Tween Make(ObjectRef object, Vec3 to, float seconds, Vec3 (*get)(const ObjectRef&),
                    std::function<void(State&, float)> show) {
    Tween tween = Make(
        seconds,
        [get](State& me) {
          me.From = get(me.Target);
          if (me.IsRelative) me.To += me.From;
        },
        std::move(show));
    tween._state->Target = object;
    tween._state->HasTarget = true;
    tween._state->To = to;
    return tween;
  }
};

float Eased(Ease ease, float t) {
  constexpr float BACK = 1.70158f;
  const float rest = 1 - t;
  switch (ease) {
    case Ease::Linear:
      return t;
    case Ease::InSine:
      return 1 - std::cos(t * PI / 2);
    case Ease::OutSine:
      return std::sin(t * PI / 2);
    case Ease::InOutSine:
      return (1 - std::cos(t * PI)) / 2;
    case Ease::InQuad:
      return t * t;
    case Ease::OutQuad:
      return 1 - rest * rest;
    case Ease::InOutQuad:
      return t < 0.5f ? 2 * t * t : 1 - 2 * rest * rest;
    case Ease::InCubic:
      return t * t * t;
    case Ease::OutCubic:
      return 1 - rest * rest * rest;
    case Ease::InOutCubic:
      return t < 0.5f ? 4 * t * t * t : 1 - 4 * rest * rest * rest;
    case Ease::OutBack:
      // Goes past 1 and returns: t = 0.5 gives about 1.09. Whatever takes the share must bear
      // values above 1.
      return 1 - (BACK + 1) * rest * rest * rest + BACK * rest * rest;
    case Ease::OutBounce: {
      constexpr float HEIGHT = 7.5625f, WIDTH = 2.75f;
      constexpr struct {
        float Until, Middle, Low;
      } HOPS[] = {{1, 0, 0}, {2, 1.5f, 0.75f}, {2.5f, 2.25f, 0.9375f}, {2.75f, 2.625f, 0.984375f}};
      // Each hop is a parabola around Middle that touches 1 at its borders and sinks to Low
      // between them. For t = 1.5 / 2.75 the second hop gives 0.75.
      for (const auto& hop : HOPS)
        if (t < hop.Until / WIDTH) {
          const float x = t - hop.Middle / WIDTH;
          return HEIGHT * x * x + hop.Low;
        }
      return 1;
    }
  }
  return t;
}

// --- Handles

Tween::Tween() : _state(std::make_shared<State>()) { List(_state); }

// Starts when all parts so far have ended: after 0.3 s of parts and Delay(0.2f), at 0.5.
Tween& Tween::Append(Tween part) { return Insert(_state->Seconds + std::exchange(_state->NextDelay, 0.0f), part); }
Tween& Tween::Join(Tween part) { return Insert(_state->LastAt, part); }

// Reads the part's delay and length here, so those must be set before it is inserted. An endless
// part is refused, as the sequence would have no end.
Tween& Tween::Insert(float at, Tween part) {
  if (_state->Show) throw std::logic_error("Only an empty tween takes parts");
  State& what = *part._state;
  if (what.Loops < 0) throw std::logic_error("An endless tween cannot be part of a sequence");
  what.IsPart = true;
  _state->LastAt = at;
  _state->Seconds = std::max(_state->Seconds, at + what.Wait + what.Length());
  _state->Parts.push_back({at, part._state});
  // Stable, so parts that start together are shown in the order in which they were added.
  std::ranges::stable_sort(_state->Parts, {}, &State::Part::At);
  return *this;
}

Tween& Tween::Delay(float seconds) {
  (_state->Parts.empty() ? _state->Wait : _state->NextDelay) = seconds;
  return *this;
}
Tween& Tween::SetEase(Engine::Ease ease) {
  _state->Ease = ease;
  return *this;
}
Tween& Tween::SetLoops(int count, LoopMode mode) {
  _state->Loops = count == 0 ? 1 : count;
  _state->Mode = mode;
  return *this;
}
Tween& Tween::SetRelative() {
  _state->IsRelative = true;
  return *this;
}
Tween& Tween::SetOwner(ObjectRef owner) {
  _state->Owner = owner;
  _state->HasOwner = true;
  return *this;
}
Tween& Tween::OnComplete(std::function<void()> run) {
  _state->Completed = std::move(run);
  return *this;
}

// Lists a paused tween again, as Step has taken it off. A finished one needs Rewind first.
void Tween::Play() {
  if (_state->IsPart || _state->IsKilled || _state->IsDone) return;
  _state->IsPaused = false;
  List(_state);
}

void Tween::Pause() { _state->IsPaused = true; }

void Tween::Rewind(bool withDelay) {
  if (_state->IsPart || _state->IsKilled || HasLost(*_state)) return;
  // At the end of the delay the first run stands at share 0. A tween that has not begun has
  // changed nothing yet.
  if (_state->HasBegun) ShowAt(*_state, _state->Wait);
  _state->Now = withDelay ? 0 : _state->Wait;
  _state->IsDone = false;
  _state->IsPaused = true;
}

// Marks the tween killed in any case. With `complete` it also shows the end and calls Completed,
// unless it was done or its object is gone.
void Tween::Kill(bool complete) {
  if (_state->IsPart || std::exchange(_state->IsKilled, true) || !complete || _state->IsDone || HasLost(*_state))
    return;
  // An endless tween has no end to show, so it gets that of a single run.
  if (_state->Loops < 0) _state->Loops = 1;
  ShowAt(*_state, _state->Wait + _state->Length());
  Finish(*_state);
}

bool Tween::IsPlaying() const {
  return _state->IsListed && !_state->IsPart && !_state->IsPaused && !_state->IsDone && !_state->IsKilled &&
         !HasLost(*_state);
}

// --- Kinds

Tween MoveTo(ObjectRef object, Vec3 to, float seconds) {
  return TweenAccess::Make(object, to, seconds, Place,
                           [](State& me, float share) { SetPlace(me.Target, Mix(me, share)); });
}

Tween ScaleTo(ObjectRef object, Vec3 to, float seconds) {
  return TweenAccess::Make(
      object, to, seconds, [](const ObjectRef& target) { return target->Pose.LocalScale(); },
      [](State& me, float share) { me.Target->Pose.SetLocalScale(Mix(me, share)); });
}

// The alpha travels in x of the vector. An object without ITweenAlpha counts as 1 and is not
// written.
Tween AlphaTo(ObjectRef object, float to, float seconds) {
  return TweenAccess::Make(
      object, Vec3(to, 0, 0), seconds,
      [](const ObjectRef& target) {
        Ref<ITweenAlpha> look = target->Find<ITweenAlpha>();
        return Vec3(look ? look->TweenAlpha() : 1, 0, 0);
      },
      [](State& me, float share) {
        if (Ref<ITweenAlpha> look = me.Target->Find<ITweenAlpha>()) look->SetTweenAlpha(Mix(me, share).x);
      });
}

// Has no target, so it lives on until its end, unless it is killed or given an owner. Its ends are
// captured, so SetRelative does not change them.
Tween Follow(float from, float to, float seconds, std::function<void(float)> set) {
  return TweenAccess::Make(seconds, {},
                           [from, to, set = std::move(set)](State&, float share) { set(from + (to - from) * share); });
}

// `amount` is captured and added to From each time, so the scale comes back to From at share 1.
Tween PunchScale(ObjectRef object, Vec3 amount, float seconds, int vibrato, float elasticity) {
  return TweenAccess::Make(
      object, amount, seconds, [](const ObjectRef& target) { return target->Pose.LocalScale(); },
      [=](State& me, float share) {
        me.Target->Pose.SetLocalScale(me.From + amount * Swing(share, vibrato, elasticity));
      });
}

Tween PunchRotation(ObjectRef object, Vec3 euler, float seconds, int vibrato, float elasticity) {
  return TweenAccess::Make(object, euler, seconds, Angles, [=](State& me, float share) {
    me.Target->Pose.SetLocalEuler(me.From + euler * Swing(share, vibrato, elasticity));
  });
}

Tween JumpTo(ObjectRef object, Vec3 to, float power, int jumps, float seconds) {
  return TweenAccess::Make(object, to, seconds, Place, [=](State& me, float share) {
    // Each hop is a parabola with its peak at 0.5: with 2 jumps, share 0.25 is the top of the
    // first, at the full `power`. From share 1 on the height is 0, so an ease that overshoots
    // starts no further hop.
    const float hop = share * float(std::max(jumps, 1)), inside = share >= 1 ? 1 : hop - std::floor(hop);
    SetPlace(me.Target, Mix(me, share) + Vec3(0, power * 4 * inside * (1 - inside), 0));
  });
}

// --- Frames

TweenSystem::TweenSystem(FrameLoop& frames) {
  if (playing) throw std::logic_error("There is a TweenSystem already");
  playing = new Playing;
  _hook = frames.AddHook(Step::Animation, Delegate<>::Bind<&TweenSystem::Step>(this));
}

TweenSystem::~TweenSystem() { delete std::exchange(playing, nullptr); }

void TweenSystem::Clear() {
  // The list is emptied first and each tween unlisted, so no handle still counts as playing.
  for (const StatePtr& tween : std::exchange(playing->All, {})) tween->IsKilled = true, tween->IsListed = false;
}

// Handlers may start and kill tweens meanwhile.
void TweenSystem::Step() {
  const uint64_t frame = Time::Frame();
  // Tweens added meanwhile lie beyond `count` and wait for the next frame; the second test is for
  // a handler that calls Clear.
  for (size_t i = 0, count = playing->All.size(); i < count && i < playing->All.size(); ++i) {
    // A copy of the pointer, as a handler may make the list grow or empty it.
    const StatePtr tween = playing->All[i];
    if (tween->IsPart || tween->IsPaused || tween->IsKilled || tween->IsDone) continue;
    try {
      Advance(tween, tween->Born == frame ? 0 : Time::Delta());
    } catch (const std::exception& failure) {
      Log::Exception("Playing a tween", failure);
      // Otherwise it would fail again in every frame.
      tween->IsKilled = true;
    }
  }
  // Dropped only after the loop, so that the indices hold during it. Paused tweens go too, and
  // Play lists them again.
  std::erase_if(playing->All, [](const StatePtr& tween) {
    const bool isOver = tween->IsPart || tween->IsPaused || tween->IsKilled || tween->IsDone;
    if (isOver) tween->IsListed = false;
    return isOver;
  });
}

}  // namespace Qel::Engine
