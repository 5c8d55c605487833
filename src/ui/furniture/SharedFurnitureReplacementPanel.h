// A question about one piece of furniture, which it shows. Main thread.
#pragma once

#include "ui/dialogs/DialogPanel.h"

namespace Qel::Quarvo {

struct SharedFurnitureReplacementPanelOptions : TwoButtonPanelOptions {
  Engine::SpritePtr Icon;
  std::string ItemName;
};

class SharedFurnitureReplacementPanel final : public DialogPanel {
 public:
  static constexpr PanelType TYPE = PanelType::SharedFurnitureReplacementPanel;
  PanelType Type() const override { return TYPE; }
  void Open(PanelParams options) override;  // SharedFurnitureReplacementPanelOptions
};

}  // namespace Qel::Quarvo
