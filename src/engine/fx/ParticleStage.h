// Moves all particles on, once a frame, and hands them to the drawing. Owned by the modules of the engine.
#pragma once
#include <memory>

#include "engine/base/Event.h"

namespace Qel::Engine {

class FrameLoop;
class ParticleSystem;

class ParticleStage {
 public:
  explicit ParticleStage(FrameLoop& frames);
  ~ParticleStage();
  ParticleStage(const ParticleStage&) = delete;

  void Clear();  // forgets what it drew

 private:
  friend class ParticleSystem;
  static void Join(ParticleSystem& system);  // steps from now on, until it is over
  static void Leave(ParticleSystem& system);

  struct State;
  void Step();
  std::unique_ptr<State> _state;
  Subscription _hook;
};

}  // namespace Qel::Engine
