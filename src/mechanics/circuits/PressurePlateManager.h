// Who and what stands on which pressure plate. It remembers for each body and thing the plate that it has pressed, and
// releases exactly that. Main thread.
#pragma once

#include <optional>
#include <unordered_map>

#include "core/signals/Subscriptions.h"
#include "kitlo/enums/ItemId.h"
#include "kitlo/math/Vector3iD.h"

namespace Qel::Quarvo {

class BlockChangedData;
class Chunk;
class DropableItem;
class Entity;
class IServiceLocator;
class VoxelPtr;

class PressurePlateManager {
 public:
  explicit PressurePlateManager(IServiceLocator& container);

  void RegisterPressurePlate(DimensionType dimension, Vector3i worldPos, ItemId itemId);
  bool HasPlates() const { return !_plates.empty(); }  // without any, nobody needs to report
  // Called after each move of an entity, and when it lands or takes off.
  void UpdateEntityMovement(const Entity& entity, const VoxelPtr& ground, const VoxelPtr& feet);
  void Unregister(const Entity& entity);  // the entity goes
  void UpdateDroppableItem(DropableItem& item, bool removed, bool movementFinished);
  void FindItems(const Chunk& chunk);  // that have come with their column
  void OnColumnLeaves(Chunk& chunk);   // forgets its plates, and who stands on them

  static bool IsPressurePlate(ItemId id);
  static uint8_t GetActivationPower(ItemId plate, int presses);

 private:
  struct Plate {
    ItemId Kind;
    int Presses = 0;
  };
  using Place = KitloCore::Vector3iD;
  using Presses = std::unordered_map<const void*, Place>;  // the pressed plate of each entity or item

  void Press(const Place& place, bool isOn, bool isAlive);
  void Move(Presses& presses, const void* who, std::optional<Place> to, bool isAlive);
  void RemovePlate(const Place& place);
  void OnBlockChanged(const BlockChangedData& changes);

  IServiceLocator& _container;
  std::unordered_map<Place, Plate> _plates;
  Presses _entities, _items;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
