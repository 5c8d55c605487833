// The pages from which the hotbar is filled: the backpack, the catalogue of a creative world, and the search in it.
#pragma once

#include <vector>

#include "blocks/BlockInventoryType.h"
#include "engine/ui/InputField.h"
#include "items/CreativeBackpack.h"
#include "ui/framework/PlayTests.h"
#include "ui/inventory/InventoryInnerPanel.h"
#include "ui/items/ItemsPanel.h"

namespace Qel::Quarvo {

// The page of the backpack. A tap puts a stack into the selected slot, and one on an empty cell clears that slot. The
// backpack keeps its items.
class SurvivalBackpackPanel final : public InventoryInnerPanel {
 public:
  explicit SurvivalBackpackPanel(const Engine::ObjectRef& root);

  void AdjustForScreen();  // its cells fill the page
  bool SelectItem(ItemId itemId, int decorId) { return _itemsPanel->SelectItem(itemId, decorId); }  // scripted play

 private:
  void OnOpen() override;
  void OnClose() override { _itemsPanel->Close(); }
  void OnSurvivalItemViewerClicked(const BaseItemViewer& viewer);

  Engine::Ref<SurvivalItemsPanel> _itemsPanel;
};

// A page of the creative catalogue. A tap gives a full stack.
class CreativeBackpackPanel final : public InventoryInnerPanel {
 public:
  explicit CreativeBackpackPanel(const Engine::ObjectRef& root);

  BlockInventoryType InventoryType = BlockInventoryType::Other;  // the shown category; set it before Open
  Engine::Event<>& Unfolded() const { return _itemsPanel->Unfolded; }
  // For scripted play.
  bool SelectItem(ItemId itemId, int decorId);  // as taps do
  void UnfoldAll() { _itemsPanel->UnfoldAll(); }

 private:
  void OnOpen() override;
  void OnClose() override { _itemsPanel->Close(); }
  const CreativeItemsPanel::Groups& Groups() const;

  Engine::Ref<CreativeItemsPanel> _itemsPanel;
};

class SearchBackpackPanel final : public InventoryInnerPanel, public IPlayTestSearchBackpackPanel {
 public:
  explicit SearchBackpackPanel(const Engine::ObjectRef& root);

  void FocusSearch() override;

  // For scripted play.
  void SearchForItem(const std::string& text) override { _inputField->SetText(text); }
  bool SelectItem(ItemId itemId, int decorId) { return _itemsPanel->SelectItem(itemId, decorId); }
  int ItemsCount() const override { return int(_itemsPanel->Items().size()); }

 private:
  void OnOpen() override;
  void OnClose() override { _itemsPanel->Close(); }
  void PerformSearch(const std::string& input);

  Engine::Ref<CreativeItemsPanel> _itemsPanel;
  Engine::Ref<Engine::InputField> _inputField;
  Engine::Subscription _changes;
};

}  // namespace Qel::Quarvo
