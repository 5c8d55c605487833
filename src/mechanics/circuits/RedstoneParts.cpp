/*
 * Stores the circuit parts of each column in an open-addressed hash table and ties neighbouring
 * parts and columns together by pointers. A lookup goes from world position to column and from
 * cell to slot; a step over a border uses the column's Around pointers instead of the map. Adding
 * a part creates its column on demand and sets the pointers in both directions, and removing one
 * clears those that lead to it. Its memory then stays out of use until Recycle.
 */
#include "mechanics/circuits/RedstoneParts.h"

#include <algorithm>

#include "helpers/values/Conversions.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"

namespace Qel::Quarvo {

using namespace RedstoneSides;

namespace {

// A column has 16 * 128 * 16 = 32768 cells, so no index of one reaches this mark of a free slot.
constexpr uint16_t NO_CELL = 0xFFFF;
constexpr size_t LEAST_SIZE = 16;

// The multiplication spreads cells that lie together: in a table of 16, cells 1, 2 and 3 go to
// slots 7, 15 and 6. The mask works only for sizes that are powers of two.
size_t Slot(int cell, size_t size) { return (uint32_t(cell) * 2654435769u >> 12) & (size - 1); }

void Insert(RedstoneColumn& column, RedstoneComponent& part) {
  const size_t size = column.Cells.size();
  size_t at = Slot(part.Cell, size);
  while (column.Cells[at] != NO_CELL) at = (at + 1) & (size - 1);
  column.Cells[at] = part.Cell;
  column.Parts[at] = &part;
}

void Resize(RedstoneColumn& column, size_t size) {
  const std::vector<RedstoneComponent*> before = std::move(column.Parts);
  column.Cells.assign(size, NO_CELL);
  column.Parts.assign(size, nullptr);
  for (RedstoneComponent* part : before)
    if (part) Insert(column, *part);
}

// Find stops at the first free slot, so a plain gap would hide parts stored behind it. The part
// must be in the table, or the first loop does not end.
void Erase(RedstoneColumn& column, const RedstoneComponent& part) {
  const size_t last = column.Cells.size() - 1;
  size_t hole = Slot(part.Cell, last + 1);
  while (column.Cells[hole] != part.Cell) hole = (hole + 1) & last;
  // Parts behind the hole in the hash table move up, as far as they may.
  for (size_t at = hole;;) {
    at = (at + 1) & last;
    if (column.Cells[at] == NO_CELL) break;
    const size_t home = Slot(column.Cells[at], last + 1);
    // A part stays if its home lies behind the hole. With 16 slots, a hole at 15 and a part at 1,
    // home 0 gives 1 < 2 and it stays; home 15 gives 2 < 2, which is false, and it moves.
    if (((at - home) & last) < ((at - hole) & last)) continue;
    column.Cells[hole] = column.Cells[at];
    column.Parts[hole] = column.Parts[at];
    hole = at;
  }
  column.Cells[hole] = NO_CELL;
  column.Parts[hole] = nullptr;
}

}  // namespace

RedstoneComponent* RedstoneColumn::Find(int cell) const {
  const size_t last = Cells.size() - 1;
  for (size_t at = Slot(cell, last + 1);; at = (at + 1) & last) {
    if (Cells[at] == cell) return Parts[at];
    if (Cells[at] == NO_CELL) return nullptr;
  }
}

RedstoneComponent* RedstoneColumn::Find(int x, int y, int z) const {
  if (y & ~127) return nullptr;
  // Steps from -16 to 31 are in reach: x = -1 gives index 0 in Around and x = 15 in that column.
  const RedstoneColumn* column = Around[(x >> 4) + 1][(z >> 4) + 1];
  return column ? column->Find(XyzToIndex(x & 15, y, z & 15)) : nullptr;
}

std::vector<RedstoneComponent*> RedstoneColumn::All() const {
  std::vector<RedstoneComponent*> all;
  all.reserve(size_t(Count));
  std::ranges::copy_if(Parts, std::back_inserter(all), [](const RedstoneComponent* part) { return part; });
  std::ranges::sort(all, {}, &RedstoneComponent::Cell);
  return all;
}

bool RedstoneColumn::MustRest(const RedstoneComponent& part) const {
  constexpr int REACH = 2;
  if (part.Kind == RedstoneKind::Opaque) return false;
  if (!State.HasLight) return true;
  const Vector3i p = ToV3i(int(part.Cell));
  for (int i = 0; State.Missing >> i; ++i) {
    if (!(State.Missing >> i & 1)) continue;
    const Vector2i step = Chunk::LINK_STEPS[i];
    // Only parts within two cells of the missing column rest: x of 0 or 1 for a step of -1, 14 or
    // 15 for +1. A diagonal step needs both axes to be near.
    if ((step.x == 0 || (step.x < 0 ? p.x < REACH : p.x >= 16 - REACH)) &&
        (step.z == 0 || (step.z < 0 ? p.z < REACH : p.z >= 16 - REACH)))
      return true;
  }
  return false;
}

RedstoneColumn* RedstoneParts::FindColumn(const Chunk2i& corner) const {
  if (_last && _last->Corner == corner) return _last;
  const auto found = _columns.find(corner);
  if (found != _columns.end()) _last = found->second.get();
  return found == _columns.end() ? nullptr : _last;
}

RedstoneComponent* RedstoneParts::Find(DimensionType dimension, Vector3i p) const {
  if (p.y & ~127) return nullptr;
  const RedstoneColumn* column = FindColumn(BlockHelper::WorldToChunk2iPosition(p, dimension));
  return column ? column->Find(XyzToIndex(BlockHelper::WorldToBlockArrayPos(p))) : nullptr;
}

std::vector<const RedstoneComponent*> RedstoneParts::GetAllRedstoneComponents() const {
  std::vector<const RedstoneComponent*> all;
  all.reserve(size_t(_count));
  ForEachColumn([&](const RedstoneColumn& column) { std::ranges::copy(column.All(), std::back_inserter(all)); });
  return all;
}

RedstoneColumn& RedstoneParts::TakeColumn(const Chunk2i& corner) {
  if (RedstoneColumn* known = FindColumn(corner)) return *known;
  RedstoneColumn& column = *(_columns[corner] = std::make_unique<RedstoneColumn>());
  column.Corner = corner;
  Resize(column, LEAST_SIZE);
  // The map holds the new column already, so the middle step finds it and sets its pointer to
  // itself.
  for (int x = 0; x < 3; ++x)
    for (int z = 0; z < 3; ++z)
      if (RedstoneColumn* near = FindColumn({corner.Pos + Vector2i((x - 1) * 16, (z - 1) * 16), corner.Dimension})) {
        column.Around[x][z] = near;
        near->Around[2 - x][2 - z] = &column;
      }
  return column;
}

RedstoneComponent& RedstoneParts::Add(DimensionType dimension, Vector3i p) {
  RedstoneColumn& column = TakeColumn(BlockHelper::WorldToChunk2iPosition(p, dimension));
  if (_free.empty()) _free.push_back(&_memory.emplace_back());
  RedstoneComponent& part = *_free.back();
  _free.pop_back();
  part = {};
  part.Column = &column;
  part.WorldPos = p;
  const Vector3i local = BlockHelper::WorldToBlockArrayPos(p);
  part.Cell = uint16_t(XyzToIndex(local));
  // In a table of 16 the ninth part makes 18 > 16 and doubles it to 32. Half of the slots stay
  // free, so searches end.
  if (size_t(++column.Count) * 2 > column.Cells.size()) Resize(column, column.Cells.size() * 2);
  Insert(column, part);
  for (int side = 0; side < RedstoneComponent::SIDES; ++side) {
    const Vector3i near = local + STEPS[side];
    part.Near[side] = column.Find(near.x, near.y, near.z);
    if (part.Near[side]) part.Near[side]->Near[OPPOSITE[side]] = &part;
  }
  ++_count;
  return part;
}

void RedstoneParts::Remove(RedstoneComponent& part) {
  RedstoneColumn& column = *part.Column;
  for (int side = 0; side < RedstoneComponent::SIDES; ++side)
    if (part.Near[side]) part.Near[side]->Near[OPPOSITE[side]] = nullptr;
  Erase(column, part);
  part.Kind = RedstoneKind::None;
  part.Column = nullptr;
  _removed.push_back(&part);
  --_count;
  if (--column.Count > 0) return;
  for (int x = 0; x < 3; ++x)
    for (int z = 0; z < 3; ++z)
      if (column.Around[x][z]) column.Around[x][z]->Around[2 - x][2 - z] = nullptr;
  // Otherwise FindColumn would compare with a destroyed column.
  _last = nullptr;
  // The key is copied, since the original lies in the column that this destroys.
  _columns.erase(Chunk2i(column.Corner));
}

void RedstoneParts::Recycle() {
  _free.insert(_free.end(), _removed.begin(), _removed.end());
  _removed.clear();
}

}  // namespace Qel::Quarvo
