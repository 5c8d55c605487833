// What random ticks do: the passes themselves, and each kind of change by itself.
#include "simulation/growth/EvolutionManager.h"

#include <gtest/gtest.h>

#include <stdexcept>

#include "entities/Entity.h"
#include "helpers/values/Conversions.h"
#include "native/BlockDatas.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IInputController.h"
#include "simulation/AfterPass.h"
#include "simulation/growth/EvolutionStrategies.h"
#include "tests/support/game/TestPlay.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

// Cells at this height are the surface itself. GROUND + 1 is the first free layer, so crops, snow,
// ice and saplings are set there and their soil one cell lower.
constexpr int GROUND = TestPlay::GROUND;

struct DayPlay : TestPlay {
  DayPlay() {
    // The crops test takes 6000 for day and 18000 for night. A tick follows the change both times
    // before anything is evolved, so that the passes run after the play has moved on with the new
    // hour.
    Services().VantorEvents()->SetTime(6000);
    Tick();
  }
};

// Runs random ticks of one place, with all that follows.
template <class Strategy>
void Evolve(TestPlay& play, Vector3i place, int times = 1) {
  // The strategy and the loop share this object: the strategy receives it when it is built, and
  // the loop runs it after each pass. Running it for another instance would leave this strategy's
  // postponed work undone.
  AfterPass after;
  Strategy strategy(play.Services(), after, EvolutionStrategyType::None);
  for (int i = 0; i < times; ++i) {
    // The cell is looked up anew in every round, because an earlier round may have changed it. The
    // chunk is dereferenced at once, so the place must lie in a loaded column.
    const BlockDataPosition at = play.World().GetBlockDataPosition(place);
    EvolvedBlocks evolved;
    strategy.Evolve(evolved, *at.Chunk, at.InChunkPos);
    // The order is pass, then events for what changed, then the postponed work. Each round has its
    // own list of changes, so no change is announced twice.
    play.World().RaiseUpdatedBlockEvents(evolved);
    after.Run();
  }
  // There is one tick at the end however many rounds were asked for. A call with 200 rounds
  // therefore gives the cell 200 picks while the world moves on by a single tick, and the time of
  // day hardly changes.
  play.Tick();
}

}  // namespace

TEST(Evolution, PassesReachTheLandAroundThePlayerWhileHePlays) {
  TestPlay play;
  // This covers 16 by 16 cells of grass with stone, which makes every one of the 256 a candidate
  // for turning to dirt. The count of dirt then measures how many cells the passes have reached.
  play.Fill({0, GROUND + 1, 16}, {15, GROUND + 1, 31}, BlockData(ItemId::Stone, 0));
  const auto turned = [&] {
    int count = 0;
    for (int x = 0; x < 16; ++x)
      for (int z = 16; z < 32; ++z) count += play.Id({x, GROUND, z}) == ItemId::Dirt;
    return count;
  };
  // With a chance of 1 in 1365 per tick, a cell is picked at least once in 200 ticks with a
  // probability of about 0.136. Of 256 cells that makes about 35, so the limits of 8 and 80 leave
  // wide room for chance.
  play.Tick(200);
  const int some = turned();
  EXPECT_GT(some, 8);  // of 256, each is picked once in 1365 ticks
  EXPECT_LT(some, 80);
  // Out of gameplay the passes must stop altogether. That is why the count is compared for
  // equality here, while the first one only had to fall between two limits.
  play.Services().InputController()->SetInGameplay(false);
  play.Tick(200);
  EXPECT_EQ(turned(), some);
}

TEST(Evolution, GrassUnderSomethingOpaqueTurnsToDirt) {
  TestPlay play;
  const struct {
    ItemId Above;
    ItemId Ground;
  } cases[] = {{ItemId::Stone, ItemId::Dirt},
               {ItemId::Glass, ItemId::Grass_Block},
               {ItemId::Leaves, ItemId::Grass_Block},
               {ItemId::Flowing_Water, ItemId::Grass_Block},
               {ItemId::Air, ItemId::Grass_Block}};
  for (const auto& [above, ground] : cases) {
    // Both cells are written again for each case. The first case leaves dirt behind, and without
    // this the later ones would start from dirt and could not show that grass stays.
    play.Set({4, GROUND, 4}, ItemId::Grass_Block);
    play.Set({4, GROUND + 1, 4}, above);
    play.Tick(2);
    Evolve<TurnToDirt>(play, {4, GROUND, 4});
    EXPECT_EQ(play.Id({4, GROUND, 4}), ground) << int(above);
  }
}

TEST(Evolution, IceAndSnowMeltBesideALightAndWhatStoodOnThemFalls) {
  TestPlay play;
  const Vector3i ice{4, GROUND + 1, 4}, snow{10, GROUND + 1, 4};
  play.Set(ice, ItemId::Ice);
  play.Set(snow, BlockDatas::SnowBlockThin);
  play.Tick(2);
  // These two passes are the control: the same strategy runs on the same cells before any torch is
  // there. Without them a melting that needs no light would go unnoticed.
  Evolve<Melting>(play, ice);
  Evolve<Melting>(play, snow);
  EXPECT_EQ(play.Id(ice), ItemId::Ice);  // it does not melt by day without a light
  EXPECT_EQ(play.Id(snow), ItemId::Snow);

  play.Set(ice + Vector3i(1, 0, 0), ItemId::Torch);
  play.Set(snow + Vector3i(1, 0, 0), ItemId::Torch);
  // This torch is not only a light but also the thing that stands on the ice. When the ice has
  // become water it has no floor left, and its cell must be empty at the end.
  play.Set(ice + Vector3i::Up, ItemId::Torch);
  play.Tick(2);
  Evolve<Melting>(play, ice);
  Evolve<Melting>(play, snow);
  EXPECT_EQ(play.Id(ice), ItemId::Flowing_Water);
  EXPECT_EQ(play.Id(snow), ItemId::Air);
  EXPECT_EQ(play.Id(ice + Vector3i::Up), ItemId::Air);
}

// --- Plants

TEST(Evolution, CropsRipenByDayOnFarmland) {
  DayPlay play;
  const struct {
    ItemId Plant;
    int Ripe;
  } cases[] = {{ItemId::Crops, 7}, {ItemId::Carrot_Block, 7}, {ItemId::Potato_Block, 7}, {ItemId::Beetroot_Block, 7}};
  const Vector3i place{4, GROUND + 1, 4};
  for (const auto& [plant, ripe] : cases) {
    // The soil is renewed for each plant, with the highest moisture the farmland test expects, so
    // that dryness never holds a plant back and no case depends on the soil of the one before.
    play.Set(place + Vector3i::Down, BlockData(ItemId::Farmland, 7));
    play.Set(place, plant);
    // There are far more picks than the seven stages need. The check therefore shows two things:
    // the plant gets to stage 7, and further picks do not carry it past that.
    Evolve<Growing>(play, place, 200);
    EXPECT_EQ(play.At(place).DecorId(), ripe) << int(plant);
  }
  // A new plant at stage 0 replaces the ripe beetroot on the same farmland. Only the hour differs
  // from the cases above, so a stage still at 0 after 100 picks is due to the night.
  play.Set(place, ItemId::Crops);
  play.Services().VantorEvents()->SetTime(18000);
  play.Tick();
  Evolve<Growing>(play, place, 100);
  EXPECT_EQ(play.At(place).DecorId(), 0);  // crops do not grow at night
}

TEST(Evolution, StemsSetTheirFruitOnceAndOnlyWhereThereIsRoom) {
  DayPlay play;
  const Vector3i free{4, GROUND + 1, 4}, walled{12, GROUND + 1, 4};
  for (Vector3i stem : {free, walled}) {
    play.Set(stem + Vector3i::Down, BlockData(ItemId::Farmland, 7));
    play.Set(stem, ItemId::Melon_Stem);
  }
  // For side = -1 and side = 1 this sets stone along x and along z, which closes all four
  // neighbours of the second stem. The first stem keeps its four sides open.
  for (int side : {-1, 1}) {
    play.Set(walled + Vector3i(side, 0, 0), ItemId::Stone);
    play.Set(walled + Vector3i(0, 0, side), ItemId::Stone);
  }
  Evolve<Growing>(play, free, 300);
  Evolve<Growing>(play, walled, 300);
  // All 300 picks go to the stem, which is many more than it needs to ripen. A melon on one side
  // and air on the opposite one show that the later picks add no second fruit there.
  EXPECT_EQ(play.Id(free + Vector3i(1, 0, 0)), ItemId::Melon_block);  // to the East
  EXPECT_EQ(play.Id(free + Vector3i(-1, 0, 0)), ItemId::Air);
  // Stage 8 stands for a stem that has set its fruit, and the walled one waits at 7, fully grown.
  // The facing read here is North although the fruit lies at x + 1, so do not take the one for the
  // other.
  EXPECT_EQ(play.At(free).DecorId(), 8);
  EXPECT_EQ(play.At(free).FaceDirection(), Direction::North);
  EXPECT_EQ(play.At(walled).DecorId(), 7);
}

TEST(Evolution, CactusAndCaneGrowThreeBlocksHigh) {
  TestPlay play;
  // Counts upwards from the foot and ends at the first cell with another id. A gap would end the
  // count too, so the result is the height of one unbroken column.
  const auto height = [&](Vector3i foot, ItemId id) {
    int count = 0;
    while (play.Id(foot + Vector3i(0, count, 0)) == id) ++count;
    return count;
  };
  const Vector3i cactus{4, GROUND + 1, 4}, wet{8, GROUND + 1, 12}, dry{12, GROUND + 1, 4};
  play.Set(cactus + Vector3i::Down, ItemId::Sand);
  play.Set(cactus, ItemId::Cactus);
  // The water lies beside the block under the cane, not beside the cane itself. The dry cane gets
  // no water and must stay one block high, which shows that water is what makes the difference.
  play.Set(wet + Vector3i(1, -1, 0), ItemId::Flowing_Water);
  play.Set(wet, ItemId::Sugar_Canes);
  play.Set(dry, ItemId::Sugar_Canes);
  // The offsets i % 3 are 0, 1, 2, 0 and 1, so the picks climb with the plant. The third one hits
  // the topmost block of a full-grown plant, where a fourth would have to come from, and the last
  // two try the lower blocks again.
  for (Vector3i foot : {cactus, wet, dry})
    for (int i = 0; i < 5; ++i) Evolve<Growing>(play, foot + Vector3i(0, i % 3, 0));
  EXPECT_EQ(height(cactus, ItemId::Cactus), 3);
  EXPECT_EQ(height(wet, ItemId::Sugar_Canes), 3);
  EXPECT_EQ(height(dry, ItemId::Sugar_Canes), 1);
}

TEST(Evolution, AllSaplingsBecomeTrees) {
  TestPlay play;
  const Vector3i place{8, GROUND + 1, 8};
  // The player stands two cells aside, because a trunk does not grow into him. The end of this
  // test puts him in the sapling's cell on purpose.
  play.Stand(place + Vector3i(2, 0, 0));
  for (uint8_t kind = 0; kind < 6; ++kind) {
    // Everything above the ground is cleared, 30 layers high and well past the place on each side.
    // Otherwise the trunk and crown of one kind could take the room of the next.
    play.Fill({-8, GROUND + 1, -8}, {24, GROUND + 30, 24}, BlockData());
    play.Set(place, ItemId::Sapling, kind);
    // A sapling need not grow at the first pick, so it gets 60. Once the trunk stands in this
    // cell, the picks that are left meet wood instead of a sapling.
    Evolve<Growing>(play, place, 60);
    EXPECT_EQ(play.Id(place), ItemId::Wood) << int(kind);
    EXPECT_EQ(play.Id(place + Vector3i::Up), ItemId::Wood) << int(kind);
  }
  play.Fill({-8, GROUND + 1, -8}, {24, GROUND + 30, 24}, BlockData());
  play.Set(place, ItemId::Sapling);
  // With stone two cells up, only one free cell is left over the sapling. This is the first of
  // three obstacles, and each is taken away before the next is tried so that only one can be the
  // reason.
  play.Set(place + Vector3i(0, 2, 0), ItemId::Stone);
  Evolve<Growing>(play, place, 60);
  EXPECT_EQ(play.Id(place), ItemId::Sapling);  // no room for a tree
  play.Set(place + Vector3i(0, 2, 0), ItemId::Air);
  play.Stand(place);
  Evolve<Growing>(play, place, 60);
  EXPECT_EQ(play.Id(place), ItemId::Sapling) << "the trunk would bury the player";
  play.Stand(place + Vector3i(2, 0, 0));
  // The cow is asserted, not merely expected. If she were missing, the sapling would be free to
  // grow and the check below would fail for a reason that has nothing to do with the rule.
  ASSERT_TRUE(play.Spawn(EntityId::Cow, place));
  Evolve<Growing>(play, place, 60);
  EXPECT_EQ(play.Id(place), ItemId::Sapling) << "the trunk would bury the cow";
}

TEST(Evolution, GrassSpreadsInTheLight) {
  DayPlay play;
  play.Set({4, GROUND, 4}, ItemId::Dirt);
  // The third argument is the DecorId, so this is dirt of another kind. It gets the same light and
  // the same single pick as the plain dirt but must stay as it is.
  play.Set({10, GROUND, 4}, ItemId::Dirt, 2);
  Evolve<Growing>(play, {4, GROUND, 4});
  Evolve<Growing>(play, {10, GROUND, 4});
  EXPECT_EQ(play.Id({4, GROUND, 4}), ItemId::Grass_Block);
  EXPECT_EQ(play.Id({10, GROUND, 4}), ItemId::Dirt);
}

TEST(Evolution, LeavesStayWithinSevenStepsOfATrunk) {
  TestPlay play;
  const struct {
    const char* Name;
    int Steps;
    uint8_t Additional;
    ItemId Expected;
  } cases[] = {{"near", 2, 0, ItemId::Leaves},
               {"just held", 7, 0, ItemId::Leaves},
               {"too far", 8, 0, ItemId::Air},
               {"set by somebody", 8, 1, ItemId::Leaves}};
  for (const auto& [name, steps, additional, expected] : cases) {
    // The whole row is cleared between cases, so that no leaves or wood from the last one can hold
    // the leaf under test. It hangs at height 20, away from the land.
    play.Fill({0, 20, 4}, {15, 20, 4}, BlockData());
    play.Set({0, 20, 4}, ItemId::Wood);
    // The trunk is at x = 0 and leaves fill x = 1 up to steps, so the last leaf is exactly that
    // many steps away. At 7 it stays, at 8 it goes, and an additional byte of 1 keeps it even at
    // 8.
    play.Fill({1, 20, 4}, {steps, 20, 4}, BlockData(ItemId::Leaves, 0).WithAdditional(additional));
    Evolve<Decay>(play, {steps, 20, 4});
    EXPECT_EQ(play.Id({steps, 20, 4}), expected) << name;
  }
}

TEST(Evolution, MyceliumSpreadsAndWhatStoodThereSpills) {
  TestPlay play;
  const Vector3i place{4, GROUND, 4}, dirt = place + Vector3i(1, 0, 0);
  play.Set(place, ItemId::Mycelium);
  play.Set(dirt, ItemId::Dirt);
  play.Set(dirt + Vector3i::Up, ItemId::Dandelion);
  // A single pick need not spread the mycelium to this very cell, so up to 20 are tried. The loop
  // ends at the first success, and the checks below then look at one spreading only.
  for (int i = 0; i < 20 && play.Id(dirt) != ItemId::Mycelium; ++i) Evolve<MushroomFarm>(play, place);
  EXPECT_EQ(play.Id(dirt), ItemId::Mycelium);
  EXPECT_EQ(play.Id(dirt + Vector3i::Up), ItemId::Air);
  // Exactly one item: the dandelion leaves its cell as a drop when the soil under it turns, and it
  // neither vanishes nor drops twice.
  EXPECT_EQ(play.Services().DropManager()->Items().size(), 1u);

  const Vector3i mushroom = dirt + Vector3i::Up;
  // The whole chunk gets mycelium, so that soil can no longer be what limits the mushrooms in the
  // second half.
  play.Fill({0, GROUND, 0}, {15, GROUND, 15}, BlockData(ItemId::Mycelium, 0));
  play.Set(mushroom, ItemId::Red_Mushroom);
  Evolve<MushroomFarm>(play, mushroom, 200);
  int count = 0;
  // The square is 5 by 5 cells on the level of the first mushroom and has it in the middle. The
  // seven therefore include the one that was planted: six have been added.
  for (int x = -2; x <= 2; ++x)
    for (int z = -2; z <= 2; ++z) count += play.Id(mushroom + Vector3i(x, 0, z)) == ItemId::Red_Mushroom;
  EXPECT_EQ(count, 7);  // seven in all: no more grow then
}

// --- Water, snow and soil

TEST(Evolution, FarmlandNeedsWaterWithinFourBlocks) {
  TestPlay play;
  // The water lies one layer below the farmland. At a distance of 4 the soil must become fully
  // moist. At 5 it must dry out, turn to dirt and lose its plant.
  const struct {
    int Distance;
    int Moisture;
    ItemId Ground, Plant;
  } cases[] = {{4, 7, ItemId::Farmland, ItemId::Crops}, {5, 0, ItemId::Dirt, ItemId::Air}};
  for (const auto& [distance, moisture, ground, plant] : cases) {
    play.Fill({0, GROUND, 0}, {15, GROUND, 15}, BlockDatas::GrassBlock);
    // The moisture starts at 3, between the two ends. Eight passes must carry it up to 7 in one
    // case and down to 0 in the other, so neither result can be a leftover of the start.
    play.Set({4, GROUND, 4}, ItemId::Farmland, 3);
    play.Set({4, GROUND + 1, 4}, ItemId::Crops);
    // This row of dirt wipes out the water of the case before. If the block at x = 8 stayed, the
    // second case would still have water at a distance of 4 and would never dry.
    play.Fill({0, GROUND - 1, 4}, {15, GROUND - 1, 4}, BlockDatas::DirtBlock);
    play.Set({4 + distance, GROUND - 1, 4}, ItemId::Flowing_Water);
    Evolve<FarmlandUpdating>(play, {4, GROUND, 4}, 8);
    EXPECT_EQ(play.Id({4, GROUND, 4}), ground) << distance;
    EXPECT_EQ(play.At({4, GROUND, 4}).DecorId(), moisture) << distance;
    EXPECT_EQ(play.Id({4, GROUND + 1, 4}), plant) << distance;
  }
  EXPECT_FALSE(play.Services().DropManager()->Items().empty());  // the plant has dropped its seeds
}

TEST(Evolution, SnowPilesUpInTheOpenAndWaterFreezesFromTheShore) {
  TestPlay play;
  const Vector3i ground{4, GROUND, 4}, snow = ground + Vector3i::Up;
  // The pick is the ground, but the snow appears in the cell above it. The same holds for water
  // below, where the picked cell is the one under it.
  Evolve<Freezing>(play, ground);
  EXPECT_EQ(play.At(snow).AdditionalData(), 1);
  // After the first pick there is one layer, and six more make seven. The heights in this suite
  // fit 2n + 1 sixteenths for n layers below eight, so seven give 15. The next pick completes the
  // block.
  Evolve<Freezing>(play, snow, 6);
  EXPECT_EQ(play.Id(snow), ItemId::Snow);
  EXPECT_EQ(play.At(snow).HeightRaw(), 15);
  Evolve<Freezing>(play, snow);
  EXPECT_EQ(play.Id(snow), ItemId::Snow_Block);

  play.Set({8, GROUND + 3, 4}, ItemId::Stone);
  Evolve<Freezing>(play, {8, GROUND, 4});
  EXPECT_EQ(play.Id({8, GROUND + 1, 4}), ItemId::Air);  // under a roof

  // The pool is 5 by 5, from x = 3 to 7 and z = 9 to 13. Its middle (5, 11) has water on all
  // sides, while (3, 11) touches the shore, so only the second may freeze.
  play.Fill({3, GROUND, 9}, {7, GROUND, 13}, BlockDatas::WaterBlock);
  // The lily pad floats on the cell that will freeze. It must leave its place and turn up as the
  // only dropped item.
  play.Set({3, GROUND + 1, 11}, BlockDatas::BlockLilyPad);
  Evolve<Freezing>(play, {5, GROUND - 1, 11});
  Evolve<Freezing>(play, {3, GROUND - 1, 11});
  EXPECT_EQ(play.Id({5, GROUND, 11}), ItemId::Flowing_Water);  // too far from the shore to freeze
  EXPECT_EQ(play.Id({3, GROUND, 11}), ItemId::Ice);
  EXPECT_EQ(play.Id({3, GROUND + 1, 11}), ItemId::Air);
  EXPECT_EQ(play.Services().DropManager()->Items().size(), 1u);

  // This cell lies on the shore like the one that froze, and only the stone six layers up tells
  // them apart. A roof counts from that far too, not just right over the water.
  play.Set({3, GROUND + 6, 12}, ItemId::Stone);
  Evolve<Freezing>(play, {3, GROUND - 1, 12});
  EXPECT_EQ(play.Id({3, GROUND, 12}), ItemId::Flowing_Water);  // under a roof
}

TEST(Evolution, SnowStaysLowBesideBuildingsAndWhereSomebodyIs) {
  TestPlay play;
  const Vector3i snow{4, GROUND + 1, 4};
  const struct {
    const char* Name;
    ItemId Beside;
    bool HasAnimal, GrowsOn;
  } CASES[] = {{"a fence", ItemId::Oak_Fence, false, false},  {"planks", ItemId::Wooden_Planks, false, false},
               {"a tree", ItemId::Wood, false, true},         {"rock", ItemId::Stone, false, true},
               {"an animal in it", ItemId::Air, true, false}, {"the animal has gone", ItemId::Air, false, true}};
  for (const auto& c : CASES) {
    // Each case starts again from one layer. Nine picks would be enough to fill it, so a result of
    // 3 means that the growth was held back and not that time ran out.
    play.Set(snow, Freezing::SnowOf(1));
    // The block is set two cells along x and one along z, so it is no direct neighbour of the
    // snow. Writing Air in the last two cases also clears the rock of the case before.
    play.Set(snow + Vector3i(2, 0, -1), c.Beside);
    Entity* animal = c.HasAnimal ? play.Spawn(EntityId::Sheep, snow) : nullptr;
    Evolve<Freezing>(play, snow, 9);
    EXPECT_EQ(play.At(snow), Freezing::SnowOf(c.GrowsOn ? Freezing::FULL_SNOW : 3)) << c.Name;
    // The animal must be gone before the next round, because the last case expects snow in the
    // very same cell to grow again.
    if (animal) play.Services().EntityLifeCycleSystem()->DisposeEntity(animal->Chunk(), *animal);
  }
  play.Stand(snow);
  play.Set(snow, Freezing::SnowOf(1));
  Evolve<Freezing>(play, snow, 9);
  EXPECT_EQ(play.At(snow), Freezing::SnowOf(3)) << "the player in it";

  const Vector3i border{14, GROUND + 1, 4};  // a fence may stand behind it
  // The cell at x = 16 belongs to the next column, which is now away. What cannot be looked at
  // counts like a building, so the snow stops at three layers.
  play.Unload(border + Vector3i(2, 0, 0));
  play.Set(border, Freezing::SnowOf(1));
  Evolve<Freezing>(play, border, 9);
  EXPECT_EQ(play.At(border), Freezing::SnowOf(3)) << "beside land that is not loaded";
  play.Load();

  const Vector3i step{8, GROUND + 2, 8};
  play.Set(step + Vector3i::Down, ItemId::Stone);
  // The snow begins with four layers, above the three at which it otherwise stops. The result is
  // still four: an obstacle ends the growth but does not take layers away.
  play.Set(step, Freezing::SnowOf(4));
  // The sheep is lifted by half a block. It then stands on the snow rather than at the bottom of
  // its cell, and must be noticed all the same.
  play.Spawn(EntityId::Sheep, step)->SetPosition(ToV3(step) + Engine::Vec3(0, 0.5f, 0));
  Evolve<Freezing>(play, step, 9);
  EXPECT_EQ(play.At(step), Freezing::SnowOf(4)) << "an animal on it, half a block high";

  EXPECT_FALSE(Freezing::IsCoveredBySnow(BlockData(ItemId::Oak_fence_gate, 0), BlockDatas::AirBlock));
}

TEST(Evolution, EachPickHasItsStrategies) {
  using enum EvolutionStrategyType;
  using Pick = EvolutionManager::EvolutionRestrictions;
  // The lists are compared element by element, so the order counts as well as the contents. Dirt
  // gives Growing and then Random when nothing is restricted, and only Random for Pick::Fire.
  const struct {
    ItemId Id;
    Pick For;
    std::vector<EvolutionStrategyType> Strategies;
  } CASES[] = {{ItemId::Stone, Pick::None, {Random}}, {ItemId::Dirt, Pick::None, {Growing, Random}},
               {ItemId::Dirt, Pick::Fire, {Random}},  {ItemId::Fire, Pick::None, {Burning, Random}},
               {ItemId::Fire, Pick::Fire, {Burning}}, {ItemId::Flowing_Lava, Pick::Lava, {SpreadFireFromLava}},
               {ItemId::Dirt, Pick::Spawn, {Spawn}}};
  DayPlay play;
  EvolutionManager manager(play.Services());
  Chunk& chunk = *play.World().GetBlockDataPosition({8, GROUND, 3}).Chunk;
  for (const auto& test : CASES)
    EXPECT_EQ(manager.GetEvolutionStrategyType(chunk, BlockData(test.Id, 0), GROUND, test.For), test.Strategies)
        << int(test.Id) << " for " << int(test.For);
  EvolvedBlocks evolved;
  EXPECT_NO_THROW(manager.Evolve(evolved, chunk, {8, GROUND, 3}, Random));
  // The enumeration has types that the manager cannot run. Asking it for one of these is an error
  // that must be thrown, not a pass that silently does nothing.
  EXPECT_THROW(manager.Evolve(evolved, chunk, {8, GROUND, 3}, Uprooting), std::out_of_range);
}

TEST(Evolution, CellsWithImpossibleBytesBreakNothing) {
  DayPlay play;
  AfterPass after;
  const Vector3i place{8, GROUND + 1, 3};
  // One strategy is made from each row of the table, so a new row is tested here without any
  // change. They all share one AfterPass, declared earlier and therefore destroyed later than they
  // are.
  std::vector<std::unique_ptr<EvolutionStrategy>> all;
  for (const EvolutionStrategyRow& row : EvolutionStrategies())
    all.push_back(row.Make(play.Services(), after, row.Type));
  using enum KitloCore::ItemId;
  // The 19 ids and 4 byte values make 76 rounds, and each round runs every strategy, even those
  // that would not be chosen for such a block.
  for (const ItemId id : {Crops, Melon_Stem, Pumpkin, Nether_Wart, Cocoa, Sapling, Farmland, Snow, Ice, Leaves, Dirt,
                          Grass_Block, Cactus, Sugar_Canes, Mycelium, Red_Mushroom, Flowing_Water, Fire, Flowing_Lava})
    for (int byte : {7, 9, 127, 255}) {
      const auto b = uint8_t(byte);
      play.Set(place + Vector3i::Down, BlockData(Farmland, b));
      for (const auto& strategy : all) {
        // The cell is written again for every strategy, since the one before may have replaced it.
        // The first byte is the id, the second is 0, and the other six all hold the byte under
        // test.
        play.Set(place, BlockData::FromBytes({uint8_t(id), 0, b, b, b, b, b, b}));
        const BlockDataPosition at = play.World().GetBlockDataPosition(place);
        EvolvedBlocks evolved;
        EXPECT_NO_THROW(strategy->Evolve(evolved, *at.Chunk, at.InChunkPos)) << int(id) << " with " << byte;
        play.World().RaiseUpdatedBlockEvents(evolved);
        after.Run();
      }
      // The tick comes after all strategies have had their turn, so that the rest of the game also
      // has to cope with what they left in the cell.
      play.Tick();
    }
}

}  // namespace Qel::Quarvo
