// Measures the game in a world that its online service names. Main thread.
#pragma once

namespace Qel::Quarvo {

class BenchmarkController {
 public:
  virtual ~BenchmarkController() = default;
  virtual void RunBenchmark() = 0;  // begins when the answer comes
};

}  // namespace Qel::Quarvo
