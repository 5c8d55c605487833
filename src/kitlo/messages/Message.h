// What game, relay and mini-game servers tell one another. One message is the payload of one frame: version, type,
// time of writing, and then the fields of its record.
//
//   PingMessage ping{.UserId = id};
//   client.Send(ping.Serialize(version));       // empty when that version does not know the message
//   ping.Deserialize(bytes);                    // throws RecordError and changes nothing when bytes are missing
//
// Each record decides by the version which layout it writes, and by the first byte which one it reads. Byte 1 of a
// message names its record; reading does not check it. Any thread.
#pragma once

#include <span>
#include <vector>

#include "kitlo/enums/Enum.h"

namespace Qel::KitloCore {

QEL_ENUM(MessageType, uint8_t, Hello = 0, PlayerData = 1, System = 2, Chat = 3, RequestHello = 4, Ping = 5,
         Disconnect = 6, ChatRequest = 7, ChatResponse = 8, Subscribe = 9, Unsubscribe = 10, Skin = 11, Shoot = 12,
         Hit = 13, StartGame = 14, EndGame = 15, UpdateHealth = 16, UseItem = 17, UpdateNickname = 18,
         UpdateEquipment = 19, SetBlock = 20, ChunkDiff = 21, DropItem = 22, CollectItem = 23, Peer2Peer = 24,
         UpgradeDistributor = 25, BrokenEgg = 26, ReceiveItem = 27, UpdateInventory = 28, RemoveFromInventory = 29,
         Resurrect = 30, PlayAnimation = 31, UpdateChest = 32, InitSnowballFight = 100, InitEggWars = 101,
         InitSpectator = 102, InitSkyWars = 103, ShowMessages = 249, ServerHealthCheck = 250, Default = 255)

struct Message {  // the head; filled by reading, ignored by writing
  static constexpr size_t HEAD_SIZE = 10;

  uint8_t Version = 0;
  MessageType MsgType = MessageType::Hello;
  int64_t Timestamp = 0;  // 100 ns since year 1, by the sender's clock
};

template <class Record>
struct MessageOf : Message {
  std::vector<uint8_t> Serialize(uint8_t version) const;
  Record& Deserialize(std::span<const uint8_t> bytes);
};

}  // namespace Qel::KitloCore
