// Picture files, sprites and materials. Main thread.
#pragma once

#include <filesystem>

#include "engine/base/Geometry.h"
#include "engine/gfx/Pointers.h"

namespace Qel::Quarvo {

// PNG or JPEG; null when it cannot be read, with a line in the log, or is no picture.
Engine::TexturePtr LoadTexture(const std::filesystem::path& file, bool useAlpha);

Engine::Rect GetUvRect(const Engine::Sprite& sprite);  // the sprite's part of its texture, 0..1

void SetEnchantment(Engine::Material& material, bool enable);  // the glint of enchanted things

// `sdkLevel`: of the device's system; 0 where there is none, as on a desktop. Later ones fail to show videos.
constexpr bool CanShowVideoOnAndroidVersion(int sdkLevel) { return sdkLevel >= 1 && sdkLevel <= 27; }

// The aspect ratio in the smallest whole numbers that give it to two decimals: 1920 x 1080 is 16 : 9. (0, 0) for no
// size at all.
Engine::Vec2 GetAspectRatio(int x, int y);

}  // namespace Qel::Quarvo
