/*
 * Adds to the shared preview what each of its two screens needs: block and download counts for
 * one, an unlock overlay for the other. Both let the base's Open run first, because they read
 * `_blueprint` right after it. The overlay screen acknowledges an unlock when the animation ends,
 * or on closing if the overlay is still open then.
 */
#include "ui/blueprints/BlueprintPreviewPanels.h"

#include "shell/IServiceLocator.h"
#include "shell/localization/DisplayTexts.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

// --- BlueprintPreviewPanel, over the browser

void BlueprintPreviewPanel::OnCreate() {
  BlueprintPreviewPanelBase::OnCreate();
  Bind("FreeCoins", _freeCoins);
}

void BlueprintPreviewPanel::Open(PanelParams options) {
  BlueprintPreviewPanelBase::Open(std::move(options));
  const ClientSharedBlueprintInfo& shared = _blueprint->SharedInfo;
  // The download count is shown for a plan that is not the user's own and has a sharing type;
  // otherwise its part is hidden.
  const bool isListed = !_blueprint->IsUser() && shared.SharingType != SharedWorldSortType::None;
  SetShown("Downloads", isListed);
  if (isListed) SetPlainText("DownloadsText", ToHumanReadable(shared.Downloads));
  SetPlainText("BlocksText", std::to_string(_blueprint->GetSolidBlocksCount()));
}

void BlueprintPreviewPanel::SetupMeshPreview() {
  BlueprintPreviewPanelBase::SetupMeshPreview();
  // Written again, since the blocks may not have been known yet when Open wrote the count.
  SetPlainText("BlocksText", std::to_string(_blueprint->GetSolidBlocksCount()));
}

// Closes the browser below, too, and goes on with the plan.
void BlueprintPreviewPanel::LoadData(BlueprintPtr plan) {
  // `plan` is held by value, so it outlives the closing of this screen, which leaves `_blueprint`
  // null.
  UIManager::Instance().CloseIfActive(TYPE);
  UIManager::Instance().CloseIfActive(PanelType::BlueprintsBannersPanel);
  BlueprintPreviewPanelBase::LoadData(std::move(plan));
}

void BlueprintPreviewPanel::ClickBackGround() { UIManager::Instance().RaiseBackClicked(); }

// --- BlueprintPreviewUnlockedPanel, after a building

void BlueprintPreviewUnlockedPanel::OnCreate() {
  BlueprintPreviewPanelBase::OnCreate();
  Engine::ObjectRef overlay;
  Bind("Unlock", overlay);
  _unlockOverlay = overlay->Add<UnlockOverlay>();
}

void BlueprintPreviewUnlockedPanel::Open(PanelParams options) {
  BlueprintPreviewPanelBase::Open(std::move(options));
  if (!IsNewlyUnlocked(_container, *_blueprint)) return;
  ShowLock(false);
  _unlockOverlay->Open(UnlockOverlay::OverlayModeType::Objects);
  _unlocked = _unlockOverlay->AnimationCompleted.Subscribe([this] {
    AcknowledgeUnlock(_container);
    _unlockOverlay->Close();
  });
}

void BlueprintPreviewUnlockedPanel::Close(bool bySystemButton) {
  // Dropped first, so that the animation's end can no longer acknowledge the same unlock a second
  // time.
  _unlocked = {};
  if (_unlockOverlay && _unlockOverlay->IsOpen()) {
    AcknowledgeUnlock(_container);
    _unlockOverlay->Close();
  }
  BlueprintPreviewPanelBase::Close(bySystemButton);
}

}  // namespace Qel::Quarvo
