/*
 * Gives a player an item, taps a point in a small test world, then reads the cells back to see
 * what was built, which way it is joined and what was spent. Lists of cases share one world, so
 * each round has to clear the cells it used, and the backpack too where later counts depend on it.
 * A block's centre lies on whole coordinates and its faces 0.5 away, which is why many taps are
 * offset by about half a block. The first test instead compares the text of a whole table of
 * placements with a stored one.
 */
#include <gtest/gtest.h>

#include "benchmarks/PlacingTable.h"
#include "blocks/Is.h"
#include "entities/Entity.h"
#include "entities/drops/DropableItem.h"
#include "helpers/values/Conversions.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/ports/IControllable.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/PanelOptions.h"
#include "tests/support/Golden.h"
#include "tests/support/game/RoughHand.h"
#include "tests/support/game/TestPlay.h"

namespace Qel::Quarvo {
namespace {

TEST(Placing, EveryBlockStandsAsWrittenDown) {
  TestPlay play({.GameType = KitloCore::GameType::Creative});
  PlacingTable table(TestPlay::START + Vector3i(0, 6, 8), play.Services());
  while (table.Next()) play.Tick(2);
  Testing::ExpectGolden(table.Text(), "building/Placing.txt");
}

TEST(Placing, BedsAndDoorsTellWhenTheyFindNoRoom) {
  TestPlay play;
  play.EndTasks();
  play.Stand(TestPlay::START);
  const Vector3i ahead = TestPlay::START + Vector3i(0, 0, 2);
  const std::string needs = play.Services().LocalizationController()->GetDescription(UIElement::NeedsTwoFreeBlocks);
  struct Case {
    const char* Name;
    ItemId Id;
    // A zero Obstacle means there is none; the loop tests for exactly that value before it sets or
    // clears anything.
    Vector3i Place, Obstacle;
    bool IsBuilt;
    ItemId Kind = ItemId::Stone;  // of the obstacle
  };
  const Vector3i behind = ahead + Vector3i(0, 0, 1), above = ahead + Vector3i(0, 1, 0);
  // The bed with room has to come last: nothing takes it away again, so a later case at the same
  // place would find it there.
  const Case cases[] = {{"a bed against a wall", ItemId::Bed, ahead, behind, false},
                        {"a bed where he stands", ItemId::Bed, TestPlay::START, {}, false},
                        {"a door below a ceiling", ItemId::Wooden_door, ahead, above, false},
                        {"a door where he stands", ItemId::Iron_Door, TestPlay::START, {}, false},
                        {"a stone where he stands", ItemId::Stone, TestPlay::START, {}, false},
                        {"a bed over a standing sign", ItemId::Bed, ahead, behind, false, ItemId::Standing_Sign},
                        {"a bed over a sign on a wall", ItemId::Bed, ahead, behind, false, ItemId::Wall_Sign},
                        {"a bed over a frame", ItemId::Bed, ahead, behind, false, ItemId::Item_Frame},
                        {"a door over a standing sign", ItemId::Iron_Door, ahead, above, false, ItemId::Standing_Sign},
                        {"a door over a sign on a wall", ItemId::Wooden_door, ahead, above, false, ItemId::Wall_Sign},
                        {"a door over a frame", ItemId::Wooden_door, ahead, above, false, ItemId::Item_Frame},
                        {"a bed with room", ItemId::Bed, ahead, {}, true}};
  for (const Case& c : cases) {
    if (c.Obstacle != Vector3i()) play.Set(c.Obstacle, c.Kind);
    play.Screens.clear();
    play.Give(c.Id);
    // Refused items stay in the backpack and pile up over the cases, so the count is compared with
    // the one just before the tap, not with a fixed number.
    const int had = play.Carries(c.Id);
    play.Tap(c.Place - Vector3i(0, 1, 0));
    EXPECT_EQ(play.Id(c.Place), c.IsBuilt ? c.Id : ItemId::Air) << c.Name;
    const auto told = play.Screens.empty() ? nullptr : As<AlertPanelOptions>(play.Screens.back().Options);
    // Beds and doors that are refused must show the message about two free blocks. The stone is
    // refused without it, and the bed that fits must not show it either.
    EXPECT_EQ(told && told->Message == needs, !c.IsBuilt && c.Id != ItemId::Stone) << c.Name;
    EXPECT_EQ(play.Carries(c.Id), had - c.IsBuilt) << c.Name;
    if (c.Obstacle == Vector3i()) continue;
    EXPECT_EQ(play.Id(c.Obstacle), c.Kind) << c.Name;
    play.Set(c.Obstacle, ItemId::Air);
  }
  // The bed from the last case still stands at this place. Sneaking, he taps it with another bed
  // in hand, and that attempt has to fail without an alert.
  play.Screens.clear();
  play.Give(ItemId::Bed);
  play.Player().EnableSneaking(true);
  play.Tap(ahead);
  EXPECT_FALSE(play.HasShown(PanelType::AlertPanel)) << "a held button tries the next bed against the one just built";
}

// The side of a tuft is no wall.
TEST(Placing, WhatTakesThePlaceOfGrassStandsOnTheGround) {
  using enum ItemId;
  TestPlay play;
  play.EndTasks();
  play.Stand(TestPlay::START);
  const Vector3i tuft = TestPlay::START + Vector3i(0, 0, 3), behind = tuft + Vector3i(0, 0, 1);
  const BlockData grass(Shrub, 1), dryGrass(Shrub, 4), highGrass(Sunflower, 2);
  // Each pair is the plant in the tapped cell and the block behind it. Stone is the one backing
  // here that can carry something on its side.
  const std::pair<BlockData, BlockData> places[] = {
      {dryGrass, BlockData()}, {grass, grass}, {highGrass, BlockData(Flower, 0)}, {grass, BlockData(Stone, 0)}};
  for (const ItemId id : {Stone_Pressure_Plate, Torch, Lantern, Lever, Stone_Button, Redstone_Repeater_inactive,
                          Stone_Slab, Oak_Wood_Stairs})
    for (const auto& [plant, back] : places) {
      play.Set(tuft, plant);
      play.Set(behind, back);
      play.Give(id);
      play.Tap(tuft);
      const BlockData built = play.At(tuft);
      const std::string name = ToString(id) + " before " + ToString(back.ItemId());
      // Torch, lever and button hang on the stone behind the plant, so they point North. A lever
      // before a flower, or a slab before stone, must not.
      const bool hangs = back.ItemId() == Stone && (Is::Torch(id) || Is::Button(id) || id == Lever);
      EXPECT_EQ(built.ItemId(), id) << name;
      EXPECT_EQ(built.OverlayDirection() == Direction::North, hangs) << name;
      EXPECT_FALSE(Is::UpsideDown(built) || (Is::Slab(id) && Is::SlabUpsideDown(built))) << name;
      play.Fill(tuft, behind, BlockData());
    }
}

// On the way to the ground the look meets the thin edge of the wire behind the gap.
TEST(Placing, TheEdgeOfWhatStopsNobodyIsNoWall) {
  using enum ItemId;
  TestPlay play;
  play.EndTasks();
  play.Stand(TestPlay::START);
  const Vector3i gap = TestPlay::START + Vector3i(0, 0, 3), behind = gap + Vector3i(0, 0, 1);
  // This point lies on the border between the two cells, 0.05 above their bottom: low enough to
  // meet wire or rail, and on a full stone it meets the side.
  const Engine::Vec3 edge(gap.x, float(gap.y) - 0.45f, float(gap.z) + 0.5f);
  const BlockData wire = BlockData(Redstone, 0).WithHeight(1), rail = BlockData(Rail, 0).WithHeight(1);
  for (const ItemId id : {Redstone_Repeater_inactive, Redstone_Comparator, Lever, Torch, Hopper, Stone_Slab})
    for (const BlockData back : {wire, rail, BlockData(Stone, 0)}) {
      const std::string name = ToString(id) + " before " + ToString(back.ItemId());
      const bool isWall = back.ItemId() == Stone;
      play.Set(behind, back);
      play.Give(id);
      play.Tap(edge);
      const BlockData built = play.At(gap);
      // A repeater or comparator aimed at the side of stone finds no ground there and is not
      // built. Before wire or rail the same tap sets it on the floor of the gap.
      const bool needsGround = id == Redstone_Repeater_inactive || id == Redstone_Comparator;
      EXPECT_EQ(built.ItemId(), needsGround && isWall ? Air : id) << name;
      // A hopper keeps the side it leads to in its face, the others keep theirs in the overlay.
      const Direction joined = id == Hopper ? built.FaceDirection() : built.OverlayDirection();
      EXPECT_EQ(joined == Direction::North, isWall && (id == Hopper || id == Lever || id == Torch)) << name;
      EXPECT_EQ(play.Id(behind), back.ItemId()) << name;
      play.Fill(gap, behind, BlockData());
    }
  play.Set(behind, Portal);
  play.Give(Lava_Bucket);
  play.Tap(edge);
  EXPECT_EQ(play.Id(gap), Air) << "a portal is not put out";
  EXPECT_EQ(play.Id(behind), Portal);
}

TEST(Placing, AHopperInThePlaceOfGrassLeadsIntoWhatStandsBehind) {
  using enum ItemId;
  TestPlay play;
  play.EndTasks();
  play.Stand(TestPlay::START);
  const Vector3i tuft = TestPlay::START + Vector3i(0, 0, 3), behind = tuft + Vector3i(0, 0, 1);
  for (const ItemId back : {Chest, Hopper, Brewing_stand, Stone, Air, Flower}) {
    play.Set(tuft, Shrub, 1);
    play.Set(behind, back);
    play.Give(Hopper);
    play.Tap(tuft);
    ASSERT_EQ(play.Id(tuft), Hopper) << ToString(back);
    // A flower counts like air here: the hopper then points down instead of into the cell behind.
    const bool isSolid = back != Air && back != Flower;
    EXPECT_EQ(play.At(tuft).FaceDirection(), isSolid ? Direction::North : Direction::Down) << ToString(back);
    play.Fill(tuft, behind, BlockData());
  }
}

TEST(Placing, HeKeepsOutOfHisCellOnlyWhatHeWouldBumpInto) {
  using enum ItemId;
  TestPlay play;
  play.EndTasks();
  const Vector3i feet = TestPlay::START, head = feet + Vector3i::Up;
  play.Fill(feet - Vector3i(1, 0, 1), head + Vector3i(1, 1, 1), BlockData(Stone, 0));  // a shaft as wide as he
  // The hollow is one cell wide and three high, so both the cell of his feet and that of his head
  // have walls around them.
  play.Fill(feet, head + Vector3i::Up, BlockData());
  play.Stand(feet);
  const std::pair<ItemId, bool> things[] = {{Ladder, true},       {Torch, true},         {Lever, true},
                                            {Stone_Button, true}, {Item_Frame, true},    {Stone, false},
                                            {Chest, false},       {Water_Bucket, false}, {Lava_Bucket, false}};
  for (const auto& [id, stands] : things)
    for (const Vector3i cell : {feet, head}) {
      play.Give(id);
      play.Tap(Engine::Vec3(cell.x, cell.y, float(cell.z) + 0.5f));  // at the wall before him
      EXPECT_EQ(play.Id(cell), stands ? id : Air) << ToString(id);
      // What is refused must stay in his hands, a full bucket included. Clearing the backpack
      // afterwards makes the next count start from zero.
      EXPECT_EQ(play.Carries(id), stands ? 0 : 1) << ToString(id);
      play.Player().Backpack()->Clear(false);
      play.Set(cell, Air);
    }
}

TEST(Placing, SoDoAnimals) {
  using enum ItemId;
  TestPlay play;
  play.EndTasks();
  play.Stand(TestPlay::START);
  const Vector3i cell = TestPlay::START + Vector3i(0, 0, 2), wall = cell + Vector3i::Forward;
  play.Set(wall, Stone);
  Entity* hen = play.Spawn(EntityId::Chicken, cell);
  ASSERT_TRUE(hen);
  const std::pair<ItemId, bool> things[] = {{Torch, true}, {Lever, true},  {Ladder, true},
                                            {Rail, true},  {Stone, false}, {Water_Bucket, false}};
  for (const auto& [id, stands] : things) {
    // The hen goes back into the cell before each tap, so every item is tried against an animal
    // that really stands there.
    hen->SetPosition(ToV3(cell));
    play.Give(id);
    play.Tap(Engine::Vec3(wall.x, float(wall.y) + 0.45f, float(wall.z) - 0.5f));  // over its back
    EXPECT_EQ(play.Id(cell), stands ? id : Air) << ToString(id);
    play.Player().Backpack()->Clear(false);
    play.Set(cell, Air);
  }
}

// Up an open wall, and out of a shaft as wide as he. He looks at the next rung, straight ahead or up: its place is
// below his eyes. Sometimes he has set the third one from afar.
TEST(Placing, ALadderGrowsUnderWhoeverHangsOnIt) {
  constexpr int TRIES = 20;
  constexpr Vector3i FOOT = TestPlay::START;
  // A back at FOOT.z + 1 leaves only the wall before him, ten high. A back at FOOT.z - 3 puts
  // stone on all sides of the column, eight high. Both are climbed at 20 and at 60 pictures a
  // second.
  for (const int pictures : {20, 60})
    for (const auto& [height, back] : {std::pair(10, FOOT.z + 1), std::pair(8, FOOT.z - 3)}) {
      TestPlay play({.Pictures = pictures});
      play.EndTasks();
      const int top = FOOT.y + height;
      int arrived = 0;
      for (int i = 0; i < TRIES; ++i) {
        play.Fill({FOOT.x - 4, FOOT.y, back}, {FOOT.x + 4, top - 1, FOOT.z + 6}, BlockData(ItemId::Stone, 0));
        play.Fill(FOOT, {FOOT.x, top, FOOT.z}, BlockData());
        play.Stand(FOOT);
        // In odd tries the third rung is there beforehand. Once the first two are set, the count
        // of rungs jumps from 2 to 3.
        if (i % 2) play.Set(FOOT + Vector3i(0, 2, 0), BlockData(ItemId::Ladder, 0).WithOverlay(Direction::North));
        play.Give(ItemId::Ladder, height);
        RoughHand hand(play, i);
        const Engine::Vec3 ahead(FOOT.x, top, 100);
        // His position is that of the cell he stands in, so on top of the wall it equals top; 0.1
        // is left as slack.
        const auto isOut = [&] { return play.Player().TrPosition().y > float(top) - 0.1f; };
        // Here rung is the number of unbroken rungs from the foot. Twice as many presses as rungs
        // are allowed, so some may miss, but a ladder that stops growing ends the loop.
        for (int rung = 0, press = 0; press < 2 * height && rung < height && !isOut(); ++press) {
          const Engine::Vec3 body = play.Player().TrPosition();
          // The first rung, and each rung in every fourth try, is aimed at by its own height.
          // Other tries aim at a fixed height above his position: 1.2, 1.3 or 1.4 for i % 4 of 1,
          // 2 and 3.
          const float up = rung == 0 || i % 4 == 0 ? float(FOOT.y + rung) - body.y : 1.1f + 0.1f * float(i % 4);
          play.Tap(hand.Beside({body.x, body.y + up, FOOT.z + 0.5f}));
          while (rung < height && play.Id(FOOT + Vector3i(0, rung, 0)) == ItemId::Ladder) ++rung;
          hand.Hold(HeldKeys::W, ahead, 1, isOut);
        }
        arrived += hand.Hold(HeldKeys::W, ahead, 5, isOut);
        // Odd tries need one ladder less than he was given; the rest must not carry over into the
        // next try.
        play.Player().Backpack()->Clear(false);
      }
      EXPECT_EQ(arrived, TRIES) << height << " rungs at " << pictures << " pictures a second";
    }
}

// The next slab ends at his soles, whichever way he goes; a whole block would reach into his legs.
TEST(Placing, ABridgeOfLowerSlabsGrowsFromAbove) {
  TestPlay play;
  play.EndTasks();
  constexpr Vector3i BEGIN{8, 12, 8};
  play.Set(BEGIN, BlockData(ItemId::Stone_Slab, 0).WithHeight(7));
  // Sneaking keeps him from walking off the end while he is moved forward again and again below.
  play.Player().EnableSneaking(true);
  for (const Vector3i& ahead : Vector3i::Directions4) {
    play.Stand(BEGIN + Vector3i::Up);
    for (int i = 0; i < 10; ++i) {
      const Vector3i last = BEGIN + ahead * i, next = last + ahead;
      const Engine::Vec3 way(ahead.x, 0, ahead.z), edge = Engine::Vec3(last.x, last.y, last.z) + way * 0.5f;
      for (int steps = 0; steps < 40; ++steps) {  // to the edge
        play.Player().Controls()->Move({0, 1});
        play.Aim(edge + way * 5.0f + Engine::Vec3(0, 1.6f, 0));
      }
      // Stone comes first, while the cell is still empty. It would end 0.5 above his soles and is
      // refused; the slab ends level with them and stays, to carry the next step.
      for (const ItemId id : {ItemId::Stone, ItemId::Stone_Slab}) {
        play.Give(id);
        // The slab fills the lower half of its cell, so 0.3 below the centre is on its outer side.
        play.Tap(edge - Engine::Vec3(0, 0.3f, 0));
        EXPECT_EQ(play.Id(next), id == ItemId::Stone ? ItemId::Air : id) << next.ToString();
      }
      // His position is half a block above his soles, and the soles are at the centre height of
      // the slab's cell. Any other value means he fell or climbed.
      EXPECT_FLOAT_EQ(play.Player().TrPosition().y, float(BEGIN.y) + 0.5f);
    }
  }
}

TEST(Placing, CropsFallWhereSomethingIsBuilt) {
  TestPlay play;
  play.EndTasks();
  play.Stand(TestPlay::START);
  const Vector3i bed = TestPlay::START + Vector3i(0, 0, 3);
  // The sand goes in before the wart, so that the wart has its ground from the start.
  play.Set(bed - Vector3i(0, 1, 0), ItemId::Soul_Sand_Block);
  play.Set(bed, ItemId::Nether_Wart);
  play.Give(ItemId::Cobblestone);
  play.Tap(Engine::Vec3(bed.x, bed.y - 0.4f, bed.z));
  ASSERT_EQ(play.Id(bed), ItemId::Cobblestone);
  const auto& lying = play.Services().DropManager()->Items();
  // Exactly one drop may lie there: the wart must neither vanish under the stone nor fall twice.
  // The assertion also guards the call of front below.
  ASSERT_EQ(lying.size(), 1);
  EXPECT_EQ(lying.front()->ItemId, ItemId::Nether_Wart_Item);
}

}  // namespace
}  // namespace Qel::Quarvo
