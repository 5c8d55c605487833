/*
 * Times single parts of the game by calling them directly amid a crowd, then the wait for land
 * after deaths and journeys. RunFight enters two worlds in turn: a flat one for MeasureFight, and
 * one as the command line asks for MeasureReturns. Both routines run inside the game's own frames
 * and give up when the game has ended. TimedCalls gathers the samples of the first; the second
 * keeps plain lists of seconds.
 */
#include "benchmarks/FightScene.h"

#include <malloc.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <vector>

#include "app/CommandLine.h"
#include "app/FrameTimes.h"
#include "benchmarks/FlightScene.h"
#include "benchmarks/Site.h"
#include "benchmarks/memory/Allocations.h"
#include "engine/frame/Time.h"
#include "engine/platform/Device.h"
#include "engine/platform/Screen.h"
#include "entities/effects/IEffectManager.h"
#include "input/body/PlayerMob.h"
#include "kitlo/records/PlayerData.h"
#include "mechanics/potions/PotionSet.h"
#include "player/ClientPlayerController.h"
#include "player/life/BreatheController.h"
#include "player/stats/IPlayerStats.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

using Engine::Routine;

constexpr int FIGHT_GROUND = 6;  // on the grass of flat land
constexpr PotionType EFFECTS[] = {PotionType::Swiftness,   PotionType::Strength,       PotionType::Regeneration,
                                  PotionType::Leaping,     PotionType::FireResistance, PotionType::WaterBreathing,
                                  PotionType::NightVision, PotionType::Weakness,       PotionType::Slowness,
                                  PotionType::Invisibility};

// Calls of one kind: how long they took, and how often they asked for memory.
class TimedCalls {
 public:
  // The span is computed before push_back runs, so growth of the list does not lengthen the time
  // measured.
  template <class Call>
  void Time(Call call) {
    const uint64_t requests = Allocations();
    const auto begin = std::chrono::steady_clock::now();
    call();
    _took.push_back(std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - begin).count());
    _requests += Allocations() - requests;
  }
  // Needs at least one timed call. It reorders the samples only as far as the middle one requires;
  // with an even number it takes the upper of the two, the third smallest of four.
  double Median() {
    std::ranges::nth_element(_took, _took.begin() + std::ptrdiff_t(_took.size() / 2));
    return _took[_took.size() / 2];
  }
  // The mean for one call, so here too something must have been timed.
  double Requests() const { return double(_requests) / double(_took.size()); }

 private:
  std::vector<double> _took;
  uint64_t _requests = 0;
};

Routine MeasureFight(ClientPlayerController& player) {
  constexpr double SPAN = 10;  // s
  const IServiceLocator& game = Locator();
  IEntityLifeCycleSystem& life = *game.EntityLifeCycleSystem();
  life.DisablePopulateWorld();
  std::printf("creatures  aiming ms a frame  requests  stats and breath ms a tick  requests\n");
  for (const bool isCrowded : {false, true}) {
    life.DisposeAllEntities();
    co_await Engine::NextFrame();
    const int count = isCrowded ? 500 : 100, side = isCrowded ? 48 : 80;  // within nine columns, and around them
    // Rounding down to 16 and going one chunk back puts the player's chunk in the middle of the
    // crowded square: from x = 37 the corner is 32 - 16 = 16, and 48 blocks reach to 63.
    const Vector3i home = player.CurrentPosWorld(), corner((home.x & ~15) - 16, FIGHT_GROUND, (home.z & ~15) - 16);
    // Fixed steps instead of chance give the same crowd in each run: with side 80, creature 10
    // stands at 370 % 80 = 50 and 610 / 5 % 80 = 42 from the corner.
    for (int i = 0; i < count; ++i) Come(EntityId::Cow, corner + Vector3i(i * 37 % side, 0, i * 61 / 5 % side));
    if (isCrowded)
      for (PotionType effect : EFFECTS) player.PlayerMob()->Effects()->AddPotion(PotionSet::GetPotion(effect, 1));
    co_await Engine::Seconds(1);
    TimedCalls aiming, living;
    // A breath controller of its own, so that its work can be called and timed here.
    BreatheController breath(Locator(), player);
    int64_t tick = game.VantorEvents()->Time();
    for (const double end = Engine::Time::Now() + SPAN; Engine::Time::Now() < end;) {
      const Engine::PixelSize size = Engine::Screen::Size();
      // The view turns 40 degrees a second, so that aiming meets ever new targets. It must be set
      // before the cursor is shown.
      player.PutLook(float(Engine::Time::Now() * 40), 10);
      aiming.Time([&] { player.ShowCursor({float(size.Width) / 2, float(size.Height) / 2}, true); });
      // The exchange stores the new time and yields the old one, so the body runs only in a frame
      // where the game's time has moved, and once even if several ticks went by.
      if (const int64_t now = game.VantorEvents()->Time(); now != std::exchange(tick, now))
        living.Time([&] {
          // Hits and effects belong to the crowded round alone; the first round shows stats and
          // breath without them.
          if (isCrowded) {
            player.ProduceImpactInternal(1, {0, 0, 1}, nullptr, KitloCore::DamageType::Zombie, nullptr);
            player.PlayerMob()->Effects()->OnTick(now);
          }
          player.PlayerStats()->OnTick(now);
          breath.BreathInWater();
        });
      player.PlayerStats()->ReadHealth(20);  // the player must not die
      co_await Engine::NextFrame();
      if (!game.GameInjected()) co_return;
    }
    std::printf("%9d  %17.4f  %8.2f  %26.4f  %8.2f\n", count, aiming.Median(), aiming.Requests(), living.Median(),
                living.Requests());
    std::fflush(stdout);
  }
}

// Freed heap goes back to the system first, or it would still count as memory in use.
double MemoryInUse() {
  malloc_trim(0);
  return double(Engine::Device::ProcessMemoryBytes()) / (1 << 20);
}

// Times how long the player waits for the land: after deaths, between two beds that are a thousand blocks apart, and
// after journeys into the second dimension.
Routine MeasureReturns(ClientPlayerController& player) {
  // Even passes are deaths and odd ones journeys, so there are 25 of each.
  constexpr int RETURNS = 50, APART = 1000;
  constexpr double PATIENCE = 20;  // s
  const IServiceLocator& game = Locator();
  const Vector3i home = player.CurrentPosWorld();
  double first = 0;
  std::vector<double> deaths, journeys;
  for (int i = 0; i < RETURNS; ++i) {
    const bool isDeath = i % 2 == 0;
    const double begin = Engine::Time::Real();
    bool isOver = false;
    if (isDeath) {
      // The bed changes with each death: pass 0 wakes him APART blocks away, pass 2 at home, pass
      // 4 away again. Thus he does not wake at the bed he used last.
      player.PlayerData().RespawnPosition = home + Vector3i(i / 2 % 2 == 0 ? APART : 0, 0);
      player.Resurrect({});
    } else {
      // The direction is taken from where the player is now, not from the pass, because a death
      // lies between two journeys.
      const bool isAbove = game.World()->CurrentDimension() == DimensionType::Upper;
      player.TeleportToAnotherDimension(isAbove ? DimensionType::Nether : DimensionType::Upper, [&] { isOver = true; });
    }
    bool hasLeft = false;
    // The old land may still stand in the first frames. The loop therefore waits until the land
    // has been seen unbuilt and then built again; a journey must also have reported its end.
    while (!hasLeft || !game.World()->IsWorldBuilded() || (!isDeath && !isOver)) {
      co_await Engine::NextFrame();
      hasLeft |= !game.World()->IsWorldBuilded();
      if (!game.GameInjected()) co_return;
      if (Engine::Time::Real() - begin > PATIENCE) throw std::runtime_error("The land does not come.");
    }
    (isDeath ? deaths : journeys).push_back(Engine::Time::Real() - begin);
    co_await Engine::Seconds(2);        // until all in view stands
    if (i == 3) first = MemoryInUse();  // by now all places have been loaded once
  }
  const double last = MemoryInUse();
  // Sorting serves both figures: the middle element is the median, the last one the longest wait.
  std::ranges::sort(deaths);
  std::ranges::sort(journeys);
  std::printf("land to walk on after a death: %.2f s, %.2f at most; after a journey: %.2f s, %.2f at most\n",
              deaths[deaths.size() / 2], deaths.back(), journeys[journeys.size() / 2], journeys.back());
  std::printf("memory: %.0f MB after the first four, %.0f MB after %d\n", first, last, RETURNS);
}

}  // namespace

// If the fight fails, its result is returned at once and the second world is not entered.
int RunFight(const CommandLine& line) {
  CommandLine scene = line;
  scene.World.IsSurvival = true;
  CommandLine flat = scene;
  flat.World.IsFlat = true;
  flat.UntilBuilt = true;
  if (const int failure =
          PlayWorld(flat, [](ClientPlayerController& player, FrameTimes&) { return MeasureFight(player); }))
    return failure;
  return PlayWorld(scene, [](ClientPlayerController& player, FrameTimes&) { return MeasureReturns(player); });
}

}  // namespace Qel::Quarvo
