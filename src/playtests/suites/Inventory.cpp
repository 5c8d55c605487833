// The pages of the inventory: what lies in them, what can be made, and what a search finds.
#include <optional>

#include "input/body/PlayerMob.h"
#include "items/ItemSet.h"
#include "player/ClientPlayerController.h"
#include "player/stats/IArmor.h"
#include "playtests/framework/OnlineWorld.h"
#include "playtests/suites/EggSteps.h"
#include "playtests/suites/Suites.h"
#include "playtests/suites/WorldSteps.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IFurnitureManager.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using Utils = PlayTestUtils;

// Runs the egg steps it inherits and adds tests for armour, crafting, searching and furniture
// packs. Helpers such as Craft and SwitchInventoryTab work on an open inventory, so ShowInventory
// has to come first. What a helper expects to lie in the backpack is put there by the test that
// calls it.
class PlayTestInventoryPanel final : public EggSteps {
 public:
  void SelectCreativeInventoryTabs() {
    using enum InventoryTab;
    EnterCreative();
    Tour({Others, Mechanisms, Food, Equipment, Decor, Blocks, Furniture, Craft, Armor, Search});
    // The packs take the place of the inventory, so the panel that closes next is theirs, and
    // theirs is the one that must be gone.
    ShowPacks();
    CloseActivePanel();
    EnsuresPanelNotExists(PanelType::FurnitureBannersPanel);
  }
  void SelectSurvivalInventoryTabs() {
    using enum InventoryTab;
    EnterSurvival();
    Tour({Craft, Armor, Items});
    CloseActivePanel();
    EnsuresPanelNotExists(PanelType::InventoryPanel);
  }

  void SelectItemFromCreativeInventory() {
    EnterCreative();
    HatchFromCatalogue();
  }
  void SelectItemFromSurvivalInventory() {
    EnterSurvival();
    HatchFromBackpack();
  }
  void SelectItemInHotBarFromCreativeInventory() {
    EnterCreative();
    FillHotbarFromCatalogue();
  }

  // Puts the helmet in slot 0 and the boots in slot 1. Slot 1 stays selected, so the helmet put on
  // afterwards is not the item in the hand.
  void ChooseItemInArmorBackPackCreative() {
    EnterCreative();
    SelectItemInHotBar(0);
    SelectItemFromInventory(InventoryTab::Equipment, ItemId::Iron_Helmet);
    SelectItemInHotBar(1);
    SelectItemFromInventory(InventoryTab::Equipment, ItemId::Iron_Boots);
    PutOnHelmet();
  }
  void ChooseItemInArmorBackPackSurvival() {
    EnterSurvival();
    SelectItemInHotBar(0);
    // In survival there is no catalogue to choose from, so the pieces are handed to the player
    // directly.
    PlaceItemToSurvivalInventory(ItemSet::GetItemClone(ItemId::Iron_Helmet, 0));
    SelectItemInHotBar(1);
    PlaceItemToSurvivalInventory(ItemSet::GetItemClone(ItemId::Iron_Boots, 0));
    PutOnHelmet();
  }

  // Gets the planks first, as CraftStick only makes the stick and does not provide for it.
  void CraftItemInCreativeInventory() {
    EnterCreative();
    SelectItemFromInventory(InventoryTab::Blocks, ItemId::Wooden_Planks);
    CraftStick();
  }
  void CraftItemInSurvivalInventory() {
    EnterSurvival();
    PlaceItemToSurvivalInventory(ItemSet::GetItemClone(ItemId::Wooden_Planks, 0, 4));
    CraftStick();
  }

  // Buys a stick in place of making it. He has planks all the same, so that the test can tell the
  // two apart: paying must lower the coins and leave all four planks.
  void ByCraftItemSurvival() {
    // Has to come before the world is entered, so that the crafting page finds a service to ask
    // for offers.
    _online.emplace();
    EnterSurvival();
    ShowInventory();
    PlaceItemToSurvivalInventory(ItemSet::GetItemClone(ItemId::Wooden_Planks, 0, 4));
    SwitchInventoryTab(InventoryTab::Craft);
    WaitForSeconds(1);  // the offers come from the service
    SelectInventoryItem(ItemId::Stick, 0);
    // Taken directly before the purchase, so the comparison below measures this purchase alone.
    const int coins = _online->Service.Coins();
    Craft([](IPlayTestInventoryCraftPanel& page) { page.ClickBuyItem(); });
    // The purchase is not complete at the click; coins and planks are compared once the stick is
    // there.
    Utils::WaitForConditionTrue({}, [] { return CountOf(ItemId::Stick) > 0; });
    Assert::IsTrue(_online->Service.Coins() < coins, "Nothing was paid");
    Assert::AreEqual(4, CountOf(ItemId::Wooden_Planks), "The planks have been used, though he has paid");
    CloseActivePanel();
  }

  // A new player can make few things or none, so the list must shrink when recipes without
  // materials are hidden, and return to its first length when they are shown again.
  void ChangeRecipiesVisibility() {
    EnterSurvival();
    ShowInventory();
    SwitchInventoryTab(InventoryTab::Craft);
    Craft([](IPlayTestInventoryCraftPanel& page) {
      // Set explicitly before counting, so the result does not depend on how the switch stood.
      page.ClickRecipiesVisibility(true);
      const int all = page.RecipesCount();
      page.ClickRecipiesVisibility(false);
      Assert::IsTrue(page.RecipesCount() < all, "Recipes for which he has nothing are still listed");
      page.ClickRecipiesVisibility(true);
      Assert::AreEqual(all, page.RecipesCount(), "Not all recipes are listed");
    });
    CloseActivePanel();
  }

  void SearchForItemInBackPackCreative() {
    EnterCreative();
    ShowInventory();
    SwitchInventoryTab(InventoryTab::Search);
    UIAPICall<IPlayTestInventoryPanel>([](IPlayTestInventoryPanel& inventory) {
      IPlayTestSearchBackpackPanel& page = inventory.SearchPanel();
      const int all = page.ItemsCount();
      page.SearchForItem(NameOfStick());
      // Some hits but fewer than everything: with 500 items, 1 to 499 would pass. Other items
      // whose names contain the word are therefore allowed.
      Assert::IsTrue(page.ItemsCount() > 0 && page.ItemsCount() < all, "The search has not found the stick alone");
      page.SearchForItem("");
      Assert::AreEqual(all, page.ItemsCount(), "Without a word all items should be there");
    });
    CloseActivePanel();
  }
  void SearchForCraftRecipieCreative() {
    EnterCreative();
    SearchForRecipe();
  }
  void SearchForCraftRecipieSurvival() {
    EnterSurvival();
    SearchForRecipe();
  }

  void CheckFurnitureTabs() {
    EnterCreative();
    ShowInventory();
    ShowPacks();
    // Read after ShowPacks, which waits until the tabs are ready; before that the number could be
    // too small.
    const int count = Ask(&IPlayTestFurniturePanel::TabsCount);
    for (int tab = 0; tab < count; ++tab) {
      UIAPICall<IPlayTestFurniturePanel>([tab](IPlayTestFurniturePanel& packs) { packs.ClickTab(tab); });
      WaitFrame();
    }
    CloseActivePanel();
    WaitFrame();
  }
  // Buys the first pack and checks that its furniture has reached the manager, then goes back to
  // the packs and opens the page on which a new pack is put together.
  void DownloadAndUploadFurniture() {
    EnterCreative();
    ShowInventory();
    ShowPacks();
    // The packs of the game.
    UIAPICall<IPlayTestFurniturePanel>([](IPlayTestFurniturePanel& packs) { packs.ClickTab(0); });
    WaitFrame();
    UIAPICall<IPlayTestFurniturePanel>([](IPlayTestFurniturePanel& packs) { packs.ClickOpenFurniture(); });
    UIAPICall<IPlayTestFurnitureBundlePreviewPanel>(
        [](IPlayTestFurnitureBundlePreviewPanel& pack) { pack.ClickBuy(); });
    // The pack needs time to arrive before the manager is asked for its furniture.
    WaitForSeconds(2);
    Assert::IsTrue(!Services().FurnitureManager()->FurnitureItems().empty(), "The pack has brought no furniture");
    // ShowPacks works on the inventory, so that has to be open again by now.
    ShowPacks();
    UIAPICall<IPlayTestFurniturePanel>([](IPlayTestFurniturePanel& packs) { packs.ClickCreateFurniture(); });
    Assert::IsTrue(Utils::IsActive("InventoryPanel/CreatePack"), "He cannot choose furniture for a new pack");
    CloseActivePanel();
    WaitFrame();
  }

 private:
  // Drops the service of the preceding test before the common set-up. EggSteps has no SetUp of its
  // own, so the one of PlayTestAPI is called directly.
  void SetUp() override {
    _online.reset();
    PlayTestAPI::SetUp();
  }

  // Only the test that buys a stick fills it; the others play without a service.
  std::optional<OnlineWorld> _online;

  void ShowPacks() {  // opens the furniture packs, which replace the inventory
    UIAPICall<IPlayTestInventoryPanel>(
        [](IPlayTestInventoryPanel& inventory) { inventory.SwitchTab(InventoryTab::SharedFurniture); });
    WaitFrame();
    // The tabs can come later than the panel, and the callers click or count them straight away.
    WaitAPICallUntil<IPlayTestFurniturePanel>([](IPlayTestFurniturePanel& packs) { return packs.IsTabsReady(); });
  }
  // Counts single items and not stacks: the planks handed over as one stack of four give 4. Only
  // the id is compared, so all variants of an item count together.
  static int CountOf(ItemId id) {
    return Utils::Player().Backpack()->GetItemsCount([&](const Item& item) { return item.ItemId == id; });
  }
  // The crafting page is reached through the inventory panel and is used only within the action.
  void Craft(const std::function<void(IPlayTestInventoryCraftPanel&)>& action) {
    UIAPICall<IPlayTestInventoryPanel>([&](IPlayTestInventoryPanel& inventory) { action(inventory.CraftPanel()); });
  }

  // Leaves the inventory open on the last tab; closing it is up to the caller.
  void Tour(std::initializer_list<InventoryTab> tabs) {
    ShowInventory();
    for (InventoryTab tab : tabs) {
      SwitchInventoryTab(tab);
      WaitFrame();
    }
  }

  // Expects a helmet among the player's things. Choosing it on the armour page is what puts it on,
  // which is then checked on the player himself and not on the page.
  void PutOnHelmet() {
    ShowInventory();
    SwitchInventoryTab(InventoryTab::Armor);
    UIAPICall<IPlayTestInventoryPanel>([](IPlayTestInventoryPanel& inventory) {
      // SelectItem answers false if the page has no such item, so a missing helmet is reported
      // here and not as one that is not worn.
      Assert::IsTrue(inventory.SelectItem(ItemId::Iron_Helmet, 0), "The armour page lacks the helmet");
    });
    WaitFrame();
    Assert::IsTrue(Utils::Player().PlayerMob()->Armor()->Helmet() != nullptr, "The player does not wear the helmet");
    CloseActivePanel();
  }

  // Expects planks in the backpack. The sticks are compared with the number before, so neither
  // sticks he already had nor the yield of the recipe matter.
  void CraftStick() {
    const int before = CountOf(ItemId::Stick);
    ShowInventory();
    SwitchInventoryTab(InventoryTab::Craft);
    SelectInventoryItem(ItemId::Stick, 0);
    Craft([](IPlayTestInventoryCraftPanel& page) { page.ClickCraft(); });
    // Crafting takes a while, so the count is read only after two seconds.
    WaitForSeconds(2);
    Assert::IsTrue(CountOf(ItemId::Stick) > before, "No stick has been made");
    CloseActivePanel();
  }

  // The search goes by the shown name, so the word comes from the localization and fits whatever
  // language is set.
  static std::string NameOfStick() { return Services().LocalizationController()->GetDescription(ItemId::Stick, 0); }

  void SearchForRecipe() {
    ShowInventory();
    SwitchInventoryTab(InventoryTab::Craft);
    Craft([](IPlayTestInventoryCraftPanel& page) {
      // The player may lack the materials for a stick, so without this the recipe could be hidden
      // and the search would miss it.
      page.ClickRecipiesVisibility(true);
      const int all = page.RecipesCount();
      page.SearchForRecipie(NameOfStick());
      // A shorter list alone would not prove the right hit; the stick must also be there to be
      // selected.
      Assert::IsTrue(page.SelectItem(ItemId::Stick, 0), "The search has not found the stick");
      Assert::IsTrue(page.RecipesCount() < all, "The search shows everything");
      page.SearchForRecipie("");
      Assert::AreEqual(all, page.RecipesCount(), "Without a word all recipes should be there");
    });
    CloseActivePanel();
  }
};

}  // namespace

Suite InventorySuite() {
  using S = PlayTestInventoryPanel;
  constexpr TestTraits T{.IsMarked = true};
  return MakeSuite<S>("PlayTestInventoryPanel",
                      {{"SelectCreativeInventoryTabs", &S::SelectCreativeInventoryTabs, T},
                       {"SelectItemFromCreativeInventory", &S::SelectItemFromCreativeInventory, T},
                       {"CraftItemInCreativeInventory", &S::CraftItemInCreativeInventory, T},
                       {"ChooseItemInArmorBackPackCreative", &S::ChooseItemInArmorBackPackCreative, T},
                       {"SelectItemInHotBarFromCreativeInventory", &S::SelectItemInHotBarFromCreativeInventory, T},
                       {"SearchForItemInBackPackCreative", &S::SearchForItemInBackPackCreative, T},
                       {"SearchForCraftRecipieCreative", &S::SearchForCraftRecipieCreative, T},
                       {"SelectSurvivalInventoryTabs", &S::SelectSurvivalInventoryTabs, T},
                       {"SelectItemFromSurvivalInventory", &S::SelectItemFromSurvivalInventory, T},
                       {"CraftItemInSurvivalInventory", &S::CraftItemInSurvivalInventory, T},
                       {"ChooseItemInArmorBackPackSurvival", &S::ChooseItemInArmorBackPackSurvival, T},
                       {"SearchForCraftRecipieSurvival", &S::SearchForCraftRecipieSurvival, T},
                       {"ByCraftItemSurvival", &S::ByCraftItemSurvival, T},
                       {"ChangeRecipiesVisibility", &S::ChangeRecipiesVisibility, T},
                       {"CheckFurnitureTabs", &S::CheckFurnitureTabs, T},
                       {"DownloadAndUploadFurniture", &S::DownloadAndUploadFurniture, T}});
}

}  // namespace Qel::Quarvo::PlayTests
