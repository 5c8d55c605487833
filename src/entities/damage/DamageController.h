// Turns the hazards that a body is in (fire, lava, a block around its head, cactus, magma, campfire, a fall) into hits,
// each in its own time. The body says when one begins or ends. Main thread.
#pragma once

#include <cstdint>

#include "kitlo/enums/DamageType.h"
#include "kitlo/enums/WorldTypes.h"

namespace Qel::Quarvo {

class DamageableEntity;
class IServiceLocator;
enum class FireState : uint8_t;
enum class InLiquidState : uint8_t;

class DamageController {
 public:
  static constexpr int BURNING_TICK = 10, AFTERBURNING_TICK = 20, LAVA_TICK = 10, SUFFOCATION_TICK = 10,
                       PRICKING_TICK = 12;

  DamageController(DamageableEntity& entity, IServiceLocator& container);

  void InitParameters();  // by the difficulty as it is now
  void OnDifficultyChanged(KitloCore::LevelDifficulty difficulty);
  void OnDayHasStarted() {}
  void OnNightHasStarted() {}
  void Dispose() { _isDisposed = true; }
  void OnTick(int64_t tick);
  void SetFire(int duration);  // ticks; -2 ends it
  bool IsSetOnFire() const { return _fireEffectTick > Now(); }
  void ResetParameters();
  void ResetDamageFromFalling();  // the fall under way hurts nobody

  void OnFireStateChanged(FireState state);
  void OnInLavaStateChanged(InLiquidState state);
  void OnInWaterStateChanged(InLiquidState state);
  void OnSuffocatingStateChanged(bool value);
  void OnNearCactusStateChanged(bool value);
  void OnOnMagmaBlockStateChanged(bool value);
  void OnCampfireBlockStateChanged(bool value);
  void OnSlimeBLockStateChanged(bool value) { _isSlime = value; }
  void InCobwebStateChanged(bool value) { _isInCobweb = value; }

  void ProduceImpact(KitloCore::DamageType type);
  void ProduceFallingImpact(float damage);
  float CalculateDamage(KitloCore::DamageType type) const;

 private:
  void CheckFall();
  void UpdatePricking();
  int64_t Now() const;

  DamageableEntity& _entity;
  IServiceLocator& _container;
  const bool _isPlayer;
  bool _isDisposed = false;
  int _fireDamageAmount = 1, _afterFireDamageAmount = 1;  // of the player
  FireState _fireState;
  int64_t _fireEffectTick = 0;  // the tick until which it burns on, whatever its state
  bool _isInWater = false, _isInLava = false, _isSuffocating = false, _isCactus = false, _isMagma = false;
  bool _isSlime = false, _isOnCampfire = false, _isInCobweb = false, _isFallHarmless = false;
  // The ticks from which the time in each hazard is counted; 0: it is in none.
  int64_t _startBurningTime = 0, _startLavaTime = 0, _startSuffocationTime = 0, _startPrickingTime = 0,
          _startCampfireTime = 0;
};

}  // namespace Qel::Quarvo
