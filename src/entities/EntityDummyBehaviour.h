// Moves an entity that is driven from elsewhere to where it was last heard of. Main thread.
#pragma once

namespace Qel::Quarvo {

class Entity;

class EntityDummyBehaviour {
 public:
  explicit EntityDummyBehaviour(Entity& entity) : _entity(entity) {}

  void DummyUpdate();  // every frame

 private:
  Entity& _entity;
};

}  // namespace Qel::Quarvo
