/*
 * Checks that meshes kept in MeshMemory stay intact while its pages are used again, and that pages
 * go back after a burst. Marked writes one number into the last index list and the mask, and
 * IsWhole looks for it later, so two meshes given the same memory would spoil each other.
 */
#include "native/MeshMemory.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <deque>

#include "native/LargePages.h"
#include "native/MeshBuffers.h"

namespace Qel::Native {
namespace {

MeshBuffers Marked(uint32_t mark, size_t indices) {
  MeshBuffers mesh;
  // At least 6 indices are needed, or there is no last position for IsWhole to read.
  mesh.Positions.assign(indices / 6, {1, 2, 3});
  mesh.Indices.back().assign(indices, mark);
  mesh.VisibilityMask = mark;
  return mesh;
}

bool IsWhole(const MeshBuffers& mesh) {
  return mesh.Positions.back().Z == 3 &&
         std::ranges::all_of(mesh.Indices.back(), [&](uint32_t index) { return index == mesh.VisibilityMask; });
}

TEST(MeshMemory, ServesAnEndlessStreamFromAFewPages) {
  MeshMemory memory;
  const MeshBuffers late(Marked(0, 600), memory);  // a mesh that is kept for long blocks only its own page
  std::deque<MeshBuffers> waiting;
  for (uint32_t i = 1; i < 2000; ++i) {
    // Sizes jump between 6 and 20005 indices, with fewer than 20 meshes waiting after each round.
    waiting.emplace_back(Marked(i, 6 + i * 7919 % 20000), memory);
    if (waiting.size() < 20) continue;
    ASSERT_TRUE(IsWhole(waiting.front())) << i;
    waiting.pop_front();
  }
  EXPECT_TRUE(IsWhole(late));
  EXPECT_LE(memory.PageCount(), 4u);
}

TEST(MeshMemory, GivesBackWhatABurstHasTaken) {
  MeshMemory memory;
  std::deque<MeshBuffers> waiting;
  for (uint32_t i = 0; i < 200; ++i) waiting.emplace_back(Marked(i, 30000), memory);
  waiting.emplace_back(Marked(7, LARGE_PAGE), memory);  // fits into no page
  EXPECT_GT(memory.PageCount(), MeshMemory::KEPT_PAGES);
  EXPECT_TRUE(std::ranges::all_of(waiting, IsWhole));
  const MeshBuffers copy = waiting[199];
  waiting.clear();
  EXPECT_EQ(memory.PageCount(), MeshMemory::KEPT_PAGES);
  EXPECT_TRUE(IsWhole(copy));
}

}  // namespace
}  // namespace Qel::Native
