// Who lives in the world, who comes, and who is still there after a save.
#include <gtest/gtest.h>

#include <map>

#include "entities/LivingCreature.h"
#include "entities/lifecycle/EntityLifeCycleSystem.h"
#include "shell/records/EntityData.h"
#include "tests/support/game/TestPlay.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

struct LifeCycle : testing::Test {
  EntityLifeCycleSystem& Creatures(TestPlay& play) {
    return dynamic_cast<EntityLifeCycleSystem&>(*play.Services().EntityLifeCycleSystem());
  }
  std::map<KitloCore::Guid, int> Living(TestPlay& play) {
    std::map<KitloCore::Guid, int> all;
    for (const Entity* entity : Creatures(play).GetEntities()) ++all[entity->Guid()];
    return all;
  }
  // Every counter equals a recount, and everybody is in the list of one column.
  void ExpectInOrder(TestPlay& play) {
    const EntityLifeCycleModel& model = Creatures(play).Model();
    std::map<EntityId, int> kinds;
    for (const Entity* entity : model.Entities()) ++kinds[entity->Id()];
    for (const auto& [id, rules] : model.EntityModels()) EXPECT_EQ(rules.SpawnCount, kinds[id]) << int(id);
    EXPECT_EQ(model.TotalCounter(), int(model.Entities().size()));
    size_t listed = 0;
    for (const Chunk* chunk : play.World().GetAllChunks()) {
      listed += chunk->Entities.size();
      for (const Entity* entity : chunk->Entities) EXPECT_EQ(entity->Chunk(), chunk);
    }
    EXPECT_EQ(listed, model.Entities().size());
  }
};

TEST_F(LifeCycle, WhoIsLeftInAPenIsThereTomorrowOnce) {
  TestPlay play;
  auto* cow = dynamic_cast<LivingCreature*>(play.Spawn(EntityId::Cow, {20, 6, 20}));
  ASSERT_TRUE(cow);
  cow->SetCurHealth(7);
  cow->SetAgeLove(-5000);
  const KitloCore::Guid guid = cow->Guid();
  EXPECT_EQ(play.Spawn(EntityId::Cow, {22, 6, 20})->Id(), EntityId::Cow);

  const struct {
    const char* Name;
    std::function<void()> Do;
  } WAYS[] = {
      {"its column leaves and comes back",
       [&] {
         play.Unload({20, 6, 20}), play.Load();
       }},
      {"the player leaves and comes back", [&] { play.ComeBack(); }},
      {"the program is killed after a save", [&] { play.Save(), play.Crash(); }},
      {"and once more",
       [&] {
         play.Unload({20, 6, 20}), play.Save(), play.Crash();
       }},
  };
  for (const auto& way : WAYS) {
    SCOPED_TRACE(way.Name);
    way.Do();
    play.TickUntil([&] { return Living(play).size() == 2; });
    play.Tick(20);
    EXPECT_EQ(Living(play).size(), 2u);
    ExpectInOrder(play);
    auto* back = dynamic_cast<LivingCreature*>(Creatures(play).GetEntity(guid));
    ASSERT_TRUE(back);
    EXPECT_EQ(back->CurHealth(), 7);
    EXPECT_LT(back->AgeLove(), -4000);
  }
}

}  // namespace
}  // namespace Qel::Quarvo
