// The creatures and players who stand where a moving block goes. Main thread.
#pragma once

#include <vector>

#include "kitlo/enums/DimensionType.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class Entity;
class IServiceLocator;

// The creatures and players whose bodies touch that cell.
std::vector<Entity*> GetInTheWay(const IServiceLocator& container, DimensionType dimension, Vector3i cell);

}  // namespace Qel::Quarvo
