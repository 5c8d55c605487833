// Which blocks are parts of circuits, and how signals pass them. Blueprints are none. Any thread.
#pragma once

#include "mechanics/circuits/RedstoneComponent.h"

namespace Qel::Quarvo::RedstoneSet {

// The kind of part that a block is. None: no part, or one that stands in an impossible way. Solid blocks are parts only
// near others; see below.
RedstoneKind GetKind(BlockData block);
bool IsPoweredRedstoneItemId(ItemId itemId);
bool IsComparatorInput(ItemId itemId);  // a comparator reads how full it is

bool IsSuitableOpaqueBlock(BlockData block);   // a solid block that can carry power
bool CouldWireBePlacedAbove(BlockData block);  // wire and its like may lie on it
bool CouldSpreadSignalUp(BlockData block);     // a wire beside it can power a wire on top of it
bool CouldSpreadSignalDown(BlockData block);   // a wire on top of it can power a wire beside it
bool IsBlockerForSpreadingSignalDown(BlockData block);

// --- Groups of kinds
constexpr bool IsSolid(RedstoneKind kind) { return kind >= RedstoneKind::Opaque && kind <= RedstoneKind::Dropper; }
constexpr bool IsPower(RedstoneKind kind) { return kind >= RedstoneKind::Lever && kind <= RedstoneKind::Observer; }
constexpr bool IsPureMechanism(RedstoneKind kind) {
  return kind >= RedstoneKind::Door && kind <= RedstoneKind::PlainRail;
}
constexpr bool IsMechanism(RedstoneKind kind) {
  return kind == RedstoneKind::Rail || (kind >= RedstoneKind::Lamp && kind <= RedstoneKind::PlainRail);
}

// --- Between two neighbours; `side` is that of the giver. What a wire gives to solid blocks and mechanisms beside it
// depends on its connections, too.
bool Gives(const RedstoneComponent& from, int side, const RedstoneComponent& to);
bool GivesStrongly(const RedstoneComponent& from, int side);  // strongly or weakly; only for solid blocks it powers
uint8_t SolidSides(const RedstoneComponent& part);            // sides on which solid blocks are parts because of it

// Calls `visit(giver, side)` for each neighbour that gives it power.
template <class F>
void ForEachInput(const RedstoneComponent& part, F visit) {
  using RedstoneSides::OPPOSITE;
  for (int side = 0; side < RedstoneComponent::SIDES; ++side)
    if (const RedstoneComponent* near = part.Near[side]; near && near->Out >> OPPOSITE[side] & 1)
      visit(*near, OPPOSITE[side]);
}
// The power that a part gives to wires and rails, which solid blocks power only when they are strong.
inline uint8_t PowerForWires(const RedstoneComponent& part) {
  return IsSolid(part.Kind) ? (part.IsStrong ? RedstoneComponent::FULL : uint8_t(0)) : part.Power;
}

}  // namespace Qel::Quarvo::RedstoneSet
