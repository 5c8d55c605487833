// How long a guest whose line is lost may take to come back: two minutes from each loss. Main thread.
#pragma once

#include "engine/frame/Life.h"
#include "engine/frame/RoutineRunner.h"

namespace Qel::Quarvo {

class DisconnectTask {
 public:
  struct IDisconectTaskCallbackListener {
    virtual ~IDisconectTaskCallbackListener() = default;
    virtual void OnDisconnectTaskCompleted() = 0;  // he is given up
  };
  static constexpr double GRACE = 120;  // s

  explicit DisconnectTask(IDisconectTaskCallbackListener* listener);  // std::invalid_argument: null
  void OnDisconnected();                                              // a wait that runs goes on
  void OnConnected() { _wait.Stop(); }

 private:
  Engine::Routine Wait();

  IDisconectTaskCallbackListener& _listener;
  Engine::RunRef _wait;
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
