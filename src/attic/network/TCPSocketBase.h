// A connection to the balancer that can be opened several times. Main thread, but its events are raised on the thread
// of the connection.
#pragma once

#include "attic/network/TCPSocket.h"
#include "core/signals/Subscriptions.h"

namespace Qel::Quarvo::Balancer {

// Separates users of a connection from the way it is made: they subscribe to the four events, call
// OpenConnection and send once OnSocketOpen has come. TCPSocketBase does this over a TCPSocket,
// whose events arrive in its protected handlers and are raised again from there.
class ISocketBase {
 public:
  virtual ~ISocketBase() = default;

  Engine::Event<> OnSocketOpen;
  Engine::Event<const ByteStringMessage&> OnSocketMessage;
  Engine::Event<const std::string&> OnSocketError;
  Engine::Event<> OnSocketClose;

  virtual bool IsConnected() const = 0;
  virtual bool IsAlive() const = 0;
  virtual void OpenConnection() = 0;
  virtual void SendMessage(const ByteStringMessage& message) = 0;
  virtual void CloseConnection() = 0;
};

class TCPSocketBase : public ISocketBase {
 public:
  TCPSocketBase() = default;
  TCPSocketBase(std::string ip, int port, std::string password = "")
      : _ip(std::move(ip)), _port(port), _password(std::move(password)) {}
  // Named with its class because a destructor does not reach overrides in derived classes, whose
  // parts are gone by now.
  ~TCPSocketBase() override { TCPSocketBase::CloseConnection(); }

  bool IsConnected() const override { return _isConnected; }
  // The flag holds what the last event said; the socket is then asked about its present state.
  bool IsAlive() const override { return _isConnected && Socket && Socket->IsAlive(); }
  void OpenConnection() override;
  void SendMessage(const ByteStringMessage& message) override;
  void CloseConnection() override;

 protected:
  // An override has to call the base version, or the flag is not updated and the public event is
  // not raised.
  virtual void SocketOnOpen();
  virtual void SocketOnMessage(const ByteStringMessage& message);
  virtual void SocketOnError(const ErrorEventArgs& error);
  virtual void SocketOnClose(const CloseEventArgs& close);

  // Null until the first OpenConnection. After closing, the old object stays until the next
  // opening replaces it.
  std::unique_ptr<TCPSocket> Socket;

 private:
  void Init(const std::string& ip, int port);

  const std::string _ip;
  const int _port = 0;
  const std::string _password;
  // Atomic because the connection's thread writes it while the main thread reads it.
  std::atomic<bool> _isConnected = false;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo::Balancer
