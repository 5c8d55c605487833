/*
 * Writes and reads the offers of an enchanting table as nested lists: the table's fields, then the
 * offers, each with its own list of enchantments. Enumerations are stored as 32-bit numbers.
 * Nothing marks the fields, so both functions must keep the same order and widths.
 */
#include "persistence/records/EnchantmentTableSerializer.h"

#include "persistence/records/Lists.h"

namespace Qel::Quarvo::EnchantmentTableSerializer {

using namespace KitloCore;

namespace {

constexpr int16_t VERSION = 1;  // written, but ignored when it is read

}  // namespace

void Serialize(ByteWriter& out, const EnchantmentTableRecords& table) {
  out(VERSION, table.Seed, table.BookshelfCount, int32_t(table.ItemId), int32_t(table.ToolType));
  out(int32_t(table.WeaponType), int32_t(table.ArmorType), int32_t(table.ItemMaterial));
  WriteList(out, table.Enchants, [](ByteWriter& to, const EnchantRecord& offer) {
    to.Write(offer.EnchantmentRequiredLevel);
    WriteList(to, offer.Enchantments,
              [](ByteWriter& list, const EnchantElement& e) { list(e.Level, int32_t(e.EnchantmentType)); });
  });
}

EnchantmentTableRecords Deserialize(ByteReader& in) {
  EnchantmentTableRecords table;
  // Skips exactly the two bytes that VERSION takes; the seed follows directly.
  in.Skip(sizeof(VERSION));
  in(table.Seed, table.BookshelfCount);
  table.ItemId = ItemId(in.Read<int32_t>());
  table.ToolType = ToolType(in.Read<int32_t>());
  table.WeaponType = WeaponType(in.Read<int32_t>());
  table.ArmorType = ArmorType(in.Read<int32_t>());
  table.ItemMaterial = ItemMaterial(in.Read<int32_t>());
  // The smallest offer has 8 bytes: 4 for the level and 4 for the count of an empty list.
  table.Enchants = ReadList(in, 8, [](ByteReader& from) {
    EnchantRecord offer;
    from(offer.EnchantmentRequiredLevel);
    // Here 8 bytes are a whole element, level first and then type, 4 each.
    offer.Enchantments = ReadList(from, 8, [](ByteReader& list) {
      EnchantElement element;
      list(element.Level);
      element.EnchantmentType = EnchantmentType(list.Read<int32_t>());
      return element;
    });
    return offer;
  });
  return table;
}

}  // namespace Qel::Quarvo::EnchantmentTableSerializer
