/*
 * Lets flowing lava set fire to what burns near it. Evolve looks one and then two blocks above the
 * lava through TryToSpread, and if neither lights anything, it tries the tops of flammable blocks
 * around the lava itself. These three steps each have their own roll, and the first success ends
 * the call. The searches share _blocksAbove, which FillBlocksAbove empties and fills anew for each
 * place.
 */
#include <algorithm>

#include "blocks/Block.h"
#include "core/RandomManager.h"
#include "shell/IServiceLocator.h"
#include "simulation/fire/FireRules.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

constexpr float CHANCE_TO_SPREAD = 0.66f;  // of each step

bool CanSpreadFire() { return CHANCE_TO_SPREAD >= Core::RandomManager::NextFloat(); }
bool IsLava(const BlockDataPosition& place) { return place.BlockData().ItemId() == ItemId::Flowing_Lava; }
bool IsFree(const BlockDataPosition& place) { return place.Chunk && place.BlockData().InnerItemId() == ItemId::Air; }
bool IsFlammable(const BlockDataPosition& place) {
  return place.Chunk && !IsLava(place) && place.BlockData().Block().Flammability() > 0;
}

void SetFire(EvolvedBlocks& evolved, const BlockDataPosition& place) {
  Burning::SetOrUpdateFire(evolved, place, BlockData(ItemId::Fire, 0), place.BlockData());
}

}  // namespace

void LavaController::Evolve(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position) {
  constexpr int HIGHEST = 2, TRIES = 3;
  if (chunk.GetBlock(position).ItemId() != ItemId::Flowing_Lava) return;
  const DimensionType dimension = chunk.WorldPos().Dimension;
  const Vector3i lava = WorldPos(chunk, position);
  for (int up = 1; up <= HIGHEST; ++up)
    if (CanSpreadFire() && TryToSpread(evolved, dimension, lava + Vector3i(0, up, 0))) return;
  if (!CanSpreadFire()) return;

  FillBlocksAbove(dimension, lava);
  // The list shrinks with each failed try, so left never exceeds its size: with 2 blocks around,
  // left starts at 2 instead of 3, and an empty list draws nothing.
  for (int left = std::min<int>(TRIES, int(_blocksAbove.size())); left > 0; --left) {
    const size_t drawn = size_t(Core::RandomManager::Next(int(_blocksAbove.size())));
    const BlockDataPosition place = _blocksAbove[drawn];
    if (IsFlammable(place) && IsFree(place.Up())) return SetFire(evolved, place.Up());
    _blocksAbove.erase(_blocksAbove.begin() + long(drawn));  // each is tried once
  }
}

void LavaController::FillBlocksAbove(DimensionType dimension, Vector3i worldPos) {
  _blocksAbove.clear();
  Container.World()->GetNeighborsBlocksAroundCurrent(_blocksAbove, dimension, worldPos, {1, 1, 1});
  std::erase_if(_blocksAbove, [](const BlockDataPosition& place) { return !Chunk::IsInRange(place.InChunkPos); });
}

bool LavaController::TryToSpread(EvolvedBlocks& evolved, DimensionType dimension, Vector3i worldPos) {
  // The place itself joins the list without the range check that its neighbours get, so its height
  // is checked here.
  if (worldPos.y >= Chunk::SIZE_Y) return false;
  FillBlocksAbove(dimension, worldPos);
  _blocksAbove.push_back(Container.World()->GetBlockDataPosition(dimension, worldPos));
  for (const BlockDataPosition& place : _blocksAbove)
    if (place.BlockData().ItemId() == ItemId::TNT) {
      Burning::IgniteTNT(After, place);
      return true;
    }
  // One draw for each height: the fire needs air, no lava right below and something flammable at
  // its side, or this height is given up.
  const BlockDataPosition place = _blocksAbove[size_t(Core::RandomManager::Next(int(_blocksAbove.size())))];
  if (!IsFree(place) || IsLava(place.Down()) || std::ranges::none_of(place.Neighbors4(), IsFlammable)) return false;
  SetFire(evolved, place);
  return true;
}

}  // namespace Qel::Quarvo
