/*
 * Checks what potions and food do to a player in a running game: which effect works when several
 * of one type meet, how long it lasts, and what is left of it after saving and loading. Most tests
 * drink through the fixture, let ticks pass and read the sums from the effect manager or the
 * health from the stats. Durations count in ticks, so the numbers in the tests can be added up
 * directly. The last test asks the table of potions alone, without a game.
 */
#include <gtest/gtest.h>

#include "entities/effects/IEffectManager.h"
#include "input/body/PlayerMob.h"
#include "mechanics/potions/PotionSet.h"
#include "player/stats/IPlayerStats.h"
#include "shell/ports/IClientPlayerController.h"
#include "tests/support/game/TestPlay.h"

namespace Qel::Quarvo {
namespace {

struct Potions : testing::Test {
  // Returns whether the effect was taken. A duration of 0 leaves the one from the table; any other
  // is used as both the time left and the full time.
  bool Drink(PotionType type, int level, int64_t duration = 0) {
    return Effects().AddPotion(PotionSet::GetPotion(type, level, false, duration, duration));
  }
  // Fetched anew on each call, so the tests can go on using it after ComeBack. Don't keep the
  // reference across that.
  IEffectManager& Effects() { return *Play.Player().PlayerMob()->Effects(); }
  IPlayerStats& Stats() { return *Play.Player().PlayerStats(); }

  TestPlay Play;
};

TEST_F(Potions, LastingOnesGiveBackWhatTheyTook) {
  Drink(PotionType::Swiftness, 0, 30);
  EXPECT_FLOAT_EQ(Effects().PercentSpeedBoost(), 20);
  Drink(PotionType::Swiftness, 2, 30);
  EXPECT_FLOAT_EQ(Effects().PercentSpeedBoost(), 40);
  Drink(PotionType::WaterBreathing, 1, 30);
  EXPECT_TRUE(Effects().IsStopOxygenConsumption());
  Play.Tick(20);
  // Drunk at tick 20, it lasts until 50. At 40 the first would have ended already, and at 60 both
  // are over.
  Drink(PotionType::Swiftness, 2, 30);
  Play.Tick(20);
  EXPECT_FLOAT_EQ(Effects().PercentSpeedBoost(), 40) << "the same one renews it";
  Play.Tick(20);
  EXPECT_FLOAT_EQ(Effects().PercentSpeedBoost(), 0);
  EXPECT_FALSE(Effects().IsStopOxygenConsumption());
  EXPECT_TRUE(Effects().Potions().empty());
}

TEST_F(Potions, OfOneTypeTheStrongestWorksAndOfEqualOnesTheLongest) {
  // Levels of the table. The first two are equally strong, a boost of 20 against 40, so between
  // them only the time left decides.
  constexpr int PLAIN = 0, LONGER = 1, STRONGER = 2;
  struct Case {
    const char* Name;
    int First, FirstTicks, Second, SecondTicks;
    bool IsTaken;
    float Boost, BoostAfterwards;  // with both, and 50 ticks later
  };
  // In the fourth case the stronger one ends after 20 ticks, and the longer one, which has run on
  // meanwhile, has 50 of its 100 left at the second check. In the fifth both are over by then,
  // after 40 and 45.
  constexpr Case CASES[] = {
      {"a plain one renews a longer one that is nearly over", LONGER, 20, PLAIN, 100, true, 20, 20},
      {"a plain one does not cut a longer one", LONGER, 100, PLAIN, 20, false, 20, 20},
      {"nor does a longer one whose time is short", PLAIN, 100, LONGER, 20, false, 20, 20},
      {"a stronger one works at once, and the other goes on after it", LONGER, 100, STRONGER, 20, true, 40, 20},
      {"a stronger one outlasts the other", PLAIN, 40, STRONGER, 45, true, 40, 0},
      {"a weaker one does nothing", STRONGER, 20, LONGER, 100, false, 40, 0},
  };
  for (const Case& c : CASES) {
    SCOPED_TRACE(c.Name);
    Drink(PotionType::Swiftness, c.First, c.FirstTicks);
    EXPECT_EQ(Drink(PotionType::Swiftness, c.Second, c.SecondTicks), c.IsTaken);
    EXPECT_FLOAT_EQ(Effects().PercentSpeedBoost(), c.Boost);
    Play.Tick(50);
    EXPECT_FLOAT_EQ(Effects().PercentSpeedBoost(), c.BoostAfterwards);
    // Makes 110 ticks in all, more than the longest duration of 100, so the next case starts
    // without effects.
    Play.Tick(60);
    EXPECT_TRUE(Effects().Potions().empty());
  }
}

// As near a beacon, which gives its power again and again.
TEST_F(Potions, ALongOneGoesOnAfterStrongerOnesAndASave) {
  Drink(PotionType::Strength, 1, 400);
  // Three times 30 ticks make 90, and the last strong one has 30 left when the game is saved.
  for (int i = 0; i < 3; ++i) {
    Drink(PotionType::Strength, 2, 60);
    Play.Tick(30);
  }
  Play.ComeBack();
  EXPECT_FLOAT_EQ(Effects().MeleeDamageBoost(), 6);
  Play.Tick(60);
  EXPECT_FLOAT_EQ(Effects().MeleeDamageBoost(), 3);
  ASSERT_EQ(Effects().Potions().size(), 1u);
  // The weaker one has run on under the stronger ones, which leaves 250. The tolerance allows for
  // ticks that pass while the game is loaded.
  EXPECT_NEAR(double(Effects().Potions()[0]->Duration), 400 - 90 - 60, 10);
  Drink(PotionType::Strength, 2, 60);
  // Must also clear the weaker one that waits beneath, or its 3 would return once the 60 ticks
  // were over.
  Effects().ResetPotionEffects(true);  // milk, or his death
  Play.Tick(80);
  EXPECT_FLOAT_EQ(Effects().MeleeDamageBoost(), 0);
}

TEST_F(Potions, DrunkInTheTickInWhichTheSameEndsTakeEffectOnce) {
  const PotionPtr first = PotionSet::GetPotion(PotionType::Swiftness, 0, false, 1, 1);
  Effects().AddPotion(first);
  // Ticked by hand, so it has ended but the manager has not yet removed it. The new one must not
  // be lost along with it, nor its boost be added twice.
  first->Tick(1);
  ASSERT_TRUE(first->Disposed());
  Drink(PotionType::Swiftness, 0, 30);
  EXPECT_FLOAT_EQ(Effects().PercentSpeedBoost(), 20);
  Play.Tick(40);
  EXPECT_FLOAT_EQ(Effects().PercentSpeedBoost(), 0);
}

TEST_F(Potions, PoisonLeavesOnePoint) {
  Stats().SetHealth(3);
  Drink(PotionType::Poison, 0);
  // The first point goes at once, from 3 to 2, and later steps stop at 1.
  EXPECT_FLOAT_EQ(Stats().Health(), 2);
  Play.Tick(200);
  EXPECT_FLOAT_EQ(Stats().Health(), 1);
}

TEST_F(Potions, PersistentOnesDoNotRunOut) {
  const PotionPtr healing = PotionSet::GetPotion(PotionType::Regeneration, 0, false, 60, 60);
  healing->IsPersistent = true;
  Stats().SetHealth(5);
  Effects().AddPotion(healing);
  // Twice its duration, so the healing must go on while the time left stays at 60.
  Play.Tick(120);
  EXPECT_GE(Stats().Health(), 8);
  EXPECT_EQ(healing->Duration, 60);
  EXPECT_FALSE(healing->Disposed());
}

TEST_F(Potions, HealingWorksAtOnce) {
  Stats().SetHealth(5);
  Drink(PotionType::Healing, 2);
  // The strength of this level is 8 points, 5 + 8 = 13, and nothing stays behind in the list.
  EXPECT_FLOAT_EQ(Stats().Health(), 13);
  EXPECT_TRUE(Effects().Potions().empty());
}

TEST_F(Potions, GoldenApplesAbsorb) {
  for (const PotionPtr& effect : PotionSet::GetFood(ItemId::Golden_Apple)) Effects().AddPotion(effect);
  EXPECT_FLOAT_EQ(Stats().Absorption(), 8);
  Stats().ReceiveDamage(5, DamageType::Zombie, KitloCore::EntityId::NotSet);
  EXPECT_FLOAT_EQ(Stats().Absorption(), 3);
  // The shield takes the 3 it has left and health the other 2, so 20 becomes 18. The effect with
  // nothing left to absorb then has to go.
  Stats().ReceiveDamage(5, DamageType::Zombie, KitloCore::EntityId::NotSet);
  EXPECT_FLOAT_EQ(Stats().Health(), 18);
  Play.Tick(3);
  for (const PotionPtr& effect : Effects().Potions()) EXPECT_NE(effect->PotionType, PotionType::Absorption);
}

TEST_F(Potions, LastWhileHeIsAway) {
  Drink(PotionType::Leaping, 2);
  Play.Tick(100);
  Play.ComeBack();
  ASSERT_EQ(Effects().Potions().size(), 1u);
  EXPECT_FLOAT_EQ(Effects().JumpBoost(), 3);
  EXPECT_LT(Effects().Potions()[0]->Duration, 1750);
}

// Else whoever comes and goes often enough is healed, or withers.
TEST_F(Potions, ThoseThatWorkInStepsGoOnAfterASaveWhereTheyWere) {
  constexpr int INTERVAL = 20, PASSED = 12;  // ticks
  Stats().SetHealth(10);
  // 12 ticks of the first interval have passed, so the next step is due after 8 more: none at 7,
  // one at 9. If the count began anew on loading, it would come only after 20.
  Effects().AddPotion(PotionSet::GetPotion(PotionType::Decay, 0, false, 800 - PASSED, 800));
  Play.Tick(INTERVAL - PASSED - 1);
  EXPECT_FLOAT_EQ(Stats().Health(), 10);
  Play.Tick(2);
  EXPECT_FLOAT_EQ(Stats().Health(), 9);
}

TEST_F(Potions, WhoIsInvisibleCanLeave) {
  Drink(PotionType::Invisibility, 1);
  Play.ComeBack();
  EXPECT_TRUE(Effects().IsInvisible());
}

TEST_F(Potions, AShieldIsWholeAgainWhenHeComesBack) {
  Drink(PotionType::Absorption, 2, 2400);
  Stats().SetAbsorption(3);
  Play.ComeBack();
  // The shield is filled from the effect on loading, so the 3 points left before do not carry
  // over.
  EXPECT_FLOAT_EQ(Stats().Absorption(), 8);
}

TEST(PotionSet, KnowsItsLevels) {
  // A type without an entry gives null, while a level that a known type lacks throws, so callers
  // have to be ready for both.
  EXPECT_EQ(PotionSet::GetPotion(PotionType::Luck, 0), nullptr);
  EXPECT_THROW(PotionSet::GetPotion(PotionType::Haste, 0), std::out_of_range);
  EXPECT_THROW(PotionSet::GetPotion(PotionType::Hunger, 3), std::out_of_range);
  EXPECT_EQ(PotionSet::GetPotion(PotionType::Poison, 0, true)->Duration, 112);
  // A given duration changes only the time left; the full time still comes from the table.
  EXPECT_EQ(PotionSet::GetPotion(PotionType::NightVision, 1, false, 500)->FullDuration, 9600);
  EXPECT_TRUE(PotionSet::GetFood(ItemId::Bread).empty());
}

}  // namespace
}  // namespace Qel::Quarvo
