// Finds out which chunklets can be seen from the camera through caves and open air, and hides the others. Main thread.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "engine/base/Vec.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Native {
enum class CullingAlgorithms;
}

namespace Qel::Quarvo {

class IServiceLocator;

class WorldCuller {
 public:
  static constexpr int MaxWorldSize = 43;  // columns along a side of the widest view

  explicit WorldCuller(IServiceLocator& container);
  WorldCuller(const WorldCuller&) = delete;

  // While culling is off everything is shown, as maps want it.
  bool CullingIsOn() const { return _isOn; }
  void SetCullingIsOn(bool value) {
    _areVerdictsVoid |= _isOn != value;
    _isOn = value;
  }

  Native::CullingAlgorithms CullingAlgorithm;  // used from the next culling pass on

  // Sets the places of the cameras. What any of them can see is shown. Looks again when one has come to another
  // chunklet or when meshes have changed, at most once a tick; `force`: now.
  void UpdatePositions(std::span<const Engine::Vec3> cameras, bool force);
  void UpdatePosition(Engine::Vec3 camera, bool force) { UpdatePositions({&camera, 1}, force); }
  void LookAgain() { _hasLooked = false; }  // the next UpdatePosition culls again, even if no camera has moved

 private:
  void Look(Vector3i from, int size);
  void Judge();

  IServiceLocator& _container;
  std::vector<uint32_t> _masks;
  std::vector<uint8_t> _waves;  // results of the culling for each chunklet, for all cameras together
  std::vector<Vector3i> _chunklets, _lastChunklets;  // in which the cameras are
  uint32_t _lastVersion = 0;
  int64_t _lastTick = 0;
  bool _isOn = true, _hasLooked = false;
  bool _areVerdictsVoid = true;  // all results must be sent again: chunklet objects forget them while culling is off
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
