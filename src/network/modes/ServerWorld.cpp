/*
 * Tracks three states of a cell: the generated block in _land, the server's block with the sent
 * ones after it in _changedBlocks, and the old block of a change not sent yet in _unsent. Changes
 * made here enter through Note, and SendChanges turns them into messages. Messages from the server
 * enter through the Apply overloads, where Learn decides whether a block is written into the world
 * by Write or only remembered. Write raises _isWriting, so that Note does not queue the server's
 * own changes for sending. Subscriptions run beside this: a column that waits in _diffTimeouts is
 * released by its differences, by ReleaseLate or by a lost link.
 */
#include "network/modes/ServerWorld.h"

#include <algorithm>

#include "engine/base/FlagScope.h"
#include "entities/drops/DropableItem.h"
#include "entities/drops/ItemHelper.h"
#include "helpers/values/Conversions.h"
#include "kitlo/Utils.h"
#include "mechanics/containers/Chest.h"
#include "network/modes/IMultiplayerClient.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IDropManager.h"
#include "world/BlockChangedData.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"
#include "world/WorldBounds.h"
#include "world/tiles/BaseTileEntityManager.h"
#include "world/tiles/TileEntityManager.h"

namespace Qel::Quarvo {

using KitloCore::MinigameBlock;
using KitloCore::MinigameTileEntityData;
using KitloCore::SetBlockMessage;
using KitloCore::UpdateChestMessage;

namespace {

constexpr int64_t THE_SERVER = 0;  // the user id of changes by the server itself

KitloCore::MinigameBlockData ToRecord(BlockData b) {  // ghosts of building plans count as air
  return {.ItemId = uint8_t(b.ItemId()),
          .StateData = b.StateData(),
          .DecorId = b.DecorId(),
          .HeightWidth = b.HeightWidth(),
          .DirectionsFalling = b.DirectionsFalling(),
          .AdditionalData = b.AdditionalData(),
          .ExtraData = b.ExtraData(),
          .ContentData = b.ContentData()};
}

}  // namespace

// Guards the handlers below, since a place in a message can be any number. A height of
// Chunk::SIZE_Y is already outside.
bool ServerWorld::IsPlace(DimensionType dimension, Vector3i place) {
  return (dimension == DimensionType::Upper || dimension == DimensionType::Nether) && WorldBounds::Contain(place) &&
         place.y >= 0 && place.y < Chunk::SIZE_Y;
}

// --- Columns

void ServerWorld::Subscribe(const Chunk2i& column) {
  // While the link is lost nothing is asked and no column starts to wait. SubscribeAll makes up
  // for it with all loaded columns.
  if (_isLinkLost) return;
  const Chunk* chunk = _container.World()->GetChunk(column);
  // A column that waits already keeps its first tick, so asking again does not prolong the wait. A
  // lit column is subscribed too, but does not wait.
  if (!chunk || !chunk->State().IsHasLight()) _diffTimeouts.try_emplace(column, _container.VantorEvents()->Time());
  _client.AddSubscription(UserId, column);
}

void ServerWorld::SubscribeAll() {
  // Must come before the loop, because Subscribe returns at once while the flag is set.
  _isLinkLost = false;
  ClearDiffTimeouts();
  _client.ClearSubscriptions();
  for (const Chunk2i& column : _container.World()->GetAllChunksPos()) Subscribe(column);
}

void ServerWorld::ReleaseAll() {
  _isLinkLost = true;
  ClearDiffTimeouts();
  _container.World()->OnWantedChanged();
}

void ServerWorld::ReleaseLate(int64_t tick) {
  // The limit itself still counts as waiting: a column that waits since tick 500 is kept at tick
  // 600 and released at 601.
  const auto isLate = [tick](const auto& column) { return tick - column.second > DiffTimeout; };
  if (std::erase_if(_diffTimeouts, isLate) > 0) _container.World()->OnWantedChanged();
}

void ServerWorld::UpdateChunkState(const Chunk2i& column) {
  // Differences for a column that no longer waits, such as one released late, change blocks but do
  // not make the world reconsider its columns.
  if (!IsAwaiting(column)) return;
  RemoveDiffTimeout(column);
  _container.World()->OnWantedChanged();
}

void ServerWorld::OnChunkDisposed(const Chunk& column) {
  // Has to run before _land is erased: SendChanges looks up the generated blocks there, and would
  // create the entry of this column anew.
  SendChanges();  // the column may have changes that were not sent
  RemoveDiffTimeout(column.WorldPos());
  _land.erase(column.WorldPos());
  _client.RemoveSubscription(UserId, column.WorldPos());
}

void ServerWorld::Apply(const KitloCore::ChunkDiffMessage& diff) {
  // The filter packs the x and z of the column into one 64-bit number.
  const auto [x, z] = KitloCore::LongToDoubleInt(diff.Filter);
  const Chunk2i column(x, z, diff.Dimension);
  ApplyBlockDiff(diff, column);
  ApplyItemDiff(column.Dimension, diff.Items);
  // The server's list goes in first, and the unconfirmed changes are laid over it. ApplyBlockDiff
  // has run by then, so the front of each such entry already holds the block that the diff named
  // for it.
  Changes.Update(diff.Dimension, diff.Blocks, diff.Items);
  for (const auto& [place, known] : _changedBlocks)  // changes that the server does not know yet
    if (place.Dim == column.Dimension && BlockHelper::WorldToChunkPosition(place.Pos) == column.Pos)
      Changes.SetBlock(place.Pos, MinigameBlock{.BlockData = ToRecord(known.front())},
                       {.BlockData = ToRecord(known.back())}, place.Dim);
}

void ServerWorld::ApplyBlockDiff(const KitloCore::ChunkDiffMessage& diff, const Chunk2i& column) {
  // Without the column nothing is written, and its wait does not end here either. The loop over
  // _land below works on a copy, because Write and Note add to the same map while it runs.
  if (!_container.World()->GetChunk(column)) return;
  // Changes that this device shows, but the server does not name, are undone.
  if (const auto land = _land.find(column); land != _land.end())
    for (const auto& [place, block] : std::unordered_map(land->second))
      if (!diff.Blocks.contains(place)) Learn({place, column.Dimension}, block);
  for (const auto& [place, state] : diff.Blocks) {
    // A cell of another column is skipped, so that a diff changes only the column it is for.
    if (!IsPlace(column.Dimension, place) || BlockHelper::WorldToChunkPosition(place) != column.Pos) continue;
    const Key key(place, column.Dimension);
    if (state.CurrentBlock.BlockData) Learn(key, BlockData(*state.CurrentBlock.BlockData));
    SetContents(key, state.CurrentBlock.TileEntityData);
  }
  // Comes last, so that the column is released for lighting with the server's blocks in it.
  UpdateChunkState(column);
}

// Drops the items of a column, except those that lie there already.
void ServerWorld::ApplyItemDiff(DimensionType dimension, const KitloCore::DroppedItems& items) {
  IDropManager& drops = *_container.DropManager();
  for (const auto& [guid, lying] : items) {
    // The guid identifies a drop, so a diff that comes again after a new greeting does not double
    // the items on the ground.
    const ItemPtr item =
        IsPlace(dimension, lying.first) && !drops.GetItem(guid) ? Helper::ToItem(lying.second) : nullptr;
    if (item) drops.Drop(dimension, ToV3(lying.first), item, DropType::InstantPlace, guid);
  }
}

// --- Blocks

void ServerWorld::Write(const Key& place, BlockData block) {
  const BlockDataPosition cell = _container.World()->GetBlockDataPosition(place.Dim, place.Pos);
  if (!cell.Chunk) return;
  const BlockData before = cell.BlockData();
  // An equal block ends here, without an event and without an entry in _land.
  if (before == block) return;
  const Engine::FlagScope writing(_isWriting);
  // Only the first change of a cell is entered, so the generated block survives later ones: after
  // grass, stone, dirt the entry is still grass.
  _land[cell.Chunk->WorldPos()].try_emplace(place.Pos, before);
  ITileEntityManager* contents = _container.TileEntityManager();
  // When both kinds keep the same contents, for example as a chest becomes half of a large one,
  // the entity is neither removed nor created anew, and the items stay.
  const bool isOtherKind = !TileEntityManager::KeepsContents(before.ItemId(), block.ItemId());
  BaseTileEntityManager* old = contents && isOtherKind ? contents->GetTileEntityManager(before.ItemId()) : nullptr;
  cell.Chunk->SetBlock(cell.InChunkPos, block, true);
  // The old entity goes before the new one is registered, since both belong to the same place.
  if (old) old->UnregisterEntity(place.Dim, place.Pos);  // the other half of a door stays until the server tells of it
  if (contents && isOtherKind && block.ItemId() != ItemId::Air)
    contents->RegisterTileEntity(place.Dim, block.ItemId(), place.Pos, "");
  _container.World()->RiseOnBlockChanged(BlockChangedDataItem(cell, before, block), false, false);
}

void ServerWorld::Learn(const Key& place, BlockData block) {
  const auto own = _changedBlocks.find(place);
  const auto unsent = std::ranges::find(_unsent, place, &std::pair<Key, BlockData>::first);
  // With a sent change pending, only the server's block at the front is replaced. If {stone, dirt}
  // is known and another player puts sand, the entry becomes {sand, dirt} and the cell still shows
  // dirt. For an unsent change the old block is replaced, which SendChanges later takes as the
  // front. The world is written only if neither exists.
  if (own != _changedBlocks.end())
    own->second.front() = block;
  else if (unsent != _unsent.end())
    unsent->second = block;
  else
    Write(place, block);
}

void ServerWorld::Note(const BlockChangedData& changes) {
  for (const BlockChangedDataItem& change : changes) {
    const Key key(change.WorldBlockPos, change.Dimension);
    if (_isWriting)  // these changes came from the server, which needs no copy of them
      _land[BlockHelper::WorldToChunk2iPosition(key.Pos, key.Dim)].try_emplace(key.Pos, change.OldData);
    else if (std::ranges::find(_unsent, key, &std::pair<Key, BlockData>::first) == _unsent.end())
      _unsent.emplace_back(key, change.OldData);
  }
}

void ServerWorld::SendChanges() {
  // The list is emptied before the loop, so changes noted meanwhile wait for the next call instead
  // of disturbing the iteration.
  for (const auto& [place, before] : std::exchange(_unsent, {})) {
    const BlockDataPosition cell = _container.World()->GetBlockDataPosition(place.Dim, place.Pos);
    const BlockData block = cell.BlockData();
    // A cell that has its old block again needs no message.
    if (!cell.Chunk || block == before) continue;
    // Takes the generated block if it is known. Otherwise this is the first change of the cell,
    // and its old block is entered as the generated one.
    const BlockData land = _land[cell.Chunk->WorldPos()].try_emplace(place.Pos, before).first->second;
    SetBlockMessage message{.UserId = UserId, .Dimension = place.Dim, .WorldPos = place.Pos};
    message.CurrentBlock = {.WorldPos = place.Pos, .BlockData = ToRecord(block)};
    MinigameBlock listed;  // a chest of the map is listed for its contents alone
    const bool isListed = Changes.ContainsBlock(place.Pos, place.Dim, &listed);
    // Of a chest that becomes half of a large one, the server knows the contents better: others may just fill it.
    if (!isListed || !TileEntityManager::KeepsContents(before.ItemId(), block.ItemId()))
      message.CurrentBlock.TileEntityData = GetTileEntityData(place, block.ItemId());
    // The generated block goes along only if the list holds no differing block for this cell. On
    // grass, the first change to stone carries grass as reference. A following change to dirt
    // carries none, because the listed stone already differs from grass.
    if (!isListed || !listed.BlockData || *listed.BlockData == ToRecord(land))
      message.ReferenceBlock = MinigameBlock{.WorldPos = place.Pos, .BlockData = ToRecord(land)};
    Changes.SetBlock(place.Pos, message.ReferenceBlock, message.CurrentBlock, place.Dim);
    std::vector<BlockData>& known = _changedBlocks[place];
    // An entry gets the server's block once and then every sent one, so it has at least two
    // elements from here on. Grass changed to stone and then to dirt gives {grass, stone, dirt}.
    if (known.empty()) known.push_back(before);
    known.push_back(block);
    _client.AddGlobalMessageToSendQueue(message.Serialize(IMultiplayerClient::Version));
  }
}

void ServerWorld::Apply(const SetBlockMessage& message) {
  if (!IsPlace(message.Dimension, message.WorldPos)) return;
  const Key key(message.WorldPos, message.Dimension);
  const auto own = _changedBlocks.find(key);
  const bool isOwn = message.UserId == UserId;
  if (const auto& current = message.CurrentBlock.BlockData) {
    const BlockData block(*current);
    // The server's word ends both pending lists for the cell before Write, so a confirmation that
    // still arrives is not matched with an old entry.
    if (message.UserId == THE_SERVER) {
      if (own != _changedBlocks.end()) _changedBlocks.erase(own);
      std::erase_if(_unsent, [&](const auto& change) { return change.first == key; });
      Write(key, block);
    } else if (!isOwn || own == _changedBlocks.end()) {
      // Also takes an own change that is no longer pending, for instance after
      // ClearUnsuccessfulBlockChanges: it has been accepted after all, and is treated like
      // anyone's.
      Learn(key, block);
    } else if (std::vector<BlockData>& known = own->second; known[1] == block) {
      // Confirmations are matched with the oldest sent block, at index 1. With {grass, stone,
      // dirt}, a confirmed stone leaves {stone, dirt}, and a confirmed dirt then removes the
      // entry. The world is not written, since it shows the newest block already. A block that
      // does not match leaves the entry as it is.
      known.size() == 2 ? void(_changedBlocks.erase(own)) : void(known.erase(known.begin()));
    }
  }
  // Of two who write on a sign at the same time the later one counts, as the server has heard them.
  if (!isOwn || !message.CurrentBlock.BlockData) SetContents(key, message.CurrentBlock.TileEntityData);
  // An own block change was entered in Changes when it was sent.
  if (isOwn) return;
  Changes.SetBlock(message.WorldPos, message.ReferenceBlock, message.CurrentBlock, message.Dimension);
}

void ServerWorld::ClearUnsuccessfulBlockChanges() {
  // Unsent changes join the sent ones. Where a cell has both, the front of the sent entry stays,
  // because the old block of the unsent change is itself unconfirmed.
  for (const auto& [place, before] : std::exchange(_unsent, {}))
    if (std::vector<BlockData>& known = _changedBlocks[place]; known.empty()) known.push_back(before);
  // The map is emptied first, and Write is used rather than Learn, which would only remember a
  // block for a pending cell.
  for (const auto& [place, known] : std::exchange(_changedBlocks, {})) Write(place, known.front());
}

// --- Contents

std::optional<MinigameTileEntityData> ServerWorld::GetTileEntityData(const Key& place, ItemId kind) const {
  // Gives nothing if the world has no entity managers or this kind of block has no contents, so
  // the message then goes without them.
  ITileEntityManager* contents = _container.TileEntityManager();
  BaseTileEntityManager* manager = contents ? contents->GetTileEntityManager(kind) : nullptr;
  return manager ? manager->GetMinigameData(place.Dim, place.Pos) : std::nullopt;
}

void ServerWorld::SetContents(const Key& place, const std::optional<MinigameTileEntityData>& data) {
  ITileEntityManager* contents = data ? _container.TileEntityManager() : nullptr;
  BaseTileEntityManager* manager = contents ? contents->GetTileEntityManager(ItemId(data->ItemId)) : nullptr;
  const ItemId there = _container.World()->GetBlock(place.Dim, place.Pos).ItemId();
  // The managers are compared instead of the item ids, so kinds that share a manager accept each
  // other's contents.
  if (manager && manager == contents->GetTileEntityManager(there))  // the player may have dug the block meanwhile
    manager->SetMinigameData(place.Dim, place.Pos, *data);
}

void ServerWorld::Send(const TileOperation& done) {
  const ItemId kind = _container.World()->GetBlock(done.Dimension, done.WorldPos).ItemId();
  if (done.Kind == TileEntityType::Sign) {
    // The text of a sign travels as a block change without a block, so the receiver sets the
    // contents and leaves the block alone.
    SetBlockMessage message{.UserId = UserId, .Dimension = done.Dimension, .WorldPos = done.WorldPos};
    message.CurrentBlock = {.WorldPos = done.WorldPos,
                            .TileEntityData = GetTileEntityData({done.WorldPos, done.Dimension}, kind)};
    return _client.AddGlobalMessageToSendQueue(message.Serialize(IMultiplayerClient::Version));
  }
  const auto event = BackpackEventType(done.EventType);
  // Only single movements in a plain chest are sent. Kind is what the block is now, so a chest
  // that was removed meanwhile sends nothing.
  if (done.Kind != TileEntityType::Chest || kind != ItemId::Chest || !done.Item || event == BackpackEventType::Update)
    return;
  using enum UpdateChestMessage::OperationType;
  KitloCore::MinigameItem moved = Helper::ToMinigameItem(*done.Item);
  // Count and slot come from the operation, not from the item: they tell how much was moved and
  // where.
  moved.SetStackCount(done.Count);
  moved.SetBackpackId(done.Slot);
  _client.AddGlobalMessageToSendQueue(UpdateChestMessage{
      .UserId = UserId,
      .WorldPos = done.WorldPos,
      .Dimension = done.Dimension,
      .Operation = event == BackpackEventType::Add ? Add : Remove,
      .Items = {std::move(moved)}}.Serialize(IMultiplayerClient::Version));
}

void ServerWorld::Apply(const UpdateChestMessage& message) {
  using enum UpdateChestMessage::OperationType;
  Chest* chest = IsPlace(message.Dimension, message.WorldPos) && _container.TileEntityManager()
                     ? _container.TileEntityManager()->GetChest(message.Dimension, message.WorldPos)
                     : nullptr;
  // Add and Remove read the first item and need one. A Refill may be empty and then just clears
  // the chest.
  if (!chest || (message.Operation != Refill && message.Items.empty())) return;
  const auto add = [chest](const KitloCore::MinigameItem& item) {
    chest->AddByIndex(Helper::ToItem(item), item.StackCount(), item.BackpackId(), false);
  };
  if (message.Operation == Add) add(message.Items.front());
  if (message.Operation == Remove)
    chest->RemoveByIndex(message.Items.front().BackpackId(), message.Items.front().StackCount(), false);
  if (message.Operation != Refill) return;
  // A Refill replaces the whole content, so what lies there must go before the items are put into
  // their slots.
  chest->Clear(false);
  std::ranges::for_each(message.Items, add);
}

}  // namespace Qel::Quarvo
