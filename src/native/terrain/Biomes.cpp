/*
 * Turns the climate at a point into a biome, and a biome into the recipe for its soil, trees and
 * plants. Classify goes down a chain of threshold tests and returns at the first that fits, so the
 * order of the tests matters as much as their numbers. LookOf finds the row of a biome in LOOKS
 * through ROWS, an index built at compile time. The rows hold spans over the constant tree and
 * plant lists, and several rows share a list, so a change to one list can change several biomes.
 * Nothing here changes at run time.
 */
#include "native/terrain/Biomes.h"

#include <array>

#include "native/BlockDatas.h"

namespace Qel::Native {
namespace {

using KitloCore::ItemId;
using enum Ground;

using namespace BlockDatas;
// The first four share one item id and differ only in the second number, so that number alone
// decides which plant appears.
constexpr BlockData HIGH_GRASS{ItemId::Sunflower, 2}, LILAC{ItemId::Sunflower, 1}, ROSES{ItemId::Sunflower, 4},
    PEONY{ItemId::Sunflower, 5}, PUMPKIN{ItemId::Pumpkin, 1}, MELON{ItemId::Melon_block, 0};

// Weights count only against the others in the same list. Here they add up to 11, so templates 2
// to 4 have 5 chances in 11. Adding an entry makes the others rarer, but the number of trees stays
// with Trees in the biome's row.
constexpr TreeMix OAKS[] = {
    {TreeKind::Standard, 0, 0, 4}, {TreeKind::Standard, 2, 4, 5}, {TreeKind::Standard, 1, 1, 2}};
constexpr TreeMix WOODS[] = {{TreeKind::Standard, 0, 4, 8}, {TreeKind::Birch, 0, 1, 2}, {TreeKind::Birch, 4, 4, 1}};
constexpr TreeMix BIRCHES[] = {{TreeKind::Birch, 0, 1, 5}, {TreeKind::Birch, 3, 4, 3}};
constexpr TreeMix HIGH_BIRCHES[] = {{TreeKind::Birch, 2, 2, 5}, {TreeKind::Birch, 4, 4, 2}};
// The weights add up to 18, and the two large entries hold 8 of them. Large is set for each entry,
// so the same kind of tree appears here in both sizes.
constexpr TreeMix DARK[] = {{TreeKind::DarkOak, 0, 1, 6, true},
                            {TreeKind::DarkOak, 3, 3, 2, true},
                            {TreeKind::DarkOak, 2, 2, 5},
                            {TreeKind::DarkOak, 4, 4, 4},
                            {TreeKind::Birch, 1, 1, 1}};
constexpr TreeMix SPRUCES[] = {{TreeKind::Spruce, 0, 1, 4}, {TreeKind::Spruce, 4, 7, 7}, {TreeKind::Spruce, 3, 3, 2}};
constexpr TreeMix GIANTS[] = {{TreeKind::Spruce, 2, 2, 9, true}, {TreeKind::Spruce, 3, 7, 8}};
constexpr TreeMix ACACIAS[] = {{TreeKind::Savanna, 0, 1, 4},
                               {TreeKind::Savanna, 3, 3, 2},
                               {TreeKind::Savanna, 2, 2, 2, true},
                               {TreeKind::Savanna, 4, 4, 1, true}};
// The birch and standard entries lend only their shapes: a Decor of 3 swaps their wood, where the
// default of -1 leaves it alone.
constexpr TreeMix JUNGLE[] = {{TreeKind::Jungle, 0, 2, 9, true},
                              {TreeKind::Birch, 2, 2, 4, false, 3},
                              {TreeKind::Standard, 2, 4, 5, false, 3},
                              {TreeKind::Birch, 3, 3, 5, false, 3}};
constexpr TreeMix JUNGLE_EDGE[] = {
    {TreeKind::Jungle, 2, 2, 2, true}, {TreeKind::Standard, 0, 4, 8, false, 3}, {TreeKind::Birch, 3, 3, 4, false, 3}};
constexpr TreeMix PEAKS[] = {{TreeKind::Spruce, 5, 7, 5}, {TreeKind::Standard, 2, 2, 2}};

// Shares are averages over the biome. Tall grass at 1500 takes 15% of cells, while dandelions at
// 40 take 0.4%, gathered in their patches at ten times that, 4%. Plants with the same patch
// number, such as the red and orange tulips, grow mixed together.
constexpr Cover MEADOW[] = {
    {TallGrassBlock, 1500},   {HIGH_GRASS, 120},        {DandelionBlock, 40, 1}, {PoppyBlock, 30, 2},
    {AzureBluetBlock, 30, 3}, {OxeyeDaisyBlock, 30, 3}, {RedTulipBlock, 20, 4},  {OrangeTulipBlock, 20, 4},
    {PinkTulipBlock, 15, 5},  {WhiteTulipBlock, 15, 5}, {PUMPKIN, 3, 6}};
// Sunflowers stand here three times: thinly everywhere, and densely in patches 1 and 4. Patch 4
// has them to itself, as no other entry of this list uses that number.
constexpr Cover SUNNY[] = {{TallGrassBlock, 1500}, {SunflowerBlock, 130, 1}, {SunflowerBlock, 130, 4},
                           {SunflowerBlock, 20},   {HIGH_GRASS, 100},        {DandelionBlock, 40, 3},
                           {PoppyBlock, 20, 2}};
constexpr Cover FOREST[] = {{TallGrassBlock, 600},   {FernBlock, 60},       {DandelionBlock, 15, 1},
                            {PoppyBlock, 20, 2},     {ROSES, 15, 4},        {LILAC, 12, 5},
                            {BrownMushroomBlock, 8}, {RedMushroomBlock, 5}, {PUMPKIN, 4, 6}};
constexpr Cover FLOWERS[] = {{TallGrassBlock, 700},
                             {DandelionBlock, 130, 1},
                             {PoppyBlock, 130, 2},
                             {AlliumBlock, 120, 3},
                             {AzureBluetBlock, 70, 3},
                             {RedTulipBlock, 70, 4},
                             {OrangeTulipBlock, 60, 4},
                             {PinkTulipBlock, 70, 5},
                             {WhiteTulipBlock, 60, 5},
                             {OxeyeDaisyBlock, 90, 6},
                             {PEONY, 60, 6},
                             {LILAC, 60, 5},
                             {ROSES, 60, 2}};
constexpr Cover SHADE[] = {{TallGrassBlock, 350},  {FernBlock, 150}, {BrownMushroomBlock, 90},
                           {RedMushroomBlock, 60}, {ROSES, 20, 2},   {PEONY, 15, 4}};
constexpr Cover NEEDLES[] = {{FernBlock, 900},         {TallGrassBlock, 350},  {DoubleFernBlock, 150},
                             {BrownMushroomBlock, 25}, {RedMushroomBlock, 10}, {PoppyBlock, 12, 2},
                             {PUMPKIN, 3, 6}};
constexpr Cover DRY_GRASS[] = {{TallGrassWarmBlock, 2600},
                               {HIGH_GRASS, 60},
                               {DeadBushBlock, 12},
                               {OrangeTulipBlock, 10, 4},
                               {DandelionBlock, 10, 1}};
constexpr Cover STEPPE[] = {{TallGrassWarmBlock, 1500}, {DeadBushBlock, 120}, {CactusBlock, 8}};
constexpr Cover DESERT[] = {{CactusBlock, 45}, {DeadBushBlock, 50}};
constexpr Cover MESA[] = {{DeadBushBlock, 110}, {CactusBlock, 25}};
constexpr Cover THICKET[] = {{TallGrassBlock, 1800}, {FernBlock, 900}, {DoubleFernBlock, 260},
                             {HIGH_GRASS, 200},      {MELON, 14, 6},   {BlueOrchidBlock, 10, 1},
                             {AlliumBlock, 10, 3}};
constexpr Cover MARSH[] = {{TallGrassBlock, 1200},   {FernBlock, 300},         {BlueOrchidBlock, 60, 1},
                           {BlueOrchidBlock, 60, 3}, {BrownMushroomBlock, 50}, {RedMushroomBlock, 30}};
constexpr Cover HEATH[] = {
    {TallGrassBlock, 700}, {AzureBluetBlock, 20, 3}, {OxeyeDaisyBlock, 20, 1}, {AlliumBlock, 15, 5}};
// Both mushrooms are listed twice, for an even spread of 250 each and for a patch of their own on
// top of it.
constexpr Cover SPORES[] = {
    {BrownMushroomBlock, 250}, {RedMushroomBlock, 250}, {BrownMushroomBlock, 60, 1}, {RedMushroomBlock, 60, 2}};

// A field left out keeps its default from BiomeLook: grass on dirt on stone, dirt under water, no
// trees and no plants. Trees is a share of sixteen places a column, so 0.5 means about eight trees
// and 0.012 about one in five columns. The order of the rows is free except for the first, which
// also serves biomes that have no row.
constexpr BiomeLook LOOKS[] = {
    {.Id = BiomeId::plains, .Trees = 0.012f, .Mix = OAKS, .Covers = MEADOW},
    {.Id = BiomeId::mutated_plains, .Trees = 0.01f, .Mix = OAKS, .Covers = SUNNY},
    {.Id = BiomeId::Forest, .Trees = 0.5f, .Mix = WOODS, .Covers = FOREST},
    {.Id = BiomeId::forest_hills, .Trees = 0.46f, .Mix = WOODS, .Covers = FOREST},
    {.Id = BiomeId::mutated_forest, .Trees = 0.16f, .Mix = WOODS, .Covers = FLOWERS},
    {.Id = BiomeId::birch_forest, .Trees = 0.48f, .Mix = BIRCHES, .Covers = FOREST},
    {.Id = BiomeId::birch_forest_hills, .Trees = 0.45f, .Mix = BIRCHES, .Covers = FOREST},
    {.Id = BiomeId::mutated_birch_forest, .Trees = 0.42f, .Mix = HIGH_BIRCHES, .Covers = FOREST},
    {.Id = BiomeId::roofed_forest, .Trees = 0.8f, .Mix = DARK, .Covers = SHADE, .Patches = Podzol},
    {.Id = BiomeId::Taiga, .Trees = 0.42f, .Mix = SPRUCES, .Covers = NEEDLES},
    {.Id = BiomeId::taiga_hills, .Trees = 0.4f, .Mix = SPRUCES, .Covers = NEEDLES},
    {.Id = BiomeId::redwood_taiga, .Trees = 0.5f, .Mix = GIANTS, .Covers = NEEDLES, .Patches = Podzol},
    {.Id = BiomeId::taiga_cold, .Top = SnowyGrass, .Trees = 0.35f, .Mix = SPRUCES},
    {.Id = BiomeId::taiga_cold_hills, .Top = SnowyGrass, .Trees = 0.32f, .Mix = SPRUCES},
    {.Id = BiomeId::Tundra, .Top = SnowyGrass, .Trees = 0.03f, .Mix = SPRUCES},
    {.Id = BiomeId::ice_flats, .Top = SnowyGrass, .Trees = 0.004f, .Mix = SPRUCES},
    {.Id = BiomeId::mutated_ice_flats, .Top = Snow, .Under = Snow, .Deep = Dirt},
    {.Id = BiomeId::ice_mountains, .Top = Snow, .Under = Stone, .Trees = 0.02f, .Mix = SPRUCES},
    {.Id = BiomeId::Savanna, .Top = WarmGrass, .Trees = 0.055f, .Mix = ACACIAS, .Covers = DRY_GRASS},
    {.Id = BiomeId::savanna_rock,
     .Top = WarmGrass,
     .Trees = 0.05f,
     .Mix = ACACIAS,
     .Covers = DRY_GRASS,
     .Patches = CoarseDirt},
    {.Id = BiomeId::mutated_savanna,
     .Top = WarmGrass,
     .Trees = 0.04f,
     .Mix = ACACIAS,
     .Covers = DRY_GRASS,
     .Patches = CoarseDirt},
    {.Id = BiomeId::HotGrassDesert,
     .Top = WarmGrass,
     .Trees = 0.008f,
     .Mix = ACACIAS,
     .Covers = STEPPE,
     .Patches = Sand},
    {.Id = BiomeId::Desert, .Top = Sand, .Under = Sand, .Deep = Sandstone, .Bed = Sand, .Covers = DESERT},
    {.Id = BiomeId::desert_hills, .Top = Sand, .Under = Sand, .Deep = Sandstone, .Bed = Sand, .Covers = DESERT},
    {.Id = BiomeId::mesa, .Top = RedSand, .Under = RedSand, .Deep = HardenedClay, .Bed = RedSand, .Covers = MESA},
    {.Id = BiomeId::mesa_clear_rock,
     .Top = HardenedClay,
     .Under = HardenedClay,
     .Deep = HardenedClay,
     .Bed = RedSand,
     .Covers = MESA},
    {.Id = BiomeId::mutated_mesa,
     .Top = RedSand,
     .Under = RedSand,
     .Deep = HardenedClay,
     .Bed = RedSand,
     .Covers = MESA},
    {.Id = BiomeId::mutated_mesa_clear_rock,
     .Top = HardenedClay,
     .Under = HardenedClay,
     .Deep = HardenedClay,
     .Bed = RedSand},
    {.Id = BiomeId::mesa_rock,
     .Top = CoarseDirt,
     .Under = HardenedClay,
     .Deep = HardenedClay,
     .Bed = RedSand,
     .Trees = 0.22f,
     .Mix = OAKS,
     .Covers = STEPPE,
     .Patches = WarmGrass},
    {.Id = BiomeId::jungle, .Trees = 0.85f, .Mix = JUNGLE, .Covers = THICKET, .Vines = true},
    {.Id = BiomeId::jungle_hills, .Trees = 0.8f, .Mix = JUNGLE, .Covers = THICKET, .Vines = true},
    {.Id = BiomeId::jungle_edge, .Trees = 0.3f, .Mix = JUNGLE_EDGE, .Covers = THICKET},
    {.Id = BiomeId::Swamp, .Bed = Clay, .Trees = 0.14f, .Mix = OAKS, .Covers = MARSH, .Vines = true, .Patches = Podzol},
    {.Id = BiomeId::extreme_hills, .Trees = 0.015f, .Mix = PEAKS, .Covers = HEATH},
    {.Id = BiomeId::extreme_hills_with_trees, .Trees = 0.2f, .Mix = PEAKS, .Covers = HEATH},
    {.Id = BiomeId::smaller_extreme_hills, .Trees = 0.05f, .Mix = PEAKS, .Covers = HEATH},
    {.Id = BiomeId::mutated_extreme_hills,
     .Top = Gravel,
     .Under = Gravel,
     .Trees = 0.01f,
     .Mix = PEAKS,
     .Covers = HEATH,
     .Patches = Grass},
    {.Id = BiomeId::mushroom_island, .Top = Mycelium, .Covers = SPORES},
    {.Id = BiomeId::mushroom_island_shore, .Top = Mycelium, .Covers = SPORES},
    {.Id = BiomeId::beaches, .Top = Sand, .Under = Sand, .Deep = Sandstone, .Bed = Sand},
    {.Id = BiomeId::cold_beach, .Top = Sand, .Under = Sand, .Deep = Sandstone, .Bed = Sand},
    {.Id = BiomeId::stone_beach, .Top = Stone, .Under = Stone, .Bed = Gravel, .Patches = Gravel},
    {.Id = BiomeId::river, .Bed = Sand, .Covers = MEADOW},
    {.Id = BiomeId::frozen_river, .Top = SnowyGrass, .Bed = Gravel},
    {.Id = BiomeId::ocean, .Top = Sand, .Under = Sand, .Bed = Sand},
    {.Id = BiomeId::deep_ocean, .Top = Gravel, .Under = Gravel, .Bed = Gravel},
    {.Id = BiomeId::frozen_ocean, .Top = Gravel, .Under = Gravel, .Bed = Gravel},
};

// Maps a biome id to its row in LOOKS. Ids without a row keep 0 and so look like plains, the first
// row. If an id stood in two rows, the later would win. An id above 255 in LOOKS would stop the
// build, because the write would leave the array during constant evaluation.
constexpr auto ROWS = [] {
  std::array<uint8_t, 256> rows{};
  for (std::size_t i = 0; i < std::size(LOOKS); ++i) rows[std::size_t(LOOKS[i].Id)] = uint8_t(i);
  return rows;
}();

}  // namespace

// The reference points into a constant table and stays valid for the whole run. The id is not
// checked against the 256 entries of ROWS.
const BiomeLook& LookOf(BiomeId biome) { return LOOKS[ROWS[std::size_t(biome)]]; }

// Expects the finished height of the land along with its climate, since water and shore are told
// apart by height before heat or moisture count.
BiomeId Classify(const Climate& c) {
  using enum BiomeId;
  constexpr float SHORE = SEA_LEVEL + 1;
  bool frozen = c.Heat < FREEZES_AT + 1, open = c.Inland<-0.15f, hill = c.Height> 71;
  // Low land with Swamp at 0.4 or more is not turned into river or sea, and goes on to the tests
  // below. Only above 0.5 can it become Swamp; between the two it takes the biome of its climate.
  if (c.Height < SHORE - 0.6f && c.Swamp < 0.4f) {
    if (!open) return frozen ? frozen_river : river;
    return frozen ? frozen_ocean : c.Height < 44 ? deep_ocean : ocean;
  }
  // Must come before the beaches: a point with Inland below -0.42 also passes their test of -0.13,
  // and the low rim of the island would turn to sand.
  if (c.Inland < -0.42f && c.Oddness > 0.45f) return c.Height < SHORE + 2 ? mushroom_island_shore : mushroom_island;
  // Steep or mountainous shores are stone even where it freezes, as that test comes before the
  // cold.
  if (c.Inland < -0.13f && c.Height < SHORE + 1.8f && c.Swamp < 0.4f)
    return c.Mountains > 0.15f || c.Slope > 0.9f ? stone_beach : frozen ? cold_beach : beaches;

  // Asked before frost, so a mesa stays a mesa however cold it is. At height 90 a moisture of -0.4
  // gives mesa_rock, while -0.5 is too dry for it and gives mesa_clear_rock.
  if (c.Mesa > 0.5f) {
    if (c.Oddness > 0.53f) return c.Height > 66 ? mutated_mesa_clear_rock : mutated_mesa;
    return c.Height > 84 && c.Moisture > -0.45f ? mesa_rock : c.Height > 66 ? mesa_clear_rock : mesa;
  }
  // Heights and mountains decide first, so moisture and oddness only divide the lower land. Each
  // way returns, so from here on nothing is frozen.
  if (frozen) {
    if (c.Mountains > 0.35f || c.Height > 84) return ice_mountains;
    if (c.Moisture > 0) return hill ? taiga_cold_hills : taiga_cold;
    return c.Oddness > 0.55f ? mutated_ice_flats : c.Oddness > 0 ? ice_flats : Tundra;
  }
  // From a heat of 88 on, mountains are left to the hot biomes at the end, where they can become
  // mutated_savanna.
  if (c.Mountains > 0.35f && c.Heat < 88) {
    if (c.Oddness < -0.6f) return mutated_extreme_hills;
    return c.Moisture > 0 ? extreme_hills_with_trees : c.Mountains > 0.6f ? extreme_hills : smaller_extreme_hills;
  }
  // Cool land. It is tested before Swamp, so a swamp needs a heat of at least 36.
  if (c.Heat < 36) {
    if (c.Moisture < -0.55f) return plains;
    return c.Moisture > 0.25f ? redwood_taiga : hill ? taiga_hills : Taiga;
  }
  if (c.Swamp > 0.5f) return Swamp;
  // Temperate land, heat 36 to 76. Moisture takes off the dry and the wet end, and oddness divides
  // the forests between. Moisture 0.1, oddness -0.5 and height 75 give birch_forest_hills.
  if (c.Heat < 76) {
    if (c.Moisture < -0.3f) return c.Oddness > 0.45f ? mutated_plains : plains;
    if (c.Moisture > 0.4f) return roofed_forest;
    if (c.Oddness > 0.5f) return mutated_forest;
    if (c.Oddness < -0.3f) return c.Oddness < -0.7f ? mutated_birch_forest : hill ? birch_forest_hills : birch_forest;
    return hill ? forest_hills : Forest;
  }
  if (c.Moisture > 0.3f) return hill ? jungle_hills : jungle;
  // A belt of moisture from 0.15 to 0.3 that keeps jungle from bordering directly on dry land as
  // moisture falls.
  if (c.Moisture > 0.15f) return jungle_edge;
  // Above a heat of 92, moisture below 0 gives desert, and 0 to 0.15 gives HotGrassDesert on the
  // next line.
  if (c.Heat > 92 && c.Moisture < 0) return hill ? desert_hills : Desert;
  if (c.Heat > 92) return HotGrassDesert;
  // What remains has a heat of 76 to 92 and a moisture of at most 0.15.
  return c.Mountains > 0.3f ? mutated_savanna : c.Oddness > 0.5f ? savanna_rock : Savanna;
}

}  // namespace Qel::Native
