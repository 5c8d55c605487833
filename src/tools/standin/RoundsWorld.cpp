#include "tools/standin/RoundsWorld.h"

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <stdexcept>

#include "kitlo/Utils.h"
#include "kitlo/bytes/ByteReader.h"
#include "kitlo/net/MultiplayerSocketStream.h"

namespace Qel::Tools {

using KitloCore::Chunk2i;
using KitloCore::DimensionType;
using KitloCore::ItemId;
using KitloCore::MinigameBlock;
using KitloCore::MinigameItem;
using KitloCore::MinigameTileEntityData;
using KitloCore::SetBlockMessage;
using KitloCore::UpdateChestMessage;
using KitloCore::Vector3i;

namespace {

constexpr int WORLD_HEIGHT = 128, LAST_BLOCK = 2'000'000'000, MOST_SLOTS = 64, MOST_IN_SLOT = 64;

int MostOf(const MinigameItem& item) {  // in a slot; loot of the server does not say it
  return item.MaxStackCount() > 0 ? std::min(item.MaxStackCount(), MOST_IN_SLOT) : MOST_IN_SLOT;
}

std::vector<MinigameItem> SlotsInOrder(const std::map<int, MinigameItem>& contents) {
  std::vector<MinigameItem> items;
  for (const auto& [slot, item] : contents) items.push_back(item);
  return items;
}

}  // namespace

bool RoundsWorld::IsPlace(Vector3i place, DimensionType dimension) {
  return (dimension == DimensionType::Upper || dimension == DimensionType::Nether) && place.y >= 0 &&
         place.y < WORLD_HEIGHT && place.x >= -LAST_BLOCK && place.x <= LAST_BLOCK && place.z >= -LAST_BLOCK &&
         place.z <= LAST_BLOCK;
}

const RoundsWorld::Column* RoundsWorld::Find(Vector3i place, DimensionType dimension) const {
  const auto found = _columns.find(ColumnOf(place, dimension));
  return found == _columns.end() ? nullptr : &found->second;
}

// --- Blocks

bool RoundsWorld::Set(const SetBlockMessage& change) {
  const MinigameBlock& now = change.CurrentBlock;
  if (!IsPlace(change.WorldPos, change.Dimension) || (!now.BlockData && !now.TileEntityData)) return false;
  Column& column = _columns[ColumnOf(change.WorldPos, change.Dimension)];
  const auto [entry, isNew] = column.Blocks.try_emplace(change.WorldPos);
  if (isNew && ++_cells > MOST_CELLS) {
    column.Blocks.erase(entry);
    --_cells;
    return false;
  }
  MinigameBlock& known = entry->second;
  if (now.BlockData) {
    // Of chests that belong to the map only the contents are known.
    const bool wasChest = !known.BlockData && column.Chests.contains(change.WorldPos);
    const uint8_t before = known.BlockData ? known.BlockData->ItemId : uint8_t(wasChest ? ItemId::Chest : ItemId::Air);
    const bool isOtherKind = before != now.BlockData->ItemId;
    known.BlockData = now.BlockData;
    if (isOtherKind || (isNew && !wasChest)) {
      known.TileEntityData.reset();
      column.Chests.erase(change.WorldPos);
      if (ItemId(now.BlockData->ItemId) == ItemId::Chest) column.Chests[change.WorldPos];  // a new chest is empty
    }
  }
  if (now.TileEntityData) {
    if (ItemId(now.TileEntityData->ItemId) == ItemId::Chest) {
      Contents& chest = column.Chests[change.WorldPos];
      chest.clear();
      for (const MinigameItem& item : now.TileEntityData->DeserializeChest(VERSION))
        if (item.BackpackId() >= 0 && item.BackpackId() < MOST_SLOTS) chest[item.BackpackId()] = item;
    } else {
      known.TileEntityData = now.TileEntityData;
    }
  }
  return IsChanged = true;
}

std::optional<SetBlockMessage> RoundsWorld::Word(const SetBlockMessage& change) const {
  const Column* column = Find(change.WorldPos, change.Dimension);
  SetBlockMessage word{.Dimension = change.Dimension, .WorldPos = change.WorldPos};
  if (const auto known = column ? column->Blocks.find(change.WorldPos) : decltype(column->Blocks.end())();
      column && known != column->Blocks.end())
    word.CurrentBlock = known->second;
  else if (change.ReferenceBlock)
    word.CurrentBlock = *change.ReferenceBlock;
  else
    return {};
  if (const auto chest = column ? column->Chests.find(change.WorldPos) : decltype(column->Chests.end())();
      column && chest != column->Chests.end())
    word.CurrentBlock.TileEntityData.emplace().Serialize(VERSION, ItemId::Chest, SlotsInOrder(chest->second));
  return word;
}

// --- Chests

bool RoundsWorld::Apply(const UpdateChestMessage& change) {
  using enum UpdateChestMessage::OperationType;
  if (!IsPlace(change.WorldPos, change.Dimension)) return false;
  Column& column = _columns[ColumnOf(change.WorldPos, change.Dimension)];
  const auto known = column.Chests.find(change.WorldPos);
  // Of a chest of the land only the games know the contents; another one was dug a moment ago.
  if (known == column.Chests.end()) return !column.Blocks.contains(change.WorldPos);
  Contents& chest = known->second;
  if (change.Operation == Refill) {
    chest.clear();
    for (const MinigameItem& item : change.Items)
      if (item.BackpackId() >= 0 && item.BackpackId() < MOST_SLOTS) chest[item.BackpackId()] = item;
    return IsChanged = true;
  }
  if (change.Items.size() != 1) return false;
  const MinigameItem& moved = change.Items.front();
  const int slot = moved.BackpackId(), count = moved.StackCount();
  if (slot < 0 || slot >= MOST_SLOTS || count < 1 || count > MOST_IN_SLOT) return false;
  const auto there = chest.find(slot);
  const bool isSame = there != chest.end() && there->second.IsSameItem(moved) && moved.IsSameItem(there->second);
  if (change.Operation == Add) {
    if (there == chest.end())
      chest[slot] = moved;
    else if (isSame && there->second.StackCount() + count <= MostOf(moved))
      there->second.SetStackCount(there->second.StackCount() + count);
    else
      return false;
  } else {
    if (!isSame || there->second.StackCount() < count) return false;
    there->second.SetStackCount(there->second.StackCount() - count);
    if (there->second.StackCount() == 0) chest.erase(there);
  }
  return IsChanged = true;
}

std::optional<UpdateChestMessage> RoundsWorld::Refill(Vector3i place, DimensionType dimension) const {
  const Column* column = Find(place, dimension);
  const auto chest = column ? column->Chests.find(place) : decltype(column->Chests.end())();
  if (!column || chest == column->Chests.end()) return {};
  return UpdateChestMessage{.WorldPos = place,
                            .Dimension = dimension,
                            .Operation = UpdateChestMessage::OperationType::Refill,
                            .Items = SlotsInOrder(chest->second)};
}

std::optional<UpdateChestMessage> RoundsWorld::Fill(Vector3i place, std::vector<MinigameItem> items) {
  UpdateChestMessage filled{
      .WorldPos = place, .Operation = UpdateChestMessage::OperationType::Refill, .Items = std::move(items)};
  const Column* column = Find(place, filled.Dimension);
  if (!column || !column->Chests.contains(place)) return {};
  Apply(filled);
  return filled;
}

// --- Lying items

bool RoundsWorld::Drop(const KitloCore::DropItemMessage& item) {
  if (!IsPlace(item.WorldPos, item.Dimension) || item.Item.ItemId == ItemId::Air) return false;
  const Chunk2i column = ColumnOf(item.WorldPos, item.Dimension);
  if (!_lying.try_emplace(item.Guid, column).second) return false;
  _columns[column].Items.emplace(item.Guid, KitloCore::DroppedItem(item.WorldPos, item.Item));
  return IsChanged = true;
}

std::optional<KitloCore::DropItemMessage> RoundsWorld::Take(const KitloCore::Guid& guid) {
  const auto lying = _lying.extract(guid);
  if (!lying) return {};
  const auto item = _columns[lying.mapped()].Items.extract(guid);
  IsChanged = true;
  return KitloCore::DropItemMessage{.Dimension = lying.mapped().Dimension,
                                    .WorldPos = item.mapped().first,
                                    .Item = item.mapped().second,
                                    .Guid = guid};
}

int RoundsWorld::CountOf(const KitloCore::Guid& guid) const {
  const auto lying = _lying.find(guid);
  return lying == _lying.end() ? 0 : _columns.at(lying->second).Items.at(guid).second.StackCount();
}

// --- Columns

KitloCore::ChunkDiffMessage RoundsWorld::Diff(const Chunk2i& place) const {
  KitloCore::ChunkDiffMessage diff{.Dimension = place.Dimension,
                                   .Filter = KitloCore::MakeLong(place.Pos.x, place.Pos.z)};
  const auto found = _columns.find(place);
  if (found == _columns.end()) return diff;
  for (const auto& [cell, block] : found->second.Blocks) diff.Blocks[cell].CurrentBlock = block;
  for (const auto& [cell, contents] : found->second.Chests)
    diff.Blocks[cell].CurrentBlock.TileEntityData.emplace().Serialize(VERSION, ItemId::Chest, SlotsInOrder(contents));
  diff.Items = found->second.Items;
  return diff;
}

void RoundsWorld::Save(const std::filesystem::path& file) const {
  std::vector<uint8_t> bytes;
  for (const auto& [place, column] : _columns)
    KitloCore::MultiplayerSocketStream::PackMessage(Diff(place).Serialize(VERSION), bytes);
  const std::filesystem::path part = file.string() + ".part";
  std::ofstream out(part, std::ios::binary | std::ios::trunc);
  out.write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
  out.close();
  if (!out) throw std::runtime_error(part.string() + " cannot be written");
  std::filesystem::rename(part, file);
}

void RoundsWorld::Load(const std::filesystem::path& file) {
  std::ifstream in(file, std::ios::binary);
  const std::vector<char> text{std::istreambuf_iterator<char>(in), {}};
  const std::span bytes(reinterpret_cast<const uint8_t*>(text.data()), text.size());
  KitloCore::MultiplayerSocketStream stream(false);
  std::span<const uint8_t> message;
  try {
    for (size_t offset = 0; stream.TryReceive(bytes, offset, message);) {
      KitloCore::ChunkDiffMessage diff;
      diff.Deserialize(message);
      for (const auto& [place, state] : diff.Blocks)
        Set({.Dimension = diff.Dimension, .WorldPos = place, .CurrentBlock = state.CurrentBlock});
      for (const auto& [guid, lying] : diff.Items)
        Drop({.Dimension = diff.Dimension, .WorldPos = lying.first, .Item = lying.second, .Guid = guid});
    }
  } catch (const KitloCore::RecordError&) {  // the end of the file is damaged
  }
  IsChanged = false;
}

}  // namespace Qel::Tools
