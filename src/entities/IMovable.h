// What the movement rules ask of a body that they move, and tell it. Main thread.
#pragma once

#include "engine/base/Geometry.h"
#include "kitlo/enums/DimensionType.h"

namespace Qel::Quarvo {

class IMovable {
 public:
  virtual ~IMovable() = default;

  virtual Engine::Bounds BoundBox() const = 0;  // around its position
  virtual Engine::Vec3 Position() const = 0;    // in the middle of its soles
  virtual KitloCore::DimensionType Dimension() const = 0;
  virtual void GroundedChanged() = 0;                                      // it has landed, or left the ground
  virtual void Moved(Engine::Vec3 position, bool isNewVoxelPosition) = 0;  // the body must adopt the new position
};

class IPushable {
 public:
  virtual ~IPushable() = default;

  virtual void Push(float value, Engine::Vec3 direction) = 0;
};

}  // namespace Qel::Quarvo
