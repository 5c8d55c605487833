// Everything through which the player at this device acts: fingers, buttons on the screen, mouse, keys and pad. Reads
// them in the update of its scene object, so that body and camera move in the same frame. Main thread.
//
// Input acts only while the game is played, the window has the focus and no screen takes it. When that ends, what is
// held is let go, and counts again only when it is pressed anew. Only who walks while land is loaded walks on.
#pragma once

#include <memory>

#include "core/signals/Subscriptions.h"
#include "engine/scene/Ref.h"
#include "input/buttons/MoveControlButtonsBase.h"
#include "shell/ports/IInputController.h"

namespace Qel::Quarvo {

class IClientPlayerController;
class IServiceLocator;
class KeyboardInputController;
class TouchInputController;

class CompositeInputController final : public IInputController, public IMoveContolButtons {
 public:
  CompositeInputController(IServiceLocator& container, IClientPlayerController& player);
  ~CompositeInputController() override;

  bool InGameplay() const override { return _inGameplay; }
  void SetInGameplay(bool on) override { _inGameplay = on; }
  void ResetInput() override;
  void SetControllee(IControllable* target) override;
  Engine::Vec2 PointerPosition() const override;
  Engine::Hold FreePointer() override;

  void Subscribe(MoveControlButtonsBase& buttons) override;
  void Unsubscribe(MoveControlButtonsBase& buttons) override;

  bool Acts() const;                                 // does input reach the controllee?
  Engine::Vec3 Look() const;                         // of the player, 1 long
  bool IsCapturing() const { return _isCapturing; }  // the pointer: that lifts its finger, not the player
  void Update();                                     // once a frame

  // A press of Jump; the second of two in a row switches flight. `jumps`: else the key lets him rise already.
  void PressJump(IControllable& target, bool jumps);

 private:
  class Driver;

  void OnFocusChanged(bool focus);
  void OnPadConnected(bool isThere);
  void ReportPad(const char* end);  // sends statistics how long a gamepad was connected; 0: none was

  IServiceLocator& _container;
  IClientPlayerController& _player;
  IControllable* _controllee = nullptr;
  Engine::ObjectRef _object;
  std::unique_ptr<TouchInputController> _touch;
  std::unique_ptr<KeyboardInputController> _keyboard;
  std::shared_ptr<Engine::HoldList> _freePointer;
  double _padSince = -1;    // real time, s; -1: there is none
  double _lastJump = -1;    // s
  bool _wasFlying = false;  // at that jump
  bool _inGameplay = false, _hasFocus = true, _didAct = false, _isCapturing = false;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
