/*
 * Moves one item from a random occupied slot into the container in front, or throws it into the
 * world. Eject stores the choice in _ejectedItem and EjectItem consumes it, so a derived class can
 * step in between. Additions and removals are reported through RaiseAdded and RaiseRemoved, which
 * tell other devices if asked to and then refresh the comparator level.
 */
#include "mechanics/containers/Dropper.h"

#include "core/RandomManager.h"
#include "helpers/values/Conversions.h"
#include "items/DropType.h"
#include "mechanics/containers/Chest.h"
#include "mechanics/containers/ContainerRecords.h"
#include "mechanics/tiles/ItemSignalCalculator.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IDropManager.h"
#include "world/BlockHelper.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

Dropper::Dropper(IServiceLocator& container, DimensionType dimension, Vector3i worldPos,
                 KitloCore::Direction faceDirection, std::string blockName, int capacity)
    : ItemsHolder(capacity),
      ITileEntity(dimension, worldPos, std::move(blockName)),
      _container(container),
      _faceDirection(faceDirection) {}

Vector3i Dropper::FacePoint() const { return WorldPos() + BlockHelper::GetVectorFromDirection(_faceDirection); }

void Dropper::RaiseAdded(const ItemPtr& item, int count, bool sendToNetwork) {
  ItemsHolder::RaiseAdded(item, count, sendToNetwork);
  if (sendToNetwork) SendUpdateChest(*this, _container, item, count, BackpackEventType::Add);
  // Not tied to sendToNetwork: a change repeated from another device alters the level here too.
  Changed();
}

void Dropper::RaiseRemoved(const ItemPtr& item, int count, bool sendToNetwork) {
  ItemsHolder::RaiseRemoved(item, count, sendToNetwork);
  if (sendToNetwork) SendUpdateChest(*this, _container, item, count, BackpackEventType::Remove);
  Changed();
}

void Dropper::Changed() {
  // Set before the event, so that listeners who ask for Level get the new value.
  _level = ItemSignalCalculator::CalculateItemsHolderSignal(*this);
  StateChanged.Raise(*this);
}

ItemPtr Dropper::ChooseItem() const {  // random: all occupied slots are equally likely
  if (OccupiedSlots() == 0) return nullptr;
  auto chosen = Items().begin();
  // With three occupied slots the draw is 0, 1 or 2, and that many stacks are skipped. The upper
  // bound must stay exclusive, or the iterator would run past the last one.
  for (int skipped = Core::RandomManager::Next(0, OccupiedSlots()); skipped > 0; --skipped) ++chosen;
  return *chosen;
}

void Dropper::Eject() {
  _ejectedItem = ChooseItem();
  EjectItem();
}

bool Dropper::EjectItem() {
  // Cleared at once, so that a choice is used for one attempt and never again.
  const ItemPtr item = std::exchange(_ejectedItem, nullptr);
  if (!item) return false;
  // A full container counts as none: the item is then thrown out.
  if (AddToContainer(FacePoint(), item, 1, true) == 0) {
    IDropManager* drops = _container.DropManager();
    if (!drops) return false;
    const ItemPtr one = item->Clone();
    one->SetStackCount(1);
    drops->Drop(Dimension(), ToV3(WorldPos()), one, DropType::Throw, {}, false, ToV3(FacePoint() - WorldPos()));
  }
  // Removed last, when the item has found a place. The early return above leaves it in its slot.
  RemoveByIndex(item->BackpackId(), 1, true);
  return true;
}

int Dropper::AddToContainer(Vector3i worldPos, const ItemPtr& item, int count, bool sendToNetwork) {
  const BlockDataPosition cell = _container.World()->GetBlockDataPosition(Dimension(), worldPos);
  ITileEntity* entity = _container.TileEntityManager()->GetTileEntity(cell);
  auto* holder = dynamic_cast<ItemsHolder<Item>*>(entity);
  const int added = holder ? holder->Add(item, count, sendToNetwork) : 0;
  auto* chest = dynamic_cast<Chest*>(entity);
  Chest* other = chest && added < count ? chest->OtherHalf() : nullptr;
  // The other half gets what the first had no room for: of 5 items with room for 3, it is offered
  // 2.
  return added + (other ? other->Add(item, count - added, sendToNetwork) : 0);
}

std::vector<ItemPtr> Dropper::Slots() const { return SlotsOf(*this); }
std::vector<ItemPtr> Dropper::TakeContents() { return TakeAll(*this); }
// UpdateChest passes false for sendToNetwork, so a repeated change is not announced again.
bool Dropper::Repeat(const TileOperation& operation) { return UpdateChest(*this, operation); }

TileEntityPtr DropperManager::Make(DimensionType dimension, Vector3i worldPos, BlockData block,
                                   const std::string& name) {
  return std::make_shared<Dropper>(_container, dimension, worldPos, block.FaceDirection(), name);
}

// The facing is not saved here; Make takes it from the block.
void DropperManager::Write(const ITileEntity& entity, ByteWriter& payload) const {
  WriteContainer(payload, entity.TileName, static_cast<const Dropper&>(entity));
}

void DropperManager::Read(ITileEntity& entity, uint8_t, ByteReader& payload) const {
  ReadContainer(payload, entity.TileName, static_cast<Dropper&>(entity));
}

}  // namespace Qel::Quarvo
