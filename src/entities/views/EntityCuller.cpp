/*
 * Compares the place of an entity with the cameras of the game and tells the entity when it comes
 * into sight or leaves it. CheckVisibility gathers the verdicts of the cameras first and acts once
 * at the end: one camera that sees the entity is enough to show it, while hiding needs the consent
 * of them all.
 */
#include "entities/views/EntityCuller.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Maths.h"
#include "engine/gfx/Camera.h"
#include "engine/scene/SceneObject.h"
#include "entities/Entity.h"
#include "player/GameCamerasManager.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IPlayerManager.h"

namespace Qel::Quarvo {

using Engine::Vec3;

float EntityCuller::DisableVisiblityIfDistanceBelow() const {
  const IPlayerController* player = _container.Network()->PlayerManager().GetLocalPlayer();
  // A SideSize of 10 gives 8.5 * 16 = 136 blocks. Small sizes, or no local player, give the least
  // distance, 2 * 16 = 32.
  return std::max((player ? float(player->SideSize()) : 0) - 1.5f, 2.0f) * 16;
}

bool EntityCuller::IsTooFarFromCamera(Vec3 camera) const {
  const float farthest = DisableVisiblityIfDistanceBelow();
  return !_entity.Chunk() || Engine::SquaredLength(_entity.Position() - camera) > farthest * farthest;
}

bool EntityCuller::IsCloseToCamera(Vec3 camera) const {
  constexpr float NEAR = EnableVisibilityIfDistanceAbove;
  return Engine::SquaredLength(_entity.Position() - camera) <= NEAR * NEAR;
}

void EntityCuller::CheckVisibility() {
  const GameCamerasManager* cameras = _container.GameCamerasManager();
  if (!cameras) return;
  const float farthest = DisableVisiblityIfDistanceBelow();
  bool isSeen = false, isHidden = true;
  for (const Engine::Ref<Engine::Camera>& camera : cameras->RegisteredCameras()) {
    if (!camera) continue;
    const Engine::Transform& pose = camera->Pose();
    const Engine::Rect picture = camera->PixelRect();
    const Vec3 offset = _entity.Position() - pose.Position();
    const float squared = Engine::SquaredLength(offset);
    const bool isTooFar = _entity.IsTooFarFromCamera = !_entity.Chunk() || squared > farthest * farthest;
    const bool isClose = _entity.IsCloseToCamera =
        squared <= EnableVisibilityIfDistanceAbove * EnableVisibilityIfDistanceAbove;
    isSeen |= isClose;
    isHidden &= isTooFar || !isClose;
    if (isClose || isTooFar) continue;  // the viewing angle makes no difference then
    // How far it lies to the side of the plane in which the camera looks up and down; angles by their cosines.
    const float side = Engine::Dot(offset, pose.Right());
    const float ahead = std::sqrt(std::max(squared - side * side, 0.0f));
    const bool isBehind = Engine::Dot(offset, pose.Forward()) < -0.5f * ahead;
    const float widest = camera->FieldOfView * (picture.Width / std::max(picture.Height, 1.0f)) / 2;
    // With a FieldOfView of 60 and a picture of 1600 by 900, widest is about 53 degrees. Something
    // 40 blocks ahead and 30 aside is 50 away, and 40 exceeds 50 * cos(53) = 30, so it is in view.
    // Height counts as ahead, so looking up or down hides nothing early.
    const bool isInView = (isBehind ? -ahead : ahead) >=
                          std::sqrt(squared) * std::cos(std::min(widest, 180.0f) * Engine::DEGREES_TO_RADIANS);
    isSeen |= isInView;
    isHidden &= !isInView;
  }
  // If the list holds no live camera, isHidden is still true here and a visible entity is hidden,
  // unless it is always visible.
  const bool isVisible = _entity.IsVisible();
  if (!isVisible && (isSeen || _entity.IsAlwaysVisible()))
    _entity.OnBecameVisible();
  else if (isVisible && isHidden && !_entity.IsAlwaysVisible())
    _entity.OnBecameInvisible();
}

}  // namespace Qel::Quarvo
