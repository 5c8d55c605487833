// Pistons push and pull; whatever happens meanwhile, no block and no item is lost or doubled.
#include <gtest/gtest.h>

#include <cstdlib>
#include <map>
#include <utility>

#include "app/ServiceLocator.h"
#include "app/ServiceTable.h"
#include "core/RandomManager.h"
#include "engine/base/Random.h"
#include "entities/Entity.h"
#include "entities/drops/DropableItem.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/VectorExtension.h"
#include "items/ItemSet.h"
#include "mechanics/containers/Chest.h"
#include "mechanics/pistons/PistonManager.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IMovingManager.h"
#include "shell/ports/IRedstoneManager.h"
#include "tests/support/game/TestPlay.h"
#include "world/ITileEntityManager.h"

namespace Qel::Quarvo {
namespace {

constexpr Vector3i PLACE{8, TestPlay::GROUND + 3, 11};  // pistons here look East

// The letters of blocks in a row, which is written from the piston on.
constexpr std::pair<char, ItemId> LETTERS[] = {
    {'.', ItemId::Air},         {'P', ItemId::Piston}, {'Y', ItemId::Sticky_Piston}, {'E', ItemId::Piston_Extension},
    {'H', ItemId::Piston_Head}, {'s', ItemId::Stone},  {'o', ItemId::Obsidian},      {'t', ItemId::Cobweb},
    {'m', ItemId::Slime},       {'c', ItemId::Chest},  {'r', ItemId::Rail},          {'w', ItemId::Flowing_Water}};

// Takes the circuits away, which would tell a piston that it has no power.
void WithoutCircuits(ServiceTable& services) {
  // The service becomes an empty pointer, so the tests that use this switch their pistons by hand
  // with On and Off.
  services.Replace("RedstoneManager", [](ServiceLocator&) { return std::shared_ptr<void>(); });
}

// Looks the piston up on every call, so that no reference is kept while the game runs on. A
// registered piston must be at the cell, since the result is dereferenced.
PistonEngine& Engine(TestPlay& play, Vector3i at = PLACE) {
  return *play.Services().TileEntityManager()->GetPiston(DimensionType::Upper, at);
}

// Letter i goes to the cell i steps East of PLACE, so "P.s" puts a piston at x 8 and a stone at x
// 10. Cells for '.' are skipped and not cleared, which means the row must be laid on free space.
void Lay(TestPlay& play, std::string_view row) {
  for (size_t i = 0; i < row.size(); ++i) {
    ItemId id = ItemId::Air;
    for (const auto& [letter, kind] : LETTERS)
      if (letter == row[i]) id = kind;
    if (id == ItemId::Air) continue;
    const Vector3i at = PLACE + Vector3i(int(i), 0, 0);
    play.Set(at, BlockData(id, 0).WithFace(Direction::East));
    // Kinds with contents or a state of their own, such as pistons and chests, need their tile
    // entity as well; Engine and GetChest would find nothing without it.
    if (play.Services().TileEntityManager()->GetTileEntityManager(id))
      play.Services().TileEntityManager()->RegisterTileEntity(DimensionType::Upper, id, at, "");
  }
}

std::string Row(TestPlay& play, size_t length) {
  std::string row;
  for (size_t i = 0; i < length; ++i) {
    const ItemId id = play.Id(PLACE + Vector3i(int(i), 0, 0));
    // A block without a letter shows as '?', so something unexpected in the row makes the
    // comparison fail instead of passing for air.
    char found = '?';
    for (const auto& [letter, kind] : LETTERS)
      if (kind == id) found = letter;
    row += found;
  }
  return row;
}

// Sums the stacks, not the items, so two lying singly and one stack of two both count as 2.
int Lying(TestPlay& play, ItemId id) {
  int count = 0;
  for (const auto& item : play.Services().DropManager()->Items())
    if (item->ItemId == id) count += item->StackCount();
  return count;
}

TEST(Pistons, TheyMoveWhatCanBeMoved) {
  // Before is laid out, Out is the row after On, and In the row after Off.
  struct Case {
    const char *Before, *Out, *In;
  };
  // A sticky piston pulls back one stone, but slime drags its neighbour along: "EHmss." becomes
  // "Yms.s.", where the last stone stays behind. Obsidian holds the piston in, and a cobweb is
  // broken by the head. Twelve blocks can be pushed, while with thirteen nothing moves at all.
  const Case cases[] = {{"P..", "EH.", "P.."},
                        {"Ps..", "EHs.", "P.s."},
                        {"Ys..", "EHs.", "Ys.."},
                        {"Yss..", "EHss.", "Ys.s."},
                        {"Ymss..", "EHmss.", "Yms.s."},
                        {"Po..", "Po..", "Po.."},
                        {"Yt..", "EH..", "Y..."},
                        {"Pssssssssssss..", "EHssssssssssss.", "P.ssssssssssss."},
                        {"Psssssssssssss..", "Psssssssssssss..", "Psssssssssssss.."}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.Before);
    TestPlay play{{.Services = WithoutCircuits}};
    Lay(play, c.Before);
    Engine(play).On();
    play.Tick(5);
    EXPECT_EQ(Row(play, std::string(c.Out).size()), c.Out);
    Engine(play).Off();
    play.Tick(5);
    EXPECT_EQ(Row(play, std::string(c.In).size()), c.In);
    // The row alone could look right while a move is still recorded, so the list of moves must be
    // empty too.
    EXPECT_TRUE(play.Services().MovingManager()->IsEmpty());
  }
}

TEST(Pistons, OneThatIsBlockedPushesAsSoonAsTheWayIsFree) {
  TestPlay play{{.Services = WithoutCircuits}};
  Lay(play, "Pso..");
  Engine(play).On();
  play.Tick(5);
  EXPECT_EQ(Row(play, 4), "Pso.");
  // Only the obstacle goes; On is not called again. The piston has to remember its power and try
  // anew when the way is free.
  play.Set(PLACE + Vector3i(2, 0, 0), ItemId::Air);
  play.Tick(5);
  EXPECT_EQ(Row(play, 4), "EHs.");
}

TEST(Pistons, WhatHasNoGroundFallsWhenItArrives) {
  for (ItemId id : {ItemId::Sand, ItemId::Gravel, ItemId::Concrete_Powder, ItemId::Anvil}) {
    SCOPED_TRACE(ToString(id));
    TestPlay play{{.Services = WithoutCircuits}};
    Lay(play, "P");
    // A column of stone holds the block up until it is pushed. The next cell East has nothing
    // beneath it, so the block falls there from GROUND + 3 to GROUND + 1.
    for (int i = 1; i <= 3; ++i) play.Set(PLACE + Vector3i(1, -i, 0), ItemId::Stone);
    play.Set(PLACE + Vector3i(1, 0, 0), id);
    Engine(play).On();
    play.Tick(40);
    EXPECT_EQ(play.Id(PLACE + Vector3i(2, 0, 0)), ItemId::Air);
    EXPECT_EQ(play.Id({PLACE.x + 2, TestPlay::GROUND + 1, PLACE.z}), id);
  }
}

// Sand lies two high on a block that moves, or on one that slime drags along beside it.
TEST(Pistons, SandOnWhatTheyMoveStaysOrFallsWhole) {
  struct Case {
    const char* Row;
    Vector3i Ground;  // from the piston
    bool Falls;
  };
  // In "Pss" the head takes the cell of the stone under the sand, so the sand keeps its support
  // and stays. In the other two, slime at 1 drags along the stone beside it, nothing fills that
  // cell, and the sand falls to the ground.
  for (const Case& c : {Case{"Pss", {1, 0, 0}, false}, Case{"Pm", {1, 0, 1}, true}, Case{"Ym", {1, 0, 1}, true}}) {
    SCOPED_TRACE(c.Row);
    TestPlay play{{.Services = WithoutCircuits}};
    Lay(play, c.Row);
    const Vector3i ground = PLACE + c.Ground;
    play.Set(ground, ItemId::Stone);
    // The lower sand gets decor 0 and the upper 1, so the checks below also notice if the two
    // change places.
    for (int y : {1, 2}) play.Set(ground + Vector3i(0, y, 0), ItemId::Sand, uint8_t(y - 1));
    Engine(play).On();
    play.Tick(40);
    const Vector3i lowest = c.Falls ? Vector3i(ground.x, TestPlay::GROUND + 1, ground.z) : ground + Vector3i::Up;
    for (int y : {0, 1}) {
      const BlockData sand = play.At(lowest + Vector3i(0, y, 0));
      EXPECT_EQ(sand.ItemId(), ItemId::Sand) << y;
      EXPECT_EQ(sand.DecorId(), y);
    }
    // Sand that broke into an item on the way would lie here.
    EXPECT_EQ(Lying(play, ItemId::Sand), 0);
    EXPECT_TRUE(play.Services().MovingManager()->IsEmpty());
  }
}

TEST(Pistons, WhoStandsOnAMovingBlockIsNotThrownOff) {
  struct Case {
    Direction Way;
    Vector3i Stands, Ends;  // from the piston
  };
  // Upwards, the stone goes from 1 to 2 above the piston and the player from 2 to 3. Sideways, the
  // stone slides away and the head comes in under the player, who keeps his place and is not
  // carried along.
  for (const Case& c : {Case{Direction::Up, {0, 2, 0}, {0, 3, 0}}, Case{Direction::East, {1, 1, 0}, {1, 1, 0}}}) {
    SCOPED_TRACE(ToString(c.Way));
    TestPlay play{{.Services = WithoutCircuits}};
    play.Set(PLACE, BlockData(ItemId::Piston, 0).WithFace(c.Way));
    play.Services().TileEntityManager()->RegisterTileEntity(DimensionType::Upper, ItemId::Piston, PLACE, "");
    play.Set(PLACE + ToV3i(c.Way), ItemId::Stone);
    play.Stand(PLACE + c.Stands);
    play.Tick(5);
    Engine(play).On();
    for (int i = 0; i < 10; ++i) {
      play.Tick();
      // The height is checked on every tick, because a player thrown up could be back on the block
      // by the end and pass the last check.
      EXPECT_LE(play.Player().TrPosition().y, float(PLACE.y + c.Ends.y));
    }
    EXPECT_EQ(play.Player().CurrentPosWorld(), PLACE + c.Ends);
  }
}

TEST(Pistons, ABlockThatRisesLiftsThingsAndBoats) {
  for (const bool isBoat : {false, true}) {
    TestPlay play{{.Services = WithoutCircuits}};
    play.Set(PLACE, BlockData(ItemId::Piston, 0).WithFace(Direction::Up));
    play.Services().TileEntityManager()->RegisterTileEntity(DimensionType::Upper, ItemId::Piston, PLACE, "");
    play.Set(PLACE + Vector3i::Up, ItemId::Slime);
    play.Set(PLACE + Vector3i(0, 2, 0), ItemId::Stone);
    const Vector3i top = PLACE + Vector3i(0, 3, 0);
    const Entity* boat = isBoat ? play.Spawn(EntityId::Boat, top) : nullptr;
    if (!isBoat) play.Services().DropManager()->DropItem(DimensionType::Upper, top, ItemSet::GetItemClone(ItemId::Coal, 0));
    // The thing first comes to rest on the stone, so that the rise measured below is due to the
    // piston alone.
    play.Tick(20);
    Engine(play).On();
    play.Tick(20);
    const auto& things = play.Services().DropManager()->Items();
    // The coal must still be one item, and the boat must not have broken and dropped any.
    ASSERT_EQ(things.size(), isBoat ? 0 : 1);
    EXPECT_EQ(RoundToV3i(boat ? boat->Position() : things.front()->ItemPosition), top + Vector3i::Up);
  }
}

TEST(Pistons, LeversOnOrBesideItSwitchItAndStay) {
  struct Case {
    const char* Name;
    Direction Wall;  // from the lever to the piston
    bool IsStoneBetween = false;
  };
  for (const Case& c : {Case{"on top", Direction::Down}, Case{"below", Direction::Up}, Case{"beside", Direction::North},
                        Case{"behind", Direction::East}, Case{"on a stone beside", Direction::North, true}}) {
    SCOPED_TRACE(c.Name);
    // Circuits stay in this test, since the lever has to reach the piston through them.
    TestPlay play;
    Lay(play, "P");
    Vector3i lever = PLACE - ToV3i(c.Wall);
    // The exchange returns the lever's first cell, where the stone goes, and moves the lever one
    // cell further out on the same line.
    if (c.IsStoneBetween) play.Set(std::exchange(lever, lever - ToV3i(c.Wall)), ItemId::Stone);
    play.Set(lever, BlockData(ItemId::Lever, 0).WithOverlay(c.Wall));
    play.Tick(5);
    // The second switching on shows that the lever still works after the piston has gone out and
    // in beside it.
    for (bool isOn : {true, false, true}) {
      play.Services().RedstoneManager()->Activate(DimensionType::Upper, lever, isOn ? 15 : 0);
      play.Tick(10);
      EXPECT_EQ(Row(play, 3), isOn ? "EH." : "P..");
      EXPECT_EQ(play.Id(lever), ItemId::Lever);
    }
  }
}

// Slime two blocks wide runs against both halves of a door or bed, or against a block and what stands on it.
TEST(Pistons, WhatBreaksTogetherDropsOnce) {
  using enum ItemId;
  constexpr Vector3i AHEAD(2, 0, 0), SIDE(0, 0, 1);
  constexpr auto UP = DimensionType::Upper;
  // A door or bed is one item for both its halves, while two sugar canes on top of each other are
  // two blocks and give two items.
  for (const auto& [id, items] : {std::pair(Wooden_door, 1), {Bed, 1}, {Sugar_Canes, 2}}) {
    SCOPED_TRACE(ToString(id));
    TestPlay play{{.Services = WithoutCircuits}};
    Lay(play, "Pm");
    // The second slime lies where the second half will be hit: beside the first for a bed, above
    // it for a door or canes.
    play.Set(PLACE + Vector3i(1, 0, 0) + (id == Bed ? SIDE : Vector3i::Up), Slime);
    const Vector3i first = PLACE + AHEAD, second = first + (id == Bed ? SIDE : Vector3i::Up);
    for (const Vector3i at : {first, first + SIDE}) play.Set(at + Vector3i::Down, Grass_Block);
    if (id == Sugar_Canes) {
      play.Set(first, id);
      play.Set(second, id);
    } else {
      play.Set(first, BlockData(id, 0).WithFace(Direction::South));
      play.Set(second, BlockData(id, 1).WithFace(Direction::South));
      // Only the first half is registered; the tile entity stands for the whole door or bed.
      ASSERT_TRUE(play.Services().TileEntityManager()->RegisterTileEntity(UP, id, first, ""));
    }
    Engine(play).On();
    play.Tick(20);
    // Slime in both cells shows that the things ahead were broken and did not block the push.
    EXPECT_EQ(play.Id(first), Slime);
    EXPECT_EQ(play.Id(second), Slime);
    EXPECT_EQ(Lying(play, id), items);
  }
}

// In the middle of moves the game is saved or left, or the piston is dug.
TEST(Pistons, NothingIsLostOrDoubled) {
  for (const char* way :
       {"saved", "left", "killed after a save", "unloaded", "dug", "its head is dug", "blown about"}) {
    SCOPED_TRACE(way);
    TestPlay play{{.Services = WithoutCircuits}};
    Lay(play, "Ycs..");
    auto* chest = play.Services().TileEntityManager()->GetChest(DimensionType::Upper, PLACE + Vector3i(1, 0, 0));
    ASSERT_TRUE(chest);
    chest->Add(play.Give(ItemId::Diamond, 5), 5, true);
    const std::string how = way;
    // These two ways interrupt the pull instead of the push, so the piston first goes fully out
    // for 5 ticks and is then switched off.
    const bool isPull = how == "dug" || how == "unloaded";
    Engine(play).On();
    if (isPull) {
      play.Tick(5);
      Engine(play).Off();
    }
    play.Tick(1);
    // A move must be under way at this point; if it were already over, the interruption would test
    // nothing.
    EXPECT_FALSE(play.Services().MovingManager()->IsEmpty());
    if (how == "saved") play.Save();
    if (how == "left") play.ComeBack();
    if (how == "killed after a save") play.Save(), play.Crash();
    if (how == "unloaded") play.Unload(PLACE), play.Load();
    if (how == "dug") play.Services().GeneralBuildManager()->Dig(DimensionType::Upper, PLACE, nullptr, false);
    if (how == "its head is dug") {
      // With the tick above this makes 5, enough for the head to have arrived in the cell that is
      // dug.
      play.Tick(4);
      play.Services().GeneralBuildManager()->Dig(DimensionType::Upper, PLACE + Vector3i(1, 0, 0), nullptr, false);
    }
    if (how == "blown about")
      for (int i = 0; i < 7; ++i) i % 2 ? Engine(play).On() : Engine(play).Off(), play.Tick(1);
    play.Tick(10);
    EXPECT_TRUE(play.Services().MovingManager()->IsEmpty());
    const std::string row = Row(play, 5);
    // Matches both "dug" and "its head is dug": digging the head takes the whole piston, which
    // must then drop exactly once.
    const bool isGone = how.find("dug") != std::string::npos;
    EXPECT_EQ(std::ranges::count(row, 'c'), 1) << row;
    EXPECT_EQ(std::ranges::count(row, 's'), 1) << row;
    // A head and its extended piston come and go together, so their counts must agree, whether 0
    // or 1.
    EXPECT_EQ(std::ranges::count(row, 'H'), std::ranges::count(row, 'E')) << row;
    EXPECT_EQ(row[0] == '.', isGone) << row;
    EXPECT_EQ(Lying(play, ItemId::Sticky_Piston), isGone ? 1 : 0);
    // The chest may have ended in another cell, so it is sought where the row shows it. Its five
    // diamonds must have travelled with it.
    auto* moved =
        play.Services().TileEntityManager()->GetChest(DimensionType::Upper, PLACE + Vector3i(int(row.find('c')), 0, 0));
    ASSERT_TRUE(moved);
    int diamonds = 0;
    for (const ItemPtr& item : moved->TakeContents())
      if (item && item->ItemId == ItemId::Diamond) diamonds += item->StackCount();
    EXPECT_EQ(diamonds, 5);
  }
}

// Pistons that look anywhere push and pull each other, slime, sand, rails and full chests, while the game is saved,
// left and killed, columns go and come, and some are dug.
TEST(Pistons, RandomOnesLoseNothing) {
  using enum ItemId;
  // Another seed can be tried through the environment. The trace prints the seed in use, so a
  // failed run can be repeated.
  const char* wished = std::getenv("QUARVO_SEED");
  const int seed = wished ? std::atoi(wished) : 1;
  SCOPED_TRACE("seed " + std::to_string(seed));
  TestPlay play{{.Services = WithoutCircuits}};
  // Asks for the service on each use, because the game is left and killed during the test and a
  // kept reference could outlive its object.
  const auto hub = [&]() -> ITileEntityManager& { return *play.Services().TileEntityManager(); };
  Engine::Random dice(seed);
  play.Stand({-8, TestPlay::GROUND + 1, -8});
  const Vector3i low{12, TestPlay::GROUND + 1, 6}, size{8, 5, 8};  // across a border of columns
  const auto forEachCell = [&](auto visit) {
    // The walk goes 14 cells beyond the box to the sides and above, so that blocks pushed out of
    // it are still counted. Twelve blocks are the most that one push moves.
    for (int x = -14; x < size.x + 14; ++x)
      for (int y = 0; y < size.y + 14; ++y)
        for (int z = -14; z < size.z + 14; ++z) visit(low + Vector3i(x, y, z));
  };
  constexpr ItemId KINDS[] = {Piston, Sticky_Piston, Sticky_Piston, Slime, Sand, Stone, Stone,
                              Chest,  Rail,          Air,           Air,   Air,  Air};
  for (int i = 0; i < 150; ++i) {
    const Vector3i at = low + Vector3i(dice.Next(size.x), dice.Next(size.y), dice.Next(size.z));
    const ItemId id = KINDS[dice.Next(int(std::size(KINDS)))];
    if (play.Id(at) != Air || id == Air) continue;
    // A rail without stone and sand over air are left out, as they could break or fall before
    // anything is pushed.
    if (id == Rail && play.Id(at + Vector3i::Down) != Stone) continue;
    if (id == Sand && play.Id(at + Vector3i::Down) == Air) continue;
    play.Set(at, BlockData(id, 0).WithFace(Direction(dice.Next(id == Chest ? 4 : 6))));
    if (!hub().GetTileEntityManager(id)) continue;
    hub().RegisterTileEntity(DimensionType::Upper, id, at, "");
    // The class needs its namespace here, since the enum's names are in use and plain Chest means
    // the item.
    if (Quarvo::Chest* chest = id == Chest ? hub().GetChest(DimensionType::Upper, at) : nullptr)
      chest->Add(ItemSet::GetItemClone(Diamond, 0, 5), 5, false);
  }
  const auto count = [&] {
    std::map<std::string, int> all;
    int heads = 0;
    forEachCell([&](Vector3i at) {
      const BlockData block = play.At(at);
      ItemId id = block.ItemId();
      if (id == Piston_Head) --heads;
      // An extended piston adds one and its head takes one away, so pairs come to 0. It counts as
      // the kind it is when drawn in, sticky if its decor is not 0, so being out or in does not
      // change the sums.
      if (id == Piston_Extension) id = block.DecorId() ? Sticky_Piston : Piston, ++heads;
      // Adding false still makes the entry, so kinds that are absent appear as 0 in both maps and
      // the maps can be compared whole.
      for (ItemId known : {Piston, Sticky_Piston, Slime, Sand, Stone, Chest, Rail}) all[ToString(known)] += id == known;
      if (Quarvo::Chest* chest = id == Chest ? hub().GetChest(DimensionType::Upper, at) : nullptr)
        all["Diamond"] += chest->GetItemsCount([](const Item&) { return true; });
    });
    // Lying items go under the same names as blocks, so a piston that was dug and dropped leaves
    // the sum unchanged.
    for (const auto& item : play.Services().DropManager()->Items()) all[ToString(item->ItemId)] += item->StackCount();
    all["lone heads"] = heads;
    return all;
  };
  play.Tick(40);
  const auto before = count();
  for (int round = 0; round < 30; ++round) {
    std::vector<Vector3i> pistons;
    forEachCell([&](Vector3i at) {
      if (hub().GetPiston(DimensionType::Upper, at)) pistons.push_back(at);
    });
    std::string acts;
    for (int i = 0; i < 8 && !pistons.empty(); ++i) {
      const Vector3i at = pistons[size_t(dice.Next(int(pistons.size())))];
      PistonEngine* piston = hub().GetPiston(DimensionType::Upper, at);
      // The list was made at the start of the round, and pistons push each other about meanwhile,
      // so there may be none in this cell any more.
      if (piston) dice.Next(2) ? piston->On() : piston->Off();
      // Waits 0 to 3 ticks, so further pistons are often switched while earlier moves are still
      // running.
      play.Tick(dice.Next(4));
    }
    // Four of the fourteen values interrupt the game; the other ten let the moves go on
    // undisturbed.
    const int what = dice.Next(14);
    if (what == 0) acts = "left", play.ComeBack();
    if (what == 1) acts = "killed after a save", play.Save(), play.Crash();
    // The two x values choose the column on one or the other side of the border at 16, so moves
    // across it lose one of their ends for a while.
    if (what == 2) acts = "unloaded", play.Unload({dice.Next(2) ? 12 : 17, 6, 8}), play.Load();
    if (what == 3 && !pistons.empty()) {
      const Vector3i at = pistons[size_t(dice.Next(int(pistons.size())))];
      acts = "dug " + at.ToString();
      if (hub().GetPiston(DimensionType::Upper, at))
        play.Services().GeneralBuildManager()->Dig(DimensionType::Upper, at, nullptr, false);
    }
    // Counts in rounds 0, 3, 6 and so on, ten times in all. In between nothing comes to rest on
    // purpose, so unfinished moves meet the next round's switches and interruptions.
    if (round % 3) continue;
    // All moves must end before counting, because a block on its way need not be in any cell.
    play.Tick(60);
    ASSERT_EQ(count(), before) << "round " << round << " " << acts;
    ASSERT_TRUE(play.Services().MovingManager()->IsEmpty()) << "round " << round << " " << acts;
  }
}

}  // namespace
}  // namespace Qel::Quarvo
