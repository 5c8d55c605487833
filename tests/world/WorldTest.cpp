/*
 * Drives a World through TestWorld, with fakes for the loading screen, saves, meshes and chests,
 * and checks what it does with columns, edits, batches and timed saves; the last tests feed
 * DiffController changes and bytes. Much of the world's work is put off: a block is written at
 * once, but its announcement, its meshes and the removal of a column wait for the frame. So the
 * tests act, run a frame and then look, with Counter and Listener recording the events. A frame is
 * a twentieth of a second, which turns the frame counts below into times.
 */
#include <gtest/gtest.h>

#include <map>
#include <numeric>
#include <set>

#include "engine/base/Random.h"
#include "shell/ports/ILoadingScreen.h"
#include "shell/records/DiffController.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/TestWorld.h"
#include "tests/world/TestSaves.h"
#include "world/EvolvedBlocks.h"
#include "world/tiles/TileEntityManager.h"

namespace Qel::Quarvo {
namespace {

const BlockData SAND = BlockDatas::SandBlock, DIRT = BlockDatas::DirtBlock, AIR = BlockDatas::AirBlock;
// A column is named by its corner in blocks, so the next one to the east is at 16.
constexpr Chunk2i MIDDLE(0, 0, DimensionType::Upper), EAST(16, 0, DimensionType::Upper);

// The delegate points at this object, so a Counter has to live as long as the event can call it.
struct Counter {
  void Hit() { ++Hits; }
  Engine::Delegate<> Handler() { return Engine::Delegate<>::Bind<&Counter::Hit>(this); }
  int Hits = 0;
};

// Hears of every change, and may react to it.
struct Listener {
  explicit Listener(IWorld& world) {
    world.BlockChanged.Subscribe(Engine::Delegate<const BlockChangedData&>::Bind<&Listener::Hear>(this));
  }
  void Hear(const BlockChangedData& changes) {
    for (const BlockChangedDataItem& change : changes) {
      // Written down before the reaction, so Heard keeps the order of the announcements even when
      // React makes new changes.
      Heard += change.WorldBlockPos.ToString() + ToString(change.OldData.ItemId()) + ">" +
               ToString(change.NewData.ItemId()) + " ";
      if (React) React(change);
    }
  }
  std::string Take() { return std::exchange(Heard, ""); }

  std::string Heard;
  std::function<void(const BlockChangedDataItem&)> React;
};

// --- The start area

struct Screen : ILoadingScreen {
  void Open(const LoadingScreenPanelOptions& options) override {
    // Show adds a number of steps, another state takes one away. With no Show before them, nine
    // finished columns leave -9.
    Steps[options.ScreenType] += options.ScreenState == LoadingScreenState::Show ? options.Count : -1;
  }
  void Advance(LoadingScreenType, const std::string&) override {}
  void OpenBlocker(const std::string&, CancelStrategy) override {}
  void DropSteps(std::initializer_list<LoadingScreenType>) override {}
  int Pending() const override { return 0; }
  void SetCancelHandler(CancelStrategy, std::function<bool()>) override {}
  void HideCancelButton() override {}
  std::map<LoadingScreenType, int> Steps;
};

TEST(WorldTest, EnoughDrawnColumnsBuildTheWorld) {
  TestWorld world(-1);
  Screen screen;
  world.Services.Set().LoadingScreen = &screen;
  world.Game.WorldData.SharedInfo.SharingType = SharedWorldSortType::None;
  Counter built, destroyed, late;
  world.World.WorldBuilded.Subscribe(built.Handler());
  world.World.WorldDestroyed.Subscribe(destroyed.Handler());
  const int budget = world.Jobs.MainThreadTasksTimeBudget();
  for (int x = -1; x <= 1; ++x)
    for (int z = -1; z <= 1; ++z) {
      // Asked before each of the nine columns, so with eight in place the world is still unbuilt.
      EXPECT_FALSE(world.World.IsWorldBuilded());
      world.AddColumn({x * 16, z * 16, DimensionType::Upper});
    }
  world.Settle();
  EXPECT_TRUE(world.World.IsWorldBuilded());
  EXPECT_EQ(built.Hits, 1);
  world.World.WorldBuilded.Subscribe(late.Handler());
  // The world is built already, so a late subscriber is called at once instead of waiting for the
  // next time.
  EXPECT_EQ(late.Hits, 1);
  const int whileMoreComes = world.Jobs.MainThreadTasksTimeBudget();
  // The budget falls in two steps, when the world is built and again within the five seconds after
  // it, and the trip below brings it back.
  EXPECT_LT(whileMoreComes, budget);
  EXPECT_EQ(screen.Steps[LoadingScreenType::RenderChunkNearPlayer], -9);
  world.Frame(100);  // the picture for the list of worlds is taken five seconds later
  EXPECT_EQ(world.Player.Screenshots, 1);
  EXPECT_LT(world.Jobs.MainThreadTasksTimeBudget(), whileMoreComes);

  // A trip to a place from which some of it is in reach, but no column of the new start area.
  EXPECT_EQ(world.World.DestroyAllChunk(Chunk2i(48, 0, DimensionType::Upper)), 6);
  // The columns at x -16 and 0 have gone, six in all; the three at x 16 are near enough to 48 to
  // stay. As none of them is in the new start area, the world counts as destroyed.
  EXPECT_EQ(destroyed.Hits, 1);
  EXPECT_EQ(world.Jobs.MainThreadTasksTimeBudget(), budget);
  EXPECT_EQ(screen.Steps[LoadingScreenType::DestroyChunk], 0);
  EXPECT_EQ(screen.Steps[LoadingScreenType::RenderChunkNearPlayer], -9 + 9);
  EXPECT_EQ(world.World.DestroyAllChunk(), 3);
  EXPECT_EQ(destroyed.Hits, 2);
}

// Land that stays loaded on one side of the new place is no ground to stand on.
TEST(WorldTest, OnlyTheStartAreaItselfBuildsTheWorldAgain) {
  // Radius 4 loads columns up to x 64. The start area around 64 also needs x 80, where three are
  // missing, so the world stays unbuilt until the third has come, however much land lies to the
  // west.
  TestWorld world(4);
  ASSERT_TRUE(world.World.IsWorldBuilded());
  world.Player.Place = {64, 7, 0};
  world.World.DestroyAllChunk(Chunk2i(64, 0, DimensionType::Upper));
  for (int z = -16; z <= 16; z += 16) {
    EXPECT_FALSE(world.World.IsWorldBuilded());
    world.AddColumn({80, z, DimensionType::Upper});
    world.Settle();
  }
  EXPECT_TRUE(world.World.IsWorldBuilded());
}

TEST(WorldTest, WithoutAPlayerNothingIsFound) {
  TestWorld world(0);
  EXPECT_TRUE(world.World.GetChunk(Vector3i(3, 3, 3)));
  TestServices nobody;
  World empty(nobody, world.Jobs);
  EXPECT_TRUE(empty.InstallColumn(MIDDLE, TestWorld::MakeColumn(MIDDLE)));
  // A place without a dimension means the player's dimension; with no player there is none, and
  // the answer is null or Void. The same place with a dimension is found.
  EXPECT_FALSE(empty.GetChunk(Vector3i(3, 3, 3)));
  EXPECT_TRUE(empty.GetBlock({3, 3, 3}).SameBytes(BlockDatas::VoidBlock));
  EXPECT_EQ(empty.GetBlock(DimensionType::Upper, {3, 3, 3}).ItemId(), ItemId::Dirt);
}

// --- Columns

TEST(WorldTest, APlaceIsTakenOnce) {
  TestWorld world(0);
  EXPECT_FALSE(world.World.InstallColumn(MIDDLE, TestWorld::MakeColumn(MIDDLE)));
  // 8 is no multiple of 16, and below, 7 is no dimension, so both are refused. The Nether column
  // has a corner that is in use, but in another dimension, and is taken.
  EXPECT_FALSE(world.World.InstallColumn({8, 0, DimensionType::Upper}, TestWorld::MakeColumn(MIDDLE)));
  EXPECT_FALSE(world.World.InstallColumn({16, 0, DimensionType(7)}, TestWorld::MakeColumn(MIDDLE)));
  EXPECT_TRUE(world.AddColumn({0, 0, DimensionType::Nether}));
  EXPECT_EQ(world.World.GetAllChunksCount(), 2);
}

TEST(WorldTest, ManyColumnsInBothDimensionsAreFoundAndLinked) {
  TestWorld world(-1);
  const NewColumn ground = TestWorld::MakeColumn(MIDDLE);
  std::vector<Chunk2i> places;
  // 80 by 40 gives 3200 columns. On every fifth diagonal they are in the Nether, which leaves gaps
  // between the others.
  for (int x = -40; x < 40; ++x)
    for (int z = -20; z < 20; ++z)
      places.push_back({x * 16, z * 16, (x + z) % 5 ? DimensionType::Upper : DimensionType::Nether});
  for (const Chunk2i& place : places) {
    NewColumn column{.Cells = ground.Cells, .Maps = ground.Maps};
    ASSERT_TRUE(world.World.InstallColumn(place, std::move(column)));
  }
  Engine::Random random(3);
  for (size_t i = 0; i < places.size() / 2; ++i) {
    // A shuffle that stops halfway: each step picks one of the places not yet taken, so the first
    // half ends up as 1600 random places, none of them twice.
    std::swap(places[i], places[i + size_t(random.Next(int(places.size() - i)))]);
    world.World.UnloadColumn(places[i]);
  }
  world.World.RunLate();
  int links = 0;
  for (size_t i = 0; i < places.size(); ++i) {
    const Chunk* chunk = world.World.GetChunk(places[i]);
    ASSERT_EQ(chunk != nullptr, i >= places.size() / 2) << places[i].ToString();
    for (int side = 0; chunk && side < 8; ++side) {
      const Chunk* near = chunk->GetNeighbors()[size_t(side)];
      // A link must equal what a search finds: the neighbour, or null where it was unloaded or
      // lies in the other dimension.
      ASSERT_EQ(near, world.World.GetChunk(chunk->NeighborPos(side)));
      links += near != nullptr;
    }
  }
  // Guards the loop above against passing on nulls alone.
  EXPECT_GT(links, 1000);
}

TEST(WorldTest, AColumnObjectForgetsItsFormerPlace) {
  TestWorld world(1);
  Chunk* chunk = world.World.GetChunk(MIDDLE);
  const ChunkSnapshot before = chunk->Snapshot();
  world.Set({3, 90, 3}, BlockDatas::LavaBlock);
  chunk->RedstoneComponentPivots.push_back({1, 1, 1});
  chunk->WaterHeight = 5;
  world.World.UnloadColumn(MIDDLE);
  EXPECT_TRUE(world.World.GetChunk(MIDDLE));  // not before the end of the frame
  world.Frame();
  EXPECT_FALSE(world.World.GetChunk(MIDDLE));
  // The object lives on after the unload, so this pointer may still be used, and its cells read as
  // Void.
  EXPECT_EQ(chunk->GetBlock(3, 3, 3).ItemId(), ItemId::Void);
  EXPECT_EQ(before.Sections.Cell(Native::CellIndex(3, 3, 3)).ItemId(), ItemId::Dirt);  // a copy keeps all blocks

  const Chunk* next = world.AddColumn({64, 0, DimensionType::Upper}, [](Vector3i) { return BlockDatas::AirBlock; });
  ASSERT_EQ(next, chunk);
  // Without ground or liquid the heights are one step outside the world, -1 below and 128 above.
  // Lava left over from height 90 would show here.
  EXPECT_EQ(next->GetMaxHeight(), -1);
  EXPECT_EQ(next->GetLiquidHeight(3, 3), -1);
  EXPECT_EQ(next->GetReverseHeight(3, 3), 128);
  EXPECT_EQ(next->WaterHeight, 0);
  EXPECT_TRUE(next->RedstoneComponentPivots.empty());
  EXPECT_FALSE(next->IsRendered() || next->IsChanged() || next->MarkedAsRendered());
}

TEST(WorldTest, HeightsFollowEveryEdit) {
  TestWorld world(0);
  Chunk& chunk = *world.World.GetChunk(MIDDLE);
  Engine::Random random(5);
  const BlockData palette[] = {
      AIR, AIR, SAND, BlockDatas::WaterBlock, BlockDatas::LavaBlock, BlockData(ItemId::Torch, 0)};
  // Sixteen small stacks are edited over and over, two times out of three below height 12, so that
  // their tops are both built up and taken away.
  for (int i = 0; i < 5000; ++i)
    chunk.SetBlock(random.Next(4), random.Next(i % 3 ? 12 : 128), random.Next(4), palette[random.Next(6)], false);
  const ChunkSnapshot now = chunk.Snapshot();
  int highest = -1;
  for (int x = 0; x < 4; ++x)
    for (int z = 0; z < 4; ++z) {
      int top = -1, bottom = 128, liquid = -1;
      for (int y = 0; y < 128; ++y) {
        const BlockData block = chunk.GetBlock(x, y, z);
        if (Traits()[block].Has(Native::BlockTraits::Collider)) top = y;
        // The first solid cell from below: with solid cells at 2 and 9, top moves from 2 to 9
        // while bottom stays 2.
        if (top == y && bottom == 128) bottom = y;
        if (block.ItemId() == ItemId::Flowing_Water || block.ItemId() == ItemId::Flowing_Lava) liquid = y;
      }
      EXPECT_EQ(chunk.GetHeight(x, z), top);
      EXPECT_EQ(chunk.GetReverseHeight(x, z), bottom);
      EXPECT_EQ(chunk.GetLiquidHeight(x, z), liquid);
      highest = std::max(highest, top);
    }
  // The rest of the column was not edited and has its ground at 6, so the highest point cannot be
  // lower.
  EXPECT_EQ(chunk.GetMaxHeight(), std::max(highest, 6));
  Native::ColumnMaps fresh;
  Native::MakeMaps(now.Sections.Cells, Traits(), fresh);
  // Maps kept through 5000 edits must equal maps made from the final blocks in one go, over the
  // whole column.
  EXPECT_EQ(now.Maps.Height, fresh.Height);
  EXPECT_EQ(now.Maps.ReverseHeight, fresh.ReverseHeight);
  EXPECT_EQ(now.Maps.LiquidHeight, fresh.LiquidHeight);
  EXPECT_EQ(now.Maps.MaxHeight, fresh.MaxHeight);
}

TEST(WorldTest, FreeGroundGetsRandomTicks) {
  TestWorld world(0);
  Chunk& chunk = *world.World.GetChunk(MIDDLE);
  chunk.SetBlock(3, 85, 3, AIR, false);
  EXPECT_FALSE(chunk.GetChunklet(85).CanEvolve());
  chunk.SetBlock(3, 85, 3, SAND, false);
  EXPECT_TRUE(chunk.GetChunklet(85).CanEvolve());
  chunk.SetBlock(3, 127, 3, SAND, false);  // nothing can stand there
  EXPECT_FALSE(chunk.GetChunklet(127).CanEvolve());
}

// --- Meshes

TEST(WorldTest, EditsDrawTheChunkletsThatShowThem) {
  TestWorld world(1);
  struct Case {
    Vector3i Place;
    BlockData Block;
    bool Required;
    std::string Meshes;  // columns and sections whose meshes are built
  };
  // 80 is the lowest height of section 5, so section 4 is drawn too, and x 0 touches column -1. At
  // the corner {15, 85, 0} two neighbours are drawn but not the diagonal one. At 127 and 0 there
  // is no section beyond. The texts are in sorted order, with the minus sign before digits.
  const Case cases[] = {
      {{0, 80, 5}, SAND, true, "-1,0:5 0,0:4 0,0:5 "},
      {{5, 79, 15}, SAND, true, "0,0:4 0,0:5 0,1:4 "},
      {{15, 85, 0}, SAND, true, "0,-1:5 0,0:5 1,0:5 "},
      {{5, 127, 5}, SAND, true, "0,0:7 "},
      {{5, 0, 5}, SAND, true, "0,0:0 "},
      {{5, 100, 5}, BlockData(ItemId::Glass, 0), false, ""},  // the light stays, and the mesh can wait
  };
  for (const Case& c : cases) {
    world.Set(c.Place, BlockData(ItemId::Glass, 1));  // light stays as it is
    world.Settle();
    world.Meshes.Requests.clear();
    // SAND in the table only marks the usual case and stands for another glass: the block changes
    // but the light does not, so the requests come from the edit itself.
    world.World.SetBlock(c.Place, c.Block == SAND ? BlockData(ItemId::Glass, 2) : c.Block, c.Required);
    world.Frame();
    std::set<std::string> meshes;
    for (const TestMeshes::Request& request : world.Meshes.Requests) {
      meshes.insert(std::to_string(request.Column.Pos.x / 16) + "," + std::to_string(request.Column.Pos.z / 16) + ":" +
                    std::to_string(request.Index) + " ");
      EXPECT_TRUE(request.IsUrgent);
    }
    EXPECT_EQ(std::accumulate(meshes.begin(), meshes.end(), std::string()), c.Meshes) << c.Place.ToString();
  }
}

TEST(WorldTest, AnOverwrittenMeshIsNotShown) {
  struct View : IChunkletGo {
    void Attach() override {}
    void Init(Vector3i, Chunklet&) override {}
    // The mask serves as a mark that tells which mesh is on display; 0 means none.
    void RenderMesh(const Native::MeshBuffers& mesh, bool) override { Shown = mesh.VisibilityMask; }
    void Detach() override { Shown = 0; }
    uint32_t Shown = 0;
  };
  struct Meshes : TestMeshes {
    IChunkletGo* GetChunkletGo() override { return &Go; }
    View Go;
  };
  TestWorld world(0);
  Meshes meshes;
  world.Services.Set().MeshUpdater = &meshes;
  Chunklet& chunklet = world.World.GetChunk(MIDDLE)->GetChunklet(5);
  auto mesh = [](uint32_t mark) {
    Native::MeshBuffers buffers;
    buffers.Positions.resize(3);
    buffers.VisibilityMask = mark;
    return buffers;
  };
  const uint32_t older = chunklet.StartBuild(), newer = chunklet.StartBuild();
  // The newer build is delivered first; the older one then has to be dropped, or the section would
  // show old blocks. The mesh dies at the end of the statement, so nothing may keep its address.
  chunklet.RenderChunklet(&(const Native::MeshBuffers&)mesh(2), newer, true);
  chunklet.RenderChunklet(&(const Native::MeshBuffers&)mesh(1), older, true);
  EXPECT_EQ(meshes.Go.Shown, 2u);

  chunklet.RenderChunklet(nullptr, chunklet.StartBuild(), true);  // the build has failed, and is asked for once more
  world.Frame();
  EXPECT_EQ(meshes.Requests.size(), 1u);

  // Taken before the unload, so it belongs to the former column. The object may serve the new one
  // by the time the mesh arrives.
  const uint32_t late = chunklet.StartBuild();
  world.World.UnloadColumn(MIDDLE);
  world.Frame();
  EXPECT_EQ(meshes.Go.Shown, 0u);
  world.AddColumn({32, 32, DimensionType::Upper});
  chunklet.RenderChunklet(&(const Native::MeshBuffers&)mesh(3), late, true);  // a late mesh of the unloaded column
  EXPECT_EQ(meshes.Go.Shown, 0u);
}

// --- Announced changes

TEST(WorldTest, ChangesAreAnnouncedInOrderAndInRounds) {
  TestWorld world(1);
  Listener listener(world.World);
  world.Set({1, 9, 1}, SAND);
  world.Set({1, 9, 1}, DIRT);
  // Writing a block tells nobody yet; both changes wait for the frame and are not merged.
  EXPECT_EQ(listener.Take(), "");
  world.Frame();
  EXPECT_EQ(listener.Take(), "[1,9,1]Air>Sand [1,9,1]Sand>Dirt ");

  // A reaction is announced in the same frame, at most sixteen times over.
  int reactions = 0;
  // Each reaction makes the next change one block higher. After sixteen rounds the frame stops and
  // leaves the rest to the next one, so a chain without end cannot hang it. In two frames it
  // climbs from 20 to 52, still inside the world.
  listener.React = [&](const BlockChangedDataItem& change) {
    ++reactions;
    world.Set(change.WorldBlockPos + Vector3i::Up, SAND);
  };
  world.Set({2, 20, 2}, SAND);
  world.Frame();
  EXPECT_EQ(reactions, 16);
  world.Frame();
  EXPECT_EQ(reactions, 32);
  listener.React = {};
  world.Frame();
  listener.Take();

  // Late changes of a column that has left are dropped.
  world.Set({20, 9, 1}, SAND);
  world.World.UnloadColumn(EAST);
  world.World.RunLate();
  world.Frame();
  EXPECT_EQ(listener.Take(), "");
}

TEST(WorldTest, BatchesMergeWhatHappensAtOnePlace) {
  TestWorld world(1);
  Listener listener(world.World);
  Chunk& chunk = *world.World.GetChunk(MIDDLE);
  EvolvedBlocks batch;
  EXPECT_FALSE(world.World.UpdateBlockWithRender(batch, true, true));
  IWorld::AddUpdatedBlock(batch, chunk, {1, 9, 1}, AIR, SAND);
  // Two changes of one place become Air>Dirt: the first old block and the last new one.
  IWorld::AddUpdatedBlock(batch, chunk, {1, 9, 1}, SAND, DIRT);
  for (int x = 0; x < 40; ++x)
    for (int i = 0; i < 2; ++i) {
      const BlockDataPosition place = world.World.GetBlockDataPosition({x - 8, 30, 2});
      IWorld::AddUpdatedBlock(batch, {&place, 1}, AIR, i ? DIRT : SAND);
    }
  // A cell that somebody else has changed already.
  BlockChangedDataItem record(&chunk, {2, 6, 2}, BlockDatas::GrassBlock, AIR);
  // Such a record only reports: the block given in it is not written, so the grass stays.
  record.RecordOnly = true;
  batch.AddUpdatedBlock(record);

  EXPECT_TRUE(world.World.UpdateBlockWithRender(batch, true, true));
  // One merged place, forty in the row and the record make 42.
  EXPECT_EQ(world.Game.WorldData.ChangedBlocksCount, 42);
  EXPECT_EQ(world.Id({2, 6, 2}), ItemId::Grass_Block);
  EXPECT_EQ(world.Id({31, 30, 2}), ItemId::Dirt);
  EvolvedBlocks destroyed;
  world.World.AddDestroyedBlock(destroyed, {1, 9, 1});
  EXPECT_TRUE((*destroyed.Blocks(chunk.WorldPos()))[0].NewData.SameBytes(AIR));
  world.Frame();
  const std::string heard = listener.Take();
  EXPECT_EQ(std::ranges::count(heard, '>'), 42);
  EXPECT_NE(heard.find("[1,9,1]Air>Dirt "), std::string::npos);
  EXPECT_NE(heard.find("[2,6,2]Grass_Block>Grass_Block "), std::string::npos);
  EXPECT_EQ(heard.find("Sand"), std::string::npos);

  EvolvedBlocks emptied;
  world.World.AddDestroyedBlock(emptied, DimensionType::Upper, {1, 9, 1});
  world.World.AddDestroyedBlock(emptied, DimensionType::Upper, {1000, 9, 1});  // nothing is loaded there
  world.World.UpdateBlockWithRender(emptied, true, true);
  world.Frame();
  EXPECT_EQ(listener.Take(), "[1,9,1]Dirt>Air ");

  // One corner in two dimensions: two columns.
  world.AddColumn({0, 0, DimensionType::Nether});
  EvolvedBlocks both;
  for (DimensionType dimension : {DimensionType::Upper, DimensionType::Nether})
    IWorld::AddUpdatedBlock(both, *world.World.GetChunk(0, 0, dimension), {4, 4, 4}, DIRT, SAND);
  // Batches go by column and dimension, so the same x and z do not fall together.
  EXPECT_EQ(both.Chunks().size(), 2u);
  // With both flags off the blocks are written, but no announcement follows.
  world.World.UpdateBlockWithRender(both, false, false);
  EXPECT_EQ(world.World.GetBlock(DimensionType::Nether, {4, 4, 4}).ItemId(), ItemId::Sand);
  world.Frame();
  EXPECT_EQ(listener.Take(), "");
}

TEST(WorldTest, WhatWasNotWrittenIsNotAnnounced) {
  TestWorld world(0);
  Listener listener(world.World);
  world.Game.IsPeer2PeerServer = true;
  std::string told;
  auto token = world.World.WorldChangeSent.Subscribe([&](const BlockChangedData& changes) {
    for (const BlockChangedDataItem& change : changes)
      told += change.WorldBlockPos.ToString() + ToString(change.NewData.ItemId()) + " ";
  });
  for (int y : {-1, 128}) world.Set({1, y, 1}, SAND);
  world.World.RiseOnBlockChanged(BlockChangedDataItem(BlockDataPosition(), SAND), true, true);  // without a column
  EvolvedBlocks batch;
  // The record claims Air, but the cell holds grass. Listeners and peers are told the real block
  // as the new one, while the old one is taken from the record.
  BlockChangedDataItem record(world.World.GetChunk(MIDDLE), {2, 6, 2}, DIRT, AIR);
  record.RecordOnly = true;  // only reports the change: its author has written the block
  IWorld::AddUpdatedBlock(batch, BlockChangedData(record));
  world.World.RaiseUpdatedBlockEvents(batch);
  world.Frame();
  EXPECT_EQ(told, "[2,6,2]Grass_Block ");
  EXPECT_EQ(listener.Take(), "[2,6,2]Dirt>Grass_Block ");
}

TEST(WorldTest, TimedSavesWaitAWhileForSlotsAndForMovingBlocks) {
  TestWorld world(0);
  TestSaves saves;
  world.Services.Set().SaveManager = &saves;
  world.World.WorldRendered();
  int settled = 0;
  auto token = world.World.PreSaveHook.Subscribe([&] {
    ++settled;
    throw std::runtime_error("a piston is stuck");  // the save goes on without it
  });
  Testing::ExpectedLog log("a piston is stuck");
  world.Frame(201);
  EXPECT_EQ(saves.Rounds, 1);
  {
    // Moving blocks hold a save back for a short while: the one due after ten seconds has not come
    // after 11, but has by 12.5, although the hold is still there.
    const Engine::Hold moving = world.World.HoldTimedSaves(IWorld::SaveHold::MovingBlocks);
    world.Frame(220);
    EXPECT_EQ(saves.Rounds, 1);
    world.Frame(30);
    EXPECT_EQ(saves.Rounds, 2);
  }
  {
    // A filled slot holds saves back much longer, 25 seconds here. A direct SaveWorld pays no heed
    // to it, and what SaveSoon asked for comes in the first frame after this block ends.
    const Engine::Hold anvil = world.World.HoldTimedSaves(IWorld::SaveHold::FilledSlot);
    world.World.SaveSoon();
    world.Frame(500);
    EXPECT_EQ(saves.Rounds, 2);
    world.World.SaveWorld({});  // as on the pause
    EXPECT_EQ(saves.Rounds, 3);
    world.World.SaveSoon();
  }
  world.Frame();
  EXPECT_EQ(saves.Rounds, 4);
  // The hook runs for each of the four rounds, the direct one too, and its exception stops none of
  // them.
  EXPECT_EQ(settled, 4);
  const Engine::Hold forgotten = world.World.HoldTimedSaves(IWorld::SaveHold::FilledSlot);
  // Even this hold runs out: within 72.5 seconds one save gets through, so a hold that is never
  // released cannot stop saving.
  world.Frame(1450);
  EXPECT_EQ(saves.Rounds, 5);
  // The fake is destroyed before the world, which must not be left with its address.
  world.Services.Set().SaveManager = nullptr;
}

TEST(WorldTest, SharedGamesTellPeersAndLetLiquidsRest) {
  TestWorld world(0);
  int told = 0, flowed = 0;
  auto token = world.World.WorldChangeSent.Subscribe([&](const BlockChangedData&) { ++told; });
  world.Set({1, 9, 1}, BlockDatas::WaterBlock);
  EXPECT_EQ(told, 0);
  world.Game.IsPeer2PeerServer = true;
  world.Set({1, 9, 2}, BlockDatas::WaterBlock);
  EXPECT_EQ(told, 1);
  struct Ear {
    void Hear(const BlockChangedData&) { ++*Count; }
    int* Count;
  } ear{&flowed};
  // Subscribed after both changes and still called, as liquids are announced in the frame. The
  // count of 1 shows that two changes do not make two calls.
  world.World.LiquidBlockChanged.Subscribe(Engine::Delegate<const BlockChangedData&>::Bind<&Ear::Hear>(&ear));
  world.Frame();
  EXPECT_EQ(flowed, 1);
}

TEST(WorldTest, SpawnAreasOfSharedGamesAreProtected) {
  TestWorld world(1);
  EXPECT_TRUE(world.World.CanChangeBlock({0, 9, 0}));
  world.Game.WorldData.MultiplayerType = MultiplayerType::EggWars;
  world.Game.WorldData.TeamSpawnPoints[Team::Team_1] = {20, 9, 20};
  // The area is a square that reaches 6 blocks to each side: the corner {6, -6} is inside, though
  // farther away than {7, 0}, which is free.
  EXPECT_FALSE(world.World.CanChangeBlock({6, 9, -6}));
  EXPECT_TRUE(world.World.CanChangeBlock({7, 9, 0}));
  EXPECT_FALSE(world.World.CanChangeBlock({20, 9, 20}));
  EXPECT_TRUE(world.World.CanChangeBlock({900, 9, 0}));
  world.Game.WorldData.MultiplayerType = MultiplayerType::Spectator;
  EXPECT_FALSE(world.World.CanChangeBlock({6, 9, -6}));
  EXPECT_TRUE(world.World.CanChangeBlock({20, 9, 20})) << "a visited world has no teams";
}

// --- Contents that belong to a column

TEST(WorldTest, AChangedColumnIsKeptAndTakesOnlyItsOwnContents) {
  struct Chests : BaseTileEntityManager {
    using Place = std::pair<DimensionType, std::string>;
    bool RegisterEntity(DimensionType dimension, Vector3i p, const std::string&) override {
      return Known.insert({dimension, p.ToString()}).second;
    }
    std::shared_ptr<ITileEntity> UnregisterEntity(DimensionType dimension, Vector3i p) override {
      Known.erase({dimension, p.ToString()});
      return nullptr;
    }
    // The pointer only says whether there is an entry and must not be read through, as this object
    // is no ITileEntity.
    ITileEntity* GetEntity(DimensionType dimension, Vector3i p) override {
      return Known.contains({dimension, p.ToString()}) ? reinterpret_cast<ITileEntity*>(this) : nullptr;
    }
    void UnregisterAllEntity() override { Known.clear(); }
    void UnregisterEntitiesOnChunk(const Chunk2i& corner) override {
      // Clears the dimension instead of the column, which is enough with one chest in each.
      std::erase_if(Known, [&](const Place& place) { return place.first == corner.Dimension; });
    }
    std::set<Place> Known;
  };

  TestWorld world(1);
  world.AddColumn({0, 0, DimensionType::Nether});
  TestSaves saves;
  TileEntityManager tiles(world.World);
  auto owned = std::make_unique<Chests>();
  Chests& chests = *owned;
  tiles.Add(ItemId::Chest, std::move(owned));
  world.Services.Set().SaveManager = &saves;
  world.Services.Set().TileEntityManager = &tiles;

  // A chest whose contents are missing gets new ones; other kinds do not.
  world.Set({1, 9, 1}, BlockData(ItemId::Chest, 0));
  EXPECT_TRUE(tiles.GetTileEntity(world.World.GetBlockDataPosition({1, 9, 1})));
  EXPECT_FALSE(tiles.FindOrRepair(ItemId::Chest, DimensionType::Upper, {2, 9, 1}));
  EXPECT_FALSE(tiles.GetTileEntity(world.World.GetBlockDataPosition({900, 9, 1})));
  EXPECT_TRUE(tiles.RegisterTileEntity(DimensionType::Nether, ItemId::Chest, {1, 9, 1}, ""));
  EXPECT_FALSE(tiles.RegisterTileEntity(DimensionType::Nether, ItemId::Chest, {1, 9, 1}, ""));
  // Signs count as tile entities but have no manager here. Registering one succeeds and stores
  // nothing, as the size of 2 shows below.
  EXPECT_TRUE(tiles.RegisterTileEntity(DimensionType::Upper, ItemId::Sign_item, {1, 9, 1}, ""));
  EXPECT_TRUE(TileEntityManager::IsTileEntity(ItemId::Sign_item));
  EXPECT_FALSE(tiles.GetTileEntityManager(ItemId::Sign_item));
  EXPECT_EQ(chests.Known.size(), 2u);

  world.World.UnloadColumn(MIDDLE);
  world.World.UnloadColumn(EAST);  // nobody changed it
  world.Frame();
  ASSERT_EQ(saves.Kept.size(), 1u);
  EXPECT_EQ(saves.Kept[0].WorldPos, MIDDLE);
  EXPECT_EQ(saves.Kept[0].Sections.Cell(Native::CellIndex(1, 9, 1)).ItemId(), ItemId::Chest);
  EXPECT_EQ(chests.Known.size(), 1u);
}

TEST(WorldTest, AFailingReactionHoldsNoColumnBack) {
  TestWorld world(1);
  auto token = world.World.ChunkDisposed.Subscribe([](Chunk&) { throw std::runtime_error("clumsy"); });
  const Testing::ExpectedLog log("clumsy");
  world.World.UnloadColumn(MIDDLE);
  world.World.UnloadColumn(EAST);
  world.Frame();
  // Nine columns less two: the first exception does not keep the second column from going.
  EXPECT_EQ(world.World.GetAllChunksCount(), 7);
}

TEST(WorldTest, OneBadRecordKeepsNoColumnOut) {
  struct Bad : IColumnRecords {
    void Register(Chunk& chunk) override {
      // Records come after biomes and links, so they may ask for neighbours. EAST is added first
      // to give this column a right one.
      EXPECT_TRUE(chunk.State().IsBiomeInited());
      EXPECT_TRUE(chunk.RightNeighbor());
      throw std::runtime_error("torn");
    }
  };
  TestWorld world(-1);
  world.AddColumn(EAST);
  NewColumn column = TestWorld::MakeColumn(MIDDLE);
  column.Records = std::make_unique<Bad>();
  column.IsGenerated = true;
  int populated = 0;
  auto token = world.World.BiomeInited.Subscribe([&](Chunk&) { ++populated; });
  const Testing::ExpectedLog log("torn");
  const Chunk* chunk = world.World.InstallColumn(MIDDLE, std::move(column));
  ASSERT_TRUE(chunk);
  EXPECT_TRUE(chunk->IsChanged());
  EXPECT_EQ(chunk->HasVillage(), 0);
  EXPECT_EQ(populated, 1);
}

// --- DiffController

TEST(DiffControllerTest, BytesAndBadInput) {
  DiffController diffs, read;
  BlockData guide = DIRT;
  guide.SetIsBlueprint(true);
  diffs.Add({-1, 5, 17}, DimensionType::Upper, guide);
  diffs.Add({-1, 5, 17}, DimensionType::Upper, SAND);
  diffs.Add({-1, 200, 17}, DimensionType::Upper, SAND);  // above the world: nobody reads it back
  diffs.Add({-1, 5, 17}, DimensionType::Upper, guide);   // the last change of a cell counts
  diffs.AddTile({1, 2, 3}, {7, 8, 9});
  ByteWriter out;
  diffs.Serialize(out);
  EXPECT_EQ(out.Size(), 44u);
  diffs.SerializeTileEntities(out);
  EXPECT_EQ(out.Size(), 44u + 4 + 16 + 3);

  ByteReader in(out.Bytes());
  read.Deserialize(in);
  read.DeserializeTileEntities(in);
  const auto blocks = read.GetDiffs({-16, 16, DimensionType::Upper});
  // Three of the four changes were of one cell, and the fourth was above the world, so one is
  // left.
  ASSERT_EQ(blocks.size(), 1u);
  EXPECT_TRUE(blocks[0].Block.SameBytes(guide));
  // -1 lies in the column that starts at -16, so it is 15 there; 17 lies in the one that starts at
  // 16, so it is 1.
  EXPECT_EQ(blocks[0].InChunkPos, Vector3i(15, 5, 1));
  ASSERT_TRUE(read.FindTile({1, 2, 3}));
  EXPECT_EQ(*read.FindTile({1, 2, 3}), (std::vector<uint8_t>{7, 8, 9}));
  EXPECT_EQ(read.GetDiffs({-16, 16, DimensionType::Nether}).size(), 0u);
  read.ResetDiffs({-16, 16, DimensionType::Upper});
  EXPECT_EQ(read.BlocksCount(), 0u);

  // A cut at any length below 44 has to throw, as a shortened record must not pass for a whole
  // one.
  for (size_t length = 0; length < 44; ++length) {
    ByteReader torn(out.Bytes().first(length));
    EXPECT_THROW(DiffController().Deserialize(torn), RecordError) << length;
  }
}

TEST(DiffControllerTest, KeepsNoMoreThanHonestPeersNeed) {
  DiffController diffs;
  // Rows of a thousand, so no place comes twice: 1234 is {234, 5, 1}.
  const auto place = [](size_t i) { return Vector3i(int(i % 1000), 5, int(i / 1000)); };
  for (size_t i = 0; i < DiffController::MOST_BLOCKS + 9; ++i) diffs.Add(place(i), DimensionType::Upper, SAND);
  EXPECT_EQ(diffs.BlocksCount(), DiffController::MOST_BLOCKS);
  diffs.Add(place(0), DimensionType::Upper, DIRT);
  const auto first = diffs.GetDiffs({0, 0, DimensionType::Upper});
  EXPECT_EQ(std::ranges::find(first, place(0), &ChunkDiff::WorldPos)->Block, DIRT) << "what is there still changes";

  const std::vector<uint8_t> large(1 << 20);
  for (int x = 0; x < 5; ++x) diffs.AddTile({x, 5, 0}, large);
  EXPECT_EQ(diffs.TilesCount(), 3u) << "there is room for less than four with what each one costs";
  // A smaller tile in an old place gives back nearly a mebibyte, so one that was refused before
  // now fits.
  diffs.AddTile({2, 5, 0}, {1});
  diffs.AddTile({3, 5, 0}, large);
  EXPECT_EQ(diffs.TilesCount(), 4u);
  EXPECT_EQ(diffs.TakeTiles({0, 0, DimensionType::Upper}).size(), 4u);
  // Taking the tiles must also free their room, or fewer than three would fit again.
  for (int x = 0; x < 5; ++x) diffs.AddTile({x, 5, 0}, large);
  EXPECT_EQ(diffs.TilesCount(), 3u);
}

}  // namespace
}  // namespace Qel::Quarvo
