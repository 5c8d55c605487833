/*
 * Lists, downloads and uploads the worlds of the online service through the same base class as the
 * furniture catalogue. SendRequest asks for a page, and ToData turns the answer into GameData
 * objects that carry a name, a digest and the service's record, but no world content. SharingType,
 * set there from the name of the list, later decides how the icon helper treats a world, so it has
 * to be right from the start. Worlds that come in by reference are copied before work starts that
 * may outlast the call.
 */
#include "content/catalogues/SharedWorldsController.h"

#include <algorithm>

#include "content/packs/PackControllerWorld.h"
#include "content/shared/IconsControllerBase.h"
#include "content/transfer/DownloadWorldController.h"
#include "content/transfer/UploadSharedWorldController.h"
#include "core/DebugQel.h"
#include "engine/text/UpperCase.h"
#include "kitlo/enums/AnyCase.h"
#include "kitlo/enums/WorldTypes.h"
#include "persistence/worlds/WorldHelper.h"
#include "shell/records/SharedContent.h"

namespace Qel::Quarvo {

namespace {

// Decides where the picture of a world comes from. Legacy worlds are the exception in each choice:
// they keep a local key whatever their SharingType, are not fetched, and may have an older picture
// file.
class IconsControllerWorlds final : public IconsControllerBase<GameData, SharedWorldInfo> {
 public:
  IconsControllerWorlds(IServiceLocator& container, SharedWorldsController& data, IPackController<GameData>& packs)
      : IconsControllerBase(data, packs), _container(container) {}

 protected:
  std::string GetLocalId(const GameData& data) const override {
    const ClientSharedWorldInfo& info = data.WorldData.SharedInfo;
    const bool isElsewhere = info.IsShared() && info.SharingType != SharedWorldSortType::MyDownloads;
    // A world of the service that is not among the downloads gets no key, since ToData gives it no
    // WorldId that could name a picture. Others are named by that number: WorldId 7 gives "$7".
    return isElsewhere && !WorldHelper::IsLegacy(data) ? "" : "$" + std::to_string(data.WorldData.WorldId);
  }
  bool MayBeFetched(const GameData& local) const override {
    return local.WorldData.SharedInfo.SharingType == SharedWorldSortType::MyDownloads && !WorldHelper::IsLegacy(local);
  }
  std::filesystem::path GetOldIcon(const GameData& local) const override {
    const std::string& id = local.WorldData.SharedInfo.UniqeId;
    // The id becomes part of a path, so one that is not a plain name yields an empty path instead.
    return WorldHelper::IsLegacy(local) && PathHelper::IsPlainName(id) ? PathHelper::CachedIconPath(id)
                                                                       : std::filesystem::path();
  }
  std::vector<std::string> GetIconNames(const GameData&) const override { return {"icon.png", "icon.jpg"}; }
  void UpdateIconDigest(const GameData& data, const std::string& digest) override {
    // Unlike furniture, a world has its digest reported to the service, under its id there.
    _container.RestApiClient()->UpdateWordIconDigest(data.WorldData.SharedInfo.UniqeId, digest);
  }

 private:
  // Not owned; it has to live longer than this object.
  IServiceLocator& _container;
};

// Tells which kind of multiplayer game the worlds of a list are for. Lists without a case, such as
// MyDownloads, give None, and because of the default a newly added SharedWorldSortType does so too
// until it gets its own case.
MultiplayerType TypeOfList(SharedWorldSortType sortType) {
  switch (sortType) {
    case SharedWorldSortType::EditorsChoice:
      return MultiplayerType::Spectator;
    case SharedWorldSortType::SnowballFight:
      return MultiplayerType::SnowballFight;
    case SharedWorldSortType::EggWars:
      return MultiplayerType::EggWars;
    case SharedWorldSortType::BedWars:
      return MultiplayerType::BedWars;
    case SharedWorldSortType::SkyWars:
      return MultiplayerType::SkyWars;
    default:
      return MultiplayerType::None;
  }
}

}  // namespace

SharedWorldsController::SharedWorldsController(IServiceLocator& container) : Base(container, DataType::Worlds) {
  // Made first, because the three below keep working with it by reference.
  PackController = std::make_unique<PackControllerWorld>(container);
  IconController = std::make_unique<IconsControllerWorlds>(container, *this, *PackController);
  DownloadController = std::make_unique<DownloadWorldController>(container, *this, *PackController);
  UploadController = std::make_unique<UploadSharedWorldController>(container, *PackController);
}

RestRequest SharedWorldsController::GetList(int pageStartIndex, int pageEndIndex, bool isMultiplayer,
                                            const SortingData& sorting,
                                            std::function<void(WorldList, int64_t)> onComplete,
                                            std::function<void(int64_t)> onFail) {
  return Base::GetList(pageStartIndex, pageEndIndex, isMultiplayer, sorting, std::move(onComplete), std::move(onFail));
}

Core::JobRef SharedWorldsController::GetIconTexture(const GameData& world, int width,
                                                    std::function<void(Engine::TexturePtr)> onLoaded) {
  // The caller's world may be gone before the picture is loaded, so the job gets a copy of its
  // own.
  return IconController->GetIconTexture(std::make_shared<const GameData>(world), width, std::move(onLoaded));
}

void SharedWorldsController::Download(const GameData& world,
                                      std::function<void(Quarvo::DownloadResult, WorldPtr)> onComplete) {
  // The download works on this copy. The caller's world stays as it was, and the result arrives
  // through onComplete.
  const auto copy = std::make_shared<GameData>(world);
  Base::Download(copy, GetDataInfo(world), std::move(onComplete));
}

void SharedWorldsController::Upload(const WorldPtr& world, bool needSave, UploadStatePhaseCompleteDelegate onComplete) {
  Base::Upload(world, needSave, std::move(onComplete));
}

std::shared_ptr<GameData> SharedWorldsController::UpdateDataOnDownloaded(const ItemPtr& data,
                                                                         const SharedWorldInfo& dataInfo, bool,
                                                                         const Path& folder) {
  // IsReviewed comes from the data held so far and is handed over beside dataInfo.
  return WorldHelper::UpdateDownloadedGameData(*data, dataInfo, data->WorldData.SharedInfo.IsReviewed, folder);
}

RestRequest SharedWorldsController::SendRequest(const UserRequest& request, Listed onComplete, NotListed onFail) {
  const SharedEditModel page{.Category = request.SortingData.Category,
                             .SearchString = request.SortingData.SearchString,
                             .PageStartIndex = request.UserPageStartIndex,
                             .PageEndIndex = request.UserPageEndIndex};
  // The whole request is copied into the callback, since ToData needs both its multiplayer flag
  // and its sorting once the answer is there. No callback captures this object.
  return Container.RestApiClient()->RequestWorlds(
      page,
      [request, onComplete = std::move(onComplete)](int64_t status, const SharedViewModel<SharedWorldInfo>& answer) {
        onComplete(ToData(answer.Infos, request.IsMultiplayer, request.SortingData), status);
      },
      [onFail = std::move(onFail)](int64_t status, const ErrorViewModel&) {
        if (onFail) onFail(status);
      });
}

PregeneratedWorldsController::WorldList SharedWorldsController::ToData(std::vector<SharedWorldInfo> infos,
                                                                       bool isMultiplayer, const SortingData& sorting) {
  // The name may be in any case, so "eggwars" means EggWars. An unknown name costs a warning but
  // not the list: its worlds are still returned, with SharingType None.
  const auto sortType = KitloCore::FromNameInAnyCase<SharedWorldSortType>(sorting.Category);
  if (!sortType) Core::DebugQel::LogWarning("There is no list of worlds called " + sorting.Category);
  // Sorts the copy that was passed in; equal Index values keep the order of the answer.
  std::ranges::stable_sort(infos, {}, &SharedWorldInfo::Index);
  const std::string wanted = Engine::ToPlainCapitals(sorting.SearchString);
  WorldList worlds;
  for (const SharedWorldInfo& info : infos) {
    // The id has to be equal, while for the name a part is enough. Both sides are brought to plain
    // capitals first, so case does not matter.
    const bool isFound = wanted.empty() || Engine::ToPlainCapitals(info.UniqeId) == wanted ||
                         Engine::ToPlainCapitals(info.Name).find(wanted) != std::string::npos;
    if (!isFound) continue;
    // This reference points into the vector and holds until the next emplace_back, which may move
    // the elements. It must not be kept beyond one round of the loop.
    const auto& world = worlds.emplace_back(std::make_shared<GameData>());
    world->WorldData.WorldName = info.Name;
    world->WorldData.GameType = GameType::Creative;
    world->WorldData.IconDigest = info.ServerIconDigest;
    ClientSharedWorldInfo& shared = world->WorldData.SharedInfo;
    // Assigns just the part that the service sends. The fields that ClientSharedWorldInfo adds
    // keep their defaults, apart from SharingType, which is set next.
    static_cast<SharedWorldInfo&>(shared) = info;
    shared.SharingType = sortType.value_or(SharedWorldSortType::None);
    // Needs SharingType from the line above. With the list "EggWars" a multiplayer request gives
    // MultiplayerType::EggWars; any other request leaves the default.
    if (isMultiplayer) world->WorldData.MultiplayerType = TypeOfList(shared.SharingType);
  }
  return worlds;
}

}  // namespace Qel::Quarvo
