// Something that hangs on an entity and goes with it, such as its flames.
#pragma once

namespace Qel::Quarvo {

class IQelComponent {
 public:
  virtual ~IQelComponent() = default;

  virtual void Dispose() {}
};

}  // namespace Qel::Quarvo
