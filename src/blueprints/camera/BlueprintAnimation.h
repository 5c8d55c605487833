// Shows a finished building: it grows out of the ground while the camera flies around it. Its blocks are written when
// the flight ends, or earlier if the player leaves and the world must be saved. Main thread.
#pragma once

#include <optional>

#include "blueprints/guides/IBlueprintShow.h"
#include "core/signals/Subscriptions.h"
#include "engine/frame/Routine.h"
#include "engine/frame/RoutineRunner.h"
#include "engine/scene/Ref.h"

namespace Qel::Engine {
class MeshRenderer;
}

namespace Qel::Quarvo {

class IBlueprintCameraController;
class IServiceLocator;

// The state of the growing animation, which the shader applies to all meshes of building plans.
namespace BlueprintAnimationExtentions {

// `sizeY`: height of the model. `foot`: the height in its mesh at which it begins.
void ResetAnimationState(int sizeY, float startFade, float foot = -0.5f);
Engine::Routine BlueprintAppearAnimCor(float scaleFactor, float startFade);  // takes four seconds if scaleFactor is 1

}  // namespace BlueprintAnimationExtentions

class BlueprintAnimation final : public IBlueprintShow {
 public:
  BlueprintAnimation(IServiceLocator& container, IBlueprintCameraController& camera,
                     Engine::Ref<Engine::MeshRenderer> blueprintMesh);
  ~BlueprintAnimation() override;

  void Build(Building building, Core::Action begin, Core::Action build) override;
  bool IsHolding() const { return _shown.has_value(); }  // holds a building whose blocks are not written yet

 private:
  void OnInjectedGame();
  void OnEjectedGame();
  void OnBlueprintManagerFlyingStateChanged(bool started);
  void OnSettle(bool& hasChanged);
  void BuildInternal(Core::Action& begin, bool isPlacing);  // prepares the show
  void Lay();

  IServiceLocator& _container;
  IBlueprintCameraController& _camera;
  std::optional<Building> _shown;
  Core::Action _bpAppearFinishAction;
  Engine::Ref<Engine::MeshRenderer> _blueprintMesh;  // destroyed with this object
  Engine::RunRef _bpAppearTask;
  Core::Subscriptions _phase, _subscriptions;
};

}  // namespace Qel::Quarvo
