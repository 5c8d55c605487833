// The pages of the inventory: what lies in them, what can be made, and what a search finds.
#include "engine/ui/InputField.h"
#include "engine/ui/Toggle.h"
#include "entities/lifecycle/SpawnEgg.h"
#include "input/body/PlayerMob.h"
#include "items/Hotbar.h"
#include "items/ItemSet.h"
#include "player/ClientPlayerController.h"
#include "player/stats/IArmor.h"
#include "playtests/framework/PlayTestAPI.h"
#include "playtests/suites/Suites.h"
#include "playtests/suites/WorldSteps.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using Utils = PlayTestUtils;

class PlayTestInventoryPanel final : public PlayTestAPI {
 public:
  void SelectCreativeInventoryTabs() {
    EnterCreative();
    Tour({"Others", "Mechanisms", "Food", "Equipment", "Decor", "Blocks", "Craft", "Armor", "Search"});
  }
  void SelectSurvivalInventoryTabs() {
    EnterSurvival();
    Tour({"Craft", "Armor", "Backpack"});
  }

  void SelectItemFromCreativeInventory() {
    EnterCreative();
    for (EntityId id : {EntityId::Skeleton, EntityId::Pig, EntityId::Cow}) {
      SelectItemFromInventory("Others", ItemId::Spawn_Egg, SpawnEgg::GetDecorId(id));
      CheckInHand(ItemId::Spawn_Egg, SpawnEgg::GetDecorId(id));
      SimulatePlaceItemFromHand();
      EmulatePlayerMove(MoveButton::Right, 2);
    }
    WaitFrame();
  }

  void SelectItemFromSurvivalInventory() {
    EnterSurvival();
    EmulatePlayerMove(MoveButton::Right, 2);
    ClearSurvivalInventory();
    for (EntityId id : {EntityId::Cow, EntityId::Skeleton}) {
      const uint8_t egg = SpawnEgg::GetDecorId(id);
      PlaceItemToSurvivalInventory(ItemSet::GetItemClone(ItemId::Spawn_Egg, egg));
      SelectItemFromInventory("Backpack", ItemId::Spawn_Egg, egg);
      CheckInHand(ItemId::Spawn_Egg, egg);
      SimulatePlaceItemFromHand();
      if (id == EntityId::Cow) EmulatePlayerMove(MoveButton::Forward, 0.5);
    }
    WaitFrame();
  }

  void SelectItemInHotBarFromCreativeInventory() {
    EnterCreative();
    constexpr EntityId KINDS[] = {EntityId::Skeleton, EntityId::Pig, EntityId::Cow};
    for (int slot = 0; slot < 3; ++slot) {
      SelectItemInHotBar(slot);
      SelectItemFromInventory("Others", ItemId::Spawn_Egg, SpawnEgg::GetDecorId(KINDS[slot]));
      CheckInHand(ItemId::Spawn_Egg, SpawnEgg::GetDecorId(KINDS[slot]));
    }
    WaitFrame();
  }

  void ChooseItemInArmorBackPackCreative() {
    EnterCreative();
    SelectItemInHotBar(0);
    SelectItemFromInventory("Equipment", ItemId::Iron_Helmet);
    SelectItemInHotBar(1);
    SelectItemFromInventory("Equipment", ItemId::Iron_Boots);
    PutOnHelmet();
  }
  void ChooseItemInArmorBackPackSurvival() {
    EnterSurvival();
    SelectItemInHotBar(0);
    PlaceItemToSurvivalInventory(ItemSet::GetItemClone(ItemId::Iron_Helmet, 0));
    SelectItemInHotBar(1);
    PlaceItemToSurvivalInventory(ItemSet::GetItemClone(ItemId::Iron_Boots, 0));
    PutOnHelmet();
  }

  void CraftItemInCreativeInventory() {
    EnterCreative();
    SelectItemFromInventory("Blocks", ItemId::Wooden_Planks);
    CraftStick();
  }
  void CraftItemInSurvivalInventory() {
    EnterSurvival();
    PlaceItemToSurvivalInventory(ItemSet::GetItemClone(ItemId::Wooden_Planks, 0, 4));
    CraftStick();
  }

  void ChangeRecipiesVisibility() {
    EnterSurvival();
    ShowInventory();
    SwitchInventoryTab("Craft");
    const Engine::Ref<Engine::Toggle> all = Utils::Find("InventoryPanel/CraftPage/AllRecipes")->Find<Engine::Toggle>();
    for (bool on : {true, false, true}) {
      all->SetOn(on);
      Assert::AreEqual(on, all->IsOn(), "The recipes that lack something are not listed as chosen");
    }
    CloseActivePanel();
  }

  void SearchForItemInBackPackCreative() {
    EnterCreative();
    ShowInventory();
    SwitchInventoryTab("Search");
    UIAPICall<InventoryPanel>([](InventoryPanel& inventory) {
      SearchBackpackPanel& page = inventory.SearchPage();
      const int all = page.ItemsCount();
      page.PutSearch(NameOfStick());
      Assert::IsTrue(page.ItemsCount() > 0 && page.ItemsCount() < all, "The search has not found the stick alone");
      page.PutSearch("");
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

 private:
  void EnterCreative() {
    CreateDefaultEnvironment();
    PlayCreativeMode(666, LevelDifficulty::Normal, WorldType::Flat, false, false, false);
  }
  void EnterSurvival() {
    CreateDefaultEnvironment();
    PlaySurvivalMode(-1, LevelDifficulty::Normal);
  }

  void Tour(std::initializer_list<const char*> tabs) {
    ShowInventory();
    for (const char* tab : tabs) {
      SwitchInventoryTab(tab);
      WaitFrame();
    }
    CloseActivePanel();
    EnsuresPanelNotExists(PanelType::InventoryPanel);
  }

  static void CheckInHand(ItemId itemId, uint8_t decorId) {
    const ItemPtr held = Utils::Player().ItemInHand();
    Assert::IsTrue(held && held->ItemId == itemId && held->DecorId == decorId, "What was chosen is not in the hand");
  }

  void PutOnHelmet() {
    ShowInventory();
    SwitchInventoryTab("Armor");
    UIAPICall<InventoryPanel>([](InventoryPanel& inventory) {
      Assert::IsTrue(inventory.SelectItem(ItemId::Iron_Helmet, 0), "The armour page lacks the helmet");
    });
    WaitFrame();
    Assert::IsTrue(Utils::Player().PlayerMob()->Armor()->Helmet() != nullptr, "The player does not wear the helmet");
    CloseActivePanel();
  }

  void CraftStick() {
    const auto count = [] {
      return Utils::Player().Backpack()->GetItemsCount([](const Item& item) { return item.ItemId == ItemId::Stick; });
    };
    const int before = count();
    ShowInventory();
    SwitchInventoryTab("Craft");
    SelectInventoryItem(ItemId::Stick, 0);
    UIAPICall<InventoryPanel>([](InventoryPanel& inventory) { inventory.CraftPage().ClickCraft(); });
    WaitForSeconds(2);
    Assert::IsTrue(count() > before, "No stick has been made");
    CloseActivePanel();
  }

  static std::string NameOfStick() { return Services().LocalizationController()->GetDescription(ItemId::Stick, 0); }

  void SearchForRecipe() {
    ShowInventory();
    SwitchInventoryTab("Craft");
    Utils::SetValue<Engine::InputField>("InventoryPanel/CraftPage/Search", NameOfStick());
    Utils::SetValue<Engine::InputField>("InventoryPanel/CraftPage/Search", "");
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
                       {"ChangeRecipiesVisibility", &S::ChangeRecipiesVisibility, T}});
}

}  // namespace Qel::Quarvo::PlayTests
