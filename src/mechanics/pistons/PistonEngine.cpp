/*
 * Moves a piston's head together with the blocks that it pushes or pulls. On and Off store the
 * wish and call Switch, which compares it with the state and lets Push or Pull gather a group for
 * Start. Start clears the old cells and gives each block to a controller. OnArrived ticks them
 * off, and after the last one SetDown builds them at their goals and calls Switch again, in case
 * the wish has changed. FinishMove forces that end early. A blocked push listens to block changes
 * and tries again. _arrivals and _pushedBlocks hold the move under way.
 */
#include "mechanics/pistons/PistonEngine.h"

#include <algorithm>
#include <utility>

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "core/jobs/ThreadProcessorExtentions.h"
#include "entities/vehicles/Cart.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/DirectionExtension.h"
#include "helpers/values/VectorExtension.h"
#include "kitlo/Utils.h"
#include "mechanics/circuits/RedstoneEngine.h"
#include "mechanics/fixtures/Cells.h"
#include "mechanics/pistons/PushedBlocksGroup.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IMovingManager.h"
#include "shell/ports/ISoundManager.h"
#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"
#include "world/tiles/BaseTileEntityManager.h"

namespace Qel::Quarvo {

using enum PistonState;

namespace {

constexpr int FARTHEST = 15;  // blocks from a blocked piston within which a change makes it try again

bool IsExtended(BlockData block) { return block.ItemId() == ItemId::Piston_Extension; }

}  // namespace

// The state is read back from the block, so a piston that was saved extended starts as on. An
// extended base has the same id for both kinds, so there a decor id other than 0 marks the sticky
// one, as Start writes it.
PistonEngine::PistonEngine(IServiceLocator& container, DimensionType dimension, Vector3i worldPos, BlockData block)
    : ITileEntity(dimension, worldPos),
      _container(container),
      _direction(block.FaceDirection()),
      _decorId(block.ItemId() == ItemId::Sticky_Piston || (IsExtended(block) && block.DecorId() != 0)),
      _state(IsExtended(block) ? PistonOn : PistonOff),
      _isOnWanted(IsExtended(block)) {}

// --- What it is told

void PistonEngine::On() {
  _isOnWanted = true;
  Switch();
}
void PistonEngine::Off() {
  _isOnWanted = false;
  Switch();
}

bool PistonEngine::CanMove() const {
  // The block may have been replaced while this entity still exists, so the world is asked as
  // well.
  return _state != DestroyedPiston && Is::PistonBase(_container.World()->GetBlock(_dimension, _worldPos).ItemId());
}

// Pushes or pulls, as the circuit said last. A switch that comes during a move waits for its end.
void PistonEngine::Switch() {
  if (IsMoving() || !CanMove()) return;
  // A failed pull leaves the head outside, so that state counts as out. If On comes after it, the
  // wish is already met, and the state becomes PistonOn without a move.
  const bool isOut = _state == PistonOn || _state == PistonPullingUnderTension;
  if (isOut == _isOnWanted)
    SetState(isOut ? PistonOn : PistonOff);
  else if (_isOnWanted)
    SetState(Push() ? PistonPushing : PistonPushingUnderTension);
  else
    SetState(Pull() ? PistonPulling : PistonPullingUnderTension);
}

void PistonEngine::SetState(Quarvo::PistonState state) {
  _state = state;
  // Any other state ends the listening, so only a blocked push reacts to changes nearby.
  if (state != PistonPushingUnderTension) return _changes.Clear();
  // A retry that fails comes here again and must not subscribe twice.
  if (_changes.IsEmpty()) _changes.Add<&PistonEngine::OnBlockChanged>(_container.World()->BlockChanged, this);
}

void PistonEngine::OnBlockChanged(const BlockChangedData& changes) {
  const bool isNear = std::ranges::any_of(changes, [&](const BlockChangedDataItem& change) {
    // The distance is the sum over the axes: a change at an offset of (10, 3, 2) gives 15 and
    // counts, one at (10, 4, 2) gives 16 and does not.
    return change.Dimension == _dimension && Vector3i::TaxicabDistance(change.WorldBlockPos, _worldPos) <= FARTHEST;
  });
  if (isNear) SwitchSoon();
}

void PistonEngine::SwitchSoon() {
  // Many changes before the task runs lead to a single try.
  if (std::exchange(_isSwitchDue, true)) return;
  // The task holds the piston weakly, since it may be gone by then.
  Core::ScheduleToMainThread([weak = weak_from_this()] {
    const TileEntityPtr tile = weak.lock();
    if (!tile) return;
    auto& piston = static_cast<PistonEngine&>(*tile);
    // Cleared before Switch, so that a change which Switch itself causes can order another try.
    piston._isSwitchDue = false;
    if (piston.IsRegistered()) piston.Switch();
  });
}

void PistonEngine::Move(Vector3i newPos) {
  ITileEntity::Move(newPos);
  // At its new place the piston counts as drawn in, and a blocked push no longer listens around
  // the old one.
  SetState(PistonOff);
}

void PistonEngine::OnUnregistered() {
  // Blocks on their way are no longer in the world, so they must be set down before the piston
  // goes, or they would be lost.
  FinishMove();
  _changes.Clear();
  ITileEntity::OnUnregistered();
  // Not in the destructor: the last pistons outlive the MovingManager.
  if (IMovingManager* cells = _container.MovingManager()) cells->ResetId(this);
}

void PistonEngine::DestroyHead() {
  FinishMove();
  IWorld& world = *_container.World();
  const BlockDataPosition head = world.GetBlockDataPosition(_dimension, HeadCell());
  const BlockData block = head.BlockData();
  // Must be read before SetState replaces the state. The tests of id and direction below keep the
  // head of another piston from being removed.
  const bool isItsOwn = _state == PistonOn || _state == PistonPullingUnderTension;
  SetState(DestroyedPiston);
  if (isItsOwn && head.Chunk && block.ItemId() == ItemId::Piston_Head && block.FaceDirection() == _direction)
    world.Apply(BlockChangedDataItem(head, BlockDatas::AirBlock));
}

// --- Moving

Vector3i PistonEngine::HeadCell() const { return _worldPos + ToV3i(_direction); }

BlockData PistonEngine::MakeBlock(ItemId id, uint8_t decorId) const {
  return BlockData(id, decorId).WithFace(_direction);
}

bool PistonEngine::Push() {
  const PushedBlocksGroup group(*_container.World(), _dimension, _worldPos, _direction, true, false);
  // Start is not reached when the group cannot move, so a blocked push changes nothing in the
  // world.
  return group.CanMove && Start(group, true, _worldPos);
}

bool PistonEngine::Pull() {
  IWorld& world = *_container.World();
  const Vector3i head = HeadCell();
  const BlockDataPosition place = world.GetBlockDataPosition(_dimension, head);
  if (!IsStable(place.Chunk)) return false;
  // The group begins as the head alone. A sticky piston exchanges it for the blocks in front as
  // well, but only if they can move; if not, the head comes back without them.
  PushedBlocksGroup group(place.BlockData(), head);
  if (IsSticky())
    if (PushedBlocksGroup all(world, _dimension, _worldPos, _direction, false, true); all.CanMove)
      group = std::move(all);
  return Start(group, false, head);
}

// Takes the blocks out of the world and sends them on their way. `head`: the cell in which the head is now.
bool PistonEngine::Start(const PushedBlocksGroup& group, bool isPush, Vector3i head) {
  IWorld& world = *_container.World();
  // The cells are claimed before anything is changed, so a refusal leaves the world as it was and
  // the caller can try again later.
  if (IMovingManager* cells = _container.MovingManager()) {
    std::vector<Vector3iD> taken;
    for (const auto* blocks : {&group.ToMove, &group.ToDestroy})
      for (const BlockInfo& block : *blocks) taken.push_back({block.Position, _dimension});
    if (!cells->RegisterPoints(taken, this)) return false;
  }
  _isPush = isPush;
  _arrivals.clear();
  EvolvedBlocks updated;
  Destroy(group.ToDestroy, updated);
  // The head is carried separately below. On a push it sets out from the piston's own cell, on a
  // pull from the cell in front.
  for (const BlockInfo& block : group.ToMove)
    if (block.Position != head) Carry(block.Position, block.BlockData, isPush);
  Carry(head, MakeBlock(ItemId::Piston_Head, _decorId), isPush);
  const auto write = [&](Vector3i pos, BlockData block) {
    const BlockDataPosition place = world.GetBlockDataPosition(_dimension, pos);
    if (place.Chunk && !place.BlockData().SameBytes(block))
      IWorld::AddUpdatedBlock(updated, *place.Chunk, pos, place.SetBlock(block, true, false), block);
  };
  // Only after every Carry, since those still read blocks and contents from the old cells.
  for (const BlockInfo& block : group.ToMove) write(block.Position, BlockDatas::AirBlock);
  if (isPush) {
    // The base keeps its extra data, and its decor id tells later whether it was sticky. On a pull
    // it stays extended until SetDown changes it back.
    BlockData base = MakeBlock(ItemId::Piston_Extension, _decorId);
    base.SetExtraData(world.GetBlock(_dimension, _worldPos).ExtraData());
    write(_worldPos, base);
  }
  // Raised once, after all cells are written, so listeners do not see a half-taken group.
  world.RaiseUpdatedBlockEvents(updated);
  if (IBuildManager* rules = _container.GeneralBuildManager())
    for (const EvolvedBlocks::Column& column : updated.Chunks())
      for (const BlockChangedDataItem& change : column.Changes) {
        if (change.WorldBlockPos == _worldPos) continue;  // the piston's base does not move, nor do levers on it
        rules->CheckFallingBlock(_dimension, change.WorldBlockPos + Vector3i::Up, true);
        rules->CheckAndRemoveFire(_dimension, change.WorldBlockPos);
      }
  if (ISoundManager* sounds = _container.SoundsManager()) sounds->PlayPistonSound(ToV3(_worldPos), isPush);
  if (!isPush) PullCarts(group);
  return true;
}

// Carts on a moved rail go with it.
void PistonEngine::PullCarts(const PushedBlocksGroup& group) {
  if (!_container.EntityLifeCycleSystem()) return;
  const std::vector<Cart*> carts = _container.EntityLifeCycleSystem()->GetCartEntities();
  // The group holds the cells from before the move, which is where the carts still stand. This
  // runs only for a pull, hence the minus: with a piston that faces +x, a cart goes from x = 5 to
  // x = 4.
  for (const BlockInfo& rail : group.ToMove)
    for (Cart* cart : carts)
      if (IsRail(rail.BlockData.ItemId()) && cart->Dimension() == _dimension && cart->IsAboveRail() &&
          RoundToV3i(cart->CartPosition()) == rail.Position)
        cart->SetPosition(cart->CartPosition() - ToV3(_direction));
}

void PistonEngine::Destroy(const std::vector<BlockInfo>& blocks, EvolvedBlocks& updated) {
  for (const BlockInfo& block : blocks) {
    const ItemId id = block.BlockData.ItemId();
    if (id == ItemId::Air) continue;
    const BlockDataPosition place = _container.World()->GetBlockDataPosition(_dimension, block.Position);
    if (place.BlockData().ItemId() != id) continue;  // already dropped with its other half or the block that carried it
    if (IBuildManager* rules = _container.GeneralBuildManager())
      rules->ProcessDestroy(place, block.BlockData, nullptr, true, updated, false, false);
    // The drop is made from the recorded block, since ProcessDestroy has already dealt with the
    // cell.
    if (PistonBlocksInteractions::IsDropping(id) && _container.DropManager())
      _container.DropManager()->DropItem(_dimension, block.Position, id, block.BlockData.DecorId(), true,
                                         block.BlockData.Block().SilkTouch(), nullptr,
                                         block.BlockData.AdditionalData());
  }
}

// Moves one block with all that it holds, and without power.
void PistonEngine::Carry(Vector3i from, BlockData block, bool isPush) {
  const KitloCore::Direction way = isPush ? _direction : Anti(_direction);
  Arrival arrival{.From = from, .To = from + ToV3i(way), .Block = block, .Contents = nullptr};
  const bool isHead = block.ItemId() == ItemId::Piston_Head;
  // The head has no contents, and on a push its starting cell is that of the piston itself.
  if (!isHead && _container.TileEntityManager())
    if (BaseTileEntityManager* contents = _container.TileEntityManager()->GetTileEntityManager(block.ItemId())) {
      arrival.Contents = contents->UnregisterEntity(_dimension, from);
      // Read again, because unregistering can change the block: a piston, for instance, first ends
      // its own move.
      arrival.Block = _container.World()->GetBlock(_dimension, from);
    }
  arrival.Block.SetExtraData(0);
  std::unique_ptr<IPushedBlockController> controller = PushedBlockControllerFactory::Get();
  controller->FallFinished.Add(
      Engine::Delegate<Vector3i, Vector3i, BlockData, IPushedBlockController&>::Bind<&PistonEngine::OnArrived>(this));
  controller->Init(_dimension, from, arrival.Block, _container, way);
  _arrivals.push_back(std::move(arrival));
  _pushedBlocks.push_back(std::move(controller));
}

void PistonEngine::OnArrived(Vector3i from, Vector3i, BlockData, IPushedBlockController&) {
  // No two blocks of a move start in the same cell, so the start identifies the block.
  const auto arrived = std::ranges::find(_arrivals, from, &Arrival::From);
  if (arrived != _arrivals.end()) arrived->IsThere = true;
  // Nothing is built until the last block is there, as the goal of one is often the old cell of
  // another.
  if (std::ranges::all_of(_arrivals, &Arrival::IsThere)) SetDown();
}

void PistonEngine::FinishMove() {
  if (!IsMoving()) return;
  // Tells SetDown that the end was forced: it then marks observers differently and does not switch
  // at once.
  _isFinishing = true;
  // Held in a local, so that the loop keeps its controllers while SetDown works on the members.
  const auto blocks = std::move(_pushedBlocks);
  _pushedBlocks.clear();
  for (const auto& block : blocks) block->SetFallingBlock();
  _isFinishing = false;
}

// All blocks have arrived, and are built at their new places. A head without its piston is nothing.
void PistonEngine::SetDown() {
  IWorld& world = *_container.World();
  // Taken out of the member first, so that a move which starts from here finds an empty list.
  std::vector<Arrival> arrivals = std::exchange(_arrivals, {});
  for (Arrival& arrival : arrivals) {
    if (arrival.Block.ItemId() != ItemId::Observer) continue;
    // An observer carries a mark when it is set down early; an ordinary arrival resets it to 0.
    arrival.Block.SetContentData(_isFinishing ? RedstoneBehaviour::SET_DOWN_EARLY : uint8_t(0));
    if (_isFinishing) arrival.Block.SetExtraData(RedstoneBehaviour::CHARGED << 4);
  }
  const auto controllers = std::exchange(_pushedBlocks, {});  // kept alive here, since one of them has called
  const BlockDataPosition base = world.GetBlockDataPosition(_dimension, _worldPos);
  // The base may have been replaced or destroyed during the move. Then no head is built and no
  // base is turned back, but the carried blocks are still set down.
  const bool isWhole = IsExtended(base.BlockData()) && _state != DestroyedPiston;
  BlockChangedData changes;
  for (const Arrival& arrival : arrivals) {
    const BlockDataPosition place = world.GetBlockDataPosition(_dimension, arrival.To);
    const bool isHead = arrival.Block.ItemId() == ItemId::Piston_Head;
    // After a pull the head is not built anywhere: it disappears into the base, which becomes a
    // whole piston again below.
    if (!place.Chunk || (isHead && !(isWhole && _isPush))) continue;
    const ITileEntityManager* contents = _container.TileEntityManager();
    if (contents && contents->GetTileEntityManager(place.BlockData().ItemId()))
      MakeRoom(place, _container);  // for example a chest that a command has put in the way
    // Read after MakeRoom, so the change reports what stood there just before the building.
    const BlockData old = place.BlockData();
    bool sendChanges = true;
    const bool isBuilt =
        arrival.Block.Block().Build(arrival.Block, place, sendChanges, _container, true, arrival.Contents.get(), false);
    if (isBuilt && sendChanges) changes.Add({place, old, place.BlockData()});
    // A block that finds no place falls as an item, after whatever it contained.
    if (isBuilt || !_container.DropManager()) continue;
    if (arrival.Contents)
      for (const auto& item : arrival.Contents->TakeContents())
        if (item) _container.DropManager()->DropItem(_dimension, arrival.To, item);
    _container.DropManager()->DropItem(_dimension, arrival.To, arrival.Block.ItemId(), arrival.Block.DecorId(), true,
                                       false, nullptr, arrival.Block.AdditionalData());
  }
  if (!_isPush && isWhole) {
    BlockData back = MakeBlock(IsSticky() ? ItemId::Sticky_Piston : ItemId::Piston, 0);
    back.SetExtraData(base.BlockData().ExtraData());
    changes.Add({base, base.SetBlock(back, true, false), back});
  }
  // The cells are released before the events, since a listener may at once start another piston
  // that needs them.
  if (IMovingManager* cells = _container.MovingManager()) cells->ResetId(this);
  if (changes.Count()) world.RiseOnBlockChanged(changes, true, true);
  if (IBuildManager* rules = _container.GeneralBuildManager()) {
    for (const Arrival& arrival : arrivals) rules->CheckFallingBlock(_dimension, arrival.To, false);  // all in place
    for (const Arrival& arrival : arrivals) {  // what lay on them could not fall while they moved
      rules->CheckFallingBlock(_dimension, arrival.From + Vector3i::Up, false);
      rules->CheckAndRemoveFire(_dimension, arrival.From);
    }
  }
  // A destroyed piston still sets its blocks down but must not come back to life through this
  // state.
  if (_state != DestroyedPiston) SetState(_isPush ? PistonOn : PistonOff);
  if (_isPush) OnPushFinished.Raise();
  // Catches up with what was asked during the move: after a push, an Off that came meanwhile now
  // starts the pull.
  if (!_isFinishing) return Switch();
  // Not at once: the world is being saved, or a part of it leaves.
  if ((_state == PistonOn) != _isOnWanted && IsRegistered()) SwitchSoon();
}

}  // namespace Qel::Quarvo
