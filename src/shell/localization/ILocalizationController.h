// Every text that the player reads, in his language. Main thread.
#pragma once

#include <string>
#include <string_view>

#include "engine/base/Event.h"
#include "kitlo/enums/ItemId.h"
#include "kitlo/enums/SystemLanguage.h"

namespace Qel::Quarvo {

enum class UIElement : int32_t;

class ILocalizationController {
 public:
  virtual ~ILocalizationController() = default;

  virtual KitloCore::SystemLanguage SystemLanguage() const = 0;
  virtual void ChangeLanguage(KitloCore::SystemLanguage newLang) = 0;  // to one of those that the game speaks
  Engine::Event<> LanguageChanged;                                     // read all texts anew

  // `useEnglishFallback`: in English, whatever the player speaks. `context`: who asks, for the message about a missing
  // text.
  virtual std::string GetDescription(UIElement element, std::string_view context = {},
                                     bool useEnglishFallback = false) const = 0;
  virtual std::string GetDescription(ItemId item, uint8_t decorId = 0, bool useEnglishFallback = false) const = 0;
  virtual std::string GetExtendedDescription(ItemId item, uint8_t decorId = 0,
                                             bool useEnglishFallback = false) const = 0;

  virtual std::string GetQuestName(int questId) const = 0;
  virtual std::string GetQuestEnglishName(int questId) const = 0;
  virtual std::string GetQuestDescription(int questId) const = 0;
  virtual std::string GetQuestConditionDescription(int questId, int index) const = 0;

  virtual std::string GetTip() const = 0;  // a random one, as are the names
  virtual std::string GetRandomNickName() const = 0;
  virtual std::string GetRandomWorldName() const = 0;  // of no world that exists
};

}  // namespace Qel::Quarvo
