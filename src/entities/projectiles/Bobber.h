// The float at the end of a fishing line: settles on water, on the ground or on whom it has hooked, and shows when a
// fish bites. Who cast it keeps it and disposes of it; it is never picked up, dropped or saved. Main thread.
#pragma once

#include "core/signals/Subscriptions.h"
#include "engine/frame/RoutineRunner.h"
#include "engine/scene/Ref.h"
#include "entities/projectiles/BaseProjectile.h"
#include "items/ItemProperties.h"

namespace Qel::Quarvo {

class Bobber final : public BaseProjectile {
 public:
  static inline std::vector<const Bobber*> All;  // all bobbers that are out

  Bobber(IServiceLocator& container, DimensionType dimension, Engine::Vec3 position, const Item& item, int16_t age);
  ~Bobber() override;

  bool CanCatch = false;  // a fish is on the hook now
  bool IsRaining = false;
  bool IsInWater = false;
  std::optional<EnchantElement> Lure;  // the enchantment of the rod
  Engine::Event<> FallInLava, EntityDisposed;

  int GetDurabilityPenalty() const;                      // of the rod that reels it in; 0 or less
  void OnReturn(Engine::Vec3 playerPos, bool catching);  // it is reeled in: whom it has hooked comes along
  void StartFishBiteAnimation();
  Engine::Vec3 ViewPosition() const;  // where the line ends

  void Dispose() override;
  bool CheckIfCanPickup(IClientPlayerController&, Engine::Vec3) override { return false; }

 protected:
  Engine::Vec3 MeshScale() const override { return Engine::Vec3(1); }
  PositionKind GetPossitionToUse(Engine::Vec3) override { return PositionKind::Constrained; }
  void OnFlyFinished(bool reachDestination, Entity* entity, Vector3i blockWorldPos) override;

 private:
  enum class BobberLocation { None, WaterEmpty, WaterLoot, Ground, Entity };

  void Hook(Entity& entity);
  void OnFrame();
  void Fall(Vector3i from);  // straight down, onto whatever carries it; its flight ends there
  Engine::Vec3 RestingPlace() const;
  void SetupBobber(Engine::Vec3 position, bool water);
  void OnBlockChanged(const BlockChangedData& changes);
  void Run(Engine::Routine animation);  // instead of the one before
  Engine::Routine Settle(Engine::Vec3 target);
  Engine::Routine Fish(bool bitesNow);
  Engine::Routine WaitForFish();
  Engine::Routine Bite();
  Engine::Routine MoveBobber(float seconds, Engine::Vec3 target);
  bool IsHiddenFromSun() const;

  Engine::Vec3 _topPos{0};  // where it rests
  Vector3i _carrier;        // the block that it rests on
  BobberLocation _bobberLocation = BobberLocation::None;
  EntityRef<> _entity;
  Engine::ObjectRef _place;  // scene object at the bobber's place
  Engine::RunRef _animation;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
