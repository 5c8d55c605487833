// Moves one body through the blocks: it walks, climbs steps, falls, jumps, swims, climbs ladders and flies, and never
// passes a wall. The body asks for a move in every frame and takes over what IMovable::Moved reports; the way does not
// depend on how long frames are. Main thread; nothing here allocates in a frame.
//
// Heights: block j reaches from j to j + 1 here, while rays, boxes, views and the camera see it centred on j; ToCentred
// leads from the one to the other. Sideways blocks reach half a block to each side of their place.
#pragma once

#include <optional>
#include <utility>

#include "core/signals/Subscriptions.h"
#include "entities/CreatureInfo.h"
#include "entities/movement/BodyCollider.h"
#include "entities/movement/BodyState.h"
#include "entities/movement/Surroundings.h"

namespace Qel::Quarvo {

class DamageableEntity;
class Entity;
class ICreatureController;
class IEffectManager;
class IMovable;
class IServiceLocator;
class LivingCreature;
class PlayerMob;

// Turns a height of movement into that of rays, boxes and views.
constexpr float ToCentred(float height) { return height - 0.5f; }

struct InstantFlyResult {
  Engine::Vec3 LastTestPosition{0};  // before walls changed it
  VoxelPtr ConstrainPtr;             // what ended the flight; empty: nothing did
};

class MovementController {
 public:
  // `movable` outlives it. Of a creature, effects and brains are asked when they are needed.
  MovementController(IMovable& movable, const MovementBaseData& baseData, IServiceLocator& container, bool isFat);
  ~MovementController();
  MovementController(const MovementController&) = delete;

  // --- The move of a frame. `move`: the way so far, whatever the input says. `needConfirm`: the result waits for
  // ConfirmMove.
  void Move(const MovementUpdateData& data, const Engine::Vec3* move = nullptr, bool needConfirm = false);
  bool PositionWillChange(Engine::Vec3& newPos) const;  // whether the waiting move leads into another block
  void ConfirmMove(bool confirmed);
  // Moves the body at once, by velocity × force.
  InstantFlyResult InstantFly(Engine::Vec3 velocity, float force, Engine::Vec3 forward, float maxStepUp,
                              bool stopOnCollide);
  bool HasRoom(Engine::Vec3 position) const;  // whether no block would reach into the body there
  void UpdateInPlace();                       // takes over the position after other code has moved the body

  // --- Ways to move
  void EnableRunning(bool enable);
  void EnableSneaking(bool enable);
  void EnableFly(bool enable);
  void EnableEat(bool enable);
  void EnableShoot(bool enable);
  void EnableStepUp(bool enable) { _autoJumpEnabled = enable; }
  void Jump(float jumpIncrease);
  void JumpRelease() { _body.JumpPressed = false; }
  void SetMoveState(StateKind state) { _body.State = state; }
  void SetAgentHeight(float height) { _collider.Height = height; }
  void SetAdditionalCollider(ItemId id) { _collider.Collisions.SetAdditionalCollider(id); }
  void ResetParameters() {}

  StateKind State() const { return _body.State; }
  SpeedKind SpeedState() const { return _body.Speed; }
  HandsState HandState() const { return _body.Hands; }
  SurfaceKind SurfaceState() const { return _body.Surface; }
  float FallSpeed() const { return _body.FallSpeed; }                // blocks a second; positive is down
  float GetSpeed() const { return GetSpeed(FeetPtr(), HeadPtr()); }  // sideways, blocks a second, before effects
  Engine::Vec3 PrevVelocity() const { return _body.PrevVelocity; }
  bool IsGrounded() const { return _body.State == StateKind::OnGround || _body.State == StateKind::Climb; }
  bool IsInLiquid() const { return _body.State == StateKind::Swimming; }
  float Radius() const { return _collider.Radius; }
  float AgentHeight() const { return _collider.Height; }
  float MainCircleOffset() const { return _mainCircleOffset; }
  Engine::Vec3 ColliderPosition() const;  // centre of the circle that walls meet

  // --- The blocks around it; good until the end of the frame. Empty where nothing is loaded.
  Surroundings Around() const;                               // all of them at once, cheaper than one by one
  VoxelPtr GroundPtr() const { return Find(_body.Ground); }  // the block that carries the body
  VoxelPtr FeetPtr() const { return Find(_body.Feet); }
  VoxelPtr HeadPtr() const { return Find(_body.Head); }
  VoxelPtr LastMainPtr() const { return Find(_body.LastMain); }  // the block below the feet, at the last move
  const CellPlace& FeetCell() const { return _body.Feet; }
  Dir9 LastDirection() const { return _body.LastDirection; }  // the sides on which it reached into other columns

  bool IsHeadInWater() const;
  bool IsHeadInLava() const;
  bool IsHeadInLiquid() const { return IsHeadInWater() || IsHeadInLava(); }
  bool SuffocatingInSolid() const { return SuffocatingInSolid(HeadPtr()); }
  bool SuffocatingInSolid(const VoxelPtr& head) const;
  bool SuffocatingInLiquid() const { return SuffocatingInLiquid(HeadPtr()); }
  bool SuffocatingInLiquid(const VoxelPtr& head) const;
  static bool SuffocatingBlock(ItemId id) { return id != ItemId::Void && id != ItemId::Piston_Head; }
  bool OnSlime() const { return IsSlime(GroundPtr()); }
  static bool IsSlime(const VoxelPtr& ground);  // slime, or something thin that lies on it
  bool CanBounce() const { return GetBounceMultiplier() > 0; }
  float GetBounceMultiplier() const;  // the share of a landing's speed that the ground gives back

  // The hardest landing that nobody has asked for yet, as it was in its frame.
  struct Landing {
    float Height = 0;  // blocks that it fell
    ItemId Ground = ItemId::Air;
    bool IsOnSlime = false;
  };
  std::optional<Landing> TakeLanding() { return std::exchange(_landing, {}); }

 private:
  struct Walk;

  VoxelPtr Find(const CellPlace& cell) const;
  float GetSpeed(const VoxelPtr& feetPtr, const VoxelPtr& headPtr) const;
  void Attach();  // points the block cursors of this call to the remembered cells
  void Detach();
  FenceRule Fences() const;
  Place Start(Engine::Vec3 position);
  void Report(Place position);
  void RaiseGroundedChanged();

  void MoveCircle(const Engine::Vec3* move, bool needConfirm);
  bool Advance(Walk& walk);
  void DuckBelowLintel(Walk& walk, Place& wished, Place& next, VoxelsQuad& quad, Footing& footing);
  void LeaveGround(Walk& walk, Place wished);
  void TouchGround(Walk& walk, double wished, double ground);
  Engine::Vec3 DesiredMove(Place center);
  void ApplyGravity(Engine::Vec3& way, double y);
  float StepFromLiquid(Place center) const;
  float StepUpBase(Place center) const;
  Footing Push(VoxelsQuad& quad, Place before, Place& position, float maxStepUp);
  void Feel(const Footing& footing);
  bool IsOnSmallDrop(Place center) const;
  void Land(double overshoot);
  void Bounce();
  void CheckState(double y);
  void CheckSurfaceState();

  void OnAutoJumpChanged(bool enable) { _autoJumpEnabled = enable; }

  IServiceLocator& _container;
  IMovable& _movable;
  Entity* const _entity;  // `_movable` as an entity; null: a projectile
  DamageableEntity* const _damageable;
  LivingCreature* const _creature;
  const bool _isPlayer;
  MovementBaseData _baseData;
  BodyCollider _collider;
  float _mainCircleOffset = 0;
  bool _autoJumpEnabled = true;

  BodyState _body;
  Place _exact{0};            // the body's last place, before rounding
  Engine::Vec3 _reported{0};  // the place that the body was last told
  std::optional<Landing> _landing;
  float _landingSpeed = 0;  // speed at which this move hit the ground; 0: it did not land

  // Good during a call.
  MovementUpdateData _data;
  Surroundings _around;
  float _delta = 0;

  struct MoveDataStash {  // a move that is to be confirmed
    BodyState Before;
    Place NewPos{0};
    Engine::Vec3 PrevPos{0};
    float LastFallSpeed = 0;  // at its landing
  };
  std::optional<MoveDataStash> _stash;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
