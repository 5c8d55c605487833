// Animations that fade or grow a part, for whoever builds a screen as XML:
//
//   <Image name="Star"><Component type="ScaleTweak" startScale="0.5" targetScale="1" duration="0.3"/></Image>
//   <Component type="TweakController"/>   starts all that lie below its object together
//
// Main thread.
#pragma once

#include <string>
#include <vector>

#include "engine/anim/Tween.h"
#include "engine/base/Event.h"
#include "engine/base/Vec.h"
#include "engine/scene/Component.h"

namespace Qel::Quarvo {

void RegisterTweaks();

class BaseTweak : public Engine::Component {
 public:
  bool Inverse = false;  // from the end back to the start
  Engine::Event<> TweakCompleted;

  virtual void ProcessTweak(bool inverse) { Inverse = inverse; }
  bool SetField(std::string_view name, std::string_view value) override;

 protected:
  void OnDestroy() override { _tween.Kill(); }
  // `move` brings a part to a value.
  template <class T, class F>
  void Run(F move, T from, T to);
  Engine::ObjectRef Target() const;  // the part that "target" names, else its own object

  float _duration = 5;  // s

 private:
  std::string _target;
  Engine::Tween _tween;
};

class AlphaTweak final : public BaseTweak {
 public:
  void ProcessTweak(bool inverse) override;
  void Alpha();
  bool SetField(std::string_view name, std::string_view value) override;

 private:
  float _startAlpha = 0, _targetAlpha = 1;
};

class ScaleTweak final : public BaseTweak {
 public:
  void ProcessTweak(bool inverse) override;
  void Scale();
  bool SetField(std::string_view name, std::string_view value) override;

 private:
  Engine::Vec3 _startScale{1}, _targetScale{1};  // templates write them as one number, or as three
};

class TweakController final : public Engine::Component {
 public:
  void Tweak(bool inverse);
  Engine::Event<> TweakCompleted;  // once: when the first animation has ended for the first time

 protected:
  void OnStart() override { Follow(); }

 private:
  void Follow();
  void OnTweakCompleted();

  std::vector<Engine::Ref<BaseTweak>> _tweakGroup;
  std::vector<Engine::Subscription> _completions;
  bool _isFollowing = false;
};

}  // namespace Qel::Quarvo
