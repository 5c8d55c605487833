#include "ui/online/InfoPanel.h"

#include "shell/IServiceLocator.h"
#include "ui/framework/UIManager.h"
#include "ui/online/Links.h"
#include "ui/online/Requests.h"

namespace Qel::Quarvo {

BackgroundType InfoPanel::BackgroundType() const {
  return _container.GameInjected() ? Quarvo::BackgroundType::None : Quarvo::BackgroundType::Clip;
}
BackgroundEffectType InfoPanel::BackgroundEffectType() const {
  return _container.GameInjected() ? Quarvo::BackgroundEffectType::Blur : Quarvo::BackgroundEffectType::None;
}

void InfoPanel::OnCreate() {
  for (const InfoButtonType type : KitloCore::ValuesOf<InfoButtonType>())
    OnClick(KitloCore::ToString(type), [this, type] { OpenUrl(GetUrlFromData(_socialViewModel, type)); });
  ShowLinks({});
}

void InfoPanel::Open(PanelParams options) {
  Panel::Open(std::move(options));
  _request = _container.RestApiClient()->RequestSocialInfo(
      [this, self = Root()](int64_t, const SocialViewModel& links) {
        if (self) ShowLinks(links);
      },
      TellNotConnected(Root()));
  UIManager::Instance().SpinnerPanel.Open({_request, Spinner::VisibilityMode::WithUnblockedHeader});
}

void InfoPanel::Close(bool bySystemButton) {
  if (IsOpen()) UIManager::Instance().SpinnerPanel.Close();
  if (_request) _request->Cancel();
  _request = nullptr;
  Panel::Close(bySystemButton);
}

void InfoPanel::ShowLinks(const SocialViewModel& links) {
  _socialViewModel = links;
  for (const InfoButtonType type : KitloCore::ValuesOf<InfoButtonType>()) {
    const std::string name = KitloCore::ToString(type);
    const std::string& url = GetUrlFromData(links, type);
    SetShown(name, !url.empty());
    if (!url.empty() && IsSocialSite(type)) SetText(name + "/Text", HostLabel(url));
  }
}

}  // namespace Qel::Quarvo
