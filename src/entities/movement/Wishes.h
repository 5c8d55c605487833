// How far a body wants to go in one frame, by its input, its speed and what it is in: on ice it slides, water carries
// and lifts it, ladders hold it. Whether it gets there is decided by MovementController. Main thread.
#pragma once

#include <functional>

#include "entities/CreatureInfo.h"
#include "entities/movement/BodyState.h"
#include "entities/movement/Surroundings.h"

namespace Qel::Quarvo {

// Falls for so long; returns how far down (negative: up). The way is the same whatever the length of frames.
double Fall(float& fallSpeed, float delta);

struct Wishes {
  struct Traits {
    bool IsPlayer = false, IsBoat = false, IsWitch = false;
    bool Sinks = false;          // an iron golem, a fish, a primed explosive: never floats up
    bool IsHeavy = false;        // sinks at the surface, too
    bool CanFlyInWater = false;  // leaves the water by itself
    bool IsCinematic = false;    // the camera's slow mode
  };

  const MovementUpdateData& Data;
  const MovementBaseData& Base;
  const Surroundings& Around;
  Traits Is;
  float Speed;  // blocks a second, with all effects
  float AgentHeight;
  float Delta;                                  // s
  std::function<Engine::Vec3()> LookDirection;  // of the player

  // The way that a body wants to go in this frame, from the centre of its circle. May change state and fall speed.
  Engine::Vec3 Get(BodyState& body, Place pos) const;

 private:
  void Slide(const BodyState& body, Engine::Vec3& v) const;
  void Swim(BodyState& body, Engine::Vec3& v, Place pos) const;
  void SwimSubmerged(BodyState& body, Engine::Vec3& v) const;
  void SwimAtSurface(BodyState& body, Engine::Vec3& v, Place pos) const;
  void DriftWithCurrent(Engine::Vec3& v) const;
};

}  // namespace Qel::Quarvo
