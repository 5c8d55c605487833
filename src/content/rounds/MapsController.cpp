/*
 * Offers the game's own maps next to the worlds of a shared service, which may be absent. Lists
 * draw each missing map in the background, keep its record and then add the service's worlds.
 * Pictures are drawn and kept in a like way, and a download writes the map to a work folder and
 * moves it into place. Calls that concern no map of the game go on to the service. Results of a
 * job are dropped once the controller's life is over, so a caller's callback may then never run.
 */
#include "content/rounds/MapsController.h"

#include <algorithm>
#include <stdexcept>

#include "blocks/looks/GameMeshTables.h"
#include "content/rounds/MapPicture.h"
#include "content/transfer/PutInPlace.h"
#include "core/DebugQel.h"
#include "core/jobs/ThreadProcessor.h"
#include "engine/frame/Time.h"
#include "engine/gfx/Texture.h"
#include "engine/platform/Files.h"
#include "engine/text/UpperCase.h"
#include "helpers/paths/PathHelper.h"
#include "helpers/values/Constants.h"
#include "kitlo/enums/AnyCase.h"
#include "kitlo/records/PlayerData.h"
#include "persistence/records/WorldSerializer.h"
#include "persistence/worlds/DataCache.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetRoot.h"

namespace Qel::Quarvo {

namespace Files = Engine::Files;
using Core::ThreadProcessor;
using Core::WorkClass;

namespace {

// The HTTP status for success, also given for lists that no service answered.
constexpr int64_t OK = 200;

// Whether a tab of the catalogue lists a map. Each minigame has a tab; worlds to visit stand among the editors' choice.
bool IsIn(const RoundMap& map, const std::string& category) {
  const auto list = KitloCore::FromNameInAnyCase<SharedWorldSortType>(category);
  return map.Type == MultiplayerType::Spectator ? list == SharedWorldSortType::EditorsChoice
                                                : Engine::IsSameIgnoringCase(NameOf(map.Type), category);
}

// The ids of saved worlds that were made of older versions of a map.
std::vector<int> OlderCopies(IServiceLocator& container, const WorldData& map) {
  // Copies share the Url and differ in UniqeId, so a saved world with the same id as the map is
  // not among them.
  std::vector<int> ids;
  for (const auto& game : container.DataCache()->GetGameDatas([&](const GameData& saved) {
         const WorldData& world = saved.WorldData;
         return world.SharedInfo.Url == map.SharedInfo.Url && world.MultiplayerType == map.MultiplayerType &&
                world.SharedInfo.UniqeId != map.SharedInfo.UniqeId;
       }))
    ids.push_back(game->WorldData.WorldId);
  return ids;
}

}  // namespace

// Null without a net root or its service, so each use has to test for it.
PregeneratedWorldsController* MapsController::Shared() const {
  return _container.NetRoot() ? _container.NetRoot()->PregeneratedWorlds() : nullptr;
}

void MapsController::Upload(const WorldPtr& world, bool needSave, UploadStatePhaseCompleteDelegate onComplete) {
  Shared() ? Shared()->Upload(world, needSave, std::move(onComplete))
           : PregeneratedWorldsController::Upload(world, needSave, std::move(onComplete));
}

// --- Lists

struct MapsController::Listing : IRESTApiRequest {
  void Cancel() override {
    _isCancelled = true;
    if (const RestRequest rest = Rest.lock()) rest->Cancel();
  }
  bool IsDone() const override { return _isCancelled || WasAnswered; }
  bool IsWanted() const { return !_isCancelled; }
  void Answer(WorldList worlds, int64_t status) {
    // Set before the callback, so that IsDone is true inside it, and set also for a cancelled
    // listing, which gets no callback.
    WasAnswered = true;
    if (IsWanted()) OnComplete(std::move(worlds), status);
  }

  int From = 0, To = 0;
  SortingData Sorting;
  std::function<void(WorldList, int64_t)> OnComplete;
  std::vector<const RoundMap*> Maps;
  std::weak_ptr<IRESTApiRequest> Rest;  // for the service's worlds; its callbacks hold this listing
  bool WasAnswered = false;

 private:
  bool _isCancelled = false;
};

RestRequest MapsController::GetList(int pageStartIndex, int pageEndIndex, bool isMultiplayer,
                                    const SortingData& sorting, std::function<void(WorldList, int64_t)> onComplete,
                                    std::function<void(int64_t)> onFail) {
  const auto listing = std::make_shared<Listing>();
  // The game's maps belong to the first page only, so later pages come from the service alone.
  if (isMultiplayer && pageStartIndex <= 1)
    for (const RoundMap& map : RoundMaps())
      if (IsIn(map, sorting.Category)) listing->Maps.push_back(&map);
  if (listing->Maps.empty()) {
    if (Shared())
      return Shared()->GetList(pageStartIndex, pageEndIndex, isMultiplayer, sorting, std::move(onComplete),
                               std::move(onFail));
    // With neither maps nor a service the answer is an empty list, given before this returns.
    listing->OnComplete = std::move(onComplete);
    listing->Answer({}, OK);
    return listing;
  }
  listing->From = pageStartIndex, listing->To = pageEndIndex, listing->Sorting = sorting;
  listing->OnComplete = std::move(onComplete);
  List(listing);
  return listing;
}

// Lists the game's maps, then those of the service. Each map is drawn once, since its id follows from its blocks.
void MapsController::List(std::shared_ptr<Listing> listing) {
  const auto unknown =
      std::ranges::find_if(listing->Maps, [&](const RoundMap* map) { return !_records.contains(map); });
  // One missing map is drawn at a time, and its callback calls List again until none is missing. A
  // cancelled listing stops there, but the record just made is kept.
  if (unknown != listing->Maps.end()) {
    ThreadProcessor::Instance().Compute(
        WorkClass::Near, [map = *unknown] { return MakeMapRecords(*map); },
        [this, life = _life.Ref(), map = *unknown, listing](WorldData records) {
          if (life.IsOver()) return;
          _records[map] = std::move(records);
          if (listing->IsWanted()) List(listing);
        });
    return;
  }
  WorldList worlds;
  // An empty search string is found in each name and so lists all maps of the tab.
  const std::string wanted = Engine::ToPlainCapitals(listing->Sorting.SearchString);
  for (const RoundMap* map : listing->Maps)
    if (WorldPtr world = Shown(*map);
        Engine::ToPlainCapitals(world->WorldData.WorldName).find(wanted) != std::string::npos)
      worlds.push_back(std::move(world));
  if (!Shared()) return listing->Answer(std::move(worlds), OK);
  // The service's worlds follow the game's own. If the service fails, the answer is still OK with
  // the maps alone, so the caller's onFail is not used here.
  listing->Rest = Shared()->GetList(
      listing->From, listing->To, true, listing->Sorting,
      [listing, worlds](WorldList more, int64_t status) mutable {
        worlds.insert(worlds.end(), more.begin(), more.end());
        listing->Answer(std::move(worlds), status);
      },
      [listing, worlds](int64_t) { listing->Answer(worlds, OK); });
}

// The map must be in _records already. A new GameData for each call keeps a caller's changes out
// of _records and looks the name up anew.
MapsController::WorldPtr MapsController::Shown(const RoundMap& map) const {
  auto world = std::make_shared<GameData>();
  world->WorldData = _records.at(&map);
  world->WorldData.WorldName = _container.LocalizationController()->GetDescription(map.Name);
  return world;
}

// --- Pictures

Core::JobRef MapsController::GetIconTexture(const GameData& world, int width,
                                            std::function<void(Engine::TexturePtr)> onLoaded) {
  const RoundMap* map = FindRoundMap(world.WorldData);
  if (!map) {
    if (Shared()) return Shared()->GetIconTexture(world, width, std::move(onLoaded));
    onLoaded(nullptr);
    return {};
  }
  const auto show = [onLoaded = std::move(onLoaded)](const Engine::Bitmap& picture) {
    onLoaded(Engine::Texture::Create(picture, {.Magnify = Engine::Filter::Linear}));
  };
  // The callback can run twice, the first time before this returns.
  if (const auto known = _looks.find(map); known != _looks.end()) {
    show(known->second);  // shows a smaller picture until the larger one is drawn
    if (known->second.Width() >= width) return {};
  }
  // Asked for here, on the caller's thread, because the job reaches these tables through the
  // default looks of DrawMapPicture and must not be the first to do so.
  GameMeshTables();
  return ThreadProcessor::Instance().Compute(
      WorkClass::Near,
      [map, width] {  // squeezed from 8:5 to 4:3, as pictures of worlds are kept
        // For a width of 400 in 4:3 the height is 300, drawn as 480 by 300 and squeezed to 400 by
        // 300. Dividing the two constants first would give 0 in whole numbers.
        const int height = width * Constants::WorldScreenshotHeight / Constants::WorldScreenshotWidth;
        return DrawMapPicture(*map, height * 8 / 5, height).Resize(width, height);
      },
      [this, life = _life.Ref(), map, show](Engine::Bitmap picture) {
        if (life.IsOver()) return;
        show(picture);
        _looks[map] = std::move(picture);
      });
}

void MapsController::ClearIconCache() {
  _looks.clear();
  if (Shared()) Shared()->ClearIconCache();
}

// --- Making a saved world of a map

void MapsController::Download(const GameData& world, std::function<void(DownloadResult, WorldPtr)> onComplete) {
  const RoundMap* map = FindRoundMap(world.WorldData);
  if (!map) {
    if (Shared()) return Shared()->Download(world, std::move(onComplete));
    return onComplete(DownloadResult::Failed, nullptr);
  }
  const auto game = std::make_shared<GameData>();
  game->WorldData = world.WorldData;
  WorldData& made = game->WorldData;
  made.IsNew = false;
  made.LastTimePlayed = Engine::Time::LocalTicks();
  made.SharedInfo.IsDownloaded = made.SharedInfo.IsReviewed = true;  // the game asks for no rating of it
  const auto player = game->GetPlayerData(GameData::LocalPlayerId);
  player->SpawnPosition = player->RespawnPosition = made.WorldSpawnPosition;

  // What the job needs is gathered on this thread: it gets the serialised record and the list of
  // older copies, and leaves `game` alone.
  auto make = [map, record = WorldSerializer::Serialize(*game), older = OlderCopies(_container, made),
               folder = PathHelper::WorldPath({}, made.WorldId),
               unfinished = PathHelper::NewWorkPath("map")]() -> std::string {
    try {
      // The folder gets its final name only when it is whole, and older copies go only after that,
      // so a failure to write or move leaves them as they were.
      WriteMap(*map, record, unfinished);
      if (!Files::Move(unfinished, folder)) throw std::runtime_error("it cannot be moved into place");
      std::ranges::for_each(older, WorldHelper::DeleteNow);
      return {};
    } catch (const std::exception& failure) {
      // Removes what was written so far. The text returned tells the callback of the failure,
      // while an empty one means success.
      Files::DeleteTree(unfinished);
      return failure.what();
    }
  };
  ThreadProcessor::Instance().Compute(
      WorkClass::Near, std::move(make),
      [this, life = _life.Ref(), game, onComplete = std::move(onComplete)](const std::string& fault) {
        if (life.IsOver()) return;
        // Comes before onComplete, so the callback already finds the cache invalidated.
        _container.DataCache()->Invalidate();
        if (fault.empty()) return onComplete(DownloadResult::Succeeded, game);
        Core::DebugQel::LogError("The map could not be made: " + fault);
        onComplete(IsDiskFull() ? DownloadResult::FailedNotEnoughFreeSpace : DownloadResult::Failed, nullptr);
      });
}

}  // namespace Qel::Quarvo
