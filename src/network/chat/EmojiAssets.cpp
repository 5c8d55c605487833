/*
 * Keeps a table of emoji, converts it from and to JSON, and puts sprite tags in place of the
 * shortcuts in typed text. LoadEmojis parses the stored table with Read and keeps the entries
 * whose picture is in the sprite sheet. TagsOf turns such a table into pairs of shortcut and tag,
 * which WithFaces then looks for in a message. The pairs keep the table's order, which decides
 * between shortcuts that fit at the same place.
 */
#include "network/chat/EmojiAssets.h"

#include <algorithm>
#include <nlohmann/json.hpp>
#include <stdexcept>

#include "core/DebugQel.h"
#include "engine/assets/Resources.h"
#include "engine/gfx/Sprite.h"
#include "engine/platform/Files.h"
#include "engine/text/TextLayout.h"

namespace Qel::Quarvo {

namespace {

using KitloCore::Emoji;

Emoji MakeEmoji(std::string key, std::vector<std::string> shortcuts, std::string resource) {
  return {std::move(key), std::make_shared<const std::vector<std::string>>(std::move(shortcuts)), std::move(resource)};
}

// The first pair with a given key wins, and later ones are dropped. A sorted map would lose the
// table's order, on which WithFaces depends.
void AddPair(EmojiAssets::Pairs& pairs, const std::string& first, const std::string& second) {
  if (std::ranges::find(pairs, first, &EmojiAssets::Pairs::value_type::first) == pairs.end())
    pairs.emplace_back(first, second);
}

}  // namespace

EmojiAssets EmojiAssets::Create() {
  return {{
      MakeEmoji(":blushing:", {":3", ":-3"}, "EmojiOne_0"),
      MakeEmoji(":cheeky:", {":P", ":-P"}, "EmojiOne_1"),
      MakeEmoji(":hearteyes:", {":x"}, "EmojiOne_2"),
      MakeEmoji(":cool:", {"8)", ":8-)"}, "EmojiOne_3"),
      MakeEmoji(":laugh:", {":D", ":-D"}, "EmojiOne_4"),
      MakeEmoji(":rofl:", {"=)"}, "EmojiOne_5"),
      MakeEmoji(":xd:", {"xD"}, "EmojiOne_6"),
      MakeEmoji(":laugh2:", {"=]"}, "EmojiOne_7"),
      MakeEmoji(":laugh3:", {":')", ":-')"}, "EmojiOne_9"),
      MakeEmoji(":frown:", {":<"}, "EmojiOne_10"),
      MakeEmoji(":wink:", {";)", ";-)"}, "EmojiOne_11"),
      MakeEmoji(":kiss:", {":*"}, "EmojiOne_12"),
      MakeEmoji(":xd2:", {"XD"}, "EmojiOne_13"),
      MakeEmoji(":smile:", {":)", ":-)"}, "EmojiOne_14"),
      MakeEmoji(":sad:", {":(", ":-("}, "EmojiOne_15"),
  }};
}

// Malformed JSON, a missing key or a value of the wrong type throws, so one bad entry rejects the
// whole table.
EmojiAssets EmojiAssets::Read(std::string_view text) {
  EmojiAssets assets;
  const nlohmann::json table = nlohmann::json::parse(text);
  for (const nlohmann::json& emoji : table.at("Emojis"))
    assets.Emojis.push_back(
        MakeEmoji(emoji.at("Key"), emoji.at("Shortcuts").get<std::vector<std::string>>(), emoji.at("ResourceId")));
  return assets;
}

std::string EmojiAssets::Print() const {
  // Starts as an array, so that a table without emoji prints [] and not null. The ordered type
  // keeps the keys in the sequence written here; plain json would sort them.
  nlohmann::ordered_json list = nlohmann::ordered_json::array();
  for (const Emoji& emoji : Emojis)
    list.push_back({{"Key", emoji.Key()}, {"Shortcuts", *emoji.Shortcuts()}, {"ResourceId", emoji.ResourceId()}});
  return nlohmann::ordered_json{{"Emojis", list}}.dump(2) + "\n";
}

EmojiAssets::Pairs EmojiAssets::ToShortcutResourceDictionary() const {
  Pairs pairs;
  for (const Emoji& emoji : Emojis)
    for (const std::string& shortcut : *emoji.Shortcuts()) AddPair(pairs, shortcut, emoji.ResourceId());
  return pairs;
}

EmojiAssets::Pairs EmojiAssets::ToResourceShortcutDictionary() const {
  Pairs pairs;
  for (const Emoji& emoji : Emojis)
    if (!emoji.Shortcuts()->empty()) AddPair(pairs, emoji.ResourceId(), emoji.Shortcuts()->front());
  return pairs;
}

EmojiAssets LoadEmojis() try {
  const auto sheet = Engine::Resources::Find<Engine::SpriteAtlas>("Emoji/EmojiOne");
  if (!sheet) throw std::runtime_error("Can't find emoji!");
  const auto text = Engine::Resources::Find<Engine::Bytes>("Emoji/Emoji");
  if (!text) throw std::runtime_error("Can't find the shortcuts of emoji");
  EmojiAssets assets = EmojiAssets::Read({reinterpret_cast<const char*>(text->data()), text->size()});
  // A missing picture costs only that face, while an exception costs the whole table.
  std::erase_if(assets.Emojis, [&](const Emoji& emoji) {
    if (sheet->Find(emoji.ResourceId())) return false;
    Core::DebugQel::LogError("Can't find resource for emoji " + emoji.ResourceId());
    return true;
  });
  return assets;
} catch (const std::exception& error) {
  Core::DebugQel::LogException(error);
  return {};
}

EmojiAssets::Pairs TagsOf(const EmojiAssets& assets) {
  EmojiAssets::Pairs tags = assets.ToShortcutResourceDictionary();
  for (auto& [shortcut, resource] : tags) {
    // "EmojiOne_14" becomes "14" and then "<sprite=14>". A name without the prefix goes into the
    // tag whole.
    if (resource.starts_with(EmojiAssets::EMOJI_PREFIX)) resource.erase(0, EmojiAssets::EMOJI_PREFIX.size());
    resource = "<sprite=" + resource + ">";
  }
  return tags;
}

// Goes through the text only once, so that a tag is never taken for another shortcut.
std::string WithFaces(std::string_view typed, const EmojiAssets::Pairs& tags) {
  std::string rich;
  size_t plain = 0, at = 0;
  while (at < typed.size()) {
    // Takes the first pair that fits, not the longest. An empty shortcut would fit everywhere
    // without moving `at`, and the loop would never end.
    const auto tag = std::ranges::find_if(
        tags, [&](const auto& pair) { return !pair.first.empty() && typed.substr(at).starts_with(pair.first); });
    if (tag == tags.end()) {
      ++at;
      continue;
    }
    // In "hi :)" the shortcut is found at 3: "hi " goes through PlainInRichText, the tag is added
    // unchanged, and `plain` and `at` become 5.
    rich += Engine::PlainInRichText(typed.substr(plain, at - plain)) + tag->second;
    plain = at += tag->first.size();
  }
  return rich + Engine::PlainInRichText(typed.substr(plain));
}

}  // namespace Qel::Quarvo
