// A cell of the texture that all blocks share, by column and row from the bottom. BlockData::TexturePosition gives one
// for each face.
#pragma once

#include <cstdint>

namespace Qel::Quarvo {

struct Tile {
  uint8_t X = 0, Y = 0;

  bool operator==(const Tile&) const = default;
};

namespace Constants {
inline constexpr Tile EmptyTile{};  // shows nothing
}

}  // namespace Qel::Quarvo
