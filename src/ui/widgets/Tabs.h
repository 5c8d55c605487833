// Tabs of a screen: buttons of which one is selected. Main thread.
#pragma once

#include "engine/base/Event.h"
#include "engine/scene/SceneObject.h"
#include "ui/widgets/Selection.h"

namespace Qel::Quarvo {

// A tab on a button below a TabGroup. A press selects it; selecting it again does nothing. The group hears of it first,
// so that the old page closes before the new one opens.
class BaseTab : public Engine::Component, public ISelectable {
 public:
  bool IsSelected() const override { return _isSelected; }
  void Select() override;
  void Deselect() override;

 protected:
  void OnCreate() override;
  virtual void OnPressed() { Select(); }
  virtual void Show(bool /*selected*/) {}

 private:
  Engine::Subscription _click;
  bool _isSelected = false;
};

// Shows its child "Selected" instead of "Normal" while it is selected.
class SimpleTab : public BaseTab {
 public:
  bool ManualButtonHandling = false;  // a press raises ButtonClicked instead of selecting the tab
  Engine::Event<SimpleTab&> ButtonClicked;

  bool SetField(std::string_view name, std::string_view value) override;

 protected:
  void OnCreate() override;
  void OnPressed() override;
  void Show(bool selected) override;
};

class TabGroup : public SelectableGroup {
 public:
  void StepBy(int by);  // selects the next one, or the one before
};

}  // namespace Qel::Quarvo
