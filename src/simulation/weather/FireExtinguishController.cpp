/*
 * Keeps a list of fires in the upper world and lets rain put them out by chance. Fires get in
 * through block changes, through direct calls, and through a search of columns in which a chunklet
 * reports fire; they leave when their column is disposed, when they are removed or when they die.
 * OnTick does the search first and the dying after it, on every tenth tick and not in snow. A
 * listed fire may have gone in the meantime, so its cell is looked at again before it is changed.
 */
#include "simulation/weather/FireExtinguishController.h"

#include "core/RandomManager.h"
#include "helpers/values/Conversions.h"
#include "native/BlockDatas.h"
#include "shell/IServiceLocator.h"
#include "shell/settings/IGameSettings.h"
#include "simulation/fire/FireRules.h"
#include "simulation/weather/WeatherController.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

FireExtinguishController::FireExtinguishController(IServiceLocator& container) : _container(container) {
  _subscriptions.Add<&FireExtinguishController::OnChunkDisposed>(container.World()->ChunkDisposed, this);
  _subscriptions.Add<&FireExtinguishController::OnBlockChanged>(container.World()->BlockChanged, this);
}

void FireExtinguishController::AddFireToProcess(const BlockDataPosition& place) {
  if (!place.Chunk || place.Chunk->WorldPos().Dimension != DimensionType::Upper) return;
  if (_container.GameSettings()->GetPerformance() < DevicePerformance::High) return;  // no weather there
  _fires.try_emplace(place.WorldPos, place.BlockData().AdditionalData());
}

void FireExtinguishController::RemoveFireFromProcess(DimensionType dimension, Vector3i worldPos) {
  if (dimension == DimensionType::Upper) _fires.erase(worldPos);
}

void FireExtinguishController::FindFires() {
  for (Chunk* chunk : _container.World()->GetAllChunks()) {
    if (chunk->WorldPos().Dimension != DimensionType::Upper) continue;
    for (const Chunklet& chunklet : chunk->Chunklets()) {
      if (!chunklet.HasFire()) continue;
      // Columns without fire are not marked and are looked at again next time. A marked one has
      // been searched as a whole, so one chunklet decides, and later fires come in through
      // OnBlockChanged.
      if (!_known.insert(chunk->WorldPos()).second) break;
      for (int i = 0; i < Chunk::BLOCKS_COUNT; ++i)
        if (chunk->GetBlockUnsafe(i).ItemId() == ItemId::Fire)
          _fires.try_emplace(ToV3i(i) + chunk->WorldPos().Pos, chunk->GetBlockUnsafe(i).AdditionalData());
      break;
    }
  }
}

// Blasts, friends and building plans leave fires, too.
void FireExtinguishController::OnBlockChanged(const BlockChangedData& changes) {
  for (const BlockChangedDataItem& change : changes)
    if (change.NewData.ItemId() == ItemId::Fire)
      AddFireToProcess(_container.World()->GetBlockDataPosition(change.Dimension, change.WorldBlockPos));
}

void FireExtinguishController::OnChunkDisposed(Chunk& chunk) {
  if (chunk.WorldPos().Dimension != DimensionType::Upper) return;
  // Forgotten, so that the column is searched again when it comes back.
  _known.erase(chunk.WorldPos());
  std::erase_if(_fires, [corner = chunk.WorldPos().Pos](const auto& fire) {
    return BlockHelper::WorldToChunkPosition(fire.first) == corner;
  });
}

void FireExtinguishController::OnTick(int64_t tick, const WeatherController& weather) {
  constexpr int EVERY = 10;
  if (tick % EVERY != 0 || weather.WeatherType() == KitloCore::WeatherType::Snow) return;
  FindFires();
  IWorld& world = *_container.World();
  _dying.clear();
  for (const auto& [place, age] : _fires) {
    if (!weather.IsBlockUnderRain(DimensionType::Upper, place)) continue;
    if (Burning::BurnsForEver(world.GetBlock(DimensionType::Upper, place + Vector3i::Down))) continue;
    // The chance grows with the noted age: 0.2 at age 0, 0.5 at age 10, above 1 from age 27 on.
    // The noted age does not grow while the fire is listed.
    if (0.2f + 0.03f * float(age) > Core::RandomManager::NextFloat()) _dying.push_back(place);
  }
  BlockChangedData changes;
  // A second pass, because erasing from _fires while the loop above walks it would invalidate its
  // iterator.
  for (Vector3i place : _dying) {
    _fires.erase(place);
    const BlockDataPosition cell = world.GetBlockDataPosition(DimensionType::Upper, place);
    const BlockData fire = cell.BlockData();
    if (!cell.Chunk || fire.ItemId() != ItemId::Fire) continue;  // it has gone by itself
    cell.SetBlock(BlockDatas::AirBlock, true, false);
    changes.Add(BlockChangedDataItem(cell, fire, BlockDatas::AirBlock));
  }
  if (changes.Count()) world.RiseOnLiquidBlockChanged(changes);
}

}  // namespace Qel::Quarvo
