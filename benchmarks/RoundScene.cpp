/*
 * Measures SkyWars rounds in two parts: first a server under 64 made players, then the game itself
 * among seven of them. RunRound makes the records of one map, which both parts use, and each part
 * starts a server of its own through StartServer. Fighters moves its players in steps of 50 ms on
 * whichever thread calls Play. MeasureGame enters the world first and lets the others join from a
 * second thread, while the main thread runs frames.
 */
#include "benchmarks/RoundScene.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <memory>
#include <string>
#include <thread>
#include <vector>

#include "app/FrameTimes.h"
#include "app/Game.h"
#include "app/ServiceLocator.h"
#include "benchmarks/Budget.h"
#include "benchmarks/ServerProcess.h"
#include "benchmarks/TemporaryFolder.h"
#include "content/rounds/RoundMaps.h"
#include "engine/Modules.h"
#include "engine/frame/Application.h"
#include "helpers/paths/PathHelper.h"
#include "helpers/values/Conversions.h"
#include "kitlo/messages/SetupMessages.h"
#include "kitlo/records/PlayerData.h"
#include "persistence/records/WorldSerializer.h"
#include "shell/GameData.h"
#include "shell/ports/IMultiplayerMode.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/records/RoundState.h"
#include "shell/settings/PrefsManager.h"
#include "tools/standin/MadeFighter.h"
#include "tools/standin/Rounds.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;
using Tools::MadeFighter;

constexpr int ROOMS = 8, ROOM = 8;
constexpr std::chrono::seconds ROUND_TIME(10);
// BETWEEN_BLOCKS should stay a whole multiple of BETWEEN_STEPS: Step divides them, 400 / 50 = 8,
// and builds on every eighth step.
constexpr std::chrono::milliseconds BETWEEN_STEPS(50),
    BETWEEN_BLOCKS(400);      // between two places and two blocks of one player
constexpr double HASTE = 10;  // how many times faster rounds go, so that they start soon

// Made players who run round their islands and build there.
class Fighters {
 public:
  // Keeps a reference to the map, which must outlive the Fighters. The first message is serialized
  // once and given to every player. The map's UniqeId has to be a number, or stoll throws.
  Fighters(int port, int count, const WorldData& map) : _map(map) {
    const std::vector<uint8_t> init =
        KitloCore::InitSkyWarsMessage{
            .TeamSpawnPoints = map.TeamSpawnPoints, .Chests = map.Chests, .MultiplayerType = MultiplayerType::SkyWars}
            .Serialize(MadeFighter::VERSION);
    for (int i = 0; i < count; ++i)
      _all.push_back(std::make_unique<MadeFighter>(MadeFighter::Options{.Port = port,
                                                                        .UserId = 1000 + i,
                                                                        .WorldId = std::stoll(map.SharedInfo.UniqeId),
                                                                        .Type = MultiplayerType::SkyWars,
                                                                        .Init = init}));
  }

  void Play(std::chrono::milliseconds time) {
    const auto end = Clock::now() + time;
    // Steps have fixed times, so a slow one is followed by others without a rest until the plan is
    // met. Play(BETWEEN_STEPS) makes a single step, ROUND_TIME about 200.
    for (auto next = Clock::now(); next < end; std::this_thread::sleep_until(next += BETWEEN_STEPS)) Step();
  }
  // One player who still waits is enough to make this false.
  bool HasBegun() const {
    return std::ranges::all_of(_all, [](const auto& f) { return f->State != KitloCore::WorldState::Pending; });
  }
  double Received() const { return Mean(&MadeFighter::BytesReceived); }
  double Sent() const { return Mean(&MadeFighter::BytesSent); }

 private:
  void Step() {
    ++_step;
    for (size_t i = 0; i < _all.size(); ++i) {
      MadeFighter& fighter = *_all[i];
      fighter.Update();
      const auto home = _map.TeamSpawnPoints.find(fighter.Team);
      // Without a known place for his team a player neither walks nor builds, but he is still
      // updated, so that this can change.
      if (home == _map.TeamSpawnPoints.end()) continue;
      const Vector3i site = home->second + Vector3i(12, 0, 0);  // nobody may build where players begin
      if (_watching < _all.size()) ++_watching, fighter.Watch(site);
      // A circle of radius 3 round the place where the team begins: 0.05 rad a step is 1 rad, or 3
      // blocks, a second. Adding i spreads the players along it.
      const float turn = float(_step) * 0.05f + float(i);
      fighter.Walk(ToV3(home->second) + Engine::Vec3(std::sin(turn) * 3, 0, std::cos(turn) * 3));
      // Adding i has an eighth of the players build at each step instead of all at once. Each goes
      // through 4 heights and 8 rows in 256 steps, then takes the 32 blocks away in the next 256.
      // At step 40, player 0 sets glass at (-4, 6, -3) from the site.
      if ((_step + int(i)) % int(BETWEEN_BLOCKS / BETWEEN_STEPS) == 0)
        fighter.Put(site + Vector3i(int(i) % 8 - 4, 5 + _step / 8 % 4, _step / 32 % 8 - 4),
                    {.ItemId = uint8_t(_step / 256 % 2 ? ItemId::Air : ItemId::Glass)});
    }
  }
  // Divides by the number of players, so there must be at least one.
  double Mean(int64_t (MadeFighter::*bytes)() const) const {
    double sum = 0;
    for (const auto& fighter : _all) sum += double((*fighter.*bytes)());
    return sum / double(_all.size());
  }

  const WorldData& _map;
  std::vector<std::unique_ptr<MadeFighter>> _all;
  int _step = 0;
  size_t _watching = 0;
};

ServerProcess::Server StartServer() {
  // Port 0 lets the system choose a free one, so two servers never quarrel over a number; callers
  // learn it through Ask.
  const auto server =
      std::make_shared<Tools::Rounds>(Tools::Rounds::Options{.Port = 0, .IsFound = false, .Haste = HASTE});
  return {server, server->Port()};
}

void MeasureServer(const WorldData& map) {
  const ServerProcess server(&StartServer);
  // Everyone has to be in a round before the first figures are taken, or joining and waiting would
  // be counted as play.
  Fighters fighters(server.Ask().Port, ROOMS * ROOM, map);
  while (!fighters.HasBegun()) fighters.Play(BETWEEN_STEPS);
  const ServerProcess::Cost before = server.Ask();
  const double received = fighters.Received(), sent = fighters.Sent();
  fighters.Play(ROUND_TIME);
  const ServerProcess::Cost cost = server.Ask();
  const double seconds = double(ROUND_TIME.count());
  PrintBudgetHead();
  // The budget is for the 10 s of play: 1 s of processor time in them is 10 %.
  PrintBudget("the server with eight rooms of eight, of a core", (cost.Cpu - before.Cpu) / seconds * 100, 10, "%");
  PrintBudget("its memory", cost.Memory / (1 << 20), 20, "MB");
  PrintBudget("to one player", (fighters.Received() - received) / seconds / 1024, 10, "KB/s");
  PrintBudget("from him", (fighters.Sent() - sent) / seconds / 1024, 2, "KB/s");
}

// Takes the game from the menu into the round, as the button "Play" does.
void MeasureGame(const RoundMap& map, GameData& game) {
  // A fresh server, without the rooms that MeasureServer filled.
  const ServerProcess server(&StartServer);
  const int port = server.Ask().Port;
  // Declared before the application and the game, so it is destroyed after both and stays there
  // for as long as they may write to it.
  const TemporaryFolder folder("round");
  Engine::ApplicationOptions options;
  options.Picture = Engine::ApplicationOptions::Output::Offscreen;
  options.Width = 1280;
  options.Height = 720;
  options.DataFolder = folder.Path().string();
  Engine::Application app(options);
  const Engine::Modules modules(app);
  Game program(app, {.Device = KitloCore::DevicePerformance::High, .Rounds = "127.0.0.1:" + std::to_string(port)});
  PrefsManager::I().ComicsWatched.Set(true);
  program.Start();
  while (!program.Locator().MenuInjected()) app.RunFrame();

  const Clock::time_point begin = Clock::now();
  // The map's files and the game data must both be in place before LoadGame. The game gets a
  // GameData of its own, while the thread below goes on reading the records in `game`.
  WriteMap(map, WorldSerializer::Serialize(game), PathHelper::WorldPath({}, 1));
  program.Locator().SetGameData(std::make_shared<GameData>(game));
  program.Locator().LoadGame();
  while (!program.Locator().GameInjected() || !program.Locator().World()->IsWorldBuilded()) app.RunFrame();
  const std::chrono::duration<double> entering = Clock::now() - begin;

  const RoundState& round = *program.Locator().Network()->MultiplayerManager()->Round();
  while (round.TeamsCount == 0) app.RunFrame();  // the others join later, so that all come into the same room
  // Declared last of the things it uses, so it is destroyed first: the jthread asks for a stop and
  // joins while the server and `game` still exist. The stop is looked at after each step, so this
  // takes about 50 ms.
  const std::jthread others([&](const std::stop_token& isOver) {
    Fighters fighters(port, ROOM - 1, game.WorldData);
    while (!isOver.stop_requested()) fighters.Play(BETWEEN_STEPS);
  });
  while (round.State == KitloCore::WorldState::Pending) app.RunFrame();
  // Made after the wait for the round, so that loading and waiting stay out of the times.
  FrameTimes times(app.Frames());
  times.Start();
  for (const auto end = Clock::now() + ROUND_TIME; Clock::now() < end;) app.RunFrame();
  PrintBudget("from \"Play\" to standing on a new map", entering.count(), 1, "s");
  times.Print(stdout);
  PrintBudget("game tick, median", times.GameTick(0.5f), 1, "ms");
  PrintBudget("main thread, median", times.WholeFrame(0.5f), 2, "ms");
}

}  // namespace

int RunRound() {
  const auto map = std::ranges::find(RoundMaps(), MultiplayerType::SkyWars, &RoundMap::Type);
  GameData game;
  WorldData& world = game.WorldData;
  // `world` refers into `game`, so these lines also fill what MeasureGame saves and loads.
  world = MakeMapRecords(*map);
  // Has to be the number that MeasureGame passes to WorldPath, since the map is written to that
  // folder.
  world.WorldId = 1;
  world.WorldName = "Sky$1";
  const auto player = game.GetPlayerData("");
  player->SpawnPosition = player->RespawnPosition = world.WorldSpawnPosition;
  MeasureServer(world);
  MeasureGame(*map, game);
  return 0;
}

}  // namespace Qel::Quarvo
