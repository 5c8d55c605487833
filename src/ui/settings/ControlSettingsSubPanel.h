// The settings page for controls: how the player looks about, and what lies over the world for him. Main thread.
#pragma once

#include "ui/framework/PlayTests.h"
#include "ui/settings/SettingsSubPanel.h"

namespace Qel::Quarvo {

// OnCreate fills the handles, so the getters for scripted play have nothing useful to give before
// it has run. They return references to members, which live no longer than the panel.
class ControlSettingsSubPanel final : public SettingsSubPanel, public IPlayTestControlsSettingsSubPanel {
 public:
  explicit ControlSettingsSubPanel(IServiceLocator& container) : SettingsSubPanel(container) {}
  PanelType Type() const override { return PanelType::ControlSettingsSubPanel; }
  void Open(PanelParams options) override;

  // For scripted play.
  const SliderRef& GetSensitivitySlider() const override { return _sensivity; }
  // Gives a switch in spite of its name, as do the other getters here that return a ToggleRef.
  const ToggleRef& GetInversionByYSlider() const override { return _inversionY; }
  const ToggleRef& GetLeftHandSlider() const override { return _leftHand; }
  const ToggleRef& GetAutoJumpSlider() const override { return _autoJump; }
  const SliderRef& GetControlsSizeSlider() const override { return _controlsSize; }
  const ToggleRef& GetUseJoystickSlider() const override { return _useJoystick; }
  const ToggleRef& GetItemDurabilitySlider() const override { return _itemDurability; }
  const ToggleRef& GetShowHandsSlider() const override { return _showHandsSlider; }
  const ToggleRef& GetSplitControlsSlider() const override { return _splitControls; }

 protected:
  void OnCreate() override;

 private:
  // Handles only: the values stay in the game settings, which the rows read and write through the
  // functions given in OnCreate.
  SliderRef _sensivity, _controlsSize;
  ToggleRef _inversionY, _leftHand, _autoJump, _useJoystick, _itemDurability, _showHandsSlider, _splitControls;
};

}  // namespace Qel::Quarvo
