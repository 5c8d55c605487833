// Limits the furniture in each part of the land, because its models have many vertices. Main thread.
#pragma once

#include <cstdint>

#include "kitlo/enums/DimensionType.h"
#include "world/BlockDataPosition.h"

namespace Qel::Quarvo {

class IWorld;

namespace FurnitureHelper {

int VerticesOf(uint8_t id);  // of the furniture with this id

// Whether there is room for more furniture. `verticesCountCorrection`: vertices of pieces that are not drawn yet.
bool CanBuildFurniture(const BlockDataPosition& place, int verticesCountCorrection);
bool CanBuildFurniture(const IWorld& world, DimensionType dimension, Vector3i worldPos);

}  // namespace FurnitureHelper
}  // namespace Qel::Quarvo
