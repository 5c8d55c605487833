// How fast one core calculates and sorts. Any thread.
#pragma once

#include <chrono>
#include <string>

#include "kitlo/enums/DevicePerformance.h"

namespace Qel::Quarvo::CPUAnalyzer {

enum class CPUTestType : int32_t { MATH = 0, SORTING = 1 };

inline constexpr int64_t TestTimeout = 1000;  // ms

struct CPUTestResult {
  std::chrono::duration<double, std::milli> Time{};
  bool Finished = false;  // every cycle ran before the time-out
  int CyclesCount = 0;
  std::string ToString() const;
};
struct CPUSortingTestResult : CPUTestResult {
  int ArraySize = 0;
  double Min = 0, Max = 0, Avg = 0;  // ms a cycle
  std::string ToString() const;
};

CPUTestResult CPUMathTest(int cyclesCount);
CPUSortingTestResult CPUSortingTest(int cyclesCount, int arraySize);
DevicePerformance Rate(const CPUTestResult& result);
DevicePerformance Rate(const CPUSortingTestResult& result);
DevicePerformance GetCPUPerformanceLevel(CPUTestType type);

}  // namespace Qel::Quarvo::CPUAnalyzer
