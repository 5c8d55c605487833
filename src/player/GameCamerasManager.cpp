/*
 * Gives the culler the places of all registered cameras at each late update.
 */
#include "player/GameCamerasManager.h"

#include "engine/gfx/Camera.h"
#include "engine/scene/SceneObject.h"
#include "render/chunklets/WorldCuller.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"

namespace Qel::Quarvo {

GameCamerasManager::GameCamerasManager(IServiceLocator& container) : _container(container) {
  _subscriptions.Add<&GameCamerasManager::OnLateUpdate>(_container.VantorEvents()->OnLateUpdate, this);
}

void GameCamerasManager::OnLateUpdate() {
  // Must come first, since the loop below dereferences each reference. With no camera left, the
  // culler gets an empty list rather than the places of the last update.
  std::erase_if(_cameras, [](const auto& camera) { return !camera; });
  _positions.clear();
  for (const auto& camera : _cameras) _positions.push_back(camera->Pose().Position());
  if (WorldCuller* culler = _container.WorldCuller()) culler->UpdatePositions(_positions, false);
}

}  // namespace Qel::Quarvo
