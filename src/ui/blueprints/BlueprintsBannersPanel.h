// The building plans to choose from: the game's own, the player's, and what others share. Main thread.
#pragma once

#include "ui/blueprints/BlueprintBanner.h"
#include "ui/widgets/CatalogueBannersPanel.h"

namespace Qel::Quarvo {

// The base brings the tabs, the search field and the grid of banners; this class supplies their
// plans through the overrides below. Saved plans are read afresh at each opening, so changes made
// in other screens show up the next time.
class BlueprintsBannersPanel final : public CatalogueBannersPanel<const Blueprint, BlueprintBanner>,
                                     public IPlayTestBlueprintsPanel {
 public:
  using BlueprintsGrid = Grid;
  static constexpr PanelType TYPE = PanelType::BlueprintsBannersPanel;
  // Keys of the two tabs that GetOwn answers. CreateTabs hands out the same constants, so tab and
  // answer stay matched.
  static constexpr const char *LocalCategory = "Local", *GameCategory = "BuiltIn";
  explicit BlueprintsBannersPanel(IServiceLocator& container)
      : CatalogueBannersPanel("UI/BlueprintBanner"), _container(container) {}

  PanelType Type() const override { return TYPE; }
  std::string_view OpeningAction() const override { return "Blueprints"; }
  void Open(PanelParams options) override;  // ValueOptions<SharedEditModel>
  void Close(bool bySystemButton) override;

  // For scripted play.
  int TabsCount() const override { return Tabs->TabsCount(); }
  void ClickTab(int index) override { Tabs->SelectTab(index); }
  void SearchForBluePrint(const std::string& name) override;
  void OpenBluePrintWindow() override;
  void CreateBluePrint() override;
  bool IsBluePrintsReady() const override { return !Banners.GetVisibleHolders().empty(); }
  bool IsTabsReady() const override { return Tabs->TabsCount() > 0; }
  bool IsLocalTabReady(int index) const override;

 protected:
  void OnCreate() override;
  void CreateTabs(const std::string& category) override;
  bool GetOwn(const std::string& category, const Answer& done) override;
  void FindOwn(const std::string& wanted, const Answer& done) override;
  RestRequest GetPage(const SharedEditModel& page, const Answer& done, const std::function<void()>& failed) override;
  std::unique_ptr<IBannerOptions<const Blueprint>> GetBannerOptions(const DataPtr& data) override;
  // Depends on the tab that is selected now, so the button belongs to the player's own plans
  // alone.
  bool IsCreateButtonPresent() const override { return Category() == LocalCategory; }
  void ShowCreatePanel() override;

 private:
  Items OfGame() const;
  void WhenRead(std::function<void()> run);  // runs it when the player's own plans are read; only the last call counts

  IServiceLocator& _container;
  // Empty both before the read ends and when the player has no plans; `_isRead` tells the two
  // apart.
  Items _own;
  bool _isRead = false;
  // Holds one request at most. A newer one replaces it, so a tab the player has left does not get
  // its list late.
  std::function<void()> _whenRead;
};

}  // namespace Qel::Quarvo
