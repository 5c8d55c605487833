/*
 * Fills one card of the pack browser from the options it is handed, and turns presses on it into
 * panels and questions. Init keeps the pack and the tab's category, and the button handlers work
 * from these two fields. A null pack makes the card the way to a new one, so each handler tests
 * for null before it touches the pack. A press on the card hands the preview a reference back to
 * it, through which the preview can fill it anew.
 */
#include "ui/furniture/FurnitureBanner.h"

#include "content/catalogues/FurnitureBundleManager.h"
#include "engine/base/Numbers.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/DisplayTexts.h"
#include "shell/records/ServiceRequests.h"
#include "ui/dialogs/AskToDelete.h"
#include "ui/framework/UIManager.h"
#include "ui/furniture/FurnitureBannersPanel.h"
#include "ui/furniture/FurnitureBundlePreviewPanel.h"
#include "ui/furniture/FurniturePackPictures.h"
#include "ui/moderation/ModerationOptions.h"

namespace Qel::Quarvo {

void FurnitureBanner::Init(const IBannerOptions<FurnitureBundle>& options) {
  // Options of another type make this cast throw std::bad_cast.
  const auto& shown = dynamic_cast<const FurnitureBannerOptions&>(options);
  _furniture = shown.IsCreateNewButton ? nullptr : shown.Data;
  _category = shown.Category;
  ShowCard(!_furniture);
  if (!_furniture) return;

  const ClientSharedFurnitureInfo& shared = _furniture->SharedInfo;
  const bool isOfService = !_furniture->IsUser();
  SetLine("Name", _furniture->Name);
  // With FurnitureCount 12 and an empty manifest, a pack of the service that is not downloaded
  // shows 12. Once it is downloaded, the manifest's own count is shown.
  SetLine("Models",
          std::to_string(isOfService && !shared.IsDownloaded ? shared.FurnitureCount : _furniture->Manifest.Count));
  const bool hasFigures = isOfService && FurnitureBannersPanel::HasCatalogue();
  Part("Figures/Downloads")->SetActive(hasFigures);
  Part("Figures/Likes")->SetActive(hasFigures);
  if (hasFigures) {
    SetLine("DownloadsText", ToHumanReadable(shared.Downloads));
    SetLine("LikesText", ToHumanReadable(shared.Likes));
  }
  Part("Installed")->SetActive(isOfService && shared.IsDownloaded);
  Part("Uploadable")->SetActive(!isOfService && _furniture->CanBeUploaded && FurnitureBannersPanel::HasCatalogue());
  // The search tab mixes packs of several origins, and there even the player's own pack gets no
  // delete button.
  Delete->Object().SetActive(!isOfService && !_furniture->IsOfGame() &&
                             _category != FurnitureBannersPanel::SearchCategory);
  Edit->Object().SetActive(isOfService && IsModerator(*IServiceLocator::Instance));
  UpdateIcon([this](int width, auto done) { return FurniturePackPictures::Load(_furniture, width, std::move(done)); });
}

void FurnitureBanner::Dispose() {
  ClearPicture();
  _furniture = nullptr;
}

void FurnitureBanner::OnButtonClick() {
  if (!_furniture) return FurnitureBannersPanel::CreateNewPack();
  FurnitureBundlePreviewPanelOptions options;
  // The copy on this device is preferred to the listed one, which stands in when nothing can be
  // loaded under its token.
  const FurnitureBundlePtr here = FurnitureBundleManager::LoadBundle(_furniture->Token());
  options.Furniture = here ? here : _furniture;
  options.Category = _category;
  options.FurnitureBanner = Engine::Ref<FurnitureBanner>(this);
  UIManager::Instance().Show(PanelType::FurnitureBundlePreviewPanel, std::move(options));
}

void FurnitureBanner::ClickDelete() {
  // A hidden button is not pressed, so a script can do no more here than a player.
  if (Delete->Object().IsActive()) Delete->Press();
}

void FurnitureBanner::ClickEdit() {
  if (Edit->Object().IsActive()) Edit->Press();
}

void FurnitureBanner::OnDeleteButtonClick() {
  if (!_furniture) return;
  // The answer may come when this cell already shows another pack, so the question keeps its own
  // copies of pack and category instead of the banner.
  AskToDelete(UIElement::DeleteText, _furniture->Name, [pack = _furniture, category = _category] {
    if (FurnitureBundleManager::DeleteBundle(*pack)) FurnitureBannersPanel::Reopen(category);
  });
}

void FurnitureBanner::OnEditButtonClicked() {
  if (!_furniture) return;
  EditFurnitureBundleOptions options;
  // An id that does not read as a number becomes 0.
  options.FurnitureId = Engine::ReadNumber<int64_t>(_furniture->SharedInfo.UniqeId).value_or(0);
  options.FurnitureIconDigest = _furniture->SharedInfo.ServerIconDigest;
  options.FurnitureName = _furniture->Name;
  options.EditMode = _furniture->SharedType() == KitloCore::FurnitureSortType::MyUploads ? EditSharedDataMode::Create
                                                                                         : EditSharedDataMode::Edit;
  UIManager::Instance().Show(PanelType::EditFurnitureBundlePanel, std::move(options));
}

}  // namespace Qel::Quarvo
