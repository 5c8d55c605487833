#include "core/TypeName.h"

#include <cxxabi.h>

#include <cstdlib>
#include <memory>

namespace Qel::Core {

std::string TypeName(const std::type_info& type) {
  const std::unique_ptr<char, decltype(&std::free)> name(abi::__cxa_demangle(type.name(), nullptr, nullptr, nullptr),
                                                         &std::free);
  return name ? name.get() : type.name();
}

std::string ShortTypeName(const std::type_info& type) {
  const std::string name = TypeName(type);
  return name.substr(name.rfind(':') + 1);
}

}  // namespace Qel::Core
