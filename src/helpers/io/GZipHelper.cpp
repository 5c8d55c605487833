/*
 * Packs and unpacks gzip data in memory with zlib; the functions for files and streams read
 * everything first, convert it and then write the result in one go. Stream ties zlib's state to a
 * scope, so that it is also freed when an exception is thrown. The JSON functions add the
 * conversion from JsonBytes on top.
 */
#include "helpers/io/GZipHelper.h"

#define ZLIB_CONST
#include <zlib.h>

#include <array>
#include <nlohmann/json.hpp>
#include <sstream>
#include <stdexcept>
#include <utility>

#include "engine/platform/Files.h"
#include "helpers/io/LZ4Helper.h"

namespace Qel::Quarvo::GZipHelper {

namespace {

constexpr int GZIP_WINDOW = 16 + MAX_WBITS;  // 16 asks zlib for the gzip frame
constexpr int MEMORY_LEVEL = 8;              // zlib's default
constexpr size_t LARGEST_INPUT = INT32_MAX;  // zlib counts in 32 bits

Bytes ReadRest(std::istream& source) {
  std::ostringstream rest;
  LZ4Helper::CopyStream(source, rest);
  // The span points into the text held by rest, so the bytes are copied out before rest goes away.
  auto data = std::as_bytes(std::span(rest.view()));
  return {data.begin(), data.end()};
}

// Callers finish reading and converting while the arguments are built, so a failure there throws
// before the target is touched.
void Write(const Path& file, std::span<const std::byte> data) {
  if (!Engine::Files::Write(file, data)) throw std::runtime_error("Could not write " + file.string());
}

// Appends to the name and keeps the old extension: "a.json" becomes "a.json.gz".
Path PackedName(Path file) { return file += ".gz"; }

// A zlib stream that closes itself. It must stay where it is: zlib remembers its address.
struct Stream : z_stream {
  using Ending = int (*)(z_stream*);

  // Zeroing z_stream makes zlib use its own allocator, and lets End merely report an error when
  // the init call failed.
  Stream(std::span<const std::byte> input, Ending end) : z_stream{}, End(end) {
    if (input.size() > LARGEST_INPUT) throw std::runtime_error("The data is too large for gzip");
    next_in = reinterpret_cast<const Bytef*>(input.data());
    avail_in = static_cast<uInt>(input.size());
  }
  Stream(const Stream&) = delete;
  ~Stream() { End(this); }

  void SetOutput(std::span<std::byte> output) {
    next_out = reinterpret_cast<Bytef*>(output.data());
    avail_out = static_cast<uInt>(output.size());
  }

  Ending End;
};

}  // namespace

void CopyFile(std::istream& source, const Path& pathTo) { Write(pathTo, ReadRest(source)); }

Bytes Compress(std::span<const std::byte> data) {
  Stream stream(data, deflateEnd);
  if (deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, GZIP_WINDOW, MEMORY_LEVEL, Z_DEFAULT_STRATEGY) != Z_OK)
    throw std::runtime_error("Gzip could not start");
  // deflateBound gives the upper limit for this stream's settings, so one call with Z_FINISH has
  // room for everything. It must come after deflateInit2, which sets them.
  Bytes packed(deflateBound(&stream, data.size()));
  stream.SetOutput(packed);
  if (deflate(&stream, Z_FINISH) != Z_STREAM_END) throw std::runtime_error("The data could not be compressed");
  packed.resize(stream.total_out);
  return packed;
}

Bytes Decompress(std::span<const std::byte> packed, size_t maxUnpacked) {
  Stream stream(packed, inflateEnd);
  if (inflateInit2(&stream, GZIP_WINDOW) != Z_OK) throw std::runtime_error("Gzip could not start");
  Bytes data;
  std::array<std::byte, 4096> buffer;
  while (true) {
    stream.SetOutput(buffer);
    int code = inflate(&stream, Z_NO_FLUSH);
    // Data that ends early shows as a call that gets no further, which is no Z_OK either.
    if (code != Z_OK && code != Z_STREAM_END) throw std::runtime_error("The gzip data is damaged");
    auto part = std::span(buffer).first(buffer.size() - stream.avail_out);
    // Subtracting cannot wrap, since data never grows past maxUnpacked; adding the sizes could.
    // The limit covers all joined members together and is tested before the part is stored.
    if (part.size() > maxUnpacked - data.size()) throw std::runtime_error("The gzip data unpacks to too much");
    data.insert(data.end(), part.begin(), part.end());
    if (code != Z_STREAM_END) continue;
    if (stream.avail_in == 0) return data;
    // Resets the state but keeps the input position, so the next round goes on with the following
    // member. Leftover bytes that are no gzip header make that round throw.
    inflateReset(&stream);  // gzip files may be strung together
  }
}

void CompressFile(const Path& file) { Write(PackedName(file), Compress(ReadFile(file))); }
void CompressFile(std::istream& source, const Path& path) { Write(PackedName(path), CreateFromMemoryStream(source)); }

void DecompressFile(const Path& file) {
  if (file.extension() != ".gz") throw std::runtime_error("Not the name of a gzip file: " + file.string());
  // Drops just the last extension: "a.json.gz" becomes "a.json".
  Write(Path(file).replace_extension(), Decompress(ReadFile(file)));
}
void DecompressFile(std::istream& source, const Path& path) { Write(path, Decompress(ReadRest(source))); }

Bytes CompressRcsFile(const Path& file) { return Compress(ReadFile(file)); }
Bytes CreateFromMemoryStream(std::istream& source) { return Compress(ReadRest(source)); }

Bytes ReadFile(const Path& file) {
  auto data = Engine::Files::Read(file);
  if (!data) throw std::runtime_error("Could not read " + file.string());
  return std::move(*data);
}

Bytes CompressGzipJObject(const JObject& object) { return Compress(ToBytes(object)); }
JObject DecompressGzipJObject(std::span<const std::byte> packed) { return ToJObject(Decompress(packed)); }

}  // namespace Qel::Quarvo::GZipHelper
