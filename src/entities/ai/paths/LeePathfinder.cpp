#include "entities/ai/paths/LeePathfinder.h"

#include <algorithm>
#include <bitset>
#include <cmath>

#include "blocks/BlockBox.h"
#include "blocks/BlockTraitsTable.h"
#include "blocks/Is.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

PathGround::PathGround(const IWorld& world, const PathfindingSettings& settings) {
  const Vector3i a = settings.Start, b = settings.End;
  const Vector2i margin(MarginForStairs(a.x - b.x), MarginForStairs(a.z - b.z));
  const Vector2i min(std::min(a.x, b.x) - margin.x, std::min(a.z, b.z) - margin.z);
  const Vector2i max(std::max(a.x, b.x) + margin.x, std::max(a.z, b.z) + margin.z);
  _corner = {min.x & ~15, min.z & ~15};
  _columns[OUTSIDE].fill(Native::SectionCells::Uniform(BlockDatas::VoidBlock));
  for (unsigned i = 0; i < OUTSIDE; ++i) {
    const Vector2i corner = _corner + Vector2i(int(i / SIDE), int(i % SIDE)) * 16;
    const bool isNeeded = corner.x <= max.x && corner.z <= max.z;
    const Chunk* chunk = isNeeded ? world.GetChunk(Chunk2i(corner, settings.Dimension)) : nullptr;
    _columns[i] = chunk && chunk->Sections().HasCells() ? chunk->Sections().Cells : _columns[OUTSIDE];
  }
}

namespace LeePathfinder {
namespace {

constexpr int SAFE_HEIGHT = 3, HEIGHT = 128, ROW = 64, NOWHERE = -1;
constexpr int LARGEST_GRID = PathGround::LARGEST_GRID;
static_assert(LARGEST_GRID + 2 <= ROW);

class Walker {
 public:
  Walker(const PathfindingSettings& settings, const PathGround& ground)
      : _settings(settings), _ground(ground), _width(settings.Width / 2 * 2 + 1) {}

  // The height at which a creature stands after a step from one column, where it stands at height y, into another one.
  // NOWHERE: it cannot go there.
  int Enter(Vector2i from, Vector2i to, int y) const {
    const int top = _settings.IsFish ? y : y + _settings.StepUp;  // a swimmer does not jump over a rock
    for (int level = y; level <= top && (level == y || HasRoom(from, level)); ++level)
      if (int stand = StandAt(to, level); stand != NOWHERE)
        return stand <= y || IsLowStep(from, y, to, stand) ? stand : NOWHERE;
    return NOWHERE;
  }

  // Where a creature that is put there comes to rest. NOWHERE: it does not fit in.
  int StandAt(Vector2i at, int level) const {
    int stand = NOWHERE;
    for (int dx = -(_width / 2); dx <= _width / 2; ++dx)
      for (int dz = -(_width / 2); dz <= _width / 2; ++dz) {
        const int ground = FindGround(_ground.At(at.x + dx, at.z + dz), level);
        if (ground == NOWHERE) return NOWHERE;
        if (!dx && !dz) stand = ground;
      }
    return _settings.IsFish ? level : stand;
  }

 private:
  enum class Cell : uint8_t { Free, Thin, Wall };  // Thin: a carpet or plate, in which feet fit, but no head

  // Whether its head is free there after it has risen to that level; below, it was.
  bool HasRoom(Vector2i at, int level) const {
    const int head = level + _settings.Height - 1;
    for (int dx = -(_width / 2); dx <= _width / 2; ++dx)
      for (int dz = -(_width / 2); dz <= _width / 2; ++dz) {
        const PathGround::Pile pile = _ground.At(at.x + dx, at.z + dz);
        if (CellOf(pile[head], pile[head - 1]) != Cell::Free) return false;
      }
    return true;
  }

  // From a slab, or from the side of stairs, the next whole block is too high.
  bool IsLowStep(Vector2i from, int y, Vector2i to, int newY) const {
    constexpr float MORE = 0.25f;  // blocks; so much higher than its whole blocks it climbs
    return GroundAt(to, newY, from - to, 1) - GroundAt(from, y, to - from, 0.5f) <= float(_settings.StepUp) + MORE;
  }

  // The height of the ground where somebody stands, at that side of the column. `beside`: what counts of stairs at the
  // sides where one half is higher than the other.
  float GroundAt(Vector2i at, int y, Vector2i side, float beside) const {
    const PathGround::Pile pile = _ground.At(at.x, at.z);
    if (CellOf(pile[y], pile[y - 1]) == Cell::Free) --y;
    const BlockData block = pile[y];
    if (IsWholeCube(block)) return float(y + 1);
    if (!BlockHelper::IsStairs(block) && !BlockHelper::IsSlope(block)) return float(y) + block.GetBoundBox().Top();
    const Vector3i low = BlockHelper::GetVectorFromDirection(block.FaceDirection());
    if (Is::UpsideDown(block) || side == Vector2i(-low.x, -low.z)) return float(y + 1);
    return float(y) + (side == Vector2i(low.x, low.z) ? 0.5f : beside);
  }

  bool Burns(BlockData block) const {
    return block.ItemId() == ItemId::Flowing_Lava || (_settings.AvoidsFlames && block.ItemId() == ItemId::Fire);
  }

  // Where a body that is put there comes to rest. NOWHERE: it does not fit in, or would burn there.
  int FindGround(PathGround::Pile pile, int level) const {
    Cell feet = Cell::Free;
    for (int y = level + _settings.Height - 1; y >= level; --y) {
      const BlockData block = pile[y];
      if (_settings.IsFish && block.ItemId() != ItemId::Flowing_Water) return NOWHERE;
      feet = CellOf(block, pile[y - 1]);
      if (Burns(block) || feet == Cell::Wall || (feet == Cell::Thin && y > level)) return NOWHERE;
    }
    int ground = NOWHERE;
    for (int y = level;; --y) {
      if (feet == Cell::Thin) return ground == NOWHERE ? y : ground;  // whatever is below
      const BlockData below = pile[y - 1];
      if (Burns(below)) return NOWHERE;
      feet = CellOf(below, pile[y - 2]);
      const bool isGround = feet == Cell::Wall;
      if (ground == NOWHERE && (isGround || (feet == Cell::Free && BlockHelper::IsTrapdoor(below)))) ground = y;
      if (isGround) return ground;
    }
  }

  Cell CellOf(BlockData block, BlockData below) const {
    // Nearly all cells are whole cubes, or air above them: neither has a state that matters.
    if (IsWholeCube(block)) return Cell::Wall;
    if (block.ItemId() == ItemId::Air && (below.ItemId() == ItemId::Air || IsWholeCube(below))) return Cell::Free;
    bool isCollider;
    if (!BlockHelper::IsCustomCollider(block, below, isCollider, _settings.ExcludeList))
      isCollider = Traits()[block].Has(Native::BlockTraits::Collider) || Is::FenceWall(below.ItemId());
    if (!isCollider) return Cell::Free;
    const bool isThin = block.HeightRaw() < 16 && block.GetBoundBox().IsThin();
    return isThin && !BlockHelper::IsFence(below) ? Cell::Thin : Cell::Wall;  // on a fence it is as high as a block
  }

  static bool IsWholeCube(BlockData block) {
    return Traits()[block].Has(Native::BlockTraits::Cube | Native::BlockTraits::Collider);
  }

  const PathfindingSettings& _settings;
  const PathGround& _ground;
  const int _width;
};

uint8_t PenaltyAfter(int y, int newY, uint8_t penalty) {
  return uint8_t(penalty + std::max(0, y - newY - SAFE_HEIGHT));
}

class StraightWalk {
 public:
  StraightWalk(const PathfindingSettings& settings, const Walker& walker)
      : _settings(settings), _walker(walker), _y(settings.Start.y) {}

  bool IsPossible(int endY) {
    const Vector3i from = _settings.Start, way = _settings.End - from;
    const int dx = std::abs(way.x), dz = std::abs(way.z), sx = way.x < 0 ? -1 : 1, sz = way.z < 0 ? -1 : 1;
    // A diagonal is walked from corner to corner first, and then like any other line.
    if (way.x == way.z && way != Vector3i::Zero)
      for (int k = 0; k <= dz; ++k)
        if (!Step({from.x + k * sx, from.z + k * sz})) return false;
    const bool isAlongX = dz < dx;
    const float slope = isAlongX ? float(dz) / float(dx) : dz ? float(dx) / float(dz) : 0;
    float side = float(isAlongX ? from.z : from.x);
    for (int k = 0; k <= std::max(dx, dz); ++k, side += slope * float(isAlongX ? sz : sx)) {
      const int other = MathHelper::RoundToInt(side);
      if (!Step(isAlongX ? Vector2i(from.x + k * sx, other) : Vector2i(other, from.z + k * sz))) return false;
    }
    return _y == endY;
  }

 private:
  bool Step(Vector2i to) {
    const Vector2i from = std::exchange(_at, to);
    if (std::exchange(_isFirst, false)) return true;
    // Between two walls that meet at a corner nobody slips through.
    if (from.x != to.x && from.z != to.z && _walker.Enter(from, {to.x, from.z}, _y) == NOWHERE &&
        _walker.Enter(from, {from.x, to.z}, _y) == NOWHERE)
      return false;
    const int y = _walker.Enter(from, to, _y);
    if (y == NOWHERE) return false;
    _penalty = PenaltyAfter(std::exchange(_y, y), y, _penalty);
    return float(_penalty) <= _settings.MaxAllowedPenalty;
  }

  const PathfindingSettings& _settings;
  const Walker& _walker;
  Vector2i _at;
  int _y;
  uint8_t _penalty = 0;
  bool _isFirst = true;
};

// A wave over the columns, or over all floors of them. The first way that reaches one owns it: among equal ones the
// order of the sides decides. Only the second knows a way below a place where another one leads, but takes longer.
template <bool HAS_FLOORS>
Pathfinder::Path Expand(const PathfindingSettings& settings, const Walker& walker, int endY) {
  constexpr size_t MOST = LARGEST_GRID * LARGEST_GRID * (HAS_FLOORS ? 4 : 1);
  const Vector3i a = settings.Start, b = settings.End;
  auto marginOf = [](int way) { return HAS_FLOORS ? PathGround::MarginForStairs(way) : PathGround::MARGIN; };
  const int marginX = marginOf(a.x - b.x), marginZ = marginOf(a.z - b.z);
  const int minX = std::min(a.x, b.x) - marginX - 1, minZ = std::min(a.z, b.z) - marginZ - 1;
  const int width = std::abs(a.x - b.x) + 2 * marginX + 1, depth = std::abs(a.z - b.z) + 2 * marginZ + 1;
  auto cellOf = [&](Vector3i p) { return (p.x - minX) * ROW + p.z - minZ; };
  auto placeOf = [&](int cell) { return Vector2i(minX + cell / ROW, minZ + cell % ROW); };

  std::bitset<(LARGEST_GRID + 2) * ROW> isOpen;  // grid cells not visited yet; the border around the grid is closed
  for (int x = 1; x <= width; ++x)
    for (int z = 1; z <= depth; ++z) isOpen.set(size_t(x * ROW + z));
  std::bitset<HAS_FLOORS ? isOpen.size() * HEIGHT : 1> isKnown;  // floors that were visited; then cells stay open
  auto floorOf = [](int cell, int y) { return size_t(cell * HEIGHT + y); };

  struct Reached {
    uint16_t Cell, From;  // index on the grid; index in `reached`
    uint8_t Y, Penalty, Weight;
  };
  std::array<Reached, MOST> reached;
  size_t count = 0;
  const int goal = cellOf(b);
  const Reached* end = nullptr;
  auto add = [&](const Reached& cell) {
    reached[count] = cell;
    if constexpr (HAS_FLOORS)
      isKnown.set(floorOf(cell.Cell, cell.Y));
    else
      isOpen.reset(cell.Cell);
    if (cell.Cell == goal && (!HAS_FLOORS || cell.Y == endY)) end = &reached[count];
    ++count;
  };
  const auto limit = uint8_t(int(settings.MaxAllowedPenalty));
  add({uint16_t(cellOf(a)), 0, uint8_t(a.y), 0, 1});
  for (size_t i = 0; i < count && !end; ++i) {
    const Reached here = reached[i];
    if (here.Weight == 254) break;
    for (int side : {-ROW, 1, ROW, -1}) {
      const int cell = here.Cell + side;
      if (!isOpen[size_t(cell)]) continue;
      if (HAS_FLOORS && isKnown[floorOf(cell, here.Y)]) continue;  // a level step would lead there
      const int y = walker.Enter(placeOf(here.Cell), placeOf(cell), here.Y);
      if (y == NOWHERE || (HAS_FLOORS && isKnown[floorOf(cell, y)])) continue;
      const uint8_t penalty = PenaltyAfter(here.Y, y, here.Penalty);
      if (penalty > limit) continue;
      if (count == MOST) return {};
      add({uint16_t(cell), uint16_t(i), uint8_t(y), penalty, uint8_t(here.Weight + 1)});
      if (end) break;
    }
  }
  if (!end) return {};

  Pathfinder::Path path(end->Weight);
  for (size_t i = path.size(); i-- > 0; end = &reached[end->From])
    path[i] = {minX + end->Cell / ROW, end->Y, minZ + end->Cell % ROW};
  return path;
}

}  // namespace

Pathfinder::Path CalculatePath(const PathfindingSettings& settings, const PathGround& ground) {
  if ((settings.End - settings.Start).sqrMagnitude() > MAX_PATH_LENGTH_SQR) return {};
  if (settings.Start.y & ~(HEIGHT - 1)) return {};  // below the world, or above it
  const Walker walker(settings, ground);
  // A fish keeps its height while it swims, so it reaches no target at another one.
  if (settings.IsFish)
    return settings.Start.y == settings.End.y ? Expand<false>(settings, walker, 0) : Pathfinder::Path();
  const Vector2i column(settings.End.x, settings.End.z);
  int endY = walker.StandAt(column, settings.End.y);
  for (int other : {1, -1})  // on a slab its own cell was named, on a carpet the one above
    if (endY == NOWHERE) endY = walker.StandAt(column, settings.End.y + other);
  if (!settings.AvoidsFlames && StraightWalk(settings, walker).IsPossible(endY))
    return {settings.Start, {settings.End.x, endY, settings.End.z}};
  Pathfinder::Path way = Expand<false>(settings, walker, endY);
  if (endY == NOWHERE || (!way.empty() && way.back().y == endY)) return way;
  Pathfinder::Path other = Expand<true>(settings, walker, endY);
  return other.empty() ? way : other;  // below or above the goal is better than nothing
}

}  // namespace LeePathfinder
}  // namespace Qel::Quarvo
