// People live in houses of two storeys: who follows them there comes upstairs, too.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <memory>

#include "entities/LivingCreature.h"
#include "entities/ai/CreatureBrains.h"
#include "entities/ai/actions/ChaseAndAttackCreatureAction.h"
#include "entities/species/tame/Wolf.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/VectorExtension.h"
#include "input/body/PlayerMob.h"
#include "mechanics/fixtures/Door.h"
#include "native/places/Sketch.h"
#include "player/stats/IPlayerStats.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IControllable.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/game/TestPlay.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

using Engine::Vec3;

// Its floors are of slabs, or its rooms are only two blocks high and have carpets. A mat lies before its open door.
// Places count from the corner of the plot: the door looks at z 0, and the stairs go up along the east wall.
class House {
 public:
  // Both are given as in the unturned house, so they must go through At before they are used in
  // the world.
  static constexpr Vector3i DOOR{4, 1, 1};
  // The height of BED suits both kinds of house: y 5 is the first block above a slab floor at y 4,
  // and the upper one of the two free blocks above a plank floor at y 3.
  static constexpr Vec3 GARDEN{4, 1, -10}, BED{2, 5, 9};

  // Takes 0 to 3 quarter turns, which also choose the kind: odd turns build the slab house, even
  // ones the low house with carpets. The model is turned before it is copied, so its own x, y and
  // z need only the corner added.
  explicit House(int turns) : _turns(turns) {
    Play.Services().GameSettings()->SetDifficulty(KitloCore::LevelDifficulty::Normal);
    const std::shared_ptr<const Native::Model> model = Draw(turns % 2 == 1).Turned(turns).Finish();
    for (int y = 0; y < model->SizeY; ++y)
      for (int x = 0; x < model->SizeX; ++x)
        for (int z = 0; z < model->SizeZ; ++z)
          if (const Native::Mark& mark = model->At(x, y, z); mark.What == Native::Mark::Use::Place)
            Play.Set(CORNER + Vector3i(x, y, z), mark.Block);
    // The door is placed shut and this opens it, so a test's first call of UseDoor shuts it.
    UseDoor();
  }

  // Only toggles, so the caller has to know which state the door is in.
  void UseDoor() {
    const Vector3i place = RoundToV3i(At(ToV3(DOOR)));
    Play.Services().TileEntityManager()->GetDoor<Door>(Play.World().CurrentDimension(), place)->OpenCloseDoor();
  }
  Vec3 At(Vec3 p) const {
    // One entry for each quarter turn, the same turns the sketch is given. The door at (4, 1, 1)
    // comes to (1, 1, 4), (4, 1, 10) and (10, 1, 4) after one, two and three of them. Since the
    // corner is added as well, this takes places and not directions: an offset has to be added
    // before the call.
    const Vec3 turned[] = {
        p, {p.z, p.y, WIDTH - 1 - p.x}, {WIDTH - 1 - p.x, p.y, DEPTH - 1 - p.z}, {DEPTH - 1 - p.z, p.y, p.x}};
    return ToV3(CORNER) + turned[_turns];
  }
  LivingCreature& Spawn(EntityId id, Vec3 place) {
    return dynamic_cast<LivingCreature&>(*Play.Spawn(id, RoundToV3i(At(place))));
  }
  // Steers towards one point after another, at most 200 steps for each. Only x and z decide
  // whether he has arrived, so the same way serves for both heights of storey. A failed assertion
  // leaves this method alone, and the calling test runs on.
  void Walk(std::initializer_list<Vec3> way) {  // on his own feet
    for (const Vec3& point : way) {
      const Vec3 goal = At(point);
      const auto left = [&] { return goal - Play.Player().TrPosition(); };
      for (int i = 0; i < 200 && std::hypot(left().x, left().z) > 0.3f; ++i) {
        Play.Player().Controls()->Move({0, 1});
        Play.Aim({goal.x, Play.Player().TrPosition().y + 1.1f, goal.z});
      }
      ASSERT_LT(std::hypot(left().x, left().z), 0.4f) << "he got stuck";
    }
  }
  // Over the mat, through the door, to the foot of the stairs at x 7, then straight up along z.
  // The corner points keep him clear of the door frame and let him meet the stairs head-on.
  void GoToBed() { Walk({{4, 1, 0}, {4, 1, 2.5f}, {7, 1, 2.5f}, {7, 5, 9}, BED}); }
  void GoOut() { Walk({{7, 5, 9}, {7, 1, 2.5f}, {4, 1, 2.5f}, {4, 1, 0}, GARDEN}); }

  TestPlay Play;

 private:
  static constexpr int WIDTH = 9, DEPTH = 12;
  static constexpr Vector3i CORNER{2, TestPlay::GROUND, 2};

  static Native::Sketch Draw(bool hasSlabs) {
    using namespace Native::Marks;
    using KitloCore::ItemId;
    const Native::Mark floor = hasSlabs ? Slab(ItemId::Wood_Slab) : Plain(ItemId::Wooden_Planks);
    // The distance from floor to floor. Slab rooms are three blocks high, from y 1 to 3, and the
    // others two, y 1 and 2. The roof is at twice this, 8 or 6, which fits the sketch's height of
    // 9.
    const int storey = hasSlabs ? 4 : 3;
    Native::Sketch out(WIDTH, 9, DEPTH);
    out.Fill(0, 0, 1, 8, 2 * storey, 11, Plain(ItemId::Cobblestone));
    for (int y : {0, storey}) {
      // Hollows out the solid block filled above, leaving walls one block thick at x 0 and 8 and
      // at z 1 and 11.
      out.Fill(1, y, 2, 7, y, 10, floor), out.Fill(1, y + 1, 2, 7, y + storey - 1, 10, AIR);
      if (!hasSlabs) out.Fill(1, y + 1, 2, 7, y + 1, 10, Carpet(1));
    }
    out.Put(DOOR.x, DOOR.y, DOOR.z, Native::Marks::Door(North)), out.Put(DOOR.x, DOOR.y, DOOR.z - 1, Carpet(1));
    // The stairwell goes through the upper floor and the block above it, where a carpet may lie.
    // It must be cut before the stairs are set, as the topmost stair stands in its last cell and
    // would be erased.
    out.Fill(7, storey, 3, 7, storey + 1, 3 + storey, AIR);
    // In the slab house the lowest stair replaces a piece of the floor at z 3, and the top one is
    // at y 4, z 7. In the other they run from y 1, z 4 to y 3, z 6.
    for (int y = hasSlabs ? 0 : 1; y <= storey; ++y) out.Put(7, y, 3 + y, Stairs(ItemId::Oak_Wood_Stairs, North));
    return out;
  }

  const int _turns;
};

// An offset in the unturned house, four blocks further from the door. It is added to GARDEN before
// At turns the sum.
constexpr Vec3 BEHIND{0, 0, -4};

TEST(House, AZombieFollowsUpstairsAndStrikes) {
  for (int turns = 0; turns < 4; ++turns) {
    House house(turns);
    TestPlay& play = house.Play;
    play.Services().VantorEvents()->SetTime(24000 + 18000);
    play.Stand(RoundToV3i(house.At(House::GARDEN)));
    const LivingCreature& zombie = house.Spawn(EntityId::Zombie, House::GARDEN + BEHIND);
    // They start four blocks apart, so coming within three shows that the zombie is already after
    // him before he goes in.
    play.TickUntil([&] { return Engine::Length(zombie.Position() - play.Player().TrPosition()) < 3; });
    house.GoToBed();
    // Blows taken on the way do not count: the health is filled up only once he is at the bed, so
    // the loss awaited next must happen upstairs.
    play.Player().PlayerStats()->SetHealth(20);
    play.TickUntil([&] { return play.Player().PlayerStats()->Health() < 20; }, 600);
  }
}

TEST(House, AZombieDoesNotTurnBackOnTheStairsWhenThePlayerWalksAbout) {
  for (int turns = 0; turns < 4; ++turns) {
    House house(turns);
    TestPlay& play = house.Play;
    LivingCreature& zombie = house.Spawn(EntityId::Zombie, {3, 1, 3});
    // Starts the chase directly, so this test does not depend on the zombie noticing the player.
    CreatureActions::Play<ChaseAndAttackCreatureAction>(dynamic_cast<CreatureBrains&>(*zombie.Controller()),
                                                        *play.Player().PlayerMob(), 64.0f, 1.5f);
    int ticks = 0;
    play.TickUntil(
        [&] {
          // The condition also moves the player. At counts 1, 6, 11, 16 and 21 he is put at z 9,
          // 8, 7, 6 and 5 of the upper room, and at 26 he is back at 9, so the chaser's goal keeps
          // changing while it climbs.
          if (++ticks % 5 == 1) play.Stand(RoundToV3i(house.At(House::BED - Vec3(0, 0, ticks / 5 % 5))));
          return zombie.Position().y > house.At(House::BED).y - 1;
        },
        200);
  }
}

TEST(House, NobodyFollowsThroughAShutDoor) {
  // Unturned, because the check below compares z alone, and only here does the front wall face
  // lower z with the garden before it.
  House house(0);
  TestPlay& play = house.Play;
  play.Services().VantorEvents()->SetTime(24000 + 18000);
  play.Stand(RoundToV3i(house.At(House::GARDEN)));
  const LivingCreature& zombie = house.Spawn(EntityId::Zombie, House::GARDEN + BEHIND);
  play.TickUntil([&] { return Engine::Length(zombie.Position() - play.Player().TrPosition()) < 3; });
  house.Walk({{4, 1, 0}, {4, 1, 3}});
  house.UseDoor();
  play.Player().PlayerStats()->SetHealth(20);
  const float wall = house.At(ToV3(House::DOOR)).z;
  for (int i = 0; i < 1200; ++i) {
    play.Tick();
    ASSERT_LT(zombie.Position().z, wall) << i;
  }
  EXPECT_EQ(play.Player().PlayerStats()->Health(), 20);
}

TEST(House, AnArmourStandInTheCornerBesideTheDoorKeepsNoPetOut) {
  for (int turns = 0; turns < 4; ++turns)
    for (const float side : {-1.0f, 1.0f}) {
      House house(turns);
      TestPlay& play = house.Play;
      // The stand is inside, at x 3 or 5 and z 2, diagonally behind the door, so the straight way
      // in at x 4 stays free.
      ASSERT_TRUE(play.Spawn(EntityId::ArmorStand, RoundToV3i(house.At(ToV3(House::DOOR) + Vec3(side, 0, 1)))));
      play.Stand(RoundToV3i(house.At({2, 1, 9})));
      for (const EntityId kind : {EntityId::Wolf, EntityId::Ocelot}) {
        SCOPED_TRACE(ToString(kind) + " " + std::to_string(turns) + " " + std::to_string(side));
        const LivingCreature& pet = house.Spawn(kind, House::GARDEN);
        auto& mind = dynamic_cast<Tameable&>(*pet.Controller());
        mind.SetOwnerId(play.Player().PlayerOfflineId());
        // Plans anew now that the owner is known.
        mind.PlanAction();
        const auto isFar = [&] { return Engine::Distance(pet.Position(), play.Player().TrPosition()) > 4; };
        // A plain loop with an expectation after it, so that one pet left outside is reported with
        // its trace and the remaining cases still run.
        for (int i = 0; i < 400 && isFar(); ++i) play.Tick();
        EXPECT_FALSE(isFar());
      }
    }
}

TEST(House, ADogComesUpstairsRestsThereAndComesAlong) {
  for (int turns = 0; turns < 4; ++turns) {
    House house(turns);
    TestPlay& play = house.Play;
    play.Stand(RoundToV3i(house.At(House::GARDEN)));
    const LivingCreature& dog = house.Spawn(EntityId::Wolf, House::GARDEN + BEHIND);
    auto& wolf = dynamic_cast<Wolf&>(*dog.Controller());
    wolf.SetOwnerId(play.Player().PlayerOfflineId());
    // Sitting keeps the dog in the garden until its owner is upstairs, so it has to find the way
    // without having followed at his heels.
    wolf.SetIsSitting(true);
    house.GoToBed();
    wolf.SetIsSitting(false);
    const auto isBeside = [&] {
      const Vec3 way = dog.Position() - play.Player().TrPosition();
      // The storeys are at least three blocks apart, so the limit on height rules out a dog
      // waiting in the room below.
      return std::abs(way.y) < 1 && Engine::Length(way) < 6;
    };
    play.TickUntil(isBeside, 600);
    int rest = 0;
    for (int i = 0; i < 600; ++i) {
      const Vec3 before = dog.Position();
      play.Tick();
      // Counts the ticks in which it did not move at all. More than 100 of the 600 must be such,
      // so a dog that paces without end fails.
      rest += dog.Position() == before;
    }
    EXPECT_GT(rest, 100);
    house.GoOut();
    play.TickUntil(isBeside, 600);
  }
}

}  // namespace
}  // namespace Qel::Quarvo
