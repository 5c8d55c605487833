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

namespace ItemSerializer {

inline constexpr uint8_t VERSION = 2;   // 1 had no metadata
inline constexpr size_t SMALLEST = 36;  // bytes of a record

void Write(ByteWriter& out, const ItemData& item, uint8_t version = VERSION);
ItemData Read(ByteReader& in, uint8_t version = VERSION);

using ArmorItems = std::array<std::shared_ptr<Item>, 5>;  // null: nothing worn there
void WriteArmor(ByteWriter& out, const ArmorItems& items);
ArmorItems ReadArmor(ByteReader& in);

void WriteBackpack(ByteWriter& out, const ItemsHolder<Item>& backpack);
void ReadBackpack(ByteReader& in, ItemsHolder<Item>& backpack);  // adds; kinds that the catalogue lacks are left out

// Lapis lazuli was a variant of dye once.
void RenameOldItem(ItemData& item);

}  // namespace ItemSerializer
}  // namespace Qel::Quarvo
