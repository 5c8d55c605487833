// Gives each received event to the listener of its class. Main thread.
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
// In the order of their numbers.
using AllLumvexEvents =
    LumvexEventList<ChatMessageEvent, ChunkDataEvent, DeathEntityEvent, DisposeEntityEvent, GameDataEvent,
                    GameSettingsChangeEvent, HandshakeEvent, HitEntityEvent, HitPlayerEvent, MoveCreatureEvent,
                    RequestChunkEvent, ResponseChunkEvent, ShootEvent, ShowAdEvent, SpawnEntityEvent, SyncTimeEvent,
                    UpdatePositionEvent, UpdateTileEntityEvent, WorldChangeEvent, RequestTileEvent, ResponseTileEvent>;

class LumvexListeners {
 public:
  // Sets the only listener of an event; null: none. A listener must be removed before it is destroyed.
  template <class Event>
  void RegisterEventListener(ILumvexMessageListener<Event>* listener) {
    std::get<ILumvexMessageListener<Event>*>(_listeners) = listener;
  }
  template <class Event>
  ILumvexMessageListener<Event>* EventListener() const {
    return std::get<ILumvexMessageListener<Event>*>(_listeners);
  }
  // Sets a listener for several events.
  template <class... Event>
  void RegisterEventListeners(auto* listener) {
    (RegisterEventListener<Event>(listener), ...);
  }
  void ClearEventListeners() { _listeners = {}; }

  // Reads an event that LumvexMessageEvent::Send has written. Throws RecordError if it is invalid, and passes on
  // exceptions of the listener. An event without a listener is logged.
  void OnMessageReceived(GlobalTargets targets, ReliabilityModes reliabilityMode, int64_t senderId,
                         std::vector<uint8_t> rawMessage);

 private:
  template <class Event>
  using ListenerOf = ILumvexMessageListener<Event>*;

  AllLumvexEvents::Each<ListenerOf> _listeners;
  LogLimit _log;
};

}  // namespace Qel::Quarvo
