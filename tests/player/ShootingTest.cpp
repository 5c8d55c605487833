// Arrows, tridents and thrown things.
#include <gtest/gtest.h>

#include <cmath>

#include "engine/gfx/BodyRenderer.h"
#include "engine/gfx/Camera.h"
#include "engine/platform/Screen.h"
#include "engine/scene/SceneObject.h"
#include "entities/Entity.h"
#include "entities/drops/DropableItem.h"
#include "entities/projectiles/ProjectileHelper.h"
#include "input/body/PlayerGo.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "input/hands/HandsController.h"
#include "items/CrossbowHelper.h"
#include "items/Hotbar.h"
#include "items/ItemSet.h"
#include "kitlo/enums/PlayerTypes.h"
#include "player/stats/IArmor.h"
#include "player/stats/IPlayerStats.h"
#include "player/stats/ShieldController.h"
#include "shell/GameData.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IDropManager.h"
#include "shell/settings/IGameSettings.h"
#include "simulation/weather/WeatherController.h"
#include "tests/support/game/TestPlay.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

// Checks what becomes of arrows, tridents, snowballs, pearls and potions from the moment they are
// drawn until they stick, fall, hit or come home. Some tests go through the player's hands with
// Shoot, which aims, holds and releases as a finger would; others build a projectile with
// ProjectileHelper and launch it directly, to fix its place, speed and direction. Time passes in
// ticks of TestPlay, and the outcome is read from the backpack, the drop manager, the blocks or
// the events of the shot. Most scenes use the wall around this point, one block above START and
// six blocks ahead.
constexpr Vector3i WALL = TestPlay::START + Vector3i(0, 1, 6);

// Presses for the given time at the middle of the screen, one HoldItem for each tick, and then
// releases with the full time. Even a press shorter than a tick sends one HoldItem with 0 held, as
// the loop starts below any positive length. By default it aims at the centre of the block at
// WALL, because blocks are centred on whole coordinates.
void Shoot(TestPlay& play, float seconds, Engine::Vec3 at = {WALL.x, WALL.y, WALL.z}) {
  play.Aim(at);
  const Engine::PixelSize size = Engine::Screen::Size();
  const Engine::Vec2 middle(float(size.Width) / 2, float(size.Height) / 2);
  for (float held = 0; held < seconds; held += IVantorEvents::TickInterval) {
    play.Player().HoldItem(middle, held);
    play.Tick();
  }
  play.Player().ReleaseItem(middle, seconds);
}

// The wall is seven blocks wide, six high and one thick. It starts one block below WALL, at the
// height of START, so that a shot cannot slip through under it.
void BuildWall(TestPlay& play) {
  play.Fill(WALL - Vector3i(3, 1, 0), WALL + Vector3i(3, 4, 0), BlockData(ItemId::Stone, 0));
}

TEST(ShootingTest, ArrowsStickInWallsAndFallWithThem) {
  TestPlay play;
  BuildWall(play);
  play.Give(ItemId::Arrow, 5);
  // The durability is read as a number right away, since the bow itself changes with the shot.
  const float whole = play.Give(ItemId::Bow)->ItemProperties.Durability();
  Shoot(play, 0.2f);
  EXPECT_EQ(play.Carries(ItemId::Arrow), 5) << "not drawn far enough";
  Shoot(play, 1.4f);
  EXPECT_EQ(play.Carries(ItemId::Arrow), 4);
  EXPECT_LT(play.Player().ItemInHand()->ItemProperties.Durability(), whole);
  play.Tick(20);
  // The size is asserted before the first item is taken, as an index into an empty list would be
  // undefined.
  ASSERT_EQ(play.Services().DropManager()->Items().size(), 1u);
  const auto arrow = play.Services().DropManager()->Items()[0];
  EXPECT_EQ(arrow->DropType, DropType::ProjectileStuckInBlock);
  // The near face of the wall is half a block before its centre, and the tip may reach a little
  // into it or stay a little before it.
  EXPECT_NEAR(arrow->ItemPosition.z, float(WALL.z) - 0.5f, 0.4f);
  EXPECT_GT(arrow->ItemPosition.y, float(WALL.y) - 0.6f);
  // A default BlockData clears the same box that BuildWall filled, so nothing holds the arrow and
  // it has to drop to the height of START.
  play.Fill(WALL - Vector3i(3, 1, 0), WALL + Vector3i(3, 4, 0), BlockData());
  play.Tick(20);
  EXPECT_NEAR(arrow->ItemPosition.y, float(TestPlay::START.y), 0.6f);
  play.Stand(WALL - Vector3i(0, 1, 1));
  play.Tick(20);
  EXPECT_EQ(play.Carries(ItemId::Arrow), 5);
}

TEST(ShootingTest, AnArrowFliesToWhereHeAims) {
  // The wall is centred on 28 and its face is half a block nearer, at 27.5. Aiming at the face and
  // not at the centre lets the hit be compared with the target directly.
  constexpr float FACE = 28 - 0.5f;  // of a wall 20 blocks away
  struct Case {
    const char* Name;
    int Feet, Aim;  // blocks above the ground
  };
  for (const Case& c : {Case{"over the plain", 0, 2}, Case{"up to a tower", 0, 13}, Case{"down from a tower", 16, 3}}) {
    SCOPED_TRACE(c.Name);
    TestPlay play;
    play.Fill({4, TestPlay::GROUND, 28}, {12, TestPlay::GROUND + 20, 28}, BlockData(ItemId::Stone, 0));
    // One stone under his feet is tower enough. With Feet at 16 it is set 15 above START, and he
    // stands on top of it.
    if (c.Feet > 0) play.Set(TestPlay::START + Vector3i(0, c.Feet - 1, 0), ItemId::Stone);
    play.Stand(TestPlay::START + Vector3i(0, c.Feet, 0));
    play.Give(ItemId::Arrow);
    play.Give(ItemId::Bow);
    const Engine::Vec3 target(8, TestPlay::GROUND + c.Aim, FACE);
    Shoot(play, 1.4f, target);
    play.Tick(20);
    ASSERT_EQ(play.Services().DropManager()->Items().size(), 1u);
    // Less than one block of error is allowed in all three cases, level, up and down, so the drop
    // of the arrow on its way has to be made up for by the aim.
    EXPECT_LT(Engine::Length(play.Services().DropManager()->Items()[0]->ItemPosition - target), 1);
  }
}

TEST(ShootingTest, SeenFromBehindItFliesToTheCrosshairToo) {
  for (const ItemId weapon : {ItemId::Bow, ItemId::Trident})
    for (const int wall : {11, 24}) {
      SCOPED_TRACE(ToString(weapon) + " to " + std::to_string(wall));
      std::vector<Engine::Vec3> hits;  // with his own eyes, and from behind
      for (const CamType view : {CamType::FPC, CamType::TPC}) {
        TestPlay play;
        play.Fill({4, TestPlay::GROUND, wall}, {12, TestPlay::GROUND + 9, wall}, BlockData(ItemId::Stone, 0));
        play.Services().GameSettings()->SetCamType(int(view));
        play.Stand(TestPlay::START);
        play.Give(ItemId::Arrow);
        play.Give(weapon);
        // The target is the face of the wall, at 10.5 or 23.5, and one block to the side of where
        // he stands.
        Shoot(play, 1.4f, {9, TestPlay::GROUND + 3, float(wall) - 0.5f});
        play.Tick(20);
        ASSERT_EQ(play.Services().DropManager()->Items().size(), 1u);
        hits.push_back(play.Services().DropManager()->Items()[0]->ItemPosition);
      }
      // The same shot is made in two separate worlds, one for each view, and the hits may differ
      // by less than 0.2 blocks.
      EXPECT_LT(Engine::Length(hits[1] - hits[0]), 0.2f);
    }
}

TEST(ShootingTest, UnbreakingSparesWhateverHeHolds) {
  constexpr int TIMES = 20;
  struct Case {
    ItemId Thing;
    float (*Use)(TestPlay&, const ItemPtr&);  // gives what is left of it
  };
  const auto left = [](const Item& item) { return item.ItemProperties.Durability(); };
  const Case cases[] = {
      {ItemId::Shield,
       [](TestPlay& play, const ItemPtr& shield) {
         play.Player().HandsController()->ShieldController().ActivateShield();
         // The blow comes while the shield is up, so the loss of durability is the shield's and
         // can be read from it at once.
         play.Player().PlayerMob()->ProduceImpact(5, {0, 0, -1}, nullptr, DamageType::Zombie, nullptr);
         return shield->ItemProperties.Durability();
       }},
      {ItemId::Fishing_Rod,
       [](TestPlay& play, const ItemPtr& rod) {
         play.Aim({8, TestPlay::GROUND, 11});
         // Two uses with a pause between them make one trial, and the wear of both is counted
         // together.
         for (int i = 0; i < 2; ++i) {
           play.Player().UseFishingRod();
           play.Tick(20);
         }
         return rod->ItemProperties.Durability();
       }},
      {ItemId::Trident,
       [](TestPlay& play, const ItemPtr&) {
         Shoot(play, 1.4f);
         play.Tick(10);
         // A thrown trident is no longer in his hand, so what is left is read from the drop. The
         // shared pointer keeps it readable after Dispose, and disposing of it lets at(0) find the
         // next throw in the next trial.
         const std::shared_ptr<DropableItem> thrown = play.Services().DropManager()->Items().at(0);
         thrown->Dispose();
         return thrown->ItemProperties.Durability();
       }},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(ToString(c.Thing));
    // The first element sums the wear without the enchantment, the second with level 3; the
    // comparison level > 0 serves as the index.
    float wear[2] = {};
    for (const int level : {0, 3}) {
      TestPlay play;
      BuildWall(play);
      for (int i = 0; i < TIMES; ++i) {
        const ItemPtr item = ItemSet::GetItemClone(c.Thing, 0);
        if (level > 0) item->ItemProperties.Enchantment.Enchantments = {{level, EnchantmentType::Unbreaking}};
        play.Player().Backpack()->Add(item, 1, false);
        play.Player().Hotbar()->Select(0);
        // What he holds is fetched again instead of trusting the added clone, so that the wear is
        // measured on the very item that is used.
        const ItemPtr held = play.Player().ItemInHand();
        ASSERT_TRUE(held && held->ItemId == c.Thing);
        const float before = left(*held);
        wear[level > 0] += before - c.Use(play, held);
        // Removing the used item frees the slot, so that the next clone can be the one that
        // Select(0) puts into his hand.
        play.Player().Backpack()->RemoveByIndex(held->BackpackId(), 1, true);
      }
    }
    // Without the enchantment, twenty trials must cost at least 20 points. With it less than 70
    // percent of that may be lost, for instance under 14 when the plain item lost 20. The sum over
    // many trials is compared because a single one could go either way.
    EXPECT_GE(wear[0], TIMES);
    EXPECT_LT(wear[1], 0.7f * wear[0]);
  }
}

TEST(ShootingTest, OnlyTheBlockThatItSticksInHoldsAShot) {
  for (const auto& [id, comesBack] : {std::pair(ItemId::Arrow, false), std::pair(ItemId::Arrow, true),
                                      std::pair(ItemId::Trident, false), std::pair(ItemId::Trident, true)}) {
    SCOPED_TRACE(ToString(id) + (comesBack ? ", saved and loaded" : ""));
    TestPlay play;
    BuildWall(play);
    // The pointer has the type of a drop, because after coming back the shot is taken from the
    // drop manager's list. That is also why the launch below needs a cast.
    std::shared_ptr<DropableItem> shot =
        ProjectileHelper::GetProjectile(*ItemSet::GetItemClone(id, 0), DimensionType::Upper,
                                        Engine::Vec3(WALL.x, WALL.y + 1, WALL.z - 3), play.Services());
    static_cast<BaseProjectile&>(*shot).Shoot(40, {0, 0, 0}, {0, 0, 1}, false, play.Player().PlayerMob(), nullptr, true,
                                              true, 0, false);
    play.Tick(10);
    if (comesBack) {
      play.ComeBack();
      play.Tick(10);
      ASSERT_EQ(play.Services().DropManager()->Items().size(), 1u);
      // Coming back reloads the world, so the old pointer no longer stands for the shot in it and
      // has to be replaced before the checks.
      shot = play.Services().DropManager()->Items()[0];
    }
    ASSERT_EQ(shot->DropType, DropType::ProjectileStuckInBlock);
    const float height = shot->ItemPosition.y;
    // Blocks are centred on whole numbers, so rounding gives the block that holds the shot: a
    // height of 21.3 belongs to 21 and one of 21.6 to 22.
    const Vector3i holder(WALL.x, int(std::lround(height)), WALL.z);
    // The offsets cover the whole wall of BuildWall, 42 blocks, and 41 of them are taken away. The
    // shot must then keep exactly its height, which shows that no neighbour was holding it.
    for (int x = -3; x <= 3; ++x)
      for (int y = -1; y <= 4; ++y)
        if (WALL + Vector3i(x, y, 0) != holder) play.Set(WALL + Vector3i(x, y, 0), ItemId::Air);
    play.Tick(20);
    EXPECT_EQ(shot->ItemPosition.y, height);
    play.Set(holder, ItemId::Air);
    play.Tick(40);
    // With the holder gone too it has to fall. Without this half, a shot that can never fall would
    // pass the test.
    EXPECT_LT(shot->ItemPosition.y, height - 0.5f);
  }
}

TEST(ShootingTest, ACrossbowIsLoadedAndShotInItsSlot) {
  TestPlay play;
  BuildWall(play);
  play.Give(ItemId::Arrow, 5);
  // The slot is remembered as a number, because loading and shooting may put another item object
  // in its place. Comparing the hand with that slot later shows that the two still agree.
  const int slot = play.Give(ItemId::Crossbow)->BackpackId();
  Shoot(play, 2);
  EXPECT_EQ(play.Carries(ItemId::Arrow), 4);
  ASSERT_EQ(play.Carries(ItemId::Crossbow), 1);
  EXPECT_EQ(play.Player().ItemInHand(), play.Player().Backpack()->GetByIndex(slot));
  EXPECT_EQ(play.Player().ItemInHand()->DecorId, 1) << "loaded";
  // The second, short press shoots what was loaded. The arrow was already taken when loading, so
  // the backpack must stay at 4 and not go down to 3.
  Shoot(play, 0.2f);
  EXPECT_EQ(play.Carries(ItemId::Crossbow), 1);
  EXPECT_EQ(play.Player().ItemInHand(), play.Player().Backpack()->GetByIndex(slot));
  EXPECT_EQ(play.Player().ItemInHand()->DecorId, 0);
  play.Tick(20);
  EXPECT_EQ(play.Services().DropManager()->Items().size(), 1u);
  EXPECT_EQ(play.Carries(ItemId::Arrow), 4);
}

TEST(ShootingTest, OfThreeArrowsOneIsHeardAndOneRemains) {
  TestPlay play;
  BuildWall(play);
  const ItemPtr crossbow = play.Give(ItemId::Crossbow);
  crossbow->ItemProperties.Enchantment.Enchantments = {{1, EnchantmentType::Multishot}};
  // The plain crossbow lies in the first slot and its loaded copy is added after it, hence the
  // selection of slot 1. Loading it this way needs no arrow from the backpack.
  play.Player().Backpack()->Add(CrossbowHelper::GetArmedCrossbow(crossbow, ItemSet::GetItemClone(ItemId::Arrow, 0)), 1,
                                false);
  play.Player().Hotbar()->Select(1);
  // Sounds recorded while the scene was set up would spoil the count, so the list is emptied right
  // before the shot.
  play.Sounds.Played.clear();
  Shoot(play, 0.04f);
  EXPECT_EQ(std::ranges::count(play.Sounds.Played, "ProjectileShoot", &RecordingSounds::Sound::Type), 1);
  play.Tick(20);
  // Multishot sends off more than one arrow, but a single one may be left to pick up, or every
  // shot would multiply his arrows.
  EXPECT_EQ(play.Services().DropManager()->Items().size(), 1u);
}

TEST(ShootingTest, ALoadedCrossbowShootsWhenAShortPressEnds) {
  // The three lengths enclose the window in which a press shoots: 0.2 seconds is too short, 0.28
  // is right and 1.1 is too long. A change of the limits has to keep these on their sides.
  for (const auto& [seconds, shoots] : {std::pair(0.2f, false), std::pair(0.28f, true), std::pair(1.1f, false)}) {
    TestPlay play;
    play.Player().Backpack()->Add(
        CrossbowHelper::GetArmedCrossbow(play.Give(ItemId::Crossbow), ItemSet::GetItemClone(ItemId::Arrow, 0)), 1,
        false);
    play.Player().Hotbar()->Select(1);
    ASSERT_EQ(play.Player().ItemInHand()->DecorId, 1);
    play.Aim({8, 20, 20});
    play.Player().BuildBlock({}, seconds);
    EXPECT_EQ(play.Player().ItemInHand()->DecorId, shoots ? 0 : 1) << seconds;
  }
}

// The button is still down then, and its release reaches nobody.
TEST(ShootingTest, ACrossbowCanBeLoadedAfterAScreenHasOpenedDuringTheShot) {
  TestPlay play;
  play.Give(ItemId::Arrow, 5);
  play.Give(ItemId::Crossbow);
  play.Player().HoldItem({}, 2);
  ASSERT_EQ(play.Player().ItemInHand()->DecorId, 1);
  // A new press starts at 0 and shoots at once. ReleaseItem is left out on purpose here and
  // PointerUp takes its place, after which a further long press has to load again.
  play.Player().HoldItem({}, 0);
  ASSERT_EQ(play.Player().ItemInHand()->DecorId, 0);
  play.Player().PointerUp();
  play.Player().HoldItem({}, 2);
  EXPECT_EQ(play.Player().ItemInHand()->DecorId, 1);
}

TEST(ShootingTest, EverybodyHearsThatAWeaponIsDrawn) {
  using KitloCore::AnimantionType;
  for (const auto& [weapon, type] :
       {std::pair(ItemId::Bow, AnimantionType::Shoot), std::pair(ItemId::Crossbow, AnimantionType::Crossbow)}) {
    TestPlay play;
    BuildWall(play);
    play.Give(ItemId::Arrow, 5);
    play.Give(weapon);
    std::vector<bool> heard;
    const auto ears = play.Player().AnimationChanged.Subscribe([&](AnimantionType what, bool isOn) {
      // Repeated messages with the same value are dropped, so that what counts is the change.
      // Hearing off, on, on, off leaves off, on, off, and without the leading off it is the
      // expected pair.
      if (what == type && (heard.empty() || heard.back() != isOn)) heard.push_back(isOn);
    });
    Shoot(play, 2);
    // A crossbow stays drawn once it is loaded, so a second, short press has to shoot before the
    // end can be heard. For the bow the first release is enough.
    if (weapon == ItemId::Crossbow) Shoot(play, 0.2f);
    if (!heard.empty() && !heard.front()) heard.erase(heard.begin());  // not drawn yet
    EXPECT_EQ(heard, (std::vector{true, false})) << ToString(weapon);
  }
}

TEST(ShootingTest, ALoadedCrossbowShowsWithWhat) {
  TestPlay play;
  const auto body = play.Player().PlayerMob()->PlayerGo()->Object().Find<Engine::BodyRenderer>(true);
  // Both pieces are checked on each turn, so the rocket's turn also shows that the arrow of the
  // turn before has been hidden again.
  for (ItemId ammunition : {ItemId::Arrow, ItemId::Rocket}) {
    play.Player().HandsController()->SetItem(
        CrossbowHelper::GetArmedCrossbow(play.Give(ItemId::Crossbow), play.Give(ammunition)));
    EXPECT_EQ(body->Piece("Arrow").IsShown(), ammunition == ItemId::Arrow);
    EXPECT_EQ(body->Piece("Rocket").IsShown(), ammunition == ItemId::Rocket);
  }
}

TEST(ShootingTest, ADrawnBowHidesTheShieldOnTheOtherArm) {
  TestPlay play;
  play.Player().PlayerMob()->Armor()->EquipArmor(play.Give(ItemId::Shield), false, false);
  // These are the arms that hang from the camera, while the next line finds the body that others
  // see. The shield is a piece of both, and both have to follow the bow.
  const auto arms = play.Player().Camera()->MainCamera()->Object().Child("Hands")->Find<Engine::BodyRenderer>(true);
  const auto body = play.Player().PlayerMob()->PlayerGo()->Object().Find<Engine::BodyRenderer>(true);
  // The bow is put down again at the end, because a shield that stays hidden after the shot would
  // be just as wrong.
  for (const bool isDrawn : {false, true, false}) {
    play.Player().HandsController()->PlayBowShootAnimation(isDrawn, 1);
    EXPECT_NE(arms->Piece("Shield").IsShown(), isDrawn);
    EXPECT_NE(body->Piece("Shield").IsShown(), isDrawn);
  }
}

TEST(ShootingTest, ThrownThingsFlyOneAfterAnother) {
  TestPlay play;
  BuildWall(play);
  play.Give(ItemId::Snowball, 10);
  Shoot(play, 1);
  // One second of holding must throw three to five of the ten snowballs: neither a single one for
  // the whole press nor one for every tick.
  EXPECT_GE(play.Carries(ItemId::Snowball), 5);
  EXPECT_LE(play.Carries(ItemId::Snowball), 7);
  play.Tick(40);
  EXPECT_TRUE(play.Services().DropManager()->Items().empty());
}

TEST(ShootingTest, WithTheLastSnowballNoPaintingFalls) {
  constexpr Vector3i PICTURE = WALL - Vector3i(0, 0, 1);
  // The run with two snowballs proves that the throw reaches the painting and takes it down.
  // Without it the run with one could pass through a mere miss.
  for (const int snowballs : {1, 2}) {
    TestPlay play;
    BuildWall(play);
    play.Give(ItemId::Painting);
    play.Tap(WALL);
    ASSERT_EQ(play.Id(PICTURE), ItemId::Painting);
    play.Give(ItemId::Snowball, snowballs);
    Shoot(play, 0.05f);
    play.Tick(20);
    EXPECT_EQ(play.Id(PICTURE), snowballs == 1 ? ItemId::Painting : ItemId::Air) << "his hand is empty after the last";
  }
}

TEST(ShootingTest, APearlTakesHimAlong) {
  TestPlay play;
  BuildWall(play);
  play.Give(ItemId::Ender_Pearl, 1);
  const Engine::Vec3 before = play.Player().TrPosition();
  Shoot(play, 0.05f);
  play.Tick(20);
  EXPECT_GT(play.Player().TrPosition().z, before.z + 2);
  // He has to land on the near side of the wall and not inside or behind it, and the journey has
  // to cost him some of his health.
  EXPECT_LT(play.Player().TrPosition().z, float(WALL.z));
  EXPECT_LT(play.Player().PlayerStats()->Health(), 20);
}

TEST(ShootingTest, APearlCarriesHimThroughALowHallWithACarpet) {
  struct Case {
    const char* Name;
    BlockData Floor;
    bool HasRoom;
  };
  const Case cases[] = {
      {"a carpet", BlockData(ItemId::Carpet, 0).WithHeight(1), true},
      {"plates", BlockData(ItemId::Wooden_Pressure_Plate, 0).WithHeight(2), true},
      {"slabs", BlockData(ItemId::Stone_Slab, 0).WithHeight(7), false},
  };
  for (const Case& c : cases) {
    TestPlay play;
    BuildWall(play);
    play.Fill(TestPlay::START + Vector3i(-3, 0, 2), WALL + Vector3i(3, -1, -1), c.Floor);
    // The ceiling lies two blocks above the height of START, so whatever covers the floor takes
    // its height from those two blocks. The hall ends right before the wall.
    play.Fill(TestPlay::START + Vector3i(-3, 2, 2), WALL + Vector3i(3, 1, -1), BlockData(ItemId::Stone, 0));
    play.Give(ItemId::Ender_Pearl, 1);
    const Engine::Vec3 before = play.Player().TrPosition();
    Shoot(play, 0.05f);
    play.Tick(20);
    EXPECT_EQ(play.Player().TrPosition().z > before.z + 2, c.HasRoom) << c.Name;
    // The height is checked in every case, so a pearl that finds no room must not put him on top
    // of the ceiling either.
    EXPECT_LT(play.Player().TrPosition().y, TestPlay::START.y + 0.3f) << c.Name;
  }
}

TEST(ShootingTest, SplashPotionsReachWhoeverIsClose) {
  TestPlay play;
  const Vector3i fire = TestPlay::START + Vector3i(0, 0, 1);
  const Vector3i higher = fire + Vector3i(1, 2, 0);  // on top of a wall beside it
  play.Set(fire - Vector3i(0, 1, 0), ItemId::Netherrack);
  // This makes a pillar of two blocks beside the lower fire, and the upper fire burns on top of
  // it, level with the point from which the potion falls.
  play.Fill(fire + Vector3i(1, 0, 0), higher - Vector3i(0, 1, 0), BlockData(ItemId::Netherrack, 0));
  play.Set(fire, ItemId::Fire);
  play.Set(higher, ItemId::Fire);
  play.Tick(20);
  // Both fires must still burn after the wait, or finding them gone later would say nothing about
  // the potion.
  ASSERT_EQ(play.Id(fire), ItemId::Fire);
  ASSERT_EQ(play.Id(higher), ItemId::Fire);
  const ItemPtr water = play.Give(ItemId::Splash_Potion);
  const Engine::Vec3 above(fire.x, fire.y + 2, fire.z);
  ProjectileHelper::GetProjectile(*water, DimensionType::Upper, above, play.Services())
      ->Shoot(10, {90, 0, 0}, {0, -1, 0}, false, play.Player().PlayerMob(), nullptr, false, true, 0, true);
  play.Tick(30);
  EXPECT_EQ(play.Id(fire), ItemId::Air);
  EXPECT_EQ(play.Id(higher), ItemId::Air);
  EXPECT_TRUE(play.Services().DropManager()->Items().empty());
}

TEST(ShootingTest, ArrowsHurtWhomTheyMeet) {
  TestPlay play;
  const auto arrow = ProjectileHelper::GetProjectile(*play.Give(ItemId::Arrow), DimensionType::Upper,
                                                     Engine::Vec3(8, TestPlay::START.y + 1, 14), play.Services());
  // He stands in the path: the arrow starts at 14 and flies towards smaller z. It has no shooter,
  // so nobody is excepted from being hit.
  play.Stand(TestPlay::START, 0);
  Entity* met = nullptr;
  const auto hit = arrow->OnFlyFinish.Subscribe(
      std::function<void(bool, Entity*, Vector3i)>([&](bool, Entity* entity, Vector3i) { met = entity; }));
  arrow->Shoot(60, {0, 180, 0}, {0, 0, -1}, false, nullptr, nullptr, false, true, 0, true);
  play.Tick(10);
  EXPECT_EQ(met, play.Player().PlayerMob());
  // An arrow that hits somebody is used up, unlike one that sticks in a block. The shared pointer
  // still allows it to be asked.
  EXPECT_TRUE(arrow->IsDisposed());
}

TEST(ShootingTest, PiercingArrowsLeaveWideCreaturesBehind) {
  TestPlay play;
  const Vector3i place = TestPlay::START + Vector3i(0, 0, 4);
  Entity* elephant = play.Spawn(EntityId::Elephant, place);  // fills several blocks
  ASSERT_TRUE(elephant);
  const auto arrow = ProjectileHelper::GetProjectile(*ItemSet::GetItemClone(ItemId::Arrow, 0), DimensionType::Upper,
                                                     Engine::Vec3(place.x, place.y + 1, place.z - 4), play.Services());
  std::vector<Entity*> pierced, stopping;
  const auto hit =
      arrow->OnEntityHit.Subscribe(std::function<void(Entity&)>([&](Entity& e) { pierced.push_back(&e); }));
  const auto end = arrow->OnFlyFinish.Subscribe(
      std::function<void(bool, Entity*, Vector3i)>([&](bool, Entity* e, Vector3i) { stopping.push_back(e); }));
  // The 1 before the last argument lets the arrow pierce one creature; the other shots here pass
  // 0. It starts four blocks before the elephant.
  arrow->Shoot(60, {0, 0, 0}, {0, 0, 1}, false, play.Player().PlayerMob(), nullptr, false, true, 1, true);
  play.Tick(20);
  // The creature fills several blocks and the arrow crosses more than one of them, yet it may be
  // reported once. The flight then ends without an entity.
  EXPECT_EQ(pierced, std::vector<Entity*>{elephant});
  EXPECT_EQ(stopping, std::vector<Entity*>{nullptr}) << "the ground, and not the same creature again";
}

TEST(ShootingTest, OnlyALoyalTridentComesHome) {
  for (const bool isLoyal : {false, true}) {
    TestPlay play;
    BuildWall(play);
    const ItemPtr trident = ItemSet::GetItemClone(ItemId::Trident, 0);
    if (isLoyal)
      trident->ItemProperties.Enchantment.Enchantments.push_back(
          {.Level = 1, .EnchantmentType = EnchantmentType::Loyalty});
    ProjectileHelper::GetProjectile(*trident, DimensionType::Upper, Engine::Vec3(8, WALL.y, 9), play.Services())
        ->Shoot(40, {0, 0, 0}, {0, 0, 1}, false, play.Player().PlayerMob(), nullptr, true, true, 0, true);
    play.Tick(60);
    EXPECT_EQ(play.Carries(ItemId::Trident), isLoyal ? 1 : 0);
  }
}

TEST(ShootingTest, ALoyalTridentComesHomeOutOfLavaAndFire) {
  for (const ItemId heat : {ItemId::Flowing_Lava, ItemId::Fire})
    for (const bool isLoyal : {false, true}) {
      SCOPED_TRACE(ToString(heat) + (isLoyal ? ", loyal" : ", plain"));
      TestPlay play;
      // The bed of netherrack lies three blocks below WALL and the lava or fire one layer above
      // it, so the heat is level with the floor and the trident has to fly down into it.
      play.Fill(WALL - Vector3i(3, 3, 1), WALL + Vector3i(3, -3, 6), BlockData(ItemId::Netherrack, 0));
      play.Fill(WALL - Vector3i(3, 2, 1), WALL + Vector3i(3, -2, 6), BlockData(heat, 0));
      const ItemPtr trident = play.Give(ItemId::Trident);
      if (isLoyal) trident->ItemProperties.Enchantment.Enchantments = {{1, EnchantmentType::Loyalty}};
      // The loyal trident is thrown three times in a row, since it must also come home in a state
      // to be thrown again. The plain one is lost to him after the first throw.
      for (int time = 0; time < (isLoyal ? 3 : 1); ++time) {
        Shoot(play, 1.4f, Engine::Vec3(WALL.x, TestPlay::GROUND, WALL.z + 1));
        EXPECT_EQ(play.Carries(ItemId::Trident), 0);
        play.Tick(80);
        EXPECT_EQ(play.Carries(ItemId::Trident), isLoyal ? 1 : 0);
        // Lava must leave no drop, whether the trident was loyal or not. With fire this is left
        // open, as a plain trident may still lie there.
        EXPECT_TRUE(heat == ItemId::Fire || play.Services().DropManager()->Items().empty());
      }
    }
}

TEST(ShootingTest, WhatLeavesTheSkyOrTheLandComesDownOrHome) {
  struct Case {
    const char* Name;
    ItemId Thing;
    bool IsLoyal;
    int Height;
    float Pitch;  // degrees; above the horizon it counts down from 360
  };
  for (const Case& c : {Case{"an arrow into the sky", ItemId::Arrow, false, 110, 272},
                        Case{"a trident", ItemId::Trident, false, 110, 272},
                        Case{"a loyal trident into the sky", ItemId::Trident, true, 110, 272},
                        Case{"a loyal trident beyond the land", ItemId::Trident, true, 30, 0}}) {
    SCOPED_TRACE(c.Name);
    TestPlay play;
    const ItemPtr thing = ItemSet::GetItemClone(c.Thing, 0);
    if (c.IsLoyal)
      thing->ItemProperties.Enchantment.Enchantments.push_back(
          {.Level = 1, .EnchantmentType = EnchantmentType::Loyalty});
    // A pitch of 272 points 88 degrees upwards, as it counts down from 360, so the horizontal
    // direction shrinks to 0.1. The last case flies level, with the full 1.0.
    ProjectileHelper::GetProjectile(*thing, DimensionType::Upper, Engine::Vec3(24, c.Height, 24), play.Services())
        ->Shoot(60, {c.Pitch, 0, 0}, {0, 0, c.Pitch > 0 ? 0.1f : 1.0f}, false, play.Player().PlayerMob(), nullptr, true,
                true, 0, true);
    play.Tick(400);
    EXPECT_EQ(play.Carries(c.Thing), c.IsLoyal ? 1 : 0);
    const auto& left = play.Services().DropManager()->Items();
    // A loyal trident must be in the backpack and not also in the world, and the others must be in
    // the world. The loop below then checks that they lie near the ground and do not hang where
    // they left.
    ASSERT_EQ(left.size(), c.IsLoyal ? 0u : 1u);
    for (const auto& item : left) EXPECT_LT(item->ItemPosition.y, TestPlay::GROUND + 2);
  }
}

TEST(ShootingTest, NoArrowIsLostInFlight) {
  for (const bool isKilled : {false, true}) {
    TestPlay play;
    play.Give(ItemId::Arrow, 5);
    play.Give(ItemId::Bow);
    Shoot(play, 1.4f);
    // Saving before the crash keeps the arrow that is in the air; a crash alone would fall back to
    // an earlier state. The other run leaves in the ordinary way.
    if (isKilled) {
      play.Save();
      play.Crash();
    } else {
      play.ComeBack();
    }
    play.Tick(20);
    // The arrow has fallen where it was, perhaps close enough to be collected.
    EXPECT_EQ(play.Carries(ItemId::Arrow) + int(play.Services().DropManager()->Items().size()), 5);
  }
}

TEST(ShootingTest, ALoyalTridentThatFliesTowardsLavaWhenHeLeavesComesHome) {
  TestPlay play;
  play.Fill(WALL - Vector3i(3, 4, 3), WALL + Vector3i(3, -2, 3), BlockData(ItemId::Flowing_Lava, 0));
  const ItemPtr trident = ItemSet::GetItemClone(ItemId::Trident, 0);
  trident->ItemProperties.Enchantment.Enchantments = {{1, EnchantmentType::Loyalty}};
  // It starts above the pool at a speed of 1, and no tick passes before he leaves, so it is saved
  // in the air and not yet in the lava.
  ProjectileHelper::GetProjectile(*trident, DimensionType::Upper, Engine::Vec3(WALL.x, WALL.y + 3, WALL.z),
                                  play.Services())
      ->Shoot(1, {90, 0, 0}, {0, -1, 0}, false, play.Player().PlayerMob(), nullptr, true, true, 0, true);
  play.ComeBack();
  play.Tick(100);
  EXPECT_EQ(play.Carries(ItemId::Trident), 1);
}

// An arrow that nobody may pick up comes back as such.
TEST(ShootingTest, AShotInFlightIsSavedWithItsRights) {
  TestPlay play;
  ProjectileHelper::GetProjectile(*ItemSet::GetItemClone(ItemId::Arrow, 0), DimensionType::Upper,
                                  Engine::Vec3(8, TestPlay::START.y + 20, 14), play.Services())
      ->Shoot(1, {0, 0, 0}, {0, 0, 1}, false, nullptr, nullptr, false, true, 0, false);
  play.Save();
  play.Crash();
  play.Tick(40);
  ASSERT_EQ(play.Services().DropManager()->Items().size(), 1u);
  EXPECT_FALSE(play.Services().DropManager()->Items()[0]->CanBeAddedToInventory);
}

// Servers are told of each thing that falls, and let everybody take it.
TEST(ShootingTest, AnEndlessBowLeavesNoArrowsInARound) {
  TestPlay play;
  play.Services().GameData()->WorldData.MultiplayerType = KitloCore::MultiplayerType::SkyWars;
  int told = 0;
  const auto listener = play.Services().DropManager()->ItemDropped.Subscribe(
      [&](const ItemPtr&, DimensionType, Vector3i, bool) { ++told; });
  // The order matters, because told is never reset: it must still be 0 after the first shot and
  // rise to 1 with the second.
  for (const bool isReal : {false, true}) {
    ProjectileHelper::GetProjectile(*ItemSet::GetItemClone(ItemId::Arrow, 0), DimensionType::Upper,
                                    Engine::Vec3(8, TestPlay::START.y + 2, 14), play.Services())
        ->Shoot(1, {0, 0, 0}, {0, 0, 1}, false, nullptr, nullptr, false, true, 0, isReal);
    play.Tick(40);
    EXPECT_EQ(told, isReal ? 1 : 0);
  }
  // The mode is set back while play still exists, so that its end runs as an ordinary single game.
  play.Services().GameData()->WorldData.MultiplayerType = KitloCore::MultiplayerType::None;
}

TEST(ShootingTest, RiptideThrowsHimAlongInTheRain) {
  for (const bool rains : {false, true}) {
    SCOPED_TRACE(rains);
    TestPlay play({.GameType = KitloCore::GameType::Creative, .Device = KitloCore::DevicePerformance::High});
    const ItemPtr trident = play.Give(ItemId::Trident);
    trident->ItemProperties.Enchantment.Enchantments = {{3, EnchantmentType::Riptide}};
    if (rains) play.Services().WeatherController()->SetCreativeWeather(KitloCore::WeatherType::Rain);
    const Engine::Vec3 start = play.Player().TrPosition();
    Shoot(play, 1.4f);
    play.Tick(10);
    // The comparison works both ways: in the rain he must have moved more than 3 blocks, and in
    // dry weather he must not.
    EXPECT_EQ(Engine::Length(play.Player().TrPosition() - start) > 3, rains);
    play.Tick(60);
    EXPECT_EQ(play.Carries(ItemId::Trident), 1) << "he keeps it";
    // A trident that carries him is not thrown, so in both kinds of weather it stays with him and
    // nothing lies on the ground.
    EXPECT_TRUE(play.Services().DropManager()->Items().empty());
  }
}

TEST(ShootingTest, ARaisedShieldTurnsArrows) {
  TestPlay play;
  play.Stand(TestPlay::START);  // looks North
  Entity* zombie = play.Spawn(EntityId::Zombie, TestPlay::START + Vector3i(0, 0, 4));
  ASSERT_TRUE(zombie);
  play.Give(ItemId::Shield);
  play.Player().HandsController()->ShieldController().ActivateShield();
  const float health = play.Player().PlayerStats()->Health();
  // The blow is dealt directly, with an arrow as its item and the zombie as its source, so the
  // result does not depend on anybody's aim.
  play.Player().PlayerMob()->ProduceImpact(3, {0, 0, -1}, ItemSet::GetItemClone(ItemId::Arrow, 0, 1),
                                           DamageType::Skeleton, zombie);
  EXPECT_EQ(play.Player().PlayerStats()->Health(), health);
  // No tick passes between the blow and this check, so the arrow that was turned back is still in
  // flight.
  EXPECT_EQ(BaseProjectile::InFlight.size(), 1u) << "it flies back";
}

}  // namespace
}  // namespace Qel::Quarvo
