// Where mushrooms can be placed and stay: on firm ground in the dark, or on special soil. Also where mycelium spreads.
// Main thread.
#pragma once

#include "world/BlockDataPosition.h"

namespace Qel::Quarvo {

class EvolvedBlocks;
class IServiceLocator;

class Mushroom {
 public:
  static bool IsBlockUnderMushroomSuitable(const BlockDataPosition& ground);
  static bool IsLinghtingLevelSuitable(const BlockDataPosition& place, IServiceLocator& container);
  static bool CanMushroomStayHere(const BlockDataPosition& place, IServiceLocator& container);
  static bool CanSetMushroom(const BlockDataPosition& place, IServiceLocator& container);
  // True if the mushroom cannot stay at its place. It then breaks off and drops.
  static bool CheckMushroom(EvolvedBlocks& evolved, const BlockDataPosition& place, IServiceLocator& container);

  static bool IsValidLightForMycelium(const BlockDataPosition& place, int value, IServiceLocator& container);
  static bool IsValidBlockForMycelium(const BlockDataPosition& place);
};

}  // namespace Qel::Quarvo
