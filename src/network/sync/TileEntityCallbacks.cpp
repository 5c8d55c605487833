#include "network/sync/TileEntityCallbacks.h"

#include <algorithm>
#include <cstdlib>

#include "engine/base/FlagScope.h"
#include "engine/frame/Time.h"
#include "entities/drops/DropableItem.h"
#include "entities/drops/ItemHelper.h"
#include "helpers/game/PlayerCodes.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/VectorExtension.h"
#include "items/ItemSet.h"
#include "network/session/GlobalCallbacks.h"
#include "network/session/Peer2PeerManager.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IPlayerController.h"
#include "world/Chunk.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"
#include "world/records/DataMapper.h"
#include "world/tiles/BaseTileEntityManager.h"

namespace Qel::Quarvo {

namespace {

// In the messages an update of a chest means that the receiver gives pieces back. A fall from the host means that they
// lie at the guest's now, and one from him that they no longer do: they are in his backpack, or have gone. If its count
// is negative, he has thrown so many away, and they lie there.
constexpr auto GIVE_BACK = BackpackEventType::Update;

// None: the event makes no sense.
std::optional<TileOperation> ReadOperation(const UpdateTileEntityEvent& evnt) {
  const auto kind = TileEntityType(evnt.TileEntityType);
  const ItemId id = evnt.Item.ItemId;
  const bool hasKind = id != ItemId::Void && id != ItemId::Air && id != ItemId::Furniture;
  if (hasKind && !ItemSet::HasItem(id, evnt.Item.DecorId, evnt.Item.PotionLvl)) return {};
  const ItemPtr item = DataMapper::Convert(evnt.Item);
  const bool countsPieces = kind != TileEntityType::Cauldron;  // a cauldron counts portions of water
  if (item && (item->StackCount() < 1 || item->StackCount() > item->MaxStackCount() ||
               (countsPieces && evnt.Count > item->MaxStackCount())))
    return {};
  return TileOperation{.Dimension = DimensionType::Upper,
                       .WorldPos = evnt.WorldPos,
                       .Kind = kind,
                       .EventType = evnt.EventType,
                       .Item = item,
                       .Count = evnt.Count,
                       .Slot = item ? evnt.Item.BackpackId : -1,
                       .Text = evnt.ItemName};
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
    lying->Pickup(part, {});
  }
  return removed;
}

}  // namespace

TileEntityCallbacks::TileEntityCallbacks(Peer2PeerManager& manager) : _manager(manager) {
  manager.Network().RegisterEventListener<UpdateTileEntityEvent>(this);
}

void TileEntityCallbacks::Begin() {
  const IServiceLocator& container = _manager.Container();
  _subscriptions.Add<&TileEntityCallbacks::OnOperationDone>(container.TileEntityManager()->OperationDone, this);
  _subscriptions.Add<&TileEntityCallbacks::OnTick>(container.VantorEvents()->OnTick, this);
  if (!_manager.IsHost()) {
    _subscriptions.Add<&TileEntityCallbacks::OnThrown>(container.DropManager()->Dropped, this);
    _subscriptions.Add<&TileEntityCallbacks::OnPickedUp>(container.DropManager()->PickedUp, this);
    _subscriptions.Add<&TileEntityCallbacks::OnItemRemoved>(container.DropManager()->ItemRemoved, this);
    return;
  }
  _settler.emplace(*container.World(), *container.TileEntityManager());
  _subscriptions.Add<&TileEntityCallbacks::OnBlocks>(container.World()->WorldChangeSent, this);
  _subscriptions.Add<&TileEntityCallbacks::OnDropped>(_manager.Network().OperationDropped, this);
  _subscriptions.Add<&TileEntityCallbacks::TakeOver>(_manager.Network().PlayerLeft, this);
}

// A furnace has gone out. The host sends its contents again, because each device smelts by itself, and a slow
// connection may have lost the last piece.
void TileEntityCallbacks::OnBlocks(const BlockChangedData& changes) {
  for (const BlockChangedDataItem& change : changes)
    if (change.OldData.ItemId() == ItemId::Burning_Furnace && change.NewData.ItemId() == ItemId::Furnace &&
        change.Dimension == DimensionType::Upper)
      _settler->AddUnsure(change.WorldBlockPos);
}

void TileEntityCallbacks::OnOperationDone(const TileOperation& operation) {
  if (operation.Dimension != DimensionType::Upper) return;
  if (_settler) {
    _settler->Note(operation);
    _manager.Rpc()->TileEventController.NoteChange(operation.WorldPos, 0);
  } else {
    _manager.Rpc()->TileEventController.NoteOwnChange(operation.WorldPos);
  }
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
  const bool isFall =
      evnt.TileEntityType == int32_t(TileEntityType::Chest) && evnt.EventType == int32_t(BackpackEventType::Fall);
  // Each fall is compared with all lying stacks, and enchantments take the longest.
  const size_t cost = 1 + (isFall && evnt.Item.Enchantments ? evnt.Item.Enchantments->size() : 0);
  if (_manager.IsHost() && !(isFall ? _falls : _moves).Spend(evnt.RaisedBy, cost)) return;
  if (isFall) return OnFall(evnt);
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
  const std::optional<TileOperation> operation = ReadOperation(evnt);
  if (!operation) return;
  if (operation->Kind == TileEntityType::Chest && operation->EventType == int32_t(GIVE_BACK))
    return GiveBack(*operation, evnt.RaisedBy);
  if (_settler) return RepeatAsHost(*operation, evnt.RaisedBy);
  if (!_manager.Container().TileEntityManager()->Repeat(*operation)) AskHost(operation->WorldPos);
}

void TileEntityCallbacks::RepeatAsHost(const TileOperation& operation, int64_t guest) {
  const Vector3i place = operation.WorldPos;
  const IServiceLocator& container = _manager.Container();
  const ItemId block = container.World()->GetBlock(DimensionType::Upper, place).ItemId();
  BaseTileEntityManager* kind = container.TileEntityManager()->GetTileEntityManager(block);
  if (kind && !kind->GetEntity(DimensionType::Upper, place))
    return _manager.Helper().SendTileEntityRequest(place, block, guest);
  const ContainerSettler::Rest rest = _settler->Repeat(operation, guest);
  _manager.Rpc()->TileEventController.NoteChange(place, guest);
  if (rest.Falls) DropBeside(place, rest.Falls);
  if (rest.TooMuch) SendPieces(GIVE_BACK, place, *rest.TooMuch, rest.TooMuch->StackCount(), guest);
}

void TileEntityCallbacks::SendPieces(BackpackEventType what, Vector3i place, const Item& item, int count,
                                     int64_t receiver) {
  // The link would say it in the next visit, when what lay at the guest's has long fallen at the host's.
  if (_manager.Network().ConnectionId() == 0) return;
  const ItemPtr pieces = item.Item::Clone();
  pieces->SetStackCount(std::abs(count));
  auto evnt = UpdateTileEntityEvent::Create(receiver);
  evnt.WorldPos = {place.x, std::clamp(place.y, 0, Chunk::SIZE_Y - 1), place.z};  // he may fly above the world
  evnt.TileEntityType = int32_t(TileEntityType::Chest);
  evnt.EventType = int32_t(what);
  evnt.Item = DataMapper::Convert(pieces);
  evnt.Count = count;
  evnt.Send(_manager.Network());
}

// A guest gives back what he took too late. What he has put in again meanwhile the host takes out.
void TileEntityCallbacks::GiveBack(const TileOperation& surplus, int64_t sender) {
  const ItemPtr& item = surplus.Item;
  if (!item) return;
  if (_settler) return _settler->TakeBack(surplus.WorldPos, item, surplus.Count);
  IPlayerController* player = _manager.LocalPlayer();
  if (sender != _manager.Network().HostId() || !player || !player->Backpack()) return;
  int left = surplus.Count;
  if (const IDropManager* drops = _manager.Container().DropManager())
    left -= RemoveLying(*drops, surplus.WorldPos, *item, left);  // an item frame drops its old item first
  left -= player->Backpack()->RemoveAny(item, left, true);
  if (left > 0) SendPieces(GIVE_BACK, surplus.WorldPos, *item, left, sender);
}

void TileEntityCallbacks::DropBeside(Vector3i block, const ItemPtr& item) {
  const IServiceLocator& container = _manager.Container();
  const Vector3i place = Helper::GetDropPosition(*container.World(), DimensionType::Upper, block);
  if (IDropManager* drops = container.DropManager()) drops->DropItem(DimensionType::Upper, place, item);
}

// --- Things that lie at a guest's

void TileEntityCallbacks::NoteLying(int64_t guest, Vector3i place, ItemPtr item) {
  constexpr double LONGEST = 2 * DropableItem::MAX_AGE / 20;  // s; a guest tells before that if it has vanished
  constexpr float NEAR = 32;                                  // blocks; a stream carries things together
  const double until = Engine::Time::Real() + LONGEST;
  for (Lying& lying : _lying)  // stacks that join are as young as the last one
    if (lying.Guest == guest && lying.Item->ItemId == item->ItemId && Vector3i::Distance(lying.Place, place) <= NEAR)
      lying.Until = until;
  _lying.push_back({guest, place, std::move(item), until});
}

void TileEntityCallbacks::Spill(Vector3i block, const std::vector<ItemPtr>& contents, int64_t guest) {
  const bool isHere = _manager.GetPlayer(DecodePlayerId(guest));
  for (const ItemPtr& item : contents) {
    if (!item) continue;
    NoteLying(guest, block, item->Clone());
    if (isHere) SendPieces(BackpackEventType::Fall, block, *item, item->StackCount(), guest);
  }
  if (!isHere) TakeOver(guest);
}

void TileEntityCallbacks::TakeOver(int64_t guest) {
  LetFall([guest](const Lying& lying) { return !guest || lying.Guest == guest; });
}

void TileEntityCallbacks::LetFall(const std::function<bool(const Lying&)>& isDue) {
  const IServiceLocator& container = _manager.Container();
  IDropManager* drops = container.DropManager();
  // What falls where the host has no land waits until he comes there. Strangers would leave more with each visit.
  const auto mayWait = [drops] {
    return size_t(std::ranges::count(drops->Items(), nullptr, &DropableItem::ItemGO)) < MOST_LYING;
  };
  std::erase_if(_lying, [&](const Lying& lying) {
    const bool falls = isDue(lying);
    if (falls && drops && (container.World()->GetChunk(DimensionType::Upper, lying.Place) || mayWait()))
      drops->DropItem(DimensionType::Upper, lying.Place, lying.Item);
    return falls;
  });
}

void TileEntityCallbacks::OnFall(const UpdateTileEntityEvent& evnt) {
  const std::optional<TileOperation> fall = ReadOperation(evnt);
  if (!fall || !fall->Item) return;
  if (!_manager.IsHost()) {
    const IServiceLocator& container = _manager.Container();
    const bool isSound = evnt.RaisedBy == _manager.Network().HostId() && container.DropManager() &&
                         container.World()->GetChunk(DimensionType::Upper, fall->WorldPos);
    const Engine::FlagScope isFromHost(_isFromHost);
    if (isSound) container.DropManager()->DropItem(DimensionType::Upper, fall->WorldPos, fall->Item);
    return;
  }
  int count = fall->Count;
  if (count < 0) {
    const bool isLand = _manager.Container().World()->GetChunk(DimensionType::Upper, fall->WorldPos);
    if (isLand && _lying.size() < MOST_LYING) NoteLying(evnt.RaisedBy, fall->WorldPos, fall->Item);
    return;
  }
  for (Lying& lying : _lying) {
    if (lying.Guest != evnt.RaisedBy || !lying.Item->IsSameItem(*fall->Item)) continue;
    const int part = std::clamp(count, 0, lying.Item->StackCount());
    lying.Item->SetStackCount(lying.Item->StackCount() - part);
    count -= part;
  }
  std::erase_if(_lying, [](const Lying& lying) { return lying.Item->StackCount() == 0; });
}

void TileEntityCallbacks::OnThrown(const DropableItem& item) {
  if (!_isFromHost) OnPickedUp(item, -item.StackCount());
}

void TileEntityCallbacks::OnPickedUp(const DropableItem& item, int count) {
  if (item.CanBeAddedToInventory)
    SendPieces(BackpackEventType::Fall, RoundToV3i(item.ItemPosition), item, count, _manager.Network().HostId());
}

void TileEntityCallbacks::OnItemRemoved(DropableItem& item) {
  if (item.StackCount() > 0) OnPickedUp(item, item.StackCount());
}

void TileEntityCallbacks::LeaveThings() {
  constexpr float FARTHEST = 32;  // blocks in which the host has loaded the land
  const IDropManager* drops = _manager.Container().DropManager();
  const IPlayerController* player = _manager.LocalPlayer();
  if (!drops || !player) return;
  for (const auto& item : std::vector(drops->Items())) {
    const bool isNear = Engine::Distance(item->ItemPosition, player->TrPosition()) <= FARTHEST;
    if (!isNear || !item->CanBeAddedToInventory) continue;  // nobody may keep the arrows of a creative world
    SendPieces(BackpackEventType::Add, RoundToV3i(item->ItemPosition), *item, item->StackCount(),
               _manager.Network().HostId());
    item->Dispose();
  }
}

void TileEntityCallbacks::OnTick(int64_t tick) {
  constexpr int PAUSE = 10;  // ticks between copies of containers, so that few cross with changes
  if (tick % PAUSE != 0) return;
  if (!_settler) return _manager.Rpc()->TileEventController.AskAgain();
  LetFall([now = Engine::Time::Real()](const Lying& lying) { return lying.Until < now; });
  for (const Vector3i place : _settler->TakeUnsure()) _manager.Helper().SendTileEntity(place, 0);
}

}  // namespace Qel::Quarvo
