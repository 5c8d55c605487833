/*
 * Generates a square of land once, lights its inner columns and shares it among callers, who see
 * each other's edits. Neighbourhoods hold pointers into the column vector, so they last only as
 * long as its storage.
 */
#include "benchmarks/native/Ground.h"

#include "blocks/BlockTraitsTable.h"
#include "native/Terrain.h"

namespace Qel::Native {

Ground::Ground() : Traits(Quarvo::Traits()) {
  Terrain terrain({.Seed = 1});
  for (int x = 0; x < SIZE; ++x) {
    for (int z = 0; z < SIZE; ++z) {
      At(x, z).Cells = terrain.Provide(KitloCore::DimensionType::Upper, x * 16, z * 16).Cells;
    }
  }
  // Lighting a column reads its eight neighbours, so all cells come first and the edge is left
  // out: 1 to 32 of 0 to 33.
  for (int x = 1; x < SIZE - 1; ++x) {
    for (int z = 1; z < SIZE - 1; ++z) FirstLight(Around(x, z), Traits, Rules, At(x, z).Light);
  }
}

Ground& Ground::Get() {
  static Ground ground;
  return ground;
}

ColumnNeighbourhood Ground::Around(int x, int z) {
  ColumnNeighbourhood around;
  for (int dz = -1; dz <= 1; ++dz) {
    for (int dx = -1; dx <= 1; ++dx) around.At(dx, dz) = &At(x + dx, z + dz);
  }
  return around;
}

ColumnSections* Ground::Find(int x, int z) {
  return x > 0 && z > 0 && x < SIZE - 1 && z < SIZE - 1 ? &At(x, z) : nullptr;
}

void Ground::Set(int x, int y, int z, BlockData block) {
  // Block 35, 70, 20 lies in column 2, 1, section 4, at 3, 6, 4. Light stays as it was until the
  // caller updates it.
  At(x >> 4, z >> 4).Cells[std::size_t(y >> 4)].Writable()[CellIndex(x & 15, y & 15, z & 15)] = block;
}

}  // namespace Qel::Native
