// Chests, droppers, dispensers and hoppers are saved alike: the name, then what lies in the slots. And they are emptied
// alike.
#pragma once

#include "items/Item.h"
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

inline std::vector<ItemPtr> TakeAll(ItemsHolder<Item>& items) {
  std::vector<ItemPtr> all;
  for (const ItemPtr& item : items.Items()) all.push_back(item->Clone());
  items.Clear(true);
  return all;
}

}  // namespace Qel::Quarvo
