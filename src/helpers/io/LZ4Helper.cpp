/*
 * Packs data with LZ4 in three forms. EncodeBytes and DecodeBytes handle bare blocks, whose
 * unpacked size the caller must know. Wrap and Unwrap put both lengths in front of the block, and
 * CompressJObject and DecompressJObject use LZ4's own frame format, so data has to be read by the
 * counterpart of what wrote it. CopyStream stands apart and copies streams unpacked.
 */
#include "helpers/io/LZ4Helper.h"

#include <lz4.h>
#include <lz4frame.h>

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstring>
#include <istream>
#include <memory>
#include <nlohmann/json.hpp>
#include <ostream>
#include <stdexcept>
#include <utility>

#include "helpers/io/GZipHelper.h"

namespace Qel::Quarvo::LZ4Helper {

// Returns how much of the output was filled. An input too large for LZ4 and an output too small
// for the result both end up as length 0 and throw.
size_t EncodeBytes(std::span<std::byte> output, std::span<const std::byte> input) {
  int length = input.size() > LZ4_MAX_INPUT_SIZE
                   ? 0
                   : LZ4_compress_default(reinterpret_cast<const char*>(input.data()),
                                          reinterpret_cast<char*>(output.data()), static_cast<int>(input.size()),
                                          static_cast<int>(std::min<size_t>(output.size(), INT32_MAX)));
  if (length <= 0) throw std::runtime_error("The data could not be compressed");
  return static_cast<size_t>(length);
}

// The output must have exactly the unpacked size: a block that yields fewer bytes is refused like
// a broken one.
void DecodeBytes(std::span<const std::byte> block, std::span<std::byte> output) {
  bool isPossible = block.size() <= INT32_MAX && output.size() <= INT32_MAX;
  if (!isPossible || LZ4_decompress_safe(reinterpret_cast<const char*>(block.data()),
                                         reinterpret_cast<char*>(output.data()), static_cast<int>(block.size()),
                                         static_cast<int>(output.size())) != static_cast<int>(output.size()))
    throw std::runtime_error("The compressed data is damaged");
}

namespace {

// The header of wrapped data: the unpacked length, then the length of what follows. Equal lengths
// mean that the data follows unpacked.
struct Lengths {
  int32_t Data, Block;
};

}  // namespace

std::vector<std::byte> Wrap(const JObject& object) { return WrapInternal(ToBytes(object)); }
JObject Unwrap(std::span<const std::byte> wrapped) { return ToJObject(UnwrapInternal(wrapped)); }

std::vector<std::byte> WrapInternal(std::span<const std::byte> data) {
  if (data.size() > LZ4_MAX_INPUT_SIZE) throw std::runtime_error("The data could not be compressed");
  const int length = static_cast<int>(data.size());
  // Room for the worst case, in which the data is stored as it is.
  std::vector<std::byte> wrapped(sizeof(Lengths) + data.size());
  std::byte* const block = wrapped.data() + sizeof(Lengths);
  // The limit of length - 1 makes LZ4 fail unless it saves at least a byte, which keeps equal
  // lengths free to mark unpacked data. 1000 bytes that do not shrink are stored as {1000, 1000}
  // and take 1008 with the header.
  int packed = length < 2 ? 0
                          : LZ4_compress_default(reinterpret_cast<const char*>(data.data()),
                                                 reinterpret_cast<char*>(block), length, length - 1);
  if (packed <= 0) {
    packed = length;
    std::ranges::copy(data, block);
  }
  const Lengths lengths{length, packed};
  std::memcpy(wrapped.data(), &lengths, sizeof lengths);
  wrapped.resize(sizeof lengths + static_cast<size_t>(packed));
  return wrapped;
}

std::vector<std::byte> UnwrapInternal(std::span<const std::byte> wrapped) {
  // Input shorter than the header leaves both lengths 0 and then fails the size check, which
  // expects 8 bytes for them.
  Lengths lengths{};
  if (wrapped.size() >= sizeof lengths) std::memcpy(&lengths, wrapped.data(), sizeof lengths);
  // No block unpacks to more than 255 times its length.
  if (!std::cmp_equal(wrapped.size(), int64_t{lengths.Block} + int64_t{sizeof lengths}) ||
      lengths.Data < lengths.Block || lengths.Data / 255 > lengths.Block)
    throw std::runtime_error("The compressed data is damaged");
  const auto block = wrapped.subspan(sizeof lengths);
  if (lengths.Data == lengths.Block) return {block.begin(), block.end()};
  // The checks above bound this allocation by the real size of the block: 10 bytes may claim up to
  // 2804, as 2804 / 255 is 10, but not 2805.
  std::vector<std::byte> data(static_cast<size_t>(lengths.Data));
  DecodeBytes(block, data);
  return data;
}

std::vector<std::byte> CompressJObject(const JObject& object) {
  const std::vector<std::byte> text = ToBytes(object);
  LZ4F_preferences_t options{};
  options.frameInfo.blockSizeID = LZ4F_max1MB;
  // The bound holds for these options, so the same ones must go to the compressing call.
  std::vector<std::byte> packed(LZ4F_compressFrameBound(text.size(), &options));
  const size_t length = LZ4F_compressFrame(packed.data(), packed.size(), text.data(), text.size(), &options);
  if (LZ4F_isError(length)) throw std::runtime_error("The data could not be compressed");
  packed.resize(length);
  return packed;
}

JObject DecompressJObject(std::span<const std::byte> packed) {
  LZ4F_dctx* made = nullptr;
  LZ4F_createDecompressionContext(&made, LZ4F_VERSION);
  const std::unique_ptr<LZ4F_dctx, decltype(&LZ4F_freeDecompressionContext)> context(made,
                                                                                     &LZ4F_freeDecompressionContext);
  std::vector<std::byte> text, part(1 << 16);
  // Starts at 1 just to enter the loop; afterwards it is LZ4's hint of how much input it still
  // expects.
  for (size_t wanted = 1; wanted > 0;) {  // 0 at the end of the frame
    // Both go in as the space and input available and come back as the amounts used.
    size_t written = part.size(), read = packed.size();
    wanted = LZ4F_decompress(made, part.data(), &written, packed.data(), &read, nullptr);
    // A round that neither reads nor writes means the input ended before the frame did; without
    // this test the loop would not end. The size is tested before the part is added, so the text
    // can pass the limit by one part at most.
    if (LZ4F_isError(wanted) || (wanted > 0 && written == 0 && read == 0) || text.size() > GZipHelper::MAX_UNPACKED)
      throw std::runtime_error("The compressed data is damaged");
    text.insert(text.end(), part.begin(), part.begin() + static_cast<std::ptrdiff_t>(written));
    packed = packed.subspan(read);
  }
  return ToJObject(text);
}

void CopyStream(std::istream& input, std::ostream& output) {
  std::array<char, 1024> buffer;
  do {
    input.read(buffer.data(), buffer.size());
    // Written before the streams are tested, because the last read usually comes up short and sets
    // the fail bit although it delivered bytes.
    output.write(buffer.data(), input.gcount());
  } while (input && output);
  // Reaching the end sets fail as well as eof, so fail alone proves no error; a missing eof does.
  if (input.bad() || !input.eof() || !output) throw std::runtime_error("The stream could not be copied to its end");
}

}  // namespace Qel::Quarvo::LZ4Helper
