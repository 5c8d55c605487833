// What the list of the encyclopedia and its two pages have in common. Main thread.
#pragma once

#include "ui/framework/Panel.h"
#include "ui/wiki/WikiOptions.h"

namespace Qel::Quarvo {

class IServiceLocator;

class WikiScreen : public Panel {
 public:
  explicit WikiScreen(IServiceLocator& container) : _container(container) {}

  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Transparent; }
  Quarvo::BackgroundEffectType BackgroundEffectType() const override { return Quarvo::BackgroundEffectType::Blur; }
  Engine::ObjectRef AdjustForSafeArea() const override { return Engine::FindPart(Root(), "Back"); }

 protected:
  IServiceLocator& _container;
  std::shared_ptr<WikiPanelOptions> _options;
};

}  // namespace Qel::Quarvo
