/*
 * Exchanges the whole contents of single blocks between devices, as a request and an answer. A
 * sent request stays in _asked until an answer for its place comes or its time runs out, and
 * NoteChange marks it as old if somebody other than the one asked changes the block meanwhile. An
 * answer is read into the world once its column is loaded; the host otherwise stores its bytes
 * with the saved changes, where SerializeTile finds them. On a guest, _own links his own changes
 * to the host's answers: NoteOwnChange sets the time, an answer makes the entry unsure, and
 * AskAgain then sends one more request.
 */
#include "network/sync/TileEventController.h"

#include "engine/frame/Time.h"
#include "network/session/GlobalCallbacks.h"
#include "network/session/Peer2PeerManager.h"
#include "network/sync/Authors.h"
#include "persistence/columns/TileEntitySerializerExtensions.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/records/DiffController.h"
#include "world/Chunk.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"
#include "world/tiles/BaseTileEntityManager.h"

namespace Qel::Quarvo {

TileEventController::TileEventController(Peer2PeerManager& manager) : _manager(manager) {
  manager.Network().RegisterEventListeners<ResponseTileEvent, RequestTileEvent>(this);
}

bool TileEventController::SendTileRequest(Vector3i position, ItemId itemId, int64_t receiver) {
  const double now = Engine::Time::Real();
  // Questions past their time go first, so that a lost answer does not block its place for good.
  std::erase_if(_asked, [now](const auto& entry) { return entry.second.Until < now; });
  // An open question keeps its receiver and its time. If it went to guest 5 and guest 7 is to be
  // asked now, it only becomes old, and the answer of 5 leads to a new question.
  if (!_asked.try_emplace(position, Question{receiver, now + LONGEST_ANSWER}).second) {
    NoteChange(position, receiver);
    return false;
  }
  auto evnt = RequestTileEvent::Create(receiver);
  evnt.X = position.x;
  evnt.Y = position.y;
  evnt.Z = position.z;
  evnt.ItemId = itemId;
  evnt.Send(_manager.Network());
  return true;
}

void TileEventController::NoteChange(Vector3i position, int64_t by) {
  const auto asked = _asked.find(position);
  if (asked != _asked.end() && asked->second.Receiver != by) asked->second.IsOld = true;
}

// A further change starts the pause of AskAgain anew but leaves IsUnsure as it was.
void TileEventController::NoteOwnChange(Vector3i position) { _own[position].Time = Engine::Time::Real(); }

void TileEventController::AskAgain() {
  constexpr double PAUSE = 0.5;  // s; the answer would again lack what he moves meanwhile
  const double now = Engine::Time::Real();
  // The condition also sends: an entry goes once its question is out, and stays for the next call
  // while an earlier one is open. After a change at 10.0 s and an answer at 10.2 s, the question
  // goes out from 10.5 s on.
  std::erase_if(_own, [&](const auto& entry) {
    const auto& [position, change] = entry;
    if (now - change.Time > Authors::LONG_MEMORY) return true;  // the host has heard of it
    return change.IsUnsure && now - change.Time >= PAUSE &&
           SendTileRequest(position, ItemId::Air, _manager.Network().HostId());
  });
}

void TileEventController::SendTileResponse(Vector3i position, int64_t receiver) {
  const std::vector<uint8_t> data = SerializeTile(position);
  // A loaded column gives at least the number of records, even if that is 0, so contents that have
  // gone are still answered.
  if (data.empty()) return;
  auto evnt = receiver ? ResponseTileEvent::Create(receiver) : ResponseTileEvent::Create(GlobalTargets::AllClients);
  evnt.X = position.x;
  evnt.Y = position.y;
  evnt.Z = position.z;
  evnt.TileData = data;
  evnt.Send(_manager.Network());
}

// Where the column is not loaded, what a guest has sent for it counts. Empty: there is neither.
std::vector<uint8_t> TileEventController::SerializeTile(Vector3i position) const {
  const IServiceLocator& container = _manager.Container();
  const Chunk* chunk = container.World()->GetChunk(DimensionType::Upper, position);
  if (!chunk) {
    const std::vector<uint8_t>* sent = container.GameData()->Diffs->FindTile(position);
    return sent ? *sent : std::vector<uint8_t>();
  }
  std::vector<TileEntityRecord> records;
  // Save gives the records of the whole column, of which only those of this place are kept.
  container.TileEntityManager()->Save(chunk->WorldPos(), records);
  std::erase_if(records, [&](const TileEntityRecord& record) { return record.Place() != position; });
  ByteWriter data;
  data.Write(int32_t(records.size()));
  for (const TileEntityRecord& record : records) {
    data(int16_t(record.Block), int32_t(record.Payload.size()));
    data.WriteBytes(record.Payload);
  }
  return data.Take();
}

// Sends the contents of a block. The host asks for them if he has none for a block that a guest has used, and guests
// ask the host if their copy differs.
void TileEventController::OnEvent(RequestTileEvent& evnt) {
  const bool isSound = _manager.IsHost() || evnt.RaisedBy == _manager.Network().HostId();
  if (isSound && _manager.Container().GameInjected()) SendTileResponse({evnt.X, evnt.Y, evnt.Z}, evnt.RaisedBy);
}

void TileEventController::OnEvent(ResponseTileEvent& evnt) {
  if (!_manager.Container().GameInjected()) return;
  const Vector3i place(evnt.X, evnt.Y, evnt.Z);
  // The question must be taken out before the host asks again below, or SendTileRequest would find
  // it open and send nothing.
  const auto question = _asked.extract(place);
  const bool isAsked = question && question.mapped().Receiver == evnt.RaisedBy;
  // The host takes only what he has asked this guest for, while a guest also takes what the host
  // sends unasked.
  if (_manager.IsHost() ? !isAsked || evnt.TileData.size() > LARGEST : evnt.RaisedBy != _manager.Network().HostId())
    return;
  // The answer has all that this guest has done, but may lack what somebody else has done since the question.
  if (_manager.IsHost() && question.mapped().IsOld) {
    SendTileRequest(place, ItemId::Air, evnt.RaisedBy);
    return;
  }
  if (const auto own = _own.find(place); own != _own.end()) own->second.IsUnsure = true;
  const Chunk2i column(place.x & ~15, place.z & ~15, DimensionType::Upper);
  const bool isNear = _manager.Rpc()->Chunk.WhenLoaded(
      column, [this, column, place, data = evnt.TileData] { DeserializeTile(column, place, data); });
  if (!isNear && _manager.IsHost()) _manager.Container().GameData()->Diffs->AddTile(place, evnt.TileData);
}

void TileEventController::DeserializeTile(const Chunk2i& column, Vector3i place, std::span<const uint8_t> data) {
  ByteReader in(data);
  std::vector<TileEntityRecord> records;
  TileEntitySerializerExtensions::DeserializeTileEntities(in, column, records);
  ITileEntityManager& hub = *_manager.Container().TileEntityManager();
  for (const TileEntityRecord& record : records) {
    BaseTileEntityManager* manager = hub.GetTileEntityManager(record.Block);
    if (!manager || record.Place() != place) continue;
    // Replace is for a place that already has an entity, Load for one that has none yet.
    if (manager->GetEntity(DimensionType::Upper, place))
      hub.Replace(DimensionType::Upper, record);
    else
      hub.Load(DimensionType::Upper, record);
  }
}

}  // namespace Qel::Quarvo
