// What peaceful animals do for the player, and with him.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <tuple>
#include <utility>

#include "building/kinds/BlockFence.h"
#include "engine/base/Random.h"
#include "entities/LivingCreature.h"
#include "entities/ai/actions/ChaseAndAttackCreatureAction.h"
#include "entities/ai/actions/FlightActions.h"
#include "entities/ai/actions/FollowActions.h"
#include "entities/ai/actions/SimpleActions.h"
#include "entities/drops/DropableItem.h"
#include "entities/movement/MovementController.h"
#include "entities/species/farm/Chicken.h"
#include "entities/species/farm/Pig.h"
#include "entities/species/farm/Sheep.h"
#include "entities/species/tame/Horse.h"
#include "entities/species/tame/Ocelot.h"
#include "entities/species/tame/Wolf.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "items/ItemSet.h"
#include "player/stats/IPlayerStats.h"
#include "shell/GameData.h"
#include "shell/UIElement.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IGenerator.h"
#include "shell/records/EntityData.h"
#include "shell/records/LeadData.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/game/TestPlay.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

using Engine::Vec3;
using KitloCore::ColorId;

// Scenes are laid out from this block. The ground lies one below it, so floors are changed at
// START + Down, while things that stand or burn on the ground go at START itself.
constexpr Vector3i START = TestPlay::START;
// Whoever stands on it is 0.5 above the block's lower face. The tests on slabs compare with this
// half exactly, which a float can hold without rounding.
constexpr BlockData SLAB = BlockData(ItemId::Stone_Slab, 0).WithHeight(7);  // half a block

// GoogleTest builds a new fixture for each TEST_F, so each of those tests gets its own world and
// player. The members are public because Tamed, a free function further down, reaches Play and
// Mind from outside.
struct AnimalsTest : testing::Test {
  TestPlay Play;

  // Set before the body of the test runs, so that whatever it spawns meets the same difficulty
  // from its first tick.
  AnimalsTest() { Play.Services().GameSettings()->SetDifficulty(KitloCore::LevelDifficulty::Normal); }

  // The words are the creature's saved record, and their meaning depends on the kind: one word is
  // the time to a chicken's egg, and a horse has its saddle first and its temper second. No words
  // means a plain creature. The reference is good only while the creature lives in the world, so
  // it must not be used after DisposeEntity or ComeBack.
  LivingCreature& Spawn(EntityId id, Vector3i place = START + Vector3i(2, 0, 2), std::vector<int32_t> words = {}) {
    auto* creature = dynamic_cast<LivingCreature*>(Play.Spawn(id, place, std::move(words)));
    // Null stands for two cases here, a spawn that gave nothing and an entity that is no living
    // creature, such as a cart. Throwing ends the test at once, before a null could be used.
    if (!creature) throw std::runtime_error("It was refused");
    return *creature;
  }
  template <class T>
  static T& Mind(LivingCreature& creature) {
    // A cast to a reference throws std::bad_cast when the creature has another kind of mind, so a
    // wrong T fails the test instead of giving a null.
    return dynamic_cast<T&>(*creature.Controller());
  }
  // Looked up afresh at each call. Code that calls this after ComeBack therefore gets the present
  // body and not one from before.
  PlayerMob& Body() { return *Play.Player().PlayerMob(); }
  // Presses the button that the player is offered, and gives its text.
  UIElement Use(LivingCreature& creature, const ItemPtr& item) {
    // The offer must be read before the deed, because the deed changes it: a pig that is offered a
    // saddle offers a ride afterwards. A null item stands for the empty hand. The deed is tried
    // even when the offer is None.
    const UIElement offered = creature.GetUsableAction(item, &Play.Player());
    creature.DoUsableAction(item, &Play.Player());
    return offered;
  }
  // Counts pieces and not heaps, so two heaps of 2 and 1 give 3. Things that fell earlier in the
  // same test and still lie there are counted too, and what the player has picked up is not.
  int Fallen(ItemId id) {
    int count = 0;
    for (const auto& item : Play.Services().DropManager()->Items())
      count += item->ItemId == id ? item->StackCount() : 0;
    return count;
  }
};

// --- Farm

TEST_F(AnimalsTest, AChickenLaysItsEggInTimeAndFallsUnhurt) {
  // The record says that the egg is due in 40 ticks. After 30 there must be none, and after 30 +
  // 11 = 41 there must be exactly one.
  LivingCreature& chicken = Spawn(EntityId::Chicken, START + Vector3i(3, 0, 3), {40});
  Play.Tick(30);
  EXPECT_EQ(Fallen(ItemId::Egg), 0);
  Play.Tick(11);
  EXPECT_EQ(Fallen(ItemId::Egg), 1);
  // Laying draws a new time of at least SOONEST_EGG. A tick or so of it may have passed by now, so
  // the bound gives way by 10.
  EXPECT_GE(Mind<Chicken>(chicken).EggLay(), Chicken::SOONEST_EGG - 10);
  const float health = chicken.CurHealth();
  // The damage is dealt directly as a fall of strength 100, so the result does not depend on how
  // high a chicken can be dropped.
  chicken.ProduceImpact(100, Vec3(0), nullptr, DamageType::Falling, nullptr);
  EXPECT_EQ(chicken.CurHealth(), health);
}

// Two ways of losing the dandelion are tried, by holding something else and by holding nothing,
// since an empty hand is a case of its own.
TEST_F(AnimalsTest, ARabbitFearsThePlayerUnlessHeHoldsWhatItLikes) {
  Play.Stand(START);
  for (const bool isHandEmpty : {false, true}) {
    Play.Give(ItemId::Dandelion);
    LivingCreature& rabbit = Spawn(EntityId::Rabbit, START + Vector3i(4, 0, 0));
    Play.Tick(3);
    // This check comes first to show that the rabbit stays calm while the dandelion is held.
    // Without it, a rabbit that flees from everyone would pass as well.
    EXPECT_FALSE(Mind<CreatureBrains>(rabbit).Active<RunAwayCreatureAction>());
    // No tick follows, so the change in the hand must itself start the flight. The cast to void is
    // needed because both arms of the conditional must have the same type.
    isHandEmpty ? Play.Player().ClearInventory() : void(Play.Give(ItemId::Cobblestone));
    EXPECT_TRUE(Mind<CreatureBrains>(rabbit).Active<RunAwayCreatureAction>());
    // The next round spawns at the same place and must not find the frightened rabbit of this one
    // there.
    Play.Services().EntityLifeCycleSystem()->DisposeEntity(rabbit.Chunk(), rabbit);
  }
}

// The order matters: the sheep is dyed while it has wool, then shorn, and only a shorn sheep can
// show that grazing brings the wool back.
TEST_F(AnimalsTest, ASheepIsDyedShornAndGrazesItsWoolBack) {
  LivingCreature& body = Spawn(EntityId::Sheep, START + Vector3i(2, 0, 2), {0, int(ColorId::White), -1});
  auto& sheep = Mind<Sheep>(body);
  // Two white and two red dyes make 4 in the inventory. White on a white sheep must use none,
  // which leaves 4, and red must use one, which leaves 3.
  const ItemPtr white = Play.Give(ItemId::Dye, 2, 15), red = Play.Give(ItemId::Dye, 2, 1);
  Use(body, white);
  EXPECT_EQ(Play.Carries(ItemId::Dye), 4) << "it is white already";
  EXPECT_EQ(Use(body, red), UIElement::UsePaint);
  EXPECT_EQ(sheep.WoolColor(), ColorId::Red);
  EXPECT_EQ(Play.Carries(ItemId::Dye), 3);

  const ItemPtr shears = Play.Give(ItemId::Shears);
  EXPECT_EQ(Use(body, shears), UIElement::UseMobShear);
  // The same shears are offered again at once. There must be no second offer, and the wool counted
  // below comes from both tries together.
  EXPECT_EQ(Use(body, shears), UIElement::None);
  EXPECT_FALSE(sheep.Wool());
  // The wool falls to the ground close to the player, who may have picked some up by now, so both
  // places are added.
  const int wool = Fallen(ItemId::Wool) + Play.Carries(ItemId::Wool);
  EXPECT_GE(wool, 1);
  EXPECT_LE(wool, 3);

  // Kept before the meal begins, because this is the block that must turn to dirt, wherever the
  // sheep may be later.
  const Vector3i below = body.VoxelPosition() + Vector3i::Down;
  // This only begins the meal. An ASSERT is used since the checks below mean nothing if the sheep
  // did not start to eat.
  ASSERT_TRUE(sheep.TryEatBlock());
  // A meal takes time: after 10 ticks the wool must still be missing, and after 10 + 25 = 35 both
  // the dirt and the wool must be there.
  Play.Tick(10);
  EXPECT_FALSE(sheep.Wool());
  Play.Tick(25);
  EXPECT_EQ(Play.Id(below), ItemId::Dirt);
  EXPECT_TRUE(sheep.Wool());
}

TEST_F(AnimalsTest, ASheepLeavesAloneWhatWasPutWhereItGrazes) {
  LivingCreature& body = Spawn(EntityId::Sheep);
  const Vector3i below = body.VoxelPosition() + Vector3i::Down;
  ASSERT_TRUE(Mind<Sheep>(body).TryEatBlock());
  // The block is exchanged after the meal has begun and before it ends. When the sheep is done it
  // must not make dirt of what is no longer grass, or a player would lose his chest with all that
  // is in it.
  Play.Set(below, ItemId::Chest);
  Play.Tick(30);
  EXPECT_EQ(Play.Id(below), ItemId::Chest);
}

// Records come from saved games and may hold any number. Each bad word must lead to a value in
// range, and neither to a crash nor to a creature that behaves oddly ever after.
TEST_F(AnimalsTest, DamagedRecordsOfAnimalsAreMadeSound) {
  // The colour 9000 is far out of range, and the record is one word shorter than the one given to
  // the sheep that is dyed above.
  auto& sheep = Mind<Sheep>(Spawn(EntityId::Sheep, START + Vector3i(2, 0, 2), {7, 9000}));
  EXPECT_FALSE(sheep.Wool());
  // The cast makes a negative colour a huge number, so this one comparison checks both ends of the
  // range 0 to 15.
  EXPECT_LT(unsigned(sheep.WoolColor()), 16u);
  EXPECT_LT(sheep.TimeToWool(), 0);
  // An egg that was due 5 ticks ago is not laid at once; the time is drawn anew.
  EXPECT_GE(Mind<Chicken>(Spawn(EntityId::Chicken, START + Vector3i(3, 0, 2), {-5})).EggLay(), Chicken::SOONEST_EGG);
}

TEST_F(AnimalsTest, AYoungOneWalksBesideItsMotherWithoutTrembling) {
  const Vector3i yard = START + Vector3i(2, 0, 2), corner(4, 0, 4);
  // The first fill makes a block of 9 by 9 and two high, and the second hollows out 7 by 7 of it.
  // What remains is a wall that keeps the herd and the young one together.
  Play.Fill(yard - corner, yard + corner + Vector3i::Up, BlockData(ItemId::Cobblestone, 0));
  Play.Fill(yard - corner + Vector3i(1, 0, 1), yard + corner + Vector3i(-1, 1, -1), BlockData());
  struct Case {
    EntityId Kind;
    int Herd;
  };
  // The herd of seven is there for the crowd: with several grown animals about, the nearest one
  // may change from moment to moment, and a young one that changes its mind each time would
  // tremble.
  for (const Case& c : {Case{EntityId::Cow, 1}, {EntityId::Sheep, 1}, {EntityId::Pig, 1}, {EntityId::Cow, 7}}) {
    SCOPED_TRACE(std::string(ToString(c.Kind)) + " in a herd of " + std::to_string(c.Herd));
    std::vector<LivingCreature*> herd;
    // Rows of three: for i from 0 to 6, x runs through -1, 0, 1 and z grows by one after each
    // third animal. The young one starts at x = 2, where no other stands.
    for (int i = 0; i < c.Herd; ++i) herd.push_back(&Spawn(c.Kind, yard + Vector3i(i % 3 - 1, 0, i / 3)));
    LivingCreature& young = Spawn(c.Kind, yard + Vector3i(2, 0, 0));
    // A negative age makes it a young one. The number is ten times the 2400 ticks of the loop, so
    // even if it grows by one a tick it stays young to the end.
    young.SetAgeLove(-24000);
    // It was spawned as a grown animal and may have chosen what to do as such, so it has to choose
    // again now.
    Mind<CreatureBrains>(young).PlanAction();
    int turns = 0, side = 0;
    float way = 0;
    for (int i = 0; i < 2400; ++i) {
      const float yaw = young.Yaw();
      const Vec3 before = young.Position();
      Play.Tick();
      way += Engine::Length(young.Position() - before);
      // The remainder takes the short way round the circle: from 350 to 10 degrees is a turn of 20
      // and not of -340.
      const float turn = std::remainder(young.Yaw() - yaw, 360.0f);
      // Counts sharp turns that go against the last sharp one. Turns of 40, 50, -45 and 35 count
      // 2, for the third and the fourth. The first never counts, because side is still 0 and the
      // product is not negative. Gentle turns leave side as it was.
      if (std::abs(turn) > 30) turns += std::exchange(side, turn > 0 ? 1 : -1) * turn < 0;
    }
    // Without this, a young one that stands still would pass the check on turns.
    EXPECT_GT(way, 20);
    EXPECT_LE(turns, 10) << "to and fro";
    // Any grown animal of the herd will do as its mother, and only the place at the end of the
    // walk counts.
    EXPECT_TRUE(std::ranges::any_of(
        herd, [&](const LivingCreature* mother) { return Engine::Length(young.Position() - mother->Position()) < 3; }));
    // Added only after the check above, where the young one would have been at distance 0 from
    // itself. From here on the list serves to clear the yard for the next case.
    herd.push_back(&young);
    for (LivingCreature* animal : herd)
      Play.Services().EntityLifeCycleSystem()->DisposeEntity(animal->Chunk(), *animal);
  }
}

// The hole at START is two blocks deep towards three sides, but towards +x the rim is only one
// block high. That is the way out which a small animal has to find.
TEST_F(AnimalsTest, SmallAnimalsLeaveAHoleOverItsLowSide) {
  Play.Fill(START + Vector3i(-4, 0, -4), START + Vector3i(4, 0, 4), BlockData(ItemId::Dirt, 0));
  Play.Fill(START + Vector3i(-4, 1, -4), START + Vector3i(0, 1, 4), BlockData(ItemId::Dirt, 0));
  // Cleared last, since both layers of dirt cover this place.
  Play.Fill(START, START + Vector3i::Up, BlockData());
  for (const EntityId kind : {EntityId::Chicken, EntityId::Rabbit, EntityId::Pig}) {
    SCOPED_TRACE(ToString(kind));
    const LivingCreature& animal = Spawn(kind, START);
    // Standing higher than the bottom of the hole is enough; the animal may go where it likes
    // afterwards.
    Play.TickUntil([&] { return animal.VoxelPosition().y > START.y; }, 300);
  }
}

// The rim of a well is such a place.
TEST_F(AnimalsTest, WhoHasLeftTheWaterGoesOnAlsoBetweenTwoPosts) {
  // The posts stand two blocks to the left and to the right, three blocks high, so the cow has
  // free ground between them but is hemmed in along the x axis.
  for (const int side : {-2, 2}) {
    const Vector3i post = START + Vector3i(side, 0, 0);
    Play.Fill(post, post + Vector3i(0, 2, 0), BlockData(ItemId::Wood, 0));
  }
  LivingCreature& cow = Spawn(EntityId::Cow, START);
  // Turned along the x axis, it looks straight at one of the posts when it sets out.
  cow.SetLook(90);
  // There is no water in this scene. The action is started by hand as it would be after a bath,
  // and what counts is that it comes to an end.
  CreatureActions::PlayGoFromHazard(Mind<CreatureBrains>(cow), HazardKind::Water);
  Play.TickUntil([&] { return !Mind<CreatureBrains>(cow).Active<GoFromHazardCreatureAction>(); }, 200);
}

// The ring of lava is three blocks wide around an isle of 7 by 7, level with the ground. Any
// careless step over the edge leads into it.
TEST_F(AnimalsTest, AnimalsAndVillagersOnAnIsleInLavaStrollAndFleeOnIt) {
  const Vector3i lake(6, 0, 6), isle(3, 0, 3), below = START + Vector3i::Down;
  Play.Fill(below - lake, below + lake, BlockData(ItemId::Flowing_Lava, 0));
  Play.Fill(below - isle, below + isle, BlockData(ItemId::Dirt, 0));
  Play.Fill(START + Vector3i(-3, 0, 3), START + Vector3i(3, 2, 3),
            BlockData(ItemId::Stone, 0));  // a wall along the shore
  // Beyond the lava, which ends 6 blocks from the middle, so that he is not in the way on the
  // small isle.
  Play.Stand(START + Vector3i(0, 0, -12));
  for (const EntityId kind : {EntityId::Cow, EntityId::Pig, EntityId::Farmer}) {
    SCOPED_TRACE(ToString(kind));
    LivingCreature& creature = Spawn(kind, START);
    auto& mind = Mind<CreatureBrains>(creature);
    float way = 0;
    for (int i = 0; i < 1200; ++i) {
      const Vec3 before = creature.Position();
      // The two kinds of flight take turns, 100 ticks apart: the first at ticks 99, 299 and so on,
      // the second at 199, 399 and so on, six times each. Between them the creature strolls as it
      // likes.
      if (i % 200 == 99) CreatureActions::PlayGoFromHazard(mind, HazardKind::Water);
      if (i % 200 == 199) CreatureActions::Play<RunAwayCreatureAction>(mind, Vec3(1, 0, 0), 10.0f);
      Play.Tick();
      // Checked after each tick, as a short dip would not show at the end. The ASSERT leaves the
      // test at the first one and tells the tick.
      ASSERT_EQ(creature.LavaState(), InLiquidState::None) << "after " << i << " ticks";
      // This adds up the steps and not the distance from the start, since on an isle of 7 blocks
      // nobody gets far.
      way += Engine::Length(creature.Position() - before);
    }
    EXPECT_GT(way, 5) << "it stands still";
    Play.Services().EntityLifeCycleSystem()->DisposeEntity(creature.Chunk(), creature);
  }
}

// The fire forms a ring two blocks wide around a glade of 7 by 7. Nothing closes the glade, so it
// is the creatures' own choice of way that keeps them out of the flames.
TEST_F(AnimalsTest, AnimalsAndVillagersBesideAFireStrollAroundIt) {
  const Vector3i fire(5, 0, 5), glade(3, 0, 3), below = START + Vector3i::Down;
  Play.Fill(below - fire, below + fire, BlockData(ItemId::Netherrack, 0));  // burns for ever
  Play.Fill(START - fire, START + fire, BlockData(ItemId::Fire, 0));
  // Clears the middle after the fire is laid, so that the creature spawns on free ground.
  Play.Fill(START - glade, START + glade, BlockData());
  for (const EntityId kind : {EntityId::Cow, EntityId::Farmer}) {
    SCOPED_TRACE(ToString(kind));
    const LivingCreature& creature = Spawn(kind, START);
    for (int i = 0; i < 1200; ++i) {
      Play.Tick();
      // Compared at each tick, so that a burn which heals before the end is noticed too.
      ASSERT_EQ(creature.CurHealth(), creature.MaxHealth()) << "after " << i << " ticks";
    }
  }
}

TEST_F(AnimalsTest, AHerdLivesInAPenWithACactus) {
  // 6000 ticks at 20 in a second make 300 seconds.
  constexpr int FIVE_MINUTES = 6000;  // ticks; each herd used to be dead by then
  struct Case {
    EntityId Kind;
    int Width;  // of the ground inside the fence
  };
  for (const Case& c : {Case{EntityId::Cow, 5}, {EntityId::Horse, 4}, {EntityId::Wolf, 6}, {EntityId::Chicken, 4}}) {
    SCOPED_TRACE(std::string(ToString(c.Kind)) + " in " + std::to_string(c.Width) + " blocks");
    // The fence needs one more block on each side: for a width of 5, last is 6 away from first,
    // and the ground between the fences runs from 1 to 5.
    const Vector3i first = START + Vector3i(3, 0, -4), last = first + Vector3i(c.Width + 1, 0, c.Width + 1);
    // For a width of 5 this is 3, the very middle. For a width of 4 it is 3 as well, with two free
    // blocks on one side and one on the other.
    const Vector3i cactus = first + Vector3i(c.Width / 2 + 1, 0, c.Width / 2 + 1);
    Play.Fill(first, last, BlockData(ItemId::Oak_Fence, 0));
    Play.Fill(first + Vector3i(1, 0, 1), last - Vector3i(1, 0, 1), BlockData());
    // A cactus stands only on sand, so the sand has to be there before it.
    Play.Set(cactus + Vector3i::Down, ItemId::Sand);
    Play.Set(cactus, ItemId::Cactus);
    // An animal may die during the long wait and be removed. A plain pointer would then dangle,
    // while the reference gives null.
    std::vector<EntityRef<LivingCreature>> herd;
    // The six start by turns at both ends of the row beside the fence, at 1 and at Width, three at
    // each, and so not on the cactus.
    for (int i = 0; i < 6; ++i) herd.emplace_back(&Spawn(c.Kind, first + Vector3i(1 + i % 2 * (c.Width - 1), 0, 1)));
    Play.Tick(FIVE_MINUTES);
    for (const EntityRef<LivingCreature>& one : herd) {
      LivingCreature* animal = one.Get();
      // Both ways of being lost are caught: the animal is already gone from the world, or it is
      // dead but still there.
      ASSERT_TRUE(animal && !animal->IsDead());
      Play.Services().EntityLifeCycleSystem()->DisposeEntity(animal->Chunk(), *animal);
    }
    // The next pen begins at the same corner but has another width, so the old fence must not be
    // left standing in it.
    Play.Fill(first, last, BlockData());
  }
}

// The ring of portal blocks is one block wide, 4 blocks from the middle. An animal on its own must
// stay inside it, and one that is lured must cross it.
TEST_F(AnimalsTest, AnimalsStrollAroundPortalsButFollowThroughThem) {
  const Vector3i portal(4, 0, 4), glade(3, 0, 3);
  Play.Fill(START - portal, START + portal, BlockData(ItemId::Portal, 0));
  Play.Fill(START - glade, START + glade, BlockData());
  LivingCreature& cow = Spawn(EntityId::Cow, START);
  const auto isInside = [&] { return Play.Id(cow.VoxelPosition()) == ItemId::Portal; };
  for (int i = 0; i < 1200; ++i) {
    // Four times, at ticks 0, 300, 600 and 900, the player strikes it lightly, so that it is tried
    // when upset and not only when it strolls. The damage of 0.1 is small enough for it to live
    // through them.
    if (i % 300 == 0) cow.ProduceImpact(0.1f, {1, 0, 0}, nullptr, DamageType::Player, &Body());
    Play.Tick();
    ASSERT_FALSE(isInside()) << "after " << i << " ticks";
  }
  Play.Give(ItemId::Wheat);
  // He stands 6 blocks away with the ring between them at 4, so the way to the wheat leads through
  // a portal block.
  Play.Stand(START + Vector3i(6, 0, 0));
  Play.TickUntil([&] {
    Play.Services().EntityLifeCycleSystem()->UpdateEntityPosition(Body().VoxelPosition(), Body());  // as if he walked
    return isInside();
  });
  // With the wheat gone nothing draws it on, and it must leave the portal block of its own accord.
  Play.Player().ClearInventory();
  Play.TickUntil([&] { return !isInside(); });
}

// --- Riding a pig

TEST_F(AnimalsTest, APigGoesWhereTheCarrotPointsAndThrowsNobodyOff) {
  LivingCreature& pig = Spawn(EntityId::Pig);
  // The height without a rider, measured first. It must grow while he is up, or the pig would run
  // under roofs that are too low for him, and it must come back exactly when he gets off.
  const float height = pig.MovementController()->AgentHeight();
  EXPECT_EQ(Use(pig, Play.Give(ItemId::Saddle)), UIElement::UseMobSaddle);
  EXPECT_EQ(Play.Carries(ItemId::Saddle), 0);
  const ItemPtr carrot = Play.Give(ItemId::Carrot_On_A_Stick);
  EXPECT_EQ(Use(pig, carrot), UIElement::UseVehicleBoard);
  // What the rider sits on is the pig's mind, not its body, so the two addresses can be compared.
  EXPECT_EQ(Body().Vehicle(), &Mind<Pig>(pig));
  EXPECT_GT(pig.MovementController()->AgentHeight(), height);

  // Looking at 0 degrees means towards +z, so the ride is measured along z and must hardly drift
  // along x.
  Body().SetLook(0);  // North
  const Vec3 start = pig.Position();
  Play.Tick(60);
  // The way of 60 ticks without a boost. The same time with a boost is measured against it, so the
  // test does not depend on the exact speed of a pig.
  const float slow = pig.Position().z - start.z;
  EXPECT_GT(slow, 2);
  EXPECT_NEAR(pig.Position().x, start.x, 0.5f);
  EXPECT_LT(Engine::Length(Body().Position() - pig.Position()), 2) << "he sits on it";
  EXPECT_EQ(Use(pig, carrot), UIElement::UseMobBoost);
  // The boost is paid for by the carrot on a stick: it must be more worn than a new one.
  EXPECT_LT(carrot->ItemProperties.Durability(),
            ItemSet::GetItem(ItemId::Carrot_On_A_Stick, 0)->ItemProperties.Durability());
  const Vec3 middle = pig.Position();
  Play.Tick(60);
  EXPECT_GT(pig.Position().z - middle.z, slow * 1.5f);

  // He stays in the saddle but no longer holds the carrot, and so the steering has to stop while
  // the ride goes on.
  Play.Give(ItemId::Cobblestone);
  Play.Tick(100);
  EXPECT_FALSE(Mind<Pig>(pig).Active<DelegateCreatureAction>()) << "nobody steers any more";
  // The point is given in the pig's own frame, well to its side, so it is off the pig's heading
  // whichever way the pig has turned by now.
  Play.Aim(Body().Position() + pig.Rotation() * Vec3(5, 1, 0));
  EXPECT_LT(Engine::AngleBetween(Body().View()->Rotation(), pig.View()->Rotation()), 1) << "only his head turns";
  EXPECT_EQ(Use(pig, nullptr), UIElement::UseVehicleLeave);
  EXPECT_FALSE(Body().Vehicle());
  // An exact comparison, so that nothing of the rider's height stays behind after a ride.
  EXPECT_EQ(pig.MovementController()->AgentHeight(), height);
}

TEST_F(AnimalsTest, WhoeverRidesADyingAnimalGetsOffAndItsSaddleStays) {
  // The record brings the saddle along, so the one that falls can only be the pig's own.
  LivingCreature& pig = Spawn(EntityId::Pig, START + Vector3i(2, 0, 2), {Pig::Saddled});
  Use(pig, nullptr);
  ASSERT_TRUE(Body().Vehicle());
  Play.Tick(5);
  pig.ProduceImpact(1000, {1, 0, 0}, nullptr, DamageType::Mob, nullptr);
  // No tick lies between the death and this check: the rider has to be off as soon as the animal
  // is struck dead, before its body goes.
  EXPECT_FALSE(Body().Vehicle());
  EXPECT_EQ(Fallen(ItemId::Saddle), 1);
  // Time enough for the dead pig to vanish and for any harm from it to reach the man who sat on
  // it.
  Play.Tick(200);
  EXPECT_FALSE(Body().IsDead());
}

// An animal on a slab is half a block above a whole number. If its place is rounded when it is
// saved or loaded, it comes back in the floor or in the ceiling and is hurt.
TEST_F(AnimalsTest, OnSlabsBelowALowCeilingAnimalsComeBackUnhurt) {
  const Vector3i corner = START + Vector3i(3, 0, 3);
  // Rounded so, 0.5 becomes 0 and 1.5 becomes 2: one animal would sink and the other rise. That is
  // why both stalls are needed.
  for (const int up : {0, 1}) {  // halves are rounded to the even neighbour
    const Vector3i stall = corner + Vector3i(0, up, 5 * up);
    // A closed box of stone, hollowed out below. With slabs of half a block and the ceiling at 2,
    // the animals have 1.5 blocks to stand in.
    Play.Fill(stall - Vector3i(1, 0, 1), stall + Vector3i(5, 2, 2), BlockData(ItemId::Stone, 0));
    Play.Fill(stall, stall + Vector3i(4, 0, 1), SLAB);
    Play.Fill(stall + Vector3i::Up, stall + Vector3i(4, 1, 1), BlockData());
    int x = 0;
    for (const EntityId kind : {EntityId::Cow, EntityId::Sheep, EntityId::Chicken})
      Spawn(kind, stall + Vector3i(2 * x++, 0, 0));
  }
  Play.Tick(40);
  // Three times in a row, because an error that is small after one loading may add up.
  for (int i = 0; i < 3; ++i) {
    Play.ComeBack();
    Play.Spawn(EntityId::NotSet, {});  // until the kinds of creatures are loaded
    Play.Tick(40);
    int count = 0;
    for (const LivingCreature* animal : Play.Services().EntityLifeCycleSystem()->GetLivingCreatureEntities()) {
      // The list can hold the player as well, who is not one of the six.
      if (animal->Id() == EntityId::Player) continue;
      ++count;
      EXPECT_EQ(animal->CurHealth(), animal->MaxHealth()) << ToString(animal->Id());
      const float height = animal->Position().y - float(START.y);
      // The two stalls allow just these two heights, and both are exact in a float.
      EXPECT_TRUE(height == 0.5f || height == 1.5f) << ToString(animal->Id()) << " " << height;
    }
    // Two stalls of three animals: fewer means that one was lost, more that one was loaded twice.
    EXPECT_EQ(count, 6);
  }
}

// --- Pets

template <class T>
T& Tamed(AnimalsTest& test, LivingCreature& creature) {
  // Sets the owner directly, without the food and luck of a true taming. The pet is left standing,
  // so a test that needs it to sit has to say so itself.
  T& mind = AnimalsTest::Mind<T>(creature);
  // The owner is known by this id and not by a pointer, so he is still found after loading, when
  // his body is a new one.
  mind.SetOwnerId(test.Play.Player().PlayerOfflineId());
  return mind;
}

TEST_F(AnimalsTest, AWolfIsTamedByBonesAndThenObeys) {
  LivingCreature& body = Spawn(EntityId::Wolf);
  auto& wolf = Mind<Wolf>(body);
  const ItemPtr bones = Play.Give(ItemId::Bone, 64);
  int spent = 0;
  // Taming is a matter of luck, so the number of bones is not known beforehand. The loop ends at
  // the first success or when all 64 are spent, and the offer must be there at each try.
  for (; !wolf.HasOwner() && spent < 64; ++spent) ASSERT_EQ(Use(body, bones), UIElement::UseMobTame);
  // One bone for each try, the lucky one included.
  EXPECT_EQ(Play.Carries(ItemId::Bone), 64 - spent);
  EXPECT_TRUE(wolf.IsOwner(Play.Player()));
  EXPECT_TRUE(wolf.IsSitting());
  EXPECT_EQ(body.CurHealth(), 20);
  // It sits after the taming, so the empty hand offers to make it follow.
  EXPECT_EQ(Use(body, nullptr), UIElement::UseMobFollow);
  EXPECT_FALSE(wolf.IsSitting());
  EXPECT_EQ(Use(body, Play.Give(ItemId::Dye, 1, 15)), UIElement::UsePaint);
  EXPECT_EQ(wolf.CollarColor(), ColorId::White);
}

// Two tame wolves are fed and must have a pup, and the pup must belong to the same player without
// being tamed.
TEST_F(AnimalsTest, ThePupOfTameWolvesHasTheirOwner) {
  Play.Stand(START);
  for (const int side : {-2, 2}) {
    LivingCreature& body = Spawn(EntityId::Wolf, START + Vector3i(side, 0, 2));
    Tamed<Wolf>(*this, body);
    body.RestoreHealth(body.MaxHealth());
    EXPECT_EQ(Use(body, Play.Give(ItemId::Raw_Beef)), UIElement::UseMobFeed);
  }
  // A reference and not a copy: the condition below has to see the list grow when the pup is born.
  const auto& all = Play.Services().EntityLifeCycleSystem()->GetLivingCreatureEntities();
  Play.TickUntil([&] { return all.size() == 3; });
  // The newest creature stands at the end of the list, so this is the pup.
  EXPECT_TRUE(Mind<Wolf>(*all.back()).IsOwner(Play.Player()));
}

TEST_F(AnimalsTest, APetThatStandsFollowsItsOwnerAndOneThatSitsStays) {
  Play.Stand(START);
  LivingCreature &walker = Spawn(EntityId::Wolf, START + Vector3i(2, 0, 0)),
                 &sitter = Spawn(EntityId::Wolf, START + Vector3i(0, 0, 2));
  Tamed<Wolf>(*this, walker);
  Tamed<Wolf>(*this, sitter).SetIsSitting(true);
  Play.Tick(5);
  // Taken after 5 ticks, when the wolf has settled on the ground. From then on its place must not
  // change at all, which is why it is compared exactly.
  const Vec3 seat = sitter.Position();
  Play.Stand(START + Vector3i(0, 0, -20));
  const auto isNear = [&] { return Engine::Length(walker.Position() - Body().Position()) < 6; };
  Play.TickUntil(isNear, 400);
  EXPECT_EQ(sitter.Position(), seat);
  Play.Services().Generator()->SetGenerationIsOn(false);  // so that no column is unloaded
  // The walker is beside him at z = -20, so he is now some 66 blocks away. To be within 6 blocks
  // after 5 ticks it has to appear there, as no wolf runs so fast.
  Play.Stand(START + Vector3i(36, 0, 36));                // too far to walk after him
  Play.TickUntil(isNear, 5);
  EXPECT_EQ(sitter.Position(), seat);
}

// A pet in a cart leaves it for two reasons: it was told to follow, or its owner went away while
// it was not sitting. If neither holds, it stays aboard.
TEST_F(AnimalsTest, APetGetsOutOfACartToFollowAndSitsThereWhenItIsTold) {
  struct Case {
    const char* Name;
    bool Sits, IsToldToFollow;
    int Way;  // of its owner
    bool IsAboard;
  };
  constexpr Case CASES[] = {{"beside him", false, false, 3, true},
                            {"told to follow", true, true, 3, false},
                            {"left behind", false, false, 14, false},
                            {"left behind where it was told to sit", true, false, 14, true}};
  Play.Stand(START);
  LivingCreature& pet = Spawn(EntityId::Wolf, START + Vector3i(0, 0, 4));
  auto& wolf = Tamed<Wolf>(*this, pet);
  for (const Case& c : CASES) {
    SCOPED_TRACE(c.Name);
    Play.Stand(START);
    auto& cart = dynamic_cast<IVehicle&>(*Play.Spawn(EntityId::Cart, START + Vector3i(0, 0, 4)));
    cart.AddCreature(pet);
    ASSERT_EQ(pet.Vehicle(), &cart);
    // The first use makes it sit and the second tells it to follow, so a case with both flags ends
    // with a wolf that has just been told to come.
    if (c.Sits) Use(pet, nullptr);
    if (c.IsToldToFollow) Use(pet, nullptr);
    // The pet is at z = 4, so this puts its owner exactly Way blocks from it: for 3 he stands at z
    // = 1, and for 14 at z = -10.
    Play.Stand(START - Vector3i(0, 0, c.Way - 4));
    Play.Tick(10);
    EXPECT_EQ(pet.Vehicle() == &cart, c.IsAboard);
    // The same wolf serves all four cases, so the cart goes and the wolf is made to stand before
    // the next one begins.
    Play.Services().EntityLifeCycleSystem()->DisposeEntity(cart.Entity().Chunk(), cart.Entity());
    wolf.SetIsSitting(false);
  }
}

TEST_F(AnimalsTest, APetAppearsBesideItsOwnerOnABridgeOfSlabsUnlessItIsTied) {
  Play.Services().Generator()->SetGenerationIsOn(false);  // so that no column is unloaded
  // The post and the bridge are 44 blocks apart along both axes, about 62 in a straight line,
  // which is too far to walk in the 20 ticks given below.
  const Vector3i post = START - Vector3i(8, 0, 8), bridge = START + Vector3i(36, 2, 36);
  Play.Set(post, ItemId::Oak_Fence);
  // A place on slabs is at half a height. A pet that looks only for whole blocks to appear on
  // would find none on this bridge.
  Play.Fill(bridge - Vector3i(2, 0, 2), bridge + Vector3i(2, 0, 2), SLAB);
  LivingCreature &walker = Spawn(EntityId::Wolf, post + Vector3i(2, 0, 0)),
                 &tied = Spawn(EntityId::Wolf, post + Vector3i(0, 0, 2));
  for (LivingCreature* wolf : {&walker, &tied}) Tamed<Wolf>(*this, *wolf);
  Use(tied, Play.Give(ItemId::Lead));
  // The player holds the tied wolf's lead from the line before. Using the fence passes the lead
  // from him to the post.
  ASSERT_TRUE(BlockFence::UseStatic(&Play.Player(), DimensionType::Upper, post, Play.Services()));
  Play.Stand(bridge + Vector3i::Up);
  Play.Tick(20);
  EXPECT_LT(Engine::Length(walker.Position() - Body().Position()), 6);
  // A bound well below the 62 blocks, so that the wolf may move about on its lead.
  EXPECT_GT(Engine::Length(tied.Position() - Body().Position()), 40);
  EXPECT_TRUE(tied.LeadKnot);
}

TEST_F(AnimalsTest, APetThatSitsOnASlabIsThereAgainAfterLoading) {
  for (const int up : {0, 1}) {  // halves are rounded to the even neighbour
    const Vector3i seat = START + Vector3i(3 + up, up, 3);
    Play.Set(seat, SLAB);
    // It is spawned above the slab and has 20 ticks to come down on it, before its height is
    // measured for the first time.
    Tamed<Wolf>(*this, Spawn(EntityId::Wolf, seat + Vector3i::Up)).SetIsSitting(true);
  }
  // Reads the list anew at each call, because loading makes new creatures and references to the
  // old ones would be stale. The heights are sorted so that the order of loading does not matter.
  const auto heights = [&] {
    std::vector<float> all;
    for (const LivingCreature* pet : Play.Services().EntityLifeCycleSystem()->GetLivingCreatureEntities())
      if (pet->Id() == EntityId::Wolf) all.push_back(pet->Position().y - float(START.y));
    std::ranges::sort(all);
    return all;
  };
  Play.Tick(20);
  // Measured before the loading as well, so that a failure below can be blamed on the loading
  // alone.
  ASSERT_EQ(heights(), (std::vector{0.5f, 1.5f}));
  Play.ComeBack();
  Play.Spawn(EntityId::NotSet, {});  // until the kinds of creatures are loaded
  Play.Tick(20);
  EXPECT_EQ(heights(), (std::vector{0.5f, 1.5f}));
}

// The owner is right above it but out of reach. The pet has to wait without running back and
// forth, and must not have given up following when he comes down.
TEST_F(AnimalsTest, APetWaitsBelowTheRoofOnWhichItsOwnerStandsAndThenFollowsHimAgain) {
  const Vector3i roof = START + Vector3i(0, 6, 0), reach(2, 0, 2);
  Play.Fill(roof - reach, roof + reach, BlockData(ItemId::Stone, 0));
  Play.Fill(START + Vector3i(3, 0, -3), START + Vector3i(3, 2, 3), BlockData(ItemId::Stone, 0));  // it goes around this
  Play.Stand(roof + Vector3i::Up);
  LivingCreature& pet = Spawn(EntityId::Wolf, START + Vector3i(8, 0, 0));
  Tamed<Wolf>(*this, pet).PlanAction();
  // Time to go around the wall and to come as near as it can; this walk is not counted.
  Play.Tick(400);
  float way = 0;
  for (int i = 0; i < 200; ++i) {
    const Vec3 before = pet.Position();
    Play.Tick();
    // All its steps are added up, so a pet that runs to and fro is found out even if it ends where
    // it began.
    way += Engine::Length(pet.Position() - before);
  }
  EXPECT_LT(way, 3) << "to and fro";
  Play.Stand(START + Vector3i(-14, 0, 2));
  Play.TickUntil([&] { return Engine::Length(pet.Position() - Body().Position()) < 4; }, 400);
}

// On floors that are not whole blocks high, a pet may take its own place for the wrong one and
// keep correcting it. It has to be at rest for more than a quarter of the 1000 ticks.
TEST_F(AnimalsTest, APetRestsOnCarpetsAndSlabs) {
  const Vector3i reach(12, 0, 12);
  for (const BlockData floor : {BlockData(ItemId::Carpet, 0).WithHeight(1), SLAB}) {
    SCOPED_TRACE(floor.ToString());
    Play.Fill(START - reach, START + reach, floor);
    Play.Stand(START + Vector3i::Up);
    LivingCreature& pet = Spawn(EntityId::Wolf, START + Vector3i(3, 1, 0));
    Tamed<Wolf>(*this, pet).PlanAction();
    int rest = 0;
    for (int i = 0; i < 1000; ++i) {
      const Vec3 before = pet.Position();
      Play.Tick();
      // A limit a little above zero, so that a tiny shift of a standing body still counts as rest.
      rest += Engine::Length(pet.Position() - before) < 0.01f;
    }
    EXPECT_GT(rest, 250);
    Play.Services().EntityLifeCycleSystem()->DisposeEntity(pet.Chunk(), pet);
  }
}

// The straight way to the owner is shut both times, so the pet first has to go away from him or
// aside.
TEST_F(AnimalsTest, APetFindsOutOfACornerOnSlabsAndInWater) {
  const BlockData stone(ItemId::Stone, 0);
  Play.Fill(START + Vector3i(-20, 0, -20), START + Vector3i(20, 0, 20), SLAB);
  // After the three fills there is a wall at z = 0 with an arm at x = -5 and one at x = 5, open
  // towards -z. The wolf is inside at z = -4 and its owner outside at z = 8, so the way out leads
  // away from him.
  Play.Fill(START + Vector3i(-5, 0, -6), START + Vector3i(5, 3, 0), stone);
  Play.Fill(START + Vector3i(-4, 0, -6), START + Vector3i(4, 3, -1), BlockData());
  // The clearing above also took the slabs inside the walls, so they are laid again.
  Play.Fill(START + Vector3i(-4, 0, -6), START + Vector3i(4, 0, -1), SLAB);
  Play.Stand(START + Vector3i(0, 1, 8));
  LivingCreature& pet = Spawn(EntityId::Wolf, START + Vector3i(0, 1, -4));
  Tamed<Wolf>(*this, pet).PlanAction();
  const auto isThere = [&] { return Engine::Length(pet.Position() - Body().Position()) < 4; };
  Play.TickUntil(isThere, 400);

  const Vector3i post = START + Vector3i(0, 0, -10), reach(2, 0, 2);  // in a basin
  // A pool of 5 by 5 with a pillar in its middle. The wolf is put at the far edge, so that the
  // pillar stands exactly between it and its owner.
  Play.Fill(post - reach, post + reach, BlockData(ItemId::Flowing_Water, 0));
  Play.Fill(post, post + Vector3i(0, 3, 0), stone);
  pet.SetTransform({post.x, post.y, post.z - 2});
  pet.MovementController()->UpdateInPlace();
  Play.TickUntil(isThere, 600);
}

TEST_F(AnimalsTest, APetComesToItsOwnerPastLavaAndFire) {
  const struct {
    const char* Name;
    ItemId What;
    int Reach;  // how far it lies to both sides of the straight way, blocks
    bool HasBridge = false, HasFood = false;
  } CASES[] = {{"a pool of lava", ItemId::Flowing_Lava, 4},
               {"a pool of lava, and he holds meat", ItemId::Flowing_Lava, 4, false, true},
               {"a row of fires", ItemId::Fire, 4},
               {"a narrow bridge with a bend", ItemId::Flowing_Lava, 20, true}};
  const Vector3i far = START - Vector3i(0, 0, 9);
  for (const auto& scene : CASES) {
    SCOPED_TRACE(scene.Name);
    // Fire burns on top of the ground and lava lies in it, hence the two heights. Both cover three
    // rows, from z = -7 to -5.
    const Vector3i middle = START + Vector3i(0, scene.What == ItemId::Fire ? 0 : -1, -5), side(scene.Reach, 0, 0);
    // This fill and the next undo the scene before: ground where lava was, and air where fire was.
    // Fires need this ground so that they do not burn out before the wolf arrives.
    Play.Fill(START + Vector3i(-20, -1, -7), START + Vector3i(20, -1, -5), BlockData(ItemId::Netherrack, 0));
    Play.Fill(START + Vector3i(-20, 0, -7), START + Vector3i(20, 0, -5), BlockData());
    Play.Fill(middle - side - Vector3i(0, 0, 2), middle + side, BlockData(scene.What, 0));
    // The stones enter at x = 0, turn aside in the middle row and leave at x = 2. With lava 20
    // blocks to both sides, a wolf that cuts the corner falls in.
    if (scene.HasBridge)
      for (const Vector3i stone : {Vector3i(0, 0, 0), {0, 0, -1}, {1, 0, -1}, {2, 0, -1}, {2, 0, -2}})
        Play.Set(middle + stone, ItemId::Stone);
    Play.Stand(far);
    Play.Player().ClearInventory();
    // Meat in the hand sets off another action, FollowItemCreatureAction, which must avoid the
    // lava just as well as following the owner does.
    if (scene.HasFood) Play.Give(ItemId::Raw_Beef);
    LivingCreature& pet = Spawn(EntityId::Wolf, START + Vector3i(0, 0, 3));
    Tamed<Wolf>(*this, pet).PlanAction();
    // Ends as soon as the wolf is within 3 blocks, or after 400 ticks; the check after the loop
    // tells which it was.
    for (int i = 0; i < 400 && Engine::Length(pet.Position() - Body().Position()) > 3; ++i) {
      Play.Tick();
      ASSERT_EQ(pet.LavaState(), InLiquidState::None);
      ASSERT_EQ(pet.InFire(), FireState::None);
    }
    EXPECT_LE(Engine::Length(pet.Position() - Body().Position()), 3) << "it stays where it is";
    Play.Services().EntityLifeCycleSystem()->DisposeEntity(pet.Chunk(), pet);
  }
}

// The same cliff with and without stairs. Both times the wolf must come down, but it may take harm
// only where there is no better way.
TEST_F(AnimalsTest, APetTakesTheStairsDownACliffAndJumpsWhereThereAreNone) {
  const BlockData stone(ItemId::Stone, 0);
  const Vector3i edge = START + Vector3i(0, 7, 0);  // eight blocks above the ground
  for (const bool hasStairs : {true, false}) {
    SCOPED_TRACE(hasStairs);
    Play.Fill(START + Vector3i(-4, 0, 0), edge + Vector3i(4, 0, 6), stone);
    // Eight columns beside the cliff, each one block higher and one block further on than the
    // last: the first is level with the first block above the ground, and the eighth with the
    // edge. Without stairs the same columns are filled with air, which takes away those of the
    // first round.
    for (int i = 0; i < 8; ++i) {
      const Vector3i step = START + Vector3i(5, i, i - 1);
      Play.Fill({step.x, START.y, step.z}, step, hasStairs ? stone : BlockData());
    }
    Play.Stand(START - Vector3i(0, 0, 10));
    LivingCreature& pet = Spawn(EntityId::Wolf, edge + Vector3i(0, 1, 4));
    Tamed<Wolf>(*this, pet).PlanAction();
    // The check below compares with the full health, so the wolf must have all of it before it
    // starts.
    pet.RestoreHealth(pet.MaxHealth());
    Play.TickUntil([&] { return Engine::Length(pet.Position() - Body().Position()) < 4; }, 600);
    // Checks both halves at once: unhurt by the stairs, and hurt by the jump of eight blocks,
    // which proves that it did jump.
    EXPECT_EQ(pet.CurHealth() == pet.MaxHealth(), hasStairs);
    Play.Services().EntityLifeCycleSystem()->DisposeEntity(pet.Chunk(), pet);
  }
}

// Lava comes twice, first under a route that is already chosen and then around the wolf itself.
TEST_F(AnimalsTest, APetEscapesLavaThatComesAfterItHasSetOut) {
  const BlockData lava(ItemId::Flowing_Lava, 0);
  Play.Fill(START + Vector3i(-4, -1, -7), START + Vector3i(4, -1, -5), lava);
  Play.Stand(START - Vector3i(0, 0, 11));
  LivingCreature& pet = Spawn(EntityId::Wolf, START + Vector3i(0, 0, 3));
  Tamed<Wolf>(*this, pet).PlanAction();
  const CreatureActionPathBlock* route = nullptr;
  // The action may be replaced at any tick, so the pointer to its path is fetched anew each time.
  // It is used right after the loop, before another tick can make it stale.
  Play.TickUntil([&] {
    const auto* follow = Mind<CreatureBrains>(pet).Active<FollowOwnerCreatureAction>();
    route = follow ? &follow->Path : nullptr;
    return route && route->CurrentPathPoint() > 2;
  });
  // The ground under the point after the current one turns to lava: near enough to matter at once,
  // but not yet under its feet.
  Play.Set(route->Path()[size_t(route->CurrentPathPoint()) + 1] + Vector3i::Down, ItemId::Flowing_Lava);
  Play.TickUntil([&] {
    // An ASSERT can stand only in a function that returns nothing, and this one returns a bool, so
    // EXPECT is used.
    EXPECT_EQ(pet.LavaState(), InLiquidState::None);
    return Engine::Length(pet.Position() - Body().Position()) < 3;
  });

  Play.Stand(START + Vector3i(0, 0, 6));
  pet.SetTransform(ToV3(START - Vector3i(0, 1, 7)));  // with all of the lava between them
  // The wolf may die in the lava and be removed, after which the plain reference must not be
  // touched.
  const EntityRef<LivingCreature> alive = &pet;
  // First it has to be noticed as being in lava. Without this wait the next condition would hold
  // at once and prove nothing.
  Play.TickUntil([&] { return pet.InLava(); });
  // Ends for a wolf that is gone, dead or out of the lava, so the line after it has to tell a
  // rescue from a death.
  Play.TickUntil([&] { return !alive.Get() || pet.IsDead() || !pet.InLava(); }, 200);
  EXPECT_TRUE(alive.Get() && !pet.IsDead());
}

TEST_F(AnimalsTest, ALuredAnimalFindsAnotherWayAroundLavaWhenItsOwnIsClosed) {
  const auto bridge = [&](int x) {
    Play.Fill(START + Vector3i(x, -1, -1), START + Vector3i(x, -1, 0), BlockData(ItemId::Stone, 0));
  };
  Play.Fill(START + Vector3i(-5, -1, -1), START + Vector3i(5, -1, 0), BlockData(ItemId::Flowing_Lava, 0));
  bridge(3);
  // The lava lies between them, and the stones at x = 3 are a way across it.
  Play.Stand(START - Vector3i(0, 0, 4));
  Play.Give(ItemId::Raw_Beef);
  LivingCreature& wolf = Spawn(EntityId::Wolf, START + Vector3i(0, 0, 3));
  Tamed<Wolf>(*this, wolf);
  // Waits until it is on its way, so that the change below meets a route in use and not one still
  // to be chosen.
  Play.TickUntil([&] {
    const auto* follow = Mind<CreatureBrains>(wolf).Active<FollowItemCreatureAction>();
    return follow && follow->Path.CurrentPathPoint() > 1;
  });
  // The wall stands on the far half of the first bridge and a new bridge opens 6 blocks beside it,
  // so the old route has to be dropped for another.
  Play.Fill(START + Vector3i(3, 0, -1), START + Vector3i(3, 2, -1), BlockData(ItemId::Stone, 0));
  bridge(-3);
  Play.TickUntil([&] { return Engine::Length(wolf.Position() - Body().Position()) < 3; }, 600);
}

TEST_F(AnimalsTest, APetBesideItsOwnerStrollsAroundLavaMagmaAndDrops) {
  const struct {
    const char* Name;
    int Floor;          // height of the ground around the rock on which both stand
    Vector3i From, To;  // corners of the hazard, from the rock's middle
    ItemId What = ItemId::Flowing_Lava;
    BlockData Rock = BlockData(ItemId::Stone, 0);
  } CASES[] = {{"a lake of lava around them", -2, {-7, -1, -7}, {7, -1, 7}},
               {"lava that flows over the ground", -1, {-7, 0, -7}, {-5, 0, 7}},
               {"magma around them", -2, {-7, -1, -7}, {7, -1, 7}, ItemId::Magma_Block},
               {"magma a step lower", -2, {-7, -2, -7}, {7, -2, 7}, ItemId::Magma_Block},
               {"a platform", -5, {}, {}, ItemId::Air},
               {"a platform of slabs", -5, {}, {}, ItemId::Air, BlockData(ItemId::Stone_Slab, 0).WithHeight(7)}};
  // The scene is built high up so that there is room for a drop below the rock. The rock is 5 by
  // 5, and a wall one block thick closes the scene at 8 blocks from its middle.
  const Vector3i top = START + Vector3i(0, 6, 0), reach(8, 0, 8), wall(1, 0, 1), rock(2, 0, 2);
  for (const auto& scene : CASES)
    for (const EntityId kind : {EntityId::Wolf, EntityId::Ocelot}) {
      SCOPED_TRACE(std::string(scene.Name) + ", " + ToString(kind));
      // Solid stone first, which wipes out the scene before, lava included. The next fill digs it
      // out down to the floor of this case.
      Play.Fill(START - reach, top + reach, BlockData(ItemId::Stone, 0));
      Play.Fill(top + Vector3i(0, scene.Floor + 1, 0) - reach + wall, top + reach - wall, BlockData());
      // For the two platforms both corners are zero, so this only puts air into one block that is
      // empty already.
      Play.Fill(top + scene.From, top + scene.To, BlockData(scene.What, 0));
      // Laid after the hazard, because the hazard is filled right across the middle and would take
      // the rock's place.
      Play.Fill(top + Vector3i::Down - rock, top + Vector3i::Down + rock, scene.Rock);
      Play.Tick(200);  // lava flows slowly
      Play.Stand(top);
      LivingCreature& pet = Spawn(kind, top + Vector3i(1, 0, 0));
      // Each kind has a mind of its own type, and the casts to void give both arms the same type.
      kind == EntityId::Wolf ? void(Tamed<Wolf>(*this, pet)) : void(Tamed<Ocelot>(*this, pet));
      Mind<Tameable>(pet).PlanAction();
      float way = 0;
      for (int i = 0; i < 600; ++i) {
        const Vec3 before = pet.Position();
        Play.Tick();
        ASSERT_EQ(pet.LavaState(), InLiquidState::None);
        ASSERT_FALSE(pet.IsOnMagmaBlock());
        // One block below the top is allowed, as that is where a pet on the slabs stands and where
        // a step down from the rock leads. Anything lower means that it fell.
        ASSERT_GE(pet.VoxelPosition().y, top.y - 1);
        way += Engine::Length(pet.Position() - before);
      }
      // A pet that does not move meets no danger either, so it has to have strolled for the checks
      // above to count.
      EXPECT_GT(way, 5) << "it stands still";
      Play.Services().EntityLifeCycleSystem()->DisposeEntity(pet.Chunk(), pet);
    }
}

TEST_F(AnimalsTest, OnlyPetsThatFollowLeavePortalsToTheirOwner) {
  const Vector3i corner = START + Vector3i(4, 0, 4), inside = corner + Vector3i(1, 1, 0);
  // A frame 4 wide and 5 high, with an opening of 2 by 3 that the fire then turns into a portal.
  Play.Fill(corner, corner + Vector3i(3, 4, 0), BlockData(ItemId::Obsidian, 0));
  Play.Fill(inside, inside + Vector3i(1, 2, 0), BlockData());
  Play.Set(inside, ItemId::Fire);
  Play.TickUntil([&] { return Play.Id(inside) == ItemId::Portal; });
  // A pet that follows must wait for its owner, while one that sits and a wild wolf are taken away
  // by the portal.
  for (const auto& [isPet, sits, goes] : {std::tuple(true, false, false), {true, true, true}, {false, false, true}}) {
    SCOPED_TRACE(isPet ? sits ? "a pet that sits" : "a pet that follows" : "a wild wolf");
    LivingCreature& wolf = Spawn(EntityId::Wolf, START + Vector3i(0, 0, 2));
    if (isPet) Tamed<Wolf>(*this, wolf).SetIsSitting(sits);
    wolf.SetTransform({inside.x, inside.y, inside.z});
    wolf.MovementController()->UpdateInPlace();
    Play.Tick(2);
    const auto& all = Play.Services().EntityLifeCycleSystem()->GetLivingCreatureEntities();
    // The wolf may be gone, so only its address is looked for in the list and nothing is read from
    // it.
    EXPECT_EQ(std::ranges::count(all, &wolf) == 0, goes);
    // A wolf that went through must not be disposed of here again; the reference is good only for
    // the one that stayed.
    if (!goes) Play.Services().EntityLifeCycleSystem()->DisposeEntity(wolf.Chunk(), wolf);
  }
}

TEST(PetTest, WhoseLandIsLeftComesToTheGroundBelowItsFlyingOwner) {
  TestPlay play({.GameType = KitloCore::GameType::Creative});
  IEntityLifeCycleSystem& life = *play.Services().EntityLifeCycleSystem();
  ASSERT_TRUE(play.Spawn(EntityId::Cow, START));  // kinds are loaded now
  play.Player().EnableFly(true);
  play.Player().PlayerMob()->SetTransform(ToV3(START + Vector3i(0, 30, 0)));
  // The record names the owner but gives no place, so the place must be found from where the owner
  // is.
  const EntityData record{
      .Id = EntityId::Wolf, .StrData = play.Player().PlayerOfflineId(), .Guid = KitloCore::Guid::NewGuid()};
  // Tells the world that the land of a following pet was unloaded, without the need to unload any.
  life.FollowingPetLeft.Raise(record);
  play.Tick(60);
  // The owner must still be high up, or a wolf on the ground below him would show nothing.
  EXPECT_GT(play.Player().PlayerMob()->Position().y, START.y + 20);
  const auto* wolf = dynamic_cast<LivingCreature*>(life.GetEntity(record.Guid));
  ASSERT_TRUE(wolf);
  EXPECT_EQ(wolf->VoxelPosition().y, START.y);
  // Full health means that it was put on the ground and did not fall there from his height.
  EXPECT_EQ(wolf->CurHealth(), wolf->MaxHealth());
}

TEST(PetTest, DoesNotComeToItsOwnerIntoLava) {
  TestPlay play({.GameType = KitloCore::GameType::Creative});
  IEntityLifeCycleSystem& life = *play.Services().EntityLifeCycleSystem();
  ASSERT_TRUE(play.Spawn(EntityId::Cow, START + Vector3i(5, 0, 0)));  // kinds are loaded now
  const Vector3i pit = START + Vector3i::Down;
  play.Set(pit, ItemId::Flowing_Lava);
  play.Player().PlayerMob()->SetTransform(ToV3(pit));
  const EntityData record{
      .Id = EntityId::Wolf, .StrData = play.Player().PlayerOfflineId(), .Guid = KitloCore::Guid::NewGuid()};
  life.FollowingPetLeft.Raise(record);
  play.Tick(60);
  // While he is in the lava the pet must wait. It must not be forgotten, though: once the pit is
  // empty the same record, known by its Guid, has to come to life.
  EXPECT_FALSE(life.GetEntity(record.Guid));
  play.Set(pit, ItemId::Air);
  play.Tick(60);
  EXPECT_TRUE(life.GetEntity(record.Guid));
}

TEST_F(AnimalsTest, PetsComeBackOnceWhetherTheyFollowOrSit) {
  Play.Stand(START);
  Tamed<Wolf>(*this, Spawn(EntityId::Wolf, START + Vector3i(2, 0, 0)));
  Tamed<Ocelot>(*this, Spawn(EntityId::Ocelot, START + Vector3i(0, 0, 2))).SetIsSitting(true);
  // Passes only if there is exactly one of each kind, still owned and still standing or sitting as
  // before. A pet that was lost gives 0, as does one that forgot its state, and a doubled one
  // gives 2.
  const auto expectBoth = [&](const char* after) {
    Play.Tick(60);
    int wolves = 0, cats = 0;
    for (LivingCreature* pet : Play.Services().EntityLifeCycleSystem()->GetLivingCreatureEntities()) {
      const auto* mind = dynamic_cast<const Tameable*>(pet->Controller());
      // Creatures that are not tameable give a null here, and wild ones or those of others are
      // passed over too.
      if (!mind || !mind->IsOwner(Play.Player())) continue;
      wolves += pet->Id() == EntityId::Wolf && !mind->IsSitting();
      cats += pet->Id() == EntityId::Ocelot && mind->IsSitting();
    }
    EXPECT_EQ(wolves, 1) << after;
    EXPECT_EQ(cats, 1) << after;
  };
  expectBoth("the taming");
  Play.ComeBack();
  expectBoth("coming back");
  Play.Unload(START);
  Play.Tick(10);
  Play.Load();
  expectBoth("their column has gone and come");
  // Whatever comes after the save is lost in the crash, so both pets must be in what was saved,
  // and in one place only.
  Play.Save();
  Play.Crash();
  expectBoth("a crash");
  Play.Unload(START);  // pets that follow their owner wait until their column is loaded
  Play.Save();
  Play.Crash();
  expectBoth("a crash while their column was away");
}

TEST_F(AnimalsTest, AWolfTurnsOnWhomItsOwnerFightsButNeverOnHim) {
  Play.Stand(START);
  const BlockData stone(ItemId::Stone, 0);  // walls keep the wolf near: a distant one would return to its owner
  for (int side : {-6, 7}) {
    Play.Fill(START + Vector3i(side, 0, -6), START + Vector3i(side, 2, 7), stone);
    Play.Fill(START + Vector3i(-6, 0, side), START + Vector3i(7, 2, side), stone);
  }
  // The cow and the creeper are both within the walls, so that only the wolf's choice decides whom
  // it goes for.
  LivingCreature &body = Spawn(EntityId::Wolf, START + Vector3i(2, 0, 0)),
                 &cow = Spawn(EntityId::Cow, START + Vector3i(0, 0, 4)),
                 &creeper = Spawn(EntityId::Creeper, START + Vector3i(0, 0, 6));
  auto& wolf = Tamed<Wolf>(*this, body);
  Play.Tick(2);
  const auto target = [&]() -> LivingCreature* {
    const auto* chase = wolf.Active<ChaseAndAttackCreatureAction>();
    return chase ? chase->Target() : nullptr;
  };
  const auto hit = [&](LivingCreature& who) { who.ProduceImpact(1, {0, 0, 1}, nullptr, DamageType::Player, &Body()); };
  hit(creeper);
  // A creeper is spared although its owner struck it. It is then killed, so that it cannot disturb
  // the rest.
  EXPECT_EQ(target(), nullptr);
  creeper.ProduceImpact(1000, {1, 0, 0}, nullptr, DamageType::Mob, nullptr);
  // The owner strikes his own wolf. It may do what it likes except turn on him.
  hit(body);
  EXPECT_NE(target(), &Body());
  hit(cow);
  // No tick has passed since the blow, so the wolf must have chosen its target from the blow
  // itself.
  EXPECT_EQ(target(), &cow);
  const float health = cow.CurHealth();
  // It must not only chase: the health was taken after the owner's blow, so a further loss shows a
  // bite.
  Play.TickUntil([&] { return cow.CurHealth() < health; });

  LivingCreature& zombie = Spawn(EntityId::Zombie, START + Vector3i(-3, 0, 0));
  wolf.SetIsSitting(true);
  // This time the owner is the one who is struck. Even a wolf that sits gets up for that, and it
  // must sit down again when the enemy is dead.
  Body().ProduceImpact(1, {1, 0, 0}, nullptr, DamageType::Zombie, &zombie);
  EXPECT_EQ(target(), &zombie);
  zombie.ProduceImpact(1000, {1, 0, 0}, nullptr, DamageType::Mob, nullptr);
  Play.TickUntil([&] { return wolf.IsSitting(); });
}

TEST_F(AnimalsTest, AWolfThatSitsGuardsItsHomeWhenItsOwnerIsStruckFarAway) {
  LivingCreature& body = Spawn(EntityId::Wolf, START - Vector3i(0, 0, 10));
  auto& wolf = Tamed<Wolf>(*this, body);
  wolf.SetIsSitting(true);
  // The far blow comes first, because the near one makes the wolf stand up and would spoil the
  // other case. The wolf is at z = -10, so the owner stands exactly that many blocks from it.
  for (const int way : {30, 5}) {
    Play.Stand(START + Vector3i(0, 0, way - 10));
    LivingCreature& zombie = Spawn(EntityId::Zombie, Body().VoxelPosition() + Vector3i(1, 0, 0));
    Body().ProduceImpact(1, {1, 0, 0}, nullptr, DamageType::Zombie, &zombie);
    EXPECT_EQ(wolf.IsSitting(), way > 20) << way;
    Play.Services().EntityLifeCycleSystem()->DisposeEntity(zombie.Chunk(), zombie);
  }
}

// Only its record tells it then who its owner is.
TEST_F(AnimalsTest, AWolfThatComesBackFightsBesideItsOwner) {
  Play.Stand(START);
  Tamed<Wolf>(*this, Spawn(EntityId::Wolf, START + Vector3i(2, 0, 0))).SetIsSitting(true);
  // Two ways to be loaded again, one with the player and one where only the land goes and comes.
  for (const std::string after : {"coming back", "its land was away"}) {
    SCOPED_TRACE(after);
    if (after == "coming back") Play.ComeBack();
    if (after == "its land was away") Play.Unload(START), Play.Load();
    Play.Tick(10);
    const auto& all = Play.Services().EntityLifeCycleSystem()->GetLivingCreatureEntities();
    // The wolf is a new object after each loading, so it is looked up by its kind.
    const auto found = std::ranges::find(all, EntityId::Wolf, [](const LivingCreature* one) { return one->Id(); });
    ASSERT_NE(found, all.end());
    LivingCreature &body = **found, &cow = Spawn(EntityId::Cow, START + Vector3i(0, 0, 4));
    auto& wolf = Mind<Wolf>(body);
    ASSERT_TRUE(wolf.IsSitting());
    // The wolf itself is struck first and must bear it. The blow at the cow comes second and must
    // make it rise against the cow.
    for (LivingCreature* struck : {&body, &cow})
      struck->ProduceImpact(1, {0, 0, 1}, nullptr, DamageType::Player, &Body());
    EXPECT_FALSE(wolf.IsSitting());
    const auto* chase = wolf.Active<ChaseAndAttackCreatureAction>();
    EXPECT_TRUE(chase && chase->Target() == &cow);
    Play.Services().EntityLifeCycleSystem()->DisposeEntity(cow.Chunk(), cow);
    // The next round loads the wolf again and expects it to sit, so it has to be sitting when it
    // is saved.
    wolf.SetIsSitting(true);
  }
}

TEST_F(AnimalsTest, AnOcelotBegsOnlyOfWhoStandsStill) {
  Play.Stand(START);
  const ItemPtr fish = Play.Give(ItemId::Raw_Fish, 64);
  LivingCreature& body = Spawn(EntityId::Ocelot, START + Vector3i(4, 0, 0));
  auto& ocelot = Mind<Ocelot>(body);
  // The begging must start while he stands still with the fish, before anything else is tried.
  Play.TickUntil([&] { return ocelot.IsBegging(); }, 20);
  for (int i = 0; !ocelot.HasOwner() && i < 64; ++i) ASSERT_EQ(Use(body, fish), UIElement::UseMobTame);
  EXPECT_GE(ocelot.TextureVariant(), 1);
  EXPECT_NE(ocelot.CatColor(), 0);
  EXPECT_EQ(body.GetUsableAction(nullptr, &Play.Player()), UIElement::UseMobSit);

  struct Case {
    const char* Name;
    // The turn is per tick, so it is the speed that counts: 1.5 degrees adds up to 30 over the 20
    // ticks and is still borne, while 5 in a tick is not.
    float Turn;  // degrees in a tick
    Vector3i Step;
    bool GoesOn;
  };
  constexpr Case CASES[] = {{"a hand on the mouse", 1.5f, {0, 0, 0}, true},
                            {"a quick turn", 5, {0, 0, 0}, false},
                            {"a step", 0, {1, 0, 0}, false}};
  for (const Case& c : CASES) {
    SCOPED_TRACE(c.Name);
    Play.Stand(START);
    LivingCreature& wild = Spawn(EntityId::Ocelot, START + Vector3i(-4, 0, 0));
    auto& shy = Mind<Ocelot>(wild);
    Play.TickUntil([&] { return shy.IsBegging(); }, 20);
    for (int i = 0; i < 20; ++i) {
      // The angle grows with each tick, but the step is the same each time: he moves one block at
      // the first tick and then stays there.
      Play.Stand(START + c.Step, float(i + 1) * c.Turn);
      Play.Tick();
    }
    EXPECT_EQ(shy.IsBegging(), c.GoesOn);
    // The two must go together: either it goes on begging, or it runs away.
    EXPECT_EQ(shy.Active<RunAwayCreatureAction>() == nullptr, c.GoesOn);
    Play.Services().EntityLifeCycleSystem()->DisposeEntity(wild.Chunk(), wild);
  }
}

TEST_F(AnimalsTest, WhoFleesBelowARoofStopsWhenItIsAway) {
  Play.Stand(START);
  // A wide roof four blocks up, 24 blocks to each side. Whoever flees must judge by the distance
  // to the player and not by the open sky.
  Play.Fill(START + Vector3i(-24, 4, -24), START + Vector3i(24, 4, 24), BlockData(ItemId::Stone, 0));
  for (const EntityId kind : {EntityId::Ocelot, EntityId::Rabbit}) {
    SCOPED_TRACE(ToString(kind));
    LivingCreature& shy = Spawn(kind, START + Vector3i(4, 0, 3));
    const auto isFleeing = [&] { return Mind<CreatureBrains>(shy).Active<RunAwayCreatureAction>() != nullptr; };
    Play.TickUntil(isFleeing, 20);
    // The flight has to begin and also to end; an animal that runs for ever would fail here.
    Play.TickUntil([&] { return !isFleeing(); }, 120);
    Play.Services().EntityLifeCycleSystem()->DisposeEntity(shy.Chunk(), shy);
  }
}

TEST_F(AnimalsTest, WhoFleesIntoALakeDoesNotTurnBackAtItsShore) {
  Play.Stand(START);
  // The lake begins 11 blocks from the player and is three deep, and the ocelot starts between the
  // two, so its flight leads into the water.
  Play.Fill(START + Vector3i(11, -3, -16), START + Vector3i(30, -1, 16), BlockData(ItemId::Flowing_Water, 0));
  const LivingCreature& shy = Spawn(EntityId::Ocelot, START + Vector3i(5, 0, 1));
  int turns = 0;
  for (int i = 0; i < 400; ++i) {
    const float yaw = shy.Yaw();
    Play.Tick();
    // A turn of more than 90 degrees in one tick is a change of mind. A few are allowed, but not
    // one at each visit to the shore.
    turns += std::abs(std::remainder(shy.Yaw() - yaw, 360.0f)) > 90;
  }
  EXPECT_LT(turns, 5);
}

TEST_F(AnimalsTest, AFallOfThreeBlocksFrightensNoCat) {  // it would run off the next cliff
  LivingCreature& cat = Spawn(EntityId::Ocelot, START + Vector3i(2, 3, 2));
  Tamed<Ocelot>(*this, cat);
  // Looks for panic at each tick of the fall and stops when the cat stands on the ground.
  Play.TickUntil([&] {
    EXPECT_FALSE(Mind<Ocelot>(cat).Active<PanicCreatureAction>());
    return cat.VoxelPosition().y == START.y && cat.IsGrounded();
  });
  // The harm of a fall may be felt only after the landing, hence two more ticks.
  Play.Tick(2);
  EXPECT_FALSE(Mind<Ocelot>(cat).Active<PanicCreatureAction>());
}

TEST_F(AnimalsTest, ACatThatGotWetOnItsChestStandsForAWhile) {
  Play.Stand(START);
  const Vector3i chest = START + Vector3i(3, 0, 0);
  Play.Set(chest, ItemId::Chest);
  auto& cat = Tamed<Ocelot>(*this, Spawn(EntityId::Ocelot, chest + Vector3i::Up));
  Play.TickUntil([&] { return cat.IsSitting(); }, 100);
  // The water comes and goes without a tick between, so what is tested is that the cat remembers
  // it was wet. The chest is dry and free at the second planning, and still it must not sit down
  // there at once.
  Play.Set(chest + Vector3i::Up, ItemId::Flowing_Water);
  cat.PlanAction();
  Play.Set(chest + Vector3i::Up, ItemId::Air);
  cat.PlanAction();
  EXPECT_FALSE(cat.IsSitting());
}

// --- Horses

TEST_F(AnimalsTest, AHorseIsWonByPatienceSaddledAndJumpsAsCharged) {
  // A temper of 0 makes it as wild as can be, so the first try cannot succeed.
  LivingCreature& body = Spawn(EntityId::Horse, START + Vector3i(2, 0, 2), {0, 0, 0, 1});
  auto& horse = Mind<Horse>(body);
  EXPECT_EQ(Use(body, nullptr), UIElement::UseMobTame);
  EXPECT_FALSE(horse.HasOwner()) << "never at the first try";
  // Taming takes luck and patience, but it must be done within these tries.
  for (int i = 0; !horse.HasOwner() && i < 21; ++i) Use(body, nullptr);
  ASSERT_TRUE(horse.IsOwner(Play.Player()));
  EXPECT_EQ(Body().Vehicle(), &horse);
  const Vec3 before = body.Position();
  // He sits on it but there is no saddle yet, so the order to go must not reach the horse.
  Body().Move({0, 1});
  EXPECT_EQ(body.Input, Vec3(0)) << "it obeys only with a saddle";

  EXPECT_EQ(Use(body, Play.Give(ItemId::Saddle)), UIElement::UseMobSaddle);
  EXPECT_EQ(Use(body, Play.Give(ItemId::HorseArmorIron)), UIElement::UseMobArmor);
  // The second armour replaces the first, and the first must come back into the inventory and not
  // be lost.
  EXPECT_EQ(Use(body, Play.Give(ItemId::HorseArmorDiamond)), UIElement::UseMobArmor);
  EXPECT_EQ(horse.GetArmor(), 11);
  EXPECT_EQ(Play.Carries(ItemId::HorseArmorIron), 1);
  Body().SetLook(0);
  for (int i = 0; i < 40; ++i) {
    Body().Move({0, 1});
    Play.Tick();
  }
  EXPECT_GT(body.Position().z - before.z, 6);

  // Holds the jump for so many ticks and lets go, then gives the greatest height above the ground
  // within 40 ticks. It waits for firm ground first, or a jump begun in the air would be measured
  // from the wrong height.
  const auto jump = [&](int ticks) {
    Play.TickUntil([&] { return body.IsGrounded(); });
    const float ground = body.Position().y;
    Body().Jump();
    Play.Tick(ticks);
    Body().JumpRelease();
    float highest = 0;
    for (int i = 0; i < 40; ++i) {
      Play.Tick();
      highest = std::max(highest, body.Position().y - ground);
    }
    return highest;
  };
  // The two jumps are done in this order. The charge grows with the time it is held, so 8 ticks
  // must carry more than twice as high as 1.
  const float hop = jump(1), leap = jump(8);
  EXPECT_GT(hop, 0.9f);
  EXPECT_GT(leap, hop * 2);
  // The charge must be used up by the jump, or the next one would start with it.
  EXPECT_EQ(horse.JumpStrength(), 0);
}

TEST_F(AnimalsTest, WolvesSpareAHorseThatThrowsTheirOwner) {
  Play.Stand(START);
  auto& wolf = Tamed<Wolf>(*this, Spawn(EntityId::Wolf, START + Vector3i(2, 0, 0)));
  LivingCreature& horse = Spawn(EntityId::Horse, START + Vector3i(0, 0, 2));
  Play.Tick(2);
  const Vec3 before = Body().Position();
  Use(horse, nullptr);
  // Time enough for the wild horse to throw him. That must not count as an attack, or his wolf
  // would kill the horse he wants to tame.
  Play.Tick(15);
  EXPECT_NE(Body().Position(), before) << "it throws him";
  EXPECT_FALSE(wolf.Active<ChaseAndAttackCreatureAction>());
  EXPECT_FALSE(Body().IsEnemy(horse));
}

TEST_F(AnimalsTest, WhoeverRidesCanGetOffWhereverHeLooks) {
  IClientPlayerController& player = Play.Player();
  LivingCreature& horse = Spawn(EntityId::Horse);
  // Set on the creature itself, so that the horse lets him ride without being tamed first.
  horse.OwnerId = player.PlayerOfflineId();
  Use(horse, nullptr);
  ASSERT_TRUE(Body().Vehicle());
  player.UpdateActionButton();  // nothing is aimed at
  // A rider may look past his horse, so the offer to get off cannot depend on what he aims at.
  EXPECT_EQ(player.ActionButtonPanelOptions()->UIElement, UIElement::UseVehicleLeave);
  player.RunActionButton();
  EXPECT_FALSE(Body().Vehicle());
}

TEST_F(AnimalsTest, AHorseSurvivesThatItIsMountedInALowStable) {
  const Vector3i place = START + Vector3i(2, 0, 2);
  LivingCreature& horse = Spawn(EntityId::Horse, place, {Horse::Saddled, 100, 0, 0});
  horse.OwnerId = Play.Player().PlayerOfflineId();
  // Put up after the horse is there, and leaves two blocks of height above the floor. A horse with
  // its rider must not be taken as stuck in the stone and be hurt by it.
  Play.Fill(place + Vector3i(-4, 2, -4), place + Vector3i(4, 5, 4), BlockData(ItemId::Stone, 0));
  const float health = horse.CurHealth();
  EXPECT_EQ(Use(horse, nullptr), UIElement::UseVehicleBoard);
  Play.Tick(60);
  EXPECT_GE(horse.CurHealth(), health);
}

TEST_F(AnimalsTest, WhoeverGetsOffInALowCaveIsNotLeftInItsRoof) {
  const Vector3i place = START + Vector3i(2, 0, 2);
  // The elephant takes the same words as a horse: saddled, with a temper of 100.
  LivingCreature& elephant = Spawn(EntityId::Elephant, place, {Horse::Saddled, 100, 0, 0});
  elephant.OwnerId = Play.Player().PlayerOfflineId();
  Play.Fill(place + Vector3i(-4, 2, -4), place + Vector3i(4, 5, 4), BlockData(ItemId::Stone, 0));
  EXPECT_EQ(Use(elephant, nullptr), UIElement::UseVehicleBoard);
  Play.Tick(2);
  EXPECT_EQ(Use(elephant, nullptr), UIElement::UseVehicleLeave);
  Play.Tick(2);
  // Getting off must find him a place that is free for his whole body, even if the ceiling is too
  // low above the animal.
  EXPECT_FALSE(Body().MovementController()->SuffocatingInSolid());
}

TEST_F(AnimalsTest, WhoeverRidesWhenHeLeavesComesBackInTheSaddle) {
  Play.Stand(START);
  LivingCreature& body =
      Spawn(EntityId::Horse, START + Vector3i(1, 0, 0), {Horse::Saddled, 40, int(ItemId::HorseArmorIron), 2});
  body.OwnerId = Play.Player().PlayerOfflineId();
  EXPECT_EQ(Use(body, nullptr), UIElement::UseVehicleBoard);
  Play.Tick(5);
  Play.ComeBack();
  Play.Tick(5);
  // The horse from before no longer exists, so it is reached through the rider. A null would mean
  // that he came back on foot.
  auto* horse = dynamic_cast<Horse*>(Body().Vehicle());
  ASSERT_TRUE(horse);
  EXPECT_TRUE(horse->IsSaddled());
  // Unlike any value the horse would get by chance of being full or empty, 40 shows that the
  // record was read, as does the 5 of the iron armour.
  EXPECT_EQ(horse->Tamper(), 40);
  EXPECT_EQ(horse->GetArmor(), 5);
  // The other way round: a rider who got off before he left must not be put back on the horse.
  horse->ResetRider();
  Play.ComeBack();
  Play.Tick(5);
  EXPECT_FALSE(Body().Vehicle());
}

// --- Leads

TEST_F(AnimalsTest, APetThatIsLedComesBackWithItsLead) {
  LivingCreature& wolf = Spawn(EntityId::Wolf);
  wolf.OwnerId = Play.Player().PlayerOfflineId();
  EXPECT_EQ(Use(wolf, Play.Give(ItemId::Lead)), UIElement::Leash);
  Play.ComeBack();
  Play.Spawn(EntityId::NotSet, {});  // until the kinds of creatures are loaded
  const auto& all = Play.Services().EntityLifeCycleSystem()->GetLivingCreatureEntities();
  // One wolf exactly: a pet that is led must be saved once, not with its land and with its owner
  // both.
  ASSERT_EQ(all.size(), 1u);
  EXPECT_TRUE(all.front()->LeadKnot);
  // The lead is on the wolf, so there must be none on the ground or in the inventory; otherwise it
  // would have been doubled.
  EXPECT_EQ(Fallen(ItemId::Lead) + Play.Carries(ItemId::Lead), 0);
  EXPECT_EQ(Use(*all.front(), nullptr), UIElement::Unleash);
  // Where the freed lead goes does not matter, but there must be just one.
  EXPECT_EQ(Fallen(ItemId::Lead) + Play.Carries(ItemId::Lead), 1);
}

TEST_F(AnimalsTest, GrownAnimalsButSheepLeaveTheirLeadsWhenTheyDie) {
  struct Case {
    EntityId Id;
    int AgeLove, Leads;
  };
  int fallen = 0;
  for (const auto& [id, ageLove, leads] :
       {Case{EntityId::Cow, 0, 1}, {EntityId::Cow, -5, 0}, {EntityId::Sheep, 0, 0}}) {
    LivingCreature& animal = Spawn(id);
    animal.SetAgeLove(ageLove);
    EXPECT_EQ(Use(animal, Play.Give(ItemId::Lead)), UIElement::Leash);
    animal.ProduceImpact(1000, {0, 0, 1}, nullptr, DamageType::Player, &Body());
    // What fell before still lies there, so the total is compared: 1 after the cow, and still 1
    // after the calf and after the sheep.
    EXPECT_EQ(Fallen(ItemId::Lead), fallen += leads);
  }
}

TEST_F(AnimalsTest, ACowIsLiftedToAFenceHighAboveIt) {
  const Vector3i fence(10, START.y + 7, 10);
  Play.Set(fence, ItemId::Oak_Fence);
  LivingCreature& cow = Spawn(EntityId::Cow, {10, START.y, 10});
  // The knot is written by hand with a place but no player, which ties the cow to the fence 7
  // blocks above it.
  cow.LeadKnot = std::make_shared<LeadData>(LeadData{.PlayerId = {}, .Pos = {10, fence.y, 10}});
  cow.CreateLeadLine();
  // A lead pulls upwards too. Two blocks are more than a cow can jump, so it must be hanging from
  // it.
  Play.TickUntil([&] { return cow.Position().y > float(START.y) + 2; }, 200);
  EXPECT_TRUE(cow.LeadKnot);
}

TEST_F(AnimalsTest, ACowIsFreeWhenItsFenceWentWhileItWasAway) {
  const Vector3i fence(17, START.y, 8);
  Play.Set(fence, ItemId::Oak_Fence);
  Play.Stand(fence - Vector3i(3, 0, 0));
  EXPECT_EQ(Use(Spawn(EntityId::Cow, {14, START.y, 9}), Play.Give(ItemId::Lead)), UIElement::Leash);
  ASSERT_TRUE(BlockFence::UseStatic(&Play.Player(), DimensionType::Upper, fence, Play.Services()));
  // The fence is still there in the first round and the cow stays tied. That has to come first,
  // since the second round takes the fence away.
  for (const bool isThere : {true, false}) {
    Play.Unload({14, START.y, 9});
    // Taken away while the cow is not loaded, so nothing can tell it at that moment; it has to
    // find out when it is back.
    if (!isThere) Play.Set(fence, ItemId::Air);
    Play.Load();
    LivingCreature* cow = Play.Services().EntityLifeCycleSystem()->GetLivingCreatureEntities().front();
    // Called by hand, so that the knot is checked now and not at some later tick.
    cow->OnUpdate();
    EXPECT_EQ(bool(cow->LeadKnot), isThere);
    EXPECT_EQ(Fallen(ItemId::Lead), isThere ? 0 : 1);
  }
}

TEST_F(AnimalsTest, AFenceKeepsItsCowInASharedWorld) {
  const Vector3i fence = START + Vector3i(0, 0, 3);
  Play.Set(fence, ItemId::Oak_Fence);
  LivingCreature& cow = Spawn(EntityId::Cow);
  Use(cow, Play.Give(ItemId::Lead));
  // The same use does two things by turns: it ties the animals he leads, and if they are tied
  // already it frees them. The result tells whether anything was done.
  const auto useFence = [&] {
    return BlockFence::UseStatic(&Play.Player(), DimensionType::Upper, fence, Play.Services());
  };
  ASSERT_TRUE(useFence());
  Play.Services().GameData()->IsPeer2PeerServer = true;
  // In a shared world the second use must free nothing, or anyone could let the cow go. Back in a
  // world of one's own the same use works again.
  EXPECT_FALSE(useFence());
  EXPECT_TRUE(cow.LeadKnot);
  Play.Services().GameData()->IsPeer2PeerServer = false;
  EXPECT_TRUE(useFence());
  EXPECT_FALSE(cow.LeadKnot);
}

// --- All animals

constexpr EntityId PEACEFUL[] = {EntityId::Pig,  EntityId::Chicken, EntityId::Cow,   EntityId::Rabbit,  EntityId::Sheep,
                                 EntityId::Wolf, EntityId::Ocelot,  EntityId::Horse, EntityId::Elephant};

// Animals that are ridden, ruled or in love may die or unload at any moment, and any record gives a sound creature.
TEST_F(AnimalsTest, AnimalsOfAnyRecordAreUsedAndRiddenWhileAnyOfThemGoes) {
  constexpr ItemId GIFTS[] = {ItemId::Saddle,     ItemId::Carrot_On_A_Stick,
                              ItemId::Wheat,      ItemId::Dye,
                              ItemId::Bone,       ItemId::HorseArmorIron,
                              ItemId::Raw_Salmon, ItemId::Golden_Carrot,
                              ItemId::Shears,     ItemId::Apple,
                              ItemId::Dandelion,  ItemId::Bucket};
  // A fixed seed, so that a round that fails can be run again.
  Engine::Random random(7);
  const auto near = [&](int reach) { return START + Vector3i(random.Next(-reach, reach), random.Next(-reach, reach)); };
  int rides = 0;
  for (int round = 0; round < 200; ++round) {
    // From none to five words, so records are too short as well as long enough. Half of the words
    // are small numbers near those in use, and the others are the two ends of the range.
    std::vector<int32_t> words(size_t(random.Next(6)));
    for (int32_t& word : words) word = random.Next(2) ? random.Next(-3, 32) : random.Next(2) ? INT32_MIN : INT32_MAX;
    LivingCreature& fresh = Spawn(PEACEFUL[random.Next(int(std::size(PEACEFUL)))], near(10), words);
    if (random.Next(2)) fresh.OwnerId = Play.Player().PlayerOfflineId();
    Play.Tick(random.Next(8));
    // A copy of the list, because the deeds below add and remove creatures while this round still
    // chooses from it.
    std::vector<LivingCreature*> all = Play.Services().EntityLifeCycleSystem()->GetLivingCreatureEntities();
    if (all.empty()) continue;
    const auto any = [&]() -> LivingCreature& { return *all[size_t(random.Next(int(all.size())))]; };
    Play.Player().ClearInventory();
    // Two times out of three he holds a gift and otherwise nothing, and the animal is picked
    // without regard to what the gift is for.
    if (!Body().IsDead()) Use(any(), random.Next(3) ? Play.Give(GIFTS[random.Next(int(std::size(GIFTS)))]) : nullptr);
    rides += Body().Vehicle() != nullptr;
    Body().Move({0, 1});
    if (random.Next(4) == 0) Body().Jump();
    if (random.Next(4) == 0) Body().JumpRelease();
    // Some go by chance, but above 20 one goes in each round, so that the crowd does not grow
    // without end. The victim may be the very animal he rides.
    if (all.size() > 20 || random.Next(3) == 0) {
      LivingCreature& victim = any();
      if (random.Next(2))
        Play.Services().EntityLifeCycleSystem()->DisposeEntity(victim.Chunk(), victim);
      else
        victim.ProduceImpact(random.Next(2) ? 1 : 1000, {0, 0, 1}, nullptr, DamageType::Player, &Body());
    }
    // Now and then land goes away, with animals or even with the one he rides, and a few ticks
    // pass before it is back.
    if (random.Next(15) == 0) {
      Play.Unload(near(24));
      Play.Tick(random.Next(10));
      Play.Load();
    }
    // He is healed each round, as the blows and falls of many rounds would add up and end the
    // riding early.
    Play.Player().PlayerStats()->SetHealth(20);
    // Who is carried too far would take the columns around the start with him.
    const Engine::Vec3 way = Body().Position() - Engine::Vec3(START.x, START.y, START.z);
    // Taking him off comes before the check below, so that he is back at the start in the same
    // round.
    if (Body().Vehicle() && Engine::Length(way) > 12) Body().Vehicle()->RemoveCreature(Body());
    if (!Body().Vehicle()) Play.Stand(START);
  }
  // The rounds are drawn by lot, so this makes sure that he did ride in enough of them for the
  // test to mean something.
  EXPECT_GT(rides, 10);
}

}  // namespace
}  // namespace Qel::Quarvo
