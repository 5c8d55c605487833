/*
 * Settles the power of linked wires after their inputs have changed. Feed notes the best power
 * from parts that are not wires and queues the wire; Settle then runs Lower and Raise over the
 * queue, which both may extend through Visit, and reports the differences.
 */
#include "mechanics/circuits/RedstoneWires.h"

#include <algorithm>

#include "mechanics/circuits/RedstoneSet.h"

namespace Qel::Quarvo {

using Kind = RedstoneKind;
using Part = RedstoneComponent;

void RedstoneWires::Feed(Part& wire) {
  wire.Feed = 0;
  RedstoneSet::ForEachInput(wire, [&](const Part& from, int) {
    // Wires are left out, since they count through Links, one level less per step.
    if (from.Kind != Kind::Wire) wire.Feed = std::max(wire.Feed, RedstoneSet::PowerForWires(from));
  });
  Visit(wire);
}

void RedstoneWires::Visit(Part& wire) {
  if (wire.IsVisited) return;
  wire.IsVisited = true;
  // Kept from before the first change, for the comparison in Settle.
  wire.Before = wire.Power;
  _visited.push_back(&wire);
}

void RedstoneWires::Lower() {
  for (size_t i = 0, count = _visited.size(); i < count; ++i) {
    Part& wire = *_visited[i];
    if (wire.Power <= wire.Feed) continue;
    const bool isFed = std::any_of(wire.Links, wire.Links + wire.LinkCount,
                                   [&](const Part* other) { return other->Power > wire.Power; });
    if (!isFed) _falling.emplace_back(&wire, std::exchange(wire.Power, uint8_t(0)));
  }
  for (size_t i = 0; i < _falling.size(); ++i) {
    const auto [wire, level] = _falling[i];
    for (int j = 0; j < wire->LinkCount; ++j) {
      Part& other = *wire->Links[j];
      // Only a weaker wire can have lived on the fallen one: at level 9 a neighbour with 8 falls
      // too, while one with 9 stays and can feed the others again in Raise.
      if (other.IsResting || other.Power == 0 || other.Power >= level) continue;
      Visit(other);
      _falling.emplace_back(&other, std::exchange(other.Power, uint8_t(0)));
    }
  }
  _falling.clear();
}

void RedstoneWires::Raise() {
  for (Part* wire : _visited) {
    int best = wire->Feed;
    for (int j = 0; j < wire->LinkCount; ++j) best = std::max(best, wire->Links[j]->Power - 1);
    if (best > wire->Power) _rising[size_t(best)].push_back(wire);
  }
  // From the top down, so the first level a wire gets is its best. A wire raised to 12 files its
  // neighbours under 11, never in the list being walked.
  for (int level = Part::FULL; level > 0; --level) {
    for (Part* wire : _rising[size_t(level)]) {
      if (wire->Power >= level) continue;
      wire->Power = uint8_t(level);
      for (int j = 0; j < wire->LinkCount; ++j) {
        Part& other = *wire->Links[j];
        if (other.IsResting || other.Power >= level - 1) continue;
        Visit(other);
        _rising[size_t(level - 1)].push_back(&other);
      }
    }
    _rising[size_t(level)].clear();
  }
}

std::span<Part* const> RedstoneWires::Settle() {
  Lower();
  Raise();
  _changed.clear();
  for (Part* wire : _visited) {
    wire->IsVisited = false;
    if (wire->Power != wire->Before) _changed.push_back(wire);
  }
  _visited.clear();
  return _changed;
}

}  // namespace Qel::Quarvo
