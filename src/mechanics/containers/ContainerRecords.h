// Chests, droppers, dispensers and hoppers are saved alike: the name, then what lies in the slots. And they are emptied
// alike. Other devices repeat what was done to them by slots.
#pragma once

#include "items/Item.h"
#include "mechanics/tiles/ITileEntity.h"
#include "persistence/records/ItemSerializerExtensions.h"

namespace Qel::Quarvo {

inline void WriteContainer(ByteWriter& payload, const std::string& name, const ItemsHolder<Item>& items) {
  payload.Write(name);
  BackpackSerializerExtensions::Serialize(payload, items);
}

inline void ReadContainer(ByteReader& payload, std::string& name, ItemsHolder<Item>& items) {
  name = payload.Read<std::string>();
  BackpackSerializerExtensions::Deserialize(payload, items);
}

inline std::vector<ItemPtr> SlotsOf(const ItemsHolder<Item>& items) {
  std::vector<ItemPtr> slots;
  for (int i = 0; i < items.Size(); ++i) slots.push_back(items.GetByIndex(i));
  return slots;
}

inline std::vector<ItemPtr> TakeAll(ItemsHolder<Item>& items) {
  std::vector<ItemPtr> all;
  for (const ItemPtr& item : items.Items()) all.push_back(item->Clone());
  items.Clear(false);  // others hear that the block has gone, and spill their own copy
  return all;
}

// Tells other devices of a changed slot. They refuse an empty stack, and one that was taken whole is empty by now.
inline void SendUpdateChest(const ITileEntity& box, IServiceLocator& container, const ItemPtr& item, int count,
                            BackpackEventType type) {
  if (!box.IsHeard(container)) return;
  const ItemPtr moved = item->Clone();
  moved->SetStackCount(count);
  box.Announce(container, {.EventType = int32_t(type), .Item = moved, .Count = count, .Slot = item->BackpackId()});
}

inline bool UpdateChest(ItemsHolder<Item>& items, const TileOperation& operation) {
  if (operation.Kind != TileEntityType::Chest || !operation.Item) return false;
  const ItemPtr there = items.GetByIndex(operation.Slot);
  if (there && !there->IsSameItem(*operation.Item)) return false;
  if (operation.EventType == int32_t(BackpackEventType::Add))
    return items.AddByIndex(operation.Item, operation.Count, operation.Slot, false) == operation.Count;
  return operation.EventType == int32_t(BackpackEventType::Remove) &&
         items.RemoveByIndex(operation.Slot, operation.Count, false) == operation.Count;
}

}  // namespace Qel::Quarvo
