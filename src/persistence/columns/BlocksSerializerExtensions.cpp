/*
 * Frames the bulky parts of a column for the disk: a packed part is an int32 byte count followed
 * by that many bytes, while heights and biomes go out unpacked with a length that both sides know.
 * The bytes of each part are read through Take, which compares the length with what is left first,
 * and Check turns a failed unpack into RecordError. The Skip functions make the same length checks
 * but unpack nothing.
 */
#include "persistence/columns/BlocksSerializerExtensions.h"

#include <algorithm>
#include <cstring>

#include "native/Packer.h"

namespace Qel::Quarvo::BlocksSerializerExtensions {

namespace {

constexpr size_t HEIGHT_MAP = Native::COLUMN_AREA * sizeof(int32_t);  // bytes

// The size is known only after packing, hence the detour over a buffer. It is kept per thread and
// cleared before each use, so `pack` has to append to it.
template <class F>
void Pack(ByteWriter& out, F pack) {
  thread_local std::vector<std::byte> packed;
  packed.clear();
  pack(packed);
  out.Write(int32_t(packed.size()));
  out.WriteBytes({reinterpret_cast<const uint8_t*>(packed.data()), packed.size()});
}

// `size` is signed and 64 bits wide, so a negative int32 from a broken file is refused before the
// cast to size_t would make it huge.
std::span<const uint8_t> Take(ByteReader& in, int64_t size, const char* what) {
  if (size < 0 || size_t(size) > in.Left())
    throw RecordError(std::string("SCS: Not enough file size for unpacking ") + what);
  return in.ReadBytes(size_t(size));
}

std::span<const std::byte> TakePacked(ByteReader& in, const char* what) {
  const auto size = in.Read<int32_t>();
  return std::as_bytes(Take(in, size, what));
}

void Check(bool isUnpacked, const char* what = "blocks") {
  if (!isUnpacked) throw RecordError(std::string("SCS: Error while unpack ") + what);
}

}  // namespace

void SerializeBlocks(ByteWriter& out, const ColumnCells& cells) {
  Pack(out, [&](std::vector<std::byte>& packed) { Native::PackCells(cells, packed); });
}
void SerializeBlocks(ByteWriter& out, std::span<const Native::BlockData> blocks) {
  Pack(out, [&](std::vector<std::byte>& packed) { Native::PackBlocks(blocks, packed); });
}

void DeserializeBlocks(ByteReader& in, ColumnCells& cells) {
  Check(Native::UnpackCells(TakePacked(in, "blocks"), cells));
}
void DeserializeBlocks(ByteReader& in, std::span<Native::BlockData> blocks) {
  Check(Native::UnpackBlocks(TakePacked(in, "blocks"), blocks));
}

void SerializeBytes(ByteWriter& out, std::span<const std::byte> bytes) {
  Pack(out, [&](std::vector<std::byte>& packed) { Native::PackBytes(bytes, packed); });
}
void DeserializeBytes(ByteReader& in, std::span<std::byte> bytes) {
  Check(Native::UnpackBytes(TakePacked(in, "bytes"), bytes), "bytes");
}

void SerializeLights(ByteWriter& out, const std::array<Native::SectionLight, Native::SECTIONS>& light) {
  std::array<std::byte, Native::COLUMN_CELLS> all;
  // Section i lands at byte i * SECTION_CELLS, with one byte for each cell.
  for (size_t i = 0; i < light.size(); ++i)
    std::memcpy(&all[i * Native::SECTION_CELLS], light[i].Data(), Native::SECTION_CELLS);
  SerializeBytes(out, all);
}
void SkipLights(ByteReader& in) { TakePacked(in, "lights"); }

void SerializeHeightMap(ByteWriter& out, const std::array<int16_t, Native::COLUMN_AREA>& heights) {
  // Each int16_t is widened to four bytes, which is why HEIGHT_MAP counts in int32_t.
  for (int32_t height : heights) out.WriteLittle(height);
}
void SkipHeightMap(ByteReader& in, const char* name) { Take(in, HEIGHT_MAP, name); }

void SerializeBiomes(ByteWriter& out, std::span<const uint8_t, Native::COLUMN_AREA> biomes) { out.WriteBytes(biomes); }
void DeserializeBiomes(ByteReader& in, std::span<uint8_t, Native::COLUMN_AREA> biomes) {
  std::ranges::copy(Take(in, Native::COLUMN_AREA, "Biomes"), biomes.begin());
}

}  // namespace Qel::Quarvo::BlocksSerializerExtensions
