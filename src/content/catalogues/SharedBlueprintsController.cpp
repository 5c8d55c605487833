#include "content/catalogues/SharedBlueprintsController.h"

#include <algorithm>

#include "blueprints/files/BlueprintHelper.h"
#include "content/packs/PackControllerBlueprint.h"
#include "content/shared/IconsControllerBase.h"
#include "content/transfer/DownloadBlueprintController.h"
#include "engine/text/UpperCase.h"
#include "shell/records/SharedContent.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {

namespace {

class IconsControllerBlueprints final : public IconsControllerBase<Blueprint, SharedBlueprintInfo> {
 public:
  using IconsControllerBase::IconsControllerBase;

 protected:
  std::string GetLocalId(const Blueprint& data) const override { return data.IsUser() ? data.Uid() : ""; }
  std::vector<std::string> GetIconNames(const Blueprint&) const override { return {"icon.jpg"}; }
  void UpdateIconDigest(const Blueprint&, const std::string& digest) override { Icons.SetIconDownloadPenalty(digest); }
};

void Order(std::vector<SharedBlueprintInfo>& infos, OrderByType by) {
  auto has = [by](OrderByType flag) { return (int(by) & int(flag)) != 0; };
  if (by == OrderByType::None)
    std::ranges::stable_sort(infos, {}, &SharedBlueprintInfo::CategorySortingIndex);
  else if (has(OrderByType::Downloads))
    std::ranges::stable_sort(infos, {}, &SharedBlueprintInfo::Downloads);
  else if (has(OrderByType::Likes))
    std::ranges::stable_sort(infos, {}, &SharedBlueprintInfo::Likes);
  else if (has(OrderByType::Name))
    std::ranges::stable_sort(infos, {},
                             [](const SharedBlueprintInfo& info) { return Engine::ToPlainCapitals(info.Name); });
  else if (has(OrderByType::BlocksCount))
    std::ranges::stable_sort(infos, {}, &SharedBlueprintInfo::BlocksCount);
  if (has(OrderByType::Descending)) std::ranges::reverse(infos);
}

}  // namespace

SharedBlueprintsController::SharedBlueprintsController(IServiceLocator& container)
    : Base(container, DataType::Blueprints), _archive(container) {
  PackController = std::make_unique<PackControllerBlueprint>();
  IconController = std::make_unique<IconsControllerBlueprints>(*this, *PackController);
  DownloadController = std::make_unique<DownloadBlueprintController>(container, *this, *PackController);
  _ejected.Add<&SharedBlueprintsController::OnEjectedGame>(container.EjectedGame, this);
  _archive.Start();
}

SharedBlueprintsController::~SharedBlueprintsController() {
  for (const RestRequest& request : {_unlockBlueprintRequest, _blueprintsRequest})
    if (request) request->Cancel();
}

void SharedBlueprintsController::OnEjectedGame() {
  if (IconController) IconController->ClearIconCache();
  _archive.Stop();
}

void SharedBlueprintsController::OnApplicationClosed() {
  _ejected.Clear();
  _archive.Stop();
  Base::OnApplicationClosed();
}

// --- Lists

RestRequest SharedBlueprintsController::GetList(int pageStartIndex, int pageEndIndex, const SortingData& sorting,
                                                std::function<void(PlanList, int64_t)> onComplete,
                                                std::function<void(int64_t)> onFail) {
  return Base::GetList(pageStartIndex, pageEndIndex, false, sorting, std::move(onComplete), std::move(onFail));
}

RestRequest SharedBlueprintsController::SendRequest(const UserRequest& request, Listed onComplete, NotListed onFail) {
  if (Container.GameSettings()->GetPerformance() == DevicePerformance::ExtraLow) return nullptr;
  const SharedEditModel page{.Category = request.SortingData.Category,
                             .SearchString = request.SortingData.SearchString,
                             .PageStartIndex = request.UserPageStartIndex,
                             .PageEndIndex = request.UserPageEndIndex};
  _blueprintsRequest = Container.RestApiClient()->RequestBlueprints(
      page,
      [sorting = request.SortingData, onComplete = std::move(onComplete)](
          int64_t status, const SharedViewModel<SharedBlueprintInfo>& answer) {
        onComplete(ToData(answer.Infos, sorting), status);
      },
      [onFail = std::move(onFail)](int64_t status, const ErrorViewModel&) {
        if (onFail) onFail(status);
      });
  return _blueprintsRequest;
}

std::shared_ptr<Blueprint> SharedBlueprintsController::Convert(const SharedBlueprintInfo& info,
                                                               std::string_view category) {
  const auto plan = std::make_shared<Blueprint>();
  plan->SetName(info.Name);
  plan->IconDigest = info.ServerIconDigest;
  plan->CachedBlocksCount = info.BlocksCount;
  plan->IsBought = info.IsPurchased;
  plan->SharedInfo = ClientSharedBlueprintInfo(info);
  if (category == "EditorsChoice") plan->SharedInfo.SharingType = SharedWorldSortType::EditorsChoice;
  return plan;
}

PregeneratedBlueprintsController::PlanList SharedBlueprintsController::ToData(std::vector<SharedBlueprintInfo> infos,
                                                                              const SortingData& sorting) {
  const std::string wanted = Engine::ToPlainCapitals(sorting.SearchString);
  std::erase_if(infos, [&wanted](const SharedBlueprintInfo& info) {
    return Engine::ToPlainCapitals(info.Name).find(wanted) == std::string::npos;
  });
  Order(infos, sorting.OrderBy);
  PlanList plans;
  for (const SharedBlueprintInfo& info : infos) plans.push_back(Convert(info, sorting.Category));
  return plans;
}

Core::JobRef SharedBlueprintsController::GetIconTexture(const Blueprint& plan, int width,
                                                        std::function<void(Engine::TexturePtr)> onLoaded) {
  return IconController->GetIconTexture(std::make_shared<const Blueprint>(plan), width, std::move(onLoaded));
}

RestRequest SharedBlueprintsController::UnlockBlueprint(const std::string& category,
                                                        std::function<void(PlanPtr)> onUnlocked) {
  _unlockBlueprintRequest = Container.RestApiClient()->UnlockBlueprint(
      category,
      [category, onUnlocked = std::move(onUnlocked)](int64_t, const UnlockBlueprintViewModel& answer) {
        if (answer.Blueprint && onUnlocked) onUnlocked(Convert(*answer.Blueprint, category));
      },
      {});
  return _unlockBlueprintRequest;
}

// --- Downloads

void SharedBlueprintsController::Download(const Blueprint& plan, bool caching,
                                          std::function<void(Quarvo::DownloadResult, PlanPtr)> onComplete,
                                          const std::string& requestId, const Path& dataPath) {
  Base::Download(std::make_shared<Blueprint>(plan), plan.SharedInfo, std::move(onComplete),
                 {.Caching = caching,
                  .Priority = caching ? DownloadPriority::InfoViewer : DownloadPriority::None,
                  .RequestId = requestId,
                  .DataPath = dataPath});
}

void SharedBlueprintsController::DownloadCachedBlueprint(
    const PlanList& plans, const SharedBlueprintInfo& info,
    std::function<void(Quarvo::DownloadResult, PlanPtr)> onComplete) {
  const auto plan = std::ranges::find(plans, info.UniqeId, [](const PlanPtr& each) { return each->Uid(); });
  if (plan == plans.end() || BlueprintHelper::GetCachedBlueprintById(info.UniqeId))
    return onComplete(Quarvo::DownloadResult::Failed, nullptr);
  Base::Download(*plan, info, std::move(onComplete), {.Caching = true});
}

// Reads a downloaded building plan. Its file goes: it still has the id from its maker's device.
std::shared_ptr<Blueprint> SharedBlueprintsController::UpdateDataOnDownloaded(const ItemPtr& data,
                                                                              const SharedBlueprintInfo& dataInfo, bool,
                                                                              const Path& folder) {
  const std::string extension(PathHelper::BlueprintExtension);
  BlueprintPtr read;
  for (const std::string& name : Engine::Files::List(folder, "*" + extension)) {
    if (!read) read = BlueprintHelper::Read(folder / name);
    Engine::Files::DeleteTree(folder / name);
  }
  if (!read) return nullptr;
  const auto plan = std::make_shared<Blueprint>(*read);
  plan->SetName(data->Name());
  plan->IconDigest = data->IconDigest;
  plan->IsBought = data->IsBought;
  plan->SharedInfo = ClientSharedBlueprintInfo(dataInfo);
  plan->SharedInfo.IsDownloaded = true;
  plan->SharedInfo.SharingType = data->SharedInfo.SharingType;
  return plan;
}

}  // namespace Qel::Quarvo
