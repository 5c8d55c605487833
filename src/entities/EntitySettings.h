// What all entities of a kind have in common, from its settings file. Read once, with the program. Main thread.
#pragma once

#include "engine/base/Geometry.h"
#include "entities/CreatureInfo.h"
#include "kitlo/enums/EntityId.h"

namespace Qel::Quarvo::EntitySettings {

void LoadEntities();
// A kind without a file has those of a person, and a line in the log.
const CreatureInfo& GetInfo(KitloCore::EntityId id);

inline Engine::Vec3 ToVec3(Vector3f v) { return {v.x, v.y, v.z}; }
inline Engine::Bounds BoundBoxOf(const EntityInfo& info) {
  return Engine::Bounds::Around(ToVec3(info.BoxCenter), ToVec3(info.BoxExtents) * 2.0f);
}

}  // namespace Qel::Quarvo::EntitySettings
