// Which blocks are parts of circuits, and how signals pass them. Blueprints are none. Any thread.
#pragma once

#include <memory>

#include "native/BlockData.h"

namespace Qel::Quarvo {

class RedstoneComponent;
struct RedstoneSettings;

namespace RedstoneSet {

std::unique_ptr<RedstoneComponent> GetRedstoneComponent(const RedstoneSettings& settings);  // null: no part

bool IsPoweredRedstoneItemId(ItemId itemId);
bool IsSuitableOpaqueBlock(BlockData block);   // a solid block that can carry power
bool CouldWireBePlacedAbove(BlockData block);  // wire and its like may lie on it
bool CouldSpreadSignalUp(BlockData block);     // past its side to a wire one higher
bool CouldSpreadSignalDown(BlockData block);   // from a wire on it to one lower
bool IsBlockerForSpreadingSignalDown(BlockData block);

}  // namespace RedstoneSet
}  // namespace Qel::Quarvo
