// A creature that carries one rider: for him it is a vehicle. Main thread.
//
// He sits where its saddle is, follows every move of its picture, and gets off when it dies or goes.
#pragma once

#include "entities/ai/CreatureBrains.h"
#include "entities/vehicles/IVehicle.h"

namespace Qel::Quarvo {

class Mount : public CreatureBrains, public IVehicle {
 public:
  using CreatureBrains::CreatureBrains;

  LivingCreature* Rider() const { return _rider.Get(); }  // null: nobody
  void SetRider(LivingCreature& rider);                   // in place of who sits there
  void ResetRider();

  // --- IVehicle
  bool IsCrashed() const override { return IsDead(); }
  using CreatureBrains::Move;
  void Move(Engine::Vec2) override {}
  void SetLook(float yaw) override;
  void Jump() override {}
  void JumpRelease() override {}
  void MoveVertical(float direction) override;
  void EnableFly(bool) override {}
  void AddCreature(LivingCreature& passenger) override;
  void RemoveCreature(LivingCreature& passenger) override;
  bool HasPlayerDriver() const override;
  Quarvo::Entity& Entity() override;

  void Init(Chunk* chunk, const EntityData& data, bool loaded) override;
  void OnDead() override;
  void OnPutToPool() override;
  void OnViewTransformUpdated() override;
  void Moved(Engine::Vec3 position, bool isNewVoxelPosition) override;
  void RaiseInWaterStateChanged(InLiquidState state) override;
  void RaiseSuffocatingStateChanged(bool state) override;

 protected:
  virtual float SadledAgentHeight() const { return 2.79f; }  // height of the mount with its rider, blocks
  virtual void OnMounted() {}
  virtual void OnDismounted() {}  // before it makes new plans
  bool IsHeadInLiquid() const;

 private:
  void Unseat();
  Engine::Vec3 SaddlePlace() const;

  EntityRef<LivingCreature> _rider;
};

}  // namespace Qel::Quarvo
