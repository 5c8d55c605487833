// The faces of the chat, and what one types for them: the text resource "Emoji/Emoji", which contentc writes. Plain
// data.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "kitlo/records/Emoji.h"

namespace Qel::Quarvo {

struct EmojiAssets {
  static constexpr std::string_view PREFIX = "EmojiOne_";          // of a resource; the number of its face follows
  using Pairs = std::vector<std::pair<std::string, std::string>>;  // in the order of the table, each first value once

  std::vector<KitloCore::Emoji> Emojis;

  static EmojiAssets Create();
  static EmojiAssets Read(std::string_view text);  // throws when it is damaged
  std::string Print() const;

  Pairs ToShortcutResourceDictionary() const;
  Pairs ToResourceShortcutDictionary() const;  // with the first shortcut of each
};

// Those that can be drawn. Without their table or pictures, an error line and none. Main thread.
EmojiAssets LoadEmojis();

EmojiAssets::Pairs TagsOf(const EmojiAssets& assets);  // shortcut, "<sprite=N>"

// Rich text that shows what somebody has typed, with a face for each shortcut.
std::string WithFaces(std::string_view typed, const EmojiAssets::Pairs& tags);

}  // namespace Qel::Quarvo
