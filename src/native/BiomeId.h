/*
 * Gives the biomes fixed numbers of one byte and tells which of them count as snowy. The numbers
 * have gaps, for instance between 12 and 20, so they cannot be counted through or used as a dense
 * index. The snow test leans on their order.
 */
#pragma once

#include <cstdint>

#include "kitlo/enums/Enum.h"

namespace Qel::Native {

// Stored in every saved column: numbers never change.
QEL_ENUM(BiomeId, uint8_t, Default = 0, Tundra = 1, Desert = 2, Taiga = 3, Savanna = 4, RainForest = 5, GrassDesert = 6,
         HotGrassDesert = 7, Forest = 8, Swamp = 9, Flat = 10, Hell = 11, Editor = 12, ocean = 20, plains = 21,
         extreme_hills = 23, river = 27, sky = 29, frozen_ocean = 30, frozen_river = 31, ice_flats = 32,
         ice_mountains = 33, mushroom_island = 34, mushroom_island_shore = 35, beaches = 36, desert_hills = 37,
         forest_hills = 38, taiga_hills = 39, smaller_extreme_hills = 40, jungle = 41, jungle_hills = 42,
         jungle_edge = 43, deep_ocean = 44, stone_beach = 45, cold_beach = 46, birch_forest = 47,
         birch_forest_hills = 48, roofed_forest = 49, taiga_cold = 50, taiga_cold_hills = 51, redwood_taiga = 52,
         redwood_taiga_hills = 53, extreme_hills_with_trees = 54, savanna_rock = 56, mesa = 57, mesa_rock = 58,
         mesa_clear_rock = 59, Void = 147, mutated_plains = 149, mutated_desert = 150, mutated_extreme_hills = 151,
         mutated_forest = 152, mutated_taiga = 153, mutated_swampland = 154, mutated_ice_flats = 160,
         mutated_jungle = 169, mutated_jungle_edge = 171, mutated_birch_forest = 175, mutated_birch_forest_hills = 176,
         mutated_roofed_forest = 177, mutated_taiga_cold = 178, mutated_redwood_taiga = 180,
         mutated_redwood_taiga_hills = 181, mutated_extreme_hills_with_trees = 182, mutated_savanna = 183,
         mutated_savanna_rock = 184, mutated_mesa = 185, mutated_mesa_rock = 186, mutated_mesa_clear_rock = 187)

constexpr bool IsSnowyBiome(BiomeId id) {
  // The range covers 30 to 33: frozen_ocean, frozen_river, ice_flats and ice_mountains. So
  // frozen_river (31) is snowy and mushroom_island (34) is not. Tundra and mutated_ice_flats lie
  // outside the range and are named singly. A cold name alone does not count: taiga_cold and
  // cold_beach give false.
  return id == BiomeId::Tundra || (id >= BiomeId::frozen_ocean && id <= BiomeId::ice_mountains) ||
         id == BiomeId::mutated_ice_flats;
}

}  // namespace Qel::Native

namespace Qel::Quarvo {
using Native::BiomeId;
}  // namespace Qel::Quarvo
