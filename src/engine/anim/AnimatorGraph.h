// Which clip plays when. An asset (".anim", text), shared by all animators of its kind.
//
//   bool IsRunning                     parameters: bool, int, float, trigger; a number or "on" sets their first value
//   state Death once when IsDead       of each layer the first state whose condition holds is played
//   state Attack once on Attack        a trigger: once to its end, whatever becomes of the conditions below it
//   state Move pace=1.9 when IsRunning
//   state Idle
//   layer Arms                         plays over the ones before it, where its clips move bones
//   state Eat when Eating & Item=2
//   clip Move 1.2 loop                 a clip for the state of that name, in seconds
//     LegLeft pitch 0:35 0.5:-35 1:35  bone, what of it, and keys by share of the length
//     Tail yaw swing 12 phase 0.2 twice
//
// What of a bone: pitch, yaw, roll (degrees), x, y, z (sixteenths of a block), scale, wide, high, deep (factors).
#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Words.h"

namespace Qel::Engine {

enum class ParamKind : uint8_t { Bool, Int, Float, Trigger };

struct AnimatorGraph {
  struct Parameter {
    std::string Name;
    ParamKind Kind;
    float First = 0;
  };
  struct Condition {
    int Parameter;
    bool IsEqual;  // else: is not
    float Value;
  };
  enum class Channel : uint8_t { Pitch, Yaw, Roll, X, Y, Z, Scale, Wide, High, Deep };
  struct Key {
    float At, Value;  // share of the length
  };
  struct Track {
    std::string Bone;
    Channel What;
    std::vector<Key> Keys;       // eased between them
    float Swing = 0, Phase = 0;  // without keys: a sine, so many times in the clip
    int Times = 1;
    float Offset = 0;
  };
  struct Clip {
    std::string Name;
    float Length = 1;  // s
    bool IsLoop = false;
    std::vector<Track> Tracks;
  };
  struct State {
    std::string Name;
    int Clip = -1;  // none: nothing moves
    int Layer = 0;
    bool IsOnce = false;       // holds its last picture; after a trigger it ends there
    int Trigger = -1;          // parameter
    int Pace = -1, Time = -1;  // parameters: the speed is multiplied by the one, the time is the other (0 to 1)
    float Speed = 1;
    float Blend = 0.12f;  // s, into it
    std::vector<Condition> When;
  };

  std::vector<Parameter> Parameters;
  std::vector<State> States;  // by layer
  std::vector<Clip> Clips;
  int LayerCount = 1;

  int FindParameter(std::string_view name) const;  // -1: there is none
  int FindState(std::string_view name) const;
  static std::shared_ptr<AnimatorGraph> Parse(std::string_view text);  // std::runtime_error names the line
};
using AnimatorGraphPtr = std::shared_ptr<AnimatorGraph>;

}  // namespace Qel::Engine
