// A piece while it is put together, from drawings and by code. x runs east, y up and z north, from its own corner. All
// turns are quarter turns clockwise, seen from above.
#pragma once

#include <array>
#include <memory>
#include <span>
#include <vector>

#include "native/places/Drawing.h"
#include "native/places/Mark.h"

namespace Qel::Native {

BlockData Turned(BlockData block, int turns, bool hasFront);

bool IsWhole(KitloCore::ItemId id);  // fills its cell: one stands on it and sees nothing of what is behind

// Fences, panes and stairs take their shape from what stands beside them: `next`, by direction.
bool TakesShape(KitloCore::ItemId id);
BlockData Joined(BlockData block, const std::array<BlockData, 4>& next);

// A finished piece: small, never changed, shared by all places that use it.
struct Model {
  int SizeX = 0, SizeY = 0, SizeZ = 0;
  std::vector<Mark> Marks;     // those that occur; the first leaves the land
  std::vector<uint8_t> Cells;  // numbers of marks; z fastest, then x, then y

  const Mark& At(int x, int y, int z) const { return Marks[Cells[std::size_t((y * SizeX + x) * SizeZ + z)]]; }
};

class Sketch {
 public:
  Sketch(int sizeX, int sizeY, int sizeZ);                                        // leaves the land everywhere
  explicit Sketch(const Drawing& drawing, std::span<const Material> style = {});  // `style` by role, from 1 on

  int SizeX() const { return _sizeX; }
  int SizeY() const { return _sizeY; }
  int SizeZ() const { return _sizeZ; }

  bool Contains(int x, int y, int z) const {
    return x >= 0 && y >= 0 && z >= 0 && x < _sizeX && y < _sizeY && z < _sizeZ;
  }
  Mark At(int x, int y, int z) const {  // outside: the land
    return Contains(x, y, z) ? _marks[_cells[Index(x, y, z)]] : Marks::LEAVE;
  }
  void Put(int x, int y, int z, const Mark& mark);                              // outside: nothing happens
  void Fill(int x, int y, int z, int toX, int toY, int toZ, const Mark& mark);  // both corners included

  // Draws a piece over this one, but for what leaves the land; x, y and z are the corner with the lowest numbers after
  // the turn.
  void Draw(const Sketch& piece, int x, int y, int z, int turns = 0);
  void Draw(const Drawing& piece, int x, int y, int z, int turns = 0, std::span<const Material> style = {});

  Sketch Turned(int turns) const;

  // A copy for places below ground: with a rim of one cell, in which no water, lava or sand can get at what is open.
  Sketch Sealed() const;

  // The finished model, with upper halves of doors, heads of beds, and fences, panes and stairs joined.
  std::shared_ptr<const Model> Finish() const;

 private:
  static constexpr std::size_t MOST = 1024;  // different marks in one sketch

  std::size_t Index(int x, int y, int z) const { return std::size_t((y * _sizeX + x) * _sizeZ + z); }
  uint16_t NumberOf(const Mark& mark);
  template <class Change>
  void ForEach(bool (*isWanted)(const Mark&), Change change);
  void Complete(int x, int y, int z);
  void Join(int x, int y, int z);

  int _sizeX, _sizeY, _sizeZ;
  std::vector<Mark> _marks;       // those that occur; the first leaves the land
  std::vector<uint16_t> _cells;   // their numbers
  std::vector<uint16_t> _places;  // by hash: where each stands in _marks; 0: free
  uint16_t _last = 0;             // number of the mark that was asked for last
};

}  // namespace Qel::Native
