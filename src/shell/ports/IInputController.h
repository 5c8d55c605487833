// How the player at this device moves, looks around and acts: keys, mouse, fingers or a pad. Main thread.
#pragma once

#include "engine/base/Event.h"
#include "engine/base/Vec.h"
#include "engine/frame/Hold.h"

namespace Qel::Quarvo {

class IControllable;

class IInputController {
 public:
  virtual ~IInputController() = default;

  virtual bool InGameplay() const = 0;  // input moves the player; off while a screen has it
  virtual void SetInGameplay(bool on) = 0;
  virtual void ResetInput() = 0;                          // everything that is pressed counts as let go
  virtual void SetControllee(IControllable* target) = 0;  // what input drives now; null: nothing
  virtual Engine::Vec2 PointerPosition() const = 0;       // of the finger that digs, else the middle
  virtual Engine::Hold FreePointer() = 0;                 // while it lives the mouse is not captured

  Engine::Event<int, Engine::Vec2, Engine::Vec2> FingerDragMoveEvent;  // finger, position, how far since the last one
};

class InputControllerStub final : public IInputController {  // for when nobody is there to be moved
 public:
  bool InGameplay() const override { return false; }
  void SetInGameplay(bool) override {}
  void ResetInput() override {}
  void SetControllee(IControllable*) override {}
  Engine::Vec2 PointerPosition() const override { return {}; }
  Engine::Hold FreePointer() override { return {}; }
};

}  // namespace Qel::Quarvo
