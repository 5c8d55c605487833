// Tells which sides of a box touch blocks, and how far it must go back along each axis. It holds a thin box against one
// face after the other. One query at a time.
#pragma once

#include <span>
#include <vector>

#include "engine/base/Color.h"
#include "kitlo/enums/Enum.h"
#include "world/SurroundingBlock.h"

namespace Qel::Quarvo {

QEL_ENUM(BoundsCheckerSide, int32_t, Up = 0, Down = 1, Forward = 2, Back = 3, Left = 4, Right = 5)

class BoundsChecker {
 public:
  using Box = Engine::Bounds;
  using Targets = std::span<const SurroundingBlock>;
  static constexpr float Margin = 2;

  bool ShowsBoxes = false;  // for developers: draws every box that is tested

  explicit BoundsChecker(float collisionDistance) : _thickness(collisionDistance) {}  // thickness of the thin box

  // Only blocks that stop movement count, except in GetContactBlocks. Angles are in degrees: 0 = +z, 90 = +x.
  bool IsThereAnyCollisions(const Box& origin, Targets targets);
  BoundsCorrection GetUpperCorrection(const Box& origin, Targets targets);
  BoundsCorrection GetBottomCorrection(const Box& origin, Targets targets, float margin = Margin);
  BoundsCorrection GetSidesCollision(float angle, const Box& origin, Targets targets, float margin = Margin);
  // Collisions of the upper or lower side and of those towards the angle. `isFastCheck`: only the sides of its sector
  // count for the height of the highest block.
  BoundsCorrection GetAllCollisions(bool isTop, float angle, const Box& origin, Targets targets, bool isFastCheck);
  BoundsCorrection GetAllCollisionWithoutBottom(const Box& origin, Targets targets);
  BoundsCorrection GetFastCheck(const Box& origin, Targets targets);  // the first block well inside the box
  std::vector<SurroundingBlock> GetContactBlocks(const Box& origin, Targets targets);  // once for each side touched

  // Sectors 0..7 clockwise from +z. The first is a whole quarter unless the angle lies on an axis, the second is 45
  // degrees wide.
  static int SidesIndex(float angle);
  static int SectorIndex(float angle);

 private:
  void Start(const Box& origin);
  void Show(const Box& box, Engine::Color color, int seconds = 0) const;
  Box CheckerFor(BoundsCheckerSide side, float margin) const;
  void CheckSide(BoundsCheckerSide side, Targets targets, float margin, bool updateHeight);

  const float _thickness;
  Box _origin;
  BoundsCorrection _result;
};

}  // namespace Qel::Quarvo
