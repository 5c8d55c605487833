// A building plan of the catalogue, or one of the moderator's own that he brings there: its name, version, price,
// category and picture. Also makes the archives of all plans. Main thread.
#pragma once

#include <vector>

#include "engine/ui/DropDown.h"
#include "engine/ui/Toggle.h"
#include "ui/moderation/ModerationPanel.h"

namespace Qel::Quarvo {

class EditSharedBlueprintPanel final : public ModerationPanel {
 public:
  static constexpr PanelType TYPE = PanelType::EditSharedBlueprintPanel;
  explicit EditSharedBlueprintPanel(IServiceLocator& container) : ModerationPanel(container) {}
  PanelType Type() const override { return TYPE; }
  void Open(PanelParams options) override;  // EditSharedBlueprintPanelOptions

 protected:
  void OnCreate() override;

 private:
  using Info = SharedBlueprintModerationInfoViewModel;

  void Reset();
  bool IsServerDataLoaded() const { return _isBlueprintCategoriesLoaded && _isBlueprintInfoLoaded; }
  void ShowLoaded();  // once the categories and the record are there
  void InitCreatePanel();
  void InitEditPanel();
  void ShowPrice(bool isFree, int price);
  void LoadTarget();
  void OnPublish();
  Engine::Routine PublishRoutine();
  void UpdateMetaData();
  void OnSaveScreenshot();
  void PublishCache();
  Engine::Routine CacheRoutine(std::vector<Info> plans);
  Engine::Routine DownloadAll(std::vector<Info> plans, std::string requestId, std::shared_ptr<bool> isDone);
  Engine::Routine PostFolder(std::filesystem::path folder, std::string requestId, std::shared_ptr<bool> isDone);

  WorldNameInput _blueprintNameInput;
  Engine::Ref<Engine::Toggle> _freeToggle;
  Engine::Ref<Engine::DropDown> _category;
  std::shared_ptr<EditSharedBlueprintPanelOptions> _options;
  std::vector<TabCategory> _categories;
  std::optional<Info> _serverBlueprintInfo, _targetBlueprintInfo;
  bool _isBlueprintCategoriesLoaded = false, _isBlueprintInfoLoaded = false;
};

}  // namespace Qel::Quarvo
