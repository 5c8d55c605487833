// Which blocks are parts of circuits, and how signals pass them. Blueprints are none. Any thread.
#pragma once

#include "native/BlockData.h"

namespace Qel::Quarvo::RedstoneSet {

bool IsPoweredRedstoneItemId(ItemId itemId);
bool IsSuitableOpaqueBlock(BlockData block);   // a solid block that can carry power
bool CouldWireBePlacedAbove(BlockData block);  // wire and its like may lie on it
bool CouldSpreadSignalUp(BlockData block);     // past its side to a wire one higher
bool CouldSpreadSignalDown(BlockData block);   // from a wire on it to one lower
bool IsBlockerForSpreadingSignalDown(BlockData block);

}  // namespace Qel::Quarvo::RedstoneSet
