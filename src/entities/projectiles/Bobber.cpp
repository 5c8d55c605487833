/*
 * Runs a fishing bobber after its flight: it hooks an entity, or sinks to whatever carries it and
 * waits there for fish. `OnFlyFinished` picks the case, and `Fall` looks for the carrying block
 * and starts `Settle`, which goes on into the endless `Fish` loop when the bobber is in water.
 * `_topPos` is the resting point around which waves and bites move the view, and `_bobberLocation`
 * tells what a pull would bring. A changed block nearby sends it back to `Fall`. All movements go
 * through `Run`, which stops the previous routine, so that two of them never move the view at
 * once.
 */
#include "entities/projectiles/Bobber.h"

#include <algorithm>
#include <cmath>

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "core/DebugQel.h"
#include "core/RandomManager.h"
#include "engine/frame/Application.h"
#include "engine/frame/Time.h"
#include "engine/scene/Template.h"
#include "entities/DamageableEntity.h"
#include "entities/drops/ItemGO.h"
#include "entities/movement/MovementController.h"
#include "entities/views/EntityGo.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/VectorExtension.h"
#include "render/objects/WorldObjects.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/IParticleManager.h"
#include "shell/ports/ISoundManager.h"
#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace RandomManager = Core::RandomManager;
using Engine::Vec3;

namespace {

constexpr float FALL_SPEED = 5;                      // blocks a second
constexpr int SHORTEST_WAIT = 5, LONGEST_WAIT = 46;  // s
constexpr int LURED = 5;                             // s less for each level of Lure
constexpr int ROOF = 20;                             // cells above it that can hide it from the sun
constexpr float SURFACE = 0.5f;                      // half a block: from the floor of a cell to its middle
constexpr float ABOVE_GROUND = 0.1f;                 // blocks from the ground to the middle of the bobber

// Liquids count as carriers, so the search in `Fall` ends at water or lava and does not go on to
// the bed below.
bool Carries(BlockData block) {
  return block.Block().IsCollider() || Is::Liquid(block.ItemId()) ||
         Is::OneOf<ItemId::Lily_Pad, ItemId::Wooden_Button>(block.ItemId());
}

}  // namespace

Bobber::Bobber(IServiceLocator& container, DimensionType dimension, Vec3 position, const Item& item, int16_t age)
    : BaseProjectile(container, dimension, position, item, age) {
  // Makes the flight stop at liquids, which it would otherwise pass through.
  for (const KitloCore::ItemId liquid : {ItemId::Flowing_Water, ItemId::Flowing_Lava})
    Mover().SetAdditionalCollider(liquid);
  _subscriptions.Add<&Bobber::OnBlockChanged>(container.World()->BlockChanged, this);
  _subscriptions.Add<&Bobber::OnFrame>(container.VantorEvents()->OnUpdate, this);
  if (const auto source = container.WorldObjects()->Get(GameObject::ItemGO)) _place = Engine::Instantiate(*source);
  All.push_back(this);
}

Bobber::~Bobber() {
  // The routine works on this object's members, so it has to stop before they go.
  _animation.Stop();
  std::erase(All, this);
  if (_place) Engine::Destroy(_place);
}

void Bobber::Dispose() {
  _animation.Stop();
  _subscriptions.Clear();
  _entity.Clear();
  std::erase(All, this);
  if (_place) Engine::Destroy(_place);
  BaseProjectile::Dispose();
}

Vec3 Bobber::ViewPosition() const { return _view ? _view->Root.Position : ItemPosition; }

int Bobber::GetDurabilityPenalty() const {
  // Depends on the moment of the pull: `WaterLoot` holds only while a fish bites, and empty water
  // costs nothing.
  switch (_bobberLocation) {
    case BobberLocation::WaterLoot:
      return -1;
    case BobberLocation::Ground:
      return -2;
    case BobberLocation::Entity:
      return -5;
    default:
      return 0;
  }
}

void Bobber::OnReturn(Vec3 playerPos, bool catching) {
  // From here on neither block changes nor frames move it.
  _subscriptions.Clear();
  // An entity that has gone, or one that can't be damaged, gives null and is not knocked.
  auto* hooked = dynamic_cast<DamageableEntity*>(_entity.Get());
  if (catching && hooked && _bobberLocation == BobberLocation::Entity) hooked->KnockByBobber(playerPos);
}

// --- Where it comes to rest

void Bobber::OnFlyFinished(bool reachDestination, Entity* entity, Vector3i blockWorldPos) {
  // Handlers called below may let go of the last owner.
  const std::shared_ptr<DropableItem> alive = shared_from_this();
  if (entity) {
    Hook(*entity);
    return BaseProjectile::OnFlyFinished(true, entity, blockWorldPos);
  }
  if (!reachDestination) {
    // Without an arrival it hangs a little below the point that `Land` chose, and no settling or
    // fishing starts.
    _view->Root.Position = ItemPosition = DestinationPos - Vec3(0, 0.35f, 0);
    _view->MeshTr().Rotation = Engine::NO_ROTATION;
    return BaseProjectile::OnFlyFinished(false, nullptr, blockWorldPos);
  }
  // The bobber may have stopped in the cell before the painting.
  IWorld& world = *_container.World();
  // Tests the landing cell first, then the one a block farther along the last direction.
  for (const Vector3i& at : {blockWorldPos, RoundToV3i(ItemPosition + LastDirection)}) {
    const BlockData block = world.GetBlock(Dimension, at);
    if (block.ItemId() != ItemId::Painting || !_container.GeneralBuildManager()) continue;
    EvolvedBlocks updated;
    _container.GeneralBuildManager()->ProcessDestroy(block, Dimension, at, nullptr, true, updated, true, false);
    return;
  }
  Fall(blockWorldPos);
}

void Bobber::Hook(Entity& entity) {
  _entity = &entity;
  _bobberLocation = BobberLocation::Entity;
  _view->MeshTr().Scale = Vec3(0);  // hides the bobber's model inside the hooked entity
  // Called at once so that the position is already the entity's when the landing is reported; it
  // needs the location set above.
  OnFrame();
}

void Bobber::OnFrame() {
  if (_place) _place->Pose.SetPosition(ViewPosition());
  if (_bobberLocation != BobberLocation::Entity) return;
  const Entity* entity = _entity.Get();
  const auto* body = dynamic_cast<const DamageableEntity*>(entity);
  // Raised again in each frame until a listener ends the bobber or its subscriptions.
  if (!entity || (body && body->IsDead())) return EntityDisposed.Raise();
  ItemPosition = _view->Root.Position = _topPos = entity->View() ? entity->View()->Position() : entity->Position();
}

void Bobber::Fall(Vector3i from) {
  const IWorld& world = *_container.World();
  _bobberLocation = BobberLocation::None;
  // A stopped `Bite` never reaches its own reset, so a catch that was open is closed here.
  IsInWater = CanCatch = false;
  Vector3i cell = from;
  while (cell.y > 0 && !Carries(world.GetBlock(Dimension, cell))) cell.y--;
  // The search stops at height 0 even if nothing carries there, and that cell is then used as the
  // carrier.
  const BlockData block = world.GetBlock(Dimension, cell);
  if (block.ItemId() == ItemId::Flowing_Lava) {
    Dispose();
    return FallInLava.Raise();
  }
  if (block.ItemId() == ItemId::Flowing_Water) {
    // Lifts it to the surface: stopped at 60 in water that reaches 63, it takes 63. Without a
    // chunk the found cell stays.
    if (const Quarvo::Chunk* chunk = world.GetChunk(Dimension, cell))
      cell.y = std::max(cell.y, chunk->GetTopWaterY(cell));
    IsInWater = true;
  }
  // Stored first, because `RestingPlace` reads it together with `IsInWater`.
  _carrier = cell;
  Run(Settle(RestingPlace()));
}

// On top of the block that carries it; a button holds it in its middle.
Vec3 Bobber::RestingPlace() const {
  const BlockData block = _container.World()->GetBlock(Dimension, _carrier);
  const Vec3 middle = ToV3(_carrier);
  if (block.ItemId() == ItemId::Wooden_Button) return middle + Vec3(0.03f, -0.07f, 0.03f);
  // Positions of cells are their middles, hence the half block taken off. On a block of height 1
  // at y 64 it rests at 64 - 0.5 + 1 + 0.1 = 64.6.
  const float height = block.ItemId() == ItemId::Lily_Pad ? 0 : block.Height() + (IsInWater ? 0 : ABOVE_GROUND);
  Vec3 place(_view->Root.Position.x, middle.y - SURFACE + height, _view->Root.Position.z);
  // Keeps the place over the ground unless that belongs to a neighbouring cell: x 10.7 above a
  // carrier at 10 rounds to 11, so it moves to the middle.
  if (RoundToV3i(place).x != _carrier.x || RoundToV3i(place).z != _carrier.z) place = {middle.x, place.y, middle.z};
  return place;
}

Engine::Routine Bobber::Settle(Vec3 target) {
  const float way = _view->Root.Position.y - target.y;
  // A fall of 2.5 blocks takes 0.5 s. Smaller ways, and any way upwards, are done in one jump by
  // `SetupBobber`.
  if (way > 0.05f) co_await MoveBobber(way / FALL_SPEED, target);
  SetupBobber(target, IsInWater);
  // The landing is reported only when it rests, and again after each new fall.
  BaseProjectile::OnFlyFinished(true, nullptr, _carrier);
  if (!IsInWater) co_return;
  co_await MoveBobber(0.2f, _topPos - Vec3(0, 0.1f, 0));
  co_await MoveBobber(0.4f, _topPos);
  co_await Fish(false);
}

void Bobber::SetupBobber(Vec3 position, bool water) {
  ItemPosition = _view->Root.Position = _topPos = position;
  _bobberLocation = water ? BobberLocation::WaterEmpty : BobberLocation::Ground;
  _view->MeshTr().Rotation = Engine::NO_ROTATION;
  _view->UpdateLight();
  if (ISoundManager* sounds = water ? _container.SoundsManager() : nullptr) sounds->PlayBaitLandedSound(position);
}

// The bobber falls when the block that carries it, or the one in its cell, becomes another one.
void Bobber::OnBlockChanged(const BlockChangedData& changes) {
  // A hooked bobber follows its entity instead, and `None` also covers a fall that is still
  // running.
  if (IsDisposed() || !_view || _entity || _bobberLocation == BobberLocation::None) return;
  const Vector3i cell = RoundToV3i(_topPos);
  for (const BlockChangedDataItem& change : changes) {
    const BlockData old = change.OldData, now = _container.World()->GetBlock(change.Dimension, change.WorldBlockPos);
    // Doors, trapdoors and gates are let through because they can change while their id stays the
    // same.
    if (old.ItemId() == now.ItemId() && !Is::DoorType(old.ItemId()) && !Is::TrapDoorType(old) &&
        !Is::FenceGate(old.ItemId()))
      continue;
    const bool isNear = change.WorldBlockPos == cell || change.WorldBlockPos == _carrier;
    if (change.Dimension == Dimension && isNear) return Fall(cell);
  }
}

// --- Waiting for a fish

void Bobber::Run(Engine::Routine animation) {
  _animation.Stop();
  _animation = Engine::Application::Current().Routines().StartNextFrame(std::move(animation));
}

// Moves in a straight line from wherever the view is now. Time stands still during a pause, and
// the cap at 1 makes the last frame end exactly on the target. With 0 seconds it does not move at
// all.
Engine::Routine Bobber::MoveBobber(float seconds, Vec3 target) {
  const Vec3 start = _view->Root.Position;
  for (float time = 0; time < seconds;) {
    co_await Engine::NextFrame();
    if (!_container.VantorEvents()->Paused()) time += Engine::Time::Delta();
    _view->Root.Position = Engine::Lerp(start, target, std::min(time / seconds, 1.0f));
  }
}

Engine::Routine Bobber::Fish(bool bitesNow) {
  // Has no end of its own; it runs until `Run` or a stop replaces it. `bitesNow` skips only the
  // first wait.
  for (;; bitesNow = false) {
    if (!bitesNow) co_await WaitForFish();
    co_await Bite();
  }
}

void Bobber::StartFishBiteAnimation() { Run(Fish(true)); }

bool Bobber::IsHiddenFromSun() const {
  const Vector3i cell = RoundToV3i(_topPos);
  // Starts one cell above the bobber and stays inside the chunk: from 62 it looks at 63 to 82.
  const int top = std::min(cell.y + ROOF, Chunk::SIZE_Y - 1);
  for (int y = cell.y + 1; y <= top; ++y)
    if (!_container.World()->GetBlock(Dimension, {cell.x, y, cell.z}).Block().IsTransparentForLight()) return true;
  return false;
}

Engine::Routine Bobber::WaitForFish() {
  int longest = LONGEST_WAIT;
  if (Lure) {
    // Lure 3 gives 46 - 15 = 31. From level 8 on the bound stays at 6, so that it remains above
    // the shortest wait.
    longest = std::max(LONGEST_WAIT - LURED * Lure->Level, SHORTEST_WAIT + 1);
    Core::DebugQel::Log("Lure level: " + std::to_string(Lure->Level));
  }
  const auto drawn = float(RandomManager::Next(SHORTEST_WAIT, longest));
  // Drawn 20, it waits 40 s under a roof, 15 s in rain and 35 s with both.
  const float wait = drawn + (IsHiddenFromSun() ? drawn : 0) - (IsRaining ? drawn / 4 : 0);
  const Vec3 low = _topPos - Vec3(0, 0.02f, 0);
  for (float time = 0; time < wait; time += 2) {  // it rides on small waves
    // The last wave is cut to fit: a wait of 5 s has waves of 2, 2 and 1 s.
    const float half = std::min(wait - time, 2.0f) / 2;
    co_await MoveBobber(half, low);
    co_await MoveBobber(half, _topPos);
  }
}

Engine::Routine Bobber::Bite() {
  // Counts from where the view is at the moment of the call, so the moves add up.
  const auto below = [this](float change) { return _view->Root.Position + Vec3(0, change, 0); };
  const int phases = RandomManager::Next(2, 4);
  if (IParticleManager* particles = _container.ParticleManager()) particles->ShowFishingBubbles(ItemPosition);
  for (int phase = 0; phase < phases; ++phase) {
    const int bites = RandomManager::Next(1, 3);
    for (int bite = 0; bite < bites; ++bite) {
      co_await MoveBobber(0.1f, below(-0.05f));
      // The last nibble of a phase rises slowly, which separates the phases.
      co_await MoveBobber(bite == bites - 1 ? 0.8f : 0.1f, below(0.05f));
    }
  }
  _bobberLocation = BobberLocation::WaterLoot;
  // The catch stays open for the five moves below, together 1 s without pauses. They leave the
  // bobber 0.35 blocks lower, and the last move brings it back to rest.
  CanCatch = true;
  co_await MoveBobber(0.1f, below(-0.15f));
  co_await MoveBobber(0.2f, below(0.05f));
  co_await MoveBobber(0.2f, below(-0.1f));
  co_await MoveBobber(0.2f, below(0.05f));
  co_await MoveBobber(0.3f, below(-0.2f));
  _bobberLocation = BobberLocation::WaterEmpty;
  CanCatch = false;
  co_await MoveBobber(0.5f, _topPos);
}

}  // namespace Qel::Quarvo
