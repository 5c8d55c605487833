// The one implementation of ILocalizationController; see there. Reads the texts of a language when it is chosen.
#pragma once

#include <functional>
#include <optional>
#include <set>
#include <span>

#include "shell/ILocalizationController.h"
#include "shell/localization/LocalizedCollections.h"

namespace Qel::Quarvo {

class LocalizationController final : public ILocalizationController {
 public:
  // The languages of the game, in the order in which they are offered. The first one stands in for missing texts.
  static std::span<const KitloCore::SystemLanguage> AvailableLanguages();

  // Begins with the language of the device, unless the player has chosen another. `isWorldExist`: a saved world has
  // that name.
  explicit LocalizationController(std::function<bool(std::string_view)> isWorldExist);

  KitloCore::SystemLanguage SystemLanguage() const override { return _language; }
  void ChangeLanguage(KitloCore::SystemLanguage newLang) override;

  std::string GetDescription(UIElement element, std::string_view context, bool useEnglishFallback) const override;
  std::string GetDescription(ItemId item, int decorId, bool useEnglishFallback) const override;
  std::string GetExtendedDescription(ItemId item, int decorId, bool useEnglishFallback) const override;

  std::string GetQuestName(int questId) const override;
  std::string GetQuestEnglishName(int questId) const override;
  std::string GetQuestDescription(int questId) const override;
  std::string GetQuestConditionDescription(int questId, int index) const override;

  std::string GetTip() override;
  std::string GetRandomNickName() override;
  std::string GetRandomWorldName() override;
  std::string GetNumberedWorldName() const override;

 private:
  struct Texts {  // of one language, with the edition chosen
    KitloCore::SystemLanguage Language{};
    std::vector<std::string> UI;          // by id; empty: missing
    std::set<UIElement> OfOtherEditions;  // texts that only other editions of the game have
    ItemsLocalizedCollection Items;
  };
  using Quest = std::vector<DescriptionItem>;

  static Texts Load(KitloCore::SystemLanguage language);
  const Texts& Of(bool useEnglish) const { return useEnglish && _english ? *_english : _texts; }
  LocalizedItemText GetLocalizedItemText(ItemId item, int decorId, bool useEnglishFallback) const;
  std::string GetQuestText(int questId, const std::function<const Quest*(const QuestTexts&)>& choose) const;
  const LanguageDescription* Find(const std::vector<LanguageDescription>& texts) const;  // in the current language
  std::string DrawName(const std::vector<RandomNames>& names) const;                     // empty: none was found

  const std::function<bool(std::string_view)> _isWorldExist;
  KitloCore::SystemLanguage _language;
  Texts _texts;
  std::optional<Texts> _english;  // once another language has been chosen
  std::vector<TipsData> _tips;
  std::vector<QuestTexts> _quests;
  std::vector<RandomNames> _worldNames, _nickNames;
};

}  // namespace Qel::Quarvo
