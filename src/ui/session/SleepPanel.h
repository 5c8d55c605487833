// Covers the world while the player lies in bed: a dial turns from night to morning. He can get up in the first two
// seconds; the end of the sleep closes it. Main thread.
#pragma once

#include "shell/ports/GamePanelOptions.h"
#include "ui/framework/Panel.h"

namespace Qel::Engine {
class Button;
class Image;
}  // namespace Qel::Engine

namespace Qel::Quarvo {

class BedManager;
class IServiceLocator;

class SleepPanel final : public Panel {
 public:
  static constexpr PanelType TYPE = PanelType::SleepPanel;
  explicit SleepPanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Transparent; }

  void Open(PanelParams options) override;  // SleepPanelOptions
  void Close(bool bySystemButton) override;

  static float QuarticEaseInOut(float p);

 protected:
  void OnCreate() override;

 private:
  Engine::Routine Animate();
  void Show(float share);
  void OnCancelSleepButtonClicked();
  void OnSleepFinished(bool success);
  void CancelSleep();
  BedManager* Beds() const;

  IServiceLocator& _container;
  Engine::ObjectRef _dial;
  Engine::Ref<Engine::Image> _sky, _light;
  Engine::Ref<Engine::Button> _getUp;
  Engine::RunRef _sleeping;
  std::shared_ptr<SleepPanelOptions> _options;
};

}  // namespace Qel::Quarvo
