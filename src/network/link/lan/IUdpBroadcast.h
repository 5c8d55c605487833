// Announces worlds in the local network, and receives announcements of others. Main thread.
#pragma once

#include <string>

#include "network/link/lan/LanWorldData.h"

namespace Qel::Quarvo {

template <class T>
class ILanMessageSubscriber {
 public:
  virtual ~ILanMessageSubscriber() = default;
  virtual void UpdateMessage(const T& message, const std::string& id) = 0;  // called for every announcement
};

class IUdpBroadcast {
 public:
  virtual ~IUdpBroadcast() = default;

  virtual void Init(int port, int interval, ILanMessageSubscriber<LanWorldData>& subscriber) = 0;  // `interval`: ms
  virtual void StartServer(const LanWorldData& worldData) = 0;  // announces this world, and stops listening
  virtual void StopServer() = 0;
  virtual void StartClient() = 0;  // listens, and stops announcing
  virtual void StartListening() = 0;
  virtual void StopListening() = 0;
};

}  // namespace Qel::Quarvo
