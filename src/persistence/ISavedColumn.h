// The newest version of a saved column, wherever it is. Taken on the main thread, read on any, for as long as wanted.
#pragma once

#include <cstdint>
#include <vector>

#include "kitlo/enums/Enum.h"

namespace Qel::Quarvo {

struct NewColumn;

QEL_ENUM(SerializationResult, int32_t,  //
         Success = 0,                   //
         Failed = 1,                    // a file is there, but what is in it makes no sense
         NotFound = 2)

class ISavedColumn {
 public:
  virtual ~ISavedColumn() = default;
  // Reads the column. Throws when the disk cannot be read: nothing is known then.
  virtual SerializationResult Load(NewColumn& column) const = 0;
  virtual std::vector<uint8_t> File() const = 0;  // as it is sent to peers; empty when it cannot be read
};

}  // namespace Qel::Quarvo
