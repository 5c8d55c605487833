// The worlds of one kind that are on this device, the last one played first, and at their end the way to a new one.
// Main thread.
#pragma once

#include "ui/menu/WorldBanner.h"
#include "ui/widgets/BaseBannersPanel.h"

namespace Qel::Quarvo {

class IServiceLocator;

class WorldsBannersPanel final : public BaseBannersPanel<GameData, WorldBanner> {
 public:
  static constexpr PanelType TYPE = PanelType::WorldsBannersPanel;
  explicit WorldsBannersPanel(IServiceLocator& container) : BaseBannersPanel("UI/WorldBanner"), _container(container) {}

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Image; }
  void Open(PanelParams options) override;  // WorldsPanelOptions
  void Close(bool bySystemButton) override;

  // For scripted play. Names are those that are shown; only banners in view can be pressed.
  void PutSearchBarString(const std::string& value);
  void ClickNewWorld() { ShowCreatePanel(); }
  void ClickCreate() { ShowCreatePanel(); }
  void SelectWorld(std::string_view worldName);
  void ClickEdit(std::string_view worldName);

 protected:
  void OnCreate() override;
  std::unique_ptr<IBannerOptions<GameData>> GetBannerOptions(const DataPtr& data) override;
  bool IsCreateButtonPresent() const override;
  void ShowCreatePanel() override;
  void ProcessSearchField(const std::string& text) override;

 private:
  void GetWorlds();
  WorldBanner* FindBanner(std::string_view worldName) const;

  IServiceLocator& _container;
  std::shared_ptr<WorldsPanelOptions> _filter;  // null while it is closed
  bool _isMissing = false;                      // what is searched for
};

}  // namespace Qel::Quarvo
