/*
 * Keeps what was changed in a world: blocks, contents of chests and signs, and lying items, stored
 * by column above an optional older world that is read but not written. Set and Apply build the
 * new state of a cell on a copy and hand it to Write, which checks the limits and keeps the
 * counts, so a refused change leaves the cell as it was. Lying items are noted twice, by guid and
 * in their column, and Drop and Take change both together. Saving writes one column per step; Read
 * replays such a file through Set and Drop.
 */
#include "tools/standin/RoundsWorld.h"

#include <algorithm>
#include <cstdio>
#include <limits>
#include <map>
#include <stdexcept>

#include "engine/base/FlagScope.h"
#include "engine/platform/Files.h"
#include "kitlo/Utils.h"
#include "kitlo/bytes/ByteReader.h"
#include "kitlo/net/MultiplayerSocketStream.h"

namespace Qel::Tools {

namespace fs = std::filesystem;
namespace Files = Engine::Files;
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

int MostOf(const MinigameItem& item) {  // largest stack in a slot; items from the server's loot have no MaxStackCount
  return item.MaxStackCount() > 0 ? std::min(item.MaxStackCount(), MOST_IN_SLOT) : MOST_IN_SLOT;
}

using Contents = std::map<int, MinigameItem>;  // of a chest, by slot

// Items outside the slots 0 to 63 are left out, and of two items in one slot the later one stays.
Contents InSlots(const std::vector<MinigameItem>& items) {
  Contents contents;
  for (const MinigameItem& item : items)
    if (item.BackpackId() >= 0 && item.BackpackId() < MOST_SLOTS) contents[item.BackpackId()] = item;
  return contents;
}

std::vector<MinigameItem> InOrder(const Contents& contents) {
  std::vector<MinigameItem> items;
  for (const auto& [slot, item] : contents) items.push_back(item);
  return items;
}

MinigameTileEntityData ChestOf(const Contents& contents) {
  MinigameTileEntityData chest{.ItemId = uint8_t(ItemId::Chest)};
  chest.Serialize(RoundsWorld::VERSION, ItemId::Chest, InOrder(contents));
  return chest;
}

// Looks at the contents and not at the block, because a chest from AddChest has no BlockData.
bool HoldsChest(const MinigameBlock* block) {
  return block && block->TileEntityData && ItemId(block->TileEntityData->ItemId) == ItemId::Chest;
}

// What the limits count for a cell: nothing, unless it is a chest or a sign.
size_t SizeOf(const MinigameBlock& block) {
  const ItemId kind = block.BlockData ? ItemId(block.BlockData->ItemId) : ItemId::Air;
  if (!block.TileEntityData && kind != ItemId::Standing_Sign && kind != ItemId::Wall_Sign) return 0;
  return std::max(RoundsWorld::LEAST_CONTENTS, block.TileEntityData ? block.TileEntityData->Data.size() : 0);
}

}  // namespace

bool RoundsWorld::IsPlace(Vector3i place, DimensionType dimension) {
  return (dimension == DimensionType::Upper || dimension == DimensionType::Nether) && place.y >= 0 &&
         place.y < WORLD_HEIGHT && place.x >= -LAST_BLOCK && place.x <= LAST_BLOCK && place.z >= -LAST_BLOCK &&
         place.z <= LAST_BLOCK;
}

const MinigameBlock* RoundsWorld::Find(Vector3i place, DimensionType dimension) const {
  // The world's own change hides the older one; null means that neither knows the cell. The
  // pointer leads into the stored cell, so Set and Apply copy the block before they call Write.
  const auto column = _columns.find(ColumnOf(place, dimension));
  if (column != _columns.end())
    if (const auto found = column->second.Blocks.find(place); found != column->second.Blocks.end())
      return &found->second;
  return Older ? Older->Find(place, dimension) : nullptr;
}

bool RoundsWorld::Write(Vector3i place, DimensionType dimension, MinigameBlock block) {
  constexpr size_t MOST_LOADED = 4 * MOST_IN_COLUMN;  // earlier versions had no limits
  Column& column = _columns[ColumnOf(place, dimension)];
  const auto known = column.Blocks.find(place);
  const bool isNew = known == column.Blocks.end();
  const size_t before = isNew ? 0 : SizeOf(known->second), now = SizeOf(block);
  const MinigameBlock* older = isNew && now > 0 && Older ? Older->Find(place, dimension) : nullptr;
  if (isNew && _cells == MOST_CELLS) return false;
  if (!HoldsChest(&block) && block.TileEntityData && block.TileEntityData->Data.size() > LARGEST_SIGN) return false;
  // These limits stop growth only. A cell that goes from 900 to 700 passes even in a full world,
  // so that chests can be emptied; one that goes from 700 to 900 must fit. For a cell that is new
  // here, its size in the older world is the measure.
  if (now > (older ? SizeOf(*older) : before)) {
    const size_t inColumn = column.Contents - before + now, inWorld = _contents - before + now;
    if (now > LARGEST_CHEST || inColumn > (_isLoading ? MOST_LOADED : MOST_IN_COLUMN)) return false;
    if ((IsFull || inWorld > MOST_IN_WORLD) && !_isLoading) return false;
  }
  // When a cell shrinks, the unsigned difference wraps around and the sum wraps back: a column of
  // 5000 whose cell goes from 900 to 700 ends at 4800.
  column.Contents += now - before;
  _contents += now - before;
  _cells += isNew;
  column.Blocks[place] = std::move(block);
  return IsChanged = true;
}

// --- Blocks

bool RoundsWorld::Set(const SetBlockMessage& change) {
  const MinigameBlock& now = change.CurrentBlock;
  if (!IsPlace(change.WorldPos, change.Dimension) || (!now.BlockData && !now.TileEntityData)) return false;
  // A message may bring only the block or only the contents; the other part stays as it was, even
  // when it comes from the older world.
  const MinigameBlock* known = Find(change.WorldPos, change.Dimension);
  MinigameBlock block = known ? *known : MinigameBlock();
  if (now.BlockData) {
    // Of chests that belong to the map only the contents are known.
    const uint8_t before =
        block.BlockData ? block.BlockData->ItemId : uint8_t(HoldsChest(known) ? ItemId::Chest : ItemId::Air);
    block.BlockData = now.BlockData;
    // Contents go when the kind of block changes: a chest set again as a chest keeps its items,
    // one that becomes Air loses them, and a new one starts empty. This has to come before the
    // step below, which stores the contents that the message brings.
    if (before != now.BlockData->ItemId) {
      block.TileEntityData.reset();
      if (ItemId(now.BlockData->ItemId) == ItemId::Chest) block.TileEntityData = ChestOf({});
    }
  }
  if (now.TileEntityData) {
    const bool isChest = ItemId(now.TileEntityData->ItemId) == ItemId::Chest;
    block.TileEntityData =
        isChest ? ChestOf(InSlots(now.TileEntityData->DeserializeChest(VERSION))) : now.TileEntityData;
  }
  return Write(change.WorldPos, change.Dimension, std::move(block));
}

std::optional<SetBlockMessage> RoundsWorld::Word(const SetBlockMessage& change) const {
  const MinigameBlock* known = Find(change.WorldPos, change.Dimension);
  SetBlockMessage word{.Dimension = change.Dimension, .WorldPos = change.WorldPos};
  if (known) word.CurrentBlock = *known;
  // Of land that nobody changed the server knows no block, so it repeats the one that the message
  // gives as reference.
  if (!word.CurrentBlock.BlockData && change.ReferenceBlock)
    word.CurrentBlock.BlockData = change.ReferenceBlock->BlockData;
  if (!word.CurrentBlock.BlockData && !word.CurrentBlock.TileEntityData) return {};
  return word;
}

// --- Chests

bool RoundsWorld::Apply(const UpdateChestMessage& change) {
  using enum UpdateChestMessage::OperationType;
  if (!IsPlace(change.WorldPos, change.Dimension)) return false;
  const MinigameBlock* known = Find(change.WorldPos, change.Dimension);
  // Of a chest of the land only the games know the contents; another one was dug a moment ago.
  if (!HoldsChest(known)) return !known;
  MinigameBlock block = *known;
  Contents chest = InSlots(known->TileEntityData->DeserializeChest(VERSION));
  if (change.Operation == Refill) {
    chest = InSlots(change.Items);
  } else {
    if (change.Items.size() != 1) return false;
    const MinigameItem& moved = change.Items.front();
    const int slot = moved.BackpackId(), count = moved.StackCount();
    if (slot < 0 || slot >= MOST_SLOTS || count < 1 || count > MOST_IN_SLOT) return false;
    const auto there = chest.find(slot);
    const bool isSame = there != chest.end() && there->second.IsSameItem(moved) && moved.IsSameItem(there->second);
    if (change.Operation == Add) {
      // A stack is added whole or not at all: where 64 is the most, 24 more on 40 pass, and 25
      // more are refused.
      if (there == chest.end())
        chest[slot] = moved;
      else if (isSame && there->second.StackCount() + count <= MostOf(moved))
        there->second.SetStackCount(there->second.StackCount() + count);
      else
        return false;
    } else {
      // isSame is false for an empty slot, so `there` is not read when it is the end of the map.
      if (!isSame || there->second.StackCount() < count) return false;
      there->second.SetStackCount(there->second.StackCount() - count);
      // A stack of zero must go, or its slot would count as taken and refuse other items.
      if (there->second.StackCount() == 0) chest.erase(there);
    }
  }
  block.TileEntityData = ChestOf(chest);
  return Write(change.WorldPos, change.Dimension, std::move(block));
}

std::optional<UpdateChestMessage> RoundsWorld::Refill(Vector3i place, DimensionType dimension) const {
  // Nothing is changed here: the message holds the present contents, and the caller may add to
  // them and give it to Apply.
  const MinigameBlock* known = Find(place, dimension);
  if (!HoldsChest(known)) return {};
  return UpdateChestMessage{.WorldPos = place,
                            .Dimension = dimension,
                            .Operation = UpdateChestMessage::OperationType::Refill,
                            .Items = known->TileEntityData->DeserializeChest(VERSION)};
}

// Set takes a cell with such contents and no BlockData for a chest. The place is not checked here,
// so the caller has to do it.
void RoundsWorld::AddChest(Vector3i place) { Write(place, DimensionType::Upper, {.TileEntityData = ChestOf({})}); }

// --- Lying items

bool RoundsWorld::Drop(const KitloCore::DropItemMessage& item) {
  if (!IsPlace(item.WorldPos, item.Dimension) || item.Item.ItemId == ItemId::Air) return false;
  const Chunk2i column = ColumnOf(item.WorldPos, item.Dimension);
  // Looks for the guid and notes it in one step, so an item that already lies somewhere is refused
  // before any column is touched.
  if (!_lying.try_emplace(item.Guid, column).second) return false;
  _columns[column].Items.emplace(item.Guid, KitloCore::DroppedItem(item.WorldPos, item.Item));
  return IsChanged = true;
}

std::optional<KitloCore::DropItemMessage> RoundsWorld::Take(const KitloCore::Guid& guid) {
  // Removing this entry first settles who gets the item: a second Take with the same guid finds
  // nothing.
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

KitloCore::ChunkDiffMessage RoundsWorld::Diff(const Chunk2i& place, bool withOlder) const {
  KitloCore::ChunkDiffMessage diff = Older && withOlder ? Older->Diff(place) : KitloCore::ChunkDiffMessage();
  diff.Dimension = place.Dimension;
  diff.Filter = KitloCore::MakeLong(place.Pos.x, place.Pos.z);
  const auto found = _columns.find(place);
  if (found == _columns.end()) return diff;
  for (const auto& [cell, block] : found->second.Blocks) diff.Blocks[cell].CurrentBlock = block;
  diff.Items = found->second.Items;
  return diff;
}

// --- Files

RoundsWorld::Saving::Saving(const RoundsWorld& world, fs::path file)
    : _world(world), _file(std::move(file)), _part(_file.string() + ".part"), _out(_part, std::ios::binary) {
  // Only the places are noted. Each column is read when its turn comes, so a change made between
  // two steps can still get into the file, while a column added meanwhile does not.
  for (const auto& [place, column] : world._columns) _columns.push_back(place);
}

RoundsWorld::Saving::~Saving() {
  // The other thread may still be at work on the unfinished file.
  if (_sync.valid()) _sync.wait();
  std::error_code ignored;
  fs::remove(_part, ignored);  // deletes an unfinished file; a finished one was renamed
}

// Some file systems would have an empty file after a power cut if it took its place before it was on the disk.
bool RoundsWorld::Saving::Continue() {
  // Each call does one step. With two columns, the first two calls write them, the third closes
  // the file and starts the sync, and the fourth renames it and returns false. get() waits for a
  // sync that is not done; IsWaiting tells beforehand whether it would.
  if (_sync.valid()) {
    if (!_sync.get()) throw std::runtime_error(_part.string() + " cannot be written");
    fs::rename(_part, _file);
    return false;
  }
  if (_columns.empty()) {
    _out.close();
  } else {
    const Chunk2i place = _columns.back();
    _columns.pop_back();
    const auto bytes = KitloCore::MultiplayerSocketStream::PackMessage(_world.Diff(place, false).Serialize(VERSION));
    _out.write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
  }
  // Checked after close() as well, because buffered bytes may fail to reach the file only then.
  if (!_out) throw std::runtime_error(_part.string() + " cannot be written");
  if (!_out.is_open()) _sync = std::async(std::launch::async, [part = _part] { return Files::SyncFile(part); });
  return true;
}

bool RoundsWorld::Saving::IsWaiting() const {
  return _sync.valid() && _sync.wait_for(std::chrono::seconds(0)) != std::future_status::ready;
}

void RoundsWorld::Save(const fs::path& file) const {
  Saving saving(*this, file);
  while (saving.Continue()) {
  }
}

std::shared_ptr<const RoundsWorld> RoundsWorld::LoadOlder(const fs::path& file) {
  // A damaged older file is used as far as it could be read and stays in its place, unlike in
  // Load.
  const auto world = std::make_shared<RoundsWorld>();
  if (!world->Read(file)) std::fprintf(stderr, "%s cannot be read whole\n", file.c_str());
  return world;
}

void RoundsWorld::Load(const fs::path& file) {
  // Set and Drop mark the world as changed while they load it, so the flag is written anew: false
  // after a whole read, true after a damaged one, because the file is then moved aside and what
  // was read has to be saved again.
  IsChanged = !Read(file);
  if (!IsChanged) return;
  int number = 1;
  const auto name = [&] { return file.string() + ".damaged" + std::to_string(number); };
  while (Files::Exists(name())) ++number;
  const fs::path aside = name();
  fs::rename(file, aside);
  std::fprintf(stderr, "%s cannot be read whole, and is kept as %s\n", file.c_str(), aside.c_str());
}

bool RoundsWorld::Read(const fs::path& file) {
  if (Files::Look(file) == Files::Presence::Missing) return true;
  const std::optional<Engine::Bytes> read = Files::Read(file);
  if (!read) return false;
  const std::span bytes(reinterpret_cast<const uint8_t*>(read->data()), read->size());
  const Engine::FlagScope loading(_isLoading);
  KitloCore::MultiplayerSocketStream stream(false);
  stream.SetLargest(std::numeric_limits<int32_t>::max());  // earlier versions wrote columns of any size
  std::span<const uint8_t> message;
  bool isWhole = true;
  try {
    for (size_t offset = 0; stream.TryReceive(bytes, offset, message);) {
      KitloCore::ChunkDiffMessage diff;
      diff.Deserialize(message);
      const auto [x, z] = KitloCore::LongToDoubleInt(diff.Filter);
      const Chunk2i column(x, z, diff.Dimension);
      // One bad cell does not stop the reading: `&=` evaluates its right side each time, so the
      // others are still loaded and just the result turns false. A cell outside the column that
      // its message names is left out.
      for (const auto& [place, state] : diff.Blocks)
        isWhole &= ColumnOf(place, diff.Dimension) == column &&
                   Set({.Dimension = diff.Dimension, .WorldPos = place, .CurrentBlock = state.CurrentBlock});
      for (const auto& [guid, lying] : diff.Items)
        isWhole &= ColumnOf(lying.first, diff.Dimension) == column &&
                   Drop({.Dimension = diff.Dimension, .WorldPos = lying.first, .Item = lying.second, .Guid = guid});
    }
  } catch (const KitloCore::RecordError&) {
    return false;
  }
  // A file that was cut off within a message ends the loop without an exception; the part left in
  // the stream gives it away.
  return isWhole && !stream.HasPart();
}

}  // namespace Qel::Tools
