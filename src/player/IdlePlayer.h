// A player who owns nothing and does nothing: the base class of cameras that pass for a player, also in tests. They
// override the members that are asked of them.
#pragma once

#include "shell/ports/IClientPlayerController.h"

namespace Qel::Quarvo {

// Setters and actions drop their arguments, and getters answer with constants, so nothing set here
// can be read back. Callers must expect null from the pointer getters. PlayerId and TrPosition,
// which two members below rely on, are not defined in this class.
class IdlePlayer : public IClientPlayerController {
 public:
  // The shared pointer is released on return, so this player never keeps an item alive, and
  // ItemInHand stays null.
  void TakeItemInHand(std::shared_ptr<Item>) override {}
  void SetPlayerId(const std::string&) override {}
  // Returns the very reference that PlayerId gives, so the two ids cannot differ unless a derived
  // class overrides this one.
  const std::string& PlayerOfflineId() const override { return PlayerId(); }
  // Stays true even after SetIsCanWrite(false).
  bool IsCanWrite() const override { return true; }
  void SetIsCanWrite(bool) override {}
  bool IsTrading() const override { return false; }
  void SetIsTrading(bool) override {}
  // Does not follow from TrPosition: a derived class that moves and wants its speed known must
  // override this too.
  Engine::Vec3 Velocity() const override { return {}; }
  Quarvo::PlayerMob* PlayerMob() override { return nullptr; }
  // An empty reference, to be tested before use like the null pointers.
  Engine::ObjectRef Head() override { return {}; }
  BaseHandController* Hand() override { return nullptr; }
  IPlayerStats* PlayerStats() override { return nullptr; }
  ItemsHolder<Item>* Backpack() override { return nullptr; }
  Quarvo::Hotbar* Hotbar() override { return nullptr; }
  ItemPtr ItemInHand() override { return nullptr; }
  bool InBed() const override { return false; }
  void UpdateCurrentPosition() override {}
  void Propel(Engine::Vec3, float) override {}
  // There are no stats to take the damage from, so an impact has no effect and never leads to
  // OnDeath from here.
  void ProduceImpactInternal(float, Engine::Vec3, const ItemPtr&, KitloCore::DamageType, Entity*) override {}
  void IncreaseExhaustionInternal(KitloCore::ExhaustionType) override {}
  void OnDeath(KitloCore::DamageType) override {}
  // Does not move him to the given place; TrPosition answers as before.
  void Resurrect(Engine::Vec3) override {}
  void UseItemInHand(bool, ItemAction, BlockData) override {}
  void SelectItemInCreativeBackpack(const ItemPtr&) override {}
  void SleepInBed(Vector3i) override {}
  void CancelSleep(bool) override {}
  void GetPlayerOutOfBed() override {}
  // Code that reads look or pitch through the camera must test for null first, or the derived
  // class must supply one.
  CameraController* Camera() override { return nullptr; }
  Engine::ObjectRef CameraTr() override { return {}; }
  void SetCameraTr(Engine::ObjectRef) override {}
  // The view starts exactly at his position, with no offset for the height of eyes. A derived
  // class whose TrPosition is at the feet would have to override this.
  Engine::Vec3 CameraStart() const override { return TrPosition(); }
  IInputController* InputController() override { return nullptr; }
  IControllable* Controls() override { return nullptr; }
  Quarvo::EnvironmentManager* EnvironmentManager() override { return nullptr; }
  Quarvo::HandsController* HandsController() override { return nullptr; }
  Quarvo::CreativeBackpack* CreativeBackpack() override { return nullptr; }
  Quarvo::BuildManager* BuildManager() override { return nullptr; }
  Quarvo::SpecialBuildManager* SpecialBuildManager() override { return nullptr; }
  PlayerTeleportationController* Teleportation() override { return nullptr; }
  PlayerLeashController* Leash() override { return nullptr; }
  PlayerAnimationController* Animator() override { return nullptr; }
  // The zero value of the enum, whatever type OnDeath was given; it does not tell of a real hit.
  KitloCore::DamageType LastDamageType() const override { return {}; }
  bool SpendResources() const override { return false; }
  void ReleaseControll() override {}
  Quarvo::ActionButtonPanelOptions* ActionButtonPanelOptions() override { return nullptr; }
  void UpdateActionButton() override {}
  Entity* EntitySelected() const override { return nullptr; }
  // Stays true after SetEnableCrosshair(false), just as IsCanWrite ignores its setter.
  bool EnableCrosshair() const override { return true; }
  void SetEnableCrosshair(bool) override {}
  void ShowCursor(Engine::Vec2, bool) override {}
  // Null means that nothing was hit. The float passed by reference is left untouched, so the
  // caller must have set it before if it reads it afterwards.
  Entity* CheckHitTarget(Engine::Vec2, float&, float, Entity*, float, bool) override { return nullptr; }
  void UseEntity() override {}
  void UseFishingRod() override {}
  void DrawFishingLine() override {}
  void BuildBlock(Engine::Vec2, float) override {}
  // False tells the caller that no block was dug, as TryAttack and the Hold methods below report
  // that nothing was done.
  bool DigBlock(Engine::Vec2, float) override { return false; }
  void PointerUp() override {}
  bool TryAttack(Engine::Vec2) override { return false; }
  bool HoldDig(Engine::Vec2, float) override { return false; }
  bool TryDress(Engine::Vec2) override { return false; }
  void UseBlock(Engine::Vec2) override {}
  bool HoldItem(Engine::Vec2, float) override { return false; }
  void ReleaseItem(Engine::Vec2, float) override {}
  void PickSameBlock(Engine::Vec2) override {}
  void StopShooting() override {}
  void StopDig() override {}
  void RunActionButton() override {}
  void OnJoystickAction(JoystickActions) override {}
  // Leaves the dropped item as it is: it is neither taken nor removed.
  void PickUp(DropableItem&, const std::string&) override {}
  ItemPtr GetShootingItem(KitloCore::ItemId, KitloCore::ItemId) override { return nullptr; }
  void ClearInventory() override {}
  void ThrowItemsFromInventory() override {}
  bool CanEat() override { return false; }
  bool CanDrink() override { return false; }
  void EnableFly(bool) override {}
  void EnableRun(bool) override {}
  void EnableSneaking(bool) override {}
  void ReanimateFlying() override {}
  void VehicleChanged() override {}
  void SyncFaceDirectionOfPlayerMobAndCamera(SyncDirType) override {}
  void LookAtTarget(Engine::Vec3) override {}
  void StartForcedLookingAtPos(Vector3i) override {}
  void StopForcedLookingAtPos() override {}
  // The callback is dropped without being called, so code that continues only in it never
  // continues. TeleportToAnotherDimension below does the same.
  void DestroyWorld(const Chunk2i&, bool, std::function<void()>) override {}
  void TakeAutoScreenshot() override {}
  Quarvo::QuestsJournal* QuestsJournal() override { return nullptr; }
  bool IsEnteringPortal() const override { return false; }
  // Still false after OnDeath or SetDeceased(true), so he counts as living throughout.
  bool Deceased() const override { return false; }
  void SetDeceased(bool) override {}
  // The pointer is not kept, so the proxy may go at any time, and NetworkProxy still gives null.
  void RegisterNetworkPlayerProxy(NetworkPlayerProxy*) override {}
  void InitializeDistributorUpgrade(const KitloCore::DistributorData&) override {}
  void PrepareForPeer2Peer() override {}
  WeatherViewController* WeatherView() override { return nullptr; }
  Quarvo::Bobber* Bobber() override { return nullptr; }
  NetworkPlayerProxy* NetworkProxy() override { return nullptr; }
  // Always team 0: after SetTeam(3) it is still 0.
  uint8_t Team() const override { return 0; }
  void SetTeam(uint8_t) override {}
  void RaisePickUp(DropableItem&, const std::string&) override {}
  void SetCameraInverseMode(bool) override {}
  void SetGoShadowVisibility() override {}
  void TeleportToAnotherDimension(DimensionType, std::function<void()>) override {}
  // Keeps neither argument, so DetachBlueprintCamera has nothing to undo and may be called without
  // it.
  void AttachBlueprintCamera(IControllable&, Engine::ObjectRef) override {}
  void DetachBlueprintCamera() override {}
  void PrepareForMultiplayerMiniGame() override {}
  void EnterMinigameAfterDeathMode(bool) override {}
};

}  // namespace Qel::Quarvo
