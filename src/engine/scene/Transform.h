// Where a scene object stands: position, rotation and scale within its parent, and the same in the world.
// World values are computed when asked for and kept until something above changes. World positions are summed in
// double precision, so that parts of one object stand still against each other far from the origin.
#pragma once
#include <cstdint>
#include <glm/ext/matrix_float3x3.hpp>
#include <glm/ext/vector_double3.hpp>

#include "engine/base/Maths.h"

namespace Qel::Engine {

class SceneObject;

class Transform {
 public:
  Transform(const Transform&) = delete;
  Transform& operator=(const Transform&) = delete;

  Vec3 LocalPosition() const { return _position; }
  Quat LocalRotation() const { return _rotation; }
  Vec3 LocalEuler() const { return ToEuler(_rotation); }
  Vec3 LocalScale() const { return _scale; }
  void SetLocalPosition(Vec3 position);
  void SetLocalRotation(const Quat& rotation);
  void SetLocalEuler(Vec3 degrees) { SetLocalRotation(FromEuler(degrees)); }
  void SetLocalScale(Vec3 scale);
  void SetLocal(Vec3 position, const Quat& rotation, Vec3 scale = Vec3(1));

  Vec3 Position() const { return Vec3(WorldOrigin()); }
  Quat Rotation() const;
  Vec3 Euler() const { return ToEuler(Rotation()); }
  Vec3 Scale() const;  // product of the scales above; exact when nothing is turned between uneven scales
  void SetPosition(Vec3 position);
  void SetRotation(const Quat& rotation);
  void SetEuler(Vec3 degrees) { SetRotation(FromEuler(degrees)); }

  Vec3 Forward() const { return Rotation() * NORTH; }
  Vec3 Up() const { return Rotation() * UP; }
  Vec3 Right() const { return Rotation() * EAST; }
  void LookAt(Vec3 point, Vec3 up = UP) { SetRotation(LookRotation(point - Position(), up)); }

  Vec3 TransformPoint(Vec3 local) const;
  Vec3 InverseTransformPoint(Vec3 world) const;
  Vec3 InverseTransformDirection(Vec3 world) const;

  Mat4 World() const;
  const glm::mat3& WorldBasis() const;           // rotation and scale
  const glm::dvec3& WorldOrigin() const;         // position
  uint32_t Version() const { return _version; }  // another number after every change of the world pose

 private:
  friend class SceneObject;
  explicit Transform(SceneObject& object) : _object(object) {}
  const Transform* Parent() const;
  void Change();  // marks its world pose and those of all children as out of date
  void Update() const;

  SceneObject& _object;
  Vec3 _position{0}, _scale{1};
  Quat _rotation = NO_ROTATION;
  uint32_t _version = 1;
  mutable bool _isDirty = true;
  mutable glm::mat3 _basis{1};
  mutable glm::dvec3 _origin{0};
};

}  // namespace Qel::Engine
