/*
 * Ties rows of a settings page to the values behind them, in both directions. Adding a row
 * subscribes its setter to the control and stores a small function that reads the value back.
 * Refresh runs these functions when the page opens and when the settings are reset.
 */
#include "ui/settings/SettingsSubPanel.h"

#include "engine/ui/ScrollView.h"
#include "shell/IServiceLocator.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {

SettingsSubPanel::SliderRef SettingsSubPanel::AddSlider(const char* row, Range range, std::function<float()> get,
                                                        std::function<void(float)> set) {
  SliderRef slider;
  Bind(std::string(row) + "/Slider", slider);
  slider->SetRange(range.Min, range.Max, range.IsWhole);
  // Set silently, so that showing a value does not call `set` and write it back.
  _refresh.push_back([slider, get = std::move(get)] { slider->SetSilently(get()); });
  WhileThere(slider->Changed.Subscribe(std::move(set)));
  return slider;
}

SettingsSubPanel::ToggleRef SettingsSubPanel::AddSwitch(const char* row, std::function<bool()> get,
                                                        std::function<void(bool)> set) {
  // Unlike a slider, which is looked for in the part "Slider" of its row, the toggle is bound at
  // the row itself.
  ToggleRef toggle;
  Bind(row, toggle);
  _refresh.push_back([toggle, get = std::move(get)] { toggle->SetSilently(get()); });
  WhileThere(toggle->Changed.Subscribe(std::move(set)));
  return toggle;
}

void SettingsSubPanel::Refresh() {
  if (const auto list = Root()->Find<Engine::ScrollView>()) list->SetPosition({0, 1});
  for (const auto& row : _refresh) row();
}

void SettingsSubPanel::Open(PanelParams options) {
  Panel::Open(std::move(options));
  Refresh();
  // A reset changes values without touching the controls, so an open page has to read them again.
  WhileOpen(_container.GameSettings()->SettingsReset.Subscribe([this] { Refresh(); }));
}

}  // namespace Qel::Quarvo
