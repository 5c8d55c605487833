// The box that the blueprint camera moves about. For a new plan it is an empty box that the player makes larger or
// smaller. To place a plan it shows the footprint, with the building faint above it, and turns by quarter turns. It is
// white where it can be, else red. Main thread.
#pragma once

#include <memory>
#include <span>

#include "blueprints/model/Blueprint.h"
#include "engine/base/Color.h"
#include "engine/base/Vec.h"
#include "engine/scene/Component.h"
#include "engine/scene/Ref.h"

namespace Qel::Engine {
class MeshRenderer;
}

namespace Qel::Quarvo {

class BlueprintMarker final : public Engine::Component {
 public:
  static constexpr Engine::Color ColorDefault{1, 1, 1, 1}, ColorPlaceMarkerValid{1, 1, 1, 0.5f},
      ColorPlaceMarkerInvalid{1, 0, 0, 0.5f};

  static Engine::Ref<BlueprintMarker> Make(IServiceLocator& container, Engine::ObjectRef parent);  // hidden

  // Puts the marker at a block. With a plan it has that plan's size, and fewer places are valid.
  void Init(Vector3i center, Vector3i size, BlueprintPtr plan);
  void SetActive(bool isActive);
  void Dispose();

  DimensionType Dimension() const { return _dimension; }
  Engine::Vec3 Position() const;           // its middle
  Vector3i Size() const { return _size; }  // before it is turned
  float HalfHeight() const { return 0.5f * float(_size.y); }
  float MaxSize() const;
  Blueprint::Rotation Rotation() const { return _rotation; }
  Vector3i StartBlock() const;  // the world's cell for the plan's cell 0, 0, 0
  bool Valid() const { return _valid; }

  // Puts the marker's lowest layer at that height. `block`: the ground below. In the same place it checks four times a
  // second whether the place is still valid.
  void Place(Vector3i position, BlockData block);
  void Rotate();
  void ResetRotation();
  void SizeY(int delta);
  void SizeXZ(int delta, bool horizontal);        // horizontal: the side across the screen, else the other one
  void SetLookYaw(float yaw) { _lookYaw = yaw; }  // of the camera, degrees

  void CheckVolume();
  // Whether the columns around the marker are loaded, at `position` or up to 15 blocks further in that direction.
  bool CheckSelectionInRange(Engine::Vec3 position, Engine::Vec3 direction) const;
  BlueprintPtr CaptureBlueprint() const;

 private:
  struct Layers {
    Engine::Ref<Engine::MeshRenderer> Depth, Faces;
  };
  void ShowBlocks(const Layers& part, std::span<const BlockData> blocks, Vector3i size, Engine::Vec3 shift);

  void AdjustPosition();
  void Resize(Vector3i size);
  bool CheckSelectionValidPlace() const;
  bool IsChunkInRange(Vector2i point) const;
  Engine::Vec3 TurnedHalf() const;
  void SetColorBasedOnValidationState(bool isMarkerValid);
  void SetColor(Engine::Color color);
  void SetColorToValid() { SetColor(ColorPlaceMarkerValid); }
  void SetColorToInvalid() { SetColor(ColorPlaceMarkerInvalid); }
  void SetColorToDefault() { SetColor(ColorDefault); }

  IServiceLocator* _container = nullptr;
  BlueprintPtr _plan;  // null: a new plan is marked out
  Engine::Ref<Engine::MeshRenderer> _box;
  Layers _footprint, _building;
  DimensionType _dimension = DimensionType::Upper;
  Vector3i _size{1, 1, 1}, _storedCenter;
  Blueprint::Rotation _rotation = Blueprint::Rotation::Degree0;
  float _lookYaw = 0;
  double _lastPlaceTime = 0;  // s
  bool _valid = false;
};

}  // namespace Qel::Quarvo
