// What random ticks do to some kinds of blocks: crops grow, fire spreads, ice melts. EvolutionManager owns one of each,
// made from the table in EvolutionStrategies.cpp. Main thread.
#pragma once

#include "kitlo/enums/DimensionType.h"
#include "kitlo/enums/Enum.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class AfterPass;
class Chunk;
class EvolvedBlocks;
class IServiceLocator;
struct BlockDataPosition;

// Only values with a row in the table of strategies can be carried out.
QEL_ENUM(EvolutionStrategyType, uint8_t, None = 0, Growing = 1, GrowingToTree = 2, Spreading = 3, Uprooting = 4,
         Burning = 5, Freezing = 6, Melting = 7, Decay = 8, FarmlandUpdating = 9, TurningToDirt = 10, TurningOff = 11,
         SettingNearbyFires = 12, SpreadFireFromLava = 13, MushroomFarming = 14, Spawn = 15, Random = 16)

class EvolutionStrategy {
 public:
  static constexpr int MeltingLightLevel = 12, CoveringBySnowLightLevel = 10;

  EvolutionStrategy(IServiceLocator& container, AfterPass& after, EvolutionStrategyType type)
      : StrategyType(type), Container(container), After(after) {}
  virtual ~EvolutionStrategy() = default;
  EvolutionStrategy(const EvolutionStrategy&) = delete;

  // `position` is inside the column and may hold any block: look first. A change is written at once, so that the rest
  // of the pass sees it, and noted in the batch, which is drawn and announced when the pass is over. Whatever would
  // touch the world beyond that goes into After.
  virtual void Evolve(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position) = 0;

  const EvolutionStrategyType StrategyType;

 protected:
  static void Write(EvolvedBlocks& evolved, const BlockDataPosition& place, BlockData old, BlockData block);
  static void Write(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position, BlockData old, BlockData block);
  // The old block drops its loot, and blocks that hung on it break; the place itself is written already.
  void BreakAfterPass(DimensionType dimension, Vector3i worldPos, BlockData old);
  static Vector3i WorldPos(const Chunk& chunk, Vector3i position);
  // The light of blocks, not of the sky; 0 where nothing is loaded.
  static int GetLight(const BlockDataPosition& place);
  int GetMaxAdjacentLight(Chunk& chunk, Vector3i position) const;  // of the six around it

  IServiceLocator& Container;
  AfterPass& After;
};

}  // namespace Qel::Quarvo
