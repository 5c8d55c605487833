// Small rules that many folders share.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "kitlo/enums/ItemId.h"
#include "kitlo/enums/WorldTypes.h"

namespace Qel::KitloCore {
inline namespace Utils {

constexpr bool IsRail(ItemId id) {
  return id == ItemId::Rail || id == ItemId::Powered_Rail || id == ItemId::Detector_Rail ||
         id == ItemId::Activator_Rail;
}
bool IsRedstoneItemId(uint8_t itemId);  // blocks that take part in circuits
constexpr bool IsSurvival(GameType type) { return type == GameType::Survival; }
constexpr bool IsMinigameWorld(MultiplayerType type) {
  return type == MultiplayerType::SnowballFight || type == MultiplayerType::EggWars ||
         type == MultiplayerType::BedWars || type == MultiplayerType::SkyWars || type == MultiplayerType::WeaponFight;
}

// Two numbers as one key: left in the high half.
constexpr int64_t MakeLong(int32_t left, int32_t right) {
  return static_cast<int64_t>(static_cast<uint64_t>(static_cast<uint32_t>(left)) << 32 | static_cast<uint32_t>(right));
}
constexpr std::pair<int32_t, int32_t> LongToDoubleInt(int64_t value) {
  return {static_cast<int32_t>(value >> 32), static_cast<int32_t>(value)};
}

std::vector<uint8_t> UTF8Encode(std::string_view text);
std::string UTF8Decode(std::span<const uint8_t> bytes);  // what is no UTF-8 becomes U+FFFD

}  // namespace Utils

namespace ForbiddenChars {
extern const char32_t Chars[33];  // may not stand in names that players choose
}

}  // namespace Qel::KitloCore
