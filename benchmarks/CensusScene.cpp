/*
 * Counts creatures at set hours of the day, after a flight and a minute later, and prints a line
 * for each count. RunCensus gives PlayWorld the routine Count; RunVillageCensus first has
 * CountVillagers carry the player to a village and then runs the same Count. The routines advance
 * frame by frame until the game clock reaches a target, so all spans are game time. Print also
 * checks the game's own tallies against the list of creatures and throws if they differ.
 */
#include "benchmarks/CensusScene.h"

#include <algorithm>
#include <cstdio>
#include <map>
#include <stdexcept>

#include "app/CommandLine.h"
#include "benchmarks/FlightScene.h"
#include "entities/Entity.h"
#include "entities/lifecycle/EntityLifeCycleSystem.h"
#include "native/Terrain.h"
#include "player/ClientPlayerController.h"
#include "player/stats/IPlayerStats.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IGenerator.h"
#include "simulation/DayNightTimeManager.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

constexpr int64_t DAY = 24000;  // ticks

void Print(const char* when, const IServiceLocator& game, Vector3i player) {
  // The counts are read from the concrete system behind the interface; the cast throws if another
  // one is in use.
  const auto& creatures = dynamic_cast<const EntityLifeCycleSystem&>(*game.EntityLifeCycleSystem());
  const EntityLifeCycleModel& model = creatures.Model();
  std::map<std::string, int> kinds;
  std::map<EntityId, int> counts;
  for (const Entity* entity : model.Entities()) ++kinds[KitloCore::ToString(entity->Id())], ++counts[entity->Id()];
  // Looking up a kind that is missing from the map yields zero, so a tally left above zero for a
  // kind with no creature is found too.
  for (const auto& [id, rules] : model.EntityModels())
    if (rules.SpawnCount != counts[id]) throw std::runtime_error("Miscounted: " + KitloCore::ToString(id));
  const Chunk* here = game.World()->GetChunk(player);
  // A biome of -1 means that the player's chunk is not loaded.
  std::printf("%-14s biome %3d  %3d in all, %2d animals, %2d foes:", when, here ? int(here->BiomeId()) : -1,
              model.TotalCounter(), model.PassiveAnimalsCounter(), model.HostileAnimalsCounter());
  for (const auto& [kind, count] : kinds) std::printf(" %s %d", kind.c_str(), count);
  const auto& all = model.Entities();
  // Squared distances give the same order without a root. With no creatures the result is the end
  // of the list, and the part about the nearest is left out.
  const auto nearest = std::ranges::min_element(
      all, {}, [player](const Entity* entity) { return Vector3i::SqrDistance(entity->VoxelPosition(), player); });
  if (nearest != all.end())
    std::printf("; nearest: %s at %s", KitloCore::ToString((*nearest)->Id()).c_str(),
                (*nearest)->VoxelPosition().ToString().c_str());
  std::printf("\n");
  // Shows each line at once, even if the output goes to a file or a pipe.
  std::fflush(stdout);
}

Engine::Routine Count(ClientPlayerController& player, FrameTimes&) {
  const IServiceLocator& game = *IServiceLocator::Instance;
  IVantorEvents& clock = *game.VantorEvents();
  const struct {
    const char* Name;
    int64_t Time;  // of the day
    int Minutes;
  } HOURS[] = {
      {"morning", 1000, 1}, {"noon", 6000, 2}, {"dusk", 12300, 1}, {"midnight", 14500, 6}, {"next day", 500, 2}};
  // A hundred ticks pass before the first count.
  for (const int64_t end = clock.Time() + 100; clock.Time() < end;) co_await Engine::NextFrame();
  Print("on arrival", game, player.CurrentPosWorld());
  for (const auto& hour : HOURS) {
    // Jumps to the hour in the following day, so the clock never runs backwards: from 2500, noon
    // becomes 24000 + 6000 = 30000. Each row of the table therefore belongs to a later day than
    // the one before.
    clock.SetTime((clock.Time() / DAY + 1) * DAY + hour.Time);
    const int64_t end = clock.Time() + hour.Minutes * 60 * IVantorEvents::TicksInSeconds;
    while (clock.Time() < end) {
      co_await Engine::NextFrame();
      // Once the game has been left there is nothing more to count.
      if (!game.GameInjected()) co_return;
    }
    Print(hour.Name, game, player.CurrentPosWorld());
    std::printf("%-14s he has %.0f of 20 health\n", "", double(player.PlayerStats()->Health()));
  }

  // The player flies away for two minutes: creatures that he leaves behind must go from the count of their land.
  constexpr int JOURNEY = 2 * 60 * IVantorEvents::TicksInSeconds;
  constexpr float SPEED = 0.5f, HEIGHT = 110;  // blocks a tick; over all hills
  const Vector3i start = player.CurrentPosWorld();
  for (const int64_t begin = clock.Time(); clock.Time() < begin + JOURNEY;) {
    // The place follows from the ticks passed, so the length of the flight does not depend on the
    // frame rate.
    player.CarryEyesTo({start.x, HEIGHT, float(start.z) + SPEED * float(clock.Time() - begin)});
    co_await Engine::NextFrame();
    if (!game.GameInjected()) co_return;
  }
  Print("after a flight", game, player.CurrentPosWorld());
  // The player stays where he is for another minute, so that the two last lines show what changes
  // after the flight.
  for (const int64_t end = clock.Time() + 60 * IVantorEvents::TicksInSeconds; clock.Time() < end;) {
    co_await Engine::NextFrame();
    if (!game.GameInjected()) co_return;
  }
  Print("a minute later", game, player.CurrentPosWorld());
}

Engine::Routine CountVillagers(ClientPlayerController& player, FrameTimes& times) {
  constexpr int FAR = 4000;  // blocks
  const IServiceLocator& game = *IServiceLocator::Instance;
  // Searches from the player's place within FAR; without a village the run ends with an exception.
  const auto village = game.Generator()->Land()->FindNearestVillage(player.CurrentPosWorld(), FAR);
  if (!village) throw std::runtime_error("There is no village near by.");
  player.Teleportation()->TeleportTo(*village + Vector3i(0, 2, 0), false);
  // Also true once the game has been left, since the chunk might then never be ready and the wait
  // would not end.
  auto isThere = [&] {
    const Chunk* chunk = game.World()->GetChunk(*village);
    return !game.GameInjected() || (IsStable(chunk) && chunk->IsRendered());
  };
  co_await Engine::Until(isThere);
  co_await Count(player, times);
}

}  // namespace

int RunVillageCensus(const CommandLine& line) { return PlayWorld(line, CountVillagers); }
int RunCensus(const CommandLine& line) { return PlayWorld(line, Count); }

}  // namespace Qel::Quarvo
