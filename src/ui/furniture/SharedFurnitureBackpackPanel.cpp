#include "ui/furniture/SharedFurnitureBackpackPanel.h"

#include <algorithm>
#include <stdexcept>

#include "engine/ui/Button.h"
#include "engine/ui/Label.h"
#include "engine/ui/Toggle.h"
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
  const auto onClick = [&](const char* name, void (SharedFurnitureBackpackPanel::*run)()) {
    Engine::Ref<Engine::Button> button;
    Engine::Bind(root, name, button);
    _subscriptions.push_back(button->Clicked.Subscribe([this, run] { (this->*run)(); }));
  };
  onClick("CreatePack", &SharedFurnitureBackpackPanel::OnCreateFurnitureBundle);
  onClick("DeleteSelected", &SharedFurnitureBackpackPanel::OnDeleteSelected);
  Engine::Ref<Engine::Toggle> all;
  Engine::Bind(root, "SelectAll", all);
  _subscriptions.push_back(all->Changed.Subscribe([this](bool on) { _itemsPanel->SelectAll(on); }));
}

UIElement SharedFurnitureBackpackPanel::Header() const {
  return Request->ForCreatingBundle ? UIElement::SelectFurnitureForCreationBundleHeader
                                    : UIElement::SelectFurnitureForDeletingHeader;
}

void SharedFurnitureBackpackPanel::OnOpen() {
  if (!Request->ForCreatingBundle && !Request->ForDeletingFurniture)
    throw std::logic_error("wrong 'SharedFurnitureBackpackPanelOptions' options");
  Engine::FindPart(Root, "CreatePack")->SetActive(Request->ForCreatingBundle);
  Engine::FindPart(Root, "DeleteSelected")->SetActive(!Request->ForCreatingBundle);
  // A model that cannot be read can be deleted, but not packed.
  const IFurnitureManager& furniture = *_container.FurnitureManager();
  const std::span<const ItemPtr> all =
      Request->ForCreatingBundle ? std::span<const ItemPtr>(furniture.FurnitureItems()) : ItemSet::GetFurnitureItems();
  std::vector<ItemPtr> shown;
  for (FurniturePacks::Pack& pack : _packs.Sort(furniture, all)) {
    std::ranges::sort(pack.Items, {}, [](const ItemPtr& item) { return item->DecorId; });
    std::ranges::copy_if(pack.Items, std::back_inserter(shown), [this](const ItemPtr& item) {
      return std::ranges::count(Request->ExcludedIds, uint8_t(item->DecorId)) == 0;
    });
  }
  _itemsPanel->OpenLocalForSelecting(std::move(shown), Request->SelectedIds);
  ShowCount(int(Request->SelectedIds.size()));
}

void SharedFurnitureBackpackPanel::ShowCount(int count) {
  const int wanted = Request->ForCreatingBundle ? MOST_IN_A_PACK : Request->MinimumToDelete;
  Engine::Ref<Engine::Label> label;
  Engine::Bind(Root, "SelectedCount", label);
  label->SetText(std::to_string(count) + "/" + std::to_string(wanted));
  const auto allow = [this](const char* name, bool on) {
    Engine::FindPart(Root, name)->Find<Engine::Button>()->SetInteractable(on);
  };
  allow("CreatePack", count >= 1);
  allow("DeleteSelected", count >= Request->MinimumToDelete);
}

void SharedFurnitureBackpackPanel::OnCreateFurnitureBundle() {
  Request->SelectedIds.clear();
  for (const ItemPtr& item : _itemsPanel->Selected()) Request->SelectedIds.push_back(uint8_t(item->DecorId));
  if (Request->SelectedIds.size() > MOST_IN_A_PACK) {
    PopUpNotificationPanelOptions notice;
    notice.Text = FillText(_container.LocalizationController()->GetDescription(UIElement::MaxPackSizeWasReached),
                           {MOST_IN_A_PACK});
    return UIManager::Instance().Show(PanelType::PopUpNotificationPanel, std::move(notice));
  }
  if (IAdvertisingController* adverts = _container.AdvertisingController()) adverts->SkipShowingNextInterstitial();
  CreateFurnitureBundlePanelOptions options;
  options.FurnitueOptions = Request;
  UIManager::Instance().Show(PanelType::CreateFurnitureBundlePanel, std::move(options));
}

void SharedFurnitureBackpackPanel::OnDeleteSelected() {
  if (IAdvertisingController* adverts = _container.AdvertisingController()) adverts->SkipShowingNextInterstitial();
  const std::vector<ItemPtr> selected = _itemsPanel->Selected();
  if (!DeleteFurniture(_container, selected)) return;
  if (IAnalyticsReporter* reports = _container.AnalyticsReporter())
    reports->SendFurnitureDeleteOnOverflow(int(selected.size()));
  const std::function<void()> next = Request->ActionAfterDeletion;  // which may close this page
  if (next) next();
}

}  // namespace Qel::Quarvo
