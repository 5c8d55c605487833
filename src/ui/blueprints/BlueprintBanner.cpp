#include "ui/blueprints/BlueprintBanner.h"

#include "blueprints/files/BlueprintHelper.h"
#include "blueprints/files/GamePlans.h"
#include "blueprints/model/BuiltPlans.h"
#include "engine/platform/Files.h"
#include "engine/ui/Label.h"
#include "helpers/paths/PathHelper.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/DisplayTexts.h"
#include "ui/blueprints/BlueprintPictures.h"
#include "ui/blueprints/BlueprintsBannersPanel.h"
#include "ui/dialogs/AskToDelete.h"
#include "ui/framework/UIManager.h"
#include "ui/moderation/ModerationOptions.h"
#include "ui/widgets/CardPictures.h"
#include "ui/widgets/ColoursDatabase.h"

namespace Qel::Quarvo {

void BlueprintBanner::OnCreate() {
  const Engine::ObjectRef self(&Object());
  Engine::Bind(self, "Card", _button);
  Engine::Bind(self, "Delete", _delete);
  Engine::Bind(self, "Edit", _edit);
  Engine::Bind(self, "Picture", _picture);
  _spinner = Part("Wait")->Add<Spinner>();
  _unlockOverlay = Part("Unlock")->Add<UnlockOverlay>();
  ShapePictures(self);
  _clicks.push_back(_button->Clicked.Subscribe([this] { OnButtonClick(); }));
  _clicks.push_back(_delete->Clicked.Subscribe([this] { OnDeleteButtonClick(); }));
  _clicks.push_back(_edit->Clicked.Subscribe([this] { OnEditButtonClick(); }));
}

Engine::ObjectRef BlueprintBanner::Part(std::string_view name) const {
  return Engine::FindPart(Engine::ObjectRef(&Object()), name);
}

void BlueprintBanner::SetLine(std::string_view name, const std::string& text) {
  Part(name)->SetActive(true);
  Part(name)->Find<Engine::Label>()->SetPlainText(text);
}

void BlueprintBanner::Init(const IBannerOptions<const Blueprint>& options) {
  const auto& shown = dynamic_cast<const BlueprintBannerOptions&>(options);
  IServiceLocator& container = *IServiceLocator::Instance;
  _blueprint = shown.IsCreateNewButton ? nullptr : shown.Data;
  Part("New")->SetActive(!_blueprint);
  Part("Frame")->SetActive(bool(_blueprint));
  ColoursDatabase& colours = *container.ColoursDatabase();
  Part("Edge")->Find<Engine::Image>()->SetTint(colours.Get(ColourType::BigBannerFrame));
  for (const char* drawn : {"Draft", "Plus"})
    Part(drawn)->Find<Engine::Image>()->SetTint(colours.Get(ColourType::HouseDraft));
  if (!_blueprint) return;

  const ClientSharedBlueprintInfo& shared = _blueprint->SharedInfo;
  const bool isUser = _blueprint->IsUser();
  SetLine("Name", isUser ? PathHelper::GetPureName(_blueprint->Name()) : shared.Name);
  SetLine("Blocks", std::to_string(isUser ? _blueprint->GetSolidBlocksCount() : shared.BlocksCount));
  Part("Downloads")->SetActive(!isUser);
  if (!isUser) SetLine("DownloadsText", ToHumanReadable(shared.Downloads));
  const bool isOfGame = GamePlans::Find(_blueprint->Uid()) != nullptr;
  _delete->Object().SetActive(isUser && !isOfGame);
  _edit->Object().SetActive(IsModerator(container) && !isOfGame);
  const bool isNew = IsNewlyUnlocked(container, *_blueprint);
  ShowUnlocking(isNew);
  Part("DownloadImage")->SetActive(!isNew && _blueprint->NeedToBuy(container) && !IsBuilt(*_blueprint));
  UpdateIcon();
}

void BlueprintBanner::UpdateIcon() {
  _spinner->SetState(true);
  _spinner->Rotate();
  const Engine::Ref<BlueprintBanner> self(this);
  const auto show = [self, plan = _blueprint](const Engine::TexturePtr& picture) {
    if (!self || self->_blueprint != plan) return;  // the cell shows another one by now
    self->_spinner->SetState(false);
    self->_picture->SetTexture(picture);
    self->_picture->Object().SetActive(picture != nullptr);
  };
  _downloadIconTask =
      BlueprintPictures::Load(*IServiceLocator::Instance, _blueprint, PictureWidth(Engine::ObjectRef(&Object())), show);
}

void BlueprintBanner::Dispose() {
  _downloadIconTask.Cancel();
  _unlocked = {};
  _blueprint = nullptr;
  if (_unlockOverlay) _unlockOverlay->Close();
  if (_spinner) _spinner->SetState(false);
  if (!_picture) return;
  _picture->SetTexture(nullptr);
  _picture->Object().SetActive(false);
}

// --- A plan that was unlocked by building another

void BlueprintBanner::ShowUnlocking(bool on) {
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
  const BlueprintPtr plan = _blueprint;
  if (_unlockOverlay->IsOpen()) OnUnlockSeen();
  UIManager::Instance().Show(PanelType::BlueprintPreviewPanel, ValueOptions<BlueprintPtr>(plan));
}

void BlueprintBanner::ClickDeleteBlueprint() {
  if (_delete->Object().IsActive()) _delete->Press();
}

// The folder is looked for when it is deleted: its name need not be that of the plan.
void BlueprintBanner::OnDeleteButtonClick() {
  if (!_blueprint) return;
  AskToDelete(UIElement::DeleteText, PathHelper::GetPureName(_blueprint->Name()), [id = _blueprint->LocalId] {
    const auto folders = BlueprintHelper::GetBlueprintsPathes(false);
    const auto folder = folders.find(id);
    if (folder == folders.end() || !Engine::Files::DeleteTree(folder->second)) return;
    UIManager::Instance().Show(PanelType::BlueprintsBannersPanel,
                               ValueOptions(SharedEditModel{.Category = BlueprintsBannersPanel::LocalCategory}));
  });
}

void BlueprintBanner::OnEditButtonClick() {
  if (!_blueprint) return;
  EditSharedBlueprintPanelOptions options;
  options.Blueprint = std::make_shared<Blueprint>(*_blueprint);
  options.EditMode = _blueprint->IsUser() ? EditSharedDataMode::Create : EditSharedDataMode::Edit;
  UIManager::Instance().Show(PanelType::EditSharedBlueprintPanel, std::move(options));
}

}  // namespace Qel::Quarvo
