// The line to the balancer, an online service that is older than the one of today. Nobody in the game opens it any
// more.
//
// After the handshake the service sends a salt, which opens the line; then messages go both ways. Sealed ones are read
// with the configured beginning of the password and that salt; what we send is never sealed.
#pragma once

#include <atomic>
#include <mutex>
#include <thread>

#include "engine/base/Event.h"
#include "network/link/balancer/BalancerMessages.h"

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
  // Without `password` sealed messages end the connection.
  TCPSocket(std::string ip, int port, std::string password = "");
  ~TCPSocket() { Close(); }

  // Raised on the thread of the line. None of them may destroy or close it.
  Engine::Event<> OnOpen;
  Engine::Event<const ErrorEventArgs&> OnError;
  Engine::Event<const ByteStringMessage&> OnMessage;
  Engine::Event<const CloseEventArgs&> OnClose;  // closing that failed, as it never does here

  void Connect();  // returns at once
  void Close();
  void Send(std::span<const uint8_t> data);  // any thread; in this order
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
  std::mutex _lock;  // one frame after another
  KitloCore::Socket _socket;
  std::thread _listener;
};

}  // namespace Qel::Quarvo::Balancer
