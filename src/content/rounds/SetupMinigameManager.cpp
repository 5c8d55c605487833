/*
 * Turns blocks that the player places into marks in the records of the loaded world, and runs two
 * long jobs on that world: clearing land and making a finished map. HandleBuild writes one record,
 * then UpdateWorldObjects goes over all records and creates or moves the signs, figures and chests
 * by key. The jobs are routines spread over many frames, and _isWorking lets only one run at a
 * time. Both save the world first, since CopyWorld works on its files. Settings kept under the
 * world's id tell whether a copy made before an earlier clearing still holds all that was built.
 */
#include "content/rounds/SetupMinigameManager.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <unordered_set>

#include "blocks/Block.h"
#include "blocks/BlockSet.h"
#include "content/rounds/MinigameWorldBuilder.h"
#include "content/transfer/OnWorker.h"
#include "content/transfer/PutInPlace.h"
#include "content/transfer/UploadSharedWorldController.h"
#include "core/DebugQel.h"
#include "engine/frame/Application.h"
#include "engine/fx/FacingText.h"
#include "engine/platform/Files.h"
#include "engine/platform/Preferences.h"
#include "engine/scene/SceneObject.h"
#include "entities/EntityPools.h"
#include "entities/drops/DropableItem.h"
#include "entities/views/EntityGo.h"
#include "helpers/game/LocalPlayer.h"
#include "helpers/paths/PathHelper.h"
#include "helpers/values/Conversions.h"
#include "native/BlockDatas.h"
#include "persistence/records/WorldSerializer.h"
#include "persistence/worlds/DataCache.h"
#include "persistence/worlds/WorldHelper.h"
#include "render/chunklets/WorldCuller.h"
#include "shell/EventManager.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/localization/FillText.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IGenerator.h"
#include "shell/ports/ILoadingScreen.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/ISaveManager.h"
#include "shell/ports/IUIManager.h"
#include "shell/ports/PregeneratedWorldsController.h"
#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Path = std::filesystem::path;
using Clock = std::chrono::steady_clock;

namespace {

constexpr auto CLEARING_TIME =
    std::chrono::milliseconds(1);  // time in each frame for clearing columns; their light comes on top

constexpr Vector3i ABOVE(0, 2, 0);  // where the sign of a creature hangs

// Key puts the world's id behind each of these, so every world has its own entries.
constexpr const char *KEPT_COPY = "Copy", *CLEARED_AT = "Cleared", *LAST_MAP = "Map";  // of a world, among the settings

// These entries lie outside the world's records, so a copied world, which gets another id, starts
// without them.
Engine::Preferences& MapSettings() { return Engine::Application::Current().Settings(); }

void Notify(IServiceLocator& container, const char* text) {
  PopUpNotificationPanelOptions notice;
  notice.Text = text;
  container.UIManager()->Show(PanelType::PopUpNotificationPanel, std::move(notice));
}

// Counts columns on the loading screen.
void ShowSteps(IServiceLocator& container, size_t count) {
  // Each later Advance with DeleteFile counts one of these steps, so the loops that follow must
  // call it once for every element, skipped ones too.
  container.LoadingScreen()->Open({.ScreenType = LoadingScreenType::DeleteFile,
                                   .Count = int(count),
                                   .Text = container.LocalizationController()->GetDescription(UIElement::Deleting)});
}

// Moves the first record that fits to the end of the list, and removes others like it. Without one, a new record is
// added.
template <class T, class Test>
T& Renew(std::vector<T>& list, Test isAlike) {
  // The record is copied out before the erasing, which would destroy it. With a list A1, B, A2 and
  // a test that fits A, the result is B, A1. The returned reference holds only until the list
  // changes again, so callers write to it at once.
  const auto found = std::ranges::find_if(list, isAlike);
  T taken = found == list.end() ? T() : *found;
  std::erase_if(list, isAlike);
  return list.emplace_back(std::move(taken));
}

}  // namespace

// Watching starts here as well as in NoteCleared, because the settings may hold a cleared mark
// from an earlier visit to the same world.
SetupMinigameManager::SetupMinigameManager(IServiceLocator& container) : _container(container) {
  _subscriptions.Add<&SetupMinigameManager::OnEjectedGame>(container.EjectedGame, this);
  WatchContents();
}
SetupMinigameManager::~SetupMinigameManager() = default;

// The tools' routines were started with a reference to this life, so it ends before the signs and
// figures are taken away.
void SetupMinigameManager::OnEjectedGame() {
  _life.End();
  Dispose();
}

Vector3i SetupMinigameManager::GetPlayerPos() const { return LocalPlayer(_container)->CurrentPosWorld(); }

// Marks that are already in the records, from an earlier visit too, show at once and not only
// after the next build.
void SetupMinigameManager::Setup() {
  _editActive = true;
  UpdateWorldObjects();
}

// Only what shows the marks goes away. The records stay, and so do the chests, which are real
// blocks, so Setup can show everything again.
void SetupMinigameManager::Dispose() {
  DisposeWorldObjects();
  _editActive = false;
}

// --- Marks

void SetupMinigameManager::HandleBuild(Vector3i blockPosition) {
  using enum ActionKind;
  // The mark lies on top of the block that was built: a block at height 30 gives a mark at height
  // 31.
  const Vector3i place = blockPosition + Vector3i::Up;
  switch (ActiveAction) {
    case None:
    case BlocksSetup:
      break;
    case WorldSpawnPoint:
      SetWorldSpawnPosition(place);
      break;
    case TeamSpawnPoint:
      SetTeamSpawnPoint(ActiveTeam, place);
      break;
    case TeamSacredObjectPoint:
      SetTeamSacredObjectPoint(ActiveTeam, place);
      break;
    case Distributor:
      SetDistributor(ActiveEntityId, ActiveTier, place);
      break;
    case DistributorDropPoint:
      SetDistributorDropPoint(ActiveEntityId, ActiveTier, place);
      break;
    case Trader:
      SetTrader(ActiveEntityId, place, ActiveTeam);
      break;
    case Chest:
      SetChest(place, ActiveChestRarity);
      break;
    case DropPoint:
      SetDropPoint(ActiveTeam, place);
  }
  // Runs for every kind of action, even when no record has changed, so signs that were taken away
  // for the picture return with the next block.
  UpdateWorldObjects();
}

void SetupMinigameManager::SetWorldSpawnPosition(Vector3i position) {
  _container.GameData()->WorldData.WorldSpawnPosition = position;
}
// The map holds one point for each team, so a second mark moves the first.
void SetupMinigameManager::SetTeamSpawnPoint(Team team, Vector3i position) {
  _container.GameData()->WorldData.TeamSpawnPoints[team] = position;
}
void SetupMinigameManager::SetTeamSacredObjectPoint(Team team, Vector3i position) {
  _container.GameData()->WorldData.TeamSacredObjectPoints[team] = position;
}

// A distributor is known by id and tier together, so one id can stand in the records once for each
// tier. Position and drop point are set by separate actions in either order; renewing the record
// keeps the one that is not being set.
DistributorData& SetupMinigameManager::RenewDistributor(EntityId id, uint8_t tier) {
  DistributorData& distributor =
      Renew(_container.GameData()->WorldData.Distributors,
            [id, tier](const DistributorData& known) { return known.Id == id && known.Tier == tier; });
  distributor.Id = id;
  distributor.Tier = tier;
  return distributor;
}
void SetupMinigameManager::SetDistributor(EntityId id, uint8_t tier, Vector3i position) {
  RenewDistributor(id, tier).Position = position;
}
void SetupMinigameManager::SetDistributorDropPoint(EntityId id, uint8_t tier, Vector3i dropPoint) {
  RenewDistributor(id, tier).DropPosition = dropPoint;
}

// Id and team together name a trader. The whole record is assigned anew, so any field not given
// here falls back to its default.
void SetupMinigameManager::SetTrader(EntityId id, Vector3i position, Team team) {
  Renew(_container.GameData()->WorldData.Traders, [id, team](const TraderData& known) {
    return known.Id == id && known.Team == team;
  }) = {.Id = id, .Team = team, .Position = position};
}
// Chests are keyed by place and not by team or rarity: marking the same place again changes its
// rarity, and any other place adds a chest.
void SetupMinigameManager::SetChest(Vector3i position, ChestRarity rarity) {
  _container.GameData()->WorldData.Chests[position] = rarity;
}
void SetupMinigameManager::SetDropPoint(Team team, Vector3i position) {
  // One record for each team remains, even if the list held several before.
  Renew(_container.GameData()->WorldData.DropPoints,
        [team](const DropPointData& known) { return known.Team == team; }) = {.Team = team, .DropPosition = position};
}

// --- What shows the marks

namespace {

// Used for the texts on signs and also within their keys, so two values with the same name would
// share one sign.
std::string NameText(auto value) { return KitloCore::ToString(value); }
std::string BoldText(const std::string& text) { return "<b>" + text + "</b>\n"; }
std::string YellowText(const std::string& text) { return "<color=yellow>" + text + "</color>\n"; }
std::string PlaceText(Vector3i at) { return FillText("<color=red>{0}.{1}.{2}</color>", {at.x, at.y, at.z}); }

}  // namespace

// Goes over all the marks each time. That is cheap to repeat, because signs and figures are found
// again by key and only moved, and a chest that already stands is left alone.
void SetupMinigameManager::UpdateWorldObjects() {
  const WorldData& world = _container.GameData()->WorldData;
  UpdateWorldSpawnPointWorldObject(world.WorldSpawnPosition);
  for (const auto& [team, position] : world.TeamSpawnPoints) UpdateTeamSpawnPointWorldObject(team, position);
  for (const auto& [team, position] : world.TeamSacredObjectPoints) UpdateTeamSacredObjectWorldObject(team, position);
  for (const DistributorData& distributor : world.Distributors) UpdateDistributorWorldObject(distributor);
  for (const TraderData& trader : world.Traders) UpdateTraderWorldObject(trader);
  for (const auto& [position, rarity] : world.Chests) UpdateChestWorldObject(position, rarity);
  for (const DropPointData& point : world.DropPoints) UpdateDropPointWorldObject(point);
}

// The fixed key means that the world has a single sign of this kind, which moves with the mark.
void SetupMinigameManager::UpdateWorldSpawnPointWorldObject(Vector3i position) {
  UpdateSign("world_spawn_point", BoldText("WorldSpawnPoint") + PlaceText(position), position);
}
void SetupMinigameManager::UpdateTeamSpawnPointWorldObject(Team team, Vector3i position) {
  UpdateSign(NameText(team) + "_spawn_point",
             BoldText("TeamSpawnPoint") + YellowText(NameText(team)) + PlaceText(position), position);
}
void SetupMinigameManager::UpdateTeamSacredObjectWorldObject(Team team, Vector3i position) {
  UpdateSign(NameText(team) + "_sacred_object_point",
             BoldText("TeamSacredObject") + YellowText(NameText(team)) + PlaceText(position), position);
}

// Shows one record as a figure with a sign above it, and a second sign where the goods fall.
// Figure and first sign share a key without a clash, because they lie in separate maps. Id and
// tier are both part of it, as in RenewDistributor, so tiers 1 and 2 of one id get their own
// signs.
void SetupMinigameManager::UpdateDistributorWorldObject(const DistributorData& distributor) {
  const std::string key = FillText("distributor_{0}_{1}", {NameText(distributor.Id), int(distributor.Tier)});
  const std::string text = BoldText(NameText(distributor.Id)) + YellowText(std::to_string(distributor.Tier));
  UpdateEntity(key + "_point", EntityId::Distributor, distributor.Position);
  UpdateSign(key + "_point", text + PlaceText(distributor.Position), distributor.Position + ABOVE);
  UpdateSign(key + "_drop_point", text + "<i>DropPoint</i>\n" + PlaceText(distributor.DropPosition),
             distributor.DropPosition);
}

// The key is built from id and team, the same pair by which SetTrader finds a record, so a moved
// trader keeps its figure and sign.
void SetupMinigameManager::UpdateTraderWorldObject(const TraderData& trader) {
  const std::string key = FillText("trader_{0}_{1}_spawn_point", {NameText(trader.Id), NameText(trader.Team)});
  UpdateEntity(key, EntityId::Trader, trader.Position);
  UpdateSign(key, BoldText(NameText(trader.Id)) + YellowText(NameText(trader.Team)) + PlaceText(trader.Position),
             trader.Position + ABOVE);
}

// The place is part of the key, since many chests can have the same rarity. The chest itself fills
// the marked block, so its sign hangs one block higher.
void SetupMinigameManager::UpdateChestWorldObject(Vector3i position, ChestRarity rarity) {
  UpdateBlock(position, ItemId::Chest, 0);
  UpdateSign(FillText("chest_{0}_{1}.{2}.{3}_spawn_point", {NameText(rarity), position.x, position.y, position.z}),
             YellowText(NameText(rarity)) + PlaceText(position), position + Vector3i::Up);
}

void SetupMinigameManager::UpdateDropPointWorldObject(const DropPointData& point) {
  UpdateSign(NameText(point.Team) + "_drop_point",
             BoldText("DropPoint") + YellowText(NameText(point.Team)) + PlaceText(point.DropPosition),
             point.DropPosition);
}

// The sign under that key, or a new one.
Engine::SceneObject& SetupMinigameManager::GetSignGO(const std::string& uniqueKey) {
  // An unknown key gives an empty reference here, and the object is made for it in the next lines.
  Engine::ObjectRef& sign = _signs[uniqueKey];
  if (!sign) {
    sign = Engine::SceneObject::Create("Sign of the map");
    sign->Add<Engine::FacingText>();
  }
  return *sign;
}

// Text and place are both set on every call, because a sign that is used again may belong to a
// mark that has moved.
void SetupMinigameManager::UpdateSign(const std::string& uniqueKey, const std::string& signText, Vector3i position) {
  constexpr Engine::Color DARK{0.05f, 0.06f, 0.1f, 0.6f};
  constexpr float WIDTH = 400;  // pixels, so that lines can break
  Engine::SceneObject& sign = GetSignGO(uniqueKey);
  sign.Pose.SetPosition(ToV3(position));
  sign.Find<Engine::FacingText>()->SetText(signText, {.Outline = DARK}, WIDTH);
}

void SetupMinigameManager::UpdateEntity(const std::string& uniqueKey, EntityId id, Vector3i position) {
  // When the pool gives no figure, the entry stays empty and the next update tries again.
  Engine::Ref<EntityGo>& figure = _entities[uniqueKey];
  if (!figure)
    if (EntityGo* view = _container.EntityPools()->GetEntityGo(id, 0)) {
      // Set while the figure serves as a mark; DisposeWorldObjects takes it back before the pool
      // gets the figure again.
      view->Indestructible = true;
      figure = Engine::Ref<EntityGo>(view);
    }
  // The figure is put half a block lower than the mark: for a mark at height 31 it is at 30.5.
  if (figure) figure->Pose().SetPosition(ToV3(position) - Engine::Vec3(0, 0.5f, 0));
}

void SetupMinigameManager::UpdateBlock(Vector3i position, ItemId itemId, uint8_t decorId) {
  const BlockDataPosition at = _container.World()->GetBlockDataPosition(position);
  // Does nothing where no column is loaded or while there is no player, whose place is needed
  // below. It also stops if the item already stands there, so that repeated updates do not build
  // the chest again; only the item id is compared, not decorId.
  if (!at.Chunk || !LocalPlayer(_container) || at.BlockData().ItemId() == itemId) return;
  const Block& block = BlockSet::GetBlock(itemId, decorId);
  bool sendChanges = false;
  // The position handed to ConstructOrdinary is relative to the player, while the target block is
  // found by its place in the world.
  block.Build(block.ConstructOrdinary(ToV3(position - GetPlayerPos()), itemId, decorId), at, sendChanges, _container,
              true, nullptr, false);
}

void SetupMinigameManager::DisposeWorldObjects() {
  // Both maps are emptied before their contents are released, so the next update makes new signs
  // and figures and finds no old references.
  for (auto& [key, sign] : std::exchange(_signs, {})) Engine::Destroy(sign);
  for (auto& [key, figure] : std::exchange(_entities, {})) {
    if (!figure) continue;
    // The pool hands figures out again, and the next user must not get one that still carries the
    // mark's setting.
    figure->Indestructible = false;
    _container.EntityPools()->Put(*figure);
  }
}

// --- Copies. Those that were made of a world stand among the settings, so that no visit to the editor adds needless
// ones.

std::string SetupMinigameManager::Key(const char* what) const {
  // For world 12 and the word Copy this gives MapEditor.Copy.12.
  return FillText("MapEditor.{0}.{1}", {what, _container.GameData()->WorldData.WorldId});
}

// Stores the count of changed blocks as it is now, for IsKept to compare. CleanUpWorld calls it
// after copying and again after clearing, so that the tool's own changes are not taken for
// something the player has built.
void SetupMinigameManager::NoteCleared() {
  MapSettings().Set(Key(CLEARED_AT), std::to_string(_container.GameData()->WorldData.ChangedBlocksCount));
  WatchContents();
}

void SetupMinigameManager::WatchContents() {
  // Dropping the old subscriptions first keeps repeated calls from adding up.
  _contents.Clear();
  // Without a cleared mark there is nothing to forget, so nothing is watched. The first two tests
  // allow for a manager that is made while no world is loaded.
  if (!_container.TileEntityManager() || !_container.GameData() || !MapSettings().Has(Key(CLEARED_AT))) return;
  _contents.Add<&SetupMinigameManager::OnOperationDone>(_container.TileEntityManager()->OperationDone, this);
  _contents.Add<&SetupMinigameManager::ForgetCleared>(_container.EventManager()->GameRulesChanged, this);
}

// Somebody has filled a chest or written on a sign, or friends may come and do so: their operations are not announced
// here. No block has changed, but that, too, must be kept.
void SetupMinigameManager::ForgetCleared() {
  // With the mark gone, IsKept no longer finds a count that fits, and the next tool makes a new
  // copy. One such event is enough, so watching stops until NoteCleared starts it again.
  MapSettings().Delete(Key(CLEARED_AT));
  _contents.Clear();
}

// Whether there is a copy of the land before it was cleared, and nobody has built or filled anything since then.
bool SetupMinigameManager::IsKept() const {
  // An id of 0 means that no copy was ever noted. The folder is looked up too, as the copy may
  // have been deleted since. Last, the counts must be equal: if 120 was noted and the world now
  // stands at 121, something was built and a new copy is needed.
  const int copy = MapSettings().Get(Key(KEPT_COPY), 0);
  return copy != 0 && Engine::Files::Exists(PathHelper::WorldPath({}, copy)) &&
         MapSettings().Get(Key(CLEARED_AT), "") == std::to_string(_container.GameData()->WorldData.ChangedBlocksCount);
}

// The id for a finished map: that of the last one, unless somebody has played there.
int SetupMinigameManager::MapId() const {
  // Using the same id again lets a new version replace the last one, so that repeated uploads do
  // not pile up worlds. If that map was deleted, or has players in its records, the list is empty
  // and a new id is taken.
  const int last = MapSettings().Get(Key(LAST_MAP), 0);
  const auto maps = _container.DataCache()->GetGameDatas(
      [last](const GameData& world) { return world.WorldData.WorldId == last && world.GetPlayers().empty(); });
  return maps.empty() ? WorldHelper::NewWorldId() : last;
}

Engine::Routine SetupMinigameManager::SaveWorld() {
  // The flag is shared with the callback, which may still come after this routine has ended.
  const auto isSaved = std::make_shared<bool>(false);
  _container.World()->SaveWorld([isSaved] { *isSaved = true; }, true);
  while (!*isSaved) co_await Engine::NextFrame();
  // Throwing here stops the caller before it copies or clears anything, and its catch block shows
  // the message.
  if (_container.SaveManager()->HasFailed()) throw std::runtime_error("The world could not be saved.");
}

SetupMinigameManager::GamePtr SetupMinigameManager::MakeCopy(const std::string& nameEnd, int id) const {
  // Changes are made to a copy of the records in memory, so the loaded world keeps its id and
  // name. Nothing is written until CopyWorld.
  auto copy = std::make_shared<GameData>(_container.GameData()->Copy());
  WorldData& world = copy->WorldData;
  std::string name = PathHelper::GetPureName(world.WorldName) + nameEnd;
  // If the name with its ending is not allowed, the plain name is used; the id in the folder name
  // still tells the two worlds apart.
  if (!WorldHelper::CheckName(name)) name = PathHelper::GetPureName(world.WorldName);
  world.WorldId = id;
  world.WorldName = PathHelper::GetComplexDirName(name, world.WorldId);
  return copy;
}

// Builds the new world in a work folder and moves it to its target only when it is complete, so a
// failure on the way leaves an older map at the target as it was.
Engine::Routine SetupMinigameManager::CopyWorld(GamePtr copy, std::function<void(const Path&)> prepare) {
  const Path folder = PathHelper::NewWorkPath("map"), source = PathHelper::WorldPath({}, -1),
             target = PathHelper::WorldPath({}, copy->WorldData.WorldId);
  // Made on the main thread before the worker starts, so the worker sees only bytes and never the
  // live records.
  const std::vector<uint8_t> record = WorldSerializer::Serialize(*copy);
  _container.LoadingScreen()->OpenBlocker();
  const Engine::Async<bool> copied = RunOnWorker(
      [folder, source, target, record, prepare] {
        PathHelper::CopyDirectory(source, folder, true, true);
        // Both world files came along from the source and still carry its id and name, so both are
        // overwritten with the new record.
        for (const char* name : {"level", "level_buff"})
          if (!Engine::Files::Write(folder / name, std::as_bytes(std::span(record))))
            throw std::runtime_error("The copy of the world cannot be written.");
        // Runs while the files are still in the work folder, so a throw from it also keeps the
        // target unchanged.
        if (prepare) prepare(folder);
        PutInPlace(folder, target);
        if (Engine::Files::Exists(folder)) Engine::Files::DeleteTree(folder);  // an older map
      },
      Core::Priority::Medium);
  while (!copied.IsDone()) co_await Engine::NextFrame();
  // The blocker is lifted before Result can throw; otherwise a failed copy would leave it on the
  // screen.
  _container.LoadingScreen()->Advance(LoadingScreenType::Blocker);
  copied.Result();  // throws what went wrong
  // The cache may know an older world under this id, so it has to read this one anew.
  _container.DataCache()->Invalidate(copy->WorldData.WorldId);
}

// --- Tools

void SetupMinigameManager::HandleSelectedAction() {
  // Sets the flag and tests it in one step. UploadWorld uses the same flag, so neither job can
  // change the world while the other copies it; each routine clears it at its end.
  if (std::exchange(_isWorking, true)) return;
  Engine::Application::Current().Routines().Start(CleanUpWorld(ActiveBlocksSetupAction), _life.Ref());
}

// Clears the land around the player, and makes him a platform if he wants one.
Engine::Routine SetupMinigameManager::CleanUpWorld(BlocksSetupActionKind tool) {
  // Saves, makes a copy if needed, clears, and last deletes the other saved columns. The order
  // matters: a failed save or copy throws before anything has been removed.
  const bool isPlatform = tool == BlocksSetupActionKind::CreatePlayerPlatform;
  // Read once, so that a change of the setting during the many frames of work does not mix two
  // sizes.
  const int size = WorldSize;
  try {
    const Engine::Routine saved = SaveWorld();
    co_await saved;
    if (!IsKept()) {
      // Ends with this block: the world stands still only while its files are copied.
      const Engine::Hold pause = _container.VantorEvents()->Pause("a world is copied");
      const GamePtr copy = MakeCopy(" 2", WorldHelper::NewWorldId());
      const Engine::Routine copied = CopyWorld(copy, {});
      co_await copied;
      // Noted only after the copy has succeeded, so a failed one is never taken for a kept one.
      MapSettings().Set(Key(KEPT_COPY), copy->WorldData.WorldId);
      NoteCleared();
    }
    // Stays false when clearing ends early. Then no platform is built and no saved column is
    // deleted.
    const auto isDone = std::make_shared<bool>(false);
    if (_container.World()->IsWorldBuilded()) {  // else the player leaves, or travels
      // Taken before the clearing, which lasts for many frames in which the player may move, so
      // the platform lies where he stood at the start.
      const Vector3i player = GetPlayerPos();
      CleanUpEntities();
      CleanUpDrop();
      CleanUpWorldGeneration();
      const std::vector<Chunk2i> land = _container.World()->GetAllChunksPos();
      // For a platform the size is 0, so no column counts as near and all but the player's own
      // become empty.
      const Engine::Routine cleared = CleanUpLeastChunks(land, isPlatform ? 0 : size, isDone);
      co_await cleared;
      if (*isDone) {
        // One layer right below the player's place. With size 5 it reaches from 2 blocks before
        // him to 2 behind; with size 4, from 2 before to 1 behind.
        if (isPlatform)
          CreatePlatform(BlockDatas::GrassBlock, player - Vector3i(size / 2, 1, size / 2), {size, 1, size});
        const Engine::Routine ended = EndLandHere(land);
        co_await ended;
        NoteCleared();
        Notify(_container, isPlatform ? "Player Platform Created" : "Clean Up Completed");
      }
    }
  } catch (const std::exception& failure) {
    Notify(_container, failure.what());
  }
  // Reached after a failure or an early end too, when some of the announced steps were never
  // counted.
  _container.LoadingScreen()->DropSteps({LoadingScreenType::DeleteFile});
  _isWorking = false;
}

// New creatures are turned off before the present ones are removed, so that the land does not fill
// up again in between.
void SetupMinigameManager::CleanUpEntities() {
  IEntityLifeCycleSystem& creatures = *_container.EntityLifeCycleSystem();
  creatures.DisablePopulateWorld();
  creatures.DisposeAllEntities();
  creatures.Stop();
}

void SetupMinigameManager::CleanUpDrop() {
  const auto items = _container.DropManager()->Items();
  for (const auto& item : items) item->Dispose();
}

// Stops generation, so that nothing grows around the map.
void SetupMinigameManager::CleanUpWorldGeneration() {
  // The build that is under way is stopped as well as later ones; otherwise it could still put
  // land beside the cleared columns.
  _container.Generator()->AbortBuild();
  _container.Generator()->SetGenerationIsOn(false);
  _container.WorldCuller()->SetCullingIsOn(false);
  // A second run of the tool must not subscribe twice.
  _travels.Clear();
  _travels.Add<&SetupMinigameManager::OnWorldDestroyed>(_container.World()->WorldDestroyed, this);
}

// Who goes to another dimension needs land there.
void SetupMinigameManager::OnWorldDestroyed() {
  if (_container.Generator()) _container.Generator()->SetGenerationIsOn(true);
}

// Clears these columns, some in each frame. Ends early when the player leaves, or travels.
Engine::Routine SetupMinigameManager::CleanUpLeastChunks(std::vector<Chunk2i> land, int worldSize,
                                                         std::shared_ptr<bool> isDone) {
  // One fixed place for the whole run, so that every column is measured from the same point even
  // if the player moves.
  const Vector3i player = GetPlayerPos();
  ShowSteps(_container, land.size());
  auto pause = Clock::now() + CLEARING_TIME;
  for (const Chunk2i& place : land) {
    _container.LoadingScreen()->Advance(LoadingScreenType::DeleteFile);
    // Columns of another dimension are left as they are, but their step has been counted above.
    if (place.Dimension != _container.World()->CurrentDimension()) continue;
    Chunk* column = _container.World()->GetChunk(place);
    // Returns without setting isDone, which tells CleanUpWorld to leave out everything that
    // follows.
    if (!column || !_container.World()->IsWorldBuilded()) co_return;
    CleanUpColumn(*column, player, worldSize);
    // The time is checked only after a whole column, so each frame clears at least one, however
    // long it takes.
    if (Clock::now() < pause) continue;
    co_await Engine::NextFrame();
    pause = Clock::now() + CLEARING_TIME;
  }
  *isDone = true;
}

// Far columns become empty; near ones lose what lies below the ground on which the player stands.
void SetupMinigameManager::CleanUpColumn(Chunk& column, Vector3i player, int worldSize) {
  const Chunk2i place = column.WorldPos();
  // Measured from the column's corner to the player. With worldSize 2 the reach is 32 blocks: for
  // a player at x 20, z 5, the column at 48, 0 is about 28.4 away and near, while the one at -16,
  // 0 is about 36.3 away and far.
  const float distance = std::hypot(float(place.Pos.x - player.x), float(place.Pos.z - player.z));
  const bool isNear = distance < float(worldSize * Chunk::SIZE_X);
  const bool isHome = place.Pos == Vector2i(player.x & ~15, player.z & ~15);
  // For a near column and a player at height 64, layers 0 to 62 go and layer 63, on which he
  // stands, remains. If his own column is not near, as with size 0, it is left whole so that he
  // keeps his ground.
  const int top = isNear ? player.y - 1 : isHome ? 0 : Chunk::SIZE_Y;
  // The clamp covers a player below the world or above it: at height 0 the top would be -1, and
  // nothing is cleared.
  for (int i = 0; i < std::clamp(top, 0, Chunk::SIZE_Y) * Native::COLUMN_AREA; ++i) {
    const BlockData block = column.GetBlockUnsafe(i);
    if (block == BlockDatas::AirBlock) continue;
    // The index holds height, x and z from high to low bits: 1234 is height 4, x 13, z 2.
    const Vector3i at(i >> 4 & 15, i >> 8, i & 15);
    const Vector3i inWorld = at + Vector3i(place.Pos.x, 0, place.Pos.z);
    // Done while the block is still in place, since its data is handed over; otherwise the record
    // of a chest would outlive the chest.
    _container.TileEntityManager()->UnregisterTileEntity(place.Dimension, block, inWorld);
    column.SetBlock(at, BlockDatas::AirBlock, true);
  }
}

// Makes these columns the whole world: others are deleted, and no new land is generated. All of it stays in the copy.
Engine::Routine SetupMinigameManager::EndLandHere(std::vector<Chunk2i> land) {
  constexpr int FILES_A_FRAME = 100;
  // In any other dimension nothing is deleted and the world is not marked as whole.
  if (_container.World()->CurrentDimension() != DimensionType::Upper) co_return;
  _container.GameData()->WorldData.LoadWholeWorld = true;
  std::vector<Chunk2i> others = _container.SaveManager()->SavedColumns();
  // A set makes each lookup quick, as there may be many saved columns and many loaded ones.
  std::erase_if(others, [kept = std::unordered_set<Chunk2i>(land.begin(), land.end())](const Chunk2i& place) {
    return kept.contains(place);
  });
  ShowSteps(_container, others.size());
  int count = 0;
  // No column is deleted while a save is running, and that is tested anew before each one.
  for (const Chunk2i& place : others) {
    while (_container.SaveManager()->IsSaving()) co_await Engine::NextFrame();
    _container.SaveManager()->SafeDelete(place);
    _container.LoadingScreen()->Advance(LoadingScreenType::DeleteFile);
    if (++count % FILES_A_FRAME == 0) co_await Engine::NextFrame();
  }
}

void SetupMinigameManager::CreatePlatform(BlockData block, Vector3i origin, Vector3i size) {
  EvolvedBlocks platform;
  // All blocks are gathered first and then applied in a single update, not one for each block.
  for (int x = 0; x < size.x; ++x)
    for (int y = 0; y < size.y; ++y)
      for (int z = 0; z < size.z; ++z) _container.World()->AddUpdatedBlock(platform, origin + Vector3i(x, y, z), block);
  _container.World()->UpdateBlockWithRender(platform, true, false);
}

// --- The finished map

void SetupMinigameManager::UploadWorld() {
  if (std::exchange(_isWorking, true)) return;
  Engine::Application::Current().Routines().Start(Upload(), _life.Ref());
}

// Takes the picture, saves, copies the world under the map's id, fills in the copy, and hands it
// to the catalogue. The world that is being edited keeps its blocks and records.
Engine::Routine SetupMinigameManager::Upload() {
  try {
    PregeneratedWorldsController* catalogue = _container.Network()->PregeneratedWorlds();
    DisposeWorldObjects();  // they would stand in the picture
    // One frame passes so that the signs are gone from the screen before the picture is taken.
    co_await Engine::NextFrame();
    LocalPlayer(_container)->TakeAutoScreenshot();
    const Engine::Async<bool> drawn = RunOnWorker([] {}, Core::Priority::Low);  // ends when the picture is written
    co_await drawn;
    const Engine::Routine saved = SaveWorld();
    co_await saved;
    // Shared with the upload's callback, which can come after this routine has ended. The world
    // stays paused until the last owner lets go, or the callback empties it.
    auto pause = std::make_shared<Engine::Hold>(_container.VantorEvents()->Pause("a map is made"));
    const GamePtr map = MakeCopy(" map", MapId());
    MapSettings().Set(Key(LAST_MAP), map->WorldData.WorldId);
    // Has to come before CopyWorld, which writes the records to bytes at its very start, and
    // before the lambda takes its own copy of them for the worker.
    CompleteMinigameWorldData(*map, ActiveMultiplayerType);
    const Engine::Routine made = CopyWorld(
        map, [records = map->WorldData](const Path& folder) { MinigameWorldBuilder::FillInWorld(folder, records); });
    co_await made;
    // Without a catalogue the finished map simply stays among the saved worlds, and the pause ends
    // with the routine.
    if (catalogue)
      catalogue->Upload(map, false,
                        [&container = _container, pause](UploadSharedWorldPhase phase, bool success, bool isQuiet,
                                                         const std::string&) {
                          const bool isDone = phase == UploadSharedWorldPhase::Final && success;
                          if (isDone) container.UIManager()->ShowNotice(UIElement::SharedWorldSuccessMessage);
                          if (!success && !isQuiet) container.UIManager()->ShowNotice(UIElement::UploadingFailed);
                          // A success in an earlier phase keeps the pause, as more is to come.
                          // Final success or any failure, even a quiet one, ends it.
                          if (isDone || !success) *pause = {};
                        });
  } catch (const std::exception& failure) {
    Notify(_container, failure.what());
  }
  _isWorking = false;
}

}  // namespace Qel::Quarvo
