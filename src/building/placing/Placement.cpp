/*
 * Turns a click on a block face into a built block, or only checks whether it would work.
 * BuildInternal leads the way: FindPlace settles the cell, with CheckForBuild judging what stands
 * there, then the supporting neighbour is chosen, and the block's own kind decides whether it can
 * replace, what it looks like and how it is written. The world, the backpack and the sounds are
 * touched only after these tests, so a refusal costs the player nothing. Until then the result
 * describes the present content of the cell.
 */
#include "building/placing/Placement.h"

#include "blocks/Block.h"
#include "blocks/BlockSet.h"
#include "blocks/Is.h"
#include "building/digging/Destruction.h"
#include "entities/Entity.h"
#include "entities/LivingCreature.h"
#include "entities/movement/MovementController.h"
#include "helpers/game/EntityKinds.h"
#include "helpers/game/Positions.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "items/Item.h"
#include "kitlo/Utils.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/ISoundManager.h"
#include "world/AABBRaycastResult.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"
#include "world/records/DataMapper.h"

namespace Qel::Quarvo {

namespace {

constexpr int TOP = Chunk::SIZE_Y - 1;  // no block can be built in the top layer

// Whether a block joins what stands behind its cell, and not the ground, though the player aims at no wall.
bool JoinsBehind(const Block& kind, ItemId id, const Block& behind) {
  // A hopper joins any collider behind it, while vine-like blocks and signs also need a full cube
  // there.
  const bool canHang = kind.IsLikeVines() || kind.BlockType() == BlockType::Sign;
  return behind.IsCollider() && (id == ItemId::Hopper || (canHang && behind.IsCube()));
}
// Every shrub gives way to what is built, also dry grass.
bool IsGrass(BlockData block) { return Is::FernOrTallGrass(block) || block.ItemId() == ItemId::Shrub; }
bool IsBucket(ItemId id) { return Is::OneOf<ItemId::Water_Bucket, ItemId::Lava_Bucket>(id); }

// Falls back to the usual radius while the player has no body or the body has no movement
// controller.
float RadiusOf(IPlayerController& player) {
  constexpr float USUAL = 0.3f;
  const PlayerMob* body = player.PlayerMob();
  return body && body->MovementController() ? body->MovementController()->Radius() : USUAL;
}

// Blocks that cannot be placed on glass.
bool SlipsOffGlass(ItemId id, ItemId glass) {
  using enum KitloCore::ItemId;
  // The first three tests hold for both kinds of glass. Ladders and snow are refused on SlopeGlass
  // alone.
  return Is::OneOf<Redstone, Lever, Bed>(id) || Is::PressurePlate(id) || Is::Button(id) ||
         (glass == SlopeGlass && Is::OneOf<Ladder, Snow>(id));
}

}  // namespace

// Without the event service the record carries time 0.
NetBlockData Placement::Tell(BlockData block) const {
  return DataMapper::Convert(block, _container.VantorEvents() ? _container.VantorEvents()->Time() : 0);
}

// Takes one piece from the slot the item names. A missing item or backpack is no error, so callers
// need not check.
void Placement::RemoveItem(IPlayerController& player, const ItemPtr& item) const {
  if (!item || !player.Backpack() || _container.GameData()->IsCreative()) return;
  player.Backpack()->RemoveByIndex(item->BackpackId(), 1, true);
}

NetBuildResult Placement::BuildInternal(const AABBRaycastResult& hit, IPlayerController& player,
                                        Engine::Vec3 lookDirection, ItemId itemId, uint8_t decorId, Vector3i worldPos,
                                        const ItemPtr& item, bool checkOnly) {
  using enum KitloCore::ItemId;
  IWorld& world = *_container.World();
  BlockDataPosition place = world.GetBlockDataPosition(world.CurrentDimension(), worldPos);
  // Each early return below hands this out without Success, so the caller learns what really
  // stands in the cell. FindPlace rewrites it when it moves on to the neighbour.
  NetBuildResult result{.WorldPos = worldPos, .Block = Tell(place.BlockData())};
  if (!IsStable(place.Chunk) || worldPos.y >= TOP) return result;
  if (!FindPlace(hit, itemId, decorId, place, result)) return result;
  const Block& kind = BlockSet::GetBlock(itemId, decorId);
  // Points from the cell back to what was clicked: for a click on the top of a block the normal
  // points up and this is Down, so the cell's support is the block below it.
  Direction normalDirInv = BlockHelper::GetDirectionFromNormal(hit.Normal, true);
  const BlockData behind = place.Shift(normalDirInv).BlockData();
  if (IsBucket(itemId) && behind.ItemId() == Portal) return result;
  // Wires, rails and plants are no wall: what is aimed at their edge stands on the ground.
  const bool hitsWall = hit.SurroundingBlock.BlockData().Block().IsCollider() && !IsGrass(place.BlockData());
  // Without a wall to hold it the block is treated as standing on the ground, and the support
  // below becomes the cell underneath.
  if (!hitsWall && !JoinsBehind(kind, itemId, behind.Block())) normalDirInv = Direction::Down;
  const BlockDataPosition support = place.Shift(normalDirInv);
  if (!support.Chunk && normalDirInv != Direction::Up) return result;  // the wall is not loaded
  // Vine-like blocks need a full cube as support. The exception is a torch aimed at a fence, where
  // the block that was hit counts instead of the support.
  if (kind.IsLikeVines() && !support.BlockData().Block().IsCube() &&
      !(Is::Torch(itemId) && Is::FenceWall(hit.SurroundingBlock.BlockData().ItemId())))
    return result;
  if (!kind.CanReplace(place, itemId, decorId)) return result;
  const std::optional<BlockData> made =
      kind.Construct(place, lookDirection, itemId, decorId, normalDirInv, &hit, _container);
  // Must be read before Build writes the cell: the crop's drop, the update of the neighbours and
  // the change event all need the former block.
  const BlockData old = place.BlockData();
  // Refuses when the kind finds no form for this place, when the cell would stay the same to the
  // byte, which would cost an item for nothing, and when the cell is right above a cake.
  if (!made || old.SameBytes(*made) || place.Down().BlockData().ItemId() == Cake_Block) return result;
  // Whoever stands there keeps out what he would bump into, and liquids. Ladders and torches disturb neither players
  // nor animals.
  const bool needsRoom = made->Block().IsCollider() || IsBucket(itemId);
  const float top = made->GetBoundBox().Top();
  // The builder is tested with his own radius. The second test needs the namespace in front,
  // because inside this class the plain name means the static method.
  if (needsRoom && (IsTaken(place) || IsBuildingOnPlayer(player.TrPosition(), RadiusOf(player), place.WorldPos, top) ||
                    Quarvo::IsBuildingOnPlayer(_container, place.WorldPos, top, &player)))
    return result;

  // Build gets this flag too. If it comes back false, no change event is raised at the end,
  // neither for the neighbours nor for the block.
  bool sendChanges = true;
  if (!kind.Build(*made, place, sendChanges, _container, item ? item->ItemName : std::string(), true, nullptr,
                  checkOnly))
    return result;
  result.Success = true;
  // A check ends here, before an item is taken or a sound is played, and reports the block that
  // would have been built.
  if (checkOnly) {
    result.Block = Tell(*made);
    return result;
  }
  // Crops give way to what is built. A liquid washes them away, but else they fall as if they had been dug.
  const bool isCrop = Is::Crops(old.ItemId()) || old.ItemId() == Nether_Wart;
  if (isCrop && !IsBucket(itemId) && _container.DropManager())
    _container.DropManager()->DropItem(place.Chunk->WorldPos().Dimension, place.WorldPos, old.ItemId(), old.DecorId(),
                                       true, false, &player, old.AdditionalData());
  const BlockData built = place.BlockData();  // neighbours may have changed its shape
  result.Block = Tell(built);
  if (IsBucket(itemId)) {
    player.UseItemInHand(true, ItemAction{}, BlockDatas::AirBlock);  // empties the bucket
  } else {
    RemoveItem(player, item);
  }
  if (ISoundManager* sounds = _container.SoundsManager()) sounds->PlayBlockBuilt(built.Block(), ToV3(place.WorldPos));
  Destruction::CheckAndRemoveFire(place);

  EvolvedBlocks updated;
  // Only colliders make the neighbours adapt. Doors and beds pass the opposite flag to the update
  // than other blocks do.
  if (built.Block().IsCollider() && _container.GeneralBuildManager()) {
    const bool toldItself = Is::OneOf<Wooden_door, Iron_Door, Bed>(built.ItemId());
    _container.GeneralBuildManager()->TryUpdateNeighbors(place.WorldPos, *place.Chunk, old, built, updated, !toldItself,
                                                         false);
  }
  // The event for this single block is the fallback for when raising the collected changes returns
  // false.
  if (sendChanges && !world.RaiseUpdatedBlockEvents(updated))
    world.RiseOnBlockChanged(BlockChangedDataItem(place, old, built), true, true);
  return result;
}

// Compares whole cells: a creature counts where its voxel position is, not where its body reaches
// over. Other entities than creatures and carts do not keep a block out. The chunk must be loaded.
bool Placement::IsTaken(const BlockDataPosition& place) const {
  for (Entity* entity : place.Chunk->Entities) {
    if (entity->VoxelPosition() != place.WorldPos) continue;
    if (dynamic_cast<LivingCreature*>(entity) || IsCart(entity->Id())) return true;
  }
  return false;
}

// The glass rule looks only at the cell that was hit. On false, `place` and `result` may already
// have moved to the neighbour, which can lie in another chunk and so has its chunk and height
// tested again.
bool Placement::FindPlace(const AABBRaycastResult& hit, ItemId itemId, uint8_t decorId, BlockDataPosition& place,
                          NetBuildResult& result) const {
  const ItemId there = place.BlockData().ItemId();
  if (Is::OneOf<ItemId::Glass, ItemId::SlopeGlass>(there) && SlipsOffGlass(itemId, there)) return false;
  if (CheckForBuild(hit, place.BlockData(), itemId, decorId, false)) return true;
  place = place.Shift(BlockHelper::GetDirectionFromNormal(hit.Normal, false));
  if (!IsStable(place.Chunk) || place.WorldPos.y >= TOP) return false;
  result.WorldPos = place.WorldPos;
  result.Block = Tell(place.BlockData());
  return CheckForBuild(hit, place.BlockData(), itemId, decorId, true);
}

bool Placement::CheckForBuild(const AABBRaycastResult& hit, BlockData content, ItemId id, uint8_t decorId,
                              bool tryAgain) {
  using enum KitloCore::ItemId;
  const ItemId there = content.ItemId();
  // Two slabs of the same id and variant merge in one cell. At the first try the click must come
  // from the open side: a lower slab (data 0) hit from above has normal.y 1 > 0.5 and merges, but
  // hit from the side it has 0 and the neighbour is tried. There `tryAgain` accepts a matching
  // slab from whichever side.
  if (Is::Slab(there)) {
    if (id != there || decorId != content.DecorId()) return false;
    const bool isUpper = content.AdditionalData() != 0;
    return tryAgain || (isUpper ? hit.Normal.y < -0.5f : hit.Normal.y > 0.5f);
  }
  // Must come before the tests below, so that grass gives way whatever they would say about it.
  if (Is::FernOrTallGrass(content)) return true;
  if (content.Block().IsCollider() || Is::Torch(there) || Is::Button(there) || Is::Sign(there) || Is::Flower(there) ||
      Is::Mushroom(there))
    return false;
  return !IsRail(there) && !Is::OneOf<Ladder, Sapling, Painting, Item_Frame, Tripwire_Hook, Lever, Redstone, Portal,
                                      Sugar_Canes, Tripwire, Cobweb, Dead_Bush, Lantern>(there);
}

bool Placement::IsBuildingOnPlayer(Engine::Vec3 p, float radius, Vector3i b, float top) {
  return Quarvo::IsBuildingOnPlayer(p, b, top, radius);
}

}  // namespace Qel::Quarvo
