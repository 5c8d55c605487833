/*
 * Links each observer to the cell in front of it and activates it in the circuits when something
 * visible changes there. `_points` leads from observer to cell and `_observers` from cell to its
 * observers; both must hold the same pairs, so they are altered only through `DeserializeObserver`
 * and `Remove`. A batch of block changes first sets off the observers known so far and then brings
 * the two maps up to date. Observers leave the maps when their block or their column goes.
 */
#include "mechanics/circuits/ObserverManager.h"

#include <algorithm>

#include "blocks/Is.h"
#include "helpers/values/Conversions.h"
#include "mechanics/tiles/TileEntityKinds.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IRedstoneManager.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using KitloCore::Vector3iD;

namespace {

constexpr uint8_t FULL_SIGNAL = RedstoneActivationData::ActivationPower(true);

// Whether an observer sees a change: not the mere turning of a block, but any change of one that holds something.
bool IsSeen(BlockData from, BlockData to, const ITileEntityManager* hub) {
  const ItemId was = from.ItemId(), is = to.ItemId();
  auto staysOne = [&](ItemId id) { return was == id && is == id; };
  // An observer that watches another is not set off while that block stays an observer, whatever
  // else of it changes. A furnace that catches fire is seen, because its id changes.
  if (staysOne(ItemId::Observer) || staysOne(ItemId::Furnace) || staysOne(ItemId::Burning_Furnace)) return false;
  // Once the ids are known to be equal, `was` stands for both. The last two conditions let any
  // reported change of an item frame or of a block with a tile entity manager count, even if all
  // the compared values are equal.
  return was != is || from.DecorId() != to.DecorId() || from.AdditionalData() != to.AdditionalData() ||
         from.Depth() != to.Depth() || from.RedstoneActive() != to.RedstoneActive() ||
         from.RedstonePower() != to.RedstonePower() || staysOne(ItemId::Item_Frame) ||
         (hub && hub->GetTileEntityManager(was));
}

}  // namespace

ObserverManager::ObserverManager(IServiceLocator& container) : BaseBlockChangeMonitoringManager(container) {
  _leaving.Add<&ObserverManager::OnColumnLeaves>(container.World()->ChunkDisposed, this);
}

Vector3i ObserverManager::ObservingPoint(BlockData observer, Vector3i position) {
  return position + ToV3i(observer.FaceDirection());
}

// Removing first makes it fit for turned observers and for repeated reports: the multimap would
// otherwise keep the old pair, and the observer would answer to two cells or twice to one.
void ObserverManager::DeserializeObserver(DimensionType dimension, KitloCore::Direction direction, Vector3i position) {
  Remove(dimension, position);
  const Vector3i point = position + ToV3i(direction);
  _points[WithDim(position, dimension)] = point;
  _observers.emplace(WithDim(point, dimension), position);
}

void ObserverManager::Remove(DimensionType dimension, Vector3i position) {
  const auto known = _points.find(WithDim(position, dimension));
  if (known == _points.end()) return;
  const auto [first, last] = _observers.equal_range(WithDim(known->second, dimension));
  // Several observers may look at one cell, so erasing by key would drop the others too. The
  // search must succeed, since `erase` may not be given the end of the range; that holds as long
  // as both maps agree.
  _observers.erase(std::find_if(first, last, [&](const auto& entry) { return entry.second == position; }));
  _points.erase(known);
}

void ObserverManager::OnBlockChanged(const BlockChangedData& changes) {
  IRedstoneManager* circuits = _container.RedstoneManager();
  if (!circuits) return;
  // Uses the observers as they stood before this batch. One placed together with the block in
  // front of it does not react to that block, but sends the single pulse of a new observer below.
  if (!_observers.empty())
    for (const BlockChangedDataItem& change : changes) {
      const auto [first, last] = _observers.equal_range(WithDim(change.WorldBlockPos, change.Dimension));
      if (first == last || !IsSeen(change.OldData, change.NewData, _container.TileEntityManager())) continue;
      for (auto observer = first; observer != last; ++observer)
        circuits->Activate(change.Dimension, observer->second, FULL_SIGNAL);
    }
  for (const BlockChangedDataItem& change : changes) {
    const bool was = change.OldData.ItemId() == ItemId::Observer, is = change.NewData.ItemId() == ItemId::Observer;
    if (was && !is) Remove(change.Dimension, change.WorldBlockPos);
    // An observer that merely turned is registered anew with its new cell, but sends no pulse; one
    // that kept its direction needs nothing.
    if (!is || (was && change.OldData.FaceDirection() == change.NewData.FaceDirection())) continue;
    DeserializeObserver(change.Dimension, change.NewData.FaceDirection(), change.WorldBlockPos);
    if (!was) circuits->Activate(change.Dimension, change.WorldBlockPos, FULL_SIGNAL);  // a new observer sends a pulse
  }
}

void ObserverManager::OnColumnLeaves(Chunk& chunk) {
  const Chunk2i corner = chunk.WorldPos();
  // Collected first, as `Remove` erases from `_points` and would break the loop over it. An
  // observer in a neighbouring column that looks into this one stays.
  std::vector<Vector3i> leaving;
  for (const auto& [observer, point] : _points)
    if (BlockHelper::WorldToChunkPosition(observer) == corner) leaving.push_back(observer.Pos);
  for (const Vector3i observer : leaving) Remove(corner.Dimension, observer);
}

}  // namespace Qel::Quarvo
