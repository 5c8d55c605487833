// All items that lie about or fly to rest in the loaded world: what is broken, killed, thrown, caught or dispensed goes
// through here. Main thread; a drop is in the world when the call returns, so that a block and its drop are always in
// the same save.
//
// The manager owns the items. They may be disposed in any of their own callbacks, and then live on until the end of the
// frame. Stacks that are handed over are copied. In a shared game with a server nothing is dropped here without the
// server's Guid: ItemDropped asks for it instead.
#pragma once

#include <memory>
#include <vector>

#include "engine/base/Event.h"
#include "engine/base/Vec.h"
#include "kitlo/Guid.h"
#include "kitlo/enums/DimensionType.h"
#include "kitlo/enums/EntityId.h"
#include "kitlo/enums/ItemId.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class Chunk;
class DropableItem;
class IPlayerController;
class Item;
enum class DropType : uint8_t;
enum class FishingLootType;
struct DroppedItemRecord;
struct LootData;

class IDropManager {
 public:
  using ItemPtr = std::shared_ptr<Item>;
  using DropableItemPtr = std::shared_ptr<DropableItem>;

  virtual ~IDropManager() = default;

  Engine::Event<DropableItem&, bool, bool> OnDropableItemPositionChanged;    // was it removed, has it come to rest
  Engine::Event<const ItemPtr&, DimensionType, Vector3i, bool> ItemDropped;  // for the server; out of the backpack?
  Engine::Event<const DropableItem&> Dropped;                                // it has just appeared, and has not moved
  Engine::Event<DropableItem&> ItemRemoved;                                  // may come twice for one item
  Engine::Event<const DropableItem&, int> PickedUp;                          // so many pieces, which it still counts
  Engine::Event<const KitloCore::Guid&> ItemMultilayerConditionChanged;      // an item lies where it may not lie

  virtual const std::vector<DropableItemPtr>& Items() const = 0;  // good until an item comes or goes

  // --- Dropping. What may not lie there (see CanBeInPos) is not dropped.
  virtual void DropItem(DimensionType dimension, Vector3i worldPos, const ItemPtr& item) = 0;
  // What a broken block yields; `player` is who broke it, or null. Nothing in a creative world.
  virtual void DropItem(DimensionType dimension, Vector3i worldPos, ItemId itemId, uint8_t decorId, bool isBlock,
                        bool silkTouch, IPlayerController* player, uint8_t additionalData) = 0;
  // What a dead creature yields.
  virtual void DropItem(DimensionType dimension, Vector3i worldPos, EntityId entityId, IPlayerController* player,
                        uint8_t decorId, bool isBurning) = 0;
  virtual void DropItemEquiped(DimensionType dimension, Vector3i worldPos, const LootData& loot) = 0;
  virtual void DropAndMove(DimensionType dimension, const ItemPtr& item, Engine::Vec3 dropPosition,
                           Engine::Vec3 targetPosition) = 0;  // appears at one place and glides to the other
  // Drops an item. Null: a server was asked to do it. `direction` is for what is thrown or falls.
  virtual DropableItemPtr Drop(DimensionType dimension, Engine::Vec3 position, const ItemPtr& item, DropType dropType,
                               const KitloCore::Guid& guid = {}, bool fromBackpack = false,
                               Engine::Vec3 direction = Engine::Vec3(0)) = 0;

  virtual ItemPtr GetFishingItem(IPlayerController& player, FishingLootType& lootType) = 0;  // null: nothing bit
  virtual void DropFishingItem(IPlayerController& player, const ItemPtr& item, Engine::Vec3 position) = 0;  // to him

  // --- The registry. An item that was made elsewhere, loaded with its column or shot, joins it here.
  virtual void Drop(Engine::Vec3 position, const DropableItemPtr& item) = 0;  // only registers it
  virtual void RegisterExistingItem(const DropableItemPtr& item, bool drop) = 0;
  virtual void AddItem(const DropableItemPtr& item) = 0;
  virtual void RemoveItem(DropableItem& item) = 0;
  virtual void RemoveItem(const KitloCore::Guid& guid) = 0;  // and disposes of it
  virtual void RemoveAllItems() = 0;
  virtual void DisposeItem(DropableItem& item) = 0;                        // called by the item when it is disposed of
  virtual DropableItemPtr GetItem(const KitloCore::Guid& guid) const = 0;  // null: none
  virtual void PickUp(const KitloCore::Guid& guid) = 0;                    // by the local player

  // --- Saves. Save() takes the items that lie in a column, Load() brings one of them back; false: there is none.
  virtual void Save(const Chunk& chunk, std::vector<DroppedItemRecord>& records) const = 0;
  virtual bool Load(Chunk& chunk, const DroppedItemRecord& record) = 0;

  virtual bool CanBeInPos(DimensionType dimension, Vector3i worldPos, const KitloCore::Guid& guid) = 0;  // not in lava
  virtual void DroppableItemPositionChanged(DropableItem& item, bool removed, bool movementFinished) = 0;
};

}  // namespace Qel::Quarvo
