// The flame of a torch in the hand. Main thread.
#pragma once

#include "engine/scene/Ref.h"
#include "shell/ports/IParticleManager.h"

namespace Qel::Quarvo {

class IServiceLocator;

class ParticleInHandManager {
 public:
  explicit ParticleInHandManager(IServiceLocator& container) : _container(container) {}
  ~ParticleInHandManager() { HideActiveParticle(); }
  ParticleInHandManager(const ParticleInHandManager&) = delete;

  void SetHand(Engine::ObjectRef held) { _hand = held; }  // the object of what is held
  void ShowParticle(ParticleType type);
  void HideActiveParticle();
  void OnDynamicLightStateChanged(bool active);  // off: the flame stays there and does not burn

 private:
  IServiceLocator& _container;
  Engine::ObjectRef _hand;
  ParticleHandle _activeParticle;
  ParticleType _type = ParticleType::TorchInHand;
  bool _canShowParticle = true;
};

}  // namespace Qel::Quarvo
