// Running away: from a blow, from a hazard, from somebody feared. Main thread.
#pragma once

#include "entities/ai/CreatureAction.h"

namespace Qel::Quarvo {

// Runs for three seconds, first away and then anywhere.
class PanicCreatureAction : public CreatureAction {
 public:
  static constexpr int PanicTime = 60, MaxStuckTicks = 20;  // ticks

  void Set(CreatureBrains& brains, Engine::Vec3 direction);
  void Enter() override;
  void Update() override;
  TickResult Tick() override;

 protected:
  void Reset() override { _stuck.Count = 0; }

  virtual bool CheckEnvironment() const;  // true: it needs no new path now, as while it is in the air
  virtual void CreateNewPath();

  int TicksToEndPanic = 0;
  StuckTest _stuck;
};

class FishPanicCreatureAction final : public PanicCreatureAction {
 public:
  void Update() override;
  TickResult Tick() override;

 protected:
  bool CheckEnvironment() const override { return false; }
  void CreateNewPath() override;
};

// Runs to a place near by that is free of the hazard.
class GoFromHazardCreatureAction final : public CreatureAction {
 public:
  void Set(CreatureBrains&, HazardKind hazardKind) { _hazardKind = hazardKind; }
  HazardKind Hazard() const { return _hazardKind; }

  void Enter() override;
  void Update() override;
  TickResult Tick() override;

 protected:
  void Reset() override { _stuck.Count = 0; }

 private:
  bool IsSafe(Vector3i pos) const;
  bool HasEscaped() const;
  void FindSuitableHazardExitPoint();

  HazardKind _hazardKind = HazardKind::Cactus;
  StuckTest _stuck;
};

// Runs the given distance in one direction, to the ground there.
class RunAwayCreatureAction : public CreatureAction {
 public:
  static constexpr int MaxStuckTicks = 30;

  void Set(CreatureBrains& brains, Engine::Vec3 direction, float safetyDistance);
  void Enter() override;
  void Update() override;
  TickResult Tick() override;

 protected:
  void Reset() override { _stuck.Count = 0; }
  virtual void CreateNewPath();

 private:
  StuckTest _stuck;
};

}  // namespace Qel::Quarvo
