/*
 * Holds the guides of a world and takes them from creation or purchase to their finish, wipe or
 * removal. _guides owns them and _byColumn finds them by 16-block column; Add and Remove keep the
 * two in step. The constructor reads the saved records, OnInjectedGame connects the events, and
 * OnTick recounts stale guides, supplies missing marks and runs work that waited for loaded land.
 * OnChanged raises Version, which makes the mark look again, and sets IsDirty, which makes
 * OnPreSave write. Finishing and wiping take a guide out of the lists before its blocks are
 * written.
 */
#include "blueprints/guides/BlueprintManager.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

#include "blueprints/guides/BlueprintEntity.h"
#include "blueprints/guides/IBlueprintShow.h"
#include "blueprints/guides/MakeBlueprintManager.h"
#include "blueprints/model/BlueprintWorldExtention.h"
#include "blueprints/model/BoxCells.h"
#include "blueprints/model/BuiltPlans.h"
#include "blueprints/model/Bystanders.h"
#include "core/DebugQel.h"
#include "engine/base/Maths.h"
#include "engine/frame/Application.h"
#include "engine/frame/Time.h"
#include "helpers/game/LocalPlayer.h"
#include "helpers/values/Constants.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/VectorExtension.h"
#include "input/camera/CameraController.h"
#include "native/BlockDatas.h"
#include "shell/EventManager.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/localization/FillText.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/ISoundManager.h"
#include "shell/ports/IUnlockProgress.h"
#include "shell/records/EntityData.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"
#include "world/VoxelPtr.h"

namespace Qel::Quarvo {

using Self = BlueprintManager;

namespace {

std::vector<uint8_t> RecordOf(const BlueprintData& guide) {
  KitloCore::ByteWriter out;
  guide.Serialize(out);
  return out.Take();
}

void LogCompletion(std::string_view text, const TextValue& value) {
  if (Core::DebugQel::CanPrint()) Core::DebugQel::Log(FillText(text, {"CompleteAndRemove", value}));
}

}  // namespace

std::shared_ptr<BlueprintManager> MakeBlueprintManager(IServiceLocator& container) {
  return std::make_shared<BlueprintManager>(container);
}

BlueprintManager::BlueprintManager(IServiceLocator& container) : _container(container) {
  LoadAllBlueprintInstances();
  _phase.Add<&Self::OnInjectedGame>(container.InjectedGame, this);
  _phase.Add<&Self::OnEjectedGame>(container.EjectedGame, this);
}

BlueprintManager::~BlueprintManager() { _flyingAroundBlueprint.Stop(); }

void BlueprintManager::OnInjectedGame() {
  IWorld& world = *_container.World();
  _subscriptions.Add<&Self::WorldOnBlockChanged>(world.BlockChanged, this);
  _subscriptions.Add<&Self::OnPreSave>(world.PreSaveHook, this);
  _subscriptions.Add<&Self::OnTick>(_container.VantorEvents()->OnTick, this);
  if (IClientPlayerController* player = LocalPlayer(_container)) {
    _subscriptions.Add<&Self::OnPlayerWorldPosChange>(player->OnPlayerWorldPosChange, this);
    _subscriptions.Add(player->DimensionChanged.Subscribe([this](DimensionType) { ResetSelectedBlueprint(); }));
  }
}

void BlueprintManager::OnEjectedGame() {
  _subscriptions.Clear();
  // Passing the current id ends a flight that is under way and stops the camera's move; without a
  // flight, the call changes nothing.
  RaiseOnFlyingStatechanged(_flyingAnimationGuid, false);
}

// --- The world's record

void BlueprintManager::LoadAllBlueprintInstances() {
  // The try stands around one record, so a bad one does not cost the others. Its bytes are kept in
  // _unread and go back into the world's data at the next save.
  for (const std::vector<uint8_t>& record : _container.GameData()->WaitingBlueprints) try {
      KitloCore::ByteReader in(record);
      LoadBlueprintInstance(std::make_unique<BlueprintData>(_container, in));
    } catch (const std::exception& failure) {
      Core::DebugQel::LogError(std::string("A guide of this world stays as it is: ") + failure.what());
      _unread.push_back(record);
    }
}

// Of two guides with the same id the later one counts. The other one stays in the record.
void BlueprintManager::LoadBlueprintInstance(std::unique_ptr<BlueprintData> loaded) {
  if (BlueprintData* other = Find(loaded->Guid)) _unread.push_back(RecordOf(*Remove(*other)));
  Add(std::move(loaded)).SeekBlueprint();
}

void BlueprintManager::OnPreSave() {
  if (!std::exchange(IsDirty, false)) return;
  GameData& game = *_container.GameData();
  game.BlueprintsLastUpdated = Engine::Time::LocalTicks();
  // The set-aside records go first. If one shares its id with a living guide, it is again the
  // earlier of the two at the next load and loses again.
  game.WaitingBlueprints = _unread;
  for (const auto& guide : _guides) game.WaitingBlueprints.push_back(RecordOf(*guide));
}

// --- Guides

BlueprintData* BlueprintManager::Find(const KitloCore::Guid& guid) const {
  for (const auto& guide : _guides)
    if (guide->Guid == guid) return guide.get();
  return nullptr;
}

BlueprintData* BlueprintManager::FindAt(DimensionType dimension, Vector3i corner) const {
  for (const auto& guide : _guides)
    if (guide->Pos == corner && guide->DimType == dimension && guide->IsLaid()) return guide.get();
  return nullptr;
}

// The first guide in this column that passes the test. Of guides that overlap, the oldest counts.
template <class Test>
BlueprintData* BlueprintManager::FindOf(DimensionType dimension, Vector3i worldPos, Test test) const {
  if (_guides.empty()) return nullptr;
  // Rounds down to the column's corner, below zero too: 37 gives 32, and -1 gives -16. Add builds
  // its keys the same way.
  const auto column = _byColumn.find(Chunk2i(worldPos.x & ~15, worldPos.z & ~15, dimension));
  if (column == _byColumn.end()) return nullptr;
  // Add appends to a column, so this order is by age. The test may itself change the guide, as in
  // TryRemoveBlockAtPos; the walk stops at the first guide that passes.
  for (BlueprintData* guide : column->second)
    if (test(*guide)) return guide;
  return nullptr;
}

KitloCore::Guid BlueprintManager::GetId(DimensionType dimension, Vector3i worldPos) const {
  const BlueprintData* guide =
      FindOf(dimension, worldPos, [&](const BlueprintData& each) { return each.QueryPos(worldPos); });
  return guide ? guide->Guid : KitloCore::Guid::Empty;
}

// The guide lives on the heap, so the reference and the pointers in _byColumn stay good when
// _guides grows. Callers set IsDirty themselves, since a guide that was just loaded needs no save.
BlueprintData& BlueprintManager::Add(std::unique_ptr<BlueprintData> added) {
  BlueprintData& guide = *_guides.emplace_back(std::move(added));
  // Starts at the corner of the first column, not at Pos: a guide at x = 30 with a width of 5
  // visits 16 and 32, as it ends before 35.
  for (int x = guide.Pos.x & ~15; x < guide.Pos.x + guide.Size.x; x += 16)
    for (int z = guide.Pos.z & ~15; z < guide.Pos.z + guide.Size.z; z += 16)
      _byColumn[Chunk2i(x, z, guide.DimType)].push_back(&guide);
  guide.RemovedFromWaitlist.Add(
      Engine::Delegate<const BlueprintDimensions&>::Bind<&Engine::Event<const BlueprintDimensions&>::Raise>(
          &RemovedFromWaitlist));
  return guide;
}

// Takes the guide out of the lists and gives it to the caller. A caller that drops the result
// deletes the guide, so no reference to it may be used afterwards. The blocks in the world and the
// mark are left alone.
std::unique_ptr<BlueprintData> BlueprintManager::Remove(BlueprintData& guide) {
  const BlueprintDimensions gone = guide.Dimensions();
  for (auto column = _byColumn.begin(); column != _byColumn.end();) {
    std::erase(column->second, &guide);
    column = column->second.empty() ? _byColumn.erase(column) : std::next(column);
  }
  std::erase_if(_waiting, [&](const Waiting& entry) { return entry.Guide == gone.Guid; });
  const auto found = std::ranges::find(_guides, &guide, &std::unique_ptr<BlueprintData>::get);
  std::unique_ptr<BlueprintData> removed = std::move(*found);
  _guides.erase(found);
  IsDirty = true;
  BlueprintInstanceRemoved.Raise(gone);
  return removed;
}

void BlueprintManager::OnChanged(BlueprintData& guide) {
  ++guide.Version;
  IsDirty = true;
  BlueprintInstanceChanged.Raise(guide.Dimensions());
}

void BlueprintManager::CreateBlueprintInstance(const BlueprintInfo& built) {
  BlueprintData& guide = Add(std::make_unique<BlueprintData>(_container, KitloCore::Guid::NewGuid(), built));
  IsDirty = true;
  // Selected without BlueprintOnSightChanged; listeners hear of the new guide through
  // BlueprintInstanceCreated below. If the next line stored no position, BlueprintBlockSelected
  // would not drop the selection when the player walks away.
  _currentBlueprintGuid = guide.Guid;
  _lastSelectedBlueprintBlockPos = built.Positions.empty() ? std::nullopt : std::optional(built.Positions.front());
  MakeMark(guide);
  BlueprintInstanceCreated.Raise(guide.Dimensions());
}

// --- Marks of the guides

void BlueprintManager::MakeMark(BlueprintData& guide) {
  constexpr auto RULES = EntitySpawnRules::CheckEntityCap | EntitySpawnRules::SendToServer;
  Chunk* chunk = _container.World()->GetChunk(guide.DimType, guide.Pos);
  IEntityLifeCycleSystem* life = _container.EntityLifeCycleSystem();
  // Can be called again and again: the mark's Init sets guide.Mark, and until the chunk is stable
  // nothing is spawned, so OnTick repeats the call.
  if (guide.Mark || guide.IsCelebrated || !guide.IsLaid() || !IsStable(chunk) || !life) return;
  EntityData record;
  record.Id = EntityId::Blueprint;
  record.Pos = guide.Pos;
  record.Dimension = guide.DimType;
  // The same packing that the mark's Init takes apart: a size of (7, 5, 9) becomes 460041. Each
  // side must stay below 256.
  record.AdditionalData = {guide.Size.x << 16 | guide.Size.y << 8 | guide.Size.z};
  record.StrData = guide.Uid;
  life->SpawnEntity(*chunk, record, EntitySpawnPolicy::OnlySpawnDisableChecks, RULES);
}

void BlueprintManager::RemoveMark(const BlueprintData& guide) {
  auto* mark = static_cast<BlueprintEntity*>(guide.Mark.Get());
  if (!mark) return;
  // Switched off first, so an update that still comes starts no search. The disposal goes past the
  // mark's own Destroy, so the ghosts stay for the caller to build or wipe.
  mark->SetCheckSelectionState(false);
  _container.EntityLifeCycleSystem()->DisposeEntity(mark->Chunk(), *mark);
}

void BlueprintManager::OnTick(int64_t tick) {
  constexpr int64_t PAUSE = 10;  // ticks between two searches for missing marks
  if (_guides.empty() || tick % PAUSE != 0) return;
  if (!BlueprintWorldExtention::MayUsePlans(*_container.GameData())) return Rest();
  // Stale guides come first, because a mark ignores its guide until the recount is done.
  for (const auto& guide : _guides)
    if (guide->IsStale && guide->IsLoaded()) CountAnew(*guide);
  for (const auto& guide : _guides) MakeMark(*guide);
  // These two may remove guides, so they come after the loops over _guides.
  RunWaiting();
  FinishBought();
}

void BlueprintManager::Rest() {
  // The exchange tells whether the guide was fresh until now, so a rest that goes on does not ask
  // for a save again and again.
  for (const auto& guide : _guides)
    if (!std::exchange(guide->IsStale, true)) IsDirty = true;  // the world may be left before they are counted anew
  if (_currentBlueprintGuid != KitloCore::Guid::Empty) ResetSelectedBlueprint();
}

// --- Work that waits until columns are loaded

void BlueprintManager::RunWaiting() {
  // The list is emptied into a temporary first, because the work may remove guides and so change
  // _waiting. Entries name guides by id: one whose guide has gone meanwhile is dropped.
  for (const Waiting& entry : std::exchange(_waiting, {})) {
    BlueprintData* guide = Find(entry.Guide);
    if (guide && guide->IsLoaded())
      (this->*entry.Do)(*guide);
    else if (guide)
      _waiting.push_back(entry);
  }
}

void BlueprintManager::WhenLoaded(BlueprintData& guide, Work what) {
  if (guide.IsLoaded()) return (this->*what)(guide);
  // One waiting work per guide, and the latest counts: a wipe asked for while a completion waits
  // replaces it.
  std::erase_if(_waiting, [&](const Waiting& entry) { return entry.Guide == guide.Guid; });
  _waiting.push_back({guide.Guid, what});
}

BlueprintData& BlueprintManager::BuildWhenLoaded(const BlueprintInfo& plan) {
  BlueprintData& guide = Add(std::make_unique<BlueprintData>(_container, KitloCore::Guid::NewGuid(), plan));
  guide.IsBought = IsDirty = true;
  return guide;
}

void BlueprintManager::FinishWhenLoaded(BlueprintData& guide) {
  guide.IsBought = IsDirty = true;
  if (guide.IsLoaded() && BlueprintWorldExtention::MayUsePlans(*_container.GameData()))
    CompleteBlueprintFromEntity(guide);
}

void BlueprintManager::FinishBought() {
  if (!_container.World()->IsWorldBuilded()) return;
  // Takes one guide per call, since completing it may remove it from _guides and spoil the
  // iterator. Further ones wait for the next search, 10 ticks later.
  const auto found = std::ranges::find_if(
      _guides, [](const auto& guide) { return guide->IsBought && !guide->IsCelebrated && guide->IsLoaded(); });
  if (found != _guides.end()) CompleteBlueprintFromEntity(**found);
}

void BlueprintManager::CountAnew(BlueprintData& guide) {
  EvolvedBlocks updated;
  guide.IsStale = false;
  guide.CountAnew(updated);
  _container.World()->RaiseUpdatedBlockEvents(updated);
  OnChanged(guide);
}

// --- Finishing and deleting guides

void BlueprintManager::TryObligate(const BlueprintPtr& plan) {
  IUnlockProgress* progress = _container.BlueprintsProgressController();
  if (progress && plan && plan->SharedInfo.IsShared()) progress->TryObligateToUpdateProgress(plan->SharedInfo);
}

void BlueprintManager::CompleteBlueprintFromEntity(BlueprintData& guide) {
  // Both the mark and FinishBought can come here; the flag lets the first call through and keeps a
  // second from starting the show again.
  if (std::exchange(guide.IsCelebrated, true)) return;
  RemoveMark(guide);
  // The actions hold the plan and the ids, not the guide: the show may run them later, and by then
  // the guide may have been removed. CompleteAndRemove looks it up again.
  Core::Action begin = [this, plan = guide.GetBlueprint(), uid = guide.Uid] {
    Core::DebugQel::Log("CompleteBlueprintFromEntity Start");
    TryObligate(plan);
    SetBlueprintAsBuilt(uid);
  };
  Core::Action build = [this, guid = guide.Guid] { CompleteAndRemove(guid); };
  if (_show) return _show->Build(guide.ToShow(), std::move(begin), std::move(build));
  begin();
  build();
}

void BlueprintManager::CompleteAndRemove(const KitloCore::Guid& guid, bool tryObligateToUpdateProgress) {
  BlueprintData* guide = Find(guid);
  if (!guide) return;
  // Fetched before the work, which may delete the guide at once. Without the flag the plan is
  // null, and TryObligate then does nothing.
  const BlueprintPtr plan = tryObligateToUpdateProgress ? guide->GetBlueprint() : nullptr;
  // A laid guide has ghosts to build; a bought one that was not laid is built straight from its
  // plan.
  WhenLoaded(*guide, guide->IsLaid() ? &Self::Complete : &Self::BuildBought);
  TryObligate(plan);
}

bool BlueprintManager::TryBuild(DimensionType dimension, Vector3i ghost, EvolvedBlocks& updated) {
  IPlayerController* player = LocalPlayer(_container);
  const auto build = [&](bool checkOnly) {
    return BlueprintWorldExtention::BuildBlock(*player, dimension, ghost, _container, &updated, checkOnly).Success;
  };
  return player && build(true) && build(false);  // first a trial, which shows the player no notice when it is refused
}

// Builds all ghosts, from the lowest layer up. Some wait for others, as a torch for its wall: they are tried again for
// as long as that helps. What is refused even then is written as the plan has it.
void BlueprintManager::Complete(BlueprintData& guide) {
  IWorld& world = *_container.World();
  RemoveMark(guide);
  // Out of the lists before the first block is placed, so WorldOnBlockChanged does not count these
  // blocks for it. The pointer keeps the guide alive to the end of the method.
  const std::unique_ptr<BlueprintData> done = Remove(guide);
  const DimensionType dimension = done->DimType;
  const Bystanders bystanders(_container, dimension, done->Pos, done->Size);
  EvolvedBlocks updated;
  std::vector<Vector3i> unbuilt;
  std::unordered_set<Vector3i> withContents;
  ForEachCell(world, dimension, done->Pos, done->Size, [&](const BlockDataPosition& place, size_t) {
    const BlockData ghost = place.BlockData();
    if (!ghost.IsBlueprint()) return;
    // Has to be asked before TryBuild replaces the ghost. The contents themselves are laid at the
    // very end, when the blocks stand.
    if (BlueprintWorldExtention::HasContentsInPlans(ghost.InnerItemId())) withContents.insert(place.WorldPos);
    if (!TryBuild(dimension, place.WorldPos, updated)) unbuilt.push_back(place.WorldPos);
  });
  // Goes on while a pass shortens the list: 5 left, then 2, then 2 again ends it after two passes.
  // Starting previous at 0 lets the first pass run.
  for (size_t previous = 0; !unbuilt.empty() && unbuilt.size() != previous;) {
    previous = unbuilt.size();
    LogCompletion("{0}(): Trying complete building. {1} blocks left", previous);
    std::erase_if(unbuilt, [&](Vector3i at) {
      return !world.GetBlock(dimension, at).IsBlueprint() || TryBuild(dimension, at, updated);
    });
  }
  world.SetAllAsDirty(updated);
  world.RaiseUpdatedBlockEvents(updated);
  WriteUnbuilt(dimension, unbuilt);
  bystanders.StepAside();
  BlueprintWorldExtention::MergeWithWorld(_container, done->DimType, done->Pos, done->Size,
                                          Blueprint::Rotation::Degree0);
  if (!withContents.empty()) done->LayContents([&](Vector3i place) { return withContents.contains(place); });
}

void BlueprintManager::WriteUnbuilt(DimensionType dimension, const std::vector<Vector3i>& places) {
  if (places.empty()) return;
  LogCompletion("{0}(): {1} unbuilt blocks Remained", places.size());
  IPlayerController* player = LocalPlayer(_container);
  BlueprintBatch batch(_container);
  for (Vector3i at : places) {
    const BlockDataPosition place = BlockHelper::ToBlockDataPosition(_container, dimension, at);
    BlockData block = place.BlockData();
    block.SetStateData(0);
    LogCompletion("{0}(): unbuilt block {1}", block.ToString());
    const bool isPlayerThere = player && BlueprintWorldExtention::IsPlayerThere(*player, dimension, at);
    // The player would be stuck in the block otherwise, so his cell becomes air.
    batch.Write(place, isPlayerThere ? BlockDatas::AirBlock : block);
  }
  batch.Apply();
}

// Builds a plan that was bought while its land was not loaded.
void BlueprintManager::BuildBought(BlueprintData& guide) {
  const std::unique_ptr<BlueprintData> bought = Remove(guide);
  Blueprint::Build(_container, bought->ToPlan(), bought->DimType, bought->Pos, true, Blueprint::Rotation::Degree0);
  bought->LayContents([](Vector3i) { return true; });
}

void BlueprintManager::WipeBlueprintBlocks(const KitloCore::Guid& guid) {
  if (BlueprintData* guide = Find(guid)) WhenLoaded(*guide, &Self::Wipe);
}

void BlueprintManager::Wipe(BlueprintData& guide) {
  BlueprintBatch batch(_container);
  // The batch gathers both parts while the guide is still in the lists. It is applied after
  // Remove, so WorldOnBlockChanged does not take the vanishing blocks for losses of this guide and
  // call Revert. DropWhatHungOn comes after that because it looks for the air this leaves.
  EraseInArea(guide, batch);
  guide.RemoveAll(batch);
  RemoveMark(guide);
  const std::unique_ptr<BlueprintData> gone = Remove(guide);
  batch.Apply();
  DropWhatHungOn(*gone);
  const auto boxOf = [](const BlueprintData& each) {
    // The corners are the first and the last cell: a guide at x = 0 with a width of 4 covers 0 to
    // 3, so a neighbour that starts at 4 shares nothing with it.
    return Engine::Bounds{ToV3(each.Pos), ToV3(each.Pos + each.Size - Vector3i(1, 1, 1))};
  };
  for (const auto& other : _guides)  // its ghosts in the common part have gone, too, and come back when it is counted
    if (other->DimType == gone->DimType && boxOf(*other).Overlaps(boxOf(*gone))) other->IsStale = true;
}

// Torches, signs and the like on the outside of a guide that has gone, and on the ground that was laid below it.
void BlueprintManager::DropWhatHungOn(const BlueprintData& gone) const {
  IBuildManager* rules = _container.GeneralBuildManager();
  const Vector3i down = Vector3i::Down, end = gone.Pos + gone.Size - Vector3i(1, 1, 1);
  // One layer is added below: adding Down lowers the corner, and subtracting it from the size
  // makes the box one higher. A corner at y = 64 with a height of 5 gives the layers 63 to 68.
  ForEachCell(*_container.World(), gone.DimType, gone.Pos + down, gone.Size - down,
              [&](const BlockDataPosition& place, size_t) {
                const Vector3i at = place.WorldPos;
                const bool isOutside = at.x == gone.Pos.x || at.x == end.x || at.y <= gone.Pos.y || at.y == end.y ||
                                       at.z == gone.Pos.z || at.z == end.z;
                // A cell that is still filled can go on holding what hangs on it, so only air
                // leads to a check.
                if (rules && isOutside && place.BlockData().InnerItemId() == ItemId::Air)
                  rules->CheckFallingBlock(place.Up(), true);
              });
}

// Digs away what stands in the guide's box and is no part of its plan.
void BlueprintManager::EraseInArea(const BlueprintData& guide, BlueprintBatch& batch) {
  ForEachCell(*_container.World(), guide.DimType, guide.Pos, guide.Size,
              [&](const BlockDataPosition& place, size_t index) {
                if (guide.Cells()[index] == BlueprintData::Cell::Free) batch.Write(place, BlockDatas::AirBlock);
              });
}

void BlueprintManager::RemoveBlueprintInstance(const KitloCore::Guid& guid) {
  // Forgets the guide but leaves its blocks. Its mark finds no guide at a later update and then
  // clears the ghosts, unless unread records make it wait.
  if (BlueprintData* guide = Find(guid))
    Remove(*guide);
  else
    Core::DebugQel::LogWarning("BlueprintData with requested id does not exist!");
}

void BlueprintManager::BlueprintDestroyedAtPos(DimensionType dimension, Vector3i pos) {
  if (BlueprintData* guide = FindAt(dimension, pos)) Remove(*guide);
}

void BlueprintManager::TryRemoveBlockAtPos(DimensionType dimension, Vector3i worldPos) {
  BlueprintData* guide =
      FindOf(dimension, worldPos, [&](BlueprintData& each) { return each.TryRemoveBlockAtPos(worldPos); });
  if (guide) OnChanged(*guide);
}

// --- The flight around a finished building

void BlueprintManager::StartFlyingAroundBlueprint(const KitloCore::Guid& id, Vector3i position, Vector3i size) {
  if (_flyingAnimationGuid != KitloCore::Guid::Empty || !LocalPlayer(_container)) return;
  // Set before the routine starts, because RaiseOnFlyingStatechanged ignores reports with another
  // id.
  _flyingAnimationGuid = id;
  _flyingAroundBlueprint =
      Engine::Application::Current().Routines().Start(StartFlyingAroundBlueprintEnumerator(id, position, size));
}

// Radius, and height over the middle, of a flight around a building that sees it from most sides. Where hills or trees
// hide it, the flight climbs and keeps its distance.
Engine::Vec2 BlueprintManager::FreeOrbit(const Engine::Bounds& building, Engine::Vec2 orbit) const {
  constexpr int LOOKS = 48;
  constexpr float STEEPEST = 1.3f, STEP = 0.05f;
  const Engine::Vec3 center = building.Center(), part = building.Extents() * 0.5f;
  const float distance = std::hypot(orbit.x, orbit.y);
  const auto isSeen = [&](Engine::Vec3 eye, Engine::Vec3 place) {
    const Engine::Vec3 way = place - eye, step = Engine::Normalize(way);
    // Walks from the eye in steps of one block. The walk ends well on entering the building, so
    // its own blocks do not count as hiding it.
    for (float left = Engine::Length(way); left > 0 && !building.Contains(eye); --left, eye += step)
      if (VoxelPtr(*_container.World(), RoundToV3i(eye)).IsCollider()) return false;
    return true;
  };
  int most = 0;
  // Keeps the distance and steepens the view: an orbit of (40, 30) keeps 50 and tries up to 14
  // angles from 0.64 to 1.29. It stops early at 192, when 48 looks see 4 points each.
  for (float pitch = std::atan2(orbit.y, orbit.x); most < 4 * LOOKS && pitch < STEEPEST; pitch += STEP) {
    const Engine::Vec2 way = Engine::Vec2(std::cos(pitch), std::sin(pitch)) * distance;
    int seen = 0;
    for (int i = 0; i < LOOKS; ++i) {
      const float yaw = float(i) * 2 * Engine::PI / LOOKS;
      const Engine::Vec3 eye = center + Engine::Vec3(std::sin(yaw) * way.x, way.y, std::cos(yaw) * way.x);
      for (const float x : {-part.x, part.x})
        for (const float z : {-part.z, part.z}) seen += isSeen(eye, center + Engine::Vec3(x, 0, z));
    }
    // Strictly more, so the lowest of equal angles wins; if nothing is seen at all, the orbit that
    // was passed in stays.
    if (seen > most) most = seen, orbit = way;
  }
  return orbit;
}

// The parameters of this coroutine are copies, because a reference could dangle after co_await.
Engine::Routine BlueprintManager::StartFlyingAroundBlueprintEnumerator(KitloCore::Guid id, Vector3i position,
                                                                       Vector3i size) {
  constexpr float DURATION = 10;  // s for one turn around the building
  constexpr float HIGHEST = 126, MARGIN = 5;
  if (ISoundManager* sounds = _container.SoundsManager()) sounds->PlayRewardOpenWindows();
  const Engine::Vec3 corner = ToV3(position), far = corner + ToV3(size), center = (corner + far) * 0.5f;
  const Engine::Vec3 start = far + Engine::Normalize(ToV3(size)) * MARGIN;
  const float radius = 1.5f * std::hypot(start.x - center.x, start.z - center.z);
  // The upper bound is raised to the building's top where that lies above 126, as std::clamp needs
  // a lower bound that is not above the upper one.
  const float highest = std::max(far.y, HIGHEST), height = std::clamp(start.y, far.y, highest);
  CameraController& eye = *LocalPlayer(_container)->Camera();
  // Orbits are measured from the middle, hence the subtraction here and the addition below. The
  // box moves by 0.5 because a block's position is its middle.
  const Engine::Vec2 orbit = FreeOrbit({corner - 0.5f, far - 0.5f}, {radius, height - center.y});
  eye.OrbitAround(center, orbit.x, std::min(center.y + orbit.y, highest), 360 / DURATION);
  RaiseOnFlyingStatechanged(id, true);
  co_await Engine::Seconds(DURATION);
  RaiseOnFlyingStatechanged(id, false);
}

void BlueprintManager::RaiseOnFlyingStatechanged(const KitloCore::Guid& id, bool started) {
  if (id != _flyingAnimationGuid || started == _isFlyingAroundBlueprint) return;
  _isFlyingAroundBlueprint = started;
  if (!started) {
    _flyingAroundBlueprint.Stop();
    // The parameter id may refer to this very field, as in the call from OnEjectedGame, so it must
    // not be read from here on.
    _flyingAnimationGuid = KitloCore::Guid::Empty;
    if (IClientPlayerController* player = LocalPlayer(_container)) player->Camera()->StopMove();
  }
  _container.EventManager()->RaiseDisableUiRequested(started);
  FlyingStateChanged.Raise(started);
}

// --- Filling a guide with many blocks

int BlueprintManager::FillBlocks(const KitloCore::Guid& guid, RichItemId kind, int count) {
  BlueprintData* guide = Find(guid);
  // The result is the number of blocks still to be placed: a count of 5 with 3 places built gives
  // 2. A negative count stands for as many as the guide's Blocks lists of this kind. An unknown
  // guide or kind gives the count back unchanged.
  if (!guide || !guide->Blocks().contains(kind)) return count;
  int left = count < 0 ? guide->Blocks().at(kind) : count;
  EvolvedBlocks updated;
  for (size_t i = 0; i < guide->Cells().size() && left > 0; ++i) {
    const Vector3i place = guide->PlaceOf(i);
    BlockData wanted = guide->GetBluprintBlock(place);
    if (guide->Cells()[i] != BlueprintData::Cell::Missing || CorrectBlockData(wanted) || RichItemId(wanted) != kind)
      continue;
    if (!TryBuild(guide->DimType, place, updated)) continue;
    guide->AddToWaitList(place);
    --left;
  }
  _container.World()->SetAllAsDirty(updated);
  _container.World()->RaiseUpdatedBlockEvents(updated);
  return left;
}

int BlueprintManager::TryFinishBlueprint(const KitloCore::Guid& guid) {
  BlueprintData* guide = Find(guid);
  if (!guide) return -1;
  guide->BuildAll = true;
  int left = 0;
  const Bystanders bystanders(_container, guide->DimType, guide->Pos, guide->Size);
  // Walks over a copy of the counts, which placing blocks may change during the loop.
  for (const auto& [kind, count] : BlockCounts(guide->Blocks())) left += FillBlocks(guid, kind);
  bystanders.StepAside();
  if (left == guide->TotalBlockCount()) guide->BuildAll = false;
  return left;
}

// --- Changes in the world

void BlueprintManager::WorldOnBlockChanged(const BlockChangedData& changes) {
  if (_guides.empty()) return;
  if (!BlueprintWorldExtention::MayUsePlans(*_container.GameData())) return Rest();
  EvolvedBlocks updated;
  const std::vector<BlueprintData*>* guides = nullptr;  // guides in the column of the last change
  // INT32_MAX is no multiple of 16, so the first change is sure to look up its column.
  Chunk2i column(INT32_MAX, 0, DimensionType::Upper);
  for (const BlockChangedDataItem& change : changes) try {
      const Vector3i at = change.WorldBlockPos;
      if (const Chunk2i now(at.x & ~15, at.z & ~15, change.Dimension); now != column) {
        column = now;
        const auto found = _byColumn.find(now);
        // The pointer leads into _byColumn and is kept for the next changes in the same column, so
        // no guide may be added or removed while the loop runs.
        guides = found == _byColumn.end() ? nullptr : &found->second;
      }
      if (!guides) continue;
      const bool wasGhost = change.OldData.IsBlueprint(), isGhost = change.NewData.IsBlueprint();
      const bool wasAir = change.OldData.ItemId() == ItemId::Air, isAir = change.NewData.ItemId() == ItemId::Air;
      const auto isIn = [&](const BlueprintData* guide) { return guide->IsLaid() && guide->QueryBlueprintInRange(at); };
      const auto found = std::ranges::find_if(*guides, isIn);
      if (found == guides->end()) continue;
      // Guides may overlap, so the marks of all that hold this place look again, while below a
      // single guide takes the change.
      for (BlueprintData* guide : *guides)
        if (isIn(guide)) ++guide->Version;
      // A ghost that became a real block goes to Use; a block that became air is offered to
      // Revert. Replacing one real block with another does no more than raise Version.
      if (wasGhost && !isGhost && !isAir)
        Use(at, change.NewData, *guides);
      else if (!wasAir && !isGhost && isAir && (*found)->Revert(updated, at))
        OnChanged(**found);
    } catch (const std::exception& failure) {
      Core::DebugQel::LogException(failure);
    }
  _container.World()->RaiseUpdatedBlockEvents(updated);
}

void BlueprintManager::Use(Vector3i worldPos, BlockData block, const std::vector<BlueprintData*>& guides) {
  if (CorrectBlockData(block)) return;
  const auto guide = std::ranges::find_if(guides, [&](const BlueprintData* g) { return g->QueryPos(worldPos); });
  if (guide == guides.end()) return;
  (*guide)->Use(RichItemId(block), worldPos);
  if (BlueprintWorldExtention::HasContentsInPlans(block.ItemId()))
    (*guide)->LayContents([&](Vector3i place) { return place == worldPos; });
  OnChanged(**guide);  // the guide's mark finishes the building if no block is missing
}

// --- Selection of a guide

void BlueprintManager::Select(const KitloCore::Guid& guid) {
  if (guid == _currentBlueprintGuid) return;
  _currentBlueprintGuid = guid;
  const BlueprintData* guide = Find(guid);
  if (guide || guid == KitloCore::Guid::Empty)
    BlueprintOnSightChanged.Raise(guide ? guide->Dimensions() : BlueprintDimensions());
}

void BlueprintManager::BlueprintBlockSelected(Vector3i worldPos, bool isPlayerPos) {
  std::optional<Vector3i>& last = _lastSelectedBlueprintBlockPos;
  if (!BlueprintWorldExtention::MayUsePlans(*_container.GameData())) return;
  // The player's own position can only end a selection, once he is farther than
  // BlueprintAnchorDistance from the guide, or from the block looked at last if no guide is
  // selected.
  if (isPlayerPos) {
    if (!last) return;
    const BlueprintData* selected = GetCurrentBlueprintData();
    const float distance = selected ? selected->DistanceTo(worldPos) : (*last - worldPos).magnitude();
    if (distance <= Constants::BlueprintAnchorDistance) return;
    last.reset();
    return Select(KitloCore::Guid::Empty);
  }
  const BlueprintData* guide = FindOf(_container.World()->CurrentDimension(), worldPos, [&](const BlueprintData& g) {
    return g.At(worldPos) != BlueprintData::Cell::Free;
  });
  if (guide) last = worldPos;
  // Looking at a place without a guide does not drop the selection while a last block is set;
  // walking away does.
  if (guide || !last) Select(guide ? guide->Guid : KitloCore::Guid::Empty);
}

void BlueprintManager::ResetSelectedBlueprint() {
  _currentBlueprintGuid = KitloCore::Guid::Empty;
  BlueprintOnSightChanged.Raise({});
}

// Also has the mark look again at a ghost that the player has left: it may be the last one.
void BlueprintManager::OnPlayerWorldPosChange(INetworkPlayer&, Vector3i oldPos, Vector3i pos) {
  if (_guides.empty()) return;
  // The two cells that his body filled. Version alone goes up, as nothing changed that would need
  // a save or an event.
  for (Vector3i at : {oldPos, oldPos + Vector3i::Up})
    if (BlueprintData* guide =
            FindOf(_container.World()->CurrentDimension(), at, [&](const BlueprintData& g) { return g.QueryPos(at); }))
      ++guide->Version;
  BlueprintBlockSelected(pos, true);
}

KitloCore::Guid BlueprintManager::GetFromLook(std::optional<Vector3i> pos) const {
  const std::optional<Vector3i> at = pos ? pos : _lastSelectedBlueprintBlockPos;
  return at ? GetId(_container.World()->CurrentDimension(), *at) : KitloCore::Guid::Empty;
}

// --- Questions about guides

CountBlocksData BlueprintManager::CountBlocks(const KitloCore::Guid& guid) const {
  const BlueprintData* guide = Find(guid);
  return guide ? guide->CountBlocks() : CountBlocksData();
}

// Leaves out Free cells only, so places that are no longer Missing are included.
std::vector<Vector3i> BlueprintManager::GetAllPositions(const KitloCore::Guid& guid) const {
  std::vector<Vector3i> places;
  if (const BlueprintData* guide = Find(guid))
    for (size_t i = 0; i < guide->Cells().size(); ++i)
      if (guide->Cells()[i] != BlueprintData::Cell::Free) places.push_back(guide->PlaceOf(i));
  return places;
}

}  // namespace Qel::Quarvo
