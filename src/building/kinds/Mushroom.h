// Where mushrooms may be set and stay: on firm ground, in the dark or on soil that they love. And where mycelium
// spreads. Main thread.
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
  // True when the mushroom there cannot stay. It then breaks off, unless `checkOnly`.
  static bool CheckMushroom(EvolvedBlocks& evolved, const BlockDataPosition& place, IServiceLocator& container,
                            bool checkOnly);

  static bool IsValidLightForMycelium(const BlockDataPosition& place, int value, IServiceLocator& container);
  static bool IsValidBlockForMycelium(const BlockDataPosition& place);
};

}  // namespace Qel::Quarvo
