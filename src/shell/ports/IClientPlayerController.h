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
class CreativeBackpackFiller;
class DropableItem;
class EnvironmentManager;
class HandsController;
class IControllable;
class IInputController;
class PlayerAnimationController;
class PlayerLeashController;
class PlayerTeleportationController;
class SpecialBuildManager;
class WeatherViewController;
enum class JoystickActions : int32_t;

class IClientPlayerController : public IPlayerController {
 public:
  enum class SyncDirType { PlayerMobDirToCameraDir, CameraDirToPlayerMobDir };

  virtual void SetPlayerId(const std::string& id) = 0;  // in a world on a server, where another has his old one

  // --- What belongs to him
  virtual CameraController* Camera() = 0;
  virtual Engine::ObjectRef CameraTr() = 0;  // of the camera that shows the world now
  virtual void SetCameraTr(Engine::ObjectRef) = 0;
  virtual Engine::Vec3 CameraStart() const = 0;  // where his camera stands
  virtual IInputController* InputController() = 0;
  virtual IControllable* Controls() = 0;  // through which input drives him
  virtual Quarvo::EnvironmentManager* EnvironmentManager() = 0;
  virtual WeatherViewController* WeatherView() = 0;
  virtual Quarvo::HandsController* HandsController() = 0;
  virtual Quarvo::CreativeBackpack* CreativeBackpack() = 0;
  // Always null: the catalogue gives what creative players want.
  Quarvo::CreativeBackpackFiller* CreativeBackpackFiller() const { return nullptr; }
  virtual Quarvo::BuildManager* BuildManager() = 0;
  virtual Quarvo::SpecialBuildManager* SpecialBuildManager() = 0;
  virtual PlayerTeleportationController* Teleportation() = 0;
  virtual PlayerLeashController* Leash() = 0;
  virtual PlayerAnimationController* Animator() = 0;
  virtual Quarvo::Bobber* Bobber() = 0;            // null: none is out
  virtual NetworkPlayerProxy* NetworkProxy() = 0;  // null: he plays alone

  virtual uint8_t Team() const = 0;  // 0 = none
  virtual void SetTeam(uint8_t team) = 0;
  virtual KitloCore::DamageType LastDamageType() const = 0;  // in a mini-game
  virtual bool SpendResources() const = 0;                   // using an item takes it
  virtual void ReleaseControll() = 0;                        // the game is being left: input no longer reaches him

  // --- Aiming and the action button
  virtual Quarvo::ActionButtonPanelOptions* ActionButtonPanelOptions() = 0;
  virtual void UpdateActionButton() = 0;
  virtual Entity* EntitySelected() const = 0;  // on which the action button acts
  virtual bool EnableCrosshair() const = 0;
  virtual void SetEnableCrosshair(bool) = 0;
  virtual void ShowCursor(Engine::Vec2 screen, bool show) = 0;  // every frame
  // The entity that a ray through that point meets, or with an angle (degrees) the nearest one in a cone. `target`:
  // only he counts. `maxDistance` below 0: as far as he can strike.
  virtual Entity* CheckHitTarget(Engine::Vec2 screen, float& distance, float angle = -1, Entity* target = nullptr,
                                 float maxDistance = -1, bool onlyHead = false) = 0;
  virtual void UseEntity() = 0;
  virtual void UseFishingRod() = 0;    // casts, or reels in
  virtual void DrawFishingLine() = 0;  // when hand and bobber stand where they are seen

  // --- Fingers: a tap when it ends, a hold in every frame, a finger that has gone
  virtual void BuildBlock(Engine::Vec2 screen, float holdDuration) = 0;
  virtual bool DigBlock(Engine::Vec2 screen, float holdDuration) = 0;  // false: nothing has come of it yet
  virtual void PointerUp() = 0;
  // --- The steps of these actions one by one, for buttons. They aim at the same point; `held` in seconds.
  virtual bool TryAttack(Engine::Vec2 screen) = 0;  // was an entity met?
  virtual bool HoldDig(Engine::Vec2 screen, float held) = 0;
  virtual bool TryDress(Engine::Vec2 screen) = 0;  // has an armour stand changed what it wears?
  virtual void UseBlock(Engine::Vec2 screen) = 0;
  virtual bool HoldItem(Engine::Vec2 screen, float held) = 0;  // true when the item uses the long press
  virtual void ReleaseItem(Engine::Vec2 screen, float held) = 0;
  virtual void PickSameBlock(Engine::Vec2 screen) = 0;
  virtual void StopShooting() = 0;
  virtual void StopDig() = 0;  // the button is let go
  virtual void RunActionButton() = 0;
  virtual void OnJoystickAction(JoystickActions action) = 0;
  bool IsShootFromBowBlockedByUi = false;
  bool CanDriveBoatVehicle = true, CanHitVehicle = true;

  // --- Items
  virtual void PickUp(DropableItem& item, const std::string& playerId) = 0;       // as much as he can carry
  virtual void RaisePickUp(DropableItem& item, const std::string& playerId) = 0;  // listeners decide who gets it
  virtual ItemPtr GetShootingItem(KitloCore::ItemId first, KitloCore::ItemId second) = 0;
  virtual void RaiseShooted(const ItemPtr& item, Engine::Vec3 position, Engine::Vec3 angle, Engine::Vec3 direction,
                            float speed) {
    Shooted.Raise(item, position, angle, direction, speed);
  }
  virtual void RaiseAnimationChanged(KitloCore::AnimantionType type, bool active) {
    AnimationChanged.Raise(type, active);
  }
  virtual void ClearInventory() = 0;
  virtual void ThrowItemsFromInventory() = 0;
  virtual bool CanEat() = 0;
  virtual bool CanDrink() = 0;

  // --- Movement and look
  virtual void EnableFly(bool enable) = 0;
  virtual void EnableRun(bool enable) = 0;
  virtual void EnableSneaking(bool enable) = 0;
  virtual void TriggerEnableFlyEvent(bool enable) { FlyActivated.Raise(enable); }
  virtual void ReanimateFlying() = 0;  // locks flying, or allows it again
  virtual void VehicleChanged() = 0;
  virtual void SyncFaceDirectionOfPlayerMobAndCamera(SyncDirType type) = 0;
  virtual void LookAtTarget(Engine::Vec3 position) = 0;
  virtual void StartForcedLookingAtPos(Vector3i target) = 0;
  virtual void StopForcedLookingAtPos() = 0;
  virtual void SetCameraInverseMode(bool value) = 0;  // his camera faces him
  virtual void SetGoShadowVisibility() = 0;           // updates his shadow after a change of what hides it

  // --- Far moves
  // Saves the world, and loads it anew around that column. Asked again meanwhile, the new target counts; each
  // completion runs once.
  virtual void DestroyWorld(const Chunk2i& respawnPos, bool isTeleport, std::function<void()> onComplete) = 0;
  virtual void TeleportToAnotherDimension(DimensionType dimension, std::function<void()> onComplete) = 0;

  // --- Others who take over camera and input
  virtual void AttachBlueprintCamera(IControllable& controls, Engine::ObjectRef camera) = 0;
  virtual void DetachBlueprintCamera() = 0;
  virtual void PrepareForMultiplayerMiniGame() = 0;
  virtual void EnterMinigameAfterDeathMode(bool activate) = 0;  // he watches from the air, or plays
  virtual void TakeAutoScreenshot() = 0;                        // shown in the list of worlds

  Engine::Event<const ItemPtr&, const ItemPtr&, bool, bool> ArmorEquiped;  // removed, equipped, from a save, to be sent
  Engine::Event<bool> FlyActivated, SneakActivated, CrosshairEnabled;
  Engine::Event<Quarvo::ActionButtonPanelOptions&> ActionButtonStateChanged;
};

}  // namespace Qel::Quarvo
