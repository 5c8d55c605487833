/*
 * Moves a needle by the smoothed frame rate and shows or hides the display as the setting says.
 * OnCreate binds the parts before it applies the setting, because OnFPSShowChanged needs _fpsBack.
 */
#include "ui/settings/FPSDisplay.h"

#include <algorithm>
#include <cstdio>

#include "engine/frame/Time.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/Ui.h"
#include "shell/IServiceLocator.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {

namespace {

// Each frame closes a tenth of the gap: from 0.020 s, a frame of 0.030 s leads to 0.021 s.
constexpr float SMOOTHING = 0.1f;                               // weight of a new frame
constexpr float WAY = 116, PER = 30, LONGEST_WAY = 3.4f * WAY;  // the needle moves WAY units for PER frames a second

}  // namespace

void FPSDisplay::OnCreate() {
  const Engine::ObjectRef self(&Object());
  Engine::Bind(self, "Arrow", _fpsArrow);
  Engine::Bind(self, "Back", _fpsBack);
  Engine::Bind(self, "Memory", _gcText);
  Engine::Bind(self, "Traffic", _trafficText);
  IGameSettings& settings = *IServiceLocator::Instance->GameSettings();
  _subscriptions.Add<&FPSDisplay::OnFPSShowChanged>(settings.OnFPSIndicatorChange, this);
  _subscriptions.Add<&FPSDisplay::OnFPS60EnabledChanged>(settings.OnFPS60EnabledChange, this);
  OnFPSShowChanged(settings.FPSIndicator());
}

void FPSDisplay::OnFPSShowChanged(bool val) { _fpsBack->SetActive(val); }

std::string FPSDisplay::BytesToMB(int64_t bytes) {
  char text[32];
  std::snprintf(text, sizeof text, "%.1f", double(bytes) / 1024 / 1024);
  return text;
}

void FPSDisplay::OnLateUpdate() {
  if (!_fpsBack->IsActive()) return;
  _deltaTime += (Engine::Time::Delta() - _deltaTime) * SMOOTHING;
  // Guards the division below; without a positive time the needle stays put.
  if (_deltaTime <= 0) return;
  // At 60 frames a second this gives 116 / 30 * 60 = 232 units; the stop at 394.4 is reached at
  // 102 frames.
  Engine::RectNode::Of(*_fpsArrow).SetAnchoredPosition({std::min(WAY / PER / _deltaTime, LONGEST_WAY), 0});
}

}  // namespace Qel::Quarvo
