// See IBlueprintCameraController. The pivot glides over the ground and turns. The anchor, which carries the camera,
// stands above it on its upward axis, so the pivot's pitch decides how steeply the camera looks down. All angles are in
// degrees.
#pragma once

#include <memory>
#include <optional>

#include "blueprints/camera/BlueprintAnimation.h"
#include "blueprints/camera/BlueprintCamera.h"
#include "blueprints/camera/IBlueprintCameraController.h"
#include "core/signals/Subscriptions.h"
#include "input/IdleControls.h"

namespace Qel::Quarvo {

class IClientPlayerController;

class BlueprintCameraController final : public IBlueprintCameraController {
 public:
  static constexpr const char* BlueprintCameraResorcePath = "Prefabs/BlueprintCamera";
  static constexpr float MinVerticalRot = 280, CameraDist = 15, MaxCamDeltaY = 1;
  static constexpr int MaxExtraZoomDistance = 32, MaxGlobalCameraOffset = 230;

  BlueprintCameraController(IServiceLocator& container, IClientPlayerController& player);
  ~BlueprintCameraController() override;

  bool Enabled() const override { return _enabled; }
  IBlueprintMarker& Marker() override { return *_fields.Marker; }
  Engine::Camera& Camera() override { return *_fields.Camera; }
  IControllable& Controls() override { return _controls; }
  BlueprintAnimation& Animation() override { return *_animation; }

  void OnUpdate() override;
  void OnLateUpdate() override;
  void StartMake(const std::optional<MarkedBox>& before) override;
  void StartPlace(BlueprintPtr plan) override;
  void EnableSnapshotCamera(const std::function<void(Engine::TexturePtr)>& onComplete) override;
  void Disable() override;
  MarkedBox Marked() const override;
  void VerticalMove(int direction) override;
  void Zoom(int delta) override;
  void HoldBox(bool isHeld) override { _isHeld = isHeld; }
  std::optional<BlueprintPlace> FixPlace() override;
  void FinishPlace(BlueprintPtr plan, const BlueprintPlace& place, bool instant) override;

 private:
  enum class CameraMode { Make, Place, Snapshot, SetName };

  class CameraControls final : public IdleControls {
   public:
    explicit CameraControls(BlueprintCameraController& owner) : _owner(owner) {}
    void Look(Engine::Vec2 deltaPixels) override;
    void Turn(Engine::Vec2 degrees) override { _owner.Look(degrees); }
    void Move(Engine::Vec2 direction) override { _owner.Move(direction); }
    void MoveVertical(int direction, InputEventType type) override {
      if (type == InputEventType::Down) _owner.VerticalMove(direction);
    }

   private:
    BlueprintCameraController& _owner;
  };

  static BlueprintCamera& MakeCamera();
  void SetEnabled(bool value);
  void Enable(CameraMode mode, Engine::Vec3 offset);
  void Teardown();
  void OnRenderDistanceChange(int, int now) { _maxCameraOffset = GetMaxCameraOffset(now); }
  void Move(Engine::Vec2 direction);
  void Look(Engine::Vec2 degrees);
  float MaxSize() const { return _fields.Marker->MaxSize() + float(_extraZoomDistance); }
  Engine::Transform& Pivot() const;
  Engine::Transform& Anchor() const;

  // --- Marking out a plan, and placing one
  bool WouldCoverPlayer(Engine::Vec3 offset, Vector3i size) const;
  void PlaceSelection();
  void BuildBlueprint(const BlueprintPtr& plan, const BlueprintPlace& place, bool instant);
  bool VerticalRaycast(Vector3i origin, Vector3i& hitPoint, BlockData& block) const;
  void LookAt(Engine::Vec3 place);
  void GoNear(Engine::Vec3 center, Vector3i size, Engine::Vec3 look);
  std::optional<Vector3i> TryGetPosNearBlueprint(Vector3i center, Vector3i size, bool requireGrounded, int safeHeight,
                                                 int tries) const;

  // --- Motion and its limits (BlueprintCameraMotion.cpp)
  void MoveCamera();
  void ZoomCamera();
  void RecomputeMaxY();
  void SetDistance(float distance);
  bool CheckNeighbourChunks(Engine::Vec3 pos) const;
  bool AllowMoveCameraTowardsPlayer(Engine::Vec3 direction, Engine::Vec3 pos) const;
  static int GetMaxCameraOffset(int renderDistance);
  void FixCameraPosition();
  float GetFixCameraPositionDist(Engine::Vec3 head, Engine::Vec3 desired, float magnitude) const;

  IServiceLocator& _container;
  IClientPlayerController& _player;
  CameraControls _controls{*this};
  BlueprintCameraFields _fields;
  std::unique_ptr<BlueprintAnimation> _animation;

  CameraMode _cameraMode = CameraMode::Make;
  bool _enabled = false, _isHeld = false;
  Engine::Vec3 _playerPos{0};                    // the player's place at the start; the pivot stays around it
  int _maxCameraOffset = MaxGlobalCameraOffset;  // blocks that the pivot may be away from `_playerPos`
  Engine::Vec2 _dir{0};                          // the player's input in this frame
  Engine::Vec3 _trPos{0};                        // the place to which the anchor glides
  float _targetY = 0, _velocityY = 0;            // height of the pivot
  float _targetCamY = 0, _velocityCamY = 0, _minCamY = 0, _maxCamY = 64;  // distance from pivot to camera
  float _desiredCamY = 0;  // distance that the player has zoomed to, while he takes a picture
  int _extraZoomDistance = 0;
  float _placingPitch = 0;           // the view in which a plan was placed last, degrees; at first that of the template
  std::optional<float> _placingYaw;  // at first as the player looks
  Vector2i _markerOffset;            // from the pivot to the middle of the marker
  bool _overrideMaxY = false;        // the player has chosen a floor, not the nearest ground
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
