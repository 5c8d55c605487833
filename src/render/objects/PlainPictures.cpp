/*
 * Paints the pictures of the block world by calculation, without loading any. Blocks finds a row
 * of LOOKS by the name of each tile and asks PixelOf for its pixels; the other pictures give Paint
 * a formula. All irregularity comes from Hash, which depends only on the position and a seed, so
 * each run paints the same.
 */
#include "render/objects/PlainPictures.h"

#include <algorithm>
#include <string_view>

#include "native/BlockDatas.h"
#include "render/tables/TileMap.h"

namespace Qel::Quarvo::PlainPictures {
namespace {

using Engine::Bitmap;
using Engine::Rgba8;
using TileMap::TileIds;

constexpr int CELL = 16;  // pixels

enum class Pattern : uint8_t { Grain, Planks, Bricks, Ore, Bark, Leaves, Plant, Flower, Pane, Stick };

struct Look {
  std::string_view Part;  // of the tile's name; the first row that fits counts
  Pattern Style;
  // Second is read only by Ore, Flower and Stick, so rows of other styles leave it out.
  uint32_t Color, Second = 0;  // 0xRRGGBB
};

// Order matters, as a part may lie within a longer one: SnowGrass stands before Grass, RedSand
// before Sand and GlassPane before Glass, or the shorter would be found first.
constexpr Look LOOKS[] = {
    {"Ore", Pattern::Ore, 0x7f7f7f, 0xd8b070},
    {"Leaves", Pattern::Leaves, 0x4c8f2f},
    {"Planks", Pattern::Planks, 0xb08a52},
    {"Slab", Pattern::Planks, 0xb08a52},
    {"Stairs", Pattern::Planks, 0xb08a52},
    {"Srairs", Pattern::Planks, 0xb08a52},
    {"Door", Pattern::Planks, 0x8f6a3a},
    {"Crafting", Pattern::Planks, 0x9a6f40},
    {"BookShelf", Pattern::Planks, 0x9a6f40},
    {"Chest", Pattern::Planks, 0xa87832},
    {"Wood", Pattern::Bark, 0x6b5233},
    {"Flower", Pattern::Flower, 0x4f9a35, 0xe04a38},
    {"Dandelion", Pattern::Flower, 0x4f9a35, 0xf5d830},
    {"Mushroom", Pattern::Flower, 0xd8cdb8, 0xb04a30},
    {"RoseBush", Pattern::Flower, 0x3f7a2a, 0xc02828},
    {"Peony", Pattern::Flower, 0x3f7a2a, 0xe8a8d0},
    {"Sapling", Pattern::Plant, 0x3f7a2a},
    {"Tall", Pattern::Plant, 0x5fa83c},
    {"Fern", Pattern::Plant, 0x4f9a35},
    {"DeadBush", Pattern::Plant, 0x8a6234},
    {"SugarCanes", Pattern::Plant, 0x90c060},
    {"Crops", Pattern::Plant, 0xb0a040},
    {"Vine", Pattern::Leaves, 0x3f7a2a},
    {"LilyPad", Pattern::Leaves, 0x2f7a2a},
    {"Cobweb", Pattern::Plant, 0xe8e8e8},
    {"Torch", Pattern::Stick, 0x8f6a3a, 0xffd860},
    {"SnowGrass", Pattern::Grain, 0xf4f8fa},
    {"WarmGrass", Pattern::Grain, 0x9aa840},
    {"Grass", Pattern::Grain, 0x6aaa3c},
    {"Mycelium", Pattern::Grain, 0x7a6a78},
    {"Podzol", Pattern::Grain, 0x6a4a24},
    {"Dirt", Pattern::Grain, 0x866043},
    {"Farmland", Pattern::Grain, 0x6a4a2c},
    {"Brick", Pattern::Bricks, 0x8a8580},
    {"Cobble", Pattern::Bricks, 0x7d7d7d},
    {"MossStone", Pattern::Bricks, 0x6f7d62},
    {"RedSand", Pattern::Grain, 0xb5652a},
    {"Sand", Pattern::Grain, 0xdcd0a0},
    {"Gravel", Pattern::Grain, 0x8a8482},
    {"Clay", Pattern::Grain, 0x9ea4b0},
    {"Granite", Pattern::Grain, 0x9a6c5a},
    {"Diorite", Pattern::Grain, 0xc4c4c8},
    {"Andesite", Pattern::Grain, 0x88898a},
    {"Stone", Pattern::Grain, 0x7f7f7f},
    {"Bedrock", Pattern::Grain, 0x4a4a4a},
    {"Obsidian", Pattern::Grain, 0x1c1528},
    {"Snow", Pattern::Grain, 0xf4f8fa},
    {"Ice", Pattern::Grain, 0xa0c4f4},
    {"GlassPane", Pattern::Pane, 0xe0f0f4},
    {"Glass", Pattern::Pane, 0xe0f0f4},
    {"IronBars", Pattern::Pane, 0x909090},
    {"Cactus", Pattern::Bark, 0x4a8030},
    {"Netherrack", Pattern::Grain, 0x6e3534},
    {"Hell", Pattern::Grain, 0x6e3534},
    {"Nether", Pattern::Grain, 0x6e3534},
    {"SoulSand", Pattern::Grain, 0x54402f},
    {"Glow", Pattern::Grain, 0xf0c878},
    {"Furnace", Pattern::Bricks, 0x707070},
    {"Pumkin", Pattern::Bark, 0xd08020},
    {"Melon", Pattern::Bark, 0x7f9a28},
    {"Wool", Pattern::Grain, 0xf0f0f0},
    {"Carpet", Pattern::Grain, 0xf0f0f0},
    {"Concrete", Pattern::Grain, 0xf0f0f0},
};

uint32_t Hash(int x, int y, int seed) {
  uint32_t h = uint32_t(x) * 0x9E3779B1u ^ uint32_t(y) * 0x85EBCA77u ^ uint32_t(seed) * 0xC2B2AE3Du;
  h = (h ^ h >> 15) * 0x2C1B3C6Du;
  return h ^ h >> 13;
}

// More than 100 percent brightens, and the clamp keeps a part from wrapping around: 240 at 120
// percent would be 288 and becomes 255.
Rgba8 Shade(uint32_t color, int percent, uint8_t alpha = 255) {
  auto part = [&](int shift) { return uint8_t(std::clamp(int(color >> shift & 255) * percent / 100, 0, 255)); };
  return {part(16), part(8), part(0), alpha};
}

Rgba8 PixelOf(const Look& look, int x, int y, int seed) {
  // Between 85 and 113 percent: fine noise for each pixel, and a weaker one for spots three wide
  // and two high.
  const int grain = 88 + int(Hash(x, y, seed) % 20) + int(Hash(x / 3, y / 2, seed + 1) % 10) - 3;
  // Distance from the two middle columns: 0 for x 7 and 8, 1 for 6 and 9, up to 7 at the edges.
  const int middle = std::abs(2 * x - CELL + 1) / 2;
  // Keeps the colour under an alpha of zero, so that blending with such a pixel does not darken
  // the rim of a plant.
  auto clear = [&] { return Shade(look.Color, 100, 0); };
  switch (look.Style) {
    case Pattern::Grain:
      return Shade(look.Color, grain);
    case Pattern::Planks:
      return Shade(look.Color, y % 4 == 0 ? 68 : 88 + int(Hash(x / 3, y, seed) % 14));
    case Pattern::Bricks:
      // Rows are four high and each is moved by half a brick: upright joints lie at x 0 and 8 in
      // the lowest row, at 4 and 12 in the next.
      return Shade(look.Color, y % 4 == 0 || (x + y / 4 * 4) % 8 == 0 ? 72 : grain);
    case Pattern::Ore: {
      // About one spot of two by two pixels in six is ore. The two outermost pixels on each side
      // stay plain, so that no spot is cut off at the edge.
      const bool isOre = Hash(x / 2, y / 2, seed) % 6 == 0 && x > 1 && y > 1 && x < 14 && y < 14;
      return Shade(isOre ? look.Second : look.Color, grain);
    }
    case Pattern::Bark:
      return Shade(look.Color, 80 + int(Hash(x, y / 5, seed) % 30));
    case Pattern::Leaves:
      return Hash(x / 2, y / 2, seed) % 4 == 0 ? Shade(look.Color, 55, 0)
                                               : Shade(look.Color, grain + int(Hash(x, y, 9) % 14));
    case Pattern::Plant: {
      // Each column has its own height, 5 to 13 pixels from the bottom. Every second one is drawn,
      // and the choice may move by one pixel every four rows, which bends the blades.
      const int height = 5 + int(Hash(x, 0, seed) % 9);
      return (x + int(Hash(0, y / 4, seed) % 2)) % 2 == 0 && y < height ? Shade(look.Color, 70 + y * 3) : clear();
    }
    case Pattern::Flower:
      // The bloom is six wide and five high, x 5 to 10 and y 7 to 11, without its four corners.
      // The two pixels in its middle are yellow whatever the row says.
      if (middle < 3 && y >= 7 && y < 12 && !(middle == 2 && (y == 7 || y == 11)))
        return Shade(middle == 0 && y == 9 ? 0xf5d830 : look.Second, grain);
      return (middle == 0 && y < 7) || (middle == 1 && y == 3) ? Shade(look.Color, 80) : clear();
    case Pattern::Pane:
      return x == 0 || y == 0 || x == CELL - 1 || y == CELL - 1 || x + y == 9 ? Shade(look.Color, 95) : clear();
    case Pattern::Stick:
      return middle > 0 || y > 9 ? clear() : Shade(y > 7 ? look.Second : look.Color, 100);
  }
  return clear();
}

const Look& LookOf(std::string_view name) {
  // Static, because a reference to it is returned.
  static constexpr Look OTHERS = {"", Pattern::Bricks, 0xa89888};
  auto look = std::ranges::find_if(LOOKS, [&](const Look& l) { return name.find(l.Part) != name.npos; });
  return look != std::end(LOOKS) ? *look : OTHERS;
}

template <class F>
Bitmap Paint(int width, int height, F pixel) {
  Bitmap picture(width, height);
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) picture.Set(x, y, pixel(x, y));
  return picture;
}

int Wave(int x, int y, int seed) {  // soft spots that repeat every 64 pixels
  auto at = [&](int i, int j) { return int(Hash(i & 15, j & 15, seed) % 100); };
  const int i = x >> 2, j = y >> 2, u = x & 3, v = y & 3;
  // Blends the four surrounding grid points, which lie four pixels apart. The weights add up to
  // 16, so the result stays within 0 to 99. The mask of 15 makes point 16 the same as point 0,
  // which closes the pattern without a seam.
  return ((at(i, j) * (4 - u) + at(i + 1, j) * u) * (4 - v) + (at(i, j + 1) * (4 - u) + at(i + 1, j + 1) * u) * v) / 16;
}

}  // namespace

Bitmap Blocks() {
  Bitmap atlas(32 * CELL, 32 * CELL);
  const TileMap::Cells& tiles = TileMap::cells();
  // Where tiles share a cell, the one with the lower number is painted later and remains. Tile 0
  // is left out.
  for (int i = TileMap::TILES - 1; i > 0; --i) {  // named first, painted last: states follow their tile
    const auto id = TileIds(i);
    const std::string_view name = KitloCore::NameOf(id);
    if (name.starts_with("Painting_")) continue;
    const Look& look = LookOf(name);
    const bool isTurf = name.ends_with("GrassBlock");
    for (int face = 0; face < TileMap::FACES; ++face) {
      const TileMap::Cell cell = tiles[size_t(i)][size_t(face)];
      // A default cell means that this face has no place in the atlas.
      if (cell == TileMap::Cell()) continue;
      for (int y = 0; y < CELL; ++y)
        for (int x = 0; x < CELL; ++x) {
          // Of turf, face 5 is all soil and face 4 all grass. On the sides soil reaches up 12 to
          // 14 pixels, different for each column, which leaves a ragged rim of grass 2 to 4 high.
          const bool isSoil = isTurf && (face == 5 || (face < 4 && y < 12 + int(Hash(x, 1, i) % 3)));
          atlas.Set(cell.Column * CELL + x, cell.Row * CELL + y, PixelOf(isSoil ? LookOf("Dirt") : look, x, y, i));
        }
    }
  }
  return atlas;
}

Bitmap Water() {
  return Paint(128, 128, [](int x, int y) {
    // Gray between 195 and 244, so it fits a byte.
    const uint8_t light = uint8_t(195 + Wave(x, y, 3) / 2);
    return Rgba8{light, light, light, 170};
  });
}

Bitmap Lava() {
  return Paint(128, 128, [](int x, int y) {
    // At most 110, which brings red to exactly 255; a larger share of noise would wrap it around
    // to dark.
    const int heat = Wave(x, y, 5) + int(Hash(x, y, 6) % 12);
    return Rgba8{uint8_t(200 + heat / 2), uint8_t(70 + heat), uint8_t(10 + heat / 3), 255};
  });
}

Bitmap Fire() {
  // Five cells side by side, with flames 5 to 14 pixels high. Green falls from 230 at the bottom
  // to 95 in the top row.
  return Paint(5 * CELL, CELL, [](int x, int y) {
    const int height = 5 + int(Hash(x, 0, 8) % 10);
    return Rgba8{255, uint8_t(230 - 9 * y), uint8_t(y < 4 ? 90 : 20), uint8_t(y < height ? 255 : 0)};
  });
}

Bitmap Painting() {
  // One colour for each cell of 16 pixels. The mask holds its parts to 127, so even at 199 percent
  // they reach only 252 and the clamp in Shade does not flatten the waves.
  return Paint(16 * CELL, 16 * CELL,
               [](int x, int y) { return Shade(Hash(x / CELL, y / CELL, 4) & 0x7f7f7f, 100 + Wave(x, y, 7)); });
}

}  // namespace Qel::Quarvo::PlainPictures
