// Villagers' days, and the golems that guard them.
#include <gtest/gtest.h>

#include <algorithm>

#include "blocks/Is.h"
#include "building/cursor/CubeCursor.h"
#include "engine/base/Random.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/MeshRenderer.h"
#include "engine/scene/Scenes.h"
#include "entities/LivingCreature.h"
#include "entities/ai/actions/SimpleActions.h"
#include "entities/drops/DropableItem.h"
#include "entities/drops/ItemHelper.h"
#include "entities/movement/MovementController.h"
#include "entities/species/village/IronGolem.h"
#include "entities/species/village/Villager.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/VectorExtension.h"
#include "input/body/PlayerMob.h"
#include "items/ItemSet.h"
#include "mechanics/fixtures/Door.h"
#include "shell/GameData.h"
#include "shell/IVantorEvents.h"
#include "shell/UIElement.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/game/TestPlay.h"
#include "world/BlockDataPosition.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

// Googletest builds a new fixture for each TEST_F, so a test starts with its own Play, at noon and
// with the player out of the way. The helpers place creatures, doors and houses. The tests then
// tick the game and ask the villager, the door or the list of creatures what has come of it.
struct VillageTest : testing::Test {
  static constexpr Vector3i START = TestPlay::START;
  static constexpr int64_t NOON = 6000, MIDNIGHT = 18000;
  TestPlay Play;

  VillageTest() {
    SetTime(NOON);
    Play.Stand(START + Vector3i(0, 0, -20));  // so far away that nobody turns to him
  }
  // The day tick is added to 24000, so NOON becomes 30000 and MIDNIGHT 42000. Going from MIDNIGHT
  // back to NOON therefore turns the clock back by 12000 rather than on to the next morning.
  void SetTime(int64_t dayTick) { Play.Services().VantorEvents()->SetTime(24000 + dayTick); }
  // A null result covers both a refused spawn and an entity that is no LivingCreature. It throws
  // because googletest's fatal assertions work only in functions that return void, and this one
  // returns a reference.
  LivingCreature& Spawn(EntityId id, Vector3i place) {
    auto* creature = dynamic_cast<LivingCreature*>(Play.Spawn(id, place));
    if (!creature) throw std::runtime_error("It was refused");
    return *creature;
  }
  // The cast is to a reference, so an id whose controller is no Villager ends the test with
  // std::bad_cast instead of handing on a null.
  Villager& SpawnVillager(EntityId profession, Vector3i place) {
    return dynamic_cast<Villager&>(*Spawn(profession, place).Controller());
  }
  int Count(EntityId id) {
    return int(std::ranges::count(Play.Services().EntityLifeCycleSystem()->GetLivingCreatureEntities(), id,
                                  [](const LivingCreature* creature) { return creature->Id(); }));
  }
  static void Fill(Villager& villager, ItemId food, int count) {
    villager.Backpack.Add(ItemSet::GetItemClone(food, 0), count, false);
  }
  // Counts pieces and not stacks: three loaves in one slot are 3.
  static int Holds(const Villager& villager, ItemId food) {
    return villager.Backpack.GetItemsCount([=](const Item& item) { return item.ItemId == food; });
  }
  // Builds a house of 7 x 7 blocks, with a door in the middle of its south wall.
  void BuildHouse(Vector3i corner, ItemId door = ItemId::Wooden_door) {
    // The order matters. A solid block is filled first, its inside is then hollowed out, the roof
    // is laid on top, and last a gap two blocks high is cut for the door. Both corners of a Fill
    // belong to it, so offsets 0 to 6 make 7 blocks, with 5 x 5 free inside.
    Play.Fill(corner, corner + Vector3i(6, 2, 6), BlockData(ItemId::Cobblestone, 0));
    Play.Fill(corner + Vector3i(1, 0, 1), corner + Vector3i(5, 2, 5), BlockData());
    Play.Fill(corner + Vector3i(0, 3, 0), corner + Vector3i(6, 3, 6), BlockData(ItemId::Wooden_Planks, 0));
    Play.Fill(corner + Vector3i(3, 0, 0), corner + Vector3i(3, 1, 0), BlockData());
    PlaceDoor(corner + Vector3i(3, 0, 0), door);
  }
  // Builds the blocks of the door first and then registers its tile entity, which is what DoorAt
  // looks up. A failing ASSERT_TRUE leaves this function but not the test that called it. The
  // entity is registered for the Upper dimension while DoorAt asks for the current one, so the two
  // agree only while the test plays in Upper.
  void PlaceDoor(Vector3i place, ItemId kind = ItemId::Wooden_door) {
    const BlockDataPosition position = Play.World().GetBlockDataPosition(place);
    const auto door = DoorManager::Construct(position, {0, 0, 1}, kind, 0, Play.Services());
    ASSERT_TRUE(door && DoorManager::Build(*door, position, Play.Services(), false));
    Play.Services().TileEntityManager()->RegisterTileEntity(DimensionType::Upper, kind, place, "");
  }
  // Needs a door registered at exactly this place, which is the lower block given to PlaceDoor.
  // For a house that is its corner plus (3, 0, 0). The result is dereferenced unchecked.
  Door& DoorAt(Vector3i place) {
    return *Play.Services().TileEntityManager()->GetDoor<Door>(Play.World().CurrentDimension(), place);
  }
};

TEST_F(VillageTest, AHouseHasARoofAndWalls) {
  BuildHouse(START);
  Villager& villager = SpawnVillager(EntityId::Butcher, START + Vector3i(3, 0, 3));
  EXPECT_TRUE(villager.InHouse(false));
  // Moves him by hand and then refreshes his movement state, with no game tick between, so that he
  // cannot walk off before he is asked.
  const auto stand = [&](int x, int z) {
    villager.Creature()->SetTransform({START.x + x, START.y, START.z + z});
    villager.Creature()->MovementController()->UpdateInPlace();
  };
  stand(3, -3);
  EXPECT_FALSE(villager.InHouse(true)) << "in the open";
  stand(3, 0);
  // The two answers for the same spot show what the argument does: with true the doorway counts as
  // part of the house, with false it does not.
  EXPECT_TRUE(villager.InHouse(true)) << "in the doorway";
  EXPECT_FALSE(villager.InHouse(false));
  stand(3, 3);
  Play.Set(START + Vector3i(3, 0, 3), ItemId::Flowing_Water);
  // He has not moved, but the block he stands in has changed to water, so his movement state must
  // be refreshed before he is asked again.
  villager.Creature()->MovementController()->UpdateInPlace();
  EXPECT_FALSE(villager.InHouse(false)) << "in a well";
  Play.Set(START + Vector3i(3, 0, 3), ItemId::Air);
  // The ladder runs from height 0 to 14 and takes the place of the roof block at height 3 in its
  // column. The next cover there is the plank at height 22, with seven blocks of air below it. He
  // stands in the column beside the ladder.
  Play.Fill(START + Vector3i(3, 0, 5), START + Vector3i(3, 14, 5), BlockData(ItemId::Ladder, 0));
  Play.Set(START + Vector3i(3, 22, 5), ItemId::Wooden_Planks);
  stand(3, 4);
  EXPECT_TRUE(villager.InHouse(false)) << "in a tower";
  // This swaps the whole layer at height 3 for leaves, the ladder's block included. He then stands
  // at (2, 3), away from the ladder, so that the leaves are what is above him.
  Play.Fill(START + Vector3i(0, 3, 0), START + Vector3i(6, 3, 6), BlockData(ItemId::Leaves, 0));
  stand(2, 3);
  EXPECT_FALSE(villager.InHouse(false)) << "a tree is no roof";
}

TEST_F(VillageTest, AtNightHeGoesHomeAndShutsTheDoor) {
  BuildHouse(START);
  Villager& villager = SpawnVillager(EntityId::Butcher, START + Vector3i(5, 0, -5));
  Door& door = DoorAt(START + Vector3i(3, 0, 0));
  // He gets some time by day first, so that nightfall finds him in the middle of his daily doings
  // and not just spawned.
  Play.Tick(200);
  SetTime(MIDNIGHT);
  Play.TickUntil([&] { return !door.IsClosed(); });
  // Being inside is not enough: InHouse(false) excludes the doorway, and the door must be shut
  // behind him. The 200 ticks that follow show that he does not come out again during the night.
  Play.TickUntil([&] { return villager.InHouse(false) && door.IsClosed(); });
  Play.Tick(200);
  EXPECT_TRUE(villager.InHouse(false));
  EXPECT_TRUE(door.IsClosed());
  SetTime(NOON);
  // Here InHouse takes true, so that he has to be clear of the doorway as well before he counts as
  // gone.
  Play.TickUntil([&] { return !villager.InHouse(true) && door.IsClosed(); });
}

TEST_F(VillageTest, FromBehindHisHouseHeGetsHomeOverTheDoormat) {
  BuildHouse(START);
  // A carpet lies on either side of the door. He starts at z 10, beyond the north wall at z 6, so
  // he has to walk round the house to the door at z 0 and cross both carpets.
  for (const int z : {-1, 1}) Play.Set(START + Vector3i(3, 0, z), BlockData(ItemId::Carpet, 0).WithHeight(1));
  Villager& villager = SpawnVillager(EntityId::Butcher, START + Vector3i(3, 0, 10));
  SetTime(MIDNIGHT);
  Play.TickUntil([&] { return villager.InHouse(false); }, 400);
}

TEST_F(VillageTest, HeGoesThroughAnIronDoorWithPlatesAndDoesNotHoldItOpen) {
  BuildHouse(START, ItemId::Iron_Door);
  // The plates lie directly before and behind the door. Whoever came to rest on one of them would
  // keep the door open, so the waits below ask for a closed door together with his being inside,
  // or outside.
  for (const int side : {-1, 1})
    Play.Set(START + Vector3i(3, 0, side), BlockData(ItemId::Stone_Pressure_Plate, 0).WithHeight(2));
  Villager& villager = SpawnVillager(EntityId::Butcher, START + Vector3i(5, 0, -5));
  const Door& door = DoorAt(START + Vector3i(3, 0, 0));
  SetTime(MIDNIGHT);
  Play.TickUntil([&] { return villager.InHouse(false) && door.IsClosed(); }, 300);
  Play.Tick(200);
  EXPECT_TRUE(villager.InHouse(false));
  EXPECT_TRUE(door.IsClosed());
  SetTime(NOON);
  Play.TickUntil([&] { return !villager.InHouse(true) && door.IsClosed(); }, 300);
}

TEST_F(VillageTest, ADoorThatHeCannotReachIsPassedOverForTheNext) {
  // This house covers x from -11 to -5, and its door is at (-8, 0, 2).
  const Vector3i other = START + Vector3i(-11, 0, 2);
  BuildHouse(START, ItemId::Iron_Door);
  BuildHouse(other);
  // From here the iron door is about 3 blocks away and the wooden one about 13. The iron one has
  // no plates this time, so the nearer door is the one he cannot use.
  Villager& villager = SpawnVillager(EntityId::Butcher, START + Vector3i(4, 0, -3));
  SetTime(MIDNIGHT);
  Play.TickUntil([&] { return villager.InHouse(false); }, 400);
  // Tells which house he is in. The other house ends at START.x - 5, so its limit is START.x - 4,
  // while the first house begins at START.x.
  EXPECT_LT(villager.Position().x, float(other.x + 7));
}

TEST_F(VillageTest, AtNightHeLeavesAGuestAndGoesHome) {
  BuildHouse(START);
  Villager& villager = SpawnVillager(EntityId::Butcher, START + Vector3i(3, 0, -5));
  Play.Stand(START + Vector3i(3, 0, -7));
  // Night must not fall before he is idling with the guest two blocks away, or the test would not
  // show that he breaks off for home.
  Play.TickUntil([&] { return villager.Active<IdleCreatureAction>(); });
  SetTime(MIDNIGHT);
  Play.TickUntil([&] { return villager.InHouse(false); }, 300);
}

TEST_F(VillageTest, AtNightHeLeavesNoCustomerButFleesFromAZombie) {
  BuildHouse(START);
  Villager& villager = SpawnVillager(EntityId::Butcher, START + Vector3i(3, 0, -12));
  SetTime(MIDNIGHT);
  // He starts 12 blocks from the door and has to be running before the trade begins, so that there
  // is a walk home for the trade to interrupt.
  Play.TickUntil([&] { return villager.Creature()->IsRunning(); }, 300);
  villager.SetIsTrading(true);
  const Engine::Vec3 before = villager.Position();
  // The distance as the crow flies from where the trade began, not the length of the path.
  const auto way = [&] { return Engine::Length(villager.Position() - before); };
  Play.Tick(200);
  EXPECT_LT(way(), 1);
  LivingCreature& zombie = Spawn(EntityId::Zombie, villager.Creature()->VoxelPosition() + Vector3i(5, 0, 0));
  // He is still trading at this point, so this shows that the zombie outweighs the customer.
  Play.TickUntil([&] { return way() > 5; }, 200);
  // The zombie has to go and the trade has to end before he can be expected home, since both have
  // just been shown to keep him from it.
  Play.Services().EntityLifeCycleSystem()->DisposeEntity(zombie.Chunk(), zombie);
  villager.SetIsTrading(false);
  Play.TickUntil([&] { return villager.InHouse(false); }, 600);
}

TEST_F(VillageTest, AGuestDoesNotKeepHimInTheWell) {
  const Vector3i well = START + Vector3i::Down, corner(1, 0, 1);
  // A pool of 3 x 3 blocks, one deep, with the villager in its middle. The guest stands on dry
  // ground three blocks from him.
  Play.Fill(well - corner, well + corner, BlockData(ItemId::Flowing_Water, 0));
  const LivingCreature& villager = Spawn(EntityId::Butcher, well);
  Play.Stand(START + Vector3i(0, 0, -3));
  Play.TickUntil([&] { return !villager.InLiquid() && villager.IsGrounded(); }, 600);
}

TEST_F(VillageTest, OnHisWayHomeHeWadesThroughADitch) {
  BuildHouse(START);
  // The ditch is one block wide and one deep, and lies between him at z -7 and the door at z 0. It
  // reaches from x -20 to 20, so going round its nearer end would take him 18 blocks aside.
  Play.Fill(START + Vector3i(-20, -1, -4), START + Vector3i(20, -1, -4), BlockData(ItemId::Flowing_Water, 0));
  SetTime(MIDNIGHT);
  const Villager& villager = SpawnVillager(EntityId::Butcher, START + Vector3i(3, 0, -7));
  Play.TickUntil([&] { return const_cast<Villager&>(villager).InHouse(false); }, 300);
}

// His room has no door of its own.
TEST_F(VillageTest, WhoFindsNoWayToTheNearestDoorStrolls) {
  BuildHouse(START);
  // The wall at z 2 leaves a strip behind the door at z 1 and a closed room from z 3 to 5, where
  // he stands. The door is near, but no path leads to it.
  Play.Fill(START + Vector3i(1, 0, 2), START + Vector3i(5, 2, 2), BlockData(ItemId::Cobblestone, 0));
  const Villager& villager = SpawnVillager(EntityId::Butcher, START + Vector3i(3, 0, 4));
  float way = 0;
  for (int i = 0; i < 2400; ++i) {
    const Engine::Vec3 before = villager.Position();
    Play.Tick();
    // Adds up the steps tick by tick. Within a room of 5 x 3 blocks the distance from start to end
    // could never come near 30, however much he walked.
    way += Engine::Length(villager.Position() - before);
  }
  EXPECT_GT(way, 30);
}

TEST_F(VillageTest, WhoComesHomeToAGuestTurnsToHimInsideAndNotInTheDoor) {
  BuildHouse(START);
  Play.Stand(START + Vector3i(3, 0, 4));
  const Door& door = DoorAt(START + Vector3i(3, 0, 0));
  Villager &first = SpawnVillager(EntityId::Butcher, START + Vector3i(3, 0, -5)),
           &second = SpawnVillager(EntityId::Cleric, START + Vector3i(4, 0, -7));
  SetTime(MIDNIGHT);
  Play.TickUntil([&] { return first.InHouse(false) && second.InHouse(false) && door.IsClosed(); }, 400);
  // The guest leaves the room and now stands outside, two blocks in front of the door. Anyone who
  // turned to him from the doorway would have it open.
  Play.Stand(START + Vector3i(3, 0, -2));
  Play.Tick(100);
  EXPECT_TRUE(door.IsClosed()) << "somebody looks out at him";
}

TEST_F(VillageTest, ADoorStaysOpenForWhoLooksAsideBeforeIt) {
  PlaceDoor(START);
  Door& door = DoorAt(START);
  Villager& villager = SpawnVillager(EntityId::Butcher, START + Vector3i(0, 0, -1));
  for (const float yaw : {0.0f, 60.0f, -60.0f}) {
    villager.Creature()->SetLook(yaw);
    // The villager is ticked by hand, so that each check follows exactly one tick of his with the
    // given yaw. Yaw 0 looks along +z, straight at the door. It stays open up to 60 degrees to
    // either side and closes when he faces the other way.
    villager.OnTick(1);
    EXPECT_FALSE(door.IsClosed()) << yaw;
  }
  villager.Creature()->SetLook(180);
  villager.OnTick(1);
  EXPECT_TRUE(door.IsClosed()) << "he goes away";
}

// He looks along the wall when somebody beside the door has talked to him.
TEST_F(VillageTest, FromADoorwayHeGoesInOrOutWhereverHeLooks) {
  BuildHouse(START);
  const Vector3i doorway = START + Vector3i(3, 0, 0);
  Villager& villager = SpawnVillager(EntityId::Butcher, doorway);
  // Tries 24 headings, 15 degrees apart. ForceMoveTo writes the goal to place, and the goal must
  // lie one block north or south of the doorway on the same level. The game is not ticked, so he
  // stays in the doorway all along.
  for (int yaw = 0; yaw < 360; yaw += 15) {
    villager.Creature()->SetLook(float(yaw));
    Vector3i place;
    ASSERT_TRUE(villager.ForceMoveTo(place, true)) << yaw;
    EXPECT_EQ(place.y, doorway.y) << yaw;
    EXPECT_EQ(std::abs(place.z - doorway.z), 1) << yaw;
  }
}

// On each side the roof reaches out from the wall, close above his head.
TEST_F(VillageTest, UnderTheEavesNobodyIsAtHome) {
  BuildHouse(START);
  // Lays planks at height 2 over the house and one block beyond it on each side. The next line
  // clears the inside again, which leaves the top of the wall and the eaves. Someone below them
  // has his feet at 0, his head at 1 and planks right above.
  Play.Fill(START + Vector3i(-1, 2, -1), START + Vector3i(7, 2, 7), BlockData(ItemId::Wooden_Planks, 0));
  Play.Fill(START + Vector3i(1, 2, 1), START + Vector3i(5, 2, 5), BlockData());
  Villager& villager = SpawnVillager(EntityId::Butcher, START + Vector3i(3, 0, 3));
  EXPECT_TRUE(villager.InHouse(false));
  // One spot on each side of the house. The southern one is at x 1 and not 3, so that he stands
  // before the wall and not before the door.
  for (const Vector3i side : {Vector3i(-1, 0, 3), Vector3i(7, 0, 3), Vector3i(1, 0, -1), Vector3i(3, 0, 7)}) {
    villager.Creature()->SetTransform(ToV3(START + side));
    EXPECT_FALSE(villager.InHouse(true)) << side.ToString();
  }
}

TEST_F(VillageTest, AtNightEachHasAPlaceOfHisOwnWhileThereIsRoom) {
  const Vector3i closet = START + Vector3i(-12, 0, 0);
  BuildHouse(START);
  BuildHouse(closet);  // with two places, one of them behind its door
  // Fills the inside with stone and carves out two cells, at z 1 and z 2 behind the door. Four
  // clerics start in front of this house, so if each takes a place of his own, two have to go to
  // the larger one.
  Play.Fill(closet + Vector3i(1, 0, 1), closet + Vector3i(5, 2, 5), BlockData(ItemId::Cobblestone, 0));
  Play.Fill(closet + Vector3i(3, 0, 1), closet + Vector3i(3, 1, 2), BlockData());
  std::vector<Villager*> guests, crowd;
  for (int i = 0; i < 6; ++i) guests.push_back(&SpawnVillager(EntityId::Butcher, START + Vector3i(i, 0, -4)));
  for (int i = 0; i < 4; ++i) crowd.push_back(&SpawnVillager(EntityId::Cleric, closet + Vector3i(i, 0, -3)));
  SetTime(MIDNIGHT);
  const auto areHome = [](const std::vector<Villager*>& all) {
    return std::ranges::all_of(all, [](Villager* one) { return one->InHouse(false); });
  };
  Play.TickUntil([&] { return areHome(guests) && areHome(crowd); }, 1200);
  Play.Tick(200);
  EXPECT_TRUE(areHome(guests) && areHome(crowd));
  EXPECT_TRUE(DoorAt(START + Vector3i(3, 0, 0)).IsClosed() && DoorAt(closet + Vector3i(3, 0, 0)).IsClosed());
  // Nobody is compared with himself, and any two guests must be more than half a block apart. The
  // crowd is left out of this check.
  for (const Villager* one : guests)
    for (const Villager* other : guests)
      EXPECT_TRUE(one == other || Engine::Distance(one->Position(), other->Position()) > 0.5f);
  const Engine::Vec3 before = guests.back()->Position();
  Play.Tick(200);
  // An exact comparison on purpose: once he has his place, he must not shift at all for 200 ticks.
  EXPECT_EQ(guests.back()->Position(), before) << "he goes on from place to place";
}

// Under the eaves, with a step before him, he is in a room as far as he can tell.
TEST_F(VillageTest, HeDoesNotRunInAndOutOfAHouseWithEaves) {
  const BlockData stone(ItemId::Cobblestone, 0);
  BuildHouse(START);
  // Before the south wall this makes a porch at z -1: a step one block high at z -2, a post at
  // either end, and a cover at height 3 over x 0 to 6.
  Play.Fill(START + Vector3i(-1, 0, -2), START + Vector3i(7, 0, -2), stone);
  for (const int side : {-1, 7}) Play.Fill(START + Vector3i(side, 0, -1), START + Vector3i(side, 2, -1), stone);
  Play.Fill(START + Vector3i(0, 3, -1), START + Vector3i(6, 3, -1), stone);
  const Villager& villager = SpawnVillager(EntityId::Butcher, START + Vector3i(3, 0, 3));
  int turns = 0;
  for (int i = 0, side = 1; i < 1200; ++i) {
    Play.Tick();
    const int now = villager.Position().z < float(START.z) ? -1 : 1;
    // std::exchange stores the new side and returns the one before, so turns grows by one whenever
    // he crosses the line of the south wall. Sides 1, 1, -1, 1 make two turns. He starts inside,
    // hence side begins at 1.
    turns += now != std::exchange(side, now);
  }
  EXPECT_GE(turns, 1) << "he stays in";
  EXPECT_LE(turns, 4);
}

TEST_F(VillageTest, HeTurnsToThePlayerWhoComesNear) {
  Villager& villager = SpawnVillager(EntityId::Cleric, START);
  Play.Stand(START + Vector3i(0, 0, 3));
  Play.Tick(10);
  const Engine::Vec3 way = Play.Player().TrPosition() - villager.Position();
  // The height is taken out so that only the heading counts. A product above 0.95 means that he
  // faces the player to within about 18 degrees.
  EXPECT_GT(glm::dot(Engine::Normalize(Engine::Vec3(way.x, 0, way.z)), villager.Creature()->Forward()), 0.95f);
  const Engine::Vec3 before = villager.Position();
  Play.Tick(100);
  EXPECT_LT(Engine::Length(villager.Position() - before), 0.1f) << "he walks away";
}

TEST_F(VillageTest, ZombiesAreFledAndMakeZombies) {
  Play.Services().GameSettings()->SetDifficulty(LevelDifficulty::Hard);
  SetTime(MIDNIGHT);
  Villager& villager = SpawnVillager(EntityId::Fletcher, START);
  LivingCreature& zombie = Spawn(EntityId::Zombie, START + Vector3i(5, 0, 0));
  Play.TickUntil([&] { return villager.IsNearEnemyMobs(); });
  const Engine::Vec3 before = villager.Position();
  Play.Tick(60);
  EXPECT_GT(Engine::Length(villager.Position() - before), 5);
  // This kills him and names the zombie as the one who did it. The reference to him is not used
  // after this, since the fletcher is gone once the ticks below have run.
  villager.ProduceImpact(100, {1, 0, 0}, nullptr, DamageType::Zombie, &zombie);
  Play.Tick(5);
  EXPECT_EQ(Count(EntityId::Fletcher), 0);
  ASSERT_EQ(Count(EntityId::ZombieTrader), 1);
  // He has turned into something else and so leaves nothing lying about.
  EXPECT_TRUE(Play.Services().DropManager()->Items().empty());
  for (const LivingCreature* creature : Play.Services().EntityLifeCycleSystem()->GetLivingCreatureEntities()) {
    if (creature->Id() != EntityId::ZombieTrader) continue;
    // The zombie remembers in this slot which profession it had.
    EXPECT_EQ(creature->AdditionalData[1], int(EntityId::Fletcher));
  }
}

TEST_F(VillageTest, WhoeverBecomesAZombieStaysInACrowdedSharedWorld) {
  Play.Services().GameSettings()->SetDifficulty(LevelDifficulty::Hard);
  SetTime(MIDNIGHT);
  Villager& villager = SpawnVillager(EntityId::Fletcher, START);
  Spawn(EntityId::ZombieTrader, START + Vector3i(5, 0, 0));  // the first of a kind always comes
  // The limits are tightened only after both creatures stand, so that they bear on the change
  // alone. One zombie trader already fills a limit of one, and the second must appear all the
  // same.
  Play.Services().GameData()->IsPeer2PeerServer = true;
  Play.Player().MostEntitiesAround = 1;
  villager.ProduceImpact(100, {1, 0, 0}, nullptr, DamageType::Zombie, nullptr);
  Play.Tick(5);
  EXPECT_EQ(Count(EntityId::ZombieTrader), 2);
}

TEST_F(VillageTest, FarmersReapAndSow) {
  Play.Set(START + Vector3i::Down, ItemId::Farmland, 7);  // wet
  // Value 6 is one short of ripe, so for 100 ticks he must leave it alone. With 7 he may reap.
  Play.Set(START, ItemId::Carrot_Block, 6);
  Villager& farmer = SpawnVillager(EntityId::Farmer, START + Vector3i(4, 0, 0));
  Play.Tick(100);
  EXPECT_EQ(Play.Id(START), ItemId::Carrot_Block);
  EXPECT_EQ(Holds(farmer, ItemId::Carrot_Item), 0) << "it was not ripe";
  Play.Set(START, ItemId::Carrot_Block, 7);
  Play.TickUntil([&] { return Play.At(START).DecorId() == 0; });
  // The wait looks only at the growth value, so the block itself is checked as well. His backpack
  // is empty again because the carrot he got went back into the ground.
  EXPECT_EQ(Play.Id(START), ItemId::Carrot_Block) << "sown again";
  EXPECT_EQ(Holds(farmer, ItemId::Carrot_Item), 0) << "the one he had reaped";
}

TEST_F(VillageTest, WhoHasFoodSharesIt) {
  Villager &rich = SpawnVillager(EntityId::Butcher, START),
           &poor = SpawnVillager(EntityId::Cleric, START + Vector3i(4, 0, 0));
  Fill(rich, ItemId::Bread, 6);
  Fill(poor, ItemId::Bread, 2);
  bool hasRun = false;
  Play.TickUntil([&] {
    // The condition is evaluated while the game ticks, so it also serves to note whether he ran at
    // any time on the way.
    hasRun |= rich.Creature()->IsRunning();
    return Holds(poor, ItemId::Bread) == 5;
  });
  EXPECT_TRUE(hasRun) << "he brings it at a run";
  // Half of the six loaves change hands: 6 and 2 become 3 and 5. The sum of 8 later on shows that
  // none is lost or doubled while they go on living side by side.
  EXPECT_EQ(Holds(rich, ItemId::Bread), 3);
  Play.Tick(200);
  EXPECT_EQ(Holds(rich, ItemId::Bread) + Holds(poor, ItemId::Bread), 8);
}

TEST_F(VillageTest, TheyLeaveToThePlayerWhatFoundNoRoomInHisBackpack) {
  const auto lying = [&] {
    int count = 0;
    for (const auto& item : Play.Services().DropManager()->Items()) count += item->StackCount();
    return count;
  };
  // The order matters. The second round leaves three loaves on the ground, and the end of the test
  // needs them there for the player to pick up.
  for (const bool hasRoom : {true, false}) {
    SCOPED_TRACE(hasRoom ? "thrown to him" : "left over");
    Play.Player().ClearInventory();
    while (!hasRoom && Play.Player().Backpack()->FreeSlots() > 0) Play.Give(ItemId::Iron_Sword);
    Play.Stand(START);
    Villager& farmer = SpawnVillager(EntityId::Farmer, START + Vector3i(0, 0, 2));
    Play.Aim(farmer.Position());
    const ItemPtr bread = ItemSet::GetItemClone(ItemId::Bread, 0, 3);
    // Both arms of a conditional must be void if one is, hence the cast around the first.
    hasRoom ? void(Helper::ThrowAway(Play.Player(), *bread, Play.Services()))
            : Helper::TakeItemToBackpack(Play.Player(), bread, Play.Services());
    Play.Tick(200);
    EXPECT_EQ(Holds(farmer, ItemId::Bread), hasRoom ? 3 : 0);
    EXPECT_EQ(lying(), hasRoom ? 0 : 3);
    // Each round starts with a farmer of its own, so the loaves of the first one must not be
    // counted, nor his hands be there to help, in the second.
    Play.Services().EntityLifeCycleSystem()->DisposeEntity(farmer.Creature()->Chunk(), *farmer.Creature());
  }
  Play.Player().ClearInventory();
  Play.Stand(RoundToV3i(Play.Services().DropManager()->Items().at(0)->ItemPosition));
  Play.TickUntil([&] { return Play.Carries(ItemId::Bread) == 3; }, 100);
}

TEST_F(VillageTest, WhereThereAreDoorsTheyHaveChildren) {
  Villager &one = SpawnVillager(EntityId::Butcher, START),
           &other = SpawnVillager(EntityId::Cleric, START + Vector3i(4, 0, 0));
  for (Villager* villager : {&one, &other}) Fill(*villager, ItemId::Bread, 3);
  Play.Tick(20);
  EXPECT_FALSE(one.IsInLove()) << "there is no room for a child";
  // Six doors standing free in a row, at x -5, -3, -1, 1, 3 and 5. They need no house around them
  // to make room for a child.
  for (int i = 0; i < 6; ++i) PlaceDoor(START + Vector3i(2 * i - 5, 0, 8));
  Play.Tick(2);
  EXPECT_TRUE(one.IsInLove());
  Play.TickUntil([&] { return Count(EntityId::TraderBaby) == 1; });
  for (LivingCreature* creature : Play.Services().EntityLifeCycleSystem()->GetLivingCreatureEntities())
    if (creature->Id() == EntityId::TraderBaby) creature->SetAgeLove(-5);
  Play.TickUntil([&] { return Count(EntityId::TraderBaby) == 0; });
  int traders = 0;
  for (LivingCreature* creature : Play.Services().EntityLifeCycleSystem()->GetLivingCreatureEntities()) {
    ++traders;
    EXPECT_FALSE(dynamic_cast<Trader&>(*creature->Controller()).GetBargains().empty()) << ToString(creature->Id());
  }
  // A child that had merely vanished would also bring the count of babies to 0. Three traders show
  // that it has grown up, and the loop that it has something to sell by then.
  EXPECT_EQ(traders, 3);
}

// Creatures that others follow, fear, feed and fight may die, leave or unload at any moment.
TEST_F(VillageTest, ACrowdOfWhichAnyoneMayGo) {
  constexpr EntityId KINDS[] = {EntityId::Farmer,     EntityId::Butcher,   EntityId::Cleric, EntityId::TraderBaby,
                                EntityId::CookieGood, EntityId::IronGolem, EntityId::Zombie, EntityId::ZombieTrader};
  Play.Services().GameSettings()->SetDifficulty(LevelDifficulty::Hard);
  BuildHouse(START);
  Play.Fill(START + Vector3i(-6, -1, -6), START + Vector3i(-1, -1, -1), BlockData(ItemId::Farmland, 0));
  Play.Fill(START + Vector3i(-6, 0, -6), START + Vector3i(-1, 0, -1), BlockData(ItemId::Carrot_Block, 7));
  // The seed is fixed so that a failure can be met again. Next leaves out its upper bound, as its
  // use for indexes below shows.
  Engine::Random random(7);
  IEntityLifeCycleSystem& lifeCycle = *Play.Services().EntityLifeCycleSystem();
  for (int round = 0; round < 150; ++round) {
    // The time is set anew in every round, in turns of 25 rounds by day and 25 by night, so that
    // both ways of living get mixed with the losses.
    SetTime(round % 50 < 25 ? NOON : MIDNIGHT);
    const Vector3i place = START + Vector3i(random.Next(-12, 12), random.Next(-12, -2));
    // Play.Spawn is called directly because a refusal is fine here, whereas the Spawn helper would
    // throw.
    if (auto* who = dynamic_cast<LivingCreature*>(Play.Spawn(KINDS[random.Next(0, int(std::size(KINDS)))], place,
                                                             {random.Next(-2, 90), random.Next(-2, 90)})))
      if (auto* villager = dynamic_cast<Villager*>(who->Controller()))
        Fill(*villager, ItemId::Bread, random.Next(1, 20));
    Play.Tick(random.Next(1, 12));
    const auto& all = lifeCycle.GetLivingCreatureEntities();
    // Until eight creatures are there, rounds only add to them, so that there is somebody to miss
    // whoever goes.
    if (all.size() < 8) continue;
    LivingCreature& one = *all[size_t(random.Next(0, int(all.size())))];
    if (&one == Play.Player().PlayerMob()) continue;
    // Draws 0, 1 or 2: death by a zombie's blow, plain removal, or unloading of the place where
    // the creature is and loading again. After this, one may refer to a creature that is gone, so
    // the round ends here.
    switch (random.Next(0, 3)) {
      case 0:
        one.ProduceImpact(100, {1, 0, 0}, nullptr, DamageType::Zombie, all.front());
        break;
      case 1:
        lifeCycle.DisposeEntity(one.Chunk(), one);
        break;
      default:
        Play.Unload(one.VoxelPosition());
        Play.Load();
    }
  }
  Play.ComeBack();
  Play.Tick(20);
  for (LivingCreature* creature : Play.Services().EntityLifeCycleSystem()->GetLivingCreatureEntities()) {
    const auto* trader = dynamic_cast<Trader*>(creature->Controller());
    // Passes for whoever is no trader. A trader must have an empty list of bargains exactly when
    // it is a baby.
    EXPECT_TRUE(!trader || trader->GetBargains().empty() == (creature->Id() == EntityId::TraderBaby))
        << ToString(creature->Id());
  }
}

TEST_F(VillageTest, FiguresThatStandOfferTheirScreenAndTakeNoHarm) {
  const struct {
    EntityId Kind;
    UIElement Button;
    PanelType Screen;
  } CASES[] = {{EntityId::Shopkeeper, UIElement::ItemShopTitle, PanelType::ItemShopEggWarsPanel},
               {EntityId::DistributorIron, UIElement::UpgradeButton, PanelType::UpgradeDistributorPanel}};
  Vector3i place = START;
  for (const auto& figure : CASES) {
    SCOPED_TRACE(ToString(figure.Kind));
    LivingCreature& body = Spawn(figure.Kind, place);
    Play.Stand(place + Vector3i(4, 0, 0));
    // Four blocks away there is nothing to use, and at two blocks the button appears.
    EXPECT_EQ(body.GetUsableAction(nullptr, &Play.Player()), UIElement::None) << "too far";
    Play.Stand(place + Vector3i(2, 0, 0));
    EXPECT_EQ(body.GetUsableAction(nullptr, &Play.Player()), figure.Button);
    body.DoUsableAction(nullptr, &Play.Player());
    EXPECT_TRUE(Play.HasShown(figure.Screen));
    const float health = body.CurHealth();
    const Engine::Vec3 before = body.Position();
    body.ProduceImpact(5, {1, 0, 0}, nullptr, DamageType::Player, Play.Player().PlayerMob());
    Play.Tick(100);
    EXPECT_EQ(body.CurHealth(), health);
    EXPECT_EQ(body.Position(), before);
    // The next figure stands ten blocks on, out of reach of the one before, so that a button can
    // only come from the figure under test.
    place.z += 10;
  }
}

// The ring at the player's crosshair shows only what he digs himself.
TEST_F(VillageTest, ADoorCracksUnderTheBlowsOfAZombie) {
  Play.Services().GameSettings()->SetDifficulty(LevelDifficulty::Hard);
  SetTime(MIDNIGHT);
  PlaceDoor(START);
  Spawn(EntityId::Zombie, START + Vector3i(0, 0, -1)).SetLook(0);
  const auto countCracks = [] {
    int count = 0;
    // Looks through every root of the scenes for cursors drawn with the Cracks shader, since these
    // do not belong to the player's own cursor.
    for (const Engine::ObjectRef& root : Engine::Scenes::Roots())
      for (const Engine::Ref<CubeCursor>& cursor : root->FindAll<CubeCursor>(false))
        count += cursor->Object().Find<Engine::MeshRenderer>()->Material()->ShaderName() == "Cracks";
    return count;
  };
  // Two cracked cursors are awaited, as a door is two blocks high. One more tick after the door
  // has turned to air, both must be gone.
  Play.TickUntil([&] { return countCracks() == 2; }, 60);
  Play.TickUntil([&] { return Play.Id(START) == ItemId::Air; }, 200);
  Play.Tick();
  EXPECT_EQ(countCracks(), 0);
}

// --- Golems

TEST_F(VillageTest, IronAndAPumpkinMakeAGolem) {
  const Vector3i feet = START + Vector3i(3, 0, 0);
  // The figure is a T of four iron blocks, three across at height 1 and one below the middle, with
  // the pumpkin as its head at height 2. The stone beside the foot stands in one of the corners
  // that have to be empty.
  Play.Fill(feet + Vector3i(-1, 1, 0), feet + Vector3i(1, 1, 0), BlockData(ItemId::Block_of_Iron, 0));
  Play.Set(feet, ItemId::Block_of_Iron);
  Play.Set(feet + Vector3i(1, 0, 0), ItemId::Stone);
  Play.Set(feet + Vector3i(0, 2, 0), ItemId::Pumpkin);
  Play.Tick(2);
  EXPECT_EQ(Count(EntityId::IronGolem), 0) << "something is in the way";
  Play.Set(feet + Vector3i(1, 0, 0), ItemId::Air);
  Play.Set(feet + Vector3i(0, 2, 0), ItemId::Air);
  // The pumpkin is set last both times, as the piece that completes the figure. Afterwards all
  // nine blocks of the 3 x 3 square must be air, for the golem has used them up.
  Play.Set(feet + Vector3i(0, 2, 0), ItemId::Pumpkin);
  Play.Tick(2);
  EXPECT_EQ(Count(EntityId::IronGolem), 1);
  for (int x = -1; x <= 1; ++x)
    for (int y = 0; y <= 2; ++y) EXPECT_EQ(Play.Id(feet + Vector3i(x, y, 0)), ItemId::Air);
}

TEST_F(VillageTest, AGolemWadesThroughAPond) {
  const Vector3i pond(2, 0, 2);
  Play.Fill(START + Vector3i::Down - pond, START + Vector3i::Down + pond, BlockData(ItemId::Flowing_Water, 0));
  const LivingCreature& golem = Spawn(EntityId::IronGolem, START + Vector3i::Down);
  Play.Tick(20);
  // Without this check the wait below would be met at once by a golem that had never been in the
  // water.
  ASSERT_TRUE(golem.InLiquid());
  Play.TickUntil([&] { return !golem.InLiquid() && golem.IsGrounded(); }, 1200);
}

TEST_F(VillageTest, AGolemFightsZombiesAndSparesItsBuilder) {
  Play.Services().GameSettings()->SetDifficulty(LevelDifficulty::Normal);
  SetTime(MIDNIGHT);
  LivingCreature& body = Spawn(EntityId::IronGolem, START);
  auto& golem = dynamic_cast<IronGolem&>(*body.Controller());
  Spawn(EntityId::Zombie, START + Vector3i(4, 0, 0));
  Play.TickUntil([&] { return Count(EntityId::Zombie) == 0; });
  // Taken after the fight, so that the zombie's blows do not count in the comparison with the
  // fall.
  const float health = body.CurHealth();
  golem.ProduceImpact(50, {0, 1, 0}, nullptr, DamageType::Falling, nullptr);
  EXPECT_EQ(body.CurHealth(), health);
  PlayerMob& player = *Play.Player().PlayerMob();
  // Has to be asked before the player's blow, because a single point of damage from him is enough
  // to turn the golem against him.
  EXPECT_FALSE(golem.WillAttack(player));
  golem.ProduceImpact(1, {0, 0, 1}, nullptr, DamageType::Player, &player);
  EXPECT_TRUE(golem.WillAttack(player));
  EXPECT_FALSE(golem.WillAttack(Spawn(EntityId::Creeper, START + Vector3i(8, 0, 8))));
}

}  // namespace
}  // namespace Qel::Quarvo
