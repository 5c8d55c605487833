// A job system in a frame loop of its own, as the running game has it.
#pragma once

#include <chrono>
#include <thread>

#include "core/DebugQel.h"
#include "core/jobs/ThreadProcessor.h"
#include "engine/frame/FrameLoop.h"
#include "engine/frame/RoutineRunner.h"
#include "engine/frame/Time.h"

namespace Qel::Core {

struct JobLoop {
  Engine::FrameLoop Frames;
  Engine::RoutineRunner Routines{Frames};
  ThreadProcessor Jobs{Frames, Routines};

  explicit JobLoop(bool startPool = true) {
    DebugQel::SetLevel(DebugQel::LogLevel::All);  // a job that fails fails the test
    Engine::Time::Reset();  // another test may have left its clock
    Engine::Time::SetTargetRate(0);
    if (startPool) Jobs.StarPool();
  }
  ~JobLoop() { Engine::Time::Reset(); }

  void Run(int frames = 1) {
    for (int i = 0; i < frames; i++) Frames.RunFrame();
  }
  // Frames until the test holds; false after a minute.
  template <class Test>
  bool RunUntil(Test test) {
    auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    while (!test()) {
      if (std::chrono::steady_clock::now() > end) return false;
      Run();
      std::this_thread::sleep_for(std::chrono::microseconds(100));
    }
    return true;
  }
  bool Finish() {
    return RunUntil([this] {
      return !Jobs.IsProcessing() && Jobs.GetTaskCount(Priority::MainThread) == 0 &&
             Jobs.GetTaskCount(Priority::MainThreadLow) == 0;
    });
  }
};

}  // namespace Qel::Core
