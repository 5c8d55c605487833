/*
 * Loads pictures as textures and offers small helpers for sprites, materials and aspect ratios.
 */
#include "helpers/scene/Pictures.h"

#include <cmath>

#include "core/DebugQel.h"
#include "engine/assets/Bitmap.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/Sprite.h"
#include "engine/gfx/Texture.h"
#include "engine/platform/Files.h"
#include "helpers/values/ShaderProperties.h"

namespace Qel::Quarvo {

Engine::TexturePtr LoadTexture(const std::filesystem::path& file, bool useAlpha) {
  const auto content = Engine::Files::Read(file);
  if (!content) {
    Core::DebugQel::LogError("Error loading texture from file " + file.string());
    return nullptr;
  }
  const auto picture = Engine::Bitmap::Decode(*content);
  // Three channels leave the alpha out. Content that cannot be decoded gives null without a line
  // in the log.
  return picture ? Engine::Texture::Create(picture->WithChannels(useAlpha ? 4 : 3)) : nullptr;
}

Engine::Rect GetUvRect(const Engine::Sprite& sprite) { return sprite.Uv(); }

void SetEnchantment(Engine::Material& material, bool enable) {
  material.SetKeyword(Constants::EnchantmentKeyword, enable);
}

Engine::Vec2 GetAspectRatio(int x, int y) {
  if (x <= 0 || y <= 0) return Engine::Vec2(0);
  const float ratio = float(x) / float(y);
  // With steps of a hundredth, one of the first hundred multiples is always whole.
  for (int m = 1;; ++m) {
    // For 1920 x 1080 the ratio is about 1.778: m = 1 gives 1.78, which is not whole, and m = 9 is
    // the first to give 16. The limit of 1000 makes sure that the loop ends.
    const float value = ratio * float(m), rounded = std::nearbyint(value * 100) / 100;
    if (rounded == std::nearbyint(value) || m == 1000) return {rounded, float(m)};
  }
}

}  // namespace Qel::Quarvo
