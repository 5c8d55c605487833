/*
 * Joins the circuits to the world: it gathers what happens between two ticks, hands it to the
 * engine and carries out what the engine decides. World events and calls from outside only fill
 * three queues, for columns, block changes and activations, and OnTick marks every second world
 * tick as due. RunTick then empties the queues in that order, lets the engine run and passes each
 * resulting action to Do. While the rules stop circuits, nothing is queued and the engine holds no
 * columns.
 */
#include "mechanics/circuits/RedstoneManager.h"

#include <algorithm>

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "building/kinds/BlockRail.h"
#include "core/DebugQel.h"
#include "entities/drops/DropableItem.h"
#include "helpers/values/Conversions.h"
#include "mechanics/circuits/ObserverManager.h"
#include "mechanics/circuits/PressurePlateManager.h"
#include "mechanics/circuits/RedstoneBlockHelper.h"
#include "mechanics/circuits/RedstoneSet.h"
#include "mechanics/circuits/TripwireHookManager.h"
#include "mechanics/containers/Hopper.h"
#include "mechanics/fixtures/Door.h"
#include "mechanics/fixtures/FenceGates.h"
#include "mechanics/pistons/PistonEngine.h"
#include "persistence/columns/ColumnRecords.h"
#include "shell/EventManager.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/settings/DebugContainer.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

// The engine keeps a reference to the block helper, so the helper has to be there before it and
// outlive it. A helper passed in takes the place of the usual one.
RedstoneManager::RedstoneManager(IServiceLocator& container, std::unique_ptr<IRedstoneBlockHelper> blockHelper)
    : _container(container),
      _isResting(!RulesOf(container).CircuitsRun),
      _blockHelper(blockHelper ? std::move(blockHelper) : std::make_unique<RedstoneBlockHelper>(container)),
      _engine(*_blockHelper) {
  IWorld& world = *container.World();
  _subscriptions.Add<&RedstoneManager::OnBlockChanged>(world.BlockChanged, this);
  _subscriptions.Add<&RedstoneManager::OnBlockChanged>(world.LiquidBlockChanged, this);
  _subscriptions.Add<&RedstoneManager::OnColumnLeaves>(world.ChunkDisposed, this);
  _subscriptions.Add<&RedstoneManager::OnRecord>(world.RecordHook, this);
  _subscriptions.Add<&RedstoneManager::OnChunkLeaving>(world.ChunkLeaving, this);
  _subscriptions.Add<&RedstoneManager::OnTick>(container.VantorEvents()->OnTick, this);
  if (container.EventManager())
    _subscriptions.Add<&RedstoneManager::OnRulesChanged>(container.EventManager()->GameRulesChanged, this);
}

RedstoneManager::~RedstoneManager() = default;

// Circuits stop or run again as if all columns left or came back. So plates and wires feel anew who is there.
void RedstoneManager::OnRulesChanged() {
  const bool isResting = !RulesOf(_container).CircuitsRun;
  // Other rules may have changed instead; then there is nothing to do.
  if (std::exchange(_isResting, isResting) == isResting) return;
  // Has to come before the columns go, because RemoveColumn drops the delays without writing them
  // into the blocks.
  _engine.KeepDelays();
  for (Chunk* chunk : _container.World()->GetAllChunks()) {
    if (isResting) {
      OnColumnLeaves(*chunk);
    } else if (chunk->Sections().HasCells()) {
      // AddChunkToRedstone registers every plate and hook again, so their managers are first told
      // that the column leaves.
      if (_container.PressurePlateManager()) _container.PressurePlateManager()->OnColumnLeaves(*chunk);
      if (_container.TripwireHookManager()) _container.TripwireHookManager()->OnColumnLeaves(*chunk);
      // Queues the column only because _isResting already has its new value here.
      AddChunkToRedstone(*chunk, FindSpecialBlocks(chunk->Sections().Cells).Circuits);
    }
  }
  // What waited belongs to the time before the switch. _columns is left alone: when circuits stop,
  // OnColumnLeaves has taken out each loaded column, and when they start, it has just been filled
  // for the next tick.
  _isDue = false;
  _changes.clear();
  _activations.clear();
}

// --- What waits for the next tick

void RedstoneManager::Activate(DimensionType dimension, Vector3i worldPos, const RedstoneActivationData& data) {
  if (_isResting) return;
  _activations.push_back({.WorldPos = worldPos, .Dimension = dimension, .Data = data});
  // The reference points into _activations and would dangle after another push_back.
  KeepPulse(_activations.back());
}

// A save may come before the next tick: the block of an observer says that its pulse is due, or its clock would stop.
void RedstoneManager::KeepPulse(const Activation& activation) {
  const BlockData old = _blockHelper->GetBlockData(activation.Dimension, activation.WorldPos);
  if (old.ItemId() != ItemId::Observer) return;
  BlockData block = old;
  // The upper four bits hold the activation, the lower four stay as they are: 5 becomes 5 + (2 <<
  // 4) = 37. When the column is loaded again, StartObserver finds the 2 there and plans the pulse.
  block.SetExtraData(uint8_t((old.ExtraData() & 15) | RedstoneBehaviour::CHARGED << 4));
  // A second activation before the tick finds the mark in place and writes nothing.
  if (block.SameBytes(old)) return;
  const IRedstoneBlockHelper::Edit edit{.WorldPos = activation.WorldPos, .Old = old, .New = block};
  _blockHelper->SetBlocks(BlockHelper::WorldToChunk2iPosition(activation.WorldPos, activation.Dimension), {&edit, 1});
}

void RedstoneManager::BreakCircuit(DimensionType dimension, Vector3i hookPos) {
  if (!_isResting)
    _activations.push_back({.WorldPos = hookPos, .Dimension = dimension, .What = Activation::WireBroken, .Data = {}});
}

void RedstoneManager::OnBlockChanged(const BlockChangedData& changes) {
  if (_isResting) return;
  for (const BlockChangedDataItem& change : changes)
    if (!RedstoneEngine::IsMeaningless(change.OldData, change.NewData))
      _changes.push_back({change.WorldBlockPos, change.Dimension, change.OldData, change.NewData});
}

// Only marks the circuit tick as due; the work is done in RunTick. World tick 40 gives circuit
// tick 20, and 41 gives none. If two fall due before RunTick is called, they count as one.
void RedstoneManager::OnTick(int64_t tick) {
  if (_isResting || !_container.World()->IsWorldBuilded()) return;
  WatchWoodenButtons();
  if (tick % 2 != 0) return;
  _redstoneTick = tick / 2;
  _isDue = true;
}

// Whatever lies on a wooden button holds it down.
void RedstoneManager::WatchWoodenButtons() {
  auto tell = [&](const RedstoneComponent& button, bool isThere) {
    _activations.push_back({.WorldPos = button.WorldPos,
                            .Dimension = button.Column->Corner.Dimension,
                            .What = isThere ? Activation::ItemCame : Activation::ItemWent,
                            .Data = {}});
  };
  _engine.Parts().ForEachColumn([&](const RedstoneColumn& column) {
    // Columns without wooden buttons are passed over before their chunk is even looked up.
    const Chunk* chunk = column.WoodenButtons > 0 ? _container.World()->GetChunk(column.Corner) : nullptr;
    if (!chunk) return;
    std::vector<const RedstoneComponent*> pressed;
    for (const DropableItem* item : chunk->ChunkItems) {
      const Vector3i place = ToV3i(item->ItemPosition);
      const RedstoneComponent* button = _engine.Find(column.Corner.Dimension, place);
      // An item in this chunk's list may lie in a cell of another column. Only buttons of this
      // column count, since only they are compared below.
      if (button && button->Column == &column && button->Block.ItemId() == ItemId::Wooden_Button)
        pressed.push_back(button);
    }
    // All items are gathered first, because a button is let go only when none of them lies on it.
    // Parts may contain empty slots.
    for (const RedstoneComponent* button : column.Parts) {
      if (!button || button->Block.ItemId() != ItemId::Wooden_Button) continue;
      const bool isThere = std::ranges::find(pressed, button) != pressed.end();
      if (isThere != button->HasItem) tell(*button, isThere);
    }
  });
}

// --- Columns

void RedstoneManager::AddChunkToRedstone(Chunk& chunk, std::span<const uint16_t> cells) {
  // Registers the observers, hooks and plates of a column with their managers, even while circuits
  // rest; only the queueing for the engine depends on that.
  const DimensionType dimension = chunk.WorldPos().Dimension;
  for (const uint16_t cell : cells) {
    const BlockData block = chunk.GetBlockUnsafe(cell);
    // A cell is a packed place within the column; the column's own position makes it a place in
    // the world.
    const Vector3i place = ToV3i(int(cell)) + chunk.WorldPos().Pos;
    const ItemId id = block.ItemId();
    if (id == ItemId::Observer && _container.ObserverManager())
      _container.ObserverManager()->DeserializeObserver(dimension, block.FaceDirection(), place);
    if (id == ItemId::Tripwire_Hook && _container.TripwireHookManager())
      _container.TripwireHookManager()->Register(dimension, place, block.OverlayDirection());
    if (Is::PressurePlate(id) && _container.PressurePlateManager())
      _container.PressurePlateManager()->RegisterPressurePlate(dimension, place, id);
  }
  // The cells are copied because the caller's list may be gone by the next tick, as in
  // OnRulesChanged, where it is a temporary. The chunk is kept by its corner and looked up again
  // in RunTick, for it may have left by then.
  if (!_isResting) _columns.push_back({.Corner = chunk.WorldPos(), .Cells = {cells.begin(), cells.end()}});
}

// The places of a column's parts. One whose parts have not been taken in, or have just left, keeps its list.
std::vector<Vector3i> RedstoneManager::Pivots(const Chunk& chunk) const {
  const RedstoneColumn* column = _engine.Parts().FindColumn(chunk.WorldPos());
  if (!column) return chunk.RedstoneComponentPivots;
  std::vector<Vector3i> places;
  for (const RedstoneComponent* part : column->All()) places.push_back(part->WorldPos);
  return places;
}

void RedstoneManager::OnRecord() { _engine.KeepDelays(); }
// Has to happen before OnColumnLeaves for the same chunk, which discards the delays.
void RedstoneManager::OnChunkLeaving(Chunk& chunk) { _engine.KeepDelays(chunk.WorldPos()); }

void RedstoneManager::OnColumnLeaves(Chunk& chunk) {
  // Has to precede RemoveColumn, after which the engine no longer knows the places.
  chunk.RedstoneComponentPivots = Pivots(chunk);  // the column is saved next
  // A column still waiting would otherwise be added twice if it came back before the next tick.
  std::erase_if(_columns, [&](const Column& column) { return column.Corner == chunk.WorldPos(); });
  _engine.RemoveColumn(chunk.WorldPos());
}

// --- The tick

void RedstoneManager::RunTick() {
  if (!std::exchange(_isDue, false)) return;
  _engine.Begin();
  // The queue is taken out whole, so a column that arrives during the loop waits for the next
  // tick.
  for (const Column& column : std::exchange(_columns, {}))
    if (Chunk* chunk = _container.World()->GetChunk(column.Corner)) {
      // From here on the engine knows the places, and Pivots asks it instead of the chunk.
      _engine.AddColumn(column.Corner, column.Cells, std::exchange(chunk->RedstoneComponentPivots, {}));
      if (_container.PressurePlateManager()) _container.PressurePlateManager()->FindItems(*chunk);
    }
  _engine.RefreshColumns();

  // Swapping two lists keeps their storage from tick to tick, and changes that come in during the
  // loop go into the other list, for the next tick.
  _takenChanges.clear();
  _takenChanges.swap(_changes);
  for (const Change& change : _takenChanges)
    _engine.OnBlockChanged(change.Dimension, change.WorldPos, change.Old, change.New);

  // Activations follow the block changes, so that a lever placed and thrown between two ticks is
  // already a part when its activation looks for it. If the part has gone meanwhile, the
  // activation is dropped.
  _takenActivations.clear();
  _takenActivations.swap(_activations);
  for (const Activation& activation : _takenActivations) {
    RedstoneComponent* part = _engine.Find(activation.Dimension, activation.WorldPos);
    if (!part) continue;
    if (activation.What == Activation::Switched)
      _engine.Activate(*part, activation.Data);
    else if (activation.What == Activation::WireBroken)
      _engine.BreakCircuit(*part);
    else
      _engine.LayItem(*part, activation.What == Activation::ItemCame);
  }
  _engine.Run();
  if (DebugContainer::RedstoneSignsEnabled)
    _debugSigns.Show(_engine.Parts());
  else
    _debugSigns.Clear();

  // Mechanisms move only after the engine has finished. The block changes they cause are queued
  // and reach the circuits in the next tick.
  _engine.TakeActions(_actions);
  // The try stands inside the loop: one mechanism that fails does not hold up the rest. Only the
  // first failure is logged.
  for (const RedstoneEngine::Action& action : _actions) try {
      Do(action);
    } catch (...) {
      if (!std::exchange(_hasLogged, true)) Core::DebugQel::LogCaught("The mechanism at " + action.WorldPos.ToString());
    }
}

// Carries out what a mechanism does, in the world as it is now.
void RedstoneManager::Do(const RedstoneEngine::Action& action) {
  // Binds by position, so it depends on the order of the fields in Action.
  const auto [dimension, place, kind, isOn] = action;
  IWorld& world = *_container.World();
  ITileEntityManager* hub = _container.TileEntityManager();
  // Read anew, since an earlier action of this tick may have changed or removed the block.
  const BlockData block = world.GetBlock(dimension, place);
  switch (kind) {
    case RedstoneKind::Door:
      // OpenCloseDoor only toggles, hence the comparison: a closed door with power is opened, an
      // open one with power is left alone.
      if (Door* door = hub->GetDoor(dimension, place); door && door->IsClosed() == isOn) door->OpenCloseDoor();
      return;
    case RedstoneKind::Trapdoor:
      if (TrapdoorHelper::IsTrapdoor(block.ItemId()) && TrapdoorHelper::IsTrapdoorOpen(block) != isOn)
        TrapdoorHelper::UseTrapdoor(dimension, place, _container, nullptr);
      return;
    case RedstoneKind::FenceGate:  // IsFenceGateOpen is true for a shut gate
      if (IsFenceGate(block.ItemId()) && IsFenceGateOpen(block) == isOn) UseFenceGate(dimension, place, _container);
      return;
    case RedstoneKind::Hopper:
      // Power stops a hopper; it works again when the power goes.
      if (Hopper* hopper = hub->GetHopper(dimension, place))
        hopper->Enable = !isOn;
      else
        Core::DebugQel::LogError("cant find hopper");
      return;
    case RedstoneKind::Tnt:
      if (isOn && block.ItemId() == ItemId::TNT) Block::IgniteTNT(dimension, place, _container, nullptr);
      return;
    case RedstoneKind::PlainRail:
      // Called both when power comes and when it goes; isOn is not passed on.
      if (block.ItemId() == ItemId::Rail) BlockRail::Switch(world, dimension, place);
      return;
    case RedstoneKind::Dropper:
      // Dispensers are of this kind too and are handled through their Dropper base. isOn needs no
      // test, as RunDropper acts only when power comes.
      if (Dropper* dropper = block.ItemId() == ItemId::Dispenser ? hub->GetDispenser<Dropper>(dimension, place)
                                                                 : hub->GetDropper(dimension, place))
        dropper->Eject();
      return;
    case RedstoneKind::Piston:
      // May repeat the state the piston already has, because LookPiston also answers a piston that
      // merely asks.
      if (PistonEngine* piston = hub->GetPiston(dimension, place)) isOn ? piston->On() : piston->Off();
      return;
    // Lamps, for example, end up here if at all: the engine changes their block itself and asks
    // for no action.
    default:
      return;
  }
}

// --- Questions

const RedstoneComponent* RedstoneManager::GetRedstone(DimensionType dimension, Vector3i worldPos) const {
  // Null where there is no part, and everywhere while circuits rest. The part belongs to the
  // engine and may be gone after a later tick or when its column leaves.
  return _engine.Find(dimension, worldPos);
}
bool RedstoneManager::IsRedstone(BlockData block) const {
  // Judges by the block alone, whether or not the engine has taken it in yet.
  return !_isResting && RedstoneSet::GetKind(block) != RedstoneKind::None;
}
bool RedstoneManager::IsPoweredRedstone(BlockData block) const {
  return !_isResting && RedstoneSet::IsPoweredRedstoneItemId(block.ItemId());
}

}  // namespace Qel::Quarvo
