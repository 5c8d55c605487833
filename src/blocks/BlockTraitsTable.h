// The traits of all kinds of blocks in a packed table, for code that asks about every cell. Built when first asked;
// read-only once the workers run.
#pragma once

#include "native/BlockTraits.h"

namespace Qel::Quarvo {

const Native::BlockTraits* BlockTraitsRows();  // BlockTraitsView::ROWS of them
inline Native::BlockTraitsView Traits() { return Native::BlockTraitsView(BlockTraitsRows()); }
inline bool IsCollider(Native::BlockData block) { return Traits()[block].Has(Native::BlockTraits::Collider); }

void RebuildBlockTraits();  // after a change of a block's properties; only before worker threads start

}  // namespace Qel::Quarvo
