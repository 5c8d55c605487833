/*
 * Builds the binary text files of the game from a folder with one subfolder for each language.
 * Screen and item texts get a file for each language that has a folder, with gaps filled from
 * English. Tips, names and quests go into one file each, in which an entry holds its text in
 * several languages. These are matched by position, except quests, which are matched by id.
 * Rewards have no language and are read from elsewhere.
 */
#include "tools/content/Texts.h"

#include <algorithm>

#include "engine/platform/Files.h"
#include "kitlo/bytes/ByteWriter.h"
#include "shell/localization/BinaryLocalizationSerialization.h"
#include "shell/localization/LocalizationController.h"
#include "tools/content/AssetTarget.h"
#include "tools/content/TextSources.h"

namespace Qel::Quarvo {
namespace {

namespace fs = std::filesystem;
namespace Binary = BinaryLocalizationSerialization;
using Language = KitloCore::SystemLanguage;

template <class T>
void Write(AssetTarget& assets, const std::string& path, const T& texts) {
  ByteWriter out;
  Binary::Serialize(out, texts);
  assets.Write(path, std::as_bytes(out.Bytes()));
}

class Sources {
 public:
  explicit Sources(const fs::path& folder) : _folder(folder) {}

  // A missing file reads as empty text, which the parsers turn into an empty collection; the
  // English texts then step in.
  std::string Read(Language language, const char* file) const {
    return Engine::Files::ReadText(_folder / KitloCore::ToString(language) / file).value_or("");
  }
  bool Has(Language language) const { return Engine::Files::Exists(_folder / KitloCore::ToString(language)); }

 private:
  fs::path _folder;
};

// Starts from the language's own texts and appends the English ones whose id it lacks. The call
// for English does not recurse again, so the depth is at most two.
UILocalizedCollection ScreenTexts(const Sources& sources, Language language) {
  UILocalizedCollection texts = TextSources::ParseUI(sources.Read(language, "ui.tsv"));
  if (language != Language::English)
    for (UILocalizedItem& english : ScreenTexts(sources, Language::English).Elements)
      if (std::ranges::find(texts.Elements, english.Value, &UILocalizedItem::Value) == texts.Elements.end())
        texts.Elements.push_back(std::move(english));
  return texts;
}

// Fills gaps variant by variant: merge moves over just those that the language lacks. With its own
// Wool:3 and English lines for Wool and Wool:3, variant 3 stays its own and variant 0 is English.
ItemsLocalizedCollection ItemTexts(const Sources& sources, Language language) {
  ItemsLocalizedCollection texts = TextSources::ParseItems(sources.Read(language, "items.tsv"));
  if (language != Language::English)
    for (auto& [item, variants] : ItemTexts(sources, Language::English).Items) texts.Items[item].merge(variants);
  return texts;
}

// Reads one file in all languages, and hands the lines over side by side.
template <class Parse, class Take>
void Collect(const Sources& sources, const char* file, Parse parse, Take take) {
  const auto english = parse(sources.Read(Language::English, file), Language::English);
  for (Language language : LocalizationController::AvailableLanguages()) {
    const auto own = parse(sources.Read(language, file), language);
    // All or nothing: a language without lines gets the whole English list under its own name, but
    // a list that is merely shorter is not filled up. Lines in different languages belong together
    // by position, so translations must keep the English order.
    const auto& lines = own.empty() ? english : own;
    for (size_t i = 0; i < lines.size(); ++i) take(i, language, lines[i]);
  }
}

std::vector<RandomNames> Names(const Sources& sources, const char* file) {
  std::vector<RandomNames> names;
  Collect(sources, file, TextSources::ParseNames, [&](size_t i, Language language, const RandomNames& name) {
    // A language with more lines than those before it adds entries that lack the earlier
    // languages.
    if (names.size() <= i) names.resize(i + 1);
    names[i].Names.push_back({language, name.Names[0].Text});
  });
  return names;
}

std::vector<TipsData> Tips(const Sources& sources) {
  std::vector<TipsData> tips;
  Collect(sources, "tips.tsv", TextSources::ParseTips, [&](size_t i, Language language, const TipsData& tip) {
    // One push is enough, because positions arrive in ascending order from 0 for each language.
    if (tips.size() <= i) tips.push_back({int(i), {}});
    tips[i].Descriptions.push_back({language, tip.Descriptions[0].Text});
  });
  return tips;
}

std::vector<QuestTexts> Quests(const Sources& sources) {
  // English decides which quests there are and in which order; other languages can only add to
  // them.
  std::vector<QuestTexts> quests =
      TextSources::ParseQuests(sources.Read(Language::English, "quests.tsv"), Language::English);
  // Both lists hold one edition, as ParseQuests makes them, so the front is where the languages
  // are gathered.
  const auto add = [](std::vector<DescriptionItem>& all, const std::vector<DescriptionItem>& more) {
    all.front().Descriptions.push_back(more.front().Descriptions.front());
  };
  for (Language language : LocalizationController::AvailableLanguages()) {
    // English is in the list from the start and would otherwise stand in it twice.
    if (language == Language::English) continue;
    for (const QuestTexts& own : TextSources::ParseQuests(sources.Read(language, "quests.tsv"), language)) {
      const auto quest = std::ranges::find(quests, own.Id, &QuestTexts::Id);
      // Conditions are paired by index below, so their numbers must agree. A quest that fails this
      // gets no text in this language at all, not even its name.
      if (quest == quests.end() || quest->Conditions.size() != own.Conditions.size()) continue;  // an older quest
      add(quest->Name, own.Name);
      add(quest->Description, own.Description);
      for (size_t i = 0; i < own.Conditions.size(); ++i) add(quest->Conditions[i], own.Conditions[i]);
    }
  }
  return quests;
}

}  // namespace

void WriteTexts(const fs::path& folder, AssetTarget& assets) {
  const Sources sources(folder);
  for (Language language : LocalizationController::AvailableLanguages()) {
    if (!sources.Has(language)) continue;  // the game then speaks English
    Write(assets, Binary::GetUiBinaryFileLocation(language), ScreenTexts(sources, language));
    Write(assets, Binary::GetItemsBinaryFileLocation(language), ItemTexts(sources, language));
  }
  Write(assets, Binary::GetBinarLocationByHeader(Binary::TIPSELEMENTS), Tips(sources));
  Write(assets, Binary::GetBinarLocationByHeader(Binary::QUESTELEMENTS), Quests(sources));
  // Rewards lie in data beside the text folder. The folder must be given without a slash at its
  // end, since parent_path would then merely remove the slash.
  Write(assets, Binary::GetBinarLocationByHeader(Binary::QuestsRewards),
        TextSources::ParseQuestRewards(
            Engine::Files::ReadText(folder.parent_path() / "data/questrewards.tsv").value_or("")));
  // The three lists of names differ in their source and header alone; a language that lacks one of
  // them gets the English names there.
  Write(assets, Binary::GetBinarLocationByHeader(Binary::WorldElements), Names(sources, "worldnames.tsv"));
  Write(assets, Binary::GetBinarLocationByHeader(Binary::NickNamesElements), Names(sources, "nicknames.tsv"));
  Write(assets, Binary::GetBinarLocationByHeader(Binary::BlueprintElements), Names(sources, "blueprints.tsv"));
}

}  // namespace Qel::Quarvo
