// Shows a player where the network says that he is, and tells when he has moved far enough to be worth a message.
// Main thread.
#pragma once

#include "engine/scene/SceneObject.h"
#include "kitlo/math/Vector3f.h"

namespace Qel::Quarvo {

class IPlayerController;

class SyncTransform {
 public:
  static constexpr float PositionEpsilon = 0.01f,
                         MaxPositionDeviation = 5;                         // blocks: farther off, the body jumps there
  static constexpr float PositionInterpolationSpeed = 5;                   // blocks a second
  static constexpr float PositionThreshold = 0.1f, RotationThreshold = 3;  // blocks, degrees: the least that is told

  SyncTransform(IPlayerController& player, Engine::ObjectRef shown) : _playerController(player), _transform(shown) {}

  // False, and zeros, if the player has hardly moved since the last true answer.
  bool GetTransform(KitloCore::Vector3f& position, float& rotation);
  KitloCore::Vector3f GetPosition() const;
  float GetRotation() const;
  KitloCore::Vector3f GetVelocity() const { return {}; }

  void SetPosition(Engine::Vec3 position, Engine::Vec3 velocity);  // as received from the network
  void UpdateTransform();                                          // each frame
  void UpdateVelocity() {}
  void PutDummyToBed();
  void ResetSync();

  Engine::Vec3 NetPosition{0}, NetVelocity{0};

 private:
  IPlayerController& _playerController;
  Engine::ObjectRef _transform;
  Engine::Vec3 _lastPosition{0}, _prevPosition{0};
  float _lastRotation = 0;
  double _lastSyncTime = 0;
  bool _isPositionInterpolating = false;
};

}  // namespace Qel::Quarvo
