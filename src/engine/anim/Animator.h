// Plays the clips of a graph on the body beside it. A change of state happens in the step Animation of the same frame
// and is blended; State() names the new one at once. Unseen bodies keep state and time and only skip the posing, so
// what is timed by a clip comes at the same moment, seen or not, and also without a picture. Main thread.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "engine/anim/AnimatorGraph.h"
#include "engine/base/Event.h"
#include "engine/gfx/BodyRenderer.h"
#include "engine/scene/Component.h"

namespace Qel::Engine {

// Names of parameters and states, interned once and kept by callers.
enum class ParamId : uint32_t {};
enum class StateId : uint32_t {};
ParamId Param(std::string_view name);
StateId StateNamed(std::string_view name);

struct StateInfo {
  StateId Id{};
  std::string_view Name;
  float Length = 0;          // s, at the animator's speed
  float NormalizedTime = 0;  // in lengths; above 1 after the first round
};

class Animator : public Component {
 public:
  void SetGraph(AnimatorGraphPtr graph);  // as new
  const AnimatorGraphPtr& Graph() const { return _graph; }
  void Reset();  // first values, first states, another phase: what comes from a pool keeps nothing of its last life

  // A parameter that the graph does not have is ignored. SetBool on a trigger arms it or clears it.
  void SetBool(ParamId param, bool value);
  void SetInt(ParamId param, int value);
  void SetFloat(ParamId param, float value);
  void SetTrigger(ParamId param) { SetBool(param, true); }
  bool Has(ParamId param) const;
  bool GetBool(ParamId param) const;
  int GetInt(ParamId param) const;
  float GetFloat(ParamId param) const;

  void Play(StateId state, float normalizedTime = 0);  // until a parameter changes, or it ends
  StateInfo State(int layer = 0) const;
  bool IsInitialized() const { return _isInitialized; }  // the first evaluation is over

  float Speed = 1;
  bool AnimateOffScreen = false;  // poses also when nobody sees it: for bodies whose nodes are used

  Event<StateId> StateEnded;  // a state that plays once has reached its end

  bool SetField(std::string_view name, std::string_view value) override;

 protected:
  void OnCreate() override;
  void OnEnable() override;
  void OnDisable() override;

 private:
  friend class AnimationSystem;

  AnimatorGraphPtr _graph;
  bool _isInitialized = false;
};

}  // namespace Qel::Engine
