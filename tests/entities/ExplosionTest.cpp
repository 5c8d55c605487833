// What a blast does to blocks, to what they hold and to whoever stands near.
#include <gtest/gtest.h>

#include <algorithm>
#include <limits>

#include "blocks/Block.h"
#include "entities/LivingCreature.h"
#include "entities/drops/DropableItem.h"
#include "entities/explosions/ExplosionManager.h"
#include "entities/explosions/Rocket.h"
#include "input/body/PlayerMob.h"
#include "mechanics/containers/Chest.h"
#include "player/stats/IPlayerStats.h"
#include "shell/GameData.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/records/EntityData.h"
#include "shell/settings/PrefsManager.h"
#include "tests/support/game/TestPlay.h"
#include "world/EvolvedBlocks.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

constexpr Vector3i PLACE = TestPlay::START + Vector3i(8, 14, 0);  // high above the ground

void Explode(TestPlay& play, Vector3i at, float power = 4, bool burns = false) {
  play.Services().ExplosionManager()->ActivateController().Explosion(DimensionType::Upper, {at.x, at.y, at.z}, power,
                                                                     burns, nullptr, nullptr);
}

// Looks through a cube of 2 * reach + 1 blocks a side, so a reach of 5 covers 11 * 11 * 11 = 1331
// places. A match adds 1 as a bool.
int Count(TestPlay& play, Vector3i middle, int reach, ItemId id) {
  int count = 0;
  for (int x = -reach; x <= reach; ++x)
    for (int y = -reach; y <= reach; ++y)
      for (int z = -reach; z <= reach; ++z) count += play.Id(middle + Vector3i(x, y, z)) == id;
  return count;
}

// Fills the same 1331 places that Count looks through with a reach of 5, so air found there later
// was made by the blast and is not the open sky around the ball.
void MakeBall(TestPlay& play, ItemId id) {
  play.Fill(PLACE - Vector3i(5, 5, 5), PLACE + Vector3i(5, 5, 5), BlockData(id, 0));
}

TEST(Explosion, HardBlocksHoldItBack) {
  struct Case {
    ItemId Id;
    int Least, Most;  // blocks that go
  };
  // A new world for each case keeps the craters from adding up. Obsidian has 0 for both bounds, so
  // not one block of it may go, while dirt and stone must lose some.
  for (const Case& c : {Case{ItemId::Dirt, 100, 500}, Case{ItemId::Stone, 1, 40}, Case{ItemId::Obsidian, 0, 0}}) {
    TestPlay play;
    MakeBall(play, c.Id);
    Explode(play, PLACE);
    const int gone = Count(play, PLACE, 5, ItemId::Air);
    EXPECT_GE(gone, c.Least) << int(c.Id);
    EXPECT_LE(gone, c.Most) << int(c.Id);
  }
}

TEST(Explosion, ARocketThatIsShotSidewaysFliesAlongTheGround) {
  TestPlay play;
  const Vector3i start = TestPlay::START + Vector3i(3, 0, 0);
  auto* rocket = dynamic_cast<Rocket*>(play.Spawn(EntityId::Rocket, start));
  ASSERT_TRUE(rocket);
  rocket->InitRocket(2, {0, 0, 1});
  play.Tick(15);
  EXPECT_GT(rocket->Position().z, start.z + 3);
}

TEST(Explosion, AChestSpillsWhatItHeld) {
  TestPlay play;
  play.Set(PLACE, ItemId::Stone);
  play.Set(PLACE + Vector3i::Up, ItemId::Chest);
  auto* chest = play.Services().TileEntityManager()->GetChest(DimensionType::Upper, PLACE + Vector3i::Up);
  ASSERT_TRUE(chest);
  chest->Add(play.Give(ItemId::Diamond, 7), 7, true);
  Explode(play, PLACE + Vector3i(0, 2, 0));
  EXPECT_EQ(play.Id(PLACE + Vector3i::Up), ItemId::Air);
  int diamonds = 0;
  // Drops alone are counted, by the size of their stacks: the seven may lie in one heap or in
  // several, and what the player carries does not matter.
  for (const auto& item : play.Services().DropManager()->Items())
    if (item->ItemId == ItemId::Diamond) diamonds += item->StackCount();
  EXPECT_EQ(diamonds, 7);
}

TEST(Explosion, FireIsLeftOnTheFloorOfTheCrater) {
  TestPlay play;
  // Both corners have y -2, so this is a single layer below three layers of dirt. Obsidian
  // withstands this power, which gives the crater a floor for fire to stand on.
  play.Fill(PLACE - Vector3i(5, 2, 5), PLACE + Vector3i(5, -2, 5), BlockData(ItemId::Obsidian, 0));
  play.Fill(PLACE - Vector3i(5, 1, 5), PLACE + Vector3i(5, 1, 5), BlockData(ItemId::Dirt, 0));
  Explode(play, PLACE, 4, true);
  EXPECT_GT(Count(play, PLACE, 5, ItemId::Fire), 3);
  for (int y = -1; y <= 1; ++y)
    for (int x = -5; x <= 5; ++x)
      for (int z = -5; z <= 5; ++z)
        if (const Vector3i at = PLACE + Vector3i(x, y, z); play.Id(at) == ItemId::Fire) {
          EXPECT_NE(play.Id(at - Vector3i::Up), ItemId::Air);
        }
}

TEST(Explosion, ItHurtsAndPushesThePlayer) {
  TestPlay play;
  const float before = play.Player().PlayerStats()->Health();
  // The blast is 3 blocks off on the +x side, so being pushed away lowers his x. The ticks after
  // it give the push time to move him.
  Explode(play, TestPlay::START + Vector3i(3, 0, 0), 3);
  play.Tick(3);
  EXPECT_LT(play.Player().PlayerStats()->Health(), before);
  EXPECT_LT(play.Player().TrPosition().x, float(TestPlay::START.x));
}

TEST(Explosion, WhatLiesUnderfootIsNoShield) {
  const BlockData carpet = BlockData(ItemId::Carpet, 0).WithHeight(1);
  const BlockData plate = BlockData(ItemId::Stone_Pressure_Plate, 0).WithHeight(2);
  const BlockData trapdoor = BlockData(ItemId::Wooden_Trapdoor, 0).WithHeight(2).WithAdditional(2);
  const BlockData slab = BlockData(ItemId::Stone_Slab, 0).WithHeight(7), stone(ItemId::Stone, 0);
  // Gives the health lost out of 20. In a new world it lays stone, covers it with the floor to be
  // tested, puts the wall two blocks towards the coming blast and only then sets the player down.
  // An empty floor leaves him on the stone itself.
  const auto harm = [](BlockData floor, BlockData wall, int y) {
    TestPlay play;
    const Vector3i at = TestPlay::START + Vector3i(0, y, 0);
    play.Fill(at - Vector3i(2, 1, 2), at + Vector3i(6, -1, 2), BlockData(ItemId::Stone, 0));
    play.Fill(at - Vector3i(2, 0, 2), at + Vector3i(6, 0, 2), floor);
    play.Set(at + Vector3i(2, 0, 0), wall);
    play.Stand(at + Vector3i::Up);  // lands on it
    play.Tick(20);
    // Read after the fall, so the blast is level with his real soles whatever the height of the
    // floor, and the results can be compared. It goes off 4 blocks away, with the wall halfway.
    const Engine::Vec3 feet = play.Player().TrPosition();
    play.Services().ExplosionManager()->ActivateController().Explosion(
        DimensionType::Upper, feet + Engine::Vec3(4, 0, 0), 3, false, nullptr, nullptr);
    return 20 - play.Player().PlayerStats()->Health();
  };
  for (const int y : {1, 2}) {
    const float bare = harm({}, {}, y);
    EXPECT_GT(bare, 3);
    // The floor is passed as the wall too, which leaves one even surface. Nothing rises above his
    // soles, so the harm must equal that on bare stone.
    for (const BlockData floor : {carpet, plate, trapdoor, slab})
      EXPECT_NEAR(harm(floor, floor, y), bare, 0.01f) << ToString(floor.ItemId()) << ' ' << y;
    // Here he stands on the bare stone, and the same slab that was no shield underfoot now rises
    // above his soles and must take some of the harm.
    for (const BlockData wall : {stone, slab})
      EXPECT_LT(harm({}, wall, y), bare) << ToString(wall.ItemId()) << ' ' << y;
  }
}

// Spawns the ball from a record, with its direction as the single entry of VectorsData. The column
// at the start must be loaded, because the chunk is dereferenced.
void Shoot(TestPlay& play, Vector3i from, Engine::Vec3 direction) {
  EntityData ball;
  ball.Id = EntityId::Fireball;
  ball.Pos = from;
  ball.VectorsData = {direction};
  play.Services().EntityLifeCycleSystem()->SpawnEntity(*play.World().GetChunk(DimensionType::Upper, from), ball,
                                                       EntitySpawnPolicy::SpawnedByPlayer, EntitySpawnRules::None);
}

// Finds the first fireball, or null when none is left. The tests ask again after ticks instead of
// keeping the pointer, since the ball may be gone by then.
Entity* Flying(TestPlay& play) {
  const auto& all = play.Services().EntityLifeCycleSystem()->GetEntities();
  const auto found = std::ranges::find(all, EntityId::Fireball, &Entity::Id);
  return found == all.end() ? nullptr : *found;
}

TEST(Fireball, ItsBlastHurtsWhomItHasThrownBack) {
  TestPlay play;
  Shoot(play, TestPlay::START + Vector3i(0, 1, 6), {0, 0, -1});
  play.TickUntil([&] { return !Flying(play); }, 20);
  EXPECT_LT(play.Player().PlayerStats()->Health(), 20 - 6);
  EXPECT_LT(play.Player().TrPosition().z, float(TestPlay::START.z) - 1.9f) << "and does not pull him back";
}

TEST(Fireball, ItCanBeStruckBack) {
  TestPlay play;
  Shoot(play, TestPlay::START + Vector3i(0, 1, 8), {0, 0, -1});
  // Waits until the ball is less than 3 blocks from the player, near enough to be struck. It must
  // still be flying here, as the result is used without a check for null.
  play.TickUntil([&] { return Flying(play)->Position().z < float(TestPlay::START.z) + 3; }, 20);
  play.Tap(Flying(play)->RealBoundBox().Center());
  play.Tick(10);
  ASSERT_TRUE(Flying(play));
  // It was nearer than 3 blocks when struck, so being beyond 6 means that it has turned round.
  EXPECT_GT(Flying(play)->Position().z, float(TestPlay::START.z) + 6);
}

TEST(Explosion, ASavedRocketOrFireballWithoutUsableDirectionVanishes) {
  // None of these directions can be brought to length 1: zero has no length, two are not finite,
  // and 1e30 squared is 1e60, beyond the 3.4e38 that a float can hold.
  constexpr float NONE = std::numeric_limits<float>::quiet_NaN(), ENDLESS = std::numeric_limits<float>::infinity();
  TestPlay play;
  IEntityLifeCycleSystem& life = *play.Services().EntityLifeCycleSystem();
  for (EntityId id : {EntityId::Rocket, EntityId::Fireball})
    for (Engine::Vec3 direction : {Engine::Vec3(0), {NONE, 0, 1}, {ENDLESS, 0, 0}, {1e30f, 0, 0}}) {
      EntityData record;
      record.Id = id;
      record.Pos = PLACE;
      record.VectorsData = {direction};
      ASSERT_TRUE(life.Load(*play.World().GetChunk(DimensionType::Upper, PLACE), record));
      // Loading accepts the record and the creature is there at first; it is the ticks that remove
      // it. The count of 0 afterwards also leaves the next round a clean start.
      EXPECT_EQ(std::ranges::count(life.GetEntities(), id, &Entity::Id), 1);
      play.Tick(2);
      EXPECT_EQ(std::ranges::count(life.GetEntities(), id, &Entity::Id), 0) << int(id) << ' ' << direction.x;
    }
}

TEST(Explosion, ItIsTheDoingOfWhoeverLitTheTNT) {
  for (const char* account : {"", "Somebody"}) {
    TestPlay play;
    PrefsManager::I().PublicKey.Set(account);
    // He comes back after the key was changed, so it is the player with the new key who lights the
    // TNT.
    play.ComeBack();
    const Vector3i place = TestPlay::START + Vector3i(6, 0, 0);
    play.Set(place, ItemId::TNT);
    auto* cow = dynamic_cast<LivingCreature*>(play.Spawn(EntityId::Cow, place + Vector3i(0, 0, 3)));
    ASSERT_TRUE(cow);
    Block::IgniteTNT(DimensionType::Upper, place, play.Services(), &play.Player());
    // Waits for the blast to reach the cow, 3 blocks from the TNT, because the cow learns of its
    // enemy from that hit.
    play.TickUntil([&] { return cow->LastHitType == DamageType::Blast; }, 100);
    EXPECT_TRUE(cow->IsEnemy(*play.Player().PlayerMob())) << account;
  }
}

TEST(Explosion, TNTStaysWhereACrowdedSharedWorldTakesNoMoreThatIsLit) {
  TestPlay play;
  play.Services().GameData()->IsPeer2PeerServer = true;
  play.Player().MostEntitiesAround = 1;
  // The order matters: the first TNT is lit and leaves air, and as a living entity it uses up the
  // limit of 1. The second, two blocks aside, must then stay a block.
  for (const KitloCore::ItemId left : {ItemId::Air, ItemId::TNT}) {
    const Vector3i place = PLACE + Vector3i(left == ItemId::Air ? 0 : 2, 0, 0);
    play.Set(place, ItemId::TNT);
    Block::IgniteTNT(DimensionType::Upper, place, play.Services(), &play.Player());
    play.Tick(2);
    EXPECT_EQ(play.Id(place), left);
  }
}

TEST(Explosion, RoomForAPortalSparesObsidian) {
  TestPlay play;
  MakeBall(play, ItemId::Stone);
  play.Set(PLACE + Vector3i(0, 2, 0), ItemId::Obsidian);
  EvolvedBlocks updated;
  // The hollow lies above the given place: stone goes at heights 1 and 2, but stays one block
  // below. Changed blocks are collected in updated, and nothing is dropped.
  play.Services().ExplosionManager()->ActivateController().ExcavateSemisphere(DimensionType::Upper,
                                                                              {PLACE.x, PLACE.y, PLACE.z}, updated);
  EXPECT_FALSE(updated.IsEmpty());
  EXPECT_EQ(play.Id(PLACE + Vector3i(0, 1, 0)), ItemId::Air);
  EXPECT_EQ(play.Id(PLACE + Vector3i(2, 2, 1)), ItemId::Air);
  EXPECT_EQ(play.Id(PLACE + Vector3i(0, 2, 0)), ItemId::Obsidian);
  EXPECT_EQ(play.Id(PLACE - Vector3i(0, 1, 0)), ItemId::Stone);
  EXPECT_TRUE(play.Services().DropManager()->Items().empty());
}

}  // namespace
}  // namespace Qel::Quarvo
