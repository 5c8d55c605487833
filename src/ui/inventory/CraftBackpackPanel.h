// The crafting page: what can be made in the hands' small grid, or at a table. What the backpack allows now comes
// first. In a survival world with an online service it can be bought, too. Main thread.
#pragma once

#include <optional>
#include <set>
#include <string>
#include <vector>

#include "engine/frame/Life.h"
#include "engine/text/UpperCase.h"
#include "engine/ui/Button.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Toggle.h"
#include "shell/ports/IRestApiClient.h"
#include "ui/framework/PlayTests.h"
#include "ui/inventory/CraftSlots.h"
#include "ui/inventory/InventoryInnerPanel.h"
#include "ui/inventory/RecipeOutputItemsPanel.h"

namespace Qel::Quarvo {

class IServiceLocator;

class CraftBackpackPanel final : public InventoryInnerPanel, public IPlayTestInventoryCraftPanel {
 public:
  CraftBackpackPanel(const Engine::ObjectRef& root, IServiceLocator& container);
  ~CraftBackpackPanel() override;

  void FocusSearch() override;

  CraftMode Mode = CraftMode::Default;                   // before Open
  std::vector<RecipeOutputInfo> GetRecipeOutputInfos();  // what it lists, in order

  // For scripted play.
  bool SelectItem(ItemId itemId, int decorId) override;
  int RecipesCount() const override { return int(_outputItemsPanel->AllRecipes().size()); }
  void ClickCraft() override { OnCraftButtonClicked(); }
  void ClickBuyItem() override { OnBuyItemButtonClicked(); }
  void ClickRecipiesVisibility(bool showsAll) override { _changeRecipiesVisibility->SetOn(showsAll); }
  void SearchForRecipie(const std::string& text) override { _searchField->SetText(text); }
  void SelectFurniturePart() override;
  void ClickCreateFurniture() override;

 private:
  void OnOpen() override;
  void OnClose() override;
  void ReloadPanel();  // sorts the list
  void ShowRecipes(std::vector<RecipeOutputInfo> recipes);
  void SelectRecipe(const ShapedRecipes* recipe);
  void OnCraftButtonClicked();
  void CraftRequest(const ShapedRecipes& recipe);
  void OnCraftResponse(const ShapedRecipes& recipe, bool isCraftSucceed, bool isThrown);
  void OnRecipesVisibilityChanged(bool showAll);
  void ShowVisibility();
  bool GetItems();           // asks for the offers; false: the service cannot be reached
  void FinalizeCraftLoad();  // shows the list
  void ShowOffer();          // of the chosen recipe's product
  void OnBuyItemButtonClicked();
  void Say(const std::string& message) const;
  const Engine::SearchText& NameOf(const ShapedRecipes& recipe);

  IServiceLocator& _container;
  const bool _isCreative, _hasShop;
  CraftSlotsPanel _small, _large;
  CraftAnimation _craftAnimation;
  Engine::Ref<RecipeOutputItemsPanel> _outputItemsPanel;
  Engine::Ref<CraftOutputPreview> _preview;
  Engine::Ref<Engine::Button> _craft, _buyButton;
  Engine::Ref<Engine::Toggle> _changeRecipiesVisibility;
  Engine::Ref<Engine::InputField> _searchField;
  std::vector<Engine::Subscription> _controls;

  const ShapedRecipes* _selectedRecipe = nullptr;
  std::set<const ShapedRecipes*> _tried;  // to make, since the list was sorted
  Engine::SearchText _searchWord;
  std::vector<Engine::SearchText> _names;  // by recipe; made when first needed

  RestRequest _requestItems;
  std::optional<std::vector<ShopItem>> _availableItems;  // once they have come
  const ShopItem* _currentItemSelected = nullptr;        // offer of the chosen recipe's product
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
