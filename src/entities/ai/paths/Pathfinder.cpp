/*
 * Starts route searches on a worker and picks random places for creatures to stroll to. For a
 * search, the settings and a snapshot of the ground go into one request, which the worker reads
 * and fills and the callback then hands on. The random choices ask chunks near the origin for a
 * position and try a limited number of times, so they return a place even when nothing suitable
 * turns up.
 */
#include "entities/ai/paths/Pathfinder.h"

#include <cstdlib>
#include <memory>
#include <optional>

#include "core/RandomManager.h"
#include "core/jobs/ThreadProcessor.h"
#include "entities/LivingCreature.h"
#include "entities/ai/paths/LeePathfinder.h"
#include "helpers/values/Conversions.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo::Pathfinder {

PathSearch CalculatePathAsync(const PathfindingSettings& settings, IWorld& world,
                              std::function<void(const Path&)> onFound) {
  struct Request {
    PathfindingSettings Settings;
    std::optional<PathGround> Ground;
    std::function<void(const Path&)> OnFound;
    Path Found;
  };
  // Both lambdas hold this request, so it lives until the later of them is gone. The ground is
  // read here, in the caller's thread, because the worker must not touch the world.
  auto request = std::make_shared<Request>(settings, PathGround(world, settings), std::move(onFound));
  return PathSearch(Core::ThreadProcessor::Instance().Compute(
      {Core::WorkClass::Near, settings.Start.x, settings.Start.z},
      [request] {
        request->Found = LeePathfinder::CalculatePath(request->Settings, *request->Ground);
        request->Ground.reset();  // without this snapshot, changed cells need not be copied first
      },
      [request] { request->OnFound(request->Found); }));
}

namespace {

// A swimmer without land near by goes on ahead until there is some. It turns a little each time, so that no wall below
// the water holds it for good.
Vector3i OnAhead(Vector3i origin, const LivingCreature& creature) {
  constexpr float WAY = 7;  // blocks
  if (!creature.InLiquid()) return origin;
  const Engine::Quat turn = Engine::AxisAngle(float(Core::RandomManager::Next(-10, 11)), {0, 1, 0});
  return origin + ToV3i(WAY * (turn * creature.Forward()));
}

}  // namespace

Vector3i GetRandomNearTarget(IWorld& world, Vector3i origin, LivingCreature& creature) {
  constexpr int ATTEMPTS = 30;
  Chunk* chunk = world.GetChunk(creature.Dimension(), origin);
  if (!chunk) return origin;
  Vector3i found;
  if (creature.CheckChunkForPath(*chunk, true)) {  // villagers and iron golems stay in columns with a village
    std::vector<Chunk*> allowed;
    if (creature.CheckChunkForPath(*chunk, false)) allowed.push_back(chunk);
    for (Chunk* near : chunk->GetNeighbors())
      if (near && creature.CheckChunkForPath(*near, false)) allowed.push_back(near);
    for (int i = 0; i < ATTEMPTS && !allowed.empty(); ++i)
      if (allowed[size_t(Core::RandomManager::Next(int(allowed.size())))]->FindPositionWithoutWater(origin, found))
        return found;
    // Once some column is allowed, failed attempts end here: the free choice below would ignore
    // the restriction. That choice is left for creatures without one, and for those with no
    // allowed column around them.
    if (!allowed.empty()) return OnAhead(origin, creature);
  }
  return chunk->GetNearRandomPosition(origin, 7, 1, found) ? found : OnAhead(origin, creature);
}

Vector3i GetRandomNearFishTarget(IWorld& world, DimensionType dimension, Vector3i origin) {
  constexpr int ATTEMPTS = 100;
  Chunk* chunk = world.GetChunk(dimension, origin);
  Vector3i found;
  // The position found can lie across the border of this chunk, so it counts only if its own chunk
  // is there too.
  for (int i = 0; i < ATTEMPTS && chunk; ++i)
    if (chunk->GetRandomWaterNearPosition(origin, 7, 1, found) && world.GetChunk(dimension, found)) return found;
  return origin;
}

std::vector<Vector3i> CalculatePathRelative(Vector3i begin, Vector3i end) {
  const Vector3i way = end - begin;
  Vector3i left(std::abs(way.x), std::abs(way.y), std::abs(way.z));
  std::vector<Vector3i> steps;
  while (left != Vector3i::Zero) {
    // The first test keeps a finished axis at zero, and the second yields the count before it
    // drops, so the last step is still added. A way of (2, 0, -1) gives Right, Back, Right.
    if (left.x && left.x--) steps.push_back(way.x < 0 ? Vector3i::Left : Vector3i::Right);
    if (left.y && left.y--) steps.push_back(way.y < 0 ? Vector3i::Down : Vector3i::Up);
    if (left.z && left.z--) steps.push_back(way.z < 0 ? Vector3i::Back : Vector3i::Forward);
  }
  return steps;
}

}  // namespace Qel::Quarvo::Pathfinder
