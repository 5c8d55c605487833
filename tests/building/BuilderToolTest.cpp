#include "building/shapes/BuilderTool.h"

#include <gtest/gtest.h>

#include "mechanics/containers/Chest.h"
#include "tests/support/game/TestPlay.h"
#include "world/Chunk.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

TEST(BuilderTool, SetsABuildingWithItsContents) {
  TestPlay play;
  BuilderTool tool(play.Services());
  Chunk* chunk = play.Services().World()->GetChunk(DimensionType::Upper, TestPlay::START);
  const int height = TestPlay::GROUND + 1;
  BuildResult result{};
  const auto keep = [&](BuildResult now) { result = now; };
  const BlockData stone(ItemId::Stone, 0), chest(ItemId::Chest, 0);
  const BuilderTool::Building hut{{{stone, chest}}, {{stone, stone}}};

  tool.ProccessBuilingBlocks(hut, chunk, height, keep);
  EXPECT_EQ(result, BuildResult::SuccessfulyBuilded);
  const Vector3i corner = Vector3i(7, height, 7) + chunk->WorldPos().Pos;
  EXPECT_EQ(play.Id(corner), ItemId::Stone);
  EXPECT_TRUE(play.Services().TileEntityManager()->GetChest(DimensionType::Upper, corner + Vector3i(0, 0, 1)));

  tool.ProccessBuilingBlocks(hut, nullptr, height, keep);
  EXPECT_EQ(result, BuildResult::GivenChunkIsNull);
  tool.ProccessBuilingBlocks({}, chunk, height, keep);
  EXPECT_EQ(result, BuildResult::GivenDataIsNull);
  tool.ProccessBuilingBlocks(hut, chunk, Chunk::SIZE_Y, keep);
  EXPECT_EQ(result, BuildResult::ExeptionFromBuild) << "above the world";
}

}  // namespace
}  // namespace Qel::Quarvo
