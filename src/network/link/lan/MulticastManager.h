// Messages to everybody who listens to a group of addresses, as lines of JSON: another way to announce worlds, for
// networks that carry no broadcasts. Nothing of the game uses it.
#pragma once

#include <atomic>
#include <chrono>
#include <functional>
#include <string>
#include <thread>

#include "kitlo/net/UdpSocket.h"
#include "network/link/lan/IUdpBroadcast.h"

namespace Qel::Quarvo {

enum class MulticastMode { Read = 0, Send = 1 };

// A socket that sends to the group and hears it, on the network of one address. Kept to this machine, the group is
// whoever listens to the port here.
class MulticastSocket {
 public:
  static constexpr const char* MulticastIp = "239.123.123.222";

  MulticastSocket(int port, const std::string& ipAddress);  // throws std::runtime_error

  bool Send(std::span<const uint8_t> data) const;
  std::optional<std::span<const uint8_t>> Receive(std::chrono::milliseconds wait);

 private:
  KitloCore::UdpSocket _socket;
};

class MulticastListener {  // a thread that calls `pass` again and again until it is stopped
 public:
  ~MulticastListener() { Stop(); }
  void Start(std::function<void()> pass);
  void Stop();

 private:
  std::atomic<bool> _enabled = false;
  std::thread _listener;
};

int32_t GetMd5Hash(std::span<const uint8_t> bytes);  // the ByteHash of their MD5 digest

template <class T>
class MulticastManager {
 public:
  MulticastManager(int port, ILanMessageSubscriber<T>& subscriber, MulticastMode mode)
      : _port(port), _subscriber(subscriber), _mode(mode) {}

  // Whether the socket could be had; nothing happens without an address.
  bool Init(const std::string& ipAddress);
  void Start();  // Read: the subscriber is called on a thread of this object from now on
  void Stop();
  void SendMessage(const T& message) const;  // Send

 private:
  void Read();

  const int _port;
  ILanMessageSubscriber<T>& _subscriber;
  const MulticastMode _mode;
  UdpMulticastMessageStringSerializer<T> _serializer;
  std::optional<MulticastSocket> _socket;
  MulticastListener _listener;
};

bool OpenMulticast(std::optional<MulticastSocket>& socket, int port, const std::string& ipAddress);
void LogMulticastFault(const std::exception& failure);

template <class T>
bool MulticastManager<T>::Init(const std::string& ipAddress) {
  return !ipAddress.empty() && OpenMulticast(_socket, _port, ipAddress);
}

template <class T>
void MulticastManager<T>::Start() {
  if (_mode == MulticastMode::Read && _socket) _listener.Start([this] { Read(); });
}

template <class T>
void MulticastManager<T>::Stop() {
  _listener.Stop();
  _socket.reset();
}

template <class T>
void MulticastManager<T>::SendMessage(const T& message) const {
  if (_mode != MulticastMode::Send || !_socket) return;
  const std::string text = _serializer.Serialize(message);
  _socket->Send({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
}

template <class T>
void MulticastManager<T>::Read() {
  const auto datagram = _socket->Receive(std::chrono::milliseconds(50));
  if (!datagram) return;
  try {
    const T message = _serializer.Deserialize({datagram->begin(), datagram->end()});
    _subscriber.UpdateMessage(message, message.GetId());
  } catch (const std::exception& failure) {
    LogMulticastFault(failure);
  }
}

// Announces worlds in this way.
class EditorBroadcast final : public IUdpBroadcast {
 public:
  IUdpBroadcast& Init(MulticastMode mode, std::string ipAddress);

  void Init(int port, int interval, ILanMessageSubscriber<LanWorldData>& subscriber) override;
  void StartServer(const LanWorldData& worldData) override;  // once
  void StopServer() override {}
  void StartClient() override {}
  void StartListening() override;
  void StopListening() override;

 private:
  MulticastMode _mode = MulticastMode::Read;
  std::string _ipAddress;
  std::unique_ptr<MulticastManager<LanWorldData>> _multicastWorld;
};

}  // namespace Qel::Quarvo
