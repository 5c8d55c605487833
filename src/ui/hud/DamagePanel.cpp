/*
 * Shows one arrow for each hit and reuses those that have faded. Open takes an idle arrow or makes
 * one, and Disposed brings it back to the idle list.
 */
#include "ui/hud/DamagePanel.h"

#include <algorithm>
#include <stdexcept>

#include "engine/assets/Resources.h"
#include "engine/scene/Template.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IClientPlayerController.h"

namespace Qel::Quarvo {

void DamagePanel::Open(PanelParams options) {
  const auto hit = As<DamagePanelOptions>(options);
  if (!hit || !hit->Player) throw std::invalid_argument("A hit needs its player");
  Panel::Open(std::move(options));
  // References that have become empty are dropped on the way.
  Engine::Ref<DamageIndicator> indicator;
  while (!indicator && !_idle.empty()) indicator = _idle.back(), _idle.pop_back();
  if (!indicator) {
    const auto source = Engine::Resources::Load<Engine::Template>("UI/DamageIndicator");
    if (!source) return;
    indicator = Engine::Instantiate(*source, Root())->Add<DamageIndicator>();
    _endings.push_back(indicator->Disposed.Subscribe([this](DamageIndicator& shown) { OnDisposed(shown); }));
  }
  indicator->Show(hit->Player->TrForward(), hit->Direction);
}

// An arrow also raises Disposed when it is disabled while already idle. Listed twice, it could be
// given to two hits at once.
void DamagePanel::OnDisposed(DamageIndicator& shown) {
  const Engine::Ref<DamageIndicator> indicator(&shown);
  if (std::ranges::find(_idle, indicator) == _idle.end()) _idle.push_back(indicator);
}

}  // namespace Qel::Quarvo
