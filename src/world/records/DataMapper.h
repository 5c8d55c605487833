// Converts the game's own values into the plain records of saves and peers, and back.
#pragma once

#include "engine/base/Vec.h"
#include "items/Item.h"
#include "kitlo/records/ItemData.h"
#include "kitlo/records/NetRecords.h"

namespace Qel::Quarvo {

struct AABBRaycastResult;

namespace DataMapper {

inline Vector3f Convert(Engine::Vec3 v) { return {v.x, v.y, v.z}; }
inline Engine::Vec3 Convert(Vector3f v) { return {v.x, v.y, v.z}; }

// The record of a block. It has neither its extra and content data nor whether it falls.
NetBlockData Convert(const BlockData& block, int64_t tick);
BlockData Convert(const NetBlockData& record);

NetAABBRaycastResult Convert(const AABBRaycastResult& hit);  // without the block that was hit
AABBRaycastResult Convert(const NetAABBRaycastResult& record);

ItemData Convert(const ItemPtr& item);    // none: ItemData::Undefined
ItemPtr Convert(const ItemData& record);  // a new stack; null for no item, and for one that the catalogue lacks

}  // namespace DataMapper
}  // namespace Qel::Quarvo
