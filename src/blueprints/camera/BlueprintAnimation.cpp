/*
 * Holds a finished building back while it is shown, then runs the action that writes its blocks.
 * Build() keeps the building in _shown and the action in _bpAppearFinishAction, and
 * BuildInternal() sets up the mesh, the growing routine and the panel. Each way out goes through
 * Lay(): the end of the flight, the settling of the world, or no flight at all. The growth itself
 * is one global shader value, Fade, which runs up to 1.
 */
#include "blueprints/camera/BlueprintAnimation.h"

#include <algorithm>
#include <utility>

#include "blueprints/camera/BlueprintPanelOptions.h"
#include "blueprints/camera/IBlueprintCameraController.h"
#include "blueprints/camera/IBlueprintMarker.h"
#include "blueprints/guides/BlueprintManager.h"
#include "core/DebugQel.h"
#include "engine/frame/Application.h"
#include "engine/frame/Time.h"
#include "engine/gfx/Globals.h"
#include "engine/gfx/Mesh.h"
#include "engine/gfx/MeshRenderer.h"
#include "engine/scene/SceneObject.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/ShaderProperties.h"
#include "render/mesh/MeshBuilder.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IUIManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace BlueprintAnimationExtentions {

void ResetAnimationState(int sizeY, float startFade, float foot) {
  Engine::Globals::Set(Constants::HeightPropId, float(sizeY));
  // The division is between ints and rounds down: a height of 5 gives 2 + 1 = 3.
  Engine::Globals::Set(Constants::OffsetPropId, float(sizeY / 2 + 1));
  Engine::Globals::Set(Constants::FootPropId, foot);
  // Grows with the height up to a limit: a height of 4 gives 0.6, and from 10 on it stays at 1.5.
  Engine::Globals::Set(Constants::EdgePropId, std::min(1.5f, 0.15f * float(sizeY)));
  Engine::Globals::Set(Constants::FadePropId, startFade);
}

// Adds a quarter of the scaled frame time per frame, so half a second at scaleFactor 1 adds 0.125.
// scaleFactor must be above 0, or the loop never ends.
Engine::Routine BlueprintAppearAnimCor(float scaleFactor, float startFade) {
  for (float fade = startFade; fade < 1; fade += Engine::Time::Delta() * scaleFactor * 0.25f) {
    Engine::Globals::Set(Constants::FadePropId, fade);
    co_await Engine::NextFrame();
  }
  // The loop publishes only values below 1, so the end value is set here. A routine stopped early
  // doesn't get this far, which is why Lay() sets it too.
  Engine::Globals::Set(Constants::FadePropId, 1.0f);
}

}  // namespace BlueprintAnimationExtentions

BlueprintAnimation::BlueprintAnimation(IServiceLocator& container, IBlueprintCameraController& camera,
                                       Engine::Ref<Engine::MeshRenderer> blueprintMesh)
    : _container(container), _camera(camera), _blueprintMesh(blueprintMesh) {
  // These two last across games, whereas those in _subscriptions are made anew for each game.
  _phase.Add<&BlueprintAnimation::OnInjectedGame>(container.InjectedGame, this);
  _phase.Add<&BlueprintAnimation::OnEjectedGame>(container.EjectedGame, this);
}

BlueprintAnimation::~BlueprintAnimation() {
  // Stopped before the mesh goes, so that the growth doesn't outlive its model.
  _bpAppearTask.Stop();
  if (_blueprintMesh) Engine::Destroy(Engine::ObjectRef(&_blueprintMesh->Object()));
}

void BlueprintAnimation::OnInjectedGame() {
  BlueprintManager* manager = _container.BlueprintManager();
  if (!manager) return;
  manager->SetShow(this);
  _subscriptions.Add<&BlueprintAnimation::OnBlueprintManagerFlyingStateChanged>(manager->FlyingStateChanged, this);
  _subscriptions.Add<&BlueprintAnimation::OnSettle>(_container.World()->SettleHook, this);
}

void BlueprintAnimation::OnEjectedGame() {
  if (BlueprintManager* manager = _container.BlueprintManager()) manager->SetShow(nullptr);
  _subscriptions.Clear();
}

// --- The show

void BlueprintAnimation::Build(Building building, Core::Action begin, Core::Action build) {
  if (_shown) {
    // The same building at the same place is already waiting with its own action, so the repeated
    // request is dropped and neither of its actions runs. Any other building is written at once
    // without a show, as only one can be held.
    const bool isSame = building.Guide == _shown->Guide && building.Dimension == _shown->Dimension &&
                        building.Placement.EntityPos == _shown->Placement.EntityPos;
    if (isSame) return;
    if (begin) begin();
    if (build) build();
    return;
  }
  // Must be read before the building is moved from on the next line.
  const bool isPlacing = building.Guide == KitloCore::Guid::Empty && _camera.Enabled();
  // Both members are set before anything that can throw, so that Lay() still writes the blocks if
  // the preparation fails.
  _shown = std::move(building);
  _bpAppearFinishAction = std::move(build);
  try {
    BuildInternal(begin, isPlacing);
  } catch (const std::exception& failure) {
    Core::DebugQel::LogException(failure);
  }
  const BlueprintManager* manager = _container.BlueprintManager();
  // Without a flight no signal of its end would come, so the blocks are written right away. This
  // also covers a missing panel and a caught exception.
  if (!manager || !manager->IsFlyingAroundBlueprint()) Lay();
}

void BlueprintAnimation::BuildInternal(Core::Action& begin, bool isPlacing) {
  // Runs even if no panel exists and the show is skipped.
  if (begin) begin();
  IUIManager* screens = _container.UIManager();
  if (!screens || !screens->Has(PanelType::BlueprintBuiltPanel)) return;
  const Blueprint::Placement& placed = _shown->Placement;
  _blueprintMesh->SetMesh(nullptr);
  MeshBuilder::GetBlueprintMesh(placed.Blocks, placed.EntitySize, *_blueprintMesh, Engine::Vec3(0), 1);
  _blueprintMesh->Pose().SetPosition(ToV3(placed.EntityPos));
  // The start value 0 must agree with the one given to the routine below.
  BlueprintAnimationExtentions::ResetAnimationState(placed.EntitySize.y, 0);
  _bpAppearTask =
      Engine::Application::Current().Routines().Start(BlueprintAnimationExtentions::BlueprintAppearAnimCor(1, 0));
  BlueprintBuiltPanelParams params;
  params.Blueprint = _shown->Plan;
  params.Name = _shown->Name;
  params.PlayerPos = placed.EntityPos;
  params.PlayerSize = placed.EntitySize;
  params.InstantBuild = isPlacing;
  screens->Show(PanelType::BlueprintBuiltPanel, std::move(params));
}

void BlueprintAnimation::OnBlueprintManagerFlyingStateChanged(bool started) {
  if (!started) return Lay();
  _camera.Marker().SetActive(false);
  // The manager may also fly without a building being shown here; the mesh then stays hidden
  // because no growth is running.
  _blueprintMesh->Object().SetActive(_bpAppearTask.IsRunning());
}

void BlueprintAnimation::OnSettle(bool& hasChanged) {
  if (!_shown) return;
  Lay();
  // Set only if something was written; otherwise the caller's value is left as it is.
  hasChanged = true;
}

// Also called when nothing is held, and then only clears the display again.
void BlueprintAnimation::Lay() {
  _bpAppearTask.Stop();
  // The value is shared by the meshes of all building plans, so stopping halfway would leave the
  // others partly grown.
  Engine::Globals::Set(Constants::FadePropId, 1.0f);
  _blueprintMesh->Object().SetActive(false);
  _blueprintMesh->SetMesh(nullptr);
  _shown.reset();
  // The member is emptied before the call, so the action runs at most once even if it leads back
  // into Lay(). As _shown is already reset, a Build() from within it starts a new show.
  if (Core::Action build = std::exchange(_bpAppearFinishAction, {})) build();
}

}  // namespace Qel::Quarvo
