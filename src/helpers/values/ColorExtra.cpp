/*
 * Finds a block's dye colour from its decor id, and fills the shaders' palette in the order of
 * ColorMap, so that a ColorId from 1 to 15 is also its place there.
 */
#include "helpers/values/ColorExtra.h"

#include "engine/gfx/Globals.h"
#include "helpers/values/ShaderProperties.h"

namespace Qel::Quarvo::ColorExtra {

ColorId ToColorId(Native::BlockData block) {
  using enum KitloCore::ItemId;
  switch (block.ItemId()) {
    case Glass:
    case Glass_Pane:
    case SlopeGlass:
      // Coloured glass counts from 1: decor 1 gives ColorId 0, the first of ColorMap.
      return ColorId(block.DecorId() - 1);  // 0 is clear
    case Wool:
    case Stained_Clay:
    case Carpet:
    case Hardened_Clay:
    case SlopeStainedClay:
    case SlopeConcrete:
    case SlopeConcretePowder:
    case SlopeWool:
    case Concrete:
    case Concrete_Powder:
      return ColorId(block.DecorId());
    default:
      return ColorId::None;
  }
}

void InitColoredPalettes() {
  // White at 0, dyes at 1 to 15, water at 16, dyed water at 17 to 31, swamp water at 16 + 16 = 32.
  std::array<Engine::Vec4, 33> palette{};
  auto put = [&](size_t place, Engine::Color c) { palette[place] = {c.R, c.G, c.B, c.A}; };
  put(0, Engine::WHITE);  // what has no colour of its own
  // Starts at 1, or ColorMap's 249, 255, 254 would replace WHITE at 0.
  for (size_t i = 1; i < ColorMap.size(); ++i) put(i, ColorMap[i]);
  put(WaterPaletteOffset, DefaultWaterColor);
  for (size_t i = 1; i < ColorMap.size(); ++i) put(WaterPaletteOffset + i, ColorMap[i]);  // dyed water
  put(WaterPaletteOffset + SwampWaterPaletteOffset, SwampWaterColor);
  Engine::Globals::Set(Constants::PalettePropId, std::span<const Engine::Vec4>(palette));
}

}  // namespace Qel::Quarvo::ColorExtra
