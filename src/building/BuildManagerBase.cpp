/*
 * Answers requests to dig and place blocks, and keeps the surroundings in order whenever blocks
 * change. A request is checked here and passed to _destruction or _placement, while what else
 * breaks or changes shape is gathered in an EvolvedBlocks, which some methods announce and others
 * leave to their caller. Once the game is injected, events of the world bring changes back,
 * including those from other devices, so that fences join, rails and lily pads go, portals open or
 * close and powder hardens. Loose ground and mushrooms whose fate cannot be decided at once wait
 * in two lists that OnTick works off.
 */
#include "building/BuildManagerBase.h"

#include <algorithm>
#include <utility>

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "blueprints/model/BlueprintWorldExtention.h"
#include "building/kinds/BlockRail.h"
#include "building/kinds/Mushroom.h"
#include "building/placing/EntityPlacement.h"
#include "building/placing/NeighbourShapes.h"
#include "building/shapes/ShapeBuilder.h"
#include "entities/species/village/IronGolem.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/DirectionExtension.h"
#include "items/Item.h"
#include "items/ItemSet.h"
#include "kitlo/Utils.h"
#include "mechanics/fixtures/ItemFrame.h"
#include "mechanics/portals/PortalManager.h"
#include "shell/EventManager.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/UIElement.h"
#include "shell/pools/IPoolManager.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IGameServicesController.h"
#include "shell/ports/IMovingManager.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/ISetupMinigame.h"
#include "shell/ports/ISoundManager.h"
#include "shell/ports/IUIManager.h"
#include "shell/ports/PanelOptions.h"
#include "world/AABBRaycastResult.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"
#include "world/VoxelPtr.h"

namespace Qel::Quarvo {

using Self = BuildManagerBase;

// Only InjectedGame is subscribed to here, because the other events hang on the world and the
// managers that OnInjectedGame fetches. The pool is registered only if there is a pool manager.
BuildManagerBase::BuildManagerBase(IServiceLocator& container)
    : _container(container), _support(container), _destruction(container, _support), _placement(container) {
  if (container.PoolManager()) container.PoolManager()->Register<BlockPreview>(PoolPhase::Game);
  _subscriptions.Add<&Self::OnInjectedGame>(container.InjectedGame, this);
}

// The world is dereferenced without a check, so it has to exist by the time InjectedGame is
// raised.
void BuildManagerBase::OnInjectedGame() {
  IWorld& world = *_container.World();
  _subscriptions.Add<&Self::OnTick>(_container.VantorEvents()->OnTick, this);
  _subscriptions.Add<&Self::OnBlockChanged>(world.BlockChanged, this);
  _subscriptions.Add<&Self::OnLiquidBlockChanged>(world.LiquidBlockChanged, this);
  _subscriptions.Add<&Self::OnNonSolidBlockDestroyedByWater>(_container.EventManager()->NonSolidBlockDestroyedByWater,
                                                             this);
}

BlockDataPosition BuildManagerBase::At(DimensionType dimension, Vector3i worldPos) const {
  return _container.World()->GetBlockDataPosition(dimension, worldPos);
}

// --- Digging

void BuildManagerBase::ProcessDestroy(const BlockDataPosition& place, IPlayerController* player, bool setAir,
                                      EvolvedBlocks& updated, bool drop, bool ignoreCheckNeighbours) {
  // Takes the block that stands there now as the one being destroyed. The overloads with `old` are
  // for callers whose cell may already hold something else.
  ProcessDestroy(place, place.BlockData(), player, setAir, updated, drop, ignoreCheckNeighbours);
}

void BuildManagerBase::ProcessDestroy(BlockData old, DimensionType dimension, Vector3i worldPos,
                                      IPlayerController* player, bool setAir, EvolvedBlocks& updated, bool drop,
                                      bool ignoreCheckNeighbours) {
  ProcessDestroy(At(dimension, worldPos), old, player, setAir, updated, drop, ignoreCheckNeighbours);
}

void BuildManagerBase::ProcessDestroy(const BlockDataPosition& place, BlockData old, IPlayerController* player,
                                      bool setAir, EvolvedBlocks& updated, bool drop, bool ignoreCheckNeighbours) {
  _destruction.ProcessDestroy(place, old, player, setAir, updated, drop, ignoreCheckNeighbours);
}

// Digs one block as a complete action: the changes are collected first and raised together
// afterwards, so listeners see them when the digging is done. The score is left alone in worlds
// that have been creative.
void BuildManagerBase::Dig(DimensionType dimension, Vector3i worldPos, IPlayerController* player,
                           bool ignoreCheckNeighbours) {
  EvolvedBlocks updated;
  Dig(updated, dimension, worldPos, player, true, ignoreCheckNeighbours);
  _container.World()->RaiseUpdatedBlockEvents(updated);
  if (_container.GameServicesController() && !_container.GameData()->WorldData.WasCreative)
    _container.GameServicesController()->UpdateDigScore(false);
}

// Only collects into `updated` and announces nothing, so several digs can share one list. The
// caller has to pass it to RaiseUpdatedBlockEvents.
void BuildManagerBase::Dig(EvolvedBlocks& updated, DimensionType dimension, Vector3i worldPos,
                           IPlayerController* player, bool drop, bool ignoreCheckNeighbours) {
  const BlockDataPosition place = At(dimension, worldPos);
  const BlockData block = place.BlockData();
  if (block.InnerItemId() == ItemId::Air) return;
  bool setAir = true;
  if (block.ItemId() == ItemId::Item_Frame && player) {  // the first dig only takes out the framed item
    const ItemFrame* frame = _container.TileEntityManager()->GetItemFrame(dimension, worldPos);
    // With an item inside, setAir is false and the frame stays in the world. An empty frame, or
    // one without a tile entity, is removed at once, as it is when no player digs.
    setAir = !frame || !frame->Item();
  }
  ProcessDestroy(place, block, player, setAir, updated, drop, ignoreCheckNeighbours);
}

// --- Placing

void BuildManagerBase::Refuse(UIElement why, bool checkOnly) const {
  // A dry run with checkOnly must stay silent, since it only asks whether building would work.
  if (checkOnly || !_container.UIManager()) return;
  _container.UIManager()->Show(PanelType::AlertPanel,
                               AlertPanelOptions(_container.LocalizationController()->GetDescription(why)));
}

// Tries the reasons against building from the broadest to the narrowest, and returns an empty
// result for a refusal or for anything handled without placing a block. With checkOnly the same
// tests run, but nothing is placed, no item is taken, and no alert or score follows.
NetBuildResult BuildManagerBase::Build(const AABBRaycastResult& hit, IPlayerController* player,
                                       Engine::Vec3 lookDirection, ItemId itemId, uint8_t decorId, bool isBlock,
                                       const ItemPtr& item, bool checkOnly) {
  using enum KitloCore::ItemId;
  if (!player) return {};
  IWorld& world = *_container.World();
  const DimensionType dimension = world.CurrentDimension();
  const Vector3i hitPos = hit.SurroundingBlock.Position();
  // While the minigame editor is active it takes the tap over entirely, before rights or items are
  // looked at, and the result is empty even though the editor has handled it.
  if (ISetupMinigame* editor = _container.SetupMinigameManager(); editor && editor->EditActive()) {
    if (!checkOnly) editor->HandleBuild(hitPos);
    return {};
  }
  if (!player->IsCanWrite()) {
    Refuse(UIElement::CanNotEdit, checkOnly);
    return {};
  }
  // The new block goes into the cell in front of the face that was hit. If the block hit is at (4,
  // 10, 7) and the face points to (0, 1, 0), the target is (4, 11, 7).
  const Vector3i target = hitPos + ToV3i(BlockHelper::GetDirectionFromNormal(hit.Normal, false));
  if (_container.MovingManager() && _container.MovingManager()->Blocked({target, dimension})) return {};
  // A blueprint block is filled in where it stands, so permission is asked for hitPos and not for
  // the target. This comes before the tests of the item, so that an empty hand reaches it too.
  if (world.GetBlock(dimension, hitPos).IsBlueprint()) {
    if (world.CanChangeBlock(hitPos))
      return BlueprintWorldExtention::BuildBlock(*player, dimension, hitPos, _container, nullptr, checkOnly);
    Refuse(UIElement::CanNotBuild, checkOnly);
    return {};
  }
  // A planned cell is not built over from the side; it has to be hit itself.
  if (world.GetBlock(dimension, target).IsBlueprint()) return {};
  if (itemId == Void) return {};
  // Without a matching item nothing can be placed, but the caller still learns which cell was
  // meant.
  if (!item || item->ItemId != itemId) return {.WorldPos = target};
  if (!world.CanChangeBlock(target)) {
    Refuse(UIElement::CanNotBuild, checkOnly);
    return {};
  }
  // Things that do not become a block go to PlaceEntity. Those listed continue to BuildInternal
  // even when isBlock is false, because they are placed by its rules. Air ends up here whatever
  // isBlock says.
  if (itemId == Air ||
      !(isBlock || IsRail(itemId) ||
        Is::OneOf<Bed, Brown_Mushroom, Red_Mushroom, Item_Frame, Painting, String, Water_Bucket, Lava_Bucket>(
            itemId))) {
    // The item is used up only when PlaceEntity reports success, so a failed attempt costs
    // nothing.
    if (StaysSetOut(itemId) && !RulesOf(_container).MaySetOut)
      Refuse(UIElement::CanNotUse, checkOnly);
    else if (!checkOnly && PlaceEntity(hit, target, *player, lookDirection, *item, _container))
      _placement.RemoveItem(*player, item);
    return {};
  }
  NetBuildResult result =
      _placement.BuildInternal(hit, *player, lookDirection, itemId, decorId, hitPos, item, checkOnly);
  // A button that is still held tries the next one against what it has just built: that needs no words.
  const auto needsTwoBlocks = [](ItemId id) { return Is::OneOf<Bed, Wooden_door, Iron_Door>(id); };
  // A bed put into a gap of one cell brings the alert. If the block hit is itself a bed or one of
  // these doors, the failure passes silently.
  if (!result.Success && needsTwoBlocks(itemId) && !needsTwoBlocks(hit.SurroundingBlock.BlockData().ItemId()))
    Refuse(UIElement::NeedsTwoFreeBlocks, checkOnly);
  if (result.Success && !checkOnly && _container.GameServicesController() &&
      !_container.GameData()->WorldData.WasCreative)
    _container.GameServicesController()->UpdateBuildScore(false);
  return result;
}

// --- Support and cleaning up

void BuildManagerBase::CheckGroundPtr(const VoxelPtr& ptr) {
  // Blocks that can levitate never fall, so they are not put on the list.
  if (!ptr.HasValue() || ptr.BlockData().Block().CanLevitate()) return;
  CheckGroundSoon(ptr.ChunkPos().Dimension, ptr.WorldPos());
}

// A place is listed once, and a second call does not postpone it: noted at time 100 it is due at
// 102, even if somebody steps on it again at 101.
void BuildManagerBase::CheckGroundSoon(DimensionType dimension, Vector3i worldPos) {
  constexpr int64_t DELAY = 2;  // ticks until the ground gives way
  const bool isKnown = std::ranges::any_of(
      _groundChecks, [&](const GroundCheck& c) { return c.Place == worldPos && c.Dimension == dimension; });
  if (!isKnown) _groundChecks.push_back({dimension, worldPos, _container.VantorEvents()->Time() + DELAY});
}

// Sand and other loose ground that hangs in the air falls after somebody has stepped on it, and so does the loose
// ground beside it.
void BuildManagerBase::OnTick(int64_t tick) {
  if (!_mushroomChecks.empty()) CheckMushrooms();
  for (size_t i = 0; i < _groundChecks.size();) {
    // Entries that are not yet due are skipped, not treated as the end of the list, so the order
    // of the list does not matter.
    if (_groundChecks[i].Due > tick) {
      ++i;
      continue;
    }
    // Copied before the erase, which overwrites the entry. CheckGroundSoon below may also grow the
    // vector, and a reference into it would then dangle. The index stays as it is, because the
    // next entry moves into this slot.
    const GroundCheck check = _groundChecks[i];
    _groundChecks.erase(_groundChecks.begin() + long(i));
    BlockDataPosition lowest = At(check.Dimension, check.Place);
    // If the chunk is gone, or the block has since been replaced by one that can levitate, the
    // check is simply dropped.
    if (!lowest.Chunk || lowest.BlockData().Block().CanLevitate()) continue;
    while (lowest.Down().Chunk && !lowest.Down().BlockData().Block().CanLevitate()) lowest = lowest.Down();
    // The fall is tried from the lowest loose block of the column, and not at the bottom of the
    // world, where nothing lies below. Only if it succeeds are the four sides of the original
    // place noted, each with a delay of its own, so a collapse spreads outwards step by step and
    // stops where the ground holds.
    if (lowest.WorldPos.y <= 0 || !CheckFallingBlock(lowest, false)) continue;
    for (Vector3i side : Vector3i::Directions4) {
      const BlockDataPosition next = At(check.Dimension, check.Place + side);
      if (next.Chunk && !next.BlockData().Block().CanLevitate()) CheckGroundSoon(check.Dimension, next.WorldPos);
    }
  }
}

void BuildManagerBase::CheckMushrooms() {
  // The list is emptied before the loop, so a mushroom that has to wait longer can be put back
  // without disturbing the iteration.
  for (const MushroomCheck& check : std::exchange(_mushroomChecks, {})) {
    const BlockDataPosition place = At(check.Dimension, check.Place);
    if (!place.Chunk || !Is::Mushroom(place.BlockData().ItemId())) continue;
    // A verdict on old light could break a mushroom wrongly, so it is tried again on the next
    // tick.
    if (!place.Chunk->LightProcessor().IsReady()) {
      _mushroomChecks.push_back(check);
      continue;
    }
    EvolvedBlocks broken;
    if (Mushroom::CheckMushroom(broken, place, _container)) AnnounceMushroomsAndRails(broken);
  }
}

bool BuildManagerBase::CheckFallingBlock(const BlockDataPosition& place, bool checkVines) {
  return _support.CheckFallingBlock(place, checkVines);
}
bool BuildManagerBase::CheckFallingBlock(DimensionType dimension, Vector3i worldPos, bool checkVines) {
  return _support.CheckFallingBlock(At(dimension, worldPos), checkVines);
}
bool BuildManagerBase::VinesHasTrunk(const BlockDataPosition& place, bool upIsFalling, bool checkUpper) {
  return Support::VinesHasTrunk(place, upIsFalling, checkUpper);
}
void BuildManagerBase::CheckAndRemoveFire(DimensionType dimension, Vector3i worldPos) {
  Destruction::CheckAndRemoveFire(At(dimension, worldPos));
}
void BuildManagerBase::RemoveFence(DimensionType dimension, Vector3i worldPos) {
  _destruction.RemoveFenceBlock(At(dimension, worldPos));
}
void BuildManagerBase::RemoveNeighborsFenceConnections(DimensionType dimension, Vector3i worldPos) {
  Destruction::RemoveNeighborsFenceConnections(At(dimension, worldPos));
}
void BuildManagerBase::RemovePainting(const BlockDataPosition& place, BlockData part) {
  PaintingController::Remove(place, part);
}

// For a change made on this device, which is why isOurs is passed as true below. With
// isAddUpdatedBlock the block itself is recorded too, unless its bytes are the same as before.
void BuildManagerBase::TryUpdateNeighbors(Vector3i worldPos, Chunk& chunk, BlockData oldBlock, BlockData newBlock,
                                          EvolvedBlocks& updated, bool isAddUpdatedBlock, bool checkOnly) {
  if (checkOnly || !RulesOf(_container).NeighboursFollow) return;
  if (isAddUpdatedBlock && !oldBlock.SameBytes(newBlock))
    IWorld::AddUpdatedBlock(updated, chunk, worldPos, oldBlock, newBlock);
  // The chunk is looked up by local position: with its origin at (32, 0, 48), the world position
  // (35, 70, 50) becomes (3, 70, 2).
  FitNeighbors(_container.World()->GetBlockDataPosition(&chunk, worldPos - chunk.WorldPos().Pos), oldBlock, newBlock,
               updated, true);
}

// Reshapes fences, panes and bars around a changed cell and tests the mushrooms that touch it.
// What changes goes into `updated`, and announcing it is left to the caller.
void BuildManagerBase::FitNeighbors(const BlockDataPosition& place, BlockData oldBlock, BlockData newBlock,
                                    EvolvedBlocks& updated, bool isOurs) {
  const auto join = [&](const BlockDataPosition& cell) {
    if (!cell.Chunk) return;
    const BlockData block = cell.BlockData();
    const ItemId id = block.ItemId();
    if (Is::FenceWall(id)) {
      FenceBuilder::Build(block, cell, FenceHelper::GetType(id), updated, false);
    } else if (Is::OneOf<ItemId::Glass_Pane, ItemId::Iron_Bars>(id)) {
      GlassPaneIronBarBuilder::Build(block, cell, updated, false);
    }
  };
  if (!isOurs) join(place);  // from the network: the sender may not have loaded the neighbours
  // Fences and panes connect only sideways, so the cells above and below need no reshaping.
  for (Direction side : {Direction::East, Direction::West, Direction::South, Direction::North}) join(place.Shift(side));
  for (const BlockDataPosition& next : place.Neighbors6()) {
    // Only the device that made the change judges mushrooms, and all six sides count, because the
    // block may have been the ground beneath one or have changed its light.
    if (!isOurs || !next.Chunk || !Is::Mushroom(next.BlockData().ItemId())) continue;
    // The roof of a new building darkens it only when its light has been followed.
    const bool isLightOld = next.Chunk->State().IsHasLight() && !next.Chunk->LightProcessor().IsReady();
    // Waiting is worthwhile only if light is all that is in doubt. When the ground below is
    // unsuitable, new light could not help, and the mushroom is checked at once.
    if (isLightOld && Mushroom::IsBlockUnderMushroomSuitable(next.Down()))
      _mushroomChecks.push_back({next.Chunk->WorldPos().Dimension, next.WorldPos});
    else
      Mushroom::CheckMushroom(updated, next, _container);
  }
  // The block is read again from the world, because fitting may have left it different from
  // newBlock.
  if (newBlock.ItemId() == ItemId::Chest && updated.Success)  // the chest may have become half of a double one
    updated.AddUpdatedBlock(*place.Chunk, place.WorldPos, oldBlock, place.BlockData());
}

// --- Changes of blocks, whoever made them

// Portals vanish when their frame is broken, and appear when fire is lit in a frame of obsidian.
void BuildManagerBase::CheckPortals(const BlockChangedData& data) {
  PortalManager* portals = _container.PortalManager();
  if (!portals) return;
  // A fire may have lit the portal again before its loss is told.
  const auto isLitAgain = [&](const BlockChangedDataItem& change) {
    return _container.World()->GetBlock(change.Dimension, change.WorldBlockPos).ItemId() == ItemId::Portal;
  };
  // Removals come before creations, so that a loss in the same batch cannot take down a portal
  // that the second loop has just opened.
  for (const BlockChangedDataItem& change : data)
    if (PortalManager::PortalIsRemovedCondition(change.OldData, change.NewData) && !isLitAgain(change))
      portals->DestroyPortal({change.Dimension, change.WorldBlockPos, change.OldData});
  for (const BlockChangedDataItem& change : data) {
    if (!PortalManager::PortalIsCreatedCondition(change.OldData, change.NewData)) continue;
    const auto around = _container.World()->GetBlocksAroundCurrentIncludingY(change.Dimension, change.WorldBlockPos);
    // One obsidian block nearby is enough to ask for a portal. This spares the call for ordinary
    // fires and does not prove that the frame is complete.
    if (std::ranges::any_of(around, [](const auto& next) { return next.BlockData().ItemId() == ItemId::Obsidian; }))
      portals->ActivatePortal(nullptr, change.Dimension, change.WorldBlockPos);
  }
}

// Runs for changes from this device and from elsewhere. It works mostly with the block now in the
// world, not with change.NewData, because a later change may already have replaced that.
void BuildManagerBase::OnBlockChanged(const BlockChangedData& data) {
  // Else the device that changed the block sends what breaks because of it, and has what drops.
  const bool isOurs = !data.IsFromElsewhere;
  for (const BlockChangedDataItem& change : data) {
    const BlockDataPosition place = At(change.Dimension, change.WorldBlockPos);
    if (!place.Chunk) continue;
    EvolvedBlocks reshaped;  // not announced: every device joins fences by itself
    if (RulesOf(_container).NeighboursFollow) FitNeighbors(place, change.OldData, place.BlockData(), reshaped, isOurs);
    // An emptied cell may have been what a rail rested on. If the block that went was a rail
    // itself, this search is skipped.
    if (place.BlockData().ItemId() == ItemId::Air && !IsRail(change.OldData.ItemId()))
      BlockRail::CheckAndRemoveRailsNear(_container, change.Dimension, change.WorldBlockPos, reshaped, isOurs);
    if (isOurs) AnnounceMushroomsAndRails(reshaped);
    const ItemId old = change.OldData.ItemId(), now = place.BlockData().ItemId();
    if (RulesOf(_container).DecidesForCreatures && RulesOf(_container).MaySetOut)
      IronGolem::CheckAndSpawn(_container, change.Dimension, change.WorldBlockPos, place.BlockData());
    // The pad loses its hold whether the water dried up or was built over. It drops an item only
    // where the change was made, or each device would drop one.
    if (old == ItemId::Flowing_Water && now != old) PopLilyPad(place.Up(), isOurs);
    // The same button was powered before and is not now, so it has just sprung back. Pressing it
    // goes from unpowered to powered and makes no sound here.
    if (Is::Button(now) && now == old && change.OldData.RedstoneActive() && !place.BlockData().RedstoneActive() &&
        _container.SoundsManager())
      _container.SoundsManager()->PlayRedstoneMechanismSound(now, ToV3(change.WorldBlockPos), false);
  }
  CheckPortals(data);
}

// Whether a mushroom can stay depends on the light and on the speed of a device, so that others might keep it. Circuits
// feel a rail.
void BuildManagerBase::AnnounceMushroomsAndRails(const EvolvedBlocks& reshaped) const {
  // What counts is the old block, the one that was lost. Entries marked RecordOnly are passed
  // over, as are reshaped fences.
  for (const EvolvedBlocks::Column& column : reshaped.Chunks())
    for (const BlockChangedDataItem& change : column.Changes)
      if (!change.RecordOnly && (Is::Mushroom(change.OldData.ItemId()) || IsRail(change.OldData.ItemId())))
        _container.World()->RiseOnBlockChanged(change, true, true);
}

void BuildManagerBase::PopLilyPad(const BlockDataPosition& place, bool drop) {
  if (!place.Chunk || place.BlockData().ItemId() != ItemId::Lily_Pad) return;
  place.SetBlock(BlockData(), true, false);
  if (drop && _container.DropManager())
    _container.DropManager()->DropItem(place.Chunk->WorldPos().Dimension, place.WorldPos,
                                       ItemSet::GetItemClone(ItemId::Lily_Pad, 0));
}

// Turns concrete powder that touches liquid into concrete. The hardened blocks are gathered and
// announced together at the end, so listeners do not run while the changes are still being walked
// through.
void BuildManagerBase::OnLiquidBlockChanged(const BlockChangedData& changes) {
  BlockChangedData hardened;
  for (const BlockChangedDataItem& change : changes) {
    const BlockDataPosition place = At(change.Dimension, change.WorldBlockPos);
    // The liquid may have gone again since the event was recorded, so the world is asked.
    if (!place.Chunk || !Is::Liquid(place.BlockData().ItemId())) continue;
    for (Direction side : {Direction::Down, Direction::West, Direction::East, Direction::North, Direction::South}) {
      const BlockDataPosition next = place.Shift(side);
      if (!next.Chunk) continue;
      const BlockData powder = next.BlockData();
      // A copy of the powder in which only the item id is replaced, so its remaining data carries
      // over. `powder` itself stays unchanged to be reported as the old block.
      BlockData concrete = powder;
      if (powder.ItemId() == ItemId::Concrete_Powder) {
        concrete.SetItemId(ItemId::Concrete);
      } else if (powder.ItemId() == ItemId::SlopeConcretePowder) {
        concrete.SetItemId(ItemId::SlopeConcrete);
      } else {
        continue;
      }
      bool sendChanges = true;
      concrete.Block().Build(concrete, next, sendChanges, _container, false, nullptr, false);
      hardened.Add(BlockChangedDataItem(next, powder, concrete));
    }
  }
  if (hardened.Count()) _container.World()->RiseOnBlockChanged(hardened, true, true);
}

// The destroyed block comes in as `old`, because the cell may already hold water. For the same
// reason setAir is false: air would wipe the water out. No player is credited, and the neighbours
// are checked as for an ordinary dig.
void BuildManagerBase::OnNonSolidBlockDestroyedByWater(DimensionType dimension, Vector3i worldPos, BlockData old,
                                                       bool drop) {
  EvolvedBlocks updated;
  ProcessDestroy(old, dimension, worldPos, nullptr, false, updated, drop, false);
  _container.World()->RaiseUpdatedBlockEvents(updated);
}

}  // namespace Qel::Quarvo
