/*
 * Checks where the shadow of a body is put: on the highest surface that is not above the feet,
 * within about eight blocks, and not over water. The tests build small floors beside x 8.5, place
 * a pig and read the shadow's position. The shadow works from the view, not from the entity, so a
 * test must bring the view to the wanted place before it asks. A rider is checked too: he has no
 * shadow while he sits on his animal.
 */
#include "entities/views/BodyShadow.h"

#include <gtest/gtest.h>

#include "entities/Entity.h"
#include "entities/LivingCreature.h"
#include "entities/species/farm/Pig.h"
#include "entities/views/EntityGo.h"
#include "input/body/PlayerMob.h"
#include "tests/support/game/TestPlay.h"

namespace Qel::Quarvo {
namespace {

using Engine::Vec3;

constexpr int FLOOR = TestPlay::GROUND + 1;
constexpr BlockData STONE(ItemId::Stone, 0), WATER(ItemId::Flowing_Water, 0), NOTHING;
// The stored height counts sixteenths from zero: 7 means 8/16, half a block, and the 2 of the snow
// means 3/16.
constexpr BlockData SLAB = BlockData(ItemId::Stone_Slab, 0).WithHeight(7);
constexpr BlockData SNOW = BlockData(ItemId::Snow, 0).WithHeight(2);

TEST(BodyShadow, LiesOnTheHighestGroundBelowTheFeet) {
  // Stands in for a missing position, so one comparison serves both outcomes.
  constexpr float NOWHERE = -1;
  struct Case {
    const char* Name;
    BlockData Here, Beside;  // on the floor; on the land to the East of x 8.5
    Vec3 Feet;
    float Height;
  };
  const Case CASES[] = {
      {"he stands", NOTHING, NOTHING, {8, FLOOR, 8}, FLOOR},
      {"he jumps", NOTHING, NOTHING, {8, FLOOR + 1.2f, 8}, FLOOR},
      {"he stands on the edge of a block", NOTHING, STONE, {8.3f, FLOOR + 1, 8}, FLOOR + 1},
      {"he jumps beside a block", NOTHING, STONE, {8, FLOOR + 0.5f, 8}, FLOOR},
      {"he jumps on a slab", SLAB, NOTHING, {8, FLOOR + 1.7f, 8}, FLOOR + 0.5f},
      {"his feet are in snow", SNOW, SNOW, {8, FLOOR, 8}, FLOOR + 3 / 16.0f},
      {"he flies low", NOTHING, NOTHING, {8, FLOOR + 7.9f, 8}, FLOOR},
      {"he flies high", NOTHING, NOTHING, {8, FLOOR + 8.1f, 8}, NOWHERE},
      {"he jumps over water", WATER, WATER, {8, FLOOR + 1.5f, 8}, NOWHERE},
      {"he jumps from a bank", WATER, STONE, {8.3f, FLOOR + 1.5f, 8}, FLOOR + 1},
  };
  TestPlay play;
  auto* pig = dynamic_cast<LivingCreature*>(play.Spawn(EntityId::Pig, {8, FLOOR, 8}));
  ASSERT_TRUE(pig && pig->View());
  const BodyShadow shadow(play.Services(), *pig->View());
  for (const Case& c : CASES) {
    // Both strips are filled anew for each case, with NOTHING as well, or blocks of the case
    // before would remain.
    play.Fill({6, FLOOR, 6}, {8, FLOOR, 10}, c.Here);
    play.Fill({9, FLOOR, 6}, {10, FLOOR, 10}, c.Beside);
    pig->SetPosition(c.Feet);
    pig->View()->JumpToPosition();
    const std::optional<Vec3> place = shadow.Position();
    // A shadow's y is half a block lower than the feet of one who stands there, hence the 0.5.
    EXPECT_NEAR(place ? place->y + 0.5f : NOWHERE, c.Height, 0.001f) << c.Name;
  }
}

// Up a step the body that is seen comes a moment after the one that moves.
TEST(BodyShadow, StaysBelowTheFeetThatAreSeen) {
  TestPlay play;
  auto* pig = dynamic_cast<LivingCreature*>(play.Spawn(EntityId::Pig, {8, FLOOR, 8}));
  ASSERT_TRUE(pig && pig->View());
  const BodyShadow shadow(play.Services(), *pig->View());
  play.Fill({9, FLOOR, 6}, {10, FLOOR, 10}, STONE);
  for (const auto& [seen, height] : {std::pair(0.4f, 0), {0.9f, 0}, {0.99f, 1}, {1.0f, 1}}) {
    pig->SetPosition({8.6f, FLOOR + seen, 8});
    pig->View()->JumpToPosition();
    // The view is not told of this second move: it stays at the seen height while the entity is
    // already up.
    pig->SetPosition({8.6f, FLOOR + 1, 8});
    const std::optional<Vec3> place = shadow.Position();
    ASSERT_TRUE(place);
    EXPECT_NEAR(place->y + 0.5f, float(FLOOR + height), 0.001f) << seen;
  }
}

TEST(BodyShadow, ARiderHasThatOfHisAnimal) {
  TestPlay play;
  auto* pig = dynamic_cast<LivingCreature*>(play.Spawn(EntityId::Pig, {8, FLOOR, 10}, {Pig::Saddled}));
  ASSERT_TRUE(pig && pig->View());
  PlayerMob& player = *play.Player().PlayerMob();
  const BodyShadow own(play.Services(), *player.View()), animals(play.Services(), *pig->View());
  EXPECT_TRUE(own.Position());
  // Used with an empty hand, the saddled pig takes the player on its back.
  pig->DoUsableAction(nullptr, &play.Player());
  ASSERT_TRUE(player.Vehicle());
  EXPECT_FALSE(own.Position());
  EXPECT_TRUE(animals.Position());
}

}  // namespace
}  // namespace Qel::Quarvo
