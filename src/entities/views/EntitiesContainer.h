// The scene object under which the views of all entities lie, also while they are parked.
#pragma once

#include "engine/scene/Component.h"
#include "engine/scene/SceneObject.h"

namespace Qel::Quarvo {

class EntitiesContainer final : public Engine::Component {
 public:
  Engine::ObjectRef Container;

 protected:
  void OnCreate() override { Container = Engine::ObjectRef(&Object()); }
};

}  // namespace Qel::Quarvo
