// Plays the clips of a graph on the body beside it. A change of state happens in the step Animation of the same frame
// and is blended; State() names the new one at once. Unseen bodies keep state and time and only skip the posing: what
// is timed by a clip comes at the same moment, seen or not, and also without a picture. Main thread.
#pragma once
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "engine/anim/AnimatorGraph.h"
#include "engine/base/Event.h"
#include "engine/gfx/BodyRenderer.h"
#include "engine/scene/Component.h"

namespace Qel::Engine {

class FrameLoop;

struct StateInfo {
  StateId Id{};
  std::string_view Name;
  float Length = 0;          // s, at the current speed
  float NormalizedTime = 0;  // in lengths; above 1 after the first round
};

class Animator : public Component {
 public:
  void SetGraph(AnimatorGraphPtr graph);  // begins anew with another graph
  const AnimatorGraphPtr& Graph() const { return _graph; }
  void Reset();  // begins anew at a random time, for bodies from a pool

  // A parameter that the graph does not have is ignored. On a trigger, true arms and false clears it.
  void SetBool(ParamId param, bool value) { Set(param, value ? 1.0f : 0.0f); }
  void SetInt(ParamId param, int value) { Set(param, float(value)); }
  void SetFloat(ParamId param, float value) { Set(param, value); }
  void SetTrigger(ParamId param) { Set(param, 1); }
  bool Has(ParamId param) const { return _graph && _graph->Find(param) >= 0; }
  float GetFloat(ParamId param) const { return Get(param); }

  void Play(StateId state, float normalizedTime = 0);  // until it ends, or a parameter changes
  StateInfo State(int layer = 0) const;
  bool IsInitialized() const { return _isInitialized; }  // the first evaluation is over

  float Speed = 1;
  bool AnimateOffScreen = false;  // keeps posing off screen: for bodies whose bone nodes are used

  Event<StateId> StateEnded;  // a state that plays once has come to its end

  bool SetField(std::string_view name, std::string_view value) override;  // graph="Models/Pig"

 protected:
  void OnCreate() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override;

 private:
  friend class AnimationSystem;
  struct Playing {
    int State = -1;
    float Time = 0;  // s of the clip
  };
  struct Layer {
    Playing Now, Before;
    float Blended = 1;  // share of Now in the mix with Before
    bool IsForced = false;
  };

  void Set(ParamId param, float value);
  float Get(ParamId param) const;
  int Choose(int layer) const;
  bool IsLeaving(const Layer& layer, int state) const;
  Playing Begin(const Layer& layer, int state) const;
  bool IsOver(const Playing& playing) const;
  float SpeedOf(const AnimatorGraph::State& state) const;
  float ShareOf(const Playing& playing) const;
  void Advance(float seconds);
  void Bind();
  void Evaluate(std::span<BonePose> pose);

  AnimatorGraphPtr _graph;
  Ref<BodyRenderer> _body;
  const BodyShape* _boundTo = nullptr;
  std::vector<std::vector<int8_t>> _bones;  // by clip and track; -1: the body has no such bone
  std::vector<float> _values;               // of the parameters
  std::vector<Layer> _layers;
  bool _isInitialized = false;
};

// What a clip makes of a body at a share of its length, for tools and tests. `pose` has room for every bone.
void PoseByClip(const AnimatorGraph::Clip& clip, float share, const BodyShape& shape, std::span<BonePose> pose);

// Moves all animators on. Made with the other modules.
class AnimationSystem {
 public:
  explicit AnimationSystem(FrameLoop& frames);
  AnimationSystem(const AnimationSystem&) = delete;

 private:
  void Step();
  Subscription _hook;
};

}  // namespace Qel::Engine
