// Measures the game in a world that its online service names. Main thread.
#pragma once

namespace Qel::Quarvo {

class ActionRecorder;

class BenchmarkController {
 public:
  virtual ~BenchmarkController() = default;
  virtual Quarvo::ActionRecorder& ActionRecorder() = 0;
  virtual void RunBenchmark() = 0;  // from the menu; begins when the answer comes
};

}  // namespace Qel::Quarvo
