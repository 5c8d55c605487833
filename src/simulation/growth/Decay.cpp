/*
 * Removes leaves that no trunk holds. Evolve hands the leaf to IsHeld, which searches outwards
 * through other leaves; if neither wood nor unloaded land turns up, the leaf becomes air at once,
 * while its loot waits for the end of the pass.
 */
#include <array>
#include <bitset>

#include "native/BlockDatas.h"
#include "shell/IServiceLocator.h"
#include "simulation/growth/EvolutionStrategies.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

constexpr int REACH = 7, SIDE = 2 * REACH + 1;  // steps from leaf to leaf to the trunk

// Whether a trunk holds the leaf. Leaves that reach land which is not loaded hold, too.
bool IsHeld(const IWorld& world, DimensionType dimension, Vector3i leaf) {
  // Offsets from -7 to 7 on three axes make 15 * 15 * 15 = 3375 cells; the leaf itself has index
  // 1687, the middle.
  std::bitset<SIDE * SIDE * SIDE> seen;
  std::array<Vector3i, SIDE * SIDE * SIDE> steps;
  size_t count = 0;
  const auto visit = [&](Vector3i step) {
    const size_t index = size_t(((step.x + REACH) * SIDE + step.y + REACH) * SIDE + step.z + REACH);
    // Cells are marked when queued, so none enters twice and steps cannot overflow.
    if (!seen[index]) steps[count++] = step;
    seen.set(index);
  };
  visit(Vector3i::Zero);
  size_t next = 0;
  for (int depth = 0; depth <= REACH; ++depth)
    for (const size_t end = count; next < end; ++next) {
      const Vector3i step = steps[next], place = leaf + step;
      const Chunk* chunk = world.GetChunk(dimension, place);
      if (!chunk) return true;
      const ItemId id = chunk->GetBlock(place.x & 15, place.y, place.z & 15).ItemId();
      if (id == ItemId::Wood) return true;
      // Wood 7 steps away still counts, but leaves there lead no further: an offset of 8 would
      // leave the cube.
      if (id != ItemId::Leaves || depth == REACH) continue;
      for (const Vector3i direction : Vector3i::Directions6) visit(step + direction);
    }
  return false;
}

}  // namespace

void Decay::Evolve(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position) {
  const BlockData leaf = chunk.GetBlock(position);
  if (leaf.ItemId() != ItemId::Leaves || leaf.AdditionalData() != 0) return;  // leaves placed on purpose do not decay
  const DimensionType dimension = chunk.WorldPos().Dimension;
  const Vector3i place = WorldPos(chunk, position);
  if (IsHeld(*Container.World(), dimension, place)) return;
  Write(evolved, chunk, position, leaf, BlockDatas::AirBlock);
  BreakAfterPass(dimension, place, leaf);
}

}  // namespace Qel::Quarvo
