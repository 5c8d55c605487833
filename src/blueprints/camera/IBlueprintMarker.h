// The box of the blueprint camera: it marks out a new plan, or shows where a plan will stand. See BlueprintMarker. Main
// thread.
#pragma once

#include "blueprints/model/Blueprint.h"
#include "engine/scene/Ref.h"
#include "engine/scene/Transform.h"

namespace Qel::Quarvo {

class BlueprintCamera;

class IBlueprintMarker {
 public:
  virtual ~IBlueprintMarker() = default;

  // Puts the marker at a block. With a plan it has that plan's size, and fewer places are valid.
  virtual void Init(Vector3i center, Vector3i size, BlueprintPtr plan) = 0;
  virtual void SetActive(bool isActive) = 0;
  virtual void Dispose() = 0;

  // --- Its place
  virtual Engine::Transform& Transform() const = 0;
  Engine::Vec3 Position() const { return Transform().Position(); }  // its middle
  void SetPosition(Engine::Vec3 middle) { Transform().SetPosition(middle); }
  virtual DimensionType Dimension() const = 0;
  virtual Vector3i StartBlock() const = 0;  // the world's cell for the plan's cell 0, 0, 0
  // Puts the marker's lowest layer at that height. `block`: the ground below. In the same place it checks four times a
  // second whether the place is still valid.
  virtual void Place(Vector3i position, BlockData block) = 0;

  // --- Its size, before it is turned
  virtual Vector3i Size() const = 0;
  virtual float HalfHeight() const = 0;
  virtual float MaxSize() const = 0;  // the longest edge
  virtual void SizeY(int delta) = 0;
  virtual void SizeXZ(int delta, bool horizontal) = 0;  // horizontal: the side across the screen, else the other one
  virtual void SetCamera(Engine::Ref<BlueprintCamera> camera) = 0;  // the one that looks at it
  virtual Engine::Ref<BlueprintCamera> Camera() const = 0;

  virtual Blueprint::Rotation Rotation() const = 0;
  virtual void Rotate() = 0;
  virtual void ResetRotation() = 0;

  // --- Whether it is white, not red
  virtual bool Valid() const = 0;
  virtual void CheckVolume() = 0;
  virtual bool IsInWater() const = 0;       // one of the reasons why a plan cannot be placed
  virtual bool IsOverBuilding() const = 0;  // something that people have built would go: ask before a plan is placed
  // Whether the columns around the marker are loaded, at `position` or up to 15 blocks further in that direction.
  virtual bool CheckSelectionInRange(Engine::Vec3 position, Engine::Vec3 direction) const = 0;
  virtual BlueprintPtr CaptureBlueprint() const = 0;
};

}  // namespace Qel::Quarvo
