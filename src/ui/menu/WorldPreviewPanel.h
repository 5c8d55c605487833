// The card of one world over the list: its picture, and the way in. A world of the catalogue is downloaded first, or
// copied when it is here already. Main thread.
#pragma once

#include "core/jobs/IThreadTask.h"
#include "persistence/worlds/DataCache.h"
#include "ui/framework/Panel.h"
#include "ui/menu/MenuOptions.h"

namespace Qel::Engine {
class RawImage;
}

namespace Qel::Quarvo {

class IServiceLocator;
struct WorldData;
class Spinner;

class WorldPreviewPanel final : public Panel {
 public:
  static constexpr PanelType TYPE = PanelType::WorldPreviewPanel;
  explicit WorldPreviewPanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundEffectType BackgroundEffectType() const override { return Quarvo::BackgroundEffectType::Blur; }
  bool CanOverlay() const override { return true; }
  bool AddToOpeningHistory() const override { return false; }
  void Open(PanelParams options) override;  // WorldPreviewPanelOptions
  void Close(bool bySystemButton) override;
  std::string TextForSocialSharing() const override;

 protected:
  void OnCreate() override;

 private:
  void Init();
  void PlayClicked();
  void Play();
  void CopyOrDownloadNewWorld();
  void Download(std::optional<int> outdated = {});  // the id of an older copy
  void CopyIdClicked();
  void DeleteClicked();
  void OnDeleted(const WorldPreviewPanelOptions& options);
  DataCache::WorldList FindCopies(const WorldData& shared, KitloCore::MultiplayerType type) const;

  IServiceLocator& _container;
  std::shared_ptr<WorldPreviewPanelOptions> _panelOptions;
  Engine::Ref<Engine::RawImage> _screenImage;
  Engine::Ref<Spinner> _spinner;
  Core::JobRef _downloadIconTask;
};

}  // namespace Qel::Quarvo
