// Which presses at creatures and vehicles are meant: many people press everything twice. For a moment after a press has
// changed what the next one would do, that one does nothing, unless the player shows that he means it. Main thread.
#pragma once

#include "engine/base/Handle.h"
#include "engine/base/Vec.h"
#include "engine/input/Input.h"
#include "engine/input/PressMoment.h"

namespace Qel::Quarvo {

class Entity;
enum class UIElement : int32_t;

class UsePresses final {
 public:
  struct Use {
    UIElement What{};
    Engine::Handle<Entity> Whom;  // a creature or a vehicle; the rod has nobody
    int Slot = 0;                 // of the hotbar
    Engine::Vec3 Look{0};
  };

  void Follow();                        // every frame: the pause begins when the button is let go
  bool Begins(const Use& use);          // false: the press is not meant
  bool HasJustBoarded(int slot) const;  // with the same thing in hand

 private:
  bool IsMeant(const Use& use) const;

  Use _last;
  Engine::PressMoment _lastAt;  // when its button was let go
  const Engine::ActionId _buttons[2] = {Engine::Input::Action("Action"), Engine::Input::Action("Build")};
  bool _isHeld = false;  // one of them is still down since then
};

}  // namespace Qel::Quarvo
