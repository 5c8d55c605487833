/*
 * Holds the items of a chest, which may be one half of a double chest. The methods that add or
 * remove items let the ItemsHolder base do the work and pass the moved count through Changed,
 * which renews the signal level and tells listeners. The overrides of RaiseAdded and RaiseRemoved
 * also send the change over the network when asked to. The chain links hold the chest's own
 * position and, in a pair, that of the other half.
 */
#include "mechanics/containers/Chest.h"

#include <algorithm>

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "entities/Entity.h"
#include "mechanics/containers/ContainerRecords.h"
#include "mechanics/tiles/ItemSignalCalculator.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

Chest::Chest(IServiceLocator& container, DimensionType dimension, Vector3i worldPos, KitloCore::Direction faceDirection,
             std::string blockName, int capacity)
    : ItemsHolder(capacity),
      ITileEntity(dimension, worldPos, std::move(blockName)),
      _container(container),
      _faceDirection(faceDirection),
      _chainLinks{worldPos} {}

bool Chest::GetClosed() const {
  using enum KitloCore::ItemId;
  // Whatever blocks one half keeps the whole double chest shut, so the space above each link is
  // tested.
  for (Vector3i half : _chainLinks) {
    const Vector3i above = half + Vector3i(0, 1, 0);
    if (const IEntityLifeCycleSystem* life = _container.EntityLifeCycleSystem())
      for (const Entity* entity : life->GetEntities())
        if (entity->Id() == EntityId::Ocelot && entity->WorldPos() == above && entity->Dimension() == Dimension())
          return true;
    const BlockData block = _container.World()->GetBlock(Dimension(), above);
    // A collider above blocks the lid, except for stairs and the listed blocks, such as glass or
    // another chest.
    if (block.Block().IsCollider() && !Is::Stairs(block.ItemId()) &&
        !Is::OneOf<Glass, Sticky_Piston, Piston, Chest, Ice, Enchantment_Table, Hopper, Packed_Ice>(block.ItemId()))
      return true;
  }
  return false;
}

Chest* Chest::OtherHalf() const {
  if (!InChain()) return nullptr;
  // The halves may be stored in either order, so the index is that of the link which is not this
  // chest's own position.
  return _container.TileEntityManager()->GetChest(Dimension(), _chainLinks[_chainLinks[0] == WorldPos() ? 1 : 0]);
}

void Chest::Move(Vector3i newPos) {
  ITileEntity::Move(newPos);
  // The links are world positions and would still name the old place after a move.
  BreakChain();
}

void Chest::RestoreLevel() {
  // Sets the level without raising StateChanged. An empty chest keeps the level it has.
  if (OccupiedSlots() > 0) _level = ItemSignalCalculator::CalculateChestSignal(*this);
}

std::vector<ItemPtr> Chest::Slots() const { return SlotsOf(*this); }

std::vector<ItemPtr> Chest::TakeContents() {
  std::vector<ItemPtr> all = TakeAll(*this);
  // Passes the number of stacks, not of items; Changed only needs to know whether it is zero.
  Changed(int(all.size()));
  return all;
}

bool Chest::Repeat(const TileOperation& operation) { return UpdateChest(*this, operation); }

void Chest::RaiseAdded(const ItemPtr& item, int count, bool sendToNetwork) {
  ItemsHolder::RaiseAdded(item, count, sendToNetwork);
  if (sendToNetwork) SendUpdateChest(*this, _container, item, count, BackpackEventType::Add);
}

void Chest::RaiseRemoved(const ItemPtr& item, int count, bool sendToNetwork) {
  ItemsHolder::RaiseRemoved(item, count, sendToNetwork);
  if (sendToNetwork) SendUpdateChest(*this, _container, item, count, BackpackEventType::Remove);
}

// Hands `moved` back so that callers can wrap the base call in it. With 0 nothing has changed, so
// neither the level nor the listeners are bothered.
int Chest::Changed(int moved) {
  if (moved == 0) return 0;
  _level = ItemSignalCalculator::CalculateChestSignal(*this);
  StateChanged.Raise(*this);
  return moved;
}

int Chest::Add(const ItemPtr& item, int count, bool sendToNetwork) {
  return Changed(ItemsHolder::Add(item, count, sendToNetwork));
}

int Chest::AddByIndex(const ItemPtr& item, int count, int index, bool sendToNetwork) {
  return Changed(ItemsHolder::AddByIndex(item, count, index, sendToNetwork));
}

int Chest::RemoveAny(const ItemPtr& item, int count, bool sendToNetwork) {
  return Changed(ItemsHolder::RemoveAny(item, count, sendToNetwork));
}

int Chest::RemoveByIndex(int index, int count, bool sendToNetwork) {
  return Changed(ItemsHolder::RemoveByIndex(index, count, sendToNetwork));
}

}  // namespace Qel::Quarvo
