/*
 * Converts between ids and codes through the position of each character in SYMBOLS; changing their
 * order would change the meaning of codes already handed out.
 */
#include "helpers/game/PlayerCodes.h"

#include <stdexcept>

namespace Qel::Quarvo {

namespace {

constexpr std::string_view SYMBOLS = "abcdefghijklmnopqrstuvwxyz0123456789";
constexpr uint64_t RADIX = SYMBOLS.size();
constexpr size_t CUSTOMER_KEY_LENGTH = 6;

}  // namespace

int ToInt(char c) {
  const size_t digit = SYMBOLS.find(c);
  return digit == std::string_view::npos ? -1 : static_cast<int>(digit);
}

char ToChar(int64_t n) {
  if (n < 0 || n >= std::ssize(SYMBOLS)) throw std::out_of_range("n");
  return SYMBOLS[static_cast<size_t>(n)];
}

std::optional<int64_t> CodePlayerId(std::string_view key) {
  uint64_t id = 0;
  // Starts at the last character, the highest digit: "ab" is 1 * 36 + 0 = 36.
  for (size_t i = key.size(); i-- > 0;) {
    const int digit = ToInt(key[i]);
    if (digit < 0) return std::nullopt;
    id = id * RADIX + static_cast<uint64_t>(digit);
  }
  return static_cast<int64_t>(id);
}

std::string DecodePlayerId(int64_t id) {
  std::string key;
  if (id < 0) return key;
  // Pads with a, the digit 0, so 36 becomes "abaaaa" and still reads back as 36.
  for (auto rest = static_cast<uint64_t>(id); rest > 0 || key.size() < CUSTOMER_KEY_LENGTH; rest /= RADIX)
    key += ToChar(static_cast<int64_t>(rest % RADIX));
  return key;
}

}  // namespace Qel::Quarvo
