/*
 * Turns the drawing calls of a map, given in numbers around its middle, into blocks of world
 * columns. Put, Get and Top send a cell through PlaceOf, which applies the current Turns, and
 * through CanvasAt, which finds the column or gives null outside the map. The other drawing calls
 * come down to Put, which also notes blocks whose shape depends on their neighbours. Finish shapes
 * those at the end, when the neighbours stand.
 */
#include "content/rounds/MapCanvas.h"

#include <algorithm>

#include "native/BlockDatas.h"
#include "native/SimplexNoise.h"

namespace Qel::Quarvo {

using Native::Mark;

// _cells gets its full size here and keeps it, because each canvas is made on one element of it.
MapCanvas::MapCanvas(int columns, Native::BiomeId biome)
    : _columns(columns), _middle(columns * 8), _biome(biome), _cells(size_t(columns * columns)) {
  _canvases.reserve(_cells.size());
  for (ColumnCells& cells : _cells) _canvases.emplace_back(cells);
}

// Only the lowest two bits of Turns count, so the 4 that a loop leaves behind acts as 0. One turn
// takes north to east: 0, 5 becomes 5, 0.
Vector3i MapCanvas::PlaceOf(int x, int y, int z) const {
  switch (Turns & 3) {
    case 0:
      return {_middle + x, y, _middle + z};
    case 1:
      return {_middle + z, y, _middle - x};
    case 2:
      return {_middle - x, y, _middle - z};
    default:
      return {_middle - z, y, _middle + x};
  }
}

Native::Canvas* MapCanvas::CanvasAt(Vector3i place) const {
  const int size = _columns * 16;
  // As unsigned, a negative number becomes huge, so one comparison tests both ends.
  if (unsigned(place.x) >= unsigned(size) || unsigned(place.z) >= unsigned(size) || unsigned(place.y) >= 128)
    return nullptr;
  return &_canvases[size_t((place.z >> 4) * _columns + (place.x >> 4))];
}

void MapCanvas::Put(int x, int y, int z, const Mark& mark) {
  if (mark.What != Mark::Use::Place) return;
  const Vector3i place = PlaceOf(x, y, z);
  Native::Canvas* canvas = CanvasAt(place);
  if (!canvas) return;
  const BlockData block = Turns & 3 ? Native::Turned(mark.Block, Turns, mark.HasFront) : mark.Block;
  canvas->Put(place.x & 15, place.y, place.z & 15, block);
  if (Native::TakesShape(block.ItemId())) _shaped.push_back(place);
}

void MapCanvas::Fill(int x, int y, int z, int toX, int toY, int toZ, const Mark& mark) {
  for (int cy = std::min(y, toY); cy <= std::max(y, toY); ++cy)
    for (int cx = std::min(x, toX); cx <= std::max(x, toX); ++cx)
      for (int cz = std::min(z, toZ); cz <= std::max(z, toZ); ++cz) Put(cx, cy, cz, mark);
}

void MapCanvas::Draw(const Native::Sketch& piece, int x, int y, int z, int turns) {
  const auto model = piece.Turned(turns).Finish();
  for (int cy = 0; cy < model->SizeY; ++cy)
    for (int cx = 0; cx < model->SizeX; ++cx)
      for (int cz = 0; cz < model->SizeZ; ++cz) Put(x + cx, y + cy, z + cz, model->At(cx, cy, cz));
}

BlockData MapCanvas::Get(int x, int y, int z) const {
  const Vector3i place = PlaceOf(x, y, z);
  const Native::Canvas* canvas = CanvasAt(place);
  return canvas ? canvas->Get(place.x & 15, place.y, place.z & 15) : BlockData();
}

int MapCanvas::Top(int x, int z) const {
  const Vector3i place = PlaceOf(x, 0, z);
  const Native::Canvas* canvas = CanvasAt(place);
  return canvas ? canvas->Top(place.x & 15, place.z & 15) : 0;
}

void MapCanvas::Plant(Native::TreeKind kind, int index, int x, int y, int z, int turns) {
  const uint8_t decor = Native::TreeDecor(kind);
  // Wood replaces what is there while leaves only fill air, so a tree's leaves spare trunks and
  // buildings nearby.
  for (const Native::TreeTemplate::Part& part : Native::TurnedTree(kind, index, turns).Parts) {
    const int px = x + part.X, py = y + part.Y, pz = z + part.Z;
    if (part.Cell == Native::TreeCell::Wood)
      Put(px, py, pz, BlockData(ItemId::Wood, decor));
    else if (part.Cell == Native::TreeCell::Leaves && IsAir(px, py, pz))
      Put(px, py, pz, BlockData(ItemId::Leaves, decor));
  }
}

// Unlike in Fill, the first corner must hold the lower numbers. Empty columns have a Top of 0 and
// drop out as long as `above` is not negative.
void MapCanvas::SnowOver(int x, int z, int toX, int toZ, int above) {
  for (int cx = x; cx <= toX; ++cx)
    for (int cz = z; cz <= toZ; ++cz) {
      const int top = Top(cx, cz);
      const ItemId id = Get(cx, top, cz).ItemId();
      if (top > above && id != ItemId::Air && id != ItemId::Ice && id != ItemId::Packed_Ice && Native::IsWhole(id))
        Put(cx, top + 1, cz, Native::BlockDatas::SnowBlockThin);
    }
}

void MapCanvas::Finish() {
  using enum KitloCore::Direction;
  Turns = 0;
  constexpr struct {
    KitloCore::Direction To;
    int X, Z;
  } SIDES[] = {{West, -1, 0}, {North, 0, 1}, {East, 1, 0}, {South, 0, -1}};
  for (const Vector3i place : _shaped) {
    const int x = place.x - _middle, z = place.z - _middle;
    const BlockData block = Get(x, place.y, z);
    // A place can be noted twice or overwritten since, so the block now there decides.
    if (!Native::TakesShape(block.ItemId())) continue;
    std::array<BlockData, 4> next;
    for (const auto& side : SIDES) next[size_t(side.To)] = Get(x + side.X, place.y, z + side.Z);
    // Written past Put, which would add to _shaped while this loop runs over it. The canvas is
    // there, because Put notes only places on the map.
    CanvasAt(place)->Put(place.x & 15, place.y, place.z & 15, Native::Joined(block, next));
  }
  _shaped.clear();
}

float HillsAt(int x, int z, int period, int seed) {
  const float scale = 1 / float(period);
  return Native::NoiseGenerate(float(x) * scale, 0, float(z) * scale, seed);
}

}  // namespace Qel::Quarvo
