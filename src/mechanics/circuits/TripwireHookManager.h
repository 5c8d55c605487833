// Pairs of tripwire hooks, and whatever touches the wire between them. Main thread.
#pragma once

#include <memory>

#include "kitlo/enums/DimensionType.h"
#include "kitlo/enums/Direction.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class IServiceLocator;

class TripwireHookManager {
 public:
  static constexpr int MAX_DISTANCE = 40;  // cells of wire between two hooks

  explicit TripwireHookManager(IServiceLocator& container);
  ~TripwireHookManager();

  void Register(DimensionType dimension, Vector3i worldPos, KitloCore::Direction overlayDirection);  // a hook
  void CutWire(DimensionType dimension, Vector3i worldPos);  // with shears: the trap is off and does not go off

 private:
  struct Pairs;

  IServiceLocator& _container;
  std::unique_ptr<Pairs> _pairs;
};

}  // namespace Qel::Quarvo
