// One item of the encyclopedia: what it is for, and what there is to know about its kind. One can step through the list
// from here. Main thread.
#pragma once

#include <string>
#include <vector>

#include "ui/framework/Panel.h"
#include "ui/wiki/WikiOptions.h"

namespace Qel::Quarvo {

class Block;
class IServiceLocator;

// What is told about an item, by the titles of the rows.
using WikiProperties = std::vector<std::pair<UIElement, std::string>>;
WikiProperties PropertiesOf(const Item& item, const ILocalizationController& texts);

class WikiDescriptionPanel final : public Panel {
 public:
  explicit WikiDescriptionPanel(IServiceLocator& container) : _container(container) {}

  static constexpr PanelType TYPE = PanelType::WikiDescriptionPanel;
  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Transparent; }
  Quarvo::BackgroundEffectType BackgroundEffectType() const override { return Quarvo::BackgroundEffectType::Blur; }

  void Open(PanelParams options) override;  // WikiPanelOptions

 protected:
  void OnCreate() override;

 private:
  void InitItem();
  void Step(int by);

  IServiceLocator& _container;
  std::shared_ptr<WikiPanelOptions> _options;
  std::vector<Engine::ObjectRef> _rows;  // used again, never destroyed
};

}  // namespace Qel::Quarvo
