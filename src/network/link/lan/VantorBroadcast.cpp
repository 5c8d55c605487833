/*
 * Sends the description of a world as a text datagram to the broadcast addresses of this device at
 * a fixed interval, or polls a socket for such datagrams and hands the decoded worlds to a
 * subscriber. An object has one role at a time: Open ends the former role before it takes a new
 * one, so the socket, the role and the running routine change together. Init has to come first,
 * because both roles use its port and the listener its subscriber.
 */
#include "network/link/lan/VantorBroadcast.h"

#include <cstdio>
#include <stdexcept>

#include "core/DebugQel.h"
#include "engine/base/Numbers.h"
#include "engine/base/Utf8.h"
#include "engine/platform/Device.h"
#include "helpers/io/Base64.h"
#include "kitlo/net/LocalNetwork.h"

namespace Qel::Quarvo {

using Core::DebugQel::LogError;
using Core::DebugQel::LogWarning;

std::string VantorBroadcast::Pack(const std::string& json) {
  const std::string text = ToBase64({reinterpret_cast<const uint8_t*>(json.data()), json.size()});
  // The length counts the Base64 characters, not the bytes of the JSON: "{}" becomes "e30=", so
  // the whole text is "0004e30=".
  char length[16];
  std::snprintf(length, sizeof length, "%04zu", text.size());
  return length + text;
}

std::string VantorBroadcast::Unpack(std::string_view payload) {
  constexpr size_t DIGITS = 4;
  const auto length = Engine::ReadNumber<int>(payload.substr(0, DIGITS));
  // Surplus characters after the stated length are ignored, but a cut text is refused: "0008" with
  // four characters behind it has 8, and 4 + 8 are needed.
  if (!length || *length < 0 || payload.size() < DIGITS + size_t(*length)) throw std::runtime_error("no length");
  const auto json = FromBase64(std::string(payload.substr(DIGITS, size_t(*length))));
  if (!json) throw std::runtime_error("no Base64");
  return {json->begin(), json->end()};
}

void VantorBroadcast::Init(int port, int interval, ILanMessageSubscriber<LanWorldData>& subscriber) {
  _port = port;
  _sendInterval = interval;
  _subscriber = &subscriber;
}

void VantorBroadcast::Stop() {
  // The routine ends before the socket goes, since Announce uses the socket without asking whether
  // it is there.
  _run.Stop();
  _socket.reset();
  _role = Role::None;
}

bool VantorBroadcast::Open(Role role, int port) {
  Stop();
  if (!Engine::Device::IsNetworkAllowed()) return false;
  try {
    _socket.emplace(port);
    _role = role;
  } catch (const std::exception& failure) {
    LogWarning(std::string("Worlds on this network are not found: ") + failure.what());
  }
  return _socket.has_value();
}

// --- Announcing

void VantorBroadcast::StartServer(const LanWorldData& worldData) {
  std::string data = _serializer.Serialize(worldData);
  if (data == _data) return;
  _data = std::move(data);
  if (_data.empty()) return LogError("Broadcast message empty");
  // The digits count, too: 765 bytes of JSON give 1020 + 4 = 1024 characters and are refused,
  // while 762 bytes give 1020 and pass.
  if (Pack(_data).size() >= LARGEST) {
    Stop();
    return LogError("A world with these names cannot be announced");
  }
  if (Open(Role::Sender, 0)) _run = _routines.Start(Announce(), _life.Ref());
}

Engine::Routine VantorBroadcast::Announce() {
  const std::string payload = Pack(_data);
  for (;;) {
    // The addresses are asked for in each round, so a network joined later is served as well.
    for (const std::string& address : KitloCore::LocalNetwork::BroadcastAddresses())
      _socket->Send({reinterpret_cast<const uint8_t*>(payload.data()), payload.size()}, address, _port);
    co_await Engine::RealSeconds(_sendInterval / 1000.0);
  }
}

void VantorBroadcast::StopServer() {
  if (_role == Role::Sender) Stop();
  // StartServer ignores data equal to _data, so it must be emptied before the same world can be
  // announced again.
  _data.clear();
}

// --- Listening

void VantorBroadcast::StartClient() {
  if (_role == Role::Listener) return;
  _data.clear();
  _faults = 0;
  if (Open(Role::Listener, _port)) _run = _routines.Start(Listen(), _life.Ref());
}

void VantorBroadcast::StopListening() {
  if (_role == Role::Listener) Stop();
}

Engine::Routine VantorBroadcast::Listen() {
  constexpr int MOST_AT_ONCE = 64;  // datagrams in one frame, so that a flood does not stop it
  for (;;) {
    KitloCore::UdpSocket::Sender from;
    for (int i = 0; i < MOST_AT_ONCE && _socket; ++i) {  // a handler may close the socket
      const auto datagram = _socket->Receive(from);
      if (!datagram) break;
      OnReceivedBroadcast(from.Address, std::string(reinterpret_cast<const char*>(datagram->data()), datagram->size()));
    }
    co_await Engine::RealSeconds(0.1);
  }
}

void VantorBroadcast::OnReceivedBroadcast(const std::string& fromAddress, std::string_view data) {
  LanWorldData world;
  try {
    world = _serializer.Deserialize(Unpack(data));
  } catch (const std::exception& failure) {
    constexpr int LOGGED = 4, LONGEST = 1024;  // messages, bytes of each: other programs may use this port
    if (_faults++ >= LOGGED) return;
    LogError("Received data:\n" + std::string(data.substr(0, LONGEST)));
    return LogError(failure.what());
  }
  world.Host = fromAddress;  // the sender's real address, so that he cannot name another machine
  for (std::string* name : {&world.WorldName, &world.Owner.Name})
    name->resize(Engine::FirstLetters(*name, LanWorldData::LONGEST_NAME).size());
  _subscriber->UpdateMessage(world, world.WorldId);
}

}  // namespace Qel::Quarvo
