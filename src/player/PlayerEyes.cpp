#include "player/PlayerEyes.h"

#include "engine/gfx/Camera.h"
#include "engine/scene/SceneObject.h"
#include "player/GameCamerasManager.h"
#include "player/IPlayerController.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo {

void PlayerEyes::OnStart() {
  if (GameCamerasManager* cameras = IServiceLocator::Instance->GameCamerasManager())
    cameras->RegisterCamera(Object().Find<Engine::Camera>());
  OnLateUpdate();
}

void PlayerEyes::OnLateUpdate() {
  Pose().SetPosition(_player.TrPosition());
  Pose().SetRotation(_player.TrRotation());
  Object().Find<Engine::Camera>()->FieldOfView = _player.FieldOfView();
}

}  // namespace Qel::Quarvo
