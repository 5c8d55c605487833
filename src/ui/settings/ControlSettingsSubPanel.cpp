/*
 * Ties the rows of the controls page to values of the game settings. OnCreate gives each row a
 * reader and a writer, so the settings object holds the values and the page keeps only handles to
 * the widgets. Open runs the shared opening first and then decides on the one row that depends on
 * whether a game is running.
 */
#include "ui/settings/ControlSettingsSubPanel.h"

#include "shell/IServiceLocator.h"
#include "shell/settings/GameSettings.h"

namespace Qel::Quarvo {

void ControlSettingsSubPanel::OnCreate() {
  // The readers and writers below keep using this object after OnCreate has returned, so it must
  // outlive the rows.
  IGameSettings& settings = *_container.GameSettings();
  _sensivity = AddSlider(
      "Sensitivity", {}, [&] { return settings.Sensivity(); }, [&](float value) { settings.SetSensivity(value); });
  _inversionY = AddSwitch(
      "InversionY", [&] { return settings.InversionY(); }, [&](bool on) { settings.SetInversionY(on); });
  _leftHand = AddSwitch(
      "LeftHand", [&] { return settings.LeftHand(); }, [&](bool on) { settings.SetLeftHand(on); });
  _autoJump = AddSwitch(
      "AutoJump", [&] { return settings.AutoJump(); }, [&](bool on) { settings.SetAutoJump(on); });
  _controlsSize = AddSlider(
      "ControlsSize", {GameSettings::MIN_CONTROLS_SIZE, 100}, [&] { return settings.ControlsSize(); },
      [&](float value) { settings.SetControlsSize(value); });
  _useJoystick = AddSwitch(
      "UseJoystick", [&] { return settings.UseJoystick(); }, [&](bool on) { settings.SetUseJoystick(on); });
  _itemDurability = AddSwitch(
      "ItemDurability", [&] { return settings.ItemDurability(); }, [&](bool on) { settings.SetItemDurability(on); });
  _showHandsSlider = AddSwitch(
      "ShowHands", [&] { return settings.ShowHands(); }, [&](bool on) { settings.SetShowHands(on); });
  _splitControls = AddSwitch(
      "SplitControls", [&] { return settings.SplitControls(); }, [&](bool on) { settings.SetSplitControls(on); });
}

void ControlSettingsSubPanel::Open(PanelParams options) {
  SettingsSubPanel::Open(std::move(options));
  // Asked at each opening, since the answer can differ from the last time.
  SetShown("ItemDurability", !_container.GameInjected());
}

}  // namespace Qel::Quarvo
