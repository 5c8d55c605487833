// Changes of a value over time: MoveTo(object, place, 0.3f).SetEase(Ease::OutBack). Main thread.
//
// A tween plays by itself from the next Step::Animation on, by the game's clock, and dies with its object. A copy means
// the same tween. What it starts from is read when it begins, after its delay. An empty one is a sequence: its parts
// play when it says so, and their own handles no longer do anything.
#pragma once
#include <cstdint>
#include <functional>
#include <memory>

#include "engine/base/Event.h"
#include "engine/base/Vec.h"
#include "engine/scene/Ref.h"

namespace Qel::Engine {

class FrameLoop;

enum class Ease : uint8_t {
  Linear,
  InSine,
  OutSine,
  InOutSine,
  InQuad,
  OutQuad,
  InOutQuad,
  InCubic,
  OutCubic,
  InOutCubic,
  OutBack,
  OutBounce
};
float Eased(Ease ease, float share);  // 0 and 1 stay what they are

enum class LoopMode : uint8_t { Restart, Yoyo };  // Yoyo: every second run goes backwards

// A component that takes the alpha of AlphaTo.
class ITweenAlpha {
 public:
  virtual ~ITweenAlpha() = default;
  virtual float TweenAlpha() const = 0;
  virtual void SetTweenAlpha(float alpha) = 0;
};
class ITweenPlace {  // what MoveTo moves, instead of the object's local position
 public:
  virtual ~ITweenPlace() = default;
  virtual Vec3 TweenPlace() const = 0;
  virtual void SetTweenPlace(Vec3 place) = 0;
};

class Tween {
 public:
  Tween();

  Tween& Append(Tween part);  // after the last part
  Tween& Join(Tween part);    // together with the last part
  Tween& Insert(float at, Tween part);
  Tween& Delay(float seconds);  // before the first run; in a sequence that has parts: before the next one

  Tween& SetEase(Ease ease);
  Tween& SetLoops(int count, LoopMode mode = LoopMode::Restart);  // -1: endless
  Tween& SetRelative();                                           // its goal is counted from where it starts
  Tween& SetOwner(ObjectRef owner);                               // the tween dies with this object too
  Tween& OnComplete(std::function<void()> run);                   // replaces the handler set before

  void Play();
  void Pause();
  void Rewind(bool withDelay = true);  // back to where it started, and rests there
  void Kill(bool complete = false);    // complete: goes to its end first
  bool IsPlaying() const;

  struct State;

 private:
  friend struct TweenAccess;
  std::shared_ptr<State> _state;
};

Tween MoveTo(ObjectRef object, Vec3 to, float seconds);
Tween ScaleTo(ObjectRef object, Vec3 to, float seconds);
Tween AlphaTo(ObjectRef object, float to, float seconds);  // of its canvas, else its picture or text
Tween Follow(float from, float to, float seconds, std::function<void(float)> set);
// Swings by `amount` and back, `vibrato` times, ever less. Elasticity 0: never to the other side, 1: as far there.
Tween PunchScale(ObjectRef object, Vec3 amount, float seconds, int vibrato = 10, float elasticity = 1);
Tween PunchRotation(ObjectRef object, Vec3 euler, float seconds, int vibrato = 10, float elasticity = 1);
Tween JumpTo(ObjectRef object, Vec3 to, float power, int jumps, float seconds);  // power: height of each

// Plays all tweens with the frames. One at a time, made after the scenes.
class TweenSystem {
 public:
  explicit TweenSystem(FrameLoop& frames);
  ~TweenSystem();
  TweenSystem(const TweenSystem&) = delete;

  void Clear();  // kills all

 private:
  void Step();

  Subscription _hook;
};

}  // namespace Qel::Engine
