#include "ui/inventory/BackpackPages.h"

#include <algorithm>

#include "engine/ui/RecyclingGrid.h"
#include "engine/ui/Ui.h"
#include "helpers/values/UpperCase.h"
#include "items/Hotbar.h"
#include "shell/ports/IClientPlayerController.h"

namespace Qel::Quarvo {

using Params = BaseItemViewer::InteractionParams;

// --- The backpack

SurvivalBackpackPanel::SurvivalBackpackPanel(const Engine::ObjectRef& root) : InventoryInnerPanel(root) {
  _itemsPanel = Engine::FindPart(root, "Items")->Add<SurvivalItemsPanel>();
}

void SurvivalBackpackPanel::OnOpen() {
  _itemsPanel->Open(*Player->Backpack(), std::make_shared<Params>(Params{.Clicked = [this](BaseItemViewer& viewer) {
    OnSurvivalItemViewerClicked(viewer);
  }}));
  _itemsPanel->Object().Find<Engine::RecyclingGrid>()->SetCellSize(Engine::Vec2(128));  // they fill the page
}

void SurvivalBackpackPanel::OnSurvivalItemViewerClicked(const BaseItemViewer& viewer) {
  Hotbar& hotbar = *Player->Hotbar();
  if (viewer.Item())
    hotbar.SetInSelectedSlot(Player->Backpack()->GetByIndex(viewer.Item()->BackpackId()));
  else if (hotbar.SelectedItem())
    hotbar.ClearSlot(hotbar.SelectedSlot());
}

// --- The catalogue

static void Give(IClientPlayerController& player, const Item* item) {
  if (item) player.SelectItemInCreativeBackpack(item->Clone());
}

static bool IsOne(const Item* item, ItemId itemId, int decorId) {
  return item && item->ItemId == itemId && item->DecorId == decorId;
}

void CreativeItemViewerContainer::SetRole(Role role) {
  _role = role;
  const Engine::ObjectRef object(&Object());
  Engine::FindPart(object, "Folded")->SetActive(role == Role::Folded);
  Engine::FindPart(object, "Unfolded")->SetActive(role == Role::Unfolded);
  Engine::FindPart(object, "Member")->SetActive(role == Role::Unfolded || role == Role::Member);
}

std::string CreativeItemViewerContainer::GetItemDescription() const {
  return _role == Role::Folded || _role == Role::Unfolded ? std::string() : BaseItemViewer::GetItemDescription();
}

CreativeBackpackPanel::CreativeBackpackPanel(const Engine::ObjectRef& root) : InventoryInnerPanel(root) {
  _itemsPanel = Engine::FindPart(root, "Items")->Add<BaseItemsPanel>();
  _itemsPanel->Filled = [this](BaseItemViewer& cell, int index) { OnFilled(cell, index); };
}

void CreativeBackpackPanel::OnOpen() {
  _unfolded.clear();
  _itemsPanel->Open("CreativeItemViewerContainer",
                    std::make_shared<Params>(Params{.Clicked = [this](BaseItemViewer& viewer) { OnClicked(viewer); }}));
  ListItems();
}

// Items without a group stand together, where the first of them would.
void CreativeBackpackPanel::ListItems() {
  _entries.clear();
  const CreativeBackpack* catalogue = Player->CreativeBackpack();
  const auto* groups = catalogue ? catalogue->GetContainers(InventoryType) : nullptr;
  for (int group = 0; groups && group < int(groups->size()); ++group) {
    const CreativeBackpack::Group& each = (*groups)[size_t(group)];
    const bool isFolding = each.Type != ItemContainerType::None;
    if (isFolding) _entries.push_back({each.Items.front(), group, true});
    if (!isFolding || std::ranges::count(_unfolded, group))
      for (const Item* item : each.Items) _entries.push_back({item, isFolding ? group : -1, false});
  }
  std::vector<BaseItemsPanel::Shown> items;
  for (const Entry& entry : _entries) items.push_back(BaseItemViewer::OfCatalogue(entry.Shown));
  _itemsPanel->SetItems(std::move(items));
}

void CreativeBackpackPanel::OnFilled(BaseItemViewer& cell, int index) {
  using Role = CreativeItemViewerContainer::Role;
  const Entry& entry = _entries[size_t(index)];
  const bool isOpen = std::ranges::count(_unfolded, entry.Group) > 0;
  dynamic_cast<CreativeItemViewerContainer&>(cell).SetRole(!entry.IsHead ? entry.Group < 0 ? Role::Single : Role::Member
                                                           : isOpen      ? Role::Unfolded
                                                                         : Role::Folded);
}

void CreativeBackpackPanel::OnClicked(const BaseItemViewer& cell) {
  const int index = _itemsPanel->IndexOf(cell);
  if (index < 0) return;
  const Entry entry = _entries[size_t(index)];
  if (!entry.IsHead) return Give(*Player, cell.Item().get());
  if (std::erase(_unfolded, entry.Group) == 0) _unfolded.push_back(entry.Group);
  ListItems();
}

void CreativeBackpackPanel::UnfoldAll() {
  _unfolded.clear();
  for (const Entry& entry : _entries)
    if (entry.IsHead) _unfolded.push_back(entry.Group);
  ListItems();
}

bool CreativeBackpackPanel::SelectItem(ItemId itemId, int decorId) {
  const auto find = [&](const Entry& entry) { return !entry.IsHead && IsOne(entry.Shown, itemId, decorId); };
  if (std::ranges::none_of(_entries, find)) UnfoldAll();
  const auto entry = std::ranges::find_if(_entries, find);
  if (entry == _entries.end()) return false;
  Give(*Player, entry->Shown);
  return true;
}

// --- The search

bool SearchBackpackPanel::SelectItem(ItemId itemId, int decorId) {
  for (const BaseItemsPanel::Shown& shown : _itemsPanel->Items())
    if (IsOne(shown.get(), itemId, decorId)) {
      Give(*Player, shown.get());
      return true;
    }
  return false;
}

SearchBackpackPanel::SearchBackpackPanel(const Engine::ObjectRef& root) : InventoryInnerPanel(root) {
  _itemsPanel = Engine::FindPart(root, "Items")->Add<BaseItemsPanel>();
  Engine::Bind(root, "Search", _inputField);
  _changes = _inputField->TextChanged.Subscribe([this](const std::string& text) {
    if (IsOpen) PerformSearch(text);
  });
}

void SearchBackpackPanel::OnOpen() {
  _itemsPanel->Open(
      "SimpleItemViewer",
      std::make_shared<Params>(Params{.Clicked = [this](BaseItemViewer& cell) { Give(*Player, cell.Item().get()); }}));
  PerformSearch(_inputField->Text());
}

void SearchBackpackPanel::PerformSearch(const std::string& input) {
  std::vector<BaseItemsPanel::Shown> found;
  const size_t first = input.find_first_not_of(" \t"), last = input.find_last_not_of(" \t");
  const std::string query = first == std::string::npos ? "" : ToUpperCase(input.substr(first, last - first + 1));
  if (CreativeBackpack* catalogue = Player->CreativeBackpack())
    for (const auto& [name, item] : catalogue->GetAllItemsByNames())
      if (name.find(query) != std::string::npos) found.push_back(BaseItemViewer::OfCatalogue(item));
  _itemsPanel->SetItems(std::move(found));
  _itemsPanel->ToTop();
}

}  // namespace Qel::Quarvo
