// Chests, traps and creatures of old places, as they come with new land.
#include <gtest/gtest.h>

#include "entities/Entity.h"
#include "native/places/Places.h"
#include "player/stats/IPlayerStats.h"
#include "shell/GameData.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/game/TestPlay.h"
#include "world/BlockHelper.h"

namespace Qel::Quarvo {
namespace {

using Native::Mark;
using Native::SiteKind;

// Plans a site and opens a game with the same seed, so that the planned coordinates are those of
// the blocks in the world. Find reads the plan and not the world, so it still gives the first
// state after the game has changed the blocks.
class OldPlace {
 public:
  explicit OldPlace(SiteKind kind) : OldPlace(PlanOf(kind)) {}

  // All blocks of a kind, in the order of the plan.
  std::vector<Vector3i> Find(ItemId id) const {
    // Parts come in plan order, and within each the cells go by y, then x, then z. A cell's place
    // is the part's corner plus its offset in the part. Callers that take at(0) or pair two lists
    // rely on this order.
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
    const Native::Places places({.Seed = SEED});
    // The result of Nearest is used at once, so the seed must have a site of each kind that the
    // tests ask for. The plan is shared and outlives the local Places.
    return places.PlanOf(*places.Where().Nearest(kind, 0, 0, 4000));
  }

  explicit OldPlace(std::shared_ptr<const Native::Plan> plan)
      : _plan(std::move(plan)), Play({.WorldType = WorldType::Endless, .World = [&](GameData& world) {
                                        // Another seed would put the site elsewhere, and the cells
                                        // from Find would point at ordinary land.
                                        world.WorldData.RandomSeed = SEED;
                                        world.WorldData.WorldSpawnPosition = {_plan->Where->X, 126, _plan->Where->Z};
                                      }}) {}

  // Must stay declared before Play: members are initialised in this order, and the function given
  // to Play reads the plan.
  std::shared_ptr<const Native::Plan> _plan;

 public:
  TestPlay Play;
};

TEST(OldPlaces, ArrowsFlyAtWhoeverStepsOnAPlate) {
  // Each plate gets a new game, so the second starts with full health and traps that have not been
  // sprung.
  for (size_t i : {0, 1}) {
    OldPlace place(SiteKind::JunglePyramid);
    const auto plates = place.Find(ItemId::Stone_Pressure_Plate);
    ASSERT_EQ(plates.size(), 2u);
    const IPlayerStats& stats = *place.Play.Player().PlayerStats();
    const float before = stats.Health();
    place.Play.Stand(plates[i]);
    place.Play.Tick(30);
    EXPECT_LT(stats.Health(), before) << plates[i].ToString();
  }
}

TEST(OldPlaces, LavaComesOutOfTheWallOfABurialChamber) {
  OldPlace place(SiteKind::DesertPyramid);
  const Vector3i plate = place.Find(ItemId::Stone_Pressure_Plate).at(0), gap = place.Find(ItemId::Redstone).at(0);
  // The wait before anybody steps on the plate shows that the redstone holds by itself and that
  // the plate is what lets the lava out.
  place.Play.Tick(30);
  EXPECT_EQ(place.Play.Id(gap), ItemId::Redstone);
  place.Play.Stand(plate);
  place.Play.Tick(30);
  EXPECT_EQ(place.Play.Id(gap), ItemId::Flowing_Lava);
}

TEST(OldPlaces, TheLeverOpensTheHiddenDoor) {
  OldPlace place(SiteKind::JunglePyramid);
  const Vector3i lever = place.Find(ItemId::Lever).at(0);
  const auto heads = place.Find(ItemId::Piston_Head), pistons = place.Find(ItemId::Piston_Extension);
  ASSERT_EQ(heads.size(), 2u);
  place.Play.Tick(30);
  // Goes from the piston through its head one cell further: with a piston at x 10 and its head at
  // 11, the door block is at 12. Entry i of both lists must belong to the same piston.
  auto door = [&](size_t i) { return place.Play.Id(heads[i] + heads[i] - pistons[i]); };
  EXPECT_EQ(door(0), ItemId::Moss_Stone);
  EXPECT_EQ(door(1), ItemId::Moss_Stone);
  place.Play.Stand(lever + Vector3i::Down);
  place.Play.Tap(lever);
  place.Play.Tick(30);
  EXPECT_EQ(door(0), ItemId::Air);
  EXPECT_EQ(door(1), ItemId::Air);
}

TEST(OldPlaces, CellsOpenFromBothSides) {
  OldPlace place(SiteKind::Stronghold);
  const auto plates = place.Find(ItemId::Stone_Pressure_Plate);
  ASSERT_EQ(plates.size(), 12u);
  place.Play.Tick(6);  // circuits begin to run a little later than the land stands
  for (Vector3i plate : plates) {
    place.Play.Stand(plate);
    place.Play.Tick(6);
    int open = 0;
    for (Vector3i step : Vector3i::Directions4) open += BlockHelper::IsOpenDoor(place.Play.At(plate + step));
    // Zero would mean that the plate opened nothing, and two that it opened a second door beside
    // it.
    EXPECT_EQ(open, 1) << plate.ToString();
  }
}

TEST(OldPlaces, TheWitchWaitsUntilSomebodyComes) {
  OldPlace place(SiteKind::SwampHut);
  TestPlay& play = place.Play;
  auto witches = [&] {
    const auto& all = play.Services().EntityLifeCycleSystem()->GetEntities();
    return std::ranges::count_if(all, [](const Entity* entity) { return entity->Id() == EntityId::Witch; });
  };
  play.TickUntil([&] { return witches() > 0; });
  const Vector3i cauldron = place.Find(ItemId::Cauldron).at(0);
  play.Stand(cauldron + Vector3i(36, 30, 0));  // out of her sight, but not of her column's
  play.Tick(6000);
  // Exactly one: she has neither vanished while the player was about 47 blocks away (36 across, 30
  // up), nor has a second one joined her.
  EXPECT_EQ(witches(), 1);
  play.Services().GameSettings()->SetDifficulty(KitloCore::LevelDifficulty::Peaceful);
  play.TickUntil([&] { return witches() == 0; }, 20000);
}

}  // namespace
}  // namespace Qel::Quarvo
