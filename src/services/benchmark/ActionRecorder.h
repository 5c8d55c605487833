// Records what the player does, and replays it again and again while it measures the frames: the same minute of play,
// before and after a change. One for the whole run of the program. Main thread.
//
// A run is five rounds of the whole record, one action a frame, and ends with a dialog that tells how it went.
#pragma once

#include <optional>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "engine/base/Event.h"
#include "engine/base/Vec.h"
#include "kitlo/enums/Enum.h"

namespace Qel::Quarvo {

class IClientPlayerController;
class IServiceLocator;

QEL_ENUM(ActionType, int32_t, None = 0, Move = 1, Look = 2, Jump = 3)

struct RecordedAction {
  Quarvo::ActionType ActionType = Quarvo::ActionType::None;
  float Time = 0;                         // s since the program started
  std::optional<Engine::Vec3> Direction;  // Move: the place of his feet; Look: degrees to the right, and up
};

class ActionRecorder {
 public:
  static constexpr int TestsCount = 5;                       // rounds of a run
  static constexpr size_t MOST_ACTIONS = 100'000;            // of a record, which may come with a downloaded world
  static constexpr const char* FileName = "Benchmark.data";  // in the folder of the world
  // The names in that file.
  static constexpr const char *Root = "Root", *Actions = "Actions", *Action = "Action", *Time = "Time";
  static constexpr const char *Direction = "Direction", *DirectionX = "DirX", *DirectionY = "DirY";
  static constexpr const char* DirectionZ = "DirZ";
  static constexpr const char *StartPos = "StartPos", *StartPosX = "PosX", *StartPosY = "PosY", *StartPosZ = "PosZ";
  static constexpr const char *StartRot = "StartRot", *StartRotX = "RotX", *StartRotY = "RotY", *StartRotZ = "RotZ";

  enum class State : int32_t { Standby = 0, Record = 1, Replay = 2 };

  explicit ActionRecorder(IServiceLocator& container) : _container(container) {}

  void Init(IClientPlayerController& player);  // when the player enters a world; reads its record
  void Release();  // when the player leaves; ends replay and recording, and writes the record

  void StartRecord();
  void RecordAction(ActionType action, std::optional<Engine::Vec3> direction = {});  // does nothing unless it records
  void StopRecord();                                                                 // and writes the file
  void ReplayRecord();

  State Now() const { return _state; }
  bool IsRunning() const { return _state == State::Replay || _pause > 0; }
  const std::vector<RecordedAction>& RecordedActions() const { return _actions; }
  Engine::Event<> BenchmarkFinished;

 private:
  void OnUpdated();
  void Notice();  // records the player's actions since the last frame
  void Replay();  // starts one round after a pause
  void BeginCycle();
  void ProcessAction(const RecordedAction& action);
  void FinishBenchmarkCycle();
  void ShowResult();
  void SerializeActions() const;
  void DeserializeActions();

  struct Pose {
    Engine::Vec3 Place{0};
    float Yaw = 0, Pitch = 0;  // degrees
  };
  Pose PoseNow() const;
  struct Cycle {
    float Fps = 0;
    double Seconds = 0;
    int Spikes[3] = {};  // frames that were slower than the mean by 5, 10 and 15 a second
  };

  IServiceLocator& _container;
  IClientPlayerController* _player = nullptr;
  State _state = State::Standby;
  std::vector<RecordedAction> _actions;
  Pose _start, _last;
  bool _wasJumping = false;
  size_t _index = 0;
  float _pause = 0;      // s until the next round begins
  float _deltaTime = 0;  // s, smoothed; never reset, so the first values are far too high
  double _cycleStart = 0;
  std::vector<float> _fpsValues;  // of this round
  std::vector<Cycle> _cycles;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
