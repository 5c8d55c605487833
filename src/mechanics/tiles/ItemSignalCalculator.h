// How full a container is, as a comparator reads it: 0 for an empty one (1 for a chest), 1 to 15 by the mean fullness
// of its slots.
#pragma once

#include "items/Item.h"
#include "kitlo/ItemsHolder.h"

namespace Qel::Quarvo {

class BrewingStand;
class Chest;
class Furnace;

namespace ItemSignalCalculator {

float GetFullness(const Item& item);  // of a stack, 0 to 1
uint8_t CalculateFurnaceSignal(const Furnace& furnace);
uint8_t CalculateBrewingStandSignal(const BrewingStand& stand);
uint8_t CalculateItemsHolderSignal(const KitloCore::ItemsHolder<Item>& holder);
uint8_t CalculateChestSignal(const Chest& chest);

}  // namespace ItemSignalCalculator
}  // namespace Qel::Quarvo
