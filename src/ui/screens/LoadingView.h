// Draws the loading screen over everything else, and goes as soon as nothing is left to wait for. Also lies there while
// no screen is open at all: at the start, and between the scenes.
#pragma once

#include "engine/scene/Component.h"
#include "ui/widgets/Spinner.h"

namespace Qel::Engine {
class Button;
class Canvas;
class Image;
class Label;
}  // namespace Qel::Engine

namespace Qel::Quarvo {

class UIManager;

class LoadingView final : public Engine::Component {
 public:
  explicit LoadingView(UIManager& screens) : _screens(screens) {}  // the manager outlives this view

 protected:
  void OnCreate() override;
  void OnLateUpdate() override;

 private:
  UIManager& _screens;
  Engine::Ref<Engine::Canvas> _canvas;
  Engine::Ref<Engine::Image> _fill;
  Engine::Ref<Engine::Label> _text, _hint, _dots;
  Engine::ObjectRef _progress, _bar;
  Engine::Ref<Engine::Button> _cancel;
  Engine::Ref<Spinner> _wait;
  Engine::Subscription _click;
  float _shown = 0;        // of the bar
  float _idle = 0;         // s without anything to wait for
  double _quietSince = 0;  // s; since then there is neither a screen nor a step to show
};

}  // namespace Qel::Quarvo
