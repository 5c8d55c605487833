// A strip of tabs that the online service names, with some of the game's own before or behind them. On an object with a
// ToggleGroup that places what lies in it. Main thread.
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
  Place Sibling = Place::Last;
};

class DynamicTabGroup : public Engine::Component {
 public:
  Engine::Event<const std::string&> TabSelected;  // its category; also when it is pressed again

  // Asks the service, then selects `category`; when that is empty or unknown, the service's first tab, else the
  // first of all.
  void CreateTabs(TabPanel tabPanel, std::vector<LocalDynamicTabs> localTabs, std::string category);
  bool TabsInitialized() const { return _isInitialized; }  // false also after a failure: ask again
  void SelectTab(const std::string& category);
  void SetState(bool visible) { Object().SetActive(visible); }
  void Reset();  // scrolls back to its start
  void Close();  // the answer is no longer waited for

 protected:
  void OnDestroy() override { Close(); }

 private:
  struct Tab {
    std::string Category;
    Engine::Ref<Engine::Toggle> Toggle;
  };
  void Build(const std::vector<TabCategory>& categories, const std::vector<LocalDynamicTabs>& localTabs);
  void Add(const std::string& category, const std::string& title, bool isDisabled);

  std::vector<Tab> _tabs;
  std::string _firstOfService;
  std::vector<Engine::Subscription> _presses;
  RestRequest _request;
  bool _isInitialized = false;
};

}  // namespace Qel::Quarvo
