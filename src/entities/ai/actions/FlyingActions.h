// How birds, fish and eagles spend their time. Main thread.
#pragma once

#include <array>

#include "core/signals/Subscriptions.h"
#include "engine/base/Maths.h"
#include "entities/ai/actions/RoamActions.h"
#include "kitlo/math/Chunk2i.h"

namespace Qel::Quarvo {

class BlockChangedData;
class Chunk;

// Birds make one short flight after another, in a wide curve. A tired one walks instead, to a dry place.
class RoamBirdCreatureAction final : public RoamCreatureAction {
 public:
  void Update() override;
  TickResult Tick() override;

 protected:
  void Reset() override;
  void StartMove() override;
  void MoveTick() override;
  void MoveUpdate() override;

 private:
  void FindEndPointAndFly(bool forward);
  bool StartFly(Vector3i& target, bool forward);

  float _flyRotationY = 0;  // random turn of each flight in degrees; 0: not chosen yet
  StuckTest _stuckInFlight;
};

// A bird flees eight blocks in one direction, in a burst of flight.
class RunAwayBirdCreatureAction final : public CreatureAction {
 public:
  static constexpr float SafetyDistance = 8;
  static constexpr int MaxStuckTicks = 100;

  void Set(CreatureBrains& brains, Engine::Vec3 direction);
  void Enter() override;
  void Update() override;
  TickResult Tick() override;

 protected:
  void Reset() override { _stuck.Count = 0; }

 private:
  StuckTest _stuck;
};

// Fish swim from one cell of water to the next.
class RoamFishCreatureAction final : public RoamCreatureAction {
 public:
  void Enter() override;
  void Update() override;
  TickResult Tick() override;

 protected:
  void MoveTick() override;
  void MoveUpdate() override;
  int GenerateIdleWaitTicks() override;
};

// Eagles circle high above the land around a place that they change now and then, and whenever somebody builds below.
// They wait while the land there is not ready.
class RoamEagleCreatureAction final : public RoamCreatureAction {
 public:
  static constexpr float Step = 3;                                            // blocks
  static constexpr int MinChangeCenterTime = 100, MaxChangeCenterTime = 200;  // steps

  void Enter() override;
  void Exit() override { _subscriptions.Clear(); }
  void Update() override;
  TickResult Tick() override;

 protected:
  void StartMove() override;
  void MoveTick() override;
  void MoveUpdate() override;

 private:
  bool IsAtCorner() const;
  void TurnBack();
  bool StartFly(Vector3i& target);
  bool IsTimeForAnotherCenter();
  void SetCenter();
  void Randomize();
  void Shift();
  std::array<Chunk*, 9> Neighbors(Vector3i place) const;  // the column of that place first; null: not loaded
  void OnBlockChanged(const BlockChangedData& changes);
  void OnChunkRenderer(Chunk&);

  Vector3i _center;
  bool _hasCenter = false;
  float _radius = 8;                             // blocks
  int _height = 8;                               // of the centre above the highest block of its column
  Engine::Quat _rotation = Engine::NO_ROTATION;  // of each step
  bool _dexter = false;                          // it turns right
  int _lastCenterChange = 0, _timeToChange = 0;  // steps
  bool _needUpdate = false;                      // something was built near its centre
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
