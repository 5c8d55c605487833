/*
 * Builds small grounds from plans of letters on flat land, sets a zombie or cows on each and
 * judges whether the first creature does its task in time. RunMaze readies a flat survival world
 * and hands it to PlayWorld together with RunThroughAll, which takes the grounds in turn. For each
 * it calls Prepare, then Begin until that succeeds, then Watch whenever the game clock has moved,
 * and Print at the end. Prepare has to come first, since it sets the ground and, through Build,
 * the starting places that the other steps read.
 */
#include "benchmarks/MazeScene.h"

#include <cmath>
#include <cstdio>
#include <functional>
#include <string_view>
#include <vector>

#include "app/CommandLine.h"
#include "benchmarks/FlightScene.h"
#include "core/RandomManager.h"
#include "engine/base/Maths.h"
#include "entities/LivingCreature.h"
#include "entities/ai/CreatureBrains.h"
#include "input/body/PlayerMob.h"
#include "items/ItemSet.h"
#include "native/BlockDatas.h"
#include "player/ClientPlayerController.h"
#include "player/stats/IPlayerStats.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/records/EntityData.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

using Engine::Vec3;

// Build goes from -SIDE to SIDE, so it lays 31 by 31 columns. HIGHEST leaves two layers of air
// above the highest digit, 6; a higher digit needs a higher HIGHEST, or whoever stands there may
// be stuck in what was there before.
constexpr int GRASS_TOP = 6, SIDE = 15, HIGHEST = 8;  // the first free layer of flat land; width and height of a ground
constexpr int64_t NIGHT = 14000, DAYLIGHT = 4000;

// Begin gives the creature its orders by this, and Watch picks its test by it. StayIn and Stroll
// are not won by an early end: Print judges them by other rules.
enum class Task { ReachPlayer, StayIn, LeaveWater, LeaveFire, FollowFood, Breed, FleeBlow, Stroll };

// A ground with a task, drawn from above, North up. 1 to 6: so much higher ground, # a wall, f a fence, g a gate, o an
// open one, w water, l lava, i fire, C creatures, P the player.
struct Ground {
  const char* Name;
  Task Wanted;
  EntityId Kind;
  // In time of the game clock. StayIn and Stroll are meant to use it up.
  int Seconds;  // until the task must be done
  std::vector<std::string_view> Plan;
};

const Ground GROUNDS[] = {
    {"around winding walls",
     Task::ReachPlayer,
     EntityId::Zombie,
     40,
     {"###########", "#C........#", "#########.#", "#.........#", "#.#########", "#........P#", "###########"}},
    {"up the stairs",
     Task::ReachPlayer,
     EntityId::Zombie,
     30,
     {"..44444..", "..44P44..", "..44444..", "....3....", "....2....", "....1....", ".........", "C........"}},
    {"down a cliff, by the stairs behind it",
     Task::ReachPlayer,
     EntityId::Zombie,
     40,
     {"P........", ".........", ".666666..", ".6666C6..", ".666666..", "......5..", ".1234....", "........."}},
    {"out of a pen with a closed gate",
     Task::StayIn,
     EntityId::Zombie,
     15,
     {"P......", ".......", ".ffgff.", ".f...f.", ".f.C.f.", ".fffff."}},
    {"out of a pen with an open gate",
     Task::ReachPlayer,
     EntityId::Zombie,
     20,
     {"P......", ".......", ".ffoff.", ".f...f.", ".f.C.f.", ".fffff."}},
    {"over the bridge of a lava ditch",
     Task::ReachPlayer,
     EntityId::Zombie,
     30,
     {"#########", "#...P...#", "#.......#", "#lllllll#", "#lllllll#", "#.......#", "#.......#", "#...C...#",
      "#########"}},
    {"out of a pond",
     Task::LeaveWater,
     EntityId::Cow,
     20,
     {".........", "..wwwww..", ".wwwwwww.", ".wwwCwww.", ".wwwwwww.", "..wwwww..", "P........"}},
    {"out of fire", Task::LeaveFire, EntityId::Cow, 10, {"P......", ".......", "..iii..", "..iCi..", "..iii.."}},
    {"after wheat", Task::FollowFood, EntityId::Cow, 15, {"P........", ".........", ".........", "......C.."}},
    {"two in love", Task::Breed, EntityId::Cow, 30, {"..C......", ".........", "P........", ".......C."}},
    {"away from a blow", Task::FleeBlow, EntityId::Cow, 5, {".......", ".......", "..PC...", "......."}},
    {"nothing to do", Task::Stroll, EntityId::Cow, 60, {"...P...", ".......", "...C..."}},
};

class Maze {
 public:
  Maze(ClientPlayerController& player, IServiceLocator& game) : _player(player), _game(game) {}

  void Prepare(const Ground& ground) {
    _creatures.clear();
    _game.EntityLifeCycleSystem()->DisposeAllEntities();
    _game.VantorEvents()->SetTime(ground.Kind == EntityId::Zombie ? NIGHT : DAYLIGHT);  // by day a zombie would burn
    // Build reads the plan through this pointer, so it is set before. It points into GROUNDS,
    // which lasts as long as the program.
    _ground = &ground;
    Build();
  }

  // Spawns the creatures of the ground. False while their kinds are not loaded yet.
  bool Begin() {
    for (const Vector3i place : _starts) {
      EntityData data;
      data.Id = _ground->Kind;
      data.Pos = place;
      Entity* made = _game.EntityLifeCycleSystem()->SpawnEntity(
          *_game.World()->GetChunk(place), data, EntitySpawnPolicy::OnlySpawnDisableChecks, EntitySpawnRules::None);
      if (!made) return false;
      _creatures.emplace_back(dynamic_cast<LivingCreature*>(made));
    }
    _player.Teleportation()->TeleportTo(_playerStart, true);
    _ticks = 0;
    _wasInWater = false;
    // An empty hand to begin with, as the ground before may have left wheat in it. Watch gives the
    // wheat later.
    _player.TakeItemInHand(nullptr);
    _way = 0;
    _resting = _reversals = _lastTurn = 0;
    // Only the first creature is watched and measured, also where two are spawned.
    LivingCreature& first = *_creatures[0].Get();
    _before = first.Position();
    _yaw = first.Yaw();
    if (_ground->Wanted == Task::ReachPlayer || _ground->Wanted == Task::StayIn)  // as if it had seen the player
      dynamic_cast<CreatureBrains&>(*first.Controller()).StartAttack(*_player.PlayerMob());
    // Both cows need it, so this goes through all and not just the first.
    if (_ground->Wanted == Task::Breed)
      for (const auto& creature : _creatures) creature.Get()->EnableLoveMode();
    // The blow points to +x, from the player to the cow: in the plan the cow stands one column to
    // the right of him.
    if (_ground->Wanted == Task::FleeBlow)
      first.ProduceImpact(1, {1, 0, 0}, nullptr, DamageType::Player, _player.PlayerMob());
    return true;
  }

  // To be called in each tick; true when the creature has done its task.
  bool Watch() {
    _player.PlayerStats()->ReadHealth(20);
    // The count goes up first, so the first call is tick 1 and the wheat appears in the twentieth.
    // Until then the cow has nothing to follow.
    if (++_ticks == 20 && _ground->Wanted == Task::FollowFood)
      _player.TakeItemInHand(ItemSet::GetItemClone(ItemId::Wheat, 0));
    const LivingCreature* creature = _creatures[0].Get();
    // A dead or vanished creature never finishes its task; the ground then runs until its time is
    // over, and Print tells of the death.
    if (!creature || creature->IsDead()) return false;
    const Vec3 place = creature->Position();
    // The remainder takes the short way round the circle: from 350 to 20 degrees the difference is
    // -330, which becomes a turn of 30.
    const float step = Engine::Length(place - _before), turn = std::remainder(creature->Yaw() - _yaw, 360.0f);
    _way += step;
    _resting += step < 0.01f;
    // A reversal needs quick turns to opposite sides in two successive calls. Turns of 30, -30, 30
    // count as two; 30, 5, -30 count as none, since the small turn in between resets _lastTurn to
    // 0.
    if (std::abs(turn) > 20) {  // degrees
      const int side = turn > 0 ? 1 : -1;
      _reversals += side == -_lastTurn;
      _lastTurn = side;
    } else {
      _lastTurn = 0;
    }
    _before = place;
    _yaw = creature->Yaw();
    const Vec3 view = place - _player.PlayerMob()->Position();  // the player keeps an eye on it
    // A yaw of 0 looks to +z, North in the plans. The pitch is positive downwards and aims one
    // block below the difference in height: level with the player and 3 blocks away gives about 18
    // degrees down.
    _player.PutLook(std::atan2(view.x, view.z) * Engine::RADIANS_TO_DEGREES,
                    -std::atan2(view.y - 1, std::hypot(view.x, view.z)) * Engine::RADIANS_TO_DEGREES);
    // Height counts too, so a zombie right below a player who stands 4 blocks up has not reached
    // him.
    const float away = Engine::Length(view);
    switch (_ground->Wanted) {
      case Task::ReachPlayer:
      case Task::StayIn:
        // For StayIn, true means that it got out: from the nearest cell inside the pen to the
        // player it is about 3.6 blocks.
        return away < 2;
      case Task::LeaveWater:
        // It must have been in the water once. Otherwise a cow that does not count as wet in its
        // first ticks could pass at once.
        _wasInWater |= creature->InWater();
        return _wasInWater && !creature->InWater() && creature->IsGrounded();
      case Task::LeaveFire:
        // The way walked is asked for as well, so a fire that goes out under a cow standing still
        // is no success.
        return _way > 1 && _game.World()->GetBlock(creature->VoxelPosition()).ItemId() != ItemId::Fire;
      case Task::FollowFood:
        return away < 3;
      case Task::Breed:
        // Prepare removed all entities, so more living creatures than starting places means that
        // there is a young one.
        return _game.EntityLifeCycleSystem()->GetLivingCreatureEntities().size() > _starts.size();
      case Task::FleeBlow:
        return away > 6;
      case Task::Stroll:
        // Strolling has no end of its own; Print looks at the way and the rest after the full
        // time.
        return false;
    }
    return false;
  }

  void Print(bool isDone, int64_t ticks) const {
    const LivingCreature* creature = _creatures[0].Get();
    const bool isAlive = creature && !creature->IsDead();
    bool isRight = isDone;
    // It must still be alive, since a dead zombie would not have left the pen either.
    if (_ground->Wanted == Task::StayIn) isRight = !isDone && isAlive;
    // Both are asked for: a cow that never stops fails just as one that hardly moves.
    if (_ground->Wanted == Task::Stroll) isRight = _way > 8 && _resting > 100;
    std::printf("%-6s %-40s %5.1f s, %5.1f blocks, %4d ticks of rest, %d times back and forth%s\n",
                isRight ? "ok" : "FAILED", _ground->Name, double(ticks) / IVantorEvents::TicksInSeconds, double(_way),
                _resting, _reversals, isAlive ? "" : "; it has died");
    std::fflush(stdout);
  }

 private:
  // Gathers the changes of the whole square and hands them over at once. Each column is written
  // from two layers below the grass to HIGHEST layers above, also outside the plan, so nothing of
  // the ground before is left.
  void Build() {
    EvolvedBlocks blocks;
    IWorld& world = *_game.World();
    const auto put = [&](Vector3i place, BlockData block) {
      IWorld::AddUpdatedBlock(blocks, BlockChangedData(BlockChangedDataItem(world.GetBlockDataPosition(place), block)));
    };
    _starts.clear();
    for (int x = -SIDE; x <= SIDE; ++x)
      for (int z = -SIDE; z <= SIDE; ++z) {
        // The plan's first letter lands at x = -7, z = 7; columns go on to +x, rows to -z. Places
        // outside the plan count as '.', flat grass.
        const int row = SIDE / 2 - z, column = x + SIDE / 2;  // North is the first line
        const bool isInside = row >= 0 && row < int(_ground->Plan.size()) && column >= 0 &&
                              column < int(_ground->Plan[size_t(row)].size());
        const char sign = isInside ? _ground->Plan[size_t(row)][size_t(column)] : '.';
        // A 4 becomes four layers of stone, with the first free layer at GRASS_TOP + 4. Walls are
        // 3 high.
        int height = sign >= '1' && sign <= '6' ? sign - '0' : sign == '#' ? 3 : 0;
        if (sign == 'C' || sign == 'P') height = HeightBeside(row, column);
        const Vector3i place(x, GRASS_TOP + height, z);
        // The letter C hides what it stands in, so the task tells that there is water below this
        // cow. It starts one layer lower, in the upper of the two layers of water.
        const bool isPool = sign == 'w' || sign == 'l' || (sign == 'C' && _ground->Wanted == Task::LeaveWater);
        if (sign == 'C') _starts.push_back(isPool ? place + Vector3i::Down : place);
        if (sign == 'P') _playerStart = place;
        for (int depth = 1; depth <= 2; ++depth)
          put({x, GRASS_TOP - depth, z}, !isPool       ? BlockData(ItemId::Grass_Block, 0)
                                         : sign == 'l' ? BlockData(ItemId::Flowing_Lava, 0)
                                                       : BlockData(ItemId::Flowing_Water, 0));
        for (int up = 0; up < HIGHEST; ++up)
          put({x, GRASS_TOP + up, z}, up < height ? BlockData(ItemId::Stone, 0) : BlockDatas::AirBlock);
        // These come after the loop above, which has put air in the same place; the later change
        // has to win.
        if (sign == 'f') put(place, BlockData(ItemId::Oak_Fence, 0));
        if (sign == 'g') put(place, BlockData(ItemId::Oak_fence_gate, 0));
        if (sign == 'o') put(place, BlockData(ItemId::Oak_fence_gate, 0).WithAdditional(1));
        if (sign == 'i' || (sign == 'C' && _ground->Wanted == Task::LeaveFire)) put(place, BlockData(ItemId::Fire, 0));
      }
    world.UpdateBlockWithRender(blocks, true, true);
  }

  // How high the ground below a creature or the player is: as high as that on the left, since their letters hide its
  // digit.
  int HeightBeside(int row, int column) const {
    // In "..44P44.." the player has a 4 on his left and stands 4 high. In the first column, or
    // beside any sign that is no digit, the height is 0.
    const std::string_view line = _ground->Plan[size_t(row)];
    const char sign = column > 0 ? line[size_t(column) - 1] : '.';
    return sign >= '1' && sign <= '6' ? sign - '0' : 0;
  }

  ClientPlayerController& _player;
  IServiceLocator& _game;
  const Ground* _ground = nullptr;
  std::vector<Vector3i> _starts;
  Vector3i _playerStart;
  std::vector<EntityRef<LivingCreature>> _creatures;

  Vec3 _before{0};
  bool _wasInWater = false;
  float _yaw = 0, _way = 0;                                     // degrees, blocks
  int _ticks = 0, _resting = 0, _reversals = 0, _lastTurn = 0;  // _reversals: quick turns to the other side
};

Engine::Routine RunThroughAll(ClientPlayerController& player, FrameTimes&) {
  IServiceLocator& game = *IServiceLocator::Instance;
  // Breed counts all living creatures, so one that the world spawned by itself would pass for
  // young.
  game.EntityLifeCycleSystem()->DisablePopulateWorld();
  Maze maze(player, game);
  for (const Ground& ground : GROUNDS) {
    // The same seed before each ground, so that an outcome does not hang on how many random
    // numbers the grounds before have used.
    Core::RandomManager::SetSeed(1);
    maze.Prepare(ground);
    co_await Engine::Seconds(1);
    while (!maze.Begin()) co_await Engine::NextFrame();
    IVantorEvents& clock = *game.VantorEvents();
    // Read only after Begin has succeeded, so waiting for the kinds to load does not eat into the
    // time of the task.
    const int64_t begin = clock.Time(), end = begin + ground.Seconds * IVantorEvents::TicksInSeconds;
    bool isDone = false;
    for (int64_t before = begin; !isDone && clock.Time() < end;) {
      co_await Engine::NextFrame();
      // Once the game is gone, the routine ends before Watch touches the player again, and prints
      // nothing for this ground.
      if (!game.GameInjected()) co_return;
      // Skips frames in which the clock stood still, so Watch counts ticks and not frames. A frame
      // that spans several ticks gets one call.
      if (std::exchange(before, clock.Time()) != clock.Time()) isDone = maze.Watch();
    }
    maze.Print(isDone, clock.Time() - begin);
  }
}

}  // namespace

int RunMaze(const CommandLine& line) {
  CommandLine maze = line;
  maze.World.IsFlat = maze.World.IsSurvival = true;
  // A start from the command line is kept. The grounds themselves lie around x = 0, z = 0 in any
  // case.
  if (!maze.World.Start) maze.World.Start = WorldChoice::Pose{{0, GRASS_TOP + 2, 0}};
  if (maze.RenderDistance == 0) maze.RenderDistance = 7;
  return PlayWorld(maze, RunThroughAll);
}

}  // namespace Qel::Quarvo
