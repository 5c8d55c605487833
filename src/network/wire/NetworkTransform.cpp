/*
 * Carries the pose of a scene object from its owner's device to the others. There StoreData()
 * copies the pose into Position and Rotation and sets the flag that they changed; elsewhere
 * ExtractData() eases the object towards the values that the serializer has read. SetTransform()
 * must come first, as both do nothing without an object.
 */
#include "network/wire/NetworkTransform.h"

#include "engine/frame/Time.h"
#include "engine/scene/SceneObject.h"

namespace Qel::Quarvo {

using Engine::SquaredLength;
using Engine::Vec3;

// The root is 0.01, so a move of 0.01 blocks counts.
constexpr float SMALLEST_STEP = 0.0001f;  // squared change that counts: blocks, degrees
// The root is 5 blocks.
constexpr float FARTHEST_WALK = 25;       // squared blocks: over longer distances the object jumps

static bool IsSamePose(Vec3 position, Vec3 rotation, const NetworkTransform& other) {
  return SquaredLength(position - other.Position) < SMALLEST_STEP &&
         SquaredLength(rotation - other.Rotation) < SMALLEST_STEP;
}

NetworkTransform::NetworkTransform(std::mutex& lock) : _lock(lock), _getHashCode(Guid::NewGuid().GetHashCode()) {}

void NetworkTransform::SetTransform(Engine::ObjectRef transform, bool isOwner) {
  _transform = transform;
  _isOwner = isOwner;
}

void NetworkTransform::StoreData() {
  if (!_isOwner || !_transform) return;
  Vec3 position = _transform->Pose.Position(), rotation = _transform->Pose.Euler();
  std::lock_guard lock(_lock);
  // Compares with the last stored pose, not with the last frame: of steps of 0.004 blocks, the
  // third makes 0.012 and is stored. While the flag is set, even the smallest step is taken.
  if (!_isUpdated && IsSamePose(position, rotation, *this)) return;  // small steps add up until they count
  _isUpdated = true;
  Position = position;
  Rotation = rotation;
}

void NetworkTransform::ExtractData() {
  if (_isOwner || !_transform) return;
  Engine::Transform& pose = _transform->Pose;
  Vec3 position = pose.Position();
  bool isFar = SquaredLength(position - Position) > FARTHEST_WALK;
  // The factor grows with the frame time: a frame of 0.02 s covers 0.16 of the remaining way.
  pose.SetPosition(isFar ? Position : Engine::Lerp(position, Position, Engine::Time::Delta() * 8));
  pose.SetRotation(Engine::Nlerp(pose.Rotation(), Engine::FromEuler(Rotation), Engine::Time::Delta() * 5));
}

bool NetworkTransformComparer::Equals(const NetworkTransform* x, const NetworkTransform* y) {
  // Two null pointers are equal; one null differs from any object.
  return x && y ? IsSamePose(x->Position, x->Rotation, *y) : x == y;
}

void NetworkTransformSerializer::Serialize(const NetworkTransform& value, UdpPacket& packet) {
  packet.Write(value.Position, value.Rotation.y);
}

void NetworkTransformSerializer::Deserialize(NetworkTransform& value, UdpPacket& packet) {
  auto position = packet.Read<Vec3>();
  float yaw = packet.ReadFloat();
  // One NaN or infinity spoils the whole sum, so a single test covers all four numbers. It comes
  // before the assignments, so a bad packet leaves the old pose.
  if (!std::isfinite(SquaredLength(position) + yaw)) throw KitloCore::RecordError("a pose that is nowhere");
  value.Position = position;
  value.Rotation = {0, yaw, 0};
}

}  // namespace Qel::Quarvo
