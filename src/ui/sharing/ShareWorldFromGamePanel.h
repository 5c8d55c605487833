// Shares the world that is being played: with a fresh picture of what the player sees, and a name. Creatures stand
// still meanwhile, and the clock while the world is sent. Main thread.
#pragma once

#include <string>

#include "engine/frame/RoutineRunner.h"
#include "engine/gfx/Pointers.h"
#include "ui/framework/Panel.h"

namespace Qel::Engine {
class InputField;
class RawImage;
}  // namespace Qel::Engine

namespace Qel::Quarvo {

class IServiceLocator;
class ScreenshotCamera;
class Spinner;

class ShareWorldFromGamePanel final : public Panel {
 public:
  static constexpr PanelType TYPE = PanelType::ShareWorldFromGamePanel;
  explicit ShareWorldFromGamePanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundEffectType BackgroundEffectType() const override { return Quarvo::BackgroundEffectType::Blur; }
  void Open(PanelParams options) override;
  void Close(bool bySystemButton) override;

 protected:
  void OnCreate() override;

 private:
  Engine::Ref<ScreenshotCamera> Camera() const;
  void TakeScreenshot();
  void OnScreenshotIsReady(const Engine::TexturePtr& picture);
  Engine::Routine PlaceScreenshot();
  void OnWorldNameEndEdit(std::string worldName);
  void OnShareButtonPressed();
  Engine::Routine Share();

  IServiceLocator& _container;
  Engine::Ref<Engine::RawImage> _screenshotImage, _screenshotAnimated;
  Engine::Ref<Engine::InputField> _worldName;
  Engine::Ref<Spinner> _loadingAnimation;
  std::string _newWorldName;
  int _opened = 0;  // counts openings: a picture for an earlier one is dropped
  Engine::RunRef _placeScreenshotTask, _shareTask;
};

}  // namespace Qel::Quarvo
