// A connection to the balancer, an older online service. The game does not use it any more.
//
// After the handshake the service sends a salt, and then messages go both ways. Encrypted ones are read with that salt
// and the configured beginning of the password. Messages to the service are never encrypted.
#pragma once

#include <atomic>
#include <mutex>
#include <thread>

#include "attic/network/BalancerMessages.h"
#include "engine/base/Event.h"

namespace Qel::Quarvo::Balancer {

struct CloseEventArgs {
  int32_t Code = 0;
  std::string Reason;
};
struct ErrorEventArgs {
  std::string Message;
};

class TCPSocket {
 public:
  // Without `password` an encrypted message ends the connection.
  TCPSocket(std::string ip, int port, std::string password = "");
  ~TCPSocket() { Close(); }

  // Raised on the thread of the connection. Handlers must not destroy or close it.
  Engine::Event<> OnOpen;
  Engine::Event<const ErrorEventArgs&> OnError;
  Engine::Event<const ByteStringMessage&> OnMessage;
  Engine::Event<const CloseEventArgs&> OnClose;  // when closing has failed, which never happens here

  void Connect();  // returns at once
  void Close();
  void Send(std::span<const uint8_t> data);  // from any thread; keeps the order of the calls
  void Send(std::string_view data);
  bool IsAlive() const;

 private:
  void Listen();
  void SendFrame(const Bytes& frame);

  const std::string _host;
  const int _port;
  const std::string _password;
  std::string _salt;
  bool _hasSalt = false;
  std::atomic<bool> _started = false, _isConnected = false;
  std::mutex _lock;  // held while one message is sent
  KitloCore::Socket _socket;
  std::thread _listener;
};

}  // namespace Qel::Quarvo::Balancer
