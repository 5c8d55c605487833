/*
 * Turns the ground kinds of a column's shape into blocks, removes ground that nothing holds, then
 * adds ores, outcrops, trees, ground cover and snow, in that order. The steps share one Canvas
 * over the column's cells, and later ones read what earlier ones left there. Outcrops and trees of
 * all nine columns are drawn, but only the cells inside the middle one are kept. The pieces of a
 * tree that crosses a border fit together because its random choices come from the seed and the
 * column that owns it, not from the column being written.
 */
#include "native/terrain/Decorate.h"

#include <algorithm>

#include "native/BlockDatas.h"
#include "native/terrain/Biomes.h"
#include "native/terrain/Canvas.h"
#include "native/terrain/Noise.h"
#include "native/terrain/Ores.h"

namespace Qel::Native {
namespace {

using KitloCore::ItemId;

// Writes the whole section, since Open leaves it undefined. The shape holds only layers below
// Highest: with Highest 70, section 4 copies (70 - 64) * 256 = 1536 cells and the rest becomes
// air. A section starting above Highest would make count negative.
void Expand(const Shape& shape, int section, BlockData* to) {
  const Ground* from = shape.Cells + section * SECTION_CELLS;
  int count = std::min(SECTION_CELLS, shape.Highest * COLUMN_AREA - section * SECTION_CELLS);
  for (int i = 0; i < count; ++i) to[i] = GROUND_BLOCKS[std::size_t(from[i])];
  std::fill(to + count, to + SECTION_CELLS, BlockData());
}

// Ground that leans over the side of its column is held by a neighbour, or else by nothing: then it goes. All columns
// that an island of no more than a column's width lies in see the whole of it, and agree; what is larger stays.
void DropIslands(const Surroundings& shapes, Canvas& canvas) {
  // Places run from 0 to 47 in x and z over the 3 x 3 columns; the column being written takes 16
  // to 31.
  constexpr int ACROSS = 3 * COLUMN_WIDTH;
  struct Place {
    int X, Y, Z;
  };
  if (shapes[4]->Hanging.empty()) return;
  auto at = [](const Place& p) { return std::size_t((p.Y * ACROSS + p.X) * ACROSS + p.Z); };
  std::vector<bool> seen(std::size_t(ACROSS * ACROSS * COLUMN_HEIGHT)), held(seen.size());
  std::vector<Place> island;
  for (int start : shapes[4]->Hanging) {
    bool isHeld = false;
    auto visit = [&](Place p) {
      // A search starts in the middle column, so an island that gets past the edge spans at least
      // 17 cells and is too wide to go anyway.
      if (std::min(p.X, p.Z) < 0 || std::max(p.X, p.Z) >= ACROSS) {
        isHeld = true;
        return;
      }
      const Shape& shape = *shapes[std::size_t(p.X / COLUMN_WIDTH * 3 + p.Z / COLUMN_WIDTH)];
      int cell = CellIndex(p.X & 15, p.Y, p.Z & 15);
      if (p.Y < 0 || p.Y >= shape.Highest || IsOpen(shape.Cells[std::size_t(cell)])) return;
      // A search stops once support is found, so the rest of that island may be met from a later
      // start; touching its held cells then holds it too. Cells of the current search are not
      // marked held yet and change nothing.
      if (seen[at(p)]) {
        isHeld |= held[at(p)];
      } else if (shape.Hangs(cell)) {
        seen[at(p)] = true;
        island.push_back(p);
      } else {
        isHeld = true;
      }
    };
    island.clear();
    // A start packs its place as y << 8 | x << 4 | z: 17205 is 67 * 256 + 3 * 16 + 5, so y 67, x
    // 3, z 5, visited at x 19 and z 21.
    visit({COLUMN_WIDTH + (start >> 4 & 15), start >> 8, COLUMN_WIDTH + (start & 15)});
    int west = ACROSS, east = 0, south = ACROSS, north = 0;
    for (std::size_t i = 0; i < island.size() && !isHeld; ++i) {
      auto [x, y, z] = island[i];
      west = std::min(west, x), east = std::max(east, x), south = std::min(south, z), north = std::max(north, z);
      visit({x - 1, y, z}), visit({x + 1, y, z}), visit({x, y - 1, z}), visit({x, y + 1, z});
      visit({x, y, z - 1}), visit({x, y, z + 1});
    }
    // A difference of 15 means 16 cells, which may still go; 16 means 17 cells, which stay.
    isHeld |= std::max(east - west, north - south) >= COLUMN_WIDTH;
    for (const Place& p : island) {
      if (isHeld)
        held[at(p)] = true;
      else if (InColumn(p.X - COLUMN_WIDTH, p.Y, p.Z - COLUMN_WIDTH))
        canvas.Put(p.X - COLUMN_WIDTH, p.Y, p.Z - COLUMN_WIDTH, BlockData());
    }
  }
}

// ---- Trees --------------------------------------------------------------------------------------

class Gardener {
 public:
  // The seed passed in is already mixed with the corner of the column that owns the tree, and
  // plant.X and plant.Z are local to that column, so whichever column draws the tree gets the same
  // _hash.
  Gardener(const Plant& plant, uint32_t seed, int dx, int dz, Canvas& canvas)
      : _plant(plant),
        _tree(TurnedTree(plant.Kind, plant.Template, plant.Turns)),
        _hash(HashOf(seed, plant.X, plant.Z)),
        _x(plant.X + dx),
        _z(plant.Z + dz),
        _canvas(canvas) {}

  void Grow() {
    int left = _x - _tree.TrunkX, front = _z - _tree.TrunkZ;
    // The spare cell on each side is for vines and pods, which hang one step outside the template:
    // a tree that begins at x 16 can still drop a vine at x 15.
    if (left > 16 || front > 16 || left + _tree.SizeX < 0 || front + _tree.SizeZ < 0) return;
    BlockData wood(ItemId::Wood, _plant.Decor), leaves(ItemId::Leaves, _plant.Decor);
    for (const TreeTemplate::Part& part : _tree.Parts) {
      int x = _x + part.X, y = _plant.Y + part.Y, z = _z + part.Z;
      if (part.Cell == TreeCell::Vine) {
        Hang(part);
        continue;
      }
      // Comes before the column test below, because a part just outside the column can hang a vine
      // or pod inside it.
      if (_plant.Vines && part.Cell == TreeCell::Leaves && _plant.Kind != TreeKind::Jungle) Drape(part);
      if (_plant.Kind == TreeKind::Jungle && part.Cell == TreeCell::Wood) Bear(part);
      if (((x | z) & ~15) != 0) continue;
      ItemId there = _canvas.Get(x, y, z).ItemId();
      if (part.Cell == TreeCell::Leaves) {
        if (there == ItemId::Air || there == ItemId::Vines) _canvas.Put(x, y, z, leaves);
        continue;
      }
      // Wood replaces leaves but leaves never replace wood, so where trees cross the trunks
      // survive in either order of drawing.
      if (there == ItemId::Air || there == ItemId::Leaves || there == ItemId::Vines) _canvas.Put(x, y, z, wood);
      if (part.Y > 0) continue;
      // Forester accepts ground one step lower under part of a trunk: a foot at 70 over ground at
      // 68 leaves 69 empty, and dirt fills it.
      for (int d = 1; d <= 3; ++d)  // no trunk hangs over a step in the ground
        if (_canvas.IsAir(x, y - d, z)) _canvas.Put(x, y - d, z, BlockDatas::DirtBlock);
    }
  }

 private:
  // Depends only on the tree and the part's place in it, so two columns agree on a vine or pod
  // near their border.
  uint32_t Chance(const TreeTemplate::Part& part) const {
    return HashOf(_hash, uint32_t(part.X), uint32_t(part.Y), uint32_t(part.Z));
  }
  bool Holds(const TreeTemplate::Part& part, int dx, int dz) const {
    TreeCell cell = _tree.At(_tree.TrunkX + part.X + dx, part.Y, _tree.TrunkZ + part.Z + dz);
    return cell == TreeCell::Wood || cell == TreeCell::Leaves;
  }

  // Takes the first side where wood or leaves stand; north is the fallback and is not checked. The
  // length is 1 to 4.
  void Hang(const TreeTemplate::Part& part) {
    Direction wall = Holds(part, -1, 0)   ? Direction::West
                     : Holds(part, 1, 0)  ? Direction::East
                     : Holds(part, 0, -1) ? Direction::South
                                          : Direction::North;
    Lower(part.X, part.Y, part.Z, 1 + int(Chance(part) & 3), wall);
  }

  // Hangs vines at the rim of a crown that was not drawn with any.
  void Drape(const TreeTemplate::Part& part) {
    // One leaf cell in eight passes. Other bits of the same hash then give the side and a length
    // of 1 to 4.
    uint32_t chance = Chance(part);
    if (chance & 7) return;
    int side = int(chance >> 4 & 3);
    if (!Holds(part, DX[side], DZ[side]))
      Lower(part.X + DX[side], part.Y, part.Z + DZ[side], 1 + int(chance >> 8 & 3), BACK[side]);
  }

  // Hangs cocoa pods on some trunks, within reach from the ground.
  void Bear(const TreeTemplate::Part& part) {
    constexpr int LOWEST = 3, HIGHEST = 6;
    const uint32_t chance = Chance(part);
    if (_hash % 3 != 0 || part.Y < LOWEST || part.Y > HIGHEST || chance & 3) return;
    const int side = int(chance >> 4 & 3), x = _x + part.X + DX[side], z = _z + part.Z + DZ[side];
    if (Holds(part, DX[side], DZ[side]) || ((x | z) & ~15) != 0 || !_canvas.IsAir(x, _plant.Y + part.Y, z)) return;
    const BlockData pod(ItemId::Cocoa, uint8_t((chance >> 8) % 3));
    // side ^ 1 swaps 0 with 1 and 2 with 3, which turns the direction towards the trunk into the
    // one away from it.
    _canvas.Put(x, _plant.Y + part.Y, z, pod.WithWidth(7).WithFace(BACK[side ^ 1]).WithOverlay(BACK[side]));
  }

  // Takes a place relative to the foot of the trunk and goes down until the length is used up, a
  // cell is not air, or the foot's own level is done.
  void Lower(int x, int y, int z, int length, Direction wall) {
    if (((_x + x) | (_z + z)) & ~15) return;
    for (; length > 0 && y >= 0 && _canvas.IsAir(_x + x, _plant.Y + y, _z + z); --length, --y)
      _canvas.Put(_x + x, _plant.Y + y, _z + z, BlockDatas::Hanging(ItemId::Vines, wall));
  }

  // The four sides, and where one looks back from there.
  static constexpr int DX[] = {1, -1, 0, 0}, DZ[] = {0, 0, 1, -1};
  static constexpr Direction BACK[] = {Direction::West, Direction::East, Direction::South, Direction::North};

  const Plant& _plant;
  const TreeTemplate& _tree;
  uint32_t _hash;
  int _x, _z;
  Canvas& _canvas;
};

// Tests cells against a cone or a dome, multiplied out so that integers suffice. For a pointed
// rock of radius 2 and height 8, layer 4 has room 2 * 2 * 4 * 4 = 64, and (x * x + z * z) * 64 <=
// 64 leaves the centre and its four neighbours.
void Raise(const Outcrop& rock, int dx, int dz, Canvas& canvas) {
  int reach = rock.Radius, height = rock.Height;
  if (rock.X + dx < -reach || rock.X + dx > 15 + reach || rock.Z + dz < -reach || rock.Z + dz > 15 + reach) return;
  for (int up = -3; up <= height && rock.Y + up < 126; ++up) {
    // Below the foot h stays 0, so those three layers repeat the full width and fill gaps where
    // the land falls away.
    int h = std::max(up, 0), left = height - h;
    int room = rock.Pointed ? reach * reach * left * left : reach * reach * (height * height - h * h);
    for (int x = -reach; x <= reach; ++x)
      for (int z = -reach; z <= reach; ++z)
        if ((x * x + z * z) * height * height <= room) {
          int cx = rock.X + dx + x, cz = rock.Z + dz + z, cy = rock.Y + up;
          if (InColumn(cx, cy, cz) && canvas.IsAir(cx, cy, cz)) canvas.Put(cx, cy, cz, rock.Block);
        }
  }
}

// ---- Ground cover -------------------------------------------------------------------------------

struct Patches {
  alignas(32) float P[COLUMN_AREA], Q[COLUMN_AREA];

  // Whether the flowers of that number stand together here.
  bool Here(int number, int cell) const {
    // Numbers 1 to 4 each take one end of one field, so 1 and 2 never share a cell, nor do 3 and
    // 4. The last two cases need both fields at once and make do with lower thresholds.
    float p = P[cell], q = Q[cell];
    switch (number) {
      case 1:
        return p > 0.32f;
      case 2:
        return p < -0.32f;
      case 3:
        return q > 0.32f;
      case 4:
        return q < -0.32f;
      case 5:
        return p > 0.12f && q > 0.12f;
      default:
        return p < -0.2f && q < -0.2f;
    }
  }
};

void MakePatches(uint32_t seed, int x, int z, Patches& out) {
  Field field(seed, x, z);
  for (int i = 0; i < COLUMN_AREA; i += 8) {
    F8 cx = All(float(i >> 4)), cz = COUNT_UP + float(i & 15);
    Store(out.P + i, field.At<2>(31, 30, cx, cz)), Store(out.Q + i, field.At<2>(32, 30, cx, cz));
  }
}

bool Carries(BlockData plant, BlockData ground) {
  switch (plant.ItemId()) {
    case ItemId::Cactus:
      return ground.ItemId() == ItemId::Sand;
    case ItemId::Dead_Bush:
      return ground.ItemId() == ItemId::Sand || ground.ItemId() == ItemId::Hardened_Clay ||
             ground.ItemId() == ItemId::Grass_Block || ground.ItemId() == ItemId::Dirt;
    case ItemId::Brown_Mushroom:
    case ItemId::Red_Mushroom:
      return ground.ItemId() == ItemId::Grass_Block || ground.ItemId() == ItemId::Dirt ||
             ground.ItemId() == ItemId::Mycelium;
    default:
      return ground.ItemId() == ItemId::Grass_Block || ground.ItemId() == ItemId::Dirt;
  }
}

// Sows the whole column from its constructor. _hash is set from the cell's world position before
// each Sow, and Stack draws on it too.
class Sower {
 public:
  Sower(uint32_t seed, int x, int z, const Shape& shape, Canvas& canvas) : _shape(shape), _canvas(canvas) {
    MakePatches(seed, x, z, _patches);
    for (int i = 0; i < COLUMN_AREA; ++i) {
      _hash = HashOf(seed + 171, uint32_t(x + (i >> 4)), uint32_t(z + (i & 15)));
      Sow(i >> 4, i & 15);
    }
  }

 private:
  void Sow(int x, int z) {
    int cell = PlaneIndex(x, z), y = _shape.Top[std::size_t(cell)] + 1;
    BiomeId biome = _shape.Biomes[std::size_t(cell)];
    // Read from the canvas, not the shape: DropIslands may have taken this ground away, and
    // Carries then refuses every plant.
    BlockData ground = _canvas.Get(x, y - 1, z);
    if (_shape.Freezes[std::size_t(cell)]) return;
    if (!_canvas.IsAir(x, y, z)) {
      if (biome == BiomeId::Swamp && _hash % 100 < 7 && _canvas.IsAir(x, SEA_LEVEL + 1, z) &&
          _canvas.Get(x, SEA_LEVEL, z).ItemId() == ItemId::Flowing_Water)
        _canvas.Put(x, SEA_LEVEL + 1, z, BlockDatas::BlockLilyPad);
      return;
    }
    int share = int(_hash % 10000);
    if (_patches.P[cell] > 0.15f && share < 2000 && IsShore(x, y - 1, z) &&
        (Carries(BlockDatas::TallGrassBlock, ground) || ground.ItemId() == ItemId::Sand)) {
      Stack(x, y, z, BlockDatas::SugarCanesBlock);
      return;
    }
    for (const Cover& cover : LookOf(biome).Covers) {
      // The cover that brings the draw below zero is chosen: a draw of 450 with shares of 300 and
      // 200 goes to 150, then -50, so the second grows. A cover with a patch number counts tenfold
      // inside its patch and not at all outside.
      share -= !cover.Patch ? cover.Share : _patches.Here(cover.Patch, cell) ? cover.Share * 10 : 0;
      if (share >= 0) continue;
      // The choice is final: unsuitable ground stays bare instead of passing the share on to the
      // next cover.
      if (!Carries(cover.Block, ground)) return;
      if (cover.Block.ItemId() != ItemId::Cactus)
        _canvas.Put(x, y, z, cover.Block);
      else if (IsFree(x, y, z))
        Stack(x, y, z, cover.Block);
      return;
    }
  }

  void Stack(int x, int y, int z, BlockData block) {
    for (int height = 1 + int(_hash >> 20) % 3; height > 0 && _canvas.IsAir(x, y, z); --height)
      _canvas.Put(x, y++, z, block);
  }
  bool IsShore(int x, int y, int z) const {
    auto wet = [&](int ax, int az) {
      return InColumn(ax, y, az) && _canvas.Get(ax, y, az).ItemId() == ItemId::Flowing_Water;
    };
    return wet(x - 1, z) || wet(x + 1, z) || wet(x, z - 1) || wet(x, z + 1);
  }
  // Cells beyond the column count as taken, since the canvas cannot show them, so no cactus stands
  // on the column's border.
  bool IsFree(int x, int y, int z) const {
    auto free = [&](int ax, int az) { return InColumn(ax, y, az) && _canvas.IsAir(ax, y, az); };
    return free(x - 1, z) && free(x + 1, z) && free(x, z - 1) && free(x, z + 1);
  }

  const Shape& _shape;
  Canvas& _canvas;
  Patches _patches;
  uint32_t _hash = 0;
};

// Searches the finished canvas for the highest cell, so it has to run last for snow to lie on
// crowns and rocks as well as on bare ground.
void Freeze(const Shape& shape, Canvas& canvas) {
  for (int i = 0; i < COLUMN_AREA; ++i) {
    if (!shape.Freezes[std::size_t(i)]) continue;
    int x = i >> 4, z = i & 15, y = canvas.Top(x, z);
    ItemId top = canvas.Get(x, y, z).ItemId();
    if (top == ItemId::Flowing_Water)
      canvas.Put(x, y, z, BlockDatas::IceBlock);
    else if (top != ItemId::Flowing_Lava && top != ItemId::Vines)
      canvas.Put(x, y + 1, z, BlockDatas::SnowBlockThin);
  }
}

}  // namespace

// Islands go before trees and rocks because clearing them empties their cells whatever is there.
// Trees go before ground cover because a trunk does not replace flowers, while Sow leaves occupied
// cells alone.
void Decorate(uint32_t seed, int x, int z, const Surroundings& shapes, bool plants,
              std::array<SectionCells, SECTIONS>& out) {
  const Shape& shape = *shapes[4];
  Canvas canvas(out);
  for (int s = 0; s * SECTION_SIZE < shape.Highest; ++s) Expand(shape, s, canvas.Open(s));
  DropIslands(shapes, canvas);
  PlaceOres(seed, x, z, STONE_ROCK, canvas);
  PlaceEmeralds(seed, x, z, shape.Biomes, canvas);
  for (int i = 0; i < 9; ++i) {
    int dx = (i / 3 - 1) * COLUMN_WIDTH, dz = (i % 3 - 1) * COLUMN_WIDTH;
    uint32_t hash = HashOf(seed + 191, uint32_t(x + dx), uint32_t(z + dz));
    for (const Outcrop& rock : shapes[std::size_t(i)]->Outcrops) Raise(rock, dx, dz, canvas);
    if (!plants) continue;
    for (const Plant& plant : shapes[std::size_t(i)]->Plants) Gardener(plant, hash, dx, dz, canvas).Grow();
  }
  if (plants) Sower(seed, x, z, shape, canvas);
  Freeze(shape, canvas);
}

}  // namespace Qel::Native
