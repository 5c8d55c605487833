// One item of the encyclopedia: what it is for, and what there is to know about its kind. One can step through the list
// from here. Main thread.
#pragma once

#include <string>
#include <vector>

#include "ui/wiki/WikiScreen.h"

namespace Qel::Quarvo {

class Block;

// Properties that the page lists for an item, by the titles of the rows.
using WikiProperties = std::vector<std::pair<UIElement, std::string>>;
WikiProperties PropertiesOf(const Item& item, const ILocalizationController& texts);

class WikiDescriptionPanel final : public WikiScreen {
 public:
  using WikiScreen::WikiScreen;
  static constexpr PanelType TYPE = PanelType::WikiDescriptionPanel;
  PanelType Type() const override { return TYPE; }

  void Open(PanelParams options) override;  // WikiPanelOptions
  void AdjustForScreen() override;

 protected:
  void OnCreate() override;

 private:
  void InitItem();
  void RefreshItemButtons();
  void Step(int by);

  std::vector<Engine::ObjectRef> _rows;  // used again, never destroyed
};

}  // namespace Qel::Quarvo
