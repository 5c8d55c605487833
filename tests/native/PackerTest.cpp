/*
 * Checks that blocks, whole columns and plain bytes come back from the packer unchanged, and what
 * happens to damaged input. Ground makes the same sample for the same count each time, and
 * SameBytes compares raw bytes, so a difference in any bit shows.
 */
#include "native/Packer.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <random>

namespace Qel::Native {
namespace {

using KitloCore::ItemId;

// Air above ground, with a few cells that have sizes, facings and contents of their own.
std::vector<BlockData> Ground(std::size_t count) {
  std::mt19937 random(7);
  std::vector<BlockData> cells(count);
  for (std::size_t i = 0; i < count / 2; ++i) cells[i] = BlockData(ItemId::Stone, uint8_t(random() % 50 ? 0 : 3));
  // The second condition keeps an empty sample from a remainder by zero.
  for (int i = 0; i < 40 && count; ++i) cells[random() % count] = BlockData::FromBits(random());
  return cells;
}

bool SameBytes(const BlockData* a, const BlockData* b, std::size_t count) {
  // Empty vectors may have null data, which memcmp must not get even for a length of zero.
  return !count ||
         std::memcmp(static_cast<const void*>(a), static_cast<const void*>(b), count * sizeof(BlockData)) == 0;
}

TEST(Packer, GivesBackEveryByteOfAnyNumberOfBlocks) {
  for (std::size_t count : {0, 1, 15, 16, 17, 4096, 4097, 9000, COLUMN_CELLS}) {
    auto cells = Ground(count);
    std::vector<std::byte> packed;
    std::size_t size = PackBlocks(cells, packed);
    EXPECT_EQ(size, packed.size());
    // Filled with something else first, so that a cell left unwritten is found.
    std::vector<BlockData> back(count, BlockData(ItemId::Sand, 1));
    EXPECT_TRUE(UnpackBlocks(packed, back)) << count;
    EXPECT_TRUE(SameBytes(cells.data(), back.data(), count)) << count;
  }
}

TEST(Packer, ColumnsKeepTheirUniformSections) {
  std::array<SectionCells, SECTIONS> column, back;
  column.fill(SectionCells::Uniform(BlockData()));
  auto cells = Ground(SECTION_CELLS);
  std::memcpy(static_cast<void*>(column[3].Writable()), cells.data(), SectionCells::BYTES);
  std::vector<std::byte> packed(5);  // appended to what is there
  PackCells(column, packed);
  ASSERT_TRUE(UnpackCells(std::span(packed).subspan(5), back));
  EXPECT_TRUE(SameBytes(back[3].Data(), cells.data(), SECTION_CELLS));
  // Not just equal cells but the same shared array: the section is uniform again instead of taking
  // memory of its own.
  EXPECT_TRUE(back[4].Same(column[4]));
}

TEST(Packer, BytesThatDoNotCompressGrowByOne) {
  std::mt19937 random(1);
  std::vector<std::byte> noise(1000), calm(32768, std::byte(0xF0)), packed;
  for (auto& b : noise) b = std::byte(random());
  EXPECT_EQ(PackBytes(noise, packed), 1001u);
  std::vector<std::byte> back(noise.size());
  EXPECT_TRUE(UnpackBytes(packed, back));
  EXPECT_EQ(back, noise);
  packed.clear();
  EXPECT_LT(PackBytes(calm, packed), 50u);
  back.resize(calm.size());
  EXPECT_TRUE(UnpackBytes(packed, back));
  EXPECT_EQ(back, calm);
}

TEST(Packer, FlippedBitsAreNoticed) {
  std::vector<std::byte> packed;
  const auto cells = Ground(COLUMN_CELLS);
  PackBlocks(cells, packed);
  std::vector<BlockData> back(cells.size());
  std::mt19937 random(5);
  int unnoticed = 0;
  for (int i = 0; i < 1000; ++i) {
    const std::size_t bit = random() % (packed.size() * 8);
    packed[bit / 8] ^= std::byte(1 << bit % 8);
    // Only a flip that unpacks without complaint and yet gives other blocks counts. The second xor
    // below restores the bit, so each round tests a single flip.
    unnoticed += UnpackBlocks(packed, back) && !SameBytes(cells.data(), back.data(), cells.size());
    packed[bit / 8] ^= std::byte(1 << bit % 8);
  }
  EXPECT_LT(unnoticed, 20) << "the few bytes that lie before the compressed ones have no checksum";
}

// A file as the game wrote it before there were checksums.
TEST(Packer, FilesWithoutChecksumsAreRead) {
  constexpr uint8_t FILE[] = {0x02, 0x00, 0x01, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x05, 0x01, 0x00,
                              0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x28, 0xB5, 0x2F, 0xFD, 0x60, 0x00, 0x1F, 0xD5,
                              0x00, 0x00, 0x40, 0x01, 0x02, 0x03, 0x00, 0x01, 0x02, 0x03, 0x04, 0x04, 0x00, 0x38,
                              0x82, 0x1F, 0xF4, 0x06, 0xC5, 0xA7, 0x1C, 0x71, 0xFF, 0xF5, 0x8D, 0xBE, 0x1B, 0x02};
  std::vector<BlockData> cells(5000), back(5000);
  // The pattern of items and decor repeats every 15 cells; the second half stays at the default
  // block.
  for (std::size_t i = 0; i < 2500; ++i) cells[i] = BlockData(ItemId(i % 3 + 1), uint8_t(i % 5));
  ASSERT_TRUE(UnpackBlocks(std::as_bytes(std::span(FILE)), back));
  EXPECT_TRUE(SameBytes(cells.data(), back.data(), cells.size()));
}

TEST(Packer, DamagedInputIsRefusedOrReadWithinBounds) {
  std::vector<std::byte> packed, packedBytes;
  auto cells = Ground(9000);
  PackBlocks(cells, packed);
  PackBytes(std::as_bytes(std::span(cells)), packedBytes);
  std::vector<BlockData> back(cells.size());
  std::array<SectionCells, SECTIONS> column;
  for (std::size_t size = 0; size < packed.size(); ++size) {
    std::vector<std::byte> cut(packed.begin(), packed.begin() + std::ptrdiff_t(size));
    EXPECT_FALSE(UnpackBlocks(cut, back)) << size;
  }
  // Room for 8983 cells is 17 short, and 9000 cells are no whole column, so both must be refused.
  EXPECT_FALSE(UnpackBlocks(packed, std::span(back).first(8999 - 16)));
  EXPECT_FALSE(UnpackCells(packed, column));
  std::mt19937 random(3);
  for (int i = 0; i < 4000; ++i) {
    auto& from = i & 1 ? packed : packedBytes;
    // Always cuts off at least one byte, and may leave nothing at all.
    std::vector<std::byte> damaged(from.begin(), from.begin() + std::ptrdiff_t(random() % from.size()));
    // Since j ends at 0, a piece that is not empty gets one to eight writes. Even j hit the first
    // 24 bytes, odd j may hit any.
    for (int j = random() % 8; j >= 0 && !damaged.empty(); --j)
      damaged[random() % (j & 1 ? damaged.size() : std::min<std::size_t>(damaged.size(), 24))] = std::byte(random());
    // Results are ignored, as some damage may still unpack; the calls only have to stay within
    // their buffers.
    UnpackBlocks(damaged, back);
    UnpackCells(damaged, column);
    UnpackBytes(damaged, std::as_writable_bytes(std::span(back)));
  }
}

}  // namespace
}  // namespace Qel::Native
