// How the player at this device moves, looks around and acts: keys, mouse, fingers or a pad. Main thread.
#pragma once

#include "engine/base/Event.h"
#include "engine/base/Vec.h"

namespace Qel::Quarvo {

class IInputController {
 public:
  virtual ~IInputController() = default;

  virtual bool InGameplay() const = 0;  // input moves the player; off while a screen has it
  virtual void SetInGameplay(bool on) = 0;
  virtual void ResetInput() = 0;  // everything that is pressed counts as let go

  Engine::Event<int, Engine::Vec2, Engine::Vec2> FingerDragMoveEvent;  // finger, position, how far since the last one
};

class InputControllerStub final : public IInputController {  // for when nobody is there to be moved
 public:
  bool InGameplay() const override { return false; }
  void SetInGameplay(bool) override {}
  void ResetInput() override {}
};

}  // namespace Qel::Quarvo
