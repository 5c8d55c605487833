// Small controls that several screens share. Main thread.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/base/Event.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/Slider.h"
#include "shell/UIElement.h"

namespace Qel::Engine {
class DropDown;
class RectNode;
}  // namespace Qel::Engine

namespace Qel::Quarvo {

// A title and a DropDown: the children "Title" and "Choice".
class DropDownPanel : public Engine::Component {
 public:
  void Setup(const std::string& title, std::vector<std::string> variants, int index);
  Engine::Event<int, const std::string&> ActiveChanged;  // only for a choice of the player

 protected:
  void OnCreate() override;

 private:
  Engine::Ref<Engine::DropDown> _choice;
  Engine::Subscription _change;
};

// Lets a slider give whole odd numbers only, when `ShouldValidate` is set.
struct AdvancedSliderHelper : Engine::Component {
  bool ShouldValidate = false;
  Engine::Ref<Engine::RectNode> Handler() const;
  bool SetField(std::string_view name, std::string_view value) override;
};

// A slider that tells values that are only tried during a drag from the one on which the player has settled.
class AdvancedSlider : public Engine::Slider {
 public:
  Engine::Event<float, bool> OnAdvancedValueChanged;  // value, is it temporary?
  void SetAdvancedValue(float value, bool isTemporary);

 protected:
  void OnDrag(int finger, Engine::Vec2 pixel, Engine::Vec2 delta) override;
  void OnRelease(int finger, Engine::Vec2 pixel) override;
  bool StepBy(int steps) override;

 private:
  float _reported[2] = {-1e30f, -1e30f};  // values last reported: the final one, the one during a drag
};

// Gives a button or a label its text by the id. On its object, or on one above.
class ButtonLocalization : public Engine::Component {
 public:
  Quarvo::UIElement UiElement() const { return _uiElement; }
  void SetUiElement(Quarvo::UIElement element);  // follows the language

 private:
  Quarvo::UIElement _uiElement = UIElement::None;
};

// A hint that lies over its control. Derived classes decide whether it is still due.
class UiOverlay : public Engine::Component {
 public:
  bool IsOpen() const { return Object().IsActive(); }
  virtual bool Show();                     // false: it was open already
  virtual bool Hide(bool bySystemButton);  // false: it was not; a press hides it, too
  Engine::Event<> OnConfirmed;

 protected:
  void OnCreate() override;

 private:
  Engine::Subscription _click;
};

}  // namespace Qel::Quarvo
