/*
 * Picks a random creature for a spawner: the Nether table asks for that dimension, every other
 * table for the upper one, and without a creature system the answer is NotSet.
 */
#include "generation/population/MonsterSpawnerGenerator.h"

#include "shell/IServiceLocator.h"
#include "shell/ports/IEntityLifeCycleSystem.h"

namespace Qel::Quarvo {

EntityId MonsterSpawnerGenerator::GetEntity(SpawnTableList spawnTableList, const IServiceLocator& container) {
  const IEntityLifeCycleSystem* creatures = container.EntityLifeCycleSystem();
  const DimensionType dimension =
      spawnTableList == SpawnTableList::Nether ? DimensionType::Nether : DimensionType::Upper;
  return creatures ? creatures->GetRandomEntityForMonsterSpawner(dimension) : EntityId::NotSet;
}

}  // namespace Qel::Quarvo
