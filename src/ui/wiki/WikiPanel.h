// The encyclopedia: all items by category, and a search. The chosen one has a page that describes it, and another with
// its recipes. Main thread.
#pragma once

#include <vector>

#include "ui/framework/Panel.h"
#include "ui/wiki/WikiOptions.h"

namespace Qel::Engine {
class InputField;
class RecyclingGrid;
}  // namespace Qel::Engine

namespace Qel::Quarvo {

class IServiceLocator;

class WikiBanner final : public Engine::Component {
 public:
  Engine::Event<int, bool> StateChanged;  // its index; chosen or no longer

  void Init(const Item& item, int index, bool isSelected);  // tells nobody

 protected:
  void OnCreate() override;

 private:
  int _index = 0;
  Engine::Subscription _changes;
};

class WikiPanel final : public Panel {
 public:
  explicit WikiPanel(IServiceLocator& container) : _container(container) {}

  static constexpr PanelType TYPE = PanelType::WikiPanel;
  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Transparent; }
  Quarvo::BackgroundEffectType BackgroundEffectType() const override { return Quarvo::BackgroundEffectType::Blur; }

  void Open(PanelParams options) override;  // WikiPanelOptions; none: all items
  void Close(bool bySystemButton) override;

  const std::vector<const Item*>& GetCurrentItems() const { return _shown; }

 protected:
  void OnCreate() override;

 private:
  using Category = GameWikiItemsCategory;

  std::vector<const Item*> CategoryToItems(Category category) const;
  void SearchCurrentCategory(const std::string& text);
  void CreateBanners();
  void SwitchCategory(int by);
  void Fill(const Engine::ObjectRef& cell, int index);
  void OnBannerStateChanged(int index, bool selected);
  void SetRecipeButton(int recipesCount);

  IServiceLocator& _container;
  Engine::Ref<Engine::RecyclingGrid> _grid;
  Engine::Ref<Engine::InputField> _searchField;
  std::shared_ptr<WikiPanelOptions> _options;
  std::vector<const Item*> _shown;  // what was found, else the category
  double _startTime = 0;
};

}  // namespace Qel::Quarvo
