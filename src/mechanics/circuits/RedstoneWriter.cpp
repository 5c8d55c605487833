/*
 * Turns the state of circuit parts into block data and gathers the edits in one batch per column.
 * Add compares with the block that stands in the world and files an edit if a byte differs; Flush
 * hands the batches to the block helper. The Edits field of a column is the index of its batch,
 * negative while it has none. Batches hold bare pointers to columns, so Flush has to come before a
 * column is destroyed.
 */
#include "mechanics/circuits/RedstoneWriter.h"

#include "core/DebugQel.h"
#include "mechanics/circuits/RedstoneEngine.h"
#include "mechanics/circuits/RedstoneSet.h"

namespace Qel::Quarvo {

using Kind = RedstoneKind;
using Part = RedstoneComponent;

namespace {

BlockData WithState(const Part& part, BlockData block) {
  using enum KitloCore::ItemId;
  const bool isActive = part.IsActive(), isOn = part.Power != 0;
  const uint8_t data = block.AdditionalData();
  switch (part.Kind) {
    case Kind::Wire:
      block.SetAdditionalData(part.Block.AdditionalData());
      block.SetContentData(128);
      break;
    case Kind::Lever:
      // Bit 0 alone is the lever's state and the other bits stay: data 5 becomes 4 when it is
      // switched off.
      block.SetAdditionalData(uint8_t((data & ~1) | int(isActive)));
      break;
    case Kind::Button:
      block.CodeHeight(isActive ? 1 : 2);
      break;
    case Kind::Torch:
      block.SetItemId(isActive ? Redstone_Torch_active : Redstone_Torch_inactive);
      break;
    case Kind::Repeater:
      block.SetItemId(isOn ? Redstone_Repeater_active : Redstone_Repeater_inactive);
      break;
    case Kind::Comparator:
      // The comparator's state sits in bit 1, so data 1 becomes 3 when it gives power.
      block.SetAdditionalData(uint8_t((data & ~2) | int(isOn) << 1));
      break;
    case Kind::Observer:
      if (part.Activation != RedstoneBehaviour::CHARGED) block.SetContentData(0);  // its late pulse has come
      break;
    case Kind::Lamp:
      block.SetItemId(isActive ? Active_Redstone_Lamp : Inactive_Redstone_Lamp);
      break;
    default:
      break;
  }
  block.SetExtraData(part.ExtraData());
  return block;
}

bool LooksDifferent(const Part& part, BlockData a, BlockData b) {
  // For a wire, this test sees only the step between none and some: 3 to 0 counts, 7 to 3 does
  // not.
  if (part.Kind == Kind::Wire && (a.RedstonePower() == 0) != (b.RedstonePower() == 0)) return true;
  if (part.Kind == Kind::Rail && ((a.ExtraData() & 31) == 0) != ((b.ExtraData() & 31) == 0)) return true;
  // Evened out before the comparison, so a change in these two fields alone does not count as
  // visible.
  a.SetExtraData(b.ExtraData());
  a.SetContentData(b.ContentData());
  return !a.SameBytes(b);
}

}  // namespace

void RedstoneWriter::Add(Part& part, bool isAnnounced) {
  RedstoneColumn& column = *part.Column;
  const BlockData old = _blocks.GetBlockData(column.Corner.Dimension, part.WorldPos);
  if (RedstoneSet::GetKind(old) != part.Kind) return;  // something else stands there by now
  const BlockData block = WithState(part, old);
  part.Block = block;
  if (block.SameBytes(old)) return;
  if (column.Edits < 0) {
    column.Edits = int(_columns++);
    // Grows only when more columns have edits than ever before; otherwise an emptied batch is used
    // again.
    if (_columns > _edits.size()) _edits.emplace_back();
    _edits[size_t(column.Edits)].first = &column;
  }
  _edits[size_t(column.Edits)].second.push_back({.WorldPos = part.WorldPos,
                                                 .Old = old,
                                                 .New = block,
                                                 .IsDrawn = LooksDifferent(part, old, block),
                                                 .IsAnnounced = isAnnounced});
}

void RedstoneWriter::Flush() {
  for (size_t i = 0; i < _columns; ++i) {
    auto& [column, edits] = _edits[i];
    // Reset before the write, so the column is free for a new batch even if SetBlocks throws.
    column->Edits = -1;
    try {
      _blocks.SetBlocks(column->Corner, edits);
    } catch (...) {  // somebody who was told of the blocks has failed: the other columns still get theirs
      Core::DebugQel::LogCaught("Blocks of a circuit");
    }
    edits.clear();
  }
  _columns = 0;
}

}  // namespace Qel::Quarvo
