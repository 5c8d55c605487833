/*
 * Computes boxes as a centre, measured from the middle of a cell of size 1, and a size. Each
 * function pushes its box against a floor, ceiling or wall of the cell.
 */
#include "blocks/BlockBox.h"

namespace Qel::Quarvo {

using Engine::Vec3;

BlockBox BoundBoxDefaults::SlabLikeBounds(SlabType slabType, float height, int additionalData) {
  // The distance from the cell's middle to the box's: height 0.5 gives 0.25, so a box at the top
  // spans 0 to 0.5.
  float y = 0.5f - height / 2;
  bool isAtTop = slabType == SlabType::Up && additionalData != 2;
  return {{0, isAtTop ? y : -y, 0}, {1, height, 1}};
}

BlockBox BoundBoxDefaults::NonCubeBounds(float width, float height, Direction overlay) {
  float y = height / 2 - 0.5f;  // so that the box stands on the floor of the cell
  // Width 0.25 gives 0.375, so for South the box spans z from -0.5 to -0.25, flush with the cell's
  // side.
  float side = 0.5f - width / 2;
  switch (overlay) {
    case Direction::South:
      return {{0, y, -side}, {1, height, width}};
    case Direction::East:
      return {{side, y, 0}, {width, height, 1}};
    case Direction::North:
      return {{0, y, side}, {1, height, width}};
    case Direction::West:
      return {{-side, y, 0}, {width, height, 1}};
    case Direction::Up:
      // The negated y hangs the box from the ceiling; width is not used here.
      return {{0, -y, 0}, {1, height, 1}};
    default:
      return {{0, y, 0}, {1, height, 1}};
  }
}

BlockBox BoundBoxDefaults::ButtonBounds(Direction overlay) {
  constexpr float TO_SIDE = 0.4f;
  // Both are 0.2 thick towards their wall, so a centre at 0.4 puts the outer face at 0.5, the
  // cell's edge.
  constexpr Vec3 WIDE = {0.325f, 0.2f, 0.2f}, DEEP = {0.2f, 0.2f, 0.325f};
  switch (overlay) {
    case Direction::South:
      return {{0, 0, -TO_SIDE}, WIDE};
    case Direction::East:
      return {{TO_SIDE, 0, 0}, DEEP};
    case Direction::North:
      return {{0, 0, TO_SIDE}, WIDE};
    case Direction::West:
      return {{-TO_SIDE, 0, 0}, DEEP};
    case Direction::Up:
      return {{0, TO_SIDE, 0}, WIDE};
    case Direction::Down:
      return {{0, -TO_SIDE, 0}, WIDE};
    default:
      return {{0, 0, 0}, WIDE};
  }
}

}  // namespace Qel::Quarvo
