// Shows a building that is finished: it grows out of the ground while the camera flies around it. Its blocks stand
// there when the flight ends, or before, when the world is saved for the player to leave. Main thread.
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

// What all meshes of building plans follow.
namespace BlueprintAnimationExtentions {

// `sizeY`: of the model. `foot`: where it begins, in the heights of its own mesh.
void ResetAnimationState(int sizeY, float startFade, float foot = -0.5f);
Engine::Routine BlueprintAppearAnimCor(float scaleFactor, float startFade);  // at 1 it takes four seconds

}  // namespace BlueprintAnimationExtentions

class BlueprintAnimation final : public IBlueprintShow {
 public:
  BlueprintAnimation(IServiceLocator& container, IBlueprintCameraController& camera);
  ~BlueprintAnimation() override;

  void Build(Building building, Core::Action begin, Core::Action build) override;
  bool IsHolding() const { return _shown.has_value(); }  // the blocks of a building

 private:
  void OnInjectedGame();
  void OnEjectedGame();
  void OnBlueprintManagerFlyingStateChanged(bool started);
  void OnSettle(bool& hasChanged);
  void Show(bool isPlacing);
  void Lay();

  IServiceLocator& _container;
  IBlueprintCameraController& _camera;
  std::optional<Building> _shown;
  Core::Action _bpAppearFinishAction;
  Engine::Ref<Engine::MeshRenderer> _blueprintMesh;
  Engine::RunRef _bpAppearTask;
  Core::Subscriptions _phase, _subscriptions;
};

}  // namespace Qel::Quarvo
