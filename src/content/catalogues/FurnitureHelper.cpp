#include "content/catalogues/FurnitureHelper.h"

#include <algorithm>

#include "content/catalogues/FurnitureBundleManager.h"
#include "content/packs/FurnitureBundleSerializerExtention.h"
#include "core/DebugQel.h"
#include "engine/frame/Time.h"
#include "engine/platform/Files.h"
#include "kitlo/Guid.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo::Furniture::FurnitureHelper {

using KitloCore::FurnitureSortType;

namespace {

bool IsDecimal(std::string_view name) {
  return !name.empty() && std::ranges::all_of(name, [](char c) { return c >= '0' && c <= '9'; });
}

bool IsOwn(const std::string& name) {
  KitloCore::Guid id;
  return KitloCore::Guid::TryParse(name, id) && Engine::IsSameIgnoringCase(id.ToString(), name);
}

// Folders of downloaded packs are named by a number. Older builds wrote more behind it, which is cut off here.
std::string WithoutRest(const std::string& name) {
  const std::string number = name.substr(0, name.find(' '));
  if (number == name || !IsDecimal(number)) return name;
  const PathHelper::Path root = PathHelper::RootFurnitureBundlesDirectory();
  return !Engine::Files::Exists(root / number) && Engine::Files::Move(root / name, root / number) ? number : name;
}

}  // namespace

// --- Packs on this device

std::map<std::string, PathHelper::Path> GetFurniturePathes(bool /*cached*/) {
  return PathHelper::GetPathes(PathHelper::RootFurnitureBundlesDirectory());
}

PackList GetFurniture(bool local) {
  PackList packs;
  for (const auto& [folder, path] : GetFurniturePathes()) {
    const std::string token = local ? folder : WithoutRest(folder);
    if (local ? !IsOwn(token) : !IsDecimal(token)) continue;
    if (FurnitureBundlePtr pack = FurnitureBundleManager::LoadHead(token))
      packs[token] = std::move(pack);
    else
      Core::DebugQel::LogWarning("Furniture at path " + path.string() + " is broken");
  }
  return packs;
}

FurnitureBundlePtr GetLocalFurnitureById(const std::string& id) {
  return IsOwn(id) ? FurnitureBundleManager::LoadBundle(id) : nullptr;
}

FurnitureBundlePtr GetCachedFurnitureById(const std::string& id) { return FurnitureBundleManager::LoadBundle(id); }

// --- Packs and the online service

bool CanBeLiked(const ClientSharedFurnitureInfo& info) {
  using enum FurnitureSortType;
  const auto type = info.SharingType;
  if (type == MyDownloads || type == Upload || type == None || type == MyUploads) return false;
  return !info.IsDownloaded || (info.NeedReview && !info.IsReviewed);
}

FurnitureBundlePtr UpdateDownloadedFurnitureBundle(const FurnitureBundle& data, const SharedFurnitureInfo& worldInfo,
                                                   const PathHelper::Path& folder) {
  namespace Extention = FurnitureBundleSerializerExtention;
  auto files = FurnitureSerializeData::Load(folder, worldInfo.UniqeId);
  if (!files) return nullptr;
  const FurnitureBundlePtr pack = Extention::Deserialize(*files);
  pack->SharedInfo = {worldInfo, true, false, false, data.SharedInfo.SharingType};
  pack->CreationTime = Engine::Time::UtcTicks();
  files->DataBuffer = Extention::ToBytes(*pack);
  files->Manifest.Data.UpdateCrcFromBytes(files->DataBuffer);
  files->Save(folder);
  return pack;
}

void ApplyServerChangesFrom(FurnitureBundle& pack, const FurnitureBundle& serverInfo) {
  pack.Name = serverInfo.Name;
  pack.SetIconDigest(serverInfo.IconDigest());
  const ClientSharedFurnitureInfo old = std::exchange(pack.SharedInfo, serverInfo.SharedInfo);
  pack.SharedInfo.IsDownloaded = old.IsDownloaded;
  pack.SharedInfo.NeedReview = old.NeedReview;
  pack.SharedInfo.IsReviewed = old.IsReviewed;
}

RestRequest MarkAsReviewed(bool liked, const std::string& token, const OnPack& onRequestSucceded,
                           const std::function<void()>& onRequestFailed, std::function<void()>& reviewAction) {
  const FurnitureBundlePtr pack = FurnitureBundleManager::LoadBundle(token);
  if (!pack) Core::DebugQel::LogError("Furniture Pack is null after being liked");
  reviewAction = [pack] {
    if (!pack) return;
    pack->SharedInfo.NeedReview = false;
    pack->SharedInfo.IsReviewed = true;
    FurnitureBundleManager::SaveBundle(*pack);
  };
  if (!liked) {
    if (onRequestSucceded) onRequestSucceded(pack);
    return nullptr;
  }
  return IServiceLocator::Instance->RestApiClient()->FurnitureLiked(
      token,
      [pack, onRequestSucceded](int64_t) {
        if (onRequestSucceded) onRequestSucceded(pack);
      },
      [onRequestFailed](int64_t, const ErrorViewModel&) {
        if (onRequestFailed) onRequestFailed();
      });
}

}  // namespace Qel::Quarvo::Furniture::FurnitureHelper
