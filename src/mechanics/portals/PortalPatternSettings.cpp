#include "mechanics/portals/PortalPatternSettings.h"

#include <algorithm>
#include <array>
#include <set>
#include <tuple>

#include "blocks/Block.h"
#include "blocks/BlockBox.h"
#include "blocks/Is.h"
#include "core/DebugQel.h"
#include "mechanics/portals/OpenGround.h"
#include "mechanics/portals/PortalManager.h"
#include "native/terrain/Underworld.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IBuildManager.h"
#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

constexpr int LEAST_WIDTH = 4, LEAST_HEIGHT = 5, MOST = 23, MOST_BUILT = 6;  // with the frame
constexpr int HIGHEST_FLOOR = 123, LOWEST_FLOOR = 6;
constexpr int FARTHEST_EXIT = 13;  // blocks from the wanted place; eight times as many must lead home to the entrance

// 0, step, -step, 2 * step ... as long as the number is below `max`.
std::vector<int> SymetricEnumerable(int max, int step) {
  std::vector<int> numbers{0};
  for (int i = step; i < max; i += step) {
    numbers.push_back(i);
    numbers.push_back(-i);
  }
  return numbers;
}

enum Side { Low, High, Up, Down };
constexpr uint8_t Bits(Side a) { return uint8_t(1 << a); }
constexpr uint8_t Bits(Side a, Side b) { return uint8_t(1 << a | 1 << b); }

}  // namespace

// The walk around the inside of a frame: up at its low end, over to the high end, down, and back along the floor. A
// cell is in a corner or on a side; there it has obsidian on the named sides, and none where it goes on.
struct PortalPatternSettings::Rim {
  struct Pattern {
    Side Next;
    uint8_t Frame;  // a bit per side
  };
  static constexpr std::array<Pattern, 8> PATH = {{{Up, Bits(Low, Down)},
                                                   {Up, Bits(Low)},
                                                   {High, Bits(Up, Low)},
                                                   {High, Bits(Up)},
                                                   {Down, Bits(Up, High)},
                                                   {Down, Bits(High)},
                                                   {Low, Bits(Down, High)},
                                                   {Low, Bits(Down)}}};
  static Vector3i Step(const PortalPatternSettings& portal, Side side) {
    switch (side) {
      case Low:
        return -portal._along;
      case High:
        return portal._along;
      case Up:
        return Vector3i::Up;
      case Down:
        return Vector3i::Down;
    }
    return {};
  }
  // The obsidian beside a cell, if it fits the pattern.
  static std::optional<Cells> Match(const PortalPatternSettings& portal, Vector3i pos, int pattern) {
    if (portal.IsFrame(pos)) return {};
    Cells frame;
    for (Side side : {Low, High, Up, Down}) {
      const Vector3i beside = pos + Step(portal, side);
      const bool isFrame = portal.IsFrame(beside);
      if (isFrame != bool(PATH[size_t(pattern)].Frame >> side & 1)) return {};
      if (isFrame) frame.push_back(beside);
    }
    return frame;
  }
};

// --- Finding

bool PortalPatternSettings::IsFrame(Vector3i pos) const {
  return IsFrame(_manager.GetBlockData(_dimension, pos).ItemId());
}

std::optional<PortalPatternSettings::Frame> PortalPatternSettings::FindPortalFrame(Vector3i pos) {
  while (!Rim::Match(*this, pos, _currentPatternIndex))
    if (!SelectNextPattern()) return {};
  Frame found;
  const std::optional<PortalCorners> corners = GetCorners(pos, found.Blocks);
  if (!corners || !ValidateCorners(*corners)) return {};
  found.PortalPosition = CalculatePortalPosition();
  return found;
}

bool PortalPatternSettings::SelectNextPattern() {
  if (_currentPatternIndex + 1 == int(Rim::PATH.size())) return false;
  ++_currentPatternIndex;
  return true;
}

std::optional<PortalCorners> PortalPatternSettings::GetCorners(Vector3i pos, Cells& frame) const {
  int pattern = _currentPatternIndex;
  PortalCorners corners(4, Vector3i::Undefined);
  const auto add = [&](const std::optional<Cells>& blocks) {
    if (blocks) frame.insert(frame.end(), blocks->begin(), blocks->end());
  };
  for (int turns = 0, steps = 0; turns <= 8 && steps < 8 * MOST;) {
    if (const auto blocks = Rim::Match(*this, pos, pattern)) {
      add(blocks);
      if (pattern % 2 == 0) corners[size_t(pattern / 2)] = pos;
      pos += Rim::Step(*this, Rim::PATH[size_t(pattern)].Next);
      ++steps;
      continue;
    }
    pattern = (pattern + 1) % 8;
    const auto blocks = Rim::Match(*this, pos, pattern);
    if (!blocks && pattern % 2 == 0) return {};
    add(blocks);
    ++turns;
  }
  return std::ranges::count(corners, Vector3i::Undefined) ? std::nullopt : std::optional(corners);
}

bool PortalPatternSettings::ValidateCorners(const PortalCorners& corners) {
  if (corners.size() != 4) return false;
  const Vector3i size = CalculatePortalSize(corners);
  const bool isFlat = std::ranges::all_of(corners, [&](Vector3i c) { return DepthOf(c) == DepthOf(corners[0]); });
  if (!isFlat || size != CorrectPortalSize(size, false)) return false;
  Corners = corners;
  return true;
}

bool PortalPatternSettings::CheckIfEmptyInside() const {
  return std::ranges::all_of(InnerBlocksPositionEnumerable(), [&](Vector3i pos) {
    const BlockData block = _manager.GetBlockData(_dimension, pos);
    return !block.IsBlueprint() && IsEmpty(block.ItemId());
  });
}

bool PortalPatternSettings::CheckIfFrameOutside() const {
  return std::ranges::all_of(ExpectedOuterFrameBlocksPositionEnumerable(), [&](Vector3i pos) { return IsFrame(pos); });
}

bool PortalPatternSettings::HasTwin() const {
  const Cells inside = InnerBlocksPositionEnumerable(), outside = ExpectedOuterFrameBlocksPositionEnumerable();
  return std::ranges::any_of(std::array{_across, -_across}, [&](Vector3i way) {
    const auto isFrame = [&](Vector3i pos) { return IsFrame(pos + way); };
    const auto isEmpty = [&](Vector3i pos) { return IsEmpty(_manager.GetBlockData(_dimension, pos + way).ItemId()); };
    return std::ranges::all_of(outside, isFrame) && std::ranges::all_of(inside, isEmpty);
  });
}

// --- Sizes

Vector3i PortalPatternSettings::CalculatePortalSize(const PortalCorners& corners) const {
  return At(WidthOf(corners[2]) - WidthOf(corners[1]) + 3, corners[1].y - corners[0].y + 3, 1);
}

Vector3i PortalPatternSettings::CalculateInnerPortalSize(Vector3i portalSize) const { return portalSize - At(2, 2, 0); }

Vector3i PortalPatternSettings::CorrectPortalSize(Vector3i portalSize, bool isOutput) const {
  const int most = isOutput ? MOST_BUILT : MOST;
  return At(std::clamp(WidthOf(portalSize), LEAST_WIDTH, most), std::clamp(portalSize.y, LEAST_HEIGHT, most), 1);
}

// --- Cells

Vector3i PortalPatternSettings::At(int width, int height, int depth) const {
  return IsDirrectionX() ? Vector3i(width, height, depth) : Vector3i(depth, height, width);
}

PortalPatternSettings::Cells PortalPatternSettings::InnerBlocksPositionEnumerable() const {
  Cells cells;
  for (int w = WidthOf(Corners[1]); w <= WidthOf(Corners[2]); ++w)
    for (int y = Corners[0].y; y <= Corners[1].y; ++y) cells.push_back(At(w, y, DepthOf(Corners[0])));
  return cells;
}

PortalPatternSettings::Cells PortalPatternSettings::ExpectedOuterFrameBlocksPositionEnumerable() const {
  Cells cells;
  const int low = WidthOf(Corners[1]), high = WidthOf(Corners[2]), bottom = Corners[0].y, top = Corners[1].y;
  for (int w = low - 1; w <= high + 1; ++w)
    for (int y = bottom - 1; y <= top + 1; ++y) {
      const bool isSide = w < low || w > high, isEnd = y < bottom || y > top;
      if (isSide != isEnd) cells.push_back(At(w, y, DepthOf(Corners[0])));
    }
  return cells;
}

PortalPatternSettings::Cells PortalPatternSettings::FrameBlocksPositionEnumerable() const {
  Cells cells;
  const int low = WidthOf(Corners[1]), high = WidthOf(Corners[2]), bottom = Corners[0].y, top = Corners[1].y;
  const int middle = DepthOf(Corners[0]);
  for (int w = low - 1; w <= high + 1; ++w)
    for (int y = bottom - 2; y <= top + 1; ++y) {
      const bool isFloor = y == bottom - 2, isRim = y == bottom - 1 || y > top || w < low || w > high;
      for (int depth = middle - 2; depth <= middle + 2; ++depth)
        if (isFloor || (isRim && depth == middle)) cells.push_back(At(w, y, depth));
    }
  return cells;
}

PortalPatternSettings::Cells PortalPatternSettings::SpaceGapForFrameEnumerable() const {
  Cells cells;
  const int middle = DepthOf(Corners[0]);
  for (int w = WidthOf(Corners[1]) - 1; w <= WidthOf(Corners[2]) + 1; ++w)
    for (int y = Corners[0].y - 1; y <= Corners[1].y + 1; ++y)
      for (int depth = middle - 2; depth <= middle + 2; ++depth)
        if (depth != middle) cells.push_back(At(w, y, depth));
  return cells;
}

// Places beside a portal where players may arrive, the lowest first.
PortalPatternSettings::Cells PortalPatternSettings::PossiblePlayerPositionEnumerable() const {
  Cells cells;
  const int middle = DepthOf(Corners[0]);
  for (int y = Corners[0].y - 1; y <= Corners[1].y + 1; ++y)
    for (int depth = middle - 2; depth <= middle + 2; ++depth)
      for (int w = WidthOf(Corners[1]) - 1; w <= WidthOf(Corners[2]) + 1 && depth != middle; ++w)
        cells.push_back(At(w, y, depth));
  return cells;
}

Vector3i PortalPatternSettings::CalculatePortalPosition() const {
  return (Corners[0] + Corners[3]) * 0.5f + Vector3i::Down;
}

// --- Places of arrival

// What covers a floor ends low, as snow and carpets do.
bool PortalPatternSettings::IsPlayerPositionValid(Vector3i pos, Footing footing) const {
  using enum KitloCore::ItemId;
  const auto block = [&](Vector3i at) { return _manager.GetBlockData(_dimension, at); };
  const BlockData ground = block(pos + Vector3i::Down), feet = block(pos);
  const bool isLow = !feet.Block().IsCollider() || feet.GetBoundBox().Top() <= 0.5f;
  const bool isCovered = footing != Footing::Bare && isLow && !Is::Liquid(feet.ItemId()) &&
                         !Is::OneOf<Void, Fire, Campfire, Cobweb, Portal>(feet.ItemId());
  const bool isFloor = ground.Block().IsCube() ||
                       (footing == Footing::Low && (Is::Slab(ground.ItemId()) || Is::Stairs(ground.ItemId())));
  return IsPlayerPositionBodyValid(block(pos + Vector3i::Up).ItemId()) &&
         (isCovered || IsPlayerPositionBodyValid(feet.ItemId())) && isFloor && ground.Block().IsCollider() &&
         !Is::OneOf<Magma_Block, Cactus>(ground.ItemId());
}

// Whether neither lava nor a deep drop is beside who stands there.
bool PortalPatternSettings::IsPlayerPositionSafe(Vector3i pos) const {
  constexpr int DEEPEST = 3;
  const auto isSafe = [&](Vector3i beside) {
    for (int y = 1; y >= -1 - DEEPEST; --y) {
      const BlockData block = _manager.GetBlockData(_dimension, beside + Vector3i(0, y, 0));
      if (block.ItemId() == ItemId::Flowing_Lava) return false;
      if (y <= 0 && (block.Block().IsCollider() || Is::Liquid(block.ItemId()))) return true;
    }
    return false;
  };
  for (int x = -1; x <= 1; ++x)
    for (int z = -1; z <= 1; ++z)
      if ((x != 0 || z != 0) && !isSafe(pos + Vector3i(x, 0, z))) return false;
  return true;
}

// How many blocks are free before the eyes of who stands there and looks away from the gate.
int PortalPatternSettings::ViewFrom(Vector3i pos) const {
  constexpr int FAR = 8;
  const Vector3i away = DepthOf(pos) > DepthOf(Corners[0]) ? _across : -_across;
  const auto isFree = [&](int distance) {
    return !_manager.GetBlockData(_dimension, pos + Vector3i::Up + away * distance).Block().IsCollider();
  };
  int free = 0;
  while (free < FAR && isFree(free + 1)) ++free;
  return free;
}

// The nearest safe place to the middle of the gate; of two that are equally near, the one that looks out on more land,
// and then the northern one. Without a safe one, the player stands in the first that carries him.
Vector3i PortalPatternSettings::CalucatePlayerPosition() const {
  const auto rank = [this, twice = Corners[0] + Corners[3]](Vector3i pos) {
    const bool isNorthern = IsDirrectionX() && pos.z > Corners[0].z;
    return std::tuple(Vector3i::SqrDistance(pos * 2, twice), -ViewFrom(pos), !isNorthern);
  };
  for (const bool mustBeSafe : {true, false})
    for (const Footing footing : {Footing::Bare, Footing::Covered, Footing::Low}) {
      Cells places = PossiblePlayerPositionEnumerable();
      std::erase_if(places, [&](Vector3i pos) {
        return !IsPlayerPositionValid(pos, footing) || (mustBeSafe && !IsPlayerPositionSafe(pos));
      });
      if (!places.empty()) return mustBeSafe ? *std::ranges::min_element(places, {}, rank) : places.front();
    }
  return GetDefaultPlayerPos(CalculatePortalPosition());
}

Vector3i PortalPatternSettings::GetDefaultPlayerPos(Vector3i portalPos) const {
  return portalPos + _across * 2 + Vector3i::Down;
}

// --- Building

// Blocks that hold things spill them before they give way.
void PortalPatternSettings::PlaceBlocks(ItemId itemId, const Cells& cells, EvolvedBlocks& updated,
                                        const Condition& condition) {
  IServiceLocator& container = _manager.Container();
  const BlockData now(itemId, 0);
  for (const Vector3i& pos : cells) {
    const BlockDataPosition place = container.World()->GetBlockDataPosition(_dimension, pos);
    if (!place.Chunk || (condition && !condition(place.BlockData().ItemId()))) continue;
    if (const ItemId id = place.BlockData().ItemId();
        container.TileEntityManager() && container.TileEntityManager()->GetTileEntityManager(id))
      container.GeneralBuildManager()->ProcessDestroy(place, nullptr, true, updated, true, true);
    const BlockData old = place.BlockData();
    if (old == now) continue;
    place.SetBlock(now, true, false);
    IWorld::AddUpdatedBlock(updated, *place.Chunk, pos, old, now);
  }
}

void PortalPatternSettings::PlaceInnerBlocks(ItemId itemId, EvolvedBlocks& updated, const Condition& condition) {
  PlaceBlocks(itemId, InnerBlocksPositionEnumerable(), updated, condition);
}
void PortalPatternSettings::PlaceFrame(EvolvedBlocks& updated) {
  PlaceBlocks(ItemId::Obsidian, FrameBlocksPositionEnumerable(), updated, {});
}
void PortalPatternSettings::PlaceSpaceGapForFrame(EvolvedBlocks& updated) {
  PlaceBlocks(ItemId::Air, SpaceGapForFrameEnumerable(), updated, {});
}

// --- Room for an exit

bool PortalPatternSettings::IsBlockForPortalCouldBePlaced(BlockData block) {
  return !Is::Liquid(block.ItemId()) && !block.Block().IsCollider();
}

// The inside's high end stands on the block above `pos`.
PortalCorners PortalPatternSettings::PositionToCorners(Vector3i pos) const {
  const Vector3i inner = CalculateInnerPortalSize(PortalSize), high = pos + Vector3i::Up;
  const Vector3i low = high - _along * (WidthOf(inner) - 1), rise = Vector3i::Up * (inner.y - 1);
  return {low, low + rise, high + rise, high};
}

void PortalPatternSettings::FindSpaceForPortal(const PortalData& inPortal, Vector3i worldPos) {
  const bool isKnown = ValidateCorners(inPortal.Corners);
  PortalSize = CorrectPortalSize(isKnown ? CalculatePortalSize(Corners) : Vector3i::Zero, true);

  Vector3i floor = worldPos;
  const Chunk* chunk = _manager.Container().World()->GetChunk(_dimension, worldPos);
  if (!chunk) Core::DebugQel::Log("FindSpaceForPortal: chunk == null");
  if (chunk)
    if (const auto local = FindRoom(*chunk, worldPos)) floor = *local + chunk->WorldPos().Pos;
  Corners = PositionToCorners(floor);
  PortalPosition = CalculatePortalPosition();
  PlayerPosition = chunk ? CalucatePlayerPosition() : GetDefaultPlayerPos(PortalPosition);
}

// The height at which the search for room begins: right above the land or the water there. Counted from the liquid
// alone, exits lay in the deepest caves of dry land, and below the bottom of the sea. The lower dimension has a roof
// instead.
int PortalPatternSettings::StartHeight(const Chunk& chunk, int x, int z) const {
  const int liquid = chunk.GetLiquidHeight(x, z);
  if (_dimension == DimensionType::Nether) return std::max(liquid, Native::LAVA_SEA_LEVEL);
  const auto isOfTree = [](BlockData block) { return block.ItemId() == ItemId::Wood || block.Block().IsTransparent(); };
  int ground = chunk.GetHeight(x, z);
  while (ground > 0 && isOfTree(chunk.GetBlock(x, ground, z))) --ground;
  return std::max(liquid, ground) + 1;
}

// Inside one column: first where a frame would stand on something, from the start height outwards, then in its middle,
// at whatever height is not all water. In the lower dimension, with its sea of lava, land from which one can walk on
// comes first, then other places that lead on, then islands, and only then ledges and the sea.
std::optional<Vector3i> PortalPatternSettings::FindRoom(const Chunk& chunk, Vector3i worldPos) {
  std::set<std::tuple<int, int, int>> seen;
  Cells box, bottom;  // of a frame and the room around it, seen from the cell under it
  for (int depth : {0, 1, -1, 2, -2}) {
    Corners = PositionToCorners(_across * depth);
    for (const Cells& part : {FrameBlocksPositionEnumerable(), InnerBlocksPositionEnumerable()})
      for (const Vector3i& cell : part)
        if (seen.emplace(cell.x, cell.y, cell.z).second) {
          box.push_back(cell);
          if (cell.y == 0) bottom.push_back(cell);
        }
  }
  std::vector<std::pair<Vector3i, Vector3i>> ways;  // ways off its floor: the first cell, and the step to the next
  for (const Vector3i& cell : bottom)
    for (const Vector3i& side : Vector3i::Directions4)
      if (const Vector3i next = cell + side; !seen.contains({next.x, next.y, next.z})) ways.emplace_back(next, side);
  const Vector3i origin(chunk.WorldPos().Pos.x, 0, chunk.WorldPos().Pos.z);
  const OpenGround::Read read = [&](Vector3i local) { return _manager.GetBlockData(_dimension, origin + local); };
  const auto stands = [&](Vector3i at) {  // the frame may reach over the border of the column
    return std::ranges::any_of(
        bottom, [&](Vector3i cell) { return !IsBlockForPortalCouldBePlaced(read(at + cell + Vector3i::Down)); });
  };
  const auto isOnLand = [&](Vector3i at) {  // one block lower will do, as heights are tried in steps of two
    const auto firm = std::ranges::count_if(bottom, [&](Vector3i cell) {
      const Vector3i below = at + cell + Vector3i::Down;
      return read(below).Block().IsCollider() || read(below + Vector3i::Down).Block().IsCollider();
    });
    return size_t(firm) * 4 >= bottom.size() * 3;
  };
  const bool isLower = _dimension == DimensionType::Nether;
  std::optional<OpenGround> open;
  if (isLower) open.emplace(read, HIGHEST_FLOOR);
  const auto leadsOn = [&](Vector3i at) {  // level ways only: building the portal blasts slopes away
    return std::ranges::any_of(ways, [&](const auto& way) {
      const auto isOpen = [&](int steps) {
        const Vector3i cell = at + way.first + way.second * steps;
        return open->Has(cell) || open->Has(cell + Vector3i::Down);
      };
      return isOpen(0) && isOpen(1) && isOpen(2);
    });
  };
  constexpr int BEST = 4;
  const auto worth = [&](Vector3i at) {
    if (!isLower) return stands(at) ? BEST : 0;
    const int ground = 2 * leadsOn(at) + isOnLand(at);
    return ground ? 1 + ground : int(stands(at));
  };

  const int start = StartHeight(chunk, worldPos.x & 15, worldPos.z & 15);
  const Vector3i size = PortalSize;
  const auto isInside = [&](int place, int width) { return isLower || (place > width / 2 && place < 15 - width / 2); };
  const auto places = [&](int width) {  // closer in the lower dimension, where a column's only land may lie at its edge
    return isLower ? SymetricEnumerable(8, 2) : SymetricEnumerable((16 - width) / 2, width);
  };
  const auto isNear = [&](Vector3i at) {
    const int x = at.x - (worldPos.x & 15), z = at.z - (worldPos.z & 15);
    return !isLower || x * x + z * z <= FARTHEST_EXIT * FARTHEST_EXIT;
  };
  std::optional<Vector3i> found;
  int most = 0;
  for (int y : SymetricEnumerable(HIGHEST_FLOOR, 2)) {
    const int height = start + y;
    if (height < LOWEST_FLOOR || height >= HIGHEST_FLOOR - size.y) continue;
    for (int x : places(size.x))
      for (int z : places(size.z)) {
        const Vector3i at(8 + x, height, 8 + z);
        if (!isInside(at.x, size.x) || !isInside(at.z, size.z) || !isNear(at) ||
            !IsBlockForPortalCouldBePlaced(chunk.GetBlock(at)))
          continue;
        if (const int here = worth(at); here > most) most = here, found = at;
        if (most == BEST) return found;
      }
  }
  if (found) return found;
  for (int y : SymetricEnumerable(HIGHEST_FLOOR, 2)) {
    const Vector3i at(8, start + y, 8);
    if (at.y < LOWEST_FLOOR || at.y >= HIGHEST_FLOOR - size.y) continue;
    const bool isAllLiquid =
        std::ranges::all_of(box, [&](Vector3i cell) { return Is::Liquid(read(at + cell).ItemId()); });
    if (!isAllLiquid && stands(at)) return at;
  }
  return {};
}

}  // namespace Qel::Quarvo
