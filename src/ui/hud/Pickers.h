// Two pickers that fold out of the HUD in a creative world: the build mode, which says what one tap builds, and the
// weather. Main thread.
#pragma once

#include <array>
#include <functional>
#include <vector>

#include "engine/base/Event.h"
#include "engine/scene/SceneObject.h"
#include "kitlo/enums/WorldTypes.h"
#include "ui/framework/PlayTests.h"

namespace Qel::Engine {
class Toggle;
}

namespace Qel::Quarvo {

class IServiceLocator;

// A picker that folds: the switch "Fold" shows the child "Choices".
class FoldedPicker : public Engine::Component {
 public:
  void Activate(bool on) { Object().SetActive(on); }
  void TogglePanelFolded(bool on);

 protected:
  void OnCreate() override;
  virtual void OnUnfold() = 0;  // before the choices are seen
  Engine::Ref<Engine::Toggle> Choice(const char* name, std::function<void(bool on)> changed);

 private:
  Engine::Ref<Engine::Toggle> _fold;
  std::vector<Engine::Subscription> _changes;
};

class BuildModePanel final : public FoldedPicker, public IPlayTestPlayerHUDBuildPanel {
 public:
  enum class Mode { SingleBlock, Line, Rectangle };  // as in the settings

  explicit BuildModePanel(IServiceLocator& container) : _container(container) {}
  void TogglePanelFolded(bool on) override { FoldedPicker::TogglePanelFolded(on); }
  void ToggleSingle(bool on) override { Set(Mode::SingleBlock, on); }
  void ToggleLine(bool on) override { Set(Mode::Line, on); }
  void ToggleRect(bool on) override { Set(Mode::Rectangle, on); }

 protected:
  void OnCreate() override;
  void OnUnfold() override;

 private:
  void Set(Mode mode, bool on);

  IServiceLocator& _container;
  std::array<Engine::Ref<Engine::Toggle>, 3> _modes;
  Engine::Subscription _modeChanged;
};

class WeatherPanel final : public FoldedPicker, public IPlayTestPlayerHUDWeatherPanel {
 public:
  using WeatherType = KitloCore::WeatherType;

  explicit WeatherPanel(IServiceLocator& container) : _container(container) {}
  bool IsWeatherEnabled() const;  // on this device and in this world
  void Activate(bool on) { FoldedPicker::Activate(on && IsWeatherEnabled()); }

  void TogglePanelFolded(bool on) override { FoldedPicker::TogglePanelFolded(on); }
  void ClickLightning() override;
  void ToggleSnow(bool on) override;
  void ToggleRain(bool on) override;

 protected:
  void OnCreate() override;
  void OnUnfold() override;

 private:
  void Set(WeatherType type) const;

  IServiceLocator& _container;
  Engine::Ref<Engine::Toggle> _snow, _rain;
  Engine::Ref<Engine::Button> _lightning;
  Engine::Subscription _lightningClicks;
};

}  // namespace Qel::Quarvo
