/*
 * Checks where a spawner sets creatures free, how its figure is lit, which kinds are drawn for
 * each dimension, and what becomes of a block that names no creature. Where a test needs a
 * spawner, it sets the block first, with the creature's id as its additional value, and then
 * registers the tile entity at the same cell. The spawner is then fetched from the tile entity
 * manager by that cell, and time passes only through the ticks the test asks for.
 */
#include "mechanics/fixtures/MobSpawner.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "entities/Entity.h"
#include "entities/views/EntityGOUpdater.h"
#include "entities/views/EntityGo.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "tests/support/game/TestPlay.h"
#include "world/ITileEntityManager.h"

namespace Qel::Quarvo {

// Around it every cell is filled but one, so it shows which cells it chooses.
TEST(MobSpawner, SetsCreaturesFreeAroundItButNotOnTop) {
  constexpr Vector3i CAGE{24, TestPlay::GROUND + 2, 8};
  TestPlay play;
  const auto count = [&] {
    return std::ranges::count_if(play.Services().EntityLifeCycleSystem()->GetEntities(),
                                 [](const Entity* entity) { return entity->Id() == EntityId::Pig; });
  };
  play.Stand(CAGE + Vector3i(-8, -1, 0));
  // The stone has to come before the spawner, as the box covers the cage's own cell too. It ends
  // five cells away, so the player at eight stands outside.
  play.Fill(CAGE + Vector3i(-5, -1, -5), CAGE + Vector3i(5, 3, 5), BlockData(ItemId::Stone, 0));
  play.Set(CAGE, BlockData(ItemId::Monster_Spawner, 0).WithAdditional(uint8_t(EntityId::Pig)));
  ITileEntityManager& contents = *play.Services().TileEntityManager();
  contents.RegisterTileEntity(DimensionType::Upper, ItemId::Monster_Spawner, CAGE, "");
  MobSpawner& spawner = *contents.GetMobSpawner(DimensionType::Upper, CAGE);
  // Pigs are still expected at the end, so NotSet here must not wipe out the creature that the
  // block names.
  spawner.InitSpawner(EntityId::NotSet, 0, true);  // a record without a creature
  EXPECT_TRUE(spawner.IsPlayerBuilded);
  play.Set(CAGE + Vector3i::Up, ItemId::Air);
  // The cell right above the cage is now the one free cell in the box, and 600 ticks must bring no
  // pig into it.
  play.Tick(600);
  EXPECT_EQ(count(), 0);
  play.Set(CAGE + Vector3i(4, 2, -4), ItemId::Air);
  play.TickUntil([&] { return count() > 0; });
}

TEST(MobSpawner, ItsFigureIsDarkInTheDarkAlsoFromAfar) {
  constexpr Vector3i CAGE{32, TestPlay::GROUND + 2, 8};
  TestPlay play;
  // The stone reaches two cells above the cage, so the cell opened over it next still has a roof
  // and gets no light from the sky.
  play.Fill(CAGE - Vector3i(1, 1, 1), CAGE + Vector3i(1, 2, 1), BlockData(ItemId::Stone, 0));
  play.Set(CAGE + Vector3i::Up, ItemId::Air);
  play.Set(CAGE, BlockData(ItemId::Monster_Spawner, 0).WithAdditional(uint8_t(EntityId::Pig)));
  play.Services().TileEntityManager()->RegisterTileEntity(DimensionType::Upper, ItemId::Monster_Spawner, CAGE, "");
  play.Services().TileEntityManager()->GetMobSpawner(DimensionType::Upper, CAGE)->ReplaceMob(EntityId::Pig);
  play.Tick(21);
  int figures = 0;
  for (const EntityGo* view : EntityGOUpdater::ActiveItems) {
    if (!view->Indestructible) continue;
    ++figures;
    EXPECT_LT(view->LastLightLevel(), 100);
  }
  // Without this count the test would also pass if the loop had found no figure at all.
  EXPECT_EQ(figures, 1);
}

TEST(MobSpawner, OfMinesAndOfTheUnderworldHoldTheirOwnFoes) {
  TestPlay play;
  const auto kinds = [&](DimensionType dimension) {
    std::set<EntityId> found;
    // Draws are random, so many are needed to see each kind: with three equal chances, one given
    // kind would be missed with a chance of (2/3)^200. Comparing whole sets also catches a kind
    // that does not belong.
    for (int i = 0; i < 200; ++i)
      found.insert(play.Services().EntityLifeCycleSystem()->GetRandomEntityForMonsterSpawner(dimension));
    return found;
  };
  EXPECT_EQ(kinds(DimensionType::Upper), (std::set{EntityId::Zombie, EntityId::Skeleton, EntityId::Spider}));
  EXPECT_EQ(kinds(DimensionType::Nether), (std::set{EntityId::BlackSkeleton, EntityId::Mantis}));
}

// Blocks come from files and other devices, too.
TEST(MobSpawner, StaysEmptyWhereItsBlockNamesNoCreature) {
  constexpr Vector3i CAGE{8, TestPlay::GROUND + 1, 12};
  TestPlay play;
  play.Set(CAGE, BlockData(ItemId::Monster_Spawner, 0).WithAdditional(165));
  ITileEntityManager& contents = *play.Services().TileEntityManager();
  contents.RegisterTileEntity(DimensionType::Upper, ItemId::Monster_Spawner, CAGE, "");
  EXPECT_EQ(contents.GetMobSpawner(DimensionType::Upper, CAGE)->EntityId(), EntityId::NotSet);
}

}  // namespace Qel::Quarvo
