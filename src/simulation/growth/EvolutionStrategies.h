// Everything that random ticks do to plants, ground, ice and snow, and the table of all strategies. Fire and lava have
// theirs in simulation/fire.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "simulation/growth/EvolutionStrategy.h"
#include "world/BlockDataPosition.h"
#include "world/EvolvedBlocks.h"

namespace Qel::Quarvo {

struct EvolutionStrategyRow {
  EvolutionStrategyType Type;
  std::unique_ptr<EvolutionStrategy> (*Make)(IServiceLocator& container, AfterPass& after, EvolutionStrategyType type);
};
std::span<const EvolutionStrategyRow> EvolutionStrategies();

class Growing final : public EvolutionStrategy {
 public:
  static constexpr float SAPLING_CHANCE = 0.3f;

  using EvolutionStrategy::EvolutionStrategy;
  void Evolve(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position) override;

  // Turns a sapling into its tree, with that chance (0..1) and if there is room. The blocks are written then; a batch
  // with Success is to be drawn and announced.
  static EvolvedBlocks GrowingSapling(Chunk& chunk, Vector3i position, BlockData block, IServiceLocator& container,
                                      float chance);

 private:
  using Grower = void(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position, BlockData block);
  Grower GrowingNetherWart, GrowingColumn, GrowingCrops, GrowingStem, TurningPumpkin, GrowingGrass;
};

class Decay final : public EvolutionStrategy {  // leaves without a trunk
 public:
  using EvolutionStrategy::EvolutionStrategy;
  void Evolve(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position) override;
};

class Freezing final : public EvolutionStrategy {  // water and ground while it snows
 public:
  static constexpr int FULL_SNOW = 8;   // layers
  static BlockData SnowOf(int layers);  // from FULL_SNOW on, a whole block of snow

  using EvolutionStrategy::EvolutionStrategy;
  void Evolve(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position) override;
  static bool IsCoveredBySnow(BlockData block, BlockData above);

 private:
  void CoveringBySnow(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position);
  void EvolveSnowLayer(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position, BlockData block);
  bool IsKeptLow(const Chunk& chunk, Vector3i position) const;
  void FreezingWater(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position);
};

class Melting final : public EvolutionStrategy {  // ice and snow beside a light
 public:
  using EvolutionStrategy::EvolutionStrategy;
  void Evolve(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position) override;
};

class FarmlandUpdating final : public EvolutionStrategy {  // wet or dry, and in the end dirt
 public:
  static constexpr int REACH = 4;  // blocks to the side, from which water wets it

  using EvolutionStrategy::EvolutionStrategy;
  void Evolve(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position) override;

  // Whether rain or water near by wets farmland there. None: some of the land around is not loaded.
  static std::optional<bool> CheckFarmHydration(const IServiceLocator& container, DimensionType dimension,
                                                Vector3i worldPos);
};

class TurnToDirt final : public EvolutionStrategy {  // grass in the dark
 public:
  using EvolutionStrategy::EvolutionStrategy;
  void Evolve(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position) override;
};

class MushroomFarm final : public EvolutionStrategy {  // mushrooms and mycelium spread
 public:
  using EvolutionStrategy::EvolutionStrategy;
  void Evolve(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position) override;

 private:
  void MushroomFarming(EvolvedBlocks& evolved, const BlockDataPosition& place, ItemId id);
  void SpreadMycelium(EvolvedBlocks& evolved, const BlockDataPosition& place);

  std::vector<BlockDataPosition> _neighborBlocks;  // filled and emptied by each search
};

class SpawnRouter final : public EvolutionStrategy {  // once for each column; changes no block
 public:
  using EvolutionStrategy::EvolutionStrategy;
  void Evolve(EvolvedBlocks&, Chunk&, Vector3i) override {}
};

class RandomTick final : public EvolutionStrategy {  // a strategy that does nothing
 public:
  using EvolutionStrategy::EvolutionStrategy;
  void Evolve(EvolvedBlocks&, Chunk&, Vector3i) override {}
};

}  // namespace Qel::Quarvo
