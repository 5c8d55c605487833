#include "network/session/ReconnectTask.h"

#include "core/DebugQel.h"
#include "engine/frame/Application.h"
#include "network/session/Peer2PeerManager.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/ILoadingScreen.h"

namespace Qel::Quarvo {

void ReconnectTaskBase::Start() {
  if (IsRunning()) return;
  _timeout = TimeoutInMs;
  _run = Engine::Application::Current().Routines().Start(ReconnectTask(), _life.Ref());
}

Engine::Routine ReconnectTaskBase::ReconnectTask() {
  do co_await Engine::RealSeconds(1);
  while (TryNextStep());
  if (Manager.IsRunning() && !Manager.Network().ConnectionId()) OnGivenUp();
}

bool ReconnectTaskBase::TryNextStep() {
  if (!Manager.IsRunning() || Manager.Network().ConnectionId()) return false;
  _timeout -= 1000;
  if (_timeout <= 0) return false;
  if (Manager.Network().IsRunning()) return true;  // the last attempt, which the link ends if nobody answers
  StartTesselNetwork();
  return true;
}

void ReconnectTaskBase::StartTesselNetwork() {
  Core::DebugQel::Log("ReconnectTask.StartLumvex");
  StartLumvex();
}

void ReconnectServerTask::StartLumvex() {
  Manager.Network().StartServer(Manager.UserId(), Guid(Manager.RoomId()), Manager.IsRemote());
}

void ReconnectServerTask::OnGivenUp() { Manager.OnGameLost(); }

Engine::Routine ReconnectClientTask::ReconnectTask() {
  const IServiceLocator& container = Manager.Container();
  if (ILoadingScreen* screen = container.LoadingScreen()) {
    screen->SetCancelHandler(CancelStrategy::Peer2PeerReconnect, [&manager = Manager] {
      manager.ForceDisconnect();
      return true;
    });
    screen->OpenBlocker(container.LocalizationController()->GetDescription(UIElement::Reconnecting),
                        CancelStrategy::Peer2PeerReconnect);
  }
  co_await ReconnectTaskBase::ReconnectTask();
  if (ILoadingScreen* screen = container.LoadingScreen()) screen->Advance(LoadingScreenType::Blocker);
}

void ReconnectClientTask::StartLumvex() {
  Manager.Network().StartClient(Manager.UserId(), Guid(Manager.RoomId()), Manager.IsRemote());
}

}  // namespace Qel::Quarvo
