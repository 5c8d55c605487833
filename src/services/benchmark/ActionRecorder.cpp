/*
 * Records what the player does, keeps it as an XML file and plays it back as a benchmark.
 * OnUpdated drives everything: while recording it turns changes of pose into actions, and while
 * replaying it applies one action per frame and samples the frame rate. Replay, BeginCycle and
 * FinishBenchmarkCycle form a loop that runs until TestsCount rounds are done, and then the
 * averages are shown. Init must come first, because it supplies the player whose body and camera
 * are read and moved.
 */
#include "services/benchmark/ActionRecorder.h"

#include <cmath>
#include <cstdio>
#include <numeric>
#include <pugixml.hpp>
#include <sstream>

#include "core/DebugQel.h"
#include "engine/frame/Time.h"
#include "engine/platform/Files.h"
#include "entities/movement/MovementController.h"
#include "helpers/paths/PathHelper.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IInputController.h"
#include "shell/ports/IUIManager.h"
#include "shell/settings/IGameSettings.h"
#include "world/WorldBounds.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

constexpr float PAUSE = 1;         // s before each round
constexpr float SMOOTHING = 0.1f;  // weight of the newest frame in the mean
// Frames per second below a round's mean; a frame is counted once for each threshold it falls
// under.
constexpr float SPIKES[] = {5, 10, 15};
// Tested before parsing, so that an oversized file isn't loaded into memory.
constexpr uintmax_t LARGEST_FILE = 32 << 20;  // bytes

void Put(pugi::xml_node parent, const char* name, std::initializer_list<std::pair<const char*, float>> values) {
  pugi::xml_node node = parent.append_child(name);
  for (const auto& [key, value] : values) node.append_attribute(key) = value;
}
Vec3 Get(pugi::xml_node node, const char* x, const char* y, const char* z) {
  return {node.attribute(x).as_float(), node.attribute(y).as_float(), node.attribute(z).as_float()};
}

}  // namespace

// Release comes first: it saves a running record before the file is read below, and drops the old
// subscription, so a second Init doesn't make OnUpdated run twice per frame.
void ActionRecorder::Init(IClientPlayerController& player) {
  Release();
  _player = &player;
  _subscriptions.Add<&ActionRecorder::OnUpdated>(_container.VantorEvents()->OnUpdate, this);
  DeserializeActions();
}

void ActionRecorder::Release() {
  // Must precede the change of state, because StopRecord writes the file only while the state is
  // still Record.
  StopRecord();
  _subscriptions.Clear();
  _player = nullptr;
  _state = State::Standby;
  // A pause left over would start a round soon after the next Init.
  _pause = 0;
}

ActionRecorder::Pose ActionRecorder::PoseNow() const {
  const CameraController& camera = *_player->Camera();
  return {_player->PlayerMob()->Position(), camera.GetLook(), camera.Pitch()};
}

// --- Recording

void ActionRecorder::StartRecord() {
  if (!_player || IsRunning()) return;
  Core::DebugQel::Log("Start record");
  _state = State::Record;
  // Start and last pose are equal, so the first Notice records only what has changed since this
  // moment.
  _start = _last = PoseNow();
  // A jump already under way is not recorded as a new one.
  _wasJumping = _player->PlayerMob()->InJumpState();
  _actions.clear();
  _fpsValues.clear();
}

void ActionRecorder::RecordAction(ActionType action, std::optional<Vec3> direction) {
  // Actions beyond the limit are dropped silently. Loading applies the same limit, so a record
  // written here isn't refused for its length.
  if (_state != State::Record || action == ActionType::None || _actions.size() >= MOST_ACTIONS) return;
  _actions.push_back({action, float(Engine::Time::Now()), direction});
}

void ActionRecorder::StopRecord() {
  if (_state != State::Record) return;
  _state = State::Standby;
  Core::DebugQel::Log("Stop record");
  SerializeActions();
}

// One frame can add up to three actions, in the order jump, look, move. A jump is recorded only on
// the frame in which it begins, not while it lasts.
void ActionRecorder::Notice() {
  const Pose now = PoseNow();
  const bool isJumping = _player->PlayerMob()->InJumpState();
  if (isJumping && !_wasJumping) RecordAction(ActionType::Jump);
  _wasJumping = isJumping;
  // Pitch is subtracted the other way round so that up is positive: going from 10 to 4 is stored
  // as 6. ProcessAction relies on this sign.
  const Vec3 turn(Engine::DeltaAngle(_last.Yaw, now.Yaw), _last.Pitch - now.Pitch, 0);
  if (turn != Vec3(0)) RecordAction(ActionType::Look, turn);
  // Moves hold the absolute place, while looks hold differences, so an error in position can't add
  // up during a replay.
  if (now.Place != _last.Place) RecordAction(ActionType::Move, now.Place);
  _last = now;
}

// --- Playing it again

void ActionRecorder::ReplayRecord() {
  if (!_player || IsRunning()) return;
  StopRecord();
  Core::DebugQel::Log("Replay record");
  _cycles.clear();
  if (_actions.empty()) _start = PoseNow();  // an empty record has no place to begin at
  Replay();
}

// Only arms the next round. The state stays as it is until the pause has run out in OnUpdated,
// which then calls BeginCycle.
void ActionRecorder::Replay() {
  _index = 0;
  _fpsValues.clear();
  _pause = PAUSE;
}

void ActionRecorder::BeginCycle() {
  if (IInputController* input = _player->InputController()) input->SetInGameplay(false);
  // Taken after the pause, so the pause isn't part of the measured time.
  _cycleStart = Engine::Time::Real();
  // Every round must begin from the recorded pose, since looks are stored as differences and would
  // otherwise end up elsewhere.
  _player->PlayerMob()->SetPosition(_start.Place);
  _player->Camera()->SetLook(_start.Yaw);
  _player->Camera()->SetPitch(_start.Pitch);
  _state = State::Replay;
}

void ActionRecorder::OnUpdated() {
  if (_state == State::Record) return Notice();
  const float delta = Engine::Time::Delta();
  if (_pause > 0) {
    _pause -= delta;
    if (_pause <= 0) BeginCycle();
    return;
  }
  if (_state != State::Replay) return;
  if (_index >= _actions.size()) {
    // Left before the round is finished, because finishing may arm the next round or offer a
    // repeat.
    _state = State::Standby;
    return FinishBenchmarkCycle();
  }
  // One action per frame, whatever its recorded time: a look and a move recorded in the same frame
  // take two frames here. A round therefore has as many frame rate samples as actions.
  ProcessAction(_actions[_index++]);
  // Moves the mean a tenth of the way to the newest frame: with a mean of 0.016 s, a frame of
  // 0.026 s gives 0.017 s, so about 59 fps is stored instead of 38.
  _deltaTime += (delta - _deltaTime) * SMOOTHING;
  _fpsValues.push_back(1 / _deltaTime);
}

void ActionRecorder::ProcessAction(const RecordedAction& action) {
  Quarvo::PlayerMob& body = *_player->PlayerMob();
  body.MovementController()->UpdateInPlace();
  if (action.ActionType == ActionType::Jump) return body.Jump();
  // Looks and moves are useless without a direction, and a file may lack one.
  if (!action.Direction) return;
  if (action.ActionType == ActionType::Look) {
    const float up = action.Direction->y;
    // The record holds the real change of pitch, independent of the inversion setting, so the sign
    // is adapted to the setting in force at replay.
    _player->Camera()->Turn({action.Direction->x, _container.GameSettings()->InversionY() ? -up : up});
  }
  if (action.ActionType == ActionType::Move) body.SetPosition(*action.Direction);
}

void ActionRecorder::FinishBenchmarkCycle() {
  Cycle cycle{.Seconds = Engine::Time::Real() - _cycleStart};
  // An empty record gives no samples; the test avoids dividing by zero.
  if (!_fpsValues.empty())
    cycle.Fps = std::accumulate(_fpsValues.begin(), _fpsValues.end(), 0.0f) / float(_fpsValues.size());
  // Needs the finished mean, hence a second pass. With a mean of 60, a frame at 48 is below 55 and
  // 50 but not 45, so it adds to the first two counts.
  for (const float fps : _fpsValues)
    for (size_t i = 0; i < std::size(SPIKES); ++i) cycle.Spikes[i] += fps < cycle.Fps - SPIKES[i];
  _cycles.push_back(cycle);
  // Input goes back to gameplay only after the last round, not between rounds.
  if (int(_cycles.size()) < TestsCount) return Replay();
  if (IInputController* input = _player->InputController()) input->SetInGameplay(true);
  BenchmarkFinished.Raise();
  ShowResult();
}

void ActionRecorder::ShowResult() {
  Cycle sum;
  for (const Cycle& cycle : _cycles) {
    // Dividing by TestsCount is right because this runs only once that many rounds are stored.
    // Spikes are summed over all rounds, not averaged.
    sum.Fps += cycle.Fps / TestsCount;
    sum.Seconds += cycle.Seconds / TestsCount;
    for (size_t i = 0; i < std::size(SPIKES); ++i) sum.Spikes[i] += cycle.Spikes[i];
  }
  char text[256];
  std::snprintf(text, sizeof text,
                "All tests finished. Test count = %d, Average Fps %g, Average Time %g, Spikes count (avg - 5; avg - "
                "10; avg - 15) %d / %d / %d",
                TestsCount, double(sum.Fps), sum.Seconds, sum.Spikes[0], sum.Spikes[1], sum.Spikes[2]);
  Core::DebugQel::Log(text);
  TwoButtonPanelOptions dialog;
  dialog.MessageText = text;
  dialog.OkButtonText = "Repeat";
  // Both button actions capture this, so the recorder must still exist when a button is pressed.
  dialog.OkButtonAction = [this] {
    _container.UIManager()->ReturnToMainPanel();
    ReplayRecord();
  };
  dialog.CancelButtonText = _container.LocalizationController()->GetDescription(UIElement::Exit);
  dialog.CancelButtonAction = [this] { _container.LoadMenu(); };
  dialog.DismissingIsAnswer = false;
  _container.UIManager()->Show(PanelType::DialogPanel, std::move(dialog));
}

// --- The file

void ActionRecorder::SerializeActions() const {
  pugi::xml_document file;
  pugi::xml_node root = file.append_child(Root);
  Put(root, StartPos, {{StartPosX, _start.Place.x}, {StartPosY, _start.Place.y}, {StartPosZ, _start.Place.z}});
  // X holds the pitch and Y the yaw. DeserializeActions reads them back in that order, so change
  // both together.
  Put(root, StartRot, {{StartRotX, _start.Pitch}, {StartRotY, _start.Yaw}, {StartRotZ, 0}});
  pugi::xml_node actions = root.append_child(Actions);
  for (const RecordedAction& action : _actions) {
    pugi::xml_node node = actions.append_child(Action);
    // Stored as the enum's number, so renumbering ActionType would change the meaning of existing
    // files.
    node.append_attribute(Action) = int(action.ActionType);
    node.append_attribute(Time) = action.Time;
    if (const auto& way = action.Direction)
      Put(node, Direction, {{DirectionX, way->x}, {DirectionY, way->y}, {DirectionZ, way->z}});
  }
  std::ostringstream text;
  file.save(text, " ");
  const std::filesystem::path path = PathHelper::WorldFilePath(FileName, {}, -1);
  // A failure is only logged; the record stays in memory and can still be replayed.
  if (!Engine::Files::CreateFolder(path.parent_path()) || !Engine::Files::WriteText(path, text.str()))
    Core::DebugQel::LogError("The record of the player could not be written.");
}

void ActionRecorder::DeserializeActions() {
  const std::filesystem::path path = PathHelper::WorldFilePath(FileName, {}, -1);
  std::error_code missing;
  const uintmax_t size = std::filesystem::file_size(path, missing);
  if (missing && !_container.GameData()->WorldData.SharedInfo.IsBenchmark) return;  // the record in memory still counts
  // Cleared before the file is checked, so a file that is refused leaves an empty record, not the
  // one from before.
  _actions.clear();
  pugi::xml_document file;
  if (missing || size > LARGEST_FILE || !file.load_file(path.c_str())) return;
  const pugi::xml_node root = file.child(Root);
  const Vec3 turn = Get(root.child(StartRot), StartRotX, StartRotY, StartRotZ);
  const Pose start{Get(root.child(StartPos), StartPosX, StartPosY, StartPosZ), turn.y, turn.x};
  // Filled apart from the members, which are replaced only once the whole file has passed, so a
  // half-read record can't be replayed.
  std::vector<RecordedAction> actions;
  bool isSound = WorldBounds::Contain(start.Place) && std::isfinite(start.Yaw) && std::isfinite(start.Pitch);
  for (const pugi::xml_node node : root.child(Actions).children(Action)) {
    RecordedAction action{ActionType(node.attribute(Action).as_int()), node.attribute(Time).as_float(), {}};
    if (const pugi::xml_node way = node.child(Direction))
      action.Direction = Get(way, DirectionX, DirectionY, DirectionZ);
    isSound &= actions.size() < MOST_ACTIONS && (!action.Direction || WorldBounds::Contain(*action.Direction));
    if (!isSound) return;
    actions.push_back(action);
  }
  // Needed for a file without actions, where the loop never gets to test the start pose.
  if (!isSound) return;
  _start = start;
  _actions = std::move(actions);
}

}  // namespace Qel::Quarvo
