// Announces worlds by multicast, as lines of JSON, for networks without broadcasts. The game does not use it.
#pragma once

#include <atomic>
#include <chrono>
#include <exception>
#include <functional>
#include <memory>
#include <string>
#include <thread>

#include "kitlo/net/UdpSocket.h"
#include "network/link/lan/IUdpBroadcast.h"

namespace Qel::Quarvo {

enum class MulticastMode { Read = 0, Send = 1 };

// A socket that sends to a multicast group and receives from it, on the network of one address. If all traffic is kept
// to this machine, the group consists of the sockets with this port.
class MulticastSocket {
 public:
  static constexpr const char* MulticastIp = "239.123.123.222";

  MulticastSocket(int port, const std::string& ipAddress);  // throws std::runtime_error

  bool Send(std::span<const uint8_t> data) const;
  std::optional<std::span<const uint8_t>> Receive(std::chrono::milliseconds wait);

 private:
  KitloCore::UdpSocket _socket;
};

class MulticastListener {  // a thread that calls `pass` until it is stopped
 public:
  ~MulticastListener() { Stop(); }
  void Start(std::function<void()> pass);
  void Stop();

 private:
  std::atomic<bool> _enabled = false;
  std::thread _listener;
};

int32_t GetMd5Hash(std::span<const uint8_t> bytes);  // ByteHash of their MD5 digest

template <class T>
class MulticastManager {
 public:
  MulticastManager(int port, ILanMessageSubscriber<T>& subscriber, MulticastMode mode)
      : _port(port), _subscriber(subscriber), _mode(mode) {}

  // Opens the socket; false if that fails. Without an address nothing happens.
  bool Init(const std::string& ipAddress);
  void Start();  // only in mode Read: calls the subscriber on a thread of this object
  void Stop();
  void SendMessage(const T& message) const;  // only in mode Send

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

// Announces worlds by multicast.
class EditorBroadcast final : public IUdpBroadcast {
 public:
  IUdpBroadcast& Init(MulticastMode mode, std::string ipAddress);

  void Init(int port, int interval, ILanMessageSubscriber<LanWorldData>& subscriber) override;
  void StartServer(const LanWorldData& worldData) override;  // sends one announcement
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
