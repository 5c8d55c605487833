#include "world/ChunkState.h"

#include <stdexcept>

namespace Qel::Quarvo {

void ChunkStateMachine::OnChunkFilled() {
  if (IsStable()) Enter(_state == ChunkStateType::HasLight ? ChunkStateType::ReadyToLight : ChunkStateType::Filled);
}

void ChunkStateMachine::OnChunkReadyToLight() {
  if (IsBiomeInited()) Enter(ChunkStateType::ReadyToLight);
}

void ChunkStateMachine::OnLightCalculated() {
  if (IsBiomeInited()) Enter(ChunkStateType::HasLight);
}

void ChunkStateMachine::Enter(ChunkStateType state) {
  ChunkStateType previous = _state;
  _state = state;
  if (IsDebug) StateHistory.push_back(state);
  ChunkStateChanged.Raise(previous, state);
}

std::string ChunkStateMachine::ToString() const {
  return "[State: " + KitloCore::ToString(_state) + " IsDebug: " + (IsDebug ? "True" : "False") + "]";
}

SaveChunkStateType TransformChunkSaveState(SaveChunkStateType current, SaveChunkStateType request, bool& queue) {
  using enum SaveChunkStateType;
  struct Next {
    SaveChunkStateType State;
    bool Queue;
  };
  // by request, then by current state: Idle, Scheduled, Saving, SaveAndSchedule
  static constexpr Next TABLE[3][4] = {{{Idle, false}, {Idle, false}, {Idle, false}, {Scheduled, true}},
                                       {{Scheduled, true}, {Scheduled, false}, {SaveAndSchedule, false}, {Idle, false}},
                                       {{Saving, false}, {Saving, false}, {Idle, false}, {Idle, false}}};
  auto row = static_cast<uint32_t>(request), column = static_cast<uint32_t>(current);
  if (row >= 3 || column >= 4) throw std::out_of_range("save state of a column");
  queue = TABLE[row][column].Queue;
  return TABLE[row][column].State;
}

}  // namespace Qel::Quarvo
