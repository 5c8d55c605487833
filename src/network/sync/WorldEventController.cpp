/*
 * Keeps the blocks of the upper dimension alike on all devices. Note gathers the places changed
 * here, and SendChanges sends them at the late update with the blocks that stand there by then.
 * Changes from others go through RiseBlockChanged while _isApplying is set, which keeps them from
 * being gathered and sent back. Where _authors reports a crossing to the host, the places of that
 * message wait in _crossed until SayAgain puts them among the changes to send, so that the guests
 * get the blocks as the host has them. Contents of removed blocks are handed to TileEntity.Spill
 * by the host alone.
 */
#include "network/sync/WorldEventController.h"

#include <algorithm>
#include <unordered_set>

#include "blocks/BlockSet.h"
#include "blueprints/model/Bystanders.h"
#include "core/DebugQel.h"
#include "engine/base/FlagScope.h"
#include "mechanics/fixtures/MobSpawner.h"
#include "mechanics/tiles/ITileEntity.h"
#include "network/session/GlobalCallbacks.h"
#include "network/session/Peer2PeerManager.h"
#include "persistence/columns/ColumnRecords.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IGenerator.h"
#include "shell/records/DiffController.h"
#include "world/Chunk.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"
#include "world/UpdateBuffer.h"
#include "world/WorldBounds.h"
#include "world/tiles/TileEntityManager.h"

namespace Qel::Quarvo {

void WorldEventController::Begin() {
  const IServiceLocator& container = _manager.Container();
  _subscriptions.Add<&WorldEventController::Note>(container.World()->WorldChangeSent, this);
  _subscriptions.Add<&WorldEventController::SendChanges>(container.VantorEvents()->OnLateUpdate, this);
}

void WorldEventController::Note(const BlockChangedData& changes) {
  for (const BlockChangedDataItem& change : changes)
    if (change.Dimension == DimensionType::Upper && !_isApplying) _changed.push_back(change.WorldBlockPos);
}

void WorldEventController::SayAgain() {
  for (; !_crossed.empty(); _crossed.pop_front()) {
    const std::vector<Vector3i>& places = _crossed.front();
    // Groups go out whole and in order. If the budget refuses one, it and those behind it wait for
    // the next call.
    if (!_quarrels.Spend(0, places.size())) return;
    _changed.insert(_changed.end(), places.begin(), places.end());
    // _waiting is the sum of the places in _crossed, so it must fall here by what OnEvent added
    // for the group.
    _waiting -= places.size();
  }
}

void WorldEventController::SendChanges() {
  SayAgain();
  if (_changed.empty()) return;
  const bool isHost = _manager.IsHost();
  std::vector<Vector3i> places;
  std::vector<BlockData> blocks;
  std::unordered_set<Vector3i> told;
  // The list is emptied before the loop, so what is noted from here on belongs to the next call. A
  // place that changed twice is sent once, with the block it has now.
  for (const Vector3i place : std::exchange(_changed, {})) {
    if (!told.insert(place).second) continue;
    const BlockData block = _manager.Container().World()->GetBlock(DimensionType::Upper, place);
    if (block.ItemId() == ItemId::Void) continue;  // its column was unloaded meanwhile
    if (isHost) _authors.Note(place, _manager.Network().ConnectionId());
    places.push_back(place);
    blocks.push_back(block);
  }
  if (!places.empty()) SendWorldChange(places, blocks);
}

void WorldEventController::SendWorldChange(std::span<const Vector3i> positions, std::span<const BlockData> blocks) {
  auto evnt = WorldChangeEvent::Create(_manager.IsHost() ? GlobalTargets::AllClients : GlobalTargets::Others);
  // The shorter of the two lists decides: three positions with two blocks give two changes.
  for (size_t i = 0; i < std::min(positions.size(), blocks.size()); ++i)
    evnt.Changes.push_back({positions[i], blocks[i]});
  evnt.Send(_manager.Network());
}

// --- Changes by other players

void WorldEventController::OnEvent(const WorldChangeEvent& evnt) {
  const bool isHost = _manager.IsHost();
  // The host charges a message by its number of changes and drops it whole if the budget refuses.
  if (!_manager.Container().GameInjected() || (isHost && !_budgets.Spend(evnt.RaisedBy, evnt.Changes.size()))) return;
  const Engine::FlagScope applying(_isApplying);
  const auto isPlace = [](const ChangeData& change) {
    // The mask lets heights 0 to 127 through: 128 keeps its bit 7, and a negative height its sign
    // bit.
    return WorldBounds::Contain(change.WorldPos) && (change.WorldPos.y & ~127) == 0;
  };
  std::vector<Vector3i> box;  // a smaller one lets out whoever stands in it
  if (isHost && evnt.Changes.size() >= LEAST_BOX && _boxes.Spend(evnt.RaisedBy, 1))
    for (const ChangeData& change : evnt.Changes)
      if (isPlace(change)) box.push_back(change.WorldPos);
  // Made before the first block changes, while StepAside comes after the last one.
  const Bystanders bystanders(_manager.Container(), DimensionType::Upper, box);
  std::vector<Vector3i> places;
  bool hasCrossed = false;
  for (const ChangeData& change : evnt.Changes) {
    if (!isPlace(change) || &change.Block.Block() == &BlockSet::GetBlock(ItemId::Void, 0)) continue;
    RiseBlockChanged(change.WorldPos, change.Block, evnt.RaisedBy);
    places.push_back(change.WorldPos);
    // With |= the author is noted for each place. A || would stop noting after the first crossing.
    hasCrossed |= isHost && _authors.Note(change.WorldPos, evnt.RaisedBy);
  }
  bystanders.StepAside();
  // All that came with it counts: half a door that was overwritten at the guest's has taken the other half along.
  if (!hasCrossed || places.size() > MOST_QUARRELS || _waiting + places.size() > MOST_WAITING) return;
  // The size is read before the move, which leaves the list empty.
  _waiting += places.size();
  _crossed.push_back(std::move(places));
}

bool WorldEventController::IsTileEntityToAir(BlockData oldBlock, BlockData newBlock) {
  return TileEntityManager::IsTileEntity(oldBlock.ItemId()) &&
         !TileEntityManager::KeepsContents(oldBlock.ItemId(), newBlock.ItemId());
}

bool WorldEventController::IsAirToTileEntity(BlockData oldBlock, BlockData newBlock) {
  // Placing is removing read backwards. Both tests can hold for one change, when a block with
  // contents takes the place of another whose contents it does not keep; RiseBlockChanged then
  // removes the old entity and registers a new one.
  return IsTileEntityToAir(newBlock, oldBlock);
}

void WorldEventController::RiseBlockChanged(Vector3i place, BlockData block, int64_t who) {
  const IServiceLocator& container = _manager.Container();
  const BlockDataPosition cell = container.World()->GetBlockDataPosition(DimensionType::Upper, place);
  if (!cell.Chunk) {
    // The column is not loaded. The host saves the change with his world; a guest keeps it until he gets the column.
    const Chunk2i column(place.x & ~15, place.z & ~15, DimensionType::Upper);
    DiffController& changes = *container.GameData()->Diffs;
    if (!_manager.IsHost()) {
      if (container.Generator()->IsAwaited(column)) changes.Add(place, DimensionType::Upper, block);
      return;
    }
    // The callback handles contents that wait with the column, since there is no entity yet from
    // which they could be taken.
    const bool isLoading =
        _manager.Rpc()->Chunk.WhenLoadedFor(who, column, [this, place, who] { SpillWaitingContents(place, who); });
    changes.Add(place, DimensionType::Upper, block, isLoading);
    return;
  }
  const BlockData before = cell.BlockData();
  // A repeated message ends here where the block is already right, so it neither spills contents
  // nor raises an event again.
  if (before == block) return;
  ITileEntityManager* contents = container.TileEntityManager();
  if (IsTileEntityToAir(before, block)) {
    // The contents must be taken while the entity is still registered. A guest only unregisters
    // his, and gets the pieces from the host.
    ITileEntity* held = _manager.IsHost() ? contents->GetTileEntity(cell) : nullptr;
    if (held) _manager.Rpc()->TileEntity.Spill(place, held->TakeContents(), who);
    contents->UnregisterTileEntity(DimensionType::Upper, before, place);
  }
  Chunk::UpdateBuffer buffer;
  buffer.SetBlock(*cell.Chunk, place, block, true);
  buffer.Flush();
  // The new entity is registered after the flush, when its block already stands in the chunk.
  if (IsAirToTileEntity(before, block)) {
    contents->RegisterTileEntity(DimensionType::Upper, block.ItemId(), place, "");
    if (auto* spawner = dynamic_cast<MobSpawner*>(contents->GetTileEntity(cell))) spawner->IsPlayerBuilded = true;
  }
  container.World()->RiseOnBlockChanged(BlockChangedDataItem(cell, before, block), true, false);
}

// A guest has dug a chest before its column was loaded, so that its contents wait for a block that has gone. The block
// is put back for as long as they fall out.
void WorldEventController::SpillWaitingContents(Vector3i place, int64_t who) {
  // Runs once the column is there, as cell.Chunk is used without a test.
  IServiceLocator& container = _manager.Container();
  const BlockDataPosition cell = container.World()->GetBlockDataPosition(DimensionType::Upper, place);
  const std::shared_ptr<const ColumnRecords> waiting = cell.Chunk->WaitingRecords;
  if (!waiting) return;
  const auto found = std::ranges::find(waiting->TileEntities, place, &TileEntityRecord::Place);
  const BlockData dug = cell.BlockData();
  // Nothing falls if no record waits for this place, or if the block that stands there now keeps
  // the contents.
  if (found == waiting->TileEntities.end() || TileEntityManager::KeepsContents(found->Block, dug.ItemId())) return;
  const TileEntityRecord& record = *found;
  // The waiting records are shared and constant, so a copy without this one replaces them. The
  // local pointer keeps the old set alive, and with it the reference to the record used below. As
  // the record is out before it is loaded, it cannot be loaded a second time with the column.
  auto rest = std::make_shared<ColumnRecords>(*waiting);
  std::erase(rest->TileEntities, record);
  cell.Chunk->WaitingRecords = rest->IsEmpty() ? nullptr : std::move(rest);

  ITileEntityManager& contents = *container.TileEntityManager();
  const BlockData before(record.Block, 0);
  cell.Chunk->SetBlock(cell.InChunkPos, before, false);
  // An exception must not leave this method early, because the steps after the catch remove the
  // entity again and restore what the guest left there. Without them the dug chest would stand
  // again at the host's.
  try {
    contents.Load(DimensionType::Upper, record);
    if (ITileEntity* held = contents.GetTileEntity(cell))
      _manager.Rpc()->TileEntity.Spill(place, held->TakeContents(), who);
  } catch (...) {
    Core::DebugQel::LogCaught("Contents of the block at " + place.ToString(), Core::DebugQel::LogCategory::Multiplayer);
  }
  contents.UnregisterTileEntity(DimensionType::Upper, before, place);
  cell.Chunk->SetBlock(cell.InChunkPos, dug, false);
}

}  // namespace Qel::Quarvo
