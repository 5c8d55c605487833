/*
 * Finds, loads and lists building plans on disk, and brings their folders into the present form on
 * the way. The searches and lists hand a folder to LoadBlueprint, which turns the exceptions of
 * the inner Load into a log line and null, so one damaged plan does not end a list. Load reads
 * through BlueprintSerializationExtentions and checks that id and folder belong together. Unless
 * saving is skipped, it then writes the new file, deletes old ones and renames the folder, in that
 * order.
 */
#include "blueprints/files/BlueprintHelper.h"

#include <algorithm>
#include <regex>
#include <utility>

#include "blueprints/files/BlueprintSerializationExtentions.h"
#include "blueprints/files/GamePlans.h"
#include "core/DebugQel.h"
#include "engine/base/Numbers.h"
#include "engine/base/Words.h"
#include "engine/platform/Files.h"
#include "helpers/paths/PathHelper.h"
#include "kitlo/Guid.h"

namespace Qel::Quarvo::BlueprintHelper {

namespace {

namespace fs = std::filesystem;
namespace Files = Engine::Files;
using PathHelper::BlueprintExtension;
using PathHelper::LegacyBlueprintExtension;

// Only the exact spelling that ToString gives will do, because the text names a folder: another
// spelling of the same Guid would be a second name for one plan.
bool IsGuid(const std::string& text) {
  KitloCore::Guid guid;
  return KitloCore::Guid::TryParse(text, guid) && guid != KitloCore::Guid::Empty && guid.ToString() == text;
}
// The number is turned back into text and compared, so 12 passes and 012 does not.
bool IsNumber(std::string_view text) {
  const auto number = Engine::ReadNumber<int64_t>(text);
  return number && std::to_string(*number) == text;
}

Path FileOf(const Path& folder, std::string_view extension) {
  return folder / (PathHelper::GetPureName(folder.filename().string()) + std::string(extension));
}

// Gives a plan without a name that of its file or folder, and takes folders off its name.
void CorrectName(Blueprint& plan, const std::string& place) {
  std::string name = plan.Name().empty() ? PathHelper::GetPureName(place) : plan.Name();
  // Slashes at the end go first, or the next line would leave nothing: Houses/Tower/ becomes
  // Houses/Tower and then Tower.
  if (const size_t end = name.find_last_not_of("/\\"); end != name.npos) name.resize(end + 1);
  if (const size_t slash = name.find_last_of("/\\"); slash != name.npos) name.erase(0, slash + 1);
  plan.SetName(std::move(name));
}

// Loads the plan of a folder. The id in its file must belong to this folder, so that a file never changes the folder of
// another plan.
BlueprintPtr Load(const Path& folder, bool skipSavingToDisk, bool cached) {
  if (!Files::Exists(folder)) throw BlueprintSerializeException("Blueprint doesn't exist.");
  const std::string name = folder.filename().string();
  const auto plan = std::make_shared<Blueprint>();
  const BpDeserializationResult result = BlueprintSerializationExtentions::Deserialize(*plan, folder, false, cached);
  if (!result.Success) return nullptr;
  CorrectName(*plan, name);
  // A file without an id takes it from its folder, but a folder name such as House gives a new
  // Guid.
  if (plan->LocalId.empty()) plan->LocalId = IsGuid(name) ? name : KitloCore::Guid::NewGuid().ToString();
  const std::string& id = plan->Uid();
  if (!IsGuid(id) && !IsNumber(id)) throw BlueprintSerializeException("No plan can have the id '" + id + "'");
  const Path own = PathHelper::BlueprintPath(id, cached);
  const bool hasOwnFolder = id == name;
  // A folder name that is itself an id must match the file: folder 7 with a plan of id 12 is
  // refused. A folder House with that plan is accepted, but only while there is no folder 12.
  if (!hasOwnFolder && (IsGuid(name) || IsNumber(name) || Files::Exists(own)))
    throw BlueprintSerializeException("It bears the id of another plan, " + id);
  if (skipSavingToDisk) return plan;
  const Path present = folder / (id + std::string(BlueprintExtension));
  SharedWorldSortType& list = plan->SharedInfo.SharingType;  // the player's own plans are in no list of the catalogue
  // The exchange runs only for the player's own plans. It clears the list and tells whether there
  // was anything to clear, so that the file is then written again.
  const bool isMislaid = plan->IsUser() && std::exchange(list, SharedWorldSortType::None) != SharedWorldSortType::None;
  if (result.Legacy || isMislaid || !Files::Exists(present)) {
    // If writing fails, the steps below are left out: old files are deleted only once the new one
    // is there.
    if (!BlueprintSerializationExtentions::SerializeInternal(*plan, present).Success) return plan;
  }
  for (const std::string_view extension : {BlueprintExtension, LegacyBlueprintExtension})
    if (const Path old = FileOf(folder, extension); old != present && Files::Exists(old)) Files::DeleteTree(old);
  // Comes last, because the paths used above lead into the folder under its former name.
  if (!hasOwnFolder) Files::Move(folder, own);
  return plan;
}

// Works on a copy, and counts the blocks in the whole plan before Items is emptied. Null passes
// through, so a failed load can be handed straight in.
BlueprintPtr WithoutBlocks(const BlueprintPtr& whole) {
  if (!whole) return nullptr;
  auto plan = std::make_shared<Blueprint>(*whole);
  plan->CachedBlocksCount = whole->GetSolidBlocksCount();
  plan->Items = {};
  return plan;
}

// The number in braces before the name of a folder, such as {3}House or {3%7}House; else 0.
int OrderOf(const std::string& name) {
  return name.starts_with('{') ? Engine::ReadNumber<int>(name.substr(1, name.find('}') - 1)).value_or(0) : 0;
}
// Two names with numbers in braces compare by number, so {2}A stands before {10}B, which the order
// of text would reverse.
bool IsBefore(const Path& a, const Path& b) {
  const std::string first = a.filename().string(), second = b.filename().string();
  const auto isTemplate = [](const std::string& name) { return name.starts_with('{') && name.find('}') > 1; };
  if (!isTemplate(first) || !isTemplate(second)) return a < b;
  return OrderOf(first) < OrderOf(second);
}

}  // namespace

// --- One plan

BlueprintPtr Read(const Path& file) try {
  const auto plan = std::make_shared<Blueprint>();
  if (!BlueprintSerializationExtentions::Deserialize(*plan, file, false, false).Success) return nullptr;
  CorrectName(*plan, file.stem().string());
  return plan;
} catch (const std::exception& failure) {
  Core::DebugQel::LogError("The building plan " + file.string() + " cannot be read: " + failure.what());
  return nullptr;
}

BlueprintPtr LoadBlueprint(const Path& folder, bool skipSavingToDisk, bool cached) try {
  return Load(folder, skipSavingToDisk, cached);
} catch (const std::exception& failure) {
  Core::DebugQel::LogError("The building plan in " + folder.string() + " is left out: " + failure.what());
  return nullptr;
}

BlueprintPtr GetLocalBlueprintById(std::string_view id) {
  if (const BlueprintPtr ofGame = GamePlans::Find(id)) return ofGame;
  // An id that is no Guid leaves the path empty, so text such as ../x never becomes part of it.
  const Path folder = IsGuid(std::string(id)) ? PathHelper::BlueprintPath(id) : Path();
  return Files::Exists(folder) ? LoadBlueprint(folder, false, false) : nullptr;
}

BlueprintPtr GetLocalBlueprintByName(std::string_view name) {
  for (const auto& [id, folder] : GetBlueprintsPathes(false)) {
    // Loads without saving, so a search rewrites no plan and renames no folder. Of several plans
    // with this name, the one whose folder name sorts first is returned.
    const BlueprintPtr plan = IsGuid(id) ? LoadBlueprint(folder, true, false) : nullptr;
    if (plan && plan->Name() == name) return plan;
  }
  return nullptr;
}

BlueprintPtr GetCachedBlueprintById(std::string_view id) {
  const Path folder = IsNumber(id) ? PathHelper::BlueprintPath(id, true) : Path();
  return Files::Exists(folder) ? LoadBlueprint(folder, false, true) : nullptr;
}

// --- Lists

PlanList GetBlueprints(bool local) {
  PlanList plans;
  for (const auto& [name, folder] : GetBlueprintsPathes(false)) {
    if (local ? !IsGuid(name) : !IsNumber(name)) continue;
    if (const BlueprintPtr plan = WithoutBlocks(LoadBlueprint(folder, false, false))) plans[name] = plan;
  }
  return plans;
}

std::map<std::string, Path> GetBlueprintsPathes(bool cached) {
  return PathHelper::GetPathes(PathHelper::BlueprintsSavePath(cached));
}

PlanList GetSavedBlueprintsFromFS(bool skipSavingToDisk, bool cached, std::vector<std::string> onlyNames,
                                  bool useTemplates) {
  const Path root = PathHelper::BlueprintsSavePath(cached);
  Files::CreateFolder(root);
  // Collected before anything is loaded, because importing and loading move files and rename
  // folders under `root`.
  std::vector<Path> entries;
  for (const std::string& name : Files::List(root)) {
    const bool isFile = !fs::is_directory(root / name);
    if (isFile ? name.ends_with(LegacyBlueprintExtension) : useTemplates || !Files::List(root / name, "*.bp*").empty())
      entries.push_back(root / name);
  }
  if (useTemplates) std::ranges::stable_sort(entries, IsBefore);

  PlanList plans;
  for (Path entry : entries) {
    const bool isFolder = fs::is_directory(entry);
    std::string name = isFolder ? entry.filename().string() : entry.stem().string();
    const auto known = std::ranges::find_if(
        onlyNames, [&](const std::string& other) { return Engine::IsSameIgnoringCase(name, other); });
    if (known != onlyNames.end()) {  // skips the listed names, each once
      onlyNames.erase(known);
      continue;
    }
    if (name.starts_with('_') || Engine::IsSameIgnoringCase(name, "al")) continue;
    if (!isFolder) {
      if (skipSavingToDisk || cached || !ImportLegacyBlueprint(name)) continue;
      entry = root / name;
    } else if (name = std::regex_replace(name, std::regex("\\{.+?\\}"), ""); entry.filename() != name) {
      // Each pair of braces was taken off by itself: {3}House becomes House, and {1}A{2}B becomes
      // AB. The folder is moved only if the remaining name is plain and not yet in use; else it is
      // left out and keeps its name.
      if (!PathHelper::IsPlainName(name) || Files::Exists(root / name) || !Files::Move(entry, root / name)) continue;
      entry = root / name;
    }
    // Loading may just have renamed the folder to its id, so the key comes from the plan and not
    // from `entry`.
    if (const BlueprintPtr plan = WithoutBlocks(LoadBlueprint(entry, skipSavingToDisk, cached)))
      plans[plan->Uid()] = plan;
  }
  return plans;
}

// --- Files

std::optional<Path> GetOrCreateBlueprintFilePath(std::string_view name, bool dontCreate, bool caching) {
  // Does not test the name: callers must check it with PathHelper::IsPlainName first.
  return GetOrCreateBlueprintFilePath(FileOf(PathHelper::BlueprintPath(name, caching), BlueprintExtension), dontCreate);
}

std::optional<Path> GetOrCreateBlueprintFilePath(const Path& file, bool dontCreate) {
  const Path folder = file.parent_path();
  if (!Files::Exists(folder)) {
    if (dontCreate || !Files::CreateFolder(folder)) return {};
  } else if (!Files::Exists(file)) {
    // The first file with the same extension gets the wanted name, also with `dontCreate`. The
    // result of the move is not used, so a returned path does not promise a file: Deserialize and
    // ImportLegacyBlueprint test for it.
    const std::vector<std::string> others = Files::List(folder, "*" + file.extension().string());
    if (!others.empty()) Files::Move(folder / others.front(), file);
  }
  return file;
}

bool BlueprintExists(std::string_view name) {
  return PathHelper::IsPlainName(name) && GetOrCreateBlueprintFilePath(name, true, false).has_value();
}

bool ImportLegacyBlueprint(const std::string& name) {
  const Path old = PathHelper::BlueprintFilePath(name + std::string(LegacyBlueprintExtension), {});
  if (!PathHelper::IsPlainName(name) || !Files::Exists(old)) return false;
  const auto file = GetOrCreateBlueprintFilePath(name, false, false);
  // A plan that is already there is not overwritten. The file gets the present extension but keeps
  // its old contents; Deserialize tries the oldest format when the present one fails.
  if (!file || Files::Exists(*file) || !Files::Move(old, *file)) return false;
  const Path picture = old.string() + ".png",
             place = PathHelper::BlueprintExtraFilePath("icon_big.png", name, PathHelper::PathType::Screenshot);
  if (Files::Exists(picture) && Files::CreateFolder(place.parent_path())) Files::Move(picture, place);
  return true;
}

Blueprint& ApplyServerChangesFrom(Blueprint& plan, const Blueprint& serverInfo) {
  plan.SetName(serverInfo.Name());
  plan.IconDigest = serverInfo.IconDigest;
  plan.CachedBlocksCount = serverInfo.CachedBlocksCount;
  plan.IsBought = serverInfo.IsBought;
  plan.SharedInfo = ClientSharedBlueprintInfo(serverInfo.SharedInfo);
  // Has to follow the line above, which replaces the whole SharedInfo.
  plan.SharedInfo.IsDownloaded = serverInfo.SharedInfo.IsDownloaded;
  return plan;
}

}  // namespace Qel::Quarvo::BlueprintHelper
