// Carts, boats and armour stands.
#include <gtest/gtest.h>

#include "engine/gfx/BodyRenderer.h"
#include "engine/scene/SceneObject.h"
#include "entities/drops/DropableItem.h"
#include "entities/species/farm/Pig.h"
#include "entities/species/tame/Horse.h"
#include "entities/species/tame/Tameable.h"
#include "entities/vehicles/ArmorStand.h"
#include "entities/vehicles/Boat.h"
#include "entities/vehicles/CartsWithLoad.h"
#include "entities/views/EntityGo.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/VectorExtension.h"
#include "input/body/PlayerMob.h"
#include "mechanics/containers/Chest.h"
#include "native/BlockDatas.h"
#include "player/life/PlayerTeleportationController.h"
#include "player/stats/IArmor.h"
#include "player/stats/IPlayerStats.h"
#include "shell/GameData.h"
#include "shell/UIElement.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IControllable.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/records/EntityData.h"
#include "tests/support/game/TestPlay.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"
#include "world/SharedGame.h"

namespace Qel::Quarvo {
namespace {

// Height of the first free block above the ground, where rails lie and bodies stand.
constexpr int ON_GROUND = TestPlay::GROUND + 1;
// Shapes are sets of sides, one bit for each: 10 is 8 + 2, 5 is 4 + 1, and 12 is 8 + 4. The curve
// thus shares the bit of the South with the first and that of the East with the second, and joins
// them.
constexpr uint8_t NORTH_SOUTH = 10, EAST_WEST = 5, SOUTH_EAST = 12;

BlockData Rail(ItemId id, uint8_t shape) { return BlockData(id, 0).WithAdditional(shape); }

// Gives null both when nothing was spawned and when it is of another type, which is why the tests
// assert the result before they use it.
template <class T>
T* Make(TestPlay& play, EntityId id, Vector3i place) {
  return dynamic_cast<T*>(play.Spawn(id, place));
}

// Counts things and not heaps: one drop with a stack of 3 adds 3.
int Dropped(TestPlay& play, ItemId id) {
  int count = 0;
  for (const auto& item : play.Services().DropManager()->Items())
    if (item->ItemId == id) count += item->StackCount();
  return count;
}

// A track to the North that turns to the East at its end.
void LayTrack(TestPlay& play, Vector3i from, int length, ItemId id = ItemId::Rail, bool isPowered = false) {
  // The straight part has length rails, the curve comes after them and seven more lead to the
  // East. From (6, 4) with length 6 the curve lies at z = 10 and the track ends at x = 13.
  for (int i = 0; i < length; ++i) {
    // The redstone replaces the ground under the rail and is there before the rail is laid. The
    // curve and what follows it stay plain rails without power, whatever id was asked for.
    if (isPowered) play.Set(from + Vector3i(0, -1, i), ItemId::Block_of_Redstone);
    play.Set(from + Vector3i(0, 0, i), Rail(id, NORTH_SOUTH));
  }
  play.Set(from + Vector3i(0, 0, length), Rail(ItemId::Rail, SOUTH_EAST));
  for (int i = 1; i < 8; ++i) play.Set(from + Vector3i(i, 0, length), Rail(ItemId::Rail, EAST_WEST));
}

TEST(Carts, ARiderDrivesAlongTheTrackAndAroundItsCurve) {
  TestPlay play;
  const Vector3i start(6, ON_GROUND, 4);
  LayTrack(play, start, 6);
  Cart* cart = Make<Cart>(play, EntityId::Cart, start);
  ASSERT_TRUE(cart);
  play.Stand(start + Vector3i(1, 0, 0));
  // The same action boards and leaves: the call at the end of the test gets him off again.
  cart->DoUsableAction(nullptr, &play.Player());
  ASSERT_TRUE(cart->HasPlayerDriver());
  cart->Jump();  // he holds the key
  // x can pass 9 only beyond the curve, so the check of z after it proves that the cart has turned
  // and runs on the eastern part at z = 10.
  play.TickUntil([&] { return cart->CartPosition().x > float(start.x) + 3; }, 200);
  EXPECT_NEAR(cart->CartPosition().z, start.z + 6, 0.1f);
  play.Tick(2);
  EXPECT_LT(Engine::Length(play.Player().TrPosition() - cart->Position()), 1.5f);
  // He looks back to the South while the cart runs East. His body has to stay in line with the
  // cart, within one degree.
  play.Aim(play.Player().TrPosition() + Engine::Vec3(0, 1, -5));
  const EntityGo& body = *play.Player().PlayerMob()->View();
  EXPECT_LT(Engine::AngleBetween(body.Rotation(), cart->View()->Rotation()), 1) << "only his head turns";
  cart->JumpRelease();
  cart->DoUsableAction(nullptr, &play.Player());
  EXPECT_FALSE(play.Player().PlayerMob()->Vehicle());
}

// Two blocks high is enough for everybody on foot.
TEST(Carts, TheirRidersDuckInLowTunnels) {
  TestPlay play;
  const Vector3i start(6, ON_GROUND, 4);
  LayTrack(play, start, 6);
  // Leaves two free blocks, the one of the rail and the one above it, over the whole straight
  // part.
  play.Fill(start + Vector3i(0, 2, 0), start + Vector3i(0, 3, 5), BlockData(ItemId::Stone, 0));
  Cart* cart = Make<Cart>(play, EntityId::Cart, start);
  ASSERT_TRUE(cart);
  cart->DoUsableAction(nullptr, &play.Player());
  ASSERT_TRUE(cart->HasPlayerDriver());
  // Long enough for damage to show if his head were inside the stone.
  play.Tick(30);
  EXPECT_EQ(play.Player().PlayerStats()->Health(), 20) << "he has air";
  // The underside of the ceiling is at ON_GROUND + 1.5, because blocks reach half a unit to each
  // side of their centre. The limit of 1.4 keeps the camera clear of it.
  EXPECT_LT(play.Player().Head()->Pose.Position().y, float(ON_GROUND) + 1.4f) << "he looks into the ceiling";
}

TEST(Carts, TakeCreaturesAboardWhileTheyRoll) {
  // Rolls gives the cart a push, IsRidden puts the player on the creature beforehand, and IsAboard
  // is what must come of it.
  struct Case {
    const char* Name;
    EntityId Kind;
    bool Rolls, IsRidden, IsAboard;
  };
  constexpr Case CASES[] = {{"a dog beside a cart that waits", EntityId::Wolf, false, false, false},
                            {"a dog before a rolling cart", EntityId::Wolf, true, false, true},
                            {"a horse before a rolling cart", EntityId::Horse, true, false, true},
                            {"a horse that is ridden", EntityId::Horse, true, true, false}};
  for (const Case& c : CASES) {
    SCOPED_TRACE(c.Name);
    TestPlay play;
    const Vector3i start(6, ON_GROUND, 4);
    LayTrack(play, start, 6);
    // He stands away from the rails, so that he is not in the way of the cart.
    play.Stand({12, ON_GROUND, 4});
    Cart* cart = Make<Cart>(play, EntityId::Cart, start);
    auto* creature = Make<LivingCreature>(play, c.Kind, start + Vector3i(0, 0, 1));
    ASSERT_TRUE(cart && creature);
    if (c.IsRidden) {
      // The horse has to be his before he uses it, otherwise the assertion below would not find
      // him on its back.
      creature->OwnerId = play.Player().PlayerOfflineId();
      creature->DoUsableAction(nullptr, &play.Player());
      ASSERT_TRUE(play.Player().PlayerMob()->Vehicle());
    }
    bool isAboard = false;
    for (int i = 0; i < 30; ++i) {
      if (c.Rolls && i == 0) cart->Move({0, 1});
      play.Tick();
      // Gathers over the ticks, so a creature counts as taken even if it were to leave again
      // before the end.
      isAboard |= creature->Vehicle() == cart;
    }
    EXPECT_EQ(isAboard, c.IsAboard);
    // The cart has one seat: it is offered to the player exactly when no creature has taken it.
    EXPECT_EQ(cart->GetUsableAction(nullptr, &play.Player()) == UIElement::UseVehicleBoard, !c.IsAboard);
  }
}

// A cart that its player has left in motion must not pick up what it runs into. It takes creatures
// again when it has slowed down and somebody pushes it anew.
TEST(Carts, TakeNobodyWhileTheyRollOnWithoutTheirPlayer) {
  TestPlay play;
  const Vector3i start(6, ON_GROUND, 0);
  // Fourteen straight rails give the cart room to be driven, to be left and still to roll.
  LayTrack(play, start, 14);
  Cart* cart = Make<Cart>(play, EntityId::Cart, start);
  ASSERT_TRUE(cart);
  cart->DoUsableAction(nullptr, &play.Player());
  ASSERT_TRUE(cart->HasPlayerDriver());
  cart->Jump();
  play.Tick(20);
  cart->DoUsableAction(nullptr, &play.Player());
  // Waits out the pause after getting off, so that a refusal below comes from the rolling alone
  // and not from this pause.
  play.Tick(IVehicle::BoardingPause);
  // The cart has moved on meanwhile, so the dog is set down at the block where it is now.
  auto* dog = Make<LivingCreature>(play, EntityId::Wolf, RoundToV3i(cart->CartPosition()));
  ASSERT_TRUE(dog);
  play.Tick(2);
  // Without this the next check could hold for the wrong reason: a cart at rest takes nobody
  // either.
  EXPECT_GT(Engine::Length(cart->Speed()), 1) << "it still rolls";
  EXPECT_FALSE(dog->Vehicle());

  play.TickUntil([&] { return Engine::Length(cart->Speed()) < 0.9f; });
  // The dog may have walked off and the cart has rolled on, so they are brought together again
  // before the push.
  dog->SetPosition(cart->Position());
  cart->Move({0, 1});  // somebody pushes it
  play.Tick(2);
  EXPECT_EQ(dog->Vehicle(), cart);
}

// Creatures move by themselves all the time, and their steps must not reach the cart as a driver's
// would.
TEST(Carts, OnlyPlayersDriveThem) {
  for (const EntityId kind : {EntityId::Farmer, EntityId::Cow, EntityId::Wolf}) {
    SCOPED_TRACE(int(kind));
    TestPlay play;
    const Vector3i start(6, ON_GROUND, 4);
    LayTrack(play, start, 8);
    Cart* cart = Make<Cart>(play, EntityId::Cart, start);
    auto* creature = Make<LivingCreature>(play, kind, start);
    ASSERT_TRUE(cart && creature);
    // Seated directly, since a waiting cart takes nobody up by itself.
    cart->AddCreature(*creature);
    // Fifteen seconds at twenty ticks each, time enough for a creature to want to walk.
    play.Tick(300);
    EXPECT_EQ(creature->Vehicle(), cart);
    EXPECT_LT(Engine::Length(cart->CartPosition() - ToV3(start)), 0.1f);
  }
}

// Who sat must sit again, and who merely stood in or near a cart must not be seated by loading.
// Each creature must also be there once, neither lost nor doubled.
TEST(Carts, CreaturesStillSitInThemAfterLoading) {
  struct Case {
    const char* Name;
    EntityId Kind;
    Vector3i Way;  // from the cart to where it stands
    bool IsSeated, IsLow;
  };
  constexpr Case CASES[] = {{"a villager in a cart", EntityId::Farmer, {}, true, false},
                            {"a villager in a low tunnel", EntityId::Farmer, {}, true, true},
                            {"a horse in a cart", EntityId::Horse, {}, true, false},
                            {"a hen that has come into an empty cart", EntityId::Chicken, {}, false, false},
                            {"a hen on the bank beside the rails", EntityId::Chicken, {1, 1, 0}, false, false}};
  for (const Case& c : CASES) {
    SCOPED_TRACE(c.Name);
    TestPlay play;
    const Vector3i start(6, ON_GROUND, 6);
    LayTrack(play, start, 4);
    // A block under the hen's feet, since her place is one higher than the rails and would
    // otherwise be in the air.
    if (c.Way.y > 0) play.Set(start + c.Way + Vector3i::Down, ItemId::Stone);
    if (c.IsLow) play.Fill(start + Vector3i(0, 2, 0), start + Vector3i(0, 3, 3), BlockData(ItemId::Stone, 0));
    Cart* cart = Make<Cart>(play, EntityId::Cart, start);
    auto* creature = Make<LivingCreature>(play, c.Kind, start + c.Way);
    ASSERT_TRUE(cart && creature);
    if (c.IsSeated) cart->AddCreature(*creature);
    if (c.IsSeated) play.Tick(5);  // it takes its seat
    // Leaves the world, then unloads and loads the land alone, then leaves the world again. The
    // third round saves what has itself been loaded, so a seat that survives just one loading is
    // found out.
    for (const bool isAway : {false, true, false}) {
      if (isAway)
        play.Unload(start), play.Load();
      else
        play.ComeBack();
      play.Tick(5);
      int found = 0;
      // Loading makes new objects, so the pointers from above are of no use any more and the
      // creature is looked up by its kind.
      for (Entity* entity : play.Services().EntityLifeCycleSystem()->GetEntities()) {
        if (entity->Id() != c.Kind) continue;
        ++found;
        EXPECT_EQ(static_cast<LivingCreature*>(entity)->Vehicle() != nullptr, c.IsSeated);
        // Matters most in the low tunnel: if it were put back standing and not seated, its head
        // would be in the stone.
        EXPECT_EQ(entity->IsInDanger(), false);
      }
      EXPECT_EQ(found, 1);
    }
  }
}

TEST(Carts, GetOutOfOneAnotherButNotThroughOneAnother) {
  TestPlay play;
  const Vector3i start(6, ON_GROUND, 2);
  LayTrack(play, start, 12);
  Cart* driven = Make<Cart>(play, EntityId::Cart, start);
  // Two carts in the same place, as may happen when one is set down on another. The driven one
  // must be able to get away from it.
  Cart* inside = Make<Cart>(play, EntityId::Cart, start);
  Cart* ahead = Make<Cart>(play, EntityId::Cart, start + Vector3i(0, 0, 4));
  ASSERT_TRUE(driven && inside && ahead);
  driven->DoUsableAction(nullptr, &play.Player());
  driven->Jump();
  // Looks at each tick and not just at the end, because a cart that slipped through for a moment
  // would be seen only then. The distance of 0.9 is about the length of a cart.
  for (int i = 0; i < 80; ++i) {
    play.Tick();
    EXPECT_GT(ahead->CartPosition().z, driven->CartPosition().z + 0.9f);
  }
  EXPECT_GT(driven->CartPosition().z, inside->CartPosition().z + 1);
  // It began at z = 6 and nobody drives it, so it can be beyond 7 only because the driven cart has
  // pushed it there.
  EXPECT_GT(ahead->CartPosition().z, float(start.z) + 5) << "it is pushed along";
}

TEST(Carts, WaitAtTheEndOfTheLandAndRollOn) {
  TestPlay play;
  // The land is unloaded from z = 16 on, six blocks ahead of the cart, while the track has been
  // laid across the border beforehand.
  const Vector3i start(6, ON_GROUND, 10), beyond(6, ON_GROUND, 16);
  play.Stand({8, ON_GROUND, 8});
  LayTrack(play, start, 20);
  Cart* cart = Make<Cart>(play, EntityId::Cart, start);
  ASSERT_TRUE(cart);
  play.Unload(beyond);
  cart->Move({0, 1});
  play.Tick(60);
  const float end = cart->CartPosition().z;
  // It must have set off and come to a stop between 11 and 16. If it ran on without land, there
  // would be no rails to hold it.
  EXPECT_GT(end, float(start.z) + 1);
  EXPECT_LT(end, float(beyond.z));
  play.Load();
  // Nobody pushes it a second time: the speed it had before the wait has to carry it past the
  // border.
  play.Tick(20);
  EXPECT_GT(cart->CartPosition().z, float(beyond.z));
}

TEST(Carts, RailsWithPowerCarryThemOnAndOthersStopThem) {
  for (const bool isPowered : {false, true}) {
    TestPlay play;
    const Vector3i start(6, ON_GROUND, 2);
    LayTrack(play, start, 10, ItemId::Powered_Rail, isPowered);
    // The rails need some ticks to take up the power before the cart is set on them.
    play.Tick(5);
    Cart* cart = Make<Cart>(play, EntityId::Cart, start);
    // Both rounds get the same push, so the power alone decides. With it the cart passes ten rails
    // and the curve, without it the cart stops within three blocks.
    cart->Push(1, {0, 0, 1});
    cart->Move({0, 1});
    play.Tick(40);
    if (isPowered)
      EXPECT_GT(cart->CartPosition().x, float(start.x) + 1);
    else
      EXPECT_LT(cart->CartPosition().z, float(start.z) + 3);
  }
}

TEST(Carts, ABrokenChestCartSpillsWhatItHolds) {
  TestPlay play;
  const Vector3i start(12, ON_GROUND, 4);
  LayTrack(play, start, 4);
  Cart* cart = Make<Cart>(play, EntityId::CartChest, start);
  // The record shares its backpack with the cart, so what is added here is in the cart itself and
  // is saved with it below.
  EntityData record = cart->GetEntityData();
  ASSERT_TRUE(record.Backpack);
  record.Backpack->Add(play.Give(ItemId::Diamond, 3), 3, false);
  play.ComeBack();
  // The cart from before the loading is gone, so it is taken from the list anew. The test then
  // also shows that its load was saved.
  const std::vector<Cart*>& carts = play.Services().EntityLifeCycleSystem()->GetCartEntities();
  ASSERT_EQ(carts.size(), 1u);
  carts.front()->ProduceImpact(100, {0, 0, 1}, nullptr, DamageType::Player, play.Player().PlayerMob());
  EXPECT_EQ(Dropped(play, ItemId::Diamond), 3);
  // The chest drops apart from what it held.
  EXPECT_EQ(Dropped(play, ItemId::Chest), 1);
  EXPECT_TRUE(play.Services().EntityLifeCycleSystem()->GetCartEntities().empty());
}

TEST(Carts, AComparatorStillReadsAChestCartAfterLoading) {
  TestPlay play;
  // The comparator lies to the East of the rail and faces West, towards it, so it reads the cart
  // that stands there.
  const Vector3i rail(12, ON_GROUND, 12), reader = rail + Vector3i::Right;
  play.Set(rail, Rail(ItemId::Detector_Rail, NORTH_SOUTH));
  play.Set(reader, BlockData(ItemId::Redstone_Comparator, 0).WithFace(Direction::West));
  const Cart* cart = Make<Cart>(play, EntityId::CartChest, rail);
  ASSERT_TRUE(cart);
  const EntityData record = cart->GetEntityData();
  // Fourteen full stacks, enough for a reading in the middle of the scale. An empty or a full
  // chest would not show a load that was saved in part.
  for (int slot = 0; slot < 14; ++slot) record.Backpack->Add(play.Give(ItemId::Stone, 64), 64, false);
  play.Tick(20);
  EXPECT_EQ(play.At(reader).RedstonePower(), 8);
  play.ComeBack();
  // The comparator gets the same time as before, so that it can read the cart again after the
  // loading.
  play.Tick(20);
  EXPECT_EQ(play.At(reader).RedstonePower(), 8);
}

// The cart stands on the last block of its column, and the diamond at x = 15.6 belongs to block 16
// in the next one. A hopper that searched its own column alone would miss it.
TEST(Carts, AHopperTakesWhatLiesOverTheBorderOfItsColumn) {
  TestPlay play;
  const Vector3i start(15, ON_GROUND, 8);
  // Far enough away that he does not pick the diamond up himself, which would look the same in the
  // count.
  play.Stand({2, ON_GROUND, 2});
  play.Set(start, Rail(ItemId::Rail, NORTH_SOUTH));
  ASSERT_TRUE(Make<Cart>(play, EntityId::CartHopper, start));
  const auto item = play.Services().DropManager()->Drop(DimensionType::Upper, {15.6f, float(ON_GROUND), 8},
                                                        play.Give(ItemId::Diamond), DropType::InstantPlace);
  ASSERT_TRUE(item);
  // Makes sure that the drop was not moved back over the border when it was placed.
  ASSERT_GT(item->ItemPosition.x, 15.5f);
  play.TickUntil([&] { return Dropped(play, ItemId::Diamond) == 0; }, 20);
}

TEST(Carts, TNTIsLitAndExplodesOnce) {
  TestPlay play;
  const Vector3i start(14, ON_GROUND, 14);
  play.Stand({2, ON_GROUND, 2});
  play.Set(start, Rail(ItemId::Rail, NORTH_SOUTH));
  Cart* cart = Make<Cart>(play, EntityId::CartTNT, start);
  ASSERT_TRUE(cart);
  play.Tick(5);
  play.Services().GameData()->IsPeer2PeerServer = true;
  cart->DoUsableAction(play.Give(ItemId::Flint_and_Steel), &play.Player());
  play.Services().GameData()->IsPeer2PeerServer = false;
  // The front word holds the fuse: -1 means that it does not burn, and it is above 0 while it
  // does.
  EXPECT_EQ(cart->AdditionalData.front(), -1) << "nobody lights it in a shared world";
  // The flint and steel is still in his hand, since the refused attempt has not taken it.
  cart->DoUsableAction(play.Player().ItemInHand(), &play.Player());
  play.TickUntil([&] { return play.Services().EntityLifeCycleSystem()->GetCartEntities().empty(); }, 100);
  // The block under the rail is gone, so the cart has exploded and not merely vanished.
  EXPECT_EQ(play.Id(start + Vector3i::Down), ItemId::Air);
  // Nor has it been broken like other carts, which would leave its load behind as a drop.
  EXPECT_EQ(Dropped(play, ItemId::TNT), 0);
}

TEST(Carts, TheBlastOfTNTIsTheDoingOfWhoeverSetTheCartDown) {
  TestPlay play;
  play.Stand({8, ON_GROUND, 8});
  play.Set({8, ON_GROUND, 11}, Rail(ItemId::Rail, NORTH_SOUTH));
  auto* cow = Make<LivingCreature>(play, EntityId::Cow, {8, ON_GROUND, 14});
  ASSERT_TRUE(cow);
  play.Give(ItemId::CartTNT);
  // Set down by a tap on the rail and not by Make, because the cart has to learn who placed it.
  play.Tap(Engine::Vec3(8, 5.55f, 11));
  const std::vector<Cart*>& carts = play.Services().EntityLifeCycleSystem()->GetCartEntities();
  ASSERT_EQ(carts.size(), 1u);
  // The list is asked for the cart, as the tap returns no pointer to it.
  carts.front()->DoUsableAction(play.Give(ItemId::Flint_and_Steel), &play.Player());
  // Waits for the hit and not for the end of the cart, so that the cow has surely been reached
  // when she is asked about her enemies.
  play.TickUntil([&] { return cow->LastHitType == DamageType::Blast; }, 100);
  EXPECT_TRUE(cow->IsEnemy(*play.Player().PlayerMob()));
}

TEST(Carts, TNTThatABlastHasLitGoesOnBurningAfterLeaving) {
  TestPlay play;
  const Vector3i start(14, ON_GROUND, 14);
  play.Stand({2, ON_GROUND, 2});
  play.Set(start, Rail(ItemId::Rail, NORTH_SOUTH));
  Cart* cart = Make<Cart>(play, EntityId::CartTNT, start);
  ASSERT_TRUE(cart);
  // A blast without a source lights the TNT. The cart must outlast the blow, or there would be
  // nothing to save.
  cart->ProduceImpact(50, {0, 0, 0}, nullptr, DamageType::Blast, nullptr);
  play.Tick(5);
  play.ComeBack();
  const std::vector<Cart*>& carts = play.Services().EntityLifeCycleSystem()->GetCartEntities();
  ASSERT_EQ(carts.size(), 1u);
  // The fuse that is left was saved and still runs. At -1 the cart would have come back unlit.
  EXPECT_GT(carts.front()->AdditionalData.front(), 0);
  // The reference is to the living list, so the condition sees the cart leave it when it explodes.
  play.TickUntil([&] { return carts.empty(); }, 100);
}

TEST(Boats, ThePlayerTakesTheOarsAndRows) {
  TestPlay play;
  play.Fill({4, TestPlay::GROUND, 2}, {14, TestPlay::GROUND, 14}, BlockDatas::WaterBlock);
  play.Set({9, ON_GROUND, 8}, ItemId::Lily_Pad);
  Boat* boat = Make<Boat>(play, EntityId::Boat, {9, ON_GROUND, 4});
  ASSERT_TRUE(boat);
  // The boat settles on the water first, so the start is measured from where it really floats.
  play.Tick(20);
  EXPECT_TRUE(boat->InLiquid());
  boat->DoUsableAction(nullptr, &play.Player());
  ASSERT_TRUE(boat->HasPlayerDriver());
  const float from = boat->Position().z;
  boat->Jump();
  play.Tick(60);
  EXPECT_GT(boat->Position().z, from + 2);
  // The water block is centred at GROUND, so this allows the boat to lie a little below its
  // middle, but not to sink to the bottom.
  EXPECT_GT(boat->Position().y, float(TestPlay::GROUND) - 0.6f) << "it floats";
  EXPECT_TRUE(play.Sounds.Has("Step")) << "its oars are heard";
  // Spawned at the boat's own block, from where the pig gets in by itself while the player rows.
  const auto* pig = Make<LivingCreature>(play, EntityId::Pig, boat->VoxelPosition());
  ASSERT_TRUE(pig);
  play.TickUntil([&] { return pig->Vehicle() == boat; }, 200);
  // The first call gets him off and the second puts him back. The pig sits there meanwhile and
  // must not spread over both places.
  for (const bool isAboard : {false, true}) {
    boat->DoUsableAction(nullptr, &play.Player());
    EXPECT_EQ(boat->HasPlayerDriver(), isAboard) << "the pig leaves him a seat";
    // He can board again only after this pause, so the second call would fail without it.
    play.Tick(Boat::BoardingPause);
  }
  // Enough to break the boat. Whoever sits in it has to be set free before it goes, or he would
  // keep pointing to it.
  boat->ProduceImpact(10, {0, 0, 1}, nullptr, DamageType::Player, play.Player().PlayerMob());
  EXPECT_FALSE(play.Player().PlayerMob()->Vehicle());
  EXPECT_EQ(Dropped(play, ItemId::Boat), 1);
}

TEST(Boats, GoStraightWhereAThumbPushesAlmostAhead) {
  // Aside is the angle of the thumb and Turn what the boat makes of it. Up to 15 degrees from
  // straight ahead, or nearly straight back, it does not turn at all, and beyond that it turns
  // faster the farther the thumb goes, up to 9 degrees a tick.
  struct Case {
    const char* Name;
    float Aside;  // degrees from straight ahead
    float Turn;   // degrees in half a second
  };
  constexpr Case CASES[] = {{"a thumb", 15, 0},   {"to the left", -15, 0}, {"back", 170, 0},
                            {"a little", 30, 21}, {"two keys", 45, 64},    {"one key", -90, -90}};
  for (const Case& c : CASES) {
    SCOPED_TRACE(c.Name);
    TestPlay play;
    play.Fill({4, TestPlay::GROUND, 2}, {14, TestPlay::GROUND, 14}, BlockDatas::WaterBlock);
    Boat* boat = Make<Boat>(play, EntityId::Boat, {9, ON_GROUND, 8});
    ASSERT_TRUE(boat);
    boat->DoUsableAction(nullptr, &play.Player());
    // The angle becomes a point on the unit circle: 30 degrees give (0.5, 0.87), and 0 gives (0,
    // 1), which is straight ahead.
    const float aside = c.Aside * Engine::DEGREES_TO_RADIANS, from = boat->Yaw();
    // Ten ticks are the half second of the table. The direction is given anew before each of them,
    // as a held stick would do.
    for (int i = 0; i < 10; ++i) {
      play.Player().Controls()->Move({std::sin(aside), std::cos(aside)});
      play.Tick();
    }
    EXPECT_NEAR(Engine::DeltaAngle(from, boat->Yaw()), c.Turn, 1);
  }
}

// A boat lies at any angle. An upright box leaves out half of it.
TEST(Boats, AreMetWhereTheyAreSeen) {
  constexpr float RIM = -0.1f;  // in the view
  // The prow is 1.5 before the origin of the view and the stern 0.7 behind it, so the middle of
  // the boat lies about 0.4 ahead of the origin. The points beside it are chosen around there.
  struct Case {
    const char* Name;
    Engine::Vec3 Point;  // in the view
    bool IsMet;
  };
  constexpr Case CASES[] = {{"its prow", {0, RIM, 1.5f}, true},     {"its stern", {0, RIM, -0.7f}, true},
                            {"a side", {0.45f, RIM, 0.8f}, true},   {"the other side", {-0.45f, RIM, 0.8f}, true},
                            {"before it", {0, -0.5f, 2.2f}, false}, {"behind it", {0, -0.5f, -1.3f}, false},
                            {"beside it", {1, -0.5f, 0.4f}, false}};
  TestPlay play;
  Boat* boat = Make<Boat>(play, EntityId::Boat, {9, ON_GROUND, 8});
  ASSERT_TRUE(boat);
  // At 0, 90 and 270 degrees an upright box would still fit well. The slanting angles are those
  // where it would miss the ends.
  for (const float yaw : {0.0f, 30.0f, 45.0f, 90.0f, 270.0f})
    for (const Case& c : CASES) {
      SCOPED_TRACE(std::string(c.Name) + " " + std::to_string(yaw));
      boat->SetLook(yaw);
      // The view follows the boat only gradually, and the points are given in the view. Without
      // the jump they would be turned by the old angle.
      boat->View()->JumpToPosition();
      // Looks straight down from three above, so the height of a point hardly counts and its place
      // in the outline decides.
      const Engine::Vec3 above = boat->View()->Pose().TransformPoint(c.Point) + Engine::UP * 3.0f;
      EXPECT_EQ(boat->MeetLook({above, -Engine::UP}).has_value(), c.IsMet);
    }
  boat->DoUsableAction(nullptr, &play.Player());
  play.Tick(5);
  const Engine::Vec3 eyes = play.Player().Head()->Pose.Position();
  const Engine::Vec3 prow = boat->View()->Pose().TransformPoint({0, RIM, 1.5f});
  EXPECT_FALSE(boat->MeetLook({eyes, Engine::Normalize(prow - eyes)})) << "he rows, and means what lies before him";
}

TEST(Boats, PetsComeAlongWithAPlayerOnly) {  // alone they would row his boat away
  TestPlay play;
  play.Fill({4, 1, 2}, {14, TestPlay::GROUND, 14}, BlockDatas::WaterBlock);
  Boat* boat = Make<Boat>(play, EntityId::Boat, {9, ON_GROUND, 8});
  ASSERT_TRUE(boat);
  std::vector<LivingCreature*> pets;
  // One on each side of the boat, so that either of them can reach it.
  for (const int side : {-1, 1}) {
    pets.push_back(Make<LivingCreature>(play, EntityId::Wolf, {9 + side, ON_GROUND, 8}));
    ASSERT_TRUE(pets.back());
  }
  play.TickUntil([&] { return !boat->IsEmpty(); }, 200);  // a wild one boards by itself
  // From here on they are his. The one that has boarded as a wild wolf must now get out, since its
  // owner is not in the boat.
  for (LivingCreature* pet : pets) pet->OwnerId = play.Player().PlayerOfflineId();
  play.Stand({9, ON_GROUND, 9});
  play.Tick(60);
  EXPECT_TRUE(boat->IsEmpty());
  // With the pets out of it the boat must be offered to him again.
  EXPECT_EQ(boat->GetUsableAction(nullptr, &play.Player()), UIElement::UseVehicleBoard);
  boat->DoUsableAction(nullptr, &play.Player());
  play.TickUntil([&] { return boat->IsFull(); }, 200);
  // When he gets off, the pet that came along has to leave as well.
  boat->DoUsableAction(nullptr, &play.Player());
  play.Tick(60);
  EXPECT_TRUE(boat->IsEmpty());
  EXPECT_FALSE(pets[0]->Vehicle() || pets[1]->Vehicle());
}

TEST(Boats, WhoeverRowsLooksRoundWithHisBoat) {
  TestPlay play;
  Boat* boat = Make<Boat>(play, EntityId::Boat, {9, ON_GROUND, 4});
  ASSERT_TRUE(boat);
  boat->DoUsableAction(nullptr, &play.Player());
  play.Tick(5);
  play.Aim(play.Player().TrPosition() + Engine::Vec3(-5, 1, 0));
  const LivingCreature& body = *play.Player().PlayerMob();
  // The angle between him and the boat before it turns. He looks to the West, so it is clearly not
  // zero and would show if the turn were not passed on to him.
  const float aside = Engine::DeltaAngle(boat->Yaw(), body.Yaw()), from = boat->Yaw();
  for (int i = 0; i < 10; ++i) {
    boat->Move({1, 0});
    play.Tick();
  }
  // Lets the turn run out, so that both angles are compared at rest.
  play.Tick(20);
  // Without a real turn the last check would hold by itself.
  EXPECT_GT(std::abs(Engine::DeltaAngle(from, boat->Yaw())), 45);
  // The world direction of his look has changed with the boat, but the angle between them must be
  // the one from before, within three degrees.
  EXPECT_NEAR(Engine::DeltaAngle(boat->Yaw(), body.Yaw()), aside, 3);
}

TEST(Boats, WhoeverTurnsInANarrowDitchBreathes) {
  TestPlay play;
  // A ditch one block wide: water below and air at the height of the ground. The boat lies between
  // its walls, and its ends cannot turn freely there.
  play.Fill({9, TestPlay::GROUND - 1, 2}, {9, TestPlay::GROUND - 1, 14}, BlockDatas::WaterBlock);
  play.Fill({9, TestPlay::GROUND, 2}, {9, TestPlay::GROUND, 14}, BlockData());
  Boat* boat = Make<Boat>(play, EntityId::Boat, {9, TestPlay::GROUND, 8});
  ASSERT_TRUE(boat);
  boat->DoUsableAction(nullptr, &play.Player());
  for (int i = 0; i < 200; ++i) {
    // Steers in 5 of every 20 ticks, 50 in all. The pauses let the boat settle at many different
    // angles.
    if (i % 20 < 5) boat->Move({1, 0});
    play.Tick();
  }
  // Full health after ten seconds means that no turn has put his head into a wall.
  EXPECT_EQ(play.Player().PlayerStats()->Health(), 20);
}

TEST(Boats, ABucketThatIsPouredOutAboardIsEmpty) {
  TestPlay play;
  Boat* boat = Make<Boat>(play, EntityId::Boat, {8, ON_GROUND, 8});
  ASSERT_TRUE(boat);
  boat->DoUsableAction(nullptr, &play.Player());
  play.Give(ItemId::Lava_Bucket);
  // Aims at the top of the ground three blocks ahead, so he pours over the edge of the boat he
  // sits in.
  play.Tap(Engine::Vec3(8, ON_GROUND - 0.5f, 11));
  EXPECT_EQ(play.Id({8, ON_GROUND, 11}), ItemId::Flowing_Lava);
  // Both counts are needed: the full bucket must be gone, and exactly one empty bucket must have
  // taken its place.
  EXPECT_EQ(play.Carries(ItemId::Lava_Bucket), 0);
  EXPECT_EQ(play.Carries(ItemId::Bucket), 1);
}

// The host of a shared world gets out of his boat first, and then nobody can board it.
TEST(Boats, ASharedWorldOffersNobodyASeat) {
  TestPlay play({.GameType = KitloCore::GameType::Creative});
  Boat* boat = Make<Boat>(play, EntityId::Boat, {9, ON_GROUND, 4});
  ASSERT_TRUE(boat);
  boat->DoUsableAction(nullptr, &play.Player());
  // Taken out directly, as the sharing itself would do it, and without a tick.
  boat->RemoveCreature(*play.Player().PlayerMob());
  // Reads the button anew at each call, so the same check serves before and after.
  const auto offered = [&] { return play.Player().ActionButtonPanelOptions()->UIElement; };
  EXPECT_EQ(offered(), UIElement::UseVehicleBoard);
  play.Services().GameData()->IsPeer2PeerServer = true;
  // No tick runs here, so the button has to be worked out again by hand after the flag has
  // changed.
  play.Player().UpdateActionButton();
  EXPECT_EQ(offered(), UIElement::None);
}

// Friends would see them where they climbed in.
TEST(Vehicles, CreaturesGetOutWhenTheWorldIsShared) {
  for (const bool isBoat : {true, false}) {
    TestPlay play({.GameType = KitloCore::GameType::Creative});
    const Vector3i place(9, ON_GROUND, 6);
    if (isBoat) play.Fill({4, TestPlay::GROUND, 2}, {14, TestPlay::GROUND, 14}, BlockDatas::WaterBlock);
    if (!isBoat) LayTrack(play, place, 4);
    // Boats and carts are asked through their common interface, so one test covers both.
    auto* vehicle = dynamic_cast<IVehicle*>(play.Spawn(isBoat ? EntityId::Boat : EntityId::Cart, place));
    auto* pig = dynamic_cast<LivingCreature*>(play.Spawn(EntityId::Pig, place));
    ASSERT_TRUE(vehicle && pig);
    if (!isBoat) vehicle->Move({0, 1});  // only a rolling cart takes anybody
    // The pig must really be aboard first, otherwise the check at the end would hold without any
    // sharing.
    play.TickUntil([&] { return pig->Vehicle() == vehicle; }, 200);
    play.Services().GameData()->IsPeer2PeerServer = true;
    play.Tick(60);
    EXPECT_FALSE(pig->Vehicle()) << isBoat;
  }
}

// No button for getting off is offered there.
TEST(Vehicles, TheHostGetsOffWhenHeSharesHisWorld) {
  for (const EntityId id : {EntityId::Boat, EntityId::Pig, EntityId::Horse}) {
    TestPlay play({.GameType = KitloCore::GameType::Creative});
    // A boat takes no additional words. The animals get four words of 1, with which they can be
    // ridden.
    Entity* entity = play.Spawn(id, {9, ON_GROUND, 6}, std::vector<int32_t>(id == EntityId::Boat ? 0 : 4, 1));
    ASSERT_TRUE(entity);
    // A horse carries nobody but its owner here, while the pig needs none.
    if (id == EntityId::Horse) static_cast<LivingCreature*>(entity)->OwnerId = play.Player().PlayerOfflineId();
    entity->DoUsableAction(nullptr, &play.Player());
    const PlayerMob& body = *play.Player().PlayerMob();
    ASSERT_TRUE(body.Vehicle()) << int(id);
    // Goes through the real call and not just the flag, because this call has to see to the host
    // himself.
    ShareGame(play.Services(), true);
    play.Tick(2);
    EXPECT_FALSE(body.Vehicle()) << int(id);
  }
}

// Whoever has a dog has it before him on most rides.
TEST(Vehicles, WhoRidesCanGetOffWhileAPetIsInView) {
  // Words are the additional data that the vehicle is spawned with. IsAimedAt puts the pet in his
  // line of sight, IsAboard seats it beside him, and Offered is what the button must then show.
  struct Case {
    const char* Name;
    EntityId Vehicle;
    std::vector<int32_t> Words;
    bool IsAimedAt, IsAboard;
    UIElement Offered;
  };
  const Case cases[] = {
      {"pig", EntityId::Pig, {Pig::Saddled}, false, false, UIElement::UseVehicleLeave},
      {"horse", EntityId::Horse, {Horse::Saddled, 0, 0, 0}, false, false, UIElement::UseVehicleLeave},
      {"elephant", EntityId::Elephant, {Horse::Saddled, 0, 0, 0}, false, false, UIElement::UseVehicleLeave},
      {"cart", EntityId::Cart, {}, false, false, UIElement::UseVehicleLeave},
      {"boat", EntityId::Boat, {}, false, false, UIElement::UseVehicleLeave},
      {"boat, and the pet sits in it", EntityId::Boat, {}, true, true, UIElement::UseVehicleLeave},
      {"cart, and he points at the pet", EntityId::Cart, {}, true, false, UIElement::UseMobFollow},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.Name);
    TestPlay play;
    play.Stand(TestPlay::START);
    Entity* vehicle = play.Spawn(c.Vehicle, TestPlay::START + Vector3i(1, 0, 0), c.Words);
    auto* pet = dynamic_cast<LivingCreature*>(play.Spawn(EntityId::Wolf, TestPlay::START + Vector3i(1, 0, 3)));
    ASSERT_TRUE(vehicle && pet);
    pet->OwnerId = play.Player().PlayerOfflineId();
    // Whoever is to be ridden gets the same owner as the pet. A cart or a boat is no creature and
    // is left as it is.
    if (auto* mount = dynamic_cast<LivingCreature*>(vehicle)) mount->OwnerId = pet->OwnerId;
    pet->DoUsableAction(nullptr, &play.Player());  // it sits, and so stays in view
    vehicle->DoUsableAction(nullptr, &play.Player());
    IVehicle* ridden = play.Player().PlayerMob()->Vehicle();
    ASSERT_TRUE(ridden);
    if (c.IsAboard) {
      // The seat beside him can be taken only after the pause that follows his own boarding.
      play.Tick(IVehicle::BoardingPause);
      ridden->AddCreature(*pet);
      ASSERT_EQ(pet->Vehicle(), ridden);
    }
    play.Tick(5);  // all take their seats
    Engine::Vec3 aim = pet->RealBoundBox().Center();
    // A level look at the height of his eyes passes above a sitting wolf, so the pet is in view
    // but not meant.
    if (!c.IsAimedAt) aim.y = play.Player().Head()->Pose.Position().y;  // he looks over it
    play.Aim(aim);
    play.Tick();
    EXPECT_EQ(play.Player().ActionButtonPanelOptions()->UIElement, c.Offered);
    // Where he points at the pet the button rightly belongs to it, and there is no getting off to
    // check.
    if (c.Offered != UIElement::UseVehicleLeave) continue;
    play.Player().RunActionButton();
    EXPECT_FALSE(play.Player().PlayerMob()->Vehicle());
    // The press must have gone to the vehicle. Had it reached the pet as well, the pet would have
    // stood up.
    EXPECT_TRUE(dynamic_cast<const Tameable&>(*pet->Controller()).IsSitting());
  }
}

// Whoever rode when the world was left is there before his vehicle, and may have sunk or fallen meanwhile.
TEST(Vehicles, SeatTheirRiderAgainWhereHeIsNear) {
  // Nearness is measured level: 2 blocks aside are near and 3 with 2 across, about 3.6, are not,
  // while a height of 5 does not count. The middle case would fail if the height were included.
  struct Case {
    const char* Name;
    Vector3i Way;  // from him to his vehicle
    bool IsShared, IsSeated;
  };
  constexpr Case CASES[] = {{"beside him", {2, 0, 0}, false, true},
                            {"far above him", {0, 5, 2}, false, true},
                            {"elsewhere", {3, 0, 2}, false, false},
                            {"in a shared world", {2, 0, 0}, true, false}};
  TestPlay play({.GameType = KitloCore::GameType::Creative});
  const Vector3i place(8, ON_GROUND, 8);
  play.Spawn(EntityId::NotSet, place);  // until the kinds of creatures are loaded
  IEntityLifeCycleSystem& entities = *play.Services().EntityLifeCycleSystem();
  for (const Case& c : CASES)
    for (const EntityId id : {EntityId::Boat, EntityId::Cart, EntityId::Horse}) {
      SCOPED_TRACE(std::string(c.Name) + ", kind " + std::to_string(int(id)));
      ShareGame(play.Services(), c.IsShared);
      // He must stand there before the vehicle is spawned, as he does when a world is loaded.
      play.Stand(place);
      EntityData record;
      record.Id = id;
      record.Pos = place + c.Way;
      // The id is not his own, so he must be recognised without it.
      record.StrData = "other1";  // his id on the device from which the world has come
      // The horse keeps in its flags that somebody was riding it.
      if (id == EntityId::Horse) record.AdditionalData = {Horse::Saddled | Horse::Rided, 0, 0, 0};
      ASSERT_TRUE(entities.SpawnEntity(*play.World().GetChunk(place), record, EntitySpawnPolicy::OnlySpawnDisableChecks,
                                       EntitySpawnRules::None));
      // The seat is taken in the ticks after the spawning and not by the call itself.
      play.Tick(2);
      EXPECT_EQ(play.Player().PlayerMob()->Vehicle() != nullptr, c.IsSeated);
      // Clears the world for the next round. The vehicle must let go of him here, or he would
      // enter the next case already seated.
      entities.DisposeAllEntities();
      ASSERT_FALSE(play.Player().PlayerMob()->Vehicle());
    }
}

TEST(Boats, WhoLeavesTheWorldOnDeepWaterComesBackAboard) {
  TestPlay play;
  // Water from y = 1 up, so without the boat he would sink away from the place where he was saved.
  play.Fill({4, 1, 2}, {14, TestPlay::GROUND, 14}, BlockDatas::WaterBlock);
  Boat* boat = Make<Boat>(play, EntityId::Boat, {9, ON_GROUND, 8});
  ASSERT_TRUE(boat);
  boat->DoUsableAction(nullptr, &play.Player());
  play.Tick(20);
  play.ComeBack();
  play.Tick(5);
  // The player is asked for again after the loading, and he must row and not merely float beside
  // the boat.
  EXPECT_TRUE(play.Player().PlayerMob()->IsBoatDriving());
}

TEST(Boats, WhoWasCarriedAwayIsNotSeatedAgain) {
  TestPlay play;
  Boat* boat = Make<Boat>(play, EntityId::Boat, {9, ON_GROUND, 4});
  ASSERT_TRUE(boat);
  boat->DoUsableAction(nullptr, &play.Player());
  ASSERT_TRUE(boat->HasPlayerDriver());
  // First far away, where the land of the boat is left behind, and then back to the boat. The
  // second place is the harder one, since it is near enough for a seat and he still must not get
  // one.
  for (const int x : {800, 9}) {
    const Vector3i place(x, ON_GROUND, 4);
    play.Player().Teleportation()->TeleportTo(place, false);
    // Waits for both the world as a whole and the column of the place, so that what is saved there
    // has had its chance to come back.
    play.TickUntil([&] { return play.World().IsWorldBuilded() && play.World().GetChunk(DimensionType::Upper, place); });
    play.Spawn(EntityId::NotSet, place);  // until the kinds of creatures are loaded
    EXPECT_FALSE(play.Player().PlayerMob()->Vehicle()) << x;
  }
  // The boat alone is there: it was neither lost on the way nor loaded twice.
  EXPECT_EQ(play.Services().EntityLifeCycleSystem()->GetEntities().size(), 1u);
}

TEST(ArmorStands, TheyWearWhatTheyAreGiven) {
  TestPlay play;
  ArmorStand* stand = Make<ArmorStand>(play, EntityId::ArmorStand, {12, ON_GROUND, 12});
  ASSERT_TRUE(stand);
  // Receives the piece that was worn before. It stays empty when the place on the stand was free.
  ItemPtr removed;
  EXPECT_TRUE(stand->UseEntityPart(play.Give(ItemId::Iron_Helmet), removed, stand->Position()));
  EXPECT_FALSE(removed);
  EXPECT_GT(stand->ArmorPoints(), 0);
  // Stone is no armour, so the stand refuses it and says so by returning false.
  EXPECT_FALSE(stand->UseEntityPart(play.Give(ItemId::Stone), removed, stand->Position()));
  play.ComeBack();
  // The old pointer is of no use after the loading, and null makes the assertion fail if the
  // search finds no stand.
  stand = nullptr;
  for (Entity* entity : play.Services().EntityLifeCycleSystem()->GetEntities())
    if (entity->Id() == EntityId::ArmorStand) stand = static_cast<ArmorStand*>(entity);
  ASSERT_TRUE(stand);
  // An empty hand takes off the piece at the given point, so the point has to be at the height of
  // the head to get the helmet.
  EXPECT_TRUE(stand->UseEntityPart(nullptr, removed, stand->Position() + Engine::Vec3(0, 1.5f, 0)));
  ASSERT_TRUE(removed);
  EXPECT_EQ(removed->ItemId, ItemId::Iron_Helmet);
  EXPECT_EQ(stand->ArmorPoints(), 0);
  // Exactly its full health, which must be enough to break it.
  stand->ProduceImpact(stand->MaxHealth(), {}, nullptr, DamageType::Player, nullptr);
  EXPECT_EQ(Dropped(play, ItemId::Armor_Stand), 1) << "whoever has broken it can set it up again";
}

TEST(ArmorStands, OneLeavesNoRoomForAnother) {
  // Stands is the number there must be in the end, the first one included. It stays at 1 for the
  // wall behind the stand and becomes 2 on the free ground beside it.
  struct Case {
    const char* Name;
    Engine::Vec3 Aim;
    int Stands;
  };
  const Case cases[] = {{"the wall behind its feet", {8, ON_GROUND, 11.5f}, 1},
                        {"the wall behind its head", {8, ON_GROUND + 1, 11.5f}, 1},
                        {"the wall above it", {8, ON_GROUND + 2, 11.5f}, 1},
                        {"the ground beside it", {9, ON_GROUND - 0.5f, 11}, 2}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.Name);
    TestPlay play;
    play.Stand({8, ON_GROUND, 8});
    // The wall is at z = 12, so the face he taps is at 11.5, directly behind the stand at 11.
    play.Fill({7, ON_GROUND, 12}, {9, ON_GROUND + 3, 12}, BlockData(ItemId::Stone, 0));
    ASSERT_TRUE(play.Spawn(EntityId::ArmorStand, {8, ON_GROUND, 11}));
    play.Tick(10);
    play.Give(ItemId::Armor_Stand, 2);
    const float aside = c.Stands == 1 ? 0.45f : 0;  // past its body: a tap on that would strike it
    play.Tap(c.Aim + Engine::Vec3(aside, 0, 0));
    play.Tick(20);
    EXPECT_EQ(play.Services().EntityLifeCycleSystem()->GetEntities().size(), size_t(c.Stands));
    // He was given two. If the tap is refused he keeps both, 3 - 1 = 2, and if a second stand is
    // set up he has 3 - 2 = 1 left.
    EXPECT_EQ(play.Carries(ItemId::Armor_Stand), 3 - c.Stands);
  }
}

// The curse that binds a piece to its wearer does not hold on a stand. The danger is the other
// one, that a piece is handed out and still worn.
TEST(ArmorStands, ACursedPieceComesOffOnce) {
  TestPlay play;
  ArmorStand* stand = Make<ArmorStand>(play, EntityId::ArmorStand, {12, ON_GROUND, 12});
  ASSERT_TRUE(stand);
  const ItemPtr helmet = play.Give(ItemId::Iron_Helmet);
  helmet->ItemProperties.Enchantment.Enchantments = {{1, KitloCore::EnchantmentType::BindingCurse}};
  ItemPtr removed;
  ASSERT_TRUE(stand->UseEntityPart(helmet, removed, stand->Position()));
  const Engine::Vec3 head = stand->Position() + Engine::Vec3(0, 1.5f, 0);
  EXPECT_TRUE(stand->UseEntityPart(nullptr, removed, head));
  EXPECT_TRUE(removed);
  // Nothing is left to take off, so the second attempt must fail. Success would give a second
  // helmet out of nothing.
  EXPECT_FALSE(stand->UseEntityPart(nullptr, removed, head));
}

TEST(ArmorStands, APieceChangesPlacesWithAnEqualOne) {
  TestPlay play;
  play.Stand({12, ON_GROUND, 10});
  const ArmorStand* stand = Make<ArmorStand>(play, EntityId::ArmorStand, {12, ON_GROUND, 12});
  ASSERT_TRUE(stand);
  play.Tick(10);
  for (const char* name : {"first", "second"}) {
    // The two helmets differ in name alone, so the names tell which of them is worn and which has
    // come back.
    play.Give(ItemId::Iron_Helmet)->ItemName = name;
    play.Tap(stand->Position());
    play.Tick(20);  // until he can strike again
    ASSERT_TRUE(stand->Armor()->Helmet());
    EXPECT_EQ(stand->Armor()->Helmet()->ItemName, name);
    // Equal helmets must not be put together into a stack on the stand.
    EXPECT_EQ(stand->Armor()->Helmet()->StackCount(), 1);
  }
  // After the second tap exactly one is left to him, and it is the first. Had nothing been
  // exchanged, it would be the second.
  ASSERT_EQ(play.Carries(ItemId::Iron_Helmet), 1);
  EXPECT_EQ((*play.Player().Backpack()->Items().begin())->ItemName, "first");
}

TEST(ArmorStands, OnlyWhatTheyWearIsSeenAndInTheLightOfNow) {
  TestPlay play;
  ArmorStand* stand = Make<ArmorStand>(play, EntityId::ArmorStand, {12, ON_GROUND, 12});
  ASSERT_TRUE(stand);
  play.Tick();
  ASSERT_TRUE(stand->IsVisible());
  // Looks the piece up at each call, so the checks follow the changes without keeping an old
  // state.
  const auto piece = [&](const char* name) {
    return stand->View()->Object().Find<Engine::BodyRenderer>(true)->Piece(name);
  };
  EXPECT_FALSE(piece("Helmet").IsShown());
  ItemPtr removed;
  stand->UseEntityPart(play.Give(ItemId::Iron_Helmet), removed, stand->Position());
  EXPECT_TRUE(piece("Helmet").IsShown());
  // Out of sight the worn piece is hidden too. Coming back shows it again, but must not show
  // pieces that are not worn, for which the boots stand here.
  stand->OnBecameInvisible();
  EXPECT_FALSE(piece("Helmet").IsShown());
  stand->OnBecameVisible();
  EXPECT_TRUE(piece("Helmet").IsShown());
  EXPECT_FALSE(piece("Boots").IsShown());
  // The light runs to 255, and 51 / 255 = 0.2 is the red that the helmet must have. It was put on
  // before this change, so its colour has to follow.
  stand->SetLight(51);
  EXPECT_NEAR(piece("Helmet").MainColor().R, 0.2f, 0.01f);
}

// Plates and other blocks feel everything that moves on them.
TEST(Vehicles, PressWhatTheyStandOn) {
  for (const EntityId id : {EntityId::Cart, EntityId::Boat, EntityId::ArmorStand, EntityId::PrimedTNT}) {
    SCOPED_TRACE(int(id));
    TestPlay play;
    // Seven by seven plates with the entity over the middle one, so it still lands on a plate when
    // it moves up to three blocks.
    const Vector3i low(9, ON_GROUND, 9), high(15, ON_GROUND, 15);  // lit TNT hops aside
    play.Fill(low, high, BlockData(ItemId::Wooden_Pressure_Plate, 0));
    play.Tick(4);
    // The comparison serves as the size: one word of 80 for lit TNT and an empty list for the
    // others. The fuse outlasts the 24 ticks below, so the plates are still there when they are
    // read.
    const std::vector<int32_t> fuse(id == EntityId::PrimedTNT, 80);
    ASSERT_TRUE(play.Spawn(id, {12, ON_GROUND + 1, 12}, fuse));
    play.Tick(24);
    // Counts the plates with full power. One is enough, since a wide body may press several and
    // the place is not certain.
    int pressed = 0;
    for (int x = low.x; x <= high.x; ++x)
      for (int z = low.z; z <= high.z; ++z) pressed += play.At({x, ON_GROUND, z}).RedstonePower() == 15;
    EXPECT_GT(pressed, 0);
  }
  // A cart on a detector rail presses it without a plate. It stays on the rail, so this one block
  // can be read directly.
  TestPlay play;
  const Vector3i rail(12, ON_GROUND, 12);
  play.Set(rail, Rail(ItemId::Detector_Rail, NORTH_SOUTH));
  play.Tick(4);
  ASSERT_TRUE(play.Spawn(EntityId::Cart, rail));
  play.Tick(4);
  EXPECT_EQ(play.At(rail).RedstonePower(), 15);
}

}  // namespace
}  // namespace Qel::Quarvo
