/*
 * Turns unsigned numbers into groups of seven bits and back, where a set high bit announces
 * another byte.
 */
#include "helpers/io/PackedNumbers.h"

#include <algorithm>

namespace Qel::Quarvo {

uint64_t ReadPackedNumber(KitloCore::ByteReader& in) {
  uint64_t number = 0;
  for (int shift = 0; shift < 64; shift += 7) {
    const auto byte = in.Read<uint8_t>();
    number |= uint64_t(byte & 127) << shift;
    if (byte < 128) return number;
  }
  throw KitloCore::RecordError("A number is too long");
}

std::string ReadPackedText(KitloCore::ByteReader& in) {
  // A length beyond INT64_MAX is capped first, as the cast would make it negative.
  return in.ReadText(in.CheckCount(int64_t(std::min<uint64_t>(ReadPackedNumber(in), INT64_MAX)), 1));
}

void WritePackedNumber(KitloCore::ByteWriter& out, uint64_t number) {
  // 300 goes out as 172, its low seven bits 44 plus 128, and then as 2, which is 300 >> 7.
  for (; number > 127; number >>= 7) out.Write(uint8_t(number | 128));
  out.Write(uint8_t(number));
}

void WritePackedText(KitloCore::ByteWriter& out, std::string_view text) {
  WritePackedNumber(out, text.size());
  out.WriteText(text);
}

}  // namespace Qel::Quarvo
