#include "core/pools/PoolLog.h"

#include <string>

#include "core/TypeName.h"
#include "engine/base/Log.h"

namespace Qel::Core::Detail {

void TellOfPool(const std::type_info& objects, std::string_view line, int number) {
  if (!DebugPoolsEnabled.load(std::memory_order_relaxed)) return;
  std::string text = "Pool of " + TypeName(objects) + ": " + std::string(line);
  constexpr std::string_view PLACE = "{0}";
  if (const size_t place = text.find(PLACE); place != std::string::npos)
    text.replace(place, PLACE.size(), std::to_string(number));
  Engine::Log::Info(text);
}

}  // namespace Qel::Core::Detail
