// Gives a guest who has lost his connection two minutes to come back, each time anew. Main thread.
#pragma once

#include "engine/frame/Life.h"
#include "engine/frame/RoutineRunner.h"

namespace Qel::Quarvo {

class DisconnectTask {
 public:
  struct IDisconectTaskCallbackListener {
    virtual ~IDisconectTaskCallbackListener() = default;
    virtual void OnDisconnectTaskCompleted() = 0;  // the guest has not come back in time
  };
  static constexpr double GRACE = 120;  // s

  explicit DisconnectTask(IDisconectTaskCallbackListener* listener);  // std::invalid_argument: null
  void OnDisconnected();                                              // does nothing while it is waiting already
  void OnConnected() { _wait.Stop(); }

 private:
  Engine::Routine Wait();

  IDisconectTaskCallbackListener& _listener;
  Engine::RunRef _wait;
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
