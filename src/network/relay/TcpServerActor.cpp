/*
 * Listens for a relay and turns sessions within its limits into connections. Every attempt to
 * listen is a new acceptor, which reports a port or a failure to the server; a failure or a later
 * error plans another attempt through the scheduler. An admitted session gets an actor, is entered
 * in the map of links and is then handed to the player manager. The server also keeps a sum of the
 * bytes waiting on its links, and closes links when it passes the limit.
 */
#include "network/relay/TcpServerActor.h"

#include <algorithm>

#include "core/DebugQel.h"
#include "network/relay/Player.h"
#include "network/relay/TcpConnectionActor.h"

namespace Qel::Quarvo::Relay {

namespace DebugQel = Core::DebugQel;

void TcpLogger::LogError(const std::string& message) { LogWarning(message); }
void TcpLogger::LogWarning(const std::string& message) { DebugQel::LogWarning("Relay: " + message); }
void TcpLogger::Log(const std::string& message) { DebugQel::Log(message); }

// --- TcpAcceptorActor

void TcpAcceptorActor::OnMessage(const Bind& message, TcpServerActor& sender) {
  _socketListener = &sender;
  _binded = false;
  try {
    _server = std::make_unique<KitloCore::TcpServerAsync>(message.Port);
    _server->RegisterLogger(std::make_shared<TcpLogger>());
    // Comes before StartListening, so that no connection can arrive without a handler.
    Subscribe();
    _server->StartListening();
    _hasBound = true;
    sender.OnMessage(TcpBound{_server->Port()});
    // Set last, since OnClose reports nothing while it is false, and a failed start is reported by
    // the catch block.
    _binded = true;
  } catch (const std::exception& failure) {
    DebugQel::LogWarning(std::string(failure.what()) + " at TcpAcceptorActor");
    sender.OnMessage(TcpBound{});
    Stop();
  }
}

void TcpAcceptorActor::OnConnect(const std::shared_ptr<KitloCore::ITcpSessionAsync>& session) {
  std::lock_guard lock(_relay.Lock);
  if (_socketListener) _socketListener->OnMessage(RawConnect{session});
}

void TcpAcceptorActor::OnError(const std::string& exception) {
  std::lock_guard lock(_relay.Lock);
  if (_socketListener) _socketListener->OnMessage(TcpServerError{exception});
}

void TcpAcceptorActor::OnClose() {
  std::lock_guard lock(_relay.Lock);
  if (_binded) OnMessage(ExceptionMessage{"Socket closed"});
}

void TcpAcceptorActor::OnMessage(const ExceptionMessage& message) {
  DebugQel::LogError(message.Exception + " at TcpAcceptorActor");
  if (_socketListener) _socketListener->OnMessage(TcpServerError{message.Exception});
  Stop();
}

void TcpAcceptorActor::Subscribe() {
  using Engine::Delegate;
  _subscriptions.push_back(_server->OnConnect.Subscribe(
      Delegate<const std::shared_ptr<KitloCore::ITcpSessionAsync>&>::Bind<&TcpAcceptorActor::OnConnect>(this)));
  _subscriptions.push_back(_server->OnClose.Subscribe(Delegate<>::Bind<&TcpAcceptorActor::OnClose>(this)));
  _subscriptions.push_back(
      _server->OnError.Subscribe(Delegate<const std::string&>::Bind<&TcpAcceptorActor::OnError>(this)));
}

void TcpAcceptorActor::Stop() {
  // Otherwise the Close below could come back through OnClose as an error and plan a new attempt.
  Unsubscribe();
  if (_server) _server->Close();
}

// --- TcpConnectionCreator

void TcpConnectionCreator::OnMessage(const RawConnect& message) {
  const std::string& address = message.Session->Address();
  const auto& links = _socketReceiver.Connections();
  const auto same =
      std::count_if(links.begin(), links.end(), [&](auto& link) { return link.second->Address() == address; });
  // Spend stands last, so a link refused for one of the counts does not use up the budget of its
  // address. With LinksOfOneAddress at 4, the fifth link from one address is refused.
  if (std::ssize(links) >= _relay.Limits.Links || same >= _relay.Limits.LinksOfOneAddress || !_new.Spend(address, 1))
    return message.Session->Close();
  const auto connection = std::make_shared<TcpConnectionActor>(_relay, _socketReceiver);
  connection->OnMessage(message);
  _socketReceiver.OnMessage(TcpClientConnected{connection});
}

// --- TcpServerActor

void TcpServerActor::OnMessage(const ResolveDependency& message) {
  _playerManager = &message.PlayerManager;
  Bind();
}

void TcpServerActor::Bind() {
  if (_running || _binding || _isClosed) return;
  _binding = true;
  // Failed attempts are destroyed only now, because an acceptor is still inside its own OnMessage
  // when it reports the failure.
  std::erase_if(_acceptors, [](const auto& acceptor) { return !acceptor->HasBound(); });
  _acceptors.push_back(std::make_unique<TcpAcceptorActor>(_relay));
  _acceptors.back()->OnMessage(Relay::Bind{_port}, *this);
}

void TcpServerActor::OnMessage(const TcpBound& message) {
  _binding = false;
  if (message.EndPoint) {
    _port = *message.EndPoint;
  } else {
    DebugQel::LogWarning("Error on binding! Try again...");
    ScheduleRebind();
  }
  _running = message.EndPoint.has_value();
}

void TcpServerActor::OnMessage(const TcpServerError&) {
  _running = false;
  ScheduleRebind();
}

void TcpServerActor::ScheduleRebind() {
  if (std::exchange(_isRebindPending, true)) return;
  // Holds a plain `this` and keeps no token to cancel it, so the server must outlive the call or
  // the scheduler's thread.
  _relay.Scheduler.ScheduleTellOnce(_relay.Limits.RebindTimeout, [this] { OnMessage(Rebind{}); });
}

void TcpServerActor::OnMessage(const Rebind&) {
  // Cleared first, because Bind may fail at once and must be able to plan the next attempt.
  _isRebindPending = false;
  Bind();
}

void TcpServerActor::OnMessage(const TcpClientConnected& message) {
  // Entered before the player manager hears of it, so that Forget finds the link if it is closed
  // meanwhile.
  _connections.emplace(message.Client.get(), message.Client);
  _playerManager->OnMessage(CreateNewClient{message.Client}, *this);
}

void TcpServerActor::Forget(const TcpConnectionActor& connection) {
  if (_connections.contains(&connection)) _waiting -= connection.CountedWaiting;
  _connections.erase(&connection);
}

void TcpServerActor::CountWaiting(TcpConnectionActor& connection, size_t bytes) {
  // The difference may wrap below zero, but the sum comes out right: 100 in all, with 40 counted
  // for this link and now 10, gives 70.
  _waiting += bytes - std::exchange(connection.CountedWaiting, bytes);
  while (_waiting > _relay.Limits.AllSlowBytes) CloseFullest();
}

// Counts anew, because slow links have taken some of it meanwhile. If it is still too much, the address for which most
// waits loses its fullest link: the slowest one may be a friend with a poor line.
void TcpServerActor::CloseFullest() {
  std::unordered_map<std::string, size_t> addresses;
  _waiting = 0;
  for (const auto& [_, link] : _connections) {
    _waiting += link->CountedWaiting = link->Waiting();
    addresses[link->Address()] += link->CountedWaiting;
  }
  if (_waiting <= _relay.Limits.AllSlowBytes) return;
  const auto fullness = [&](const auto& link) {
    // The address's total decides first, the link's own bytes second. If one address has two links
    // with 30 each and another a single one with 50, the first loses a link, because 60 is more
    // than 50.
    return std::pair(addresses[link.second->Address()], link.second->CountedWaiting);
  };
  std::shared_ptr(std::ranges::max_element(_connections, {}, fullness)->second)->Close("leaves too much waiting");
}

void TcpServerActor::OnMessage(const BindPlayerToConnection& message) { message.Connection->OnMessage(message); }

std::vector<std::unique_ptr<TcpAcceptorActor>> TcpServerActor::Close() {
  // A rebind that is still planned then does nothing.
  _isClosed = true;
  _running = false;
  for (const auto& acceptor : _acceptors) acceptor->Stop();
  return std::move(_acceptors);
}

}  // namespace Qel::Quarvo::Relay
