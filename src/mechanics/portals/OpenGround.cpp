/*
 * Floods the land around a column from its outer border, marking places with two free cells above
 * a block with a collider. What the flood does not reach stays unmarked.
 */
#include "mechanics/portals/OpenGround.h"

#include "blocks/Block.h"
#include "mechanics/portals/PortalPatternSettings.h"

namespace Qel::Quarvo {

// Goes inwards from the edge, as all steps lead both ways.
OpenGround::OpenGround(const Read& read, int top) : _top(top), _places(size_t(SIDE * SIDE * top)) {
  const auto isFree = [&](Vector3i p) { return PortalPatternSettings::IsBlockForPortalCouldBePlaced(read(p)); };
  std::vector<Vector3i> next;
  const auto reach = [&](Vector3i feet) {
    if (!IsInside(feet) || Has(feet) || !isFree(feet) || !isFree(feet + Vector3i::Up) ||
        !read(feet + Vector3i::Down).Block().IsCollider())
      return;
    // Marked before it is queued, so that no place is queued twice and the flood ends.
    _places[Index(feet)] = true;
    next.push_back(feet);
  };
  for (int i = LOW; i < LOW + SIDE; ++i)
    for (int y = 1; y < top; ++y)
      for (int edge : {LOW, LOW + SIDE - 1}) {
        reach({i, y, edge});
        reach({edge, y, i});
      }
  while (!next.empty()) {
    const Vector3i from = next.back();
    next.pop_back();
    for (const Vector3i& side : Vector3i::Directions4) {
      reach(from + side);
      // Stepping up needs headroom first: from feet at 5, which fill 5 and 6, cell 7 must be free.
      if (isFree(from + Vector3i::Up * 2)) reach(from + side + Vector3i::Up);
      if (isFree(from + side + Vector3i::Up)) reach(from + side + Vector3i::Down);
    }
  }
}

}  // namespace Qel::Quarvo
