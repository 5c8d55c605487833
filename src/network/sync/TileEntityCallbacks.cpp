#include "network/sync/TileEntityCallbacks.h"

#include <algorithm>

#include "items/ItemSet.h"
#include "network/session/GlobalCallbacks.h"
#include "network/session/Peer2PeerManager.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"
#include "world/records/DataMapper.h"
#include "world/tiles/BaseTileEntityManager.h"

namespace Qel::Quarvo {

TileEntityCallbacks::TileEntityCallbacks(Peer2PeerManager& manager) : _manager(manager) {
  manager.Network().RegisterEventListener<UpdateTileEntityEvent>(this);
}

void TileEntityCallbacks::Begin() {
  const IServiceLocator& container = _manager.Container();
  _subscriptions.Add<&TileEntityCallbacks::OnOperationDone>(container.TileEntityManager()->OperationDone, this);
  _subscriptions.Add<&TileEntityCallbacks::OnTick>(container.VantorEvents()->OnTick, this);
  if (_manager.IsHost()) _subscriptions.Add<&TileEntityCallbacks::OnBlocks>(container.World()->WorldChangeSent, this);
}

// A furnace has gone out. The host sends its contents again, because each device smelts by itself, and a slow
// connection may have lost the last piece.
void TileEntityCallbacks::OnBlocks(const BlockChangedData& changes) {
  for (const BlockChangedDataItem& change : changes)
    if (change.OldData.ItemId() == ItemId::Burning_Furnace && change.NewData.ItemId() == ItemId::Furnace &&
        change.Dimension == DimensionType::Upper)
      _unsure.insert(change.WorldBlockPos);
}

void TileEntityCallbacks::OnOperationDone(const TileOperation& operation) {
  if (operation.Dimension != DimensionType::Upper) return;
  if (_manager.IsHost() && _authors.HasCrossed(operation.WorldPos, _manager.Network().ConnectionId()))
    _unsure.insert(operation.WorldPos);
  auto evnt = UpdateTileEntityEvent::Create(GlobalTargets::Others);
  evnt.WorldPos = operation.WorldPos;
  evnt.TileEntityType = int32_t(operation.Kind);
  evnt.EventType = operation.EventType;
  evnt.Item = DataMapper::Convert(operation.Item);
  if (operation.Item) evnt.Item.BackpackId = operation.Slot;
  evnt.Count = operation.Count;
  evnt.ItemName = operation.Text;
  evnt.Send(_manager.Network());
}

void TileEntityCallbacks::OnEvent(UpdateTileEntityEvent& evnt) {
  const IServiceLocator& container = _manager.Container();
  if (!container.GameInjected() || evnt.ItemName.size() > LONGEST_TEXT) return;
  if (_manager.IsHost() && !_budgets.Spend(evnt.RaisedBy, 1)) return;
  const Chunk2i column(evnt.WorldPos.x & ~15, evnt.WorldPos.z & ~15, DimensionType::Upper);
  // The host may have packed a column that is on its way to a guest before or after this change. Repeating it could
  // double a stack, so the guest asks for the contents then.
  const bool isUnsure = _manager.IsGuest() && !container.World()->GetChunk(column);
  const bool isComing = _manager.Rpc()->Chunk.WhenLoaded(
      column, [this, evnt, isUnsure] { isUnsure ? AskHost(evnt.WorldPos) : Repeat(evnt); });
  // The host keeps the whole contents for a column that he does not load.
  if (!isComing && _manager.IsHost())
    _manager.Helper().SendTileEntityRequest(evnt.WorldPos, ItemId::Air, evnt.RaisedBy);
}

void TileEntityCallbacks::AskHost(Vector3i place) {
  const ItemId block = _manager.Container().World()->GetBlock(DimensionType::Upper, place).ItemId();
  _manager.Helper().SendTileEntityRequest(place, block, _manager.Network().HostId());
}

void TileEntityCallbacks::Repeat(const UpdateTileEntityEvent& evnt) {
  const ItemId id = evnt.Item.ItemId;
  const bool isAnswered =
      id == ItemId::Void || id == ItemId::Air || id == ItemId::Furniture;  // such items need no check
  if (!isAnswered && !ItemSet::HasItem(id, evnt.Item.DecorId, evnt.Item.PotionLvl)) return;
  const ItemPtr item = DataMapper::Convert(evnt.Item);
  const bool isOfStack = TileEntityType(evnt.TileEntityType) != TileEntityType::Cauldron;  // else the count of portions
  const bool isSound = !item || (item->StackCount() >= 1 && item->StackCount() <= item->MaxStackCount() &&
                                 (!isOfStack || evnt.Count <= item->MaxStackCount()));
  if (!isSound) return;
  const ItemId block = _manager.Container().World()->GetBlock(DimensionType::Upper, evnt.WorldPos).ItemId();
  if (_manager.IsHost()) {
    BaseTileEntityManager* held = _manager.Container().TileEntityManager()->GetTileEntityManager(block);
    if (held && !held->GetEntity(DimensionType::Upper, evnt.WorldPos))
      return _manager.Helper().SendTileEntityRequest(evnt.WorldPos, block, evnt.RaisedBy);
  }
  const bool isSame = _manager.Container().TileEntityManager()->Repeat({.Dimension = DimensionType::Upper,
                                                                        .WorldPos = evnt.WorldPos,
                                                                        .Kind = TileEntityType(evnt.TileEntityType),
                                                                        .EventType = evnt.EventType,
                                                                        .Item = item,
                                                                        .Count = evnt.Count,
                                                                        .Slot = item ? evnt.Item.BackpackId : -1,
                                                                        .Text = evnt.ItemName});
  if (_manager.IsHost() && (_authors.HasCrossed(evnt.WorldPos, evnt.RaisedBy) || !isSame))
    _unsure.insert(evnt.WorldPos);
  if (_manager.IsGuest() && !isSame) AskHost(evnt.WorldPos);
}

// Sends the contents whose copies may differ to all guests. Counts as a change by the host, because changes that a
// guest makes before he gets the copy are lost on his device.
void TileEntityCallbacks::SendUnsure() {
  for (const Vector3i place : std::exchange(_unsure, {})) {
    _manager.Helper().SendTileEntity(place, 0);
    _authors.HasCrossed(place, _manager.Network().ConnectionId());
  }
}

void TileEntityCallbacks::OnTick(int64_t tick) {
  constexpr int PAUSE = 10;  // ticks, so that few changes cross with a copy
  if (tick % PAUSE == 0) SendUnsure();
}

}  // namespace Qel::Quarvo
