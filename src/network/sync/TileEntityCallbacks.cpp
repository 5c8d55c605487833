#include "network/sync/TileEntityCallbacks.h"

#include <algorithm>
#include <cstdlib>

#include "engine/frame/Time.h"
#include "entities/drops/DropableItem.h"
#include "entities/drops/ItemHelper.h"
#include "helpers/values/Conversions.h"
#include "items/ItemSet.h"
#include "mechanics/fixtures/ItemFrame.h"
#include "mechanics/stations/BrewingStand.h"
#include "mechanics/stations/Furnace.h"
#include "network/session/GlobalCallbacks.h"
#include "network/session/Peer2PeerManager.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IPlayerController.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"
#include "world/records/DataMapper.h"
#include "world/tiles/BaseTileEntityManager.h"

namespace Qel::Quarvo {

namespace {

using Box = KitloCore::ItemsHolder<Item>;

Box* BoxAt(const IServiceLocator& container, Vector3i place) {  // null: there is none
  const BlockDataPosition cell = container.World()->GetBlockDataPosition(DimensionType::Upper, place);
  return dynamic_cast<Box*>(container.TileEntityManager()->GetTileEntity(cell));
}

// How many pieces lie in a box, a furnace or a brewing stand. Null: none.
int CountPieces(const ITileEntity* holder) {
  if (const auto* box = dynamic_cast<const Box*>(holder)) return box->GetItemsCount([](const Item&) { return true; });
  std::vector<ItemPtr> stacks;
  if (const auto* furnace = dynamic_cast<const Furnace*>(holder))
    stacks = {furnace->Ingredient(), furnace->Fuel(), furnace->FuelContainer(), furnace->Product()};
  if (const auto* stand = dynamic_cast<const BrewingStand*>(holder))
    stacks = {stand->GetBottle(BrewingStand::Left), stand->GetBottle(BrewingStand::Middle),
              stand->GetBottle(BrewingStand::Right), stand->Ingredient()};
  int count = 0;
  for (const ItemPtr& stack : stacks) count += stack ? stack->StackCount() : 0;
  return count;
}

int SlotOf(const TileOperation& operation) {  // of a brewing stand
  return operation.Kind == TileEntityType::BrewingStand ? operation.EventType : 0;
}

// What a frame shows, or lies in that slot of a brewing stand.
ItemPtr HeldBy(const ITileEntity* holder, int slot) {
  if (const auto* frame = dynamic_cast<const ItemFrame*>(holder)) return frame->Item();
  const auto* stand = dynamic_cast<const BrewingStand*>(holder);
  if (!stand || slot < 0 || slot > int(BrewingStandEventType::Ingredient)) return nullptr;
  return slot == int(BrewingStandEventType::Ingredient) ? stand->Ingredient()
                                                        : stand->GetBottle(BrewingStand::Bottle(slot));
}

// Takes away equal pieces that lie near a block. Gives how many.
int RemoveLying(const IDropManager& drops, Vector3i block, const Item& item, int count) {
  constexpr float FARTHEST = 4;
  int removed = 0;
  for (const auto& lying : std::vector(drops.Items())) {
    const int part = std::min(lying->StackCount(), count - removed);
    const bool isNear = glm::distance(lying->ItemPosition, ToV3(block)) <= FARTHEST;
    if (part < 1 || !isNear || !lying->CanBeAddedToInventory || !lying->IsSameItem(item)) continue;
    removed += part;
    lying->SetStackCount(lying->StackCount() - part);
    if (lying->StackCount() == 0) lying->Dispose();
  }
  return removed;
}

// 1: the operation puts an item in, -1: it takes one out, 0: it does neither, or does not say which item it was.
int DirectionOf(const TileOperation& operation) {
  if (!operation.Item) return 0;
  if (operation.Kind == TileEntityType::BrewingStand) return 1;
  if (operation.Kind == TileEntityType::Chest) {
    const auto event = BackpackEventType(operation.EventType);
    return event == BackpackEventType::Add ? 1 : event == BackpackEventType::Remove ? -1 : 0;
  }
  if (operation.Kind != TileEntityType::Furnace) return 0;
  const auto event = FurnaceEventType(operation.EventType);
  if (event == FurnaceEventType::AddIngredient || event == FurnaceEventType::AddFuel) return 1;
  return event == FurnaceEventType::AddProduct ? 0 : -1;
}

}  // namespace

TileEntityCallbacks::TileEntityCallbacks(Peer2PeerManager& manager) : _manager(manager) {
  manager.Network().RegisterEventListener<UpdateTileEntityEvent>(this);
}

void TileEntityCallbacks::Begin() {
  const IServiceLocator& container = _manager.Container();
  _subscriptions.Add<&TileEntityCallbacks::OnOperationDone>(container.TileEntityManager()->OperationDone, this);
  _subscriptions.Add<&TileEntityCallbacks::OnTick>(container.VantorEvents()->OnTick, this);
  if (!_manager.IsHost()) return;
  _subscriptions.Add<&TileEntityCallbacks::OnBlocks>(container.World()->WorldChangeSent, this);
  _subscriptions.Add<&TileEntityCallbacks::OnDropped>(_manager.Network().OperationDropped, this);
}

// A furnace has gone out. The host sends its contents again, because each device smelts by itself, and a slow
// connection may have lost the last piece.
void TileEntityCallbacks::OnBlocks(const BlockChangedData& changes) {
  for (const BlockChangedDataItem& change : changes)
    if (change.OldData.ItemId() == ItemId::Burning_Furnace && change.NewData.ItemId() == ItemId::Furnace &&
        change.Dimension == DimensionType::Upper)
      _unsure.insert(change.WorldBlockPos);
}

void TileEntityCallbacks::OnOperationDone(const TileOperation& operation) {
  if (operation.Dimension != DimensionType::Upper) return;
  if (_manager.IsHost() && _authors.HasCrossed(operation.WorldPos, _manager.Network().ConnectionId()))
    _unsure.insert(operation.WorldPos);
  if (_manager.IsHost() && operation.Taken)
    NoteTaken(operation.WorldPos, SlotOf(operation), operation.Taken, _manager.Network().ConnectionId());
  auto evnt = UpdateTileEntityEvent::Create(GlobalTargets::Others);
  evnt.WorldPos = operation.WorldPos;
  evnt.TileEntityType = int32_t(operation.Kind);
  evnt.EventType = operation.EventType;
  evnt.Item = DataMapper::Convert(operation.Item);
  if (operation.Item) evnt.Item.BackpackId = operation.Slot;
  evnt.Count = operation.Count;
  evnt.ItemName = operation.Text;
  evnt.Send(_manager.Network());
}

void TileEntityCallbacks::OnEvent(UpdateTileEntityEvent& evnt) {
  const IServiceLocator& container = _manager.Container();
  const bool isInWorld = (evnt.WorldPos.y & ~127) == 0;
  if (!container.GameInjected() || !isInWorld || evnt.ItemName.size() > LONGEST_TEXT) return;
  if (_manager.IsHost() && !_budgets.Spend(evnt.RaisedBy, 1)) return;
  const Chunk2i column(evnt.WorldPos.x & ~15, evnt.WorldPos.z & ~15, DimensionType::Upper);
  // The host may have packed a column that is on its way to a guest before or after this change. Repeating it could
  // double a stack, so the guest asks for the contents then.
  const bool isUnsure = _manager.IsGuest() && !container.World()->GetChunk(column);
  const bool isComing = _manager.Rpc()->Chunk.WhenLoaded(
      column, [this, evnt, isUnsure] { isUnsure ? AskHost(evnt.WorldPos) : Repeat(evnt); });
  // The host keeps the whole contents for a column that he does not load.
  if (!isComing && _manager.IsHost())
    _manager.Helper().SendTileEntityRequest(evnt.WorldPos, ItemId::Air, evnt.RaisedBy);
}

void TileEntityCallbacks::AskHost(Vector3i place) {
  const ItemId block = _manager.Container().World()->GetBlock(DimensionType::Upper, place).ItemId();
  _manager.Helper().SendTileEntityRequest(place, block, _manager.Network().HostId());
}

void TileEntityCallbacks::Repeat(const UpdateTileEntityEvent& evnt) {
  const ItemId id = evnt.Item.ItemId;
  const bool isAnswered =
      id == ItemId::Void || id == ItemId::Air || id == ItemId::Furniture;  // such items need no check
  if (!isAnswered && !ItemSet::HasItem(id, evnt.Item.DecorId, evnt.Item.PotionLvl)) return;
  const ItemPtr item = DataMapper::Convert(evnt.Item);
  const bool isOfStack = TileEntityType(evnt.TileEntityType) != TileEntityType::Cauldron;  // else the count of portions
  const bool isSound = !item || (item->StackCount() >= 1 && item->StackCount() <= item->MaxStackCount() &&
                                 (!isOfStack || evnt.Count <= item->MaxStackCount()));
  if (!isSound) return;
  const bool isUpdate = evnt.EventType == int32_t(BackpackEventType::Update);
  if (isUpdate && TileEntityType(evnt.TileEntityType) == TileEntityType::Chest) return GiveBack(evnt, item);
  ITileEntityManager& hub = *_manager.Container().TileEntityManager();
  const BlockDataPosition cell =
      _manager.Container().World()->GetBlockDataPosition(DimensionType::Upper, evnt.WorldPos);
  const ItemId block = cell.BlockData().ItemId();
  if (_manager.IsHost()) {
    BaseTileEntityManager* held = hub.GetTileEntityManager(block);
    if (held && !held->GetEntity(DimensionType::Upper, evnt.WorldPos))
      return _manager.Helper().SendTileEntityRequest(evnt.WorldPos, block, evnt.RaisedBy);
  }
  const TileOperation operation{.Dimension = DimensionType::Upper,
                                .WorldPos = evnt.WorldPos,
                                .Kind = TileEntityType(evnt.TileEntityType),
                                .EventType = evnt.EventType,
                                .Item = item,
                                .Count = evnt.Count,
                                .Slot = item ? evnt.Item.BackpackId : -1,
                                .Text = evnt.ItemName};
  const ITileEntity* holder = hub.GetTileEntity(cell);
  const int before = CountPieces(holder);
  const bool isFrame = operation.Kind == TileEntityType::ItemFrame;
  const ItemPtr held = HeldBy(holder, SlotOf(operation));
  const bool isSame = hub.Repeat(operation);
  if (_manager.IsHost() && isFrame && held && item && !held->IsSameItem(*item)) DropBeside(evnt.WorldPos, held);
  if (_manager.IsHost() && !item && (isFrame || operation.Kind == TileEntityType::BrewingStand))
    NoteTaken(evnt.WorldPos, SlotOf(operation), held, evnt.RaisedBy);
  if (_manager.IsHost() && !isSame)
    Settle(operation, evnt.Count - std::abs(CountPieces(holder) - before), evnt.RaisedBy);
  if (_manager.IsHost() && (_authors.HasCrossed(evnt.WorldPos, evnt.RaisedBy) || !isSame))
    _unsure.insert(evnt.WorldPos);
  if (_manager.IsGuest() && !isSame) AskHost(evnt.WorldPos);
}

// The event does not name what was taken, so the host remembers it for whoever comes too late.
void TileEntityCallbacks::NoteTaken(Vector3i place, int slot, const ItemPtr& item, int64_t by) {
  constexpr double MEMORY = 2;  // s
  const double now = Engine::Time::Real();
  const auto isHere = [&](const Taken& last) { return last.Place == place && last.Slot == slot; };
  std::erase_if(_taken, [&](const Taken& last) { return last.Until < now || (item && isHere(last)); });
  if (item) return _taken.push_back({place, slot, item, by, now + MEMORY});
  const auto first = std::ranges::find_if(_taken, isHere);
  if (first != _taken.end() && first->By != by) SendSurplus(place, *first->Item, first->Item->StackCount(), by);
}

void TileEntityCallbacks::Settle(const TileOperation& operation, int count, int64_t guest) {
  const int direction = DirectionOf(operation);
  if (direction == 0 || count <= 0) return;
  const IServiceLocator& container = _manager.Container();
  Box* box = BoxAt(container, operation.WorldPos);
  if (box)
    count -= direction > 0 ? box->Add(operation.Item, count, false) : box->RemoveAny(operation.Item, count, false);
  if (count <= 0) return;
  const ItemPtr rest = operation.Item->Clone();
  rest->SetStackCount(count);
  if (direction > 0) return DropBeside(operation.WorldPos, rest);
  SendSurplus(operation.WorldPos, *rest, count, guest);
}

// Tells somebody that there are so many pieces too many. An update of a chest means nothing else.
void TileEntityCallbacks::SendSurplus(Vector3i place, const Item& item, int count, int64_t receiver) {
  const ItemPtr pieces = item.Clone();
  pieces->SetStackCount(count);
  auto evnt = UpdateTileEntityEvent::Create(receiver);
  evnt.WorldPos = place;
  evnt.TileEntityType = int32_t(TileEntityType::Chest);
  evnt.EventType = int32_t(BackpackEventType::Update);
  evnt.Item = DataMapper::Convert(pieces);
  evnt.Count = count;
  evnt.Send(_manager.Network());
}

// A guest gives back what he took too late. What he has put in again meanwhile the host takes out.
void TileEntityCallbacks::GiveBack(const UpdateTileEntityEvent& surplus, const ItemPtr& item) {
  if (!item) return;
  if (_manager.IsHost()) {
    Box* box = BoxAt(_manager.Container(), surplus.WorldPos);
    if (box && box->RemoveAny(item, surplus.Count, false) > 0) _unsure.insert(surplus.WorldPos);
    return;
  }
  IPlayerController* player = _manager.LocalPlayer();
  if (surplus.RaisedBy != _manager.Network().HostId() || !player || !player->Backpack()) return;
  int left = surplus.Count;
  if (const IDropManager* drops = _manager.Container().DropManager())
    left -= RemoveLying(*drops, surplus.WorldPos, *item, left);  // what was in a frame falls down first
  left -= player->Backpack()->RemoveAny(item, left, true);
  if (left > 0) SendSurplus(surplus.WorldPos, *item, left, surplus.RaisedBy);
}

void TileEntityCallbacks::DropBeside(Vector3i block, const ItemPtr& item) {
  const IServiceLocator& container = _manager.Container();
  const Vector3i place = Helper::GetDropPosition(*container.World(), DimensionType::Upper, block);
  if (IDropManager* drops = container.DropManager()) drops->DropItem(DimensionType::Upper, place, item);
}

// Sends the contents whose copies may differ to all guests. Counts as a change by the host, because changes that a
// guest makes before he gets the copy are lost on his device.
void TileEntityCallbacks::SendUnsure() {
  for (const Vector3i place : std::exchange(_unsure, {})) {
    _manager.Helper().SendTileEntity(place, 0);
    _authors.HasCrossed(place, _manager.Network().ConnectionId());
  }
}

void TileEntityCallbacks::OnTick(int64_t tick) {
  constexpr int PAUSE = 10;  // ticks, so that few changes cross with a copy
  if (tick % PAUSE == 0) SendUnsure();
}

}  // namespace Qel::Quarvo
