/*
 * Draws lines and boxes, either by taps in a build mode or by handing two points straight to a
 * builder, and checks what is built, replaced, refused and previewed. The first point is kept
 * until a second one completes the shape; a refused second point leaves the first in place. Shapes
 * take the block from the player's hand, and his place and look can decide how it faces, so tests
 * give the item and stand or aim him before the second point.
 */
#include <gtest/gtest.h>

#include <set>

#include "building/placing/PaintingController.h"
#include "building/shapes/ShapeBuilder.h"
#include "building/shapes/ShapeBuilderExtensions.h"
#include "building/shapes/SpecialBuildManager.h"
#include "entities/LivingCreature.h"
#include "furniture/FurnitureInfo.h"
#include "helpers/values/Conversions.h"
#include "items/Hotbar.h"
#include "mechanics/containers/Chest.h"
#include "mechanics/portals/PortalManager.h"
#include "player/ClientPlayerController.h"
#include "shell/UIElement.h"
#include "shell/pools/IPoolManager.h"
#include "shell/ports/IControllable.h"
#include "shell/ports/IFurnitureManager.h"
#include "shell/ports/IInputController.h"
#include "shell/ports/PanelOptions.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/game/TestPlay.h"
#include "world/BlockHelper.h"
#include "world/EvolvedBlocks.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

using Engine::Vec3;
// The ground's top face is at FLOOR_HEIGHT + 0.5, where taps are aimed, and the first free cell is
// at FLOOR_HEIGHT + 1.
constexpr int FLOOR_HEIGHT = TestPlay::GROUND;

TEST(Shapes, LinesRunAlongTheirLongestAxis) {
  TestPlay play({.GameType = KitloCore::GameType::Creative});
  const LineBuilder line(play.Player(), play.Services());
  using Cells = std::vector<Vector3i>;
  // Three steps along x spread one step of y: 0, 0.33, 0.67 and 1 round to 0, 0, 1 and 1.
  EXPECT_EQ(line.GetPositions({0, 0, 0}, {3, 1, 0}), (Cells{{0, 0, 0}, {1, 0, 0}, {2, 1, 0}, {3, 1, 0}}));
  // Swapping the ends must give the same cells in the same order.
  EXPECT_EQ(line.GetPositions({3, 1, 0}, {0, 0, 0}), line.GetPositions({0, 0, 0}, {3, 1, 0}));
  EXPECT_EQ(line.GetPositions({0, 0, 0}, {2, 1, 0}), (Cells{{0, 0, 0}, {1, 0, 0}, {2, 1, 0}})) << "halves to even";
  EXPECT_EQ(line.GetPositions({4, 5, 6}, {4, 5, 6}), (Cells{{4, 5, 6}}));
}

TEST(Shapes, TwoTapsFillABox) {
  TestPlay play({.GameType = KitloCore::GameType::Creative});
  play.Stand(TestPlay::START);
  play.Services().GameSettings()->SetBuildMode(int(BuildMode::Rectangle));
  play.Give(ItemId::Oak_Fence);
  play.Tap(Vec3(6, FLOOR_HEIGHT + 0.5f, 11));
  EXPECT_EQ(play.Id({6, FLOOR_HEIGHT + 1, 11}), ItemId::Air) << "the first names a corner";
  play.Tap(Vec3(9, FLOOR_HEIGHT + 0.5f, 13));
  for (int x = 6; x <= 9; ++x)
    for (int z = 11; z <= 13; ++z) EXPECT_EQ(play.Id({x, FLOOR_HEIGHT + 1, z}), ItemId::Oak_Fence) << x << " " << z;
  // One bit for each of the four sides; this fence is the inner one of the 4 by 3 box.
  EXPECT_EQ(play.At({7, FLOOR_HEIGHT + 1, 12}).AdditionalData(), 15) << "joined to all sides";

  // Both taps name the same cell, so the box is a single block.
  for (int i = 0; i < 2; ++i) {
    play.Tap(Vec3(8, FLOOR_HEIGHT + 2, 40));
    play.Tick(10);  // else the second tap is one half of a double one
  }
  EXPECT_EQ(play.Id({8, FLOOR_HEIGHT + 2, 20}), ItemId::Oak_Fence) << "in the air, at the end of his reach";

  play.Tap(Vec3(7, FLOOR_HEIGHT + 0.5f, 10));
  play.Player().SpecialBuildManager()->CancelBuilding();
  play.Tap(Vec3(5, FLOOR_HEIGHT + 0.5f, 10));
  EXPECT_EQ(play.Id({5, FLOOR_HEIGHT + 1, 10}), ItemId::Air) << "a new corner, since the first was dropped";
  play.Give(ItemId::Torch);
  // The tap at x = 5 has set a new first corner, so this one would complete a box of torches and
  // is refused with a notice.
  play.Tap(Vec3(7, FLOOR_HEIGHT + 0.5f, 10));
  EXPECT_TRUE(play.HasShown(PanelType::PopUpNotificationPanel)) << "torches need a place of their own";
  play.Give(ItemId::Saddle);
  EXPECT_FALSE(play.Player().SpecialBuildManager()->IsActive()) << "what is no block is used as ever";
  play.Give(ItemId::Torch);
  play.Services().GameSettings()->SetBuildMode(int(BuildMode::SingleBlock));
  play.Tick(10);
  play.Tap(Vec3(7, FLOOR_HEIGHT + 0.5f, 10));
  EXPECT_EQ(play.Id({7, FLOOR_HEIGHT + 1, 10}), ItemId::Torch);
}

// From and to are opposite corners, both included. The builder lives for this call only, so no
// first point is left over for the next box.
void DrawBox(TestPlay& play, Vector3i from, Vector3i to, ItemId block) {
  play.Give(block);
  RectBuilder box(play.Player(), play.Services());
  for (const Vector3i corner : {from, to}) box.SetPoint(corner, false);
}

TEST(Shapes, WhoStandsWhereABoxIsDrawnStepsAside) {
  TestPlay play({.GameType = KitloCore::GameType::Creative});
  // He is well outside the box himself, which is needed because a shape that would bury the player
  // is refused.
  play.Stand(TestPlay::START + Vector3i(-8, 0, -8));
  const Vector3i middle = TestPlay::START, side(2, 0, 2);
  std::vector<LivingCreature*> all;
  for (const EntityId kind : {EntityId::Cow, EntityId::Wolf, EntityId::Farmer})
    all.push_back(dynamic_cast<LivingCreature*>(play.Spawn(kind, middle)));
  // Five by five cells and three high, with the creatures in the middle of the lowest layer.
  DrawBox(play, middle - side, middle + side + Vector3i(0, 2, 0), ItemId::Stone);
  ASSERT_EQ(play.Id(middle), ItemId::Stone);
  // Gives any harm from being stuck in stone time to show; full health afterwards means they got
  // out.
  play.Tick(100);
  for (const LivingCreature* creature : all) {
    ASSERT_TRUE(creature);
    EXPECT_EQ(creature->CurHealth(), creature->MaxHealth()) << KitloCore::ToString(creature->Id());
  }
}

TEST(Shapes, APortalGoesOutWhenABoxReplacesAPartOfItsFrame) {
  constexpr int LOW = FLOOR_HEIGHT + 1;
  struct Case {
    const char* Name;
    Vector3i From, To;
    ItemId Block;
    int Left;  // portal blocks
  };
  // The portal fills 2 * 3 = 6 cells, x from 10 to 11. Its frame on the left is the column at x =
  // 9, so replacing the one at x = 8 changes nothing. Obsidian over the lower half leaves a closed
  // frame, but the opening is then only two high, and the portal must still go.
  for (const Case& c : {Case{"one side", {9, LOW, 12}, {9, LOW + 4, 12}, ItemId::Glass, 0},
                        {"all but the top", {9, LOW, 12}, {12, LOW + 2, 12}, ItemId::Glass, 0},
                        {"its lower half, by obsidian", {9, LOW, 12}, {12, LOW + 1, 12}, ItemId::Obsidian, 0},
                        {"a wall beside it", {8, LOW, 12}, {8, LOW + 4, 12}, ItemId::Glass, 6}}) {
    SCOPED_TRACE(c.Name);
    TestPlay play({.GameType = KitloCore::GameType::Creative});
    play.Stand(TestPlay::START + Vector3i(0, 0, -6));
    // Solid obsidian first, then the opening is cut out of it; the fire set inside lights the
    // portal.
    play.Fill({8, LOW, 12}, {12, LOW + 4, 12}, BlockData(ItemId::Obsidian, 0));
    play.Fill({10, LOW + 1, 12}, {11, LOW + 3, 12}, BlockData());
    play.Set({10, LOW + 1, 12}, ItemId::Fire);
    play.Tick(2);
    ASSERT_EQ(play.Id({11, LOW + 3, 12}), ItemId::Portal);
    DrawBox(play, c.From, c.To, c.Block);
    play.Tick(2);
    int left = 0;
    for (int x = 10; x <= 11; ++x)
      for (int y = LOW + 1; y <= LOW + 3; ++y) left += play.Id({x, y, 12}) == ItemId::Portal;
    EXPECT_EQ(left, c.Left);
    // The list of portals must agree with the blocks: one entry while it stands, none once it is
    // out.
    EXPECT_EQ(play.Services().PortalManager()->Portals().size(), c.Left ? 1u : 0u);
  }
}

TEST(Shapes, ThePreviewHidesWhileHeHoldsNoBlock) {
  TestPlay play({.GameType = KitloCore::GameType::Creative});
  play.Stand(TestPlay::START);
  play.Services().GameSettings()->SetBuildMode(int(BuildMode::Rectangle));
  // Counts the free ones in the pool, so the number falls as previews are shown. It gives -1 if
  // there is no such pool yet.
  const auto waiting = [&] {  // previews that are not shown
    for (const IPoolManager::PoolCount& pool : play.Services().PoolManager()->Counts())
      if (pool.Kind == typeid(BlockPreview)) return pool.Free;
    return -1;
  };
  const auto look = [&] {
    play.Player().Controls()->OnShowCursor(play.Player().InputController()->PointerPosition(), true);
  };
  play.Give(ItemId::Stone);
  play.Tap(Vec3(6, FLOOR_HEIGHT + 0.5f, 11));
  play.Aim(Vec3(9, FLOOR_HEIGHT + 0.5f, 13));
  look();
  const int before = waiting();
  play.Give(ItemId::Saddle);
  look();
  // The box from (6, 11) to (9, 13) shows 4 * 3 = 12 previews, and all of them return to the pool
  // when he holds a saddle.
  EXPECT_EQ(waiting(), before + 12);
  play.Give(ItemId::Stone);
  look();
  EXPECT_EQ(waiting(), before) << "it comes back with the start";
}

TEST(Shapes, ChestsInARowFindEachOther) {
  TestPlay play({.GameType = KitloCore::GameType::Creative});
  play.Stand(TestPlay::START);
  LineBuilder line(play.Player(), play.Services());
  play.Give(ItemId::Chest);
  const Vector3i first(6, FLOOR_HEIGHT + 1, 11), second = first + Vector3i(1, 0, 0);
  line.SetPoint(first, false);
  line.SetPoint(second, false);
  EXPECT_EQ(play.At(first).DecorId() + play.At(second).DecorId(), 3) << "the halves are 1 and 2";
  ITileEntityManager& tiles = *play.Services().TileEntityManager();
  const auto* chest = tiles.GetChest(DimensionType::Upper, first);
  ASSERT_TRUE(chest);
  // Compares pointers: the half must be the very entity kept for the second cell, not just some
  // chest.
  EXPECT_EQ(chest->OtherHalf(), tiles.GetChest(DimensionType::Upper, second));
}

TEST(Shapes, AChestInTheirWayIsNotTurned) {
  TestPlay play({.GameType = KitloCore::GameType::Creative});
  play.Stand(TestPlay::START);
  play.Give(ItemId::Chest);
  const Vector3i first(6, FLOOR_HEIGHT + 1, 11), second = first + Vector3i(1, 0, 0);
  play.Tap(Vec3(first.x, FLOOR_HEIGHT + 0.5f, first.z));
  const Direction face = play.At(first).FaceDirection();
  // He now looks the other way, so a chest set from here would face differently from the one that
  // already stands.
  play.Aim(Vec3(8, FLOOR_HEIGHT + 1, 3));
  LineBuilder line(play.Player(), play.Services());
  line.SetPoint(first, false);
  line.SetPoint(second, false);
  EXPECT_EQ(play.At(first).FaceDirection(), face);
  // Shows that the turn had an effect; otherwise the line above would hold even if the old chest
  // had been set anew.
  EXPECT_NE(play.At(second).FaceDirection(), face) << "he has turned round";
}

// A roof has two sides.
TEST(Shapes, FaceAsASingleBlockWouldThatIsSetFromThere) {
  TestPlay play({.GameType = KitloCore::GameType::Creative});
  play.Stand(TestPlay::START);
  LineBuilder line(play.Player(), play.Services());
  std::set<Direction> faces;
  for (const ItemId id : {ItemId::Oak_Wood_Stairs, ItemId::Furnace, ItemId::Chest})
    for (const Vector3i way : Vector3i::Directions4) {
      // The single block stands on the ground, and the line is an upright one over the same spot,
      // from 3 to 6 above it. Both are therefore seen from the same side.
      const Vector3i place = TestPlay::START + way * 3, up(0, 3, 0);
      play.Give(id);
      play.Tap(Vec3(place.x, FLOOR_HEIGHT + 0.5f, place.z));
      ASSERT_EQ(play.Id(place), id);
      for (const int end : {0, 1}) line.SetPoint(place + up * (end + 1), false);
      EXPECT_EQ(play.At(place + up).FaceDirection(), play.At(place).FaceDirection()) << ToString(id);
      faces.insert(play.At(place + up).FaceDirection());
      play.Fill(place, place + up * 2, BlockData());
    }
  // All four directions must have come up, or equal faces could simply be one constant.
  EXPECT_EQ(faces.size(), 4);
}

TEST(Shapes, ARoofIsOneSlopeWhereverHeLooksAtItsEnd) {
  TestPlay play({.GameType = KitloCore::GameType::Creative});
  play.Stand(TestPlay::START);
  play.Give(ItemId::Oak_Wood_Stairs);
  LineBuilder line(play.Player(), play.Services());
  const Vector3i middle = TestPlay::START + Vector3i(0, 4, 0);
  for (const Vector3i along : {Vector3i::Right, Vector3i::Forward})
    for (const int end : {-3, 3})
      for (const int side : {-1, 1}) {
        // Level and at right angles to the line: for a line along x it points along z, to the side
        // chosen by the sign.
        const Vector3i across(along.z * side, 0, along.x * side);
        line.SetPoint(middle - along * end, false);
        // He looks past the end of the line, three cells further and two to one side. Mostly he
        // looks along the line, yet the small turn to the side has to decide the slope.
        play.Aim(ToV3(middle + along * end * 2 + across * 2));
        line.SetPoint(middle + along * end, false);
        const Direction face = BlockHelper::GetDirectionFromNormal(ToV3(across), true);
        // All seven blocks are compared, so one that faced by its own position would be found.
        for (int i = -3; i <= 3; ++i) EXPECT_EQ(play.At(middle + along * i).FaceDirection(), face);
        play.Fill(middle - along * 3, middle + along * 3, BlockData());
      }
}

TEST(Shapes, WhatTheyReplaceGoesAsAWhole) {
  struct Case {
    ItemId Id;
    Vector3i Other;  // the second cell, from the one that is replaced
  };
  const Case cases[] = {{ItemId::Wooden_door, {0, 1, 0}},
                        {ItemId::Bed, {0, 0, 1}},
                        {ItemId::Painting, {-1, 0, 0}},
                        {ItemId::Piston, {0, 0, -1}}};
  for (const auto& [id, other] : cases) {
    TestPlay play({.GameType = KitloCore::GameType::Creative});
    play.Stand({8, FLOOR_HEIGHT + 1, 6});  // he looks North
    const Vector3i place(8, FLOOR_HEIGHT + 1, 10);
    // The picture is hung directly, with two stones as its wall, starting one cell to the side so
    // that it also covers the place that is replaced.
    if (id == ItemId::Painting) {
      play.Fill(place + Vector3i(-1, 0, 1), place + Vector3i(0, 0, 1), BlockData(ItemId::Stone, 0));
      const BlockDataPosition wall = play.World().GetBlockDataPosition(DimensionType::Upper, place);
      EvolvedBlocks hung;
      const BlockData picture = BlockData(id, 3).WithFace(Direction::South).WithOverlay(Direction::North);
      PaintingController::Build(wall.Shift(Direction::West), picture, hung, false);
    } else {
      play.Give(id);
      play.Tap(Vec3(place.x, FLOOR_HEIGHT + 0.5f, place.z));
      // Power from above drives the piston out, and its head fills the second cell after some
      // ticks.
      if (id == ItemId::Piston) play.Set(place + Vector3i(0, 1, 0), ItemId::Block_of_Redstone);
      play.Tick(20);
    }
    // Both cells must be filled beforehand, or finding the second one empty at the end would prove
    // nothing.
    EXPECT_NE(play.Id(place), ItemId::Air) << ToString(id);
    EXPECT_NE(play.Id(place + other), ItemId::Air) << ToString(id);
    play.Give(ItemId::Stone);
    LineBuilder line(play.Player(), play.Services());
    // The same point twice makes a line of one cell, so the second cell is not touched by the
    // shape itself.
    for (int i = 0; i < 2; ++i) line.SetPoint(place, false);
    EXPECT_EQ(play.Id(place), ItemId::Stone) << ToString(id);
    EXPECT_EQ(play.Id(place + other), ItemId::Air) << ToString(id);
  }
}

// Commands set blocks without support: those that only need ground may stand on any.
TEST(Shapes, BlocksThatNeedGroundAreSetAsTheyAre) {
  TestPlay play({.GameType = KitloCore::GameType::Creative});
  const Vector3i place(6, FLOOR_HEIGHT + 1, 11);
  play.Set(place - Vector3i(0, 1, 0), ItemId::Stone);
  // Empties the cell, tries to build, and checks that the answer agrees with the world: true
  // leaves the block there, false leaves air.
  const auto build = [&](ItemId id) {
    play.Set(place, ItemId::Air);
    EvolvedBlocks updated;
    const BlockDataPosition cell = play.World().GetBlockDataPosition(DimensionType::Upper, place);
    const bool isOk =
        ShapeBuilderExtensions::BuildBlock(cell.BlockData(), cell, BlockData(id, 0), updated, play.Services());
    EXPECT_EQ(play.Id(place), isOk ? id : ItemId::Air);
    return isOk;
  };
  // The door is last because the next check looks for its upper half, and each new build clears
  // the lower cell first.
  for (ItemId id : {ItemId::Dandelion, ItemId::Cactus, ItemId::Sand, ItemId::Anvil, ItemId::Rail, ItemId::Wooden_door})
    EXPECT_TRUE(build(id)) << ToString(id);
  EXPECT_EQ(play.Id(place + Vector3i(0, 1, 0)), ItemId::Wooden_door) << "its other half";
  EXPECT_FALSE(build(ItemId::Ladder)) << "without a wall";
}

// Words by their first letter.
struct FirstLetter final : IHashKeyGetter<std::string, char> {
  // The word must not be empty, since front needs a first letter.
  char Get(const std::string& word) const override { return word.front(); }
};

TEST(Shapes, PreviewsAreKeptInOrderAndFoundByTheirKey) {
  const FirstLetter letter;
  KeyValueCollection<std::string, char> words(4, letter);
  // Ash and alder share a key. The first stays and the second is ignored, so five words leave
  // four.
  for (const char* word : {"ash", "birch", "alder", "cedar", "elm"}) words.Enqueue(word);
  EXPECT_EQ(words.Count(), 4) << "one for each key";
  EXPECT_EQ(words.Dequeue(), "elm") << "the last comes out first";
  EXPECT_FALSE(words.ContainsKey('e'));

  // Hands back a function that removes one unprotected word at each call, oldest first, and then
  // gives nothing. Birch is protected by its key and stays to the end.
  auto next = words.ClearUnprotected(std::set{'b'});
  EXPECT_EQ(words.Count(), 3) << "nothing goes before it is asked for";
  EXPECT_EQ(next(), "ash");
  EXPECT_TRUE(words.ContainsKey('c'));
  EXPECT_EQ(next(), "cedar");
  EXPECT_EQ(next(), std::nullopt);
  EXPECT_EQ(words.Dequeue(), "birch");
}

// Reads the newest notice and empties the screens, so the same notice cannot be taken for the
// answer to the next attempt. None means that no notice was shown, or that the newest screen is of
// another kind.
UIElement LastNotice(TestPlay& play) {
  if (!play.HasShown(PanelType::PopUpNotificationPanel)) return UIElement::None;
  const auto notice = As<PopUpNotificationPanelOptions>(play.Screens.back().Options);
  play.Screens.clear();
  return notice ? notice->UiElement : UIElement::None;
}

TEST(Shapes, RefusalsSayWhyAndKeepTheFirstPoint) {
  TestPlay play({.GameType = KitloCore::GameType::Creative});
  play.Stand(TestPlay::START);
  const Vector3i feet = play.Player().CurrentPosWorld(), start = feet + Vector3i(2, 0, 0);
  LineBuilder line(play.Player(), play.Services());
  line.SetPoint(start, false);
  // Tries an end that must be refused. The first point has to survive it and nothing may be built,
  // which lets all the attempts below share one start.
  const auto refusal = [&](Vector3i end) {
    line.SetPoint(end, false);
    EXPECT_TRUE(line.IsFirstPointSet());
    EXPECT_EQ(play.Id(start), ItemId::Air);
    return LastNotice(play);
  };
  play.Give(ItemId::Torch);
  EXPECT_EQ(refusal(start + Vector3i(0, 0, 2)), UIElement::CantBuildInThisMode);
  IFurnitureManager& models = *play.Services().FurnitureManager();
  FurnitureInfo cube;
  cube.BoxSize = 1;
  cube.Dimensions = {1, 1, 1};
  cube.BlockDatas = {BlockData(ItemId::Stone, 0)};
  const uint8_t model = models.CreateFurniture(std::vector<uint8_t>(), cube)->DecorId;
  play.Give(ItemId::Furniture, 1, model);
  // The model is removed while he holds its item, so the item refers to nothing. Only the kept
  // point and the empty cell are checked here, not the wording.
  models.RemoveFurniture(model);
  refusal(start + Vector3i(0, 0, 2));
  play.Give(ItemId::Stone);
  // The limit lies between 30 and 31: this end is refused, while the one 30 above is built further
  // down.
  EXPECT_EQ(refusal(start + Vector3i(0, 31, 0)), UIElement::TooFarFromStartPoint);
  // The line runs from two cells on one side of him to two on the other, straight through his
  // feet.
  EXPECT_EQ(refusal(feet - Vector3i(2, 0, 0)), UIElement::CanNotMurePlayer);
  line.SetPoint(start + Vector3i(0, 30, 0), false);
  // A finished shape frees the first point, unlike a refusal.
  EXPECT_FALSE(line.IsFirstPointSet());
  EXPECT_EQ(play.Id(start + Vector3i(0, 30, 0)), ItemId::Stone);

  play.Services().GameSettings()->SetBuildMode(int(BuildMode::Line));
  play.Tap(Vec3(6, FLOOR_HEIGHT + 0.5f, 11));
  // The first tap was made with stone in hand; with the slots emptied before the second, there is
  // nothing to build from.
  play.Player().Hotbar()->ClearSlots();
  play.Tap(Vec3(8, FLOOR_HEIGHT + 0.5f, 11));
  EXPECT_EQ(LastNotice(play), UIElement::ItemIsNotSelected);
}

}  // namespace
}  // namespace Qel::Quarvo
