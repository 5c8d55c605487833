// Where the makers and other players of the game can be found: a button for each address that the service gives.
#pragma once

#include "shell/ports/IRestApiClient.h"
#include "ui/online/AnywherePanel.h"

namespace Qel::Quarvo {

class InfoPanel final : public AnywherePanel {
 public:
  static constexpr PanelType TYPE = PanelType::InfoPanel;
  using AnywherePanel::AnywherePanel;

  PanelType Type() const override { return TYPE; }
  void Open(PanelParams options) override;
  void Close(bool bySystemButton) override;

 protected:
  void OnCreate() override;

 private:
  void RequestLinks();
  void ShowLinks(const SocialViewModel& links);

  SocialViewModel _socialViewModel;
  bool _hasLinks = false;
  RestRequest _request;
};

}  // namespace Qel::Quarvo
