/*
 * Checks that blocks with a state of their own, such as chests, furnaces, doors, hoppers and
 * cauldrons, behave and persist properly in a small test world. A test sets a block and registers
 * it with the hub, fetches the typed object by its position, acts on it, and lets time pass by
 * frames of the world. What is then compared is either the object or the block data in the world,
 * because the two have to agree. Many tests also take a column out and bring it back from its
 * records, after which the objects have to be fetched anew. The last test feeds the hub shortened
 * records and expects it to refuse them.
 */
#include <gtest/gtest.h>

#include "engine/frame/Application.h"
#include "items/EnchantSet.h"
#include "items/ItemSet.h"
#include "mechanics/containers/ChestManager.h"
#include "mechanics/containers/Dispenser.h"
#include "mechanics/containers/Hopper.h"
#include "mechanics/fixtures/Bed.h"
#include "mechanics/fixtures/Door.h"
#include "mechanics/fixtures/ItemFrame.h"
#include "mechanics/fixtures/Sign.h"
#include "mechanics/recipes/CraftManager.h"
#include "mechanics/stations/Anvil.h"
#include "mechanics/stations/BrewingStand.h"
#include "mechanics/stations/Campfire.h"
#include "mechanics/stations/Cauldron.h"
#include "mechanics/stations/EnchantmentTable.h"
#include "mechanics/stations/Furnace.h"
#include "mechanics/tiles/TileEntityKinds.h"
#include "persistence/columns/ColumnRecords.h"
#include "tests/support/TestWorld.h"
#include "world/tiles/TileEntityManager.h"
#include "world/tiles/TileEntityRecord.h"

namespace Qel::Quarvo {
namespace {

using KitloCore::Direction;

// GoogleTest builds this fixture anew for each TEST_F, so tests share no world and no hub and may
// reuse the same coordinates.
struct TileEntities : testing::Test {
  TileEntities() {
    ItemSet::Init(&RegisterRecipes);
    // The managers have to be in the hub before a test registers its first block. The pointer set
    // next lets code that gets just the services reach the same hub as the test.
    AddTileEntityManagers(Hub, Land.Services);
    Land.Services.Set().TileEntityManager = &Hub;
  }

  // The block goes into the world before the registration, so that its face and variant can be
  // read while the entity is made. EXPECT_TRUE reports a refused registration but lets the test
  // run on.
  void Place(Vector3i place, ItemId kind, Direction face = Direction::South, uint8_t decorId = 0) {
    Land.Set(place, BlockData(kind, decorId).WithFace(face));
    EXPECT_TRUE(Hub.RegisterTileEntity(DimensionType::Upper, kind, place, ""));
  }
  // Dereferences the answer without a check, so a chest must be registered at the place. The same
  // holds for FurnaceAt, whose cast relies on the furnace manager holding nothing but furnaces.
  Chest& ChestAt(Vector3i place) { return *Hub.GetChest(DimensionType::Upper, place); }
  Furnace& FurnaceAt(Vector3i place) {
    return static_cast<Furnace&>(*Hub.GetTileEntityManager(ItemId::Furnace)->GetEntity(DimensionType::Upper, place));
  }
  static ItemPtr New(ItemId id, int count = 1, int decorId = 0) { return ItemSet::GetItemClone(id, decorId, count); }

  // Takes the column away and brings it back as a save would, so many ticks later.
  void Reload(Chunk2i corner, int ticks = 0) {
    // Records and blocks are copied while the chunk is still loaded, since this reference is of no
    // use once the column has been unloaded.
    Chunk& chunk = *Land.World.GetChunk(corner);
    auto living = std::make_unique<LivingRecords>();
    living->Records = CollectRecords(chunk);
    NewColumn column =
        TestWorld::MakeColumn(corner, [&](Vector3i p) { return chunk.GetBlock(p - chunk.WorldPos().Pos); });
    // Has to run before the column is handed over, as it reads the cells that were just copied.
    living->Blocks = FindSpecialBlocks(column.Cells);
    column.Records = std::move(living);
    Land.World.UnloadColumn(corner);
    // The clock goes on while the column is absent. Entities in loaded columns live through these
    // ticks one by one; those of this column have to make up for them on their return.
    for (int i = 0; i < ticks; ++i) Land.Clock.Tick();
    Land.Settle();
    // Proves that the column was really gone, so that whatever a test finds afterwards comes from
    // the records and not from objects that stayed in memory.
    EXPECT_EQ(Land.World.GetChunk(corner), nullptr);
    Land.World.InstallColumn(corner, std::move(column));
    Land.Settle();
  }

  TestWorld Land;
  // Declared after Land because it is built from Land.World. Members are destroyed in reverse
  // order, so the hub goes before the world it refers to.
  TileEntityManager Hub{Land.World};
};

TEST_F(TileEntities, ChestsSideBySideAreOne) {
  const Vector3i a{0, 7, 0}, b{1, 7, 0}, c{2, 7, 0};
  // The right half is placed first on purpose: the links still begin with a, so their order
  // follows the position and not the time of placing, and both halves report the same list.
  Place(b, ItemId::Chest);
  Place(a, ItemId::Chest);
  EXPECT_EQ(ChestAt(b).ChainLinks(), (std::vector{a, b}));
  EXPECT_EQ(ChestAt(a).ChainLinks(), (std::vector{a, b}));
  // Variants 1 and 2 mark the two halves of a pair in the block data. With them set, a third chest
  // beside the pair has to stay single.
  Land.Set(a, BlockData(ItemId::Chest, 1).WithFace(Direction::South));
  Land.Set(b, BlockData(ItemId::Chest, 2).WithFace(Direction::South));
  Place(c, ItemId::Chest);
  EXPECT_FALSE(ChestAt(c).InChain());

  ChestAt(b).Add(New(ItemId::Dirt, 5), 5, false);
  // Removing one half turns the other into a single chest: its variant falls back from 2 to 0, and
  // the five pieces of dirt stay where they were put.
  Hub.UnregisterTileEntity(DimensionType::Upper, Land.At(a), a);
  EXPECT_FALSE(ChestAt(b).InChain());
  EXPECT_EQ(Land.At(b).DecorId(), 0);
  EXPECT_EQ(ChestAt(b).GetFirst()->StackCount(), 5);
}

// A friend has placed it. Its block comes as it is in the end, and that of the other half before or after it.
TEST_F(TileEntities, AChestBetweenTwoOthersJoinsTheOneThatItsBlockNames) {
  int z = 0;
  for (const uint8_t variant : {1, 2})
    for (const bool isOtherThere : {true, false}) {
      // Each of the four cases gets a row of its own. The outer chests stand at x = 4 and x = 6,
      // two cells apart, so they can't join each other before the middle one comes.
      const Vector3i middle{5, 7, ++z};
      for (const int x : {-1, 1}) Place(middle + Vector3i(x, 0, 0), ItemId::Chest);
      // Variant 1 names the neighbour towards positive x, here x = 6, and variant 2 the one at x =
      // 4.
      const Vector3i other = middle + Vector3i(variant == 1 ? 1 : -1, 0, 0);
      // 3 - variant swaps 1 and 2, which gives the other half the matching variant. In the second
      // case it keeps variant 0, as if its own change had yet to arrive.
      if (isOtherThere) Land.Set(other, BlockData(ItemId::Chest, uint8_t(3 - variant)).WithFace(Direction::South));
      Place(middle, ItemId::Chest, Direction::South, variant);
      EXPECT_EQ(ChestAt(middle).OtherHalf(), &ChestAt(other)) << int(variant) << isOtherThere;
    }
}

// The game of whoever comes later hears of the blocks in any order.
TEST_F(TileEntities, HalfAChestWaitsForItsOtherHalf) {
  const Vector3i a{5, 7, 0}, b{6, 7, 0}, c{7, 7, 0};
  Place(c, ItemId::Chest);
  // Variant 2 names the cell at x = 5, which is still empty, while an unpaired chest already
  // stands at x = 7. Taking that one merely because it is there would form the wrong pair.
  Place(b, ItemId::Chest, Direction::South, 2);
  Place(a, ItemId::Chest, Direction::South, 1);
  EXPECT_EQ(ChestAt(b).ChainLinks(), (std::vector{a, b}));
  EXPECT_FALSE(ChestAt(c).InChain());
}

// Its screen closes then, and looks for both halves of a chest while the block still stands.
TEST_F(TileEntities, ContentsThatAreRemovedStayGone) {
  const Vector3i place{0, 7, 0};
  Place(place, ItemId::Chest);
  // The handler asks the hub for the chest in the middle of its removal. This lookup must not
  // leave a new entity behind, which the manager is asked about once the removal is over.
  const auto screen = ChestAt(place).Disposed.Subscribe([&] { Hub.GetChest(DimensionType::Upper, place); });
  Hub.UnregisterTileEntity(DimensionType::Upper, Land.At(place), place);
  EXPECT_FALSE(Hub.GetTileEntityManager(ItemId::Chest)->GetEntity(DimensionType::Upper, place));
}

TEST_F(TileEntities, DoubleChestAcrossColumnsSurvivesTheLeavingOfHalf) {
  // The border between two columns runs between x = -1 and x = 0, so the halves belong to
  // different columns and just the left one leaves.
  const Vector3i a{-1, 7, 0}, b{0, 7, 0};
  Place(a, ItemId::Chest);
  Place(b, ItemId::Chest);
  Land.Set(a, BlockData(ItemId::Chest, 1).WithFace(Direction::South));
  Land.Set(b, BlockData(ItemId::Chest, 2).WithFace(Direction::South));
  ChestAt(a).AddByIndex(New(ItemId::Iron_Ingot, 7), 7, 20, false);
  ChestAt(a).TileName = "Ore";
  Reload({-16, 0, DimensionType::Upper});
  // Both halves have to find each other again, although b stayed loaded all the time and only a
  // was made from a record.
  EXPECT_EQ(ChestAt(b).ChainLinks(), (std::vector{a, b}));
  EXPECT_EQ(ChestAt(a).ChainLinks(), (std::vector{a, b}));
  EXPECT_EQ(ChestAt(a).GetByIndex(20)->StackCount(), 7);
  EXPECT_EQ(ChestAt(a).TileName, "Ore");
  // Unloading isn't removal: b keeps variant 2 instead of falling back to 0, otherwise the
  // returning half would meet a single chest.
  EXPECT_EQ(Land.At(b).DecorId(), 2);

  for (int i = 0; i < Chest::SLOTS; ++i) ChestAt(a).AddByIndex(New(ItemId::Dirt, 64), 64, i, false);
  // Taken while the halves are linked. A chest that came back without counting its partner could
  // report another level for the same contents.
  const int level = ChestAt(a).Level();
  Reload({-16, 0, DimensionType::Upper});
  EXPECT_EQ(ChestAt(a).Level(), level) << "a comparator reads both halves";
}

// Closed means here that something above keeps the lid from opening. Glass doesn't, dirt does, and
// the answer follows the block above at once, without a frame in between.
TEST_F(TileEntities, ChestsShutUnderBlocks) {
  Place({0, 7, 0}, ItemId::Chest);
  EXPECT_FALSE(ChestAt({0, 7, 0}).GetClosed());
  Land.Set({0, 8, 0}, BlockData(ItemId::Glass, 0));
  EXPECT_FALSE(ChestAt({0, 7, 0}).GetClosed());
  Land.Set({0, 8, 0}, BlockDatas::DirtBlock);
  EXPECT_TRUE(ChestAt({0, 7, 0}).GetClosed());
}

TEST_F(TileEntities, FurnaceSmelts) {
  const Vector3i place{0, 7, 0};
  Place(place, ItemId::Furnace, Direction::East);
  Furnace& furnace = FurnaceAt(place);
  // Some idle frames come first, so that the furnace has to wake up from standing empty when ore
  // and fuel arrive.
  Land.Frame(3);
  EXPECT_EQ(furnace.PushIngredient(New(ItemId::Iron_Ore, 2), 2), 2);
  EXPECT_EQ(furnace.PushFuel(New(ItemId::Coal), 1), 1);
  Land.Frame(2);
  // Lighting swaps the block for another kind. The face must survive the swap, and the single
  // piece of coal leaves its slot as soon as it burns.
  EXPECT_EQ(Land.Id(place), ItemId::Burning_Furnace);
  EXPECT_EQ(Land.At(place).FaceDirection(), Direction::East);
  EXPECT_EQ(furnace.Fuel(), nullptr);
  // With the two frames before, 301 have passed since the ore went in: enough for one ingot, while
  // the second ore is still in its slot.
  Land.Frame(299);
  ASSERT_TRUE(furnace.Product());
  EXPECT_EQ(furnace.Product()->ItemId, ItemId::Iron_Ingot);
  EXPECT_EQ(furnace.Ingredient()->StackCount(), 1);

  // Iron ingots block the furnace: other ingredients cannot be smelted onto them, and no fuel is wasted.
  float progress = 0;
  const auto shown = furnace.OnCookingEvent.Subscribe([&](bool, float now) { progress = now; });
  // Brings the second ore partway, so that there is progress to lose when the ingredient is taken
  // out.
  Land.Frame(100);
  EXPECT_GT(progress, 0);
  furnace.PopIngredient();
  EXPECT_EQ(progress, 0) << "the bar on the screen empties with the slot";
  furnace.PushIngredient(New(ItemId::Cobblestone, 64), 64);
  furnace.PushFuel(New(ItemId::Coal), 1);
  // Long enough for the coal that was already burning to go out. The block turns back into the
  // unlit kind, and the new coal stays in its slot because nothing can be smelted.
  Land.Frame(2000);
  EXPECT_EQ(Land.Id(place), ItemId::Furnace);
  EXPECT_EQ(furnace.Product()->StackCount(), 1);
  EXPECT_EQ(furnace.Ingredient()->StackCount(), 64);
  EXPECT_EQ(furnace.Fuel()->StackCount(), 1);
}

TEST_F(TileEntities, FurnaceKeepsItsBuckets) {
  Place({0, 7, 0}, ItemId::Furnace);
  Furnace& furnace = FurnaceAt({0, 7, 0});
  EXPECT_EQ(furnace.PushFuel(New(ItemId::Lava_Bucket), 1), 1);
  // The push methods return how many pieces they accepted. A lava bucket fills the slot alone:
  // neither a second bucket nor coal can join it.
  EXPECT_EQ(furnace.PushFuel(New(ItemId::Lava_Bucket), 1), 0);
  EXPECT_EQ(furnace.PushFuel(New(ItemId::Coal), 1), 0);
  furnace.PushIngredient(New(ItemId::Sponge, 1, 1), 1);
  Land.Frame(2);
  // The lava is used up on lighting, and its empty bucket waits apart from the fuel until it is
  // taken out.
  EXPECT_EQ(furnace.FuelContainer()->ItemId, ItemId::Bucket);
  Land.Frame(300);
  Reload({0, 0, DimensionType::Upper});
  Furnace& back = FurnaceAt({0, 7, 0});
  // Smelting the sponge of variant 1 has filled that bucket with water. PopFuel hands out this
  // container when no fuel is left, and does so once; the next call returns null.
  EXPECT_EQ(back.FuelContainer()->ItemId, ItemId::Water_Bucket);
  EXPECT_EQ(back.Product()->ItemId, ItemId::Sponge);
  EXPECT_EQ(back.PopFuel()->ItemId, ItemId::Water_Bucket);
  EXPECT_EQ(back.PopFuel(), nullptr);
}

TEST_F(TileEntities, AFurnaceWaitsWhileItsProductFindsNoRoom) {
  Place({0, 7, 0}, ItemId::Furnace);
  Furnace& furnace = FurnaceAt({0, 7, 0});
  // Starts one ingot short of a full stack. The first ore makes 63 into 64, and the other two must
  // stay unsmelted although 1000 frames would be enough for all three at about 300 each.
  furnace.Init(New(ItemId::Iron_Ore, 3), New(ItemId::Coal), nullptr, New(ItemId::Iron_Ingot, 63), 0, 0, 0, 0);
  Land.Frame(1000);
  EXPECT_EQ(furnace.Product()->StackCount(), 64);
  ASSERT_TRUE(furnace.Ingredient());
  EXPECT_EQ(furnace.Ingredient()->StackCount(), 2);
}

// A furnace gets equally far whether its column was loaded or not.
TEST_F(TileEntities, FurnaceCatchesUp) {
  // The absences end within the first ore, around the change from one ore to the next, in the
  // middle of the work and long after it. Nine ores at about 300 ticks each need some 2700, so the
  // last two values go well past the end.
  for (int away : {1, 299, 301, 1700, 5000, 100000}) {
    // The first furnace stays in its loaded column and serves as the measure; the other stands
    // across the border and leaves with its column.
    const Vector3i near{0, 7, 0}, far{-1, 7, 0};
    for (Vector3i place : {near, far}) {
      Place(place, ItemId::Furnace);
      FurnaceAt(place).PushIngredient(New(ItemId::Iron_Ore, 9), 9);
      FurnaceAt(place).PushFuel(New(ItemId::Coal, 2), 2);
    }
    Land.Frame(100);
    Reload({-16, 0, DimensionType::Upper}, away);
    const Furnace &a = FurnaceAt(near), &b = FurnaceAt(far);
    // A slot that has run empty holds a null pointer, which counts as 0 here. Without this the
    // long absences couldn't be compared.
    const auto count = [](const ItemPtr& item) { return item ? item->StackCount() : 0; };
    EXPECT_EQ(count(a.Product()), count(b.Product())) << away;
    EXPECT_EQ(count(a.Ingredient()), count(b.Ingredient())) << away;
    EXPECT_EQ(count(a.Fuel()), count(b.Fuel())) << away;
    EXPECT_EQ(a.BurningTicks, b.BurningTicks) << away;
    EXPECT_EQ(a.CookingTicks, b.CookingTicks) << away;
    EXPECT_EQ(Land.Id(near), Land.Id(far)) << away;
    // Clears both places, so that the next absence starts from new furnaces with full slots
    // instead of what the last round left over.
    for (Vector3i place : {near, far}) {
      Hub.UnregisterTileEntity(DimensionType::Upper, Land.At(place), place);
      Land.Set(place, BlockDatas::AirBlock);
    }
  }
}

TEST_F(TileEntities, DoorsSwing) {
  const Vector3i place{0, 7, 0}, above{0, 8, 0};
  // Construct works out the data of the door from its surroundings, Build writes it into the
  // world, and registration is tried only after Build has succeeded.
  const auto build = [&](Vector3i at) {
    const BlockDataPosition cell = Land.World.GetBlockDataPosition(at);
    const auto door = DoorManager::Construct(cell, {0, 0, -1}, ItemId::Wooden_door, 3, Land.Services);
    return DoorManager::Build(*door, cell, Land.Services, false) &&
           Hub.RegisterTileEntity(DimensionType::Upper, ItemId::Wooden_door, at, "");
  };
  Land.Set({-1, 7, 0}, BlockDatas::DirtBlock);
  ASSERT_TRUE(build(place));
  // The kind of door is kept from the fourth bit upwards, so 3 << 3 is 24. Below it, 1 marks the
  // upper half, 2 the mirrored door of a pair and 4 an open one: the upper half reads 25 when
  // closed and 29 when open.
  EXPECT_EQ(Land.At(place).DecorId(), 3 << 3);
  EXPECT_EQ(Land.At(above).DecorId(), 3 << 3 | 1);
  EXPECT_EQ(Land.At(place).OverlayDirection(), Direction::North);
  // Asking for the upper cell has to yield the same object as asking for the lower one, as there
  // is one entity for both halves.
  Door& door = *Hub.GetDoor(DimensionType::Upper, above);
  EXPECT_EQ(&door, Hub.GetDoor(DimensionType::Upper, place));
  EXPECT_TRUE(door.IsClosed());
  door.OpenCloseDoor();
  EXPECT_FALSE(door.IsClosed());
  EXPECT_EQ(Land.At(above).DecorId(), 3 << 3 | 5);
  EXPECT_EQ(Land.At(above).OverlayDirection(), Direction::West);

  ASSERT_TRUE(build({1, 7, 0}));  // a second door beside it: both form a double door
  EXPECT_EQ(Land.At({1, 7, 0}).DecorId(), 3 << 3 | 2);

  Reload({0, 0, DimensionType::Upper});
  EXPECT_FALSE(Hub.GetDoor(DimensionType::Upper, place)->IsClosed());
  Land.Set(above, BlockDatas::SandBlock);  // another block has replaced the upper half
  // Removal clears a cell only if it still holds a part of this door. The lower half becomes air,
  // and the sand that took the upper cell stays.
  Hub.UnregisterTileEntity(DimensionType::Upper, Land.At(place), place);
  EXPECT_EQ(Land.Id(place), ItemId::Air);
  EXPECT_EQ(Land.Id(above), ItemId::Sand);
  EXPECT_EQ(Hub.GetDoor(DimensionType::Upper, place), nullptr);
}

TEST_F(TileEntities, DoorsThatAreMissingAreMade) {
  auto& manager = static_cast<DoorManager&>(*Hub.GetTileEntityManager(ItemId::Wooden_door));
  // The blocks are set without registering them, which leaves a door in the world that has no
  // entity. One pass over the chunk must make a single door for both halves, placed at the lower
  // one.
  Land.Set({0, 7, 0}, BlockData(ItemId::Wooden_door, 0));
  Land.Set({0, 8, 0}, BlockData(ItemId::Wooden_door, 1));
  ASSERT_TRUE(manager.GetDoors().empty());
  manager.FixDoorsOnChunk({0, 0, DimensionType::Upper});
  ASSERT_EQ(manager.GetDoors().size(), 1u);
  EXPECT_EQ(manager.GetDoors()[0]->WorldPos(), Vector3i(0, 7, 0));
}

TEST_F(TileEntities, TrapdoorsSwing) {
  Land.Set({0, 8, 0}, BlockData(ItemId::Wooden_Trapdoor, 0).WithHeight(2).WithAdditional(2));
  const auto use = [&] {
    // Using it flips the lowest bit of the additional data: 2 becomes 3, and 3 becomes 2 again
    // after the player has moved away. A refused use leaves the data as it is, and the height of 2
    // never changes in this test.
    TrapdoorHelper::UseTrapdoor(DimensionType::Upper, {0, 8, 0}, Land.Services, &Land.Player);
    return int(Land.At({0, 8, 0}).AdditionalData());
  };
  EXPECT_EQ(use(), 3);
  EXPECT_EQ(use(), 3);  // the player stands in the trapdoor
  Land.Player.Place = {5, 7, 5};
  EXPECT_EQ(use(), 2);
  EXPECT_EQ(Land.At({0, 8, 0}).GetHeight(), 2);
}

TEST_F(TileEntities, BedsTakeTwoCells) {
  auto& beds = *static_cast<BedManager*>(Hub.GetTileEntityManager(ItemId::Bed));
  // Foot and head lie on different sides of a column border, so building, lookup and removal all
  // have to reach across it.
  const Vector3i foot{-1, 7, 0}, head{0, 7, 0};
  const BlockData wanted = BlockData(ItemId::Bed, 5).WithFace(Direction::West);
  Land.Set(head, BlockDatas::DirtBlock);
  EXPECT_FALSE(beds.BuildBed(DimensionType::Upper, foot, wanted, false));
  Land.Set(head, BlockDatas::AirBlock);
  EXPECT_FALSE(beds.BuildBed(DimensionType::Upper, {47, 7, 0}, wanted, false));  // the head would lie in nothing
  ASSERT_TRUE(beds.BuildBed(DimensionType::Upper, foot, wanted, false));
  ASSERT_TRUE(Hub.RegisterTileEntity(DimensionType::Upper, ItemId::Bed, foot, ""));
  Bed& bed = *Hub.GetBed(DimensionType::Upper, head);
  EXPECT_EQ(bed.WorldPos(), foot);
  // The bed points from foot to head, towards positive x, which is opposite to the face of its
  // block.
  EXPECT_EQ(bed.WorlDirection(), Direction::East);
  // The lowest bit marks the head and the variant sits above it: 5 << 1 | 1 is 11.
  EXPECT_EQ(Land.At(head).DecorId(), 5 << 1 | 1);

  Vector3i place;
  SleepingFail fail;
  // A success fills in the place, which is the cell above the foot; a failure fills in the reason.
  // A single block two cells above the head is enough to fail.
  EXPECT_TRUE(bed.GetValidSleepingPosition(Land.Player, place, fail));
  EXPECT_EQ(place, foot + Vector3i(0, 1, 0));
  Land.Set(head + Vector3i(0, 2, 0), BlockDatas::DirtBlock);
  EXPECT_FALSE(bed.GetValidSleepingPosition(Land.Player, place, fail));
  EXPECT_EQ(fail, SleepingFail::Position);

  Land.Game.WorldData.WorldSpawnPosition = {9, 9, 9};
  Land.Player.Data.RespawnPosition = foot + Vector3i(0, 1, 0);
  // Removing the bed by way of its head clears both cells. The player's respawn point belonged to
  // this bed, so it goes back to the spawn of the world.
  Hub.UnregisterTileEntity(DimensionType::Upper, Land.At(head), head);
  EXPECT_EQ(Land.Id(foot), ItemId::Air);
  EXPECT_EQ(Land.Id(head), ItemId::Air);
  EXPECT_EQ(Land.Player.Data.RespawnPosition, Vector3i(9, 9, 9));
}

TEST_F(TileEntities, NightsPassInSleep) {
  Engine::ApplicationOptions options;
  options.DataFolder = testing::TempDir() + "sleep";
  // A fixed step makes the outcome independent of the machine's speed: 30 frames add up to 1.5,
  // and 130 to 6.5.
  options.VirtualStep = 0.05f;
  Engine::Application app(options);
  auto& beds = *static_cast<BedManager*>(Hub.GetTileEntityManager(ItemId::Bed));
  std::vector<std::string> news;
  auto start = beds.OnSleepStart.Subscribe([&] { news.push_back("asleep"); });
  auto finish = beds.OnSleepFinish.Subscribe([&](bool success) { news.push_back(success ? "morning" : "up"); });
  const auto frames = [&](int count) {
    while (count-- > 0) app.RunFrame();
  };
  Land.Clock.SetTime(30000);
  beds.Sleep(Land.Player);
  EXPECT_TRUE(Land.Clock.Paused());
  frames(30);
  // Cancelled before he has fallen asleep, so the only news is "up". The clock has stood still
  // meanwhile and still shows 30000 when it goes on.
  beds.CancelSleep(Land.Player);
  frames(200);
  EXPECT_FALSE(Land.Clock.Paused());
  EXPECT_EQ(Land.Clock.Time(), 30000);
  beds.Sleep(Land.Player);
  frames(130);
  // The night ends at the next multiple of 24000 after 30000, which is 2 * 24000 = 48000.
  EXPECT_EQ(Land.Clock.Time(), 48000);
  EXPECT_FALSE(Land.Clock.Paused());
  EXPECT_EQ(news, (std::vector<std::string>{"up", "asleep", "morning"}));
}

// A chest above, a hopper, a furnace below it, and a hopper that carries the ingots into a second chest. They stand on
// a border of columns.
TEST_F(TileEntities, HoppersWorkAcrossColumns) {
  // All but the last chest stand at x = -1, so the final step from the lower hopper into the store
  // crosses the border.
  const Vector3i ore{-1, 10, 0}, feeder{-1, 9, 0}, furnace{-1, 8, 0}, taker{-1, 7, 0}, store{0, 7, 0};
  Place(ore, ItemId::Chest);
  Place(furnace, ItemId::Furnace);
  Place(store, ItemId::Chest);
  Place(feeder, ItemId::Hopper, Direction::Down);
  Place(taker, ItemId::Hopper, Direction::East);
  ChestAt(ore).Add(New(ItemId::Iron_Ore, 3), 3, false);
  FurnaceAt(furnace).PushFuel(New(ItemId::Coal, 1), 1);
  // At about 300 frames for an ore, 500 are enough for the first ingot but not for the second,
  // which is left half done for the reload.
  Land.Frame(500);
  EXPECT_EQ(ChestAt(store).GetItemsCount([](const Item& item) { return item.ItemId == ItemId::Iron_Ingot; }), 1);
  // The columns leave one after the other, so each time the hopper at the border and the store
  // lose sight of one another and have to link up again. The remaining 600 frames suffice for the
  // two other ores.
  Reload({-16, 0, DimensionType::Upper});
  Reload({0, 0, DimensionType::Upper});
  Land.Frame(600);
  EXPECT_EQ(ChestAt(store).GetItemsCount([](const Item& item) { return item.ItemId == ItemId::Iron_Ingot; }), 3);
  EXPECT_EQ(ChestAt(ore).OccupiedSlots(), 0);
}

TEST_F(TileEntities, HoppersPassOneItemIn8Ticks) {
  const Vector3i first{0, 8, 0}, second{0, 7, 0};
  Place(second, ItemId::Hopper, Direction::Down);
  Place(first, ItemId::Hopper, Direction::Down);
  auto& above = *Hub.GetHopper(DimensionType::Upper, first);
  auto& below = *Hub.GetHopper(DimensionType::Upper, second);
  above.Add(New(ItemId::Dirt, 5), 5, false);
  Land.Frame(8);
  EXPECT_EQ(below.GetFirst()->StackCount(), 1);
  // Makes 15 frames in all, one short of the second transfer; the next frame is the sixteenth and
  // brings it.
  Land.Frame(7);
  EXPECT_EQ(below.GetFirst()->StackCount(), 1);
  Land.Frame(1);
  EXPECT_EQ(below.GetFirst()->StackCount(), 2);
  above.Enable = false;
  Land.Frame(50);
  EXPECT_EQ(below.GetFirst()->StackCount(), 2);
  Hub.UnregisterTileEntity(DimensionType::Upper, Land.At(second), second);
  above.Enable = true;
  Land.Frame(50);
  // Two of the five pieces were passed on before. Enabled again but with no hopper to receive
  // them, the upper one has to keep the other three and not lose them.
  EXPECT_EQ(above.GetFirst()->StackCount(), 3);  // the hopper below is gone
}

TEST_F(TileEntities, DroppersFillContainers) {
  Place({0, 7, 0}, ItemId::Dropper, Direction::East);
  Place({1, 7, 0}, ItemId::Chest);
  auto& dropper = *Hub.GetDropper(DimensionType::Upper, {0, 7, 0});
  // The dropper is still empty here, and ejecting must then simply do nothing.
  dropper.Eject();
  dropper.Add(New(ItemId::Dirt, 2), 2, false);
  dropper.Eject();
  EXPECT_EQ(dropper.GetFirst()->StackCount(), 1);
  EXPECT_EQ(ChestAt({1, 7, 0}).GetFirst()->StackCount(), 1);
  Place({2, 7, 0}, ItemId::Chest);
  // Slot 0 already holds dirt and all others get stone. The second piece of dirt can still be
  // stacked onto the first, but sand finds no room in this half and has to go into the chest
  // beside it.
  for (int slot = 1; slot < Chest::SLOTS; ++slot) ChestAt({1, 7, 0}).AddByIndex(New(ItemId::Stone), 1, slot, false);
  dropper.Eject();
  EXPECT_EQ(ChestAt({1, 7, 0}).GetItemsCount([](const Item& item) { return item.ItemId == ItemId::Dirt; }), 2);
  dropper.Add(New(ItemId::Sand), 1, false);
  dropper.Eject();
  ASSERT_TRUE(ChestAt({2, 7, 0}).GetFirst()) << "the other half of a large chest is filled next";
  EXPECT_EQ(ChestAt({2, 7, 0}).GetFirst()->ItemId, ItemId::Sand);
}

TEST_F(TileEntities, DispensersPourAndScoop) {
  Place({0, 7, 0}, ItemId::Dispenser, Direction::East);
  auto& dispenser = *Hub.GetDispenser(DimensionType::Upper, {0, 7, 0});
  dispenser.Add(New(ItemId::Lava_Bucket), 1, false);
  dispenser.Eject();
  EXPECT_EQ(Land.Id({1, 7, 0}), ItemId::Flowing_Lava);
  // The emptied bucket returns to the dispenser, so the next eject scoops up the same lava, and
  // the one occupied slot stays the only one.
  EXPECT_EQ(dispenser.GetFirst()->ItemId, ItemId::Bucket);
  dispenser.Eject();
  EXPECT_EQ(Land.Id({1, 7, 0}), ItemId::Air);
  EXPECT_EQ(dispenser.GetFirst()->ItemId, ItemId::Lava_Bucket);
  EXPECT_EQ(dispenser.OccupiedSlots(), 1);
}

TEST_F(TileEntities, DispensersUseToolsAndBoneMeal) {
  const Vector3i front{1, 7, 0};
  Place({0, 7, 0}, ItemId::Dispenser, Direction::East);
  auto& dispenser = *Hub.GetDispenser(DimensionType::Upper, {0, 7, 0});
  const auto eject = [&](ItemId id, int decorId = 0) {
    // Emptying it first means that the returned item is what became of the one just put in:
    // changed, untouched, or null if it was used up.
    dispenser.Clear(false);
    dispenser.Add(New(id, 1, decorId), 1, false);
    dispenser.Eject();
    return dispenser.GetFirst();
  };
  Land.Set(front - Vector3i(0, 1, 0), BlockData(ItemId::Stone, 0));
  const ItemPtr flint = eject(ItemId::Flint_and_Steel);
  ASSERT_TRUE(flint);
  EXPECT_EQ(flint->ItemProperties.Durability(), New(ItemId::Flint_and_Steel)->ItemProperties.Durability() - 1);
  EXPECT_EQ(Land.Id(front), ItemId::Fire);

  Land.Set(front, BlockData(ItemId::Crops, 0));
  // Variant 15 of the dye is bone meal and variant 1 isn't: the latter stays in the dispenser and
  // the crop doesn't grow. Bone meal is used up on the crop, yet kept when there is sand in front.
  EXPECT_TRUE(eject(ItemId::Dye, 1));
  EXPECT_EQ(Land.At(front).DecorId(), 0);
  EXPECT_FALSE(eject(ItemId::Dye, 15));
  EXPECT_GT(Land.At(front).DecorId(), 0);
  Land.Set(front, BlockDatas::SandBlock);
  EXPECT_TRUE(eject(ItemId::Dye, 15)) << "nothing grows there";
}

TEST_F(TileEntities, StandBrewsAllBottlesAtOnce) {
  Place({0, 7, 0}, ItemId::Brewing_stand);
  auto& stand = *Hub.GetBrewingStand(DimensionType::Upper, {0, 7, 0});
  EXPECT_EQ(stand.AddBottle(BrewingStand::Left, New(ItemId::Dirt)), 0);
  for (auto slot : {BrewingStand::Left, BrewingStand::Right})
    EXPECT_EQ(stand.AddBottle(slot, New(ItemId::Potion, 5)), 1);
  // One bit for each bottle slot: the middle one was left out, hence the gap in 0b101.
  EXPECT_EQ(Land.At({0, 7, 0}).AdditionalData(), 0b101);
  EXPECT_EQ(stand.AddIngredient(New(ItemId::Nether_Wart_Item, 2), 2), 2);
  Land.Frame(200);
  // Brewing continues during the absence: 200 frames before it, 150 ticks away and 50 frames
  // afterwards bring it to its end.
  Reload({0, 0, DimensionType::Upper}, 150);
  auto& back = *Hub.GetBrewingStand(DimensionType::Upper, {0, 7, 0});
  EXPECT_GT(back.BrewingTick, 350);
  Land.Frame(50);
  for (auto slot : {BrewingStand::Left, BrewingStand::Right})
    EXPECT_EQ(back.GetBottle(slot)->ItemProperties.Potion.PotionType, PotionType::Akward);
  // One wart serves both bottles. The second stays in its slot and starts nothing, as the potion
  // that came out can't be brewed further with it.
  EXPECT_EQ(back.Ingredient()->StackCount(), 1);
  EXPECT_FALSE(back.CanBrewing());
}

TEST_F(TileEntities, TableKeepsItsOffersForAPlayer) {
  // In creative mode the table asks for neither levels nor lapis, so the test can enchant without
  // providing them.
  Land.Game.WorldData.GameType = KitloCore::GameType::Creative;
  const Vector3i place{0, 7, 0};
  Place(place, ItemId::Enchantment_Table);
  // Three of the shelves can be counted. The fourth stands two cells away behind the torch, so
  // BookshelfCount is 3 and not 4.
  for (Vector3i step : {Vector3i(2, 0, 0), Vector3i(2, 1, 0), Vector3i(2, 0, 1), Vector3i(0, 0, 2)})
    Land.Set(place + step, BlockData(ItemId::Bookshelf, 0));
  Land.Set(place + Vector3i(0, 0, 1), BlockData(ItemId::Torch, 0));  // hides the last bookshelf
  auto& table = *Hub.GetEnchantmentTable(DimensionType::Upper, place);
  // The slot accepts an item that can't be enchanted; it just gets no offers.
  EXPECT_EQ(table.AddSourceItem(Land.Player, New(ItemId::Dirt)), 1);
  EXPECT_FALSE(table.Enchants()[0]);
  table.TakeSourceItem();
  EXPECT_EQ(table.AddSourceItem(Land.Player, New(ItemId::Iron_Sword)), 1);
  ASSERT_EQ(Land.Player.Data.EnchantmentTables.size(), 1u);
  EXPECT_EQ(Land.Player.Data.EnchantmentTables[0].BookshelfCount, 3);
  const auto offers = table.Enchants();
  ASSERT_TRUE(offers[2]);
  EXPECT_GE(offers[2]->EnchantmentRequiredLevel, 6);
  // Taking the sword out and putting in an equal one must not draw new offers, or a player could
  // repeat this until he likes them. They are remembered in his data.
  table.TakeSourceItem();
  table.AddSourceItem(Land.Player, New(ItemId::Iron_Sword));
  EXPECT_EQ(table.Enchants()[2]->EnchantmentRequiredLevel, offers[2]->EnchantmentRequiredLevel);

  // Goes down from the best offer to one that has enchantments, because a single offer may be
  // empty.
  int chosen = 2;
  while (offers[size_t(chosen)]->Enchantments.empty()) --chosen;
  table.SelectEnchant(chosen);
  const ItemPtr sword = table.Enchant(Land.Player);
  ASSERT_TRUE(sword);
  EXPECT_EQ(sword->ItemProperties.Enchantment.Enchantments.size(), offers[size_t(chosen)]->Enchantments.size());
  // Enchanting uses up the remembered offers. A second attempt returns null, since the sword has
  // left the table.
  EXPECT_TRUE(Land.Player.Data.EnchantmentTables.empty());
  EXPECT_EQ(table.Enchant(Land.Player), nullptr);
}

TEST_F(TileEntities, ATableWithoutBookshelvesOffersSomethingForWhatCanBeEnchanted) {
  Place({0, 7, 0}, ItemId::Enchantment_Table);
  auto& table = *Hub.GetEnchantmentTable(DimensionType::Upper, {0, 7, 0});
  auto& remembered = Land.Player.Data.EnchantmentTables;
  const auto hasOffer = [&] {
    return std::ranges::any_of(table.Enchants(), [](const auto& offer) { return !offer->Enchantments.empty(); });
  };
  // Offers are drawn anew in each round, so many rounds are needed to show that not one of them
  // leaves the player with three empty offers.
  for (const ItemId id : {ItemId::Fishing_Rod, ItemId::Shield})
    for (int i = 0; i < 100; ++i) {
      table.AddSourceItem(Land.Player, New(id));
      ASSERT_TRUE(hasOffer()) << ToString(id);
      table.TakeSourceItem();
      // Offers without enchantments that were remembered must be replaced and not shown again. The
      // size checked below tells that they are replaced in place and no second entry is added.
      for (auto& offer : remembered.back().Enchants) offer.Enchantments.clear();  // an old save
      table.AddSourceItem(Land.Player, New(id));
      ASSERT_TRUE(hasOffer()) << ToString(id);
      table.TakeSourceItem();
      EXPECT_EQ(remembered.size(), 1u);
      // Forgets the offers, otherwise the next round would see the same ones instead of a new
      // draw.
      remembered.clear();
    }
}

TEST_F(TileEntities, SurvivorsPayForEnchantments) {
  Place({0, 7, 0}, ItemId::Enchantment_Table);
  auto& table = *Hub.GetEnchantmentTable(DimensionType::Upper, {0, 7, 0});
  table.AddSourceItem(Land.Player, New(ItemId::Iron_Sword));
  table.AddSupply(New(ItemId::Lapis_Lazuli, 9), 9);
  table.SelectEnchant(0);
  EXPECT_EQ(table.Enchant(Land.Player), nullptr);  // he has no levels
  // A refused enchantment must not cost anything, so all nine pieces of lapis are still there.
  EXPECT_EQ(table.SupplyItem()->StackCount(), 9);
}

TEST_F(TileEntities, AnvilsMendJoinAndRename) {
  const Vector3i place{0, 7, 0};
  Place(place, ItemId::Anvil);
  auto& anvil = *Hub.GetAnvil(DimensionType::Upper, place);
  int cost;
  const ItemPtr sword = New(ItemId::Iron_Sword);
  const std::string name = anvil.GetItemName(*sword);
  sword->SetDurability(11);  // of 251
  anvil.AddTarget(sword, 1);
  // Without a sacrifice and with the name unchanged there is nothing to do, hence no result. A new
  // name alone is enough, is trimmed of blanks at both ends, and costs 1.
  EXPECT_EQ(anvil.GetResult(name, cost), nullptr);
  EXPECT_EQ(anvil.GetResult("  Sting ", cost)->ItemName, "Sting");
  EXPECT_EQ(cost, 1);
  const ItemPtr old = New(ItemId::Iron_Sword);
  old->ItemName = "My sword of the mountain king and his sons";  // the field ends after "king"
  anvil.TakeTarget();
  anvil.AddTarget(old, 1);
  EXPECT_EQ(anvil.GetResult(anvil.GetItemName(*old), cost), nullptr) << "nobody has changed the name";
  anvil.TakeTarget();
  anvil.AddTarget(sword, 1);

  anvil.AddSacrifice(New(ItemId::Iron_Ingot, 5), 5);
  // Works out a mending first and then drops it for a plain renaming. The ingots were taken back
  // in between, so Use must not charge any from the earlier result, and all five can be put in
  // again.
  anvil.GetResult(name, cost);
  const ItemPtr ingots = anvil.TakeSacrifice();
  anvil.GetResult("Sting", cost);
  ASSERT_TRUE(anvil.Use());
  anvil.AddTarget(sword, 1);
  anvil.AddSacrifice(ingots, 5);
  ItemPtr result = anvil.GetResult(name, cost);
  ASSERT_TRUE(result);
  // The sword lacks 240 of its 251. Mending that takes four ingots at one level each, which leaves
  // one of the five in the slot.
  EXPECT_EQ(result->ItemProperties.Durability(), 251);
  EXPECT_EQ(cost, 4);
  // Use hands out the very item that GetResult has shown and empties the target slot, so a second
  // Use has nothing to give.
  EXPECT_EQ(anvil.Use(), result);
  EXPECT_EQ(anvil.SacrificeItem()->StackCount(), 1);
  EXPECT_EQ(anvil.TargetItem(), nullptr);
  EXPECT_EQ(anvil.Use(), nullptr);
  anvil.TakeSacrifice();

  result->SetDurability(100);
  sword->SetDurability(50);
  anvil.AddTarget(result, 1);
  anvil.AddSacrifice(sword, 1);
  // Joining adds up both durabilities and gives 12 more: 100 + 50 + 12 = 162.
  EXPECT_FLOAT_EQ(anvil.GetResult(name, cost)->ItemProperties.Durability(), 162);
  EXPECT_EQ(cost, 3);
  anvil.TakeSacrifice();
  anvil.AddSacrifice(New(ItemId::Diamond), 1);
  // Diamond can't mend iron. The new name doesn't help: an unsuitable sacrifice prevents the whole
  // result.
  EXPECT_EQ(anvil.GetResult("Other", cost), nullptr);

  auto& anvils = *static_cast<AnvilManager*>(Hub.GetTileEntityManager(ItemId::Anvil));
  // The variant counts the damage. One more blow takes it from 1 to 2, and the next one destroys
  // the anvil, which has to remove its entity together with the block.
  Land.Set(place, BlockData(ItemId::Anvil, 1).WithFace(Direction::West));
  anvils.OnAnvilDamaged(DimensionType::Upper, place);
  EXPECT_EQ(Land.At(place).DecorId(), 2);
  anvils.OnAnvilDamaged(DimensionType::Upper, place);
  EXPECT_EQ(Land.Id(place), ItemId::Air);
  EXPECT_EQ(anvils.GetEntity(DimensionType::Upper, place), nullptr);
}

TEST_F(TileEntities, AnvilsKeepNameAndEnchantmentsOfABook) {
  Place({0, 7, 0}, ItemId::Anvil);
  auto& anvil = *Hub.GetAnvil(DimensionType::Upper, {0, 7, 0});
  const ItemPtr book = New(ItemId::Book), sacrifice = New(ItemId::Enchanted_Book);
  book->ItemName = "Notes";
  EnchantSet::EnchantItem(*book, EnchantmentType::Sharpness, 2);
  EnchantSet::EnchantItem(*sacrifice, EnchantmentType::Power, 1);
  anvil.AddTarget(book, 1);
  anvil.AddSacrifice(sacrifice, 1);
  int cost;
  // The name is passed unchanged and must survive although the item becomes another kind. The
  // result carries the enchantments of both books, hence two.
  const ItemPtr result = anvil.GetResult("Notes", cost);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->ItemId, ItemId::Enchanted_Book);
  EXPECT_EQ(result->ItemName, "Notes");
  EXPECT_EQ(result->ItemProperties.Enchantment.Enchantments.size(), 2u);
}

TEST_F(TileEntities, SignsAndFramesKeepWhatTheyShow) {
  const Vector3i sign{0, 7, 0}, frame{1, 7, 0};
  Place(sign, ItemId::Standing_Sign);
  Place(frame, ItemId::Item_Frame);
  Hub.GetSign(DimensionType::Upper, sign, ItemId::Standing_Sign)->ChangeText("  Zum Bären ");
  const ItemPtr sword = New(ItemId::Iron_Sword);
  sword->ItemName = "Sting";
  Hub.GetItemFrame(DimensionType::Upper, frame)->SetItem(sword);
  Hub.GetItemFrame(DimensionType::Upper, frame)->SetItemRotation(9);
  Reload({0, 0, DimensionType::Upper});
  EXPECT_EQ(Hub.GetSign(DimensionType::Upper, sign, ItemId::Standing_Sign)->Text(), "Zum Bären");
  auto& back = *Hub.GetItemFrame(DimensionType::Upper, frame);
  EXPECT_EQ(back.Item()->ItemName, "Sting");
  // The frame knows eight turns, so a rotation of 9 counts as 1, and the level is one more than
  // that. An empty frame gives 0, which tells it from a filled one that isn't turned.
  EXPECT_EQ(back.Level(), 2);
  EXPECT_EQ(back.TakeContents().size(), 1u);
  EXPECT_EQ(back.Level(), 0);
}

TEST(Sign, BreaksLongRuns) {
  EXPECT_EQ(Sign::FormatText("hello world"), "hello world");
  EXPECT_EQ(Sign::FormatText("abcdefghijkl"), "abcdefghij\nkl");
  // A run is cut after each ten characters, so 26 letters become lines of 10, 10 and 6.
  EXPECT_EQ(Sign::FormatText("abcdefghijklmnopqrstuvwxyz"), "abcdefghij\nklmnopqrst\nuvwxyz");
  // Characters are counted and not bytes. Each of these letters takes two bytes in UTF-8, so
  // counting bytes would break the line after the fifth.
  EXPECT_EQ(Sign::FormatText("ääääääääääkl"), "ääääääääää\nkl");
  // Each of these has to end a run as an ordinary blank does. With the space counted as a letter
  // the text would be a run of 5 + 1 + 5 = 11 and be cut.
  for (const std::string space : {"\u00A0", "\u2003", "\u2028", "\u3000"})
    EXPECT_EQ(Sign::FormatText("hello" + space + "world"), "hello" + space + "world");
  // These come back unchanged: the words have at most ten letters, and scripts that are written
  // without blanks aren't cut even when a run is longer.
  for (const std::string text : {"Hier wohnen\nBen & Papa", "Haus Frostbrook", "Frostbrook\nFrostbrook",
                                 "ยินดีต้อนรับสู่บ้านของฉัน", "ようこそ私の家へどうぞ", "ประชาสัมพันธ์"})
    EXPECT_EQ(Sign::FormatText(text), text);
  // The count starts again after the blank, so the cut comes after ten letters of the second word
  // and not after ten of the whole text.
  EXPECT_EQ(Sign::FormatText("Haus Frostbrooks"), "Haus Frostbrook\ns");
}

struct Owner : TestPlayer {  // of a backpack
  ItemsHolder<Item>* Backpack() override { return &Bag; }
  int Count(ItemId id) const {
    return Bag.GetItemsCount([&](const Item& item) { return item.ItemId == id; });
  }
  // The bag must hold something, as the first item is read without a check.
  ItemPtr First() const { return *Bag.Items().begin(); }

  ItemsHolder<Item> Bag{36};
};

TEST_F(TileEntities, CauldronsHoldThreePortions) {
  const Vector3i place{0, 7, 0};
  Owner player;
  Place(place, ItemId::Cauldron);
  auto& cauldron = *Hub.GetCauldron(DimensionType::Upper, place);
  const auto use = [&](ItemId id, int count = 1, int decorId = 0, int potionLevel = 0) {
    // The bag is emptied before each use, so the counts that follow show the outcome of this one
    // use alone. The item put in is also the one in hand.
    player.Bag.Clear(false);
    player.Bag.Add(ItemSet::GetItemClone(id, decorId, count, potionLevel), count, false);
    return cauldron.Use(&player, player.First());
  };
  EXPECT_TRUE(use(ItemId::Water_Bucket));
  EXPECT_EQ(player.Count(ItemId::Bucket), 1);
  // One bucket of water fills all three portions, and the block data shows the level.
  EXPECT_EQ(Land.At(place).AdditionalData(), 3);
  EXPECT_TRUE(use(ItemId::Dye, 1, 15 - 4));
  // Variant 11 is 15 - 4, and the colour holds this 4 in both of its hexadecimal digits.
  EXPECT_EQ(cauldron.CustomColor(), 0x44);
  EXPECT_TRUE(use(ItemId::Dye, 1, 15));
  // Mixing in a second dye changes the colour of the water, which must not make the cauldron pass
  // for one with lava.
  EXPECT_FALSE(cauldron.FilledWithLava());
  EXPECT_TRUE(use(ItemId::Glass_Bottle, 5));
  // Of the five bottles in hand one is filled and the others remain; it takes one portion, from 3
  // to 2.
  EXPECT_EQ(player.Count(ItemId::Glass_Bottle), 4);
  EXPECT_EQ(player.Count(ItemId::Potion), 1);
  EXPECT_EQ(cauldron.Level(), 2);
  // Lava doesn't mix with what is inside: the use succeeds, but leaves the cauldron empty.
  EXPECT_TRUE(use(ItemId::Lava_Bucket));
  EXPECT_TRUE(cauldron.IsEmpty());

  const int poison = int(PotionType::Poison);
  // Each bottle adds one portion, so three fill the cauldron and a fourth is refused.
  for (int i = 0; i < 3; ++i) EXPECT_TRUE(use(ItemId::Potion, 1, poison));
  EXPECT_FALSE(use(ItemId::Potion, 1, poison));
  EXPECT_TRUE(use(ItemId::Arrow, 20));
  // Tipped arrows carry the variant of the potion. All 20 are tipped in one use, which takes two
  // portions, from 3 to 1.
  EXPECT_EQ(player.First()->DecorId, poison);
  EXPECT_EQ(player.Count(ItemId::Arrow), 20);
  EXPECT_EQ(cauldron.Level(), 1);
  Reload({0, 0, DimensionType::Upper});
  EXPECT_EQ(Hub.GetCauldron(DimensionType::Upper, place)->PotionId, poison);
}

TEST_F(TileEntities, ACauldronKeepsWhatTipsNoArrows) {
  const Vector3i place{0, 7, 0};
  constexpr int EXPERIENCE = 18;  // the variant of its bottle
  Owner player;
  Place(place, ItemId::Cauldron);
  auto& cauldron = *Hub.GetCauldron(DimensionType::Upper, place);
  EXPECT_TRUE(cauldron.AddPotion(*ItemSet::GetItemClone(ItemId::Splash_Potion, EXPERIENCE)));
  player.Bag.Add(ItemSet::GetItemClone(ItemId::Arrow, 0, 8), 8, false);
  // The arrows can't take on this potion, so the use has to fail without spending the portion.
  EXPECT_FALSE(cauldron.Use(&player, player.First()));
  EXPECT_EQ(cauldron.Level(), 1);
}

TEST_F(TileEntities, CampfiresFearWater) {
  const Vector3i place{0, 7, 0};
  Place(place, ItemId::Campfire);
  auto& campfire = *Hub.GetCampfire(DimensionType::Upper, place);
  EXPECT_TRUE(campfire.Lit);
  bool isHandled;
  // Use returns how many pieces were taken. There is room for four, and the fifth is refused.
  for (int i = 0; i < 4; ++i) EXPECT_EQ(campfire.Use(*New(ItemId::Raw_Beef), isHandled), 1);
  EXPECT_EQ(campfire.Use(*New(ItemId::Raw_Beef), isHandled), 0);
  Land.Set({0, 8, 0}, BlockDatas::WaterBlock);
  Land.Frame();
  EXPECT_FALSE(campfire.Lit);
  // A 1 in the additional data of the block means that the fire is out.
  EXPECT_EQ(Land.At(place).AdditionalData(), 1);
  campfire.Use(*New(ItemId::Flint_and_Steel), isHandled);
  EXPECT_FALSE(campfire.Lit);
  Reload({0, 0, DimensionType::Upper});
  auto& back = *Hub.GetCampfire(DimensionType::Upper, place);
  // No frame has run since the reload, so the campfire must already know of the water above it
  // from being loaded.
  back.LitUp(true);
  EXPECT_FALSE(back.Lit);
  Land.Set({0, 8, 0}, BlockDatas::AirBlock);
  Land.Frame();
  back.LitUp(true);
  EXPECT_TRUE(back.Lit);
}

TEST_F(TileEntities, CampfiresFearWaterOfAColumnThatIsLoadedLater) {
  constexpr Chunk2i BESIDE{-16, 0, DimensionType::Upper};
  const Vector3i place{0, 7, 0}, water{-1, 7, 0};
  Place(place, ItemId::Campfire);
  Land.Set(water, BlockDatas::WaterBlock);
  Land.Frame();
  // The neighbour leaves first and the campfire's column is reloaded without it, so the campfire
  // comes back with nothing to see at x = -1. It has to notice the water once that column is
  // installed.
  Land.World.UnloadColumn(BESIDE);
  Reload({0, 0, DimensionType::Upper});
  Land.World.InstallColumn(BESIDE, TestWorld::MakeColumn(BESIDE, [&](Vector3i at) {
                             return at == water ? BlockDatas::WaterBlock : BlockData(ItemId::Stone, 0);
                           }));
  Land.Settle();
  auto& campfire = *Hub.GetCampfire(DimensionType::Upper, place);
  campfire.LitUp(true);
  EXPECT_FALSE(campfire.Lit);
}

// Another player puts it out and lights it again: only its block tells.
TEST_F(TileEntities, CampfiresBurnAsTheirBlocksShow) {
  const Vector3i place{0, 7, 0};
  Place(place, ItemId::Campfire);
  const auto& campfire = *Hub.GetCampfire(DimensionType::Upper, place);
  for (const bool isLit : {false, true}) {
    // Writes just the block and never touches the object; within one frame Lit has to follow, in
    // both directions.
    Land.Set(place, Land.At(place).WithAdditional(isLit ? 0 : 1));
    Land.Frame();
    EXPECT_EQ(campfire.Lit, isLit);
  }
}

TEST_F(TileEntities, CraftingTakesWhatItNeeds) {
  Owner player;
  CraftManager& book = CraftManager::Instance();
  const ShapedRecipes& stick = *book.GetRecipe(0);
  player.Bag.Add(New(ItemId::Wooden_Planks, 1, 3), 1, false);
  // Sticks need two planks, and one isn't enough.
  EXPECT_FALSE(book.Craft(player, stick, Land.Services));
  player.Bag.Add(New(ItemId::Wooden_Planks, 5, 2), 5, false);
  EXPECT_TRUE(book.Craft(player, stick, Land.Services));
  EXPECT_EQ(player.Count(ItemId::Stick), 4);
  // Six planks in two stacks, less the two that are used. Had one come from each stack, the first
  // would now be gone.
  EXPECT_EQ(player.Count(ItemId::Wooden_Planks), 4);
  EXPECT_EQ(player.First()->StackCount(), 1);  // the ingredients are taken from the bigger stack
}

TEST_F(TileEntities, DamagedRecordsHarmNobody) {
  Place({0, 7, 0}, ItemId::Chest);
  Place({3, 7, 3}, ItemId::Furnace);
  ChestAt({0, 7, 0}).Add(New(ItemId::Dirt, 64), 64, false);
  FurnaceAt({3, 7, 3}).PushFuel(New(ItemId::Coal, 5), 5);
  std::vector<TileEntityRecord> records;
  Hub.Save({0, 0, DimensionType::Upper}, records);
  ASSERT_EQ(records.size(), 2u);
  // Empties the hub, so that the entities found at the end can only come from the records.
  Hub.UnregisterTileEntities();
  for (const TileEntityRecord& record : records) {
    // Tries each length short of the full one, beginning with an empty payload. Every cut must end
    // in an exception; a load that goes through is reported with its length.
    for (size_t length = 0; length < record.Payload.size(); ++length) {
      TileEntityRecord cut = record;
      cut.Payload.resize(length);
      try {
        Hub.Load(DimensionType::Upper, cut);
        ADD_FAILURE() << length;
      } catch (const std::exception&) {
      }
    }
    // The whole record still has to load after all the failed attempts, so none of them may leave
    // a half-made entity that occupies the place.
    EXPECT_TRUE(Hub.Load(DimensionType::Upper, record));
  }
  EXPECT_EQ(ChestAt({0, 7, 0}).GetFirst()->StackCount(), 64);
  EXPECT_EQ(FurnaceAt({3, 7, 3}).Fuel()->StackCount(), 5);
}

}  // namespace
}  // namespace Qel::Quarvo
