// The bars of the player's health, hunger, armour, air and experience. They follow his values also while another screen
// covers them. A component of the HUD. Main thread.
#pragma once

#include <string>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "engine/anim/Tween.h"
#include "engine/base/Event.h"
#include "engine/scene/SceneObject.h"
#include "ui/framework/PlayTests.h"

namespace Qel::Engine {
class Image;
class Label;
}  // namespace Qel::Engine

namespace Qel::Quarvo {

class Exp;
class IPlayerStats;

class StatsPanel final : public Engine::Component, public IPlayTestPlayerStatsPanel {
 public:
  static constexpr float LIMIT_VALUE = 4;  // at or below it a value is low

  void Open(IPlayerStats* playerStats);  // null: nothing happens
  void Forget();                         // called when the player leaves

  // For scripted play.
  std::string ExperienceString() const override;
  float ExperienceFillAmount() const override { return FillOf(_experience); }
  float HealthFillAmount() const override { return FillOf(_health.Bar); }
  float HungerFillAmount() const override { return FillOf(_hunger.Bar); }
  float ArmorFillAmount() const override { return FillOf(_armour); }
  float OxygenFillAmount() const override { return FillOf(_oxygen.Bar); }

 protected:
  void OnCreate() override;
  void OnDestroy() override { Forget(); }

 private:
  using Fill = Engine::Ref<Engine::Image>;
  // A value with its bar, which blinks while the value is low and shakes when it drops.
  struct Value {
    Engine::ObjectRef Container;
    Fill Bar;
    float Current = 0, Max = 0;  // last shown
    Engine::Tween Blinking;
    bool IsLow = false;
  };

  static float FillOf(const Fill& bar);
  void Show(Value& value, float current, float max);
  void Blink(Value& value, bool on);
  void Shake(Value& value);

  void OnHealthChanged(float current, int max);
  void OnHungerChanged(int current, int max) { Show(_hunger, float(current), float(max)); }
  void OnArmorChanged(int current, int max);
  void OnOxygenChanged(int current, int max);
  void OnExperienceChanged(Exp exp);
  void OnLevelChanged(int level);
  void OnRestore();

  IPlayerStats* _playerStats = nullptr;
  Value _health, _hunger, _oxygen;
  Engine::ObjectRef _armourContainer;
  Fill _armour, _experience;
  Engine::Ref<Engine::Label> _level;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
