// Worlds in a list. Without a category: those of one kind that are on this device, the last one played first, and at
// their end the way to a new one. With one: the catalogue of worlds that players share, page by page, behind tabs; for
// games with others one category alone, with the players who are there now. Main thread.
#pragma once

#include "shell/ports/PregeneratedWorldsController.h"
#include "ui/framework/PlayTests.h"
#include "ui/menu/WorldBanner.h"
#include "ui/widgets/BaseBannersPanel.h"
#include "ui/widgets/DynamicTabs.h"

namespace Qel::Quarvo {

class IServiceLocator;

class WorldsBannersPanel final : public BaseBannersPanel<GameData, WorldBanner>, public IPlayTestWorldsBannersPanel {
 public:
  static constexpr PanelType TYPE = PanelType::WorldsBannersPanel;
  explicit WorldsBannersPanel(IServiceLocator& container) : BaseBannersPanel("UI/WorldBanner"), _container(container) {}

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Image; }
  void Open(PanelParams options) override;  // WorldsPanelOptions; keeps the tab, the page and the search in them
  void Close(bool bySystemButton) override;

  // For scripted play. Names are those that are shown; only banners in view can be pressed.
  void PutSearchBarString(const std::string& value) override;
  void ClickNewWorld() override { ShowCreatePanel(); }
  void ClickCreate() override { ShowCreatePanel(); }
  void SelectWorld(std::string_view worldName) override;
  void ClickEdit(std::string_view worldName) override;

 protected:
  void OnCreate() override;
  void OnDestroy() override;
  std::unique_ptr<IBannerOptions<GameData>> GetBannerOptions(const DataPtr& data) override;
  void OnBannerUpdated(const Grid::Holder& holder, DataPtr& data, int index) override;
  void CreateBanners(std::vector<DataPtr> worlds) override;
  bool IsCreateButtonPresent() const override;
  void ShowCreatePanel() override;
  void ProcessSearchField(const std::string& text) override;

 private:
  using WorldsGrid = Grid;

  static constexpr const char *MyDownloadsCategory = "MyDownloads", *UploadCategory = "Upload",
                              *SearchCategory = "Search";
  static constexpr int BannersPerRequest = 35, MinMultiplayerSearchStringLength = 3,
                       MinSingleplayerSearchStringLength = 1;
  static constexpr float RequestOnlineTimeout = 60;  // s

  SharedWorldSortType GetCategory() const;
  bool IsOfThisDevice() const;  // whether the list shows saved worlds
  void OnTabSelected(const std::string& category);
  void StartAtFirstPage();
  void ShowSearch(bool on);
  void ShowTitle();
  void GetWorlds();
  void KeepChangedInSight();
  void ShowLocalWorlds();
  void RequestPage();
  void CancelRequest();
  void OnPage(PregeneratedWorldsController::WorldList worlds);
  Engine::Routine RequestOnline();
  WorldBanner* FindBanner(std::string_view worldName) const;

  IServiceLocator& _container;
  Engine::Ref<DynamicTabGroup> _tabGroup;
  std::shared_ptr<WorldsPanelOptions> _filter;  // null while it is closed
  RestRequest _request;
  int _asked = 0;  // the number of the last list that was asked for; others are no longer wanted
  Engine::RunRef _requestOnlineTask;
  std::vector<DataPtr> _localWorlds;
  std::optional<MultiplayerOnlineViewModel> _onlineData;
  int _expectedBannersOnScrollUpdate = 0;  // banners after which the end of the list requests the next page; 0: none
  bool _isMissing = false;                 // the search has found nothing
};

}  // namespace Qel::Quarvo
