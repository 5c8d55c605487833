// The items of the loaded world; see IDropManager.
#pragma once

#include "blocks/DropSet.h"
#include "core/signals/Subscriptions.h"
#include "entities/drops/ItemCells.h"
#include "entities/drops/ItemGO.h"
#include "shell/ports/IDropManager.h"

namespace Qel::Quarvo {

class BlockChangedData;
class Chunk;
class IClientPlayerController;
class IServiceLocator;
struct Looter;

// Owns the dropped stacks of the loaded world. Where a server decides, drop requests only raise
// ItemDropped, and stacks are created here once they come with a guid.
class DropManagerClient final : public IDropManager {
 public:
  explicit DropManagerClient(IServiceLocator& container);
  ~DropManagerClient() override;

  // This is the live list: dropping or removing a stack changes it, so no iterator may be kept
  // across such a call.
  const std::vector<DropableItemPtr>& Items() const override { return _items; }

  void DropItem(DimensionType dimension, Vector3i worldPos, const ItemPtr& item) override;
  // `isBlock` has no effect in this implementation.
  void DropItem(DimensionType dimension, Vector3i worldPos, ItemId itemId, uint8_t decorId, bool isBlock,
                bool silkTouch, IPlayerController* player, uint8_t additionalData) override;
  void DropItem(DimensionType dimension, Vector3i worldPos, EntityId entityId, IPlayerController* player,
                uint8_t decorId, bool isBurning) override;
  void DropItemEquiped(DimensionType dimension, Vector3i worldPos, const LootData& loot) override;
  void DropAndMove(DimensionType dimension, const ItemPtr& item, Engine::Vec3 dropPosition,
                   Engine::Vec3 targetPosition) override;
  // Gives null for a null item, and also when the request went to a server. An empty guid asks for
  // a new one.
  DropableItemPtr Drop(DimensionType dimension, Engine::Vec3 position, const ItemPtr& item, DropType dropType,
                       const KitloCore::Guid& guid, bool fromBackpack, Engine::Vec3 direction) override;

  ItemPtr GetFishingItem(IPlayerController& player, FishingLootType& lootType) override;
  void DropFishingItem(IPlayerController& player, const ItemPtr& item, Engine::Vec3 position) override;

  // Only registers the stack; the position is ignored and nothing starts to move until OnUpdate.
  void Drop(Engine::Vec3, const DropableItemPtr& item) override { AddItem(item); }
  void RegisterExistingItem(const DropableItemPtr& item, bool drop) override;
  void AddItem(const DropableItemPtr& item) override;
  void RemoveItem(DropableItem& item) override;
  void RemoveItem(const KitloCore::Guid& guid) override;
  void RemoveAllItems() override;
  // The last step of DropableItem::Dispose. It only takes the stack off the lists; to remove one
  // completely, use RemoveItem with its guid or the stack's own Dispose.
  void DisposeItem(DropableItem& item) override { RemoveItem(item); }
  DropableItemPtr GetItem(const KitloCore::Guid& guid) const override;
  void PickUp(const KitloCore::Guid& guid) override;

  void Save(const Chunk& chunk, std::vector<DroppedItemRecord>& records) const override;
  bool Load(Chunk& chunk, const DroppedItemRecord& record) override;

  // Not a mere question: a refusal also raises ItemMultilayerConditionChanged with the guid.
  bool CanBeInPos(DimensionType dimension, Vector3i worldPos, const KitloCore::Guid& guid) override;
  void DroppableItemPositionChanged(DropableItem& item, bool removed, bool movementFinished) override;

 private:
  bool IsOfServer() const;  // a server decides about dropped items
  void Route(DimensionType dimension, Vector3i worldPos, const ItemPtr& item, DropType dropType);
  DropableItem* GetStackItem(const DropableItem& item);
  void StackItems(DropableItem& item);
  // Calls `call` for the stacks that were listed at the start and are not disposed when their turn
  // comes.
  template <class Call>
  void ForAll(Call call);

  void OnMovementFinished(DropableItem& item);
  void OnTick(int64_t tick);
  void OnUpdate();
  void OnBlockChanged(const BlockChangedData& changes);
  void OnPlayerMoved(IClientPlayerController& player, Vector3i position);
  void OnChunkDisposed(Chunk& chunk);

  IServiceLocator& _container;
  std::vector<DropableItemPtr> _items;
  // Holds no ownership, so a stack has to be taken out of here before its last pointer goes.
  ItemCells _cells;                    // finds these by place
  std::vector<DropableItemPtr> _gone;  // disposed items; kept for a frame, as one of their functions may still run
  std::vector<DropableItem*> _pass;    // kept, so that a frame asks for no memory
  Quarvo::DropSet _drops;
  ItemGOUpdater _views;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
