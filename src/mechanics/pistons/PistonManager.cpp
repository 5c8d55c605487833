/*
 * Makes an engine for a piston base and for no other block, and ends moves early through two hooks
 * of the world. These are subscribed only when the game is injected, so the constructor merely
 * waits for that. One hook leads to all registered pistons, the other to those near a leaving
 * chunk.
 */
#include "mechanics/pistons/PistonManager.h"

#include "blocks/Is.h"
#include "shell/IServiceLocator.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

PistonManager::PistonManager(IServiceLocator& container) : TileEntityTable(container) {
  _subscriptions.Add<&PistonManager::OnInjectedGame>(container.InjectedGame, this);
}

void PistonManager::OnInjectedGame() {
  _subscriptions.Add<&PistonManager::FinishMoves>(_container.World()->PreSaveHook, this);
  _subscriptions.Add<&PistonManager::OnChunkLeaving>(_container.World()->ChunkLeaving, this);
}

TileEntityPtr PistonManager::Make(DimensionType dimension, Vector3i worldPos, BlockData block, const std::string&) {
  block.SetIsBlueprint(false);
  return Is::PistonBase(block.ItemId()) ? std::make_shared<PistonEngine>(_container, dimension, worldPos, block)
                                        : nullptr;
}

void PistonManager::FinishMoves() {
  for (const TileEntityPtr& piston : Entities())
    if (piston->IsRegistered()) static_cast<PistonEngine&>(*piston).FinishMove();
}

void PistonManager::OnChunkLeaving(Chunk& chunk) {
  constexpr int REACH = 14;  // blocks; of the longest row that a piston moves
  const Chunk2i& place = chunk.WorldPos();
  // A reach of 14 is less than the side of a column, so the column and its eight neighbors are
  // enough.
  for (int x = -Chunk::SIZE_X; x <= Chunk::SIZE_X; x += Chunk::SIZE_X)
    for (int z = -Chunk::SIZE_Z; z <= Chunk::SIZE_Z; z += Chunk::SIZE_Z)
      for (const TileEntityPtr& piston : GetTileEntitiesOnChunk(Chunk2i(place.Pos + Vector2i(x, z), place.Dimension))) {
        const Vector3i at = piston->WorldPos() - Vector3i(place.Pos.x, place.Pos.z);
        // For a side of 16, offsets from -14 to 29 count: a piston at -15 goes on moving.
        const auto isNear = [](int offset) { return offset >= -REACH && offset < Chunk::SIZE_X + REACH; };
        if (piston->IsRegistered() && isNear(at.x) && isNear(at.z)) static_cast<PistonEngine&>(*piston).FinishMove();
      }
}

}  // namespace Qel::Quarvo
