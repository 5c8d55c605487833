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

// A tap puts a stack into the selected slot, and one on an empty cell clears that slot. The backpack keeps its items.
class SurvivalBackpackPanel final : public InventoryInnerPanel {
 public:
  explicit SurvivalBackpackPanel(const Engine::ObjectRef& root);

  bool SelectItem(ItemId itemId, int decorId) { return _itemsPanel->SelectItem(itemId, decorId); }  // scripted play

 private:
  void OnOpen() override;
  void OnClose() override { _itemsPanel->Close(); }
  void OnSurvivalItemViewerClicked(const BaseItemViewer& viewer);

  Engine::Ref<SurvivalItemsPanel> _itemsPanel;
};

// A cell of the catalogue: an item, or a group of them.
class CreativeItemViewerContainer final : public BaseItemViewer {
 public:
  enum class Role { Single, Folded, Unfolded, Member };  // the last one: of a group that is unfolded

  void SetRole(Role role);
  bool IsFolded() const { return _role == Role::Folded; }
  std::string GetItemDescription() const override;  // a group has none

 private:
  Role _role = Role::Single;
};

// Related items are one cell, until it is tapped. A tap on any other gives a full stack.
class CreativeBackpackPanel final : public InventoryInnerPanel {
 public:
  explicit CreativeBackpackPanel(const Engine::ObjectRef& root);

  BlockInventoryType InventoryType = BlockInventoryType::Other;  // that is shown; before Open
  // For scripted play.
  bool SelectItem(ItemId itemId, int decorId);  // as taps do
  void UnfoldAll();

 private:
  struct Entry {
    const Item* Shown;
    int Group;    // -1: none
    bool IsHead;  // of that group: a tap unfolds it or folds it again
  };
  void OnOpen() override;
  void OnClose() override { _itemsPanel->Close(); }
  void ListItems();
  void OnFilled(BaseItemViewer& cell, int index);
  void OnClicked(const BaseItemViewer& cell);

  Engine::Ref<BaseItemsPanel> _itemsPanel;
  std::vector<Entry> _entries;
  std::vector<int> _unfolded;  // groups
};

class SearchBackpackPanel final : public InventoryInnerPanel, public IPlayTestSearchBackpackPanel {
 public:
  explicit SearchBackpackPanel(const Engine::ObjectRef& root);

  // For scripted play.
  void SearchForItem(const std::string& text) override { _inputField->SetText(text); }
  bool SelectItem(ItemId itemId, int decorId);
  int ItemsCount() const override { return int(_itemsPanel->Items().size()); }

 private:
  void OnOpen() override;
  void OnClose() override { _itemsPanel->Close(); }
  void PerformSearch(const std::string& input);

  Engine::Ref<BaseItemsPanel> _itemsPanel;
  Engine::Ref<Engine::InputField> _inputField;
  Engine::Subscription _changes;
};

}  // namespace Qel::Quarvo
