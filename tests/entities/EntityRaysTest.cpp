// Which entity a ray meets.
#include "entities/EntityRays.h"

#include <gtest/gtest.h>

#include <array>

#include "entities/LivingCreature.h"
#include "tests/support/game/TestPlay.h"

namespace Qel::Quarvo {
namespace {

using Engine::Vec3;

constexpr int SOLES = TestPlay::GROUND + 1;

TEST(EntityRaysTest, TheNearestWithinReachIsMet) {
  TestPlay play;
  const std::array cows{dynamic_cast<LivingCreature*>(play.Spawn(EntityId::Cow, {8, SOLES, 14})),
                        dynamic_cast<LivingCreature*>(play.Spawn(EntityId::Cow, {8, SOLES, 11}))};
  // The nearer cow comes last and a null stands between the two, so neither the order of the list
  // nor an empty place in it may decide the hit.
  const std::array<Entity*, 3> entities{cows[0], nullptr, cows[1]};
  const Engine::Ray ahead{{8, SOLES, 5}, {0, 0, 1}}, aside{{8, SOLES, 5}, {1, 0, 0}};

  const EntityRays::Hit hit = EntityRays::AabbEntityRaycast(ahead, 20, entities);
  EXPECT_EQ(hit.Entity, cows[1]);
  // From z 5 to the middle of the nearer cow at z 11 is 6 blocks, and the ray meets the side of
  // its box before that.
  EXPECT_LT(hit.Distance, 6);
  EXPECT_NEAR(hit.Point.z, 5 + hit.Distance, 0.001f);
  EXPECT_EQ(EntityRays::AabbEntityRaycast(ahead, 20, cows), cows[1]);
  EXPECT_EQ(EntityRays::AabbEntityRaycast(aside, 20, cows), nullptr);

  // A reach of 2 ends at z 7, short of both cows, and the result then carries the reach instead of
  // a distance to something.
  const EntityRays::Hit miss = EntityRays::AabbEntityRaycast(ahead, 2, entities);
  EXPECT_EQ(miss.Entity, nullptr);
  EXPECT_EQ(miss.Distance, 2) << "the reach";

  constexpr float HIGH = 60, SQUARE = 1;  // the ray sees 33 degrees to each side
  EXPECT_EQ(EntityRays::AabbEntityRaycastWithAngle(ahead, 20, HIGH, SQUARE, entities).Entity, cows[1]);
  // Both cows lie at a right angle to this ray, far beyond the 33 degrees.
  EXPECT_EQ(EntityRays::AabbEntityRaycastWithAngle(aside, 20, HIGH, SQUARE, entities).Entity, nullptr);
}

}  // namespace
}  // namespace Qel::Quarvo
