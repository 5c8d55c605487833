// Marks around code that somebody wants to look at. `perf` finds the time that is spent there by itself, so they do
// nothing; CustomProfiler still puts samples that were taken elsewhere into order.
#pragma once

#include <chrono>
#include <cstdint>
#include <cstdio>
#include <map>
#include <mutex>
#include <string>

namespace Qel::Quarvo {

class CustomProfiler {
 public:
  struct Sample {
    std::string Name;
    int64_t Start = 0;
    double Time = 0;  // ms
    int32_t Count = 0;
    double Max = 0;  // ms
  };
  enum class SampleOrder { None, Time, AvgTime, MaxTime, Name };

  static CustomProfiler& I() {
    static CustomProfiler profiler;
    return profiler;
  }

  void BeginSample(const std::string&) {}
  void EndSample(bool = false) {}
  void EndSample(const std::string&) {}
  std::string PrintSample(const std::string&) { return {}; }
  void ResetSample(const std::string& name) {
    std::lock_guard lock(_lock);
    _samples.erase(name);
  }
  void ResetAllSamples() {}
  void PrintAllSamples(SampleOrder, SampleOrder = SampleOrder::None) {}

  std::string GetSampleString(const Sample& sample) const {
    const std::chrono::duration<double, std::milli> total = std::chrono::steady_clock::now() - _startTime;
    char figures[256];
    std::snprintf(figures, sizeof figures, "[time=%gms (%.2f%%), count=%d, avg=%gms, max=%gms\nTotal Time: %gms",
                  sample.Time, sample.Time * 100 / total.count(), sample.Count, PredicateSelectorAvgTime(sample),
                  sample.Max, total.count());
    return "(" + sample.Name + ") = " + figures;
  }

  static double PredicateSelectorTime(const Sample& sample) { return sample.Time; }
  static double PredicateSelectorAvgTime(const Sample& sample) {
    return sample.Count < 1 ? 0 : sample.Time / sample.Count;
  }
  static double PredicateSelectorMaxTime(const Sample& sample) { return sample.Max; }
  static std::string PredicateSelectorName(const Sample& sample) {
    return sample.Name.substr(0, sample.Name.find(':'));
  }

 private:
  const std::chrono::steady_clock::time_point _startTime = std::chrono::steady_clock::now();
  std::map<std::string, Sample> _samples;
  std::mutex _lock;
};

struct CraftProfiler {  // any thread
  static void BeginSample(const std::string&) {}
  static void EndSample(bool = false) {}
  static void EndSample(const std::string&) {}
};

struct DebugPerf {  // nothing reads these switches: there is only one mesher and one light engine
  inline static bool _cppMeshBuilder = true, _cppServerLight = true;
  int X = 0, Z = 0;
};

}  // namespace Qel::Quarvo
