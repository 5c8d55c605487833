// Item stacks in saves: single ones, worn armour, the contents of containers. A record holds only what differs from
// stack to stack; the rest comes from the catalogue. Whatever holds the record says which version it is. Plain records
// are for any thread, what makes items of them for the main thread.
#pragma once

#include <array>

#include "kitlo/ItemsHolder.h"
#include "kitlo/bytes/ByteReader.h"
#include "kitlo/bytes/ByteWriter.h"
#include "kitlo/records/ItemData.h"

namespace Qel::Quarvo {

class Item;

namespace ItemSerializerExtensions {

inline constexpr uint8_t VERSION = 2;   // 1 had no metadata
inline constexpr size_t SMALLEST = 36;  // bytes of a record

void SerializeItem(ByteWriter& out, const ItemData& item, uint8_t version = VERSION);
ItemData DeserializeItem(ByteReader& in, uint8_t version = VERSION);

// Gives items of old saves their ids of today: lapis lazuli was a variant of dye once.
void RenameOldItem(ItemData& item);

}  // namespace ItemSerializerExtensions

namespace ArmorItemsSerializerExtentions {

using ArmorItems = std::array<std::shared_ptr<Item>, 5>;  // null: nothing worn there
void Serialize(ByteWriter& out, const ArmorItems& items);
ArmorItems Deserialize(ByteReader& in);

}  // namespace ArmorItemsSerializerExtentions

namespace BackpackSerializerExtensions {

void Serialize(ByteWriter& out, const ItemsHolder<Item>& backpack);
void Deserialize(ByteReader& in, ItemsHolder<Item>& backpack);  // adds; kinds that the catalogue lacks are left out

}  // namespace BackpackSerializerExtensions
}  // namespace Qel::Quarvo
