// What a season lets the player find: items that lie about, or gift boxes. A few of them are always near him, never in
// his own column and never two in one; as he walks, more come at the edge of what he has around him. Main thread.
#pragma once

#include <unordered_set>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "kitlo/Guid.h"
#include "kitlo/enums/WorldTypes.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class BlockChangedData;
class Chunk;
class IClientPlayerController;
class INetworkPlayer;
class IServiceLocator;

class GatheringEventSpawner {
 public:
  virtual ~GatheringEventSpawner() = default;
  virtual void Start(IClientPlayerController& player);

 protected:
  // `radius`: columns around him that count; `wanted`: how many should be there.
  GatheringEventSpawner(IServiceLocator& container, int radius, int wanted)
      : _container(container), _radius(radius), _canBeInRange(wanted) {}

  virtual std::vector<Vector3i> Places() const = 0;  // of all that are known
  virtual void Place(Chunk& chunk, Vector3i localPosition) = 0;

  IServiceLocator& _container;
  Core::Subscriptions _subscriptions;

 private:
  void OnStartWorldBuilded();
  void OnChunkPosChanged(INetworkPlayer& player, Vector3i from, Vector3i to);
  // Puts the missing items or gift boxes into some of these columns, but not into the player's own.
  void SpawnInRange(const std::vector<Vector3i>& columns, Vector3i own, int most);
  bool Spawn(Vector3i column, Vector3i& place);
  bool InRange(Vector3i place, Vector3i playerColumn) const;

  const int _radius, _canBeInRange;
  IClientPlayerController* _player = nullptr;
  bool _hasBegun = false;
};

class ItemGatheringEvent final : public GatheringEventSpawner {
 public:
  ItemGatheringEvent(IServiceLocator& container, uint8_t decorId)
      : GatheringEventSpawner(container, 2, 6), _decorId(decorId) {}
  void Start(IClientPlayerController& player) override;

 private:
  std::vector<Vector3i> Places() const override;
  void Place(Chunk& chunk, Vector3i localPosition) override;
  void FindItems(Chunk& chunk);  // registers what a newly loaded column holds

  const uint8_t _decorId;
  std::unordered_set<KitloCore::Guid> _items;  // what the player himself throws away does not count
};

class BlockGatheringEvent final : public GatheringEventSpawner {
 public:
  BlockGatheringEvent(IServiceLocator& container, uint8_t firstDecorId, KitloCore::SeasonEventType type)
      : GatheringEventSpawner(container, 3, 1), _firstDecorId(firstDecorId), _type(type) {}
  void Start(IClientPlayerController& player) override;

 private:
  std::vector<Vector3i> Places() const override { return {_blocks.begin(), _blocks.end()}; }
  void Place(Chunk& chunk, Vector3i localPosition) override;
  void FindBlocks(Chunk& chunk);  // registers what a newly loaded column holds
  void OnBlockChanged(const BlockChangedData& changes);

  const uint8_t _firstDecorId;  // its gift boxes have this variant and the next three
  const KitloCore::SeasonEventType _type;
  std::unordered_set<Vector3i> _blocks;
};

}  // namespace Qel::Quarvo
