// The box under the blueprint camera. To make a plan it is a plain box that is made larger or smaller; to place one it
// holds the building, see-through, and turns by quarter turns. White: this place will do; red: it
// will not. Main thread.
#pragma once

#include <memory>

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
  static Engine::Ref<BlueprintMarker> Make(IServiceLocator& container, Engine::ObjectRef parent);  // hidden

  // At a block. With a plan it has that plan's size, and its place is looked at more strictly.
  void Init(Vector3i center, Vector3i size, BlueprintPtr plan);
  void SetActive(bool isActive);
  void Dispose();

  DimensionType Dimension() const { return _dimension; }
  Engine::Vec3 Position() const;           // of its middle
  Vector3i Size() const { return _size; }  // before it is turned
  float HalfHeight() const { return 0.5f * float(_size.y); }
  float MaxSize() const;
  Blueprint::Rotation Rotation() const { return _rotation; }
  Vector3i StartBlock() const;  // where the block of cell 0, 0, 0 goes
  bool Valid() const { return _valid; }

  // Its lowest row is at that height. `block`: on which it stands. Where it stands already it looks four times a second
  // whether the place will still do.
  void Place(Vector3i position, BlockData block);
  void Rotate();
  void ResetRotation();
  void SizeY(int delta);
  void SizeXZ(int delta, bool horizontal);        // horizontal: across the screen, else away from the eye
  void SetLookYaw(float yaw) { _lookYaw = yaw; }  // of the camera, degrees

  void CheckVolume();
  // Whether the columns around its box are there, at `position` or up to 15 blocks on.
  bool CheckSelectionInRange(Engine::Vec3 position, Engine::Vec3 direction) const;
  BlueprintPtr CaptureBlueprint() const;

 private:
  void AdjustPosition();
  void Resize(Vector3i size);
  bool CheckSelectionValidPlace() const;
  bool IsChunkInRange(Vector2i point) const;
  Engine::Vec3 TurnedHalf() const;
  void SetValid(bool value);
  void SetColor(Engine::Color color);

  IServiceLocator* _container = nullptr;
  BlueprintPtr _plan;  // null: one is made
  Engine::Ref<Engine::MeshRenderer> _box, _model, _depth;
  DimensionType _dimension = DimensionType::Upper;
  Vector3i _size{1, 1, 1}, _storedCenter;
  Blueprint::Rotation _rotation = Blueprint::Rotation::Degree0;
  float _lookYaw = 0;
  double _lastPlaceTime = 0;  // s
  bool _valid = false;
};

}  // namespace Qel::Quarvo
