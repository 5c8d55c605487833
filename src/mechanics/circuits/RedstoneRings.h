// Rings are parts through which a signal comes back to where it began. When some of them rest, all delays among them
// must rest, or they send the signal into the resting part, where it is lost, and a clock stands still for ever. Rings
// without a signal, such as memories, go on.
//
// How a circuit goes on in land that is away is unknown: a signal that leaves at one place of the border may come back
// at any other nearby.
#pragma once

#include <span>
#include <vector>

#include "mechanics/circuits/RedstoneParts.h"

namespace Qel::Quarvo {

class RedstoneRings {
 public:
  // Finds the parts that rest because of their columns. False: there are none.
  bool FindResting(const RedstoneParts& parts);
  // Then the delays in rings with such a part and a signal, by one search through all that these lead to. The
  // connections between the parts must be up to date. `now`: the circuit tick. Good until the next call.
  std::span<RedstoneComponent* const> FindDelays(int32_t now);
  int SearchedCount() const { return int(_resting.size() + _nodes.size()); }  // parts

 private:
  struct Node {  // a part, or all resting parts along a stretch of the border
    RedstoneComponent* Part = nullptr;
    size_t Next = 0;            // the next of its targets that the search will follow
    int Visit = 0, Lowest = 0;  // the order in which the search came here, and the first node that it leads back to
    bool IsOpen = false;        // more parts of its ring may be found
  };

  bool TakeResting(RedstoneColumn& column);
  int NodeOf(RedstoneComponent& part);
  void AddTargets(const RedstoneComponent& part);
  void Visit(int node);
  void Search(int root);
  void CloseRing(int first);

  int _search = 0, _visits = 0;
  int32_t _now = 0;
  std::vector<RedstoneColumn*> _columns;
  std::vector<RedstoneComponent*> _resting;
  std::vector<size_t> _stretches;  // ends of the stretches in `_resting`
  std::vector<Node> _nodes;        // the stretches first
  std::vector<int> _targets;       // of all nodes in turn
  std::vector<size_t> _ends;       // where those of each node end
  std::vector<int> _path, _open;
  std::vector<RedstoneComponent*> _delays;
};

}  // namespace Qel::Quarvo
