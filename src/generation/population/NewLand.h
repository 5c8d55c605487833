// Fresh land as a column for the world. Any thread.
#pragma once

#include "kitlo/math/Chunk2i.h"

namespace Qel::Native {
class Terrain;
}

namespace Qel::Quarvo {

struct NewColumn;

NewColumn MakeNewLand(const Native::Terrain& land, const Chunk2i& corner);

}  // namespace Qel::Quarvo
