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

bool ChunkEventController::ByPlace::operator()(const Request& a, const Request& b) const {
  const auto key = [](const Request& r) { return std::tuple(r.first, r.second.Pos.x, r.second.Pos.z); };
  return key(a) < key(b);
}

ChunkEventController::~ChunkEventController() {
  _subscriptions.Clear();
  for (auto& [_, guest] : _guests) Release(guest);
}

// --- Host: what guests ask for

bool ChunkEventController::IsNear(NetworkPlayerProxy& guest, const Chunk2i& place) const {
  const auto isNear = [&](const Chunk2i& center) {
    const int64_t x = int64_t(place.Pos.x) - center.Pos.x, z = int64_t(place.Pos.z) - center.Pos.z;
    return std::max(std::abs(x), std::abs(z)) <= FARTHEST * 16;
  };
  // A guest starts at his spawn point, before he sends a position.
  const auto record = _manager.Container().GameData()->GetPlayerData(guest.PlayerId);
  return isNear(ColumnOf(guest.Entity.GetPosition())) || isNear(ColumnOf(ToV3(record->SpawnPosition)));
}

void ChunkEventController::OnEvent(const RequestChunkEvent& evnt) {
  NetworkPlayerProxy* guest = _manager.GetPlayer(DecodePlayerId(evnt.RaisedBy));
  const Chunk2i place(evnt.X, evnt.Z, evnt.Dimension);
  const bool isPlace = ((place.Pos.x | place.Pos.z) & 15) == 0 && place.Dimension == DimensionType::Upper;
  if (!guest || guest->IsOwner || !isPlace || !IsNear(*guest, place)) return;
  const Request request(evnt.RaisedBy, place);
  if (!_open.insert(request).second) return;
  SendChunkResponse(request);
  const IServiceLocator& container = _manager.Container();
  if (container.World()->GetChunk(place) || container.SaveManager()->IsChunkSaved(place)) return SendChunk(request);
  _unmade.push_back(request);
  MakeLand();
}

void ChunkEventController::SendChunkResponse(const Request& request) {
  auto answer = ResponseChunkEvent::Create(request.first);
  answer.X = request.second.Pos.x;
  answer.Z = request.second.Pos.z;
  answer.Dimension = request.second.Dimension;
  answer.IsSaved = true;
  answer.Send(_manager.Network());
}

bool ChunkEventController::IsAwaited(const Request& request) {
  const bool isHere = _manager.GetPlayer(DecodePlayerId(request.first));
  if (!isHere) _open.erase(request);
  return isHere;
}

// Generates columns for guests, only some at a time, because they take much memory.
void ChunkEventController::MakeLand() {
  for (; !_unmade.empty() && _groups.Count() < MOST_NEW; _unmade.pop_front()) {
    const Request request = _unmade.front();
    if (!IsAwaited(request)) continue;
    _groups.WaitForChunksRendered(
        {.ConnectionId = request.first,
         .Center = request.second,
         .Chunks = _manager.Container().Generator()->BuildOrKeepChunksInRadius(request.second, 0),
         .Send = [this, request] { SendChunk(request); }});
  }
}

// Sends a column with all changes up to now. Later changes follow as events.
void ChunkEventController::SendChunk(const Request& request) {
  if (!IsAwaited(request)) return;
  const Chunk2i place = request.second;
  const std::shared_ptr<const ISavedColumn> saved = _manager.Container().SaveManager()->ReadColumn(place);
  if (!saved) {
    _open.erase(request);
    return;
  }
  Core::ThreadProcessor::Instance().Compute(
      Core::WorkKey(Core::WorkClass::Terrain, place.Pos.x + 8, place.Pos.z + 8),
      [place, saved, diffs = _manager.Container().GameData()->Diffs->GetDiffs(place)] {
        const std::vector<uint8_t> file = saved->File();
        return file.empty() ? file : GetBinaryChunk(place, diffs, file);
      },
      [this, request, life = std::weak_ptr(_life)](std::vector<uint8_t> data) {
        if (life.expired()) return;
        if (data.empty()) {  // its file cannot be read: the host loads the column, and makes it anew
          _unmade.push_back(request);
          return MakeLand();
        }
        _open.erase(request);
        auto evnt = ChunkDataEvent::Create(request.first);
        evnt.X = request.second.Pos.x;
        evnt.Z = request.second.Pos.z;
        evnt.Dimension = request.second.Dimension;
        evnt.Data = std::move(data);
        evnt.Send(_manager.Network());
      });
}

std::vector<uint8_t> ChunkEventController::GetBinaryChunk(const Chunk2i& place, std::span<const ChunkDiff> diffs,
                                                          std::span<const uint8_t> file) {
  ByteWriter out;
  out(place.Pos.x, place.Pos.z, int32_t(place.Dimension), int32_t(diffs.size()));
  for (const ChunkDiff& diff : diffs) DiffController::WriteDiff(out, diff);
  out.WriteBytes(file);
  return out.Take();
}

// --- Host: keeping the land around guests loaded

void ChunkEventController::KeepLand() {
  _subscriptions.Add<&ChunkEventController::OnTick>(_manager.Container().VantorEvents()->OnTick, this);
}

void ChunkEventController::OnTick(int64_t) {
  _groups.CheckChunkGroups(_manager.Container());
  MakeLand();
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
