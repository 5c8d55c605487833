// What all entities of a kind have in common, from its settings file. Read once, with the program. Main thread.
#pragma once

#include "engine/base/Geometry.h"
#include "entities/CreatureInfo.h"
#include "helpers/values/Conversions.h"
#include "kitlo/enums/EntityId.h"

namespace Qel::Quarvo::EntitySettings {

void LoadEntities();
void UnloadEntities();  // no reference to any of them is good after that
// The settings of a kind. One without a settings file has those of a person, and a line in the log.
const CreatureInfo& GetInfo(KitloCore::EntityId id);

inline Engine::Bounds BoundBoxOf(const EntityInfo& info) {
  return Engine::Bounds::Around(ToV3(info.BoxCenter), ToV3(info.BoxExtents) * 2.0f);
}

}  // namespace Qel::Quarvo::EntitySettings
