// Writes the stores of older builds for tests; the game only reads them.
#pragma once

#include <vector>

#include "kitlo/bytes/ByteWriter.h"
#include "native/Packer.h"

namespace Qel::Quarvo {

struct LegacySection {
  int32_t Type;
  std::vector<uint8_t> Bytes;
};

inline std::vector<uint8_t> MakeLegacyStore(const std::vector<LegacySection>& sections) {
  ByteWriter out;
  out(int32_t(0x51524353), uint8_t(1), int32_t(sections.size()));
  for (const LegacySection& section : sections) {
    std::vector<std::byte> packed;
    Native::PackBytes(std::as_bytes(std::span(section.Bytes)), packed);
    out(section.Type, int32_t(section.Bytes.size()), int32_t(packed.size()));
    out.WriteBytes({reinterpret_cast<const uint8_t*>(packed.data()), packed.size()});
  }
  return out.Take();
}

}  // namespace Qel::Quarvo
