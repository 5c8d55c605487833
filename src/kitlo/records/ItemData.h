// One stack of items as saves and peers carry it; DataMapper makes it of the game's items and back.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "kitlo/enums/EnchantmentType.h"
#include "kitlo/enums/ItemId.h"

namespace Qel::KitloCore {

struct EnchantElement {
  int32_t Level = 0;
  KitloCore::EnchantmentType EnchantmentType = KitloCore::EnchantmentType::None;

  bool operator==(const EnchantElement&) const = default;
};

QEL_ENUM(ItemMetaDataType, uint8_t, CrossbowProjectile = 0, Book = 1)

// What only one kind of item carries. Stacks share it; nobody changes it once it hangs on one.
struct ItemMetaData {
  virtual ~ItemMetaData() = default;
  virtual ItemMetaDataType Type() const = 0;

  template <class T>
  const T* OfType() const {  // null when it is something else
    return dynamic_cast<const T*>(this);
  }
};

struct ItemData {
  KitloCore::ItemId ItemId = KitloCore::ItemId::Air;
  uint8_t DecorId = 0;
  int32_t BackpackId = 0;  // slot in the container
  int32_t StackCount = 0;
  float Durability = 0;
  bool IsBlock = false;
  int32_t Experience = 0;
  int32_t WorkPenalty = 0;                                                 // of repairs on an anvil
  std::optional<std::vector<EnchantElement>> Enchantments{std::in_place};  // none: as of an empty slot
  std::string ItemName;                                                    // given by the player
  int32_t PotionLvl = 0;
  std::shared_ptr<const ItemMetaData> MetaData;

  static const ItemData Undefined;  // no item: Void in slot -1
};

struct CrossbowItemMetaData : ItemMetaData {
  ItemData Projectile;  // the one that is loaded

  ItemMetaDataType Type() const override { return ItemMetaDataType::CrossbowProjectile; }
};

}  // namespace Qel::KitloCore
