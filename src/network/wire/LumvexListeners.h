// Hands each event that arrives to the one listener of its class. Main thread.
#pragma once

#include <tuple>

#include "network/wire/LogLimit.h"
#include "network/wire/LumvexEvents.h"

namespace Qel::Quarvo {

template <class Event>
struct ILumvexMessageListener {
  virtual ~ILumvexMessageListener() = default;
  virtual void OnEvent(Event& evnt) = 0;
};

template <class... Event>
struct LumvexEventList {
  template <template <class> class Of>
  using Each = std::tuple<Of<Event>...>;
};
// By their numbers.
using AllLumvexEvents =
    LumvexEventList<ChatMessageEvent, ChunkDataEvent, DeathEntityEvent, DisposeEntityEvent, GameDataEvent,
                    GameSettingsChangeEvent, HandshakeEvent, HitEntityEvent, HitPlayerEvent, MoveCreatureEvent,
                    RequestChunkEvent, ResponseChunkEvent, ShootEvent, ShowAdEvent, SpawnEntityEvent, SyncTimeEvent,
                    UpdatePositionEvent, UpdateTileEntityEvent, WorldChangeEvent, RequestTileEvent, ResponseTileEvent>;

class LumvexListeners {
 public:
  // Replaces the one before; null: nobody. A listener that goes is taken out first.
  template <class Event>
  void RegisterEventListener(ILumvexMessageListener<Event>* listener) {
    std::get<ILumvexMessageListener<Event>*>(_listeners) = listener;
  }
  // For a listener of several classes.
  template <class... Event>
  void RegisterEventListeners(auto* listener) {
    (RegisterEventListener<Event>(listener), ...);
  }
  void ClearEventListeners() { _listeners = {}; }

  // The bytes that LumvexMessageEvent::Send made. Throws RecordError when they are no such event, and what the listener
  // throws; an event that nobody listens to is logged.
  void OnMessageReceived(GlobalTargets targets, ReliabilityModes reliabilityMode, int64_t senderId,
                         std::vector<uint8_t> rawMessage);

 private:
  template <class Event>
  using ListenerOf = ILumvexMessageListener<Event>*;

  AllLumvexEvents::Each<ListenerOf> _listeners;
  LogLimit _log;
};

}  // namespace Qel::Quarvo
