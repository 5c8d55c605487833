/*
 * Lets the player mark furniture in a list and then either pack or delete it, one purpose per
 * opening. Open takes the options, OnOpen builds the list from them, and the list reports its
 * count to ShowCount, which enables the buttons. Packing writes the chosen ids into the
 * inventory's furniture options and hands those to the next panel. Deletion works on the items
 * themselves and then runs the caller's follow-up. What OnOpen hides to make room comes back in
 * OnClose.
 */
#include "ui/furniture/SharedFurnitureBackpackPanel.h"

#include <algorithm>
#include <stdexcept>

#include "engine/ui/Button.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/Toggle.h"
#include "engine/ui/Ui.h"
#include "items/ItemSet.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/localization/FillText.h"
#include "shell/ports/IAdvertisingController.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IFurnitureManager.h"
#include "ui/framework/UIManager.h"
#include "ui/furniture/CreateFurnitureBundlePanel.h"

namespace Qel::Quarvo {

constexpr int MOST_IN_A_PACK = 8;

SharedFurnitureBackpackPanel::SharedFurnitureBackpackPanel(const Engine::ObjectRef& root, IServiceLocator& container)
    : InventoryInnerPanel(root), _container(container) {
  _itemsPanel = Engine::FindPart(root, "Items")->Add<SharedFurnitureItemsPanel>();
  _subscriptions.push_back(_itemsPanel->SelectedCountChanged.Subscribe([this](int count) { ShowCount(count); }));
  // The handlers capture `this`, so their subscriptions are kept as members. `run` is captured by
  // value because the click comes long after this helper is gone.
  const auto onClick = [&](const char* name, void (SharedFurnitureBackpackPanel::*run)()) {
    Engine::Ref<Engine::Button> button;
    Engine::Bind(root, name, button);
    _subscriptions.push_back(button->Clicked.Subscribe([this, run] { (this->*run)(); }));
  };
  onClick("CreatePack", &SharedFurnitureBackpackPanel::OnCreateFurnitureBundleButtonClick);
  onClick("DeleteSelected", &SharedFurnitureBackpackPanel::OnDeleteSelectedButtonClick);
  Engine::Ref<Engine::Toggle> all;
  Engine::Bind(root, "SelectAll", all);
  _subscriptions.push_back(all->Changed.Subscribe([this](bool on) { _itemsPanel->SelectAll(on); }));
}

void SharedFurnitureBackpackPanel::Open(const std::shared_ptr<InventoryPanelOptions>& inventory,
                                        SharedFurnitureBackpackPanelOptions options) {
  // Both members are set before the base opens, since OnOpen reads them.
  _options = std::move(options);
  // Points at the Furniture part but shares ownership of the whole inventory options, so the part
  // stays valid while this page holds it.
  _furnitueOptions = {inventory, &inventory->Furniture};
  InventoryInnerPanel::Open(*inventory);
}

UIElement SharedFurnitureBackpackPanel::Header() const {
  return _options.ForCreatingBundle ? UIElement::SelectFurnitureForCreationBundleHeader
                                    : UIElement::SelectFurnitureForDeletingHeader;
}

void SharedFurnitureBackpackPanel::OnOpen() {
  // A purpose must be given. If both are set, the lines below treat it as packing.
  if (!_options.ForCreatingBundle && !_options.ForDeleteingFurnitureItems)
    throw std::logic_error("wrong 'SharedFurnitureBackpackPanelOptions' options");
  for (const Engine::ObjectRef& canvas : _options.CanvasToHideOnOpen) canvas->SetActive(false);
  if (_options.HotbarPanel) _options.HotbarPanel->Close(false);
  Engine::Ui::RebuildNow(Engine::RectNode::Of(Root->FindAbove<Engine::Canvas>()->Object()));  // there is more room now
  Engine::FindPart(Root, "CreatePack")->SetActive(_options.ForCreatingBundle);
  Engine::FindPart(Root, "DeleteSelected")->SetActive(!_options.ForCreatingBundle);
  // Reset silently, because Changed is bound to SelectAll.
  Engine::FindPart(Root, "SelectAll")->Find<Engine::Toggle>()->SetSilently(false);
  // A model that cannot be read can be deleted, but not packed.
  const IFurnitureManager& furniture = *_container.FurnitureManager();
  const std::span<const ItemPtr> all =
      _options.ForCreatingBundle ? std::span<const ItemPtr>(furniture.FurnitureItems()) : ItemSet::GetFurnitureItems();
  std::vector<ItemPtr> shown;
  // Flattens the packs into one list, in the order Sort gives and by DecorId within each: packs
  // with ids 7, 2 and 5, 1 give cells 2, 7, 1, 5. Excluded ids are left out.
  for (FurniturePacks::Pack& pack : _packs.Sort(furniture, all)) {
    std::ranges::sort(pack.Items, {}, [](const ItemPtr& item) { return item->DecorId; });
    std::ranges::copy_if(pack.Items, std::back_inserter(shown), [this](const ItemPtr& item) {
      return std::ranges::count(_furnitueOptions->ExcludedIds, uint8_t(item->DecorId)) == 0;
    });
  }
  _itemsPanel->OpenLocalForSelecting(std::move(shown), _furnitueOptions->SelectedIds);
  // OpenLocalForSelecting does not raise the count itself, so the ids kept from before are counted
  // here.
  ShowCount(int(_furnitueOptions->SelectedIds.size()));
}

void SharedFurnitureBackpackPanel::OnClose() {
  _itemsPanel->Close();
  for (const Engine::ObjectRef& canvas : _options.CanvasToHideOnOpen) canvas->SetActive(true);
  if (_options.HotbarPanel) {
    const auto hud = std::make_shared<PlayerHUDPanelOptions>();
    hud->Player = Player;
    _options.HotbarPanel->Open(hud);
  }
  // Comes last, as the lines above still need the canvases and the hotbar.
  _options = {};
}

// Shows the count against the target of the current purpose. Three chosen pieces read 3/8 when
// packing, or 3/5 when at least five must go, which keeps DeleteSelected disabled. CreatePack
// stays enabled above eight; its click handler refuses instead.
void SharedFurnitureBackpackPanel::ShowCount(int count) {
  const int wanted = _options.ForCreatingBundle ? MOST_IN_A_PACK : _options.MinimumToDelete;
  Engine::Ref<Engine::Label> label;
  Engine::Bind(Root, "SelectedCount", label);
  label->SetText(std::to_string(count) + "/" + std::to_string(wanted));
  const auto allow = [this](const char* name, bool on) {
    Engine::FindPart(Root, name)->Find<Engine::Button>()->SetInteractable(on);
  };
  allow("CreatePack", count >= 1);
  allow("DeleteSelected", count >= _options.MinimumToDelete);
}

void SharedFurnitureBackpackPanel::OnCreateFurnitureBundleButtonClick() {
  // Written before the limit is checked, so a choice that is refused is still kept in the
  // inventory's options.
  _furnitueOptions->SelectedIds.clear();
  for (const ItemPtr& item : _itemsPanel->Selected()) _furnitueOptions->SelectedIds.push_back(uint8_t(item->DecorId));
  if (_furnitueOptions->SelectedIds.size() > MOST_IN_A_PACK) {
    PopUpNotificationPanelOptions notice;
    notice.Text = FillText(_container.LocalizationController()->GetDescription(UIElement::MaxPackSizeWasReached),
                           {MOST_IN_A_PACK});
    return UIManager::Instance().Show(PanelType::PopUpNotificationPanel, std::move(notice));
  }
  if (IAdvertisingController* adverts = _container.AdvertisingController()) adverts->SkipShowingNextInterstitial();
  CreateFurnitureBundlePanelOptions options;
  options.FurnitueOptions = _furnitueOptions;
  UIManager::Instance().Show(PanelType::CreateFurnitureBundlePanel, std::move(options));
}

void SharedFurnitureBackpackPanel::OnDeleteSelectedButtonClick() {
  if (IAdvertisingController* adverts = _container.AdvertisingController()) adverts->SkipShowingNextInterstitial();
  // Taken before the deletion, so that its size is still there for the report. If DeleteFurniture
  // returns false, neither the report nor the follow-up happens.
  const std::vector<ItemPtr> selected = _itemsPanel->Selected();
  if (!DeleteFurniture(_container, selected)) return;
  if (IAnalyticsReporter* reports = _container.AnalyticsReporter())
    reports->SendFurnitureDeleteOnOverflow(int(selected.size()));
  // A copy, because closing the page resets _options and would destroy the function while it runs.
  const std::function<void()> next = _options.ActionAfterDeletion;  // which may close this page
  if (next) next();
}

}  // namespace Qel::Quarvo
