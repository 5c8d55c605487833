/*
 * Chooses a zombie's victims and lets it break wooden doors. In a hard world Think looks for a
 * closed door just ahead and, if there is one, starts a routine that shows cracks, strikes,
 * removes the door and then turns back to the earlier target. While it runs, IsBusy keeps a second
 * door and position updates away. Init, OnDead and Dispose end the routine and clear the cracks
 * together.
 */
#include "entities/species/foes/Zombie.h"

#include "building/cursor/CubeCursor.h"
#include "engine/scene/SceneObject.h"
#include "entities/LivingCreature.h"
#include "entities/ai/actions/ChaseAndAttackCreatureAction.h"
#include "entities/ai/actions/SimpleActions.h"
#include "entities/movement/MovementController.h"
#include "entities/species/village/Villager.h"
#include "helpers/values/Conversions.h"
#include "mechanics/fixtures/Door.h"
#include "shell/IServiceLocator.h"
#include "shell/settings/IGameSettings.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

constexpr int BLOWS = 3;         // on a door
constexpr float DOOR_HOLDS = 4;  // s
constexpr FoeKind ZOMBIE{.Id = EntityId::Zombie,
                         .Blow = DamageType::Zombie,
                         .AttacksGolems = true,
                         .Strolls = FoeKind::AroundItself,
                         .DropsWhenYoung = true};

// The closed wooden door at that place. Null: there is none, or it is of iron, or open.
Door* ClosedWoodenDoor(const IServiceLocator& container, DimensionType dimension, Vector3i pos) {
  ITileEntityManager* fixtures = container.TileEntityManager();
  Door* door = fixtures ? fixtures->GetDoor<Door>(dimension, pos) : nullptr;
  return door && door->ItemId() == ItemId::Wooden_door && door->IsClosed() ? door : nullptr;
}

}  // namespace

Zombie::Zombie(IServiceLocator& container) : Foe(container, ZOMBIE) {}
// The cracks are scene objects of their own and would stay in the scene if nobody destroyed them.
Zombie::~Zombie() { DestroyCracks(); }

void Zombie::Init(Chunk* chunk, const EntityData& data, bool loaded) {
  StopBreaking();
  Foe::Init(chunk, data, loaded);
}

void Zombie::Dispose() {
  StopBreaking();
  Foe::Dispose();
}

void Zombie::OnDead() {
  StopBreaking();
  Foe::OnDead();
}

// --- Whom it attacks

bool Zombie::WillAttack(LivingCreature& who) {
  // Villagers are told by the type of their controller, so classes derived from Villager count
  // too.
  return Foe::WillAttack(who) || dynamic_cast<Villager*>(who.Controller());
}

void Zombie::OnEntityPositionUpdated(Vector3i pos, LivingCreature& entity) {
  if (!IsBusy()) Foe::OnEntityPositionUpdated(pos, entity);
}

// --- Doors

void Zombie::Think(int64_t) {
  if (_container.GameSettings()->Difficulty() == LevelDifficulty::Hard) TryBreakDoor();
}

void Zombie::TryBreakDoor() {
  if (IsBusy() || !Creature()->MovementController()) return;
  // Facing straight along an axis from the middle of a block, 0.51 just reaches the next one: 0.5
  // + 0.51 = 1.01.
  const Vec3 ahead = ToV3(Creature()->MovementController()->FeetPtr().WorldPos()) + 0.51f * Creature()->Forward();
  const Door* door = ClosedWoodenDoor(_container, Creature()->Dimension(), ToV3i(ahead));
  if (!door) return;
  const auto* chase = Active<ChaseAndAttackCreatureAction>();
  // Read before the idle action is played, since the chase may no longer be active after that.
  const EntityRef<LivingCreature> target = chase ? chase->Target() : nullptr;
  Creature()->PlayAnimation(AnimantionType::Attack);
  CreatureActions::Play<IdleCreatureAction>(*this, false);
  _breakingDoor.Start(_container, BreakingDoorCoroutine(door->WorldPos(), target));
}

// The parameters are copies because the routine outlives the call that starts it. It waits for one
// blow and then for up to three more: with an animation of 1 s that makes 4 * 1.05 = 4.2 s.
Engine::Routine Zombie::BreakingDoorCoroutine(Vector3i pos, EntityRef<LivingCreature> target) {
  const DimensionType dimension = Creature()->Dimension();
  ShowCracks(pos);
  const float length = StateLength("Attack"), blow = (length > 0 ? length : 1) * 1.05f;
  co_await Engine::Seconds(blow);
  // The door is looked up anew before each blow, as it may have changed during the wait.
  for (int i = 0; i < BLOWS && ClosedWoodenDoor(_container, dimension, pos); ++i) {
    Creature()->PlayAnimation(AnimantionType::Attack);
    co_await Engine::Seconds(blow);
  }
  DestroyCracks();
  if (_container.World()->GetBlock(dimension, pos).ItemId() == ItemId::Wooden_door)
    _container.TileEntityManager()->GetTileEntityManager(ItemId::Wooden_door)->DestroyEntity(dimension, pos);
  // Ends the busy state before the next action is chosen.
  _breakingDoor.Stop();
  if (LivingCreature* victim = target.Get())
    Foe::OnEntityPositionUpdated(victim->VoxelPosition(), *victim);
  else
    PlanAction();
}

void Zombie::ShowCracks(Vector3i pos) {
  if (!_container.WorldObjects()) return;
  // If a cursor cannot be made, the remaining places stay empty, which DestroyCracks accepts. The
  // position is a copy and moves up one block for the upper half.
  for (Engine::Ref<CubeCursor>& crack : _cracks) {
    crack = CubeCursor::Make(*_container.WorldObjects(), nullptr);
    if (!crack) return;
    crack->Show(pos, _container.World()->GetBlock(Creature()->Dimension(), pos));
    crack->Dig(true, DOOR_HOLDS, {});
    pos.y += 1;
  }
}

void Zombie::DestroyCracks() {
  for (Engine::Ref<CubeCursor>& crack : _cracks) {
    if (crack) Engine::Destroy(&crack->Object());
    // Emptied so that a repeated call finds nothing left to destroy.
    crack = {};
  }
}

void Zombie::StopBreaking() {
  _breakingDoor.Stop();
  DestroyCracks();
}

}  // namespace Qel::Quarvo
