// Which creatures come by themselves: content/data/spawns.tsv, whose head explains it, made into the file that the game
// reads.
#pragma once

#include <filesystem>

#include "entities/lifecycle/EntityLifeCycleSystemConfig.h"

namespace Qel::Quarvo {

class AssetTarget;

// std::runtime_error names the line, or the kinds that stand in none.
EntityLifeCycleSystemCloneConfigDTO ReadSpawnTable(const std::filesystem::path& content);
void WriteSpawnTable(const EntityLifeCycleSystemCloneConfigDTO& table, AssetTarget& assets);

}  // namespace Qel::Quarvo
