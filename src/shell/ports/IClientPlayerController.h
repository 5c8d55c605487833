// The player at this device: what other players do not have. Main thread.
#pragma once

#include "shell/ports/IPlayerController.h"

namespace Qel::Quarvo {

class ActionButtonPanelOptions;
class BuildManager;
class CameraController;
class CreativeBackpack;
class EnvironmentManager;
class HandsController;
class IInputController;
class SpecialBuildManager;

class IClientPlayerController : public IPlayerController {
 public:
  virtual CameraController* Camera() { return nullptr; }
  virtual IInputController* InputController() { return nullptr; }
  virtual Quarvo::EnvironmentManager* EnvironmentManager() { return nullptr; }
  virtual Quarvo::HandsController* HandsController() { return nullptr; }
  virtual Quarvo::ActionButtonPanelOptions* ActionButtonPanelOptions() { return nullptr; }
  virtual Quarvo::CreativeBackpack* CreativeBackpack() { return nullptr; }
  virtual Quarvo::BuildManager* BuildManager() { return nullptr; }
  virtual Quarvo::SpecialBuildManager* SpecialBuildManager() { return nullptr; }

  virtual uint8_t Team() const { return 0; }  // 0 = none
  virtual void SetTeam(uint8_t) {}
  virtual DamageType LastDamageType() const { return {}; }
  virtual bool EnableCrosshair() const { return true; }

  virtual void ReleaseControll() {}  // the game is being left: input no longer reaches him
  virtual void UseFishingRod() {}
  virtual void UseEntity() {}
  virtual void PrepareForMultiplayerMiniGame() {}
  virtual void EnterMinigameAfterDeathMode(bool /*activate*/) {}
  virtual void ClearInventory() {}
  virtual void ThrowItemsFromInventory() {}
  virtual void LookAtTarget(Engine::Vec3 /*position*/) {}
  virtual void TakeAutoScreenshot() {}  // shown in the list of worlds

  Engine::Event<bool> FlyActivated, SneakActivated, CrosshairEnabled;
  Engine::Event<Quarvo::ActionButtonPanelOptions&> ActionButtonStateChanged;
};

}  // namespace Qel::Quarvo
