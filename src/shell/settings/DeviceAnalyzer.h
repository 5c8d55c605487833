// Rates this device, so that the game starts with settings it can bear. Main thread.
#pragma once

#include <optional>
#include <string_view>

#include "kitlo/enums/DevicePerformance.h"

namespace Qel::Quarvo {

class DeviceAnalyzer {
 public:
  // Measures at every start, until the player has chosen a class himself. `fixed`: what to answer instead.
  explicit DeviceAnalyzer(std::optional<DevicePerformance> fixed = {});
  ~DeviceAnalyzer();
  static DeviceAnalyzer& Instance();  // std::logic_error when there is none

  DevicePerformance TotalPerformance() const { return _totalPerformance; }
  int SystemMemorySize() const { return _systemMemorySize; }  // MB
  bool IsPerformanceAnalyzed() const { return _isPerformanceAnalyzed; }
  bool IsFixed() const { return _fixed.has_value(); }  // for this run
  bool IsExtraLow() const { return _totalPerformance == DevicePerformance::ExtraLow; }

  void CalculatePerformance(std::string_view message);  // up to a second
  DevicePerformance GetTotalPerformance() const;

  static DevicePerformance GetGraphicsPerformance(int graphicsMemoryMb);
  static DevicePerformance GetMemoryPerformance(int systemMemoryMb);
  static DevicePerformance GetCPUPerformance();  // by cores and calculating
  static DevicePerformance GetCPUPerformanceBasedOnCoresCount(int cores);
  static DevicePerformance GetCPUPerformanceBasedOnMathTest();     // up to a second
  static DevicePerformance GetCPUPerformanceBasedOnSortingTest();  // takes up to a second, too; no part of the rating

 private:
  std::optional<DevicePerformance> _fixed;
  DevicePerformance _totalPerformance = DevicePerformance::Low;
  int _systemMemorySize = 0;
  bool _isPerformanceAnalyzed = false;
};

}  // namespace Qel::Quarvo
