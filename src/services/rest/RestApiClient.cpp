/*
 * Turns service calls into an address, a JSON body where one is needed and a pair of callbacks,
 * and passes them to RestConnection, which starts the request. Answers are parsed on the thread of
 * the transfers; the function that the parser returns then delivers them on the main thread, where
 * the remembered answers are also read and changed. GetCached and GetPage answer from a Slot if it
 * is filled and no update is asked for. Purchases and new icons also alter remembered answers in
 * place, so cached lists follow without a new request.
 */
#include "services/rest/RestApiClient.h"

#include <algorithm>
#include <map>
#include <utility>

#include "engine/base/Numbers.h"
#include "engine/net/Http.h"
#include "services/rest/RecordForms.h"
#include "services/rest/RestConnection.h"

namespace Qel::Quarvo {

namespace {

// --- Parts of an address

template <std::integral T>
std::string Print(T number) {
  // These overloads make parts of an address and are separate from Json::Print, which makes
  // bodies.
  return std::to_string(number);
}
// In an address an enumeration goes by its name, whereas Json::Writer puts its number into a body.
template <class E>
requires std::is_enum_v<E> std::string Print(E member) { return KitloCore::ToString(member); }
// Texts such as names and searches may hold characters with a meaning in an address, so they pass
// through Escape; numbers do not need it.
std::string Print(const std::string& text) { return Engine::Http::Escape(text); }

// --- Remembered answers

template <class T>
struct ViewModelWrapper {
  std::shared_ptr<T> ViewModel;  // null: not remembered, so the service is asked
};
// Two pointers in a row, for two purposes: the outer one is made at once and shared, the inner one
// is null until an answer arrives. Copying a Slot copies the outer pointer, so a callback that
// holds a copy fills or changes the very entry that the client looks at.
template <class T>
class Slot : public std::shared_ptr<ViewModelWrapper<T>> {  // shared with calls that will fill it
 public:
  Slot() : std::shared_ptr<ViewModelWrapper<T>>(std::make_shared<ViewModelWrapper<T>>()) {}
  // Empties the shared wrapper instead of replacing it; with a new wrapper, calls under way would
  // fill one that the client no longer sees. It can be const because the outer pointer stays the
  // same.
  void Clear() const { this->get()->ViewModel = nullptr; }
};
template <class T>
using Pages = std::map<std::string, std::map<int32_t, Slot<SharedViewModel<T>>>>;  // by category and end of the page

// Stands for a request that was answered from memory. The answer has been delivered before the
// caller gets this object, so there is nothing left to cancel.
class KnownAnswer final : public IRESTApiRequest {
 public:
  void Cancel() override {}
  bool IsDone() const override { return true; }
  bool Cached() const override { return true; }
};

class RestApiClient final : public IRestApiClient {
 public:
  explicit RestApiClient(std::unique_ptr<RestConnection> connection) : _connection(std::move(connection)) {
    // Indexing a map creates the entry, and for worlds and furniture the existence of an entry is
    // what makes GetPage remember a category. Without these lines their pages would be fetched
    // anew each time.
    for (const char* category : {"EditorsChoice", "TopDownloads", "TopLikes", "TopLikesLast30Days"}) {
      _sharedWorlds[category];
      _furniture[category];
    }
    // These three are entered for worlds alone, so furniture remembers four categories and worlds
    // seven.
    for (const char* category : {"SnowballFight", "EggWars", "BedWars"}) _sharedWorlds[category];
  }

  AccountEvents& Account() override { return _connection->Account; }
  int RequestTimeout() const override { return int(_connection->TimeoutSeconds); }

  void ProcessRequest(const RestRequest& clone) override {
    // Sends a copy made by RESTApiRequest::Clone. The cast gives null for a KnownAnswer, and for
    // the null that Clone returns when the request is done or aborted; both are passed over.
    if (const auto request = std::dynamic_pointer_cast<RESTApiRequest>(clone)) _connection->ProcessRequest(request);
  }

  void Init() override { _connection->SetToken({}); }

  void InvalidateCache() override {
    // Takes slots of different types in one call and clears them one after another.
    auto clear = [](auto&... slots) { (slots.Clear(), ...); };
    clear(_social, _multiplayerVisibility, _advertising, _promo, _skins, _shopItems, _version, _benchmark, _cacheInfo,
          _cacheNews, _rateUs);
    // Clears the slots but leaves the map entries, because the entries of _sharedWorlds and
    // _furniture also say which categories are remembered. Emptying the maps would end that until
    // the client is made again.
    auto clearPages = [](auto& categories) {
      for (auto& [category, pages] : categories)
        for (auto& [end, slot] : pages) slot.Clear();
    };
    for (auto& [panel, slot] : _tabCategories) slot.Clear();
    clearPages(_sharedWorlds);
    clearPages(_furniture);
    clearPages(_sharedBlueprints);
  }

  // clang-format off
  // --- Account
  RestRequest RequestNames(RestAnswer<NicknamesViewModel> done, RestFailure failed) override { return Get("/Nicknames", done, failed); }
  // A RestDone gets the status alone; the Post overload for it takes the text of the answer as it
  // is and drops it.
  RestRequest UpdatePlayerName(const UserNameEditModel& model, RestDone done, RestFailure failed) override { return Post("/Userinfo/UpdateUsername", Json::Print(model), done, failed); }
  RestRequest UpdateAuthorization(const UpdateAuthorizationEditModel& model, RestAnswer<LoginViewModel> done, RestFailure failed) override {
    // The caller's model is const, so the ClientId goes into a copy.
    UpdateAuthorizationEditModel mine = model;
    mine.ClientId = RestConnection::CLIENT_ID;
    // The new token is set before the caller's function runs, so requests started from that
    // function already find it in place. The lambda holds a bare this, so the client must still
    // exist when the answer is delivered.
    return Post("/Login/UpdateAuthorization", Json::Print(mine),
                Before(done, [this](const LoginViewModel& account) { _connection->SetToken(account.Token); }), failed);
  }

  // --- Coins and rewards
  RestRequest RequestCoins(RestAnswer<CoinsViewModel> done, RestFailure failed) override { return Get("/Coins", done, failed); }
  RestRequest RequestToAddCoins(const CoinsEditModel& model, RestAnswer<CoinsViewModel> done, RestFailure failed) override { return Post("/Coins", Json::Print(model), done, failed); }
  RestRequest RequestCoinsForQuests(const QuestRewardsEditModel& model, RestAnswer<CoinsViewModel> done, RestFailure failed) override { return Post("/QuestRewards", Json::Print(model), done, failed); }
  RestRequest RequestDailyReward(RestAnswer<DailyRewardViewModel> done, RestFailure failed) override { return Get("/DailyReward", done, failed); }
  // Nothing needs to be said in the body, so it is empty; the same goes for the other calls below
  // that pass {} there.
  RestRequest ClaimDailyReward(RestAnswer<CoinsViewModel> done, RestFailure failed) override { return Post("/DailyReward/Claim", {}, done, failed); }

  // --- Shops
  RestRequest RequestShopItems(RestAnswer<ItemsShopViewModel> done, RestFailure failed, bool update) override { return GetCached("/ItemsShop", _shopItems, done, failed, update); }
  // Leaves the remembered shop items as they are, unlike BuySkin, which updates its list.
  RestRequest BuyItem(const ItemsShopBuyEditModel& model, RestAnswer<CoinsViewModel> done, RestFailure failed) override { return Post("/ItemsShop/Buy", Json::Print(model), done, failed); }
  RestRequest RequestSkins(RestAnswer<SkinsViewModel> done, RestFailure failed, bool update) override { return GetCached("/Skins", _skins, done, failed, update); }
  RestRequest BuySkin(const SkinsBuyEditModel& model, RestAnswer<CoinsViewModel> done, RestFailure failed) override {
    // The slot is captured as a shared copy, the item by value, since the model belongs to the
    // caller and may be gone when the answer comes. The mark is set before the caller's function
    // runs, so a list it requests from memory already shows the skin as purchased.
    return Post("/Skins/Buy", Json::Print(model), Before(done, [slot = _skins, bought = model.Item](const auto&) {
                  // The list may not have been fetched yet, or may have been cleared while the
                  // purchase was under way.
                  if (!slot->ViewModel) return;
                  for (ShopSkin& skin : slot->ViewModel->Skins)
                    if (skin.Gender == bought.Gender && skin.SkinIndex == bought.SkinIndex) skin.IsPurchased = true;
                }), failed);
  }

  // --- Settings and the menu
  RestRequest RequestSocialInfo(RestAnswer<SocialViewModel> done, RestFailure failed, bool update) override { return GetCached("/Social", _social, done, failed, update); }
  RestRequest RequestRateUs(RestAnswer<RateUsViewModel> done, RestFailure failed, bool update) override { return GetCached("/RateUs", _rateUs, done, failed, update); }
  RestRequest RequestAdvertising(RestAnswer<AdvertisingViewModel> done, RestFailure failed, bool update) override { return GetCached("/Advertising", _advertising, done, failed, update); }
  RestRequest RequestSeasonEvents(RestAnswer<SeasonEventsViewModel> done, RestFailure failed, bool update) override { return GetCached("/SeasonEvents", _seasonEvents, done, failed, update); }
  RestRequest RequestPromo(RestAnswer<PromoViewModel> done, RestFailure failed, bool update) override { return GetCached("/Promo", _promo, done, failed, update); }
  RestRequest RequestVersionState(RestAnswer<VersionStateViewModel> done, RestFailure failed, bool update) override { return GetCached("/VersionState", _version, done, failed, update); }
  RestRequest RequestNews(int32_t newsId, RestAnswer<NewsViewModel> done, RestFailure failed, bool update) override { return GetCached("/news/" + Print(newsId), _cacheNews, done, failed, update); }

  // --- Games with others
  RestRequest RequestHost(const MultiplayerHostEditModel& model, RestAnswer<MultiplayerHostViewModel> done, RestFailure failed) override { return Get("/MultiplayerSettings/GetHost?multiplayerType=" + Print(model.MultiplayerType) + "&worldId=" + Print(model.WorldId), done, failed); }
  RestRequest RequestMultiplayerVisibility(RestAnswer<MultiplayerVisibilityViewModel> done, RestFailure failed, bool update) override { return GetCached("/MultiplayerSettings/GetVisibility", _multiplayerVisibility, done, failed, update); }
  // Goes through Get and not GetCached, so the numbers are asked for anew with each call.
  RestRequest RequestMultiplayerOnline(RestAnswer<MultiplayerOnlineViewModel> done, RestFailure failed) override { return Get("/MultiplayerOnline", done, failed); }
  RestRequest RequestBenchmark(RestAnswer<BenchmarkViewModel> done, RestFailure failed, bool update) override { return GetCached("/Benchmark", _benchmark, done, failed, update); }

  // --- Shared worlds
  RestRequest RequestTabCategories(TabPanel tabPanel, RestAnswer<TabCategoriesViewModel> done, RestFailure failed, bool update) override { return GetCached("/" + Print(tabPanel) + "/Categories", _tabCategories[tabPanel], done, failed, update); }
  // The false limits remembering to the categories entered by the constructor. RequestFurniture
  // passes false too, while RequestBlueprints passes true and remembers whatever category it is
  // asked for.
  RestRequest RequestWorlds(const SharedEditModel& model, RestAnswer<SharedViewModel<SharedWorldInfo>> done, RestFailure failed, bool update) override { return GetPage("/SharedWorlds", _sharedWorlds, false, model, done, failed, update); }
  RestRequest UploadSharedWorldInitialize(const UploadSharedWorldInitializeEditModel& model, RestAnswer<UploadSharedWorldInitializeViewModel> done, RestFailure failed) override { return Post("/UploadSharedWorld/Initialize", Json::Print(model), done, failed); }
  RestRequest UploadSharedWorldComplete(const UploadSharedWorldCompleteEditModel& model, RestDone done, RestFailure failed) override { return Post("/UploadSharedWorld/Complete", Json::Print(model), done, failed); }
  RestRequest BanUser(const std::string& worldId, RestDone done, RestFailure failed) override { return Post("/ModerateSharedWorlds/" + Print(worldId) + "/banuser", {}, done, failed); }
  RestRequest BanWorld(const std::string& worldId, RestDone done, RestFailure failed) override { return Post("/ModerateSharedWorlds/" + Print(worldId) + "/banworld", {}, done, failed); }

  // --- Shared building plans
  RestRequest RequestBlueprints(const SharedEditModel& model, RestAnswer<SharedViewModel<SharedBlueprintInfo>> done, RestFailure failed, bool update) override { return GetPage("/SharedBlueprints", _sharedBlueprints, true, model, done, failed, update); }
  RestRequest RequestAllBlueprintsIds(RestAnswer<AllBlueprintsIdsViewModel> done, RestFailure failed, bool update) override { return GetCached("/SharedBlueprints/AllIds", _allBlueprintsIds, done, failed, update); }
  RestRequest RequestCacheInfo(RestAnswer<CacheInfoViewModel> done, RestFailure failed, bool update) override { return GetCached("/Cacheinfo/Blueprints", _cacheInfo, done, failed, update); }
  RestRequest BuyBlueprint(const BuyBlueprintsEditModel& model, RestAnswer<CoinsViewModel> done, RestFailure failed) override {
    // The ids are copied for the time until the answer. They are numbers here but texts in the
    // pages, so 42 is looked up as "42".
    return Post("/SharedBlueprints/Buy", Json::Print(model), Before(done, [this, ids = model.Ids](const auto&) {
                  for (int64_t id : ids) SetPurchased(std::to_string(id));
                }), failed);
  }
  // Uses the same model as BuyBlueprint but marks nothing in the remembered pages.
  RestRequest StoreBlueprints(const BuyBlueprintsEditModel& model, RestAnswer<CoinsViewModel> done, RestFailure failed) override { return Post("/SharedBlueprints/Store", Json::Print(model), done, failed); }
  RestRequest BuyInstantBuildBlueprint(RestAnswer<CoinsViewModel> done, RestFailure failed) override { return Post("/SharedBlueprints/BuyInstantBuild", {}, done, failed); }
  RestRequest UnlockBlueprint(const std::string& category, RestAnswer<UnlockBlueprintViewModel> done, RestFailure failed) override {
    // The request names a category only; which blueprint was unlocked is known from the answer,
    // and an answer without one marks nothing.
    return Post("/SharedBlueprints/" + Print(category) + "/Unlock", {},
                Before(done, [this](const UnlockBlueprintViewModel& answer) {
                  if (answer.Blueprint) SetPurchased(answer.Blueprint->UniqeId);
                }), failed);
  }

  // --- Furniture
  RestRequest RequestFurniture(const SharedEditModel& model, RestAnswer<SharedViewModel<SharedFurnitureInfo>> done, RestFailure failed, bool update) override { return GetPage("/Furniture", _furniture, false, model, done, failed, update); }
  RestRequest FurnitureDownloaded(const std::string& furnitureId, RestDone done, RestFailure failed) override { return Post("/RateFurniture/" + Print(furnitureId) + "/Download", {}, done, failed); }
  RestRequest FurnitureLiked(const std::string& furnitureId, RestDone done, RestFailure failed) override { return Post("/RateFurniture/" + Print(furnitureId) + "/Like", {}, done, failed); }
  RestRequest UploadFurnitureInitialize(const UploadFurnitureInitializeEditModel& model, RestAnswer<UploadFurnitureInitializeViewModel> done, RestFailure failed) override { return Post("/UploadFurniture/Initialize", Json::Print(model), done, failed); }
  RestRequest UploadFurnitureComplete(const UploadFurnitureCompleteEditModel& model, RestDone done, RestFailure failed) override { return Post("/UploadFurniture/Complete", Json::Print(model), done, failed); }
  RestRequest BanFurniture(const std::string& furnitureId, RestDone done, RestFailure failed) override { return Post("/ModerateFurniture/" + Print(furnitureId) + "/banfurniture", {}, done, failed); }

  // --- Moderation; the text of the answer is for the moderator to read
  RestRequest RequestSharedWorldInfo(int64_t worldId, RestAnswer<SharedWorldModerationInfoViewModel> done, RestFailure failed) override { return Get("/SharedWorldsModeration/" + Print(worldId), done, failed); }
  // The name travels in the query and not in a body, so it has to go through the escaping Print.
  // With RestAnswer<std::string> the answer is handed over as raw text and is not parsed as JSON.
  RestRequest SharedWorldUpdateName(int64_t worldId, const std::string& name, RestAnswer<std::string> done, RestFailure failed) override { return Post("/SharedWorldsModeration/" + Print(worldId) + "/UpdateName?name=" + Print(name), {}, done, failed); }
  RestRequest SharedWorldUpdateScreenshot(const UpdateSharedWorldScreenshotEditModel& model, RestAnswer<std::string> done, RestFailure failed) override { return Post("/SharedWorldsModeration/UpdateScreenshot", Json::Print(model), done, failed); }
  RestRequest PublishSharedWorld(const PublishSharedWorldEditModel& model, RestAnswer<std::string> done, RestFailure failed) override { return Post("/SharedWorldsModeration/Publish", Json::Print(model), done, failed); }
  RestRequest DisableSharedWorld(int64_t worldId, RestAnswer<std::string> done, RestFailure failed) override { return Post("/SharedWorldsModeration/" + Print(worldId) + "/Disable", {}, done, failed); }
  RestRequest ForceUpdateSharedWorlds(RestAnswer<std::string> done, RestFailure failed) override { return Post("/SharedWorldsModeration/ForceUpdate", {}, done, failed); }
  RestRequest RequestSharedBlueprintInfo(int64_t blueprintId, RestAnswer<SharedBlueprintModerationInfoViewModel> done, RestFailure failed) override { return Get("/SharedBlueprintsModeration/" + Print(blueprintId), done, failed); }
  // The whole answer is a JSON list here; a null entry in it is skipped, so positions need not
  // match those in the text.
  RestRequest RequestAllSharedBlueprintsInfo(RestAnswer<std::vector<SharedBlueprintModerationInfoViewModel>> done, RestFailure failed) override { return Get("/SharedBlueprintsModeration", done, failed); }
  RestRequest SharedBlueprintUpdateMetaData(const UpdateSharedBlueprintMetaDataEditModel& model, RestAnswer<std::string> done, RestFailure failed) override { return Post("/SharedBlueprintsModeration/UpdateMetaData", Json::Print(model), done, failed); }
  RestRequest SharedBlueprintUpdateScreenshot(const UpdateSharedBlueprintScreenshotEditModel& model, RestAnswer<std::string> done, RestFailure failed) override { return Post("/SharedBlueprintsModeration/UpdateScreenshot", Json::Print(model), done, failed); }
  RestRequest PublishSharedBlueprint(const PublishSharedBlueprintEditModel& model, RestAnswer<std::string> done, RestFailure failed) override { return Post("/SharedBlueprintsModeration/Publish", Json::Print(model), done, failed); }
  RestRequest DisableSharedBlueprint(int64_t blueprintId, RestAnswer<std::string> done, RestFailure failed) override { return Post("/SharedBlueprintsModeration/" + Print(blueprintId) + "/Disable", {}, done, failed); }
  RestRequest ForceUpdateSharedBlueprints(RestAnswer<std::string> done, RestFailure failed) override { return Post("/SharedBlueprintsModeration/ForceUpdate", {}, done, failed); }
  RestRequest UpdateBlueprintsCache(const UpdateSharedBlueprintCacheEditModel& model, RestAnswer<std::string> done, RestFailure failed) override { return Post("/SharedBlueprintsModeration/UpdateCache", Json::Print(model), done, failed); }
  RestRequest RequestFurnitureInfo(int64_t furnitureId, RestAnswer<FurnitureModerationInfoViewModel> done, RestFailure failed) override { return Get("/FurnitureModeration/" + Print(furnitureId), done, failed); }
  RestRequest FurnitureUpdateName(int64_t furnitureId, const std::string& name, RestAnswer<std::string> done, RestFailure failed) override { return Post("/FurnitureModeration/" + Print(furnitureId) + "/UpdateName?name=" + Print(name), {}, done, failed); }
  RestRequest FurnitureUpdateSortingId(int64_t furnitureId, int32_t sortingId, RestAnswer<std::string> done, RestFailure failed) override { return Post("/FurnitureModeration/" + Print(furnitureId) + "/UpdateSortingId?sortingId=" + Print(sortingId), {}, done, failed); }
  RestRequest FurnitureUpdateScreenshot(const UpdateFurnitureScreenshotEditModel& model, RestAnswer<std::string> done, RestFailure failed) override { return Post("/FurnitureModeration/UpdateScreenshot", Json::Print(model), done, failed); }
  RestRequest PublishFurniture(const PublishFurnitureEditModel& model, RestAnswer<std::string> done, RestFailure failed) override { return Post("/FurnitureModeration/Publish", Json::Print(model), done, failed); }
  RestRequest DisableFurniture(int64_t furnitureId, RestAnswer<std::string> done, RestFailure failed) override { return Post("/FurnitureModeration/" + Print(furnitureId) + "/Disable", {}, done, failed); }
  RestRequest ForceUpdateFurniture(RestAnswer<std::string> done, RestFailure failed) override { return Post("/FurnitureModeration/ForceUpdate", {}, done, failed); }

  // --- Reports that need no answer
  void WorldDownloaded(const std::string& worldId, RestDone done) override { Post("/Ratesharedworld/" + Print(worldId) + "/Download", {}, done, {}); }
  // The returned request is dropped, so the caller cannot cancel a report. The failure function is
  // empty, and RESTApiRequest::Fail then calls nothing.
  void WorldLiked(const std::string& worldId, RestDone done) override { Post("/Ratesharedworld/" + Print(worldId) + "/Like", {}, done, {}); }
  void BlueprintDownloaded(const std::string& blueprintId, RestDone done) override { Post("/Ratesharedblueprint/" + Print(blueprintId) + "/Download", {}, done, {}); }
  void BlueprintLiked(const std::string& blueprintId, RestDone done) override { Post("/RateSharedBlueprint/" + Print(blueprintId) + "/Like", {}, done, {}); }
  // Changes memory first and does not wait for the service, so the new icon shows at once. A world
  // can be in several categories, which is why all remembered pages are searched; within one page
  // the first match is enough.
  void UpdateWordIconDigest(const std::string& worldId, const std::string& iconDigest) override {
    for (auto& [category, pages] : _sharedWorlds)
      for (auto& [end, slot] : pages) {
        if (!slot->ViewModel) continue;
        auto& worlds = slot->ViewModel->Infos;
        const auto world = std::ranges::find(worlds, worldId, &SharedWorldInfo::UniqeId);
        if (world != worlds.end()) world->ServerIconDigest = iconDigest;
      }
    // The id is a text in the pages but a number in the request: "1234" becomes 1234, and a text
    // that is no number becomes 0.
    const UpdateIconDigestEditModel model{Engine::ReadNumber<int64_t>(worldId).value_or(0), iconDigest};
    Post("/SharedWorlds/UpdateIconDigest", Json::Print(model), RestDone(), {});
  }
  // clang-format on

 protected:
  // Asks for the root address with an empty answer function, so the caller can hear only of a
  // failure.
  RestRequest Refuse(RestFailure failed) override { return Get("/", RestAnswer<std::string>(), std::move(failed)); }

 private:
  // Reads an answer on the thread of the transfers. `done` itself stays on the main thread.
  template <class T>
  static RESTApiRequest::Reader Reading(RestAnswer<T> done) {
    // Copies of this reader share one done through the pointer, so copying it on another thread
    // does not copy what the caller's function has captured.
    return [done = std::make_shared<RestAnswer<T>>(std::move(done))](int64_t status, std::string_view text) {
      // An invalid text throws here, before there is a function for the main thread. The record
      // sits behind a pointer because std::function needs something copyable, and this way copies
      // stay cheap.
      const auto answer = std::make_shared<T>(Parse<T>(text));
      return [done, status, answer] {
        if (*done) (*done)(status, *answer);
      };
    };
  }
  template <class T>
  static T Parse(std::string_view text) {
    // A text is passed on untouched, so an answer that is not JSON is no error for calls that want
    // a std::string.
    if constexpr (std::is_same_v<T, std::string>) {
      return std::string(text);
    } else {
      // An empty text is no valid JSON and would make Json::Parse throw, so it yields a default
      // record instead, as an answer with status 204 needs.
      return text.empty() ? T() : Json::Parse<T>(text);
    }
  }

  template <class T, class F>
  static RestAnswer<T> Before(RestAnswer<T> done, F first) {
    // Puts first ahead of the caller's function, and runs it even if the caller gave none. If
    // first throws, done is not reached, and RESTApiRequest::Complete turns the exception into a
    // failure.
    return [done = std::move(done), first](int64_t status, const T& answer) {
      first(answer);
      if (done) done(status, answer);
    };
  }

  template <class T>
  RestRequest Get(const std::string& path, const RestAnswer<T>& done, RestFailure failed) {
    // T comes from the type of done, so the callback a caller passes decides how the answer is
    // parsed.
    return _connection->Start("GET", path, {}, Reading<T>(done), std::move(failed));
  }
  template <class T>
  RestRequest Post(const std::string& path, const std::string& body, const RestAnswer<T>& done, RestFailure failed) {
    return _connection->Start("POST", path, body, Reading<T>(done), std::move(failed));
  }
  RestRequest Post(const std::string& path, const std::string& body, const RestDone& done, RestFailure failed) {
    // Wraps the function as one for a std::string answer, so any text the service sends back is
    // accepted and ignored.
    return Post(path, body, RestAnswer<std::string>([done](int64_t status, const std::string&) {
                  if (done) done(status);
                }),
                std::move(failed));
  }

  // Returns the remembered answer, or asks the service. An answer without content (204) is remembered, too; an empty
  // text is not.
  template <class T>
  RestRequest GetCached(const std::string& path, const Slot<T>& slot, const RestAnswer<T>& done, RestFailure failed,
                        bool update) {
    // known is a second owner of the answer, so the record outlives the call of done even if done
    // clears or refills the slot.
    if (const std::shared_ptr<T> known = slot->ViewModel; known && !update) {
      // The caller's function runs before this method returns, so it cannot yet rely on the
      // request it will be given. RestFromCache takes the place of the HTTP status.
      if (done) done(RestFromCache, *known);
      return std::make_shared<KnownAnswer>();
    }
    // Until the new answer arrives the slot keeps its old one, and a failed update leaves that in
    // place. The slot is captured by value, which keeps the wrapper alive as long as the request.
    auto read = [slot, done = std::make_shared<RestAnswer<T>>(done)](int64_t status, std::string_view text) {
      const auto answer = std::make_shared<T>(Parse<T>(text));
      // Worked out here because the inner function does not carry the text. Status 204 without
      // text is kept, 200 with "{}" is kept, and 200 without text is delivered as a default record
      // but not kept.
      const bool isKept = status == 204 || !text.empty();
      return [slot, done, status, answer, isKept] {
        // Stored before done runs, so a request made from inside done is answered from memory.
        // Slot and caller share one record, and a later purchase mark changes that same record.
        if (isKept) slot->ViewModel = answer;
        if (*done) (*done)(status, *answer);
      };
    };
    return _connection->Start("GET", path, {}, std::move(read), std::move(failed));
  }

  // Gets a page of a catalogue. Searches always ask the service, and so do categories that are not remembered.
  template <class T>
  RestRequest GetPage(const std::string& list, Pages<T>& pages, bool isAnyKept, const SharedEditModel& model,
                      const RestAnswer<SharedViewModel<T>>& done, RestFailure failed, bool update) {
    // For category TopLikes from 0 to 20, the list "/SharedWorlds" gives
    // "/SharedWorlds?category=TopLikes&pageStartIndex=0&pageEndIndex=20".
    const std::string path = list + "?category=" + Print(model.Category) +
                             "&pageStartIndex=" + Print(model.PageStartIndex) +
                             "&pageEndIndex=" + Print(model.PageEndIndex);
    // Tests with contains because indexing would create the entry and so make the category a
    // remembered one from then on.
    if (!model.SearchString.empty() || (!isAnyKept && !pages.contains(model.Category)))
      return Get(path + "&searchString=" + Print(model.SearchString), done, std::move(failed));
    // Creates the slot at the first request for a page. The start is not part of the key, so
    // callers must use the same start for a given end: 0 to 20 and 10 to 20 would share one slot.
    return GetCached(path, pages[model.Category][model.PageEndIndex], done, std::move(failed), update);
  }

  // Does not stop at the first match, as one blueprint can stand in several categories and pages,
  // and each remembered copy has its own flag. Pages without an answer are passed over.
  void SetPurchased(const std::string& blueprintId) {
    for (auto& [category, pages] : _sharedBlueprints)
      for (auto& [end, slot] : pages)
        if (slot->ViewModel)
          for (SharedBlueprintInfo& blueprint : slot->ViewModel->Infos)
            if (blueprint.UniqeId == blueprintId) blueprint.IsPurchased = true;
  }

  const std::unique_ptr<RestConnection> _connection;

  Slot<SocialViewModel> _social;
  Slot<MultiplayerVisibilityViewModel> _multiplayerVisibility;
  Slot<AdvertisingViewModel> _advertising;
  Slot<SeasonEventsViewModel> _seasonEvents;
  Slot<PromoViewModel> _promo;
  Slot<SkinsViewModel> _skins;
  Slot<AllBlueprintsIdsViewModel> _allBlueprintsIds;
  Slot<ItemsShopViewModel> _shopItems;
  Slot<VersionStateViewModel> _version;
  Slot<BenchmarkViewModel> _benchmark;
  Slot<CacheInfoViewModel> _cacheInfo;
  Slot<NewsViewModel> _cacheNews;  // the latest answer, whatever number of news was asked for
  Slot<RateUsViewModel> _rateUs;
  // Entries appear when a panel is first asked for, since RequestTabCategories indexes the map.
  std::map<TabPanel, Slot<TabCategoriesViewModel>> _tabCategories;
  Pages<SharedWorldInfo> _sharedWorlds;  // only the categories that have an entry are remembered
  Pages<SharedFurnitureInfo> _furniture;
  Pages<SharedBlueprintInfo> _sharedBlueprints;  // every category is remembered
};

}  // namespace

// RestApiClient is hidden in the unnamed namespace, so other files get one through this function
// and know it by its interface. The client takes over the connection and keeps it until its own
// end.
std::unique_ptr<IRestApiClient> MakeRestApiClient(std::unique_ptr<RestConnection> connection) {
  return std::make_unique<RestApiClient>(std::move(connection));
}

}  // namespace Qel::Quarvo
