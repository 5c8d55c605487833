/*
 * Takes the stored name from the record and lets PathHelper reduce it to the shown one.
 */
#include "persistence/worlds/PureWorldNameHelper.h"

#include "helpers/paths/PathHelper.h"
#include "shell/records/WorldData.h"

namespace Qel::Quarvo::PureWorldNameHelper {

std::string GetPureWorldName(const WorldData& worldData) { return PathHelper::GetPureName(worldData.WorldName); }

}  // namespace Qel::Quarvo::PureWorldNameHelper
