/*
 * Puts item stacks into the loaded world, keeps the list of them and passes ticks, frames, block
 * changes and player steps on to them. A request goes through Route or Drop: when a server decides
 * about drops it becomes an ItemDropped event, otherwise a DropableItem is built, registered with
 * AddItem and set moving. _items owns the stacks and _cells finds them by place, so the two must
 * change together. A stack that is taken out moves to _gone, which the next OnUpdate empties, so a
 * stack may be removed while one of its own functions still runs. Save and Load turn the stacks of
 * a column into records and back.
 */
#include "entities/drops/DropManagerClient.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "blocks/Block.h"
#include "blocks/Loot.h"
#include "core/DebugQel.h"
#include "core/RandomManager.h"
#include "entities/drops/DropableItem.h"
#include "entities/drops/ItemHelper.h"
#include "entities/effects/IEffectManager.h"
#include "entities/projectiles/BaseProjectile.h"
#include "helpers/game/LocalPlayer.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/VectorExtension.h"
#include "input/body/PlayerMob.h"
#include "kitlo/Utils.h"
#include "persistence/columns/ColumnRecords.h"
#include "shell/EventManager.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/pools/IPoolManager.h"
#include "shell/ports/IClientPlayerController.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"
#include "world/IWorld.h"
#include "world/records/DataMapper.h"

namespace Qel::Quarvo {

using Engine::Vec3;
using Self = DropManagerClient;

namespace {

// A player's held item and effects, which make him find more.
struct PlayerLooter {
  // Without a player Get() gives null; with a player who has no effects, only the held item
  // counts. _held shares ownership of that item, because the Looter has just a raw pointer to it.
  explicit PlayerLooter(IPlayerController* player) {
    if (!player) return;
    _held = player->ItemInHand();
    _looter.ItemInHand = _held.get();
    const IEffectManager* effects = player->PlayerMob() ? player->PlayerMob()->Effects() : nullptr;
    _isThere = true;
    if (!effects) return;
    _looter.SilkTouchEnabled = effects->SilkTouchEnabled();
    _looter.FortuneLvl = effects->FortuneLvl();
    _looter.FortuneMultiplyer = effects->FortuneMultiplyer();
    _looter.CommonDrop = effects->CommonDrop();
    _looter.UncommonDrop = effects->UncommonDrop();
    _looter.RareDrop = effects->RareDrop();
    _looter.EquipmentDrop = effects->EquipmentDrop();
  }
  // The pointer leads into this object, so the PlayerLooter must live as long as the call that
  // reads it. A temporary is enough within one expression, as in GetFishingItem.
  const Looter* Get() const { return _isThere ? &_looter : nullptr; }

 private:
  Looter _looter;
  ItemPtr _held;
  bool _isThere = false;
};

// Whether `a` can be merged into `b`. The distance is squared, so the limit is one block. The sum
// must fit: with a maximum of 64, stacks of 40 and 24 join, 40 and 25 do not. A stack that was
// just emptied by a merge fails the count test and is not taken twice.
bool AreEqual(const DropableItem& a, const DropableItem& b) {
  const Vec3 away = a.ItemPosition - b.ItemPosition;
  return &a != &b && !a.IsDisposed() && a.Dimension == b.Dimension && a.StackCount() >= 1 &&
         glm::dot(away, away) <= 1 && a.IsSameItem(b) && a.ItemName == b.ItemName &&
         a.CanBeAddedToInventory == b.CanBeAddedToInventory && a.MaxStackCount() >= a.StackCount() + b.StackCount();
}

}  // namespace

// The pool for ItemGO is registered here because DropableItem::Drop takes its view from it.
DropManagerClient::DropManagerClient(IServiceLocator& container) : _container(container), _views(container) {
  container.PoolManager()->Register<ItemGO>(PoolPhase::Game);
  _subscriptions.Add<&Self::OnTick>(container.VantorEvents()->OnTick, this);
  _subscriptions.Add<&Self::OnUpdate>(container.VantorEvents()->OnUpdate, this);
  _subscriptions.Add<&Self::OnBlockChanged>(container.World()->BlockChanged, this);
  _subscriptions.Add<&Self::OnPlayerMoved>(container.EventManager()->PlayerMoved, this);
  _subscriptions.Add<&Self::OnChunkDisposed>(container.EventManager()->ChunkDisposed, this);
}

// Events are cut off first, so that none reaches a manager that is being taken down. The stacks
// then only give up their views: Dispose would call back into RemoveItem and erase from _items
// while this loop runs over it.
DropManagerClient::~DropManagerClient() {
  _subscriptions.Clear();
  for (const DropableItemPtr& item : _items) item->LeaveWithColumn();
}

bool DropManagerClient::IsOfServer() const { return RulesOf(_container).ServerDropsThings; }

// --- Dropping

void DropManagerClient::Route(DimensionType dimension, Vector3i worldPos, const ItemPtr& item, DropType dropType) {
  // Null and empty stacks end here, so the loot lists above need no check of their own.
  if (!item || item->StackCount() < 1) return;
  if (IsOfServer()) return ItemDropped.Raise(item, dimension, worldPos, false);
  // CanBeInPos raises its event when it refuses the place, and the stack is then never created.
  // The empty guid makes Drop choose a new one.
  if (CanBeInPos(dimension, worldPos, item->Guid)) Drop(dimension, ToV3(worldPos), item, dropType, {}, false, Vec3(0));
}

void DropManagerClient::DropItem(DimensionType dimension, Vector3i worldPos, const ItemPtr& item) {
  Route(dimension, worldPos, item, DropType::Fall);
}

void DropManagerClient::DropItem(DimensionType dimension, Vector3i worldPos, ItemId itemId, uint8_t decorId, bool,
                                 bool silkTouch, IPlayerController* player, uint8_t additionalData) {
  // In creative mode broken blocks leave nothing, and the loot is not even rolled.
  if (_container.GameData()->IsCreative()) return;
  const PlayerLooter looter(player);
  for (const ItemPtr& item : _drops.GetDrop(itemId, decorId, silkTouch, looter.Get(), additionalData))
    Route(dimension, worldPos, item, DropType::Fall);
}

void DropManagerClient::DropItem(DimensionType dimension, Vector3i worldPos, EntityId entityId,
                                 IPlayerController* player, uint8_t decorId, bool isBurning) {
  if (!RulesOf(_container).CreaturesLeaveThings) return;
  const PlayerLooter looter(player);
  for (const ItemPtr& item : _drops.GetDrop(entityId, looter.Get(), decorId, isBurning))
    Route(dimension, worldPos, item, DropType::Fall);
}

// Equipment is rolled without a looter, so no enchantment or effect of a player changes it, and it
// is laid down at once instead of hopping.
void DropManagerClient::DropItemEquiped(DimensionType dimension, Vector3i worldPos, const LootData& loot) {
  for (const ItemPtr& item : _drops.GetLoot(loot, nullptr)) Route(dimension, worldPos, item, DropType::InstantPlace);
}

void DropManagerClient::DropAndMove(DimensionType dimension, const ItemPtr& item, Vec3 dropPosition,
                                    Vec3 targetPosition) {
  const Vector3i block = RoundToV3i(dropPosition);
  // The server is told only the rounded start; the target position matters just for stacks that
  // are moved here.
  if (IsOfServer()) return ItemDropped.Raise(item, dimension, block, false);
  const DropableItemPtr dropped = Drop(dimension, dropPosition, item, DropType::InstantPlace, {}, false, Vec3(0));
  if (!dropped) return;
  // A start inside a solid block overrides the caller's target: the stack slides out to the
  // nearest empty block instead.
  if (_container.World()->GetBlock(dimension, block).Block().IsCollider())
    targetPosition = ToV3(BlockHelper::GetNearestEmptyBlock(*_container.World(), dimension, block, false, false));
  dropped->MoveTo(targetPosition, 7);
}

DropManagerClient::DropableItemPtr DropManagerClient::Drop(DimensionType dimension, Vec3 position, const ItemPtr& item,
                                                           DropType dropType, const KitloCore::Guid& guid,
                                                           bool fromBackpack, Vec3 direction) {
  if (!item) return nullptr;
  // An empty guid is a wish to drop something, which a server has to grant; a filled one names a
  // stack that has its identity already and is created here even under a server. Callers must
  // expect null in the first case.
  if (IsOfServer() && guid == KitloCore::Guid::Empty) {
    ItemDropped.Raise(item, dimension, RoundToV3i(position), fromBackpack);
    return nullptr;
  }
  const Vec3 turn(0, Core::RandomManager::NextFloat(0, 360), 0);
  // The short constructor marks the stack as lying on the ground and turns it by its item id; the
  // long one gets a random turn and keeps the drop type.
  const auto dropped =
      dropType == DropType::InstantPlace
          ? std::make_shared<DropableItem>(_container, dimension, position, *item, int16_t(0), item->MetaData)
          : std::make_shared<DropableItem>(_container, dimension, position, turn, Vec3(0), dropType, *item, int16_t(0),
                                           true, item->MetaData);
  dropped->Guid = guid == KitloCore::Guid::Empty ? KitloCore::Guid::NewGuid() : guid;
  // A stack that was already a DropableItem passes on whether it may be collected; a plain item
  // keeps the constructor's value.
  if (const auto* shot = dynamic_cast<const DropableItem*>(item.get()))
    dropped->CanBeAddedToInventory = shot->CanBeAddedToInventory;
  // Registration comes before the movement, since the stack may dispose itself while it drops and
  // RemoveItem has to find it in _items then.
  AddItem(dropped);
  Dropped.Raise(*dropped);
  // If an equal stack lies within a block, the new one starts at its position, so that the two can
  // merge when this one comes to rest.
  const DropableItem* stack = IsOfServer() ? nullptr : GetStackItem(*dropped);
  using PosType = DropableItem::PosType;
  dropped->Drop(stack ? PosType::Stacked : PosType::Voxel, stack ? stack->ItemPosition : Vec3(0), direction);
  // Drop may have changed the position, to that of the other stack or to the ground, so the cell
  // is brought up to date.
  _cells.Move(*dropped);
  return dropped;
}

// --- Fishing

ItemPtr DropManagerClient::GetFishingItem(IPlayerController& player, FishingLootType& lootType) {
  return _drops.GetFishingLoot(PlayerLooter(&player).Get(), lootType);
}

void DropManagerClient::DropFishingItem(IPlayerController& player, const ItemPtr& item, Vec3 position) {
  if (!item) return;
  // By this rule the catch goes straight into the backpack; without a backpack, or without room
  // for even one piece, it is thrown out instead.
  if (RulesOf(_container).CatchGoesIntoBackpack) {
    if (!player.Backpack() || Helper::CanSwapCount(*item, *player.Backpack()) < 1)
      return Helper::ThrowItem(player, *item, _container);
    player.Backpack()->Add(item, item->StackCount(), true);
    return;
  }
  // With an empty guid this gives null under a server, and the flight to the player is skipped.
  // Otherwise Lift has to come before MoveTo, because it starts a movement of its own that the
  // flight then replaces.
  const DropableItemPtr caught =
      Drop(_container.World()->CurrentDimension(), position, item, DropType::InstantPlace, {}, false, Vec3(0));
  if (!caught) return;
  caught->Lift(position.y);  // raises the catch to the bobber's height, else the bank would stop it
  caught->MoveTo(player, 12);
}

// --- The registry

void DropManagerClient::AddItem(const DropableItemPtr& item) {
  // There is no check for duplicates: a stack passed twice would be listed and subscribed twice.
  item->MovementFinished.Add(Engine::Delegate<DropableItem&>::Bind<&Self::OnMovementFinished>(this));
  _items.push_back(item);
  _cells.Add(*item);
}

void DropManagerClient::RegisterExistingItem(const DropableItemPtr& item, bool drop) {
  AddItem(item);
  // With `drop` false the stack has no view yet; OnUpdate drops it in the next frame.
  if (drop) item->Drop(DropableItem::PosType::Voxel, Vec3(0), Vec3(0));
}

// Takes a stack out of the lists without disposing it; Dispose gets here through DisposeItem. A
// stack that is not listed is ignored.
void DropManagerClient::RemoveItem(DropableItem& item) {
  const auto at = std::ranges::find(_items, &item, &DropableItemPtr::get);
  if (at == _items.end()) return;
  item.MovementFinished.Remove(Engine::Delegate<DropableItem&>::Bind<&Self::OnMovementFinished>(this));
  _cells.Remove(item);
  // Ownership moves to _gone before the erase, as `item` is still used by the event below and by
  // the caller.
  _gone.push_back(std::move(*at));
  _items.erase(at);
  ItemRemoved.Raise(item);
}

DropManagerClient::DropableItemPtr DropManagerClient::GetItem(const KitloCore::Guid& guid) const {
  const auto at = std::ranges::find_if(_items, [&](const DropableItemPtr& item) { return item->Guid == guid; });
  return at == _items.end() ? nullptr : *at;
}

void DropManagerClient::RemoveItem(const KitloCore::Guid& guid) {
  // Dispose also clears the stack from its column and then calls back into RemoveItem; the local
  // pointer keeps it alive meanwhile.
  if (const DropableItemPtr item = GetItem(guid)) item->Dispose();
}

// Each Dispose erases its stack from _items, so the loop takes the front until the list is empty.
// The copied pointer keeps the stack alive through its own removal.
void DropManagerClient::RemoveAllItems() {
  while (!_items.empty()) DropableItemPtr(_items.front())->Dispose();
}

void DropManagerClient::PickUp(const KitloCore::Guid& guid) {
  IClientPlayerController* player = LocalPlayer(_container);
  if (const DropableItemPtr item = GetItem(guid); item && player) player->PickUp(*item, player->PlayerId());
}

bool DropManagerClient::CanBeInPos(DimensionType dimension, Vector3i worldPos, const KitloCore::Guid& guid) {
  // Depth counts only where the server decides about pick-ups: there y = 1 is refused and y = 2 is
  // accepted.
  const bool isTooDeep = worldPos.y <= 1 && RulesOf(_container).ServerDecidesPickUps;
  if (_container.World()->GetBlock(dimension, worldPos).ItemId() != ItemId::Flowing_Lava && !isTooDeep) return true;
  ItemMultilayerConditionChanged.Raise(guid);
  return false;
}

// --- Saves

void DropManagerClient::Save(const Chunk& chunk, std::vector<DroppedItemRecord>& records) const {
  const auto save = [&records](const DropableItem* item, DropType dropType) {
    // A stack emptied by a merge or a pick-up must not come back with the save.
    if (item->StackCount() < 1) return;
    // Item::Clone is called by its full name, so the record holds a plain stack and not another
    // DropableItem.
    records.push_back({.ItemPosition = DataMapper::Convert(item->ItemPosition),
                       .ItemRotation = DataMapper::Convert(item->ItemRotation),
                       .ItemMeshRotation = DataMapper::Convert(item->ItemMeshRotation),
                       .OnGround = item->OnGround,
                       .Age = item->Age,
                       .CanBeAddedToInventory = item->CanBeAddedToInventory,
                       .DropType = dropType,
                       .Item = DataMapper::Convert(item->Item::Clone())});
  };
  for (const DropableItem* item : chunk.ChunkItems) save(item, item->DropType);
  // Projectiles in flight are saved as falling items. A loyal one is saved as stuck, because only
  // that type makes ComesHome true after loading.
  for (const BaseProjectile* flying : BaseProjectile::InFlight)
    if (flying->IsSavedWith(chunk.WorldPos()))  // what is loyal is on its way home then
      save(flying, flying->IsLoyal() ? DropType::ProjectileStuckInBlock : DropType::Fall);
}

// False means that the record held no usable stack and nothing was added.
bool DropManagerClient::Load(Chunk& chunk, const DroppedItemRecord& record) {
  const ItemPtr stack = DataMapper::Convert(record.Item);
  if (!stack || stack->StackCount() < 1) return false;
  Vec3 position = DataMapper::Convert(record.ItemPosition);
  const Vector2i corner = chunk.WorldPos().Pos;
  // One test covers all three coordinates: a NaN or an infinity in any of them keeps the sum from
  // being finite. It comes first, so that no such value is rounded to a block.
  const bool isInside = std::isfinite(position.x + position.y + position.z) &&
                        BlockHelper::WorldToChunkPosition(RoundToV3i(position)) == corner && position.y >= 0 &&
                        position.y < Chunk::SIZE_Y;
  // A stack with a bad place is put on top of the middle of its column rather than lost: with the
  // corner at x = 32 it lands at x = 40.
  if (!isInside) position = ToV3(Vector3i(8, chunk.GetHeight(8, 8) + 1, 8) + corner);
  // A type beyond the last known one is treated as a fall.
  const DropType type = record.DropType <= DropType::ProjectileStuckInBlock ? record.DropType : DropType::Fall;
  const auto item = std::make_shared<DropableItem>(_container, chunk.WorldPos().Dimension, position,
                                                   DataMapper::Convert(record.ItemRotation),
                                                   DataMapper::Convert(record.ItemMeshRotation), type, *stack,
                                                   record.Age, record.CanBeAddedToInventory, stack->MetaData);
  // The saved value replaces what the constructor has read from the block below.
  item->OnGround = record.OnGround;
  // Save writes no guid, so a loaded stack gets a new identity.
  item->Guid = KitloCore::Guid::NewGuid();
  AddItem(item);
  chunk.ChunkItems.push_back(item.get());  // it gets its view as soon as the column is ready
  return true;
}

// --- Stacks that lie together

void DropManagerClient::DroppableItemPositionChanged(DropableItem& item, bool removed, bool movementFinished) {
  // A removed stack is not moved to a new cell, since Dispose has it taken out of _cells right
  // after this report.
  if (!removed) _cells.Move(item);
  OnDropableItemPositionChanged.Raise(item, removed, movementFinished);
}

// Gives the first match or null. The stack itself may be among its neighbours; AreEqual passes
// over it.
DropableItem* DropManagerClient::GetStackItem(const DropableItem& item) {
  for (DropableItem* other : _cells.Around(item))
    if (AreEqual(*other, item)) return other;
  return nullptr;
}

void DropManagerClient::StackItems(DropableItem& item) {
  if (RulesOf(_container).ServerDecidesPickUps) return;
  std::vector<DropableItemPtr> merged;
  // Dispose changes _cells, so the merged stacks are only collected here and disposed after the
  // loop.
  for (DropableItem* other : _cells.Around(item)) {
    if (!other->OnGround || !AreEqual(*other, item)) continue;
    // The next round compares with the grown count: of a maximum of 64, 30 takes a neighbour of 20
    // and becomes 50, and a second 20 stays where it is.
    item.SetStackCount(item.StackCount() + other->StackCount());
    item.IsLeftover |= other->IsLeftover;
    other->SetStackCount(0);
    merged.push_back(other->shared_from_this());
  }
  for (const DropableItemPtr& other : merged) other->Dispose();
  if (merged.empty()) return;
  if (Chunk* chunk = item.Chunk()) chunk->SetIsChanged(true);
}

void DropManagerClient::OnMovementFinished(DropableItem& item) {
  IClientPlayerController* player = LocalPlayer(_container);
  // Pick-up goes before merging: a stack that has started towards the player is left as it is.
  if (player && item.CheckIfCanPickup(*player, player->TrPosition())) return;
  if (!item.IsDisposed()) StackItems(item);
}

// --- Ticks, frames, changed blocks and columns that leave

template <class Call>
void DropManagerClient::ForAll(Call call) {
  // Works on a copy of the list, as calls may add or remove stacks. A nested loop finds _pass
  // empty and uses memory of its own.
  std::vector<DropableItem*> all = std::exchange(_pass, {});  // a call may start another loop over all items
  for (const DropableItemPtr& item : _items) all.push_back(item.get());
  for (DropableItem* item : all) {  // items that go meanwhile live until the end of the frame
    if (item->IsDisposed()) continue;
    // An exception from one stack is logged, and the others still get their call.
    try {
      call(*item);
    } catch (...) {
      Core::DebugQel::LogCaught("A dropped item");
    }
  }
  all.clear();
  _pass = std::move(all);
}

void DropManagerClient::OnTick(int64_t tick) {
  if (_items.empty()) return;
  ForAll([tick](DropableItem& item) {
    if (item.ItemGO()) item.OnTick(tick);  // items without a view wait for their column
  });
}

void DropManagerClient::OnUpdate() {
  // Emptied before the pass, not after it: what is removed during the pass must outlive it.
  _gone.clear();
  if (!_items.empty())
    ForAll([](DropableItem& item) {
      // Drop gives up without a view while the column is not ready, so it is tried again each
      // frame until it succeeds.
      if (!item.ItemGO()) item.Drop(DropableItem::PosType::Voxel, Vec3(0), Vec3(0));
      item.OnUpdate();
    });
}

void DropManagerClient::OnBlockChanged(const BlockChangedData& changes) {
  if (_items.empty()) return;
  // The batch is sorted by cells once, so that each stack handles only the changes that Find gives
  // for it.
  const ChangedCells cells(changes);
  std::vector<const BlockChangedDataItem*> near;
  ForAll([&](DropableItem& item) {
    cells.Find(item, near);
    for (const BlockChangedDataItem* change : near) item.OnSingleBlockChanged(*change);
  });
}

void DropManagerClient::OnPlayerMoved(IClientPlayerController& player, Vector3i position) {
  if (_items.empty() || (player.PlayerMob() && player.PlayerMob()->IsDead())) return;
  ForAll([&](DropableItem& item) { item.OnPlayerPositionChanged(player, position); });
}

void DropManagerClient::OnChunkDisposed(Chunk& chunk) {
  for (BaseProjectile* flying : BaseProjectile::InFlight)  // its flight ends with the next frame, after the save
    if (flying->IsSavedWith(chunk.WorldPos())) flying->LeaveWithColumn();
  // These stacks leave without Dispose, which would erase from _items in the middle of this
  // erase_if and report them as removed.
  std::erase_if(_items, [&](const DropableItemPtr& item) {
    if (!std::ranges::count(chunk.ChunkItems, item.get())) return false;
    item->LeaveWithColumn();
    _cells.Remove(*item);
    _gone.push_back(item);
    return true;
  });
}

}  // namespace Qel::Quarvo
