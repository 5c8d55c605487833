// Circuits drawn as text. Each cell has two signs, the second one says which way; rows go from north to south.
//
//   L lever  B button  P plate  W weighted plate  T torch  R block of redstone  # stone     (on the floor)
//   b button  t torch  u torch that is out  h tripwire hook     on the wall that < > ^ v point to       ~ tripwire
//   - wire  > < ^ v repeater, with its delay  C S comparator that compares, subtracts, with its direction
//   * lamp  d iron door  g gate  D dropper  = powered rail  N sensor for the night
//   O observer, with its output  p piston, with its head
#pragma once

#include <string>
#include <vector>

#include "helpers/values/DirectionExtension.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

using CircuitPlan = std::vector<std::string>;

inline BlockData CircuitBlock(char sign, char how) {
  using enum KitloCore::ItemId;
  using KitloCore::Direction;
  auto on = [](ItemId id, uint8_t variant = 0) { return BlockData(id, variant); };
  auto towards = [](char arrow) {
    return arrow == '>'   ? Direction::East
           : arrow == '<' ? Direction::West
           : arrow == '^' ? Direction::North
                          : Direction::South;
  };
  switch (sign) {
    case 'L':
      return on(Lever).WithOverlay(Direction::Down).WithHeight(7);
    case 'B':
      return on(Stone_Button).WithOverlay(Direction::Down).WithHeight(2).WithWidth(6);
    case 'b':
      return on(Stone_Button).WithOverlay(towards(how)).WithHeight(2).WithWidth(6);
    case 'P':
      return on(Wooden_Pressure_Plate).WithHeight(2);
    case 'W':
      return on(Weighted_Pressure_Plate_Light).WithHeight(2);
    case 'T':
      return on(Redstone_Torch_active).WithOverlay(Direction::None);
    case 't':
      return on(Redstone_Torch_active).WithOverlay(towards(how));
    case 'u':
      return on(Redstone_Torch_inactive).WithOverlay(towards(how));
    case 'h':
      return on(Tripwire_Hook).WithOverlay(towards(how)).WithWidth(8);
    case '~':
      return on(Tripwire).WithHeight(1).WithWidth(0).WithFace(Direction::East).WithOverlay(Direction::Down);
    case 'R':
      return on(Block_of_Redstone);
    case '-':
      return on(Redstone).WithHeight(1);
    case '>':
    case '<':
    case '^':
    case 'v':
      return on(Redstone_Repeater_inactive)
          .WithHeight(2)
          .WithFace(Anti(towards(sign)))
          .WithAdditional(uint8_t(how - '1'));
    case 'C':
    case 'S':
      return on(Redstone_Comparator).WithHeight(2).WithFace(Anti(towards(how))).WithAdditional(sign == 'S');
    case '*':
      return on(Inactive_Redstone_Lamp);
    case '#':
      return on(Stone);
    case 'd':
      return on(Iron_Door);
    case 'g':
      return on(Oak_fence_gate);
    case 'p':
      return on(Piston).WithFace(towards(how));
    case 'D':
      return on(Dropper);
    case '=':
      return on(Powered_Rail).WithAdditional(5);
    case 'N':
      return on(Daylight_Sensor, 1).WithHeight(6);
    case 'O':
      return on(Observer).WithFace(Anti(towards(how)));
    default:
      return {};
  }
}

// Calls `visit(place, block)` for each cell that has a sign; the first one lies at `origin`.
template <class F>
void ForEachCell(const CircuitPlan& plan, Vector3i origin, F visit) {
  for (size_t row = 0; row < plan.size(); ++row)
    for (size_t at = 0; at < plan[row].size(); at += 2)
      if (plan[row][at] != ' ')
        visit(origin + Vector3i(int(at / 2), 0, -int(row)),
              CircuitBlock(plan[row][at], at + 1 < plan[row].size() ? plan[row][at + 1] : ' '));
}

}  // namespace Qel::Quarvo
