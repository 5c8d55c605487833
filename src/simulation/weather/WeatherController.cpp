/*
 * Runs the weather of a loaded world as a small state machine over _data. OnStartWorldBuilded
 * takes over the saved record and subscribes OnTick, which starts weather when the planned window
 * opens, and ends it or plans anew when the window closes. Listeners learn of it through events,
 * and one of them may answer a start of Automatic by calling SetWeatherType with what falls at the
 * player. Keep copies _data back to the world's record after a change. Until _inited is set, which
 * does not happen on devices below High, SetWeatherType and SetCreativeWeather do nothing.
 */
#include "simulation/weather/WeatherController.h"

#include <algorithm>

#include "blocks/BlockTraitsTable.h"
#include "core/RandomManager.h"
#include "persistence/worlds/WorldHelper.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IGenerator.h"
#include "shell/settings/IGameSettings.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"
#include "world/IWorld.h"
#include "world/VoxelPtr.h"

namespace Qel::Quarvo {

using Type = KitloCore::WeatherType;

namespace {

constexpr int MIN_WAIT = 6000, MAX_WAIT = 32000, MIN_LENGTH = 2000, MAX_LENGTH = 4000;  // ticks
constexpr int LIGHTNING_EVERY = 200;
constexpr int UPPER_COLLIDER_HEIGHT = 20;  // how far above a place a roof is looked for
constexpr int HOT = 95;                    // temperature from which there is no rain

bool IsDry(const Chunk& chunk) {
  return std::ranges::count(WeatherController::BiomesWithNoWeather, chunk.BiomeId()) > 0;
}

bool HasRoof(const Chunk& chunk, Vector3i place) {
  // The search starts one above, as the place itself is no roof. SIZE_Y is tested first, so that
  // GetBlock is not asked for a y above the column.
  for (int y = place.y + 1; y <= place.y + UPPER_COLLIDER_HEIGHT; ++y)
    if (y >= Chunk::SIZE_Y || IsCollider(chunk.GetBlock(place.x, y, place.z))) return true;
  return false;
}

}  // namespace

WeatherController::WeatherController(IServiceLocator& container)
    : _container(container),
      _fireExtinguish(container),
      _isDisabledOnDevice(container.GameSettings()->GetPerformance() < DevicePerformance::High),
      _creativeMode(container.GameData()->IsCreative()) {
  _subscriptions.Add<&WeatherController::OnEjectedGame>(container.EjectedGame, this);
  _subscriptions.Add<&WeatherController::OnStartWorldBuilded>(container.World()->WorldBuilded, this);
}
WeatherController::~WeatherController() = default;

void WeatherController::OnStartWorldBuilded() {
  const WorldData& world = _container.GameData()->WorldData;
  if (_inited || _isWeatherDisabled || _isDisabledOnDevice) return;
  _data = world.WeatherData;
  // In these worlds the weather runs by itself, so a choice saved from creative mode is dropped.
  if (world.GameType == GameType::Survival || world.IsNew || world.SharedInfo.IsShared())
    _data.CreativeWeatherType = Type::Automatic;
  // Weather under way or a planned start is taken up again; a record with neither gets its first
  // window.
  if (_data.WeatherType != Type::WaitForEvent || _data.TimeWhenStartWeatherEvent != 0)
    StartWeather();
  else
    RecalculateWeatherTime();
  _subscriptions.Add<&WeatherController::OnTick>(_container.VantorEvents()->OnTick, this);
  _inited = true;
}

// The record stays as it is, so that the same weather is there when the player comes back.
void WeatherController::OnEjectedGame() {
  // _inited is cleared before the event is raised. WeatherViewController answers the event with
  // SetWeatherType, which then returns early; otherwise it would write WaitForEvent over the
  // record that is to be kept.
  if (std::exchange(_inited, false)) OnWeatherEnd.Raise(Type::WaitForEvent);
  _subscriptions.Clear();
}

void WeatherController::TurnOffWeather() {
  _isWeatherDisabled = true;
  if (_inited) EndWeather();
}

void WeatherController::Keep() { _container.GameData()->WorldData.WeatherData = _data; }

// --- Weather that comes and goes

void WeatherController::OnTick(int64_t tick) {
  _currentTick = tick;
  if (_isWeatherDisabled) return;
  if (!RulesOf(_container).WeatherTurns) {
    if (_data.WeatherType != Type::WaitForEvent) EndWeather();
    return;
  }
  const bool isAutomatic = _data.CreativeWeatherType == Type::Automatic;
  // With a window from 10000 to 13000, tick 9999 waits and tick 10000 starts the weather. A jump
  // to 14000 finds the window gone, and another is drawn.
  const bool isOver = tick >= _data.TimeWhenEndWeatherEvent;
  if (_data.WeatherType == Type::WaitForEvent) {
    if (!isAutomatic || tick < _data.TimeWhenStartWeatherEvent) return;
    if (isOver) return RecalculateWeatherTime();  // the player has slept through it
    // Set before the event, because a listener may replace Automatic by Rain or Snow while
    // StartWeather runs. Set afterwards, it would overwrite that choice.
    _data.WeatherType = Type::Automatic;
    Keep();
    return StartWeather();
  }
  _fireExtinguish.OnTick(tick, *this);
  if (tick % LIGHTNING_EVERY == 0) Strike();
  // An end of 0 means that none is planned. Weather that the player has chosen does not stop at
  // its end: it only gets a new window and goes on.
  if (!isOver || _data.TimeWhenEndWeatherEvent == 0) return;
  if (isAutomatic)
    EndWeather();
  else
    RecalculateWeatherTime();
}

// Both times count from the last tick seen. At tick 1000, draws of 9000 and 2500 give a window
// from 10000 to 12500.
void WeatherController::RecalculateWeatherTime() {
  _data.TimeWhenStartWeatherEvent = _currentTick + Core::RandomManager::Next(MIN_WAIT, MAX_WAIT);
  _data.TimeWhenEndWeatherEvent = _data.TimeWhenStartWeatherEvent + Core::RandomManager::Next(MIN_LENGTH, MAX_LENGTH);
  Keep();
}

void WeatherController::EndWeather() {
  _data.WeatherType = Type::WaitForEvent;
  RecalculateWeatherTime();
  // Raised last, so that listeners find the type and the next window already in place.
  OnWeatherEnd.Raise(Type::WaitForEvent);
}

void WeatherController::SetWeatherType(Type type) {
  if (!_inited) return;
  _data.WeatherType = type;
  Keep();
}

void WeatherController::SetCreativeWeather(Type type) {
  if (!_inited || _isWeatherDisabled || !RulesOf(_container).WeatherTurns || !_creativeMode) return;
  if (type == Type::Lightning) return ShowLighting(LightningType::LinkToPlayer, Vector3i::Zero, true);
  if (_data.WeatherType == Type::Automatic) return DisableWether();
  // Both fields get the choice: WeatherType is what is on now, and a CreativeWeatherType other
  // than Automatic keeps OnTick from ending it.
  _data.CreativeWeatherType = _data.WeatherType = type;
  Keep();
  StartWeather();
}

void WeatherController::DisableWether() {
  // As this is not Automatic, OnTick does not start weather in the window that EndWeather draws.
  _data.CreativeWeatherType = Type::WaitForEvent;
  EndWeather();
}

void WeatherController::EnableWeather(bool enable) {
  if (enable)
    OnWeatherStart.Raise(Type::Automatic);
  else
    OnWeatherEnd.Raise(Type::WaitForEvent);
}

// --- Lightning

void WeatherController::ShowLighting(LightningType type, Vector3i worldPos, bool force) {
  OnLightning.Raise(type, worldPos, force);
}

void WeatherController::Strike() {
  const IWorld& world = *_container.World();
  if (world.GetAllChunks().empty()) return;
  // The draw is over the columns of all dimensions; one from another dimension means no strike
  // this time, without a second try.
  const Chunk& chunk = *world.GetAllChunks()[size_t(Core::RandomManager::Next(world.GetAllChunksCount()))];
  const int x = Core::RandomManager::Next(16), z = Core::RandomManager::Next(16);
  if (chunk.WorldPos().Dimension == world.CurrentDimension())
    ShowLighting(LightningType::LinkToBlock, Vector3i(x, chunk.GetHeight(x, z), z) + chunk.WorldPos().Pos, false);
}

// --- Rain and snow by place

Type WeatherController::Falling(DimensionType dimension, Vector3i worldPos) const {
  const Chunk* chunk = _container.World()->GetChunk(dimension, worldPos);
  const std::shared_ptr<const Native::Terrain> land = _container.Generator()->Land();
  if (!chunk || !land || IsDry(*chunk)) return Type::WaitForEvent;
  // Taken at the corner of the column, so one answer holds for all its places. Above the snow
  // limit, 94 still gives rain and 95 gives nothing.
  const int temperature = WorldHelper::GetTemperature(*land, chunk->WorldPos().Pos);
  if (temperature <= WorldHelper::GetMaxSnowTemperature()) return Type::Snow;
  return temperature < HOT ? Type::Rain : Type::WaitForEvent;
}

bool WeatherController::CanFall(Type type, DimensionType dimension, Vector3i worldPos) const {
  if (_container.GameData()->WorldData.WorldType != WorldType::Flat) return Falling(dimension, worldPos) == type;
  const Chunk* chunk = _container.World()->GetChunk(dimension, worldPos);
  return chunk && !IsDry(*chunk);
}

bool WeatherController::IsBlockUnderRain(const VoxelPtr& place) const {
  if (!place.HasValue() || (_data.WeatherType != Type::Rain && _data.WeatherType != Type::Automatic)) return false;
  // While the type is Rain the land is not asked here. The overload below asks CanRain in both
  // cases.
  if (_data.WeatherType == Type::Automatic && !CanRain(place.ChunkPos().Dimension, place.WorldPos())) return false;
  return !HasRoof(*place.Chunk(), place.LocalPos());
}

bool WeatherController::IsBlockUnderRain(DimensionType dimension, Vector3i worldPos) const {
  if (_data.WeatherType != Type::Rain && _data.WeatherType != Type::Automatic) return false;
  const Chunk* chunk = _container.World()->GetChunk(dimension, worldPos);
  return chunk && !HasRoof(*chunk, BlockHelper::WorldToBlockArrayPos(worldPos)) && CanRain(dimension, worldPos);
}

}  // namespace Qel::Quarvo
