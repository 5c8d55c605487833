// The one implementation of IBlueprintMarker. For a new plan it is an empty box that the player makes larger or
// smaller. To place a plan it shows the footprint, with the building faint above it, and turns by quarter turns. It is
// white where it can be, else red. Main thread.
#pragma once

#include <memory>
#include <span>
#include <utility>

#include "blueprints/camera/IBlueprintMarker.h"
#include "engine/base/Color.h"
#include "engine/scene/Component.h"

namespace Qel::Engine {
class MeshRenderer;
}

namespace Qel::Quarvo {

class BlueprintMarker final : public Engine::Component, public IBlueprintMarker {
 public:
  static constexpr Engine::Color ColorDefault{1, 1, 1, 1}, ColorPlaceMarkerValid{1, 1, 1, 0.5f},
      ColorPlaceMarkerInvalid{1, 0, 0, 0.5f};

  static Engine::Ref<BlueprintMarker> Make(IServiceLocator& container, Engine::ObjectRef parent);  // hidden

  void Init(Vector3i center, Vector3i size, BlueprintPtr plan) override;
  void SetActive(bool isActive) override;
  void Dispose() override;

  Engine::Transform& Transform() const override { return Pose(); }
  DimensionType Dimension() const override { return _dimension; }
  Vector3i StartBlock() const override;
  void Place(Vector3i position, BlockData block) override;

  Vector3i Size() const override { return _size; }
  float HalfHeight() const override { return 0.5f * float(_size.y); }
  float MaxSize() const override;
  void SizeY(int delta) override;
  void SizeXZ(int delta, bool horizontal) override;
  void SetCamera(Engine::Ref<BlueprintCamera> camera) override { _camera = camera; }
  Engine::Ref<BlueprintCamera> Camera() const override { return _camera; }

  Blueprint::Rotation Rotation() const override { return _rotation; }
  void Rotate() override;
  void ResetRotation() override;

  bool Valid() const override { return _valid; }
  void CheckVolume() override;
  bool IsInWater() const override;
  bool IsOverBuilding() const override;
  bool CheckSelectionInRange(Engine::Vec3 position, Engine::Vec3 direction) const override;
  BlueprintPtr CaptureBlueprint() const override;

 private:
  struct Layers {
    Engine::Ref<Engine::MeshRenderer> Depth, Faces;
  };
  void ShowBlocks(const Layers& part, std::span<const BlockData> blocks, Vector3i size, Engine::Vec3 shift);

  void AdjustPosition();
  void Resize(Vector3i size);
  std::pair<Vector3i, Vector3i> MarkedBox() const;
  bool CheckSelectionValidPlace() const;
  bool IsChunkInRange(Vector2i point) const;
  Engine::Vec3 TurnedHalf() const;
  void SetColorBasedOnValidationState(bool isMarkerValid);
  void SetColor(Engine::Color color);
  void SetColorToValid() { SetColor(ColorPlaceMarkerValid); }
  void SetColorToInvalid() { SetColor(ColorPlaceMarkerInvalid); }
  void SetColorToDefault() { SetColor(ColorDefault); }

  IServiceLocator* _container = nullptr;
  Engine::Ref<BlueprintCamera> _camera;
  BlueprintPtr _plan;  // null: a new plan is marked out
  Engine::Ref<Engine::MeshRenderer> _box;
  Layers _footprint, _building;
  DimensionType _dimension = DimensionType::Upper;
  Vector3i _size{1, 1, 1}, _storedCenter;
  Blueprint::Rotation _rotation = Blueprint::Rotation::Degree0;
  double _lastPlaceTime = 0;  // s
  bool _valid = false;
};

}  // namespace Qel::Quarvo
