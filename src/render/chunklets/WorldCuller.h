// Finds out which chunklets can be seen from the camera through caves and open air, and hides the others. Main thread.
#pragma once

#include <cstdint>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "engine/base/Vec.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class IServiceLocator;

class WorldCuller {
 public:
  explicit WorldCuller(IServiceLocator& container);
  WorldCuller(const WorldCuller&) = delete;

  // While it is off everything is shown, as maps want it.
  bool CullingIsOn() const { return _isOn; }
  void SetCullingIsOn(bool value) {
    _areVerdictsVoid |= _isOn != value;
    _isOn = value;
  }

  // The camera stands there. Looks again when it has come to another chunklet or when meshes have changed, at most once
  // a tick; `force`: now.
  void UpdatePosition(Engine::Vec3 position, bool force);
  void LookAgain() { _hasLooked = false; }  // with the next position, whatever has changed

 private:
  void Look(Vector3i block, int size);

  IServiceLocator& _container;
  std::vector<uint32_t> _masks;
  Vector3i _lastChunklet;
  uint32_t _lastVersion = 0;
  int64_t _lastTick = 0;
  bool _isOn = true, _hasLooked = false;
  bool _areVerdictsVoid = true;  // objects forget them while culling is off
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
