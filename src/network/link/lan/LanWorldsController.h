// Finds the worlds that others have opened in the local network, and announces this player's own. Main thread.
//
//   LanWorldsController& worlds = *container.Network()->LanWorlds();
//   _subscriptions.Add<&Self::OnWorlds>(worlds.LanWorldsUpdated, this);
//   worlds.StartClient();      // while a list is on the screen
//   worlds.StopListening();
//
// Does nothing until one of the Start functions is called.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "core/collections/InMemoryTable.h"
#include "engine/base/Event.h"
#include "engine/frame/Life.h"
#include "engine/frame/RoutineRunner.h"
#include "network/link/lan/IUdpBroadcast.h"

namespace Qel::Quarvo {

class IServiceLocator;

enum class UpdateState { Add = 0, Update = 1, Delete = 2 };

struct LanWorldMetaData {
  LanWorldData World;
  double Timestamp = 0;  // s, by Time::Real, of the last announcement
};

namespace LocalIpAddressExtension {
std::vector<std::string> GetLocalIpAddresses();
// The address that most likely belongs to the home network; 127.0.0.1 without a network.
std::string GetLocalIpAddress(const std::vector<std::string>& addresses = GetLocalIpAddresses());
}  // namespace LocalIpAddressExtension

class LanWorldsController final : public ILanMessageSubscriber<LanWorldData> {
 public:
  static constexpr int MulticastWorldPort = 7227, LARGEST = 64;
  static constexpr int MostOfOneAddress = 4;  // else a single false neighbour could fill the list
  static constexpr double Timeout = 10;       // s after its last announcement until a world is removed
  static constexpr double Interval = Timeout / 2, FirstSearch = Interval + 1;  // s between announcements; to hear all

  explicit LanWorldsController(IServiceLocator& container, int port = MulticastWorldPort,
                               std::unique_ptr<IUdpBroadcast> broadcast = {});
  ~LanWorldsController() override;

  Engine::Event<const std::string&, UpdateState> LanWorldsUpdated;  // with the world's id

  void StartMulticast();  // announces the present world as long as it is open to others
  void StopMulticast();
  void StartClient();  // looks for worlds
  void StartListening();
  void StopListening();  // and forgets the worlds that were found

  std::vector<LanWorldData> GetAllWorlds();
  int GetAllWorldsCount() const { return _lanWorlds.GetClearCount(); }
  const LanWorldData* GetWorld(const std::string& worldId);  // valid until the next announcement; null: unknown
  void DeleteWorld(const std::string& id);
  void DeleteCurrentWorld();
  void ClearSubscriptions() { LanWorldsUpdated.Clear(); }

  std::optional<LanWorldData> GetCurrentWorld() const;  // the present world's announcement
  const std::string& LocalIpAddress() const { return _localIpAddress; }

  void UpdateMessage(const LanWorldData& world, const std::string& id) override;

  std::string NickName() const;  // of the player at this device; gives him one if he has none

 private:
  void Init();
  void LogLanWorldsUpdated(const std::string& id, UpdateState state);
  bool MayAnnounce() const;
  bool BecomeSomebodyElse();
  void DeleteOld();
  Engine::Routine Multicast();
  Engine::Routine CheckTimeout();

  IServiceLocator& _container;
  const int _port;
  std::unique_ptr<IUdpBroadcast> _udpBroadcast;
  Core::InMemoryTable<std::string, LanWorldMetaData> _lanWorlds;
  Engine::RunRef _multicastCor, _checkTimeoutCor;
  bool _initialized = false;
  std::string _localIpAddress;
  Engine::Subscription _log;
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
