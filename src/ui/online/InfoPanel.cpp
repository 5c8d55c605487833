/*
 * Shows a button for each address that the service gives. Creation connects all the buttons and
 * hides them, opening asks for the addresses, and closing cancels the request. The clicks read the
 * stored answer when pressed, so they need no new connection when it changes.
 */
#include "ui/online/InfoPanel.h"

#include "shell/ports/INetRoot.h"
#include "ui/framework/UIManager.h"
#include "ui/online/Links.h"
#include "ui/online/Requests.h"

namespace Qel::Quarvo {

void InfoPanel::OnCreate() {
  for (const InfoButtonType type : KitloCore::ValuesOf<InfoButtonType>())
    OnClick(KitloCore::ToString(type), [this, type] { OpenUrl(GetUrlFromData(_socialViewModel, type)); });
  ShowLinks({});
}

void InfoPanel::Open(PanelParams options) {
  Panel::Open(std::move(options));
  SetShown("NoConnection", false);
  WhileOpen(_container.NetRoot()->InternetConnectionStatusChanged.Subscribe([this](bool connected) {
    // Links already on screen need no second request when the connection returns.
    if (connected && !_hasLinks) RequestLinks();
  }));
  RequestLinks();
}

void InfoPanel::RequestLinks() {
  _request = _container.RestApiClient()->RequestSocialInfo(
      [this, self = Root()](int64_t, const SocialViewModel& links) {
        if (self) ShowLinks(links);
      },
      [this, self = Root()](int64_t status, const ErrorViewModel& error) {
        if (!self || !IsOpen()) return;
        SetShown("NoConnection", !_hasLinks);  // an empty screen says why
        TellNotConnected(self)(status, error);
      });
  UIManager::Instance().SpinnerPanel.Open({_request, Spinner::VisibilityMode::WithUnblockedHeader});
}

void InfoPanel::Close(bool bySystemButton) {
  // The spinner is shared by the panels, so it is closed only if this one was open; that has to be
  // asked before Panel::Close.
  if (IsOpen()) UIManager::Instance().SpinnerPanel.Close();
  if (_request) _request->Cancel();
  _request = nullptr;
  Panel::Close(bySystemButton);
}

void InfoPanel::ShowLinks(const SocialViewModel& links) {
  _socialViewModel = links;
  _hasLinks = false;
  SetShown("NoConnection", false);
  for (const InfoButtonType type : KitloCore::ValuesOf<InfoButtonType>()) {
    const std::string name = KitloCore::ToString(type);
    const std::string& url = GetUrlFromData(links, type);
    SetShown(name, !url.empty());
    // One address that is not empty is enough to count as having links.
    _hasLinks |= !url.empty();
    if (!url.empty() && IsSocialSite(type)) SetText(name + "/Text", HostLabel(url));
  }
}

}  // namespace Qel::Quarvo
