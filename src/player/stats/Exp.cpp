/*
 * Turns total experience into levels and back, and announces changes. Only the total is stored;
 * Exp works out level and progress from it through the calculator on each call. ReactExp holds the
 * current value and raises its events when that changes.
 */
#include "player/stats/Exp.h"

#include <algorithm>
#include <cmath>

#include <utility>

#include "engine/base/Vec.h"

namespace Qel::Quarvo {

Exp::Exp(int total) : _totalExp(std::clamp(total, 0, MaxTotalExperience)) {}

int Exp::Level() const { return ExperienceCalculator::ExpToLevel(_totalExp); }

float Exp::LevelExperience() const { return float(_totalExp - ExperienceCalculator::LevelToExp(Level())); }

float Exp::ExpToLvlUp() const { return float(ExperienceCalculator::XpToNextLevelFromLevel(Level())); }

int Exp::ClampLong(int64_t value, int min, int max) { return int(std::clamp<int64_t>(value, min, max)); }

// The curve has three pieces. Above level 1367 single precision no longer tells neighbouring totals apart, so there the
// two functions may differ by a level; saved games rely on exactly these results.
int ExperienceCalculator::LevelToExp(int level) {
  const auto l = float(level);
  if (level <= 16) return level * (level + 6);
  if (level <= 31) return Engine::RoundToInt(2.5f * l * l - 40.5f * l + 360);
  return Engine::RoundToInt(4.5f * l * l - 162.5f * l + 2220);
}

int ExperienceCalculator::ExpToLevel(int exp) {
  // Inverts level * (level + 6). The upper clamp matters: 391 gives sqrt(400) - 3 = 17, yet level
  // 17 only begins at 394.
  if (exp < TotalExp17) return std::clamp(Engine::FloorToInt(std::sqrt(float(exp + 9)) - 3), 0, 16);
  if (exp < TotalExp32)
    return std::clamp(Engine::FloorToInt((std::sqrt(float(exp * 10) - 1959.75f) + 40.5f) / 5), 17, 31);
  // The product needs 64 bits, because totals near the maximum times 18 do not fit an int.
  return Engine::FloorToInt((std::sqrt(float(int64_t(exp) * 18) - 13553.75f) + 162.5f) / 9);
}

int ExperienceCalculator::XpToNextLevelFromLevel(int level) {
  // The limits are one lower than in LevelToExp, as a step belongs to the level where it starts:
  // 16 to 17 costs 5 * 16 - 38 = 42, which is 394 - 352.
  if (level < 16) return 2 * level + 7;
  if (level < 31) return 5 * level - 38;
  return 9 * level - 158;
}

int ExperienceCalculator::XpToNextLevelFromExp(int exp) { return LevelToExp(ExpToLevel(exp) + 1) - exp; }

// Gives the experience gathered since the level began: 400 is level 17, so 400 - 394 = 6.
int ExperienceCalculator::RequiredLevelToLevelUp(int exp) { return exp - LevelToExp(ExpToLevel(exp)); }

void ReactExp::SetValue(Exp value) {
  const Exp old = std::exchange(_value, value);
  // Both events remember the value even if it is unchanged, so that listeners added later are
  // called at once.
  OnChange.Remember(value);
  OnChangeLevel.Remember(value.Level());
  if (value == old) return;
  OnChange.Raise();
  if (value.Level() != old.Level()) OnChangeLevel.Raise();
}

void ReactExp::Dispose() {
  OnChange.Clear();
  OnChangeLevel.Clear();
}

}  // namespace Qel::Quarvo
