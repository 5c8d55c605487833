// What a team has to defend: eggs and beds in the colours of the teams, as models of furniture.
#pragma once

#include <filesystem>

#include "kitlo/enums/WorldTypes.h"

namespace Qel::Quarvo {

// Writes the models of eggs or beds into the folder of a map, for the blocks that AddEggs puts there. Throws
// std::runtime_error.
void WriteTeamPieces(KitloCore::MultiplayerType type, const std::filesystem::path& map);

}  // namespace Qel::Quarvo
