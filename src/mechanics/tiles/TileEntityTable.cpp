/*
 * Keeps the entities of one kind in two maps that must agree: by place, for looking up a block,
 * and by column, for saving and unloading. Insert is the one way in, for new and for loaded
 * entities, and Remove is the common end of both ways out. While an entity is in the table, its
 * StateChanged event marks its column as changed, so that the column is known to need saving.
 * Records start with a version and a place, and the kind's own Write and Read deal with the rest.
 */
#include "mechanics/tiles/TileEntityTable.h"

#include <algorithm>

#include "core/DebugQel.h"
#include "engine/frame/Application.h"
#include "mechanics/tiles/IComparatorInput.h"
#include "shell/IServiceLocator.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"
#include "world/IWorld.h"
#include "world/tiles/TileEntityRecord.h"

namespace Qel::Quarvo {

namespace {

// Worked out from the present place, so an entity must not be moved while it is in the table: its
// column would no longer be found.
Chunk2i ColumnOf(const ITileEntity& entity) {
  return BlockHelper::WorldToChunk2iPosition(entity.WorldPos(), entity.Dimension());
}

}  // namespace

// Entities may outlive the table through somebody's shared_ptr, and the delegate holds a bare
// pointer to the table; left in place, it would be called after the table is gone.
TileEntityTable::~TileEntityTable() {
  for (auto& [place, entity] : _byPlace)
    entity->StateChanged.Remove(Engine::Delegate<ITileEntity&>::Bind<&TileEntityTable::MarkColumn>(this));
}

std::vector<TileEntityPtr> TileEntityTable::Entities() const {
  std::vector<TileEntityPtr> all;
  // Goes by column, because an entity with two cells stands twice in _byPlace and would be listed
  // twice.
  for (const auto& [column, entities] : _byColumn) all.insert(all.end(), entities.begin(), entities.end());
  return all;
}

std::span<const TileEntityPtr> TileEntityTable::InColumn(const Chunk2i& chunkPos) const {
  auto found = _byColumn.find(chunkPos);
  return found == _byColumn.end() ? std::span<const TileEntityPtr>() : found->second;
}

std::vector<TileEntityPtr> TileEntityTable::GetTileEntitiesOnChunk(const Chunk2i& chunkPos) const {
  const auto there = InColumn(chunkPos);
  // A copy, so the caller may register and unregister while going through it.
  return {there.begin(), there.end()};
}

bool TileEntityTable::RegisterEntity(DimensionType dimension, Vector3i worldPos, const std::string& blockName) {
  if (GetEntity(dimension, worldPos)) return false;
  TileEntityPtr entity = Make(dimension, worldPos, _container.World()->GetBlock(dimension, worldPos), blockName);
  // Make may choose another cell than the one asked for, so the entity's own place counts; with
  // worldPos, Insert would move it back.
  return entity && RegisterEntity(entity, dimension, entity->WorldPos());
}

bool TileEntityTable::Repeat(const TileOperation& operation) {
  ITileEntity* entity = GetEntity(operation.Dimension, operation.WorldPos);
  return entity && entity->Repeat(operation);
}

bool TileEntityTable::RegisterEntity(TileEntityPtr entity, DimensionType dimension, Vector3i worldPos) {
  return Insert(entity, dimension, worldPos, false);
}

bool TileEntityTable::Insert(const TileEntityPtr& entity, DimensionType dimension, Vector3i worldPos, bool isLoaded) {
  // Moved before SecondCell is asked, since that depends on the place. If a cell turns out to be
  // taken, the table stays as it was, but the entity keeps its new place.
  if (entity->WorldPos() != worldPos) entity->Move(worldPos);
  const Vector3i second = SecondCell(*entity);
  if (GetEntity(dimension, worldPos) || GetEntity(dimension, second)) return false;
  // With a single cell both keys are the same and one entry results. Both maps are filled before
  // OnRegistered and OnAdded run, so these can already find the entity.
  _byPlace[{worldPos, dimension}] = _byPlace[{second, dimension}] = entity;
  _byColumn[ColumnOf(*entity)].push_back(entity);
  entity->StateChanged.Add(Engine::Delegate<ITileEntity&>::Bind<&TileEntityTable::MarkColumn>(this));
  entity->OnRegistered();
  OnAdded(*entity, isLoaded);
  return true;
}

TileEntityPtr TileEntityTable::UnregisterEntity(DimensionType dimension, Vector3i worldPos) {
  auto found = _byPlace.find({worldPos, dimension});
  if (found == _byPlace.end()) return nullptr;
  // A copy rather than a reference, because Remove erases the map entry it comes from. Either cell
  // of a door or bed leads here.
  const TileEntityPtr entity = found->second;
  auto column = _byColumn.find(ColumnOf(*entity));
  std::erase(column->second, entity);
  if (column->second.empty()) _byColumn.erase(column);
  Remove(entity, false);
  return entity;
}

// Expects that the caller has already taken the entity out of _byColumn. The listener goes before
// OnUnregistered, so changes made while stopping no longer mark the column.
void TileEntityTable::Remove(const TileEntityPtr& entity, bool columnLeaves) {
  _byPlace.erase({entity->WorldPos(), entity->Dimension()});
  _byPlace.erase({SecondCell(*entity), entity->Dimension()});
  entity->StateChanged.Remove(Engine::Delegate<ITileEntity&>::Bind<&TileEntityTable::MarkColumn>(this));
  entity->OnUnregistered();
  entity->Dispose();
  OnRemoved(*entity, columnLeaves);
  // The entity may have removed itself, and still be at work: it lives until the end of the frame.
  if (Engine::Application::Exists()) Engine::Application::Current().Frames().Post([entity] {});
}

ITileEntity* TileEntityTable::GetEntity(DimensionType dimension, Vector3i worldPos) {
  auto found = _byPlace.find({worldPos, dimension});
  return found == _byPlace.end() ? nullptr : found->second.get();
}

void TileEntityTable::UpdateTileEntityData(DimensionType dimension, Vector3i worldPos, BlockData data) {
  if (ITileEntity* entity = GetEntity(dimension, worldPos)) entity->UpdateData(data);
}

IComparatorInput* TileEntityTable::GetComparatorInput(DimensionType dimension, Vector3i worldPos) {
  // Gives null both when there is no entity and when its kind cannot be read by a comparator.
  return dynamic_cast<IComparatorInput*>(GetEntity(dimension, worldPos));
}

void TileEntityTable::MarkColumn(ITileEntity& entity) {
  if (Chunk* column = _container.World()->GetChunk(entity.Dimension(), entity.WorldPos())) column->MarkAsChanged(true);
}

void TileEntityTable::Save(const Chunk2i& chunkPos, std::vector<TileEntityRecord>& records) const {
  if (RecordVersion() == 0) return;
  for (const TileEntityPtr& entity : InColumn(chunkPos)) {
    ByteWriter payload;
    // Load and Replace read the version and the place back in this same order.
    payload(RecordVersion(), entity->WorldPos());
    Write(*entity, payload);
    const BlockData block = _container.World()->GetBlock(entity->Dimension(), entity->WorldPos());
    records.push_back({.Block = block.ItemId(), .Payload = payload.Take()});
  }
}

bool TileEntityTable::Load(DimensionType dimension, const TileEntityRecord& record) {
  if (RecordVersion() == 0) return false;
  ByteReader payload(record.Payload);
  const auto version = payload.Read<uint8_t>();
  const auto worldPos = payload.Read<Vector3i>();
  const BlockData block = _container.World()->GetBlock(dimension, worldPos);
  // Older versions pass and are left to Read: with version 3 in use, a record of 2 is read and one
  // of 4 refused. A block that has since become another kind refuses its record too.
  if (version > RecordVersion() || block.ItemId() != record.Block) return false;
  if (GetEntity(dimension, worldPos)) {
    Core::DebugQel::LogError("Two records for the block at " + worldPos.ToString());
    // The first record wins, and the second counts as dealt with.
    return true;
  }
  TileEntityPtr entity = Make(dimension, worldPos, block, "");
  if (!entity) return false;
  // Read comes before Insert, so an exception leaves the table untouched. Bytes left over are only
  // logged, and the entity is kept.
  Read(*entity, version, payload);
  if (payload.Left() > 0) Core::DebugQel::LogError("SCS: TileEntitySerializer deserialize wrong size");
  return Insert(entity, dimension, worldPos, true);
}

bool TileEntityTable::Replace(DimensionType dimension, const TileEntityRecord& record) {
  if (RecordVersion() == 0) return false;
  ByteReader payload(record.Payload);
  const auto version = payload.Read<uint8_t>();
  const auto worldPos = payload.Read<Vector3i>();
  ITileEntity* entity = GetEntity(dimension, worldPos);
  if (!entity || version > RecordVersion()) return false;
  // Read into another entity first, because the block keeps what it holds if the record is damaged.
  ByteReader trial = payload;
  const TileEntityPtr copy = Make(dimension, worldPos, _container.World()->GetBlock(dimension, worldPos), "");
  if (!copy) return false;
  // The trial reader is a copy, so payload still stands right behind the place for the second
  // reading.
  Read(*copy, version, trial);
  // Read expects an emptied entity; the old contents are dropped, as the record takes their place.
  entity->TakeContents();
  Read(*entity, version, payload);
  // Marks the column through MarkColumn, besides telling other listeners.
  entity->StateChanged.Raise(*entity);
  return true;
}

// Takes the first column until none is left, since the map shrinks during the loop. The key is
// copied because its entry goes away within the call.
void TileEntityTable::UnregisterAllEntity() {
  while (!_byColumn.empty()) UnregisterEntitiesOnChunk(Chunk2i(_byColumn.begin()->first));
}

void TileEntityTable::UnregisterEntitiesOnChunk(const Chunk2i& chunkPos) {
  // The column leaves the map before its entities are removed, so the loop runs over a list that
  // registering another entity cannot change.
  auto leaving = _byColumn.extract(chunkPos);
  if (leaving)
    for (const TileEntityPtr& entity : leaving.mapped()) Remove(entity, true);
}

}  // namespace Qel::Quarvo
