#include "network/sync/ContainerSettler.h"

#include <algorithm>
#include <cstdlib>

#include "items/Item.h"
#include "kitlo/ItemsHolder.h"
#include "mechanics/tiles/ITileEntity.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Box = KitloCore::ItemsHolder<Item>;

static int CountPieces(const std::vector<ItemPtr>& slots) {
  int count = 0;
  for (const ItemPtr& stack : slots) count += stack ? stack->StackCount() : 0;
  return count;
}

static ItemPtr Pieces(const Item& item, int count) {
  const ItemPtr pieces = item.Clone();
  pieces->SetStackCount(count);
  return pieces;
}

// Frames and stands do not say what was taken out of them.
static bool NamesNoItem(const TileOperation& operation) {
  return !operation.Item &&
         (operation.Kind == TileEntityType::ItemFrame || operation.Kind == TileEntityType::BrewingStand);
}
static int SlotOf(const TileOperation& operation) {
  return operation.Kind == TileEntityType::BrewingStand ? operation.EventType : 0;
}

ITileEntity* ContainerSettler::Find(Vector3i place) const {
  return _contents.GetTileEntity(_world.GetBlockDataPosition(DimensionType::Upper, place));
}

void ContainerSettler::Note(const TileOperation& operation) {
  if (_authors.Note(operation.WorldPos, HOST)) AddUnsure(operation.WorldPos);
  if (operation.Taken) NoteEmptied(operation.WorldPos, SlotOf(operation), operation.Taken, HOST);
}

ContainerSettler::Rest ContainerSettler::Repeat(const TileOperation& operation, int64_t guest) {
  const Vector3i place = operation.WorldPos;
  ITileEntity* holder = Find(place);
  const auto slots = [holder] { return holder ? holder->Slots() : std::vector<ItemPtr>(); };
  const std::vector<ItemPtr> before = slots();
  const int countBefore = CountPieces(before);
  const bool isSame = _contents.Repeat(operation);
  if (_authors.Note(place, guest) || !isSame) AddUnsure(place);

  const auto slot = size_t(SlotOf(operation));
  const ItemPtr held = slot < before.size() ? before[slot] : nullptr;
  if (NamesNoItem(operation)) return {.TooMuch = NoteEmptied(place, int(slot), held, guest)};
  if (operation.Kind == TileEntityType::ItemFrame)  // it shows the guest's item now
    return {.Falls = held && operation.Item && !held->IsSameItem(*operation.Item) ? held : nullptr};
  if (isSame) return {};
  return Settle(holder, operation, operation.Count - std::abs(CountPieces(slots()) - countBefore));
}

// The guest has moved so many pieces more than the slot allowed. In a box another slot may do.
ContainerSettler::Rest ContainerSettler::Settle(ITileEntity* holder, const TileOperation& operation, int count) {
  const int direction = operation.Direction();
  if (direction == 0 || count <= 0) return {};
  if (auto* box = dynamic_cast<Box*>(holder))
    count -= direction > 0 ? box->Add(operation.Item, count, false) : box->RemoveAny(operation.Item, count, false);
  if (count <= 0) return {};
  const ItemPtr rest = Pieces(*operation.Item, count);
  return direction > 0 ? Rest{.Falls = rest} : Rest{.TooMuch = rest};
}

// Somebody has emptied a frame or a slot of a stand; null: it was empty already. Gives what he has too much then: that
// which somebody else has just taken.
ItemPtr ContainerSettler::NoteEmptied(Vector3i place, int slot, const ItemPtr& item, int64_t by) {
  const double now = Engine::Time::Real();
  const auto isHere = [&](const Emptied& last) { return last.Place == place && last.Slot == slot; };
  std::erase_if(_emptied, [&](const Emptied& last) { return last.Until < now || (item && isHere(last)); });
  if (item) {
    _emptied.push_back({place, slot, item, by, now + Authors::LONG_MEMORY});
    return nullptr;
  }
  const auto first = std::ranges::find_if(_emptied, isHere);
  return first != _emptied.end() && first->By != by ? first->Held : nullptr;
}

void ContainerSettler::TakeBack(Vector3i place, const ItemPtr& item, int count) {
  auto* box = dynamic_cast<Box*>(Find(place));
  if (box && box->RemoveAny(item, count, false) > 0) AddUnsure(place);
}

// Counts as a change by the host, because changes that a guest makes before he gets the contents are lost on his
// device.
std::unordered_set<Vector3i> ContainerSettler::TakeUnsure() {
  for (const Vector3i place : _unsure) _authors.Note(place, HOST);
  return std::exchange(_unsure, {});
}

}  // namespace Qel::Quarvo
