// Numbers with seven bits in each byte, the lowest first, and texts that begin with their length as such a number.
// Files of older versions have them.
#pragma once

#include <string>
#include <string_view>

#include "kitlo/bytes/ByteReader.h"
#include "kitlo/bytes/ByteWriter.h"

namespace Qel::Quarvo {

uint64_t ReadPackedNumber(KitloCore::ByteReader& in);  // throws RecordError
std::string ReadPackedText(KitloCore::ByteReader& in);
void WritePackedNumber(KitloCore::ByteWriter& out, uint64_t number);
void WritePackedText(KitloCore::ByteWriter& out, std::string_view text);

}  // namespace Qel::Quarvo
