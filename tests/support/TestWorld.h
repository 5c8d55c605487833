// A world in memory for tests: no window, no files, real jobs. Flat land of 7 layers under a clear sky.
//
//   TestWorld world;                                  // 5 x 5 columns around (0, 0), lit and drawn
//   world.Set({3, 7, 3}, BlockDatas::SandBlock);      // writes and announces
//   world.Frame();                                    // reactions, light, meshes
//   EXPECT_EQ(world.Id({3, 7, 3}), ItemId::Sand);
//
// Services that a test needs beyond these go into world.Services.Set().
#pragma once

#include <functional>
#include <unordered_set>
#include <vector>

#include "blocks/BlockTraitsTable.h"
#include "core/DebugQel.h"
#include "core/jobs/ThreadProcessor.h"
#include "engine/base/Maths.h"
#include "engine/frame/FrameLoop.h"
#include "engine/frame/RoutineRunner.h"
#include "engine/frame/Time.h"
#include "kitlo/records/PlayerData.h"
#include "native/Mesher.h"
#include "player/IdlePlayer.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IChunkletGo.h"
#include "shell/ports/IGenerator.h"
#include "shell/ports/IMeshBuilderUpdater.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "world/NewColumn.h"
#include "world/World.h"

namespace Qel::Quarvo {

// Builds a small world out of simple implementations of the ports that the world asks for.
// TestWorld owns them, enters their addresses in the service table and hooks the world and the
// clock into the frame loop before it installs any column. Columns come from a fill function that
// is asked for each place in world coordinates. From then on Frame() drives everything: the loop
// runs the changes and the tick, and then TestMeshes ends the builds that were asked for. Settle()
// repeats this until the world reports that nothing is left to do.
class TestServices : public IServiceLocator {
 public:
  Services& Set() { return _services; }
};

// Its fields are plain data that a test may write at once: moving Place moves the player, with no
// physics in between. He starts at height 7, the first layer of air above GROUND.
class TestPlayer : public IdlePlayer {
 public:
  const std::string& PlayerId() const override { return Data.PlayerId; }
  const std::string& Nickname() const override { return Data.PlayerId; }
  void SetNickname(const std::string&) override {}
  uint8_t Gender() const override { return 1; }
  void SetGender(uint8_t) override {}
  // Clearing the low four bits rounds down to a multiple of 16 for negative places too: 17 becomes
  // 16, and -1 becomes -16, where a division would give 0.
  Vector3i CurrentPosChunk() const override { return {Place.x & ~15, 0, Place.z & ~15}; }
  Vector3i CurrentPosWorld() const override { return Place; }
  int WorldSize() const override { return RenderDistance; }
  Engine::Vec3 TrPosition() const override { return {Place.x, Place.y, Place.z}; }
  glm::quat TrRotation() const override { return Engine::NO_ROTATION; }
  Engine::Vec3 TrForward() const override { return {0, 0, 1}; }
  float FieldOfView() const override { return 60; }
  KitloCore::PlayerData& PlayerData() override { return Data; }
  void SavePlayer() override {}
  void TakeAutoScreenshot() override { ++Screenshots; }

  KitloCore::PlayerData Data;
  int Screenshots = 0;
  Vector3i Place{0, 7, 0};
  int RenderDistance = 5;
};

// The list holds plain pointers and owns nobody, so a player must outlive his entry. Lookups
// ignore the name or place asked for and answer with the local player, or null before there is
// one.
class TestPlayers : public IPlayerManager {
 public:
  int Count() const override { return int(List.size()); }
  const std::vector<INetworkPlayer*>& GetPlayers() const override { return List; }
  IPlayerController* GetLocalPlayer() const override { return Local; }
  INetworkPlayer* GetPlayer(std::string_view) const override { return Local; }
  INetworkPlayer* GetNearest(KitloCore::DimensionType, Vector3i) const override { return Local; }
  // The pointer turns into a bool: true at any distance, once a local player is set.
  bool IsAnyWithin(KitloCore::DimensionType, Vector3i, float) const override { return Local; }
  // Sets Local first and then lists the same player, so that Count() and GetPlayers() include him.
  void AddLocalPlayer(IPlayerController& player) override { AddPlayer(*(Local = &player)); }
  void AddPlayer(INetworkPlayer& player) override { List.push_back(&player); }
  void RemovePlayer(INetworkPlayer& player) override { std::erase(List, &player); }
  void RemovePlayer(std::string_view) override {}

  IPlayerController* Local = nullptr;
  std::vector<INetworkPlayer*> List;
};

class TestNetwork : public INetworkContainer {
 public:
  IPlayerManager& PlayerManager() override { return Players; }
  const std::string& UserId() const override { return Id; }

  TestPlayers Players;
  std::string Id = "tester";
};

// A clock with one tick in every frame, unless paused.
class TestClock : public IVantorEvents {
 public:
  // Holds from Pause() can end again, but nothing here takes back StopEvents().
  bool Paused() const override { return _isStopped || !_pauses->IsEmpty(); }
  Engine::Hold Pause(std::string why) override { return _pauses->Take(std::move(why)); }
  double VantorTime() const override { return Engine::Time::Now(); }
  float VantorDeltaTime() const override { return Engine::Time::Delta(); }
  int64_t Time() const override { return _time; }
  // Goes through SetTime(), so that listeners of OnTimeShift hear of the jump; a normal tick does
  // not raise it.
  int64_t AddTime(int64_t ticks) override {
    SetTime(_time + ticks);
    return _time;
  }
  // The exchange stores the new time and yields the old one, so going from 100 to 130 raises 30.
  // Listeners already read the new time.
  void SetTime(int64_t time) override { OnTimeShift.Raise(time - std::exchange(_time, time)); }
  int64_t ServerTime() const override { return 0; }
  void SetServerTime(int64_t) override {}
  void StopEvents() override { _isStopped = true; }

  // OnUpdate runs before the time moves on, so its listeners still see the old tick, while OnTick
  // gets the new one; the first is 1. A pause taken during OnUpdate does not stop the tick that is
  // under way.
  void Tick() {
    if (Paused()) return;
    OnUpdate.Run();
    OnTick.FireGuarded(++_time);
  }
  // Asks again for a pause, so one taken during Tick() already holds back the late update.
  void Late() {
    if (!Paused()) OnLateUpdate.Run();
  }

 private:
  int64_t _time = 0;
  const std::shared_ptr<Engine::HoldList> _pauses = std::make_shared<Engine::HoldList>();
  bool _isStopped = false;
};

// Generates nothing: columns come from TestWorld::AddColumn(). Tests steer what it reports through
// Required and Wanted.
class TestGenerator : public IGenerator {
 public:
  bool GenerationIsOn() const override { return true; }
  void SetGenerationIsOn(bool) override {}
  int PlayerPositionPredictionStrength() const override { return 0; }
  int RequiredChunksCountForStart() const override { return Required; }
  int WaitingForCreateChunks() const override { return 0; }
  int GetPotentiallyVisibleChunksCount() override { return Required; }
  void BuildWorld(IPlayerController&) override {}
  void RebuildWorld(IPlayerController&) override {}
  void BuildOval(IPlayerController&, Vector3i) override {}
  void Destroy(const Chunk2i&) override {}
  void DestroyLeftovers(IPlayerController&) override {}
  void OnChunkResponse(const Chunk2i&, std::shared_ptr<const ISavedColumn>) override {}
  void AbortBuild() override { Wanted.clear(); }
  std::unordered_set<Chunk2i> BuildOrKeepChunksInRadius(const Chunk2i&, int) override { return {}; }
  void ClearDontDestroyChunks(std::span<const Chunk2i>) override {}
  // Positions are corners in blocks, so a distance of 16 is one column: the centre and its eight
  // neighbours pass, within the same dimension.
  bool IsChunkInMinimalRange(const Chunk2i& center, const Chunk2i& pos) const override {
    return center.Dimension == pos.Dimension && std::abs(center.Pos.x - pos.Pos.x) <= 16 &&
           std::abs(center.Pos.z - pos.Pos.z) <= 16;
  }
  bool IsWanted(const Chunk2i& pos) const override { return Wanted.contains(pos); }

  int Required = 9;
  std::unordered_set<Chunk2i> Wanted;  // columns that are still to come
};

// Stands in for the meshes: ends every build in the next frame, with nothing to see.
class TestMeshes : public IMeshBuilderUpdater {
 public:
  struct Request {
    Chunk2i Column;
    int Index;
    bool IsUrgent;
    // Arrays compare from left to right, so requests sort by column x, z, dimension and then
    // index. Urgency is left out: two requests for one chunklet that differ only in it count as
    // equal when sorted.
    auto Key() const { return std::array{Column.Pos.x, Column.Pos.z, int(Column.Dimension), Index}; }
    bool operator<(const Request& other) const { return Key() < other.Key(); }
  };

  // StartBuild() gives the number that RenderChunklet() must get back in Finish(). The chunklet is
  // kept as a plain pointer until then, so it has to live that long.
  void AddChunkletToRender(Chunk& chunk, int index, bool isHighPriority, bool) override {
    Requests.push_back({chunk.WorldPos(), index, isHighPriority});
    _open.push_back({&chunk.Chunklets()[size_t(index)], chunk.Chunklets()[size_t(index)].StartBuild()});
  }
  void StopRunning() override { _open.clear(); }
  IChunkletGo* GetChunkletGo() override { return nullptr; }

  // Takes the list out before the loop, so that a request made while a build ends lands in the
  // emptied _open and waits for the next Finish(), instead of growing the vector that is being
  // walked.
  void Finish() {
    auto open = std::move(_open);
    _open.clear();
    for (auto& [chunklet, build] : open) chunklet->RenderChunklet(&_nothing, build, true);
  }

  std::vector<Request> Requests;  // all requests so far; clear it when you like

 private:
  Native::MeshBuffers _nothing;
  std::vector<std::pair<Chunklet*, uint32_t>> _open;
};

// With a radius of 0 or more the constructor returns a settled world. A negative radius gives one
// without columns, for tests that call AddColumn() themselves.
class TestWorld {
 public:
  using Fill = std::function<BlockData(Vector3i)>;  // by place in the world
  static constexpr int GROUND = 6;                  // the top layer, of grass

  // Columns from -radius to radius on both axes.
  explicit TestWorld(int radius = 2, const Fill& fill = FlatLand) {
    Core::DebugQel::SetLevel(Core::DebugQel::LogLevel::All);  // a test fails on error lines it did not announce
    // Time now advances by 0.05 s a frame, whatever the real clock says. This is set through a
    // static function and would outlast the object, so the destructor sets it back with 0.
    Engine::Time::UseVirtualClock(0.05f);
    Jobs.StarPool();
    Network.Players.AddLocalPlayer(Player);
    Services.Set().Network = &Network;
    Services.Set().Generator = &Generator;
    Services.Set().MeshUpdater = &Meshes;
    Services.Set().GameData = &Game;
    Services.Set().VantorEvents = &Clock;
    Services.Set().World = &World;
    // The delegate binds a method of IWorld, hence the cast to that base.
    Loop.SetSlot(Engine::Slot::Changes, Engine::Delegate<>::Bind<&IWorld::RunChanges>(static_cast<IWorld*>(&World)));
    Loop.SetSlot(Engine::Slot::Tick, Engine::Delegate<>::Bind<&TestClock::Tick>(&Clock));
    Loop.SetSlot(Engine::Slot::Late, Engine::Delegate<>::Bind<&TestClock::Late>(&Clock));
    // Comes after the services and slots are set, so that the world can find them from here on.
    World.Init();
    // Radius 2 gives corners from -32 to 32 in steps of 16, which makes 25 columns.
    for (int x = -radius; x <= radius; ++x)
      for (int z = -radius; z <= radius; ++z) AddColumn({x * 16, z * 16, DimensionType::Upper}, fill);
    if (radius >= 0) Settle();
  }
  ~TestWorld() {
    // Jobs may still work on the world, so the pool stops before any member is destroyed.
    Jobs.StopPool();
    Engine::Time::UseVirtualClock(0);
  }

  static BlockData FlatLand(Vector3i p) {
    if (p.y > GROUND) return BlockDatas::AirBlock;
    return p.y == 0 ? BlockDatas::BedrockBlock : p.y == GROUND ? BlockDatas::GrassBlock : BlockDatas::DirtBlock;
  }

  // `corner` is the place with the least x and z of the column. The maps are derived from the
  // cells, so they are made once all sections are filled.
  static NewColumn MakeColumn(const Chunk2i& corner, const Fill& fill = FlatLand) {
    NewColumn column;
    for (int section = 0; section < Native::SECTIONS; ++section) {
      column.Cells[size_t(section)] = Native::SectionCells::New();
      BlockData* cells = column.Cells[size_t(section)].Writable();
      // The cell index holds z in its lowest four bits, x in the next four and y above them. Cell
      // 291 is 1 * 256 + 2 * 16 + 3, so x = 2, y = 1, z = 3; in section 2 that y becomes 33.
      for (int i = 0; i < Native::SECTION_CELLS; ++i)
        cells[i] = fill(Vector3i(i >> 4 & 15, section * 16 + (i >> 8), i & 15) + corner.Pos);
    }
    Native::MakeMaps(column.Cells, Traits(), column.Maps);
    return column;
  }

  // The column leaves Wanted first, so the generator no longer calls it outstanding while the
  // world installs it.
  Chunk* AddColumn(const Chunk2i& corner, const Fill& fill = FlatLand) {
    Generator.Wanted.erase(corner);
    return World.InstallColumn(corner, MakeColumn(corner, fill));
  }

  // Builds end after the loop has run, so those asked for within a frame are finished before the
  // next one starts.
  void Frame(int count = 1) {
    for (; count > 0; --count) {
      Loop.RunFrame();
      Meshes.Finish();
    }
  }
  void Settle() {  // runs frames until all light, meshes and reactions are done
    // At least one frame runs, even if the world looks settled already. The limit of 1000 frames
    // is 50 s of virtual time; past it the exception ends a test that would otherwise hang.
    for (int i = 0; i < 1000; ++i) {
      Frame();
      if (World.IsSettled()) return;
    }
    throw std::runtime_error("the world does not settle");
  }

  BlockData At(Vector3i p) const { return World.GetBlock(p); }
  ItemId Id(Vector3i p) const { return At(p).ItemId(); }
  // The place must lie in an installed column.
  LightData Light(Vector3i p) const {
    const BlockDataPosition place = World.GetBlockDataPosition(p);
    return place.Chunk->GetLightData(place.InChunkPos);
  }
  void Set(Vector3i p, BlockData block) { World.GetBlockDataPosition(p).SetBlock(block, true, true); }

  // The order of these members matters: each is built from those above it, and World, which refers
  // to Services and Jobs, comes last and so is destroyed first.
  Engine::FrameLoop Loop;
  Engine::RoutineRunner Routines{Loop};
  Core::ThreadProcessor Jobs{Loop, Routines};
  TestServices Services;
  TestPlayer Player;
  TestNetwork Network;
  TestClock Clock;
  TestGenerator Generator;
  TestMeshes Meshes;
  GameData Game;
  Quarvo::World World{Services, Jobs};
};

}  // namespace Qel::Quarvo
