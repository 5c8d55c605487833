/*
 * Keeps at most one particle effect on the object in the hand. ShowParticle takes it from the
 * particle manager and ties it to _hand, so SetHand must come first, and HideActiveParticle gives
 * it back to the pool.
 */
#include "input/hands/ParticleInHandManager.h"

#include <utility>

#include "shell/IServiceLocator.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {

namespace {

constexpr Engine::Vec3 TIP{0.15f, 0.19f, 0};  // of a torch, from the middle of its picture

}  // namespace

void ParticleInHandManager::ShowParticle(ParticleType type) {
  IParticleManager* particles = _container.ParticleManager();
  if (!particles || !_hand || _container.GameSettings()->GetPerformance() < DevicePerformance::Medium) return;
  // The type alone is compared: after SetHand, the same type stays on its former parent until
  // HideActiveParticle.
  if (_activeParticle && _type == type) return;
  HideActiveParticle();
  _activeParticle = particles->Init(type, 0);
  _type = type;
  particles->SetParent(_activeParticle, _hand, TIP);
  // With dynamic light off it waits unshown for OnDynamicLightStateChanged(true).
  if (_canShowParticle) particles->Show(_activeParticle);
}

void ParticleInHandManager::HideActiveParticle() {
  if (!_activeParticle) return;
  if (IParticleManager* particles = _container.ParticleManager()) particles->PutToParticlesPool(_activeParticle);
  _activeParticle = {};
}

void ParticleInHandManager::OnDynamicLightStateChanged(bool active) {
  _canShowParticle = active;
  IParticleManager* particles = _container.ParticleManager();
  if (!particles || !_activeParticle) return;
  active ? particles->Show(_activeParticle) : particles->Hide(_activeParticle);
}

}  // namespace Qel::Quarvo
