/*
 * Ties strategy types to functions that build their classes, so that EvolutionManager can fill its
 * slots from the table without naming a class.
 */
#include "simulation/growth/EvolutionStrategies.h"

#include "simulation/fire/FireRules.h"

namespace Qel::Quarvo {

namespace {

// Each instance is a plain function whose address fits the Make field of a row. T must accept
// these three arguments, which the strategies do through the inherited constructor.
template <class T>
std::unique_ptr<EvolutionStrategy> Make(IServiceLocator& container, AfterPass& after, EvolutionStrategyType type) {
  return std::make_unique<T>(container, after, type);
}

// The strategies, in any order; the kinds of blocks that each serves are in EvolutionManager.cpp.
constexpr EvolutionStrategyRow ROWS[] = {
    {EvolutionStrategyType::Growing, Make<Growing>},
    {EvolutionStrategyType::Burning, Make<Burning>},
    {EvolutionStrategyType::SpreadFireFromLava, Make<LavaController>},
    {EvolutionStrategyType::Freezing, Make<Freezing>},
    {EvolutionStrategyType::Melting, Make<Melting>},
    {EvolutionStrategyType::Decay, Make<Decay>},
    {EvolutionStrategyType::FarmlandUpdating, Make<FarmlandUpdating>},
    {EvolutionStrategyType::TurningToDirt, Make<TurnToDirt>},
    {EvolutionStrategyType::MushroomFarming, Make<MushroomFarm>},
    {EvolutionStrategyType::Spawn, Make<SpawnRouter>},
    {EvolutionStrategyType::Random, Make<RandomTick>},
};

}  // namespace

// The table is a constant of the program, so the span stays good for as long as it runs.
std::span<const EvolutionStrategyRow> EvolutionStrategies() { return ROWS; }

}  // namespace Qel::Quarvo
