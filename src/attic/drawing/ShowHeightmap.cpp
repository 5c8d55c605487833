/*
 * Writes the heights of a chunk, or of a heightmap that the caller already holds, to the log as
 * one line. Both forms share ListHeights for the text.
 */
#include "attic/drawing/ShowHeightmap.h"

#include <array>
#include <functional>

#include "core/DebugQel.h"
#include "shell/localization/FillText.h"
#include "world/Chunk.h"

namespace Qel::Quarvo {

namespace {

// Each height brings a comma, and the last comma becomes the bracket: 3 and 5 give "[3,5]". The
// check for empty keeps the opening bracket from being overwritten.
std::string ListHeights(std::span<const int> heights, std::string_view custom) {
  std::string list = std::string(custom) + "  [";
  for (const int height : heights) list += std::to_string(height) + ",";
  if (!heights.empty()) list.back() = ']';
  return list;
}

}  // namespace

// The hash is made from the chunk's address, so it tells objects apart and not their contents.
void ShowHeightmap(const Chunk& chunk, std::string_view custom) {
  std::array<int, Chunk::SIZE_X * Chunk::SIZE_Z> heights;
  // x runs fastest: the height at (x, z) lands at z * SIZE_X + x.
  for (int z = 0; z < Chunk::SIZE_Z; ++z)
    for (int x = 0; x < Chunk::SIZE_X; ++x) heights[size_t(z * Chunk::SIZE_X + x)] = chunk.GetHeight(x, z);
  Core::DebugQel::Log(
      FillText("Hash {0}, pos {1}, chunk heighmap {2}",
               {std::hash<const Chunk*>()(&chunk), chunk.WorldPos().ToString(), ListHeights(heights, custom)}));
}

void ShowHeightmap(std::span<const int> heightmap, KitloCore::Vector2i pos, std::string_view custom) {
  Core::DebugQel::Log(FillText("Chunk pos {0}, chunk heighmap {1}", {pos.ToString(), ListHeights(heightmap, custom)}));
}

}  // namespace Qel::Quarvo
