// A playing field on the ground that gives random places inside it. Any thread.
#pragma once

#include <stdexcept>
#include <string>

#include "kitlo/math/Vector2i.h"

namespace Qel::Quarvo {

class BoundariesException : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

class BoundariesBase {
 public:
  explicit BoundariesBase(Vector2i center) : _center(center) {}
  virtual ~BoundariesBase() = default;

  Vector2i Center() const { return _center; }
  virtual bool Check(Vector2i pos) const = 0;  // the column lies inside
  virtual Vector2i GetRandomPosition() const = 0;
  virtual Vector2i GetRandomPosition(Vector2i pos, float maxDist,
                                     float minDist) const = 0;  // near pos; may lie outside
  // A random place inside the field, at such a distance from pos. Throws BoundariesException when none was found.
  Vector2i GetNearRandomPosition(Vector2i pos, float maxDist, float minDist) const;
  virtual std::string ToString() const = 0;

 private:
  Vector2i _center;
};

class CircleBoundaries final : public BoundariesBase {
 public:
  CircleBoundaries(Vector2i center, float radius) : BoundariesBase(center), _radius(radius) {}

  bool Check(Vector2i pos) const override;
  Vector2i GetRandomPosition() const override { return GetRandomPosition(Center(), _radius, 0); }
  Vector2i GetRandomPosition(Vector2i pos, float maxDist, float minDist) const override;
  std::string ToString() const override;

 private:
  const float _radius;
};

}  // namespace Qel::Quarvo
