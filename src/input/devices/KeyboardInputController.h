// Mouse, keys and pad, read through the actions to which Input/Default.xml binds them. Aims at the middle of the
// screen. Main thread.
#pragma once

#include <memory>

#include "engine/input/Input.h"
#include "input/devices/BuildRhythm.h"
#include "kitlo/enums/ItemId.h"

namespace Qel::Quarvo {

class CompositeInputController;
class IClientPlayerController;
class IControllable;
class IServiceLocator;

class KeyboardInputController final {
 public:
  KeyboardInputController(CompositeInputController& owner, IServiceLocator& container, IClientPlayerController& player);
  ~KeyboardInputController();
  KeyboardInputController(const KeyboardInputController&) = delete;

  void Update(IControllable& target, bool isAiming);
  void Release(IControllable* target);
  // In each frame in which input does not act. What is held to walk then counts again once it was let go: all of it if
  // `swallows`, else what was swallowed before.
  void Wait(bool swallows);
  bool IsDigging() const { return _isDigging; }
  bool WantsFreePointer() const { return Engine::Input::IsDown(_actions.FreePointer); }
  bool GivesPointerBack() const { return Engine::Input::WentUp(_actions.FreePointer); }  // in this frame

 private:
  struct Actions {
    Engine::ActionId MoveX, MoveY, LookX, LookY, Forward, Run, Jump, Sneak, Dig, Build, Pick, Action, Drop, RemoveSlot,
        NextSlot, PreviousSlot, Camera, FreePointer, Slots[9];
    Actions();
  };

  struct Axis {
    Engine::ActionId Action;
    bool IsSwallowed = false;
    float Read();
  };

  void Turn(IControllable& target) const;
  void Move(IControllable& target);
  static void Float(IControllable& target, int direction, bool wasHeld, bool isHeld);
  void MoveUpAndDown(IControllable& target);
  void Act(IControllable& target);
  void LetGo(IControllable& target);
  void ActAsPlayer(Engine::Vec2 point);
  void DigAsPlayer(Engine::Vec2 point);
  void EndBuilding(const IControllable& target);
  void BuildAsPlayer(Engine::Vec2 point);
  void BeginBuilding(Engine::Vec2 point);
  void Build(Engine::Vec2 point);
  bool HasItemChanged();
  bool IsForScreen() const;
  void UseSlots(IControllable& target) const;
  // Whether an action is held. One that was pressed before input acted does not count.
  bool IsHeld(Engine::ActionId action, bool& held) const;

  CompositeInputController& _owner;
  IServiceLocator& _container;
  IClientPlayerController& _player;
  const Actions _actions;
  Axis _aside{_actions.MoveX}, _ahead{_actions.MoveY};
  bool _isJumping = false, _isSneaking = false, _isRunning = false, _isDigging = false, _isBuilding = false;
  bool _isDigBusy = false, _stopsSneaking = false;
  bool _isBuildBusy = false;  // the press has done its work, and does nothing more
  BuildRhythm _rhythm;
  struct HeldItem {
    int Slot = 0;
    KitloCore::ItemId Id = KitloCore::ItemId::Void;
  } _buildItem;                        // the held item at the last frame of the press
  float _digHeld = 0, _buildHeld = 0;  // s
};

}  // namespace Qel::Quarvo
