// Shadows lie on the ground below bodies and things, however high these jump or fly. Main thread.
#pragma once

#include "render/objects/Shadow.h"

namespace Qel::Quarvo {

class EntityGo;
class IServiceLocator;
class IWorld;

// Where the shadow of something falls: on the highest ground below the four corners of its feet. None above water and
// more than eight blocks below it. `feet`: as movement counts heights.
std::optional<Engine::Vec3> ShadowBelow(IWorld& world, Engine::Vec3 feet, float radius);

class BodyShadow final : public Shadow {
 public:
  BodyShadow(const IServiceLocator& container, const EntityGo& body) : _container(container), _body(body) {}

  std::optional<Engine::Vec3> Position() const override;

 private:
  const IServiceLocator& _container;
  const EntityGo& _body;  // owns it
};

}  // namespace Qel::Quarvo
