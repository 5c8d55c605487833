// How a hopper puts single items into a container and takes them out. Each adapter knows what its container accepts
// from that side. It holds the container by a checked handle: one that has gone gives and takes nothing.
#pragma once

#include <memory>

#include "items/Item.h"
#include "kitlo/enums/Direction.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class BrewingStand;
class Chest;
class Dropper;
class Furnace;
class Hopper;
class IVantorEvents;

class IHopperPipe {
 public:
  virtual ~IHopperPipe() = default;

  virtual int Add(const ItemPtr& item) = 0;     // one unit, copied; 1 when it went in
  virtual int Remove(const ItemPtr& item) = 0;  // one unit of what GetItem has just answered; 1 when it came out
  virtual ItemPtr GetItem() = 0;                // the very stack that may be taken from next; null: nothing
  virtual Vector3i WorldPos() const = 0;
  virtual bool CanGetItems() const = 0;  // to a hopper below
};

using HopperPipePtr = std::shared_ptr<IHopperPipe>;

// `faceDirection`: of the hopper. From above it feeds what is cooked or brewed, from the sides fuel and bottles.
HopperPipePtr MakeItemsHolderPipe(Dropper& container, bool canGetItems);
HopperPipePtr MakeHopperPipe(Hopper& hopper, const IVantorEvents& clock);  // cannot be emptied by another hopper
HopperPipePtr MakeChestPipe(Chest& chest);  // both halves, first the one that the hopper touches
HopperPipePtr MakeFurnacePipe(Furnace& furnace, KitloCore::Direction faceDirection);
HopperPipePtr MakeBrewingStandPipe(BrewingStand& stand, KitloCore::Direction faceDirection);

}  // namespace Qel::Quarvo
