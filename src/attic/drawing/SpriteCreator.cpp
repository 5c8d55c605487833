/*
 * Packs pictures into one square sheet and returns an atlas whose sprites share its texture and
 * pixels. PackSprites sorts indices by height and lets Place try ever larger squares until all
 * pictures fit. Places are stored by the original index, so pasting and the making of sprites
 * follow the caller's order and not the sorted one.
 */
#include "attic/drawing/SpriteCreator.h"

#include <algorithm>
#include <numeric>
#include <optional>
#include <stdexcept>
#include <vector>

#include "engine/gfx/Sprite.h"
#include "engine/gfx/Texture.h"
#include "kitlo/math/Vector2i.h"

namespace Qel::Quarvo::SpriteCreator {

namespace {

constexpr int MIN_SIZE = 64, MAX_SIZE = 2048, PADDING = 1;

using Pictures = std::span<const std::pair<std::string, Engine::Bitmap>>;

// Row by row, the highest pictures first. Nothing when they don't fit into a square of this size.
std::optional<std::vector<Vector2i>> Place(Pictures pictures, std::span<const size_t> order, int size) {
  // Indexed like `pictures`, whatever the order of placing.
  std::vector<Vector2i> places(pictures.size());
  Vector2i next;
  int rowHeight = 0;
  for (size_t i : order) {
    const int width = pictures[i].second.Width(), height = pictures[i].second.Height();
    // A full row ends here, and the next starts below its highest picture. At size 64, pictures of
    // 30 × 20, 30 × 10 and 30 × 10 go to (0, 0), (31, 0) and, as 62 + 30 exceeds 64, (0, 21).
    if (next.x + width > size) {
      next = {0, next.z + rowHeight + PADDING};
      rowHeight = 0;
    }
    // A new row doesn't help a picture that is wider than the sheet, so the width is tested again.
    if (width > size || next.z + height > size) return {};
    places[i] = next;
    next.x += width + PADDING;
    rowHeight = std::max(rowHeight, height);
  }
  return places;
}

}  // namespace

Engine::SpriteAtlasPtr PackSprites(Pictures pictures) {
  std::vector<size_t> order(pictures.size());
  std::iota(order.begin(), order.end(), size_t{0});
  // Stable, so pictures of equal height keep their order and the same input gives the same layout.
  std::ranges::stable_sort(order, std::greater(), [&](size_t i) { return pictures[i].second.Height(); });
  // Doubles from 64 up to and including 2048. Without pictures the first size already fits.
  int size = MIN_SIZE;
  auto places = Place(pictures, order, size);
  while (!places && size < MAX_SIZE) places = Place(pictures, order, size *= 2);
  if (!places) throw std::invalid_argument("The pictures don't fit into one atlas");

  Engine::Bitmap sheet(size, size);
  for (size_t i = 0; i < pictures.size(); i++) sheet.Paste(pictures[i].second, (*places)[i].x, (*places)[i].z);
  // The texture must be made before the next line moves the sheet away.
  const auto texture = Engine::Texture::Create(sheet);
  const auto pixels = std::make_shared<Engine::SheetPixels>(std::move(sheet));
  std::vector<Engine::SpritePtr> sprites;
  for (size_t i = 0; i < pictures.size(); i++) {
    const auto& [name, picture] = pictures[i];
    const Engine::Rect rect{float((*places)[i].x), float((*places)[i].z), float(picture.Width()),
                            float(picture.Height())};
    sprites.push_back(
        std::make_shared<Engine::Sprite>(name, texture, rect, Engine::Vec2(0.5f), Engine::Border{}, pixels));
  }
  return std::make_shared<Engine::SpriteAtlas>(texture, std::move(sprites));
}

}  // namespace Qel::Quarvo::SpriteCreator
