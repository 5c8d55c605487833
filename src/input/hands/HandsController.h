// Both hands of the player here: the one that he sees himself, and that of his body. What is held is shown in both, and
// both move alike; the current one follows the camera. Main thread.
#pragma once

#include <memory>
#include <string>

#include "core/signals/Subscriptions.h"
#include "input/hands/FPHandController.h"
#include "input/hands/TPHandController.h"

namespace Qel::Quarvo {

class CameraController;
class PlayerGo;
enum class ShieldState : int32_t;
enum class ShieldType : int32_t;

class HandsController {
 public:
  explicit HandsController(IServiceLocator& container);
  ~HandsController();
  void Init(PlayerGo& body, CameraController& camera, const std::string& arms);

  BaseHandController& CurrentHand() { return _isFirstPerson ? static_cast<BaseHandController&>(_first) : _third; }
  FPHandController& FpHand() { return _first; }
  Quarvo::ShieldController& ShieldController() { return *_shields; }
  std::shared_ptr<Item> ItemInHand() const { return _item; }
  void SetItem(const std::shared_ptr<Item>& item);
  void UpdateLight();  // every frame: that of the body, with which the arm blinks red, too
  void SetBodyOpacity(float opacity) { _third.SetOpacity(opacity); }
  void ShowShieldLeft(bool show);
  void SetCamTypeTp();  // the body's hand, whatever the camera does
  void ResetCamType();
  void CheckVisibility();             // after a change of what hides them
  void SetInvisible(bool invisible);  // by a potion
  void SetIsShown(bool value);        // off: while he is dead, or for a picture of the world alone

  void SetPose(int state);  // of the first-person hand; MoveAnimState. While he rows, no held item shows
  void PlayPutAnimation();
  void PlayAttackAnimation();
  void PlayDigAnimation(bool on);
  void PlayEatAnimation(bool on);
  void PlayBowShootAnimation(bool shooting, float charge);
  void PlayTridentShootAnimation(bool on);
  void ShowLoadedCrossbow();  // in the pose of its own, while he holds one
  void PlayCrossbowShootAnimation(bool arming, bool shooting, float charge, const std::shared_ptr<Item>& projectile);

 private:
  void OnCamTypeChanged(int type);
  void OnShowHandsChanged(bool) { CheckVisibility(); }
  void OnShieldChanged(ShieldType type, ShieldState from, ShieldState to);
  void RaiseShields();

  IServiceLocator& _container;
  std::unique_ptr<Quarvo::ShieldController> _shields;
  FPHandController _first;
  TPHandController _third;
  PlayerGo* _body = nullptr;
  std::shared_ptr<Item> _item;
  int _light = -1;  // the light level that the hands show
  bool _isFirstPerson = true, _isForcedThird = false, _isInvisible = false, _isShown = true, _isRowing = false;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
