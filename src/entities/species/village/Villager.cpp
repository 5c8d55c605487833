/*
 * Steers a villager between strolling, resting at home, walking through doors and running from
 * zombies. OnTick decides whether he stands for a player or plans anew, PlanAction chooses rest or
 * roaming, and ForceMoveTo names the goal of a walk. They share `_isFollowingToDoor`, which marks
 * a walk to a door, out of a doorway or to a resting place, and keeps flight and greetings from
 * breaking it off. InHouse and HasBetterPlace tell whether he has arrived. If a zombie kills him,
 * his death takes another path, without loot and perhaps with a zombie in his place.
 */
#include "entities/species/village/Villager.h"

#include <algorithm>
#include <utility>

#include "blocks/Block.h"
#include "blocks/BlockBox.h"
#include "blocks/Is.h"
#include "core/RandomManager.h"
#include "entities/LivingCreature.h"
#include "entities/ai/actions/BreedingCreatureAction.h"
#include "entities/ai/actions/FlightActions.h"
#include "entities/ai/actions/FollowActions.h"
#include "entities/ai/actions/RoamActions.h"
#include "entities/ai/actions/SimpleActions.h"
#include "entities/lifecycle/EntitySpawnProvider.h"
#include "entities/movement/MovementController.h"
#include "entities/species/foes/Zombie.h"
#include "helpers/game/EntityKinds.h"
#include "helpers/values/Conversions.h"
#include "mechanics/fixtures/Door.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/records/EntityData.h"
#include "shell/settings/IGameSettings.h"
#include "simulation/DayNightTimeManager.h"
#include "simulation/weather/WeatherController.h"
#include "world/BlockHelper.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

constexpr int MaxDistanceToWall = 16, MinWallHeight = 3;  // blocks
constexpr int SKY_TRIES = 16, HIGHEST_ROOF = 123;
constexpr int MOST_OPEN_COLUMNS = 3;                  // columns of nine that may be open to the sky in a house
constexpr int FARTHEST_DOOR = 16;                     // blocks
constexpr float FEARED = 8, SAFETY = 10, POLITE = 5;  // blocks
constexpr int64_t HOUSE_TESTED_EVERY = 10;            // ticks
constexpr int64_t STROLLS_BY_DAY = 600;               // ticks
constexpr int64_t STROLLS_AT_NIGHT = 100;
// Ticks without getting on to a door, and those that the way may take. Whoever is not seen does not walk.
constexpr int64_t STUCK_WINDOW = 41, LONGEST_WAY = 160;

// Leaves are no part of a house.
bool IsPartOfHouse(const VoxelPtr& place) { return place.IsCollider() && place.BlockData().ItemId() != ItemId::Leaves; }

// Climbs until it meets a part of a house; the start cell itself is not tested. It gives up after
// 17 cells that are no ladder, as `i` runs from 0 to 16. Ladders leave `i` as it is, so along them
// only the height limit ends the climb.
bool UnderSky(VoxelPtr place) {
  for (int i = 0; i <= SKY_TRIES;) {
    if (place.LocalY() > HIGHEST_ROOF) return true;
    place.GoUp();
    if (IsPartOfHouse(place)) return false;
    i += place.BlockData().ItemId() != ItemId::Ladder;  // the roof of a tower is higher above its ladder
  }
  return true;
}

// One part of a house among the three cells from the floor up is enough. So a gap two cells high
// still counts as wall if there is a block above it.
bool IsWall(VoxelPtr place) {
  for (int i = 0; i < MinWallHeight; ++i, place.GoUp()) {
    if (!place.IsChunkRendered()) return false;
    if (IsPartOfHouse(place)) return true;
  }
  return false;
}

// The floor before a doorway, at the free side that lies most `ahead`; beside the door that would be the roof of the
// wall. Whoever stopped on a plate there would hold an iron door open, so the way leads past it.
Vector3i FindWayOut(const LivingCreature& creature, Vector3i doorway, Vec3 ahead) {
  IWorld& world = *creature.Container().World();
  const auto blockAt = [&](Vector3i cell) { return world.GetBlock(creature.Dimension(), cell); };
  // If the block below the cell found is thin, as a plate is, that block's own cell is the answer.
  // Only so can isPlate below recognise it.
  const auto floorAt = [&](Vector3i cell) {
    cell = BlockHelper::FindNearestFloor(world, creature.Dimension(), cell);
    return blockAt(cell + Vector3i::Down).GetBoundBox().IsThin() ? cell + Vector3i::Down : cell;
  };
  const auto isFree = [&](Vector3i floor) { return floor.y <= doorway.y + 1; };
  Vector3i best = doorway, way;
  // Less than the product of two unit vectors can be, so the first free side is taken even if it
  // lies right behind him. Straight ahead gives 1, beside him 0, behind him -1.
  float most = -2;
  for (const Vector3i side : Vector3i::Directions4) {
    const Vector3i floor = floorAt(doorway + side);
    const float faced = Engine::Dot(ToV3(side), ahead);
    if (!isFree(floor) || faced <= most) continue;
    most = faced;
    best = floor;
    way = side;
  }
  const auto isPlate = [&](Vector3i floor) { return Is::PressurePlate(blockAt(floor).ItemId()); };
  if (!isPlate(best)) return best;
  // Tries to leave the plate straight on, then to both sides: for a `way` of (1, 0, 0) these are
  // (0, 0, -1) and (0, 0, 1). The goal is two steps off and must be no plate itself. If none of
  // the three will do, the plate stays the goal.
  for (const Vector3i side : {way, Vector3i(way.z, 0, -way.x), Vector3i(-way.z, 0, way.x)}) {
    const Vector3i beside = floorAt(best + side), beyond = floorAt(beside + side);
    if (isFree(beside) && isFree(beyond) && !isPlate(beyond)) return beyond;
  }
  return best;
}

}  // namespace

// --- His day

void Villager::Init(Chunk* chunk, const EntityData& data, bool loaded) {
  _doors.clear();
  _isFollowingToDoor = false;
  _nearestZombie.Clear();
  _targetVillager.Clear();
  _passedOver.clear();
  _unseenTick = _seenTicks = 0;
  // So far back that no cooldown runs at time 0: 1000 s have passed, and IsFoodCooldown asks for
  // three. In the same way `_testedTick` starts at -10, so that the first call of InHouse tests
  // the house.
  _lastFoodShareTime = -1000;
  _testedTick = -HOUSE_TESTED_EVERY;
  _strollsUntil = _fullUntil = 0;
  _restingPlace.reset();
  // A child that was a zombie has no age, since a save keeps none for zombies.
  if (Creature()->Id() == EntityId::TraderBaby && IsAdult()) Creature()->SetAgeLove(NEWBORN);
  // Comes last, so that the base starts from the cleared state and the corrected age.
  Trader::Init(chunk, data, loaded);
}

void Villager::OnTick(int64_t tick) {
  if (!RulesOf(_container).CreaturesHaveHabits) return Trader::OnTick(tick);
  // Two measures for ForceMoveTo: `_seenTicks` adds up the visible ticks of a walk, while the
  // distance from `_unseenTick` to now is the present stretch of being seen without a break.
  if (Creature()->IsVisible())
    ++_seenTicks;
  else
    _unseenTick = tick;
  TryOpenCloseDoor();
  Work();
  if (IsTrading()) _isFollowingToDoor = false;  // his customer would have to run after him
  // Walks to a door, flight and panic go on undisturbed. Otherwise a player near him comes first.
  // Without one, an action that is not excepted below is put to PlanAction again every tick. That
  // includes rest, so he leaves the house soon after the reason to stay has gone.
  if (!_isFollowingToDoor && !IsDead() && !Active<RunAwayCreatureAction>() && !Active<PanicCreatureAction>()) {
    if (IsTrading() || IsApproached()) {
      LookAtTarget(_container.Network()->PlayerManager().GetLocalPlayer()->TrPosition());
      if (!Active<IdleCreatureAction>()) CreatureActions::PlayIdle(*this);
    } else if (ActiveAction() && !Active<RoamCreatureActionExt>() && !Active<BreedingCreatureAction>() &&
               !Active<FollowOwnerCreatureAction>()) {
      PlanAction();
    }
  }
  Trader::OnTick(tick);
}

// Whoever stopped in a doorway would hold the door open, and the others out. Beside it he would open it to look
// through. In the well he would stand in the water.
bool Villager::IsApproached() {
  if (Creature()->InLiquid()) return false;
  if (const MovementController* movement = Creature()->MovementController()) {
    const VoxelPtr feet = movement->FeetPtr();
    const auto isDoor = [&](Vector3i side) { return Is::DoorType(feet.GetToDirection(side).BlockData().ItemId()); };
    if (isDoor(Vector3i::Zero) || std::ranges::any_of(Vector3i::Directions4, isDoor)) return false;
  }
  const IPlayerController* player = _container.Network()->PlayerManager().GetLocalPlayer();
  if (!player || !IsFreeFor(*player) || Engine::SquaredLength(player->TrPosition() - Position()) > POLITE * POLITE)
    return false;
  if (!NeedToMoveInHouse()) return true;
  // Inside, a guest may hold him unless he still has to find a place of his own. Outside, he stops
  // only if there is no door to run to.
  return InHouse(false) ? !HasBetterPlace() : !FindNearestDoor();  // he does not stay out at night for a guest
}

void Villager::PlanAction() {
  _isFollowingToDoor = false;
  // He rests only if he needs a house, is in one and has no better place to go to; otherwise he
  // roams. The order matters for cost: HasBetterPlace looks at the other villagers and perhaps at
  // the whole room, so it is asked last.
  if (!NeedToMoveInHouse() || !InHouse(false) || HasBetterPlace())
    CreatureActions::Play<RoamCreatureActionExt>(*this, nullptr, 5);
  else if (!Active<IdleCreatureAction>())
    CreatureActions::PlayIdle(*this);
}

// Keeps his ways within chunks that have a village, unless `need` lifts the limit.
bool Villager::CheckChunkForPath(const Chunk& chunk, bool need) { return need || chunk.HasVillage() > 0; }

bool Villager::ForceMoveTo(Vector3i& pos, bool need) {
  pos = {};
  const int64_t now = _container.VantorEvents()->Time();
  // The exchange clears the flag whatever `need` is; it is set again only below, where a new goal
  // of this kind is chosen. He is stuck if he was on such a walk and has been seen for long enough
  // without arriving: 41 ticks without a break are not enough, 42 are.
  const bool isStuck = std::exchange(_isFollowingToDoor, false) && !need &&
                       (now - _unseenTick > STUCK_WINDOW || _seenTicks > LONGEST_WAY);
  // A new walk, or a new attempt after a failed one, gets the full LONGEST_WAY again.
  if (need || isStuck) _seenTicks = 0;
  const MovementController* movement = Creature()->MovementController();
  if (!movement) return false;
  _restingPlace.reset();
  const bool wantsHome = NeedToMoveInHouse();
  if (wantsHome && InHouse(false)) {
    if (HasBetterPlace()) {
      pos = *_restingPlace;
      return _isFollowingToDoor = true;
    }
    CreatureActions::PlayIdle(*this);
    return false;
  }
  // The argument makes a doorway count as not yet arrived in both directions. If he wants home,
  // InHouse(false) says there that he is outside; if he wants out, InHouse(true) says that he is
  // inside. Either way he is led on and does not stop in the door.
  if (wantsHome != InHouse(!wantsHome)) {
    const VoxelPtr feet = movement->FeetPtr();
    const auto strollFor = [&](int64_t ticks) {
      _hadWantedHome = wantsHome;
      _strollsUntil = now + ticks;
    };
    if (isStuck) _passedOver.push_back(_nextDoor);
    if (Is::DoorType(feet.BlockData().ItemId())) {
      // Where an iron door has shut before him, he goes back.
      pos = FindWayOut(*Creature(), feet.WorldPos(), isStuck ? -Creature()->Forward() : Creature()->Forward());
      // Once he has come through a door, those that failed before are worth another try from the
      // new side. If he is stuck in this one, the list is kept, and with it the door just added.
      if (!isStuck) _passedOver.clear();
      strollFor(wantsHome ? 0 : STROLLS_BY_DAY);
      return _isFollowingToDoor = true;
    }
    if (isStuck && !wantsHome) strollFor(STROLLS_BY_DAY);
    // He strolls for a while before he tries a door again. Under the eaves, between a door and a step, it looks like a
    // house: he would go in and out all day. And to some doors no way leads, as from the top of a tower.
    const bool strolls = _hadWantedHome == wantsHome && now < _strollsUntil && _strollsUntil - now <= STROLLS_BY_DAY;
    if (const Door* door = strolls ? nullptr : FindNearestDoor()) {
      pos = _nextDoor = door->WorldPos();
      return _isFollowingToDoor = true;
    }
    // No door is left, but some were passed over. He forgets them and tries again after a stroll,
    // which is short at night, when he still needs a house.
    if (!strolls && !_passedOver.empty()) {
      _passedOver.clear();
      strollFor(wantsHome ? STROLLS_AT_NIGHT : STROLLS_BY_DAY);
    }
  }
  // The counter moves only when a farmer gets this far. The search for a field is long, so calls
  // 1, 5, 9 and so on make it, and the others answer false.
  return Creature()->Id() == EntityId::Farmer && _div++ % 4 == 0 && TryFindCropPos(pos);
}

// --- His house

bool Villager::NeedToMoveInHouse() const {
  const DayNightTimeManager* day = _container.DayNightTime();
  const WeatherController* weather = _container.WeatherController();
  // Where there is no clock or no weather, it counts as a fair day, and only a zombie sends him
  // home.
  return IsNearEnemyMobs() || (day && day->IsNight()) ||
         (weather && (weather->WeatherType() == WeatherType::Rain || weather->WeatherType() == WeatherType::Snow));
}

bool Villager::InHouse(bool door) {
  const MovementController* movement = Creature()->MovementController();
  if (!movement || !movement->HeadPtr().HasValue() || !movement->FeetPtr().HasValue()) return false;
  // Answered before the kept result is looked at, and not kept itself, because in a doorway the
  // answer depends on who asks.
  if (Is::DoorType(movement->HeadPtr().BlockData().ItemId())) return door;
  if (Creature()->InLiquid()) return false;  // else the well, with its roof and walls, would be a house
  const int64_t now = _container.VantorEvents()->Time();
  const Vector3i cell = movement->FeetPtr().WorldPos();
  // A test made in tick 100 serves until tick 109 in the same cell; tick 110 tests again. A time
  // before the last test also makes it void.
  if (cell != _testedCell || now < _testedTick || now - _testedTick >= HOUSE_TESTED_EVERY) {
    _isInHouse = TestHouse(movement->FeetPtr(), movement->HeadPtr());
    _testedCell = cell;
    _testedTick = now;
  }
  return _isInHouse;
}

bool Villager::TestHouse(const VoxelPtr& feet, const VoxelPtr& head) const {
  using Step = void (VoxelPtr::*)();
  // Steps around the middle column, one after the other, so that the eight neighbours are visited
  // once each: left, then back, twice right, twice forward and twice left.
  static constexpr Step RING[] = {&VoxelPtr::GoLeft,    &VoxelPtr::GoBack,    &VoxelPtr::GoRight, &VoxelPtr::GoRight,
                                  &VoxelPtr::GoForward, &VoxelPtr::GoForward, &VoxelPtr::GoLeft,  &VoxelPtr::GoLeft};
  VoxelPtr column = head;
  int open = UnderSky(column);
  for (const Step step : RING) {
    (column.*step)();
    open += UnderSky(column);
  }
  // With the middle one, nine columns are judged. This comes first because it turns down open
  // country before the long walks to the walls.
  if (open > MOST_OPEN_COLUMNS) return false;

  static constexpr Step WAYS[] = {&VoxelPtr::GoLeft, &VoxelPtr::GoRight, &VoxelPtr::GoForward, &VoxelPtr::GoBack};
  int distances[4] = {};
  for (int i = 0; i < 4; ++i) {
    VoxelPtr place = feet;
    do {
      (place.*WAYS[i])();
      // Counts the steps to the wall, the wall's own cell included. A wall 17 steps away will do;
      // at 18 he is in no room. Ground that is not rendered cannot be judged and counts as no
      // house.
      if (++distances[i] > MaxDistanceToWall + 1 || !place.IsChunkRendered()) return false;
    } while (!IsWall(place));
  }
  for (int i = 0; i < 4; ++i) {
    VoxelPtr place = head;
    // From his own column up to the last one before the wall there must be a roof. With a wall
    // four steps away these are the columns 0 to 3; the wall itself needs none.
    for (int left = distances[i]; left > 0; --left, (place.*WAYS[i])())
      if (!place.IsChunkRendered() || UnderSky(place)) return false;
  }
  return true;
}

// --- His place there

bool Villager::HasBetterPlace() {
  constexpr float TOGETHER = 0.5f;      // blocks
  constexpr int64_t LOOKS_EVERY = 100;  // ticks, in a full house
  const int64_t now = _container.VantorEvents()->Time();
  _restingPlace.reset();
  // After a search in vain he stays where he is for 100 ticks, even if he shares his place, so
  // that a full house is not searched at every call. The second condition ends the wait if the
  // time has gone back.
  if (now < _fullUntil && _fullUntil - now <= LOOKS_EVERY) return false;
  const std::vector<Vec3> taken = PlacesOfOthers();
  // He moves only if somebody rests less than half a block from him; else his own place is good
  // enough.
  if (std::ranges::none_of(taken, [&](Vec3 place) { return Engine::Distance(place, Position()) < TOGETHER; }))
    return false;
  _restingPlace = FindFreePlace(taken);
  if (!_restingPlace) _fullUntil = now + LOOKS_EVERY;
  return _restingPlace.has_value();
}

std::vector<Vec3> Villager::PlacesOfOthers() const {
  constexpr float FAR = 16;  // blocks
  std::vector<Vec3> places;
  for (LivingCreature* other : _container.EntityLifeCycleSystem()->GetLivingCreatureEntities()) {
    if (other == Creature() || other->IsDead() || other->Dimension() != Creature()->Dimension() ||
        SquaredWay(*other) > FAR * FAR)
      continue;
    const auto* villager = dynamic_cast<Villager*>(other->Controller());
    if (!villager) continue;
    // A place that another is walking to counts as taken, so that two do not choose the same one.
    // Villagers who merely pass by are left out.
    if (villager->_isFollowingToDoor && villager->_restingPlace)
      places.push_back(ToV3(*villager->_restingPlace));
    else if (villager->Active<IdleCreatureAction>())
      places.push_back(other->Position());
  }
  return places;
}

// The nearest one on his floor that he comes to without passing a door, if possible with room around him. Beside a door
// he would open it to look through.
std::optional<Vector3i> Villager::FindFreePlace(const std::vector<Vec3>& taken) const {
  constexpr size_t MOST = 150;                   // places that are looked at
  constexpr float APART = 0.95f, ROOMY = 1.95f;  // blocks
  std::optional<Vector3i> narrow;
  std::vector<Vector3i> reached{Creature()->StandingCell()};
  // A breadth-first search: `reached` is both the queue and the list of cells already seen, so
  // nearer places come first. It steps only sideways and so stays at his height. The limit is
  // checked between cells, so the list may end slightly above MOST.
  for (size_t i = 0; i < reached.size() && reached.size() < MOST; ++i)
    for (const Vector3i side : Vector3i::Directions4) {
      const Vector3i place = reached[i] + side;
      const VoxelPtr feet(*_container.World(), Creature()->Dimension(), place);
      const BlockData inside = feet.BlockData();
      const bool isFloor = feet.GetDown().IsCollider() && !feet.GetUp().IsCollider() && !IsLiquid(feet) &&
                           (!feet.IsCollider() || inside.GetBoundBox().IsThin());
      // Doors are not entered, which keeps the search in this room. Cells beside a door and plates
      // are refused only further down, after they have joined the list, so the search still leads
      // across them.
      if (!isFloor || Is::DoorType(inside.ItemId()) || std::ranges::count(reached, place) > 0) continue;
      reached.push_back(place);
      const bool isBesideDoor = std::ranges::any_of(Vector3i::Directions4, [&](Vector3i way) {
        return Is::DoorType(feet.GetToDirection(way).BlockData().ItemId());
      });
      float room = ROOMY;
      for (const Vec3 other : taken) room = std::min(room, Engine::Distance(other, ToV3(place)));
      // Until a narrow place is known, 0.95 blocks of room will do; after that only a roomy one
      // can replace it, so `narrow` stays the nearest. A neighbour one block away makes a place
      // narrow, one two blocks away leaves it roomy. TestHouse costs most and comes last.
      if (room < (narrow ? ROOMY : APART) || isBesideDoor || Is::PressurePlate(inside.ItemId()) ||
          !TestHouse(feet, feet.GetUp()))
        continue;
      if (room >= ROOMY) return place;
      narrow = place;
    }
  return narrow;
}

// --- Doors

const Door* Villager::FindNearestDoor() const {
  const auto* doors =
      dynamic_cast<DoorManager*>(_container.TileEntityManager()->GetTileEntityManager(ItemId::Wooden_door));
  return doors ? doors->FindNearest(Creature()->Dimension(), Creature()->VoxelPosition(), FARTHEST_DOOR, _passedOver)
               : nullptr;
}

Door* Villager::FindDoor(Vector3i pos) const {
  if (_container.World()->GetBlock(Creature()->Dimension(), pos).ItemId() != ItemId::Wooden_door) return nullptr;
  return _container.TileEntityManager()->GetDoor<Door>(Creature()->Dimension(), pos);
}

void Villager::TryOpenCloseDoor() {
  if (IsDead() || !Creature()->MovementController()) return;
  const Vector3i feet = Creature()->MovementController()->FeetPtr().WorldPos();
  Vector3i ahead = ToV3i(ToV3(feet) + 0.51f * Creature()->Forward());
  Door* door = nullptr;
  // Looks at the height of his feet and then one higher, for a door up a step. If there is none,
  // the cell he stands in is tried.
  for (int i = 0; i < 2 && !door; ++i) {
    door = FindDoor(ahead);
    if (!door) ++ahead.y;
  }
  if (!door) door = FindDoor(feet);
  if (door) {
    if (door->IsClosed()) door->OpenCloseDoor();
    // A door that already stood open is noted too, so he also shuts doors that others have left
    // open.
    if (std::ranges::count(_doors, door->WorldPos()) == 0) _doors.push_back(door->WorldPos());
  }
  const Vector3i own = ToV3i(Position());
  // He looks aside on his way to a door, and still goes through it.
  auto isBefore = [&](Vector3i pos) {
    return Vector3i::SqrDistance(pos, own) <= 2 && Engine::Dot(ToV3(pos) - Position(), Creature()->Forward()) > 0;
  };
  // A door stays on the list while he stands in it or has it before him. Once it lies behind him
  // and is open, he shuts it and forgets it. OpenCloseDoor works in both directions, so IsClosed
  // has to be asked before each use.
  std::erase_if(_doors, [&](Vector3i pos) {
    if (pos == own || pos == ahead || isBefore(pos)) return false;
    Door* behind = FindDoor(pos);
    if (!behind) return true;  // somebody has taken it away
    if (behind->IsClosed()) return false;
    behind->OpenCloseDoor();
    return true;
  });
}

// --- Others

void Villager::OnEntityPositionUpdated(Vector3i pos, LivingCreature& entity) {
  Trader::OnEntityPositionUpdated(pos, entity);
  if (&entity == Creature() || entity.IsDead() || IsDead() || entity.Dimension() != Creature()->Dimension() ||
      !RulesOf(_container).CreaturesHaveHabits)
    return;
  if (auto* villager = dynamic_cast<Villager*>(entity.Controller()))
    MeetVillager(*villager);
  else if (dynamic_cast<Zombie*>(entity.Controller()))
    CheckZombiesAndTryAway(&entity);
}

float Villager::SquaredWay(const LivingCreature& other) const {
  return Engine::SquaredLength(other.Position() - Position());
}

void Villager::OnVoxelPositionChanged(Vector3i pos) {
  Trader::OnVoxelPositionChanged(pos);
  // No new zombie is given here: his own step can only end the fear of the one he knows.
  CheckZombiesAndTryAway(nullptr);
}

void Villager::CheckZombiesAndTryAway(LivingCreature* target) {
  constexpr float NEAR = FEARED * FEARED;
  LivingCreature* feared = _nearestZombie.Get();
  if (feared && (feared->IsDead() || SquaredWay(*feared) >= NEAR)) feared = nullptr;
  if (!feared) _nearestZombie.Clear();
  if (!target) return;
  const float way = SquaredWay(*target);
  // Only a zombie nearer than the known one replaces it. Even if he does not run below,
  // remembering it makes NeedToMoveInHouse true, which sends him to a door.
  const bool isNew = way < NEAR && (!feared || SquaredWay(*feared) > way);
  if (isNew) {
    feared = target;
    _nearestZombie = target;
  }
  // On his way to a door or inside a house he does not run into the open. A flight under way is
  // turned only by a new, nearer zombie, not by each step of the old one.
  if (!feared || _isFollowingToDoor || InHouse(false) || (!isNew && Active<RunAwayCreatureAction>())) return;
  const Vec3 away = Position() - feared->Position();
  // In the very same spot there is no direction to run in, and a zero vector cannot be normalised.
  if (away != Vec3(0)) CreatureActions::Play<RunAwayCreatureAction>(*this, Engine::Normalize(away), SAFETY);
}

// --- Death

bool Villager::WasKilledByZombie() const {
  return IsDead() &&
         (Creature()->LastHitType == DamageType::Zombie || Creature()->LastHitType == DamageType::ZombieTrader);
}

void Villager::DoDeathDrop(bool isBurning) {
  // The last hit decides, not whether RiseAsZombie really makes a zombie.
  if (!WasKilledByZombie()) Trader::DoDeathDrop(isBurning);
}

Engine::Routine Villager::DeathCoroutine() { return WasKilledByZombie() ? RiseAsZombie() : Trader::DeathCoroutine(); }

Engine::Routine Villager::RiseAsZombie() {
  LivingCreature& dead = *Creature();
  IEntityLifeCycleSystem* lifeCycle = _container.EntityLifeCycleSystem();
  const LevelDifficulty difficulty = _container.GameSettings()->Difficulty();
  // On Hard he always rises, on Normal by a draw, on other difficulties not at all.
  const bool rises = difficulty == LevelDifficulty::Hard ||
                     (difficulty == LevelDifficulty::Normal && Core::RandomManager::Next(2) == 0);
  if (rises && dead.Chunk() && lifeCycle) {
    EntityData zombie;
    zombie.Id = IsAdult() ? EntityId::ZombieTrader : EntityId::ZombieTraderBaby;
    zombie.Pos = dead.VoxelPosition();
    zombie.Dimension = dead.Dimension();
    zombie.AgeLove = dead.AgeLove();
    // Carries the id of the dead villager along with his age, so the zombie keeps a record of who
    // he was.
    zombie.AdditionalData = {0, int32_t(dead.Id())};
    lifeCycle->SpawnEntity(*dead.Chunk(), zombie, EntitySpawnPolicy::OnlySpawnDisableChecks,
                           EntitySpawnRules::SendToServer | EntitySpawnRules::ComesBack);
  }
  // Follows the spawning, which still reads his chunk, cell and age.
  if (lifeCycle) lifeCycle->MarkDisposed(dead.Chunk(), dead);
  co_await Engine::NextFrame();  // the caller may still use the villager in this frame
  FinishDeath();
}

}  // namespace Qel::Quarvo
