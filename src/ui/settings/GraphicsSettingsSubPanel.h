// How far one sees, and what this device has to do for it. Main thread.
#pragma once

#include "ui/settings/SettingsSubPanel.h"

namespace Qel::Quarvo {

class GraphicsSettingsSubPanel final : public SettingsSubPanel {
 public:
  explicit GraphicsSettingsSubPanel(IServiceLocator& container) : SettingsSubPanel(container) {}
  PanelType Type() const override { return PanelType::GraphicsSettingsSubPanel; }
  void Open(PanelParams options) override;

  // For scripted play.
  const SliderRef& GetRenderDistanceSlider() const { return _renderDistance; }
  const SliderRef& GetFOVSlider() const { return _fieldOfView; }
  const SliderRef& GetPerformanceSlider() const { return _performance; }
  const SliderRef& GetBrightnessSlider() const { return _brightness; }
  const ToggleRef& GetBobbingSlider() const { return _bobbing; }
  const ToggleRef& GetBlockDistractionIndicatorSlider() const { return _blockDistactionIndicator; }

 protected:
  void OnCreate() override;

 private:
  void SetUpRenderDistance();
  void OnRenderDistanceChanged(float value);  // the player has settled on it
  void OnPerformanceChanged(int value);
  void TryShowPerformanceWarning();

  SliderRef _renderDistance, _fieldOfView, _performance, _brightness;
  ToggleRef _bobbing, _blockDistactionIndicator;
  bool _showPerformanceWarning = false;  // on weak devices, once for each opening
};

}  // namespace Qel::Quarvo
