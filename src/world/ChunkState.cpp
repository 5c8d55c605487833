/*
 * Moves a column between states, ignores requests that come too early, and reports each entry to
 * the listeners.
 */
#include "world/ChunkState.h"

namespace Qel::Quarvo {

void ChunkStateMachine::OnChunkFilled() {
  // From ReadyToLight this falls back to Filled; only HasLight leads to ReadyToLight.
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
  // Raised after the change, so handlers already read the new state.
  ChunkStateChanged.Raise(previous, state);
}

std::string ChunkStateMachine::ToString() const {
  return "[State: " + KitloCore::ToString(_state) + " IsDebug: " + (IsDebug ? "True" : "False") + "]";
}

}  // namespace Qel::Quarvo
