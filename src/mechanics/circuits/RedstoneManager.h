// The circuits of one world; see IRedstoneManager. While it is shared they rest, and are read anew afterwards. What
// happens between two circuit ticks waits in three queues. What a tick causes, its own changes of blocks included,
// waits for the next one.
#pragma once

#include "core/signals/Subscriptions.h"
#include "mechanics/circuits/RedstoneDebugSigns.h"
#include "mechanics/circuits/RedstoneEngine.h"

namespace Qel::Quarvo {

class BlockChangedData;
class IServiceLocator;

class RedstoneManager final : public IRedstoneManager {
 public:
  explicit RedstoneManager(IServiceLocator& container, std::unique_ptr<IRedstoneBlockHelper> blockHelper = nullptr);
  ~RedstoneManager() override;

  int64_t RedstoneTick() const override { return _redstoneTick; }
  void RunTick() override;

  using IRedstoneManager::Activate;
  // Declaring this one hides any other overloads of the name in the base; the using line above
  // keeps them callable through this class.
  void Activate(DimensionType dimension, Vector3i worldPos, const RedstoneActivationData& data) override;
  void BreakCircuit(DimensionType dimension, Vector3i hookPos) override;
  void AddChunkToRedstone(Chunk& chunk, std::span<const uint16_t> cells) override;
  std::vector<Vector3i> Pivots(const Chunk& chunk) const override;

  // The memory of a part that has gone serves another one from the next tick on, so the pointer
  // must not be kept across ticks.
  const RedstoneComponent* GetRedstone(DimensionType dimension, Vector3i worldPos) const override;
  bool IsRedstone(BlockData block) const override;
  bool IsPoweredRedstone(BlockData block) const override;
  const RedstoneEngine& Engine() const { return _engine; }

 private:
  // Names its chunk by the corner and owns its cells, so a waiting entry holds no pointer to a
  // chunk or to a caller's span.
  struct Column {
    Chunk2i Corner;
    std::vector<uint16_t> Cells;
  };
  // Keeps both blocks, since the world may hold yet another one by the time a tick reads this.
  struct Change {
    Vector3i WorldPos;
    DimensionType Dimension;
    BlockData Old, New;
  };
  struct Activation {
    enum Type : uint8_t { Switched, WireBroken, ItemCame, ItemWent };
    Vector3i WorldPos;
    DimensionType Dimension;
    // An entry that does not set this counts as a switch.
    Type What = Switched;
    RedstoneActivationData Data;
  };

  void OnRulesChanged();
  void OnTick(int64_t tick);
  void OnBlockChanged(const BlockChangedData& changes);
  void OnRecord();
  void OnChunkLeaving(Chunk& chunk);
  void OnColumnLeaves(Chunk& chunk);
  void WatchWoodenButtons();
  void KeepPulse(const Activation& activation);
  void Do(const RedstoneEngine::Action& action);

  IServiceLocator& _container;
  bool _isResting;
  const std::unique_ptr<IRedstoneBlockHelper> _blockHelper;
  // Declared after the block helper, so it is built after it and destroyed before it.
  RedstoneEngine _engine;
  int64_t _redstoneTick = 0;
  bool _isDue = false, _hasLogged = false;

  RedstoneDebugSigns _debugSigns;
  std::vector<Column> _columns;
  std::vector<Change> _changes, _takenChanges;
  std::vector<Activation> _activations, _takenActivations;
  std::vector<RedstoneEngine::Action> _actions;
  // Being last, these are destroyed first, while the queues and the engine still exist.
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
