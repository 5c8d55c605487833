// What this build is. Several editions of the game share its code; names of assets begin with that of the edition.
#pragma once

#include <string>

#include "kitlo/enums/Enum.h"

namespace Qel::Quarvo {

QEL_ENUM(CloneKind, int32_t, Gundar = 0, Sorvel = 1, Tamrik = 2, Murrow = 3, Olvect = 4, Kandrel = 5, Wessin = 6,
         Ulbran = 7)

namespace Clones {
inline constexpr CloneKind Clone = CloneKind::Ulbran;
inline constexpr CloneKind MobVariants[] = {CloneKind::Ulbran};  // whose models creatures are drawn with
inline constexpr bool IsRelease = true;
}  // namespace Clones

namespace BuildSettings {
inline constexpr std::string_view BuildVersion = "0.1.0", BuildNamber = "1";
std::string FormattedVersion();  // for the player to tell when he asks for help
}  // namespace BuildSettings

}  // namespace Qel::Quarvo
