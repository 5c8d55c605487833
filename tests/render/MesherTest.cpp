/*
 * Small block scenes are turned into meshes, and what comes out is compared with counts, colours
 * and texture places worked out by hand. The mesh tests put blocks into a Scene and call Mesh,
 * which runs MeshSection on the middle section alone; QuadsOf then sums up the buffers as quads
 * for each submesh. Blocks and light must be in place before Mesh is called, since it starts from
 * empty buffers and reads what the Scene holds at that moment. The last three tests go one step
 * further: which faces of a section see each other, and how FilterVisible turns such masks into
 * marks of what is seen.
 */
#include "native/Mesher.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <random>

#include "blocks/looks/GameMeshTables.h"
#include "helpers/values/ColorExtra.h"
#include "native/BlockDatas.h"

namespace Qel::Quarvo {
namespace {

using Native::MeshBuffers;
using enum SubmeshID;
using Quads = std::map<SubmeshID, int>;

const BlockData STONE_CUBE{ItemId::Stone, 0}, GRASS{ItemId::Grass_Block, 0}, GLASS{ItemId::Glass, 0},
    WATER{ItemId::Flowing_Water, 0}, AIR;

// Nine columns of air in full daylight; the section in the middle is looked at.
struct Scene {
  // Stored by (z + 1) * 3 + (x + 1), so the middle column is number 4. Input points into this
  // array, so a Scene must stay where it was built: a copy would still mesh the blocks of the
  // first one.
  std::array<Native::ColumnSections, 9> Columns;
  Native::SectionMeshInput Input;

  Scene() {
    for (int i = 0; i < 9; ++i) {
      Columns[size_t(i)].Cells.fill(Native::SectionCells::Uniform(AIR));
      Columns[size_t(i)].Light.fill(Native::SectionLight::Uniform(LightData::ResetLight));
      Input.Columns.Columns[size_t(i)] = &Columns[size_t(i)];
    }
    // Section 4 holds the cells that Set calls y 0 to 15; 3 and 5 lie below and above it.
    Input.Section = 4;
  }
  // The shift rounds down below zero too, and & 15 gives the place inside the column: Set(-1, 0,
  // 16, b) goes to column (1 + 1) * 3 - 1 + 1 = 6, cell 15, 0, 0. The light of the cell stays as
  // it was.
  void Set(int x, int y, int z, BlockData block) {  // from the low corner of the section, up to one column outside
    Native::ColumnSections& column = Columns[size_t(((z >> 4) + 1) * 3 + (x >> 4) + 1)];
    column.Cells[size_t(4 + (y >> 4))].Writable()[Native::CellIndex(x & 15, y & 15, z & 15)] = block;
  }
  // The upper ends are left out, so Fill(5, 5, 5, 7, 6, 6, b) sets two cells.
  void Fill(int x0, int y0, int z0, int x1, int y1, int z1, BlockData block) {
    for (int x = x0; x < x1; ++x) {
      for (int y = y0; y < y1; ++y) {
        for (int z = z0; z < z1; ++z) Set(x, y, z, block);
      }
    }
  }
  MeshBuffers Mesh() const {
    MeshBuffers out;
    MeshSection(Input, GameMeshTables(), nullptr, out);
    return out;
  }
};

// Two triangles of three indices make a quad, hence the 6. A list without indices gets no entry,
// so an expected map leaves a kind out instead of giving it a 0. The checks are EXPECT because
// ASSERT needs a function that returns nothing.
Quads QuadsOf(const MeshBuffers& mesh) {
  EXPECT_EQ(mesh.Colors.size(), mesh.Positions.size());
  EXPECT_EQ(mesh.Uvs.size(), mesh.Positions.size());
  Quads quads;
  for (size_t list = 0; list < mesh.Indices.size(); ++list) {
    for (uint32_t index : mesh.Indices[list]) EXPECT_LT(index, mesh.Positions.size());
    if (!mesh.Indices[list].empty()) quads[SubmeshID(list)] = int(mesh.Indices[list].size() / 6);
  }
  return quads;
}

TEST(Mesher, GivesExactlyTheRightFaces) {
  struct Case {
    const char* Name;
    void (*Build)(Scene&);
    Quads Expected;
  };
  const Case cases[] = {
      {"one cube", [](Scene& s) { s.Set(5, 5, 5, STONE_CUBE); }, {{GreedyOpaque, 6}}},
      {"two that merge", [](Scene& s) { s.Fill(5, 5, 5, 5 + 2, 6, 6, STONE_CUBE); }, {{GreedyOpaque, 6}}},
      {"two of different kinds",
       [](Scene& s) {
         // Twelve faces less the two that touch; unlike blocks do not merge, so ten are left.
         s.Set(5, 5, 5, STONE_CUBE);
         s.Set(6, 5, 5, GRASS);
       },
       {{GreedyOpaque, 10}}},
      {"glass beside stone",
       [](Scene& s) {
         // The stone keeps its face towards the glass, through which it is seen. The two glass
         // blocks merge into one box and lose the end against the stone: 6 - 1 = 5.
         s.Set(5, 5, 5, STONE_CUBE);
         s.Fill(6, 5, 5, 8, 6, 6, GLASS);
       },
       {{GreedyOpaque, 6}, {GreedyTransparent, 5}}},
      {"a rail on a floor",  // the floor keeps its face below the rail
       [](Scene& s) {
         s.Fill(4, 4, 4, 7, 5, 7, STONE_CUBE);
         s.Set(5, 5, 5, BlockData(ItemId::Rail, 0).WithHeight(1).WithAdditional(10));
       },
       {{GreedyOpaque, 6}, {Cutout, 1}}},
      {"leaves hide each other, but neither trunk nor ground, which one sees through their holes",
       [](Scene& s) {
         // Of the opaque quads, 5 are the sides and bottom of the floor, 4 its top, cut into
         // rectangles around the cell under the trunk, and 5 the sides and top of the trunk. The
         // leaves keep four sides and a top.
         s.Fill(0, 0, 0, 16, 1, 16, STONE_CUBE);
         s.Fill(5, 1, 5, 8, 4, 8, BlockData(ItemId::Leaves, 0));
         s.Fill(6, 1, 6, 7, 3, 7, BlockData(ItemId::Wood, 0));
       },
       {{GreedyOpaque, 5 + 4 + 5}, {GreedyLeaves, 5}}},
      {"a pool: its surface from above and from below",
       [](Scene& s) {
         // The stone has 5 outer quads, 4 on top around the hole and 5 inside the hole. Water
         // surfaces are not merged: four cells, two sides each, make 8.
         s.Fill(0, 0, 0, 16, 2, 16, STONE_CUBE);
         s.Fill(5, 1, 5, 7, 2, 7, WATER);
       },
       {{GreedyOpaque, 14}, {Water, 8}}},
      {"a block of water on a floor",
       [](Scene& s) {
         s.Fill(4, 4, 4, 7, 5, 7, STONE_CUBE);
         s.Set(5, 5, 5, WATER);
       },
       {{GreedyOpaque, 6}, {Water, 6}}},
      {"a door", [](Scene& s) { s.Set(5, 5, 5, BlockData(ItemId::Wooden_door, 0).WithWidth(7)); }, {{Cutout, 5}}},
      {"a slab on stone: the stone keeps its upper face, the slab loses its lower one",
       [](Scene& s) {
         s.Set(5, 5, 5, STONE_CUBE);
         s.Set(5, 6, 5, BlockData(ItemId::Stone_Slab, 0).WithHeight(7));
       },
       {{GreedyOpaque, 6}, {Cutout, 5}}},
      {"two slabs hide each other's sides",
       [](Scene& s) {
         // 2 * 6 less the two that touch; merged like cubes, the pair would come to 6.
         s.Set(5, 5, 5, BlockData(ItemId::Stone_Slab, 0).WithHeight(7));
         s.Set(6, 5, 5, BlockData(ItemId::Stone_Slab, 0).WithHeight(7));
       },
       {{Cutout, 10}}},
      {"stairs",
       [](Scene& s) { s.Set(5, 5, 5, BlockData(ItemId::Oak_Wood_Stairs, 0).WithAdditional(0x83)); },
       {{Cutout, 11}}},
      {"at the border of a column that is there",
       [](Scene& s) {
         s.Set(15, 5, 5, STONE_CUBE);
         // This cube lies outside the meshed section: it adds no quads and just hides one face of
         // the other.
         s.Set(16, 5, 5, STONE_CUBE);
       },
       {{GreedyOpaque, 5}}},
      {"at the border of a column that is missing",
       [](Scene& s) {
         s.Set(15, 5, 5, STONE_CUBE);
         // A column that is null hides faces as solid ground would, so the face at x = 16 is left
         // out.
         s.Input.Columns.At(1, 0) = nullptr;
       },
       {{GreedyOpaque, 5}}},
      {"all air", [](Scene&) {}, {}},
      {"a sealed cave",
       [](Scene& s) {
         // One layer more than the section on each side, or the outside of the stone would be
         // counted too.
         s.Fill(-1, -1, -1, 17, 17, 17, STONE_CUBE);
         s.Fill(4, 4, 4, 8, 8, 8, AIR);
       },
       {{GreedyOpaque, 6}}},
      {"a blueprint hides nothing",
       [](Scene& s) {
         BlockData plan = STONE_CUBE;
         plan.SetIsBlueprint(true);
         s.Set(7, 5, 5, plan);  // not to be seen
         plan.SetIsVisible(true);
         s.Set(5, 5, 5, plan);
         // The stone keeps six faces between two plans, while the visible plan loses the one that
         // touches the stone.
         s.Set(6, 5, 5, STONE_CUBE);
       },
       {{GreedyOpaque, 6}, {Blueprint, 5}}},
      {"blueprints show no faces between them",
       [](Scene& s) {
         // Plans are not merged: 12 - 2 = 10, where two stacked stone cubes would give 6.
         BlockData plan = STONE_CUBE;
         plan.SetIsBlueprint(true);
         plan.SetIsVisible(true);
         s.Set(5, 5, 5, plan);
         s.Set(5, 6, 5, plan);
       },
       {{Blueprint, 10}}},
  };
  for (const Case& test : cases) {
    // A new scene for each case, because Build may change Input as well as blocks.
    Scene scene;
    scene.Input.SmoothLight = false;
    test.Build(scene);
    EXPECT_EQ(QuadsOf(scene.Mesh()), test.Expected) << test.Name;
  }
}

TEST(Mesher, SurvivesAnyBytes) {
  // With a fixed seed a failure comes back in the next run.
  std::mt19937_64 random(3);
  for (int round = 0; round < 12; ++round) {
    Scene scene;
    for (Native::ColumnSections& column : scene.Columns) {
      // The meshed section with the layers right below and above it, in all nine columns, so its
      // neighbours are random too.
      for (int section = 3; section < 6; ++section) {
        BlockData* cells = column.Cells[size_t(section)].Writable();
        // The first rounds are any blocks in any state; the last ones go through all variants of one kind.
        for (int i = 0; i < Native::SECTION_CELLS; ++i) {
          cells[i] = BlockData::FromBits(random());
          // From round 4 on the item is one of the first 256 and the state data 0 to 3; the other
          // bits stay random.
          if (round > 3) cells[i].SetItemId(ItemId(random() % 256)), cells[i].SetStateData(uint8_t(random() % 4));
        }
      }
    }
    MeshBuffers mesh = scene.Mesh();
    QuadsOf(mesh);
    for (Native::MeshPosition p : mesh.Positions) {
      // Shapes may stick out of the section by one cell, and by two at the top.
      ASSERT_TRUE(p.X >= -1 && p.X <= 17 && p.Y >= -1 && p.Y <= 18 && p.Z >= -1 && p.Z <= 17);
    }
    for (Native::MeshUv uv : mesh.Uvs) ASSERT_TRUE(uv.U >= 0 && uv.U <= 2048 && uv.V >= 0 && uv.V <= 1024);
  }
}

TEST(Mesher, RepeatsATileOverAMergedFaceAndShadesItsCorners) {
  Scene scene;
  scene.Fill(0, 0, 0, 16, 1, 16, GRASS);
  MeshBuffers mesh = scene.Mesh();
  const TileMap::Cell cell = TileMap::cells()[size_t(TileMap::TileIds::GrassBlock)][4];
  const TileMap::Cell top = TileMap::wides()[size_t(TileMap::IndexOf(cell))];
  ASSERT_NE(top, TileMap::Cell()) << "meadows have a wide picture";
  for (size_t i = 0; i < mesh.Positions.size(); ++i) {
    if (mesh.Colors[i].B != 255) continue;  // only the upper face is fully bright
    // Each tile has a slot of 32 units, with wide pictures from slot 32 on. Inside it one unit is
    // one block, starting at 8: for column 0, U runs from 1032 at x = 0 to 1048 at x = 16.
    EXPECT_EQ(mesh.Uvs[i].U, float((32 + top.Column) * 32 + 8) + std::nearbyint(mesh.Positions[i].X));
    EXPECT_EQ(mesh.Uvs[i].V, float(top.Row * 32 + 8) + std::nearbyint(mesh.Positions[i].Z));
  }
  EXPECT_EQ(QuadsOf(mesh), (Quads{{GreedyOpaque, 6}}));

  // Two of the four cells around a corner at the foot of a wall are dark.
  for (int z = -1; z < 17; ++z) {
    // The wall reaches one cell beyond the section at both ends, because corners at z = 0 and z =
    // 16 also take light from the neighbouring columns. Light in a Scene does not follow the
    // blocks, so it is darkened by hand.
    scene.Set(8, 1, z, STONE_CUBE);
    Native::ColumnSections& column = scene.Columns[size_t(((z >> 4) + 1) * 3 + 1)];
    column.Light[4].Writable()[Native::CellIndex(8, 1, z & 15)] = LightData(0, 0);
  }
  mesh = scene.Mesh();
  // Two lit cells of four have a mean of 7.5 out of 15, taken as 7. The curve makes it 0.467 * (1
  // + 0.5 * 0.533) = 0.591, and 56 + 199 * 0.591 = 173.6 is cut to 173. Full light gives 1 and
  // thus the 255 looked for above.
  constexpr double HALF = 7.0 / 15, SEEN = HALF * (1 + 0.5 * (1 - HALF));
  int corners = 0;
  for (size_t i = 0; i < mesh.Positions.size(); ++i) {
    auto [x, y, z] = mesh.Positions[i];
    if (std::nearbyint(x) == 8 && y == 1 && mesh.Colors[i].B == int(56 + 199 * SEEN)) ++corners;
  }
  EXPECT_EQ(corners, 2) << "one strip of floor along the wall";
}

// However faces are merged, and whichever way a block was turned when it was placed.
TEST(Mesher, AWidePictureGoesOnFromFaceToFace) {
  const BlockData blocks[] = {AIR, STONE_CUBE, STONE_CUBE.WithFace(Direction::East), STONE_CUBE.WithFace(Direction::Up),
                              STONE_CUBE.WithHeight(12)};
  Scene scene;
  scene.Fill(1, 3, 2, 16, 12, 15, STONE_CUBE);
  // The generator starts from its fixed default seed. Four bits for each axis keep every place
  // inside the section.
  std::minstd_rand random;
  for (int i = 0; i < 200; ++i) {
    const auto bits = int(random());
    scene.Set(bits & 15, bits >> 4 & 15, bits >> 8 & 15, blocks[i % 5]);
  }
  const MeshBuffers mesh = scene.Mesh();
  std::map<int, int> sides;
  for (size_t i = 0; i < mesh.Positions.size(); i += 4) {
    const auto &a = mesh.Positions[i], &b = mesh.Positions[i + 1], &c = mesh.Positions[i + 2];
    // The cross product of two edges gives the normal and so the side. Components within 0.1 of
    // zero count as none.
    const float x = (b.Y - a.Y) * (c.Z - a.Z) - (b.Z - a.Z) * (c.Y - a.Y),
                y = (b.Z - a.Z) * (c.X - a.X) - (b.X - a.X) * (c.Z - a.Z),
                z = (b.X - a.X) * (c.Y - a.Y) - (b.Y - a.Y) * (c.X - a.X);
    const int side = z < -0.1f ? 0 : x > 0.1f ? 1 : z > 0.1f ? 2 : x < -0.1f ? 3 : y > 0.1f ? 4 : 5;
    ++sides[side];
    for (size_t k = i; k < i + 4; ++k) {
      const auto [px, py, pz] = mesh.Positions[k];
      // Where the picture's right and up point on each side: at low z its right is higher x, on
      // the opposite side lower x.
      const float right[] = {px, pz, -px, -pz, px, px}, up[] = {py, py, py, py, pz, -pz};
      ASSERT_GE(mesh.Uvs[k].U, 1024) << "stone has a wide picture";
      // A wide picture spans 4 blocks, so U less the place must be a multiple of 4: at px = 5, a U
      // of 1037 leaves 1032 = 4 * 258. The remainder lies between -2 and 2, so a small error stays
      // small on both sides of a multiple.
      EXPECT_NEAR(std::remainder(mesh.Uvs[k].U - right[side], 4), 0, 0.01) << side;
      EXPECT_NEAR(std::remainder(mesh.Uvs[k].V - up[side], 4), 0, 0.01) << side;
    }
  }
  // Without this, a side that has no faces would go unchecked unnoticed.
  EXPECT_EQ(sides.size(), 6u);
}

TEST(Mesher, TellsWhereInTheAtlasARepeatedTileIs) {
  struct Case {
    Native::MeshUv Greedy, Shown;  // in cells of the atlas
  };
  // A plain tile starts again after each block: in the second case 10.25 - 8 = 2.25 leaves 0.25,
  // so U is 5.25. A wide one starts again after four: in the third, U is 12 + 3.5, and 6.25 leaves
  // 2.25, so V is 16 + 2.25.
  constexpr Case CASES[] = {{{8, 8}, {0, 0}},
                            {{32 * 5 + 10.25f, 32 * 31 + 8.5f}, {5.25f, 31.5f}},
                            {{32 * (32 + 12) + 8 + 3.5f, 32 * 16 + 8 + 6.25f}, {15.5f, 18.25f}}};
  for (const Case& c : CASES) {
    const Native::MeshUv shown = Native::RepeatedUv(c.Greedy);
    // RepeatedUv answers in parts of the whole atlas, which is 32 cells across. Quarters of a cell
    // are exact in binary, so no tolerance is needed.
    EXPECT_EQ(shown.U * 32, c.Shown.U);
    EXPECT_EQ(shown.V * 32, c.Shown.V);
  }
}

// The flat middle of a lake is written by another way than its shores.
TEST(Mesher, SwampWaterHasItsOwnColourFromShoreToShore) {
  Scene scene;
  scene.Fill(0, 0, 0, 16, 1, 16, STONE_CUBE);
  scene.Fill(2, 0, 2, 14, 1, 14, BlockData(ItemId::Flowing_Water, 1));
  const MeshBuffers mesh = scene.Mesh();
  const auto& water = mesh.Indices[size_t(Water)];
  // An empty list would pass the loop below without one check.
  ASSERT_FALSE(water.empty());
  for (uint32_t corner : water) EXPECT_EQ(mesh.Colors[corner].R, ColorExtra::SwampWaterPaletteOffset);
}

// The textures of liquids move towards lower U.
TEST(Mesher, LiquidsRunDownAndAwayFromTheirSource) {
  Scene scene;
  scene.Set(5, 5, 5, WATER);
  scene.Set(6, 5, 5, WATER.WithHeight(7));
  scene.Set(10, 5, 5, WATER);  // alone and still
  const MeshBuffers mesh = scene.Mesh();
  int walls = 0, slopes = 0;
  for (size_t i = 0; i < mesh.Positions.size(); ++i) {
    // The edge to the next corner of the same quad; the last corner goes back to the first, such
    // as 7 to 4.
    const size_t next = i % 4 == 3 ? i - 3 : i + 1;
    const auto &one = mesh.Positions[i], &other = mesh.Positions[next];
    if (one.Y == other.Y) continue;
    const bool isWall = one.X == other.X && one.Z == other.Z;
    ++(isWall ? walls : slopes);
    // The higher end of an edge needs the greater U. Both differences then have the same sign,
    // whichever end comes first.
    EXPECT_GT((mesh.Uvs[i].U - mesh.Uvs[next].U) * (one.Y - other.Y), 0) << (isWall ? "wall" : "slope");
  }
  // The touching pair has 3 + 3 walls and the single block 4.
  EXPECT_EQ(walls, 2 * 10) << "two upright edges each";
  EXPECT_EQ(slopes, 2 + 2) << "of the surface, and of the walls below it";
}

// Beside a step in the water its surface reaches up to what lies on it; in one plane the two would show in stripes.
TEST(Mesher, WaterEndsBelowABlock) {
  Scene scene;
  // Three rows of water, the outer two a block higher than the middle one, and glass on one cell
  // of the middle row.
  scene.Fill(5, 5, 5, 7, 6, 6, WATER);
  scene.Fill(5, 6, 4, 7, 7, 5, WATER);
  scene.Fill(5, 5, 4, 7, 6, 5, WATER);
  scene.Fill(5, 6, 6, 7, 7, 7, WATER);
  scene.Fill(5, 5, 6, 7, 6, 7, WATER);
  scene.Set(5, 6, 5, GLASS);
  const MeshBuffers mesh = scene.Mesh();
  const auto& water = mesh.Indices[size_t(Water)];
  int surfaces = 0, walls = 0;
  for (size_t i = 0; i < water.size(); i += 6) {
    // The four corners of a quad lie one after another, so the smallest of its six indices is the
    // first of them.
    const auto* corners = &mesh.Positions[*std::min_element(&water[i], &water[i] + 6)];
    const auto isAt = [&](auto axis, float low, float high) {
      return std::all_of(corners, corners + 4, [&](const auto& p) { return p.*axis >= low && p.*axis <= high; });
    };
    using Native::MeshPosition;
    if (!isAt(&MeshPosition::X, 5, 6) || !isAt(&MeshPosition::Z, 5, 6)) continue;
    // A surface above 5.995 counts as 100, so it cannot pass for one of the two that are expected.
    if (isAt(&MeshPosition::Y, 5.9f, 6)) surfaces += isAt(&MeshPosition::Y, 5.9f, 5.995f) ? 1 : 100;
    // The outer wall has to reach exactly 6, although the surface behind it ends a little lower.
    if (isAt(&MeshPosition::X, 5, 5))
      walls += std::any_of(corners, corners + 4, [](const auto& p) { return p.Y == 6; });
  }
  EXPECT_EQ(surfaces, 2) << "seen from both sides, and none in the plane of the glass";
  EXPECT_EQ(walls, 1) << "from outside no gap is seen below the glass";
}

TEST(Connectivity, FacesSeeEachOtherThroughOpenCells) {
  struct Case {
    const char* Name;
    void (*Build)(Scene&);
    std::vector<std::pair<int, int>> Pairs;
  };
  auto solid = [](Scene& s) { s.Fill(0, 0, 0, 16, 16, 16, STONE_CUBE); };
  const Case cases[] = {
      {"solid", [](Scene&) {}, {}},
      {"a sealed cave", [](Scene& s) { s.Fill(4, 4, 4, 8, 8, 8, AIR); }, {}},
      {"a shaft", [](Scene& s) { s.Fill(4, 0, 4, 5, 16, 5, GLASS); }, {{4, 4}, {4, 5}, {5, 5}}},
      {"a bent tunnel",
       [](Scene& s) {
         // The tunnel opens at low x and at high z, which are faces 1 and 2 here. These are not
         // the side numbers of the wide picture test, where low x is 3.
         s.Fill(0, 4, 4, 9, 5, 5, AIR);
         s.Fill(8, 4, 4, 9, 5, 16, AIR);
       },
       {{1, 1}, {1, 2}, {2, 2}}},
  };
  for (const Case& test : cases) {
    Scene scene;
    solid(scene);
    test.Build(scene);
    uint32_t mask = 0;
    for (auto [i, j] : test.Pairs) mask |= 1u << Native::VisibilityBit(i, j);
    EXPECT_EQ(scene.Mesh().VisibilityMask, mask) << test.Name;
  }
  EXPECT_EQ(Scene().Mesh().VisibilityMask, Native::ALL_VISIBLE);
}

TEST(FilterVisible, StopsAtSolidGroundAndLooksRoundCorners) {
  constexpr int SIZE = 5;
  std::vector<uint32_t> masks(SIZE * SIZE * 8, Native::ALL_VISIBLE);
  // Columns lie by x and then z, with eight sections each from the bottom up. Bit 31 of a mask is
  // where FilterVisible leaves its answer.
  auto at = [&](int x, int y, int z) -> uint32_t& { return masks[size_t((x * SIZE + z) * 8 + y)]; };
  for (int x = 0; x < SIZE; ++x) {
    // A section with mask 0 can be reached but not passed, so layer 3 is seen while layer 2 is
    // not.
    for (int z = 0; z < SIZE; ++z) at(x, 3, z) = at(x, 2, z) = 0;  // ground without a hole
  }
  constexpr auto ALGORITHM = Native::CullingAlgorithms::SphericalWaveAndFiltering;
  Native::FilterVisible(ALGORITHM, masks, SIZE, 5);
  auto isSeen = [&](int x, int y, int z) { return bool(at(x, y, z) >> 31); };
  EXPECT_TRUE(isSeen(0, 7, 4));
  EXPECT_TRUE(isSeen(4, 3, 0)) << "the ground itself";
  EXPECT_FALSE(isSeen(2, 2, 2));
  EXPECT_FALSE(isSeen(2, 0, 2));
  Native::FilterVisible(ALGORITHM, masks, SIZE, 99);  // a camera above the world
  EXPECT_TRUE(isSeen(2, 7, 2));
}

TEST(FilterVisible, FilteringLeavesOutWhatNoStraightLineLeadsTo) {
  using enum Native::CullingAlgorithms;
  // The hole is three sections to the side of the middle and just one below the camera's layer, so
  // a straight line through it soon runs into the sections beside the shaft.
  constexpr int SIZE = 9, MIDDLE = SIZE / 2, HOLE = MIDDLE + 3;
  const auto isBottomSeen = [](Native::CullingAlgorithms algorithm) {
    std::vector<uint32_t> masks(SIZE * SIZE * 8, Native::ALL_VISIBLE);
    const auto at = [&](int x, int y, int z) -> uint32_t& { return masks[size_t((x * SIZE + z) * 8 + y)]; };
    for (int x = 0; x < SIZE; ++x)
      for (int z = 0; z < SIZE; ++z)
        if (x != HOLE || z != MIDDLE) at(x, 6, z) = 0;
    Native::FilterVisible(algorithm, masks, SIZE, 7);
    EXPECT_TRUE(at(HOLE, 6, MIDDLE) >> 31) << int(algorithm);
    return bool(at(HOLE, 0, MIDDLE) >> 31);
  };
  // The wave alone turns downwards in the hole and reaches the bottom; the filter drops it, as no
  // straight line leads there.
  EXPECT_TRUE(isBottomSeen(SphericalWaveCulling));
  EXPECT_FALSE(isBottomSeen(SphericalWaveAndFiltering));
}

}  // namespace
}  // namespace Qel::Quarvo
