/*
 * Plays three scenes in a running world: timed calls of EvolutionTick, a lightning strike, and a
 * walk over snowy ground. Each entry point copies the command line, switches on what its scene
 * needs and gives PlayWorld the copy with a coroutine. The coroutines reach the game through
 * IServiceLocator::Instance. The strike and the walk wait first, then clear the FrameTimes and
 * print them at the end, so the warm-up does not count; the tick timing keeps samples of its own.
 */
#include "benchmarks/WeatherScene.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <vector>

#include "app/CommandLine.h"
#include "app/FrameTimes.h"
#include "benchmarks/FlightScene.h"
#include "engine/frame/Routine.h"
#include "engine/frame/Time.h"
#include "helpers/values/VectorExtension.h"
#include "persistence/worlds/WorldHelper.h"
#include "player/ClientPlayerController.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IGenerator.h"
#include "simulation/growth/EvolutionManager.h"
#include "simulation/weather/WeatherController.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

using Engine::Routine;

// Makes its own EvolutionManager and counts ticks from 0 to 599, so both calls in Grow time the
// same sequence.
void MeasurePasses(const char* name) {
  constexpr int PASSES = 600;
  EvolutionManager passes(*IServiceLocator::Instance);
  std::vector<double> times;
  for (int tick = 0; tick < PASSES; ++tick) {
    const auto begin = std::chrono::steady_clock::now();
    passes.EvolutionTick(tick);
    times.push_back(std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - begin).count());
  }
  // The indices below give a median and a 99th percentile only in sorted order: of 600 samples
  // they are 300 and 594, counted from 0.
  std::ranges::sort(times);
  std::printf("%-8s %7.3f %7.3f %8.3f\n", name, times[PASSES / 2], times[PASSES * 99 / 100], times.back());
}

Routine Grow(ClientPlayerController&, FrameTimes&) {
  const IServiceLocator& game = *IServiceLocator::Instance;
  std::printf("%d columns; ms a pass: median     p99  longest\n", game.World()->GetAllChunksCount());
  MeasurePasses("fair");
  // This changes the running world and is not set back, so the fair measurement has to come first.
  game.GameData()->WorldData.WeatherData.WeatherType = KitloCore::WeatherType::Snow;
  MeasurePasses("snow");
  // Nothing is awaited here; this statement alone makes the function a coroutine.
  co_return;
}

Routine Storm(ClientPlayerController& player, FrameTimes& times) {
  constexpr int UNTIL_IT_FALLS = 300, ON_ITS_WAY = 60;  // frames until rain falls, and until a lightning is down
  co_await Engine::Frames(UNTIL_IT_FALLS);
  times.Clear();
  const IServiceLocator& game = *IServiceLocator::Instance;
  Vector3i place = player.CurrentPosWorld() + RoundToV3i(player.TrForward() * 32.0f);
  // The mask turns a world coordinate into one inside the chunk, below zero too: -1 gives 15.
  // Without a chunk the strike keeps the height of the point ahead.
  if (const Chunk* chunk = game.World()->GetChunk(place)) place.y = chunk->GetHeight(place.x & 15, place.z & 15);
  game.WeatherController()->ShowLighting(LightningType::LinkToBlock, place, false);
  co_await Engine::Frames(ON_ITS_WAY);
  times.Print(stdout);
}

// The place nearest to `from` where it snows.
Vector2i FindSnow(const Native::Terrain& land, Vector2i from) {
  // Square rings 64, 128 and so on up to 8128 blocks out are probed every 64 blocks along their
  // sides. The first hit wins, so the nearest ring counts, not the shortest line. `from` itself is
  // not probed and comes back if no point is cold enough.
  constexpr int FARTHEST = 8192, STEP = 64;
  for (int ring = STEP; ring < FARTHEST; ring += STEP)
    for (int side = -ring; side <= ring; side += STEP)
      for (const Vector2i way :
           {Vector2i(side, ring), Vector2i(side, -ring), Vector2i(ring, side), Vector2i(-ring, side)})
        if (WorldHelper::GetTemperature(land, from + way) <= WorldHelper::GetMaxSnowTemperature()) return from + way;
  return from;
}

Routine Snowfall(ClientPlayerController& player, FrameTimes& times) {
  constexpr float SPEED = 4.3f, EYES = 4;  // blocks a second; above the ground
  constexpr double WALK = 30;              // s
  const IServiceLocator& game = *IServiceLocator::Instance;
  const Vector3i start = player.CurrentPosWorld();
  const Vector2i snow = FindSnow(*game.Generator()->Land(), {start.x, start.z});
  Engine::Vec3 eyes(float(snow.x), 100, float(snow.z));
  player.CarryEyesTo(eyes);
  game.WeatherController()->SetCreativeWeather(KitloCore::WeatherType::Snow);
  co_await Engine::Seconds(10);  // the land comes, and the first snow falls
  times.Clear();
  const double end = Engine::Time::Now() + WALK;
  while (Engine::Time::Now() < end && game.GameInjected()) {
    eyes.z += SPEED * Engine::Time::Delta();
    const Vector3i at = RoundToV3i(eyes);
    // The eyes close a tenth of the gap each frame instead of jumping with the ground: from 100
    // towards 74 the first step ends at 97.4. Without a chunk they keep their height.
    if (const Chunk* chunk = game.World()->GetChunk(at))
      eyes.y += (float(chunk->MaximumHeightConsideringWaterLevel(at.x & 15, at.z & 15)) + EYES - eyes.y) * 0.1f;
    player.CarryEyesTo(eyes);
    player.PutLook(0, 10);
    co_await Engine::NextFrame();
  }
  times.Print(stdout);
}

}  // namespace

int RunGrowth(const CommandLine& line) {
  CommandLine growth = line;
  growth.UntilBuilt = true;
  return PlayWorld(growth, Grow);
}

int RunSnowfall(const CommandLine& line) {
  CommandLine snowfall = line;
  snowfall.UntilBuilt = snowfall.FreeCamera = true;
  return PlayWorld(snowfall, Snowfall);
}

int RunStorm(const CommandLine& line) {
  CommandLine storm = line;
  storm.World.HasWeather = storm.UntilBuilt = true;
  return PlayWorld(storm, Storm);
}

}  // namespace Qel::Quarvo
