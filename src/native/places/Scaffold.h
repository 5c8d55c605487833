// Large places are put together around a point inside them: x, y and z may be negative, and y 0 is the floor there.
#pragma once

#include <algorithm>
#include <concepts>
#include <cstdlib>

#include "native/places/Plan.h"

namespace Qel::Native {

// Old masonry: each stone is drawn by chance.
struct Stones {
  Dice& Chance;
  std::span<const Mark> Kinds;
  Mark operator()() const { return Kinds[std::size_t(Chance.Below(int(Kinds.size())))]; }
};

class Scaffold {
 public:
  // `reach`: blocks to each side; `below` and `above`: blocks downwards and upwards.
  Scaffold(int reach, int below, int above)
      : _what(2 * reach + 1, below + above + 1, 2 * reach + 1), _reach(reach), _below(below) {}

  // `what`: a mark, or something that gives one for each cell.
  template <class What>
  void Put(int x, int y, int z, const What& what) {
    if constexpr (std::invocable<const What&>)
      _what.Put(x + _reach, y + _below, z + _reach, what());
    else
      _what.Put(x + _reach, y + _below, z + _reach, what);
  }
  template <class What>
  void Fill(int x, int y, int z, int toX, int toY, int toZ, const What& what) {  // both corners, in any order
    for (int cy = std::min(y, toY); cy <= std::max(y, toY); ++cy)
      for (int cx = std::min(x, toX); cx <= std::max(x, toX); ++cx)
        for (int cz = std::min(z, toZ); cz <= std::max(z, toZ); ++cz) Put(cx, cy, cz, what);
  }
  // The walls and corners of such a box, without its floor and ceiling.
  template <class What>
  void Ring(int x, int y, int z, int toX, int toY, int toZ, const What& what) {
    Fill(x, y, z, toX, toY, z, what), Fill(x, y, toZ, toX, toY, toZ, what);
    Fill(x, y, z, x, toY, toZ, what), Fill(toX, y, z, toX, toY, toZ, what);
  }
  void Draw(const Drawing& piece, int x, int y, int z, int turns = 0, std::span<const Material> style = {}) {
    _what.Draw(piece, x + _reach, y + _below, z + _reach, turns, style);
  }
  Mark At(int x, int y, int z) const { return _what.At(x + _reach, y + _below, z + _reach); }

  // Puts walls, floors and ceilings around all that is hollow, where nothing has been put yet.
  template <class What>
  void Line(const What& wall) {
    const Sketch before = _what;
    auto isHollow = [&](int x, int y, int z) {
      const Mark& mark = before.At(x, y, z);
      return mark.What == Mark::Use::Place && !IsWhole(mark.Block.ItemId());
    };
    for (int y = 0; y < before.SizeY(); ++y)
      for (int x = 0; x < before.SizeX(); ++x)
        for (int z = 0; z < before.SizeZ(); ++z)
          if (before.At(x, y, z).What == Mark::Use::Leave &&
              (isHollow(x - 1, y, z) || isHollow(x + 1, y, z) || isHollow(x, y - 1, z) || isHollow(x, y + 1, z) ||
               isHollow(x, y, z - 1) || isHollow(x, y, z + 1)))
            Put(x - _reach, y - _below, z - _reach, wall);
  }

  // A stair around its point, in a shaft of three by three: steps on the sides, flat corners. From its floor to height
  // `top`, where the way goes on to the north-west.
  template <class What>
  void BuildWindingStair(int top, const What& wall, KitloCore::ItemId steps) {
    constexpr int CORNERS[][2] = {{-1, -1}, {-1, 1}, {1, 1}, {1, -1}}, SIDES[][2] = {{-1, 0}, {0, 1}, {1, 0}, {0, -1}};
    constexpr KitloCore::Direction CLIMBS[] = {Marks::North, Marks::East, Marks::South, Marks::West};
    Ring(-2, 0, -2, 2, top, 2, wall);
    Fill(-1, 1, -1, 1, top + 3, 1, Marks::AIR), Fill(-1, 0, -1, 1, 0, 1, wall), Fill(0, 1, 0, 0, top, 0, wall);
    for (int y = 0; y < top; ++y) {
      const auto &side = SIDES[y & 3], &corner = CORNERS[(y + 1) & 3];
      Put(side[0], y + 1, side[1], Marks::Stairs(steps, CLIMBS[y & 3])), Put(corner[0], y + 1, corner[1], wall);
    }
  }

  // Adds the place to a plan, with its point there, turned clockwise.
  void AddTo(Plan& plan, int x, int y, int z, int turns) const {
    plan.Add(_what.Turned(turns), x - _reach, y - _below, z - _reach);
  }
  const Sketch& What() const { return _what; }
  int Reach() const { return _reach; }

 private:
  Sketch _what;
  int _reach, _below;
};

}  // namespace Qel::Native
