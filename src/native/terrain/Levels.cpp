#include "native/terrain/Levels.h"

#include <algorithm>
#include <cstdlib>

#include "native/terrain/Biomes.h"

namespace Qel::Native {

namespace {

constexpr int FOUNDATION = 24;  // how deep holes under a building are filled
constexpr int DEEP = 8;         // a top block this far below the new level is no surface to copy
constexpr int SLOPE = 12;       // blocks that lead back to the land as it was
constexpr int NEAR = 3;         // blocks from a building in which its ground is made firm

}  // namespace

Levels::Levels(int x, int z, int sizeX, int sizeZ)
    : _x(x), _z(z), _sizeX(sizeX), _sizeZ(sizeZ), _cells(std::size_t(sizeX * sizeZ)) {}

void Levels::Set(int x, int z, int toX, int toZ, int y) {
  for (int cx = std::max(x, _x); cx <= std::min(toX, _x + _sizeX - 1); ++cx)
    for (int cz = std::max(z, _z); cz <= std::min(toZ, _z + _sizeZ - 1); ++cz)
      _cells[Index(cx, cz)] = {uint8_t(y), uint8_t(y), 0};
}

void Levels::Settle() {
  auto follow = [&](int at, int from) {
    Cell& cell = _cells[std::size_t(at)];
    const Cell& other = _cells[std::size_t(from)];
    if (!cell.Away) return;
    cell.Low = std::max<uint8_t>(cell.Low, other.Low ? other.Low - 1 : 0);
    cell.High = uint8_t(std::min<int>(cell.High, other.High + 1));
    cell.Away = uint8_t(std::min<int>(cell.Away, other.Away + 1));
  };
  for (int x = 0; x < _sizeX; ++x)
    for (int z = 0; z < _sizeZ; ++z) {
      if (x > 0) follow(x * _sizeZ + z, (x - 1) * _sizeZ + z);
      if (z > 0) follow(x * _sizeZ + z, x * _sizeZ + z - 1);
    }
  for (int x = _sizeX - 1; x >= 0; --x)
    for (int z = _sizeZ - 1; z >= 0; --z) {
      if (x < _sizeX - 1) follow(x * _sizeZ + z, (x + 1) * _sizeZ + z);
      if (z < _sizeZ - 1) follow(x * _sizeZ + z, x * _sizeZ + z + 1);
    }
  for (Cell& cell : _cells)  // two buildings too close for a slope: takes the middle
    if (cell.Low > cell.High) cell.Low = cell.High = uint8_t((cell.Low + cell.High) / 2);
}

bool Levels::Fills(int x, int z) const {
  for (int i = 0; i < COLUMN_AREA; ++i)
    if (!Away(x + (i >> 4), z + (i & 15))) return true;
  return false;
}

void Levels::Shape(int x, int z, Native::Shape& out) const {
  for (int i = 0; i < COLUMN_AREA; ++i) {
    const int cx = x + (i >> 4), cz = z + (i & 15);
    if (!Contains(cx, cz)) continue;
    const Cell& cell = _cells[Index(cx, cz)];
    if (cell.Away > SLOPE) continue;
    auto at = [&](int y) -> Ground& { return out.Cells[std::size_t(y * COLUMN_AREA + i)]; };
    uint8_t& top = out.Top[std::size_t(i)];
    const int before = top, after = std::clamp<int>(before, cell.Low, cell.High);
    // The biome tells the surface where a cave mouth has none.
    const BiomeLook& look = LookOf(out.Biomes[std::size_t(i)]);
    const bool isSoil = before > after - DEEP && before > SEA_LEVEL;
    const Ground bare = look.Top == Ground::Grass && out.Freezes[std::size_t(i)] ? Ground::SnowyGrass : look.Top;
    const Ground surface = isSoil ? at(before) : bare, filling = look.Under;
    for (; out.Highest <= after + 1; ++out.Highest)
      std::fill_n(out.Cells + out.Highest * COLUMN_AREA, COLUMN_AREA, Ground::Air);
    if (after != before) {
      for (int y = after + 1; y <= before; ++y) at(y) = Ground::Air;
      for (int y = before; y < after; ++y) at(y) = filling;
      at(after) = surface, top = uint8_t(after);
      if (IsOpen(at(after - 1))) at(after - 1) = Ground::Stone;  // sand would fall into a cave
    }
    if (cell.Away > NEAR) continue;
    for (int y = after + 1; y < out.Highest; ++y)  // takes away what leans over
      if (!IsOpen(at(y))) at(y) = Ground::Air;
    for (int y = after - 1; y > std::max(1, after - FOUNDATION); --y) {
      if (!IsOpen(at(y))) {
        if (after - y > 4) break;
        continue;
      }
      at(y) = after - y < 4 ? filling : Ground::Stone;
    }
  }
}

void Levels::Clear(int x, int z, std::vector<Plant>& plants, std::vector<Outcrop>& rocks) const {
  std::erase_if(plants, [&](const Plant& plant) {
    const TreeTemplate& tree = TurnedTree(plant.Kind, plant.Template, plant.Turns);
    return Away(x + plant.X, z + plant.Z) <= std::max(tree.SizeX, tree.SizeZ) / 2 + 2;
  });
  std::erase_if(rocks, [&](const Outcrop& rock) { return Away(x + rock.X, z + rock.Z) <= rock.Radius + 2; });
}

}  // namespace Qel::Native
