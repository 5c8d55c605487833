/*
 * Sorts blocks into kinds of circuit parts by a table over item ids, and decides which part powers
 * which neighbour. Gives first asks Accepts whether the receiver takes power on the side where the
 * giver stands, then judges by the giver's own kind and side, so both ends must agree.
 * GivesStrongly and SolidSides add what solid blocks need: how firmly they are powered, and on
 * which sides of a part they join the circuit. No state is kept between calls; answers follow from
 * the arguments, the block properties and the table.
 */
#include "mechanics/circuits/RedstoneSet.h"

#include <array>

#include "blocks/Block.h"
#include "blocks/Is.h"

namespace Qel::Quarvo {

using Kind = RedstoneKind;
using namespace RedstoneSides;

namespace {

// Built at compile time and indexed by item id. Ids that are not listed keep the value-initialised
// kind. An index past the array would stop the build, since constant evaluation rejects it.
constexpr std::array<Kind, 256> KINDS = [] {
  using enum KitloCore::ItemId;
  std::array<Kind, 256> kinds{};
  auto set = [&](Kind kind, std::initializer_list<ItemId> ids) {
    for (ItemId id : ids) kinds[size_t(id)] = kind;
  };
  set(Kind::Lever, {Lever});
  set(Kind::Button, {Stone_Button, Wooden_Button});
  set(Kind::Sensor, {Daylight_Sensor});
  set(Kind::Hook, {Tripwire_Hook});
  set(Kind::Plate,
      {Stone_Pressure_Plate, Wooden_Pressure_Plate, Weighted_Pressure_Plate_Light, Weighted_Pressure_Plate_Heavy});
  set(Kind::DetectorRail, {Detector_Rail});
  set(Kind::Torch, {Redstone_Torch_inactive, Redstone_Torch_active});
  set(Kind::Observer, {Observer});
  set(Kind::Block, {Block_of_Redstone});
  set(Kind::Wire, {Redstone});
  set(Kind::Repeater, {Redstone_Repeater_inactive, Redstone_Repeater_active});
  set(Kind::Comparator, {Redstone_Comparator});
  set(Kind::Rail, {Powered_Rail, Activator_Rail});
  set(Kind::Lamp, {Inactive_Redstone_Lamp, Active_Redstone_Lamp});
  set(Kind::Dropper, {Dropper, Dispenser});
  set(Kind::Door, {Wooden_door, Iron_Door});
  set(Kind::Trapdoor, {Wooden_Trapdoor, Iron_Trapdoor});
  set(Kind::FenceGate,
      {Oak_fence_gate, Spruce_fence_gate, Birch_fence_gate, Jungle_fence_gate, Dark_Oak_fence_gate, Acacia_fence_gate});
  set(Kind::Hopper, {Hopper});
  set(Kind::Tnt, {TNT});
  set(Kind::PlainRail, {Rail});
  set(Kind::Piston, {Piston, Sticky_Piston, Piston_Extension});
  return kinds;
}();

// Rests on the numbering of the sides: the horizontal ones come before UP.
constexpr bool IsBeside(int side) { return side < UP; }

bool IsUpsideDown(BlockData block) {
  return (Is::Stairs(block.ItemId()) && Is::UpsideDown(block)) ||
         (Is::Slab(block.ItemId()) && Is::SlabUpsideDown(block));
}

// Whether a part takes power from a giver on its side `back`.
bool Accepts(const RedstoneComponent& to, int back, const RedstoneComponent& from) {
  switch (to.Kind) {
    case Kind::Repeater:
      // A repeater is fed from behind only, while a comparator also listens on its two flanks: any
      // horizontal side but its front.
      return back == to.Back;
    case Kind::Comparator:
      return IsBeside(back) && back != to.Front;
    case Kind::Torch:
      return back == to.Back && from.Kind != Kind::Observer;
    case Kind::Piston:
      return back != to.Front;
    case Kind::Wire:
    case Kind::Rail:  // power sources must be beside them, except torches and observers
      // A lever under a wire (back is DOWN) is refused here. A torch under it passes, but Gives
      // still turns it down, because the torch would be giving on its side UP.
      return IsBeside(back) || !RedstoneSet::IsPower(from.Kind) || from.Kind == Kind::Torch ||
             from.Kind == Kind::Observer;
    default:
      return true;
  }
}

}  // namespace

Kind RedstoneSet::GetKind(BlockData block) {
  // The cast keeps the index within the 256 entries, whatever the id is.
  const Kind kind = KINDS[uint8_t(block.ItemId())];
  const Direction face = block.FaceDirection(), overlay = block.OverlayDirection();
  if ((kind == Kind::Repeater || kind == Kind::Comparator) && !IsBeside(int(face))) return Kind::None;
  // A torch with the overlay None still counts as a part; one with a vertical overlay does not.
  if (kind == Kind::Torch && !IsBeside(int(overlay)) && overlay != Direction::None) return Kind::None;
  return kind;
}

bool RedstoneSet::IsPoweredRedstoneItemId(ItemId itemId) {
  const Kind kind = KINDS[uint8_t(itemId)];
  // Depends on the order of the enumerators in RedstoneKind. Unlike GetKind, it knows the id
  // alone, so the way a block faces plays no role.
  return kind >= Kind::Lever && kind <= Kind::Rail;
}

bool RedstoneSet::IsComparatorInput(ItemId itemId) {
  using enum KitloCore::ItemId;
  return Is::OneOf<Chest, Furnace, Burning_Furnace, Dispenser, Dropper, Hopper, Brewing_stand, Cauldron, Item_Frame,
                   Cake_Block, Detector_Rail>(itemId);
}

// --- Solid blocks and staircases of wires

bool RedstoneSet::IsSuitableOpaqueBlock(BlockData block) {
  const ItemId id = block.ItemId();
  if (id == ItemId::Air || id == ItemId::Void) return false;
  const Quarvo::Block& kind = block.Block();
  // Farmland is shut out by its id, while piston bases and hoppers are let in by theirs, whatever
  // the properties of their blocks say.
  return (kind.IsCube() && kind.IsCollider() && !kind.IsTransparent() && id != ItemId::Farmland) ||
         Is::PistonBase(id) || id == ItemId::Hopper;
}
bool RedstoneSet::CouldWireBePlacedAbove(BlockData block) { return CouldSpreadSignalUp(block); }
bool RedstoneSet::CouldSpreadSignalUp(BlockData block) {
  return IsSuitableOpaqueBlock(block) || block.ItemId() == ItemId::Glass || IsUpsideDown(block);
}
bool RedstoneSet::CouldSpreadSignalDown(BlockData block) {
  // Glowstone is singled out so that a signal never comes down past it, whatever the rule for the
  // way up says.
  return block.ItemId() != ItemId::Glowstone && CouldSpreadSignalUp(block);
}
bool RedstoneSet::IsBlockerForSpreadingSignalDown(BlockData block) {
  // Glass is let off before the solid test, so it never blocks. A slab that passes as solid blocks
  // too, unless its overlay is Up.
  if (block.ItemId() == ItemId::Glass || !IsSuitableOpaqueBlock(block)) return false;
  return !Is::Slab(block.ItemId()) || block.OverlayDirection() != Direction::Up;
}

// --- Who gives to whom

bool RedstoneSet::Gives(const RedstoneComponent& from, int side, const RedstoneComponent& to) {
  // The receiver sees the giver on the opposite side: a part that gives on its side UP reaches the
  // DOWN side of the part above it.
  if (!Accepts(to, OPPOSITE[side], from)) return false;
  const Kind kind = to.Kind;
  const bool isMechanism = IsMechanism(kind), isWire = kind == Kind::Wire, isPiston = kind == Kind::Piston;
  const bool isDelay = kind == Kind::Repeater || kind == Kind::Comparator;
  switch (from.Kind) {
    case Kind::Lever:
    case Kind::Button:
    case Kind::Sensor:
    case Kind::Hook:
      return isWire || isMechanism || isPiston || IsSolid(kind) || isDelay;
    case Kind::Plate:
    case Kind::DetectorRail:
      return isMechanism || isPiston || isWire || (IsSolid(kind) && side == DOWN);
    case Kind::Torch:
      // The block that a torch is fixed to gets nothing from it, or a torch would power the very
      // block that switches it. Pure mechanisms are the exception.
      if (side == from.Back) return IsPureMechanism(kind);
      // A wire right above a torch gets nothing directly. A solid block above does, by the next
      // line, and since GivesStrongly is true for UP, that block can in turn feed wires.
      if (isWire) return IsBeside(side) || (side == DOWN && from.Back != DOWN);
      return isMechanism || isPiston || (IsSolid(kind) && side == UP) || kind == Kind::Repeater;
    case Kind::Observer:
      return side == from.Front && (IsSolid(kind) || isWire || isMechanism || isPiston || kind == Kind::Repeater);
    case Kind::Block:
      return isWire || isMechanism || isDelay || isPiston || kind == Kind::Torch;
    case Kind::Repeater:
    case Kind::Comparator:
      return side == from.Front && (IsSolid(kind) || isWire || isMechanism || isPiston || isDelay);
    case Kind::Wire:
      if (side == UP) return false;
      return isMechanism || IsSolid(kind) || (isPiston && IsBeside(side)) || isDelay;
    case Kind::Opaque:
    case Kind::Lamp:
    case Kind::Dropper:
      // Solid kinds are not named as receivers, so power passes from one solid block to another
      // only if the second is a mechanism as well.
      return isWire || isMechanism || isPiston || isDelay || kind == Kind::Torch;
    default:
      return false;
  }
}

// Meaningful only once Gives has said yes. That is why repeaters, comparators and observers need
// no test of the side: Gives has already held them to their front. Wires fall to the default: a
// block powered by wire alone is weak, and PowerForWires then yields 0 for other wires.
bool RedstoneSet::GivesStrongly(const RedstoneComponent& from, int side) {
  switch (from.Kind) {
    case Kind::Lever:
    case Kind::Button:
      return side == from.Back;
    case Kind::Plate:
      return side == DOWN;
    case Kind::Torch:
      return side == UP;
    case Kind::Hook:
    case Kind::DetectorRail:
    case Kind::Observer:
    case Kind::Repeater:
    case Kind::Comparator:
      return true;
    default:
      return false;
  }
}

uint8_t RedstoneSet::SolidSides(const RedstoneComponent& part) {
  // A side outside the range yields an empty mask, so a part without a back or front adds no bit.
  auto bit = [](int side) { return side < RedstoneComponent::SIDES ? 1 << side : 0; };
  switch (part.Kind) {
    case Kind::Lever:
    case Kind::Button:
    case Kind::Hook:
      return uint8_t(bit(part.Back));
    case Kind::Sensor:
    case Kind::Plate:
    case Kind::DetectorRail:
      return uint8_t(bit(DOWN));
    case Kind::Torch:
      return uint8_t(bit(UP) | bit(part.Back));
    case Kind::Repeater:
      return uint8_t(bit(part.Back) | bit(part.Front));
    case Kind::Observer:
    case Kind::Comparator:
      return uint8_t(bit(part.Front));
    case Kind::Wire:
      // Six bits for six sides, less UP: a wire makes parts of the solid blocks beside and below
      // it, five sides in all.
      return 0x3F & ~(1 << UP);
    default:
      return 0;
  }
}

}  // namespace Qel::Quarvo
