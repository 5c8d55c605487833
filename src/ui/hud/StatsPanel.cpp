/*
 * Draws a player's health, hunger, oxygen, armour and experience as bars and his level as text.
 * Open shows the current values once and then subscribes to the player's events, whose handlers
 * redraw the parts concerned. Health, hunger and oxygen pass through Show, which sets the fill and
 * chooses between a lasting blink and a short shake. The player is held by a bare pointer, so
 * Forget has to run before he goes.
 */
#include "ui/hud/StatsPanel.h"

#include <algorithm>

#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "engine/ui/Ui.h"
#include "player/stats/IPlayerStats.h"

namespace Qel::Quarvo {

namespace {

constexpr int FULL = 20;
constexpr float BLINK = 0.4f, SHAKE = 0.3f;  // s

}  // namespace

void StatsPanel::OnCreate() {
  const Engine::ObjectRef self(&Object());
  for (const auto& [name, value] : {std::pair("Health", &_health), {"Hunger", &_hunger}, {"Oxygen", &_oxygen}}) {
    Engine::Bind(self, name, value->Container);
    Engine::Bind(self, std::string(name) + "/Fill", value->Bar);
  }
  Engine::Bind(self, "Armour", _armourContainer);
  Engine::Bind(self, "Armour/Fill", _armour);
  Engine::Bind(self, "Experience/Fill", _experience);
  Engine::Bind(self, "Level", _level);
}

// --- The player whose values are shown

void StatsPanel::Open(IPlayerStats* playerStats) {
  if (!playerStats) return;
  Object().SetActive(true);
  // The same player again only makes the panel visible; a second set of subscriptions would run
  // each handler twice.
  if (playerStats == _playerStats) return;
  Forget();
  // Set before the first drawing, because Show reads his health from it to decide on the warning.
  _playerStats = playerStats;
  OnHungerChanged(playerStats->Hunger(), FULL);
  OnHealthChanged(playerStats->Health(), FULL);
  OnArmorChanged(playerStats->Armor(), FULL);
  OnOxygenChanged(playerStats->Oxygen(), FULL);
  OnLevelChanged(playerStats->Level());
  _experience->SetFillAmount(playerStats->LevelExperience() / std::max(playerStats->ExpToLvlUp(), 1.0f));

  _subscriptions.Add<&StatsPanel::OnHealthChanged>(playerStats->OnHealthChange, this);
  _subscriptions.Add<&StatsPanel::OnHungerChanged>(playerStats->OnHungerChange, this);
  _subscriptions.Add<&StatsPanel::OnArmorChanged>(playerStats->OnArmorChange, this);
  _subscriptions.Add<&StatsPanel::OnOxygenChanged>(playerStats->OnOxygenChange, this);
  _subscriptions.Add<&StatsPanel::OnExperienceChanged>(playerStats->OnExperienceChange, this);
  _subscriptions.Add<&StatsPanel::OnLevelChanged>(playerStats->OnLevelChange, this);
  _subscriptions.Add<&StatsPanel::OnRestore>(playerStats->OnRestore, this);
}

void StatsPanel::Forget() {
  _playerStats = nullptr;
  _subscriptions.Clear();
}

// --- Changes of the values

void StatsPanel::Show(Value& value, float current, float max) {
  value.Bar->SetFillAmount(max > 0 ? current / max : 0);
  const bool hasDropped = current != value.Current && value.Current != value.Max;
  // With LIMIT_VALUE 4 a health of 4 blinks and 5 does not. A low value blinks instead of shaking.
  const bool isLow = current <= LIMIT_VALUE && _playerStats && _playerStats->Health() > 0;  // no warning for the dead
  Blink(value, isLow);
  if (hasDropped && !isLow) Shake(value);
  value.Current = current;
  value.Max = max;
}

void StatsPanel::Blink(Value& value, bool on) {
  // Show calls this at each redraw, so an unchanged state returns early and a running blink keeps
  // its rhythm.
  if (std::exchange(value.IsLow, on) == on) return;
  value.Blinking.Kill();
  // A killed blink can leave the bar half faded.
  value.Bar->SetAlpha(1);
  const Engine::ObjectRef bar(&value.Bar->Object());
  if (on) value.Blinking = Engine::AlphaTo(bar, 0.3f, BLINK).SetLoops(-1, Engine::LoopMode::Yoyo);
}

void StatsPanel::Shake(Value& value) {
  value.Container->Pose.SetLocalEuler(Engine::Vec3(0));
  Engine::PunchRotation(value.Container, {0, 0, 3}, SHAKE, 4);
}

void StatsPanel::OnHealthChanged(float current, int max) {
  Show(_health, current, float(max));
  // Oxygen and hunger are judged anew when they are redrawn themselves, so at death their blinking
  // is ended here.
  if (current <= 0)
    for (Value* value : {&_oxygen, &_hunger}) Blink(*value, false);
}

void StatsPanel::OnArmorChanged(int current, int max) {
  _armourContainer->SetActive(current != 0);
  _armour->SetFillAmount(max > 0 ? float(current) / float(max) : 0);
}

void StatsPanel::OnOxygenChanged(int current, int max) {
  _oxygen.Container->SetActive(current != max);
  if (current != max) return Show(_oxygen, float(current), float(max));
  Blink(_oxygen, false);
  // Equal Current and Max keep the first loss from shaking the bar: after 20 of 20, a change to 19
  // only brings the bar back, and 18 shakes it.
  _oxygen.Current = _oxygen.Max = float(max);
}

void StatsPanel::OnExperienceChanged(Exp exp) {
  _experience->SetFillAmount(exp.LevelExperience() / std::max(exp.ExpToLvlUp(), 1.0f));
}

void StatsPanel::OnLevelChanged(int level) { _level->SetText(std::to_string(level)); }

void StatsPanel::OnRestore() {
  for (Value* value : {&_health, &_hunger}) {
    value->Bar->SetFillAmount(1);
    Blink(*value, false);
  }
}

// --- Scripted play

float StatsPanel::FillOf(const Fill& bar) { return bar ? bar->FillAmount() : 0; }
// Gives the level's text, or an empty string before the label is bound.
std::string StatsPanel::ExperienceString() const { return _level ? _level->Text() : std::string(); }

}  // namespace Qel::Quarvo
