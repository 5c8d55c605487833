/*
 * Keeps the life of one effect: Apply remembers the target, Tick counts the time down, and
 * DestroyPotion runs Finish and marks the end. Subclasses put their work into Apply, TickAction
 * and Finish.
 */
#include "mechanics/potions/Potion.h"

namespace Qel::Quarvo {

using KitloCore::ColorId;

void Potion::Apply(LivingCreature& target) {
  _target = &target;
  if (IsInstant) DestroyPotion();
}

void Potion::Tick(int64_t tick) {
  if (_isDisposed) return;
  // A persistent effect returns before the countdown, so time does not end it.
  if (IsPersistent) return TickAction(tick);
  if (Duration <= 0) return;
  // Acts before counting, so an effect with 1 tick left still acts once and then ends.
  TickAction(tick);
  if (--Duration == 0) DestroyPotion();
}

void Potion::DestroyPotion() {
  // Finish comes before the flag; Dispose sets only the flag and takes nothing back.
  Finish();
  _isDisposed = true;
}

std::string Potion::ToString() const {
  return "[PotionType: " + KitloCore::ToString(PotionType) + ", LvL: " + std::to_string(Lvl) + "]";
}

ColorId Potion::GetColor(KitloCore::PotionType type) {
  using enum KitloCore::PotionType;
  switch (type) {
    case Akward:
    case Thick:
    case Mundane:
    case NightVision:
    case Slowness:
    case WaterBreathing:
      return ColorId::Blue;
    case Uncraftable:
    case FireResistance:
      return ColorId::Yellow;
    case Regeneration:
      return ColorId::Pink;
    case Swiftness:
      return ColorId::LightBlue;
    case Poison:
      return ColorId::Lime;
    case Healing:
      return ColorId::Red;
    case Weakness:
    case Invisibility:
      return ColorId::Gray;
    case Strength:
      return ColorId::Brown;
    case Leaping:
    case Experience:
      return ColorId::Green;
    case Harming:
      return ColorId::Black;
    default:
      return ColorId::White;
  }
}

}  // namespace Qel::Quarvo
