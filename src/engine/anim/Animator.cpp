/*
 * Turns the parameters of animators into bone poses. In each animation step, AnimationSystem first
 * advances the enabled animators: Choose picks a state for each layer, a change starts a blend,
 * and clip times move on. Then it has the bodies posed that are seen or animate off screen; the
 * poser they got in OnCreate is Evaluate. Evaluate sums the tracks of a state into Values, mixes
 * the layers one over another and writes the result as turns, shifts and scales. Posing reads the
 * state that Advance left and changes none of it, so skipping it loses no time.
 */
#include "engine/anim/Animator.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/assets/Resources.h"
#include "engine/base/Maths.h"
#include "engine/base/Random.h"
#include "engine/frame/FrameLoop.h"
#include "engine/frame/Time.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"

namespace Qel::Engine {
namespace {

// Channels 0 to 5, turns and shifts, start at 0 and add up; 6 to 9, the scales, start at 1 and
// multiply. The order is that of CHANNEL_NAMES in the graph reader.
constexpr int CHANNELS = 10, FIRST_FACTOR = 6;
// Clips give shifts in sixteenths: a shift of 8 becomes 0.5.
constexpr float BLOCKS = 1.0f / 16;

std::vector<Animator*> animators;  // active ones

// The values that clips give to bones, summed up before they become turns and places.
struct Values {
  // A row has no defined content until Touch has set the bone's bit in Touched, so check the bit
  // before reading. The mask has 32 bits, which limits the bone index to 31.
  float Of[MAX_BONES][CHANNELS];
  uint32_t Touched = 0;

  void Touch(int bone) {
    if (Touched & 1u << bone) return;
    Touched |= 1u << bone;
    for (int i = 0; i < CHANNELS; ++i) Of[bone][i] = i < FIRST_FACTOR ? 0.0f : 1.0f;
  }
  void Read(const AnimatorGraph::Track& track, int bone, float share) {
    if (bone < 0) return;
    Touch(bone);
    float& value = Of[bone][int(track.What)];
    // Several tracks may move the same channel of a bone: pitches of 10 and 5 give 15, scales of 2
    // and 1.5 give 3.
    value = int(track.What) < FIRST_FACTOR ? value + track.At(share) : value * track.At(share);
  }
  void Pose(std::span<BonePose> pose) const {
    for (size_t bone = 0; bone < pose.size(); ++bone) {
      pose[bone] = {};
      if (!(Touched & 1u << bone)) continue;
      const float* v = Of[bone];
      if (v[0] != 0 || v[1] != 0 || v[2] != 0) pose[bone].Turn = FromEuler({v[0], v[1], v[2]});
      pose[bone].Shift = Vec3(v[3], v[4], v[5]) * BLOCKS;
      // Channel 6 scales all axes, on top of the one for each axis: scale 2 with high 1.5 gives
      // (2, 3, 2).
      pose[bone].Scale = Vec3(v[7], v[8], v[9]) * v[6];
    }
  }
  void Mix(Values& over, float share) {  // changes only the bones that `over` moves
    for (int bone = 0; bone < MAX_BONES; ++bone)
      if (over.Touched & 1u << bone) {
        // A bone not moved so far starts from its rest values, so it fades in: from 0 towards 40
        // at a share of 0.25 gives 10.
        Touch(bone);
        for (int i = 0; i < CHANNELS; ++i) Of[bone][i] += (over.Of[bone][i] - Of[bone][i]) * share;
      }
  }
};

}  // namespace

void Animator::SetGraph(AnimatorGraphPtr graph) {
  _graph = std::move(graph);
  // The bone table is laid out by the clips of the old graph; this makes the next Evaluate build
  // it again.
  _boundTo = nullptr;
  Reset();
}

void Animator::Reset() {
  _values.clear();
  _layers.clear();
  _isInitialized = false;
  Speed = 1;
  if (!_graph) return;
  // Values and layers must both be in place before Choose, which reads them.
  for (const AnimatorGraph::Parameter& parameter : _graph->Parameters) _values.push_back(parameter.First);
  _layers.resize(size_t(_graph->LayerCount));
  for (int i = 0; i < _graph->LayerCount; ++i) {
    Playing& now = _layers[size_t(i)].Now;
    now.State = Choose(i);
    // The animals of a herd do not move in step: each begins at a random time of its clip.
    if (now.State >= 0 && !_graph->States[size_t(now.State)].IsOnce && _graph->States[size_t(now.State)].Clip >= 0)
      now.Time = SharedRandom().NextFloat() * _graph->Clips[size_t(_graph->States[size_t(now.State)].Clip)].Length;
  }
}

void Animator::Set(ParamId param, float value) {
  const int index = _graph ? _graph->Find(param) : -1;
  if (index < 0 || _values[size_t(index)] == value) return;
  _values[size_t(index)] = value;
  // A real change of a value ends what Play forced, on every layer. Setting the same value again
  // returns earlier, so code that writes its parameters each frame does not cut a forced state
  // short.
  for (Layer& layer : _layers) layer.IsForced = false;
}

float Animator::Get(ParamId param) const {
  const int index = _graph ? _graph->Find(param) : -1;
  return index < 0 ? 0 : _values[size_t(index)];
}

float Animator::SpeedOf(const AnimatorGraph::State& state) const {
  return Speed * state.Speed * (state.Pace >= 0 ? _values[size_t(state.Pace)] : 1);
}

float Animator::ShareOf(const Playing& playing) const {
  const AnimatorGraph::State& state = _graph->States[size_t(playing.State)];
  // A state with a time parameter is placed by that value and ignores the time played. Otherwise
  // the state must have a clip, which the callers check first.
  if (state.Time >= 0) return std::clamp(_values[size_t(state.Time)], 0.0f, 1.0f);
  const AnimatorGraph::Clip& clip = _graph->Clips[size_t(state.Clip)];
  const float share = playing.Time / clip.Length;
  // 2.5 s into a clip of 2 s, a loop is at 0.25 and any other clip rests at its end, 1.
  return clip.IsLoop ? share - std::floor(share) : std::clamp(share, 0.0f, 1.0f);
}

bool Animator::IsOver(const Playing& playing) const {
  // An empty layer counts as over, and so does a once state without a clip. A state not marked
  // once is never over.
  if (playing.State < 0) return true;
  const AnimatorGraph::State& state = _graph->States[size_t(playing.State)];
  return state.IsOnce && (state.Clip < 0 || playing.Time >= _graph->Clips[size_t(state.Clip)].Length);
}

// The state that the parameters ask for.
int Animator::Choose(int layer) const {
  const Layer& at = _layers[size_t(layer)];
  if (at.IsForced && !IsOver(at.Now)) return at.Now.State;
  // The first state that fits wins, so the order of the states in the graph is their priority.
  for (size_t i = 0; i < _graph->States.size(); ++i) {
    const AnimatorGraph::State& state = _graph->States[i];
    if (state.Layer != layer) continue;
    const bool holds = std::ranges::all_of(state.When, [&](const AnimatorGraph::Condition& condition) {
      return condition.HoldsFor(_values[size_t(condition.Parameter)]);
    });
    // A triggered state needs its trigger armed and its conditions met to start. Once playing, it
    // stays until it is over, even if the conditions fail, unless a state before it in the list
    // fits.
    if (state.Trigger < 0
            ? holds
            : (holds && _values[size_t(state.Trigger)] != 0) || (at.Now.State == int(i) && !IsOver(at.Now)))
      return int(i);
  }
  return -1;
}

// Whether the layer is just blending out of that state, to which it can return.
bool Animator::IsLeaving(const Layer& layer, int state) const {
  return state >= 0 && state == layer.Before.State && layer.Blended < 1 && !_graph->States[size_t(state)].IsOnce;
}

// Legs must not jump: a walk that becomes a run goes on with the same foot, and who stops for a moment goes on with the
// step that he was leaving.
Animator::Playing Animator::Begin(const Layer& layer, int state) const {
  const auto steps = [this](int which) {
    return which >= 0 && _graph->States[size_t(which)].Pace >= 0 && _graph->States[size_t(which)].Clip >= 0;
  };
  // Both states have a pace and a clip, so the share of the clip carries over: from 0.5 s of a 1 s
  // walk, a 0.6 s run begins at 0.3 s.
  if (steps(state) && steps(layer.Now.State))
    return {state, ShareOf(layer.Now) * _graph->Clips[size_t(_graph->States[size_t(state)].Clip)].Length};
  return IsLeaving(layer, state) ? layer.Before : Playing{state, 0};
}

void Animator::Play(StateId id, float normalizedTime) {
  const int state = _graph ? _graph->Find(id) : -1;
  if (state < 0) return;
  Layer& layer = _layers[size_t(_graph->States[size_t(state)].Layer)];
  const int clip = _graph->States[size_t(state)].Clip;
  // The blend is set up here because Advance will find the forced state already in Now and see no
  // change. Playing the current state again blends it with its own earlier time.
  layer.Before = layer.Now;
  layer.Blended = 0;
  layer.Now = {state, clip < 0 ? 0 : normalizedTime * _graph->Clips[size_t(clip)].Length};
  layer.IsForced = true;
}

StateInfo Animator::State(int layer) const {
  if (!_graph || layer < 0 || layer >= _graph->LayerCount) return {};
  Playing playing = _layers[size_t(layer)].Now;
  // Works out the change that the next Advance would make, without making it, so a caller who has
  // just set a parameter gets the state it leads to.
  if (const int next = Choose(layer); next != playing.State) playing = Begin(_layers[size_t(layer)], next);
  if (playing.State < 0) return {};
  const AnimatorGraph::State& state = _graph->States[size_t(playing.State)];
  StateInfo info{state.Id, state.Name};
  if (state.Clip < 0) return info;
  const float length = _graph->Clips[size_t(state.Clip)].Length;
  // The lower bound keeps a halted state from dividing by zero: a 2 s clip at speed 0 reports 200
  // s.
  info.Length = length / std::max(SpeedOf(state), 0.01f);
  info.NormalizedTime = state.Time >= 0 ? _values[size_t(state.Time)] : playing.Time / length;
  return info;
}

void Animator::Advance(float seconds) {
  if (!_graph) return;
  for (int i = 0; i < _graph->LayerCount; ++i) {
    Layer& layer = _layers[size_t(i)];
    const int next = Choose(i);
    const int trigger = next >= 0 ? _graph->States[size_t(next)].Trigger : -1;
    const bool isArmed = trigger >= 0 && _values[size_t(trigger)] != 0;
    // The second case starts a once state over: its trigger was armed again after its clip had
    // ended, though the state is the same.
    if (next != layer.Now.State || (isArmed && IsOver(layer.Now))) {
      // Turning back in the middle of a blend keeps the mix as it is: at 0.3 the old state still
      // had 0.7, and it goes on from there as the new one. Must be worked out before Now and
      // Before change.
      const float blended = IsLeaving(layer, next) ? 1 - layer.Blended : 0;
      layer.Before = std::exchange(layer.Now, Begin(layer, next));
      // The first Advance after a reset or an enable has no earlier pose worth blending from, so
      // the state applies in full.
      layer.Blended = _isInitialized ? blended : 1;
      layer.IsForced = false;
    }
    if (isArmed) _values[size_t(trigger)] = 0;  // also drops a trigger that was set while its state still plays
    if (next < 0) continue;
    const AnimatorGraph::State& state = _graph->States[size_t(next)];
    layer.Blended = state.Blend > 0 ? std::min(layer.Blended + seconds / state.Blend, 1.0f) : 1;
    // Compared before and after the step, so the event comes once, when the time passes the end,
    // and not in every later frame.
    const bool wasOver = IsOver(layer.Now);
    layer.Now.Time += seconds * SpeedOf(state);
    if (!wasOver && IsOver(layer.Now)) StateEnded.Raise(state.Id);
  }
  _isInitialized = true;
}

// Looks up the bone names once for a shape and graph, so that Evaluate works with indices. The
// table has a row for every clip and an entry for every track, in their order.
void Animator::Bind() {
  _boundTo = _body->Shape().get();
  _bones.clear();
  for (const AnimatorGraph::Clip& clip : _graph->Clips) {
    std::vector<int8_t>& bones = _bones.emplace_back();
    for (const AnimatorGraph::Track& track : clip.Tracks) bones.push_back(int8_t(_boundTo->FindBone(track.Bone)));
  }
}

void Animator::Evaluate(std::span<BonePose> pose) {
  if (!_graph) return;
  if (_boundTo != _body->Shape().get()) Bind();
  auto read = [this](const Playing& playing) {
    Values values;
    if (playing.State < 0 || _graph->States[size_t(playing.State)].Clip < 0) return values;
    const size_t index = size_t(_graph->States[size_t(playing.State)].Clip);
    const AnimatorGraph::Clip& clip = _graph->Clips[index];
    const float share = ShareOf(playing);
    for (size_t i = 0; i < clip.Tracks.size(); ++i) values.Read(clip.Tracks[i], _bones[index][i], share);
    return values;
  };
  Values all;
  for (size_t i = 0; i < _layers.size(); ++i) {
    const Layer& layer = _layers[i];
    Values now = read(layer.Now);
    if (layer.Blended < 1) {
      Values before = read(layer.Before);
      // Without this, a bone that the old state alone moves would keep its full pose through the
      // blend and then snap to rest.
      if (i == 0) {  // a bone that only one of the two states moves is blended with its rest pose
        for (int bone = 0; bone < MAX_BONES; ++bone)
          if ((now.Touched | before.Touched) & 1u << bone) now.Touch(bone), before.Touch(bone);
        all.Mix(before, 1);
      } else {
        // Upper layers fade over what lies below: a bone that just the old state moves returns to
        // the pose of the lower layers.
        all.Mix(before, 1 - layer.Blended);
      }
    }
    all.Mix(now, layer.Blended);
  }
  all.Pose(pose);
}

// Finds the bones by name on each call and keeps nothing, unlike Evaluate with its bound table.
void PoseByClip(const AnimatorGraph::Clip& clip, float share, const BodyShape& shape, std::span<BonePose> pose) {
  Values values;
  for (const AnimatorGraph::Track& track : clip.Tracks) values.Read(track, shape.FindBone(track.Bone), share);
  values.Pose(pose);
}

void Animator::OnCreate() {
  _body = Object().Find<BodyRenderer>(true);
  if (_body) _body->SetPoser(BodyRenderer::Poser::Bind<&Animator::Evaluate>(this));
}
void Animator::OnDestroy() {
  // The poser points to this animator, so the body must let go of it before the animator is gone.
  if (_body) _body->SetPoser({});
}
void Animator::OnEnable() { animators.push_back(this); }
void Animator::OnDisable() {
  std::erase(animators, this);
  _isInitialized = false;  // when enabled again, it doesn't blend from its old pose
}

bool Animator::SetField(std::string_view name, std::string_view value) {
  if (name != "graph") return Component::SetField(name, value);
  SetGraph(Resources::Load<AnimatorGraph>(value));
  return true;
}

AnimationSystem::AnimationSystem(FrameLoop& frames) {
  Resources::Register<AnimatorGraph>(
      {.Name = "animation", .Extensions = {".anim"}, .Read = [](const AssetSource& source) {
         return AnimatorGraph::Parse({reinterpret_cast<const char*>(source.Content.data()), source.Content.size()});
       }});
  RegisterComponent<BodyRenderer>("BodyRenderer");
  RegisterComponent<Animator>("Animator");
  _hook = frames.AddHook(Step::Animation, Delegate<>::Bind<&AnimationSystem::Step>(this));
}

void AnimationSystem::Step() {
  const float seconds = Time::Delta();
  for (size_t i = 0; i < animators.size(); ++i) animators[i]->Advance(seconds);  // handlers may remove animators
  // All animators have advanced and their StateEnded handlers have run, so posing sees the final
  // states of this step.
  for (Animator* animator : animators)
    if (animator->_body && (animator->AnimateOffScreen || animator->_body->IsSeen())) animator->_body->PoseNow();
}

}  // namespace Qel::Engine
