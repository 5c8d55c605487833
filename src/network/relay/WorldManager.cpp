/*
 * Sends each Hello to a room: one that already lists the user, else the first with a free place,
 * else, unless he is a guest, a new one. The room may still refuse him, and a refusal goes back to
 * the sender as a Hello with a response code. WorldData lists the users who are online, beside the
 * Room, which is asked about its own members. When a player stops, both are told, and a world left
 * empty may be closed.
 */
#include "network/relay/WorldManager.h"

#include <algorithm>

#include "core/DebugQel.h"
#include "network/relay/Player.h"

namespace Qel::Quarvo::Relay {

using Core::DebugQel::Log;
using KitloCore::MultiplayerType;

namespace {

std::string Describe(const WorldData& world) {
  return "Type=" + KitloCore::ToString(world.MultiplayerType) + " WorldId=" + std::to_string(world.WorldId) +
         " RoomId=" + world.RoomId.ToString();
}
std::string DescribeWithOnline(const WorldData& world) {
  return Describe(world) + " Online=" + std::to_string(world.Online());
}

}  // namespace

WorldManager::WorldManager(RelayContext& relay) : _relay(relay) { Log("World manager=> Created"); }

void WorldManager::OnMessage(const Hello& message, const std::shared_ptr<Player>& sender) {
  // A copy, because the search may fill in its RoomId and a refusal writes its ResponseCode.
  KitloCore::HelloMessage hello = message.Message;
  const std::shared_ptr<WorldData> world = GetOrCreateWorld(hello, sender);
  if (!world || !world->World->MayJoin(hello.UserId)) {
    hello.ResponseCode = world ? KitloCore::HelloMessage::ID_TAKEN : KitloCore::HelloMessage::NO_ROOM;
    return sender->OnMessage(Hello{nullptr, hello});
  }
  world->World->OnMessage(Hello{sender, hello});
  if (world->World->HasMember(sender)) world->AddPlayer(hello.UserId);  // unless his connection has ended meanwhile
}

std::shared_ptr<WorldData> WorldManager::GetOrCreateWorld(KitloCore::HelloMessage& message,
                                                          const std::shared_ptr<Player>& sender) {
  const bool isGuest = message.Peer2PeerClientType == 1;
  std::vector<std::shared_ptr<WorldData>> considered;
  for (const auto& world : _worlds)
    if (world->MultiplayerType == message.MultiplayerType && world->WorldId == message.WorldId &&
        (world->RoomId == message.RoomId || (isGuest && message.RoomId == KitloCore::Guid::Empty)))
      considered.push_back(world);

  // A guest who only knows the address joins the only room.
  if (isGuest && message.RoomId == KitloCore::Guid::Empty) {
    // With two matching rooms there is no telling which one is meant, and with none there is
    // nothing to join.
    if (considered.size() != 1) return nullptr;
    message.RoomId = considered[0]->RoomId;
  }
  // Comes before the test for free places, so a user who is still listed gets back into a full
  // world: with MaxOnline 2 and both places taken, either of these two still finds it.
  for (const auto& world : considered) {
    if (!world->Players.contains(message.UserId)) continue;
    Log("World manager=> Reconnect in world: " + DescribeWithOnline(*world));
    return world;
  }
  for (const auto& world : considered) {
    if (world->Online() >= world->MaxOnline) continue;
    Log("World manager=> Found suitable world: " + DescribeWithOnline(*world));
    return world;
  }
  if (isGuest) return nullptr;

  MakeRoom();
  // Peer2Peer keeps the id from the Hello, by which guests can find the room; other types get a
  // fresh one.
  const KitloCore::Guid roomId =
      message.MultiplayerType == MultiplayerType::Peer2Peer ? message.RoomId : KitloCore::Guid::NewGuid();
  auto world = std::make_shared<WorldData>(WorldData{
      .World = std::make_shared<Room>(_relay, *this, message.MultiplayerType, message.WorldId, roomId, sender),
      .MultiplayerType = message.MultiplayerType,
      .WorldId = message.WorldId,
      .RoomId = roomId});
  Log("World manager=> Create world: " + Describe(*world));
  _worlds.push_back(world);
  return world;
}

// Makes room for another world by closing an empty one. Shared worlds are kept when everybody has left, but there are
// never more worlds than connections.
void WorldManager::MakeRoom() {
  if (std::ssize(_worlds) < _relay.Limits.Links) return;
  const auto empty = std::find_if(_worlds.begin(), _worlds.end(), [](auto& world) { return world->Online() == 0; });
  // The copy keeps the WorldData alive while CloseWorld takes it off the list. If no world is
  // empty, none is closed.
  if (empty != _worlds.end()) CloseWorld(*std::shared_ptr(*empty));
}

void WorldManager::OnMessage(const StopPlayer& message) {
  // None if the user has come back through another connection. The ids in `message` are those of the player's last
  // Hello, which may name a world where he is not.
  const auto found = std::find_if(_worlds.begin(), _worlds.end(),
                                  [&](auto& world) { return world->World->HasMember(message.Player); });
  if (found == _worlds.end()) return;
  const std::shared_ptr<WorldData> world = *found;
  world->RemovePlayer(message.UserId);
  world->World->OnMessage(message);
  // An empty Spectator world stays until MakeRoom needs its place.
  if (world->Online() == 0 && world->MultiplayerType != MultiplayerType::Spectator) CloseWorld(*world);
}

void WorldManager::CloseWorld(const WorldData& worldData) {
  // Looks for the object itself, not its ids, so a world that is already off the list is left
  // alone.
  const auto found =
      std::find_if(_worlds.begin(), _worlds.end(), [&](auto& world) { return world.get() == &worldData; });
  if (found == _worlds.end()) return;
  Log("World manager=> Close world: " + Describe(worldData));
  worldData.World->OnMessage(Poison{});
  _worlds.erase(found);
}

void WorldManager::Close() {
  // Goes through a copy, since a closing room may cause worlds to be taken off the list.
  for (const auto& world : std::vector(_worlds)) world->World->Close();
}

}  // namespace Qel::Quarvo::Relay
