// What the online services offer for coins.
#pragma once

#include <cstdint>
#include <string>

#include "kitlo/enums/ItemId.h"

namespace Qel::Quarvo {

struct ShopItem {
  int64_t Id = 0;
  KitloCore::ItemId ItemId{};
  uint8_t DecorId = 0, PotionLvl = 0;
  int32_t Count = 0, Price = 0;
  bool TopSeller = false, IsCraftItem = false;
  KitloCore::ItemId CurrencyItemId{};  // Air: paid in coins; otherwise that many of this item
  uint8_t CurrencyDecorId = 0;
};

struct ShopSkin {
  std::string Name;
  int32_t Price = 0;   // coins; 0: free
  int32_t Gender = 0;  // 0 girl, 1 boy
  int32_t SkinIndex = 0;
  bool IsPurchased = false;
};

}  // namespace Qel::Quarvo
