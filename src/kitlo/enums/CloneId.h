// The edition a build or a text belongs to, one bit each. This build is Ulbran.
#pragma once

#include "kitlo/enums/Enum.h"

namespace Qel::KitloCore {

QEL_ENUM(CloneId, uint32_t, Undefined = 0, Sorvel = 1, Tamrik = 2, Gundar = 4, Pexon = 8, Halvind = 16, Murrow = 32,
         Olvect = 64, Kandrel = 128, Wessin = 256, Ulbran = 512, SorvelAr = 1024, All = 4294967295)
QEL_ENUM_FLAGS(CloneId)

}  // namespace Qel::KitloCore
