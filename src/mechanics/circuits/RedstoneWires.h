// How power spreads along wires. What has lost its source falls to nothing, then all that was reached rises again from
// its best neighbour.
#pragma once

#include <array>
#include <span>
#include <utility>
#include <vector>

#include "mechanics/circuits/RedstoneComponent.h"

namespace Qel::Quarvo {

class RedstoneWires {
 public:
  void Feed(RedstoneComponent& wire);            // reads its inputs anew, before the next Settle()
  std::span<RedstoneComponent* const> Settle();  // returns those whose power is another now, until the next call

 private:
  void Visit(RedstoneComponent& wire);
  void Lower();
  void Raise();

  std::vector<RedstoneComponent*> _visited, _changed;
  std::vector<std::pair<RedstoneComponent*, uint8_t>> _falling;
  std::array<std::vector<RedstoneComponent*>, 16> _rising;  // by level
};

}  // namespace Qel::Quarvo
