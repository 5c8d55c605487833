// What goes along when a block is removed.
#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "building/shapes/ShapeBuilderExtensions.h"
#include "entities/LivingCreature.h"
#include "entities/drops/DropableItem.h"
#include "items/ItemSet.h"
#include "mechanics/containers/Chest.h"
#include "mechanics/fixtures/ItemFrame.h"
#include "mechanics/stations/Furnace.h"
#include "native/BlockDatas.h"
#include "player/life/PlayerLeashController.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/IDropManager.h"
#include "shell/records/LeadData.h"
#include "tests/support/game/TestPlay.h"
#include "world/EvolvedBlocks.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

using enum KitloCore::ItemId;

constexpr auto UPPER = DimensionType::Upper;
constexpr Vector3i PLACE = TestPlay::START + Vector3i(5, 0, 0);

// Adds up the stacks and not the entities, so two leads in one heap count as 2, just like two that
// lie apart.
int Lying(TestPlay& play, ItemId id) {
  int count = 0;
  for (const auto& item : play.Services().DropManager()->Items())
    if (item->ItemId == id) count += item->StackCount();
  return count;
}

// Takes whatever block is in the cell now, and announces the changes gathered in updated after
// ProcessDestroy has returned. Without who, nobody counts as the one who did it.
void Blast(TestPlay& play, Vector3i place, IPlayerController* who) {
  EvolvedBlocks updated;
  play.Services().GeneralBuildManager()->ProcessDestroy(play.At(place), UPPER, place, who, true, updated, true, false);
  play.Services().World()->RaiseUpdatedBlockEvents(updated);
}

TEST(Destruction, AFrameIsEmptiedByADigAndLostInABlast) {
  TestPlay play;
  // Asks the manager anew at each call, since the blast takes the tile entity away and a kept
  // pointer would outlive it.
  const auto frame = [&] { return play.Services().TileEntityManager()->GetItemFrame(UPPER, PLACE); };
  // Puts up a frame with an apple in it. The block and its tile entity are set up separately, and
  // a failed ASSERT in here leaves just this lambda, not the test.
  const auto hang = [&] {
    play.Set(PLACE, Item_Frame);
    play.Services().TileEntityManager()->RegisterTileEntity(UPPER, Item_Frame, PLACE, "");
    ASSERT_TRUE(frame());
    frame()->SetItem(ItemSet::GetItemClone(Apple, 0));
  };
  hang();
  // The dig takes the apple out and leaves the frame hanging, so the second hang() below fills a
  // frame that is still there.
  play.Services().GeneralBuildManager()->Dig(UPPER, PLACE, &play.Player(), false);
  EXPECT_EQ(play.Id(PLACE), Item_Frame);
  EXPECT_EQ(Lying(play, Apple), 1);
  EXPECT_EQ(Lying(play, Item_Frame), 0);
  hang();
  Blast(play, PLACE, &play.Player());
  EXPECT_EQ(play.Id(PLACE), Air);
  EXPECT_FALSE(frame());
  // The first apple still lies there, so the blast has added one, along with the frame itself.
  EXPECT_EQ(Lying(play, Apple), 2);
  EXPECT_EQ(Lying(play, Item_Frame), 1);
}

TEST(Destruction, LanternsDropWithTheBlockThatHeldThem) {
  TestPlay play;
  // Three cells on top of each other, at 1, 2 and 3 above PLACE. PLACE itself stays empty, so the
  // lower lantern has nothing but the stone above it to hold on to.
  const Vector3i up(0, 1, 0), below = PLACE + up, block = below + up, above = block + up;
  play.Set(block, Stone);
  play.Set(above, Lantern);
  // The overlay Up makes this one hang from the stone, while the other one stands on it.
  play.Set(below, BlockData(Lantern, 0).WithOverlay(KitloCore::Direction::Up));
  play.Services().GeneralBuildManager()->Dig(UPPER, block, &play.Player(), false);
  EXPECT_EQ(play.Id(above), Air);
  EXPECT_EQ(play.Id(below), Air);
  EXPECT_EQ(Lying(play, Lantern), 2);
}

TEST(Destruction, WhatABlockHoldsFallsBeforeAnotherIsDrawnOverIt) {
  TestPlay play({.GameType = KitloCore::GameType::Creative});
  ITileEntityManager& tiles = *play.Services().TileEntityManager();
  Vector3i place = PLACE;
  // Three blocks over four holders make twelve rounds in one world. Drops of earlier rounds stay
  // there, so the coal is counted as a difference.
  for (const ItemId over : {Stone, Air, Chest})
    for (const ItemId holder : {Chest, Furnace, Hopper, Item_Frame}) {
      // Two cells further each time, so that a holder never touches the one of the round before.
      place.z += 2;
      play.Set(place, holder);
      tiles.RegisterTileEntity(UPPER, holder, place, "");
      const BlockDataPosition cell = play.World().GetBlockDataPosition(UPPER, place);
      ITileEntity& contents = *tiles.GetTileEntity(cell);
      const ItemPtr coal = ItemSet::GetItemClone(Coal, 0);
      // The kinds take the coal in different ways. A cast that does not fit gives null and is
      // skipped; one that no cast fitted would stay empty, and the count at the end would fail.
      if (auto* slots = dynamic_cast<ItemsHolder<Item>*>(&contents)) slots->Add(coal, 1, false);
      if (auto* furnace = dynamic_cast<Quarvo::Furnace*>(&contents)) furnace->PushFuel(coal, 1);
      if (auto* frame = dynamic_cast<ItemFrame*>(&contents)) frame->SetItem(coal);
      const int lying = Lying(play, Coal);
      EvolvedBlocks updated;
      // Air has a builder of its own, and both ways have to empty what was there.
      if (over == Air)
        ShapeBuilderExtensions::BuildAir(cell.BlockData(), updated, cell, &play.Player(), play.Services());
      else
        ShapeBuilderExtensions::BuildBlock(cell.BlockData(), cell, BlockData(over, 0), updated, play.Services());
      ASSERT_EQ(play.Id(place), over);
      // A chest drawn over a chest keeps its coal: kept is 1 and nothing new lies there. A chest
      // over a furnace has an empty first slot, so kept is 0 and one coal must have fallen.
      const auto* chest = over == Chest ? tiles.GetChest(UPPER, place) : nullptr;
      const int kept = chest && chest->GetByIndex(0) ? 1 : 0;
      EXPECT_EQ(kept, over == holder ? 1 : 0) << "a chest over " << ToString(holder);
      EXPECT_EQ(Lying(play, Coal) - lying, 1 - kept) << ToString(over) << " over " << ToString(holder);
    }
}

TEST(Destruction, WaterThatWashesAFlowerAwayFlowsOn) {
  TestPlay play;
  const BlockData stream = BlockData(Flowing_Water, 0).WithHeight(10).WithAdditional(1);  // towards South
  play.Set(PLACE, stream);
  EvolvedBlocks updated;
  // The cell holds the water already, while the flower is passed as the block that was there. The
  // flower has to drop, but the cell must not be set to air, or the stream would break off here.
  play.Services().GeneralBuildManager()->ProcessDestroy(BlockData(Flower, 0), UPPER, PLACE, nullptr, false, updated,
                                                        true, false);
  // Compares the whole block, since water that lost its height or its direction would not flow on
  // in the same way.
  EXPECT_TRUE(play.At(PLACE).SameBytes(stream));
  EXPECT_EQ(Lying(play, Flower), 1);
}

TEST(Destruction, FurnacesDropWithoutAToolOnlyWhenNobodyDug) {
  TestPlay play;
  play.Set(PLACE, Furnace);
  // He counts as the digger and holds no tool, so the furnace gives nothing. With nullptr in the
  // second blast there is no hand to judge by, and it drops.
  Blast(play, PLACE, &play.Player());
  EXPECT_EQ(Lying(play, Furnace), 0);
  // The first blast has removed the furnace, so it is set again.
  play.Set(PLACE, Furnace);
  Blast(play, PLACE, nullptr);
  EXPECT_EQ(Lying(play, Furnace), 1);
}

TEST(Destruction, AFenceHoldsWhoeverIsTiedToItUntilItIsDug) {
  TestPlay play;
  play.Stand(TestPlay::START);
  const Vector3i fence = TestPlay::START + Vector3i(0, 0, 3);
  play.Set(fence, Oak_Fence);
  auto* cow = dynamic_cast<LivingCreature*>(play.Spawn(EntityId::Cow, TestPlay::START + Vector3i(3, 0, 2)));
  ASSERT_TRUE(cow);
  // Using a lead on the cow ties it to him; the tap on the fence then hands the same knot over
  // from him to the fence.
  cow->DoUsableAction(play.Give(Lead), &play.Player());
  ASSERT_TRUE(cow->LeadKnot);
  play.Tap(fence);
  ASSERT_TRUE(cow->LeadKnot);
  EXPECT_EQ(cow->LeadKnot->PlayerId, "");
  EXPECT_EQ(cow->LeadKnot->Pos, Engine::Vec3(fence.x, fence.y, fence.z));
  EXPECT_TRUE(play.Player().Leash()->LeashedCreatures().empty());
  // Dug by nobody, so the lead falls to the ground and the cow is free.
  play.Services().GeneralBuildManager()->Dig(UPPER, fence, nullptr, false);
  EXPECT_FALSE(cow->LeadKnot);
  EXPECT_EQ(Lying(play, Lead), 1);
}

TEST(Destruction, ASecondAnimalIsTiedBesideTheFirst) {
  TestPlay play;
  play.Stand(TestPlay::START);
  const Vector3i fence = TestPlay::START + Vector3i(0, 0, 3);
  play.Set(fence, Oak_Fence);
  std::vector<const LivingCreature*> cows;
  // Counts the cows whose knot names no player, which are the ones tied to a fence. A cow that he
  // still leads is not counted.
  const auto countTied = [&] {
    return std::ranges::count_if(cows, [](auto* cow) { return cow->LeadKnot && cow->LeadKnot->PlayerId.empty(); });
  };
  for (const int side : {-2, 2}) {
    auto* cow = dynamic_cast<LivingCreature*>(play.Spawn(EntityId::Cow, fence + Vector3i(side, 0, 0)));
    ASSERT_TRUE(cow);
    cow->DoUsableAction(play.Give(Lead), &play.Player());
    cows.push_back(cow);
    play.Tap(fence);
    // One after the first round and two after the second: the tap that ties the second cow must
    // not untie the first.
    EXPECT_EQ(countTied(), std::ssize(cows));
    play.Tick(10);  // else the next tap is the second half of a double one
  }
  EXPECT_TRUE(play.Player().Leash()->LeashedCreatures().empty());
  EXPECT_EQ(Lying(play, Lead), 0);
  play.Tap(fence);
  EXPECT_EQ(countTied(), 0) << "a tap with nobody on a lead unties all";
  // The leads may have dropped or come to him already, so both places are added up.
  EXPECT_EQ(Lying(play, Lead) + play.Carries(Lead), 2);
}

TEST(Destruction, MushroomsBreakOffInTheLight) {
  TestPlay play;
  const Vector3i loved = PLACE + Vector3i(0, 0, 4);
  // One mushroom stands on mycelium, the other on the usual ground. Apart from that they are
  // treated alike, so the ground alone makes the difference.
  play.Set(loved + Vector3i::Down, Mycelium);
  for (Vector3i place : {PLACE, loved}) play.Set(place, Brown_Mushroom);
  play.Tick(5);
  // The stone beside each mushroom is the change that makes it look again whether it can stay.
  for (Vector3i place : {PLACE, loved}) play.Set(place + Vector3i(1, 0, 0), Stone);
  play.Tick(5);
  EXPECT_EQ(play.Id(PLACE), Air);
  EXPECT_EQ(Lying(play, Brown_Mushroom), 1);
  EXPECT_EQ(play.Id(loved), Brown_Mushroom);
}

// In a world with friends, what breaks beside a changed block drops at the device that changed it, and nowhere else.
// That device also decides about mushrooms, and sends it: others may see them in another light.
TEST(Destruction, WhatOthersBreakLiesAtTheirDevices) {
  TestPlay play;
  const Vector3i pad = PLACE, mushroom = PLACE + Vector3i(0, 0, 3), rail = PLACE + Vector3i(0, 0, 6);
  // Both rounds use the same three places, so the ground and what stands on it are set up anew
  // each time.
  for (bool isFromElsewhere : {true, false}) {
    play.Set(pad + Vector3i::Down, BlockDatas::WaterBlock);
    for (Vector3i place : {mushroom, rail}) play.Set(place + Vector3i::Down, Stone);
    play.Tick(3);  // else the mushroom breaks with the change of its ground
    play.Set(pad, Lily_Pad);
    play.Set(mushroom, Red_Mushroom);
    play.Set(rail, Rail);
    play.Tick(3);
    // What fell during the setup or the round before would be counted below.
    play.Services().DropManager()->RemoveAllItems();

    // Water turns to stone under the pad, stone to glass under the mushroom and to air under the
    // rail. So each loses its hold in its own way.
    for (const auto& [place, block] :
         {std::pair(pad + Vector3i::Down, Stone), {mushroom + Vector3i::Down, Glass}, {rail + Vector3i::Down, Air}}) {
      const BlockDataPosition cell = play.World().GetBlockDataPosition(UPPER, place);
      const BlockData before = cell.BlockData();
      cell.SetBlock(BlockData(block, 0), true, false);
      // The last argument says whether the change was made here. It is the one thing that differs
      // between the two rounds.
      play.World().RiseOnBlockChanged(BlockChangedDataItem(cell, before, BlockData(block, 0)), true, !isFromElsewhere);
    }
    play.Tick(3);
    // For a change from elsewhere, pad and rail break here without a drop and the mushroom waits
    // for word from the other device. For a change of his own, all three are gone and one of each
    // lies there.
    const int lying = isFromElsewhere ? 0 : 1;
    for (const auto& [place, id] : {std::pair(pad, Lily_Pad), {mushroom, Red_Mushroom}, {rail, Rail}}) {
      EXPECT_EQ(play.Id(place), isFromElsewhere && id == Red_Mushroom ? id : Air) << ToString(id);
      EXPECT_EQ(Lying(play, id), lying) << ToString(id);
    }
  }
}

}  // namespace
}  // namespace Qel::Quarvo
