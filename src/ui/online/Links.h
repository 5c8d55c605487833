// Addresses that come from the online service, and the buttons that open them. Main thread.
#pragma once

#include <optional>
#include <string>

#include "engine/base/Event.h"
#include "engine/scene/SceneObject.h"
#include "kitlo/enums/Enum.h"
#include "shell/records/ServiceAnswers.h"

namespace Qel::Quarvo {

QEL_ENUM(InfoButtonType, int32_t, Wiki = 0, Forum = 1, Website = 2, Support = 3, Publisher = 4, Youtube = 5,
         Facebook = 6, Instagram = 7, Twitter = 8, Vk = 9, Quora = 10, Reddit = 11)

const std::string& GetUrlFromData(const SocialViewModel& links, InfoButtonType type);
bool IsSocialSite(InfoButtonType type);         // its button is named after the address
std::string HostLabel(const std::string& url);  // "www.example.org" as "example.org"
void OpenUrl(const std::string& url);           // web addresses only

// Opens one of those links; hidden while there is none. On an object with a button: <Component type="URLButton"
// link="Wiki"/>.
class URLButton : public Engine::Component {
 public:
  bool SetField(std::string_view name, std::string_view value) override;

 protected:
  void OnStart() override;

 private:
  InfoButtonType _type = InfoButtonType::Wiki;
  std::string _url;
  Engine::Subscription _click;
};

}  // namespace Qel::Quarvo
