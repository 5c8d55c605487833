/*
 * Joins neighbouring chests into double ones, parts them again, and carries contents to and from
 * saved records and shared worlds. A new chest looks for a partner beside it or, when its block
 * already has a variant, follows that; loaded chests wait for FinishLoading. Both paths test the
 * candidate with FindPartner, then Join gives the two halves the same list of places. Removal
 * resets both lists, so they must change together.
 */
#include "mechanics/containers/ChestManager.h"

#include <algorithm>

#include "core/DebugQel.h"
#include "entities/drops/ItemHelper.h"
#include "mechanics/containers/ContainerRecords.h"
#include "shell/IServiceLocator.h"
#include "world/BlockHelper.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using KitloCore::Direction;

namespace {

constexpr uint8_t MINIGAME_DATA_VERSION = 5;  // the first with the slots of the items

// From a half to the other one, by the facing and by which half it is.
Vector3i StepToPartner(Direction facing, bool isFirst) {
  // South and East step towards plus for the first half, North and West towards minus, and the
  // second half steps the opposite way. A first half facing North gets (-1, 0, 0), its partner (1,
  // 0, 0).
  const bool isPositive = (facing == Direction::South || facing == Direction::East) == isFirst;
  const int step = isPositive ? 1 : -1;
  return facing == Direction::South || facing == Direction::North ? Vector3i(step, 0, 0) : Vector3i(0, 0, step);
}

}  // namespace

Chest* ChestManager::GetChest(DimensionType dimension, Vector3i worldPos) {
  return static_cast<Chest*>(GetEntity(dimension, worldPos));
}

TileEntityPtr ChestManager::Make(DimensionType dimension, Vector3i worldPos, BlockData block, const std::string& name) {
  return std::make_shared<Chest>(_container, dimension, worldPos, block.FaceDirection(), name);
}

bool ChestManager::InRightOrder(const Chest& chest1, const Chest& chest2) {
  // StepToPartner takes whatever is not South or North for a facing along z, so facings above West
  // must be turned away before it is called.
  if (chest1.FaceDirection() > Direction::West) return false;
  return chest2.WorldPos() == chest1.WorldPos() + StepToPartner(chest1.FaceDirection(), true);
}

Chest* ChestManager::FindPartner(const Chest& chest, Vector3i place, uint8_t decorId) {
  Chest* other = GetChest(chest.Dimension(), place);
  // The candidate must be single, or joining it would overwrite the links of an existing pair.
  if (!other || other->FaceDirection() != chest.FaceDirection() || other->InChain()) return nullptr;
  const BlockData block = _container.World()->GetBlock(other->Dimension(), place);
  return block.ItemId() == ItemId::Chest && block.DecorId() == decorId ? other : nullptr;
}

void ChestManager::Join(Chest& chest, Chest& other) {
  // The callers pass neighbours with the same facing, so false means that the other comes first.
  // Facing South at x = 4 and x = 5, they get the list {4, 5} whichever is passed first.
  const bool isFirst = InRightOrder(chest, other);
  const std::vector<Vector3i> links{(isFirst ? chest : other).WorldPos(), (isFirst ? other : chest).WorldPos()};
  chest.UpdateLinks(links);
  other.UpdateLinks(links);
}

bool ChestManager::CheckChain(Chest& chest) {
  if (chest.FaceDirection() > Direction::West || chest.InChain()) return false;
  if (_container.World()->GetBlock(chest.Dimension(), chest.WorldPos()).IsBlueprint()) return false;
  const Vector3i step = StepToPartner(chest.FaceDirection(), true);
  // One of x and z is zero, so the sum is the sign of the step. The neighbour with the smaller
  // coordinate is tried first whatever the facing: South's +1 is turned round, North's -1 is kept.
  const Vector3i lower = step.x + step.z < 0 ? step : -step;
  for (Vector3i place : {chest.WorldPos() + lower, chest.WorldPos() - lower})
    if (Chest* other = FindPartner(chest, place, 0)) {
      Join(chest, *other);
      return true;
    }
  return false;
}

void ChestManager::OnAdded(ITileEntity& entity, bool wasLoaded) {
  auto& chest = static_cast<Chest&>(entity);
  // The partner of a loaded chest may not be there yet; FinishLoading joins these later.
  if (wasLoaded) return;
  if (_container.World()->GetBlock(chest.Dimension(), chest.WorldPos()).DecorId() == 0)
    CheckChain(chest);
  else
    JoinAsBlockSays(chest, true);  // another device has chosen the halves already
}

void ChestManager::JoinAsBlockSays(Chest& chest, bool isNew) {
  const BlockData block = _container.World()->GetBlock(chest.Dimension(), chest.WorldPos());
  if (block.DecorId() == 0 || block.DecorId() > 2 || chest.InChain()) return;
  if (chest.FaceDirection() > Direction::West)
    return Core::DebugQel::LogError("Chest saved with impossible face - " + KitloCore::ToString(chest.FaceDirection()) +
                                    " !!!");
  const Vector3i place = chest.WorldPos() + StepToPartner(chest.FaceDirection(), block.DecorId() == 1);
  // Variant 1 is the first half and 2 the second, so the partner must have 3 minus this one.
  Chest* other = FindPartner(chest, place, uint8_t(3 - block.DecorId()));
  if (!other && isNew) other = FindPartner(chest, place, 0);  // the block change of the other half comes later
  if (!other) return;
  Join(chest, *other);
  for (Chest* half : {&chest, other}) half->RestoreLevel();
}

void ChestManager::OnRemoved(ITileEntity& entity, bool columnLeaves) {
  Chest& chest = static_cast<Chest&>(entity);
  if (!chest.InChain()) return;
  // A copy, because BreakChain replaces the list that ChainLinks refers to.
  const std::vector<Vector3i> links = chest.ChainLinks();
  const Vector3i place = links[links[0] == chest.WorldPos() ? 1 : 0];
  chest.BreakChain();
  Chest* other = GetChest(chest.Dimension(), place);
  if (!other) return;
  other->BreakChain();
  IWorld& world = *_container.World();
  const BlockDataPosition cell = world.GetBlockDataPosition(chest.Dimension(), place);
  const BlockData block = cell.BlockData();
  // When the column merely leaves, the block keeps its variant, so FinishLoading can join the pair
  // again. Otherwise the variant returns to 0, or the next load would look for a partner that is
  // gone.
  if (columnLeaves || block.ItemId() != ItemId::Chest || block.DecorId() == 0) return;
  world.Apply(BlockChangedDataItem(cell, BlockData(ItemId::Chest, 0).WithFace(block.FaceDirection())));
}

// The blocks remember which halves belong together. The other one may lie in a column that came earlier.
void ChestManager::FinishLoading(const Chunk2i& chunkPos) {
  // A pair inside one column is met twice, and the second visit stops because the chest is in a
  // chain by then. A half whose partner is not loaded stays single until the partner's column
  // comes through here.
  for (const TileEntityPtr& entity : GetTileEntitiesOnChunk(chunkPos))
    JoinAsBlockSays(static_cast<Chest&>(*entity), false);
}

// The links are not part of the record; they come back from the block variants.
void ChestManager::Write(const ITileEntity& entity, ByteWriter& payload) const {
  WriteContainer(payload, entity.TileName, static_cast<const Chest&>(entity));
}

void ChestManager::Read(ITileEntity& entity, uint8_t, ByteReader& payload) const {
  ReadContainer(payload, entity.TileName, static_cast<Chest&>(entity));
}

// --- Worlds on a server. An empty chest gives an empty list, or whoever was away would see it full.

std::optional<KitloCore::MinigameTileEntityData> ChestManager::GetMinigameData(DimensionType dimension,
                                                                               Vector3i place) {
  const Chest* chest = GetChest(dimension, place);
  if (!chest) return {};
  std::vector<KitloCore::MinigameItem> items;
  for (const ItemPtr& item : chest->Items()) items.push_back(Helper::ToMinigameItem(*item));
  std::optional<KitloCore::MinigameTileEntityData> data(std::in_place);
  data->Serialize(MINIGAME_DATA_VERSION, ItemId::Chest, items);
  return data;
}

void ChestManager::SetMinigameData(DimensionType dimension, Vector3i place,
                                   const KitloCore::MinigameTileEntityData& data) {
  auto* chest = static_cast<Chest*>(Repair(dimension, place, ""));
  if (!chest) return;
  const std::vector<KitloCore::MinigameItem> items = data.DeserializeChest(MINIGAME_DATA_VERSION);
  // Emptied first, so that slots which the data does not mention end up empty.
  chest->Clear(false);
  for (const KitloCore::MinigameItem& item : items)
    chest->AddByIndex(Helper::ToItem(item), item.StackCount(), item.BackpackId(), false);
}

}  // namespace Qel::Quarvo
