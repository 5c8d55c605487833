// What the land is made of before anything grows on it: one byte a cell.
#pragma once

#include <array>
#include <cstdint>

#include "native/BlockData.h"

namespace Qel::Native {

// Names the materials of a cell, as a byte that also serves as the row number in GROUND_BLOCKS,
// where each gets its block. The order carries meaning: air and liquids come first, for IsOpen,
// and a new entry needs its row at the same place in the table.
enum class Ground : uint8_t {
  Air,
  Water,
  SwampWater,
  Lava,
  Ice,
  PackedIce,
  Bedrock,
  Stone,
  Grass,
  SnowyGrass,
  WarmGrass,
  Dirt,
  CoarseDirt,
  Podzol,
  Mycelium,
  Sand,  // this and the next two fall
  RedSand,
  Gravel,
  Sandstone,

  Clay,
  Snow,
  HardenedClay,
  WhiteClay,
  OrangeClay,
  YellowClay,
  BrownClay,
  RedClay,
  GrayClay,
  Netherrack,
  SoulSand,
  Glowstone,
  Magma,
  COUNT,
};

// Air to Lava are 0 to 3 and Ice is 4, so another liquid has to go before Lava.
constexpr bool IsOpen(Ground g) { return g <= Ground::Lava; }  // air or liquid

// Indexed by Ground.
inline constexpr auto GROUND_BLOCKS = [] {
  using KitloCore::ItemId;
  // Sand is 15 and finds row 15. A forgotten row still compiles: the later ones move up and the
  // last entry becomes a default block.
  return std::array<BlockData, std::size_t(Ground::COUNT)>{
      BlockData(),
      {ItemId::Flowing_Water, 0},
      {ItemId::Flowing_Water, 1},
      {ItemId::Flowing_Lava, 0},
      {ItemId::Ice, 0},
      {ItemId::Packed_Ice, 0},
      {ItemId::Bedrock, 0},
      {ItemId::Stone, 0},
      {ItemId::Grass_Block, 0},
      {ItemId::Grass_Block, 1},
      {ItemId::Grass_Block, 2},
      {ItemId::Dirt, 0},
      {ItemId::Dirt, 1},
      {ItemId::Dirt, 2},
      {ItemId::Mycelium, 0},
      {ItemId::Sand, 0},
      {ItemId::Sand, 1},
      {ItemId::Gravel, 0},
      {ItemId::Sandstone, 0},

      {ItemId::Clay_Block, 0},
      {ItemId::Snow_Block, 0},
      {ItemId::Hardened_Clay, 0},
      {ItemId::Stained_Clay, 0},
      {ItemId::Stained_Clay, 1},
      {ItemId::Stained_Clay, 4},
      {ItemId::Stained_Clay, 12},
      {ItemId::Stained_Clay, 14},
      {ItemId::Stained_Clay, 8},
      {ItemId::Netherrack, 0},
      {ItemId::Soul_Sand_Block, 0},
      {ItemId::Glowstone, 0},
      {ItemId::Magma_Block, 0},
  };
}();

}  // namespace Qel::Native
