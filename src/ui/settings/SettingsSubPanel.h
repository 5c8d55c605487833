// A page of the settings: rows, each with a slider or a switch that reads and writes one value of the player's
// settings. What he changes counts at once. Main thread.
#pragma once

#include <functional>
#include <vector>

#include "engine/ui/Slider.h"
#include "engine/ui/Toggle.h"
#include "ui/framework/Panel.h"

namespace Qel::Quarvo {

class IServiceLocator;

class SettingsSubPanel : public Panel {
 public:
  void Open(PanelParams options) override;

 protected:
  using SliderRef = Engine::Ref<Engine::Slider>;
  using ToggleRef = Engine::Ref<Engine::Toggle>;

  explicit SettingsSubPanel(IServiceLocator& container) : _container(container) {}

  // These add a row with a slider or a switch. Once, in OnCreate; `row` has a part "Slider". An open page shows what
  // `get` gives.
  struct Range {
    float Min = 0, Max = 1;
    bool IsWhole = false;
  };
  SliderRef AddSlider(const char* row, Range range, std::function<float()> get, std::function<void(float)> set);
  ToggleRef AddSwitch(const char* row, std::function<bool()> get, std::function<void(bool)> set);
  void Refresh();  // all rows, from the top, after something else has changed them

  IServiceLocator& _container;

 private:
  std::vector<std::function<void()>> _refresh;
};

}  // namespace Qel::Quarvo
