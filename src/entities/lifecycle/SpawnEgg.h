// Eggs from which any creature hatches: the variant of the item tells which. Main thread.
#pragma once

#include "kitlo/enums/DimensionType.h"
#include "kitlo/enums/Direction.h"
#include "kitlo/enums/EntityId.h"
#include "kitlo/math/Vector3i.h"
#include "shell/ports/SpawnResult.h"

namespace Qel::Quarvo {

class IServiceLocator;

namespace SpawnEgg {

inline constexpr uint8_t NO_EGG = 255;

EntityId GetEntityId(uint8_t decorId);  // std::invalid_argument: no such egg. Villagers get some profession.
uint8_t GetDecorId(EntityId id);        // NO_EGG: none hatches it
constexpr bool IsDecorAllowed(uint8_t decor) { return decor < 30; }  // no catalogue shows eggs of the seasons

// When a creature has come, the egg is used up. `normal`: of the face that it is set against.
SpawnResult EggSpawn(uint8_t decorId, DimensionType dimension, Vector3i worldPosition, KitloCore::Direction direction,
                     Vector3i normal, IServiceLocator& container);

// What becomes of an egg that a player throws: seldom a chick, and very seldom four.
void HatchChickens(DimensionType dimension, Vector3i worldPosition, IServiceLocator& container);

}  // namespace SpawnEgg
}  // namespace Qel::Quarvo
