/*
 * Runs one timer that a loss of connection starts and a return stops, and tells the listener when
 * it runs out.
 */
#include "network/players/DisconnectTask.h"

#include <stdexcept>

#include "engine/frame/Application.h"

namespace Qel::Quarvo {

// Checks the pointer inside the initializer list, before the reference member is bound to it.
static DisconnectTask::IDisconectTaskCallbackListener& Needed(
    DisconnectTask::IDisconectTaskCallbackListener* listener) {
  if (!listener) throw std::invalid_argument("listener is null!");
  return *listener;
}

DisconnectTask::DisconnectTask(IDisconectTaskCallbackListener* listener) : _listener(Needed(listener)) {}

void DisconnectTask::OnDisconnected() {
  if (!_wait.IsRunning()) _wait = Engine::Application::Current().Routines().Start(Wait(), _life.Ref());
}

Engine::Routine DisconnectTask::Wait() {
  co_await Engine::RealSeconds(GRACE);
  _listener.OnDisconnectTaskCompleted();
}

}  // namespace Qel::Quarvo
