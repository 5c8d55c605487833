/*
 * Runs the circuits in ticks over a set of work lists. Block changes, loaded columns and
 * activations add, update or remove parts and queue those they concern; a bit in Queued keeps a
 * part from standing twice in a list. Begin opens a tick and Run carries it out: it runs the due
 * delays, settles connections and power, lets queued parts look at their inputs, and writes
 * changed blocks last. RefreshColumns decides which parts must rest, and shifts their clocks when
 * they wake. What mechanisms and pistons shall do is gathered until TakeActions fetches it.
 */
#include "mechanics/circuits/RedstoneEngine.h"

#include <algorithm>
#include <tuple>

#include "blocks/Is.h"
#include "core/DebugQel.h"
#include "helpers/values/DirectionExtension.h"
#include "mechanics/circuits/RedstoneSet.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"

namespace Qel::Quarvo {

using Kind = RedstoneKind;
using Part = RedstoneComponent;
using namespace RedstoneSides;
using RedstoneSet::ForEachInput;

namespace {

constexpr int SIDES = Part::SIDES;
// How a wire's block names its connections: these bits, and four higher those that climb.
constexpr uint8_t CONNECTIONS[4] = {8, 4, 2, 1};

constexpr Vector3i LocalPlace(const Part& part) { return ToV3i(int(part.Cell)); }

// Whether a part gives power to others than wires and rails, which solid blocks power only when they are strong.
bool HasPower(const Part& part) {
  // WeighStrong and WeighWeak keep the state of a solid block in these two flags; its Power does
  // not count here.
  return RedstoneSet::IsSolid(part.Kind) ? part.IsStrong || part.IsWeak : part.Power != 0;
}

// The sides to which a wire points, as bits: to what it is connected with, else to what it could work on; and straight
// through.
int DirectionsOf(const Part& wire, int connections) {
  int directions = 0;
  for (int side = 0; side < 4; ++side) {
    const Part* near = wire.Near[side];
    const bool isCandidate = near && (RedstoneSet::IsSolid(near->Kind) || RedstoneSet::IsPureMechanism(near->Kind));
    if (connections ? (connections | connections >> 4) & CONNECTIONS[side] : isCandidate) directions |= 1 << side;
  }
  // A wire with a single direction points the other way, too. Connected only to the east (bit 4),
  // it has directions 2 and returns 2 | 8 = 10, east and west. With no direction or with several,
  // nothing is added.
  for (int side = 0; side < 4; ++side)
    if (directions == 1 << side) return directions | 1 << OPPOSITE[side];
  return directions;
}

// A dropper sees nothing while its delay runs.
bool IsFrozen(const Part& part) { return part.Kind == Kind::Dropper && part.Due != 0; }

// One form of a part becomes another: this change is the engine's own doing.
bool IsOwnChange(BlockData from, BlockData to) {
  using enum KitloCore::ItemId;
  const ItemId was = from.ItemId(), is = to.ItemId();
  auto isPair = [&](ItemId a, ItemId b) { return (was == a && is == b) || (was == b && is == a); };
  if (was == Redstone && is == Redstone) return true;
  // Of a comparator's additional data only the lowest bit has to stay the same, and it must face
  // the same way. The other bits may change.
  if (was == Redstone_Comparator && is == Redstone_Comparator)
    return ((from.AdditionalData() ^ to.AdditionalData()) & 1) == 0 && from.FaceDirection() == to.FaceDirection();
  return isPair(Inactive_Redstone_Lamp, Active_Redstone_Lamp) ||
         (isPair(Redstone_Repeater_inactive, Redstone_Repeater_active) &&
          from.AdditionalData() == to.AdditionalData() && from.FaceDirection() == to.FaceDirection()) ||
         (isPair(Redstone_Torch_inactive, Redstone_Torch_active) && from.OverlayDirection() == to.OverlayDirection());
}

// OnBlockChanged compares this pair with the part's own. When they differ, the part is removed and
// added anew instead of being updated.
std::pair<uint8_t, uint8_t> Orientation(Kind kind, BlockData block) {  // back and front
  const auto side = [](Direction direction) {
    // Values from Default upwards name no side and could not be used as an index into Near.
    return direction < Direction::Default ? uint8_t(direction) : Part::NO_SIDE;
  };
  const Direction face = block.FaceDirection(), overlay = block.OverlayDirection();
  switch (kind) {
    case Kind::Lever:
    case Kind::Button:
    case Kind::Hook:
      return {side(overlay), Part::NO_SIDE};
    case Kind::Torch:
      return {overlay == Direction::None ? uint8_t(DOWN) : side(overlay), Part::NO_SIDE};
    case Kind::Repeater:
    case Kind::Comparator:
    case Kind::Observer:
      return {side(face), side(Anti(face))};
    case Kind::Piston:
      return {Part::NO_SIDE, side(face)};
    default:
      return {Part::NO_SIDE, Part::NO_SIDE};
  }
}

}  // namespace

// --- What the kinds use

void RedstoneEngine::Enqueue(Part& part, List list) {
  // Whoever empties a list must clear this bit for its parts, as TakeEach does. A part whose bit
  // stayed set would not get into that list again.
  if (part.Queued & list) return;
  part.Queued |= list;
  Of(list).push_back(&part);
}

void RedstoneEngine::Touch(Part& part) {
  if (part.Kind == Kind::Wire) return Enqueue(part, Wires);
  if (part.Kind == Kind::Rail) return Enqueue(part, Rails);
  // Lamps and droppers enter both lists: they are weighed like other solid blocks and also look at
  // their inputs. An opaque block is only weighed.
  if (RedstoneSet::IsSolid(part.Kind)) Enqueue(part, Solids);
  if (part.Kind != Kind::Opaque) Enqueue(part, Looking);
}

void RedstoneEngine::Look(Part& part) { Enqueue(part, Looking); }

void RedstoneEngine::Keep(Part& part) { Enqueue(part, Written); }

void RedstoneEngine::Show(Part& part) {
  // The mark stays until Write takes it, so a Keep later in the same tick does not turn the news
  // back into a silent write.
  part.IsNews = true;
  Enqueue(part, Written);
}

void RedstoneEngine::Spread(Part& part) {
  for (int side = 0; side < SIDES; ++side) {
    Part* near = part.Near[side];
    if (!near) continue;
    // Comparators read what is beside them, and repeaters are locked from there, without being given anything.
    if (part.Out >> side & 1 || near->Kind == Kind::Comparator ||
        (part.Kind == Kind::Repeater && near->Kind == Kind::Repeater))
      Touch(*near);
  }
}

void RedstoneEngine::SetPower(Part& part, uint8_t power) {
  // An unchanged power stops here, so that neighbours are not touched and nothing is written for
  // it.
  if (part.Power == power) return;
  part.Power = power;
  Show(part);
  Spread(part);
}

bool RedstoneEngine::IsPowered(const Part& part) const {
  bool isPowered = false;
  ForEachInput(part, [&](const Part& from, int) { isPowered |= HasPower(from); });
  return isPowered;
}

void RedstoneEngine::Plan(Part& part, int ticks, int value) {
  // A plan made between Begin and the running of the delays counts the current tick as its first.
  // With _now at 100 and 2 ticks it is due at 101; made later in the tick, at 102.
  _scheduler.TellOnce(part, _now + ticks - int(_isBeforePlans), uint8_t(value));
}

void RedstoneEngine::Act(const Part& part, bool isOn) {
  _actions.push_back({part.Column->Corner.Dimension, part.WorldPos, part.Kind, isOn});
}

void RedstoneEngine::Poll(Part& part, bool isPolled) {
  // Without this test a part could stand twice in _polled. Run merely queues the polled parts
  // while it walks that list, so a part may call this from its own look.
  if (part.IsPolled == isPolled) return;
  part.IsPolled = isPolled;
  if (isPolled)
    _polled.push_back(&part);
  else
    std::erase(_polled, &part);
}

// Mechanisms first, then pistons, each by place: so it does not matter in which order their columns came.
void RedstoneEngine::TakeActions(std::vector<Action>& actions) {
  actions.clear();
  // The caller's emptied vector becomes the new _actions, so the two can pass their memory back
  // and forth from tick to tick.
  actions.swap(_actions);
  std::ranges::sort(actions, {}, [](const Action& action) {
    const Vector3i p = action.WorldPos;
    return std::tuple(action.Kind == Kind::Piston, action.Dimension, p.y, p.x, p.z);
  });
}

template <class F>
void RedstoneEngine::Guard(const Part& part, F run) {
  try {
    run();
  } catch (...) {
    // A part that throws must not stop the tick for the others. What it changed before that stays
    // as it is, and after the first logged failure _hasLogged keeps later ones silent.
    if (!std::exchange(_hasLogged, true)) Core::DebugQel::LogCaught("The circuit at " + part.WorldPos.ToString());
  }
}

// --- Parts come, change and go

RedstoneComponent& RedstoneEngine::Add(DimensionType dimension, Vector3i worldPos, BlockData block, Kind kind) {
  Part& part = _parts.Add(dimension, worldPos);
  part.Kind = kind;
  part.Block = block;
  std::tie(part.Back, part.Front) = Orientation(kind, block);
  RedstoneColumn& column = *part.Column;
  // With the first part of a column its state has to be read, because MustRest is asked below. A
  // column without light is also noted in _unlit, which RefreshColumns goes through until the
  // light is there.
  if (column.Count == 1) {
    column.State = _blocks.GetColumn(column.Corner);
    if (!column.State.HasLight) _unlit.push_back(column.Corner);
  }
  part.IsResting = column.MustRest(part);
  part.Rested = _now;
  if (kind != Kind::Opaque) {  // it starts as its block says
    part.Power = uint8_t(block.RedstonePower());
    // Anything but 0 in the upper four bits counts as fully on: an extra byte of 0x3A starts with
    // an activation of 15. KeepDelays may have saved another number there; Start can still read it
    // from part.Block.
    part.Activation = block.ExtraData() >> 4 ? Part::FULL : uint8_t(0);
  }
  if (block.ItemId() == ItemId::Wooden_Button) ++column.WoodenButtons;
  Guard(part, [&] {
    if (const auto start = RedstoneBehaviour::Of(kind).Start) start(*this, part);
  });
  if (kind != Kind::Opaque && block.ExtraData() != part.ExtraData()) Enqueue(part, Written);

  Enqueue(part, Linked);
  Touch(part);
  DisturbNeighbours(part);
  // This may call Add again for solid blocks around. The part is set up and queued by then.
  AddSolidsOf(part);
  return part;
}

void RedstoneEngine::AddSolidsOf(const Part& part) {
  const uint8_t sides = RedstoneSet::SolidSides(part);
  for (int side = 0; side < SIDES; ++side) {
    if (!(sides >> side & 1) || part.Near[side]) continue;
    const DimensionType dimension = part.Column->Corner.Dimension;
    const Vector3i place = part.WorldPos + STEPS[side];
    const BlockData block = _blocks.GetBlockData(dimension, place);
    // A block that is a part of another kind, such as a lamp, is added by itself.
    if (RedstoneSet::GetKind(block) == Kind::None && RedstoneSet::IsSuitableOpaqueBlock(block))
      Add(dimension, place, block, Kind::Opaque);
  }
}

void RedstoneEngine::Remove(Part& part) {
  // Everything that needs the part's neighbours, links and column comes before _parts.Remove.
  // Pointers to the part may still stand in the lists, which is why those who work through them
  // pass over parts of Kind None.
  DisturbNeighbours(part);
  Unlink(part);
  Poll(part, false);
  if (part.Block.ItemId() == ItemId::Wooden_Button) --part.Column->WoodenButtons;
  _parts.Remove(part);
}

bool RedstoneEngine::IsNearCircuit(DimensionType dimension, Vector3i p) const {
  // A block at the border of a column also touches the next one, and in a corner up to four
  // columns count. For x = -1 the local x is 15 and the corner -16, so the columns at -16 and 0
  // are looked up.
  const int x = p.x & 15, z = p.z & 15;
  for (int dx = x == 0 ? -1 : 0; dx <= int(x == 15); ++dx)
    for (int dz = z == 0 ? -1 : 0; dz <= int(z == 15); ++dz)
      if (_parts.FindColumn({(p.x & ~15) + dx * 16, (p.z & ~15) + dz * 16, dimension})) return true;
  return false;
}

void RedstoneEngine::DisturbNeighbours(const Part& part) {
  for (Part* near : part.Near) {
    if (!near) continue;
    Enqueue(*near, Linked);
    Touch(*near);
  }
  Disturb(part.Column->Corner.Dimension, part.WorldPos);
}

void RedstoneEngine::Disturb(DimensionType dimension, Vector3i p) {
  const RedstoneColumn* column = _parts.FindColumn(BlockHelper::WorldToChunk2iPosition(p, dimension));
  auto at = [&](Vector3i step) {
    if (column) {
      // One step over the border gives local values such as -1 or 16, so column->Find has to
      // accept places outside its own column. ConnectRail and ConnectSide need the same from it.
      const Vector3i local = BlockHelper::WorldToBlockArrayPos(p) + step;
      return column->Find(local.x, local.y, local.z);
    }
    return _parts.Find(dimension, p + step);
  };
  auto renew = [&](Part* part) {
    if (part && (part->Kind == Kind::Wire || part->Kind == Kind::Rail)) Enqueue(*part, Linked);
  };
  // These 15 places hold the wires whose connections can depend on p: ConnectSide looks for
  // partners beside a wire at three heights, and for stairs it also reads the blocks above, below
  // and beside it.
  renew(at({}));
  renew(at(STEPS[UP]));
  renew(at(STEPS[DOWN]));
  for (int side = 0; side < 4; ++side)
    for (int height = -1; height <= 1; ++height) renew(at(STEPS[side] + Vector3i(0, height, 0)));
}

void RedstoneEngine::AddColumn(const Chunk2i& corner, std::span<const uint16_t> cells,
                               std::span<const Vector3i> pivots) {
  // The columns around are looked at again as well, since their state can depend on whether this
  // one is there.
  _toRefresh.push_back(corner);
  for (const Vector2i step : Chunk::LINK_STEPS)
    _toRefresh.push_back({corner.Pos + Vector2i(step.x * 16, step.z * 16), corner.Dimension});
  const Vector3i origin(corner.Pos.x, 0, corner.Pos.z);
  for (const uint16_t cell : cells) {
    const Vector3i place = origin + ToV3i(int(cell));
    const BlockData block = _blocks.GetBlockData(corner.Dimension, place);
    const Kind kind = RedstoneSet::GetKind(block);
    if (kind != Kind::None && !Find(corner.Dimension, place)) Add(corner.Dimension, place, block, kind);
  }
  for (const Vector3i place : pivots) {
    // The first test is not 0 for heights below 0 or above 127, so -1 and 128 are passed over,
    // just like places in other columns.
    if (place.y & ~127 || (place.x & ~15) != corner.Pos.x || (place.z & ~15) != corner.Pos.z) continue;
    const BlockData block = _blocks.GetBlockData(corner.Dimension, place);
    if (RedstoneSet::GetKind(block) == Kind::None && RedstoneSet::IsSuitableOpaqueBlock(block) &&
        !Find(corner.Dimension, place))
      Add(corner.Dimension, place, block, Kind::Opaque);
  }
  // Only needed while RefreshColumns is put off. Otherwise it will look at the column without
  // delay.
  RedstoneColumn* column = _now < _nextRefresh ? _parts.FindColumn(corner) : nullptr;
  if (!column) return;
  // A state that differs from this empty one later gets the column into _refreshed, from where its
  // parts can wake.
  column->State = {};  // its parts rest until RefreshColumns has looked at the column
  for (Part* part : column->Parts)
    if (part && column->MustRest(*part)) Rest(*part);
}

void RedstoneEngine::KeepDelays(const RedstoneColumn& column) {
  for (Part* part : column.Parts) {
    if (!part || (part->Kind != Kind::Repeater && part->Kind != Kind::Comparator)) continue;
    const uint8_t plain = part->Activation;
    // The delay of a resting part has stood still since it went to rest, so it is saved as of the
    // tick before: with Rested at 50, as of 49. Activation holds the saved form just while it is
    // compared and the writer is handed the part; then the plain value returns, and the circuit
    // runs on undisturbed.
    part->Activation = RedstoneBehaviour::ActivationForSaves(*part, part->IsResting ? part->Rested - 1 : _now);
    if (part->Block.ExtraData() != part->ExtraData()) _writer.Add(*part, false);
    part->Activation = plain;
  }
  _writer.Flush();
}

void RedstoneEngine::KeepDelays() {
  _parts.ForEachColumn([&](const RedstoneColumn& column) { KeepDelays(column); });
}

void RedstoneEngine::KeepDelays(const Chunk2i& corner) {
  if (const RedstoneColumn* column = _parts.FindColumn(corner)) KeepDelays(*column);
}

void RedstoneEngine::RemoveColumn(const Chunk2i& corner) {
  _nextRefresh = 0;  // refresh at once: circuits that crossed this column must rest
  for (const Vector2i step : Chunk::LINK_STEPS)
    _toRefresh.push_back({corner.Pos + Vector2i(step.x * 16, step.z * 16), corner.Dimension});
  // All() is called once, before the first removal. Walking column->Parts itself would mean
  // reading a list that Remove is changing.
  if (const RedstoneColumn* column = _parts.FindColumn(corner))
    for (Part* part : column->All()) Remove(*part);
}

bool RedstoneEngine::IsMeaningless(BlockData from, BlockData to) {
  if (RedstoneSet::GetKind(from) != Kind::None || RedstoneSet::GetKind(to) != Kind::None) return false;
  if (RedstoneSet::IsComparatorInput(from.ItemId()) || RedstoneSet::IsComparatorInput(to.ItemId())) return false;
  // What is neither a part nor read by comparators still matters as a solid block that carries
  // power, and as a block that lets wires connect over stairs or cuts them off. If these four
  // answers stay the same, the change can be passed over.
  auto rules = [](BlockData block) {
    return std::tuple(RedstoneSet::IsSuitableOpaqueBlock(block), RedstoneSet::CouldSpreadSignalUp(block),
                      RedstoneSet::CouldSpreadSignalDown(block), RedstoneSet::IsBlockerForSpreadingSignalDown(block));
  };
  return rules(from) == rules(to);
}

void RedstoneEngine::Update(Part& part, BlockData block) {
  // The delay and the turn are handled while part.Block still holds the old block; after the
  // assignment isTurned would come out false.
  if (part.Kind == Kind::Repeater) RedstoneBehaviour::SetDelay(*this, part, block);
  const bool isTurned = part.Kind == Kind::Rail && part.Block.AdditionalData() != block.AdditionalData();
  part.Block = block;
  // The extra data of a part's block is the engine's; others may have cleared it. Nobody needs to hear that it comes
  // back.
  if (part.Kind != Kind::Opaque && block.ExtraData() != part.ExtraData()) Enqueue(part, Written);
  if (isTurned) Disturb(part.Column->Corner.Dimension, part.WorldPos);
  // Connect compares the new additional data with the real connections and, unless the wire rests,
  // shows the wire again when they differ.
  if (part.Kind == Kind::Wire) Enqueue(part, Connected);
  Touch(part);
}

// The recorded blocks decide what happens to the part; what is built is read from the world.
void RedstoneEngine::OnBlockChanged(DimensionType dimension, Vector3i place, BlockData from, BlockData to) {
  Part* part = Find(dimension, place);
  const bool isOwn = IsOwnChange(from, to);
  // The block already shows what the part holds, as when the engine's own write is reported back.
  // Going on would queue the part for nothing.
  if (part && isOwn && to.ExtraData() == part->ExtraData() && to.AdditionalData() == part->Block.AdditionalData())
    return;
  if (!part && RedstoneSet::GetKind(to) == Kind::None && !IsNearCircuit(dimension, place)) return;
  const BlockData block = _blocks.GetBlockData(dimension, place);
  const Kind kind = RedstoneSet::GetKind(block);
  const bool isSolid = kind == Kind::None && RedstoneSet::IsSuitableOpaqueBlock(block);

  const ItemId was = from.ItemId(), is = to.ItemId();
  const bool isKept = isOwn || was == is || (Is::PistonBase(was) && Is::PistonBase(is));
  // An update keeps the part's links, running delay and clocks. A part that is removed and added
  // again starts afresh from its block.
  if (part && isKept && part->Kind == kind && Orientation(kind, block) == std::pair(part->Back, part->Front))
    return Update(*part, block);
  if (part && part->Kind == Kind::Opaque && isSolid) {
    part->Block = block;
  } else {
    if (part) Remove(*part);
    // A solid block becomes a part when another part is within reach.
    auto isReached = [&](Vector3i at, bool orSolid) {
      return std::ranges::any_of(_parts.GetRedstoneNeighbours(dimension, at, Vector3i::Directions27),
                                 [&](const Part* near) { return orSolid || !RedstoneSet::IsSolid(near->Kind); });
    };
    // A solid block also counts when it is two steps from a part that is not solid, with another
    // part between them: a stone beside a solid part that has a wire at its side is added. A stone
    // among solid parts that have nothing else near is not.
    auto isReachedFurther = [&] {
      return std::ranges::any_of(_parts.GetRedstoneNeighbours(dimension, place, Vector3i::Directions27),
                                 [&](const Part* near) { return isReached(near->WorldPos, false); });
    };
    if (kind != Kind::None)
      Add(dimension, place, block, kind);
    else if (isSolid && isReached(place, true) && (isReached(place, false) || isReachedFurther()))
      Add(dimension, place, block, Kind::Opaque);
  }
  // Needed even if no part was added or removed here: a block that is no part, or one solid block
  // in place of another, can still open or cut stairs of wires.
  Disturb(dimension, place);
  // Comparators read containers up to two blocks away.
  if (RedstoneSet::IsComparatorInput(was) || RedstoneSet::IsComparatorInput(is))
    for (int side = 0; side < 4; ++side)
      for (int distance = 1; distance <= 2; ++distance)
        if (Part* near = Find(dimension, place + STEPS[side] * distance); near && near->Kind == Kind::Comparator)
          Look(*near);
}

// --- Columns around

void RedstoneEngine::Wake(Part& part) {
  part.IsResting = false;
  // Time stands still for a resting part, so its ticks move on by the length of the rest. Rested
  // at 100 and woken at 130, a delay due at 105 becomes due at 135 and still has its 5 ticks to
  // go.
  const int32_t rest = _now - part.Rested;
  if (part.Kind != Kind::Rail) part.Since += rest;
  // Here 0 means that it has not switched, so it must not become a tick.
  if (part.Switched) part.Switched += rest;
  part.Until += rest;
  if (part.Due) _scheduler.TellOnce(part, part.Due + rest, part.Planned);
  Enqueue(part, Linked);
  Touch(part);
  // IsResting is already false at this point; otherwise Activate would just store the activation
  // again.
  if (!std::exchange(part.IsWaiting, false)) return;
  Activate(part, {.Data = part.Waiting, .AditionalDataForChestCarts = part.WaitingLevel});
}

// Answers whether the column's light or neighbours are others now. RefreshParts() follows.
bool RedstoneEngine::RefreshColumn(RedstoneColumn& column) {
  const IRedstoneBlockHelper::ColumnState state = _blocks.GetColumn(column.Corner);
  // A corner may stand in _toRefresh several times. While the state stays the same, later looks
  // end here, and the column is not put into _refreshed again.
  if (state == column.State) return false;
  column.State = state;
  _refreshed.push_back(&column);
  return true;
}

void RedstoneEngine::Rest(Part& part) {
  // A second call must not move Rested, or Wake would shift the clocks by too little.
  if (part.IsResting) return;
  part.IsResting = true;
  part.Rested = _now;
}

void RedstoneEngine::Begin() {
  ++_now;
  _isBeforePlans = true;
}

// --- From outside

void RedstoneEngine::Activate(Part& part, const RedstoneActivationData& data) {
  if (part.IsResting) {
    // There is room for one activation: a later one replaces the one that waits.
    part.IsWaiting = true;
    part.Waiting = data.Data;
    part.WaitingLevel = data.AditionalDataForChestCarts;
    if (part.Kind == Kind::Observer) {  // the block keeps its pulse, so that a save does not lose it
      part.Activation = RedstoneBehaviour::CHARGED;
      Keep(part);
    }
    return;
  }
  Guard(part, [&] {
    if (const auto activate = RedstoneBehaviour::Of(part.Kind).Activate) activate(*this, part, data);
  });
}

// --- A tick

void RedstoneEngine::RefreshColumns() {
  // While the search is put off, both lists keep their entries for a later tick.
  if (_now < _nextRefresh) return;
  bool hasChanged = false;
  for (size_t i = 0; i < _toRefresh.size(); ++i)
    if (RedstoneColumn* column = _parts.FindColumn(_toRefresh[i])) {
      RefreshColumn(*column);
      // This counts even if the state is the same, because parts may have come or gone there and
      // the rings have to be searched again.
      hasChanged = true;
    }
  _toRefresh.clear();
  std::erase_if(_unlit, [&](const Chunk2i& corner) {
    RedstoneColumn* column = _parts.FindColumn(corner);
    if (column) hasChanged |= RefreshColumn(*column);
    return !column || column->State.HasLight;
  });
  if (hasChanged) RefreshParts();
}

// Parts rest and wake as their columns and rings tell them. Who rests does so before the connections are settled,
// because a wire at the border keeps those with land that is away.
void RedstoneEngine::RefreshParts() {
  // The parts are copied first because AddSolidsOf below may add new ones to the columns.
  std::vector<Part*> parts;
  for (const RedstoneColumn* column : _refreshed) {
    const std::vector<Part*> all = column->All();
    parts.insert(parts.end(), all.begin(), all.end());
  }
  _refreshed.clear();
  for (Part* part : parts) {
    if (part->Column->MustRest(*part)) Rest(*part);
    if (part->IsResting) AddSolidsOf(*part);
  }

  for (Part* part : _ofRestingRings) part->RingRests = false;
  // Parts held by a ring so far are asked again, as their own columns need not be among the
  // refreshed ones. If their ring still rests, RingRests is set again below and they sleep on. A
  // part that is listed twice does no harm, since it no longer rests after its first Wake.
  parts.insert(parts.end(), _ofRestingRings.begin(), _ofRestingRings.end());
  _ofRestingRings.clear();
  if (_rings.FindResting(_parts)) {
    SettleConnections();
    for (Part* part : _rings.FindDelays(_now)) {
      part->RingRests = true;
      Rest(*part);
      _ofRestingRings.push_back(part);
    }
    // While a huge circuit is loaded, it is not searched again for each of its columns.
    constexpr int PARTS_PER_TICK = 5000;
    // The division drops the remainder: after a search over 12000 parts in tick 100 the next one
    // comes in tick 102, while fewer than 5000 parts cause no pause.
    _nextRefresh = _now + _rings.SearchedCount() / PARTS_PER_TICK;
  }
  for (Part* part : parts)
    if (part->Kind != Kind::None && part->IsResting && !part->RingRests && !part->Column->MustRest(*part)) Wake(*part);
}

// A door that comes where power is waits for the next signal, which may come in the same tick.
void RedstoneEngine::FindPowerOfNewDoors() {
  const auto isNew = [](const Part* part) {
    return part->IsFresh && !part->IsResting && (part->Kind == Kind::Door || part->Kind == Kind::Trapdoor);
  };
  const std::vector<Part*>& looking = Of(Looking);
  if (std::ranges::none_of(looking, isNew)) return;
  // Settling before the delays run shows the door the power that was there already. A delay that
  // ends in this tick then reaches it as a change, when it looks again with the others.
  Settle();
  for (Part* part : looking)
    if (isNew(part)) LookNow(*part);
}

void RedstoneEngine::LookNow(Part& part) {
  Guard(part, [&] {
    if (const auto look = RedstoneBehaviour::Of(part.Kind).Look) look(*this, part);
  });
  // Set after the look, so that the part can tell its first look from later ones, and set even if
  // the look failed.
  part.IsFresh = false;
}

void RedstoneEngine::Run() {
  FindPowerOfNewDoors();
  // Plans made from here on, including those of the delays that run now, count their full number
  // of ticks.
  _isBeforePlans = false;
  _scheduler.RunJobs(_now, [&](Part& part) {
    Guard(part, [&] {
      if (const auto run = RedstoneBehaviour::Of(part.Kind).Run) run(*this, part, part.Planned);
    });
    Touch(part);
  });
  Settle();
  for (Part* part : _polled) Look(*part);
  std::vector<Part*>& looking = Of(Looking);
  // A look may queue more parts, which are appended and have their turn in this same loop; an
  // index survives the growth of the vector. The bit is cleared before the look so that the part
  // can be queued once more. Wires, rails and solid blocks touched here wait for the next Settle.
  for (size_t i = 0; i < looking.size(); ++i) {
    Part& part = *looking[i];
    part.Queued &= uint8_t(~Looking);
    // Resting and frozen parts lose their place in the list. Wake, or the Touch after a delay has
    // run, puts them back.
    if (part.Kind != Kind::None && !part.IsResting && !IsFrozen(part)) LookNow(part);
  }
  looking.clear();
  Write();
  _parts.Recycle();
}

template <class F>
void RedstoneEngine::TakeEach(List list, F visit) {
  std::vector<Part*>& parts = Of(list);
  // The visit may append to this very list, so the loop goes by index and rereads the size. As the
  // bit is cleared first, a part can come back during its own visit.
  for (size_t i = 0; i < parts.size(); ++i) {
    parts[i]->Queued &= uint8_t(~list);
    if (parts[i]->Kind != Kind::None) visit(*parts[i]);
  }
  parts.clear();
}

void RedstoneEngine::SettleConnections() {
  TakeEach(Linked, [&](Part& part) { Link(part); });
  TakeEach(Connected, [&](Part& wire) { Connect(wire); });
}

void RedstoneEngine::Settle() {
  // Each step needs the one before it. Linking queues wires for Connected, and says which blocks
  // are powered strongly. Wires connect to strongly powered blocks, so those are weighed before
  // connecting. Power runs along the finished connections, and only then is it known which blocks
  // the wires power weakly. Rails come last.
  TakeEach(Linked, [&](Part& part) { Link(part); });
  std::vector<Part*>& solids = Of(Solids);
  // The list is not emptied yet: the same blocks, and those that the wires touch meanwhile, are
  // weighed again for weak power.
  for (size_t i = 0; i < solids.size(); ++i)
    if (solids[i]->Kind != Kind::None) WeighStrong(*solids[i]);
  TakeEach(Connected, [&](Part& wire) { Connect(wire); });
  SettleWires();
  TakeEach(Solids, [&](Part& solid) { WeighWeak(solid); });
  SettleRails();
}

// --- Connections between parts

void RedstoneEngine::SetOut(Part& part, uint8_t out, uint8_t strong) {
  // A neighbour must hear of power that it no longer gets, too, so the bits that differ count, not
  // those that are set. The loop ends after the highest of them: for 4 it visits sides 0 to 2.
  const int changed = (part.Out ^ out) | (part.Strong ^ strong);
  part.Out = out;
  part.Strong = strong;
  for (int side = 0; changed >> side; ++side)
    if (changed >> side & 1 && part.Near[side]) Touch(*part.Near[side]);
}

void RedstoneEngine::Link(Part& part) {
  if (part.Kind == Kind::Wire) return Enqueue(part, Connected);
  if (part.Kind == Kind::Rail) return ConnectRail(part);
  int out = 0, strong = 0;
  for (int side = 0; side < SIDES; ++side) {
    const Part* near = part.Near[side];
    if (!near || !RedstoneSet::Gives(part, side, *near)) continue;
    out |= 1 << side;
    if (RedstoneSet::IsSolid(near->Kind) && RedstoneSet::GivesStrongly(part, side)) strong |= 1 << side;
  }
  SetOut(part, uint8_t(out), uint8_t(strong));
}

void RedstoneEngine::Unlink(Part& part) {
  for (; part.LinkCount > 0; --part.LinkCount) {
    Part& other = *part.Links[part.LinkCount - 1];
    Part** const end = other.Links + other.LinkCount;
    // The last link fills the gap, so the links stay packed in the first LinkCount places. Their
    // order may change.
    if (Part** const at = std::find(other.Links, end, &part); at != end) {
      *at = end[-1];
      --other.LinkCount;
    }
    Touch(other);
  }
}

void RedstoneEngine::Join(Part& a, Part& b) {
  // Unlink relies on both ends knowing each other, so if one has no room, neither gets the link.
  if (a.LinkCount == Part::MOST_LINKS || b.LinkCount == Part::MOST_LINKS) return;  // no such thing can be built
  a.Links[a.LinkCount++] = &b;
  b.Links[b.LinkCount++] = &a;
  // Only b is touched, because Connect and ConnectRail queue the part they are working on
  // themselves.
  Touch(b);
}

void RedstoneEngine::ConnectRail(Part& rail) {
  // Old links go at both ends first, or Join would enter the same pair twice.
  Unlink(rail);
  const DimensionType dimension = rail.Column->Corner.Dimension;
  const Vector3i local = LocalPlace(rail);
  for (int side = 0; side < 4; ++side)
    for (int height = -1; height <= 1; ++height) {
      const Vector3i step = STEPS[side] + Vector3i(0, height, 0), at = local + step;
      Part* other = rail.Column->Find(at.x, at.y, at.z);
      // Rails join only with their own kind of block, so a powered rail and an activator rail side
      // by side stay apart.
      if (other && other->Kind == Kind::Rail && other->Block.ItemId() == rail.Block.ItemId() &&
          _blocks.AreRailsConnected(dimension, rail.WorldPos, step))
        Join(rail, *other);
    }
  Touch(rail);
}

// Joins a wire with those on one side. Returns the bits by which its block names what it is connected with there.
int RedstoneEngine::ConnectSide(Part& wire, int side) {
  auto blockAt = [&](Vector3i step) {
    return _blocks.GetBlockData(wire.Column->Corner.Dimension, wire.WorldPos + step);
  };
  int bits = 0;
  if (Part* beside = wire.Near[side]) {
    const Kind kind = beside->Kind;
    // A repeater connects only in its own line. If it lies to the east (side 1), its back or front
    // must be 3, the side towards the wire.
    const bool isRow = beside->Back == OPPOSITE[side] || beside->Front == OPPOSITE[side];
    if (kind == Kind::Wire) Join(wire, *beside);
    if (kind == Kind::Wire || RedstoneSet::IsPower(kind) || kind == Kind::Block || kind == Kind::Comparator ||
        kind == Kind::Rail || (kind == Kind::Repeater && isRow) || (RedstoneSet::IsSolid(kind) && beside->IsStrong))
      bits |= CONNECTIONS[side];
  }
  const Vector3i at = LocalPlace(wire) + STEPS[side];
  Part *lower = wire.Column->Find(at.x, at.y - 1, at.z), *upper = wire.Column->Find(at.x, at.y + 1, at.z);
  // Rails one step lower or higher shape the wire's block but are not joined with it. A climbing
  // connection to the east is 4 << 4 = 64.
  if (lower && lower->Kind == Kind::Rail) bits |= CONNECTIONS[side];
  if (upper && upper->Kind == Kind::Rail) bits |= CONNECTIONS[side] << 4;
  // Stairs of wires: the block below the upper one passes the signal on, and nothing lies on the lower one.
  if (lower && lower->Kind == Kind::Wire && !RedstoneSet::IsBlockerForSpreadingSignalDown(blockAt(STEPS[side])) &&
      RedstoneSet::CouldSpreadSignalDown(blockAt(STEPS[DOWN]))) {
    Join(wire, *lower);
    bits |= CONNECTIONS[side];
  }
  // The same rule seen from the lower wire: nothing may block the place above it, and the block
  // beside it carries the upper wire.
  if (upper && upper->Kind == Kind::Wire && !RedstoneSet::IsBlockerForSpreadingSignalDown(blockAt(STEPS[UP])) &&
      RedstoneSet::CouldSpreadSignalDown(blockAt(STEPS[side]))) {
    Join(wire, *upper);
    bits |= CONNECTIONS[side] << 4;
  }
  return bits;
}

void RedstoneEngine::Connect(Part& wire) {
  Unlink(wire);
  int connections = 0;
  for (int side = 0; side < 4; ++side) connections |= ConnectSide(wire, side);
  Enqueue(wire, Wires);
  if (wire.IsResting) {  // its neighbours may not be loaded: keep the saved connections
    connections = wire.Block.AdditionalData();
  } else if (connections != wire.Block.AdditionalData()) {
    wire.Block.SetAdditionalData(uint8_t(connections));
    Show(wire);
  }
  const int directions = DirectionsOf(wire, connections);
  int out = 0;
  for (int side = 0; side < SIDES; ++side) {
    const Part* near = wire.Near[side];
    if (!near || !RedstoneSet::Gives(wire, side, *near)) continue;
    const bool isPointedAt = side == DOWN || directions >> side & 1;
    // Solid blocks and mechanisms get power only from a wire that points at them or lies on them.
    // Other takers, such as repeaters, need no pointing.
    if (isPointedAt || !(RedstoneSet::IsSolid(near->Kind) || RedstoneSet::IsMechanism(near->Kind))) out |= 1 << side;
  }
  // A wire gives no strong power, so WeighStrong passes over it and the block it lies on can
  // become only weak.
  SetOut(wire, uint8_t(out), 0);
}

// --- Solid blocks

void RedstoneEngine::WeighStrong(Part& solid) {
  if (IsFrozen(solid)) return;
  bool isStrong = false;
  // The side is seen from the giving part, as the bits in its Strong are.
  ForEachInput(solid, [&](const Part& from, int side) { isStrong |= from.Power != 0 && from.Strong >> side & 1; });
  if (isStrong == solid.IsStrong) return;
  // To parts other than wires and rails, strong and weak power are the same (see HasPower). A
  // change of strong is news to them only if the block is not weak as well; WeighWeak passes it
  // on.
  solid.IsChanged |= !solid.IsWeak;
  solid.IsStrong = isStrong;
  for (int side = 0; side < SIDES; ++side) {
    Part* near = solid.Near[side];
    if (!near || !(solid.Out >> side & 1)) continue;
    // Whether a wire connects to a solid block depends on IsStrong, so its connections must be
    // found again, not just its power.
    if (near->Kind == Kind::Wire) Enqueue(*near, Connected);
    if (near->Kind == Kind::Wire || near->Kind == Kind::Rail) Touch(*near);
  }
}

void RedstoneEngine::WeighWeak(Part& solid) {
  if (IsFrozen(solid)) return;
  bool isWeak = false;
  ForEachInput(solid, [&](const Part& from, int) { isWeak |= from.Kind == Kind::Wire && from.Power != 0; });
  solid.IsChanged |= isWeak != solid.IsWeak;
  solid.IsWeak = isWeak;
  if (!std::exchange(solid.IsChanged, false)) return;
  for (int side = 0; side < SIDES; ++side) {
    Part* near = solid.Near[side];
    // Wires and rails are left out because weak power does not reach them; WeighStrong has told
    // them what concerns them.
    if (near && solid.Out >> side & 1 && near->Kind != Kind::Wire && near->Kind != Kind::Rail) Look(*near);
  }
}

// --- Wires, rails and the blocks of the parts

void RedstoneEngine::SettleWires() {
  std::vector<Part*>& touched = Of(Wires);
  for (Part* wire : touched) {
    wire->Queued &= uint8_t(~Wires);
    if (wire->Kind != Kind::None && !wire->IsResting) _wires.Feed(*wire);
  }
  // Emptied before the spreading below: a wire that Spread queues would otherwise lose its entry
  // but keep its bit, and stay out of the list from then on.
  touched.clear();
  for (Part* wire : _wires.Settle()) {
    Show(*wire);
    // This also queues solid blocks that the wires power, in time for WeighWeak.
    Spread(*wire);
  }
}

void RedstoneEngine::SettleRails() {
  std::vector<Part*>& touched = Of(Rails);
  // The count is taken beforehand because Enqueue makes the list longer. Rails added here come
  // from a track that was just followed and need not be followed again.
  for (size_t i = 0, count = touched.size(); i < count; ++i)
    if (touched[i]->Kind != Kind::None)
      for (Part* rail : _rails.Track(*touched[i])) Enqueue(*rail, Rails);
  for (Part* rail : touched) {
    rail->Queued &= uint8_t(~Rails);
    // A resting rail keeps its power; the Touch in Wake brings it back here.
    if (rail->Kind == Kind::None || rail->IsResting) continue;
    const uint8_t power = _rails.FindPower(*rail);
    if (rail->Power == power) continue;
    rail->Power = power;
    Show(*rail);
  }
  touched.clear();
}

void RedstoneEngine::Write() {
  std::vector<Part*>& written = Of(Written);
  for (Part* part : written) {
    part->Queued &= uint8_t(~Written);
    const bool isNews = std::exchange(part->IsNews, false);
    // Solid blocks are left out: their extra data is not the engine's. Removed parts have lost
    // their place in the world, so nothing is written for them.
    if (part->Kind != Kind::None && part->Kind != Kind::Opaque) _writer.Add(*part, isNews);
  }
  written.clear();
  _writer.Flush();
}

}  // namespace Qel::Quarvo
