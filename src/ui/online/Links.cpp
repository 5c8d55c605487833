/*
 * Finds the address for a type of link, makes a short label of it and opens it in the desktop's
 * browser. URLButton joins these steps: it starts hidden, asks the service and appears once its
 * own address is known.
 */
#include "ui/online/Links.h"

#include "engine/frame/Application.h"
#include "engine/net/Http.h"
#include "engine/platform/ports/IDesktop.h"
#include "engine/platform/ports/SystemPorts.h"
#include "engine/ui/Button.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IRestApiClient.h"

namespace Qel::Quarvo {

// The result may refer into the given links, so they must outlive it.
const std::string& GetUrlFromData(const SocialViewModel& links, InfoButtonType type) {
  static const std::string NONE;
  // The order must match the values of InfoButtonType: Youtube is 5 and takes the sixth entry. A
  // value outside the table, also a negative one, gives the empty string.
  const std::string SocialViewModel::*const MEMBERS[] = {
      &SocialViewModel::WikiUri,     &SocialViewModel::ForumUri,     &SocialViewModel::WebsiteUri,
      &SocialViewModel::SupportUri,  &SocialViewModel::PublisherUri, &SocialViewModel::YoutubeUri,
      &SocialViewModel::FacebookUri, &SocialViewModel::InstagramUri, &SocialViewModel::TwitterUri,
      &SocialViewModel::VkUri,       &SocialViewModel::QuoraUri,     &SocialViewModel::RedditUri};
  const auto index = size_t(type);
  return index < std::size(MEMBERS) ? links.*MEMBERS[index] : NONE;
}

// Relies on the order of the enum: the social sites stand from Youtube on.
bool IsSocialSite(InfoButtonType type) { return type >= InfoButtonType::Youtube; }

std::string HostLabel(const std::string& url) {
  const std::string host = Engine::Http::HostOf(url);
  return host.starts_with("www.") ? host.substr(4) : host;
}

void OpenUrl(const std::string& url) {
  if (Engine::Http::IsWebAddress(url)) Engine::Application::Current().Ports().Desktop->OpenAddress(url);
}

bool URLButton::SetField(std::string_view name, std::string_view value) {
  const auto type = KitloCore::FromName<InfoButtonType>(value);
  // An unknown name or type leaves the present type as it was.
  if (name != "link" || !type) return false;
  _type = *type;
  return true;
}

void URLButton::OnStart() {
  if (const auto button = Object().Find<Engine::Button>())
    _click = button->Clicked.Subscribe([this] { OpenUrl(_url); });
  // Hidden until an address comes. The failure handler is empty, so a failed request leaves it so.
  Object().SetActive(false);
  IServiceLocator::Instance->RestApiClient()->RequestSocialInfo(
      [self = Engine::Ref<URLButton>(this)](int64_t, const SocialViewModel& links) {
        if (!self) return;
        self->_url = GetUrlFromData(links, self->_type);
        self->Object().SetActive(!self->_url.empty());
      },
      {});
}

}  // namespace Qel::Quarvo
