// What breaks, falls out of things or is thrown lies in the world until somebody takes it.
#include <gtest/gtest.h>

#include <algorithm>
#include <limits>
#include <optional>

#include "engine/base/Random.h"
#include "engine/platform/Screen.h"
#include "entities/drops/DropableItem.h"
#include "entities/drops/ItemHelper.h"
#include "entities/projectiles/BaseProjectile.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/VectorExtension.h"
#include "input/body/PlayerMob.h"
#include "items/CrossbowHelper.h"
#include "items/Hotbar.h"
#include "items/ItemSet.h"
#include "mechanics/stations/Campfire.h"
#include "persistence/columns/ColumnRecords.h"
#include "render/objects/Shadow.h"
#include "shell/ILocalizationController.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/IDropManager.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/game/TestPlay.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"
#include "world/records/DataMapper.h"

namespace Qel::Quarvo {
namespace {

// Runs scenes in a TestPlay world: a test puts stacks into it through the drop manager or a
// helper, lets ticks pass and then compares what lies there with what the player carries. Landing,
// joining and collecting take ticks, so the waits between the steps are part of the scenes. Later
// tests unload, save, crash or come back in the middle and expect the same stacks again, and two
// check only the conversion to and from mini-game items. The last one mixes these acts and keeps a
// running total that must balance after each step.
constexpr auto UPPER = DimensionType::Upper;
constexpr Vector3i FAR = TestPlay::START + Vector3i(6, 0, 0);

// Adds up stack counts rather than entries, so the result is the same whether equal stacks have
// joined or still lie apart. Tests that care about joining look at Items().size() as well.
int Lying(TestPlay& play, ItemId id) {
  int count = 0;
  for (const auto& item : play.Services().DropManager()->Items())
    if (item->ItemId == id) count += item->StackCount();
  return count;
}

// Works on a clone because it writes the count into the item, and callers may go on to hand it to
// the world.
ItemPtr Stack(ItemId id, int count) {
  const ItemPtr item = ItemSet::GetItemClone(id, 0);
  item->SetStackCount(count);
  return item;
}

TEST(Drops, ADugBlockIsCollectedByWhoeverComesNear) {
  TestPlay play;
  play.Set(FAR, ItemId::Wood);
  play.Services().GeneralBuildManager()->Dig(UPPER, FAR, &play.Player(), false);
  EXPECT_EQ(play.Id(FAR), ItemId::Air);
  EXPECT_EQ(Lying(play, ItemId::Wood), 1);
  // The player has not moved yet, so this wait shows that six blocks are beyond his reach. Other
  // tests rely on it when they leave things at FAR and expect them to stay.
  play.Tick(60);
  EXPECT_EQ(Lying(play, ItemId::Wood), 1) << "too far to be collected";
  // One block beside the drop, not on it: the thing has to come to him.
  play.Stand(FAR + Vector3i(1, 0, 0));
  play.TickUntil([&] { return play.Carries(ItemId::Wood) == 1; }, 100);
  EXPECT_EQ(Lying(play, ItemId::Wood), 0);
}

TEST(Drops, TheShadowOfAThrownThingLiesOnTheGround) {
  TestPlay play;
  // The temporary made by Stack lives until the end of this statement, so the dereferenced item is
  // valid only during the call.
  Helper::ThrowAway(play.Player(), *Stack(ItemId::Bread, 1), play.Services());
  const auto& item = play.Services().DropManager()->Items().front();
  float highest = 0;
  for (int i = 0; i < 40; ++i) {
    play.Tick();
    ASSERT_EQ(Shadow::ActiveItems.size(), 1u);
    const std::optional<Engine::Vec3> place = Shadow::ActiveItems.front()->Position();
    ASSERT_TRUE(place);
    // Cells are centred on whole coordinates, so half a block above GROUND is the upper face of
    // the ground. The shadow must stay there in each tick of the flight, not only after the
    // landing.
    EXPECT_NEAR(place->y, TestPlay::GROUND + 0.5f, 0.02f);
    highest = std::max(highest, item->ItemPosition.y);
  }
  // Without this the shadow check would also pass for a thing that never left the ground.
  EXPECT_GT(highest, TestPlay::GROUND + 1.5f) << "it flew";
}

TEST(Drops, LieOnWhatIsDrawn) {
  struct Case {
    const char* Name;
    BlockData Floor;
    float Top;  // above the floor of its cell
  };
  const BlockData stairs = BlockData(ItemId::Stone_Stairs, 0).WithFace(Direction::South).WithAdditional(0x83);
  const Case cases[] = {{"a slab", BlockData(ItemId::Stone_Slab, 0).WithHeight(7), 0.5f},
                        {"an upper slab", BlockData(ItemId::Stone_Slab, 0).WithHeight(7).WithAdditional(1), 1},
                        {"a shut trapdoor in the floor", BlockData(ItemId::Wooden_Trapdoor, 0).WithHeight(2), 1},
                        {"snow", BlockData(ItemId::Snow, 0).WithHeight(4).WithAdditional(2), 5 / 16.0f},
                        {"deep snow", BlockData(ItemId::Snow, 0).WithHeight(10).WithAdditional(5), 11 / 16.0f},
                        {"the lower half of stairs", stairs, 0.5f}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.Name);
    TestPlay play;
    // Five by five cells, so a thing that drifts a little while falling still lands on the same
    // kind of floor.
    play.Fill(FAR - Vector3i(2, 0, 2), FAR + Vector3i(2, 0, 2), c.Floor);
    play.Tick(2);
    // A quarter of a block off the middle in z, which on the stairs brings it down on the lower
    // half, with its top at 0.5, instead of the step.
    play.Services().DropManager()->Drop(UPPER, ToV3(FAR) + Engine::Vec3(0, 2, -0.25f), Stack(ItemId::Bread, 1),
                                        DropType::Fall, {}, false, Engine::UP);
    // The first pass checks the thing as it fell, the second the same thing after coming back. The
    // order matters, since the second pass needs what the first left lying.
    for (const bool isBack : {false, true}) {
      if (isBack) play.ComeBack();
      play.Tick(60);
      ASSERT_EQ(Shadow::ActiveItems.size(), 1u);
      const std::optional<Engine::Vec3> shadow = Shadow::ActiveItems.front()->Position();
      ASSERT_TRUE(shadow);
      // FAR.y - 0.5 is the floor of the cell. A slab with Top 0.5 puts the shadow at FAR.y, and
      // snow with Top 5/16 puts it at FAR.y - 0.1875.
      EXPECT_NEAR(shadow->y, float(FAR.y) - 0.5f + c.Top, 0.02f) << isBack;
    }
  }
}

TEST(Drops, EqualStacksJoin) {
  TestPlay play;
  for (int i = 0; i < 3; ++i) {
    play.Services().DropManager()->DropItem(UPPER, FAR, Stack(ItemId::Cobblestone, 2));
    // Lets each stack come to rest before the next one falls, so the later ones meet a stack that
    // already lies there.
    play.Tick(60);
  }
  EXPECT_EQ(Lying(play, ItemId::Cobblestone), 6);
  // The sum of 6 shows that nothing was lost. The single entry shows that the three stacks of 2
  // really became one.
  EXPECT_EQ(play.Services().DropManager()->Items().size(), 1u);
}

TEST(Drops, FoodFromACampfireLandsBesideIt) {
  TestPlay play;
  play.Set(FAR, ItemId::Campfire);
  ITileEntityManager& stations = *play.Services().TileEntityManager();
  // The station is registered by hand beside the placed block, before GetCampfire looks it up at
  // this place.
  stations.RegisterTileEntity(UPPER, ItemId::Campfire, FAR, "");
  bool isHandled = false;
  for (int i = 0; i < Campfire::MAX_COOKING_CAPACITY; ++i)
    stations.GetCampfire(UPPER, FAR)->Use(*Stack(ItemId::Raw_Beef, 1), isHandled);
  // The cooking time itself, and then 60 ticks for the food to fly out and land.
  play.Tick(Campfire::COOKING_TIME + 60);
  int count = 0;
  for (const auto& item : play.Services().DropManager()->Items()) {
    count += item->StackCount();
    // Compares squares, so the limit is three blocks from the middle of the campfire.
    EXPECT_LT(Engine::SquaredLength(item->ItemPosition - ToV3(FAR)), 3 * 3);
  }
  EXPECT_EQ(count, Campfire::MAX_COOKING_CAPACITY);
}

TEST(Drops, AHopperTakesThingsFromBetweenExperience) {
  for (const ItemId cover : {ItemId::Air, ItemId::Stone_Slab}) {
    TestPlay play;
    play.Set(FAR, BlockData(ItemId::Hopper, 0).WithFace(KitloCore::Direction::Down));
    play.Services().TileEntityManager()->RegisterTileEntity(UPPER, ItemId::Hopper, FAR, "");
    play.Set(FAR + Vector3i(0, 1, 0), cover);
    // The orb is dropped first and stays. A hopper that gave up at the first thing it cannot take
    // would leave the cobblestone lying too.
    for (ItemId id : {ItemId::XpOrb, ItemId::Cobblestone})
      play.Services().DropManager()->Drop(UPPER, ToV3(FAR + Vector3i(0, 2, 0)), Stack(id, 1), DropType::InstantPlace);
    play.Tick(100);
    EXPECT_EQ(Lying(play, ItemId::XpOrb), 1);
    EXPECT_EQ(Lying(play, ItemId::Cobblestone), 0) << ToString(cover);
  }
}

TEST(Drops, WhatMayNotBeKeptJoinsNoRealStack) {
  TestPlay play;
  IDropManager& drops = *play.Services().DropManager();
  drops.DropItem(UPPER, FAR, Stack(ItemId::Arrow, 1));
  play.Tick(60);
  // Marks the arrow that already lies there. The next one is equal in id and count, so this flag
  // alone has to keep the two apart.
  drops.Items().at(0)->CanBeAddedToInventory = false;
  drops.DropItem(UPPER, FAR, Stack(ItemId::Arrow, 1));
  play.Tick(60);
  EXPECT_EQ(drops.Items().size(), 2u);
}

TEST(Drops, WhatIsThrownAtHisOwnFeetStaysUntilHeWalks) {
  TestPlay play;
  // The direction points straight down, so the throw ends where he stands.
  play.Services().DropManager()->Drop(UPPER, Engine::Vec3(8, TestPlay::GROUND + 2, 8), Stack(ItemId::Cobblestone, 3),
                                      DropType::Throw, {}, false, {0, -1, 0});
  play.Tick(60);
  // He is within reach all this time and still must not collect it. One step aside, below, is
  // enough to change that.
  EXPECT_EQ(Lying(play, ItemId::Cobblestone), 3);
  play.Stand(TestPlay::START + Vector3i(1, 0, 0));
  play.TickUntil([&] { return play.Carries(ItemId::Cobblestone) == 3; }, 100);
}

// While a friend is in another dimension, the host has land of both.
TEST(Drops, WhatLiesInAnotherDimensionStaysThere) {
  TestPlay play;
  play.Services().DropManager()->DropItem(UPPER, FAR, Stack(ItemId::Cobblestone, 1));
  play.Tick(60);
  for (const DimensionType own : {DimensionType::Nether, UPPER}) {
    play.Player().PlayerMob()->SetDimension(own);
    // The place asked about is that of the thing itself, so distance cannot be the reason for a
    // refusal. Only the player's dimension differs between the two passes.
    EXPECT_EQ(play.Services().DropManager()->Items().at(0)->CheckIfCanPickup(play.Player(), ToV3(FAR)), own == UPPER);
  }
}

TEST(Drops, WhatFindsNoRoomOnArrivalFallsToTheGround) {
  TestPlay play;
  // Swords do not share a slot, so each one added below takes one, until a single slot is left.
  ItemsHolder<Item>& backpack = *play.Player().Backpack();
  while (backpack.FreeSlots() > 1) backpack.Add(Stack(ItemId::Iron_Sword, 1), 1, false);
  play.Stand(TestPlay::START + Vector3i(0, 2, 0));        // the player falls past them
  for (ItemId id : {ItemId::Cobblestone, ItemId::Apple})  // both fly to the last free slot
    play.Services().DropManager()->DropItem(UPPER, TestPlay::START + Vector3i(1, 0, 0), Stack(id, 1));
  play.Tick(100);
  // Either of the two may arrive first, so the test fixes only that exactly one was taken.
  ASSERT_EQ(play.Carries(ItemId::Cobblestone) + play.Carries(ItemId::Apple), 1);
  ASSERT_EQ(play.Services().DropManager()->Items().size(), 1u);
  // The loser has to lie in the cell on the ground. If it stayed where it met the player, it would
  // hang in the air, as he started two blocks up.
  EXPECT_EQ(RoundToV3i(play.Services().DropManager()->Items()[0]->ItemPosition).y, TestPlay::START.y);
}

TEST(Drops, WhatHeIsGivenFillsHisLastStackAndTheRestFalls) {
  TestPlay play;
  ItemsHolder<Item>& backpack = *play.Player().Backpack();
  // Goes in before the swords, so that the only room left in the full backpack is the 4 missing
  // from this stack: 60 + 10 gives 64 carried and 6 on the ground.
  backpack.Add(Stack(ItemId::Cobblestone, 60), 60, false);
  while (backpack.FreeSlots() > 0) backpack.Add(Stack(ItemId::Iron_Sword, 1), 1, false);
  Helper::TakeItemToBackpack(play.Player(), Stack(ItemId::Cobblestone, 10), play.Services());
  EXPECT_EQ(play.Carries(ItemId::Cobblestone), 64);
  EXPECT_EQ(Lying(play, ItemId::Cobblestone), 6);
}

TEST(Drops, HeIsToldWhereLiesWhatFoundNoRoomButNotWhatHeThrowsAway) {
  TestPlay play;
  play.Give(ItemId::Bread, 2);
  Helper::TakeItemToBackpack(play.Player(), Stack(ItemId::Bread, 2), play.Services());
  Helper::ThrowAway(play.Player(), *Stack(ItemId::Bread, 1), play.Services());
  // Must be asked before the backpack is filled, because the next item given is meant to show the
  // panel.
  EXPECT_FALSE(play.HasShown(PanelType::AlertPanel));
  while (play.Player().Backpack()->FreeSlots() > 0) play.Give(ItemId::Iron_Sword);
  Helper::TakeItemToBackpack(play.Player(), Stack(ItemId::Milk_Bucket, 1), play.Services());
  ASSERT_TRUE(play.HasShown(PanelType::AlertPanel));
  EXPECT_EQ(As<AlertPanelOptions>(play.Screens.back().Options)->Message,
            play.Services().LocalizationController()->GetDescription(UIElement::ProductLiesInFront));
}

TEST(Drops, NearLavaOnlyWhatHeThrowsAwayBurns) {
  constexpr Vector3i SHORE = TestPlay::START - Vector3i::Up;
  const BlockData slab = BlockData(ItemId::Stone_Slab, 0).WithHeight(7);
  const BlockData trapdoor = BlockData(ItemId::Wooden_Trapdoor, 0).WithHeight(2).WithAdditional(2);
  for (const BlockData ground : {BlockData(ItemId::Stone, 0), slab, trapdoor})
    for (const float lean : {0.0f, 0.7f}) {  // over the edge, with his middle above the lava
      SCOPED_TRACE(ToString(ground.ItemId()) + " " + std::to_string(lean));
      TestPlay play;
      play.Fill(SHORE - Vector3i(7, 0, 7), SHORE + Vector3i(7, 0, 7), BlockData());
      // Both corners come out one below SHORE (minus 1 and plus -1), so this is a single layer of
      // lava. The block set next stands alone above it.
      play.Fill(SHORE - Vector3i(7, 1, 7), SHORE + Vector3i(7, -1, 7), BlockData(ItemId::Flowing_Lava, 0));
      play.Set(SHORE, ground);
      play.Stand(TestPlay::START);
      play.Player().PlayerMob()->SetPosition(play.Player().TrPosition() + Engine::Vec3(0, 0, lean));
      play.Tick(5);
      while (play.Player().Backpack()->FreeSlots() > 0) play.Give(ItemId::Iron_Sword);
      // With no free slot the bucket is dropped for him. He did not choose that, so it must land
      // where it survives.
      Helper::TakeItemToBackpack(play.Player(), Stack(ItemId::Water_Bucket, 1), play.Services());
      play.Tick(100);
      EXPECT_EQ(Lying(play, ItemId::Water_Bucket), 1);
      play.Player().Hotbar()->ThrowOutFromSlot(play.Player().Hotbar()->SelectedSlot(), 1);
      play.Tick(100);
      // Thrown on purpose from the same spot, the sword gets no such help and ends in the lava.
      EXPECT_EQ(Lying(play, ItemId::Iron_Sword), 0);
    }
}

TEST(Drops, WhatLiesInTheWorldIsFoundAgain) {
  for (const char* way : {"leaving", "a crash after a save", "an unloaded column"}) {
    SCOPED_TRACE(way);
    TestPlay play;
    play.Services().DropManager()->DropItem(UPPER, FAR, Stack(ItemId::Cobblestone, 5));
    play.Tick(60);
    // The way is a plain character pointer. Comparing with a std::string compares the text instead
    // of the addresses.
    if (way == std::string("leaving")) {
      play.ComeBack();
    } else if (way == std::string("an unloaded column")) {
      play.Unload(FAR);
      // Things leave the manager together with their column, so the stack found after Load has
      // come back from storage.
      EXPECT_EQ(Lying(play, ItemId::Cobblestone), 0);
      play.Load();
    } else {
      // The save has to come first: the crash gives no other chance to write the stack down.
      play.Save();
      play.Crash();
    }
    play.Tick(20);
    EXPECT_EQ(Lying(play, ItemId::Cobblestone), 5);
  }
}

TEST(Drops, WhatLiesInTheWorldComesBackAsItWas) {
  TestPlay play;
  const ItemPtr sword = ItemSet::GetItemClone(ItemId::Iron_Sword, 0);
  sword->ItemName = "Needle";
  sword->ItemProperties.Enchantment.Enchantments = {{2, EnchantmentType::Sharpness}};
  sword->ChangeDurability(-7);
  // Read before the drop, while the sword still belongs to the test, and later compared exactly,
  // so storing must not round it.
  const float durability = sword->ItemProperties.Durability();
  play.Services().DropManager()->DropItem(UPPER, FAR, sword);
  play.Tick(60);
  const int age = play.Services().DropManager()->Items().at(0)->Age;
  play.ComeBack();
  // Fetched anew, since coming back fills the list with items made from the records.
  const auto found = play.Services().DropManager()->Items().at(0);
  EXPECT_EQ(found->ItemName, "Needle");
  EXPECT_TRUE(found->ItemProperties.Enchantment.Contains(EnchantmentType::Sharpness));
  EXPECT_EQ(found->ItemProperties.Durability(), durability);
  // Ticks may pass on the way back, so a greater age is fine. Starting again from zero is not, or
  // things could outlive their age by being reloaded.
  EXPECT_GE(found->Age, age);
}

TEST(Drops, WhenItsGroundIsDugItFalls) {
  TestPlay play;
  play.Services().DropManager()->DropItem(UPPER, FAR, Stack(ItemId::Cobblestone, 1));
  play.Tick(60);
  const auto item = play.Services().DropManager()->Items().at(0);
  const float height = item->ItemPosition.y;
  // A resting thing has its position half a block above the surface, so rounding gives the cell it
  // lies in, and the one below is its ground.
  const Vector3i under = RoundToV3i(item->ItemPosition) + Vector3i::Down;
  play.Set(under, ItemId::Air);
  play.Tick(40);
  EXPECT_LT(item->ItemPosition.y, height - 0.5f);
}

// Slabs lie at even and odd heights: half a block above them rounds down to one and up from the other.
TEST(Drops, WhatLiesOnASlabFollowsItsChanges) {
  struct Case {
    const char* Name;
    BlockData Slab;
    // Where the thing rests before the change, measured from the middle of the cell. Its position
    // is half a block above the surface, which cancels the half block from floor to middle, so the
    // number equals the top of the block.
    float Top;
    ItemId Instead;
    // The same measure after the change: 0 when it has sunk to the floor of the emptied cell, 1
    // when a full block has lifted it.
    float Height;
  };
  const BlockData half = BlockData(ItemId::Stone_Slab, 0).WithHeight(7);
  const BlockData snow = BlockData(ItemId::Snow, 0).WithHeight(10).WithAdditional(5);
  // The second round repeats it all one block higher. With ties going to the even number, 4.5
  // rounds to 4 but 5.5 to 6, so one height alone would miss half of the cases.
  for (int raised = 0; raised < 2; ++raised)
    for (const Case& c :
         {Case{"dug away", half, 0.5f, ItemId::Air, 0}, Case{"a full block", half, 0.5f, ItemId::Stone, 1},
          Case{"a full block in deep snow", snow, 11 / 16.0f, ItemId::Stone, 1}}) {
      SCOPED_TRACE(c.Name + std::string(raised ? ", raised" : ""));
      TestPlay play;
      const Vector3i slab = FAR + Vector3i(0, raised, 0);
      // The whole patch of 11 by 11 is laid and later changed together, so the thing is affected
      // wherever on it it came to rest.
      for (int x = -5; x <= 5; ++x)
        for (int z = -5; z <= 5; ++z) {
          if (raised) play.Set(FAR + Vector3i(x, 0, z), ItemId::Stone);
          play.Set(slab + Vector3i(x, 0, z), c.Slab);
        }
      play.Tick();
      play.Services().DropManager()->DropItem(UPPER, slab + Vector3i::Up, Stack(ItemId::Cobblestone, 1));
      play.Tick(60);
      const auto item = play.Services().DropManager()->Items().at(0);
      // On a slab this is slab.y + 0.5, in deep snow slab.y + 0.6875.
      ASSERT_FLOAT_EQ(item->ItemPosition.y, float(slab.y) + c.Top);
      for (int x = -5; x <= 5; ++x)
        for (int z = -5; z <= 5; ++z) play.Set(slab + Vector3i(x, 0, z), c.Instead);
      play.Tick(60);
      EXPECT_NEAR(item->ItemPosition.y, float(slab.y) + c.Height, 0.01f);
    }
}

TEST(Drops, AnUnknownPotionOfAnotherDeviceIsNoItem) {
  KitloCore::MinigameItem record = Helper::ToMinigameItem(*ItemSet::GetItem(ItemId::Potion, PotionType::Healing));
  EXPECT_TRUE(Helper::ToItem(record));
  // The record was accepted just before, so only this unknown level can make the conversion fail.
  record.PotionLvl = 77;
  EXPECT_FALSE(Helper::ToItem(record));
}

TEST(Drops, ALoadedCrossbowOfAMiniGameHasItsArrow) {
  // Goes to a mini-game record and back. The arrow must be there afterwards, or the crossbow would
  // count as loaded with nothing to shoot.
  const ItemPtr crossbow = Helper::ToItem(Helper::ToMinigameItem(*ItemSet::GetItem(ItemId::Crossbow, 1)));
  EXPECT_TRUE(CrossbowHelper::GetProjectile(crossbow));
}

TEST(Drops, FireDestroysAndAgeEndsIt) {
  TestPlay play;
  for (const bool hasLand : {false, true}) {  // what falls where no land is waits for it
    // 10,000 blocks away there is no loaded land, so the thing cannot fall there and must not grow
    // old either.
    const Vector3i place = FAR + Vector3i(hasLand ? 0 : 10'000, 0, 0);
    play.Services().DropManager()->DropItem(UPPER, place, Stack(ItemId::Cobblestone, 1));
    play.Tick(60);
    // The one without land from the first round is still in the list, so the newest is taken from
    // the end.
    const auto item = play.Services().DropManager()->Items().back();
    // The first tick brings the age to MAX_AGE - 1 and it still lives. The two after it reach and
    // pass the limit.
    item->Age = DropableItem::MAX_AGE - 2;
    play.Tick(1);
    EXPECT_FALSE(item->IsDisposed());
    play.Tick(2);
    EXPECT_EQ(item->IsDisposed(), hasLand);
  }
}

TEST(Drops, ABrokenRecordHarmsNothing) {
  const float nan = std::numeric_limits<float>::quiet_NaN();
  struct Case {
    const char* Name;
    DroppedItemRecord Record;
    // What Load must answer. A bad place or way to drop is put right and the item kept, while an
    // item that cannot exist is refused.
    bool IsTaken;
  };
  const ItemData stone = DataMapper::Convert(Stack(ItemId::Cobblestone, 3));
  ItemData unknown = stone, none = stone;
  unknown.ItemId = ItemId(60000);
  none.StackCount = 0;
  // Stays alive to the end of the test, so it covers the loop in which the unknown id is loaded.
  const Testing::ExpectedLog log("Cant find item with id");
  const Case cases[] = {
      {"nowhere", {.ItemPosition = {nan, 5, nan}, .Item = stone}, true},
      {"outside its column", {.ItemPosition = {900, 5, -900}, .Item = stone}, true},
      {"below the world", {.ItemPosition = {8, -70, 8}, .Item = stone}, true},
      {"an unknown way to drop", {.ItemPosition = {8, 9, 8}, .DropType = DropType(77), .Item = stone}, true},
      {"what the catalogue lacks", {.ItemPosition = {8, 9, 8}, .Item = unknown}, false},
      {"nothing", {.ItemPosition = {8, 9, 8}, .Item = none}, false},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.Name);
    TestPlay play;
    // Far enough away that he does not collect the stones before they are counted.
    play.Stand(TestPlay::START + Vector3i(20, 0, 0));
    Chunk* column = play.World().GetChunk(UPPER, TestPlay::START);
    ASSERT_TRUE(column);
    EXPECT_EQ(play.Services().DropManager()->Load(*column, c.Record), c.IsTaken);
    play.Tick(60);
    ASSERT_EQ(Lying(play, ItemId::Cobblestone), c.IsTaken ? 3 : 0);
    if (!c.IsTaken) continue;
    const Engine::Vec3 place = play.Services().DropManager()->Items()[0]->ItemPosition;
    // A repaired place must lie within the column that owned the record, even when the record said
    // 900 or not a number.
    EXPECT_EQ(play.World().GetChunk(UPPER, RoundToV3i(place)), column);
    EXPECT_NEAR(place.y, float(TestPlay::START.y), 1);
  }
}

TEST(Drops, AWayEndsBeforeWallsAndOnTheGround) {
  struct Case {
    const char* Name;
    ItemId Block;
    // Rest is the expected answer. Vector3i::Down stands there for a way that ends at a cactus, as
    // it is no cell near the start.
    Vector3i Place, Rest;
  };
  // The way runs level, two blocks above FAR and five blocks along z. When it is free the thing
  // then falls those two blocks, but before a wall the answer stays at the height of the way.
  const Vector3i start = FAR + Vector3i(0, 2, 0), end = start + Vector3i(0, 0, 5);
  const Case cases[] = {
      {"free", ItemId::Air, end, end - Vector3i(0, 2, 0)},
      {"a wall", ItemId::Stone, start + Vector3i(0, 0, 3), start + Vector3i(0, 0, 2)},
      {"a cactus in the way", ItemId::Cactus, start + Vector3i(0, 0, 3), Vector3i::Down},
      {"a cactus below its end", ItemId::Cactus, end - Vector3i(0, 2, 0), Vector3i::Down},
  };
  TestPlay play;
  for (const Case& c : cases) {
    play.Set(c.Place, c.Block);
    EXPECT_EQ(Helper::GetDropPosition(play.World(), UPPER, ToV3(start), ToV3(end)), c.Rest) << c.Name;
    // The world is shared by all cases, so each has to clear its block before the next.
    play.Set(c.Place, ItemId::Air);
  }
  play.Set(end + Vector3i::Down, ItemId::Cactus);
  EXPECT_EQ(Helper::GetDropPosition(play.World(), UPPER, ToV3(end), ToV3(end)), end) << "it need not fall";
}

// Takes the player to the second dimension and back.
void Travel(TestPlay& play) {
  for (const DimensionType dimension : {DimensionType::Nether, UPPER}) {
    bool isThere = false;
    play.Player().TeleportToAnotherDimension(dimension, [&] { isThere = true; });
    // The callback writes to a local variable by reference, so this wait must not end before it
    // has run. Arrival alone is not enough: the world around the player must be built too.
    play.TickUntil([&] { return isThere && play.World().IsWorldBuilded(); });
  }
}

// Dropping, throwing, shooting, collecting, digging away the ground, saving, travelling and coming back, in a random
// order.
TEST(Drops, NothingIsLostOrDoubledInALongRun) {
  TestPlay play;
  // A fixed seed repeats the same run, so the act and step printed on failure can be reached
  // again.
  Engine::Random random(11);
  int stones = 0, arrows = 40;
  play.Give(ItemId::Arrow, arrows);
  play.Give(ItemId::Bow);
  const auto place = [&] { return TestPlay::START + Vector3i(random.Next(12) - 6, 0, random.Next(12) - 6); };
  // An arrow in the air neither lies nor is carried. Without this third place the arrow total
  // would fall short during each shot.
  const auto inFlight = [](ItemId id) {
    return int(std::ranges::count_if(BaseProjectile::InFlight, [id](const auto* one) { return one->ItemId == id; }));
  };
  for (int step = 0; step < 250; ++step) {
    const int act = random.Next(12);
    if (act < 4) {
      const int count = 1 + random.Next(30);
      play.Services().DropManager()->DropItem(UPPER, place(), Stack(ItemId::Cobblestone, count));
      stones += count;
    } else if (act < 6) {
      play.Stand(place(), float(random.Next(360)));
    } else if (act == 6) {
      const Engine::Vec2 middle(Engine::Screen::Size().Width / 2, Engine::Screen::Size().Height / 2);
      play.Player().HoldItem(middle, 0.5f);
      play.Player().ReleaseItem(middle, 0.5f + random.NextFloat());
    } else if (act == 7) {
      const Vector3i hole = place() + Vector3i::Down;
      // Digs a hole, or closes one dug earlier with glass, so the ground keeps changing under what
      // lies there without vanishing for good.
      play.Set(hole, play.Id(hole) == ItemId::Air ? ItemId::Glass : ItemId::Air);
    } else if (act == 8) {
      play.Unload(TestPlay::START);
      // Has to follow at once, because what lies in an unloaded column is not counted by the
      // checks below.
      play.Load();
    } else if (act == 9 && step % 4 == 0) {
      play.ComeBack();
    } else if (act == 10 && step % 4 == 0) {
      // Saved right before the crash. Otherwise the world would return to an older state while
      // stones already counts the newer drops.
      play.Save();
      play.Crash();
    } else if (act == 11 && step % 4 == 0) {
      Travel(play);
      play.Stand(TestPlay::START);  // the portal may be too far from arrows for their columns to be loaded
      play.Load();
    }
    // An uneven wait, so the next act also catches things that are still falling, flying or being
    // collected.
    play.Tick(1 + random.Next(12));
    ASSERT_EQ(Lying(play, ItemId::Cobblestone) + play.Carries(ItemId::Cobblestone), stones) << act << " in " << step;
    ASSERT_EQ(Lying(play, ItemId::Arrow) + play.Carries(ItemId::Arrow) + inFlight(ItemId::Arrow), arrows)
        << act << " in " << step;
  }
}

}  // namespace
}  // namespace Qel::Quarvo
