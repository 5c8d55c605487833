// The weather as the player at this device sees it: rain or snow by the land he is in, the roofs that hold it off, and
// lightning. Tells WeatherController what falls where he is. Lives with him. Main thread.
#pragma once

#include "core/signals/Subscriptions.h"
#include "engine/base/Event.h"
#include "kitlo/enums/WorldTypes.h"
#include "kitlo/math/Vector3i.h"
#include "simulation/weather/LightningController.h"
#include "simulation/weather/Precipitation.h"
#include "simulation/weather/RainSplashes.h"
#include "simulation/weather/WeatherColliderController.h"

namespace Qel::Quarvo {

class IClientPlayerController;
class IServiceLocator;

class WeatherViewController {
 public:
  WeatherViewController(IServiceLocator& container, IClientPlayerController& player);

  Engine::Event<float> OnRainUpdated;  // 0..1: how far the sky has greyed

  bool IsRaining() const { return _weatherType == KitloCore::WeatherType::Rain; }  // in this land, if not at this place
  bool IsSnowing() const { return _weatherType == KitloCore::WeatherType::Snow; }
  bool CanRaining() const;  // where he is
  bool CanSnowing() const;
  bool IsRainShown() const { return _rain.IsActive(); }
  bool IsSnowShown() const { return _snow.IsActive(); }
  const WeatherColliderController& Roofs() const { return _roofs; }

 private:
  void OnInjectedGame();
  void OnEjectedGame();
  void OnWorldBuilded();
  void OnWeatherEvent(KitloCore::WeatherType type);
  void OnLightning(LightningType type, Vector3i worldPos, bool force);
  void OnTick(int64_t tick);
  void ChooseWeather();
  void SetWeather(KitloCore::WeatherType type);
  void Show();
  bool IsInUpperWorld() const;
  KitloCore::WeatherType Falling() const;

  IServiceLocator& _container;
  IClientPlayerController& _player;
  KitloCore::WeatherType _weatherType = KitloCore::WeatherType::WaitForEvent;
  Precipitation _rain, _snow;
  WeatherColliderController _roofs;
  RainSplashes _splashes;
  LightningController _lightning;
  int _rainy = 0;  // ticks of greying
  Core::Subscriptions _worldEvents, _subscriptions;
};

}  // namespace Qel::Quarvo
