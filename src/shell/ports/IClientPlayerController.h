// The player at this device: what other players do not have. Main thread.
//
// Pointers that are given out belong to him and are null before he has made them. Screen points are pixels.
#pragma once

#include <functional>

#include "kitlo/math/Chunk2i.h"
#include "shell/ports/IPlayerController.h"

namespace Qel::Quarvo {

class ActionButtonPanelOptions;
class Bobber;
class BuildManager;
class CameraController;
class CreativeBackpack;
class DropableItem;
class EnvironmentManager;
class HandsController;
class IControllable;
class IInputController;
class PlayerAnimationController;
class PlayerLeashController;
class PlayerTeleportationController;
class Quest;
class SpecialBuildManager;
class WeatherViewController;
enum class JoystickActions : int32_t;

class IClientPlayerController : public IPlayerController {
 public:
  enum class SyncDirType { PlayerMobDirToCameraDir, CameraDirToPlayerMobDir };

  // --- What belongs to him
  virtual CameraController* Camera() { return nullptr; }
  virtual Engine::ObjectRef CameraTr() { return {}; }  // of the camera that shows the world now
  virtual void SetCameraTr(Engine::ObjectRef) {}
  virtual Engine::Vec3 CameraStart() const { return TrPosition(); }  // where his camera stands
  virtual IInputController* InputController() { return nullptr; }
  virtual IControllable* Controls() { return nullptr; }  // through which input drives him
  virtual Quarvo::EnvironmentManager* EnvironmentManager() { return nullptr; }
  virtual WeatherViewController* WeatherView() { return nullptr; }
  virtual Quarvo::HandsController* HandsController() { return nullptr; }
  virtual Quarvo::CreativeBackpack* CreativeBackpack() { return nullptr; }
  virtual Quarvo::BuildManager* BuildManager() { return nullptr; }
  virtual Quarvo::SpecialBuildManager* SpecialBuildManager() { return nullptr; }
  virtual PlayerTeleportationController* Teleportation() { return nullptr; }
  virtual PlayerLeashController* Leash() { return nullptr; }
  virtual PlayerAnimationController* Animator() { return nullptr; }
  virtual Quarvo::Bobber* Bobber() { return nullptr; }
  virtual NetworkPlayerProxy* NetworkProxy() { return nullptr; }

  virtual uint8_t Team() const { return 0; }  // 0 = none
  virtual void SetTeam(uint8_t) {}
  virtual KitloCore::DamageType LastDamageType() const { return {}; }  // in a mini-game
  virtual bool SpendResources() const { return false; }                // using an item takes it
  virtual void SetNickName() {}                                        // shows it over his head
  virtual void ReleaseControll() {}  // the game is being left: input no longer reaches him

  // --- Aiming and the action button
  virtual Quarvo::ActionButtonPanelOptions* ActionButtonPanelOptions() { return nullptr; }
  virtual void UpdateActionButton() {}
  virtual Entity* EntitySelected() const { return nullptr; }  // on which the action button acts
  virtual bool EnableCrosshair() const { return true; }
  virtual void SetEnableCrosshair(bool) {}
  virtual void ShowCursor(Engine::Vec2 /*screen*/, bool /*show*/) {}  // every frame
  // Whom a ray through that point meets, or with an angle (degrees) the nearest one in a cone. `target`: only he
  // counts. `maxDistance` below 0: as far as he can strike.
  virtual Entity* CheckHitTarget(Engine::Vec2 /*screen*/, float& /*distance*/, float /*angle*/ = -1,
                                 Entity* /*target*/ = nullptr, float /*maxDistance*/ = -1, bool /*onlyHead*/ = false) {
    return nullptr;
  }
  virtual void UseEntity() {}
  virtual void UseFishingRod() {}
  virtual void DrawFishingLine() {}

  // --- Fingers: a tap when it ends, a hold in every frame, a finger that has gone
  virtual void BuildBlock(Engine::Vec2 /*screen*/, float /*holdDuration*/) {}
  virtual void DigBlock(Engine::Vec2 /*screen*/, float /*holdDuration*/) {}
  virtual void PointerUp() {}
  // --- Buttons need the pieces of these singly. They aim at the same point; `held` in seconds.
  virtual bool TryAttack(Engine::Vec2 /*screen*/) { return false; }  // was an entity met?
  virtual bool HoldDig(Engine::Vec2 /*screen*/, float /*held*/) { return false; }
  virtual void UseBlock(Engine::Vec2 /*screen*/) {}
  virtual bool HoldItem(Engine::Vec2 /*screen*/, float /*held*/) { return false; }  // did the item take the hold?
  virtual void ReleaseItem(Engine::Vec2 /*screen*/, float /*held*/) {}
  virtual void PickSameBlock(Engine::Vec2 /*screen*/) {}
  virtual void StopShooting() {}
  virtual void StopDig() {}  // the button is let go
  virtual void RunActionButton() {}
  virtual void OnJoystickAction(JoystickActions /*action*/) {}
  bool IsShootFromBowBlockedByUi = false;
  bool CanDriveBoatVehicle = true, CanHitVehicle = true;

  // --- Items
  virtual void PickUp(DropableItem& /*item*/, const std::string& /*playerId*/) {}  // as much as he can carry
  virtual void RaisePickUp(DropableItem& /*item*/, const std::string& /*playerId*/) {}
  virtual ItemPtr GetShootingItem(KitloCore::ItemId /*first*/, KitloCore::ItemId /*second*/) { return nullptr; }
  virtual void RaiseShooted(const ItemPtr& item, Engine::Vec3 position, Engine::Vec3 angle, Engine::Vec3 direction) {
    Shooted.Raise(item, position, angle, direction);
  }
  virtual void RaiseAnimationChanged(KitloCore::AnimantionType type, bool active) {
    AnimationChanged.Raise(type, active);
  }
  virtual void ClearInventory() {}
  virtual void ThrowItemsFromInventory() {}
  virtual bool CanEat() { return false; }
  virtual bool CanDrink() { return false; }
  virtual void OnQuestCompleted(Quest& /*quest*/) {}  // he is rewarded

  // --- Movement and look
  virtual void EnableFly(bool /*enable*/) {}
  virtual void EnableRun(bool /*enable*/) {}
  virtual void EnableSneaking(bool /*enable*/) {}
  virtual void TriggerEnableFlyEvent(bool enable) { FlyActivated.Raise(enable); }
  virtual void ReanimateFlying() {}  // locks flying, or allows it again
  virtual void VehicleChanged() {}
  virtual void SyncFaceDirectionOfPlayerMobAndCamera(SyncDirType /*type*/) {}
  virtual void LookAtTarget(Engine::Vec3 /*position*/) {}
  virtual void StartForcedLookingAtPos(Vector3i /*target*/) {}
  virtual void StopForcedLookingAtPos() {}
  virtual void SetCameraInverseMode(bool /*value*/) {}
  virtual void SetGoShadowVisibility() {}

  // --- Far moves
  // Saves, and makes the world anew around that column. Asked again meanwhile, the new target counts; each completion
  // runs once.
  virtual void DestroyWorld(const Chunk2i& /*respawnPos*/, bool /*isTeleport*/, std::function<void()> /*onComplete*/) {}
  virtual void TeleportToAnotherDimension(DimensionType /*dimension*/, std::function<void()> /*onComplete*/) {}

  // --- Others who take over camera and input
  virtual void AttachBlueprintCamera(IControllable& /*controls*/, Engine::ObjectRef /*camera*/) {}
  virtual void DetachBlueprintCamera() {}
  virtual void PrepareForMultiplayerMiniGame() {}
  virtual void EnterMinigameAfterDeathMode(bool /*activate*/) {}
  virtual void TakeAutoScreenshot() {}  // shown in the list of worlds

  Engine::Event<const ItemPtr&, const ItemPtr&, bool, bool> ArmorEquiped;  // removed, equipped, from a save, to be sent
  Engine::Event<bool> FlyActivated, SneakActivated, CrosshairEnabled;
  Engine::Event<Quarvo::ActionButtonPanelOptions&> ActionButtonStateChanged;
};

}  // namespace Qel::Quarvo
