// Decides whether any camera of the game can see one entity, and shows or hides it. Main thread.
#pragma once

#include "engine/base/Vec.h"

namespace Qel::Quarvo {

class Entity;
class IServiceLocator;

class EntityCuller {
 public:
  static constexpr float EnableVisibilityIfDistanceAbove = 20;  // blocks; nearer to a camera it always counts as seen

  EntityCuller(IServiceLocator& container, Entity& entity) : _container(container), _entity(entity) {}

  void CheckVisibility();
  bool IsTooFarFromCamera(Engine::Vec3 camera) const;
  bool IsCloseToCamera(Engine::Vec3 camera) const;

 private:
  float DisableVisiblityIfDistanceBelow() const;  // blocks; farther away nothing is seen

  IServiceLocator& _container;
  Entity& _entity;
};

}  // namespace Qel::Quarvo
