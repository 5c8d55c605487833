// Animals on leads.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "entities/LivingCreature.h"
#include "shell/ports/IControllable.h"
#include "tests/support/game/TestPlay.h"

namespace Qel::Quarvo {
namespace {

using Engine::Vec3;

constexpr int MEADOW = TestPlay::GROUND + 1;
constexpr Vector3i GATE(8, MEADOW, 19);  // of a pen, five blocks deep

// Walks forward and turns to the goal again on each pass, so he corrects his way when pushed
// aside. The height of the goal is ignored. After 300 passes he gives up silently, and the checks
// of the caller must notice it.
void LeadTo(TestPlay& play, Vec3 goal) {
  const auto left = [&] { return goal - play.Player().TrPosition(); };
  for (int i = 0; i < 300 && std::hypot(left().x, left().z) > 0.3f; ++i) {
    play.Player().Controls()->Move({0, 1});
    play.Aim({goal.x, play.Player().TrPosition().y + 1.1f, goal.z});
  }
}

// Sets the animals in a row, one block apart along x. If one cannot be made the whole result is
// empty, which callers check before they use led[0].
std::vector<const LivingCreature*> PutOnLeads(TestPlay& play, EntityId kind, Vector3i place, int count) {
  std::vector<const LivingCreature*> led;
  for (int i = 0; i < count; ++i) {
    auto* animal = dynamic_cast<LivingCreature*>(play.Spawn(kind, place + Vector3i(i, 0, 0)));
    if (!animal) return {};
    animal->DoUsableAction(play.Give(ItemId::Lead), &play.Player());
    led.push_back(animal);
  }
  return led;
}

TEST(Leads, AnimalsComeIntoAPenBehindThePlayer) {
  struct Case {
    const char* Name;
    EntityId Kind;
    int Count;
    std::vector<Vec3> Way;
    bool IsShut, HasHill;
  };
  const Case cases[] = {{"a cow, straight", EntityId::Cow, 1, {{8, 0, 17}}, false, false},
                        {"a horse, at an angle", EntityId::Horse, 1, {{18, 0, 8}, {8, 0, 18}}, false, false},
                        {"hens, along the fence", EntityId::Chicken, 3, {{16, 0, 17.5f}, {8, 0, 17.5f}}, false, false},
                        {"cows, down a hill", EntityId::Cow, 3, {{8, 0, 17}}, false, true},
                        {"a cow, and the gate is shut behind him", EntityId::Cow, 1, {{8, 0, 17}}, true, false}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.Name);
    TestPlay play;
    const BlockData fence(ItemId::Oak_Fence, 0), gate(ItemId::Oak_fence_gate, 0);
    play.Fill({5, MEADOW, 19}, {11, MEADOW, 25}, fence);
    play.Fill({6, MEADOW, 20}, {10, MEADOW, 24}, BlockData());
    play.Set(GATE, gate.WithAdditional(1));
    // Each layer of the hill ends one block earlier, at z 15, 14, 13 and 12, so the way down to
    // the gate is a stair of single blocks.
    const int height = c.HasHill ? 4 : 0;
    for (int y = 0; y < height; ++y)
      play.Fill({0, MEADOW + y, 0}, {16, MEADOW + y, 15 - y}, BlockData(ItemId::Stone, 0));
    play.Stand({8, MEADOW + height, 6});
    const auto led = PutOnLeads(play, c.Kind, {7, MEADOW + height, 4}, c.Count);
    ASSERT_FALSE(led.empty());
    // Blocks are centred on whole numbers, so the free places 6 to 10 and 20 to 24 reach from 5.5
    // to 10.5 and from 19.5 to 24.5.
    const auto isInside = [](const LivingCreature* animal) {
      const Vec3 place = animal->Position();
      return place.x > 5.5f && place.x < 10.5f && place.z > 19.5f && place.z < 24.5f;
    };

    for (const Vec3& point : c.Way) LeadTo(play, point);
    // He stops at z 20, one block past the gate at 19, and shuts it while the cow that follows him
    // is still outside.
    if (c.IsShut) {
      LeadTo(play, {8, 0, 20});
      play.Set(GATE, gate);
    }
    LeadTo(play, {8, 0, 24.1f});
    if (c.IsShut) {
      play.Tick(100);
      EXPECT_TRUE(std::ranges::none_of(led, isInside));
      EXPECT_TRUE(led[0]->LeadKnot) << "it waits outside";
    } else {
      play.TickUntil([&] { return std::ranges::all_of(led, isInside); }, 200);
    }
  }
}

TEST(Leads, SeveralAnimalsAreSeenOneByOne) {
  TestPlay play({.RenderDistance = 7});
  play.Stand({8, MEADOW, -12});
  const auto led = PutOnLeads(play, EntityId::Cow, {6, MEADOW, -14}, 5);
  ASSERT_FALSE(led.empty());
  LeadTo(play, {8, 0, 20});
  // Starts above any distance expected here. The cows are measured against the first one: none may
  // stand in the same spot with it, and the last must be more than a block away.
  float nearest = 99;
  for (size_t i = 1; i < led.size(); ++i)
    nearest = std::min(nearest, Engine::Length(led[i]->Position() - led[0]->Position()));
  const float whole = Engine::Length(led.back()->Position() - led[0]->Position());
  EXPECT_GT(nearest, 0.1f);
  EXPECT_GT(whole, 1);
}

}  // namespace
}  // namespace Qel::Quarvo
