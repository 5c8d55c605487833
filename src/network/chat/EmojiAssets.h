// The emoji of the chat, and the shortcuts that players type for them. They come from the text resource "Emoji/Emoji",
// which contentc writes. Plain data.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "kitlo/records/Emoji.h"

namespace Qel::Quarvo {

struct EmojiAssets {
  static constexpr std::string_view EMOJI_PREFIX = "EmojiOne_";    // of a face's name; its number follows
  using Pairs = std::vector<std::pair<std::string, std::string>>;  // in the table's order; no first value twice

  std::vector<KitloCore::Emoji> Emojis;

  static EmojiAssets Create();
  static EmojiAssets Read(std::string_view text);  // throws when it is damaged
  std::string Print() const;

  Pairs ToShortcutResourceDictionary() const;
  Pairs ToResourceShortcutDictionary() const;  // with the first shortcut of each face
};

// Reads all emoji that can be drawn. If their table or pictures are missing, logs an error and returns none. Main
// thread.
EmojiAssets LoadEmojis();

EmojiAssets::Pairs TagsOf(const EmojiAssets& assets);  // shortcuts with their tags "<sprite=N>"

// Turns typed text into rich text, with a face for each shortcut.
std::string WithFaces(std::string_view typed, const EmojiAssets::Pairs& tags);

}  // namespace Qel::Quarvo
