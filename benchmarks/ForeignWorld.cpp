/*
 * Builds a small test world block by block and writes it out as a stream of bytes, one record for
 * each 16 x 16 x 16 section. Set is the one place that knows how a block is packed, and Fill goes
 * through it, so sections come into being where blocks are put. Later calls overwrite earlier
 * ones, and MakeForeignHill leans on that: it lays solid ground and walls first and then cuts
 * rooms, windows and the door into them. Stream walks the finished sections and changes nothing.
 */
#include "benchmarks/ForeignWorld.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace Qel::Quarvo {

// Shifting and masking also work below zero: x = -1 falls into section -1, cell 15. A section that
// does not exist yet is created full of zeros. Example: 1, 65, 2 lies in section 0, 4, 0 at cell 1
// * 256 + 2 * 16 + 1 = 289.
void ForeignWorld::Set(int x, int y, int z, int number, int data) {
  Section& section = _sections[{x >> 4, y >> 4, z >> 4}];
  const int cell = (x & 15) << 8 | (z & 15) << 4 | (y & 15);
  section.Numbers[size_t(cell)] = uint8_t(number);
  // Two cells share a byte: the even one has the low half, the odd one the high half. `data` must
  // be 0 to 15, as a greater value would spill into the neighbour of an even cell.
  uint8_t& pair = section.Data[size_t(cell / 2)];
  pair = cell % 2 ? uint8_t((pair & 15) | data << 4) : uint8_t((pair & 0xF0) | data);
}

// Both ends are included; if an end lies before its beginning, nothing is set.
void ForeignWorld::Fill(int x, int y, int z, int toX, int toY, int toZ, int number, int data) {
  for (int i = x; i <= toX; ++i)
    for (int j = y; j <= toY; ++j)
      for (int k = z; k <= toZ; ++k) Set(i, j, k, number, data);
}

std::vector<uint8_t> ForeignWorld::Stream(bool hasEnd) const {
  std::vector<uint8_t> stream;
  const auto place = [&](int32_t x, int32_t y, int32_t z) {
    // The lowest byte goes first. The detour over uint32_t makes a negative coordinate come out in
    // two's complement: -2 becomes FE FF FF FF.
    for (const int32_t part : {x, y, z})
      for (int i = 0; i < 4; ++i) stream.push_back(uint8_t(uint32_t(part) >> 8 * i));
  };
  // The map sorts by x, then y, then z, so the same world gives the same bytes. A record is 12 +
  // 4096 + 2048 = 6156 bytes long.
  for (const auto& [at, section] : _sections) {
    place(std::get<0>(at), std::get<1>(at), std::get<2>(at));
    stream.insert(stream.end(), section.Numbers.begin(), section.Numbers.end());
    stream.insert(stream.end(), section.Data.begin(), section.Data.end());
  }
  // The end is a place without a section behind it; hasEnd = false yields a stream that just
  // stops.
  if (hasEnd) place(INT32_MAX, INT32_MAX, INT32_MAX);
  return stream;
}

ForeignWorld MakeForeignHill() {
  enum Number {
    Stone = 1, Grass = 2, Dirt = 3, Planks = 5, Bedrock = 7, StillWater = 9, Log = 17, Leaves = 18, Poppy = 38,
    Torch = 50, WoodStairs = 53, Door = 64, Rail = 66, StoneStairs = 67, Fence = 85, Pane = 102, LilyPad = 111
  };
  enum Side { East = 0, West = 1, South = 2, North = 3 };  // towards which stairs rise
  constexpr int TOP = ForeignWorld::GROUND, HILL = 6, HALF = 4;
  ForeignWorld world;
  for (int x = -32; x < 32; ++x)
    for (int z = -32; z < 32; ++z) {
      // Flat at 69 up to 12 blocks from the middle, then one layer lower for every two blocks, and
      // 64 from 22 on. At 16 blocks: 6 - 6 / 2 = 3, so 67.
      const int height = TOP + int(std::clamp(HILL - (std::hypot(x, z) - 10) / 2, 0.0, double(HILL) - 1));
      world.Set(x, 0, z, Bedrock);
      world.Fill(x, 1, z, x, height - 4, z, Stone);
      world.Fill(x, height - 3, z, x, height - 1, z, Dirt);
      world.Set(x, height, z, Grass);
    }

  const int floor = TOP + HILL - 1, up = floor + 1;
  world.Fill(-HALF, floor, -HALF, HALF, floor, HALF, Planks);
  // A solid block of 9 x 3 x 9 first, then its inside is emptied, which leaves walls one block
  // thick. Corners, panes and door replace parts of them, so they come afterwards.
  world.Fill(-HALF, up, -HALF, HALF, up + 2, HALF, Planks, 1);
  world.Fill(-HALF + 1, up, -HALF + 1, HALF - 1, up + 2, HALF - 1, 0);
  for (const int corner : {-HALF, HALF})
    for (const int other : {-HALF, HALF}) world.Fill(corner, up, other, corner, up + 2, other, Log);
  for (const int side : {-HALF, HALF}) world.Fill(side, up + 1, -1, side, up + 1, 1, Pane);
  world.Fill(-1, up + 1, -HALF, 1, up + 1, -HALF, Pane);
  world.Set(0, up, HALF, Door, 1);  // looks South
  world.Set(0, up + 1, HALF, Door, 8);
  world.Set(1, up + 2, HALF + 1, Torch, 3);
  for (int i = 0; i <= HALF + 1; ++i) {  // the roof: stairs all round, which turn at its corners
    // Each ring lies one layer higher and one block further in, from edge 5 at layer 73 to the
    // single block at 78.
    const int edge = HALF + 1 - i, y = up + 3 + i;
    for (int j = -edge; j <= edge; ++j) {
      world.Set(j, y, -edge, WoodStairs, South);
      world.Set(j, y, edge, WoodStairs, North);
    }
    // Leaves out the corners, which the loop before has already set.
    for (int j = -edge + 1; j < edge; ++j) {
      world.Set(-edge, y, j, WoodStairs, East);
      world.Set(edge, y, j, WoodStairs, West);
    }
  }
  // Follows the slope: the steps lie at 69, 68, 67, 66 and 65, two blocks apart from z = 12 to 20,
  // just where the hill loses a layer.
  for (int i = 0; i < HILL - 1; ++i) world.Fill(-1, floor - i, HALF + 8 + i * 2, 1, floor - i, HALF + 8 + i * 2, StoneStairs, North);

  for (int i = -7; i <= 7; ++i) {  // a fence around it, with a gap before the door
    for (const int side : {-7, 7}) world.Set(side, up, i, Fence);
    world.Set(i, up, -7, Fence);
    if (std::abs(i) > 1) world.Set(i, up, 7, Fence);
  }
  for (int i = -26; i <= 26; ++i) {  // rails around the hill
    for (const int side : {-26, 26}) world.Set(side, TOP + 1, i, Rail), world.Set(i, TOP + 1, side, Rail);
  }
  world.Fill(-24, TOP, 18, -18, TOP, 24, StillWater);
  for (const int i : {0, 2, 3, 5}) world.Set(-24 + i, TOP + 1, 19 + i, LilyPad);
  world.Fill(20, TOP + 1, -20, 20, TOP + 4, -20, Log);
  // The crown starts at the layer where the trunk ends, so it replaces the topmost log.
  world.Fill(18, TOP + 4, -22, 22, TOP + 6, -18, Leaves);
  world.Set(12, TOP + 1, 22, Poppy);
  return world;
}

}  // namespace Qel::Quarvo
