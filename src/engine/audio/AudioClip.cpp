#include "engine/audio/AudioClip.h"

#include <cstdint>
#include <stdexcept>
#include <string_view>

namespace Qel::Engine {
namespace {

uint64_t Number(std::string_view bytes, size_t at, int length) {  // little-endian
  uint64_t value = 0;
  for (int i = length; i-- > 0;) value = value << 8 | uint8_t(bytes[at + size_t(i)]);
  return value;
}

// The length of an Ogg file in seconds. Its last page says how many samples there are, its first packet how many a
// second has.
float ReadLength(const std::vector<std::byte>& file) {
  const std::string_view bytes(reinterpret_cast<const char*>(file.data()), file.size());
  const size_t head = bytes.substr(0, 64).find("\x01vorbis"), last = bytes.rfind("OggS");
  if (!bytes.starts_with("OggS") || head == bytes.npos || bytes.size() < head + 16 || bytes.size() < last + 14)
    throw std::runtime_error("this is no Ogg Vorbis file");
  const uint64_t rate = Number(bytes, head + 12, 4), samples = Number(bytes, last + 6, 8);
  if (rate == 0 || samples == 0 || samples / rate > 3600) throw std::runtime_error("its length cannot be right");
  return float(double(samples) / double(rate));
}

}  // namespace

AudioClip::AudioClip(std::string name, std::vector<std::byte> ogg)
    : Name(std::move(name)),
      File(std::make_shared<const std::vector<std::byte>>(std::move(ogg))),
      Length(ReadLength(*File)) {}

}  // namespace Qel::Engine
