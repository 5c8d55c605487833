// Fire and what it does to its surroundings, tick by tick.
#include <gtest/gtest.h>

#include "blocks/Is.h"
#include "shell/ports/IDropManager.h"
#include "simulation/AfterPass.h"
#include "simulation/fire/FireRules.h"
#include "tests/support/game/TestPlay.h"
#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"

namespace Qel::Quarvo::FireCases {
namespace {

using enum KitloCore::ItemId;

constexpr Vector3i HEARTH{20, TestPlay::GROUND + 1, 20};

// In contrast to the helper for growth, each pass is followed by a full tick, and the postponed
// work runs before the events are raised. Thirty passes therefore also let thirty ticks go by, in
// which lava and other things can act.
template <class Strategy>
void Evolve(TestPlay& play, Vector3i place, int times = 1) {
  AfterPass after;
  Strategy strategy(play.Services(), after, EvolutionStrategyType::None);
  for (; times > 0; --times) {
    const BlockDataPosition at = play.World().GetBlockDataPosition(place);
    EvolvedBlocks evolved;
    strategy.Evolve(evolved, *at.Chunk, at.InChunkPos);
    after.Run();
    play.World().RaiseUpdatedBlockEvents(evolved);
    play.Tick();
  }
}

// Counts a box of 9 by 8 by 9 cells that starts one layer below the hearth. What lies or burns
// farther away is not seen.
int Count(TestPlay& play, ItemId id) {
  int count = 0;
  for (int x = -4; x <= 4; ++x)
    for (int y = -1; y <= 6; ++y)
      for (int z = -4; z <= 4; ++z) count += play.Id(HEARTH + Vector3i(x, y, z)) == id;
  return count;
}

TEST(Fire, WhereItStaysAndWhereItGoesOut) {
  struct Case {
    const char* Name;
    ItemId Floor, Beside;
    bool Stays;
  };
  // A single pass decides each case. The floor alone keeps the fire on netherrack and magma, and
  // over plain stone it needs something beside it that burns.
  for (const Case& c :
       {Case{"on stone with nothing to burn", Stone, Air, false}, Case{"on netherrack", Netherrack, Air, true},
        Case{"on magma beside glass", Magma_Block, Glass, true},
        Case{"young, beside planks", Stone, Wooden_Planks, true}}) {
    TestPlay play;
    play.Set(HEARTH + Vector3i::Down, c.Floor);
    for (Vector3i side : Vector3i::Directions4) play.Set(HEARTH + side, c.Beside);
    play.Set(HEARTH, Fire);
    Evolve<Burning>(play, HEARTH);
    EXPECT_EQ(play.Id(HEARTH) == Fire, c.Stays) << c.Name;
  }
}

TEST(Fire, ItEatsAHutAndDropsNothing) {
  TestPlay play;
  // The hut is a solid block of 3 by 4 by 3, which makes 36 planks. Fewer than 24 may be left at
  // the end, so more than a third must have burnt.
  play.Fill(HEARTH + Vector3i(-1, 0, -1), HEARTH + Vector3i(1, 3, 1), BlockData(Wooden_Planks, 0));
  for (Vector3i side : Vector3i::Directions4)
    for (int y = 0; y < 4; ++y) play.Set(HEARTH + side * 2 + Vector3i(0, y, 0), Fire);
  const int before = Count(play, Wooden_Planks);
  // Each cell is checked for fire just before its turn, so a flame lit earlier in the same round
  // can be picked in that round as well.
  for (int round = 0; round < 40; ++round)
    for (int x = -3; x <= 3; ++x)
      for (int y = 0; y <= 6; ++y)
        for (int z = -3; z <= 3; ++z)
          if (const Vector3i place = HEARTH + Vector3i(x, y, z); play.Id(place) == Fire) Evolve<Burning>(play, place);
  EXPECT_LT(Count(play, Wooden_Planks), before * 2 / 3);
  EXPECT_TRUE(play.Services().DropManager()->Items().empty());
}

TEST(Fire, LavaLightsWoodAndSetsOffTnt) {
  TestPlay play;
  play.Set(HEARTH + Vector3i::Down, Flowing_Lava);
  // Thirty passes with nothing to burn come first. Only then can the fire that appears later be
  // put down to the planks.
  Evolve<LavaController>(play, HEARTH + Vector3i::Down, 30);
  EXPECT_EQ(Count(play, Fire), 0);  // there is only stone and earth
  play.Fill(HEARTH + Vector3i(1, 0, -1), HEARTH + Vector3i(1, 0, 1), BlockData(Wooden_Planks, 0));
  Evolve<LavaController>(play, HEARTH + Vector3i::Down, 30);
  EXPECT_GT(Count(play, Fire), 0);
  play.Set(HEARTH + Vector3i(-1, 1, 0), TNT);
  Evolve<LavaController>(play, HEARTH + Vector3i::Down, 10);
  // The TNT must be gone as a block after ten passes, which is how the test sees that it was set
  // off.
  EXPECT_EQ(Count(play, TNT), 0);
}

}  // namespace
}  // namespace Qel::Quarvo::FireCases
