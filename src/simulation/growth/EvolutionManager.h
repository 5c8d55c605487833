// Random ticks, which change blocks that nobody touches: in every tick a few blocks of each chunklet near the players
// are picked at random and handed to the strategies for their kind. Lives while a world is loaded. Main thread.
//
// A cell is picked about once in 68 seconds. All changes of a pass are drawn and announced together at its end.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "simulation/AfterPass.h"
#include "simulation/growth/EvolutionStrategy.h"

namespace Qel::Quarvo {

class INetworkPlayer;

class EvolutionManager {
 public:
  enum class EvolutionRestrictions : int32_t {
    None = 0,
    Fire = 1,
    Lava = 2,
    Spawn = 3
  };                                        // what a pick is for: any block, fire, flowing lava, or one per column
  static constexpr int BlockTickCount = 3;  // picks of each kind in a chunklet

  explicit EvolutionManager(IServiceLocator& container);
  ~EvolutionManager();

  bool Start();  // both return whether it ran before
  bool Stop();
  void Unsubscribe() { _subscriptions.Clear(); }  // no more passes in this world
  bool IsRunning() const { return _isRunning; }
  bool IsEvolutionInProgress() const { return _isEvolutionInProgress; }  // a pass runs, or is announced
  int64_t Time() const { return _time; }                                 // tick of the last pass

  void OnTick(int64_t time);
  void EvolutionTick(int64_t time);  // one pass, whatever the player does

  static bool CheckGrowingItems(KitloCore::ItemId id);  // whether such blocks grow

  // The strategies for a block. The list is good until the next call.
  const std::vector<EvolutionStrategyType>& GetEvolutionStrategyType(const Chunk& chunk, BlockData block, int y,
                                                                     EvolutionRestrictions restriction);
  // The strategy as that dimension has it; None where it does not exist there.
  EvolutionStrategyType DimensionDependentStrategyFix(EvolutionStrategyType strategy, DimensionType dimension) const;
  // std::out_of_range: there is no such strategy.
  void Evolve(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position, EvolutionStrategyType type);

 private:
  struct Pick {
    uint16_t Cell;
    EvolutionRestrictions Restriction;
    BlockData Block;
  };

  void OnWorldBuilded();
  void OnWorldDestroyed();
  bool IsChosen(const Chunk& chunk) const;  // in range, and drawn by chance: less often far away
  void Draw(Chunk& chunk, bool lavaTick);
  void ProcessBlock(EvolvedBlocks& evolved, Chunk& chunk, const Pick& pick, bool lavaTick);

  IServiceLocator& _container;
  std::array<std::unique_ptr<EvolutionStrategy>, 17> _strategies;  // by type; null: there is none
  AfterPass _after;
  std::vector<Chunk*> _chunks;  // of the pass that runs
  std::vector<Pick> _picks;     // of one column
  std::vector<EvolutionStrategyType> _types;
  int64_t _time = 0;
  bool _low = false, _high = false;  // performance class of the device
  bool _isRunning = false, _isSnowing = false, _evolutionIsPaused = false, _isEvolutionInProgress = false;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
