/*
 * Sends each request about a block's contents to the manager of its kind. ROUTES maps a block to
 * that kind, and GetTileEntityManager finds the manager that Add stored under it. Lookups by place
 * go through FindOrRepair, which makes missing contents anew unless a column is loading or a block
 * is being removed. StartLoading therefore has to be followed by FinishLoading, or nothing is
 * repaired any more.
 */
#include "world/tiles/TileEntityManager.h"

#include <algorithm>
#include <array>

#include "core/DebugQel.h"
#include "engine/base/FlagScope.h"
#include "kitlo/bytes/ByteConverter.h"
#include "world/Chunk.h"
#include "world/IWorld.h"
#include "world/tiles/TileEntityRecord.h"

namespace Qel::Quarvo {

using enum ItemId;

namespace {

struct Route {
  ItemId Item, Kind;  // a block or item, and the kind whose manager looks after it
};

// An item that is absent here has no contents. Several items may share a kind, but each item
// stands here once, since the search stops at its first row.
constexpr Route ROUTES[] = {
    {Bed, Bed},
    {Wooden_door, Wooden_door},
    {Iron_Door, Wooden_door},
    {Chest, Chest},
    {Furnace, Furnace},
    {Enchantment_Table, Enchantment_Table},
    {Sign_item, Air},
    {Wall_Sign, Wall_Sign},
    {Standing_Sign, Wall_Sign},
    {Monster_Spawner, Monster_Spawner},
    {Item_Frame, Item_Frame},
    {Anvil, Anvil},
    {Crafting_Table, Crafting_Table},
    {Dropper, Dropper},
    {Dispenser, Dispenser},
    {Cauldron, Cauldron},
    {Brewing_stand, Brewing_stand},
    {Hopper, Hopper},
    {Piston, Piston},
    {Sticky_Piston, Piston},
    {Piston_Extension, Piston},
    {Torch, Torch},
    {Redstone_Torch_active, Torch},
    {Redstone_Torch_inactive, Torch},
    {Burning_Furnace, Furnace},
    {Campfire, Campfire},
};

// Air means that nobody looks after the item, whether it has no route or one that leads to Air.
ItemId KindOf(ItemId item) {
  const Route* route = std::ranges::find(ROUTES, item, &Route::Item);
  return route == std::end(ROUTES) ? Air : route->Kind;
}

}  // namespace

// The kind is mapped first, so adding with any item of a group serves the whole group. Of two
// managers for one kind only the first is found by lookups, though both are saved and cleared.
void TileEntityManager::Add(ItemId kind, std::unique_ptr<BaseTileEntityManager> manager) {
  _managers.push_back({KindOf(kind), std::move(manager)});
}

// Sharing a manager is not enough: Wooden_door to Iron_Door gives false, Furnace to
// Burning_Furnace true.
bool TileEntityManager::KeepsContents(ItemId before, ItemId after) {
  return before == after || (KindOf(before) == Furnace && KindOf(after) == Furnace);
}

// Asks for a row rather than for a kind other than Air, as the row of Sign_item leads to Air.
bool TileEntityManager::IsTileEntity(ItemId item) {
  return std::ranges::find(ROUTES, item, &Route::Item) != std::end(ROUTES);
}

BaseTileEntityManager* TileEntityManager::GetTileEntityManager(ItemId itemId) const {
  const ItemId kind = KindOf(itemId);
  if (kind == Air) return nullptr;
  auto entry = std::ranges::find(_managers, kind, &Entry::Kind);
  return entry == _managers.end() ? nullptr : entry->Manager.get();
}

// True also when no manager looks after the item; false comes only from a manager that refuses.
bool TileEntityManager::RegisterTileEntity(DimensionType dimension, ItemId itemId, Vector3i worldBlockPos,
                                           const std::string& blockName) {
  BaseTileEntityManager* manager = GetTileEntityManager(itemId);
  return !manager || manager->RegisterEntity(dimension, worldBlockPos, blockName);
}

void TileEntityManager::UpdateTileEntityData(DimensionType dimension, ItemId itemId, Vector3i worldBlockPos,
                                             BlockData data) {
  if (BaseTileEntityManager* manager = GetTileEntityManager(itemId))
    manager->UpdateTileEntityData(dimension, worldBlockPos, data);
}

void TileEntityManager::UnregisterTileEntity(DimensionType dimension, BlockData block, Vector3i worldBlockPos) {
  const Engine::FlagScope removing(_isRemoving);  // handlers that find the block must not create new contents
  if (BaseTileEntityManager* manager = GetTileEntityManager(block.ItemId()))
    manager->DestroyEntity(dimension, worldBlockPos);
}

void TileEntityManager::UnregisterTileEntities() {
  for (Entry& entry : _managers) entry.Manager->UnregisterAllEntity();
}

void TileEntityManager::UnregisterTileEntitiesOnChunk(const Chunk2i& chunkPos) {
  for (Entry& entry : _managers) entry.Manager->UnregisterEntitiesOnChunk(chunkPos);
}

Vector3i TileEntityRecord::Place() const {
  Vector3i place;
  KitloCore::ByteConverter::FromByteArray(Payload, 1, place);
  return place;
}

void TileEntityManager::Save(const Chunk2i& chunkPos, std::vector<TileEntityRecord>& records) const {
  for (const Entry& entry : _managers) entry.Manager->Save(chunkPos, records);
  // Sorts all that the list holds, also what the caller had in it, by height and then by place
  // within the column. The mask works for negative places too: x = -33 gives 15, x = 40 gives 8.
  // Records of one place keep the order of their managers. A payload too short for a place throws
  // here.
  std::ranges::stable_sort(records, {}, [](const TileEntityRecord& record) {
    const Vector3i place = record.Place();
    return std::array{place.y, place.x & 15, place.z & 15};
  });
}

bool TileEntityManager::Load(DimensionType dimension, const TileEntityRecord& record) {
  BaseTileEntityManager* manager = GetTileEntityManager(record.Block);
  return manager && manager->Load(dimension, record);
}

ITileEntity* TileEntityManager::GetTileEntity(const BlockDataPosition& place) {
  const ItemId kind = place.Chunk ? KindOf(place.BlockData().ItemId()) : Air;
  return kind == Air ? nullptr : FindOrRepair(kind, place.Chunk->WorldPos().Dimension, place.WorldPos);
}

void TileEntityManager::FinishLoading(const Chunk2i& chunkPos) {
  // Cleared before the managers run, so that contents which look at their neighbours can have
  // missing ones repaired.
  _isLoading = false;
  // Caught for each manager, so that one that fails does not keep the rest from finishing.
  for (Entry& entry : _managers) try {
      entry.Manager->FinishLoading(chunkPos);
    } catch (...) {
      Core::DebugQel::LogCaught("Contents of blocks in column " + chunkPos.ToString());
    }
}

IComparatorInput* TileEntityManager::GetComparatorInput(DimensionType dimension, Vector3i worldPos) {
  BaseTileEntityManager* manager = GetTileEntityManager(_world.GetBlock(dimension, worldPos).ItemId());
  return manager ? manager->GetComparatorInput(dimension, worldPos) : nullptr;
}

bool TileEntityManager::Repeat(const TileOperation& operation) {
  const BlockDataPosition place = _world.GetBlockDataPosition(operation.Dimension, operation.WorldPos);
  // Repairs missing contents before the operation is applied. It also proves that a manager
  // exists, which is why the call below needs no check for null.
  if (!GetTileEntity(place)) return false;
  const Engine::FlagScope repeating(_isRepeating);
  return GetTileEntityManager(place.BlockData().ItemId())->Repeat(operation);
}

bool TileEntityManager::Replace(DimensionType dimension, const TileEntityRecord& record) {
  // Goes by the block named in the record, not by the one in the world, and repairs nothing.
  BaseTileEntityManager* manager = GetTileEntityManager(record.Block);
  const Engine::FlagScope repeating(_isRepeating);
  return manager && manager->Replace(dimension, record);
}

ITileEntity* TileEntityManager::FindOrRepair(ItemId kind, DimensionType dimension, Vector3i worldPos) {
  BaseTileEntityManager* manager = GetTileEntityManager(kind);
  if (!manager) return nullptr;
  ITileEntity* entity = manager->GetEntity(dimension, worldPos);
  // The world is asked last, only when contents are missing and neither flag forbids making them.
  const bool isMissing =
      !entity && !_isLoading && !_isRemoving && _world.GetBlock(dimension, worldPos).ItemId() == kind;
  return isMissing ? manager->Repair(dimension, worldPos, "") : entity;
}

}  // namespace Qel::Quarvo
