// Experience: one number, from which level and progress follow. Main thread.
#pragma once

#include <cstdint>

#include "core/signals/Subscriptions.h"
#include "engine/base/Event.h"

namespace Qel::Quarvo {

class Exp {  // a plain value
 public:
  static constexpr int MaxTotalExperience = 2147408000, MaxLevel = 21863;

  Exp() = default;
  explicit Exp(int total);  // clamped to the valid range

  int TotalExperience() const { return _totalExp; }
  int Level() const;
  float LevelExperience() const;  // experience since the current level began
  float ExpToLvlUp() const;       // experience from this level to the next
  static int ClampLong(int64_t value, int min, int max);
  bool operator==(const Exp&) const = default;

 private:
  int _totalExp = 0;
};

namespace ExperienceCalculator {
inline constexpr int TotalExp17 = 394, TotalExp32 = 1628;  // total experience at which levels 17 and 32 begin

int LevelToExp(int level);  // total experience at which the level begins
int ExpToLevel(int exp);
int XpToNextLevelFromLevel(int currentLevel);
int XpToNextLevelFromExp(int exp);  // experience that is missing
int RequiredLevelToLevelUp(int exp);
}  // namespace ExperienceCalculator

// An event that remembers its last value: new listeners are called with it at once.
template <class T>
class RememberingEvent {
 public:
  void Add(Engine::Delegate<T> handler) {
    _event.Add(handler);
    if (_hasValue) handler(_value);
  }
  void Remove(Engine::Delegate<T> handler) { _event.Remove(handler); }
  void Remember(T value) { _value = value, _hasValue = true; }
  void Raise() { _event.Raise(_value); }
  void Clear() { _event.Clear(), _hasValue = false; }
  std::weak_ptr<const void> Life() const { return _life.Ref(); }

 private:
  Engine::Event<T> _event;
  T _value{};
  bool _hasValue = false;
  Core::ListLife _life;
};

class ReactExp {
 public:
  const Exp& Value() const { return _value; }
  void SetValue(Exp value);
  RememberingEvent<Exp> OnChange;
  RememberingEvent<int> OnChangeLevel;
  void Dispose();

 private:
  Exp _value;
};

}  // namespace Qel::Quarvo
