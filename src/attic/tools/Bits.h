// Bits and half bytes. Pure; any thread.
#pragma once

#include <cstdint>
#include <span>

namespace Qel::Quarvo {

constexpr bool GetBit(uint8_t byte, int pos) { return byte >> (pos & 31) & 1; }
constexpr void SetBit(uint8_t& byte, int pos, bool value) {
  auto mask = static_cast<uint8_t>(uint32_t{1} << (pos & 31));
  byte = static_cast<uint8_t>(value ? byte | mask : byte & ~mask);
}

// Two values in one byte: the even one high, the odd one low. Write the even one first, it clears the other.
constexpr uint8_t CodeByte(std::span<const uint8_t> bytes, int index, uint8_t value) {
  return static_cast<uint8_t>(index % 2 ? value | bytes[index / 2] : value << 4);
}
constexpr uint8_t DecodeByte(uint8_t byte, int index) { return index % 2 ? byte & 15 : byte >> 4; }

}  // namespace Qel::Quarvo
