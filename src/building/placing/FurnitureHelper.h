// Where furniture can be placed: its models have many vertices, so each part of the land holds a limited number of
// pieces. Main thread.
#pragma once

#include <cstdint>

#include "kitlo/enums/DimensionType.h"
#include "world/BlockDataPosition.h"

namespace Qel::Quarvo {

class IServiceLocator;
class IWorld;

namespace FurnitureHelper {

// False for a stack whose model was deleted. Its pieces would be unseen, and turn into the next model with this id.
bool HasModel(const IServiceLocator& container, uint8_t id);
int VerticesOf(uint8_t id);  // of the furniture with this id

// Whether there is room for more furniture. `verticesCountCorrection`: vertices of pieces that are not drawn yet.
bool CanBuildFurniture(const BlockDataPosition& place, int verticesCountCorrection);
bool CanBuildFurniture(const IWorld& world, DimensionType dimension, Vector3i worldPos);

}  // namespace FurnitureHelper
}  // namespace Qel::Quarvo
