/*
 * Keeps the world pose of each node in a tree as a cache that is worked out on demand. Setters
 * store a local value and mark the node and all below it as out of date. The world getters go
 * through Update, which climbs to the nearest clean ancestor and combines the poses on the way
 * back. So a clean node never stands below a dirty one, and Change relies on that.
 */
#include "engine/scene/Transform.h"

#include <cmath>
#include <glm/gtc/quaternion.hpp>

#include "engine/scene/SceneObject.h"

namespace Qel::Engine {

const Transform* Transform::Parent() const { return _object._parent ? &_object._parent->Pose : nullptr; }

void Transform::Change() {
  if (_isDirty) return;  // its children are marked already
  _isDirty = true;
  ++_version;
  for (SceneObject* child : _object._children) child->Pose.Change();
}

// Scale works before the turn, and the parent's basis after both. Below an unturned parent at 10 0
// 0 with scale 2, a child at 1 0 0 gets its origin at 12 0 0.
void Transform::Update() const {
  if (!_isDirty) return;
  glm::mat3 turn = glm::mat3_cast(_rotation);
  _basis = glm::mat3(turn[0] * _scale.x, turn[1] * _scale.y, turn[2] * _scale.z);
  _origin = _position;
  if (const Transform* parent = Parent()) {
    parent->Update();
    _origin = parent->_origin + glm::dvec3(parent->_basis * _position);
    _basis = parent->_basis * _basis;
  }
  _isDirty = false;
}

void Transform::SetLocalPosition(Vec3 position) {
  if (position == _position) return;
  _position = position;
  Change();
}

void Transform::SetLocalRotation(const Quat& rotation) {
  Quat unit = Normalize(rotation);
  if (unit == _rotation) return;
  _rotation = unit;
  Change();
}

void Transform::SetLocalScale(Vec3 scale) {
  if (scale == _scale) return;
  _scale = scale;
  Change();
}

// From a clean state the version rises once at most: the first setter that changes something marks
// the pose, and Change returns early for the others.
void Transform::SetLocal(Vec3 position, const Quat& rotation, Vec3 scale) {
  SetLocalPosition(position);
  SetLocalRotation(rotation);
  SetLocalScale(scale);
}

const glm::mat3& Transform::WorldBasis() const {
  Update();
  return _basis;
}

const glm::dvec3& Transform::WorldOrigin() const {
  Update();
  return _origin;
}

Mat4 Transform::World() const {
  Update();
  Mat4 world(_basis);
  world[3] = Vec4(Vec3(_origin), 1);
  return world;
}

Quat Transform::Rotation() const {
  Quat rotation = _rotation;
  for (const Transform* above = Parent(); above; above = above->Parent()) rotation = above->_rotation * rotation;
  return rotation;
}

Vec3 Transform::Scale() const {
  Vec3 scale = _scale;
  for (const Transform* above = Parent(); above; above = above->Parent()) scale *= above->_scale;
  return scale;
}

void Transform::SetPosition(Vec3 position) {
  const Transform* parent = Parent();
  SetLocalPosition(parent ? parent->InverseTransformPoint(position) : position);
}

void Transform::SetRotation(const Quat& rotation) {
  const Transform* parent = Parent();
  // The conjugate is the inverse only for unit quaternions, hence the Normalize in
  // SetLocalRotation.
  SetLocalRotation(parent ? glm::conjugate(parent->Rotation()) * rotation : rotation);
}

Vec3 Transform::TransformPoint(Vec3 local) const {
  Update();
  return Vec3(_origin + glm::dvec3(_basis * local));
}

Vec3 Transform::InverseTransformPoint(Vec3 world) const {
  Update();
  // Subtracted in double precision, so that a far origin costs the small difference no digits.
  Vec3 away(glm::dvec3(world) - _origin);
  // Something flattened to nothing has no inverse: then the middle is as good as any point.
  if (std::fabs(glm::determinant(_basis)) < 1e-20f) return Vec3(0);
  return glm::inverse(_basis) * away;
}

Vec3 Transform::InverseTransformDirection(Vec3 world) const { return glm::conjugate(Rotation()) * world; }

}  // namespace Qel::Engine
