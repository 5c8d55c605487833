/*
 * Loads a world with switching circuits, running water, creatures, dropped items and explosions,
 * and prints what that costs beside budgets. RunBusy prepares the options and gives PlayWorld the
 * routine BeBusy, which builds a Bustle, drives it once a second for half a minute and then reads
 * the frame times. A drawn run goes on with drawing figures and a dig, an undrawn one with times
 * and a spell of rest; both end with a long flight. The order matters: rest needs water and
 * creatures gone, and the flight takes the player away from all that was built.
 */
#include "benchmarks/BusyScene.h"

#include <malloc.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <vector>

#include "app/CommandLine.h"
#include "app/FrameTimes.h"
#include "benchmarks/Budget.h"
#include "benchmarks/CreaturesScene.h"
#include "benchmarks/FlightScene.h"
#include "benchmarks/Site.h"
#include "benchmarks/TickShares.h"
#include "benchmarks/memory/Allocations.h"
#include "core/signals/Subscriptions.h"
#include "engine/frame/Time.h"
#include "engine/gfx/Graphics.h"
#include "engine/platform/Device.h"
#include "entities/Entity.h"
#include "entities/explosions/ExplosionManager.h"
#include "helpers/values/Constants.h"
#include "items/ItemSet.h"
#include "player/ClientPlayerController.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IRedstoneManager.h"
#include "shell/ports/ISaveManager.h"
#include "tests/support/CircuitPlan.h"
#include "world/Chunk.h"
#include "world/ITileEntityManager.h"

namespace Qel::Quarvo {

using Engine::Routine;
using Engine::Vec3;

namespace {

constexpr double BUSY_TIME = 30;  // s
constexpr double PICTURE = 5;     // s until the list of worlds gets its picture: that frame draws everything twice
// CREATURES is a level that Populate fills up to again and again; ITEMS is the number of drops
// that Litter makes once.
constexpr int CREATURES = 120, ITEMS = 500;

// Circuits of ten thousand parts on six floors behind the player, of which a thousand switch.
class Works {
 public:
  explicit Works(Vector3i corner) {
    Site site;
    // A floor takes four layers: one of stone, then three of air that clear away any land in
    // between. With the corner at height 100, the floors lie at 100, 104 and so on up to 120.
    for (int floor = 0; floor < FLOORS; ++floor) {
      const Vector3i low = corner + Vector3i(0, floor * HEIGHT, 0);
      site.Fill(low, low + Vector3i(SIDE - 1, 0, SIDE - 1), ItemId::Stone);
      site.Fill(low + Vector3i::Up, low + Vector3i(SIDE - 1, HEIGHT - 1, SIDE - 1), ItemId::Air);
    }
    site.Done();
    // The floors are finished first, because a later fill would wipe out the layer in which the
    // machines stand. Four places along x (0, 16, 32, 48) times 21 along z (2, 5, ... 62) times
    // six floors give 504 machines.
    for (int floor = 0; floor < FLOORS; ++floor)
      for (int x = 0; x + 16 <= SIDE; x += 16)
        for (int z = 2; z < SIDE; z += 3) Build(corner + Vector3i(x, floor * HEIGHT + 1, z));
  }

  int Parts() const { return _parts; }
  void Switch() {  // the levers of fifty machines
    constexpr int WORKING = 50;
    _isOn = !_isOn;
    // Spreads the switched levers evenly over the whole list, and so over all floors. With 504
    // levers the indices run 0, 10, 20 and so on up to 493. They stay the same from call to call,
    // so the same machines go on and off.
    for (int i = 0; i < WORKING; ++i)
      Locator().RedstoneManager()->Activate(DimensionType::Upper, _levers[size_t(i) * _levers.size() / WORKING],
                                            RedstoneActivationData::ActivationPower(_isOn));
  }

 private:
  static constexpr int SIDE = 64, FLOORS = 6, HEIGHT = 4;

  void Build(Vector3i place) {  // a lever, a carpet of wires, an inverter, a delay and a lamp
    static const CircuitPlan MACHINE = {"L - - - - - - # t<- - - - >1* ", "  - - - - - - "};
    IWorld& world = *Locator().World();
    ForEachCell(MACHINE, place, [&](Vector3i cell, BlockData block) {
      // The block goes into the world first, then its tile entity is registered for the same cell.
      world.Apply(BlockChangedDataItem(world.GetBlockDataPosition(cell), block));
      Locator().TileEntityManager()->RegisterTileEntity(DimensionType::Upper, block.ItemId(), cell, "");
      // The stone in the plan merely carries other parts, so it is left out of the count.
      _parts += block.ItemId() != ItemId::Stone;
      if (block.ItemId() == ItemId::Lever) _levers.push_back(cell);
    });
  }

  // In the order of building, floor by floor; the even spread in Switch relies on that.
  std::vector<Vector3i> _levers;
  int _parts = 0;
  bool _isOn = false;
};

// Tables with a rim, over which water comes and goes.
class Fountains {
 public:
  // Lays stone two layers thick and then hollows out the inside of the upper one, which leaves a
  // rim one block wide. The air reaches one layer above the rim. Tables repeat every three layers:
  // the second has stone at 3 and 4 above the corner, and air at 4 and 5. No water is placed yet.
  explicit Fountains(Vector3i corner) : _corner(corner) {
    Site site;
    for (int table = 0; table < TABLES; ++table) {
      const Vector3i low = corner + Vector3i(0, table * 3, 0);
      site.Fill(low, low + Vector3i(LENGTH + 1, 1, WIDTH + 1), ItemId::Stone);
      site.Fill(low + Vector3i(1, 1, 1), low + Vector3i(LENGTH, 2, WIDTH), ItemId::Air);
    }
    site.Done();
  }
  // Writes just one row of cells along a long side of each table. The spreading and draining of
  // the rest is left to the world, so Flowing changes over the frames that follow, not at once.
  void Turn(bool isOn) {
    Site site;
    for (int table = 0; table < TABLES; ++table) {
      const Vector3i source = _corner + Vector3i(1, table * 3 + 1, 1);
      site.Fill(source, source + Vector3i(LENGTH - 1, 0, 0), isOn ? ItemId::Flowing_Water : ItemId::Air);
    }
    site.Done();
  }
  // Looks at the one layer inside the rims, so the result is at most 4 * 40 * 8 = 1280. Cells with
  // any other block, still water included, do not count.
  int Flowing() const {
    int count = 0;
    for (int table = 0; table < TABLES; ++table)
      for (int x = 1; x <= LENGTH; ++x)
        for (int z = 1; z <= WIDTH; ++z)
          count +=
              Locator().World()->GetBlock(_corner + Vector3i(x, table * 3 + 1, z)).ItemId() == ItemId::Flowing_Water;
    return count;
  }

 private:
  // LENGTH and WIDTH are measured inside the rim, which adds a block at either end.
  static constexpr int TABLES = 4, LENGTH = 40, WIDTH = 8;
  const Vector3i _corner;
};

// Moves a place to the first cell above the top of its column. Where no chunk is loaded the height
// stays as given. The mask finds the column within the chunk for negative coordinates too: -1
// becomes 15.
Vector3i OnGround(Vector3i place) {
  const Chunk* chunk = Locator().World()->GetChunk(place);
  if (chunk) place.y = chunk->GetHeight(place.x & 15, place.z & 15) + 1;
  return place;
}

// Fills the number of creatures up to CREATURES and does nothing if there are enough. Adding i
// before the division shares out the remainder: 7 missing creatures become 1, 1, 1, 2 and 2.
void Populate(Vector3i center) {
  constexpr EntityId KINDS[] = {EntityId::Cow, EntityId::Sheep, EntityId::Chicken, EntityId::Zombie, EntityId::Wolf};
  const int missing = CREATURES - int(Locator().EntityLifeCycleSystem()->GetEntities().size());
  for (int i = 0; i < int(std::size(KINDS)) && missing > 0; ++i)
    PopulateAround(center, KINDS[i], (missing + i) / int(std::size(KINDS)), 6, 36);
}

// Goes round the list of ids until ITEMS drops are made. An id without an item is skipped and does
// not count, so at least one id must yield an item for the loop to end.
void Litter(Vector3i center) {
  const std::vector<ItemId> ids = KitloCore::ValuesOf<ItemId>();
  for (int i = 0, dropped = 0; dropped < ITEMS; ++i) {
    const ItemPtr item = ItemSet::GetItemClone(ids[size_t(i) % ids.size()], 0);
    if (!item) continue;
    // A spiral: the angle turns by 2.4 radians a step, and the distance grows from 6 towards 30
    // blocks. The root keeps the items from crowding at the middle: after 125 of 500 drops the
    // distance is already 18.
    const float angle = float(i) * 2.4f, away = 6 + 24 * std::sqrt(float(dropped) / ITEMS);
    const Vector3i place = OnGround(center + Vector3i(away * std::sin(angle), 0.0f, away * std::cos(angle)));
    Locator().DropManager()->DropItem(DimensionType::Upper, place, item);
    ++dropped;
  }
}

// Digs a block and counts the frames until the new mesh is shown.
Routine DigForPicture(Vector3i place, int& frames) {
  // The chunk must be loaded, since the pointer is followed unchecked.
  Chunk& chunk = *Locator().World()->GetChunk(place);
  // Sixteen layers make a chunklet, so height 95 belongs to number 5.
  const Chunklet& cube = chunk.Chunklets()[size_t(place.y >> 4)];
  // Read before the dig, so that even the earliest new mesh is told from the old one.
  const double before = cube.MeshUpdatedTime;
  Site site;
  site.Set(place, ItemId::Air);
  site.Done();
  // Gives up after 100 frames, so a result of 100 means that no new mesh was seen. The count is
  // written through a reference, and the caller's variable must outlive this routine.
  for (frames = 0; cube.MeshUpdatedTime == before && frames < 100; ++frames) co_await Engine::NextFrame();
}

}  // namespace

struct Bustle::Parts {
  Vector3i Here;
  Works Circuits;
  Fountains Water;
  int Second = 0;
};

// The circuits stand to one side, from 100 to 37 blocks before the player's x, and the tables on
// the other side. Creatures and items come last, when the buildings are in place.
Bustle::Bustle(Vector3i here)
    : _parts(new Parts{here, Works(Vector3i(here.x - 100, 100, here.z - 75)),
                       Fountains(Vector3i(here.x + 20, 106, here.z + 24))}) {
  Populate(here);
  Litter(here);
}
// Defined here, where Parts is complete: the unique pointer cannot delete a type that is merely
// declared.
Bustle::~Bustle() = default;

void Bustle::GoOn() {
  // Counts calls, not time, so the rhythm below holds only if the caller keeps to one call a
  // second.
  const int second = _parts->Second++;
  _parts->Circuits.Switch();
  // Water is turned on at calls 0, 16, 32 and off at 8, 24, which gives it eight seconds to spread
  // and eight to drain.
  if (second % 8 == 0) _parts->Water.Turn(second % 16 == 0);
  // Nine steps of 0.7 radians make almost exactly one turn, so the blasts come back near the same
  // nine places on a circle of 55 blocks. The ground is looked up anew each time, so a later blast
  // starts from the floor of the crater.
  const float angle = float(second) * 0.7f;
  const Vector3i target = OnGround(_parts->Here + Vector3i(55 * std::sin(angle), 0.0f, 55 * std::cos(angle)));
  Locator().ExplosionManager()->ActivateController().Explosion(DimensionType::Upper, Vec3(target.x, target.y, target.z),
                                                               4, false, nullptr, nullptr);
  // After the blast, so that creatures already gone from the list are replaced within the same
  // call.
  Populate(_parts->Here);
}

int Bustle::CircuitParts() const { return _parts->Circuits.Parts(); }
int Bustle::Flowing() const { return _parts->Water.Flowing(); }
void Bustle::StopWater() { _parts->Water.Turn(false); }

// Options that were given win; seed, place and time are filled in only where they are missing, so
// that runs can be compared. UntilBuilt is set in any case.
CommandLine BusyWorld(const CommandLine& line) {
  CommandLine busy = line;
  busy.UntilBuilt = true;
  if (!busy.World.Seed) busy.World.Seed = 42;
  if (!busy.World.Start) busy.World.Start = WorldChoice::Pose{{727, 95, 1988}, 60, 10};
  if (!busy.World.Time) busy.World.Time = 3000;
  return busy;
}

namespace {

class Silence {  // tells since when no block has changed
 public:
  // Both signals keep the address of this object, so it must stay where it was built while it
  // listens.
  explicit Silence(IWorld& world) {
    for (auto* changes : {&world.BlockChanged, &world.LiquidBlockChanged})
      _subscriptions.Add<&Silence::Break>(*changes, this);
  }
  double Seconds() const { return Engine::Time::Now() - _start; }

 private:
  void Break(const BlockChangedData&) { _start = Engine::Time::Now(); }

  // Starts with the object: quiet before that does not count.
  double _start = Engine::Time::Now();
  Core::Subscriptions _subscriptions;
};

Routine Rest() {
  // No grass grows over the craters, and no round of saving falls into these frames.
  Locator().World()->TurnOffEvolution();
  // Taken before the wait below, so that no timed save can start between the end of a running one
  // and the measurement. It lasts until the routine ends.
  const Engine::Hold saves = Locator().World()->HoldTimedSaves(IWorld::SaveHold::FilledSlot);
  while (Locator().SaveManager()->IsSaving()) co_await Engine::NextFrame();
  // Every change of a block sets the count back to zero, so this waits for 15 quiet seconds in a
  // row. Water still draining would keep it waiting, which is why BeBusy turns it off first.
  for (const Silence silence(*Locator().World()); silence.Seconds() < 15;) co_await Engine::NextFrame();
  constexpr int FRAMES = 200;
  // The difference of two readings of a running total, shared among the frames: 50 requests in 200
  // frames print as 0.25, and the budget is none at all.
  const uint64_t before = Allocations();
  for (int i = 0; i < FRAMES; ++i) co_await Engine::NextFrame();
  PrintBudget("requests for memory a frame, at rest", double(Allocations() - before) / FRAMES, 0, "");
}

Routine FlyFar(ClientPlayerController& player, Vec3 eyes, bool isDrawn) {
  constexpr float SPEED = 20, HIGH = 95;
  constexpr double SECONDS = 90;
  for (const double begin = Engine::Time::Now(); Engine::Time::Now() < begin + SECONDS;) {
    // The place follows from the time passed, not from a step per frame, so slow and fast machines
    // both cover about 1800 blocks.
    player.CarryEyesTo({eyes.x + SPEED * float(Engine::Time::Now() - begin), HIGH, eyes.z});
    co_await Engine::NextFrame();
    // If the game has been left meanwhile, the flight ends without printing a figure.
    if (!Locator().GameInjected()) co_return;
  }
  if (isDrawn) {
    PrintBudget("mesh pages after a long flight", double(Engine::Graphics::LastFrame().PageBytes) / (1 << 20), 110,
                "MB");
  } else {
    // Hands freed heap pages back to the system, so that they do not count as memory in use.
    malloc_trim(0);
    PrintBudget("memory after a long flight", double(Engine::Device::ProcessMemoryBytes()) / (1 << 20), 220, "MB");
  }
}

Routine BeBusy(ClientPlayerController& player, FrameTimes& times, bool isDrawn, bool isLow) {
  IEntityLifeCycleSystem& life = *Locator().EntityLifeCycleSystem();
  // No creatures may come by themselves, and those present go, so that the load is the one that
  // Bustle makes.
  life.DisablePopulateWorld();
  life.DisposeAllEntities();
  // Kept for the flight, which starts from here whatever happens to the player in the meantime.
  const Vec3 eyes = player.Eyes();
  const Vector3i here = player.CurrentPosWorld();
  Bustle bustle(here);
  // Lets the work of building settle, so that it does not count among the measured frames.
  co_await Engine::Seconds(8);
  int mostFlowing = 0, blasts = 0;
  {
    // Lives only in this block, so that it covers the busy seconds and not the dig, the rest or
    // the flight.
    const TickShares shares(Locator().VantorEvents()->OnTick);
    times.Clear();
    const double begin = Engine::Time::Now();
    for (double second = 0; second < BUSY_TIME; second += 1) {
      bustle.GoOn();
      ++blasts;
      if (second == PICTURE) player.TakeAutoScreenshot();
      while (Engine::Time::Now() < begin + second + 1) co_await Engine::NextFrame();
      // Taken once a second and kept as a maximum, because the water is off for part of the time
      // and may have drained by the end.
      mostFlowing = std::max(mostFlowing, bustle.Flowing());
    }
    std::printf(
        "%d creatures, %d dropped items, %d parts of circuits, %d cells of flowing water, %d blasts in %.0f s\n\n",
        int(life.GetEntities().size()), int(Locator().DropManager()->Items().size()), bustle.CircuitParts(),
        mostFlowing, blasts, BUSY_TIME);
    shares.Print(stdout);
  }
  times.Print(stdout);
  // All figures are read before the dig and before times.Clear() below, which would empty the list
  // they come from.
  const float tick = times.GameTick(0.5f), longTick = times.GameTick(0.99f);
  const float frame = times.WholeFrame(0.5f), longFrame = times.WholeFrame(0.99f), longest = times.WholeFrame(1);
  const Engine::Gl::DrawFigures most = times.Most();
  PrintBudgetHead();
  if (isDrawn) {
    PrintBudget("draws", most.Draws, isLow ? 200 : 600, "");
    PrintBudget("triangles", double(most.Triangles), isLow ? 60'000 : 300'000, "");
    PrintBudget("uploads in one frame", double(most.UploadedBytes) / (1 << 20), 2, "MB");
    int frames = 0;
    // OnGround gives the free cell above the land; one step down is the top block, which can be
    // dug.
    Routine dig = DigForPicture(OnGround(here + Vector3i(6, 0, 4)) + Vector3i::Down, frames);
    co_await dig;
    PrintBudget("from a dig to its picture", frames, 1, "frames");
  } else {
    PrintBudget("tick, median", double(tick), 1.5, "ms");
    PrintBudget("tick, 99 %", double(longTick), 4, "ms");
    PrintBudget("main thread per frame, median", double(frame), 2, "ms");
    PrintBudget("main thread per frame, 99 %", double(longFrame), 6, "ms");
    PrintBudget("main thread per frame, longest", double(longest), 16, "ms");
    // Running water and creatures could go on changing blocks, and Rest waits until nothing
    // changes.
    bustle.StopWater();
    life.DisposeAllEntities();
    times.Clear();  // the list of frame times must not grow on while the game rests
    Routine rest = Rest();
    co_await rest;
  }
  Routine flight = FlyFar(player, eyes, isDrawn);
  co_await flight;
}

}  // namespace

int RunBusy(const CommandLine& line) {
  CommandLine busy = BusyWorld(line);
  const bool isDrawn = line.Application.Picture != Engine::ApplicationOptions::Output::None;
  // Without a named device the budgets of stronger ones apply.
  const bool isLow = line.Device && *line.Device <= KitloCore::DevicePerformance::Low;
  // Zero means that no distance was asked for; a given one is kept.
  if (isLow && busy.RenderDistance == 0) busy.RenderDistance = Constants::RenderDistanceOf(*line.Device).Default;
  double seconds = 0;
  const int result = PlayWorld(
      busy, [=](ClientPlayerController& player, FrameTimes& times) { return BeBusy(player, times, isDrawn, isLow); },
      &seconds);
  // PlayWorld fills in the seconds, and they are printed only if the run succeeded.
  if (result == 0) PrintBudget("entering the world", seconds, 0.5, "s");
  return result;
}

}  // namespace Qel::Quarvo
