// Lets water and lava flow and flames flicker, by moving their pictures. Main thread.
#pragma once

#include <cstdint>

#include "core/signals/Subscriptions.h"

namespace Qel::Quarvo {

class IServiceLocator;

class TextureAnimator {
 public:
  static constexpr float WaterLavaScrollSpeed = 0.06f;  // widths of the picture a second

  explicit TextureAnimator(IServiceLocator& container);
  TextureAnimator(const TextureAnimator&) = delete;

 private:
  void OnUpdate();
  void OnTick(int64_t tick);

  IServiceLocator& _container;
  float _liquidOffset = 0;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
