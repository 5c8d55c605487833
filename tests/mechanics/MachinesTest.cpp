// Machines in a world, as a player builds and uses them.
#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <random>
#include <set>

#include "engine/frame/Time.h"
#include "engine/scene/Scenes.h"
#include "entities/drops/DropableItem.h"
#include "input/body/PlayerMob.h"
#include "items/ItemSet.h"
#include "mechanics/circuits/RedstoneEngine.h"
#include "mechanics/containers/Chest.h"
#include "mechanics/containers/Dispenser.h"
#include "mechanics/containers/Hopper.h"
#include "mechanics/fixtures/Door.h"
#include "shell/GameData.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IRedstoneManager.h"
#include "shell/settings/DebugContainer.h"
#include "tests/support/CircuitPlan.h"
#include "tests/support/game/TestPlay.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"
#include "world/tiles/BaseTileEntityManager.h"

namespace Qel::Quarvo {
namespace {

using KitloCore::Direction;

// A fixture in which a test builds a small circuit in a creative world, lets game ticks pass, and
// reads the blocks back to see what the machine did. Positions are given as x and z, on the one
// layer above the ground. The first ticks after building let the circuit settle, so that a later
// change comes from the tap, step or save under test. Containers, pistons and doors keep their
// contents or state in tile entities beside the block, which several tests register by hand after
// placing the block.
struct Machines : testing::Test {
  static constexpr int Y = TestPlay::GROUND + 1;
  TestPlay Play{{.GameType = KitloCore::GameType::Creative}};

  void Lay(int x, int z, BlockData block) { Play.Set({x, Y, z}, block); }
  void Lay(int x, int z, ItemId id) { Lay(x, z, BlockData(id, 0)); }
  // Height 2 is how a lever or button looks at rest: the button tests expect 1 while it is pressed
  // and 2 again after it is let go.
  void Lay(int x, int z, ItemId id, Direction wall) { Lay(x, z, BlockData(id, 0).WithOverlay(wall).WithHeight(2)); }
  BlockData At(int x, int z) { return Play.At({x, Y, z}); }
  ItemId Id(int x, int z) { return At(x, z).ItemId(); }
  // A lit lamp is another block id, not a flag on the same block. So this is also false when the
  // cell holds no lamp, for instance when a piston has taken it away.
  bool IsLit(int x, int z) { return Id(x, z) == ItemId::Active_Redstone_Lamp; }
  // Goes through the door's own construction instead of placing one block, then reports the change
  // from an empty block by hand and registers the tile entity that GetDoor looks up later. The
  // ASSERT leaves just this helper when it fails, and the calling test goes on.
  void BuildIronDoor(Vector3i place) {
    IServiceLocator& services = Play.Services();
    const BlockDataPosition cell = Play.World().GetBlockDataPosition(place);
    const auto lower = DoorManager::Construct(cell, {0, 0, 1}, ItemId::Iron_Door, 0, services);
    ASSERT_TRUE(lower && DoorManager::Build(*lower, cell, services, false));
    Play.World().RiseOnBlockChanged(BlockChangedDataItem(cell, BlockData(), cell.BlockData()), false, false);
    services.TileEntityManager()->RegisterTileEntity(DimensionType::Upper, ItemId::Iron_Door, place, "");
  }
};

TEST_F(Machines, AnswerASwitchThatIsTapped) {
  Lay(6, 11, ItemId::Lever, Direction::Down);
  Lay(7, 11, ItemId::Redstone);
  Lay(8, 11, ItemId::Inactive_Redstone_Lamp);
  Lay(10, 11, ItemId::Stone_Button, Direction::Down);
  Lay(11, 11, ItemId::Inactive_Redstone_Lamp);
  Play.Tick(4);
  EXPECT_FALSE(IsLit(8, 11));
  Play.Tap(Vector3i{6, Y, 11});
  Play.Tick(2);
  EXPECT_TRUE(IsLit(8, 11));
  // The wire touches the lever, so it has lost nothing of the full strength of 15 yet.
  EXPECT_EQ(At(7, 11).RedstonePower(), 15);
  Play.Tick(8);  // else the next tap is the second half of a double one
  Play.Tap(Vector3i{6, Y, 11});
  Play.Tick(2);
  EXPECT_FALSE(IsLit(8, 11));

  Play.Tap(Engine::Vec3(10, Y - 0.45f, 11));  // a button on the ground lies flat
  Play.Tick(2);
  EXPECT_TRUE(IsLit(11, 11));
  EXPECT_EQ(At(10, 11).GetHeight(), 1);  // the button is pressed in
  // The button has to let go by itself within these ticks. Nobody taps it a second time, unlike
  // the lever above.
  Play.Tick(20);
  EXPECT_FALSE(IsLit(11, 11));
  EXPECT_EQ(At(10, 11).GetHeight(), 2);
}

TEST_F(Machines, TellDevelopersTheirPower) {
  Lay(6, 11, ItemId::Lever, Direction::Down);
  Play.Tick(4);
  EXPECT_FALSE(Engine::FindByPath("CircuitSign"));
  // This flag is static and outlives the fixture, so it has to be off again before the test ends.
  // The checks in between are EXPECTs, which do not return early and skip the reset.
  DebugContainer::RedstoneSignsEnabled = true;
  Play.Tick(4);
  EXPECT_TRUE(Engine::FindByPath("CircuitSign"));
  DebugContainer::RedstoneSignsEnabled = false;
  Play.Tick(4);
  EXPECT_FALSE(Engine::FindByPath("CircuitSign"));
}

TEST_F(Machines, LetGoOfEveryButton) {  // also of one that was saved while pressed, or when the clock leaps
  Lay(10, 11, ItemId::Stone_Button, Direction::Down);
  Lay(11, 11, ItemId::Inactive_Redstone_Lamp);
  Play.Tick(4);
  // The same button is used in each round, so a round also shows that the one before left it fit
  // to be pressed. The middle round does not save, but moves the clock on by 5001 while the button
  // is down.
  for (const bool isSaved : {true, false, true}) {
    Play.Tap(Engine::Vec3(10, Y - 0.45f, 11));
    Play.Tick(2);
    EXPECT_TRUE(IsLit(11, 11));
    if (isSaved)
      Play.ComeBack();
    else
      Play.Services().VantorEvents()->SetTime(Play.Services().VantorEvents()->Time() + 5001);
    // The lamp, the active flag and the height are checked apart, because a button could stop
    // feeding the lamp and still stay pressed in its own block data.
    Play.Tick(24);
    EXPECT_FALSE(IsLit(11, 11));
    EXPECT_FALSE(At(10, 11).RedstoneActive());
    EXPECT_EQ(At(10, 11).GetHeight(), 2);
  }
}

TEST_F(Machines, FeelWhoStandsOnAPlate) {
  Lay(8, 11, ItemId::Wooden_Pressure_Plate);
  Lay(9, 11, ItemId::Inactive_Redstone_Lamp);
  Play.Tick(4);
  Play.Stand({8, Y, 11});
  Play.Tick(6);
  EXPECT_TRUE(IsLit(9, 11));
  Play.Stand({8, Y, 8});
  // A plate does not let go at once when it is left, so this wait is much longer than the one
  // after stepping on it.
  Play.Tick(30);
  EXPECT_FALSE(IsLit(9, 11));
}

// Creatures come to life some frames after the blocks of their column.
TEST_F(Machines, DoNothingWhenAWorldIsLoadedInWhichSomebodyStandsOnThem) {
  // Three sensors, each with something that will rest on it: a plate, a detector rail, and a
  // tripwire between two hooks. A dropper next to each one counts the signals, as it throws one
  // item for each time it is switched on.
  Lay(12, 4, ItemId::Wooden_Pressure_Plate);
  Lay(12, 8, BlockData(ItemId::Detector_Rail, 0));
  Lay(11, 12, ItemId::Stone);
  Lay(12, 12, CircuitBlock('h', '<'));
  Lay(13, 12, CircuitBlock('~', ' '));
  Lay(14, 12, CircuitBlock('h', '>'));
  Lay(15, 12, ItemId::Stone);
  // The third dropper does not touch a hook. It stands at x 10 beside the stone at x 11 on which
  // the hook at x 12 hangs, and gets its power through that stone.
  const Vector3i droppers[] = {{13, Y, 4}, {13, Y, 8}, {10, Y, 12}};
  // The dropper is looked up on each call, since the test counts before and after the world is
  // loaded again.
  const auto left = [&](Vector3i place) {
    return Play.Services().TileEntityManager()->GetDropper(DimensionType::Upper, place)->GetItemsCount([](const Item&) {
      return true;
    });
  };
  for (const Vector3i& place : droppers) {
    Play.Set(place, ItemId::Dropper);
    Play.Services()
        .TileEntityManager()
        ->GetDropper(DimensionType::Upper, place)
        ->Add(ItemSet::GetItemClone(ItemId::Apple, 0, 9), 9, false);
  }
  Play.Tick(10);
  ASSERT_TRUE(Play.Spawn(KitloCore::EntityId::ArmorStand, {12, Y, 4}));
  ASSERT_TRUE(Play.Spawn(KitloCore::EntityId::Cart, {12, Y, 8}));
  ASSERT_TRUE(Play.Spawn(KitloCore::EntityId::ArmorStand, {13, Y, 12}));
  Play.Tick(40);
  // Nine apples less the one thrown when the creature or cart arrived make eight. This has to hold
  // before the reload, or the same check after it would prove nothing.
  for (const Vector3i& place : droppers) ASSERT_EQ(left(place), 8) << place;
  Play.ComeBack();
  // Long enough for the creatures to be back as well. If a sensor came up empty and then felt its
  // load anew, its dropper would throw again and hold seven.
  Play.Tick(80);
  for (const Vector3i& place : droppers) EXPECT_EQ(left(place), 8) << place;
}

TEST_F(Machines, CountWhatLiesOnThem) {
  Lay(8, 11, ItemId::Weighted_Pressure_Plate_Light);
  Lay(9, 11, ItemId::Redstone);
  Play.Tick(4);
  for (int count = 1; count <= 3; ++count) {
    // Three different items cannot merge into one stack, so three separate things lie on the plate
    // and the wire reads 1, 2 and then 3.
    const ItemPtr item = ItemSet::GetItemClone(count == 1   ? ItemId::Stone
                                               : count == 2 ? ItemId::Dirt
                                                            : ItemId::Sand,
                                               0);
    Play.Services().DropManager()->DropItem(DimensionType::Upper, {8, Y, 11}, item);
    Play.Tick(40);
    EXPECT_EQ(At(9, 11).RedstonePower(), count);
  }
  Play.ComeBack();
  for (int i = 0; i < 40; ++i) {
    // Read before the tick, so the first look is at the world just as it was loaded. A drop to 0
    // for a single tick, while the items are not back yet, would fail here.
    ASSERT_EQ(At(9, 11).RedstonePower(), 3) << i;
    Play.Tick();
  }
}

TEST_F(Machines, SeeWhatChanges) {
  Lay(8, 11, BlockData(ItemId::Observer, 0).WithFace(Direction::East));
  Lay(7, 11, ItemId::Inactive_Redstone_Lamp);
  Play.Tick(20);
  // Changes the block that the observer faces, and returns for how many of the next 20 ticks the
  // lamp behind it was lit. Twenty ticks also let the pulse end before the next call.
  auto pulse = [&](BlockData seen) {
    Lay(9, 11, seen);
    int lit = 0;
    for (int i = 0; i < 20; ++i) {
      Play.Tick();
      lit += IsLit(7, 11);
    }
    return lit;
  };
  EXPECT_EQ(pulse(BlockData(ItemId::Oak_Wood_Stairs, 0)), 2);                            // one circuit tick
  EXPECT_EQ(pulse(BlockData(ItemId::Oak_Wood_Stairs, 0).WithFace(Direction::East)), 0);  // turned, not replaced
  EXPECT_EQ(pulse(BlockData()), 2);

  BlockData late = BlockData(ItemId::Observer, 0).WithFace(Direction::East);  // a save came while a piston moved it
  // The half-finished state is written straight into the block: the charge goes into the bits from
  // the fourth upwards of the extra data, and the early flag into the content data.
  late.SetExtraData(RedstoneBehaviour::CHARGED << 4);
  late.SetContentData(RedstoneBehaviour::SET_DOWN_EARLY);
  Lay(8, 11, late);
  for (int i = 0; i < 10; ++i) {
    // Stone and dirt take turns, so each tick brings a real change of id. If each change started
    // the wait afresh, the lamp would still be dark after ten of them.
    Lay(9, 11, i % 2 ? ItemId::Dirt : ItemId::Stone);
    Play.Tick();
  }
  EXPECT_TRUE(IsLit(7, 11)) << "what changes all the time does not hold its late pulse back";
}

// Whenever in its beat an observer's clock is saved or left, and however it comes back. A signal that is inside a slow
// repeater then comes out of it all the same.
TEST_F(Machines, KeepTheirBeatThroughASave) {
  // The observer looks at the wire at x 5 and feeds the one at x 3. The five wires lead round it
  // from one side to the other, so each pulse is seen as a change and causes the next.
  Lay(4, 11, BlockData(ItemId::Observer, 0).WithFace(Direction::East));  // it feeds the wire that it watches
  for (const Vector2i p : {Vector2i(3, 11), {3, 12}, {4, 12}, {5, 12}, {5, 11}}) Lay(p.x, p.z, ItemId::Redstone);
  // The control: it must not take being loaded for a change in front of it.
  Lay(12, 4, BlockData(ItemId::Observer, 0).WithFace(Direction::East));  // nothing changes before this one
  Lay(11, 4, ItemId::Inactive_Redstone_Lamp);
  // Two characters of the plan make one cell. The blank one at x 2 is where the power is put
  // later, the repeater is at x 3, and its lamp is at x 4.
  ForEachCell({"  >4* "}, {2, Y, 6}, [&](Vector3i place, BlockData block) { Play.Set(place, block); });
  Play.Tick(20);
  const std::function<void()> ways[] = {[&] { Play.ComeBack(); }, [&] { Play.Save(), Play.Crash(); },
                                        [&] {
                                          Play.Unload({8, Y, 11}), Play.Load();
                                        }};
  // The beat looked for below lasts six ticks, four with power and two without. Waiting 0 to 5
  // ticks more before leaving moves the interruption through it.
  for (int beat = 0; beat < 6; ++beat)
    for (const auto& comeBack : ways) {
      Play.Tick(beat);
      Lay(2, 6, ItemId::Block_of_Redstone);
      Play.Tick(8);  // the repeater looks at it once, and shows that as many ticks later
      // The power is gone before the world is left, so the lamp can light afterwards just from
      // what the repeater still holds.
      Lay(2, 6, ItemId::Air);
      comeBack();
      std::string wire, lamp, late;
      for (int i = 0; i < 24; ++i) {
        Play.Tick();
        wire += At(5, 11).RedstonePower() ? '1' : '0';
        lamp += IsLit(11, 4) ? '1' : '0';
        late += IsLit(4, 6) ? '1' : '0';
      }
      // The string covers two whole pulses in a row and may begin anywhere in the 24 ticks, so the
      // clock may come back at another point of its beat but must not change its rhythm. The
      // number printed as the way is an index: 0 for coming back, 1 for a crash after a save, 2
      // for an unloaded column.
      EXPECT_NE(wire.find("011110011110"), std::string::npos)
          << wire << " beat " << beat << " way " << &comeBack - ways;
      EXPECT_NE(late.find('1'), std::string::npos) << "beat " << beat << " way " << &comeBack - ways;
      EXPECT_EQ(lamp.find('1'), std::string::npos) << lamp;
    }
}

// Two halves of slime: a piston pushes the front one ahead, whose sticky piston pulls the other one after it. An
// observer in each half feels that it has moved.
TEST_F(Machines, FlyOnWheneverTheWorldIsSavedOrLeft) {
  constexpr Vector3i START{-30, Y + 4, 8}, EAST{1, 0, 0}, ASIDE{0, 0, 1};
  const auto build = [&](Vector3i place, ItemId id, Direction face = Direction::East) {
    Play.Set(place, BlockData(id, 0).WithFace(face));
    Play.Services().TileEntityManager()->RegisterTileEntity(DimensionType::Upper, id, place, "");
  };
  // The front half is the row at START: observer, piston, and two slime blocks ahead of it. The
  // rear half lies one row aside: two slime blocks, the sticky piston facing back to them, and the
  // second observer. The rows touch, so the slime of one can carry blocks of the other.
  build(START + EAST, ItemId::Piston, Direction::East);
  for (int x : {2, 3}) build(START + EAST * x, ItemId::Slime);
  for (int x : {0, 1}) build(START + ASIDE + EAST * x, ItemId::Slime);
  build(START + ASIDE + EAST * 2, ItemId::Sticky_Piston, Direction::West);
  build(START + ASIDE + EAST * 3, ItemId::Observer, Direction::East);
  build(START, ItemId::Observer, Direction::West);

  Vector3i tail = START;  // while it moves, its blocks are nowhere
  // Looks for the tail observer before each tick and steps on only when it has left its cell and
  // stands in the next one. While neither cell holds it, the tail stays where it was last seen. A
  // move in the very last tick is noticed by the next call.
  const auto follow = [&](int ticks) {
    for (int i = 0; i < ticks; ++i, Play.Tick())
      while (Play.Id(tail) != ItemId::Observer && Play.Id(tail + EAST) == ItemId::Observer) tail += EAST;
  };
  const auto leaveColumn = [&] {
    constexpr int LAST = 16 - 5;                                      // it needs five blocks while it moves
    // The lowest four bits are the place within the column of 16, also for negative x: -30 gives
    // 2. At 11 the five blocks take the places 11 to 15 and leave with one column. The 200 ticks
    // end the wait if the machine stands still.
    for (int i = 0; i < 200 && (tail.x & 15) > LAST; ++i) follow(1);  // when only half of it leaves, it may stop
    Play.Unload(tail), Play.Load();
  };
  const std::pair<const char*, std::function<void()>> ways[] = {
      {"a save", [&] { Play.Save(); }}, {"coming back", [&] { Play.ComeBack(); }}, {"its column left", leaveColumn}};
  follow(10);
  for (int i = 0; i < 30; ++i) {  // each comes at another moment of its beat of ten ticks
    const auto& [name, leave] = ways[i % 3];
    leave();
    // Taken after leaving, because waiting for the column already moves the tail on. Otherwise a
    // machine that stopped on being loaded could pass.
    const Vector3i before = tail;
    // The wait grows by one tick every three rounds, from 16 to 25, so each of the three ways is
    // tried after ten different lengths. Even the shortest is longer than one beat.
    follow(16 + i / 3);
    ASSERT_NE(tail, before) << "after " << name << ", number " << i;
  }
}

TEST_F(Machines, OpenDoorsAndThrowItems) {
  Lay(8, 11, ItemId::Lever, Direction::Down);
  Play.Set({7, Y, 11}, BlockData(ItemId::Oak_fence_gate, 0));
  Lay(8, 12, ItemId::Wooden_Trapdoor);
  Lay(9, 11, BlockData(ItemId::Dropper, 0).WithFace(Direction::East));
  ITileEntityManager& hub = *Play.Services().TileEntityManager();
  hub.RegisterTileEntity(DimensionType::Upper, ItemId::Dropper, {9, Y, 11}, "");
  hub.GetDropper(DimensionType::Upper, {9, Y, 11})->Add(ItemSet::GetItemClone(ItemId::Stone, 0, 5), 5, false);
  Play.Tick(4);
  // The data of both is remembered instead of expecting certain bits, so it matters just that they
  // change with the lever and come back to what they were.
  const uint8_t gate = At(7, 11).AdditionalData(), trapdoor = At(8, 12).AdditionalData();
  for (int turn = 0; turn < 2; ++turn) {
    Play.Tap(Vector3i{8, Y, 11});
    Play.Tick(10);
    EXPECT_NE(At(7, 11).AdditionalData(), gate);
    EXPECT_NE(At(8, 12).AdditionalData(), trapdoor);
    Play.Tap(Vector3i{8, Y, 11});
    Play.Tick(10);
    EXPECT_EQ(At(7, 11).AdditionalData(), gate);
    EXPECT_EQ(At(8, 12).AdditionalData(), trapdoor);
  }
  int thrown = 0;
  // Adds up pieces, not item entities, so that two stones that have merged on the ground still
  // count as two.
  for (const auto& item : Play.Services().DropManager()->Items()) thrown += item->StackCount();
  // The lever goes on and off twice. A dropper that also threw when switched off would give 4.
  EXPECT_EQ(thrown, 2);
}

// Hoppers push in the order in which they came into the world, and a save changes it.
TEST_F(Machines, PassOnAsMuchInWhateverOrderTheirHoppersCame) {
  // Looked up on each call, as the chests are counted again after the world or the column was
  // loaded anew.
  const auto chest = [&](Vector3i cell) -> Chest& {
    return *Play.Services().TileEntityManager()->GetChest(DimensionType::Upper, cell);
  };
  const auto count = [&](Vector3i cell) { return chest(cell).GetItemsCount([](const Item&) { return true; }); };
  std::map<std::string, Vector3i> stores;
  for (const Direction way : {Direction::East, Direction::West, Direction::North, Direction::South, Direction::Down})
    for (const bool isFeederFirst : {true, false}) {
      const Vector3i step = BlockHelper::GetVectorFromDirection(way);
      // The number of stores so far is the index of the next line, five to a row and six cells
      // apart: the eighth has index 7, so x is 2 * 6 - 8 = 4 and z is 6 + 14 = 20. A line takes
      // four cells, so neighbours do not touch. Y + 2 leaves room for the one that leads down,
      // whose store is two below the middle.
      const Vector3i middle(int(stores.size()) % 5 * 6 - 8, Y + 2, int(stores.size()) / 5 * 6 + 14);
      const Vector3i source = middle - step + Vector3i::Up, store = middle + step * 2;
      Play.Set(source, ItemId::Chest);
      Play.Set(store, ItemId::Chest);
      for (const int i : {-1, 0, 1}) {
        // The feeder is the hopper at -1, right under the source chest. When it is not to come
        // first, the sign turns and the hopper next to the store is placed first.
        const Vector3i cell = middle + step * (isFeederFirst ? i : -i);
        Play.Set(cell, BlockData(ItemId::Hopper, 0).WithFace(way));
        Play.Services().TileEntityManager()->RegisterTileEntity(DimensionType::Upper, ItemId::Hopper, cell, "");
      }
      // Seven stacks are 448 pieces. Three rounds of 800 ticks take 300 at one piece in eight
      // ticks, so the source does not run dry and slow the count.
      for (int i = 0; i < 7; ++i) chest(source).Add(ItemSet::GetItemClone(ItemId::Dirt, 0, 64), 64, false);
      // The names must differ, because the size of this map places the next line. A repeated name
      // would put two lines into the same cells.
      stores[KitloCore::ToString(way) + (isFeederFirst ? ", feeder first" : ", feeder last")] = store;
    }
  for (const std::string after : {"being built", "coming back", "their land was away"}) {
    if (after == "coming back") Play.ComeBack();
    if (after == "their land was away") Play.Unload({8, Y, 14}), Play.Load();
    std::map<std::string, int> before;
    // Counted after the interruption, so each round measures just its own 800 ticks. At least 95
    // pieces in them means that one arrives about every eight ticks, with little lost to the
    // reload or to an unlucky order.
    for (const auto& [name, store] : stores) before[name] = count(store);
    Play.Tick(800);
    for (const auto& [name, store] : stores) EXPECT_GE(count(store) - before[name], 95) << name << " after " << after;
  }
}

TEST_F(Machines, DispenseInACrowdedSharedWorld) {
  struct Case {
    ItemId Item, InFront, After;
    int Thrown;
  };
  constexpr Case CASES[] = {
      {ItemId::TNT, ItemId::Air, ItemId::TNT, 0},  // it cannot be lit
      {ItemId::Water_Bucket, ItemId::Torch, ItemId::Flowing_Water, 0},
      {ItemId::Shield, ItemId::Air, ItemId::Air, 1},  // dispensers put armour on players, but no shields
  };
  Play.Services().GameData()->IsPeer2PeerServer = true;
  Play.Services().GameData()->WorldData.GameType = KitloCore::GameType::Survival;
  // Together with the primed TNT spawned next, this fills the limit, so the dispenser has to deal
  // with a crowded place.
  Play.Player().MostEntitiesAround = 1;
  Play.Spawn(EntityId::PrimedTNT, {2, Y, 2}, {2000});
  const Vector3i place{9, Y, 11}, front{10, Y, 11};
  Play.Set(place, BlockData(ItemId::Dispenser, 0).WithFace(Direction::East));
  ITileEntityManager& hub = *Play.Services().TileEntityManager();
  hub.RegisterTileEntity(DimensionType::Upper, ItemId::Dispenser, place, "");
  Dispenser& dispenser = *hub.GetDispenser(DimensionType::Upper, place);
  for (const Case& c : CASES) {
    SCOPED_TRACE(KitloCore::ToString(c.Item));
    Play.Services().DropManager()->RemoveAllItems();
    // Also overwrites what the last case left there, such as the TNT block before the torch is
    // set. The player then stands in that very cell, as somebody who could be given armour.
    Play.Set(front, c.InFront);
    Play.Stand(front);
    dispenser.Clear(false);
    dispenser.Add(ItemSet::GetItemClone(c.Item, 0), 1, false);
    // Called directly, without power or ticks, so the block and the dropped items are checked
    // before anything else in the world can change them.
    dispenser.Eject();
    EXPECT_EQ(Play.Id(front), c.After);
    int thrown = 0;
    for (const auto& item : Play.Services().DropManager()->Items()) thrown += item->StackCount();
    EXPECT_EQ(thrown, c.Thrown);
  }
}

TEST_F(Machines, ShootOverPlatesOnly) {
  struct Case {
    const char* Name;
    BlockData InFront;
    bool Shoots;
  };
  const Case cases[] = {{"air", BlockData(), true},
                        {"a plate", BlockData(ItemId::Stone_Pressure_Plate, 0).WithHeight(2), true},
                        {"a carpet", BlockData(ItemId::Carpet, 0).WithHeight(1), true},
                        {"a slab", BlockData(ItemId::Stone_Slab, 0).WithHeight(7), false},
                        {"a block", {ItemId::Stone, 0}, false},
                        {"a shut door", {ItemId::Wooden_door, 0}, false}};
  const Vector3i place{9, Y, 11}, front{10, Y, 11};
  Play.Set(place, BlockData(ItemId::Dispenser, 0).WithFace(Direction::East));
  ITileEntityManager& hub = *Play.Services().TileEntityManager();
  hub.RegisterTileEntity(DimensionType::Upper, ItemId::Dispenser, place, "");
  Dispenser& dispenser = *hub.GetDispenser(DimensionType::Upper, place);
  for (const Case& c : cases) {
    SCOPED_TRACE(c.Name);
    auto* cow = dynamic_cast<LivingCreature*>(Play.Spawn(EntityId::Cow, {14, Y, 11}));
    ASSERT_TRUE(cow);
    Play.Set(front, c.InFront);
    dispenser.Clear(false);
    // Two arrows, so that one is left after a shot and GetFirst still has a stack to count: 1 when
    // it shot, 2 when the way was blocked.
    dispenser.Add(ItemSet::GetItemClone(ItemId::Arrow, 0, 2), 2, false);
    const float health = cow->CurHealth();
    dispenser.Eject();
    Play.Tick(10);
    EXPECT_EQ(dispenser.GetFirst()->StackCount(), c.Shoots ? 1 : 2);
    // An arrow that left the dispenser but stuck in the block before it would pass the count
    // above, so the cow five cells away has to be hurt as well.
    EXPECT_EQ(cow->CurHealth() < health, c.Shoots);
    // Takes the cow away before the next case, so that it does not stand in the way of the next
    // arrow. The pointer to it is not used after this.
    Play.Services().EntityLifeCycleSystem()->DisposeAllEntities();
  }
}

TEST_F(Machines, OpenADoorToWhoComes) {
  const Vector3i place{8, Y, 12};
  BuildIronDoor(place);
  const Door* door = Play.Services().TileEntityManager()->GetDoor(DimensionType::Upper, place);
  ASSERT_TRUE(door);
  Lay(8, 11, ItemId::Stone_Pressure_Plate);
  Lay(8, 13, ItemId::Stone_Pressure_Plate);
  Play.Tick(4);
  EXPECT_TRUE(door->IsClosed());
  // A plate lies on either side of the door, and each has to open it alone. The player goes well
  // away in between, and the door must shut before the other side is tried.
  for (const int z : {11, 13}) {
    Play.Stand({8, Y, z});
    Play.Tick(4);
    EXPECT_FALSE(door->IsClosed());
    Play.Stand({4, Y, 8});
    Play.Tick(30);
    EXPECT_TRUE(door->IsClosed());
  }
}

TEST_F(Machines, ShutDoorsThatWereSavedInTheTickInWhichTheyOpened) {
  Lay(8, 11, ItemId::Lever, Direction::Down);
  Lay(7, 11, ItemId::Wooden_Trapdoor);
  BuildIronDoor({9, Y, 11});
  Play.Tick(4);
  const auto isOpen = [&] { return BlockHelper::IsOpenDoor(At(9, 11)); };
  const auto isTrapdoorOpen = [&] { return TrapdoorHelper::IsTrapdoorOpen(At(7, 11)); };
  const bool wasOpen = isTrapdoorOpen();
  Play.Tap(Vector3i{8, Y, 11});
  // Stops in the very tick in which the door opens, so the world is left with the switch just
  // thrown. A fixed number of ticks could miss that moment.
  Play.TickUntil(isOpen);
  EXPECT_NE(isTrapdoorOpen(), wasOpen);
  Play.ComeBack();
  Play.Tick(10);
  // The second tap turns the lever off. A door or trapdoor that had lost its powered state on
  // loading would see no change now and stay open.
  Play.Tap(Vector3i{8, Y, 11});
  Play.Tick(10);
  EXPECT_FALSE(isOpen());
  EXPECT_EQ(isTrapdoorOpen(), wasOpen);
}

TEST_F(Machines, PushAwayWhatACommandPutsBeforeAMovingPiston) {
  const Vector3i way{10, Y, 11};
  Lay(9, 11, BlockData(ItemId::Piston, 0).WithFace(Direction::East));
  ITileEntityManager& contents = *Play.Services().TileEntityManager();
  contents.RegisterTileEntity(DimensionType::Upper, ItemId::Piston, {9, Y, 11}, "");
  Lay(8, 11, ItemId::Block_of_Redstone);
  // Waits for the short time in which the piston is already an extension but its head has not
  // arrived, so the cell before it is still free for the chest.
  Play.TickUntil([&] { return Id(9, 11) == ItemId::Piston_Extension; });
  ASSERT_EQ(Play.Id(way), ItemId::Air) << "its head is on the way";
  Play.Set(way, ItemId::Chest);
  contents.GetChest(DimensionType::Upper, way)->Add(ItemSet::GetItemClone(ItemId::Apple, 0, 5), 5, false);
  Play.Tick(10);
  EXPECT_EQ(Play.Id(way), ItemId::Piston_Head);
  // The block and its contents are kept apart, so the head in that cell does not yet show that the
  // chest's tile entity is gone too. The apples must lie on the ground as one whole stack of 5.
  EXPECT_FALSE(contents.GetTileEntityManager(ItemId::Chest)->GetEntity(DimensionType::Upper, way));
  const auto isApple = [](const auto& item) { return item->ItemId == ItemId::Apple && item->StackCount() == 5; };
  EXPECT_TRUE(std::ranges::any_of(Play.Services().DropManager()->Items(), isApple));
}

TEST_F(Machines, PushAWallAside) {
  Lay(8, 11, ItemId::Lever, Direction::Down);
  Lay(9, 11, BlockData(ItemId::Sticky_Piston, 0).WithFace(Direction::East));
  Play.Services().TileEntityManager()->RegisterTileEntity(DimensionType::Upper, ItemId::Sticky_Piston, {9, Y, 11}, "");
  // Laid as lit though it has no power, so it has to go out first. Otherwise it could change its
  // id while it is being pushed.
  Lay(10, 11, ItemId::Active_Redstone_Lamp);
  Play.Tick(4);
  EXPECT_EQ(Id(10, 11), ItemId::Inactive_Redstone_Lamp);  // nothing feeds it
  for (int turn = 0; turn < 3; ++turn) {
    Play.Tap(Vector3i{8, Y, 11});
    Play.Tick(10);
    EXPECT_EQ(Id(11, 11), ItemId::Inactive_Redstone_Lamp);
    EXPECT_EQ(Id(10, 11), ItemId::Piston_Head);
    // In the second turn the world is left while the piston is out. It has to remember that it is
    // sticky and what it holds, or the lamp would stay at x 11.
    if (turn == 1) Play.ComeBack();
    Play.Tap(Vector3i{8, Y, 11});
    Play.Tick(10);
    EXPECT_EQ(Id(10, 11), ItemId::Inactive_Redstone_Lamp);
    EXPECT_EQ(Id(11, 11), ItemId::Air);
  }
}

TEST_F(Machines, GoOffWhenAPistonTakesTheirPowerAway) {
  Lay(7, 11, ItemId::Lever, Direction::Down);
  Lay(8, 11, BlockData(ItemId::Sticky_Piston, 0).WithFace(Direction::East));
  Play.Services().TileEntityManager()->RegisterTileEntity(DimensionType::Upper, ItemId::Sticky_Piston, {8, Y, 11}, "");
  // Pushed out, the block is at x 10 and touches the lamp at x 11. Pulled back to x 9 it leaves a
  // gap, so the lamp must go out although nobody switched the block itself.
  Lay(9, 11, ItemId::Block_of_Redstone);
  Lay(11, 11, ItemId::Inactive_Redstone_Lamp);
  Play.Tick(4);
  for (const bool isOut : {true, false, true, false}) {
    Play.Tap(Vector3i{7, Y, 11});
    Play.Tick(16);
    EXPECT_EQ(Id(10, 11), isOut ? ItemId::Block_of_Redstone : ItemId::Air);
    EXPECT_EQ(IsLit(11, 11), isOut);
  }
}

// Three pistons on a clock, one of them with a full chest, in a game that is saved, left and killed.
TEST_F(Machines, LoseNothingOnAFastClock) {
  const CircuitPlan plan = {"# t<- p>#   ", "^2  - p>C>#   ", "- - - p>#   "};
  auto build = [&](Vector3i place, BlockData block) {
    // The plan's letters for a piston and a comparator stand in here for a sticky piston and a
    // chest. The tile entity is registered under the replaced id, so the exchange must come first.
    if (block.ItemId() == ItemId::Piston) block.SetItemId(ItemId::Sticky_Piston);
    if (block.ItemId() == ItemId::Redstone_Comparator) block = BlockData(ItemId::Chest, 0);
    Play.Set(place, block);
    Play.Services().TileEntityManager()->RegisterTileEntity(DimensionType::Upper, block.ItemId(), place, "");
  };
  ForEachCell(plan, {6, Y, 13}, build);
  ITileEntityManager& chests = *Play.Services().TileEntityManager();
  chests.GetChest(DimensionType::Upper, {10, Y, 12})->Add(ItemSet::GetItemClone(ItemId::Diamond, 0, 5), 5, false);
  Play.Tick(4);
  // A fixed seed makes each run take the same waits and interruptions, so a failure can be
  // repeated.
  std::mt19937 dice(7);
  int pushed = 0;
  for (int round = 0; round < 30; ++round) {
    Play.Tick(1 + int(dice() % 20));
    pushed += Id(9, 13) == ItemId::Piston_Extension;
    // Three of the six values interrupt the game, each in its own way. With 3, 4 and 5 the clock
    // simply runs on.
    const size_t what = dice() % 6;
    if (what == 0) Play.ComeBack();
    if (what == 1) Play.Save(), Play.Crash();
    if (what == 2) Play.Unload({8, Y, 11}), Play.Load();
  }
  // The piston was found moving in some rounds and not in others, so the interruptions did not all
  // meet it in one state.
  EXPECT_GT(pushed, 3);
  EXPECT_LT(pushed, 30);
  Play.Set({7, Y, 13}, ItemId::Air);  // without this torch the clock stands still
  Play.Tick(40);
  std::map<ItemId, int> count;
  // The area is larger than the plan, so a block pushed or copied beyond its place would be
  // counted too. The plan has three pistons, one chest and four stones, and all must be back with
  // no head or extension left over.
  for (int x = 4; x < 16; ++x)
    for (int z = 8; z < 16; ++z) ++count[Id(x, z)];
  EXPECT_EQ(count[ItemId::Sticky_Piston], 3);
  EXPECT_EQ(count[ItemId::Piston_Extension] + count[ItemId::Piston_Head], 0);
  EXPECT_EQ(count[ItemId::Chest], 1);
  EXPECT_EQ(count[ItemId::Stone], 4);
  EXPECT_TRUE(Play.Services().DropManager()->Items().empty());
  const Chest* chest = Play.Services().TileEntityManager()->GetChest(DimensionType::Upper, {10, Y, 12});
  ASSERT_TRUE(chest);
  EXPECT_EQ(chest->GetItemsCount([](const Item&) { return true; }), 5);
}

TEST_F(Machines, HoldWoodenButtonsAndHoppers) {
  Lay(8, 11, ItemId::Wooden_Button, Direction::Down);
  Lay(8, 12, ItemId::Hopper);
  ITileEntityManager& hub = *Play.Services().TileEntityManager();
  hub.RegisterTileEntity(DimensionType::Upper, ItemId::Hopper, {8, Y, 12}, "");
  Play.Tick(4);
  IDropManager& drops = *Play.Services().DropManager();
  drops.DropItem(DimensionType::Upper, {8, Y, 11}, ItemSet::GetItemClone(ItemId::Stone, 0));
  Play.Tick(60);  // longer than a press lasts
  // The stone lies on the button and keeps it down past its normal time, and the button keeps the
  // hopper beside it switched off. So the hopper cannot take the stone away either.
  EXPECT_TRUE(At(8, 11).RedstoneActive());
  EXPECT_FALSE(hub.GetHopper<Hopper>(DimensionType::Upper, {8, Y, 12})->Enable);
  drops.RemoveAllItems();
  Play.Tick(6);
  EXPECT_FALSE(At(8, 11).RedstoneActive());
  EXPECT_TRUE(hub.GetHopper<Hopper>(DimensionType::Upper, {8, Y, 12})->Enable);
}

TEST_F(Machines, GoOffWhenTheirTripwireIsTouchedOrCut) {
  Lay(2, 11, ItemId::Stone);
  Lay(3, 11, ItemId::Tripwire_Hook, Direction::West);
  for (int x = 4; x < 10; ++x) Lay(x, 11, ItemId::Tripwire);
  Lay(10, 11, ItemId::Tripwire_Hook, Direction::East);
  Lay(11, 11, ItemId::Stone);
  Lay(12, 11, ItemId::Inactive_Redstone_Lamp);
  Play.Tick(6);
  // The hook's data tells its state: 0 when the line is broken, 1 when it is taut, 2 while
  // something touches it. Both hooks share it, so the test may read either end.
  EXPECT_EQ(At(3, 11).AdditionalData(), 1);  // armed
  EXPECT_FALSE(IsLit(12, 11));
  Play.Stand({7, Y, 11});
  Play.Tick(6);
  EXPECT_EQ(At(10, 11).AdditionalData(), 2);
  EXPECT_TRUE(IsLit(12, 11));
  Play.Stand({7, Y, 8});
  Play.Tick(6);
  EXPECT_EQ(At(10, 11).AdditionalData(), 1);
  EXPECT_FALSE(IsLit(12, 11));
  Lay(7, 10, ItemId::Stone);
  // The player is close to the wire's cell but stands one block higher, on the stone beside it.
  // That must not count as a touch.
  Play.Player().PlayerMob()->SetPosition({7, Y + 1, 10.3f});  // on the edge of a block beside it
  Play.Tick(6);
  EXPECT_EQ(At(10, 11).AdditionalData(), 1);
  Play.Stand({7, Y, 8});

  Lay(6, 11, ItemId::Air);
  std::string course;
  for (int i = 0; i < 12; ++i) {
    // Two game ticks are one circuit tick, so each character stands for one of them and a pulse of
    // two reads as 11 between zeros.
    Play.Tick(2);
    course += IsLit(12, 11) ? '1' : '0';
  }
  EXPECT_EQ(At(3, 11).AdditionalData(), 0);
  EXPECT_NE(course.find("0110"), std::string::npos) << course;  // one pulse of two circuit ticks
}

TEST_F(Machines, GoQuietWhenTheirTripwireWasLeftWhileAPartOfItWasAway) {
  Lay(10, 11, ItemId::Inactive_Redstone_Lamp);
  Lay(11, 11, ItemId::Stone);
  Lay(12, 11, ItemId::Tripwire_Hook, Direction::West);
  for (int x = 13; x < 20; ++x) Lay(x, 11, ItemId::Tripwire);
  Lay(20, 11, ItemId::Tripwire_Hook, Direction::East);
  Lay(21, 11, ItemId::Stone);
  Play.Stand({14, Y, 11});
  Play.Tick(6);
  EXPECT_TRUE(IsLit(10, 11));
  // Columns are 16 wide, so the line from 12 to 20 is cut at x 16. The player steps off while the
  // far hook is away, and nothing can settle the whole line at that moment. It has to be looked at
  // again when the column returns.
  Play.Unload({20, Y, 11});
  Play.Stand({8, Y, 8});
  Play.Tick(6);
  Play.Load();
  Play.Tick(10);
  EXPECT_FALSE(IsLit(10, 11));
  EXPECT_EQ(At(12, 11).AdditionalData(), 1);
}

TEST_F(Machines, KnowDayFromNight) {
  Lay(8, 11, ItemId::Daylight_Sensor);
  Lay(9, 11, ItemId::Inactive_Redstone_Lamp);
  // Data 1 makes this sensor the inverted one: its lamp is lit at night, when the other one's is
  // dark.
  Lay(8, 13, BlockData(ItemId::Daylight_Sensor, 1));
  Lay(9, 13, ItemId::Inactive_Redstone_Lamp);
  for (const bool isNight : {false, true, false}) {
    Play.Services().VantorEvents()->SetTime(isNight ? 18000 : 6000);  // leaps must not disturb buttons and delays
    Play.Tick(10);
    EXPECT_EQ(IsLit(9, 11), !isNight);
    EXPECT_EQ(IsLit(9, 13), isNight);
    EXPECT_EQ(At(8, 11).RedstonePower(), isNight ? 0 : 15);
  }
}

TEST(MachinesAtAnyFrameRate, AreTheSame) {
  // Runs one circuit at the given frame length and returns one string for each tick from 6001 to
  // 6119, with the raw bits of all the cells of the plan. Equal lists mean the same blocks at the
  // same ticks, however many frames lay between.
  auto course = [](float frame) {
    TestPlay play{{.GameType = KitloCore::GameType::Creative}};
    IServiceLocator& services = play.Services();
    auto& clock = *services.VantorEvents();
    const Vector3i origin{6, TestPlay::GROUND + 1, 13};
    const CircuitPlan plan = {"# t<- >2* ", "^2  - - C>- * ", "- - -   L ", "L >3- D g "};
    clock.SetTime(6000);
    ForEachCell(plan, origin, [&](Vector3i place, BlockData block) { play.Set(place, block); });
    Engine::Time::UseVirtualClock(frame);
    std::vector<std::string> ticks;
    for (int64_t tick = 6001; tick < 6120; ++tick) {
      play.TickUntil([&] { return clock.Time() >= tick; });
      // The levers change every 14 ticks, at a moment of the game clock and not after a number of
      // frames: on at 6006, which leaves 14 when divided by 28, off at 6020, which leaves 0.
      if (tick % 14 == 0)
        ForEachCell(plan, origin, [&](Vector3i place, BlockData block) {
          if (block.ItemId() == ItemId::Lever)
            services.RedstoneManager()->Activate(DimensionType::Upper, place, tick % 28 ? 15 : 0);
        });
      std::string blocks;
      ForEachCell(plan, origin,
                  [&](Vector3i place, BlockData) { blocks += std::to_string(play.At(place).Bits()) + " "; });
      ticks.push_back(blocks);
    }
    return ticks;
  };
  const std::vector<std::string> slow = course(1 / 20.0f);
  // A circuit that did nothing would be the same at any rate, so it first has to show more than
  // ten different states.
  EXPECT_GT(std::set<std::string>(slow.begin(), slow.end()).size(), 10u);
  EXPECT_EQ(course(1 / 60.0f), slow);
  EXPECT_EQ(course(1 / 144.0f), slow);
}

// --- Leaving, and columns that come and go

TEST_F(Machines, AreTheSameAfterLoading) {
  // The circuit lies across the border of two columns: a memory of two torches, an open door, a lit lamp behind a
  // repeater.
  Lay(13, 11, ItemId::Lever, Direction::Down);
  Lay(14, 11, ItemId::Redstone);
  // The repeater is the last cell of the first column, and the wire it feeds at x 16 is the first
  // of the next. So unloading either column parts the switch from what it drives.
  Lay(15, 11, BlockData(ItemId::Redstone_Repeater_inactive, 0).WithFace(Direction::West).WithHeight(2));
  Lay(16, 11, ItemId::Redstone);
  Lay(17, 11, ItemId::Inactive_Redstone_Lamp);
  Lay(17, 12, BlockData(ItemId::Oak_fence_gate, 0));
  Lay(17, 10, BlockData(ItemId::Dropper, 0).WithFace(Direction::South));
  ITileEntityManager& hub = *Play.Services().TileEntityManager();
  hub.RegisterTileEntity(DimensionType::Upper, ItemId::Dropper, {17, Y, 10}, "");
  hub.GetDropper(DimensionType::Upper, {17, Y, 10})->Add(ItemSet::GetItemClone(ItemId::Stone, 0, 5), 5, false);
  Play.Tick(4);
  Play.Tap(Vector3i{13, Y, 11});
  Play.Tick(20);
  EXPECT_TRUE(IsLit(17, 11));

  std::vector<BlockData> before;
  auto blocks = [&] {
    std::vector<BlockData> all;
    for (int x = 12; x < 19; ++x)
      for (int z = 9; z < 14; ++z) all.push_back(At(x, z));
    return all;
  };
  auto stays = [&](const char* when) {
    for (int i = 0; i < 10; ++i) {
      // All 35 cells are compared byte for byte before each tick, starting with the state right
      // after loading. A block that flickers for one tick and then recovers is still found.
      const std::vector<BlockData> now = blocks();
      for (size_t cell = 0; cell < now.size(); ++cell)
        ASSERT_TRUE(now[cell].SameBytes(before[cell]))
            << when << " " << i << " " << now[cell].ToString() << before[cell].ToString();
      Play.Tick();
    }
    int stones = 0;
    for (const auto& item : Play.Services().DropManager()->Items()) stones += item->StackCount();
    EXPECT_EQ(stones, 1) << when;  // only once, when the switch was pulled
  };
  before = blocks();
  Play.ComeBack();
  stays("after leaving");
  Play.Save();
  Play.Crash();
  stays("after a crash");
  for (const int x : {8, 20}) {
    Play.Unload({x, Y, 11});
    // The half that stays runs on alone for 30 ticks, and must not take the missing neighbour for
    // a lost or new signal.
    Play.Tick(30);
    Play.Load();
    stays(x == 8 ? "after the first column was away" : "after the second one was");
  }
  // Nothing having changed could also mean that the circuit is dead, so at last the lever has to
  // put the lamp out across the border.
  Play.Tap(Vector3i{13, Y, 11});
  Play.Tick(10);
  EXPECT_FALSE(IsLit(17, 11));
}

}  // namespace
}  // namespace Qel::Quarvo
