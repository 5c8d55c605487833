// What a distributor hands out, and the way to make it faster. Main thread.
#pragma once

#include "ui/framework/Panel.h"

namespace Qel::Quarvo {

class IServiceLocator;
struct UpgradeDistributorPanelOptions;

class UpgradeDistributorPanel final : public Panel {
 public:
  static constexpr PanelType TYPE = PanelType::UpgradeDistributorPanel;
  explicit UpgradeDistributorPanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  void Open(PanelParams options) override;  // UpgradeDistributorPanelOptions
  void Close(bool bySystemButton) override;
  void OpenInnerPanels() override;

 protected:
  void OnCreate() override;

 private:
  void CheckUpgrade() const;  // whether the player can pay for it
  void Upgrade();

  IServiceLocator& _container;
  std::shared_ptr<UpgradeDistributorPanelOptions> _options;  // null while it is closed
};

}  // namespace Qel::Quarvo
