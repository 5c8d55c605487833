// Shows what the loading screen counts, over everything else. It goes as soon as nothing is left to wait for.
#pragma once

#include "engine/scene/Component.h"

namespace Qel::Engine {
class Canvas;
class Image;
class Label;
}  // namespace Qel::Engine

namespace Qel::Quarvo {

class LoadingScreenPanel;

class LoadingView final : public Engine::Component {
 public:
  explicit LoadingView(const LoadingScreenPanel& screen) : _screen(screen) {}  // which goes later

 protected:
  void OnCreate() override;
  void OnLateUpdate() override;

 private:
  const LoadingScreenPanel& _screen;
  Engine::Ref<Engine::Canvas> _canvas;
  Engine::Ref<Engine::Image> _fill;
  Engine::Ref<Engine::Label> _text, _hint;
  float _shown = 0;  // of the bar
  float _idle = 0;   // s without anything to wait for
};

}  // namespace Qel::Quarvo
