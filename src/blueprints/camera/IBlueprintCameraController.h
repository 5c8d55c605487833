// The camera that replaces the player's view while he marks out a building plan, chooses a place for one, or takes its
// picture. It circles round a point of the ground that he can move. One for each loaded world. Main thread.
#pragma once

#include <functional>
#include <optional>

#include "blueprints/model/Blueprint.h"
#include "engine/base/Event.h"
#include "engine/base/Maths.h"
#include "engine/gfx/Pointers.h"

namespace Qel::Engine {
class Camera;
}

namespace Qel::Quarvo {

class BlueprintAnimation;
class IBlueprintMarker;
class IControllable;

// The chosen place for a plan, which later moves of the marker do not change.
struct BlueprintPlace {
  DimensionType Dimension = DimensionType::Upper;
  Vector3i Pos;  // for the plan's cell 0, 0, 0
  Blueprint::Rotation Direction = Blueprint::Rotation::Degree0;
  Engine::Vec3 Center{0};
};

// What the player has marked out for a new plan, and how he looks at it.
struct MarkedBox {
  Vector3i Start;  // the lowest corner
  Vector3i Size;
  Engine::Quat View{1, 0, 0, 0};
};

class IBlueprintCameraController {
 public:
  virtual ~IBlueprintCameraController() = default;

  Engine::Event<bool> ActiveStateChanged;
  virtual bool Enabled() const = 0;
  virtual IBlueprintMarker& Marker() = 0;
  virtual Engine::Camera& Camera() = 0;
  virtual IControllable& Controls() = 0;
  virtual BlueprintAnimation& Animation() = 0;

  virtual void OnUpdate() = 0;  // both in every frame while the camera is on
  virtual void OnLateUpdate() = 0;

  // Each of these three modes can be started while another one is on.
  virtual void StartMake(const std::optional<MarkedBox>& before = {}) = 0;  // goes on with that box, if there is one
  virtual void StartPlace(BlueprintPtr plan) = 0;
  virtual void EnableSnapshotCamera(const std::function<void(Engine::TexturePtr)>& onComplete) = 0;
  virtual void Disable() = 0;  // gives the player his view and input back; does nothing if the camera is off

  virtual MarkedBox Marked() const = 0;  // since StartMake
  virtual void VerticalMove(int direction) = 0;
  virtual void Zoom(int delta) = 0;
  virtual void HoldBox(bool isHeld) = 0;  // it stands still until it is released, or a mode is started

  virtual std::optional<BlueprintPlace> FixPlace() = 0;  // none: the plan cannot be built there
  // Lays a guide, or with `instant` builds the whole plan with a show. Then puts the player beside it.
  virtual void FinishPlace(BlueprintPtr plan, const BlueprintPlace& place, bool instant) = 0;
};

}  // namespace Qel::Quarvo
