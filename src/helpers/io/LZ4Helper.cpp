#include "helpers/io/LZ4Helper.h"

#include <lz4.h>

#include <array>
#include <istream>
#include <ostream>
#include <stdexcept>

namespace Qel::Quarvo::LZ4Helper {

size_t EncodeBytes(std::span<std::byte> output, std::span<const std::byte> input) {
  int length = input.size() > LZ4_MAX_INPUT_SIZE
                   ? 0
                   : LZ4_compress_default(reinterpret_cast<const char*>(input.data()),
                                          reinterpret_cast<char*>(output.data()), static_cast<int>(input.size()),
                                          static_cast<int>(std::min<size_t>(output.size(), INT32_MAX)));
  if (length <= 0) throw std::runtime_error("The data could not be compressed");
  return static_cast<size_t>(length);
}

void DecodeBytes(std::span<const std::byte> block, std::span<std::byte> output) {
  bool isPossible = block.size() <= INT32_MAX && output.size() <= INT32_MAX;
  if (!isPossible || LZ4_decompress_safe(reinterpret_cast<const char*>(block.data()),
                                         reinterpret_cast<char*>(output.data()), static_cast<int>(block.size()),
                                         static_cast<int>(output.size())) != static_cast<int>(output.size()))
    throw std::runtime_error("The compressed data is damaged");
}

void CopyStream(std::istream& input, std::ostream& output) {
  std::array<char, 1024> buffer;
  do {
    input.read(buffer.data(), buffer.size());
    output.write(buffer.data(), input.gcount());
  } while (input && output);
  if (input.bad() || !input.eof() || !output) throw std::runtime_error("The stream could not be copied to its end");
}

}  // namespace Qel::Quarvo::LZ4Helper
