// Which class each kind of entity has. One list for each family, beside its classes; EntityMakers.cpp names them all.
#pragma once

#include <memory>
#include <span>

#include "entities/LivingCreature.h"

namespace Qel::Quarvo {

struct EntityMaker {
  KitloCore::EntityId Id;
  std::unique_ptr<Entity> (*Make)(IServiceLocator& container, KitloCore::EntityId id);
};

template <class T>  // a vehicle or another thing: T(container)
std::unique_ptr<Entity> MakeThing(IServiceLocator& container, KitloCore::EntityId) {
  return std::make_unique<T>(container);
}
template <class Brains>  // a creature with these brains: Brains(container)
std::unique_ptr<Entity> MakeCreature(IServiceLocator& container, KitloCore::EntityId id) {
  auto creature = std::make_unique<LivingCreature>(container, id);
  creature->SetController(std::make_unique<Brains>(container));
  return creature;
}

// Null: there is no such kind yet. A creature without a class of its own, or one that another device drives
// (`isDummy`), does nothing by itself.
std::unique_ptr<Entity> MakeEntity(IServiceLocator& container, KitloCore::EntityId id, bool isDummy);

}  // namespace Qel::Quarvo
