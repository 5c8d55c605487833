#include "network/sync/ChunkEventController.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "core/DebugQel.h"
#include "core/jobs/ThreadProcessor.h"
#include "core/jobs/ThreadProcessorExtentions.h"
#include "engine/frame/Time.h"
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
bool IsWithin(int columns, const Chunk2i& place, const Chunk2i& center) {
  const int64_t x = int64_t(place.Pos.x) - center.Pos.x, z = int64_t(place.Pos.z) - center.Pos.z;
  return std::max(std::abs(x), std::abs(z)) <= columns * 16;
}

}  // namespace

ChunkEventController::~ChunkEventController() {
  _subscriptions.Clear();
  for (auto& [_, guest] : _guests) Release(guest, true);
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
  return WhenLoadedFor(0, place, std::move(act));
}

bool ChunkEventController::WhenLoadedFor(int64_t builder, const Chunk2i& place, std::function<void()> act) {
  const IServiceLocator& container = _manager.Container();
  auto waiting = _waiting.find(place);
  if (waiting == _waiting.end()) {
    if (container.World()->GetChunk(place)) {
      act();
      return true;
    }
    const bool isComing = IsComing(place);
    if (!isComing && !MayBuild(builder, place)) return false;
    // The guest may go away or leave the game before it is loaded.
    if (_manager.IsHost()) container.Generator()->BuildOrKeepChunksInRadius(place, 0);
    waiting = _waiting.try_emplace(place, Waiting{.IsForBuilders = !isComing}).first;
  }
  if (waiting->second.IsForBuilders && builder && !_forBuilders.Spend(builder, 1)) return false;
  waiting->second.Acts.push_back(std::move(act));
  return true;
}

// Whether the host loads a column because a guest builds there. He keeps only so much of what is built in other land,
// and strangers fill that.
bool ChunkEventController::MayBuild(int64_t guestId, const Chunk2i& place) {
  if (guestId == 0 || !_forBuilders.Spend(guestId, COLUMN_COST)) return false;
  NetworkPlayerProxy* proxy = _manager.GetPlayer(DecodePlayerId(guestId));
  const auto guest = proxy ? _guests.find(proxy->PlayerId) : _guests.end();
  return guest != _guests.end() && IsFree(guest->second, place) && IsNear(*proxy, place);
}

void ChunkEventController::RunWaiting(int64_t) {
  const IServiceLocator& container = _manager.Container();
  std::vector<Chunk2i> decided;
  for (const auto& [place, _] : _waiting)
    if (container.World()->GetChunk(place) || !IsComing(place)) decided.push_back(place);
  for (const Chunk2i& place : decided) {
    const Waiting waiting = std::move(_waiting.extract(place).mapped());
    if (_manager.IsHost()) LetGo(std::span(&place, 1), true);
    if (!container.World()->GetChunk(place)) continue;
    for (const auto& act : waiting.Acts) try {
        act();
      } catch (...) {
        Core::DebugQel::LogCaught("What another player did in the column at " + place.ToString(),
                                  LogCategory::Multiplayer);
      }
  }
}

// --- Host: what guests ask for

bool ChunkEventController::IsNear(NetworkPlayerProxy& guest, const Chunk2i& place) const {
  const auto isNear = [&](const Chunk2i& center) { return IsWithin(FARTHEST, place, center); };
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
  if (!guest || guest->IsOwner || !isPlace) return;
  Guest& asking = _guests[guest->PlayerId];
  if (asking.Open.size() >= MOST_OPEN || asking.Open.contains(place) || !IsNear(*guest, place)) return;
  asking.Open.insert(place);
  asking.Asked.push_back(place);
  SendChunkResponse({evnt.RaisedBy, place});
  Answer();  // at once: a new column is generated, sent and unloaded between two ticks, without being lit
}

void ChunkEventController::SendChunkResponse(const CreateAndSendChunkTask& task) {
  auto answer = ResponseChunkEvent::Create(task.ConnectionId);
  answer.X = task.ChunkPos.Pos.x;
  answer.Z = task.ChunkPos.Pos.z;
  answer.Dimension = task.ChunkPos.Dimension;
  answer.IsSaved = true;
  answer.Send(_manager.Network());
}

// Called in every frame, because a guest who comes in waits for some hundred columns, a few at a time.
void ChunkEventController::SendLand() {
  if (_groups.Count() > 0) _groups.CheckChunkGroups(_manager.Container());
  _leftInFrame = MOST_IN_A_FRAME;
  const auto second = int64_t(Engine::Time::Real());
  if (std::exchange(_second, second) != second)
    for (auto& [_, guest] : _guests) guest.Served = 0;
  Answer();
}

// Whoever has got least in this second comes first, and before all who have jumped lately.
void ChunkEventController::Answer() {
  if (_leftInFrame == 0) return;
  std::vector<std::pair<const std::string, Guest>*> waiting;
  for (auto& entry : _guests)
    if (!entry.second.Asked.empty()) waiting.push_back(&entry);
  for (; _leftInFrame > 0 && !waiting.empty(); --_leftInFrame) {
    const auto next = std::ranges::min_element(
        waiting, {}, [](const auto* entry) { return std::pair(!IsSettled(entry->second), entry->second.Served); });
    if (!Execute((*next)->first, (*next)->second)) waiting.erase(next);
  }
}

bool ChunkEventController::Execute(const std::string& guestId, Guest& guest) {
  const IServiceLocator& container = _manager.Container();
  NetworkPlayerProxy* proxy = _manager.GetPlayer(guestId);
  const Chunk2i place = guest.Asked.front();
  const CreateAndSendChunkTask task{CodePlayerId(guestId).value_or(0), place};
  // Contents of blocks that guests have sent for a column get into it when it is loaded.
  const bool isWhole = container.World()->GetChunk(place) ||
                       (container.SaveManager()->IsChunkSaved(place) && !container.GameData()->Diffs->HasTiles(place));
  if (!proxy || !IsNear(*proxy, place)) {  // the guest has moved away from this column
    guest.Open.erase(place);
  } else if (isWhole) {
    SendChunk(task);
  } else {
    if (_groups.Count() >= MOST_NEW || (!IsFree(guest, place) && !_forJumpers.Spend(0, 1))) return false;
    Make(task);
  }
  ++guest.Served;
  guest.Asked.pop_front();
  return !guest.Asked.empty();
}

void ChunkEventController::Make(const CreateAndSendChunkTask& task) {
  _groups.WaitForChunksRendered(
      {.ConnectionId = task.ConnectionId,
       .Center = task.ChunkPos,
       .Chunks = _manager.Container().Generator()->BuildOrKeepChunksInRadius(task.ChunkPos, 0),
       .Send = [this, task] { SendChunk(task); }});
}

void ChunkEventController::Close(const CreateAndSendChunkTask& task) {
  const auto guest = _guests.find(DecodePlayerId(task.ConnectionId));
  if (guest != _guests.end()) guest->second.Open.erase(task.ChunkPos);
}

// Sends a column with all changes up to now. Later changes follow as events.
void ChunkEventController::SendChunk(const CreateAndSendChunkTask& task) {
  const Chunk2i place = task.ChunkPos;
  const bool isAwaited = _manager.GetPlayer(DecodePlayerId(task.ConnectionId));
  const std::shared_ptr<const ISavedColumn> saved =
      isAwaited ? _manager.Container().SaveManager()->ReadColumn(place) : nullptr;
  if (!saved) return Close(task);
  Core::ThreadProcessor::Instance().Compute(
      Core::WorkKey(Core::WorkClass::Terrain, place.Pos.x + 8, place.Pos.z + 8),
      [place, saved, diffs = _manager.Container().GameData()->Diffs->GetDiffs(place)] {
        return GetBinaryChunk(place, diffs, *saved);
      },
      [this, task, life = std::weak_ptr(_life)](std::vector<uint8_t> data) {
        if (life.expired()) return;
        if (data.empty()) return Make(task);  // its file cannot be read: the host loads the column, and makes it anew
        Close(task);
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
  _subscriptions.Add<&ChunkEventController::SendLand>(clock.OnLateUpdate, this);
}

void ChunkEventController::OnTick(int64_t) {
  for (auto entry = _guests.begin(); entry != _guests.end();) {
    const auto guest = entry++;
    if (_manager.GetPlayer(guest->first)) continue;
    Release(guest->second, true);
    _guests.erase(guest);
  }
  const IWorld& world = *_manager.Container().World();
  for (const auto& proxy : _manager.GetPlayers()) {
    const Engine::Vec3 position = proxy->Entity.GetPosition();
    // A new body is at zero until its state has been read, from where it would seem to jump.
    if (proxy->IsOwner || !proxy->IsAttached || position == Engine::Vec3()) continue;
    const Chunk2i center = ColumnOf(position);
    Guest& guest = _guests[proxy->PlayerId];
    Watch(guest, center);
    if (!guest.Kept.empty() && guest.Center == center) continue;
    size_t missing = 0;
    for (int x = -KEPT; x <= KEPT; ++x)
      for (int z = -KEPT; z <= KEPT; ++z)
        missing += x * x + z * z <= KEPT * KEPT &&
                   !world.GetChunk(Chunk2i(center.Pos + Vector2i(x, z) * 16, center.Dimension));
    if (!IsSettled(guest) && !_forJumpers.Spend(0, missing)) continue;
    const auto kept = _manager.Container().Generator()->BuildOrKeepChunksInRadius(center, KEPT);
    Release(guest, !IsWithin(KEPT, center, guest.Center));  // afterwards, so that columns in both areas stay loaded
    guest.Center = center;
    guest.Kept.assign(kept.begin(), kept.end());
  }
}

void ChunkEventController::Expect(const std::string& guestId) {
  const auto record = _manager.Container().GameData()->GetPlayerData(guestId);
  _guests.try_emplace(guestId, Guest{.Mark = ColumnOf(ToV3(record->SpawnPosition))});
}

void ChunkEventController::Watch(Guest& guest, const Chunk2i& place) {
  const double now = Engine::Time::Real();
  const bool hasJumped = !IsWithin(FASTEST, place, guest.Mark);
  if (hasJumped) guest.SettledFrom = now + SETTLED;
  if (!hasJumped && now < guest.NextMark) return;
  guest.Mark = place;
  guest.NextMark = now + 1;
}

bool ChunkEventController::IsSettled(const Guest& guest) { return Engine::Time::Real() >= guest.SettledFrom; }
bool ChunkEventController::IsFree(const Guest& guest, const Chunk2i& place) {  // not limited by MOST_FOR_JUMPERS
  return IsSettled(guest) && IsWithin(FARTHEST + FASTEST, place, guest.Mark);
}

void ChunkEventController::Release(Guest& guest, bool isFar) { LetGo(std::exchange(guest.Kept, {}), isFar); }

// The generator unloads in its own time what a guest leaves behind who walks or flies. Of one who jumps about or builds
// far away that would be too much, so this land goes at once, unless somebody here sees it.
void ChunkEventController::LetGo(std::span<const Chunk2i> kept, bool isFar) {
  IGenerator* generator = _manager.Container().Generator();
  if (!generator || kept.empty()) return;
  std::vector<Chunk2i> unseen;
  std::ranges::copy_if(kept, std::back_inserter(unseen),
                       [&](const Chunk2i& place) { return isFar && !generator->IsInView(place); });
  generator->ClearDontDestroyChunks(kept);
  IWorld* world = _manager.Container().World();
  for (const Chunk2i& place : unseen)
    if (world && !generator->IsHeld(place)) world->UnloadColumn(place);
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
