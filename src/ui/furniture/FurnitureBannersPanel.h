// The furniture packs to choose from: the game's own, the player's, and what others share. Main thread.
#pragma once

#include "ui/furniture/FurnitureBanner.h"
#include "ui/widgets/CatalogueBannersPanel.h"

namespace Qel::Quarvo {

class IServiceLocator;

class FurnitureBannersPanel final : public CatalogueBannersPanel<FurnitureBundle, FurnitureBanner>,
                                    public IPlayTestFurniturePanel {
 public:
  using FurnitureGrid = Grid;
  static constexpr PanelType TYPE = PanelType::FurnitureBannersPanel;
  static constexpr const char *GameCategory = "BuiltIn", *LocalCategory = "MyDownloads", *UploadCategory = "Upload";
  explicit FurnitureBannersPanel(IServiceLocator& container)
      : CatalogueBannersPanel("UI/FurnitureBanner"), _container(container) {}

  PanelType Type() const override { return TYPE; }
  void Open(PanelParams options) override;  // ValueOptions<SharedEditModel>

  static bool HasCatalogue();                       // of the online service
  static void Reopen(const std::string& category);  // after a change of the packs on this device, where the list stood
  static void CreateNewPack();                      // first the player chooses what goes into it

  // For scripted play.
  int TabsCount() const override { return Tabs->TabsCount(); }
  bool IsTabsReady() const override { return _isRead && Tabs->TabsCount() > 0; }
  void ClickTab(int index) override { Tabs->SelectTab(index); }
  IPlayTestFurnitureBanner& FirstBanner() const {
    const FurnitureGrid::Holder first = Banners.GetVisibleHolders().at(0);
    return *first.Banner;
  }
  void ClickOpenFurniture() override { FirstBanner().ClickFurniture(); }
  void ClickCreateFurniture() override;

 protected:
  void CreateTabs(const std::string& category) override;
  bool GetOwn(const std::string& category, const Answer& done) override;
  void FindOwn(const std::string& wanted, const Answer& done) override;
  RestRequest GetPage(const SharedEditModel& page, const Answer& done, const std::function<void()>& failed) override;
  std::unique_ptr<IBannerOptions<FurnitureBundle>> GetBannerOptions(const DataPtr& data) override;
  bool IsCreateButtonPresent() const override;
  void ShowCreatePanel() override { CreateNewPack(); }

 private:
  void WhenRead(std::function<void()> run);  // runs it when the player's own packs are read; only the last call counts
  bool IsListed(const FurnitureBundle& own) const;

  IServiceLocator& _container;
  Items _own, _downloaded;  // the newest first; the second only without a catalogue
  bool _isRead = false;
  std::function<void()> _whenRead;
};

}  // namespace Qel::Quarvo
