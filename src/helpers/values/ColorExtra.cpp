#include "helpers/values/ColorExtra.h"

#include "engine/gfx/Globals.h"
#include "helpers/values/ShaderProperties.h"

namespace Qel::Quarvo::ColorExtra {

void InitColoredPalettes() {
  std::array<Engine::Vec4, 32> palette{};
  auto put = [&](size_t place, Engine::Color c) { palette[place] = {c.R, c.G, c.B, c.A}; };
  put(0, Engine::WHITE);  // what has no colour of its own
  for (size_t i = 1; i < ColorMap.size(); ++i) put(i, ColorMap[i]);
  put(WaterPaletteOffset, DefaultWaterColor);
  for (size_t i = 1; i < ColorMap.size(); ++i) put(WaterPaletteOffset + i, ColorMap[i]);  // dyed water
  Engine::Globals::Set(Constants::PalettePropId, std::span<const Engine::Vec4>(palette));
}

}  // namespace Qel::Quarvo::ColorExtra
