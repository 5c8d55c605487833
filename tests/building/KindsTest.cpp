/*
 * Drives block placing, use and upkeep through a running game: a test gives the player an item,
 * taps a point and reads back what the world holds at a few fixed cells. Googletest builds the
 * fixture anew for each test, but the two tables of cases run inside one game and so clear the
 * cells between rows. What a tap does is mostly read at once, while power, lost support and drops
 * are read after some ticks. The piston halves need no world and are checked outside the fixture.
 */
#include <gtest/gtest.h>

#include "building/kinds/BlockPiston.h"
#include "building/kinds/BlockRail.h"
#include "core/signals/Subscriptions.h"
#include "entities/drops/DropableItem.h"
#include "helpers/values/Conversions.h"
#include "native/BlockDatas.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/IInputController.h"
#include "shell/ports/IUIManager.h"
#include "tests/support/game/TestPlay.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

using Engine::Vec3;
using enum KitloCore::ItemId;
using KitloCore::Direction;

constexpr int GROUND = TestPlay::GROUND;
// Blocks are centred on whole coordinates, with North as +z and East as +x. The top of FLOOR is
// therefore at GROUND + 0.5, and the side of WALL that faces the player is at z = 11.5. HERE spans
// GROUND + 0.5 to GROUND + 1.5, so its middle, GROUND + 1, parts a high tap (1.3) from a low one
// (0.8).
constexpr Vector3i FLOOR{8, GROUND, 11}, HERE{8, GROUND + 1, 11}, WALL{8, GROUND + 1, 12};  // he looks North

// Where he taps: the floor, or the upper or lower part of the wall behind that place.
constexpr Vec3 ON_FLOOR{8, GROUND + 0.5f, 11}, ON_WALL_HIGH{8, GROUND + 1.3f, 11.5f},
    ON_WALL_LOW{8, GROUND + 0.8f, 11.5f};

class Kinds : public ::testing::Test {
 protected:
  // He stands three cells south of HERE, so blocks that turn towards him face South.
  Kinds() { Play.Stand({8, GROUND + 1, 8}); }
  // Empties the cells above the ground around the player. The box starts at GROUND + 1, so WALL is
  // removed but a changed FLOOR stays, and the backpack is not touched; a case that depends on
  // either must set it itself.
  void Clear() {
    const auto empty = [this] { Play.Fill({2, GROUND + 1, 6}, {14, GROUND + 4, 17}, BlockData()); };
    empty();
    Play.Tick(6);  // water of the case before may still flow
    empty();
  }

  TestPlay Play;
};

TEST_F(Kinds, ArePlacedAsTheyStand) {
  // One row: the item, the tapped point, the ground under it and the block expected at HERE. The
  // defaults mean "not checked": -1 for the numbers, None for Face and Default for Overlay. An
  // Overlay of None is thus a real expectation, as for the standing torch, whereas a Face of None,
  // as for the lever, checks nothing.
  struct Case {
    const char* Name;
    ItemId Item;
    Vec3 Tap;
    ItemId Floor;
    ItemId Block;  // Air: the item is refused
    int Decor = -1, Additional = -1;
    Direction Face = Direction::None, Overlay = Direction::Default;
  };
  // WALL is there in every row, even when the floor is tapped. That is why the fence and the pane
  // expect 2 for a neighbour in the North, and why the cactus is refused although it has sand
  // below. The tap height picks the half: the slab gives 0 low and 1 high, and the stairs go from
  // 0x83 to 0x93, a difference of the bit 0x10.
  const Case cases[] = {
      {"furnace looks at him", Furnace, ON_FLOOR, Stone, Furnace, 0, 0, Direction::South},
      {"chest", Chest, ON_FLOOR, Stone, Chest, 0, 0, Direction::South},
      {"hopper into the wall", Hopper, ON_WALL_HIGH, Stone, Hopper, 0, 0, Direction::North, Direction::North},
      {"standing torch", Torch, ON_FLOOR, Stone, Torch, 0, 0, Direction::South, Direction::None},
      {"torch on the wall", Torch, ON_WALL_HIGH, Stone, Torch, 1, 0, Direction::South, Direction::North},
      {"no torch on leaves", Torch, ON_FLOOR, Leaves, Air},
      {"ladder", Ladder, ON_WALL_HIGH, Stone, Ladder, 0, 0, Direction::South, Direction::North},
      {"ladder from the floor finds the wall", Ladder, ON_FLOOR, Stone, Ladder, 0, 0, Direction::South,
       Direction::North},
      {"stairs", Stone_Stairs, ON_FLOOR, Stone, Stone_Stairs, 0, 0x83, Direction::South},
      {"stairs upside down", Stone_Stairs, ON_WALL_HIGH, Stone, Stone_Stairs, 0, 0x93, Direction::South},
      {"lower slab", Stone_Slab, ON_WALL_LOW, Stone, Stone_Slab, 0, 0},
      {"upper slab", Stone_Slab, ON_WALL_HIGH, Stone, Stone_Slab, 0, 1},
      {"trapdoor", Wooden_Trapdoor, ON_WALL_HIGH, Stone, Wooden_Trapdoor, 0, 0, Direction::South, Direction::North},
      {"no trapdoor on the floor", Wooden_Trapdoor, ON_FLOOR, Stone, Air},
      {"fence joins the wall", Oak_Fence, ON_FLOOR, Stone, Oak_Fence, 0, 2},
      {"pane joins the wall", Glass_Pane, ON_FLOOR, Stone, Glass_Pane, 0, 2},
      {"gate", Oak_fence_gate, ON_FLOOR, Stone, Oak_fence_gate, 0, 0, Direction::South},
      {"door", Wooden_door, ON_FLOOR, Stone, Wooden_door},
      {"carpet", Carpet, ON_FLOOR, Stone, Carpet},
      {"sapling", Sapling, ON_FLOOR, Dirt, Sapling},
      {"no sapling on stone", Sapling, ON_FLOOR, Stone, Air},
      {"no cactus beside a wall", Cactus, ON_FLOOR, Sand, Air},
      {"no dry cane", Sugar_Canes, ON_FLOOR, Sand, Air},
      {"leaves that stay", Leaves, ON_FLOOR, Stone, Leaves, 0, 1},
      {"water", Water_Bucket, ON_FLOOR, Stone, Flowing_Water},
      {"lava", Lava_Bucket, ON_FLOOR, Stone, Flowing_Lava},
      {"sign on the wall", Sign_item, ON_WALL_HIGH, Stone, Wall_Sign, 0, 8, Direction::South, Direction::North},
      {"standing sign", Sign_item, ON_FLOOR, Stone, Standing_Sign, 0, 8, Direction::South, Direction::Down},
      {"lantern", Lantern, ON_FLOOR, Stone, Lantern, 0, 0, Direction::South, Direction::None},
      {"no lantern on the wall", Lantern, ON_WALL_HIGH, Stone, Air},
      {"frame", Item_Frame, ON_WALL_HIGH, Stone, Item_Frame, 0, 8, Direction::South, Direction::North},
      {"painting", Painting, ON_WALL_HIGH, Stone, Painting, -1, 0, Direction::South, Direction::North},
      {"cake", Cake_Block, ON_FLOOR, Stone, Cake_Block},
      {"pot", Flower_Pot_Block, ON_FLOOR, Stone, Flower_Pot_Block},
      {"campfire", Campfire, ON_FLOOR, Stone, Campfire, 0, 0, Direction::South},
      {"snow", Snow, ON_FLOOR, Stone, Snow, 0, 1},
      {"no snow on ice", Snow, ON_FLOOR, Ice, Air},
      {"button", Stone_Button, ON_WALL_HIGH, Stone, Stone_Button, 0, 0, Direction::North, Direction::North},
      {"lever", Lever, ON_FLOOR, Stone, Lever, 0, 0, Direction::None, Direction::Down},
      {"plate", Stone_Pressure_Plate, ON_FLOOR, Stone, Stone_Pressure_Plate, 0, 0, Direction::Down, Direction::Down},
      {"repeater", Redstone_Repeater_inactive, ON_FLOOR, Stone, Redstone_Repeater_inactive, 0, 0, Direction::South},
      {"wire", Redstone, ON_FLOOR, Stone, Redstone, 0, 0},
      {"no wire on tilled ground", Redstone, ON_FLOOR, Farmland, Air},
      {"string", String, ON_FLOOR, Stone, Tripwire},
      {"hook", Tripwire_Hook, ON_WALL_HIGH, Stone, Tripwire_Hook, 0, 0, Direction::South, Direction::North},
      {"slope rises away from him", SlopeStone, ON_FLOOR, Stone, SlopeStone, 0, 2, Direction::South},
      {"pumpkin", Pumpkin, ON_FLOOR, Stone, Pumpkin, 0, 0, Direction::South},
  };
  for (const Case& c : cases) {
    // Clear must come before WALL is set, because WALL lies inside the emptied box.
    Clear();
    Play.Set(FLOOR, c.Floor);
    Play.Set(WALL, Stone);
    // Without this, items left from earlier rows would spoil the count below.
    Play.Player().Backpack()->Clear(false);
    Play.Give(c.Item, 2);
    Play.Tap(c.Tap);
    const BlockData block = Play.At(HERE);
    EXPECT_EQ(int(block.ItemId()), int(c.Block)) << c.Name;
    // Two are given, so a placed block leaves 1 and a refused one must cost nothing and leave 2.
    EXPECT_EQ(Play.Carries(c.Item), c.Block == Air ? 2 : 1) << c.Name;
    if (c.Block == Air) continue;
    EXPECT_TRUE(c.Decor < 0 || block.DecorId() == c.Decor) << c.Name << " " << int(block.DecorId());
    EXPECT_TRUE(c.Additional < 0 || block.AdditionalData() == c.Additional)
        << c.Name << " " << int(block.AdditionalData());
    EXPECT_TRUE(c.Face == Direction::None || block.FaceDirection() == c.Face)
        << c.Name << " " << int(block.FaceDirection());
    EXPECT_TRUE(c.Overlay == Direction::Default || block.OverlayDirection() == c.Overlay)
        << c.Name << " " << int(block.OverlayDirection());
  }
}

// A second tap on a half block or beside a chest must change the block that is already there, not
// just add another one.
TEST_F(Kinds, TwoSlabsAndTwoChestsBecomeOne) {
  Play.Give(Stone_Slab, 2, 3);
  Play.Tap(ON_FLOOR);
  // A lower slab fills GROUND + 0.5 to GROUND + 1, so this point is on its top and the second slab
  // goes into the same cell.
  Play.Tap(Vec3(8, GROUND + 1, 11));
  EXPECT_EQ(Play.Id(HERE), Cobblestone);

  Clear();
  // Keeps the last change reported for HERE. The first chest is changed again when its neighbour
  // arrives, so the later report has to replace the earlier one.
  struct Listener {
    BlockData Heard;
    void OnBlockChanged(const BlockChangedData& changes) {
      for (const BlockChangedDataItem& change : changes)
        if (change.WorldBlockPos == HERE) Heard = change.NewData;
    }
  } listener;
  // Declared after the listener, so it is destroyed first; the subscription holds a pointer to
  // that local object.
  Core::Subscriptions subscriptions;
  subscriptions.Add<&Listener::OnBlockChanged>(Play.World().BlockChanged, &listener);
  Play.Give(Chest, 2);
  Play.Tap(ON_FLOOR);
  Play.Tap(ON_FLOOR + Vec3(1, 0, 0));
  EXPECT_EQ(Play.At(HERE).DecorId(), 1) << "his left half";
  EXPECT_EQ(listener.Heard.DecorId(), 1) << "others hear that the first one is a half now";
  EXPECT_EQ(Play.At(HERE + Vector3i(1, 0, 0)).DecorId(), 2);
}

// AdditionalData counts the layers from 1 to 7, and the eighth turns the pile into a full block.
// One tap before the loop and seven in it use up all eight items.
TEST_F(Kinds, SnowPilesUpToABlock) {
  Play.Give(Snow, 8);
  Play.Tap(ON_FLOOR);
  for (int layers = 1; layers < 8; ++layers) {
    ASSERT_EQ(Play.Id(HERE), Snow) << layers;
    EXPECT_EQ(Play.At(HERE).AdditionalData(), layers);
    // The tap rises with the pile by 2/16 a layer: 3/16 above the floor for one layer, 15/16 for
    // seven.
    Play.Tap(ON_FLOOR + Vec3(0, float(2 * layers + 1) / 16, 0));
  }
  EXPECT_EQ(Play.Id(HERE), Snow_Block);
  EXPECT_EQ(Play.Carries(Snow), 0);
}

// The detector rail is removed because its floor goes, not because anyone digs it, and the power
// it gave must end with it.
TEST_F(Kinds, ARailThatLosesItsGroundPowersNothing) {
  const Vector3i lamp = HERE + Vector3i(1, 0, 0);
  Play.Set(HERE, BlockData(Detector_Rail, 0).WithAdditional(BlockRail::NORTH_SOUTH));
  Play.Set(lamp, Inactive_Redstone_Lamp);
  Play.World().PressPressurePlate(DimensionType::Upper, HERE, 15);
  Play.Tick(4);
  // The lamp has to be lit first, or finding it dark at the end would prove nothing.
  ASSERT_EQ(Play.Id(lamp), Active_Redstone_Lamp);
  Play.Set(FLOOR, Air);
  Play.Tick(10);
  EXPECT_EQ(Play.Id(HERE), Air);
  EXPECT_EQ(Play.Id(lamp), Inactive_Redstone_Lamp);
}

// Stops the game in the middle of a push, for blocks of different kinds, and expects a built world
// afterwards.
TEST_F(Kinds, TheGameMayEndWhileAPistonPushesThem) {
  // Saved before the first piston is set, so this save holds none of the pieces laid in the loop.
  Play.Save();
  for (const ItemId pushed : {Anvil, Chest, Hopper, Furnace, Sand}) {
    const Vector3i step(1, 0, 0);
    Play.Set(HERE, BlockData(Piston, 0).WithFace(Direction::East));
    Play.Set(HERE + step, pushed);
    Play.Tick(4);
    // The power source goes behind the piston, on the side away from the pushed block, and comes
    // last so that the push starts with everything in place.
    Play.Set(HERE - step, Block_of_Redstone);
    // Ends as soon as the pushed block has left its cell, so the crash comes during the push
    // rather than after a fixed wait.
    Play.TickUntil([&] { return Play.Id(HERE + step) != pushed; });
    Play.Crash();
    EXPECT_TRUE(Play.World().IsWorldBuilded()) << ToString(pushed);
  }
}

// Follows the shape of the rail at HERE while neighbours come and go: straight, turned, curved,
// then climbing. A rail joins two neighbours at most.
TEST_F(Kinds, RailsJoinCurveAndClimb) {
  const Vector3i east = HERE + Vector3i(1, 0, 0), north = HERE + Vector3i(0, 0, 1), up = HERE + Vector3i(-1, 1, 0);
  Play.Give(Rail, 9);
  Play.Tap(ON_FLOOR);
  EXPECT_EQ(Play.At(HERE).AdditionalData(), BlockRail::NORTH_SOUTH) << "alone";
  Play.Tap(ON_FLOOR + Vec3(1, 0, 0));
  EXPECT_EQ(Play.At(HERE).AdditionalData(), BlockRail::EAST_WEST) << "it turns to the new one";
  Play.Tap(ON_FLOOR + Vec3(0, 0, 1));
  EXPECT_EQ(Play.At(HERE).AdditionalData(), BlockRail::NORTH_EAST);
  EXPECT_EQ(BlockRail::ConnectNums(Play.World(), DimensionType::Upper, HERE), 2);
  // Someone who enters the curve heading south, {0, 0, -1}, leaves it heading east, (1, 0, 0).
  EXPECT_EQ(BlockRail::GetDir(Play.World(), DimensionType::Upper, HERE, {0, 0, -1}), Vector3i(1, 0, 0));
  Play.Tap(ON_FLOOR + Vec3(0, 0, -1));
  EXPECT_EQ(Play.At(HERE).AdditionalData(), BlockRail::NORTH_EAST) << "a finished track stays as it is";
  // With the south and north rails both gone, HERE keeps its east neighbour and has one end free
  // for the rail that is laid on the stone to the west.
  Play.Set(HERE - Vector3i(0, 0, 1), Air);

  Play.Services().GeneralBuildManager()->Dig(DimensionType::Upper, north, &Play.Player(), false);
  Play.Set(up - Vector3i(0, 1, 0), Stone);
  // This is the top of the stone, half a block below the centre of the cell where the rail goes.
  Play.Tap(Vec3(up.x, up.y - 0.5f, up.z));
  EXPECT_EQ(Play.At(HERE).AdditionalData(), BlockRail::ASCENDING_WEST);
  Play.Services().GeneralBuildManager()->Dig(DimensionType::Upper, up - Vector3i(0, 1, 0), &Play.Player(), false);
  Play.Tick(2);
  EXPECT_EQ(Play.Id(up), Air) << "nothing holds it";
  EXPECT_EQ(Play.Id(east), Rail);
}

// Each block is placed by a tap and then tapped again, which must show its own screen. The
// crafting table expects the inventory panel.
TEST_F(Kinds, OpenWhenTheyAreTapped) {
  struct Case {
    ItemId Block;
    PanelType Screen;
  };
  const Case cases[] = {{Chest, PanelType::ChestPanel},
                        {Furnace, PanelType::FurnacePanel},
                        {Crafting_Table, PanelType::InventoryPanel},
                        {Enchantment_Table, PanelType::EnchantmentTablePanel},
                        {Brewing_stand, PanelType::BrewingStandPanel},
                        {Anvil, PanelType::AnvilPanel},
                        {Dispenser, PanelType::DispenserPanel},
                        {Dropper, PanelType::DropperPanel},
                        {Hopper, PanelType::HopperPanel}};
  for (const Case& c : cases) {
    Clear();
    Play.Player().Backpack()->Clear(false);
    Play.Give(c.Block);
    Play.Tap(ON_FLOOR);
    ASSERT_EQ(Play.Id(HERE), c.Block) << int(c.Block);
    // Forgets the screens shown so far, so that the check below sees what the second tap opened.
    Play.Screens.clear();
    Play.Tap(HERE);
    EXPECT_TRUE(Play.HasShown(c.Screen)) << int(c.Block);
    // Leaves the panel, so that the next row starts its taps from the main screen.
    Play.Services().UIManager()->ReturnToMainPanel();
  }
}

// Cutting the wire must yield exactly one item on the ground.
TEST_F(Kinds, ShearsCutTripwire) {
  Play.Give(String);
  Play.Tap(ON_FLOOR);
  ASSERT_EQ(Play.Id(HERE), Tripwire);
  Play.Give(Shears);
  Play.Tap(ON_FLOOR);
  EXPECT_EQ(Play.Id(HERE), Air);
  // The drop gets 40 ticks to move, so the position below is where it stays, not just where it
  // appeared.
  Play.Tick(40);
  const auto& strings = Play.World().GetChunk(DimensionType::Upper, HERE)->ChunkItems;
  ASSERT_EQ(strings.size(), 1u);
  EXPECT_EQ(strings[0]->ItemPosition, ToV3(HERE)) << "it lies where the wire was";
}

// The same tap is refused on the plain floor and accepted on water, and a pad whose water is
// replaced goes away within two ticks.
TEST_F(Kinds, LilyPadsLieOnWaterOnly) {
  Play.Give(Lily_Pad);
  Play.Tap(ON_FLOOR);
  EXPECT_EQ(Play.Id(HERE), Air);
  Play.Set(FLOOR, BlockDatas::WaterBlock);
  Play.Give(Lily_Pad);
  Play.Tap(ON_FLOOR);
  ASSERT_EQ(Play.Id(HERE), Lily_Pad);
  Play.Set(FLOOR, Stone);
  Play.Tick(2);
  EXPECT_EQ(Play.Id(HERE), Air);
}

// Repeated calls without PointerUp count as one press: four calls move the repeater from 0 to 1
// and no further. After the release the next call counts again and gives 2.
TEST_F(Kinds, AButtonThatIsHeldUsesABlockOnce) {
  Play.Set(HERE, BlockData(Redstone_Repeater_inactive, 0).WithHeight(2).WithOverlay(Direction::Down));
  Play.Aim(Vec3(8, GROUND + 0.6f, 11));
  const Engine::Vec2 point = Play.Player().InputController()->PointerPosition();
  for (int i = 0; i < 4; ++i) {
    Play.Player().UseBlock(point);
    Play.Tick(5);
  }
  EXPECT_EQ(Play.At(HERE).AdditionalData(), 1);
  Play.Player().PointerUp();
  Play.Player().UseBlock(point);
  EXPECT_EQ(Play.At(HERE).AdditionalData(), 2);
}

// The delays run from 0 to 3 and then start again. A stored 4 is beyond that range and must also
// return to 0; a plain (4 + 1) % 4 would give 1.
TEST_F(Kinds, RepeatersHaveFourDelays) {
  for (int before : {3, 4}) {
    Play.Set(HERE, BlockData(Redstone_Repeater_inactive, 0)
                       .WithHeight(2)
                       .WithOverlay(Direction::Down)
                       .WithAdditional(uint8_t(before)));
    Play.Tap(Vec3(8, GROUND + 0.6f, 11));
    EXPECT_EQ(Play.At(HERE).AdditionalData(), 0) << before;
  }
}

// The two functions undo each other along the facing. For North, the head at z = 5 finds its body
// at z = 4, and from z = 4 the extended piston gets z = 5, the cell of the head, despite the name
// of the function.
TEST(PistonHalves, FindEachOther) {
  const BlockData north = BlockData(Piston_Head, 0).WithFace(Direction::North);
  EXPECT_EQ(BlockPistonHead::GetPistonBodyPosition(north, {5, 64, 5}), Vector3i(5, 64, 4));
  EXPECT_EQ(BlockPistonExtended::GetPistonBodyPosition(north, {5, 64, 4}), Vector3i(5, 64, 5));
}

// Four separate stories in one game. The backpack is not emptied between them, so the counts
// concern items whose earlier supply is known.
TEST_F(Kinds, DoorsOpenBucketsFillAndSeedsAreSown) {
  Play.Give(Wooden_door);
  Play.Tap(ON_FLOOR);
  ASSERT_TRUE(BlockHelper::IsDoor(Play.At(HERE)));
  // The upper half is tapped but the lower one is read, so the tap has to reach the other half.
  Play.Tap(HERE + Vector3i(0, 1, 0));
  EXPECT_TRUE(BlockHelper::IsOpenDoor(Play.At(HERE)));

  Clear();
  Play.Give(Water_Bucket);
  Play.Tap(ON_FLOOR);
  EXPECT_EQ(Play.Carries(Bucket), 1) << "it is empty now";
  Play.Give(Bucket);
  Play.Tap(HERE);
  EXPECT_EQ(Play.Id(HERE), Air);
  EXPECT_EQ(Play.Carries(Water_Bucket), 1);

  Clear();
  Play.Give(Flint_and_Steel);
  Play.Tap(ON_FLOOR);
  EXPECT_EQ(Play.Id(HERE), Fire);
  // The hand must be empty here, or the tap would use the flint and steel again.
  Play.Player().TakeItemInHand(nullptr);
  Play.Tap(HERE);
  EXPECT_EQ(Play.Id(HERE), Air) << "put out by hand";

  Clear();
  // Clear does not reach the floor, so the soil is set by hand; the hoe then changes FLOOR itself,
  // while the seeds go into HERE above it.
  Play.Set(FLOOR, Dirt);
  Play.Give(Wooden_Hoe);
  Play.Tap(ON_FLOOR);
  EXPECT_EQ(Play.Id(FLOOR), Farmland);
  Play.Give(Seeds, 3);
  Play.Tap(ON_FLOOR);
  EXPECT_EQ(Play.Id(HERE), Crops);
  EXPECT_EQ(Play.Carries(Seeds), 2);
  Play.Give(Dye, 9, 15);
  // The point is 0.1 above the floor, inside the cell of the crop. Nine are given, so four taps
  // cannot run out.
  for (int i = 0; i < 4; ++i) Play.Tap(Vec3(8, GROUND + 0.6f, 11));
  EXPECT_EQ(Play.At(HERE).DecorId(), 7) << "bone meal makes it ripe";
}

}  // namespace
}  // namespace Qel::Quarvo
