// Worlds that never grow: only what was saved of them is there, and they count as built all the same.
#include <gtest/gtest.h>

#include <algorithm>

#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IGenerator.h"
#include "shell/ports/ISaveManager.h"
#include "tests/support/TestGame.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

// Builds an ordinary world once, then enters copies of its data as a map in three ways. The
// columns loaded must come from those saved, and the world must still report itself as built, or
// the wait after Enter would not be met.
TEST(Maps, OnlyWhatWasSavedIsLoaded) {
  struct Case {
    const char* Name;
    Vector3i Start;
    bool IsWhole;
  };
  constexpr Case CASES[] = {
      {"around the player", {8, 6, 8}, false},
      {"at its edge", {40, 6, 8}, false},
      {"as a whole", {8, 6, 8}, true},
  };
  TestGame game({.RenderDistance = 5});
  game.Enter();
  IServiceLocator& services = game.Locator();
  game.RunUntil([&] { return services.World()->IsWorldBuilded() && services.World()->IsSettled(); });
  // Copied before Leave, while the settled world is still there. Each case copies it again, so
  // that its changes do not reach the next one.
  const auto world = std::make_shared<GameData>(services.GameData()->Copy());
  game.Leave();
  for (const Case& c : CASES) {
    SCOPED_TRACE(c.Name);
    const auto map = std::make_shared<GameData>(world->Copy());
    map->WorldData.IsNew = false;
    map->WorldData.MultiplayerType = MultiplayerType::SnowballFight;
    map->WorldData.LoadWholeWorld = c.IsWhole;
    map->WorldData.WorldSpawnPosition = c.Start;
    // Without stored players, the spawn position set above decides where the player begins.
    map->ClearPlayers();
    game.Enter(map);
    game.RunUntil([&] { return services.World()->IsWorldBuilded() && services.World()->IsSettled(); });
    const std::vector<Chunk2i> saved = services.SaveManager()->SavedColumns();
    const std::vector<Chunk2i> loaded = services.World()->GetAllChunksPos();
    EXPECT_GE(saved.size(), 21u);
    EXPECT_FALSE(loaded.empty());
    // A count of 1 shows that the column was saved and is listed once. Equal sizes below then
    // stand for a map that was loaded completely.
    for (const Chunk2i& place : loaded) EXPECT_EQ(std::ranges::count(saved, place), 1) << place;
    EXPECT_TRUE(!c.IsWhole || loaded.size() == saved.size());
    game.Leave();
  }
}

}  // namespace
}  // namespace Qel::Quarvo
