/*
 * Runs the random ticks of a world. OnTick decides whether a pass may run, and EvolutionTick
 * carries it out: it chooses columns near the players, lets Draw pick cells in each, and has
 * ProcessBlock look up the strategies for each pick and call them. Strategies write their blocks
 * during the pass and collect the changes in one batch, which is marked for drawing and announced
 * at the end, before the work queued in _after runs. The lists _chunks, _picks and _types are
 * members that are refilled as the pass goes on, so a pass must not start inside another.
 */
#include "simulation/growth/EvolutionManager.h"

#include <algorithm>
#include <span>
#include <stdexcept>

#include "blocks/BlockTraitsTable.h"
#include "blocks/Is.h"
#include "core/DebugQel.h"
#include "core/RandomManager.h"
#include "core/collections/CollectionsExtension.h"
#include "core/jobs/ThreadProcessor.h"
#include "engine/base/FlagScope.h"
#include "helpers/values/Conversions.h"
#include "kitlo/Utils.h"
#include "native/BiomeId.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IInputController.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/INetworkPlayer.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/settings/DebugContainer.h"
#include "shell/settings/IGameSettings.h"
#include "simulation/growth/EvolutionStrategies.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

using Type = EvolutionStrategyType;

// The highest strategy value is 16, so 32 bits have room for all; Burning, with value 5, becomes
// 32.
constexpr uint32_t Bit(Type type) { return 1u << int(type); }

// The strategies for each kind of block, a bit each. Freezing is not among them: while it snows, it takes whatever is
// solid or water.
constexpr auto BY_ID = [] {
  using enum KitloCore::ItemId;
  constexpr struct {
    Type Strategy;
    KitloCore::ItemId Id;
  } SERVED[] = {
      {Type::Burning, Fire},
      {Type::SpreadFireFromLava, Flowing_Lava},
      {Type::Melting, Ice},
      {Type::Melting, SlopeSpecial},  // only slopes of ice melt
      {Type::Melting, Snow},
      {Type::Decay, Leaves},
      {Type::Growing, Dirt},
      {Type::Growing, Sapling},
      {Type::Growing, Crops},
      {Type::Growing, Cactus},
      {Type::Growing, Sugar_Canes},
      {Type::Growing, Pumpkin},
      {Type::Growing, Pumpkin_Stem},
      {Type::Growing, Melon_Stem},
      {Type::Growing, Nether_Wart},
      {Type::Growing, Cocoa},
      {Type::Growing, Carrot_Block},
      {Type::Growing, Potato_Block},
      {Type::Growing, Beetroot_Block},
      {Type::FarmlandUpdating, Farmland},
      {Type::MushroomFarming, Red_Mushroom},
      {Type::MushroomFarming, Brown_Mushroom},
      {Type::MushroomFarming, Mycelium},
      {Type::TurningToDirt, Grass_Block},
  };
  std::array<uint32_t, 256> bits{};
  // The bits are joined, not assigned, so a kind of block may have several rows with different
  // strategies.
  for (const auto& served : SERVED) bits[size_t(served.Id)] |= Bit(served.Strategy);
  return bits;
}();
// The order in which the strategies for one block are called.
constexpr Type ORDER[] = {
    Type::Burning, Type::SpreadFireFromLava, Type::Melting,         Type::Freezing,     Type::Decay,
    Type::Growing, Type::FarmlandUpdating,   Type::MushroomFarming, Type::TurningToDirt};
// Gathers the strategies in BY_ID and strikes out those in ORDER; a bit that is left stops the
// build. Freezing is added at run time and not in BY_ID, so this check does not notice if it is
// dropped from ORDER.
static_assert(
    [] {
      uint32_t missing = 0;
      for (const uint32_t strategies : BY_ID) missing |= strategies;
      for (const Type type : ORDER) missing &= ~Bit(type);
      return missing == 0;
    }(),
    "a strategy that serves a block is missing in ORDER, and would never be called");
constexpr uint32_t NOT_ON_SLOW_DEVICES = Bit(Type::Melting) | Bit(Type::Freezing) | Bit(Type::Decay);
constexpr uint32_t IN_THE_NETHER = Bit(Type::Growing) | Bit(Type::Burning) | Bit(Type::Melting) |
                                   Bit(Type::SettingNearbyFires) | Bit(Type::SpreadFireFromLava) | Bit(Type::Spawn);

constexpr int SNOW_LINE = 89;

// The chance that a column gets its picks, by its distance in blocks: 1 is that of the nearest ones.
float Weight(int distance) {
  // The division drops the remainder, so the chance falls in steps of 16 blocks: 0.9 from 48, 0.8
  // from 64, 0.7 from 80, and 0 from 96 on. At 79, 79 / 16 is 4, which gives 1 - 0.1 * 2 = 0.8.
  if (distance < 48) return 1;
  return distance < 96 ? 1 - 0.1f * float(distance / 16 - 2) : 0;
}

}  // namespace

EvolutionManager::EvolutionManager(IServiceLocator& container) : _container(container) {
  // Without strategies and subscriptions no tick arrives here, and a direct call of Evolve throws.
  if (DebugContainer::EvolutionDisabled) return;
  // Types without a row keep a null slot. All strategies get the same _after, so what they queue
  // runs in the order of one list at the end of the pass.
  for (const EvolutionStrategyRow& row : EvolutionStrategies())
    _strategies[size_t(row.Type)] = row.Make(container, _after, row.Type);
  _low = container.GameSettings()->GetPerformance() < DevicePerformance::Medium;
  _high = container.GameSettings()->GetPerformance() == DevicePerformance::High;
  _subscriptions.Add<&EvolutionManager::OnTick>(container.VantorEvents()->OnTick, this);
  _subscriptions.Add<&EvolutionManager::OnWorldDestroyed>(container.World()->WorldDestroyed, this);
  _subscriptions.Add<&EvolutionManager::OnWorldBuilded>(container.World()->WorldBuilded, this);
}
EvolutionManager::~EvolutionManager() = default;

void EvolutionManager::OnWorldBuilded() { Start(); }
void EvolutionManager::OnWorldDestroyed() { Stop(); }
bool EvolutionManager::Start() { return std::exchange(_isRunning, true); }
bool EvolutionManager::Stop() { return std::exchange(_isRunning, false); }

void EvolutionManager::OnTick(int64_t time) {
  constexpr int MANY_JOBS = 1000, FEW_JOBS = 949;
  if (!_isRunning || _container.World()->IsEvolutionDisabled() || !RulesOf(_container).GrowthGoesOn) return;
  if (!_container.InputController() || !_container.InputController()->InGameplay()) return;
  const int jobs = Core::ThreadProcessor::Instance().GetTaskCount(Core::Priority::Low);
  // Two limits keep the pause from flickering: passes stop above 1000 waiting jobs and go on at
  // 949 or fewer. With 980 jobs, whatever held in the tick before still holds.
  _evolutionIsPaused = jobs > (_evolutionIsPaused ? FEW_JOBS : MANY_JOBS);
  if (!_evolutionIsPaused) EvolutionTick(time);
}

void EvolutionManager::EvolutionTick(int64_t time) {
  // The flag stays up until the function ends, so handlers of the block changes and the work in
  // _after still see a pass in progress.
  const Engine::FlagScope inProgress(_isEvolutionInProgress);
  _time = time;
  const bool lavaTick = time % 3 == 0;
  IWorld& world = *_container.World();
  _isSnowing = _container.GameData()->WorldData.WeatherData.WeatherType == KitloCore::WeatherType::Snow;

  _chunks.clear();
  // IsChosen comes last, as it may use up a random number; columns that are not ready do not get
  // that far.
  for (Chunk* chunk : world.GetAllChunks())
    if (chunk->WorldPos().Dimension == world.CurrentDimension() && chunk->State().IsHasLight() &&
        chunk->BiomeInitedCounter == 15 && IsChosen(*chunk))
      _chunks.push_back(chunk);
  // Changes are written at once and seen by the columns that follow, so a random order keeps the
  // same column from going first in every pass.
  Core::Shuffle(_chunks);

  EvolvedBlocks evolved;
  for (Chunk* chunk : _chunks) {
    Draw(*chunk, lavaTick);
    // An exception ends just the pick that caused it. What that pick had already written stays in
    // the batch and is announced with the rest.
    for (const Pick& pick : _picks) try {
        ProcessBlock(evolved, *chunk, pick, lavaTick);
      } catch (...) {
        Core::DebugQel::LogCaught("What grows and changes by itself");
      }
  }
  _chunks.clear();

  world.SetAllAsDirty(evolved);
  for (const EvolvedBlocks::Column& column : evolved.Chunks()) world.RiseOnBlockChanged(column.Changes, false, true);
  _after.Run();
}

// Distance and range are gathered over all players: the nearest one sets the chance, and any one
// that has the column in range is enough. Without players nothing is chosen.
bool EvolutionManager::IsChosen(const Chunk& chunk) const {
  float weight = 0;
  bool isInRange = false;
  for (const INetworkPlayer* player : _container.Network()->PlayerManager().GetPlayers()) {
    const Vector3i at = player->CurrentPosChunk();
    const int dx = std::abs(at.x - chunk.WorldPos().Pos.x), dz = std::abs(at.z - chunk.WorldPos().Pos.z);
    // In blocks: a WorldSize of 9 gives ((9 - 1) / 2 - 1) * 16 = 48, and sizes up to 4 give 16.
    const int reach = player->WorldSize() > 4 ? ((player->WorldSize() - 1) / 2 - 1) * 16 : 16;
    weight = std::max(weight, Weight(std::max(dx, dz)));
    isInRange |= dx <= reach && dz <= reach;
  }
  return isInRange && (weight >= 1 || Core::RandomManager::NextFloat() <= weight);
}

// Picks the blocks of a column. First all places, then the blocks there: so the cells come from memory side by side.
void EvolutionManager::Draw(Chunk& chunk, bool lavaTick) {
  _picks.clear();
  const auto draw = [&](int section, EvolutionRestrictions restriction) {
    uint16_t cells[BlockTickCount];
    Core::RandomManager::NextBytes(std::as_writable_bytes(std::span(cells)));
    // The low 12 bits choose one of the 4096 cells in the section, and the section number goes
    // above them: section 5 with random 0x1234 gives 0x5234. The same cell may come up twice.
    for (uint16_t cell : cells)
      _picks.push_back({.Cell = uint16_t(section << 12 | (cell & 4095)), .Restriction = restriction, .Block = {}});
  };
  for (const Chunklet& chunklet : chunk.Chunklets()) {
    if (!chunklet.CanEvolve()) continue;
    draw(chunklet.Index(), EvolutionRestrictions::None);
    if (_low) continue;
    // These picks come on top of the general ones, so fire and lava get more chances than other
    // blocks; a cell that holds something else is wasted.
    if (chunklet.HasFire()) draw(chunklet.Index(), EvolutionRestrictions::Fire);
    if (lavaTick && chunklet.HasFlowingLava()) draw(chunklet.Index(), EvolutionRestrictions::Lava);
  }
  // The blocks are read before any pick is processed. An earlier pick may change a later one's
  // cell, so this copy just selects the strategies, and they must read the block again.
  for (Pick& pick : _picks) pick.Block = chunk.GetBlockUnsafe(pick.Cell);
  _picks.push_back({.Cell = 0, .Restriction = EvolutionRestrictions::Spawn, .Block = {}});
}

void EvolutionManager::ProcessBlock(EvolvedBlocks& evolved, Chunk& chunk, const Pick& pick, bool lavaTick) {
  const Vector3i place = ToV3i(int(pick.Cell));
  // The loop walks _types itself, so no strategy may cause another call of
  // GetEvolutionStrategyType: that would clear the list under it.
  for (const Type type : GetEvolutionStrategyType(chunk, pick.Block, place.y, pick.Restriction)) {
    if (type == Type::SpreadFireFromLava && !lavaTick) continue;
    const Type allowed = DimensionDependentStrategyFix(type, chunk.WorldPos().Dimension);
    Evolve(evolved, chunk, place, allowed == Type::None ? Type::Random : allowed);
  }
}

bool EvolutionManager::CheckGrowingItems(ItemId id) {
  return size_t(id) < BY_ID.size() && BY_ID[size_t(id)] & Bit(Type::Growing);
}

const std::vector<Type>& EvolutionManager::GetEvolutionStrategyType(const Chunk& chunk, BlockData block, int y,
                                                                    EvolutionRestrictions restriction) {
  _types.clear();
  if (restriction == EvolutionRestrictions::Spawn) {
    _types.push_back(Type::Spawn);
    return _types;
  }
  uint32_t fitting = BY_ID[size_t(block.ItemId())];
  // The first height above the line is 90; in a snowy biome any height will do.
  if (_isSnowing && (y > SNOW_LINE || Native::IsSnowyBiome(chunk.BiomeId())) &&
      (Is::OneOf<ItemId::Flowing_Water, ItemId::Snow>(block.ItemId()) || IsCollider(block)))
    fitting |= Bit(Type::Freezing);
  if (_low) fitting &= ~NOT_ON_SLOW_DEVICES;
  // The special picks keep one strategy at most, so a fire pick that hits leaves does not make
  // them decay.
  if (restriction == EvolutionRestrictions::Fire) fitting &= Bit(Type::Burning);
  if (restriction == EvolutionRestrictions::Lava) fitting &= Bit(Type::SpreadFireFromLava);
  if (block.ItemId() == ItemId::SlopeSpecial && !BlockHelper::IsIce(block)) fitting &= ~Bit(Type::Melting);
  if (fitting)
    for (const Type type : ORDER)
      if (fitting & Bit(type)) _types.push_back(type);
  // Random fills up the list unless a special pick found its block or two strategies fit. A
  // general pick of leaves gives Decay and Random, one of stone without snowfall just Random, and
  // a fire pick on fire just Burning.
  const bool isFound = restriction != EvolutionRestrictions::None && !_types.empty();
  if (!isFound && _types.size() <= 1) _types.push_back(Type::Random);
  return _types;
}

Type EvolutionManager::DimensionDependentStrategyFix(Type strategy, DimensionType dimension) const {
  if (dimension == DimensionType::Upper) return strategy;
  if (dimension != DimensionType::Nether) throw std::out_of_range("dimType");
  const bool isFire = strategy == Type::Burning || strategy == Type::SpreadFireFromLava;
  // Fire and lava spread in the Nether only on devices of the high class; ProcessBlock turns None
  // into Random, which does nothing.
  return IN_THE_NETHER & Bit(strategy) && (_high || !isFire) ? strategy : Type::None;
}

void EvolutionManager::Evolve(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position, Type type) {
  // A value beyond the array throws from at(), and one without a strategy from the next line, both
  // as std::out_of_range.
  EvolutionStrategy* strategy = _strategies.at(size_t(type)).get();
  if (!strategy) throw std::out_of_range("evolType");
  strategy->Evolve(evolved, chunk, position);
}

}  // namespace Qel::Quarvo
