// A world is opened to friends and closed again while everything in it moves; and what is done to the contents of its
// blocks can be repeated on a copy.
#include <gtest/gtest.h>

#include <set>

#include "app/ServiceTable.h"
#include "items/ItemSet.h"
#include "mechanics/containers/Chest.h"
#include "mechanics/containers/Dropper.h"
#include "mechanics/fixtures/ItemFrame.h"
#include "mechanics/fixtures/MobSpawner.h"
#include "mechanics/fixtures/Sign.h"
#include "mechanics/stations/BrewingStand.h"
#include "mechanics/stations/Cauldron.h"
#include "mechanics/stations/EnchantmentTable.h"
#include "mechanics/stations/Furnace.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "tests/support/CircuitPlan.h"
#include "tests/support/game/TestPlay.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"
#include "world/SharedGame.h"
#include "world/tiles/TileEntityRecord.h"

namespace Qel::Quarvo::SharingCases {
namespace {

using enum KitloCore::ItemId;

// The layer directly above the ground, where the tests put their blocks.
constexpr int FLOOR = TestPlay::GROUND + 1;
// Wet looks 8 cells to each side, so the squares around the two springs cover x from 12 to 28 and
// from -16 to 0. They do not overlap, and neither count can include the other's water.
constexpr Vector3i SPRING{20, FLOOR, 20}, CLOCK{0, FLOOR, 4}, OVEN{4, FLOOR, 10}, LATE_SPRING{-8, FLOOR, 20};
constexpr auto UP = DimensionType::Upper;

// Each of the three moves by its own mechanism, and sharing has to halt and resume them all. The
// constructor lets them run for a while, so that they are in motion when a test begins to look.
class Works {  // a stream, a clock of repeaters that drives a piston, and a furnace
 public:
  Works() {
    ForEachCell({"# t<- - - p>#   ", "^2  - ", "- - - "}, CLOCK,
                [&](Vector3i place, BlockData block) { Build(place, block); });
    Build(OVEN, BlockData(Furnace, 0));
    // The furnace must have been registered by Build before this, since Oven() dereferences what
    // the manager finds at that place. Twelve pieces of ore give work that lasts through the later
    // rounds.
    Oven().PushIngredient(ItemSet::GetItemClone(Iron_Ore, 0, 12), 12);
    Oven().PushFuel(ItemSet::GetItemClone(Coal, 0, 12), 12);
    Play.Set(SPRING, Flowing_Water);
    Play.Tick(25);
  }
  Quarvo::Furnace& Oven() { return *Play.Services().TileEntityManager()->GetFurnace(UP, OVEN); }
  // Counts the flowing water in a square of 17 by 17 cells at the height of the spring, the spring
  // itself included.
  int Wet(Vector3i spring) {
    int count = 0;
    for (int x = -8; x <= 8; ++x)
      for (int z = -8; z <= 8; ++z) count += Play.Id(spring + Vector3i(x, 0, z)) == Flowing_Water;
    return count;
  }
  // All states of the piston's row that can be seen while the clock turns once.
  std::set<std::string> Pictures() {
    // A set forgets order and repetition, so two worlds whose clocks stand at different phases
    // still give equal pictures. Calling this moves the world on by 60 ticks.
    std::set<std::string> seen;
    for (int i = 0; i < 60; ++i) {
      std::string row;
      for (int x = 6; x < 10; ++x) row += std::string(NameOf(Play.Id(CLOCK + Vector3i(x, 0, 0)))) + " ";
      seen.insert(row);
      Play.Tick();
    }
    return seen;
  }

  TestPlay Play;

 private:
  void Build(Vector3i place, BlockData block) {
    // Setting the block does not stand in for its tile entity here; the manager is told
    // separately, and block first.
    Play.Set(place, block);
    Play.Services().TileEntityManager()->RegisterTileEntity(UP, block.ItemId(), place, "");
  }
};

// What is compared between the two runs: the spread of both waters, the number of smelted pieces
// and the states of the piston's row.
struct Outcome {
  int Wet, LateWet, Smelted;
  std::set<std::string> Pictures;
};

// Runs the same works with or without sharing. A shared round stands still for 30 + i ticks and
// then moves for 7 + 3 * i, so the shared world gets 205 moving ticks in the rounds and the other
// 345. The outcome must therefore not depend on how long the world ran, only on everything going
// on.
Outcome Play(bool isShared) {
  Works works;
  const auto row = [&] { return works.Play.Id(CLOCK + Vector3i(7, 0, 0)); };
  for (int i = 0; i < 10; ++i) {
    if (isShared) ShareGame(works.Play.Services(), true);
    // The late spring is poured in the last round, and in the shared run that happens while
    // nothing may flow.
    if (i == 9) works.Play.Set(LATE_SPRING, Flowing_Water);
    const int wet = works.Wet(SPRING);
    const ItemId head = row();
    works.Play.Tick(30 + i);
    if (!isShared) continue;
    EXPECT_EQ(works.Wet(SPRING), wet) << "water flows in a shared world";
    // The bool serves as a count: no water before the last round, and in it exactly 1, the poured
    // block that has not spread.
    EXPECT_EQ(works.Wet(LATE_SPRING), i == 9) << "water flows in a shared world";
    EXPECT_EQ(row(), head) << "the clock turns in a shared world";
    ShareGame(works.Play.Services(), false);
    // The stretch grows by 3 ticks each round, so the next sharing catches the clock at varying
    // phases.
    works.Play.Tick(7 + 3 * i);
  }
  // Time enough for all twelve pieces even if none had been smelted before, so both runs end with
  // a finished furnace.
  works.Play.Tick(12 * Quarvo::Furnace::CookingDuration);
  const ItemPtr& product = works.Oven().Product();
  // Values in braces are computed from left to right. Pictures() must stay last because it ticks
  // the world, and the water is to be counted before that.
  return {works.Wet(SPRING), works.Wet(LATE_SPRING), product ? product->StackCount() : 0, works.Pictures()};
}

TEST(Sharing, EverythingGoesOnAfterwardsAsInAWorldThatWasNeverShared) {
  const Outcome never = Play(false), shared = Play(true);
  // If the piston showed just one state, equal pictures would prove nothing about the clock.
  ASSERT_GE(never.Pictures.size(), 2u) << "the piston does not move";
  EXPECT_EQ(never.Smelted, 12);
  // Makes sure that the late water had time to spread; otherwise the comparison below could be one
  // of two lone springs.
  EXPECT_GT(never.LateWet, 100);
  EXPECT_EQ(shared.Wet, never.Wet);
  EXPECT_EQ(shared.LateWet, never.LateWet) << "water that was poured meanwhile";
  EXPECT_EQ(shared.Smelted, never.Smelted);
  EXPECT_EQ(shared.Pictures, never.Pictures);
}

// Water must flow on when its land comes back, also when the world was left before that.
TEST(Sharing, WaterInLandThatIsAwayFlowsWhenItIsBack) {
  constexpr Vector3i SPRING_AWAY{24, FLOOR, 24}, BESIDE{25, FLOOR, 24};
  // Both ways back are tried: the land is loaded again in the running game, or a new game begins
  // with it.
  for (const bool isLeft : {false, true}) {
    TestPlay play;
    ShareGame(play.Services(), true);
    play.Set(SPRING_AWAY, Flowing_Water);
    play.Tick(5);
    // The land goes before the sharing ends. At that end the water is not there to be set going,
    // so its wish to flow has to be kept until the land returns.
    play.Unload(SPRING_AWAY);
    ShareGame(play.Services(), false);
    play.Tick(5);
    isLeft ? play.ComeBack() : play.Load();
    play.Tick(60);
    EXPECT_EQ(play.Id(BESIDE), Flowing_Water) << (isLeft ? "in a game that begins anew" : "in the same game");
  }
}

TEST(Sharing, WaterFlowsWhenTheHostsProgramWasKilledMeanwhile) {
  constexpr Vector3i POURED{24, FLOOR, 24}, BESIDE{25, FLOOR, 24};
  TestPlay play;
  ShareGame(play.Services(), true);
  play.Set(POURED, Flowing_Water);
  play.Tick(5);
  play.Save();
  // The sharing is never ended here. Saved in the middle of it, the world has to carry the halted
  // water with it, since no closing step comes to wake it.
  play.Crash();
  play.Tick(60);
  EXPECT_EQ(play.Id(BESIDE), Flowing_Water);
}

TEST(Sharing, WaterOfLandThatIsAwayFindsAHoleThoughTheProgramWasKilled) {
  // The two neighbours lie in different columns of 16 cells: x = 15 belongs to the one from 0 to
  // 15, x = 16 to the next. So the spring can be away while the hole is dug in land that is still
  // there.
  constexpr Vector3i SPRING{16, FLOOR, 8}, HOLE{15, FLOOR, 8};
  TestPlay play;
  // Stone on all four sides, the later hole among them, keeps the water from spreading at first.
  for (const Vector3i step : Vector3i::Directions4) play.Set(SPRING + step, ItemId::Stone);
  play.Set(SPRING, Flowing_Water);
  // Lets the water come to rest, so that nothing is left to flow when its land goes away.
  play.Tick(20);
  play.Unload(SPRING);
  ShareGame(play.Services(), true);
  // The change happens beside water that is not loaded, and in a shared world at that. Both must
  // outlast the save and the crash for the water to find the hole.
  play.Set(HOLE, ItemId::Air);
  play.Tick(5);
  play.Save();
  play.Crash();
  play.Tick(60);
  EXPECT_EQ(play.Id(HOLE), Flowing_Water);
}

// A plate and a tripwire lie still while the world is shared. Afterwards they feel who is there by then.
TEST(Sharing, PlatesAndWiresFeelAfterwardsWhoIsThere) {
  TestPlay play;
  // The traps lie well apart from each other and from the place where the player waits, so he can
  // press only the one he stands on.
  const Vector3i plate{20, FLOOR, 20}, wire{20, FLOOR, 24}, away{12, FLOOR, 12}, east{1, 0, 0};
  play.Set(plate, Wooden_Pressure_Plate);
  play.Set(plate + east, Inactive_Redstone_Lamp);
  // Builds both ends of the wire alike, from the middle outwards: hook at 1, stone at 2, lamp at
  // 3. The stone is set before the hook that hangs on it.
  for (const int side : {-1, 1}) {
    play.Set(wire + east * (2 * side), Stone);
    play.Set(wire + east * (3 * side), Inactive_Redstone_Lamp);
    play.Set(wire + east * side,
             BlockData(Tripwire_Hook, 0).WithOverlay(side < 0 ? Direction::West : Direction::East).WithHeight(2));
  }
  play.Set(wire, Tripwire);
  play.Stand(away);
  play.Tick(10);
  // Lit and dark lamps are two different blocks, so the id alone tells the state.
  const auto isLit = [&](Vector3i lamp) { return play.Id(lamp) == Active_Redstone_Lamp; };
  for (const auto& [trap, lamp] : {std::pair(plate, plate + east), {wire, wire + east * 3}})
    for (const bool comes : {true, false}) {
      ShareGame(play.Services(), true);
      play.Stand(comes ? trap : away);
      play.Tick(40);
      // During the sharing the lamp still shows the state from before his step: dark although he
      // has come, lit although he has gone. The loop relies on this order, for he must have come
      // before he can leave.
      EXPECT_NE(isLit(lamp), comes) << "circuits run in a shared world";
      ShareGame(play.Services(), false);
      play.Tick(80);  // a plate stays pressed while entities may still be loading
      EXPECT_EQ(isLit(lamp), comes) << NameOf(play.Id(trap));
    }
}

// The device that changes a block computes what follows and sends it, too.
TEST(Sharing, ACactusBreaksOnceForAChangeFromElsewhere) {
  TestPlay play;
  const Vector3i cactus{20, FLOOR, 20}, beside{21, FLOOR, 20};
  for (const bool isOurs : {false, true}) {
    // The round before leaves a stone and perhaps a cactus. Both places are emptied first and the
    // sand laid before the cactus, so that it stands with free sides and proper ground.
    play.Set(cactus, Air);
    play.Set(beside, Air);
    play.Set(cactus + Vector3i(0, -1, 0), Sand);
    play.Set(cactus, Cactus);
    play.Tick(2);
    const BlockDataPosition place = play.World().GetBlockDataPosition(UP, beside);
    // The stone is set on the position itself and the event raised by hand, because this way the
    // test can say whether the change is ours.
    const BlockData old = place.SetBlock(BlockData(Stone, 0), true, false);
    play.World().RiseOnBlockChanged(BlockChangedDataItem(place, old, place.BlockData()), true, isOurs);
    play.Tick(2);
    // For a change from elsewhere the cactus has to stay: the other device breaks it and sends
    // that as a change of its own. Breaking it here as well would do it twice.
    EXPECT_EQ(play.Id(cactus), isOurs ? Air : Cactus);
  }
}

TEST(Sharing, ACactusStaysWhenTheBlockBesideItHasGoneAgain) {
  TestPlay play;
  const Vector3i cactus{20, FLOOR, 20}, beside{21, FLOOR, 20};
  play.Set(cactus + Vector3i(0, -1, 0), Sand);
  play.Set(cactus, Cactus);
  play.Tick(2);
  play.Set(beside, Stone);
  // No tick passes between stone and air. What the cactus does must follow from the land as it is
  // when it looks, not from the first message.
  play.Set(beside, Air);
  play.Tick(2);
  EXPECT_EQ(play.Id(cactus), Cactus);
}

TEST(Sharing, WhatIsDoneToContentsCanBeRepeatedOnACopy) {
  TestPlay play;
  ITileEntityManager& hub = *play.Services().TileEntityManager();
  // Takes the count before the variant, the other way round than GetItemClone, as most cases need
  // only a count.
  const auto item = [](ItemId id, int count = 1, int variant = 0) { return ItemSet::GetItemClone(id, variant, count); };
  struct Case {
    ItemId Id;
    // Gets the place as an argument and looks the tile entity up there, because each case places
    // new blocks.
    std::function<void(Vector3i)> Do;
  };
  // Chest, furnace and brewing stand also give something back after taking it in, so that
  // operations that remove are repeated too, and not only those that add.
  const Case cases[] = {
      {Chest,
       [&](Vector3i at) {
         auto& chest = *hub.GetChest(UP, at);
         chest.AddByIndex(item(Dirt, 40), 40, 5, true);
         chest.Add(item(Dirt, 40), 40, true);
         chest.RemoveByIndex(5, 10, true);
         chest.Add(item(Stone, 3), 3, true);
         chest.RemoveAny(item(Stone), 3, true);
       }},
      {Dropper, [&](Vector3i at) { hub.GetDropper(UP, at)->Add(item(Dirt, 40), 40, true); }},
      {Furnace,
       [&](Vector3i at) {
         auto& furnace = *hub.GetFurnace(UP, at);
         furnace.PushIngredient(item(Iron_Ore, 9), 9);
         furnace.PushFuel(item(Coal, 9), 9);
         furnace.PopIngredient();
         furnace.PopFuel();
       }},
      {Standing_Sign, [&](Vector3i at) { hub.GetSign(UP, at, Standing_Sign)->ChangeText("Zum Bären"); }},
      {Item_Frame,
       [&](Vector3i at) {
         hub.GetItemFrame(UP, at)->SetItem(item(Diamond));
         hub.GetItemFrame(UP, at)->SetItemRotation(3);
       }},
      {Brewing_stand,
       [&](Vector3i at) {
         auto& stand = *hub.GetBrewingStand(UP, at);
         stand.AddBottle(BrewingStand::Middle, item(Potion));
         stand.AddBottle(BrewingStand::Right, item(Potion));
         stand.AddIngredient(item(Gold_Nugget, 2), 2);
         stand.TakeBottle(BrewingStand::Right);
       }},
      {Cauldron,
       [&](Vector3i at) {
         hub.GetCauldron(UP, at)->AddPotion(*item(Splash_Potion, 1, 5));
         hub.GetCauldron(UP, at)->AddPotion(*item(Splash_Potion, 1, 5));
       }},
      {Monster_Spawner, [&](Vector3i at) { hub.GetMobSpawner(UP, at)->ReplaceMob(EntityId::Pig); }},
  };
  // Both places lie in the column that starts at 16, 16, so one Save delivers the records of both.
  const Vector3i ours{20, FLOOR, 20}, copy{24, FLOOR, 20};
  std::vector<TileOperation> done;
  const auto heard = hub.OperationDone.Subscribe([&](const TileOperation& operation) {
    done.push_back(operation);
    // The clone keeps the item as it was at the moment of the operation, whatever later steps do
    // with the object.
    if (operation.Item) done.back().Item = operation.Item->Clone();
  });
  for (const Case& c : cases) {
    for (const Vector3i at : {ours, copy}) {
      play.Set(at, BlockData(c.Id, 0).WithFace(Direction::South));
      hub.RegisterTileEntity(UP, c.Id, at, "");
    }
    // Forgets whatever the setting up has reported; only the operations of the case are to be
    // repeated.
    done.clear();
    c.Do(ours);
    // Takes the list away and leaves an empty one behind, so that anything heard from here on
    // comes from the repeating.
    const std::vector<TileOperation> sent = std::exchange(done, {});
    EXPECT_FALSE(sent.empty()) << NameOf(c.Id);
    for (TileOperation operation : sent) {
      // The place is the one thing that changes; all else is repeated just as it was reported.
      operation.WorldPos = copy;
      EXPECT_TRUE(hub.Repeat(operation)) << NameOf(c.Id);
    }
    // Repeating must be silent. If it reported again, two devices would go on sending each other
    // the same operation.
    EXPECT_TRUE(done.empty()) << NameOf(c.Id) << " sends back what it was told";

    std::vector<TileEntityRecord> records;
    hub.Save({16, 16, UP}, records);
    // Exactly two, because the end of each case removes its tile entities. The test stops here
    // otherwise, as the lines below read both records.
    ASSERT_EQ(records.size(), 2u) << NameOf(c.Id);
    const auto contents = [](const TileEntityRecord& record) {  // the record without its place
      return std::vector(record.Payload.begin() + TileEntityRecord::HEAD, record.Payload.end());
    };
    // Comparing the saved bytes covers all that a record keeps, also contents that this test does
    // not know of.
    EXPECT_EQ(contents(records[0]), contents(records[1])) << NameOf(c.Id);
    for (const Vector3i at : {ours, copy}) {
      // Empties and removes both blocks, so the next case starts on clean places. The contents go
      // first, while the tile entity can still be found.
      hub.GetTileEntity(play.World().GetBlockDataPosition(UP, at))->TakeContents();
      hub.UnregisterTileEntity(UP, play.At(at), at);
      play.Set(at, Air);
    }
    EXPECT_TRUE(done.empty() || c.Id == Item_Frame) << NameOf(c.Id) << " empties the copy of a block that was dug";
  }
  // The last case has left air here, and an operation for a place without a tile entity is
  // refused.
  EXPECT_FALSE(hub.Repeat({.WorldPos = ours})) << "there is no block";

  // Operations from another device may make no sense.
  const TileOperation nonsense[] = {
      {.WorldPos = ours, .Kind = TileEntityType::MobSpawner, .EventType = 7777},
      {.WorldPos = copy, .Kind = TileEntityType::Cauldron, .Item = item(Dirt), .Count = 2},
  };
  // The matching blocks must stand there, so that the refusal is due to the operation itself and
  // not to an empty place.
  for (const auto& [at, id] : {std::pair(ours, Monster_Spawner), {copy, Cauldron}}) {
    play.Set(at, id);
    hub.RegisterTileEntity(UP, id, at, "");
  }
  for (const TileOperation& operation : nonsense) EXPECT_FALSE(hub.Repeat(operation)) << int(operation.Kind);
}

struct Reporter : IAnalyticsReporter {
  void SendCraftCancelled(Analytics::CraftType) override { ++Count; }
  void SendCraft(const Item&, Analytics::CraftType, int, std::optional<ItemId>, Text) override { ++Crafts; }
  // Static, because the service table creates the reporter and the tests never hold the object.
  // The values outlive a test, so whoever reads one sets it to zero first.
  static inline int Count, Crafts;
};

// Where copies may differ, the host's contents replace those of the others.
TEST(Sharing, ReplacedContentsLoseAndReportNothing) {
  Reporter::Count = 0;
  TestPlay play({.Services = [](ServiceTable& services) {
    services.Replace("AnalyticsReporter", Service<Reporter>(&IServiceLocator::Services::AnalyticsReporter));
  }});
  ITileEntityManager& hub = *play.Services().TileEntityManager();
  const auto set = [&](Vector3i at, ItemId id) {
    play.Set(at, id);
    hub.RegisterTileEntity(UP, id, at, "");
  };
  // Saves the whole column and picks the record by its place. A tile entity must be registered
  // there, since the result of the search is dereferenced at once.
  const auto recordOf = [&](Vector3i at) {
    std::vector<TileEntityRecord> records;
    hub.Save({16, 16, UP}, records);
    return *std::ranges::find(records, at, &TileEntityRecord::Place);
  };
  const Vector3i box{20, FLOOR, 20}, table{22, FLOOR, 20}, brewing{24, FLOOR, 20};
  set(box, Chest);
  hub.GetChest(UP, box)->Add(ItemSet::GetItemClone(Dirt, 0, 40), 40, false);
  TileEntityRecord damaged = recordOf(box);
  // One byte short is enough to make the record unreadable.
  damaged.Payload.resize(damaged.Payload.size() - 1);
  EXPECT_THROW(hub.Replace(UP, damaged), KitloCore::RecordError);
  // The chest keeps its one stack: a record that cannot be read must fail before the old contents
  // are touched.
  EXPECT_EQ(hub.GetChest(UP, box)->OccupiedSlots(), 1);

  set(table, Enchantment_Table);
  hub.GetEnchantmentTable(UP, table)->AddSourceItem(play.Player(), ItemSet::GetItemClone(Iron_Sword, 0));
  hub.Replace(UP, recordOf(table));
  EXPECT_TRUE(hub.GetEnchantmentTable(UP, table)->SourceItem()) << "what a player has just laid into the table";

  set(brewing, Brewing_stand);
  // The reference is used again after Replace, so the test also relies on the stand staying the
  // same object and getting just new contents.
  BrewingStand& stand = *hub.GetBrewingStand(UP, brewing);
  stand.AddBottle(BrewingStand::Left, ItemSet::GetItemClone(Potion, 0));
  stand.AddIngredient(ItemSet::GetItemClone(Nether_Wart_Item, 0), 1);
  // Lets the brewing get under way, as there must be something that could be cancelled.
  play.Tick(20);
  EXPECT_TRUE(hub.Replace(UP, recordOf(brewing)));
  // Replacing may empty and refill the stand, but no player has given up his potion, so no
  // cancelled craft is counted.
  EXPECT_EQ(Reporter::Count, 0);
  // Taking the ingredient out by hand is a real cancellation. That it is counted once also shows
  // that the brewing went on after the replacement.
  stand.TakeIngredient();
  EXPECT_EQ(Reporter::Count, 1) << "he has ended it himself";
}

TEST(Sharing, OnlyWhoeverHasFilledABrewingStandReportsItsPotion) {
  Reporter::Crafts = 0;
  TestPlay play({.Services = [](ServiceTable& services) {
    services.Replace("AnalyticsReporter", Service<Reporter>(&IServiceLocator::Services::AnalyticsReporter));
  }});
  ITileEntityManager& hub = *play.Services().TileEntityManager();
  const Vector3i ours{20, FLOOR, 20}, copy{24, FLOOR, 20};
  for (const Vector3i at : {ours, copy}) {
    play.Set(at, Brewing_stand);
    hub.RegisterTileEntity(UP, Brewing_stand, at, "");
  }
  std::vector<TileOperation> done;
  const auto heard = hub.OperationDone.Subscribe([&](const TileOperation& operation) { done.push_back(operation); });
  hub.GetBrewingStand(UP, ours)->AddBottle(BrewingStand::Left, ItemSet::GetItemClone(Potion, 0));
  hub.GetBrewingStand(UP, ours)->AddIngredient(ItemSet::GetItemClone(Nether_Wart_Item, 0), 1);
  // The operations are moved out of the list before the loop, so it would not be disturbed if
  // repeating one added to the list.
  for (TileOperation operation : std::exchange(done, {})) {
    operation.WorldPos = copy;
    ASSERT_TRUE(hub.Repeat(operation));
  }
  // One tick more than brewing takes, so both stands are done.
  play.Tick(BrewingStand::TickToBrew + 1);
  // The copy brews by itself and uses up its ingredient like the first stand; no further operation
  // is sent for that.
  for (const Vector3i at : {ours, copy}) EXPECT_FALSE(hub.GetBrewingStand(UP, at)->Ingredient()) << "it has brewed";
  // Two potions were finished but one report is right, that of the stand which was filled here and
  // not by repeating.
  EXPECT_EQ(Reporter::Crafts, 1);
}

}  // namespace
}  // namespace Qel::Quarvo::SharingCases
