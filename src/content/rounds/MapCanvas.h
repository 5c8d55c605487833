// Draws a map for rounds. x runs east and z north from the cell in its middle, y is the height in the world. A good map
// is a quarter, drawn once for each turn:
//
//   for (canvas.Turns = 0; canvas.Turns < 4; ++canvas.Turns) DrawQuarter(canvas);
//
// All chance comes from numbers of cells, and nothing asks a function that machines may answer differently: people meet
// only on equal maps. Any thread.
#pragma once

#include <vector>

#include "kitlo/math/Vector3i.h"
#include "native/BiomeId.h"
#include "native/places/Sketch.h"
#include "native/terrain/Canvas.h"
#include "native/trees/TreeTemplates.h"
#include "world/NewColumn.h"

namespace Qel::Quarvo {

class MapCanvas {
 public:
  MapCanvas(int columns, Native::BiomeId biome);  // along each side; the corner of the map is the origin of the world

  int Turns = 0;  // quarter turns clockwise around the middle, for all that follows

  // --- Cells. Outside the map nothing happens, and all is air.
  void Put(int x, int y, int z, const Native::Mark& mark);
  void Fill(int x, int y, int z, int toX, int toY, int toZ, const Native::Mark& mark);  // both corners, in any order
  // Draws a piece, turned by `turns` alone first. x, y and z are its corner with the lowest numbers, before the map's
  // turn.
  void Draw(const Native::Sketch& piece, int x, int y, int z, int turns = 0);
  void Draw(const Native::Drawing& piece, int x, int y, int z, int turns = 0,
            std::span<const Native::Material> style = {}) {
    Draw(Native::Sketch(piece, style), x, y, z, turns);
  }
  BlockData Get(int x, int y, int z) const;  // the block without its turn
  bool IsAir(int x, int y, int z) const { return Get(x, y, z).ItemId() == ItemId::Air; }
  int Top(int x, int z) const;  // the highest cell that is not air; 0 when there is none

  // --- Plants and snow. A tree stands on the cell below y.
  void Plant(Native::TreeKind kind, int index, int x, int y, int z, int turns = 0);
  // Puts thin snow on whole blocks that lie under the sky and higher than `above`.
  void SnowOver(int x, int z, int toX, int toZ, int above = 0);

  // --- For the saved world
  int Middle() const { return _middle; }
  Vector3i PlaceOf(int x, int y, int z) const;

  // Gives fences, panes and stairs their shapes. Once, at the end.
  void Finish();
  int Columns() const { return _columns; }
  const ColumnCells& CellsOf(int column, int row) const { return _cells[size_t(row * _columns + column)]; }
  Native::BiomeId Biome() const { return _biome; }

 private:
  Native::Canvas* CanvasAt(Vector3i place) const;

  const int _columns, _middle;
  const Native::BiomeId _biome;
  std::vector<ColumnCells> _cells;
  mutable std::vector<Native::Canvas> _canvases;
  std::vector<Vector3i> _shaped;  // places in the world of fences, panes and stairs
};

// A random number from 0 to below `limit`, which is always the same for a cell.
inline int ChanceAt(int x, int z, int limit, uint32_t salt = 0) {
  return Native::Dice(uint32_t(x) * 0x85EBCA77u ^ uint32_t(z) * 0xC2B2AE3Du ^ salt * 0x27D4EB2Fu).Below(limit);
}

// Gentle hills: about -1 to 1, with `period` blocks from one to the next.
float HillsAt(int x, int z, int period, int seed);

}  // namespace Qel::Quarvo
