#pragma once

#include "entities/EntityMakers.h"

namespace Qel::Quarvo {

std::span<const EntityMaker> Explosives();  // lit TNT, fireballs and rockets

}  // namespace Qel::Quarvo
