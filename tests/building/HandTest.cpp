/*
 * Plays through what a player does with his hand: digging, building, striking, picking and using,
 * with a button as well as with a finger. Most tests stand him at the start, set blocks around
 * NEAR, aim or tap at a point in the world, let ticks or frames pass and then look at the blocks
 * and the items. Times are counted in ticks, mostly as loops that feed HoldDig a growing time,
 * since a press that starts again at zero counts as a new one. A few tests call Placement,
 * CubeCursor or the build manager directly.
 */
#include <gtest/gtest.h>

#include "building/BuildManager.h"
#include "building/placing/Placement.h"
#include "engine/frame/Time.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/MeshRenderer.h"
#include "engine/platform/Screen.h"
#include "entities/DamageableEntity.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "input/devices/DigRhythm.h"
#include "items/Hotbar.h"
#include "items/ItemSet.h"
#include "player/ClientPlayerController.h"
#include "render/objects/WorldObjects.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IControllable.h"
#include "shell/ports/IInputController.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/Offscreen.h"
#include "tests/support/TestGame.h"
#include "tests/support/game/TestPlay.h"
#include "world/BlockHelper.h"
#include "world/IWorld.h"
#include "world/SharedGame.h"

namespace Qel::Quarvo {
namespace {

constexpr Vector3i NEAR{8, TestPlay::GROUND + 1, 11};  // before him, one block above the ground

TEST(Hand, DigsByHoldingAndSetsByATap) {
  TestPlay play;
  play.Stand(TestPlay::START);
  play.Set(NEAR, ItemId::Dirt);
  play.Hold(NEAR, 5);
  EXPECT_EQ(play.Id(NEAR), ItemId::Dirt) << "dirt takes longer by hand";
  play.Hold(NEAR, 40);
  EXPECT_EQ(play.Id(NEAR), ItemId::Air);

  play.Give(ItemId::Cobblestone, 2);
  // Blocks are centred on whole numbers, so half a block below the middle of NEAR is the top of
  // the ground. Tapped there, the ground gets the new block on top of it, in NEAR.
  play.Tap(Engine::Vec3(NEAR.x, NEAR.y - 0.5f, NEAR.z));
  EXPECT_EQ(play.Id(NEAR), ItemId::Cobblestone);
  EXPECT_EQ(play.Carries(ItemId::Cobblestone), 1) << "he pays";
  play.Tap(NEAR + Vector3i(0, 0, 20));
  EXPECT_EQ(play.Carries(ItemId::Cobblestone), 1) << "too far";
}

// From behind, the look leads through what stands at his back.
TEST(Hand, DigsAndBuildsFromBehindAsWithItsOwnEyes) {
  using enum ItemId;
  // What fills the space behind him: nothing as a comparison, then things that are thin or can be
  // walked through. The look from behind starts among them and must not stop there.
  const BlockData grounds[] = {{},
                               {Shrub, 1},
                               BlockData(Snow, 0).WithHeight(2),
                               BlockData(Rail, 0).WithHeight(1),
                               BlockData(Ladder, 0).WithOverlay(KitloCore::Direction::North)};
  for (const BlockData ground : grounds) {
    SCOPED_TRACE(ToString(ground.ItemId()));
    TestPlay play;
    play.EndTasks();
    play.Stand(TestPlay::START);
    // Nine cells wide, two high and from one to six cells behind him.
    play.Fill(TestPlay::START - Vector3i(4, 0, 6), TestPlay::START + Vector3i(4, 1, -1), ground);
    play.Services().GameSettings()->SetCamType(int(CamType::TPC));
    // The camera needs time to move back; the check after it makes sure that this is not a test of
    // the usual view.
    play.Tick(20);
    ASSERT_EQ(play.Player().Camera()->CamType(), CamType::TPC);
    // Straight ahead and one cell to each side, since the camera and his eyes see these under
    // different angles. He digs at the level of his head and builds on the ground below.
    for (int i = 0; i < 3; ++i) {
      const Vector3i place = NEAR + Vector3i(i - 1, 0, 0);
      play.Set(place + Vector3i::Up, Dirt);
      play.Hold(place + Vector3i::Up, 30);
      EXPECT_EQ(play.Id(place + Vector3i::Up), Air);
      play.Give(Stone);
      play.Tap(Engine::Vec3(place.x, float(place.y) - 0.5f, place.z));
      EXPECT_EQ(play.Id(place), Stone);
    }
    // He reaches nothing that only the camera sees, over a wall.
    play.Fill(NEAR - Vector3i(4, 0, 1), NEAR + Vector3i(4, 1, -1), BlockData(Glass, 0));
    play.Set(NEAR + Vector3i::Forward, Dirt);
    // The wall is one row before NEAR and two high, so the camera may look over it while his own
    // eyes are behind it. Forty ticks would do for dirt, so a block that is left was out of reach.
    const Vector3i hidden = NEAR + Vector3i(0, 0, 1);
    play.Hold(hidden, 40);
    EXPECT_EQ(play.Id(hidden), Dirt);
  }
}

// He sneaks backwards over the edge, looks down until the side of his block is in the middle, and builds there.
TEST(Hand, BuildsABridgeBackwards) {
  constexpr int LENGTH = 6;
  struct Case {
    const char* Name;
    CamType View;
    bool IsFinger;
  };
  for (const Case& c : {Case{"mouse", CamType::FPC, false},
                        {"mouse, from behind", CamType::TPC, false},
                        {"finger", CamType::FPC, true}}) {
    SCOPED_TRACE(c.Name);
    TestPlay play({.Pictures = 60});
    play.EndTasks();
    // High above the ground with a single stone below him, so there is nothing else to aim at or
    // to land on.
    const Vector3i start = TestPlay::START + Vector3i(0, 8, 0);
    play.Set(start + Vector3i::Down, ItemId::Stone);
    // Turned by 180 degrees he looks towards smaller z, and walking backwards takes him, and the
    // bridge, towards greater z.
    play.Stand(start, 180);
    play.Give(ItemId::Stone, LENGTH);
    IGameSettings& settings = *play.Services().GameSettings();
    settings.SetCamType(int(c.View));
    settings.SetSplitControls(c.IsFinger);
    CameraController& camera = *play.Player().Camera();
    const Engine::PixelSize screen = Engine::Screen::Size();
    const Engine::Vec2 middle = Engine::Vec2(screen.Width, screen.Height) * 0.5f;
    // Sneaking keeps him from falling when he backs over the edge; without it the 60 frames of
    // walking below would take him off the stone.
    play.Player().EnableSneaking(true);
    for (int i = 1; i <= LENGTH; ++i) {
      // Back to the same steep look for each block, as the search below starts from here.
      camera.SetPitch(70);
      for (int frame = 0; frame < 60; ++frame) {
        play.Player().Controls()->Move({0, -1});
        play.Game().Run();
      }
      // True when the middle of the screen meets a face that points to greater z, which is where
      // the next block belongs. The top of a block has its normal in y, so its z is 0 and the
      // search goes on; empty air counts as no hit.
      const auto isAtSide = [&] {
        const AABBRaycastResult hit = play.Player().BuildManager()->GetNearestCollider(middle, false);
        return hit != AABBRaycastResult::None && hit.Normal.z > 0.5f;
      };
      // Ends after 100 steps even if the side is not found, so a wrong look shows up as a missing
      // block and not as an endless loop.
      for (int step = 0; step < 100 && !isAtSide(); ++step) {
        // A finger moves by a share of the screen's height, a mouse by a fixed amount per frame.
        c.IsFinger ? camera.Look({0, -0.002f * float(screen.Height)}) : camera.Turn({0, -0.3f});
        play.Game().Run();
      }
      play.Player().UseBlock(middle);
      play.Player().PointerUp();
      play.Tick(5);
      // The block number i lies i cells from the first stone and at its height, so a block set on
      // top or a gap would be noticed.
      EXPECT_EQ(play.Id(start + Vector3i(0, -1, i)), ItemId::Stone) << i;
    }
  }
}

TEST(Hand, StrikesCreaturesButNotThroughAWall) {
  TestPlay play;
  play.Stand(TestPlay::START);
  const auto* cow = dynamic_cast<DamageableEntity*>(play.Spawn(EntityId::Cow, NEAR));
  ASSERT_TRUE(cow);
  const float health = cow->CurHealth();
  const Vector3i wall = NEAR - Vector3i(0, 0, 1), top = wall + Vector3i(0, 1, 0);
  // Glass can be seen through, so only the reach and not the sight is stopped. The wall goes up
  // before the first tap and comes down before the second one.
  play.Fill(wall, top, BlockData(ItemId::Glass, 0));
  play.Tap(cow->Position());
  EXPECT_EQ(cow->CurHealth(), health);
  play.Fill(wall, top, BlockData());
  play.Tick(20);  // until he can strike again
  play.Tap(cow->Position());
  EXPECT_LT(cow->CurHealth(), health);
}

// A blow that came while the cow cannot be hurt would be lost, and the time until the next one, too.
TEST(Hand, QuickBlowsHurtAsOftenAsBlowsCan) {
  // Forty-five ticks give room for several blows that hurt at each pace tried below.
  constexpr int TICKS = 45, IMMUNITY = 11;  // ticks from one blow that hurts to the next
  for (const int apart : {1, 2, 5, IMMUNITY}) {
    SCOPED_TRACE(apart);
    TestPlay play;
    play.Stand(TestPlay::START);
    // A pen of glass, hollowed out by the next line and open towards him. Without it the cow could
    // walk or be knocked out of his reach, and blows would miss.
    play.Fill(NEAR + Vector3i(-2, 0, -2), NEAR + Vector3i(2, 2, 1), BlockData(ItemId::Glass, 0));
    play.Fill(NEAR + Vector3i(-1, 0, -2), NEAR + Vector3i(1, 2, 0), BlockData());  // where it stays before him
    auto* cow = dynamic_cast<DamageableEntity*>(play.Spawn(EntityId::Cow, NEAR - Vector3i(0, 0, 1)));
    ASSERT_TRUE(cow);
    const Engine::PixelSize screen = Engine::Screen::Size();
    play.Aim(cow->RealBoundBox().Center());
    int hurts = 0;
    for (int tick = 0; tick < TICKS; ++tick) {
      constexpr float HEALTH = 10;
      // Full again at each tick, so that any blow that hurts shows as a drop and the cow outlives
      // them all.
      cow->SetCurHealth(HEALTH);
      if (tick % apart == 0) play.Player().TryAttack(Engine::Vec2(screen.Width, screen.Height) * 0.5f);
      play.Aim(cow->RealBoundBox().Center());  // a tick passes
      hurts += cow->CurHealth() < HEALTH;
    }
    // Blows come at multiples of apart, so the first that can hurt again is at 11 rounded up to
    // such a multiple: (11 + 4) / 5 * 5 = 15 for 5, and 12 for 2. The first hurts at tick 0, so
    // the count is rounded up as well: 45 ticks at 15 give 3 blows, at 12 give 4 and at 11 give 5.
    const int rhythm = (IMMUNITY + apart - 1) / apart * apart;
    EXPECT_EQ(hurts, (TICKS + rhythm - 1) / rhythm);
  }
}

TEST(Hand, ServesWhomHeSeesOverACounter) {
  using enum ItemId;
  // Height counts the cells on top of each other that Between fills; IsSeen tells whether he can
  // still choose whoever stands behind.
  struct Case {
    const char* Name;
    BlockData Between;
    int Height;
    bool IsSeen;
  };
  const Case cases[] = {
      {"nothing", {}, 1, true},
      {"counter", {Stone, 0}, 1, true},
      {"fence", {Oak_Fence, 0}, 1, true},
      {"gate", {Oak_fence_gate, 0}, 1, true},
      {"open door", BlockData(Wooden_door, 4).WithWidth(6).WithFace(KitloCore::Direction::East), 2, true},
      {"wall", {Stone, 0}, 3, false}};
  // A creature and what he holds for it. Each pair runs through each of the cases, as what is in
  // his hand could change what the look picks.
  constexpr std::pair<EntityId, ItemId> SERVED[] = {
      {EntityId::Farmer, Stone}, {EntityId::Cow, Wheat}, {EntityId::Sheep, Shears}};
  for (const Case& c : cases)
    for (const auto& [id, held] : SERVED) {
      SCOPED_TRACE(std::string(c.Name) + " " + ToString(id));
      TestPlay play;
      play.Stand(TestPlay::START);
      play.Give(held);
      const Vector3i middle = TestPlay::START + Vector3i(0, 0, 1);
      // Five cells wide, right before him; the creature is in the cell behind it.
      play.Fill(middle - Vector3i(2, 0, 0), middle + Vector3i(2, c.Height - 1, 0), c.Between);
      Entity* other = play.Spawn(id, middle + Vector3i(0, 0, 1));
      ASSERT_TRUE(other);
      const Engine::Bounds box = other->RealBoundBox();
      // Just below the top of its body, so the look passes over a counter one block high, while a
      // wall of three still covers it.
      play.Aim({box.Center().x, box.Max.y - 0.2f, box.Center().z});
      play.Tick();
      EXPECT_EQ(play.Player().EntitySelected() == other, c.IsSeen);
    }
}

// What hangs on a wall is hit where it is seen, and not in the whole cell.
TEST(Hand, ReachesPastWhatHangsOnAWall) {
  using enum ItemId;
  struct Case {
    const char* Name;
    ItemId Hung;
    Engine::Vec3 Aim;  // from the middle of the cell before the lower chest
    bool Opens;
  };
  // The cell's middle is 0, so 0.5 in z is the front of the chest and 0.45 is just before it,
  // where the hung thing is. The frame is passed at 0.45 to the side. In the last case 0.5 in x is
  // the side of the chest that stands beside the cell.
  constexpr Case CASES[] = {{"below a sign", Wall_Sign, {0, -0.4f, 0.5f}, true},
                            {"a sign", Wall_Sign, {0, 0.1f, 0.45f}, false},
                            {"beside a frame", Item_Frame, {0.45f, 0, 0.5f}, true},
                            {"a frame", Item_Frame, {0, 0, 0.5f}, false},
                            {"what stands beside a picture", Painting, {0.5f, 0, 0.2f}, true}};
  for (const Case& c : CASES) {
    SCOPED_TRACE(c.Name);
    TestPlay play;
    play.Stand(TestPlay::START);
    // Two by two chests, so a look that slips past the edge still meets one.
    for (int x = 0; x < 2; ++x)
      for (int y = 0; y < 2; ++y) play.Set(NEAR + Vector3i(x, y, 0), BlockData(Chest, 0).WithFace(Direction::South));
    const Vector3i cell = NEAR + Vector3i::Back;
    // The neighbour for the picture case, in the same row as the hung thing and not behind it.
    play.Set(cell + Vector3i::Right, ItemId::Chest);
    play.Set(cell, BlockData(c.Hung, 0).WithWidth(1).WithFace(Direction::South).WithOverlay(Direction::North));
    play.Screens.clear();
    play.Tap(Engine::Vec3(cell.x, cell.y, cell.z) + c.Aim);
    EXPECT_EQ(play.HasShown(PanelType::ChestPanel), c.Opens);
    // Whatever was tapped, what hangs there must stay.
    EXPECT_EQ(play.Id(cell), c.Hung);
  }
}

TEST(Hand, OpensADoorBehindATuftOfGrass) {
  using enum ItemId;
  struct Case {
    const char* Name;
    ItemId Behind;
    BlockData Plant;
    ItemId Held;
    uint8_t Variant;
    bool Sneaks, IsUsed;
  };
  // IsUsed means that the tap goes through the plant to what is behind it. Otherwise the held
  // thing is meant for the plant or its cell: the stone or the hopper takes its place, and the dye
  // changes the wheat.
  const Case cases[] = {{"a door", Wooden_door, {Shrub, 1}, Stone, 0, false, true},
                        {"a gate", Oak_fence_gate, {Shrub, 1}, Oak_Fence, 0, false, true},
                        {"a gate, for whoever builds before it", Oak_fence_gate, {Shrub, 1}, Stone, 0, true, false},
                        {"a gate behind wheat", Oak_fence_gate, {Crops, 2}, Dye, 15, false, false},
                        {"a chest, where a hopper may be meant", Chest, {Shrub, 1}, Hopper, 0, false, false}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.Name);
    TestPlay play;
    play.EndTasks();
    play.Stand(TestPlay::START);
    play.Give(c.Behind);
    // He builds it himself with a tap, so it stands the way the game places it for him.
    play.Tap(Engine::Vec3(NEAR.x, NEAR.y - 0.5f, NEAR.z));
    ASSERT_EQ(play.Id(NEAR), c.Behind);
    const Vector3i tuft = NEAR + Vector3i::Back;
    play.Set(tuft, c.Plant);
    play.Give(c.Held, 9, c.Variant);
    play.Player().Controls()->EnableSneaking(c.Sneaks);
    // A door or gate that opens changes its block, which is how its use is noticed; a chest stays
    // the same and shows a panel instead.
    const BlockData shut = play.At(NEAR);
    play.Screens.clear();
    play.Tap(ToV3(tuft) - Engine::Vec3(0, 0.1f, 0));
    EXPECT_EQ(play.At(NEAR) != shut || play.HasShown(PanelType::ChestPanel), c.IsUsed);
    // Just one of the two may react. If the door opened, the plant is untouched; if not, the plant
    // has changed.
    EXPECT_EQ(play.At(tuft) == c.Plant, c.IsUsed);
  }
}

TEST(Hand, BuildsBesideHimButNotIntoHim) {
  // Feet has its x and z in the middle of a cell, but y counts from the bottom of one. So the cell
  // (9, 6, 8) reaches from 8.5 to 9.5 in x and from 6 to 7 in y. Top is the share of its height
  // that the new block fills from below: a slab ends at 6.5.
  struct Case {
    const char* Name;
    Engine::Vec3 Feet;
    bool IsTaken;  // whether a block in the cell (9, 6, 8) would touch him
    float Top = 1;
  };
  const Case cases[] = {
      {"in the middle of the next cell", {8, 6, 8}, false},
      {"a little towards it", {8.15f, 6, 8}, false},
      {"with a shoulder in it", {8.25f, 6, 8}, true},
      {"in the middle of it", {9, 6, 8}, true},
      {"a little away from it, behind", {9.85f, 6, 8}, false},
      {"with his head in it", {9, 5, 8}, true},
      {"in the middle of it, on a slab", {9, 5.5f, 8}, true},  // he reaches into three cells
      {"on top of it", {9, 7, 8}, false},
      {"a slab at his soles", {8.25f, 6.5f, 8}, false, 0.5f},
      {"a slab at his knees", {8.25f, 6.1f, 8}, true, 0.5f},
      {"a slab at his head", {9, 5, 8}, true, 0.5f},
  };
  // He is 0.3 wide to each side. At x 8.15 he ends at 8.45, short of the cell; at 8.25 he ends at
  // 8.55 and is in it; at 9.85 he begins at 9.55, just past it. Touching the top is allowed: feet
  // at 6.5 are on the slab, feet at 6.1 are in it.
  for (const Case& c : cases)
    EXPECT_EQ(Placement::IsBuildingOnPlayer(c.Feet, 0.3f, {9, 6, 8}, c.Top), c.IsTaken) << c.Name;
}

TEST(Hand, BuildsAsNearToHimWhenHeShares) {
  constexpr Vector3i BESIDE{9, TestPlay::GROUND + 1, 8};
  TestPlay play;
  play.Stand(TestPlay::START);
  // With 0.3 to each side he reaches to 8.45 and the cell beside him begins at 8.5. Sharing the
  // game must not ask for more room than that.
  play.Player().PlayerMob()->SetPosition({8.15f, TestPlay::START.y, 8});  // a little towards that cell
  ShareGame(play.Services(), true);
  play.Give(ItemId::Cobblestone);
  play.Tap(Engine::Vec3(BESIDE.x, BESIDE.y - 0.5f, BESIDE.z));
  EXPECT_EQ(play.Id(BESIDE), ItemId::Cobblestone);
}

TEST(Hand, AButtonDigsInItsOwnFrameAndAFingerWaits) {
  TestPlay play({.GameType = KitloCore::GameType::Creative});
  play.Stand(TestPlay::START);
  play.Tick(40);
  play.Set(NEAR, ItemId::Stone);
  play.Aim({NEAR.x, NEAR.y, NEAR.z});
  BuildManager& hand = *play.Player().BuildManager();
  const Engine::Vec2 middle = play.Player().InputController()->PointerPosition();
  // A finger that has been down for just the pause may still be about to tap or to turn the look,
  // so nothing is dug yet.
  hand.ProcessHold(middle, DigRhythm::PAUSE);
  EXPECT_EQ(play.Id(NEAR), ItemId::Stone);
  play.Tick(20);
  // No tick and no frame runs between this call and the check, so the block must go within the
  // call itself.
  play.Player().HoldDig(middle, 0);
  EXPECT_EQ(play.Id(NEAR), ItemId::Air);
}

TEST(Hand, AimsAnewWhenABlockChangesWithinTheFrame) {
  TestPlay play;
  play.Stand(TestPlay::START);
  const Vector3i behind = NEAR + Vector3i::Forward;
  play.Set(behind, ItemId::Stone);
  play.Set(NEAR, ItemId::Dirt);
  play.Aim({NEAR.x, NEAR.y, NEAR.z});
  const BuildManager& hand = *play.Player().BuildManager();
  const Engine::Vec2 middle = play.Player().InputController()->PointerPosition();
  // Compared again at the end: both looks fall into one frame. A result that is kept for a whole
  // frame would still name the dirt that is gone.
  const uint64_t frame = Engine::Time::Frame();
  EXPECT_EQ(hand.GetNearestNonLiquid(middle, true).SurroundingBlock.Position(), NEAR);
  play.Set(NEAR, ItemId::Air);
  EXPECT_EQ(hand.GetNearestNonLiquid(middle, true).SurroundingBlock.Position(), behind);
  EXPECT_EQ(Engine::Time::Frame(), frame);
}

// A point on top of the ground, half a block above the middle of its cell. x and z need not be
// whole, so a test can aim at the edge of a cell.
Engine::Vec3 OnGround(float x, float z) { return {x, TestPlay::GROUND + 0.5f, z}; }

TEST(Hand, SowsAFieldFromOnePlace) {
  using enum ItemId;
  struct Case {
    ItemId Seeds, Soil, Crop;
  };
  TestPlay play;
  play.Stand(TestPlay::START);
  for (const Case& c : {Case{Seeds, Farmland, Crops}, Case{Potato_Item, Farmland, Potato_Block},
                        Case{Nether_Wart_Item, Soul_Sand_Block, Nether_Wart}}) {
    // Three by four cells of soil, and next the space above them emptied of the crop of the round
    // before.
    play.Fill({7, TestPlay::GROUND, 9}, {9, TestPlay::GROUND, 12}, BlockData(c.Soil, 0));
    play.Fill({7, TestPlay::GROUND + 1, 9}, {9, TestPlay::GROUND + 1, 12}, BlockData());
    // Just enough for the 12 cells, so a seed lost on the way leaves the last ones bare.
    play.Give(c.Seeds, 12);
    // The nearest row comes first, so the later taps have to get past crops that stand already,
    // which is the hard part.
    for (int z = 9; z <= 12; ++z)
      for (int x = 7; x <= 9; ++x) {
        play.Tap(OnGround(float(x), float(z)));
        EXPECT_EQ(play.Id({x, TestPlay::GROUND + 1, z}), c.Crop) << x << ' ' << z;
      }
  }
}

TEST(Hand, ReachesTheGroundBetweenFlowers) {
  constexpr Vector3i BARE{9, TestPlay::GROUND + 1, 11}, FLOWER{7, TestPlay::GROUND + 1, 9};
  TestPlay play;
  play.Stand(TestPlay::START);
  play.Fill({7, TestPlay::GROUND + 1, 9}, {10, TestPlay::GROUND + 1, 10}, BlockData(ItemId::Dandelion, 0));
  play.Give(ItemId::Cobblestone, 2);
  // The flowers fill the two rows before BARE, and the look has to pass between or over them to
  // the ground.
  play.Tap(OnGround(BARE.x, BARE.z));
  EXPECT_EQ(play.Id(BARE), ItemId::Cobblestone);
  // At 0.4 towards him from the middle of the flower's cell, the tap is on the ground but near its
  // edge, so the block goes into the next cell on his side.
  play.Tap(OnGround(FLOWER.x, FLOWER.z - 0.4f));
  EXPECT_EQ(play.Id(FLOWER + Vector3i::Back), ItemId::Cobblestone) << "beside the flower, and not above it";
  play.Hold(OnGround(FLOWER.x + 0.4f, FLOWER.z), 10);
  EXPECT_EQ(play.Id(FLOWER), ItemId::Air) << "the ground below a flower belongs to it";
  EXPECT_EQ(play.Id(FLOWER - Vector3i::Up), ItemId::Grass_Block);
}

TEST(Hand, TakesTheVeryKindThatStandsThere) {
  TestPlay play({.GameType = KitloCore::GameType::Creative});
  play.Stand(TestPlay::START);
  // Pairs of a block and a variant. The door is there twice, so that a pick that knows the block
  // but not its variant would fail.
  constexpr std::pair<ItemId, int> ITEMS[] = {
      {ItemId::Bed, 14}, {ItemId::Wooden_door, 0}, {ItemId::Wooden_door, 5}, {ItemId::Stone_Slab, 3}};
  for (const auto& [id, variant] : ITEMS) {
    SCOPED_TRACE(ToString(id));
    play.Give(id, 1, uint8_t(variant));
    play.Tap(Engine::Vec3(NEAR.x, NEAR.y - 0.5f, NEAR.z));
    ASSERT_EQ(play.Id(NEAR), id);
    // Something else in his hand, or the check would pass without any pick.
    play.Give(ItemId::Stone);
    // Below the middle, where a block that fills just the lower part of its cell can be met as
    // well.
    play.Aim({NEAR.x, NEAR.y - 0.3f, NEAR.z});
    play.Player().PickSameBlock(play.Player().InputController()->PointerPosition());
    const ItemPtr held = play.Player().ItemInHand();
    EXPECT_EQ(held->ItemId, id);
    EXPECT_EQ(held->DecorId, variant);
    // Makes room in NEAR for the next kind.
    play.Hold(NEAR, 40);
    play.Tick(20);
  }
}

TEST(Hand, WaterIsPickedFromOutsideOnly) {
  TestPlay play({.GameType = KitloCore::GameType::Creative});
  const Vector3i wall = NEAR + Vector3i::Forward * 2;
  play.Stand(TestPlay::START);
  play.Fill(wall - Vector3i(1, 0, 0), wall + Vector3i(1, 2, 0), BlockData(ItemId::Stone, 0));
  const auto pick = [&] {
    play.Tick(2);
    play.Aim({wall.x, wall.y + 1, wall.z});
    play.Player().PickSameBlock(play.Player().InputController()->PointerPosition());
    return play.Player().ItemInHand()->ItemId;
  };
  const BlockData water = BlockData(ItemId::Flowing_Water, 0).WithHeight(15);
  // One layer of water right before the wall, with air between it and him: what he sees is its
  // surface.
  play.Fill(wall - Vector3i(1, 0, 1), wall + Vector3i(1, 2, -1), water);
  EXPECT_EQ(pick(), ItemId::Water_Bucket);
  // Now the water reaches from behind him to the wall and he is in it, so he looks through it at
  // the stone.
  play.Fill(TestPlay::START - Vector3i(1, 0, 1), wall + Vector3i(1, 2, -1), water);
  EXPECT_EQ(pick(), ItemId::Stone);
}

TEST(Hand, AnItemOfTheCatalogueReplacesTheHeldOneInTheHotbar) {
  TestPlay play({.GameType = KitloCore::GameType::Creative});
  IClientPlayerController& player = play.Player();
  const Hotbar& hotbar = *player.Hotbar();
  player.Backpack()->Clear(true);
  player.Hotbar()->Select(1);
  // Stone comes a second time when it may still lie in the backpack; it must get back to the same
  // slot all the same.
  for (const ItemId id : {ItemId::Stone, ItemId::Dirt, ItemId::Stone}) {
    SCOPED_TRACE(ToString(id));
    player.SelectItemInCreativeBackpack(ItemSet::GetItemClone(id, 0, 1));
    ASSERT_TRUE(player.ItemInHand());
    EXPECT_EQ(player.ItemInHand()->ItemId, id);
    // One was asked for, a full stack is what he gets.
    EXPECT_EQ(player.ItemInHand()->StackCount(), player.ItemInHand()->MaxStackCount());
    // The other slots stay empty, so choosing replaces the item and does not fill up the row.
    for (int slot = 0; slot < hotbar.Size(); ++slot) EXPECT_EQ(hotbar.GetItemInSlot(slot) != nullptr, slot == 1);
  }
  EXPECT_GT(play.Carries(ItemId::Dirt), 1) << "stays in the backpack";
}

// To within a frame, however long frames are.
TEST(Hand, ADigTakesItsTimeAtEveryFrameRate) {
  // Notes the first dig: when it began, how long it was said to take and when it stopped.
  struct Watch {
    double Begin = 0, End = 0;
    float Announced = 0;
    void Start(float seconds) { Begin = Engine::Time::Now(), Announced = seconds; }
    // A stop before any start, or a second one, is left out, so End keeps the moment that belongs
    // to Begin.
    void Stop() {
      if (Begin > 0 && End == 0) End = Engine::Time::Now();
    }
  };
  for (const int rate : {20, 60, 144}) {
    // Each frame lasts 1 / rate seconds of game time, so the test does not depend on the speed of
    // the machine.
    TestGame game({}, 1 / float(rate));
    const std::shared_ptr<GameData> record = TestGame::NewWorld();
    record->WorldData.GameType = KitloCore::GameType::Survival;
    game.Enter(record);
    ServiceLocator& services = game.Locator();
    game.RunUntil([&] { return services.World()->IsWorldBuilded() && services.World()->IsSettled(); });
    auto& player = dynamic_cast<ClientPlayerController&>(*services.Network()->PlayerManager().GetLocalPlayer());
    player.Teleportation()->TeleportTo(TestPlay::START, true);
    player.PutLook(0, 90);  // at his feet
    game.Run(rate);
    const Vector3i ground = TestPlay::START + Vector3i::Down;
    Watch watch;
    // Declared after the watch and so destroyed before it, which keeps events from reaching a
    // watch that is gone.
    Core::Subscriptions subscriptions;
    subscriptions.Add<&Watch::Start>(player.BuildManager()->OnDigStart, &watch);
    subscriptions.Add<&Watch::Stop>(player.BuildManager()->OnDigStop, &watch);
    // Gives up after five seconds. The time held grows by one frame each round, so at 20 frames a
    // second it is 0.5 at the tenth.
    for (int frame = 1; frame < 5 * rate && watch.End == 0; ++frame) {
      player.Controls()->OnDigBlock(player.InputController()->PointerPosition(), float(frame) / float(rate));
      game.Run();
    }
    EXPECT_EQ(services.World()->GetBlock(ground).ItemId(), ItemId::Air) << rate;
    EXPECT_GT(watch.Announced, 0.5f) << rate;
    // One frame of leeway, as a stop is seen at a frame's end, and a hundredth more for rounding:
    // about 0.05 seconds at rate 20 and 0.007 at rate 144.
    EXPECT_NEAR(watch.End - watch.Begin, watch.Announced, 1.01 / rate) << rate;
  }
}

TEST(Hand, ANewBoatCanBeBoardedAtOnce) {
  TestPlay play;
  play.Stand(TestPlay::START);
  play.Give(ItemId::Boat);
  play.Tap(Engine::Vec3(NEAR.x, NEAR.y - 0.5f, NEAR.z));
  // The boat has left his hand and so is in the world. No further tick is given after the tap,
  // since it has to be chosen at once.
  ASSERT_EQ(play.Carries(ItemId::Boat), 0);
  ASSERT_TRUE(play.Player().EntitySelected());
  EXPECT_EQ(play.Player().EntitySelected()->Id(), EntityId::Boat);
}

TEST(Hand, ADigThatIsBrokenOffLeavesTheBlock) {
  TestPlay play;
  play.Stand(TestPlay::START);
  play.Set(NEAR, ItemId::Dirt);
  // Long enough to begin and too short to finish. The 60 ticks after the release would be more
  // than dirt needs, so a dig that ran on by itself would show.
  play.Hold(NEAR, 12);
  play.Player().StopDig();
  play.Tick(60);
  EXPECT_EQ(play.Id(NEAR), ItemId::Dirt);
}

// People let go of the button a moment after a block is gone. Whoever holds on, or presses again, means what comes
// next.
TEST(Hand, SparesForAMomentWhatStandsBehindADugBlock) {
  using enum ItemId;
  constexpr int LATE = 8, MEANT = 24;  // ticks for which he holds on
  constexpr Vector3i BEHIND = NEAR + Vector3i(0, 0, 1);
  const std::pair<ItemId, BlockData> pairs[] = {{Melon_block, BlockData(Melon_Stem, 8).WithFace(Direction::South)},
                                                {Pumpkin, BlockData(Pumpkin_Stem, 8).WithFace(Direction::South)},
                                                {Dirt, BlockData(Sapling, 0)},
                                                {Oak_Fence, BlockData(Torch, 0).WithWidth(1)}};
  TestPlay play;
  play.EndTasks();
  play.Stand(NEAR - Vector3i(0, 0, 2));
  const Engine::Vec2 middle = play.Player().InputController()->PointerPosition();
  // Holds one press on a block until it is gone and for longer more ticks. gone is 1 in the tick
  // in which the block goes and grows by one with each further tick, so 0 lets go at once and 8
  // holds on for eight. The cap of 100 ends a dig that does not succeed.
  const auto press = [&](Vector3i block, int longer) {
    const ItemId id = play.Id(block);
    play.Aim(ToV3(block));
    int gone = 0;
    for (int tick = 0; tick < 100 && gone <= longer; ++tick) {
      // The time starts at zero with each call, which makes it a new press.
      play.Player().HoldDig(middle, float(tick) * IVantorEvents::TickInterval);
      play.Tick();
      gone += play.Id(block) != id;
    }
    play.Player().StopDig();
  };
  for (const auto& [front, behind] : pairs) {
    SCOPED_TRACE(ToString(behind.ItemId()));
    // A stem needs farmland to stand on; the sapling and the torch get dirt.
    play.Set(BEHIND - Vector3i::Up, behind.ItemId() == Melon_Stem || behind.ItemId() == Pumpkin_Stem ? Farmland : Dirt);
    play.Set(BEHIND, behind);
    // Three times in a row, as the thing behind must not wear down bit by bit from presses that
    // each end in time.
    for (int time = 0; time < 3; ++time) {
      play.Player().Backpack()->Clear(false);  // what he harvests comes into his empty hand
      play.Set(NEAR, front);
      press(NEAR, LATE);
      EXPECT_EQ(play.Id(NEAR), Air);
      EXPECT_EQ(play.Id(BEHIND), behind.ItemId());
    }
    press(BEHIND, 0);
    EXPECT_EQ(play.Id(BEHIND), Air) << "a new press";
    play.Set(BEHIND, behind);
    play.Set(NEAR, front);
    // The same press as before, but held for 24 ticks after the block is gone, which is long
    // enough to be meant.
    press(NEAR, MEANT);
    EXPECT_EQ(play.Id(BEHIND), Air) << "held on";
  }
}

TEST(Hand, HeldOnFromMelonToMelonSparesTheStemsBetween) {
  TestPlay play;
  play.EndTasks();
  play.Stand(NEAR - Vector3i(0, 0, 2));
  const Vector3i first = NEAR - Vector3i(2, 0, 0), last = NEAR + Vector3i(2, 0, 0), row = Vector3i::Forward;
  play.Fill(first + row - Vector3i::Up, last + row - Vector3i::Up, BlockData(ItemId::Farmland, 0));
  play.Fill(first + row, last + row, BlockData(ItemId::Melon_Stem, 8).WithFace(Direction::South));
  // Lives outside the lambda and grows over all calls, so the whole way along the row is one press
  // that is not let go.
  float held = 0;
  // Aims at a cell and holds until it is empty or the ticks are used up, whichever comes first.
  const auto hold = [&](Vector3i aim, int ticks) {
    play.Aim(ToV3(aim));
    for (; ticks > 0 && play.Id(aim) != ItemId::Air; --ticks, held += IVantorEvents::TickInterval) {
      play.Player().HoldDig(play.Player().InputController()->PointerPosition(), held);
      play.Tick();
    }
  };
  // Melons at x 6, 8 and 10; the cells 7 and 9 stay empty, so between two melons he looks at the
  // stem behind.
  for (int x = first.x; x <= last.x; x += 2) play.Set({x, NEAR.y, NEAR.z}, ItemId::Melon_block);
  for (int x = first.x; x <= last.x; x += 2) {
    hold({x, NEAR.y, NEAR.z}, 60);
    if (x < last.x) hold(Vector3i(x + 1, NEAR.y, NEAR.z) + row, 10);  // on his way
  }
  for (int x = first.x; x <= last.x; ++x) {
    EXPECT_EQ(play.Id({x, NEAR.y, NEAR.z}), ItemId::Air) << x;
    EXPECT_EQ(play.Id(Vector3i(x, NEAR.y, NEAR.z) + row), ItemId::Melon_Stem) << x;
  }
  // The stem was spared because he moved on, not because stems cannot be dug: 30 ticks on the last
  // one remove it.
  hold(last + row, 30);
  EXPECT_EQ(play.Id(last + row), ItemId::Air) << "held on there";
}

TEST(Hand, SweepsOverRipeWheatWithoutAPause) {
  constexpr int EARS = 5, EACH = 6;  // ticks from one to the next
  TestPlay play;
  play.EndTasks();
  play.Stand(TestPlay::START);
  const Vector3i first = TestPlay::START + Vector3i(0, 0, 1), last = first + Vector3i(0, 0, EARS - 1);
  // The ears stand in a line away from him, so each one hides the next until it is gone.
  play.Fill(first - Vector3i::Up, last - Vector3i::Up, BlockData(ItemId::Farmland, 0));
  play.Fill(first, last, BlockData(ItemId::Crops, 7));
  int ticks = 0;
  // ticks runs on over all the ears. It is the time held as well as the sum that is checked: 5
  // ears at 6 ticks allow 30.
  for (Vector3i ear = first; ear.z <= last.z && ticks < 100; ++ear.z)  // each is seen where the last one was
    for (play.Aim(ToV3(ear)); play.Id(ear) == ItemId::Crops && ticks < 100; ++ticks) {
      play.Player().HoldDig(play.Player().InputController()->PointerPosition(), float(ticks) * 0.05f);
      play.Tick();
    }
  EXPECT_LE(ticks, EARS * EACH);
}

TEST(Hand, TakesUpALineOfRailsAndWiresWithoutAPause) {
  constexpr int SOON = 6;  // ticks
  constexpr Vector3i RAIL = TestPlay::START + Vector3i(0, 0, 1), WIRE = RAIL + Vector3i(0, 0, 1);
  TestPlay play;
  play.EndTasks();
  play.Stand(TestPlay::START);
  play.Set(RAIL, BlockData(ItemId::Rail, 0).WithHeight(1));
  play.Set(WIRE, BlockData(ItemId::Redstone, 0).WithHeight(1));
  int held = 0;
  // Goes on with the same press for at most so many ticks. The end is counted from held, so the
  // second call does not lose the ticks the first one used.
  const auto dig = [&](Vector3i block, int most) {
    play.Aim(OnGround(block.x, block.z));
    for (const int end = held + most; play.Id(block) != ItemId::Air && held < end; ++held) {
      play.Player().HoldDig(play.Player().InputController()->PointerPosition(), float(held) * 0.05f);
      play.Tick();
    }
    EXPECT_EQ(play.Id(block), ItemId::Air);
  };
  dig(RAIL, 40);
  // The rail gets 40 ticks, the wire just 6: a pause after the first dig would use these up.
  dig(WIRE, SOON);  // seen all the time, over the rail
}

TEST(Hand, AnotherToolDigsAtItsOwnSpeed) {
  TestPlay play;
  play.Stand(TestPlay::START);
  play.Set(NEAR, ItemId::Stone);
  // Not enough for stone by hand. The pickaxe comes in the middle of it and must neither inherit
  // the slow pace nor be worn for both digs.
  play.Hold(NEAR, 20);
  const ItemPtr pickaxe = play.Give(ItemId::Diamon_Pickaxe);
  const float isNew = pickaxe->ItemProperties.Durability();
  play.Hold(NEAR, 30);
  EXPECT_EQ(play.Id(NEAR), ItemId::Air);
  EXPECT_EQ(play.Player().ItemInHand()->ItemProperties.Durability(), isNew - 1) << "one block wears it once";
}

TEST(Hand, OnlyAnotherToolBeginsADigAnew) {
  using enum ItemId;
  // Digs is the number of starts expected in one hold: 1 if the change of items lets the dig go
  // on, 2 if it begins anew. Dirt and an apple dig like an empty hand; the pickaxe and the sword
  // do not.
  struct Case {
    ItemId Held, Next;
    int Digs;
  };
  constexpr Case CASES[] = {{Air, Dirt, 1},         {Dirt, Air, 1},         {Dirt, Apple, 1},
                            {Air, Iron_Pickaxe, 2}, {Iron_Pickaxe, Air, 2}, {Iron_Sword, Dirt, 2}};
  constexpr int EMPTY = 5;  // a quick slot
  TestPlay play;
  play.EndTasks();
  play.Stand(TestPlay::START);
  int digs = 0;
  // The subscription is kept in a variable so that it lasts as long as the counting does.
  const auto begun = play.Player().BuildManager()->OnDigStart.Subscribe([&](float) { ++digs; });
  const auto take = [&](ItemId id) { id == Air ? play.Player().Hotbar()->Select(EMPTY) : void(play.Give(id)); };
  // Asks goesOn before each tick, and the caller uses that moment to change the item or the aim in
  // the middle of a press. The rest at the end keeps one round from running into the next.
  const auto hold = [&](const std::function<bool(int)>& goesOn) {
    digs = 0;
    for (int tick = 0; goesOn(tick); ++tick) {
      play.Player().HoldDig(play.Player().InputController()->PointerPosition(), float(tick) * 0.05f);
      play.Tick();
    }
    play.Player().StopDig();
    play.Tick(20);
  };
  for (const Case& c : CASES) {
    SCOPED_TRACE(ToString(c.Held) + " " + ToString(c.Next));
    play.Player().Backpack()->Clear(false);
    take(c.Held);
    // A hard block, because one that broke within the 40 ticks could let another dig begin and
    // spoil the count.
    play.Set(NEAR, Obsidian);
    play.Aim(ToV3(NEAR));
    hold([&](int tick) {
      if (tick == 20) take(c.Next);
      return tick < 40;
    });
    EXPECT_EQ(digs, c.Digs);
  }

  // Now two blocks in one press: when the upper one is gone, he looks at the lower. The dirt that
  // comes into his empty hand changes the item while he digs, which must not add a third start.
  play.Player().Backpack()->Clear(false);
  play.Player().Hotbar()->Select(0);
  const Vector3i next = TestPlay::START + Vector3i::Forward, first = next + Vector3i::Up;
  play.Fill(next, first, BlockData(Dirt, 0));
  hold([&](int tick) {
    play.Aim(ToV3(play.Id(first) == Air ? next : first));
    return tick < 60 && play.Id(next) != Air;
  });
  EXPECT_EQ(digs, 2);
  ASSERT_TRUE(play.Player().ItemInHand()) << "the first one has come into his hand";
  EXPECT_EQ(play.Id(next), Air);
}

TEST(Hand, WaterAtHisFeetDoesNotSlowDigging) {
  TestPlay play;
  play.Stand(TestPlay::START);
  const Vector3i head = TestPlay::START + Vector3i::Up;
  play.Set(TestPlay::START, ItemId::Flowing_Water);
  play.Set(head, ItemId::Dirt);
  // Forty ticks do for dirt by hand; if the water at his feet slowed him like water over his head,
  // the block would still be there.
  play.Hold(head, 40);
  EXPECT_EQ(play.Id(head), ItemId::Air);
}

TEST(Hand, TheOutlineFitsTheBlock) {
  using Engine::Vec3;
  // Center is measured from the middle of the cell, and Size is a little more than the block, so a
  // cube of 1 gets 1.01 and the outline does not lie in its faces.
  struct Case {
    const char* Name;
    BlockData Block;
    Vec3 Center, Size;
  };
  // The fence alone reaches 0.205 to each side. With an arm to the West the box goes from -0.1475
  // - 0.3525 = -0.5, the edge of the cell, to 0.205. For the door, a center 0.5 lower and a height
  // of 2.01 take in both halves.
  const BlockData fence(ItemId::Oak_Fence, 0), slab = BlockData(ItemId::Stone_Slab, 0).WithHeight(7);
  BlockData ofPlan = slab.WithAdditional(1);
  ofPlan.SetIsBlueprint(true);
  const Case cases[] = {
      {"cube", {ItemId::Stone, 0}, {0, 0, 0}, Vec3(1.01f)},
      {"lower slab", slab, {0, -0.25f, 0}, {1.01f, 0.51f, 1.01f}},
      {"upper slab", slab.WithAdditional(1), {0, 0.25f, 0}, {1.01f, 0.51f, 1.01f}},
      {"upper slab of a building plan", ofPlan, {0, 0.25f, 0}, {1.01f, 0.51f, 1.01f}},
      {"fence", fence, {0, 0, 0}, {0.41f, 1.01f, 0.41f}},
      {"fence to the West", fence.WithAdditional(1), {-0.1475f, 0, 0}, {0.705f, 1.01f, 0.41f}},
      {"flower", {ItemId::Dandelion, 0}, {0, -0.09375f, 0}, {0.4475f, 0.8225f, 0.4475f}},
      {"pane", {ItemId::Glass_Pane, 0}, {0, 0, 0}, Vec3(1.01f)},
      {"ripe crops", {ItemId::Crops, 7}, {0, 0, 0}, Vec3(1.01f)},
      {"upper half of a door",
       BlockData(ItemId::Wooden_door, 1).WithOverlay(Direction::East),
       {0.40625f, -0.5f, 0},
       {0.1975f, 2.01f, 1.01f}},
  };
  for (const Case& c : cases) {
    const std::optional<BlockBox> box = CubeCursor::BoxOf(c.Block);
    ASSERT_TRUE(box) << c.Name;
    EXPECT_LT(glm::length(box->Center - c.Center), 1e-4f) << c.Name;
    EXPECT_LT(glm::length(box->Size - c.Size), 1e-4f) << c.Name;
  }
  // Not every block has an outline, so whoever calls BoxOf has to look whether there is a box.
  EXPECT_FALSE(CubeCursor::BoxOf(BlockData(ItemId::Wall_Sign, 0).WithFace(Direction::Up)));
}

class CracksTest : public Testing::Offscreen {};

TEST_F(CracksTest, SpreadEvenIfNothingFollowsThem) {  // as on doors that zombies break
  WorldObjects objects;
  objects.LoadGameObjects();
  const Engine::Ref<CubeCursor> cursor = CubeCursor::Make(objects, nullptr);
  ASSERT_TRUE(cursor);
  cursor->Show(NEAR, BlockData(ItemId::Wooden_door, 0));
  // Told once that the dig takes 0.9 seconds; from here on just frames run, and the cracks must
  // spread without another call.
  cursor->Dig(true, 0.9f, {});
  // Reads from the material which picture of the cracks is shown. Times 32 turns the offset into a
  // column; without an offset it gives -1, which fails the check.
  const auto column = [&] {
    const auto* offset =
        cursor->Object().Find<Engine::MeshRenderer>()->Material()->Find(Engine::Property("_MainTexOffset"));
    return offset ? std::get<Engine::Vec4>(*offset).x * 32 : -1;
  };
  EXPECT_EQ(column(), CubeCursor::X);
  App.RunFrame();
  // One second of game time is more than the 0.9 of the dig, so the cracks have come to their last
  // picture and must stay there instead of running past it.
  for (const double start = Engine::Time::Now(); Engine::Time::Now() < start + 1;) App.RunFrame();
  EXPECT_EQ(column(), CubeCursor::X + CubeCursor::SpriteCount - 1);
}

}  // namespace
}  // namespace Qel::Quarvo
