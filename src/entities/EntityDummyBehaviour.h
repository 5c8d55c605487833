// Moves an entity that is driven from elsewhere to where it was last heard of, and lights it as it would be there. Main
// thread.
#pragma once

namespace Qel::Quarvo {

class Entity;
class VoxelPtr;

class EntityDummyBehaviour {
 public:
  explicit EntityDummyBehaviour(Entity& entity);

  void DummyUpdate();                              // every frame
  void SetLight();                                 // nothing changes while its land is not loaded
  static VoxelPtr LitCell(const Entity& replica);  // whose light falls on it

 private:
  Entity& _entity;
};

}  // namespace Qel::Quarvo
