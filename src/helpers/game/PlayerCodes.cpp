#include "helpers/game/PlayerCodes.h"

namespace Qel::Quarvo {

namespace {

constexpr std::string_view SYMBOLS = "abcdefghijklmnopqrstuvwxyz0123456789";
constexpr uint64_t RADIX = 36;
constexpr size_t CUSTOMER_KEY_LENGTH = 6;

}  // namespace

std::optional<int64_t> CodePlayerId(std::string_view key) {
  uint64_t id = 0;
  for (size_t i = key.size(); i-- > 0;) {
    size_t digit = SYMBOLS.find(key[i]);
    if (digit == std::string_view::npos) return std::nullopt;
    id = id * RADIX + digit;
  }
  return static_cast<int64_t>(id);
}

std::string DecodePlayerId(int64_t id) {
  std::string key;
  if (id < 0) return key;
  for (auto rest = static_cast<uint64_t>(id); rest > 0 || key.size() < CUSTOMER_KEY_LENGTH; rest /= RADIX)
    key += SYMBOLS[rest % RADIX];
  return key;
}

}  // namespace Qel::Quarvo
