// Raw LZ4 blocks, as blueprint files hold them, and what copies their streams; JSON objects packed by LZ4. Any thread.
#pragma once

#include <cstddef>
#include <iosfwd>
#include <span>
#include <vector>

#include "helpers/io/JsonBytes.h"

namespace Qel::Quarvo::LZ4Helper {

constexpr size_t Bound(size_t inputLength) {
  return inputLength + inputLength / 255 + 16;
}  // an LZ4 block is never longer

// Returns the length of the block. The output needs room for the bound of the input.
size_t EncodeBytes(std::span<std::byte> output, std::span<const std::byte> input);
// Unpacks a block, which must fill the whole output. Throws std::runtime_error when it is damaged or of another size.
void DecodeBytes(std::span<const std::byte> block, std::span<std::byte> output);
// A block behind its lengths, unpacked and packed (int32, low byte first). Data that would not shrink stays as it is.
std::vector<std::byte> Wrap(const JObject& object);
JObject Unwrap(std::span<const std::byte> wrapped);  // throws like DecodeBytes
std::vector<std::byte> WrapInternal(std::span<const std::byte> data);
std::vector<std::byte> UnwrapInternal(std::span<const std::byte> wrapped);
// An object as an LZ4 frame of blocks of 1 MB, which other programs can read.
std::vector<std::byte> CompressJObject(const JObject& object);
JObject DecompressJObject(std::span<const std::byte> packed);  // throws like DecodeBytes
// Copies what is left of the input. Throws std::runtime_error when either side fails.
void CopyStream(std::istream& input, std::ostream& output);

}  // namespace Qel::Quarvo::LZ4Helper
