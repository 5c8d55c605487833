// What destroyed blocks, dead creatures, broken vehicles, gift boxes and fishing rods yield. Answers with new stacks
// and never touches the world; the drop manager owns one. Main thread.
#pragma once

#include <memory>
#include <vector>

#include "blocks/Loot.h"
#include "kitlo/enums/EntityId.h"

namespace Qel::Quarvo {

enum class FishingLootType { None, Fish, Garbage, Treasure };

class DropSet {
 public:
  using ItemPtr = std::shared_ptr<Item>;
  using ItemList = std::vector<ItemPtr>;

  DropSet();

  // The variant of the item that places such a block. Variants of placed beds and doors also count halves and hinges.
  static int ItemVariant(ItemId itemId, int decorId);

  // The loot of a block. Without a looter nobody dug it: decay, water, explosions. Nothing in a creative world.
  ItemList GetDrop(ItemId itemId, int decorId, bool silkTouch, const Looter* looter, int additionalData);
  ItemList GetDrop(EntityId entityId, const Looter* looter, int decorId, bool isBurning) const;  // decor: of a sheep
  ItemList GetLoot(const LootData& loot, const Looter* looter) const;
  ItemList GetDropForGiftBox(int decorId) const;
  ItemPtr GetFishingLoot(const Looter* looter, FishingLootType& lootType) const;  // null: nothing bit

 private:
  // The level of Fortune with which each kind of block was dug last, by row of the block tables; -1: never. Leaves that
  // decay later then yield as much.
  std::vector<int> _lastFortune;
  int _skeletonBowDurability;  // all skeletons' bows are equally worn
};

}  // namespace Qel::Quarvo
