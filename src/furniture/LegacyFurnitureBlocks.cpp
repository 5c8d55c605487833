/*
 * Walks a stream of objects, each opened by one byte that names its part, and returns the blocks
 * of the list in it. Next yields the part, then a helper reads what belongs to it: the header, the
 * head of the list, then one object for each block. The position of the single reader is the only
 * shared state, so every helper must consume its part to the last byte, or all that follows is
 * misread.
 */
#include "furniture/LegacyFurnitureBlocks.h"

#include <algorithm>

#include "helpers/io/PackedNumbers.h"

namespace Qel::Quarvo {

using KitloCore::ByteReader;
using KitloCore::RecordError;

namespace {

// What the next bytes are. The first block comes with the description of its type.
enum class Part : uint8_t { Header = 0, Block = 1, FirstSystemBlock = 4, FirstBlock = 5, List = 7, Library = 12 };

constexpr size_t HEADER = 16, NUMBER = 4, BYTES = sizeof(BlockData);
constexpr uint8_t ONE_ROW = 0, SYSTEM_TYPE = 3, TYPE = 4, PLAIN_VALUE = 0, BYTE = 2;

Part Next(ByteReader& in) {
  for (;;) {
    const auto part = in.Read<Part>();
    if (part != Part::Library) return part;
    // Libraries may stand before any part, so they are passed over here and callers see only the
    // parts they can handle.
    in.Skip(NUMBER);
    ReadPackedText(in);
  }
}

size_t ReadListHead(ByteReader& in) {
  in.Skip(NUMBER);
  const bool isRow = in.Read<uint8_t>() == ONE_ROW && in.ReadLittle<int32_t>() == 1;
  // The second argument is the least that a block takes: the byte of its part, two numbers and its
  // data.
  const size_t count = in.CheckCount(in.ReadLittle<int32_t>(), 1 + 2 * NUMBER + BYTES);
  const auto type = in.Read<uint8_t>();
  if (!isRow || (type != TYPE && type != SYSTEM_TYPE)) throw RecordError("no list of blocks");
  ReadPackedText(in);
  if (type == TYPE) in.Skip(NUMBER);
  return count;
}

void CheckType(ByteReader& in, bool isOfSystem) {
  in.Skip(NUMBER);
  ReadPackedText(in);
  if (in.ReadLittle<int32_t>() != int32_t(BYTES)) throw RecordError("blocks of another size");
  for (size_t i = 0; i < BYTES; ++i) ReadPackedText(in);
  // Two runs follow each other, each with one byte for every member of the block. A single
  // deviating byte means another layout, and the raw bytes could not be taken over.
  for (const uint8_t expected : {PLAIN_VALUE, BYTE})
    if (std::ranges::count(in.ReadBytes(BYTES), expected) != int(BYTES)) throw RecordError("blocks of other values");
  if (!isOfSystem) in.Skip(NUMBER);
}

}  // namespace

std::vector<BlockData> ReadLegacyFurnitureBlocks(std::span<const uint8_t> file) {
  ByteReader in(file);
  if (Next(in) != Part::Header) throw RecordError("no stream of objects");
  in.Skip(HEADER);
  if (Next(in) != Part::List) throw RecordError("no list of blocks");
  std::vector<BlockData> blocks(ReadListHead(in));
  for (BlockData& block : blocks) {
    const Part part = Next(in);
    if (part == Part::Block)
      in.Skip(2 * NUMBER);
    else if (part == Part::FirstBlock || part == Part::FirstSystemBlock)
      CheckType(in, part == Part::FirstSystemBlock);
    else
      throw RecordError("something else among the blocks");
    const auto bytes = in.ReadBytes(BYTES);
    block = BlockData::FromBytes({bytes[0], bytes[1], bytes[2], bytes[3], bytes[4], bytes[5], bytes[6], bytes[7]});
  }
  return blocks;
}

}  // namespace Qel::Quarvo
