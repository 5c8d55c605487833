// Rect, Bounds, Ray and Plane.
#pragma once
#include <optional>

#include "engine/base/Vec.h"

namespace Qel::Engine {

// A rectangle. Its lower edges are inside, its upper edges outside, so that neighbours share no point.
struct Rect {
  float X = 0, Y = 0, Width = 0, Height = 0;

  Vec2 Min() const { return {X, Y}; }
  Vec2 Max() const { return {X + Width, Y + Height}; }
  Vec2 Center() const { return {X + Width / 2, Y + Height / 2}; }
  Vec2 Size() const { return {Width, Height}; }
  bool Contains(Vec2 p) const { return p.x >= X && p.y >= Y && p.x < X + Width && p.y < Y + Height; }
  bool Overlaps(const Rect& o) const {
    return o.X < X + Width && X < o.X + o.Width && o.Y < Y + Height && Y < o.Y + o.Height;
  }
  bool operator==(const Rect&) const = default;
};

struct Ray {
  Vec3 Origin{0}, Direction{0, 0, 1};  // of length 1

  Vec3 At(float distance) const { return Origin + Direction * distance; }
};

// An upright box. All its faces belong to it.
struct Bounds {
  Vec3 Min{0}, Max{0};

  static Bounds Around(Vec3 center, Vec3 size) { return {center - size * 0.5f, center + size * 0.5f}; }

  Vec3 Center() const { return (Min + Max) * 0.5f; }
  Vec3 Size() const { return Max - Min; }
  Vec3 Extents() const { return (Max - Min) * 0.5f; }  // half the size
  bool Contains(Vec3 p) const;
  bool Overlaps(const Bounds& other) const;  // touching counts
  void Include(Vec3 point);
  void Include(const Bounds& other);
  void Grow(Vec3 size);  // by half of it on every side
  Vec3 ClosestPoint(Vec3 p) const;
  float SquaredDistance(Vec3 p) const;             // 0 inside
  std::optional<float> Hit(const Ray& ray) const;  // distance to the first point; 0 when the ray starts inside
  bool operator==(const Bounds&) const = default;
};

// The points p with dot(Normal, p) + Offset == 0; what lies on the side of the normal is in front.
struct Plane {
  Vec3 Normal{0, 1, 0};
  float Offset = 0;

  static Plane Through(Vec3 point, Vec3 normal);
  float Distance(Vec3 p) const { return Normal.x * p.x + Normal.y * p.y + Normal.z * p.z + Offset; }
  std::optional<float> Hit(const Ray& ray) const;  // nothing when parallel or behind
};

}  // namespace Qel::Engine
