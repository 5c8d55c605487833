/*
 * Holds the loaded columns, links them to their neighbours and carries block changes to the
 * listeners, the light and the meshes. A column enters through InstallColumn and leaves through
 * UnloadColumn and a later RunLate, or at once through DestroyAllChunk; its object is then used
 * again for another place. The Rise methods queue changes, and RunChanges announces them, then
 * runs the light and flushes the meshes. OnTick counts the time, and RunLate starts the saves that
 * fall due, after Settle has tried to bring moving blocks to rest.
 */
#include "world/World.h"

#include <algorithm>
#include <cassert>
#include <unordered_map>

#include "core/DebugQel.h"
#include "engine/base/MainThread.h"
#include "engine/frame/Time.h"
#include "kitlo/Utils.h"
#include "kitlo/records/PlayerData.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IGameServicesController.h"
#include "shell/ports/IGenerator.h"
#include "shell/ports/ILoadingScreen.h"
#include "shell/ports/IMovingManager.h"
#include "shell/ports/IMultiplayerMode.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/ports/IRedstoneManager.h"
#include "shell/ports/ISaveManager.h"
#include "shell/ports/ISoundManager.h"
#include "shell/records/DiffController.h"
#include "shell/settings/IGameSettings.h"
#include "world/EvolvedBlocks.h"
#include "world/ITileEntityManager.h"
#include "world/NewColumn.h"
#include "world/OvalHelper.h"
#include "world/UpdateBuffer.h"
#include "world/light/LightController.h"

namespace Qel::Quarvo {

World::World(IServiceLocator& container, Core::IThreadProcessor& jobs)
    : _container(container), _jobs(jobs), _light(_chunks, _meshes, jobs) {
  // Read before SetIsWorldBuilded can write another budget, as this is the value that an unbuilt
  // world and OnEjectedGame go back to.
  _usualBudget = _jobs.MainThreadTasksTimeBudget();
  if (const IGameSettings* settings = _container.GameSettings())
    _light.SetRules(LightController::Rules(settings->GetPerformance()));
}

World::~World() {
  // OnEjectedGame clears _isInited, so the clean-up does not run a second time when the game was
  // ejected before.
  if (_isInited) OnEjectedGame();
}

void World::Init() {
  if (_container.AnalyticsReporter()) _container.AnalyticsReporter()->SetWorldLoadedStartTime();
  _isInited = true;
  if (ILoadingScreen* screen = _container.LoadingScreen(); screen && _container.Generator()) {
    const Quarvo::WorldData* record = Record();
    screen->Open({.ScreenState = LoadingScreenState::Show,
                  .ScreenType = LoadingScreenType::RenderChunkNearPlayer,
                  .Count = _container.Generator()->RequiredChunksCountForStart(),
                  .Text = LoadingText(),
                  .ShowHint = record && record->IsNew ? HintType::FirstGeneration : HintType::Any,
                  .CancelStrategy = CancelStrategy::StopGameSceneLoading,
                  .RemoveBlocker = true});
  }
  if (IVantorEvents* clock = _container.VantorEvents()) {
    _subscriptions.Add<&World::OnTick>(clock->OnTick, this);
    _subscriptions.Add<&World::RunLate>(clock->OnLateUpdate, this);
  }
  _subscriptions.Add<&World::OnEjectedGame>(_container.EjectedGame, this);
}

// The cached player is dropped as well, or LocalPlayer() would go on handing out the player of the
// ejected game.
void World::OnEjectedGame() {
  _isInited = false;
  _subscriptions.Clear();
  _jobs.SetMainThreadTasksTimeBudget(_usualBudget);
  BlockChanged.Clear();
  LiquidBlockChanged.Clear();
  WorldBuilded.Clear();
  WorldDestroyed.Clear();
  _player = nullptr;
}

void World::OnGameQuit() {
  // A negative tick means that no picture is due, so OnTick will not take one after the player has
  // quit.
  _screenshotTick = -1;
  if (auto* player = dynamic_cast<IClientPlayerController*>(LocalPlayer())) player->ReleaseControll();
}

// --- Who plays, and where

Quarvo::WorldData* World::Record() const {
  GameData* game = _container.GameData();
  return game ? &game->WorldData : nullptr;
}

// A null answer is not kept: the next call asks the player manager again.
IPlayerController* World::LocalPlayer() const {
  // The player is kept, because he is asked for with every block that is read without a dimension. He stays until the
  // game is ejected.
  if (!_player && _container.Network()) _player = _container.Network()->PlayerManager().GetLocalPlayer();
  return _player;
}

IMultiplayerMode* World::Mode() const {
  return _container.Network() ? _container.Network()->MultiplayerManager() : nullptr;
}

DimensionType World::CurrentDimension() const {
  IPlayerController* player = LocalPlayer();
  return player ? player->PlayerData().DimensionType : NO_DIMENSION;
}

std::string World::LoadingText(bool isLeaving) const {
  const ILocalizationController* texts = _container.LocalizationController();
  return texts ? texts->GetDescription(isLeaving ? UIElement::LeavingWorld : UIElement::LoadingBuild) : "";
}

Chunk2i World::PlayerCorner() const {
  IPlayerController* player = LocalPlayer();
  const Vector3i place = player ? player->CurrentPosChunk() : Vector3i();
  // Clearing the low four bits rounds down to a multiple of 16, below zero too: 37 becomes 32, and
  // -5 becomes -16.
  return {place.x & ~15, place.z & ~15, CurrentDimension()};
}

// --- Columns come and go

Chunk& World::TakeChunk() {
  // Columns that have left are used again before a new one is made. _pool owns the objects through
  // pointers, so they keep their address when the vector grows. The cast is written out because
  // IChunkHost is a private base, which make_unique could not reach by itself.
  if (_free.empty()) {
    _pool.push_back(std::make_unique<Chunk>(static_cast<IChunkHost&>(*this)));
    return *_pool.back();
  }
  Chunk& chunk = *_free.back();
  _free.pop_back();
  return chunk;
}

void World::Link(Chunk& chunk, bool on) {
  // Slot i of a column and slot OPPOSITE[i] of its neighbour point at each other: 0 pairs with 1,
  // 2 with 3, 4 with 7 and 5 with 6. The table has to agree with the order of NeighborPos.
  constexpr size_t OPPOSITE[] = {1, 0, 3, 2, 7, 6, 5, 4};
  for (size_t i = 0; i < 8; ++i) {
    // Linking asks the map, unlinking follows the stored links. Both sides are cleared, because
    // the object goes back to the free list and a neighbour must not reach it there.
    Chunk* near = on ? _chunks.Find(chunk.NeighborPos(int(i))) : chunk._links[i];
    chunk._links[i] = on ? near : nullptr;
    if (near) near->_links[OPPOSITE[i]] = on ? &chunk : nullptr;
  }
}

Chunk* World::InstallColumn(const Chunk2i& corner, NewColumn&& column) {
  assert(Engine::IsMainThread());
  // The OR tests both coordinates at once: 32 and 48 leave no low bits, while 32 and 5 give 37,
  // whose low bits are 5, so that corner is refused.
  const bool isPlace = ((corner.Pos.x | corner.Pos.z) & 15) == 0 &&
                       (corner.Dimension == DimensionType::Upper || corner.Dimension == DimensionType::Nether);
  const bool isWhole = std::ranges::all_of(column.Cells, [](const auto& section) { return bool(section); });
  // Refusals come before anything is moved out of the column, so it is still whole for the caller.
  // A second column for a taken corner is refused, and the one already there stays.
  if (!isPlace || !isWhole || _chunks.Find(corner)) return nullptr;

  Chunk& chunk = TakeChunk();
  chunk.Place(corner);
  chunk._sections.Cells = std::move(column.Cells);
  chunk._maps = column.Maps;
  chunk._biomes = column.Biomes;
  chunk._biomeId = column.BiomeId;
  // A negative id asks for the commonest biome. Of the cells 7, 3, 3 the answer is 3; in a tie the
  // biome met first in Biomes wins, as max_element returns the first of equals.
  if (chunk._biomeId < 0) {
    std::array<int, 256> counts{};
    for (uint8_t biome : column.Biomes) ++counts[biome];
    chunk._biomeId = *std::ranges::max_element(column.Biomes, {}, [&](uint8_t biome) { return counts[biome]; });
  }
  chunk._hasVillage = column.HasVillage;
  chunk.WaterHeight = column.WaterHeight;
  chunk.BiomeInitedCounter = 15;
  _chunks.Add(chunk);
  Link(chunk, true);
  chunk.State().OnChunkFilled();
  if (column.IsGenerated) chunk.SetIsChanged(true);
  chunk._landVersion = column.IsGenerated ? chunk._version : 0;
  if (GameData* game = _container.GameData();
      game && game->Diffs->BlocksCount() > 0) {  // what peers did there meanwhile
    // The diffs are written into the column before ResetDiffs drops them; the other way round they
    // would be lost.
    TakeDiffs(chunk, game->Diffs->GetDiffs(corner));
    game->Diffs->ResetDiffs(corner);  // from the next save on, the column holds them
  }

  if (IMultiplayerMode* mode = Mode()) mode->Subscribe(corner);
  // The light hears of the column after the peers' diffs are in it, so it starts from the blocks
  // as they stand now.
  _light.OnColumnFilled(chunk);
  if (_container.EntityLifeCycleSystem()) _container.EntityLifeCycleSystem()->Start();
  if (column.Records) {
    try {
      // The column is already in the map and linked here, so a failure is logged and the column
      // stays without the contents that were not registered.
      column.Records->Register(chunk);
    } catch (...) {
      Core::DebugQel::LogCaught("Contents of the column at " + corner.ToString());
    }
  }
  // Told last, when the column is linked and its records have been registered, so handlers find a
  // finished column.
  if (column.IsGenerated) {
    chunk.RaiseBiomeInited();
    Tell(BiomeInited, chunk);
  }
  return &chunk;
}

// Writes the diffs in their order and announces one change for a place, however often it was
// written. If a place became dirt and then sand, the single change told has sand as its new block.
void World::TakeDiffs(Chunk& chunk, std::span<const ChunkDiff> diffs) {
  std::unordered_map<Vector3i, BlockChangedDataItem> last;
  for (const ChunkDiff& diff : diffs) {
    const BlockData before = chunk.GetBlock(diff.InChunkPos);
    chunk.SetBlock(diff.InChunkPos, diff.Block, false);
    last.insert_or_assign(diff.WorldPos, BlockChangedDataItem(&chunk, diff.WorldPos, before, diff.Block));
  }
  BlockChangedData changes;
  for (const auto& [_, change] : last) changes.Add(change);
  if (changes.Count() > 0) ChangedWhileAway.Raise(changes);
}

// Only notes the corner. RunLate removes the column later, so a caller may go on using pointers to
// columns for now, and the request lapses if the column is held for a peer by then.
void World::UnloadColumn(const Chunk2i& corner) { _leaving.push_back(corner); }

void World::Remove(Chunk& chunk) {
  Tell(ChunkLeaving, chunk);
  // Asked after ChunkLeaving, whose handlers may still write to the column, and before the state
  // moves on.
  const bool mustBeSaved = chunk.MustBeSaved();
  chunk.State().OnStartPuttingToCache();
  Tell(ChunkDisposed, chunk);
  // The save manager gets the column while its entities and tile entities are still there; they
  // are taken away just below.
  if (mustBeSaved && RulesOf(_container).SavesColumns && _container.SaveManager())
    _container.SaveManager()->KeepUnloaded(chunk);
  if (_container.EntityLifeCycleSystem()) _container.EntityLifeCycleSystem()->DisposeEntities(chunk);
  if (_container.TileEntityManager()) _container.TileEntityManager()->UnregisterTileEntitiesOnChunk(chunk.WorldPos());

  _light.OnColumnLeaving(chunk);
  _meshes.Remove(chunk);
  // This must come before Link(chunk, false), which empties the list of neighbours.
  for (Chunk* near : chunk.GetNeighbors())
    if (near) _meshes.Add(*near);  // its mesh may have waited for this column's light
  Link(chunk, false);
  _chunks.Remove(chunk);
  chunk.Leave();
  // _pool still owns the object, so an old pointer does not dangle, but it may soon stand for
  // another place. Code that waits should keep the corner and ask GetChunk again.
  _free.push_back(&chunk);
}

void World::OnWantedChanged() {
  _light.OnWantedChanged();
  for (Chunk* chunk : _chunks.All())
    if (!chunk->_isFirstMeshDone || chunk->_joinedMeshes) _meshes.Add(*chunk);
  // A column that cannot be read may have been the last one that the start area waited for.
  const IGenerator* generator = _container.Generator();
  // With 24 columns counted and 25 required nothing happens. If the requirement falls to 24, no
  // further column may come to trigger OnChunkRendered, so the start is completed here. A count of
  // 0 means that nothing has been counted yet.
  if (!_isWorldBuilded && _initialRenderedChunksCount > 0 && generator &&
      _initialRenderedChunksCount >= generator->RequiredChunksCountForStart())
    WorldRendered();
}

bool World::IsHeld(const Chunk2i& corner) const {
  return _container.Generator() && _container.Generator()->IsHeld(corner);
}

// The column is here only for players elsewhere: this player has not been near enough to see it.
bool World::IsOnlyForOthers(const Chunk& chunk) const { return !chunk.IsRendered() && IsHeld(chunk.WorldPos()); }

int World::DestroyAllChunk(std::optional<Chunk2i> playerPos) {
  IEntityLifeCycleSystem* creatures = _container.EntityLifeCycleSystem();
  if (creatures) creatures->Stop();
  if (_container.Generator()) _container.Generator()->AbortBuild();

  // Collected first, because Remove takes columns out of the list that is being walked.
  std::vector<Chunk*> leaving;
  const int sideSize = LocalPlayer() ? LocalPlayer()->SideSize() : 0;
  for (Chunk* chunk : _chunks.All()) {
    const bool isInRange = playerPos && !OvalHelper::GreaterThen(*playerPos, chunk->WorldPos(), float(sideSize));
    // Without a position all columns leave, held or not. With one, those in the player's range
    // stay, and so do those held for players elsewhere.
    if (!isInRange && (!playerPos || !IsHeld(chunk->WorldPos()))) leaving.push_back(chunk);
  }
  RemoveAll(leaving, !playerPos);
  AwaitStartArea(playerPos);
  if (creatures) creatures->Start();
  return int(leaving.size());
}

void World::RemoveAll(std::span<Chunk* const> leaving, bool isLeavingWorld) {
  ILoadingScreen* screen = _container.LoadingScreen();
  if (screen) screen->Advance(LoadingScreenType::Blocker);
  if (screen && !leaving.empty())
    screen->Open({.ScreenType = LoadingScreenType::DestroyChunk,
                  .Count = int(leaving.size()),
                  .Text = RulesOf(_container).TellsOfLeaving ? LoadingText(isLeavingWorld) : "",
                  .ShowHint = HintType::Any});
  for (Chunk* chunk : leaving) {
    // The corner is copied before Remove, after which the object is on the free list and no longer
    // stands for this place.
    const Chunk2i place = chunk->WorldPos();
    Remove(*chunk);
    if (screen)
      screen->Open({.ScreenState = LoadingScreenState::Update,
                    .ScreenType = LoadingScreenType::DestroyChunk,
                    .WorldPos = place});
  }
}

// --- The start area

// Counts the columns of the start area, around the player's new place or where he is. Kept columns count as drawn.
void World::AwaitStartArea(std::optional<Chunk2i> playerPos) {
  if (!playerPos) SetIsWorldBuilded(false);
  _initialRenderedChunksCount = 0;
  const IGenerator* generator = _container.Generator();
  if (!generator) return;
  const Chunk2i center = playerPos.value_or(PlayerCorner());
  _initialRenderedChunksCount = int(std::ranges::count_if(_chunks.All(), [&](const Chunk* chunk) {
    return generator->IsChunkInMinimalRange(center, chunk->WorldPos()) && !IsOnlyForOthers(*chunk);
  }));
  if (!playerPos) return;
  int missing = generator->RequiredChunksCountForStart();
  // With 25 columns required and 10 kept, 15 are still missing. For a player who is entering a
  // portal the kept ones are not taken off, so the screen counts 25. When nothing is missing, the
  // world stays built and no screen opens.
  if (!(LocalPlayer() && LocalPlayer()->IsEnteringPortal())) missing -= _initialRenderedChunksCount;
  if (missing <= 0) return;
  SetIsWorldBuilded(false);
  if (ILoadingScreen* screen = _container.LoadingScreen())
    screen->Open({.ScreenType = LoadingScreenType::RenderChunkNearPlayer,
                  .Count = missing,
                  .Text = LoadingText(),
                  .ShowHint = HintType::Any});
}

void World::OnChunkRendered(Chunk& chunk) {
  Tell(OnChunkRenderer, chunk);
  IGenerator* generator = _container.Generator();
  const bool isInitial = generator && generator->IsChunkInMinimalRange(PlayerCorner(), chunk.WorldPos());
  if (ILoadingScreen* screen = _container.LoadingScreen())
    screen->Open({.ScreenState = LoadingScreenState::Update,
                  .ScreenType = isInitial ? LoadingScreenType::RenderChunkNearPlayer : LoadingScreenType::RenderChunk,
                  .WorldPos = chunk.WorldPos()});
  // Columns count towards the start only while the world is not built and if they lie near the
  // player. The generator cannot be null below, as isInitial is false without one.
  if (_isWorldBuilded || !isInitial) return;
  if (++_initialRenderedChunksCount >= generator->RequiredChunksCountForStart()) WorldRendered();
}

void World::WorldRendered() {
  // OnChunkRendered and OnWantedChanged can both get here, so a second call must not fire the
  // signal or set the picture's time again.
  if (_isWorldBuilded) return;
  SetIsWorldBuilded(true);
  const Quarvo::WorldData* record = Record();
  if (record && RulesOf(_container).TakesPictures &&
      record->SharedInfo.SharingType != SharedWorldSortType::EditorsChoice && _container.VantorEvents())
    _screenshotTick = _container.VantorEvents()->Time() + SCREENSHOT_DELAY;
}

void World::SetIsWorldBuilded(bool value) {
  _isWorldBuilded = value;
  // Reported for the first time the world is built, not after later moves of the start area. This
  // needs the old value of _wasWorldBuilded, so the update has to stay below.
  if (value && !_wasWorldBuilded && _container.AnalyticsReporter() && _container.Generator())
    _container.AnalyticsReporter()->SendWorldLoaded(_container.Generator()->GetPotentiallyVisibleChunksCount(),
                                                    "Completed");
  _wasWorldBuilded |= value;
  _jobs.SetMainThreadTasksTimeBudget(value ? BUDGET_BEHIND : _usualBudget);
  // Starting at the upper end, FitBudget needs ten more ticks without waiting jobs than with them
  // before it lowers the budget.
  _ticksBehind = MOST_TICKS_BEHIND;  // gives jobs more time while the rest of the view loads
  value ? WorldBuilded.FireGuarded() : WorldDestroyed.FireGuarded();
}

// The budget changes only when the counter reaches one of its ends, so jobs that come and go do
// not switch it in every tick. From 10, ten idle ticks lead to 0 and the small budget; ten busy
// ticks lead back to 10 and the large one.
void World::FitBudget() {
  const int before = _ticksBehind;
  const bool isWaiting = _jobs.GetTaskCount(Core::Priority::MainThreadLow) > 0;
  _ticksBehind = std::clamp(before + (isWaiting ? 1 : -1), 0, MOST_TICKS_BEHIND);
  if (_ticksBehind == before) return;
  if (_ticksBehind == 0) _jobs.SetMainThreadTasksTimeBudget(BUDGET_IN_PLAY);
  if (_ticksBehind == MOST_TICKS_BEHIND) _jobs.SetMainThreadTasksTimeBudget(BUDGET_BEHIND);
}

void World::OnTick(int64_t tick) {
  constexpr int SCORES_PERIOD = 1200;
  if (tick % SCORES_PERIOD == 0 && Record() && !Record()->WasCreative && _container.GameServicesController())
    _container.GameServicesController()->UpdateChangedScores();
  if (_isWorldBuilded) FitBudget();
  const bool isLoading = !_isWorldBuilded && _initialRenderedChunksCount > 0;
  // Time spent on loading the start area does not bring the next timed save nearer.
  if (!isLoading) ++_ticksSinceSave;
  if (_isSaveDue) ++_ticksHeld;
  if (_screenshotTick < 0 || tick < _screenshotTick) return;
  _screenshotTick = -1;
  if (auto* player = dynamic_cast<IClientPlayerController*>(LocalPlayer())) player->TakeAutoScreenshot();
}

// --- Blocks

BlockData World::GetBlock(DimensionType dimension, Vector3i p) const {
  // The mask is nonzero for every height outside 0 to 127: -1 and 128 both fail. This test keeps
  // the index for GetBlockUnsafe within the column.
  if (p.y & ~127) return BlockDatas::VoidBlock;
  const Chunk* chunk = GetChunk(dimension, p);
  return chunk ? chunk->GetBlockUnsafe(Native::CellIndex(p.x & 15, p.y, p.z & 15)) : BlockDatas::VoidBlock;
}

BlockData World::GetBlockData(const Chunk& chunk, Vector3i p) const {
  const Chunk* at = &chunk;
  if (p.y & ~127) return BlockDatas::VoidBlock;
  if (p.x < 0 || p.x > 15) {
    at = p.x < 0 ? at->LeftNeighbor() : at->RightNeighbor();
    p.x += p.x < 0 ? 16 : -16;
  }
  // x is resolved first, then z from the column found there, so a diagonal neighbour is reached by
  // way of the side one. If that is not loaded, the answer is VoidBlock. A local place of x = -1,
  // z = 16 becomes x = 15 in the left column, then z = 0 in the one ahead of it.
  if (at && (p.z < 0 || p.z > 15)) {
    at = p.z < 0 ? at->BackNeighbor() : at->ForwardNeighbor();
    p.z += p.z < 0 ? 16 : -16;
  }
  return at ? at->GetBlock(p) : BlockDatas::VoidBlock;
}

// With fillPositions the places are filled in even when the column is null. The height is not
// checked here.
BlockDataPosition World::GetBlockDataPosition(DimensionType dimension, Vector3i p, bool fillPositions) const {
  Chunk* chunk = GetChunk(dimension, p);
  if (!chunk && !fillPositions) return {};
  return {.WorldPos = p, .Chunk = chunk, .InChunkPos = {p.x & 15, p.y, p.z & 15}};
}

BlockDataPosition World::GetBlockDataPosition(Chunk* chunk, Vector3i p) const {
  if (!chunk) return {};
  const Vector3i place = p + chunk->WorldPos().Pos;
  if (Chunk::IsInRange(p)) return {.WorldPos = place, .Chunk = chunk, .InChunkPos = p};
  Chunk* at = p.y & ~127 ? nullptr : GetChunk(chunk->WorldPos().Dimension, place);
  if (!at) return {.WorldPos = place};
  // Corners are multiples of 16, so the low bits of the local place are also those of the world
  // place: -3 & 15 gives 13, in the column next door.
  return {.WorldPos = place, .Chunk = at, .InChunkPos = {p.x & 15, p.y, p.z & 15}};
}

// A write to a place whose column is not loaded is dropped, and nothing is announced from here.
void World::SetBlock(DimensionType dimension, Vector3i p, BlockData block, bool player, bool justDirtyFlag) {
  if (Chunk* chunk = GetChunk(dimension, p)) chunk->SetBlock(p.x & 15, p.y, p.z & 15, block, player, justDirtyFlag);
}

bool World::UpdateBlockWithRender(const EvolvedBlocks& updated, bool raiseEvent, bool consider) {
  if (!updated.Success || updated.IsEmpty()) return false;
  Chunk::UpdateBuffer buffer;
  std::vector<BlockChangedData> written;
  for (const EvolvedBlocks::Column& column : updated.Chunks()) {
    // A copy, because Renew edits the list and the caller's blocks are const.
    BlockChangedData changes = column.Changes;
    if (!Renew(changes)) continue;
    buffer.SetBlock(changes, true);
    if (raiseEvent) written.push_back(std::move(changes));
  }
  buffer.Flush();
  // Announced after the flush, so that listeners find the whole update written, across all its
  // columns. The result is true even if no column was left to write to.
  for (const BlockChangedData& changes : written) RiseOnBlockChanged(changes, consider, true);
  return true;
}

bool World::RaiseUpdatedBlockEvents(const EvolvedBlocks& updated) {
  if (!updated.Success) return false;
  for (const EvolvedBlocks::Column& column : updated.Chunks()) RiseOnBlockChanged(column.Changes, true, true);
  return true;
}

void World::SetAllAsDirty(const EvolvedBlocks& updated) {
  for (const EvolvedBlocks::Column& column : updated.Chunks())
    if (Chunk* chunk = GetChunk(column.WorldPos)) chunk->SetAllAsDirty(column.Changes);
}

bool World::CanChangeBlock(DimensionType dimension, Vector3i p) {
  const Quarvo::WorldData* record = Record();
  if (!record || !RulesOf(_container).SpawnIsProtected) return true;
  if (dimension != DimensionType::Upper || !GetChunk(dimension, p)) return true;
  auto isNear = [&](Vector3i spawn) {
    // Protects a square of 13 by 13 blocks at any height: 6 blocks away is near, 7 is not. The
    // difference is taken in 64 bits, as that of two far places with opposite signs would overflow
    // an int.
    return std::abs(int64_t(p.x) - spawn.x) < 7 && std::abs(int64_t(p.z) - spawn.z) < 7;
  };
  if (isNear(record->WorldSpawnPosition)) return false;
  // A world to visit may hold team spawn points, too, left from the map editor.
  return !RulesOf(_container).TeamSpawnsAreProtected ||
         std::ranges::none_of(record->TeamSpawnPoints, [&](const auto& team) { return isNear(team.second); });
}

void World::PressPressurePlate(DimensionType dimension, Vector3i p, uint8_t activationPower) {
  if (!RulesOf(_container).CircuitsRun) return;  // pressure plates are checked again when circuits run
  if (_container.SoundsManager())
    _container.SoundsManager()->PlayRedstoneMechanismSound(GetBlock(dimension, p).ItemId(), {p.x, p.y, p.z},
                                                           activationPower != 0);
  if (_container.RedstoneManager()) _container.RedstoneManager()->Activate(dimension, p, activationPower);
}

// --- News

// Brings the changes up to date: their columns, and the blocks that somebody else wrote. False when nothing is left.
bool World::Renew(BlockChangedData& changes) const {
  // Runs backwards, so that removing an entry does not shift those still to be visited.
  for (int i = changes.Count() - 1; i >= 0; --i) {
    BlockChangedDataItem& change = changes[i];
    change.Chunk = GetChunk(change.Dimension, change.WorldBlockPos);
    if (change.Chunk && change.RecordOnly) change.NewData = GetBlock(change.Dimension, change.WorldBlockPos);
    if (!change.Chunk) changes.RemoveAt(i);
  }
  return changes.Count() > 0;
}

// The changes that were written. Those above and below the world and without a column were not.
BlockChangedData World::Real(const BlockChangedData& changes) const {
  BlockChangedData real = changes;
  // Looks at the column as it was told, before Renew asks again: a change without a column was not
  // written, even if the column has come since.
  for (int i = real.Count() - 1; i >= 0; --i)
    if (!real[i].Chunk || real[i].WorldBlockPos.y & ~127) real.RemoveAt(i);
  Renew(real);
  return real;
}

void World::RiseOnBlockChanged(const BlockChangedData& told, bool considered, bool sendToNetwork) {
  BlockChangedData changes = Real(told);
  if (changes.Count() == 0) return;
  if (Quarvo::WorldData* record = Record(); record && considered) record->ChangedBlocksCount += changes.Count();
  // The network hears of the changes at once, listeners of BlockChanged not before the next
  // RunChanges.
  if (sendToNetwork && RulesOf(_container).AnnouncesBlocks) WorldChangeSent.Raise(changes);
  changes.IsFromElsewhere = !sendToNetwork;
  _news.push_back({.Changes = std::move(changes), .IsLiquid = false});
}

void World::RiseOnLiquidBlockChanged(const BlockChangedData& told) {
  if (!RulesOf(_container).LiquidsFlow) return;
  if (BlockChangedData changes = Real(told); changes.Count() > 0)
    _news.push_back({.Changes = std::move(changes), .IsLiquid = true});
}

void World::RunChanges() {
  // A handler may get here again, for instance by asking for a save. The inner call returns, and
  // the outer loop announces what was queued meanwhile.
  if (_isAnnouncing) return;
  _isAnnouncing = true;
  for (int round = 0; round < MAX_ROUNDS && !_news.empty(); ++round) {
    // Handlers may queue further changes while these are told. They land in the other list, so
    // this loop's entries stay put, and they are told in the next round. What is left after
    // MAX_ROUNDS waits for the next call.
    std::swap(_news, _announced);
    for (News& entry : _announced)
      if (Renew(entry.Changes)) (entry.IsLiquid ? LiquidBlockChanged : BlockChanged).FireGuarded(entry.Changes);
    _announced.clear();
  }
  _isAnnouncing = false;
  // The light goes first, as it may ask for meshes, which the flush then hands on in the same
  // call.
  _light.Run(_container.Generator(), Mode());
  _meshes.Flush(_container.MeshUpdater(), _container.Generator());
}

void World::RunLate() {
  _meshes.Flush(_container.MeshUpdater(), _container.Generator());
  std::vector<Chunk2i> leaving;
  // Swapped out, so that handlers of a removal can queue further corners without disturbing the
  // loop.
  std::swap(leaving, _leaving);
  for (const Chunk2i& corner : leaving)
    if (Chunk* chunk = GetChunk(corner); chunk && !IsHeld(corner)) Remove(*chunk);  // unless a peer needs it by now

  const ISaveManager* saves = _container.SaveManager();
  if (!saves || !WorldSerializationEnabled || saves->IsSaving()) return;
  // Once due, a save stays due until Save clears the flag, however long MaySaveNow puts it off.
  _isSaveDue |= _ticksSinceSave >= TICKS_TO_SAVE || saves->IsRoundDue() ||
                (_isSaveAsked && Engine::Time::Real() >= _nextAskedSave);
  if (_isSaveDue && MaySaveNow()) Save({}, false, true);
}

bool World::IsSettled() const {
  return _news.empty() && _leaving.empty() && _meshes.IsEmpty() && _light.IsSettled() &&
         std::ranges::none_of(_chunks.All(), &Chunk::_meshesInProgress);
}

// --- Saving

void World::SaveWorld(Core::Action onComplete, bool showLoadingScreen) {
  Save(std::move(onComplete), showLoadingScreen, false);
}

// Brings falling blocks and liquids to rest, in turns: what lands may dam a stream, and what a stream washes away may
// have held up sand.
void World::Settle(bool isTimed) {
  const auto raise = [this](auto& hook, auto&... arguments) {
    try {
      hook.Raise(arguments...);
    } catch (...) {
      Core::DebugQel::LogCaught("Before a save");  // a handler that fails must not prevent the save
    }
    RunChanges();  // what still waits belongs into the snapshot
  };
  bool isOpen = true;
  for (int round = 0; round < MOST_SETTLING && isOpen; ++round) {
    isOpen = false;
    raise(PreSaveHook);
    // Handlers get isOpen by reference and set it to ask for another round. Timed saves skip this
    // hook, so only blocks still moving prolong them. After MOST_SETTLING rounds the save goes
    // ahead anyway.
    if (!isTimed) raise(SettleHook, isOpen);
    isOpen |= _container.MovingManager() && !_container.MovingManager()->IsEmpty();
  }
  raise(RecordHook);
}

void World::Save(Core::Action onComplete, bool showLoadingScreen, bool isTimed) {
  Settle(isTimed);
  _ticksSinceSave = _ticksHeld = 0;
  // Must come before the line that clears _isSaveAsked. Saves through SaveWorld do not start this
  // wait.
  if (isTimed && _isSaveAsked) _nextAskedSave = Engine::Time::Real() + SECONDS_BETWEEN_ASKED;
  _isSaveDue = _isSaveAsked = false;
  if (Quarvo::WorldData* record = Record()) record->IsNew = false;
  // The save manager takes over the callback; without one it is called at once, so the caller is
  // not left waiting.
  if (_container.SaveManager()) return _container.SaveManager()->SaveRound(std::move(onComplete), showLoadingScreen);
  if (onComplete) onComplete();
}

Engine::Hold World::HoldTimedSaves(SaveHold why) {
  return why == SaveHold::FilledSlot ? _filledSlots->Take("a filled slot") : _movingBlocks->Take("moving blocks");
}

// Each kind of hold has its own limit. A save held up for 40 ticks no longer waits for moving
// blocks, but waits for a filled slot until 1200. RunLate alone asks this, so SaveWorld is not
// held up.
bool World::MaySaveNow() const {
  return (_filledSlots->IsEmpty() || _ticksHeld >= MOST_TICKS_AT_SLOTS) &&
         (_movingBlocks->IsEmpty() || _ticksHeld >= MOST_TICKS_MOVING);
}

}  // namespace Qel::Quarvo
