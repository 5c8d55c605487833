/*
 * Checks the corners, colours, indices and picture coordinates that MeshData and its helpers for
 * torches and fires add for single blocks. A test fills a fresh mesh with one or a few calls and
 * reads its buffers, mostly against tables of cases. Positions are relative to the section of 16
 * cells, with the middle of a cell on whole numbers, so many checks add 0.5 to count from the
 * cell's corner. North is +z and East +x. Faces have four corners each and follow one another in
 * the order of the calls, so face n begins at corner 4 * n.
 */
#include "attic/drawing/MeshData.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <stdexcept>

#include "attic/drawing/FireMeshData.h"
#include "attic/drawing/TorchMeshData.h"
#include "blocks/Block.h"
#include "native/BlockDatas.h"

namespace Qel::Quarvo {
namespace {

const BlockData STONE{ItemId::Stone, 0};

// The height of 37 lies in the third section, where it is 37 - 32 = 5. The defaults stand for a
// whole face with a whole picture.
MeshData UpperFace(BlockData block, MeshBorders borders = {}, UvBorders uv = {}, bool inverted = false) {
  MeshData mesh;
  mesh.FaceDataUp(3, 37, 5, block, LightData(), borders, uv, inverted, Direction::South, Direction::None);
  return mesh;
}

// A wrong count ends only this helper, before it could index past either list; the calling test
// goes on.
void ExpectCorners(const MeshData& mesh, std::vector<std::array<float, 3>> corners) {
  ASSERT_EQ(mesh.Buffers().Positions.size(), corners.size());
  for (size_t i = 0; i < corners.size(); ++i) {
    auto [x, y, z] = mesh.Buffers().Positions[i];
    EXPECT_FLOAT_EQ(x, corners[i][0]) << i;
    EXPECT_FLOAT_EQ(y, corners[i][1]) << i;
    EXPECT_FLOAT_EQ(z, corners[i][2]) << i;
  }
}

TEST(MeshData, AnUpperFaceLiesOnTopOfTheBlock) {
  MeshData mesh = UpperFace(STONE);
  // The block's middle is (3, 5, 5), so its top is at 5.5 and its sides lie half a cell away in x
  // and z.
  ExpectCorners(mesh, {{2.5f, 5.5f, 5.5f}, {3.5f, 5.5f, 5.5f}, {3.5f, 5.5f, 4.5f}, {2.5f, 5.5f, 4.5f}});
  EXPECT_EQ(mesh.Buffers().Colors[0].B, 255);
  // Two triangles share the diagonal from corner 1 to corner 3. The indices start at 0 because the
  // mesh was empty.
  EXPECT_EQ(mesh.Buffers().Indices[size_t(MeshData::GetSubmeshId(STONE, Direction::Up))],
            (Native::MeshList<uint32_t>{1, 2, 3, 1, 3, 0}));
  // Fire ends 0.05 below the top of its cell. A height of 7 means 8 sixteenths, which puts the
  // face in the middle of the cell, at 5.
  EXPECT_FLOAT_EQ(UpperFace(BlockDatas::FireBlock).Buffers().Positions[0].Y, 5.45f);
  EXPECT_FLOAT_EQ(UpperFace(STONE.WithHeight(7)).Buffers().Positions[0].Y, 5);
}

TEST(MeshData, AWindowIsAsLargeAsTheFaceAndTurnsWithIt) {
  MeshBorders half(0, 0.5f, 0, 1, 0, 1);
  UvBorders window(ScaleType::Sliced, Engine::Vec2(0.5f));
  // Gives the size of the picture in tiles, of which 32 fit across the texture. Rounding at 64
  // keeps half tiles and drops smaller deviations. Differences are taken without abs, so a picture
  // that is mirrored would come out negative.
  auto width = [](const MeshData& mesh) {
    const auto& uvs = mesh.Buffers().Uvs;
    return std::pair(std::round((uvs[0].U - uvs[2].U) * 64) / 2, std::round((uvs[2].V - uvs[0].V) * 64) / 2);
  };
  // The face is half a cell wide in x and a whole one in z, yet U spans a whole tile and V half of
  // one: on this face U runs along z. On the North face below, U follows x and V the height.
  EXPECT_EQ(width(UpperFace(STONE, half, window)), std::pair(1.0f, 0.5f));
  MeshData mesh;
  mesh.FaceDataNorth(0, 0, 0, STONE, LightData(), half, window, true, false, Direction::South, Direction::None);
  EXPECT_EQ(width(mesh), std::pair(0.5f, 1.0f));
}

TEST(MeshData, LightAloneAddsColoursAlone) {
  MeshData mesh;
  mesh.OnlyLight = true;
  mesh.FaceDataEast(0, 0, 0, STONE, LightData(), {}, {}, false, false, Direction::South, Direction::None);
  // One colour for each corner, just as many as the full face would have, so that the colours
  // still match positions made earlier.
  EXPECT_EQ(mesh.Buffers().Colors.size(), 4u);
  EXPECT_TRUE(mesh.Buffers().Positions.empty());
}

TEST(MeshData, ABoxTurnsWithItsBlock) {
  using enum Direction;
  // The limits come in pairs for x, y and z. South is -z, so z from 0.5 to 1 is the half behind
  // the block.
  const MeshBorders back(0, 1, 0, 0.25f, 0.5f, 1);  // of a block that looks South
  const struct {
    Direction Facing;
    bool IsFixed;
    float MinX, MaxX, MinZ, MaxZ;
  } cases[] = {{South, false, 0, 1, 0.5f, 1},
               {East, false, 0, 0.5f, 0, 1},
               {North, false, 0, 1, 0, 0.5f},
               {West, false, 0.5f, 1, 0, 1},
               {East, true, 0, 1, 0.5f, 1}};
  for (const auto& c : cases) {
    MeshData mesh;
    // The box turns about the upright axis through the middle of the cell. For East, which looks
    // to +x, the back half becomes x from 0 to 0.5; a fixed box keeps its place whatever the face
    // is.
    mesh.AddSimpleCubeMeshData(0, 0, 0, STONE.WithFace(c.Facing), LightData(), back, c.IsFixed, true);
    ASSERT_EQ(mesh.Buffers().Positions.size(), 24u);
    Native::MeshPosition min = mesh.Buffers().Positions[0], max = min;
    for (auto [x, y, z] : mesh.Buffers().Positions) {
      min = {std::min(min.X, x), std::min(min.Y, y), std::min(min.Z, z)};
      max = {std::max(max.X, x), std::max(max.Y, y), std::max(max.Z, z)};
    }
    EXPECT_EQ(Engine::Vec4(min.X + 0.5f, max.X + 0.5f, min.Z + 0.5f, max.Z + 0.5f),
              Engine::Vec4(c.MinX, c.MaxX, c.MinZ, c.MaxZ))
        << ToString(c.Facing);
    // Turning leaves the height alone: 0.25 above the floor of the cell is -0.25 from its middle.
    EXPECT_EQ(max.Y, -0.25f);
  }
}

TEST(MeshData, RefusesPicturesThatStandNoWay) {
  MeshData mesh;
  // Only the turn of the picture varies here; Up and None are no ways for it to stand on an upper
  // face.
  auto add = [&](Direction turn) {
    mesh.FaceDataUp(0, 0, 0, STONE, LightData(), {}, {}, false, turn, Direction::None);
  };
  EXPECT_THROW(add(Direction::Up), std::invalid_argument);
  EXPECT_THROW(add(Direction::None), std::invalid_argument);
  // The turn is refused before anything is added, so a caught exception leaves no half a face
  // behind.
  EXPECT_TRUE(mesh.Buffers().Colors.empty());
}

TEST(MeshData, ALiquidFollowsTheHeightsAroundIt) {
  // Liquid on top of the cell to the North lifts the two corners on that side to full height.
  // Surfaces lie 0.075 lower than solid ones: 0.5 becomes 0.425, and the 0 of height 7 becomes
  // -0.075.
  LiquidNeighbors around{.ForwardUp = 1};
  MeshData mesh;
  mesh.FaceDataLiquid(Direction::Up, 0, 0, 0, BlockDatas::WaterBlock.WithHeight(7), LightData(), {}, false, around);
  ExpectCorners(mesh, {{-0.5f, 0.425f, 0.5f}, {0.5f, 0.425f, 0.5f}, {0.5f, -0.075f, -0.5f}, {-0.5f, -0.075f, -0.5f}});
  // Without this the four old corners would be counted with the new ones.
  mesh.Clear();
  around = {.IsDown = true, .IsForwardAir = true};
  // With liquid below, the lower edge sinks by 0.075 as well, from -0.5 to -0.575, so that it
  // meets the lowered surface of the cell underneath.
  mesh.FaceDataLiquid(Direction::North, 0, 0, 0, BlockDatas::WaterBlock, LightData(), {}, false, around);
  ExpectCorners(mesh, {{0.5f, -0.575f, 0.5f}, {0.5f, 0.425f, 0.5f}, {-0.5f, 0.425f, 0.5f}, {-0.5f, -0.575f, 0.5f}});
}

TEST(MeshData, TorchesAndFiresStandHangAndLean) {
  using enum Direction;
  auto standing = [](MeshData& mesh) {
    TorchMeshData::AddTorchBlockMeshData(mesh, 0, 16, 0, {ItemId::Torch, 0}, LightData(), 0.4375f, 0.5625f, 0.4375f,
                                         0.5625f, 0.625f);
  };
  // The wall is captured by value, as the returned function is called long after this parameter is
  // gone. The same holds for the cell in fire below.
  auto hanging = [](Direction wall) {
    return [wall](MeshData& mesh) {
      TorchMeshData::AddTorchBlockMeshDataDecor(mesh, 0, 16, 0, BlockData(ItemId::Torch, 1).WithOverlay(wall),
                                                LightData(), 0.125f, 0.625f);
    };
  };
  // The blocks around a fire; sides that a case leaves out are default blocks.
  struct Cell {
    BlockData Top, Bottom, Forward, Backward, Right, Left;
  };
  auto fire = [](Cell around) {
    return [around](MeshData& mesh) {
      FireMeshData::AddFireBlockMeshData(mesh, 0, 16, 0, BlockDatas::FireBlock, LightData(), around.Top, around.Bottom,
                                         around.Forward, around.Backward, around.Right, around.Left);
    };
  };
  const BlockData planks{ItemId::Wooden_Planks, 0};
  // In the second cell stone lies above as well, but beside planks that burn it adds no flames of
  // its own. In the third the fire to the left is no wall that burns, so the flames hang from the
  // ceiling.
  const Cell floor{.Bottom = STONE}, burningWall{.Top = STONE, .Right = planks},
      ceiling{.Top = STONE, .Left = BlockDatas::FireBlock};
  // Two opposite corners are enough to place a face. A leaning torch has its foot at the wall and
  // its head further in: for West, x goes from -0.5 at the foot to -0.1225 at the head. An overlay
  // of Up names no wall and gives the same foot as West. A picture of 0 x 0 means that its size is
  // not checked.
  const struct {
    const char* Name;
    std::function<void(MeshData&)> Build;
    size_t Faces, Face;
    std::array<float, 3> First, Third;      // corners of the face, from the middle of the cell
    std::array<float, 2> Picture = {0, 0};  // its size in tiles
  } cases[] = {
      {"standing, top", standing, 6, 0, {-0.0625f, 0.125f, 0.0625f}, {0.0625f, 0.125f, -0.0625f}, {0.125f, 0.125f}},
      {"standing, side", standing, 6, 2, {0.0625f, -0.5f, 0.0625f}, {-0.0625f, 0.125f, 0.0625f}, {0.125f, 0.625f}},
      {"head", hanging(West), 6, 0, {-0.1225f, 0.1875f, 0.0625f}, {0.0025f, 0.1875f, -0.0625f}, {0.125f, 0.125f}},
      {"side", hanging(West), 6, 2, {-0.375f, -0.2525f, 0.0625f}, {-0.1225f, 0.1875f, 0.0625f}, {0.125f, 0.625f}},
      {"foot West", hanging(West), 6, 1, {-0.5f, -0.2525f, -0.0625f}, {-0.375f, -0.2525f, 0.0625f}},
      {"foot nowhere", hanging(Up), 6, 1, {-0.5f, -0.2525f, -0.0625f}, {-0.375f, -0.2525f, 0.0625f}},
      {"foot North", hanging(North), 6, 1, {-0.0625f, -0.2525f, 0.5f}, {0.0625f, -0.2525f, 0.375f}},
      {"foot East", hanging(East), 6, 1, {0.5f, -0.2525f, 0.0625f}, {0.375f, -0.2525f, -0.0625f}},
      {"foot South", hanging(South), 6, 1, {0.0625f, -0.2525f, -0.5f}, {-0.0625f, -0.2525f, -0.375f}},
      {"floor, North", fire(floor), 18, 2, {0.5f, -0.5f, 0.45f}, {-0.5f, 0.5f, 0.1f}},
      {"floor, South", fire(floor), 18, 6, {-0.5f, -0.5f, -0.45f}, {0.5f, 0.5f, -0.1f}},
      {"floor, West", fire(floor), 18, 14, {-0.45f, -0.5f, 0.5f}, {-0.1f, 0.5f, -0.5f}},
      {"burning wall alone", fire(burningWall), 4, 1, {0.35f, -0.5f, -0.5f}, {0.25f, 0.5f, 0.5f}},
      {"ceiling", fire(ceiling), 4, 1, {-0.5f, 0.15f, 0.5f}, {0.5f, 0.45f, -0.5f}},
  };
  for (const auto& [name, build, faces, face, first, third, picture] : cases) {
    SCOPED_TRACE(name);
    MeshData mesh;
    build(mesh);
    ASSERT_EQ(mesh.Buffers().Positions.size(), faces * 4);
    // Corners 0 and 2 of a face lie across from each other. Height 16 is 0 in its section, so
    // positions can be compared without an offset.
    for (const auto& [corner, expected] : {std::pair(face * 4, first), std::pair(face * 4 + 2, third)}) {
      auto [x, y, z] = mesh.Buffers().Positions[corner];
      EXPECT_NEAR(x, expected[0], 1e-6f);
      EXPECT_NEAR(y, expected[1], 1e-6f);
      EXPECT_NEAR(z, expected[2], 1e-6f);
    }
    if (picture[0] == 0) continue;
    // Times 32 turns texture coordinates into tiles, so the side of a torch shows 2 x 10
    // sixteenths, 0.125 x 0.625. The absolute value leaves open which way the picture runs.
    const auto from = mesh.Buffers().Uvs[face * 4], to = mesh.Buffers().Uvs[face * 4 + 2];
    EXPECT_NEAR(std::abs(to.U - from.U) * 32, picture[0], 0.01f);
    EXPECT_NEAR(std::abs(to.V - from.V) * 32, picture[1], 0.01f);
  }
  MeshData mesh;
  fire({.Left = STONE})(mesh);  // stone does not burn
  EXPECT_TRUE(mesh.Buffers().Positions.empty());
}

TEST(MeshData, BlocksThatAreNoCubesHaveShapesOfTheirOwn) {
  using enum Direction;
  using Id = ItemId;
  // For blocks whose shape follows from their additional data. For fences and panes its bits are
  // West 1, North 2, East 4 and South 8, so 9 joins South and West and 7 all but South.
  const auto data = [](Id id, uint8_t additional) { return BlockData(id, 0).WithAdditional(additional); };
  // A count of 0 means that NonCubeData adds nothing for the block. Otherwise 24 corners make a
  // box: the pot has five of them, 120, to which the daisy adds two crossed faces, 8, and the
  // cactus one box. A cake loses width with its data: 2 sixteenths are left at 6 and none at 7,
  // though all its six faces are still added.
  const struct {
    const char* Name;
    BlockData Block;
    size_t Corners;
    std::array<float, 6> Box = {};  // around them all, in the cell: X, Y, Z
  } cases[] = {
      {"cube", STONE, 0},
      {"lever", {Id::Lever, 0}, 0},
      {"flower", BlockDatas::PoppyBlock, 8, {0, 1, 0, 1, 0, 1}},
      {"tall grass", BlockDatas::TallGrassBlock, 8, {0, 1, 0, 0.5625f, 0, 1}},
      {"vines", BlockDatas::VinesEast, 4, {0.99f, 0.99f, 0, 1, 0, 1}},
      {"vines on a ceiling", BlockDatas::VinesEast.WithOverlay(Up), 0},
      {"empty pot", data(Id::Flower_Pot_Block, 0), 120, {0.3125f, 0.6875f, 0, 0.375f, 0.3125f, 0.6875f}},
      {"pot with a daisy", data(Id::Flower_Pot_Block, 0x81), 128, {0, 1, 0, 1.3125f, 0, 1}},
      {"pot with a cactus", data(Id::Flower_Pot_Block, 9), 144, {0.3125f, 0.6875f, 0, 1, 0.3125f, 0.6875f}},
      {"cocoa", BlockData(Id::Cocoa, 0).WithFace(South), 28, {0.375f, 0.625f, 0.375f, 1, 0.6875f, 1}},
      {"open door", BlockData(Id::Wooden_door, 4).WithFace(South), 24, {0, 0.1875f, 0, 1, 0, 1}},
      {"open door, other hinge", BlockData(Id::Wooden_door, 6).WithFace(South), 24, {0.8125f, 1, 0, 1, 0, 1}},
      {"wall", data(Id::Cobblestone_Wall, 0), 24, {0.2f, 0.8f, 0, 1, 0.2f, 0.8f}},
      {"fence to South and West", data(Id::Oak_Fence, 9), 120, {0, 0.7f, 0, 1, 0, 0.7f}},
      {"lone pane", data(Id::Glass_Pane, 0), 48, {0, 1, 0, 1, 0, 1}},
      {"pane to North", data(Id::Glass_Pane, 2), 24, {0.45f, 0.55f, 0, 1, 0.5f, 1}},
      {"pane to East, West and North", data(Id::Glass_Pane, 7), 48, {0, 1, 0, 1, 0.45f, 1}},
      {"wall sign", data(Id::Wall_Sign, 0), 24, {0, 1, 0.3f, 0.9f, 0.9f, 1}},
      {"standing sign to West", data(Id::Standing_Sign, 1), 48, {0.45f, 0.55f, 0, 1, 0, 1}},
      {"painting", BlockData(Id::Painting, 0).WithFace(East), 24, {0, 0.1f, 0, 1, 0, 1}},
      {"item frame", BlockData(Id::Item_Frame, 0).WithFace(East), 120, {0, 0.0625f, 0.125f, 0.875f, 0.125f, 0.875f}},
      {"stairs", data(Id::Cobblestone_Stairs, 0x90).WithFace(East), 48, {0, 1, 0, 1, 0, 1}},
      {"spawner", {Id::Monster_Spawner, 0}, 48, {0.0625f, 0.9375f, 0.0625f, 0.9375f, 0.0625f, 0.9375f}},
      {"stem of a melon to North",
       BlockData(Id::Melon_Stem, 8).WithFace(North).WithHeight(3),
       4,
       {0, 1, 0, 0.25f, 0.5f, 0.5f}},
      {"stem of a melon to East",
       BlockData(Id::Melon_Stem, 8).WithFace(East).WithHeight(3),
       4,
       {0.5f, 0.5f, 0, 1, 0, 1}},
      {"bed", BlockData(Id::Bed, 0).WithFace(South).WithHeight(8), 40, {0, 1, 0, 0.6875f, 0, 1}},
      {"gate", BlockData(Id::Oak_fence_gate, 0).WithFace(East), 120, {0, 1, 0.25f, 0.9375f, 0, 1}},
      {"thin gate",
       BlockData(Id::Oak_fence_gate, 0).WithFace(East).WithWidth(1),
       120,
       {0.4375f, 0.5625f, 0.25f, 0.9375f, 0, 1}},
      {"torch", BlockData(Id::Torch, 0).WithWidth(3), 24, {0.375f, 0.625f, 0, 0.625f, 0.375f, 0.625f}},
      {"last of a cake", {Id::Cake_Block, 7}, 24, {0.0625f, 0.0625f, 0, 0.625f, 0.0625f, 0.9375f}},
      {"eaten cake", {Id::Cake_Block, 6}, 24, {0.0625f, 0.1875f, 0, 0.625f, 0.0625f, 0.9375f}},
      {"cauldron", data(Id::Cauldron, 3), 24, {0, 1, 0, 0.7f, 0, 1}},
      {"anvil", BlockData(Id::Anvil, 0).WithFace(South), 264, {0, 1, 0, 1, 0.1875f, 0.8125f}},
      {"piston head", BlockData(Id::Piston_Head, 0).WithFace(Down), 72, {0, 1, 0, 0.9921875f, 0, 1}},
  };
  for (const auto& [name, block, corners, box] : cases) {
    SCOPED_TRACE(name);
    // Both passes must give the same number of colours, or new light would not fit a mesh that was
    // built before.
    for (const bool onlyLight : {false, true}) {
      MeshData mesh;
      mesh.OnlyLight = onlyLight;
      mesh.NonCubeData(0, 16, 0, block, LightData(), {}, {}, {}, {}, {}, {});
      const auto& positions = mesh.Buffers().Positions;
      EXPECT_EQ(mesh.Buffers().Colors.size(), corners);
      ASSERT_EQ(positions.size(), onlyLight ? 0 : corners);
      EXPECT_EQ(mesh.Buffers().Uvs.size(), positions.size());
      // The smallest and largest of an empty range are undefined, so blocks without corners and
      // the pass for light stop here.
      if (positions.empty()) continue;
      // Finds the extent on one axis, given as a pointer to the member, and shifts it by half a
      // cell to match the box in the table.
      const auto limits = [&](float Native::MeshPosition::*axis) {
        const auto [min, max] = std::ranges::minmax(positions, {}, axis);
        return std::array{min.*axis + 0.5f, max.*axis + 0.5f};
      };
      const auto x = limits(&Native::MeshPosition::X), y = limits(&Native::MeshPosition::Y),
                 z = limits(&Native::MeshPosition::Z);
      const std::array found{x[0], x[1], y[0], y[1], z[0], z[1]};
      for (size_t i = 0; i < 6; ++i) EXPECT_NEAR(found[i], box[i], 1e-5f) << i;
    }
  }
}

TEST(MeshData, PicturesTurnWithBedsPodsAndPistonHeads) {
  using enum Direction;
  using Id = ItemId;
  // The order of the two corners tells a turned or mirrored picture from a plain one: {1, 1} to
  // {0, 0} is turned by half, and the two sides of the bed differ only in the way U runs.
  const struct {
    const char* Name;
    BlockData Block;
    size_t Face;                        // in the order in which they are added
    std::array<float, 2> First, Third;  // what two corners show, in the tile
  } cases[] = {
      {"bed, top", BlockData(Id::Bed, 0).WithFace(East), 0, {1, 1}, {0, 0}},
      {"bed, its mirrored side", BlockData(Id::Bed, 0).WithFace(South), 6, {0, 0}, {1, 1}},
      {"bed, opposite side", BlockData(Id::Bed, 0).WithFace(South), 8, {1, 0}, {0, 1}},
      {"pod, side", BlockData(Id::Cocoa, 0).WithFace(East), 2, {0.9375f, 0.375f}, {0.6875f, 0.75f}},
      {"pod, top", BlockData(Id::Cocoa, 0).WithFace(East), 0, {0.9375f, 0.375f}, {0.6875f, 0.75f}},
      {"stem to West", BlockData(Id::Cocoa, 0).WithFace(West), 6, {0.75f, 0.75f}, {1, 1}},
      {"stem to South", BlockData(Id::Cocoa, 0).WithFace(South), 6, {1, 0.75f}, {0.75f, 1}},
      {"piston head that looks up", BlockData(Id::Piston_Head, 0).WithFace(Up), 0, {1, 1}, {0, 0}},
      {"piston head that looks West", BlockData(Id::Piston_Head, 0).WithFace(West), 0, {1, 0}, {0, 0.09375f}},
  };
  for (const auto& [name, block, face, first, third] : cases) {
    SCOPED_TRACE(name);
    MeshData mesh;
    mesh.NonCubeData(0, 0, 0, block, LightData(), {}, {}, {}, {}, {}, {});
    // Keeps the third corner of the face within the list before it is read.
    ASSERT_GT(mesh.Buffers().Uvs.size(), face * 4 + 2);
    const auto from = mesh.Buffers().Uvs[face * 4], to = mesh.Buffers().Uvs[face * 4 + 2];
    // The tile is found from the smaller coordinate, since a corner on the far edge would already
    // count as the next tile. What remains after taking it off is the place within the tile, from
    // 0 to 1.
    const float tileU = std::floor(std::min(from.U, to.U) * 32), tileV = std::floor(std::min(from.V, to.V) * 32);
    EXPECT_NEAR(from.U * 32 - tileU, first[0], 0.004f);
    EXPECT_NEAR(from.V * 32 - tileV, first[1], 0.004f);
    EXPECT_NEAR(to.U * 32 - tileU, third[0], 0.004f);
    EXPECT_NEAR(to.V * 32 - tileV, third[1], 0.004f);
  }
}

TEST(MeshData, AKindMayBringItsOwnMesh) {
  const BlockData lever(ItemId::Lever, 0);
  // The kind is shared by every lever in the program, so the shape given here would show in other
  // tests too.
  auto& kind = const_cast<Block&>(lever.InnerBlock());
  kind.Vertices = {{0, 0, 0}, {0, 1, 0}, {1, 1, 0.5f}};
  kind.Triangles = {0, 1, 2};
  kind.Uv = {{0, 0}, {0, 1}, {1, 1}};
  // The face puts four corners in first, so that the indices of the own mesh have to be moved on
  // by 4.
  MeshData mesh = UpperFace(STONE);
  mesh.NonCubeData(3, 37, 5, lever, LightData(), {}, {}, {}, {}, {}, {});
  // Cleared before the first assertion, which may leave the test early; elsewhere a lever is
  // expected to have no corners.
  kind.Vertices.clear();
  kind.Triangles.clear();
  kind.Uv.clear();
  const auto& buffers = mesh.Buffers();
  ASSERT_EQ(buffers.Positions.size(), 7u);
  EXPECT_EQ(buffers.Colors.size(), 7u);
  EXPECT_EQ(buffers.Uvs[6].V, 1);
  const auto [x, y, z] = buffers.Positions[6];
  // Own corners are added to the cell's position as they are, without the half cell: (3, 5, 5) +
  // (1, 1, 0.5). Their last index, 2, becomes 6.
  EXPECT_EQ(Engine::Vec3(x, y, z), Engine::Vec3(4, 6, 5.5f));
  EXPECT_EQ(buffers.Indices[size_t(MeshData::GetSubmeshId(lever, Direction::None))].back(), 6u);
}

TEST(UvBorders, WindowsAreWholeCutOrGiven) {
  // The pair is the middle of the window. At full size it reaches 0.5 to each side, so MinY is
  // 0.3125 - 0.5 = -0.1875, outside the tile.
  UvBorders sliced(ScaleType::Sliced, {0.5f, 0.3125f});
  UvBorders whole = UvBorders::InitUvBorders(sliced);
  EXPECT_EQ(whole.MinY, -0.1875f);
  // The size is laid around the same middle: 0.5 - 0.125 / 2 = 0.4375 and 0.3125 + 0.625 / 2 =
  // 0.625.
  sliced.SetSize({0.125f, 0.625f});
  EXPECT_EQ(sliced.MinX, 0.4375f);
  EXPECT_EQ(sliced.MaxY, 0.625f);
  UvBorders unset;
  // Limits alone do not make a window: with no scale type given, the 7 is dropped for the default.
  unset.MaxX = 7;
  EXPECT_EQ(UvBorders::InitUvBorders(unset), UvBorders::Default);
  // A cut window needs a middle, and a simple one must not have any.
  EXPECT_THROW(UvBorders{ScaleType::Sliced}, std::invalid_argument);
  EXPECT_THROW(UvBorders(ScaleType::Simple, Engine::Vec2(0)), std::invalid_argument);
}

}  // namespace
}  // namespace Qel::Quarvo
