/*
 * Checks the byte layouts of colours, blocks, integers and packed byte runs by writing known
 * values and reading them back. The tests share no state: each builds its own buffers, makes the
 * round trip, then steps just past a limit and expects an exception. The expected messages tell a
 * source that is too short from a destination that is too small.
 */
#include <gmock/gmock.h>

#include "attic/tools/ByteConverterExtensions.h"
#include "attic/tools/UnsafeSerializerExtensions.h"
#include "persistence/columns/BlocksSerializerExtensions.h"

namespace Qel::Quarvo {
namespace {

using namespace ByteConverterExtensions;
using namespace UnsafeSerializerExtensions;
using testing::HasSubstr;
using testing::ThrowsMessage;

TEST(RecordBytes, AColourIsFourFloats) {
  const Engine::Color red(1, 0, 0, 0.5f);
  // 1.0f is 0x3F800000 and 0.5f is 0x3F000000; with the lowest byte first they become 00 00 80 3F
  // and 00 00 00 3F.
  const std::vector<uint8_t> form{0, 0, 0x80, 0x3F, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0x3F};
  KitloCore::ByteWriter out;
  EXPECT_EQ(SerializeColor(out, red), 16);
  EXPECT_EQ(out.Take(), form);
  // Offset 4 just fits, as 4 + 16 = 20, while offset 5 would need 21 bytes.
  std::vector<uint8_t> bytes(20);
  EXPECT_EQ(SerializeColor(bytes, 4, red), 16);
  EXPECT_EQ(std::vector<uint8_t>(bytes.begin() + 4, bytes.end()), form);
  Engine::Color read;
  EXPECT_EQ(DeserializeColor(bytes, 4, read), 16);
  EXPECT_EQ(read, red);
  EXPECT_THROW(SerializeColor(bytes, 5, red), std::out_of_range);
  EXPECT_THROW(DeserializeColor(bytes, 5, read), std::out_of_range);
}

TEST(RecordBytes, ArraysAreCopiedWholeOrNotAtAll) {
  const std::vector<Native::BlockData> blocks(4, Native::BlockData::FromBytes({1, 2, 3, 4, 5, 6, 7, 8}));
  std::vector<uint8_t> bytes(GetBlocksArraySize(blocks.size()));
  // Four blocks of 8 bytes from offset 1 would end at 33, past the 32 there are. The size has to
  // be checked before the first byte is copied, or the zeros expected below would be gone.
  EXPECT_THAT([&] { CopyFromBlocksArray(blocks, bytes, 1); },
              ThrowsMessage<std::out_of_range>(HasSubstr("destination: Not enough size for copying data")));
  EXPECT_THAT(bytes, testing::Each(0));
  CopyFromBlocksArray(blocks, bytes, 0);
  std::vector<Native::BlockData> read(4);
  // 24 bytes from offset 8 are three blocks, so the fourth element keeps its default.
  CopyArrayToBlocks(bytes, read, 8, 24);
  EXPECT_EQ(read, (std::vector<Native::BlockData>{blocks[0], blocks[0], blocks[0], {}}));

  const std::vector<int32_t> numbers{-2, 0x01020304};
  CopyFromInt32ToArray(numbers, bytes, 1);
  EXPECT_THAT(std::span(bytes).subspan(1, 8), testing::ElementsAre(0xFE, 0xFF, 0xFF, 0xFF, 4, 3, 2, 1));
  std::vector<int32_t> back(2);
  CopyArrayToInt32(bytes, back, 1, 8);
  EXPECT_EQ(back, numbers);
  // 12 bytes are three integers, one more than the target holds.
  EXPECT_THAT([&] { CopyArrayToInt32(bytes, back, 0, 12); },
              ThrowsMessage<std::out_of_range>(HasSubstr("destination: Not enough size for copying data")));
  // 25 + 8 = 33, one byte past the end of the source.
  EXPECT_THAT([&] { CopyArrayToInt32(bytes, back, 25, 8); },
              ThrowsMessage<std::out_of_range>(HasSubstr("source: Not enough size of source array")));
  EXPECT_EQ(back, numbers);
}

TEST(RecordBytes, PackedBytesSayHowManyTheyAre) {
  std::vector<std::byte> bytes(3000, std::byte(7)), read(3000);
  bytes[2000] = std::byte(1);
  KitloCore::ByteWriter out;
  BlocksSerializerExtensions::SerializeBytes(out, bytes);
  // Reading this number afterwards shows that unpacking stops exactly where the packed part ends.
  out.Write(int32_t(5));
  const std::vector<uint8_t> packed = out.Take();
  KitloCore::ByteReader in(packed);
  BlocksSerializerExtensions::DeserializeBytes(in, read);
  EXPECT_EQ(read, bytes);
  EXPECT_EQ(in.Read<int32_t>(), 5);

  auto unpack = [&](size_t length, size_t size) {
    KitloCore::ByteReader part(std::span<const uint8_t>(packed).first(length));
    read.resize(size);
    BlocksSerializerExtensions::DeserializeBytes(part, read);
  };
  // Four of the five missing bytes are the number at the end, so the packed part loses just its
  // last byte.
  EXPECT_THAT([&] { unpack(packed.size() - 5, 3000); },
              ThrowsMessage<KitloCore::RecordError>(HasSubstr("Not enough file size for unpacking bytes")));
  // Here nothing is cut off, but 3000 bytes do not fit a target of 2999.
  EXPECT_THAT([&] { unpack(packed.size(), 2999); },
              ThrowsMessage<KitloCore::RecordError>(HasSubstr("Error while unpack bytes")));
}

}  // namespace
}  // namespace Qel::Quarvo
