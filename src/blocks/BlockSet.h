// The registry of all kinds of blocks. Built when it is first asked, read-only afterwards; any thread.
#pragma once

#include "blocks/Block.h"
#include "kitlo/enums/DevicePerformance.h"

namespace Qel::Quarvo {

namespace BlockSet {

// The kind of a block. Never fails: a variant that the id does not have gives its first one, an unknown id the kind of
// Void. Items that place a block (string, signs, buckets of water and lava) give the kind of that block.
const Block& GetBlock(ItemId blockId, int decorId);
int GetMaxDecorId(ItemId itemId);

// On slow devices leaves hold up looks and rain. To be called before the workers start; High without it.
void SetPerformance(DevicePerformance performance);

}  // namespace BlockSet

}  // namespace Qel::Quarvo
