// Gzip data, and streams that end up in files. Any thread. Files appear whole or not at all. Throws std::runtime_error
// when a source cannot be read to its end, the data is damaged, or a file cannot be written.
#pragma once

#include <cstddef>
#include <filesystem>
#include <iosfwd>
#include <span>
#include <vector>

#include "helpers/io/JsonBytes.h"

namespace Qel::Quarvo::GZipHelper {

using Bytes = std::vector<std::byte>;
using Path = std::filesystem::path;

// A few kilobytes can unpack to gigabytes; nothing the game packs comes near this.
constexpr size_t MAX_UNPACKED = size_t{256} << 20;

void CopyFile(std::istream& source, const Path& pathTo);  // copies the rest of the source as it is

Bytes Compress(std::span<const std::byte> data);
Bytes Decompress(std::span<const std::byte> packed, size_t maxUnpacked = MAX_UNPACKED);

void CompressFile(const Path& file);                        // into "<file>.gz"
void CompressFile(std::istream& source, const Path& path);  // into "<path>.gz"
void DecompressFile(const Path& file);                      // "<name>.gz" into "<name>"; refuses other names
void DecompressFile(std::istream& source, const Path& path);

Bytes CompressRcsFile(const Path& file);
Bytes CreateFromMemoryStream(std::istream& source);  // packs the rest of the source
Bytes ReadFile(const Path& file);

Bytes CompressGzipJObject(const JObject& object);
JObject DecompressGzipJObject(std::span<const std::byte> packed);

}  // namespace Qel::Quarvo::GZipHelper
