// Which clip plays when. An asset (".anim", text), shared by all animators of its kind.
//
//   bool IsRunning                       parameters: bool, int, float, trigger; a number sets the first value
//   state Death once when IsDead         of each layer the first state whose condition holds is played
//   state Attack once on Attack          a trigger: once to its end, whatever becomes of the states below
//   state Move pace=MoveMultiplier speed=1.9 when IsRunning & !Sit
//   state Idle
//   layer                                what follows plays over the layers before, where its clips move bones
//   state Aim time=Charge when Bow & Item!=2 & Strength>0.5
//   state None                           has no clip: nothing is moved
//   clip Move 1.2 loop                   for the state of that name; seconds
//     LegLeft pitch 0:35 0.5:-35 1:35    bone, what of it, and values at shares of the length, eased between them
//     LegRight pitch 0:35 0.5:-35 1:35 phase 0.5    the same, half a length ahead
//     Tail yaw 5 swing 12 phase 0.2 times 2    around 5, to and fro
//
// What of a bone: pitch, yaw, roll (degrees); x, y, z (sixteenths of a block); scale, wide, high, deep (factors).
// Lines for the same bone add up.
#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace Qel::Engine {

// Names of parameters and states, interned once and kept by callers. Main thread.
enum class ParamId : uint32_t {};
enum class StateId : uint32_t {};
ParamId Param(std::string_view name);
StateId StateNamed(std::string_view name);

struct AnimatorGraph {
  enum class Kind : uint8_t { Bool, Int, Float, Trigger };
  struct Parameter {
    std::string Name;
    ParamId Id;
    AnimatorGraph::Kind Kind;
    float First = 0;
  };
  struct Condition {
    enum class Test : uint8_t { Equals, Differs, IsAbove };
    int Parameter;
    Test How;
    float Value;
    bool HoldsFor(float value) const {
      return How == Test::IsAbove ? value > Value : (value == Value) == (How == Test::Equals);
    }
  };
  enum class Channel : uint8_t { Pitch, Yaw, Roll, X, Y, Z, Scale, Wide, High, Deep };
  struct Key {
    float At, Value;
  };
  struct Track {
    std::string Bone;
    Channel What;
    float Base = 0;
    std::vector<Key> Keys;
    float Swing = 0, Phase = 0, Times = 1;
    float At(float share) const;  // of the clip's length, 0 to 1
  };
  struct Clip {
    std::string Name;
    float Length = 1;  // s
    bool IsLoop = false;
    std::vector<Track> Tracks;
  };
  struct State {
    std::string Name;
    StateId Id;
    int Clip = -1;
    int Layer = 0;
    bool IsOnce = false;       // holds its last frame; a state with a trigger ends there
    int Trigger = -1;          // index of the parameter
    int Pace = -1, Time = -1;  // parameters: the speed is multiplied by Pace, and Time is the share of the clip
    float Speed = 1;
    float Blend = 0.12f;  // s, from the state before
    std::vector<Condition> When;
  };

  std::vector<Parameter> Parameters;
  std::vector<State> States;  // by layer
  std::vector<Clip> Clips;
  int LayerCount = 1;

  int Find(ParamId parameter) const;  // -1: there is none
  int Find(StateId state) const;
  static std::shared_ptr<AnimatorGraph> Parse(std::string_view text);  // std::runtime_error names the line
};
using AnimatorGraphPtr = std::shared_ptr<AnimatorGraph>;

}  // namespace Qel::Engine
