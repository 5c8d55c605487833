// The text about a distributor, and whether the player can pay for its upgrade. Shared inside this folder.
#pragma once

#include <string>

#include "items/Item.h"
#include "kitlo/ItemsHolder.h"
#include "kitlo/records/MinigameMap.h"
#include "shell/ILocalizationController.h"
#include "shell/localization/FillText.h"

namespace Qel::Quarvo {

inline std::string InfoOf(const KitloCore::DistributorData& data, const ILocalizationController& texts) {
  return FillText(texts.GetDescription(UIElement::UpgradeMineMessage),
                  {data.Tier, data.StackCount, texts.GetDescription(data.Item, data.DecorId), data.DropInterval});
}

inline bool CanPay(const KitloCore::DistributorData& data, const KitloCore::ItemsHolder<Item>& backpack) {
  return backpack.GetItemsCount([&](const Item& item) {
    return item.ItemId == data.Item && item.DecorId == data.DecorId;
  }) >= data.UpgradeCost;
}

}  // namespace Qel::Quarvo
