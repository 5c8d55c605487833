// Blows and shots reach whom the player sees, and nobody else.
#include <gtest/gtest.h>

#include "engine/frame/Application.h"
#include "engine/platform/RawEvent.h"
#include "engine/platform/Screen.h"
#include "engine/platform/Window.h"
#include "entities/LivingCreature.h"
#include "entities/projectiles/ProjectileHelper.h"
#include "entities/species/farm/Pig.h"
#include "entities/vehicles/IVehicle.h"
#include "entities/views/EntityGo.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CamType.h"
#include "items/ItemSet.h"
#include "player/ClientPlayerController.h"
#include "shell/IVantorEvents.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/TestGame.h"
#include "tests/support/game/RoughHand.h"
#include "tests/support/game/TestPlay.h"
#include "world/SurroundingBlock.h"

namespace Qel::Quarvo {
namespace {

using Engine::Vec3;

constexpr Vector3i START = TestPlay::START;

// The sides become floats before they are halved, so a side of 5 pixels gives 2.5 and not 2. Blows
// are struck here after Aim has brought the target into view.
Engine::Vec2 Middle() {
  const Engine::PixelSize size = Engine::Screen::Size();
  return {float(size.Width) / 2, float(size.Height) / 2};
}

// For living creatures only: a boat would fail the cast and throw, so the saddle test spawns its
// mounts through play.Spawn.
LivingCreature& Spawn(TestPlay& play, EntityId id, Vector3i place, size_t words = 0) {
  auto* creature = dynamic_cast<LivingCreature*>(play.Spawn(id, place, std::vector<int32_t>(words)));
  if (!creature) throw std::runtime_error("The creature was refused");
  return *creature;
}

// Whom the shot stops at that leaves the player's eyes for that point.
Entity* Shoot(TestPlay& play, Vec3 point) {
  // The arrow starts at the eyes and not at the camera, which in other views stands elsewhere.
  const Vec3 eyes = dynamic_cast<ClientPlayerController&>(play.Player()).Eyes();
  const Vec3 way = Engine::Normalize(point - eyes);
  const auto arrow = ProjectileHelper::GetProjectile(*ItemSet::GetItemClone(ItemId::Arrow, 0), DimensionType::Upper,
                                                     eyes, play.Services());
  Entity* met = nullptr;
  // The handler fills met while the ticks below run. It stays null if the flight ends without an
  // entity or has not ended after five ticks.
  const auto hit = arrow->OnFlyFinish.Subscribe(
      std::function<void(bool, Entity*, Vector3i)>([&](bool, Entity* entity, Vector3i) { met = entity; }));
  // From the saddle the mount is handed to Shoot together with the shooter, as the arrow starts
  // right above it.
  IVehicle* vehicle = play.Player().PlayerMob()->Vehicle();
  arrow->Shoot(60, Engine::ToEuler(Engine::LookRotation(way)), way, false, play.Player().PlayerMob(),
               vehicle ? &vehicle->Entity() : nullptr, true, true, 0, true);
  play.Tick(5);
  return met;
}

TEST(BlowsTest, TheDeadShieldNobodyBehindThem) {
  for (const bool isShot : {false, true})
    for (const bool isDead : {false, true}) {
      SCOPED_TRACE(isShot ? "a shot" : "a blow");
      TestPlay play;
      play.Stand(START);
      LivingCreature& first = Spawn(play, EntityId::Zombie, START + Vector3i(0, 0, 2));
      LivingCreature& next = Spawn(play, EntityId::Zombie, START + Vector3i(0, 0, 3));
      // The aim at the farther zombie passes through the nearer one. That one has to take the hit
      // while it lives and let it through when dead.
      play.Aim(next.RealBoundBox().Center());
      if (isDead) first.ProduceImpact(1000, {0, 0, 1}, nullptr, DamageType::Player, play.Player().PlayerMob());
      // Makes sure that the impact of 1000 has killed, or that nothing has happened yet, before
      // the result is read.
      ASSERT_EQ(first.IsDead(), isDead);
      LivingCreature& met = isDead ? next : first;
      if (isShot) {
        EXPECT_EQ(Shoot(play, next.RealBoundBox().Center()), &met);
      } else {
        EXPECT_TRUE(play.Player().TryAttack(Middle()));
        EXPECT_LT(met.CurHealth(), met.MaxHealth());
      }
    }
}

TEST(BlowsTest, SeenFromBehindHeStrikesWhoeverIsAhead) {
  TestPlay play;
  play.Stand(START);
  play.Services().GameSettings()->SetCamType(int(CamType::TPC));
  LivingCreature& foe = Spawn(play, EntityId::Zombie, START + Vector3i(0, 0, 2));
  // The elephant stands on the side from which the camera looks, so a search that began at the
  // camera could find it before the foe.
  LivingCreature& pet = Spawn(play, EntityId::Elephant, START - Vector3i(0, 0, 3), 4);
  play.Aim(foe.RealBoundBox().Center());
  float distance = 0;
  EXPECT_EQ(play.Player().CheckHitTarget(Middle(), distance), &foe);
  EXPECT_TRUE(play.Player().TryAttack(Middle()));
  EXPECT_LT(foe.CurHealth(), foe.MaxHealth());
  EXPECT_EQ(pet.CurHealth(), pet.MaxHealth());
  foe.Dispose();
  play.Tick();
  EXPECT_EQ(play.Player().CheckHitTarget(Middle(), distance), nullptr) << "nobody is ahead";
  // Asking for the pet by name must not find it either, since it is behind him.
  EXPECT_EQ(play.Player().CheckHitTarget(Middle(), distance, -1, &pet), nullptr);
}

// In a creative world a click breaks the block that it meets.
TEST(BlowsTest, ABlowTooManyBreaksNothing) {
  for (const bool hasGate : {false, true}) {
    SCOPED_TRACE(hasGate ? "through an open gate" : "in the open");
    const Vector3i wall = START + Vector3i(0, 0, 4);
    TestPlay play({.GameType = KitloCore::GameType::Creative, .HasWindow = true});
    play.Stand(START);
    play.Fill(wall - Vector3i(2, 0, 0), wall + Vector3i(2, 2, 0), BlockData(ItemId::Stone, 0));
    const BlockData gate = BlockData(ItemId::Oak_fence_gate, 0).WithWidth(1).WithAdditional(1);
    if (hasGate) play.Set(START + Vector3i(0, 0, 2), gate);
    LivingCreature& cow = Spawn(play, EntityId::Cow, START + Vector3i(0, 0, hasGate ? 3 : 2));
    // One blow kills the cow. The next click meets a body, with the wall and perhaps the gate in
    // the same line.
    cow.SetCurHealth(1);
    // Holds the button for the given ticks and then lets seven more go by, so two clicks are
    // clearly apart.
    const auto click = [&](int ticks) {
      const auto send = [&](Engine::RawEvent::Kind what) {
        play.Game().App().Window()->Received.Raise({.What = what, .Code = 0, .Position = Middle()});
      };
      send(Engine::RawEvent::Kind::PointerDown);
      play.Tick(ticks);
      send(Engine::RawEvent::Kind::PointerUp);
      play.Tick(7);
    };
    // Looks at all fifteen blocks of the wall, five wide and three high, and at the gate if there
    // is one. The gate must keep its whole state, so shutting it counts as a change, too.
    const auto isWhole = [&] {
      for (int x = -2; x <= 2; ++x)
        for (int y = 0; y <= 2; ++y)
          if (play.Id(wall + Vector3i(x, y, 0)) != ItemId::Stone) return false;
      return !hasGate || play.At(START + Vector3i(0, 0, 2)) == gate;
    };
    play.Aim(cow.RealBoundBox().Center() + Vec3(0, hasGate ? 0.0f : 0.6f, 0));
    for (const char* blow : {"the last one that counts", "one more"}) {
      click(2);
      EXPECT_TRUE(cow.IsDead());
      EXPECT_TRUE(isWhole()) << blow;
    }
    // Held for nine ticks instead of two, the same click is no longer a stray blow and has to
    // break something.
    click(9);
    EXPECT_FALSE(isWhole()) << "he holds the button, and means the block";
  }
}

// He has seen it die, and its body still lies before the chest.
TEST(BlowsTest, ATapSoonOpensTheChestBehindTheDead) {
  const Vector3i chest = START + Vector3i(0, 1, 3);
  TestPlay play;
  play.EndTasks();
  play.Stand(START);
  play.Set(chest, ItemId::Chest);
  LivingCreature& foe = Spawn(play, EntityId::Zombie, START + Vector3i(0, 0, 2));
  foe.SetCurHealth(0.1f);
  play.Tap(foe.RealBoundBox().Center());
  // The rounds build on each other: five ticks after the kill a tap at the chest does nothing, and
  // after ten more it opens the chest.
  for (const bool isOpened : {false, true}) {
    play.Tick(isOpened ? 10 : 5);
    // The body must still be there in both rounds, or the tap would merely reach a chest with
    // nothing before it.
    ASSERT_TRUE(foe.IsDead() && foe.View());
    play.Tap(chest);
    EXPECT_EQ(play.HasShown(PanelType::ChestPanel), isOpened);
  }
}

// Whoever has taken another thing in hand means the place behind the dead.
TEST(BlowsTest, AnotherThingInHandIsMeantForTheBlock) {
  const Vector3i wall = START + Vector3i(0, 0, 3), before = wall - Vector3i(0, 0, 1);
  for (const bool changes : {false, true}) {
    TestPlay play;
    play.EndTasks();
    play.Stand(START);
    play.Fill(wall, wall + Vector3i::Up, BlockData(ItemId::Stone, 0));
    play.Give(ItemId::Torch, 2);
    // With the sword given last, the kill is made with it, and the torch given afterwards is
    // another thing in hand. Without the sword he holds torches all along, and the tap three ticks
    // later must place none.
    if (changes) play.Give(ItemId::Iron_Sword);
    LivingCreature& foe = Spawn(play, EntityId::Zombie, START + Vector3i(0, 0, 1));
    foe.SetCurHealth(0.1f);
    play.Tap(foe.RealBoundBox().Center());
    ASSERT_TRUE(foe.IsDead() && foe.View());
    play.Give(ItemId::Torch);
    play.Tick(3);
    // Touches the side of the upper wall block that faces him, a little below its middle. A torch
    // placed there stands in the free cell before the wall.
    play.Tap(ToV3(wall + Vector3i::Up) - Vec3(0, 0.2f, 0.5f));
    EXPECT_EQ(play.Id(before + Vector3i::Up) == ItemId::Torch, changes);
  }
}

// By the hand that people have. What lets bodies pass lets blows pass.
TEST(BlowsTest, ReachWhomHeSeesInAnOpenDoorwayOrGate) {
  using enum ItemId;
  struct Case {
    const char* Name;
    ItemId Leaf;
    bool IsOpen;
    EntityId Id;
    int Behind;  // blocks from the leaf to the creature
    // Bounds for the number of blows that hurt. At least 36 of 40 leaves room for four misses of
    // the rough hand; 0 and 0 means that a shut leaf lets nothing through.
    int Least, Most;
  };
  constexpr int BLOWS = 40;
  constexpr Case CASES[] = {{"a zombie in the doorway", Wooden_door, true, EntityId::Zombie, 0, 36, BLOWS},
                            {"a zombie behind the open door", Wooden_door, true, EntityId::Zombie, 1, 36, BLOWS},
                            {"a zombie behind the shut door", Wooden_door, false, EntityId::Zombie, 1, 0, 0},
                            {"a cow behind the open gate", Oak_fence_gate, true, EntityId::Cow, 1, 36, BLOWS},
                            {"a cow behind the shut gate", Oak_fence_gate, false, EntityId::Cow, 1, 0, 0}};
  const Vector3i door = START + Vector3i(0, 0, 2);
  for (const Case& c : CASES) {
    SCOPED_TRACE(c.Name);
    TestPlay play;
    play.EndTasks();
    play.Stand(START);
    // A wall seven wide and two high with one opening, so that no blow can go round the leaf.
    play.Fill(door - Vector3i(3, 0, 0), door + Vector3i(3, 1, 0), BlockData(Stone, 0));
    play.Fill(door, door + Vector3i::Up, BlockData());
    play.Give(c.Leaf);
    // The player sets the leaf himself by a tap at the floor of the opening, so it gets its
    // direction as in play. A second tap opens it where the case asks for that.
    play.Tap(ToV3(door) - Vec3(0, 0.5f, 0));
    play.Give(Stick);
    if (c.IsOpen) play.Tap(door);
    const BlockData leaf = play.At(door);
    LivingCreature& other = Spawn(play, c.Id, door + Vector3i(0, 0, c.Behind));
    const Vec3 place = other.Position();
    RoughHand hand(play, 1);
    int hurts = 0;
    for (int i = 0; i < BLOWS; ++i) {
      // He moves up by as much as the creature stands behind the leaf, so it is two blocks away in
      // all cases: 2 - 0 or 3 - 1.
      play.Stand(START + Vector3i(0, 0, c.Behind));
      play.Tick(12);  // until he can strike again
      // The creature may have walked or been pushed since the last blow. Its view is moved along
      // at once, so that what is drawn and what is struck are in the same place.
      other.SetPosition(place);
      other.View()->JumpToPosition();
      play.Aim(hand.Beside(other.RealBoundBox().Center()));
      // Full health before each blow makes a single hurt visible and keeps the creature alive
      // through all forty.
      other.SetCurHealth(other.MaxHealth());
      play.Player().TryAttack(Middle());
      hurts += other.CurHealth() < other.MaxHealth();
    }
    EXPECT_GE(hurts, c.Least);
    EXPECT_LE(hurts, c.Most);
    // The doors are done here. For the gates, open or shut, a tap has to turn the leaf and spare
    // the cow behind it.
    if (c.Id != EntityId::Cow) continue;
    play.Tick(12);
    const float health = other.CurHealth();
    play.Tap(door);
    EXPECT_EQ(other.CurHealth(), health) << "a finger means the gate";
    EXPECT_NE(play.At(door), leaf);
  }
}

// A finger has one press for blows and doors.
TEST(BlowsTest, AFingerShutsTheLeafThatItTouchesAndStrikesTheFoeBesideIt) {
  using enum ItemId;
  const BlockData door = BlockData(Wooden_door, 4).WithWidth(6), gate = BlockData(Oak_fence_gate, 0).WithAdditional(1);
  const Vector3i place = START + Vector3i(0, 0, 2);
  // The touched point comes from the leaf as it is drawn: the middle of its edge that is nearest
  // to the player.
  const Engine::Bounds leaf = SurroundingBlock(place, door, false, false).DrawnLeaf();
  const Vec3 edge(leaf.Center().x, leaf.Center().y, leaf.Min.z);
  // One block towards the side on which the leaf hangs: 1 if its middle lies at a greater x than
  // the block's, otherwise -1. He stands there when he means the leaf.
  const Vector3i aside(leaf.Center().x > float(place.x) ? 1 : -1, 0, 0);
  struct Case {
    const char* Name;
    BlockData Open;
    Vec3 Touched;
    int Behind;
    bool IsBlow;
  };
  const Case cases[] = {{"the edge of the leaf, before a zombie in the doorway", door, edge, 0, false},
                        {"a zombie in the doorway", door, ToV3(place) + Vec3(0, 0.3f, 0), 0, true},
                        {"a zombie behind the open gate", gate, ToV3(place) + Vec3(0, 0.2f, 1), 1, true}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.Name);
    TestPlay play;
    play.EndTasks();
    play.Services().VantorEvents()->SetTime(16'000);  // by day it burns
    play.Set(place, c.Open);
    // A door fills two blocks and needs its upper half, a gate only one.
    if (c.Open == door) play.Set(place + Vector3i::Up, BlockData(Wooden_door, 5).WithWidth(6));
    LivingCreature& zombie = Spawn(play, EntityId::Zombie, place + Vector3i(0, 0, c.Behind));
    // Compared after the tap, which is why no other harm, such as burning, may lower it in
    // between.
    const float health = zombie.CurHealth();
    play.Stand(START + (c.IsBlow ? Vector3i() : aside));
    play.Tap(c.Touched);
    // One tap does one of the two things: either the zombie is hurt and the leaf stays as it was,
    // or the leaf changes and the zombie keeps its health.
    EXPECT_EQ(zombie.CurHealth() < health, c.IsBlow);
    EXPECT_EQ(play.At(place) == c.Open, c.IsBlow);
  }
}

TEST(BlowsTest, FromTheSaddleTheyReachWhomHeSees) {
  struct Mount {
    EntityId Id;
    std::vector<int32_t> Words;
  };
  for (const Mount& kind : {Mount{EntityId::Horse, {1, 100, 0, 0}},
                            {EntityId::Elephant, {1, 100, 0, 0}},
                            {EntityId::Pig, {Pig::Saddled}},
                            {EntityId::Boat, {}}}) {
    SCOPED_TRACE(ToString(kind.Id));
    TestPlay play;
    play.Stand(START);
    Entity* mount = play.Spawn(kind.Id, START + Vector3i(0, 0, 1), kind.Words);
    ASSERT_TRUE(mount);
    // Animals get him as their owner before he mounts. A boat fails the cast and is boarded
    // without one.
    if (auto* animal = dynamic_cast<LivingCreature*>(mount)) animal->OwnerId = play.Player().PlayerOfflineId();
    mount->DoUsableAction(nullptr, &play.Player());
    play.Tick(20);
    ASSERT_TRUE(play.Player().PlayerMob()->Vehicle());
    // Twenty places, five across and four deep, counted from where the mount is now, as it may
    // have moved.
    for (int x = -2; x <= 2; ++x)
      for (int z = 1; z <= 4; ++z) {
        SCOPED_TRACE(std::to_string(x) + " " + std::to_string(z));
        LivingCreature& foe = Spawn(play, EntityId::Zombie, ToV3i(mount->Position()) + Vector3i(x, 0, z));
        play.Aim(foe.RealBoundBox().Center());
        float distance = 0;
        // How far he reaches from each mount is not laid down here. The blow has to agree with
        // what CheckHitTarget says for the same aim, and must hurt exactly when it does.
        const bool isInReach = play.Player().CheckHitTarget(Middle(), distance, -1, &foe);
        EXPECT_EQ(play.Player().TryAttack(Middle()), isInReach);
        EXPECT_EQ(foe.CurHealth() < foe.MaxHealth(), isInReach);
        // The shot must arrive from all twenty places, within reach of a blow or not, without
        // stopping at the mount.
        EXPECT_EQ(Shoot(play, foe.RealBoundBox().Center()), &foe);
        // Clears the place for the next foe, so that no earlier one stands in the way. The ticks
        // let him strike again.
        foe.Dispose();
        play.Tick(12);
      }
    play.Aim(mount->RealBoundBox().Center());
    EXPECT_FALSE(play.Player().TryAttack(Middle())) << "nobody is behind it";
    // Covers the whole round as well: none of the blows and shots before may have harmed the
    // mount.
    EXPECT_EQ(dynamic_cast<DamageableEntity&>(*mount).CurHealth(), dynamic_cast<DamageableEntity&>(*mount).MaxHealth());
  }
}

}  // namespace
}  // namespace Qel::Quarvo
