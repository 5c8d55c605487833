/*
 * Counts the presses on each plate and tells the world when the signal power that results has
 * changed. Reports about entities and about items both end in `Move`, which compares the plate now
 * pressed with the one remembered and passes the difference to `Press`. The remembered plates and
 * the counts in `_plates` belong together: each press that was counted is later taken back once,
 * unless the plate itself goes. Plates must be registered before somebody on them is reported, as
 * unknown places are ignored.
 */
#include "mechanics/circuits/PressurePlateManager.h"

#include <algorithm>

#include "blocks/Is.h"
#include "entities/Entity.h"
#include "entities/drops/DropableItem.h"
#include "helpers/values/Conversions.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IDropManager.h"
#include "world/BlockHelper.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"
#include "world/VoxelPtr.h"

namespace Qel::Quarvo {

PressurePlateManager::PressurePlateManager(IServiceLocator& container) : _container(container) {
  using Self = PressurePlateManager;
  _subscriptions.Add<&Self::OnBlockChanged>(container.World()->BlockChanged, this);
  _subscriptions.Add<&Self::OnColumnLeaves>(container.World()->ChunkDisposed, this);
  // Without a drop manager, items do not report their movement here.
  if (container.DropManager())
    _subscriptions.Add<&Self::UpdateDroppableItem>(container.DropManager()->OnDropableItemPositionChanged, this);
}

// --- Plates

bool PressurePlateManager::IsPressurePlate(ItemId id) { return Is::PressurePlate(id); }

// The light plate gives one level for each press, the heavy one a level for each ten begun: 1 to
// 10 presses give 1, 11 give 2, and 141 or more give 15. Other plates know only 0 and 15.
uint8_t PressurePlateManager::GetActivationPower(ItemId plate, int presses) {
  constexpr int MOST = 15;
  if (plate == ItemId::Weighted_Pressure_Plate_Light) return uint8_t(std::min(presses, MOST));
  if (plate == ItemId::Weighted_Pressure_Plate_Heavy) return uint8_t(std::min((presses + 9) / 10, MOST));
  return presses > 0 ? MOST : 0;
}

void PressurePlateManager::RegisterPressurePlate(DimensionType dimension, Vector3i worldPos, ItemId itemId) {
  // A plate that is already known keeps its count, so a repeated report does not forget who stands
  // on it.
  _plates.try_emplace(WithDim(worldPos, dimension), Plate{itemId});
}

void PressurePlateManager::RemovePlate(const Place& place) {
  if (_plates.erase(place) == 0) return;
  // Forgotten with the plate: otherwise a body still there would seem to press already a new plate
  // in the same place, and `Move` would not count it.
  auto isThere = [&](const auto& press) { return press.second == place; };
  std::erase_if(_entities, isThere);
  std::erase_if(_items, isThere);
}

void PressurePlateManager::Press(const Place& place, bool isOn, bool isAlive) {
  const auto found = _plates.find(place);
  if (found == _plates.end()) return;
  auto& [kind, presses] = found->second;
  // Items do not count on stone, neither when they come nor when they go, so the number stays
  // right although `Move` remembers them.
  if (kind == ItemId::Stone_Pressure_Plate && !isAlive) return;
  const uint8_t before = GetActivationPower(kind, presses);
  presses = std::max(presses + (isOn ? 1 : -1), 0);
  // A second body on a wooden plate raises the count from 1 to 2 but leaves the power at 15, so
  // the world hears nothing.
  const uint8_t power = GetActivationPower(kind, presses);
  // Entities and items that leave with their column do not release the plate.
  if (power != before && IsStable(_container.World()->GetChunk(place.Dim, place.Pos)))
    _container.World()->PressPressurePlate(place.Dim, place.Pos, power);
}

// An entity or item leaves the plate that it has pressed, then steps on the other one.
void PressurePlateManager::Move(Presses& presses, const void* who, std::optional<Place> to, bool isAlive) {
  if (to && !_plates.contains(*to)) to.reset();
  const auto pressed = presses.find(who);
  // Nothing to do if no plate was pressed and none is now, or if it is still the same one. Without
  // this, each step on a plate would count again.
  if (pressed == presses.end() ? !to : to && *to == pressed->second) return;
  if (pressed != presses.end()) {
    // A copy, since erasing the entry destroys the place stored in it.
    const Place from = pressed->second;
    presses.erase(pressed);
    Press(from, false, isAlive);
  }
  if (!to) return;
  presses.emplace(who, *to);
  Press(*to, true, isAlive);
}

void PressurePlateManager::OnBlockChanged(const BlockChangedData& changes) {
  for (const BlockChangedDataItem& change : changes) {
    const ItemId was = change.OldData.ItemId(), is = change.NewData.ItemId();
    // A plate that only changes its data keeps its id and its presses. When one kind replaces
    // another, the old entry is removed first, and the new plate starts from zero.
    if (was == is) continue;
    if (IsPressurePlate(was)) RemovePlate(WithDim(change.WorldBlockPos, change.Dimension));
    if (IsPressurePlate(is)) RegisterPressurePlate(change.Dimension, change.WorldBlockPos, is);
  }
}

void PressurePlateManager::OnColumnLeaves(Chunk& chunk) {
  const Chunk2i corner = chunk.WorldPos();
  // Gathered first because `RemovePlate` erases from the map that is being walked.
  std::vector<Place> leaving;
  for (const auto& [place, plate] : _plates)
    if (BlockHelper::WorldToChunkPosition(place) == corner) leaving.push_back(place);
  std::ranges::for_each(leaving, [&](const Place& place) { RemovePlate(place); });
}

// --- Bodies

void PressurePlateManager::UpdateEntityMovement(const Entity& entity, const VoxelPtr& ground, const VoxelPtr& feet) {
  // Stays empty for a body in the air, which makes `Move` release the plate it left.
  std::optional<Place> point;
  auto isPlate = [](const VoxelPtr& cell) { return cell.HasValue() && IsPressurePlate(cell.BlockData().ItemId()); };
  const VoxelPtr under = feet.GetDown();
  // The cell of the feet comes first, then the ground; the cell below the feet counts only if
  // nothing solid is in the feet's own cell.
  if (entity.IsGrounded()) {
    if (isPlate(feet))
      point = WithDim(feet.WorldPos(), entity.Dimension());
    else if (isPlate(ground))
      point = WithDim(ground.WorldPos(), entity.Dimension());
    else if (!feet.IsCollider() && isPlate(under))
      point = WithDim(under.WorldPos(), entity.Dimension());
  }
  Move(_entities, &entity, point, true);
}

// Needed when an entity goes: its address is the key, so the press would stay counted and could
// pass to a later entity at the same address.
void PressurePlateManager::Unregister(const Entity& entity) { Move(_entities, &entity, {}, true); }

// --- Things that lie about

void PressurePlateManager::UpdateDroppableItem(DropableItem& item, bool removed, bool movementFinished) {
  // While an item is still moving, the plate it pressed before stays pressed.
  if (!movementFinished) return;
  std::optional<Place> point;
  const Vector3i cell = ToV3i(item.ItemPosition);
  // The item's own cell is preferred, then the one below, then the one above: for height 64 that
  // is 64, 63, 65. A removed item finds none and so releases its plate.
  for (const int height : {0, -1, 1}) {
    const Place place = WithDim(cell + Vector3i(0, height, 0), item.Dimension);
    if (!removed && !point && _plates.contains(place)) point = place;
  }
  Move(_items, &item, point, false);
}

void PressurePlateManager::FindItems(const Chunk& chunk) {
  if (!HasPlates()) return;
  // Items at rest send no movement of their own, so they are reported here as if they had just
  // come to a stop.
  for (DropableItem* item : chunk.ChunkItems)
    if (item->OnGround) UpdateDroppableItem(*item, false, true);
}

}  // namespace Qel::Quarvo
