// Who waits until the record of a world has been written.
#pragma once

#include "kitlo/Namespace.h"

namespace Qel::Quarvo {

class ISerializeWorldHandler {
 public:
  virtual ~ISerializeWorldHandler() = default;
  virtual void OnWorldSerializationCompleted() = 0;
};

}  // namespace Qel::Quarvo
