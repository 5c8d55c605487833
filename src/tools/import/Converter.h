// Makes a world of the blocks that another program writes to its output. Each section of 16 x 16 x 16 comes as three
// int32 with the low byte first (x, the height, z, in sections), 4,096 bytes with the numbers of its blocks, and 2,048
// with four bits for each, the lower half of a byte first. In both, y counts fastest, then z, then x. A place of three
// 0x7FFFFFFF ends the land. Foreign z grows towards the South. Main thread.
#pragma once

#include <functional>
#include <string>

namespace Qel::Quarvo::Converter {

struct ConvertedWorld {
  int Id = 0;
  size_t Columns = 0;
  std::string Unknown;  // numbers of blocks that the game does not have; empty: it has all
};

// Reads `input`, a handle, until the end of the land, and adds the world to those of the player. Nothing is left of one
// that did not come to its end: std::runtime_error says why. `isWanted` is asked while it waits.
ConvertedWorld ConvertWorld(int input, const std::string& name, const std::function<bool()>& isWanted);

}  // namespace Qel::Quarvo::Converter
