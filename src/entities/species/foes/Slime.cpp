/*
 * Makes a slime whose size of 1, 2 or 4 governs its settings, scale, blow and death. SettingsId
 * must choose the size before Init writes it into AdditionalData, where SlimeGo reads it for the
 * scale. A dying slime above size 1 passes half its size to its children by the same data, so the
 * splitting ends at size 1, which drops slimeballs instead.
 */
#include "entities/species/foes/Slime.h"

#include "blocks/Loot.h"
#include "core/RandomManager.h"
#include "entities/ai/actions/ChaseAndAttackCreatureAction.h"
#include "entities/species/Habits.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/records/EntityData.h"

namespace Qel::Quarvo {

namespace {

constexpr float SCALE = 0.51f;  // of the model, for size 1
constexpr FoeKind SLIME{.Id = EntityId::Slime, .Blow = DamageType::Slime, .AttacksGolems = true};

}  // namespace

Slime::Slime(IServiceLocator& container) : Foe(container, SLIME) {}

EntityId Slime::SettingsId(const EntityData& data) {
  _size = data.AdditionalData.empty() ? 0 : data.AdditionalData[0];
  // Missing or odd data, such as a 3, is replaced by a random power of two: 1, 2 or 4.
  if (_size != 1 && _size != 2 && _size != 4) _size = 1 << Core::RandomManager::Next(3);
  return _size == 4 ? EntityId::SlimeBig : _size == 2 ? EntityId::Slime : EntityId::SlimeTiny;
}

void Slime::Init(Chunk* chunk, const EntityData& data, bool loaded) {
  // Written before the base Init, so that whatever runs in there already finds the size.
  Creature()->AdditionalData = {_size};
  Foe::Init(chunk, data, loaded);
}

void SlimeGo::SetEntity(Quarvo::Entity* entity) {
  EntityGo::SetEntity(entity);
  // Size 1 is drawn at 0.51, size 4 at 2.04.
  if (entity && !entity->AdditionalData.empty()) SetScale(float(entity->AdditionalData[0]) * SCALE);
}

void Slime::Attack(LivingCreature& target) {
  CreatureBrains::Attack(target);
  // Sizes 2 and 4 pass their size along with the strike; size 1 passes 0.
  Habits::Strike(*this, target, DamageType::Slime, _size > 1 ? float(_size) : 0);
}

// It keeps pressing against whom it attacks.
void Slime::UpdateCreature() {
  Foe::UpdateCreature();
  const auto* chase = Active<ChaseAndAttackCreatureAction>();
  // The target is tested too, since a chase may have none at this moment.
  if (chase && chase->CreatureState() == ChaseAndAttackCreatureAction::State::Attack && chase->Target())
    Creature()->MoveOnTarget(chase->Target()->Position(), true, false, 1);
}

void Slime::DoDeathDrop(bool isBurning) {
  if (_size > 1 && Creature()->Chunk() && _container.EntityLifeCycleSystem()) {
    EntityData child;
    child.Id = Creature()->Id();
    child.Pos = Creature()->VoxelPosition();
    child.Dimension = Creature()->Dimension();
    // 4 gives 2 and 2 gives 1, both sizes that SettingsId accepts, so a child keeps its size and
    // is not given a random one.
    child.AdditionalData = {_size / 2};
    for (int count = Core::RandomManager::Next(2, 5); count > 0; --count)
      _container.EntityLifeCycleSystem()->SpawnEntity(
          *Creature()->Chunk(), child, EntitySpawnPolicy::OnlySpawnDisableChecks,
          EntitySpawnRules::CheckEntityCap | EntitySpawnRules::SendToServer);
  } else if (_size == 1 && _container.DropManager()) {
    const LootData loot{{.Id = ItemId::Slimeball, .MinCount = 0, .MaxCount = 2}};
    _container.DropManager()->DropItemEquiped(Creature()->Dimension(), Creature()->VoxelPosition(), loot);
  }
  // Runs for every size, after the children or slimeballs.
  Foe::DoDeathDrop(isBurning);
}

}  // namespace Qel::Quarvo
