// The shadow of a body lies on the ground below it, however high it jumps or flies. Main thread.
#pragma once

#include "render/objects/Shadow.h"

namespace Qel::Quarvo {

class EntityGo;
class IServiceLocator;

class BodyShadow final : public Shadow {
 public:
  BodyShadow(const IServiceLocator& container, const EntityGo& body) : _container(container), _body(body) {}

  std::optional<Engine::Vec3> Position() const override;

 private:
  const IServiceLocator& _container;
  const EntityGo& _body;  // owns it
};

}  // namespace Qel::Quarvo
