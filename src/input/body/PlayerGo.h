// The player's body as others see him, and he himself from outside. It stands exactly where the player does, looks
// where he looks, and has a lasting pose with what the arms do over it. Main thread.
#pragma once

#include <functional>
#include <string>

#include "engine/anim/AnimatorGraph.h"
#include "entities/views/EquipedEntityGo.h"

namespace Qel::Quarvo {

enum class MoveAnimState {
  Idle,
  Walk,
  Run,
  Sneak,
  Swim,
  Fly,
  Sit,
  Dead,
  InBoatIdle = 40,
  InBoatLeft,
  InBoatRight,
  InBoatRun
};

class PlayerGo : public EquipedEntityGo {
 public:
  void Init(IServiceLocator& container, const std::string& body);  // the template that shows him

  // Yaw and pitch: where he looks, in degrees. The head turns as far as a neck can.
  void PlaceAt(Engine::Vec3 position, const Engine::Quat& rotation, float yaw, float pitch);
  void UpdateCore() override {}  // the camera brings it, once everything has moved
  bool EnableUpdate = true;      // off in bed
  void UpdateShadowVisibility() override;

  void SetMoveState(MoveAnimState state, float speed = 0);  // blocks a second
  MoveAnimState MoveState() const { return _state; }
  void ResetAnimations();
  void PlayDeath(std::function<void()> onFinish);  // which is called once, also when he has no clip

  void SetHairColor(Engine::Color color);
  void CheckHairVisibility(bool visible) override;
  void ShowShield(bool show);
  Engine::ObjectRef HandHolderL() const { return Equipment().HandHolderL; }
  Engine::ObjectRef HandHolderR() const { return Equipment().HandHolderR; }

 protected:
  void InitEntityCloneData(int prefabVariant) override;
  void InitShadow() override;
  void OnDestroy() override;

 private:
  void OnStateEnded(Engine::StateId state);

  std::string _body;
  Engine::ObjectRef _head;  // turned on its neck
  MoveAnimState _state = MoveAnimState::Idle;
  std::function<void()> _onDeathFinished;
};

}  // namespace Qel::Quarvo
