/*
 * Times the work of building in a flat world: moving the cursor, placing and digging single
 * blocks, and previewing, filling and destroying boxes. RunShapes prepares the world and hands
 * PlayWorld a routine that runs the three parts of BuildingWork one after the other. Each part
 * times just the calls in question and lets frames pass in between. The results are printed when
 * the stopwatches of a part are destroyed, at its end.
 */
#include "benchmarks/ShapesScene.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <vector>

#include "app/CommandLine.h"
#include "benchmarks/FlightScene.h"
#include "benchmarks/PlacingTable.h"
#include "benchmarks/memory/Allocations.h"
#include "building/BuildManager.h"
#include "building/shapes/ShapeBuilder.h"
#include "engine/frame/Application.h"
#include "engine/gfx/Graphics.h"
#include "engine/platform/Screen.h"
#include "items/ItemSet.h"
#include "native/BlockDatas.h"
#include "player/ClientPlayerController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IBuildManager.h"
#include "world/BlockDataPosition.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

using Engine::Routine;

// How long something takes, over and over. `limit`: what it may take.
class Stopwatch {
 public:
  Stopwatch(const char* name, double limit) : _name(name), _limit(limit) {}
  // The middle of the sorted times is the median; with 400 of them it is the one at index 200. The
  // limit is only printed beside it, so going over it does not fail the run.
  ~Stopwatch() {
    if (_times.empty()) return;
    std::ranges::sort(_times);
    std::ranges::sort(_allocations);
    std::printf("%-44s %8.4f ms of %.4f (longest %.4f), %d allocations\n", _name, _times[_times.size() / 2], _limit,
                _times.back(), int(_allocations[_allocations.size() / 2]));
    std::fflush(stdout);
  }
  template <class F>
  void Time(F&& run) {
    const uint64_t allocations = Allocations();
    const auto begin = std::chrono::steady_clock::now();
    run();
    _times.push_back(std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - begin).count());
    _allocations.push_back(Allocations() - allocations);
  }

 private:
  const char* _name;
  const double _limit;
  std::vector<double> _times;
  std::vector<uint64_t> _allocations;
};

// The work of a player who builds on flat land all day.
class BuildingWork {
 public:
  BuildingWork(ClientPlayerController& player, IServiceLocator& game)
      : _player(player), _game(game), _world(*game.World()), _rules(*game.GeneralBuildManager()) {}

  Routine Aim() {
    Stopwatch aiming("aiming and the cursor, each frame", 0.02);
    const Engine::PixelSize size = Engine::Screen::Size();
    const Engine::Vec2 middle(float(size.Width) / 2, float(size.Height) / 2);
    for (int frame = 0; frame < 400; ++frame) {
      // The look changes in each frame, so that the cursor has to find its target anew. Frame 75
      // gives the angles 75 and 25, as the second runs from 10 to 69 and starts over.
      _player.PutLook(float(frame), float(10 + frame % 60));
      co_await Engine::NextFrame();
      aiming.Time([&] { _player.BuildManager()->ProcessShowCursor(middle, true); });
    }
  }

  // The first change in a frame finds the processor's caches full of pictures, and copies cells that the mesher still
  // reads.
  Routine SetAndDig() {
    Stopwatch setting("a placement and what it causes", 0.02), digging("a dig and what it causes", 0.02);
    Stopwatch settingMore("another placement in the same frame", 0.02), diggingMore("another dig", 0.02);
    const Item& stone = *ItemSet::GetItem(ItemId::Stone, 0);
    const PlacingSpot ground{.Name = "ground", .Ground = {}, .Hit = Vector3i::Down};
    const auto set = [&](Vector3i place, Stopwatch& watch) {
      std::optional<Vector3i> cell;
      watch.Time([&] {
        cell = PlaceItem(stone, ground, place, _game);
        // Timed together with the placement, because what the listeners do is part of the cost.
        // The cell was empty before, hence air as the old block.
        Tell(place, BlockDatas::AirBlock);
      });
      if (!cell) throw std::runtime_error("A stone could not be set.");
    };
    const auto dig = [&](Vector3i place, Stopwatch& watch) {
      watch.Time([&] {
        // Has to be read before Dig, since Tell reports the old block after the cell has changed.
        const BlockData old = _world.GetBlock(place);
        _rules.Dig(DimensionType::Upper, place, &_player, false);
        Tell(place, old);
      });
    };
    for (int i = 0; i < 200; ++i) {
      // Walks over a patch of 10 by 10 cells twice. At i = 37 the first stone goes to the offset
      // 7, 3 and the second to 7, 4. Both are dug up before the next round, which needs the second
      // cell free for its own stones.
      const Vector3i place = Corner() + Vector3i(i % 10, 0, i / 10 % 10), next = place + Vector3i(0, 0, 1);
      set(place, setting);
      set(next, settingMore);
      co_await Engine::NextFrame();
      dig(place, digging);
      dig(next, diggingMore);
      co_await Engine::NextFrame();
    }
  }

  Routine FillBoxes() {
    // Both corners belong to the box, so a SIZE of 10 gives 11 * 11 * 11 = 1,331 blocks.
    constexpr int SIZE = 10, TIMES = 20;  // SIZE: that of the largest box
    Stopwatch preview("a preview of 1,331 blocks whose end moves", 0.2), filling("filling a box of 1,331 blocks", 2),
        batch("destroying 1,000 blocks in one batch", 2);
    _player.SelectItemInCreativeBackpack(ItemSet::GetItemClone(ItemId::Stone, 0, 1));
    RectBuilder builder(_player, _game);
    int before = 0, most = 0;
    for (int i = 0; i < TIMES; ++i) {
      const Vector3i from = Corner(), to = from + Vector3i(SIZE, SIZE, SIZE);
      co_await Engine::NextFrame();
      // The draw calls of a frame without a preview, to be taken off those of a frame with one.
      before = int(Engine::Graphics::LastFrame().Draws);
      builder.SetPoint(from, false);
      // The end climbs by one block a frame, from one above the start to the full height. The two
      // timed calls below then move it down to 9 and back up to 10, so they measure a change to a
      // preview that already stands.
      for (int end = 1; end <= SIZE; ++end) {
        builder.SetPoint(to - Vector3i(0, SIZE - end, 0), true);
        co_await Engine::NextFrame();
      }
      preview.Time([&] { builder.SetPoint(to - Vector3i(0, 1, 0), true); });
      co_await Engine::NextFrame();
      preview.Time([&] { builder.SetPoint(to, true); });
      co_await Engine::NextFrame();
      most = std::max(most, int(Engine::Graphics::LastFrame().Draws) - before);
      filling.Time([&] { builder.SetPoint(to, false); });
      co_await Engine::Seconds(0.2f);
      // The far corner stands for the whole box. The wait before gives the filling time to reach
      // the world.
      if (_world.GetBlock(to).ItemId() != ItemId::Stone) throw std::runtime_error("The box was not filled.");
      batch.Time([&] { Destroy(from, SIZE); });
      co_await Engine::Seconds(0.1f);
      // The batch above took the offsets 0 to 9 on each axis, 1,000 blocks. This call meets air
      // there, skips it, and clears the remaining 331, so that the next round starts on empty
      // land.
      Destroy(from, SIZE + 1);  // what is left of the box
      co_await Engine::Seconds(0.1f);
    }
    std::printf("%-44s %8d\n", "draw calls of the preview", most);
  }

 private:
  static constexpr int GRASS = 5;  // the top layer of flat land
  // Beside the player and one block above the grass: a player at x = 8, z = 8 gives 3, 6, 11.
  Vector3i Corner() const {
    const Vector3i at = _player.CurrentPosWorld();
    return {at.x - 5, GRASS + 1, at.z + 3};
  }
  // Announces a changed block to all listeners, which react at once, without light and meshes.
  void Tell(Vector3i place, BlockData old) {
    // Read after the change, so the cell already holds the new block and only the old one has to
    // be passed in.
    const BlockDataPosition cell = _world.GetBlockDataPosition(place);
    _world.BlockChanged.Fire(BlockChangedData(BlockChangedDataItem(cell, old, cell.BlockData())));
  }
  // Gathers the updates of all blocks and raises their events once, after the loops, which makes
  // it one batch.
  void Destroy(Vector3i from, int size) {
    EvolvedBlocks updated;
    for (int x = 0; x < size; ++x)
      for (int y = 0; y < size; ++y)
        for (int z = 0; z < size; ++z) {
          const BlockDataPosition cell = _world.GetBlockDataPosition(from + Vector3i(x, y, z));
          if (cell.BlockData().ItemId() != ItemId::Air)
            _rules.ProcessDestroy(cell, nullptr, true, updated, false, false);
        }
    _world.RaiseUpdatedBlockEvents(updated);
  }

  ClientPlayerController& _player;
  IServiceLocator& _game;
  IWorld& _world;
  IBuildManager& _rules;
};

Routine DoShapes(ClientPlayerController& player) {
  BuildingWork builder(player, *IServiceLocator::Instance);
  co_await Engine::Seconds(1);
  Routine aim = builder.Aim();
  co_await aim;
  Routine single = builder.SetAndDig();
  co_await single;
  Routine boxes = builder.FillBoxes();
  co_await boxes;
}

}  // namespace

// Flat land is forced, because Corner counts on grass at a fixed height. A time or a render
// distance that the command line sets is kept; a distance of 0 counts as not set.
int RunShapes(const CommandLine& line) {
  CommandLine yard = line;
  yard.World.IsFlat = true;
  if (!yard.World.Time) yard.World.Time = 5000;
  if (yard.RenderDistance == 0) yard.RenderDistance = 9;
  return PlayWorld(yard, [](ClientPlayerController& player, FrameTimes&) { return DoShapes(player); });
}

}  // namespace Qel::Quarvo
