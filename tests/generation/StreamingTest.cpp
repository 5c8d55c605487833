#include <gtest/gtest.h>

#include <deque>
#include <set>

#include "generation/streaming/GeneratorClientLocal.h"
#include "generation/streaming/GeneratorClientRemote.h"
#include "shell/EventManager.h"
#include "shell/GameData.h"
#include "shell/records/DiffController.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/TestWorld.h"
#include "tests/world/TestSaves.h"
#include "world/OvalHelper.h"

namespace Qel::Quarvo {
namespace {

struct TestSettings : IGameSettings {
  int RenderDistance() const override { return Distance; }
  DevicePerformance Performance() const override { return DevicePerformance::High; }
  int Distance = 11;
};

class FlyingPlayer : public TestPlayer {
 public:
  Engine::Vec3 Velocity() const override { return Speed; }
  Engine::Vec3 Speed{};
};

// Columns that are on disk, as a test wants them to behave.
class SavedColumns : public TestSaves {
 public:
  enum class Kind { Sound, Damaged, Unreadable };

  struct Source : ISavedColumn {
    explicit Source(Kind kind, Chunk2i place) : What(kind), Place(place) {}
    SerializationResult Load(NewColumn& column) const override {
      if (What == Kind::Unreadable) throw std::runtime_error("disk error");
      if (What == Kind::Damaged) return SerializationResult::Failed;
      column =
          TestWorld::MakeColumn(Place, [](Vector3i p) { return p.y ? BlockDatas::AirBlock : BlockDatas::SandBlock; });
      return SerializationResult::Success;
    }
    std::vector<uint8_t> File() const override { return {}; }
    Kind What;
    Chunk2i Place;
  };

  bool IsChunkSaved(const Chunk2i& place) const override { return Columns.contains(place); }
  std::shared_ptr<const ISavedColumn> ReadColumn(const Chunk2i& place) override {
    ++Reads;
    return std::make_shared<Source>(Columns.at(place), place);
  }
  void SafeDelete(const Chunk2i& place) override { Columns.erase(place); }

  std::unordered_map<Chunk2i, Kind> Columns;
  int Reads = 0;
};

class Streaming : public testing::Test {
 protected:
  Streaming() {
    World.Game.WorldData.WorldType = WorldType::Flat;
    Player.RenderDistance = Settings.Distance;
    World.Network.Players.List.clear();
    World.Network.Players.AddLocalPlayer(Player);
    auto& services = World.Services.Set();
    services.GameSettings = &Settings;
    services.EventManager = &Events;
    services.SaveManager = &Saves;
    Generator = std::make_unique<GeneratorClientLocal>(World.Services, World.Jobs, GeneratorBase::Limits{3, 4});
    services.Generator = Generator.get();
  }
  ~Streaming() override { World.World.DestroyAllChunk(); }

  void Enter() { World.Services.InjectedGame.Fire(); }
  void Run(int ticks) { World.Frame(ticks); }
  int Side() const { return Player.SideSize(); }
  Chunk2i Center() const { return {Player.Place.x & ~15, Player.Place.z & ~15, Player.Data.DimensionType}; }
  Chunk* Column(int x, int z) { return World.World.GetChunk({x * 16, z * 16, DimensionType::Upper}); }

  // All wanted columns must be there and lit, and none that is too far away.
  void ExpectWholeView() {
    for (int x = -Side(); x <= Side(); ++x)
      for (int z = -Side(); z <= Side(); ++z) {
        const Chunk2i place(Center().Pos + Vector2i(x * 16, z * 16), Center().Dimension);
        if (!OvalHelper::IsInCircle(Side(), Center(), place)) continue;
        const Chunk* chunk = World.World.GetChunk(place);
        ASSERT_TRUE(chunk) << place;
        EXPECT_TRUE(chunk->State().IsHasLight()) << place;
        EXPECT_TRUE(chunk->IsRendered()) << place;
      }
    for (const Chunk2i& place : World.World.GetAllChunksPos())
      EXPECT_FALSE(OvalHelper::GreaterThen(Center(), place, float(Side()))) << place;
  }

  EventManager Events;
  TestSettings Settings;
  FlyingPlayer Player;
  SavedColumns Saves;
  TestWorld World{-1};
  std::unique_ptr<GeneratorClientLocal> Generator;
};

TEST_F(Streaming, NothingComesBeforeTheGameStands) {
  Run(5);
  EXPECT_EQ(World.World.GetAllChunksCount(), 0);
  Enter();
  Run(5);
  ExpectWholeView();
  EXPECT_TRUE(World.World.IsWorldBuilded());
}

TEST_F(Streaming, TheWorldFollowsAFlyingPlayer) {
  Enter();
  Run(10);
  // The player flies out, aside and back, at 100 blocks a second.
  for (Vector3i step : {Vector3i(5, 0, 0), Vector3i(3, 0, 4), Vector3i(-5, 0, 0), Vector3i(0, 0, -5)}) {
    Player.Speed = Engine::Vec3(step.x, 0, step.z) * 20.0f;
    for (int tick = 0; tick < 150; ++tick) {
      Player.Place = Player.Place + step;
      Run(1);
      ASSERT_TRUE(World.World.GetChunk(Center())) << "over a hole at " << Player.Place << ", tick " << tick;
      ASSERT_LT(World.World.GetAllChunksCount(), 250);
    }
  }
  Player.Speed = {};
  Run(40);
  ExpectWholeView();
  EXPECT_FALSE(Saves.Kept.empty());  // new land is kept when it is left behind
}

TEST_F(Streaming, AnotherDimensionTakesThePlaceOfTheFirst) {
  Enter();
  Run(10);
  Player.Data.DimensionType = DimensionType::Nether;
  Generator->DestroyLeftovers(Player);
  Generator->BuildWorld(Player);
  Run(30);
  ExpectWholeView();
}

TEST_F(Streaming, ColumnsComeFromTheSave) {
  using Kind = SavedColumns::Kind;
  const Chunk2i sound(16, 0, DimensionType::Upper), damaged(-16, 0, DimensionType::Upper);
  const Chunk2i unreadable(0, 32, DimensionType::Upper);
  Saves.Columns = {{sound, Kind::Sound}, {damaged, Kind::Damaged}, {unreadable, Kind::Unreadable}};
  {
    Testing::ExpectedLog log("disk error");
    Enter();
    Run(20);
    EXPECT_EQ(log.Count(), 3);
  }
  EXPECT_EQ(Column(1, 0)->GetBlockId(0, 0, 0), ItemId::Sand);
  EXPECT_FALSE(Column(1, 0)->IsChanged());
  EXPECT_EQ(Column(-1, 0)->GetBlockId(0, 0, 0), ItemId::Bedrock) << "new land where the file makes no sense";
  EXPECT_TRUE(Column(-1, 0)->IsChanged());

  // A file that cannot be read stays as it is. Nobody waits for its column any more, until the player was away.
  EXPECT_TRUE(Saves.Columns.contains(unreadable));
  EXPECT_FALSE(Column(0, 2));
  EXPECT_FALSE(Generator->IsWanted(unreadable));
  EXPECT_TRUE(Column(0, 1)->IsRendered());
  Player.Place = {1000, 0, 0};
  Run(20);
  Saves.Columns[unreadable] = Kind::Sound;
  Player.Place = {0, 0, 0};
  Run(20);
  EXPECT_TRUE(Column(0, 2));
}

TEST_F(Streaming, RequestsWaitWhileGenerationIsOff) {
  Generator->SetGenerationIsOn(false);
  Enter();
  Run(5);
  EXPECT_EQ(World.World.GetAllChunksCount(), 0);
  Generator->SetGenerationIsOn(true);
  Run(3);
  ExpectWholeView();
}

TEST_F(Streaming, AColumnThatIsHeldByNowStays) {
  Enter();
  Run(20);
  const Chunk2i place(0, 0, DimensionType::Upper);
  World.World.UnloadColumn(place);
  Generator->BuildOrKeepChunksInRadius(place, 0);
  Run(1);
  EXPECT_TRUE(World.World.GetChunk(place));
}

TEST_F(Streaming, ColumnsAreKeptForPeers) {
  Enter();
  Run(10);
  const Chunk2i far(1600, 0, DimensionType::Upper);
  const std::pair<int, size_t> DISCS[] = {{0, 1}, {1, 9}, {2, 13}};
  for (auto [radius, count] : DISCS) EXPECT_EQ(Generator->BuildOrKeepChunksInRadius(far, radius).size(), count);
  Run(40);
  EXPECT_TRUE(Column(100, 0));
  EXPECT_TRUE(Column(102, 0));
  EXPECT_FALSE(Column(102, 1));
  Generator->ClearAllDontDestroyChunks();
  Run(10);
  EXPECT_TRUE(Column(100, 0)) << "not at once";
  Run(30);
  EXPECT_FALSE(Column(100, 0));
}

// A guest flies over new land far away, and the host flies on, too.
TEST_F(Streaming, TheLandOfPeersDoesNotHoldUpThatOfThePlayer) {
  Enter();
  Run(10);
  for (int tick = 0; tick < 100; ++tick) {
    Player.Place.x += 5;
    Generator->BuildOrKeepChunksInRadius({tick * 16, 16000, DimensionType::Upper}, 0);
    Run(1);
    ASSERT_TRUE(World.World.GetChunk(Center())) << "over a hole, tick " << tick;
  }
}

TEST_F(Streaming, TheLandAroundAPeerOutlastsJourneys) {
  Enter();
  Run(10);
  const Chunk2i peer(100 * 16, 0, DimensionType::Upper);
  const auto held = Generator->BuildOrKeepChunksInRadius(peer, 3);
  ASSERT_EQ(held.size(), 29u);
  for (int target : {-3000, 3000}) {  // at first the requests are still open
    Player.Place.x = target;
    Generator->RebuildWorld(Player);
    EXPECT_FALSE(World.World.IsWorldBuilded()) << "there is no land yet at " << target;
    Run(10);
    EXPECT_TRUE(World.World.IsWorldBuilded());
    EXPECT_TRUE(World.World.GetChunk(Center()));
    for (const Chunk2i& place : held) {
      const Chunk* chunk = World.World.GetChunk(place);
      ASSERT_TRUE(chunk) << place;
      EXPECT_TRUE(chunk->State().IsHasLight()) << place;
    }
  }
  Player.Place.x = peer.Pos.x;
  Generator->RebuildWorld(Player);
  Run(10);
  ExpectWholeView();
}

TEST_F(Streaming, AGuestAsksTheHostForTheNearestColumnsFirst) {
  Generator = nullptr;
  std::vector<Chunk2i> asked;
  GeneratorClientRemote guest(World.Services, World.Jobs, {3, 4},
                              [&](const Chunk2i& place) { asked.push_back(place); });
  World.Services.Set().Generator = &guest;
  const auto answer = [&](Chunk2i place) {
    guest.OnChunkResponse(place, std::make_shared<SavedColumns::Source>(SavedColumns::Kind::Sound, place));
  };
  Enter();
  Run(5);
  ASSERT_EQ(asked.size(), 8u) << "not everything at once";
  EXPECT_EQ(asked.front(), Center());
  for (const Chunk2i& place : asked) EXPECT_LE((place.Pos - Center().Pos).sqrMagnitude(), 2 * 16 * 16) << place;

  // What friends change in a column on its way is in it when it comes, even if he has asked for all of them again.
  const Vector3i cell(1, 3, 1);
  World.Game.Diffs->Add(cell, DimensionType::Upper, BlockDatas::SandBlock);
  guest.RebuildWorld(Player);
  for (size_t i = 0; i < asked.size(); ++i) answer(asked[i]);
  Run(10);
  ExpectWholeView();
  EXPECT_EQ(Column(0, 0)->GetBlockId(1, 3, 1), ItemId::Sand);

  // Nor does it matter that he was elsewhere meanwhile, and that the old answer comes after the new request.
  const Chunk2i old(0, 0, DimensionType::Upper);
  Player.Place.x = 1600;
  Run(30);
  ASSERT_FALSE(World.World.GetChunk(old));
  Player.Place.x = 0;
  Run(5);
  Player.Place.x = 1600;
  Run(5);
  ASSERT_TRUE(guest.IsAwaited(old)) << "so changes there are noted";
  World.Game.Diffs->Add(cell, DimensionType::Upper, BlockDatas::SandBlock);
  Player.Place.x = 0;
  Run(5);
  answer(old);
  Run(10);
  ASSERT_TRUE(World.World.GetChunk(old));
  EXPECT_EQ(Column(0, 0)->GetBlockId(1, 3, 1), ItemId::Sand);

  asked.clear();
  Player.Place.x = 1600;
  Run(5);
  const Chunk2i late = asked.front();
  Player.Place.x = -1600;
  Run(5);
  answer(late);
  Run(5);
  EXPECT_FALSE(World.World.GetChunk(late)) << "he has gone on";
  World.World.DestroyAllChunk();
  World.Services.Set().Generator = nullptr;
}

// A guest arrives, and travels far away when all land is there. The line may have become longer by then.
TEST_F(Streaming, TheLandOfAFarHostComesAsFastAsTheLineIsBroad) {
  struct Case {
    const char* Name;
    double Delays[2];  // s from a request to its answer, on arrival and on the journey
    int Breadth;       // columns a second
    double MostSeconds, LongestQueue;
  };
  constexpr Case CASES[] = {{"near", {0, 0}, 1000, 1.5, 0.1},
                            {"far", {0.7, 0.7}, 1000, 7, 0.1},
                            {"far on the journey", {0.1, 0.9}, 1000, 8, 0.1},
                            {"far and narrow", {0.7, 0.7}, 20, 14, 0.8},
                            {"near and narrow", {0.1, 0.1}, 20, 12, 0.8}};
  Generator = nullptr;
  Settings.Distance = Player.RenderDistance = 17;
  for (const Case& c : CASES) {
    SCOPED_TRACE(c.Name);
    Player.Place.x = 0;
    struct Answer {
      Chunk2i Place;
      double Due;
    };
    std::deque<Answer> onTheirWay;
    double delay = c.Delays[0], lineIsFree = 0, queue = 0;
    GeneratorClientRemote guest(World.Services, World.Jobs, {3, 4}, [&](const Chunk2i& place) {
      const double earliest = Engine::Time::Real() + delay;
      lineIsFree = std::max(lineIsFree, earliest) + 1.0 / c.Breadth;
      queue = std::max(queue, lineIsFree - earliest);
      onTheirWay.push_back({place, lineIsFree});
    });
    World.Services.Set().Generator = &guest;
    Enter();
    for (const int journey : {0, 1}) {
      delay = c.Delays[journey];
      Player.Place.x = 1600 * journey;
      const double start = Engine::Time::Real();
      do {
        Run(1);
        for (; !onTheirWay.empty() && onTheirWay.front().Due <= Engine::Time::Real(); onTheirWay.pop_front()) {
          const Chunk2i place = onTheirWay.front().Place;
          guest.OnChunkResponse(place, std::make_shared<SavedColumns::Source>(SavedColumns::Kind::Sound, place));
        }
      } while (!onTheirWay.empty() || !World.World.GetChunk(Center()));
      EXPECT_LT(Engine::Time::Real() - start, c.MostSeconds);
      EXPECT_LE(queue, c.LongestQueue);
      Run(10);
      ExpectWholeView();
    }
    World.World.DestroyAllChunk();
    World.Services.Set().Generator = nullptr;
  }
}

TEST(BuildDataRepository, KeepsTheOrderOfFiling) {
  BuildDataRepository requests;
  const Chunk2i a(0, 0, DimensionType::Upper), b(16, 0, DimensionType::Upper), c(32, 0, DimensionType::Upper);
  for (const Chunk2i& place : {a, b, c}) requests.Enqueue({.WorldPos = place});
  requests.Enqueue({.WorldPos = b, .Saved = true});
  EXPECT_EQ(requests.Count(), 3);
  requests.Remove(a);
  requests.Enqueue({.WorldPos = a});
  EXPECT_EQ(requests.Dequeue().WorldPos, a);
  EXPECT_EQ(requests.Dequeue(), (GeneratorChunkData{.WorldPos = b, .Saved = true}));
  EXPECT_EQ(requests.Dequeue().WorldPos, c);
}

}  // namespace
}  // namespace Qel::Quarvo
