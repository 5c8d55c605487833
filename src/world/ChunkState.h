// How far a column has come on its way into the world. Main thread.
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
         Rendered = 7)             // never entered

class ChunkStateMachine {
 public:
  Engine::Event<ChunkStateType, ChunkStateType> ChunkStateChanged;  // previous, current; also when they are the same

  ChunkStateType State() const { return _state; }
  bool IsStable() const { return _state >= ChunkStateType::Inited; }
  bool IsBiomeInited() const { return _state >= ChunkStateType::Filled; }
  bool CanBeSaved() const { return _state >= ChunkStateType::Filled; }
  bool IsHasLight() const { return _state >= ChunkStateType::HasLight; }

  // Requests to enter a state. One that the present state does not allow changes nothing.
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

}  // namespace Qel::Quarvo
