/*
 * Holds the fire rules that need no random tick: what surrounds a place, whether fire can live
 * there, and how a fire is written. SetOrUpdateFire works out the cling mask from the neighbours,
 * so UpdateFireNeighbors has to run after a block beside a fire has changed, or the mask goes
 * stale.
 */
#include "simulation/fire/FireRules.h"

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "helpers/game/BlockIds.h"
#include "shell/IServiceLocator.h"
#include "simulation/weather/WeatherController.h"
#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

constexpr Direction SIDES[] = {Direction::North, Direction::South, Direction::East, Direction::West};

BlockData Beside(const BlockDataPosition& place, Direction side) {
  // A place without a chunk counts as a default block.
  const BlockDataPosition next = place.Shift(side);
  return next.Chunk ? next.BlockData() : BlockData();
}
bool IsAirOrFire(BlockData block) { return Is::OneOf<ItemId::Air, ItemId::Fire>(block.ItemId()); }
bool Burns(BlockData block) { return !IsAirOrFire(block) && block.Block().Flammability() > 0; }

// What a fire clings to, as it is drawn: the block above, the floor, and the four sides.
uint8_t MaskAt(const BlockDataPosition& place) {
  // Bit 7 is always set. Above is 1, the floor 2, and the sides 4, 8, 16 and 32 in the order of
  // SIDES: a fire on stone with planks to the east has 0x80 + 2 + 16 = 0x92.
  int mask = 0x80;
  const BlockData up = Beside(place, Direction::Up), down = Beside(place, Direction::Down);
  bool isFree = true;
  for (int i = 0; i < 4; ++i) {
    const BlockData side = Beside(place, SIDES[i]);
    isFree &= IsAirOrFire(side);
    if (Burns(side)) mask |= 4 << i;
  }
  // The block above counts only when all four sides are air or fire.
  if (!IsAirOrFire(up) && isFree) mask |= 1;
  if (!IsAirOrFire(down) && !Is::Liquid(down.ItemId())) mask |= 2;
  return uint8_t(mask);
}

}  // namespace

Burning::FireNeighbour Burning::GetFireNeighbour(DimensionType dimension, Vector3i worldPos,
                                                 IServiceLocator& container) {
  const BlockDataPosition origin = container.World()->GetBlockDataPosition(dimension, worldPos);
  const auto side = [&](Direction direction) {
    const BlockData block = Beside(origin, direction);
    return FireNeighbour::Side{origin.Shift(direction), block, block.Block().Flammability() > 0};
  };
  return {origin,
          side(Direction::Up),
          side(Direction::Down),
          side(Direction::North),
          side(Direction::South),
          side(Direction::East),
          side(Direction::West)};
}

bool Burning::CanSpread(const FireNeighbour& n) {
  bool burns = false;
  for (const FireNeighbour::Side* side : n.Sides()) {
    // Water on one side outweighs fuel on all the others.
    if (side->Block.ItemId() == ItemId::Flowing_Water) return false;
    burns |= side->IsFlammable;
  }
  return burns;
}

bool Burning::BurnsForEver(BlockData ground) {
  uint8_t variant = ground.DecorId();
  return Is::OneOf<ItemId::Netherrack, ItemId::Magma_Block>(ConvertSlopeIdToDefaultId(ground.ItemId(), variant));
}

void Burning::SetOrUpdateFire(EvolvedBlocks& evolved, const BlockDataPosition& place, BlockData fire,
                              BlockData oldBlock) {
  if (!place.Chunk) return;
  // The mask must be set before the comparison: a fire whose age and mask are both unchanged then
  // writes nothing and reports no update.
  fire.SetExtraData(MaskAt(place));
  if (fire.SameBytes(oldBlock)) return;
  place.SetBlock(fire, false, false);
  if (WeatherController* weather = place.Chunk->Container().WeatherController()) weather->AddFireToProcess(place);
  IWorld::AddUpdatedBlock(evolved, *place.Chunk, place.WorldPos, oldBlock, fire);
}

// Passes each fire as both new and old block, so only a changed mask leads to a write. It does not
// go on from there to further fires.
void Burning::UpdateFireNeighbors(EvolvedBlocks& evolved, const BlockDataPosition& place) {
  for (const BlockDataPosition& next : place.Neighbors6())
    if (next.Chunk && next.BlockData().ItemId() == ItemId::Fire)
      SetOrUpdateFire(evolved, next, next.BlockData(), next.BlockData());
}

}  // namespace Qel::Quarvo
