/*
 * Turns the contents of containers into a comparator level. The fullness of the stacks is summed
 * up, divided by the number of slots and spread over 1 to 15; apart from chests, a container
 * without contents skips that step and gives 0.
 */
#include "mechanics/tiles/ItemSignalCalculator.h"

#include "mechanics/containers/Chest.h"
#include "mechanics/stations/BrewingStand.h"
#include "mechanics/stations/Furnace.h"
#include "shell/IServiceLocator.h"
#include "world/ITileEntityManager.h"

namespace Qel::Quarvo::ItemSignalCalculator {

namespace {

// The cast cuts off the fraction: a fullness of 1.5 in 3 slots gives 1 + 7 = 8, and one full stack
// in 27 slots gives 1.51, thus 1. Only full slots throughout reach 15.
uint8_t SignalOf(float fullness, int slots) { return uint8_t(1 + fullness / float(slots) * 14); }

float FullnessOf(const ItemPtr& item) { return item ? GetFullness(*item) : 0; }

float FullnessOf(const ItemsHolder<Item>& holder) {
  float sum = 0;
  for (const ItemPtr& item : holder.Items()) sum += GetFullness(*item);
  return sum;
}

}  // namespace

// The lower bound of 1 keeps a maximum of zero from dividing by zero.
float GetFullness(const Item& item) { return float(item.StackCount()) / float(std::max(item.MaxStackCount(), 1)); }

uint8_t CalculateItemsHolderSignal(const ItemsHolder<Item>& holder) {
  return holder.OccupiedSlots() == 0 ? 0 : SignalOf(FullnessOf(holder), holder.Size());
}

uint8_t CalculateFurnaceSignal(const Furnace& furnace) {
  const float sum = FullnessOf(furnace.Fuel()) + FullnessOf(furnace.Ingredient()) + FullnessOf(furnace.Product());
  return sum == 0 ? 0 : SignalOf(sum, 3);
}

uint8_t CalculateBrewingStandSignal(const BrewingStand& stand) {
  float sum = FullnessOf(stand.Ingredient());
  for (auto slot : {BrewingStand::Left, BrewingStand::Middle, BrewingStand::Right})
    sum += FullnessOf(stand.GetBottle(slot));
  // The divisor 4 stands for the ingredient and the three bottles.
  return sum == 0 ? 0 : SignalOf(sum, 4);
}

// An empty chest gives 1, unlike other containers.
uint8_t CalculateChestSignal(const Chest& chest) {
  float sum = FullnessOf(static_cast<const ItemsHolder<Item>&>(chest));
  int slots = chest.Size();
  // Two halves count as one container: if they are of equal size, one full and the other empty,
  // the level is 1 + 7 = 8.
  if (const Chest* other = chest.OtherHalf()) {
    sum += FullnessOf(static_cast<const ItemsHolder<Item>&>(*other));
    slots += other->Size();
  }
  return SignalOf(sum, slots);
}

}  // namespace Qel::Quarvo::ItemSignalCalculator
