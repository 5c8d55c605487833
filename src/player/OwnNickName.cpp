/*
 * Creates the name above the player's head when it is first wanted, and afterwards only refreshes,
 * shows or hides it. Creation and each change of chat, nickname or camera type lead to Show, which
 * works out everything afresh, so the order of these events does not matter.
 */
#include "player/OwnNickName.h"

#include "engine/assets/Resources.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"
#include "input/body/AboveHead.h"
#include "input/camera/CameraController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/INetworkPlayer.h"

namespace Qel::Quarvo {

void OwnNickName::OnCreate() {
  _subscriptions.Add<&OwnNickName::Show>(_container.Network()->ChatChanged, this);
  _subscriptions.Add<&OwnNickName::OnNicknameChanged>(_player.NicknameChanged, this);
  _subscriptions.Add<&OwnNickName::OnCamTypeChanged>(_camera->CamTypeChanged, this);
  Show();
}

void OwnNickName::Show() {
  const bool isWanted = _container.Network()->ChatManager() && _camera && _camera->CamType() == CamType::SC;
  if (isWanted && !_viewer)
    if (const auto above = Engine::Resources::Find<Engine::Template>("Player/AboveHead")) {
      const Engine::ObjectRef object = Engine::Instantiate(*above, Engine::ObjectRef(&Object()));
      Engine::SetLayer(object, Object().Layer);  // cameras that don't see him don't see his name
      _viewer = object->Find<INickNameViewer>(true);
    }
  // Null if it was never wanted or the template was not found; a later event then tries again.
  if (!_viewer) return;
  // Runs at each Show, which is how a changed nickname gets to the viewer.
  if (isWanted) _viewer->Init(_player.Nickname(), KitloCore::Team::None, false);
  _viewer->SetIsVisible(isWanted);
}

}  // namespace Qel::Quarvo
