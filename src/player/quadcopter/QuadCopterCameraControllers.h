// Where the camera of a quadcopter stands: in it, or some blocks behind. All controllers of one camera share it, and
// only the one in use moves it. Main thread.
#pragma once

#include "engine/base/Event.h"
#include "engine/base/Maths.h"
#include "entities/EntityRef.h"
#include "input/camera/CamType.h"

namespace Qel::Engine {
class Camera;
}

namespace Qel::Quarvo {

class QuadCopter;

class QuadCopterCameraControllerBase {
 public:
  static constexpr float ThirdPersonCameraDistance = 5;                                // blocks
  static constexpr float PositionLerpParameter = 0.8f, RotationLerpParameter = 0.15f;  // of the way, 60 times a second

  explicit QuadCopterCameraControllerBase(Engine::Camera& camera) : _camera(camera) {}
  virtual ~QuadCopterCameraControllerBase() = default;
  QuadCopterCameraControllerBase(const QuadCopterCameraControllerBase&) = delete;

  Engine::Event<> OnFarDistanceReachedEvent, OnNearDistanceReachedEvent;  // room behind the quadcopter; none
  bool InversionY = false;
  float Sensivity = 1;

  virtual Quarvo::CamType CamType() const = 0;
  void SetTarget(QuadCopter* entity);
  void ConfigureCameraByTarget();  // at once
  void UpdateCallback();           // each frame
  void Look(Engine::Vec2 deltaInPixels);
  void Turn(Engine::Vec2 degrees);

 protected:
  virtual void ApplyCurrentPosition(Engine::Vec3 position) = 0;
  virtual void CorrectPositionByCollisions() = 0;
  virtual void AssignPositionToTransform(bool interpolate) = 0;
  virtual void AssignRotationToTransform(bool interpolate) = 0;
  virtual bool IsNearDistanceReached() const { return false; }
  virtual bool IsFarDistanceReached() const { return false; }

  float InversionCoef() const { return InversionY ? 1.0f : -1.0f; }
  void CorrectByCollisions(Engine::Vec3& position);
  void ApplyCameraLookAngle(Engine::Vec2 angle);  // yaw; pitch with the sign of a finger's move

  Engine::Camera& _camera;
  EntityRef<QuadCopter> _targetEntity;
  Engine::Vec3 _currentPosition{0};
  Engine::Vec2 _currentRotation{0}, _desiredRotation{0};  // yaw and pitch, degrees
  float _lastMagnitudeBetweenCameraAndPlayer = -1;        // blocks to the wall that stopped the camera; -1: none
};

class FPCQuadCopterCameraController final : public QuadCopterCameraControllerBase {
 public:
  using QuadCopterCameraControllerBase::QuadCopterCameraControllerBase;
  Quarvo::CamType CamType() const override { return Quarvo::CamType::FPC; }

 protected:
  void ApplyCurrentPosition(Engine::Vec3 position) override;
  void CorrectPositionByCollisions() override { CorrectByCollisions(_farDistancePosition); }
  void AssignPositionToTransform(bool interpolate) override;
  void AssignRotationToTransform(bool interpolate) override;
  bool IsFarDistanceReached() const override;

 private:
  Engine::Vec3 _farDistancePosition{0};  // where a camera behind the quadcopter would stand
};

class TPCQuadCopterCameraController final : public QuadCopterCameraControllerBase {
 public:
  using QuadCopterCameraControllerBase::QuadCopterCameraControllerBase;
  Quarvo::CamType CamType() const override { return Quarvo::CamType::TPC; }

 protected:
  void ApplyCurrentPosition(Engine::Vec3 position) override;
  void CorrectPositionByCollisions() override { CorrectByCollisions(_currentPosition); }
  void AssignPositionToTransform(bool interpolate) override;
  void AssignRotationToTransform(bool interpolate) override;
  bool IsNearDistanceReached() const override;
};

}  // namespace Qel::Quarvo
