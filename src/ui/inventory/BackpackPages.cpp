/*
 * Fills three pages from which the player picks items. The backpack page puts the tapped stack
 * into the selected hotbar slot; the catalogue and search pages share Gives, whose handler passes
 * a copy of the tapped item to the player. The search page runs PerformSearch on opening and when
 * its text changes while it is open, and replaces the shown list with what it finds.
 */
#include "ui/inventory/BackpackPages.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Words.h"
#include "engine/input/Input.h"
#include "engine/text/UpperCase.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/RecyclingGrid.h"
#include "engine/ui/Ui.h"
#include "items/Hotbar.h"
#include "shell/ports/IClientPlayerController.h"
#include "ui/widgets/NameSearch.h"

namespace Qel::Quarvo {

using InteractionParams = BaseItemViewer::InteractionParams;

// --- The backpack

SurvivalBackpackPanel::SurvivalBackpackPanel(const Engine::ObjectRef& root) : InventoryInnerPanel(root) {
  _itemsPanel = Engine::FindPart(root, "Items")->Add<SurvivalItemsPanel>();
}

void SurvivalBackpackPanel::OnOpen() {
  _itemsPanel->Open(*Player->Backpack(), InteractionParams::OnClicked([this](BaseItemViewer& viewer) {
    OnSurvivalItemViewerClicked(viewer);
  }));
  AdjustForScreen();
}

void SurvivalBackpackPanel::AdjustForScreen() {
  using Engine::Vec2;
  constexpr int COLUMNS = 9, ROWS = 4;
  constexpr float SPACING = 8, MARGINS = 24, LARGEST = 140, PIXEL = 4;
  const auto grid = _itemsPanel->Object().Find<Engine::RecyclingGrid>();
  Engine::Ui::RebuildNow(Engine::RectNode::Of(Root->FindAbove<Engine::Canvas>()->Object()));  // it may have just opened
  const float height = Engine::RectNode::Of(*Root->Parent()).LocalRect().Height - MARGINS;
  // Four cells have three gaps between them, so one SPACING is added before dividing. A parent 500
  // high leaves 476, which gives 484 / 4 - 8 = 113, rounded down to 112 as a multiple of PIXEL.
  // The list then becomes 9 * 120 - 8 = 1072 wide and 472 high.
  const float cell = (height + SPACING) / ROWS - SPACING;
  grid->SetCellSize(Vec2(std::min(std::floor(cell / PIXEL) * PIXEL, LARGEST)));
  Engine::RectNode::Of(_itemsPanel->Object())
      .SetSize(Vec2(COLUMNS, ROWS) * (grid->CellSize() + Vec2(SPACING)) - Vec2(SPACING));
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
  // The catalogue keeps its own item, so the player gets a clone. An empty cell gives null, and
  // nothing happens.
  if (item) player.SelectItemInCreativeBackpack(item->Clone());
}

static BaseItemViewer::Params Gives(IClientPlayerController& player) {
  // The handler refers to the player, who must outlive the cells that carry it.
  return InteractionParams::OnClicked([&player](BaseItemViewer& cell) { Give(player, cell.Item().get()); });
}

CreativeBackpackPanel::CreativeBackpackPanel(const Engine::ObjectRef& root) : InventoryInnerPanel(root) {
  _itemsPanel = Engine::FindPart(root, "Items")->Add<CreativeItemsPanel>();
}

const CreativeItemsPanel::Groups& CreativeBackpackPanel::Groups() const {
  // A shared empty list lets the method return a reference also when there is no catalogue or no
  // such category.
  static const CreativeItemsPanel::Groups NONE;
  const CreativeBackpack* catalogue = Player->CreativeBackpack();
  const auto* groups = catalogue ? catalogue->GetContainers(InventoryType) : nullptr;
  return groups ? *groups : NONE;
}

void CreativeBackpackPanel::OnOpen() { _itemsPanel->Open(Groups(), Gives(*Player)); }

bool CreativeBackpackPanel::SelectItem(ItemId itemId, int decorId) {
  // Looks through the category's data, not the cells, and gives the first item that matches both
  // numbers.
  for (const CreativeBackpack::Group& group : Groups())
    for (const Item* item : group.Items)
      if (item->ItemId == itemId && item->DecorId == decorId) {
        Give(*Player, item);
        return true;
      }
  return false;
}

// --- The search

SearchBackpackPanel::SearchBackpackPanel(const Engine::ObjectRef& root) : InventoryInnerPanel(root) {
  _itemsPanel = Engine::FindPart(root, "Items")->Add<CreativeItemsPanel>();
  Engine::Bind(root, "Search", _inputField);
  _changes = _inputField->TextChanged.Subscribe([this](const std::string& text) {
    if (IsOpen) PerformSearch(text);
  });
}

// Opens an empty search.
void SearchBackpackPanel::OnOpen() {
  _inputField->SetSilently("");
  _itemsPanel->Open(std::vector<const Item*>(), Gives(*Player));
  // Called by hand, so that the results and the NotFound mark match the cleared field without
  // waiting for TextChanged.
  PerformSearch({});
  FocusSearch();
}

void SearchBackpackPanel::FocusSearch() {
  if (Engine::Input::ActiveDevice() == Engine::InputDevice::Keyboard) _inputField->FocusUnasked();
}

void SearchBackpackPanel::PerformSearch(const std::string& input) {
  std::vector<const Item*> found;
  // Spaces around the words do not count. Without a catalogue the list stays empty, and NotFound
  // shows.
  const Engine::SearchText query{std::string(Engine::Trim(input))};
  if (CreativeBackpack* catalogue = Player->CreativeBackpack())
    for (const auto& named : FindByName(catalogue->GetAllItemsByNames(), query, catalogue->Language(),
                                        [](const auto& each) -> const Engine::SearchText& { return each.Name; }))
      found.push_back(named.Item);
  _itemsPanel->Show(found);
  Engine::FindPart(Root, "NotFound")->SetActive(found.empty());
}

}  // namespace Qel::Quarvo
