/*
 * Compares the light that the world keeps up to date through edits with light computed from
 * nothing. WrongCells is the judge: it lights each loaded column anew and counts the cells that
 * differ, so it is asked after Settle. The long test also lets workers mesh, pack and walk columns
 * while the main thread edits them, and compares digests to see that what they read stays still.
 * At the end, the tints of block faces are checked against fixed numbers.
 */
#include <gtest/gtest.h>

#include "blocks/looks/GameMeshTables.h"
#include "engine/base/Random.h"
#include "native/Mesher.h"
#include "native/Packer.h"
#include "tests/support/TestWorld.h"
#include "world/ColumnsAround.h"
#include "world/EvolvedBlocks.h"
#include "world/light/LightController.h"

namespace Qel::Quarvo {
namespace {

// Counts the cells whose light differs from what all columns, lit anew, would have.
int WrongCells(TestWorld& world, DevicePerformance device = DevicePerformance::High) {
  int wrong = 0;
  for (Chunk* chunk : world.World.GetAllChunks()) {
    Native::ColumnNeighbourhood around;
    around.At(0, 0) = &chunk->Sections();
    // A neighbour that is not loaded leaves its place empty, as light at the edge of the loaded
    // land has to be judged without it.
    for (size_t i = 0; i < 8; ++i)
      if (const Chunk* near = chunk->GetNeighbors()[i])
        around.At(Chunk::LINK_STEPS[i].x, Chunk::LINK_STEPS[i].z) = &near->Sections();
    Native::LightRules rules = LightController::Rules(device);
    // Rules() is told the device but not the column, so the sky is set here for each column: the
    // Upper dimension alone has one.
    rules.HasSky = chunk->WorldPos().Dimension == DimensionType::Upper;
    std::array<Native::SectionLight, Native::SECTIONS> light;
    Native::FirstLight(around, Traits(), rules, light);
    // An index is split into a section of 4096 cells and a cell in it: 5000 gives section 1, cell
    // 904.
    for (int i = 0; i < Chunk::BLOCKS_COUNT; ++i) wrong += chunk->GetLightData(i) != light[size_t(i >> 12)][i & 4095];
  }
  return wrong;
}

TEST(WorldLightTest, DaylightAndTorches) {
  TestWorld world;
  EXPECT_EQ(world.Light({0, 7, 0}), LightData(15, 0));
  EXPECT_EQ(world.Light({0, 5, 0}), LightData(0, 0));

  // A cave with a torch, then a shaft above it.
  for (int x = 1; x < 6; ++x) world.Set({x, 3, 15}, BlockDatas::AirBlock);
  world.Set({3, 3, 15}, BlockData(ItemId::Torch, 0));
  world.Settle();
  EXPECT_EQ(world.Light({3, 3, 15}), LightData(0, 14));
  EXPECT_EQ(world.Light({5, 3, 15}), LightData(0, 12));
  world.Set({3, 3, 15}, BlockDatas::AirBlock);
  for (int y = 4; y <= 6; ++y) world.Set({1, y, 15}, BlockDatas::AirBlock);
  world.Settle();
  EXPECT_EQ(world.Light({1, 3, 15}), LightData(15, 0));
  // Daylight comes down the shaft undimmed, then falls from 15 to 11 over two cells sideways,
  // while the torch fell from 14 to 12 over the same distance. The 0 shows that the light of the
  // removed torch is gone.
  EXPECT_EQ(world.Light({3, 3, 15}), LightData(11, 0));
  EXPECT_EQ(WrongCells(world), 0);
}

TEST(WorldLightTest, WaitsForNeighboursThatAreWanted) {
  TestWorld world(-1);
  const Chunk2i here(0, 0, DimensionType::Upper), beside(16, 0, DimensionType::Upper);
  world.Generator.Wanted = {beside};
  Chunk* chunk = world.AddColumn(here);
  world.Frame(3);
  // The column has its blocks but gets no light yet, as a neighbour that is still to come could
  // change it.
  EXPECT_EQ(chunk->State().State(), ChunkStateType::Filled);

  world.Generator.Wanted.clear();  // it will not come after all
  world.World.OnWantedChanged();
  world.Settle();
  EXPECT_EQ(chunk->State().State(), ChunkStateType::HasLight);
  EXPECT_TRUE(chunk->IsRendered());
  EXPECT_EQ(WrongCells(world), 0);

  // Now the column comes: only the sections that touch it are drawn again.
  world.Meshes.Requests.clear();
  world.AddColumn(beside, [](Vector3i) { return BlockDatas::AirBlock; });
  world.Settle();
  EXPECT_EQ(world.Light({15, 3, 5}).SkyLight(), 0);
  EXPECT_EQ(WrongCells(world), 0);
  EXPECT_EQ(world.Meshes.Requests.size(), 16u);
}

TEST(WorldLightTest, IsNotReadyWhileItIsMadeAnew) {
  TestWorld world(0);
  const LightProcessor5& light = world.World.GetChunk({0, 0, DimensionType::Upper})->LightProcessor();
  EXPECT_TRUE(light.IsReady());
  world.AddColumn({16, 0, DimensionType::Upper});
  world.Frame();
  // A new neighbour puts the old light out of date, so readers have to wait until it is made
  // again.
  EXPECT_FALSE(light.IsReady());
  world.Settle();
  EXPECT_TRUE(light.IsReady());
}

// Samples every fifth cell, which keeps it cheap, as a job runs it twice. Multiplying by 31 makes
// the order of the cells count, and the sum may overflow, since unsigned numbers wrap.
uint64_t Digest(const Native::ColumnSections& column) {
  uint64_t digest = 0;
  for (int i = 0; i < Chunk::BLOCKS_COUNT; i += 5)
    digest = digest * 31 + column.Cell(i).Bits() + (column.HasLight() ? column.LightAt(i).AllLight() : 0);
  return digest;
}

void Mesh(const ColumnsAround& around, int section) {
  // One set of buffers for each thread: workers do not share them, and Clear drops the mesh of the
  // call before.
  thread_local Native::MeshBuffers buffers;
  buffers.Clear();
  Native::MeshSection({.Columns = around.View(), .Section = section}, GameMeshTables(), nullptr, buffers);
}

bool PacksWhole(const Native::ColumnSections& column) {
  std::vector<std::byte> packed;
  std::array<Native::SectionCells, Native::SECTIONS> cells;
  Native::PackCells(column.Cells, packed);
  if (!Native::UnpackCells(packed, cells)) return false;
  for (int i = 0; i < Chunk::BLOCKS_COUNT; ++i)
    if (!cells[size_t(i >> 12)][i & 4095].SameBytes(column.Cell(i))) return false;
  return true;
}

int WalkThroughAir(const Native::ColumnSections& column) {
  // The list is both the queue and the result. It grows while it is read, which is why the loop
  // goes by index and not by iterator.
  std::vector<int> way = {Native::CellIndex(8, 127, 8)};
  std::vector<bool> seen(Chunk::BLOCKS_COUNT);
  for (size_t i = 0; i < way.size(); ++i)
    for (int step : {1, -1, 16, -16, 256, -256}) {
      const int next = way[i] + step;
      if (next < 0 || next >= Chunk::BLOCKS_COUNT || seen[size_t(next)]) continue;
      seen[size_t(next)] = true;
      if (!Traits()[column.Cell(next)].Has(Native::BlockTraits::Collider)) way.push_back(next);
    }
  return int(way.size());
}

// Everything at once: edits with light sources, water, leaves and glass, columns that come and go, and workers that
// read the cells.
TEST(WorldLightTest, TenThousandEditsLeaveTheLightOfASlowRelight) {
  const BlockData palette[] = {BlockDatas::AirBlock,         BlockDatas::AirBlock,        BlockDatas::AirBlock,
                               BlockDatas::DirtBlock,        BlockDatas::DirtBlock,       BlockDatas::WaterBlock,
                               BlockDatas::LavaBlock,        BlockDatas::Glowstone,       BlockData(ItemId::Glass, 0),
                               BlockData(ItemId::Leaves, 0), BlockData(ItemId::Torch, 0), BlockDatas::IceBlock};
  Engine::Random random(7);
  // Air and dirt come in lumps of three cells: the hash keeps its top four bits, 0 to 15, and five
  // of these sixteen values are air. Above 60 there is nothing but air.
  auto caves = [](Vector3i p) {
    const uint32_t hash = uint32_t(p.x / 3 * 73 ^ p.y / 3 * 179 ^ p.z / 3 * 283) * 2654435761u >> 28;
    return p.y > 60 || hash < 5 ? BlockDatas::AirBlock : BlockDatas::DirtBlock;
  };
  TestWorld world(1, caves);
  const Chunk2i guest(32, 0, DimensionType::Upper);

  GameMeshTables();
  // Workers mesh, pack and look for ways through what was there when they were asked.
  std::atomic<int> failures = 0;
  auto ask = [&](int kind) {
    // Random numbers are drawn here and not in the job, so their order does not depend on the
    // workers.
    const Chunk& chunk = *world.World.GetAllChunks()[size_t(random.Next(world.World.GetAllChunksCount()))];
    const int section = random.Next(Native::SECTIONS);
    ColumnsAround columns;
    kind == 0 ? columns.TakeLit(chunk) : columns.TakeCells(chunk);
    auto work = [kind, section, around = std::move(columns), &failures] {
      if (!around.View().Columns[4]) return;
      const Native::ColumnNeighbourhood view = around.View();
      const Native::ColumnSections& centre = view.Centre();
      // The main thread goes on editing while this runs. A digest that differs at the end means
      // that the job saw cells change under it.
      const uint64_t before = Digest(centre);
      if (kind == 0) Mesh(around, section);
      if (kind == 1) failures += !PacksWhole(centre);
      if (kind == 2) WalkThroughAir(centre);
      failures += before != Digest(centre);
    };
    world.Jobs.Compute(Core::WorkClass::Packing, work, [] {});
  };

  Engine::Time::UseVirtualClock(0);  // so that frames do not wait for the workers
  Engine::Time::SetTargetRate(0);
  for (int edits = 0, frame = 0; edits < 10'000; ++frame) {
    EvolvedBlocks batch;
    for (int i = random.Next(1, 60); i > 0; --i, ++edits) {
      // Every ninth edit may fall on any height; the others stay within 30 to 69, around the
      // surface at 60.
      const Vector3i p(random.Next(-16, 32), random.Next(i % 9 ? 30 : 0, i % 9 ? 70 : 128), random.Next(-16, 32));
      const BlockDataPosition place = world.World.GetBlockDataPosition(p);
      const BlockData block = palette[random.Next(int(std::size(palette)))];
      // Odd edits are written at once, even ones wait in the batch for UpdateBlockWithRender, so
      // both ways mix in one frame.
      if (i % 2)
        place.SetBlock(block, i % 3, true);
      else
        IWorld::AddUpdatedBlock(batch, *place.Chunk, p, place.BlockData(), block);
    }
    world.World.UpdateBlockWithRender(batch, true, true);
    // The guest comes at frames 10, 50, 90 and is sent away at 30, 70, 110, while jobs may still
    // hold its cells.
    if (frame % 40 == 10) world.AddColumn(guest, caves);
    if (frame % 40 == 30) world.World.UnloadColumn(guest);
    for (int kind = 0; kind < 3; ++kind) ask(kind);
    world.Frame();
  }
  Engine::Time::UseVirtualClock(0.05f);
  world.World.UnloadColumn(guest);
  world.Settle();
  world.AddColumn(guest, caves);  // its neighbours keep their light while this column is reloaded
  world.Settle();
  EXPECT_EQ(WrongCells(world), 0);
  EXPECT_EQ(failures, 0);
}

TEST(LightControllerTest, FacesAreTintedByTheLightBeforeThem) {
  TestWorld world;
  const Chunk& chunk = *world.World.GetChunk(Vector2i(0, 0));
  auto tint = [&](LightData own, Direction side, Vector3i p) {
    return LightController::GetLightIntensity(own, side, p, &chunk, Vector3i::Right, Vector3i::Forward);
  };
  const LightData dark(0, 0), day(15, 0);
  EXPECT_EQ(tint(day, Direction::East, {3, 9, 3}).Sky, 190);
  EXPECT_EQ(tint(dark, Direction::East, {3, 2, 3}).Sky, 10);  // never black
  EXPECT_EQ(tint(LightData(7, 0), Direction::Down, {3, 2, 3}).Sky, 46);
  // The cell before this face would be at height 128, above the world; the answer is the lowest
  // value and not a failure.
  EXPECT_EQ(tint(dark, Direction::Up, {3, 127, 3}).Sky, 10);
  EXPECT_EQ(LightController::ComputeLightSimple(Direction::Down), (LightController::RR{0, 95}));
  EXPECT_EQ((LightController::RR{100, 200}).Visual(7.5f), 100);
  EXPECT_EQ(LightController::RR::One().Sum(), 510);
  EXPECT_THROW(LightController::GetLightIntensityThreshold(DimensionType(2)), std::invalid_argument);
  EXPECT_EQ(LightController(DevicePerformance::High).SkyRuby(), 8);
  EXPECT_EQ(LightController(DevicePerformance::Low).BlockRuby(), 8);
}

}  // namespace
}  // namespace Qel::Quarvo
