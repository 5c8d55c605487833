// Creatures where a building plan is built at once.
#include <gtest/gtest.h>

#include "blueprints/guides/BlueprintManager.h"
#include "entities/LivingCreature.h"
#include "entities/movement/MovementController.h"
#include "entities/species/tame/Wolf.h"
#include "helpers/values/Conversions.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "tests/blueprints/Plots.h"

namespace Qel::Quarvo {
namespace {

// The size must be positive in all three directions, as its product is the number of cells.
BlueprintPtr Solid(Vector3i size, ItemId block = ItemId::Stone) {
  auto plan = std::make_shared<Blueprint>();
  plan->Size = size;
  plan->Items.assign(size_t(size.x * size.y * size.z), BlockData(block, 0));
  return plan;
}

// Each case runs twice, built at once and as a completed guide. The pen and its animals are made
// anew each time, because the building and the way the animals step aside change both.
TEST(Bystanders, StepAsideAndStayInTheirPen) {
  struct Case {
    const char* Name;
    Vector3i Corner, Size;  // of the building, from the middle of a pen that is 7 blocks wide
    bool IsRoomLeft;
    int East = 0;  // where the animals stand
  };
  // Offsets count from the middle, where the inside of the pen goes from -3 to 3. The floor covers
  // -2 to 2, and the animals may also stand on it. The first tower covers x from -1 to 3 and z
  // from -3 to 1. The last one covers x from -3 to 0 and leaves a strip from 1 to 3, while the
  // animals start at -2.
  constexpr Case CASES[] = {{"a floor", {-2, 0, -2}, {5, 1, 5}, true},
                            {"a tower beside the fence", {-1, 0, -3}, {5, 9, 5}, true},
                            {"a tower over the whole pen", {-4, 0, -4}, {9, 9, 9}, false},
                            {"a tower, and it is nearer over the fence", {-3, 0, -3}, {4, 9, 7}, true, -2}};
  TestPlay play({.GameType = KitloCore::GameType::Creative});
  play.Services().BlueprintManager()->SetShow(nullptr);
  play.Stand(TestPlay::START + Vector3i(-20, 0, 0));
  play.Fill({8, 2, 8}, {16, 4, 16}, BlockData());  // a cave below the pen, in which nobody would look for them
  for (const Case& c : CASES)
    for (const bool isGuide : {false, true}) {
      SCOPED_TRACE(std::string(c.Name) + (isGuide ? ", as a guide" : ""));
      const Vector3i middle = TestPlay::START + Vector3i(4, 0, 4), wall(4, 0, 4), inside(3, 0, 3);
      // The order matters: the first fill lays a full square of 9 x 9 walls, the second empties
      // the 7 x 7 cells inside, and a ring remains.
      play.Fill(middle - wall, middle + wall, BlockData(ItemId::Cobblestone_Wall, 0));
      play.Fill(middle - inside, middle + inside, BlockData());
      std::vector<LivingCreature*> animals;
      for (const EntityId kind : {EntityId::Wolf, EntityId::Cow, EntityId::Horse})
        animals.push_back(dynamic_cast<LivingCreature*>(play.Spawn(kind, middle + Vector3i(c.East, 0, 0))));
      ASSERT_TRUE(animals[0] && animals[1] && animals[2]);
      auto& wolf = dynamic_cast<Wolf&>(*animals[0]->Controller());
      wolf.SetOwnerId(play.Player().PlayerOfflineId());
      wolf.SetIsSitting(true);
      // The check below wants full health, so the wolf has to start with the maximum it has as a
      // tame one.
      animals[0]->RestoreHealth(wolf.MaxHealth());
      play.Tick(5);

      const BlueprintInfo built = Blueprint::Build(play.Services(), Solid(c.Size), DimensionType::Upper,
                                                   middle + c.Corner, !isGuide, Blueprint::Rotation::Degree0);
      if (isGuide) {
        BlueprintManager& guides = *play.Services().BlueprintManager();
        guides.CreateBlueprintInstance(built);
        guides.CompleteAndRemove(guides.Guides().back()->Guid);
      }
      // All four buildings cover the middle, so stone there shows that the building stands before
      // anything is said about the animals.
      ASSERT_EQ(play.Id(middle), ItemId::Stone);
      play.Tick(100);
      EXPECT_TRUE(wolf.IsSitting());
      for (LivingCreature* animal : animals) {
        SCOPED_TRACE(ToString(animal->Id()));
        const Vector3i way = animal->VoxelPosition() - middle;
        EXPECT_EQ(animal->CurHealth(), animal->MaxHealth());
        EXPECT_TRUE(animal->MovementController()->HasRoom(animal->MovementController()->ColliderPosition()));
        // Less than four blocks away on both axes is inside the ring. A height below two allows
        // the floor, but not the top of a tower nine blocks high.
        EXPECT_EQ(std::max(std::abs(way.x), std::abs(way.z)) < 4 && way.y < 2, c.IsRoomLeft);
        // Animals of this round would otherwise stand in the pen of the next one.
        play.Services().EntityLifeCycleSystem()->DisposeEntity(animal->Chunk(), *animal);
      }
      // Twelve layers take in the towers of nine and the ring of walls.
      Empty(play, middle - wall, {9, 12, 9});
    }
}

TEST(Bystanders, StandOnALowFloorAndNotInIt) {
  TestPlay play({.GameType = KitloCore::GameType::Creative});
  play.Stand(TestPlay::START + Vector3i(-20, 0, 0));
  const Vector3i middle = TestPlay::START + Vector3i(4, 0, 4);
  auto* cat = dynamic_cast<LivingCreature*>(play.Spawn(EntityId::Ocelot, middle));
  ASSERT_TRUE(cat);
  auto& mind = dynamic_cast<Tameable&>(*cat->Controller());
  mind.SetOwnerId(play.Player().PlayerOfflineId());
  mind.SetIsSitting(true);
  play.Tick(5);
  // A slab fills half its cell, so the cat has to end half a block up, neither a whole block
  // higher nor inside the slab. It must also stay seated.
  Blueprint::Build(play.Services(), Solid({5, 1, 5}, ItemId::Stone_Slab), DimensionType::Upper,
                   middle - Vector3i(2, 0, 2), true, Blueprint::Rotation::Degree0);
  play.Tick(20);
  EXPECT_FLOAT_EQ(cat->Position().y, float(middle.y) + 0.5f);
  EXPECT_TRUE(mind.IsSitting());
}

TEST(Bystanders, StepOutOfWallsAndCeilings) {
  TestPlay play({.GameType = KitloCore::GameType::Creative});
  play.Stand(TestPlay::START + Vector3i(-20, 0, 0));
  const Vector3i middle = TestPlay::START + Vector3i(4, 0, 4);
  const Engine::Vec3 home = ToV3(middle);
  auto* cow = dynamic_cast<LivingCreature*>(play.Spawn(EntityId::Cow, middle));
  ASSERT_TRUE(cow);
  for (const Vector3i way : Vector3i::Directions4) {
    // With 0.4 of a block towards the neighbouring cell the cow's body reaches into it, with 0.4
    // away from it the body does not. Only in the first case may the new column move the cow, and
    // then exactly back to the middle of its cell.
    const Engine::Vec3 lean = ToV3(way) * 0.4f;
    for (const bool isInTheWay : {true, false}) {
      cow->SetTransform(isInTheWay ? home + lean : home - lean);
      Blueprint::Build(play.Services(), Solid({1, 2, 1}), DimensionType::Upper, middle + way, true,
                       Blueprint::Rotation::Degree0);
      EXPECT_EQ(cow->Position(), isInTheWay ? home : home - lean) << way;
      // The column has to go before the next position is tried, or it would stand in the way
      // there.
      Empty(play, middle + way, {1, 2, 1});
    }
  }
  cow->SetTransform(home);
  // One block above the cell of its feet is free ground but no room for the head, so the cow may
  // not stay where it is.
  Blueprint::Build(play.Services(), Solid({1, 1, 1}), DimensionType::Upper, middle + Vector3i::Up, true,
                   Blueprint::Rotation::Degree0);
  EXPECT_NE(cow->Position(), home) << "its head is in a ceiling";
}

}  // namespace
}  // namespace Qel::Quarvo
