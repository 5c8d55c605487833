// Who and what stands on which pressure plate. It remembers for each body and thing the plate that it has pressed, and
// releases exactly that. Main thread.
#pragma once

#include <memory>

#include "kitlo/enums/DimensionType.h"
#include "kitlo/enums/ItemId.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class DropableItem;
class Entity;
class IServiceLocator;
class VoxelPtr;

class PressurePlateManager {
 public:
  explicit PressurePlateManager(IServiceLocator& container);
  ~PressurePlateManager();

  void RegisterPressurePlate(DimensionType dimension, Vector3i worldPos, ItemId itemId);
  void UpdateEntityMovement(Entity& entity, const VoxelPtr& ground, const VoxelPtr& feet);  // after each move
  void Unregister(Entity& entity);                                                          // it goes
  void UpdateDroppableItem(DropableItem& item, bool removed, bool movementFinished);

  static constexpr bool IsPressurePlate(ItemId id) {
    return id == ItemId::Stone_Pressure_Plate || id == ItemId::Wooden_Pressure_Plate ||
           id == ItemId::Weighted_Pressure_Plate_Light || id == ItemId::Weighted_Pressure_Plate_Heavy;
  }

 private:
  struct Presses;

  IServiceLocator& _container;
  std::unique_ptr<Presses> _presses;
};

}  // namespace Qel::Quarvo
