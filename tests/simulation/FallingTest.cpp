// Blocks that need a floor fall or break when it goes.
#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "native/BlockDatas.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IMovingManager.h"
#include "simulation/growth/EvolutionStrategies.h"
#include "simulation/moving/MovingBlocks.h"
#include "simulation/weather/WeatherController.h"
#include "tests/support/game/TestPlay.h"
#include "world/BlockChangedData.h"
#include "world/Chunk.h"
#include "world/IWorld.h"
#include "world/VoxelPtr.h"

namespace Qel::Quarvo {
namespace {

constexpr auto UPPER = DimensionType::Upper;
// The usual opening of a test here is a stone at this place with a loose block on top. Digging the
// stone away starts the fall.
constexpr Vector3i HIGH{14, 12, 8};  // some blocks above the ground

void Dig(TestPlay& play, Vector3i place) { play.Services().GeneralBuildManager()->Dig(UPPER, place, nullptr, false); }

TEST(Falling, AStackOfSandLandsInOrderAndStoneStays) {
  TestPlay play;
  play.Set(HIGH, ItemId::Stone);
  // Only the third block of sand gets DecorId 1. It has to be the third from below after landing
  // too, so blocks that overtook each other on the way would be found out.
  for (int i = 1; i <= 3; ++i) play.Set(HIGH + Vector3i(0, i, 0), ItemId::Sand, uint8_t(i == 3));
  play.Set(HIGH + Vector3i(0, 4, 0), ItemId::Stone);
  Dig(play, HIGH);
  // This is asked before any tick: the fall is already registered when the digging returns. After
  // 60 ticks the manager must be empty again.
  EXPECT_FALSE(play.Services().MovingManager()->IsEmpty());
  play.Tick(60);
  for (int i = 1; i <= 3; ++i) {
    const BlockData landed = play.At({HIGH.x, TestPlay::GROUND + i, HIGH.z});
    EXPECT_EQ(landed.ItemId(), ItemId::Sand) << i;
    EXPECT_EQ(landed.DecorId(), i == 3) << i;
    EXPECT_FALSE(landed.IsFalling());
  }
  EXPECT_EQ(play.Id(HIGH + Vector3i(0, 4, 0)), ItemId::Stone);
  EXPECT_TRUE(play.Services().MovingManager()->IsEmpty());
}

TEST(Falling, AnAnvilThatLandsInATripwirePartsItFromItsNeighbours) {
  TestPlay play;
  const Vector3i wire(HIGH.x, TestPlay::GROUND + 1, HIGH.z);
  // The wires start with the top bit and all four low bits set. When the middle one is crushed,
  // its two neighbours must lose the low bits and keep 0x80.
  constexpr uint8_t JOINED = 0x80 | 15;
  for (int x : {-1, 0, 1}) play.Set(wire + Vector3i(x, 0, 0), BlockData(ItemId::Tripwire, 0).WithAdditional(JOINED));
  play.Set(HIGH, ItemId::Stone);
  play.Set(HIGH + Vector3i::Up, ItemId::Anvil);
  Dig(play, HIGH);
  play.Tick();
  struct Listener {
    std::vector<Vector3i> Places;
    void OnBlockChanged(const BlockChangedData& changes) {
      for (const BlockChangedDataItem& change : changes) Places.push_back(change.WorldBlockPos);
    }
  } heard;
  Core::Subscriptions subscriptions;
  // The listener joins one tick after the digging, so the changes made by the digging itself are
  // not on its list. The subscriptions are declared after the listener and so end before it does.
  subscriptions.Add<&Listener::OnBlockChanged>(play.World().BlockChanged, &heard);
  play.Tick(60);
  EXPECT_EQ(play.Id(wire), ItemId::Anvil);
  for (int x : {-1, 1}) {
    EXPECT_EQ(play.At(wire + Vector3i(x, 0, 0)).AdditionalData(), 0x80) << x;
    // One notice for each neighbour is the rule. With none, others would keep the old joined wire,
    // and with two the same change would be handled twice.
    EXPECT_EQ(std::ranges::count(heard.Places, wire + Vector3i(x, 0, 0)), 1) << "others hear of it";
  }
}

TEST(Falling, ASaveFindsWhatIsInTheAir) {
  TestPlay play;
  play.Set(HIGH, ItemId::Stone);
  play.Set(HIGH + Vector3i::Up, ItemId::Gravel);
  Dig(play, HIGH);
  play.Tick(3);
  play.Save();
  // Whatever was not written by then is lost here. Gravel at ground level afterwards shows that
  // the save stored it as landed, although it was still falling three ticks after the digging.
  play.Crash();
  EXPECT_EQ(play.Id({HIGH.x, TestPlay::GROUND + 1, HIGH.z}), ItemId::Gravel);
}

TEST(Falling, SnowThatASaveSetsDownInSnowAddsItsLayers) {
  // With 2n + 1 sixteenths for n layers below eight, 2 and 3 layers make 5, or 11. For 3 and 6 the
  // sum is 9: eight fill the lower cell with 16, and the ninth gives 3 in the cell above. Snow
  // from the land counts as one layer, so two of them make 5.
  constexpr struct {
    int Lying, Falling;  // number of layers; 0: as generated with the land
    int Height;          // in sixteenths; above 16 in the cell above
  } cases[] = {{0, 0, 5}, {2, 3, 11}, {4, 4, 16}, {3, 6, 16 + 3}};
  for (const auto& [lying, falling, height] : cases) {
    TestPlay play;
    const auto snow = [](int layers) { return layers ? Freezing::SnowOf(layers) : BlockDatas::SnowBlockThin; };
    const Vector3i ground(HIGH.x, TestPlay::GROUND + 1, HIGH.z);
    play.Set(ground, snow(lying));
    play.Set(HIGH, ItemId::Stone);
    play.Set(HIGH + Vector3i::Up, snow(falling));
    Dig(play, HIGH);
    play.Tick(2);
    // Raising the hook directly does what a save does with falling blocks, but writes nothing. Two
    // ticks are too few for the landing, so the hook is what sets the snow down.
    play.Services().World()->PreSaveHook.Raise();
    const BlockData above = play.At(ground + Vector3i::Up);
    EXPECT_EQ(play.At(ground).HeightRaw() + (above.ItemId() == ItemId::Snow ? above.HeightRaw() : 0), height)
        << lying << " and " << falling;
  }
}

TEST(Falling, LeavingInTheRainAtAnyMomentLosesAndDoublesNothing) {
  constexpr int TIMES = 20;
  TestPlay play({.GameType = GameType::Creative, .Device = KitloCore::DevicePerformance::High});
  // The whole column is searched, because sand that was set down halfway would be as much a
  // mistake as sand that is missing.
  const auto landed = [&] {
    int count = 0;
    for (int y = 0; y < Chunk::SIZE_Y; ++y) count += play.Id({HIGH.x, y, HIGH.z}) == ItemId::Sand;
    return count;
  };
  play.Services().WeatherController()->SetCreativeWeather(KitloCore::WeatherType::Rain);
  for (int i = 1; i <= TIMES; ++i) {
    const Vector3i top = HIGH + Vector3i(0, 30, 0);
    play.Set(top, ItemId::Stone);
    play.Set(top + Vector3i::Up, ItemId::Sand);
    Dig(play, top);
    // The moment of leaving moves from tick 2 to tick 40, which covers the start of the fall, its
    // course and the time after it.
    play.Tick(i * 2);
    play.ComeBack();
    // The sand of earlier rounds stays, so after round i there must be exactly i blocks. One fewer
    // means a loss and one more a double. The assertion ends the test, as later counts would all
    // be off.
    ASSERT_EQ(landed(), i);
    ASSERT_EQ(play.Services().WeatherController()->WeatherType(), KitloCore::WeatherType::Rain);
  }
}

TEST(Falling, AColumnThatUnloadsTakesItsFallsAlong) {
  TestPlay play;
  play.Set(HIGH, ItemId::Stone);
  play.Set(HIGH + Vector3i::Up, ItemId::Gravel);
  Dig(play, HIGH);
  play.Tick(3);
  play.Unload(HIGH);
  // The manager must let go of the fall together with its column. The gravel is not lost by this,
  // for it lies on the ground when the column is back.
  EXPECT_TRUE(play.Services().MovingManager()->IsEmpty());
  play.Load();
  EXPECT_EQ(play.Id({HIGH.x, TestPlay::GROUND + 1, HIGH.z}), ItemId::Gravel);
}

TEST(Falling, WithoutAnyFloorItStopsAtTheLowestCell) {
  TestPlay play;
  // The column is emptied down to height 0, so the fall meets no block at all. The lowest cell has
  // to stop it, or it would be set down outside the world.
  play.Fill({HIGH.x, 0, HIGH.z}, {HIGH.x, TestPlay::GROUND, HIGH.z}, BlockData());
  play.Set(HIGH, ItemId::Stone);
  play.Set(HIGH + Vector3i::Up, ItemId::Sand);
  Dig(play, HIGH);
  play.Tick(2);
  play.Services().World()->PreSaveHook.Raise();
  EXPECT_EQ(play.Id({HIGH.x, 0, HIGH.z}), ItemId::Sand);
}

TEST(Falling, ItStopsWhereAnotherMovesAndLeavesHimHisCell) {
  TestPlay play;
  // Only the address of this number matters. It stands for some other owner of the cell, different
  // from whatever moves the sand.
  const int other = 0;
  const Vector3i taken = HIGH - Vector3i(0, 3, 0);
  const Vector3iD cells[] = {{taken, UPPER}};
  IMovingManager& moving = *play.Services().MovingManager();
  ASSERT_TRUE(moving.RegisterPoints(cells, &other));
  play.Set(HIGH, ItemId::Stone);
  play.Set(HIGH + Vector3i::Up, ItemId::Sand);
  Dig(play, HIGH);
  play.Tick(60);
  // The sand comes to rest in the registered cell itself, three below its old floor, yet the
  // registration of the other owner stays. Only the call below releases it, and then nothing of
  // the fall may be left in the manager.
  EXPECT_EQ(play.Id(taken), ItemId::Sand);
  EXPECT_TRUE(moving.Blocked(cells[0]));
  moving.UnRegisterPoints(cells);
  EXPECT_TRUE(moving.IsEmpty());
}

TEST(Pushing, ABlockArrivesOneCellFartherAndTellsItsOwnerOnce) {
  TestPlay play;
  struct Owner {
    std::unique_ptr<IPushedBlockController> Block = PushedBlockControllerFactory::Get();
    std::vector<Vector3i> Arrived;
    void OnArrived(Vector3i, Vector3i to, BlockData, IPushedBlockController&) {
      Arrived.push_back(to);
      // The owner frees the block while the block is still raising its event. The controller must
      // therefore not touch its own members once the event has been raised.
      Block.reset();  // destroys the block inside its own call
    }
  } slow, hasty;
  for (Owner* owner : {&slow, &hasty}) {
    // The subscription lives until the end of the loop body and so outlasts the block that it
    // belongs to. Its end must not reach into the destroyed event.
    auto life = owner->Block->FallFinished.Subscribe(
        Engine::Delegate<Vector3i, Vector3i, BlockData, IPushedBlockController&>::Bind<&Owner::OnArrived>(owner));
    owner->Block->Init(UPPER, HIGH, BlockData(ItemId::Stone, 0), play.Services(), Direction::North);
    if (owner == &hasty) owner->Block->SetFallingBlock();
    play.Tick(2);
    // After two ticks only the hurried block has arrived, so the expected size is 1 for it and 0
    // for the other. Five ticks later both lists must hold the same single place, so the hurried
    // one has not arrived twice.
    EXPECT_EQ(owner->Arrived.size(), owner == &hasty);
    play.Tick(5);
    EXPECT_EQ(owner->Arrived, std::vector{HIGH + Vector3i::Forward});
  }
}

TEST(Falling, WhatMeetsASlabBreaksAndPlantsBreakWhereTheyStand) {
  TestPlay play;
  const Vector3i ground{HIGH.x, TestPlay::GROUND + 1, HIGH.z};
  // The slab fills its cell only in part, so the sand can neither land in that cell nor stay on
  // top of it. It ends as a dropped item and leaves the slab alone.
  play.Set(ground, ItemId::Stone_Slab);
  play.Set(HIGH, ItemId::Stone);
  play.Set(HIGH + Vector3i::Up, ItemId::Sand);
  Dig(play, HIGH);
  play.Tick(60);
  EXPECT_EQ(play.Id(ground), ItemId::Stone_Slab);
  EXPECT_EQ(play.Id(ground + Vector3i::Up), ItemId::Air);
  EXPECT_FALSE(play.Services().DropManager()->Items().empty());

  const Vector3i meadow{4, TestPlay::GROUND, 4};
  play.Set(meadow + Vector3i::Up, ItemId::Dandelion);
  // No tick follows this digging. A plant does not fall: it is gone by the time the call returns.
  Dig(play, meadow);
  EXPECT_EQ(play.Id(meadow + Vector3i::Up), ItemId::Air);
}

TEST(Falling, AFloatingSheetCrumblesWhereSomebodySteps) {
  TestPlay play;
  play.Fill(HIGH, HIGH + Vector3i(1, 0, 1), BlockData(ItemId::Sand, 0));
  // Filling the cells does not start a fall, so the sheet hangs in the air until one cell is
  // checked. The far corner is looked at as well, to show that the check spreads over the whole
  // sheet.
  play.Services().GeneralBuildManager()->CheckGroundPtr(VoxelPtr(play.World(), UPPER, HIGH));
  play.Tick(80);
  for (Vector3i corner : {Vector3i(0, 0, 0), Vector3i(1, 0, 1)})
    EXPECT_EQ(play.Id(HIGH + corner), ItemId::Air) << corner.ToString();
}

}  // namespace
}  // namespace Qel::Quarvo
