// Lists in records: an int32 count, then the values. Shared inside src/persistence.
#pragma once

#include <optional>
#include <vector>

#include "kitlo/bytes/ByteReader.h"
#include "kitlo/bytes/ByteWriter.h"

namespace Qel::Quarvo {

template <class T, class F>
void WriteList(ByteWriter& out, const std::vector<T>& list, F write) {
  out.Write(int32_t(list.size()));
  for (const T& value : list) write(out, value);
}
inline void WriteList(ByteWriter& out, const std::vector<int32_t>& list) {
  WriteList(out, list, [](ByteWriter& to, int32_t value) { to.Write(value); });
}

template <class F>
auto ReadList(ByteReader& in, size_t smallest, F read) {  // `smallest`: bytes of a value
  std::vector<decltype(read(in))> list;
  for (size_t i = in.ReadCount(smallest); i > 0; --i) list.push_back(read(in));
  return list;
}
inline std::vector<int32_t> ReadList(ByteReader& in) {
  return ReadList(in, 4, [](ByteReader& from) { return from.Read<int32_t>(); });
}

// An optional list: one that is missing has a count of -1, which tells it from an empty one.
template <class T, class F>
void WriteList(ByteWriter& out, const std::optional<std::vector<T>>& list, F write) {
  list ? WriteList(out, *list, write) : out.Write(int32_t(-1));
}
template <class F>
auto ReadOptionalList(ByteReader& in, size_t smallest, F read) -> std::optional<std::vector<decltype(read(in))>> {
  if (ByteReader(in).Read<int32_t>() >= 0) return ReadList(in, smallest, read);
  in.Skip(sizeof(int32_t));
  return std::nullopt;
}

// The number of records in a section of a column file. `name`: what they are, for the error when it is missing.
inline size_t ReadSectionCount(ByteReader& in, size_t smallest, const char* name) {
  if (in.Left() < sizeof(int32_t))
    throw RecordError(std::string("SCS: Not enough file size for deserialization of ") + name);
  return in.ReadCount(smallest);
}

}  // namespace Qel::Quarvo
