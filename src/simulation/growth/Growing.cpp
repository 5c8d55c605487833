// Crops, stems, saplings, columns of cactus and cane, and grass that spreads.
#include <algorithm>
#include <cstdlib>

#include "blocks/BlockTraitsTable.h"
#include "blocks/Is.h"
#include "core/RandomManager.h"
#include "entities/LivingCreature.h"
#include "generation/trees/FeatureGenerator.h"
#include "generation/trees/FeatureGeneratorManager.h"
#include "native/BlockDatas.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/INetworkPlayer.h"
#include "shell/ports/IPlayerManager.h"
#include "simulation/DayNightTimeManager.h"
#include "simulation/growth/EvolutionStrategies.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

// GrowingCrops stops at RIPE or anything above it, so a stem marked WITH_FRUIT is never grown
// again either.
constexpr uint8_t WET = 7, RIPE = 7, WITH_FRUIT = 8;  // farmland; crops and stems

bool IsStem(ItemId id) { return Is::OneOf<ItemId::Melon_Stem, ItemId::Pumpkin_Stem>(id); }
bool MayGrow(float chance) { return Core::RandomManager::NextFloat() < chance; }

// The sapling's decor id is the index into the table: 2 gives BirchTree, and 6 or more falls back
// to StandardTree instead of reading past the end.
SurfaceDecorativeItems TreeOf(uint8_t sapling) {
  using enum SurfaceDecorativeItems;
  constexpr SurfaceDecorativeItems TREES[] = {StandardTree, NormalSpruceTree, BirchTree,
                                              JungleTree,   SavannaTree,      DarkOakTree};
  return sapling < std::size(TREES) ? TREES[sapling] : StandardTree;
}

// Whether a player or a creature stands in that cell: the trunk would bury him.
bool IsSomebodyIn(const IServiceLocator& container, DimensionType dimension, Vector3i place) {
  // One cell up or down counts as well: for a sapling at height 64, feet at 63, 64 or 65 hold the
  // tree back.
  const auto isThere = [&](Vector3i feet) {
    const Vector3i away = feet - place;
    return away.x == 0 && away.z == 0 && std::abs(away.y) <= 1;
  };
  return std::ranges::any_of(container.Network()->PlayerManager().GetPlayers(),
                             [&](const INetworkPlayer* player) { return isThere(player->CurrentPosWorld()); }) ||
         std::ranges::any_of(container.EntityLifeCycleSystem()->GetLivingCreatureEntities(),
                             [&](const LivingCreature* creature) {
                               return creature->Dimension() == dimension && isThere(creature->VoxelPosition());
                             });
}

// How good the ground around a crop is; 25 is enough for a step at every tick.
float Points(const IWorld& world, DimensionType dimension, Vector3i place, BlockData ground, ItemId plant) {
  const auto at = [&](int x, int y, int z) { return world.GetBlock(dimension, place + Vector3i(x, y, z)); };
  // On wet ground with eight wet fields around, this comes to 4 + 8 * 0.75 = 10. Dry ground with
  // eight dry fields gives 2 + 8 * 0.25 = 4. The result is always above zero, so GrowingCrops may
  // divide by it.
  float points = ground.DecorId() == WET ? 4 : 2;
  bool isCrowded = false;
  for (int x = -1; x <= 1; ++x)
    for (int z = -1; z <= 1; ++z) {
      const BlockData field = at(x, -1, z);
      if ((!x && !z) || field.ItemId() != ItemId::Farmland) continue;
      points += field.DecorId() == WET ? 0.75f : 0.25f;
      // Only the four corners count as crowding, and only where they are farmland. Straight rows
      // of one plant keep their full points, while a solid field of it is halved, from 10 to 5.
      isCrowded |= x && z && at(x, 0, z).ItemId() == plant;
    }
  return isCrowded ? points / 2 : points;
}

}  // namespace

void Growing::Evolve(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position) {
  using enum KitloCore::ItemId;
  const BlockData block = chunk.GetBlock(position);
  // This has to stand before the test for the Nether: it is the only plant here that grows there.
  if (block.ItemId() == Nether_Wart) return GrowingNetherWart(evolved, chunk, position, block);
  if (chunk.WorldPos().Dimension == DimensionType::Nether) return;
  switch (block.ItemId()) {
    case Dirt:
      return GrowingGrass(evolved, chunk, position, block);
    case Sapling:
      // The tree comes as a batch of its own and is merged column by column, because it may reach
      // into neighbouring chunks. A failed try adds nothing to the pass.
      if (const EvolvedBlocks tree = GrowingSapling(chunk, position, block, Container, SAPLING_CHANCE); tree.Success)
        for (const EvolvedBlocks::Column& column : tree.Chunks()) IWorld::AddUpdatedBlock(evolved, column.Changes);
      return;
    case Crops:
    case Pumpkin:
    case Pumpkin_Stem:
    case Melon_Stem:
    case Carrot_Block:
    case Potato_Block:
    case Beetroot_Block:
      return GrowingCrops(evolved, chunk, position, block);
    case Cactus:
    case Sugar_Canes:
      return GrowingColumn(evolved, chunk, position, block);
    case Cocoa:
      // Stage 2 is the last. The block is built anew for each stage, so its face and overlay must
      // be carried over, or the pod would lose the side it hangs on.
      if (block.DecorId() < 2)
        Write(evolved, chunk, position, block,
              BlockData(Cocoa, uint8_t(block.DecorId() + 1))
                  .WithWidth(7)
                  .WithFace(block.FaceDirection())
                  .WithOverlay(block.OverlayDirection()));
      return;
    default:
      return;
  }
}

void Growing::GrowingNetherWart(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position, BlockData block) {
  // Stage 3 is ripe. Below it, one visit in four brings a step, whatever the light or the time of
  // day.
  if (chunk.GetBlock(position + Vector3i::Down).ItemId() != ItemId::Soul_Sand_Block || block.DecorId() >= 3) return;
  if (MayGrow(0.25f))
    Write(evolved, chunk, position, block, BlockData(ItemId::Nether_Wart, uint8_t(block.DecorId() + 1)));
}

// Grows cactus and sugar cane, up to three blocks high.
void Growing::GrowingColumn(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position, BlockData block) {
  const auto isSame = [&](int y) { return chunk.GetBlock(position + Vector3i(0, y, 0)).ItemId() == block.ItemId(); };
  const Vector3i above = position + Vector3i::Up;
  // Looks two cells down and two up. The top of a column of two finds one block of its kind and
  // grows. The top of a column of three finds two and stops. Lower blocks fail because the cell
  // above them is not air. A block of the same kind hanging two cells above counts too.
  if (isSame(-2) + isSame(-1) + isSame(1) + isSame(2) > 1 || chunk.GetBlock(above).ItemId() != ItemId::Air) return;
  const bool isCane = block.ItemId() == ItemId::Sugar_Canes;
  if (isCane) {
    // Starts at the cane itself and ends at the first block under the column, as it is the ground
    // that must have water beside it, however high the cane already stands.
    Vector3i ground = position;
    while (chunk.GetBlock(ground).ItemId() == ItemId::Sugar_Canes) ground += Vector3i::Down;
    const auto around = Container.World()->GetBlocksAroundCurrent(chunk.WorldPos().Dimension, WorldPos(chunk, ground));
    const bool isWet = std::ranges::any_of(around, [](const BlockDataPosition& place) {
      return place.Chunk && place.BlockData().ItemId() == ItemId::Flowing_Water;
    });
    if (!isWet) return;
  }
  Write(evolved, chunk, above, chunk.GetBlock(above), isCane ? BlockDatas::SugarCanesBlock : BlockDatas::CactusBlock);
}

EvolvedBlocks Growing::GrowingSapling(Chunk& chunk, Vector3i position, BlockData block, IServiceLocator& container,
                                      float chance) {
  EvolvedBlocks tree;
  // The draw comes first, so the search through players and creatures is made only for saplings
  // that would really grow. An empty batch without Success means that nothing has changed.
  if (chance < Core::RandomManager::NextFloat() ||
      IsSomebodyIn(container, chunk.WorldPos().Dimension, WorldPos(chunk, position)))
    return tree;
  // The sapling is taken out before the generator runs, so that it does not stand in the way of
  // its own trunk. From here on, each way out must account for the cell: success records the
  // change, failure puts the sapling back.
  chunk.SetBlock(position, BlockDatas::AirBlock, false);
  BaseFeatureGenerator& generator = container.FeatureGenManager()->GetFeatureGenerator(TreeOf(block.DecorId()));
  tree.Success = generator.GenerateFeature(chunk, position, true, tree);
  if (tree.Success) {
    // The old block is passed in by hand, since the chunk no longer holds the sapling, and the new
    // one is whatever the generator left in the cell.
    IWorld::AddUpdatedBlock(tree, chunk, WorldPos(chunk, position), block, chunk.GetBlock(position));
  } else {
    chunk.SetBlock(position, block, false);
  }
  return tree;
}

void Growing::GrowingCrops(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position, BlockData block) {
  const ItemId id = block.ItemId();
  const BlockData ground = chunk.GetBlock(position + Vector3i::Down);
  // The cheap tests come first, because Points reads the ground and the plants all around.
  if (ground.ItemId() != ItemId::Farmland || Container.DayNightTime()->IsNight()) return;
  if (block.DecorId() >= RIPE) return;
  const DimensionType dimension = chunk.WorldPos().Dimension;
  // More points mean fewer steps and a better chance. With 10 points, 25 / 10 is cut to 2 and the
  // chance is 1/3. With 2 points there are 12 steps and the chance is 1/13. The 1 added below
  // keeps the divisor above zero.
  const int steps = int(25 / Points(*Container.World(), dimension, WorldPos(chunk, position), ground, id));
  if (!MayGrow(1 / float(steps + 1))) return;
  if (IsStem(id)) return GrowingStem(evolved, chunk, position, block);
  if (id == ItemId::Pumpkin) return TurningPumpkin(evolved, chunk, position, block);
  Write(evolved, chunk, position, block, BlockData(id, uint8_t(block.DecorId() + 1)));
}

// The last step sets the fruit beside the stem. Without room for it the stem never bears one.
void Growing::GrowingStem(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position, BlockData block) {
  const uint8_t stage = block.DecorId();
  // The height follows the old stage: 0 gives 3, 5 gives 13, and 6, the last that gets here, gives
  // just 15.
  BlockData grown = BlockData(block.ItemId(), uint8_t(stage + 1)).WithHeight(std::min(stage * 2 + 3, 15));
  if (grown.DecorId() == RIPE) {
    const Vector3i stem = WorldPos(chunk, position);
    for (const BlockDataPosition& place : Container.World()->GetBlocksAroundCurrent(chunk.WorldPos().Dimension, stem)) {
      // The first side that is loaded, empty and has soil below it takes the fruit, and the search
      // ends there, so a stem bears one fruit at most.
      if (!place.Chunk || place.BlockData().ItemId() != ItemId::Air) continue;
      if (!Is::OneOf<ItemId::Dirt, ItemId::Grass_Block, ItemId::Farmland>(place.Down().BlockData().ItemId())) continue;
      const bool isMelon = block.ItemId() == ItemId::Melon_Stem;
      // The pumpkin is set with decor id 1, which TurningPumpkin takes as finished. A grown fruit
      // therefore never turns, even when it lies on farmland.
      Write(evolved, place, place.BlockData(),
            isMelon ? BlockData(ItemId::Melon_block, 0) : BlockData(ItemId::Pumpkin, 1));
      grown.SetDecorId(WITH_FRUIT);
      // Turns the direction towards the fruit by one step of the enum, and the remainder wraps the
      // last value: 3 becomes 0.
      grown.SetFaceDirection(Direction((int(BlockHelper::GetDirectionToBlock(stem, place.WorldPos, false)) + 1) % 4));
      break;
    }
  }
  Write(evolved, chunk, position, block, grown);
}

// A pumpkin that was set on farmland looks around, and then stays as it is.
void Growing::TurningPumpkin(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position, BlockData block) {
  if (block.DecorId() == 1) return;
  BlockData turned = block;
  switch (block.FaceDirection()) {
    case Direction::South:
      turned.SetFaceDirection(Direction::West);
      break;
    case Direction::West:
      turned.SetFaceDirection(Direction::North);
      break;
    case Direction::North:
      turned.SetFaceDirection(Direction::East);
      break;
    // Facing east ends the round: the pumpkin faces south again and its decor id goes up from 0 to
    // 1, which stops all later calls. One that starts facing south is thus written four times:
    // west, north, east, south.
    case Direction::East:
      turned = BlockData(ItemId::Pumpkin, uint8_t(block.DecorId() + 1)).WithFace(Direction::South);
      break;
    default:
      return;
  }
  Write(evolved, chunk, position, block, turned);
}

void Growing::GrowingGrass(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position, BlockData block) {
  constexpr int SOME_LIGHT = 4, MUCH_LIGHT = 9;
  // Only dirt with decor id 0 turns. The limit on the height keeps the cell above inside the
  // column, whose last index is SIZE_Y - 1.
  if (block.DecorId() != 0 || position.y > Chunk::SIZE_Y - 2) return;
  const Vector3i up = position + Vector3i::Up;
  const Native::BlockTraits& above = Traits()[chunk.GetBlock(up)];
  // Together with the next test this admits a transparent block that takes at most 1 from the sky
  // light, or another block that takes exactly 1. Anything darker keeps the dirt bare.
  if (!above.Has(Native::BlockTraits::LightTransparent) && !above.SkyLightReduction) return;
  if (above.SkyLightReduction > 1 || !chunk.LightProcessor().IsReady() || Container.DayNightTime()->IsNight()) return;
  const auto isLit = [](const Chunk& column, Vector3i place, int level) {
    const LightData light = column.GetLightData(place);
    return light.BlockLight() >= level || light.SkyLight() >= level;
  };
  if (!isLit(chunk, up, SOME_LIGHT)) return;
  // The grass may lie from one below to two above the dirt, so it climbs and descends steps. The
  // dirt itself needs a light of 4 above it, but the grass it spreads from needs 9. The first
  // match in this order wins and hands on its decor id.
  for (int x = -1; x <= 1; ++x)
    for (int y = -1; y <= 2; ++y)
      for (int z = -1; z <= 1; ++z) {
        const BlockDataPosition place = Container.World()->GetBlockDataPosition(&chunk, position + Vector3i(x, y, z));
        // The box may reach into a column that is not loaded, or so high that the cell above the
        // grass, whose light is read next, would lie outside.
        if (!place.Chunk || place.InChunkPos.y < 0 || place.InChunkPos.y > Chunk::SIZE_Y - 2) continue;
        const BlockData grass = place.BlockData();
        if (grass.ItemId() != ItemId::Grass_Block || !isLit(*place.Chunk, place.InChunkPos + Vector3i::Up, MUCH_LIGHT))
          continue;
        return Write(evolved, chunk, position, block, BlockData(ItemId::Grass_Block, grass.DecorId()));
      }
}

}  // namespace Qel::Quarvo
