// One effect on one creature: of a drunk or thrown potion, a tipped arrow, a meal or a beacon. PotionSet makes them.
// Main thread.
//
// The creature's effect manager owns it, ticks it and drops it when it is Disposed. An instant one acts inside Apply
// and is never kept. What a lasting one adds at its start it takes back at its end, so each has exactly one of both.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "kitlo/enums/ItemTypes.h"

namespace Qel::Quarvo {

class LivingCreature;

class Potion {
 public:
  Potion(KitloCore::PotionType type, int lvl, bool isStatusEffect = false, bool isInstant = false)
      : PotionType(type), Lvl(lvl), IsStatusEffect(isStatusEffect), IsInstant(isInstant) {}
  Potion(const Potion&) = delete;
  virtual ~Potion() = default;

  const KitloCore::PotionType PotionType;
  const int Lvl;
  const bool IsStatusEffect;  // of a beacon; its description has other words
  const bool IsInstant;
  bool IsPersistent = false;               // acts in every tick, and its duration stands still
  int64_t Duration = 0, FullDuration = 0;  // ticks left and in all
  std::shared_ptr<Potion> Interrupted;     // a weaker one of its type that lasts longer, and goes on after it; or null

  bool Disposed() const { return _isDisposed; }
  LivingCreature* Target() const { return _target; }  // null until it is applied

  virtual void Apply(LivingCreature& target);
  void Tick(int64_t tick);
  void DestroyPotion();  // ends it before its time
  void Dispose() { _isDisposed = true; }

  std::string ToString() const;  // "[PotionType: Poison, LvL: 2]"

  static KitloCore::ColorId GetColor(KitloCore::PotionType type);  // White for one without a colour

 protected:
  virtual void TickAction(int64_t /*tick*/) {}
  virtual void Finish() {}

 private:
  LivingCreature* _target = nullptr;
  bool _isDisposed = false;
};

using PotionPtr = std::shared_ptr<Potion>;

// Lasts as long as it is told, and changes nothing: for what a potion leaves behind where it broke.
class PotionLingering final : public Potion {
 public:
  PotionLingering(KitloCore::PotionType type, int lvl) : Potion(type, lvl) {}
};

}  // namespace Qel::Quarvo
