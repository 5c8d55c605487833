// Sends the greeting of a guest to the host, who lets him in. Main thread.
#pragma once

#include <string>

#include "kitlo/math/Vector3i.h"
#include "network/wire/LumvexEvents.h"

namespace Qel::Quarvo {

class GameDataEventController;
class Peer2PeerManager;

class HandshakeEventController {
 public:
  explicit HandshakeEventController(Peer2PeerManager& manager) : _manager(manager) {}

  void Send();                                                                  // for a guest
  void OnEvent(const HandshakeEvent& evnt, GameDataEventController& gameData);  // for the host: answers with the world
  void StepAside();  // moves the player here away from another one who stands in the same place

 private:
  bool AddClientPlayer(const std::string& playerId);  // true: he is new here
  KitloCore::Vector3i FreePlace(KitloCore::Vector3i wish, const std::string& playerId) const;

  Peer2PeerManager& _manager;
};

}  // namespace Qel::Quarvo
