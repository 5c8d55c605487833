// A player's body as others see him, and he himself from outside. It stands exactly where the player does, looks where
// he looks, and has a lasting pose with what the arms do over it. Main thread.
#pragma once

#include <functional>
#include <string>

#include "engine/anim/AnimatorGraph.h"
#include "entities/views/EquipedEntityGo.h"
#include "input/body/PlayerArms.h"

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
  Ride,       // astride
  RideBroad,  // on the back of an elephant
  InBoatIdle = 40,
  InBoatLeft,
  InBoatRight,
  InBoatRun
};

class PlayerGo : public EquipedEntityGo {
 public:
  void Init(IServiceLocator& container, const std::string& body);  // the template that shows him

  void PlaceAt(Engine::Vec3 position, const Engine::Quat& rotation);
  void UpdateCore() override {}  // empty: CameraController moves the view, after all entities have moved
  bool EnableUpdate = true;      // false while he lies in bed
  void UpdateShadowVisibility() override;

  // --- The lasting pose
  void SetMoveState(MoveAnimState state, float speed = 0, int side = 0);  // see StepSpeed.h
  MoveAnimState MoveState() const { return _state; }
  void PlayWalkState() { SetMoveState(MoveAnimState::Walk, _speed, _side); }
  void PlayIdleState() { SetMoveState(MoveAnimState::Idle); }
  void PlayInBoatState(MoveAnimState stroke) { SetMoveState(stroke); }
  void CheckMoveAnimSpeed();  // every frame: fits the speed of the walk animation to the distance the view has moved
  void ResetAnimations();
  void PlayDeath(std::function<void()> onFinish);  // `onFinish` runs once, even without a death animation

  // --- The arms, over that pose
  void PlayDigAnimation(bool on) { _arms.PlayDig(on); }
  void PlayEatAnimation(bool on) { _arms.PlayEat(on); }
  void PlayAttackAnimation() { _arms.PlayAttack(); }
  void PlayPutAnimation() { _arms.PlayPut(); }
  void EnableBow(bool isShooting, float charge, bool isShieldEquipped, bool isShieldActive);  // `charge`: 0 to 1

  // --- Looks
  virtual void LoadLocalTextures(Engine::TexturePtr skin, Engine::Color hair);  // of the player at this device
  void SetTexture(Engine::TexturePtr skin);
  void SetHairColorFromSkinData(Engine::Color color);  // stores the colour and shows it
  void SetHairColor();                                 // shows the stored colour
  void CheckHairVisibility(bool visible) override;
  void ShowShield(bool show);
  Engine::PieceRef Allbody() const { return Equipment().AllBody; }
  Engine::ObjectRef HandHolderL() const { return Equipment().HandHolderL; }
  Engine::ObjectRef HandHolderR() const { return Equipment().HandHolderR; }

 protected:
  void InitEntityCloneData(int prefabVariant) override;
  void InitShadow() override;
  void OnDestroy() override;

 private:
  void OnStateEnded(Engine::StateId state);

  std::string _body;
  Engine::Color _hairColor{0.45f, 0.29f, 0.17f};  // brown, until there is a skin
  PlayerArms _arms;
  MoveAnimState _state = MoveAnimState::Idle;
  float _speed = 0;            // blocks a second
  int _side = 0;               // -1, 0, 1
  Engine::Vec3 _lastPlace{0};  // position at the last CheckMoveAnimSpeed
  std::function<void()> _onDeathFinished;
};

}  // namespace Qel::Quarvo
