// The base of screens that open in the menu, on its backdrop, and in the game, on the blurred world.
#pragma once

#include "shell/IServiceLocator.h"
#include "ui/framework/Panel.h"

namespace Qel::Quarvo {

class AnywherePanel : public Panel {
 public:
  explicit AnywherePanel(IServiceLocator& container) : _container(container) {}

  Quarvo::BackgroundType BackgroundType() const override {
    return _container.GameInjected() ? Quarvo::BackgroundType::None : Quarvo::BackgroundType::Clip;
  }
  Quarvo::BackgroundEffectType BackgroundEffectType() const override {
    return _container.GameInjected() ? Quarvo::BackgroundEffectType::Blur : Quarvo::BackgroundEffectType::None;
  }

 protected:
  IServiceLocator& _container;
};

}  // namespace Qel::Quarvo
