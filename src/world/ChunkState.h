// How far a column has come on its way into the world, and whether a save of it is due. Main thread.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/base/Event.h"
#include "kitlo/enums/Enum.h"

namespace Qel::Quarvo {

QEL_ENUM(ChunkStateType, uint8_t,  //
         Destroyed = 0,            // never used again
         Cached = 1,               // stands for no place
         IsDisposing = 2,          // is leaving the world
         Inited = 3,               // stands at its place
         Filled = 4,               // has its blocks
         ReadyToLight = 5,         // its neighbours have theirs too, as far as they are wanted
         HasLight = 6,             // may be drawn and lived in
         Rendered = 7)             // nothing leads here

class ChunkStateMachine {
 public:
  Engine::Event<ChunkStateType, ChunkStateType> ChunkStateChanged;  // previous, current; also when they are the same

  ChunkStateType State() const { return _state; }
  bool IsStable() const { return _state >= ChunkStateType::Inited; }
  bool IsBiomeInited() const { return _state >= ChunkStateType::Filled; }
  bool CanBeSaved() const { return _state >= ChunkStateType::Filled; }
  bool IsHasLight() const { return _state >= ChunkStateType::HasLight; }

  // Requests; what the state does not allow changes nothing.
  void OnChunkInited() { Enter(ChunkStateType::Inited); }
  void OnChunkFilled();  // a lit column goes back to ReadyToLight
  void OnChunkReadyToLight();
  void OnLightCalculated();
  void OnStartPuttingToCache() { Enter(ChunkStateType::IsDisposing); }
  void OnPutToPool() { Enter(ChunkStateType::Cached); }
  void OnDestroyed() { Enter(ChunkStateType::Destroyed); }

  bool IsDebug = false;                      // keeps the history
  std::vector<ChunkStateType> StateHistory;  // oldest first
  std::string ToString() const;

 private:
  void Enter(ChunkStateType state);

  ChunkStateType _state = ChunkStateType::Cached;
};

QEL_ENUM(SaveChunkStateType, int32_t, Idle = 0, Scheduled = 1, Saving = 2, SaveAndSchedule = 3)

// The save state that follows a request. `queue` tells that another save is due: what was asked for during a save is
// done after it. Throws std::out_of_range for anything but the three requests Idle, Scheduled and Saving.
SaveChunkStateType TransformChunkSaveState(SaveChunkStateType current, SaveChunkStateType request, bool& queue);

QEL_ENUM(SaveResult, int32_t, Undefined = 0, Success = 1, Error = 2, StateUndefined = 3, NotChanged = 4,
         WrongGameMode = 5, DontHaveLight = 6, Exception = 7, AlreadySavedOnDispose = 8, WasNotFilled = 9)

}  // namespace Qel::Quarvo
