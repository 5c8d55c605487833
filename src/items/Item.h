// One stack of one kind of item: in a slot, in the hand, lying in the world, offered or crafted. ItemSet makes them.
//
// A stack is shared by whoever shows it (slot, hand, hotbar) and lives as long as somebody holds it. Main thread.
#pragma once

#include <memory>
#include <string>

#include "engine/base/Event.h"
#include "items/ItemContainerType.h"
#include "items/ItemProperties.h"
#include "kitlo/Guid.h"
#include "kitlo/enums/ItemId.h"
#include "kitlo/enums/WorldTypes.h"

namespace Qel::Quarvo {

class GameData;
class Item;
using ItemPtr = std::shared_ptr<Item>;  // null: no item

struct ItemFields {  // all that a clone takes over
  KitloCore::ItemId ItemId = ItemId::Air;
  uint8_t DecorId = 0;            // the variant
  bool IsBlock = false;           // it places a block
  uint8_t Height = 0, Width = 0;  // of that block, in sixteenths minus one
  int BurningTime = 0;            // as fuel
  int ExperienceCount = 0;        // of an orb
  ItemContainerType ContainerType = ItemContainerType::None;
  Quarvo::ItemProperties ItemProperties;
  std::string ItemName;                          // given by the player, or of a piece of furniture
  std::shared_ptr<const ItemMetaData> MetaData;  // nobody changes it

 protected:
  int _stackCount = 0, _maxStackCount = 0, _backpackId = 0;
};

class Item : public ItemFields {
 public:
  Item() = default;
  explicit Item(const ItemFields& fields) : ItemFields(fields) {}
  virtual ~Item() = default;

  KitloCore::Guid Guid;  // of a stack that lies in the world or travels to peers

  int StackCount() const { return _stackCount; }
  void SetStackCount(int value);  // told even when it stays the same
  int MaxStackCount() const { return _maxStackCount; }
  void SetMaxStackCount(int value) { _maxStackCount = value; }
  int BackpackId() const { return _backpackId; }  // the slot it lies in
  void SetBackpackId(int value) { _backpackId = value; }

  Engine::Event<Item&> OnStackCountChanged, OnDurabilityChange;
  Engine::Event<Item&> OnItemBroken;  // after the change that left no durability

  void SetDurability(float value);
  void ChangeDurability(float delta) { SetDurability(ItemProperties.Durability() + delta); }
  void Use(ItemAction action, BlockData onWichUsed, const GameData& game);
  void OnRecieveHit(DamageType damage);  // worn armour
  void Wear(float points);               // costs so much durability, unless the Unbreaking enchantment spares it

  virtual ItemPtr Clone() const;  // without Guid and listeners
  ItemPtr Clone(int decorId) const;
  ItemPtr Clone(int decorId, std::shared_ptr<const ItemMetaData> metaData) const;

  // Whether both items may lie in one stack: same kind, variant, potion, enchantments and name.
  bool IsSameItem(const Item& other) const;
  bool IsPotionsEqual(const Item& other) const;
  bool IsEnchantEqual(const Item& other) const;

  BlockData MakeBlockData() const;      // what placing it writes, before the kind has shaped it
  const Block& BlockDataBlock() const;  // the kind that it places
  std::string ToString() const;         // for the log
};

ItemMaterial GetItemMaterial(const Item& item);  // of the armour, else the weapon, else the tool that it is

}  // namespace Qel::Quarvo
