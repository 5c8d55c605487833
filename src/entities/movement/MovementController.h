// Moves one body through the blocks: it walks, climbs steps, falls, jumps, swims, climbs ladders and flies, and never
// passes a wall. The body asks for a move in every frame and takes over what IMovable::Moved reports; the way does not
// depend on how long frames are. Main thread; nothing here allocates in a frame.
//
// Heights: block j reaches from j to j + 1 here, while rays, boxes, views and the camera see it centred on j.
// Sideways blocks reach half a block to each side of their place.
#pragma once

#include "entities/CreatureInfo.h"
#include "entities/movement/BodyState.h"
#include "entities/movement/MovementData.h"
#include "world/VoxelPtr.h"

namespace Qel::Quarvo {

class ICreatureController;
class IEffectManager;
class IMovable;
class IServiceLocator;
class PlayerMob;

struct InstantFlyResult {
  Engine::Vec3 LastTestPosition{0};  // before walls changed it
  VoxelPtr ConstrainPtr;             // what ended the flight; empty: nothing did
};

class MovementController {
 public:
  MovementController(IMovable& movable, const MovementBaseData& baseData, IServiceLocator& container, bool isFat);
  ~MovementController();
  MovementController(const MovementController&) = delete;

  // --- The move of a frame. `move`: so far, whatever the input says. `needConfirm`: the result waits for ConfirmMove.
  void Move(const MovementUpdateData& data, const Engine::Vec3* move = nullptr, bool needConfirm = false);
  bool PositionWillChange(Engine::Vec3& newPos) const;  // of a waiting move: to another block?
  void ConfirmMove(bool confirmed);
  // At once by velocity × force.
  InstantFlyResult InstantFly(Engine::Vec3 velocity, float force, Engine::Vec3 forward, float maxStepUp,
                              bool stopOnCollide);
  void UpdateInPlace();  // somebody else has put the body where it is now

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
  void SetAgentHeight(float height) { _body.AgentHeight = height; }
  void SetAdditionalCollider(ItemId id) { _body.Collisions.SetAdditionalCollider(id); }

  StateKind State() const { return _body.State; }
  SpeedKind SpeedState() const { return _body.Speed; }
  HandsState HandState() const { return _body.Hands; }
  SurfaceKind SurfaceState() const { return _body.Surface; }
  float FallSpeed() const { return _body.FallSpeed; }  // blocks a second; positive is down
  float GetSpeed() const;                              // sideways, blocks a second, before effects
  Engine::Vec3 PrevVelocity() const { return _body.PrevVelocity; }
  bool IsGrounded() const { return _body.State == StateKind::OnGround || _body.State == StateKind::Climb; }
  bool IsInLiquid() const { return _body.State == StateKind::Swimming; }
  float Radius() const { return _body.Radius; }
  float AgentHeight() const { return _body.AgentHeight; }
  float MainCircleOffset() const { return _mainCircleOffset; }
  Engine::Vec3 ColliderPosition() const;  // centre of the circle that walls meet

  // --- The blocks around it; good until the end of the frame. Empty where nothing is loaded.
  VoxelPtr GroundPtr() const { return _body.Ground.In(*_world, _dimension); }  // carries it
  VoxelPtr FeetPtr() const { return _body.Feet.In(*_world, _dimension); }
  VoxelPtr HeadPtr() const { return _body.Head.In(*_world, _dimension); }
  VoxelPtr LastMainPtr() const { return _body.LastMain.In(*_world, _dimension); }  // below the feet, at the last move
  Dir9 LastDirection() const { return _body.LastDirection; }  // to which sides it reached into other columns

  bool IsHeadInWater() const;
  bool IsHeadInLava() const;
  bool IsHeadInLiquid() const;
  bool SuffocatingInSolid() const;
  bool SuffocatingInLiquid() const;
  static bool SuffocatingBlock(ItemId id) { return id != ItemId::Void && id != ItemId::Piston_Head; }
  bool OnSlime() const;

  // How its last landing went: the height it came from and what it met there, noted in the frame of the landing.
  struct Landing {
    int Count = 0;  // of all landings; tells a new one
    float Height = 0;
    Vector3i Ground;
    bool WasOnSlime = false;
  };
  const Landing& LastLanding() const { return _landing; }

  void ResetParameters() {}

 private:
  IServiceLocator& _container;
  IMovable& _movable;
  IWorld* _world;
  DimensionType _dimension;
  MovementBaseData _baseData;
  BodyState _body;
  float _mainCircleOffset = 0;
  bool _autoJumpEnabled = true;
  Landing _landing;
};

}  // namespace Qel::Quarvo
