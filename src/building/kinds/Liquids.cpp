// Water and lava, and what they do to sponges and concrete.
#include <algorithm>
#include <vector>

#include "building/kinds/BlockSponge.h"
#include "building/kinds/Kinds.h"
#include "entities/drops/ItemHelper.h"
#include "helpers/game/BlockIds.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/DirectionExtension.h"
#include "helpers/values/VectorExtension.h"
#include "items/ItemSet.h"
#include "native/BlockDatas.h"
#include "shell/EventManager.h"
#include "world/BlockHelper.h"
#include "world/EvolvedBlocks.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

// The face is the opposite of the look direction, reduced to one of four directions, so the liquid
// faces back at the one who pours it. The decor is passed on unchanged.
std::optional<BlockData> Pour(ItemId liquid, uint8_t decor, Vec3 look) {
  return BlockData(liquid, decor).WithFace(Anti(ToDirection4(look)));
}

void WriteLiquid(BlockData liquid, const BlockDataPosition& place, bool isPlayer, IServiceLocator& container) {
  // Read before the write: afterwards the cell holds the liquid, and the event below has to name
  // the block that was washed away.
  const BlockData old = place.BlockData();
  place.SetBlock(liquid, isPlayer, true);
  // Only blocks without a collider that are neither gas nor liquid count as washed away. Liquid
  // poured into air or into other liquid raises no event.
  if (!old.Block().IsCollider() && !Is::GasOrLiquid(old.ItemId()))
    container.EventManager()->RaiseNonSolidBlockDestroyedByWater(DimensionOf(place), place.WorldPos, old, false);
  if (container.SoundsManager()) container.SoundsManager()->PlayPoorWater(ToV3(place.WorldPos), liquid.ItemId());
}

// Takes the item in every game mode, unlike Spend. A caller that wants creative worlds left out
// has to test for survival itself, as Scoop does.
void TakeOne(IPlayerController& player, const Item& item) {
  player.Backpack()->RemoveByIndex(item.BackpackId(), 1, true);
}

// Fills an empty bucket with a liquid. In creative worlds the bucket stays empty.
void Scoop(IPlayerController& player, const BlockDataPosition& place, ItemId filled, IServiceLocator& container) {
  // The cell is emptied in every game mode; only the exchange of buckets below depends on
  // survival.
  container.World()->Apply(BlockChangedDataItem(place, BlockData()));
  if (container.GameData()->IsSurvival()) {
    // The empty bucket goes before the filled one comes. The held item is dereferenced without a
    // test, so callers must already know that there is one, as UseWater and UseLava do.
    TakeOne(player, *player.ItemInHand());
    Helper::TakeItemToBackpack(player, ItemSet::GetItemClone(filled, 0, -1), container);
  }
  if (container.SoundsManager()) container.SoundsManager()->PlayScoopWater(ToV3(place.WorldPos), filled);
}

// Limits of the search: how many rings of neighbours it goes outward, and how many water cells it
// returns at most.
constexpr int SPONGE_STEPS = 7, SPONGE_CELLS = 64;

// All water that a sponge reaches, nearest first.
std::vector<BlockDataPosition> FillWaters(const BlockDataPosition& sponge) {
  // The list is both the queue and the record of visited cells. The sponge sits at index 0 as the
  // starting point and is cut off again in both returns.
  std::vector<BlockDataPosition> found{sponge};
  size_t next = 0;
  // Each step handles just the ring that the step before it found, because `end` is fixed before
  // new cells are appended. If step 0 finds 3 waters around the sponge, step 1 handles indexes 1
  // to 3, and what it finds waits for step 2. After 7 steps no cell is more than 7 moves away.
  for (int step = 0; step < SPONGE_STEPS; ++step)
    for (const size_t end = found.size(); next < end; ++next) {
      // A copy, not a reference: push_back below can reallocate the vector while the neighbours of
      // this cell are still being visited.
      const BlockDataPosition from = found[next];
      for (const BlockDataPosition& cell : from.Neighbors6()) {
        // Only water carries the search on, so a wall stops it, and water behind the wall is
        // reached only by a way around through other water.
        if (!cell.Chunk || cell.BlockData().ItemId() != ItemId::Flowing_Water) continue;
        // Without this test neighbouring waters would add each other again and again. A linear
        // search is enough, as the list never grows beyond 65 entries.
        if (std::ranges::any_of(found, [&](const auto& known) { return known.WorldPos == cell.WorldPos; })) continue;
        found.push_back(cell);
        // The sponge counts in the size, so 65 entries mean 64 waters. The search ends at once,
        // even in the middle of a ring.
        if (int(found.size()) > SPONGE_CELLS) return {found.begin() + 1, found.end()};
      }
    }
  return {found.begin() + 1, found.end()};
}

}  // namespace

// --- Water

std::optional<BlockData> Actions::ConstructWater(const Block&, const BlockDataPosition&, Vec3 look, ItemId,
                                                 uint8_t decor, Direction, const AABBRaycastResult*, IServiceLocator&) {
  // The item id is ignored, so the result is Flowing_Water whatever item it was poured from.
  return Pour(ItemId::Flowing_Water, decor, look);
}

bool Actions::BuildWater(const Block&, BlockData block, const BlockDataPosition& place, bool&,
                         IServiceLocator& container, const std::string&, bool isPlayer, ITileEntity*, bool checkOnly) {
  const bool boils = DimensionOf(place) == DimensionType::Nether;
  // A mere check answers here, before the hiss below can be heard. The real attempt in the Nether
  // plays the sound, writes nothing and fails.
  if (checkOnly) return !boils;
  if (boils) {
    if (container.SoundsManager()) container.SoundsManager()->PlayExtinguish(ToV3(place.WorldPos));
    return false;
  }
  WriteLiquid(block, place, isPlayer, container);
  return true;
}

bool Actions::UseWater(const Block&, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3 normal,
                       IServiceLocator& container) {
  const BlockDataPosition place = container.World()->GetBlockDataPosition(dimension, at);
  const ItemPtr held = player ? player->ItemInHand() : nullptr;
  // The cell is read again at the time of the tap, and only water of depth 0 reacts. From here on
  // `held` is set, which also proves that `player` is not null.
  if (!held || !place.Chunk || place.BlockData().Depth() != 0) return false;
  switch (held->ItemId) {
    case ItemId::Lily_Pad: {
      // A pad lies only on the upper face. A tap on another face still counts as handled, but
      // costs nothing.
      if (normal.y < 0.5f) return true;
      Spend(*player, *held, container);
      const BlockDataPosition above = place.Up();
      if (!above.Chunk || above.BlockData().ItemId() != ItemId::Air) return true;
      // The pad's face comes from its position, not from the player's look.
      const BlockData pad = BlockDatas::BlockLilyPad.WithFace(GetLiliPadDirection(above.WorldPos));
      container.World()->Apply(BlockChangedDataItem(above, pad));
      if (container.SoundsManager()) container.SoundsManager()->PlayBlockBuilt(pad.Block(), ToV3(at));
      return true;
    }
    // A bottle leaves the water where it is, whereas a bucket removes it.
    case ItemId::Glass_Bottle:
      TakeOne(*player, *held);
      Helper::TakeItemToBackpack(*player, ItemSet::GetItemClone(ItemId::Potion, 0, 1), container);
      return true;
    case ItemId::Bucket:
      Scoop(*player, place, ItemId::Water_Bucket, container);
      return true;
    default:
      return false;
  }
}

// --- Lava

std::optional<BlockData> Actions::ConstructLava(const Block&, const BlockDataPosition&, Vec3 look, ItemId,
                                                uint8_t decor, Direction, const AABBRaycastResult*, IServiceLocator&) {
  return Pour(ItemId::Flowing_Lava, decor, look);
}

bool Actions::BuildLava(const Block&, BlockData block, const BlockDataPosition& place, bool&,
                        IServiceLocator& container, const std::string&, bool isPlayer, ITileEntity*, bool checkOnly) {
  // Lava has no rule about the dimension, so the check always succeeds and only the writing
  // depends on `checkOnly`.
  if (!checkOnly) WriteLiquid(block, place, isPlayer, container);
  return true;
}

bool Actions::UseLava(const Block&, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3,
                      IServiceLocator& container) {
  const BlockDataPosition place = container.World()->GetBlockDataPosition(dimension, at);
  const ItemPtr held = player ? player->ItemInHand() : nullptr;
  // The bucket is the one item that lava reacts to, under the same depth rule as water.
  if (!held || held->ItemId != ItemId::Bucket || !place.Chunk || place.BlockData().Depth() != 0) return false;
  Scoop(*player, place, ItemId::Lava_Bucket, container);
  return true;
}

// Bare hands put out a fire. With a block in hand, the block replaces the fire.
bool Actions::UseFire(const Block&, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3,
                      IServiceLocator& container) {
  const ItemPtr held = player ? player->ItemInHand() : nullptr;
  if (held && held->ItemId == ItemId::Flint_and_Steel) {
    // This spends a use of the tool and leaves the fire burning.
    player->UseItemInHand(false, ItemAction::Using, BlockData());
    return true;
  }
  // Returning false leaves the tap unhandled, so that the held thing can still be placed. Ids
  // below 256 are treated as blocks; the sign is named in addition to them.
  if (held && (int(held->ItemId) < 256 || held->ItemId == ItemId::Sign_item)) return false;
  const BlockDataPosition place = container.World()->GetBlockDataPosition(dimension, at);
  if (place.Chunk) container.World()->Apply(BlockChangedDataItem(place, BlockData()));
  return true;
}

// --- Sponges and concrete

bool BlockSponge::TryDryWater(EvolvedBlocks& updated, const BlockDataPosition& sponge) {
  // The search is complete before the first cell is emptied, so drying cannot cut off water that
  // lies further out.
  const std::vector<BlockDataPosition> water = FillWaters(sponge);
  for (const BlockDataPosition& cell : water) {
    // SetBlock returns the block it replaced, which the change record needs. No events are raised
    // here: the caller has to do that with `updated`.
    const BlockData old = cell.SetBlock(BlockData(), true, false);
    IWorld::AddUpdatedBlock(updated, BlockChangedData(BlockChangedDataItem(cell, old, BlockData())));
  }
  return !water.empty();
}

bool Actions::BuildSponge(const Block&, BlockData sponge, const BlockDataPosition& place, bool&,
                          IServiceLocator& container, const std::string&, bool, ITileEntity*, bool checkOnly) {
  if (checkOnly) return true;
  // Outside the Upper dimension a sponge loses its decor first, so one that arrives with decor 1
  // is handled as decor 0 below.
  if (DimensionOf(place) != DimensionType::Upper) sponge.SetDecorId(0);
  EvolvedBlocks updated;
  // The order of the two tests matters, since TryDryWater changes the world and must not run for a
  // sponge that is not dry. Decor 1 is set only if at least one water cell was removed.
  if (BlockHelper::IsDrySponge(sponge) && BlockSponge::TryDryWater(updated, place)) sponge.SetDecorId(1);
  place.SetBlock(sponge, true, false);
  // Raised after the sponge is written, so listeners find both the emptied cells and the sponge in
  // their final state.
  container.World()->RaiseUpdatedBlockEvents(updated);
  return true;
}

bool Actions::BuildConcretePowder(const Block&, BlockData block, const BlockDataPosition& place, bool& sendChanges,
                                  IServiceLocator& container, const std::string&, bool isPlayer, ITileEntity*,
                                  bool checkOnly) {
  // The cell still holds its old block here. Only liquid in this very cell hardens the powder, not
  // liquid beside it. Just the id changes, then the ordinary rules decide about the place.
  if (Is::Liquid(place.BlockData().ItemId()))
    block.SetItemId(block.ItemId() == ItemId::SlopeConcretePowder ? ItemId::SlopeConcrete : ItemId::Concrete);
  return Block::BuildOrdinary(block, place, sendChanges, container, isPlayer, checkOnly);
}

}  // namespace Qel::Quarvo
