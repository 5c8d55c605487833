/*
 * Puts a whole plan into the world, or turns one of its ghosts into a real block. Blueprint::Build
 * turns and adjusts the plan's blocks, and a BlueprintBatch takes them cell by cell, removes what
 * the old blocks leave behind and collects the changes until Apply hands them to the world at
 * once. Work that needs the finished blocks, such as joining rails, laying contents and moving
 * creatures, must come after Apply. BuildBlock takes the other path: it checks the game mode, the
 * ghost and the player's position, then lets the block's own kind build itself.
 */
#include "blueprints/model/BlueprintWorldExtention.h"

#include <algorithm>

#include "blocks/Block.h"
#include "blocks/BlockSet.h"
#include "blocks/Is.h"
#include "blueprints/model/BoxCells.h"
#include "blueprints/model/Bystanders.h"
#include "blueprints/model/RichItemId.h"
#include "building/kinds/BlockRail.h"
#include "building/shapes/ShapeBuilderExtensions.h"
#include "core/DebugQel.h"
#include "helpers/game/LocalPlayer.h"
#include "items/Item.h"
#include "items/ItemSet.h"
#include "kitlo/records/PlayerData.h"
#include "mechanics/fixtures/Bed.h"
#include "mechanics/fixtures/Door.h"
#include "mechanics/portals/PortalManager.h"
#include "mechanics/tiles/ITileEntity.h"
#include "native/BlockDatas.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/UIElement.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IChunkSerializer.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IGameServicesController.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/ports/IRedstoneManager.h"
#include "shell/ports/ISaveManager.h"
#include "shell/ports/IUIManager.h"
#include "shell/ports/PanelOptions.h"
#include "shell/settings/PrefsManager.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"
#include "world/records/DataMapper.h"

namespace Qel::Quarvo {

// --- Writing many cells

void BlueprintBatch::Clear(const BlockDataPosition& place, BlockData old) {
  using enum KitloCore::ItemId;
  // Runs while the old block still stands, and only the first matching branch counts. Obsidian is
  // merely remembered, because whether a portal has lost its frame can only be told once the new
  // blocks are in the world.
  const DimensionType dimension = place.Chunk->WorldPos().Dimension;
  const ItemId id = old.ItemId();
  if (Is::PistonBase(id) || Is::OneOf<Piston_Head, Painting>(id))  // blocks whose other cells must be removed, too
    ShapeBuilderExtensions::BuildAir(old, _updated, place, nullptr, _container);
  else if (ITileEntityManager* hub = _container.TileEntityManager(); hub && hub->GetTileEntityManager(id))
    hub->UnregisterTileEntity(dimension, old, place.WorldPos);
  else if (id == Obsidian)
    _lostFrames.push_back({dimension, place.WorldPos, old});
}

void BlueprintBatch::Write(const BlockDataPosition& place, BlockData block) {
  const BlockData old = place.BlockData();
  const bool isAir = old.InnerItemId() == ItemId::Air && block.InnerItemId() == ItemId::Air;
  // Cells without a chunk and cells that would not change are left alone. Air over air is skipped
  // even if the bytes differ, so empty parts of a plan cost no updates.
  if (!place.Chunk || old.SameBytes(block) || isAir) return;
  Clear(place, old);
  IWorld::AddUpdatedBlock(_updated, *place.Chunk, place.WorldPos, old, block);
  // Only noted here. RegisterContents runs from Apply, when the block itself is in place.
  if (_container.TileEntityManager() && _container.TileEntityManager()->GetTileEntityManager(block.ItemId()))
    _withContents.push_back({place.Chunk->WorldPos().Dimension, place.WorldPos, block});
}

bool BlueprintBatch::PlaceBlueprintBlock(const BlockDataPosition& place, BlockData block, bool instant,
                                         bool isBlueprintVisible) {
  // Air never becomes a ghost, so the empty cells of a plan clear the world at once even if the
  // rest must still be built. The result tells what the cell needs, not whether it was written: a
  // cell that already holds the same ghost still gives true.
  const bool isGhost = !instant && block.InnerItemId() != ItemId::Air;
  block.SetIsBlueprint(isGhost);
  block.SetIsVisible(isGhost && isBlueprintVisible);
  Write(place, block);
  return isGhost;
}

void BlueprintBatch::RegisterContents() {
  ITileEntityManager* hub = _container.TileEntityManager();
  // Returns before StartLoading, so that loading is not begun when there is no column to finish.
  if (_withContents.empty() || !hub) return;
  const ILocalizationController* texts = _container.LocalizationController();
  std::vector<Chunk2i> columns;
  hub->StartLoading();
  for (const Cell& cell : _withContents) {
    const ItemId id = cell.Block.ItemId();
    hub->RegisterTileEntity(cell.Dimension, id, cell.Place, texts ? texts->GetDescription(id, 0) : "");
    // Clearing the low four bits gives the corner of the chunk column, also for negative places:
    // 37 becomes 32 and -3 becomes -16. Cells at x 37 and 40 thus share a column, which is
    // finished once, after all its contents are registered.
    const Chunk2i column(cell.Place.x & ~15, cell.Place.z & ~15, cell.Dimension);
    if (std::ranges::find(columns, column) == columns.end()) columns.push_back(column);
  }
  for (const Chunk2i& column : columns) hub->FinishLoading(column);  // joins halves of double chests
}

void BlueprintBatch::Apply() {
  // The lists are not emptied afterwards, so a second call would announce and register the same
  // cells again.
  if (_updated.IsEmpty()) return;
  _container.World()->UpdateBlockWithRender(_updated, true, true);
  RegisterContents();
  // Asks the world after the update. Obsidian that was replaced by obsidian with other data still
  // closes the frame, and its portal stays.
  if (PortalManager* portals = _container.PortalManager())
    for (const Cell& cell : _lostFrames)
      if (_container.World()->GetBlock(cell.Dimension, cell.Place).ItemId() != ItemId::Obsidian)
        portals->DestroyPortal({cell.Dimension, cell.Place, cell.Block});
}

// --- Building a whole plan

namespace {

// The cells that players of this dimension fill with feet and head, the same two that
// IsPlayerThere tests: a player at 5, 64, 9 gives 5, 64, 9 and 5, 65, 9. Nothing is built into
// them.
std::vector<Vector3i> PlayerCells(const IServiceLocator& container, DimensionType dimension) {
  std::vector<Vector3i> cells;
  for (INetworkPlayer* player : container.Network()->PlayerManager().GetPlayers())
    if (player->PlayerData().DimensionType == dimension)
      for (int height : {0, 1}) cells.push_back(player->CurrentPosWorld() + Vector3i(0, height, 0));
  return cells;
}

// A block of a plan without parts and states that the world must add itself, such as piston heads.
BlockData ToBuild(BlockData block, const IServiceLocator& container) {
  using enum KitloCore::ItemId;
  const ItemId id = block.ItemId();
  // CorrectBlockData comes before the extra and state data are reset, so it still sees those of
  // the plan. For a piston extension its answer decides whether the cell stays empty; for quartz
  // only its effect on the block counts.
  if (id == Piston_Head || (id == Piston_Extension && CorrectBlockData(block))) return BlockDatas::AirBlock;
  if (id == Block_of_Quartz) CorrectBlockData(block);
  const IRedstoneManager* circuits = container.RedstoneManager();
  // Extra data survives only in blocks that the redstone manager knows. Without a manager it is
  // reset for every kind.
  if (id == Piston_Extension || !circuits || !circuits->IsRedstone(block)) block.SetExtraData(0);
  block.SetStateData(0);
  return block;
}

BlockData GroundOf(const BlockDataPosition& place, BlockData old) {
  using enum KitloCore::ItemId;
  // The Nether is tested first, so its ground does not depend on the biome. The biome belongs to
  // the chunk, not to the cell, hence a basement can change its material at a chunk border.
  const BiomeId biome = place.Chunk->BiomeId();
  if (place.Chunk->WorldPos().Dimension == DimensionType::Nether) return BlockData(Netherrack, 0);
  if (biome == BiomeId::Desert || biome == BiomeId::desert_hills) return BlockDatas::SandBlock;
  if (Native::IsSnowyBiome(biome)) return old.ItemId() == Flowing_Water ? BlockDatas::IceBlock : BlockDatas::SnowBlock;
  return BlockDatas::GrassBlock;
}

// Fills one layer right below the plan where there is no ground.
std::vector<Vector3i> FillBasement(BlueprintBatch& batch, const IWorld& world, DimensionType dimension,
                                   const Blueprint::Placement& placed, const std::vector<Vector3i>& players) {
  std::vector<Vector3i> filled;
  // A plan of 5 by 4 by 7 blocks with its corner at height 64 gets a layer of 5 by 1 by 7 cells at
  // height 63.
  const Vector3i corner = placed.EntityPos - Vector3i(0, 1, 0), size(placed.EntitySize.x, 1, placed.EntitySize.z);
  ForEachCell(world, dimension, corner, size, [&](const BlockDataPosition& place, size_t) {
    using enum KitloCore::ItemId;
    const BlockData old = place.BlockData();
    // Ghosts of another plan and cells with a player in them keep what they have.
    if (place.WorldPos.y < 0 || old.IsBlueprint() || std::ranges::count(players, place.WorldPos)) return;
    if (!Is::OneOf<Air, Flowing_Water, Leaves, Shrub, Dead_Bush, Flower, Fire, Snow, Vines, Sunflower>(old.ItemId()))
      return;
    // Write is used instead of PlaceBlueprintBlock, so the ground is real at once, even below a
    // plan that is only shown as ghosts.
    batch.Write(place, GroundOf(place, old));
    filled.push_back(place.WorldPos);
  });
  return filled;
}

// The places of all blocks with contents, in the order in which old plans store these contents.
std::vector<Vector3i> PlacesOfContents(const Blueprint& plan, Vector3i pos, Blueprint::Rotation dir) {
  // The loops follow the plan before it is turned, y first, then x, then z, and only the resulting
  // place is turned. Signs at 0, 0, 1 and 1, 0, 0 are therefore listed in this order for every
  // direction, which keeps them in step with the stored contents.
  std::vector<Vector3i> places;
  for (int y = 0; y < plan.Size.y; ++y)
    for (int x = 0; x < plan.Size.x; ++x)
      for (int z = 0; z < plan.Size.z; ++z)
        if (BlueprintWorldExtention::HasContentsInPlans(plan.Items[plan.IndexOf(x, y, z)].ItemId()))
          places.push_back(Blueprint::ToWorld(pos, dir, x, y, z));
  return places;
}

}  // namespace

// Returns what is needed to go on with the plan: its placement, the filled ground and the ghosts
// still to be built. After an instant build the list of ghosts is empty.
BlueprintInfo Blueprint::Build(IServiceLocator& container, BlueprintPtr plan, DimensionType dimension, Vector3i pos,
                               bool instant, Rotation dir) {
  const IWorld& world = *container.World();
  BlueprintInfo info{.Blueprint = plan, .Dimension = dimension, .Direction = dir};
  info.Placement = plan->CalcEntityTransformData(pos, dir, true, false);
  // These names refer to the parts of info.Placement, so the adjusted blocks are also the ones
  // returned to the caller.
  auto& [corner, size, blocks] = info.Placement;
  for (BlockData& block : blocks) block = ToBuild(block, container);
  const std::vector<Vector3i> players = PlayerCells(container, dimension);
  // Made before the first write, because it notes where creatures stand and prepares their paths
  // from the world as it is now. StepAside decides after Apply who has to move.
  const Bystanders bystanders(container, dimension, corner, size);
  BlueprintBatch batch(container);
  info.BasementPositions = FillBasement(batch, world, dimension, info.Placement, players);
  // Without blocks the box is empty and no cell is visited, so the index stays within the list.
  ForEachCell(world, dimension, corner, blocks.empty() ? Vector3i() : size,
              [&](const BlockDataPosition& place, size_t index) {
                const Vector3i at = place.WorldPos;
                // Skips just this cell. It is not added to Positions either, so nobody waits for a
                // block there.
                if (std::ranges::count(players, at)) return;
                // Only the lowest layer is visible at first. Higher ghosts appear through
                // ShowAdjucentBlocks when a block next to them is built.
                if (batch.PlaceBlueprintBlock(place, blocks[index], instant, at.y == corner.y))
                  info.Positions.push_back(at);
              });
  batch.Apply();
  bystanders.StepAside();

  if (instant) {
    // The corner and size already follow the world's axes, so they must not be turned again.
    // LayContents below gets the original position and direction instead, since it walks through
    // the unturned plan.
    BlueprintWorldExtention::MergeWithWorld(container, dimension, corner, size, Rotation::Degree0);
    BlueprintWorldExtention::BlueprintWasBuilt();
    BlueprintWorldExtention::LayContents(container, *plan, dimension, pos, dir, [](Vector3i) { return true; });
  }
  if (IAnalyticsReporter* reporter = container.AnalyticsReporter()) {
    const Analytics::Blueprint name{plan->SharedInfo.Category, plan->Uid()};
    const int count = plan->GetSolidBlocksCount();
    // An instant building counts as finished with all its blocks, ghosts only as started. The
    // placing itself is reported as completed in both cases.
    if (instant)
      reporter->SendBlueprintBuildFinish(name, count, count, "Buy", InstantPlacePrice);
    else
      reporter->SendBlueprintBuildStart(name, count);
    reporter->SendBlueprintPlaceFinish(name, "Completed", count);
  }
  return info;
}

// --- Building single ghosts

namespace BlueprintWorldExtention {

bool MayUsePlans(const GameData& game) { return game.IsCreative() && RulesOf(game).MayUseBlueprints; }

bool IsPlayerThere(INetworkPlayer& player, DimensionType dimension, Vector3i worldPos) {
  const Vector3i feet = player.CurrentPosWorld();
  return player.PlayerData().DimensionType == dimension && (worldPos == feet || worldPos == feet + Vector3i::Up);
}

// The checks go from the game mode to the single cell. A refusal because of the mode returns an
// empty result, a later one also carries the place and the block found there.
KitloCore::NetBuildResult BuildBlock(IPlayerController& player, DimensionType dimension, Vector3i worldPos,
                                     IServiceLocator& container, EvolvedBlocks* updated, bool checkOnly) {
  // Stays silent for checkOnly, so CanBuildBlock can ask without opening an alert.
  const auto refuse = [&](UIElement why) {
    if (!checkOnly && container.UIManager())
      container.UIManager()->Show(PanelType::AlertPanel,
                                  AlertPanelOptions(container.LocalizationController()->GetDescription(why)));
  };
  const GameData& game = *container.GameData();
  if (game.IsSurvival()) return {};
  if (!MayUsePlans(game)) {
    refuse(UIElement::CannotBuildInSpectatorMode);
    return {};
  }
  IWorld& world = *container.World();
  const BlockDataPosition place = world.GetBlockDataPosition(dimension, worldPos);
  const BlockData ghost = place.BlockData();
  // Converted before anything is built, so the result describes the old block even after a
  // success.
  KitloCore::NetBuildResult result{.WorldPos = worldPos,
                                   .Block = DataMapper::Convert(ghost, container.VantorEvents()->Time())};
  if (!IsStable(place.Chunk) || !ghost.IsBlueprint()) return result;
  if (IsPlayerThere(player, dimension, worldPos)) {
    refuse(UIElement::CanNotMurePlayer);
    return result;
  }
  BlockData block = ghost;
  block.SetStateData(0);
  const ItemId id = block.ItemId();
  Vector3i first = worldPos, second = worldPos;  // beds, doors and the like are built from the first half
  if (id == ItemId::Bed) {
    BedManager::CorrectPosition(block, first, second);
    // If the second place has moved away, this half is not the one to build from, and the call
    // ends without success or alert. Doors are tested the other way round: there the first place
    // must have stayed.
    if (second != worldPos) return result;
    // Drops the lowest bit, so 6 and 7 both become 3. This must follow CorrectPosition, which
    // needs the value as it is stored in the world.
    block.SetDecorId(block.DecorId() >> 1);  // the colour, as beds have it as items
  } else if (Is::DoorType(id)) {
    DoorManager::CorrectData(block, first, second);
    if (first != worldPos) return result;
  }

  const bool isSingle = !updated;
  bool sendChanges = true;
  // Rails skip Build and always succeed here; they are written below. For other kinds checkOnly is
  // handed on, so that Build applies its rules for the test as well.
  result.Success =
      IsRail(id) || BlockSet::GetBlock(id, block.DecorId())
                        .Build(block, place, sendChanges, container, isSingle && !Is::Sign(id), nullptr, checkOnly);
  if (checkOnly) return result;
  if (container.GameServicesController() && !game.WorldData.WasCreative)
    container.GameServicesController()->UpdateBuildScore(false);
  if (result.Success) {
    if (IsRail(id)) place.SetBlock(block, true, false, true);
    // The contents are initialised before they get their block. It is read back from the world
    // because, except for rails, Build has written it and may have chosen other data.
    if (ITileEntity* contents = container.TileEntityManager()->GetTileEntity(place)) {
      contents->LateInit();
      contents->UpdateData(place.BlockData());
    }
    // A single block is announced right away with its old and new data. With a collector the
    // change is only added, and the ghosts around are left to its owner.
    if (sendChanges && isSingle)
      world.RiseOnBlockChanged(BlockChangedDataItem(place, ghost, place.BlockData()), true, true);
    else if (sendChanges)
      IWorld::AddUpdatedBlock(*updated, *place.Chunk, worldPos, ghost, place.BlockData());
    if (isSingle) ShowAdjucentBlocks(dimension, worldPos, container);
  }
  return result;
}

bool CanBuildBlock(IServiceLocator& container, DimensionType dimension, Vector3i worldPos) {
  // Without a local player the answer is no.
  IPlayerController* player = LocalPlayer(container);
  return player && BuildBlock(*player, dimension, worldPos, container, nullptr, true).Success;
}

bool TryTakeOneItem(IPlayerController& player, ItemId itemId, uint8_t decorId) {
  // False if the item is unknown, there is no backpack, or nothing could be removed from it.
  const ItemPtr item = ItemSet::GetItemClone(itemId, decorId, 1);
  return item && player.Backpack() && player.Backpack()->RemoveAny(item, 1, true) > 0;
}

// Only the six cells that share a face are looked at, not diagonal ones. After a block is built at
// 3, 64, 3, a hidden ghost at 3, 65, 3 appears, so the visible part grows along with the building.
void ShowAdjucentBlocks(DimensionType dimension, Vector3i worldPos, IServiceLocator& container) {
  const BlockDataPosition middle = BlockHelper::ToBlockDataPosition(container, dimension, worldPos);
  BlockChangedData shown;
  for (Vector3i side : Vector3i::Directions6) {
    const BlockDataPosition next = middle.Shift(side);
    // Neighbours in chunks that are not ready, real blocks and ghosts already shown are passed
    // over.
    if (!IsStable(next.Chunk) || !next.BlockData().IsInvisibleBlueprint()) continue;
    BlockData ghost = next.BlockData();
    ghost.SetIsVisible(true);
    const BlockData old = next.SetBlock(ghost, true, false, true);
    shown.Add(BlockChangedDataItem(next, old, ghost));
  }
  // All ghosts shown are announced together, and nothing is announced if there are none.
  if (shown.Count() > 0) container.World()->RiseOnBlockChanged(shown, true, true);
}

void MergeWithWorld(IServiceLocator& container, DimensionType dimension, Vector3i pos, Vector3i size,
                    Blueprint::Rotation dir) {
  IWorld& world = *container.World();
  // Each step jumps from the first to the last cell, so just the corners are visited: a length of
  // 5 gives 0 and 4. A length of 1 would give a step of 0 and an endless loop, hence the minimum
  // of 1.
  for (int y = 0; y < size.y; y += std::max(size.y - 1, 1))
    for (int x = 0; x < size.x; x += std::max(size.x - 1, 1))
      for (int z = 0; z < size.z; z += std::max(size.z - 1, 1)) {
        const Vector3i corner = Blueprint::ToWorld(pos, dir, x, y, z);
        const BlockData rail = world.GetBlock(dimension, corner);
        if (!IsRail(rail.ItemId())) continue;
        EvolvedBlocks joined;  // not announced: the batch has drawn these blocks
        BlockRail::BuildRails(world, dimension, corner, joined, rail.ItemId(), rail.DecorId(), true, false);
      }
}

void BlueprintWasBuilt() {
  BoolPrefComponent& isBuilt = PrefsManager::I().BlueprintsOneBuilded;
  // Reads first, so the preference is written only once.
  if (!isBuilt.Get()) isBuilt.Set(true);
}

static void DeserializeTileEntity(IServiceLocator& container, DimensionType dimension, Vector3i place,
                                  ByteReader record) try {
  // An error in one record is caught and logged here, so the blocks after it still get their
  // contents. Without a serializer for old data the record is dropped.
  ISaveManager* saves = container.SaveManager();
  if (IChunkSerializer* old = saves ? saves->LegacyChunkSerializer() : nullptr)
    old->DeserializeTileEntity(record, dimension, place, container);
} catch (const RecordError& error) {
  Core::DebugQel::LogError("The block at " + place.ToString() + ", of an old building plan: " + error.what());
}

bool HasContentsInPlans(ItemId id) {
  using enum KitloCore::ItemId;
  // PlacesOfContents counts the stored records by these kinds. Adding or removing one would give
  // all later blocks the contents of another.
  return Is::OneOf<Monster_Spawner, Standing_Sign, Wall_Sign, Item_Frame>(id);
}

void LayContents(IServiceLocator& container, const Blueprint& plan, DimensionType dimension, Vector3i pos,
                 Blueprint::Rotation dir, const std::function<bool(Vector3i worldPos)>& isBuilt) {
  if (plan.AdditionalData.empty()) return;
  Core::DebugQel::Log("Blueprint.Build(): Found _additionalData");
  std::vector<Vector3i> places = PlacesOfContents(plan, pos, dir);
  // A place that was not built is zeroed, not removed, because each record belongs to the place
  // with the same number. If the second of three signs is missing, its record is still read and
  // dropped, and the third sign gets the third record.
  for (Vector3i& place : places)
    if (!isBuilt(place)) place = {};
  DeserializeTileEntites(container, dimension, plan.AdditionalData, places);
}

void DeserializeTileEntites(IServiceLocator& container, DimensionType dimension,
                            std::span<const uint8_t> additionalData, const std::vector<Vector3i>& tileItems) try {
  ByteReader in(additionalData);
  for (const Vector3i& place : tileItems) {
    // Data that ends early leaves the remaining blocks without stored contents.
    if (in.Left() == 0 || !container.TileEntityManager()) return;
    // A record is a length of four bytes, lowest byte first, and then that many bytes. It is cut
    // out before it is read, so a bad record cannot shift the next one. A bad length ends the
    // whole loop, as the following start is unknown, but contents already read remain.
    const ByteReader record = in.ReadPart(in.CheckCount(in.ReadLittle<int32_t>(), 1));
    if (place != Vector3i()) DeserializeTileEntity(container, dimension, place, record);
  }
} catch (const RecordError& error) {
  Core::DebugQel::LogError(std::string("Contents of an old building plan: ") + error.what());
}

void EraceBlueprintBlocks(DimensionType dimension, Vector3i position, Vector3i size, IServiceLocator& container) {
  BlueprintBatch batch(container);
  ForEachCell(*container.World(), dimension, position, size, [&](const BlockDataPosition& place, size_t) {
    // Real blocks in the box stay, including those already built from the plan.
    if (place.BlockData().IsBlueprint()) batch.Write(place, BlockDatas::AirBlock);
  });
  batch.Apply();
}

// --- Blocks with two halves

void ClearBlueprintFlags(DimensionType dimension, Vector3i pos, IServiceLocator& container) {
  const BlockDataPosition place = BlockHelper::ToBlockDataPosition(container, dimension, pos);
  if (!IsStable(place.Chunk)) return;
  // Only the two marks change. Nothing is announced and no neighbour is shown here;
  // BuildTileEntity does the latter.
  BlockData block = place.BlockData();
  block.SetIsBlueprint(false);
  block.SetIsVisible(false);
  place.SetBlock(block, true, false, true);
}

void BuildTileEntity(DimensionType dimension, Vector3i worldPos, BlockData block,
                     CorrectPositionDelegate correctPosition, IServiceLocator& container) {
  Vector3i first = worldPos, second = worldPos;
  correctPosition(block, first, second);
  // Both halves must be real before the neighbours are shown. Otherwise the call for the first
  // half could find the second one still hidden and show it as a ghost.
  for (Vector3i half : {first, second}) ClearBlueprintFlags(dimension, half, container);
  for (Vector3i half : {first, second}) ShowAdjucentBlocks(dimension, half, container);
}

// In a box 4 deep, a half at z 3 whose other half would be at z 4 becomes air. Only the given
// block is changed, so the other half needs a call of its own.
void ZeroIfOutOfBounds(Vector3i size, Vector3i pos, BlockData& block, CorrectPositionDelegate correctPosition) {
  Vector3i first = pos, second = pos;
  correctPosition(block, first, second);
  for (Vector3i p : {first, second})
    if (p.x < 0 || p.y < 0 || p.z < 0 || p.x >= size.x || p.y >= size.y || p.z >= size.z) block = BlockDatas::AirBlock;
}

}  // namespace BlueprintWorldExtention
}  // namespace Qel::Quarvo
