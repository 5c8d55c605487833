/*
 * Looks up whether a block id takes part in circuits, in a table built at compile time, and
 * converts between texts and UTF-8 bytes. UTF8Decode copies runs of well-formed characters, which
 * CharacterLength measures one by one, and puts U+FFFD in place of the rest. The tables are
 * constant, so nothing here needs a lock.
 */
#include "kitlo/Utils.h"

#include <array>

namespace Qel::KitloCore {

// One entry is one code point, not one byte: '₴' and U+2116 take three bytes each in UTF-8. No
// zero ends the list, so go by its size.
const char32_t ForbiddenChars::Chars[33] = {U'!', U'@', U'#',      U'$', U'%', U'^', U'&', U'*', U'(',  U')', U'+',
                                            U'=', U'|', U':',      U';', U'/', U'?', U'<', U'>', U',',  U'`', U'~',
                                            U'₴', U'"', U'\u2116', U'*', U'{', U'[', U']', U'}', U'\\', 0x1B, 0x16};

namespace {

// Rails are left out because the table below takes them from IsRail. An id of 256 or more would
// lie outside that table and stop the build.
constexpr ItemId REDSTONE_IDS[] = {ItemId::Dispenser,
                                   ItemId::Sticky_Piston,
                                   ItemId::Piston,
                                   ItemId::TNT,
                                   ItemId::Redstone,
                                   ItemId::Wooden_door,
                                   ItemId::Lever,
                                   ItemId::Stone_Pressure_Plate,
                                   ItemId::Iron_Door,
                                   ItemId::Wooden_Pressure_Plate,
                                   ItemId::Redstone_Torch_inactive,
                                   ItemId::Redstone_Torch_active,
                                   ItemId::Stone_Button,
                                   ItemId::Redstone_Repeater_inactive,
                                   ItemId::Redstone_Repeater_active,
                                   ItemId::Wooden_Trapdoor,
                                   ItemId::Oak_fence_gate,
                                   ItemId::Inactive_Redstone_Lamp,
                                   ItemId::Active_Redstone_Lamp,
                                   ItemId::Dropper,
                                   ItemId::Tripwire_Hook,
                                   ItemId::Wooden_Button,
                                   ItemId::Weighted_Pressure_Plate_Light,
                                   ItemId::Weighted_Pressure_Plate_Heavy,
                                   ItemId::Redstone_Comparator,
                                   ItemId::Daylight_Sensor,
                                   ItemId::Block_of_Redstone,
                                   ItemId::Hopper,
                                   ItemId::Iron_Trapdoor,
                                   ItemId::Spruce_fence_gate,
                                   ItemId::Birch_fence_gate,
                                   ItemId::Jungle_fence_gate,
                                   ItemId::Dark_Oak_fence_gate,
                                   ItemId::Acacia_fence_gate,
                                   ItemId::Piston_Extension,
                                   ItemId::Observer};

// With 256 entries, every uint8_t is a valid index, so IsRedstoneItemId needs no range check.
constexpr auto IS_REDSTONE = [] {
  std::array<bool, 256> table{};
  for (size_t id = 0; id < table.size(); ++id) table[id] = IsRail(ItemId(id));
  for (ItemId id : REDSTONE_IDS) table[static_cast<size_t>(id)] = true;
  return table;
}();

// The length of the character at the start of `bytes`; 0 when it is none, `bad` then being the bytes to replace.
size_t CharacterLength(std::span<const uint8_t> bytes, size_t& bad) {
  // `bytes` must not be empty.
  uint8_t first = bytes[0];
  if (first < 0x80) return 1;
  bad = 1;
  // 0x80 to 0xBF only continue a character, 0xC0 and 0xC1 could only open forms that are too long,
  // and from 0xF5 on the value would pass U+10FFFF.
  size_t length = first >= 0xC2 && first < 0xE0   ? 2
                  : first >= 0xE0 && first < 0xF0 ? 3
                  : first >= 0xF0 && first < 0xF5 ? 4
                                                  : 0;
  if (length == 0) return 0;
  // The second byte has a narrower range where the form would be too long, a surrogate or beyond U+10FFFF.
  uint8_t low = first == 0xE0 ? 0xA0 : first == 0xF0 ? 0x90 : 0x80;
  uint8_t high = first == 0xED ? 0x9F : first == 0xF4 ? 0x8F : 0xBF;
  // `bad` counts the bytes that fit so far, so a cut-off E2 82 is replaced as one piece of two
  // bytes. In E2 82 41 the 41 is not counted and is read afresh as 'A'. After the second byte the
  // usual range applies again.
  for (; bad < length; ++bad, low = 0x80, high = 0xBF) {
    if (bad == bytes.size() || bytes[bad] < low || bytes[bad] > high) return 0;
  }
  return length;
}

}  // namespace

bool Utils::IsRedstoneItemId(uint8_t itemId) { return IS_REDSTONE[itemId]; }

// Copies the bytes unchecked: the text is taken to be UTF-8 already.
std::vector<uint8_t> Utils::UTF8Encode(std::string_view text) { return {text.begin(), text.end()}; }

std::string Utils::UTF8Decode(std::span<const uint8_t> bytes) {
  std::string text;
  // Only a first guess: U+FFFD takes three bytes, so a single bad byte makes the text longer than
  // the input.
  text.reserve(bytes.size());
  while (!bytes.empty()) {
    size_t good = 0, bad = 0;
    while (good < bytes.size()) {
      size_t length = CharacterLength(bytes.subspan(good), bad);
      if (length == 0) break;
      good += length;
      // A longer character leaves its length in `bad`. Without the reset, a text ending in one
      // would gain a false U+FFFD and step past the end.
      bad = 0;
    }
    text.append(reinterpret_cast<const char*>(bytes.data()), good);
    if (bad > 0) text += "\uFFFD";
    // At least one of the two is above 0 here, so the loop ends. 41 FF 42 takes two rounds: 'A'
    // and a U+FFFD, then 'B'.
    bytes = bytes.subspan(good + bad);
  }
  return text;
}

}  // namespace Qel::KitloCore
