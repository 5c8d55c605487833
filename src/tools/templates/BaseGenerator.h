// Building templates: small houses, wells and fields as boxes of blocks, for developers. The land has drawings of its
// own (native/places). A piece can be had with its door towards any side.
#pragma once

#include <memory>
#include <vector>

#include "kitlo/enums/Direction.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

using KitloCore::Direction;

QEL_ENUM(RotationType, int32_t, Degrees0 = 0, Minus90Degrees = 1, Plus90Degrees = 2, Degrees180 = 3)

class BaseGenerator {
 public:
  // The blocks of a piece, by x, then y, then z, as in the files. +x is East, +z North.
  struct Cells {
    int X = 0, Y = 0, Z = 0;
    std::vector<BlockData> All;

    Cells(int x, int y, int z) : X(x), Y(y), Z(z), All(std::size_t(x) * std::size_t(y) * std::size_t(z)) {}
    BlockData& At(int x, int y, int z) { return All[Index(x, y, z)]; }
    const BlockData& At(int x, int y, int z) const { return All[Index(x, y, z)]; }

   private:
    std::size_t Index(int x, int y, int z) const {
      return (std::size_t(x) * std::size_t(Y) + std::size_t(y)) * std::size_t(Z) + std::size_t(z);
    }
  };

  // A piece and the side of its door. Copies share their cells.
  struct Data {
    std::shared_ptr<const Cells> Blocks;  // null: there is no such piece
    Direction DoorDirection = Direction::South;
  };

  // `dir`: the sides at which the caller takes the door. With exactly one the piece is turned to it; a list without any
  // throws std::out_of_range.
  Data GetData(int index, const std::vector<Direction>* dir = nullptr) const;
  // One of the pieces that fit into a column; `rnd` from 0 to 1.
  Data GetData(const std::vector<Direction>* dir, float rnd) const;

 protected:
  std::vector<Data> Container;
};

// The turns of a piece, seen from above with North up; plus is clockwise.
namespace TemplateTurns {

using Data = BaseGenerator::Data;

Data RotateDataTo(const Data& curData, Direction target);
RotationType GetDegrees(Direction from, Direction to);
Data RotateToPlus90Degrees(const Data& curData);
Data RotateToMinus90Degrees(const Data& curData);
Data ReflectData(const Data& curData);
BlockData RotateAndProcessBlock(BlockData bl, RotationType type);
Direction GetRotatedDir(Direction dir, RotationType type);  // a half turn also swaps up and down
uint8_t RotateFenceData(uint8_t data, RotationType degrees);
std::vector<Direction> GetDirectionsFromByte(int value);

}  // namespace TemplateTurns
}  // namespace Qel::Quarvo
