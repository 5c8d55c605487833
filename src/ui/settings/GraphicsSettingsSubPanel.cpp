/*
 * Ties the graphics controls to the game settings and keeps them in step where one setting affects
 * another. Dragging the render distance changes only its text; the value is stored on release and
 * then read back, as the settings may adjust it. A new performance level sets up the distance and
 * the brightness slider again. Raising either the distance or the level can bring up a warning on
 * weak devices.
 */
#include "ui/settings/GraphicsSettingsSubPanel.h"

#include <cstdio>

#include "engine/frame/Time.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/ISoundManager.h"
#include "shell/settings/DeviceAnalyzer.h"
#include "shell/settings/IGameSettings.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

namespace {

constexpr int UNSEEN = 4;                // columns at the edges, which the number that the player reads leaves out
constexpr float MUCH_FOR_WEAK_ONES = 9;  // shown distance that is too much for weak devices

}  // namespace

void GraphicsSettingsSubPanel::OnCreate() {
  IGameSettings& settings = *_container.GameSettings();
  // This range holds only until Open, which puts in the real limits from the settings.
  _renderDistance = AddSlider(
      "RenderDistance", {0, 100, true}, [&] { return float(settings.RenderDistance() - UNSEEN); },
      [this](float value) { ShowRenderDistance(value); });
  // Stores the distance when the slider is let go, so the values passed on the way are never
  // applied.
  WhileThere(_renderDistance->Released.Subscribe([this] { OnRenderDistanceChanged(_renderDistance->Value()); }));
  _fieldOfView = AddSlider(
      "FieldOfView", {30, 100}, [&] { return settings.FieldOfView(); },
      [&](float value) { settings.SetFieldOfView(value); });
  _performance = AddSlider(
      "Performance", {-1, 2, true}, [&] { return float(settings.Performance()); },
      [this](float value) { OnPerformanceChanged(int(value)); });
  _brightness = AddSlider(
      "Brightness", {}, [&] { return settings.Brightness(); }, [&](float value) { settings.SetBrightness(value); });
  _bobbing = AddSwitch(
      "Bobbing", [&] { return settings.Bobbing(); }, [&](bool on) { settings.SetBobbing(on); });
  _fpsIndicator = AddSwitch(
      "ShowFps", [&] { return settings.FPSIndicator(); }, [this](bool on) { OnFPSChange(on); });
  _fps60enabled = AddSwitch(
      "Fps60", [&] { return settings.FPS60Enabled(); }, [](bool) {});
  SetShown("Fps60", false);
  _blockDistactionIndicator = AddSwitch(
      "BreakingIndicator", [&] { return settings.BlockDestructionIndicator(); },
      [&](bool on) { settings.SetBlockDestructionIndicator(on); });
}

void GraphicsSettingsSubPanel::Open(PanelParams options) {
  SettingsSubPanel::Open(std::move(options));
  SetUpRenderDistance();
  const bool isPlaying = _container.GameInjected();
  SetShown("Performance", !isPlaying);
  SetShown("BreakingIndicator", !isPlaying || _container.GameData()->IsSurvival());
  // Arms the warning anew at each opening; TryShowPerformanceWarning disarms it.
  _showPerformanceWarning = DeviceAnalyzer::Instance().TotalPerformance() < DevicePerformance::Medium;
}

// Sets the limits before the value. The slider is set silently, which leaves out its callback, so
// the text is written here as well.
void GraphicsSettingsSubPanel::SetUpRenderDistance() {
  SetRenderDistanceRange(true);
  const float shown = float(_container.GameSettings()->RenderDistance() - UNSEEN);
  _renderDistance->SetSilently(shown);
  ShowRenderDistance(shown);
}

void GraphicsSettingsSubPanel::SetRenderDistanceRange(bool hasSteps) {
  const IGameSettings& settings = *_container.GameSettings();
  _renderDistance->SetRange(float(settings.MinRenderDistance() - UNSEEN), float(settings.MaxWorldSize() - UNSEEN),
                            hasSteps);
}

void GraphicsSettingsSubPanel::ShowRenderDistance(float value) {
  const ILocalizationController& texts = *_container.LocalizationController();
  char number[16];
  // Three significant digits suit both kinds of slider: 7 stays "7", while 12.34 without steps
  // becomes "12.3".
  std::snprintf(number, sizeof number, "%.3g", double(value));
  SetText("RenderDistance/Text", texts.GetDescription(UIElement::RenderDistance) + ": " + number + " " +
                                     texts.GetDescription(UIElement::Chunks));
}

void GraphicsSettingsSubPanel::OnRenderDistanceChanged(float value) {
  IGameSettings& settings = *_container.GameSettings();
  const int old = settings.RenderDistance();
  // The cast drops the fraction that a slider without steps can have.
  int wanted = int(value) + UNSEEN;
  // From a stored 13, shown as 9, a step down to 8 wants 12, which becomes 11 and is shown as 7.
  // An odd width such as 11 stays as it is.
  if (wanted < old) wanted = (wanted - 1) | 1;  // the setting raises even widths, so one step down would be undone
  if (wanted != old) settings.SetRenderDistance(wanted);
  const float shown = float(settings.RenderDistance() - UNSEEN);
  _renderDistance->SetSilently(shown);
  ShowRenderDistance(shown);
  // Compares the distance that was really stored with the old one, so a release that raised
  // nothing gives no warning.
  if (value > MUCH_FOR_WEAK_ONES && settings.RenderDistance() > old) TryShowPerformanceWarning();
}

void GraphicsSettingsSubPanel::OnPerformanceChanged(int value) {
  IGameSettings& settings = *_container.GameSettings();
  const int old = int(settings.Performance());
  if (value == old) return;
  settings.SetPerformance(DevicePerformance(value));
  // Below Medium the slider shows 1 whatever brightness is stored. Setting it silently keeps that
  // 1 from overwriting the player's own value.
  _brightness->SetSilently(settings.GetPerformance() >= DevicePerformance::Medium ? settings.Brightness() : 1);
  SetUpRenderDistance();
  // Going from 1 to 2 warns, going from -1 to 0 does not.
  if (value > old && value > 0) TryShowPerformanceWarning();
}

void GraphicsSettingsSubPanel::OnFPSChange(bool on) {
  constexpr int MOST_MODES = 2, TOGGLES = 10, RATES[] = {60, 120};
  constexpr double QUICK = 0.2;  // s
  _container.GameSettings()->SetFPSIndicator(on);
  // The exchange gives the time of the last flip and stores this one in the same step.
  const double now = Engine::Time::Now(), since = now - std::exchange(_fpsTogglesCounterLastToggled, now);
  // Also keeps the index into RATES within its two entries, as the mode is static and outlives the
  // panel.
  if (ExtremeProfileMode >= MOST_MODES) return;
  // A slow flip starts again at 0 and each quick one adds 1. The count must pass 10, so the
  // twelfth flip of an unbroken row is the one that takes effect.
  _fpsTogglesCounter = since > QUICK ? 0 : _fpsTogglesCounter + 1;
  if (_fpsTogglesCounter <= TOGGLES) return;
  _fpsTogglesCounter = 0;
  Engine::Time::SetTargetRate(RATES[ExtremeProfileMode++]);
  // The steps come back when SetUpRenderDistance next runs, at an opening or after a change of the
  // performance level.
  SetRenderDistanceRange(false);
  if (ISoundManager* sounds = _container.SoundsManager()) sounds->PlayLvlUp();
}

void GraphicsSettingsSubPanel::TryShowPerformanceWarning() {
  // Disarms the warning as it is read, so a second rise during the same opening stays quiet.
  if (!std::exchange(_showPerformanceWarning, false)) return;
  const ILocalizationController& texts = *_container.LocalizationController();
  OneButtonPanelOptions warning;
  warning.MessageText = texts.GetDescription(UIElement::LowDeviceMessage);
  warning.OkButtonText = texts.GetDescription(UIElement::Continue);
  UIManager::Instance().Show(PanelType::DialogPanel, std::move(warning));
}

}  // namespace Qel::Quarvo
