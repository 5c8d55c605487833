/*
 * Places single blocks in three steps: CanReplace for the cell, Construct for the block, then
 * Build. The text that comes back holds the block's front, followed by ", falls" when Build has
 * left sendChanges false.
 */
#include <gtest/gtest.h>

#include "blocks/BlockSet.h"
#include "tests/support/BuildRules.h"
#include "tests/support/TestWorld.h"

namespace Qel::Quarvo {
namespace {

// CheckFallingBlock says yes for a block that cannot levitate. The using declaration keeps the
// base's overloads of that name visible, which the override would otherwise hide.
struct FallingRules : BuildRules {
  using BuildRules::CheckFallingBlock;
  bool CheckFallingBlock(const BlockDataPosition& position, bool) override {
    return !position.BlockData().Block().CanLevitate();
  }
};

TEST(Placing, OrdinaryBlocks) {
  TestWorld world;
  FallingRules rules;
  world.Services.Set().GeneralBuildManager = &rules;
  auto place = [&](ItemId id, Vector3i at, bool checkOnly) {
    const Block& kind = BlockSet::GetBlock(id, 0);
    BlockDataPosition cell = world.World.GetBlockDataPosition(at);
    if (!kind.CanReplace(cell, id, 0)) return std::string("is there already");
    auto block = kind.Construct(cell, {0.2f, 0, -1}, id, 0, Direction::Down, nullptr, world.Services);
    bool sendChanges = false;
    EXPECT_TRUE(kind.Build(*block, cell, sendChanges, world.Services, "", true, nullptr, checkOnly));
    return ToString(block->FaceDirection()) + (sendChanges ? "" : ", falls");
  };
  // The check has to run before the real build, because afterwards CanReplace refuses the same
  // stone in that cell.
  EXPECT_EQ(place(ItemId::Stone, {3, 7, 3}, true), "South");
  EXPECT_EQ(world.Id({3, 7, 3}), ItemId::Air) << "was only to be checked";
  EXPECT_EQ(place(ItemId::Stone, {3, 7, 3}, false), "South");
  EXPECT_EQ(world.Id({3, 7, 3}), ItemId::Stone);
  EXPECT_EQ(place(ItemId::Stone, {3, 7, 3}, false), "is there already");
  EXPECT_EQ(place(ItemId::Pumpkin, {4, 7, 3}, false), "North") << "looks at who places it";
  EXPECT_EQ(place(ItemId::Sand, {5, 7, 3}, false), "South, falls");
}

}  // namespace
}  // namespace Qel::Quarvo
