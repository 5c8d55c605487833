/*
 * Makes, sizes and switches the flames of an entity, whose particle system hangs on its view.
 * InitParticle comes first and leaves the flames stopped; UpdateFireState then starts or stops
 * them, and SetVisibility brings them back when a burning entity is seen again. Without a view no
 * flames are touched. _isPlaying keeps the last state, so that flames which already burn are not
 * started again.
 */
#include "entities/views/FireParticleSystemComponent.h"

#include "engine/fx/ParticleSystem.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"
#include "entities/DamageableEntity.h"
#include "entities/views/EntityGo.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "render/objects/WorldObjects.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"

namespace Qel::Quarvo {

void FireParticleSystemComponent::UpdateFireState(bool isFire) {
  const EntityGo* view = Entity.View();
  if (!view || !view->FireParticleSystem) return;
  if (isFire && view->IsVisible())
    _isPlaying ? void() : view->FireParticleSystem->Play();
  else
    view->FireParticleSystem->Stop();
  // A hidden view counts as not playing, so the next call with fire and a visible view starts the
  // flames again.
  _isPlaying = isFire && view->IsVisible();
}

void FireParticleSystemComponent::InitParticle() {
  EntityGo* view = Entity.View();
  if (!view) return;
  if (FireParticleSystemMode == EntityFireParticleSystemType::Disable) {
    if (view->FireParticleSystem) Engine::Destroy(Engine::ObjectRef(&view->FireParticleSystem->Object()));
    view->FireParticleSystem = {};
    return;
  }
  const auto source = Container.WorldObjects()->Get(GameObject::EntityFireParticles);
  // Particles are made only where the view has none; a later call, as for a new size, just sets
  // their values again.
  if (!view->FireParticleSystem && source)
    view->FireParticleSystem =
        Engine::Instantiate(*source, Engine::ObjectRef(&view->Object()))->Find<Engine::ParticleSystem>(true);
  if (!view->FireParticleSystem) return;
  const Engine::Vec3 look = Entity.FireParticleSizeSpeedLifetime(), middle = Entity.FireParticleShift();
  view->FireParticleSystem->SetStartSize(look.x);
  view->FireParticleSystem->SetStartSpeed(look.y);
  view->FireParticleSystem->SetStartLifetime(look.z);
  // The flames cover the whole body, whose middle lies `middle` above its place and half a block more above its feet.
  const Engine::Vec3 size(look.x * 1.3f, (middle.y + 0.5f) * 1.4f, look.x * 1.3f);
  // The box is relative to the particles, which the player's variant moves by Place(). With a
  // middle of 0.9 and a Place() of 0.8 its centre is at 0.1, so it stays on the body; its height
  // is (0.9 + 0.5) * 1.4 = 1.96.
  view->FireParticleSystem->SetEmitterBox(Engine::Bounds::Around(middle - Place(), size));
  UpdateFireState(false);
}

void FireParticleSystemComponent::SetVisibility(bool visible) {
  const auto* burning = dynamic_cast<const DamageableEntity*>(&Entity);
  // A visible entity that does not burn is left as it is.
  if (visible && burning && burning->InFire() != FireState::None)
    UpdateFireState(true);
  else if (!visible)
    StopAndClear();
}

void FireParticleSystemComponent::Stop() {
  _isPlaying = false;
  const EntityGo* view = Entity.View();
  if (view && view->FireParticleSystem) view->FireParticleSystem->Stop();
}

void FireParticleSystemComponent::StopAndClear() {
  _isPlaying = false;
  const EntityGo* view = Entity.View();
  if (view && view->FireParticleSystem) view->FireParticleSystem->Stop(true, Engine::ParticleStop::Clear);
}

void PlayerFireParticleSystemComponent::InitParticle() {
  FireParticleSystemComponent::InitParticle();
  const EntityGo* view = Entity.View();
  if (view && view->FireParticleSystem) view->FireParticleSystem->Pose().SetLocalPosition(Place());
}

void PlayerFireParticleSystemComponent::UpdateFireState(bool isFire) {
  // The cast is unchecked: this component may only be given to a PlayerMob. Without a camera the
  // flames stay off, as in first person.
  const CameraController* camera = static_cast<PlayerMob&>(Entity).PlayerController().Camera();
  FireParticleSystemComponent::UpdateFireState(isFire && camera && camera->CamType() != CamType::FPC);
}

}  // namespace Qel::Quarvo
