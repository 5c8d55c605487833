/*
 * Tests a box against blocks by laying a thin checker box on each face that matters. Queries that
 * go side by side first call Start, which stores the box and clears the result; CheckSide then
 * adds the findings of each side to that shared result. The sides come from a fixed list or,
 * through SidesIndex, from an angle, while SectorIndex narrows down which of them count for the
 * height. GetFastCheck and IsThereAnyCollisions touch neither the stored box nor the result.
 */
#include "attic/world/BoundsChecker.h"

#include <algorithm>
#include <iterator>

#include "attic/drawing/DrawHelper.h"
#include "engine/base/Maths.h"

namespace Qel::Quarvo {

using enum BoundsCheckerSide;

namespace {

constexpr Engine::Color RED{1, 0, 0}, GREEN{0, 1, 0}, BLUE{0, 0, 1}, YELLOW{1, 0.92f, 0.016f}, CYAN{0, 1, 1};

struct SideAxis {
  int Axis;
  float Direction;
  Engine::Color Color;  // of its checker box
};
// Indexed by the value of BoundsCheckerSide, so the order must follow that enum.
constexpr SideAxis AXES[] = {{1, 1, GREEN},        {1, -1, GREEN * 0.5f}, {2, 1, BLUE},
                             {2, -1, BLUE * 0.5f}, {0, -1, RED * 0.5f},   {0, 1, RED}};

struct SideList {
  BoundsCheckerSide Sides[2];
  int Count;
  // A list of one side leaves its second entry zero, which is Up, so Count has to be tested before
  // it.
  bool Contains(BoundsCheckerSide side) const { return Sides[0] == side || (Count > 1 && Sides[1] == side); }
};
constexpr SideList SIDES[] = {{{Forward}, 1}, {{Forward, Right}, 2}, {{Right}, 1}, {{Right, Back}, 2},
                              {{Back}, 1},    {{Back, Left}, 2},     {{Left}, 1},  {{Left, Forward}, 2}};

}  // namespace

int BoundsChecker::SidesIndex(float angle) {
  const float a = Engine::Repeat(angle, 360);
  // The steps of 0.001 catch angles on an axis, where one side is enough: 90 gives 2 (Right), 45
  // gives 1 (Forward and Right), and 350 passes all bounds and gives 7.
  constexpr float BOUNDS[] = {0.001f, 90, 90.001f, 180, 180.001f, 270, 270.001f};
  return int(std::ranges::find_if(BOUNDS, [a](float bound) { return a < bound; }) - BOUNDS);
}

int BoundsChecker::SectorIndex(float angle) {
  const float a = Engine::Repeat(angle, 360);
  // Angles on the bounds between sectors belong to the sectors on the axes.
  for (int i = 0; i < 8; ++i) {
    const float bound = 22.5f + 45 * float(i);
    // Even sectors include their upper bound and odd ones do not, so 22.5 gives 0 and 67.5 gives
    // 2. From 337.5 on no bound fits, and the result is 0 again.
    if (i % 2 ? a < bound : a <= bound) return i;
  }
  return 0;
}

void BoundsChecker::Show(const Box& box, Engine::Color color, int seconds) const {
  if (ShowsBoxes) DrawHelper::DrawBox(box, color, seconds);
}

void BoundsChecker::Start(const Box& origin) {
  _origin = origin;
  _result = {};
  Show(origin, YELLOW);
}

Engine::Bounds BoundsChecker::CheckerFor(BoundsCheckerSide side, float margin) const {
  const SideAxis& at = AXES[int(side)];
  Engine::Vec3 center = _origin.Center(), size = _origin.Size() - _thickness * margin;
  center[at.Axis] += _origin.Extents()[at.Axis] * at.Direction;
  // The height is set before the tested axis, so that Up and Down end up with the thickness there.
  // A box of 0.6 x 1.8 x 0.6 with thickness 0.1 and margin 2 gets a Right checker of 0.1 x 1.6 x
  // 0.4, centred on the face. Its inset edges keep it off blocks that merely touch a neighbouring
  // face, such as the floor.
  size.y = _origin.Size().y - 2 * _thickness;
  size[at.Axis] = _thickness;
  const Box checker = Box::Around(center, size);
  Show(checker, at.Color);
  return checker;
}

void BoundsChecker::CheckSide(BoundsCheckerSide side, Targets targets, float margin, bool updateHeight) {
  const Box checker = CheckerFor(side, margin);
  const auto [axis, d, _] = AXES[int(side)];
  for (const SurroundingBlock& target : targets) {
    if (!target.IsMovementCollider() || !target.BoundBox().Overlaps(checker)) continue;
    _result.Collided = true;
    const float height = target.BoundBox().Center().y;
    // Signed distance from the face of the box to the near face of the block; gap * d is negative
    // where they overlap. On the right, a box centred at 0.75 with extent 0.3 and a block from 1
    // to 2 give 1 - 1.05 = -0.05, the shift that makes them flush.
    const float gap = target.BoundBox().Center()[axis] - target.BoundBox().Extents()[axis] * d -
                      _origin.Extents()[axis] * d - _origin.Center()[axis];
    float& correction = _result.Correction[axis];
    if ((gap * d < 0 && gap * d < correction * d) || (gap * d > 0 && gap * d > correction * d)) correction = gap;
    // Heights are those of block centres, not tops; on a tie the earlier block stays.
    if (updateHeight && height > _result.CollisionMaximumHeight) {
      _result.CollisionMaximumHeight = height;
      _result.MaximumHeightCollider = target;
      Show(checker, BLUE);
      Show(target.BoundBox(), CYAN, 1);
    }
  }
}

bool BoundsChecker::IsThereAnyCollisions(const Box& origin, Targets targets) {
  return std::ranges::any_of(targets, [&](const SurroundingBlock& target) {
    return target.IsMovementCollider() && target.BoundBox().Overlaps(origin);
  });
}

BoundsCorrection BoundsChecker::GetUpperCorrection(const Box& origin, Targets targets) {
  Start(origin);
  CheckSide(Up, targets, Margin, true);
  return _result;
}

BoundsCorrection BoundsChecker::GetBottomCorrection(const Box& origin, Targets targets, float margin) {
  Start(origin);
  CheckSide(Down, targets, margin, true);
  return _result;
}

BoundsCorrection BoundsChecker::GetSidesCollision(float angle, const Box& origin, Targets targets, float margin) {
  Start(origin);
  const SideList& sides = SIDES[SidesIndex(angle)];
  for (int i = 0; i < sides.Count; ++i)
    CheckSide(sides.Sides[i], targets, margin, SIDES[SectorIndex(angle)].Contains(sides.Sides[i]));
  return _result;
}

BoundsCorrection BoundsChecker::GetAllCollisions(bool isTop, float angle, const Box& origin, Targets targets,
                                                 bool isFastCheck) {
  Start(origin);
  // At 10 degrees Forward and Right are both tested, but in a fast check only Forward may set the
  // height.
  const SideList &sides = SIDES[SidesIndex(angle)], &counting = SIDES[SectorIndex(angle)];
  CheckSide(isTop ? Up : Down, targets, Margin, !isFastCheck);
  for (int i = 0; i < sides.Count; ++i)
    CheckSide(sides.Sides[i], targets, Margin, !isFastCheck || counting.Contains(sides.Sides[i]));
  return _result;
}

BoundsCorrection BoundsChecker::GetAllCollisionWithoutBottom(const Box& origin, Targets targets) {
  Start(origin);
  for (BoundsCheckerSide side : {Up, Forward, Back, Left, Right}) CheckSide(side, targets, Margin, true);
  return _result;
}

BoundsCorrection BoundsChecker::GetFastCheck(const Box& origin, Targets targets) {
  // Shrunk by a tenth, so that blocks which merely touch the box do not count.
  const Box inner = Box::Around(origin.Center(), origin.Size() * 0.9f);
  BoundsCorrection result{.CorrectedPosition = origin.Center()};
  for (const SurroundingBlock& target : targets) {
    if (!target.IsMovementCollider() || !target.BoundBox().Overlaps(inner)) continue;
    result.Collided = true;
    result.CollisionMaximumHeight = target.BoundBox().Center().y;
    result.MaximumHeightCollider = target;
    Show(inner, Engine::WHITE, 1);
    break;
  }
  return result;
}

std::vector<SurroundingBlock> BoundsChecker::GetContactBlocks(const Box& origin, Targets targets) {
  Start(origin);
  std::vector<SurroundingBlock> contacts;
  for (BoundsCheckerSide side : {Forward, Back, Right, Left, Up, Down}) {
    const Box checker = CheckerFor(side, Margin);
    std::ranges::copy_if(targets, std::back_inserter(contacts),
                         [&](const SurroundingBlock& target) { return target.BoundBox().Overlaps(checker); });
  }
  return contacts;
}

}  // namespace Qel::Quarvo
