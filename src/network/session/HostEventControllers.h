// Events about the whole shared game: its time, its settings and its advert breaks. Guests only accept them from the
// host. Main thread.
#pragma once

#include "network/wire/LumvexEvents.h"

namespace Qel::Quarvo {

class Peer2PeerManager;

class SyncTimeEventController {
 public:
  explicit SyncTimeEventController(Peer2PeerManager& manager) : _manager(manager) {}
  void Send(int64_t time);
  void OnEvent(const SyncTimeEvent& evnt);

 private:
  Peer2PeerManager& _manager;
};

class GameSettingsEventController {
 public:
  explicit GameSettingsEventController(Peer2PeerManager& manager) : _manager(manager) {}
  void Send();
  void OnEvent(const GameSettingsChangeEvent& evnt);

 private:
  Peer2PeerManager& _manager;
};

class ShowAdEventController {
 public:
  explicit ShowAdEventController(Peer2PeerManager& manager) : _manager(manager) {}
  void Send(int delayInSeconds);
  void OnEvent(const ShowAdEvent& evnt);  // for the host, too

 private:
  Peer2PeerManager& _manager;
};

}  // namespace Qel::Quarvo
