/*
 * Draws generated land from above as two pictures, one of biomes and one of heights, and lists the
 * sites on it. RunLandMap reads the arguments, DrawLand generates the columns and paints a pixel
 * for each block, and MarkSites then draws over both pictures. Heights are painted in a second
 * pass over the stored spots, because the shading of a pixel needs its neighbours, which may
 * belong to another column. Picture coordinates are world coordinates less the corner, which puts
 * the world's origin near the middle.
 */
#include "tools/LandMap.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <string_view>
#include <vector>

#include "engine/base/Numbers.h"
#include "native/Terrain.h"
#include "native/places/Places.h"

namespace Qel::Quarvo {
namespace {

using Engine::Bitmap;
using Engine::Rgba8;
using Native::BiomeId;

struct BiomeColor {
  BiomeId Id;
  uint8_t Red, Green, Blue;
};
constexpr BiomeColor BIOME_COLORS[] = {
    {BiomeId::Tundra, 214, 224, 226},
    {BiomeId::Desert, 240, 222, 140},
    {BiomeId::Taiga, 46, 104, 84},
    {BiomeId::Savanna, 190, 180, 84},
    {BiomeId::HotGrassDesert, 212, 196, 110},
    {BiomeId::Forest, 56, 130, 48},
    {BiomeId::Swamp, 76, 100, 66},
    {BiomeId::Flat, 130, 180, 90},
    {BiomeId::Hell, 130, 40, 34},
    {BiomeId::ocean, 44, 84, 190},
    {BiomeId::plains, 140, 186, 88},
    {BiomeId::extreme_hills, 128, 128, 124},
    {BiomeId::river, 70, 120, 220},
    {BiomeId::frozen_ocean, 140, 170, 230},
    {BiomeId::frozen_river, 160, 190, 240},
    {BiomeId::ice_flats, 238, 244, 250},
    {BiomeId::ice_mountains, 190, 200, 214},
    {BiomeId::mushroom_island, 160, 90, 160},
    {BiomeId::mushroom_island_shore, 190, 130, 190},
    {BiomeId::beaches, 250, 240, 186},
    {BiomeId::desert_hills, 220, 190, 104},
    {BiomeId::forest_hills, 46, 110, 40},
    {BiomeId::taiga_hills, 36, 88, 74},
    {BiomeId::smaller_extreme_hills, 150, 152, 140},
    {BiomeId::jungle, 60, 160, 20},
    {BiomeId::jungle_hills, 44, 134, 14},
    {BiomeId::jungle_edge, 104, 176, 50},
    {BiomeId::deep_ocean, 24, 46, 130},
    {BiomeId::stone_beach, 160, 160, 156},
    {BiomeId::cold_beach, 240, 238, 216},
    {BiomeId::birch_forest, 110, 160, 90},
    {BiomeId::birch_forest_hills, 92, 140, 76},
    {BiomeId::roofed_forest, 28, 78, 26},
    {BiomeId::taiga_cold, 130, 170, 160},
    {BiomeId::taiga_cold_hills, 112, 150, 142},
    {BiomeId::redwood_taiga, 84, 94, 54},
    {BiomeId::extreme_hills_with_trees, 96, 124, 96},
    {BiomeId::savanna_rock, 166, 150, 80},
    {BiomeId::mesa, 214, 110, 40},
    {BiomeId::mesa_rock, 170, 120, 70},
    {BiomeId::mesa_clear_rock, 190, 84, 40},
    {BiomeId::mutated_plains, 186, 200, 70},
    {BiomeId::mutated_extreme_hills, 146, 136, 136},
    {BiomeId::mutated_forest, 130, 150, 70},
    {BiomeId::mutated_ice_flats, 180, 220, 250},
    {BiomeId::mutated_birch_forest, 128, 176, 110},
    {BiomeId::mutated_savanna, 176, 164, 96},
    {BiomeId::mutated_mesa, 232, 140, 60},
    {BiomeId::mutated_mesa_clear_rock, 206, 70, 50},
};

Rgba8 ColorOf(uint8_t biome) {
  auto is = [&](const BiomeColor& row) { return row.Id == BiomeId(biome); };
  auto found = std::find_if(std::begin(BIOME_COLORS), std::end(BIOME_COLORS), is);
  // A biome without a row shows up in magenta.
  return found == std::end(BIOME_COLORS) ? Rgba8{255, 0, 255, 255} : Rgba8{found->Red, found->Green, found->Blue, 255};
}

// A height and the colour the land has there. Tint blends between neighbours, so a table needs at
// least two steps, and their heights must rise, or it would divide by zero.
struct Step {
  float Height, Red, Green, Blue;
};
constexpr Step DEPTHS[] = {{0, 120, 170, 230}, {8, 60, 110, 200}, {24, 16, 36, 110}};  // below the water's surface
constexpr Step HEIGHTS[] = {{54, 214, 206, 150}, {58, 130, 178, 92},  {70, 190, 190, 110},
                            {84, 168, 130, 84},  {98, 150, 140, 136}, {112, 255, 255, 255}};

// Finds the two steps around the height and mixes their colours. Height 64 lies halfway between 58
// and 70, so red is 160, green 184 and blue 101 at light 1. Heights beyond either end take the
// colour of that end, and light may not push a channel past 255.
Rgba8 Tint(std::span<const Step> steps, float height, float light) {
  std::size_t i = 1;
  while (i + 1 < steps.size() && steps[i].Height < height) ++i;
  const Step &low = steps[i - 1], &high = steps[i];
  float part = std::clamp((height - low.Height) / (high.Height - low.Height), 0.f, 1.f);
  auto mix = [&](float a, float b) { return uint8_t(std::clamp((a + (b - a) * part) * light, 0.f, 255.f)); };
  return {mix(low.Red, high.Red), mix(low.Green, high.Green), mix(low.Blue, high.Blue), 255};
}

struct Spot {
  int Ground = 0, Water = 0;  // the highest cell of each; trees, plants and snow are no ground
};

// Goes down from the top and stops at the first ground, so Water is either 0 or above Ground.
// Cells that are neither, such as leaves, are passed over. Without any ground down to y 1, Ground
// stays 0.
Spot Look(const Native::GeneratedColumn& column, int x, int z) {
  using KitloCore::ItemId;
  Spot spot;
  for (int y = Native::COLUMN_HEIGHT - 1; y > 0; --y) {
    // Cells are stored in sections 16 high: y 70 is in section 4, and the mask keeps the index
    // within its 4096 cells.
    ItemId id = column.Cells[std::size_t(y / 16)][Native::CellIndex(x, y, z) & 4095].ItemId();
    if (id == ItemId::Flowing_Water || id == ItemId::Ice) {
      // The first water met is the highest; the maximum keeps it while the search goes on down to
      // the bed.
      spot.Water = std::max(spot.Water, y);
    } else if ((id >= ItemId::Stone && id <= ItemId::Dirt) || (id >= ItemId::Sand && id <= ItemId::Gravel) ||
               id == ItemId::Snow_Block || id == ItemId::Clay_Block || id == ItemId::Mycelium ||
               id == ItemId::Hardened_Clay || id == ItemId::Stained_Clay || id == ItemId::Bedrock) {
      spot.Ground = y;
      break;
    }
  }
  return spot;
}

bool Write(const Bitmap& picture, const std::filesystem::path& path) {
  std::vector<std::byte> file = picture.EncodePng();
  std::ofstream out(path, std::ios::binary);
  out.write(reinterpret_cast<const char*>(file.data()), std::streamsize(file.size()));
  // Also false when the file could not be opened.
  return out.good();
}

}  // namespace

// A frame around each place above ground, and a dot on those below.
void MarkSites(int64_t seed, int side, int corner, LandMaps& maps) {
  const Native::Places places({.Seed = seed});
  for (int i = 0; i < Native::SITE_KINDS; ++i) {
    const auto kind = Native::SiteKind(i);
    if (!Native::IsBuilt(kind) || kind == Native::SiteKind::NetherBridge) continue;
    const int region = Native::Sites::Region(kind);
    // Division rounds towards zero, so one region more is taken at either end. With a region of
    // 400 and a corner of -512, -512 / 400 is -1, though the corner lies in region -2; the step
    // down includes it.
    auto first = corner / region - 1, last = (corner + side) / region + 1;
    for (int x = first; x <= last; ++x)
      for (int z = first; z <= last; ++z) {
        const auto site = places.Where().In(kind, x, z);
        if (!site) continue;
        // A site below sea level gets the smallest frame, 3 by 3 pixels with its middle left as it
        // was.
        const int cx = site->X - corner, cz = site->Z - corner, reach = site->Y < Native::SEA_LEVEL ? 1 : site->Reach;
        // The whole frame has to fit, which keeps each Set below inside the picture. A site too
        // near the edge is neither drawn nor listed.
        if (std::min(cx, cz) < reach || std::max(cx, cz) >= side - reach) continue;
        // Each step paints one pixel on all four sides of the frame, in both pictures.
        for (int step = -reach; step <= reach; ++step)
          for (auto [px, pz] : {std::pair{step, -reach}, {step, reach}, {-reach, step}, {reach, step}})
            for (Bitmap* map : {&maps.Biomes, &maps.Heights}) map->Set(cx + px, cz + pz, {220, 30, 30, 255});
        maps.Sites.push_back(*site);
      }
  }
}

LandMaps DrawLand(int64_t seed, int columns) {
  Native::Terrain terrain({.Seed = seed});
  // The minus binds first and the division drops the half: 64 columns start at column -32, and 5
  // start at -2 and end at 2.
  int side = columns * Native::COLUMN_WIDTH, corner = -columns / 2 * Native::COLUMN_WIDTH;
  LandMaps maps{Bitmap(side, side), Bitmap(side, side)};
  std::vector<Spot> spots(std::size_t(side) * std::size_t(side));
  auto at = [&](int x, int z) -> Spot& { return spots[std::size_t(x) * std::size_t(side) + std::size_t(z)]; };
  for (int x = 0; x < side; x += Native::COLUMN_WIDTH)
    for (int z = 0; z < side; z += Native::COLUMN_WIDTH) {
      auto column = terrain.Provide(KitloCore::DimensionType::Upper, corner + x, corner + z);
      for (int i = 0; i < Native::COLUMN_AREA; ++i) {
        // Biomes are stored by x, then z, like the spots.
        int cx = i / Native::COLUMN_WIDTH, cz = i % Native::COLUMN_WIDTH;
        at(x + cx, z + cz) = Look(column, cx, cz);
        maps.Biomes.Set(x + cx, z + cz, ColorOf(column.Biomes[std::size_t(i)]));
      }
    }
  for (int x = 0; x < side; ++x)
    for (int z = 0; z < side; ++z) {
      Spot spot = at(x, z);
      // At the edge of the picture a pixel is its own neighbour, which counts as level there.
      int west = at(std::max(x - 1, 0), z).Ground, north = at(x, std::min(z + 1, side - 1)).Ground;
      // Level ground gives 1. Ground at 70 with 68 to the west and 69 to the north gives 3 and a
      // light of 1.24; the clamp holds steep slopes between 0.6 and 1.4.
      float light = 1 + 0.08f * float(std::clamp(2 * spot.Ground - west - north, -5, 5));  // the sun stands north-west
      maps.Heights.Set(x, z,
                       spot.Water > spot.Ground ? Tint(DEPTHS, float(spot.Water - spot.Ground), light)
                                                : Tint(HEIGHTS, float(spot.Ground), light));
    }
  // Has to come after both pictures are painted, or the pixels of the land would cover the frames.
  MarkSites(seed, side, corner, maps);
  return maps;
}

int RunLandMap(std::span<const char* const> arguments) {
  int64_t seed = 1;
  int columns = 64;
  std::string_view out = "land";
  // Text that is no number leaves the variable as it was and returns false.
  auto read = []<class T>(std::string_view text, T& number) {
    const std::optional<T> value = Engine::ReadNumber<T>(text);
    number = value.value_or(number);
    return value.has_value();
  };
  // Arguments come in pairs of name and value, without the name of the program or command, so an
  // odd count is refused. When a name is repeated, the last value holds.
  bool understood = arguments.size() % 2 == 0;
  for (std::size_t i = 0; i + 1 < arguments.size(); i += 2) {
    std::string_view name = arguments[i], value = arguments[i + 1];
    if (name == "--seed")
      understood &= read(value, seed);
    else if (name == "--columns")
      understood &= read(value, columns) && columns > 0 && columns <= 512;
    else if (name == "--out")
      out = value;
    else
      understood = false;
  }
  if (!understood) {
    std::fputs("map [--seed NUMBER] [--columns NUMBER] [--out NAME]: writes NAME-biomes.png and NAME-heights.png\n",
               stderr);
    // 2 stands for arguments that were not understood, 1 for a picture that could not be written.
    return 2;
  }
  LandMaps maps = DrawLand(seed, columns);
  for (const Native::Site& site : maps.Sites)
    std::printf("%-16s %d, %d, %d\n", Native::NameOf(site.Kind), site.X, site.Y, site.Z);
  std::string name(out);
  // If the first picture fails, the second is not tried.
  if (!Write(maps.Biomes, name + "-biomes.png") || !Write(maps.Heights, name + "-heights.png")) {
    std::fprintf(stderr, "Could not write %s-*.png\n", name.c_str());
    return 1;
  }
  return 0;
}

}  // namespace Qel::Quarvo
