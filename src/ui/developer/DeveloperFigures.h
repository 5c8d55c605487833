// What lies over the world for developers, below the place and the memory that DeviceProfiler tells: how long the last
// frames took, and what the pools hold. Main thread.
#pragma once

#include <array>

#include "core/signals/Subscriptions.h"
#include "engine/scene/Component.h"
#include "engine/ui/Button.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"

namespace Qel::Quarvo {

void ShowDeveloperFigures(const Engine::ObjectRef& hud);  // only with Developer::IsOn

// A graph of frame rates, with a bar for each of the last frames. A frame that came in time has a bar of full height.
class FpsGraph final : public Engine::Component {
 public:
  static constexpr int LanesCount = 30;

 protected:
  void OnCreate() override;
  void OnUpdate() override;
  void OnDestroy() override { _subscriptions.Clear(); }

 private:
  void OnFPS60EnabledChange(bool enabled, int maxFps);
  void OnDebugProfilerChanged(bool active);

  static constexpr float RefreshTime = 20;  // s that the average is taken over
  std::array<float, LanesCount> _fpsData{};
  std::array<Engine::Ref<Engine::Image>, LanesCount> _lanes;
  Engine::Ref<Engine::Label> _fpsMaxText, _fpsAverageText;
  double _timeStart = 0;
  float _averageFPSSum = 0;
  int _averageFPSCounter = 0;
  Core::Subscriptions _subscriptions;
};

class PoolDebuger final : public Engine::Component {
 protected:
  void OnUpdate() override;

 private:
  int _counter = 0;  // frames
};

// Labels and buttons for the queues of jobs; they only show what their template says.
class TaskDebuger final : public Engine::Component {
 private:
  Engine::Ref<Engine::Label> _highText, _mediumText, _lowText, _mainText;
  Engine::Ref<Engine::Button> _high, _medium, _low;
};

}  // namespace Qel::Quarvo
