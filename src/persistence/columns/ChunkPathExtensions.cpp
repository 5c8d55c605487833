/*
 * Turns the place of a column into its file name and back, with the dimension told by the prefix.
 */
#include "persistence/columns/ChunkPathExtensions.h"

#include <cstdio>

#include "helpers/paths/PathHelper.h"

namespace Qel::Quarvo::ChunkPathExtensions {

std::string GetFileName(const Chunk2i& place, const char* extension) {
  return PathHelper::GetChunkName(place) + extension;
}

std::optional<Chunk2i> GetPlace(const std::string& fileName, const char* extension) {
  Chunk2i place;
  for (DimensionType dimension : {DimensionType::Upper, DimensionType::Nether}) {
    const char* form = dimension == DimensionType::Upper ? "c.%d.%d" : "cn.%d.%d";
    place.Dimension = dimension;
    // sscanf ignores what follows the second number, so the name is built again and compared:
    // "cn.-16.32.scs.bak" yields -16 and 32 but is refused.
    if (std::sscanf(fileName.c_str(), form, &place.Pos.x, &place.Pos.z) == 2 && fileName == GetFileName(place, extension))
      return place;
  }
  return {};
}

std::filesystem::path GetChunkPath(const Chunk2i& place) { return PathHelper::WorldPath({}, -1) / GetFileName(place); }

}  // namespace Qel::Quarvo::ChunkPathExtensions
