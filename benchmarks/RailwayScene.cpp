/*
 * Times carts and explosions on flat land. RunRailway plays one world for each frame rate, in
 * which Roll fills a Round with lap times, and holds every rate against the first; then
 * MeasureCarts times crowds in a world without a fixed step. RunBlast plays a world with
 * MeasureBlasts. The three are coroutines that PlayWorld is given: they lay blocks through a Site,
 * end that with Done, wait for the world to settle, and hand frames back with co_await, so that
 * the game goes on while they measure.
 */
#include "benchmarks/RailwayScene.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <vector>

#include "app/CommandLine.h"
#include "app/FrameTimes.h"
#include "benchmarks/FlightScene.h"
#include "benchmarks/Site.h"
#include "benchmarks/memory/Allocations.h"
#include "building/kinds/BlockRail.h"
#include "engine/frame/Time.h"
#include "entities/EntityRef.h"
#include "entities/explosions/ExplosionManager.h"
#include "entities/vehicles/Cart.h"
#include "items/DropType.h"
#include "items/ItemSet.h"
#include "player/ClientPlayerController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/records/EntityData.h"
#include "world/BlockChangedData.h"
#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

constexpr int FREE_ABOVE_GRASS = 6;  // of flat land
// The order counts: the place in this array is also the place in Round::Seconds and the column in
// the table of RunRailway, whose heading names cart, chest, hopper and TNT.
constexpr EntityId CARTS[] = {EntityId::Cart, EntityId::CartChest, EntityId::CartHopper, EntityId::CartTNT};

// --- The track: a ring with four curves, a hill on its Western side, and rails with power on all sides.

constexpr int RING_WIDTH = 8, RING_LENGTH = 24, RING_HILL = 12;  // blocks

// Lays 64 rails: 23 on each long side, 7 on each short one and 4 curves. `corner` is the curve
// with the least x and z.
void LayRing(Site& site, Vector3i corner) {
  using enum BlockRail::RailDir;
  // A powered rail gets its power from a block of redstone, which takes the place of whatever lies
  // under it.
  const auto lay = [&](int x, int y, int z, int shape, bool isPowered = false) {
    const Vector3i place = corner + Vector3i(x, y, z);
    if (isPowered) site.Set(place + Vector3i::Down, ItemId::Block_of_Redstone);
    site.Set(place, BlockData(isPowered ? ItemId::Powered_Rail : ItemId::Rail, 0).WithAdditional(uint8_t(shape)));
  };
  for (int z = 1; z < RING_LENGTH; ++z) {
    lay(RING_WIDTH, 0, z, NORTH_SOUTH, z % 6 == 3);
    // The hill is two blocks long: at z = 13 and 14 the rail lies one higher, on stone. The slopes
    // at 12 and 15 stay at the bottom and lean against it.
    const bool isUp = z > RING_HILL && z < RING_HILL + 3;
    if (isUp) site.Set(corner + Vector3i(0, 0, z), ItemId::Stone);
    const int shape = z == RING_HILL ? ASCENDING_NORTH : z == RING_HILL + 3 ? ASCENDING_SOUTH : NORTH_SOUTH;
    // The condition before the question mark picks z = 3, 9, 11, 15 and 21; the shape then strikes
    // out 15, the slope down. So 3, 9, 11 and 21 have power, 11 being the last rail before the
    // climb.
    lay(0, isUp, z, shape, z % 6 == 3 || z == RING_HILL - 1 ? shape == NORTH_SOUTH && !isUp : false);
  }
  for (int x = 1; x < RING_WIDTH; ++x)
    for (int z : {0, RING_LENGTH}) lay(x, 0, z, EAST_WEST, x == RING_WIDTH / 2);
  // North is towards greater z here: the curve at (0, 0) joins the rails at z = 1 and x = 1, hence
  // NORTH_EAST.
  lay(0, 0, 0, NORTH_EAST);
  lay(0, 0, RING_LENGTH, SOUTH_EAST);
  lay(RING_WIDTH, 0, RING_LENGTH, SOUTH_WEST);
  lay(RING_WIDTH, 0, 0, NORTH_WEST);
}

// Roll writes into this by reference. Seconds stays 0 for a cart that has not ended its laps, and
// HasDerailed is also set when a cart is gone or patience runs out.
struct Round {
  std::array<double, std::size(CARTS)> Seconds{};  // of a lap, for each cart
  bool HasDerailed = false;
};

// Carts roll across the borders of columns, South-West of the player and out of his view.
Engine::Routine Roll(Round& round) {
  constexpr int LAPS = 5;
  constexpr double PATIENCE = 120;  // s
  Locator().EntityLifeCycleSystem()->DisablePopulateWorld();
  Site site;
  std::vector<EntityRef<Cart>> carts;
  std::vector<Vector3i> starts;
  for (int i = 0; i < int(std::size(CARTS)); ++i) {
    // Rings begin 10 blocks apart and are 9 wide, rails included, so one free column keeps the
    // rails of neighbours from touching.
    const Vector3i corner(-44 + i * (RING_WIDTH + 2), FREE_ABOVE_GRASS, -40);
    LayRing(site, corner);
    // Each cart starts on the powered rail at z = 3 of the Western side, which is also its
    // finishing line.
    starts.push_back(corner + Vector3i(0, 0, 3));
  }
  site.Done();
  co_await Engine::Seconds(1);  // until the rails have their power
  for (size_t i = 0; i < starts.size(); ++i) carts.emplace_back(static_cast<Cart*>(Come(CARTS[i], starts[i])));

  std::vector<int> laps(carts.size(), -1);  // -1: the first lap brings a cart up to speed
  std::vector<double> begins(carts.size());
  // The carts stand on the line already. Were this false, the first frame would count as an
  // arrival and the run-up would get into the measured laps.
  std::vector<bool> wasThere(carts.size(), true);
  const double begin = Engine::Time::Now();
  while (std::ranges::any_of(laps, [](int count) { return count < LAPS; })) {
    co_await Engine::NextFrame();
    const double now = Engine::Time::Now();
    for (size_t i = 0; i < carts.size(); ++i) {
      Cart* cart = carts[i].Get();
      // Ends the whole round, for the other carts too, since a lost or stuck cart would keep the
      // loop from ever ending.
      if (!cart || now - begin > PATIENCE) {
        round.HasDerailed = true;
        co_return;
      }
      // Gives the first push, and another one whenever a cart has come to a full stop.
      if (cart->Speed() == Engine::Vec3(0)) cart->Move({0, 1});
      // The first half second is not judged. After it, a single frame off the rails marks the
      // round for good.
      round.HasDerailed |= now - begin > 0.5 && !cart->IsAboveRail();
      // The line is a stretch just under 2 blocks long on the Western side; the bound on x shuts
      // out the Eastern side, 8 blocks away. At 30 frames a second a cart would need 60 blocks a
      // second to leap over it between two frames.
      const bool isThere = cart->CartPosition().x < float(starts[i].x) + 0.5f &&
                           std::abs(cart->CartPosition().z - float(starts[i].z)) < 1;
      // Counts on the frame of arrival, not on those spent within the stretch. Carts that are done
      // roll on uncounted until the slowest is done too.
      if (isThere && !wasThere[i] && laps[i] < LAPS) {
        // The clock starts at the end of the run-up. With arrival 0 at 8 s and arrival 5 at 58 s,
        // a lap takes (58 - 8) / 5 = 10 s.
        if (++laps[i] == 0) begins[i] = now;
        if (laps[i] == LAPS) round.Seconds[i] = (now - begins[i]) / LAPS;
      }
      wasThere[i] = isThere;
    }
  }
}

// --- What many carts take

struct Crowd {
  // Carts are those without hoppers; the two numbers add up, so the last crowd has 150 + 50 = 200
  // carts.
  int Carts, WithHoppers, Boats, Items;
};

Engine::Routine MeasureCarts(ClientPlayerController& player, FrameTimes& times) {
  constexpr double SPAN = 10;  // s
  constexpr Crowd CROWDS[] = {{0, 0, 0, 0}, {10, 0, 5, 0}, {150, 50, 0, 500}};
  IEntityLifeCycleSystem& life = *Locator().EntityLifeCycleSystem();
  life.DisablePopulateWorld();
  const Vector3i start = player.CurrentPosWorld();
  Site site;
  // Twenty straight tracks of 40 rails, with a free column between them so that they do not join.
  for (int x = 0; x < 20; ++x)
    for (int z = 0; z < 40; ++z)
      site.Set({start.x - 20 + 2 * x, FREE_ABOVE_GRASS, start.z - 20 + z},
               BlockData(z % 8 == 3 ? ItemId::Powered_Rail : ItemId::Rail, 0)
                   .WithAdditional(uint8_t(BlockRail::NORTH_SOUTH)));
  site.Done();
  std::printf("carts  boats  items  tick ms: median  p99  frame ms: median  p99  requests for memory a frame\n");
  for (const Crowd& crowd : CROWDS) {
    // All crowds share one world, so the one before has to go first, or its entities would count
    // in the next row.
    life.DisposeAllEntities();
    co_await Engine::NextFrame();
    const int all = crowd.Carts + crowd.WithHoppers;
    std::vector<EntityRef<Cart>> carts;
    // Fills 20 tracks with up to 10 places each, 4 blocks apart: cart 45 stands on track 5 in
    // place 2. The 200 carts of the last crowd just fit without sharing a place; more would start
    // again at the first.
    for (int i = 0; i < all; ++i)
      carts.emplace_back(
          static_cast<Cart*>(Come(i < crowd.Carts ? EntityId::Cart : EntityId::CartHopper,
                                  {start.x - 20 + 2 * (i % 20), FREE_ABOVE_GRASS, start.z - 18 + 4 * (i / 20 % 10)})));
    for (int i = 0; i < crowd.Boats; ++i) Come(EntityId::Boat, start + Vector3i(3 * i - 6, 0, 24));
    for (int i = 0; i < crowd.Items; ++i)
      Locator().DropManager()->Drop(DimensionType::Upper,
                                    Engine::Vec3(start.x - 24 + i % 50, start.y, start.z + 26 + i / 50),
                                    ItemSet::GetItemClone(ItemId::Stone, 0, 1), DropType::InstantPlace);
    co_await Engine::Seconds(2);
    // Drops the frames in which the crowd was made and settled, so that the figures show the
    // steady state.
    times.Clear();
    const uint64_t before = Allocations();
    int frames = 0;
    for (const double end = Engine::Time::Now() + SPAN; Engine::Time::Now() < end; ++frames) {
      // Turns about every 60 frames, not after a set time: frames 0 to 59 push one way, 60 to 119
      // the other. A cart that has gone meanwhile is passed over.
      for (const EntityRef<Cart>& ref : carts)
        if (Cart* cart = ref.Get()) cart->Move({0, frames / 60 % 2 ? -1.0f : 1.0f});  // to and fro
      co_await Engine::NextFrame();
    }
    std::printf("%5d  %5d  %5d  %15.3f  %5.3f  %16.3f  %5.3f  %29.2f\n", all, crowd.Boats, crowd.Items,
                double(times.GameTick(0.5f)), double(times.GameTick(0.99f)), double(times.WholeFrame(0.5f)),
                double(times.WholeFrame(0.99f)), double(Allocations() - before) / std::max(frames, 1));
  }
}

// --- Blasts

double Took(ExplosionController& blast, Vector3i center) {
  // Covers the call itself in real time; whatever the blast leaves to later frames is not in it.
  const auto begin = std::chrono::steady_clock::now();
  blast.Explosion(DimensionType::Upper, {center.x, center.y, center.z}, 4, false, nullptr, nullptr);
  return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - begin).count();
}

// Blasts one after another in a hill of stone, then a heap of TNT among cows.
Engine::Routine MeasureBlasts(ClientPlayerController& player, FrameTimes& times) {
  constexpr int BLASTS = 9, APART = 12, COWS = 100, SIDE = 6;
  IEntityLifeCycleSystem& life = *Locator().EntityLifeCycleSystem();
  life.DisablePopulateWorld();
  life.DisposeAllEntities();
  const Vector3i start = player.CurrentPosWorld();
  const Vector3i hill(start.x - 18, FREE_ABOVE_GRASS, start.z + 10);
  Site site;
  site.Fill(hill, hill + Vector3i(3 * APART, APART, 3 * APART), ItemId::Stone);
  site.Done();
  co_await Engine::Seconds(2);
  std::vector<double> took;
  // The blasts lie in a grid of 3 by 3, 12 blocks apart and 6 above the foot of the hill: number 4
  // is at (18, 6, 18) from its corner.
  for (int i = 0; i < BLASTS; ++i) {
    took.push_back(Took(Locator().ExplosionManager()->ActivateController(),
                        hill + Vector3i(APART / 2 + i % 3 * APART, APART / 2, APART / 2 + i / 3 * APART)));
    co_await Engine::Seconds(0.5f);
  }
  // The median and the largest are read by place below, which needs the order: of 9 values the
  // median is number 4, counted from 0.
  std::ranges::sort(took);
  std::printf("a blast of power 4 in stone: %.2f ms, %.2f at most\n", took[took.size() / 2], took.back());

  const Vector3i heap(start.x - 3, FREE_ABOVE_GRASS, start.z - 30);
  // The far corner belongs to the heap, hence SIDE - 1: 6 * 6 * 6 = 216 TNT, the number printed
  // below.
  site.Fill(heap, heap + Vector3i(SIDE - 1, SIDE - 1, SIDE - 1), ItemId::TNT);
  site.Done();
  // Ten rows of ten, with a gap for the heap. Rows 0 to 4 stand at z = -24 to -8 from it, rows 5
  // to 9 at 12 to 28; evenly spaced from -18, a row would stand at z = 2, inside the TNT.
  for (int i = 0; i < COWS; ++i)
    Come(EntityId::Cow, heap + Vector3i(i % 10 * 4 - 18, 0, i / 10 * 4 - 18 < 0 ? i / 10 * 4 - 24 : i / 10 * 4 - 8));
  co_await Engine::Seconds(2);
  times.Clear();
  // A small blast beside the lowest corner sets off the chain. It must have lit some TNT by the
  // time `burns` is first asked, or the loop ends at once and nothing is measured.
  Locator().ExplosionManager()->ActivateController().Explosion(
      DimensionType::Upper, Engine::Vec3(heap.x, heap.y, heap.z) - Engine::Vec3(1, 0, 1), 2, false, nullptr, nullptr);
  const auto burns = [&] {
    return std::ranges::any_of(life.GetEntities(),
                               [](const Entity* entity) { return entity->Id() == EntityId::PrimedTNT; });
  };
  int most = 0;
  while (burns()) {
    // Counted once a frame, so this is the greatest number seen between frames.
    most = std::max(most, int(std::ranges::count(life.GetEntities(), EntityId::PrimedTNT, &Entity::Id)));
    co_await Engine::NextFrame();
  }
  std::printf("%d TNT among %d cows, %d lit at once: tick %.2f ms, %.2f at most; frame %.2f ms, %.2f at most\n",
              SIDE * SIDE * SIDE, COWS, most, double(times.GameTick(0.5f)), double(times.GameTick(1)),
              double(times.WholeFrame(0.5f)), double(times.WholeFrame(1)));
}

// Works on a copy, so that every run starts from the options the user gave.
CommandLine OnFlatLand(const CommandLine& line) {
  CommandLine scene = line;
  scene.World.IsFlat = true;
  scene.World.Start = WorldChoice::Pose{{8, FREE_ABOVE_GRASS + 1.62f, 8}};
  scene.RenderDistance = 11;
  return scene;
}

}  // namespace

// Returns the failure of a world if there is one, otherwise 1 when a cart derailed or the rates
// disagree, and 0 when all is well.
int RunRailway(const CommandLine& line) {
  constexpr float RATES[] = {60, 30, 144};
  bool agrees = true;
  Round usual;
  std::printf("frames a second  s a lap: cart  chest  hopper    TNT\n");
  // The first rate is the measure for the others, so its round must be played before any is
  // compared.
  for (float rate : RATES) {
    Round round;
    CommandLine scene = OnFlatLand(line);
    scene.Application.Picture = Engine::ApplicationOptions::Output::None;
    // Each frame stands for 1 / rate of a second, about 33 ms at 30, which is how one machine can
    // play all three rates.
    scene.Application.VirtualStep = 1 / rate;
    scene.UntilBuilt = true;
    // `round` lives here and outlasts the routine that writes to it, as PlayWorld gives back its
    // result before the laps are read.
    if (const int failure = PlayWorld(scene, [&round](ClientPlayerController&, FrameTimes&) { return Roll(round); }))
      return failure;
    if (rate == RATES[0]) usual = round;
    std::printf("%15.0f  ", double(rate));
    agrees &= !round.HasDerailed;
    for (size_t i = 0; i < round.Seconds.size(); ++i) {
      // Allows one frame of the slowest rate, about 0.033 s: 10.03 s against 10.00 s passes, 10.04
      // s gets an exclamation mark and makes the run fail.
      const bool isRight = std::abs(round.Seconds[i] - usual.Seconds[i]) <= 1.0 / 30;
      agrees &= isRight;
      std::printf("%*.3f%c", i == 0 ? 13 : 6, round.Seconds[i], isRight ? ' ' : '!');
    }
    std::printf("%s\n", round.HasDerailed ? "derailed!" : "");
  }
  // Starts from fresh options, without the fixed step and with the picture as asked for. It runs
  // even if the rates disagreed, and its own failure goes first.
  const int failure = PlayWorld(OnFlatLand(line), MeasureCarts);
  return failure ? failure : agrees ? 0 : 1;
}

int RunBlast(const CommandLine& line) { return PlayWorld(OnFlatLand(line), MeasureBlasts); }

}  // namespace Qel::Quarvo
