// Rays, circles, ovals and other questions about places.
#include <gtest/gtest.h>

#include "attic/drawing/DrawHelper.h"
#include "attic/world/Boundaries.h"
#include "attic/world/BoundsChecker.h"
#include "attic/world/QelList.h"
#include "attic/world/Recti.h"
#include "attic/world/TimestampObject.h"
#include "tests/support/TestWorld.h"
#include "world/BlockHelper.h"
#include "world/OvalHelper.h"
#include "world/query/AABBHelper.h"
#include "world/query/VoxelCaster.h"

namespace Qel::Quarvo {
namespace {

using Engine::Bounds;
using Engine::Vec3;

class QueryTest : public testing::Test {
 protected:
  // The tests rely on this world's ground: grass at y 6 with free cells from y 7 up, in columns
  // that end at x 31.
  TestWorld World{1};
};

TEST_F(QueryTest, CirclesReachTheCellsAroundTheirPoint) {
  struct Case {
    Vec3 Origin;
    float Radius;
    Dir9 Dir;
    const char *Horizontal, *Vertical, *Diagonal;  // "" = not reached
  };
  // Cells are centred on whole numbers, so the cell 4 ends at 4.5. From 4.4 a radius of 0.3
  // reaches 4.7 and enters cell 5. From (4.3, 4.3) a radius of 0.25 passes both borders, but the
  // corner is 0.28 away, so the diagonal stays empty. An origin at exactly 0.5 counts as cell 1,
  // as the first case shows.
  const Case cases[] = {
      {{0.2f, 10, 0.5f}, 0.4f, Dir9::BackRight, "[1,10,1]", "[0,10,0]", "[1,10,0]"},
      {{4, 10, 4}, 0.3f, Dir9::Zero, "", "", ""},
      {{4, 10, 4}, 0.6f, Dir9::BackLeft, "[3,10,4]", "[4,10,3]", ""},  // too wide for a cell: left and back only
      {{4.4f, 10, 4}, 0.3f, Dir9::Right, "[5,10,4]", "", ""},
      {{4.4f, 10, 4.4f}, 0.3f, Dir9::ForwardRight, "[5,10,4]", "[4,10,5]", "[5,10,5]"},
      {{4.3f, 10, 4.3f}, 0.25f, Dir9::ForwardRight, "[5,10,4]", "[4,10,5]", ""},
      {{900, 10, 0}, 0.4f, Dir9::Zero, "", "", ""},  // not loaded
  };
  for (const Case& c : cases) {
    VoxelsQuad quad;
    VoxelCaster::CirclecastSmall(c.Origin, c.Radius, quad, World.World, DimensionType::Upper);
    auto place = [](const VoxelPtr& ptr) { return ptr.HasValue() ? ptr.WorldPos().ToString() : ""; };
    EXPECT_EQ(quad.QuadDir, c.Dir) << c.Origin.x;
    EXPECT_EQ(place(quad.Horizontal), c.Horizontal);
    EXPECT_EQ(place(quad.Vertical), c.Vertical);
    EXPECT_EQ(place(quad.Diagonal), c.Diagonal);
  }
}

TEST_F(QueryTest, LinesVisitEveryCellUnderThem) {
  struct Case {
    Vec3 From, To;
    const char* Cells;
  };
  // Only one axis changes per step, so the diagonal to (2, 2) visits five cells and not three. The
  // first two cases run along one line in opposite directions and differ at the corner: one takes
  // 1,1 and the other 2,0. The second also ends at y 9, yet the walk has to keep the height of its
  // start.
  const Case cases[] = {
      {{0, 5, 0}, {3, 5, 1}, "0,0 1,0 1,1 2,1 3,1 "}, {{3, 5, 1}, {0, 9, 0}, "3,1 2,1 2,0 1,0 0,0 "},
      {{0, 5, 0}, {0, 5, -3}, "0,0 0,-1 0,-2 0,-3 "}, {{2, 5, 2}, {2, 5, 2}, "2,2 "},
      {{0, 5, 0}, {2, 5, 2}, "0,0 1,0 1,1 2,1 2,2 "},
  };
  for (const Case& c : cases) {
    std::string cells;
    VoxelCaster::RaycastXZ2(
        c.From, c.To,
        [&](const VoxelPtr& ptr) {
          EXPECT_EQ(ptr.WorldPos().y, 5);
          cells += std::to_string(ptr.WorldPos().x) + "," + std::to_string(ptr.WorldPos().z) + " ";
        },
        World.World);
    EXPECT_EQ(cells, c.Cells);
  }
}

TEST_F(QueryTest, RaysFindTheNearestFace) {
  const Bounds near = Bounds::Around({0, 0, 3}, Vec3(1)), far = Bounds::Around({0, 0, 6}, Vec3(1));
  // The farther box comes first, so taking the first hit would fail. The near face is at z 2.5,
  // which a range of 2 misses and a range of 5 reaches.
  const Bounds boxes[] = {far, near};
  EXPECT_EQ(AABBHelper::AabbRaycast(Vec3(0), {0, 0, 1}, 2, boxes), AABBRaycastResult::None);
  const AABBRaycastResult hit = AABBHelper::AabbRaycast(Vec3(0), {0, 0, 1}, 5, boxes);
  EXPECT_FLOAT_EQ(hit.Distance, 2.5f);
  EXPECT_EQ(hit.Normal, Vec3(0, 0, -1));

  const Bounds unit = Bounds::Around(Vec3(0), Vec3(1));
  // This point lies on two faces at once, and x wins over z. Two lines below, y wins over z.
  EXPECT_EQ(AABBHelper::CalculateNormal(unit, {0.5f, 0, 0.5f}), Vec3(1, 0, 0));
  EXPECT_EQ(AABBHelper::CalculateNormal(unit, {0, -0.5f, 0}), Vec3(0, -1, 0));
  EXPECT_EQ(AABBHelper::CalculateNormal(unit, {0.2f, 0.5f, 0.5f}), Vec3(0, 1, 0));
  // Flat boxes show that a coordinate has to be weighed against the box's own half size. On the
  // slab 0.4 is the largest number but only 0.8 of its half, while -0.25 is all of its half, so y
  // wins.
  const Bounds slab = Bounds::Around(Vec3(0), {1, 0.5f, 1}), ladder = Bounds::Around(Vec3(0), {1, 1, 0.125f});
  EXPECT_EQ(AABBHelper::CalculateNormal(slab, {0.4f, -0.25f, 0.3f}), Vec3(0, -1, 0));
  EXPECT_EQ(AABBHelper::CalculateNormal(ladder, {0.4f, 0.3f, -0.0625f}), Vec3(0, 0, -1));
  // Without any depth both z faces share one place, and the positive normal is expected.
  EXPECT_EQ(AABBHelper::CalculateNormal(Bounds::Around(Vec3(0), {1, 1, 0}), {0.4f, 0.3f, 0}), Vec3(0, 0, 1));

  // A ray from above hits the floor, and gives the place to build on it.
  const Engine::Ray down{{3.2f, 9, 3.2f}, {0, -1, 0}};
  std::vector<SurroundingBlock> blocks;
  AABBHelper::GetDigBlocks(World.World, down, 5, blocks);
  // The ray at 3.2 runs through the cells at 3 and starts at y 9; a range of 5 takes it down to 4,
  // past the top of the grass at 6.5.
  const AABBRaycastResult floor = AABBHelper::AABBGetFirstColliderHit(down, blocks);
  EXPECT_EQ(floor.SurroundingBlock.Position(), Vector3i(3, 6, 3));
  // With true the normal is added to the block that was hit, 6 + 1 = 7, which is where a new block
  // goes. With false it is the block itself.
  EXPECT_EQ(World.World.GetWorldBlockPos(floor, true), Vector3i(3, 7, 3));
  EXPECT_EQ(World.World.GetWorldBlockPos(floor, false), Vector3i(3, 6, 3));
  EXPECT_EQ(World.World.GetBlockId(floor), ItemId::Grass_Block);
  EXPECT_EQ(World.World.GetBlockId(AABBRaycastResult::None), ItemId::Air);
  AABBHelper::GetDigBlocks(World.World, {{0, -9, 0}, {0, -1, 0}}, 5, blocks);
  // The vector still held the blocks of the ray before, so this also proves that GetDigBlocks
  // drops old contents.
  EXPECT_TRUE(blocks.empty());

  // A blueprint stops the ray although it reads as air; of two hits at one distance the last one stays.
  BlockData guide = BlockDatas::SandBlock;
  guide.SetIsBlueprint(true);
  const SurroundingBlock twins[] = {{{0, 0, 3}, BlockDatas::DirtBlock, true, false}, {{0, 0, 3}, guide, true, false}};
  const Engine::Ray ahead{Vec3(0), {0, 0, 1}};
  EXPECT_TRUE(AABBHelper::AABBGetFirstColliderHit(ahead, twins).SurroundingBlock.BlockData().IsBlueprint());
  std::vector<AABBRaycastResult> all;
  AABBHelper::AABBRaycastAll(ahead, twins, all, true, true);
  EXPECT_EQ(all.size(), 1u);

  // Looks pass through open doors, not through closed ones of any wood.
  const SurroundingBlock doors[] = {{{0, 0, 2}, BlockData(ItemId::Wooden_door, 4), true, false},
                                    {{0, 0, 3}, BlockData(ItemId::Wooden_door, 8), true, false}};
  all.clear();
  AABBHelper::AABBRaycastAll(ahead, doors, all, true, true);
  // Bit 4 in a door's data means open. The door at z 2 has it and lets the look through; the one
  // at z 3 has 8 without it and is the single hit.
  ASSERT_EQ(all.size(), 1u);
  EXPECT_EQ(all[0].SurroundingBlock.Position(), Vector3i(0, 0, 3));
}

TEST_F(QueryTest, BoxesOfOddBlocks) {
  // This carpet is the only block the test puts into the world. The blocks of the cases are merely
  // described, and the fence finds the carpet through the world pointer it gets.
  World.Set({5, 8, 5}, BlockData(ItemId::Carpet, 0));
  struct Case {
    const char* Name;
    Vector3i Place;
    BlockData Block;
    Vec3 Center, Size;
  };
  const BlockData trapdoor(ItemId::Wooden_Trapdoor, 0), fence(ItemId::Oak_Fence, 0);
  // A cell at y 7 spans 6.5 to 7.5, so a centre must move when the size shrinks: half a block is
  // 6.5 to 7, with its centre at 6.75. A fence reaches half a block into the next cell, from 6.5
  // to 8, unless a carpet lies on it; then it is one block high.
  const Case cases[] = {
      {"half a block", {1, 7, 1}, BlockDatas::SandBlock.WithHeight(7), {1, 6.75f, 1}, {1, 0.5f, 1}},
      {"fence", {1, 7, 1}, fence, {1, 7.25f, 1}, {1, 1.5f, 1}},
      {"fence under a carpet", {5, 7, 5}, fence, {5, 7, 5}, {1, 1, 1}},
      {"open trapdoor",
       {1, 7, 1},
       trapdoor.WithFace(Direction::South).WithAdditional(1),
       {1, 7, 1.375f},
       {1, 1, 0.25f}},
      {"closed lower trapdoor", {1, 7, 1}, trapdoor.WithAdditional(2), {1, 6.625f, 1}, {1, 0.25f, 1}},
      {"open door",
       {1, 7, 1},
       BlockData(ItemId::Iron_Door, 4).WithFace(Direction::South),
       {0.6f, 7, 1},
       {0.2f, 0.8f, 0.8f}},
  };
  for (const Case& c : cases) {
    const SurroundingBlock block(c.Place, c.Block, false, false, &World.World);
    EXPECT_TRUE(Engine::Same(block.BoundBox().Center(), c.Center)) << c.Name;
    EXPECT_TRUE(Engine::Same(block.BoundBox().Size(), c.Size)) << c.Name;
  }
  // With the last flag set the box must not even hold the centre of its own block.
  EXPECT_FALSE(SurroundingBlock({1, 7, 1}, BlockDatas::DirtBlock, false, true).BoundBox().Contains({1, 7, 1}));
}

TEST_F(QueryTest, FreePlacesAndFloors) {
  using namespace BlockHelper;
  IWorld& world = World.World;
  EXPECT_EQ(FindNearestFloor(world, {3, 40, 3}), Vector3i(3, 7, 3));
  // A start inside the ground leads up to the same free cell as a start high above it.
  EXPECT_EQ(FindNearestFloor(world, {3, 2, 3}), Vector3i(3, 7, 3));
  EXPECT_EQ(FindNearestFloor(world, {900, 2, 3}), Vector3i());
  EXPECT_EQ(CheckBlockUnder(world, {3, 40, 3}).Position, Vec3(3, 7, 3));
  EXPECT_FALSE(CheckBlockUnder(world, {900, 40, 3}).IsOk);
  EXPECT_EQ(GetNearestEmptyBlock(world, {3, 6, 3}, false, false), Vector3i(3, 7, 3));
  EXPECT_EQ(GetNearestEmptyBlock(world, {3, 4, 3}, true, true), Vector3i(0, 7, 0));
  // Where there is nothing to search, below the world or in a missing column, the place comes back
  // unchanged. FindNearestFloor answers the same trouble with a zero vector.
  EXPECT_EQ(GetNearestEmptyBlock(world, {3, -1, 3}, false, false), Vector3i(3, -1, 3));
  EXPECT_EQ(GetNearestEmptyBlock(world, {900, 3, 900}, false, false), Vector3i(900, 3, 900));

  Vector3i corrected;
  EXPECT_TRUE(world.CorrectPosition({3, 7, 3}, corrected));
  // The result tells whether the place was good as given. When it is false, corrected still holds
  // a usable cell, also for a start below the world.
  EXPECT_FALSE(world.CorrectPosition({3, 2, 3}, corrected));
  EXPECT_EQ(corrected, Vector3i(3, 7, 3));
  EXPECT_FALSE(world.CorrectPosition({3, -3, 3}, corrected));
  EXPECT_EQ(corrected, Vector3i(3, 7, 3));

  auto isGrass = [](BlockData block) { return block.ItemId() == ItemId::Grass_Block; };
  // The start itself counts as range 1. Range 2 adds its four neighbours in the grass layer, since
  // the cell above it is not grass.
  EXPECT_EQ(GetBlocksArea(world, {3, 6, 3}, isGrass, 1).size(), 1u);
  EXPECT_EQ(GetBlocksArea(world, {3, 6, 3}, isGrass, 2).size(), 5u);
  // One of the six neighbours would be at x 32, where no column is loaded, so it is left out.
  EXPECT_EQ(GetAdjacentBlocks(world, {31, 6, 3}).size(), 5u);
  auto isAir = [](BlockData block) { return block.ItemId() == ItemId::Air; };
  // The flood starts at the last loaded x with a range that leads far outside, and still must not
  // return a place without a chunk.
  for (const BlockDataPosition& place : GetBlocksArea(world, {31, 9, 3}, isAir, 50)) EXPECT_TRUE(place.Chunk);
}

TEST_F(QueryTest, StateDecidesWhetherDoorsAndFencesStopBodies) {
  struct Case {
    const char* Name;
    BlockData Below, Block;
    int Stops;  // -1: the kind decides
  };
  const BlockData air = BlockDatas::AirBlock, gate(ItemId::Oak_fence_gate, 0), trapdoor(ItemId::Iron_Trapdoor, 0);
  // The cell under the body matters as well: a fence or wall is one and a half blocks high and so
  // blocks the air above it. An open gate below does not, and the end stone fence is left to its
  // kind.
  const Case cases[] = {
      {"closed gate", air, gate, 1},
      {"open gate", air, gate.WithAdditional(1), 0},
      {"open trapdoor", air, trapdoor.WithAdditional(1), 0},
      {"closed lower trapdoor", air, trapdoor.WithAdditional(2), 1},
      {"closed door", air, BlockData(ItemId::Wooden_door, 2), 1},
      {"open door", air, BlockData(ItemId::Wooden_door, 6), 0},
      {"above a fence", BlockData(ItemId::Oak_Fence, 0), air, 1},
      {"above a wall", BlockData(ItemId::Cobblestone_Wall, 0), air, 1},
      {"above an open gate", gate.WithAdditional(4), air, 0},
      {"above an end stone fence", BlockData(ItemId::EndStone_Fence, 0), air, -1},
      {"sand", air, BlockDatas::SandBlock, -1},
  };
  for (const Case& c : cases) {
    // The cases share these two cells, so both are written each time, or a fence from an earlier
    // case would still stop the body.
    World.Set({2, 9, 2}, c.Below);
    World.Set({2, 10, 2}, c.Block);
    bool stops;
    const bool isKnown = BlockHelper::IsCustomCollider(World.World, {2, 10, 2}, stops);
    // stops starts without a value, so it is read only when the call reports a known case.
    EXPECT_EQ(isKnown ? int(stops) : -1, c.Stops) << c.Name;
  }
}

TEST(BlockHelperTest, EveryStairIsOne) {
  constexpr int STAIRS[] = {36, 53, 67, 108, 109, 114, 119, 128, 134, 135, 136, 156, 163, 164, 180, 188, 191};
  // Going through all 256 ids also catches blocks that are wrongly taken for stairs, not just
  // missing ones.
  for (int id = 0; id < 256; ++id)
    EXPECT_EQ(BlockHelper::IsStairs(BlockData(ItemId(id), 0)), std::ranges::find(STAIRS, id) != std::end(STAIRS)) << id;
}

TEST(BlockHelperTest, Directions) {
  using namespace BlockHelper;
  using enum Direction;
  const Vector3i p(5, 5, 5);
  // West is bit 1 and East bit 4, so 15 without East is 11. Up has no bit and leaves 5 as it is,
  // while two equal places add 8.
  EXPECT_EQ(AddDirectionToByte(0, p, p), 8);
  EXPECT_EQ(AddDirectionToByte(5, Up), 5);
  EXPECT_EQ(AddDirectionToByte(0, ExtendedDirection::West), 1);
  EXPECT_EQ(RemoveDirectionFromByte(15, p, p + Vector3i::Right), 11);
  // South is the answer when nothing horizontal fits: for a block straight above, for a vector
  // without x and z, for a slanted normal and for the opposite of None. Inverse differs and keeps
  // None.
  EXPECT_EQ(GetDirectionToBlock(p, p + Vector3i::Up, false), South);
  EXPECT_EQ(GetDirectionToBlock(p, p + Vector3i::Up, true), Up);
  // With x and z equally long, z decides.
  EXPECT_EQ(GetDirectionFromVector({1, 0, 1}), North);
  EXPECT_EQ(GetDirectionFromVector({0, 5, 0}), South);
  EXPECT_EQ(GetOppositeDirection(None), South);
  EXPECT_EQ(Inverse(None), None);
  EXPECT_EQ(GetDirectionFromNormal({0.7f, 0.7f, 0}, false), South);
  // The direction points into the face, against the normal, so a normal that points up gives Down.
  EXPECT_EQ(GetDirectionFromNormal({0, 1, 0}, true), Down);
  EXPECT_EQ(GetPlus90Direction(South), West);
  EXPECT_EQ(GetMinus90Direction(South), East);
}

TEST(OvalHelperTest, RangesAroundAPlayer) {
  using namespace OvalHelper;
  // The pairs stand on both sides of each step, such as 15 with size 3 and 16 with size 4, so a
  // limit moved by one is noticed.
  constexpr int SIZES[][2] = {{-5, 1}, {9, 1},  {10, 2}, {11, 2}, {12, 3}, {15, 3}, {16, 4},
                              {17, 4}, {18, 5}, {21, 5}, {22, 6}, {23, 6}, {24, 7}};
  for (auto [distance, size] : SIZES) EXPECT_EQ(GetMinimalSideSize(distance), size) << distance;
  EXPECT_EQ(GetChunksCountContainedInMinimalStartOval(10), 25);

  const Chunk2i center(0, 0, DimensionType::Upper);
  // x and z count columns from the centre, and the player stands in the middle column. Yaw 0 looks
  // along z and yaw 90 along x.
  auto range = [&](int side, int x, int z, float yaw = 0) {
    return IsChunkInRange(side, {8, 0, 8}, Engine::FromEuler({0, yaw, 0}), center,
                          {x * 16, z * 16, DimensionType::Upper}, 60);
  };
  using enum ChunkInRangeResultType;
  // A column next to the player's own is visible wherever the player looks, here at yaw 123.
  EXPECT_EQ(range(5, 1, 1, 123), Visible);
  EXPECT_EQ(range(1, 2, 0), NotValid);
  EXPECT_EQ(range(5, 0, 4), Visible);
  EXPECT_EQ(range(5, 0, -4), Invisible);
  EXPECT_EQ(range(5, 4, 0, 90), Visible);
  EXPECT_EQ(range(5, 4, 0, 270), Invisible);
  // Too far is NotValid, not Invisible: (5, 4) is about 6.4 columns away with a side of 5. Another
  // dimension is NotValid as well, even at distance zero.
  EXPECT_EQ(range(5, 5, 4), NotValid);
  EXPECT_EQ(IsChunkInRange(5, {}, Engine::NO_ROTATION, center, {0, 0, DimensionType::Nether}, 60), NotValid);

  struct Case {
    const char* Name;
    int X, Z;
    float Yaw;
    bool InEllipse, InCone;
  };
  constexpr Case CASES[] = {{"own column", 0, 0, 180, true, true},
                            {"ahead", 0, 4, 0, true, true},
                            {"behind", 0, -4, 0, false, false},
                            {"end of the view", 0, 5, 0, true, true},
                            {"beyond its end", 0, 6, 0, false, false},
                            {"at its edge", 2, 3, 0, true, true},
                            {"aside", 4, 1, 0, false, false},
                            {"ahead in the east", 4, 0, 90, true, true},
                            {"behind in the east", -2, 0, 90, false, false}};
  // One check takes the rotation and the other the look direction, yet both must agree in every
  // row. The end of the view still counts: 5 columns ahead is in, 6 is out.
  for (const Case& c : CASES) {
    const Engine::Quat look = Engine::FromEuler({0, c.Yaw, 0});
    const Vector2i column(c.X * 16, c.Z * 16);
    EXPECT_EQ(IsChunkInRange2(5, look, {}, column, 60), c.InEllipse) << c.Name;
    EXPECT_EQ(IsChunkInRange3(5, look * Engine::NORTH, {}, column, 60), c.InCone) << c.Name;
  }
  // A line with k at 0 has no single x for a height: at its own height 3 the result is NaN, at 4
  // it is minus infinity. NaN is not equal even to itself, hence isnan.
  EXPECT_TRUE(std::isnan(FindX({.k = 0, .b = 3}, 3)));
  EXPECT_EQ(FindX({.k = 0, .b = 3}, 4), -INFINITY);
  // The sum is cut towards zero and not rounded: -15.3 becomes -15 and 16.7 becomes 16.
  EXPECT_EQ(GetChunkCenterWithOffset({-16, 16}, {0.7f, 0.7f}), Vector2i(-15, 16));

  EXPECT_FALSE(GreaterThen(center, {16, 16, DimensionType::Upper}, 1));
  EXPECT_TRUE(GreaterThen(center, {32, 0, DimensionType::Upper}, 1));
  // The distance from 0 to INT32_MIN does not fit an int, so a plain difference would overflow and
  // could make the farthest column look near.
  EXPECT_TRUE(GreaterThen(center, {INT32_MIN, 0, DimensionType::Upper}, 30));
  EXPECT_EQ(GetChunksCount(true, 1, {}, Engine::NO_ROTATION, 60, DimensionType::Upper), 9);
}

TEST(BoundsCheckerTest, CorrectionsLeadOutOfBlocks) {
  constexpr float ANGLES[] = {0, 45, 90, 135, 180, 225, 270, 315};
  for (int i = 0; i < 8; ++i) EXPECT_EQ(BoundsChecker::SidesIndex(ANGLES[i]), i);
  // Angles wrap round: -90 is the same side as 270, which is 6.
  EXPECT_EQ(BoundsChecker::SidesIndex(-90), 6);
  // Sectors are 45 degrees wide and centred on their angles. An angle right on a border goes to
  // the even sector: 22.5 to 0, but 67.5 to 2.
  constexpr std::pair<float, int> SECTORS[] = {{22.5f, 0}, {22.6f, 1},  {67.5f, 2},  {112.5f, 2},
                                               {240, 5},   {247.5f, 6}, {292.5f, 6}, {337.5f, 0}};
  for (auto [angle, sector] : SECTORS) EXPECT_EQ(BoundsChecker::SectorIndex(angle), sector) << angle;

  const Bounds body = Bounds::Around({0, 0, 0}, {0.6f, 2, 0.6f});
  BoundsChecker checker(0.1f);
  const SurroundingBlock touching({0, 1, 0}, BlockDatas::DirtBlock, true, false);  // from 0.5 to 1.5
  const BoundsCorrection up = checker.GetUpperCorrection(body, {&touching, 1});
  EXPECT_TRUE(up.Collided);
  // The body's top is at 1 and the block's bottom at 0.5, so the body has to go down by the 0.5
  // they overlap.
  EXPECT_FLOAT_EQ(up.Correction.y, -0.5f);
  const SurroundingBlock ghost({0, 1, 0}, BlockDatas::DirtBlock, false, false);
  EXPECT_FALSE(checker.GetUpperCorrection(body, {&ghost, 1}).Collided);
  // Contacts are listed even for a block whose collider flag is false, although the same block
  // causes neither a correction nor a collision.
  EXPECT_EQ(checker.GetContactBlocks(body, {&ghost, 1}).size(), 5u);  // the top and all four sides
  EXPECT_TRUE(checker.GetFastCheck(body, {&touching, 1}).Collided);
  EXPECT_FALSE(checker.IsThereAnyCollisions(body, {&ghost, 1}));
  EXPECT_TRUE(checker.GetAllCollisions(true, 45, body, {&touching, 1}, true).Collided);
}

TEST(BoundariesTest, RandomPlacesStayInTheDisc) {
  const CircleBoundaries disc({0, 0}, 10);
  // (6, 8) is exactly 10 away, so the edge belongs to the disc.
  EXPECT_TRUE(disc.Check({6, 8}));
  EXPECT_FALSE(disc.Check({7, 8}));
  EXPECT_FALSE(disc.Check(Vector2i::Undefined));
  for (int i = 0; i < 1000; ++i) {
    // The ring from 2 to 5 around (9, 0) lies partly outside the disc. Results are random, so many
    // tries are needed to show that none leaves the disc or comes nearer than 2.
    const Vector2i p = disc.GetNearRandomPosition({9, 0}, 5, 2);
    EXPECT_TRUE(disc.Check(p));
    EXPECT_GE((p - Vector2i(9, 0)).magnitude(), 2);
  }
  // A negative radius leaves no choice and gives back the centre. A least distance of 40 cannot be
  // met in a disc of radius 10, and that throws instead of searching without end.
  EXPECT_EQ(disc.GetRandomPosition({2, 1}, -1, 0), Vector2i(2, 1));
  EXPECT_THROW(disc.GetNearRandomPosition({0, 0}, 50, 40), BoundariesException);
}

TEST(ContainersTest, ListsAndRectangles) {
  std::vector<int> numbers = {1, 2, 3};
  // The second argument makes a list read-only: Count still works, but Add and Clear throw.
  QelList<int> open(numbers, false), closed(numbers, true);
  open.Add(4);
  EXPECT_TRUE(open.Remove(1));
  EXPECT_EQ(closed.Count(), 3);
  EXPECT_THROW(closed.Add(5), std::logic_error);
  EXPECT_THROW(closed.Clear(), std::logic_error);

  // The far side is not part of a rectangle: 3 is inside a width of 4, and 4 is not. The inverted
  // one runs from 5 back to 2 and holds nothing unless the caller passes true. Ordering turns it
  // into x 2 with width 3.
  const Recti r(0, 0, 4, 2), inverted(5, 0, -3, 2);
  EXPECT_EQ(r.center(), Vector2i(2, 1));
  EXPECT_FALSE(r.Contains(Vector2i(4, 1)));
  EXPECT_TRUE(r.Contains(Vector2i(3, 1)));
  EXPECT_FALSE(inverted.Contains(Vector2i(3, 1)));
  EXPECT_TRUE(inverted.Contains(Vector2i(3, 1), true));
  EXPECT_EQ(Recti::OrderMinMax(inverted), Recti(2, 0, 3, 2));
  EXPECT_TRUE(r.Overlaps(inverted, true));
  EXPECT_EQ(Recti(1, 2, 3, 4).ToString(), "(x:1, z:2, width:3, height:4)");
  EXPECT_NE((TimestampObject<int>{1, 5}), (TimestampObject<int>{2, 5}));
  // With false the given point is a corner of the box and the first edge runs along x, from 2 to
  // 3. A centred box would have halves in its coordinates.
  EXPECT_EQ(DrawHelper::BoxEdges({2, 3, 4}, Vec3(1), false)[0].second, Vec3(3, 3, 4));
}

TEST_F(QueryTest, RandomPlacesForCreatures) {
  Chunk& chunk = *World.World.GetChunk(Vector2i(0, 0));
  Vector3i p;
  for (int i = 0; i < 100; ++i) {
    ASSERT_TRUE(chunk.FindPositionWithoutWater({0, 30, 0}, p));
    EXPECT_EQ(p.y, 7);
    // x and z stay within 6 of the column's middle at 8, so they lie between 2 and 14.
    EXPECT_LE(std::max(std::abs(p.x - 8), std::abs(p.z - 8)), 6);
  }
  EXPECT_FALSE(chunk.GetRandomWaterNearPosition({8, 5, 8}, 3, 0, p));
  // The water fills the whole column from y 2 to 6, so those are the bottom and top expected next,
  // and no dry place is left to find.
  for (int x = 0; x < 16; ++x)
    for (int z = 0; z < 16; ++z)
      for (int y = 2; y <= 6; ++y) chunk.SetBlock(x, y, z, BlockDatas::WaterBlock, false);
  EXPECT_EQ(chunk.GetTopWaterY({8, 4, 8}), 6);
  EXPECT_EQ(chunk.GetBotWaterY({8, 4, 8}), 2);
  EXPECT_FALSE(chunk.FindPositionWithoutWater({0, 30, 0}, p));
  ASSERT_TRUE(chunk.GetRandomWaterNearPosition({8, 5, 8}, 3, 1, p));
  EXPECT_EQ(World.Id(p), ItemId::Flowing_Water);
  // The coordinates are relative to this chunk, and leaving 0 to 15 selects the neighbour. With -1
  // and 16 both axes leave, so it is the diagonal one.
  EXPECT_EQ(chunk.GetNeighbourChunk({20, 3}), chunk.RightNeighbor());
  EXPECT_EQ(chunk.GetNeighbourChunk({-1, 16}), chunk.ForwardLeftNeighbor());
}

TEST_F(QueryTest, FishSwimToAllSidesAlsoOutOfTheirColumn) {
  for (int x = -16; x < 32; ++x)
    for (int z = -16; z < 32; ++z) World.Set({x, 6, z}, BlockDatas::WaterBlock);
  constexpr int TRIES = 200;
  // Both fish are close to a corner of the middle column, so a range of 7 leads into the
  // neighbours.
  for (const Vector3i fish : {Vector3i(1, 6, 1), Vector3i(14, 6, 14)}) {
    int found = 0;
    Vector3i sum, place;
    for (int i = 0; i < TRIES; ++i)
      if (World.World.GetChunk(Vector2i(0, 0))->GetRandomWaterNearPosition(fish, 7, 1, place)) {
        ++found;
        sum += place - fish;
      }
    EXPECT_EQ(found, TRIES);
    // The offsets of a fair search nearly cancel out, and the limit allows an average of 2 per
    // try. A search kept inside the column would give the fish at 1 offsets from -1 to 7, about 3
    // on average, or 600 in 200 tries against a limit of 400.
    EXPECT_LT(std::max(std::abs(sum.x), std::abs(sum.z)), TRIES * 2) << "they would all meet at one shore";
  }
}

}  // namespace
}  // namespace Qel::Quarvo
