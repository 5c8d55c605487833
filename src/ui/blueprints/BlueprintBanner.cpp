/*
 * Fills a list cell with one building plan, or with the way to a new one, and answers its presses.
 * Init stores the plan in _blueprint and sets texts, buttons and picture from it; Dispose empties
 * the cell for its next use. The button handlers read _blueprint at the moment of the press. A
 * newly unlocked plan gets an overlay, which ends with its animation or with a press on the card.
 */
#include "ui/blueprints/BlueprintBanner.h"

#include "blueprints/files/BlueprintHelper.h"
#include "blueprints/files/GamePlans.h"
#include "blueprints/model/BuiltPlans.h"
#include "engine/platform/Files.h"
#include "helpers/paths/PathHelper.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/DisplayTexts.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/PregeneratedBlueprintsController.h"
#include "ui/blueprints/BlueprintPictures.h"
#include "ui/blueprints/BlueprintsBannersPanel.h"
#include "ui/dialogs/AskToDelete.h"
#include "ui/framework/UIManager.h"
#include "ui/moderation/ModerationOptions.h"
#include "ui/widgets/CardPictures.h"

namespace Qel::Quarvo {

void BlueprintBanner::OnCreate() {
  CardBanner::OnCreate();
  _unlockOverlay = Part("Unlock")->Add<UnlockOverlay>();
  ShapePictures(Engine::ObjectRef(&Object()));
}

void BlueprintBanner::Init(const IBannerOptions<const Blueprint>& options) {
  // Options of another type throw std::bad_cast.
  const auto& shown = dynamic_cast<const BlueprintBannerOptions&>(options);
  IServiceLocator& container = *IServiceLocator::Instance;
  _blueprint = shown.IsCreateNewButton ? nullptr : shown.Data;
  ShowCard(!_blueprint);
  if (!_blueprint) return;

  const ClientSharedBlueprintInfo& shared = _blueprint->SharedInfo;
  const bool isUser = _blueprint->IsUser();
  // One's own plan is named after its path and its blocks are counted; for others both come from
  // the shared data.
  SetLine("Name", isUser ? PathHelper::GetPureName(_blueprint->Name()) : shared.Name);
  SetLine("Blocks", std::to_string(isUser ? _blueprint->GetSolidBlocksCount() : shared.BlocksCount));
  Part("Downloads")->SetActive(container.Network()->PregeneratedBlueprints() != nullptr);
  SetLine("DownloadsText", ToHumanReadable(shared.Downloads));
  const bool isOfGame = GamePlans::Find(_blueprint->Uid()) != nullptr;
  Delete->Object().SetActive(isUser && !isOfGame);
  Edit->Object().SetActive(IsModerator(container) && !isOfGame);
  const bool isNew = IsNewlyUnlocked(container, *_blueprint);
  ShowUnlocking(isNew);
  // Marks a plan that must still be bought and has not been built. It stays hidden under the
  // unlock overlay, and OnUnlockSeen keeps it hidden.
  Part("DownloadImage")->SetActive(!isNew && _blueprint->NeedToBuy(container) && !IsBuilt(*_blueprint));
  UpdateIcon(
      [&](int width, auto done) { return BlueprintPictures::Load(container, _blueprint, width, std::move(done)); });
}

void BlueprintBanner::Dispose() {
  ClearPicture();
  _unlocked = {};
  _blueprint = nullptr;
  if (_unlockOverlay) _unlockOverlay->Close();
}

// --- A plan that was unlocked by building another

void BlueprintBanner::ShowUnlocking(bool on) {
  // The old subscription goes first, so a cell that is used again does not hear of an earlier
  // animation.
  _unlocked = {};
  if (!on) return _unlockOverlay->Close();
  _unlockOverlay->Open(UnlockOverlay::OverlayModeType::Objects);
  _unlocked = _unlockOverlay->AnimationCompleted.Subscribe([this] { OnUnlockSeen(); });
}

void BlueprintBanner::OnUnlockSeen() {
  AcknowledgeUnlock(*IServiceLocator::Instance);
  Part("DownloadImage")->SetActive(false);
  ShowUnlocking(false);
}

// --- Presses

void BlueprintBanner::OnButtonClick() {
  if (!_blueprint) return UIManager::Instance().Show(PanelType::MakeBlueprintPanel);
  // Held here, so that the preview gets this plan even if acknowledging the unlock changes the
  // cell.
  const BlueprintPtr plan = _blueprint;
  if (_unlockOverlay->IsOpen()) OnUnlockSeen();
  UIManager::Instance().Show(PanelType::BlueprintPreviewPanel, ValueOptions<BlueprintPtr>(plan));
}

void BlueprintBanner::ClickDeleteBlueprint() {
  if (Delete->Object().IsActive()) Delete->Press();
}

// The folder is looked for when it is deleted: its name need not be that of the plan.
void BlueprintBanner::OnDeleteButtonClick() {
  if (!_blueprint) return;
  // The answer comes later, when the cell may show another plan, so the question carries the id
  // and not the banner.
  AskToDelete(UIElement::DeleteText, PathHelper::GetPureName(_blueprint->Name()), [id = _blueprint->LocalId] {
    const auto folders = BlueprintHelper::GetBlueprintsPathes(false);
    const auto folder = folders.find(id);
    if (folder == folders.end() || !Engine::Files::DeleteTree(folder->second)) return;
    UIManager& screens = UIManager::Instance();
    // The list, if there is one, is shown once more with its own options, now that the folder is
    // gone.
    if (const Panel* list = screens.GetPanel(BlueprintsBannersPanel::TYPE)) screens.Show(list->Type(), list->Options());
  });
}

void BlueprintBanner::OnEditButtonClicked() {
  if (!_blueprint) return;
  EditSharedBlueprintPanelOptions options;
  // The editor gets a copy, so the plan on the card does not change with it.
  options.Blueprint = std::make_shared<Blueprint>(*_blueprint);
  options.EditMode = _blueprint->IsUser() ? EditSharedDataMode::Create : EditSharedDataMode::Edit;
  UIManager::Instance().Show(PanelType::EditSharedBlueprintPanel, std::move(options));
}

}  // namespace Qel::Quarvo
