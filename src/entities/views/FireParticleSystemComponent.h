// The flames of something that burns. They belong to its view; this says when they show. Main thread.
#pragma once

#include "engine/base/Vec.h"
#include "entities/IQelComponent.h"

namespace Qel::Quarvo {

class Entity;
class IServiceLocator;

enum class EntityFireParticleSystemType { Default = 0, Disable = 1 };

class FireParticleSystemComponent : public IQelComponent {
 public:
  FireParticleSystemComponent(IServiceLocator& container, Entity& entity,
                              EntityFireParticleSystemType mode = EntityFireParticleSystemType::Default)
      : Container(container), Entity(entity), FireParticleSystemMode(mode) {}

  virtual void UpdateFireState(bool isFire);
  virtual void InitParticle();  // its view has come, or has another size
  virtual void SetVisibility(bool visible);
  void Stop();
  void StopAndClear();

 protected:
  virtual Engine::Vec3 Place() const { return Engine::Vec3(0); }  // of the particles, on the view

  IServiceLocator& Container;
  Quarvo::Entity& Entity;
  const EntityFireParticleSystemType FireParticleSystemMode;

 private:
  bool _isPlaying = false;
};

// The flames of the player's own body: he does not see them with his own eyes.
class PlayerFireParticleSystemComponent final : public FireParticleSystemComponent {
 public:
  using FireParticleSystemComponent::FireParticleSystemComponent;
  void UpdateFireState(bool isFire) override;
  void InitParticle() override;

 protected:
  Engine::Vec3 Place() const override { return {0, 0.8f, 0}; }
};

}  // namespace Qel::Quarvo
