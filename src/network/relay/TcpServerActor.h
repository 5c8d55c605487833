// Listens for connections to a relay, and tries again later if the port is taken.
#pragma once

#include <unordered_map>
#include <vector>

#include "core/Budgets.h"
#include "engine/base/Event.h"
#include "kitlo/net/TcpServerAsync.h"
#include "network/relay/RelayContext.h"
#include "network/relay/RelayMessages.h"

namespace Qel::Quarvo::Relay {

class TcpLogger : public KitloCore::ITcpLogger {
 public:
  void LogError(const std::string& message) override;  // as a warning, because every player who leaves causes one
  void LogWarning(const std::string& message);
  void Log(const std::string& message);
};

class TcpAcceptorActor {  // one attempt to listen, and its listener if it succeeds
 public:
  explicit TcpAcceptorActor(RelayContext& relay) : _relay(relay) {}

  void OnMessage(const Bind& message, TcpServerActor& sender);
  void OnMessage(const ExceptionMessage& message);
  void Stop();  // existing connections go on until this is destroyed

  bool HasBound() const { return _hasBound; }
  int Port() const { return _server ? _server->Port() : 0; }

 private:
  void OnConnect(const std::shared_ptr<KitloCore::ITcpSessionAsync>& session);
  void OnClose();
  void OnError(const std::string& exception);
  void Subscribe();
  void Unsubscribe() { _subscriptions.clear(); }

  RelayContext& _relay;
  TcpServerActor* _socketListener = nullptr;
  bool _binded = false, _hasBound = false;
  std::vector<Engine::Subscription> _subscriptions;
  std::unique_ptr<KitloCore::TcpServerAsync> _server;
};

class TcpConnectionCreator {
 public:
  TcpConnectionCreator(RelayContext& relay, TcpServerActor& socketReceiver)
      : _relay(relay), _socketReceiver(socketReceiver) {}
  void OnMessage(const RawConnect& message);

 private:
  RelayContext& _relay;
  TcpServerActor& _socketReceiver;
  Core::Budgets _new{_relay.Limits.NewLinks, 10, Core::Budgets::MachineClock};
};

class TcpServerActor {
 public:
  using Links = std::unordered_map<const TcpConnectionActor*, std::shared_ptr<TcpConnectionActor>>;

  TcpServerActor(RelayContext& relay, int port) : _relay(relay), _port(port), _creator(relay, *this) {}

  void OnMessage(const ResolveDependency& message);
  void OnMessage(const TcpBound& message);
  void OnMessage(const TcpServerError& message);
  void OnMessage(const Rebind&);
  void OnMessage(const RawConnect& message) { _creator.OnMessage(message); }
  void OnMessage(const TcpClientConnected& message);
  void OnMessage(const BindPlayerToConnection& message);

  void Bind();
  void ScheduleRebind();

  bool IsRunning() const { return _running; }
  int Port() const { return _port; }
  const Links& Connections() const { return _connections; }
  void Forget(const TcpConnectionActor& connection);
  void CountWaiting(TcpConnectionActor& connection, size_t bytes);  // may close connections, also this one

  // Accepts no more connections. The caller must destroy the returned listeners without holding the relay's lock, for
  // which their threads may wait.
  std::vector<std::unique_ptr<TcpAcceptorActor>> Close();

 private:
  void CloseFullest();

  RelayContext& _relay;
  int _port;
  PlayerManager* _playerManager = nullptr;
  bool _running = false, _binding = false, _isRebindPending = false, _isClosed = false;
  TcpConnectionCreator _creator;
  std::vector<std::unique_ptr<TcpAcceptorActor>> _acceptors;  // the last one listens; older ones still have connections
  Links _connections;
  size_t _waiting = 0;  // bytes, as counted when each link was last sent something
};

}  // namespace Qel::Quarvo::Relay
