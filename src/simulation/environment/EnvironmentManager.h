// What surrounds the player at this device: sky, sun and moon, stars, clouds and fog, by the time of day, the weather
// and what his eyes are in. Lives with him. Main thread.
#pragma once

#include "core/signals/Subscriptions.h"
#include "engine/base/Color.h"
#include "engine/base/Vec.h"
#include "simulation/DayNightTimeManager.h"
#include "simulation/environment/CelestialBodyController.h"
#include "simulation/environment/CloudController.h"
#include "simulation/environment/FogController.h"
#include "simulation/environment/SkyController.h"

namespace Qel::Engine {
class Camera;
}

namespace Qel::Quarvo {

class IClientPlayerController;
class IServiceLocator;

class EnvironmentManager {
 public:
  static constexpr Engine::Color InNetherFogColor = Engine::Rgba8{15, 2, 0, 255};

  EnvironmentManager(IServiceLocator& container, IClientPlayerController& player);
  ~EnvironmentManager();
  EnvironmentManager(const EnvironmentManager&) = delete;

  // What the player's eyes are in.
  bool IsInWater() const { return _isInWater; }
  bool IsInLava() const { return _isInLava; }
  bool IsInNether() const { return _isInNether; }
  void SetIsInWater(bool value) { SetSurroundings(_isInWater, value); }
  void SetIsInLava(bool value) { SetSurroundings(_isInLava, value); }
  void SetIsInNether(bool value) { SetSurroundings(_isInNether, value); }

  bool NightVison() const { return _nightVison; }
  void SetNightVison(bool value);
  float UnderwaterVisionDistance() const;  // what potions and enchantments add, in blocks

  Engine::Color GetFogColor() const;
  void UpdateFog();
  void UpdateFogColor() { FogController.SetFogColor(GetFogColor()); }
  void OnRainUpdated(float rainy);           // 0..1
  void CancelSleep(DayNightInterval state);  // light as it was before

  SunController Sun;
  MoonController Moon;
  SkyController Sky;
  CloudController Clouds;
  Quarvo::FogController FogController;

 private:
  void OnInjectedGame();
  void OnEjectedGame();
  void OnLateUpdate();
  void OnDrawing(const Engine::Camera& camera);
  void OnTick(int64_t tick);
  void CheckColoring();
  void OnDawnInProgress(float progress) { SetBrightness(progress), Sun.OnDawnInProgress(progress); }
  void OnDuskInProgress(float progress) { SetBrightness(1 - progress), Sun.OnDuskInProgress(progress); }
  void OnDayHasStarted() { SetBrightness(1), Sun.OnDayHasStarted(); }
  void OnNightHasStarted() { SetBrightness(0), Sun.OnNightHasStarted(); }
  void OnRenderDistanceChanged(int, int distance);
  void SetBrightness(float brightness);
  void SetSurroundings(bool& surroundings, bool value);
  void UpdateBodies();
  Engine::Vec3 Eyes() const;  // of the player, or of the quadcopter whose picture fills the screen

  IServiceLocator& _container;
  IClientPlayerController& _player;
  bool _isInWater = false, _isInLava = false, _isInNether = false, _nightVison = false;
  float _brightness = 0, _rainy = 0;
  bool _isUnderSky = true;  // some daylight reaches the eyes
  float _openness = -1;     // 0..1; follows _isUnderSky within a second; -1: not known yet
  bool _isFollowing = false;
  Core::Subscriptions _worldEvents, _subscriptions;
};

}  // namespace Qel::Quarvo
