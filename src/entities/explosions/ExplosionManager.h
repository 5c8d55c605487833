// Hands out the means of exploding, and knows how long fuses burn. Lives while a world is loaded. Main thread.
#pragma once

#include <memory>
#include <vector>

#include "entities/explosions/ExplosionController.h"

namespace Qel::Quarvo {

class ExplosionManager {
 public:
  // How long fuses burn, in ticks. A blast lights TNT with a fuse between the middle two, both included.
  static constexpr uint8_t TNTFuse = 80, TNTFuseMin = 10, TNTFuseMax = 30, CreeperFuse = 30;

  explicit ExplosionManager(IServiceLocator& container) : _container(container) {}

  ExplosionController& ActivateController();  // one that is free; a blast may set off others
  void OnExploded(ExplosionController& controller);
  void PlayExplosionEffect(Engine::Vec3 position, float power);  // particles and sound; `power`: how far it is heard

 private:
  struct Entry {
    std::unique_ptr<ExplosionController> Controller;
    bool IsBusy = false;
  };

  IServiceLocator& _container;
  std::vector<Entry> _controllers;
};

}  // namespace Qel::Quarvo
