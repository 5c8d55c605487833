/*
 * Edits one model of furniture in its box and saves it as a new piece, or deletes the finished one
 * that it opened with. Init takes the model from saved state, from the options' own info or as a
 * copy of an existing piece. Each change of shape goes through Change, which drops _item and
 * refreshes preview and buttons; the mode follows from whether _item is still set. When no id is
 * free, Build parks the state in the options, with which the panel opens again after a deletion.
 */
#include "ui/furniture/FurniturePanel.h"

#include <algorithm>
#include <iterator>
#include <stdexcept>

#include "content/catalogues/FurnitureBundleManager.h"
#include "core/DebugQel.h"
#include "engine/assets/Bitmap.h"
#include "engine/base/Words.h"
#include "engine/gfx/Mesh.h"
#include "furniture/FurnitureInfo.h"
#include "helpers/game/LocalPlayer.h"
#include "helpers/values/Constants.h"
#include "items/ItemDescription.h"
#include "shell/EventManager.h"
#include "shell/GameRules.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/localization/FillText.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IFurnitureManager.h"
#include "ui/dialogs/AskToDelete.h"
#include "ui/framework/UIManager.h"
#include "ui/furniture/FurniturePacks.h"
#include "ui/furniture/FurniturePreview.h"

namespace Qel::Quarvo {

namespace {

struct ViewDirection {
  UIElement Name;
  Engine::Vec3 Angles;  // of the eye: pitch, yaw
};
// ChangeView steps through these in order, and a panel opened without saved state starts with the
// first.
constexpr ViewDirection VIEW_DIRECTIONS[] = {{UIElement::FurnitureFrontView, {22, 0, 0}},
                                             {UIElement::FurnitureTopView, {90, 0, 0}},
                                             {UIElement::FurnitureSideView, {22, 270, 0}}};

}  // namespace

void FurniturePanel::OnCreate() {
  Bind("Name", _itemName);
  // A character beyond U+FFFF, such as U+1F600, becomes 0; the rest pass unchanged.
  _itemName->Validator = [](const std::string&, int, char32_t added) { return added > 0xFFFF ? 0 : added; };
  OnClick("IncreaseSize", [this] { OnIncreaseSizeButtonClicked(); });
  OnClick("DecreaseSize", [this] { OnDecreaseSizeButtonClicked(); });
  Engine::Ref<Engine::Control> flip;
  Bind("Flip", flip);
  OnClick("Flip", [this, flip] {
    if (flip->Repeat() == 1) OnFlipButtonClicked();  // a double press would flip it back
  });
  OnClick("Rotate", [this] { OnRotateButtonClicked(); });
  OnClick("MoveForward", [this] { ChangeOffset(-1, 0); });
  OnClick("MoveBackward", [this] { ChangeOffset(1, 0); });
  OnClick("MoveLeft", [this] { ChangeOffset(0, -1); });
  OnClick("MoveRight", [this] { ChangeOffset(0, 1); });
  OnClick("ChangeView", [this] { OnChangeViewButtonClicked(); });
  OnClick("Build", [this] { OnBuildButtonClicked(); });
  OnClick("Remove", [this] { OnRemoveButtonClicked(); });
}

// --- Opening

void FurniturePanel::Open(PanelParams options) {
  const auto furniture = As<FurniturePanelOptions>(options);
  if (!furniture || !furniture->Player) throw std::invalid_argument("Furniture panel options is null.");
  if (!RulesOf(_container).MayMakeFurniture) throw SubjectGone("Furniture is made alone");
  Panel::Open(std::move(options));
  Init(*furniture);
  // Subscribed after Init has set the name: a change of text drops _item, which would turn a
  // finished piece into a new model at once.
  WhileOpen(_itemName->TextChanged.Subscribe([this](const std::string&) { OnNameChangedClick(); }));
  WhileOpen(_container.EventManager()->GameRulesChanged.Subscribe([this] { OnRulesChanged(); }));
}

std::string FurniturePanel::DefaultName() const {
  return _container.LocalizationController()->GetDescription(ItemId::Furniture, 0);
}

void FurniturePanel::Init(const FurniturePanelOptions& options) {
  _item = nullptr;
  _currentViewIndex = options.NewInfoData ? options.NewInfoData->ViewIndex : 0;
  // Saved state wins over whatever else the options name.
  _info = options.NewInfoData ? options.NewInfoData->Info : options.Info;
  if (_info) {
    _itemName->SetSilently(options.NewInfoData ? options.NewInfoData->Name : DefaultName());
  } else {
    if (!options.Item) throw std::invalid_argument("Furniture panel options is incorrect.");
    if (options.Item->ItemId != ItemId::Furniture) throw std::invalid_argument("ItemId is not Furniture.");
    const FurnitureInfo* info = _container.FurnitureManager()->GetFurnitureInfo(*options.Item);
    if (!info) throw SubjectGone("Furniture info was not found.");
    // Edits go to a copy, so the manager's own info stays as it is while the player tries things
    // out.
    _info = std::make_shared<FurnitureInfo>(*info);
    _info->Id = -1;
    _item = options.Item;
    _itemName->SetSilently(_item->ItemName);
  }
  Engine::ObjectRef picture;
  Bind("Model", picture);
  // Has to exist before OnValuesUpdate and UpdateView, which give it the mesh and the direction.
  _furniturePreview = picture->Add<FurniturePreview>();
  OnValuesUpdate();
  UpdateView();
}

void FurniturePanel::Close(bool bySystemButton) {
  // Init adds a fresh preview at each opening, so the old one has to go.
  if (_furniturePreview) Engine::Destroy(_furniturePreview);
  _info = nullptr;
  _item = nullptr;
  Panel::Close(bySystemButton);
}

void FurniturePanel::OnRulesChanged() {
  if (!RulesOf(_container).MayMakeFurniture) UIManager::Instance().TakeAway();
}

// --- Changes

void FurniturePanel::Change() {
  // Comes first, so that ShowMode, at the end of OnValuesUpdate, already finds Create mode.
  _item = nullptr;
  OnValuesUpdate();
}

void FurniturePanel::OnIncreaseSizeButtonClicked() {
  // No limit is checked here: OnValuesUpdate locks the button at MaxFurnitureBoxSize.
  ++_info->BoxSize;
  Change();
}
void FurniturePanel::OnDecreaseSizeButtonClicked() {
  --_info->BoxSize;
  Change();
}
void FurniturePanel::OnFlipButtonClicked() {
  _info->Flip = !_info->Flip;
  Change();
}
void FurniturePanel::OnRotateButtonClicked() {
  // The angle counts 0, 1, 2, 3 and then 0 again. The offset belonged to the old orientation and
  // starts anew.
  _info->Angle = (_info->Angle + 1) % 4;
  _info->Offset = {0, 0};
  Change();
}

void FurniturePanel::ChangeOffset(int x, int z) {
  _info->Offset.x += x;
  _info->Offset.z += z;
  Change();
}

void FurniturePanel::OnNameChangedClick() {
  // A new name alone makes it a new model too. The shape is unchanged, so the mesh is not rebuilt.
  _item = nullptr;
  ShowMode();
}

void FurniturePanel::OnValuesUpdate() {
  // Runs first, as the buttons and the mesh below depend on the fitted values.
  _info->FitIntoBox();
  const Vector3i size = _info->Dimensions;
  SetText("CurrentSize", std::to_string(_info->BoxSize));
  SetInteractable("IncreaseSize", _info->BoxSize < Constants::MaxFurnitureBoxSize);
  // The box may shrink while it is larger than the model's longest side: a model of 5 by 3 by 9
  // goes from 10 down to 9, where the button locks.
  SetInteractable("DecreaseSize", std::max({size.x, size.y, size.z}) < _info->BoxSize);
  std::vector<Engine::MaterialPtr> materials;
  const Engine::MeshPtr mesh = _container.FurnitureManager()->GetFurnitureMesh(*_info, materials);
  _furniturePreview->SetMesh(mesh, materials, _info->BoxSize);
  ShowMode();
}

void FurniturePanel::ShowMode() {
  SetShown("Remove", Mode() == ModeType::Edit);
  SetShown("Build", Mode() == ModeType::Create);
}

void FurniturePanel::OnChangeViewButtonClicked() {
  _currentViewIndex = (_currentViewIndex + 1) % int(std::size(VIEW_DIRECTIONS));
  UpdateView();
}

void FurniturePanel::UpdateView() {
  const ViewDirection& view = VIEW_DIRECTIONS[_currentViewIndex];
  _furniturePreview->SetViewDirection(view.Angles);
  SetText("ChangeView/Text", _container.LocalizationController()->GetDescription(view.Name));
}

// --- Building

void FurniturePanel::OnBuildButtonClicked() {
  const ModeType mode = Mode();
  if (mode == ModeType::None) {
    Core::DebugQel::LogError("Unsupported mode: None");
    return UIManager::Instance().RaiseBackClicked();
  }
  // Asked before the info is altered, since the player may have to leave and come back to the same
  // state.
  if (mode == ModeType::Create && CheckSlotsOverflow()) return;
  _info->Name = Engine::IsBlank(_itemName->Text()) ? DefaultName() : _itemName->Text();
  if (mode == ModeType::Edit) {
    if (TryToSave([this] { _container.FurnitureManager()->UpdateFurnitureInfo(*_item, *_info); }))
      UIManager::Instance().ReturnToMainPanel();
    return;
  }
  // A changed copy is the player's own: the pack that its original came with must not replace it.
  _info->BundleToken.clear();
  _info->BundleIndex = 0;
  _info->SharedType = FurnitureInfo().SharedType;
  FurnitureBundleManager& packs = *_container.FurnitureBundleManager();
  // Asked before CreateFurniture, which adds a piece to the world and could change the answer.
  const bool isNewWorld = packs.IsNewWorld();
  ItemPtr made;
  // If saving fails, TryToSave has told the player, and the panel stays open with the edits.
  if (!TryToSave(
          [&] { made = _container.FurnitureManager()->CreateFurniture(_furniturePreview->CreateIcon(), *_info); }))
    return;
  // The result is ignored: without the pack, the player's piece still stands.
  if (isNewWorld) TryToSave([&] { packs.InstallFirstPack(); });  // only now: the player's piece has to be number 0
  if (IAnalyticsReporter* reports = _container.AnalyticsReporter())
    reports->SendFurnitureCreate(_info->Name, _info->BlocksCount());
  InventoryPanelOptions inventory;
  inventory.Player = LocalPlayer(_container);
  inventory.Furniture.OpenFurniturePanel = true;
  inventory.Furniture.NewlyCreatedFurniture = {made};
  UIManager::Instance().ReturnToMainPanel();
  UIManager::Instance().Show(PanelType::InventoryPanel, std::move(inventory));
}

// Keeps the state of the editor in its options, with which it opens again after it had to make way.
void FurniturePanel::SaveChanges() const {
  // _info is shared, so the options keep the edited model alive after Close lets go of it. Init
  // later prefers this state to the item or info first given.
  As<FurniturePanelOptions>(Options())->NewInfoData =
      std::make_shared<InfoData>(InfoData{_itemName->Text(), _currentViewIndex, _info, _item});
}

bool FurniturePanel::CheckSlotsOverflow() {
  if (_container.FurnitureManager()->GetFreeIdCount() > 0) return false;
  SaveChanges();
  const auto options = As<FurniturePanelOptions>(Options());
  const ILocalizationController& texts = *_container.LocalizationController();
  TwoButtonPanelOptions question;
  question.BackgroundCanClosePanel = false;
  question.MessageText = FillText(texts.GetDescription(UIElement::PackSlotsOverflow), {1});
  question.CancelButtonText = texts.GetDescription(UIElement::Cancel);
  question.OkButtonText = texts.GetDescription(UIElement::Accept);
  // Captures the options rather than the panel, which may be closed by the time the deletion is
  // done.
  question.OkButtonAction = [options] {
    UIManager::Instance().CloseIfActive(PanelType::DialogPanel);
    InventoryPanelOptions inventory;
    inventory.Player = options->Player;
    inventory.Furniture.OpenSharedFurniturePanel = inventory.Furniture.ForDeletingFurniture = true;
    inventory.Furniture.MinimumToDelete = 1;
    // The piece from which the editing began is kept out of the choice. It comes from the options,
    // as _item was dropped with the first change.
    if (options->Item) inventory.Furniture.ExcludedIds = {uint8_t(options->Item->DecorId)};
    inventory.Furniture.ActionAfterDeletion = [options] {
      UIManager::Instance().ReturnToMainPanel();
      UIManager::Instance().Show(PanelType::FurniturePanel, options);
    };
    UIManager::Instance().Show(PanelType::InventoryPanel, std::move(inventory));
  };
  UIManager::Instance().Show(PanelType::DialogPanel, std::move(question));
  return true;
}

// --- Removing

void FurniturePanel::OnRemoveButtonClicked() {
  const auto close = [] { UIManager::Instance().CloseIfActive(TYPE); };
  const auto remove = [this, close] {
    // The report reads _info, which Close drops, so it precedes close. If the deletion fails,
    // nothing is reported, but the panel closes all the same.
    if (DeleteFurniture(_container, {_item}))
      if (IAnalyticsReporter* reports = _container.AnalyticsReporter())
        reports->SendFurnitureDelete(_info->Name, _info->BlocksCount());
    close();
  };
  // Remove is shown in Edit mode alone, so _item is set here.
  AskToDelete(UIElement::DeleteText, GetDescription(*_item, *_container.LocalizationController()), remove, close,
              UIElement::FurnitureRemove);
}

}  // namespace Qel::Quarvo
