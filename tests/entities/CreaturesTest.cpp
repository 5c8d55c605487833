// Creatures with the real rules around them: what they do, whom they hurt, what they leave.
#include <gtest/gtest.h>

#include <cmath>

#include "engine/anim/Animator.h"
#include "engine/gfx/Camera.h"
#include "engine/scene/SceneObject.h"
#include "entities/LivingCreature.h"
#include "entities/ai/CreatureBrains.h"
#include "entities/ai/actions/BreedingCreatureAction.h"
#include "entities/ai/actions/ChaseAndAttackCreatureAction.h"
#include "entities/ai/actions/FlightActions.h"
#include "entities/ai/actions/FlyingActions.h"
#include "entities/ai/actions/FollowActions.h"
#include "entities/ai/actions/SimpleActions.h"
#include "entities/damage/DamageController.h"
#include "entities/drops/DropableItem.h"
#include "entities/effects/IEffectManager.h"
#include "entities/movement/MovementController.h"
#include "entities/projectiles/ProjectileHelper.h"
#include "entities/views/AnimatorUser.h"
#include "entities/views/EntityGo.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "items/ItemSet.h"
#include "native/BlockDatas.h"
#include "player/stats/IPlayerStats.h"
#include "shell/GameData.h"
#include "shell/IVantorEvents.h"
#include "shell/UIElement.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/game/TestPlay.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

using Engine::Vec3;

constexpr Vector3i START = TestPlay::START;
constexpr int64_t NOON = 6000, NIGHT = 16'000;

// Throws when the spawn is refused or yields something that is no living creature, so the tests
// can work with a reference. That reference does not outlast the creature: the dead are taken away
// after a while, and a test that waits for this holds an EntityRef.
LivingCreature& Spawn(TestPlay& play, EntityId id, Vector3i place) {
  auto* creature = dynamic_cast<LivingCreature*>(play.Spawn(id, place));
  if (!creature) throw std::runtime_error("It was refused");
  return *creature;
}
// The cast to a reference throws if the creature is controlled by anything but CreatureBrains.
CreatureBrains& BrainsOf(LivingCreature& creature) { return dynamic_cast<CreatureBrains&>(*creature.Controller()); }

// Measured in all three dimensions, so a difference in height counts as well.
float Distance(const LivingCreature& a, const LivingCreature& b) { return Engine::Length(a.Position() - b.Position()); }
// Adds up the stacks, not the things that lie about: a stack of three and a single one make 4.
int Fallen(TestPlay& play, ItemId id) {
  int count = 0;
  for (const auto& item : play.Services().DropManager()->Items()) count += item->ItemId == id ? item->StackCount() : 0;
  return count;
}
PlayerMob& Body(TestPlay& play) { return *play.Player().PlayerMob(); }
void MakeNight(TestPlay& play) { play.Services().VantorEvents()->SetTime(NIGHT); }
void SetDifficulty(TestPlay& play, LevelDifficulty value) { play.Services().GameSettings()->SetDifficulty(value); }

// One would see its clothes from within.
TEST(CreaturesTest, ABodyInWhichThePlayersEyesAreIsNotDrawn) {
  struct Case {
    const char* Name;
    EntityId Id;
    float Away;
    bool IsRidden, IsDrawn;
  };
  for (const Case& c : {Case{"in a villager", EntityId::Farmer, 0, false, false},
                        Case{"before a villager", EntityId::Farmer, 0.6f, false, true},
                        Case{"in an iron golem", EntityId::IronGolem, 0, false, false},
                        Case{"on a horse", EntityId::Horse, 0, true, true}}) {
    SCOPED_TRACE(c.Name);
    TestPlay play({.HasWindow = true});
    play.EndTasks();
    LivingCreature& creature = Spawn(play, c.Id, START + Vector3i(0, 0, 3));
    // The horse belongs to the player before he uses it with an empty hand, which seats him; the
    // assertion below makes sure that he really rides.
    if (c.IsRidden) creature.OwnerId = play.Player().PlayerOfflineId();
    if (c.IsRidden) creature.DoUsableAction(nullptr, &play.Player());
    ASSERT_EQ(Body(play).Vehicle() != nullptr, c.IsRidden);
    // Puts the creature back before each of three ticks, since it may walk off by itself, and
    // brings the view along at once. A ridden one is left alone because the rider goes with it, so
    // for the horse the distance has no effect.
    const auto isDrawn = [&](float away) {
      for (int i = 0; i < 3; ++i) {
        if (!c.IsRidden) creature.SetPosition(Body(play).Position() + Vec3(0, 0, away));
        creature.View()->JumpToPosition();
        play.Tick();
      }
      const uint32_t mask = play.Player().Camera()->MainCamera()->LayerMask;
      // The shift binds tighter than the &: the bit of the creature's layer is moved to the lowest
      // place and then tested. For layer 5 that is bit 5 of the camera's mask.
      return (mask >> creature.View()->Object().Layer & 1) == 1;
    };
    EXPECT_EQ(isDrawn(c.Away), c.IsDrawn);
    // The same creature must be drawn again once it is three blocks away, so the hiding has to be
    // undone.
    EXPECT_TRUE(isDrawn(3)) << "he has gone on";
  }
}

// --- Tame animals

TEST(CreaturesTest, ACowStrollsAndRests) {
  TestPlay play;
  LivingCreature& cow = Spawn(play, EntityId::Cow, START + Vector3i(4, 0, 4));
  Vec3 before = cow.Position();
  float way = 0;
  int resting = 0;
  for (int i = 0; i < 1200; ++i) {
    play.Tick();
    // The way is the sum of the steps of single ticks, not the distance from the start, so a cow
    // that wanders in a circle still gets its full way counted.
    const float step = Engine::Length(cow.Position() - before);
    EXPECT_LT(step, 0.5f) << "it jumps at tick " << i;
    way += step;
    // A step below a hundredth of a block counts as rest; the comparison adds 1 or 0.
    resting += step < 0.01f;
    before = cow.Position();
  }
  EXPECT_GT(way, 15);
  EXPECT_GT(resting, 100);
  // The land is flat here, so it must end at the height at which it began.
  EXPECT_NEAR(cow.Position().y, float(START.y), 0.01f);
}

TEST(CreaturesTest, ACowComesForWheatUntilItIsPutAway) {
  TestPlay play;
  LivingCreature& cow = Spawn(play, EntityId::Cow, START + Vector3i(5, 0, 5));
  play.Tick(5);
  play.Give(ItemId::Wheat);
  play.TickUntil([&] { return BrainsOf(cow).Active<FollowItemCreatureAction>(); });
  play.TickUntil([&] { return Distance(cow, Body(play)) < 3; });
  // It must also stay near while the wheat is held, not only arrive once.
  play.Tick(60);
  EXPECT_LT(Distance(cow, Body(play)), 3);
  // Another item in the hand takes the place of the wheat, and two ticks are enough for the cow to
  // lose interest.
  play.Give(ItemId::Cobblestone);
  play.Tick(2);
  EXPECT_FALSE(BrainsOf(cow).Active<FollowItemCreatureAction>());
}

TEST(CreaturesTest, FedCowsHaveOneCalfThatGrowsByFood) {
  TestPlay play;
  LivingCreature* cows[] = {&Spawn(play, EntityId::Cow, START + Vector3i(3, 0, 3)),
                            &Spawn(play, EntityId::Cow, START + Vector3i(-3, 0, 3))};
  const ItemPtr wheat = play.Give(ItemId::Wheat, 20);
  for (LivingCreature* cow : cows) {
    EXPECT_EQ(cow->GetUsableAction(wheat, &play.Player()), UIElement::UseMobFeed);
    cow->DoUsableAction(wheat, &play.Player());
    EXPECT_TRUE(cow->IsInLove());
    // A cow that is in love already takes no more food, so a second use would waste no wheat.
    EXPECT_EQ(cow->GetUsableAction(wheat, &play.Player()), UIElement::None);
  }
  // Each cow has eaten one: 20 - 2 = 18.
  EXPECT_EQ(play.Carries(ItemId::Wheat), 18);
  // Held by reference, so its size changes while the game ticks.
  const auto& all = play.Services().EntityLifeCycleSystem()->GetLivingCreatureEntities();
  play.TickUntil([&] { return all.size() == 3; });
  // Time enough for a second calf, which would make the count 4.
  play.Tick(200);
  ASSERT_EQ(all.size(), 3u);
  // The newest creature is at the end of the list, so the calf is found there.
  LivingCreature& calf = *all.back();
  EXPECT_EQ(calf.Id(), EntityId::Cow);
  EXPECT_FALSE(calf.IsAdult());
  for (LivingCreature* cow : cows) {
    // After breeding the love age is above 0 though the cow is no longer in love: a time of rest
    // in which it does not breed.
    EXPECT_GT(cow->AgeLove(), 0) << "it rests";
    EXPECT_FALSE(cow->IsInLove());
  }
  // A calf gives no milk, so the bucket offers no action.
  EXPECT_EQ(calf.GetUsableAction(play.Give(ItemId::Bucket), &play.Player()), UIElement::None);
  while (!calf.IsAdult()) calf.DoUsableAction(play.Give(ItemId::Wheat), &play.Player());
  EXPECT_GE(play.Carries(ItemId::Wheat), 18 - 10);
}

TEST(CreaturesTest, CowsThatCannotMeetStrollAgainWhenTheirLoveHasEnded) {
  TestPlay play;
  // A square of 5 by 5 fences is filled first, and then its inner 3 by 3 is cleared, which leaves
  // a ring one block thick. One cow stands in the middle, the other two blocks outside the ring.
  play.Fill(START + Vector3i(2, 0, 2), START + Vector3i(6, 0, 6), BlockData(ItemId::Oak_Fence, 0));
  play.Fill(START + Vector3i(3, 0, 3), START + Vector3i(5, 0, 5), BlockDatas::AirBlock);
  LivingCreature* cows[] = {&Spawn(play, EntityId::Cow, START + Vector3i(4, 0, 4)),
                            &Spawn(play, EntityId::Cow, START + Vector3i(8, 0, 4))};
  for (LivingCreature* cow : cows) cow->DoUsableAction(play.Give(ItemId::Wheat), &play.Player());
  // Without wheat in the player's hand the cows have no reason to follow him, which could hide
  // what they do about each other.
  play.Give(ItemId::Cobblestone);
  // Breeding must have begun, or the check that it has ended would prove nothing.
  play.TickUntil([&] { return BrainsOf(*cows[0]).Active<BreedingCreatureAction>(); });
  play.TickUntil([&] { return !cows[0]->IsInLove() && !cows[1]->IsInLove(); });
  play.Tick(2);
  for (LivingCreature* cow : cows) EXPECT_FALSE(BrainsOf(*cow).Active<BreedingCreatureAction>());
  // Still the two of them: no calf was born through the fence.
  EXPECT_EQ(play.Services().EntityLifeCycleSystem()->GetLivingCreatureEntities().size(), 2u);
}

TEST(CreaturesTest, ThinSnowOnAFenceHelpsNobodyOverIt) {
  TestPlay play;
  const Vector3i middle = START + Vector3i(4, 0, 4), corner(2, 0, 2);
  // Shut gates in a 5 by 5 square with thin snow on top; the last fill clears the inner 3 by 3,
  // two blocks high. What remains is a ring with snow on it, which must not serve as a step.
  play.Fill(middle - corner, middle + corner, BlockData(ItemId::Oak_fence_gate, 0));
  play.Fill(middle - corner + Vector3i::Up, middle + corner + Vector3i::Up, BlockDatas::SnowBlockThin);
  play.Fill(middle - Vector3i(1, 0, 1), middle + Vector3i(1, 1, 1), BlockDatas::AirBlock);
  const LivingCreature& cow = Spawn(play, EntityId::Cow, middle);
  play.Tick(1200);
  // The squared distance to a cell of the inner square is at most 1 + 1 = 2, while the nearest
  // cell of the ring has 2 * 2 = 4. So 2 means that the cow is still inside.
  EXPECT_LE(Vector3i::SqrDistance(cow.VoxelPosition(), middle), 2);
}

TEST(CreaturesTest, MilkTakesABucket) {
  TestPlay play;
  LivingCreature& cow = Spawn(play, EntityId::Cow, START + Vector3i(2, 0, 2));
  // With two buckets the test sees that only one is used and that the milk does not replace the
  // whole stack.
  const ItemPtr bucket = play.Give(ItemId::Bucket, 2);
  EXPECT_EQ(cow.GetUsableAction(bucket, &play.Player()), UIElement::UseMobMilk);
  cow.DoUsableAction(bucket, &play.Player());
  EXPECT_EQ(play.Carries(ItemId::Bucket), 1);
  EXPECT_EQ(play.Carries(ItemId::Milk_Bucket), 1);
}

// --- Houses

// The stairs lead up along the wall, below the floor on which the player stands.
TEST(CreaturesTest, FoesAndPetsComeUpstairsAndDownAgain) {
  for (const EntityId id : {EntityId::Zombie, EntityId::Wolf}) {
    SCOPED_TRACE(int(id));
    TestPlay play;
    SetDifficulty(play, LevelDifficulty::Normal);
    MakeNight(play);
    const BlockData air, stone(ItemId::Stone, 0), step = BlockData(ItemId::Stone_Stairs, 0).WithFace(Direction::South);
    const Vector3i house = START - Vector3i(4, 0, 4);
    // The house starts as a solid block of 9 by 6 by 9. Two rooms of 7 by 2 by 7 are cut out at
    // heights 0 and 3, which leaves one layer between them and one as a roof.
    play.Fill(house, house + Vector3i(8, 5, 8), stone);
    for (const int floor : {0, 3}) play.Fill(house + Vector3i(1, floor, 1), house + Vector3i(7, floor + 1, 7), air);
    play.Fill(house + Vector3i(4, 0, 0), house + Vector3i(4, 1, 0), air);  // the door
    // The opening in the upper floor gives head room above the stairs, which go up one block for
    // each block to the south: cells (0, 2), (1, 3) and (2, 4) in y and z. The last step lies in
    // the layer between the rooms, so they have to be set after the opening is cut.
    play.Fill(house + Vector3i(7, 2, 1), house + Vector3i(7, 2, 3), air);
    for (int i = 0; i < 3; ++i) play.Set(house + Vector3i(7, i, i + 2), step);
    play.Stand(house + Vector3i(6, 3, 3));
    LivingCreature& creature = Spawn(play, id, house + Vector3i(3, 0, -11));
    // The wolf is a pet only through its owner; the zombie gets none. The plan is made after that,
    // so it is made with the owner known.
    creature.OwnerId = id == EntityId::Wolf ? play.Player().PlayerOfflineId() : "";
    BrainsOf(creature).PlanAction();
    // The chase is started again whenever it has ended, so that the test is about finding the way
    // and not about whether the zombie notices the player. The height is checked by itself because
    // a creature right below him, 3 blocks down, would already be nearer than 3.5.
    const auto comes = [&] {
      if (id == EntityId::Zombie && !BrainsOf(creature).Active<ChaseAndAttackCreatureAction>())
        CreatureActions::Play<ChaseAndAttackCreatureAction>(BrainsOf(creature), Body(play), 64.0f, 1.5f);
      return Distance(creature, Body(play)) < 3.5f && std::abs(creature.Position().y - Body(play).Position().y) < 1;
    };
    play.TickUntil(comes, 800);
    // Now he stands outside before the door, so the same creature has to go down the stairs and
    // out again.
    play.Stand(house + Vector3i(4, 0, -12));
    play.TickUntil(comes, 800);
  }
}

// --- Hits and death

TEST(CreaturesTest, ACowRunsFromABlowAndDiesOfMany) {
  TestPlay play;
  LivingCreature& cow = Spawn(play, EntityId::Cow, START + Vector3i(3, 0, 0));
  play.Tick(5);
  const float health = cow.CurHealth();
  const auto hit = [&](float damage) {
    cow.ProduceImpact(damage, {1, 0, 0}, nullptr, DamageType::Player, &Body(play));
  };
  hit(2);
  // The loss is exact, so nothing else may have hurt the cow in the first ticks.
  EXPECT_EQ(cow.CurHealth(), health - 2);
  EXPECT_TRUE(BrainsOf(cow).Active<PanicCreatureAction>());
  hit(2);
  EXPECT_EQ(cow.CurHealth(), health - 2) << "the same again, too soon";
  // Long enough for the panic to pass and for a new blow to count again.
  play.Tick(60);
  EXPECT_FALSE(BrainsOf(cow).Active<PanicCreatureAction>());
  hit(100);
  EXPECT_TRUE(cow.IsDead());
  // Taken while the cow still exists; it yields null once the entity has been removed, when the
  // plain reference can no longer be used.
  const EntityRef<LivingCreature> dead(&cow);
  EXPECT_GE(Fallen(play, ItemId::Raw_Beef) + Fallen(play, ItemId::Leather), 1);
  // Death works in two steps: the cow leaves the list of the living and drops its goods at once,
  // but its body remains for a time. It is still there after 20 ticks and gone after 120.
  EXPECT_TRUE(play.Services().EntityLifeCycleSystem()->GetLivingCreatureEntities().empty());
  play.Tick(20);
  EXPECT_TRUE(dead.Get()) << "it is seen to fall";
  play.Tick(100);
  EXPECT_FALSE(dead.Get());
}

TEST(CreaturesTest, WhoBurnsDoesNotCryAtEachHit) {
  TestPlay play;
  LivingCreature& cow = Spawn(play, EntityId::Cow, START + Vector3i(3, 0, 0));
  play.Tick(5);
  const auto cries = [&](DamageType one, DamageType other) {  // two kinds of damage: the same cry is not repeated soon
    play.Sounds.Played.clear();
    // The kinds take turns, so no hit is the same as the one before. A hundred hits of 0.01 take 1
    // health at most, so the cow lives through both series.
    for (int i = 0; i < 100; ++i) cow.ProduceImpact(0.01f, Vec3(0), nullptr, i % 2 ? one : other, nullptr);
    return int(play.Sounds.Played.size());
  };
  EXPECT_EQ(cries(DamageType::Blast, DamageType::Falling), 100);
  // Fire gives a cry for only a part of the hits. The bounds are wide, from 5 to 55 of 100, but
  // stay well below one cry for each hit.
  EXPECT_NEAR(cries(DamageType::Fire, DamageType::AfterBurning), 30, 25);
}

TEST(CreaturesTest, AThrownPotionWorksOnceInsteadOfHurting) {
  TestPlay play;
  LivingCreature &cow = Spawn(play, EntityId::Cow, START + Vector3i(3, 0, 0)),
                 &beside = Spawn(play, EntityId::Cow, START + Vector3i(4, 0, 0));
  play.Tick();
  // With so little health the healing can be seen, and a blow from the bottle, with its damage of
  // 3, would kill.
  for (LivingCreature* hurt : {&cow, &beside}) hurt->SetCurHealth(1);
  ProjectileHelper::Shot shot;
  // The shot gets a copy of its own. What the player carries is not touched, and one potion is
  // still counted at the end.
  shot.Item = shot.Weapon = play.Give(ItemId::Splash_Potion, 1, uint8_t(PotionType::Healing))->Clone();
  shot.Position = cow.Position() + Vec3(-1.5f, 0.7f, 0);
  shot.ShootDirection = {1, 0, 0};
  shot.Speed = 20;
  shot.Damage = 3;
  shot.Who = &play.Player();
  shot.DamageType = DamageType::PlayerProjectile;
  // The thrower's own body is left out, so the bottle cannot break on him.
  shot.Exclude1 = &Body(play);
  ProjectileHelper::ShootProjectile(shot, play.Services());
  // The second cow is not in the bottle's direct way, so its healing shows that the splash has
  // worked.
  play.TickUntil([&] { return beside.CurHealth() > 1; });
  EXPECT_EQ(cow.CurHealth(), beside.CurHealth()) << "hit by the bottle, and then by what was in it";
  EXPECT_EQ(play.Carries(ItemId::Splash_Potion), 1);
}

TEST(CreaturesTest, APotionWorksOnWhomItsBottleThrowsBack) {  // as from a dispenser
  TestPlay play;
  LivingCreature& cow = Spawn(play, EntityId::Cow, START + Vector3i(3, 0, 0));
  play.Tick();
  const Vec3 start = cow.Position();
  ProjectileHelper::Shot shot;
  // No thrower is set here, and the item is made from the set of items rather than taken from a
  // hand.
  shot.Item = shot.Weapon = ItemSet::GetItemClone(ItemId::Splash_Potion, int(PotionType::Harming));
  shot.Position = start + Vec3(-1.5f, 0.5f, 0);
  // The direction of the damage is what pushes the cow along x.
  shot.ShootDirection = shot.DamageDirection = {1, 0, 0};
  shot.Speed = 12;
  shot.DamageType = DamageType::PlayerProjectile;
  ProjectileHelper::ShootProjectile(shot, play.Services());
  // Waits until the cow has been thrown more than two blocks from where it was hit; the potion
  // must have reached it nevertheless.
  play.TickUntil([&] { return cow.Position().x > start.x + 2; });
  // Exactly one dose: a second one would take more than 6, a miss nothing.
  EXPECT_EQ(cow.CurHealth(), cow.MaxHealth() - 6);
}

TEST(CreaturesTest, AnActionMayReplaceItselfFromItsOwnCallback) {
  TestPlay play;
  LivingCreature& cow = Spawn(play, EntityId::Cow, START + Vector3i(3, 0, 0));
  CreatureBrains& brains = BrainsOf(cow);
  const std::string text = "kept until the call returns, and longer than what fits into a closure";
  std::string heard;
  // The text is copied into the closure, everything else is held by reference. The closure
  // replaces its own action twice and then reads its copy, so the running action must stay alive
  // until the call returns. Its Break belongs to the old action and must not end the new one,
  // which keeps yielding.
  CreatureActions::PlayDelegateAction(brains, [&, text] {
    CreatureActions::PlayIdle(brains);
    CreatureActions::PlayDelegateAction(brains, [] { return CreatureAction::TickResult::Yield; });
    heard = text;
    return CreatureAction::TickResult::Break;
  });
  play.Tick(5);
  EXPECT_EQ(heard, text);
  EXPECT_TRUE(brains.Active<DelegateCreatureAction>()) << "the answer of the old one ended the new one";
}

// --- Foes

TEST(CreaturesTest, AZombieComesAroundAWallAndStrikes) {
  TestPlay play;
  // By day the zombie would burn before it arrives.
  MakeNight(play);
  SetDifficulty(play, LevelDifficulty::Normal);
  play.Stand(START);
  // The wall is three blocks high and lies between the two, who stand at z 0 and 6. It reaches
  // from x -4 to 3, so the shorter way leads around its eastern end.
  play.Fill(START + Vector3i(-4, 0, 4), START + Vector3i(3, 2, 4), BlockData(ItemId::Stone, 0));
  LivingCreature& zombie = Spawn(play, EntityId::Zombie, START + Vector3i(0, 0, 6));
  // The target is given directly, so the zombie need not see the player through the wall first.
  BrainsOf(zombie).StartAttack(Body(play));
  const float health = play.Player().PlayerStats()->Health();
  play.TickUntil([&] { return play.Player().PlayerStats()->Health() < health; }, 400);
  EXPECT_LT(Distance(zombie, Body(play)), 5);
}

TEST(CreaturesTest, AFoeReachesOverAnyFloorAndThroughAnOpenDoorButNoWall) {
  const BlockData stone(ItemId::Stone, 0), slab = BlockData(ItemId::Stone_Slab, 0).WithHeight(7);
  const BlockData carpet = BlockData(ItemId::Carpet, 0).WithHeight(1), stairs(ItemId::Stone_Stairs, 0);
  const BlockData trapdoor = BlockData(ItemId::Wooden_Trapdoor, 0).WithHeight(2);
  // What both stand on. The first entry is air, so there the feet rest on the stone below.
  const struct {
    const char* Name;
    BlockData Block;
  } floors[] = {{"grass", {}}, {"carpet", carpet}, {"trapdoors", trapdoor.WithAdditional(2)}, {"slabs", slab}};
  // What stands in the middle between them, and whether a blow gets past it. The same kind of
  // block occurs open and shut, or low and high, so it is the state that decides and not the kind
  // alone.
  const struct {
    const char* Name;
    BlockData Block;
    bool IsReached;
  } betweens[] = {{"nothing", {}, true},
                  {"carpet", carpet, true},
                  {"slab", slab, true},
                  {"stairs", stairs, true},
                  {"open door", {ItemId::Wooden_door, 4}, true},
                  {"open gate", BlockData(ItemId::Oak_fence_gate, 0).WithAdditional(1), true},
                  {"shut door", {ItemId::Iron_Door, 0}, false},
                  {"shut gate", {ItemId::Oak_fence_gate, 0}, false},
                  {"fence", {ItemId::Oak_Fence, 0}, false},
                  {"block", stone, false},
                  {"upper slab", slab.WithAdditional(1), false},
                  {"high trapdoor", trapdoor, false},
                  {"upturned stairs", stairs.WithAdditional(5), false}};
  TestPlay play;
  LivingCreature &zombie = Spawn(play, EntityId::Zombie, START), &cow = Spawn(play, EntityId::Cow, START);
  // Asks in both directions, since neither may reach the other where that one cannot. The places
  // are fixed numbers, while the lane below is built from START: if START moves in x or z, these
  // have to move with it.
  const auto canReach = [&](int up, float feet) {
    zombie.SetTransform(Engine::Vec3(8, START.y + up + feet, 14));
    cow.SetTransform(Engine::Vec3(8, START.y + up + feet, 18));
    return zombie.CanReachTarget(cow) && cow.CanReachTarget(zombie);
  };
  // On slabs the feet are at a half. Of two neighbouring heights one is rounded down and the other
  // up, as 0.5 goes to 0 and 1.5 to 2, so the lane is built at both.
  for (int up = 0; up < 2; ++up)  // halves are rounded to the even neighbour
    for (const auto& floor : floors) {
      const Vector3i middle = START + Vector3i(0, up, 8);
      const bool isSlab = floor.Block.ItemId() == ItemId::Stone_Slab;
      const float feet = floor.Block.ItemId() == ItemId::Air ? 0 : floor.Block.Height();
      for (const auto& between : betweens) {
        // A lane of seven cells: stone below, then the floor. An empty floor clears what the case
        // before has left in this layer.
        play.Fill(middle - Vector3i(0, 1, 3), middle + Vector3i(0, -1, 3), stone);
        play.Fill(middle - Vector3i(0, 0, 3), middle + Vector3i(0, 0, 3), floor.Block);
        // The entry for nothing leaves the floor as it is in the middle cell too.
        if (between.Block.ItemId() != ItemId::Air)
          play.Set(middle + Vector3i(0, isSlab && !between.IsReached, 0), between.Block);
        EXPECT_EQ(canReach(up, feet), between.IsReached) << between.Name << " on " << floor.Name << ", " << up << " up";
        // On slabs an obstacle was set one block higher, where the next fill of the lane does not
        // come. Left there, it would also block the cases that follow.
        play.Set(middle + Vector3i::Up, ItemId::Air);
      }
    }
  // A stone bank two blocks high, with a shaft cut down to the ground at z 10. The zombie stands
  // on top, the cow at the bottom of the shaft, so the edge lies between them.
  play.Fill(START + Vector3i(0, 0, 5), START + Vector3i(0, 1, 11), stone);
  play.Fill(START + Vector3i(0, 0, 10), START + Vector3i(0, 1, 10), {});
  zombie.SetTransform(Engine::Vec3(8, START.y + 2, 14));
  cow.SetTransform(Engine::Vec3(8, START.y, 18));
  EXPECT_FALSE(zombie.CanReachTarget(cow)) << "in a hole";
}

TEST(CreaturesTest, AZombieThatDiesWhileItWindsUpStrikesNobody) {
  TestPlay play;
  MakeNight(play);
  SetDifficulty(play, LevelDifficulty::Normal);
  LivingCreature& zombie = Spawn(play, EntityId::Zombie, START + Vector3i(1, 0, 0));
  BrainsOf(zombie).StartAttack(Body(play));
  const float health = play.Player().PlayerStats()->Health();
  // The blow has begun here but has not yet landed; the zombie must die just in between.
  play.TickUntil([&] { return BrainsOf(zombie).Attacking(); });
  zombie.ProduceImpact(1000, {1, 0, 0}, nullptr, DamageType::Player, &Body(play));
  // Longer than the blow would have needed, so one that outlives its zombie would show in the
  // player's health.
  play.Tick(40);
  EXPECT_EQ(play.Player().PlayerStats()->Health(), health);
}

TEST(CreaturesTest, OnlyInAHardWorldZombiesBreakDoors) {
  for (LevelDifficulty difficulty : {LevelDifficulty::Normal, LevelDifficulty::Hard}) {
    TestPlay play;
    MakeNight(play);
    SetDifficulty(play, difficulty);
    const Vector3i cell = START + Vector3i(4, 0, 4), door = cell + Vector3i(0, 0, -1);
    // A stone cube of 3 by 3 by 3, hollowed to a cell two blocks high, with an opening of the same
    // height for the door.
    play.Fill(cell + Vector3i(-1, 0, -1), cell + Vector3i(1, 2, 1), BlockData(ItemId::Stone, 0));
    play.Fill(cell, cell + Vector3i(0, 1, 0), BlockDatas::AirBlock);
    play.Fill(door, door + Vector3i(0, 1, 0), BlockDatas::AirBlock);
    play.Give(ItemId::Wooden_door);
    play.Stand(door + Vector3i(0, 0, -2));
    // The player sets the door himself from outside. He taps half a block below the middle of the
    // lower cell, which is the top of the ground there, and the assertion makes sure that a door
    // stands before the zombie is locked in.
    play.Tap(Vec3(door.x, door.y - 0.5f, door.z));
    ASSERT_EQ(play.Id(door), ItemId::Wooden_door);
    LivingCreature& zombie = Spawn(play, EntityId::Zombie, cell);
    for (int i = 0; i < 300; ++i) {
      // Turned anew in each tick, because its own plans would make it look elsewhere; this way it
      // keeps facing the door.
      zombie.SetLook(180);
      play.Tick();
    }
    // Two truths are compared: in the normal world the door must still stand, in the hard one it
    // must be gone.
    EXPECT_EQ(play.Id(door) == ItemId::Wooden_door, difficulty == LevelDifficulty::Normal);
  }
}

TEST(CreaturesTest, DayBurnsZombies) {
  TestPlay play;
  LivingCreature& zombie = Spawn(play, EntityId::Zombie, START + Vector3i(6, 0, 6));
  play.Services().VantorEvents()->SetTime(NOON);
  // First the burning, then the death, so that it is the fire that is seen to come before the end.
  play.TickUntil([&] { return zombie.InFire() == FireState::Burning; });
  play.TickUntil([&] { return zombie.IsDead(); });
}

// --- In the air and in water

TEST(CreaturesTest, OnlyTheFallUnderWayIsForgiven) {
  TestPlay play({.GameType = GameType::Creative});
  LivingCreature& cow = Spawn(play, EntityId::Cow, START + Vector3i(3, 0, 3));
  play.Tick(20);
  // Lifts the cow eight blocks, lets it drop and returns the health it has lost. Forgiveness comes
  // after four ticks, while it is still in the air; the other 40 are for the landing.
  auto fall = [&](bool isForgiven) {
    const float before = cow.CurHealth();
    cow.SetTransform(cow.Position() + Vec3(0, 8, 0));
    cow.MovementController()->UpdateInPlace();
    play.Tick(4);
    if (isForgiven) cow.DamageController().ResetDamageFromFalling();
    play.Tick(40);
    return before - cow.CurHealth();
  };
  EXPECT_EQ(fall(true), 0);
  // Given on the ground, it must not be saved up for the next fall, which has to hurt as usual.
  cow.DamageController().ResetDamageFromFalling();  // as if it had stood in between
  play.Tick(2);
  EXPECT_GT(fall(false), 3);
}

TEST(CreaturesTest, FliersStayUpAndFallWhenTheyDie) {
  struct Case {
    EntityId Id;
    // The least way it must make, added up over 600 ticks.
    float Way;     // blocks in 30 seconds
    bool MayLand;  // when it is tired
  };
  for (const Case& flight :
       {Case{EntityId::Bird, 50, true}, Case{EntityId::Eagle, 100, false}, Case{EntityId::Ghast, 35, false}}) {
    SCOPED_TRACE(KitloCore::ToString(flight.Id));
    TestPlay play({.GameType = GameType::Creative});
    LivingCreature& flier = Spawn(play, flight.Id, START + Vector3i(2, 14, 2));
    float way = 0, lowest = 100;
    int flying = 0;
    for (int i = 0; i < 600; ++i) {
      if (i % 40 == 0)
        play.Stand({flier.VoxelPosition().x + 6, START.y, flier.VoxelPosition().z});  // the player keeps it in view
      const Vec3 before = flier.Position();
      play.Tick();
      way += Engine::Length(flier.Position() - before);
      // The lowest point of the whole flight is kept, so a short dip to the ground is found as
      // well.
      lowest = std::min(lowest, flier.Position().y);
      flying += flier.InSoarState();
    }
    EXPECT_GT(way, flight.Way);
    EXPECT_GT(flying, 100);
    // A flier that may not land has to stay more than 6 blocks above the start, though it began 14
    // above it. For the bird only the way and the time in the air count.
    EXPECT_TRUE(flight.MayLand || lowest > float(START.y) + 6) << lowest;
    const EntityRef<LivingCreature> body(&flier);
    play.Aim(flier.Position());  // a dead one that nobody sees does not move
    play.Tick();
    const float height = flier.Position().y;
    // An animator made for the test, with just the three flags that it may need. The closure holds
    // a counted reference of its own, so the flier can ask for it later.
    const Engine::ObjectRef view = Engine::SceneObject::Create("View");
    const Engine::Ref<Engine::Animator> animator = view->Add<Engine::Animator>();
    animator->SetGraph(Engine::AnimatorGraph::Parse("bool IsRunning\nbool IsDead\nbool Fall"));
    flier.AnimatorUser().Init([animator] { return animator; });
    flier.ProduceImpact(1000, {1, 0, 0}, nullptr, DamageType::Player, &Body(play));
    // The bird may be sitting on the ground when it is killed, so only the others have to drop
    // three blocks.
    if (!flight.MayLand) play.TickUntil([&] { return flier.Position().y < height - 3; }, 20);
    // Either flag will do: the two values are added, and the sum is above 0 as soon as one is set.
    EXPECT_TRUE(animator->GetFloat(Engine::Param("IsDead")) + animator->GetFloat(Engine::Param("Fall")) > 0)
        << "it falls upright";
    play.TickUntil([&] { return !body.Get(); }, 100);
  }
}

TEST(CreaturesTest, AHenTramplesAFieldButNoSongbird) {
  for (const auto& [kind, tramples] : {std::pair(EntityId::Bird, false), {EntityId::Chicken, true}}) {
    SCOPED_TRACE(KitloCore::ToString(kind));
    TestPlay play;
    // The field is 11 by 11 and lies level with the ground. The animal starts four blocks above
    // the soil, so it comes down on it from a small height.
    const Vector3i soil = START + Vector3i(9, -1, 0), reach(5, 0, 5);
    play.Fill(soil - reach, soil + reach, BlockData(ItemId::Farmland, 7));
    const LivingCreature& animal = Spawn(play, kind, soil + Vector3i(0, 4, 0));
    play.TickUntil([&] { return animal.IsGrounded() && animal.VoxelPosition().y == START.y; });
    // The cell below the one it stands in is its landing place; only there is the soil compared.
    EXPECT_EQ(play.Id(animal.VoxelPosition() + Vector3i::Down), tramples ? ItemId::Dirt : ItemId::Farmland);
  }
}

TEST(CreaturesTest, AnEagleFliesSeveralRoundsAboveTheSameLand) {
  TestPlay play({.GameType = GameType::Creative});
  const LivingCreature& eagle = Spawn(play, EntityId::Eagle, START + Vector3i(2, 14, 2));
  // Ticks until the condition holds, for at most 200 ticks, and moves the player along under way
  // so that the eagle is in sight all the time.
  const auto fly = [&](const std::function<bool()>& isThere) {
    const auto watch = [&] {
      play.Stand(eagle.VoxelPosition() + Vector3i(6, 0, 0));  // it flies only where somebody sees it
      return isThere();
    };
    play.TickUntil(watch, 200);
  };
  int count = 0;
  // The condition is asked once in a while of flying and counts itself, which lets the eagle
  // settle into its round before the place is noted.
  fly([&] { return ++count > 130; });
  const Vec3 place = eagle.Position();
  for (const ItemId grass : {ItemId::Dirt, ItemId::Grass_Block}) {  // grass withers and grows again
    // It has to be more than 10 blocks away first; otherwise the return to within 4 would hold at
    // once, without a round. The ground below it is changed in between, and that must not make it
    // leave its course.
    fly([&] { return Engine::Length(eagle.Position() - place) > 10; });
    play.Set({eagle.VoxelPosition().x, TestPlay::GROUND, eagle.VoxelPosition().z}, grass);
    fly([&] { return Engine::Length(eagle.Position() - place) < 4; });
  }
}

TEST(CreaturesTest, AGhastInACaveDoesNotPressAgainstItsWalls) {
  TestPlay play({.GameType = GameType::Creative});
  // A stone box of 17 by 9 by 17, hollowed to 15 by 7 by 15, with the ghast in the middle.
  play.Fill(START + Vector3i(-8, 0, -8), START + Vector3i(8, 8, 8), BlockData(ItemId::Stone, 0));
  play.Fill(START + Vector3i(-7, 1, -7), START + Vector3i(7, 7, 7), BlockData());
  const LivingCreature& ghast = Spawn(play, EntityId::Ghast, START + Vector3i(0, 4, 0));
  int still = 0;
  for (int i = 0; i < 1200; ++i) {
    const Vec3 before = ghast.Position();
    play.Tick();
    still += Engine::Length(ghast.Position() - before) < 0.01f;
  }
  // It may hang still for less than an eighth of the 1200 ticks; one that pushes against a wall
  // would exceed that.
  EXPECT_LT(still, 150);
}

TEST(CreaturesTest, ABirdFliesAsFarInEachDirection) {
  TestPlay play({.GameType = GameType::Creative});
  LivingCreature& bird = Spawn(play, EntityId::Bird, START + Vector3i(20, 0, 20));
  for (int i = 0; i < 4; ++i) {
    SCOPED_TRACE(i);
    bird.SetTransform(ToV3(START));
    bird.SetLook(float(i) * 90);
    // Full energy in each round, so that tiredness from the one before cannot change the plan.
    BrainsOf(bird).SetMaxEnergy();
    BrainsOf(bird).PlanAction();
    play.Tick();
    const Vector3i way = BrainsOf(bird).ActiveAction()->Path.FinalPosition() - START;
    // The larger of the two distances along the axes is compared, without the height: an end at x
    // 3, z -1 counts as 3. It must be the same for all four looks.
    EXPECT_EQ(std::max(std::abs(way.x), std::abs(way.z)), 3);
  }
}

TEST(CreaturesTest, ABirdThatIsStruckFromBelowFleesSideways) {
  TestPlay play;
  play.Stand(START);
  // A ceiling two blocks above the bird: the blow pushes it up, but there is no room to flee that
  // way.
  play.Fill(START + Vector3i(0, 6, -4), START + Vector3i(12, 6, 4), BlockData(ItemId::Stone, 0));
  LivingCreature& bird = Spawn(play, EntityId::Bird, START + Vector3i(1, 4, 0));
  // Cells reach half a block to each side of their middle, so at 1.4 the bird is just before the
  // border at 1.5 and a small push takes it across.
  bird.SetTransform(ToV3(START) + Vec3(1.4f, 4, 0));
  BrainsOf(bird).SetMaxEnergy();
  bird.ProduceImpact(1, {0, 1, 0}, nullptr, DamageType::Player, &Body(play));
  bird.OnUpdate();  // it is in the next block before its next thought
  const auto isFleeing = [&] { return BrainsOf(bird).Active<RunAwayBirdCreatureAction>() != nullptr; };
  // The flight must still go on after ten ticks, though it began from another block than the one
  // the bird is in now.
  play.Tick(10);
  ASSERT_TRUE(isFleeing());
  play.TickUntil([&] { return !isFleeing(); }, 30);
  EXPECT_GT(bird.Position().x, float(START.x) + 7);
}

TEST(CreaturesTest, WhoIsFarOutInALakeComesAshore) {
  TestPlay play;
  const Vector3i middle = START + Vector3i(0, -1, 0), reach(20, 0, 20);
  // The lake is 41 by 41 blocks and three deep. Its surface layer is level with the ground around
  // it, so a swimmer can step out at the edge.
  play.Fill(middle - reach + Vector3i(0, -2, 0), middle + reach, BlockData(ItemId::Flowing_Water, 0));
  play.Stand(middle + Vector3i(22, 1, 0));
  for (const EntityId kind : {EntityId::Cow, EntityId::Zombie, EntityId::Wolf}) {
    SCOPED_TRACE(ToString(kind));
    const LivingCreature& swimmer = Spawn(play, kind, middle);
    play.TickUntil([&] { return swimmer.IsGrounded() && !swimmer.InLiquid(); }, 1200);
  }
  std::vector<const LivingCreature*> villagers;  // none of them may turn back on his way
  // Sixteen in a grid of 4 by 4, three blocks apart: number 5 gets -1 in both directions.
  for (int i = 0; i < 16; ++i)
    villagers.push_back(&Spawn(play, EntityId::Farmer, middle + Vector3i(i % 4 * 3 - 4, 0, i / 4 * 3 - 4)));
  const auto areAshore = [&] {
    // Whoever has arrived is struck off for good, so it does not matter if he goes back into the
    // water while others are still swimming.
    std::erase_if(villagers, [](const LivingCreature* one) { return one->IsGrounded() && !one->InLiquid(); });
    return villagers.empty();
  };
  play.TickUntil(areAshore, 800);
}

TEST(CreaturesTest, WhoSwimsBetweenSteepShoresFindsTheLowOne) {
  TestPlay play({.GameType = GameType::Creative});
  const Vector3i middle = START + Vector3i::Down;
  // A channel through a block of stone: the banks along z rise two blocks above the water and
  // cannot be climbed from it. Only at the two ends in x does the water meet land of its own
  // height, so the swimmer has to go there even though the banks are nearer.
  play.Fill(middle + Vector3i(-9, 0, -8), middle + Vector3i(9, 2, 8), BlockData(ItemId::Stone, 0));
  play.Fill(middle + Vector3i(-9, -2, -4), middle + Vector3i(9, 0, 4), BlockData(ItemId::Flowing_Water, 0));
  play.Fill(middle + Vector3i(-9, 1, -4), middle + Vector3i(9, 2, 4), BlockData());
  play.Stand(middle + Vector3i(0, 3, 7));
  for (const EntityId kind : {EntityId::Horse, EntityId::Wolf}) {
    SCOPED_TRACE(ToString(kind));
    const LivingCreature& swimmer = Spawn(play, kind, middle);
    play.TickUntil([&] { return swimmer.IsGrounded() && !swimmer.InLiquid(); }, 4000);
  }
}

TEST(CreaturesTest, WhoChasesSomebodySwimsOnWhereALakeGetsDeeper) {
  TestPlay play;
  MakeNight(play);
  // Pairs of x and depth: one block deep at first, then a sudden drop to four, and from x 4 on a
  // slope up to the far shore.
  for (const auto& [x, depth] : {std::pair(-1, 1), {0, 1}, {1, 4}, {2, 4}, {3, 4}, {4, 3}, {5, 2}, {6, 1}})
    play.Fill(START + Vector3i(x, -depth, -8), START + Vector3i(x, -1, 8), BlockData(ItemId::Flowing_Water, 0));
  // The wall rises from the bottom to above the water and is open only at z below -2, so the
  // zombie has to swim around it where the water is deep.
  play.Fill(START + Vector3i(2, -4, -2), START + Vector3i(2, 2, 8),
            BlockData(ItemId::Stone, 0));  // a wall in the zombie's way
  play.Stand(START + Vector3i(8, 0, 0));
  LivingCreature& zombie = Spawn(play, EntityId::Zombie, START + Vector3i(-4, 0, 0));
  // The light blow makes the player its foe, with no need for it to find him first.
  zombie.ProduceImpact(1, {1, 0, 0}, nullptr, DamageType::Player, &Body(play));
  play.TickUntil([&] { return Distance(zombie, Body(play)) < 2; }, 400);
}

TEST(CreaturesTest, FishKeepToTheirWater) {
  TestPlay play({.GameType = GameType::Creative});
  // The pool is 7 by 7 and four deep, and the fish starts inside it, away from the edges.
  play.Fill(START + Vector3i(2, -4, 2), START + Vector3i(8, -1, 8), BlockData(ItemId::Flowing_Water, 0));
  LivingCreature& fish = Spawn(play, EntityId::PeacefulFish, START + Vector3i(5, -2, 5));
  float way = 0;
  Vec3 before = fish.Position();
  for (int i = 0; i < 600; ++i) {
    play.Tick();
    way += Engine::Length(fish.Position() - before);
    before = fish.Position();
  }
  // It has to have moved, or a fish that lies still would pass the two checks that follow.
  EXPECT_GT(way, 10);
  EXPECT_TRUE(fish.InWater());
  EXPECT_FALSE(fish.IsDead());
}

}  // namespace
}  // namespace Qel::Quarvo
