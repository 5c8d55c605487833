// The position and rotation of a scene object, as a part of a player's state. The owner's device reads them from the
// object in every frame; on other devices the object follows the last received values. Main thread, unless a comment
// says otherwise.
#pragma once

#include <mutex>

#include "engine/scene/Ref.h"
#include "network/wire/CompressedNetworkData.h"

namespace Qel::Quarvo {

class NetworkTransform final : public ITrackable {
 public:
  explicit NetworkTransform(std::mutex& lock);

  void SetTransform(Engine::ObjectRef transform, bool isOwner);
  void StoreData();    // does nothing on devices of other players
  void ExtractData();  // does nothing on the owner's device

  // Any thread that holds the lock.
  std::mutex& SyncRoot() override { return _lock; }
  bool IsUpdated() const override { return _isUpdated; }
  void SetIsUpdated(bool value) { _isUpdated = value; }
  void Fulfill() override { _isUpdated = false; }
  void MarkDataAsDirty() override { _isUpdated = true; }

  int32_t GetHashCode() const { return _getHashCode; }

  Engine::Vec3 Position{0}, Rotation{0};  // in the world; in degrees, of which only the yaw is sent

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
