// How each kind of entity moves, how big and how strong it is: content/data/entities.tsv, whose head explains it, made
// into a file for each kind.
#pragma once

#include <filesystem>
#include <map>

#include "entities/CreatureInfo.h"
#include "kitlo/enums/EntityId.h"

namespace Qel::Quarvo {

class AssetTarget;

using EntitySettings = std::map<KitloCore::EntityId, CreatureInfo>;

EntitySettings ReadEntitySettings(const std::filesystem::path& content);  // std::runtime_error names the line
void WriteEntitySettings(const EntitySettings& settings, AssetTarget& assets);

}  // namespace Qel::Quarvo
