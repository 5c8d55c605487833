// Announces a world by broadcast in all networks of this device, or receives announcements of others. Only then it has
// a socket and a routine.
#pragma once

#include <optional>

#include "engine/frame/Life.h"
#include "engine/frame/RoutineRunner.h"
#include "kitlo/net/UdpSocket.h"
#include "network/link/lan/IUdpBroadcast.h"

namespace Qel::Quarvo {

class VantorBroadcast final : public IUdpBroadcast {
 public:
  static constexpr size_t LARGEST = 1024;  // characters; announcements must be shorter

  explicit VantorBroadcast(Engine::RoutineRunner& routines) : _routines(routines) {}

  void Init(int port, int interval, ILanMessageSubscriber<LanWorldData>& subscriber) override;
  void StartServer(const LanWorldData& worldData) override;
  void StopServer() override;
  void StartClient() override;
  void StartListening() override { StartClient(); }
  void StopListening() override;

  // The text of an announcement: its length with at least four digits, and the world in Base64.
  static std::string Pack(const std::string& json);
  static std::string Unpack(std::string_view payload);  // throws if it is no announcement

 private:
  enum class Role { None, Sender, Listener };

  void Stop();
  bool Open(Role role, int port);
  Engine::Routine Announce();
  Engine::Routine Listen();
  void OnReceivedBroadcast(const std::string& fromAddress, std::string_view data);

  Engine::RoutineRunner& _routines;
  UdpMulticastMessageStringSerializer<LanWorldData> _serializer;
  ILanMessageSubscriber<LanWorldData>* _subscriber = nullptr;
  std::string _data;  // the present announcement; empty: none
  int _sendInterval = 0, _port = 0;

  Role _role = Role::None;
  std::optional<KitloCore::UdpSocket> _socket;
  Engine::RunRef _run;
  int _faults = 0;
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
