// When it rains, snows and strikes. The weather comes and goes by itself, or is chosen in a creative world; what falls
// at a place depends on its land. Lives while a world is loaded. Main thread.
#pragma once

#include <memory>

#include "engine/base/Event.h"
#include "kitlo/enums/DimensionType.h"
#include "kitlo/enums/Enum.h"
#include "kitlo/enums/WorldTypes.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class FireExtinguishController;
class IServiceLocator;
class VoxelPtr;
struct BlockDataPosition;

QEL_ENUM(LightningType, int32_t, None = 0, Random = 1, LinkToPlayer = 2, LinkToChunk = 3, LinkToBlock = 4,
         HitEntity = 5)

class WeatherController {
 public:
  explicit WeatherController(IServiceLocator& container);
  ~WeatherController();

  Engine::Event<LightningType, Vector3i, bool> OnLightning;  // where, and is it to strike whatever the weather?
  Engine::Event<KitloCore::WeatherType> OnWeatherStart, OnWeatherEnd;

  KitloCore::WeatherType WeatherType() const;  // now; WaitForEvent: none
  bool CanSleep() const;                       // not by day in the rain
  bool IsBlockUnderRain(const VoxelPtr& place) const;
  bool IsBlockUnderRain(DimensionType dimension, Vector3i worldPos) const;
  bool CanRain(DimensionType dimension, Vector3i worldPos) const;  // that land has rain
  bool CanSnow(DimensionType dimension, Vector3i worldPos) const;

  void SetCreativeWeather(KitloCore::WeatherType type);
  void DisableWether();             // until somebody chooses another
  void EnableWeather(bool enable);  // only shows or hides it
  void TurnOffWeather();            // for good
  void ShowLighting(LightningType type, Vector3i worldPos, bool force);

  // --- Fires, so that rain can put them out
  void AddFireToProcess(const BlockDataPosition& place);
  void RemoveFireToProcess(DimensionType dimension, Vector3i worldPos);
  void DeserializeFireToProcess(DimensionType dimension, Vector3i worldPos);  // of a column that has come

 private:
  struct State;

  IServiceLocator& _container;
  std::unique_ptr<State> _state;
  std::unique_ptr<FireExtinguishController> _fireExtinguish;
};

}  // namespace Qel::Quarvo
