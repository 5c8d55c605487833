// What the player's taps, holds and buttons come to: strike who is aimed at, use the held item, or hand on to the build
// manager. Also finds whom he aims at, and what the action button offers. Main thread.
//
// A finger does one after the other of what buttons ask for singly; see IClientPlayerController for each operation.
#pragma once

#include <memory>

#include "building/BuildManager.h"
#include "building/shapes/SpecialBuildManager.h"
#include "engine/base/Handle.h"
#include "engine/base/Vec.h"
#include "kitlo/enums/ItemId.h"
#include "native/BlockData.h"
#include "shell/ports/GamePanelOptions.h"

namespace Qel::Quarvo {

class Entity;
class EntityEnumerator;
class IClientPlayerController;
class IServiceLocator;
enum class ItemAction : int32_t;

class PlayerActions {
 public:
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
  void BuildBlock(Engine::Vec2 screen, float held);
  void DigBlock(Engine::Vec2 screen, float held);
  void PointerUp();

  // --- Buttons
  bool TryAttack(Engine::Vec2 screen);
  bool UseBlock(Engine::Vec2 screen);
  void HoldDig(Engine::Vec2 screen, float held);
  void StopDig();
  void PickSameBlock(Engine::Vec2 screen);

  void UseItemInHand(bool build, ItemAction action, BlockData onWhichUsed);

 private:
  Engine::Vec2 Point(Engine::Vec2 screen) const;
  EntityRays::Hit FindHitTarget(const Engine::Ray& ray, float angle, Entity* target, float maxDistance,
                                bool onlyHead) const;
  bool Strike(Entity& victim, Engine::Vec2 screen);
  bool IsHidden(float distance, Engine::Vec2 screen) const;
  bool CheckHitVehicle(Engine::Vec2 screen);
  void Select(Entity* entity);
  bool IsRidden(const Entity& entity) const;
  bool IsLookedAt(Entity& entity);
  bool OffersFishing() const;

  IClientPlayerController& _player;
  IServiceLocator& _container;
  std::unique_ptr<Quarvo::BuildManager> _building;
  std::unique_ptr<Quarvo::SpecialBuildManager> _shapes;
  Engine::Handle<Entity> _selected;
  std::unique_ptr<EntityEnumerator> _nearby;  // whom he may aim at
  Engine::Vec3 _hitPoint{0};                  // where the last ray met somebody
  int64_t _lastAttackTime = -10;              // tick
  bool _hasUsed = false;                      // this press: a door that is held does not flap
  double _lastUse = 0;                        // s
  ActionButtonPanelOptions _actionButton;
};

}  // namespace Qel::Quarvo
