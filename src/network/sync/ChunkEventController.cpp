#include "network/sync/ChunkEventController.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "core/DebugQel.h"
#include "core/jobs/ThreadProcessor.h"
#include "core/jobs/ThreadProcessorExtentions.h"
#include "helpers/game/PlayerCodes.h"
#include "helpers/values/Conversions.h"
#include "kitlo/records/PlayerData.h"
#include "network/session/Peer2PeerManager.h"
#include "network/sync/EntityCallbacks.h"
#include "persistence/ISavedColumn.h"
#include "persistence/columns/ColumnRecords.h"
#include "persistence/columns/SafeChunkSerializer.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IGenerator.h"
#include "shell/ports/ISaveManager.h"
#include "world/BlockHelper.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Core::DebugQel::LogCategory;

namespace {

// A column that a guest has received from the host.
class ReceivedColumn final : public ISavedColumn {
 public:
  ReceivedColumn(const Chunk2i& place, std::span<const uint8_t> file)
      : _place(place), _file(file.begin(), file.end()) {}

  SerializationResult Load(NewColumn& column) const override {
    column = SafeChunkSerializer::Deserialize(_file, _place);
    // Items on the ground are left out, because each device has its own.
    auto* living = dynamic_cast<LivingRecords*>(column.Records.get());
    if (living && living->Records && !living->Records->Items.empty()) {
      auto records = std::make_shared<ColumnRecords>(*living->Records);
      records->Items.clear();
      living->Records = std::move(records);
    }
    return SerializationResult::Success;
  }
  std::vector<uint8_t> File() const override { return _file; }

 private:
  const Chunk2i _place;
  const std::vector<uint8_t> _file;
};

Chunk2i ColumnOf(Engine::Vec3 place) {
  return {int(std::floor(place.x / 16)) * 16, int(std::floor(place.z / 16)) * 16, DimensionType::Upper};
}

}  // namespace

bool ChunkEventController::CreateAndSendChunkTask::operator<(const CreateAndSendChunkTask& other) const {
  const auto key = [](const CreateAndSendChunkTask& task) {
    return std::tuple(task.ConnectionId, task.ChunkPos.Pos.x, task.ChunkPos.Pos.z);
  };
  return key(*this) < key(other);
}

ChunkEventController::~ChunkEventController() {
  _subscriptions.Clear();
  for (auto& [_, guest] : _guests) Release(guest);
  IGenerator* generator = _manager.Container().Generator();
  if (!generator) return;
  _groups.Clear(*generator);
  for (const auto& [place, _] : _waiting)
    if (generator->IsHeld(place)) generator->ClearDontDestroyChunks(std::span(&place, 1));
}

// --- What waits for a column

void ChunkEventController::Begin() {
  _subscriptions.Add<&ChunkEventController::RunWaiting>(_manager.Container().VantorEvents()->OnTick, this);
}

// A guest has asked for the column, or the host loads it because a guest is near.
bool ChunkEventController::IsComing(const Chunk2i& place) const {
  const IGenerator& generator = *_manager.Container().Generator();
  return _manager.IsHost() ? generator.IsHeld(place) && generator.IsWanted(place) : generator.IsAwaited(place);
}

bool ChunkEventController::WhenLoaded(const Chunk2i& place, std::function<void()> act) {
  const IServiceLocator& container = _manager.Container();
  if (!_waiting.contains(place)) {
    if (container.World()->GetChunk(place)) {
      act();
      return true;
    }
    if (!IsComing(place)) return false;
    // The guest may go away or leave the game before it is loaded.
    if (_manager.IsHost()) container.Generator()->BuildOrKeepChunksInRadius(place, 0);
  }
  _waiting[place].push_back(std::move(act));
  return true;
}

void ChunkEventController::RunWaiting(int64_t) {
  const IServiceLocator& container = _manager.Container();
  std::vector<Chunk2i> decided;
  for (const auto& [place, _] : _waiting)
    if (container.World()->GetChunk(place) || !IsComing(place)) decided.push_back(place);
  for (const Chunk2i& place : decided) {
    const auto acts = std::move(_waiting.extract(place).mapped());
    if (_manager.IsHost()) container.Generator()->ClearDontDestroyChunks(std::span(&place, 1));
    if (!container.World()->GetChunk(place)) continue;
    for (const auto& act : acts) try {
        act();
      } catch (...) {
        Core::DebugQel::LogCaught("What another player did in the column at " + place.ToString(),
                                  LogCategory::Multiplayer);
      }
  }
}

// --- Host: what guests ask for

bool ChunkEventController::IsNear(NetworkPlayerProxy& guest, const Chunk2i& place) const {
  const auto isNear = [&](const Chunk2i& center) {
    const int64_t x = int64_t(place.Pos.x) - center.Pos.x, z = int64_t(place.Pos.z) - center.Pos.z;
    return std::max(std::abs(x), std::abs(z)) <= FARTHEST * 16;
  };
  // A guest asks for the land around his spawn point when he comes, and around his respawn point when he goes there,
  // before his position arrives.
  const auto record = _manager.Container().GameData()->GetPlayerData(guest.PlayerId);
  return isNear(ColumnOf(guest.Entity.GetPosition())) || isNear(ColumnOf(ToV3(record->SpawnPosition))) ||
         isNear(ColumnOf(ToV3(record->RespawnPosition)));
}

void ChunkEventController::OnEvent(const RequestChunkEvent& evnt) {
  if (evnt.RaisedBy == 0) throw RecordError("Unexpected RequestChunkEvent from server!");
  NetworkPlayerProxy* guest = _manager.GetPlayer(DecodePlayerId(evnt.RaisedBy));
  const Chunk2i place(evnt.X, evnt.Z, evnt.Dimension);
  const bool isPlace = ((place.Pos.x | place.Pos.z) & 15) == 0 && place.Dimension == DimensionType::Upper;
  if (!guest || guest->IsOwner || !isPlace || !IsNear(*guest, place)) return;
  const CreateAndSendChunkTask task{evnt.RaisedBy, place};
  if (!_open.insert(task).second) return;
  SendChunkResponse(task);
  Execute(task);
}

void ChunkEventController::SendChunkResponse(const CreateAndSendChunkTask& task) {
  auto answer = ResponseChunkEvent::Create(task.ConnectionId);
  answer.X = task.ChunkPos.Pos.x;
  answer.Z = task.ChunkPos.Pos.z;
  answer.Dimension = task.ChunkPos.Dimension;
  answer.IsSaved = true;
  answer.Send(_manager.Network());
}

void ChunkEventController::Execute(const CreateAndSendChunkTask& task) {
  const IServiceLocator& container = _manager.Container();
  if (container.World()->GetChunk(task.ChunkPos) || container.SaveManager()->IsChunkSaved(task.ChunkPos))
    return SendChunk(task);
  _unmade.push_back(task);
  MakeLand();
}

bool ChunkEventController::IsAwaited(const CreateAndSendChunkTask& task) {
  const bool isHere = _manager.GetPlayer(DecodePlayerId(task.ConnectionId));
  if (!isHere) _open.erase(task);
  return isHere;
}

// Generates columns for guests, only some at a time, because they take much memory.
void ChunkEventController::MakeLand() {
  for (; !_unmade.empty() && _groups.Count() < MOST_NEW; _unmade.pop_front()) {
    const CreateAndSendChunkTask task = _unmade.front();
    if (!IsAwaited(task)) continue;
    _groups.WaitForChunksRendered(
        {.ConnectionId = task.ConnectionId,
         .Center = task.ChunkPos,
         .Chunks = _manager.Container().Generator()->BuildOrKeepChunksInRadius(task.ChunkPos, 0),
         .Send = [this, task] { SendChunk(task); }});
  }
}

// Called in every frame, because a guest who comes in waits for some hundred columns, a few at a time.
void ChunkEventController::SendNewLand() {
  if (_groups.Count() == 0) return;
  _groups.CheckChunkGroups(_manager.Container());
  MakeLand();
}

// Sends a column with all changes up to now. Later changes follow as events.
void ChunkEventController::SendChunk(const CreateAndSendChunkTask& task) {
  if (!IsAwaited(task)) return;
  const Chunk2i place = task.ChunkPos;
  const std::shared_ptr<const ISavedColumn> saved = _manager.Container().SaveManager()->ReadColumn(place);
  if (!saved) {
    _open.erase(task);
    return;
  }
  Core::ThreadProcessor::Instance().Compute(
      Core::WorkKey(Core::WorkClass::Terrain, place.Pos.x + 8, place.Pos.z + 8),
      [place, saved, diffs = _manager.Container().GameData()->Diffs->GetDiffs(place)] {
        return GetBinaryChunk(place, diffs, *saved);
      },
      [this, task, life = std::weak_ptr(_life)](std::vector<uint8_t> data) {
        if (life.expired()) return;
        if (data.empty()) {  // its file cannot be read: the host loads the column, and makes it anew
          _unmade.push_back(task);
          return MakeLand();
        }
        _open.erase(task);
        auto evnt = ChunkDataEvent::Create(task.ConnectionId);
        evnt.X = task.ChunkPos.Pos.x;
        evnt.Z = task.ChunkPos.Pos.z;
        evnt.Dimension = task.ChunkPos.Dimension;
        evnt.Data = std::move(data);
        evnt.Send(_manager.Network());
        if (EntityCallbacks* entities = _manager.EntityRpc()) entities->SendEntities(task.ChunkPos, task.ConnectionId);
      });
}

std::vector<uint8_t> ChunkEventController::GetBinaryChunk(const Chunk2i& place, std::span<const ChunkDiff> diffs,
                                                          const ISavedColumn& column) {
  const std::vector<uint8_t> file = column.File();
  return file.empty() ? file : GetBinaryChunkInternal(place, diffs, file);
}

std::vector<uint8_t> ChunkEventController::GetBinaryChunkInternal(const Chunk2i& place,
                                                                  std::span<const ChunkDiff> diffs,
                                                                  std::span<const uint8_t> file) {
  ByteWriter out;
  out(place.Pos.x, place.Pos.z, int32_t(place.Dimension), int32_t(diffs.size()));
  for (const ChunkDiff& diff : diffs) DiffController::WriteDiff(out, diff);
  out.WriteBytes(file);
  return out.Take();
}

// --- Host: keeping the land around guests loaded

void ChunkEventController::KeepLand() {
  IVantorEvents& clock = *_manager.Container().VantorEvents();
  _subscriptions.Add<&ChunkEventController::OnTick>(clock.OnTick, this);
  _subscriptions.Add<&ChunkEventController::SendNewLand>(clock.OnLateUpdate, this);
}

void ChunkEventController::OnTick(int64_t) {
  for (auto entry = _guests.begin(); entry != _guests.end();) {
    const auto guest = entry++;
    if (_manager.GetPlayer(guest->first)) continue;
    Release(guest->second);
    _guests.erase(guest);
  }
  for (const auto& proxy : _manager.GetPlayers()) {
    if (proxy->IsOwner || !proxy->IsAttached) continue;
    const Chunk2i center = ColumnOf(proxy->Entity.GetPosition());
    Guest& guest = _guests[proxy->PlayerId];
    if (!guest.Kept.empty() && guest.Center == center) continue;
    const auto kept = _manager.Container().Generator()->BuildOrKeepChunksInRadius(center, KEPT);
    Release(guest);  // afterwards, so that columns in both areas stay loaded
    guest = {center, std::vector<Chunk2i>(kept.begin(), kept.end())};
  }
}

void ChunkEventController::Release(Guest& guest) {
  const std::vector<Chunk2i> kept = std::exchange(guest.Kept, {});
  IGenerator* generator = _manager.Container().Generator();
  if (generator && !kept.empty()) generator->ClearDontDestroyChunks(kept);
}

// --- Guest

void ChunkEventController::SendChunkRequest(const Chunk2i& place) {
  auto evnt = RequestChunkEvent::Create(GlobalTargets::OnlyServer);
  evnt.X = place.Pos.x;
  evnt.Z = place.Pos.z;
  evnt.Dimension = place.Dimension;
  evnt.Send(_manager.Network());
}

void ChunkEventController::SaveChunk(std::span<const uint8_t> data) {
  const IServiceLocator& container = _manager.Container();
  ByteReader in(data);
  const auto x = in.Read<int32_t>(), z = in.Read<int32_t>(), dimension = in.Read<int32_t>();
  const Chunk2i place(x, z, DimensionType(dimension));
  std::vector<ChunkDiff> diffs;
  for (size_t left = in.ReadCount(DiffController::DIFF_SIZE); left > 0; --left) {
    const ChunkDiff diff = DiffController::ReadDiff(in, place.Dimension);
    if (!(diff.ChunkPos == place) || diff.WorldPos.y & ~127) throw RecordError("a change in another column");
    diffs.push_back(diff);
  }
  if (!container.Generator() || !container.Generator()->IsAwaited(place)) return;  // the guest has moved on

  // Changes that came after the request are applied after those of the host.
  DiffController& changes = *container.GameData()->Diffs;
  std::ranges::copy(changes.GetDiffs(place), std::back_inserter(diffs));
  changes.ResetDiffs(place);
  for (const ChunkDiff& diff : diffs) changes.Add(diff);
  container.Generator()->OnChunkResponse(place, std::make_shared<ReceivedColumn>(place, data.subspan(in.Position())));
}

}  // namespace Qel::Quarvo
