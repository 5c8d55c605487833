// Fire: what it clings to, how it spreads, what it burns away, and when it goes out. Main thread.
//
// A fire's age stands in AdditionalData, from 0 to 8; what it clings to, as it is drawn, in ExtraData. Whoever lights
// one uses SetOrUpdateFire.
#pragma once

#include "simulation/growth/EvolutionStrategy.h"
#include "world/BlockDataPosition.h"

namespace Qel::Quarvo {

class Burning final : public EvolutionStrategy {
 public:
  using EvolutionStrategy::EvolutionStrategy;
  void Evolve(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position) override;

  struct FireNeighbour {  // a place and the six blocks around it: which of them can burn?
    struct Side {
      BlockDataPosition Position;
      BlockData Block;
      bool IsFlammable = false;
    };
    BlockDataPosition Origin;
    Side Up, Down, Forward, Backward, Right, Left;

    std::array<const Side*, 6> Sides() const { return {&Up, &Down, &Forward, &Backward, &Right, &Left}; }
  };

  static FireNeighbour GetFireNeighbour(DimensionType dimension, Vector3i worldPos, IServiceLocator& container);
  static bool CanSpread(const FireNeighbour& neighbour);  // something burns around it, and there is no water
  static bool BurnsForEver(BlockData ground);             // a fire on netherrack or magma
  // Writes a fire that knows what it clings to.
  static void SetOrUpdateFire(EvolvedBlocks& evolved, const BlockDataPosition& place, BlockData fire,
                              BlockData oldBlock);
  // The fires around a place learn what has changed there.
  static void UpdateFireNeighbors(EvolvedBlocks& evolved, const BlockDataPosition& place);
  static void IgniteTNT(AfterPass& after, const BlockDataPosition& place);  // when the pass is over

 private:
  bool Spread(EvolvedBlocks& evolved, const BlockDataPosition& fire);
  void BurnNeighbour(EvolvedBlocks& evolved, const BlockDataPosition& fire);
  void DestroyBlock(EvolvedBlocks& evolved, const BlockDataPosition& place, BlockData block);
};

// Lava lights what burns beside and above it, and sets off TNT.
class LavaController final : public EvolutionStrategy {
 public:
  using EvolutionStrategy::EvolutionStrategy;
  void Evolve(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position) override;

 private:
  void FillBlocksAbove(DimensionType dimension, Vector3i worldPos);
  bool TryToSpread(EvolvedBlocks& evolved, DimensionType dimension, Vector3i worldPos);

  std::vector<BlockDataPosition> _blocksAbove;  // of the current call
};

}  // namespace Qel::Quarvo
