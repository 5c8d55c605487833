/*
 * Describes the bytes of the messages about changes in a world: subscriptions to columns, blocks,
 * dropped items and chests. The same lists read and write, so values are assigned only in branches
 * that are compiled for readers. Version 3 is the main break: from there on positions stand beside
 * the blocks, not within them, and a changed block can bring its reference.
 */
#include "kitlo/messages/WorldMessages.h"

#include "kitlo/messages/MessageIo.h"

namespace Qel::KitloCore {

namespace {

void SubscriptionFields(auto& io, auto& m) {
  io(m.UserId);
  if (io.Version == 0) io.Padding(8);
  io(m.Filter);
  if (io.Version < 2) {
    io.AsLong(m.Dimension);
  } else {
    io(m.Dimension);
    // The dimension and 7 bytes of padding fill the 8 bytes that a long takes, so the body keeps
    // its length from version 1 to 2.
    io.Padding(7);
  }
}

}  // namespace

template <>
struct Body<SubscribeMessage> : SinceVersion0 {
  static void Fields(auto& io, auto& m) { SubscriptionFields(io, m); }
};

template <>
struct Body<UnsubscribeMessage> : SinceVersion0 {
  static void Fields(auto& io, auto& m) { SubscriptionFields(io, m); }
};

template <>
struct Body<SetBlockMessage> : SinceVersion1 {
  static constexpr int FIRST_WRITTEN = 2;
  static void Fields(auto& io, auto& m) {
    io(m.UserId);
    io.AsByte(m.Dimension);
    if (io.Version < 3) {  // older versions carry the position within the block
      // Works on a copy, so that writing leaves the message alone. A reader then takes the
      // position out before it moves the block away.
      MinigameBlock block = m.CurrentBlock;
      block.WorldPos = m.WorldPos;
      io(block);
      if constexpr (READS<decltype(io)>) m.WorldPos = block.WorldPos, m.CurrentBlock = std::move(block);
      return;
    }
    // A writer sends this flag from the message and a reader overwrites it with what came, so the
    // test below is right for both.
    bool hasReference = m.ReferenceBlock.has_value();
    io(m.WorldPos, m.CurrentBlock, hasReference);
    if (!hasReference) return;
    // The optional must hold a block before the next line can read into it.
    if constexpr (READS<decltype(io)>) m.ReferenceBlock.emplace();
    io(*m.ReferenceBlock);
  }
};

template <>
struct Body<ChunkDiffMessage> : SinceVersion1 {
  static void Fields(auto& io, auto& m) {
    io.AsByte(m.Dimension);
    if (io.Version >= 3) io(m.Filter);
    io.Each(m.Blocks, 20, [&](auto& entry) {
      if (io.Version >= 3) io(entry.first);
      io(entry.second.CurrentBlock);
      if constexpr (READS<decltype(io)>) {
        // Older versions send no key, so it is taken from the position within the block that was
        // just read.
        if (io.Version < 3) entry.first = entry.second.CurrentBlock.WorldPos;
      }
    });
    // The item goes before its position, although the pair holds them the other way round.
    io.Each(m.Items, 44, [&](auto& entry) { io(entry.first, entry.second.second, entry.second.first); });
  }
};

template <>
struct Body<DropItemMessage> : SinceVersion1 {
  static void Fields(auto& io, auto& m) {
    io(m.UserId, m.FromBackpack);
    io.AsByte(m.Dimension);
    // Version 3 turned the order round with the same three fields, so a wrong version would put
    // the bytes of one into another.
    io.Version < 3 ? io(m.Guid, m.Item, m.WorldPos) : io(m.WorldPos, m.Item, m.Guid);
  }
};

template <>
struct Body<CollectItemMessage> : SinceVersion1 {
  static void Fields(auto& io, auto& m) { io(m.UserId, m.Guid); }
};

template <>
struct Body<UpdateChestMessage> : SinceVersion1 {
  static void Fields(auto& io, auto& m) {
    io(m.UserId, m.WorldPos);
    io.AsByte(m.Dimension);
    io(m.Operation);
    io.Each(m.Items, 16, [&](auto& item) { io(item); });
  }
};

template struct MessageOf<SubscribeMessage>;
template struct MessageOf<UnsubscribeMessage>;
template struct MessageOf<SetBlockMessage>;
template struct MessageOf<ChunkDiffMessage>;
template struct MessageOf<DropItemMessage>;
template struct MessageOf<CollectItemMessage>;
template struct MessageOf<UpdateChestMessage>;

}  // namespace Qel::KitloCore
