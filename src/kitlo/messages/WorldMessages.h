// How the worlds of mini-games change: every player has the map, servers keep and send the differences.
#pragma once

#include "kitlo/messages/Message.h"
#include "kitlo/messages/WorldChangesRepository.h"

namespace Qel::KitloCore {

struct SubscribeMessage : MessageOf<SubscribeMessage> {  // asks for the changes of one column
  static constexpr auto TYPE = MessageType::Subscribe;

  int64_t UserId = 0;
  int64_t Filter = 0;  // as in ComplexFilter
  uint8_t Dimension = 0;
};

struct UnsubscribeMessage : MessageOf<UnsubscribeMessage> {
  static constexpr auto TYPE = MessageType::Unsubscribe;

  int64_t UserId = 0;
  int64_t Filter = 0;
  uint8_t Dimension = 0;
};

struct SetBlockMessage : MessageOf<SetBlockMessage> {
  static constexpr auto TYPE = MessageType::SetBlock;

  int64_t UserId = 0;
  DimensionType Dimension = DimensionType::Upper;
  Vector3i WorldPos;
  std::optional<MinigameBlock> ReferenceBlock;  // what was there; sent with the first change of a position
  MinigameBlock CurrentBlock;
};

struct ChunkDiffMessage : MessageOf<ChunkDiffMessage> {  // all changes of one column
  static constexpr auto TYPE = MessageType::ChunkDiff;

  DimensionType Dimension = DimensionType::Upper;
  int64_t Filter = 0;
  ChangedBlocks Blocks;  // without references
  DroppedItems Items;
};

struct DropItemMessage : MessageOf<DropItemMessage> {
  static constexpr auto TYPE = MessageType::DropItem;

  int64_t UserId = 0;
  bool FromBackpack = false;
  DimensionType Dimension = DimensionType::Upper;
  Vector3i WorldPos;
  MinigameItem Item;
  KitloCore::Guid Guid;  // of the stack
};

struct CollectItemMessage : MessageOf<CollectItemMessage> {
  static constexpr auto TYPE = MessageType::CollectItem;

  int64_t UserId = 0;
  KitloCore::Guid Guid;
};

struct UpdateChestMessage : MessageOf<UpdateChestMessage> {
  static constexpr auto TYPE = MessageType::UpdateChest;
  enum class OperationType : uint8_t { Add = 0, Remove = 1, Refill = 2 };

  int64_t UserId = 0;
  Vector3i WorldPos;
  DimensionType Dimension = DimensionType::Upper;
  OperationType Operation = OperationType::Add;
  std::vector<MinigameItem> Items;
};

}  // namespace Qel::KitloCore
