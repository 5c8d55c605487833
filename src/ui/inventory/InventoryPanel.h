// The player's belongings: backpack, armour and crafting, and in a creative world the catalogue and a search in it. One
// page is open at a time; the hotbar stays in sight. Main thread.
#pragma once

#include <memory>
#include <vector>

#include "engine/ui/Button.h"
#include "ui/framework/PlayTests.h"
#include "ui/furniture/FurnitureBackpackPanel.h"
#include "ui/furniture/SharedFurnitureBackpackPanel.h"
#include "ui/furniture/SharedFurnitureOverlay.h"
#include "ui/inventory/ArmorBackpackPanel.h"
#include "ui/inventory/BackpackPages.h"
#include "ui/inventory/CraftBackpackPanel.h"
#include "ui/items/ItemsScreen.h"
#include "ui/widgets/Tabs.h"

namespace Qel::Quarvo {

class InventoryPanel final : public ItemsScreen, public IPlayTestInventoryPanel {
 public:
  static constexpr PanelType TYPE = PanelType::InventoryPanel;
  using ItemsScreen::ItemsScreen;
  PanelType Type() const override { return TYPE; }

  void Open(PanelParams options) override;  // InventoryPanelOptions
  void Close(bool bySystemButton) override;
  void OpenInnerPanels() override;
  void AdjustForScreen() override;

  // For scripted play.
  IPlayTestInventoryCraftPanel& CraftPanel() override;
  IPlayTestSearchBackpackPanel& SearchPanel() override;
  void SwitchTab(InventoryTab tab) override;
  bool IsTabSelected(InventoryTab tab) const override;
  void PressTab(std::string_view name);                  // "Backpack", "Craft", "Food"
  bool SelectItem(ItemId itemId, int decorId) override;  // on the open page
  CraftBackpackPanel& CraftPage() { return *_craftPanel; }
  CreativeBackpackPanel& CreativePage() { return *_creativeBackpackPanel; }
  SearchBackpackPanel& SearchPage() { return *_searchBackpackPanel; }
  SharedFurnitureBackpackPanel& SharedFurniturePage() { return *_sharedFurniturePanel; }

 protected:
  void OnCreate() override;
  void OnDestroy() override;

 private:
  struct Tab {
    Engine::Ref<SimpleTab> Button;
    InventoryInnerPanel* Page;
    UIElement Title;
    BlockInventoryType Type;  // that the catalogue shows
  };
  enum class InventoryLayoutType { Survival, Creative };

  InventoryLayoutType Layout() const;
  bool HasCatalogue() const;
  bool IsOfCatalogue(const Tab& tab) const;  // else it shows what the player has, in any world
  void HideTabs(MultiplayerType type);       // std::logic_error for one that is not known
  void ShowTabs() const;
  void ShowPacks() const;  // the browser of furniture packs
  void AddTab(const char* name, ItemId icon, UIElement title, InventoryInnerPanel& page,
              BlockInventoryType type = BlockInventoryType::None);
  void OpenPage(const Tab& tab);
  void ClosePage(const Tab& tab);
  void ChooseFirstTab(const std::shared_ptr<InventoryPanelOptions>& options);
  void OpenSharedFurniture(const std::shared_ptr<InventoryPanelOptions>& options);
  Tab* Find(std::string_view name);
  Engine::Routine WatchKeys(IClientPlayerController& player);

  std::vector<std::unique_ptr<Tab>> _tabs;
  std::unique_ptr<SurvivalBackpackPanel> _survivalBackpackPanel;
  std::unique_ptr<ArmorBackpackPanel> _armorPanel;
  std::unique_ptr<CraftBackpackPanel> _craftPanel;
  std::unique_ptr<CreativeBackpackPanel> _creativeBackpackPanel;
  std::unique_ptr<SearchBackpackPanel> _searchBackpackPanel;
  std::unique_ptr<FurnitureBackpackPanel> _furniturePanel;
  std::unique_ptr<SharedFurnitureBackpackPanel> _sharedFurniturePanel;  // has no tab
  std::unique_ptr<SharedFurnitureOverlay> _sharedFurnitureOverlay;
  const Tab* _activeTab = nullptr;
  const Tab* _previouslyOpenedCreativeTab = nullptr;
  bool _openForCraftTableForce = false;
};

}  // namespace Qel::Quarvo
