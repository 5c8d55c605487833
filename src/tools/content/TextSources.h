// The texts as people write them: lines of an id, a tab, and the text. A line that begins with # is a remark; "\n" in a
// text begins a new line. What is no id, or is there twice, throws std::runtime_error with the line.
#pragma once

#include <string_view>

#include "shell/localization/LocalizedCollections.h"

namespace Qel::Quarvo::TextSources {

UILocalizedCollection ParseUI(std::string_view lines);  // StartButton <tab> Start
// Wool:3 <tab> Light Blue Wool [<tab> what one reads about it]; without a number for all variants that have no line.
ItemsLocalizedCollection ParseItems(std::string_view lines);
std::vector<TipsData> ParseTips(std::string_view lines, SystemLanguage language);      // one on each line
std::vector<RandomNames> ParseNames(std::string_view lines, SystemLanguage language);  // one name on each line

// Number <tab> name <tab> description <tab> what it asks for [<tab> ...]
std::vector<QuestTexts> ParseQuests(std::string_view lines, SystemLanguage language);
std::vector<QuestRewardData> ParseQuestRewards(std::string_view lines);  // number <tab> experience <tab> coins

}  // namespace Qel::Quarvo::TextSources
