#include "network/sync/TileEntityCallbacks.h"

#include <algorithm>

#include "network/session/Peer2PeerManager.h"
#include "persistence/columns/TileEntitySerializerExtensions.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IGenerator.h"
#include "world/Chunk.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"
#include "world/records/DataMapper.h"
#include "world/tiles/BaseTileEntityManager.h"

namespace Qel::Quarvo {

namespace {

Chunk2i ColumnOf(Vector3i place) { return {place.x & ~15, place.z & ~15, DimensionType::Upper}; }

}  // namespace

TileEntityCallbacks::TileEntityCallbacks(Peer2PeerManager& manager) : _manager(manager) {
  manager.Network().RegisterEventListeners<UpdateTileEntityEvent, ResponseTileEvent, RequestTileEvent>(this);
}

void TileEntityCallbacks::Begin() {
  const IServiceLocator& container = _manager.Container();
  _subscriptions.Add<&TileEntityCallbacks::OnOperationDone>(container.TileEntityManager()->OperationDone, this);
  _subscriptions.Add<&TileEntityCallbacks::OnTick>(container.VantorEvents()->OnTick, this);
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
  if (container.World()->GetChunk(ColumnOf(evnt.WorldPos))) return Repeat(evnt);
  if (_manager.IsGuest() && container.Generator()->IsAwaited(ColumnOf(evnt.WorldPos)))
    _waiting[ColumnOf(evnt.WorldPos)].push_back(evnt);
}

void TileEntityCallbacks::Repeat(const UpdateTileEntityEvent& evnt) {
  const ItemPtr item = DataMapper::Convert(evnt.Item);
  const bool isSound = !item || (item->StackCount() >= 1 && item->StackCount() <= item->MaxStackCount() &&
                                 evnt.Count <= item->MaxStackCount());
  if (!isSound) return;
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
}

void TileEntityCallbacks::OnTick(int64_t) {
  for (const Vector3i place : std::exchange(_unsure, {})) SendTileResponse(place, 0);
  const IServiceLocator& container = _manager.Container();
  for (auto entry = _waiting.begin(); entry != _waiting.end();) {
    const bool isThere = container.World()->GetChunk(entry->first);
    if (!isThere && container.Generator()->IsAwaited(entry->first)) {
      ++entry;
      continue;
    }
    const auto events = std::move(entry->second);
    entry = _waiting.erase(entry);
    if (isThere)
      for (const UpdateTileEntityEvent& evnt : events) Repeat(evnt);
  }
}

// --- Whole contents

void TileEntityCallbacks::SendTileResponse(Vector3i place, int64_t receiver) {
  const IServiceLocator& container = _manager.Container();
  const Chunk* chunk = container.World()->GetChunk(ColumnOf(place));
  if (!chunk) return;
  std::vector<TileEntityRecord> records;
  container.TileEntityManager()->Save(chunk->WorldPos(), records);
  std::erase_if(records, [&](const TileEntityRecord& record) { return record.Place() != place; });
  auto evnt = receiver ? ResponseTileEvent::Create(receiver) : ResponseTileEvent::Create(GlobalTargets::AllClients);
  evnt.X = place.x;
  evnt.Y = place.y;
  evnt.Z = place.z;
  ByteWriter data;
  data.Write(int32_t(records.size()));
  for (const TileEntityRecord& record : records) {
    data(int16_t(record.Block), int32_t(record.Payload.size()));
    data.WriteBytes(record.Payload);
  }
  evnt.TileData = data.Take();
  evnt.Send(_manager.Network());
}

// A guest takes the host's word for his own; the host a guest's only where he has nothing himself.
void TileEntityCallbacks::OnEvent(ResponseTileEvent& evnt) {
  const IServiceLocator& container = _manager.Container();
  const Vector3i place(evnt.X, evnt.Y, evnt.Z);
  const bool isFromHost = evnt.RaisedBy == _manager.Network().HostId();
  if (!container.GameInjected() || !isFromHost || _manager.IsHost() || !container.World()->GetChunk(ColumnOf(place)))
    return;
  ByteReader in(evnt.TileData);
  std::vector<TileEntityRecord> records;
  TileEntitySerializerExtensions::DeserializeTileEntities(in, ColumnOf(place), records);
  ITileEntityManager& hub = *container.TileEntityManager();
  for (const TileEntityRecord& record : records) {
    BaseTileEntityManager* manager = hub.GetTileEntityManager(record.Block);
    if (!manager || record.Place() != place) continue;
    manager->UnregisterEntity(DimensionType::Upper, place);
    hub.Load(DimensionType::Upper, record);
  }
}

void TileEntityCallbacks::OnEvent(RequestTileEvent& evnt) {
  if (_manager.IsHost() && _manager.Container().GameInjected())
    SendTileResponse({evnt.X, evnt.Y, evnt.Z}, evnt.RaisedBy);
}

}  // namespace Qel::Quarvo
