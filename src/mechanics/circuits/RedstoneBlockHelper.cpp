/*
 * Turns the questions and edits of circuits into calls on the loaded world. Reads go to the world
 * or its columns and give a plain default where a column or a service is absent. Writes go
 * straight into one column, and the listeners are told once, after the whole batch. Comparator
 * readings come from a cake's block data or from tile entities, and daylight is worked out from
 * sky light, weather and time.
 */
#include "mechanics/circuits/RedstoneBlockHelper.h"

#include <algorithm>
#include <cmath>

#include "blocks/Is.h"
#include "building/kinds/BlockRail.h"
#include "engine/base/Maths.h"
#include "helpers/values/DirectionExtension.h"
#include "mechanics/circuits/CakeComparatorInput.h"
#include "mechanics/tiles/IComparatorInput.h"
#include "shell/IServiceLocator.h"
#include "simulation/DayNightTimeManager.h"
#include "simulation/weather/WeatherController.h"
#include "world/Chunk.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

IRedstoneBlockHelper::ColumnState RedstoneBlockHelper::GetColumn(const Chunk2i& corner) const {
  const Chunk* chunk = _container.World()->GetChunk(corner);
  // An absent column looks just like a loaded one without light whose neighbours are all there, so
  // `Missing` says nothing by itself.
  if (!chunk) return {};
  ColumnState state{.HasLight = chunk->State().IsHasLight()};
  // Bit i stands for neighbour i: if 0 and 3 are missing, the result is 1 + 8 = 9.
  for (size_t i = 0; i < chunk->GetNeighbors().size(); ++i)
    if (!chunk->GetNeighbors()[i]) state.Missing |= uint8_t(1 << i);
  return state;
}

BlockData RedstoneBlockHelper::GetBlockData(DimensionType dimension, Vector3i worldPos) const {
  return _container.World()->GetBlock(dimension, worldPos);
}

void RedstoneBlockHelper::SetBlocks(const Chunk2i& corner, std::span<const Edit> edits) {
  IWorld& world = *_container.World();
  Chunk* chunk = world.GetChunk(corner);
  // Edits for a column that has gone are dropped, and nobody is told.
  if (!chunk) return;
  std::vector<BlockChangedDataItem> changes;
  changes.reserve(edits.size());
  for (const Edit& edit : edits) {
    const Vector3i p = edit.WorldPos;
    // The low four bits give the place within the column for negative positions too: x = -1
    // becomes 15.
    chunk->SetBlock(p.x & 15, p.y, p.z & 15, edit.New, edit.IsDrawn, true);
    if (edit.IsAnnounced) changes.emplace_back(chunk, p, edit.Old, edit.New);
    // A torch whose inner id changes has its tile entity data renewed, whether or not the edit is
    // announced.
    if (edit.Old.InnerItemId() != edit.New.InnerItemId() && Is::Torch(edit.New.ItemId()) &&
        _container.TileEntityManager())
      _container.TileEntityManager()->UpdateTileEntityData(corner.Dimension, ItemId::Torch, p, edit.New);
  }
  // After the loop, so that listeners find all edits of the batch in place and not half of them.
  if (!changes.empty()) world.RiseOnBlockChanged(BlockChangedData(std::move(changes)), false, true);
}

bool RedstoneBlockHelper::AreRailsConnected(DimensionType dimension, Vector3i worldPos, Vector3i step) const {
  return BlockRail::IsConnect(*_container.World(), dimension, worldPos, step);
}

int RedstoneBlockHelper::ContainerLevel(DimensionType dimension, Vector3i worldPos, KitloCore::Direction face,
                                        bool isDistant) const {
  const BlockData block = _container.World()->GetBlock(dimension, worldPos);
  // A cake needs no tile entity, so it is answered before the manager is asked: a `DecorId` of 3
  // reads as 6.
  if (block.ItemId() == ItemId::Cake_Block) return CakeComparatorInput(block).Level();
  ITileEntityManager* hub = _container.TileEntityManager();
  const IComparatorInput* input = hub ? hub->GetComparatorInput(dimension, worldPos) : nullptr;
  // -1 means that there is nothing to read, unlike 0, which is a valid reading.
  if (!input) return -1;
  // A comparator reads an item frame only on the far side of the block behind it.
  if (block.ItemId() == ItemId::Item_Frame && !(isDistant && block.OverlayDirection() == Anti(face))) return -1;
  return input->Level();
}

uint8_t RedstoneBlockHelper::Daylight(DimensionType dimension, Vector3i p, bool isInverted) const {
  using KitloCore::WeatherType;
  const Chunk* chunk = _container.World()->GetChunk(dimension, p);
  const DayNightTimeManager* time = _container.DayNightTime();
  if (!chunk || !chunk->State().IsHasLight() || !time) return 0;
  const WeatherType weather =
      _container.WeatherController() ? _container.WeatherController()->WeatherType() : WeatherType::WaitForEvent;
  const float clouds = weather == WeatherType::Rain || weather == WeatherType::Snow ? 0.2f
                       : weather == WeatherType::Lightning                          ? 0.33f
                                                                                    : 0;
  // Sky light 15 becomes 12 in rain or snow and about 10 in a thunderstorm.
  const float light = float(chunk->GetLightData(p.x & 15, p.y, p.z & 15).SkyLight()) * (1 - clouds);
  // A whole day is a full turn, so the sine peaks at a quarter of `DayLength`.
  const float turn = float(time->Now()) * 2 * Engine::PI / float(DayNightTimeManager::DayLength);
  // The clamp keeps the sine from going below zero, which the unsigned result could not hold. The
  // inverted reading is half a day later: at three quarters of the day the plain angle is held at
  // PI and gives 0, while the inverted one is PI / 2 and gives the full light.
  const float angle = std::clamp(isInverted ? turn - Engine::PI : turn, 0.0f, Engine::PI);
  return uint8_t(Engine::RoundToInt(light * std::sin(angle)));
}

}  // namespace Qel::Quarvo
