// Windows inside a screen, outside of the way back: components on their own object, which is active while they are
// open. Main thread.
#pragma once

#include <functional>
#include <string>

#include "engine/base/Event.h"
#include "engine/scene/SceneObject.h"

namespace Qel::Engine {
class Button;
}

namespace Qel::Quarvo {

class BaseWindow : public Engine::Component {
 public:
  Engine::Event<bool> StateTriggered;  // whether it has opened

  virtual void Show();
  virtual void Hide();
  bool IsOpen() const { return _isOpen; }
  virtual std::string WindowName() const;  // as statistics know it

 protected:
  void OnCreate() override;  // a child "Back" hides it

 private:
  void Switch(bool on);

  bool _isOpen = false;
  Engine::Subscription _back;
};

class BaseDialogWindow : public BaseWindow {
 public:
  Engine::Event<> ButtonClicked;

 protected:
  void RaiseOnButtonClick() { ButtonClicked.Raise(); }
};

// A message and up to three buttons: the children "Message", "Left", "Middle" and "Right". A button raises the event,
// then runs its action.
class DialogWindow : public BaseDialogWindow {
 public:
  using Action = std::function<void()>;

  void Init(const std::string& message, const std::string& leftText, Action leftAction, const std::string& rightText,
            Action rightAction);
  virtual void Init(const std::string& message, const std::string& leftText, Action leftAction,
                    const std::string& middleText, Action middleAction, const std::string& rightText,
                    Action rightAction);  // an empty text: no such button

 protected:
  void OnCreate() override;
  void SetButton(int place, const Engine::Ref<Engine::Button>& button);  // 0 left, 1 in the middle, 2 right
  const Engine::Ref<Engine::Button>& ButtonAt(int place) const { return _buttons[place]; }
  void Label(int place, const std::string& text, Action action);  // an empty text: hides it

 private:
  Engine::Ref<Engine::Button> _buttons[3];
  Action _actions[3];
  Engine::Subscription _clicks[3];
};

}  // namespace Qel::Quarvo
