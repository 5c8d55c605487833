// When it rains, snows and strikes. The weather comes and goes by itself, or is chosen in a creative world; what falls
// at a place depends on its land. Lives while a world is loaded. Main thread.
//
// It shows nothing: WeatherViewController does, and tells it what falls where the player is. Weather is for fast
// devices and for games that nobody shares.
#pragma once

#include "core/signals/Subscriptions.h"
#include "engine/base/Event.h"
#include "kitlo/enums/DimensionType.h"
#include "kitlo/enums/Enum.h"
#include "kitlo/enums/WorldTypes.h"
#include "kitlo/math/Vector3i.h"
#include "native/BiomeId.h"
#include "shell/records/WorldData.h"
#include "simulation/weather/FireExtinguishController.h"

namespace Qel::Quarvo {

class IServiceLocator;
class VoxelPtr;
struct BlockDataPosition;

QEL_ENUM(LightningType, int32_t, None = 0, Random = 1, LinkToPlayer = 2, LinkToChunk = 3, LinkToBlock = 4,
         HitEntity = 5)

class WeatherController {
 public:
  static constexpr BiomeId BiomesWithNoWeather[] = {BiomeId::Desert, BiomeId::Hell};

  explicit WeatherController(IServiceLocator& container);
  ~WeatherController();

  Engine::Event<LightningType, Vector3i, bool> OnLightning;  // where, and is it to strike whatever the weather?
  Engine::Event<KitloCore::WeatherType> OnWeatherStart, OnWeatherEnd;

  KitloCore::WeatherType WeatherType() const { return _data.WeatherType; }  // now; WaitForEvent: none
  const Quarvo::WeatherData& WeatherData() const { return _data; }
  bool IsWeatherDisabledOnDevice() const { return _isDisabledOnDevice; }  // too slow for it
  bool CreativeMode() const { return _creativeMode; }                     // the player may choose it
  bool CanSleep() const { return WeatherType() != KitloCore::WeatherType::Rain; }

  // Rain reaches that place: no roof within 20 blocks above. From y 108 up all places count as covered.
  bool IsBlockUnderRain(const VoxelPtr& place) const;
  bool IsBlockUnderRain(DimensionType dimension, Vector3i worldPos) const;
  // What falls on that land, by its temperature: rain, snow or nothing. On flat worlds both can be.
  KitloCore::WeatherType Falling(DimensionType dimension, Vector3i worldPos) const;
  bool CanRain(DimensionType dimension, Vector3i worldPos) const {
    return CanFall(KitloCore::WeatherType::Rain, dimension, worldPos);
  }
  bool CanSnow(DimensionType dimension, Vector3i worldPos) const {
    return CanFall(KitloCore::WeatherType::Snow, dimension, worldPos);
  }

  // Sets the weather that the player of a creative world chooses. While weather is on that came by itself, any choice
  // but Lightning ends it.
  void SetCreativeWeather(KitloCore::WeatherType type);
  void DisableWether();                              // until somebody chooses another
  void EnableWeather(bool enable);                   // only shows or hides it
  void TurnOffWeather();                             // for good
  void SetWeatherType(KitloCore::WeatherType type);  // what falls where the player is; tells nobody
  void ShowLighting(LightningType type, Vector3i worldPos, bool force);

  // --- Fires, so that rain can put them out. Those of columns that come are found without being told.
  void AddFireToProcess(const BlockDataPosition& place) { _fireExtinguish.AddFireToProcess(place); }
  void RemoveFireToProcess(DimensionType dimension, Vector3i worldPos) {
    _fireExtinguish.RemoveFireFromProcess(dimension, worldPos);
  }

 private:
  void OnStartWorldBuilded();
  void OnTick(int64_t tick);
  void StartWeather() { OnWeatherStart.Raise(_data.WeatherType); }
  void EndWeather();
  void RecalculateWeatherTime();
  void Strike();
  void Keep();  // in the record of the world
  void OnEjectedGame();
  bool CanFall(KitloCore::WeatherType type, DimensionType dimension, Vector3i worldPos) const;

  IServiceLocator& _container;
  Quarvo::WeatherData _data;
  FireExtinguishController _fireExtinguish;
  int64_t _currentTick = 0;
  const bool _isDisabledOnDevice, _creativeMode;
  bool _inited = false, _isWeatherDisabled = false;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
