/*
 * Shows one pack in detail and carries out what the player decides about it. Open takes the pack
 * and the tab from its options, and UpdateView chooses the buttons by both. Installing runs from
 * the slot check through a download, if one is needed, to LoadData, which puts the furniture into
 * the world and moves on to the inventory. Answers of the service can arrive after the screen has
 * closed or moved to another pack, so callbacks test the root, IsOpen or the token before they
 * touch the view. Replace brings a changed pack to both this screen and its banner.
 */
#include "ui/furniture/FurnitureBundlePreviewPanel.h"

#include "content/catalogues/FurnitureBundleManager.h"
#include "content/catalogues/FurnitureHelper.h"
#include "core/DebugQel.h"
#include "engine/frame/Time.h"
#include "helpers/game/LocalPlayer.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/DisplayTexts.h"
#include "shell/localization/FillText.h"
#include "shell/ports/FurnitureBundleController.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IAdvertisingController.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IFurnitureManager.h"
#include "shell/ports/INetworkContainer.h"
#include "ui/framework/UIManager.h"
#include "ui/furniture/FurnitureBannersPanel.h"
#include "ui/furniture/FurniturePackPictures.h"
#include "ui/furniture/FurniturePacks.h"
#include "ui/widgets/CardPictures.h"
#include "ui/widgets/FailedDownload.h"

namespace Qel::Quarvo {

using KitloCore::FurnitureSortType;
using KitloCore::UploadSharedWorldPhase;

void FurnitureBundlePreviewPanel::OnCreate() {
  Bind("Picture", _picture);
  // Goes through the manager's back handling like ClickBackGround, instead of calling Close
  // directly.
  OnClick("Beside", [] { UIManager::Instance().RaiseBackClicked(); });
  OnClick("Add", [this] { OnBuyButtonClicked(); });
  OnClick("Like", [this] { OnLikeClicked(); });
  OnClick("Upload", [this] { OnUploadClicked(); });
  OnClick("Remove", [this] { OnRemoveClicked(); });
}

void FurnitureBundlePreviewPanel::Open(PanelParams options) {
  _options = As<FurnitureBundlePreviewPanelOptions>(options);
  // Tested before the base class opens, so a call without a pack throws and no empty card appears.
  if (!_options || !_options->Furniture) throw std::invalid_argument("This card needs a furniture pack");
  Marked = {};  // keys and pads do not begin on "Remove", which the pack before may have been
  Panel::Open(std::move(options));
  _furniture = _options->Furniture;
  EnableBackButton(true);
  // Must follow Panel::Open, since UpdateView does nothing on a closed panel.
  UpdateView(*_furniture);

  // Takes away the picture of the pack before, which would otherwise stand there until the new one
  // is loaded.
  ChangeScreenshot(nullptr);
  _downloadIconTask = FurniturePackPictures::Load(
      _furniture, PictureWidth(Root()), [this, self = Root(), shown = _options](const Engine::TexturePtr& picture) {
        // Compares the options object, not the pack: a late picture for an earlier opening does
        // not match, and after Close, which sets _options to null, none does.
        if (self && _options == shown) ChangeScreenshot(picture);
      });

  SetPlainText("Title", _furniture->Name);
  const ClientSharedFurnitureInfo& shared = _furniture->SharedInfo;
  // The manifest wins when it has a count. With a manifest of 0 and a FurnitureCount of 12 the
  // card says 12.
  SetPlainText("Models",
               std::to_string(_furniture->Manifest.Count > 0 ? _furniture->Manifest.Count : shared.FurnitureCount));
  // Figures and likes belong to packs with a sharing type, and only while there is a catalogue.
  const bool isListed = shared.SharingType != FurnitureSortType::None && FurnitureBannersPanel::HasCatalogue();
  for (const char* part : {"Figures/Downloads", "Figures/Likes", "Like"}) SetShown(part, isListed);
  if (isListed) {
    SetPlainText("DownloadsText", ToHumanReadable(shared.Downloads));
    SetPlainText("LikesText", ToHumanReadable(shared.Likes));
  }
}

void FurnitureBundlePreviewPanel::Close(bool bySystemButton) {
  // A second call ends here, so it cannot close a spinner that belongs to another panel by then.
  if (!IsOpen()) return;
  UIManager::Instance().SpinnerPanel.Close();
  Panel::Close(bySystemButton);
  _downloadIconTask.Cancel();
  // Marks the opening as over for the picture callback. Code that needs the options after closing
  // must have copied the pointer before.
  _options = nullptr;
  ChangeScreenshot(nullptr);
}

void FurnitureBundlePreviewPanel::ChangeScreenshot(const Engine::TexturePtr& texture) {
  _picture->SetTexture(texture);
  // Without a texture the whole object is hidden, not just left blank.
  _picture->Object().SetActive(texture != nullptr);
}

// Closes or opens the three ways out together: the system's back button, the area beside the card
// and the card's own button. Whoever passes false must pass true when the work ends.
void FurnitureBundlePreviewPanel::EnableBackButton(bool enabled) {
  _systemBackButtonEnabled = enabled;
  SetShown("Beside", enabled);
  SetInteractable("Back", enabled);
}

void FurnitureBundlePreviewPanel::UpdateView(const FurnitureBundle& pack) {
  // _options is null on a closed panel, and its category is read next.
  if (!IsOpen()) return;
  const std::string& category = _options->Category;
  const bool isForUpload = category == FurnitureBannersPanel::UploadCategory;
  SetShown("Add", !isForUpload);
  // The same button installs a pack that is here and downloads one that is not, so only its label
  // changes.
  const bool isHere = pack.IsUser() || pack.SharedInfo.IsDownloaded;
  SetText("Add/Text", isHere ? "@AddFurnitureButton" : "@Download");
  SetInteractable("Like", Furniture::FurnitureHelper::CanBeLiked(pack.SharedInfo));
  // Uploading is offered in the local and upload tabs alone.
  const bool canUpload = pack.CanBeUploaded && FurnitureBannersPanel::HasCatalogue() &&
                         (isForUpload || category == FurnitureBannersPanel::LocalCategory);
  SetShown("Upload", canUpload);
  // Upload goes before Remove. A downloaded pack that can be uploaded shows Upload in the local
  // tab, but Remove in the search tab.
  SetShown("Remove", !canUpload && pack.SharedInfo.IsDownloaded);
}

bool FurnitureBundlePreviewPanel::IsShown(const std::string& token) const {
  // Goes by token, because a pack loaded again is another object. IsOpen comes first, as
  // _furniture is null before the first opening.
  return IsOpen() && _furniture->Token() == token;
}

void FurnitureBundlePreviewPanel::Replace(const FurnitureBundlePtr& pack) {
  // Kept even when the panel is closed; the view and the banner are left alone then.
  _furniture = pack;
  if (!IsOpen()) return;
  UpdateView(*pack);
  if (!_options->FurnitureBanner) return;
  FurnitureBannerOptions banner;
  banner.Data = pack;
  banner.Category = _options->Category;
  // The banner gives up its old picture and pack before it is filled with the new state.
  _options->FurnitureBanner->Dispose();
  _options->FurnitureBanner->Init(banner);
}

void FurnitureBundlePreviewPanel::SpinAsLongAs(const RestRequest& request) const {
  // A null or finished request has nothing to wait for, and a closed screen must not cover what
  // the player sees now.
  if (IsOpen() && request && !request->IsDone())
    UIManager::Instance().SpinnerPanel.Open({.Request = request, .Mode = Spinner::VisibilityMode::Fullscreen});
}

void FurnitureBundlePreviewPanel::ClickBackGround() { UIManager::Instance().RaiseBackClicked(); }

// --- Installing the pack into the world

void FurnitureBundlePreviewPanel::OnBuyButtonClicked() {
  if (!UIManager::Instance().IsCovered() && !CheckSlotsOverflow()) DownloadBundle();
}

bool FurnitureBundlePreviewPanel::CheckSlotsOverflow() {
  // A pack that brings 30 new ids into a world with 22 free ones is short of 8. Zero or less means
  // that it fits.
  const int missing =
      _container.FurnitureBundleManager()->CountNewIds(*_furniture) - _container.FurnitureManager()->GetFreeIdCount();
  if (missing <= 0) return false;
  const ILocalizationController& texts = *_container.LocalizationController();
  // Copied before the screen goes back, as Close drops _options. Both answers need it to show the
  // same pack again.
  const auto options = _options;
  UIManager::Instance().RaiseBackClicked();
  TwoButtonPanelOptions question;
  question.BackgroundCanClosePanel = false;
  question.MessageText = FillText(texts.GetDescription(UIElement::PackSlotsOverflow), {missing});
  question.OkButtonText = texts.GetDescription(UIElement::Accept);
  question.CancelButtonText = texts.GetDescription(UIElement::Cancel);
  question.CancelButtonAction = [options] { UIManager::Instance().Show(TYPE, options); };
  // Opens the inventory to make room. This screen may be gone by then.
  question.OkButtonAction = [&container = _container, options, missing] {
    UIManager::Instance().CloseIfActive(PanelType::DialogPanel);
    InventoryPanelOptions inventory;
    inventory.Player = LocalPlayer(container);
    inventory.Furniture.OpenSharedFurniturePanel = inventory.Furniture.ForDeletingFurniture = true;
    // The player has to delete at least as many as are missing, 8 in the example above.
    inventory.Furniture.MinimumToDelete = missing;
    // Holds the options and not this panel, which is shown again and looked up afresh. The press
    // then goes through OnBuyButtonClicked, so the room is counted once more before anything is
    // installed.
    inventory.Furniture.ActionAfterDeletion = [options] {
      UIManager& screens = UIManager::Instance();
      screens.ReturnToMainPanel();
      screens.Show(TYPE, options);
      dynamic_cast<FurnitureBundlePreviewPanel&>(*screens.GetPanel(TYPE)).OnBuyButtonClicked();
    };
    container.UIManager()->Show(PanelType::InventoryPanel, std::move(inventory));
  };
  UIManager::Instance().Show(PanelType::DialogPanel, std::move(question));
  return true;
}

void FurnitureBundlePreviewPanel::DownloadBundle() {
  FurnitureBundleController* catalogue = _container.Network()->FurnitureBundleController();
  // The player's own packs and downloaded ones are installed straight away. Without a catalogue
  // nothing can be fetched, so the local copy is tried as well.
  if (_furniture->IsUser() || _furniture->SharedInfo.IsDownloaded || !catalogue) return LoadData(_furniture);
  EnableBackButton(false);
  UIManager::Instance().SpinnerPanel.Open();
  catalogue->Download(_furniture, DownloadPriority::None,
                      [this, self = Root(), pack = _furniture](DownloadResult result, const FurnitureBundlePtr& here) {
                        // A screen closed meanwhile drops the result, and the pack is not
                        // installed behind the player's back.
                        if (!self || !IsOpen()) return;
                        // Tests the screen again, because it may run only after an advertisement.
                        // The spinner stays open until then. When the download hands over no pack,
                        // the one asked for is used.
                        const auto goOn = [this, self, result, pack = here ? here : pack] {
                          if (!self || !IsOpen()) return;
                          UIManager::Instance().SpinnerPanel.Close();
                          OnDownloadCompleted(result, pack);
                        };
                        // Only a successful download is followed by an advertisement; any other
                        // result goes on directly.
                        if (result != DownloadResult::Succeeded) return goOn();
                        _container.AdvertisingController()->ShowInterstitial(goOn);
                      });
}

void FurnitureBundlePreviewPanel::Report(const FurnitureBundle& pack, DownloadResult result) const {
  IAnalyticsReporter* reporter = _container.AnalyticsReporter();
  const ClientSharedFurnitureInfo& shared = pack.SharedInfo;
  if (reporter)
    reporter->SendBundleDownload(
        {shared.Name, shared.UniqeId, KitloCore::ToString(shared.SharingType), shared.FurnitureCount},
        KitloCore::ToString(result));
}

// Back is enabled first, so each outcome leaves the player a way out. An aborted download only
// refreshes the buttons, while other failures get a message.
void FurnitureBundlePreviewPanel::OnDownloadCompleted(DownloadResult result, const FurnitureBundlePtr& pack) {
  EnableBackButton(true);
  Report(*_furniture, result);
  if (result == DownloadResult::Succeeded) return LoadData(pack);
  if (result == DownloadResult::Aborted) return UpdateView(*pack);
  TellOfFailedDownload(_container, result);
}

void FurnitureBundlePreviewPanel::LoadData(const FurnitureBundlePtr& listed) {
  // Loads the whole pack from this device by its token, since the one from the list may be no more
  // than a head without models.
  const FurnitureBundlePtr pack = FurnitureBundleManager::LoadBundle(listed->Token());
  InventoryPanelOptions inventory;
  // Reading, saving and extracting share one guarded step: a pack that cannot be read throws here
  // and is handled like a failed save.
  const bool isInstalled = TryToSave([&] {
    if (!pack) throw std::runtime_error("The furniture pack " + listed->Token() + " cannot be read");
    // The game's own packs are neither stamped nor written.
    if (!pack->IsOfGame()) {
      pack->CreationTime = Engine::Time::UtcTicks();  // lists have the last one first
      FurnitureBundleManager::SaveBundle(*pack);
    }
    _container.FurnitureBundleManager()->FurnishNewWorld();  // a new world gets the game's first pack before this one
    inventory.Furniture.NewlyCreatedFurniture = _container.FurnitureBundleManager()->ExtractBundle(*pack);
  });
  // After a failure the screen stays as it is, and the player can try again.
  if (!isInstalled) return;
  const ClientSharedFurnitureInfo& shared = pack->SharedInfo;
  // Reported once per pack: the answer sets NeedReview, so the next install finds the flag and
  // sends nothing.
  if (!pack->IsUser() && !shared.NeedReview && !shared.IsReviewed) MarkAsDownloaded(pack->Token(), false);
  UIManager& screens = UIManager::Instance();
  screens.ReturnToMainPanel();
  inventory.Player = LocalPlayer(_container);
  inventory.Furniture.OpenFurniturePanel = true;
  screens.Show(PanelType::InventoryPanel, std::make_shared<InventoryPanelOptions>(std::move(inventory)));
}

// Tells the service that the pack was used here; from then on it can be liked.
void FurnitureBundlePreviewPanel::MarkAsDownloaded(const std::string& token, bool wasAlreadyLiked) {
  const RestRequest request = _container.RestApiClient()->FurnitureDownloaded(
      token,
      [this, self = Root(), token, wasAlreadyLiked](int64_t) {
        // Read anew when the answer comes, because the saved pack may have changed since the
        // request was sent.
        const FurnitureBundlePtr pack = FurnitureBundleManager::LoadBundle(token);
        if (!pack) return Core::DebugQel::LogWarning("Furniture Pack is null after being downloaded");
        // A pack that was liked already must not be offered for a like again, so its flag is left
        // alone.
        if (!wasAlreadyLiked) {
          pack->SharedInfo.NeedReview = true;
          if (!TryToSave([&] { FurnitureBundleManager::SaveBundle(*pack); })) return;
        }
        // The flag is saved even if the player has gone on; only the view depends on this pack
        // still being shown.
        if (self && IsShown(token)) Replace(pack);
      },
      [](int64_t, const ErrorViewModel&) {});
  SpinAsLongAs(request);
}

// --- Likes, uploads and deletion

// Likes the pack. One that is not on this device is downloaded for that; the like is sent also when the player has
// closed this screen meanwhile.
void FurnitureBundlePreviewPanel::OnLikeClicked() {
  const FurnitureBundlePtr pack = FurnitureBundleManager::LoadBundle(_furniture->Token());
  if (pack) {
    // A pack on this device can be liked once its use was reported and as long as no review is
    // stored.
    if (pack->SharedInfo.NeedReview && !pack->SharedInfo.IsReviewed) MarkAsLiked(pack->Token(), false);
    return;
  }
  FurnitureBundleController* catalogue = _container.Network()->FurnitureBundleController();
  if (!catalogue) return;
  SetInteractable("Like", false);
  catalogue->Download(_furniture, DownloadPriority::InfoViewer,
                      [this, self = Root(), pack = _furniture](DownloadResult result, const auto&) {
                        // Asks only whether the panel still exists, not whether it is open, so
                        // that the like goes out after closing, too.
                        if (!self) return;
                        Report(*pack, result);
                        if (result != DownloadResult::Succeeded) return;
                        // The service has not heard of this pack's use here, so true makes the
                        // report follow the like.
                        MarkAsLiked(pack->Token(), true);
                        if (IsShown(pack->Token())) _container.AdvertisingController()->ShowInterstitial({});
                      });
}

void FurnitureBundlePreviewPanel::MarkAsLiked(const std::string& token, bool needToBeMarkedAsDownloaded) {
  if (IsShown(token)) SetInteractable("Like", false);
  // Starts as an empty function and is shared with the callback, which therefore runs what it
  // holds when the answer comes, not what it holds now.
  const auto note = std::make_shared<std::function<void()>>();
  const auto liked = [this, self = Root(), token, needToBeMarkedAsDownloaded, note](const FurnitureBundlePtr& pack) {
    if (!pack) return;
    // Comes before the test of the panel, so the like is stored on this device even when the
    // screen is gone.
    TryToSave(*note);
    if (!self) return;
    if (IsShown(token)) Replace(pack);
    // Sent only after the like has been answered; true keeps the report from asking for a review
    // of a pack that already has one.
    if (needToBeMarkedAsDownloaded) MarkAsDownloaded(token, true);
  };
  SpinAsLongAs(Furniture::FurnitureHelper::MarkAsReviewed(true, token, liked, {}, *note));
}

void FurnitureBundlePreviewPanel::OnUploadClicked() {
  // Something already lies over the screen, and a press now would start a second job under it.
  if (UIManager::Instance().IsCovered()) return;
  EnableBackButton(false);
  UIManager::Instance().SpinnerPanel.Open();
  _container.FurnitureBundleManager()->UploadBundle(
      _furniture, [this, self = Root()](UploadSharedWorldPhase phase, bool success, bool, const std::string&) {
        // Success in an earlier phase is only progress and is ignored. A failure ends the upload
        // in whichever phase it comes, and the way back and the spinner are restored for it as
        // well.
        if (!self || !IsOpen() || (success && phase != UploadSharedWorldPhase::Final)) return;
        EnableBackButton(true);
        UIManager::Instance().SpinnerPanel.Close();
        if (!success) return;
        FurnitureBannersPanel::Reopen(_options->Category);
        UIManager::Instance().ShowNotice(UIElement::SharedFurnitureSuccessMessage);
      });
}

// Deletes the pack from this device. The furniture that was made of it stays in the world.
void FurnitureBundlePreviewPanel::OnRemoveClicked() {
  // The list is reopened only if something was deleted; otherwise the screen stays.
  if (FurnitureBundleManager::DeleteBundle(*_furniture)) FurnitureBannersPanel::Reopen(_options->Category);
}

}  // namespace Qel::Quarvo
