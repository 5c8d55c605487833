/*
 * Moves single items between containers through two cached pipes, one to the cell above and one to
 * the faced cell, and swallows dropped stacks when the cell above has no container. HopperManager
 * drives the hoppers: on a tick all of them push, then all pull, and then dropped items are
 * offered to them. Ticks do not look the pipes up; block changes, loaded columns and carts refresh
 * them through Update and ResetPipes. Three stamps hold back pushing, pulling and sucking until
 * HopperDelay ticks have passed.
 */
#include "mechanics/containers/Hopper.h"

#include <algorithm>

#include "blocks/Is.h"
#include "core/DebugQel.h"
#include "entities/drops/DropableItem.h"
#include "helpers/values/VectorExtension.h"
#include "mechanics/containers/Chest.h"
#include "mechanics/stations/BrewingStand.h"
#include "mechanics/stations/Furnace.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IDropManager.h"
#include "world/BlockHelper.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using KitloCore::Direction;

namespace {

constexpr Vector3i ABOVE{0, 1, 0};

}  // namespace

// The stamps start at the current time, so a new hopper first waits for a full delay: made at tick
// 100 with a delay of 8, it may push from 108 on. _lastPullTick is declared first, so the other
// two can copy it.
Hopper::Hopper(IServiceLocator& container, DimensionType dimension, Vector3i worldPos, std::string blockName,
               Direction faceDirection, int capacity)
    : Dropper(container, dimension, worldPos, faceDirection, std::move(blockName), capacity),
      _lastPullTick(container.VantorEvents()->Time()),
      _lastPushTick(_lastPullTick),
      _lastSuckTick(_lastPullTick) {}

// --- What is around it

bool Hopper::HasPipe(ItemId itemId) {
  using enum KitloCore::ItemId;
  // GetPipe gives up at once on an id that is not listed here, so a new kind of container needs an
  // entry here as well as a cast there.
  return Is::OneOf<Dispenser, Chest, Furnace, Burning_Furnace, Brewing_stand, Dropper, Hopper>(itemId);
}

HopperPipePtr Hopper::GetPipe(Vector3i worldPos, BlockData block) const {
  if (!HasPipe(block.ItemId())) return nullptr;
  ITileEntityManager& hub = *_container.TileEntityManager();
  ITileEntity* entity = hub.GetTileEntity(_container.World()->GetBlockDataPosition(Dimension(), worldPos));
  // A missing entity needs no test of its own: the cast of null gives null, and the chain ends
  // with no pipe.
  if (auto* chest = dynamic_cast<Chest*>(entity)) return MakeChestPipe(*chest);
  if (auto* furnace = dynamic_cast<Furnace*>(entity)) return MakeFurnacePipe(*furnace, FaceDirection());
  if (auto* stand = dynamic_cast<BrewingStand*>(entity)) return MakeBrewingStandPipe(*stand, FaceDirection());
  // Must come before the Dropper test, as a Hopper is a Dropper too. Otherwise it would get the
  // plain pipe, from which a hopper below may take.
  if (auto* hopper = dynamic_cast<Hopper*>(entity)) return MakeHopperPipe(*hopper, *_container.VantorEvents());
  if (auto* dropper = dynamic_cast<Dropper*>(entity)) return MakeItemsHolderPipe(*dropper, true);
  return nullptr;
}

void Hopper::ResetPipes() {
  const IWorld& world = *_container.World();
  Update(WorldPos() + ABOVE, world.GetBlock(Dimension(), WorldPos() + ABOVE));
  Update(FacePoint(), world.GetBlock(Dimension(), FacePoint()));
}

// A position that is neither neighbour is ignored, so callers can tell all hoppers around a block
// without asking which way they face.
void Hopper::Update(Vector3i worldPos, const HopperPipePtr& pipe) {
  if (worldPos == WorldPos() + ABOVE)
    BackpackToPull = pipe;
  else if (worldPos == FacePoint())
    BackpackToPush = pipe;
}

void Hopper::Update(Vector3i worldPos, BlockData block) {
  const bool isAbove = worldPos == WorldPos() + ABOVE;
  // A slab gives no pipe, but SuckItems needs the flag to reach items that lie on top of it.
  if (isAbove) _underSlab = Is::Slab(block.ItemId());
  if (isAbove || worldPos == FacePoint()) Update(worldPos, GetPipe(worldPos, block));
}

void Hopper::Move(Vector3i newPos) {
  Dropper::Move(newPos);
  // The pipes belong to the neighbours of the old place. They stay null until an Update or
  // ResetPipes for the new one.
  BackpackToPull = BackpackToPush = nullptr;
}

// --- Moving items, one at a time

bool Hopper::Push(int64_t tick) {
  if (OccupiedSlots() == 0 || !BackpackToPush || !Enable || tick < _lastPushTick + HopperDelay()) return false;
  _ejectedItem = *Items().begin();
  if (!EjectItem()) return false;
  // Stamped only after success, so a push that was refused is tried again on the next tick.
  _lastPushTick = tick;
  return true;
}

bool Hopper::EjectItem() {
  const ItemPtr item = std::exchange(_ejectedItem, nullptr);
  // The order matters: the target must accept the unit before it is removed here. If the target is
  // full, Add gives 0 and the stack stays whole.
  return item && BackpackToPush && BackpackToPush->Add(item) > 0 && RemoveByIndex(item->BackpackId(), 1, true) > 0;
}

bool Hopper::Pull(int64_t tick) {
  if (!BackpackToPull || !Enable || tick < _lastPullTick + HopperDelay() || !BackpackToPull->CanGetItems())
    return false;
  const ItemPtr item = BackpackToPull->GetItem();
  // As in EjectItem, the unit is added before the source loses it, so a full hopper leaves the
  // source untouched.
  if (!item || Add(item, 1, true) == 0) return false;
  BackpackToPull->Remove(item);
  // A pull holds back the next push as well: with a delay of 8, an item pulled at tick 200 leaves
  // at 208 at the earliest.
  _lastPullTick = _lastPushTick = tick;
  return true;
}

bool Hopper::MayTake(const DropableItem& item) {
  return !item.IsDisposed() && item.ItemId != ItemId::XpOrb && item.CanBeAddedToInventory;
}

bool Hopper::Take(DropableItem& item) {
  // With room for 10 and a stack of 12, nothing is taken.
  if (!MayTake(item) || CanHoldCount(item) < item.StackCount()) return false;
  // The qualified name calls Item's own Clone, whatever the derived class overrides. A copy is
  // stored because the drop itself is disposed of next.
  Add(item.Item::Clone(), item.StackCount(), true);
  item.Dispose();
  return true;
}

bool Hopper::Suck(int64_t tick, DropableItem& item) {
  if (!Enable || BackpackToPull || tick < _lastSuckTick + HopperDelay()) return false;
  if (!MayTake(item)) return false;  // skips experience at once, so that it does not block items behind it
  // Stamped before the outcome is known, unlike in Push and Pull: a try that fails for lack of
  // room also costs the delay.
  _lastSuckTick = tick;
  return Take(item);
}

// --- In a cart

HopperInCart::HopperInCart(IServiceLocator& container, DimensionType dimension, Vector3i worldPos,
                           std::string blockName, Direction faceDirection)
    : Hopper(container, dimension, worldPos, std::move(blockName), faceDirection) {
  // With a delay of 0, these stamps hold back no tick from 0 on.
  _lastPullTick = _lastPushTick = -1;
}

void HopperInCart::Update(Engine::Vec3 realPos) {
  _realPos = realPos;
  Move(RoundToV3i(realPos));
  // Has to follow Move, which clears both pipes and changes the cell that WorldPos answers with.
  Update(WorldPos() + ABOVE, _container.World()->GetBlock(Dimension(), WorldPos() + ABOVE));
}

bool HopperInCart::Suck(DropableItem& item) {
  // The limit is a squared distance, so the reach is about 0.71 blocks around the cart's exact
  // position, or else the cell two above its rounded one.
  const bool isNear = SquareDistanceTo(item.ItemPosition, _realPos) <= 0.5f ||
                      RoundToV3i(item.ItemPosition) == WorldPos() + Vector3i(0, 2, 0);
  return isNear && Take(item);
}

// --- All of them

HopperManager::HopperManager(IServiceLocator& container) : DropperManager(container) {
  _subscriptions.Add<&HopperManager::OnTick>(container.VantorEvents()->OnTick, this);
  _subscriptions.Add<&HopperManager::BlockChanged>(container.World()->BlockChanged, this);
}

TileEntityPtr HopperManager::Make(DimensionType dimension, Vector3i worldPos, BlockData block,
                                  const std::string& name) {
  auto hopper = std::make_shared<Hopper>(_container, dimension, worldPos, name, block.FaceDirection());
  hopper->Enable = !block.RedstoneActive();
  return hopper;
}

void HopperManager::OnAdded(ITileEntity& entity, bool wasLoaded) {
  auto& hopper = static_cast<Hopper&>(entity);
  _hoppers.push_back(std::static_pointer_cast<Hopper>(hopper.shared_from_this()));
  // While a column loads, its neighbours may not be there yet, so FinishLoading sets the pipes
  // then.
  if (!wasLoaded) hopper.ResetPipes();
}

void HopperManager::OnRemoved(ITileEntity& entity, bool) {
  // The list shares ownership, so a hopper left in it would live on and be moved by OnTick.
  std::erase_if(_hoppers, [&](const std::shared_ptr<Hopper>& hopper) { return hopper.get() == &entity; });
}

// Also for hoppers outside that reach into this column.
void HopperManager::FinishLoading(const Chunk2i& chunkPos) {
  for (const auto& hopper : _hoppers) {
    const auto isThere = [&](Vector3i p) {
      return BlockHelper::WorldToChunk2iPosition(p, hopper->Dimension()) == chunkPos;
    };
    // The faced cell can lie in the next column, so such a hopper is looked at again when that one
    // is ready. The cell above is in the hopper's own column.
    if (isThere(hopper->WorldPos()) || isThere(hopper->FacePoint())) hopper->ResetPipes();
  }
}

void HopperManager::OnTick(int64_t tick) {
  if (_hoppers.empty() || !RulesOf(_container).HoppersMove) return;
  // An exception ends the move of one hopper only; the others still get their turn.
  const auto guarded = [&](Hopper& hopper, auto move) {
    try {
      (hopper.*move)(tick);
    } catch (...) {
      Core::DebugQel::LogCaught("The hopper at " + hopper.WorldPos().ToString());
    }
  };
  // A full pass of pushes comes first, so a slot freed by a push can be filled by a pull in the
  // same tick.
  for (size_t i = 0; i < _hoppers.size(); ++i) guarded(*_hoppers[i], &Hopper::Push);
  for (size_t i = 0; i < _hoppers.size(); ++i) guarded(*_hoppers[i], &Hopper::Pull);
  if (_container.DropManager()) SuckItems(tick);
}

void HopperManager::SuckItems(int64_t tick) {
  const auto& items = _container.DropManager()->Items();
  for (size_t i = 0; i < items.size(); ++i) {  // the list shrinks when a hopper takes an item
    // This copy keeps the item alive when Suck disposes of it and it leaves the list.
    const std::shared_ptr<DropableItem> item = items[i];
    const Vector3i cell = RoundToV3i(item->ItemPosition);
    // An item in the cell at height 65 is offered to a hopper at 64, then to one at 63, but to the
    // latter only if a slab covers it.
    for (int below : {1, 2}) {
      auto* hopper = static_cast<Hopper*>(GetEntity(item->Dimension, cell - Vector3i(0, below, 0)));
      if (hopper && (below == 1 || hopper->IsUnderSlab()) && hopper->Suck(tick, *item)) break;
    }
  }
}

void HopperManager::BlockChanged(const BlockChangedData& changes) {
  if (_hoppers.empty()) return;
  // The old block counts too, since a container or slab that has gone must clear the pipe or the
  // flag.
  const auto matters = [](BlockData block) { return Hopper::HasPipe(block.ItemId()) || Is::Slab(block.ItemId()); };
  for (const BlockChangedDataItem& change : changes)
    if (matters(change.OldData) || matters(change.NewData))
      for (Vector3i step : Vector3i::Directions6)
        if (ITileEntity* hopper = GetEntity(change.Dimension, change.WorldBlockPos + step))
          static_cast<Hopper*>(hopper)->Update(change.WorldBlockPos, change.NewData);
}

void HopperManager::UpdateAround(DimensionType dimension, Vector3i worldPos, const HopperPipePtr& pipe) {
  for (Vector3i step : Vector3i::Directions6)
    if (ITileEntity* hopper = GetEntity(dimension, worldPos + step))
      static_cast<Hopper*>(hopper)->Update(worldPos, pipe);
}

void HopperManager::CartBackpackMoved(DimensionType dimension, Vector3i from, Vector3i to, const HopperPipePtr& pipe) {
  // Hoppers at the old cell must let go of the cart, or they would go on serving it from afar.
  if (from != to) UpdateAround(dimension, from, nullptr);
  UpdateAround(dimension, to, pipe);
}

}  // namespace Qel::Quarvo
