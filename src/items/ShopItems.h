// What a shop offers, as items.
#pragma once

#include "items/ItemSet.h"
#include "shell/records/ShopRecords.h"

namespace Qel::Quarvo::ItemSet {

inline const Item* GetItem(const ShopItem& offer) { return GetItem(offer.ItemId, offer.DecorId, offer.PotionLvl); }
inline ItemPtr GetItemClone(const ShopItem& offer) {
  return GetItemClone(offer.ItemId, offer.DecorId, offer.Count, offer.PotionLvl);
}

}  // namespace Qel::Quarvo::ItemSet
