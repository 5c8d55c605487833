// Reads and lists the folders of saved building plans. Any thread, but two threads must not change the same plan at
// once.
//
// The name of a plan's folder is its id: a Guid for the player's own plans, a number for those of the catalogue. The
// folder holds the plan's file and its pictures. Files that cannot be read are left out, and stay on disk.
#pragma once

#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "blueprints/model/Blueprint.h"

namespace Qel::Quarvo::BlueprintHelper {

using Path = std::filesystem::path;
using PlanList = std::map<std::string, BlueprintPtr>;  // by the names of the plans' folders

// --- One plan. Null when there is none. A plan that cannot be read is null, too, with a line in the log.
BlueprintPtr Read(const Path& file);  // any file; changes nothing on disk
// Loads the plan of a folder. Old formats are written anew, and the folder is renamed to the plan's id.
BlueprintPtr LoadBlueprint(const Path& folder, bool skipSavingToDisk, bool cached);
BlueprintPtr GetLocalBlueprintById(std::string_view id);      // a plan of the player, or one of the game
BlueprintPtr GetLocalBlueprintByName(std::string_view name);  // of the player. Reads all plans: only for workers
BlueprintPtr GetCachedBlueprintById(std::string_view id);     // a plan that was downloaded for browsing

// --- Lists of plans. They have no blocks, only the number of them: load a single plan before it is built.
PlanList GetBlueprints(bool local);  // true: the player's own; false: downloaded ones
std::map<std::string, Path> GetBlueprintsPathes(bool cached);
// Lists the plans in folders and writes them in the present format, also single files of the oldest versions.
// `onlyNames`: what is left out. `useTemplates`: an order in braces before the names of folders sorts them.
PlanList GetSavedBlueprintsFromFS(bool skipSavingToDisk, bool cached, std::vector<std::string> onlyNames = {},
                                  bool useTemplates = false);

// --- Files
// Returns the path of a plan's file, and makes the folder unless `dontCreate`. If the folder only has a file of another
// name, that one is renamed. None: the folder does not exist.
std::optional<Path> GetOrCreateBlueprintFilePath(std::string_view name, bool dontCreate, bool caching);
std::optional<Path> GetOrCreateBlueprintFilePath(const Path& file, bool dontCreate);  // `file`: as it should be named
bool BlueprintExists(std::string_view name);
bool ImportLegacyBlueprint(const std::string& name);  // moves a single file and its picture into a folder

// Copies what the online services say of a plan into the saved plan.
Blueprint& ApplyServerChangesFrom(Blueprint& plan, const Blueprint& serverInfo);

}  // namespace Qel::Quarvo::BlueprintHelper
