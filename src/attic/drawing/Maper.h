// For developers: turns one row of the atlas table into a line of source text.
#pragma once

#include <filesystem>
#include <string>

namespace Qel::Quarvo {

struct Maper {
  std::string ItemId;  // name of the row in Map.txt
  int Order = 0;       // which row, a TileIds

  // Adds the line to Map.txt in that folder. std::out_of_range for no row, std::system_error if it cannot be written.
  void Convert(const std::filesystem::path& folder) const;
};

}  // namespace Qel::Quarvo
