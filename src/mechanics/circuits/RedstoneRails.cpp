#include "mechanics/circuits/RedstoneRails.h"

#include <algorithm>
#include <utility>

#include "mechanics/circuits/RedstoneSet.h"

namespace Qel::Quarvo {

using Kind = RedstoneKind;
using Part = RedstoneComponent;

namespace {

constexpr int FARTHEST_RAIL = 14;
// The last step of a wire's power reaches the rails behind the first one, but not that one itself.
constexpr uint8_t ONLY_FOR_OTHERS = 1;

uint8_t SourceOf(const Part& rail) {
  uint8_t best = 0;
  RedstoneSet::ForEachInput(rail, [&](const Part& from, int) {
    const uint8_t power = RedstoneSet::PowerForWires(from);
    if (power) best = std::max(best, from.Kind == Kind::Wire && power == 1 ? ONLY_FOR_OTHERS : Part::FULL);
  });
  return best;
}

}  // namespace

// Calls `visit(rail, steps)` for all that the track leads to, nearest first, until it answers false.
template <class F>
void RedstoneRails::Follow(Part& from, F visit) {
  ++_search;
  _track.assign(1, &from);
  from.Since = _search;
  size_t i = 0;
  for (int steps = 0; steps <= FARTHEST_RAIL && i < _track.size(); ++steps)
    for (const size_t end = _track.size(); i < end; ++i) {
      if (!visit(*_track[i], steps)) return;
      if (steps > 0 && _track[i]->IsResting) continue;
      for (int j = 0; j < _track[i]->LinkCount; ++j)
        if (std::exchange(_track[i]->Links[j]->Since, _search) != _search) _track.push_back(_track[i]->Links[j]);
    }
}

std::span<Part* const> RedstoneRails::Track(Part& rail) {
  size_t count = 0;
  Follow(rail, [&](const Part&, int) { return ++count > 0; });
  return std::span(_track).first(count);  // the rest of the list is too far away
}

uint8_t RedstoneRails::FindPower(Part& rail) {
  if (SourceOf(rail) == Part::FULL) return Part::FULL;
  int best = 0;
  Follow(rail, [&](const Part& other, int steps) {
    if (steps > 0) best = std::max(best, other.IsResting ? other.Power - steps : SourceOf(other) ? 15 - steps : 0);
    return best < Part::FULL - steps;
  });
  return uint8_t(best);
}

}  // namespace Qel::Quarvo
