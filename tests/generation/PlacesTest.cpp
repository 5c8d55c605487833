#include "native/places/Places.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <set>

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "building/placing/NeighbourShapes.h"
#include "generation/population/NewLand.h"
#include "tests/support/TestWorld.h"
#include "world/EvolvedBlocks.h"

namespace Qel::Quarvo {
namespace {

using Native::Mark;
using Native::Plan;
using Native::Site;
using Native::SiteKind;

constexpr int FAR = 4000;

// New land around a place.
class Land {
 public:
  Land(const Native::TerrainOptions& options, SiteKind kind, Vector3i from)
      : _terrain(options),
        _places(options),
        Dimension(kind == SiteKind::NetherBridge ? DimensionType::Nether : DimensionType::Upper) {
    if (auto site = _places.Where().Nearest(kind, from.x, from.z, FAR)) Plan = _places.PlanOf(*site);
  }

  BlockData At(Vector3i p) {
    if (p.y < 0 || p.y >= Native::COLUMN_HEIGHT) return {};
    const Vector2i corner(p.x & ~15, p.z & ~15);
    auto found = _columns.find({corner.x, corner.z});
    if (found == _columns.end())
      found = _columns.emplace(std::pair(corner.x, corner.z), _terrain.Provide(Dimension, corner.x, corner.z)).first;
    return found->second.Cells[size_t(p.y >> 4)][Native::CellIndex(p.x & 15, p.y & 15, p.z & 15)];
  }

  std::shared_ptr<const Native::Plan> Plan;

 private:
  Native::Terrain _terrain;
  Native::Places _places;
  std::map<std::pair<int, int>, Native::GeneratedColumn> _columns;

 public:
  const DimensionType Dimension;
};

// Where a body two cells high gets on foot: steps and jumps of one block, falls of three, doors and ladders.
std::set<std::tuple<int, int, int>> Walk(Land& land, Vector3i start, int reach) {
  auto isFree = [&](Vector3i p) {
    const BlockData block = land.At(p);
    const ItemId id = block.ItemId();
    return !block.Block().IsCollider() || Is::DoorType(id) || id == ItemId::Carpet || id == ItemId::Snow ||
           Is::PressurePlate(id);
  };
  auto isLadder = [&](Vector3i p) { return land.At(p).ItemId() == ItemId::Ladder; };
  auto mayStand = [&](Vector3i p) {
    return isFree(p) && isFree(p + Vector3i::Up) && (!isFree(p + Vector3i::Down) || isLadder(p));
  };
  std::set<std::tuple<int, int, int>> seen;
  std::vector<Vector3i> open;
  auto visit = [&](Vector3i p) {
    if (std::max(std::abs(p.x - start.x), std::abs(p.z - start.z)) > reach || !mayStand(p)) return;
    if (seen.insert({p.x, p.y, p.z}).second) open.push_back(p);
  };
  visit(start);
  while (!open.empty()) {
    const Vector3i p = open.back();
    open.pop_back();
    if (isLadder(p)) visit(p + Vector3i::Up), visit(p + Vector3i::Down);
    for (const Vector3i& step : Vector3i::Directions4) {
      const Vector3i next = p + step;
      if (isFree(p + Vector3i(0, 2, 0))) visit(next + Vector3i::Up);
      visit(next);
      for (int down = 1; down <= 3 && isFree(next + Vector3i::Up) && isFree(next - Vector3i(0, down - 1, 0)); ++down)
        visit(next - Vector3i(0, down, 0));
    }
  }
  return seen;
}

template <class Visit>
void ForEachBlock(const Plan& plan, Visit visit) {
  for (const Plan::Part& part : plan.Parts)
    for (int y = 0; y < part.What->SizeY; ++y)
      for (int x = 0; x < part.What->SizeX; ++x)
        for (int z = 0; z < part.What->SizeZ; ++z)
          if (part.What->At(x, y, z).What >= Mark::Use::Line)
            visit(Vector3i(part.X + x, part.Y + y, part.Z + z), part.What->At(x, y, z));
}

TEST(Places, EveryChestAndBedOfAVillageCanBeReached) {
  int villages = 0;
  for (int seed = 1; seed <= 6; ++seed)
    for (int x : {-1000, 0, 1000}) {
      Land land({.Seed = seed}, SiteKind::Village, Vector3i(x, 0, 0));
      if (!land.Plan) continue;
      ++villages;
      const Site& site = *land.Plan->Where;
      const auto reached = Walk(land, Vector3i(site.X + 5, site.Y + 1, site.Z), site.Reach);
      ASSERT_GT(reached.size(), 100u) << seed << ' ' << x;
      int chests = 0, beds = 0, doors = 0;
      ForEachBlock(*land.Plan, [&](Vector3i p, const Mark& mark) {
        const ItemId id = mark.Block.ItemId();
        if (id != ItemId::Chest && id != ItemId::Bed && id != ItemId::Wooden_door) return;
        if (land.At(p).ItemId() != id) ADD_FAILURE() << ToString(id) << " is not at " << p.ToString();
        if (id != ItemId::Chest && (mark.Block.DecorId() & 1)) return;
        chests += id == ItemId::Chest, beds += id == ItemId::Bed, doors += id == ItemId::Wooden_door;
        bool isNear = false;
        for (const Vector3i& step : Vector3i::Directions27) {
          const Vector3i q = p + step;
          isNear |= reached.contains({q.x, q.y, q.z});
        }
        if (!isNear && getenv("DBG")) for (int z = 6; z >= -6; --z) { for (int x = -10; x <= 6; ++x) { int best = 0; for (int y = -3; y <= 4; ++y) if (reached.contains({p.x + x, p.y + y, p.z + z})) best = y + 10; printf("%3d", best); } puts(""); }
        EXPECT_TRUE(isNear) << "seed " << seed << " from " << x << ": " << ToString(id) << " at " << p.ToString();
      });
      EXPECT_GE(doors, 8);
      EXPECT_LE(doors, 15);
      EXPECT_GE(beds, 6);
      EXPECT_TRUE(chests >= 2 && chests <= 4) << chests << " seed " << seed << " from " << x;
    }
  EXPECT_GT(villages, 10);
}

}  // namespace
}  // namespace Qel::Quarvo
