// The traps and doors of old places, in the world as it comes.
#include <gtest/gtest.h>

#include "native/places/Places.h"
#include "native/terrain/Noise.h"
#include "player/stats/IPlayerStats.h"
#include "shell/GameData.h"
#include "tests/support/game/TestPlay.h"
#include "world/BlockHelper.h"

namespace Qel::Quarvo {
namespace {

using Native::Mark;
using Native::SiteKind;

// Joins a site's plan to a running world of the same seed whose spawn point lies at that site.
// Cells that Find reads from the plan therefore serve directly as world positions for Play.
class Traps {
 public:
  explicit Traps(SiteKind kind) : Traps(PlanOf(kind)) {}

  // In the order of the plan.
  std::vector<Vector3i> Find(ItemId id) const {
    // Within a part the lowest layer comes first, then x, then z, so at(0) is the lowest match in
    // the first part that has one. Cells count from the part's own corner, hence the added X, Y
    // and Z.
    std::vector<Vector3i> found;
    for (const Native::Plan::Part& part : _plan->Parts)
      for (int y = 0; y < part.What->SizeY; ++y)
        for (int x = 0; x < part.What->SizeX; ++x)
          for (int z = 0; z < part.What->SizeZ; ++z)
            if (part.What->At(x, y, z).Holds(id)) found.emplace_back(part.X + x, part.Y + y, part.Z + z);
    return found;
  }

 private:
  static constexpr int SEED = 1;

  static std::shared_ptr<const Native::Plan> PlanOf(SiteKind kind) {
    const Native::Places places(Native::HashOf(SEED, 0, 0), {.Seed = SEED});
    return places.PlanOf(*places.Where().Nearest(kind, 0, 0, 4000));
  }

  explicit Traps(std::shared_ptr<const Native::Plan> plan)
      : _plan(std::move(plan)), Play({.WorldType = WorldType::Endless, .World = [&](GameData& world) {
                                        world.WorldData.RandomSeed = SEED;
                                        world.WorldData.WorldSpawnPosition = {_plan->Where->X, 126, _plan->Where->Z};
                                      }}) {}

  // Must stay declared before Play: members are initialised in this order, and the world setup
  // given to Play reads the plan.
  std::shared_ptr<const Native::Plan> _plan;

 public:
  TestPlay Play;
};

TEST(TrapsTest, ArrowsFlyAtWhoeverStepsOnAPlate) {
  // A fresh world for each plate, so that damage done by the first cannot pass for the second.
  for (size_t i : {0, 1}) {
    Traps traps(SiteKind::JunglePyramid);
    const auto plates = traps.Find(ItemId::Stone_Pressure_Plate);
    ASSERT_EQ(plates.size(), 2u);
    const IPlayerStats& stats = *traps.Play.Player().PlayerStats();
    const float before = stats.Health();
    traps.Play.Stand(plates[i]);
    traps.Play.Tick(30);
    EXPECT_LT(stats.Health(), before) << plates[i].ToString();
  }
}

TEST(TrapsTest, LavaComesOutOfTheWallOfABurialChamber) {
  Traps traps(SiteKind::DesertPyramid);
  const Vector3i plate = traps.Find(ItemId::Stone_Pressure_Plate).at(0), gap = traps.Find(ItemId::Redstone).at(0);
  // Waits before anyone steps on the plate, to show that the lava does not come by itself.
  traps.Play.Tick(30);
  EXPECT_EQ(traps.Play.Id(gap), ItemId::Redstone);
  traps.Play.Stand(plate);
  traps.Play.Tick(30);
  EXPECT_EQ(traps.Play.Id(gap), ItemId::Flowing_Lava);
}

TEST(TrapsTest, TheLeverOpensTheHiddenDoor) {
  Traps traps(SiteKind::JunglePyramid);
  const Vector3i lever = traps.Find(ItemId::Lever).at(0);
  const auto heads = traps.Find(ItemId::Piston_Head), pistons = traps.Find(ItemId::Piston_Extension);
  ASSERT_EQ(heads.size(), 2u);
  traps.Play.Tick(30);
  // The cell one step beyond the head, away from its piston: with the piston at x = 4 and the head
  // at x = 5 it is 5 + 5 - 4 = 6. Heads and pistons are paired by index, so Find must list both in
  // the same order.
  auto door = [&](size_t i) { return traps.Play.Id(heads[i] + heads[i] - pistons[i]); };
  EXPECT_EQ(door(0), ItemId::Moss_Stone);
  EXPECT_EQ(door(1), ItemId::Moss_Stone);
  traps.Play.Stand(lever + Vector3i::Down);
  traps.Play.Tap(lever);
  traps.Play.Tick(30);
  EXPECT_EQ(door(0), ItemId::Air);
  EXPECT_EQ(door(1), ItemId::Air);
}

TEST(TrapsTest, CellsOpenFromBothSides) {
  Traps traps(SiteKind::Stronghold);
  const auto plates = traps.Find(ItemId::Stone_Pressure_Plate);
  ASSERT_EQ(plates.size(), 12u);
  for (Vector3i plate : plates) {
    traps.Play.Stand(plate);
    traps.Play.Tick(6);
    // Counts the open doors on the four level sides of this plate. 0 would mean that the plate
    // does nothing, 2 that a second door beside it stands open.
    int open = 0;
    for (Vector3i step : Vector3i::Directions4) open += BlockHelper::IsOpenDoor(traps.Play.At(plate + step));
    EXPECT_EQ(open, 1) << plate.ToString();
  }
}

}  // namespace
}  // namespace Qel::Quarvo
