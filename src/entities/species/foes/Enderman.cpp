/*
 * Gives the enderman its teleports, its harm from water and rain, and the blocks it carries about.
 * Think drives all three: it checks for wetness first, then one random draw decides whether a
 * roaming enderman jumps, takes a block or puts one down. Harm and the chase can also cause a
 * jump, and each jump ends in Appear. A block is moved by a coroutine, UpdateBlock, which must be
 * stopped on death, disposal and a new Init, or it would go on changing the world for a creature
 * that is gone.
 */
#include "entities/species/foes/Enderman.h"

#include <algorithm>

#include "blocks/BlockTraitsTable.h"
#include "blocks/Loot.h"
#include "blueprints/model/WildLand.h"
#include "core/RandomManager.h"
#include "engine/scene/SceneObject.h"
#include "entities/ai/actions/ChaseAndAttackCreatureAction.h"
#include "entities/ai/actions/RoamActions.h"
#include "entities/ai/actions/SimpleActions.h"
#include "entities/drops/ItemGO.h"
#include "entities/movement/MovementController.h"
#include "entities/vehicles/IVehicle.h"
#include "entities/views/AnimatorUser.h"
#include "entities/views/EntityGo.h"
#include "helpers/values/Conversions.h"
#include "items/ItemSet.h"
#include "shell/IServiceLocator.h"
#include "shell/pools/IPoolManager.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/ISoundManager.h"
#include "simulation/DayNightTimeManager.h"
#include "simulation/weather/WeatherController.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Core::RandomManager::Next;
using Engine::Vec3;

namespace {

constexpr int REACH = 32;              // blocks to each side
constexpr float REACHING_TIME = 1.1f;  // s, for a block
constexpr int IN_BOTH_HANDS = 2;       // how its clips call a block that it carries; 0: none
constexpr FoeKind ENDERMAN{
    .Id = EntityId::Enderman, .Blow = DamageType::Enderman, .Strolls = FoeKind::WhereItLikes, .HasRunClip = true};

bool FitsIn(const IWorld& world, DimensionType dimension, Vector3i feet) {
  // The place fits if none of the cells that the body fills, counted from its feet, holds a
  // collider. Ground below is not tested here; callers find that themselves.
  return std::ranges::none_of(Enderman::OCCUPIED_BLOCKS,
                              [&](Vector3i cell) { return IsCollider(world.GetBlock(dimension, feet + cell)); });
}

}  // namespace

Enderman::Enderman(IServiceLocator& container) : ShyFoe(container, ENDERMAN) {}
Enderman::~Enderman() = default;

Engine::Bounds Enderman::BoundBoxHead() const { return Engine::Bounds::Around({0, 2.45f, 0}, {0.6f, 0.9f, 0.6f}); }

bool Enderman::WillAttack(LivingCreature& who) {
  // Creepers are spared even if they are enemies, iron golems are attacked even if they are not,
  // and anybody else has to be an enemy first.
  return who.Id() != EntityId::Creeper && (who.Id() == EntityId::IronGolem || Creature()->IsEnemy(who));
}

bool Enderman::CheckPosition(Vector3i pos) const {
  const BlockDataPosition place = _container.World()->GetBlockDataPosition(Creature()->Dimension(), pos);
  if (!place.Chunk) return false;
  const ItemId id = place.BlockData().ItemId();
  return id != ItemId::Flowing_Water && id != ItemId::Flowing_Lava &&
         _container.EntityLifeCycleSystem()->IsEntityCanStand(Creature()->Id(), *place.Chunk, place.InChunkPos);
}

// --- Its life

void Enderman::Init(Chunk* chunk, const EntityData& data, bool loaded) {
  // The old coroutine is stopped before the block is cleared, so it cannot fill or empty the hands
  // of the creature that starts here.
  _updateBlock.Stop();
  _startWaterTime = -1;
  _prevWater = false;
  _catchedBlock = BlockDatas::VoidBlock;
  UpdateHandItem();
  ShyFoe::Init(chunk, data, loaded);
}

void Enderman::Dispose() {
  _updateBlock.Stop();
  _catchedBlock = BlockDatas::VoidBlock;
  UpdateHandItem();
  ShyFoe::Dispose();
}

void Enderman::OnDead() {
  // The block stays in its hands for now: DoDeathDrop still needs it.
  _updateBlock.Stop();
  ShyFoe::OnDead();
}

void Enderman::DoDeathDrop(bool isBurning) {
  if (IsCarrying() && _container.DropManager()) {
    const LootData loot{{.Id = _catchedBlock.ItemId(), .DecorId = _catchedBlock.DecorId()}};
    _container.DropManager()->DropItemEquiped(Creature()->Dimension(), Creature()->VoxelPosition(), loot);
    // Clearing the block along with the drop keeps a second call from dropping it twice.
    _catchedBlock = BlockDatas::VoidBlock;
    UpdateHandItem();
  }
  ShyFoe::DoDeathDrop(isBurning);
}

void Enderman::Think(int64_t tick) {
  ShyFoe::Think(tick);
  CheckWaterOrRain(tick);
  // This test follows the water check because the damage dealt there may just have killed it.
  if (IsDead() || !Active<RoamCreatureAction>()) return;
  const float chance = Core::RandomManager::NextFloat();
  // One draw serves all the choices. Below 0.002 it teleports; with empty hands the rest up to
  // 0.1, so 9.8 % of ticks, tries to take a block; with a block the rest up to 0.02, so 1.8 %,
  // tries to put it down.
  if (chance < 0.002f)
    TryTeleport(false);
  else if (!IsCarrying() && chance < 0.1f)
    TryGetBlock();
  else if (IsCarrying() && chance < 0.02f)
    TryPutBlock();
}

// --- Harm

bool Enderman::ProduceImpact(float damage, Vec3 direction, const std::shared_ptr<Item>& item, DamageType type,
                             Entity* who) {
  using enum KitloCore::PotionType;
  if (IsDead()) return false;
  const PotionType potion = item ? item->ItemProperties.Potion.PotionType : None;
  const bool isShot = type == DamageType::PlayerProjectile;
  const bool isHitByPotion = isShot && (potion == Regeneration || potion == FireResistance || potion == Poison ||
                                        potion == Healing || potion == Strength);
  const bool isBeast = type == DamageType::Spider || type == DamageType::Scorpion || type == DamageType::Wolf ||
                       type == DamageType::IronGolem;
  // The jump comes before the damage and even when there will be none: a plain arrow sends it away
  // and hurts nothing. Beasts are the reverse, as their bites hurt without making it jump.
  if (!isHitByPotion && !isBeast) TryTeleport(true);
  return (!isShot || isHitByPotion) && ShyFoe::ProduceImpact(damage, direction, item, type, who);
}

bool Enderman::IsUnderRain() const {
  const WeatherController* weather = _container.WeatherController();
  if (!weather || Creature()->Dimension() != DimensionType::Upper ||
      (weather->WeatherType() != WeatherType::Rain && weather->WeatherType() != WeatherType::Snow))
    return false;
  const BlockDataPosition place =
      _container.World()->GetBlockDataPosition(Creature()->Dimension(), Creature()->VoxelPosition());
  // The column's height is that of its highest ground, so under open sky it is not above the
  // creature: ground at 64 and feet at 65 means wet. Under a roof at 70 it stays dry.
  return place.Chunk && place.Chunk->GetHeight(place.InChunkPos.x, place.InChunkPos.z) <= place.InChunkPos.y;
}

void Enderman::CheckWaterOrRain(int64_t tick) {
  constexpr int HURTS_EVERY = 10;  // ticks
  const bool isInRain = IsUnderRain(), isWet = isInRain || Creature()->InWater();
  if (!isWet)
    _startWaterTime = -1;
  else if (!_prevWater)
    _startWaterTime = tick;
  _prevWater = isWet;
  // The first wet tick hurts at once, as the difference is 0, and then every tenth one does:
  // getting wet at tick 103 hurts at 103, 113 and 123. Drying off starts the count anew.
  if (!isWet || (tick - _startWaterTime) % HURTS_EVERY != 0) return;
  // A boat keeps off the water below but not the rain. The damage goes through ProduceImpact, so
  // it also makes the enderman try to jump away.
  if (isInRain || !Creature()->IsInBoat()) ProduceImpact(1, Vec3(0), nullptr, DamageType::Natural, nullptr);
}

// --- Teleporting

void Enderman::TryTeleport(bool damaged) {
  LivingCreature& self = *Creature();
  if (IVehicle* vehicle = self.Vehicle()) {
    // A passenger stays seated on a whim but leaves the vehicle when it is hurt, even if no place
    // to jump to is found afterwards.
    if (!damaged) return;
    vehicle->RemoveCreature(self);
  }
  if (Attacking() || !self.MovementController()) return;
  const bool isNight = _container.DayNightTime() && _container.DayNightTime()->IsNight();
  // Soul sand holds it by day. Without a clock it counts as day.
  if (!isNight && self.MovementController()->FeetPtr().BlockData().ItemId() == ItemId::Soul_Sand_Block) return;

  const IWorld& world = *_container.World();
  const Vector3i here = self.VoxelPosition();
  for (int i = 0; i < MaxTryTeleportIterations; ++i) {
    const bool isDesperate = damaged && i >= MaxTryTeleportIterations - DesperateModeTeleportIterations;
    // The last tries of a hurt enderman go the full distance on both axes, to one of the four
    // corners at 32 blocks, and accept columns covered by liquid as well.
    auto distance = [&] { return isDesperate ? (Next(2) ? REACH : -REACH) : Next(-REACH, REACH); };
    const int dx = distance(), dz = distance();
    const Vector3i column = here + Vector3i(dx, dz);
    const Chunk* chunk = world.GetChunk(self.Dimension(), column);
    if (!chunk) continue;
    // The mask turns a world coordinate into one within a chunk 16 blocks wide, also for negative
    // values: -1 becomes 15, where the % operator would give -1.
    const int height = chunk->GetHeight(column.x & 15, column.z & 15);
    if (!isDesperate && chunk->GetLiquidHeight(column.x & 15, column.z & 15) > height) continue;
    const Vector3i place(column.x, height + 1, column.z);
    if (!FitsIn(world, self.Dimension(), place)) continue;
    ISoundManager* sounds = _container.SoundsManager();
    // The sound is played twice, here at the place it leaves and after Appear at the one it
    // reaches, because Position() changes in between.
    if (sounds) sounds->PlayEndermanTp(self.Position());
    Appear(place);
    if (sounds) sounds->PlayEndermanTp(self.Position());
    // The running action began at the old place, so it is reset to start from the new one.
    if (ActiveAction()) ActiveAction()->DoReset();
    return;
  }
}

void Enderman::ChaseTick(LivingCreature& target) {
  // Each call has a chance of 3 %, so a chase brings such a jump about once in 33 calls.
  if (Core::RandomManager::NextFloat() < 0.03f) TryTeleportBehindPlayer(target);
}

void Enderman::TryTeleportBehindPlayer(const LivingCreature& target) {
  constexpr int HIGHEST = 124;
  if (Creature()->Vehicle() || Attacking() || target.Id() != EntityId::Player) return;
  const Vec3 behind = target.Position() - 2.0f * target.Forward();
  Vector3i place = FloorToV3i(behind);
  const IWorld& world = *_container.World();
  const DimensionType dimension = Creature()->Dimension();
  if (!world.GetChunk(dimension, place)) return;
  // The lambda captures the place by reference, so each call tests the cell that the loops below
  // have moved to.
  auto isSolid = [&] { return IsCollider(world.GetBlock(dimension, place)); };
  // Inside solid blocks it searches upwards for the first free cell. In free space it searches
  // downwards for ground and then stands one cell above it; if there is none down to the bottom,
  // it gives up, so it never appears over a void.
  if (isSolid()) {
    while (isSolid() && place.y <= HIGHEST) ++place.y;
  } else {
    while (!isSolid() && place.y > 0) --place.y;
    if (!isSolid()) return;
    ++place.y;
  }
  if (FitsIn(world, dimension, place)) Appear(place);
}

void Enderman::Appear(Vector3i place) {
  Creature()->SetTransform(ToV3(place));
  // The controller is updated after the transform, so that it reads the new place, and Moved comes
  // last to announce a position that is already settled.
  Creature()->MovementController()->UpdateInPlace();
  Creature()->Moved(Creature()->Position(), true);  // it may belong to another column now
}

// --- Blocks that it carries

bool Enderman::IsSuitableBlock(ItemId id) {
  using enum KitloCore::ItemId;
  static constexpr ItemId KINDS[] = {Grass_Block, Dirt,       Sand,     Gravel,       TNT,          Clay_Block,
                                     Pumpkin,     Netherrack, Mycelium, Stained_Clay, Hardened_Clay};
  return std::ranges::count(KINDS, id) > 0;
}

void Enderman::TryGetBlock() {
  const int dx = Next(-2, 2), dy = Next(0, 3), dz = Next(-2, 2);
  const Vector3i place = Creature()->VoxelPosition() + Vector3i(dx, dy, dz);
  const BlockData block = _container.World()->GetBlock(Creature()->Dimension(), place);
  if (!IsSuitableBlock(block.ItemId())) return;
  Reach("Take", IN_BOTH_HANDS, dy + 1);
  // The block seen now goes along, so that the coroutine can tell after the wait whether the cell
  // still holds the same kind.
  _updateBlock.Start(_container, UpdateBlock(place, block));
}

void Enderman::TryPutBlock() {
  const int dx = Next(-1, 1), dy = Next(0, 2), dz = Next(-1, 1);
  const Vector3i place = Creature()->VoxelPosition() + Vector3i(dx, dy, dz);
  const IWorld& world = *_container.World();
  const DimensionType dimension = Creature()->Dimension();
  const BlockData block = world.GetBlock(dimension, place);
  // It puts a block only into air with solid ground below, and keeps clear of buildings.
  if (block.ItemId() != ItemId::Air || !IsCollider(world.GetBlock(dimension, place + Vector3i::Down)) ||
      WildLand::IsNearBuildings(world, dimension, place))
    return;
  Reach("Put", 0, dy + 1);
  _updateBlock.Start(_container, UpdateBlock(place, block));
}

void Enderman::Reach(const char* clip, int inHand, int level) {
  const auto animator = Creature()->AnimatorUser().Get();
  if (!animator) return;
  animator->SetInt(Engine::Param("ItemInHand"), inHand);
  animator->SetInt(Engine::Param("PutTakeLevel"), level);
  animator->SetTrigger(Engine::Param(clip));
}

// The block changes hands in the step in which the cell changes: it is never there twice, nor lost.
Engine::Routine Enderman::UpdateBlock(Vector3i pos, BlockData seen) {
  CreatureActions::Play<IdleCreatureAction>(*this, false);
  LookAtTarget(ToV3(pos));
  co_await Engine::Seconds(REACHING_TIME);
  IWorld& world = *_container.World();
  const BlockDataPosition place = world.GetBlockDataPosition(Creature()->Dimension(), pos);
  // The world may have changed while the arm was reaching out. If the chunk is no longer stable or
  // the cell holds another kind of block, nothing is moved.
  if (IsStable(place.Chunk) && place.BlockData().ItemId() == seen.ItemId()) {
    EvolvedBlocks updated;
    // A copy is needed because the cell is changed below, and the taken block has to be what was
    // there before.
    const BlockData there = place.BlockData();
    if (IsCarrying()) {
      IWorld::AddUpdatedBlock(updated, *place.Chunk, pos, there, _catchedBlock);
      // The hands are emptied only if the world took the change; otherwise the enderman keeps the
      // block.
      if (world.UpdateBlockWithRender(updated, true, false)) _catchedBlock = BlockDatas::VoidBlock;
    } else if (_container.GeneralBuildManager()) {
      _container.GeneralBuildManager()->ProcessDestroy(place, nullptr, true, updated, false, false);
      if (world.UpdateBlockWithRender(updated, true, false)) _catchedBlock = there;
    }
  }
  // Reach has already told the animator what the hands would hold in the end. This sets it right
  // when the block could not be moved.
  UpdateHandItem();
  _updateBlock.Stop();
  // A chase that began in the meantime is not replaced by a new plan.
  if (!Active<ChaseAndAttackCreatureAction>()) PlanAction();
}

void Enderman::UpdateHandItem() {
  // The old model is let go first, so empty hands, a missing view or a missing pool all end
  // without one.
  _item = {};
  if (const auto animator = Creature()->AnimatorUser().Get())  // somebody may have been quicker to dig the block
    animator->SetInt(Engine::Param("ItemInHand"), IsCarrying() ? IN_BOTH_HANDS : 0);
  const ItemPtr item = IsCarrying() && _container.PoolManager() && Creature()->View()
                           ? ItemSet::GetItemClone(_catchedBlock.ItemId(), _catchedBlock.DecorId())
                           : nullptr;
  if (!item) return;
  _item = _container.PoolManager()->Get<ItemGO>();
  _item->Init(_container, Creature()->Dimension(), Position(), *item, false, Direction::None, false);
  _item->MeshTr().Scale = Vec3(0.45f);
  // Puts the new model into the hand at once, without waiting for the view to move.
  OnViewTransformUpdated();
}

void Enderman::OnViewTransformUpdated() {
  EntityGo* view = Creature()->View();
  if (!_item || !view || view->EntityRenderers.empty()) return;
  const Engine::ObjectRef hand = view->EntityRenderers.front().Body()->Object().Child("Item.R/Item");
  if (!hand) return;
  _item->Root.Position = hand->Pose.Position();
  _item->Root.Rotation = hand->Pose.Rotation();
  _item->UpdateLight();
}

}  // namespace Qel::Quarvo
