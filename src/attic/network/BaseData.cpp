/*
 * Makes request ids from new GUIDs and describes a record as text.
 */
#include "attic/network/BaseData.h"

#include "core/TypeName.h"
#include "kitlo/Guid.h"

namespace Qel::Quarvo {

std::string BaseData::NewRequestId() { return KitloCore::Guid::NewGuid().ToString(); }

std::string BaseData::ToString() const {
  // The type is polymorphic, so typeid names the derived record even when called from its
  // override. Of PackData only the length is written, which keeps the text short.
  return Core::ShortTypeName(typeid(*this)) + " (" + RequestId + "), Action=" + KitloCore::ToString(Action) +
         ", Error=" + (Error ? KitloCore::ToString(*Error) : "") + ", Description=" + Description +
         ", PackVersion=" + std::to_string(PackVersion) + ", PackData.Length=" + std::to_string(PackData.size());
}

}  // namespace Qel::Quarvo
