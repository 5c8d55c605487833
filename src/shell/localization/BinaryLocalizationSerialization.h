// The form of the files that hold the texts. One list of fields writes and reads each; what is not as it should be
// throws RecordError.
#pragma once

#include "kitlo/bytes/ByteReader.h"
#include "kitlo/bytes/ByteWriter.h"
#include "shell/localization/LocalizedCollections.h"

namespace Qel::Quarvo::BinaryLocalizationSerialization {

inline constexpr std::string_view TIPSELEMENTS = "TipsCollection", QUESTELEMENTS = "QuestCollection",
                                  WorldElements = "WorldNamesCollection", NickNamesElements = "NickNamesCollection",
                                  BlueprintElements = "BlueprintNamesCollection",
                                  QuestsRewards = "questrewards.properties";

// The paths of the text files, with their extension.
std::string GetUiBinaryFileLocation(SystemLanguage language);
std::string GetItemsBinaryFileLocation(SystemLanguage language);
std::string GetBinarLocationByHeader(std::string_view header);  // of texts in all languages

// T: UILocalizedCollection, ItemsLocalizedCollection, and lists of TipsData, QuestTexts, RandomNames, QuestRewardData.
template <class T>
void Serialize(ByteWriter& out, const T& texts);
template <class T>
T Deserialize(ByteReader in);

// A missing file throws std::runtime_error.
UILocalizedCollection DeserializeUIElements(SystemLanguage language);
ItemsLocalizedCollection DeserializeItems(SystemLanguage language);
std::vector<TipsData> DeserializeTips();
std::vector<QuestTexts> DeserializeQuests();
std::vector<RandomNames> DeserializeWorldNames();
std::vector<RandomNames> DeserializeNickNames();
std::vector<RandomNames> DeserializeBlueprintNames();  // of the game's own building plans, in their order
std::vector<QuestRewardData> DeserealizeQuestRewards();

}  // namespace Qel::Quarvo::BinaryLocalizationSerialization
