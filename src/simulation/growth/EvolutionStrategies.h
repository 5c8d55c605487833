// Everything that random ticks do to plants, ground, ice and snow, and the table of all strategies. Fire and lava have
// theirs in simulation/fire.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "simulation/growth/EvolutionStrategy.h"
#include "world/BlockDataPosition.h"
#include "world/EvolvedBlocks.h"

namespace Qel::Quarvo {

struct EvolutionStrategyRow {
  EvolutionStrategyType Type;
  std::unique_ptr<EvolutionStrategy> (*Make)(IServiceLocator& container, AfterPass& after);
};
std::span<const EvolutionStrategyRow> EvolutionStrategies();

class Melting final : public EvolutionStrategy {  // ice and snow beside a light
 public:
  using EvolutionStrategy::EvolutionStrategy;
  void Evolve(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position) override;
};

class TurnToDirt final : public EvolutionStrategy {  // grass in the dark
 public:
  using EvolutionStrategy::EvolutionStrategy;
  void Evolve(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position) override;
};

}  // namespace Qel::Quarvo
