// The events of a shared game, with the numbers under which they are sent. Create makes an event whose fields the
// caller fills:
//
//   Create(targets)         everybody whom the targets name
//   Create(connectionId)    one player
//
// Received events have the right form and length, but may come from a hostile program: listeners must check ids, places
// and counts.
#pragma once

#include <optional>

#include "kitlo/enums/DamageType.h"
#include "kitlo/enums/DevicePerformance.h"
#include "kitlo/enums/DimensionType.h"
#include "kitlo/enums/EntityId.h"
#include "kitlo/enums/WorldTypes.h"
#include "kitlo/math/Vector3f.h"
#include "kitlo/records/ItemData.h"
#include "native/BlockData.h"
#include "network/wire/LumvexMessageEvent.h"
#include "shell/ports/SpawnResult.h"

namespace Qel::Quarvo {

template <class Event, int64_t ID>
class LumvexEventOf : public LumvexMessageEvent {
 public:
  static constexpr int64_t UniqueTypeId = ID;

  using LumvexMessageEvent::LumvexMessageEvent;
  static Event Create(GlobalTargets targets, ReliabilityModes mode = ReliabilityModes::ReliableOrdered) {
    return Event(ID, targets, mode, 0);
  }
  static Event Create(int64_t connectionId) {
    return Event(ID, GlobalTargets::Everyone, ReliabilityModes::ReliableOrdered, connectionId);
  }

  int32_t GetPayloadSize() const override;
  void SerializePayload(UdpPacket& packet) const override;
  void DeserializePayload(UdpPacket& packet) override;
};

// --- Chat, settings and time

enum class ChatMessageType : int32_t { Player = 0, System = 1 };

struct ChatMessageEvent : LumvexEventOf<ChatMessageEvent, 1> {
  using LumvexEventOf::LumvexEventOf;
  std::string Message;
  ChatMessageType MessageType = ChatMessageType::Player;
  std::string Sender, Recipient;  // ids of players; no recipient: everybody
};

struct GameSettingsChangeEvent : LumvexEventOf<GameSettingsChangeEvent, 6> {
  using LumvexEventOf::LumvexEventOf;
  bool AlwaysDay = false;
  KitloCore::LevelDifficulty Difficulty = KitloCore::LevelDifficulty::Peaceful;
};

struct ShowAdEvent : LumvexEventOf<ShowAdEvent, 14> {
  using LumvexEventOf::LumvexEventOf;
  static ShowAdEvent Create(GlobalTargets targets, ReliabilityModes) { return LumvexEventOf::Create(targets); }
  int32_t Delay = 0;
};

struct SyncTimeEvent : LumvexEventOf<SyncTimeEvent, 16> {
  using LumvexEventOf::LumvexEventOf;
  int64_t Time = 0;  // of the world
};

// --- Entering a shared world

struct HandshakeEvent : LumvexEventOf<HandshakeEvent, 7> {  // sent by a guest to the host
  using LumvexEventOf::LumvexEventOf;
  std::string UserId;
  KitloCore::DevicePerformance Performance = KitloCore::DevicePerformance::Low;
};

struct GameDataEvent : LumvexEventOf<GameDataEvent, 5> {  // the host's answer
  using LumvexEventOf::LumvexEventOf;
  KitloCore::LevelDifficulty Difficulty = KitloCore::LevelDifficulty::Peaceful;
  std::vector<uint8_t> Data;           // the record of the world
  std::vector<uint8_t> FurnitureInfo;  // its models, packed
};

// --- Columns of land

struct ChunkDataEvent : LumvexEventOf<ChunkDataEvent, 2> {
  using LumvexEventOf::LumvexEventOf;
  int32_t X = 0, Z = 0;
  KitloCore::DimensionType Dimension = KitloCore::DimensionType::Upper;
  std::vector<uint8_t> Data;
};

struct RequestChunkEvent : LumvexEventOf<RequestChunkEvent, 11> {
  using LumvexEventOf::LumvexEventOf;
  int32_t X = 0, Z = 0;
  KitloCore::DimensionType Dimension = KitloCore::DimensionType::Upper;
};

struct ResponseChunkEvent : LumvexEventOf<ResponseChunkEvent, 12> {
  using LumvexEventOf::LumvexEventOf;
  int32_t X = 0, Z = 0;
  KitloCore::DimensionType Dimension = KitloCore::DimensionType::Upper;
  bool IsSaved = false;
};

// --- Blocks and their contents

struct ChangeData {
  KitloCore::Vector3i WorldPos;
  Quarvo::BlockData Block;
};

struct WorldChangeEvent : LumvexEventOf<WorldChangeEvent, 19> {
  using LumvexEventOf::LumvexEventOf;
  std::vector<ChangeData> Changes;
};

struct UpdateTileEntityEvent : LumvexEventOf<UpdateTileEntityEvent, 18> {
  using LumvexEventOf::LumvexEventOf;
  KitloCore::Vector3i WorldPos;
  int32_t TileEntityType = 0, EventType = 0;
  KitloCore::ItemData Item;
  int32_t Count = 0;
  std::string ItemName;
};

struct RequestTileEvent : LumvexEventOf<RequestTileEvent, 20> {
  using LumvexEventOf::LumvexEventOf;
  int32_t X = 0, Y = 0, Z = 0;
  KitloCore::DimensionType Dimension = KitloCore::DimensionType::Upper;
  KitloCore::ItemId ItemId = KitloCore::ItemId::Air;
};

struct ResponseTileEvent : LumvexEventOf<ResponseTileEvent, 21> {
  using LumvexEventOf::LumvexEventOf;
  int32_t X = 0, Y = 0, Z = 0;
  KitloCore::DimensionType Dimension = KitloCore::DimensionType::Upper;
  std::vector<uint8_t> TileData;
};

// --- Creatures, shots and hits

struct SpawnEntityEvent : LumvexEventOf<SpawnEntityEvent, 15> {
  using LumvexEventOf::LumvexEventOf;
  bool IsClientSpawn = false;
  int32_t ChunkX = 0, ChunkZ = 0;
  KitloCore::DimensionType Dimension = KitloCore::DimensionType::Upper;
  KitloCore::EntityId Id = KitloCore::EntityId::NotSet;
  KitloCore::Vector3i Position;
  float Rotation = 0, Health = 0;
  KitloCore::Guid Guid;
  int32_t PrefabVariant = 0;
  int16_t AgeLove = 0;
  KitloCore::Vector3f Vector0;
  std::optional<std::vector<int32_t>> AdditionalData;
};

struct UpdatePositionEvent : LumvexEventOf<UpdatePositionEvent, 17> {
  using LumvexEventOf::LumvexEventOf;
  KitloCore::Guid Guid;
  KitloCore::Vector3f Position;
  float Rotation = 0;
};

struct MoveCreatureEvent : LumvexEventOf<MoveCreatureEvent, 10> {
  using LumvexEventOf::LumvexEventOf;
  KitloCore::Guid Guid;
  KitloCore::Vector3f Position;  // the place to which it moves
  bool NeedRun = false;
};

struct DeathEntityEvent : LumvexEventOf<DeathEntityEvent, 3> {
  using LumvexEventOf::LumvexEventOf;
  KitloCore::Guid Guid;
};

struct DisposeEntityEvent : LumvexEventOf<DisposeEntityEvent, 4> {
  using LumvexEventOf::LumvexEventOf;
  KitloCore::Guid Guid;
  bool IsNeedRemoving = false;
  std::optional<SpawnAllowanceResult> Refusal;  // why the host refuses what a guest has set out
};

struct HitEntityEvent : LumvexEventOf<HitEntityEvent, 8> {
  using LumvexEventOf::LumvexEventOf;
  KitloCore::Guid Guid;  // who is hit
  float Damage = 0;
  KitloCore::Vector3f Dir;
  KitloCore::DamageType DamageType = KitloCore::DamageType::None;
  std::string PlayerId;                               // who hits
  KitloCore::ItemId ItemId = KitloCore::ItemId::Air;  // with what
  uint8_t DecorId = 0;
  int32_t PotionLvl = 0;
};

struct HitPlayerEvent : LumvexEventOf<HitPlayerEvent, 9> {
  using LumvexEventOf::LumvexEventOf;
  float Damage = 0;
  KitloCore::Vector3f Direction;
  KitloCore::DamageType DamageType = KitloCore::DamageType::None;
};

struct ShootEvent : LumvexEventOf<ShootEvent, 13> {
  using LumvexEventOf::LumvexEventOf;
  KitloCore::ItemId ItemId = KitloCore::ItemId::Air;
  float Speed = 0;
  KitloCore::Vector3f ShootPosition, ShootDirection, Angle;
};

}  // namespace Qel::Quarvo
