// Lakes in caverns of their own, deep under the land.
#pragma once

#include "native/terrain/Shape.h"

namespace Qel::Native {

void MakePool(uint32_t seed, LakeOptions lakes, int x, int z, Shape& out);

}  // namespace Qel::Native
