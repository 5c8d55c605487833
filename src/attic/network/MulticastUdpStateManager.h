// Checks whether a network carries multicast messages, by listening for its own. The game does not use it.
#pragma once

#include "attic/network/MulticastManager.h"

namespace Qel::Core {
class IThreadProcessor;
}

namespace Qel::Quarvo {

class IUdpStateListener {
 public:
  virtual ~IUdpStateListener() = default;
  virtual void OnUdpStateChanged(bool connected) = 0;  // called in a worker's job
};

class MulticastUdpStateManager {
 public:
  struct Rhythm {
    std::chrono::milliseconds Word{2'000}, Silence{15'000};  // between messages; until it counts as disconnected
  };

  MulticastUdpStateManager(Core::IThreadProcessor& jobs, int port, IUdpStateListener& subscriber, bool disabled = false)
      : MulticastUdpStateManager(jobs, port, subscriber, disabled, Rhythm()) {}
  MulticastUdpStateManager(Core::IThreadProcessor& jobs, int port, IUdpStateListener& subscriber, bool disabled,
                           Rhythm rhythm);

  void Init(const std::string& ipAddress);
  void Start();
  void Stop();
  void Restart();

 private:
  void Read();

  Core::IThreadProcessor& _jobs;
  const int _port;
  IUdpStateListener& _subscriber;
  const std::vector<uint8_t> _rawGuid;
  const bool _disabled;
  const Rhythm _rhythm;
  std::string _ipAddress;
  std::optional<MulticastSocket> _socket;
  std::chrono::steady_clock::time_point _lastStateTimestamp, _nextWord;
  MulticastListener _listener;
};

}  // namespace Qel::Quarvo
