/*
 * Checks that the player moves alike at different frame rates and far from the origin. RunCourse
 * plays the same course six times with a fixed time step; in each run TakeCourse has a Runner
 * build the track, goes through the legs and writes a Lap. The first run, near the origin at 60
 * frames a second, is the measure for the others. Values outside their tolerance get an
 * exclamation mark and make the result 1.
 */
#include "benchmarks/CourseScene.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>

#include "app/CommandLine.h"
#include "benchmarks/FlightScene.h"
#include "engine/frame/Time.h"
#include "input/body/PlayerMob.h"
#include "player/ClientPlayerController.h"
#include "player/FreeCamera.h"
#include "player/stats/IPlayerStats.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IControllable.h"
#include "world/BlockChangedData.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

using Engine::Vec2;
using Engine::Vec3;

constexpr int GRASS = 5;  // of flat land
// The height of the player's feet when he stands on the land.
constexpr float SOLES = GRASS + 1;

struct Lap {
  float Walk = 0, Run = 0, Sneak = 0;  // blocks a second
  // Jump, Climb and Bounce are heights above the ground, Slide is a distance, and Harm is lost
  // health.
  float Jump = 0, Slide = 0, Climb = 0, Bounce = 0, Harm = 0;
};

struct CourseValue {
  const char* Name;
  // Points to a member of Lap, so that one table serves the heading, the comparison and the
  // printing.
  float Lap::*Value;
  float Share, Blocks;  // by how much the frame rates may differ: a share, or blocks
};
constexpr CourseValue COURSE_MEASURES[] = {
    {"walk", &Lap::Walk, 0.01f, 0},    {"run", &Lap::Run, 0.01f, 0},     {"sneak", &Lap::Sneak, 0.01f, 0},
    {"jump", &Lap::Jump, 0, 0.02f},    {"slide", &Lap::Slide, 0.05f, 0}, {"climb", &Lap::Climb, 0.01f, 0.05f},
    {"bounce", &Lap::Bounce, 0, 0.1f}, {"harm", &Lap::Harm, 0, 0},
};

class Runner {
 public:
  explicit Runner(ClientPlayerController& player)
      : _player(player),
        _body(*player.PlayerMob()),
        _corner{player.CurrentPosWorld().x, 0, player.CurrentPosWorld().z} {}

  // Ice, ladder and slime lie in lanes of their own, and the lane at x = 5 stays plain grass for
  // walking and jumping.
  void Build() {
    for (int z = 0; z < 24; ++z)
      for (int x = 0; x < 3; ++x) Set({x, GRASS, z}, BlockData(ItemId::Ice, 0));
    // A wall nine blocks high with a ladder on its near side; a player who walks ahead from z =
    // 10.5 runs into it and climbs.
    for (int up = 1; up < 10; ++up) {
      Set({8, GRASS + up, 12}, BlockData(ItemId::Stone, 0));
      BlockData ladder(ItemId::Ladder, 0);
      ladder.SetOverlayDirection(KitloCore::Direction::North);  // where its wall is
      Set({8, GRASS + up, 11}, ladder);
    }
    for (int x = 11; x < 14; ++x)
      for (int z = 2; z < 5; ++z) Set({x, GRASS, z}, BlockData(ItemId::Slime, 0));
    // The blocks are gathered first and handed to the world in one go.
    IServiceLocator::Instance->World()->UpdateBlockWithRender(_blocks, true, true);
  }

  Vec3 At(float x, float y, float z) const { return Vec3(float(_corner.x) + x, y, float(_corner.z) + z); }
  void Put(Vec3 place) const {
    _player.Teleportation()->TeleportTo(place, true);
    _player.PutLook(0, 0);
  }
  Vec3 Place() const { return _body.Position(); }
  IControllable& Controls() const { return *_player.Controls(); }
  IPlayerStats& Stats() const { return *_player.PlayerStats(); }

 private:
  void Set(Vector3i place, BlockData block) {
    const IWorld& world = *IServiceLocator::Instance->World();
    IWorld::AddUpdatedBlock(_blocks,
                            BlockChangedData(BlockChangedDataItem(world.GetBlockDataPosition(_corner + place), block)));
  }

  ClientPlayerController& _player;
  PlayerMob& _body;
  // The height is zero, so the heights given to Set and At are those of the world.
  const Vector3i _corner;
  EvolvedBlocks _blocks;
};

// A part of the course, and how the player takes it.
struct Leg {
  // Zero means to go on from where the last leg ended. No real start can be zero, since all of
  // them lie at SOLES or higher.
  Vec3 From;
  float Seconds;
  Vec2 Direction{0};
  bool Runs = false, Sneaks = false, Jumps = false;
};

Engine::Routine TakeCourse(ClientPlayerController& player, Lap& lap) {
  FreeCamera::IsOn = false;  // a pose has switched it on
  Runner runner(player);
  runner.Build();
  const Vec2 ahead(0, 1);
  const Leg legs[] = {
      {runner.At(5, SOLES, 0), 0.5f},                            // comes to rest
      {runner.At(5, SOLES, 0), 2, ahead},                        // walk
      {runner.At(5, SOLES, 0), 2, ahead, true},                  // run
      {runner.At(5, SOLES, 0), 2, ahead, false, true},           // sneak
      {runner.At(5, SOLES, 5), 1, Vec2(0), false, false, true},  // jump
      {runner.At(1, SOLES, 1), 1, ahead},                        // onto the ice
      {Vec3(0), 2},                                              // slide
      {runner.At(8, SOLES, 10.5f), 2, ahead},                    // climb
      {runner.At(12, SOLES + 6, 3), 3},                          // bounce
      {runner.At(5, SOLES + 12, 8), 3},                          // fall
  };
  // The legs are told apart by their position in the list, so a leg put in between shifts the
  // cases of the switch below.
  int index = 0;
  for (const Leg& leg : legs) {
    if (leg.From != Vec3(0)) runner.Put(leg.From);
    runner.Controls().EnableRun(leg.Runs);
    runner.Controls().EnableSneaking(leg.Sneaks);
    if (leg.Jumps) runner.Controls().Jump();
    // Full health at the start of each leg, so that Harm holds the last fall alone and not what
    // the bounce may have cost.
    runner.Stats().ReadHealth(20);
    // Two seconds are 120 frames at a rate of 60 and 288 at 144, so the legs last equally long in
    // game time.
    const int frames = int(std::lround(leg.Seconds / Engine::Time::Delta()));
    // The first half second of each part is not measured: it brings the player up to speed.
    Vec3 begin = runner.Place(), timed = begin;
    float highest = begin.y, bounced = 0, counted = 0, since = 0;
    bool hasLanded = false;
    for (int i = 0; i < frames; ++i) {
      if (leg.Direction != Vec2(0)) runner.Controls().Move(leg.Direction);
      co_await Engine::NextFrame();
      counted += Engine::Time::Delta();
      // Moves the starting point along until half a second has passed; the speed is then taken
      // over the remaining time.
      if (counted <= 0.5f) timed = runner.Place(), since = counted;
      highest = std::max(highest, runner.Place().y);
      // The bounce counts only after the feet have come near the ground; otherwise the six blocks
      // from which the player drops would be the highest point.
      hasLanded |= runner.Place().y < SOLES + 0.3f;
      if (hasLanded) bounced = std::max(bounced, runner.Place().y - SOLES);
    }
    // The measured runs all go along z, so the other axes are left out.
    const float way = runner.Place().z - timed.z, speed = way / (counted - since);
    switch (index++) {
      case 1:
        lap.Walk = speed;
        break;
      case 2:
        lap.Run = speed;
        break;
      case 3:
        lap.Sneak = speed;
        break;
      case 4:
        lap.Jump = highest - SOLES;
        break;
      case 6:
        // Taken over the whole leg, first half second included, because the player enters it with
        // the speed from the leg before.
        lap.Slide = runner.Place().z - begin.z;
        break;
      case 7:
        // The height at the end of the leg, not the highest one.
        lap.Climb = runner.Place().y - SOLES;
        break;
      case 8:
        lap.Bounce = bounced;
        break;
      case 9:
        lap.Harm = 20 - runner.Stats().Health();
        break;
      default:
        break;
    }
    // Ends a jump begun above, so that it does not carry over into the next leg.
    runner.Controls().JumpRelease();
  }
}

}  // namespace

int RunCourse(const CommandLine& line) {
  // The first rate must stay the one to compare with, since its run has to come before the others.
  constexpr float RATES[] = {60, 30, 144};
  bool agrees = true;
  std::printf("at x  frames a second");
  for (const CourseValue& measure : COURSE_MEASURES) std::printf("  %7s", measure.Name);
  std::printf("\n");
  Lap usual;
  // Far out, floats are coarser: near 20008 they lie about 0.002 blocks apart, near 8 about a
  // millionth.
  for (float x : {8.0f, 20008.0f})
    for (float rate : RATES) {
      Lap lap;
      CommandLine course = line;
      course.Application.Picture = Engine::ApplicationOptions::Output::None;
      // Each frame advances the game by exactly this time, however long it really takes.
      course.Application.VirtualStep = 1 / rate;
      course.World.IsFlat = course.World.IsSurvival = course.UntilBuilt = true;
      // The pose is that of the eyes, 1.62 blocks above the feet.
      course.World.Start = WorldChoice::Pose{{x, SOLES + 1.62f, 8}};
      course.RenderDistance = 7;
      const int failure =
          PlayWorld(course, [&lap](ClientPlayerController& player, FrameTimes&) { return TakeCourse(player, lap); });
      // A run that fails ends the whole comparison with its own code.
      if (failure != 0) return failure;
      if (x == 8 && rate == RATES[0]) usual = lap;
      std::printf("%5.0f  %14.0f", double(x), double(rate));
      for (const CourseValue& measure : COURSE_MEASURES) {
        const float value = lap.*measure.Value, wanted = usual.*measure.Value;
        // A share of the wanted value plus a fixed number of blocks. A walk of 4 blocks a second
        // may differ by 0.04, a jump by 0.02 blocks; harm has neither and must agree but for
        // rounding.
        const bool isRight = std::abs(value - wanted) <= measure.Share * std::abs(wanted) + measure.Blocks + 1e-4f;
        agrees &= isRight;
        std::printf("  %6.3f%c", double(value), isRight ? ' ' : '!');
      }
      std::printf("\n");
    }
  return agrees ? 0 : 1;
}

}  // namespace Qel::Quarvo
