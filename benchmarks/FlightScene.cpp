/*
 * Starts the real game in a world and lets a routine act in it once the view is built. PlayWorld
 * fills what the command line leaves open, sets up the program, the game and its automatic player,
 * and runs until the program ends. Fly is such a routine: it carries the player along the path
 * that OnLap computes and prints a row for each lap. It throws, and so ends the flight, when land
 * stays missing, memory grows too much or errors were logged.
 */
#include "benchmarks/FlightScene.h"

#include <malloc.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <numbers>
#include <stdexcept>

#include "app/AutoPlay.h"
#include "app/Game.h"
#include "app/Program.h"
#include "app/ServiceLocator.h"
#include "app/ViewCheck.h"
#include "benchmarks/TemporaryFolder.h"
#include "engine/base/ErrorWatch.h"
#include "engine/base/Sanitized.h"
#include "engine/frame/Time.h"
#include "engine/gfx/Graphics.h"
#include "engine/platform/Device.h"
#include "player/ClientPlayerController.h"
#include "services/benchmark/VantorHeapDump.h"
#include "simulation/DayNightTimeManager.h"

namespace Qel::Quarvo {

using Engine::Routine;
using Engine::Vec3;

namespace {

constexpr int64_t SEED = 42;
constexpr float SPEED = 20;     // blocks a second
constexpr float TURN = 137.5f;  // degrees from one lap to the next: always new land
constexpr float HEIGHT = 90, PITCH = 15;
constexpr double PATIENCE = 20;       // s for what is still missing when a lap ends
constexpr double MOST_MEMORY = 1.05;  // times that after the first lap, or in a long flight after the first day
// Day length is in ticks, of which 20 make a second.
constexpr double FIRST_DAY = DayNightTimeManager::DayLength / 20.0;  // s

struct Place {
  Vec3 Position;
  float Yaw;
};

// Where the flight is after so many seconds of a lap.
Place OnLap(Vec3 start, int lap, double seconds, double leg) {
  // The circle is as long as one leg, so the speed stays the same: with a leg of 20 s it measures
  // 400 blocks around and 63.7 in radius.
  const float radius = SPEED * float(leg) / (2 * std::numbers::pi_v<float>);  // of the circle that ends each lap
  // Lap 3 would turn to 412.5 degrees, which becomes 52.5.
  const float yaw = std::fmod(float(lap) * TURN, 360.0f), angle = yaw * std::numbers::pi_v<float> / 180;
  const Vec3 ahead(std::sin(angle), 0, std::cos(angle)), right(ahead.z, 0, -ahead.x);
  if (seconds < leg) return {start + ahead * float(seconds) * SPEED, yaw};
  // On the way back the distance shrinks: at 25 s of 20 s legs it is 15 * 20 = 300 blocks from the
  // start.
  if (seconds < 2 * leg) return {start + ahead * float(2 * leg - seconds) * SPEED, yaw + 180};
  // The circle begins and ends at the start. A quarter of the way round, the player is one radius
  // ahead and one to the right, and looks to the right.
  const float way = float((seconds - 2 * leg) / leg) * 2 * std::numbers::pi_v<float>;
  return {start + right * radius * (1 - std::cos(way)) + ahead * radius * std::sin(way),
          yaw + way * 180 / std::numbers::pi_v<float>};
}

double MemoryMb() {
  // The allocator keeps a hundred MB of what a software driver frees: that is not the game's.
  if (Engine::Graphics::LastFrame().PageBytes > 0) malloc_trim(0);
  return double(Engine::Device::ProcessMemoryBytes()) / (1 << 20);
}

Routine Fly(ClientPlayerController& player, FrameTimes& times, FlightPlan plan) {
  const IServiceLocator& game = *IServiceLocator::Instance;
  const Vec3 start(player.TrPosition().x, HEIGHT, player.TrPosition().z);
  // By the end of the first day all has been loaded that comes by night. A shorter flight sees no night.
  const double loading = plan.Laps * 3 * plan.Leg > FIRST_DAY ? FIRST_DAY : 0;
  double usualMemory = 0;
  if (plan.OnBegin) plan.OnBegin();
  const Engine::ErrorWatch errors;
  std::printf(
      "lap  frame ms: median  p99  longest  tick ms  memory MB  meshes MB  most in a frame: triangles  draws  upload "
      "MB\n");
  for (int lap = 0; lap < plan.Laps; ++lap) {
    // Each row covers its own lap, including the frames spent waiting for land at its end.
    times.Clear();
    const double begin = Engine::Time::Now();
    // The place depends on the time passed, so slow frames make longer jumps but not a longer lap.
    for (double now = 0; now < 3 * plan.Leg; now = Engine::Time::Now() - begin) {
      const Place place = OnLap(start, lap, now, plan.Leg);
      player.CarryEyesTo(place.Position);
      player.PutLook(place.Yaw, PITCH);
      co_await Engine::NextFrame();
      if (!game.GameInjected()) co_return;  // somebody has ended the program, and the player is gone
    }
    const double end = Engine::Time::Now();
    // Starting with a word that is not empty makes the loop wait at least one frame before it
    // looks for gaps.
    for (std::string missing = "all"; !missing.empty();) {
      co_await Engine::NextFrame();
      if (!game.GameInjected()) co_return;
      missing = MissingInView(game);
      if (!missing.empty() && Engine::Time::Now() - end > PATIENCE)
        throw std::runtime_error("At the end of a lap something is missing: " + missing);
    }
    const double memory = MemoryMb();
    // The first lap sets the measure, and laps that begin within the loading time may still raise
    // it. From then on a reading of 1000 MB allows 1050.
    if (lap == 0 || lap * 3 * plan.Leg < loading) usualMemory = std::max(usualMemory, memory);
    const Engine::Gl::DrawFigures most = times.Most();
    std::printf("%3d  %16.2f  %5.2f  %7.2f  %7.2f  %9.0f  %9.0f  %26lld  %5d  %9.2f\n", lap + 1,
                double(times.WholeFrame(0.5f)), double(times.WholeFrame(0.99f)), double(times.WholeFrame(1)),
                double(times.GameTick(0.5f)), memory, double(Engine::Graphics::LastFrame().PageBytes) / (1 << 20),
                static_cast<long long>(most.Triangles), most.Draws, double(most.UploadedBytes) / (1 << 20));
    // The row must be out before the checks below can throw.
    std::fflush(stdout);
    // Sanitizers hold back freed memory, so growth proves nothing in such a build.
    if (memory > usualMemory * MOST_MEMORY && !Engine::IS_SANITIZED) {
      std::printf("%s", VantorHeapDump::Report(*IServiceLocator::Instance, true).c_str());
      throw std::runtime_error("The flight takes more and more memory.");
    }
    if (errors.Count() > 0) throw std::runtime_error("There are errors in the log.");
  }
  // As each lap clears the times, this shows the last one.
  times.Print(stdout);
}

}  // namespace

int PlayWorld(CommandLine line, const std::function<Routine(ClientPlayerController&, FrameTimes&)>& onBuilt,
              double* enterSeconds) {
  line.UntilBuilt |=
      onBuilt && line.Application.Picture == Engine::ApplicationOptions::Output::None;  // nobody looks on
  // Declared before the program and the game, the folder is destroyed after them, so their files
  // exist as long as they run.
  const TemporaryFolder folder;
  if (line.Application.DataFolder.empty()) line.Application.DataFolder = folder.Path();
  if (!line.World.IsNamed()) line.World.NewName = "Bench";
  // A seed is set only for a new world.
  if (!line.World.Seed && line.World.SavedName.empty()) line.World.Seed = SEED;
  if (!line.Device) line.Device = KitloCore::DevicePerformance::High;
  if (line.RenderDistance == 0) line.RenderDistance = 17;
  Program program(line);
  Game game(program.App(), {.Device = line.Device, .RenderDistance = line.RenderDistance, .Server = line.Server});
  AutoPlay play(program, game, line);
  // Must be in place before the game starts, or the routine could come too late.
  play.OnBuilt = onBuilt;
  game.Start();
  const int result = program.Run();
  // Read after Run has returned, when the world has been entered or the attempt is over.
  if (enterSeconds) *enterSeconds = play.EnterSeconds();
  return result;
}

// With no routine, nothing acts in the world, and UntilBuilt stays as the caller set it.
int RunWorld(const CommandLine& line) { return PlayWorld(line, {}); }

int RunFlight(const CommandLine& line) {
  // Twelve laps of three legs of 100 s make 3600 s; the default plan makes 60.
  const bool isLong = line.Application.VirtualStep > 0;
  return RunFlight(line, isLong ? FlightPlan{.Laps = 12, .Leg = 100} : FlightPlan{});
}

int RunFlight(const CommandLine& line, const FlightPlan& plan) {
  CommandLine flight = line;
  flight.UntilBuilt = true;
  // The plan is copied into the lambda and again into the routine, which needs it across many
  // frames.
  return PlayWorld(flight,
                   [plan](ClientPlayerController& player, FrameTimes& times) { return Fly(player, times, plan); });
}

}  // namespace Qel::Quarvo
