/*
 * Rolls what is left when a block is broken, a creature dies, a gift box is opened or something is
 * fished. Blocks first pass the special cases, such as silk touch, shears and blocks that drop
 * nothing; the others look for a row in the loot tables and drop themselves if there is none. Rows
 * of loot go through GetLoot, which rolls a count, applies Fortune and makes stacks. The last
 * Fortune level is kept for each row of block loot, so that a later drop without a looter still
 * uses it.
 */
#include "blocks/DropSet.h"

#include <algorithm>

#include "blocks/FlowerPot.h"
#include "blocks/loot/LootTables.h"
#include "core/RandomManager.h"
#include "items/EnchantSet.h"
#include "items/ItemSet.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo {

using Core::RandomManager::Next;
using Core::RandomManager::NextFloat;

namespace {

bool IsCreative() {
  const GameData* game = IServiceLocator::Instance ? IServiceLocator::Instance->GameData() : nullptr;
  return game && game->IsCreative();
}

bool HoldsShears(const Looter* looter) {
  return looter && looter->ItemInHand && looter->ItemInHand->ItemProperties.Tool.ToolType == ToolType::Shears;
}

float ChanceWithFortune(const LootItem& row, int fortuneLvl) {
  struct Chances {
    ItemId Id;
    int DecorId;  // -1: any
    float ByLevel[4];
  };
  // The first match wins, so Sapling 3 must stand before the row for any Sapling: at level 2 it
  // gives 0.03125, the others 0.0833. Levels above 3 count as 3, and an item not listed keeps its
  // own probability.
  constexpr Chances CHANCES[] = {
      {ItemId::Apple, -1, {0.05f, 0.0556f, 0.0625f, 0.0833f}},
      {ItemId::Sapling, 3, {0.025f, 0.0278f, 0.03125f, 0.0417f}},
      {ItemId::Sapling, -1, {0.05f, 0.0625f, 0.0833f, 0.1f}},
      {ItemId::Flint, -1, {0.1f, 0.14f, 0.25f, 1}},
  };
  for (const Chances& chances : CHANCES) {
    if (chances.Id != row.Id || (chances.DecorId != -1 && chances.DecorId != row.DecorId)) continue;
    return chances.ByLevel[std::clamp(fortuneLvl, 0, 3)];
  }
  return row.Probability;
}

int RollCount(const LootItem& row, const Looter& looter) {
  float chance = row.Probability;
  if (row.Fortune == FortuneType::Chance && looter.FortuneLvl > 0) {
    chance = ChanceWithFortune(row, looter.FortuneLvl);
    if (row.Id == ItemId::Apple) chance /= 10;  // Fortune is for saplings: without it one finds more apples
  }
  switch (row.Type) {
    case LootType::Common: {
      if (NextFloat() > chance) return 0;
      const int most = looter.CommonDrop + 1;
      // The upper bound of Next is exclusive: MinCount 1 and CommonDrop 2 make it Next(1, 3), so 1
      // or 2 more. The comparison avoids a range that runs backwards.
      const int bonus = looter.CommonDrop > 0 && row.MinCount <= most ? Next(row.MinCount, most) : 0;
      return Next(row.MinCount, row.MaxCount + 1) + bonus;
    }
    case LootType::Uncommon:
      // The bonus is a second try, not a sum: chance 0.1 and UncommonDrop 0.5 give 0.1 + 0.9 * 0.5
      // = 0.55.
      return NextFloat() <= chance || (looter.UncommonDrop > 0 && NextFloat() <= looter.UncommonDrop);
    case LootType::Rare:
      return NextFloat() <= chance + looter.RareDrop;
    case LootType::Equiped:
      return NextFloat() <= chance + looter.EquipmentDrop;
    case LootType::Experience:
      // No chance is rolled here, and both bounds can come up.
      return Next(row.ExpMinCount, row.ExpMaxCount + 1);
  }
  return 0;
}

void AddStacks(DropSet::ItemList& drops, ItemPtr item, int count) {
  if (count < item->MaxStackCount()) {
    item->SetStackCount(count);
    drops.push_back(std::move(item));
    return;
  }
  // A count that reaches the maximum is given as that many separate items. The item itself goes in
  // last, since it is moved away and the clones need it. With a maximum and a count of 1 the loop
  // does not run and the item is added once.
  for (; count > 1; --count) drops.push_back(item->Clone());
  drops.push_back(std::move(item));
}

void AddItem(DropSet::ItemList& drops, ItemPtr item) {
  if (item) drops.push_back(std::move(item));  // some blocks have no item of their own
}

DropSet::ItemList Itself(ItemId id, int decorId) {
  DropSet::ItemList drops;
  AddItem(drops, ItemSet::GetItemClone(id, decorId));
  return drops;
}

// Eight layers give 4, and so does any other number outside 1 to 7, even 0.
int Snowballs(int layers) {
  if (layers >= 1 && layers <= 3) return 1;
  if (layers == 4 || layers == 5) return 2;
  return layers == 6 || layers == 7 ? 3 : 4;
}

void Wear(Item& item, float least, float most) {  // leaves it a random share of its durability
  float whole = item.ItemProperties.MaxDurability();
  // With a durability of 100 and shares from 0.75 to 1 it is left with 75 to 99.
  item.SetDurability(float(Next(int(whole * least), int(whole * most))));
}

// Needs an id that has an item, since the clone is dereferenced at once.
ItemPtr Worn(ItemId id, float least, float most) {
  ItemPtr item = ItemSet::GetItemClone(id, 0);
  Wear(*item, least, most);
  return item;
}

ItemPtr FishedTreasure() {
  // Six outcomes of equal chance; the last one falls to the default.
  switch (Next(0, 6)) {
    case 0: {
      ItemPtr bow = Worn(ItemId::Bow, 0.75f, 1);
      EnchantSet::SetEnchants(*bow, 30, true);
      return bow;
    }
    case 1: {
      ItemPtr book = ItemSet::GetItemClone(ItemId::Book, 0);
      EnchantSet::SetEnchants(*book, 30, true);
      return EnchantSet::BindBook(*book);
    }
    case 2:
      return Worn(ItemId::Fishing_Rod, 0.75f, 1);
    case 3:
      return ItemSet::GetItemClone(ItemId::Fishing_Rod, 0);
    case 4:
      return ItemSet::GetItemClone(ItemId::Saddle, 0);
    default:
      return ItemSet::GetItemClone(ItemId::Lily_Pad, 0);
  }
}

ItemPtr FishedGarbage() {
  // Of twelve equal numbers two give ten Dye, two a worn rod, three a Stick or a String, and the
  // other five draw evenly from REST.
  int kind = Next(0, 12);
  if (kind < 2) return ItemSet::GetItemClone(ItemId::Dye, 0, 10);
  if (kind < 4) return Worn(ItemId::Fishing_Rod, 0.1f, 1);
  if (kind < 7) return ItemSet::GetItemClone(Next(0, 2) == 1 ? ItemId::Stick : ItemId::String, 0);
  constexpr ItemId REST[] = {ItemId::Bowl,   ItemId::Leather, ItemId::Leather_Boots, ItemId::Rotten_Flesh,
                             ItemId::Potion, ItemId::Bone,    ItemId::Tripwire_Hook};
  ItemId id = REST[Next(0, 7)];
  return id == ItemId::Leather_Boots ? Worn(id, 0.75f, 1) : ItemSet::GetItemClone(id, 0);
}

// `roll` is the caller's number from 0 to 999, so a Clownfish comes in 2 of 1000 catches, whatever
// the luck. Of the other fish 15% are Pufferfish, 25% Raw_Salmon and 60% Raw_Fish.
ItemId FishedFish(int roll) {
  int kind = Next(0, 100);
  if (roll < 2) return ItemId::Clownfish;
  if (kind < 15) return ItemId::Pufferfish;
  return kind < 40 ? ItemId::Raw_Salmon : ItemId::Raw_Fish;
}

}  // namespace

// -1 marks a row that no looter has dug yet. The bow durability is drawn once, so the bows that
// skeletons drop from one DropSet share it.
DropSet::DropSet() : _lastFortune(LootTables::OfBlocks().size(), -1), _skeletonBowDurability(Next(0, 385)) {}

// Turns the variant of a placed block into that of its item: Bed 37 gives 37 / 2 % 16 = 2,
// Wooden_door 17 gives 17 / 8 = 2.
int DropSet::ItemVariant(ItemId itemId, int decorId) {
  if (itemId == ItemId::Bed) return decorId / 2 % 16;
  return itemId == ItemId::Wooden_door ? decorId / 8 : decorId;
}

DropSet::ItemList DropSet::GetLoot(const LootData& loot, const Looter* looter) const {
  constexpr Looter NOBODY;
  ItemList drops;
  for (const LootItem& row : loot) {
    int count = looter ? RollCount(row, *looter) : RollCount(row, NOBODY);
    if (count < 1) continue;
    // Comes after the check for an empty roll, so Fortune does not bring back one that failed.
    if (looter && row.Fortune == FortuneType::Additional) count += looter->FortuneLvl;
    if (looter && row.Fortune == FortuneType::Multiplayer) count *= looter->FortuneMultiplyer;
    // A clone, because AddStacks sets a stack count, which must not reach the item in the table.
    ItemPtr item = row.Item ? row.Item->Clone() : ItemSet::GetItemClone(row.Id, row.DecorId);
    if (item) AddStacks(drops, std::move(item), count);
  }
  return drops;
}

DropSet::ItemList DropSet::GetDrop(ItemId itemId, int decorId, bool silkTouch, const Looter* looter,
                                   int additionalData) {
  if (IsCreative()) return {};
  // Comes before the switch, so that Glass or Ice, which drop nothing below, can be had where
  // `silkTouch` allows it.
  if (looter && silkTouch && looter->SilkTouchEnabled) return Itself(itemId, decorId);
  bool shears = HoldsShears(looter);
  // A break leads on to the loot tables, a return ends here: shears get Leaves whole, anything
  // else goes on to the tables.
  switch (itemId) {
    case ItemId::Air:
    case ItemId::Glass:
    case ItemId::Fire:
    case ItemId::Ice:
    case ItemId::Portal:
    case ItemId::Glass_Pane:
    case ItemId::Packed_Ice:
      return {};
    case ItemId::Bed:
      return Itself(itemId, ItemVariant(itemId, decorId));
    case ItemId::Wooden_door:
      // Variants below 48 give the items 0 to 5; higher ones drop nothing.
      return decorId < 48 ? Itself(itemId, ItemVariant(itemId, decorId)) : ItemList();
    case ItemId::Leaves:
    case ItemId::Cobweb:
      if (shears) return Itself(itemId, decorId);
      break;
    case ItemId::Shrub:
      if (shears) return Itself(itemId, decorId == 4 ? 1 : decorId);
      break;
    case ItemId::Dead_Bush:
      if (!looter || shears) return Itself(itemId, decorId);
      break;
    case ItemId::Bedrock:
      return {};
    case ItemId::Vines:
      return shears ? Itself(itemId, decorId) : ItemList();
    case ItemId::Sunflower:
      return decorId == 2 && !shears ? ItemList() : Itself(itemId, decorId);
    case ItemId::Snow:
      return {ItemSet::GetItemClone(ItemId::Snowball, 0, Snowballs(additionalData))};
    case ItemId::Snow_Block:
      return {ItemSet::GetItemClone(ItemId::Snowball, 0, 4)};
    case ItemId::Flower_Pot_Block: {
      // The pot comes first, then the plant that `additionalData` stands for, if there is one.
      ItemList drops = Itself(itemId, decorId);
      if (auto plant = BlockFlowerPot::GetPlant(additionalData)) {
        AddItem(drops, ItemSet::GetItemClone(plant->Id, plant->DecorId));
      }
      return drops;
    }
    case ItemId::GiftBox:
      return GetDropForGiftBox(decorId);
    default:
      break;
  }
  const std::span<const LootTables::BlockLoot> rows = LootTables::OfBlocks();
  for (size_t i = 0; i < rows.size(); ++i) {
    const LootTables::BlockLoot& row = rows[i];
    if (row.Block != itemId || decorId < row.FirstDecor || decorId > row.LastDecor) continue;
    if (looter) _lastFortune[i] = looter->FortuneLvl;
    // A copy, as the probabilities are overwritten below and the table has to stay as it is.
    LootData loot = row.Loot;
    for (LootItem& item : loot.LootItems) {
      // Until a looter has come the level is -1, and the probabilities of the table hold.
      if (item.Fortune == FortuneType::Chance && _lastFortune[i] >= 0) {
        item.Probability = ChanceWithFortune(item, _lastFortune[i]);
      }
    }
    if (!looter) return GetLoot(loot, nullptr);
    // Looting is for creatures: it would make two furnaces out of one.
    Looter digger = *looter;
    digger.CommonDrop = 0;
    return GetLoot(loot, &digger);
  }
  return Itself(itemId, decorId);
}

DropSet::ItemList DropSet::GetDrop(EntityId entityId, const Looter* looter, int decorId, bool isBurning) const {
  if (entityId == EntityId::Sheep) return GetLoot({{.Id = ItemId::Wool, .DecorId = uint8_t(decorId)}}, looter);
  auto rows = LootTables::OfEntities();
  auto row = std::ranges::find(rows, entityId, &LootTables::EntityLoot::Entity);
  if (row == rows.end()) return {};
  // Burning loot counts only if the row has some. Things are rolled without the looter, so nothing
  // he holds adds to their drop.
  ItemList drops =
      GetLoot(isBurning && row->BurningLoot.Count > 0 ? row->BurningLoot : row->Loot, row->IsThing ? nullptr : looter);
  if (entityId == EntityId::Skeleton) {
    for (const ItemPtr& item : drops) {
      if (item->ItemId == ItemId::Bow) item->SetDurability(float(_skeletonBowDurability));
    }
  }
  return drops;
}

DropSet::ItemList DropSet::GetDropForGiftBox(int decorId) const {
  struct Gift {
    ItemId Id;
    int Count = -1, DecorId = 0, PotionLvl = 0;
  };
  // Built at each call, because the Bed takes its variant from the box. The lowest two bits of
  // decorId choose the row: box 6 gives row 2.
  const Gift GIFTS[4][3] = {
      {{ItemId::TNT, 5}, {ItemId::Potion, -1, 5}, {ItemId::Splash_Potion, -1, 15, 2}},
      {{ItemId::Cooked_Chicken, 5}, {ItemId::Potion, -1, 6}, {ItemId::Bed, -1, decorId}},
      {{ItemId::Coal, 5}, {ItemId::Torch, 10}, {ItemId::Redstone, 5}},
      {{ItemId::Iron_Ore, 10}, {ItemId::Cake_Block, 5}, {ItemId::Gold_Ore, 10}},
  };
  ItemList gifts;
  // One roll settles the coins: below 0.05 there are 300, from there to below 0.95 there are 10,
  // and above that none.
  float luck = NextFloat();
  if (luck < 0.95f) gifts.push_back(ItemSet::GetItemClone(ItemId::Coin, 0, luck < 0.05f ? 300 : 10));
  if (Next(2) == 1) {
    const Gift& gift = GIFTS[decorId & 3][Next(3)];
    AddItem(gifts, ItemSet::GetItemClone(gift.Id, gift.DecorId, gift.Count, gift.PotionLvl));
  }
  return gifts;
}

ItemPtr DropSet::GetFishingLoot(const Looter* looter, FishingLootType& lootType) const {
  struct Bands {
    int Fish, Treasure;  // of 1000; the rest is garbage
  };
  constexpr Bands BY_LUCK[] = {{850, 50}, {848, 71}, {847, 92}, {845, 113}};
  int luck = 0;
  if (looter && looter->ItemInHand && looter->ItemInHand->ItemId == ItemId::Fishing_Rod) {
    for (const EnchantElement& element : looter->ItemInHand->ItemProperties.Enchantment.Enchantments) {
      if (element.EnchantmentType != EnchantmentType::LuckOfTheSea) continue;
      // Levels outside 1 to 3 count as no luck, which keeps the index within BY_LUCK. Only the
      // first such enchantment is read.
      luck = element.Level >= 1 && element.Level <= 3 ? element.Level : 0;
      break;
    }
  }
  int roll = Next(0, 1000);
  // With luck 3 the rolls 0 to 844 are fish, 845 to 957 treasure and 958 to 999 garbage: 42 of
  // 1000, against 100 without luck.
  Bands bands = BY_LUCK[luck];
  if (roll < bands.Fish) {
    lootType = FishingLootType::Fish;
    return ItemSet::GetItemClone(FishedFish(roll), 0);
  }
  if (roll < bands.Fish + bands.Treasure) {
    lootType = FishingLootType::Treasure;
    return FishedTreasure();
  }
  lootType = FishingLootType::Garbage;
  return FishedGarbage();
}

}  // namespace Qel::Quarvo
