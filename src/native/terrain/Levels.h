// How the ground is levelled for what stands on it: flat under buildings, and from there in steps of one block back to
// the land as it was.
#pragma once

#include <cstdint>
#include <vector>

#include "native/terrain/Shape.h"

namespace Qel::Native {

class Levels {
 public:
  Levels(int x, int z, int sizeX, int sizeZ);  // all of it in the world's blocks; leave some room around the buildings

  // Sets the highest cell of ground from one corner to the other, both included.
  void Set(int x, int z, int toX, int toZ, int y);
  void Settle();  // once, after all calls of Set

  bool Contains(int x, int z) const { return x >= _x && z >= _z && x < _x + _sizeX && z < _z + _sizeZ; }
  int Away(int x, int z) const { return Contains(x, z) ? _cells[Index(x, z)].Away : FAR; }  // blocks from a building
  bool Fills(int x, int z) const;  // whether a building, a lane or a field reaches into that column

  void Shape(int x, int z, Native::Shape& out) const;  // after the ground, before anything grows
  void Clear(int x, int z, std::vector<Plant>& plants, std::vector<Outcrop>& rocks) const;

 private:
  static constexpr int FAR = 99;
  struct Cell {
    uint8_t Low = 0, High = COLUMN_HEIGHT - 1, Away = FAR;
  };
  std::size_t Index(int x, int z) const { return std::size_t((x - _x) * _sizeZ + z - _z); }

  int _x, _z, _sizeX, _sizeZ;
  std::vector<Cell> _cells;
};

}  // namespace Qel::Native
