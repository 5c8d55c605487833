/*
 * Shows the player's health, armour and oxygen as bars. Creation binds the parts, subscribes to
 * the mode's three change events and then feeds the round's present values through the same
 * handlers. Opening the panel doesn't touch the values; it only switches parts of the display on
 * or off.
 */
#include "ui/rounds/MinigameStatsPanel.h"

#include <cmath>
#include <cstdio>
#include <stdexcept>

#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/FillText.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IMultiplayerMode.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/records/RoundState.h"

namespace Qel::Quarvo {

namespace {

std::string InTenths(float health) {  // rounded up: a player who lives has more than 0
  char text[16];
  // Taking off 0.01 absorbs float noise: 3.4f is slightly above 3.4 and would otherwise become
  // 3.5. 0.03 still gives 0.1, and 20 prints without decimals.
  std::snprintf(text, sizeof text, "%g", std::ceil(double(health) * 10 - 0.01) / 10);
  return text;
}

}  // namespace

void MinigameStatsPanel::OnCreate() {
  Bind("Health/Fill", _healthBar);
  Bind("Health/Text", _healthText);
  Bind("Armour/Fill", _armourBar);
  Bind("Oxygen/Fill", _oxygenBar);
  IMultiplayerMode* mode = _container.Network()->MultiplayerManager();
  const RoundState* round = mode ? mode->Round() : nullptr;
  // Without a round there is nothing to follow, and the bars stay as the template has them.
  if (!round) return;
  WhileThere(mode->HealthChanged.Subscribe([this](float current, float max) { OnHealthChanged(current, max); }));
  WhileThere(mode->ArmorChanged.Subscribe([this](int current, int max) { OnArmorChanged(current, max); }));
  WhileThere(mode->OxygenChanged.Subscribe([this](int current, int max) { OnOxygenChanged(current, max); }));
  // The events tell only of later changes, so the present values are applied once by hand. Armour
  // follows health, whose handler may hide it.
  OnHealthChanged(round->Health, round->MaxHealth);
  OnArmorChanged(round->Armor, round->MaxArmor);
  OnOxygenChanged(round->Oxygen, round->MaxOxygen);
}

void MinigameStatsPanel::Open(PanelParams options) {
  const auto wanted = As<MinigameStatsPanelOptions>(options);
  if (!wanted) throw std::invalid_argument("The values of a round need to know what to show");
  Panel::Open(std::move(options));
  // Two independent switches: Show and Hide act on the whole canvas, Empty and Stats on the part
  // within "Stats". Neither pair undoes the other.
  switch (wanted->State) {
    case MinigameStatsState::Show:
    case MinigameStatsState::Hide:
      return SetShown("Canvas", wanted->State == MinigameStatsState::Show);
    case MinigameStatsState::Empty:
    case MinigameStatsState::Stats:
      return SetShown("Stats", wanted->State == MinigameStatsState::Stats);
  }
}

// Shows the player's health. Without any health he has no armour either.
void MinigameStatsPanel::OnHealthChanged(float current, float max) {
  if (!_healthBar) return;  // its world is being left
  _healthBar->SetFillAmount(max > 0 ? current / max : 0);
  _healthText->SetText(FillText("{0}/{1}", {InTenths(current), InTenths(max)}));
  SetShown("Health", current != 0);
  // Armour comes back only with the next armour change, not when health rises again.
  if (current == 0) SetShown("Armour", false);
}

void MinigameStatsPanel::OnArmorChanged(int current, int max) {
  if (!_armourBar) return;
  SetShown("Armour", current != 0);
  _armourBar->SetFillAmount(max > 0 ? float(current) / float(max) : 0);
}

void MinigameStatsPanel::OnOxygenChanged(int current, int max) {
  if (!_oxygenBar) return;
  // Hidden at full air: 20 of 20 shows nothing, 19 of 20 shows the bar. At 0 it stays, empty,
  // unlike health and armour.
  SetShown("Oxygen", current < max);
  _oxygenBar->SetFillAmount(max > 0 ? float(current) / float(max) : 0);
}

}  // namespace Qel::Quarvo
