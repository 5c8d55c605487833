// The folders of saved building plans. Any thread; two that change the same plan must not do so at once.
//
// Each plan has a folder that bears its id: one's own plans a Guid, those of the catalogue a number. In it lie its file
// and its pictures. What cannot be read stays where it is, and is left out.
#pragma once

#include <filesystem>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "blueprints/model/Blueprint.h"

namespace Qel::Quarvo::BlueprintHelper {

using Path = std::filesystem::path;
using PlanList = std::map<std::string, BlueprintPtr>;  // by the names of their folders

// --- One plan. Null when there is none, with a line in the log when it cannot be read.
BlueprintPtr Read(const Path& file);  // wherever it lies; changes nothing
// From its folder. Those in older forms are written anew, and their folder takes the name of their id.
BlueprintPtr LoadBlueprint(const Path& folder, bool skipSavingToDisk, bool cached);
BlueprintPtr GetLocalBlueprintById(std::string_view id);   // one's own, or the game's
BlueprintPtr GetCachedBlueprintById(std::string_view id);  // fetched for browsing

// --- Lists. Their plans have no blocks, only the number of them: ask for a single one when it is to be built.
PlanList GetBlueprints(bool local);  // one's own, or those that were downloaded
std::map<std::string, Path> GetBlueprintsPathes(bool cached);
// All in that root, brought into the present form; also single files of the oldest builds. `useTemplates`: folders with
// an order in braces before their names, which they lose.
PlanList GetSavedBlueprintsFromFS(bool skipSavingToDisk, bool cached, std::span<const std::string> without = {},
                                  bool useTemplates = false);

// --- Files
// The plan's file, whether it is there or not; a lone one of another name gets this one. Nothing: the folder is
// missing.
std::optional<Path> GetOrCreateBlueprintFilePath(std::string_view name, bool dontCreate, bool caching);
bool BlueprintExists(std::string_view name);
bool ImportLegacyBlueprint(const std::string& name);  // a single file, with its picture, into a folder

// What the online services say of a plan, into the one that lies here.
void ApplyServerChangesFrom(Blueprint& plan, const Blueprint& serverInfo);

}  // namespace Qel::Quarvo::BlueprintHelper
