// Texts as the files of the game hold them: some in one file for each language, some in one file for all.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "kitlo/enums/CloneId.h"
#include "kitlo/enums/ItemId.h"
#include "kitlo/enums/SystemLanguage.h"

namespace Qel::Quarvo {

enum class UIElement : int32_t;

// --- In one language
struct UILocalizedItem {
  UIElement Value{};
  std::map<CloneId, std::string> TextsByCloneId;
};
struct UILocalizedCollection {
  std::vector<UILocalizedItem> Elements;
};

struct LocalizedItemText {
  std::string Description, ExtendedDescription;
};
struct LocalizedItem {
  std::map<CloneId, LocalizedItemText> LocalizedTexts;
};
struct ItemsLocalizedCollection {
  std::map<ItemId, std::map<uint8_t, LocalizedItem>> Items;  // by decor id
};

// --- In all languages
struct LanguageDescription {
  SystemLanguage Language{};
  std::string Text;
};
struct LanguageItem {
  KitloCore::SystemLanguage SystemLanguage{};
  std::string Description, ExtendedDescription;
};
struct DescriptionItem {
  KitloCore::CloneId CloneId{};
  std::vector<LanguageItem> Descriptions;
};

struct TipsData {
  int TipsElement = 0;
  std::vector<LanguageDescription> Descriptions;
};
struct QuestTexts {
  int Id = 0;
  std::vector<DescriptionItem> Name, Description;
  std::vector<std::vector<DescriptionItem>> Conditions;
};
struct RandomNames {  // the same name in each language
  std::vector<LanguageDescription> Names;
};
struct QuestRewardData {
  int QuestId = 0, ExperienceAmount = 0, GoldAmount = 0;
};

}  // namespace Qel::Quarvo
