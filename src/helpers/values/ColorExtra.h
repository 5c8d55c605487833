// The sixteen dye colours, and the palette by which shaders tint white pictures of blocks and creatures.
#pragma once

#include <array>

#include "engine/base/Color.h"
#include "kitlo/enums/ItemTypes.h"
#include "native/BlockData.h"

namespace Qel::Quarvo::ColorExtra {

using KitloCore::ColorId;

inline constexpr int WaterPaletteOffset = 16;  // place of the water's colour in the palette
inline constexpr Engine::Color DefaultWaterColor{0, 0.352f, 0.784f, 1};
inline constexpr int SwampWaterPaletteOffset = 16;  // counted from WaterPaletteOffset
inline constexpr Engine::Rgba8 SwampWaterColor{38, 80, 54, 255};

inline constexpr std::array<Engine::Rgba8, 16> ColorMap = {{
    // by ColorId
    {249, 255, 254, 255},
    {249, 128, 29, 255},
    {199, 78, 189, 255},
    {58, 179, 218, 255},
    {254, 216, 61, 255},
    {128, 199, 31, 255},
    {243, 139, 170, 255},
    {71, 79, 82, 255},
    {157, 157, 151, 255},
    {22, 156, 156, 255},
    {137, 50, 184, 255},
    {60, 68, 170, 255},
    {131, 84, 50, 255},
    {94, 124, 22, 255},
    {176, 46, 38, 255},
    {29, 29, 33, 255},
}};

// Dyes count from black to white.
constexpr int DyeDecorToColorIndex(uint8_t dyeDecorId) { return int(ColorMap.size()) - 1 - dyeDecorId; }
constexpr ColorId DyeDecorToColorId(uint8_t dyeDecorId) { return ColorId(DyeDecorToColorIndex(dyeDecorId)); }
constexpr Engine::Rgba8 DyeDecorToColor(uint8_t dyeDecorId) {  // the id is below 16
  return ColorMap[size_t(DyeDecorToColorIndex(dyeDecorId))];
}

constexpr Engine::Rgba8 ToColor32(ColorId color) {  // without one: wholly transparent
  return size_t(color) < ColorMap.size() ? ColorMap[size_t(color)] : Engine::Rgba8{0, 0, 0, 0};
}

constexpr ColorId ToColorId(uint8_t id) { return ColorId(id); }
ColorId ToColorId(Native::BlockData block);  // of glass, wool, clay and concrete; None for others

void InitColoredPalettes();  // once, when the program starts. Main thread

}  // namespace Qel::Quarvo::ColorExtra
