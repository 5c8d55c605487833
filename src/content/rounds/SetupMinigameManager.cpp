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
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/localization/FillText.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IGenerator.h"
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
    std::chrono::milliseconds(1);  // of a frame, for clearing columns; their light takes more

constexpr const char *KEPT_COPY = "Copy", *CLEARED_AT = "Cleared", *LAST_MAP = "Map";  // of a world, among the settings

Engine::Preferences& MapSettings() { return Engine::Application::Current().Settings(); }

void Notify(IServiceLocator& container, const char* text) {
  PopUpNotificationPanelOptions notice;
  notice.Text = text;
  container.UIManager()->Show(PanelType::PopUpNotificationPanel, std::move(notice));
}

// Moves the first record that fits to the end of the list, and removes others like it. Without one, a new record is
// added.
template <class T, class Test>
T& Renew(std::vector<T>& list, Test isAlike) {
  const auto found = std::ranges::find_if(list, isAlike);
  T taken = found == list.end() ? T() : *found;
  std::erase_if(list, isAlike);
  return list.emplace_back(std::move(taken));
}

}  // namespace

SetupMinigameManager::SetupMinigameManager(IServiceLocator& container) : _container(container) {
  _subscriptions.Add<&SetupMinigameManager::OnEjectedGame>(container.EjectedGame, this);
}
SetupMinigameManager::~SetupMinigameManager() = default;

void SetupMinigameManager::OnEjectedGame() {
  _life.End();
  Dispose();
}

void SetupMinigameManager::Setup() {
  _editActive = true;
  UpdateWorldObjects();
}

void SetupMinigameManager::Dispose() {
  DisposeWorldObjects();
  _editActive = false;
}

// --- Marks

void SetupMinigameManager::HandleBuild(Vector3i blockPosition) {
  SetMark(blockPosition + Vector3i::Up);
  UpdateWorldObjects();
}

void SetupMinigameManager::SetMark(Vector3i place) {
  using enum SetupMinigameActionKind;
  WorldData& world = _container.GameData()->WorldData;
  const auto isDistributor = [this](const DistributorData& d) {
    return d.Id == ActiveEntityId && d.Tier == ActiveTier;
  };
  switch (ActiveAction) {
    case None:
    case BlocksSetup:
      return;
    case WorldSpawnPoint:
      world.WorldSpawnPosition = place;
      return;
    case TeamSpawnPoint:
      world.TeamSpawnPoints[ActiveTeam] = place;
      return;
    case TeamSacredObjectPoint:
      world.TeamSacredObjectPoints[ActiveTeam] = place;
      return;
    case Distributor:
    case DistributorDropPoint: {
      DistributorData& distributor = Renew(world.Distributors, isDistributor);
      distributor.Id = ActiveEntityId;
      distributor.Tier = ActiveTier;
      (ActiveAction == Distributor ? distributor.Position : distributor.DropPosition) = place;
      return;
    }
    case Trader:
      Renew(world.Traders, [this](const TraderData& t) { return t.Id == ActiveEntityId && t.Team == ActiveTeam; }) = {
          .Id = ActiveEntityId, .Team = ActiveTeam, .Position = place};
      return;
    case Chest:
      world.Chests[place] = ActiveChestRarity;
      return;
    case DropPoint:
      Renew(world.DropPoints, [this](const DropPointData& p) { return p.Team == ActiveTeam; }) = {
          .Team = ActiveTeam, .DropPosition = place};
  }
}

void SetupMinigameManager::UpdateWorldObjects() {
  const WorldData& world = _container.GameData()->WorldData;
  const auto yellow = [](const std::string& text) { return "<color=yellow>" + text + "</color>\n"; };
  const auto red = [](Vector3i at) {
    return "<color=red>" + std::to_string(at.x) + "." + std::to_string(at.y) + "." + std::to_string(at.z) + "</color>";
  };
  const auto bold = [](const std::string& text) { return "<b>" + text + "</b>\n"; };
  const auto name = [](auto value) { return KitloCore::ToString(value); };
  const Vector3i above(0, 2, 0);

  UpdateSign("world_spawn_point", bold("WorldSpawnPoint") + red(world.WorldSpawnPosition), world.WorldSpawnPosition);
  for (const auto& [team, at] : world.TeamSpawnPoints)
    UpdateSign(name(team) + "_spawn_point", bold("TeamSpawnPoint") + yellow(name(team)) + red(at), at);
  for (const auto& [team, at] : world.TeamSacredObjectPoints)
    UpdateSign(name(team) + "_sacred_object_point", bold("TeamSacredObject") + yellow(name(team)) + red(at), at);
  for (const DistributorData& d : world.Distributors) {
    const std::string key = "distributor_" + name(d.Id) + "_" + std::to_string(d.Tier);
    const std::string text = bold(name(d.Id)) + yellow(std::to_string(d.Tier));
    UpdateEntity(key + "_point", EntityId::Distributor, d.Position);
    UpdateSign(key + "_point", text + red(d.Position), d.Position + above);
    UpdateSign(key + "_drop_point", text + "<i>DropPoint</i>\n" + red(d.DropPosition), d.DropPosition);
  }
  for (const TraderData& trader : world.Traders) {
    const std::string key = "trader_" + name(trader.Id) + "_" + name(trader.Team) + "_spawn_point";
    UpdateEntity(key, EntityId::Trader, trader.Position);
    UpdateSign(key, bold(name(trader.Id)) + yellow(name(trader.Team)) + red(trader.Position), trader.Position + above);
  }
  for (const auto& [at, rarity] : world.Chests) {
    UpdateChest(at);
    UpdateSign("chest_" + name(rarity) + "_" + std::to_string(at.x) + "." + std::to_string(at.y) + "." +
                   std::to_string(at.z) + "_spawn_point",
               yellow(name(rarity)) + red(at), at + Vector3i::Up);
  }
  for (const DropPointData& point : world.DropPoints)
    UpdateSign(name(point.Team) + "_drop_point", bold("DropPoint") + yellow(name(point.Team)) + red(point.DropPosition),
               point.DropPosition);
}

void SetupMinigameManager::UpdateSign(const std::string& uniqueKey, const std::string& text, Vector3i place) {
  constexpr Engine::Color DARK{0.05f, 0.06f, 0.1f, 0.6f};
  constexpr float WIDTH = 400;  // pixels, so that lines can break
  Engine::ObjectRef& sign = _signs[uniqueKey];
  if (!sign) {
    sign = Engine::SceneObject::Create("Sign of the map");
    sign->Add<Engine::FacingText>();
  }
  sign->Pose.SetPosition(ToV3(place));
  sign->Find<Engine::FacingText>()->SetText(text, {.Outline = DARK}, WIDTH);
}

void SetupMinigameManager::UpdateEntity(const std::string& uniqueKey, EntityId id, Vector3i place) {
  Engine::Ref<EntityGo>& figure = _entities[uniqueKey];
  if (!figure)
    if (EntityGo* view = _container.EntityPools()->GetEntityGo(id, 0)) {
      view->Indestructible = true;
      figure = Engine::Ref<EntityGo>(view);
    }
  if (figure) figure->Pose().SetPosition(ToV3(place) - Engine::Vec3(0, 0.5f, 0));
}

void SetupMinigameManager::UpdateChest(Vector3i place) {
  const BlockDataPosition at = _container.World()->GetBlockDataPosition(place);
  const IClientPlayerController* player = LocalPlayer(_container);
  if (!at.Chunk || !player || at.BlockData().ItemId() == ItemId::Chest) return;
  const Block& chest = BlockSet::GetBlock(ItemId::Chest, 0);
  bool sendChanges = false;
  chest.Build(chest.ConstructOrdinary(ToV3(place - player->CurrentPosWorld()), ItemId::Chest, 0), at, sendChanges,
              _container, true, nullptr, false);
}

void SetupMinigameManager::DisposeWorldObjects() {
  for (auto& [key, sign] : std::exchange(_signs, {})) Engine::Destroy(sign);
  for (auto& [key, figure] : std::exchange(_entities, {})) {
    if (!figure) continue;
    figure->Indestructible = false;
    _container.EntityPools()->Put(*figure);
  }
}

// --- Copies. Those that were made of a world stand among the settings, so that no visit to the editor adds needless
// ones.

std::string SetupMinigameManager::Key(const char* what) const {
  return FillText("MapEditor.{0}.{1}", {what, _container.GameData()->WorldData.WorldId});
}

void SetupMinigameManager::NoteCleared() const {
  MapSettings().Set(Key(CLEARED_AT), std::to_string(_container.GameData()->WorldData.ChangedBlocksCount));
}

// Whether there is a copy of the land before it was cleared, and nobody has built anything since then.
bool SetupMinigameManager::IsKept() const {
  const int copy = MapSettings().Get(Key(KEPT_COPY), 0);
  return copy != 0 && Engine::Files::Exists(PathHelper::WorldPath({}, copy)) &&
         MapSettings().Get(Key(CLEARED_AT), "") == std::to_string(_container.GameData()->WorldData.ChangedBlocksCount);
}

// The id for a finished map: that of the last one, unless somebody has played there.
int SetupMinigameManager::MapId() const {
  const int last = MapSettings().Get(Key(LAST_MAP), 0);
  const auto maps = _container.DataCache()->GetGameDatas(
      [last](const GameData& world) { return world.WorldData.WorldId == last && world.GetPlayers().empty(); });
  return maps.empty() ? WorldHelper::NewWorldId() : last;
}

Engine::Routine SetupMinigameManager::SaveWorld() {
  const auto isSaved = std::make_shared<bool>(false);
  _container.World()->SaveWorld([isSaved] { *isSaved = true; }, true);
  while (!*isSaved) co_await Engine::NextFrame();
  if (_container.SaveManager()->HasFailed()) throw std::runtime_error("The world could not be saved.");
}

SetupMinigameManager::GamePtr SetupMinigameManager::MakeCopy(const std::string& nameEnd, int id) const {
  auto copy = std::make_shared<GameData>(_container.GameData()->Copy());
  WorldData& world = copy->WorldData;
  std::string name = PathHelper::GetPureName(world.WorldName) + nameEnd;
  if (!WorldHelper::CheckName(name)) name = PathHelper::GetPureName(world.WorldName);
  world.WorldId = id;
  world.WorldName = PathHelper::GetComplexDirName(name, world.WorldId);
  return copy;
}

Engine::Routine SetupMinigameManager::CopyWorld(GamePtr copy, std::function<void(const Path&)> prepare) {
  const Path folder = PathHelper::NewWorkPath("map"), source = PathHelper::WorldPath({}, -1),
             target = PathHelper::WorldPath({}, copy->WorldData.WorldId);
  const std::vector<uint8_t> record = WorldSerializer::Serialize(*copy);
  const Engine::Async<bool> copied = RunOnWorker(
      [folder, source, target, record, prepare] {
        PathHelper::CopyDirectory(source, folder, true, true);
        for (const char* name : {"level", "level_buff"})
          if (!Engine::Files::Write(folder / name, std::as_bytes(std::span(record))))
            throw std::runtime_error("The copy of the world cannot be written.");
        if (prepare) prepare(folder);
        PutInPlace(folder, target);
        if (Engine::Files::Exists(folder)) Engine::Files::DeleteTree(folder);  // an older map
      },
      Core::Priority::Medium);
  co_await copied;
  _container.DataCache()->Invalidate(copy->WorldData.WorldId);
}

// --- Tools

void SetupMinigameManager::HandleSelectedAction() {
  if (std::exchange(_isWorking, true)) return;
  Engine::Application::Current().Routines().Start(RunTool(ActiveBlocksSetupAction), _life.Ref());
}

Engine::Routine SetupMinigameManager::RunTool(BlocksSetupActionKind tool) {
  const bool isPlatform = tool == BlocksSetupActionKind::CreatePlayerPlatform;
  try {
    const Engine::Routine saved = SaveWorld();
    co_await saved;
    if (!IsKept()) {
      const Engine::Hold pause = _container.VantorEvents()->Pause("a world is copied");
      const GamePtr copy = MakeCopy(" 2", WorldHelper::NewWorldId());
      const Engine::Routine copied = CopyWorld(copy, {});
      co_await copied;
      MapSettings().Set(Key(KEPT_COPY), copy->WorldData.WorldId);
      NoteCleared();
    }
    const auto isGone = [this] { return !_container.World()->IsWorldBuilded(); };  // the player leaves, or travels
    if (isGone()) {
      _isWorking = false;
      co_return;
    }
    const Vector3i player = LocalPlayer(_container)->CurrentPosWorld();
    CleanUpLiving();
    _container.Generator()->AbortBuild();
    _container.Generator()->SetGenerationIsOn(false);
    _container.WorldCuller()->SetCullingIsOn(false);
    _travels.Clear();
    _travels.Add<&SetupMinigameManager::OnWorldDestroyed>(_container.World()->WorldDestroyed, this);
    auto pause = Clock::now() + CLEARING_TIME;
    const std::vector<Chunk2i> land = _container.World()->GetAllChunksPos();
    for (const Chunk2i& place : land) {
      if (place.Dimension != _container.World()->CurrentDimension()) continue;
      Chunk* column = _container.World()->GetChunk(place);
      if (!column || isGone()) {
        _isWorking = false;
        co_return;
      }
      CleanUpColumn(*column, player, isPlatform ? 0 : WorldSize);
      if (Clock::now() < pause) continue;
      co_await Engine::NextFrame();
      pause = Clock::now() + CLEARING_TIME;
    }
    if (isPlatform) CreatePlatform(player);
    const Engine::Routine ended = EndLandHere({land.begin(), land.end()});
    co_await ended;
    NoteCleared();
    Notify(_container, isPlatform ? "Player Platform Created" : "Clean Up Completed");
  } catch (const std::exception& failure) {
    Notify(_container, failure.what());
  }
  _isWorking = false;
}

// Clearing stops generation, so that nothing grows around the map. Who goes to another dimension needs land there.
void SetupMinigameManager::OnWorldDestroyed() {
  if (_container.Generator()) _container.Generator()->SetGenerationIsOn(true);
}

void SetupMinigameManager::CleanUpLiving() {
  IEntityLifeCycleSystem& creatures = *_container.EntityLifeCycleSystem();
  creatures.DisablePopulateWorld();
  creatures.DisposeAllEntities();
  creatures.Stop();
  const auto items = _container.DropManager()->Items();
  for (const auto& item : items) item->Dispose();
}

// Clears land around a new map. Far columns become empty; near ones lose what lies below the ground on which the player
// stands.
void SetupMinigameManager::CleanUpColumn(Chunk& column, Vector3i player, int worldSize) {
  const Chunk2i place = column.WorldPos();
  const float distance = std::hypot(float(place.Pos.x - player.x), float(place.Pos.z - player.z));
  const bool isNear = distance < float(worldSize * Chunk::SIZE_X);
  const bool isHome = place.Pos == Vector2i(player.x & ~15, player.z & ~15);
  const int top = isNear ? player.y - 1 : isHome ? 0 : Chunk::SIZE_Y;
  for (int i = 0; i < std::clamp(top, 0, Chunk::SIZE_Y) * Native::COLUMN_AREA; ++i) {
    const BlockData block = column.GetBlockUnsafe(i);
    if (block == BlockDatas::AirBlock) continue;
    const Vector3i at(i >> 4 & 15, i >> 8, i & 15);
    const Vector3i inWorld = at + Vector3i(place.Pos.x, 0, place.Pos.z);
    _container.TileEntityManager()->UnregisterTileEntity(place.Dimension, block, inWorld);
    column.SetBlock(at, BlockDatas::AirBlock, true);
  }
}

// Makes these columns the whole world: others are deleted, and no new land is generated. All of it stays in the copy.
Engine::Routine SetupMinigameManager::EndLandHere(std::unordered_set<Chunk2i> land) {
  constexpr int FILES_A_FRAME = 100;
  if (_container.World()->CurrentDimension() != DimensionType::Upper) co_return;
  _container.GameData()->WorldData.LoadWholeWorld = true;
  int count = 0;
  for (const Chunk2i& place : _container.SaveManager()->SavedColumns()) {
    if (land.contains(place)) continue;
    while (_container.SaveManager()->IsSaving()) co_await Engine::NextFrame();
    _container.SaveManager()->SafeDelete(place);
    if (++count % FILES_A_FRAME == 0) co_await Engine::NextFrame();
  }
}

void SetupMinigameManager::CreatePlatform(Vector3i player) {
  const int size = WorldSize;
  EvolvedBlocks platform;
  for (int x = 0; x < size; ++x)
    for (int z = 0; z < size; ++z) {
      const Vector3i at = player + Vector3i(x - size / 2, -1, z - size / 2);
      const BlockDataPosition place = _container.World()->GetBlockDataPosition(at);
      if (place.Chunk)
        IWorld::AddUpdatedBlock(platform, BlockChangedData(BlockChangedDataItem(place, BlockDatas::GrassBlock)));
    }
  _container.World()->UpdateBlockWithRender(platform, true, false);
}

// --- The finished map

void SetupMinigameManager::UploadWorld() {
  if (std::exchange(_isWorking, true)) return;
  Engine::Application::Current().Routines().Start(Upload(), _life.Ref());
}

Engine::Routine SetupMinigameManager::Upload() {
  try {
    PregeneratedWorldsController* catalogue = _container.Network()->PregeneratedWorlds();
    DisposeWorldObjects();  // they would stand in the picture
    co_await Engine::NextFrame();
    LocalPlayer(_container)->TakeAutoScreenshot();
    const Engine::Async<bool> drawn = RunOnWorker([] {}, Core::Priority::Low);  // after the picture
    co_await drawn;
    const Engine::Routine saved = SaveWorld();
    co_await saved;
    auto pause = std::make_shared<Engine::Hold>(_container.VantorEvents()->Pause("a map is made"));
    const GamePtr map = MakeCopy(" map", MapId());
    MapSettings().Set(Key(LAST_MAP), map->WorldData.WorldId);
    CompleteMinigameWorldData(*map, ActiveMultiplayerType);
    const Engine::Routine made = CopyWorld(
        map, [records = map->WorldData](const Path& folder) { MinigameWorldBuilder::FillInWorld(folder, records); });
    co_await made;
    if (catalogue)
      catalogue->Upload(map, false,
                        [&container = _container, pause](UploadSharedWorldPhase phase, bool success, bool isQuiet,
                                                         const std::string&) {
                          const bool isDone = phase == UploadSharedWorldPhase::Final && success;
                          if (isDone) container.UIManager()->ShowNotice(UIElement::SharedWorldSuccessMessage);
                          if (!success && !isQuiet) container.UIManager()->ShowNotice(UIElement::UploadingFailed);
                          if (isDone || !success) *pause = {};
                        });
  } catch (const std::exception& failure) {
    Notify(_container, failure.what());
  }
  _isWorking = false;
}

}  // namespace Qel::Quarvo
