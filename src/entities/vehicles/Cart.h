// A cart rolls along rails, carries one rider, and stops, falls and bounces where there are none. Main thread.
//
// Its numbers are those of steps of 1/30 s, which all carts take together, whatever the frame rate. It keeps its own
// place, in blocks that are centred on whole numbers; the entity's position and its view follow.
#pragma once

#include "engine/base/Vec.h"
#include "entities/DamageableEntity.h"
#include "entities/EntityRef.h"
#include "entities/LivingCreature.h"
#include "entities/vehicles/IVehicle.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

struct RedstoneActivationData;

enum class RailType { None, Rail, UnPowered, Powered, InActivated, Activated, Detector };

class Cart : public DamageableEntity, public IVehicle, public IPushable {
 public:
  static constexpr float MaxMovementPerFrame = 0.95f, RailSpeed = 2.5f, RailPowSpeedLow = 1, RailPowSpeedHi = 8,
                         RailMaxSpeed = 10;
  static constexpr int PowerThreshold = 6;

  explicit Cart(IServiceLocator& container, EntityId id = EntityId::Cart) : DamageableEntity(container, id) {}

  Engine::Vec3 CartPosition() const { return _cartPosition; }
  Engine::Vec3 Speed() const { return _speed; }  // blocks a second
  bool IsAboveRail() const { return _isAboveRail; }
  bool IsRailActivated() const { return _railType == RailType::Activated; }
  float GetSpeed() const;                   // at which a rider rolls on the rail below
  void SetPosition(Engine::Vec3 position);  // as far as blocks and other carts allow

  // --- IVehicle
  bool IsCrashed() const override { return IsDead(); }
  void Move(Engine::Vec2 input) override {
    _requestedInput = input;
    _isInputFresh = true;
  }
  void SetLook(float) override {}  // the rail says where it looks
  void Jump() override { _isForwardPressed = true; }
  void JumpRelease() override { _isForwardPressed = false; }
  void MoveVertical(float) override {}
  void EnableFly(bool) override {}
  void AddCreature(LivingCreature& passenger) override;
  void RemoveCreature(LivingCreature& passenger) override;
  bool IsDriver(const LivingCreature& rider) const override { return rider.Id() == EntityId::Player; }
  bool HasPlayerDriver() const override;
  Quarvo::Entity& Entity() override { return *this; }
  void Push(float value, Engine::Vec3 direction) override { SetPosition(_cartPosition + direction * value); }

  // --- Entity
  Engine::Bounds BoundBox() const override { return Engine::Bounds::Around({0, 0, 0}, {1, 0.95f, 1}); }
  bool IsAlwaysVisible() const override { return true; }  // it rolls on, whoever looks
  float MaxHealth() const override { return 6; }
  void Init(Quarvo::Chunk* chunk, const EntityData& data, bool loaded, bool manualContinuation) override;
  void OnUpdate() override;
  void OnTick(int64_t tick) override;
  void OnPutToPool() override;
  void OnViewTransformUpdated() override;
  using DamageableEntity::GetEntityData;
  void GetEntityData(EntityData& record) const override;
  void Moved(Engine::Vec3 position, bool isNewVoxelPosition) override;
  void GroundedChanged() override {}
  void OnEntityPositionUpdated(Vector3i, LivingCreature&) override {}
  void KnockByBobber(Engine::Vec3 pos) override;
  bool ProduceImpact(float value, Engine::Vec3 direction, const std::shared_ptr<Item>& item, DamageType type,
                     Quarvo::Entity* who) override {
    ProduceImpactInternal(value, direction, item, type, who);
    return false;
  }

 protected:
  virtual void ProduceImpactInternal(float value, Engine::Vec3 direction, const std::shared_ptr<Item>& item,
                                     DamageType type, Quarvo::Entity* who);
  virtual void OnDead(DamageType type);
  virtual void DoDeathDrop(bool isBurning);
  virtual RedstoneActivationData GetActivationData(bool isOn) const;
  virtual void OnStepped() {}  // after each step
  virtual bool TakesRiders() const { return true; }
  virtual void Withdraw();  // the cart goes: releases the detector rail below it
  void CheckHazards() override { CheckHazardsOfThings(); }
  UIElement GetUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;
  void DoUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;

  void AddImpulse(Engine::Vec3 impulse);
  void ActivateDetector(bool isOn);

  bool EnableUpdate = false;
  bool IsAboveDetector = false, IsAboveCollider = false, WasAboveCollider = false;
  Vector3i CartVoxelPosition, PrevCartVoxelPosition;
  Engine::Vec3 PrevSpeed{0};
  float FallingDistance = 0;  // while it falls, the height from which; then how far it fell
  float _brunt = 0;           // the hardest sudden change of speed on the ground since the last tick; its speed then

 private:
  static void StepAll(const std::vector<Cart*>& carts);
  bool IsLandAround() const;
  void ApplyCartMovement();
  void UpdateSurrounding();
  void ApplyLiquid();
  void UpdateIsLookForward();
  void UpdateSpeedAndRotation();
  void SetRotationAlong(Engine::Vec3 direction);
  void ApplyElasticImpact(Cart& other, Engine::Vec3 delta);
  void FinishFalling();
  template <class F>
  void ForEachNear(Engine::Vec3 place, float reach, F&& call) const;
  void TakeAboard();
  void SeatAgain();
  bool BumpIntoOthers(Engine::Vec3 position);
  void ShowAt(Engine::Vec3 position);
  bool IsHorizontalDirection() const;
  bool HasInput() const { return _input != Engine::Vec2(0); }
  Vector3i GetNearestRailPosition() const;
  RailType GetRailType() const;
  float GetSpeedRailMultiplier() const;
  BlockData BlockAt(Vector3i pos) const;
  LivingCreature* Driver() const { return _driver.Get(); }

  EntityRef<LivingCreature> _driver;
  Engine::Vec3 _cartPosition{0}, _moveDirection{0}, _speed{0};
  Vector3i _railStep, _prevRailStep;           // to the next rail; zero off the rails
  Engine::Vec2 _requestedInput{0}, _input{0};  // of this frame; of this step
  bool _isInputFresh = false;
  float _baseSpeed = RailSpeed;
  float _yaw = 0;  // degrees; not rounded, since it selects the direction on the rail
  RailType _railType = RailType::None;
  BlockData _currentBlock, _downBlock;
  Vector3i _lastDetectorPosition;
  bool _isAboveRail = false, _isInLiquid = false, _isPassable = false, _isForwardPressed = false, _isLookForward = true;
  int64_t _addPassengerCooldown = 0;  // tick until which nobody boards
  bool _isNew = false;                // it has not been updated yet
  bool _isPlayerOff = false;          // it still rolls on after the player has left, and takes no creature in his place
  int _shakingCounter = 0;
};

}  // namespace Qel::Quarvo
