// What each foe does besides chasing and striking.
#include <gtest/gtest.h>

#include <algorithm>
#include <bit>
#include <stdexcept>

#include "engine/base/Random.h"
#include "engine/gfx/BodyRenderer.h"
#include "entities/LivingCreature.h"
#include "entities/ai/CreatureBrains.h"
#include "entities/ai/actions/ChaseAndAttackCreatureAction.h"
#include "entities/ai/actions/SimpleActions.h"
#include "entities/lifecycle/EntityIds.h"
#include "entities/lifecycle/EntityLifeCycleSystemConfig.h"
#include "entities/species/Habits.h"
#include "entities/species/Species.h"
#include "entities/species/foes/Creeper.h"
#include "entities/species/foes/Enderman.h"
#include "entities/species/foes/Foe.h"
#include "entities/species/foes/Slime.h"
#include "entities/species/foes/Witch.h"
#include "entities/species/foes/ZombieTrader.h"
#include "entities/species/tame/Wolf.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "items/ItemSet.h"
#include "persistence/records/SpeciesRecords.h"
#include "player/stats/IPlayerStats.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IGenerator.h"
#include "shell/records/EntityData.h"
#include "shell/settings/IGameSettings.h"
#include "simulation/DayNightTimeManager.h"
#include "tests/support/game/TestPlay.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

constexpr int G = TestPlay::GROUND;
// Ticks within one day of 24000. SetTime adds a whole day to them, so MIDNIGHT becomes tick 42000
// and NOON tick 30000.
constexpr int64_t MIDNIGHT = 18000, NOON = 6000;

// googletest builds a new fixture for each test, so world, player and services are not carried
// from one test to the next. Changes made within a test do stay, which is why loops below restore
// health, blocks and creatures themselves.
struct FoesTest : testing::Test {
  TestPlay Play;

  FoesTest() { Play.Services().GameSettings()->SetDifficulty(KitloCore::LevelDifficulty::Normal); }

  // The cast is unchecked, so id must name a living creature. The words are the creature's saved
  // record, and their meaning depends on the kind; without them it starts from an empty record. A
  // null from Play.Spawn stays null.
  LivingCreature* Spawn(EntityId id, Vector3i place, std::vector<int32_t> words = {}) {
    return static_cast<LivingCreature*>(Play.Spawn(id, place, std::move(words)));
  }
  template <class T>
  static T& Mind(LivingCreature* creature) {
    // Casting to a reference makes a controller of another type throw std::bad_cast, so a wrong T
    // fails the test instead of reading foreign memory. The creature itself must not be null.
    return dynamic_cast<T&>(*creature->Controller());
  }
  // Gives a snapshot of pointers that later ticks do not update, so ask again after ticking.
  // Creatures that are dead but not yet removed are still in it; the slime test counts on that.
  std::vector<LivingCreature*> All(EntityId id) {
    std::vector<LivingCreature*> all;
    std::ranges::copy_if(Play.Services().EntityLifeCycleSystem()->GetLivingCreatureEntities(), std::back_inserter(all),
                         [&](LivingCreature* creature) { return creature->Id() == id; });
    return all;
  }
  void AllowAllSeasons() {
    for (auto season : {MobEventRequirement::Halloween, MobEventRequirement::Christmas})
      Play.Services().EntityLifeCycleSystem()->SetEventMobAvailability(season, true);
  }
  void SetTime(int64_t dayTick) { Play.Services().VantorEvents()->SetTime(24000 + dayTick); }
  float Health() { return Play.Player().PlayerStats()->Health(); }
};

TEST_F(FoesTest, ACreeperBurstsBesideThePlayer) {
  SetTime(MIDNIGHT);
  Spawn(EntityId::Creeper, TestPlay::START - Vector3i(0, 0, 4));
  // That the creeper is gone does not prove a burst, since creatures can also leave in other ways.
  // The lost health and the hole behind the player's feet settle it.
  Play.TickUntil([&] { return All(EntityId::Creeper).empty(); });
  EXPECT_LT(Health(), 20);
  EXPECT_EQ(Play.Id(TestPlay::START - Vector3i(0, 1, 1)), ItemId::Air) << "no crater";
}

// The fuse must run on its own and not as part of the current action. After lighting, 10 + 18 = 28
// ticks pass and the creeper must still be there; 6 more make 34, and it must be gone. Changing
// one of the waits shifts this window.
TEST_F(FoesTest, ALitCreeperBurstsWhateverComesBetween) {
  const Vector3i far = TestPlay::START + Vector3i(0, 0, 12);
  LivingCreature* creeper = Spawn(EntityId::Creeper, far);
  Play.Tick();
  creeper->Controller()->DoUsableActionCore(Play.Give(ItemId::Flint_and_Steel), &Play.Player());
  Play.Tick(10);
  // Puts another action in place of the current one while the fuse burns. If lighting lived in the
  // action, this would put it out.
  CreatureActions::PlayIdle(Mind<CreatureBrains>(creeper));
  Play.Tick(18);
  EXPECT_EQ(All(EntityId::Creeper).size(), 1);
  Play.Tick(6);
  EXPECT_TRUE(All(EntityId::Creeper).empty());
  EXPECT_EQ(Play.Id(far + Vector3i::Down), ItemId::Air);
}

// The first word of the record, 200, must not stop or prolong a fuse lit by hand: 40 ticks have to
// be enough, a little more than the 34 in the test above.
TEST_F(FoesTest, ACreeperWithASenselessFuseCanBeLit) {
  LivingCreature* creeper = Spawn(EntityId::Creeper, TestPlay::START + Vector3i(0, 0, 12), {200, 0});
  Play.Tick();
  creeper->Controller()->DoUsableActionCore(Play.Give(ItemId::Flint_and_Steel), &Play.Player());
  Play.Tick(40);
  EXPECT_TRUE(All(EntityId::Creeper).empty());
}

TEST_F(FoesTest, ACreeperRunsFromACat) {
  const Vector3i far = TestPlay::START + Vector3i(0, 0, 12);
  LivingCreature *cat = Spawn(EntityId::Ocelot, far), *creeper = Spawn(EntityId::Creeper, far + Vector3i(0, 0, 4));
  float now = 0, nearest = 4;
  // Besides answering, this keeps the smallest distance seen so far, so it must be polled during
  // the whole flight. Both start 4 apart; the creeper has to get beyond 9 without coming as close
  // as 3 on its way.
  const auto isAway = [&] {
    now = glm::length(creeper->Position() - cat->Position());
    nearest = std::min(nearest, now);
    return now > 9;
  };
  Play.TickUntil(isAway, 200);
  EXPECT_GT(nearest, 3);
}

TEST_F(FoesTest, ZombiesComeForVillagersOnly) {
  AllowAllSeasons();
  auto& zombie = Mind<CreatureBrains>(Spawn(EntityId::Zombie, TestPlay::START + Vector3i(0, 0, 12)));
  EXPECT_TRUE(zombie.WillAttack(*Spawn(EntityId::TraderBaby, TestPlay::START + Vector3i(4, 0, 12))));
  EXPECT_FALSE(zombie.WillAttack(*Spawn(EntityId::CookieGood, TestPlay::START + Vector3i(8, 0, 12))));
}

// A hit makes victim and shooter known to each other, and that alone must not turn a farm animal
// into prey. The skeleton is asked directly through WillAttack right after the impact, so no fight
// has to be played out.
TEST_F(FoesTest, NoHarmlessAnimalIsPreyBecauseAStrayArrowHitIt) {
  SetTime(MIDNIGHT);
  LivingCreature* skeleton = Spawn(EntityId::Skeleton, TestPlay::START + Vector3i(0, 0, 20));
  // Only the first entry spells out std::pair: the element type is deduced from it, and the braced
  // entries after it are converted to that type. Keep a spelled-out pair in front when reordering.
  for (const auto& [kind, isFought] : {std::pair(EntityId::Cow, false),
                                       {EntityId::Horse, false},
                                       {EntityId::Chicken, false},
                                       {EntityId::Farmer, true},
                                       {EntityId::Wolf, true},
                                       {EntityId::Zombie, true}}) {
    LivingCreature* victim = Spawn(kind, TestPlay::START + Vector3i(4, 0, 20));
    victim->ProduceImpact(1, {1, 0, 0}, nullptr, DamageType::Skeleton, skeleton);
    EXPECT_EQ(Mind<CreatureBrains>(skeleton).WillAttack(*victim), isFought) << ToString(kind);
  }
}

// Darkness and anger are separate reasons to hunt: night is enough without anger, and anger is
// enough at noon. The map case checks that a daylight view switched on for a while does not count
// as real day.
TEST_F(FoesTest, SpidersHuntInTheDarkUnlessTheyAreAngry) {
  struct Case {
    const char* Name;
    int64_t Time;
    int Angry;
    bool IsHunting, IsMapOpen = false;
  };
  for (const Case& c : {Case{"night", MIDNIGHT, 0, true},
                        {"night, while the map shows the land by day", MIDNIGHT, 0, true, true},
                        {"noon", NOON, 0, false},
                        {"angry at noon", NOON, 1, true}}) {
    SetTime(c.Time);
    // Set in each case, also to false, so that the map case does not leave its daylight on for the
    // noon cases after it.
    Play.Services().DayNightTime()->ChangeAlwaysDayTmp(c.IsMapOpen);
    Play.Tick(5);
    LivingCreature* spider = Spawn(EntityId::Spider, TestPlay::START + Vector3i(0, 0, 5), {c.Angry});
    EXPECT_EQ(Mind<CreatureBrains>(spider).WillAttack(*reinterpret_cast<LivingCreature*>(Play.Player().PlayerMob())),
              c.IsHunting)
        << c.Name;
    Play.Services().EntityLifeCycleSystem()->DisposeEntity(spider->Chunk(), *spider);
  }
}

// Follows one line of descent: size 4 with 16 health, then 2 with 4, then 1 with 1. Each parent
// above size 1 must leave two to four children of half its size, and the last leaves none.
TEST_F(FoesTest, ASlimeFallsApartIntoSmallerOnes) {
  LivingCreature* slime = Spawn(EntityId::Slime, TestPlay::START + Vector3i(0, 0, 5), {4});
  for (int size : {4, 2, 1}) {
    EXPECT_EQ(Mind<Slime>(slime).Size(), size);
    EXPECT_FLOAT_EQ(slime->CurHealth(), float(size * size));
    // Removes the siblings first, so that the slimes counted after the kill all come from this one
    // parent. Disposing inside the loop is possible because All returned its own vector.
    for (LivingCreature* other : All(EntityId::Slime))
      if (other != slime) Play.Services().EntityLifeCycleSystem()->DisposeEntity(other->Chunk(), *other);
    slime->ProduceImpact(100, {0, 0, 1}, nullptr, DamageType::Player, nullptr);
    // The corpse stays in the list for a while, so the wait ends when it has been removed. An
    // empty list also satisfies none_of, which is how the round with size 1 gets through.
    Play.TickUntil([&] { return std::ranges::none_of(All(EntityId::Slime), [](auto* s) { return s->IsDead(); }); });
    const std::vector<LivingCreature*> children = All(EntityId::Slime);
    if (size == 1) {
      EXPECT_TRUE(children.empty());
    } else {
      ASSERT_GE(children.size(), 2);
      EXPECT_LE(children.size(), 4);
      slime = children[0];
    }
  }
  // Sizes that no split produces, among them zero and a negative one, must still give a slime of
  // positive size.
  for (int32_t word : {0, 3, -7})
    EXPECT_GT(Mind<Slime>(Spawn(EntityId::Slime, TestPlay::START + Vector3i(0, 0, 5), {word})).Size(), 0);
}

TEST_F(FoesTest, ArchersAndThrowersHitFromAfar) {
  SetTime(MIDNIGHT);
  AllowAllSeasons();
  for (EntityId id : {EntityId::Skeleton, EntityId::PumpkinJack, EntityId::Witch}) {
    // Health is made full again for each shooter. Otherwise the loss from the one before would end
    // the wait below at once, before the new foe has done anything.
    Play.Player().PlayerStats()->SetHealth(20);
    LivingCreature* foe = Spawn(id, TestPlay::START - Vector3i(0, 0, 7));
    Play.TickUntil([&] { return Health() < 20; });
    // Measured on the tick when health first drops. The foe began 7 blocks away, so more than 4
    // now means that it did not walk up to strike.
    EXPECT_GT(glm::length(foe->Position() - Play.Player().TrPosition()), 4) << KitloCore::ToString(id);
    Play.Services().EntityLifeCycleSystem()->DisposeEntity(foe->Chunk(), *foe);
    Play.Tick(400);  // until thrown potions have worked
  }
}

// The pillar fills heights 0 to 2 and the player stands at 3, out of a walker's reach. The wait is
// the whole check: the arrow has to find him within 400 ticks.
TEST_F(FoesTest, ASkeletonHitsWhoStandsOnAPillar) {
  SetTime(MIDNIGHT);
  Play.Fill(TestPlay::START, TestPlay::START + Vector3i(0, 2, 0), BlockData(ItemId::Stone, 0));
  Play.Stand(TestPlay::START + Vector3i(0, 3, 0));
  Spawn(EntityId::Skeleton, TestPlay::START - Vector3i(0, 0, 7));
  Play.TickUntil([&] { return Health() < 20; }, 400);
}

// Zombie and player are on opposite sides of a wall three blocks high. The way through has a bend:
// in over the hay at x = 0, sideways onto the fence at x = -1, and out on the far side. A zombie
// that walks to and fro on the fence runs out of its 300 ticks.
TEST_F(FoesTest, AZombieDoesNotPaceOnAFence) {
  const Vector3i gap = TestPlay::START + Vector3i(0, 0, 5);  // in a wall: one gets up on hay, and turns on the fence
  const BlockData stone(ItemId::Stone, 0);
  Play.Fill(gap + Vector3i(-12, 0, 0), gap + Vector3i(12, 2, 0), stone);
  Play.Fill(gap + Vector3i(-1, 0, 0), gap + Vector3i(0, 2, 0), BlockData());
  // This column closes the zombie's side of the fence cell, and the next one closes the player's
  // side of the hay cell. Without them it could pass straight through one cell and never have to
  // turn on the fence.
  Play.Fill(gap + Vector3i(-1, 0, 1), gap + Vector3i(-1, 2, 1), stone);
  Play.Fill(gap + Vector3i(0, 0, -1), gap + Vector3i(0, 2, -1), stone);
  Play.Set(gap, ItemId::Hay_Bale);
  Play.Set(gap + Vector3i::Left, ItemId::Oak_Fence);
  Play.Stand(gap + Vector3i(5, 0, -5));
  LivingCreature* zombie = Spawn(EntityId::Zombie, gap + Vector3i(5, 0, 5));
  // Starts the chase by hand, so that the test depends on finding the way and not on whether the
  // zombie notices the player through the wall.
  CreatureActions::Play<ChaseAndAttackCreatureAction>(Mind<CreatureBrains>(zombie), *Play.Player().PlayerMob(), 64.0f,
                                                      1.5f);
  Play.TickUntil([&] { return zombie->Position().z < float(gap.z) - 2; }, 300);
}

TEST_F(FoesTest, APumpkinJackHoldsAPumpkinOnlyToThrowIt) {
  AllowAllSeasons();
  LivingCreature* jack = Spawn(EntityId::PumpkinJack, TestPlay::START - Vector3i(0, 0, 7));
  // Showing the model anew must not bring back a pumpkin that is not held, nor lose one that is.
  // AttackBegin puts it in his hands and Attack takes it away, so the three checks below depend on
  // that order.
  const auto holdsPumpkin = [&] {  // looks away and back, which shows its model anew
    jack->OnBecameInvisible();
    EXPECT_FALSE(Habits::Piece(*jack, "Pumpkin").IsShown());
    jack->OnBecameVisible();
    return Habits::Piece(*jack, "Pumpkin").IsShown();
  };
  EXPECT_FALSE(holdsPumpkin());
  Mind<CreatureBrains>(jack).AttackBegin(*Play.Player().PlayerMob());
  EXPECT_TRUE(holdsPumpkin());
  Mind<CreatureBrains>(jack).Attack(*Play.Player().PlayerMob());
  EXPECT_FALSE(holdsPumpkin());
}

// The roof begins at x = 2 and the skeleton stands at x = 1, one column outside it. Sky light of
// 15 means open sky, so the wait ends once less than that reaches its cell.
TEST_F(FoesTest, ASkeletonSeeksTheShade) {
  // A roof near by, and the player away.
  Play.Stand(TestPlay::START + Vector3i(-17, 0, 0));
  Play.Fill(TestPlay::START + Vector3i(2, 3, 2), TestPlay::START + Vector3i(7, 3, 7), BlockData(ItemId::Stone, 0));
  SetTime(NOON);
  Play.Tick(5);
  LivingCreature* skeleton = Spawn(EntityId::Skeleton, TestPlay::START + Vector3i(1, 0, 4));
  Play.TickUntil([&] { return Play.Light(skeleton->VoxelPosition()).SkyLight() < 15; }, 200);
}

TEST_F(FoesTest, ASkeletonStaysInTheShadeWhateverLiesOnTheGround) {
  const Vector3i shade = TestPlay::START + Vector3i(3, 0, 3);
  Play.Stand(TestPlay::START + Vector3i(-17, 0, 0));
  // One stone shades one column, so a single step aside brings the skeleton back into the sun.
  // That makes the 200 ticks of staying put a strict check.
  Play.Set(shade + Vector3i(0, 3, 0), ItemId::Stone);
  SetTime(NOON);
  for (const BlockData cover :
       {BlockData(ItemId::Carpet, 0).WithHeight(1), BlockData(ItemId::Stone_Slab, 0).WithHeight(7),
        BlockData(ItemId::Stone_Pressure_Plate, 0).WithHeight(2)}) {
    SCOPED_TRACE(ToString(cover.ItemId()));
    // Carpet, slab and pressure plate in turn cover 17 by 17 cells, each replacing the one before.
    // They fill their cells to different heights, which must not confuse the skeleton about the
    // cell it stands in.
    Play.Fill(shade - Vector3i(8, 0, 8), shade + Vector3i(8, 0, 8), cover);
    Play.Tick(5);
    LivingCreature* skeleton = Spawn(EntityId::Skeleton, shade + Vector3i(-3, 1, 0));
    const auto isInShade = [&] { return Play.Light(skeleton->StandingCell() + Vector3i::Up).SkyLight() < 15; };
    Play.TickUntil(isInShade, 200);
    int sunny = 0;
    // Arriving is not enough. After first reaching the shade it is watched for 200 ticks, and one
    // tick in full light already fails the test.
    for (int i = 0; i < 200; ++i) {
      Play.Tick();
      sunny += !isInShade();
    }
    EXPECT_EQ(sunny, 0);
    Play.Services().EntityLifeCycleSystem()->DisposeEntity(skeleton->Chunk(), *skeleton);
  }
}

TEST_F(FoesTest, ASkeletonInTheWaterStaysThereByDay) {
  const Vector3i pond = TestPlay::START + Vector3i(0, -1, 0);
  Play.Fill(pond - Vector3i(5, 0, 5), pond + Vector3i(5, 0, 5), BlockData(ItemId::Flowing_Water, 0));
  SetTime(NOON);
  LivingCreature* skeleton = Spawn(EntityId::Skeleton, pond);
  Play.Tick(5);
  // Asks for the running action and not for a change of place, as five ticks are too few to see it
  // walk off. The check is therefore tied to the walk to the shade being a DelegateCreatureAction,
  // and would say nothing if that became another type.
  EXPECT_FALSE(Mind<CreatureBrains>(skeleton).Active<DelegateCreatureAction>()) << "it leaves for the shade";
}

TEST_F(FoesTest, WhoeverLooksItInTheFaceHasAnEnemy) {
  struct Case {
    const char* Name;
    float Height;  // the point above its feet that he looks at
    bool HasWall, IsAngry;
  };
  for (const Case& c :
       {Case{"face", 2.4f, false, true}, {"chest", 1.4f, false, false}, {"face behind a wall", 2.4f, true, false}}) {
    const Vector3i place = TestPlay::START + Vector3i(0, 0, 9);
    // The cells are written in each case, with stone or with air, so no case inherits a wall from
    // another. It stands at z = 4, between the player and the enderman at z = 9.
    for (int x = -1; x <= 1; ++x)
      for (int y = 0; y < 4; ++y)
        Play.Set(TestPlay::START + Vector3i(x, y, 4), c.HasWall ? BlockDatas::CobblestoneBlock : BlockDatas::AirBlock);
    Play.Stand(TestPlay::START);
    LivingCreature* enderman = Spawn(EntityId::Enderman, place);
    // Aims again before each of three ticks, because the enderman may move and the gaze has to
    // follow it. For the face the ray goes to 2.4 - 0.5 = 1.9 above its feet.
    for (int i = 0; i < 3; ++i) {
      const Engine::Vec3 feet = enderman->Position();
      Play.Aim(feet + Engine::Vec3(0, c.Height - 0.5f, 0));  // rays meet bodies half a block lower
      Play.Tick();
    }
    EXPECT_EQ(Mind<Enderman>(enderman).IsAngry(), c.IsAngry) << c.Name;
    Play.Services().EntityLifeCycleSystem()->DisposeEntity(enderman->Chunk(), *enderman);
    Play.Tick();
  }
}

// What counts is the attacker, not the type of damage: PlayerProjectile without an attacker, as
// from a dispenser, leaves both kinds calm, while the same type with the player as attacker angers
// them. Even a dog that he owns does not count as the player.
TEST_F(FoesTest, OnlyThePlayersOwnAttacksAngerWolvesAndEndermen) {
  LivingCreature *archer = Spawn(EntityId::Skeleton, TestPlay::START + Vector3i(0, 0, 20)),
                 *dog = Spawn(EntityId::Wolf, TestPlay::START + Vector3i(0, 0, -20));
  Mind<Wolf>(dog).SetOwnerId(Play.Player().PlayerOfflineId());
  PlayerMob* player = Play.Player().PlayerMob();
  const ItemPtr harm = ItemSet::GetItemClone(ItemId::Splash_Potion, 0);
  harm->ItemProperties.Potion.PotionType = PotionType::Poison;
  const struct {
    const char* Name;
    DamageType Type;
    LivingCreature* Attacker;
    ItemPtr Item;
    bool IsAngry;
  } CASES[] = {{"fall", DamageType::Falling, nullptr, nullptr, false},
               {"rain", DamageType::Natural, nullptr, nullptr, false},
               {"arrow of a skeleton", DamageType::Skeleton, archer, nullptr, false},
               {"bite of his dog", DamageType::Wolf, dog, nullptr, false},
               {"arrow of a dispenser", DamageType::PlayerProjectile, nullptr, nullptr, false},
               {"blow", DamageType::Player, player, nullptr, true},
               {"potion that he throws", DamageType::PlayerProjectile, player, harm, true}};
  for (const auto& hit : CASES)
    for (const EntityId kind : {EntityId::Wolf, EntityId::Enderman}) {
      SCOPED_TRACE(hit.Name + (" " + ToString(kind)));
      // Each hit gets a new victim, since anger from an earlier row would hide whether this one
      // causes any.
      LivingCreature* victim = Spawn(kind, TestPlay::START + Vector3i(6, 0, -6));
      Play.Tick();
      victim->ProduceImpact(1, {1, 0, 0}, hit.Item, hit.Type, hit.Attacker);
      const bool isAngry = kind == EntityId::Wolf ? Mind<Wolf>(victim).IsAngry() : Mind<Enderman>(victim).IsAngry();
      EXPECT_EQ(isAngry, hit.IsAngry);
      Play.Services().EntityLifeCycleSystem()->DisposeEntity(victim->Chunk(), *victim);
    }
}

// The blow in the second half also guards the first: it shows that this Frank can hurt the player,
// so his full health after 100 ticks is due to restraint.
TEST_F(FoesTest, CursedFrankOnlyStrikesBack) {
  AllowAllSeasons();
  LivingCreature* frank = Spawn(EntityId::CursedFrank, TestPlay::START - Vector3i(0, 0, 4));  // behind the player
  Play.Tick(100);
  EXPECT_EQ(Health(), 20);
  frank->ProduceImpact(1, {0, 0, 1}, nullptr, DamageType::Player, Play.Player().PlayerMob());
  Play.TickUntil([&] { return Health() < 20; }, 400);
}

// Each hit may make the enderman leap into another column, and its Chunk has to be right
// immediately, before any tick could correct it. Twenty hits of 0.1 add up to 2 damage, so it
// outlives the loop.
TEST_F(FoesTest, AnEndermanBelongsToTheColumnWhereItAppears) {
  LivingCreature* enderman = Spawn(EntityId::Enderman, TestPlay::START + Vector3i(0, 0, 5));
  int jumps = 0;
  for (int i = 0; i < 20; ++i) {
    const Vector3i before = enderman->VoxelPosition();
    enderman->ProduceImpact(0.1f, {0, 0, 1}, nullptr, DamageType::Player, nullptr);
    // Compares squared distances, so a leap is a move of more than 2 blocks, and a slight push is
    // not counted. Whether it leaps is up to chance, hence the low demand of three leaps in twenty
    // hits.
    jumps += Vector3i::SqrDistance(before, enderman->VoxelPosition()) > 4;
    ASSERT_EQ(enderman->Chunk(), Play.World().GetChunk(enderman->VoxelPosition()));
    Play.Tick(12);
  }
  EXPECT_GT(jumps, 2);
}

// Sand is counted in the world and one is added while the enderman carries something. Taking sand
// gives one less plus one carried, so the sum stays; taking grass raises it by one for as long as
// it is held.
TEST_F(FoesTest, AnEndermanNeitherDoublesNorLosesABlock) {
  SetTime(MIDNIGHT);
  // x and z each run over 0, 3, 6, 9, 12 and 15, which sets 36 blocks. The total is still counted
  // afterwards, because the land may have sand of its own.
  for (int x = 0; x < 16; x += 3)
    for (int z = 0; z < 16; z += 3) Play.Set({x, G + 1, z}, ItemId::Sand);
  auto count = [&] {
    int sand = 0;
    for (Vector3i p(-32, 0, -32); p.x < 48; ++p.x)
      for (p.z = -32; p.z < 48; ++p.z)
        for (p.y = G; p.y < G + 8; ++p.y) sand += Play.World().GetBlock(p).ItemId() == ItemId::Sand;
    return sand;
  };
  const int all = count();
  LivingCreature* enderman = Spawn(EntityId::Enderman, {8, G + 1, 13});
  auto& mind = Mind<Enderman>(enderman);
  // Three changes in a row take in both directions, picking up and putting down, and the sum is
  // checked after each.
  for (int change = 0; change < 3; ++change) {
    const bool before = mind.IsCarrying();
    const auto hasChanged = [&] {
      const Vector3i at = enderman->VoxelPosition();  // one that strays too far away would leave for good
      if (std::max(std::abs(at.x - 8), std::abs(at.z - 8)) > 20) enderman->SetPosition({8, G + 1, 13});
      return mind.IsCarrying() != before;
    };
    Play.TickUntil(hasChanged, 20000);
    EXPECT_GE(count() + mind.IsCarrying(), all - 1);  // an enderman may also carry some grass
    EXPECT_LE(count() + mind.IsCarrying(), all + 1);
  }
}

// The pen is a ring two blocks high around 2 by 2 free cells, so each cell inside touches the
// wall. Within a fence there is thus no place to put the block down; the same pen in stone shows
// that he would otherwise do it.
TEST_F(FoesTest, AnEndermanPutsNoBlockBesideAFence) {
  SetTime(MIDNIGHT);
  const Vector3i home{8, G + 1, 13};
  for (const ItemId wall : {ItemId::Oak_Fence, ItemId::Stone}) {
    Play.Fill(home - Vector3i(1, 0, 1), home + Vector3i(2, 1, 2), BlockData(wall, 0));
    Play.Fill(home, home + Vector3i(1, 1, 1), BlockData());
    Play.Set(home + Vector3i(-1, 2, 0), ItemId::Dirt);  // to take away
    LivingCreature* enderman = Spawn(EntityId::Enderman, home);
    // Fetches the enderman back whenever he leaves the pen, then ticks, for at most 4000 ticks.
    // The limit of 3 still covers the inner corner farthest from home, at 1 + 1 + 1, while a cell
    // two steps away along one axis has 4.
    const auto wait = [&](bool isCarrying) {
      for (int i = 0; i < 4000 && Mind<Enderman>(enderman).IsCarrying() != isCarrying; ++i) {
        if (Vector3i::SqrDistance(enderman->VoxelPosition(), home) > 3) enderman->SetPosition(ToV3(home));  // it leapt
        Play.Tick();
      }
      return Mind<Enderman>(enderman).IsCarrying() == isCarrying;
    };
    // Must hold before the next line means anything: with empty hands, wait(false) would be true
    // at once.
    ASSERT_TRUE(wait(true));
    EXPECT_EQ(wait(false), wall == ItemId::Stone);
    Play.Services().EntityLifeCycleSystem()->DisposeEntity(enderman->Chunk(), *enderman);
  }
}

TEST_F(FoesTest, AZombieThatIsCuredIsThereUntilAVillagerHasCome) {
  SetTime(MIDNIGHT);
  // Records consist of whole numbers, so the remaining time is stored as the bits of a float. A
  // plain conversion of 0.5 would give 0.
  const int32_t almost = std::bit_cast<int32_t>(0.5f);
  Spawn(EntityId::ZombieTrader, TestPlay::START + Vector3i(0, 0, 9), {almost, int32_t(EntityId::Farmer)});
  for (int i = 0; i < 30; ++i) {
    Play.Tick(5);
    // Zombie and villager are counted together, so a gap between them gives 0 and an overlap gives
    // 2. Both would be caught at one of the 30 looks, five ticks apart.
    EXPECT_EQ(All(EntityId::ZombieTrader).size() + All(EntityId::Farmer).size(), 1) << "after " << i * 5 << " ticks";
  }
  EXPECT_EQ(All(EntityId::Farmer).size(), 1) << "as he was before";
}

TEST_F(FoesTest, AYoungZombieThatIsCuredGrowsUp) {  // a save keeps no age for it
  SetTime(MIDNIGHT);
  const int32_t almost = std::bit_cast<int32_t>(0.5f);
  Spawn(EntityId::ZombieTraderBaby, TestPlay::START + Vector3i(0, 0, 9), {almost, int32_t(EntityId::Farmer)});
  // The young one becomes a TraderBaby although its record names the Farmer. It is looked at as
  // soon as it appears, before it has time to grow.
  Play.TickUntil([&] { return !All(EntityId::TraderBaby).empty(); });
  EXPECT_FALSE(All(EntityId::TraderBaby).front()->IsAdult());
}

TEST_F(FoesTest, AZombieThatTurnsIntoAVillagerStrikesNobody) {
  SetTime(MIDNIGHT);
  const int32_t almost = std::bit_cast<int32_t>(0.1f);
  LivingCreature* zombie = Spawn(EntityId::ZombieTrader, TestPlay::START + Vector3i(0, 0, 2), {almost, 0});
  // The zombie is still used after these ticks, so they must stay short: once the villager has
  // taken its place, the pointer would no longer be valid.
  Play.Tick(5);
  zombie->ProduceImpact(1, {0, 0, 1}, nullptr, KitloCore::DamageType::Player, Play.Player().PlayerMob());
  Play.Tick(1);
  EXPECT_FALSE(Mind<ZombieTrader>(zombie).Active<ChaseAndAttackCreatureAction>());
}

// One health point makes the first blow deadly. After the panel's button has revived him, the
// player stands right beside the same zombie, so being out of reach cannot be what spares him. His
// own blow must then end the truce.
TEST_F(FoesTest, AFoeLeavesAloneWhomItHasKilledUntilHeStrikes) {
  SetTime(MIDNIGHT);
  LivingCreature* zombie = Spawn(EntityId::Zombie, TestPlay::START + Vector3i(0, 0, 2));
  Play.Player().PlayerStats()->SetHealth(1);
  Play.TickUntil([&] { return Play.HasShown(PanelType::DeathPanel); });
  As<DeathPanelOptions>(Play.Screens.back().Options)->OkButtonAction();
  // He has to be alive before he is moved next to the zombie, since the button need not revive him
  // on the same tick.
  Play.TickUntil([&] { return !Play.Player().PlayerStats()->IsDead(); });
  Play.Stand(zombie->VoxelPosition() + Vector3i(0, 0, 1));
  Play.Tick(200);
  EXPECT_EQ(Health(), 20);
  zombie->ProduceImpact(1, {0, 0, 1}, nullptr, KitloCore::DamageType::Player, Play.Player().PlayerMob());
  Play.TickUntil([&] { return Health() < 20; });
}

TEST_F(FoesTest, WhoIsBeingCuredWaitsForThePlayer) {
  SetTime(MIDNIGHT);
  const int32_t minutes = std::bit_cast<int32_t>(200.0f);
  Spawn(EntityId::ZombieTrader, TestPlay::START + Vector3i(0, 0, 5), {minutes, int32_t(EntityId::Farmer)});
  // The ordinary zombie is there for comparison. It starts at the same distance along z, at least
  // 75 blocks from where the player goes, and must vanish; only then does it mean something that
  // the one being cured remains.
  Spawn(EntityId::Zombie, TestPlay::START + Vector3i(2, 0, 5));
  Play.Services().Generator()->SetGenerationIsOn(false);  // so that columns are not unloaded
  for (const int away : {70, 71}) {
    Play.Stand(TestPlay::START - Vector3i(0, 0, away), 180);
    Play.Tick(5);
  }
  EXPECT_EQ(All(EntityId::Zombie).size(), 0);
  EXPECT_EQ(All(EntityId::ZombieTrader).size(), 1);
}

TEST_F(FoesTest, AWitchHelpsHerself) {
  LivingCreature* witch = Spawn(EntityId::Witch, TestPlay::START + Vector3i(0, 0, 6));
  witch->SetCurHealth(5);
  Play.TickUntil([&] { return Mind<Witch>(witch).IsDrinking(); });
  // Read when she is first seen drinking, not when she has finished, so the gain must have come by
  // then. The last wait makes sure that she stops again within 60 ticks.
  EXPECT_GT(witch->CurHealth(), 5);
  Play.TickUntil([&] { return !Mind<Witch>(witch).IsDrinking(); }, 60);
}

// Both long tests at the end draw on this list, so a new foe belongs here. Adding one also changes
// which kinds the random test picks for a given seed.
constexpr EntityId FOES[] = {
    EntityId::Zombie,      EntityId::ZombieBaby, EntityId::ZombieTrader, EntityId::ZombieTraderBaby,
    EntityId::Skeleton,    EntityId::Creeper,    EntityId::Spider,       EntityId::Slime,
    EntityId::Enderman,    EntityId::Witch,      EntityId::Ghost,        EntityId::PumpkinJack,
    EntityId::CursedFrank, EntityId::Mantis,     EntityId::Mummy,        EntityId::BlackSkeleton,
    EntityId::Scorpion,    EntityId::PolarBear,  EntityId::GrizzlyBear,  EntityId::Lion,
    EntityId::CookieAngry, EntityId::Creebez};

TEST_F(FoesTest, AKindWithoutARowIsNamed) { EXPECT_THROW(MakeFoe(Play.Services(), EntityId::Cow), std::logic_error); }

// Else they are whole again after each loading.
TEST(SpeciesTest, AllCreaturesAreInSpeciesRecords) {
  for (const auto& family : {FarmAnimals(), TameAnimals(), Foes(), FlyingAndSwimming(), Village()})
    for (const EntityMaker& maker : family) {
      using namespace SpawnManagerExtentions;
      // Traders, distributors and shopkeepers are excused from having a serializer, not forbidden
      // one. For the other makers a missing one fails the test with the name of the kind.
      const bool isSaved = maker.Id != EntityId::Trader && !IsDistributor(maker.Id) && !IsShopkeeper(maker.Id);
      EXPECT_TRUE(FindSpeciesSerializer(maker.Id) || !isSaved) << ToString(maker.Id);  // traders: by profession
    }
}

// Shooters, targets and columns go at any moment, while arrows fly and routes are searched.
TEST_F(FoesTest, AllFoesTogetherWhileAnyOfThemGoes) {
  SetTime(MIDNIGHT);
  AllowAllSeasons();
  // A fixed seed repeats the same draws, so a round that fails can be run again.
  Engine::Random random(5);
  auto near = [&](int reach) {
    return TestPlay::START + Vector3i(random.Next(-reach, reach), random.Next(-reach, reach));
  };
  for (int round = 0; round < 120; ++round) {
    Play.Player().PlayerStats()->SetHealth(20);
    Play.Stand(TestPlay::START);
    const Vector3i place = near(12);
    ASSERT_TRUE(Play.World().GetChunk(place)) << "round " << round;
    Spawn(FOES[random.Next(int(std::size(FOES)))], place);
    Play.Tick(random.Next(12));
    const std::vector<LivingCreature*> all = Play.Services().EntityLifeCycleSystem()->GetLivingCreatureEntities();
    // One creature goes in about a third of the rounds, and in every round once there are more
    // than 25, which keeps the crowd bounded. The check for an empty list comes first because both
    // the draw and all[0] need an entry.
    if (!all.empty() && (all.size() > 25 || random.Next(3) == 0)) {
      LivingCreature& victim = *all[size_t(random.Next(int(all.size())))];
      // Half of them vanish without dying and half are killed, as the two ways may leave different
      // traces in others that aim at them. The killer all[0] can be the victim itself.
      if (random.Next(2))
        Play.Services().EntityLifeCycleSystem()->DisposeEntity(victim.Chunk(), victim);
      else
        victim.ProduceImpact(1000, {0, 0, 1}, nullptr, DamageType::Player, all[0]);
    }
    if (random.Next(15) == 0) {
      // The column goes for a few ticks while creatures may still refer to it. Load has to follow
      // before the next round, which asserts that the place it picks has a chunk.
      Play.Unload(near(24));
      Play.Tick(random.Next(10));
      Play.Load();
    }
  }
}

// Creatures are read from any record: no kind needs its words, and none is hurt by strange ones.
TEST_F(FoesTest, EveryFoeLivesWithAnyRecord) {
  AllowAllSeasons();
  SetTime(MIDNIGHT);
  for (EntityId id : FOES) {
    // No words, too few, odd values, and the two limits of int32_t, where careless arithmetic or a
    // negation would overflow.
    std::vector<std::vector<int32_t>> records = {{}, {1}, {-5, 70000, 3}, {INT32_MIN, INT32_MAX}};
    for (std::vector<int32_t>& words : records) {
      Play.Player().PlayerStats()->SetHealth(20);
      Play.Stand(TestPlay::START);  // their blows have pushed him away
      LivingCreature* foe = Spawn(id, TestPlay::START + Vector3i(0, 0, 5), words);
      ASSERT_TRUE(foe) << KitloCore::ToString(id);
      Play.Tick(60);
      EntityData saved;
      // Goes by kind and not by the pointer foe, which may be gone after 60 ticks when a creeper
      // has burst. It also reaches those that a slime has split into.
      for (LivingCreature* other : All(id)) {
        saved = other->GetEntityData();
        other->ProduceImpact(1, {0, 0, 1}, nullptr, DamageType::Natural, nullptr);
        other->ProduceImpact(1000, {0, 0, 1}, nullptr, DamageType::Player, nullptr);
      }
      // Gives the dead time to leave, and what they set loose time to act, before the next record
      // is tried.
      Play.Tick(80);
    }
  }
}

}  // namespace
}  // namespace Qel::Quarvo
