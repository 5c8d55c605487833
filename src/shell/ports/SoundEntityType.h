// Sounds that an entity makes by itself.
#pragma once

#include <cstdint>

namespace Qel::Quarvo {

enum class SoundEntityType : int32_t { None = 0, BowShoot = 1, Explode = 2, Hurt = 3, Fuse = 4, Tame = 5 };

}  // namespace Qel::Quarvo
