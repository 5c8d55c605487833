// One furniture pack over the browser. It is installed into the loaded world, after a download if need be; liked,
// uploaded, or removed from this device. Main thread.
#pragma once

#include "content/packs/FurnitureBundle.h"
#include "core/jobs/IThreadTask.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/PregeneratedWorldsController.h"
#include "ui/framework/Panel.h"
#include "ui/framework/PlayTests.h"
#include "ui/furniture/FurnitureBanner.h"

namespace Qel::Quarvo {

struct FurnitureBundlePreviewPanelOptions : PanelOptions {
  FurnitureBundlePtr Furniture;
  std::string Category;                                  // the tab that it was found under
  Engine::Ref<Quarvo::FurnitureBanner> FurnitureBanner;  // its banner in that tab, which follows its state
};

class FurnitureBundlePreviewPanel final : public Panel, public IPlayTestFurnitureBundlePreviewPanel {
 public:
  static constexpr PanelType TYPE = PanelType::FurnitureBundlePreviewPanel;
  explicit FurnitureBundlePreviewPanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  bool CanOverlay() const override { return true; }
  bool AddToOpeningHistory() const override { return false; }
  Quarvo::BackgroundEffectType BackgroundEffectType() const override { return Quarvo::BackgroundEffectType::Blur; }
  bool SystemBackButtonEnabled() const override { return _systemBackButtonEnabled; }
  void Open(PanelParams options) override;  // FurnitureBundlePreviewPanelOptions
  void Close(bool bySystemButton) override;

  // For scripted play.
  void ClickBuy() override { PressPart("Add"); }
  void ClickBackGround() override;

 protected:
  void OnCreate() override;

 private:
  void EnableBackButton(bool enabled);                       // not while something is under way
  void ChangeScreenshot(const Engine::TexturePtr& texture);  // null: the frame stays empty
  void UpdateView(const FurnitureBundle& pack);
  bool IsShown(const std::string& token) const;
  void Replace(const FurnitureBundlePtr& pack);  // shows the pack's new state, also in its banner
  void SpinAsLongAs(const RestRequest& request) const;

  // --- Installing the pack into the world
  void OnBuyButtonClicked();
  bool CheckSlotsOverflow();  // true: there is no room, and the player was asked to make some
  void DownloadBundle();
  void OnDownloadCompleted(DownloadResult result, const FurnitureBundlePtr& pack);
  void LoadData(const FurnitureBundlePtr& pack);
  void MarkAsDownloaded(const std::string& token, bool wasAlreadyLiked);

  // --- Likes, uploads and deletion
  void OnLikeClicked();
  void MarkAsLiked(const std::string& token, bool needToBeMarkedAsDownloaded);
  void OnUploadClicked();
  void OnRemoveClicked();
  void Report(const FurnitureBundle& pack, DownloadResult result) const;

  IServiceLocator& _container;
  std::shared_ptr<FurnitureBundlePreviewPanelOptions> _options;
  FurnitureBundlePtr _furniture;
  Engine::Ref<Engine::RawImage> _picture;
  Core::JobRef _downloadIconTask;
  bool _systemBackButtonEnabled = true;
};

}  // namespace Qel::Quarvo
