// Lists in records: an int32 count, then the values. Shared inside this folder.
#pragma once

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

}  // namespace Qel::Quarvo
