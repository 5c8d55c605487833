// What random ticks do to fire.
#include "blocks/Block.h"
#include "blocks/Is.h"
#include "core/RandomManager.h"
#include "shell/EventManager.h"
#include "shell/IServiceLocator.h"
#include "simulation/AfterPass.h"
#include "simulation/fire/FireRules.h"
#include "simulation/weather/WeatherController.h"
#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

// One random tick of a fire: it may go out at once, else it tries to spread, may burn one
// neighbour away, and then ages or dies.
void Burning::Evolve(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position) {
  constexpr int YOUNG = 2, OLDEST = 8;
  constexpr float DIES_OF_AGE = 0.25f;
  const BlockData fire = chunk.GetBlock(position);
  if (fire.ItemId() != ItemId::Fire) return;
  const DimensionType dimension = chunk.WorldPos().Dimension;
  const BlockDataPosition place{WorldPos(chunk, position), &chunk, position};
  const BlockData below = place.Down().BlockData();
  // Such a fire neither ages nor spreads, nor does it burn its neighbours.
  if (BurnsForEver(below)) return;

  const auto look = [&] { return GetFireNeighbour(dimension, place.WorldPos, Container); };
  const auto isIt = [](ItemId id) {
    return [id](const FireNeighbour::Side* side) { return side->Block.ItemId() == id; };
  };
  const FireNeighbour around = look();
  if (std::ranges::any_of(around.Sides(), isIt(ItemId::Flowing_Water)) ||
      std::ranges::all_of(around.Sides(), isIt(ItemId::Air)))
    return DestroyBlock(evolved, place, fire);

  const int age = fire.AdditionalData();
  const bool hasSpread = Spread(evolved, place);
  BurnNeighbour(evolved, place);
  // Looks around again, since BurnNeighbour may just have taken the last fuel. From age 2 on, fuel
  // alone is not enough: the fire must also have found a place to spread to and stand on a
  // collider.
  bool lives = CanSpread(look()) && (age < YOUNG || (hasSpread && below.Block().IsCollider()));
  // At age 8 a fire on a flammable block lives on, while others have a 1 in 4 chance to die at
  // each tick.
  if (lives && age >= OLDEST)
    lives = below.Block().Flammability() > 0 || Core::RandomManager::NextFloat() >= DIES_OF_AGE;
  if (!lives)
    DestroyBlock(evolved, place, fire);
  else if (age < OLDEST)
    SetOrUpdateFire(evolved, place, fire.WithAdditional(uint8_t(age + 1)), fire);
}

// Spreads a fire to the first free cell near it that has something to burn. False: there is none.
bool Burning::Spread(EvolvedBlocks& evolved, const BlockDataPosition& fire) {
  constexpr int HIGHEST = 4;  // fire spreads farther upwards than to the sides
  const DimensionType dimension = fire.Chunk->WorldPos().Dimension;
  for (int x = -1; x <= 1; ++x)
    for (int y = -1; y <= HIGHEST; ++y)
      for (int z = -1; z <= 1; ++z) {
        const BlockDataPosition place = fire.Shift(Vector3i(x, y, z));
        // This also skips the fire's own cell, which lies within the range.
        if (!place.Chunk || place.BlockData().InnerItemId() != ItemId::Air) continue;
        if (place.Down().BlockData().ItemId() == ItemId::Flowing_Lava) continue;
        const FireNeighbour around = GetFireNeighbour(dimension, place.WorldPos, Container);
        if (!CanSpread(around)) continue;
        // Each flammable side gets its own roll until one succeeds: two sides of flammability 0.3
        // light the cell with a chance of 1 - 0.7 * 0.7 = 0.51.
        for (const FireNeighbour::Side* side : around.Sides())
          if (side->IsFlammable && Core::RandomManager::NextFloat() < side->Block.Block().Flammability() &&
              Container.World()->CanChangeBlock(dimension, place.WorldPos)) {
            SetOrUpdateFire(evolved, place, BlockData(ItemId::Fire, 0), place.BlockData());
            break;
          }
        // True even if no roll succeeded: the search ends at the first fitting cell, so one call
        // lights at most one fire.
        return true;
      }
  return false;
}

void Burning::BurnNeighbour(EvolvedBlocks& evolved, const BlockDataPosition& fire) {
  const FireNeighbour around = GetFireNeighbour(fire.Chunk->WorldPos().Dimension, fire.WorldPos, Container);
  // One roll serves all six sides, and the first side whose encouragement lies below it is
  // destroyed, so at most one block goes in each call.
  const float luck = Core::RandomManager::NextFloat();
  for (const FireNeighbour::Side* side : around.Sides())
    if (side->IsFlammable && side->Block.Block().FireEncouragement() < luck)
      return DestroyBlock(evolved, side->Position, side->Block);
}

// Takes away a block that has burnt, or a fire that went out: nothing drops.
void Burning::DestroyBlock(EvolvedBlocks& evolved, const BlockDataPosition& place, BlockData block) {
  if (block.ItemId() == ItemId::Air) return;
  // TNT is not replaced by air here; lighting it is left to the queued action.
  if (block.ItemId() == ItemId::TNT) return IgniteTNT(After, place);
  const DimensionType dimension = place.Chunk->WorldPos().Dimension;
  // Air has to be written first, because the fires around work out their masks from what stands
  // here now.
  Write(evolved, place, block, BlockDatas::AirBlock);
  UpdateFireNeighbors(evolved, place);
  if (WeatherController* weather = Container.WeatherController())
    weather->RemoveFireToProcess(dimension, place.WorldPos);
  // Runs after the pass, when these locals are gone, so place and block are captured by value.
  After.Add([&container = Container, dimension, at = place.WorldPos, block] {
    container.EventManager()->RaiseNonSolidBlockDestroyedByWater(dimension, at, block, false);
  });
}

void Burning::IgniteTNT(AfterPass& after, const BlockDataPosition& place) {
  after.Add(
      [&container = place.Chunk->Container(), dimension = place.Chunk->WorldPos().Dimension, at = place.WorldPos] {
        // The block may have changed between queueing and running, so it is checked again.
        if (container.World()->GetBlock(dimension, at).ItemId() == ItemId::TNT)
          Block::IgniteTNT(dimension, at, container, nullptr);
      });
}

}  // namespace Qel::Quarvo
