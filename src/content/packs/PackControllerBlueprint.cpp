/*
 * Packs a building plan either into the "pak" folder inside its own folder or, when found by its
 * id, into the export folder of a request. Both ways go through PackTo, which loads the saved
 * plan, packs its files, and then completes the description with the plan's name and block count.
 * For the editor, the saved plan is rewritten afterwards, so the mark does not get into the files
 * just packed.
 */
#include "content/packs/PackControllerBlueprint.h"

#include "blueprints/files/BlueprintHelper.h"
#include "blueprints/files/BlueprintSerializationExtentions.h"

namespace Qel::Quarvo {

namespace {

constexpr const char* PACKED_PLAN = "4";

}  // namespace

// Pack saves the marked plan under the same pure name of the uid, so both must derive it alike.
std::filesystem::path PackControllerBlueprint::GetDataDirectoryPath(const Blueprint& data, bool caching) const {
  return PathHelper::BlueprintPath(PathHelper::GetPureName(data.Uid()), caching);
}

InfoData PackControllerBlueprint::Pack(const Blueprint& data, bool forEditor, bool caching) {
  const InfoData info = PackTo(data, caching, GetPakDirectoryPath(data, caching));
  if (!forEditor) return info;
  const BlueprintPtr saved = BlueprintHelper::LoadBlueprint(GetDataDirectoryPath(data, caching), true, caching);
  // A copy takes the mark, so the object that LoadBlueprint returned stays unchanged.
  Blueprint marked = *saved;
  marked.SharedInfo = {};
  marked.SharedInfo.UniqeId = PACKED_PLAN;
  BlueprintSerializationExtentions::Serialize(marked, PathHelper::GetPureName(data.Uid()), caching);
  return info;
}

InfoData PackControllerBlueprint::PackTo(const Blueprint& data, bool caching, const Path& target) {
  // Loaded before PackInternal empties the target: when the plan is missing, an earlier pack there
  // survives.
  const BlueprintPtr saved = BlueprintHelper::LoadBlueprint(GetDataDirectoryPath(data, caching), true, caching);
  if (!saved) throw FailedOperationException("There is no building plan " + data.Uid());
  InfoData info = PackInternal(data, caching, target);
  info.WorldName = PathHelper::GetPureName(saved->Name());
  info.BlocksCount = saved->GetSolidBlocksCount();
  info.PregenId = PACKED_PLAN;
  PackHelper::WriteInfo(target, info);
  return info;
}

InfoData PackControllerBlueprint::PackBlueprint(const std::string& requestId, const std::string& localBlueprintId) {
  const BlueprintPtr plan = BlueprintHelper::GetLocalBlueprintById(localBlueprintId);
  if (!plan) throw FailedOperationException("There is no building plan " + localBlueprintId);
  return PackTo(*plan, false, PathHelper::BlueprintsExportPath(requestId));
}

}  // namespace Qel::Quarvo
