#include "benchmarks/CreaturesScene.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "app/AutoPlay.h"
#include "app/CommandLine.h"
#include "app/Program.h"
#include "benchmarks/FlightScene.h"
#include "benchmarks/memory/Allocations.h"
#include "engine/frame/Time.h"
#include "entities/Entity.h"
#include "player/ClientPlayerController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/records/EntityData.h"
#include "simulation/DayNightTimeManager.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

constexpr int COUNT = 100;
constexpr double MEASURED = 20;              // s each time
constexpr float CLOSEST = 4, FARTHEST = 40;  // blocks

// In a spiral around him, on the ground.
int PopulateAround(const ClientPlayerController& player) {
  const IServiceLocator& game = *IServiceLocator::Instance;
  const EntityId kind = game.DayNightTime()->IsNight() ? EntityId::Zombie : EntityId::Cow;
  int count = 0;
  for (int i = 0; i < COUNT * 3 && count < COUNT; ++i) {
    const float share = float(i) / (COUNT * 3), angle = float(i) * 2.4f;
    const float away = CLOSEST + (FARTHEST - CLOSEST) * std::sqrt(share);
    EntityData data;
    data.Id = kind;
    data.Pos = player.CurrentPosWorld() + Vector3i(away * std::sin(angle), 0.0f, away * std::cos(angle));
    Chunk* chunk = game.World()->GetChunk(data.Pos);
    if (!chunk) continue;
    data.Pos.y = chunk->GetHeight(data.Pos.x & 15, data.Pos.z & 15) + 1;
    data.Rotation = float(i * 137 % 360);
    if (chunk->GetLiquidHeight(data.Pos.x & 15, data.Pos.z & 15) >= data.Pos.y) continue;
    count += game.EntityLifeCycleSystem()->SpawnEntity(*chunk, data, EntitySpawnPolicy::OnlySpawnDisableChecks,
                                                       EntitySpawnRules::None) != nullptr;
  }
  return count;
}

Engine::Routine MeasureCreatures(ClientPlayerController& player, FrameTimes& times) {
  IEntityLifeCycleSystem& life = *IServiceLocator::Instance->EntityLifeCycleSystem();
  life.DisablePopulateWorld();
  life.DisposeAllEntities();
  std::printf("creatures  tick ms: median  p99  frame ms: median  p99  requests for memory a frame\n");
  for (int count : {0, COUNT}) {
    if (count > 0) count = PopulateAround(player);
    co_await Engine::Seconds(2);
    times.Clear();
    const uint64_t before = Allocations();
    int frames = 0;
    for (const double end = Engine::Time::Now() + MEASURED; Engine::Time::Now() < end; ++frames)
      co_await Engine::NextFrame();
    const double requests = double(Allocations() - before) / std::max(frames, 1);
    std::printf("%9d  %15.3f  %5.3f  %16.3f  %5.3f  %29.2f\n", count, double(times.GameTick(0.5f)),
                double(times.GameTick(0.99f)), double(times.WholeFrame(0.5f)), double(times.WholeFrame(0.99f)),
                requests);
  }
}

}  // namespace

int RunCreatures(const CommandLine& line) {
  CommandLine scene = line;
  scene.UntilBuilt |= line.Application.Picture == Engine::ApplicationOptions::Output::None;  // nobody looks on
  return PlayWorld(scene, MeasureCreatures);
}

}  // namespace Qel::Quarvo
