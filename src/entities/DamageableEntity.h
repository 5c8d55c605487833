// An entity with health, that its surroundings and others can hurt: creatures, the player's body, vehicles. Looks at
// the blocks around it in every tick and tells its damage controller what has changed. Main thread.
//
// A hit can kill, and so end effects, actions and whole lists in the middle of the call that dealt it.
#pragma once

#include <map>

#include "entities/Entity.h"
#include "kitlo/enums/EnchantmentType.h"

namespace Qel::KitloCore {
struct NetHitData;
}

namespace Qel::Quarvo {

class DamageController;
class IEffectManager;
class IVehicle;
struct PortalResult;
struct Surroundings;

enum class FireState : uint8_t {
  Burning = 0,       // stands in fire, or in the sun
  Afterburning = 1,  // burns on for a while after it has left the fire or the sun
  None = 2
};
enum class InLiquidState : uint8_t { None = 0, Low = 1, High = 2, Full = 3 };  // in the liquid: feet, head, both

class DamageableEntity : public Entity {
 public:
  static constexpr int INSTANT_LAVA_BURNING_TICKS = 300, AFTERBURNING_TICKS = 160, SuffocationInLiquidDelay = 100;

  DamageableEntity(IServiceLocator& container, EntityId id);
  ~DamageableEntity() override;

  Engine::Event<const KitloCore::NetHitData&> Hited;
  Engine::Event<const PortalResult&> NetherPortalEntered;
  Engine::Event<float, DamageableEntity&> HealthChanged;

  IEffectManager* Effects() const { return _effects.get(); }  // null for kinds without any
  Quarvo::DamageController& DamageController() const { return *_damageController; }
  std::map<KitloCore::EnchantmentType, int> IndependetEnchantmentsAplied;  // those that no worn item gives

  virtual float MaxHealth() const = 0;
  virtual float CurHealth() const { return _curHealth; }
  virtual void SetCurHealth(float value);  // at most MaxHealth(); may lie below 0
  bool IsDead() const { return CurHealth() <= 0; }
  virtual bool IsSaved() const { return !IsDead(); }

  // --- Riding
  virtual IVehicle* Vehicle() const;  // null: on foot
  virtual void SetVehicle(IVehicle* vehicle);
  virtual bool HasPlayerDriver() const { return false; }

  // --- Fire; all times in ticks
  void SetFire(int duration);
  void StopBurning(bool removeEffect);
  int GetFireDuration() const;  // until the fire goes out by itself; 0 if it will not

  FireState InFire() const { return _inFire; }
  InLiquidState LavaState() const { return _lavaState; }
  InLiquidState WaterState() const { return _inWater; }
  bool InLava() const { return _lavaState != InLiquidState::None; }
  bool InWater() const { return _inWater != InLiquidState::None; }
  bool IsSuffocating() const { return _isSuffocating; }
  bool IsInDanger() const override { return _isSuffocating || InWater() || InLava() || _inFire != FireState::None; }
  bool IsOnMagmaBlock() const { return _isOnMagmaBlock; }
  bool IsOnSlimeBlock() const { return _isOnSlimeBlock; }
  bool IsOnCampfireBlock() const { return _isOnCampfireBlock; }
  bool IsNearCactus() const { return _nearCactus; }
  bool IsInCobweb() const { return _isInCobweb; }
  void SetInFire(FireState state);  // the setters tell the damage controller, when something changes
  void SetLavaState(InLiquidState state);
  void SetWaterState(InLiquidState state);
  void SetIsSuffocating(bool value);
  void SetIsOnMagmaBlock(bool value);
  void SetIsOnSlimeBlock(bool value);
  void SetIsOnCampfireBlock(bool value);
  void SetIsNearCactus(bool value);
  void SetIsInCobweb(bool value);

  void RaiseHited(const KitloCore::NetHitData& hit) { Hited.Raise(hit); }
  virtual void KnockByBobber(Engine::Vec3 pos);  // pulled by a fishing line
  virtual void ProgressStepCycle();              // sounds of steps

  void OnDayHasStarted();
  void OnNightHasStarted();
  void OnDifficultyChanged(int difficulty);

  using Entity::GetEntityData;
  void GetEntityData(EntityData& record) const override;
  void OnTick(int64_t tick) override;
  void ResetParameters() override;
  void OnEjectedGame() override;
  void SetMeshRendererVisibility(bool value, EntityGo* view, bool first) override;

 protected:
  virtual void CheckHazards();
  void CheckHazardsOfThings();  // of vehicles and stands, which neither choke nor use portals
  virtual void CheckAnimation() {}
  virtual void RaiseOnMagmaBlockStateChangedEvent(bool state);
  virtual void RaiseInWaterStateChanged(InLiquidState state);
  virtual void RaiseFireStateChangedEvent(FireState state);
  virtual void RaiseInLavaStateChanged(InLiquidState state);
  virtual void RaiseNearCactusStateChangedEvent(bool state);
  virtual void RaiseSuffocatingStateChangedEvent(bool state);
  virtual void RaiseOnSlimeBLockStateChangedEvent(bool state);
  virtual void RaiseOnCampfireBlockStateChangedEvent(bool state);
  virtual void RaiseInCobwebStateChangedEvent(bool state);

  float _curHealth = 0;
  std::unique_ptr<IEffectManager> _effects;
  std::unique_ptr<Quarvo::DamageController> _damageController;

 private:
  void CheckLavaAndWater(const Surroundings& around);
  void CheckSuffocation(const Surroundings& around);
  void CheckFire(const Surroundings& around);
  void CheckAfterBurning();
  void CheckContacts(const Surroundings& around);
  void CheckPortals(const VoxelPtr& feet);
  bool IsTouchingMagma(const Surroundings& around) const;
  bool IsInSun() const;
  bool HasFireResistance() const;
  int64_t Now() const;  // ticks

  bool _isSuffocating = false, _isOnMagmaBlock = false, _isOnSlimeBlock = false, _isOnCampfireBlock = false;
  bool _nearCactus = false, _isInCobweb = false, _isInPortal = false;
  FireState _inFire = FireState::None;
  InLiquidState _lavaState = InLiquidState::None, _inWater = InLiquidState::None;
  int64_t _startBurningTick = 0;  // of a burn that ends by itself; 0: none
  int _burningTicks = 0;
  int _startSuffocatingInLiquidTick = 0;  // ticks in a row with the head in a liquid
  double _stepSoundLastTime = 0;          // s
};

}  // namespace Qel::Quarvo
