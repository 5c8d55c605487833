/*
 * Checks how section arrays are shared: a copy holds the same array, and Writable makes a new one
 * only while somebody else holds it. Equal uniform arrays are expected to be one array, and copies
 * may be dropped on several threads at once.
 */
#include "native/Section.h"

#include <gtest/gtest.h>

#include <thread>
#include <vector>

namespace Qel::Native {
namespace {

const BlockData STONE{KitloCore::ItemId::Stone, 0};

TEST(Section, WritersNeverTouchWhatSomebodyElseHolds) {
  SectionCells column = SectionCells::Uniform(BlockData());
  SectionCells snapshot = column;
  column.Writable()[5] = STONE;
  EXPECT_EQ(snapshot[5].Bits(), 0u);
  EXPECT_TRUE(column[5].SameBytes(STONE));
  EXPECT_FALSE(column.IsUniform());

  SectionCells second = column;
  const BlockData* before = column.Data();
  // Leaves column as the only holder, so the next write must go into the array in place.
  second.Reset();
  column.Writable()[6] = STONE;
  EXPECT_EQ(column.Data(), before) << "copied although nobody else held it";
}

TEST(Section, EqualUniformArraysAreOneArray) {
  EXPECT_TRUE(SectionCells::Uniform(STONE).Same(SectionCells::Uniform(STONE)));
  EXPECT_FALSE(SectionCells::Uniform(STONE).Same(SectionCells::Uniform(BlockData())));
  EXPECT_EQ(SectionLight::Uniform(LightData::ResetLight)[4095].SkyLight(), 15);
}

TEST(Section, SnapshotsMayDieOnAnyThread) {
  SectionCells column = SectionCells::New();
  for (int i = 0; i < SECTION_CELLS; ++i) column.Writable()[i] = STONE;
  std::vector<std::thread> readers;
  for (int t = 0; t < 4; ++t) {
    // Captured by value, so each thread holds the array itself and every write in it has to copy.
    readers.emplace_back([column] {
      for (int round = 0; round < 200; ++round) {
        SectionCells copy = column;
        copy.Writable()[round] = BlockData();
        EXPECT_TRUE(column[round].SameBytes(STONE));
      }
    });
  }
  for (std::thread& reader : readers) reader.join();
}

}  // namespace
}  // namespace Qel::Native
