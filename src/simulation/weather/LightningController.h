// Lightning: where it strikes, the streak on its way down, and what it does there. Main thread.
//
// A strike is game state. It hits whether anybody sees the streak or not, unless its column has gone by then.
#pragma once

#include <memory>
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
  static constexpr int MaxLightnings = 10;                    // at once; further ones are dropped
  static constexpr float MinOffset = 0.5f, MaxOffset = 1.5f;  // of the points of a streak, to the side

  LightningController(IServiceLocator& container, IClientPlayerController& player);
  ~LightningController();

  // Lets a lightning strike. False: there is nothing to strike. The position counts for LinkToBlock and LinkToChunk.
  bool ShowLightning(LightningType type, Vector3i worldPos);

 private:
  class Streak {  // what one sees of it: a bright core in a glow
   public:
    Streak();
    ~Streak();
    Streak(const Streak&) = delete;
    void Show(std::span<const Engine::Vec3> points, float brightness);  // 0..1
    void Flash(Engine::Vec3 place);                                     // where it begins

   private:
    Engine::Ref<Engine::LineRenderer> _core, _glow;
    Engine::ObjectRef _flash;
  };
  struct Strike {
    Vector3iD Target;
    std::vector<Engine::Vec3> Points;  // from the sky down
    int Frame = 0, Glow = 0;           // frames on its way, and since it has hit
    std::unique_ptr<Streak> Look;
  };

  Vector3i FindTarget(LightningType type, Vector3i worldPos) const;
  std::vector<Engine::Vec3> CalculatePoints(Engine::Vec3 start, Engine::Vec3 target) const;
  void OnUpdate();
  void Hit(const Vector3iD& target);
  bool HitCreatures(const BlockDataPosition& place);  // true: somebody stood there

  IServiceLocator& _container;
  IClientPlayerController& _player;
  std::vector<Strike> _strikes;
  std::vector<std::unique_ptr<Streak>> _streaks;  // free ones
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
