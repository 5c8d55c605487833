/*
 * Lists, downloads and uploads the furniture packs of the online service, leaving the general work
 * to a base class and to helpers that the constructor makes. A page request leaves through
 * SendRequest; its answer goes through ToData, which sorts and filters the records and turns them
 * into packs without models. The icon and download helpers get references to this object and to
 * the pack controller, so both have to outlive them. A pack's SharedInfo decides whether it counts
 * as one's own or as one of the service, and with that which token names it.
 */
#include "content/catalogues/SharedFurnitureController.h"

#include <algorithm>

#include "content/catalogues/FurnitureHelper.h"
#include "content/packs/PackControllerFurniture.h"
#include "content/shared/IconsControllerBase.h"
#include "content/transfer/DownloadFurnitureController.h"
#include "content/transfer/UploadFurnitureController.h"
#include "engine/text/UpperCase.h"
#include "kitlo/enums/AnyCase.h"

namespace Qel::Quarvo {

namespace {

using KitloCore::FurnitureSortType;

class IconsControllerFurniture final : public IconsControllerBase<FurnitureBundle, SharedFurnitureInfo> {
 public:
  using IconsControllerBase::IconsControllerBase;

 protected:
  // Key of the picture on this device. Downloaded packs have theirs here, too, unless the service has a new one.
  std::string GetLocalId(const FurnitureBundle& data) const override {
    // One's own pack is found by its token alone. A downloaded one has the digest in its key, so a
    // new digest leads to a new key: token "12" with digest "ab" gives "12ab". A pack that is
    // merely listed has no key here.
    if (data.IsUser()) return data.Token();
    return data.SharedInfo.IsDownloaded ? data.Token() + data.IconDigest() : "";
  }
  bool MayBeFetched(const FurnitureBundle& local) const override { return !local.IsUser(); }
  std::vector<std::string> GetIconNames(const FurnitureBundle&) const override {
    return {std::string(FurnitureBundleManifest::BundlePreviewFilePath)};
  }
  void UpdateIconDigest(const FurnitureBundle&, const std::string& digest) override {
    // The digest goes on without the pack, so whatever is recorded holds for that picture and not
    // for one pack.
    Icons.SetIconDownloadPenalty(digest);
  }
};

}  // namespace

SharedFurnitureController::SharedFurnitureController(IServiceLocator& container)
    : Base(container, DataType::Furniture) {
  // This one comes first: the other three are given a reference to it.
  PackController = std::make_unique<PackControllerFurniture>();
  IconController = std::make_unique<IconsControllerFurniture>(*this, *PackController);
  DownloadController = std::make_unique<DownloadFurnitureController>(container, *this, *PackController);
  UploadController = std::make_unique<UploadFurnitureController>(container, *PackController);
}

// --- Lists

RestRequest SharedFurnitureController::GetList(int pageStartIndex, int pageEndIndex, const SortingData& sorting,
                                               std::function<void(PackList, int64_t)> onComplete,
                                               std::function<void(int64_t)> onFail) {
  // The false is the multiplayer flag, which means nothing for furniture.
  return Base::GetList(pageStartIndex, pageEndIndex, false, sorting, std::move(onComplete), std::move(onFail));
}

RestRequest SharedFurnitureController::SendRequest(const UserRequest& request, Listed onComplete, NotListed onFail) {
  const SharedEditModel page{.Category = request.SortingData.Category,
                             .SearchString = request.SortingData.SearchString,
                             .PageStartIndex = request.UserPageStartIndex,
                             .PageEndIndex = request.UserPageEndIndex};
  // The answer can come after this call has returned, so the callbacks own copies of what they
  // need and do not capture this object. onFail may be empty; onComplete is called unchecked.
  return Container.RestApiClient()->RequestFurniture(
      page,
      [sorting = request.SortingData, onComplete = std::move(onComplete)](
          int64_t status, const SharedViewModel<SharedFurnitureInfo>& answer) {
        onComplete(ToData(answer.Infos, sorting), status);
      },
      [onFail = std::move(onFail)](int64_t status, const ErrorViewModel&) {
        if (onFail) onFail(status);
      },
      false);
}

FurnitureBundleController::PackList SharedFurnitureController::ToData(std::vector<SharedFurnitureInfo> infos,
                                                                      const SortingData& sorting) {
  // Tabs of the service may have names that are no FurnitureSortType: their packs count as the editors' choice.
  const FurnitureSortType type =
      KitloCore::FromNameInAnyCase<FurnitureSortType>(sorting.Category).value_or(FurnitureSortType::EditorsChoice);
  // An empty search text needs no case of its own: an empty string is found at position 0 of every
  // name, so all packs pass.
  const std::string wanted = Engine::ToPlainCapitals(sorting.SearchString);
  // Packs with the same Index stay in the order in which the service sent them.
  std::ranges::stable_sort(infos, {}, &SharedFurnitureInfo::Index);
  PackList packs;
  for (const SharedFurnitureInfo& info : infos) {
    // The id has to match as a whole, the name in part: "12" finds the pack with id "12" and one
    // named "Set 12", but not id "123" named "Sofa".
    if (Engine::ToPlainCapitals(info.UniqeId) != wanted &&
        Engine::ToPlainCapitals(info.Name).find(wanted) == std::string::npos)
      continue;
    const auto pack = std::make_shared<FurnitureBundle>();
    pack->Name = info.Name;
    pack->SharedInfo = {info, false, false, false, type};
    // CreateManifest reads the token and the author from SharedInfo, so that is filled in before.
    // Count and digest have to follow it, since it counts the loaded models, here 0, and leaves
    // the digest empty.
    pack->CreateManifest();
    pack->Manifest.Count = info.FurnitureCount;
    pack->SetIconDigest(info.ServerIconDigest);
    packs.push_back(pack);
  }
  return packs;
}

Core::JobRef SharedFurnitureController::GetIconTexture(const PackPtr& pack, int width,
                                                       std::function<void(Engine::TexturePtr)> onLoaded) {
  return IconController->GetIconTexture(pack, width, std::move(onLoaded));
}

// --- Downloads and uploads

void SharedFurnitureController::Download(const PackPtr& pack, DownloadPriority priority,
                                         std::function<void(Quarvo::DownloadResult, PackPtr)> onComplete) {
  Base::Download(pack, pack->SharedInfo, std::move(onComplete), {.Priority = priority});
}

void SharedFurnitureController::Upload(const PackPtr& pack, UploadStatePhaseCompleteDelegate onComplete) {
  // The false stands where the worlds catalogue passes needSave.
  Base::Upload(pack, false, std::move(onComplete));
}

std::shared_ptr<FurnitureBundle> SharedFurnitureController::UpdateDataOnDownloaded(const ItemPtr& data,
                                                                                   const SharedFurnitureInfo& dataInfo,
                                                                                   bool, const Path& folder) {
  return Furniture::FurnitureHelper::UpdateDownloadedFurnitureBundle(*data, dataInfo, folder);
}

}  // namespace Qel::Quarvo
