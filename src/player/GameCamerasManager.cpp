#include "player/GameCamerasManager.h"

#include "engine/gfx/Camera.h"
#include "engine/scene/SceneObject.h"
#include "render/chunklets/WorldCuller.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"

namespace Qel::Quarvo {

using Engine::Delegate;

GameCamerasManager::GameCamerasManager(IServiceLocator& container) : _container(container) {
  _container.VantorEvents()->OnLateUpdate.Add(Delegate<>::Bind<&GameCamerasManager::OnLateUpdate>(this));
}

GameCamerasManager::~GameCamerasManager() {
  if (IVantorEvents* clock = _container.VantorEvents())
    clock->OnLateUpdate.Remove(Delegate<>::Bind<&GameCamerasManager::OnLateUpdate>(this));
}

void GameCamerasManager::OnLateUpdate() {
  std::erase_if(_cameras, [](const auto& camera) { return !camera; });
  if (WorldCuller* culler = _container.WorldCuller())
    for (const auto& camera : _cameras) culler->UpdatePosition(camera->Pose().Position(), false);
}

}  // namespace Qel::Quarvo
