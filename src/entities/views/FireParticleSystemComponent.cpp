#include "entities/views/FireParticleSystemComponent.h"

#include "entities/DamageableEntity.h"
#include "entities/views/EntityGo.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "shell/ports/IClientPlayerController.h"

namespace Qel::Quarvo {

void FireParticleSystemComponent::UpdateFireState(bool isFire) {
  if (EntityGo* view = Entity.View())
    view->ShowFlames(isFire && view->IsVisible() && FireParticleSystemMode != EntityFireParticleSystemType::Disable);
}

void FireParticleSystemComponent::InitParticle() { UpdateFireState(false); }

void FireParticleSystemComponent::SetVisibility(bool visible) {
  const auto* burning = dynamic_cast<const DamageableEntity*>(&Entity);
  if (visible && burning && burning->InFire() != FireState::None)
    UpdateFireState(true);
  else if (!visible)
    Stop();
}

void FireParticleSystemComponent::Stop() {
  if (EntityGo* view = Entity.View()) view->ShowFlames(false);
}

void PlayerFireParticleSystemComponent::UpdateFireState(bool isFire) {
  const CameraController* camera = static_cast<PlayerMob&>(Entity).PlayerController().Camera();
  FireParticleSystemComponent::UpdateFireState(isFire && camera && camera->CamType() != CamType::FPC);
}

}  // namespace Qel::Quarvo
