// The creatures in the spawners that come with the land.
#pragma once

#include "kitlo/enums/EntityId.h"
#include "kitlo/enums/LootTableList.h"

namespace Qel::Quarvo {

class IServiceLocator;

namespace MonsterSpawnerGenerator {

EntityId GetEntity(SpawnTableList spawnTableList, const IServiceLocator& container);  // NotSet: there is none

}  // namespace MonsterSpawnerGenerator
}  // namespace Qel::Quarvo
