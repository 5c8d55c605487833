// Lightning: where it strikes, the streak on its way down, and what it does there. Main thread.
//
// A strike is game state. It hits whether anybody sees the streak or not, unless its column has gone by then.
#pragma once

#include <span>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "engine/base/Vec.h"
#include "engine/fx/LineRenderer.h"
#include "kitlo/math/Vector3iD.h"
#include "simulation/weather/WeatherController.h"

namespace Qel::Quarvo {

class IClientPlayerController;
class IServiceLocator;
struct BlockDataPosition;

class LightningController {
 public:
  static constexpr int MaxLightnings = 10;  // at once; further ones are dropped

  LightningController(IServiceLocator& container, IClientPlayerController& player);
  ~LightningController();

  // False: there is nothing to strike. The position counts for LinkToBlock and LinkToChunk.
  bool ShowLightning(LightningType type, Vector3i worldPos);

 private:
  struct Strike {
    Vector3iD Target;
    std::vector<Engine::Vec3> Points;  // from the sky down
    size_t Reached = 0;                // one more each frame
    Engine::Ref<Engine::LineRenderer> Line;
  };

  Vector3i FindTarget(LightningType type, Vector3i worldPos) const;
  std::vector<Engine::Vec3> CalculatePoints(Engine::Vec3 start, Engine::Vec3 target) const;
  void OnUpdate();
  void Hit(const Vector3iD& target);
  bool HitCreatures(const BlockDataPosition& place);  // true: somebody stood there

  IServiceLocator& _container;
  IClientPlayerController& _player;
  std::vector<Strike> _strikes;
  std::vector<Engine::Ref<Engine::LineRenderer>> _lines;  // free ones
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
