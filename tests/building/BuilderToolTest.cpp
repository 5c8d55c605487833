/*
 * Sets buildings and fences into a column of a test world, then reads back both the blocks and the
 * tile entities that belong to them. A building is a list nested by x, then y, then z, and it is
 * centred on cell 8 of the column: a side of n cells starts at 8 - n / 2, so 2 cells start at 7
 * and 3 cells also at 7. Positions in the column are local, so the tests add the column's world
 * position before they ask the world or the tile entities.
 */
#include "attic/tools/BuilderTool.h"

#include <gtest/gtest.h>

#include "mechanics/containers/Chest.h"
#include "mechanics/fixtures/Bed.h"
#include "mechanics/fixtures/Door.h"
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
  // The outcome arrives through this callback and is read right after each call, so it has to be
  // called before the tool returns.
  const auto keep = [&](BuildResult now) { result = now; };
  const BlockData stone(ItemId::Stone, 0), chest(ItemId::Chest, 0);
  const BuilderTool::Building hut{{{stone, chest}}, {{stone, stone}}};

  tool.ProccessBuilingBlocks(hut, chunk, height, keep);
  EXPECT_EQ(result, BuildResult::SuccessfulyBuilded);
  const Vector3i corner = Vector3i(7, height, 7) + chunk->WorldPos().Pos;
  EXPECT_EQ(play.Id(corner), ItemId::Stone);
  EXPECT_TRUE(play.Services().TileEntityManager()->GetChest(DimensionType::Upper, corner + Vector3i(0, 0, 1)));

  // Each of these calls expects another result than the one before it, so a callback that was not
  // called would show up as a stale value.
  tool.ProccessBuilingBlocks(hut, nullptr, height, keep);
  EXPECT_EQ(result, BuildResult::GivenChunkIsNull);
  tool.ProccessBuilingBlocks({}, chunk, height, keep);
  EXPECT_EQ(result, BuildResult::GivenDataIsNull);
  // SIZE_Y is one above the highest cell, as heights count from 0.
  tool.ProccessBuilingBlocks(hut, chunk, Chunk::SIZE_Y, keep);
  EXPECT_EQ(result, BuildResult::ExeptionFromBuild) << "above the world";
}

TEST(BuilderTool, BedsAndDoorsAreOneThingOfTwoHalves) {
  TestPlay play;
  BuilderTool tool(play.Services());
  Chunk* chunk = play.Services().World()->GetChunk(DimensionType::Upper, TestPlay::START);
  const int height = TestPlay::GROUND + 1;
  const BlockData foot = BlockData(ItemId::Bed, 0).WithFace(Direction::North);
  const BlockData head = BlockData(ItemId::Bed, 1).WithFace(Direction::North);
  const BlockData door(ItemId::Wooden_door, 0), upper(ItemId::Wooden_door, 1);
  // This is one cell along x, two high and three along z, so it starts at x 8 and z 7. The head
  // comes before its foot here, and the upper half of the door lies in the second row, above the
  // lower one.
  tool.ProccessBuilingBlocks({{{head, foot, door}, {BlockData(), BlockData(), upper}}}, chunk, height, {});
  ITileEntityManager& tiles = *play.Services().TileEntityManager();
  const Vector3i first = Vector3i(8, height, 7) + chunk->WorldPos().Pos, behind = first + Vector3i(0, 0, 1);
  // Two missing beds would compare equal as null pointers, so the bed is asserted first. Equal
  // pointers then mean that both cells share one object.
  ASSERT_TRUE(tiles.GetBed(DimensionType::Upper, first));
  EXPECT_EQ(tiles.GetBed(DimensionType::Upper, first), tiles.GetBed(DimensionType::Upper, behind));
  const Vector3i doorway = behind + Vector3i(0, 0, 1);
  ASSERT_TRUE(tiles.GetDoor(DimensionType::Upper, doorway));
  EXPECT_EQ(tiles.GetDoor(DimensionType::Upper, doorway), tiles.GetDoor(DimensionType::Upper, doorway + Vector3i::Up));

  // Two beds side by side: the feet come first, then the heads.
  const BlockData eastFoot = foot.WithFace(Direction::West), eastHead = head.WithFace(Direction::West);
  // The first building fills two layers from height, so three higher these beds stand clear of it.
  tool.ProccessBuilingBlocks({{{eastFoot, eastFoot}}, {{eastHead, eastHead}}}, chunk, height + 3, {});
  for (int z : {7, 8}) {
    const Vector3i left = Vector3i(7, height + 3, z) + chunk->WorldPos().Pos;
    const Bed* bed = tiles.GetBed(DimensionType::Upper, left);
    ASSERT_TRUE(bed) << z;
    // The position of a bed is that of its foot. With the face to the west, the head lies one step
    // further along x.
    EXPECT_EQ(bed->WorldPos(), left);
    EXPECT_EQ(bed->WorldPosHead(), left + Vector3i(1, 0, 0));
  }

  struct Case {
    const char* Name;
    uint8_t Decor;
    bool IsLeft, IsClosed;
  };
  // Bit 2 puts the hinge on the right and bit 4 opens the door, each without regard to the other,
  // so 6 is both.
  constexpr Case CASES[] = {{"as placed", 0, true, true},
                            {"hinge on the right", 2, false, true},
                            {"open", 4, true, false},
                            {"open to the right", 6, false, false}};
  for (const auto& [name, decor, isLeft, isClosed] : CASES) {
    EXPECT_EQ(BuilderTool::IsLeftDoorSide(decor), isLeft) << name;
    EXPECT_EQ(BuilderTool::IsDoorClosed(decor), isClosed) << name;
  }
}

TEST(BuilderTool, FencesJoinAndGatesStandInTheMiddle) {
  TestPlay play;
  Chunk& chunk = *play.Services().World()->GetChunk(DimensionType::Upper, TestPlay::START);
  const int height = TestPlay::GROUND + 1;
  // The ends are exclusive: x runs from 0 to 7 and z stays at 4. Eight cells have no single
  // middle, so the gate takes two, 8 / 2 - 1 = 3 and 8 / 2 = 4.
  BuilderTool::BuildFence(chunk, height, 0, 4, 8, 5, true);  // a row along x
  EXPECT_EQ(chunk.GetBlock({3, height, 4}).ItemId(), ItemId::Oak_fence_gate);
  EXPECT_EQ(chunk.GetBlock({4, height, 4}).ItemId(), ItemId::Oak_fence_gate);
  const auto joins = [&](int x) { return chunk.GetBlock({x, height, 4}).AdditionalData(); };
  constexpr int WEST = 1, EAST = 4;
  // The ends of the row join on one side, while the post at 1 has a neighbour on both and gets 1 |
  // 4 = 5.
  EXPECT_EQ(joins(0), EAST);
  EXPECT_EQ(joins(1), WEST | EAST);
  EXPECT_EQ(joins(7), WEST);
  EXPECT_EQ(chunk.GetBlock({3, height, 4}).FaceDirection(), Direction::North) << "across the row";
  const BlockData stone(ItemId::Stone, 0), chest(ItemId::Chest, 0);
  EXPECT_TRUE(BuilderTool::FenceCanInteractWith(stone));
  EXPECT_FALSE(BuilderTool::FenceCanInteractWith(chest));
}

}  // namespace
}  // namespace Qel::Quarvo
