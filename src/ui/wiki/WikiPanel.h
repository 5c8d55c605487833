// The encyclopedia: all items by category, and a search. The chosen one has a page that describes it, and another with
// its recipes. Main thread.
#pragma once

#include <unordered_map>
#include <vector>

#include "engine/text/UpperCase.h"
#include "ui/framework/PlayTests.h"
#include "ui/wiki/WikiScreen.h"

namespace Qel::Engine {
class InputField;
class RecyclingGrid;
}  // namespace Qel::Engine

namespace Qel::Quarvo {

class WikiBanner final : public Engine::Component {
 public:
  Engine::Event<int, bool> StateChanged;  // its index; chosen or no longer

  void Init(const Item& item, int index, bool isSelected);  // raises no event

 protected:
  void OnCreate() override;

 private:
  int _index = 0;
  Engine::Subscription _changes;
};

class WikiPanel final : public WikiScreen, public IPlayTestWikiPanel {
 public:
  using WikiScreen::WikiScreen;
  static constexpr PanelType TYPE = PanelType::WikiPanel;
  static constexpr float SCROLL_TO_SELECTED_SPEED = 8000;  // units a second
  PanelType Type() const override { return TYPE; }

  void Open(PanelParams options) override;  // WikiPanelOptions; none: all items
  void Close(bool bySystemButton) override;
  void AdjustForScreen() override;

  const std::vector<const Item*>& GetCurrentItems() const { return _shown; }

  // For scripted play.
  void ClickNextCategory() override { PressPart("Next"); }
  void ClickPreviousCategory() override { PressPart("Previous"); }
  void ClickDescription() override;
  void ClickRecipie() override;
  void UseSearch(const std::string& text) override;

 protected:
  void OnCreate() override;

 private:
  using Category = GameWikiItemsCategory;

  std::string GetCategoryName(Category category) const;
  std::vector<const Item*> GetItemsForCurrentCategory() const;
  std::vector<const Item*> CategoryToItems(Category category) const;
  const Engine::SearchText& NameOf(const Item& item);
  void SearchCurrentCategory(const std::string& text);
  void CreateBanners();
  void SwitchCategory(SwitchCategoryType to);
  void Fill(const Engine::ObjectRef& cell, int index);
  void OnBannerStateChanged(int index, bool selected);
  void SetRecipeButton(int recipesCount);

  Engine::Ref<Engine::RecyclingGrid> _grid;
  Engine::Ref<Engine::InputField> _searchField;
  std::vector<const Item*> _category, _shown;  // the whole category; what was found in it, else the same
  std::unordered_map<const Item*, Engine::SearchText> _names;
  SystemLanguage _language{};  // language of these names
  double _startTime = 0;
};

}  // namespace Qel::Quarvo
