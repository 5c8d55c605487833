/*
 * Brings back a lost connection to the relay, in one way for a host and in another for a guest.
 * The base loop wakes once a second and decides whether to start or shut down the link; Queue
 * carries that out later on the main thread, and a flag holds back new decisions until then. A
 * host uses this loop while his shared game still counts as running. A guest replaces it with
 * whole joins through the manager, each begun after the previous game has stopped.
 */
#include "network/session/ReconnectTask.h"

#include "core/DebugQel.h"
#include "core/jobs/ThreadProcessor.h"
#include "engine/frame/Application.h"
#include "engine/frame/Time.h"
#include "engine/input/Rest.h"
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
  do co_await Engine::RealSeconds(STEP / 1000.0);
  while (TryNextStep() && _timeout > 0);
  // The loop also ends when the shared game was stopped meanwhile, and then there is nothing to
  // give up.
  if (Manager.IsRunning() && !Manager.Network().ConnectionId()) OnGivenUp();
}

bool ReconnectTaskBase::TryNextStep() {
  if (!Manager.IsRunning()) return false;
  // Both counters go on while something is queued. Restart sets _attempt back to 0, so an attempt
  // without a connection is shut down at its 14th step (14 * 1000 ms), and a later step starts the
  // network again.
  _timeout -= STEP;
  _attempt += STEP;
  if (_isLumvexStarting || _isLumvexStopping) return true;
  const bool isRunning = Manager.Network().IsRunning(), isConnected = Manager.Network().ConnectionId() != 0;
  if (isRunning && isConnected) return false;
  if (isConnected)
    Core::DebugQel::LogError("Unexpected TesselNetworkState! isRunning = false, isConnected = true");
  else if (!isRunning)
    StartTesselNetwork();
  else if (_attempt >= LONGEST_ATTEMPT)
    StopTesselNetwork();
  return true;
}

void ReconnectTaskBase::StartTesselNetwork() {
  Queue(&ReconnectTaskBase::Restart, _isLumvexStarting, "_isLumvexStarting = false");
}

void ReconnectTaskBase::StopTesselNetwork() {
  Queue(&ReconnectTaskBase::Shutdown, _isLumvexStopping, "_isLumvexStopping = false");
}

void ReconnectTaskBase::Queue(void (ReconnectTaskBase::*act)(), bool& isWaiting, const char* done) {
  // Set before queueing, so that the next step cannot queue the same act twice. It is cleared even
  // if Abort made the act be skipped; otherwise a later Start would wait in vain.
  isWaiting = true;
  Core::ThreadProcessor::Instance().AddTask(
      [this, act, life = _life.Ref()] {
        if (!life.IsOver() && IsRunning()) (this->*act)();
      },
      [&isWaiting, done, life = _life.Ref()] {
        // isWaiting refers to a member of this task, so it must not be touched after the task's
        // life.
        if (life.IsOver()) return;
        Core::DebugQel::Log(done);
        isWaiting = false;
      },
      Core::Priority::MainThread);
}

void ReconnectTaskBase::Restart() {
  Core::DebugQel::Log("ReconnectTask.StartLumvex");
  _attempt = 0;
  Manager.RecreateCallbacks();
  StartLumvex();
}

void ReconnectTaskBase::Shutdown() {
  Core::DebugQel::Log("TesselLauncher.Shutdown");
  Manager.Network().Shutdown();
  Manager.DestroyCallbacks();
}

void ReconnectServerTask::StartLumvex() {
  // Goes straight to the network, because the manager's own StartServer does nothing while the
  // shared game runs.
  Manager.Network().StartServer(Manager.UserId(), Guid(Manager.RoomId()), Manager.IsRemote());
}

void ReconnectServerTask::OnGivenUp() { Manager.OnGameLost(); }

Engine::Routine ReconnectClientTask::ReconnectTask() {
  const IServiceLocator& container = Manager.Container();
  co_await Engine::NextFrame();  // until the menu has opened: it takes the loading screen away
  ILoadingScreen* screen = container.LoadingScreen();
  if (screen) {
    screen->SetCancelHandler(CancelStrategy::Peer2PeerReconnect, [&manager = Manager] {
      manager.ForceDisconnect();
      return true;
    });
    screen->OpenBlocker(container.LocalizationController()->GetDescription(UIElement::Reconnecting));
    Engine::Application::Current().Routines().Start(OfferToGiveUp(), _offer.Ref());
  }
  // Compared only between attempts, so one begun just before the end may outlast the two minutes.
  const double end = Engine::Time::Real() + TimeoutInMs / 1000.0;
  do {
    StartLumvex();
    while (Manager.IsRunning() && !container.IsSwitching()) co_await Engine::NextFrame();
    if (container.IsSwitching()) co_return;  // he enters the world, or quits
    co_await Engine::RealSeconds(STEP / 1000.0);
  } while (Manager.MayComeBack() && Engine::Time::Real() < end);
  if (screen) screen->Advance(LoadingScreenType::Blocker);
  Manager.TellOfLoss();
}

// The button comes only now, because he may still have pressed what he meant for the world.
Engine::Routine ReconnectClientTask::OfferToGiveUp() {
  co_await Engine::HandsRest();
  const IServiceLocator& container = Manager.Container();
  // The task may have ended while the hands came to rest, and nothing here would then take the
  // blocker away.
  if (IsRunning() && !container.IsSwitching())
    container.LoadingScreen()->OpenBlocker(container.LocalizationController()->GetDescription(UIElement::Reconnecting),
                                           CancelStrategy::Peer2PeerReconnect);
}

void ReconnectClientTask::StartLumvex() { Manager.StartClient(Manager.RoomId(), Manager.IsRemote()); }

}  // namespace Qel::Quarvo
