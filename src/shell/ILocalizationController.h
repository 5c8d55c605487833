// Every text that the player reads, in the language he has chosen. This base answers like a game without text files:
// with the names of the ids. Where a text has other words for each device, they are those for the one that is in use
// now: ask again after Input::DeviceChanged. Main thread.
#pragma once

#include <string>
#include <string_view>

#include "engine/base/Event.h"
#include "kitlo/enums/ItemId.h"
#include "kitlo/enums/SystemLanguage.h"
#include "shell/UIElement.h"

namespace Qel::Quarvo {

class ILocalizationController {
 public:
  virtual ~ILocalizationController() = default;

  virtual KitloCore::SystemLanguage SystemLanguage() const { return SystemLanguage::English; }
  virtual void ChangeLanguage(KitloCore::SystemLanguage /*newLang*/) {}
  Engine::Event<> LanguageChanged;

  // With `useEnglishFallback` the English text, whatever the language. `context` names who asks, for the error message.
  virtual std::string GetDescription(UIElement element, std::string_view /*context*/ = {},
                                     bool /*useEnglishFallback*/ = false) const {
    return ToString(element);
  }
  std::string SurviveDescription() const { return GetDescription(UIElement::SurviveDescription); }
  std::string CreativeDescription() const { return GetDescription(UIElement::CreativeDescription); }
  std::string CraftNotEnoughIngredients() const { return GetDescription(UIElement::CraftNotEnoughIngridients); }
  std::string LoadingHeightmap() const { return GetDescription(UIElement::LoadingHeightmap); }
  std::string LoadingTemperaturemap() const { return GetDescription(UIElement::LoadingTemperatureMap); }
  std::string LoadingMoisturemap() const { return GetDescription(UIElement::LoadingMoistureMap); }
  std::string LoadingGenerate() const { return GetDescription(UIElement::LoadingGenerate); }
  std::string LoadingBuild() const { return GetDescription(UIElement::LoadingBuild); }
  std::string LoadingSave() const { return GetDescription(UIElement::LoadingSave); }
  std::string LoadingGenerateRivers() const { return GetDescription(UIElement::LoadingGenerateRivers); }
  std::string LoadingAdjustSurface() const { return GetDescription(UIElement::LoadingAdjustSurface); }

  virtual std::string GetDescription(ItemId itemId, int /*decorId*/, bool /*useEnglishFallback*/ = false) const {
    return ToString(itemId);
  }
  virtual std::string GetExtendedDescription(ItemId itemId, int /*decorId*/,
                                             bool /*useEnglishFallback*/ = false) const {
    return ToString(itemId);
  }

  virtual std::string GetRandomNickName() { return "Player"; }
  virtual std::string GetRandomWorldName() { return "World"; }            // numbered where the language has none
  virtual std::string GetNumberedWorldName() const { return "World_0"; }  // the first number that no saved world has
  virtual std::string GetQuestName(int /*questId*/) const { return {}; }
  virtual std::string GetQuestEnglishName(int /*questId*/) const { return {}; }
  virtual std::string GetQuestDescription(int /*questId*/) const { return {}; }
  virtual std::string GetQuestConditionDescription(int /*questId*/, int /*index*/) const { return {}; }
  virtual std::string GetTip() { return {}; }
};

}  // namespace Qel::Quarvo
