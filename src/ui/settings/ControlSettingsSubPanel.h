// How the player looks about, and what lies over the world for him. Main thread.
#pragma once

#include "ui/settings/SettingsSubPanel.h"

namespace Qel::Quarvo {

class ControlSettingsSubPanel final : public SettingsSubPanel {
 public:
  explicit ControlSettingsSubPanel(IServiceLocator& container) : SettingsSubPanel(container) {}
  PanelType Type() const override { return PanelType::ControlSettingsSubPanel; }
  void Open(PanelParams options) override;

  // For scripted play.
  const SliderRef& GetSensitivitySlider() const { return _sensivity; }
  const ToggleRef& GetInversionByYSlider() const { return _inversionY; }
  const ToggleRef& GetLeftHandSlider() const { return _leftHand; }
  const ToggleRef& GetAutoJumpSlider() const { return _autoJump; }
  const SliderRef& GetControlsSizeSlider() const { return _controlsSize; }
  const ToggleRef& GetUseJoystickSlider() const { return _useJoystick; }
  const ToggleRef& GetItemDurabilitySlider() const { return _itemDurability; }
  const ToggleRef& GetShowHandsSlider() const { return _showHandsSlider; }
  const ToggleRef& GetSplitControlsSlider() const { return _splitControls; }

 protected:
  void OnCreate() override;

 private:
  SliderRef _sensivity, _controlsSize;
  ToggleRef _inversionY, _leftHand, _autoJump, _useJoystick, _itemDurability, _showHandsSlider, _splitControls;
};

}  // namespace Qel::Quarvo
