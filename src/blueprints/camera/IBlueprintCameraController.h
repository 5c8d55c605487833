// The view that takes over while the player marks out a building plan, looks for a place for one, or takes its picture.
// It circles round a point of the ground that he moves about. One for each loaded world. Main thread.
#pragma once

#include <functional>
#include <optional>

#include "blueprints/model/Blueprint.h"
#include "engine/base/Event.h"
#include "engine/base/Vec.h"
#include "engine/gfx/Pointers.h"

namespace Qel::Engine {
class Camera;
}

namespace Qel::Quarvo {

class BlueprintAnimation;
class BlueprintMarker;
class IControllable;

// Where a plan is to be built. It holds whatever the marker does next.
struct BlueprintPlace {
  DimensionType Dimension = DimensionType::Upper;
  Vector3i Pos;  // of the plan's cell 0, 0, 0
  Blueprint::Rotation Direction = Blueprint::Rotation::Degree0;
  Engine::Vec3 Center{0};
};

class IBlueprintCameraController {
 public:
  virtual ~IBlueprintCameraController() = default;

  Engine::Event<bool> ActiveStateChanged;
  virtual bool Enabled() const = 0;
  virtual BlueprintMarker& Marker() = 0;
  virtual Engine::Camera& Camera() = 0;
  virtual IControllable& Controls() = 0;
  virtual BlueprintAnimation& Animation() = 0;

  // Each of these three may follow another.
  virtual void StartMake() = 0;
  virtual void StartPlace(BlueprintPtr plan) = 0;
  virtual void EnableSnapshotCamera(const std::function<void(Engine::TexturePtr)>& onComplete) = 0;
  virtual void Disable() = 0;  // the player has his view and his input back; also when it is off

  virtual void VerticalMove(int direction) = 0;
  virtual void Zoom(int delta) = 0;

  virtual std::optional<BlueprintPlace> FixPlace() = 0;  // nothing: it cannot be built there
  // A guide, or at once with a show. Then the player stands near it.
  virtual void FinishPlace(BlueprintPtr plan, const BlueprintPlace& place, bool instant) = 0;
};

}  // namespace Qel::Quarvo
