// Writes the state of parts into their blocks, a column at a time.
#pragma once

#include <utility>
#include <vector>

#include "mechanics/circuits/RedstoneParts.h"

namespace Qel::Quarvo {

class RedstoneWriter {
 public:
  explicit RedstoneWriter(IRedstoneBlockHelper& blocks) : _blocks(blocks) {}

  void Add(RedstoneComponent& part, bool isAnnounced);
  void Flush();  // writes all edits; called before any column goes

 private:
  IRedstoneBlockHelper& _blocks;
  std::vector<std::pair<RedstoneColumn*, std::vector<IRedstoneBlockHelper::Edit>>> _edits;
  size_t _columns = 0;  // how many columns have edits
};

}  // namespace Qel::Quarvo
