// Selection of one or several things: cells, tabs, offers. Main thread.
#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Component.h"

namespace Qel::Quarvo {

class ISelectable {
 public:
  virtual ~ISelectable() = default;

  virtual bool IsSelected() const = 0;
  virtual void Select() = 0;
  virtual void Deselect() = 0;

  Engine::Event<ISelectable&> Selected, Deselected;
};

// A group of things of which one is selected at a time. On an object above its members, or wherever they are told of
// it.
class SelectableGroup : public Engine::Component {
 public:
  bool MultiSelect = false;  // a second tap deselects, and the others stay

  // The last member that was selected, also when it was deselected from outside. None when it is gone.
  const Engine::Ref<ISelectable>& ActiveSelectable() const { return _active; }
  void OnSelected(Engine::Ref<ISelectable> selectable);  // called by a member before it is selected
  void Forget() { _active = {}; }

  bool SetField(std::string_view name, std::string_view value) override;

 private:
  Engine::Ref<ISelectable> _active;
};

}  // namespace Qel::Quarvo
