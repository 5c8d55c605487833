/*
 * Runs the relay as one RootActor that lives from Start to Stop. Building it connects the parts
 * and begins to listen; destroying it closes the rooms, gives queued messages a short time to
 * leave, and then ends the connections and the scheduler. The queries take the relay's lock, and
 * answer false or 0 while there is no root.
 */
#include "network/relay/Host.h"

#include <thread>

#include "core/DebugQel.h"
#include "network/relay/Player.h"
#include "network/relay/TcpConnectionActor.h"
#include "network/relay/TcpServerActor.h"
#include "network/relay/WorldManager.h"

namespace Qel::Quarvo::Relay {

class RootActor {
 public:
  RootActor(const RelayLimits& limits, int port)
      : Context(limits), Server(Context, port), Players(Context), Worlds(Context) {
    std::lock_guard lock(Context.Lock);
    const ResolveDependency dependency{Server, Players, Worlds};
    // Goes before the server, because creating a client dereferences the world manager that is
    // stored here.
    Players.OnMessage(dependency);
    Server.OnMessage(dependency);
  }

  ~RootActor() {
    std::vector<std::unique_ptr<TcpAcceptorActor>> acceptors;
    {
      std::lock_guard lock(Context.Lock);
      Worlds.Close();
      acceptors = Server.Close();
    }
    constexpr int PATIENCE = 100;  // ms for last messages to be sent
    // The lock is free during each sleep, so that the relay's threads can go on emptying the
    // queues.
    for (int i = 0; i < PATIENCE && IsAnybodyWaiting(); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    acceptors.clear();  // ends the connections
    Context.Scheduler.Stop();
  }

  // Must stay the first member: the others are built with it and destroyed before it.
  RelayContext Context;
  TcpServerActor Server;
  PlayerManager Players;
  WorldManager Worlds;

 private:
  bool IsAnybodyWaiting() {
    std::lock_guard lock(Context.Lock);
    for (const auto& [key, connection] : Server.Connections())
      if (connection->Waiting() > 0) return true;
    return false;
  }
};

Host::Host(const RelayLimits& limits) : _limits(limits) {}
Host::~Host() = default;

void Host::Start(std::string ip, int port) {
  // The old root has to go first, to give up its port before the new one listens.
  Stop();
  _ip = std::move(ip);
  _root = std::make_unique<RootActor>(_limits, port);
  _port = _root->Server.Port();
}

void Host::Stop() { _root.reset(); }

bool Host::IsListening() const {
  if (!_root) return false;
  std::lock_guard lock(_root->Context.Lock);
  return _root->Server.IsRunning();
}

int Host::Links() const {
  if (!_root) return 0;
  std::lock_guard lock(_root->Context.Lock);
  return static_cast<int>(_root->Server.Connections().size());
}

}  // namespace Qel::Quarvo::Relay
