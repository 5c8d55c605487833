/*
 * Gives the device the class of its weakest part: graphics memory, system memory or processor. The
 * constructor measures, or reads the stored figures once a Performance preference exists;
 * CalculatePerformance() can measure again later. A fixed rating replaces the measured one and is
 * not stored. The object registers itself in a pointer of this file, through which Instance()
 * finds it, so only one may exist at a time.
 */
#include "shell/settings/DeviceAnalyzer.h"

#include <algorithm>
#include <cassert>
#include <stdexcept>
#include <string>

#include "engine/base/Log.h"
#include "engine/frame/Application.h"
#include "engine/frame/Time.h"
#include "engine/platform/Device.h"
#include "engine/platform/Preferences.h"
#include "shell/settings/CPUAnalyzer.h"
#include "shell/settings/PrefsManager.h"

namespace Qel::Quarvo {

namespace {

constexpr const char *RATING_KEY = "DeviceTotalPerformance", *MEMORY_KEY = "SystemMemorySize";

// Devices that are faster than their figures say.
struct KnownDevice {
  std::string_view Model;  // part of the device's model name
  int SystemMemoryMb;
};
constexpr KnownDevice FAST_DEVICES[] = {{"SM-G960", 4096}, {"SM-G965", 6144}};

DeviceAnalyzer* analyzer = nullptr;

}  // namespace

DeviceAnalyzer::DeviceAnalyzer(std::optional<DevicePerformance> fixed) : _fixed(fixed) {
  assert(!analyzer);
  analyzer = this;
  // GameSettings::SetPerformance() writes this key and Reset() deletes it, after which the next
  // start measures again.
  if (!PrefsManager::I().Performance.HasKey()) {
    CalculatePerformance("Tests calculated. Your device is defined as ");
    return;
  }
  const Engine::Preferences& store = Engine::Application::Current().Settings();
  // A fixed class wins over the stored one here, too, while the memory size still comes from the
  // store.
  _totalPerformance = fixed.value_or(DevicePerformance(store.Get(RATING_KEY, 0)));
  _systemMemorySize = store.Get(MEMORY_KEY, 0);
  _isPerformanceAnalyzed = true;
}

// From here on Instance() throws until another analyzer is made.
DeviceAnalyzer::~DeviceAnalyzer() { analyzer = nullptr; }

DeviceAnalyzer& DeviceAnalyzer::Instance() {
  if (!analyzer) throw std::logic_error("The device has not been rated yet");
  return *analyzer;
}

void DeviceAnalyzer::CalculatePerformance(std::string_view message) {
  const Engine::DeviceInfo& device = Engine::Device::Info();
  _systemMemorySize = device.SystemMemoryMb;
  // With a fixed rating nothing is timed, so the start is not held up by the processor test.
  _totalPerformance = _fixed ? *_fixed : GetTotalPerformance();
  // Corrects the measured result, so it has to come after it. The name may stand anywhere in the
  // model: "SM-G965F" matches "SM-G965" and gets High and 6144 MB.
  for (const KnownDevice& known : FAST_DEVICES)
    if (!_fixed && device.Model.find(known.Model) != std::string::npos) {
      _totalPerformance = DevicePerformance::High;
      _systemMemorySize = known.SystemMemoryMb;
    }
  _isPerformanceAnalyzed = true;
  if (_fixed) return;  // a fixed rating is not stored
  Engine::Preferences& store = Engine::Application::Current().Settings();
  store.Set(RATING_KEY, int(_totalPerformance));
  store.Set(MEMORY_KEY, _systemMemorySize);
  Engine::Log::Info(std::string(message) + ToString(_totalPerformance));
}

DevicePerformance DeviceAnalyzer::GetTotalPerformance() const {
  const Engine::DeviceInfo& device = Engine::Device::Info();
  const DevicePerformance graphics = GetGraphicsPerformance(device.GraphicsMemoryMb);
  const DevicePerformance memory = GetMemoryPerformance(device.SystemMemoryMb);
  const DevicePerformance processor = GetCPUPerformance();
  // The minimum relies on the classes being declared from slowest to fastest. High graphics,
  // Medium memory and a High processor give Medium. ExtraLow can come only from the memory, as the
  // other two ratings go no lower than Low.
  const DevicePerformance total = std::min({graphics, memory, processor});
  Engine::Log::Info("PERFORMANCE TESTS. Graphics: " + ToString(graphics) + ". Memory: " + ToString(memory) +
                    ". CPU:" + ToString(processor) + ". Total:" + ToString(total) + ".");
  return total;
}

// The limits are inclusive: 256 MB is Low, 512 MB still Medium.
DevicePerformance DeviceAnalyzer::GetGraphicsPerformance(int mb) {
  return mb <= 256 ? DevicePerformance::Low : mb <= 512 ? DevicePerformance::Medium : DevicePerformance::High;
}

// 999 MB is ExtraLow, 1499 Low, 1500 and 2048 Medium, 2049 High.
DevicePerformance DeviceAnalyzer::GetMemoryPerformance(int mb) {
  if (mb < 1000) return DevicePerformance::ExtraLow;
  return mb < 1500 ? DevicePerformance::Low : mb <= 2048 ? DevicePerformance::Medium : DevicePerformance::High;
}

DevicePerformance DeviceAnalyzer::GetCPUPerformance() {
  const DevicePerformance cores = GetCPUPerformanceBasedOnCoresCount(Engine::Device::Info().Cores);
  // A timed test would make the class depend on how busy the machine is.
  if (Engine::Time::IsVirtual()) return cores;  // such runs repeat exactly
  // The math test can only lower the class that the cores give.
  return std::min(cores, GetCPUPerformanceBasedOnMathTest());
}

DevicePerformance DeviceAnalyzer::GetCPUPerformanceBasedOnCoresCount(int cores) {
  return cores < 3 ? DevicePerformance::Low : cores == 3 ? DevicePerformance::Medium : DevicePerformance::High;
}

DevicePerformance DeviceAnalyzer::GetCPUPerformanceBasedOnMathTest() {
  return CPUAnalyzer::GetCPUPerformanceLevel(CPUAnalyzer::CPUTestType::MATH);
}

DevicePerformance DeviceAnalyzer::GetCPUPerformanceBasedOnSortingTest() {
  return CPUAnalyzer::GetCPUPerformanceLevel(CPUAnalyzer::CPUTestType::SORTING);
}

}  // namespace Qel::Quarvo
