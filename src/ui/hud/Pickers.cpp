/*
 * Lets the player choose the build mode and the creative weather from folding groups of switches.
 * FoldedPicker wires the fold and offers Choice, with which a derived class binds a switch by name
 * and hears its changes. OnUnfold then brings the switches into line with the settings or the
 * weather, as both can change elsewhere.
 */
#include "ui/hud/Pickers.h"

#include "engine/ui/Button.h"
#include "engine/ui/Toggle.h"
#include "engine/ui/Ui.h"
#include "kitlo/Utils.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/settings/IGameSettings.h"
#include "simulation/weather/WeatherController.h"

namespace Qel::Quarvo {

// --- Folding

void FoldedPicker::OnCreate() {
  const Engine::ObjectRef self(&Object());
  Engine::ObjectRef choices;
  Engine::Bind(self, "Fold", _fold);
  Engine::Bind(self, "Choices", choices);
  if (!_fold || !choices) return;
  // The choices are brought up to date while still hidden, so the player sees no old state.
  _changes.push_back(_fold->Changed.Subscribe([this, choices](bool on) {
    if (on) OnUnfold();
    choices->SetActive(on);
  }));
}

void FoldedPicker::TogglePanelFolded(bool on) { _fold->SetOn(on); }

Engine::Ref<Engine::Toggle> FoldedPicker::Choice(const char* name, std::function<void(bool on)> changed) {
  Engine::Ref<Engine::Toggle> toggle;
  Engine::Bind(Engine::ObjectRef(&Object()), name, toggle);
  if (toggle) _changes.push_back(toggle->Changed.Subscribe(std::move(changed)));
  return toggle;
}

// --- The build mode

void BuildModePanel::OnCreate() {
  FoldedPicker::OnCreate();
  constexpr const char* NAMES[] = {"Single", "Line", "Rectangle"};
  for (size_t mode = 0; mode < _modes.size(); ++mode)
    _modes[mode] = Choice(NAMES[mode], [this, mode](bool on) {
      if (on) _container.GameSettings()->SetBuildMode(int(mode));
    });
  // A mode set elsewhere moves the switch too, even while the picker is folded.
  _modeChanged = _container.GameSettings()->OnBuildModeChange.Subscribe([this] { OnUnfold(); });
}

void BuildModePanel::OnUnfold() { _modes[size_t(_container.GameSettings()->BuildMode())]->SetOn(true); }

void BuildModePanel::Set(Mode mode, bool on) { _modes[size_t(mode)]->SetOn(on); }

// --- The weather

void WeatherPanel::OnCreate() {
  FoldedPicker::OnCreate();
  // Switching off sets WaitForEvent; it does not choose the other kind.
  _snow = Choice("Snow", [this](bool on) { Set(on ? WeatherType::Snow : WeatherType::WaitForEvent); });
  _rain = Choice("Rain", [this](bool on) { Set(on ? WeatherType::Rain : WeatherType::WaitForEvent); });
  Engine::Bind(Engine::ObjectRef(&Object()), "Lightning", _lightning);
  if (_lightning) _lightningClicks = _lightning->Clicked.Subscribe([this] { Set(WeatherType::Lightning); });
}

void WeatherPanel::Set(WeatherType type) const { _container.WeatherController()->SetCreativeWeather(type); }

// The weather may have changed since, and must not be set again.
void WeatherPanel::OnUnfold() {
  const WeatherType now = _container.WeatherController()->WeatherType();
  // Other weather, lightning included, leaves both switches off.
  _snow->SetSilently(now == WeatherType::Snow);
  _rain->SetSilently(now == WeatherType::Rain);
}

bool WeatherPanel::IsWeatherEnabled() const {
  const GameData& game = *_container.GameData();
  return _container.GameSettings()->GetPerformance() == DevicePerformance::High && game.IsCreative() &&
         !KitloCore::IsMinigameWorld(game.WorldData.MultiplayerType) && !game.IsPeer2Peer();
}

void WeatherPanel::ClickLightning() { _lightning->Press(); }
void WeatherPanel::ToggleSnow(bool on) { _snow->SetOn(on); }
void WeatherPanel::ToggleRain(bool on) { _rain->SetOn(on); }

}  // namespace Qel::Quarvo
