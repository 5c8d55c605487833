// What bodies step onto.
#include "entities/movement/MovementController.h"

#include <gtest/gtest.h>

#include "entities/LivingCreature.h"
#include "tests/support/game/TestPlay.h"

namespace Qel::Quarvo {
namespace {

using Engine::Vec3;

constexpr int FLOOR = TestPlay::GROUND + 1;
constexpr BlockData STONE(ItemId::Stone, 0);
constexpr BlockData CARPET = BlockData(ItemId::Carpet, 0).WithHeight(1);

LivingCreature& Spawn(TestPlay& play, EntityId id, Vector3i place, std::vector<int32_t> words = {}) {
  auto* creature = dynamic_cast<LivingCreature*>(play.Spawn(id, place, std::move(words)));
  if (!creature) throw std::runtime_error("It was refused");
  return *creature;
}

// Walks North, whatever it would like to do.
Vec3 WalkNorth(LivingCreature& creature) {
  for (int i = 0; i < 40; ++i)
    creature.MovementController()->Move({.Position = creature.Position(), .Input = {0, 1, 0}});
  return creature.Position();
}

TEST(Movement, LowAnimalsClimbABlockFromWhateverLiesOnTheGround) {
  const BlockData trapdoor = BlockData(ItemId::Wooden_Trapdoor, 0).WithHeight(2).WithAdditional(2);
  const BlockData repeater = BlockData(ItemId::Redstone_Repeater_inactive, 0).WithHeight(1);
  TestPlay play;
  play.Fill({6, FLOOR, 10}, {10, FLOOR, 14}, STONE);
  for (const BlockData& floor : {BlockData(), CARPET, repeater, trapdoor})
    for (const bool isTunnel : {false, true}) {  // one block high
      play.Fill({6, FLOOR, 6}, {10, FLOOR, 9}, floor);
      play.Fill({6, FLOOR + 1, 6}, {10, FLOOR + 1, 14}, isTunnel ? STONE : BlockData());
      for (const EntityId id :
           {EntityId::Wolf, EntityId::Ocelot, EntityId::Spider, EntityId::Chicken, EntityId::Rabbit}) {
        SCOPED_TRACE(ToString(id) + " on " + ToString(floor.ItemId()) + (isTunnel ? ", in a tunnel" : ""));
        const Vec3 end = WalkNorth(Spawn(play, id, {8, FLOOR, 8}));
        EXPECT_EQ(end.z > 10 && end.y > FLOOR + 0.9f, !isTunnel);
      }
    }
}

}  // namespace
}  // namespace Qel::Quarvo
