/*
 * Plays at random and then checks rules that must hold whatever was done: no half doors, beds,
 * pistons or pictures, no contents without their block, and no more drops than things placed. Yard
 * holds the game, the items to draw from and a seeded generator; Act or Blast changes the world,
 * and ExpectWhole searches it. Seeds are fixed, so a failing run can be repeated, and the loops
 * stop at the first failure so that its message stays near the cause. The last test works without
 * Yard and calls the rules for building and digging directly.
 */
#include <gtest/gtest.h>

#include <map>
#include <random>

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "building/BuildManager.h"
#include "building/placing/PaintingController.h"
#include "building/shapes/ShapeBuilder.h"
#include "entities/drops/DropableItem.h"
#include "entities/explosions/ExplosionManager.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/DirectionExtension.h"
#include "items/ItemSet.h"
#include "mechanics/fixtures/Bed.h"
#include "mechanics/tiles/ITileEntity.h"
#include "player/ClientPlayerController.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IInputController.h"
#include "shell/ports/IUIManager.h"
#include "tests/support/game/TestPlay.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"
#include "world/tiles/BaseTileEntityManager.h"

namespace Qel::Quarvo {
namespace {

using Engine::Vec3;
using enum KitloCore::ItemId;

// Sets, uses and digs everything there is, over and over, in one small yard, and draws lines and boxes across it.
class Yard {
 public:
  static constexpr int WIDTH = 7, HEIGHT = 4, GROUND = TestPlay::GROUND;
  static constexpr Vector3i CORNER{5, GROUND + 1, 10};

  explicit Yard(int seed) : _random(unsigned(seed)) {
    for (const auto& tab : {ItemSet::GetDecorationItems(), ItemSet::GetBlocksItems(), ItemSet::GetMechanismsItems(),
                            ItemSet::GetOtherItems(), ItemSet::GetEquipmentItems()})
      _items.insert(_items.end(), tab.begin(), tab.end());
    Play.Stand({8, GROUND + 1, 8});
  }

  // At least one id must be among the collected items: with an empty list the next draw would
  // divide by zero.
  void TakeOnly(std::initializer_list<KitloCore::ItemId> ids) {
    std::erase_if(_items, [&](const Item* item) { return std::ranges::find(ids, item->ItemId) == ids.end(); });
  }

  void Act() {
    // Points lie on a grid of 0.1. Heights start 0.6 below the centre of the lowest cell, just
    // inside the ground, so the ground's top can be hit as well.
    const Vec3 point(CORNER.x + Draw(WIDTH * 10) * 0.1f, CORNER.y - 0.6f + Draw(HEIGHT * 10) * 0.1f,
                     CORNER.z + Draw(WIDTH * 10) * 0.1f);
    // Of eleven equal chances six set or use a new item, two tap with whatever he still holds, two
    // hold the button down, and one draws a shape.
    const int what = Draw(11);
    Last = std::to_string(what);
    if (what < 6) {
      const Item* item = _items[size_t(Draw(int(_items.size())))];
      Last += " with " + std::to_string(int(item->ItemId)) + ":" + std::to_string(item->DecorId);
      // With an empty backpack the drawn item is the only thing he carries, which Ask relies on
      // when it counts exactly one.
      Play.Player().Backpack()->Clear(false);
      const ItemPtr held = Play.Give(item->ItemId, 1, item->DecorId);
      Ask(*item, held, point);
      Play.Tap(point);
    } else if (what < 8) {
      Play.Tap(point);
    } else if (what < 10) {
      Play.Hold(point, 8);
    } else {
      BuildShape();
    }
    // A tap may have opened a panel, which is closed before the next action. The list is emptied
    // last because this test reads it.
    if (!Play.Screens.empty()) Play.Services().UIManager()->ReturnToMainPanel();
    Play.Screens.clear();
  }

  void Blast() {
    const Vec3 centre = ToV3(CORNER + Vector3i(Draw(WIDTH), Draw(HEIGHT), Draw(WIDTH)));
    Last = "a blast";
    // The size is drawn as 1, 2 or 3.
    Play.Services().ExplosionManager()->ActivateController().Explosion(DimensionType::Upper, centre, float(1 + Draw(3)),
                                                                       false, nullptr, nullptr);
    Play.Tick(2);
  }

  void BuildShape() {
    const Item& item = *_items[size_t(Draw(int(_items.size())))];
    const auto corner = [&] { return CORNER + Vector3i(Draw(WIDTH), Draw(HEIGHT), Draw(WIDTH)); };
    Last = "a shape of " + std::to_string(int(item.ItemId)) + ":" + std::to_string(item.DecorId);
    Play.Player().Backpack()->Clear(false);
    Play.Give(item.ItemId, 1, item.DecorId);
    RectBuilder box(Play.Player(), Play.Services());
    LineBuilder line(Play.Player(), Play.Services());
    // The cast gives both branches the same type, so that the choice refers to one of the two
    // builders without copying it.
    BaseShapeBuilder& builder = Draw(2) ? static_cast<BaseShapeBuilder&>(box) : line;
    // The first point is remembered and the second builds. Both may be the same cell.
    builder.SetPoint(corner(), false);
    builder.SetPoint(corner(), false);
    Play.Tick();
    // Notices of a refused shape are dropped here, so Act finds no screen to leave.
    Play.Screens.clear();
  }

  // Asks whether an item could be set there. That must change nothing, but that snow and wire put a fire out.
  void Ask(const Item& item, const ItemPtr& held, Vec3 point) {
    Play.Aim(point);
    ClientPlayerController& player = dynamic_cast<ClientPlayerController&>(Play.Player());
    const AABBRaycastResult hit =
        player.BuildManager()->GetNearestNonLiquid(player.InputController()->PointerPosition(), true);
    const std::vector<uint64_t> before = Cells();
    // The lowest eight bits of a cell are its id. With any fire in the yard the question is not
    // asked, since then even asking may change cells.
    if (hit == AABBRaycastResult::None ||
        std::ranges::find(before, uint64_t(Fire), [](uint64_t cell) { return cell & 255; }) != before.end())
      return;
    // The closing true only asks; the test of drops below passes false to build in earnest.
    Play.Services().GeneralBuildManager()->Build(hit, &player, point - player.Eyes(), item.ItemId, item.DecorId,
                                                 item.IsBlock, held, true);
    EXPECT_EQ(Cells(), before) << "asked for " << int(item.ItemId);
    EXPECT_EQ(Play.Carries(item.ItemId), 1);
  }
  void ExpectWholePicture(Vector3i at, BlockData part) {
    // GetSize gives one less than the number of cells each way. Parts are numbered up one column
    // after another: in a picture 2 wide and 3 high, part 4 is column 4 / 3 = 1 and row 4 % 3 = 1,
    // so the loops run from -1 to 0 across and from -1 to 1 along the column.
    const Vector2i size = PaintingController::GetSize(part.DecorId()) + Vector2i(1, 1);
    const int column = part.AdditionalData() / size.z, row = part.AdditionalData() % size.z;
    for (int h = 0; h < size.x; ++h)
      for (int v = 0; v < size.z; ++v)
        EXPECT_EQ(Play.Id(PaintingController::GetPaintingPartPosition(part.FaceDirection(), at, h - column, v - row)),
                  Painting)
            << "a torn picture after " << Last;
  }
  // Covers one cell more than the yard on each side, the ground below and three layers above, 9 *
  // 8 * 9 = 648 cells, so that changes just outside are noticed too.
  std::vector<uint64_t> Cells() {
    std::vector<uint64_t> cells;
    for (int x = -1; x <= WIDTH; ++x)
      for (int y = -1; y <= HEIGHT + 2; ++y)
        for (int z = -1; z <= WIDTH; ++z) cells.push_back(Play.At(CORNER + Vector3i(x, y, z)).Bits());
    return cells;
  }

  void ExpectWhole() {
    ITileEntityManager& tiles = *Play.Services().TileEntityManager();
    for (int x = -1; x <= WIDTH; ++x)
      for (int y = 0; y <= HEIGHT + 2; ++y)
        for (int z = -1; z <= WIDTH; ++z) {
          const Vector3i at = CORNER + Vector3i(x, y, z);
          const BlockData block = Play.At(at);
          const ItemId id = block.ItemId();
          if (id == Wooden_door || id == Iron_Door) {
            // The lowest bit of the decor marks the upper half, whose partner is below; the lower
            // one looks above.
            const Vector3i other = at + Vector3i(0, block.DecorId() & 1 ? -1 : 1, 0);
            EXPECT_EQ(Play.Id(other), id) << "half a door after " << Last;
          }
          if (id == Bed) {
            // CorrectPosition moves one of the two and leaves the other at this cell. Head plus
            // foot minus this cell is therefore the partner, whichever half was found.
            Vector3i head = at, foot = at;
            BedManager::CorrectPosition(block, head, foot);
            EXPECT_EQ(Play.Id(head + foot - at), id) << "half a bed after " << Last;
          }
          if (id == Piston_Head) {
            // The base lies one step back against the way the head points, and must point the same
            // way.
            const BlockData base = Play.At(at - ToV3i(block.FaceDirection()));
            EXPECT_TRUE(Is::PistonBase(base.ItemId()) && base.FaceDirection() == block.FaceDirection())
                << "half a piston after " << Last;
          }
          if (id == Painting) ExpectWholePicture(at, block);
          BaseTileEntityManager* own = tiles.GetTileEntityManager(id);
          // Blocks without a manager of their own pass. Where there is one, it must hold an entity
          // for this very cell.
          EXPECT_TRUE(!own || own->GetEntity(DimensionType::Upper, at)) << int(id) << " is empty after " << Last;
          // The opposite check: no other manager may still hold something here. Kinds can share a
          // manager, so the block's own is skipped by comparing pointers.
          for (ItemId kind : {Chest, Furnace, Hopper, Dropper, Dispenser, Bed, Wooden_door, Torch, Item_Frame, Anvil,
                              Standing_Sign, Campfire, Cauldron, Crafting_Table, Monster_Spawner}) {
            BaseTileEntityManager* other = tiles.GetTileEntityManager(kind);
            EXPECT_TRUE(!other || other == own || !other->GetEntity(DimensionType::Upper, at))
                << "what " << int(kind) << " held outlives it after " << Last;
          }
        }
  }

  // Gives 0 to max - 1 and moves the generator on, so an added or removed draw changes everything
  // that follows it. max must be above zero.
  int Draw(int max) { return int(_random() % unsigned(max)); }

  TestPlay Play{{.GameType = KitloCore::GameType::Creative}};
  std::string Last;

 private:
  std::minstd_rand _random;
  std::vector<const Item*> _items;
};

TEST(RandomRun, NothingIsLeftHalf) {
  for (int seed : {1, 2, 3}) {
    Yard yard(seed);
    // A check follows every tenth action, so the culprit may be any of those since the last check,
    // while Last names just the newest.
    for (int i = 0; i < 1000 && !testing::Test::HasFailure(); ++i) {
      yard.Act();
      if (i % 10 == 0) yard.ExpectWhole();
    }
  }
}

TEST(RandomRun, NorDoBlastsLeaveHalves) {
  Yard yard(4);
  // Things of more than one cell, the block that drives pistons, and chests with their contents. A
  // hundred blasts fall among them, each checked at once.
  yard.TakeOnly({Bed, Wooden_door, Iron_Door, Piston, Sticky_Piston, Block_of_Redstone, Painting, Chest});
  for (int i = 0; i < 1500 && !testing::Test::HasFailure(); ++i) {
    yard.Act();
    if (i % 15 != 0) continue;
    yard.Blast();
    yard.ExpectWhole();
  }
}

// Things on the floor and at the sides of stones, which are then dug away from around them.
TEST(RandomRun, NothingDropsTwice) {
  TestPlay play;
  play.EndTasks();
  play.Stand({2, TestPlay::GROUND + 1, 2});  // too far away to pick anything up
  std::vector<const Item*> items;
  for (const auto& tab : {ItemSet::GetDecorationItems(), ItemSet::GetMechanismsItems(), ItemSet::GetOtherItems()})
    for (const Item* item : tab)
      if (!item->IsBlock || !item->MakeBlockData().Block().IsCube()) items.push_back(item);
  IBuildManager& rules = *play.Services().GeneralBuildManager();
  IDropManager& drops = *play.Services().DropManager();
  constexpr int SIDE = 5, HEIGHT = 4;
  const Vector3i corner(7, TestPlay::GROUND + 1, 9), high = corner + Vector3i(SIDE, HEIGHT, SIDE) - Vector3i(1, 1, 1);
  std::minstd_rand random(1);
  const auto draw = [&](int max) { return int(random() % unsigned(max)); };
  const auto anywhere = [&] { return corner + Vector3i(draw(SIDE), draw(HEIGHT), draw(SIDE)); };
  int fallen = 0;
  for (int round = 0; round < 40 && !testing::Test::HasFailure(); ++round) {
    play.Fill(corner, high, BlockData());
    for (int i = 0; i < 12; ++i) play.Set(anywhere(), Stone);
    std::map<ItemId, int> placed, dropped;
    std::string names;
    for (int i = 0; i < 40; ++i) {
      const Item& item = *items[size_t(draw(int(items.size())))];
      // Shifted down by one, the draw can also pick the ground, so things stand on the floor as
      // well as on stones.
      const Vector3i stone = anywhere() + Vector3i::Down, side = Vector3i::Directions6[size_t(draw(6))];
      if (!play.At(stone).Block().IsCube()) continue;
      const Vec3 normal(side.x, side.y, side.z);
      // Builds by hand what a look would have found: the point is the centre of the chosen face,
      // half a block from the stone's centre.
      const AABBRaycastResult hit{.SurroundingBlock = SurroundingBlock(stone, play.At(stone), false, false),
                                  .Normal = normal,
                                  .Point = Vec3(stone.x, stone.y, stone.z) + normal * 0.5f,
                                  .Distance = 1};
      play.Player().Backpack()->Clear(false);
      const ItemPtr held = play.Give(item.ItemId, 1, item.DecorId);
      const Vec3 look(float(draw(3) - 1), 0, float(draw(3) - 1));
      if (!rules.Build(hit, &play.Player(), look, item.ItemId, item.DecorId, item.IsBlock, held, false).Success)
        continue;
      // Counts successful builds, not cells, so a door of two halves is one and may drop one.
      ++placed[item.ItemId];
      names += " " + ToString(item.ItemId);
    }
    play.Player().Backpack()->Clear(false);
    play.Give(Diamon_Pickaxe);
    // Digs 400 times among 100 cells, in random order, so supports often go before what they
    // carry. Tick gets 1 in every twentieth round and 0 otherwise.
    for (int i = 0; i < 400; ++i)
      rules.Dig(DimensionType::Upper, anywhere(), &play.Player(), false), play.Tick(i % 20 == 0);
    for (const auto& item : drops.Items()) dropped[item->ItemId] += item->StackCount();
    for (const auto& [id, count] : placed) fallen += dropped[id];
    // Fewer drops are fine, since things may be left standing or drop something else. More would
    // mean one thing fell twice.
    for (const auto& [id, count] : placed) EXPECT_LE(dropped[id], count) << ToString(id) << " fell out of" << names;
    drops.RemoveAllItems();
  }
  // Without this the test would also pass if nothing ever fell.
  EXPECT_GT(fallen, 100);
}

}  // namespace
}  // namespace Qel::Quarvo
