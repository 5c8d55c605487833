// What the player's taps, holds and buttons do: hit the creature that he aims at, use the held item, or call the build
// manager. Also finds that creature, and decides what the action button offers. Main thread.
//
// Buttons have an operation each; a finger's tap or hold tries several of them in turn. IClientPlayerController
// describes them.
#pragma once

#include <functional>
#include <memory>

#include "building/BuildManager.h"
#include "building/shapes/SpecialBuildManager.h"
#include "engine/base/Handle.h"
#include "engine/base/Vec.h"
#include "kitlo/enums/ItemId.h"
#include "native/BlockData.h"
#include "player/actions/UsePresses.h"
#include "shell/ports/GamePanelOptions.h"

namespace Qel::Quarvo {

class Entity;
class EntityEnumerator;
class IClientPlayerController;
class IServiceLocator;
enum class ItemAction : int32_t;

class PlayerActions {
 public:
  static constexpr int MaxHitVehicleDistance = 5;  // blocks

  PlayerActions(IClientPlayerController& player, IServiceLocator& container);
  ~PlayerActions();

  Quarvo::BuildManager& BuildManager() { return *_building; }
  Quarvo::SpecialBuildManager& SpecialBuildManager() { return *_shapes; }

  // --- Aiming and the action button
  Entity* CheckHitTarget(Engine::Vec2 screen, float& distance, float angle = -1, Entity* target = nullptr,
                         float maxDistance = -1, bool onlyHead = false);
  void ShowCursor(Engine::Vec2 screen, bool show);
  Entity* EntitySelected() const;
  ActionButtonPanelOptions* ActionButton() { return &_actionButton; }
  void UpdateActionButton();
  void RunActionButton();
  void UseEntity();

  // --- Fingers
  bool BuildBlock(Engine::Vec2 screen, float held);               // false: the press has done nothing
  bool DigBlock(Engine::Vec2 screen, float held);                 // false: nothing has come of it yet
  bool TryDeleteBlueprint(Engine::Vec2, float) { return false; }  // only its own button takes a building plan away
  void PointerUp();

  // --- Buttons
  bool TryAttack(Engine::Vec2 screen, bool isTap = false);  // `isTap`: of a finger, which also shuts doors
  bool TryDress(Engine::Vec2 screen);
  bool UseBlock(Engine::Vec2 screen);
  void UseNothing(Engine::Vec2 screen);  // nothing has come of the press
  bool IsForBlock(float held) const;     // and not for the thing in hand: the press that is held, for so many seconds
  void HoldDig(Engine::Vec2 screen, float held);
  void StopDig();
  void PickSameBlock(Engine::Vec2 screen);

  void UseItemInHand(bool build, ItemAction action, BlockData onWhichUsed);

 private:
  Engine::Vec2 Point(Engine::Vec2 screen) const;
  EntityRays::Hit FindHitTarget(const Engine::Ray& ray, float angle, Entity* target, float maxDistance, bool onlyHead,
                                const std::function<bool(Entity&)>& skips = {}) const;
  Entity* FindVictim(Engine::Vec2 screen, float& distance);
  bool MeetsKilled(Engine::Vec2 screen, bool isTap);
  bool Strike(Entity& victim, Engine::Vec2 screen);
  bool Dress(Entity& stand);
  bool IsHidden(
      float distance, Engine::Vec2 screen,
      BuildManager::AabbRaycastResultGetterType cover = BuildManager::AabbRaycastResultGetterType::NearestDrawn) const;
  bool CheckHitVehicle(Engine::Vec2 screen);
  void Select(Entity* entity);
  bool IsRidden(const Entity& entity) const;
  bool IsLookedAt(Entity& entity);
  bool OffersFishing() const;
  bool BeginsUse(UIElement what, const Entity* whom);
  UsePresses::Use UseOf(Engine::Vec2 point) const;
  bool IsSecondHalf(Engine::Vec2 point, float held) const;
  bool HasUsedBlock() const { return _used != BuildManager::Tapped::Nothing; }  // with the button that is held
  bool Tap(Engine::Vec2 screen, float held);
  void TellIfItRests(const Entity* creature);
  bool Hold(Engine::Vec2 screen, float held);
  bool MayUse(Engine::Vec2 screen);
  bool IsFoe(const Entity& entity) const;
  BuildManager::AabbRaycastResultGetterType CoverOfTap(const Entity& entity) const;
  bool MeetsFoe(Engine::Vec2 screen);

  IClientPlayerController& _player;
  IServiceLocator& _container;
  std::unique_ptr<Quarvo::BuildManager> _building;
  std::unique_ptr<Quarvo::SpecialBuildManager> _shapes;
  Engine::Handle<Entity> _selected, _met;     // on which the action button acts; whom he looks at, of use or not
  std::unique_ptr<EntityEnumerator> _nearby;  // creatures near enough to aim at
  Engine::Vec3 _hitPoint{0};                  // where the last ray hit a creature
  int64_t _lastAttackTime = -100;             // tick
  int _lastAttackSlot = 0;                    // of the hotbar
  Engine::Handle<Entity> _lastVictim;
  double _lastHold = -1;  // s
  // What the held press has used: it does nothing else then. So a door does not flap, and is not bricked up.
  BuildManager::Tapped _used{};
  bool _isSecondHalf = false;  // the held press has only repeated the one before it
  UsePresses _presses;
  bool _hasTried = false;  // the held press has been in vain, and he has been told if a creature rests
  ActionButtonPanelOptions _actionButton;
};

}  // namespace Qel::Quarvo
