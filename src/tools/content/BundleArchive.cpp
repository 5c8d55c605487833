#include "tools/content/BundleArchive.h"

#include <zlib.h>

#include <initializer_list>
#include <stdexcept>

namespace Qel::Quarvo {
namespace {

// Little-endian numbers, each with its length in bytes.
struct Number {
  size_t Length, Value;
};
void Append(std::vector<std::byte>& to, std::initializer_list<Number> numbers) {
  for (auto [length, value] : numbers)
    for (size_t i = 0; i < length; ++i) to.push_back(std::byte(value >> 8 * i));
}
void Append(std::vector<std::byte>& to, std::span<const std::byte> data) {
  to.insert(to.end(), data.begin(), data.end());
}

constexpr size_t VERSION = 10, FIRST_DAY = 1 << 5 | 1;  // 1 January 1980

}  // namespace

void BundleArchive::Write(std::string_view path, std::span<const std::byte> content) {
  if (!_names.emplace(path).second) throw std::runtime_error("A bundle has two assets " + std::string(path));
  const size_t sum = crc32(0, reinterpret_cast<const Bytef*>(content.data()), uInt(content.size()));
  const size_t place = _files.size();
  // The fields that a file's header and its entry in the directory share: version, flags, method, time, day, checksum,
  // both sizes, and the lengths of its name and extra field.
  const std::initializer_list<Number> about = {
      {2, VERSION},        {2, 0},           {2, 0}, {2, 0}, {2, FIRST_DAY}, {4, sum}, {4, content.size()},
      {4, content.size()}, {2, path.size()}, {2, 0}};
  Append(_files, {{4, 0x04034b50}});
  Append(_files, about);
  Append(_files, std::as_bytes(std::span(path)));
  Append(_files, content);
  Append(_directory, {{4, 0x02014b50}, {2, VERSION}});
  Append(_directory, about);
  Append(_directory, {{2, 0}, {2, 0}, {2, 0}, {4, 0}, {4, place}});  // no remark, first disk, no attributes
  Append(_directory, std::as_bytes(std::span(path)));
}

std::vector<std::byte> BundleArchive::Finish() const {
  std::vector<std::byte> archive = _files;
  Append(archive, _directory);
  Append(archive, {{4, 0x06054b50},
                   {2, 0},
                   {2, 0},
                   {2, _names.size()},
                   {2, _names.size()},
                   {4, _directory.size()},
                   {4, _files.size()},
                   {2, 0}});
  return archive;
}

}  // namespace Qel::Quarvo
