// The encyclopedia: what it lists, finds and tells.
#include <gtest/gtest.h>

#include "engine/ui/Button.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Label.h"
#include "engine/ui/Ui.h"
#include "items/ItemSet.h"
#include "shell/ILocalizationController.h"
#include "tests/support/TestGame.h"
#include "ui/framework/UIManager.h"
#include "ui/wiki/WikiDescriptionPanel.h"
#include "ui/wiki/WikiPanel.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

// Each test starts in a running world with the encyclopedia open. The waits keep the loading
// screen from lying in the way, and the two frames at the end let the list be laid out.
class WikiTest : public testing::Test {
 protected:
  WikiTest() : Game({}, 0.05f, false, TestGame::Output::Offscreen) {
    Game.Enter();
    Game.RunUntil([this] { return Game.Locator().World()->IsWorldBuilded(); });
    Game.RunUntil([] { return UIManager::Instance().LoadingScreenPanel.Pending() == 0; });
    UIManager::Instance().Show(PanelType::WikiPanel);
    Game.Run(2);
  }
  static Panel& Shown() { return *UIManager::Instance().ActivePanel(); }
  // The cast throws if another screen is active, so this may be used only while the list itself is
  // shown, not on one of its pages.
  static WikiPanel& List() { return dynamic_cast<WikiPanel&>(Shown()); }
  // Searches in whatever screen is active at the moment. The same name, such as "Next", therefore
  // means the categories in the list and the neighbours on a page.
  static Engine::Ref<Engine::Button> Button(const char* name) {
    return Engine::FindPart(Shown().Root(), name)->Find<Engine::Button>();
  }
  // Presses the button directly, without a pointer, so these tests say nothing about whether it
  // can be reached on the screen.
  void Press(const char* name) {
    Button(name)->Press();
    Game.Run(2);
  }
  static std::string Text(const char* name) {
    return Engine::FindPart(Shown().Root(), name)->Find<Engine::Label>()->ShownText();
  }
  void Search(const char* text) {
    Engine::FindPart(Shown().Root(), "Search")->Find<Engine::InputField>()->SetText(text);
    Game.Run(2);
  }

  TestGame Game;
};

TEST_F(WikiTest, ListsByCategoryAndFindsByName) {
  const size_t all = List().GetCurrentItems().size();
  EXPECT_EQ(Text("Category"), "All");
  // The list starts at "All", so one step back leads to a single category, which must hold fewer
  // items, and one step forward returns to the full list.
  Press("Previous");
  EXPECT_LT(List().GetCurrentItems().size(), all);
  Press("Next");
  EXPECT_EQ(List().GetCurrentItems().size(), all);
  // Spaces around the text and the case of letters do not matter, and a part of the name is
  // enough: this finds Iron_Pickaxe and nothing else.
  Search("  iRoN pick ");
  ASSERT_EQ(List().GetCurrentItems().size(), 1u);
  EXPECT_EQ(List().GetCurrentItems().front()->ItemId, ItemId::Iron_Pickaxe);
  EXPECT_EQ(Text("Recipe/Text"), "Recipes (1)");
  Search("nothing of that name");
  // A search without a hit shows the whole list again and not an empty one.
  EXPECT_EQ(List().GetCurrentItems().size(), all);
}

TEST_F(WikiTest, APageLeadsToItsNeighboursAndBackToTheList) {
  Press("Description");
  ASSERT_EQ(Shown().Type(), PanelType::WikiDescriptionPanel);
  // The page opens at the first item, so there is nothing before it until "Next" has been pressed.
  EXPECT_FALSE(Button("Previous")->IsInteractable());
  const std::string first = Text("Title");
  Press("Next");
  EXPECT_NE(Text("Title"), first);
  EXPECT_TRUE(Button("Previous")->IsInteractable());
  UIManager::Instance().RaiseBackClicked();
  EXPECT_EQ(Shown().Type(), PanelType::WikiPanel);
  EXPECT_TRUE(Button("Description")->IsInteractable());
}

TEST_F(WikiTest, BothPagesOpenForEverythingItLists) {
  const auto options = std::make_shared<WikiPanelOptions>();
  // The loop goes over a copy, so it stays valid even if the list is filled again while pages open
  // and close.
  for (const Item* item : std::vector(List().GetCurrentItems())) {
    options->SelectedItem = item;
    for (const PanelType page : {PanelType::WikiDescriptionPanel, PanelType::WikiRecipePanel}) {
      UIManager::Instance().Show(page, options);
      ASSERT_EQ(Shown().Type(), page) << KitloCore::ToString(item->ItemId);
      // Going back after each page brings the list up again and keeps the history from growing
      // with each item.
      UIManager::Instance().RaiseBackClicked();
    }
  }
}

TEST_F(WikiTest, TellsWhatKindOfThingItIs) {
  const ILocalizationController& texts = *Game.Locator().LocalizationController();
  struct Case {
    ItemId Id;
    UIElement Title;
    const char* Value;
  };
  constexpr Case CASES[] = {{ItemId::Iron_Pickaxe, UIElement::StackableProperty, "NO"},
                            {ItemId::Stone, UIElement::StackableProperty, "YES, up to 64"},
                            {ItemId::Sand, UIElement::AffectedByGravityProperty, "YES"},
                            {ItemId::Torch, UIElement::IlluminationProperty, "14"},
                            {ItemId::Furnace, UIElement::IlluminationProperty, "13 (When it is on)"},
                            {ItemId::Dirt, UIElement::ToolProperty, "Any tool"},
                            {ItemId::Leaves, UIElement::ToolProperty, "Shears"},
                            {ItemId::Cobweb, UIElement::ToolProperty, "Shears"},
                            {ItemId::Bread, UIElement::NutritionProperty, "5"},
                            {ItemId::Iron_Helmet, UIElement::DefenseProperty, "2"}};
  for (const Case& c : CASES) {
    // Starts empty, so an item that lacks the property fails the comparison instead of passing
    // unnoticed.
    std::string value;
    for (const auto& [title, text] : PropertiesOf(*ItemSet::GetItem(c.Id, 0), texts))
      if (title == c.Title) value = text;
    EXPECT_EQ(value, c.Value) << KitloCore::ToString(c.Id);
  }
}

}  // namespace
}  // namespace Qel::Quarvo
