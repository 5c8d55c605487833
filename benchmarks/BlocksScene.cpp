/*
 * Fills a small block world with specimens and draws it as ordinary chunk meshes, so that a wrong
 * shape, side or picture can be seen. Collection lists the specimens in a fixed order, PlaceOf
 * turns a place in that list into floor coordinates, and Build writes them into a Land, lights it,
 * meshes it section by section and adds the results to the draw scene. The steps must run in that
 * order, since light and meshes both look at neighbouring columns. The two public functions differ
 * in the mesh tables and materials they hand to Build. Visitor then moves the camera from view to
 * view.
 */
#include "benchmarks/BlocksScene.h"

#include <algorithm>
#include <array>
#include <string>

#include "blocks/BlockTraitsTable.h"
#include "blocks/looks/GameMeshTables.h"
#include "engine/assets/Bitmap.h"
#include "engine/frame/Time.h"
#include "engine/gfx/Camera.h"
#include "engine/gfx/DrawScene.h"
#include "engine/gfx/Globals.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/Mesh.h"
#include "engine/gfx/Texture.h"
#include "engine/scene/SceneObject.h"
#include "helpers/values/ColorExtra.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockDatas.h"
#include "native/Light.h"
#include "native/Mesher.h"
#include "render/mesh/MeshViews.h"
#include "render/objects/WorldObjects.h"

namespace Qel::Quarvo {

namespace {

using namespace Engine;
using Native::Direction;

// The cells of an atlas that holds the plain pictures below, whatever atlas the game has.
const TileMap::Cells& PlainCells() {
  static const TileMap::Cells cells = TileMap::ReadCells({});
  return cells;
}
const Native::MeshTables& Tables() {
  // Built at the first call and kept. Collection asks these tables for block kinds and painting
  // sizes even when the game's own tables do the drawing, so both scenes show the same specimens
  // in the same places.
  static const std::unique_ptr<Native::MeshTables> tables = MakeMeshTables(PlainCells());
  return *tables;
}

// --- The blocks on the floor

struct Part {
  // Counted from the specimen's place on the floor. It may be negative: the head of a bed that
  // faces East lies at x = -1.
  Vector3i At;
  BlockData Block;
};
using Specimen = std::vector<Part>;

// The order of the calls in the constructor, and of the Add calls in them, decides where a
// specimen stands. One put in the middle moves those after it.
class Collection {
 public:
  std::vector<Specimen> All;

  void Add(BlockData block) { All.push_back({Part{{}, block}}); }
  void Add(Specimen parts) { All.push_back(std::move(parts)); }

  Collection() {
    Plain();
    Shapes();
    Furnishings();
    Plants();
    Mechanisms();
    Liquids();
  }

 private:
  static constexpr Direction SIDES[] = {Direction::South, Direction::East, Direction::North, Direction::West};
  static constexpr Direction ALL[] = {Direction::South, Direction::East, Direction::North,
                                      Direction::West,  Direction::Up,   Direction::Down};
  static Vector3i Towards(Direction side) {
    // Indexed by the number of the Direction, so the rows must keep the order of that enum.
    // Opposite sides lie two apart among the first four, which is why (side + 2) % 4 turns a side
    // round in the code below.
    constexpr Vector3i STEPS[] = {{0, 0, -1}, {1, 0, 0}, {0, 0, 1}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}};
    return STEPS[int(side)];
  }
  static constexpr BlockData STONE{ItemId::Stone, 0};
  // A block that hangs on another one, which stands on the side it is fixed to.
  void Hung(BlockData block, Direction wall) { Add({{{0, 1, 0}, block}, {Vector3i(0, 1, 0) + Towards(wall), STONE}}); }

  void Plain() {
    for (ItemId id : KitloCore::ValuesOf<ItemId>()) {
      if (int(id) <= 0 || int(id) > 255) continue;
      // The kind is asked for data 0 only; variants that depend on the data or on other fields are
      // added by hand below.
      if (Tables().Kind(int(id), 0).Type == BlockType::Regular) Add(BlockData(id, 0));
    }
    for (int color = 0; color < 16; ++color) Add(BlockData(ItemId::Wool, uint8_t(color)));
    for (int color = 1; color < 4; ++color) Add(BlockData(ItemId::Glass, uint8_t(color)));
    for (Direction face : ALL) Add(BlockData(ItemId::Burning_Furnace, 0).WithFace(face));
    for (int height : {0, 3, 7, 11}) Add(BlockData(ItemId::Snow, 0).WithHeight(height));
    Add({{{}, BlockData(ItemId::Chest, 1)}, {{1, 0, 0}, BlockData(ItemId::Chest, 2)}});
  }

  void Shapes() {
    for (int half : {0x80, 0x90}) {
      // The low bits pick the form of the stairs and 0x10 tells the two halves apart: a straight
      // piece is 0x83 or 0x93. Straight ones are shown from four sides, corner forms with the
      // facing they have by default.
      for (Direction face : SIDES) {
        Add(BlockData(ItemId::Oak_Wood_Stairs, 0).WithFace(face).WithAdditional(uint8_t(half | 3)));
      }
      for (int corner : {1, 2, 7, 11})
        Add(BlockData(ItemId::Oak_Wood_Stairs, 0).WithAdditional(uint8_t(half | corner)));
    }
    for (int upper : {0, 1}) Add(BlockData(ItemId::Stone_Slab, 0).WithHeight(7).WithAdditional(uint8_t(upper)));
    for (int shape = 0; shape < 20; ++shape)
      Add(BlockData(ItemId::SlopeWoodenPlanks, 0).WithAdditional(uint8_t(shape)));
    // No bit, each of the four bits alone, then all four together.
    for (int mask : {0, 1, 2, 4, 8, 15}) {
      Add(BlockData(ItemId::Oak_Fence, 0).WithAdditional(uint8_t(mask)));
      Add(BlockData(ItemId::Cobblestone_Wall, 0).WithAdditional(uint8_t(mask)));
      Add(BlockData(ItemId::Glass_Pane, 0).WithAdditional(uint8_t(mask)));
    }
    Add(BlockData(ItemId::Iron_Bars, 0).WithAdditional(7));
    for (int open : {0, 1}) {
      for (Direction face : {Direction::South, Direction::East}) {
        Add(BlockData(ItemId::Oak_fence_gate, 0).WithWidth(1).WithFace(face).WithAdditional(uint8_t(open)));
      }
    }
  }

  void Furnishings() {
    for (int state : {0, 2, 4, 6}) {  // closed, hinge on the other side, both open
      for (Direction face : {Direction::South, Direction::East}) {
        BlockData door = BlockData(ItemId::Wooden_door, uint8_t(state)).WithWidth(6).WithFace(face);
        BlockData upper = door;
        // The lower half has an even state and the upper half the odd one after it: 4 below goes
        // with 5 above.
        upper.SetDecorId(uint8_t(state | 1));
        Add({{{}, door}, {{0, 1, 0}, upper}});
      }
    }
    for (Direction face : SIDES) {
      // The head is copied from the finished foot, so height and facing agree and only the decor
      // id differs. It lies on the side opposite to the facing: for South, one step to the North.
      BlockData foot = BlockData(ItemId::Bed, 28).WithHeight(11).WithFace(face), head = foot;
      head.SetDecorId(29);
      Add({{{}, foot}, {-Towards(face), head}});
    }
    for (int state = 0; state < 4; ++state) {
      Add(BlockData(ItemId::Wooden_Trapdoor, 0).WithHeight(2).WithAdditional(uint8_t(state)));
    }
    for (Direction wall : SIDES) {
      Hung(BlockData(ItemId::Ladder, 0).WithWidth(1).WithOverlay(wall), wall);
      // A ladder stores the wall it hangs on as its overlay, while signs and frames store the side
      // they look to, away from the wall. A wall in the South (0) gives a face to the North (2).
      Direction face = Direction((int(wall) + 2) % 4);
      // One bit for each side, looked up by the facing: South 8, East 4, North 2, West 1. The
      // sloping rails below use the same bits.
      constexpr uint8_t LINKS[] = {8, 4, 2, 1};
      Hung(BlockData(ItemId::Wall_Sign, 0).WithFace(face).WithAdditional(LINKS[int(face)]), wall);
      Hung(BlockData(ItemId::Item_Frame, 0).WithFace(face), wall);
    }
    for (int mask : {8, 4}) Add(BlockData(ItemId::Standing_Sign, 0).WithAdditional(uint8_t(mask)));
    for (auto [decor, face] : {std::pair(15, Direction::South), {8, Direction::East}, {3, Direction::South}}) {
      auto [width, height] = Tables().Paintings[size_t(decor)];
      Specimen picture;
      // Parts are numbered upwards first, then column by column. In a picture 2 wide and 2 high,
      // part 1 is above part 0 and part 2 starts the next column. Columns run along x for a
      // picture that faces South and along z for one that faces East.
      for (int part = 0; part < width * height; ++part) {
        Vector3i at = face == Direction::South ? Vector3i(part / height, part % height, 0)
                                               : Vector3i(0, part % height, part / height);
        BlockData block = BlockData(ItemId::Painting, uint8_t(decor)).WithFace(face);
        picture.push_back({at, block.WithAdditional(uint8_t(part))});
      }
      Add(picture);
    }
    for (int slices : {0, 3, 6}) Add(BlockData(ItemId::Cake_Block, uint8_t(slices)));
    for (Direction face : {Direction::South, Direction::East}) Add(BlockData(ItemId::Anvil, 0).WithFace(face));
    for (int level = 0; level < 4; ++level) Add(BlockData(ItemId::Cauldron, 0).WithAdditional(uint8_t(level)));
    for (int bottles : {0, 5, 7}) Add(BlockData(ItemId::Brewing_stand, 0).WithAdditional(uint8_t(bottles)));
    Add(BlockData(ItemId::Lantern, 0));
    for (int out : {0, 1}) Add(BlockData(ItemId::Campfire, 0).WithHeight(11).WithAdditional(uint8_t(out)));
    for (ItemId id : {ItemId::Monster_Spawner, ItemId::Garland}) Add(BlockData(id, 0));
  }

  void Plants() {
    for (ItemId id : KitloCore::ValuesOf<ItemId>()) {
      if (int(id) <= 0 || int(id) > 255) continue;
      if (Tables().Kind(int(id), 0).Type == BlockType::Cross) Add(BlockData(id, 0));
    }
    for (int stage : {0, 3, 7}) {
      // The height grows with the stage: 1, 7 and 15.
      Add(BlockData(ItemId::Melon_Stem, uint8_t(stage)).WithHeight(2 * stage + 1));
    }
    for (Direction fruit : SIDES) {
      // The facing of a stem with a fruit is a quarter turn on from the side of the fruit: a melon
      // in the South needs a stem that faces East.
      BlockData stem = BlockData(ItemId::Melon_Stem, 8).WithFace(Direction((int(fruit) + 1) % 4));
      Add({{{}, stem}, {Towards(fruit), BlockData(ItemId::Melon_block, 0)}});
    }
    for (Direction wall : SIDES) {
      // The four walls give the stages 0, 1, 2 and 0 again. The pod looks away from its wall, as
      // signs do.
      BlockData pod = BlockData(ItemId::Cocoa, uint8_t(int(wall) % 3)).WithFace(Direction((int(wall) + 2) % 4));
      Hung(pod, wall);
    }
    Hung(BlockData(ItemId::Vines, 0).WithWidth(1).WithOverlay(Direction::North), Direction::North);
    Add(BlockData(ItemId::Lily_Pad, 0));
    for (int plant : {0, 0x01, 0x81, 0x02, 0x43, 0x07, 0x09, 0x0A, 0x0B}) {
      Add(BlockData(ItemId::Flower_Pot_Block, 0).WithAdditional(uint8_t(plant)));
    }
  }

  void Mechanisms() {
    for (ItemId id : {ItemId::Torch, ItemId::Redstone_Torch_active}) {
      Add(BlockData(id, 0).WithWidth(1));
      // Data 1 with the wall as overlay is a torch on a wall; the standing one above has data 0.
      for (Direction wall : SIDES) Hung(BlockData(id, 1).WithWidth(1).WithOverlay(wall), wall);
    }
    for (Direction wall : ALL) {
      // Hung would put the stone for Down in the cell under the block. The floor can carry these,
      // so they are added below without a stone of their own.
      if (wall == Direction::Down) continue;
      Hung(BlockData(ItemId::Lever, 0).WithOverlay(wall).WithAdditional(uint8_t(int(wall) & 1)), wall);
      Hung(BlockData(ItemId::Stone_Button, 0).WithOverlay(wall), wall);
      if (wall != Direction::Up) Hung(BlockData(ItemId::Tripwire_Hook, 0).WithOverlay(wall), wall);
    }
    for (int on : {0, 1}) Add(BlockData(ItemId::Lever, 0).WithOverlay(Direction::Down).WithAdditional(uint8_t(on)));
    Add(BlockData(ItemId::Stone_Button, 0).WithOverlay(Direction::Down));
    // With a bit for each side, 10 and 5 join opposite sides and are straight; the others join
    // neighbouring sides and are bends.
    for (int shape : {10, 5, 3, 6, 9, 12}) {
      Add(BlockData(ItemId::Rail, 0).WithHeight(1).WithAdditional(uint8_t(shape)));
    }
    // 16 marks a slope and the remaining bit is the side it climbs to: 24 is 16 + 8, up to the
    // South. The stone stands on that side to carry the upper end.
    for (auto [shape, up] :
         {std::pair(17, Direction::West), {18, Direction::North}, {20, Direction::East}, {24, Direction::South}}) {
      Add({{{}, BlockData(ItemId::Powered_Rail, 0).WithAdditional(uint8_t(shape))}, {Towards(up), STONE}});
    }
    for (int links : {0, 15, 5, 2, 0x21}) {
      BlockData wire = BlockData(ItemId::Redstone, 0).WithHeight(1).WithAdditional(uint8_t(links));
      // Gives different strengths within 0 to 15: links 0, 15, 5, 2 and 0x21 get 0, 15, 5, 10 and
      // 5.
      wire.SetRedstonePower(links % 4 * 5);
      Add(wire);
    }
    for (int delay = 0; delay < 4; ++delay) {
      // Odd delays use the active block, so four specimens cover the delays, both states and the
      // four facings.
      ItemId id = delay & 1 ? ItemId::Redstone_Repeater_active : ItemId::Redstone_Repeater_inactive;
      Add(BlockData(id, 0).WithFace(SIDES[delay]).WithAdditional(uint8_t(delay)));
    }
    for (int mode = 0; mode < 4; ++mode) {
      Add(BlockData(ItemId::Redstone_Comparator, 0).WithAdditional(uint8_t(mode)));
    }
    for (Direction face : ALL) {
      Add(BlockData(ItemId::Piston, 0).WithFace(face));
      // A piston that faces down starts one block higher. Its head then takes the cell at height
      // 0; otherwise it would replace a stone of the floor.
      const Vector3i body = face == Direction::Down ? Vector3i(0, 1, 0) : Vector3i();
      Add({{body, BlockData(ItemId::Piston_Extension, 0).WithFace(face)},
           {body + Towards(face), BlockData(ItemId::Piston_Head, 0).WithFace(face)}});
    }
    for (Direction face : {Direction::Down, Direction::South, Direction::East, Direction::North, Direction::West}) {
      // Raised by one block, so that the underside stays clear of the floor.
      Add({{{0, 1, 0}, BlockData(ItemId::Hopper, 0).WithFace(face)}});
    }
    for (int links : {10, 5, 15}) Add(BlockData(ItemId::Tripwire, 0).WithAdditional(uint8_t(0x80 | links)));
  }

  void Liquids() {
    for (ItemId id : {ItemId::Flowing_Water, ItemId::Flowing_Lava}) {
      Add(BlockData(id, 0));
      Specimen running;  // down from a source, over an edge
      // Heights 15, 11, 7 and 3, falling away from the source along x.
      for (int i = 0; i < 4; ++i) running.push_back({{i, 0, 0}, BlockData(id, 0).WithHeight(15 - 4 * i)});
      Add(running);
      Add({{{0, 1, 0}, BlockData(id, 0)}, {{}, BlockData(id, 0)}, {{1, 0, 0}, BlockData(id, 0).WithHeight(7)}});
    }
    Add(BlockData(ItemId::Fire, 0));
    // Off the floor, with planks to the North as the only block beside it.
    Add({{{0, 1, 0}, BlockData(ItemId::Fire, 0)}, {{0, 1, 1}, BlockData(ItemId::Wooden_Planks, 0)}});
    // A copy, because the state data is changed and STONE serves the other specimens.
    BlockData plan = STONE;
    plan.SetStateData(3);
    Add(plan);
  }
};

// --- The land below them

constexpr int FLOOR = 64, ACROSS = 7, SPACING = 4, ROWS_IN_VIEW = 3;

// A world of 32 by 256 blocks without a game behind it. Around hands out pointers into Columns, so
// a Land must stay in place while light or meshes are made from it.
struct Land {
  static constexpr int WIDTH = 2, LENGTH = 16;
  std::array<Native::ColumnSections, WIDTH * LENGTH> Columns;

  Land() {
    for (Native::ColumnSections& column : Columns) column.Cells.fill(Native::SectionCells::Uniform(BlockData()));
  }
  Native::ColumnSections& At(int x, int z) { return Columns[size_t(x * LENGTH + z)]; }
  void Set(Vector3i p, BlockData block) {
    // The upper bits pick column and section, the lower four the cell: (27, 64, 7) is cell (11, 0,
    // 7) in section 4 of column (1, 0). Nothing checks the range, so callers must stay inside the
    // land.
    At(p.x >> 4, p.z >> 4).Cells[size_t(p.y >> 4)].Writable()[Native::CellIndex(p.x & 15, p.y & 15, p.z & 15)] = block;
  }
  Native::ColumnNeighbourhood Around(int x, int z) {
    Native::ColumnNeighbourhood around;
    for (int dz = -1; dz <= 1; ++dz) {
      for (int dx = -1; dx <= 1; ++dx) {
        bool isInside = x + dx >= 0 && z + dz >= 0 && x + dx < WIDTH && z + dz < LENGTH;
        // Columns past the rim are null, so the light and mesh code gets an open edge there.
        around.At(dx, dz) = isInside ? &At(x + dx, z + dz) : nullptr;
      }
    }
    return around;
  }
};

// Place 9 is the third in the second row: x = 3 + 2 * 4 = 11, z = 3 + 1 * 4 = 7. The margin of 3
// keeps parts with negative offsets inside the land, which Set relies on.
Vector3i PlaceOf(int index) { return {3 + index % ACROSS * SPACING, FLOOR, 3 + index / ACROSS * SPACING}; }

// --- Plain pictures

// Each cell has a colour of its own, a light upper edge, a dark left one and an arrow that points up; the floor is
// grey.
Bitmap PlainAtlas(int cells, int pixels) {
  const TileMap::Cell stone = PlainCells()[size_t(TileMap::TileIds::Stone)][4];
  Bitmap picture(cells * pixels, cells * pixels);
  for (int y = 0; y < cells * pixels; ++y) {
    for (int x = 0; x < cells * pixels; ++x) {
      const int column = x / pixels, row = y / pixels, px = x % pixels, py = y % pixels;
      // Mixes column and row so that neighbouring cells get unlike colours, the same in each run.
      // Adding 7 keeps the first row from multiplying to 0.
      const uint32_t hash = (uint32_t(column) * 0x9E3779B1u ^ uint32_t(row + 7) * 0x85EBCA77u) >> 8;
      // Seven bits of the hash make a value from 90 to 217. That leaves room for the darkening by
      // 60; brightening can reach 277, so shade clamps.
      auto part = [&](int shift) { return 90 + int(hash >> shift & 127); };
      // y counts upwards, so the last pixel row is the upper edge. It wins over the left edge in
      // the corner they share.
      int light = py == pixels - 1 ? 60 : px == 0 ? -60 : 0;
      // 0 for the two middle pixels, then one more with each step outwards; 7 at the edges of a
      // cell of 16.
      const int fromMiddle = std::abs(px * 2 + 1 - pixels) / 2;
      // The head of the arrow. With 16 pixels it is 12 wide at py = 8 and narrows to 2 at py = 13.
      // The next line draws the shaft, 2 wide, from py = 3 to 7.
      if (py >= pixels / 2 && py < pixels - 2 && fromMiddle <= pixels - 3 - py) light = -45;
      if (py > 2 && py < pixels / 2 && fromMiddle < 1) light = -45;
      if (column == stone.Column && row == stone.Row) {
        uint8_t grey = px == 0 || py == 0 ? 140 : 160;
        picture.Set(x, y, {grey, grey, grey, 255});
        continue;
      }
      auto shade = [&](int value) { return uint8_t(std::clamp(value + light, 0, 255)); };
      // The cell at column 0 and row 0 gets alpha 0; the others are opaque.
      picture.Set(x, y, {shade(part(0)), shade(part(5)), shade(part(10)), uint8_t(column || row ? 255 : 0)});
    }
  }
  return picture;
}

// Runs through all colours from edge to edge, so that pictures put together wrongly show it.
Bitmap Rainbow(Color tint, float alpha) {
  Bitmap picture(256, 256);
  for (int y = 0; y < 256; ++y) {
    for (int x = 0; x < 256; ++x) {
      // A chequer of 8 pixel squares. Red grows with x and green with y, so a turned or mirrored
      // part breaks the run of colours.
      float wave = 0.75f + 0.25f * float((x / 8 + y / 8) % 2);
      picture.Set(
          x, y,
          Color(tint.R * wave * (0.4f + 0.6f * x / 255), tint.G * wave * (0.4f + 0.6f * y / 255), tint.B * wave, alpha)
              .ToRgba8());
    }
  }
  return picture;
}

std::array<MaterialPtr, MAX_SUBMESHES> MakeMaterials() {
  const TexturePtr atlas = Texture::Create(PlainAtlas(32, 16), {.MipLevels = 3});
  const TexturePtr water = Texture::Create(Rainbow({0.3f, 0.5f, 1}, 0.7f));
  const TexturePtr lava = Texture::Create(Rainbow({1, 0.5f, 0.1f}, 1));
  const TexturePtr fire = Texture::Create(Rainbow({1, 0.8f, 0.2f}, 1));
  const TexturePtr painting = Texture::Create(Rainbow({1, 1, 0.6f}, 1));
  struct Surface {
    const char* Shader;
    TexturePtr Picture;
  };
  // The place in this list is the number of the submesh, so it must follow the order in which the
  // mesher fills its index lists.
  const Surface surfaces[MAX_SUBMESHES] = {{"Chunk", atlas},
                                           {"ChunkCutout", atlas},
                                           {"ChunkTransparent", atlas},
                                           {"ChunkCutout", atlas},
                                           {"ChunkTransparent", water},
                                           {"Chunk", lava},
                                           {"ChunkCutout", fire},
                                           {"Chunk", painting},
                                           {"Chunk", atlas},
                                           {"ChunkCutout", atlas},
                                           {"ChunkTransparent", atlas},
                                           {"ChunkCutout", atlas},
                                           {"ChunkTransparent", atlas},
                                           {"ChunkTransparent", water},
                                           {"ChunkTransparent", lava},
                                           {"ChunkTransparent", fire},
                                           {"ChunkTransparent", painting}};
  std::array<MaterialPtr, MAX_SUBMESHES> materials;
  for (size_t i = 0; i < materials.size(); ++i) {
    materials[i] = Material::Create(surfaces[i].Shader);
    materials[i]->SetMainTexture(surfaces[i].Picture);
    // Places 8 to 11 repeat the shaders and the atlas of 0 to 3 for merged faces, and differ only
    // by this keyword. Thus 2 and 10 share a tint too.
    materials[i]->SetKeyword(Keyword("GREEDY_MESHING"), i >= 8 && i < 12);
    if (i == 10 || i == 2) materials[i]->SetMainColor({1, 1, 1, 0.5f});
    if (i >= 12) materials[i]->SetMainColor({0.5f, 0.5f, 1, 0.6f});
  }
  return materials;
}

void Show(const Native::MeshBuffers& mesh, Vector3i at, const std::array<MaterialPtr, MAX_SUBMESHES>& materials) {
  DrawDesc desc;
  for (size_t i = 0; i < materials.size(); ++i) {
    // Empty submeshes are left out and the rest keep their order: with indices in 0 and 4 alone,
    // the list holds just those two materials.
    if (!mesh.Indices[i].empty()) desc.Materials.push_back(materials[i]);
  }
  desc.Shape = Mesh::Create(ViewOf(mesh));
  // Half a block back, so that whole coordinates name the middle of a block.
  desc.World = Engine::Pose({at.x - 0.5f, at.y - 0.5f, at.z - 0.5f}, NO_ROTATION);
  DrawScene::Add(desc);
}

class Visitor : public Component {
 public:
  // Must be at least 1, since OnUpdate divides by it.
  int Views = 1;

 private:
  void OnUpdate() override {
    const int view = int(Time::Now()) % Views;
    // The first place of the view: view 2 starts at place 42, in row 6, at z = 27. The camera
    // stands in front of that row and looks at the middle of the three rows.
    const Vector3i place = PlaceOf(view * ROWS_IN_VIEW * ACROSS);
    const float middle = place.x + (ACROSS - 1) * SPACING / 2.0f, depth = (ROWS_IN_VIEW - 1) * SPACING / 2.0f;
    Pose().SetPosition({middle + 3, place.y + 10, place.z - 9});
    Pose().LookAt({middle, float(place.y), place.z + depth});
  }
};

}  // namespace

static void Build(const Native::MeshTables& tables, const std::array<MaterialPtr, MAX_SUBMESHES>& materials) {
  const Collection collection;
  auto land = std::make_unique<Land>();
  // Rounded up, so that a last row with gaps counts: 15 specimens make 3 rows.
  const int rows = (int(collection.All.size()) + ACROSS - 1) / ACROSS;
  for (int x = 0; x < Land::WIDTH * 16; ++x) {
    for (int z = 0; z < Land::LENGTH * 16; ++z) land->Set({x, FLOOR - 1, z}, BlockData(ItemId::Stone, 0));
  }
  for (int i = 0; i < int(collection.All.size()); ++i) {
    for (const Part& part : collection.All[size_t(i)]) {
      const Vector3i at = PlaceOf(i) + part.At;
      // Parts beyond the land are dropped. Row 63 is the last to fit, at z = 255, so place 447 is
      // the last one shown. Where specimens overlap, the later one wins.
      if (at.x < Land::WIDTH * 16 && at.z < Land::LENGTH * 16) land->Set(at, part.Block);
    }
  }

  constexpr int COLORS[][3] = {{255, 255, 255}, {249, 128, 29}, {199, 78, 189},  {58, 179, 218},
                               {254, 216, 61},  {128, 199, 31}, {243, 139, 170}, {71, 79, 82},
                               {157, 157, 151}, {22, 156, 156}, {137, 50, 184},  {60, 68, 170},
                               {131, 84, 50},   {94, 124, 22},  {176, 46, 38},   {29, 29, 33}};
  std::array<Vec4, 32> palette;
  // The list names 16 colours; the other 16 entries stay white.
  palette.fill(Vec4(1));
  for (size_t i = 0; i < std::size(COLORS); ++i) {
    palette[i] = Vec4(COLORS[i][0], COLORS[i][1], COLORS[i][2], 255) / 255.0f;
  }
  Globals::Set(Property("_palette"), std::span<const Vec4>(palette));
  Globals::Set(Property("_GlobalSkyLight"), 1.0f);

  const Native::LightRules rules;
  for (int x = 0; x < Land::WIDTH; ++x) {
    // Light goes into each column here, before any mesh is made, because a mesh at the rim of a
    // column also takes in its neighbours.
    for (int z = 0; z < Land::LENGTH; ++z) FirstLight(land->Around(x, z), Traits(), rules, land->At(x, z).Light);
  }
  // The buffers serve one section after another, so Show has to make its Mesh before the next call
  // of MeshSection.
  Native::MeshBuffers mesh;
  for (int x = 0; x < Land::WIDTH; ++x) {
    for (int z = 0; z < Land::LENGTH; ++z) {
      for (int section = 0; section < Native::SECTIONS; ++section) {
        MeshSection({.Columns = land->Around(x, z), .Section = section}, tables, nullptr, mesh);
        if (!mesh.IsEmpty()) Show(mesh, {x * 16, section * 16, z * 16}, materials);
      }
    }
  }

  Ref<Camera> camera = SceneObject::Create("Camera")->Add<Camera>();
  camera->Background = {0.47f, 0.68f, 0.93f};
  camera->FieldOfView = 45;
  Ref<Visitor> visitor = camera->Object().Add<Visitor>();
  // Rounded up as well: 10 rows need 4 views, the last with one row.
  visitor->Views = (rows + ROWS_IN_VIEW - 1) / ROWS_IN_VIEW;
}

void BuildBlocksScene() {
  WorldObjects objects;
  objects.LoadGameObjects();
  // Filled by submesh number. The count must not exceed MAX_SUBMESHES, as the loop does not check
  // it.
  std::array<MaterialPtr, MAX_SUBMESHES> materials;
  for (int i = 0; i < WorldObjects::GetChunkletMaterialsCount(); ++i)
    materials[size_t(i)] = objects.ChunkletMaterial(i, true);
  Build(GameMeshTables(), materials);
  // Comes after Build, which sets a _palette of its own.
  ColorExtra::InitColoredPalettes();
}

// Tables and pictures both take their cells from PlainCells, so the faces find the grey stone
// where PlainAtlas painted it.
void BuildPlainBlocksScene() { Build(Tables(), MakeMaterials()); }

}  // namespace Qel::Quarvo
