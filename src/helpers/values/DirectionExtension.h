// Directions: opposites, axes, products and the orders in which rules go through them. Pure; any thread.
#pragma once

#include <array>

#include "helpers/values/Conversions.h"
#include "kitlo/math/Directions.h"

namespace Qel::Quarvo {

inline constexpr std::array All6 = {Direction::Up,   Direction::Down,  Direction::East,
                                    Direction::West, Direction::North, Direction::South};
inline constexpr std::array All4 = {Direction::East, Direction::West, Direction::North, Direction::South};

constexpr Direction Anti(Direction d) {  // None for what is no direction
  constexpr Direction OPPOSITES[] = {Direction::North, Direction::West, Direction::South, Direction::East,
                                     Direction::Down,  Direction::Up,   Direction::None,  Direction::None};
  return OPPOSITES[static_cast<int>(d) & 7];
}
constexpr Direction Abs(Direction d) {  // the positive one of the same axis
  constexpr Direction AXES[] = {Direction::North, Direction::East, Direction::North, Direction::East,
                                Direction::Up,    Direction::Up,   Direction::None,  Direction::None};
  return AXES[static_cast<int>(d) & 7];
}
constexpr float RotationY(Direction d) {  // degrees
  return d == Direction::East ? 270 : d == Direction::North ? 180 : d == Direction::West ? 90 : 0;
}

constexpr int Dot(Direction a, Direction b) { return a == b && a < Direction::Default; }  // opposites give 0 too
constexpr int Dot(Vector3i a, Vector3i b) { return a.x * b.x + a.y * b.y + a.z * b.z; }

// Left-handed, as the world is: East x Up = South. None unless the two are at right angles.
constexpr Vector3i Cross(Vector3i a, Vector3i b) {
  return {a.z * b.y - a.y * b.z, a.x * b.z - a.z * b.x, a.y * b.x - a.x * b.y};
}
constexpr Direction Cross(Direction a, Direction b) {
  constexpr auto TABLE = [] {
    std::array<Direction, 64> table{};
    for (int i = 0; i < 64; i++) {
      Vector3i product = Cross(ToV3i(static_cast<Direction>(i / 8)), ToV3i(static_cast<Direction>(i % 8)));
      table[i] = product == Vector3i() ? Direction::None : ToDirrection(product);
    }
    return table;
  }();
  return TABLE[(static_cast<int>(a) & 7) * 8 + (static_cast<int>(b) & 7)];
}

constexpr Vector3i Shift(Vector3i it, Direction d) { return it + ToV3i(d); }
constexpr Vector3i Up(Vector3i it) { return Shift(it, Direction::Up); }
constexpr Vector3i Down(Vector3i it) { return Shift(it, Direction::Down); }
constexpr Vector3i South(Vector3i it) { return Shift(it, Direction::South); }
constexpr Vector3i North(Vector3i it) { return Shift(it, Direction::North); }
constexpr Vector3i East(Vector3i it) { return Shift(it, Direction::East); }
constexpr Vector3i West(Vector3i it) { return Shift(it, Direction::West); }
constexpr int MultiplyComponents(Vector3i size) { return size.x * size.y * size.z; }
constexpr bool IsNeighbor(Vector3i a, Vector3i b) { return (a - b).manhattan() == 1; }  // they share a face

}  // namespace Qel::Quarvo
