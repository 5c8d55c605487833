// Where the makers and other players of the game can be found: a button for each address that the service gives.
#pragma once

#include "shell/ports/IRestApiClient.h"
#include "ui/framework/Panel.h"

namespace Qel::Quarvo {

class IServiceLocator;

class InfoPanel final : public Panel {
 public:
  static constexpr PanelType TYPE = PanelType::InfoPanel;
  explicit InfoPanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override;
  Quarvo::BackgroundEffectType BackgroundEffectType() const override;
  void Open(PanelParams options) override;
  void Close(bool bySystemButton) override;

 protected:
  void OnCreate() override;

 private:
  void RequestLinks();
  void ShowLinks(const SocialViewModel& links);

  IServiceLocator& _container;
  SocialViewModel _socialViewModel;
  bool _hasLinks = false;
  RestRequest _request;
};

}  // namespace Qel::Quarvo
