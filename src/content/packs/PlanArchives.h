// The archives of all building plans of the catalogue, one for each version of the game, which moderators make and
// players fetch in one piece (content/catalogues/PlansArchive.h). Any thread.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "shell/records/SharedContent.h"

namespace Qel::Quarvo::PlanArchives {

int CompareVersions(std::string_view a, std::string_view b);  // below 0: a is older; "1.2" is older than "1.2.0"

// Packs the folders of the plans, which are named by their ids, into one archive below `target` for each version. Each
// has the plans of its own version and of older ones. Throws when a plan is missing.
void Build(const std::filesystem::path& source, const std::filesystem::path& target,
           const std::vector<SharedBlueprintModerationInfoViewModel>& plans);

}  // namespace Qel::Quarvo::PlanArchives
