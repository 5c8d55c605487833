/*
 * Carries tile entities, dropped items and entities between a column file and the living world.
 * ReadRecords fills plain records, Register hands them to the managers once the column is placed,
 * and CollectRecords gathers them again for a save. What has no manager or is refused by it goes
 * to chunk.WaitingRecords, which CollectRecords merges with the living things. Shared records are
 * changed by putting an altered copy in their place. FindSpecialBlocks scans the cells beforehand,
 * so that Register visits just the blocks that matter.
 */
#include "persistence/columns/ColumnRecords.h"

#include <algorithm>

#include "core/DebugQel.h"
#include "helpers/values/Conversions.h"
#include "kitlo/Utils.h"
#include "native/BlockDatas.h"
#include "persistence/columns/ChunkItemsSerializerExtensions.h"
#include "persistence/columns/TileEntitySerializerExtensions.h"
#include "persistence/records/EntitySerializerExtensions.h"
#include "persistence/records/Lists.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IBeaconManager.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IFurnitureManager.h"
#include "shell/ports/IRedstoneManager.h"
#include "shell/records/DiffController.h"
#include "world/Chunk.h"
#include "world/ITileEntityManager.h"

namespace Qel::Quarvo {

using enum ItemId;

namespace {

void ReadEntities(ByteReader& in, ColumnRecords& records) {
  for (size_t left = ReadSectionCount(in, 4, "entities"); left > 0; --left) {
    // This copy of the reader stays at the length, so the frame is stored with its length and
    // without being decoded. The count grows after the bytes are in, so both agree if a later
    // frame breaks off.
    ByteReader frame = in;
    const size_t length = in.ReadCount(1);
    in.Skip(length);
    const auto bytes = frame.ReadBytes(sizeof(int32_t) + length);
    records.Entities.insert(records.Entities.end(), bytes.begin(), bytes.end());
    ++records.EntityCount;
  }
}

}  // namespace

// The order is that of ReadRecords. The frames go out raw, so EntityCount must match what Entities
// holds.
void WriteRecords(ByteWriter& out, const ColumnRecords& records, const ColumnCells& cells) {
  TileEntitySerializerExtensions::SerializeTileEntities(out, records.TileEntities, cells);
  ChunkItemsSerializerExtensions::SerializeChunkItems(out, records.Items);
  out.Write(records.EntityCount);
  out.WriteBytes(records.Entities);
}

void ReadRecords(ByteReader& in, const Chunk2i& column, int version, ColumnRecords& records) {
  TileEntitySerializerExtensions::DeserializeTileEntities(in, column, records.TileEntities);
  ChunkItemsSerializerExtensions::DeserializeChunkItems(in, version, records.Items);
  ReadEntities(in, records);
}

static void AppendEntities(ColumnRecords& records, const Chunk& chunk, const std::vector<EntityData>& entities) {
  ByteWriter frames;
  frames.WriteBytes(records.Entities);
  records.EntityCount += EntitySerializerExtensions::SerializeEntities(frames, chunk.WorldPos(), entities);
  records.Entities = frames.Take();
}

// A save may hold the present WaitingRecords, since CollectRecords can return that very object. It
// is therefore copied and replaced, not changed in place.
void AddWaitingEntities(Chunk& chunk, const std::vector<EntityData>& entities) {
  auto all =
      chunk.WaitingRecords ? std::make_shared<ColumnRecords>(*chunk.WaitingRecords) : std::make_shared<ColumnRecords>();
  AppendEntities(*all, chunk, entities);
  chunk.WaitingRecords = std::move(all);
}

std::shared_ptr<const ColumnRecords> CollectRecords(const Chunk& chunk) {
  std::vector<TileEntityRecord> contents;
  if (const ITileEntityManager* hub = chunk.Container().TileEntityManager()) hub->Save(chunk.WorldPos(), contents);
  std::vector<DroppedItemRecord> items;
  if (const IDropManager* drops = chunk.Container().DropManager()) drops->Save(chunk, items);
  std::vector<EntityData> creatures;
  if (const auto* lifeCycle = chunk.Container().EntityLifeCycleSystem()) lifeCycle->Save(chunk, creatures);
  // With nothing living, the waiting records are shared as they are, or null if there are none.
  if (contents.empty() && items.empty() && creatures.empty()) return chunk.WaitingRecords;
  auto all =
      chunk.WaitingRecords ? std::make_shared<ColumnRecords>(*chunk.WaitingRecords) : std::make_shared<ColumnRecords>();
  // The contents that a block has now count, not those that waited for a block that has gone.
  std::erase_if(all->TileEntities, [&](const TileEntityRecord& waiting) {
    return std::ranges::any_of(contents,
                               [&](const TileEntityRecord& record) { return record.Place() == waiting.Place(); });
  });
  std::ranges::move(contents, std::back_inserter(all->TileEntities));
  std::ranges::move(items, std::back_inserter(all->Items));
  AppendEntities(*all, chunk, creatures);  // after the waiting ones
  return all;
}

namespace {

// Brings entities to life. The frames of those that must wait stay as they came.
void LoadEntities(Chunk& chunk, ColumnRecords& records) {
  IEntityLifeCycleSystem* lifeCycle = chunk.Container().EntityLifeCycleSystem();
  if (!lifeCycle) return;
  // Frames and count are taken out first, so that `records` afterwards holds just those put back
  // below.
  const std::vector<uint8_t> all = std::exchange(records.Entities, {});
  ByteReader in(all);
  for (int left = std::exchange(records.EntityCount, 0); left > 0; --left) {
    const size_t start = in.Position();
    bool isDone = false;
    try {
      std::vector<EntityData> read;
      EntitySerializerExtensions::DeserializeEntity(in, read);
      // A frame is done when it is empty or its entity was taken in. One that throws, gives no
      // entity or is refused has to wait.
      isDone = in.Position() == start + EntitySerializerExtensions::SMALLEST_FRAME ||  // an empty frame
               (!read.empty() && lifeCycle->Load(chunk, read[0]));
    } catch (...) {
      Core::DebugQel::LogCaught("An entity of column " + chunk.WorldPos().ToString());
    }
    if (isDone) continue;
    // Keeps the original bytes from `start` to the reader's position. This relies on the reader
    // standing at the end of the frame even after a throw.
    records.Entities.insert(records.Entities.end(), all.begin() + long(start), all.begin() + long(in.Position()));
    ++records.EntityCount;
  }
}

}  // namespace

void LoadWaitingEntities(Chunk& chunk) {
  if (!chunk.WaitingRecords || chunk.WaitingRecords->EntityCount == 0) return;
  // Works on a copy because the records may be shared with a save. Tile entities and items in it
  // stay, and the pointer becomes null only when none of the three kinds is left.
  auto rest = std::make_shared<ColumnRecords>(*chunk.WaitingRecords);
  LoadEntities(chunk, *rest);
  chunk.WaitingRecords = rest->IsEmpty() ? nullptr : std::move(rest);
}

// --- Blocks that others want to know of

namespace {

// Kinds that are registered with the hub of block contents, which needs no record for them.
constexpr ItemId REGISTERED[] = {
    Bed,    Wooden_door,   Iron_Door,        Crafting_Table,        Torch, Redstone_Torch_inactive,
    Piston, Sticky_Piston, Piston_Extension, Redstone_Torch_active, Beacon};

// Bits, as a kind can have contents and be part of circuits at once: 1 | 2 gives 3.
enum Special : uint8_t { WithContents = 1, OfCircuits = 2, IsFire = 4, IsLava = 8, IsIce = 16, IsFurniture = 32 };

const std::array<uint8_t, 256>& SpecialKinds() {
  static const std::array<uint8_t, 256> KINDS = [] {
    std::array<uint8_t, 256> kinds{};
    for (ItemId id : REGISTERED) kinds[size_t(id)] = WithContents;
    for (int id = 0; id < 256; ++id)
      if (KitloCore::Utils::IsRedstoneItemId(uint8_t(id))) kinds[size_t(id)] |= OfCircuits;
    // Assigned, not added, so these four kinds carry one flag each and lose any that was set
    // above.
    kinds[size_t(Fire)] = IsFire;
    kinds[size_t(Flowing_Lava)] = IsLava;
    kinds[size_t(Ice)] = IsIce;
    kinds[size_t(ItemId::Furniture)] = IsFurniture;
    return kinds;
  }();
  return KINDS;
}

}  // namespace

SpecialBlocks FindSpecialBlocks(const ColumnCells& cells) {
  SpecialBlocks found;
  const std::array<uint8_t, 256>& kinds = SpecialKinds();
  for (int section = 0; section < Native::SECTIONS; ++section) {
    const BlockData* data = cells[size_t(section)].Data();
    // In a uniform section the first cell stands for all, so one look is enough to skip it.
    if (cells[size_t(section)].IsUniform() && kinds[uint8_t(data->InnerItemId())] == 0) continue;
    for (int i = 0; i < Native::SECTION_CELLS; ++i) {
      const uint8_t kind = kinds[uint8_t(data[i].InnerItemId())];
      if (kind == 0) [[likely]]
        continue;
      // The upper four bits are the section and the lower twelve the cell: section 3, cell 5 gives
      // 3 * 4096 + 5 = 12293.
      const auto index = uint16_t(section << 12 | i);
      if (kind & WithContents) found.Places.push_back(index);
      if (kind & OfCircuits) found.Circuits.push_back(index);
      if (kind & IsFire) found.Fire |= uint8_t(1 << section);
      if (kind & IsLava) found.FlowingLava |= uint8_t(1 << section);
      if (kind & IsIce && data[i].GetHeight() == 0) found.ThinIce.push_back(index);
      if (kind & IsFurniture) found.Furniture.push_back(index);
    }
  }
  return found;
}

// Removes furniture of deleted models. A host knows his furniture best, so his columns stay as they come.
static void RemoveUnknownFurniture(Chunk& chunk, const std::vector<uint16_t>& places) {
  const IFurnitureManager* furniture = chunk.Container().FurnitureManager();
  if (places.empty() || !furniture || !RulesOf(chunk.Container()).DecidesForBlocks) return;
  for (int index : places)
    if (const BlockData block = chunk.GetBlockUnsafe(index);
        block.ItemId() == ItemId::Furniture && !furniture->IsKnown(block.DecorId()))
      chunk.SetBlock(ToV3i(index), Native::BlockDatas::AirBlock, false);
}

// Keeps a fixed order: the block lists are brought up to date, furniture is sorted out, circuits
// and blocks are registered, and contents are loaded last, when the hub has been told of their
// blocks. The hub's work lies between StartLoading and FinishLoading. Pivots and records are moved
// out of this object, so it serves for one call.
void LivingRecords::Register(Chunk& chunk) {
  // Other players may have changed blocks since the worker looked at them.
  if (chunk.IsChanged() && !chunk.IsUntouchedLand()) Blocks = FindSpecialBlocks(chunk.Sections().Cells);
  RemoveUnknownFurniture(chunk, Blocks.Furniture);
  for (Chunklet& chunklet : chunk.Chunklets()) {
    if (Blocks.Fire >> chunklet.Index() & 1) chunklet.SetHasFire();
    if (Blocks.FlowingLava >> chunklet.Index() & 1) chunklet.SetHasFlowingLava();
  }
  // Without a circuits manager the pivots stay here, and a later save takes them from the chunk.
  chunk.RedstoneComponentPivots = std::move(RedstoneComponentPivots);
  if (IRedstoneManager* circuits = chunk.Container().RedstoneManager())
    circuits->AddChunkToRedstone(chunk, Blocks.Circuits);

  const DimensionType dimension = chunk.WorldPos().Dimension;
  ITileEntityManager* hub = chunk.Container().TileEntityManager();
  if (hub) hub->StartLoading();
  IBeaconManager* beacons = chunk.Container().BeaconManager();
  for (int index : Blocks.Places) {
    if (const BlockData block = chunk.GetBlockUnsafe(index); block.ItemId() == Beacon) {
      if (beacons) beacons->RegisterFromSave(ToV3i(index) + chunk.WorldPos().Pos, chunk, block);
      continue;
    }
    if (!hub) break;
    const Vector3i place = ToV3i(index) + chunk.WorldPos().Pos;
    // A block that throws is logged and the loop goes on, so that FinishLoading is still reached.
    try {
      hub->RegisterTileEntity(dimension, chunk.GetBlockUnsafe(index).ItemId(), place, "");
    } catch (...) {
      Core::DebugQel::LogCaught("The block at " + place.ToString());
    }
  }

  // Comes before LoadContents, so that newer contents have replaced the older ones when the hub
  // gets them.
  AddContentsOfPeers(chunk);
  if (Records) LoadContents(chunk, hub);
  if (hub) hub->FinishLoading(chunk.WorldPos());
}

// Guests may have sent contents of blocks while the column was not loaded. They are newer than its own.
void LivingRecords::AddContentsOfPeers(Chunk& chunk) {
  GameData* game = chunk.Container().GameData();
  const Chunk2i column = chunk.WorldPos();
  if (!game) return;
  std::vector<TileEntityRecord> sent;
  for (const auto& [place, bytes] : game->Diffs->TakeTiles(column)) {
    std::vector<TileEntityRecord> read;
    try {
      ByteReader in(bytes);
      TileEntitySerializerExtensions::DeserializeTileEntities(in, column, read);
    } catch (const RecordError&) {
      Core::DebugQel::LogCaught("Contents of the block at " + place.ToString());
    }
    // Only the record for the announced place is used, whatever else the bytes hold. What was read
    // before an error still counts.
    const auto found = std::ranges::find(read, place, &TileEntityRecord::Place);
    if (found != read.end()) sent.push_back(std::move(*found));
  }
  if (sent.empty()) return;
  auto all = Records ? std::make_shared<ColumnRecords>(*Records) : std::make_shared<ColumnRecords>();
  // Own records at these places go first, so that none appears twice: own A and B with a sent B
  // give A and the new B.
  std::erase_if(all->TileEntities, [&](const TileEntityRecord& own) {
    return std::ranges::count(sent, own.Place(), &TileEntityRecord::Place) > 0;
  });
  std::ranges::move(sent, std::back_inserter(all->TileEntities));
  Records = std::move(all);
  chunk.SetIsChanged(true);  // from the next save on, the column holds them
}

void LivingRecords::LoadContents(Chunk& chunk, ITileEntityManager* hub) {
  const DimensionType dimension = chunk.WorldPos().Dimension;
  // Contents that cannot be brought to life wait like those that nobody looks after.
  auto isLiving = [&](const TileEntityRecord& record) {
    try {
      return hub && hub->Load(dimension, record);
    } catch (...) {
      Core::DebugQel::LogCaught("Contents of the block at " + record.Place().ToString());
      return false;
    }
  };
  std::vector<TileEntityRecord> waiting;
  // The predicate itself tries to load the record, so each is tried once and the copies are those
  // that failed.
  std::ranges::copy_if(Records->TileEntities, std::back_inserter(waiting),
                       [&](const TileEntityRecord& record) { return !isLiving(record); });
  IDropManager* drops = chunk.Container().DropManager();
  std::vector<DroppedItemRecord> unknown;
  std::ranges::copy_if(Records->Items, std::back_inserter(unknown), [&](const DroppedItemRecord& record) {
    try {
      return !drops || !drops->Load(chunk, record);
    } catch (...) {
      Core::DebugQel::LogCaught("A dropped item of column " + chunk.WorldPos().ToString());
      return true;
    }
  });
  // Something came to life, so shorter lists replace the old ones. If nothing did, the shared
  // object can wait as it is, without a copy.
  if (waiting.size() < Records->TileEntities.size() || unknown.size() < Records->Items.size()) {
    auto rest = std::make_shared<ColumnRecords>(*Records);
    rest->TileEntities = std::move(waiting);
    rest->Items = std::move(unknown);
    Records = std::move(rest);
  }
  // The entities in here are still untried. They must pass to the chunk first, because
  // LoadWaitingEntities looks for them there.
  if (!Records->IsEmpty()) chunk.WaitingRecords = std::move(Records);
  LoadWaitingEntities(chunk);
}

}  // namespace Qel::Quarvo
