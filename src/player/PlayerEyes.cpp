#include "player/PlayerEyes.h"

#include "engine/gfx/Camera.h"
#include "engine/scene/SceneObject.h"
#include "player/GameCamerasManager.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IPlayerController.h"

namespace Qel::Quarvo {

void PlayerEyes::OnStart() {
  const Engine::Ref<Engine::Camera> camera = Object().Find<Engine::Camera>();
  camera->Near = 0.1f;  // nearer, vines far away would flicker on their walls; no face comes as near as this to a body
  if (GameCamerasManager* cameras = IServiceLocator::Instance->GameCamerasManager()) cameras->RegisterCamera(camera);
  OnLateUpdate();
}

void PlayerEyes::OnLateUpdate() {
  Pose().SetPosition(_player.TrPosition());
  Pose().SetRotation(_player.TrRotation());
  Object().Find<Engine::Camera>()->FieldOfView = _player.FieldOfView();
}

}  // namespace Qel::Quarvo
