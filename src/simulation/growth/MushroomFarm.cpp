/*
 * Lets mushrooms and mycelium spread, one cell at a time, to a random place nearby. Both ways
 * gather the surroundings in the shared list _neighborBlocks, draw one entry and test light, soil
 * or crowding. Changes go into the batch of the pass, while the breaking of plants on new mycelium
 * is put off until later and makes a batch of its own.
 */
#include <algorithm>

#include "blocks/Block.h"
#include "blocks/BlockSet.h"
#include "blocks/Is.h"
#include "building/kinds/Mushroom.h"
#include "core/RandomManager.h"
#include "native/BlockDatas.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IBuildManager.h"
#include "simulation/AfterPass.h"
#include "simulation/growth/EvolutionStrategies.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

void MushroomFarm::Evolve(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position) {
  const BlockData block = chunk.GetBlock(position);
  const BlockDataPosition place{.WorldPos = WorldPos(chunk, position), .Chunk = &chunk, .InChunkPos = position};
  if (Is::Mushroom(block.ItemId())) MushroomFarming(evolved, place, block.ItemId());
  if (block.ItemId() == ItemId::Mycelium) SpreadMycelium(evolved, place);
  // The entries hold pointers to chunks, so none may be left in the list for a later call, when a
  // chunk may be gone.
  _neighborBlocks.clear();
}

// Spreads a mushroom to one of the places around, unless there are many mushrooms already.
void MushroomFarm::MushroomFarming(EvolvedBlocks& evolved, const BlockDataPosition& place, ItemId id) {
  constexpr float MAX_CHANCE = 0.25f, MIN_CHANCE = 0.1f;  // on the same level, one higher or lower
  constexpr int MANY = 6;
  Container.World()->GetNeighborsBlocksAroundCurrent(_neighborBlocks, place.Chunk->WorldPos().Dimension, place.WorldPos,
                                                     {2, 1, 2});
  if (_neighborBlocks.empty()) return;
  // The cell is drawn before it is known to be free. Where a quarter of the cells around are air,
  // three draws in four end at the next test, so mushrooms spread more slowly in narrow places.
  const BlockDataPosition target = _neighborBlocks[size_t(Core::RandomManager::Next(int(_neighborBlocks.size())))];
  const auto isMushroom = [](const BlockDataPosition& near) { return Is::Mushroom(near.BlockData().ItemId()); };
  if (target.BlockData().ItemId() != ItemId::Air || std::ranges::count_if(_neighborBlocks, isMushroom) >= MANY) return;
  if ((target.WorldPos.y == place.WorldPos.y ? MAX_CHANCE : MIN_CHANCE) <= Core::RandomManager::NextFloat()) return;

  // Read before Build, which may already change the cell. The batch needs the block that stood
  // there before.
  const BlockData old = target.BlockData();
  const Block& kind = BlockSet::GetBlock(id, 0);
  const auto mushroom = kind.Construct(target, Engine::Vec3(0), id, 0, Direction::None, nullptr, Container);
  bool sendChanges = false;
  // Build may refuse the place, and only a built mushroom that asks for its changes to be sent
  // enters the batch.
  if (mushroom && kind.Build(*mushroom, target, sendChanges, Container, false, nullptr, false) && sendChanges)
    IWorld::AddUpdatedBlock(evolved, *target.Chunk, target.WorldPos, old, *mushroom);
}

// Spreads mycelium over the soil around, as far as there is light. Plants on it break.
void MushroomFarm::SpreadMycelium(EvolvedBlocks& evolved, const BlockDataPosition& place) {
  constexpr int MUCH_LIGHT = 9, SOME_LIGHT = 4;
  // The spreading mycelium needs a light of 9 above it, the soil it takes only 4.
  if (!Mushroom::IsValidLightForMycelium(place.Up(), MUCH_LIGHT, Container)) return;
  const DimensionType dimension = place.Chunk->WorldPos().Dimension;
  Container.World()->GetNeighborsBlocksAroundCurrent(_neighborBlocks, dimension, place.WorldPos, {1, 3, 1});
  // Here the unfit cells go before the draw, so one spread is certain if any cell is left. Upwards
  // it climbs one step at most: from height 64 it reaches 65, but not 66.
  std::erase_if(_neighborBlocks, [&](const BlockDataPosition& near) {
    return near.WorldPos.y > place.WorldPos.y + 1 || !Mushroom::IsValidBlockForMycelium(near) ||
           !Mushroom::IsValidLightForMycelium(near.Up(), SOME_LIGHT, Container);
  });
  if (_neighborBlocks.empty()) return;
  const BlockDataPosition target = _neighborBlocks[size_t(Core::RandomManager::Next(int(_neighborBlocks.size())))];
  Write(evolved, target, target.BlockData(), BlockData(ItemId::Mycelium, 0));
  if (Is::OneOf<ItemId::Air, ItemId::Fire, ItemId::Flowing_Water, ItemId::Flowing_Lava>(
          target.Up().BlockData().ItemId()))
    return;
  // The destruction works on the world itself and can take further blocks with it, so it waits
  // until after the pass. The place is looked up again then, and the changes are announced here
  // because the batch of the pass no longer takes them.
  After.Add([&container = Container, dimension, above = target.WorldPos + Vector3i::Up] {
    EvolvedBlocks broken;  // breaks the block above, with all that depends on it
    container.GeneralBuildManager()->ProcessDestroy(container.World()->GetBlockDataPosition(dimension, above), nullptr,
                                                    true, broken, true, false);
    container.World()->RaiseUpdatedBlockEvents(broken);
  });
}

}  // namespace Qel::Quarvo
