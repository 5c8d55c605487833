// The settings page for graphics: the render distance, and what this device has to do for the picture. Main thread.
#pragma once

#include "ui/framework/PlayTests.h"
#include "ui/settings/SettingsSubPanel.h"

namespace Qel::Quarvo {

class GraphicsSettingsSubPanel final : public SettingsSubPanel, public IPlayTestGraphicsSettingsSubPanel {
 public:
  explicit GraphicsSettingsSubPanel(IServiceLocator& container) : SettingsSubPanel(container) {}
  PanelType Type() const override { return PanelType::GraphicsSettingsSubPanel; }
  void Open(PanelParams options) override;

  // Counts how often the player has flipped the switch of the frame rate many times in a row. Each time the game may
  // draw more frames, and the slider of the render distance moves without steps until the page opens again.
  static inline int ExtremeProfileMode = 0;

  // For scripted play.
  const SliderRef& GetRenderDistanceSlider() const override { return _renderDistance; }
  const SliderRef& GetFOVSlider() const override { return _fieldOfView; }
  const SliderRef& GetPerformanceSlider() const override { return _performance; }
  const SliderRef& GetBrightnessSlider() const override { return _brightness; }
  const ToggleRef& GetBobbingSlider() const override { return _bobbing; }
  const ToggleRef& GetFpsIndicatorSlider() const override { return _fpsIndicator; }
  const ToggleRef& GetBlockDistractionIndicatorSlider() const override { return _blockDistactionIndicator; }

 protected:
  void OnCreate() override;

 private:
  void SetUpRenderDistance();
  void SetRenderDistanceRange(bool hasSteps);
  void ShowRenderDistance(float value);
  void OnRenderDistanceChanged(float value);  // the player has settled on it
  void OnPerformanceChanged(int value);
  void TryShowPerformanceWarning();
  void OnFPSChange(bool on);

  SliderRef _renderDistance, _fieldOfView, _performance, _brightness;
  ToggleRef _bobbing, _fpsIndicator, _blockDistactionIndicator;
  ToggleRef _fps60enabled;     // never shown
  int _fpsTogglesCounter = 0;  // flips in quick succession
  double _fpsTogglesCounterLastToggled = 0;
  bool _showPerformanceWarning = false;  // on weak devices, once for each opening
};

}  // namespace Qel::Quarvo
