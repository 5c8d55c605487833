// Which cells are taken by blocks on their way: falling ones, and those that pistons push. Nothing may be built there.
// Main thread.
//
// A moving block is air in the world, so every save finishes falls and pushes first, and timed saves wait a little
// while any cell is taken.
#pragma once

#include <span>

#include "kitlo/math/Vector3iD.h"

namespace Qel::Quarvo {

class IMovingManager {
 public:
  using Id = const void*;  // who holds a cell: the manager of all falls, or one push

  virtual ~IMovingManager() = default;

  // Takes all of these cells or none: false when somebody else holds one. A holder may take a cell several times.
  virtual bool RegisterPoints(std::span<const Vector3iD> positions, Id id) = 0;
  virtual void UnRegisterPoints(std::span<const Vector3iD> positions) = 0;  // releases each cell once, whoever holds it
  virtual void ResetId(Id id) = 0;                                          // releases each cell of this holder once
  virtual bool Blocked(const Vector3iD& pos) const = 0;
  virtual bool IsEmpty() const = 0;
};

}  // namespace Qel::Quarvo
