// From blocks to the screen: the real pipeline around a world in memory.
#include <algorithm>

#include "engine/base/Random.h"
#include "engine/gfx/Fog.h"
#include "engine/gfx/Mesh.h"
#include "engine/gfx/MeshRenderer.h"
#include "render/mesh/MeshBuilder.h"
#include "tests/render/DrawnWorld.h"

namespace Qel::Quarvo {
namespace {

using Engine::Bitmap;

class PipelineTest : public DrawnWorldTest {};

// Hills with a lake, a torch, flowers and leaves.
BlockData Hills(Vector3i p) {
  // The land repeats every 64 blocks, below zero as well.
  const int x = p.x & 63, z = p.z & 63;
  // From 8 to 11, and 4 more where x and z are both above 20. At x = 4, z = 3 it is 8 + (6 + 4) /
  // 3 = 11.
  const int height = 8 + (x * 5 % 7 + z * 3 % 5) / 3 + (x > 20 && z > 20 ? 4 : 0);
  if (p.y < height) return BlockDatas::DirtBlock;
  if (p.y == height) return BlockDatas::GrassBlock;
  // The ground here is 8 + (1 + 2) / 3 = 9 high, so the torch stands at 10, just above the water.
  if (x == 3 && z == 9 && p.y == height + 1) return BlockData(ItemId::Torch, 0).WithWidth(1);
  if (x / 4 == 2 && z / 4 == 2 && p.y < height + 5) return BlockData(ItemId::Leaves, 0);
  // Water fills up to 9, which leaves one block of it where the ground is 8 high. Leaves are
  // tested first and take its place.
  return p.y <= 9 ? BlockDatas::WaterBlock : BlockDatas::AirBlock;
}

// Goes by the size of a, so both pictures must be equally large.
int LargestDifference(const Bitmap& a, const Bitmap& b) {
  int largest = 0;
  for (size_t i = 0; i < a.Pixels().size(); ++i) largest = std::max(largest, std::abs(a.Pixels()[i] - b.Pixels()[i]));
  return largest;
}

TEST_F(PipelineTest, ThePictureIsTheSameFarFromTheOrigin) {
  auto picture = [&](int x) {
    World.Player.Place = {x, 20, 0};
    Build(2, Hills, {x, 0});
    Look(Engine::Vec3(float(x) + 8, 22, -14), Engine::Vec3(float(x) + 8, 8, 10));
    Bitmap result = Draw();
    // The next picture must begin with an empty world.
    World.World.DestroyAllChunk();
    return result;
  };
  // 102'144 is 64 * 1596, so Hills gives the same land at both places. A float of that size moves
  // in steps of 1/128, which would show if corners were computed from the origin.
  const Bitmap here = picture(0), far = picture(102'144);
  EXPECT_NE(here.At(240, 40), here.At(240, 260)) << "there is something to see";
  EXPECT_LE(LargestDifference(here, far), 2);
}

TEST_F(PipelineTest, AnOlderMeshNeverReplacesANewerOne) {
  Build(1, [](Vector3i) { return BlockDatas::AirBlock; });
  Engine::Time::UseVirtualClock(0);  // the machine's clock, so that workers race each other
  Engine::Random random(3);
  int standing = 0;
  for (int round = 0; round < 300; ++round) {
    // Urgent and ordinary builds of one chunklet overtake each other; each block adds six faces.
    const Vector3i place(standing % 8 * 2, 1 + standing / 64 * 2, standing / 8 % 8 * 2);
    // Places are two apart on each axis, so no faces touch or merge. Even the last, number 299,
    // lies at 6, 9, 10 and thus in the same chunklet.
    World.World.SetBlock(DimensionType::Upper, place, BlockDatas::DirtBlock, true, random.Next(2) == 0);
    ++standing;
    World.Loop.RunFrame();
  }
  Settle();
  // Six faces of four corners for each block, 7200 in the end; a stale mesh left standing would
  // have fewer.
  EXPECT_EQ(ObjectAt({0, 0, 0})->Filter()->VertexCount(), standing * 24);
}

TEST_F(PipelineTest, WhatIsTakenAwayLeavesNoGhost) {
  Build(1, [](Vector3i) { return BlockDatas::AirBlock; });
  World.Set({8, 40, 8}, BlockDatas::DirtBlock);
  Settle();
  Look({8, 40, 3}, {8, 40, 8});
  const Bitmap with = Draw();
  World.Set({8, 40, 8}, BlockDatas::AirBlock);
  Settle();
  const Bitmap without = Draw();
  EXPECT_NE(with.At(240, 135), without.At(240, 135));
  ChunkletGO& object = *ObjectAt({8, 40, 8});
  // Hidden once the delay has passed and then shown again, with no block changed in between, so an
  // old mesh kept anywhere would come back to light.
  object.Judge(false, 0);
  object.Cull(ChunkletGO::HIDE_DELAY);
  object.Judge(true, 100);
  object.Cull(101);
  EXPECT_EQ(LargestDifference(Draw(), without), 0) << "not even after it was culled and shown again";
}

TEST_F(PipelineTest, ColumnsAreCompleteWithoutDrawing) {
  struct Silent : TestNetwork {
    bool IsRenderOff() const override { return true; }
  } network;
  network.Players.AddLocalPlayer(World.Player);
  World.Services.Set().Network = &network;
  Build(1, TestWorld::FlatLand);
  EXPECT_TRUE(World.World.GetChunk(Vector2i(0, 0))->IsRendered());
  EXPECT_EQ(ObjectAt({0, 0, 0}), nullptr);
  // The network is a local variable, so the services must let go of it before the test ends.
  World.Services.Set().Network = &World.Network;
}

// --- Culling

TEST_F(PipelineTest, HidingWaitsAndShowingDoesNot) {
  Build(0, TestWorld::FlatLand);
  ChunkletGO& object = *ObjectAt({0, 0, 0});
  struct Step {
    const char* Name;
    int64_t Tick;
    int Verdict;  // of the culler; -1: none
    bool IsShown;
  };
  // Hiding takes 40 ticks from the first request: 1039 is too early after 1000, while 1140 is
  // enough after 1100. Being seen at 1039 cancels the wait, or the object would be gone at 1100.
  constexpr Step STEPS[] = {{"asked to hide", 1000, 0, true},
                            {"not yet", 1039, 0, true},
                            {"seen again", 1039, 1, true},
                            {"stays", 1100, -1, true},
                            {"asked once more", 1100, 0, true},
                            {"hidden", 1140, -1, false},
                            {"seen: with the next tick", 1141, 1, true}};
  for (const Step& step : STEPS) {
    if (step.Verdict >= 0) object.Judge(step.Verdict, step.Tick);
    object.Cull(step.Tick);
    EXPECT_EQ(object.RendererEnabled(), step.IsShown) << step.Name;
  }
}

TEST_F(PipelineTest, CullingHidesMuchButNothingThatIsSeen) {
  // A closed room below the hills.
  auto cells = [](Vector3i p) {
    // Moved up by 26, the hills start at their own height 8, where there is ground everywhere, so
    // they join the dirt below without a gap.
    if (p.y >= 34) return Hills(p - Vector3i(0, 26, 0));
    const bool isRoom = p.y > 4 && p.y < 10 && p.x > 2 && p.x < 13 && p.z > 2 && p.z < 13;
    return isRoom ? BlockDatas::AirBlock : BlockDatas::DirtBlock;
  };
  Build(3, cells);
  auto shown = [&] {
    int count = 0;
    // A chunklet without an object has nothing to show and is left out.
    for (Chunk* chunk : World.World.GetAllChunks())
      for (Chunklet& chunklet : chunk->Chunklets())
        if (auto* object = static_cast<ChunkletGO*>(chunklet.ChunkletGo())) count += object->RendererEnabled();
    return count;
  };
  const int all = shown();
  struct Case {
    const char* Name;
    Engine::Vec3 From, At;
    int AtMost;
  };
  // In the room a few chunklets must do; outside it is enough that at least one is hidden.
  const Case CASES[] = {{"in the room", {5, 7, 5}, {12, 6, 12}, 10}, {"outside", {8, 50, -14}, {8, 36, 10}, all - 1}};
  for (const Case& c : CASES) {
    Look(c.From, c.At);
    // With culling off everything must come back, also what the case before has hidden. That
    // picture is then the measure for the culled one.
    Culler->SetCullingIsOn(false);
    World.Frame(2);
    EXPECT_EQ(shown(), all) << c.Name;
    const Bitmap everything = Draw();
    Culler->SetCullingIsOn(true);
    Culler->UpdatePosition(c.From, true);
    // Hiding is delayed, so frames have to pass before the number can fall.
    World.Frame(60);
    EXPECT_LE(shown(), c.AtMost) << c.Name;
    EXPECT_LE(LargestDifference(Draw(), everything), 6) << c.Name;  // the water moves
  }
}

TEST_F(PipelineTest, AWallThatIsDugAwayShowsNothingButWhatLiesBehindIt) {
  // Two closed rooms deep in the ground, with a wall on the border between two columns.
  auto cells = [](Vector3i p) {
    // The rooms span x 3 to 30 and 33 to 44. The wall is two thick, one block in each column, so
    // opening it needs new meshes on both sides of the border.
    const bool isRoom = p.y > 4 && p.y < 10 && p.z > 2 && p.z < 13 && p.x > 2 && p.x < 45 && p.x != 31 && p.x != 32;
    return p.y > 40 || isRoom ? BlockDatas::AirBlock : BlockDatas::DirtBlock;
  };
  Build(3, cells);
  const Engine::Vec3 eyes(14, 7, 7);
  Look(eyes, {40, 7, 7});
  // Both rooms are closed, so a bright blue pixel means that the wall went before what lies behind
  // it was there.
  auto holes = [&] {
    const Bitmap picture = Draw();
    int count = 0;
    for (int y = 0; y < picture.Height(); ++y)
      for (int x = 0; x < picture.Width(); ++x) count += picture.At(x, y).B > 200;  // the sky
    return count;
  };
  auto setWall = [&](BlockData block) {
    for (int x : {31, 32})
      for (int y = 6; y < 9; ++y) World.World.SetBlock(DimensionType::Upper, {x, y, 7}, block, true, true);
  };
  for (int round = 0; round < 5; ++round) {
    Engine::Time::UseVirtualClock(0.05f);
    setWall(BlockDatas::DirtBlock);
    Settle();
    Culler->UpdatePosition(eyes, true);
    World.Frame(45);
    // The far room has to be hidden at first, or the frames below would prove nothing.
    ASSERT_FALSE(ObjectAt({40, 7, 7})->RendererEnabled());

    Engine::Time::UseVirtualClock(0);  // the machine's clock: meshes become ready at any time
    setWall(BlockDatas::AirBlock);
    for (int frame = 0; frame < 6; ++frame) {
      World.Loop.RunFrame();
      Culler->UpdatePosition(eyes, false);
      // Checked after each single frame, since a gap may last no longer than one.
      ASSERT_EQ(holes(), 0) << "round " << round << ", frame " << frame;
    }
    ASSERT_TRUE(ObjectAt({40, 7, 7})->RendererEnabled());
  }
}

TEST_F(PipelineTest, LandFadesInWhereThereIsFogAndIsThereAtOnceOnTheMap) {
  struct : IGameSettings {
    DevicePerformance Performance() const override { return DevicePerformance::High; }
  } fast;
  World.Services.Set().GameSettings = &fast;
  const auto fog = [](bool on) { Engine::Fog::Set(on, Engine::Color(1, 1, 1), 40, 60); };
  fog(true);
  World.AddColumn({0, 0, DimensionType::Upper}, Hills);
  while (!ObjectAt({0, 0, 0}) || ObjectAt({0, 0, 0})->Filter()->VertexCount() == 0) World.Loop.RunFrame();
  // The loop above stops at the first mesh that has corners, so this picture catches the land
  // while it is new.
  Look({8, 30, -6}, {8, 8, 8});
  const Bitmap fading = Draw();
  fog(false);
  // One frame without fog must be enough to show the land in full.
  World.Loop.RunFrame();
  const Bitmap map = Draw();
  Settle();
  const Bitmap whole = Draw();
  EXPECT_LE(LargestDifference(map, whole), 6);  // the water moves
  EXPECT_GT(LargestDifference(fading, whole), 60);
  // The settings in use are local and must be replaced before they go out of scope.
  World.Services.Set().GameSettings = &Settings;
}

// --- Meshes outside the world: plans and boxes

TEST_F(PipelineTest, ABuildingPlanIsMovedAndScaled) {
  auto target = Engine::SceneObject::Create("Plan")->Add<Engine::MeshRenderer>();
  const BlockData blocks[] = {BlockDatas::DirtBlock, BlockDatas::WaterBlock};
  MeshBuilder::GetBlueprintMesh(blocks, {2, 1, 1}, *target, {1, 0, 0}, 0.5f);
  const Engine::MeshPtr mesh = target->Mesh();
  // Blocks are centred on whole numbers, moved first and scaled afterwards: (-0.5 + 1) * 0.5 =
  // 0.25 and (1.5 + 1) * 0.5 = 1.25.
  EXPECT_NEAR(mesh->LocalBounds().Min.x, 0.25f, 1e-3f);
  EXPECT_NEAR(mesh->LocalBounds().Max.x, 1.25f, 1e-3f);
  // Material slots follow the submeshes that occur and not the blocks: water comes first although
  // the dirt is first in the list.
  EXPECT_EQ(target->Material(0), Objects.BlueprintPreviewMaterial(int(SubmeshID::Water)));
  EXPECT_EQ(target->Material(1), Objects.BlueprintPreviewMaterial(int(SubmeshID::GreedyOpaque)));

  const int vertices = mesh->VertexCount();
  // One block for a box of two: the call must leave the mesh on the target as it was.
  MeshBuilder::GetBlueprintMesh(std::span(blocks).first(1), {2, 1, 1}, *target, {}, 1);
  EXPECT_EQ(target->Mesh()->VertexCount(), vertices) << "blocks that do not fill the box change nothing";
}

TEST_F(PipelineTest, FurnitureIsShownByItsBlocks) {
  const BlockData blocks[] = {BlockDatas::DirtBlock};
  const MeshBuilder::Furniture chair{.Id = 5, .Blocks = blocks, .Size = {1, 1, 1}, .Place = {.BoxSize = 2}};
  Build(0, [](Vector3i) { return BlockDatas::AirBlock; });
  // Gives 0 both for an empty mesh and for a chunklet without an object.
  auto verticesWith = [&](uint8_t id) {
    World.Set({8, 8, 8}, BlockData(ItemId::Furniture, id));
    Settle();
    ChunkletGO* object = ObjectAt({8, 8, 8});
    return object ? object->Filter()->VertexCount() : 0;
  };
  EXPECT_EQ(verticesWith(5), 0);
  MeshBuilder::AddFurniture(chair);
  // Going by way of number 4 makes the next call put down a block that differs from the one
  // already there.
  EXPECT_EQ(verticesWith(4), 0);
  EXPECT_EQ(verticesWith(5), 24);
  MeshBuilder::UpdateAllFurniture({});
  EXPECT_EQ(verticesWith(4), 0);
  EXPECT_EQ(verticesWith(5), 0);
}

TEST(Fog, ThingsStepOutOfIt) {
  struct Case {
    float Level, Distance, Start, End;
  };
  // Linear fog is full at its end. At level 0 a thing 50 away gets an end of 38.72 and is thus
  // wholly covered; at level 1 the range is the ordinary one again. At 100 it lies beyond the
  // ordinary end anyway, so nothing is moved.
  constexpr Case CASES[] = {{0, 50, 16.16f, 38.72f}, {1, 50, 40, 60}, {0, 100, 40, 60}};
  for (const Case& c : CASES) {
    const Engine::Fog::Range range = FadeRange(c.Level, c.Distance, {40, 60});
    EXPECT_NEAR(range.Start, c.Start, 1e-3f);
    EXPECT_NEAR(range.End, c.End, 1e-3f);
  }
}

}  // namespace
}  // namespace Qel::Quarvo
