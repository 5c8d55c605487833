/*
 * Fills one scrolling list of worlds from two sources, the saved worlds in the DataCache and the
 * pages of a catalogue. Opening, choosing a tab and changing the search word can lead to
 * GetWorlds, which reads the saved worlds first and then goes on to ShowLocalWorlds or
 * RequestPage; both end in CreateBanners. Category, page and search word live in the options
 * record that _filter points to while the panel is open. CancelRequest raises _asked, and an
 * answer that carries an older number is dropped. When the last banner of a full page is updated,
 * OnBannerUpdated asks for the next page.
 */
#include "ui/menu/WorldsBannersPanel.h"

#include <algorithm>

#include "engine/text/UpperCase.h"
#include "kitlo/enums/AnyCase.h"
#include "persistence/worlds/DataCache.h"
#include "persistence/worlds/PureWorldNameHelper.h"
#include "persistence/worlds/WorldHelper.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/INetworkContainer.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

// The list of this device follows what is typed: if it only changed when the field loses the focus, it would do so
// under the finger that goes for a world. The service is asked for whole words.
void WorldsBannersPanel::OnCreate() {
  BaseBannersPanel::OnCreate();
  WhileThere(Search->TextChanged.Subscribe([this](const std::string& text) {
    if (IsOfThisDevice()) ProcessSearchField(text);
  }));
  Engine::ObjectRef tabs;
  Bind("Tabs", tabs);
  _tabGroup = tabs->Add<DynamicTabGroup>();
  WhileThere(_tabGroup->TabSelected.Subscribe([this](const std::string& category) { OnTabSelected(category); }));
}

void WorldsBannersPanel::Open(PanelParams options) {
  // Whoever comes back to this list may have copied worlds into their folder meanwhile.
  if (options && options == Options()) _container.DataCache()->Invalidate();
  _filter = As<WorldsPanelOptions>(options);
  if (!_filter) _filter = std::make_shared<WorldsPanelOptions>();
  // The base class takes the new options here, so the comparison with Options() has to stand
  // above: it needs the record of the last opening.
  BaseBannersPanel::Open(std::move(options));
  const SharedEditModel& shared = _filter->SharedWorlds;
  const bool isMultiplayer = _filter->GameMode == GameMode::Multiplayer;
  const bool hasTabs = !shared.Category.empty() && !isMultiplayer;
  ShowTitle();
  _tabGroup->SetState(hasTabs);
  _tabGroup->Reset();
  ShowSearch(shared.Category.empty() ||
             Engine::ToPlainCapitals(shared.Category) == Engine::ToPlainCapitals(SearchCategory));
  // Zero stops paging until StartAtFirstPage sets a number.
  _expectedBannersOnScrollUpdate = 0;
  if (!hasTabs) return GetWorlds();
  // With tabs, Open asks for no worlds itself: the list comes when TabSelected reaches
  // OnTabSelected.
  if (_tabGroup->TabsInitialized()) return _tabGroup->SelectTab(shared.Category);
  std::vector<LocalDynamicTabs> own{{MyDownloadsCategory, UIElement::DownloadedWorlds, "Ui/Down"},
                                    {SearchCategory, UIElement::Search, "Ui/Search"}};
  // Gives the order MyDownloads, Upload, Search; without a service there is no Upload.
  if (HasService()) own.insert(own.begin() + 1, {UploadCategory, UIElement::UploadWorld, "Ui/New"});
  _tabGroup->CreateTabs(TabPanel::SharedWorlds, std::move(own), shared.Category);
}

void WorldsBannersPanel::Close(bool bySystemButton) {
  if (!IsOpen()) return;
  // Emptied first: OnTabSelected, ProcessSearchField and late answers test _filter and return, so
  // nothing that the steps below set off can fill the list again.
  _filter = nullptr;
  CancelRequest();
  _tabGroup->Close();
  _onlineData.reset();
  _localWorlds.clear();
  BaseBannersPanel::Close(bySystemButton);
  Clear();
  ClearBanners();
}

// The record outlives this screen: after a visit to a world the whole list is shown, and that world comes first.
void WorldsBannersPanel::OnDestroy() {
  // Taken from Options(), since Close has set _filter to null.
  const auto filter = As<WorldsPanelOptions>(Options());
  if (filter && filter->SharedWorlds.Category.empty()) filter->SharedWorlds.SearchString.clear();
}

// Whoever looks for a creative world among those of survival reads why it is not there.
void WorldsBannersPanel::ShowTitle() {
  const std::vector<GameType>& types = _filter->WorldType;
  const bool isMultiplayer = _filter->GameMode == GameMode::Multiplayer;
  SetText("Title", isMultiplayer                             ? "@MapsHeader"
                   : !_filter->SharedWorlds.Category.empty() ? "@Worlds"
                   : types.size() != 1                       ? "@MyWorlds"
                   : types.front() == GameType::Survival     ? "@SurviveButton"
                                                             : "@CreativeButton");
}

// --- Categories and pages

// None: the worlds of this device, or a category that the game does not know.
SharedWorldSortType WorldsBannersPanel::GetCategory() const {
  const auto type =
      _filter ? KitloCore::FromNameInAnyCase<SharedWorldSortType>(_filter->SharedWorlds.Category) : std::nullopt;
  return type.value_or(SharedWorldSortType::None);
}

// MyDownloads and Upload have tabs, yet are filled from saved worlds. Case matters here, unlike in
// GetCategory.
bool WorldsBannersPanel::IsOfThisDevice() const {
  if (!_filter) return false;
  const std::string& category = _filter->SharedWorlds.Category;
  return category.empty() || category == UploadCategory || category == MyDownloadsCategory;
}

void WorldsBannersPanel::ShowSearch(bool on) {
  const std::string& text = _filter->SharedWorlds.SearchString;
  Search->Object().SetActive(on);
  // SetSilently and the qualified call of the base class go round the override of
  // ProcessSearchField, which could start a request of its own.
  Search->SetSilently(text);
  BaseBannersPanel::ProcessSearchField(text);
  if (!on) SetShown("Erase", false);
}

// Pages count from 1 with both ends included, so 1 to 35 are 35 worlds. The same number is the
// length at which the list asks for more.
void WorldsBannersPanel::StartAtFirstPage() {
  _filter->SharedWorlds.PageStartIndex = 1;
  _filter->SharedWorlds.PageEndIndex = _expectedBannersOnScrollUpdate = BannersPerRequest;
}

void WorldsBannersPanel::OnTabSelected(const std::string& category) {
  if (!_filter) return;
  SharedEditModel& shared = _filter->SharedWorlds;
  // Compared before the category is overwritten; the same tab chosen again does not go back to the
  // top.
  if (category != shared.Category) BeginAtTop();
  shared.Category = category;
  StartAtFirstPage();
  const bool isSearching = category == SearchCategory;
  // Cleared before ShowSearch copies the word into the field.
  if (!isSearching) shared.SearchString.clear();
  ShowSearch(isSearching || category.empty());
  if (category == UploadCategory) _filter->WorldType = {GameType::Creative, GameType::Survival};
  // GetWorlds cancels as well, but an empty search does not get there, and the page of the tab
  // just left would still arrive.
  CancelRequest();
  ClearBanners();
  if (!isSearching || !shared.SearchString.empty()) GetWorlds();
}

void WorldsBannersPanel::GetWorlds() {
  // Has to come before the lambda copies _asked: a copy made earlier would fail the test below,
  // and the list would stay empty.
  CancelRequest();
  _container.DataCache()->Prepare([this, self = Root(), asked = _asked] {
    if (!self || !_filter || asked != _asked) return;
    // Read for the catalogue too, because CreateBanners looks here for saved copies of its worlds.
    _localWorlds = _container.DataCache()->GetGameDatas();
    IsOfThisDevice() ? ShowLocalWorlds() : RequestPage();
  });
}

bool WorldsBannersPanel::HasService() const { return _container.NetRoot() && _container.NetRoot()->HasService(); }

// Whether a saved world stands among the player's own. Those that he has downloaded have a tab of the catalogue, and
// stand here without one: he may have built in them.
bool WorldsBannersPanel::IsOwn(const WorldData& world) const {
  return !world.SharedInfo.IsShared() || (world.MultiplayerType == MultiplayerType::None && !HasService());
}

// A world that has got another type since the list was opened from the menu would seem to be lost: from then on this
// list shows all types.
void WorldsBannersPanel::KeepChangedInSight() {
  std::vector<GameType>& types = _filter->WorldType;
  if (!_filter->SharedWorlds.Category.empty() || types.size() != 1) return;
  const int others = int(std::ranges::count_if(_localWorlds, [&](const DataPtr& game) {
    return game->WorldData.GameType != types.front() && IsOwn(game->WorldData);
  }));
  // A negative number means not counted yet. Example: a Survival list opens beside 2 Creative
  // worlds and stores 2. When one of its own worlds becomes Creative the count is 3, which is more
  // than 2, so Creative is added.
  if (_filter->OtherWorlds < 0) _filter->OtherWorlds = others;
  // Appended, not put first, because ShowCreatePanel and GetBannerOptions take front() as the
  // type.
  if (others > _filter->OtherWorlds)
    types.push_back(types.front() == GameType::Survival ? GameType::Creative : GameType::Survival);
}

void WorldsBannersPanel::ShowLocalWorlds() {
  // May add a second type, so it precedes the title and the filter: {Survival} reads
  // "@SurviveButton", both types read "@MyWorlds".
  KeepChangedInSight();
  ShowTitle();
  const std::vector<GameType>& types = _filter->WorldType;
  const bool areDownloads = _filter->SharedWorlds.Category == MyDownloadsCategory;
  // The word and the names pass through the same ToPlainCapitals before they are compared. An
  // empty word is found in each name, so it leaves nothing out.
  const std::string wanted = Engine::ToPlainCapitals(_filter->SharedWorlds.SearchString);
  std::vector<DataPtr> worlds;
  for (const DataPtr& game : _localWorlds) {
    const WorldData& world = game->WorldData;
    const bool isListed = areDownloads ? world.MultiplayerType == MultiplayerType::None && world.SharedInfo.IsDownloaded
                                       : std::ranges::find(types, world.GameType) != types.end() && IsOwn(world);
    if (isListed &&
        Engine::ToPlainCapitals(PureWorldNameHelper::GetPureWorldName(world)).find(wanted) != std::string::npos)
      worlds.push_back(game);
  }
  const bool isMissing = worlds.empty() && !wanted.empty();
  // The notice comes at the first miss of a series. If "cas" finds a world and "casx" does not, it
  // is shown; "casxy" then meets _isMissing already true and stays quiet.
  if (isMissing && !std::exchange(_isMissing, isMissing))
    UIManager::Instance().ShowNotice(UIElement::BlueprintNotFound);
  _isMissing = isMissing;
  WorldHelper::SortWorldsByLastPlayedTime(worlds);
  ClearBanners();
  CreateBanners(std::move(worlds));
}

// Ends what belongs to the list so far. Raising _asked also covers callbacks that are not
// cancelled here, such as the one given to Prepare.
void WorldsBannersPanel::CancelRequest() {
  SetShown("Nothing", false);
  ++_asked;
  _requestOnlineTask.Stop();
  if (const RestRequest request = std::exchange(_request, nullptr)) request->Cancel();
  UIManager::Instance().SpinnerPanel.Close();
}

void WorldsBannersPanel::RequestPage() {
  PregeneratedWorldsController* catalogue = _container.Network()->PregeneratedWorlds();
  if (!catalogue) return SetShown("Nothing", Banners.ItemCount() == 0);
  const SharedEditModel& shared = _filter->SharedWorlds;
  // _asked is copied, not raised: a further page belongs to the same list as those before it.
  const auto isWanted = [this, self = Root(), asked = _asked] { return self && _filter && asked == _asked; };
  const RestRequest request = catalogue->GetList(
      shared.PageStartIndex, shared.PageEndIndex, _filter->GameMode == GameMode::Multiplayer,
      {.Category = shared.Category, .SearchString = shared.SearchString},
      [this, isWanted](PregeneratedWorldsController::WorldList worlds, int64_t) {
        if (isWanted()) OnPage(std::move(worlds));
      },
      [this, isWanted](int64_t) {
        if (!isWanted()) return;
        UIManager::Instance().SpinnerPanel.Close();
        SetShown("Nothing", Banners.ItemCount() == 0);
        // Page one has none before it to turn back to. For a later page OnBannerUpdated has
        // already moved the indexes on; left there, the failed page would be skipped.
        if (_expectedBannersOnScrollUpdate == 0 || _filter->SharedWorlds.PageStartIndex == 1) return;
        _expectedBannersOnScrollUpdate = _filter->SharedWorlds.TurnPages(-1);  // the list's end requests it again
      });
  // The answer may have come inside GetList. The spinner has then been closed already, and one
  // opened here would stay.
  if (!request || request->IsDone() || !isWanted()) return;
  _request = request;
  UIManager::Instance().SpinnerPanel.Open({.Request = request, .Mode = Spinner::VisibilityMode::WithUnblockedHeader});
}

void WorldsBannersPanel::OnPage(PregeneratedWorldsController::WorldList worlds) {
  _request = nullptr;
  UIManager::Instance().SpinnerPanel.Close();
  if (worlds.empty() && !_filter->SharedWorlds.SearchString.empty())
    UIManager::Instance().ShowNotice(UIElement::BlueprintNotFound);
  CreateBanners(std::move(worlds));
  if (_filter->GameMode != GameMode::Multiplayer) return;
  // The new loop asks at once, so banners just added need not wait out the rest of the 60 s;
  // stopping the old one keeps it to one loop.
  _requestOnlineTask.Stop();
  _requestOnlineTask = StartRoutine(RequestOnline());
}

void WorldsBannersPanel::ProcessSearchField(const std::string& text) {
  BaseBannersPanel::ProcessSearchField(text);
  if (!_filter) return;
  SharedEditModel& shared = _filter->SharedWorlds;
  const SharedWorldSortType category = GetCategory();
  // For these lists one letter is the least length handed to WordsToSearch; elsewhere it is three.
  const bool isQuick = _filter->GameMode == GameMode::Singleplayer &&
                       (shared.Category.empty() || category == SharedWorldSortType::EditorsChoice ||
                        category == SharedWorldSortType::MyDownloads);
  const std::string wanted =
      WordsToSearch(text, isQuick ? MinSingleplayerSearchStringLength : MinMultiplayerSearchStringLength);
  // A change of case alone starts no search: "Castle" after "castle" ends here.
  if (Engine::ToCapitals(wanted) == Engine::ToCapitals(shared.SearchString)) return;
  shared.SearchString = wanted;
  BeginAtTop();
  StartAtFirstPage();
  // ShowLocalWorlds clears the banners once the new ones are ready, so the old ones may stay until
  // then. Catalogue pages are appended, so there the list is emptied first, and an empty word
  // leaves it empty.
  if (shared.Category.empty()) return GetWorlds();
  ClearBanners();
  CancelRequest();
  if (!wanted.empty()) GetWorlds();
}

// --- Numbers of players online

Engine::Routine WorldsBannersPanel::RequestOnline() {
  // The wait is the step of the loop, so the first request goes out without delay. A failed one is
  // ignored: the last numbers stay until a later round succeeds.
  for (;; co_await Engine::Seconds(RequestOnlineTimeout))
    _container.RestApiClient()->RequestMultiplayerOnline(
        [this, self = Root(), asked = _asked](int64_t, const MultiplayerOnlineViewModel& answer) {
          if (!self || !_filter || asked != _asked) return;
          // Kept for banners made later, which get it through GetBannerOptions; those in view are
          // told directly.
          _onlineData = answer;
          for (const WorldsGrid::Holder& holder : Banners.GetVisibleHolders())
            holder.Banner->SetOnline(answer.PlayersIn(holder.Banner->SharedWorldId()));
        },
        [](int64_t, const ErrorViewModel&) {});
}

// --- Banners

void WorldsBannersPanel::CreateBanners(std::vector<DataPtr> worlds) {
  const SharedWorldSortType category = GetCategory();
  // One shared world may have several saved copies; the one played last is taken, and at equal
  // times the first found. The pointer leads into _localWorlds and holds while that list is
  // unchanged.
  const auto findCopy = [this](const WorldData& shared) {
    const WorldData* newest = nullptr;
    for (const DataPtr& local : _localWorlds)
      if (const WorldData& copy = local->WorldData;
          copy.SharedInfo.IsShared() && copy.SharedInfo.UniqeId == shared.SharedInfo.UniqeId &&
          copy.MultiplayerType == shared.MultiplayerType && (!newest || copy.LastTimePlayed > newest->LastTimePlayed))
        newest = &copy;
    return newest;
  };
  for (const DataPtr& world : worlds) {
    if (IsOfThisDevice() || category == SharedWorldSortType::None) {
      world->WorldData.SharedInfo.SharingType = category;
    } else if (const WorldData* copy = findCopy(world->WorldData)) {
      // The catalogue's entry takes the id of the saved copy before the base class makes a banner
      // from it.
      world->WorldData.SharedInfo.IsDownloaded = true;
      world->WorldData.WorldId = copy->WorldId;
    }
  }
  BaseBannersPanel::CreateBanners(std::move(worlds));
  // ItemCount covers the whole list, not this page, so an empty later page does not show
  // "Nothing".
  SetShown("Nothing", Banners.ItemCount() == 0);
}

void WorldsBannersPanel::OnBannerUpdated(const WorldsGrid::Holder& holder, DataPtr& data, int index) {
  BaseBannersPanel::OnBannerUpdated(holder, data, index);
  const int count = Banners.ItemCount();
  // With 35 expected, the banner of index 34 in a list of 35 goes on; a list of 20 has no further
  // page.
  if (IsCreateButtonPresent() || count != index + 1 || count != _expectedBannersOnScrollUpdate) return;
  // Turned before the request, which reads the new indexes. If the same banner is updated again
  // meanwhile, the length no longer matches and no second request goes out.
  _expectedBannersOnScrollUpdate = _filter->SharedWorlds.TurnPages(1);
  if (!IsOfThisDevice()) RequestPage();
}

bool WorldsBannersPanel::IsCreateButtonPresent() const {
  return _filter && _filter->GameMode == GameMode::Singleplayer && _filter->SharedWorlds.Category.empty();
}

std::unique_ptr<IBannerOptions<GameData>> WorldsBannersPanel::GetBannerOptions(const DataPtr& data) {
  auto options = std::make_unique<WorldBannerOptions>();
  // Null data stands for the button that makes a new world, hence the tests of data below.
  options->IsCreateNewButton = !data;
  options->Data = data;
  const bool isDownload = IsOfThisDevice() && data && data->WorldData.SharedInfo.IsShared();
  options->Category = isDownload ? SharedWorldSortType::MyDownloads : GetCategory();
  options->GameMode = _filter->GameMode;
  options->GameType = _filter->WorldType.empty() ? GameType::Survival : _filter->WorldType.front();
  // Until the first answer there is no number to show, which is not the same as zero players.
  options->ShowOnline = data && _onlineData;
  if (options->ShowOnline) options->Online = _onlineData->PlayersIn(data->WorldData.SharedInfo.UniqeId);
  return options;
}

void WorldsBannersPanel::ShowCreatePanel() {
  WorldSettings settings;
  // Without a type in the filter, the default of WorldSettings stays.
  if (!_filter->WorldType.empty()) settings.GameType = _filter->WorldType.front();
  settings.NotifyAboutCreativeLimitations = true;
  UIManager::Instance().Show(PanelType::WorldSettingsPanel, std::move(settings));
}

// --- For scripted play

void WorldsBannersPanel::PutSearchBarString(const std::string& value) {
  // On a list of saved worlds TextChanged may already start the search. The call below serves the
  // catalogue, and ends early if the word is no longer new.
  Search->SetText(value);
  ProcessSearchField(value);
}

// Of several banners with the same name the first in view is taken. Null makes SelectWorld and
// ClickEdit do nothing.
WorldBanner* WorldsBannersPanel::FindBanner(std::string_view worldName) const {
  for (const WorldsGrid::Holder& holder : Banners.GetVisibleHolders())
    if (holder.Banner->WorldNameString() == worldName) return holder.Banner.Get();
  return nullptr;
}

void WorldsBannersPanel::SelectWorld(std::string_view worldName) {
  if (WorldBanner* banner = FindBanner(worldName)) banner->Select();
}

void WorldsBannersPanel::ClickEdit(std::string_view worldName) {
  if (WorldBanner* banner = FindBanner(worldName)) banner->ClickEdit();
}

}  // namespace Qel::Quarvo
