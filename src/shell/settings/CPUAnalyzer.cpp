/*
 * Times a fixed amount of work on the calling thread and turns the time into a performance class.
 * GetCPUPerformanceLevel() chooses the test and its size, the test fills a result, and the
 * matching Rate() grades it. Both tests give up once TestTimeout has passed, which bounds the wait
 * on a slow device. The limits in Rate() fit only the cycle counts chosen in
 * GetCPUPerformanceLevel(), so they have to change together.
 */
#include "shell/settings/CPUAnalyzer.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <limits>
#include <numbers>
#include <vector>

#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/platform/Device.h"

namespace Qel::Quarvo::CPUAnalyzer {

namespace {

// The one place that reads the machine's clock itself: it measures the machine.
using Clock = std::chrono::steady_clock;
using Milliseconds = std::chrono::duration<double, std::milli>;

constexpr Milliseconds TIMEOUT{TestTimeout};

// Cuts the text at 255 characters. The name of the processor is joined on outside, so its length
// does not count here.
std::string Format(const char* format, auto... values) {
  char text[256];
  std::snprintf(text, sizeof text, format, values...);
  return text;
}

// A load of powers, logarithms and trigonometry whose result means nothing and can be NaN, for
// instance when a negative cosine is raised to a fractional power. Fresh random inputs keep the
// cycles from being one repeated calculation.
float OneCycle(Engine::Random& random) {
  constexpr float D = std::numbers::pi_v<float> / 180;
  const float a = random.NextFloat() * 8, b = random.NextFloat() * 8;
  const float c = random.NextFloat() * 8, d = random.NextFloat() * 8;
  const float p = std::min(std::pow(a, b), std::pow(c, d)) * D;
  const float l = std::min(std::log(a) / std::log(b), std::log(c) / std::log(d)) * D;
  const float cosine = std::pow(std::cos(p), std::cos(l)) * D, sine = std::pow(std::sin(p), std::sin(l)) * D,
              tangent = std::pow(std::tan(p), std::tan(l)) * D;
  auto mix = [](float x, float y, float z) { return std::pow(std::pow(x, y), z); };
  auto end = [&](float value) { return mix(std::cos(value * D), std::sin(value * D), std::tan(value * D)); };
  return end(mix(std::acos(cosine), std::acos(sine), std::acos(tangent))) +
         end(mix(std::asin(cosine), std::asin(sine), std::asin(tangent))) +
         end(mix(std::atan(cosine), std::atan(sine), std::atan(tangent)));
}

// Shifts larger values one place right until the gap fits the current one. Descending input is the
// worst case: 1000 values take 1000 * 999 / 2 = 499500 shifts.
void InsertionSort(std::vector<int>& values) {
  for (size_t i = 1; i < values.size(); ++i) {
    const int value = values[i];
    size_t place = i;
    for (; place > 0 && value < values[place - 1]; --place) values[place] = values[place - 1];
    values[place] = value;
  }
}

}  // namespace

std::string CPUTestResult::ToString() const {
  const std::string& processor = Engine::Device::Info().Processor;
  if (!Finished)
    return Format("Test not finished. Stopped by timeout: %d ms. CPU: ", int(TestTimeout)) + processor + ".";
  return Format("Test finished with time: %g ms. CPU: ", Time.count()) + processor +
         Format(". Cycles count: %d.", CyclesCount);
}

std::string CPUSortingTestResult::ToString() const {
  return CPUTestResult::ToString() + Format("Array size: %d. Min: %g. Max: %g. Avg: %g.", ArraySize, Min, Max, Avg);
}

CPUTestResult CPUMathTest(int cyclesCount) {
  // CyclesCount is the number asked for, also when the time-out ends the loop earlier.
  CPUTestResult result{.Finished = true, .CyclesCount = cyclesCount};
  Engine::Random random(uint64_t(Clock::now().time_since_epoch().count()));
  volatile float sum = 0;  // volatile, or the compiler would remove the calculation
  const Clock::time_point start = Clock::now();
  for (int i = 0; i < cyclesCount && result.Finished; ++i) {
    sum = sum + OneCycle(random);
    // Checked after the cycle, so one cycle runs however slow it is, and a last cycle that ends
    // too late still counts as not finished.
    if (Clock::now() - start > TIMEOUT) result.Finished = false;
  }
  result.Time = Clock::now() - start;
  return result;
}

CPUSortingTestResult CPUSortingTest(int cyclesCount, int arraySize) {
  CPUSortingTestResult result;
  result.Finished = true;
  result.CyclesCount = cyclesCount;
  result.ArraySize = arraySize;
  // Opposite extremes, so that the first cycle replaces both.
  result.Min = std::numeric_limits<double>::max();
  result.Max = std::numeric_limits<double>::lowest();
  double sum = 0;
  int cycles = 0;
  const Clock::time_point start = Clock::now();
  while (cycles < cyclesCount && result.Finished) {
    const Clock::time_point cycleStart = Clock::now();
    // Made anew for each cycle, since the previous one is sorted by now. Allocating and filling it
    // counts in the cycle's time.
    std::vector<int> values(static_cast<size_t>(arraySize));
    // Descending, the slowest order for this sort: a size of 4 gives 3, 2, 1, 0.
    for (int i = 0; i < arraySize; ++i) values[size_t(i)] = arraySize - 1 - i;
    InsertionSort(values);
    const double time = Milliseconds(Clock::now() - cycleStart).count();
    result.Min = std::min(result.Min, time);
    result.Max = std::max(result.Max, time);
    sum += time;
    ++cycles;
    if (Clock::now() - start > TIMEOUT) result.Finished = false;
  }
  result.Time = Clock::now() - start;
  // Divides by the cycles that ran, not those asked for; with none, the average is 0.
  result.Avg = cycles > 0 ? sum / cycles : 0;
  return result;
}

// The limits belong to the slower class: exactly 260 ms is Medium, exactly 480 ms is Low.
DevicePerformance Rate(const CPUTestResult& result) {
  Engine::Log::Info(std::string("CPUTestResult.Finished = ") + (result.Finished ? "True" : "False"));
  Engine::Log::Info("CPUTestResult.CyclesCount = " + std::to_string(result.CyclesCount));
  Engine::Log::Info(Format("CPUTestResult.Time (ms) = %g", result.Time.count()));
  if (!result.Finished) return DevicePerformance::Low;
  return result.Time.count() < 260   ? DevicePerformance::High
         : result.Time.count() < 480 ? DevicePerformance::Medium
                                     : DevicePerformance::Low;
}

DevicePerformance Rate(const CPUSortingTestResult& result) {
  // Stricter than the math test, which rates an unfinished run as Low.
  if (!result.Finished) return DevicePerformance::ExtraLow;
  return result.Time.count() < 400   ? DevicePerformance::High
         : result.Time.count() < 600 ? DevicePerformance::Medium
                                     : DevicePerformance::Low;
}

DevicePerformance GetCPUPerformanceLevel(CPUTestType type) {
  switch (type) {
    case CPUTestType::MATH:
      // With 52000 cycles, High means less than 260 / 52000 ms, or 5 microseconds, a cycle.
      return Rate(CPUMathTest(52000));
    case CPUTestType::SORTING:
      // With 100 sorts, High means less than 4 ms a sort and Medium less than 6 ms.
      return Rate(CPUSortingTest(100, 1000));
  }
  return DevicePerformance::ExtraLow;
}

}  // namespace Qel::Quarvo::CPUAnalyzer
