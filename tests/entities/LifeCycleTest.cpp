// Who lives in the world, who comes, and who is still there after a save.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <map>
#include <set>

#include "core/RandomManager.h"
#include "entities/LivingCreature.h"
#include "entities/effects/IEffectManager.h"
#include "entities/lifecycle/EntityLifeCycleSystem.h"
#include "entities/lifecycle/SpawnEgg.h"
#include "entities/movement/MovementController.h"
#include "mechanics/potions/PotionSet.h"
#include "persistence/columns/ColumnRecords.h"
#include "persistence/records/EntitySerializerExtensions.h"
#include "player/life/PlayerLeashController.h"
#include "player/life/PlayerTeleportationController.h"
#include "player/stats/IPlayerStats.h"
#include "shell/GameData.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IControllable.h"
#include "shell/ports/IGenerator.h"
#include "shell/records/EntityData.h"
#include "shell/records/LeadData.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/game/TestPlay.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

struct LifeCycle : testing::Test {
  EntityLifeCycleSystem& Creatures(TestPlay& play) {
    // The tests need Model and Load of the class behind the port. A cast to a reference throws if
    // the service is another class, so no null can come out of it.
    return dynamic_cast<EntityLifeCycleSystem&>(*play.Services().EntityLifeCycleSystem());
  }
  // Counts by guid: the size of the map is the number of different creatures, and a value above 1
  // means that two entities share one guid.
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
    // Asking the map for a kind that nobody belongs to gives 0, so a counter that was not lowered
    // after the last one left is found as well.
    for (const auto& [id, rules] : model.EntityModels()) EXPECT_EQ(rules.SpawnCount, kinds[id]) << int(id);
    EXPECT_EQ(model.TotalCounter(), int(model.Entities().size()));
    // An entity listed in two columns fails the check of its own chunk in one of them, and one
    // that is in no list makes the sum too small.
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
  // Health, age and effect are marks to know the cow by. They must outlast all four ways in turn,
  // so the age and the effect are given far more time than the test takes.
  cow->SetCurHealth(7);
  cow->SetAgeLove(-5000);
  cow->Effects()->AddPotion(PotionSet::GetPotion(KitloCore::PotionType::Slowness, 1, false, 6000, 6000));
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
         // The column is already gone from the world when the save comes, so what was put aside on
         // unloading must be written too.
         play.Unload({20, 6, 20}), play.Save(), play.Crash();
       }},
  };
  for (const auto& way : WAYS) {
    SCOPED_TRACE(way.Name);
    way.Do();
    // Creatures come back over several ticks. The 20 ticks after that give an unwanted third one,
    // or one that vanishes again, time to change the count.
    play.TickUntil([&] { return Living(play).size() == 2; });
    play.Tick(20);
    EXPECT_EQ(Living(play).size(), 2u);
    ExpectInOrder(play);
    auto* back = dynamic_cast<LivingCreature*>(Creatures(play).GetEntity(guid));
    ASSERT_TRUE(back);
    EXPECT_EQ(back->CurHealth(), 7);
    // It began at -5000, and the bound leaves 1000 for the time that passes in all four rounds.
    EXPECT_LT(back->AgeLove(), -4000);
    EXPECT_EQ(back->Effects()->Potions().size(), 1u);
  }
}

// An elephant is longer than it is wide, and records keep whole blocks.
TEST_F(LifeCycle, ElephantsStayInTheirPensHoweverOftenThePlayerComesBack) {
  TestPlay play;
  constexpr int FENCE = 3;  // blocks from the middle of a pen
  std::vector<Vector3i> pens;
  for (int i = 0; i < 9; ++i) {
    // The middles form three rows of three, 8 blocks apart. A pen is 7 wide with its fence, so one
    // free block lies between neighbours. For i = 5 the offset is x 2 * 8 - 8 = 8 and z 1 * 8 - 8
    // = 0.
    const Vector3i middle = pens.emplace_back(TestPlay::START + Vector3i(i % 3 * 8 - 8, 0, i / 3 * 8 - 8));
    for (int k = -FENCE; k <= FENCE; ++k)
      for (const Vector3i& post : {Vector3i(k, 0, -FENCE), {k, 0, FENCE}, {-FENCE, 0, k}, {FENCE, 0, k}})
        play.Set(middle + post, ItemId::Oak_Fence);
    ASSERT_TRUE(play.Spawn(EntityId::Elephant, middle));
  }
  for (int i = 0; i < 12; ++i) {
    play.Tick(200);
    play.ComeBack();
  }
  play.TickUntil([&] { return Living(play).size() == pens.size(); });
  for (const Entity* elephant : Creatures(play).GetEntities())
    EXPECT_TRUE(std::ranges::any_of(pens, [&](Vector3i middle) {
      const Vector3i way = elephant->VoxelPosition() - middle;
      return std::max(std::abs(way.x), std::abs(way.z)) < FENCE;
    })) << elephant->VoxelPosition().ToString();
}

// A host keeps such land for his guests, and never draws it.
TEST_F(LifeCycle, AnimalsOfAnyLengthFallInLandThatOnlyGuestsSee) {
  TestPlay play;
  const Vector3i place = TestPlay::START + Vector3i(160, 0, 0);
  play.Services().Generator()->BuildOrKeepChunksInRadius({160, 0, DimensionType::Upper}, 1);
  // A column that is there may still lack its light, so the test waits for both before it spawns
  // anything in it.
  play.TickUntil([&] {
    const Chunk* chunk = play.World().GetChunk(DimensionType::Upper, place);
    return chunk && chunk->State().IsHasLight();
  });
  for (const EntityId kind : {EntityId::Cow, EntityId::Horse, EntityId::Elephant}) {
    SCOPED_TRACE(ToString(kind));
    Entity* animal = play.Spawn(kind, place + Vector3i(0, 4, 0));
    ASSERT_TRUE(animal);
    // The falling state is set by hand, 4 blocks above the ground. Within 60 ticks the animal must
    // land exactly on the place below, neither hanging in the air nor sinking in.
    animal->MovementController()->SetMoveState(StateKind::Falling);
    play.Tick(60);
    EXPECT_EQ(animal->VoxelPosition(), place);
    // Removed before the next kind is dropped on the same spot, where a body left behind could
    // push it aside.
    Creatures(play).DisposeEntity(animal->Chunk(), *animal);
  }
}

TEST_F(LifeCycle, WhoRestsOutOfSightFleesFromDanger) {
  const struct {
    const char* Name;
    ItemId What;
    int Height;  // above its feet
  } DANGERS[] = {{"water", ItemId::Flowing_Water, 0}, {"fire", ItemId::Fire, 0}, {"a trunk", ItemId::Wood, 1}};
  for (const auto& danger : DANGERS) {
    SCOPED_TRACE(danger.Name);
    TestPlay play;  // he looks to the North
    auto* cow = dynamic_cast<LivingCreature*>(play.Spawn(EntityId::Cow, TestPlay::START - Vector3i(0, 0, 25)));
    ASSERT_TRUE(cow);
    // The cow may wander first. Its place is read after these 200 ticks, so the danger is put
    // where it has come to rest.
    play.Tick(200);
    const KitloCore::Guid guid = cow->Guid();
    const Vector3i place = cow->VoxelPosition();
    // Water is a pool of 5 by 5 blocks and 2 high, so one step does not bring the cow out of it.
    // Fire and trunk take a single block.
    if (danger.What == ItemId::Flowing_Water)
      play.Fill(place - Vector3i(2, 0, 2), place + Vector3i(2, 1, 2), BlockData(danger.What, 0));
    else
      play.Set(place + Vector3i(0, danger.Height, 0), danger.What);
    play.Tick(600);
    EXPECT_TRUE(Creatures(play).GetEntity(guid));
  }
}

// Whatever happens to cows and the columns they are in, each lives once, or has died.
TEST_F(LifeCycle, NobodyIsLostOrDoubledOnALongWay) {
  TestPlay play;
  std::set<KitloCore::Guid> cows;
  // A fixed seed gives the test the same start for its random choices, and the trace below names
  // the step that failed.
  Core::RandomManager::SetSeed(5);
  using Core::RandomManager::Next;
  // From -30 to 46 reaches over columns -2 to 2 on both axes, as a column is 16 wide, so moves and
  // unloads often concern different columns.
  auto anywhere = [] { return Vector3i(Next(-30, 46), 6, Next(-30, 46)); };
  for (int step = 0; step < 150; ++step) {
    const auto& all = Creatures(play).GetLivingCreatureEntities();
    LivingCreature* cow = all.empty() ? nullptr : all[size_t(Next(int(all.size())))];
    // Below 8 creatures the choice is always a birth. The branches that use cow are therefore
    // reached with at least 8 alive, when the pointer cannot be null.
    const int what = all.size() < 8 ? 0 : Next(20);
    // Step and choice in one number: 1207 is choice 7 in step 12.
    SCOPED_TRACE(step * 100 + what);
    if (what < 4) {
      if (Entity* born = play.Spawn(EntityId::Cow, anywhere())) cows.insert(born->Guid());
    } else if (what < 10) {
      const Vector3i to = anywhere();
      cow->SetTransform({to.x, to.y, to.z});
    } else if (what < 12) {
      // The guid is taken out before the blow, while the cow is surely still there to be asked.
      cows.erase(cow->Guid());
      cow->ProduceImpact(1000, {0, 0, 1}, nullptr, KitloCore::DamageType::Blast, nullptr);
    } else if (what < 15) {
      play.Unload(anywhere());
      play.Load();
    } else if (what == 15) {
      play.ComeBack();
    } else if (what == 16) {
      play.Save();
      play.Crash();
    }
    play.Tick(Next(4));
    if (what >= 12 && what <= 16) play.Spawn(EntityId::NotSet, {});  // until the kinds of creatures are loaded
    std::set<KitloCore::Guid> living;
    for (const auto& [guid, count] : Living(play)) living.insert(guid);
    // The sets must be equal both ways: a lost cow fails, and so does a killed one that returns
    // from an old record. It asserts, because the steps after a difference would tell nothing new.
    ASSERT_EQ(living, cows);
  }
}

// The player rides, travels, is killed and comes back; everybody else stays who he is.
TEST_F(LifeCycle, SixteenLiveOnWhateverThePlayerDoes) {
  constexpr EntityId KINDS[] = {EntityId::Cow, EntityId::Horse, EntityId::Wolf, EntityId::Boat};
  constexpr int LOW = -6, HIGH = 22;  // of the yard
  TestPlay play;
  Core::RandomManager::SetSeed(3);
  using Core::RandomManager::Next;
  // A wall of glass, 4 blocks high, closes all four sides, so nobody walks off into land that is
  // not loaded and seems lost.
  for (int i = LOW; i <= HIGH; ++i)
    for (const Vector3i& wall : {Vector3i(i, 6, LOW), {i, 6, HIGH}, {LOW, 6, i}, {HIGH, 6, i}})
      play.Fill(wall, wall + Vector3i(0, 3, 0), BlockData(ItemId::Glass, 0));
  std::set<KitloCore::Guid> all;
  for (int i = 0; i < 16; ++i) {
    Entity* born = play.Spawn(KINDS[i % 4], {Next(LOW + 2, HIGH - 1), 6, Next(LOW + 2, HIGH - 1)});
    ASSERT_TRUE(born);
    // Horses and wolves get the player as their owner. Cows have i % 4 == 0 and stay without one,
    // so both owned and wild creatures go through the same deeds.
    if (auto* creature = dynamic_cast<LivingCreature*>(born); creature && i % 4 > 0)
      creature->OwnerId = play.Player().PlayerOfflineId();
    all.insert(born->Guid());
  }
  const auto isBuilt = [&] { return play.World().IsWorldBuilded() && play.World().IsSettled(); };
  const auto ride = [&] {
    // Works on a copy of the list, because moving the player and mounting may change the original
    // during the loop. A horse or boat is taken with a chance of one in three; if none is taken,
    // he walks instead.
    for (Entity* entity : std::vector(Creatures(play).GetEntities()))
      if ((entity->Id() == EntityId::Horse || entity->Id() == EntityId::Boat) && Next(3) == 0) {
        play.Player().Teleportation()->TeleportTo(entity->VoxelPosition(), true);
        entity->DoUsableAction(nullptr, &play.Player());
        break;
      }
    for (int i = 0; i < 30; ++i) {
      play.Player().Controls()->Move({0.5f, 0.8f});
      play.Tick();
    }
  };
  const auto travel = [&] {
    // He goes 900 blocks away and back, so the yard is left far behind. Waiting for the column at
    // the goal as well makes sure that he has arrived in built land.
    for (const Vector3i& place : {TestPlay::START + Vector3i(0, 0, 900), TestPlay::START}) {
      play.Player().Teleportation()->TeleportTo(place, false);
      play.TickUntil([&] { return isBuilt() && play.World().GetChunk(place); });
    }
  };
  const auto goBelow = [&] {
    for (const DimensionType dimension : {DimensionType::Nether, DimensionType::Upper}) {
      // The callback writes into this local variable, so the wait below must not end before it has
      // run. Without the flag, the old world, still built, could pass for the new one.
      bool isThere = false;
      play.Player().TeleportToAnotherDimension(dimension, [&] { isThere = true; });
      play.TickUntil([&] { return isThere && isBuilt(); });
    }
    play.Player().Teleportation()->TeleportTo(TestPlay::START, true);
  };
  const auto die = [&] {
    // Earlier panels are forgotten first. Otherwise the death panel of an earlier step would end
    // the wait at once, and its button would be pressed instead of the new one.
    play.Screens.clear();
    play.Player().PlayerStats()->SetHealth(0);
    play.TickUntil([&] { return play.HasShown(PanelType::DeathPanel); });
    As<DeathPanelOptions>(play.Screens.back().Options)->OkButtonAction();
    play.TickUntil([&] { return !play.Player().PlayerStats()->IsDead() && isBuilt(); });
  };
  const struct {
    const char* Name;
    std::function<void()> Do;
  } DEEDS[] = {{"he rides", ride},
               {"he travels", travel},
               {"he visits the other dimension", goBelow},
               {"he is killed", die},
               {"he leaves", [&] { play.ComeBack(); }},
               {"the program is killed", [&] { play.Save(), play.Crash(); }}};
  for (int step = 0; step < 40; ++step) {
    // In even steps he rides first and does not dismount here, so the deed may meet him in the
    // saddle or in a boat.
    if (step % 2 == 0) ride();
    const auto& deed = DEEDS[size_t(Next(int(std::size(DEEDS))))];
    SCOPED_TRACE(std::string(deed.Name) + " in step " + std::to_string(step));
    deed.Do();
    play.Spawn(EntityId::NotSet, {});  // until the kinds of creatures are loaded
    play.Tick(25);                     // saved pets are spawned over several ticks
    std::set<KitloCore::Guid> living;
    for (const auto& [guid, count] : Living(play)) {
      // A doubled creature would vanish in the set below, where a guid counts once, so the number
      // is checked before.
      EXPECT_EQ(count, 1);
      living.insert(guid);
    }
    // Nobody is born or killed on purpose in this test, so the set must stay the same to the end.
    ASSERT_EQ(living, all);
  }
}

// A boat that turns carries its passenger over the border of two columns.
TEST_F(LifeCycle, WhoIsCarriedIntoAnotherColumnLivesOnce) {
  TestPlay play;
  Entity* cow = play.Spawn(EntityId::Cow, {15, 6, 8});
  ASSERT_TRUE(cow);
  // The first save writes the cow into the column of x 15. At x 16 the next column begins, so the
  // second save must also take it out of the old one, or the crash would bring back two.
  play.Save();
  cow->SetPosition({16, 6, 8});
  play.Save();
  EXPECT_TRUE(play.World().GetChunk(Vector3i(15, 6, 8))->Entities.empty());
  play.Crash();
  play.Spawn(EntityId::NotSet, {});  // until the kinds of creatures are loaded
  ASSERT_EQ(Living(play).size(), 1u);
  cow = Creatures(play).GetEntities().front();
  cow->ProduceImpact(1000, {0, 0, 1}, nullptr, KitloCore::DamageType::Blast, nullptr);
  // Gives the death time to finish before the player leaves. After he returns, neither column may
  // still hold a record of the cow.
  play.Tick(100);
  play.ComeBack();
  play.Spawn(EntityId::NotSet, {});
  EXPECT_TRUE(Living(play).empty());
}

TEST_F(LifeCycle, WhatCannotLiveYetIsKeptAsItCame) {
  TestPlay play;
  // Spawning this cow makes sure that the kinds of creatures are loaded before the records are
  // read. It stands in another column, so it is not among those collected from this one.
  ASSERT_TRUE(play.Spawn(EntityId::Cow, {3, 6, 3}));
  Chunk& column = *play.World().GetChunk(Vector3i(20, 6, 20));
  // Writes one record as the save does, but with a health and a rotation that are not numbers, to
  // see that such values do not cost the creature its life.
  auto frame = [](EntityId id, Vector3i place, const KitloCore::Guid& guid) {
    EntityData data;
    data.Id = id;
    data.Pos = place;
    data.Guid = guid;
    data.HealF = data.Rotation = std::numeric_limits<float>::quiet_NaN();
    ByteWriter out;
    EntitySerializerExtensions::SerializeEntity(out, data);
    return std::vector(out.Bytes().begin(), out.Bytes().end());
  };
  const KitloCore::Guid guid = KitloCore::Guid::NewGuid();
  // The cow claims x 100, far outside the column at x 20 that holds its record.
  const std::vector<uint8_t> cow = frame(EntityId::Cow, {100, 6, 20}, guid);
  const std::vector<uint8_t> unknown = frame(EntityId(500), {20, 6, 20}, {}), broken = {0, 0, 0, 3, 0, 4, 9};
  auto records = std::make_shared<ColumnRecords>();
  // The damaged record comes first, so those behind it must still be found. The cow comes twice
  // with the same guid and may live once.
  for (const auto& bytes : {broken, cow, unknown, cow}) {
    records->Entities.insert(records->Entities.end(), bytes.begin(), bytes.end());
    ++records->EntityCount;
  }
  column.WaitingRecords = records;
  Testing::ExpectedLog log("");
  LoadWaitingEntities(column);

  const auto* back = dynamic_cast<LivingCreature*>(Creatures(play).GetEntity(guid));
  ASSERT_TRUE(back);
  EXPECT_EQ(back->Chunk(), &column) << "it is put into its column";
  EXPECT_EQ(back->CurHealth(), back->MaxHealth());
  // The cow from the beginning and the one from the records. The second copy has not become a
  // third creature, nor does it wait in the rest below.
  EXPECT_EQ(Living(play).size(), 2u);
  ASSERT_TRUE(column.WaitingRecords);
  // What could not be turned into a creature must stay byte for byte and in its old order: the
  // damaged record, then the unknown kind.
  std::vector<uint8_t> rest = broken;
  rest.insert(rest.end(), unknown.begin(), unknown.end());
  EXPECT_EQ(column.WaitingRecords->EntityCount, 2);
  EXPECT_EQ(column.WaitingRecords->Entities, rest);

  const std::shared_ptr<const ColumnRecords> saved = CollectRecords(column);
  // Two records that wait and one for the living cow make 3. Those that wait stand in front,
  // unchanged, so they would survive this save too.
  EXPECT_EQ(saved->EntityCount, 3) << "with the living cow";
  ASSERT_GT(saved->Entities.size(), rest.size());
  EXPECT_TRUE(std::equal(rest.begin(), rest.end(), saved->Entities.begin())) << "those that wait are not lost";
}

TEST_F(LifeCycle, TheDeadDoNotComeBack) {
  TestPlay play;
  ASSERT_TRUE(play.Spawn(EntityId::Cow, {3, 6, 3}));
  EntityData data;
  data.Id = EntityId::Cow;
  data.Pos = {20, 6, 20};
  data.Guid = KitloCore::Guid::NewGuid();
  data.HealF = -3;
  // True means that the record is dealt with, although no creature came of it. A false result
  // would not tell the dead from those that have to wait.
  EXPECT_TRUE(Creatures(play).Load(*play.World().GetChunk(data.Pos), data)) << "nor does its record wait";
  EXPECT_FALSE(Creatures(play).GetEntity(data.Guid));
}

TEST_F(LifeCycle, OnlyADamagedEffectIsLost) {
  TestPlay play;
  ASSERT_TRUE(play.Spawn(EntityId::Cow, {3, 6, 3}));
  EntityData data;
  data.Id = EntityId::Cow;
  data.Pos = {20, 6, 20};
  data.Guid = KitloCore::Guid::NewGuid();
  // Level 77 is not accepted for the first effect. The second, with level 0, must be kept, and so
  // must the cow itself.
  data.PotionData = {{KitloCore::PotionType::Swiftness, 77, 900, 900}, {KitloCore::PotionType::Strength, 0, 900, 900}};
  Testing::ExpectedLog log("");
  ASSERT_TRUE(Creatures(play).Load(*play.World().GetChunk(data.Pos), data));
  auto* cow = dynamic_cast<LivingCreature*>(Creatures(play).GetEntity(data.Guid));
  ASSERT_TRUE(cow);
  const auto effects = PotionSet::ToRecords(cow->Effects()->Potions());
  ASSERT_EQ(effects.size(), 1u);
  EXPECT_EQ(effects[0].PotionType, KitloCore::PotionType::Strength);
}

// The player's id changes with his account, and a friend who led a cow may have left.
TEST_F(LifeCycle, ALeadOfSomebodyWhoIsNotHereIsInThePlayersHand) {
  TestPlay play;
  play.Stand({20, 6, 22});
  ASSERT_TRUE(play.Spawn(EntityId::Cow, {3, 6, 3}));
  EntityData data;
  data.Id = EntityId::Cow;
  data.Pos = {20, 6, 20};
  data.Guid = KitloCore::Guid::NewGuid();
  // The knot names a holder who is not in this world. On loading, the id is replaced by that of
  // the player, and the cow joins the creatures on his leash, so both sides agree on who holds it.
  data.LeadKnot = std::make_shared<LeadData>(LeadData{"somebody", {20, 6, 20}});
  ASSERT_TRUE(Creatures(play).Load(*play.World().GetChunk(data.Pos), data));
  const auto* cow = dynamic_cast<LivingCreature*>(Creatures(play).GetEntity(data.Guid));
  ASSERT_TRUE(cow && cow->LeadKnot);
  EXPECT_EQ(cow->LeadKnot->PlayerId, play.Player().PlayerId());
  EXPECT_EQ(play.Player().Leash()->LeashedCreatures().size(), 1u);
}

TEST_F(LifeCycle, EggsHatchAndAreUsedUp) {
  TestPlay play;
  ASSERT_TRUE(play.Spawn(EntityId::Cow, {3, 6, 3}));  // the kinds of creatures are loaded now
  constexpr uint8_t COW = 2, FISH = 24;
  EXPECT_EQ(SpawnEgg::GetEntityId(COW), EntityId::Cow);
  // Two kinds share one egg, so the way from a kind to its egg cannot be reversed for all of them.
  // A kind without an egg gives NO_EGG.
  EXPECT_EQ(SpawnEgg::GetDecorId(EntityId::Librarian), SpawnEgg::GetDecorId(EntityId::Trader));
  EXPECT_EQ(SpawnEgg::GetDecorId(EntityId::Player), SpawnEgg::NO_EGG);

  play.Stand({8, 6, 8});
  play.Give(ItemId::Spawn_Egg, 2, COW);
  // The ground block at y 5 has its top at 5.5, and that is what he taps. The cow hatches in the
  // free place above, at y 6.
  play.Tap(Engine::Vec3(8, 5.5f, 11));
  EXPECT_EQ(play.Carries(ItemId::Spawn_Egg), 1);
  ASSERT_EQ(Living(play).size(), 2u);
  // The newest creature stands at the end of the list, which the tests below use as well.
  EXPECT_EQ(Creatures(play).GetEntities().back()->VoxelPosition(), Vector3i(8, 6, 11));

  play.Give(ItemId::Spawn_Egg, 1, FISH);
  play.Tap(Engine::Vec3(11, 5.5f, 10));
  // One egg was left from the cows and one for a fish was added, which makes 2. The fish cannot
  // hatch on dry ground, so its egg is not used up.
  EXPECT_EQ(play.Carries(ItemId::Spawn_Egg), 2) << "there is no water";
  EXPECT_EQ(Living(play).size(), 2u);
}

// A dispenser stands behind the creature that it hatches, so one that looks South is a wall in the North.
TEST_F(LifeCycle, EggsHatchBesideAWall) {
  TestPlay play;
  ASSERT_TRUE(play.Spawn(EntityId::Cow, {1, 6, 1}));  // the kinds of creatures are loaded now
  // He stands 7 blocks away from the place, so his own body is not in the way of the larger
  // creatures.
  play.Stand({8, 6, 1});
  const Vector3i place(8, 6, 8);
  using enum KitloCore::EntityId;
  for (const EntityId id : {Horse, Lion, GrizzlyBear, PolarBear, Scorpion, Spider, IronGolem})
    for (const Direction facing : {Direction::South, Direction::East, Direction::North, Direction::West}) {
      const std::string name = ToString(id) + " before a wall, facing " + ToString(facing);
      // The normal points the way the creature faces, so subtracting it gives the block behind its
      // back. The wall there is 3 high.
      const Vector3i normal = BlockHelper::GetVectorFromDirection(facing), wall = place - normal;
      play.Fill(wall, wall + Vector3i(0, 2, 0), BlockData(ItemId::Stone, 0));
      ASSERT_TRUE(
          SpawnEgg::EggSpawn(SpawnEgg::GetDecorId(id), DimensionType::Upper, place, facing, normal, play.Services()))
          << name;
      auto* hatched = dynamic_cast<LivingCreature*>(Creatures(play).GetEntities().back());
      ASSERT_TRUE(hatched) << name;
      EXPECT_EQ(hatched->VoxelPosition(), place) << name;
      // Long bodies reach into the wall at first. In 40 ticks they must free themselves without
      // stepping into its column and without losing health.
      play.Tick(40);
      EXPECT_NE(hatched->VoxelPosition(), wall) << name;
      EXPECT_EQ(hatched->CurHealth(), hatched->MaxHealth()) << name;
      // Creature and wall are both removed, and a tick passes, before the next of the 7 * 4 = 28
      // pairs uses the same place.
      Creatures(play).DisposeEntity(hatched->Chunk(), *hatched);
      play.Fill(wall, wall + Vector3i(0, 2, 0), BlockData());
      play.Tick();
    }
}

// Vehicles and armour stands are set down beside the block that was tapped, and paid for when they stand there.
TEST_F(LifeCycle, VehiclesAndStandsAreSetDownByHand) {
  TestPlay play;
  ASSERT_TRUE(play.Spawn(EntityId::Cow, {3, 6, 3}));
  play.Stand({8, 6, 8});
  // The cart is tapped onto this rail, a little above the ground at 5.55, while boat and stand are
  // tapped onto the bare ground at 5.5.
  play.Set({8, 6, 11}, ItemId::Rail);
  const struct {
    ItemId Item;
    EntityId Made;
    Engine::Vec3 Tapped;
  } CASES[] = {{ItemId::Minecart, EntityId::Cart, {8, 5.55f, 11}},
               {ItemId::Boat, EntityId::Boat, {11, 5.5f, 10}},
               {ItemId::Armor_Stand, EntityId::ArmorStand, {5, 5.5f, 10}}};
  for (const auto& thing : CASES) {
    SCOPED_TRACE(KitloCore::ToString(thing.Item));
    play.Give(thing.Item);
    play.Tap(thing.Tapped);
    EXPECT_EQ(Creatures(play).GetEntities().back()->Id(), thing.Made);
    EXPECT_EQ(play.Carries(thing.Item), 0);
  }
}

TEST_F(LifeCycle, UnderTheOpenSkyOnlyAFewFoesComeAtOnce) {
  for (const auto& [difficulty, most] : {std::pair(LevelDifficulty::Easy, 4), {LevelDifficulty::Normal, 8}}) {
    TestPlay play({.RenderDistance = 9, .HasCreatures = true});
    play.Services().GameSettings()->SetDifficulty(difficulty);
    play.Services().VantorEvents()->SetTime(24000 + 13000);
    int highest = 0;
    // These are 200 * 20 = 4000 ticks. The highest number is kept, since foes may be gone again by
    // the end.
    for (int i = 0; i < 200; ++i) {
      play.Tick(20);
      highest = std::max(highest, Creatures(play).Model().HostileAnimalsCounter());
    }
    // Without this, a world where nobody comes at all would pass for one that keeps its limit.
    EXPECT_GT(highest, 0);
    EXPECT_LE(highest, most);
  }
}

// Below each column there is a cave, smaller than a pack is wide: most of it would end up on the grass.
TEST_F(LifeCycle, FoesOfACaveStayOutOfTheSunAndKeepTheLimitAbove) {
  for (const auto& [roof, time] : {std::pair(ItemId::Stone, 6000), {ItemId::Leaves, 13000}}) {
    SCOPED_TRACE(KitloCore::ToString(roof));
    TestPlay play({.RenderDistance = 9, .HasCreatures = true});
    play.Services().GameSettings()->SetDifficulty(LevelDifficulty::Easy);
    play.Services().VantorEvents()->SetTime(24000 + time);
    for (const Chunk* chunk : play.World().GetAllChunks()) {
      // The cave takes x and z from 3 to 9 in its column, and heights 3 and 4, so solid ground
      // parts it from the caves of the neighbours.
      const Vector3i middle = Vector3i(6, 3, 6) + chunk->WorldPos().Pos;
      play.Fill(middle - Vector3i(3, 0, 3), middle + Vector3i(3, 1, 3), BlockDatas::AirBlock);
    }
    play.Set(TestPlay::START + Vector3i(0, 4, 0), roof);
    int came = 0, outside = 0;
    const auto isFoe = [&](const Entity& one) { return Creatures(play).Model().Find(one.Id())->IsAggressiveAnimal; };
    const auto isOutside = [](const Entity& one) { return one.VoxelPosition().y > TestPlay::GROUND; };
    // Counts foes at their birth, wherever they come, to show that the caves do bring some. Those
    // outside are counted separately, as the most that are there at one time.
    const auto births = Creatures(play).EntityInited.Subscribe([&](Entity& one) { came += isFoe(one); });
    for (int i = 0; i < 100; ++i) {
      play.Tick(20);
      outside = std::max(outside, int(std::ranges::count_if(Creatures(play).GetEntities(), [&](const Entity* one) {
                           return isFoe(*one) && isOutside(*one);
                         })));
    }
    EXPECT_GT(came, 0);
    // With the stone roof, by day, no foe may be in the open. With leaves, in the evening, up to 4
    // may, the same limit as for Easy under the open sky.
    EXPECT_LE(outside, roof == ItemId::Stone ? 0 : 4);
  }
}

TEST_F(LifeCycle, NobodyComesOntoAFence) {
  TestPlay play({.RenderDistance = 9, .HasCreatures = true});
  play.Services().VantorEvents()->SetTime(24000 + 13000);
  for (const Chunk* chunk : play.World().GetAllChunks())
    for (int x = 0; x < 16; x += 2) {
      const Vector3i foot = Vector3i(x, TestPlay::GROUND + 1, 0) + chunk->WorldPos().Pos;
      play.Fill(foot, foot + Vector3i(0, 0, 15), BlockData(ItemId::Oak_Fence, 0));
    }
  int came = 0;
  const auto births = Creatures(play).EntityInited.Subscribe([&](Entity& one) {
    ++came;
    // The block under a newcomer is checked at the moment of birth, before it can walk or fall
    // elsewhere.
    EXPECT_NE(play.Id(one.VoxelPosition() + Vector3i::Down), ItemId::Oak_Fence) << KitloCore::ToString(one.Id());
  });
  play.Tick(2000);
  EXPECT_GT(came, 0);
}

// Wolves live there, and pens or barns cover the land: a barn each half of a column, so that packs come beside it.
TEST_F(LifeCycle, NoWolfComesIntoAPenOrABarn) {
  const struct {
    const char* Name;
    ItemId Fence, Roof;
    bool WolvesCome;
  } CASES[] = {{"open land", ItemId::Air, ItemId::Air, true},
               {"pens", ItemId::Oak_Fence, ItemId::Air, false},
               {"barns", ItemId::Air, ItemId::Wooden_Planks, false}};
  for (const auto& land : CASES) {
    SCOPED_TRACE(land.Name);
    TestPlay play({.RenderDistance = 9, .HasCreatures = true});
    play.Services().VantorEvents()->SetTime(24000 + 6000);
    // The model gives its rules out as const. The cast changes them in the running world, before
    // the first tick, so wolves may come in this flat land. A new world in each case has its own
    // rules.
    auto& wolf = const_cast<EntityModel&>(*Creatures(play).Model().Find(EntityId::Wolf));
    wolf.BiomeSpecificConfig = {{.Id = Native::BiomeId::Flat, .SpawnWeight = 0.3f, .SpawnCap = 12}};
    for (const Chunk* chunk : play.World().GetAllChunks()) {
      const Vector3i corner = Vector3i(0, TestPlay::GROUND + 1, 0) + chunk->WorldPos().Pos;
      // Fences along two sides of each column close the pens together with those of the
      // neighbours. Where the case has air here, nothing is built.
      play.Fill(corner, corner + Vector3i(15, 0, 0), BlockData(land.Fence, 0));
      play.Fill(corner, corner + Vector3i(0, 0, 15), BlockData(land.Fence, 0));
      play.Fill(corner + Vector3i(8, 4, 0), corner + Vector3i(15, 4, 15), BlockData(land.Roof, 0));
    }
    play.Set(TestPlay::START + Vector3i(0, 4, 0), ItemId::Stone);  // the search begins below it
    int came = 0;
    const auto births = Creatures(play).EntityInited.Subscribe([&](Entity& one) {
      const Vector3i place = one.VoxelPosition();
      // Takes the half of the column that has the roof. The mask also works below zero: x -3 gives
      // 13. The limit on height leaves out wolves that come on top of a barn.
      came += one.Id() == EntityId::Wolf && (place.x & 15) >= 8 && place.y <= TestPlay::GROUND + 2;
    });
    play.Tick(1500);
    // Open land must bring wolves, which proves that the other two cases stay empty because of
    // fence and roof and not for want of trying.
    EXPECT_EQ(came > 0, land.WolvesCome) << came;
  }
}

// One great hall over all the land, while the player stands below stone.
TEST_F(LifeCycle, AtNightNoFoeComesIntoALitHall) {
  const struct {
    const char* Name;
    ItemId Roof, Floor;
    bool HasMummies;  // as a desert has, where they also come with animals and birds
    bool FoesCome;
  } CASES[] = {{"lit", ItemId::Stone, ItemId::Glowstone, false, false},
               {"lit, of logs", ItemId::Wood, ItemId::Glowstone, false, false},
               {"lit, in a desert", ItemId::Stone, ItemId::Glowstone, true, false},
               {"dark", ItemId::Stone, ItemId::Stone, false, true},
               {"lit, under trees", ItemId::Leaves, ItemId::Glowstone, false, true}};
  for (const auto& hall : CASES) {
    SCOPED_TRACE(hall.Name);
    TestPlay play({.RenderDistance = 9, .HasCreatures = true});
    play.Services().VantorEvents()->SetTime(24000 + 13000);
    if (hall.HasMummies) {
      // Gives mummies a place in this flat land by changing the rules of the running world, as the
      // desert case needs.
      auto& mummy = const_cast<EntityModel&>(*Creatures(play).Model().Find(EntityId::Mummy));
      mummy.BiomeSpecificConfig = {{.Id = Native::BiomeId::Flat, .SpawnWeight = 0.3f, .SpawnCap = 12}};
    }
    for (const Chunk* chunk : play.World().GetAllChunks()) {
      const Vector3i corner = Vector3i() + chunk->WorldPos().Pos, far = corner + Vector3i(15, 0, 15);
      // The floor replaces the top layer of the ground itself, so whoever comes into the hall
      // stands on the light, with 4 free blocks below the roof.
      const int floor = TestPlay::GROUND, roof = floor + 5;
      play.Fill(corner + Vector3i(0, floor, 0), far + Vector3i(0, floor, 0), BlockData(hall.Floor, 0));
      play.Fill(corner + Vector3i(0, roof, 0), far + Vector3i(0, roof, 0), BlockData(hall.Roof, 0));
    }
    // Even under leaves the player has stone above him, so the cases differ in the land around and
    // not in what covers him.
    play.Set(TestPlay::START + Vector3i(0, 4, 0), ItemId::Stone);
    int came = 0;
    const auto births = Creatures(play).EntityInited.Subscribe([&](Entity& one) {
      // Foes that come on top of the roof are not in the hall, and the limit on height leaves them
      // out.
      came += Creatures(play).Model().Find(one.Id())->Category == MobCategory::Hostile &&
              one.VoxelPosition().y <= TestPlay::GROUND + 2;
    });
    play.Tick(1500);
    EXPECT_EQ(came > 0, hall.FoesCome) << came;
  }
}

// Below a roof the search begins near the player.
TEST_F(LifeCycle, WhoComesByHimselfComesOutOfSight) {
  constexpr float OUT_OF_SIGHT = 16;
  TestPlay play({.RenderDistance = 9, .HasCreatures = true});
  play.Services().VantorEvents()->SetTime(24000 + 13000);
  play.Set(TestPlay::START + Vector3i(0, 4, 0), ItemId::Stone);
  int came = 0;
  const auto births = Creatures(play).EntityInited.Subscribe([&](Entity& one) {
    ++came;
    // Measured at birth, since a foe may walk up to the player afterwards.
    EXPECT_GE(Vector3i::Distance(one.VoxelPosition(), play.Player().CurrentPosWorld()), OUT_OF_SIGHT)
        << KitloCore::ToString(one.Id());
  });
  play.Tick(3000);
  EXPECT_GT(came, 0);
}

TEST(SpawnRules, AFileComesBackAsItWasAndIsNeverTooLongToRead) {
  namespace Binary = EntityLifeCycleBinaryConfigSerializer;
  EntityLifeCycleSystemConfigDTO config;
  // A configuration without any entries gives exactly these bytes. A change in the format shows
  // here even when writing and reading still agree with each other.
  EXPECT_EQ(Binary::Serialize(config), (std::vector<uint8_t>{1, 0, 0, 0, 0}));
  auto& rules = config.CloneConfigs[KitloCore::CloneId::Ulbran];
  rules.SpawnPackCommon.MaxSpawnDistance = 64;
  rules.CategoriesSpawnTimeouts = {{MobCategory::Hostile, 20.5f}};
  // Values unlike the defaults make a lost field visible, because it would come back as its
  // default and break the comparison below.
  rules.Entities = {{.Id = EntityId::Ghast,
                     .Category = MobCategory::Hostile,
                     .Dimension = DimensionType::Nether,
                     .BiomeSpecificConfig = {{.Id = BiomeId::Savanna, .SpawnWeight = 0.25f, .SpawnCap = 3}},
                     .IsFlying = true,
                     .EventRequirement = MobEventRequirement::Halloween}};
  EXPECT_EQ(Binary::Deserialize(Binary::Serialize(config)), config);
  // With 1400 entries the result grows too long. Writing must refuse it with an error, rather than
  // leave a file that cannot be read back.
  rules.Entities.resize(1400);
  EXPECT_THROW(Binary::Serialize(config), KitloCore::RecordError);
}

// How many of a kind may live, in all, in one column and in one biome.
TEST_F(LifeCycle, EachCapStopsAKind) {
  using enum CheckSpawnCapResult;
  TestPlay play;
  Entity* cow = play.Spawn(EntityId::Cow, {3, 6, 3});
  ASSERT_TRUE(cow);
  const Chunk& column = *cow->Chunk();
  const struct {
    int Living, Total, Kind, InColumn, InBiome;
    CheckSpawnCapResult Result;
  } CASES[] = {{0, 0, 9, 0, 9, NotReached},      {1, 0, 9, 0, 9, TotalCapReached}, {1, 1, 9, 0, 9, NotReached},
               {1, 9, 1, 0, 9, TotalCapReached}, {1, 9, 9, 1, 9, ChunkCapReached}, {1, 9, 9, 2, 9, NotReached},
               {1, 9, 9, 0, 1, BiomeCapReached}, {0, 9, 9, 0, 0, BiomeCapReached}};
  for (const auto& c : CASES) {
    SCOPED_TRACE(&c - CASES);
    EntityLifeCycleSystemConfigDTO config;
    config.CloneConfigs[KitloCore::CloneId::Sorvel] = {
        .TotalSpawnCap = c.Total,
        .Entities = {{.Id = EntityId::Cow,
                      .SpawnCap = c.Kind,
                      .ChunkSpawnCap = c.InColumn,
                      .BiomeSpecificConfig = {{.Id = column.BiomeId(), .SpawnCap = c.InBiome}}}}};
    EntityLifeCycleModel model(config);
    // The model is a separate one for each row, so the real cow is entered by hand and no creature
    // has to be spawned or removed between rows.
    if (c.Living) model.IncrementEntityCounter(*cow, EntityId::Cow, column);
    EXPECT_EQ(model.CheckCap(column, EntityId::Cow), c.Result);
  }
}

TEST_F(LifeCycle, APeacefulWorldHasNoFoes) {
  TestPlay play;
  for (int x : {18, 20, 22}) ASSERT_TRUE(play.Spawn(EntityId::Zombie, {x, 6, 20}));
  ASSERT_TRUE(play.Spawn(EntityId::Cow, {20, 6, 24}));
  play.Services().GameSettings()->SetDifficulty(KitloCore::LevelDifficulty::Peaceful);
  // A single tick after the change must clear all three zombies and leave the cow, with the
  // counters lowered to match.
  play.Tick();
  ASSERT_EQ(Living(play).size(), 1u);
  EXPECT_EQ(Creatures(play).GetEntities()[0]->Id(), EntityId::Cow);
  ExpectInOrder(play);
}

TEST_F(LifeCycle, NobodyComesByHimselfInAFriendsWorld) {
  TestPlay play({.RenderDistance = 11, .HasCreatures = true});
  IVantorEvents& clock = *play.Services().VantorEvents();
  const size_t before = Living(play).size();
  play.Services().GameData()->IsPeer2PeerClient = true;
  for (int i = 0; i < 40; ++i) {
    // A guest takes the time from the host. Here the clock gets its own time back every 40 ticks,
    // in place of the host's messages.
    clock.SetServerTime(clock.Time());
    play.Tick(40);
  }
  // Some may leave meanwhile, so fewer are allowed, but not more.
  EXPECT_LE(Living(play).size(), before);
  play.Services().GameData()->IsPeer2PeerClient = false;
  // The wait as a guest was 40 * 40 = 1600 ticks. Someone must now come within the same time,
  // which shows that it was long enough to prove something.
  play.TickUntil([&] { return Living(play).size() > before; }, 1600);
}

}  // namespace
}  // namespace Qel::Quarvo
