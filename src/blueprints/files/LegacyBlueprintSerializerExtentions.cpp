/*
 * Writes building plans as a body of box size, blocks, contents and tagged values, and reads them
 * back. Serialize builds the whole body first and then lets Pack cut it into chunks; reading runs
 * Unpack and then ReadBody. LoadLegacy tries the bytes as packed first and as a plain body second.
 * LegacyClone sends a plan through both directions in memory.
 */
#include "blueprints/files/LegacyBlueprintSerializerExtentions.h"

#include <algorithm>
#include <string>

#include "blueprints/files/BlueprintSerializationExtentions.h"
#include "core/DebugQel.h"
#include "helpers/io/LZ4Helper.h"
#include "helpers/io/PackedNumbers.h"
#include "kitlo/bytes/ByteReader.h"
#include "kitlo/bytes/ByteWriter.h"
#include "native/BlockDatas.h"

namespace Qel::Quarvo::LegacyBlueprintSerializerExtentions {

namespace {

// LARGEST_BODY is 134217728 bytes. It caps the sum of all unpacked chunks, so that a damaged
// length cannot ask for endless memory.
constexpr size_t CHUNK_SIZE = 1048576, LARGEST_BODY = size_t(128) << 20;
constexpr uint64_t IS_COMPRESSED = 1, KNOWN_FLAGS = 3;

// What follows in a file, each before its value.
constexpr std::string_view BpIdTag = "BpId", SharedInfoTag = "SharedInfo", SharedInfoCategoryTag = "SharedInfoCategory",
                           SharedInfoCategoryIndexTag = "SharedInfoCategoryIndex", IsFreeTag = "FreeTag",
                           IconDigestTag = "IconDigestTag";

// --- The stream of LZ4 blocks

std::vector<uint8_t> Unpack(std::span<const uint8_t> file) {
  std::vector<uint8_t> body;
  ByteReader in(file);
  while (in.Left() > 0) {
    // The flags come first because they decide whether a second length follows. A plain chunk has
    // only one.
    const uint64_t flags = ReadPackedNumber(in), length = ReadPackedNumber(in);
    const bool isCompressed = flags & IS_COMPRESSED;
    const uint64_t stored = isCompressed ? ReadPackedNumber(in) : length;
    // The body never grows past LARGEST_BODY, so the subtraction cannot wrap around. A stored
    // length above the plain one is refused, since Pack stores such chunks plain.
    if (length > LARGEST_BODY - body.size() || stored > length || (isCompressed && flags > KNOWN_FLAGS))
      throw BlueprintSerializeException("A part of it is damaged");
    // Nothing is left behind here: the stored length cannot exceed the plain one, so it is 0 as
    // well.
    if (length == 0) continue;
    const auto data = in.ReadBytes(size_t(stored));
    const size_t at = body.size();
    body.resize(at + size_t(length));
    if (isCompressed)
      LZ4Helper::DecodeBytes(std::as_bytes(data), std::as_writable_bytes(std::span(body).subspan(at)));
    else
      std::ranges::copy(data, body.begin() + long(at));
  }
  return body;
}

void Pack(std::span<const uint8_t> body, ByteWriter& out) {
  std::vector<std::byte> packed(LZ4Helper::Bound(CHUNK_SIZE));
  // A body of 2500000 bytes becomes chunks of 1048576, 1048576 and 402848 bytes.
  for (size_t at = 0; at < body.size(); at += CHUNK_SIZE) {
    const auto plain = body.subspan(at, std::min(CHUNK_SIZE, body.size() - at));
    const size_t length = LZ4Helper::EncodeBytes(packed, std::as_bytes(plain));
    // A chunk that does not shrink goes out as it is, with flags 0 and without the second length.
    const bool isShorter = length < plain.size();
    WritePackedNumber(out, isShorter ? IS_COMPRESSED : 0);
    WritePackedNumber(out, plain.size());
    if (isShorter) WritePackedNumber(out, length);
    out.WriteBytes(isShorter ? std::span(reinterpret_cast<const uint8_t*>(packed.data()), length) : plain);
  }
}

// --- The tags of a plan

void ReadTag(ByteReader& in, Blueprint& plan) {
  const std::string tag = ReadPackedText(in);
  ClientSharedBlueprintInfo& info = plan.SharedInfo;
  if (tag == BpIdTag) {
    // Serialize writes a 0 of four bytes here, and the plan has no use for it.
    in.Skip(4);
  } else if (tag == SharedInfoTag) {
    info.UniqeId = ReadPackedText(in);
    info.SharingType = in.ReadLittle<SharedWorldSortType>();
    info.IsDownloaded = in.Read<uint8_t>() != 0;
    // The middle one of three flag bytes, which Serialize writes as false.
    in.Skip(1);
    info.IsReviewed = in.Read<uint8_t>() != 0;
    info.Downloads = in.ReadLittle<int32_t>();
    info.Likes = in.ReadLittle<int32_t>();
  } else if (tag == SharedInfoCategoryTag) {
    info.Category = ReadPackedText(in);
  } else if (tag == SharedInfoCategoryIndexTag) {
    info.CategorySortingIndex = ReadPackedText(in);
  } else if (tag == IsFreeTag) {
    info.Free = in.ReadLittle<int32_t>();
  } else if (tag == IconDigestTag) {
    plan.IconDigest = ReadPackedText(in);
  } else {
    Core::DebugQel::LogError("Unknown tag " + tag);
  }
}

void ReadBody(std::span<const uint8_t> body, Blueprint& plan) {
  ByteReader in(body);
  for (int32_t* edge : {&plan.Size.x, &plan.Size.y, &plan.Size.z}) *edge = in.ReadLittle<int32_t>();
  // The size must pass before it decides how many blocks to read. The product below is made in 64
  // bits, so that three large edges do not overflow an int.
  BlueprintSerializationExtentions::CheckSize(plan.Size);
  plan.Items.resize(in.CheckCount(int64_t(plan.Size.x) * plan.Size.y * plan.Size.z, sizeof(BlockData)));
  for (BlockData& block : plan.Items) block = BlockData::FromBits(in.ReadLittle<uint64_t>());
  BlueprintSerializationExtentions::Clean(plan.Items);
  if (in.Left() > 0) {
    // Serialize writes -1 for a plan without contents, which counts as 0 bytes here. A body may
    // also end right after its blocks.
    const auto contents = in.ReadBytes(in.CheckCount(std::max(in.ReadLittle<int32_t>(), 0), 1));
    plan.AdditionalData.assign(contents.begin(), contents.end());
  }
  while (in.Left() > 0) ReadTag(in, plan);
}

}  // namespace

bool LoadLegacy(std::span<const uint8_t> file, Blueprint& plan) {
  // An attempt can fail with the plan half filled. This copy is put back after either failure, so
  // the second attempt starts fresh and a final false leaves the plan as it was.
  const Blueprint empty = plan;
  for (const bool isPacked : {true, false}) try {
      ReadBody(isPacked ? Unpack(file) : std::vector<uint8_t>(file.begin(), file.end()), plan);
      return true;
    } catch (const std::exception& failure) {
      const std::string what = isPacked ? "Failed decompressing stream\n"  // also logged for files that are not packed
                                        : "Failed decompressing stream for the second time \n";
      Core::DebugQel::LogDebugError(what + failure.what());
      plan = empty;
    }
  return false;
}

std::vector<uint8_t> Serialize(const Blueprint& plan) {
  const ClientSharedBlueprintInfo& info = plan.SharedInfo;
  ByteWriter out(plan.Items.size() * sizeof(BlockData) + 256);
  for (int32_t edge : {plan.Size.x, plan.Size.y, plan.Size.z}) out.WriteLittle(edge);
  // The file holds no count of blocks, so Items must fill the box of Size exactly. The mask keeps
  // the lower 48 bits: 0x1234567890ABCDEF is written as 0x0000567890ABCDEF.
  for (BlockData block : plan.Items) out.WriteLittle(block.Bits() & 0xFFFFFFFFFFFF);
  out.WriteLittle(plan.AdditionalData.empty() ? -1 : int32_t(plan.AdditionalData.size()));
  out.WriteBytes(plan.AdditionalData);
  WritePackedText(out, BpIdTag);
  out.WriteLittle(0);
  if (info.IsShared()) {
    WritePackedText(out, SharedInfoTag);
    WritePackedText(out, info.UniqeId);
    out.WriteLittle(info.SharingType);
    out(info.IsDownloaded, false, info.IsReviewed);
    out.WriteLittle(info.Downloads);
    out.WriteLittle(info.Likes);
    for (const auto& [tag, text] : {std::pair(SharedInfoCategoryTag, info.Category),
                                    std::pair(SharedInfoCategoryIndexTag, info.CategorySortingIndex)}) {
      // An absent tag leaves the reader's field as it was, so empty texts need none.
      if (text.empty()) continue;
      WritePackedText(out, tag);
      WritePackedText(out, text);
    }
  }
  WritePackedText(out, IsFreeTag);
  // The result of IsFree is written, not the number in Free, and the reader puts that result into
  // Free.
  out.WriteLittle(int32_t(info.IsFree()));
  WritePackedText(out, IconDigestTag);
  WritePackedText(out, plan.IconDigest);
  ByteWriter file;
  Pack(out.Bytes(), file);
  return file.Take();
}

Blueprint LegacyClone(const Blueprint& plan) {
  Blueprint copy;
  // If the reader refuses the bytes, the copy stays a default Blueprint.
  LoadLegacy(Serialize(plan), copy);
  return copy;
}

}  // namespace Qel::Quarvo::LegacyBlueprintSerializerExtentions
