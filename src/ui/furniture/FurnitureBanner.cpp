#include "ui/furniture/FurnitureBanner.h"

#include "content/catalogues/FurnitureBundleManager.h"
#include "engine/base/Numbers.h"
#include "engine/ui/Label.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/DisplayTexts.h"
#include "shell/records/ServiceRequests.h"
#include "ui/dialogs/AskToDelete.h"
#include "ui/framework/UIManager.h"
#include "ui/furniture/FurnitureBannersPanel.h"
#include "ui/furniture/FurnitureBundlePreviewPanel.h"
#include "ui/furniture/FurniturePackPictures.h"
#include "ui/moderation/ModerationOptions.h"
#include "ui/widgets/CardPictures.h"
#include "ui/widgets/ColoursDatabase.h"

namespace Qel::Quarvo {

void FurnitureBanner::OnCreate() {
  const Engine::ObjectRef self(&Object());
  Engine::Bind(self, "Card", _button);
  Engine::Bind(self, "Delete", _delete);
  Engine::Bind(self, "Edit", _edit);
  Engine::Bind(self, "Picture", _picture);
  _spinner = Part("Wait")->Add<Spinner>();
  _clicks.push_back(_button->Clicked.Subscribe([this] { OnButtonClick(); }));
  _clicks.push_back(_delete->Clicked.Subscribe([this] { OnDeleteButtonClick(); }));
  _clicks.push_back(_edit->Clicked.Subscribe([this] { OnEditButtonClick(); }));
}

Engine::ObjectRef FurnitureBanner::Part(std::string_view name) const {
  return Engine::FindPart(Engine::ObjectRef(&Object()), name);
}

void FurnitureBanner::SetLine(std::string_view name, const std::string& text) {
  Part(name)->Find<Engine::Label>()->SetPlainText(text);
}

void FurnitureBanner::Init(const IBannerOptions<FurnitureBundle>& options) {
  const auto& shown = dynamic_cast<const FurnitureBannerOptions&>(options);
  _furniture = shown.IsCreateNewButton ? nullptr : shown.Data;
  _category = shown.Category;
  Part("New")->SetActive(!_furniture);
  Part("Frame")->SetActive(bool(_furniture));
  ColoursDatabase& colours = *IServiceLocator::Instance->ColoursDatabase();
  Part("Edge")->Find<Engine::Image>()->SetTint(colours.Get(ColourType::BigBannerFrame));
  for (const char* drawn : {"Draft", "Plus"})
    Part(drawn)->Find<Engine::Image>()->SetTint(colours.Get(ColourType::HouseDraft));
  if (!_furniture) return;

  const ClientSharedFurnitureInfo& shared = _furniture->SharedInfo;
  const bool isOfService = !_furniture->IsUser();
  SetLine("Name", _furniture->Name);
  SetLine("Models",
          std::to_string(isOfService && !shared.IsDownloaded ? shared.FurnitureCount : _furniture->Manifest.Count));
  Part("Figures/Downloads")->SetActive(isOfService);
  Part("Figures/Likes")->SetActive(isOfService);
  if (isOfService) {
    SetLine("DownloadsText", ToHumanReadable(shared.Downloads));
    SetLine("LikesText", ToHumanReadable(shared.Likes));
  }
  Part("Installed")->SetActive(isOfService && shared.IsDownloaded);
  Part("Uploadable")->SetActive(!isOfService && _furniture->CanBeUploaded && FurnitureBannersPanel::HasCatalogue());
  _delete->Object().SetActive(!isOfService && !_furniture->IsOfGame() &&
                              _category != FurnitureBannersPanel::SearchCategory);
  _edit->Object().SetActive(isOfService && IsModerator(*IServiceLocator::Instance));
  UpdateIcon();
}

void FurnitureBanner::UpdateIcon() {
  _spinner->SetState(true);
  _spinner->Rotate();
  const Engine::Ref<FurnitureBanner> self(this);
  const auto show = [self, pack = _furniture](const Engine::TexturePtr& picture) {
    if (!self || self->_furniture != pack) return;  // the cell shows another one by now
    self->_spinner->SetState(false);
    self->_picture->SetTexture(picture);
    self->_picture->Object().SetActive(picture != nullptr);
  };
  _downloadIconTask = FurniturePackPictures::Load(_furniture, PictureWidth(Engine::ObjectRef(&Object())), show);
}

void FurnitureBanner::Dispose() {
  _downloadIconTask.Cancel();
  _furniture = nullptr;
  if (_spinner) _spinner->SetState(false);
  if (!_picture) return;
  _picture->SetTexture(nullptr);
  _picture->Object().SetActive(false);
}

void FurnitureBanner::OnButtonClick() {
  if (!_furniture) return IServiceLocator::Instance->FurnitureBundleManager()->StartComposeFurnitureBundle();
  FurnitureBundlePreviewPanelOptions options;
  const FurnitureBundlePtr here = FurnitureBundleManager::LoadBundle(_furniture->Token());
  options.Furniture = here ? here : _furniture;
  options.Category = _category;
  options.FurnitureBanner = Engine::Ref<FurnitureBanner>(this);
  UIManager::Instance().Show(PanelType::FurnitureBundlePreviewPanel, std::move(options));
}

void FurnitureBanner::ClickDelete() {
  if (_delete->Object().IsActive()) _delete->Press();
}

void FurnitureBanner::OnDeleteButtonClick() {
  if (!_furniture) return;
  AskToDelete(UIElement::DeleteText, _furniture->Name, [pack = _furniture, category = _category] {
    if (FurnitureBundleManager::DeleteBundle(*pack)) FurnitureBannersPanel::Reopen(category);
  });
}

void FurnitureBanner::OnEditButtonClick() {
  if (!_furniture) return;
  EditFurnitureBundleOptions options;
  options.FurnitureId = Engine::ReadNumber<int64_t>(_furniture->SharedInfo.UniqeId).value_or(0);
  options.FurnitureIconDigest = _furniture->SharedInfo.ServerIconDigest;
  options.FurnitureName = _furniture->Name;
  options.EditMode = _furniture->SharedType() == KitloCore::FurnitureSortType::MyUploads ? EditSharedDataMode::Create
                                                                                         : EditSharedDataMode::Edit;
  UIManager::Instance().Show(PanelType::EditFurnitureBundlePanel, std::move(options));
}

}  // namespace Qel::Quarvo
