// The land from above: what it hides of the world comes back, and one step closes it.
#include <gtest/gtest.h>

#include "engine/assets/Bitmap.h"
#include "engine/gfx/Camera.h"
#include "engine/gfx/Mesh.h"
#include "engine/gfx/RenderTarget.h"
#include "engine/platform/Window.h"
#include "player/life/PlayerTeleportationController.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/TestGame.h"
#include "ui/framework/UIManager.h"
#include "ui/map/MapEdge.h"
#include "ui/map/MinimapPanel.h"
#include "world/BlockChangedData.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

// Opens the map in an offscreen game and checks what it hides, draws and gives back to the world.
// The fixture enters a world and waits until it is built and loaded; small helpers then open the
// map, send touches and count hidden chunklets. Tests that need other land collect their block
// changes and apply them in one go, then compare chunklet flags, corners of the edge mesh or whole
// pictures. Frames are run where the game needs time to follow.
class MapTest : public testing::Test {
 protected:
  MapTest() : Game({.RenderDistance = 5}, 0.05f, false, TestGame::Output::Offscreen) {
    Game.Enter();
    // The tests compare exact numbers of chunklets and columns, so the world has to be complete
    // before they start.
    Game.RunUntil([this] { return Game.Locator().World()->IsWorldBuilded(); });
    Game.RunUntil([] { return UIManager::Instance().LoadingScreenPanel.Pending() == 0; });
    Game.Run(20);
  }
  IClientPlayerController& Player() {
    // Casting to a reference throws if the local player is of another kind, so no null has to be
    // handled.
    return dynamic_cast<IClientPlayerController&>(*Game.Locator().Network()->PlayerManager().GetLocalPlayer());
  }
  MinimapPanel& Open() {
    MinimapPanelOptions options;
    options.Player = &Player();
    UIManager::Instance().Show(PanelType::MinimapPanel, std::move(options));
    // The screen gets three frames before it is used. The cast below throws if another panel is
    // active, which ends the test at once.
    Game.Run(3);
    return dynamic_cast<MinimapPanel&>(*UIManager::Instance().ActivePanel());
  }
  int Hidden() {  // chunklets that nobody else can show
    int count = 0;
    for (Chunk* chunk : Game.Locator().World()->GetAllChunks())
      for (const Chunklet& chunklet : chunk->Chunklets()) count += !chunklet.CanChangeRenderState;
    return count;
  }
  void Touch(Engine::RawEvent::Kind what, int finger, Engine::Vec2 place) {
    // One event is raised and the game is run before the next, so a series of touches is handled
    // step by step.
    Game.App().Window()->Received.Raise({.What = what, .Id = finger, .Position = place});
    Game.Run();
  }

  TestGame Game;
};

TEST_F(MapTest, ShowsTheSurfaceAndGivesTheWorldBack) {
  // Nothing is hidden at first, so the later count comes from the map alone.
  EXPECT_EQ(Hidden(), 0);
  Open();
  // A column has eight chunklets. On a plain only one holds the surface, which leaves seven hidden
  // in each column.
  EXPECT_EQ(Hidden(), Game.Locator().World()->GetAllChunksCount() * 7) << "a plain is one chunklet high";
  UIManager::Instance().RaiseBackClicked();
  EXPECT_EQ(Hidden(), 0);

  Open();
  // Two blocks are enough to close the map without a click on back, and the chunklets must be
  // given back on this way too.
  Player().Teleportation()->TeleportTo(Player().CurrentPosWorld() + Vector3i(2, 0, 0), true);
  Game.Run(2);
  EXPECT_EQ(UIManager::Instance().ActivePanel()->Type(), PanelType::PlayerHUDPanel) << "he has made a step";
  EXPECT_EQ(Hidden(), 0);
}

TEST_F(MapTest, TheFloorShowsThroughDeepWater) {
  IWorld& world = *Game.Locator().World();
  Chunk& column = *world.GetChunk(Player().CurrentPosChunk());
  constexpr int SURFACE = 17;  // in the second chunklet, the floor is in the first
  BlockChangedData sea;
  // Fills each of the column's cells from just above the ground up to the surface with water.
  for (int x = 0; x < Chunk::SIZE_X; ++x)
    for (int z = 0; z < Chunk::SIZE_Z; ++z)
      for (int y = column.GetHeight(x, z) + 1; y <= SURFACE; ++y)
        sea.Add({world.GetBlockDataPosition(&column, {x, y, z}), BlockDatas::WaterBlock});
  world.Apply(sea);
  Open();
  std::string shown;
  // One digit for each chunklet, lowest first. The two ones are the floor and the water's surface;
  // the six above are hidden.
  for (const Chunklet& chunklet : column.Chunklets()) shown += chunklet.CanChangeRenderState ? '1' : '0';
  EXPECT_EQ(shown, "11000000");
}

TEST_F(MapTest, OneFingerTurnsAndTwoZoom) {
  using Kind = Engine::RawEvent::Kind;
  const MinimapPanel& map = Open();
  // A function, because the angle must be read anew after each touch.
  const auto pitch = [&] { return map.Camera()->Pose().Euler().x; };
  Touch(Kind::TouchDown, 1, {100, 60});
  Touch(Kind::TouchMove, 1, {100, 170});
  // Drags a little further after the long move, to show that the angle stays at its limit.
  Touch(Kind::TouchMove, 1, {100, 175});
  EXPECT_NEAR(pitch(), MinimapPanel::MinRotationX, 0.01f);
  const float size = map.Camera()->OrthographicSize;
  Touch(Kind::TouchDown, 2, {160, 90});
  // The first finger rests at (100, 175). The second goes from about 104 pixels away to 253 and
  // then 267, and spreading the fingers must make the visible area smaller.
  Touch(Kind::TouchMove, 2, {300, 20});
  Touch(Kind::TouchMove, 2, {310, 10});
  EXPECT_LT(map.Camera()->OrthographicSize, size);
  const float turned = map.Camera()->Pose().Euler().y;
  Touch(Kind::TouchUp, 2, {310, 10});
  // The first finger has been down all along, but its move must not turn the map once a second one
  // has joined in.
  Touch(Kind::TouchMove, 1, {20, 100});
  EXPECT_EQ(map.Camera()->Pose().Euler().y, turned) << "until both fingers are up";
}

TEST_F(MapTest, AWedgePointsWhereThePlayerLooksHoweverTheMapIsTurned) {
  using Kind = Engine::RawEvent::Kind;
  const MinimapPanel& map = Open();
  // The map stays open, so the turns add up: first none at all, then one by 120 pixels, then
  // another by 400.
  for (const float drag : {0.0f, 120.0f, 400.0f}) {
    Touch(Kind::TouchDown, 1, {100, 60});
    Touch(Kind::TouchMove, 1, {100 + drag, 60});
    Touch(Kind::TouchUp, 1, {100 + drag, 60});
    Game.Run(2);
    const Engine::Vec3 here = Player().TrPosition(), look = Player().TrForward();
    // Projects the player's place and a point ahead of him, at the same height, onto the screen.
    // The difference is his direction as the map shows it.
    const Engine::Vec2 way = Engine::Vec2(map.Camera()->WorldToScreen(here + Engine::Vec3(look.x, 0, look.z) * 5.0f)) -
                             Engine::Vec2(map.Camera()->WorldToScreen(here));
    const Engine::Vec3 wedge = Engine::FindPart(map.Root(), "PlayerMark/Look")->Pose.Up();
    // A dot product above 0.99 allows about eight degrees between the two directions.
    EXPECT_GT(Engine::Dot(Engine::Normalize(way), Engine::Vec2(wedge)), 0.99f) << drag;
  }
}

TEST_F(MapTest, CavesBelowItsEdgeDoNotShow) {
  const auto picture = [&] {
    const MinimapPanel& map = Open();
    Game.Run(20);  // until all land has faded in
    // Read while the map is still open, then kept as a copy, so the two pictures can be compared
    // after it has closed.
    const Engine::Bitmap seen = map.Camera()->Target->Read();
    UIManager::Instance().RaiseBackClicked();
    Game.Run(3);
    return seen;
  };
  const Engine::Bitmap before = picture();
  IWorld& world = *Game.Locator().World();
  BlockChangedData cave;
  for (Chunk* column : world.GetAllChunks())
    for (int i = 0; i < Chunk::SIZE_X * Chunk::SIZE_Z; ++i) {
      // The index covers the 256 cells of a column: 37 gives x 5 and z 2. The block just below the
      // top one is taken, so the surface stays whole as a roof over the cave.
      const Vector3i cell(column->WorldPos().Pos.x + i % 16, column->GetHeight(i % 16, i / 16) - 1,
                          column->WorldPos().Pos.z + i / 16);
      const BlockDataPosition place = world.GetBlockDataPosition(DimensionType::Upper, cell);
      cave.Add({place, BlockDatas::AirBlock});
    }
  world.Apply(cave);
  // Gives the world time to follow the change before the second picture is taken.
  Game.Run(60);
  const Engine::Bitmap after = picture();
  int differing = 0;
  for (int y = 0; y < before.Height(); ++y)
    for (int x = 0; x < before.Width(); ++x) differing += before.At(x, y) != after.At(x, y);
  EXPECT_EQ(differing, 0);
}

TEST_F(MapTest, NothingHangsBelowWhereThereIsNoLand) {
  IWorld& world = *Game.Locator().World();
  Chunk& column = *world.GetAllChunks().front();
  const auto corners = [&] {
    // Only this column counts as part of the map, so it has an edge on all four sides.
    return MakeMapEdge(world, [&](const Chunk& other) { return &other == &column; })->VertexCount();
  };
  // Four corners for each wall make 512 in all.
  EXPECT_EQ(corners(), 4 * 16 * 2 * 4) << "two walls below each of 16 blocks on four sides";
  BlockChangedData away;
  // Clears the column from its top block down to height 0, so that no block is left from which a
  // wall could hang.
  for (int x = 0; x < Chunk::SIZE_X; ++x)
    for (int z = 0; z < Chunk::SIZE_Z; ++z)
      for (int y = column.GetHeight(x, z); y >= 0; --y)
        away.Add({world.GetBlockDataPosition(&column, {x, y, z}), BlockDatas::AirBlock});
  world.Apply(away);
  Game.Run(3);
  EXPECT_EQ(corners(), 0);
}

TEST_F(MapTest, WaterUnderTreesIsSeenFromTheSide) {
  IWorld& world = *Game.Locator().World();
  Chunk& column = *world.GetAllChunks().front();
  const auto corners = [&] {
    return MakeMapEdge(world, [&](const Chunk& other) { return &other == &column; })->VertexCount();
  };
  const int before = corners(), y = column.GetHeight(0, 5);
  BlockChangedData pond;
  // The cell at x 0 lies on the border of the column, where a wall is seen. Water takes the place
  // of its top block, and the leaves hang above it with two free blocks between.
  pond.Add({world.GetBlockDataPosition(&column, {0, y, 5}), BlockData(ItemId::Flowing_Water, 0)});
  pond.Add({world.GetBlockDataPosition(&column, {0, y + 3, 5}), BlockData(ItemId::Leaves, 0)});
  world.Apply(pond);
  // Four more corners are one more wall, so the leaves must add none of their own.
  EXPECT_EQ(corners(), before + 4) << "one wall of water above the two of earth";
}

TEST(MapRadius, FollowsTheRenderDistance) {
  // The radius is the distance less 4, kept between 5 and 13: 7 would give 3 and is raised to 5,
  // 11 gives 7, and 25 would give 21 and is cut to 13.
  constexpr std::pair<int, int> CASES[] = {{7, 5}, {9, 5}, {11, 7}, {13, 9}, {15, 11}, {17, 13}, {25, 13}};
  for (const auto& [distance, radius] : CASES) EXPECT_EQ(MinimapPanel::Radius(distance), radius) << distance;
}

}  // namespace
}  // namespace Qel::Quarvo
