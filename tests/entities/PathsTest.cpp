// Ways of creatures: the quick search on cells of the past against a plain one that reads the world step by step.
#include <gtest/gtest.h>

#include <cmath>
#include <map>
#include <set>
#include <tuple>

#include "blocks/BlockBox.h"
#include "engine/base/Random.h"
#include "entities/ai/paths/LeePathfinder.h"
#include "tests/support/TestWorld.h"
#include "world/BlockHelper.h"
#include "world/VoxelPtr.h"

namespace Qel::Quarvo {
namespace {

using Pathfinder::Path;

// Holds references only, so the world and the settings must outlive it. Find() is the entry: it
// settles the floor at the goal, tries the straight line, then spreads out in waves, and
// IsPassable() judges the steps of both. Its answers are compared point for point with those of
// LeePathfinder, so even the choice among equally short ways matters here.
struct PlainSearch {
  TestWorld& World;
  const PathfindingSettings& S;

  // The custom rule goes first and may overrule the block's own trait, also by the ExcludeList of
  // the settings. isCollider has a value to read only when the helper returns true.
  bool IsCollider(const VoxelPtr& cell) const {
    bool isCollider;
    if (BlockHelper::IsCustomCollider(cell, cell.BlockData(), isCollider, S.ExcludeList)) return isCollider;
    return cell.IsCollider();
  }
  // The top must be at most 3/16 of a block high. On a fence even a carpet is not thin, as the
  // fence below would lift the feet.
  bool IsThin(const VoxelPtr& cell) const {  // feet fit in
    const BlockData block = cell.BlockData();
    return IsCollider(cell) && block.GetBoundBox().Top() <= 3 / 16.0f &&
           !BlockHelper::IsFence(cell.GetDown().BlockData());
  }
  // Walks down from a free cell until lava or a collider decides. Lava met first bars the whole
  // column of air above it, while a floor over the lava makes the cell free again.
  bool IsBarred(VoxelPtr cell) const {  // a wall, or lava as the first block below
    if (IsCollider(cell)) return true;
    while (cell.BlockData().ItemId() != ItemId::Flowing_Lava) {
      cell.GoDown();
      if (cell.BlockData().ItemId() != ItemId::Flowing_Lava && IsCollider(cell)) return false;
    }
    return true;
  }
  // Enters the world at height 64 and moves one cell at a time, so a height outside the world is
  // reached by the same moves as one inside.
  VoxelPtr Cell(Vector3i p) const {
    VoxelPtr cell(World.World, DimensionType::Upper, {p.x, 64, p.z});
    for (int y = 64; y < p.y; ++y) cell.GoUp();
    for (int y = 64; y > p.y; --y) cell.GoDown();
    return cell;
  }
  // Tries to go from one cell to its neighbour, at the same level first and then higher by up to
  // StepUp. On success stand is the place of the feet after any fall. On failure stand may have
  // been changed already, so callers must not use it then. With from equal to to, it finds the
  // floor under a place.
  bool IsPassable(Vector3i from, Vector3i to, Vector3i& stand) const {
    // The footprint is made odd so that it has a middle cell: widths 2 and 3 both give 3, width 1
    // stays 1.
    const int width = S.Width / 2 * 2 + 1;
    for (int level = 0; level <= (S.IsFish ? 0 : S.StepUp); ++level) {
      bool isFree = true;
      for (int x = 0; x < width; ++x)
        for (int z = 0; z < width; ++z) {
          const Vector3i corner(x - width / 2, level, z - width / 2);
          // Before a step up the body must rise where it stands. With Height 2 and level 1 this
          // reads from.y + 2, the cell just above the head. A roof there also stops higher levels,
          // so the search gives up at once.
          if (level > 0 && IsCollider(Cell(from + corner + Vector3i(0, S.Height - 1, 0)))) return false;  // a low roof
          for (int y = 0; y < S.Height; ++y) {
            const VoxelPtr cell = Cell(to + corner + Vector3i(0, y, 0));
            if (S.IsFish && cell.BlockData().ItemId() != ItemId::Flowing_Water) isFree = false;
            // Only the lowest layer may hold something thin, since a thin block at the head is
            // still in the way.
            if (IsBarred(cell) && (y > 0 || !IsThin(cell))) isFree = false;
          }
        }
      if (!isFree) continue;
      stand = to + Vector3i(0, level, 0);
      // Feet rest inside a thin block, not on top of it, so a thin block below lets them sink one
      // cell more. A trapdoor holds them even where it is no collider. Only the middle column is
      // asked, whatever the width.
      const auto isHeld = [&](const VoxelPtr& cell) {
        const VoxelPtr below = cell.GetDown();
        return IsThin(cell) || (!IsThin(below) && (IsBarred(below) || BlockHelper::IsTrapdoor(below.BlockData())));
      };
      while (!S.IsFish && !isHeld(Cell(stand))) --stand.y;
      // Going level or down needs no further check. A climb is measured between true surfaces:
      // with StepUp 1, from a full block onto a carpet 3/16 high on the next block is 1.1875 and
      // passes, but from a surface at half a block to the top of the next full block is 1.5 and
      // fails.
      return stand.y <= from.y ||
             GroundAt(stand, from - to, 1) - GroundAt(from, to - from, 0.5f) <= float(S.StepUp) + 0.25f;
    }
    return false;
  }
  // A thin block around the feet is itself the ground, otherwise the block below is. Stairs are
  // 0.5 high on the side they face and 1 on the opposite one. For the other two sides the caller
  // chooses: IsPassable() takes 1 for the goal and 0.5 for the start, so stairs met from the side
  // count as the steeper climb.
  float GroundAt(Vector3i stand, Vector3i side, float beside) const {  // its height at that side
    VoxelPtr cell = Cell(stand);
    if (!IsCollider(cell)) cell.GoDown();
    const BlockData block = cell.BlockData();
    if (!BlockHelper::IsStairs(block)) return float(cell.LocalY()) + block.GetBoundBox().Top();
    const Vector3i low = BlockHelper::GetVectorFromDirection(block.FaceDirection());
    return float(cell.LocalY()) + (side == low ? 0.5f : side == -low ? 1 : beside);
  }

  // The cells all carry the height of the start; IsStraight() replaces it with the real heights as
  // it walks.
  std::vector<Vector3i> Line() const {
    const Vector3i a = S.Start, way = S.End - a;
    if (way == Vector3i::Zero) return {a};
    const int sx = way.x < 0 ? -1 : 1, sz = way.z < 0 ? -1 : 1;
    std::vector<Vector3i> line;
    if (way.x == way.z)
      for (int k = 0; k <= std::abs(way.z); ++k) line.push_back(a + Vector3i(k * sx, k * sz));
    // The longer axis moves one cell a step, the other by the slope, summed as a float and rounded
    // with halves to the even number. For a way of 4 by 2 from z = 0 the sums 0, 0.5, 1, 1.5, 2
    // give 0, 0, 1, 2, 2.
    if (std::abs(way.z) < std::abs(way.x)) {
      float z = float(a.z);
      for (int k = 0; k <= std::abs(way.x); ++k, z += std::abs(float(way.z) / float(way.x)) * float(sz))
        line.emplace_back(a.x + k * sx, a.y, int(std::nearbyint(z)));
    } else {
      float x = float(a.x);
      for (int k = 0; k <= std::abs(way.z); ++k, x += std::abs(float(way.x) / float(way.z)) * float(sx))
        line.emplace_back(int(std::nearbyint(x)), a.y, a.z + k * sz);
    }
    return line;
  }

  // Walks the line with real steps, each from the height where the last one ended, and also
  // demands that it ends on the floor endY, not on one above or below it.
  bool IsStraight(int endY) const {
    std::vector<Vector3i> line = Line();
    int penalty = 0;
    for (size_t i = 1; i < line.size(); ++i) {
      const Vector3i from = line[i - 1], sideways(line[i].x, from.y, from.z), ahead(from.x, from.y, line[i].z);
      Vector3i stand;
      // A diagonal step needs at least one of the two cells beside it to be passable, or it would
      // squeeze between two corners.
      if (sideways != from && ahead != from && !IsPassable(from, sideways, stand) && !IsPassable(from, ahead, stand))
        return false;
      line[i].y = from.y;
      // The goal is passed by value, so the standing place can be written over the same element,
      // where the next round reads it as its start.
      if (!IsPassable(from, line[i], line[i])) return false;
      // The first three blocks of a fall are free: a fall of 5 adds 2. The sum is kept over the
      // whole line.
      penalty += std::max(0, line[i - 1].y - line[i].y - 3);
      if (float(penalty) > S.MaxAllowedPenalty) return false;
    }
    return line.back().y == endY;
  }

  // An empty path means no way. A straight way is given by its two ends only, other ways cell by
  // cell.
  Path Find() const {
    // Compares squares: goals more than 32 blocks away are not searched for.
    if ((S.End - S.Start).sqrMagnitude() > 1024) return {};
    // A fish neither climbs nor sinks here, so the heights must match. The 0 has no effect, as
    // this spread ignores floors.
    if (S.IsFish) return S.Start.y == S.End.y ? Spread(false, 0) : Path();
    Vector3i end;
    const Vector3i below = S.End + Vector3i::Down;
    // If the goal has no place to stand, the cell below it is tried. Failing that, -1 marks the
    // floor as unknown, and any floor in the goal's column is then accepted from the first spread.
    if (!IsPassable(S.End, S.End, end) && !IsPassable(below, below, end)) end.y = -1;
    if (IsStraight(end.y)) return {S.Start, end};
    const Path way = Spread(false, end.y);
    if (end.y < 0 || (!way.empty() && way.back().y == end.y)) return way;
    // The first spread reached the wrong floor or nothing, so the search is repeated with floors
    // told apart. If that finds nothing, the way to the wrong floor is still better than none.
    const Path other = Spread(true, end.y);
    return other.empty() ? way : other;
  }
  // A breadth-first search whose waves hold all places the same number of steps away. Without
  // floors told apart a column is taken once, at the height it is first reached, so no way can
  // pass under a floor and later walk on it.
  Path Spread(bool tellsFloorsApart, int endY) const {
    struct Reached {
      Path Way;
      int Penalty = 0;
    };
    // With floors apart the span is about 46 blocks whatever the distance: a way of 16 gets 15 on
    // each side, one of 32 gets 7. The smaller search has 7 throughout.
    auto marginOf = [&](int way) { return tellsFloorsApart ? (46 - std::abs(way)) / 2 : 7; };
    const Vector2i margin(marginOf(S.End.x - S.Start.x), marginOf(S.End.z - S.Start.z));
    const Vector2i min(std::min(S.Start.x, S.End.x) - margin.x, std::min(S.Start.z, S.End.z) - margin.z);
    const Vector2i max(std::max(S.Start.x, S.End.x) + margin.x, std::max(S.Start.z, S.End.z) + margin.z);
    auto keyOf = [&](Vector3i p) { return std::tuple(p.x, tellsFloorsApart ? p.y : 0, p.z); };
    std::map<std::tuple<int, int, int>, Reached> reached = {{keyOf(S.Start), {{S.Start}}}};
    const auto goal = keyOf({S.End.x, endY, S.End.z});
    for (std::vector<Vector3i> wave = {S.Start}, next; !wave.empty() && !reached.contains(goal);
         wave = std::move(next), next.clear())
      for (Vector3i last : wave)
        for (Vector3i side : {Vector3i::Left, Vector3i::Forward, Vector3i::Right, Vector3i::Back}) {
          const Vector3i at = last + side;
          Vector3i stand;
          if (at.x < min.x || at.x > max.x || at.z < min.z || at.z > max.z || !IsPassable(last, at, stand)) continue;
          Reached step = reached[keyOf(last)];
          step.Penalty += std::max(0, last.y - stand.y - 3);
          // A place refused for its penalty is not marked, so a gentler way may still reach it
          // later.
          if (reached.contains(keyOf(stand)) || step.Penalty > int(S.MaxAllowedPenalty)) continue;
          step.Way.push_back(stand);
          reached[keyOf(stand)] = step;
          next.push_back(stand);
        }
    // If the goal was not reached, the lookup creates an empty entry, and thus an empty path.
    return reached[goal].Way;
  }
};

TEST(PathsTest, RoutesAreThoseOfAPlainSearch) {
  TestWorld world;
  Engine::Random random(7);
  // Repeated entries make a kind more frequent.
  const BlockData kinds[] = {BlockDatas::CobblestoneBlock,
                             BlockDatas::CobblestoneBlock,
                             BlockDatas::CobblestoneBlock,
                             BlockDatas::WaterBlock,
                             BlockDatas::WaterBlock,
                             BlockDatas::LavaBlock,
                             BlockData(ItemId::Oak_Fence, 0),
                             BlockData(ItemId::Oak_fence_gate, 0),
                             BlockData(ItemId::Oak_fence_gate, 0).WithAdditional(1),
                             BlockData(ItemId::Wooden_door, 0),
                             BlockData(ItemId::Wooden_Trapdoor, 0).WithAdditional(1),
                             BlockData(ItemId::Wooden_Trapdoor, 0).WithHeight(2).WithAdditional(2),
                             BlockData(ItemId::Carpet, 0).WithHeight(1),
                             BlockData(ItemId::Stone_Slab, 0).WithHeight(7),
                             BlockData(ItemId::Stone_Slab, 0).WithHeight(7),
                             BlockData(ItemId::Oak_Wood_Stairs, 0).WithFace(Direction::South),
                             BlockData(ItemId::Oak_Wood_Stairs, 0).WithFace(Direction::East),
                             BlockData(ItemId::Torch, 0)};
  auto place = [&] { return Vector3i(random.Next(-24, 25), 0, random.Next(-24, 25)); };
  int found = 0, straight = 0, none = 0, swum = 0, throughHouses = 0;
  // The world is not reset between grounds: each is built over the remains of the last.
  for (int ground = 0; ground < 40; ++ground) {
    // Makes hills and holes, with single blocks on and in them, and roofs.
    for (int i = 0; i < 60; ++i) {
      const Vector3i corner = place();
      const int width = random.Next(1, 9), depth = random.Next(1, 9), top = random.Next(1, 11);
      const BlockData kind = kinds[random.Next(int(std::size(kinds)))];
      const bool isRoof = random.Next(3) == 0;
      // With top 4, a hill is stone at 1 to 3, the kind at 4 and air up to 13, which also cuts
      // into older hills. A roof is stone at 4 and the kind at 5, and leaves what is below it
      // alone.
      for (int x = 0; x < width; ++x)
        for (int z = 0; z < depth; ++z)
          for (int y = isRoof ? top : 1; y < (isRoof ? top + 2 : 14); ++y)
            world.Set(corner + Vector3i(x, y, z), y < top + isRoof    ? BlockDatas::CobblestoneBlock
                                                  : y == top + isRoof ? kind
                                                                      : BlockDatas::AirBlock);
    }
    for (int i = 0; i < 100; ++i) {
      // Starts at a random height, climbs out of solid blocks and sinks to the next floor, so the
      // place may be under a roof as well as on it.
      auto stand = [&](Vector3i p) {
        const auto isCollider = [&](Vector3i at) { return Traits()[world.At(at)].Has(Native::BlockTraits::Collider); };
        for (p.y = random.Next(1, 15); p.y < 20 && isCollider(p);) ++p.y;
        while (!isCollider(p + Vector3i::Down)) --p.y;
        return p;
      };
      PathfindingSettings settings{.Start = stand(place())};
      settings.IsFish = world.Id(settings.Start) == ItemId::Flowing_Water;
      // Fish need a goal at the same height, which is more likely nearby.
      const int reach = settings.IsFish ? 5 : 18;
      settings.End = stand(settings.Start + Vector3i(random.Next(-reach, reach + 1), random.Next(-reach, reach + 1)));
      settings.Height = settings.IsFish ? 1 : random.Next(1, 4);
      settings.Width = random.Next(10) ? 1 : 2;
      settings.MaxAllowedPenalty = float(random.Next(3));
      if (random.Next(3) == 0) settings.ExcludeList = {ItemId::Wooden_door};
      const Path way = LeePathfinder::CalculatePath(settings, PathGround(world.World, settings));
      ASSERT_EQ(way, (PlainSearch{world, settings}.Find()))
          << settings.Start << " to " << settings.End << ", height " << settings.Height << ", width " << settings.Width;
      std::set<std::pair<int, int>> columns;
      for (const Vector3i p : way) columns.insert({p.x, p.z});
      // More points than columns means that a column was visited twice, which a spread that
      // ignores floors cannot give.
      throughHouses += columns.size() < way.size();
      // Fish are told apart before the length is looked at, since two points mean a straight line
      // only for walkers.
      ++(way.empty() ? none : settings.IsFish ? swum : way.size() == 2 ? straight : found);
    }
  }
  // Equal answers prove little if nearly all are of one kind, so each of the four must occur more
  // than 50 times in the 4000 searches.
  EXPECT_GT(std::min({found, straight, none, swum}), 50) << "the grounds are too easy or too hard";
  EXPECT_GT(throughHouses, 10) << "no way leads under a floor and onto it";
}

// The way leads from the South through a wall of the world, by a doorway two blocks high.
TEST(PathsTest, WhatIsThinIsNoObstacleInADoorway) {
  const BlockData air, carpet = BlockData(ItemId::Carpet, 0).WithHeight(1);
  const BlockData trapdoor = BlockData(ItemId::Wooden_Trapdoor, 0).WithHeight(2);
  // Cells not named are air. A closed doorway cannot be stepped over either: at Height 2 a step up
  // needs the cell above the door, which is wall.
  const struct {
    const char* Name;
    BlockData Feet, Head, Below = BlockDatas::DirtBlock;
    bool IsOpen;
  } CASES[] = {
      {.Name = "nothing", .IsOpen = true},
      {.Name = "a carpet", .Feet = carpet, .IsOpen = true},
      {.Name = "a plate", .Feet = BlockData(ItemId::Stone_Pressure_Plate, 0).WithHeight(2), .IsOpen = true},
      {.Name = "a hatch above a shaft", .Feet = trapdoor.WithAdditional(2), .Below = air, .IsOpen = true},
      {.Name = "a carpet on a fence", .Feet = carpet, .Below = BlockData(ItemId::Oak_Fence, 0), .IsOpen = false},
      {.Name = "a lantern", .Feet = BlockData(ItemId::Lantern, 0), .IsOpen = true},
      {.Name = "a lantern on a fence",
       .Feet = BlockData(ItemId::Lantern, 0),
       .Below = BlockData(ItemId::Oak_Fence, 0),
       .IsOpen = false},
      {.Name = "a high hatch before the feet", .Feet = trapdoor, .IsOpen = false},
      {.Name = "a low hatch before the head", .Head = trapdoor.WithAdditional(2), .IsOpen = false},
      {.Name = "a slab", .Feet = BlockData(ItemId::Stone_Slab, 0).WithHeight(7), .IsOpen = false},
  };
  const Vector3i door(0, TestWorld::GROUND + 1, 0);
  TestWorld world;
  // The wall spans the whole width searched: from 3 aside the margin is 21, which ends at x = 24,
  // the last block of the wall.
  for (int x = -24; x <= 24; ++x)
    for (int y = 0; y < 6; ++y) world.Set(door + Vector3i(x, y, 0), BlockDatas::CobblestoneBlock);
  // Digs the shaft once; the block set below the door covers it in the scenes that have a floor.
  for (int y = 2; y < TestWorld::GROUND; ++y) world.Set({0, y, 0}, air);
  for (const auto& scene : CASES) {
    world.Set(door + Vector3i::Down, scene.Below);
    world.Set(door, scene.Feet);
    world.Set(door + Vector3i::Up, scene.Head);
    // From 0 the straight line passes the door. From 3 it meets the wall at x = 1.5, rounded to 2,
    // so the way must be found by spreading.
    for (const int aside : {0, 3}) {
      const PathfindingSettings settings{
          .Start = door + Vector3i(aside, 0, -4), .End = door + Vector3i(0, 0, 4), .Height = 2};
      EXPECT_EQ(LeePathfinder::CalculatePath(settings, PathGround(world.World, settings)).empty(), !scene.IsOpen)
          << scene.Name << ", from " << aside;
    }
  }
}

TEST(PathsTest, TheStairsMayBeAtTheOtherEndOfALargeHouse) {
  const Vector3i stairs(16, TestWorld::GROUND + 1, 0);  // their foot
  TestWorld world;
  // The upper floor leaves a slot above the stairs, without which the head would hit it on the
  // climb.
  for (int x = -20; x < 20; ++x)
    for (int z = -3; z <= 3; ++z)
      if (x < stairs.x || z != stairs.z) world.Set({x, stairs.y + 3, z}, BlockDatas::CobblestoneBlock);
  // The last step, at x = 19, is level with the upper floor and leads onto it sideways.
  for (int i = 0; i < 4; ++i) world.Set(stairs + Vector3i(i, i, 0), BlockDatas::CobblestoneBlock);
  // With the goal 8 aside the margin is 19, so the search just reaches that last step at x = 19. A
  // margin of 7 would end before the stairs.
  for (const int aside : {0, 8}) {
    const PathfindingSettings settings{.Start = {0, stairs.y, 0}, .End = {-aside, stairs.y + 4, 0}, .Height = 2};
    const Path way = LeePathfinder::CalculatePath(settings, PathGround(world.World, settings));
    EXPECT_EQ(way.empty() ? Vector3i() : way.back(), settings.End) << aside;
  }
}

TEST(PathsTest, NoWayLeadsOutOfThePlaceBelowTheWorld) {
  TestWorld world;
  // One goal is as deep as the start, the other 12 blocks higher.
  for (const int end : {-5, 7}) {
    const PathfindingSettings settings{.Start = {0, -5, 0}, .End = {9, end, 0}};
    EXPECT_TRUE(LeePathfinder::CalculatePath(settings, PathGround(world.World, settings)).empty()) << end;
  }
}

TEST(PathsTest, AnAnswerReachesWhoStillWaitsForIt) {
  TestWorld world;
  const PathfindingSettings settings{.Start = {0, 7, 0}, .End = {9, 7, 0}};
  // Declared before the search, so that they outlive it: the callbacks hold references to them.
  Path kept, dropped;
  PathSearch search = Pathfinder::CalculatePathAsync(settings, world.World, [&](const Path& way) { dropped = way; });
  // The assignment replaces the handle of the first search, whose callback must then stay silent
  // although its answer would be the same.
  search = Pathfinder::CalculatePathAsync(settings, world.World, [&](const Path& way) { kept = way; });
  world.Frame(3);
  EXPECT_EQ(kept, (Path{settings.Start, settings.End}));
  EXPECT_TRUE(dropped.empty());
}

}  // namespace
}  // namespace Qel::Quarvo
