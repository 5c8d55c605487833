/*
 * Enters a test game and checks the loading of entity prefabs: lookups give nothing before it,
 * listeners hear of its end, and afterwards the kinds in the map have one template apiece, the
 * elephant excepted.
 */
#include "entities/views/PrefabManager.h"

#include <gtest/gtest.h>

#include "tests/support/TestGame.h"

namespace Qel::Quarvo {
namespace {

struct Listener {
  void Call() { ++Calls; }
  int Calls = 0;
};

TEST(PrefabManagerTest, EveryKindThatTheGameSpawnsHasItsTemplates) {
  TestGame game;
  game.Enter();
  PrefabManager& prefabs = *game.Locator().PrefabManager();
  EXPECT_TRUE(prefabs.GetEntityPrefabs(EntityId::Zombie).empty()) << "a spawner asks before they are loaded";
  Listener early, late;
  prefabs.LoadCompleted.Subscribe(Engine::Delegate<>::Bind<&Listener::Call>(&early));
  game.RunUntil([&] { return early.Calls > 0; }, 10);  // a player saved in a boat must not wait for it longer
  // Whoever subscribes after loading is told at once: no frame runs between this line and the
  // check.
  prefabs.LoadCompleted.Subscribe(Engine::Delegate<>::Bind<&Listener::Call>(&late));
  EXPECT_EQ(late.Calls, 1);

  EXPECT_EQ(prefabs.EntityPrefabs.size(), 55u);
  for (const auto& [id, prefab] : prefabs.EntityPrefabs)
    EXPECT_EQ(prefabs.GetEntityPrefabs(id).size(), id == EntityId::Elephant ? 0 : 1) << prefab->Name();
  EXPECT_TRUE(prefabs.GetEntityPrefabs(EntityId::Camel).empty());
}

}  // namespace
}  // namespace Qel::Quarvo
