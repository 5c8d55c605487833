// A strip of tabs: those that the online service names, with some of the game's own before or behind them. On an object
// with a ToggleGroup that places what lies in it, in a ScrollView where there may be many. Main thread.
#pragma once

#include <string>
#include <vector>

#include "engine/base/Event.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/Toggle.h"
#include "shell/UIElement.h"
#include "shell/ports/IRestApiClient.h"

namespace Qel::Quarvo {

struct LocalDynamicTabs {
  enum class Place { First, Last };
  std::string Category;
  UIElement Text = UIElement::None;
  const char* Icon = "";  // a sprite
  Place Sibling = Place::Last;
};

class DynamicTabGroup : public Engine::Component {
 public:
  Engine::Event<const std::string&> TabSelected;  // its category; also when it is pressed again

  // Asks the service for its tabs, then selects `category`; when that is empty or unknown, the service's first tab,
  // else the first of all.
  void CreateTabs(TabPanel tabPanel, std::vector<LocalDynamicTabs> localTabs, std::string category);
  // Makes tabs without the service, when there is none, or it has no tabs for this screen.
  void CreateTabs(const std::vector<LocalDynamicTabs>& localTabs, const std::string& category);
  bool TabsInitialized() const { return _isInitialized; }  // false also after a failure: ask again
  int TabsCount() const { return int(_tabs.size()); }
  bool IsReady(int index) const;  // its icon is seen. std::out_of_range
  bool IsReady(const std::string& category) const;
  void SelectTab(const std::string& category);
  void SelectTab(int index);  // std::out_of_range
  void SetState(bool visible);
  void Reset();  // scrolls back to its start
  void Close();  // the answer is no longer waited for

 protected:
  void OnLateUpdate() override;
  void OnDestroy() override { Close(); }

 private:
  struct Tab {
    std::string Category;
    Engine::Ref<Engine::Toggle> Toggle;
  };
  void Build(const std::vector<TabCategory>& categories, const std::vector<LocalDynamicTabs>& localTabs);
  Engine::ObjectRef Add(const std::string& category);
  void AddLocal(const LocalDynamicTabs& tab);
  void AddOfService(const TabCategory& category);
  void ShowWaiting(bool on);
  void Select(const Tab& tab);
  void Reveal(const Engine::ObjectRef& tab) const;  // scrolls the strip until the tab and its neighbours are seen
  Engine::ObjectRef View() const;                   // the scroll view around the strip; null: there is none

  std::vector<Tab> _tabs;
  std::string _firstOfService;
  std::vector<Engine::Subscription> _presses;
  Engine::ObjectRef _waiting;
  RestRequest _request;
  bool _isInitialized = false;
};

}  // namespace Qel::Quarvo
