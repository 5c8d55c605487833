/*
 * Keeps sky, sun, moon, clouds and fog in step with the time, the rain and what the eyes are in.
 * Ticks turn the bodies and sample the block at the eyes, late updates move the clouds and ease
 * the openness, and a camera that draws the world gets the sky centred on itself. Changed
 * surroundings pass through SetSurroundings, changed light through SetBrightness or OnRainUpdated,
 * and both end in a new fog colour from GetFogColor. The world's events are held between injection
 * and ejection, those for render distance and injection for as long as the object lives.
 */
#include "simulation/environment/EnvironmentManager.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Maths.h"
#include "engine/gfx/Camera.h"
#include "engine/gfx/Globals.h"
#include "engine/scene/Transform.h"
#include "entities/effects/IEffectManager.h"
#include "entities/vehicles/QuadCopter.h"
#include "helpers/values/Constants.h"
#include "helpers/values/VectorExtension.h"
#include "input/body/PlayerMob.h"
#include "native/terrain/Land.h"
#include "player/quadcopter/QuadCoptersManager.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/settings/IGameSettings.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Color;
using Self = EnvironmentManager;

namespace {

constexpr Color FOG = Engine::Rgba8{175, 204, 253, 255}, IN_WATER = Engine::Rgba8{17, 101, 176, 255},
                IN_LAVA = Engine::Rgba8{175, 60, 40, 255}, RAIN{0.5f, 0.5f, 0.5f};
// Above this height CheckColoring looks up no chunk, and a missing chunk counts as being under the
// sky.
constexpr int HIGHEST_LIQUID = 125;
const Engine::PropertyId OPENNESS = Engine::Property("_Openness"), LAND_RISE = Engine::Property("_LandRise");

// Under which angle, as its sine, the lowest land ends where the view does: nobody in a cave sees the sky below that.
float LandRise(float eyes, float viewDistance) {
  // Lies below -1, the least sine there is, so no direction of view falls beneath it.
  constexpr float NOWHERE = -1.1f;
  constexpr float SOON = 4;  // blocks below the land until all of that counts
  const float height = float(Native::SEA_LEVEL) + 0.5f - eyes;
  if (height <= 0) return NOWHERE;
  // Height counts only by the share that the sky also gives the fog. With the view distance as the
  // longest side of a right triangle, the other leg is how far the land reaches; the lower bound
  // of 1 keeps the root valid when the eyes are very deep.
  const float seen = height * Constants::FogHeightShare;
  const float away = std::sqrt(std::max(viewDistance * viewDistance - seen * seen, 1.0f));
  // Blends in over the first 4 blocks so that nothing jumps at sea level: 2 blocks below, the
  // result is halfway between -1.1 and the true sine.
  return Engine::Lerp(NOWHERE, height / std::hypot(height, away), std::min(height / SOON, 1.0f));
}

}  // namespace

EnvironmentManager::EnvironmentManager(IServiceLocator& container, IClientPlayerController& player)
    : FogController(*this), _container(container), _player(player) {
  IGameSettings& settings = *_container.GameSettings();
  _subscriptions.Add<&Self::OnRenderDistanceChanged>(settings.OnRenderDistanceChange, this);
  // The event tells only of later changes, so the present distance is applied by hand; the old
  // value is ignored and may be 0.
  OnRenderDistanceChanged(0, settings.RenderDistance());
  _subscriptions.Add<&Self::OnEjectedGame>(_container.EjectedGame, this);
  _subscriptions.Add<&Self::OnInjectedGame>(_container.InjectedGame, this);  // may call at once
}

EnvironmentManager::~EnvironmentManager() = default;

void EnvironmentManager::OnInjectedGame() {
  // A second injection without an ejection between them must not subscribe everything twice.
  if (std::exchange(_isFollowing, true)) return;
  _worldEvents.Add<&Self::OnLateUpdate>(_container.VantorEvents()->OnLateUpdate, this);
  _worldEvents.Add<&Self::OnTick>(_container.VantorEvents()->OnTick, this);
  _worldEvents.Add<&Self::OnDrawing>(Engine::Camera::Drawing, this);
  if (DayNightTimeManager* day = _container.DayNightTime()) {
    _worldEvents.Add<&Self::OnDawnInProgress>(day->DawnInProgress, this);
    _worldEvents.Add<&Self::OnDuskInProgress>(day->DuskInProgress, this);
    _worldEvents.Add<&Self::OnDayHasStarted>(day->DayHasStarted, this);
    _worldEvents.Add<&Self::OnNightHasStarted>(day->NightHasStarted, this);
  }
}

void EnvironmentManager::OnEjectedGame() {
  // Clearing the flag together with the events lets the next injection subscribe again.
  _isFollowing = false;
  _worldEvents.Clear();
}

void EnvironmentManager::OnRenderDistanceChanged(int, int distance) {
  FogController.UpdateSize(distance);
  Clouds.UpdateCloudsParams(distance);
}

Engine::Vec3 EnvironmentManager::Eyes() const {
  QuadCoptersManager* copters = _container.QuadCoptersManager();
  // Falls back to the player's camera when there is no manager, the view is not on a copter, or
  // the copter is gone.
  const QuadCopter* copter =
      copters && copters->IsViewOnQuadCopter() ? copters->QuadCopterControls().TargetCopter.Get() : nullptr;
  return copter ? copter->Position() : _player.CameraStart();
}

// The sky is a small box around each camera that looks at the world. Models that stand in a screen have none.
void EnvironmentManager::OnDrawing(const Engine::Camera& camera) {
  if (camera.Background.A == 0) return;
  const Engine::Vec3 eye = camera.Pose().Position();
  Sun.Follow(eye);
  Moon.Follow(eye);
  Sky.Follow(eye);
  // The value is global but depends on the eye's height, so it is set anew for each camera that
  // draws.
  Engine::Globals::Set(LAND_RISE, LandRise(eye.y, FogController.Distance()));
}

void EnvironmentManager::OnLateUpdate() {
  Clouds.Follow(Eyes());
  // Negative until CheckColoring has run once; there is nothing to ease from before that.
  if (_openness < 0) return;
  _openness = Engine::MoveTowards(_openness, _isUnderSky ? 1.0f : 0.0f, _container.VantorEvents()->VantorDeltaTime());
  Engine::Globals::Set(OPENNESS, _openness);
}

void EnvironmentManager::OnTick(int64_t) {
  if (const DayNightTimeManager* day = _container.DayNightTime()) {
    // Sun and moon come first, because the sky takes its angles from them.
    Sun.Processed(day->ShownTime());
    Moon.Processed(day->ShownTime());
    Sky.Processed(Moon.AngleRad(), Sun.AngleRad());
  }
  CheckColoring();
}

// Without a body or effects this is 0, and FogController then uses its own underwater distance
// alone.
float EnvironmentManager::UnderwaterVisionDistance() const {
  const PlayerMob* body = _player.PlayerMob();
  const IEffectManager* effects = body ? body->Effects() : nullptr;
  return effects ? effects->UnderwaterVisionDistance() + effects->UnderwaterVisibilityBoost() : 0;
}

// --- What the eyes are in

void EnvironmentManager::CheckColoring() {
  const Engine::Vec3 eyes = Eyes();
  const Vector3i at = RoundToV3i(eyes);
  const Chunk* chunk = at.y <= HIGHEST_LIQUID ? _container.World()->GetChunk(at) : nullptr;
  BlockData here, above;
  if (chunk) {
    // The mask also works for negative coordinates: -1 & 15 is 15, the last cell of the chunk
    // before.
    here = chunk->GetBlock(at.x & 15, at.y, at.z & 15);
    above = chunk->GetBlock(at.x & 15, at.y + 1, at.z & 15);
  }
  auto isIn = [&](ItemId liquid) {  // the surface lies a little below the block's own height
    // Blocks are centred on whole coordinates. For a liquid of height 1 at y = 60 the surface lies
    // at 59.5 + 0.94 = 60.44, unless the same liquid stands above and fills the block to the top.
    return here.ItemId() == liquid && (above.ItemId() == liquid || eyes.y < float(at.y) - 0.5f + 0.94f * here.Height());
  };
  SetIsInWater(isIn(ItemId::Flowing_Water));
  SetIsInLava(isIn(ItemId::Flowing_Lava));
  if (_isInWater) FogController.UpdateFogDistance();  // potions and helmets change it
  SetIsInNether(chunk && chunk->WorldPos().Dimension == DimensionType::Nether);
  // Where no daylight comes, walls far away fade into the dark instead of the sky. Elsewhere the fog has its own
  // colour, and flat land is too thin for caves: a dark room there has windows.
  const bool isFlat = _container.GameData()->WorldData.WorldType == WorldType::Flat;
  // The order matters: the checks for a missing chunk and for y below 0 keep the light lookup from
  // running without a valid cell.
  _isUnderSky = !chunk || isFlat || _isInWater || _isInLava || _isInNether || at.y < 0 ||
                chunk->GetSkyLight(Native::CellIndex(at.x & 15, at.y, at.z & 15)) > 0;
  // The first sample is taken over at once; later ones are eased in OnLateUpdate.
  if (_openness < 0) _openness = _isUnderSky;
}

void EnvironmentManager::SetSurroundings(bool& surroundings, bool value) {
  // The flag is stored before the updates, since they read it back. An unchanged value costs
  // nothing, which lets CheckColoring call this on every tick.
  if (std::exchange(surroundings, value) == value) return;
  UpdateFog();
  UpdateBodies();
}

void EnvironmentManager::UpdateBodies() {
  const bool isInLiquid = _isInWater || _isInLava;
  Sun.SetVisible(!isInLiquid && !_isInNether);
  Moon.SetVisible(!isInLiquid && !_isInNether);
  Sky.SetSurroundings(_isInWater, _isInLava, _isInNether);
  // Unlike sun and moon, clouds stay on in water and lava.
  Clouds.SetEnabled(!_isInNether);
}

void EnvironmentManager::SetNightVison(bool value) {
  _nightVison = value;
  UpdateFogColor();
}

// --- Light

Color EnvironmentManager::GetFogColor() const {
  // Water wins over lava, and lava over the Nether. These three ignore rain, brightness and night
  // vision.
  if (_isInWater) return IN_WATER;
  if (_isInLava) return IN_LAVA;
  if (_isInNether) return InNetherFogColor;
  // At half rain, red goes from 0.69 to 0.59, and at brightness 0.5 to 0.30. Night vision leaves
  // out the last step.
  return Engine::Lerp(FOG, RAIN, _rainy) * (_nightVison ? 1 : _brightness);
}

void EnvironmentManager::UpdateFog() {
  FogController.UpdateFogDistance();
  UpdateFogColor();
}

void EnvironmentManager::SetBrightness(float brightness) {
  _brightness = brightness;
  Clouds.SetBrightness(brightness);
  Sky.SetBrightness(brightness);
  UpdateFogColor();
}

void EnvironmentManager::OnRainUpdated(float rainy) {
  _rainy = rainy;
  Sky.SetRainy(rainy);
  Clouds.SetRainy(rainy);
  UpdateFogColor();
}

void EnvironmentManager::CancelSleep(DayNightInterval state) {  // dawn and dusk come back with the next tick
  if (state == DayNightInterval::Night) OnNightHasStarted();
  if (state == DayNightInterval::Day) OnDayHasStarted();
  // Works the colour out again from the stored state, which undoes the darkening by
  // FogController's FallAsleep at dawn and dusk too.
  UpdateFogColor();
}

}  // namespace Qel::Quarvo
