#include "ui/hud/DamagePanel.h"

#include <stdexcept>

#include "engine/assets/Resources.h"
#include "engine/scene/Template.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IClientPlayerController.h"

namespace Qel::Quarvo {

using Engine::Delegate;

void DamagePanel::Open(PanelParams options) {
  const auto hit = As<DamagePanelOptions>(options);
  if (!hit || !hit->Player) throw std::invalid_argument("A hit needs its player");
  Panel::Open(std::move(options));
  Engine::Ref<DamageIndicator> indicator;
  while (!indicator && !_idle.empty()) indicator = _idle.back(), _idle.pop_back();
  if (!indicator) {
    const auto source = Engine::Resources::Load<Engine::Template>("UI/DamageIndicator");
    if (!source) return;
    indicator = Engine::Instantiate(*source, Root())->Add<DamageIndicator>();
  }
  indicator->Disposed.Add(Delegate<DamageIndicator&>::Bind<&DamagePanel::OnDisposed>(this));
  indicator->Show(hit->Player->TrForward(), hit->Direction);
}

void DamagePanel::OnDisposed(DamageIndicator& indicator) {
  indicator.Disposed.Remove(Delegate<DamageIndicator&>::Bind<&DamagePanel::OnDisposed>(this));
  _idle.push_back(Engine::Ref<DamageIndicator>(&indicator));
}

}  // namespace Qel::Quarvo
