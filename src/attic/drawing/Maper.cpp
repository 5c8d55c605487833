/*
 * Formats one row of the tile table as an array declaration and appends it to a text file.
 */
#include "attic/drawing/Maper.h"

#include <cerrno>
#include <fstream>
#include <system_error>

#include "blocks/looks/TileMap.h"

namespace Qel::Quarvo {

void Maper::Convert(const std::filesystem::path& folder) const {
  // A negative Order becomes a huge index, so at() throws before the file is opened.
  const TileMap::Tile& row = TileMap::cells().at(size_t(Order));
  std::string line = "private static readonly Vector2i[] " + ItemId + "High ={";
  constexpr const char* BETWEEN[] = {"", ", ", ", ", ",", ", ", ", "};
  for (size_t face = 0; face < row.size(); ++face)
    line += BETWEEN[face] + ("new Vector2i(" + std::to_string(row[face].Column)) + ", " +
            std::to_string(row[face].Row) + ")";
  const std::filesystem::path path = folder / "Map.txt";
  std::ofstream file(path, std::ios::app);
  file << line << "};\n";
  // Closing first flushes the buffer, so the check below also catches late write errors.
  file.close();
  if (!file) throw std::system_error(errno, std::generic_category(), path.string());
}

}  // namespace Qel::Quarvo
