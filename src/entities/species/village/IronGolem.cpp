/*
 * Turns a finished figure of blocks into a golem and decides whom it fights and how liquids affect
 * it. CheckAndSpawn looks for the figure around a new pumpkin, spawns the golem and only then
 * removes the blocks. The local player's id travels in the spawn record to Init, which keeps it so
 * that the targeting methods can spare him.
 */
#include "entities/species/village/IronGolem.h"

#include <array>
#include <optional>

#include "entities/LivingCreature.h"
#include "entities/lifecycle/EntityIds.h"
#include "entities/species/Habits.h"
#include "entities/views/AnimatorUser.h"
#include "input/body/PlayerMob.h"
#include "mechanics/quests/QuestsJournal.h"
#include "native/BlockDatas.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/records/EntityData.h"
#include "world/BlockChangedData.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

using Figure = std::array<Vector3i, 9>;

// The cells of a golem's figure with its head there, if they all hold the right blocks. `across`: along its arms.
std::optional<Figure> TestPatternDir(const IWorld& world, DimensionType dimension, Vector3i head, Vector3i across,
                                     Vector3i down) {
  using enum KitloCore::ItemId;
  // Three rows of three, from the head down: the pumpkin is at index 1, and the corners beside the
  // head and the foot must be air.
  static constexpr KitloCore::ItemId PATTERN[] = {Air, Pumpkin,       Air, Block_of_Iron, Block_of_Iron, Block_of_Iron,
                                                  Air, Block_of_Iron, Air};
  Figure cells;
  for (int i = 0; i < int(cells.size()); ++i) {
    // The column runs from -1 to 1 and the row from 0 to 2. With the head at (10, 64, 10), across
    // (1, 0, 0) and down (0, -1, 0), index 5 gives (11, 63, 10), the end of an arm.
    cells[size_t(i)] = head + across * (i % 3 - 1) + down * (i / 3);
    if (world.GetBlock(dimension, cells[size_t(i)]).ItemId() != PATTERN[i]) return {};
  }
  return cells;
}

}  // namespace

// --- How one is built: upright, upside down or lying.

bool IronGolem::CheckAndSpawn(IServiceLocator& container, DimensionType dimension, Vector3i worldPos, BlockData block) {
  if (block.ItemId() != ItemId::Pumpkin) return false;
  // Two ways upright, two upside down and four lying. The figure is the same on both sides, so the
  // opposite direction of across needs no entry. The first match wins.
  static constexpr Vector3i WAYS[][2] = {{{1, 0, 0}, {0, -1, 0}}, {{0, 0, 1}, {0, -1, 0}}, {{1, 0, 0}, {0, 1, 0}},
                                         {{0, 0, 1}, {0, 1, 0}},  {{1, 0, 0}, {0, 0, 1}},  {{1, 0, 0}, {0, 0, -1}},
                                         {{0, 0, 1}, {1, 0, 0}},  {{0, 0, 1}, {-1, 0, 0}}};
  IWorld& world = *container.World();
  std::optional<Figure> figure;
  for (const auto& [across, down] : WAYS)
    if ((figure = TestPatternDir(world, dimension, worldPos, across, down))) break;
  IEntityLifeCycleSystem* lifeCycle = container.EntityLifeCycleSystem();
  if (!figure || !lifeCycle) return false;

  EntityData golem;
  golem.Id = EntityId::IronGolem;
  golem.Pos = worldPos + Vector3i::Down;
  golem.Dimension = dimension;
  IPlayerController* player = container.Network()->PlayerManager().GetLocalPlayer();
  if (player) golem.StrData = player->PlayerId();
  // A missing chunk or a refused spawn returns before anything is taken, so the builder keeps his
  // blocks.
  Chunk* chunk = world.GetChunk(dimension, golem.Pos);
  if (!chunk || !lifeCycle->SpawnEntity(*chunk, golem, EntitySpawnPolicy::OnlyPeacefulChecks,
                                        EntitySpawnRules::CheckEntityCap | EntitySpawnRules::SendToServer))
    return false;
  if (player && player->QuestsJournal()) player->QuestsJournal()->ProcessSpawnEntity(EntityId::IronGolem);
  // The air cells of the figure are left out, and the rest are cleared in one change.
  BlockChangedData taken;
  for (const Vector3i cell : *figure)
    if (world.GetBlock(dimension, cell).ItemId() != ItemId::Air)
      taken.Add({world.GetBlockDataPosition(dimension, cell), BlockDatas::AirBlock});
  world.Apply(taken);
  return true;
}

// --- What it does

void IronGolem::Init(Chunk* chunk, const EntityData& data, bool loaded) {
  // Kept apart from OwnerId, so that the golem spares this player without belonging to him.
  _createdByPlayer = data.StrData;
  Creature()->OwnerId.clear();  // nobody's pet
  CreatureBrains::Init(chunk, data, loaded);
}

bool IronGolem::WillAttack(LivingCreature& who) {
  const EntityId id = who.Id();
  // These are refused before the test for hostile mobs, which would otherwise decide about them. A
  // hostile mob is attacked without being an enemy first; others must be one, and a wolf must also
  // have an owner.
  if (id == EntityId::Creeper || id == EntityId::IronGolem || id == EntityId::Ghast) return false;
  const bool isEnemy = Creature()->IsEnemy(who);
  if (id == EntityId::Wolf) return who.HasOwner() && isEnemy;
  if (SpawnManagerExtentions::IsHostileMob(id)) return true;
  const auto* player = dynamic_cast<PlayerMob*>(&who);
  return isEnemy && !(player && player->PlayerController().PlayerId() == _createdByPlayer);
}

bool IronGolem::WillHitBack(IPlayerController* player) {
  // A null player gives false, so this answers only to players with a body, and not while the
  // golem is in liquid.
  return player && player->PlayerMob() && !Creature()->InLiquid() && player->PlayerId() != _createdByPlayer &&
         Creature()->IsEnemy(*player->PlayerMob());
}

void IronGolem::Attack(LivingCreature& target) {
  Habits::Strike(*this, target, DamageType::IronGolem);
  CreatureBrains::Attack(target);
}

bool IronGolem::ProduceImpact(float damage, Engine::Vec3 direction, const std::shared_ptr<Item>& item, DamageType type,
                              Entity* who) {
  // False is returned before the common handling, so falls do nothing to it, nor does suffocation
  // in liquid.
  if (type == DamageType::Falling || (type == DamageType::Suffocation && Creature()->InLiquid())) return false;
  return CreatureBrains::ProduceImpact(damage, direction, item, type, who);
}

bool IronGolem::CheckChunkForPath(const Chunk& chunk, bool need) { return need || chunk.HasVillage() > 0; }

// The kind of hazard makes no difference: once in liquid, it does not flee.
bool IronGolem::NeedGoFromHazard(HazardKind) { return !Creature()->InLiquid(); }

void IronGolem::PlayAnimationCore(AnimantionType type) {
  constexpr float SLOWED_BY_WATER = 0.5f;
  // Speed is set at each call, so it returns to 1 on dry ground. The death animation keeps full
  // speed even in liquid.
  if (const auto animator = Creature()->AnimatorUser().Get())
    animator->Speed = Creature()->InLiquid() && type != AnimantionType::Dead ? SLOWED_BY_WATER : 1;
}

}  // namespace Qel::Quarvo
