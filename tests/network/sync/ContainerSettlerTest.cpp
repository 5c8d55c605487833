/*
 * Replays container operations through a ContainerSettler and compares what the container holds
 * afterwards, and what the settler hands back, with short texts. Each table row builds one block,
 * lets another guest act on it first, then repeats the guest's late operation. Operation turns a
 * row's move into a TileOperation, and Tell turns stacks into text such as "5 Dirt, 7 Apple". The
 * last test keeps one settler through several moves, because the answer depends on who emptied the
 * slot before.
 */
#include "network/sync/ContainerSettler.h"

#include <gtest/gtest.h>

#include "items/ItemSet.h"
#include "mechanics/tiles/ITileEntity.h"
#include "tests/support/game/TestPlay.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo::SettlerCases {
namespace {

using enum KitloCore::ItemId;
using Kind = TileEntityType;

constexpr int64_t GUEST = 1, OTHER = 2;
constexpr auto PUT = int32_t(BackpackEventType::Add), TAKE = int32_t(BackpackEventType::Remove);
constexpr auto INGREDIENT = int32_t(BrewingStandEventType::Ingredient);

struct Move {
  Kind In;
  // Read together with In: the same number means different things for a chest, a furnace or a
  // brewing stand, and frames use plain 0 here.
  int32_t Type;
  ItemId Id = Air;  // Air: the operation names nothing
  int Count = 0, Slot = 0;
};

// Air becomes a null Item with Count 0, which is how the rows express emptying a frame or a
// brewing slot.
TileOperation Operation(Vector3i place, const Move& move) {
  return {.WorldPos = place,
          .Kind = move.In,
          .EventType = move.Type,
          .Item = move.Id == Air ? nullptr : ItemSet::GetItemClone(move.Id, 0, move.Count),
          .Count = move.Count,
          .Slot = move.Slot};
}

// Null stacks are skipped, so an absent Falls or TooMuch compares equal to "".
std::string Tell(const std::vector<ItemPtr>& stacks) {
  std::string text;
  for (const ItemPtr& stack : stacks)
    if (stack) text += (text.empty() ? "" : ", ") + std::to_string(stack->StackCount()) + " " + ToString(stack->ItemId);
  return text;
}

// The host's contents have changed before he hears what a guest has done to his own copy.
TEST(ContainerSettler, NothingIsLostOrDoubled) {
  struct Case {
    const char* Name;
    ItemId Block;
    std::vector<Move> Before;  // by another guest
    Move Now;
    const char *Holds, *Falls = "", *TooMuch = "";
    // Only the plain put into an empty slot expects false, hence the default.
    bool IsUnsure = true;
  };
  // Taking 5 Dirt where 3 lie leaves 2 as TooMuch; with 3 and 4 in two slots the same take is
  // fully covered, and 7 - 5 = 2 remain.
  const Case CASES[] = {
      {"an empty slot", Chest, {}, {Kind::Chest, PUT, Apple, 7}, "7 Apple", "", "", false},
      {"a slot with something else",
       Chest,
       {{Kind::Chest, PUT, Dirt, 5}},
       {Kind::Chest, PUT, Apple, 7},
       "5 Dirt, 7 Apple"},
      {"a chest that was dug", Air, {}, {Kind::Chest, PUT, Apple, 7}, "", "7 Apple"},
      {"half a stack", Chest, {{Kind::Chest, PUT, Dirt, 3}}, {Kind::Chest, TAKE, Dirt, 5}, "", "", "2 Dirt"},
      {"the rest lies in another slot",
       Chest,
       {{Kind::Chest, PUT, Dirt, 3}, {Kind::Chest, PUT, Dirt, 4, 1}},
       {Kind::Chest, TAKE, Dirt, 5},
       "2 Dirt"},
      {"a furnace with something else",
       Furnace,
       {{Kind::Furnace, int32_t(FurnaceEventType::AddIngredient), Sand, 5}},
       {Kind::Furnace, int32_t(FurnaceEventType::AddIngredient), Iron_Ore, 3},
       "5 Sand",
       "3 Iron_Ore"},
      {"a frame with something else",
       Item_Frame,
       {{Kind::ItemFrame, 0, Diamond, 1}},
       {Kind::ItemFrame, 0, Apple, 1},
       "1 Apple",
       "1 Diamond"},
      {"a frame that somebody has just emptied",
       Item_Frame,
       {{Kind::ItemFrame, 0, Diamond, 1}, {Kind::ItemFrame, 0}},
       {Kind::ItemFrame, 0},
       "",
       "",
       "1 Diamond"},
      {"a brewing stand that somebody has just emptied",
       Brewing_stand,
       {{Kind::BrewingStand, INGREDIENT, Nether_Wart_Item, 3}, {Kind::BrewingStand, INGREDIENT}},
       {Kind::BrewingStand, INGREDIENT},
       "",
       "",
       "3 Nether_Wart_Item"},
  };
  TestPlay play;
  ITileEntityManager& contents = *play.Services().TileEntityManager();
  for (const Case& c : CASES) {
    SCOPED_TRACE(c.Name);
    const auto number = int(&c - CASES);
    // All rows share one world, so each needs its own place: row 6 stands at x = 13, z = 4, and
    // row 7 starts the next line at x = 1, z = 8.
    const Vector3i place(1 + 2 * (number % 7), TestPlay::GROUND + 1,
                         4 * (1 + number / 7));  // with gaps, since neighbouring chests would join
    play.Set(place, c.Block == Item_Frame ? BlockData(c.Block, 0).WithFace(KitloCore::Direction::South)
                                          : BlockData(c.Block, 0));
    ContainerSettler settler(play.World(), contents);
    for (const Move& move : c.Before) settler.Repeat(Operation(place, move), OTHER);
    // The result is dropped so that places marked by the earlier moves do not count in the check
    // of the guest's own move.
    settler.TakeUnsure();
    const ContainerSettler::Rest rest = settler.Repeat(Operation(place, c.Now), GUEST);
    // Null is expected for the dug chest, where the block is Air; it then counts as holding
    // nothing.
    const ITileEntity* holder = contents.GetTileEntity(play.World().GetBlockDataPosition(DimensionType::Upper, place));
    EXPECT_EQ(holder ? Tell(holder->Slots()) : "", c.Holds);
    EXPECT_EQ(Tell({rest.Falls}), c.Falls);
    EXPECT_EQ(Tell({rest.TooMuch}), c.TooMuch);
    EXPECT_EQ(settler.TakeUnsure().contains(place), c.IsUnsure);
  }
}

// Here the same guest fills and empties the slot, so his second emptying finds nothing but yields
// no TooMuch. In the table another guest had emptied it, and the late one is told of 3
// Nether_Wart_Item.
TEST(ContainerSettler, WhoEmptiesASlotTwiceOwesNothing) {
  const Vector3i place(4, TestPlay::GROUND + 1, 4);
  TestPlay play;
  play.Set(place, Brewing_stand);
  ContainerSettler settler(play.World(), *play.Services().TileEntityManager());
  settler.Repeat(Operation(place, {Kind::BrewingStand, INGREDIENT, Nether_Wart_Item, 3}), GUEST);
  for (int i = 0; i < 2; ++i)
    EXPECT_FALSE(settler.Repeat(Operation(place, {Kind::BrewingStand, INGREDIENT}), GUEST).TooMuch);
}

}  // namespace
}  // namespace Qel::Quarvo::SettlerCases
