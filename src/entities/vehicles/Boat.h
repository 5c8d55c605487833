// A boat has two seats: who sits in the first one steers. It moves like any body, floats, and slides on ice. Main
// thread.
#pragma once

#include "engine/scene/Ref.h"
#include "entities/DamageableEntity.h"
#include "entities/EntityRef.h"
#include "entities/LivingCreature.h"
#include "entities/vehicles/IVehicle.h"

namespace Qel::Quarvo {

// Seats are references that are asked anew on each call, so Driver() and Passenger() can turn null
// between frames. Check them each time and keep no raw pointer.
class Boat final : public DamageableEntity, public IVehicle {
 public:
  static constexpr float IceSpeed = 40;  // blocks a second

  explicit Boat(IServiceLocator& container) : DamageableEntity(container, EntityId::Boat) {}

  LivingCreature* Driver() const { return _driver.Get(); }  // null: nobody
  LivingCreature* Passenger() const { return _passenger.Get(); }
  bool IsFull() const { return Driver() && Passenger(); }
  bool IsEmpty() const { return !Driver() && !Passenger(); }
  // Set by OnUpdate() from the forward part of the input alone, so a boat that only turns on the
  // spot does not count as moving.
  bool IsMoving = false;
  Engine::Vec2 Stroke() const { return _stroke; }  // how it was steered in the last frame

  // --- IVehicle
  bool IsCrashed() const override { return IsDead(); }
  void Move(Engine::Vec2 input) override;
  void SetLook(float yaw) override { DamageableEntity::SetLook(yaw); }
  // Sets a flag that OnUpdate() turns into rowing ahead each frame, until release or a change of
  // seats.
  void Jump() override { _forwardPressed = true; }
  void JumpRelease() override { _forwardPressed = false; }
  // A boat has no climb or flight of its own, so both calls do nothing.
  void MoveVertical(float) override {}
  void EnableFly(bool) override {}
  void AddCreature(LivingCreature& creature) override;
  void RemoveCreature(LivingCreature& creature) override;
  bool IsDriver(const LivingCreature& rider) const override { return Driver() == &rider; }
  // True for a player in either seat, not only at the oars.
  bool HasPlayerDriver() const override;
  Quarvo::Entity& Entity() override { return *this; }

  // --- Entity
  Engine::Bounds BoundBox() const override { return Engine::Bounds::Around({0, -0.15f, 0}, {0.9f, 0.5f, 1.9f}); }
  std::optional<float> MeetLook(const Engine::Ray& ray) const override;
  // Also the damage that a player's blow does in creative.
  float MaxHealth() const override { return 4; }
  void Init(Quarvo::Chunk* chunk, const EntityData& data, bool loaded, bool manualContinuation) override;
  void OnUpdate() override;
  void OnPutToPool() override;
  void OnViewTransformUpdated() override;
  void InitView() override;
  void SetMeshRendererVisibility(bool value, EntityGo* view, bool first) override;
  using DamageableEntity::GetEntityData;
  void GetEntityData(EntityData& record) const override;
  void Moved(Engine::Vec3 position, bool isNewVoxelPosition) override;
  // Moved() steps on plates too; this covers a change of ground contact.
  void GroundedChanged() override { StepOnPlates(); }
  void OnEntityPositionUpdated(Vector3i, LivingCreature&) override {}
  void KnockByBobber(Engine::Vec3 pos) override;
  // Returns false on every path, even when the hit destroyed the boat.
  bool ProduceImpact(float value, Engine::Vec3 direction, const std::shared_ptr<Item>& item, DamageType type,
                     Quarvo::Entity* who) override;

 protected:
  void CheckHazards() override { CheckHazardsOfThings(); }
  UIElement GetUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;
  void DoUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;

 private:
  int64_t Now() const;
  void Seat(EntityRef<LivingCreature>& seat, LivingCreature& creature);
  void TakeAboardOrLand();
  void DestroyLilyPad();
  void OnDead(DamageType type);
  void UpdateActionButton() const;
  void TurnPaddles();

  // Boarding fills _driver first, and a leaving driver is replaced by the passenger.
  EntityRef<LivingCreature> _driver, _passenger;
  // Taken anew by InitView(); empty without a view, so test them before use.
  Engine::ObjectRef _leftPaddle, _rightPaddle, _hold;  // of the view
  Engine::Vec2 _stroke{0}, _steered{0};                // of the last frame; of this one
  float _shownYaw = 0;                                 // degrees; of the view in the last frame
  // Cleared whenever somebody boards or leaves.
  bool _forwardPressed = false;
  // The first is the tick from which boarding is allowed again, the second the tick of the last
  // hit that counted.
  int64_t _addPassengerCooldown = 0, _lastDamageTick = 0;  // ticks
};

}  // namespace Qel::Quarvo
