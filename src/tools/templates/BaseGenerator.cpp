/*
 * Hands out building pieces and turns them so that the door looks to the side asked for. Both
 * GetData methods pick a piece from Container, by its number or by a random value, and pass it on
 * to RotateDataTo when the caller names exactly one side. There GetDegrees chooses the turn, and
 * Turn fills a new box while RotateAndProcessBlock turns the single blocks. The stored pieces stay
 * as they are: an unturned result shares its cells with Container, a turned one has its own.
 */
#include "tools/templates/BaseGenerator.h"

#include <algorithm>
#include <cmath>

#include "blocks/Is.h"
#include "core/DebugQel.h"
#include "world/BlockHelper.h"

namespace Qel::Quarvo {

using Core::DebugQel::LogError;
using Core::DebugQel::LogWarning;

namespace {

BaseGenerator::Data TurnedIfOneSide(const BaseGenerator::Data& piece, const std::vector<Direction>* dir) {
  return dir && dir->size() < 2 ? TemplateTurns::RotateDataTo(piece, dir->at(0)) : piece;
}

}  // namespace

// A wrong index gives a Data with null Blocks before `dir` is looked at, so even an empty list
// does not throw then.
BaseGenerator::Data BaseGenerator::GetData(int index, const std::vector<Direction>* dir) const {
  if (index < 0 || std::size_t(index) >= Container.size()) return {};
  return TurnedIfOneSide(Container[std::size_t(index)], dir);
}

BaseGenerator::Data BaseGenerator::GetData(const std::vector<Direction>* dir, float rnd) const {
  constexpr int LONGEST = 16;
  std::vector<const Data*> fitting;
  for (const Data& piece : Container)
    if (piece.Blocks && std::max(piece.Blocks->X, piece.Blocks->Z) <= LONGEST) fitting.push_back(&piece);
  if (fitting.empty()) {
    LogError("There is no elements this size!");
    return {};
  }
  const float last = float(fitting.size() - 1);
  // The small subtraction keeps rnd = 1 in range: with two pieces it gives floor(1.9999) = 1, the
  // last index. With rnd = 0 it gives -1, which the next line lifts to 0.
  const float pick = std::floor(float(fitting.size()) * rnd - 0.0001f);
  return TurnedIfOneSide(*fitting[std::size_t(pick > 0 ? std::min(pick, last) : 0)], dir);
}

namespace TemplateTurns {

namespace {

// Copies a piece into a turned box. `source` tells where each of its cells comes from.
template <class Source>
Data Turn(const Data& piece, RotationType type, Source source) {
  const BaseGenerator::Cells& old = *piece.Blocks;
  const bool isHalf = type == RotationType::Degrees180;
  // A quarter turn swaps the two sides, so a box of 10 by 8 becomes 8 by 10. The height stays.
  auto cells = std::make_shared<BaseGenerator::Cells>(isHalf ? old.X : old.Z, old.Y, isHalf ? old.Z : old.X);
  for (int x = 0; x < cells->X; ++x)
    for (int y = 0; y < cells->Y; ++y)
      for (int z = 0; z < cells->Z; ++z) {
        const auto [fromX, fromZ] = source(x, z);
        cells->At(x, y, z) = RotateAndProcessBlock(old.At(fromX, y, fromZ), type);
      }
  return {std::move(cells), GetRotatedDir(piece.DoorDirection, type)};
}

}  // namespace

Data RotateDataTo(const Data& curData, Direction target) {
  if (target == Direction::None || target == curData.DoorDirection) return curData;
  // A piece whose door is None gets Degrees0 here and comes back unturned, with its door still
  // None.
  const RotationType turn = GetDegrees(curData.DoorDirection, target);
  const std::string degrees = "Degrees: " + ToString(turn);
  LogWarning(degrees + "; From: " + ToString(curData.DoorDirection) + " to: " + ToString(target) + degrees);
  Data turned = curData;
  if (turn == RotationType::Minus90Degrees) turned = RotateToMinus90Degrees(curData);
  if (turn == RotationType::Plus90Degrees) turned = RotateToPlus90Degrees(curData);
  if (turn == RotationType::Degrees180) turned = ReflectData(curData);
  if (turn != RotationType::Degrees0) turned.DoorDirection = target;
  return turned;
}

// Counts on the four sides being numbered in a row, where one less is a quarter clockwise; -3 and
// 3 are the steps between the lowest and the highest number. Equal sides would end at the half
// turn, so RotateDataTo returns before it asks.
RotationType GetDegrees(Direction from, Direction to) {
  if (from == Direction::None || to == Direction::None) return RotationType::Degrees0;
  const int difference = int(from) - int(to);
  if (difference == 1 || difference == -3) return RotationType::Plus90Degrees;
  if (difference == -1 || difference == 3) return RotationType::Minus90Degrees;
  return RotationType::Degrees180;
}

// What lay at the North edge comes to the East edge: in a piece of 10 by 8, old cell (0, 7) lands
// at (7, 9), for which the source is (9 - 9, 7).
Data RotateToPlus90Degrees(const Data& curData) {
  return Turn(curData, RotationType::Plus90Degrees,
              [last = curData.Blocks->X - 1](int x, int z) { return std::pair(last - z, x); });
}

Data RotateToMinus90Degrees(const Data& curData) {
  return Turn(curData, RotationType::Minus90Degrees,
              [last = curData.Blocks->Z - 1](int x, int z) { return std::pair(z, last - x); });
}

Data ReflectData(const Data& curData) {
  const int lastX = curData.Blocks->X - 1, lastZ = curData.Blocks->Z - 1;
  return Turn(curData, RotationType::Degrees180, [=](int x, int z) { return std::pair(lastX - x, lastZ - z); });
}

BlockData RotateAndProcessBlock(BlockData bl, RotationType type) {
  const ItemId kind = bl.ItemId();
  // These two also keep a side in their overlay, which has to turn together with the face set
  // below.
  if (kind == ItemId::Torch || kind == ItemId::Ladder)
    bl.SetOverlayDirection(GetRotatedDir(bl.OverlayDirection(), type));
  // Fences keep their sides as bits in the additional data, so those are turned and the face is
  // left alone.
  if (Is::NetherFence(kind) || Is::Fence(kind))
    bl.SetAdditionalData(RotateFenceData(bl.AdditionalData(), type));
  else
    bl.SetFaceDirection(GetRotatedDir(bl.FaceDirection(), type));
  return bl;
}

Direction GetRotatedDir(Direction dir, RotationType type) {
  switch (type) {
    case RotationType::Minus90Degrees:
      return BlockHelper::GetMinus90Direction(dir);
    case RotationType::Plus90Degrees:
      return BlockHelper::GetPlus90Direction(dir);
    case RotationType::Degrees180:
      return BlockHelper::GetOppositeDirection(dir);
    default:
      return dir;
  }
}

// Takes the byte apart into sides, turns them one by one and puts them together from 0. Bits for
// anything but the four sides are therefore lost in a turn, while Degrees0 keeps them.
uint8_t RotateFenceData(uint8_t data, RotationType degrees) {
  if (degrees == RotationType::Degrees0) return data;
  int turned = 0;
  for (Direction side : GetDirectionsFromByte(data))
    turned = BlockHelper::AddDirectionToByte(turned, GetRotatedDir(side, degrees));
  return uint8_t(turned);
}

std::vector<Direction> GetDirectionsFromByte(int value) {
  std::vector<Direction> sides;
  // A side is in the byte when taking it out changes the value.
  for (Direction side : {Direction::East, Direction::North, Direction::South, Direction::West})
    if (BlockHelper::RemoveDirectionFromByte(value, side) != value) sides.push_back(side);
  return sides;
}

}  // namespace TemplateTurns
}  // namespace Qel::Quarvo
