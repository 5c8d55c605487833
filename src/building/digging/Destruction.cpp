/*
 * Removes one block and carries out what follows from it. ProcessDestroy packs its arguments into
 * a Step that the helpers share. Contents and loot come first, while the tile entity is still
 * registered; then joined neighbours are reshaped, and the cell is emptied or turned to water.
 * After that come fires, blocks above and the neighbours of a collider. Writes through Step are
 * recorded in the caller's EvolvedBlocks, while the fire, fence and stem helpers write straight to
 * the cell.
 */
#include "building/digging/Destruction.h"

#include <string>

#include "blocks/Block.h"
#include "blocks/BlockSet.h"
#include "blocks/Is.h"
#include "building/kinds/BlockFence.h"
#include "building/kinds/BlockRail.h"
#include "building/placing/NeighbourShapes.h"
#include "building/placing/PaintingController.h"
#include "building/support/Support.h"
#include "core/DebugQel.h"
#include "entities/drops/ItemHelper.h"
#include "entities/effects/IEffectManager.h"
#include "helpers/game/BlockIds.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/DirectionExtension.h"
#include "input/body/PlayerMob.h"
#include "items/ItemSet.h"
#include "mechanics/pistons/PistonEngine.h"
#include "mechanics/portals/PortalManager.h"
#include "mechanics/tiles/ITileEntity.h"
#include "player/stats/IPlayerStats.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IGameServicesController.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/ISoundManager.h"
#include "simulation/weather/WeatherController.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

// Place and Updated are references to the caller's objects, so a Step must not outlive the call.
// Old is the block that is being removed, which can differ from what the cell holds now. Player
// may be null.
struct Destruction::Step {
  const BlockDataPosition& Place;
  BlockData Old;
  IPlayerController* Player;
  EvolvedBlocks& Updated;
  bool SetAir, Drop;

  ItemId Id() const { return Old.ItemId(); }
  DimensionType Dimension() const { return Place.Chunk->WorldPos().Dimension; }
  void Record(const BlockDataPosition& place, BlockData from, BlockData to) const {
    IWorld::AddUpdatedBlock(Updated, *place.Chunk, place.WorldPos, from, to);
  }
  void Write(const BlockDataPosition& place, BlockData block) const {
    // SetBlock gives back the block that was there before, which the record needs. The last flag
    // is the one that ProcessDestroy fills with ignoreCheckNeighbours.
    const BlockData from = place.SetBlock(block, true, false);
    Record(place, from, block);
  }
  // Empties the cell, unless the caller has put another block there.
  void Clear() const {
    if (Place.BlockData() == Old) Write(Place, BlockDatas::AirBlock);
  }
};

// Drops the contents of a chest or similar block. In a shared world only the host does this, so that nothing drops
// twice.
void SpillContents(ITileEntity& entity, DimensionType dimension, Vector3i worldPos, IServiceLocator& container) {
  // Tested before TakeContents, so a device that does not decide leaves the contents in the
  // entity.
  if (!RulesOf(container).DecidesForBlocks) return;
  for (const ItemPtr& item : entity.TakeContents())
    if (item && container.DropManager()) container.DropManager()->DropItem(dimension, worldPos, item);
}

// --- Contents and loot

void Destruction::DropItself(const Step& step) {
  if (IDropManager* drops = _container.DropManager())
    drops->DropItem(step.Dimension(), step.Place.WorldPos, step.Id(), step.Old.DecorId(), true,
                    step.Old.Block().SilkTouch(), step.Player, step.Old.AdditionalData());
}

// Removes both halves of a piston, which drop as one item.
void Destruction::DestroyPiston(const Step& step) {
  const bool isHead = step.Id() == ItemId::Piston_Head;
  const Direction face = step.Old.FaceDirection();
  // The head lies one cell from the base in the face direction. A head at height 11 that faces Up
  // has its base at height 10. The engine is registered at the base, whichever half was dug.
  const Vector3i pos = step.Place.WorldPos, other = isHead ? pos - ToV3i(face) : pos + ToV3i(face);
  const Vector3i base = isHead ? other : pos;
  ITileEntityManager* entities = _container.TileEntityManager();
  PistonEngine* engine = entities ? entities->GetPiston(step.Dimension(), base) : nullptr;
  // A move in progress is finished before the other half is read below, so that the test there
  // sees the blocks after the move.
  if (engine) engine->FinishMove();

  const BlockDataPosition half = _container.World()->GetBlockDataPosition(step.Dimension(), other);
  const BlockData rest = half.BlockData();
  // The other cell may hold something unrelated, such as stone in front of a retracted piston. It
  // is emptied only if it holds the matching half with the same face direction.
  const bool fits = isHead ? Is::PistonBase(rest.ItemId()) : rest.ItemId() == ItemId::Piston_Head;
  if (half.Chunk && fits && rest.FaceDirection() == face) {
    step.Write(half, BlockDatas::AirBlock);
    _support.CheckFallingBlock(half.Up(), true);
  }
  if (IDropManager* drops = _container.DropManager()) {
    // A dug head must drop as the whole piston: decor 1 means the sticky one. A dug base drops
    // under its own id.
    const ItemId whole = step.Old.DecorId() == 1 ? ItemId::Sticky_Piston : ItemId::Piston;
    drops->DropItem(step.Dimension(), pos, isHead ? whole : step.Id(), step.Old.DecorId(), true,
                    step.Old.Block().SilkTouch(), step.Player, step.Old.AdditionalData());
  }
  // The engine pointer comes from the manager, so its last use is before the entity is
  // unregistered, at the base and under the plain piston's id.
  if (engine) engine->DestroyHead();
  if (entities) entities->UnregisterTileEntity(step.Dimension(), BlockData(ItemId::Piston, 0), base);
}

void Destruction::SpillAndDrop(const Step& step) {
  using enum KitloCore::ItemId;
  ITileEntityManager* entities = _container.TileEntityManager();
  const Vector3i pos = step.Place.WorldPos;
  // Decided by the block's kind from the tool, weapon and material of the player.
  const bool canDrop = step.Old.Block().CanDrop(Helper::GetToolType(step.Player), Helper::GetWeaponType(step.Player),
                                                Helper::GetMaterialType(step.Player));
  const auto unregister = [&] {
    if (entities) entities->UnregisterTileEntity(step.Dimension(), step.Old, pos);
  };
  const bool isContainer = Is::OneOf<Chest, Dropper, Dispenser, Hopper>(step.Id());
  const bool isStation = Is::OneOf<Furnace, Burning_Furnace, Campfire, Brewing_stand>(step.Id());

  if (step.Id() == Item_Frame) {
    ITileEntity* frame = entities ? entities->FindOrRepair(Item_Frame, step.Dimension(), pos) : nullptr;
    // An empty list means that the frame held nothing. If an item came out of a player's dig
    // without SetAir, the return below keeps the frame registered and in its cell, and the next
    // dig finds the list empty and drops the frame itself.
    const std::vector<ItemPtr> framed = frame ? frame->TakeContents() : std::vector<ItemPtr>();
    for (const ItemPtr& item : framed)
      if (_container.DropManager()) _container.DropManager()->DropItem(step.Dimension(), pos, item);
    // The first dig of a player takes out the item, the next one the frame.
    if (!framed.empty() && step.Player && !step.SetAir) return;
    unregister();
    if (IDropManager* drops = _container.DropManager())
      drops->DropItem(step.Dimension(), pos, Item_Frame, step.Old.DecorId(), true, false, step.Player,
                      step.Old.AdditionalData());
    return;
  }
  // A piston looks after its own drop and tile entity, so none of the steps below may run for it.
  if (step.Id() == Piston_Head || Is::PistonBase(step.Id())) return DestroyPiston(step);
  // These also drop when no player broke them, whatever the tool.
  const bool dropsByItself = !step.Player && Is::OneOf<Cobweb, Furnace, Burning_Furnace>(step.Id());
  if (step.Id() == Cobweb) {
    if (step.Drop && (canDrop || dropsByItself)) DropItself(step);
    return;
  }
  // Chests and their like spill even when Drop is false, furnaces and the other stations just with
  // Drop. This has to come before the entity is unregistered, because the contents are taken from
  // it.
  if (entities && (isContainer || (isStation && step.Drop)))
    if (ITileEntity* entity = entities->FindOrRepair(step.Id(), step.Dimension(), pos))
      SpillContents(*entity, step.Dimension(), pos, _container);
  unregister();
  if (!step.Drop || !(canDrop || dropsByItself)) return;
  DropItself(step);
  // Reached only when the ore has really been allowed to drop, so digging it with too weak a tool
  // does not count.
  if (step.Id() == Diamond_Ore && _container.GameServicesController() && _container.GameData())
    _container.GameServicesController()->UnlockAchievement(AchievementName::DigDiamond,
                                                           _container.GameData()->WorldData.WasCreative);
}

// --- Removing a block

// Updates blocks that were joined to the removed one, whose cell must be empty by then. Animals that were tied to a
// fence are freed.
void Destruction::ReshapeNeighbours(const Step& step) {
  const ItemId id = step.Id();
  const bool isWire = id == ItemId::Tripwire;
  // Called before the cell is cleared, as in RemoveFenceBlock. The null stands for the absence of
  // a player.
  if (Is::FenceWall(id)) BlockFence::UseStatic(nullptr, step.Dimension(), step.Place.WorldPos, _container);
  // These kinds are cleared here whatever SetAir says, because the neighbours are reshaped next
  // and must no longer find the old block. A block that the caller has put there stays. Rails are
  // not cleared beforehand.
  if (Is::FenceWall(id) || Is::FenceGate(id) || Is::Stairs(id) || isWire) step.Clear();
  if (Is::FenceGate(id)) FenceBuilder::CheckFenceNearFenceGate(step.Place, step.Updated, false);
  if (Is::Stairs(id)) StairsBuilder::UpdateStairsNeighbours(step.Place, step.Updated);
  if (isWire) TripwireBuilder::UpdateNeighbours(step.Updated, step.Place);
  if (IsRail(id))
    BlockRail::CheckAndRemoveRailAt(_container, step.Dimension(), step.Place.WorldPos, step.Updated, false, true,
                                    false);
}

// Needs a player: ProcessDestroy calls it only when there is one.
void Destruction::FinishPlayersDig(const Step& step) {
  const Vector3i pos = step.Place.WorldPos;
  if (step.Id() == ItemId::Monster_Spawner && Helper::GetToolType(step.Player) == ToolType::Pickaxe &&
      _container.DropManager())
    _container.DropManager()->DropItem(step.Dimension(), pos, step.Id(), step.Old.DecorId(), true, false, step.Player,
                                       step.Old.AdditionalData());
  if (IPlayerStats* stats = step.Player->PlayerStats())
    stats->IncreaseExhaustion(KitloCore::ExhaustionType::BreakingABlock);
  if (ISoundManager* sounds = _container.SoundsManager()) sounds->PlayBlockDestroyed(step.Old.Block(), ToV3(pos));
}

void Destruction::ProcessDestroy(const BlockDataPosition& place, BlockData old, IPlayerController* player, bool setAir,
                                 EvolvedBlocks& updated, bool drop, bool ignoreCheckNeighbours) {
  using enum KitloCore::ItemId;
  if (!place.Chunk) return;
  // The Step copies setAir as the caller gave it. Later changes of the local variable steer the
  // emptying of the cell below and do not reach the helpers.
  const Step step{place, old, player, updated, setAir, drop};
  const ItemId id = old.ItemId();
  const Vector3i pos = place.WorldPos;
  SpillAndDrop(step);

  // Bedrock, snow and ice are tested by the whole block, so a slope cut from ice is treated as
  // ice. The other tests use the block's own id.
  uint8_t decor = old.DecorId();
  const ItemId full = ConvertSlopeIdToDefaultId(id, decor);  // the whole block from which a slope was cut
  if (full == Bedrock) {
    Core::DebugQel::LogWarning(
        "Attempt to dig bedrock. Game type " + ToString(_container.GameData()->WorldData.GameType) + ", Tool type " +
        ToString(Helper::GetToolType(player)) + ", Weapon type " + ToString(Helper::GetWeaponType(player)));
    // Bedrock stays: the dig ends before the cell is written, neighbours are touched or anything
    // is announced.
    return;
  }
  if (id == Painting) PaintingController::Remove(place, old);
  if (Is::OneOf<Melon_block, Pumpkin>(id)) RemoveMelonOrPumpkin(place, id);
  ReshapeNeighbours(step);
  // What washes a flower away stands there already, and keeps the way in which it flows.
  if (id == Flower && place.BlockData().ItemId() == Flower && place.BlockData().AdditionalData() & 1) {
    // The lowest bit marks this case: additional data 3 is written back as 0, while 2 would leave
    // the flower to be removed as usual. Without setAir = false the cell would be emptied below.
    step.Write(place, place.BlockData().WithAdditional(0));
    setAir = false;
  }
  if (id == Fire && _container.WeatherController())
    _container.WeatherController()->RemoveFireToProcess(step.Dimension(), pos);
  if (Is::OneOf<Obsidian, Portal>(id) && _container.PortalManager())
    _container.PortalManager()->DestroyPortal({step.Dimension(), pos, old});
  // Grass with decor 1 under the snow becomes the plain grass block again; other decor stays as it
  // is.
  if (full == Snow) {
    const BlockDataPosition below = place.Down();
    if (below.Chunk && below.BlockData().ItemId() == Grass_Block && below.BlockData().DecorId() == 1)
      step.Write(below, BlockDatas::GrassBlock);
  }
  // When the ice has become water, emptying the cell below would remove that water again.
  if (full == Ice && ReplaceIce(step)) setAir = false;

  // ReshapeNeighbours may have emptied the cell already. The test for air keeps the same removal
  // from being written and recorded twice.
  if (setAir && place.BlockData().ItemId() != Air) {
    const BlockData gone = place.SetBlock(BlockDatas::AirBlock, true, ignoreCheckNeighbours);
    step.Record(place, gone, BlockDatas::AirBlock);
  }
  // Has to follow the emptying of the cell: RemoveFire keeps a fire as long as the cell below it
  // is not air or a block beside it can burn.
  CheckAndRemoveFire(place);
  _support.CheckFallingBlock(place.Up(), true);
  if (old.Block().IsCollider() && _container.GeneralBuildManager())
    _container.GeneralBuildManager()->TryUpdateNeighbors(pos, *place.Chunk, old, BlockDatas::AirBlock, updated, false,
                                                         false);
  if (player) FinishPlayersDig(step);
  // Announces the dig even if the caller writes another block, or the block stays.
  BlockChangedDataItem told(place, old, BlockDatas::AirBlock);
  told.RecordOnly = true;
  IWorld::AddUpdatedBlock(updated, BlockChangedData(told));
}

// Returns true when water has taken the place of the ice. A lily pad above is removed and dropped
// in either case.
bool Destruction::ReplaceIce(const Step& step) {
  const BlockDataPosition above = step.Place.Up(), below = step.Place.Down();
  if (above.Chunk && above.BlockData().ItemId() == ItemId::Lily_Pad) {
    step.Write(above, BlockDatas::AirBlock);
    if (_container.DropManager())
      _container.DropManager()->DropItem(step.Dimension(), above.WorldPos, ItemSet::GetItemClone(ItemId::Lily_Pad, 0));
  }
  // Ice melts only for a player in survival, in the Upper dimension, above a collider and without
  // silk touch; a player without effects counts as having none. Over stone it leaves water, over
  // air it just disappears.
  const bool melts = step.SetAir && _container.GameData() && _container.GameData()->IsSurvival() &&
                     step.Dimension() == DimensionType::Upper && below.Chunk &&
                     below.BlockData().Block().IsCollider() && step.Player && step.Player->PlayerMob() &&
                     !(step.Player->PlayerMob()->Effects() && step.Player->PlayerMob()->Effects()->SilkTouchEnabled());
  if (!melts) return false;
  step.Write(step.Place, BlockDatas::WaterBlock);
  return true;
}

// --- Fire, fences, fruit

void Destruction::CheckAndRemoveFire(const BlockDataPosition& place) {
  for (const BlockDataPosition& fire : place.Neighbors6())
    if (fire.Chunk && fire.BlockData().ItemId() == ItemId::Fire) RemoveFire(fire);
}

void Destruction::RemoveFire(const BlockDataPosition& fire) {
  // A fire stays if there is a block under it, and also if the chunk below is missing, because
  // nothing is known about its ground then.
  if (!fire.Down().Chunk || fire.Down().BlockData().ItemId() != ItemId::Air) return;
  for (Direction side : {Direction::Up, Direction::South, Direction::North, Direction::East, Direction::West}) {
    const BlockDataPosition next = fire.Shift(side);
    // A missing chunk at one of the four sides keeps the fire, as something there might burn.
    // Above, a missing chunk counts as nothing to burn.
    if (next.Chunk ? next.BlockData().Block().Flammability() > 0 : side != Direction::Up) return;
  }
  fire.SetBlock(BlockDatas::AirBlock, true, true);
}

void Destruction::RemoveFenceBlock(const BlockDataPosition& place) {
  if (!place.Chunk) return;
  if (Is::FenceWall(place.BlockData().ItemId()))
    BlockFence::UseStatic(nullptr, place.Chunk->WorldPos().Dimension, place.WorldPos, _container);
  // The fence is released before this line, while it is still in its cell. The block above is
  // checked afterwards, when its support has gone.
  place.SetBlock(BlockDatas::AirBlock, true, false);
  _support.CheckFallingBlock(place.Up(), true);
}

void Destruction::RemoveNeighborsFenceConnections(const BlockDataPosition& place) {
  for (Direction side : All4) {
    const BlockDataPosition next = place.Shift(side);
    if (!next.Chunk || !Is::FenceWall(next.BlockData().ItemId())) continue;
    const BlockData fence = next.BlockData();
    // The neighbour's arm points back at the removed place, hence the opposite side. A fence to
    // the east with mask 5, West and East, loses West (1) and keeps 4.
    const int mask = BlockHelper::RemoveDirectionFromByte(fence.AdditionalData(), Anti(side));
    next.SetBlock(BlockData(fence.ItemId(), fence.DecorId()).WithAdditional(uint8_t(mask)), true, false);
  }
}

void Destruction::RemoveMelonOrPumpkin(const BlockDataPosition& fruit, ItemId id) {
  constexpr uint8_t HOOKED = 8, UNHOOKED = 6;  // stems with a fruit, and without
  const ItemId stem = id == ItemId::Pumpkin ? ItemId::Pumpkin_Stem : ItemId::Melon_Stem;
  // At most one stem is released: the search ends at the first one that points at this fruit.
  // Hooked stems beside it that belong to another fruit are passed over.
  for (Direction side : {Direction::East, Direction::West, Direction::South, Direction::North}) {
    const BlockDataPosition next = fruit.Shift(side);
    if (!next.Chunk) continue;
    const BlockData block = next.BlockData();
    if (block.ItemId() != stem || block.DecorId() != HOOKED) continue;
    const int face = int(block.FaceDirection());
    // The face number is one above the direction's: 2 gives Direction(1). Values outside 1 to 3
    // are read as West.
    const Direction points = face >= 1 && face <= 3 ? Direction(face - 1) : Direction::West;
    // The stem must point back at the fruit, so one to the east of it has to point West.
    if (Anti(side) != points) continue;
    next.SetBlock(BlockData(stem, UNHOOKED).WithHeight(13), true, true);
    return;
  }
}

}  // namespace Qel::Quarvo
