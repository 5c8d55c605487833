/*
 * Opens a store of typed sections both from a file, which Open writes first, and from bytes
 * already in memory. Either way Cfg carries the open store from OpenStore to DecodeData, which
 * fills the eight bytes of Record with a section. Cut and altered stores take the same path as the
 * good one.
 */
#include "persistence/legacy/Store.h"

#include <gtest/gtest.h>

#include <fstream>
#include <numeric>

#include "benchmarks/OldWorld.h"

namespace Qel::Quarvo {
namespace {

using Bytes = std::vector<uint8_t>;

class Store : public testing::Test {
 protected:
  int Open(const Bytes& bytes) {
    std::ofstream(File, std::ios::binary).write(reinterpret_cast<const char*>(bytes.data()), ptrdiff_t(bytes.size()));
    return OpenStore(Cfg, &File);
  }
  // Record is zeroed afresh, so that bytes of an earlier section cannot pass for new ones. Its
  // eight bytes are the limit that the nine-byte sections exceed.
  int Decode(int32_t type) {
    Record.assign(8, 0);
    return DecodeData(Cfg, Record, type);
  }

  const std::filesystem::path File = testing::TempDir() + "quarvo_store.rcs";
  Bytes Buffer = Bytes(STORE_BUFFER);
  StoreXCfg Cfg{.StorePtr = Buffer};
  Bytes Record;
};

const std::vector<LegacySection> SECTIONS = {
    {1, {7, 7, 7}},  {SECTION_ENTITIES, {1}},      {SECTION_ITEMS, {5}},   {SECTION_ENTITIES, {2}},
    {100, Bytes(9)}, {SECTION_ENTITIES, Bytes(9)}, {SECTION_ENTITIES, {3}}};

TEST_F(Store, GivesSectionsOnceAndRecordsInARow) {
  ASSERT_GE(Open(MakeLegacyStore(SECTIONS)), 0);
  EXPECT_EQ(Decode(1), 3);
  EXPECT_EQ(Record, (Bytes{7, 7, 7, 0, 0, 0, 0, 0}));
  EXPECT_EQ(Decode(1), 3) << "as often as one asks";
  EXPECT_LT(Decode(2), 0);
  EXPECT_LT(Decode(100), 0) << "it does not fit";
  // A result of 1 says that another record follows, 0 that this was the last. The nine-byte record
  // between 2 and 3 is passed over, so the third call yields 3 and returns 0.
  for (int i = 1; i <= 3; ++i) {
    EXPECT_EQ(Decode(SECTION_ENTITIES), i < 3) << i;
    EXPECT_EQ(Record[0], i);
  }
  EXPECT_LT(Decode(SECTION_ENTITIES), 0);
  EXPECT_EQ(Decode(SECTION_ITEMS), 0);
  CloseStore(Cfg);
  EXPECT_LT(Decode(1), 0);
  std::filesystem::remove(File);
  EXPECT_LT(OpenStore(Cfg, &File), 0);
}

TEST_F(Store, StandsAnyBytes) {
  const Bytes bytes = MakeLegacyStore(SECTIONS);
  auto read = [&](const Bytes& bad) {
    Buffer = bad;  // an exact copy, so that reading past its end is noticed
    Cfg = {.StorePtr = Buffer, .StoreSize = int32_t(bad.size())};
    const int result = OpenStore(Cfg, nullptr);
    for (int32_t type : {1, 100, SECTION_ITEMS, SECTION_ENTITIES})
      while (Decode(type) == 1) {
      }
    return result;
  };
  EXPECT_GE(read(bytes), 0);
  for (size_t length = 0; length < bytes.size(); ++length)
    EXPECT_LT(read(Bytes(bytes.begin(), bytes.begin() + ptrdiff_t(length))), 0) << length;
  // What opening returns is left free here. The reading has to come to an end, as the loop in read
  // goes on while records keep coming.
  for (size_t i = 0; i < bytes.size(); ++i)
    for (uint8_t value : {0x00, 0x7F, 0xFF}) {
      Bytes bad = bytes;
      bad[i] = value;
      read(bad);
    }
}

TEST_F(Store, BlocksOfSixBytesGrowInTheirPlace) {
  // Thirty packed bytes, 1 to 30, are spread over five slots of eight. At i = 9 the formula gives
  // 1 * 6 + 1 + 1 = 8, and slots end in two zeros.
  Bytes blocks(5 * 8);
  std::iota(blocks.begin(), blocks.begin() + 5 * 6, uint8_t(1));
  FormatBlockData2(blocks);
  for (size_t i = 0; i < blocks.size(); ++i) EXPECT_EQ(blocks[i], i % 8 < 6 ? i / 8 * 6 + i % 8 + 1 : 0) << i;
}

}  // namespace
}  // namespace Qel::Quarvo
