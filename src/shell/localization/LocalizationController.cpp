/*
 * Answers requests for texts from tables in the player's language. The constructor settles the
 * language from the stored choice, the device or English, loads the screen and item texts through
 * Load, and adds a second English set if the language is another. ChangeLanguage swaps these
 * tables and then raises LanguageChanged. Lookups prefer one CloneId and fall back to a second. A
 * text that is missing leads to a substitute or an empty string, mostly with an error in the log,
 * and not to an exception.
 */
#include "shell/localization/LocalizationController.h"

#include <algorithm>
#include <cctype>
#include <regex>

#include "core/DebugQel.h"
#include "core/RandomManager.h"
#include "engine/assets/Resources.h"
#include "engine/input/Input.h"
#include "engine/platform/Device.h"
#include "engine/text/UpperCase.h"
#include "helpers/values/Constants.h"
#include "shell/UIElement.h"
#include "shell/localization/BinaryLocalizationSerialization.h"
#include "shell/localization/FillText.h"
#include "shell/settings/PrefsManager.h"

namespace Qel::Quarvo {

using Core::DebugQel::LogError;
using enum KitloCore::SystemLanguage;
using Language = KitloCore::SystemLanguage;

namespace {

constexpr CloneId EDITION = CloneId::Ulbran, OTHERWISE = CloneId::Sorvel;
constexpr std::string_view GAME_NAME_KEY = "GAME_NAME", GAME_NAME = "Ulbran";
constexpr int TRIES = 100;  // to draw a name in the right language

constexpr Language LANGUAGES[] = {English, Portuguese, Spanish,    Russian,    Turkish, ChineseSimplified,
                                  French,  Arabic,     Vietnamese, Indonesian, Polish,  German,
                                  Italian, Thai,       Korean};
// Runs parallel to LANGUAGES: the same index means the same language. The check below compares
// only the lengths, so a new pair must go in at the same place in both.
constexpr std::string_view TAGS[] = {"en", "pt", "es", "ru", "tr", "zh", "fr", "ar",
                                     "vi", "id", "pl", "de", "it", "th", "ko"};
static_assert(std::size(LANGUAGES) == std::size(TAGS));

// The two letters must be a whole word of the tag: en and en-GB are English, while est isn't
// Spanish.
Language DeviceLanguage() {
  const std::string& tag = Engine::Device::Info().Language;  // such as en-GB
  for (size_t i = 0; i < std::size(TAGS); ++i)
    if (tag.starts_with(TAGS[i]) && (tag.size() == 2 || !std::isalpha(tag[2]))) return LANGUAGES[i];
  return English;
}

// Stores nothing itself: until a choice is stored, the game follows the device. A stored number
// that isn't in LANGUAGES gives English.
Language StoredLanguage() {
  const IntPrefComponent& stored = PrefsManager::I().LanguageKey;
  const Language language = stored.HasKey() ? Language(stored.Get()) : DeviceLanguage();
  return std::ranges::find(LANGUAGES, language) != std::end(LANGUAGES) ? language : English;
}

// The result points into the map and lives only as long as it does. Null: neither edition has a
// text.
template <class T>
const T* ForEdition(const std::map<CloneId, T>& texts) {
  for (CloneId edition : {EDITION, OTHERWISE})
    if (auto found = texts.find(edition); found != texts.end()) return &found->second;
  return nullptr;
}

// The text in the first of these languages that has one. Null: none has.
const std::string* TextOf(const std::vector<DescriptionItem>& texts, std::initializer_list<Language> languages) {
  // The edition outranks the language: if EDITION has only English, that wins over the player's
  // own language under OTHERWISE. OTHERWISE gets its turn when EDITION is missing or has none of
  // the languages.
  for (CloneId edition : {EDITION, OTHERWISE})
    if (auto found = std::ranges::find(texts, edition, &DescriptionItem::CloneId); found != texts.end())
      for (Language language : languages)
        if (auto text = std::ranges::find(found->Descriptions, language, &LanguageItem::SystemLanguage);
            text != found->Descriptions.end())
          return &text->Description;
  return nullptr;
}

// Of each "[with fingers|with keys and mouse|with a pad]" the words for the device that is in use.
std::string InWordsOfDevice(const std::string& text) {
  if (text.find('[') == std::string::npos) return text;
  // Static, as building a regex is slow. Brackets without exactly two bars don't match and stay in
  // the text.
  static const std::regex choice(R"(\[([^|\]]*)\|([^|\]]*)\|([^|\]]*)\])");
  const Engine::InputDevice device = Engine::Input::ActiveDevice();
  return std::regex_replace(text, choice,
                            device == Engine::InputDevice::Touch      ? "$1"
                            : device == Engine::InputDevice::Keyboard ? "$2"
                                                                      : "$3");
}

// Reads one of the text files. The game can be played without it.
template <class Read>
auto ReadTexts(Read read) -> decltype(read()) {
  // A runtime_error ends here: it goes to the log, and the caller gets an empty collection, in
  // which lookups simply find nothing.
  try {
    return read();
  } catch (const std::runtime_error& error) {
    LogError(error.what());
    return {};
  }
}

}  // namespace

std::span<const Language> LocalizationController::AvailableLanguages() { return LANGUAGES; }

// _language has to be declared before _texts, since Load takes it and members are initialized in
// the order of their declaration. Tips, names and quests hold their languages side by side in one
// file, so they are read here and not on a change of language.
LocalizationController::LocalizationController(std::function<bool(std::string_view)> isWorldExist)
    : _isWorldExist(std::move(isWorldExist)), _language(StoredLanguage()), _texts(Load(_language)) {
  namespace Files = BinaryLocalizationSerialization;
  // Asks the loaded texts and not _language, as Load may have fallen back to English.
  Engine::SetTurkishCapitals(_texts.Language == Language::Turkish);
  if (_language != English) _english = Load(English);
  _tips = ReadTexts(Files::DeserializeTips);
  _worldNames = ReadTexts(Files::DeserializeWorldNames);
  _nickNames = ReadTexts(Files::DeserializeNickNames);
  // The quest file may be missing: checked beforehand, that leaves _quests empty without an error
  // in the log.
  if (!Engine::Resources::ReadFile(Files::GetBinarLocationByHeader(Files::QUESTELEMENTS)).empty())
    _quests = ReadTexts(Files::DeserializeQuests);
}

LocalizationController::Texts LocalizationController::Load(Language language) {
  namespace Files = BinaryLocalizationSerialization;
  // English skips this check, which ends the recursion. The result then names English as its
  // Language, while _language keeps the player's choice.
  if (language != English && Engine::Resources::ReadFile(Files::GetUiBinaryFileLocation(language)).empty())
    return Load(English);  // there are no texts in that language
  Texts texts{.Language = language};
  const UILocalizedCollection screens = ReadTexts([&] { return Files::DeserializeUIElements(language); });
  texts.Items = ReadTexts([&] { return Files::DeserializeItems(language); });

  for (const UILocalizedItem& element : screens.Elements) {
    const std::string* text = ForEdition(element.TextsByCloneId);
    const size_t id = size_t(element.Value);
    // Has to come before the resize: the element was read without a check, and a stray or negative
    // number would become a huge id.
    if (NameOf(element.Value).empty()) continue;
    // Remembered so that GetDescription can tell this case apart in its message.
    if (!text) texts.OfOtherEditions.insert(element.Value);
    if (!text) continue;
    if (texts.UI.size() <= id) texts.UI.resize(id + 1);
    if (!texts.UI[id].empty()) continue;  // the first one counts
    texts.UI[id] = *text;
    // Goes on behind the inserted name, so what was put in isn't searched again.
    for (size_t at = 0; (at = texts.UI[id].find(GAME_NAME_KEY, at)) != std::string::npos; at += GAME_NAME.size())
      texts.UI[id].replace(at, GAME_NAME_KEY.size(), GAME_NAME);
  }
  for (auto& [item, variants] : texts.Items.Items)
    for (auto& [decor, names] : variants)
      for (auto& [edition, name] : names.LocalizedTexts)
        if (name.ExtendedDescription.empty()) name.ExtendedDescription = ToString(item);
  return texts;
}

void LocalizationController::ChangeLanguage(Language newLang) {
  if (newLang == _language) return;
  PrefsManager::I().LanguageKey.Set(int(newLang));
  // Read back instead of taken from newLang, so a language outside LANGUAGES becomes English.
  _language = StoredLanguage();
  if (_language != English && !_english) _english = Load(English);
  _texts = Load(_language);
  Engine::SetTurkishCapitals(_texts.Language == Language::Turkish);
  // Comes last, because listeners read their texts anew and need the new tables and capitals.
  LanguageChanged.Raise();
}

// --- Screens

std::string LocalizationController::GetDescription(UIElement element, std::string_view context,
                                                   bool useEnglishFallback) const {
  const Texts& texts = Of(useEnglishFallback);
  const size_t id = size_t(element);
  // An empty entry is a gap left by the resize or an empty text in the file; both count as
  // missing.
  if (id < texts.UI.size() && !texts.UI[id].empty()) return InWordsOfDevice(texts.UI[id]);
  const bool isForeign = texts.OfOtherEditions.contains(element);
  LogError(FillText("UI Localized text is null{0}. UI element = {1} at {2} from {3} language.",
                    {isForeign ? " for CloneId." + ToString(OTHERWISE) : "", ToString(element),
                     context.empty() ? "null" : context, ToString(texts.Language)}));
  return "Not localized";
}

// --- Items

LocalizedItemText LocalizationController::GetLocalizedItemText(ItemId item, int decorId,
                                                               bool useEnglishFallback) const {
  const Texts& texts = Of(useEnglishFallback);
  // Furniture has one text whatever its decor, and the colors of rockets repeat: a decorId equal
  // to RocketColors is 0 again. Both steps must precede the search for the variant.
  if (item == ItemId::Furniture) decorId = 0;
  if (item == ItemId::Rocket) decorId %= Constants::RocketColors;
  auto variants = texts.Items.Items.find(item);
  if (variants == texts.Items.Items.end()) return {ToString(item), ToString(item)};

  auto variant = variants->second.find(uint8_t(decorId));
  // An unknown decorId takes the texts of decor 0. Only if that is missing too is the item
  // reported as not found.
  if (variant == variants->second.end()) variant = variants->second.find(0);
  const bool isKnown = variant != variants->second.end();
  if (const LocalizedItemText* text = isKnown ? ForEdition(variant->second.LocalizedTexts) : nullptr) return *text;
  LogError(FillText("No {0} itemId:{1}({2}) and decorId:{3} for {4} language.",
                    {isKnown ? ToString(OTHERWISE) + " CloneId found for" : "localized item found by", ToString(item),
                     int(item), isKnown ? int(variant->first) : decorId, ToString(texts.Language)}));
  return {ToString(item), ToString(item)};
}

std::string LocalizationController::GetDescription(ItemId item, int decorId, bool useEnglishFallback) const {
  return GetLocalizedItemText(item, decorId, useEnglishFallback).Description;
}

// Unless the player's language is Russian, the long text is English, even where the short one is
// in his own language.
std::string LocalizationController::GetExtendedDescription(ItemId item, int decorId, bool useEnglishFallback) const {
  // Long texts exist in two languages only.
  return GetLocalizedItemText(item, decorId, useEnglishFallback || _language != Russian).ExtendedDescription;
}

// --- Quests

std::string LocalizationController::GetQuestText(int questId,
                                                 const std::function<const Quest*(const QuestTexts&)>& choose) const {
  // The ends differ: an unknown quest, or one without a text in either language, is logged, while
  // a condition that doesn't exist gives an empty string silently. `choose` returns a pointer into
  // _quests, so the lists aren't copied.
  auto quest = std::ranges::find(_quests, questId, &QuestTexts::Id);
  const bool isKnown = quest != _quests.end();
  const Quest* texts = isKnown ? choose(*quest) : nullptr;
  if (isKnown && !texts) return {};  // it has no such condition
  if (const std::string* text = texts ? TextOf(*texts, {_language, English}) : nullptr) return InWordsOfDevice(*text);
  LogError("Localization Quest data null. Quest id = " + std::to_string(questId));
  return {};
}

std::string LocalizationController::GetQuestName(int questId) const {
  return GetQuestText(questId, [](const QuestTexts& quest) { return &quest.Name; });
}
std::string LocalizationController::GetQuestDescription(int questId) const {
  return GetQuestText(questId, [](const QuestTexts& quest) { return &quest.Description; });
}
std::string LocalizationController::GetQuestConditionDescription(int questId, int index) const {
  return GetQuestText(questId, [index](const QuestTexts& quest) {
    // The cast makes a negative index huge, so it is refused like one beyond the end; with two
    // conditions, 2 gives null.
    return size_t(index) < quest.Conditions.size() ? &quest.Conditions[size_t(index)] : nullptr;
  });
}

// Unlike GetQuestName, this logs nothing when the name is missing and leaves choices in brackets
// as they are.
std::string LocalizationController::GetQuestEnglishName(int questId) const {
  auto quest = std::ranges::find(_quests, questId, &QuestTexts::Id);
  const std::string* name = quest == _quests.end() ? nullptr : TextOf(quest->Name, {English});
  return name ? *name : std::string();
}

// --- Random texts

const LanguageDescription* LocalizationController::Find(const std::vector<LanguageDescription>& texts) const {
  // Looks for the player's language alone; GetTip then tries English, DrawName draws again.
  auto found = std::ranges::find(texts, _language, &LanguageDescription::Language);
  return found == texts.end() ? nullptr : &*found;
}

std::string LocalizationController::GetTip() {
  if (_tips.empty()) return {};
  const TipsData& tip = _tips[size_t(Core::RandomManager::Next(0, int(_tips.size())))];
  if (const LanguageDescription* text = Find(tip.Descriptions)) return text->Text;
  auto english = std::ranges::find(tip.Descriptions, English, &LanguageDescription::Language);
  if (english != tip.Descriptions.end()) return english->Text;
  LogError("Language Tips data null.");
  return {};
}

std::string LocalizationController::DrawName(const std::vector<RandomNames>& names) const {
  // The limit ends the search where few or no entries have the language, so the result can be
  // empty and the callers need a substitute.
  for (int i = 0; i < TRIES && !names.empty(); ++i) {
    const RandomNames& entry = names[size_t(Core::RandomManager::Next(0, int(names.size())))];
    if (const LanguageDescription* name = Find(entry.Names); name && !name->Text.empty()) return name->Text;
  }
  return {};
}

std::string LocalizationController::GetRandomNickName() {
  std::string name = DrawName(_nickNames);
  return name.empty() ? "Player" : name;
}

std::string LocalizationController::GetRandomWorldName() {
  std::string name = DrawName(_worldNames);
  return name.empty() ? GetNumberedWorldName() : name;
}

std::string LocalizationController::GetNumberedWorldName() const {
  const std::string name = GetDescription(UIElement::MyWorld, {}, false) + "_";
  // Takes the first free number from 0 up: with _0 and _1 in use, the name ends in _2.
  int number = 0;
  while (_isWorldExist(name + std::to_string(number))) ++number;
  return name + std::to_string(number);
}

}  // namespace Qel::Quarvo
