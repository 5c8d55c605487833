// Furniture is drawn in great detail: how much of it one part of the land may hold. Main thread.
#pragma once

#include <cstdint>

#include "kitlo/enums/DimensionType.h"
#include "world/BlockDataPosition.h"

namespace Qel::Quarvo {

class IWorld;

namespace FurnitureHelper {

int VerticesOf(uint8_t id);  // that a piece of this model adds, for those that are planned

// Whether the mesh there has room for more. `verticesCountCorrection`: of pieces that will be built before it is drawn.
bool CanBuildFurniture(const BlockDataPosition& place, int verticesCountCorrection);
bool CanBuildFurniture(const IWorld& world, DimensionType dimension, Vector3i worldPos);

}  // namespace FurnitureHelper
}  // namespace Qel::Quarvo
