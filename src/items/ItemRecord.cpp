/*
 * Turns item stacks into binary records and back. Write() settles on one kind for the stack, puts
 * four wear numbers first, then a fixed block of counts and ids, and after it, where needed,
 * flagged parts for name, enchantments and potion. Read() takes the same fields in the same order,
 * so a change to one needs the matching change in the other. The size of an item is not stored; it
 * comes from the prototype in the catalogue.
 */
#include "items/ItemRecord.h"

#include <algorithm>
#include <bit>
#include <stdexcept>

#include "items/CrossbowHelper.h"
#include "items/ItemSet.h"

namespace Qel::Quarvo {

namespace {

// These numbers are stored in the low four bits of the category byte, so they must keep their
// values and stay below 16. The high bit says that flagged parts follow.
enum class Kind : uint8_t { Plain = 0, Weapon = 1, Tool = 2, Armor = 3, Food = 4 };
constexpr int KIND_BITS = 0x0F, HAS_EXTENSION = 0x80;
enum Part : uint32_t { Name = 1, Enchantments = 2, Potion = 4 };  // of the extension, each after its length
constexpr size_t ALIGNMENT = 4;

float ReadFloat(ByteReader& in) { return std::bit_cast<float>(in.Read<int32_t>()); }
void WriteFloat(ByteWriter& out, float value) { out.Write(std::bit_cast<int32_t>(value)); }

// Packs the properties of food: points, saturation in fifths, and whether it may be eaten when full.
int32_t PackFood(const FoodProperties& food) {
  // Points take bits 0 to 3, saturation bits 4 to 10 and the flag bit 11. 5 points with saturation
  // 6 give 5 | 30 << 4 = 485, which UnpackFood turns back into 5 and 30 / 5 = 6. Steps below a
  // fifth are cut off, and saturation ends at 127 / 5 = 25.4.
  return std::clamp(food.FoodPoints, 0, 15) | std::clamp(int(food.SaturationPoints * 5), 0, 127) << 4 |
         int(food.IgnoreHungerLevel) << 11;
}
FoodProperties UnpackFood(int32_t word) { return {word & 15, float(word >> 4 & 127) / 5, (word >> 11 & 1) != 0}; }

void ReadPart(ByteReader part, uint32_t kind, Item& item) {
  switch (kind) {
    case Name:
      item.ItemName = part.ReadText(part.Left());
      break;
    case Enchantments:
      item.ItemProperties.Enchantment.WorkPenalty = part.Read<int32_t>();
      // An element takes five bytes, four for the level and one for the type.
      for (size_t i = part.ReadCount(5); i > 0; --i) {
        auto level = part.Read<int32_t>();
        item.ItemProperties.Enchantment.Enchantments.push_back({level, part.Read<EnchantmentType>()});
      }
      break;
    case Potion:
      part(item.ItemProperties.Potion.PotionType, item.ItemProperties.Potion.Lvl);
      break;
    default:
      part.Skip(part.Left());  // of a later version
  }
  // The contents must fill the stated length exactly. Unknown kinds have skipped theirs above and
  // so pass.
  if (part.Left() > 0) throw RecordError("a part of an item record is longer than its contents");
}

// Reads name, enchantments and potion. False when a part makes no sense.
bool ReadExtension(ByteReader& in, Item& item) {
  bool isSound = true;
  auto flags = in.Read<uint32_t>();
  for (int bit = 0; bit < 32; ++bit) {
    if (!(flags >> bit & 1)) continue;
    // The part is cut out of `in` before its contents are read. One that fails inside therefore
    // leaves `in` at the start of the next, and the loop can go on. An error while cutting is not
    // caught, since the end of the record is then unknown.
    const ByteReader part = in.ReadPart(in.ReadCount(1));
    try {
      ReadPart(part, 1u << bit, item);
    } catch (const RecordError&) {
      isSound = false;
    }
  }
  return isSound;
}

// 15 by 15 remains for an item without a prototype.
void CopySize(Item& item) {
  item.Height = item.Width = 15;
  try {
    if (const Item* prototype = ItemSet::GetItem(item.ItemId, item.DecorId)) {
      item.Height = prototype->Height;
      item.Width = prototype->Width;
    }
  } catch (const std::out_of_range&) {  // the catalogue no longer has this variant
  }
}

}  // namespace

ItemPtr ItemRecord::Read(ByteReader& in) {
  size_t start = in.Position();
  auto item = std::make_shared<Item>();
  // Durability stands first in the record, whereas the structs for tools and weapons have damage
  // first.
  float durability = ReadFloat(in), maxDurability = ReadFloat(in), damage = ReadFloat(in), maxDamage = ReadFloat(in);
  auto points = in.Read<int32_t>();
  item->ExperienceCount = in.Read<int32_t>();
  item->ItemId = in.Read<KitloCore::ItemId>();
  item->BurningTime = in.Read<int16_t>();
  auto category = in.Read<uint8_t>(), type = in.Read<uint8_t>();
  auto material = KitloCore::ItemMaterial(in.Read<uint8_t>());
  item->SetStackCount(in.Read<uint8_t>());
  item->SetMaxStackCount(in.Read<uint8_t>());
  item->SetBackpackId(in.Read<uint8_t>());
  item->DecorId = in.Read<uint8_t>();
  item->IsBlock = in.Read<uint8_t>() != 0;
  CopySize(*item);

  ItemProperties& properties = item->ItemProperties;
  // A kind from 5 to 15 matches no case and leaves the stack plain. `points` is the defence of
  // armour but the packed word of food.
  switch (Kind(category & KIND_BITS)) {
    case Kind::Weapon:
      properties.Weapon = {WeaponType(type), material, damage, maxDamage, durability, maxDurability};
      break;
    case Kind::Tool:
      properties.Tool = {ToolType(type), material, damage, maxDamage, durability, maxDurability};
      break;
    case Kind::Armor:
      properties.Armor = {ArmorType(type), material, durability, maxDurability, points};
      break;
    case Kind::Food:
      properties.Food = UnpackFood(points);
      break;
    case Kind::Plain:
      break;
  }
  const bool isSound = !(category & HAS_EXTENSION) || ReadExtension(in, *item);
  while ((in.Position() - start) % ALIGNMENT != 0 && in.Left() > 0) in.Skip(1);
  // Given up only after parts and padding are consumed, so that the caller can go on with the next
  // record.
  if (!isSound) return nullptr;
  CrossbowHelper::Reload(*item);
  return item;
}

void ItemRecord::Write(ByteWriter& out, const Item& item) {
  size_t start = out.Size();
  const ItemProperties& p = item.ItemProperties;
  Kind kind = Kind::Plain;
  uint8_t type = 0, material = 0;
  int32_t points = 0;
  // Writes the first 16 bytes of the record at once, so nothing may be put out before it. The
  // branches without wear must also write exactly 16 bytes.
  auto writeWear = [&](Kind partKind, const auto& part, int partType, float damage, float maxDamage) {
    kind = partKind;
    type = uint8_t(partType);
    material = uint8_t(part.ItemMaterial);
    for (float value : {part.Durability, part.MaxDurability, damage, maxDamage}) WriteFloat(out, value);
  };
  // The first part that applies decides the kind; the properties of later ones are not stored.
  if (p.Weapon.WeaponType != WeaponType::None) {
    writeWear(Kind::Weapon, p.Weapon, int(p.Weapon.WeaponType), p.Weapon.Damage, p.Weapon.MaxDamage);
  } else if (p.Tool.ToolType != ToolType::None) {
    writeWear(Kind::Tool, p.Tool, int(p.Tool.ToolType), p.Tool.Damage, p.Tool.MaxDamage);
  } else if (p.Armor.ArmorType != ArmorType::None) {
    writeWear(Kind::Armor, p.Armor, int(p.Armor.ArmorType), 0, 0);
    points = p.Armor.DefensePoints;
  } else if (p.Food.FoodPoints != 0) {
    kind = Kind::Food;
    points = PackFood(p.Food);
    out.WriteZeros(16);
  } else {
    constexpr int32_t PLAIN_DAMAGE = 1;  // as a number, not as the bits of a float
    out(int32_t(0), int32_t(0), PLAIN_DAMAGE, int32_t(0));
  }

  const EnchantProperties& enchantment = p.Enchantment;
  uint32_t parts = 0;
  if (!item.ItemName.empty()) parts |= Name;
  if (enchantment.IsActive() || enchantment.WorkPenalty != 0) parts |= Enchantments;
  if (p.Potion.PotionType != PotionType::None) parts |= Potion;
  // Weapons, tools, armour and food get the word of flags even when it is 0. A plain stack without
  // parts ends after the fixed fields.
  bool hasExtension = kind != Kind::Plain || parts != 0;
  // Clamped rather than wrapped: a count of 300 is stored as 255, not as 44.
  auto byte = [](int value) { return uint8_t(std::clamp(value, 0, 255)); };
  out(points, int32_t(item.ExperienceCount), item.ItemId, int16_t(item.BurningTime));
  out(uint8_t(int(kind) | (hasExtension ? HAS_EXTENSION : 0)), type, material);
  out(byte(item.StackCount()), byte(item.MaxStackCount()), uint8_t(item.BackpackId()), item.DecorId, item.IsBlock);

  if (hasExtension) out(parts);
  // Parts go out from the lowest bit up, the order in which ReadExtension() expects them.
  if (parts & Name) out.Write(std::string_view(item.ItemName));
  if (parts & Enchantments) {
    auto count = int32_t(enchantment.Enchantments.size());
    // The length covers penalty, count and elements: 8 + 5 * 2 = 18 for two enchantments.
    out(int32_t(8 + 5 * count), int32_t(enchantment.WorkPenalty), count);
    for (const EnchantElement& element : enchantment.Enchantments) out(element.Level, element.EnchantmentType);
  }
  if (parts & Potion) out(int32_t(8), p.Potion.PotionType, int32_t(p.Potion.Lvl));
  // After 38 bytes this adds (4 - 2) % 4 = 2 zeros; after 40 the outer remainder turns 4 into 0.
  // The distance is measured from the start of the record, as in Read(), not from the start of the
  // stream.
  out.WriteZeros((ALIGNMENT - (out.Size() - start) % ALIGNMENT) % ALIGNMENT);
}

TileCfg TileCfg::Deserialize_TC(ByteReader& in) {
  TileCfg tile;
  in(tile.Id, tile.Position, tile.Count);
  return tile;
}

}  // namespace Qel::Quarvo
