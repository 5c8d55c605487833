// The tables behind DropSet, which alone includes this.
#pragma once

#include <span>

#include "blocks/Loot.h"
#include "kitlo/enums/EntityId.h"

namespace Qel::Quarvo::LootTables {

// The loot of a block. The first row that fits counts; a block without one drops itself.
struct BlockLoot {
  KitloCore::ItemId Block;
  int FirstDecor = 0, LastDecor = 255;
  LootData Loot;
};

struct EntityLoot {
  KitloCore::EntityId Entity;
  bool IsThing = false;  // a vehicle or another thing: gives back its parts, no more with Looting
  LootData Loot;
  LootData BurningLoot = {};  // dropped instead of Loot by a burning creature, unless empty
};

constexpr LootItem Experience(int min, int max) {
  return {.Id = ItemId::XpOrb, .ExpMinCount = min, .ExpMaxCount = max, .Type = LootType::Experience};
}

std::span<const BlockLoot> OfBlocks();
std::span<const EntityLoot> OfEntities();

}  // namespace Qel::Quarvo::LootTables
