// The pose of one object of the scene, as a player's state carries it. Its owner's device samples the object in every
// frame; on all others the object follows the pose that came last. Main thread, but for what says otherwise.
#pragma once

#include <mutex>

#include "engine/scene/Ref.h"
#include "network/wire/CompressedNetworkData.h"

namespace Qel::Quarvo {

class NetworkTransform final : public ITrackable {
 public:
  explicit NetworkTransform(std::mutex& lock);

  void SetTransform(Engine::ObjectRef transform, bool isOwner);
  void StoreData();    // nothing on others' devices
  void ExtractData();  // nothing on the owner's

  // Any thread, while the lock is held.
  std::mutex& SyncRoot() override { return _lock; }
  bool IsUpdated() const override { return _isUpdated; }
  void SetIsUpdated(bool value) { _isUpdated = value; }
  void Fulfill() override { _isUpdated = false; }
  void MarkDataAsDirty() override { _isUpdated = true; }

  int32_t GetHashCode() const { return _getHashCode; }

  Engine::Vec3 Position{0}, Rotation{0};  // in the world; degrees, of which only the yaw travels

 private:
  std::mutex& _lock;
  const int32_t _getHashCode;
  Engine::ObjectRef _transform;
  bool _isOwner = false, _isUpdated = false;
};

struct NetworkTransformComparer {
  static bool Equals(const NetworkTransform* x, const NetworkTransform* y);
  static int32_t GetHashCode(const NetworkTransform& value) { return value.GetHashCode(); }
};

struct NetworkTransformSerializer {
  static void Serialize(const NetworkTransform& value, UdpPacket& packet);
  static void Deserialize(NetworkTransform& value, UdpPacket& packet);
};

template <>
struct TesselTypes<NetworkTransform> {
  using Comparer = NetworkTransformComparer;
  using Serializer = NetworkTransformSerializer;
};

}  // namespace Qel::Quarvo
