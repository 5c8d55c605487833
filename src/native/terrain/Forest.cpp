/*
 * Chooses where trees and outcrops stand in one column and appends them to its shape; no blocks
 * are written here. Each candidate place gets a hash of seed, column and number, which decides
 * position, chance and kind. Large trees are tried first so that small ones can keep clear of
 * them. Places are local to the column, and Decorate later draws them for it and its neighbours.
 */
#include "native/terrain/Forest.h"

#include "native/terrain/Biomes.h"
#include "native/terrain/Noise.h"

namespace Qel::Native {
namespace {

constexpr int MAX_BUILD_HEIGHT = 126;

// Relies on the order of the Ground values: whatever lies between Grass and Podzol can carry a
// tree.
bool Bears(Ground ground) { return ground >= Ground::Grass && ground <= Ground::Podzol; }

class Forester {
 public:
  Forester(uint32_t seed, int x, int z, Shape& shape) : _seed(seed), _x(x), _z(z), _shape(shape) {}

  void Plant() {
    for (uint32_t quarter = 0; quarter < 4; ++quarter) {
      uint32_t hash = Hash(quarter);
      // One try per quarter, at 1 to 6 or 9 to 14, which leaves a cell free at the column's edge
      // for wider trunks.
      PlantAt(int(quarter & 1) * 8 + 1 + int(hash & 7) * 3 / 4, int(quarter >> 1) * 8 + 1 + int(hash >> 3 & 7) * 3 / 4,
              hash, true);
    }
    std::size_t large = _shape.Plants.size();
    for (uint32_t place = 0; place < 16; ++place) {
      uint32_t hash = Hash(place + 4);
      int x = int(place & 3) * 4 + int(hash & 3), z = int(place >> 2) * 4 + int(hash >> 2 & 3);
      bool crowded = false;
      for (std::size_t i = 0; i < _shape.Plants.size() && !crowded; ++i) {
        // Squared distances: next to a large tree (3, 1) gives 10 and is too near, (3, 2) gives 13
        // and is not. Between small trees (2, 0) is too near and (2, 1) is enough. Trees of
        // neighbouring columns are not compared.
        int dx = x - _shape.Plants[i].X, dz = z - _shape.Plants[i].Z, room = i < large ? 12 : 5;
        crowded = dx * dx + dz * dz < room;
      }
      if (!crowded) PlantAt(x, z, hash, false);
    }
  }

 private:
  uint32_t Hash(uint32_t place) const { return HashOf(_seed + 161, uint32_t(_x), uint32_t(_z), place); }

  void PlantAt(int x, int z, uint32_t hash, bool large) {
    auto at = std::size_t(PlaneIndex(x, z));
    const BiomeLook& look = LookOf(_shape.Biomes[at]);
    int weight = 0, all = 0;
    for (const TreeMix& mix : look.Mix) all += mix.Weight, weight += mix.Large == large ? mix.Weight : 0;
    // Without a mix of this size the search below would find nothing to stop at.
    if (!weight) return;
    float chance = look.Trees * (large ? 1.6f * float(weight) / float(all) : 1);
    if (float(hash >> 8 & 4095) >= chance * 4096) return;

    // The bits tested against the chance are used up: those that passed lean towards low values
    // and would favour the first mixes.
    hash = hash * 0x2C1B3C6Du ^ hash >> 15;
    int pick = int(hash >> 8 & 1023) * weight >> 10;
    // pick is below the summed weight, so the walk ends on a mix of the right size. With weights 3
    // and 5 a pick of 4 leaves 1 after the first and -4 after the second, which is taken.
    const TreeMix* mix = look.Mix.data();
    while (mix->Large != large || (pick -= mix->Weight) >= 0) ++mix;
    int index = mix->First + int(hash >> 18 & 255) * (mix->Last - mix->First + 1) / 256;
    int turns = TreeTemplates(mix->Kind)[std::size_t(index)].Turns ? int(hash >> 26 & 3) : 0;
    const TreeTemplate& tree = TurnedTree(mix->Kind, index, turns);

    int y = _shape.Top[at] + 1;
    if (y + tree.SizeY > MAX_BUILD_HEIGHT) return;
    for (const TreeTemplate::Part& part : tree.Parts) {  // the lowest layer must stand on even ground
      if (part.Y > 0 || part.Cell != TreeCell::Wood) continue;
      int px = x + part.X, pz = z + part.Z;
      if (!InColumn(px, y, pz)) return;
      int top = _shape.Top[std::size_t(PlaneIndex(px, pz))];
      int ground = CellIndex(px, top, pz);
      // The ground under each foot may differ by one step from that at the tree's own place, y -
      // 1. Hanging ground is refused because DropIslands may remove it.
      if (top > y || top < y - 2 || !Bears(_shape.Cells[std::size_t(ground)]) || _shape.Hangs(ground)) return;
      // Whatever else fills the cell above, such as a liquid, rules the place out. Cells at or
      // above Highest are not stored and must not be read.
      if (top + 1 < _shape.Highest && _shape.Cells[std::size_t(CellIndex(px, top + 1, pz))] != Ground::Air) return;
    }
    uint8_t decor = mix->Decor < 0 ? TreeDecor(mix->Kind) : uint8_t(mix->Decor);
    _shape.Plants.push_back(
        {uint8_t(x), uint8_t(y), uint8_t(z), mix->Kind, uint8_t(index), uint8_t(turns), decor, look.Vines});
  }

  uint32_t _seed;
  int _x, _z;
  Shape& _shape;
};

}  // namespace

void PlantTrees(uint32_t seed, int x, int z, Shape& shape) { Forester(seed, x, z, shape).Plant(); }

// Makes three tries per column, each on dry, supported ground. The radius is at most 2 + 7 / 3 =
// 4, so an outcrop reaches no further than the adjoining columns.
void PlaceOutcrops(uint32_t seed, int x, int z, Shape& out) {
  using KitloCore::ItemId;
  for (uint32_t i = 0; i < 3; ++i) {
    uint32_t hash = HashOf(seed + 231, uint32_t(x), uint32_t(z), i);
    int cx = int(hash & 15), cz = int(hash >> 4 & 15), size = int(hash >> 8 & 7), chance = int(hash >> 11 & 31);
    auto at = std::size_t(PlaneIndex(cx, cz));
    uint8_t foot = out.Top[at];
    if (foot <= SEA_LEVEL || out.Hangs(CellIndex(cx, foot, cz))) continue;
    switch (out.Biomes[at]) {
      case BiomeId::mutated_ice_flats:
        // chance runs from 0 to 31, so 10 tries in 32 succeed. Those below 2 become spires: size 7
        // gives 8 + 7 * 4 = 36 instead of 15.
        if (chance > 9) break;
        out.Outcrops.push_back({uint8_t(cx), foot, uint8_t(cz), uint8_t(2 + size / 3),
                                uint8_t(8 + size * (chance < 2 ? 4 : 1)), true, BlockData(ItemId::Packed_Ice, 0)});
        break;
      case BiomeId::redwood_taiga:
        if (chance > 2) break;
        out.Outcrops.push_back({uint8_t(cx), foot, uint8_t(cz), uint8_t(2 + size / 4), uint8_t(2 + size / 4), false,
                                BlockData(ItemId::Moss_Stone, 0)});
        break;
      case BiomeId::mutated_extreme_hills:
      case BiomeId::savanna_rock:
        if (chance > 4) break;
        out.Outcrops.push_back({uint8_t(cx), foot, uint8_t(cz), uint8_t(2 + size / 3), uint8_t(2 + size / 2), false,
                                BlockData(ItemId::Stone, uint8_t(size & 1 ? 5 : 0))});
        break;
      default:
        break;
    }
  }
}

}  // namespace Qel::Native
