// Shows one building plan before it is built: a model to turn around, or its picture while its blocks are not on this
// device, and one button. That buys it, downloads it, or goes on to place it. Main thread.
#pragma once

#include "blueprints/camera/BlueprintPreviewController.h"
#include "blueprints/model/Blueprint.h"
#include "core/jobs/IThreadTask.h"
#include "engine/ui/Image.h"
#include "shell/ports/PregeneratedWorldsController.h"
#include "ui/framework/Panel.h"

namespace Qel::Quarvo {

class BlueprintPreviewPanelBase : public Panel {
 public:
  Quarvo::BackgroundEffectType BackgroundEffectType() const override { return Quarvo::BackgroundEffectType::Blur; }
  void Open(PanelParams options) override;  // ValueOptions<BlueprintPtr>
  void Close(bool bySystemButton) override;

 protected:
  explicit BlueprintPreviewPanelBase(IServiceLocator& container) : _container(container) {}
  void OnCreate() override;
  void OnDestroy() override;

  virtual void LoadData(BlueprintPtr plan);  // closes this screen, and opens the one for placing the plan
  virtual void SetupMeshPreview();           // when the plan's blocks are known

  void ShowLock(bool on) const;

  IServiceLocator& _container;
  BlueprintPtr _blueprint;  // null while it is closed
  Engine::Ref<BlueprintPreviewController> _blueprintPreviewController;

 private:
  void OnBuyButtonClicked();
  void OnActivateRewardedVideoButton(bool) {}   // that button shows and hides itself
  void DownloadData(const BlueprintPtr& plan);  // buys it first if it costs coins
  void Buy(const BlueprintPtr& plan);
  void DownloadBought();
  void Download(const BlueprintPtr& plan);
  void OnDownloadCompleted(DownloadResult result, const BlueprintPtr& plan);
  void OnDownloadAborted(const Blueprint& plan) const { UpdateView(plan); }
  void DownloadMissingCached();
  void LoadBlocks();
  void UpdateView(const Blueprint& plan) const;  // shows on the button what a press does: its price, or "Build"
  void SetBorders(bool showPicture);
  void OnIconLoaded(const Engine::TexturePtr& picture);
  void ChangeScreenshot(const Engine::TexturePtr& picture);  // null: the placeholder below it is seen
  Engine::Routine WatchKeys();

  Engine::Ref<Engine::RawImage> _screenshotImage, _previewImage;
  Engine::Ref<Engine::Control> _model;  // the area in which drags turn the model
  bool _cameraPreview = false;          // the model is seen, not the picture
  Core::JobRef _downloadIconTask;
};

}  // namespace Qel::Quarvo
