/*
 * Writes single blocks into the world and settles what each write touches: old contents, portals,
 * neighbours and the list of changes. BuildChest makes its block and hands it to BuildBlock, which
 * turns to BuildAir when the old block is part of something larger. The changes gather in the
 * caller's EvolvedBlocks, and Apply comes last, once for the whole batch, to refresh that list and
 * pass it to the world.
 */
#include "building/shapes/ShapeBuilderExtensions.h"

#include <string>

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "building/digging/Destruction.h"
#include "kitlo/Utils.h"
#include "mechanics/portals/PortalManager.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IBuildManager.h"
#include "world/AABBRaycastResult.h"
#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using KitloCore::Direction;

namespace {

// The first name of a block with contents: that of its kind, in the language of the player.
std::string NameOf(BlockData block, IServiceLocator& container) {
  const ITileEntityManager* entities = container.TileEntityManager();
  const ILocalizationController* texts = container.LocalizationController();
  // The name stays empty for a kind without a manager for contents, and also if one of the two
  // services is absent.
  if (!texts || !entities || !entities->GetTileEntityManager(block.ItemId())) return {};
  return texts->GetDescription(block.ItemId(), block.DecorId());
}

// Whether the kind's own Build is used, which looks for a wall or joins parts. Other blocks are written directly, even
// without ground, and stay until a block below them changes.
bool IsBuiltByKind(const Block& kind, ItemId id) {
  return kind.CanLevitate() || kind.IsLikeVines() || Is::DoorType(id) || IsRail(id);
}

// Chests, furnaces and frames lose nothing to what is drawn over them.
void SpillContentsAt(const BlockDataPosition& place, IServiceLocator& container) {
  // Needs a loaded chunk if there are contents: BuildAir checks for it, and BuildBlock expects it
  // from its caller.
  ITileEntityManager* entities = container.TileEntityManager();
  if (ITileEntity* contents = entities ? entities->GetTileEntity(place) : nullptr)
    SpillContents(*contents, place.Chunk->WorldPos().Dimension, place.WorldPos, container);
}

// Blocks with parts in other cells, which the service for contents does not remove.
bool IsPartOfMore(ItemId id) { return Is::PistonBase(id) || Is::OneOf<ItemId::Piston_Head, ItemId::Painting>(id); }

}  // namespace

void ShapeBuilderExtensions::BuildAir(BlockData oldBlock, EvolvedBlocks& evolved, const BlockDataPosition& place,
                                      IPlayerController* player, IServiceLocator& container) {
  if (oldBlock.ItemId() == ItemId::Air || !place.Chunk) return;
  // Bedrock does not go through ProcessDestroy, so its change has to be recorded here by hand.
  if (oldBlock.ItemId() == ItemId::Bedrock) {  // nobody can dig it
    place.SetBlock(BlockDatas::AirBlock, true, false);
    return IWorld::AddUpdatedBlock(evolved, *place.Chunk, place.WorldPos, oldBlock, BlockDatas::AirBlock);
  }
  // Contents are looked up by their place, so they spill while the block still stands there.
  SpillContentsAt(place, container);
  container.GeneralBuildManager()->ProcessDestroy(place, player, true, evolved, false, false);
}

void ShapeBuilderExtensions::BuildChest(const Block& kind, const BlockDataPosition& place, Engine::Vec3 look,
                                        ItemId item, int decorId, EvolvedBlocks& evolved, IServiceLocator& container) {
  const std::optional<BlockData> chest =
      kind.Construct(place, look, item, decorId, Direction::Down, &AABBRaycastResult::None, container);
  // The present block is passed as the old one, so that BuildBlock can see a chest under the new
  // chest and leave its items alone.
  if (chest) BuildBlock(place.BlockData(), place, *chest, evolved, container);
}

bool ShapeBuilderExtensions::BuildBlock(BlockData oldBlock, const BlockDataPosition& place, BlockData newBlock,
                                        EvolvedBlocks& evolved, IServiceLocator& container) {
  const Block& kind = newBlock.Block();
  ITileEntityManager* entities = container.TileEntityManager();
  const DimensionType dimension = place.Chunk->WorldPos().Dimension;
  const std::string name = NameOf(newBlock, container);
  bool sendChanges = true;
  // Test and real build share this code, so both choose the same way. A block that is written
  // directly passes every test; a refusal can come only from the kind's own Build.
  const auto build = [&](bool checkOnly) {
    if (IsBuiltByKind(kind, newBlock.ItemId()))
      return kind.Build(newBlock, place, sendChanges, container, name, false, nullptr, checkOnly);
    if (checkOnly) return true;
    place.SetBlock(newBlock, true, false);
    if (entities) entities->RegisterTileEntity(dimension, newBlock.ItemId(), place.WorldPos, name);
    return true;
  };
  // Spilled contents cannot be put back, so a refusal has to come before they are touched. Over
  // air there is nothing to lose, and the real build below gives the answer alone.
  if (oldBlock.ItemId() != ItemId::Air && entities) {
    if (!build(true)) return false;
    // A chest over a chest skips both spilling and unregistering. A chest over a furnace, or the
    // reverse, does both.
    const bool keepsContents = oldBlock.ItemId() == ItemId::Chest && newBlock.ItemId() == ItemId::Chest;
    if (IsPartOfMore(oldBlock.ItemId())) {
      BuildAir(oldBlock, evolved, place, nullptr, container);
    } else if (!keepsContents) {
      SpillContentsAt(place, container);
      entities->UnregisterTileEntity(dimension, oldBlock, place.WorldPos);
    }
  }
  // Obsidian counts too, as it frames portals. The old block is passed along because the cell is
  // about to be overwritten.
  if (Is::OneOf<ItemId::Obsidian, ItemId::Portal>(oldBlock.ItemId()) && container.PortalManager())
    container.PortalManager()->DestroyPortal({dimension, place.WorldPos, oldBlock});
  if (!build(false)) return false;
  const BlockData built = place.BlockData();  // neighbours may have changed its shape
  container.GeneralBuildManager()->TryUpdateNeighbors(place.WorldPos, *place.Chunk, oldBlock, built, evolved, true,
                                                      false);
  IWorld::AddUpdatedBlock(evolved, *place.Chunk, place.WorldPos, oldBlock, built);
  return true;
}

Direction ShapeBuilderExtensions::FindAdheredBlock(const Block& kind, const BlockDataPosition& place) {
  // The first wall in this order wins: with colliders to the west and east, the answer is West. A
  // side that is not loaded is no wall.
  if (kind.IsLikeVines())
    for (Direction side : {Direction::North, Direction::South, Direction::West, Direction::East})
      if (const BlockDataPosition wall = place.Shift(side); wall.Chunk && wall.BlockData().Block().IsCollider())
        return side;
  return Direction::Down;
}

bool ShapeBuilderExtensions::HasSupport(const Block& kind, const BlockDataPosition& place) {
  // Vines get no free pass even if their kind can levitate: they need a wall or ground. For other
  // kinds the last test below fails, since FindAdheredBlock gives them Down.
  const bool floats = kind.CanLevitate() && !kind.IsLikeVines();
  return floats || kind.IsCube() || place.Down().BlockData().Block().IsCollider() ||
         FindAdheredBlock(kind, place) != Direction::Down;
}

void ShapeBuilderExtensions::Apply(EvolvedBlocks& evolved, IWorld& world) {
  // Must run before the update below, which would otherwise send shapes from the moment of each
  // write.
  for (const EvolvedBlocks::Column& column : evolved.Chunks())
    for (const BlockChangedDataItem& change : column.Changes)  // known places: the list does not grow
      evolved.AddUpdatedBlock(*change.Chunk, change.WorldBlockPos,
                              world.GetBlock(change.Dimension, change.WorldBlockPos));
  world.UpdateBlockWithRender(evolved, true, true);
}

}  // namespace Qel::Quarvo
